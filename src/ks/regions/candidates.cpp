/*
 * Makes region candidates out of the text-line records of a page, measures them and joins them. A
 * zqTxtLnSelector says which lines a step is about. Which lines belong to a candidate is written
 * in the lines themselves, as its number in regionNumb, tableNumb or frameNumb, while the
 * candidate holds the range they lie in and their measures. MakeRegAndPutInList therefore marks
 * the lines, makes and numbers the candidate, measures it by the mark and attaches the lines last.
 * Failures are left in page.status.
 */
#include "ks/regions/candidates.h"

#include <algorithm>
#include <cmath>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/columns/page_environment.h"
#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/region_candidate.h"
#include "model/cso.h"

// Region candidates from text lines: picking the lines, making the candidate, measuring it, joining two.

namespace {

/// The range of records that a selector names; false when there is nothing in it.
bool RangeOf(const zqRegionPage& page, const zqTxtLnSelector& selector, int32_t& first, int32_t& last) {
  first = std::max(0, selector.firstLine);
  // A negative bound means the page's own first or last record. False comes only from a lastLine
  // beyond the page; a reversed range passes, and the callers' loops then do not run.
  last = selector.lastLine < 0 ? page.LineCount() - 1 : selector.lastLine;
  return last < page.LineCount();
}

// Unlike RangeOf, this falls back to the whole page if either bound is unfit. On a page of 10
// lines, 3 to -1 means 0 to 9 here, but 3 to 9 there.
std::pair<int32_t, int32_t> RangeOrAll(const zqRegionPage& page, const zqTxtLnSelector& selector) {
  const int32_t first = selector.firstLine, last = selector.lastLine;
  if (first < 0 || last < first || last >= page.LineCount()) return {0, page.LineCount() - 1};
  return {first, last};
}

}  // namespace

bool SelectTextlineFromArray(const zqRegionPage& page, int32_t index, const zqTxtLnSelector& selector) {
  const zqTxtLn& line = page.lines[static_cast<size_t>(index)];
  // A bullet goes where its text goes, so the record of its owner is asked in its place. With
  // ownRecordOnly it is judged by itself.
  if (selector.ownRecordOnly || line.bulletOwner < 0) return line.SelectIt(selector);
  return line.bulletOwner < page.LineCount() &&
         page.lines[static_cast<size_t>(line.bulletOwner)].SelectIt(selector);
}

int32_t SelectTxtLinesForReg(zqRegionPage& page, int32_t mark, const zqTxtLnSelector& selector,
                             int32_t* first, int32_t* last, zqRect* bounds) {
  *first = *last = -1;
  *bounds = zqRect();
  int32_t from, to, count = 0;
  if (!RangeOf(page, selector, from, to)) return 0;
  for (int32_t i = from; i <= to; ++i) {
    zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    const bool picked = SelectTextlineFromArray(page, i, selector);
    // Lines in the range that are not picked lose an older mark, so the new mark tells the picked
    // ones apart when they are measured later.
    line.mark = picked ? mark : -1;
    if (!picked) continue;
    if (count++ == 0) *first = i;
    *last = i;
    bounds->Enclose(line.CombinedFrame());
  }
  return count;
}

int32_t CountSelectedTxtLines(const zqRegionPage& page, const zqTxtLnSelector& selector, int32_t* first,
                              int32_t* last) {
  int32_t count = 0, lowest = -1, highest = -1;
  const auto [from, to] = RangeOrAll(page, selector);
  for (int32_t i = from; i <= to; ++i) {
    if (!SelectTextlineFromArray(page, i, selector)) continue;
    if (count++ == 0) lowest = i;
    highest = i;
  }
  if (first != nullptr) *first = lowest;
  if (last != nullptr) *last = highest;
  return count;
}

int32_t CountAttachedTxtLines(const zqRegionPage& page, const zqGraphicElem& element) {
  // An element without lines must be sorted out here: RangeOrAll would turn its unset range into
  // the whole page.
  if (element.firstLine < 0 || element.lastLine < element.firstLine) return 0;
  zqTxtLnSelector selector;
  selector.firstLine = element.firstLine;
  selector.lastLine = element.lastLine;
  selector.figureNumb = element.id;
  selector.skipFigureLines = false;
  return CountSelectedTxtLines(page, selector);
}

