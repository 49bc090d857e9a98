#pragma once
#include "foundation/rect.h"
#include "foundation/subclass.h"

/// What the search for tables without rules found out about a page: the first item of the list in the page
/// keeper "WSTPageLayoutData".
struct zqPageLayoutInfo : zqSubClass {
  zqRect layoutRect;  ///< of the page's content
  bool tocPage = false;
  bool indexPage = false;
};
