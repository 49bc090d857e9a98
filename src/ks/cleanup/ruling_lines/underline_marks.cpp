#include "ks/cleanup/ruling_lines/underline_marks.h"

#include <algorithm>
#include <cstdlib>

#include "foundation/letter_case.h"
#include "foundation/onedset.h"
#include "ks/cleanup/ruling_lines/ruling_page.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/struct_data_records.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

/// A text element, as a beam of one direction sees it.
struct Text {
  Text(const zqRulingPage& page, int32_t number, bool horizontal)
      : object(page.textElems.Objects()[number]),
        rect(object->m_visRect),
        orientation(object->IsOfType(zqTypeAnnot) ? zqOrientUpright : object->Orientation(false)),
        along(ExtentAlong(rect, horizontal)),
        across(ExtentAcross(rect, horizontal)),
        fits(rect.IsValid() && (horizontal ? IsLevel(orientation) : IsSideways(orientation))) {}

  int64_t Height() const { return segm::WideLength(across); }
  int64_t Middle() const { return segm::LowMiddle(across); }
  bool Overlaps(const zqRect& area) const { return RectsOverlap(rect, area); }
  /// The heads of its letters point up, or to the left.
  bool HeadsFirst() const { return ReadsForwards(orientation); }

  bool HasWords() const {
    const zqTmpStr<wchar_t> text = WideTextOf(*object);
    return std::ranges::any_of(View(text), [](wchar_t c) { return IsLetter(c) || IsPlainDigit(c); });
  }

  /// In units; 0 when not known.
  int64_t FontHeight() const {
    zqFontData font;
    if (!object->GetDominantFont(&font)) return 0;
    const bool level = IsLevel(orientation);
    return zqClampCoord(double{level ? font.vSize : font.hSize} * zqUnitsPerInch / zqPointsPerInch + 0.5);
  }
  int32_t BaseLine() const {
    if (object->IsOfType(zqTypeTextRun)) return static_cast<zqTextRun*>(object)->BaseLine(true);
    if (!object->IsOfType(zqTypeTextLine)) return 0;
    return zqClampCoord(double{static_cast<zqTextLine*>(object)->BaseLine(true)});
  }

  zqCSO* object;
  zqRect rect;
  zqOrientation orientation;
  zqSegm along, across;
  bool fits;  ///< it runs the way of the beam
};

/// Where on the page the text lies, seen from the line.
enum class Place { kAboveOrLeft, kAround, kBelowOrRight };

/// A beam, and the text that it may decorate.
struct Candidate {
  explicit Candidate(const zqBeam& beam)
      : horizontal(beam.horizontal),
        along(ExtentAlong(beam.rect, horizontal)),
        across(ExtentAcross(beam.rect, horizontal)),
        middle(segm::LowMiddle(across)) {}

  zqSegm AreaAcross() const { return ExtentAcross(area, horizontal); }
  void SetAreaAcross(int64_t start, int64_t end) {
    area = RectOfLine(along, {zqClampCoord(start), zqClampCoord(end)}, horizontal);
  }
  /// Of the text's direction, and not on the other side of the line.
  bool GoesWith(const Text& text) const {
    if (text.orientation != orientation) return false;
    return place == Place::kAround ||
           (place == Place::kAboveOrLeft ? text.Middle() <= middle : text.Middle() >= middle);
  }

  const bool horizontal;
  const zqSegm along, across;  ///< of the beam
  const int64_t middle;

  zqBeamType decoration = zqBeamRuling;
  Place place = Place::kAround;
  zqOrientation orientation = zqOrientUnknown;
  zqRect area;         ///< where the text is
  int32_t first = -1;  ///< the numbers of its first and last element
  int32_t last = -1;
};

// --- The text at a line

/// Narrows first and last to the elements in the area that are wanted; false when there is none.
template <class Wanted>
bool SelectTexts(const zqRulingPage& page, Candidate& c, int32_t from, int32_t to, Wanted wanted) {
  c.first = c.last = -1;
  for (int32_t k : page.textElems.NumbersNear(c.area)) {
    const Text text(page, k, c.horizontal);
    if (k < from || k > to || !text.Overlaps(c.area) || !wanted(text)) continue;
    if (c.first < 0) c.first = k;
    c.last = k;
  }
  return c.first >= 0;
}

