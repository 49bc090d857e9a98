/*
 * Judges separators by everything else that the page offers and changes their confidences in
 * place. Agreement with the flows, or else with the order of writing, is set first, because the
 * first confidences are calculated from it. Marginal text, pictures and ruling lines come next,
 * and only when none of them explains the separators are they tested for a table; what was found
 * leads to a second scoring. At the end, separators between labels and values lose their
 * confidence, and for a whole page the strong ones that lines cross get corrected ends.
 */
#include "ks/regions/columns/separators/separator_evaluation.h"

#include <algorithm>
#include <array>
#include <map>
#include <span>
#include <utility>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/columns/separators/profile_separators.h"
#include "ks/regions/columns/separators/separator_evidence.h"
#include "ks/regions/columns/separators/separator_geometry.h"
#include "ks/regions/columns/separators/trim_separators.h"
#include "ks/regions/region_candidate.h"
#include "model/text_line.h"

using namespace segm;

namespace {

using Separators = std::vector<zqColSepar>;

constexpr int32_t kFairAgreement = 50;  // percent

/// The text lines of the page in the order in which they were written.
std::vector<int32_t> LinesAsWritten(const zqRegionPage& page) {
  // Only text lines are collected, and the sort reads the serial of these alone. Lines with equal
  // serials keep the order they have on the page.
  std::vector<int32_t> lines;
  for (int32_t i = 0; i < page.LineCount(); ++i)
    if (page.lines[static_cast<size_t>(i)].IsTxtLine()) lines.push_back(i);
  std::ranges::stable_sort(lines, {},
                           [&](int32_t i) { return page.lines[static_cast<size_t>(i)].cso->m_serial; });
  return lines;
}

/// Whether the text on each side of a separator was written as a whole, or one side between two parts of the
/// other. The rows of a table tell after a few lines that it was not, and of texts below each other, as a
/// note and the table above it, that is true anyway.
bool AreSidesWrittenInTurn(const zqRegionPage& page, std::span<const int32_t> lines,
                           const zqColSepar& separator, const zqRect& area) {
  constexpr int32_t kOnItsSide = 95;  // percent of a line
  constexpr int kMostTurns = 3;
  const zqAxes axes{separator.vertical};
  std::array<zqTxtLnSelector, 2> sides;
  // The two sides reach from the edges of the area to the separator, and along it only as far as
  // its extent. If either is empty there is nothing to compare.
  sides[0].rectToCheck = axes.Rect({axes.Column(area).start, separator.position.start},
                                   Common(axes.Flow(area), separator.extent));
  sides[1].rectToCheck =
      axes.Rect({separator.position.end, axes.Column(area).end}, Common(axes.Flow(area), separator.extent));
  for (zqTxtLnSelector& side : sides) {
    if (!side.rectToCheck.IsValid()) return false;
    side.checkMode = kOnItsSide;
  }
  // A turn begins whenever the writing changes sides. Left, left, right, left makes 3 turns and
  // passes; one more change to the right makes a fourth and refuses.
  int turns = 0;
  const zqTxtLnSelector* last = nullptr;
  // Inverted at first, so that the first line enclosed sets both ends.
  std::array<zqSegm, 2> heights{zqSegm(INT32_MAX, INT32_MIN), zqSegm(INT32_MAX, INT32_MIN)};
  for (const int32_t i : lines) {
    const auto* const side = std::ranges::find_if(
        sides, [&](const zqTxtLnSelector& selector) { return SelectTextlineFromArray(page, i, selector); });
    // A line that belongs to neither side, such as one across the separator, is passed over and
    // ends no turn.
    if (side == sides.end()) continue;
    heights[static_cast<size_t>(side - sides.begin())].Enclose(
        axes.Flow(page.lines[static_cast<size_t>(i)].CombinedFrame()));
    if (side == last) continue;
    last = side;
    if (++turns > kMostTurns) return false;
  }
  // A single turn means that only one side has text, which proves nothing about the separator.
  return turns > 1 && Overlap(heights[0], heights[1]);
}

/// How far to follow flows that confirm only some separators: far when the columns between these alone are
/// more even than all columns.
int32_t EvaluateFlowSyncedSeparators(const Separators& separators, const zqRect& area) {
  constexpr int32_t kUneven = 30, kEven = 50, kLeastBacking = 10;  // percent
  const zqColumnWidths columns = CalcColumnWidths(separators, area);
  // A group is the run of columns between two confirmed separators, together with the unconfirmed
  // separators inside it. Columns of 80, 300 and 400, where the first separator is 20 wide and
  // unconfirmed and the second is confirmed, make two groups of 400.
  int32_t narrowestGroup = columns.sumWidth, widestGroup = 0, group = 0;
  for (size_t i = 0; i < columns.widths.size(); ++i) {
    group += columns.widths[i];
    // Separator i follows column i. The last column has no separator behind it and so closes the
    // last group.
    if (i < separators.size() && separators[i].flowAgreement < 1) {
      group += Length(separators[i].position);
      continue;
    }
    narrowestGroup = std::min(narrowestGroup, group);
    widestGroup = std::max(widestGroup, group);
    group = 0;
  }
  // The narrowest as a percentage of the widest, in steps of 4: 80 of 400 gives 5 and then 20.
  const auto evenness = [](int32_t narrowest, int32_t widest) {
    return widest < 1 ? 0 : 4 * zqScaled(narrowest, 25, widest);
  };
  const int32_t ofColumns = evenness(columns.minWidth, columns.maxWidth);
  const int32_t ofGroups = evenness(narrowestGroup, widestGroup);
  if (ofColumns == 0 || ofGroups == 0) return 0;
  // In the example of 80, 300 and 400 the columns score 20 and the groups 100, so the weight is
  // (100 - 20) / 2 = 40. Where the groups are uneven, or the columns alone are even enough, it is
  // half the groups' score.
  return ofGroups < kUneven || ofColumns > kEven ? ofGroups / 2
                                                 : std::max(kLeastBacking, (ofGroups - ofColumns) / 2);
}

void AskFlows(const zqRegionPage& page, Separators& separators, const zqRegCandidate* candidate,
              const zqRect& area) {
  // A first pass stores each verdict as a signed number. If no separator is confirmed these
  // numbers stand; otherwise a common weight replaces them and only the sign still counts.
  size_t confirmed = 0;
  for (size_t i = 0; i < separators.size(); ++i) {
    zqColSepar& s = separators[i];
    const zqSegm span =
        SpanBetweenNeighbors(separators, separators.size(), i, zqAxes{s.vertical}.Column(area));
    const zqFlowVerdict verdict = SeparatorAgreesWithFlows(page, candidate, s, span);
    s.flowAgreement = verdict.answer > 0 ? verdict.agreement : verdict.answer < 0 ? -verdict.disagreement : 0;
    confirmed += verdict.answer > 0;
  }
  if (confirmed == 0) return;
  // The uneven case reads the signs from the first pass, so the weight must be known before the
  // next loop overwrites them.
  const int32_t weight =
      confirmed == separators.size() ? kFairAgreement : EvaluateFlowSyncedSeparators(separators, area);
  // A separator on which the flows gave no answer counts as refused here as soon as another one is
  // confirmed.
  for (zqColSepar& s : separators) s.flowAgreement = s.flowAgreement > 0 ? weight : -weight;
  // A weight of 0 leaves no positive agreement even though one was confirmed, hence the test
  // against end() below. A lone confirmed separator whose sides are out of step gets double
  // weight: 50 becomes 100, and 40 becomes 80.
  const auto only = std::ranges::find_if(separators, [](const zqColSepar& s) { return s.flowAgreement > 0; });
  if (confirmed == 1 && only != separators.end() && LinesAtDifferentLevels(page, candidate, *only))
    only->flowAgreement = std::min(2 * weight, 100);
}

/// Whether a candidate is all that the page has between its head and its foot, and most of its text.
bool IsBodyOfPage(const zqRegionPage& page, const zqRegCandidate& candidate) {
  if (candidate.headerFooter != 0 || candidate.complex.BoundRect().Area() < 3 * page.textRect.Area() / 4)
    return false;
  // Siblings that are headers or footers do not count against the candidate.
  return std::ranges::none_of(zqEnabledCandidates(page.complexList.get()), [&](const zqRegCandidate& other) {
    return &other != &candidate && other.parentNumb == candidate.parentNumb && other.headerFooter == 0;
  });
}

/// The bullets in the first eighth of the column that follows a separator in the direction of the lines.
int32_t BulletsAtColumnEdge(const zqRegionPage& page, const zqRegCandidate& candidate,
                            const zqColSepar& separator, const zqColSepar* next) {
  const int32_t orientation = candidate.commonOrientation;
  const zqAxes axes{separator.vertical};
  // Bullets mark the start of a column only where the lines run across the separator; for other
  // orientations the answer is 0.
  if (!IsQuarterTurn(orientation) || axes.horizontal != CountsAsLevel(orientation)) return 0;
  const auto centreOf = [](const zqColSepar& s) {
    const zqPoint centre = s.Rect().Center();
    return s.vertical ? centre.x : centre.y;
  };
  const zqRect& bounds = candidate.complex.BoundRect();
  const bool ascending = LinesRunWithAxis(orientation);
  const int32_t centre = centreOf(separator);
  // The column is measured from centre to centre, or to the edge of the candidate when there is no
  // next separator. With centres at 1000 and 1800 and ascending lines, bullets are looked for from
  // 1000 to 1100.
  const int32_t width = next != nullptr ? std::abs(Length({centre, centreOf(*next)}))
                        : ascending     ? Length({centre, axes.Column(bounds).end})
                                        : Length({axes.Column(bounds).start, centre});
  const zqRect edge = axes.Rect(
      ascending ? zqSegm(centre, centre + width / 8) : zqSegm(centre - width / 8, centre), axes.Flow(bounds));
  return static_cast<int32_t>(std::ranges::count_if(page.lines, [&](const zqTxtLn& line) {
    return line.charBulletLine >= 0 && RectsOverlap(line.charBulletRect, edge);
  }));
}

/// Ruling lines in some separators speak against the others; a list that begins behind a weak one speaks for
/// it.
void ScoreAgain(const zqRegionPage& page, Separators& separators, const zqRegCandidate* candidate,
                int32_t peak, bool someRuled) {
  constexpr int32_t kFewestBullets = 3;
  const bool hasList = candidate != nullptr && page.charBulletCount >= kFewestBullets &&
                       RectsOverlap(page.bulletExtent, candidate->complex.BoundRect()) &&
                       !page.cso->HasGlyphType(zqGlyphsFarEast);
  for (size_t i = 0; i < separators.size(); ++i) {
    zqColSepar& s = separators[i];
    // Comes first, since it sets the confidences anew and would undo the changes below.
    if (s.positionAdjust != 0) EvaluateOneMinBasedSeparator(s, peak);
    // With a confidence of 80, a ruled separator rises to 90 and one without a rule falls to 40.
    if (someRuled) s.baseConfidence = (s.baseConfidence + (s.rulingLine ? 100 : 0)) / 2;
    if (!hasList || s.baseConfidence >= zqColSepar::kStrong) continue;
    const zqColSepar* next = i + 1 < separators.size() ? &separators[i + 1] : nullptr;
    const int32_t shares =
        zqRamp(BulletsAtColumnEdge(page, *candidate, s, next), {kFewestBullets, 2}, {6, 4});
    // The old confidence is one share and the others are 100. From 40, 3 bullets with 2 shares
    // give 70, and 6 bullets with 4 shares give 85.
    s.baseConfidence = (s.baseConfidence + 100 * (shares - 1)) / shares;
    s.ReevaluatePosition();
  }
}

// Serves both to decide whether ends are worth looking for and to pick the separators in that
// search, so the two cannot disagree.
bool IsStrongAndCrossed(const zqColSepar& s) {
  return s.baseConfidence >= zqColSepar::kStrong && s.valley != 0 && !s.endsCorrected;
}

/// Finds the longest stretch of each strong separator in which no line crosses its middle.
void CalcSeparatorsCorrectedEnds(const zqRegionPage& page, Separators& separators, bool maybeTable) {
  constexpr int32_t kCrosses = 10;  // percent of its height
  for (zqColSepar& s : separators) {
    if (s.valley == 0 && !s.endsCorrected) {
      s.endsCorrected = true;
      s.correctedEnds.start = s.extent.start;
    }
    if (!IsStrongAndCrossed(s)) continue;
    const zqAxes axes{s.vertical};
    const int32_t quarter = Length(s.position) / 4;
    // Only the middle half counts: of a position from 100 to 140, lines must reach into 110 to
    // 130. Those that merely touch an outer quarter do not shorten the separator.
    const zqRect core = axes.Rect({s.position.start + quarter, s.position.end - quarter}, s.extent);
    OneDSet crossing;
    for (const zqTxtLn& line : page.lines) {
      if (line.SignificantOverlap(core, kCrosses)) crossing += axes.Flow(line.CombinedFrame());
    }
    OneDSet free(s.extent);
    free -= crossing;
    // Without a crossing line there is nothing to cut, and without a free stretch nothing to keep,
    // so the ends stay uncorrected in both cases.
    if (crossing.Count() == 0 || free.Count() == 0) continue;
    s.endsCorrected = free.GetMaxSegm(&s.correctedEnds, true);
    if (!maybeTable) s.correctedEnds.start = EndOfTextAcross(page, page.textRect, s, s.correctedEnds.start);
  }
}

}  // namespace

