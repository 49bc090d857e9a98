/*
 * Parts text at tables, turned text, rules and graphics that fill a gap between rows. Cuts travel
 * through the page's shared cut-point lists, so InitCutPoints must run before a search records
 * any, and they must be used before the next search starts. For a first candidate, gaps are named
 * by number and MakeAllCuts does the cutting. For the candidates of a list, a pair of cuts goes
 * round a gap so that the separator falls out, and the slices are built here. Two more functions
 * record cuts between columns and compare them with those between rows.
 */
#include "ks/regions/cuts/wide_separators.h"

#include <algorithm>
#include <unordered_map>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/cuts/cutting.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/figures/figure_outline.h"
#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/graphics/text_relation.h"
#include "ks/regions/line_geometry.h"
#include "ks/regions/region_candidate.h"
#include "ks/regions/results/hierarchy.h"
#include "ks/regions/table_rows.h"
#include "model/cso.h"

namespace {

// Given to the cuts at tables, turned text, rules and graphics; the cuts between columns get no
// more than 10.
constexpr int32_t kSureCut = 100;

// --- Across the page

/// The rules among the page's graphics.
struct Rules {
  explicit Rules(const zqRegionPage& page) {
    for (const zqGraphicElem& element : zqPrincipals(page.graphicList.get())) {
      if (element.grType == zqGrHorzLine) horizontal.push_back(element.rect);
      if (element.grType == zqGrVertLine) vertical.push_back(element.rect);
    }
  }
  /// Whether vertical ones cross a window; passes out their bounds.
  bool ThereAreVertLines(const zqSegm& ySpan, const zqSegm& xSpan, zqRect& bounds) const {
    // The default rectangle stands for no rule found. A rule that overlaps the window is enclosed
    // whole, not clipped, so a caller can test whether the bounds span a gap.
    bounds = zqRect();
    for (const zqRect& rule : vertical) {
      if (segm::Overlap(rule.XProj(), xSpan) && segm::Overlap(rule.YProj(), ySpan)) bounds.Enclose(rule);
    }
    return bounds != zqRect();
  }

