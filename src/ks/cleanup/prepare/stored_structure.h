#pragma once
#include "engine/ks.h"

// Form fields are looked for in bare content, but a page that is tagged must keep its structure. So that is
// taken apart before the search and put together after it.

/// "Store Structure Data" leaves only the content under a tagged page.
///
/// Page keepers:
///  - "Structure Tree": the containers, which it owns while they are out of the tree, and what each held.
///  - "TaggedAnnots": the annotations that stood in a "Form" element, by object number; not owned.
class zqStoreStructData : public zqKS {
 public:
  zqStoreStructData(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Store Structure Data"; }
  bool Process(zqCSO* page) override;

  /// Dissolves the structure elements that hold only other elements.
  static bool RemoveSEs(zqCSO* page);
  /// Into the order of their serial numbers.
  static bool ReorderKids(zqCSO* page);
  bool SaveTaggedAnnots(zqCSO* page);
};

/// "Retrieve Structure Data" puts the containers back, and the content into them, also what has been cut
/// since. A new "Form" container follows the tagged content that it followed in the search.
class zqRetrieveStructData : public zqKS {
 public:
  zqRetrieveStructData(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Retrieve Structure Data"; }
  bool Process(zqCSO* page) override;

  /// Content without a tag goes into a "PlaceHolder" behind what was painted before it.
  static bool RestorePageOrder(zqCSO* page);
};