int16_t EvalSubregionYProjs(zqRegionPage& page, bool vertical, const zqTxtLnSelector& selector,
                            OneDSet* out) {
  out->Clear();
  const auto [from, to] = RangeOrAll(page, selector);
  for (int32_t i = from; i <= to && page.status == zqStatusOK; ++i) {
    if (!SelectTextlineFromArray(page, i, selector)) continue;
    const zqRect frame = page.lines[static_cast<size_t>(i)].CombinedFrame();
    // With vertical set, the extents are those on the y axis, otherwise those on x.
    page.status = *out += ExtentAcross(frame, vertical);
  }
  return page.status;
}

int16_t MakeRegXHistogram(zqRegionPage& page, const zqRegCandidate& candidate, zqHistogram& histogram,
                          const zqTxtLnSelector* extra) {
  histogram.Clear();
  zqTxtLnSelector selector;
  // The lines are found by the number they carry, so they must have been attached to the candidate
  // before.
  selector.regionNumb = candidate.number;
  selector.orientation = candidate.commonOrientation;
  const bool horizontal = AreLinesHorizontal(page, candidate);
  for (int32_t i = std::max(0, candidate.firstLine); i <= candidate.lastLine && i < page.LineCount(); ++i) {
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    // A bullet that begins its own line is part of the text.
    if (line.bulletOwner >= 0 && line.bulletOwner != i) continue;
    if (!SelectTextlineFromArray(page, i, selector) ||
        (extra != nullptr && !SelectTextlineFromArray(page, i, *extra)))
      continue;
    const zqRect frame = line.CombinedFrame();
    const int16_t status = histogram += ExtentAlong(frame, horizontal);
    if (status != zqStatusOK) return page.status = status;
  }
  return page.status;
}

// A line belongs to one region, figure or table at a time, so the old number is replaced and the
// other two are cleared. A frame is a thing apart, and frameNumb stays.
int32_t AttachTextLinesToReg(zqRegionPage& page, int32_t number, const zqTxtLnSelector& selector) {
  int32_t from, to;
  if (!RangeOf(page, selector, from, to)) return 0;
  // All are picked first: a bullet may come after its text, by which it is judged.
  std::vector<zqTxtLn*> picked;
  for (int32_t i = from; i <= to; ++i)
    if (SelectTextlineFromArray(page, i, selector)) picked.push_back(&page.lines[static_cast<size_t>(i)]);
  for (zqTxtLn* line : picked) {
    line->regionNumb = number;
    line->figureNumb = line->tableNumb = -1;
  }
  return static_cast<int32_t>(picked.size());
}

void AttachTextLinesToFrameReg(zqRegionPage& page, int32_t number, const zqTxtLnSelector& selector) {
  int32_t from, to;
  if (!RangeOf(page, selector, from, to)) return;
  for (int32_t i = from; i <= to; ++i)
    if (SelectTextlineFromArray(page, i, selector)) page.lines[static_cast<size_t>(i)].frameNumb = number;
}

int32_t DetachTextLinesFromFrameReg(zqRegionPage& page, int32_t number) {
  int32_t count = 0;
  for (zqTxtLn& line : page.lines) {
    if (line.frameNumb < 0 || (number >= 0 && line.frameNumb != number)) continue;
    line.frameNumb = -1;
    ++count;
  }
  return count;
}

bool AreLinesHorizontal(const zqRegionPage& page, const zqRegCandidate& candidate) {
  return page.forceHorizontal || AreLinesHorizontal(candidate.domOrientation, candidate.domWritingMode);
}

// Level characters set in rows make a horizontal line, and so do turned ones set in columns. The
// other two pairings run down or up the page.
bool AreLinesHorizontal(int32_t orientation, int32_t writingMode) {
  const bool upright = IsLevel(orientation);
  return IsModeOfRows(writingMode) ? upright : !upright;
}

std::vector<tlRef> MakeTextLineRefs(const zqRegionPage& page, const zqTxtLnSelector& selector) {
  std::vector<tlRef> refs;
  // Here a lastLine of 0 also means up to the end, and one beyond the page is cut back to the last
  // record, where RangeOf would refuse it.
  const int32_t last =
      selector.lastLine < 1 ? page.LineCount() - 1 : std::min(selector.lastLine, page.LineCount() - 1);
  for (int32_t i = std::max(0, selector.firstLine); i <= last; ++i) {
    if (!SelectTextlineFromArray(page, i, selector)) continue;
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    refs.push_back({line.index, line.cso, line.orientation, line.writingMode});
  }
  // Lines of different directions can make CmpLines disagree with itself, which a library sort need not
  // survive.
  const bool sameDirection = std::all_of(refs.begin(), refs.end(), [&](const tlRef& r) {
    return IsLevel(r.orientation) == IsLevel(refs[0].orientation);
  });
  // A copy, because refs[0] changes places during the sort.
  const tlRef lead = refs.empty() ? tlRef() : refs[0];
  std::stable_sort(refs.begin(), refs.end(), [&](tlRef a, const tlRef& b) {
    // CmpLines chooses its axes by the first line alone. Giving that one the same orientation in
    // all comparisons makes the order consistent; it is taken by value, so the entry itself keeps
    // its own orientation.
    if (!sameDirection) a.orientation = lead.orientation;
    return CmpLines(a, b) < 0;
  });
  return refs;
}