/// Cuts the area down to the row of text next to the line; answers whether it did.
bool NarrowToRow(Candidate& c, const OneDSet& rows) {
  constexpr int32_t kInside = 80;  // percent
  zqSegm row = c.place == Place::kAboveOrLeft ? rows.GetLastSegm() : rows.GetFirstSegm();
  if (c.place == Place::kAround && !rows.GetParentSegm(zqClampCoord(c.middle), &row)) return false;
  const zqSegm before = c.AreaAcross();
  if (!before.Contains(row, kInside)) return false;

  const auto inside = [&](int32_t edge) { return before.start < edge && edge < before.end; };
  zqSegm after = before;
  if (c.place != Place::kBelowOrRight && inside(row.start)) after = {row.start, std::max(after.end, row.end)};
  if (c.place != Place::kAboveOrLeft && inside(row.end)) after = {std::min(after.start, row.start), row.end};
  c.SetAreaAcross(after.start, after.end);
  return after != before;
}

/// Turns the area towards the nearest text.
void FaceText(Candidate& c, const Text& nearest) {
  const int64_t distance = std::abs(nearest.Middle() - c.middle);
  const zqSegm wide = c.AreaAcross();
  c.orientation = nearest.orientation;
  if (distance < nearest.Height() / 4) {
    c.place = Place::kAround;
    c.decoration = zqBeamThroughText;
    c.SetAreaAcross(c.across.start - nearest.Height() / 2, c.across.end + nearest.Height() / 2);
    return;
  }
  const bool before = nearest.Middle() < c.middle;
  c.place = before ? Place::kAboveOrLeft : Place::kBelowOrRight;
  c.decoration = before == nearest.HeadsFirst() ? zqBeamUnderText : zqBeamOverText;
  if (before)
    c.SetAreaAcross((c.horizontal ? wide.start : c.across.start) - distance - 1, c.across.end);
  else
    c.SetAreaAcross(c.across.start, wide.end + distance + 1);
}

/// Whether text lies within its own height of the line, and which.
bool CanItBeUnderline(const zqRulingPage& page, Candidate& c) {
  constexpr int32_t kInside = 80;  // percent
  const zqSegm paper = ExtentAcross(page.pageRect, c.horizontal);
  c.SetAreaAcross(std::max<int64_t>(int64_t{c.across.start} - page.maxTextHeight, paper.start),
                  std::min<int64_t>(int64_t{c.across.end} + page.maxTextHeight, paper.end));

  std::optional<Text> nearest;
  int64_t least = LongerSide(page.pageRect);
  int32_t firstHit = -1, lastHit = -1;
  for (int32_t k : page.textElems.NumbersNear(c.area)) {
    const Text text(page, k, c.horizontal);
    const int64_t distance = std::abs(text.Middle() - c.middle);
    if (!text.fits || !text.Overlaps(c.area) || distance >= text.Height()) continue;
    if (firstHit < 0) firstHit = k;
    lastHit = k;
    if (distance >= least) continue;
    least = distance;
    nearest = text;
    if (distance < text.Height() / 4) {  // struck through: nothing can be nearer
      firstHit = k;
      lastHit = static_cast<int32_t>(page.textElems.Objects().size()) - 1;
      break;
    }
  }
  if (!nearest) return false;

  FaceText(c, *nearest);
  if (firstHit == lastHit) {
    c.first = c.last = firstHit;
    c.area = nearest->rect;
    return true;
  }
  OneDSet rows;
  const bool found = SelectTexts(page, c, firstHit, lastHit, [&](const Text& text) {
    if (!c.GoesWith(text) || !c.AreaAcross().Contains(text.across, kInside)) return false;
    rows += text.across;
    return true;
  });
  if (!found) return false;
  if (!NarrowToRow(c, rows) || c.first == c.last) return true;
  return SelectTexts(page, c, firstHit, lastHit, [&](const Text& text) {
    return text.orientation == c.orientation && c.AreaAcross().Contains(text.across, 100);
  });
}

// --- Whether line and text agree

