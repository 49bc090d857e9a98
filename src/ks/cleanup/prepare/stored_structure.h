#pragma once
#include "engine/ks.h"

// Form fields are looked for in bare content, but a page that is tagged must keep its structure. So that is
// taken apart before the search and put together after it.

/// "Store Structure Data" leaves only the content under a tagged page, in the order in which it is painted.
///
/// Page keepers:
///  - "Structure Tree": the containers, which it owns while they are out of the tree, and what each held.
///  - "TaggedAnnots": the annotations that stood in a "Form" element, by object number; not owned.
class zqStoreStructData : public zqKS {
 public:
  zqStoreStructData(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Store Structure Data"; }
  bool Process(zqCSO* page) override;

  bool SaveTaggedAnnots(zqCSO* page);
};

/// "Retrieve Structure Data" puts the containers back, and the content into them, also what has been cut
/// since. What the search has grouped goes with its content: an actual text that stayed would be read twice.
class zqRetrieveStructData : public zqKS {
 public:
  zqRetrieveStructData(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Retrieve Structure Data"; }
  bool Process(zqCSO* page) override;

  /// Content without a tag goes into a "PlaceHolder" behind what was painted before it.
  static bool RestorePageOrder(zqCSO* page);
};
