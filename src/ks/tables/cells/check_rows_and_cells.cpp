#include "ks/tables/cells/check_rows_and_cells.h"

#include <algorithm>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <utility>

#include "foundation/onedset.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/object_cache.h"
#include "ks/common/object_kinds.h"
#include "ks/common/sentences.h"
#include "ks/common/texts_beside.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/ruled/unruled.h"
#include "ks/tables/table_content.h"
#include "ks/text/lines/line_tools.h"
#include "model/annot.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/text_line.h"

namespace {

constexpr uint16_t kConfidence = 75;
constexpr int32_t kSameEnd = zqUnitsPerInch / 100;  // of rules or cells below each other

// All places here are those of the table's writing direction: top and bottom stand for before and after, left
// and right for start and end.

zqRect AsRead(const zqEdges& edges, const zqRect& rect) {
  return rect.IsValid() ? zqRect(edges.Before(rect), edges.After(rect), edges.Start(rect), edges.End(rect))
                        : rect;
}

void PlaceAsRead(zqCSO& container, const zqEdges& edges, const zqRect& place) {
  zqRect rect;
  edges.SetBefore(place.top, rect);
  edges.SetAfter(place.bottom, rect);
  edges.SetStart(place.left, rect);
  edges.SetEnd(place.right, rect);
  PlaceContainer(container, rect);
}

/// The table's own ruling lines and shading, which lie beside its rows, are no company.
bool IsAlone(const zqCSO& object) {
  constexpr uint32_t kCompany = zqAllTypes & ~zqAnyDrawing;
  return !object.PrevSiblingOfType(kCompany) && !object.NextSiblingOfType(kCompany);
}

/// The text lines and widgets of a table.
struct Content {
  Content(zqTable& table, const zqEdges& edges) {
    double area = 0, length = 0;
    for (zqCSO* object : ObjectsUnder(table, zqLinesAndAnnots)) {
      const zqRect place = AsRead(edges, VisibleRectOf(*object));
      if (!place.IsValid() || (object->IsOfType(zqTypeAnnot) && !static_cast<zqAnnot*>(object)->IsWidget()))
        continue;
      places.push_back(place);
      area += static_cast<double>(place.Area());
      length += place.Width();
    }
    if (length > 0) lineHeight = zqClampCoord(area / length);
  }

