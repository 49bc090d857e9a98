#include "ks/tables/ruled/table_memory.h"

#include <algorithm>

#include "engine/ks.h"
#include "foundation/histogram.h"
#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/tables/grid/prototype.h"
#include "ks/tables/table_content.h"
#include "run/keeper_names.h"

namespace {

constexpr int32_t kMostColumns = 64;

bool NearTop(const zqRect& table, const zqRect& page) {
  return int64_t{table.top} - page.top <= page.Height() / 4;
}
bool NearBottom(const zqRect& table, const zqRect& page) {
  return int64_t{page.bottom} - table.bottom <= page.Height() / 4;
}

int32_t IntOf(const zqXmlStore& entry, const char* tag) {
  const zqXmlStore* item = entry.Item(1, tag);
  return item ? item->Int() : 0;
}

/// The n-th rectangle after a marker, from 1.
bool RectAfter(const zqXmlStore& entry, const char* marker, int32_t n, zqRect& rect) {
  uint32_t place = 0;
  const zqXmlStore* item =
      entry.Item(1, marker, &place) ? entry.NthItemAfter(place, static_cast<uint32_t>(n), "rect") : nullptr;
  return item && item->GetRect(rect);
}

std::optional<zqUnfinishedTable> GrabXmlTableParams(const zqXmlStore& entry) {
  zqUnfinishedTable table;
  table.numbCols = std::min(IntOf(entry, "numbCols"), kMostColumns);
  if (table.numbCols < 2 || !RectAfter(entry, "tblWithoutBrdrs", 1, table.rect) || !table.rect.IsValid())
    return std::nullopt;
  for (int32_t n = 1; n <= table.numbCols; ++n) {
    zqRect column;
    if (!RectAfter(entry, "colWithoutBrdrs", n, column)) return std::nullopt;
    table.cols += column.XProj();
  }
  table.cols.GetAllGaps(&table.separs);
  return table;
}

zqXmlStore& AddContainer(zqXmlStore& parent, const char* tag) {
  parent.Add(std::make_unique<zqXmlStore>(tag, zqXmlContainer));
  return *parent.Items().back();
}

int32_t CountOverlapping(const OneDSet& segments, const OneDSet& other) {
  return static_cast<int32_t>(std::ranges::count_if(segments, [&](const zqSegm& s) { return other & s; }));
}

}  // namespace

bool zqUnfinishedTable::OpenTableExtendsPrevTable(std::span<zqBeam* const> beams, const zqRect& pageRect,
                                                  std::vector<zqBeam>& closing) const {
  const int32_t pageHead = pageRect.Height() / 10;
  int64_t count = 0, levelPercent = 0;
  zqRect around;
  zqHistogram heights;
  for (const zqBeam* beam : beams) {
    if (!beam->vertical || !separs.Contains(beam->rect.XProj()) || beam->rect.top > pageHead) continue;
    ++count;
    levelPercent += int64_t{rect.YProj().OverlapSize(beam->rect.YProj())} * 100 / rect.Height();
    around.Enclose(beam->rect);
    heights += beam->rect.YProj();
  }
  if (heights.Count() == 0 || (count * 100 / (numbCols - 1) + levelPercent / count) / 2 < 50) return false;

  const auto crosses = [&](const zqBeam* beam) {
    return beam->horizontal && RectsOverlap(around, beam->rect);
  };
  if (std::ranges::any_of(beams, crosses)) return true;
  zqSegm first, last;
  heights.GetMax(nullptr, &first, &last);
  for (const int32_t top : {first.start, last.end - 1}) {
    zqBeam& beam = closing.emplace_back();
    beam.type = zqBeamBuilt;
    beam.horizontal = true;
    beam.rect = zqRect(top, top + 1, rect.left, rect.right);
  }
  return true;
}

