/*
 * Moves a table's direct kids into its cells. The constructor notes the content and drawings and
 * gathers the ruling lines near them. FillUpCell then takes what lies in one cell, cutting text
 * lines that reach out of it, and groups leftover drawings into a figure. CatchFugitives comes
 * last and gives the remaining texts and forms with text to the best or nearest cell. Having the
 * table as parent is the shared mark of an object not yet placed.
 */
#include "ks/tables/cells/cell_filler.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <optional>

#include "bridge/form_text.h"
#include "foundation/mathutil.h"
#include "foundation/onedset.h"
#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/object_cache.h"
#include "ks/common/object_kinds.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/grid/knots.h"
#include "ks/tables/table_content.h"
#include "model/graphic.h"
#include "model/table.h"
#include "model/table_cell.h"

namespace {

constexpr uint32_t kCellContent = zqLinesAndAnnots | zqTypeArtifact;

/// It shades cells, and is no content of any.
bool IsFilledRect(const zqCSO& object) {
  return object.IsOfType(zqTypeRect) && static_cast<const zqGraphic&>(object).m_filled;
}

/// Where a line of text that reaches out of a cell can be cut.
struct Cut {
  int32_t at;
  int32_t distance;  ///< from the cell's edge
};

/// At the gap between words that is nearest to the edge, if it is nearer than the end of the text.
std::optional<Cut> FindCut(const OneDSet& gaps, int32_t edge, const zqSegm& beyond, int32_t overhang) {
  if (gaps.Contains(beyond)) return Cut{edge, 0};
  std::optional<Cut> nearest;
  for (const zqSegm& gap : gaps) {
    // The side of the gap that faces the edge counts. With the edge at 100, an overhang of 30 and
    // gaps 80 to 85 and 110 to 114, the distances are 15 and 10, so the cut falls at 110.
    const int32_t at = gap.start > edge ? gap.start : gap.end;
    const int64_t distance = std::abs(int64_t{at} - edge);
    if (distance < (nearest ? nearest->distance : overhang))
      nearest = Cut{at, static_cast<int32_t>(distance)};
  }
  return nearest;
}

zqCSO* CellHoldingMost(const zqRect& rect, const zqObjectCache& cells, bool inOverlappedRow) {
  zqCSO* best = nullptr;
  // Starting below zero lets a cell with a share of 0 still win when no other does better. A share
  // of 50 ends the search at once.
  int32_t bestShare = -1;
  for (zqCSO* cell : cells.In(rect, 0)) {
    if (inOverlappedRow && !RectsOverlap(VisibleRectOf(*cell->Parent()), rect)) continue;
    int32_t share = 0;
    VisibleRectOf(*cell).Contains(rect, 0, &share);
    if (share >= 50) return cell;
    if (share > bestShare) best = cell, bestShare = share;
  }
  return best;
}

zqCSO* NearestCell(const zqRect& rect, const std::vector<zqCSO*>& cells) {
  const zqPoint centre = rect.Center();
  // The list must not be empty, as the minimum of nothing is undefined; CatchFugitives checks this
  // first.
  return std::ranges::min(cells, {}, [&](zqCSO* cell) {
    const zqPoint other = VisibleRectOf(*cell).Center();
    return std::abs(int64_t{other.x} - centre.x) + std::abs(int64_t{other.y} - centre.y);
  });
}

}  // namespace

zqCellFiller::zqCellFiller(zqTable& table, const char* source) : m_table(table), m_source(source) {
  zqRect reach = VisibleRectOf(table);
  for (zqCSO* kid = table.FirstKid(); kid; kid = kid->Next()) {
    if (!kid->IsOfType(kCellContent | zqAnyDrawing) || IsFilledRect(*kid)) continue;
    Note(*kid);
    // Kids may stick out of the table, and the rules that cross them there matter to FitText as
    // well.
    reach.Enclose(VisibleRectOf(*kid));
  }
  for (const zqBeam& beam : BeamsOf(PageBeams())) {
    if (!beam.disabled && beam.type == zqBeamRuling && beam.horizontal != beam.vertical &&
        RectsOverlap(reach, beam.rect))
      m_rules[beam.horizontal].push_back(beam.rect);
  }
}

