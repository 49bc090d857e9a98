#pragma once
#include "engine/ks.h"

/// "Find Program Text" takes each listing out of the page's text before anybody divides that into columns,
/// tables and paragraphs. Until "Make Listings" it goes as a table does: a block that is read as a whole in
/// its place. No source that works on new tables gets to see it.
class zqFindListings : public zqKS {
 public:
  zqFindListings(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Find Program Text"; }
  bool ShouldProcess(zqCSO*) override;
  bool Process(zqCSO* page) override;
};

/// "Make Listings" turns each into one paragraph, which keeps its lines.
class zqMakeListings : public zqKS {
 public:
  zqMakeListings(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Make Listings"; }
  bool Process(zqCSO* page) override;
};
