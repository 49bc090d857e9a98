#include "ks/tables/white_space/regions.h"

#include <iterator>
#include <memory>
#include <unordered_map>

#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/ruled/raw_table.h"
#include "ks/tables/white_space/name_finder.h"
#include "ks/tables/white_space/segments.h"
#include "model/obj_list.h"
#include "model/region.h"
#include "model/table.h"
#include "model/text_line.h"
#include "model/text_run.h"
#include "model/walk.h"

namespace wst {
namespace {

/// What moves from region to region in one piece.
constexpr uint32_t kPieces = zqTypeTextLine | zqAnyDrawing | zqTypeAnnot | zqTypeFigure | zqTypeArtifact;

void DeleteEmpty(zqCSO& root, zqCSOType kind) {
  std::vector<zqCSO*> found = ObjectsUnder(root, kind);
  std::erase_if(found, [](const zqCSO* object) { return object->FirstKid(true) != nullptr; });
  for (zqCSO* object : found) zqCSO::Delete(object, false);
}

zqCSO& HeirOf(zqCSO& object, std::span<zqCSO* const> heirs) {
  const zqRect own = PlaceOf(object);
  return **std::ranges::min_element(heirs, {}, [&](zqCSO* heir) {
    const zqRect place = PlaceOf(*heir);
    return Overlap(own, place) ? -1
                               : place.XProj().DistFrom(own.XProj()) + place.YProj().DistFrom(own.YProj());
  });
}

}  // namespace

bool IntersectWSTable(zqWSTPage& page, zqCSO& object) {
  return !page.objects.Overlapping(PlaceOf(object), zqTypeTable).empty();
}

bool IntersectGraphic(zqWSTPage& page, zqCSO& object) {
  return !page.objects.Overlapping(PlaceOf(object), zqAnyDiagram | zqTypeImage).empty();
}

bool OverlapWithOthers(zqWSTPage& page, const zqRect& rect, std::span<zqCSO* const> own) {
  constexpr size_t kManyRegions = 10;  // so many are no chance
  for (zqCSO* other : page.objects.Overlapping(rect, zqTypeRegion | zqTypeFigure)) {
    const bool stranger = other->IsOfType(zqTypeRegion) && std::ranges::find(own, other) == own.end();
    if (Holds(rect, PlaceOf(*other)) ? stranger : own.size() < kManyRegions) return true;
  }
  return false;
}

bool BeIgnorableFigure(const zqWSTPage& page, zqCSO& object) {
  constexpr int32_t kPageLong = 50, kHeadRows = 5;  // rows
  OneDSet text, all;
  bool atTop = false;
  for (zqCSO* part : ObjectsUnder(object, zqTypeTextLine | zqAnyDrawing)) {
    const zqRect place = PlaceOf(*part);
    if (part->IsOfType(zqTypeTextLine)) text += place.YProj();
    all += place.YProj();
    atTop |= place.IsValid() && place.top <= page.pageRect.top;
  }
  if (text.Count() == 0) return false;
  // Drawings may join rows only in the head of a page-long table.
  if (all.Count() < text.Count())
    return atTop && all.Count() > kPageLong && text.Count() < all.Count() + kHeadRows;
  return 2 * all.MinSegmSize() <= 3 * text.MinSegmSize();
}

uint16_t GetRegionConfidence(std::span<zqCSO* const> regions, int32_t percent) {
  int64_t sum = 0;
  for (const zqCSO* region : regions)
    if (region->IsOfType(zqAnyContainer))
      sum += static_cast<const zqContainer*>(region)->GetConfidence(false, zqTypeOwn);
  const int64_t mean = regions.empty() ? 100 : sum / std::ssize(regions);
  return static_cast<uint16_t>(percent * mean / 100);
}

void CommonMarkWSTable(zqWSTPage& page, const zqRect& rect, uint16_t confidence) {
  // After any other refusal the table may exist all the same, and then needs its separators.
  if (CreateRawTable(&page.cso, rect, confidence) == zqStatusNoMemory) page.failure = zqStatusNoMemory;
  page.objects.Changed();
}

zqRegion* NewRegion(zqWSTPage& page, zqCSO& neighbour, const zqRect& rect, bool before) {
  auto region = std::make_unique<zqRegion>(true);
  PlaceContainer(*region, rect);
  page.objects.Changed();
  const bool placed = before ? neighbour.InsertBefore(region.get()) : neighbour.InsertAfter(region.get());
  return placed ? region.release() : nullptr;
}

void KeepRegionsApart(zqWSTPage& page) {
  for (zqCSO* region : page.objects.Blocks(zqTypeRegion)) {
    const zqRect place = PlaceOf(*region);
    const OneDSet text = GetSegsInRegion(*region).x;
    if (text.Count() > 0 && page.objects.Overlapping(place, zqTypeRegion).size() > 1)
      PlaceContainer(*region, RectOver(place.YProj(), Extent(text)));
  }
  page.objects.Changed();
}

namespace {

/// A region, while it is asked whether values stand beside their names.
struct RegionText {
  zqCSO* region;
  std::vector<zqTextLine*> lines, names;
  bool hasValues = false;  ///< that came to it; then a few more may

