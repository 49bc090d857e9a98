#include "ks/regions/flows/flow_builder.h"

#include <cstdlib>
#include <set>

#include "foundation/rect_index.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/flows/boxed_flows.h"
#include "ks/regions/region_candidate.h"
#include "ks/regions/results/hierarchy.h"
#include "model/cso.h"

namespace {

constexpr int32_t kMostFlows = 32;

bool CanFlow(const zqTxtLn& line) { return line.IsFree() && line.IsTxtLine(); }

/// The candidate whose flows are looked for. Meanwhile the flowNumb of its lines counts its flows from 0.
struct Search {
  zqRegionPage& page;
  zqRegCandidate& candidate;
  const zqRectIndex& frames;  ///< of all lines that can flow

  zqTxtLn& Line(int32_t i) const { return page.lines[static_cast<size_t>(i)]; }
  bool Owns(const zqTxtLn& line) const { return line.regionNumb == candidate.number && CanFlow(line); }
  bool Holds(const zqFlow& flow, const zqTxtLn& line) const {
    return line.flowNumb == flow.number && Owns(line);
  }
};

// --- Chaining

/// Whether a line may be read after another: it does not jump back up, and stands beside that line or
/// somewhere below the flow.
bool AreTextlinesConsequtive(const zqRegionPage& page, const zqRect& flowRect, const zqTxtLn& previous,
                             const zqTxtLn& line) {
  // By the records, a foreign word in a row has the direction of the row.
  if (previous.orientation != line.orientation || previous.writingMode != line.writingMode) return false;
  const zqWritingMode mode = zqCSO::CalcEffectiveWritingMode(static_cast<zqWritingMode>(line.writingMode),
                                                             static_cast<zqOrientation>(line.orientation));
  const auto asRead = [&](const zqRect& rect) {
    zqRect turned;
    zqRegCandidate::EffRect(rect, page.pageRect, mode, turned);
    return turned;
  };
  const zqRect before = asRead(previous.cso->m_visRect), next = asRead(line.cso->m_visRect),
               flow = asRead(flowRect);
  if (next.bottom <= before.top) return false;
  if (next.top < before.bottom) return true;
  const int64_t apart =
      std::min(std::abs(int64_t{next.left} - flow.right), std::abs(int64_t{next.right} - flow.left));
  return apart <= (int64_t{flow.Width()} + next.Width()) / 2;
}

bool ComesBefore(const zqRect& other, const zqRect& line, int32_t orientation) {
  switch (orientation) {
    case zqOrientUpright:
      return other.bottom < line.top;
    case zqOrientCCW:
      return other.right < line.left;
    case zqOrient180:
      return other.top > line.bottom;
    case zqOrientCW:
      return other.left > line.right;
    default:
      return false;
  }
}

/// The lines that a growing flow has come to touch without taking them. Only what the flow gains with each
/// line is searched, so a column costs in step with its length.
class Bystanders {
 public:
  Bystanders(const Search& search, const zqFlow& flow) : m_search(search), m_flow(flow) {}

  /// Whether the flow would have to step over another line to take this one.
  bool TextlinesAreSeparated(const zqTxtLn& line) {
    const zqRect grown = Enclosing(m_flow, line.cso->m_visRect);
    GrowTo(grown);
    std::erase_if(m_near, [this](int32_t i) { return m_search.Holds(m_flow, m_search.Line(i)); });
    const int32_t orientation = line.cso->Orientation(false);
    return std::ranges::any_of(m_near, [&](int32_t i) {
      const zqTxtLn& other = m_search.Line(i);
      const zqRect frame = other.CombinedFrame();
      return RectsOverlap(frame, grown) &&
             (other.orientation != orientation || ComesBefore(frame, line.cso->m_visRect, orientation));
    });
  }

 private:
  void GrowTo(const zqRect& to) {
    const zqRect from = std::exchange(m_searched, to);
    if (!from.IsValid()) return Add(to);
    Add({to.top, from.top, to.left, to.right});
    Add({from.bottom, to.bottom, to.left, to.right});
    Add({from.top, from.bottom, to.left, from.left});
    Add({from.top, from.bottom, from.right, to.right});
  }
  void Add(const zqRect& area) {
    if (!area.IsValid()) return;
    for (const int32_t i : m_search.frames.Near(area)) m_near.insert(i);
  }