int32_t RowsWrittenAcross(const zqRegionPage& page, const zqColSepar& separator, const zqRect& area,
                          int32_t labelsBefore) {
  constexpr int32_t kFewestLabels = 4;
  const zqAxes axes{separator.vertical};
  const zqRect covered = axes.Rect(axes.Column(area), Common(axes.Flow(area), separator.extent));
  // Whole rows are gathered beforehand, because a row may consist of several lines of which only
  // one reaches the separator.
  std::map<int32_t, zqRect> rows;  // of running text
  for (const zqTxtLn& line : page.lines)
    if (line.IsRunningText()) rows[line.runningRow].Enclose(line.cso->m_visRect);
  int32_t row = -1, column = 0;  // so many rows stay before the separator, with none across it amid
  int32_t written = 0, followed = 0, found = 0;  // labels that stand below all texts are none of theirs
  const zqRect* label = nullptr;  // written right before
  for (const zqTxtLn& line : page.lines) {
    const zqRect& own = line.cso->m_visRect;
    if (!line.IsFree() || !line.IsTxtLine() || !RectsOverlap(own, covered)) continue;
    const bool isLabel = axes.Column(own).end <= separator.position.start;
    if (line.IsRunningText()) {
      // True for the first line of a row only, so a row of several lines is counted once in
      // `column`.
      const bool begins = line.runningRow != std::exchange(row, line.runningRow);
      // A row across the separator resets the count. Otherwise it grows by one for each row whose
      // first line ends before the separator, and enough of them in succession are a real column,
      // not labels.
      column = Covers(axes.Column(rows[row]), separator.position) ? 0 : column + (begins && isLabel);
      if (column >= zqRegionPage::kMinLinesInColumn) return 0;
      // Running text before the separator is no label, and what follows it is nobody's value.
      // Running text behind the separator goes on and may be the value of a label.
      if (isLabel) {
        label = nullptr;
        continue;
      }
    }
    // In a form, what stands below a label may be that of the next field.
    const bool wraps = page.annotLineCount == 0 && label != nullptr &&
                       GapBetween(axes.Flow(*label), axes.Flow(own)) < line.fontHeight;
    written += isLabel && !wraps;
    // `found` takes over the count of labels only when a value follows, so labels after the last
    // value never enter it.
    if (label != nullptr && !isLabel) ++followed, found = written;
    label = isLabel ? &own : nullptr;
  }
  const int32_t labels = labelsBefore > 0 ? labelsBefore : found;
  // Two thirds of the labels need a value: of 6 labels, 4 are enough and 3 are not.
  return labels >= kFewestLabels && 3 * followed >= 2 * labels ? followed : 0;
}

