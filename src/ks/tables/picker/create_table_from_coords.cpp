/*
 * Makes a table of what was picked on a page, by a point or by a rectangle. The lines of the page
 * are first built into grids, and one that holds the point or fits the rectangle gives the bounds;
 * failing that, text blocks do, and for a rectangle also drawn rules. The leaves within these
 * bounds then move under a new table. The beams of the page are shared by these steps, and changes
 * made to them while grids are built or matched are seen by the later search.
 */
#include "ks/tables/picker/create_table_from_coords.h"

#include <algorithm>
#include <cstdlib>
#include <memory>

#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/grid/prototype.h"
#include "ks/tables/grid/table_baker.h"
#include "ks/tables/picker/pick.h"
#include "ks/tables/ruled/virtual_beams.h"
#include "ks/tables/table_content.h"
#include "model/obj_list.h"
#include "model/table.h"
#include "run/session.h"

namespace {

/// By so many per cent of its size a rectangle drawn by hand may miss a table.
constexpr int64_t kHandSlack = 10;
constexpr uint32_t kTextBlocks = zqAnyText | zqTypeSection;

// A length of 200 allows 20, and one below 10 allows nothing. The product is taken in 64 bits, so
// long sides do not overflow.
int32_t SlackOf(int32_t length) { return zqClampCoord(length * kHandSlack / 100); }

std::vector<zqCSO*> LeavesOf(zqCSO& page) { return zqCollect(page, zqAnyLeaf, zqTypeArtifact); }

/// Leaves the ruled tables around the pick in the baker.
void BuildLinedTables(zqCSO& page, const zqTablePick& pick, zqTableBaker& baker) {
  zqRect& area = baker.depot.area;
  area = VisibleRectOf(page);
  if (pick.IsRect())
    area.ClipTo(Inflated(pick.rect, SlackOf(pick.rect.Width()), SlackOf(pick.rect.Height())));
  ForgetDeletedOwners(page, PageBeams());
  for (zqBeam& beam : BeamsOf(PageBeams())) {
    if (beam.finderWord >= zqBeamIsolated) continue;
    if (pick.IsRect()) {
      if (!RectsOverlap(area, beam.rect)) continue;
      // What was taken for an underline is a rule when it runs through the whole pick.
      const bool atText = beam.type == zqBeamUnderText || beam.type == zqBeamOverText;
      // The change is made in the page's own beam, so FindWSTForRect later takes it for a rule as
      // well. For a pick 500 wide the overlap must be more than 400.
      if (atText && zqXProjOverlap(beam.rect, pick.rect) > 4 * (pick.rect.Width() / 5))
        beam.type = zqBeamRuling;
    }
    baker.AddBeam(beam, false);
  }
  baker.MakeAllTables();
}

// The searches answer a rectangle that is not valid when they find nothing.

zqRect FindLineTableForPoint(const zqTblDepot& depot, const zqPoint& point) {
  zqTblPrototype grid;
  for (int32_t n = 0; n < depot.compCount; ++n)
    if (depot.ExtractNthTableComponent(n, grid) == zqStatusOK && grid.outerRect.IsPointIn(point))
      return grid.outerRect;
  return {};
}

/// The picked rectangle without its empty margins.
zqRect TightenTestRect(zqCSO& page, const zqRect& picked) {
  // Leaves that only touch the pick are enclosed whole, which is why the result is clipped to it
  // afterwards. If there are none, the pick itself is returned.
  zqRect tight;
  for (zqCSO* leaf : LeavesOf(page))
    if (RectsOverlap(picked, VisibleRectOf(*leaf))) tight.Enclose(VisibleRectOf(*leaf));
  tight.ClipTo(picked);
  return tight.IsValid() ? tight : picked;
}

bool FitsPick(zqCSO& page, const zqRect& table, const zqRect& picked) {
  const zqRect tight = TightenTestRect(page, picked);
  // Each side may lie near the drawn rectangle or near its tightened form, whichever is closer, so
  // wide empty margins do no harm. With a pick 400 wide, the left and right sides may be off by
  // 40.
  const auto near = [&](int32_t zqRect::*side, int32_t length) {
    return std::min(std::abs(int64_t{picked.*side} - table.*side),
                    std::abs(int64_t{tight.*side} - table.*side)) <= SlackOf(length);
  };
  return RectsOverlap(picked, table) && near(&zqRect::top, picked.Height()) &&
         near(&zqRect::bottom, picked.Height()) && near(&zqRect::left, picked.Width()) &&
         near(&zqRect::right, picked.Width());
}

/// The one grid there gets beams for its unruled rows even when it is not all that was picked.
zqRect FindLineTableForRect(zqCSO& page, const zqTblDepot& depot, const zqRect& picked) {
  zqTblPrototype grid;
  // With several grids in the area none is preferred, and the search by text blocks takes over.
  if (depot.compCount != 1 || depot.ExtractNthTableComponent(0, grid) != zqStatusOK) return {};
  const bool fits = FitsPick(page, grid.outerRect, picked);
  if (RuleTextRows(&page, grid, CalcTblStructParams(&page, grid), PageBeams()))
    MarkProcessedMixedTable(grid.outerRect);
  return fits ? grid.outerRect : zqRect();
}

zqRect FindWSTForPoint(zqCSO& page, const zqPoint& point) {
  zqRect block;
  // Blocks may lie within each other; all that hold the point are joined, so the outermost sets
  // the bounds.
  for (zqCSO* text : ObjectsUnder(page, kTextBlocks, zqTypePage))
    if (VisibleRectOf(*text).IsPointIn(point)) block.Enclose(VisibleRectOf(*text));
  return block;
}

zqRect FindWSTForRect(zqCSO& page, const zqRect& picked) {
  zqRect block;
  for (zqCSO* text : ObjectsUnder(page, kTextBlocks, zqTypePage))
    if (VisibleRectOf(*text).IsValid() && picked.Contains(VisibleRectOf(*text), 100))
      block.Enclose(VisibleRectOf(*text));
  // Rules widen the bounds beyond the text, so that a frame around it is included, but only by the
  // part inside the pick.
  for (const zqBeam& beam : BeamsOf(PageBeams())) {
    const bool drawn = beam.type == zqBeamRuling || beam.type == zqBeamBlockSide || beam.type == zqBeamDouble;
    zqRect part;
    if (!beam.disabled && drawn && picked.Contains(beam.rect, 50) &&
        zqRect::Intersection(beam.rect, picked, part))
      block.Enclose(part);
  }
  return block;
}

bool RemoveNonTables(zqCSO& page) {
  return std::ranges::all_of(ObjectsUnder(page, zqAnyLeaf | zqTypeTextLine, zqTypePage),
                             [](zqCSO* object) { return zqCSO::DeleteTree(object, true); });
}

}  // namespace

