#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <vector>

#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/tables/white_space/geometry.h"

namespace wst {

inline zqRect PlaceOf(const zqBeam& beam) { return Tamed(beam.rect); }

/// Which beams of a table GetNumExistingBeams counts.
enum zqTableBeamType : int32_t { zqAllTableBeams = 0, zqInnerTableBeams = 1, zqBorderTableBeams = 2 };

/// The ruling lines of the page, as the table finders ask for them and add to them.
///
/// A table without rules leaves its rows and columns as virtual beams, the separators, from which "Create
/// Rows and Cells" builds its cells. This is a view of the page's list for one run of a knowledge source: it
/// sees beams that are added later, and bears any change to them but a move across their direction. Disabled
/// beams do not count anywhere; answers come in the order of the list.
class zqPageRules {
 public:
  /// Adds a separator; none for an empty rectangle.
  void Add(const zqRect& rect);
  /// A separator in the middle of each gap, across the whole area.
  void AddFormTableBeams(const zqRect& area, const OneDSet& gaps, bool horizontal);
  /// One between two rows, which leaves out the cells that span both.
  void AddBetweenRows(int32_t y, const zqRect& table, const std::vector<zqRect>& spanning);
  /// The same between two columns.
  void AddBetweenColumns(int32_t x, const zqRect& table, const std::vector<zqRect>& spanning);
  bool OutOfMemory() const { return m_outOfMemory; }

  std::vector<zqBeam*> All(bool horizontal);
  /// Those that are drawn across the page, from the top down. Many are drawn cell by cell, and some are
  /// double.
  std::vector<zqRect> WholeRules();
  /// Those that touch a range across their direction.
  std::vector<zqBeam*> Touching(const zqSegm& range, bool horizontal);
  /// Those that lie in the range, both ends included, and overlap the area.
  std::vector<zqBeam*> Within(const zqRect& area, const zqSegm& range, bool horizontal);

  /// Whether a line lies between two places, however far to the side: a rule in the next column counts too.
  bool AcrossOthogonal(int32_t from, int32_t to, bool horizontal) { return Count({from, to}, horizontal, 1); }
  /// For other callers: whether there are two.
  bool AcrossDoubleOthogonal(int32_t from, int32_t to, bool horizontal) {
    return Count({from, to}, horizontal, 2);
  }
  /// Whether a gap between two rows holds a line, or at least so many; a line may touch the text.
  bool RuleRowGap(const zqSegm& gap, int32_t lines = 1);
  /// The shortest such gap between the rows of a table; kUnmeasured without one.
  int32_t ShortestRuledGap(const OneDSet& rows, const zqRect& table);

  /// Whether a line that can rule a table lies in the range and overlaps the area; a vertical stub does not.
  bool ExistingBeam(const zqRect& area, const zqSegm& range, bool horizontal);
  /// The first upright line of any type there.
  std::optional<zqRect> FirstUprightLine(const zqRect& area, const zqSegm& range);
  /// The separators that overlap a table, with withDrawn also its plain lines. Pieces of one line count once.
  int32_t GetNumExistingBeams(const zqRect& table, bool horizontal, zqTableBeamType which, bool withDrawn);

 private:
  struct Entry {
    size_t order;
    zqBeam* beam;
  };
  struct Direction {
    std::multimap<int32_t, Entry> byStart;
    int32_t thickest = 0;
  };

  const Direction& Current(bool horizontal);
  bool Count(const zqSegm& range, bool horizontal, int32_t wanted);

  Direction m_directions[2];
  const zqListElement* m_lastSeen = nullptr;
  size_t m_seen = 0;
  bool m_outOfMemory = false;
};

/// Whether a table finder has put it there. Only these make cells in a table that has any.
inline bool IsSeparator(const zqBeam& beam) { return beam.IsMadeUp(); }

/// Whether a horizontal line is long enough to part the rows of a table.
inline bool SpansTable(const zqBeam& beam, const zqRect& table, int32_t lineHeight) {
  const zqRect rule = PlaceOf(beam);
  return rule.left <= table.left + 2 * lineHeight && table.right <= rule.right + 2 * lineHeight;
}

/// Of two rules across the page.
inline bool AreOfOneLength(const zqRect& a, const zqRect& b) {
  constexpr int32_t kSameEnd = 10;  // units
  return Apart(a.left, b.left) <= kSameEnd && Apart(a.right, b.right) <= kSameEnd;
}

/// Whether an object stands between two close rules, alone among its siblings.
bool BetweenHorzOthogonalLines(zqPageRules& rules, zqCSO& object);

struct zqRulePair {
  zqRect above, below;
};
/// The rules just above and below an object, if they are about equally long and as long as it is. With
/// lineMode they may touch it, as they do a single line of text.
std::optional<zqRulePair> FindAboveBelowHorzBeams(zqPageRules& rules, zqCSO& object, bool lineMode);
/// Whether a rule reaches the part of the page to the right of an object's middle.
bool ReachesRightOfMiddle(const zqRect& rule, const zqRect& object, const zqRect& page);

}  // namespace wst