void zqCellFiller::Note(zqCSO& object) {
  if (VisibleRectOf(object).IsValid()) m_content.Add(&object, VisibleRectOf(object));
}

// Tells whether the line belongs to the cell, cutting it first if need be. At least half its
// thickness must lie within the cell across the line. The low end is tried before the high one,
// and the first cut made ends the search.
bool zqCellFiller::FitText(zqCSO& text, const zqRect& cell) {
  const zqOrientation orientation = text.Orientation(false);
  const zqLineAxis axis{!IsSideways(orientation)};
  const zqRect rect = VisibleRectOf(text);
  const int32_t thickness = axis.Thickness(rect), half = thickness / 2;
  if (OverlapAcross(rect, cell, axis.horizontal) < half) return false;

  const zqSegm room = axis.Along(cell), extent = axis.Along(rect);
  // Negative where the text ends inside the cell. A cell from 100 to 200 and a text from 90 to 230
  // give 10 and 30; at a thickness of 12, both exceed the 6 allowed without a cut.
  const int32_t overhangs[] = {zqClampCoord(int64_t{room.start} - extent.start),
                               zqClampCoord(int64_t{extent.end} - room.end)};
  if (std::ranges::max(overhangs) <= half) return true;
  OneDSet gaps;
  text.SplitOK(gaps, axis.horizontal, 0);

  for (const bool high : {false, true}) {
    if (overhangs[high] <= half) continue;
    const int32_t edge = high ? room.end : room.start, outward = high ? 1 : -1;
    const auto beyond = [&](int32_t length) {
      const int32_t far = zqClampCoord(edge + int64_t{outward} * length);
      return zqSegm(std::min(edge, far), std::max(edge, far));
    };
    const std::optional<Cut> cut = FindCut(gaps, edge, beyond(1), overhangs[high]);
    if (!cut) continue;
    // Text is cut at a drawn line in any case; where there is none, a little may hang over.
    if (cut->distance > 0 && cut->distance < 2 * int64_t{thickness}) {
      // At a thickness of 12, a cut 10 from the edge is made only if a rule crosses the text
      // within 6 units beyond the edge. A cut at the edge itself, or 24 or more away, needs no
      // rule. Horizontal text looks at vertical rules, hence the negated index.
      const zqRect probe = axis.Rect(beyond(half), axis.Across(rect));
      if (std::ranges::none_of(m_rules[!axis.horizontal],
                               [&](const zqRect& rule) { return RectsOverlap(probe, rule); }))
        continue;
    }
    // The piece cut off goes into the cache so that a later FillUpCell can find it. The bounds are
    // then renewed, because the final test must measure the shortened text and not the old rect.
    if (zqCSO* rest = text.Split(cut->at, axis.horizontal, true, false)) Note(*rest);
    text.CalculateBounds(false, zqDefaultShift);
    return cell.Contains(VisibleRectOf(text), 50);
  }
  return cell.Contains(rect, 50);
}

bool zqCellFiller::MakeFigure(const std::vector<zqCSO*>& drawings, zqTableCell& cell) {
  constexpr int32_t kLikely = 80;  // confidence
  constexpr int32_t kManyDrawings = 5;
  zqRect rect;
  for (zqCSO* drawing : drawings) rect.Enclose(VisibleRectOf(*drawing));
  auto made = std::make_unique<zqFigure>();
  // Two drawings give 80 and five give 100, with three and four in between.
  const int32_t confidence =
      zqRamp(static_cast<int32_t>(drawings.size()), {2, kLikely}, {kManyDrawings, 100});
  made->SetConfidence(static_cast<uint16_t>(confidence), m_source);
  PlaceContainer(*made, rect);
  zqFigure* figure = zqPlace(std::move(made), cell, &zqCSO::Append);
  return figure &&
         std::ranges::all_of(drawings, [figure](zqCSO* drawing) { return figure->Append(drawing); });
}

