#include "ks/tables/ruled/day_plan.h"

#include <algorithm>
#include <functional>
#include <optional>

#include "ks/cleanup/ruling_lines/area_text.h"
#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/cleanup/ruling_lines/ruling_page.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/object_cache.h"
#include "ks/common/object_kinds.h"
#include "ks/common/texts.h"
#include "ks/tables/grid/prototype.h"
#include "ks/tables/table_content.h"
#include "model/graphic.h"

namespace {

constexpr size_t kFewestHours = 3;

/// The minute of the day at which a text begins, if it tells nothing but hours.
std::optional<int32_t> MinuteOf(zqCSO* text) {
  const zqTmpStr<wchar_t> words = Trimmed(WideTextOf(*text));
  std::wstring_view hour = View(words);
  const auto digit = [&](size_t at) { return at < hour.size() && IsPlainDigit(hour[at]); };
  const bool namesHours = hour.ends_with(L"Uhr");
  if (namesHours) hour.remove_suffix(3);
  if (HasLongWord(hour)) return std::nullopt;
  for (size_t n = 0; n < hour.size(); ++n) {
    if (!digit(n)) continue;
    int32_t number = hour[n] - L'0';
    if (digit(++n)) number = 10 * number + hour[n++] - L'0';
    if (digit(n) || number > 24) return std::nullopt;
    if (namesHours || (n < hour.size() && IsOneOf(hour[n], L"hH") && !digit(n + 1))) return 60 * number;
    if (n < hour.size() && IsOneOf(hour[n], L":.hH") && digit(n + 1) && digit(n + 2)) {
      const bool date = digit(n + 3) || (n + 3 < hour.size() && hour[n + 3] == L'.');
      return date ? std::nullopt
                  : std::optional(60 * number + 10 * (hour[n + 1] - L'0') + hour[n + 2] - L'0');
    }
  }
  return std::nullopt;
}

struct Hour {
  zqRect rect;
  int32_t minute;
};

struct Fill {
  zqRect rect;
  std::optional<uint32_t> color;
  const zqCSO* drawing;  ///< a fill or frame
};

/// A page as one sees it along the hours: they run down. Where they stand side by side, it lies on its side.
class HoursPage {
 public:
  HoursPage(zqCSO& page, const zqList* beams, bool across)
      : m_page(page), m_beams(beams), m_across(across), m_texts(LooseTexts(&page)) {}

  /// The same both ways.
  zqRect Turned(const zqRect& rect) const {
    return m_across ? zqRect(rect.left, rect.right, rect.top, rect.bottom) : rect;
  }
  std::vector<zqRect> TextsIn(const zqRect& area, int32_t percent) const {
    std::vector<zqRect> texts;
    for (zqCSO* text : m_texts.In(Turned(area), percent)) texts.push_back(Turned(VisibleRectOf(*text)));
    return texts;
  }
  std::vector<zqRect> Texts() const {
    std::vector<zqRect> texts;
    for (zqCSO* text : m_texts.Objects()) texts.push_back(Turned(VisibleRectOf(*text)));
    return texts;
  }
  std::vector<Hour> Hours() const;
  std::vector<Fill> Fills(int32_t smallest) const;
  /// The drawn lines that touch an area; with a drawing those on it, not those that it covers.
  std::vector<zqRect> Rules(const zqRect& area, const zqCSO* below = nullptr) const;