  // Copies of the rectangles: later changes to the graphic elements do not show here.
  std::vector<zqRect> horizontal, vertical;
};

/// The gap of the candidate in which an object lies, or out of which it pokes by less than the tolerance,
/// when no vertical rule beside the object runs through that gap; else -1.
int32_t FindGapToCut(const Rules& rules, const zqRegCandidate& candidate, const zqRect& object,
                     int32_t tolerance) {
  const zqSegm height = object.YProj(), width = candidate.complex.BoundRect().XProj();
  int32_t index = -1;
  for (const zqSegm& gap : candidate.crossGaps) {
    // Counted before a test can skip the gap, because the result is the gap's number in crossGaps,
    // which AddCutPoint needs.
    ++index;
    // The two tests rely on gaps in ascending order: earlier ones are passed over, and the first
    // that starts after the object ends the search.
    if (gap.end <= height.start) continue;
    if (gap.start >= height.end) break;
    // With a gap from 100 to 140 and a tolerance of 5, the object may reach from 96 to 144. A
    // tolerance of 0 or 1 leaves the gap as it is.
    if (!segm::Covers(Widened(gap, std::max(0, tolerance - 1)), height)) continue;
    // The rules on one side are judged by their common bounds, so two that span the gap together
    // count like one. An object that reaches the candidate's edge has no room for a rule on that
    // side.
    const auto bridged = [&](const zqSegm& beside) {
      zqRect bounds;
      return beside.start < beside.end && rules.ThereAreVertLines(gap, beside, bounds) &&
             segm::Covers(bounds.YProj(), gap);
    };
    if (!bridged({width.start, object.left}) && !bridged({object.right, width.end})) return index;
  }
  return -1;
}

// Looks at two strips of the object's height, from the outer edges of the page's upright text to
// the object. One line inside either strip is enough.
bool HasTextBeside(const zqRegionPage& page, const zqRect& object) {
  const zqRect& text = page.orientationRects[zqOrientUpright];
  for (const zqRect& strip : {zqRect(object.top, object.bottom, text.left, object.left),
                              zqRect(object.top, object.bottom, object.right, text.right)}) {
    // An object that reaches the edge of the text leaves no strip on that side.
    if (!strip.IsValid()) continue;
    for (const int32_t i : LinesNear(page, strip)) {
      if (IsLineInside(strip, page.lines[static_cast<size_t>(i)])) return true;
    }
  }
  return false;
}

/// Whether a rule in the gap runs over the middle of the text, for a good part of its width, and is no part
/// of a grid.
bool GrLineInsideGap(const zqRegionPage& page, const Rules& rules, const zqRegCandidate& candidate,
                     const zqSegm& gap) {
  constexpr int32_t GR_LINE_SHARE_PRCNT = 30;
  const zqSegm text = page.orientationRects[zqOrientUpright].XProj();
  const int32_t width = LengthOf(text);
  // Without upright text there is no middle to cover, and the width is a divisor below.
  if (width == 0) return false;
  // Text 1000 wide gives 25 on each side of its middle, which the rule must cover completely.
  const zqSegm middle = Widened({segm::Middle(text), segm::Middle(text)}, zqScaled(width, 5, 200));
  // The share is counted in steps of four percent: with text 1000 wide, a common stretch of 280
  // gives 28 and fails, while 320 gives 32 and passes. The rule must also keep clear of both edges
  // of the gap.
  return std::ranges::any_of(rules.horizontal, [&](const zqRect& rule) {
    zqRect crossing;
    return gap.start < rule.top && rule.bottom < gap.end && rule.IsValid() &&
           4 * zqScaled(LengthOf(segm::Common(rule.XProj(), text)), 25, width) >= GR_LINE_SHARE_PRCNT &&
           segm::Covers(rule.XProj(), middle) &&
           !IsBelowHead(page, candidate.complex.BoundRect(), rule.YProj()) &&
           !rules.ThereAreVertLines(rule.YProj(), candidate.complex.BoundRect().XProj(), crossing);
  });
}

// --- Across a region

/// The rows of a region that is searched for separators. A gap that is closed joins the rows beside it.
class OpenGaps {
 public:
  // Works on a copy of the candidate's rows, so closing a gap leaves crossProjs unchanged.
  OpenGaps(zqRegionPage& page, const zqRegCandidate& candidate)
      : m_page(page), m_axes{AreLinesHorizontal(page, candidate)}, m_rows(candidate.crossProjs) {}

  zqAxes Axes() const { return m_axes; }
  // Two rows have a gap between them, a single row has none.
  bool Any() const { return m_rows.Count() > 1; }
  /// Closes the gaps beside a rule that has the region's text on both sides.
  void CloseAlongRules(const zqRect& bounds) {
    // With rows at 0-10, 20-30 and 40-50, a rule from 5 to 25 joins the first two, and just the
    // gap from 30 to 40 stays open.
    const zqSegm width = m_axes.Column(bounds);
    for (const zqGraphicElem& rule : zqPrincipals(m_page.graphicList.get())) {
      if (rule.grType != (m_axes.horizontal ? zqGrVertLine : zqGrHorzLine) ||
          !RectsOverlap(rule.rect, bounds))
        continue;
      const zqSegm room = m_axes.Column(rule.FreeSpace()), span = m_axes.Flow(rule.rect);
      if (width.start < room.start && room.end < width.end && (m_rows & span)) m_rows += span;
    }
  }
  /// Find knows the gaps that are open now, also after they have been cut.
  void Fix() { m_rows.GetAllGaps(&m_gaps); }
  bool Find(const zqRect& object, zqSegm& gap) const {
    return m_gaps.GetParentSegm(m_axes.Flow(object), &gap);
  }
  /// Records the two cuts that leave the gap out, once however many objects lie in it. False without room.
  bool Cut(const zqSegm& gap) {
    // A gap that was cut is part of the rows but still in m_gaps. So a second object finds it too,
    // and ends here without another pair.
    if (m_rows.Contains(gap)) return true;
    // For a gap from 100 to 140 the cuts lie at 101 and 139: the first ends the slice before the
    // gap, the second starts the one after it.
    if (!SetNextCutPoint(m_page, m_axes.horizontal, gap.start + 1, kSureCut, -1, true, false) ||
        !SetNextCutPoint(m_page, m_axes.horizontal, gap.end - 1, kSureCut, -1, false, true))
      return false;
    m_rows += gap;
    return true;
  }

