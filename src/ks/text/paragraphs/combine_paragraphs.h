#pragma once
#include <cstdint>

#include "ks/text/paragraphs/paragraph_ks.h"
#include "model/cso_types.h"

/// Joins paragraphs that were cut apart though they continue one another: lines that follow at the same
/// distance, in one font and colour, and share a centre or an end.
///
/// The splitters judge few lines at a time, and the lines of a centred or ragged text begin anywhere. Once
/// paragraphs are measured, those of one group show it by what their lines have in common.
class zqCombineParagraphs : public zqParagraphKS {
 public:
  zqCombineParagraphs(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Combine Paragraphs"; }
  bool Process(zqCSO* region) override;

 private:
  class Group;

  /// Whether second, which follows first, goes on with it. One of them, the later one unless forward, is the
  /// paragraph that looks for company; when it finds some, it gets the alignment of both.
  static bool Combine(Group& first, Group& second, bool forward, zqAlign align, int32_t lineTolerance,
                      int32_t alignTolerance);
};
