#include "ks/tables/ruled/raw_table.h"

#include <algorithm>
#include <memory>

#include "foundation/onedset.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/table_content.h"
#include "model/artifact.h"
#include "model/obj_iter.h"
#include "model/obj_list.h"
#include "model/table.h"

namespace {

/// Tables bear this name as their source, whichever finder asked for them.
constexpr char kSource[] = "Find Frames";
constexpr uint32_t kTextBlocks = zqTypeSection | zqTypeRegion;
constexpr int32_t kMostlyInside = 70;  // per cent

bool IsEmpty(const zqCSO& container) { return container.FirstKid(true) == nullptr; }

struct Drawings {
  zqObjList<zqCSO> inside, partly;
  bool anyInFigure = false;
};

void SortDrawings(zqCSO& page, const zqRect& rect, Drawings& drawings) {
  constexpr int32_t kPartly = 20;  // percent
  zqObjBag_It<zqCSO> walk(page, zqAnyDrawing, zqTypeArtifact);
  while (zqCSO* drawing = walk++) {
    if (!drawing->Parent()->IsOfType(zqTypePage | kTextBlocks | zqTypeFigure)) continue;
    drawings.anyInFigure |= drawing->Parent()->IsOfType(zqTypeFigure);
    int32_t share = 0;
    if (rect.Contains(VisibleRectOf(*drawing), kMostlyInside, &share))
      drawings.inside.add(*drawing);
    else if (share > kPartly)
      drawings.partly.add(*drawing);
  }
}

/// Puts the table before its first drawing, or before the figure which that belongs to: no table is part of one.
bool Place(zqCSO& page, zqCSO* firstDrawing, zqTable& table) {
  if (firstDrawing == nullptr) return page.Append(&table);
  zqCSO* const parent = firstDrawing->Parent();
  return (parent->IsOfType(zqTypeFigure) ? parent : firstDrawing)->InsertBefore(&table);
}

/// Puts the table where the text that it covers stands in the reading order. Figures tell only when there is
/// none: one of them may stand beside the rows.
void TakeReadingPosition(zqCSO& page, zqTable& table, const zqRect& rect) {
  const auto covered = [&](zqCSO* object) { return rect.Contains(VisibleRectOf(*object), 50); };
  for (const uint32_t kind : {zqTypeRegion, zqTypeFigure}) {
    std::vector<zqCSO*> blocks = ObjectsUnder(page, kind);
    std::erase_if(blocks, [&](zqCSO* block) { return !covered(block); });
    if (blocks.empty()) continue;
    zqCSO* const after = blocks.front()->Prev();
    if (after && !covered(after)) {
      after->InsertAfter(&table);
      return;
    }
    const auto last = std::ranges::find_if(blocks.rbegin(), blocks.rend(), [&](zqCSO* block) {
      return block->Next() && !covered(block->Next());
    });
    if (last != blocks.rend()) (*last)->Next()->InsertBefore(&table);
    return;
  }
}

bool MakeLayoutArtifact(zqObjList<zqCSO>& drawings) {
  if (drawings.isEmpty()) return true;
  auto artifact = std::make_unique<zqArtifact>();
  artifact->m_kind = zqArtLayout;
  artifact->SetModified(true);
  artifact->SetConfidence(100, kSource);
  return drawings.GetEntry(0)->InsertBefore(artifact.get()) &&
         drawings.MoveUnder(artifact.release(), false, false);
}

/// Cuts a region or section where the table has left a gap right through it.
bool SplitAround(zqCSO& block, const zqRect& rect) {
  if (!RectsOverlap(VisibleRectOf(block), rect)) return false;
  if (block.IsOfType(zqTypeSection)) block.CalculateRect(true);
  if (!RectsOverlap(VisibleRectOf(block), rect) || VisibleRectOf(block).Contains(rect, 100)) return false;

  constexpr int32_t kWordMargin = 5;  // units
  for (const bool vertical : {false, true}) {
    const zqSegm extent = ExtentAlong(rect, vertical);
    OneDSet gaps;
    if (block.SplitOK(gaps, vertical, vertical ? kWordMargin : 0) && gaps.Contains(extent))
      return block.Split(segm::Middle(extent), vertical, true, true) != nullptr;
  }
  return false;
}

/// The table comes first in a block when it stands at or towards its top left corner, else last.
void MoveIntoBlock(zqCSO& block, zqTable& table, const zqRect& rect, int32_t slack) {
  const zqRect& around = VisibleRectOf(block);
  const auto room = [](int32_t from, int32_t to) { return std::max<int64_t>(int64_t{to} - from, 0); };
  const int64_t above = room(around.top, rect.top), below = room(rect.bottom, around.bottom);
  const int64_t left = room(around.left, rect.left), right = room(rect.right, around.right);
  if ((above <= slack && left <= slack) || (4 * above < below && 4 * left <= right))
    block.Prepend(&table);
  else
    block.Append(&table);
}

/// Sees to the regions and sections from which the table has taken text.
void MendBlocks(zqCSO& page, zqTable& table, const zqRect& rect, int32_t slack) {
  constexpr int32_t kInside = 95;  // percent
  bool housed = false;
  for (zqCSO* block = page.FirstKidOfType(kTextBlocks); block;) {
    // Both parts of a block that was cut are looked at again.
    if (!IsEmpty(*block) && SplitAround(*block, rect)) continue;
    if (!IsEmpty(*block) && !housed && VisibleRectOf(*block).Contains(rect, kInside)) {
      MoveIntoBlock(*block, table, rect, slack);
      housed = true;
      block = page.FirstKidOfType(kTextBlocks);  // the table may have left another one empty
      continue;
    }
    zqCSO* next = block->NextSiblingOfType(kTextBlocks);
    if (IsEmpty(*block)) zqCSO::Delete(block, false);
    block = next;
  }
}

/// On the two levels below the page, where figures stand.
void DeleteEmptyContainers(zqCSO& parent, const zqTable& table, int32_t levels) {
  for (zqCSO *kid = parent.FirstKidOfType(zqAnyContainer), *next; kid; kid = next) {
    next = kid->NextSiblingOfType(zqAnyContainer);
    if (levels > 1) DeleteEmptyContainers(*kid, table, levels - 1);
    if (kid != &table && IsEmpty(*kid)) zqCSO::Delete(kid, false);
  }
}

}  // namespace

