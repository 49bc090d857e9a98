/*
 * Collects evidence for and against separators from the lines, ruling lines, flows and graphics
 * around them. One part compares the rows on both sides of a separator, another looks for ruling
 * lines along it, and a third weighs the text that keeps to one side against the flows that cross.
 * The functions work on sets of ranges along the flow or across the columns, in which ranges that
 * run together count as one. Only the check for ruling lines changes the separators; the others
 * just answer.
 */
#include "ks/regions/columns/separators/separator_evidence.h"

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/columns/page_environment.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/region_candidate.h"
#include "model/text_line.h"

using namespace segm;

namespace {

// The two answers of JuxtaposeNeighborColumnsProjections; LinesAtDifferentLevels tests for the
// first.
constexpr int32_t kOutOfStep = 10, kInStep = 100;

/// Two views of where the rows of some lines are.
struct Rows {
  OneDSet bodies;  ///< one font size from each baseline
  OneDSet frames;

  /// The view in which fewer rows run together.
  const OneDSet& Finer() const { return frames.Count() > bodies.Count() ? frames : bodies; }
};

Rows GetFontAndLinesProjs(const zqRegionPage& page, zqAxes axes, const zqTxtLnSelector& selector) {
  Rows rows;
  for (const zqTxtLn& line : page.lines) {
    // The test for a text line also guards the cast to zqTextLine below.
    if (!SelectTextlineFromArray(page, line.index, selector) || !line.IsTxtLine()) continue;
    const int32_t base = zqClampCoord(static_cast<zqTextLine*>(line.cso)->BaseLine(true) + 0.5);
    const bool glyphsBefore = ReadsForwards(line.orientation);
    // The body lies on the side of the baseline where the glyphs stand: for a baseline at 700 and
    // a font height of 12, from 688 to 700 or from 700 to 712. The sums are made in 64 bits and
    // clamped, so they cannot overflow near the limits.
    rows.bodies += glyphsBefore ? zqSegm(zqClampCoord(int64_t{base} - line.fontHeight), base)
                                : zqSegm(base, zqClampCoord(int64_t{base} + line.fontHeight));
    rows.frames += axes.Flow(line.CombinedFrame());
  }
  return rows;
}

// Compares only the outermost ends, so gaps inside do not matter. Both sets must have a range,
// which the caller checks first.
bool SpansMeet(const OneDSet& a, const OneDSet& b) {
  return Meet({a.Start(), a.End()}, {b.Start(), b.End()});
}

/// Where ruling lines run along a separator.
OneDSet ProjectionsOfGraphLinesInsideSeparator(const zqRegionPage& page, const zqColSepar& separator) {
  OneDSet ranges;
  const zqRect rect = separator.Rect();
  if (!rect.IsValid()) return ranges;
  zqPageEnvironment::ProjectRulingLines(page.rulingLines.get(), separator.vertical, separator.vertical, rect,
                                        nullptr, &ranges);
  ranges &= separator.extent;
  return ranges;
}

/// The flows on one side of a separator.
struct Side {
  OneDSet rows;
  OneDSet extents;

  // Cuts the rows to the stretches where the other side has flows and counts the ranges that are
  // left.
  int32_t RowsBeside(const Side& other) const {
    OneDSet beside = rows;
    beside &= other.extents;
    return beside.Count();
  }
};

}  // namespace

bool LinesAtDifferentLevels(const zqRegionPage& page, const zqRegCandidate* candidate,
                            const zqColSepar& separator) {
  if (candidate == nullptr) return false;
  const zqAxes axes{AreLinesHorizontal(page, *candidate)};
  const zqRect& bounds = candidate->complex.BoundRect();
  const auto linesIn = [&](const zqSegm& side) {
    zqTxtLnSelector selector;
    selector.regionNumb = candidate->number;
    selector.checkMode = 100;
    selector.rectToCheck = axes.Rect(side, axes.Flow(bounds));
    if (candidate->complex.GetNumberOfEntries() > 1) selector.SetComplexToCheck(&candidate->complex, 100);
    return selector;
  };
  // The middle of the separator divides the candidate, so both sides together span its whole
  // width.
  const int32_t middle = Middle(separator.position);
  return JuxtaposeNeighborColumnsProjections(page, *candidate, linesIn({axes.Column(bounds).start, middle}),
                                             linesIn({middle, axes.Column(bounds).end})) == kOutOfStep;
}

int32_t JuxtaposeNeighborColumnsProjections(const zqRegionPage& page, const zqRegCandidate& candidate,
                                            const zqTxtLnSelector& first, const zqTxtLnSelector& second) {
  const zqAxes axes{AreLinesHorizontal(page, candidate)};
  const Rows a = GetFontAndLinesProjs(page, axes, first), b = GetFontAndLinesProjs(page, axes, second);
  if (a.bodies.Count() == 0 || b.bodies.Count() == 0 || !SpansMeet(a.bodies, b.bodies) ||
      !SpansMeet(a.frames, b.frames))
    return kInStep;
  // A row that stands between two of the other side makes one of the three.
  OneDSet both = a.Finer();
  // Rows from 0 to 10, 14 to 24 and 28 to 38 against rows from 8 to 16 and 22 to 30 fuse into a
  // single range, which is fewer than 3: out of step. Three rows at the same levels on both sides
  // stay 3: in step.
  both += b.Finer();
  return both.Count() < std::max(a.Finer().Count(), b.Finer().Count()) ? kOutOfStep : kInStep;
}

