/*
 * Keeps the flows of one candidate's lines, joins flows whose boxes overlap, and cuts a flow where
 * another begins or ends within it. Set comes first, as the other steps use its lines and
 * candidate. Membership is kept in the lines, by regCandidate and flowNumb; a flow has a box, a
 * count and an index range, and its lines are found by walking that range and testing each. A
 * split projects the lines into rows, takes cuts from the overlapping flows, drops those that
 * interrupt an even rhythm and moves lines into new flows.
 */
#include "ks/regions/flows/text_flow.h"

#include <algorithm>
#include <vector>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/region_candidate.h"
#include "ks/regions/text_line_record.h"
#include "model/cso.h"

namespace {

/// Lengths of one kind: how many, and their sum.
struct Tally {
  void Add(const zqSegm& s) { ++count, sum += s.end - s.start; }
  void Add(const Tally& t) { count += t.count, sum += t.sum; }
  /// Of a single one there is no rhythm.
  int32_t Rhythm() const { return count < 2 ? 0 : sum / count; }
  int32_t Average() const { return count > 1 ? sum / count : sum; }

  int32_t count = 0;
  int32_t sum = 0;
};

bool Alike(int32_t a, int32_t b) { return 2 * std::min(a, b) >= std::max(a, b); }

/// Whether rows and gaps go on behind a cut as before, and the gap at the cut is one of them.
bool SameRhythm(const Tally& segms, const Tally& gaps, const Tally& otherSegms, const Tally& otherGaps,
                int32_t gapAt) {
  const int32_t rhythm = gaps.Rhythm(), others = otherGaps.Average();
  // A gap at the cut stands out when it is more than twice the mean gap of either side: with means
  // of 10 and 12, a gap of 25 does and one of 20 does not. Zero means that no gap was found at the
  // cut.
  const bool standsOut = gapAt != 0 && (2 * rhythm < gapAt || 2 * others < gapAt);
  return Alike(segms.Rhythm(), otherSegms.Average()) && Alike(rhythm, others) && !standsOut;
}

}  // namespace

// The flow that had the line before is not told. Merge and SplitOneFlow therefore reset that flow
// themselves.
void zqFlow::AddLine(zqTxtLn& line, int32_t at) {
  const zqRect& rect = line.cso->m_visRect;
  if (lineCount == 0) {
    static_cast<zqRect&>(*this) = rect;
    orientation = line.orientation;
    firstLine = lastLine = at;
  } else {
    Enclose(rect);
    firstLine = std::min(firstLine, at);
    lastLine = std::max(lastLine, at);
  }
  line.flowNumb = number;
  ++lineCount;
}

void flowSet::Set(zqTxtLn* lines, int32_t count, zqRegCandidate* candidate) {
  m_lines = lines;
  m_lineCount = count;
  m_candidate = candidate;
  m_nextNumber = 0;
}

void flowSet::ClearFlows() {
  for (int32_t i = Head(); i >= 0; i = NextInd(i)) Value(i)->complex.reset();
}

// Numbers start again at 0 with every Set, so the number alone could also fit a flow of another
// candidate.
bool flowSet::Has(const zqFlow& flow, const zqTxtLn& line) const {
  return line.regCandidate == m_candidate && line.flowNumb == flow.number;
}

void flowSet::Merge(zqFlow* from, zqFlow* into) {
  if (from->firstLine < 0) return;
  const int32_t last = from->lastLine;
  for (int32_t i = from->firstLine; i <= last && i < m_lineCount; ++i) {
    if (Has(*from, m_lines[i])) into->AddLine(m_lines[i], i);
  }
  *from = zqFlow();
}

int16_t flowSet::Validate(bool* changed, int32_t margin) {
  *changed = false;
  for (int32_t a = Head(); a >= 0;) {
    // Both boxes are shrunk, so with a margin of 3 an overlap of 5 is forgiven. This box is not
    // renewed after a merge; the search starts again from the head instead. It comes to an end
    // because each restart has removed a flow.
    const zqRect first = Inflated(*Value(a), -margin);
    bool grown = false;
    for (int32_t b = NextInd(a); b >= 0;) {
      const int32_t next = NextInd(b);
      if (RectsOverlap(first, Inflated(*Value(b), -margin))) {
        Merge(Value(b), Value(a));
        RemoveFromList(b, b);
        grown = *changed = true;
      }
      b = next;
    }
    a = grown ? Head() : NextInd(a);
  }
  return zqStatusOK;
}

