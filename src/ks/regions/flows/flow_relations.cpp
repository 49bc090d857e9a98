/*
 * Judges how a flow stands among the other flows of one candidate, and sorts the lines of two
 * candidates into those that one of them has and those that both have. A flow's parent is found by
 * outline, and the enabled flows with the same parent are its siblings. Those beside it are
 * gathered by side, and type size, gap and the step of the rows give a score for each side. The
 * line groups are either counted or made into outlines. Page, flows and candidates are only read.
 */
#include "ks/regions/flows/flow_relations.h"

#include <algorithm>
#include <cstdlib>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/columns/separators/separator_evidence.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/line_geometry.h"
#include "ks/regions/region_candidate.h"
#include "model/cso.h"

namespace {

bool LiesIn(const zqRect& flow, const zqRegCandidate& candidate) {
  return RectsOverlap(candidate.complex.BoundRect(), flow) && candidate.complex.Contains(flow, 100);
}

// --- The flows round a flow

/// The sibling flows on one side of a flow.
struct Side {
  void Add(const zqRegCandidate& flow, const zqRegCandidate& sibling, int32_t gap) {
    ++count;
    distance = std::min(distance, gap);
    // Zero means that no sibling has come yet. The first one puts in a value far from real sizes,
    // which its own heights then replace. For a flow of 40 and a sibling of 30 to 44, size becomes
    // 30 and then 44.
    if (size == 0) size = INT32_MAX / 2;
    for (const int32_t other : {sibling.minFontHeight, sibling.maxFontHeight}) {
      if (std::abs(flow.avgFontHeight - other) < std::abs(flow.avgFontHeight - size)) size = other;
    }
  }