int CmpLines(const tlRef& a, const tlRef& b) {
  const zqRect &r = a.cso->m_visRect, &s = b.cso->m_visRect;
  // Level lines go by top and then left, others by left and then top. Two level lines with top
  // 100, at left 50 and 300, give -1.
  const bool upright = IsLevel(a.orientation);
  const auto one = upright ? std::pair(r.top, r.left) : std::pair(r.left, r.top);
  const auto two = upright ? std::pair(s.top, s.left) : std::pair(s.left, s.top);
  return one < two ? -1 : two < one;
}

// --- Making

int16_t MakeNewRegion(zqRegionPage& page, const zqRect& rect, int32_t orientation,
                      std::unique_ptr<zqRegCandidate>& out) {
  out = std::make_unique<zqRegCandidate>();
  out->commonOrientation = orientation;
  return page.status = out->complex.Set(rect);
}

// The number is given here and not when the candidate is made. Ownership leaves the pointer before
// the list is asked, so a caller who needs the candidate afterwards must take its address first,
// as MakeRegAndPutInList does.
int16_t AddRegToList(zqRegionPage& page, zqList* list, std::unique_ptr<zqRegCandidate> candidate) {
  candidate->number = page.nextRegionNumber++;
  if (!list->Append(0, nullptr, candidate.release(), zqOwned)) page.status = zqStatusNoMemory;
  return page.status;
}

int16_t MakeRegAndPutInList(zqRegionPage& page, zqList* list, zqTxtLnSelector& selector, zqRegCandidate** out,
                            bool attach) {
  *out = nullptr;
  // AddRegToList will give out this same number. The lines are marked with it before the candidate
  // exists, so no other candidate may be numbered in between.
  const int32_t number = page.nextRegionNumber;
  std::unique_ptr<zqRegCandidate> made;

  // A table is made from the rectangle asked for and not from its lines, so it comes into being
  // without any. Its lines are assigned to it whatever attach says.
  if (list == page.tableList.get()) {
    const zqRect rect = selector.rectToCheck;
    if (MakeNewRegion(page, rect, selector.orientation, made) != zqStatusOK) return page.status;
    zqRegCandidate* table = made.get();
    if (AddRegToList(page, list, std::move(made)) != zqStatusOK) return page.status;
    *out = table;
    CalcRegProperties(page, *table, selector);
    // Measuring shrinks a candidate to its lines; a table keeps its borders.
    table->complex.Set(rect);
    for (int32_t i = table->firstLine; i >= 0 && i <= table->lastLine; ++i) {
      if (!SelectTextlineFromArray(page, i, selector)) continue;
      page.lines[static_cast<size_t>(i)].tableNumb = table->number;
      page.lines[static_cast<size_t>(i)].regionNumb = -1;
    }
    return page.status;
  }

  zqTxtLnSelector own;
  zqRect bounds;
  // Without lines, or with lines of no height, there is no candidate and no number is used up: the
  // status is good and *out stays null, which callers have to test.
  if (SelectTxtLinesForReg(page, number, selector, &own.firstLine, &own.lastLine, &bounds) == 0 ||
      bounds.Height() == 0)
    return zqStatusOK;
  if (MakeNewRegion(page, bounds, selector.orientation, made) != zqStatusOK) return page.status;
  if (!selector.complexToCheck.IsEmpty()) page.status = made->complex &= selector.complexToCheck;
  if (page.status != zqStatusOK) return page.status;
  zqRegCandidate* candidate = made.get();
  if (AddRegToList(page, list, std::move(made)) != zqStatusOK) return page.status;
  *out = candidate;

  // From here on the lines are found by their mark and not by the caller's other tests. The flags
  // are carried over, or their defaults could shut out lines that were picked.
  own.mark = number;
  own.skipFigureLines = selector.skipFigureLines;
  own.skipTableLines = selector.skipTableLines;
  own.ownRecordOnly = selector.ownRecordOnly;
  own.includeStampLines = selector.includeStampLines;
  own.figTextOnly = selector.figTextOnly;
  own.figureNumb = selector.figureNumb;
  // If cutting the outline to complexToCheck left nothing, the candidate is disabled. It stays in
  // the list and *out points to it, but no lines are attached.
  if (CalcRegProperties(page, *candidate, own) != zqStatusOK || candidate->IsDisabled()) return page.status;
  if (list == page.framedList.get()) AttachTextLinesToFrameReg(page, number, own);
  if (attach) AttachTextLinesToReg(page, number, own);
  return page.status;
}

