#include "ks/tables/white_space/finder/find_ws_table.h"

#include "ks/tables/white_space/finder/contents_page.h"
#include "ks/tables/white_space/finder/steps.h"
#include "ks/tables/white_space/memory.h"
#include "ks/tables/white_space/regions.h"

namespace wst {
namespace {

/// A figure that runs off the page, or a small ornament.
bool BeDecorativeFigure(const zqWSTPage& page, zqCSO& figure) {
  const zqRect own = PlaceOf(figure);
  return TouchesEdge(own, PlaceOf(page.cso)) ||
         (10 * own.Width() < page.pageRect.Width() && 20 * own.Height() < page.pageRect.Height());
}

/// In how many columns the page is set, without its head and foot.
int32_t CountPageColumns(zqWSTPage& page) {
  constexpr int32_t kTitle = 100;  // units
  const zqRect& content = page.pageRect;
  const int32_t eighth = content.Height() / 8;
  OneDSet columns;
  for (zqCSO* region : page.objects.Blocks(zqTypeRegion)) {
    const zqRect place = PlaceOf(*region);
    if (place.bottom > content.top + eighth + kTitle && place.top < content.bottom - eighth)
      columns += place.XProj();
  }
  return columns.Count();
}

zqPageKind CheckPageLayout(zqWSTPage& page) {
  const std::vector<zqCSO*> figures = page.objects.Blocks(zqTypeFigure);
  if (!figures.empty() &&
      std::ranges::none_of(figures, [&](zqCSO* one) { return BeDecorativeFigure(page, *one); }))
    return zqPageKind::kOrdinary;
  const zqPageKind kind =
      BeTocIndexPage(page, CollectTextLines(UprightLines(page.cso)), CountPageColumns(page));
  return kind == zqPageKind::kOrdinary && page.farEastPage && BeJapaneseIndexPage(page) ? zqPageKind::kIndex
                                                                                        : kind;
}

}  // namespace
}  // namespace wst

bool zqFindWSTableKS::Process(zqCSO* object) {
  using namespace wst;
  if (!object->IsOfType(zqTypePage)) return false;
  zqWSTPage page(*this, *object);
  page.parameters = GetWSTParameters(*this);
  page.pageRect = GetPageRect(*object);

  const zqPageKind kind = CheckPageLayout(page);
  SetPLInfo(page, kind == zqPageKind::kContents, kind == zqPageKind::kIndex);
  if (kind == zqPageKind::kOrdinary) {
    CheckExistingTables(page);
    if (page.scanletDoc) GrabSmallRegions(page);
    JoinColumnsOfSheets(page);
    JoinValuesToNames(page);
    side_by_side::MakeRegMatrix(page);
    side_by_side::CheckRegMatrix(page);
  }
  return page.Finish();
}