  const Search& m_search;
  const zqFlow& m_flow;
  zqRect m_searched;
  std::set<int32_t> m_near;
};

/// Whether a foreign line begins in the midst of the flow; passes out what comes before that line.
bool FlowMustBeCut(const Search& search, const zqFlow& flow, zqRect& kept) {
  constexpr int32_t kReachesIn = 10;  // percent of its height
  constexpr int32_t kSlack = 4;
  enum Side { kAbove, kLeft, kBelow, kRight };
  const auto side = Side((search.candidate.commonWritingMode + search.candidate.commonOrientation) % 4);
  const bool level = side == kAbove || side == kBelow, keepsStart = side == kAbove || side == kLeft;
  const zqSegm extent = zqAxes{level}.Flow(flow), inside = Widened(extent, -kSlack);
  for (const int32_t i : search.frames.Near(flow)) {
    const zqTxtLn& line = search.Line(i);
    if (search.Holds(flow, line)) continue;
    const zqRect frame = line.CombinedFrame();
    const int32_t edge = keepsStart ? zqAxes{level}.Flow(frame).start : zqAxes{level}.Flow(frame).end;
    if (edge <= inside.start || edge >= inside.end) continue;
    if (!RectsOverlap(frame, flow) || !line.SignificantOverlap(flow, kReachesIn)) continue;
    kept = BandOf(flow, keepsStart ? zqSegm(extent.start, edge) : zqSegm(edge, extent.end), zqAxes{level});
    return true;
  }
  return false;
}

/// Keeps the flow's first lines as long as they lie in the rectangle, and frees the others.
void RestrictFlow(const Search& search, zqFlow& flow, const zqRect& kept) {
  constexpr int32_t kInside = 90;  // percent
  const zqFlow whole = flow;
  flow = zqFlow();
  flow.number = whole.number;
  bool dropping = false;
  for (int32_t i = whole.firstLine; i <= whole.lastLine; ++i) {
    zqTxtLn& line = search.Line(i);
    if (!search.Holds(whole, line)) continue;
    dropping = dropping || !kept.Contains(line.CombinedFrame(), kInside);
    if (dropping) {
      line.flowNumb = -1;
    } else {
      flow.AddLine(line, i);
    }
  }
}

zqFlow MarkNewFlow(const Search& search, int32_t number, int32_t first) {
  zqFlow flow;
  flow.number = number;
  flow.AddLine(search.Line(first), first);
  Bystanders bystanders(search, flow);
  for (int32_t i = first + 1; i <= search.candidate.lastLine; ++i) {
    zqTxtLn& line = search.Line(i);
    if (!search.Owns(line) || line.flowNumb >= 0) continue;
    if (!AreTextlinesConsequtive(search.page, flow, search.Line(flow.lastLine), line) ||
        bystanders.TextlinesAreSeparated(line))
      break;
    flow.AddLine(line, i);
  }
  zqRect kept;
  if (flow.lineCount > 1 && FlowMustBeCut(search, flow, kept)) RestrictFlow(search, flow, kept);
  if (flow.lineCount > 0) search.Line(flow.lastLine).flowBreak = true;
  return flow;
}

/// Fills the page's flow set. False when the order of writing tells nothing about this candidate: its flows
/// are too many, too short, or miss some of its lines.
bool ChainLines(const Search& search) {
  constexpr int32_t kFewFlows = 8;
  flowSet& flows = search.page.candidateFlows;
  int32_t covered = 0;
  for (int32_t i = search.candidate.firstLine; i <= search.candidate.lastLine; ++i) {
    if (!search.Owns(search.Line(i)) || search.Line(i).flowNumb >= 0) continue;
    if (flows.Count() == kMostFlows) return false;
    const zqFlow flow = MarkNewFlow(search, flows.Count(), i);
    if (flow.lineCount == 0) return false;
    search.page.status = flows.Append(flow);
    if (search.page.status != zqStatusOK) return false;
    covered += flow.lineCount;
  }
  return covered > 1 && covered == search.candidate.lineCount &&
         (flows.Count() <= kFewFlows || flows.Count() < covered / 2);
}

// --- From chains to candidates

/// Appends a candidate for each flow of the set to the flow list.
std::vector<zqListElement*> MakeFlowRegions(const Search& search) {
  zqRegionPage& page = search.page;
  std::vector<zqListElement*> made;
  for (int32_t at = page.candidateFlows.Head(); at >= 0; at = page.candidateFlows.NextInd(at)) {
    const zqFlow& flow = *page.candidateFlows.Value(at);
    if (!flow.IsValid()) continue;
    zqTxtLnSelector selector;
    selector.flowNumb = flow.number;
    selector.regionNumb = search.candidate.number;
    selector.firstLine = flow.firstLine;
    selector.lastLine = flow.lastLine;
    selector.ownRecordOnly = true;
    zqRegCandidate* region = nullptr;
    page.status = MakeRegAndPutInList(page, page.flowList.get(), selector, &region, false);
    if (region == nullptr) break;
    if (page.status != zqStatusOK || region->lineCount != flow.lineCount) {
      page.flowList->Delete(page.flowList->Tail());
      break;
    }
    MarkHeaderFooter(page, *region);
    region->state &= ~zqRegTryFlows;
    region->parentNumb = search.candidate.number;
    made.push_back(page.flowList->Tail());
  }
  return made;
}

void LabelLines(const Search& search, int32_t first, int32_t last, int32_t flowNumb) {
  for (int32_t i = first; i <= last; ++i) {
    if (search.Owns(search.Line(i))) search.Line(i).flowNumb = flowNumb;
  }
}

int16_t MakeRegTextFlows(const Search& search) {
  zqRegionPage& page = search.page;
  const zqRegCandidate& candidate = search.candidate;
  if (!IsDirectedMode(candidate.commonWritingMode) || !IsQuarterTurn(candidate.commonOrientation) ||
      candidate.state == zqRegFinal || candidate.firstLine < 0 || candidate.lastLine >= page.LineCount())
    return page.status;

  flowSet& flows = page.candidateFlows;
  flows.Set(page.lines.data(), page.LineCount(), &search.candidate);
  if (search.Line(candidate.lastLine).IsFree()) search.Line(candidate.lastLine).flowBreak = true;
  LabelLines(search, candidate.firstLine, candidate.lastLine, -1);
  std::vector<zqListElement*> made;
  if (ChainLines(search)) {
    bool merged = false;
    page.status = flows.Validate(&merged, page.minLineSize / 4);
    made = MakeFlowRegions(search);
  }
  flows.ClearFlows();
  flows.Clear();

  // Flows that overlapped others are gone with their lines. The rest is worth keeping when few lines are
  // missing.
  int64_t inFlows = 0;
  for (const zqListElement* e : made) inFlows += CandidateOf(e).lineCount;
  const bool keep = inFlows == candidate.lineCount ||
                    (page.flowList->GetCount() > 1 && 10 * inFlows > 9 * int64_t{candidate.lineCount});
  // No line may keep a working number, which could be taken for that of a flow.
  LabelLines(search, candidate.firstLine, candidate.lastLine, -1);
  for (zqListElement* e : made) {
    if (keep) {
      const zqRegCandidate& flow = CandidateOf(e);
      LabelLines(search, flow.firstLine, flow.lastLine, flow.number);
    } else {
      page.flowList->Delete(e);
    }
  }
  return page.status;
}

}  // namespace

int16_t MakePageTextFlows(zqRegionPage& page) {
  zqRectIndex frames;
  for (const zqTxtLn& line : page.lines) {
    if (CanFlow(line) && line.CombinedFrame().IsValid()) frames.Add(line.index, line.CombinedFrame());
  }
  for (zqRegCandidate& candidate : zqEnabledCandidates(page.complexList.get())) {
    page.status = MakeRegTextFlows({page, candidate, frames});
    if (page.status != zqStatusOK) break;
  }
  MarkBoxedFlows(page);
  return page.status;
}

int32_t DeleteTextFlows(zqRegionPage& page) {
  const auto count = static_cast<int32_t>(page.flowList->GetCount());
  page.flowList->Purge();
  return count;
}