// --- Measuring

namespace {

// Directions of -1 mean none seen yet, on which CountDirection relies, and the minima start so
// high that the first line replaces them. The outline and the number are kept.
void ForgetMeasures(zqRegCandidate& c) {
  c.commonOrientation = c.commonWritingMode = c.domOrientation = c.domWritingMode = -1;
  c.lineCount = c.lineBands = 0;
  c.firstLine = c.lastLine = -1;
  c.minThickness = c.minFontHeight = INT32_MAX;
  c.maxThickness = c.avgThickness = c.maxFontHeight = c.avgFontHeight = 0;
  for (OneDSet* set : {&c.alongProjs, &c.crossProjs, &c.alongGaps, &c.crossGaps}) set->Clear();
  c.hist.Clear();
}

/// Sums up in a candidate what its lines are like, while CalcRegProperties goes through them.
class LineMeasure {
 public:
  explicit LineMeasure(zqRegCandidate& candidate) : c(candidate) {}

  /// With growOutline the outline takes in the rule that decorates the line.
  int16_t Add(const zqTxtLn& line, int32_t index, bool growOutline) {
    const zqRect frame = line.CombinedFrame();
    if (c.lineCount++ == 0) c.firstLine = index;
    c.lastLine = index;
    if (line.frameElem != nullptr && growOutline) {
      if (const int16_t status = c.complex += frame; status != zqStatusOK) return status;
    }
    m_bounds.Enclose(frame);
    CountDirection(line);

    // The font height stands in for the thickness of a line without direction, as there is no
    // telling which side of its frame to measure. Such a line is projected later, by
    // ProjectTheRest.
    int32_t size = line.fontHeight;
    bool horizontal, vertical;
    line.GetDirection(&horizontal, &vertical);
    if (horizontal || vertical) {
      (horizontal ? m_someHorizontal : m_someVertical) = true;
      if (const int16_t status = Project(frame, horizontal); status != zqStatusOK) return status;
      size = LengthAcross(frame, horizontal);
    } else {
      m_someOdd = true;
    }
    c.minThickness = std::min(c.minThickness, size);
    c.maxThickness = std::max(c.maxThickness, size);
    m_thickness += size;
    c.minFontHeight = std::min(c.minFontHeight, line.fontHeight);
    c.maxFontHeight = std::max(c.maxFontHeight, line.fontHeight);
    m_fontHeight += line.fontHeight;
    return zqStatusOK;
  }

  /// The means, and the direction of most lines.
  void Conclude() {
    if (c.lineCount > 0) {
      c.avgThickness = static_cast<int32_t>(m_thickness / c.lineCount);
      c.avgFontHeight = static_cast<int32_t>(m_fontHeight / c.lineCount);
    }
    c.domOrientation =
        IsMixed() ? zqPageEnvironment::IndexOfMost(m_orientations, zqOrientOther) : c.commonOrientation;
    c.domWritingMode = IsMixed() ? zqPageEnvironment::IndexOfMost(m_modes, zqWriteBtRl) : c.commonWritingMode;
  }

  /// Lines of one direction only make rows and columns. Where there are both, the rarer ones are left out;
  /// lines that have none go with the others.
  int16_t ProjectTheRest(const zqRegionPage& page, const zqTxtLnSelector& selector, int32_t from) {
    // Conclude must have run, since the dominant direction is taken from its results. If both
    // directions occur, the projections start again from nothing with the lines of the dominant
    // one. If only lines without direction are missing, they are added to what Add has gathered,
    // and the others are passed over lest they count twice.
    if (!IsMixed() && !m_someOdd) return zqStatusOK;
    const bool both = m_someHorizontal && m_someVertical;
    if (both) {
      c.alongProjs.Clear();
      c.crossProjs.Clear();
      c.hist.Clear();
    }
    const bool dominant = IsHorizontalText(c.domOrientation, c.domWritingMode);
    for (int32_t i = std::max(from, c.firstLine); i <= c.lastLine; ++i) {
      if (!SelectTextlineFromArray(page, i, selector)) continue;
      const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
      bool horizontal, vertical;
      line.GetDirection(&horizontal, &vertical);
      const bool odd = !horizontal && !vertical;
      if (!odd && (!both || horizontal != dominant)) continue;
      if (const int16_t status = Project(line.cso->m_visRect, dominant); status != zqStatusOK) return status;
    }
    return zqStatusOK;
  }