 private:
  zqRegionPage& m_page;
  zqAxes m_axes;
  // m_rows grows as gaps are closed, while m_gaps keeps the state of the last Fix. Fix must
  // therefore run before Find.
  OneDSet m_rows, m_gaps;
};

/// Small graphics do not part the text of a column. In text of the Far East, where drawn characters are
/// common, they must be larger, or simple.
bool IsLargeEnough(const zqRegionPage& page, const zqRegCandidate& candidate, const zqGraphicElem& element,
                   zqAxes axes, bool finalList) {
  constexpr int32_t kSimple = 4;  // components
  const int32_t line = candidate.minThickness;
  // Drops what is lower than a line and also narrower than both a line and an eighth of the
  // region.
  if (element.rect.Height() < line &&
      element.rect.Width() < std::min(line, candidate.complex.BoundRect().Width() / 8))
    return false;
  const int32_t size = LengthOf(axes.Flow(element.rect)), type = candidate.avgFontHeight;
  const bool inColumn = candidate.columnNumb >= 0 && finalList;
  // Without Far East glyphs, the limit of two type sizes holds just for a column's region in the
  // final list; elsewhere the test above is enough.
  if (!page.cso->HasGlyphType(zqGlyphsFarEast)) return size > Times(type, 2) || !inColumn;
  const bool simple = element.componentCount <= kSimple;
  if (size > Times(type, 4)) return true;
  // With a type size of 20, sizes over 80 have passed already. From 41 to 80, a graphic in a
  // column of the final list must be simple. Up to 40, it must be simple and the region must have
  // no column and not be in the final list.
  return size > Times(type, 2) ? simple || !inColumn : simple && candidate.columnNumb < 0 && !finalList;
}

/// Records a pair of cuts round each gap that a graphic or table has for itself; tells whether there are any.
bool FindRegionwideCutPoints(zqRegionPage& page, const zqList* list, const zqRegCandidate& candidate,
                             int32_t typeMask, bool useTables) {
  constexpr int32_t kInside = 80;  // percent
  const zqRect bounds = candidate.complex.BoundRect();
  OpenGaps gaps(page, candidate);
  // Must come before Fix, or graphics would still find the gaps that these rules bridge.
  if (gaps.Any()) gaps.CloseAlongRules(bounds);
  if (!gaps.Any()) return false;
  InitCutPoints(page, gaps.Axes().horizontal);
  const auto inColumn = [&](const zqRect& rect) {
    return candidate.columnNumb >= 0 && bounds.Contains(rect, kInside);
  };

  zqSegm gap;
  gaps.Fix();
  for (zqGraphicElem& element : zqPrincipals(page.graphicList.get())) {
    if (!element.ContainsSubType(typeMask) || !RectsOverlap(element.rect, bounds)) continue;
    if ((element.parentRegion != nullptr && element.parentRegion != &candidate) ||
        !gaps.Find(element.rect, gap))
      continue;
    if (element.IsGrFigure()) CalcFigureOutline(page, element);
    // The graphic needs the full width for itself: no line partly covered, and free space from
    // side to side of the region.
    if (element.partlyCoveredLineCount != 0 || !segm::Covers(element.FreeSpace().XProj(), bounds.XProj()))
      continue;
    // The list is the final one when it is the page's regionList itself.
    if (!IsLargeEnough(page, candidate, element, gaps.Axes(), list == page.regionList.get())) continue;
    // There is no room for more cut points; the pairs recorded so far still count.
    if (!gaps.Cut(gap)) break;
    if (inColumn(element.rect)) element.columnNumber = candidate.columnNumb;
    if (!gaps.Any()) break;
  }

  // Taken afresh, so that gaps already cut for graphics drop out before the tables are looked at.
  gaps.Fix();
  for (zqRegCandidate& table : zqCandidates(useTables ? page.tableList.get() : nullptr)) {
    const zqRect& rect = table.complex.BoundRect();
    if (!RectsOverlap(rect, bounds) || !gaps.Find(rect, gap)) continue;
    if (!gaps.Cut(gap)) break;
    if (inColumn(rect)) table.columnNumb = candidate.columnNumb;
    if (!gaps.Any()) break;
  }
  return ActualNumbOfCutPoints(page, gaps.Axes().horizontal) > 0;
}

/// Appends a slice of the candidate to the list; tells whether it has lines.
bool MakeSlice(zqRegionPage& page, zqList* list, const zqRegCandidate& candidate, const zqRect& rect,
               bool textAbove) {
  constexpr int32_t kHalfInside = 50;  // percent of a line
  zqTxtLnSelector selector = SelectorFor(candidate);
  selector.rectToCheck = rect;
  selector.checkMode = kHalfInside;
  zqRegCandidate* slice = nullptr;
  page.status = MakeRegAndPutInList(page, list, selector, &slice, true);
  // A failure and a band without lines both give false; the caller tells them apart by
  // page.status.
  if (page.status != zqStatusOK || slice == nullptr) return false;
  slice->origin = zqRegCutAcross;
  slice->textAbove = textAbove;
  slice->textBelow = candidate.textBelow;
  slice->graphicsAbove = candidate.graphicsAbove;
  slice->graphicsBelow = candidate.graphicsBelow;
  slice->parentNumb = candidate.number;
  MarkHeaderFooter(page, *slice);
  slice->columnNumb = candidate.columnNumb;
  return true;
}

// A trimmed candidate stays in its list with a smaller rectangle. A replaced one has given its
// lines to slices, and the caller must disable it.
enum class Outcome { kUnchanged, kTrimmed, kReplaced };

/// Keeps what lies between the recorded pairs of cuts: as the candidate itself when that is one piece.
Outcome MakeRegionwideCuts(zqRegionPage& page, zqList* list, zqRegCandidate& candidate) {
  const zqAxes axes{AreLinesHorizontal(page, candidate)};
  const zqRect bounds = candidate.complex.BoundRect();
  CleanCutPoint(page, axes.horizontal);
  const std::vector<zqCutPoint>& cuts = axes.horizontal ? page.yCutPoints : page.xCutPoints;
  if (cuts.empty()) return Outcome::kUnchanged;

  zqSegm rest = axes.Flow(bounds);
  size_t i = 0;
  // A leading cut that starts a slice means that nothing is kept before it.
  if (cuts[0].startsSlice) rest.start = cuts[i++].position;
  // One piece is left when no cut remains, or just one that ends it. No slice is made then, and
  // the candidate keeps its identity.
  if (i == cuts.size() || (i + 1 == cuts.size() && cuts[i].endsSlice)) {
    if (i < cuts.size()) rest.end = cuts[i].position;
    page.status = candidate.complex.Set(BandOf(bounds, rest, axes));
    return Outcome::kTrimmed;
  }
  bool any = false;
  // Cuts are read in pairs, an end and the next start. A region from 0 to 300 with cuts at 101 and
  // 139 gives 0-101 here, and 139-300 after the loop.
  for (; i + 1 < cuts.size() && page.status == zqStatusOK; i += 2) {
    any |= MakeSlice(page, list, candidate, BandOf(bounds, {rest.start, cuts[i].position}, axes), true);
    rest.start = cuts[i + 1].position;
  }
  if (page.status == zqStatusOK)
    any |= MakeSlice(page, list, candidate, BandOf(bounds, rest, axes), candidate.textAbove);
  // If no band yielded lines, the candidate must stay, or its text would have no region.
  if (!any || page.status != zqStatusOK) return Outcome::kUnchanged;
  return Outcome::kReplaced;
}

/// The first and the last record of each region number, bullets with their lines.
std::unordered_map<int32_t, std::pair<int32_t, int32_t>> LineRanges(const zqRegionPage& page) {
  std::unordered_map<int32_t, std::pair<int32_t, int32_t>> ranges;
  for (const zqTxtLn& line : page.lines) {
    const zqTxtLn& judged = line.bulletOwner >= 0 ? page.lines[static_cast<size_t>(line.bulletOwner)] : line;
    ranges.try_emplace(judged.regionNumb, line.index, line.index).first->second.second = line.index;
  }
  return ranges;
}

}  // namespace

