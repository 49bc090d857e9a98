#pragma once
#include <cstdint>

#include "foundation/rect.h"
#include "foundation/subclass.h"

class zqCSO;

// What "Find White Space Table" leaves for later knowledge sources: two page keepers, each a zqList that owns
// its records, and kept for each layer apart.

inline constexpr char kPageLayoutKeeper[] = "WSTPageLayoutData";
inline constexpr char kTocRegionKeeper[] = "TOCRegionInfo";

/// What the search for tables without rules found out about a page; readers take the first of the list. Pages
/// of contents and of an index look like tables, and are left to the finders of links.
struct zqPageLayoutInfo : zqSubClass {
  zqRect layoutRect;  ///< of the page's content
  bool tocPage = false;
  bool indexPage = false;
};

/// A region that is a block of contents entries, on a page that holds other things too.
struct zqTocRegionInfo : zqSubClass {
  const zqCSO* region = nullptr;  ///< only to compare: it may have been deleted since
  uint32_t serial = 0;            ///< tells it from a later object at the same address
  zqRect place;
};
