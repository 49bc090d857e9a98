/*
 * Turns flows, the blocks of consecutive lines in the page's flow list, into candidates of their
 * own in the complex list. Boxed flows and flows between two rules are lifted out:
 * ParentOfConvertible picks the parent, and SplitAlongFlow replaces it by the flow and the rest.
 * Flows that are columns have their parent cut along the gaps beside them, and the resulting
 * columns are then numbered in order of position. MakePageTextFlows must have run before, since
 * the flow list and the flowNumb of the lines are read here. A converted flow leaves the flow
 * list, and a bad page.status ends the loops over it. The last function stands apart and ties free
 * lines to the finished regions.
 */
#include "ks/regions/flows/flow_regions.h"

#include <cstdlib>
#include <map>
#include <optional>
#include <unordered_map>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/payloads.h"
#include "ks/regions/candidates.h"
#include "ks/regions/columns/column_regions.h"
#include "ks/regions/columns/page_bands.h"
#include "ks/regions/columns/page_environment.h"
#include "ks/regions/cuts/cutting.h"
#include "ks/regions/flows/flow_relations.h"
#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/region_candidate.h"

namespace {

/// Offers each live flow to convert, and takes those out of the list for which it answers true.
template <class Convert>
int32_t ConvertFlows(zqRegionPage& page, Convert convert) {
  int32_t converted = 0;
  if (page.flowList->GetCount() < 2) return 0;
  for (zqListElement *e = page.flowList->Head(), *next; e != nullptr && page.status == zqStatusOK; e = next) {
    // Taken before the conversion, because a converted flow is deleted together with its list
    // element.
    next = e->Next();
    zqRegCandidate& flow = CandidateOf(e);
    if (flow.IsDisabled() || !convert(flow)) continue;
    page.flowList->Delete(e);
    ++converted;
  }
  return converted;
}

// --- Lifting a flow out of its parent

/// The parent of a flow that may be lifted out of it; null for others. A parent gives up one flow only.
zqRegCandidate* ParentOfConvertible(const zqRegionPage& page, const zqRegCandidate& flow) {
  // SplitAlongFlow selects by the bounding rectangle, which equals the flow's area only when that
  // is a single rectangle.
  if (flow.complex.GetNumberOfEntries() != 1 || !HasOneMainSize(flow)) return nullptr;
  zqRegCandidate* parent = GetFlowParent(page, flow);
  // SplitAlongFlow gives these origins to its two halves, so a flow whose parent is now one of
  // them is refused.
  if (parent == nullptr || parent->origin == zqRegLiftedFlow || parent->origin == zqRegAroundFlow)
    return nullptr;
  return flow.lineCount < parent->lineCount ? parent : nullptr;
}

/// Replaces the parent by the flow and what lies round it, when each line clearly belongs to one of the two.
bool SplitAlongFlow(zqRegionPage& page, zqRegCandidate& parent, const zqRegCandidate& flow) {
  // The flow's lines must have its number and lie in its rectangle; the others are selected by
  // area alone, from what the parent's area leaves without that rectangle.
  zqTxtLnSelector inFlow, around;
  inFlow.regionNumb = around.regionNumb = parent.number;
  inFlow.flowNumb = flow.number;
  inFlow.rectToCheck = flow.complex.BoundRect();
  inFlow.checkMode = 0;
  const int32_t flowLines = CountSelectedTxtLines(page, inFlow);
  if (flowLines == 0 || flowLines == parent.lineCount) return false;
  // A copy is reduced, so the parent keeps its area when the split is given up.
  zqComplex restArea = parent.complex;
  page.status = restArea -= inFlow.rectToCheck;
  if (page.status != zqStatusOK) return false;
  around.SetComplexToCheck(&restArea, 0);
  // The counts must add up before any candidate is made. With 40 lines in the parent and 12 in the
  // flow, 28 must be found around it; 27 would mean that some line was selected by neither.
  if (flowLines + CountSelectedTxtLines(page, around) != parent.lineCount) return false;

  zqRegCandidate *lifted = nullptr, *rest = nullptr;
  page.status = MakeRegAndPutInList(page, page.complexList.get(), inFlow, &lifted, true);
  if (page.status == zqStatusOK)
    page.status = MakeRegAndPutInList(page, page.complexList.get(), around, &rest, true);
  if (page.status != zqStatusOK) return false;
  if (lifted == nullptr || rest == nullptr) {
    // With one half missing, the lines of the other go back to the parent and that half is
    // disabled, so the parent stays in use as it was.
    if (zqRegCandidate* half = lifted != nullptr ? lifted : rest) {
      HandOverLines(page, *half, parent.number);
      half->state = zqRegDisabled;
    }
    return false;
  }
  lifted->origin = zqRegLiftedFlow;
  // MakeRegTextFlows passes over final candidates, so the lifted flow is not searched for flows
  // again. The rest keeps the state it was made with.
  lifted->state = zqRegFinal;
  rest->origin = zqRegAroundFlow;
  lifted->parentNumb = rest->parentNumb = parent.number;
  RetireCandidate(page, parent);
  return true;
}

// --- Flows between two rules

/// Whether other flows lie above and below this one and to its left.
bool IsEmbedded(const zqRegionPage& page, const zqRegCandidate& flow, const zqRegCandidate& parent) {
  const zqRect own = flow.complex.BoundRect(), bounds = parent.complex.BoundRect();
  const int32_t slack = parent.minFontHeight / 2;
  // A flow as wide as its parent, within half the smallest type size at both sides, has no text
  // beside it.
  if (std::abs(own.left - bounds.left) <= slack && std::abs(own.right - bounds.right) <= slack) return false;
  bool above = false, below = false, left = false;
  for (const zqRegCandidate* sibling : SiblingFlows(page, flow, parent)) {
    // A sibling counts as left only if it is neither wholly above nor wholly below. Touching edges
    // are enough, and nothing is asked of the right side.
    const zqRect& rect = sibling->complex.BoundRect();
    if (rect.bottom <= own.top) {
      above = true;
    } else if (rect.top >= own.bottom) {
      below = true;
    } else if (rect.right <= own.left) {
      left = true;
    }
  }
  return above && below && left;
}

// Either pointer stays null when no rule fits that side; the caller needs both.
struct RulePair {
  zqGraphicElem* above = nullptr;
  zqGraphicElem* below = nullptr;
};

/// The rules whose nearest text is the flow.
RulePair FindRulesRound(const zqRegionPage& page, const zqRect& flow) {
  RulePair rules;
  // The free space of a rule ends at its nearest neighbour. If that edge is less than a smallest
  // line from the flow's own edge, the flow is that neighbour.
  const auto meets = [&page](int32_t a, int32_t b) { return std::abs(int64_t{a} - b) < page.minLineSize; };
  for (zqGraphicElem& rule : zqPrincipals(page.graphicList.get())) {
    if (rule.grType != zqGrHorzLine || !segm::Overlap(rule.rect.XProj(), flow.XProj())) continue;
    if (rule.rect.Width() > int64_t{2} * flow.Width()) continue;
    if (rules.below == nullptr && meets(flow.bottom, rule.freeTop)) rules.below = &rule;
    if (rules.above == nullptr && meets(flow.top, rule.freeBottom)) rules.above = &rule;
  }
  return rules;
}

/// Whether two rules are of one length or centred on each other, and fit the flow.
bool RulesFrameFlow(const zqSegm& a, const zqSegm& b, const zqSegm& flow) {
  if (!segm::Overlap(a, b)) return false;
  const zqSegm both(std::min(a.start, b.start), std::max(a.end, b.end));
  const int32_t slack = segm::Length(both) / 8;
  const int32_t atStart = std::abs(a.start - b.start), atEnd = std::abs(a.end - b.end);
  // Differences of equal size at both ends mean equal or centred rules, but also rules shifted
  // against each other. For 100-500 and 180-580 both are 80, so the next test also asks that one
  // covers the other once they exceed the slack, here 60.
  if (std::abs(atStart - atEnd) > slack) return false;
  if (std::max(atStart, atEnd) > slack && !segm::Covers(a, b) && !segm::Covers(b, a)) return false;
  // It is enough that one side of the flow lines up with the rules, or that either covers the
  // other.
  return std::min(std::abs(flow.start - both.start), std::abs(both.end - flow.end)) <= slack ||
         segm::Covers(both, flow) || segm::Covers(flow, both);
}

/// Whether the two rules are some among many in both directions, as those of a table or form are.
bool RulesArePartOfGrid(zqRegionPage& page, const zqRegCandidate& parent, zqSegm shared) {
  constexpr int32_t kWithoutEnds = 90;  // percent
  constexpr int32_t kFewRules = 4;
  shared.Shrink(kWithoutEnds);
  const auto many = [&shared](const zqHistogram& rules) {
    // The minimum over the shared stretch must exceed four, so a few rules crossing just a part of
    // it do not make a grid.
    return rules.Count() > 0 && rules.GetMin(&shared) > kFewRules;
  };
  if (!many(page.horzRulesHist)) return false;
  zqHistogram vertical;
  page.status = zqPageEnvironment::OrthogLinesHistogram(page.rulingLines.get(), true, false,
                                                        parent.complex.BoundRect(), vertical);
  // A failure counts as a grid: the flow is not lifted, and page.status ends the loop.
  return page.status != zqStatusOK || many(vertical);
}

/// Whether a separator is sure enough, or would be without the lines of a flow of so many rows.
bool IsWorthClearing(const zqColSepar& separator, int32_t rows) {
  constexpr int32_t kFaint = 14, kSure = 35;  // confidences
  constexpr int32_t kShallow = 3, kDeep = 9;  // lines
  if (separator.confidence >= kSure) return true;
  const auto [lower, higher] =
      std::minmax({separator.peakBefore - separator.valley, separator.peakAfter - separator.valley});
  // The valley holds hardly more lines than the flow has rows, so the flow itself is what fills
  // it. Three rows explain a valley of up to 5.
  const bool flowFillsIt = separator.valley <= rows + 2;
  if (separator.confidence > kFaint) return flowFillsIt || higher > kDeep;
  // A faint separator needs a drop on both sides. With a valley of 5, peaks of 12 and 9 give a
  // lower drop of 4, which passes for a flow of three rows; peaks of 12 and 8 give 3 and fail.
  return lower > kShallow && (flowFillsIt || lower > kDeep);
}

/// Whether the flow's text runs across a gutter of the page.
bool FlowObstructsGlobalSeparator(const zqRegionPage& page, const zqRegCandidate& flow) {
  // Filled at the first separator that needs it, then reused for the others.
  std::optional<OneDSet> ownGaps;
  for (const zqColSepar& separator : page.pageSeparators) {
    if (!segm::Covers(flow.complex.BoundRect().XProj(), separator.position)) continue;
    if (!IsWorthClearing(separator, flow.lineBands)) continue;
    // A single line is taken to run across whatever it covers, without a look for gaps.
    if (flow.lineCount == 1) return true;
    if (!ownGaps) {
      OneDSet text;
      for (int32_t i = flow.firstLine; i <= flow.lastLine; ++i) {
        const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
        // The range from first to last line may include lines of other flows, hence the test of
        // the number.
        if (line.flowNumb == flow.number) text += line.CombinedFrame().XProj();
      }
      text.GetAllGaps(&ownGaps.emplace());
    }
    // A separator that meets a gap in the flow's own text is not obstructed: the flow itself has
    // columns there.
    if (!(*ownGaps & separator.position)) return true;
  }
  return false;
}

// SplitAlongFlow comes last in the tests because it changes the page; what precedes it can refuse
// the flow and leave the candidates as they are.
bool LiftFlowBetweenRules(zqRegionPage& page, const zqRegCandidate& flow) {
  zqRegCandidate* parent = ParentOfConvertible(page, flow);
  if (parent == nullptr || !IsEmbedded(page, flow, *parent)) return false;
  const zqRect own = flow.complex.BoundRect();
  const RulePair rules = FindRulesRound(page, own);
  if (rules.above == nullptr || rules.below == nullptr) return false;
  const zqSegm upper = rules.above->rect.XProj(), lower = rules.below->rect.XProj();
  if (!RulesFrameFlow(upper, lower, own.XProj()) || !FlowObstructsGlobalSeparator(page, flow) ||
      RulesArePartOfGrid(page, *parent, segm::Common(upper, lower)) || !SplitAlongFlow(page, *parent, flow))
    return false;
  // As artifacts the two rules no longer pass for horizontal lines in FindRulesRound, so they
  // cannot frame another flow.
  rules.above->grType = rules.below->grType = zqGrArtifact;
  return true;
}

// --- Flows that are columns

bool CutBesideFlow(zqRegionPage& page, zqRegCandidate& flow) {
  constexpr int32_t kSeparable = 75;
  zqRegCandidate* parent = GetFlowParent(page, flow);
  if (flow.IsDisabled() || parent == nullptr || flow.lineCount >= parent->lineCount) return false;
  const zqAxes axes{AreLinesHorizontal(page, *parent)};
  // The width is measured along the parent's lines, which need not run as those of the page do.
  const zqSegm width = axes.Column(flow.complex.BoundRect());
  // Above or below a drawing, columns are found later, with this.
  for (const zqGraphicElem& element : PayloadsOf<zqGraphicElem>(page.graphicList.get()))
    if (segm::Overlap(axes.Column(element.rect), width)) return false;
  const zqFlowSeparation separation = CalcFlowSepartionConf(page, flow, *parent);

  InitCutPoints(page, false);
  const auto cutAt = [&](int32_t position, int32_t sure, zqCutPlace place) {
    zqSegm gap;
    int32_t index = -1;
    if (sure >= kSeparable && parent->alongGaps.GetParentSegm(position, &gap, &index))
      AddCutPoint(page, false, *parent, index, sure, place);
  };
  // The gaps are looked up one unit outside the flow: for a flow from 200 to 400, at 199 and 401.
  // Each side needs its own confidence of 75, so one cut may be made without the other.
  cutAt(width.start - 1, separation.before, zqCutAtEnd);
  cutAt(width.end + 1, separation.after, zqCutAtStart);

  bool made = false;
  page.status = MakeAllCuts(page, false, *parent, parent->state, &made);
  if (page.status != zqStatusOK || !made) return false;
  // These numbers are provisional and mark the new columns for
  // ConvertSeparableFlowColumnsIntoRegions, which numbers them again by position.
  for (zqRegCandidate& candidate : zqCandidates(page.complexList.get()))
    if (candidate.parentNumb == parent->number) candidate.columnNumb = page.nextColumnNumber++;
  return true;
}

}  // namespace

