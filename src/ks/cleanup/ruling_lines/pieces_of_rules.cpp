#include "ks/cleanup/ruling_lines/pieces_of_rules.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <utility>
#include <vector>

#include "foundation/onedset.h"
#include "ks/cleanup/ruling_lines/ruling_page.h"
#include "ks/cleanup/ruling_lines/stripes.h"
#include "ks/common/geometry.h"
#include "ks/common/rules_in_text.h"
#include "ks/tables/white_space/tables_below.h"
#include "model/cso.h"
#include "model/text_line.h"

namespace {

/// Pieces that follow each other without a gap.
struct RuleOfPieces {
  zqRect rect;
  std::vector<int32_t> ends;  ///< of all pieces, and where the first begins
};

/// Pieces may lie on each other by their thickness.
bool AreClose(int32_t a, int32_t b) { return std::abs(int64_t{a} - b) <= 2 * kTouchTolerance; }

bool HaveSameEnds(const zqRect& a, const zqRect& b) {
  return AreClose(a.left, b.left) && AreClose(a.right, b.right);
}

bool IsAmong(const std::vector<int32_t>& ends, int32_t x) {
  return std::ranges::any_of(ends, [x](int32_t end) { return AreClose(end, x); });
}

void AddEnds(std::vector<int32_t>& ends, const std::vector<int32_t>& others) {
  for (const int32_t x : others)
    if (!IsAmong(ends, x)) ends.push_back(x);
  std::ranges::sort(ends);
}

/// From the top down.
std::vector<RuleOfPieces> FindRulesOfPieces(const zqRulingPage& page) {
  constexpr int32_t kFarOut = 1 << 28;  // units; no sheet reaches there
  const zqRect sheet(-kFarOut, kFarOut, -kFarOut, kFarOut);
  std::vector<const zqRawLine*> pieces;
  for (const zqRawLine& line : page.lines)
    if (!line.frameSide && IsRectALine(line.rect, kLineRatio) == zqShapeHorizontal &&
        line.rect.Width() > page.avgTextHeight && sheet.Contains(line.rect, 100))
      pieces.push_back(&line);
  std::ranges::stable_sort(pieces, {}, [](const zqRawLine* piece) { return piece->rect.left; });
  std::multimap<int32_t, RuleOfPieces> byEnd;
  for (const zqRawLine* piece : pieces) {
    const zqRect& own = piece->rect;
    const auto last = byEnd.upper_bound(own.left + 2 * kTouchTolerance);
    const auto rule =
        std::find_if(byEnd.lower_bound(own.left - 2 * kTouchTolerance), last, [&](const auto& r) {
          return AreClose(r.second.rect.top, own.top) && AreClose(r.second.rect.bottom, own.bottom);
        });
    if (rule == last) {
      byEnd.emplace(own.right, RuleOfPieces{own, {own.left, own.right}});
      continue;
    }
    auto longer = byEnd.extract(rule);
    longer.key() = own.right;
    longer.mapped().rect.Enclose(own);
    longer.mapped().ends.push_back(own.right);
    byEnd.insert(std::move(longer));
  }
  std::vector<RuleOfPieces> found, rules;
  for (auto& [end, rule] : byEnd)
    if (rule.ends.size() > 2) found.push_back(std::move(rule));
  std::ranges::stable_sort(found, {}, [](const RuleOfPieces& rule) { return rule.rect.top; });
  // The cells above a rule and those below it may draw it each for themselves.
  for (RuleOfPieces& rule : found) {
    const auto same = std::ranges::find_if(rules, [&](const RuleOfPieces& other) {
      return AreClose(other.rect.top, rule.rect.top) && HaveSameEnds(other.rect, rule.rect);
    });
    if (same == rules.end())
      rules.push_back(std::move(rule));
    else
      AddEnds(same->ends, rule.ends);
  }
  return rules;
}

bool CrossesText(const zqRulingPage& page, const zqRect& edge) {
  return std::ranges::any_of(page.textElems.Near(edge), [&](zqCSO* text) { return RunsOver(*text, edge); });
}

/// Two rules below each other that are parted alike, and the row between them.
struct RuledRow {
  zqRect rect;
  std::vector<int32_t> ends;             ///< of its cells
  int32_t roomAbove = 0, roomBelow = 0;  ///< between the rules and the text
  bool IsValid() const { return ends.size() > 2; }
};

/// Whether lines are drawn between the columns, here or in the rows next to this one.
bool HasColumnRules(const zqRulingPage& page, const zqRect& row) {
  const zqRect inner = Inflated(row, -2 * kTouchTolerance, kTouchTolerance);
  return std::ranges::any_of(page.lines, [&](const zqRawLine& line) {
    return line.type == zqBeamRuling && RectsOverlap(inner, line.rect) &&
           IsRectALine(line.rect, kLineRatio) == zqShapeVertical;
  });
}

/// The bars with one text on them, the title of what is below; on the head of a table there are several.
std::vector<zqRect> FindTitleBars(zqRulingPage& page) {
  std::vector<zqRect> bars = TintsAcross(page);
  std::erase_if(bars, [&](const zqRect& bar) { return page.textElems.In(bar, 50).size() != 1; });
  return bars;
}

/// Whether a bar with a title stands between two rules, apart from the upper one: there another table begins.
/// The title of a group within a table fills its row.
bool IsPartedByTitle(const std::vector<zqRect>& bars, const zqRect& above, const zqRect& below) {
  return std::ranges::any_of(bars, [&](const zqRect& bar) {
    return bar.top > above.bottom + 2 * kTouchTolerance && bar.bottom < below.top && HaveSameEnds(bar, above);
  });
}

/// A row fills the room between its rules. Where one table ends and the next begins there is more above.
RuledRow RowBetween(const zqRulingPage& page, const RuleOfPieces& above, const RuleOfPieces& below) {
  RuledRow row{{above.rect.top, below.rect.bottom, above.rect.left, above.rect.right}, {}};
  OneDSet lines;
  for (const zqCSO* text : page.textElems.Near(row.rect))
    if (row.rect.Contains(text->m_visRect, 50)) lines += text->m_visRect.YProj();
  if (lines.Count() == 0) return row;
  row.roomAbove = lines.Start() - above.rect.bottom;
  row.roomBelow = below.rect.top - lines.End();
  if (std::abs(row.roomAbove - row.roomBelow) >= page.avgTextHeight ||
      lines.MaxGapSize() > std::max(row.roomAbove + row.roomBelow, page.avgTextHeight) ||
      HasColumnRules(page, row.rect))
    return row;
  if (std::ranges::count_if(above.ends, [&](int32_t x) { return IsAmong(below.ends, x); }) < 3) return row;
  // Beside cells that belong to several columns a rule has fewer pieces.
  row.ends = above.ends;
  AddEnds(row.ends, below.ends);
  return row;
}

/// Where the row above the first rule of a table begins: below its title, if that stands so close.
int64_t TopOfHeads(const zqRulingPage& page, const zqRect& area) {
  std::vector<zqTextLine*> lines;
  for (zqCSO* text : page.textElems.In(area, 50))
    if (text->IsOfType(zqTypeTextLine)) lines.push_back(static_cast<zqTextLine*>(text));
  const wst::zqLineMatrix rows = wst::CollectTextLines(lines);
  return wst::BeginWithTitleAndNames(rows) ? rows[1].bounds.top : area.top;
}

/// The first or last row of a table, beyond its last rule: texts as close to that as those of the other rows
/// are to theirs, in several of its columns. Not valid if there is none.
zqRect RowBeyond(const zqRulingPage& page, const std::vector<zqRect>& titleBars, const RuledRow& last,
                 bool above) {
  const zqSegm across = last.rect.XProj();
  const int32_t rule = above ? last.rect.top : last.rect.bottom, sign = above ? -1 : 1;
  const auto strip = [&](int64_t room) {
    return above ? zqRect(zqClampCoord(rule - room), rule, across.start, across.end)
                 : zqRect(rule, zqClampCoord(rule + room), across.start, across.end);
  };
  // How far the next line of a text may be, and the next rule or title.
  const int64_t near =
      std::min<int64_t>(page.avgTextHeight, 3 * (int64_t{last.roomAbove} + last.roomBelow) / 4);
  int64_t end = INT32_MAX;
  for (const zqRawLine& line : page.lines)
    if (segm::Overlap(line.rect.XProj(), across) && IsRectALine(line.rect, kLineRatio) == zqShapeHorizontal)
      if (const int64_t room = sign * (int64_t{segm::Middle(line.rect.YProj())} - rule);
          room > 2 * kTouchTolerance)
        end = std::min(end, room);
  for (const zqRect& bar : titleBars)
    if (HaveSameEnds(bar, last.rect))
      for (const int32_t edge : {bar.top, bar.bottom})
        if (const int64_t room = sign * (int64_t{edge} - rule); room > 2 * kTouchTolerance)
          end = std::min(end, room);

  int64_t reach = (above ? last.roomBelow : last.roomAbove) + page.avgTextHeight / 2, height = 0;
  for (bool grows = true; grows;) {
    grows = false;
    for (zqCSO* text : page.textElems.Near(strip(std::min(reach, end)))) {
      const zqRect& own = text->m_visRect;
      const int64_t far = above ? int64_t{rule} - own.top : int64_t{own.bottom} - rule;
      if (!RectsOverlap(own, strip(std::min(reach, end)))) continue;
      if (!segm::Covers(Inflated(last.rect, kTouchTolerance).XProj(), own.XProj())) return {};
      if (far <= height) continue;
      height = far;
      reach = far + near;
      grows = true;
    }
  }
  if (above) height = std::min(height, rule - TopOfHeads(page, strip(height)));
  const zqRect row = strip(std::min(height + (above ? last.roomAbove : last.roomBelow), end));
  // A sentence, or a title over one, leaves no edge free with text on both sides.
  const std::vector<zqCSO*> texts = page.textElems.In(row, 50);
  const auto partsTexts = [&](int32_t x) {
    const auto isBefore = [x](const zqCSO* text) { return text->m_visRect.right <= x + kTouchTolerance; };
    const auto isBehind = [x](const zqCSO* text) { return text->m_visRect.left >= x - kTouchTolerance; };
    return std::ranges::any_of(texts, isBefore) && std::ranges::any_of(texts, isBehind) &&
           std::ranges::all_of(texts, [&](const zqCSO* text) { return isBefore(text) || isBehind(text); });
  };
  return std::ranges::any_of(last.ends, partsTexts) ? row : zqRect();
}

/// Whether a band holds several rows that nothing parts: each of them has a name, and something beside it.
bool HoldsSeveralRows(const zqRulingPage& page, const RuledRow& row) {
  constexpr int32_t kFewest = 3;  // two lines may be one name that wraps
  OneDSet names, others;
  for (const zqCSO* text : page.textElems.In(row.rect, 50))
    (text->m_visRect.left < row.ends[1] ? names : others) += text->m_visRect.YProj();
  return std::ranges::count_if(names, [&](const zqSegm& name) { return others & name; }) >= kFewest;
}

void AddEdge(zqRulingPage& page, const zqRect& edge) {
  const bool upright = edge.Height() > edge.Width();
  const zqRect inner = upright ? Inflated(edge, kTouchTolerance, -edge.Height() / 4)
                               : Inflated(edge, -edge.Width() / 4, kTouchTolerance);
  const auto isDrawn = [&](const zqRawLine& line) {
    return RectsOverlap(inner, line.rect) &&
           IsRectALine(line.rect, kLineRatio) == (upright ? zqShapeVertical : zqShapeHorizontal);
  };
  if (std::ranges::any_of(page.lines, isDrawn)) return;
  zqRawLine& line = page.lines.emplace_back();
  line.rect = edge;
  line.fromObject = line.visible = line.frameSide = true;
  line.type = zqBeamBlockSide;
}

/// The rows of a table from the top down, and the number of its last rule.
struct RuledTable {
  std::vector<RuledRow> rows;
  size_t last;
  int32_t ruled = 0;  ///< so many rows have a rule on both sides
};

std::vector<RuledTable> FindTables(const zqRulingPage& page, const std::vector<RuleOfPieces>& rules,
                                   const std::vector<zqRect>& titleBars) {
  std::vector<RuledTable> tables;
  for (size_t i = 0; i < rules.size(); ++i) {
    const auto next =
        std::find_if(rules.begin() + static_cast<ptrdiff_t>(i) + 1, rules.end(),
                     [&](const RuleOfPieces& rule) { return HaveSameEnds(rule.rect, rules[i].rect); });
    if (next == rules.end() || IsPartedByTitle(titleBars, rules[i].rect, next->rect)) continue;
    RuledRow row = RowBetween(page, rules[i], *next);
    if (!row.IsValid()) continue;
    const auto above = std::ranges::find(tables, i, &RuledTable::last);
    RuledTable& table = above != tables.end() ? *above : tables.emplace_back(RuledTable{{}, i});
    table.rows.push_back(std::move(row));
    ++table.ruled;
    table.last = static_cast<size_t>(next - rules.begin());
  }
  return tables;
}

}  // namespace

