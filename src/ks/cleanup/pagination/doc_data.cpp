/*
 * Holds the geometry and lookups shared by the steps that compare places across pages. The static
 * methods decide whether two rectangles agree at an edge, score how close one sits to it, combine
 * scores, and trim a rectangle to its last baseline. FindDocKeepers must run before RecordOf,
 * which otherwise finds no arrays and returns null.
 */
#include "ks/cleanup/pagination/doc_data.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "ks/common/keeper_lists.h"
#include "ks/common/line_count.h"
#include "ks/common/tree_tools.h"
#include "model/diagram.h"
#include "model/paragraph.h"
#include "run/keeper_names.h"

namespace {

constexpr uint32_t kTopLeft = zqDirTop | zqDirLeft, kTopRight = zqDirTop | zqDirRight;
constexpr uint32_t kBottomLeft = zqDirBottom | zqDirLeft, kBottomRight = zqDirBottom | zqDirRight;
constexpr int32_t kBucket = 75;  // an eighth of an inch

/// The side of a rectangle towards which lines follow each other, by the quarter turns of the text.
int32_t& BaselineSide(zqRect& rect, int32_t turns) {
  // No turn gives the bottom, one the right, two the top and three the left. The result refers
  // into the rectangle, so writing to it moves that side.
  constexpr int32_t zqRect::*kSides[] = {&zqRect::bottom, &zqRect::right, &zqRect::top, &zqRect::left};
  return rect.*kSides[turns % 4];
}

}  // namespace

void zqDocData::FindDocKeepers() {
  m_paragraphData = static_cast<zqPgPtrArray*>(GetKeeper(zqKeeperDoc, kParagraphDataKeeper));
  m_diagramData = static_cast<zqDgmPtrArray*>(GetKeeper(zqKeeperDoc, kDiagramDataKeeper));
  m_artifactData = FindKeeperList(*this, zqKeeperDoc, kArtifactDataKeeper);
}

zqDgmData* zqDocData::RecordOf(const zqCSO& object) const {
  if (object.IsOfType(zqTypeParagraph) && m_paragraphData != nullptr)
    return m_paragraphData->Get(static_cast<uint32_t>(static_cast<const zqParagraph&>(object).m_pgDataIndex));
  if (object.IsOfType(zqAnyDiagram) && m_diagramData != nullptr)
    return m_diagramData->Get(static_cast<uint32_t>(static_cast<const zqDiagram&>(object).m_dgmDataIndex));
  return nullptr;
}

zqMatchDir zqDocData::GetMatchDir(const zqRect& a, const zqRect& b, uint32_t edges) {
  // Computed in 64 bits so that distant coordinates cannot overflow; a difference of exactly 75
  // still agrees.
  const auto within = [](int64_t x, int64_t y) { return std::abs(x - y) <= kBucket; };
  const bool top = within(a.top, b.top), bottom = within(a.bottom, b.bottom);
  const bool left = within(a.left, b.left), right = within(a.right, b.right);
  if (top && bottom && left && right) return zqMatchAll;

  // At one edge both must keep to it, and then agree in their length along it, or else in their thickness.
  if (edges == zqDirTop || edges == zqDirBottom) {
    if (!(edges == zqDirTop ? top : bottom)) return zqMatchNone;
    // The thickness may differ here, so a head that has gained a line still matches.
    if (left && right) return edges == zqDirTop ? zqMatchTop : zqMatchBottom;
    if (!top || !bottom) return zqMatchNone;
    // Two heads at the top with tops 100 and 160, bottoms 200 and 240, both left sides 300, and
    // right sides 900 and 1500 give zqMatchLeft. The centre is tried only when neither side
    // agrees.
    return left                                 ? zqMatchLeft
           : right                              ? zqMatchRight
           : within(a.Center().x, b.Center().x) ? zqMatchCenter
                                                : zqMatchNone;
  }
  if (edges == zqDirLeft || edges == zqDirRight) {
    if (!(edges == zqDirLeft ? left : right)) return zqMatchNone;
    if (top && bottom) return edges == zqDirLeft ? zqMatchLeft : zqMatchRight;
    if (!left || !right) return zqMatchNone;
    return top                                  ? zqMatchTop
           : bottom                             ? zqMatchBottom
           : within(a.Center().y, b.Center().y) ? zqMatchMiddle
                                                : zqMatchNone;
  }

  // In a corner both must keep to its two edges, and agree in a third side.
  if (edges != kTopLeft && edges != kTopRight && edges != kBottomLeft && edges != kBottomRight)
    return zqMatchNone;
  const bool atTop = (edges & zqDirTop) != 0, atLeft = (edges & zqDirLeft) != 0;
  if (!(atTop ? top : bottom) || !(atLeft ? left : right)) return zqMatchNone;
  // The two sides of the corner agree already, so one more decides. At the top left an equal
  // bottom gives zqMatchLeft, where the width may differ, and an equal right gives zqMatchTop,
  // where the height may.
  if (top && bottom) return atLeft ? zqMatchLeft : zqMatchRight;
  if (left && right) return atTop ? zqMatchTop : zqMatchBottom;
  return zqMatchNone;
}

