#pragma once
#include "ks/text/paragraphs/paragraph_ks.h"

/// By which alignment a paragraph is cut.
enum zqSplitPgType : int32_t {
  zqSplitByList = 0,
  zqSplitByLeft = 1,   ///< lines that share their start
  zqSplitByOther = 2,  ///< lines that share their centre or their end
};

/// Cuts a paragraph into runs of lines that are aligned alike and keep the same distance. A run needs three
/// lines; the lines between runs become paragraphs without an alignment, for which the next source may find
/// one. Tables of contents and indexes are left alone.
class zqSplitAlignParagraphs : public zqParagraphKS {
 public:
  zqSplitAlignParagraphs(uint32_t onMask, uint32_t exceptMask);
  bool Initialize(zqCSO* page) override;
  bool ShouldProcess(zqCSO* object) override;
  bool Split(zqParagraph* paragraph, zqSplitPgType type);

 protected:
  bool m_listLabelMode = false;  ///< drawn bullets are list labels, too

 private:
  // The figures of the region in hand, found once for all its paragraphs.
  const zqCSO* m_region = nullptr;
  std::vector<zqCSO*> m_figures;
};

/// Runs first: each list item becomes a paragraph, from its label to the next one.
class zqSplitListParagraphs : public zqSplitAlignParagraphs {
 public:
  zqSplitListParagraphs(uint32_t onMask, uint32_t exceptMask) : zqSplitAlignParagraphs(onMask, exceptMask) {
    m_listLabelMode = true;
  }
  const char* Name() override { return "Split Paragraphs By List"; }
  bool Process(zqCSO* paragraph) override;
};

/// Runs second, on what holds no list: text whose lines begin at one border, and may end at another.
class zqSplitAlignLeftParagraphs : public zqSplitAlignParagraphs {
 public:
  using zqSplitAlignParagraphs::zqSplitAlignParagraphs;
  const char* Name() override { return "Split Paragraphs By Left Align"; }
  bool Process(zqCSO* paragraph) override;
};

/// Runs last, on what is left: centred text, and text that ends at a border.
class zqSplitAlignOtherParagraphs : public zqSplitAlignParagraphs {
 public:
  using zqSplitAlignParagraphs::zqSplitAlignParagraphs;
  const char* Name() override { return "Split Paragraphs By Other Align"; }
  bool Process(zqCSO* paragraph) override;
};
