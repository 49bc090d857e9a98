#include <algorithm>
#include <array>
#include <cstdlib>
#include <iterator>
#include <set>

#include "foundation/letter_case.h"
#include "foundation/rect_index.h"
#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/ruled/steps.h"
#include "ks/tables/table_content.h"

namespace {

/// The sides of small boxes that are drawn in a cell, at its rules, for a number at most. Where two of them
/// meet, no third line goes on, as the rules of a table do wherever they cross.
class BoxesInCells {
 public:
  BoxesInCells(zqCSO& page, const std::vector<zqBeam*>& beams, int32_t tolerance, int32_t lineHeight)
      : m_page(page), m_beams(beams), m_tolerance(tolerance), m_lineHeight(lineHeight) {
    for (size_t i = 0; i < beams.size(); ++i) m_places.Add(static_cast<int32_t>(i), beams[i]->rect);
    std::ranges::copy_if(beams, std::back_inserter(m_rules),
                         [&](const zqBeam* beam) { return !IsSmall(*beam); });
  }

  std::set<const zqBeam*> Sides() const {
    struct Box {
      zqRect place;
      const zqBeam *down, *across;
    };
    std::vector<Box> boxes;
    for (const zqBeam* down : m_beams) {
      if (down->horizontal || !IsSmall(*down)) continue;
      for (const int32_t i : m_places.Near(Around(down->rect))) {
        const zqBeam* const across = m_beams[static_cast<size_t>(i)];
        if (!across->horizontal || !IsSmall(*across) || !(IsHeld(*down) || IsHeld(*across))) continue;
        const zqRect box(down->rect.top, down->rect.bottom, across->rect.left, across->rect.right);
        if (MeetInCell(*down, *across) && IsClosed(box)) boxes.push_back({box, down, across});
      }
    }
    std::set<const zqBeam*> sides;
    if (boxes.empty()) return sides;
    const std::vector<zqCSO*> texts = ObjectsUnder(m_page, zqTypeTextRun);
    for (const Box& box : boxes)
      if (HoldsNumberAtMost(box.place, texts)) sides.insert({box.down, box.across});
    return sides;
  }

 private:
  bool IsSmall(const zqBeam& beam) const {
    constexpr int32_t kHighest = 3, kWidest = 6;  // lines
    return beam.horizontal ? beam.rect.Width() <= kWidest * m_lineHeight
                           : beam.rect.Height() <= kHighest * m_lineHeight;
  }
  zqRect Around(const zqRect& rect) const {
    return {rect.top - m_tolerance, rect.bottom + m_tolerance, rect.left - m_tolerance,
            rect.right + m_tolerance};
  }
  bool Touch(const zqRect& a, const zqRect& b) const {
    return a.YProj().DistFrom(b.YProj()) <= m_tolerance && a.XProj().DistFrom(b.XProj()) <= m_tolerance;
  }
  /// Whether a line that passes the test touches the place.
  template <class Test>
  bool AnyAt(const zqRect& place, Test test) const {
    return m_places.Any(Around(place), [&](int32_t i) {
      const zqBeam& beam = *m_beams[static_cast<size_t>(i)];
      return Touch(beam.rect, place) && test(beam);
    });
  }
  /// Whether it ends at a rule of the cell.
  bool IsHeld(const zqBeam& side) const {
    return AnyAt(side.rect,
                 [&](const zqBeam& other) { return other.horizontal != side.horizontal && !IsSmall(other); });
  }
  /// Whether two sides end at each other, and the cell goes on beyond that corner.
  bool MeetInCell(const zqBeam& down, const zqBeam& across) const {
    if (!Touch(down.rect, across.rect)) return false;
    const int32_t x = segm::Middle(down.rect.XProj()), y = segm::Middle(across.rect.YProj());
    const bool isTop = std::abs(down.rect.top - y) <= m_tolerance,
               isLeft = std::abs(across.rect.left - x) <= m_tolerance;
    if ((!isTop && std::abs(down.rect.bottom - y) > m_tolerance) ||
        (!isLeft && std::abs(across.rect.right - x) > m_tolerance) ||
        AnyAt({y, y + 1, x, x + 1},
              [&](const zqBeam& other) { return &other != &down && &other != &across; }))
      return false;
    const auto hasRule = [&](const zqBeam* rule) {
      return rule->horizontal && rule->rect.XProj().IsValInside(x) && (rule->rect.top < y) == isTop;
    };
    const auto hasSide = [&](const zqBeam* rule) {
      return !rule->horizontal && rule->rect.YProj().IsValInside(y) && (rule->rect.left < x) == isLeft;
    };
    return std::ranges::any_of(m_rules, hasRule) && std::ranges::any_of(m_rules, hasSide);
  }
  bool IsClosed(const zqRect& box) const {
    const auto hasSide = [&](const zqRect& side) {
      return AnyAt(side, [&](const zqBeam& beam) { return Around(beam.rect).Contains(side, 100); });
    };
    const auto [top, bottom, left, right] = std::array{box.top, box.bottom, box.left, box.right};
    return hasSide({top, top + 1, left, right}) && hasSide({bottom - 1, bottom, left, right}) &&
           hasSide({top, bottom, left, left + 1}) && hasSide({top, bottom, right - 1, right});
  }
  static bool HoldsNumberAtMost(const zqRect& box, const std::vector<zqCSO*>& texts) {
    return std::ranges::none_of(texts, [&](zqCSO* text) {
      return box.Contains(VisibleRectOf(*text), 50) && HasLetter(View(WideTextOf(*text)));
    });
  }

  zqCSO& m_page;
  const std::vector<zqBeam*>& m_beams;
  const int32_t m_tolerance, m_lineHeight;
  zqRectIndex m_places;
  std::vector<const zqBeam*> m_rules;  ///< those that are none of a small box
};

}  // namespace

void TakeOutBoxesInCells(zqCSO& page, std::vector<zqBeam*>& beams, int32_t tolerance, int32_t lineHeight) {
  const std::set<const zqBeam*> sides = BoxesInCells(page, beams, tolerance, lineHeight).Sides();
  std::erase_if(beams, [&](const zqBeam* beam) { return sides.contains(beam); });
}
