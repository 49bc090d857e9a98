#include "ks/tables/ruled/steps.h"

#include <algorithm>
#include <functional>

#include "ks/cleanup/ruling_lines/area_text.h"
#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/object_cache.h"
#include "ks/common/texts.h"
#include "ks/tables/grid/prototype.h"
#include "ks/tables/table_content.h"
#include "model/graphic.h"

namespace {

/// A fill or frame with text, or a drawn line.
struct Drawn {
  zqRect rect;
  const zqCSO* drawing;
};

bool IsLevelLine(const zqRect& rule) { return rule.Width() > rule.Height(); }

/// A page as one sees it along the hours: they run down. Where they stand side by side, it lies on its side.
class HoursPage {
 public:
  HoursPage(zqCSO& page, const zqList* beams, bool across)
      : m_page(page), m_beams(beams), m_across(across), m_texts(LooseTexts(&page)) {}

  /// The same both ways.
  zqRect Turned(const zqRect& rect) const {
    return m_across ? zqRect(rect.left, rect.right, rect.top, rect.bottom) : rect;
  }
  std::vector<zqRect> TextsIn(const zqRect& area) const {
    std::vector<zqRect> texts;
    for (zqCSO* text : m_texts.In(Turned(area), 50)) texts.push_back(Turned(VisibleRectOf(*text)));
    return texts;
  }
  /// The first column of hours, from the top down. Those at which something begins and ends may stand close
  /// below each other; they are one.
  std::vector<zqRect> Hours() const {
    constexpr std::ptrdiff_t kFewest = 3;
    std::vector<zqRect> all, hours;
    for (zqCSO* text : m_texts.Objects())
      if (IsHour(text)) all.push_back(Turned(VisibleRectOf(*text)));
    std::ranges::stable_sort(all, {}, &zqRect::top);
    OneDSet columns;
    for (const zqRect& hour : all) columns += hour.XProj();
    const auto isIn = [](const zqSegm& column) {
      return [column](const zqRect& hour) { return segm::Overlap(hour.XProj(), column); };
    };
    const auto column = std::ranges::find_if(
        columns, [&](const zqSegm& c) { return std::ranges::count_if(all, isIn(c)) >= kFewest; });
    if (column == columns.end()) return {};
    std::erase_if(all, std::not_fn(isIn(*column)));
    int32_t widest = 0;
    for (size_t n = 1; n < all.size(); ++n) widest = std::max(widest, all[n].top - all[n - 1].bottom);
    for (const zqRect& hour : all) {
      const int32_t gap = hours.empty() ? widest : hour.top - hours.back().bottom;
      if (gap < ShorterSide(hour) && 2 * gap < widest)
        hours.back().Enclose(hour);
      else
        hours.push_back(hour);
    }
    return std::ssize(hours) < kFewest ? std::vector<zqRect>() : hours;
  }
  /// What holds others is a border, a shadow or the ground of the plan.
  std::vector<Drawn> Boxes() const {
    constexpr size_t kMost = 1000;  // more are a drawing
    constexpr int32_t kInside = 90;
    std::vector<Drawn> all, boxes;
    for (zqCSO* drawing : ObjectsUnder(m_page, zqTypeRect | zqTypeGraphic)) {
      const zqRect& rect = VisibleRectOf(*drawing);
      const bool isPaper = static_cast<zqGraphic*>(drawing)->m_filled && drawing->IsWhite(250, true);
      if (drawing->IsVisible() && rect.IsValid() && !isPaper && !m_texts.In(rect, kInside).empty())
        all.push_back({Turned(rect), drawing});
    }
    if (all.size() > kMost) return {};
    std::ranges::stable_sort(all, {}, [](const Drawn& box) { return box.rect.Area(); });
    for (const Drawn& box : all)
      if (std::ranges::none_of(boxes, [&](const Drawn& b) { return box.rect.Contains(b.rect, kInside); }))
        boxes.push_back(box);
    return boxes;
  }
  std::vector<Drawn> Rules() const {
    std::vector<Drawn> rules;
    for (const zqBeam& beam : BeamsOf(m_beams))
      if (beam.IsUsable() && beam.type != zqBeamBlockSide) rules.push_back({Turned(beam.rect), beam.owner});
    return rules;
  }