 private:
  zqCSO& m_page;
  const zqList* m_beams;
  const bool m_across;
  const zqObjectCache m_texts;
};

/// The first column of hours, from the top down.
std::vector<Hour> HoursPage::Hours() const {
  std::vector<Hour> all, column;
  for (zqCSO* text : m_texts.Objects())
    if (const auto minute = MinuteOf(text)) all.push_back({Turned(VisibleRectOf(*text)), *minute});
  std::ranges::stable_sort(all, {}, [](const Hour& hour) { return hour.rect.left; });
  for (const Hour& first : all) {
    column.clear();
    std::ranges::copy_if(all, std::back_inserter(column), [&](const Hour& hour) {
      return segm::Overlap(hour.rect.XProj(), first.rect.XProj());
    });
    if (column.size() >= kFewestHours) break;
  }
  std::ranges::stable_sort(column, {}, [](const Hour& hour) { return hour.rect.top; });
  return column;
}

std::vector<Fill> HoursPage::Fills(int32_t smallest) const {
  constexpr size_t kMost = 1000;  // more are a drawing
  std::vector<Fill> fills;
  for (zqCSO* drawing : ObjectsUnder(m_page, zqTypeRect | zqTypeGraphic)) {
    const zqRect& rect = VisibleRectOf(*drawing);
    const bool filled = static_cast<zqGraphic*>(drawing)->m_filled;
    if (drawing->IsVisible() && rect.IsValid() && !(filled && drawing->IsWhite(250, true)) &&
        ShorterSide(rect) >= smallest)
      fills.push_back({Turned(rect), GetColor(*drawing, !filled), drawing});
  }
  return fills.size() > kMost ? std::vector<Fill>() : fills;
}

std::vector<zqRect> HoursPage::Rules(const zqRect& area, const zqCSO* below) const {
  std::vector<zqRect> rules;
  for (const zqBeam& beam : BeamsOf(m_beams)) {
    const zqRect rule = Turned(beam.rect);
    if (beam.IsUsable() && beam.type != zqBeamBlockSide && RectsOverlap(area, rule) &&
        (!below || (beam.owner && beam.owner->SerialNumberCompare(*below) > 0)))
      rules.push_back(rule);
  }
  return rules;
}

class DayPlan {
 public:
  DayPlan(const HoursPage& page, std::vector<zqRect> hours) : m_page(page), m_hours(std::move(hours)) {
    m_near = std::min(m_hours.front().Height(), m_hours.front().Width()) / 2;
    FindBoxes();
    m_found = FindHeads() && RuleColumns() && RuleRows() && IsScattered() && FitsTexts();
  }

  bool IsFound() const { return m_found; }
  bool IsDrawnAsWell() const;
  std::unique_ptr<zqTblPrototype> Grid() const;

 private:
  void FindBoxes();
  std::vector<zqRect> CellsOn(const Fill& tint) const;
  bool FindHeads();
  bool RuleColumns();
  bool RuleRows();
  bool IsScattered() const;
  bool FitsTexts();

  /// Whether something lies on both sides of a line. A box may end a little beyond the line that it keeps to.
  bool Crosses(const zqSegm& extent, int32_t line) const {
    return extent.start + m_near < line && line + m_near < extent.end;
  }
  bool CrossesColumns(const zqRect& text) const {
    return std::ranges::any_of(m_columns, [&](int32_t line) { return Crosses(text.XProj(), line); });
  }
  /// Where the grid is ruled for a row: an hour that stands on the line at which it begins is below the rule.
  int32_t RuleOf(int32_t row) const {
    const auto hour = std::ranges::find(m_hourStarts, row);
    return hour == m_hourStarts.end() ? row : std::min(row, m_hours[hour - m_hourStarts.begin()].top - 1);
  }
  zqRect Area() const { return {m_rows.front(), m_rows.back(), m_columns.front(), m_columns.back()}; }

