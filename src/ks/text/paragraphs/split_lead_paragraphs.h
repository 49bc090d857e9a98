#pragma once
#include <vector>

#include "ks/text/paragraphs/counted_texts.h"
#include "ks/text/paragraphs/paragraph_ks.h"
#include "ks/text/paragraphs/sentence_leading.h"

/// Cuts a paragraph where the distance from line to line is clearly larger than usual in it; where the font
/// changes as well, a little larger is enough.
class zqSplitLeadParagraphs : public zqParagraphKS {
 public:
  zqSplitLeadParagraphs(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Split Paragraphs By Leading"; }
  bool Initialize(zqCSO* page) override;
  bool Process(zqCSO* paragraph) override;

 private:
  zqSentenceLeading m_leading;
  zqCountedTexts m_counted;
  float m_textSize = 0;        ///< on the page
  std::vector<zqRect> m_page;  ///< the places of its lines
};