 private:
  zqCSO& m_page;
  const zqList* m_beams;
  const bool m_across;
  const zqObjectCache m_texts;
};

class DayPlan {
 public:
  explicit DayPlan(const HoursPage& page) : m_page(page), m_rules(page.Rules()), m_hours(page.Hours()) {
    if (m_hours.empty()) return;
    m_near = ShorterSide(m_hours.front()) / 2;
    m_found = FindBoxes() && FindHeads() && RuleColumns() && RuleRows() && FitsTexts() && !IsDrawnAsWell();
  }

  bool IsFound() const { return m_found; }
  std::unique_ptr<zqTblPrototype> Grid() const {
    const zqRect whole(m_top - m_near, m_rows.back(), m_left - m_near, m_columns.back());
    auto grid = std::make_unique<zqTblPrototype>(m_page.Turned(whole));
    const auto rule = [&](const zqRect& rect) { grid->AddBeam(m_page.Turned(rect), 100, zqBeamVirtual); };
    const auto ruleDown = [&](int32_t x, int32_t from, int32_t to) { rule({from, to, x, x + 1}); };
    const auto ruleAcross = [&](int32_t y, int32_t from, int32_t to) { rule({y, y + 1, from, to}); };
    for (const int32_t y : {whole.top, whole.bottom - 1}) ruleAcross(y, whole.left, whole.right);
    for (const int32_t x : {whole.left, whole.right - 1}) ruleDown(x, whole.top, whole.bottom);

    // No line runs through a box. An hour that stands on the line at which it begins is below the rule.
    const auto isFree = [&](const zqRect& line) {
      return std::ranges::none_of(
          m_boxes, [&](const Drawn& box) { return RectsOverlap(Inflated(box.rect, -m_near), line); });
    };
    const auto ruleOf = [&](int32_t row) {
      const auto hour = std::ranges::find(m_hourStarts, row);
      return hour == m_hourStarts.end() ? row : std::min(row, m_hours[hour - m_hourStarts.begin()].top - 1);
    };
    for (size_t column = 0; column + 1 < m_columns.size(); ++column) {
      const int32_t x = m_columns[column];
      ruleDown(x, whole.top, ruleOf(m_rows.front()));
      for (size_t row = 0; row + 1 < m_rows.size(); ++row) {
        const int32_t y = m_rows[row];
        if (isFree({y, m_rows[row + 1], x, x + 1})) ruleDown(x, ruleOf(y), ruleOf(m_rows[row + 1]));
        if (isFree({y, y + 1, x, m_columns[column + 1]})) ruleAcross(ruleOf(y), x, m_columns[column + 1]);
      }
    }
    for (const int32_t row : m_hourStarts) ruleAcross(ruleOf(row), whole.left, m_columns.front());
    const zqRect turned = m_page.Turned(whole);
    return grid->RecalculateTable(&turned) == zqStatusOK ? std::move(grid) : nullptr;
  }