  const HoursPage& m_page;
  int32_t m_near = 0;           ///< half a line of text
  std::vector<zqRect> m_hours;  ///< from the top down
  std::vector<zqRect> m_fills;  ///< beside them, also those without text
  std::vector<zqRect> m_boxes;
  std::vector<zqRect> m_heads;        ///< from the left
  int32_t m_top = 0;                  ///< of the heads
  int32_t m_right = 0;                ///< of the hours, with their tint
  int32_t m_left = 0;                 ///< of the hours, with the numbers before them
  std::vector<int32_t> m_columns;     ///< the lines around them; the hours stand before the first
  std::vector<int32_t> m_rows;        ///< the same; the heads stand above the first
  std::vector<int32_t> m_hourStarts;  ///< those of m_rows at which the hours begin
  bool m_found = false;
};

/// A cell that spans rows of a spreadsheet is painted row by row. No rule parts the pieces, and its text
/// stands on one of them, or on the joint.
void JoinPieces(const HoursPage& page, std::vector<Fill>& fills) {
  constexpr int32_t kJoint = 4;  // units
  const auto isNear = [](int32_t a, int32_t b) { return std::abs(a - b) <= kJoint; };
  std::ranges::stable_sort(fills, {}, [](const Fill& fill) { return fill.rect.top; });
  for (size_t n = 0; n < fills.size(); ++n) {
    for (size_t next = n + 1; next < fills.size();) {
      zqRect& upper = fills[n].rect;
      const zqRect& lower = fills[next].rect;
      if (fills[n].color != fills[next].color || !isNear(upper.left, lower.left) ||
          !isNear(upper.right, lower.right) || !isNear(upper.bottom, lower.top) ||
          (!page.TextsIn(upper, 90).empty() && !page.TextsIn(lower, 90).empty())) {
        ++next;
        continue;
      }
      upper.Enclose(lower);
      fills.erase(fills.begin() + static_cast<ptrdiff_t>(next));
    }
  }
}

/// The fills and frames with text that stand beside the hours, before the next ones.
void DayPlan::FindBoxes() {
  m_right = std::ranges::max(m_hours, {}, &zqRect::right).right;
  const int32_t end = 2 * m_hours.back().top - m_hours[m_hours.size() - 2].top;
  std::vector<Fill> fills = m_page.Fills(2 * m_near);
  // An hour may have a tint of its own.
  for (const Fill& fill : fills)
    if (fill.rect.Contains(m_hours.front(), 90) && m_page.TextsIn(fill.rect, 50).size() == 1)
      m_right = std::max(m_right, fill.rect.right);
  std::erase_if(fills, [&](const Fill& fill) {
    const zqRect& rect = fill.rect;
    return rect.left + m_near < m_right || rect.bottom <= m_hours.front().bottom || rect.top + m_near >= end;
  });
  JoinPieces(m_page, fills);
  for (const Fill& fill : fills) m_fills.push_back(fill.rect);
  std::erase_if(fills, [&](const Fill& fill) { return m_page.TextsIn(fill.rect, 90).empty(); });
  // What holds several others is the ground of the plan; what holds one is its border or its shadow.
  std::ranges::stable_sort(fills, {}, [](const Fill& fill) { return fill.rect.Area(); });
  std::vector<Fill> boxes;
  for (const Fill& fill : fills) {
    const auto inside = [&](const Fill& other) { return fill.rect.Contains(other.rect, 90); };
    if (const auto count = std::ranges::count_if(boxes, inside); count == 1)
      std::ranges::find_if(boxes, inside)->rect.Enclose(fill.rect);
    else if (count == 0)
      boxes.push_back(fill);
  }
  for (const Fill& box : boxes) std::ranges::copy(CellsOn(box), std::back_inserter(m_boxes));
}

/// Spreadsheets paint cells of one colour in one go. The lines drawn on it part them, unless they run through
/// text. That of an hour may also run on over a box that lasts longer and has text at its top alone.
std::vector<zqRect> DayPlan::CellsOn(const Fill& tint) const {
  const std::vector<zqRect> texts = m_page.TextsIn(tint.rect, 50);
  std::vector<zqRect> cells = {tint.rect};
  std::vector<zqRect> rules = m_page.Rules(tint.rect, tint.drawing);
  std::stable_partition(rules.begin(), rules.end(),
                        [](const zqRect& rule) { return rule.Height() > rule.Width(); });
  const auto isBlank = [&](const zqRect& part) { return m_page.TextsIn(part, 50).empty(); };
  for (const zqRect& rule : rules) {
    const bool level = rule.Width() > rule.Height();
    const int32_t line = segm::Middle(ExtentAcross(rule, level));
    const auto runsThrough = [&](const zqRect& rect, int32_t margin) {
      const zqRect core = Inflated(rect, -margin);
      return ExtentAcross(core, level).IsValInside(line) &&
             segm::Covers(ExtentAlong(rule, level), ExtentAlong(core, level));
    };
    if (std::ranges::any_of(texts, [&](const zqRect& text) { return runsThrough(text, m_near / 4); }))
      continue;
    for (size_t n = cells.size(); n-- > 0;) {
      if (!runsThrough(cells[n], m_near)) continue;
      const zqSegm along = ExtentAlong(cells[n], level), across = ExtentAcross(cells[n], level);
      const zqRect before = RectOfLine(along, {across.start, line}, level);
      const zqRect behind = RectOfLine(along, {line, across.end}, level);
      if (level && (isBlank(before) || isBlank(behind))) continue;
      cells[n] = before;
      cells.push_back(behind);
    }
  }
  std::erase_if(cells, [&](const zqRect& cell) { return m_page.TextsIn(cell, 90).empty(); });
  return cells;
}

/// The line of texts above all boxes and hours: each is the head of a column.
bool DayPlan::FindHeads() {
  constexpr size_t kFewestBoxes = 4, kFewestHeads = 2;
  if (m_boxes.size() < kFewestBoxes) return false;
  const int32_t top = std::min(std::ranges::min(m_boxes, {}, &zqRect::top).top, m_hours.front().bottom);
  std::vector<zqRect> above = m_page.Texts();
  std::erase_if(
      above, [&](const zqRect& text) { return segm::Middle(text.YProj()) >= top || text.left <= m_right; });
  if (above.empty()) return false;
  const zqSegm line = std::ranges::max(above, {}, &zqRect::bottom).YProj();
  std::erase_if(above, [&](const zqRect& text) { return !segm::Overlap(text.YProj(), line); });
  std::ranges::sort(above, {}, &zqRect::left);
  for (const zqRect& text : above)
    if (!m_heads.empty() && text.left - m_heads.back().right < m_near)
      m_heads.back().Enclose(text);  // goes on
    else
      m_heads.push_back(text);
  m_top = std::ranges::min(m_heads, {}, &zqRect::top).top;
  return m_heads.size() >= kFewestHeads;
}

/// Between two heads lies the side of a box that fewest boxes cross; where there is none, the middle. Texts
/// that most boxes reach over, as a running head does over an agenda, head no columns.
bool DayPlan::RuleColumns() {
  const auto middle = [](const zqRect& head) { return segm::Middle(head.XProj()); };
  m_columns.push_back(std::min(std::ranges::min(m_boxes, {}, &zqRect::left).left, m_heads.front().left));
  for (size_t n = 1; n < m_heads.size(); ++n) {
    const zqSegm between(middle(m_heads[n - 1]), middle(m_heads[n]));
    const auto cost = [&](int32_t line) {
      const auto crossed =
          std::ranges::count_if(m_boxes, [&](const zqRect& box) { return Crosses(box.XProj(), line); });
      return std::pair(crossed, std::abs(line - segm::Middle(between)));
    };
    int32_t best = segm::Middle(between);
    for (const zqRect& box : m_boxes)
      for (const int32_t side : {box.left, box.right})
        if (between.IsValInside(side) && cost(side) < cost(best)) best = side;
    if (2 * cost(best).first > std::ssize(m_boxes)) return false;
    m_columns.push_back(best);
  }
  m_columns.push_back(std::max(std::ranges::max(m_boxes, {}, &zqRect::right).right, m_heads.back().right));
  return std::ranges::is_sorted(m_columns, std::less_equal());
}

/// An hour may stand on the line at which it begins, right below it, or in the middle of its row: the boxes
/// tell. A row is parted where a box begins within it. The heads stand close to the first.
bool DayPlan::RuleRows() {
  const size_t count = m_hours.size();
  const auto middle = [&](size_t n) { return segm::Middle(m_hours[n].YProj()); };
  ptrdiff_t most = -1;
  const auto tryRows = [&](const std::vector<int32_t>& rows) {
    const auto fits = [&](const zqRect& box) {
      return std::ranges::any_of(rows, [&](int32_t row) { return std::abs(row - box.top) <= m_near; });
    };
    if (const auto fitting = std::ranges::count_if(m_boxes, fits); fitting > most)
      most = fitting, m_hourStarts = rows;
  };
  std::vector<int32_t> rows;
  for (size_t n = 0; n < count; ++n)
    rows.push_back(n == 0 ? middle(0) - (middle(1) - middle(0)) / 2 : (middle(n - 1) + middle(n)) / 2);
  tryRows(rows);
  for (const zqRect& box : m_boxes) {
    const auto hour = std::ranges::find_if(m_hours, [&](const zqRect& h) { return h.bottom > box.top; });
    if (hour == m_hours.end() || hour->top - box.top > 4 * m_near) continue;
    const int32_t before = hour->top - box.top;
    std::ranges::transform(m_hours, rows.begin(), [&](const zqRect& h) { return h.top - before; });
    tryRows(rows);
  }
  m_rows = m_hourStarts;
  m_rows.push_back(
      std::max(std::ranges::max(m_boxes, {}, &zqRect::bottom).bottom, m_hours.back().bottom + m_near));
  for (const zqRect& box : m_boxes) {
    const auto isNear = [&](int32_t row) { return std::abs(row - box.top) <= m_near; };
    if (std::ranges::none_of(m_rows, isNear)) m_rows.push_back(box.top);
  }
  std::ranges::sort(m_rows);
  const int32_t gap = m_rows.front() - m_heads.front().bottom;
  return m_rows.front() == m_hourStarts.front() && gap >= -m_near &&
         gap <= std::max(m_hourStarts[1] - m_hourStarts[0], 4 * m_near);
}

/// Whether a box is longer than an hour, or an hour has a box in some columns only. A table whose rows are
/// tinted cell by cell has neither.
bool DayPlan::IsScattered() const {
  const auto isLong = [&](const zqRect& box) {
    return std::ranges::any_of(m_hourStarts, [&](int32_t row) { return Crosses(box.YProj(), row); });
  };
  if (std::ranges::any_of(m_boxes, isLong)) return true;
  return std::ranges::any_of(m_hours, [&](const zqRect& hour) {
    OneDSet open({m_columns.front(), m_columns.back()});
    for (const zqRect& fill : m_fills)
      if (fill.YProj().IsValInside(segm::Middle(hour.YProj()))) open -= Inflated(fill, m_near, 0).XProj();
    return open.Count() > 0 && segm::Length(open.GetFirstSegm()) < m_columns.back() - m_columns.front();
  });
}

/// What stands beside the boxes has its place in the grid, and there is not much of it. A second line of
/// heads belongs to the first.
bool DayPlan::FitsTexts() {
  // Before the hours stand at most the numbers of lessons.
  m_left = std::ranges::min(m_hours, {}, &zqRect::left).left;
  const int32_t width = std::ranges::max(m_hours, {}, &zqRect::right).right - m_left;
  for (const zqRect& text : m_page.TextsIn({m_rows.front(), m_rows.back(), m_left - 2 * width, m_left}, 50)) {
    if (LongerSide(text) > width) return false;
    m_left = std::min(m_left, text.left);
  }
  size_t onBoxes = 0, beside = 0;
  for (const zqRect& text : m_page.TextsIn(Area(), 50)) {
    const bool onBox =
        std::ranges::any_of(m_boxes, [&](const zqRect& box) { return box.Contains(text, 50); });
    ++(onBox ? onBoxes : beside);
    if (!onBox && CrossesColumns(text)) return false;
  }
  const auto crosses = [&](const zqRect& text) { return CrossesColumns(text); };
  for (int32_t top = m_top - 1; top < m_top;) {
    m_top = top;
    const std::vector<zqRect> above =
        m_page.TextsIn({m_top - 4 * m_near, m_top, m_columns.front(), m_columns.back()}, 50);
    if (2 * above.size() > m_heads.size() && std::ranges::none_of(above, crosses))
      top = std::ranges::min(above, {}, &zqRect::top).top;
  }
  return beside < onBoxes && std::ranges::none_of(m_heads, crosses);
}

/// Whether drawn lines part the columns over most of their height, and the hours, and none runs on below a
/// box.
bool DayPlan::IsDrawnAsWell() const {
  const zqRect area = Inflated(Area(), m_near);
  const std::vector<zqRect> rules = m_page.Rules(area);
  const auto runsBelowBox = [&](const zqRect& rule) {
    return std::ranges::any_of(m_boxes,
                               [&](const zqRect& box) { return RectsOverlap(Inflated(box, -m_near), rule); });
  };
  const auto isColumnDrawn = [&](int32_t line) {
    OneDSet open(area.YProj());
    for (const zqRect& rule : rules)
      if (rule.Height() > rule.Width() && Inflated(rule, 2 * m_near).XProj().IsValInside(line))
        open -= rule.YProj();
    int64_t gaps = 0;
    for (const zqSegm& gap : open) gaps += segm::Length(gap);
    return 4 * gaps < area.Height();
  };
  const auto isRowDrawn = [&](int32_t line) {
    return std::ranges::any_of(rules, [&](const zqRect& rule) {
      return rule.Height() < rule.Width() && Inflated(rule, 2 * m_near).YProj().IsValInside(line);
    });
  };
  return std::ranges::none_of(rules, runsBelowBox) && std::ranges::all_of(m_columns, isColumnDrawn) &&
         std::ranges::all_of(m_hourStarts, isRowDrawn);
}

std::unique_ptr<zqTblPrototype> DayPlan::Grid() const {
  const zqRect area = Area();
  const zqRect whole(m_top - m_near, area.bottom, m_left - m_near, area.right);
  auto grid = std::make_unique<zqTblPrototype>(m_page.Turned(whole));
  const auto rule = [&](const zqRect& rect) { grid->AddBeam(m_page.Turned(rect), 100, zqBeamVirtual); };
  const auto ruleDown = [&](int32_t x, int32_t from, int32_t to) { rule({from, to, x, x + 1}); };
  const auto ruleAcross = [&](int32_t y, int32_t from, int32_t to) { rule({y, y + 1, from, to}); };
  ruleAcross(whole.top, whole.left, whole.right);
  ruleAcross(whole.bottom - 1, whole.left, whole.right);
  ruleDown(whole.left, whole.top, whole.bottom);
  ruleDown(whole.right - 1, whole.top, whole.bottom);

  // No line runs through a box.
  const auto isFree = [&](const zqRect& line) {
    return std::ranges::none_of(
        m_boxes, [&](const zqRect& box) { return RectsOverlap(Inflated(box, -m_near), line); });
  };
  for (size_t column = 0; column + 1 < m_columns.size(); ++column) {
    const int32_t x = m_columns[column];
    ruleDown(x, whole.top, RuleOf(m_rows.front()));
    for (size_t row = 0; row + 1 < m_rows.size(); ++row) {
      const int32_t y = m_rows[row];
      if (isFree({y, m_rows[row + 1], x, x + 1})) ruleDown(x, RuleOf(y), RuleOf(m_rows[row + 1]));
      if (isFree({y, y + 1, x, m_columns[column + 1]})) ruleAcross(RuleOf(y), x, m_columns[column + 1]);
    }
  }
  for (const int32_t row : m_hourStarts) ruleAcross(RuleOf(row), whole.left, m_columns.front());
  const zqRect turned = m_page.Turned(whole);
  return grid->RecalculateTable(&turned) == zqStatusOK ? std::move(grid) : nullptr;
}

/// The hours of each plan in a column: the next begins where the first comes again, or an earlier one follows
/// and it is not noon. The hours at which something begins and ends may stand below each other; they are one.
std::vector<std::vector<zqRect>> HoursOfPlans(const std::vector<Hour>& column) {
  constexpr int32_t kNoon = 11 * 60, kAfterNoon = 4 * 60;
  int32_t widest = 0;
  for (size_t n = 1; n < column.size(); ++n)
    widest = std::max(widest, column[n].rect.top - column[n - 1].rect.bottom);
  std::vector<std::vector<zqRect>> plans;
  const Hour *first = nullptr, *last = nullptr;
  for (const Hour& hour : column) {
    const int32_t gap = last ? hour.rect.top - last->rect.bottom : 0;
    if (!last || hour.minute == first->minute ||
        (hour.minute < last->minute && !(last->minute >= kNoon && hour.minute < kAfterNoon)))
      plans.push_back({hour.rect}), first = &hour;
    else if (gap < ShorterSide(hour.rect) && 2 * gap < widest)
      plans.back().back().Enclose(hour.rect);
    else
      plans.back().push_back(hour.rect);
    last = &hour;
  }
  std::erase_if(plans, [](const std::vector<zqRect>& hours) { return hours.size() < kFewestHours; });
  return plans;
}

}  // namespace

bool IsHour(zqCSO* text) { return MinuteOf(text).has_value(); }

std::vector<std::unique_ptr<zqTblPrototype>> FindDayPlans(zqCSO& page, const zqList* beams) {
  std::vector<std::unique_ptr<zqTblPrototype>> grids;
  ForgetDeletedOwners(page, beams);
  for (const bool across : {false, true}) {
    const HoursPage turned(page, beams, across);
    for (std::vector<zqRect>& hours : HoursOfPlans(turned.Hours())) {
      const DayPlan plan(turned, std::move(hours));
      if (!plan.IsFound() || plan.IsDrawnAsWell()) continue;
      if (auto grid = plan.Grid()) grids.push_back(std::move(grid));
    }
    if (!grids.empty()) break;
  }
  return grids;
}