  std::vector<zqRect> places;
  int32_t lineHeight = 0;  ///< long lines count more
};

/// The middles of the white gaps right through the content that are a line and a half wide. Between columns,
/// narrower ones will do when there are no such.
std::set<int32_t> FindBreaksFromGroups(const Content& content, const zqRect& table, bool columns) {
  OneDSet covered, gaps;
  for (const zqRect& place : content.places) covered += ExtentAlong(place, columns);
  covered &= ExtentAlong(table, columns);
  covered.GetAllGaps(&gaps);
  std::set<int32_t> wide, all;
  for (const zqSegm& gap : gaps) {
    all.insert(segm::Middle(gap));
    if (2 * segm::WideLength(gap) >= 3 * int64_t{content.lineHeight}) wide.insert(segm::Middle(gap));
  }
  return columns && wide.empty() ? all : wide;
}

/// Between lines whose middles are more than half a line apart.
std::set<int32_t> FindBreaksFromCenters(const Content& content) {
  std::vector<int32_t> middles;
  for (const zqRect& place : content.places) middles.push_back(segm::LowMiddle(place.YProj()));
  std::ranges::sort(middles);
  std::set<int32_t> breaks;
  for (size_t i = 1; i < middles.size(); ++i) {
    const zqSegm step(middles[i - 1], middles[i]);
    if (segm::WideLength(step) > content.lineHeight / 2) breaks.insert(segm::Middle(step));
  }
  return breaks;
}

/// Whether lines between two breaks are rows of their own: apart from those in some columns, what they end
/// with stands in one. The pieces of a sentence, as where the font changes, do not.
bool HoldRowsBetween(const std::set<int32_t>& breaks, const Content& content, const zqSegm& columns) {
  std::map<int32_t, OneDSet> lines;  // by their middles
  for (const zqRect& place : content.places) {
    if (!segm::Overlap(place.XProj(), columns)) lines[segm::LowMiddle(place.YProj())] += place.XProj();
  }
  std::optional<std::pair<int32_t, zqSegm>> above;  // a line, and its last cell
  for (auto& [middle, line] : lines) {
    line.CloseSmallGaps(content.lineHeight);
    if (line.Count() < 2) continue;
    const zqSegm cell = line.GetLastSegm();
    if (above && breaks.lower_bound(above->first) == breaks.lower_bound(middle) &&
        (std::abs(cell.start - above->second.start) <= kSameEnd ||
         std::abs(cell.end - above->second.end) <= kSameEnd))
      return true;
    above = {middle, cell};
  }
  return false;
}

/// At the rules between the rows, most of which may run through some columns only, as beside long questions
/// through the answers. There each row has a single line, unlike the amounts between the rules of sums or
/// below the rule of one head.
std::set<int32_t> FindBreaksFromRules(zqTable& table, const zqEdges& edges, const Content& content) {
  zqRect texts;
  for (const zqRect& place : content.places) texts.Enclose(place);
  std::map<int32_t, zqSegm> extents;  // by place, as each cell may have a rule of its own
  for (zqCSO* object : ObjectsUnder(table, zqAnyRule)) {
    const zqRect rule = AsRead(edges, VisibleRectOf(*object));
    const int32_t place = segm::LowMiddle(rule.YProj());
    const bool isBand = 2 * rule.Height() > content.lineHeight;  // behind a line of text
    if (!rule.IsValid() || rule.Width() <= rule.Height() || isBand || !texts.YProj().IsValInside(place))
      continue;
    const auto [found, isNew] = extents.try_emplace(place, rule.XProj());
    if (!isNew) found->second.Enclose(rule.XProj());
  }
  std::map<std::pair<int32_t, int32_t>, int32_t> alike;
  for (const auto& [place, extent] : extents) ++alike[{extent.start, extent.end}];
  if (alike.empty()) return {};
  const auto most = std::ranges::max_element(alike, {}, [](const auto& rules) { return rules.second; });
  const zqSegm columns(most->first.first + kSameEnd, most->first.second - kSameEnd);

  std::set<int32_t> lines, breaks;
  for (const zqRect& place : content.places) {
    if (segm::Overlap(place.XProj(), columns)) lines.insert(segm::LowMiddle(place.YProj()));
  }
  for (auto line = lines.begin(); line != lines.end() && std::next(line) != lines.end(); ++line) {
    const int32_t next = *std::next(line);
    const auto rule = std::find_if(extents.upper_bound(*line), extents.lower_bound(next),
                                   [&](const auto& r) { return segm::Covers(r.second, columns); });
    if (rule != extents.lower_bound(next)) {
      breaks.insert(rule->first);
    } else if (next - *line > content.lineHeight / 2) {
      return {};
    }
  }
  return HoldRowsBetween(breaks, content, columns) ? std::set<int32_t>() : breaks;
}

/// Takes out the breaks that would cut a sentence which goes on in the next line of its cell.
void KeepSentencesWhole(const std::vector<zqTableCell*>& cells, const zqEdges& edges,
                        std::set<int32_t>& breaks) {
  const auto middleOf = [&](zqTextLine& line) {
    return segm::LowMiddle(AsRead(edges, VisibleRectOf(line)).YProj());
  };
  for (zqTableCell* cell : cells) {
    std::vector<zqTextLine*> lines = zqLinesOf(*cell);
    std::ranges::stable_sort(lines, {}, [&](zqTextLine* line) { return middleOf(*line); });
    for (size_t i = 1; i < lines.size(); ++i) {
      if (SentenceGoesOn(*lines[i - 1], *lines[i]))
        breaks.erase(breaks.lower_bound(middleOf(*lines[i - 1])), breaks.upper_bound(middleOf(*lines[i])));
    }
  }
}

/// The parts into which the breaks cut an extent.
std::vector<zqSegm> Divide(const zqSegm& extent, const std::set<int32_t>& breaks) {
  std::vector<zqSegm> parts{extent};
  for (const int32_t at : breaks) {
    if (at <= extent.start || at >= extent.end) continue;
    parts.back().end = at;
    parts.emplace_back(at, extent.end);
  }
  return parts;
}

bool HoldTexts(const std::vector<zqTableCell*>& cells) {
  std::vector<std::vector<zqTextLine*>> texts;
  for (zqTableCell* cell : cells) texts.push_back(zqLinesOf(*cell));
  return AreWrittenByCells(texts) || HoldRunningTexts(texts);
}

/// Moves each text line and annotation into the cell that holds its centre.
bool PlaceElements(zqCSO& container, const zqEdges& edges) {
  const zqObjectCache cells(ObjectsUnder(container, zqTypeTableCell));
  for (zqCSO* object : ObjectsUnder(container, zqLinesAndAnnots)) {
    const zqRect& rect = VisibleRectOf(*object);
    const zqPoint centre(edges.Middle(rect), edges.Center(rect));
    for (zqCSO* cell : cells.In(rect, 0)) {
      if (cell == object->Parent() || !AsRead(edges, VisibleRectOf(*cell)).IsPointIn(centre)) continue;
      if (!cell->Append(object)) return false;
      break;
    }
  }
  return true;
}

}  // namespace

zqCheckRowsAndCells::zqCheckRowsAndCells(uint32_t onMask, uint32_t exceptMask)
    : zqTableKS(onMask, exceptMask) {
  m_changes[zqModifyCreated] = zqTypeTableRow | zqTypeTableCell;
}