  const zqRect& Bounds() const { return m_bounds; }

 private:
  bool IsMixed() const { return c.commonOrientation == zqOrientMixed || c.commonWritingMode == zqWriteMixed; }

  void CountDirection(const zqTxtLn& line) {
    // Such values would reach outside the two arrays. The line still counts for thickness and font
    // height.
    if (line.orientation < 0 || line.orientation > zqOrientMixed || line.writingMode < 0 ||
        line.writingMode > zqWriteMixed)
      return;
    const auto share = [](int32_t& common, int32_t value, int32_t mixed) {
      // Once two values differ the result is mixed and stays so: 0, 0, 1, 0 gives 0, 0, mixed,
      // mixed.
      common = common == -1 || common == value ? value : mixed;
    };
    ++m_orientations[static_cast<size_t>(line.orientation)];
    ++m_modes[static_cast<size_t>(line.writingMode)];
    share(c.commonOrientation, line.orientation, zqOrientMixed);
    share(c.commonWritingMode, line.writingMode, zqWriteMixed);
  }

  int16_t Project(const zqRect& r, bool horizontal) {
    const zqSegm along = ExtentAlong(r, horizontal);
    // All three additions are carried out before the first status is looked at; the first failure
    // among them is returned.
    for (const int16_t status :
         {c.alongProjs += along, c.hist += along, c.crossProjs += ExtentAcross(r, horizontal)}) {
      if (status != zqStatusOK) return status;
    }
    return zqStatusOK;
  }

  zqRegCandidate& c;
  zqRect m_bounds;
  std::array<int32_t, zqOrientMixed + 1> m_orientations{};
  std::array<int32_t, zqWriteMixed + 1> m_modes{};
  int64_t m_thickness = 0, m_fontHeight = 0;  // sums
  bool m_someHorizontal = false, m_someVertical = false, m_someOdd = false;
};

}  // namespace

// Measures are built anew from the lines that the selector picks, so this has to be called again
// when lines have come or gone. For a candidate with a stamp layer the caller's selector is
// changed, and stays so.
int16_t CalcRegProperties(zqRegionPage& page, zqRegCandidate& c, zqTxtLnSelector& selector) {
  ForgetMeasures(c);
  if (c.complex.IsEmpty()) {
    // Nothing is left of it, which is no reason to give up the page.
    c.state = zqRegDisabled;
    return page.status;
  }
  const bool oneRect = c.complex.GetNumberOfEntries() == 1;
  if (c.stampLayer != 0) selector.includeStampLines = true;
  int32_t from, to;
  if (!RangeOf(page, selector, from, to)) return page.status;

  LineMeasure measure(c);
  for (int32_t i = from; i <= to; ++i) {
    if (!SelectTextlineFromArray(page, i, selector)) continue;
    const int16_t status = measure.Add(page.lines[static_cast<size_t>(i)], i, !oneRect);
    if (status != zqStatusOK) return page.status = status;
  }
  measure.Conclude();
  if (const int16_t status = measure.ProjectTheRest(page, selector, from); status != zqStatusOK)
    return page.status = status;
  const zqRect& bounds = measure.Bounds();

  if (c.alongProjs.Count() > 1) c.alongProjs.GetAllGaps(&c.alongGaps);
  if (c.crossProjs.Count() > 1) c.crossProjs.GetAllGaps(&c.crossGaps);
  // Lines side by side share a band, so there may be fewer bands than lines.
  c.lineBands = c.crossProjs.Count();

  // A single rectangle shrinks to its lines if it contains them. An outline of several rectangles
  // keeps its shape, and can only have grown in Add.
  if (oneRect && c.lineCount > 0 && c.complex.Contains(bounds, 100) &&
      c.complex.BoundArea() != bounds.Area()) {
    page.status = c.complex.Set(bounds);
  }
  CalcAlignment(c.hist, c.crossProjs.SumLength(), &c.startAlign, &c.endAlign);
  return page.status;
}