/// The stretch of whole runs of a text line that matches the line best; none for a text of one run.
std::optional<zqSegm> FindBestTextrunSet(zqCSO& text, const Candidate& c) {
  const std::vector<zqCSO*> runs = zqCollect(text, zqTypeTextRun);
  if (runs.size() < 2) return std::nullopt;
  std::optional<zqSegm> inside, atStart, atEnd;
  const auto narrow = [](std::optional<zqSegm>& s, const zqSegm& run) {
    s = s ? segm::Common(*s, run) : run;
  };
  for (const zqCSO* object : runs) {
    const zqSegm run = ExtentAlong(object->m_visRect, c.horizontal);
    if (c.along.Contains(run, 100)) {
      if (!inside) inside = run;
      inside->Enclose(run);
      continue;
    }
    if (run.IsValInside(c.along.start + 1)) narrow(atStart, run);
    if (run.IsValInside(c.along.end - 1)) narrow(atEnd, run);
  }

  if (inside) {
    // A run across an end of the line belongs to it when that brings the ends closer.
    if (atStart && int64_t{c.along.start} - atStart->start < int64_t{inside->start} - c.along.start)
      inside->start = atStart->start;
    if (atEnd && int64_t{atEnd->end} - c.along.end < int64_t{c.along.end} - inside->end)
      inside->end = atEnd->end;
    return inside;
  }
  if (!atStart || !atEnd) return atStart ? atStart : atEnd;
  const int32_t middle = segm::Middle(c.along);
  if (atStart->IsValInside(middle)) return atStart;
  return atEnd->IsValInside(middle) ? atEnd : zqSegm(atStart->start, atEnd->end);
}

/// Whether a line under a part of a text ends where runs end. When one end is exact, the other may leave out
/// a word.
bool EndsWithRuns(zqCSO& text, const Candidate& c, int64_t slack) {
  const std::optional<zqSegm> runs = FindBestTextrunSet(text, c);
  if (!runs) return false;
  // How far the runs reach beyond the line.
  const int64_t low = int64_t{c.along.start} - runs->start, high = int64_t{runs->end} - c.along.end;
  const auto exactAndLonger = [slack](int64_t exact, int64_t longer) {
    return std::abs(exact) <= slack / 8 && longer >= 0 && longer <= 3 * slack;
  };
  return std::max(std::abs(low), std::abs(high)) <= slack || exactAndLonger(high, low) ||
         exactAndLonger(low, high);
}

/// The decorated texts, measured against the line.
struct Measures {
  // How far they reach beyond the line's ends; negative where they fall short.
  int64_t beyondLow = INT32_MIN, beyondHigh = INT32_MIN;
  int64_t covered = 0;  ///< of the line's length
  int64_t largestFont = 0;
  std::optional<zqSegm> baselines;
  zqCSO* lastText = nullptr;

  void Add(const Text& text, const Candidate& c) {
    beyondLow = std::max(beyondLow, int64_t{c.along.start} - text.along.start);
    beyondHigh = std::max(beyondHigh, int64_t{text.along.end} - c.along.end);
    if (c.place != Place::kAround) {
      const int64_t font = text.FontHeight();
      if (font > 3 * segm::WideLength(c.AreaAcross()) / 2 && !text.HasWords()) return;  // a dot or dash
      largestFont = std::max(largestFont, font);
      if (const int32_t baseline = text.BaseLine(); baseline > 0) {
        if (!baselines) baselines = zqSegm(baseline, baseline);
        baselines->Enclose(baseline);
      }
    }
    covered += text.along.OverlapSize(c.along);
    lastText = text.object;
  }
};

enum class Fit {
  kNone,      ///< the line reaches well beyond the text
  kDoubtful,  ///< it ends inside a run, or the texts stand on different baselines
  kGood,
};

