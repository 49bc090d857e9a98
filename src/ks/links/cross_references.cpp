/*
 * Recognises the words that introduce a reference, and judges by boxes whether a run belongs to a
 * drawing or stands apart. CheckArea goes once over the drawings and longer paragraphs of the
 * page: it holds each drawing against bands of growing height above the run, and gathers the right
 * limit and the widest paragraph in Surroundings. Only when no drawing decides does StandsInText
 * compare the run's own paragraph with its neighbours. A false answer may leave confidence as it
 * was, so a caller that reads it must set it first.
 */
#include "ks/links/cross_references.h"

#include <cstdlib>

#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/links/find_link_std.h"
#include "ks/text/lines/line_tools.h"
#include "model/text_run.h"

namespace links {
namespace {

// How far above a run a drawing may lie, in units.
constexpr int32_t kTouching = 100, kNear = 150, kInSight = 300;
constexpr int32_t kShortOfMargin = 200;  // units by which a label ends before the running text does
constexpr uint32_t kMostLabelLines = 3;

/// What is known of the text around a run so far.
struct Surroundings {
  const zqCSO& paragraph;
  int32_t rightLimit;  ///< where running text ends
  int32_t widest = 0;  ///< of the paragraphs of running text

  bool EndsShort(const zqRect& rect, int32_t by = kShortOfMargin) const {
    return rect.right + by < rightLimit;
  }
  uint32_t Lines() const { return paragraph.NumDescendentsOfType(zqTypeTextLine); }
};

/// From the run up, and sideways to where a picture that it belongs to would lie.
zqRect BandAbove(const zqRect& run, const zqRect& paragraph, const zqRect& pageRect, int32_t height) {
  constexpr int32_t kWide = 900;  // units
  // A page 2000 units wide gives x = 1000, or 500 when the paragraph is wider than 900. A run from
  // 200 to 400 then gets a band from 200 to 1000, or to 500. zqRect takes top, bottom, left,
  // right.
  const int32_t x = pageRect.Width() / (paragraph.Width() > kWide ? 4 : 2);
  const bool atHead = paragraph.top < pageRect.bottom / 10;
  return {atHead ? run.top : run.top - height, run.bottom, std::min(run.left, x), std::max(run.right, x)};
}

/// Running text has paragraphs of its own width and margin around it.
bool StandsInText(const zqRect& run, zqCSO& page, const Surroundings& around, int16_t& confidence) {
  constexpr int32_t kSameMargin = 40;  // units
  const zqRect& own = around.paragraph.m_visRect;
  const zqRect reach(run.top - 2 * run.Height(), run.bottom + 2 * run.Height(), run.left,
                     run.right + 2 * run.Width());
  bool neighbour = false;
  for (const zqCSO* other : zqCollect(page, zqTypeParagraph)) {
    const zqRect& rect = other->m_visRect;
    if (other == &around.paragraph || !RectsOverlap(rect, reach)) continue;
    // The widths must differ by more than a fifth of the larger: 1000 and 790 do, 1000 and 810 do
    // not.
    const bool otherWidth = std::abs(rect.Width() - own.Width()) > std::max(rect.Width(), own.Width()) / 5;
    if (otherWidth && around.EndsShort(own) && std::abs(rect.left - own.left) > kSameMargin) {
      confidence = 50;
      return false;
    }
    neighbour = true;
  }
  // Where no paragraph has more than three lines, widest stays 0 and only the right edge can make
  // this one narrow.
  const bool narrow = around.EndsShort(own) || own.Width() + kShortOfMargin < around.widest;
  if (neighbour || !narrow || around.Lines() > kMostLabelLines) return true;
  confidence = 40;
  return false;
}

}  // namespace

bool HasPage(const Text& word) { return zqFindLinkStdKS::HasKeyWord(word, {"page|pp."}) >= 0; }

bool HasOther(const Text& word, int32_t& index) {
  // index reports the order of the keys, so a new spelling belongs inside its key and a new kind
  // at the end.
  index = zqFindLinkStdKS::HasKeyWord(word, {"table|tab.|tabs.|tables", "figure|fig.|figs.|figures",
                                             "example|ex.|examples", "list|listing|sample|diagram|exhibit"});
  return index >= 0;
}

bool IsCapNumber(const Text& word, int16_t& pattern) {
  constexpr zqStrGroup number{1, 0, zqPageNumberUtil::kDigits}, capital{1, 1, zqPageNumberUtil::kCapitals};
  constexpr zqStrGroup separator{1, 1, "-."}, anySeparator{0, 1, "-."};
  // 2.1 fits the second form, 2.1.3 the third, A the fourth and A.3 the fifth.
  static const zqStrPattern kPatterns[] = {{{1, 1, "123456789"}, number},
                                           {number, anySeparator, number},
                                           {number, separator, number, separator, number},
                                           {capital},
                                           {capital, anySeparator, number}};
  return zqPageNumberUtil::CheckSequences(kPatterns, word, pattern);
}

bool CheckLinkLabel(zqTextRun& run, const zqRect& area, bool above) {
  zqCSO* const page = run.GetMy(zqTypePage);
  if (page == nullptr) return false;
  for (zqCSO* paragraph : zqCollect(*page, zqTypeParagraph)) {
    const zqRect& rect = paragraph->m_visRect;
    // Paragraphs level with the run pass either way; only those wholly on the other side drop out.
    if (!RectsOverlap(rect, area) ||
        (above ? rect.top > run.m_visRect.bottom : rect.bottom < run.m_visRect.top))
      continue;
    int32_t index = 0;
    for (const zqTextRun* other : zqRunsOf(*paragraph)) {
      if (HasOther(NarrowTextOf(*other), index)) return true;
    }
  }
  return false;
}

bool CheckArea(zqTextRun& run, const zqRect& pageRect, int16_t& confidence) {
  zqCSO *const line = run.GetMy(zqTypeTextLine), *const paragraph = run.GetMy(zqTypeParagraph),
               *const page = run.GetMy(zqTypePage);
  if (line == nullptr || paragraph == nullptr || page == nullptr) return false;
  const zqRect& own = paragraph->m_visRect;
  const auto band = [&](int32_t height) { return BandAbove(run.m_visRect, own, pageRect, height); };
  const auto belongs = [&confidence](int16_t howLikely) {
    confidence = howLikely;
    return false;
  };

  Surroundings around{*paragraph, pageRect.right - 100};
  // Drawings and paragraphs share one pass, so a drawing is judged by the limit that the
  // paragraphs before it have set.
  for (const zqCSO* object : zqCollect(*page, zqAnyDrawing | zqTypeParagraph)) {
    const zqRect& rect = object->m_visRect;
    if (object->IsOfType(zqTypeParagraph)) {
      if (object->NumDescendentsOfType(zqTypeTextLine) <= kMostLabelLines) continue;
      around.rightLimit = std::max(around.rightLimit, rect.right);
      around.widest = std::max(around.widest, rect.Width());
      continue;
    }
    const bool image = object->IsOfType(zqTypeImage);
    // A drawing this close decides alone, and confidence keeps the caller's value.
    if (RectsOverlap(rect, band(kTouching))) return false;
    // With a limit of 1900, a line that ends at 1720 is short enough for other drawings (1870) but
    // not for an image (1920).
    if (RectsOverlap(rect, band(kNear)) && around.EndsShort(line->m_visRect, image ? kShortOfMargin : 150))
      return belongs(80);
    if (!RectsOverlap(rect, band(kInSight))) continue;
    if (image) {
      // A picture that has its label already needs no second one.
      return CheckLinkLabel(run, band(kInSight), rect.top < band(kInSight).top) ||
             belongs(around.Lines() == 1          ? 70
                     : around.EndsShort(own, 100) ? 60
                                                  : 50);
    }
    if (around.EndsShort(own)) return belongs(50);
  }
  return StandsInText(run.m_visRect, *page, around, confidence);
}

}  // namespace links