int16_t CalcPagewideYProjs(zqRegionPage& page) {
  page.pagewideProjs.Clear();
  // Other orientations leave the set empty, as it was cleared before this test.
  if (!IsQuarterTurn(page.pageOrientation)) return page.status;
  const zqAxes axes = AxesOf(page.pageOrientation);
  // Dividing first avoids overflow and rounds down: a width of 1003 asks for 800.
  const int32_t pagewide = LengthOf(axes.Column(page.pageRect)) / 5 * 4;
  const zqRect& text = page.orientationRects[static_cast<size_t>(page.pageOrientation)];
  // A rule may fall short of the text by one average line size at either end.
  const zqSegm core = Widened(axes.Column(text), -page.avgLineSize);
  const Rules rules(page);
  for (const zqRect& rule : axes.horizontal ? rules.horizontal : rules.vertical) {
    const zqSegm along = axes.Column(rule);
    if (LengthOf(along) < pagewide || !segm::Covers(along, core)) continue;
    page.status = page.pagewideProjs += axes.Flow(rule);
    if (page.status != zqStatusOK) break;
  }
  return page.status;
}

int16_t SeparateByPagewideElems(zqRegionPage& page, zqRegCandidate& candidate, bool* made) {
  *made = false;
  // Without a gap between rows there is nothing to cut at, and the recorded cut points are left
  // alone.
  if (candidate.commonOrientation != zqOrientUpright || candidate.crossGaps.Count() == 0) return zqStatusOK;
  InitCutPoints(page, true);
  // No cut goes through a box of text.
  OneDSet framed;
  for (const zqRegCandidate& box : zqCandidates(page.framedList.get()))
    framed += box.complex.BoundRect().YProj();

  const Rules rules(page);
  const auto cutAt = [&](const zqRegCandidate& object, int32_t tolerance) {
    const zqRect& rect = object.complex.BoundRect();
    // A box at the object's height rules out the cut, even if it stands far to the side.
    const int32_t gap = framed & rect.YProj() ? -1 : FindGapToCut(rules, candidate, rect, tolerance);
    if (gap >= 0 && !HasTextBeside(page, rect))
      AddCutPoint(page, true, candidate, gap, kSureCut, zqCutInMiddle);
  };
  for (const zqRegCandidate& table : zqCandidates(page.tableList.get()))
    cutAt(table, candidate.minThickness / 4);
  for (const zqRegCandidate& other : zqCandidates(page.complexList.get())) {
    // Turned text gets no tolerance: it must lie within the gap.
    if (other.commonOrientation != zqOrientUpright) cutAt(other, 0);
  }

  for (int32_t n = 0; n < candidate.crossGaps.Count() && !rules.horizontal.empty(); ++n) {
    OneDSet open = candidate.crossGaps.GetSegm(n);
    if (framed & open) open -= framed;
    // A box in the middle of a gap splits it in two and one that fills it leaves nothing; in both
    // cases the count is not 1 and no cut is made.
    if (open.Count() == 1 && GrLineInsideGap(page, rules, candidate, open.GetFirstSegm()))
      AddCutPoint(page, true, candidate, n, kSureCut, zqCutInMiddle);
  }
  return page.status = MakeAllCuts(page, true, candidate, candidate.state, made);
}

