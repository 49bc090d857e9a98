#pragma once
#include "ks/tables/white_space/table_page.h"

/// "Find White Space Table" is the first of the two that look for tables without rules.
///
/// It notes whether the page is one of contents or of an index (page_layout_info.h), and leaves such a page
/// alone. On any other it completes the tables that are ruled only in part, and makes tables of regions that
/// stand side by side with their rows at the same heights: region finding has taken their columns for those
/// of the page.
class zqFindWSTableKS : public zqWSTUtil {
 public:
  using zqWSTUtil::zqWSTUtil;
  const char* Name() override { return "Find White Space Table"; }
  bool Process(zqCSO* object) override;
};