Fit TestPossibleUnderline(const zqRulingPage& page, const Candidate& c) {
  int64_t size = 0;  // of the first text
  Measures measures;
  for (int32_t k = c.first; k <= c.last; ++k) {
    const Text text(page, k, c.horizontal);
    const bool struck = c.place == Place::kAround && text.across.Contains(c.across, 100);
    if (!text.fits || !(struck || (c.AreaAcross().Contains(text.across, 100) && text.Overlaps(c.area))))
      continue;
    if (size == 0) {
      const int64_t font = c.place != Place::kAround ? text.FontHeight() : 0;
      size = font > 0 ? std::min(text.Height(), font) : text.Height();
    }
    if (c.GoesWith(text)) measures.Add(text, c);
  }
  // Underlines are drawn more freely than the other two.
  const int64_t slack = c.decoration == zqBeamUnderText ? 2 * size : size;
  if (segm::WideLength(c.along) - measures.covered >= 4 * slack) return Fit::kNone;
  if (std::min(measures.beyondLow, measures.beyondHigh) < -slack) return Fit::kNone;

  if (std::max(measures.beyondLow, measures.beyondHigh) > slack &&
      (measures.lastText == nullptr || !EndsWithRuns(*measures.lastText, c, slack)))
    return Fit::kDoubtful;
  const int64_t rowHeight =
      measures.largestFont > 0 ? measures.largestFont : segm::WideLength(c.AreaAcross());
  return measures.baselines && segm::WideLength(*measures.baselines) > rowHeight / 4 ? Fit::kDoubtful
                                                                                     : Fit::kGood;
}

int32_t Thickness(const zqBeam& beam) { return LengthAcross(beam.rect, beam.horizontal); }

/// Whether both ends of the beam stop at a plain line across it, or one crosses it on its way. Under fields,
/// any such line that meets it tells that it rules a row of them.
bool CheckUnderlineIntersections(const zqLineIndex& beams, const zqBeam& beam, bool underFields) {
  const int32_t towardsLow = beam.horizontal ? zqArmLeft : zqArmUp;
  const int32_t towardsHigh = beam.horizontal ? zqArmRight : zqArmDown;
  constexpr int32_t kCrossing = zqArmLeft | zqArmRight | zqArmUp | zqArmDown;
  bool lowEnd = false, highEnd = false;
  for (const zqBeam* other : beams.Near(Inflated(beam.rect, Thickness(beam), Thickness(beam)))) {
    if (other->type != zqBeamRuling || other->horizontal == beam.horizontal) continue;
    const int32_t tolerance = zqClampCoord(int64_t{Thickness(beam)} + Thickness(*other));
    const int32_t arms = beam.horizontal ? CalcIntersType(beam.rect, other->rect, tolerance)
                                         : CalcIntersType(other->rect, beam.rect, tolerance);
    if (underFields && arms != 0) return true;
    const int32_t ownArms = arms & (towardsLow | towardsHigh);
    if (arms == kCrossing) return true;
    lowEnd = lowEnd || ownArms == towardsHigh;
    highEnd = highEnd || ownArms == towardsLow;
  }
  return lowEnd && highEnd;
}

void Mark(const zqRulingPage& page, zqBeam& beam, const Candidate& c) {
  beam.type = c.decoration;
  const int32_t top = std::min({c.across.start, Text(page, c.first, c.horizontal).across.start,
                                Text(page, c.last, c.horizontal).across.start});
  beam.extraRect = RectOfLine(c.along, {top, c.across.end}, c.horizontal);
}

}  // namespace

void MarkUnderlines(zqRulingPage& page) {
  constexpr int32_t kManyRules = 64;
  constexpr int32_t kRulesOfGrid = 16;  // each way
  // Among many lines a doubtful one is rather a rule.
  const bool manyLines =
      page.horzCount > kManyRules || (page.horzCount > kRulesOfGrid && page.vertCount > kRulesOfGrid);
  std::vector<zqBeam*> plain;
  for (zqBeam& beam : BeamsOf(page.beams.get())) {
    if (!beam.disabled && beam.type == zqBeamRuling && beam.horizontal != beam.vertical)
      plain.push_back(&beam);
  }
  const zqLineIndex index(plain, Thickness);
  for (zqBeam* beam : plain) {
    if (page.PingExit()) return;
    Candidate candidate(*beam);
    if (!CanItBeUnderline(page, candidate)) continue;
    const Fit fit = TestPossibleUnderline(page, candidate);
    if (fit == Fit::kNone || (fit == Fit::kDoubtful && manyLines)) continue;
    const bool underFields = page.textElems.Objects()[candidate.last]->IsOfType(zqTypeAnnot);
    if (!CheckUnderlineIntersections(index, *beam, underFields)) Mark(page, *beam, candidate);
  }
}
