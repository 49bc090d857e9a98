#pragma once
#include "ks/tables/white_space/table_page.h"

/// "Group White Space Table" is the second of the two that look for tables without rules.
///
/// It looks at the regions whose own text stands in columns. Lists side by side are parted first. A table in
/// the midst of a region's text is cut out of it, and regions below each other with the same columns make one
/// table. When the layout of a form is analysed it makes tables of fields instead.
class zqGroupWSTableKS : public zqWSTUtil {
 public:
  using zqWSTUtil::zqWSTUtil;
  const char* Name() override { return "Group White Space Table"; }
  bool Process(zqCSO* object) override;
};