  /// How many values stand in the columns of a text.
  size_t ValuesInColumnsOf(const RegionText& text) const {
    OneDSet columns;
    for (const zqTextLine* line : text.lines) columns += line->m_visRect.XProj();
    return static_cast<size_t>(std::ranges::count_if(lines, [&](zqTextLine* line) {
      return columns & line->m_visRect.XProj() && KindOf(TextOf(*line), false) == zqTextKind::kValue;
    }));
  }

  /// Whether a text has nothing but words over the values, one to a column at most.
  bool HasHeadsIn(const RegionText& text) const {
    OneDSet values, words;
    for (const zqTextLine* line : lines)
      (KindOf(TextOf(*line), false) == zqTextKind::kValue ? values : words) += line->m_visRect.XProj();
    return words.Count() > 0 && std::ranges::all_of(text.lines, [&](const zqTextLine* head) {
             const zqSegm place = head->m_visRect.XProj();
             const auto isBelow = [&](const zqSegm& column) { return Overlap(column, place); };
             return SaysWord(*head) && !(words & place) && std::ranges::count_if(values, isBelow) == 1;
           });
  }
};

}  // namespace

void JoinValuesToNames(zqWSTPage& page) {
  constexpr size_t kFewest = 3;
  const std::vector<zqCSO*> regions = page.objects.Blocks(zqTypeRegion);
  const zqNameFinder finder(UprightLines(regions));
  std::vector<RegionText> texts;
  std::unordered_map<const zqTextLine*, size_t> owners;
  for (zqCSO* region : regions) {
    RegionText& text = texts.emplace_back(RegionText{region, UprightLines(*region), {}});
    text.names = finder.NamesOf(text.lines);
    for (const zqTextLine* line : text.lines) owners[line] = texts.size() - 1;
  }
  const auto join = [&](RegionText& text, size_t number) {
    RegionText& owner = texts[number];
    for (const zqTextLine* line : text.lines) owners[line] = number;
    std::ranges::move(text.lines, std::back_inserter(owner.lines));
    PlaceContainer(*owner.region, Enclosing(PlaceOf(*owner.region), PlaceOf(*text.region)));
    const bool joined = Dissolve(page, *text.region, {&owner.region, 1});
    text = {};
    return joined;
  };
  for (bool joined = true; joined;) {
    joined = false;
    for (RegionText& values : texts) {
      if (values.names.empty()) continue;
      const size_t number = owners[values.names.front()];
      RegionText& owner = texts[number];
      const auto isOwned = [&](const zqTextLine* name) { return owners[name] == number; };
      if (&owner == &values || !std::ranges::all_of(values.names, isOwned) ||
          !(owner.hasValues || values.names.size() + owner.ValuesInColumnsOf(values) >= kFewest))
        continue;
      owner.hasValues = true;
      joined |= join(values, number);
    }
  }
  // Where they have no name, heads were parted from their table by the same blank.
  constexpr int32_t kFarthest = 2;  // lines
  std::unordered_map<const zqCSO*, size_t> numbers;
  for (size_t i = 0; i < texts.size(); ++i) numbers[texts[i].region] = i;
  for (size_t table = 0; table < texts.size(); ++table) {
    if (texts[table].lines.size() < kFewest) continue;
    const zqRect place = PlaceOf(*texts[table].region);
    const int32_t line = PlaceOf(*texts[table].lines.front()).Height();
    for (zqCSO* above : page.objects.Overlapping(
             RectOver({place.top - kFarthest * line, place.top}, place.XProj()), zqTypeRegion)) {
      const auto heads = numbers.find(above);
      if (heads != numbers.end() && !texts[heads->second].lines.empty() &&
          PlaceOf(*above).bottom < place.top && texts[table].HasHeadsIn(texts[heads->second]))
        join(texts[heads->second], table);
    }
  }
}

zqRegion* SplitOff(zqWSTPage& page, zqCSO& region, const zqRect& part, bool upper) {
  zqRegion* made = NewRegion(page, region, part, upper);
  if (!made || !MoveObjects(page, GetKidList(region, part), *made)) return nullptr;
  // A table finds its place in the reading order by the regions that it covers.
  zqRect rest = PlaceOf(region);
  (upper ? rest.top : rest.bottom) = upper ? part.bottom + 1 : part.top - 1;
  PlaceContainer(region, rest);
  return made;
}

zqRegion* SplitOffText(zqWSTPage& page, zqCSO& region, int32_t y, bool above) {
  const OneDSet text = GetSegsInRegion(region).y;
  if (y <= text.Start() || y >= text.End()) return nullptr;
  const zqRect place = PlaceOf(region);
  const zqSegm part = above ? zqSegm(place.top, y) : zqSegm(y, place.bottom);
  return SplitOff(page, region, RectOver(part, place.XProj()), above);
}

bool TrimText(zqWSTPage& page, std::span<zqCSO* const> regions, int32_t minLineHeight, zqRect& table) {
  const auto rows = FindTableRows(MapHist(regions).matrix, minLineHeight);
  if (!rows) return false;
  bool above = false, below = false;
  for (zqCSO* region : regions) {
    below |= SplitOffText(page, *region, rows->end, false) != nullptr;
    if (!SplitOffText(page, *region, rows->start, true)) continue;
    above = true;
    // The table comes in place of the first region, and all that stands above it is read before.
    if (region != regions.front()) regions.front()->InsertBefore(region->Prev());
    page.objects.Changed();
  }
  if (above) table.top = rows->start;
  if (below) table.bottom = rows->end;
  return above || below;
}

std::vector<zqCSO*> GetKidList(zqCSO& root, const zqRect& rect) {
  std::vector<zqCSO*> found;
  zqTreeWalk walk(&root);
  for (zqCSO* object = walk.Next(); object; object = walk.Next(!object->IsOfType(kPieces | zqTypeTable)))
    if (object->IsOfType(kPieces) && Overlap(PlaceOf(*object), rect)) found.push_back(object);
  return found;
}

bool MoveObjects(zqWSTPage& page, std::span<zqCSO* const> objects, zqCSO& parent) {
  page.objects.Changed();
  const bool moved = std::ranges::all_of(objects, [&](zqCSO* object) { return parent.Append(object); });
  parent.SetKidOrderIndices(false);
  return moved;
}

bool Dissolve(zqWSTPage& page, zqCSO& container, std::span<zqCSO* const> heirs) {
  if (heirs.empty()) return false;
  page.objects.Changed();
  DeleteEmptyKidContainers(container);

  std::vector<zqCSO*> pieces;
  zqTreeWalk walk(&container, zqAnyDepth, true);
  for (zqCSO* object = walk.Next(); object;) {
    const bool whole = object->IsOfType(kPieces | zqTypeTable) || !object->HasDescendentsOfType(kPieces);
    if (whole) pieces.push_back(object);
    object = walk.Next(!whole);
  }
  const bool moved =
      std::ranges::all_of(pieces, [&](zqCSO* piece) { return HeirOf(*piece, heirs).Append(piece); });
  for (zqCSO* heir : heirs) heir->SetKidOrderIndices(false);
  return moved && zqCSO::Delete(&container, false);
}

std::vector<zqCSO*> CutUp(zqWSTPage& page, std::span<zqCSO* const> regions, std::span<const zqRect> parts) {
  std::vector<zqCSO*> heirs;
  for (const zqRect& part : parts) {
    zqRegion* made = NewRegion(page, heirs.empty() ? *regions.front() : *heirs.back(), part);
    if (!made) return {};
    heirs.push_back(made);
  }
  if (!heirs.empty())
    for (zqCSO* region : regions) Dissolve(page, *region, heirs);
  return heirs;
}

void DeleteEmptyKidContainers(zqCSO& root) { DeleteEmpty(root, zqTypeParagraph); }
void DeleteEmptyTextLines(zqCSO& root) { DeleteEmpty(root, zqTypeTextLine); }

bool CvtArtifactToTextLine(zqWSTPage& page, zqCSO& artifact) {
  if (!artifact.IsOfType(zqTypeArtifact)) return true;
  zqObjList<zqCSO> runs;
  for (zqCSO* run : ObjectsUnder(artifact, zqTypeTextRun)) runs.add(*run);
  if (runs.isEmpty()) return true;

  page.objects.Changed();
  auto line = std::make_unique<zqTextLine>(true);
  line->m_baseline = static_cast<float>(static_cast<zqTextRun*>(runs.GetEntry(0))->BaseLine(false));
  if (!artifact.InsertAfter(line.get()) || !runs.MoveUnder(line.release(), false, false)) return false;
  DeleteEmptyTextLines(artifact);
  return artifact.FirstKid(true) != nullptr || zqCSO::Delete(&artifact, true);
}

bool MoveGraphicToTable(zqWSTPage& page, zqCSO& from, zqTable& table) {
  return MoveObjects(page, ObjectsUnder(from, zqAnyDrawing), table);
}

}  // namespace wst