// Lifts flows marked as boxed. MakePageTextFlows calls MarkBoxedFlows as its last step, so it has
// to come first.
int16_t ConvertGrBlockSupportedFlowsIntoRegions(zqRegionPage& page, int32_t* converted) {
  *converted = 0;
  if (!IsQuarterTurn(page.pageOrientation)) return page.status;
  *converted = ConvertFlows(page, [&page](const zqRegCandidate& flow) {
    zqRegCandidate* parent = flow.boxed ? ParentOfConvertible(page, flow) : nullptr;
    return parent != nullptr && SplitAlongFlow(page, *parent, flow);
  });
  return page.status;
}

// Lifts flows that stand between two rules and block a gutter. Without page separators there is no
// gutter to clear, and without graphics there are no rules.
int16_t ConvertEmbeddedSeparableFlowsIntoRegions(zqRegionPage& page, int32_t* converted) {
  constexpr size_t kMostSeparators = 4;
  *converted = 0;
  if (page.pageSeparators.empty() || page.pageSeparators.size() > kMostSeparators ||
      page.graphicList->GetCount() == 0 || !IsQuarterTurn(page.pageOrientation))
    return page.status;
  *converted =
      ConvertFlows(page, [&page](const zqRegCandidate& flow) { return LiftFlowBetweenRules(page, flow); });
  return page.status;
}