 private:
  /// Those beside the hours, before the next ones.
  bool FindBoxes() {
    constexpr size_t kFewest = 4;
    const int32_t right = std::ranges::max(m_hours, {}, &zqRect::right).right;
    const int32_t end = 2 * m_hours.back().top - m_hours[m_hours.size() - 2].top;
    m_boxes = m_page.Boxes();
    std::erase_if(m_boxes, [&](const Drawn& box) {
      return box.rect.left + m_near < right || box.rect.bottom <= m_hours.front().bottom ||
             box.rect.top + m_near >= end;
    });
    return m_boxes.size() >= kFewest;
  }
  /// The line of texts above all boxes and hours: each is the head of a column. A second one above belongs to
  /// it.
  bool FindHeads() {
    zqRect boxes;
    for (const Drawn& box : m_boxes) boxes.Enclose(box.rect);
    const int32_t top = std::min(boxes.top, m_hours.front().top) + m_near;
    const auto textsAbove = [&](int32_t y, int32_t room) {
      return m_page.TextsIn({y - room, y, boxes.left, boxes.right});
    };
    std::vector<zqRect> above = textsAbove(top, 2 * (m_hours[1].top - m_hours[0].top));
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
    const std::vector<zqRect> second = textsAbove(m_top, 4 * m_near);
    if (second.size() == m_heads.size()) m_top = std::ranges::min(second, {}, &zqRect::top).top;
    return m_heads.size() > 1;
  }
  /// Between two heads lies the side of a box that fewest boxes cross; where there is none, the middle. Texts
  /// that most boxes reach over, as a running head does over an agenda, head no columns.
  bool RuleColumns() {
    const auto middle = [](const zqRect& head) { return segm::Middle(head.XProj()); };
    zqRect all = m_heads.front();
    for (const Drawn& box : m_boxes) all.Enclose(box.rect);
    m_columns.push_back(all.left);
    for (size_t n = 1; n < m_heads.size(); ++n) {
      const zqSegm between(middle(m_heads[n - 1]), middle(m_heads[n]));
      const auto cost = [&](int32_t line) {
        const auto crossed =
            std::ranges::count_if(m_boxes, [&](const Drawn& box) { return Crosses(box.rect.XProj(), line); });
        return std::pair(crossed, std::abs(line - segm::Middle(between)));
      };
      int32_t best = segm::Middle(between);
      for (const Drawn& box : m_boxes)
        for (const int32_t side : {box.rect.left, box.rect.right})
          if (between.IsValInside(side) && cost(side) < cost(best)) best = side;
      if (2 * cost(best).first > std::ssize(m_boxes)) return false;
      m_columns.push_back(best);
    }
    m_columns.push_back(std::max(all.right, m_heads.back().right));
    return std::ranges::is_sorted(m_columns, std::less_equal());
  }
  /// An hour may stand on the line at which it begins, below it, or in the middle of its row: the boxes and
  /// the drawn lines tell. A row is parted where a box begins within it.
  bool RuleRows() {
    std::vector<int32_t> edges;
    for (const Drawn& box : m_boxes) edges.push_back(box.rect.top);
    for (const Drawn& rule : m_rules)
      if (IsLevelLine(rule.rect)) edges.push_back(segm::Middle(rule.rect.YProj()));
    const int32_t first = m_hours[0].top, step = m_hours[1].top - first;
    std::ptrdiff_t most = 0;
    for (const int32_t edge : edges) {
      if (2 * std::abs(first - edge) > step) continue;
      const auto begins = [&](const zqRect& hour) {
        return std::ranges::any_of(
            edges, [&](int32_t e) { return std::abs(hour.top - first + edge - e) <= m_near / 2; });
      };
      const auto fitting = std::ranges::count_if(m_hours, begins);
      if (fitting <= most) continue;
      most = fitting;
      m_hourStarts.clear();
      for (const zqRect& hour : m_hours) m_hourStarts.push_back(hour.top - first + edge);
    }
    if (2 * most <= std::ssize(m_hours)) return false;
    m_rows = m_hourStarts;
    int32_t end = m_hours.back().bottom + m_near;
    for (const Drawn& box : m_boxes) end = std::max(end, box.rect.bottom);
    m_rows.push_back(end);
    for (const Drawn& box : m_boxes) {
      const auto isNear = [&](int32_t row) { return std::abs(row - box.rect.top) <= m_near; };
      if (std::ranges::none_of(m_rows, isNear)) m_rows.push_back(box.rect.top);
    }
    std::ranges::sort(m_rows);
    return m_rows.front() == m_hourStarts.front();
  }
  /// Whether what stands beside the boxes has its place in the grid, and there is not much of it. Before the
  /// hours stand at most the numbers of lessons.
  bool FitsTexts() {
    m_left = std::ranges::min(m_hours, {}, &zqRect::left).left;
    const int32_t width = m_columns.front() - m_left;
    for (const zqRect& text : m_page.TextsIn({m_rows.front(), m_rows.back(), m_left - width, m_left})) {
      if (text.Width() > width) return false;
      m_left = std::min(m_left, text.left);
    }
    const auto isOnBox = [&](const zqRect& text) {
      return std::ranges::any_of(m_boxes, [&](const Drawn& box) { return box.rect.Contains(text, 50); });
    };
    std::vector<zqRect> texts =
        m_page.TextsIn({m_rows.front(), m_rows.back(), m_columns.front(), m_columns.back()});
    const auto all = std::ssize(texts);
    std::erase_if(texts, isOnBox);
    texts.insert(texts.end(), m_heads.begin(), m_heads.end());
    return 2 * (std::ssize(texts) - std::ssize(m_heads)) < all &&
           std::ranges::none_of(texts, [&](const zqRect& text) { return CrossesColumns(text); });
  }
  /// Whether drawn lines part the columns and the hours, and no box was drawn over one.
  bool IsDrawnAsWell() const {
    const auto isHidden = [&](const Drawn& rule) {
      return std::ranges::any_of(m_boxes, [&](const Drawn& box) {
        return RectsOverlap(Inflated(box.rect, -m_near), rule.rect) && rule.drawing &&
               rule.drawing->SerialNumberCompare(*box.drawing) < 0;
      });
    };
    const auto isDrawn = [&](bool level) {
      return [this, level](int32_t line) {
        return std::ranges::any_of(m_rules, [&](const Drawn& rule) {
          return IsLevelLine(rule.rect) == level &&
                 ExtentAcross(Inflated(rule.rect, 2 * m_near), level).IsValInside(line);
        });
      };
    };
    return std::ranges::none_of(m_rules, isHidden) && std::ranges::all_of(m_columns, isDrawn(false)) &&
           std::ranges::all_of(m_hourStarts, isDrawn(true));
  }