  int32_t count = 0;
  int32_t distance = INT32_MAX;  ///< to the nearest
  int32_t size = 0;              ///< their type size that is most like the flow's
};

/// As the flow's lines see it.
struct Neighbours {
  int32_t count = 0;  ///< all that do not overlap the flow
  Side before;        ///< where its lines begin
  Side after;
  int32_t inSameColumn = 0;
};

Neighbours EvaluateFlowRelations(const zqRegionPage& page, const zqRegCandidate& flow,
                                 const zqRegCandidate& parent, zqAxes axes) {
  Neighbours found;
  const zqRect bounds = parent.complex.BoundRect(), own = flow.complex.BoundRect();
  // The flow reaches to every side of its parent that it misses by a unit at most.
  const auto snapped = [](const zqSegm& s, const zqSegm& to) {
    // In a parent of 100 to 400, a flow of 101 to 300 becomes 100 to 300. Without this, a unit of
    // slack would keep a flow from equalling the parent that it fills.
    return zqSegm(s.start - to.start > 1 ? s.start : to.start, to.end - s.end > 1 ? s.end : to.end);
  };
  const zqSegm width = snapped(axes.Column(own), axes.Column(bounds));
  const zqSegm height = snapped(axes.Flow(own), axes.Flow(bounds));
  if (flow.lineCount == 0 || flow.IsDisabled() || axes.Rect(width, height) == bounds) return found;

  for (const zqRegCandidate* sibling : SiblingFlows(page, flow, parent)) {
    const zqRect& rect = sibling->complex.BoundRect();
    if (sibling->lineCount == 0 || RectsOverlap(rect, own)) continue;
    ++found.count;
    const zqSegm along = axes.Column(rect), across = axes.Flow(rect);
    // The sibling shares some of the flow's width and reaches past its rows, so the flow does not
    // have that strip to itself. One such sibling makes CalcFlowSepartionConf answer no
    // separation.
    if (segm::Overlap(along, width) && !segm::Covers(height, across)) ++found.inSameColumn;
    if (!segm::Overlap(across, height)) continue;
    if (along.start < width.start) found.before.Add(flow, *sibling, width.start - along.end);
    if (along.end > width.end) found.after.Add(flow, *sibling, along.start - width.end);
  }
  return found;
}

/// Whether the rows of two areas of a candidate, the first of which comes first, are out of step.
bool RowsOutOfStep(const zqRegionPage& page, const zqRegCandidate& parent, const zqRect& first,
                   const zqRect& second, int32_t* likeness) {
  constexpr int32_t kInStep = 50;  // likeness
  zqTxtLnSelector one, two;
  one.regionNumb = two.regionNumb = parent.number;
  one.checkMode = two.checkMode = 0;
  one.rectToCheck = first;
  two.rectToCheck = second;
  *likeness = JuxtaposeNeighborColumnsProjections(page, parent, one, two);
  return *likeness < kInStep;
}

int32_t SeparationAt(const zqRegionPage& page, const zqRegCandidate& flow, const zqRegCandidate& parent,
                     const Side& side, bool before) {
  constexpr int32_t kSameSize = 5, kOtherSize = 40;  // percent
  constexpr int32_t kLeastScore = 20;
  if (side.size <= 0 || side.distance < flow.avgFontHeight) return 0;  // no gutter
  const int32_t ownSpread = flow.maxFontHeight - flow.minFontHeight;
  // The flow's own spread is taken off, so that only a difference beyond it counts. With an
  // average of 50, a spread of 2 and a sibling size of 65, 15 - 2 = 13 gives 26 percent, and
  // bySize is 20 + 80 * 21 / 35 = 68.
  const int32_t percent =
      zqScaled(std::max(0, std::abs(side.size - flow.avgFontHeight) - ownSpread), 100, flow.avgFontHeight);
  const int32_t bySize = zqRamp(percent, {kSameSize, kLeastScore}, {kOtherSize, 100});
  // The ramp starts at the score by size, so distance can only add to it. With bySize 68 and a
  // largest height of 51, a gap of 255 is halfway from 102 to 408 and gives 84.
  const int32_t byGap =
      zqRamp(side.distance, {Times(flow.maxFontHeight, 2), bySize}, {Times(flow.maxFontHeight, 8), 100});
  // Distance weighs three times as much as size: (3 * 84 + 68) / 4 = 80.
  const int32_t sure = (3 * byGap + bySize) / 4;
  // The strip compared below is cut from the parent's bounding box, which stands for its outline
  // only when that has a single entry. Other parents keep the score by size and distance.
  if (parent.complex.GetNumberOfEntries() != 1) return sure;

  const zqAxes axes{AreLinesHorizontal(page, flow)};
  const zqRect bounds = parent.complex.BoundRect(), own = flow.complex.BoundRect();
  const zqSegm all = axes.Column(bounds), taken = Widened(axes.Column(own), 1);
  const zqRect beside =
      axes.Rect(before ? zqSegm(all.start, taken.start) : zqSegm(taken.end, all.end), axes.Flow(bounds));
  int32_t likeness = 100;
  if (!beside.IsValid() ||
      !RowsOutOfStep(page, parent, before ? beside : own, before ? own : beside, &likeness))
    return sure;
  // Rows out of step raise the score: with likeness 45 and 80 so far, 55 is half of 110 and gives
  // 90. As the ramp ends at 110, even likeness 0 brings 80 only to about 98.
  return zqRamp(100 - likeness, {0, sure}, {110, 100});
}

// --- Lines that two candidates share

bool MayBeShared(const zqTxtLn& line) { return line.IsFree() && line.figureNumb <= 0; }

bool HasLine(const zqRegCandidate& candidate, const zqTxtLn& line) {
  return candidate.firstLine <= line.index && line.index <= candidate.lastLine &&
         IsLineInside(candidate.complex, line);
}

template <class T>
T* GroupOf(zqShared<T>& groups, bool inFirst, bool inSecond) {
  if (inFirst) return inSecond ? &groups.both : &groups.onlyFirst;
  return inSecond ? &groups.onlySecond : nullptr;
}

}  // namespace

zqRegCandidate* GetFlowParent(const zqRegionPage& page, const zqRegCandidate& flow) {
  for (zqRegCandidate& candidate : zqEnabledCandidates(page.complexList.get())) {
    if (LiesIn(flow.complex.BoundRect(), candidate)) return &candidate;
  }
  return nullptr;
}

// A flow inside this parent is still left out when an earlier candidate of the list holds it too,
// since GetFlowParent then names that one.
std::vector<const zqRegCandidate*> SiblingFlows(const zqRegionPage& page, const zqRegCandidate& flow,
                                                const zqRegCandidate& parent) {
  std::vector<const zqRegCandidate*> siblings;
  for (const zqRegCandidate& other : zqEnabledCandidates(page.flowList.get())) {
    // Most flows fail the cheap test, and the search for their parent is spared.
    if (&other != &flow && LiesIn(other.complex.BoundRect(), parent) && GetFlowParent(page, other) == &parent)
      siblings.push_back(&other);
  }
  return siblings;
}