zqCreateTableFromCoords::zqCreateTableFromCoords(uint32_t onMask, uint32_t exceptMask)
    : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyCreated] = zqTypeTable;
}

bool zqCreateTableFromCoords::PageIsOwnCopy() const {
  // Without a session the answer is no, and then nothing outside the table is deleted.
  return m_session && (m_session->m_process.m_status & (zqStateProcessCallbacks | zqStateFileOpen)) != 0;
}

bool zqCreateTableFromCoords::Process(zqCSO* page) {
  const std::optional<zqTablePick> pick = zqTablePick::Read(*this, *page);
  if (!pick) return false;

  zqTableBaker baker;
  BuildLinedTables(*page, *pick, baker);
  zqRect rect = pick->IsRect() ? FindLineTableForRect(*page, baker.depot, pick->rect)
                               : FindLineTableForPoint(baker.depot, pick->point);
  if (!rect.IsValid())
    rect = pick->IsRect() ? FindWSTForRect(*page, pick->rect) : FindWSTForPoint(*page, pick->point);
  // Nothing like a table was found. On an own copy the leaves and text lines are then removed, and
  // success depends on each deletion; any other page stays in place and the answer is false.
  if (!rect.IsValid()) return PageIsOwnCopy() && RemoveNonTables(*page);

  // This must come before the conversion, which takes only leaves that lie wholly inside and would
  // otherwise miss the border.
  constexpr int32_t kHair = 4;  // units: the drawings of the border are a little larger than their beams
  rect.Inflate(kHair, kHair);
  zqTable* table = nullptr;
  if (!ConvertRectToTable(*page, rect, table, PageIsOwnCopy())) return false;
  // The table may be null even after success, when no leaf lay inside. The mark is set only if the
  // lines gave no grid at all, not if there was one that did not fit.
  if (table && baker.depot.compCount == 0) table->m_horzWhiteSpace = true;
  return true;
}

bool zqCreateTableFromCoords::ConvertRectToTable(zqCSO& page, const zqRect& rect, zqTable*& table,
                                                 bool deleteOutside) {
  zqObjList<zqCSO> inside;
  // The leaves are gathered in a list of their own first, so deleting some does not disturb the
  // loop. A leaf that is partly inside counts as outside. If a deletion fails, the earlier ones
  // are not undone.
  for (zqCSO* leaf : LeavesOf(page)) {
    if (rect.Contains(VisibleRectOf(*leaf), 100))
      inside.add(*leaf);
    else if (deleteOutside && !zqCSO::Delete(leaf, true))
      return false;
  }
  if (inside.isEmpty()) return true;
  // The table goes in before the first leaf it will hold, and so takes that leaf's place in the
  // order of the page. Only then can the leaves be moved under it.
  table = zqPlace(std::make_unique<zqTable>(), *inside.GetEntry(0), &zqCSO::InsertBefore);
  if (!table) return false;
  SetConfidence(*table, 100);
  return inside.MoveUnder(table, false, false);
}
