#pragma once
#include "engine/ks.h"

class OneDSet;
class zqLineMatrix;

/// Finds the small text of a Japanese region before its lines are merged and made into paragraphs: ruby,
/// which looks like thin lines of its own, and warichu, which looks like two small lines in one row.
///
/// It cuts the lines so that the base text of a ruby, and a warichu with each of its brackets, stand alone,
/// and leaves a record of each (ruby_records.h). A ruby's line waits outside the tree.
class zqFindRubyWarichu : public zqKS {
 public:
  zqFindRubyWarichu(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Find Ruby Warichu"; }
  bool ShouldProcess(zqCSO* region) override;
  bool Process(zqCSO* region) override;

 private:
  // bands are where the region's lines lay across their rows, with the ruby among them.
  bool CheckRuby(const zqLineMatrix& matrix, const OneDSet& bands);
  bool CheckWarichu(zqLineMatrix& matrix, const OneDSet& bands);
  /// The keeper of this name, made when there is none. Null, and the error set, when that fails.
  zqList* CreateNewInfoList(const char* name);
};
