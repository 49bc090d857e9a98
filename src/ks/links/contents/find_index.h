#pragma once
#include "ks/links/contents/toc_index.h"

/// "Find Index Links": each page number of an index, for "IndexLinkData". It reads the pages that "Find TOC
/// Links" has found to be full of numbers, and believes them when their entries follow the alphabet.
class zqFindIndexKS : public zqTOCIndexKS {
 public:
  zqFindIndexKS(uint32_t onMask, uint32_t exceptMask) : zqTOCIndexKS(onMask, exceptMask) {}
  const char* Name() override { return "Find Index Links"; }

 private:
  bool SearchPage(zqCSO& page) override;
  void ProcessEachLine(zqCSO& page);
  void FindJapaneseIndex(zqCSO& page);
  /// Adds the link of a number that begins at a position of its line, or the two links of a range.
  template <class T>
  void AddNumber(zqTextLine& line, const zqTmpStr<T>& word, int32_t position, bool range,
                 const zqTmpStr<char>& entryText);
  void FilterOutFalseLink(const zqRect& pageRect);
  bool FollowsIndexPage() const;
  bool IsIndexPage(const zqColumnInfo& info, bool farEast) const;
};