int16_t CreateRawTable(zqCSO* page, const zqRect& area, uint16_t confidence, zqTable** out) {
  constexpr int32_t kLeastSlack = 8;  // units
  const zqRect rect = area;           // it may be that of an object which goes
  if (out) *out = nullptr;
  auto made = std::make_unique<zqTable>();
  made->SetConfidence(confidence, kSource);
  PlaceContainer(*made, rect);

  Drawings drawings;
  SortDrawings(*page, rect, drawings);
  if (!Place(*page, drawings.inside.isEmpty() ? nullptr : drawings.inside.GetEntry(0), *made))
    return zqStatusRefused;
  zqTable& table = *made.release();
  if (!drawings.inside.MoveUnder(&table, true, false)) return zqStatusRefused;
  TakeReadingPosition(*page, table, rect);
  if (!MakeLayoutArtifact(drawings.partly)) return zqStatusNoMemory;

  zqObjList<zqCSO> content;
  bool anyInBlock = false;
  int32_t smallest = INT32_MAX;
  for (zqCSO* object :
       ObjectsUnder(*page, zqAnyText | zqTypeAnnot | zqTypeArtifact, zqTypePage | kTextBlocks)) {
    const bool inBlock = object->Parent()->IsOfType(kTextBlocks);
    anyInBlock |= inBlock;
    const zqRect& own = VisibleRectOf(*object);
    // A title between the rows may begin far before them.
    const bool runsIn = object->IsOfType(zqTypeTextLine) && own.left < rect.left &&
                        segm::Covers(rect.YProj(), own.YProj()) &&
                        int64_t{own.right} - rect.left > 2 * int64_t{own.Height()};
    if ((object->IsOfType(zqTypeArtifact) && !inBlock) || !(runsIn || rect.Contains(own, kMostlyInside)))
      continue;
    content.add(*object);
    smallest = std::min({smallest, own.Height(), own.Width()});
  }
  const int32_t slack = content.isEmpty() ? kLeastSlack : std::max(smallest, kLeastSlack);
  if (!content.MoveUnder(&table, true, false)) return zqStatusRefused;
  if (out) *out = &table;

  if (drawings.anyInFigure) DeleteEmptyContainers(*page, table, 2);
  if (anyInBlock) MendBlocks(*page, table, rect, slack);
  return zqStatusOK;
}