int32_t zqDocData::GetDistGivenDir(const zqRect& area, const zqRect& rect, uint32_t edges) {
  constexpr double kFifth = 0.2;
  if (!area.IsValid()) return 0;
  const auto offset = [&](uint32_t side, int32_t zqRect::*at) {
    // A side that is not in the mask adds no distance, and lying outside the area counts like
    // lying inside it.
    return (edges & side) != 0 ? std::abs(1.0 * rect.*at - area.*at) : 0;
  };
  // Each distance counts against the length of the edge that it is measured from.
  const double down =
      ((edges & zqDirTop) != 0 ? offset(zqDirTop, &zqRect::top) : offset(zqDirBottom, &zqRect::bottom)) /
      area.Width();
  const double across =
      ((edges & zqDirLeft) != 0 ? offset(zqDirLeft, &zqRect::left) : offset(zqDirRight, &zqRect::right)) /
      area.Height();
  // Applies to a lone top or bottom edge, as the next test does to a lone left or right one;
  // corners are exempt from both.
  const bool tooHigh =
      (edges & ~uint32_t{zqDirTop | zqDirBottom}) == 0 && rect.Height() > kFifth * area.Height();
  const bool tooWide =
      (edges & ~uint32_t{zqDirLeft | zqDirRight}) == 0 && rect.Width() > kFifth * area.Width();
  if (down > kFifth || across > kFifth || tooHigh || tooWide) return 0;
  // Distances of 0.03 and 0.04 combine to 0.05 and score about 95. As each may reach 0.2 at most,
  // a score that is not 0 is at least about 71.
  return 100 - zqClampCoord(100 * std::hypot(down, across) + 0.5);
}

zqDirection zqDocData::GetBestDirection(uint32_t edges, const zqRect& rect) {
  if (std::find(zqPageLocations.begin(), zqPageLocations.end(), edges) == zqPageLocations.end())
    return zqDirNone;
  const uint32_t horizontal = edges & (zqDirTop | zqDirBottom), vertical = edges & (zqDirLeft | zqDirRight);
  // Only a rectangle at least three times as high as wide counts as upright. In a corner, 100 by
  // 250 goes to the top or bottom, and 100 by 300 to the left or right.
  const bool lies = 3 * int64_t{rect.Width()} > rect.Height();
  return static_cast<zqDirection>(vertical == 0 || (horizontal != 0 && lies) ? horizontal : vertical);
}

uint16_t zqDocData::GetConfidence(uint16_t a, uint16_t b) {
  // This is a + b + ab / 100, rounded: 80 and 50 give 170. A zero leaves the other value
  // unchanged, and the sum stops at the largest uint16_t instead of wrapping.
  return static_cast<uint16_t>(
      std::min<int64_t>((100 * (int64_t{a} + b) + int64_t{a} * b + 50) / 100, UINT16_MAX));
}

void zqDocData::MakeEffectiveRect(const zqPGData* record, zqRect& rect) {
  const zqWritingMode mode = zqCSO::CalcEffectiveWritingMode(record->m_writingMode, record->m_orientation);
  // The baseline of slanted text is no side of its frame.
  if (!zqEdges::IsDirected(mode) || record->m_orientation == zqOrientOther) return;
  const auto laterLines = static_cast<float>(std::max(LineCount(*record) - 1, 0));
  int32_t& side = BaselineSide(rect, mode);
  // Lines that follow each other upwards or to the left do so against the axis.
  const float leading = (&side == &rect.top || &side == &rect.left ? -1 : 1) * record->m_placement.m_leading;
  // With a baseline of 500, three lines and a leading of 120, the side moves to about 740, or to
  // about 260 when the lines run against the axis. The other three sides stay.
  side = zqClampCoord(double{record->m_baseline + laterLines * leading + 0.5f});
}

zqRect zqDocData::EffectiveRect(const zqPGData& record) {
  zqRect rect = record.m_rect;
  MakeEffectiveRect(&record, rect);
  return rect;
}

bool zqDocData::HoldsField(zqCSO& object) {
  // One container tagged "Form" settles the answer; with no containers it is false.
  return std::ranges::any_of(zqCollectAll(object, zqTypeContainer),
                             [](zqCSO* container) { return zqIsTagged(*container, "Form"); });
}
