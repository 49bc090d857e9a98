/*
 * Answers which of two rectangles is read first, and how they lie to each other, for any writing
 * mode. The mode is fixed at construction; after that, two questions settle everything: whether
 * coordinates fall along a line, and whether they fall from line to line. Compare gives an order
 * for two blocks, while FrameRelation also reports the overlaps and may leave the direction open.
 */
#include "ks/structure/order/order_frame.h"

#include <algorithm>
#include <cstdlib>

#include "ks/common/geometry.h"
#include "model/cso.h"

namespace {

// Measured against the shorter extent and rounded down: 20 shared units of 100 and 320 give 20,
// but 5 of 1000 give 0 and count as no overlap.
int32_t Percent(const zqSegm& a, const zqSegm& b) {
  const int64_t overlap = a.OverlapSize(b);
  const int64_t shorter = std::min(segm::WideLength(a), segm::WideLength(b));
  return overlap > 0 ? static_cast<int32_t>(overlap * 100 / shorter) : 0;
}

/// Where they touch, neither comes first.
int32_t WhichIsFirst(const zqSegm& a, const zqSegm& b) {
  return a.end < b.start ? -1 : b.end < a.start ? 1 : 0;
}

}  // namespace

zqOrderFrame::zqOrderFrame(int32_t writingMode, int32_t orientation)
    : m_mode(zqCSO::CalcEffectiveWritingMode(static_cast<zqWritingMode>(writingMode),
                                             static_cast<zqOrientation>(orientation))) {}

// True where a line is read towards smaller coordinates, as from right to left.
bool zqOrderFrame::InlineInverted() const {
  return m_mode == zqWriteBtLr || m_mode == zqWriteRlBt || m_mode == zqWriteRlTb || m_mode == zqWriteBtRl;
}

// The same for the step from one line to the next, as from bottom to top.
bool zqOrderFrame::BlockInverted() const {
  return m_mode == zqWriteRlBt || m_mode == zqWriteTbRl || m_mode == zqWriteLrBt || m_mode == zqWriteBtRl;
}

// The block extent becomes top and bottom, the line extent left and right. An inverted extent is
// mirrored: 100 to 300 becomes -300 to -100, so its start is still the smaller number. An invalid
// rectangle comes back unchanged.
zqRect zqOrderFrame::AsRead(const zqRect& r) const {
  if (!r.IsValid()) return r;
  const auto directed = [](const zqSegm& s, bool inverted) {
    return inverted ? zqSegm(zqClampCoord(-int64_t{s.end}), zqClampCoord(-int64_t{s.start})) : s;
  };
  const zqSegm block = directed(Block(r), BlockInverted()), line = directed(Inline(r), InlineInverted());
  return {block.start, block.end, line.start, line.end};
}

// Never returns 0: rectangles with equal starts give 1 whichever comes first, so only a negative
// result tells an order.
int zqOrderFrame::Compare(const zqRect& a, const zqRect& b, int32_t tolerance) const {
  constexpr int32_t kSameColumn = 50;  // percent
  const int64_t lead = int64_t{AsRead(b).top} - AsRead(a).top;
  // What covers the same part of the lines stands above or below, though the two may overlap.
  const bool beside = Block(a).OverlapSize(Block(b)) != 0 && Percent(Inline(a), Inline(b)) <= kSameColumn;
  // The blocks of a row begin at one height, or have one middle.
  const int64_t offMiddle = int64_t{segm::Middle(Block(a))} - segm::Middle(Block(b));
  // With a tolerance of 20, blocks side by side with tops at 100 and 112 form a row, and the start
  // in the line decides.
  const bool inRow = beside && std::min(std::abs(lead), std::abs(offMiddle)) <= tolerance;
  if (lead != 0 && !inRow) return lead > 0 ? -1 : 1;
  const int32_t startA = Inline(a).start, startB = Inline(b).start;
  return (InlineInverted() ? startA > startB : startA < startB) ? -1 : 1;
}

const char* WrMode2Str(int32_t mode) {
  static constexpr const char* kNames[] = {"       ", "BtLr   ", "RlBt   ", "TbRl   ", "RlTb   ", "TbLr   ",
                                           "LrBt   ", "BtRl  ",  "<horz.>", "<vert.>", "<other>", "<mixed>"};
  // The names are indexed by the mode's value, so the table must follow the enumeration up to
  // zqWriteMixed.
  return mode >= 0 && mode <= zqWriteMixed ? kNames[mode] : "<unkn.>";
}

regOverlapType zqOrderFrame::FrameRelation(const zqRect& a, const zqRect& b, int32_t& inlineOverlap,
                                           int32_t& blockOverlap, int32_t& direction) const {
  inlineOverlap = Percent(Inline(a), Inline(b));
  blockOverlap = Percent(Block(a), Block(b));
  const auto relation =
      static_cast<regOverlapType>((inlineOverlap > 0 ? regStacked : 0) | (blockOverlap > 0 ? regBeside : 0));
  if (relation == regStacked) {
    direction = WhichIsFirst(Block(a), Block(b));
  } else if (relation != regOverlap) {
    // Blocks that share no extent at all are also ordered along the line.
    direction = WhichIsFirst(Inline(a), Inline(b));
  } else {
    const auto before = [this](const zqRect& p, const zqRect& q) {
      // An overlapping block comes first only if it ends by the other's middle and also lies
      // earlier along the line. Block extents 0 to 60 and 40 to 120 pass the first test, as 60 is
      // below 80.
      return Block(p).end <= segm::Middle(Block(q)) && segm::Middle(Inline(p)) < segm::Middle(Inline(q));
    };
    direction = before(a, b) ? -1 : before(b, a) ? 1 : 0;
  }
  // The direction so far follows rising coordinates. It is turned round by the axis that decided
  // it, and 0 stays 0.
  if (inlineOverlap > 0 ? BlockInverted() : InlineInverted()) direction = -direction;
  return relation;
}