// Rates from 0 to 100 how well the lines agree on where they begin and end, and returns the
// greatest number of lines over one point. total, the summed thickness of the rows, gives the
// scale for the height.
int32_t CalcAlignment(const zqHistogram& histogram, int32_t total, int32_t* left, int32_t* right) {
  // A quarter turn is about 1.571, so a steep climb comes to 99 at most; 100 is left to edges
  // where the first step is already the highest.
  constexpr double kRightAngle = 1.58;  // radians, rounded up
  *left = *right = 0;
  zqSegm range;
  const int32_t most = histogram.MaxAndRange(&range, nullptr, nullptr);
  const int32_t steps = histogram.Count() - 1;  // the last point ends the last step
  if (total <= 0 || steps < 1) return most;
  if (most == 1) {
    *left = *right = 100;
    return most;
  }
  // The flatter the way up to the highest value, the less the lines agree on where they begin.
  const std::vector<zqHistPoint> points(histogram.begin(), histogram.end());
  // Say the points are 0 with value 1, 20 with 3 and 200 with 0, range.start is 0 and total is 30.
  // From the left, x is 0 + 20 = 20 and y is 10 + 30 = 40, an angle of 1.107 and a result of 70.
  // From the right the first step has the highest value, which gives 100. A step reaches to the
  // next point, hence at + 1 on that side.
  const auto climb = [&](bool fromLeft) {
    double x = 0, y = 0;
    for (int32_t i = 0; i < steps; ++i) {
      const auto at = static_cast<size_t>(fromLeft ? i : steps - 1 - i);
      const int32_t value = points[at].value;
      if (i == 0 && value == most) return 100;
      x += fromLeft ? double{1} * points[at].coordinate - range.start
                    : double{1} * range.end - points[at + 1].coordinate;
      y += static_cast<double>(int64_t{value} * total / most);
      if (value == most) break;
    }
    return y < 1 && x < 0 ? 0 : static_cast<int32_t>(std::atan2(y, x) * 100 / kRightAngle);
  };
  *left = climb(true);
  *right = climb(false);
  return most;
}

// --- Joining

int16_t CombineRegns(zqRegionPage& page, zqRegCandidate& kept, zqRegCandidate& absorbed, bool asRect) {
  // Without measured lines nothing is joined, and the other candidate is not disabled either.
  if (absorbed.lineCount == 0 || absorbed.firstLine < 0 || absorbed.lastLine < 0) return zqStatusOK;
  const zqRect first = kept.complex.BoundRect();
  zqRect second = absorbed.complex.BoundRect();
  zqTxtLnSelector selector;
  selector.firstLine = absorbed.firstLine;
  selector.lastLine = absorbed.lastLine;
  selector.regionNumb = absorbed.number;
  if (AttachTextLinesToReg(page, kept.number, selector) == 0) return zqStatusOK;

  // Say the first reaches from 0 to 100 on x, and they overlap on y. A second from 150 to 250 is
  // stretched to 100 to 250, and one from -80 to -20 to -80 to 0. One from 60 to 250 would become
  // 60 to 0, which is not valid, so it gets its old bounds back.
  const bool x = segm::Overlap(first.XProj(), second.XProj());
  const bool y = segm::Overlap(first.YProj(), second.YProj());
  // Pieces that overlap on neither axis lie diagonally, and stretching one along a single axis
  // would not make them touch.
  if (asRect || (!x && !y)) {
    page.status = kept.complex.Set(Enclosing(first, second));
  } else {
    // The other piece is stretched until the two touch.
    if (y) {
      (second.left < first.right ? second.right : second.left) =
          second.left < first.right ? first.left : first.right;
    } else {
      (second.top < first.bottom ? second.bottom : second.top) =
          second.top < first.bottom ? first.top : first.bottom;
    }
    // Nothing would be left of one that begins inside the first, and its lines would stand outside the
    // outline.
    if (!second.IsValid()) second = absorbed.complex.BoundRect();
    // What the kept outline was before gives way to its bounding rectangle.
    page.status = kept.complex.Set(first);
    if (page.status == zqStatusOK) page.status = kept.complex += second;
  }
  if (page.status != zqStatusOK) return page.status;
  // The absorbed lines carry the kept number by now, so one selector finds the lines of both.
  // Measuring before they were attached would miss them.
  zqTxtLnSelector all;
  all.regionNumb = kept.number;
  CalcRegProperties(page, kept, all);
  absorbed.state = zqRegDisabled;
  return page.status;
}
