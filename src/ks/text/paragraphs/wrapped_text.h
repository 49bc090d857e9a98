#pragma once
#include "ks/text/paragraphs/paragraph_ks.h"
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

 private:
  /// What speaks for joining a paragraph with the one above it and the one below it.
  struct Joins {
    bool previous = false, next = false;
  };
  /// With which neighbours it shares margin, leading and font.
  static Joins FindContinued(zqParagraph* previous, zqParagraph& paragraph, zqParagraph* next);
  static Joins FindJoins(zqCSO& region, zqParagraph* previous, zqParagraph& paragraph, zqParagraph* next);
  /// The room between paragraphs can be less than what a figure leaves free, so the last line has to tell: it
  /// ends early, or it ends a sentence and the next line does not follow at the usual distance.
  static bool EndsBefore(zqParagraph& paragraph, zqParagraph& next, int32_t flowEnd);

  static float CalculateLeading(zqParagraph& a, zqParagraph& b);
  static zqAlign CalculateAlign(zqParagraph& a, zqParagraph& b);
  /// Moves all of it to the end of the other paragraph, or to its front, and deletes what is left.
  static bool MoveKids(zqParagraph& from, zqParagraph& to, bool append);
};

/// Notes whether a paragraph's last line ends its text, or whether it may go on in the next column or on the
/// next page.
class zqLastLineDone : public zqParagraphKS {
 public:
  zqLastLineDone(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Check If Last Line Done"; }
  bool Process(zqCSO* paragraph) override;
};
