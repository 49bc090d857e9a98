/*
 * Judges by geometry whether regions side by side are text columns of a page rather than the
 * columns of one table. CanBeColumns projects the group onto the width of the page and weighs the
 * covered bands and the region widths against it, while BePartOfColumns compares the group with
 * the other blocks of the page. HaveLikeWidths looks at the widths alone. CanBeColumns reads
 * page.hasNumberedRegions, which has to be set for the group before the call.
 */
#include "ks/tables/white_space/finder/text_columns.h"

#include "ks/tables/white_space/cell_text.h"
#include "ks/tables/white_space/segments.h"
#include "ks/tables/white_space/verdict.h"

namespace wst {
namespace {

constexpr size_t kMostColumns = 4;
constexpr int32_t kWideText = 1000;  // units; running text is wider

struct RegionWidths {
  explicit RegionWidths(std::span<zqCSO* const> regions) {
    for (zqCSO* region : regions) {
      narrowest = std::min(narrowest, PlaceOf(*region).Width());
      widest = std::max(widest, PlaceOf(*region).Width());
    }
  }
  int32_t narrowest = kUnmeasured, widest = 0;
};

/// Whether all lines of some band, but one at most, are the numbers of a list.
bool HasListColumn(const zqLineMatrix& matrix, const OneDSet& bands) {
  return std::ranges::any_of(bands, [&](const zqSegm& band) {
    int32_t others = 0;
    for (const zqWSTLine& row : matrix)
      for (const zqWSTText& line : row.lines)
        others += InColumn(line.rect, band) && KindOf(line.text, true) != zqTextKind::kLabel;
    // One line of another kind, such as a heading, is tolerated; a second rules the band out.
    return others < 2;
  });
}

/// For a group as wide as the page: whether its bands are equally wide, and no heading hides a further gap.
bool BandsAreAlike(const zqHistogram& hist, const OneDSet& bands) {
  constexpr int32_t kAlike = 220, kSameWidth = 100;  // units
  // Three bands from 900 to 1700 units pass, as 1800 exceeds 1700; from 850 to 1700 they fail.
  if (bands.Count() != 2) return bands.Count() < 2 || 2 * bands.MinSegmSize() > bands.MaxSegmSize();
  const auto spread = [](const OneDSet& set) { return set.MaxSegmSize() - set.MinSegmSize(); };
  const OneDSet stacked = StackedColumns(hist, 1);
  // More than two here means that the bands hid a gap.
  if (stacked.Count() != 2) return stacked.Count() < 2;
  if (spread(stacked) <= kSameWidth) return true;
  if (stacked.MinSegmSize() <= kWideText) return false;
  const OneDSet body = StackedColumns(hist, hist.GetMax() / 3);
  return body.Count() <= 2 && spread(body) <= kAlike;
}

}  // namespace

bool CanBeColumns(zqWSTPage& page, std::span<zqCSO* const> regions) {
  constexpr int32_t kNoMargin = 10, kJustified = 5, kSmallMargin = 200, kVeryRagged = 400, kWideMargin = 600,
                    kRagged = 200, kNarrowText = 1200, kSameWidth = 200, kTextColumn = 1300;  // units
  if (regions.size() > kMostColumns) return false;
  // Comes before the test for numbers, so captions need none. An empty group passes here too.
  if (std::ranges::all_of(regions, [&](zqCSO* region) { return HasBigFigureAbove(page, PlaceOf(*region)); }))
    return true;
  if (!page.hasNumberedRegions) return false;
  const zqTextBlock text = MapHist(regions);
  const OneDSet bands = Covered(text.xHist);
  const int32_t count = bands.Count();
  if (count == 0 || IsNumberTable(text.matrix, bands)) return false;

  const RegionWidths widths(regions);
  const int32_t spread = widths.widest - widths.narrowest, pageWidth = page.pageRect.Width();
  // With a spread of at most 1 on a page 6000 wide, two bands of size 4900 pass despite their
  // margin of 1100, since 24500 exceeds 24000; three such bands fail.
  const int32_t margin = Apart(bands.Size(), pageWidth);
  // Justified text is equally wide to the unit.
  if (spread <= 1 && count <= 4)
    return margin <= kNoMargin || (count == 2 && 5 * bands.Size() > 4 * pageWidth);
  if (spread <= kJustified && count >= 3) return HasListColumn(text.matrix, bands);
  // Ragged text fills the page.
  if ((margin < kSmallMargin && spread <= kVeryRagged) ||
      (margin < kWideMargin && spread < kRagged && widths.narrowest > kNarrowText))
    return BandsAreAlike(text.xHist, bands);

  const bool acrossAllColumns = count >= 3 && Apart(bands.Size(), page.regionXCoverage.Size()) < kSameWidth;
  // A spread of 0 or 1 was answered above, so 2 to 4 remain.
  const bool twoOfThem = count == 2 && spread <= 4 && widths.narrowest > kTextColumn;
  if (acrossAllColumns || twoOfThem)
    return CheckPossibleColumns(page, bands) || HasListColumn(text.matrix, bands);
  if (count != 2) return false;
  // Widths of 1100 and 2500 on a page 4800 wide qualify: 2500 exceeds 2200, and 5000 exceeds 4800.
  const bool sidebar =
      widths.widest > 2 * widths.narrowest && widths.narrowest > kWideText && 2 * widths.widest > pageWidth;
  return sidebar || HasListColumn(text.matrix, bands);
}

bool BePartOfColumns(zqWSTPage& page, std::span<zqCSO* const> regions) {
  constexpr int32_t kSameEdge = 10;  // units
  if (regions.size() > kMostColumns) return false;
  OneDSet columns;
  int32_t aligned = 0;
  for (zqCSO* other : page.objects.Blocks(zqTypeRegion | zqAnyDiagram | zqTypeImage)) {
    columns += PlaceOf(*other).XProj();
    // Counts pairs, and other members of the group count as well.
    for (zqCSO* region : regions)
      aligned += region != other && Apart(PlaceOf(*region).left, PlaceOf(*other).left) < kSameEdge;
  }
  return columns.Count() >= 2 && aligned >= 2 && std::ranges::any_of(regions, [&](zqCSO* region) {
           const zqRect own = PlaceOf(*region);
           // The region's own extent may be in the set, so the extra unit on both sides demands
           // that other blocks reach beyond it: 500 to 1500 needs 499 to 1501 covered.
           return columns.Contains(zqSegm(own.left - 1, own.right + 1));
         });
}

bool HaveLikeWidths(std::span<zqCSO* const> regions) {
  const RegionWidths widths(regions);
  // 700 and 1400 are alike, 700 and 1401 are not.
  return regions.size() > kMostColumns || widths.widest <= 2 * widths.narrowest;
}

}  // namespace wst