bool zqCheckRowsAndCells::ShouldProcess(zqCSO*) {
  return RecognitionMode() == zqModeTag || RecognitionMode() == zqModeForm;
}

bool zqCheckRowsAndCells::Process(zqCSO* object) {
  if (!object->IsOfType(zqTypeTable)) return SetError(zqStatusNoObject);
  auto& table = static_cast<zqTable&>(*object);
  if (!VisibleRectOf(table).IsValid()) return true;
  const std::vector<zqTableRow*> rows = RowsUnder(table);
  if (rows.size() == 1 && !CreateRows(table, *rows.front())) return SetError(zqStatusNoMemory);

  const bool oneColumn = std::ranges::all_of(RowsUnder(table), [](zqTableRow* row) {
    const std::vector<zqTableCell*> cells = CellsUnder(*row);
    return cells.empty() || (cells.size() == 1 && cells.front()->m_colSpan == 1);
  });
  return !oneColumn || CreateColumns(table) || SetError(zqStatusNoMemory);
}

template <class Container>
zqCSO* zqCheckRowsAndCells::NewAfter(zqCSO& sibling) {
  auto made = std::make_unique<Container>();
  SetConfidence(*made, kConfidence);
  return zqPlace(std::move(made), sibling, &zqCSO::InsertAfter);
}

bool zqCheckRowsAndCells::CreateRows(zqTable& table, zqCSO& firstRow) {
  const zqEdges edges = table.Edges();
  const Content content(table, edges);
  std::set<int32_t> breaks = FindBreaksFromGroups(content, AsRead(edges, VisibleRectOf(table)), false);
  if (breaks.empty()) breaks = FindBreaksFromRules(table, edges, content);
  if (breaks.empty()) breaks = FindBreaksFromCenters(content);
  const std::vector<zqTableCell*> firstCells = CellsUnder(firstRow);
  KeepSentencesWhole(firstCells, edges, breaks);
  const zqRect whole = AsRead(edges, VisibleRectOf(firstRow));
  const std::vector<zqSegm> rows = Divide(whole.YProj(), breaks);
  if (rows.size() == 1 || firstCells.empty() || !IsAlone(firstRow) || HoldTexts(firstCells)) return true;

  std::vector<zqSegm> columns;
  for (zqTableCell* cell : firstCells)
    columns.emplace_back(columns.empty() ? whole.left : columns.back().end, edges.End(VisibleRectOf(*cell)));
  // The lines of cells that are centred to each other stand beside none.
  const auto isRow = [&](const zqSegm& extent) {
    return std::ranges::count_if(columns, [&](const zqSegm& column) {
             return std::ranges::any_of(content.places, [&](const zqRect& place) {
               return extent.IsValInside(segm::LowMiddle(place.YProj())) &&
                      column.IsValInside(segm::LowMiddle(place.XProj()));
             });
           }) > 1;
  };
  if (columns.size() > 1 && std::ranges::count_if(rows, isRow) < 2) return true;

  zqCSO* row = nullptr;
  for (const zqSegm& extent : rows) {
    row = row ? NewAfter<zqTableRow>(*row) : &firstRow;
    if (!row) return false;
    PlaceAsRead(*row, edges, {extent.start, extent.end, whole.left, whole.right});
    for (size_t i = 0; i < columns.size(); ++i) {
      zqTableCell* cell = firstCells[i];
      if (row != &firstRow) {
        cell = zqPlace(std::make_unique<zqTableCell>(), *row, &zqCSO::Append);
        if (!cell) return false;
        SetConfidence(*cell, kConfidence);
      }
      PlaceAsRead(*cell, edges, {extent.start, extent.end, columns[i].start, columns[i].end});
    }
  }
  return PlaceElements(table, edges);
}

bool zqCheckRowsAndCells::CreateColumns(zqTable& table) {
  const zqEdges edges = table.Edges();
  const zqRect whole = AsRead(edges, VisibleRectOf(table));
  const std::vector<zqSegm> columns =
      Divide(whole.XProj(), FindBreaksFromGroups(Content(table, edges), whole, true));
  const zqCSO* firstCell = table.FirstDescendentOfType(zqTypeTableCell);
  if (columns.size() == 1 || !firstCell || !IsAlone(*firstCell)) return true;

  for (zqTableRow* row : RowsUnder(table)) {
    const zqRect extent = AsRead(edges, VisibleRectOf(*row));
    zqCSO* cell = row->FirstDescendentOfType(zqTypeTableCell);
    if (!cell) continue;
    for (size_t i = 0; i < columns.size(); ++i) {
      if (i > 0 && !(cell = NewAfter<zqTableCell>(*cell))) return false;
      PlaceAsRead(*cell, edges, {extent.top, extent.bottom, columns[i].start, columns[i].end});
    }
    if (!PlaceElements(*row, edges)) return false;
  }
  return true;
}