int16_t SeparateAllByRegionwideElems(zqRegionPage& page, zqList* list, int32_t typeMask, bool* changed,
                                     bool useTables) {
  *changed = false;
  if (page.graphicList->GetCount() == 0 && (page.tableList == nullptr || page.tableList->GetCount() == 0))
    return zqStatusOK;
  // Taken once, before slicing starts; the slices themselves are never looked up.
  auto ranges = LineRanges(page);
  // The slices that join the list are not looked at.
  zqListElement* next = list->Head();
  for (uint32_t left = list->GetCount(); left > 0 && page.status == zqStatusOK; --left) {
    // The successor is fetched first because the element may be detached below. The count taken at
    // the start ends the walk before the new slices.
    zqListElement* element = std::exchange(next, next->Next());
    zqRegCandidate& candidate = CandidateOf(element);
    if (candidate.IsDisabled()) continue;
    // Figures may have taken some of its lines, or given it some.
    zqTxtLnSelector selector;
    selector.regionNumb = candidate.number;
    // A number that no line carries gets the range 0 to 0, since operator[] inserts a zeroed pair.
    std::tie(selector.firstLine, selector.lastLine) = ranges[candidate.number];
    page.status = CalcRegProperties(page, candidate, selector);
    if (candidate.lineCount == 0) candidate.state = zqRegDisabled;
    if (candidate.IsDisabled() || !FindRegionwideCutPoints(page, list, candidate, typeMask, useTables))
      continue;

    const Outcome outcome = MakeRegionwideCuts(page, list, candidate);
    *changed = *changed || outcome != Outcome::kUnchanged;
    if (outcome != Outcome::kReplaced) continue;
    candidate.state = zqRegDisabled;
    // In the complex list itself, the replaced candidate stays where it is, disabled.
    if (list != page.complexList.get() && list->Detach(element)) page.complexList->Append(element);
  }
  return page.status;
}