int16_t flowSet::GetFlowTextProjs(const zqFlow* flow, OneDSet* out) {
  out->Clear();
  if (flow->firstLine < 0) return zqStatusOK;
  const bool upright = IsLevel(m_candidate->commonOrientation);
  for (int32_t i = flow->firstLine; i <= flow->lastLine && i < m_lineCount; ++i) {
    if (!Has(*flow, m_lines[i])) continue;
    const zqRect& rect = m_lines[i].cso->m_visRect;
    if (!RectsOverlap(rect, *flow)) continue;
    m_status = *out += ExtentAcross(rect, upright);
    if (m_status != zqStatusOK) break;
  }
  return m_status;
}

int32_t flowSet::PositionOf(const zqFlow* flow) const {
  int32_t n = 0;
  for (int32_t i = Head(); i >= 0 && Value(i) != flow; i = NextInd(i)) ++n;
  return n;
}

int16_t flowSet::SplitAll(bool* split) {
  *split = false;
  // Count is asked anew each turn, so parts that a split appends are looked at in the same call.
  // What is left of a flow that was cut waits for the next call.
  for (int32_t n = 0; n < Count(); ++n) {
    if (!GetElem(n)->splittable) continue;
    bool one = false;
    m_status = SplitOneFlow(GetElem(n), &one);
    if (m_status != zqStatusOK) break;
    *split = *split || one;
    if (GetElem(n)->lineCount > 0) continue;
    // Stepping back keeps the flow that moves up into this place from being passed over.
    const int32_t index = IndexFromElemNmb(n--);
    RemoveFromList(index, index);
  }
  return m_status;
}

template <class Test>
int32_t flowSet::SplitOff(const zqFlow& flow, Test test) {
  // The choice is complete before any line is renumbered. For the second part, lineCount is still
  // the count from before the first, so the two together may empty the flow, which SplitAll then
  // removes.
  std::vector<int32_t> picked;
  for (int32_t i = flow.firstLine; i <= flow.lastLine && i < m_lineCount; ++i) {
    if (Has(flow, m_lines[i]) && test(m_lines[i].cso->m_visRect)) picked.push_back(i);
  }
  // When all lines go, there is nothing to split.
  if (picked.empty() || static_cast<int32_t>(picked.size()) == flow.lineCount) return 0;
  zqFlow part;
  part.number = m_nextNumber++;
  for (const int32_t i : picked) part.AddLine(m_lines[i], i);
  return Append(part) == zqStatusOK ? part.lineCount : 0;
}

int16_t flowSet::SplitOneFlow(zqFlow* flow, bool* split) {
  *split = false;
  if (flow->lineCount < 2) {
    flow->splittable = false;
    return zqStatusOK;
  }
  OneDSet rows;
  m_status = GetFlowTextProjs(flow, &rows);
  if (m_status != zqStatusOK) return m_status;
  bool before, after;
  int32_t x, y;
  m_status = FindSplitPoints(flow, &before, &after, &x, &y);
  ValidateSplitPoints(rows, &before, &after, x, y);
  if ((!before && !after) || m_status != zqStatusOK) {
    flow->splittable = false;
    return m_status;
  }
  if (flow->firstLine < 0) return zqStatusOK;

  // Room for both parts first: growing moves the flows.
  const int32_t position = PositionOf(flow);
  m_status = EnsureMemReserve(2);
  if (m_status != zqStatusOK) return m_status;
  flow = GetElem(position);
  *split = true;
  const int32_t orientation = m_candidate->commonOrientation;
  int32_t moved = 0;
  if (before) {
    moved += SplitOff(*flow, [=](const zqRect& r) {
      return orientation == zqOrientUpright ? r.bottom < x
             : orientation == zqOrientCCW   ? r.right < x
             : orientation == zqOrient180   ? x < r.top
                                            : x < r.left;
    });
  }
  if (after) {
    moved += SplitOff(*flow, [=](const zqRect& r) {
      return orientation == zqOrientUpright ? y < r.top
             : orientation == zqOrientCCW   ? y < r.left
             : orientation == zqOrient180   ? r.bottom < y
                                            : r.right < y;
    });
  }
  // The number is kept, so the lines that were not moved still pass Has, and the box is built anew
  // from them alone.
  const zqFlow old = *flow;
  *flow = zqFlow();
  flow->number = old.number;
  for (int32_t i = old.firstLine; moved < old.lineCount && i <= old.lastLine && i < m_lineCount; ++i) {
    if (Has(*flow, m_lines[i])) flow->AddLine(m_lines[i], i);
  }
  return zqStatusOK;
}