int32_t CheckVertLinesInsideSeparators(const zqRegionPage& page, const zqRegCandidate* candidate,
                                       std::vector<zqColSepar>& separators) {
  if (page.rulingLines == nullptr || page.rulingLines->GetCount() == 0) return 0;
  // For a candidate twice its minThickness is asked, for a page half the length of its text.
  const int64_t needed = candidate != nullptr ? int64_t{2} * candidate->minThickness
                                              : AxesOf(page.pageOrientation).FlowSize(page.textRect) / 2;
  int32_t ruled = 0;
  for (zqColSepar& separator : separators) {
    if (!separator.IsInner()) continue;
    if (!separator.rulingLine) {
      const OneDSet rules = ProjectionsOfGraphLinesInsideSeparator(page, separator);
      // The lengths are added up, so a rule broken into pieces counts as much as a whole one.
      if (rules.Count() == 0 || rules.SumLength() < needed) continue;
      separator.rulingLine = true;
      separator.confidence = separator.baseConfidence = 100;
    }
    // Separators that were marked as ruled earlier are counted too, without another test.
    ++ruled;
  }
  return ruled;
}

zqFlowVerdict SeparatorAgreesWithFlows(const zqRegionPage& page, const zqRegCandidate* candidate,
                                       const zqColSepar& separator, const zqSegm& span) {
  zqFlowVerdict verdict;
  if (page.flowList->GetCount() == 0) return verdict;
  const zqAxes axes{candidate != nullptr ? AreLinesHorizontal(page, *candidate)
                                         : !IsSideways(page.pageOrientation)};
  const auto concerned = [&](const zqRect& r) {
    return (candidate == nullptr || RectsOverlap(r, candidate->complex.BoundRect())) &&
           Overlap(axes.Flow(r), separator.extent) && Overlap(axes.Column(r), span);
  };

  Side before, after, across;
  for (const zqRegCandidate& flow : zqEnabledCandidates(page.flowList.get())) {
    const zqRect& bounds = flow.complex.BoundRect();
    if (!concerned(bounds)) continue;
    ++verdict.flowCount;
    verdict.flowExtents += axes.Flow(bounds);
    const zqSegm width = axes.Column(bounds);
    // The first test wins. For a position from 100 to 120, a flow from 10 to 115 is before, one
    // from 10 to 300 is across, and one from 110 to 300 is after.
    Side& side = width.end <= separator.position.end      ? before
                 : width.start < separator.position.start ? across
                                                          : after;
    side.rows += flow.crossProjs;
    side.extents += axes.Flow(bounds);
  }
  int32_t keeping = before.rows.Count() + after.rows.Count(), crossing = across.rows.Count();
  // With 5 rows on each side, all facing a flow, and 2 rows across, 20 stand against 4, an
  // agreement of 83 percent.
  if (before.rows.Count() > 0 && after.rows.Count() > 0) {
    // Rows that face a flow on the other side count twice, and so do those that cross.
    keeping += before.RowsBeside(after) + after.RowsBeside(before);
    crossing *= 2;
  }
  for (const zqGraphicElem& element : Principals(page)) {
    const bool hasText = element.crossedLineCount != 0 || element.partlyCoveredLineCount != 0 ||
                         element.enclosedLineCount != 0;
    if (!hasText || !concerned(element.rect)) continue;
    const zqSegm width = axes.Column(element.rect);
    // An element that spans the separator is left out altogether and does not count as crossing.
    if (width.end <= separator.position.end || width.start >= separator.position.start)
      keeping += CountAttachedTxtLines(page, element);
  }
  // Nothing to weigh, which also avoids a division by 0. The count and extents of the flows are
  // still filled in.
  if (keeping + crossing == 0) return verdict;

  constexpr int32_t kConvincing = 80, kClearLead = 20;  // percent
  verdict.agreement = zqScaled(keeping, 100, keeping + crossing);
  // Halving turns a middling share into a refusal: 79 becomes 39 against 61, a lead of -22. So a
  // share below 80 answers -1, and 80 or more answers 1.
  if (verdict.agreement < kConvincing) verdict.agreement /= 2;
  verdict.disagreement = 100 - verdict.agreement;
  const int32_t lead = verdict.agreement - verdict.disagreement;
  verdict.answer = lead > kClearLead ? 1 : lead < -kClearLead ? -1 : 0;
  return verdict;
}

zqSegm SpanBetweenNeighbors(const std::vector<zqColSepar>& separators, size_t count, size_t index,
                            zqSegm extent) {
  // A neighbour that overlaps the separator or is out of order does not narrow the span. With an
  // extent from 0 to 600, a neighbour ending at 150 and another starting at 400 leave 150 to 400.
  const zqSegm& own = separators[index].position;
  if (index > 0 && separators[index - 1].position.end < own.start)
    extent.start = separators[index - 1].position.end;
  if (index + 1 < count && separators[index + 1].position.start > own.end)
    extent.end = separators[index + 1].position.start;
  return extent;
}