bool zqCellFiller::FillUpCell(zqTableCell& cell, bool singleCell) {
  constexpr int32_t kDrawingInside = 75, kWhollyInside = 98;  // percent
  const zqRect rect = VisibleRectOf(cell);
  if (!rect.IsValid()) return true;
  std::vector<zqCSO*> touched = m_content.Near(rect);
  // Objects that an earlier cell has taken stay in the cache, so the parent check is what keeps
  // them from being moved twice.
  std::erase_if(touched, [&](zqCSO* object) {
    return object->Parent() != &m_table || !RectsOverlap(rect, VisibleRectOf(*object));
  });
  // Append puts each object last, so this order becomes the order of the content in the cell.
  std::ranges::sort(touched, [](const zqCSO* a, const zqCSO* b) { return a->Compare(*b) < 0; });

  std::vector<zqCSO*> drawings;
  for (zqCSO* object : touched) {
    const zqRect& own = VisibleRectOf(*object);
    if (object->IsOfType(zqAnyDrawing)) {
      // A drawing that is less than three quarters inside stays with the table, even when
      // singleCell is set; that flag only eases the rule for texts.
      if (rect.Contains(own, kDrawingInside)) drawings.push_back(object);
    } else if (singleCell || rect.Contains(own, kWhollyInside) ||
               (object->IsOfType(zqTypeTextLine) && FitText(*object, rect))) {
      if (!cell.Append(object)) return false;
    }
  }
  // Beside text only a picture says something, such as a chart above its caption; rules and tints part it.
  const std::vector<zqCSO*> texts = zqKids(cell, kCellContent);
  // Needs the texts already appended above. One text is enough to drop a drawing that is no
  // picture; a picture goes if it overlaps a text or is slighter than one, such as 8 units on its
  // shorter side against 10.
  std::erase_if(drawings, [&](zqCSO* drawing) {
    const zqRect& own = VisibleRectOf(*drawing);
    return std::ranges::any_of(texts, [&](zqCSO* text) {
      return !drawing->IsOfType(zqAnyPicture) || ShorterSide(own) < ShorterSide(VisibleRectOf(*text)) ||
             RectsOverlap(own, VisibleRectOf(*text));
    });
  });
  return drawings.empty() || MakeFigure(drawings, cell);
}

bool zqCellFiller::CatchFugitives() {
  std::vector<zqCSO*> fugitives = zqKids(m_table, kCellContent);
  std::ranges::copy_if(zqKids(m_table, zqTypeFormXObj), std::back_inserter(fugitives),
                       [](const zqCSO* form) { return IsFormWithText(*form); });
  if (fugitives.empty()) return true;
  const std::vector<zqCSO*> cells = ObjectsUnder(m_table, zqTypeTableCell);
  const zqObjectCache placed(cells);

  // The first round accepts only cells whose parent overlaps the object. The second drops that
  // condition and falls back to the nearest cell, so with cells present each fugitive finds a
  // target. Without cells they stay in the table, which is no failure.
  for (const bool last : {false, true}) {
    for (zqCSO* object : fugitives) {
      if (object->Parent() != &m_table) continue;
      zqCSO* cell = CellHoldingMost(VisibleRectOf(*object), placed, !last);
      if (!cell && last && !cells.empty()) cell = NearestCell(VisibleRectOf(*object), cells);
      if (cell && !(object->IsOfType(zqTypeFormXObj) ? MakeFigure({object}, static_cast<zqTableCell&>(*cell))
                                                     : cell->Append(object)))
        return false;
    }
  }
  return true;
}