// The average has to be near one end only. A smallest, average and largest of 30, 36 and 60 pass
// by 6, while 30, 45 and 60 fail by 15 on both sides. An average of 0 fails, which keeps
// SeparationAt from scaling by zero.
bool HasOneMainSize(const zqRegCandidate& flow) {
  constexpr int32_t kAboutAPoint = 8;
  return flow.avgFontHeight != 0 && std::min(flow.maxFontHeight - flow.avgFontHeight,
                                             flow.avgFontHeight - flow.minFontHeight) <= kAboutAPoint;
}

zqFlowSeparation CalcFlowSepartionConf(const zqRegionPage& page, const zqRegCandidate& flow,
                                       const zqRegCandidate& parent) {
  constexpr int32_t kRowsOfAColumn = 8;
  if (flow.complex.GetNumberOfEntries() != 1 || flow.crossProjs.Count() < kRowsOfAColumn ||
      !HasOneMainSize(flow))
    return {};
  const Neighbours neighbours = EvaluateFlowRelations(page, flow, parent, {AreLinesHorizontal(page, flow)});
  if (neighbours.count == 0 || neighbours.inSameColumn > 0) return {};
  return {SeparationAt(page, flow, parent, neighbours.before, true),
          SeparationAt(page, flow, parent, neighbours.after, false)};
}

zqShared<int32_t> RegnsRelation(const zqRegionPage& page, const zqRegCandidate& a, const zqRegCandidate& b) {
  zqShared<int32_t> counts;
  for (const zqTxtLn& line : page.lines) {
    if (!MayBeShared(line)) continue;
    if (int32_t* count = GroupOf(counts, HasLine(a, line), HasLine(b, line))) ++*count;
  }
  return counts;
}

zqShared<int32_t> CompareRegionToFlow(const zqRegionPage& page, const zqRegCandidate& region,
                                      const zqRegCandidate& flow) {
  int32_t first = std::min(region.firstLine, flow.firstLine), last = std::max(region.lastLine, flow.lastLine);
  // When either candidate has no first line, or the range does not fit the page, the whole page is
  // searched. On a page without lines the loop does not run.
  if (first < 0 || last < first || last >= page.LineCount()) first = 0, last = page.LineCount() - 1;
  zqShared<int32_t> counts;
  for (int32_t i = first; i <= last; ++i) {
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    if (!MayBeShared(line)) continue;
    if (int32_t* count = GroupOf(counts, line.regionNumb == region.number, line.flowNumb == flow.number))
      ++*count;
  }
  return counts;
}

// Boxes are first drawn round the lines of each group, and foreign lines are then cut out of them.
// What out held before is dropped, a group without lines stays null, and after an error the
// outlines may be unfinished.
int16_t OverlapRegs(const zqRegionPage& page, const zqRegCandidate& a, const zqRegCandidate& b,
                    zqShared<std::unique_ptr<zqRegCandidate>>& out) {
  out = {};
  const auto surelyHas = [](const zqRegCandidate& candidate, const zqTxtLn& line) {
    return line.index == candidate.firstLine || line.index == candidate.lastLine || HasLine(candidate, line);
  };
  for (const zqTxtLn& line : page.lines) {
    auto* group = MayBeShared(line) ? GroupOf(out, surelyHas(a, line), surelyHas(b, line)) : nullptr;
    if (group == nullptr) continue;
    if (*group == nullptr) *group = std::make_unique<zqRegCandidate>();
    zqRegCandidate& made = **group;
    const zqRect bounds = Enclosing(made.complex.BoundRect(), line.cso->m_visRect);
    if (const int16_t status = made.complex.Set(bounds); status != zqStatusOK) return status;
    if (made.firstLine < 0) made.firstLine = line.index;
    made.lastLine = line.index;
  }
  // Each outline then leaves out the lines of the others.
  for (const zqTxtLn& line : page.lines) {
    if (!MayBeShared(line)) continue;
    const auto* own = GroupOf(out, HasLine(a, line), HasLine(b, line));
    const zqRect& rect = line.cso->m_visRect;
    for (const auto* group : {&out.onlyFirst, &out.onlySecond, &out.both}) {
      if (group == own || *group == nullptr || !RectsOverlap((*group)->complex.BoundRect(), rect)) continue;
      if (const int16_t status = (*group)->complex -= rect; status != zqStatusOK) return status;
    }
  }
  return zqStatusOK;
}
