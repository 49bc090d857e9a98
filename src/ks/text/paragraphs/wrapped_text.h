#pragma once
#include "ks/common/arrows.h"
#include "ks/text/paragraphs/counted_texts.h"
#include "ks/text/paragraphs/paragraph_ks.h"
#include "ks/text/paragraphs/sentence_leading.h"
#include "model/cso_types.h"

/// Joins paragraphs that fell apart because their text runs round a figure or table.
///
/// Beside a figure the lines are shorter, so the splitters take them for a paragraph of their own. What lies
/// beside one, and goes on with the margin, leading and font of the text above or below the figure, is one
/// with it.
class zqWrapText : public zqParagraphKS {
 public:
  zqWrapText(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Fix Wrapped Text"; }
  bool Process(zqCSO* region) override;

  // Of the paragraph that two become. The longer ones count; a single line tells nothing.
  static float CalculateLeading(zqParagraph& a, zqParagraph& b);
  static zqAlign CalculateAlign(zqParagraph& a, zqParagraph& b);

 private:
  /// What speaks for joining a paragraph with the one above it and the one below it.
  struct Joins {
    bool previous = false, next = false;
  };
  /// With which neighbours it shares margin, leading and font.
  static Joins FindContinued(zqParagraph* previous, zqParagraph& paragraph, zqParagraph* next);
  static Joins FindJoins(const std::vector<const zqCSO*>& figures, zqParagraph* previous,
                         zqParagraph& paragraph, zqParagraph* next);
  /// Moves all of it to the end of the other paragraph, or to its front, and deletes what is left.
  static bool MoveKids(zqParagraph& from, zqParagraph& to, bool append);
};

/// Notes whether a paragraph's last line ends its text, or whether it may go on in the next column or on the
/// next page; and whether its first line is set apart from the text above, by room or by a rule.
class zqLastLineDone : public zqParagraphKS {
 public:
  zqLastLineDone(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Check If Last Line Done"; }
  bool Initialize(zqCSO* page) override;
  bool Process(zqCSO* paragraph) override;

 private:
  zqSentenceLeading m_leading;
  zqCountedTexts m_counted;
  std::vector<zqCSO*> m_rules;
  zqChartTexts m_chart;
  zqTextLine* m_above = nullptr;  ///< the last one of the paragraph before
};
