#pragma once
#include "engine/ks.h"

// A table that the document has tagged already gets its cells anew. These two stand around "Get Orthogonal
// Lines", which looks only at what lies loose on the page.

/// "Get Table from Coords" puts the content of the picked table directly on the page, and takes the table and
/// what holds it out of the tree, into the page keeper "Table From Coords".
class zqGetTableFromCoords : public zqKS {
 public:
  zqGetTableFromCoords(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Get Table from Coords"; }
  bool Process(zqCSO* page) override;
};

/// "Set Table from Coords" puts all that back. The table also gets the loose content that lies in it, and
/// counts as the page's only new object.
class zqSetTableFromCoords : public zqKS {
 public:
  zqSetTableFromCoords(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Set Table from Coords"; }
  bool Process(zqCSO* page) override;
};