int32_t zqUnfinishedTable::IsCompatibleWithPrevPageTable(const zqTblPrototype& grid,
                                                         const zqRect& pageRect) const {
  const zqRect& outer = grid.outerRect;
  const int64_t widths = int64_t{outer.Width()} + rect.Width(),
                shared = outer.XProj().OverlapSize(rect.XProj());
  if (widths < pageRect.Width() || shared < cols.SumLength() / 2 || !NearBottom(rect, pageRect) ||
      !NearTop(outer, pageRect))
    return 0;

  OneDSet ownCols, ownSepars;
  for (int32_t col = 0; col < grid.GetNumbOfCols(); ++col) {
    zqRect column;
    grid.GetColRect(col, nullptr, &column, 0);
    ownCols += column.XProj();
  }
  ownCols.GetAllGaps(&ownSepars);
  const int64_t matches = CountOverlapping(ownSepars, separs) + CountOverlapping(separs, ownSepars);
  if (matches == 0) return 0;
  return zqClampCoord((shared * 200 / widths + matches * 100 / (ownCols.Count() + numbCols - 2)) / 2);
}

zqTableMemory::zqTableMemory() {
  const zqList* kept = FindGlobalKeeperList(zqKeeperDoc, kDocXmlTreeKeeper);
  zqXmlStore::GetXmlTreeFromKeeperList(kept, &m_tree, &m_text);
}

std::optional<zqUnfinishedTable> zqTableMemory::FindUnfinishedTables(int32_t pageNumber) const {
  const zqXmlStore* tables = m_tree ? m_tree->Item(1, "tables") : nullptr;
  if (!tables || pageNumber <= 0) return std::nullopt;
  for (auto item = tables->Items().rbegin(); item != tables->Items().rend(); ++item) {
    const zqXmlStore& entry = **item;
    if (!entry.Item(1, "pageNumb") || IntOf(entry, "pageNumb") >= pageNumber) continue;
    if (IntOf(entry, "pageNumb") < pageNumber - 1) break;
    const int32_t degrees = IntOf(entry, "orient");
    const zqXmlStore* atFoot = entry.Item(1, "onBotOfPage");
    if (degrees == 0 && atFoot && atFoot->Boolean()) return GrabXmlTableParams(entry);
  }
  return std::nullopt;
}

void zqTableMemory::UpdateXMLTree(zqCSO& page, int32_t pageNumber, const zqTblPrototype& grid) {
  if (!m_tree || m_tree->Type() != zqXmlContainer) return;
  zqXmlStore* tables = m_tree->Item(1, "tables");
  if (tables && tables->Type() != zqXmlContainer) *tables = zqXmlStore("tables", zqXmlContainer);
  zqXmlStore& entry = AddContainer(tables ? *tables : AddContainer(*m_tree, "tables"), "table");
  const auto add = [&entry](const char* tag, auto... value) {
    entry.Add(std::make_unique<zqXmlStore>(tag, value...));
  };

  const zqTblStructParams params = CalcTblStructParams(&page, grid);
  add("pageNumb", pageNumber);
  add("orient", int32_t{0});
  add("numbCols", params.cols);
  if (params.onPageTop || NearTop(grid.outerRect, VisibleRectOf(page))) add("onTopOfPage", true);
  if (params.onPageBottom || NearBottom(grid.outerRect, VisibleRectOf(page))) add("onBotOfPage", true);
  add("tblWithBrdrs");
  entry.AddRect(grid.outerRect);
  add("tblWithoutBrdrs");
  entry.AddRect(grid.innerRect);
  add("colWithoutBrdrs");
  for (int32_t col = 0; col < params.cols; ++col) {
    zqRect column;
    grid.GetColRect(col, nullptr, &column, 0);
    entry.AddRect(column);
  }
  m_changed = true;
}

void zqTableMemory::UpdateXMLKeeper() {
  if (!m_changed || !m_text) return;
  constexpr uint32_t kIndent = 4;
  const zqXmlStore* tree = m_tree.get();
  *m_text = "";
  zqXmlStore::Save(*m_text, 1, &tree, kIndent, 0, false);
  m_changed = false;
}
