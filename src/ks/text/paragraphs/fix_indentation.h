#pragma once
#include <cstdint>

#include "ks/text/paragraphs/paragraph_ks.h"

/// Cuts paragraphs where the region's own habit of indenting says that a new one begins.
///
/// Text without space between its paragraphs shows them by the first lines alone, which stand further in than
/// the others, or by all other lines, which hang. Short paragraphs in such text stayed together, because two
/// or three lines say nothing about their alignment; the region as a whole tells how it is done.
class zqFixIndentation : public zqParagraphKS {
 public:
  zqFixIndentation(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Fix Paragraph Indentation"; }
  bool Process(zqCSO* region) override;

 private:
  /// The region's habit, and how clearly it shows.
  struct Style {
    bool hanging = false;
    uint16_t confidence = 0;
  };

  bool FindStyle(zqCSO& region, Style& style) const;
  /// Cuts a paragraph of several items into them.
  bool FixSubordinateParagraphs(zqParagraph& paragraph, const Style& style);
  /// Makes a paragraph of nothing but first lines into so many; a stray first or last line goes to the
  /// neighbour that it belongs to.
  bool FixOneLineParagraphs(zqParagraph* previous, zqParagraph& paragraph, zqParagraph* next,
                            const Style& style);
  /// Which lines at the ends of such a paragraph belong to its neighbours.
  struct Strays {
    bool first = false, last = false;
  };
  /// False for a paragraph of another kind.
  bool FindStrays(zqParagraph* previous, zqParagraph& paragraph, zqParagraph* next, const Style& style,
                  Strays& strays) const;
  /// Joins a paragraph without a first line to what stands alone before it.
  bool FixCombineParagraphs(zqParagraph& first, zqParagraph& paragraph, const Style& style);
  /// Bounds, baseline and aspects of a paragraph whose lines have changed, if given with the leading it had.
  bool Measure(zqParagraph& paragraph);
  bool Measure(zqParagraph& paragraph, float leading);

  bool m_farEastPage = false;
};
