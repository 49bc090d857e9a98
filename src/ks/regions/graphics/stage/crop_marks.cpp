#include "ks/regions/graphics/stage/steps.h"

#include <array>
#include <cstdlib>
#include <optional>

#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/geometry.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/shapes.h"
#include "ks/regions/graphics/stage/artifacts.h"

namespace {

constexpr int32_t kTolerance = 5;  ///< engine units by which the marks may differ

enum Corner : size_t { kTopLeft, kTopRight, kBottomLeft, kBottomRight };
/// The arms of one direction, by corner.
using Arms = std::array<zqRect, 4>;

/// Where the arms of one direction lie along their axis: two at the near end of all ruling lines, two at the
/// far end.
struct ArmEnds {
  zqSegm near, far;

  /// 0 or 1 for a line that lies at one of them.
  std::optional<size_t> EndOf(const zqSegm& line) const {
    if (line.IsValInside(segm::LowMiddle(near))) return 0;
    if (line.IsValInside(segm::LowMiddle(far))) return 1;
    return std::nullopt;
  }
  /// The same for the half of the page in which a line of the other direction lies.
  std::optional<size_t> HalfOf(int32_t centre) const {
    if (centre < segm::LowMiddle({near.start, far.start})) return 0;
    if (centre > segm::LowMiddle({near.end, far.end})) return 1;
    return std::nullopt;
  }
};

std::optional<ArmEnds> FindArmEnds(const zqHistogram& rules) {
  if (rules.Count() == 0) return std::nullopt;
  const zqSegm all = rules.TotalRange();
  zqSegm first, last;
  if (rules.GetHistValue(all.start + kTolerance, &first) != 2 ||
      rules.GetHistValue(all.end - kTolerance, &last) != 2)
    return std::nullopt;
  const ArmEnds ends{{all.start, first.end}, {last.start, all.end}};
  const bool alike = std::abs(segm::Length(ends.near) - segm::Length(ends.far)) <= kTolerance;
  const bool apart =
      rules.GetHistValue(first.end + kTolerance) == 0 && rules.GetHistValue(last.start - kTolerance) == 0;
  return alike && apart ? std::optional(ends) : std::nullopt;
}

/// Whether the four arms are copies of each other at the corners of a rectangle.
bool AreCongruent(const Arms& arms) {
  if (!std::ranges::all_of(arms, &zqRect::IsValid)) return false;
  const int32_t dx = arms[kTopRight].Center().x - arms[kTopLeft].Center().x;
  const int32_t dy = arms[kBottomRight].Center().y - arms[kTopRight].Center().y;
  const auto fits = [&](Corner corner, Corner other, int32_t byX, int32_t byY) {
    zqRect moved = arms[other];
    moved.Offset(byX, byY);
    return Inflated(arms[corner], kTolerance).Contains(moved, 100);
  };
  return fits(kTopLeft, kTopRight, -dx, 0) && fits(kTopRight, kBottomLeft, dx, -dy) &&
         fits(kBottomLeft, kBottomRight, -dx, 0) && fits(kBottomRight, kTopLeft, dx, dy);
}

bool FindArms(const zqRegionPage& page, Arms& horizontal, Arms& vertical) {
  const std::optional<ArmEnds> x = FindArmEnds(page.horzRulesHist), y = FindArmEnds(page.vertRulesHist);
  if (!x || !y) return false;
  for (const zqBeam& beam : BeamsOf(page.rulingLines.get())) {
    if (beam.disabled || beam.type != zqBeamRuling) continue;
    const zqPoint centre = beam.rect.Center();
    const auto column = beam.horizontal ? x->EndOf(beam.rect.XProj()) : x->HalfOf(centre.x);
    const auto row = beam.horizontal ? y->HalfOf(centre.y) : y->EndOf(beam.rect.YProj());
    if (row && column) (beam.horizontal ? horizontal : vertical)[2 * *row + *column].Enclose(beam.rect);
  }
  return AreCongruent(horizontal) && AreCongruent(vertical);
}

/// Brackets at the corners of a picture look like crop marks. A small card on a large sheet holds its text,
/// and a full-page picture may have none but the printer's line outside.
bool MayBeTrimBox(const zqRegionPage& page, const zqRect& box) {
  if (!box.IsValid()) return false;
  const auto inside = std::ranges::count_if(
      page.lines, [&](const zqTxtLn& line) { return box.Contains(line.cso->m_visRect, 50); });
  return 2 * box.Area() >= page.pageRect.Area() || 2 * inside >= page.LineCount();
}

}  // namespace

int16_t RemoveLShapedCropMarks(zqRegionPage& page, int32_t& count) {
  count = 0;
  Arms horizontal, vertical;
  if (!FindArms(page, horizontal, vertical)) return page.status;
  const zqRect trimBox(horizontal[kTopLeft].bottom, horizontal[kBottomRight].top, vertical[kTopLeft].right,
                       vertical[kTopRight].left);
  if (!MayBeTrimBox(page, trimBox)) return page.status;

  std::array<std::vector<zqGraphicElem*>, 4> corners;
  std::vector<zqGraphicElem*> marks;
  for (zqGraphicElem& element : Principals(page)) {
    if (element.IsArtifact() || trimBox.Contains(element.rect, 100)) continue;
    const auto holdsIt = [&](const zqRect& arm) { return arm.Contains(element.rect, 100); };
    if (std::ranges::none_of(horizontal, holdsIt) && std::ranges::none_of(vertical, holdsIt))
      return page.status;
    size_t corner = 0;
    while (!holdsIt(Enclosing(horizontal[corner], vertical[corner]))) ++corner;
    corners[corner].push_back(&element);
    marks.push_back(&element);
  }
  if (marks.empty()) return page.status;

  for (Corner corner : {kBottomLeft, kBottomRight, kTopRight, kTopLeft}) {
    if (PutIntoArtifact(page, corners[corner], zqArtPrint) != zqStatusOK) return page.status;
  }
  DestroyGraphicElems(page, marks);
  count = static_cast<int32_t>(marks.size());
  page.pageRect = trimBox;
  return page.status;
}