void AddEdgesBetweenPieces(zqRulingPage& page) {
  const std::vector<RuleOfPieces> rules = FindRulesOfPieces(page);
  const std::vector<zqRect> titleBars = FindTitleBars(page);
  std::vector<RuledTable> tables = FindTables(page, rules, titleBars);
  // What stands between two tables is the head of the second rather than the last row of the first.
  std::vector<zqRect> beyond;
  for (const bool above : {true, false}) {
    for (RuledTable& table : tables) {
      const RuledRow last = above ? table.rows.front() : table.rows.back();
      const zqRect rect = RowBeyond(page, titleBars, last, above);
      // What stands as close below the last rule as a row, and is none, are rows of a table that goes on. But
      // a sentence runs on over the columns, unless it is a note below a table of which this is only a part.
      const int32_t room = last.roomAbove + page.avgTextHeight / 2;
      const zqRect near(last.rect.bottom, last.rect.bottom + room, last.rect.left, last.rect.right);
      const bool isPart = std::ranges::any_of(rules, [&](const RuleOfPieces& rule) {
        return AreClose(rule.rect.bottom, last.rect.bottom) &&
               !segm::Overlap(rule.rect.XProj(), last.rect.XProj()) &&
               RectsOverlap(Inflated(rule.rect, page.avgTextHeight, 0), last.rect);
      });
      const auto mayBeRow = [&](zqCSO* text) {
        const auto isRunOver = [&](int32_t x) { return RunsOver(*text, {near.top, near.bottom, x - 1, x}); };
        return RectsOverlap(text->m_visRect, near) && (isPart || std::ranges::none_of(last.ends, isRunOver));
      };
      if (!rect.IsValid()) {
        if (!above && std::ranges::any_of(page.textElems.Near(near), mayBeRow)) table.ruled = 0;
        continue;
      }
      // Two rules around the head alone do not say where the rows below it end.
      if (!above && table.ruled == 1) table.ruled = 0;
      const auto meets = [&](const zqRect& other) {
        return RectsOverlap(Inflated(rect, 0, -2 * kTouchTolerance), other);
      };
      // It would join its table to one right beside it that has other columns.
      const auto endsThere = [&, end = above ? rect.top : rect.bottom](const RuleOfPieces& rule) {
        return AreClose(segm::Middle(rule.rect.YProj()), end) &&
               RectsOverlap(Inflated(rect, kTouchTolerance), rule.rect);
      };
      if (std::ranges::any_of(beyond, meets) || std::ranges::any_of(rules, endsThere)) continue;
      beyond.push_back(rect);
      table.rows.insert(above ? table.rows.begin() : table.rows.end(),
                        {rect, last.ends, last.roomAbove, last.roomBelow});
    }
  }
  for (const RuledTable& table : tables) {
    // Rules that set off no more than the head and the end of a table tell nothing of its rows.
    const auto isUnruled = [&](const RuledRow& row) { return HoldsSeveralRows(page, row); };
    if (table.ruled == 0 || table.rows.size() < 2 || std::ranges::any_of(table.rows, isUnruled) ||
        (table.rows.back().rect.bottom > rules[table.last].rect.bottom + kTouchTolerance &&
         RowBeyond(page, titleBars, table.rows.back(), false).IsValid()))
      continue;
    for (const RuledRow& row : table.rows) {
      for (const int32_t x : row.ends)
        if (const zqRect edge(row.rect.top, row.rect.bottom, x - 1, x); !CrossesText(page, edge))
          AddEdge(page, edge);
      for (const int32_t y : {row.rect.top, row.rect.bottom})
        AddEdge(page, {y - 1, y, row.rect.left, row.rect.right});
    }
  }
}