int16_t ConvertSeparableFlowColumnsIntoRegions(zqRegionPage& page) {
  if (PossibleDoublePage(page, true) || page.flowList->GetCount() < 2) return page.status;
  // Kept from before the cuts: a column number from here on shows that the candidate was made by
  // them.
  int32_t number = page.nextColumnNumber;
  for (zqListElement *e = page.flowList->Head(), *next; e != nullptr && page.status == zqStatusOK; e = next) {
    next = e->Next();
    if (CutBesideFlow(page, CandidateOf(e))) page.flowList->Delete(e);
  }
  // Later cuts may part what stands before the columns of earlier ones.
  const zqAxes axes = AxesOf(page.pageOrientation);
  // Sorted by where the columns start along the lines; a multimap, since two of them may start at
  // the same place.
  std::multimap<int32_t, zqRegCandidate*> columns;
  zqRect all;
  for (zqRegCandidate& candidate : zqEnabledCandidates(page.complexList.get())) {
    if (candidate.columnNumb < number) continue;
    columns.emplace(axes.Column(candidate.complex.BoundRect()).start, &candidate);
    all.Enclose(candidate.complex.BoundRect());
  }
  zqSegm room = axes.Column(page.pageRect);
  for (auto at = columns.begin(), next = at; at != columns.end(); at = next) {
    zqRegCandidate& column = *at->second;
    column.columnNumb = number++;
    // The room reaches from the end of the previous column to the start of the next, or to the
    // page's edges. On a page 0-1000 with columns 100-400 and 450-900 the rooms are 0-450 and
    // 400-1000, so a gutter is offered to both neighbours.
    room.end = ++next != columns.end() ? next->first : axes.Column(page.pageRect).end;
    MarkFiguresAndTablesInsideCol(page, axes.Rect(room, axes.Flow(all)), axes, column.columnNumb);
    room.start = axes.Column(column.complex.BoundRect()).end;
  }
  return page.status;
}

// The lines receive plain pointers into the region list, so this belongs after the last change to
// that list.
void AttachTxtlinesToFinalRegs(zqRegionPage& page) {
  std::unordered_map<int32_t, zqRegCandidate*> regions;
  for (zqRegCandidate& region : zqCandidates(page.regionList.get())) regions.emplace(region.number, &region);
  // A number without a region yields a null pointer, as the map creates an empty entry for it.
  // Lines that are not free keep what they had.
  for (zqTxtLn& line : page.lines)
    if (line.IsFree()) line.regCandidate = regions[line.regionNumb];
}