// --- Between columns

bool FindXSlicePts(zqRegionPage& page, const zqRegCandidate& candidate) {
  constexpr int32_t kWideInLines = 8;
  constexpr int32_t PRIOR_INCREM = 10;
  constexpr int32_t kMostGaps = 4;
  InitCutPoints(page, false);
  // Between a few rows only a very wide gap is a gutter.
  const bool fewRows = candidate.lineBands < zqRegionPage::kMinLinesInColumn;
  const int32_t wide = Times(candidate.maxThickness, kWideInLines);
  // Many gaps between many rows speak against columns. With few rows the number does not matter,
  // because the width test below sorts the gaps out.
  if (candidate.columnNumb >= 0 || (!fewRows && candidate.alongGaps.Count() > kMostGaps)) return false;
  for (int32_t k = 0; k < candidate.alongGaps.Count(); ++k) {
    const int32_t width = LengthOf(candidate.alongGaps.GetSegm(k));
    // With lines at most 20 thick, a gap between few rows must be at least 160 wide.
    if (fewRows && width < wide) continue;
    AddCutPoint(page, false, candidate, k, fewRows ? zqScaled(wide, PRIOR_INCREM, width) : PRIOR_INCREM,
                zqCutInMiddle);
  }
  return !page.xCutPoints.empty();
}

// Compares the positions of the first and last cut in both lists. An empty list counts as -1, so
// rows win when there are no column cuts, even if both lists are empty, and columns win when just
// the row cuts are missing.
bool YSliceIsBetter(zqRegionPage& page) {
  const auto rangeOf = [](const std::vector<zqCutPoint>& cuts) {
    if (cuts.empty()) return zqSegm(-1, -1);
    const auto [first, last] = std::ranges::minmax(cuts, {}, &zqCutPoint::position);
    return zqSegm(first.position, last.position);
  };
  const zqSegm x = rangeOf(page.xCutPoints), y = rangeOf(page.yCutPoints);
  if (y.start >= x.end) return true;
  if (x.start >= y.end) return false;
  if (y.end == x.end) return true;
  // When the ranges overlap, the list that reaches further wins, and its own cuts up to the
  // other's last one are voided. Row cuts at 50 and 200 against column cuts at 80 and 120: rows
  // win, and 200 stays valid while 50 does not.
  const bool rowsWin = y.end > x.end;
  for (zqCutPoint& cut : rowsWin ? page.yCutPoints : page.xCutPoints) {
    if (cut.position <= std::min(x.end, y.end)) cut.valid = false;
  }
  return rowsWin;
}
