#pragma once
#include "ks/links/find_link_std.h"
#include "ks/links/words.h"
#include "model/cso_types.h"

/// "Find Page Number Links": the number that a page has printed on it, for "PageNumberDef". It stands at the
/// head or the foot of the text, apart from other words. More than one word of a page may look like it;
/// "Combine Links" sees which of them count from page to page.
class zqFindPageNumKS : public zqFindLinkStdKS {
 public:
  zqFindPageNumKS(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Find Page Number Links"; }

 private:
  struct Line;
  struct Candidate;

  std::vector<zqCSO*> Paragraphs(zqCSO& page) override;
  bool MayHaveLinks(zqCSO& paragraph) override;
  void GetLinks(zqCSO& paragraph) override;
  void ReadLine(zqTextLine& line);

  /// Where at the head or foot of the text the box lies, as a mask of zqDirection; none for anywhere else.
  uint32_t ValidatePageNumber(const zqRect& box) const;
  /// Whether the number means something else than its page.
  bool IsRejected(const Line& line, const Candidate& number) const;
  bool BigParentRegion(const Line& line, const Candidate& number) const;
  bool IsTableCell(const Line& line, const Candidate& number) const;
  bool IsTocItems(const zqRect& area) const;
  bool IsFirstLineOrLastLine(const zqRect& line) const;
  bool CloseToGraphic(const zqRect& line) const;
  static bool BigSiblingGap(const Line& line, const Candidate& number, int32_t factor);
};