// Without separators the answer is 0 at once, so the code below can count on at least one.
int32_t EvaluateMinBasedSepars(zqRegionPage& page, const zqHistogram& profile, Separators& separators,
                               const zqRegCandidate* candidate) {
  if (separators.empty()) return 0;
  const zqRect area = candidate != nullptr ? candidate->complex.BoundRect() : page.textRect;
  const int32_t peak = profile.GetMax();
  // Fewer than two flows tell too little, and the order of writing takes their place. It is
  // checked only for separators that are more than negligible.
  if (page.flowList->GetCount() >= 2) {
    AskFlows(page, separators, candidate, area);
  } else {
    const std::vector<int32_t> lines = LinesAsWritten(page);
    for (zqColSepar& s : separators) {
      if (s.confidence > zqColSepar::kNegligible && AreSidesWrittenInTurn(page, lines, s, area))
        s.flowAgreement = kFairAgreement;
    }
  }
  for (zqColSepar& s : separators) EvaluateOneMinBasedSeparator(s, peak);

  // Whatever explains the separators first spares them the suspicion of being a table's.
  bool reeval = (candidate == nullptr || IsBodyOfPage(page, *candidate)) &&
                LookForSeparatedMarginalText(page, separators, area);
  if (!reeval && candidate == nullptr && page.graphicList->GetCount() > 0 && separators.size() == 1)
    reeval = CheckImagePositionsInsideColumns(page, separators.front(), area);
  // Not skipped when the separators are already explained, since it also marks the ruled ones and
  // the second scoring needs its answer.
  const bool someRuled = CheckVertLinesInsideSeparators(page, candidate, separators) > 0;
  reeval = reeval || someRuled;
  int32_t wstConfidence = 0;
  if (!reeval) {
    wstConfidence = TestSeparatorsForWST(page, separators, candidate, reeval);
    if (EvaluateWSTSeparators(separators, wstConfidence)) reeval = true;
  }
  if (reeval) ScoreAgain(page, separators, candidate, peak, someRuled);
  int32_t labels = 0;
  // Has to follow the second scoring, which could raise the confidence again. The rows found at
  // one separator serve as the label count for the next, so values in further columns are measured
  // against the same table.
  for (zqColSepar& s : separators) {
    const int32_t rows = RowsWrittenAcross(page, s, area, labels);
    if (rows == 0) continue;
    s.confidence = s.baseConfidence = 0;
    labels = rows;
  }

  // Tested before the call, so a page without a strong, crossed separator keeps all ends as they
  // are.
  if (candidate == nullptr && std::ranges::any_of(separators, IsStrongAndCrossed))
    CalcSeparatorsCorrectedEnds(page, separators, wstConfidence > 0);
  return wstConfidence;
}