int16_t flowSet::FindSplitPoints(const zqFlow* flow, bool* before, bool* after, int32_t* x, int32_t* y) {
  *before = *after = false;
  *x = *y = 0;
  if (flow->firstLine < 0) return zqStatusOK;
  int32_t a, b, ignored;
  m_lines[flow->firstLine].OrientedFrame(&ignored, &a, &ignored, &ignored, false);
  m_lines[flow->lastLine].OrientedFrame(&b, &ignored, &ignored, &ignored, false);
  const bool forward = m_candidate->commonOrientation < zqOrient180;
  // One bound comes from the first line and the other from the last; without room between them
  // there is no place for a cut.
  if (forward ? b <= a : b >= a) return zqStatusOK;
  *x = b;
  *y = a;
  for (int32_t i = Head(); i >= 0; i = NextInd(i)) {
    const zqFlow* other = Value(i);
    if (other == flow || !RectsOverlap(*other, *flow)) continue;
    OneDSet rows;
    m_status = GetFlowTextProjs(other, &rows);
    if (rows.Count() == 0) continue;
    const int32_t start = rows.Start(), end = rows.End();
    // With a = 20 and b = 200, another flow with rows from 60 to 140 gives x = 60 and y = 140.
    // Where coordinates fall along the flow, with a = 200 and b = 20, it gives x = 140 and y = 60.
    if (forward) {
      if (start >= a) *before = true, *x = std::min(*x, start);
      if (end <= b) *after = true, *y = std::max(*y, end);
    } else {
      if (start >= b) *after = true, *y = std::min(*y, start);
      if (end <= a) *before = true, *x = std::max(*x, end);
    }
  }
  return m_status;
}

void flowSet::ValidateSplitPoints(const OneDSet& rows, bool* before, bool* after, int32_t x, int32_t y) {
  if (!*before && !*after) return;
  Tally gapsBefore, gapsAfter, gapsElse, segmsBefore, segmsAfter, segmsElse;
  int32_t gapAtX = 0, gapAtY = 0;
  const zqSegm* last = nullptr;
  for (const zqSegm& row : rows) {
    if (last != nullptr) {
      const zqSegm gap(last->end, row.start);
      if (*before && gap.start < x && x <= gap.end) {
        gapAtX = gap.end - gap.start;
      } else if (*after && gap.start < y && y <= gap.end) {
        gapAtY = gap.end - gap.start;
      } else if (*before && gap.end < x) {
        gapsBefore.Add(gap);
      } else if (*after && gap.start > y) {
        gapsAfter.Add(gap);
      } else {
        gapsElse.Add(gap);
      }
    }
    last = &row;

    // A row that lies across a cut is counted on neither side of it.
    if (*before && row.start < x) {
      if (row.end <= x) segmsBefore.Add(row);
    } else if (*after && row.start >= y) {
      segmsAfter.Add(row);
    } else if (!*after || row.end <= y) {
      segmsElse.Add(row);
    }
  }
  const auto with = [](Tally a, const Tally& b) { return a.Add(b), a; };
  // Rows of 10 with gaps of 10 throughout lose the cut if each side has two gaps or more. A part
  // of a single row has rhythm 0, which is unlike any positive length, so its cut stands when
  // other rows are left to compare.
  const bool dropBefore =
      SameRhythm(segmsBefore, gapsBefore, with(segmsAfter, segmsElse), with(gapsAfter, gapsElse), gapAtX);
  const bool dropAfter =
      SameRhythm(segmsAfter, gapsAfter, with(segmsBefore, segmsElse), with(gapsBefore, gapsElse), gapAtY);
  *before = *before && !dropBefore;
  *after = *after && !dropAfter;
}
