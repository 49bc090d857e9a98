/*
 * Applies the layout learned from neighbouring pages to the current one. The record supplies
 * separators, and ColumnsBetween turns those that the page confirms with its own into columns. For
 * heads and feet the record only tells whether the page belongs to a pattern; the rectangles come
 * from the measurements in the ring of zqDocEnvironment, which must therefore still hold this
 * page.
 */
#include "ks/regions/layout_memory/learned_layout.h"

#include "foundation/xmlstore.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/columns/page_bands.h"
#include "ks/regions/layout_memory/doc_environment.h"
#include "ks/regions/layout_memory/layout_record.h"
#include "model/cso.h"

namespace {

// Cuts the extent of the text at the confirmed gutters. Text from 0 to 1000 with one gutter from
// 480 to 520 gives the columns 0 to 480 and 520 to 1000; without any confirmed gutter there are no
// columns, rather than one.
std::vector<zqRect> ColumnsBetween(const zqRegionPage& page, const std::vector<zqRect>& separators) {
  const zqAxes axes = AxesOf(page.pageOrientation);
  std::vector<zqSegm> gutters;
  for (const zqRect& learned : separators) {
    const auto own = std::ranges::find_if(
        page.pageSeparators, [&](const zqColSepar& s) { return RectsOverlap(s.Rect(), learned); });
    // One gutter fewer than docColumns has places, because n gutters make up to n + 1 columns and
    // GetDocEnvironment copies them there without another check.
    if (own != page.pageSeparators.end() && gutters.size() + 1 < page.docColumns.size())
      gutters.push_back(segm::Common(axes.Column(learned), own->position));
  }
  std::vector<zqRect> columns;
  if (gutters.empty()) return columns;
  // The record has the surest first, which need not be the first on the page.
  std::ranges::stable_sort(gutters, {}, &zqSegm::start);
  const zqSegm text = axes.Column(page.textRect);
  // An empty gutter at the end of the text closes the last column.
  gutters.emplace_back(text.end, text.end);
  int32_t start = text.start;
  for (const zqSegm& gutter : gutters) {
    const zqRect column = axes.Rect({start, gutter.start}, axes.Flow(page.textRect));
    if (column.IsValid()) columns.push_back(column);
    // Where gutters overlap, the start must not move back into one already passed.
    start = std::max(start, gutter.end);
  }
  return columns;
}

}  // namespace

std::vector<zqRect> GetDocConsistentColumns(const zqRegionPage& page, const zqXmlStore* set) {
  const bool wantVertical = AxesOf(page.pageOrientation).horizontal;
  return ColumnsBetween(page, GetDocSeparsFromXmlTree(set, wantVertical));
}

std::vector<zqRect> GetDocColumns(const zqRegionPage& page, const zqXmlStore& record) {
  const zqXmlStore* layout = record.Item(1, "layout");
  if (layout == nullptr || !IsQuarterTurn(page.pageOrientation)) return {};
  const bool wantVertical = AxesOf(page.pageOrientation).horizontal;
  return ColumnsBetween(page, GetLayoutSeparsFromXmlTree(*layout, wantVertical));
}

void GetDocEnvironment(zqRegionPage& page) {
  if (!IsQuarterTurn(page.pageOrientation)) return;
  const std::unique_ptr<zqXmlStore> record = GetXmlTreeFromKeeper();
  if (record == nullptr) return;
  // Only when no page follows may a set that began earlier stand in for one that begins here.
  const bool lastPage = page.cso->Next() == nullptr;
  const std::vector<zqRect> columns =
      GetDocConsistentColumns(page, FindXmlSeparSet(*record, page.pageIndex, lastPage));
  page.docColumnCount = static_cast<int32_t>(columns.size());
  std::ranges::copy(columns, page.docColumns.begin());

  // The columns are already set at this point; a possible double page goes without head and foot
  // zones only.
  if (PossibleDoublePage(page, false)) return;
  const pageEnvGroup& group = zqDocEnvironment::PageGrpArr(zqDocEnvironment::CyclicIndex(page.pageIndex));
  if (FindPageContainerInXmlPattern(*record, page.pageIndex, zqHeaderPatternTag) != nullptr)
    page.headerZone = group.headerRect;
  if (FindPageContainerInXmlPattern(*record, page.pageIndex, zqFooterPatternTag) != nullptr)
    page.footerZone = group.footerRect;
}