  /// Whether something lies on both sides of a line. A box may end a little beyond the line that it keeps to.
  bool Crosses(const zqSegm& extent, int32_t line) const {
    return extent.start + m_near < line && line + m_near < extent.end;
  }
  bool CrossesColumns(const zqRect& text) const {
    return std::ranges::any_of(m_columns, [&](int32_t line) { return Crosses(text.XProj(), line); });
  }

  const HoursPage& m_page;
  const std::vector<Drawn> m_rules;
  int32_t m_near = 0;           ///< half a line of text
  std::vector<zqRect> m_hours;  ///< from the top down
  std::vector<Drawn> m_boxes;
  std::vector<zqRect> m_heads;        ///< from the left
  int32_t m_top = 0;                  ///< of the heads
  int32_t m_left = 0;                 ///< of the hours, with the numbers before them
  std::vector<int32_t> m_columns;     ///< the lines around them; the hours stand before the first
  std::vector<int32_t> m_rows;        ///< the same; the heads stand above the first
  std::vector<int32_t> m_hourStarts;  ///< those of m_rows at which the hours begin
  bool m_found = false;
};

}  // namespace

bool IsHour(zqCSO* text) {
  const zqTmpStr<wchar_t> words = Trimmed(WideTextOf(*text));
  const std::wstring_view hour = View(words);
  const auto digit = [&](size_t at) { return at < hour.size() && IsPlainDigit(hour[at]); };
  if (hour.ends_with(L"Uhr")) return digit(0);
  if (HasLongWord(hour)) return false;
  for (size_t n = 1; n < hour.size(); ++n) {
    if (!digit(n - 1) || !IsOneOf(hour[n], L":.hH")) continue;
    const bool minutes = digit(n + 1) && digit(n + 2);
    const bool date = digit(n + 3) || (n + 3 < hour.size() && hour[n + 3] == L'.');
    if (minutes ? !date : IsOneOf(hour[n], L"hH") && !digit(n + 1)) return true;
  }
  return false;
}

std::unique_ptr<zqTblPrototype> FindDayPlan(zqCSO& page, const zqList* beams) {
  ForgetDeletedOwners(page, beams);
  for (const bool across : {false, true}) {
    const HoursPage turned(page, beams, across);
    if (const DayPlan plan(turned); plan.IsFound()) return plan.Grid();
  }
  return nullptr;
}
