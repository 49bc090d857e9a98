#include "ks/tables/white_space/side_by_side/blocks_beside.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "ks/common/arrows.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/order/cut_sentences.h"
#include "ks/tables/white_space/grouping/form_rows.h"
#include "ks/tables/white_space/lists_beside.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/side_by_side/texts_apart.h"
#include "ks/tables/white_space/verdict.h"
#include "ks/text/lines/hanging_number.h"

namespace wst {
namespace {

/// The columns of a band. Numbers that count its texts from the first to the last, as those of steps do, have
/// none of their own.
OneDSet ColumnsOf(const Band& band, int32_t columnGap) {
  const OneDSet columns = CombineSegments(band.cells, columnGap);
  const std::vector<Block> blocks = BlocksIn({&band, 1}, columns);
  OneDSet counted;
  int32_t before = 0;
  for (size_t i = 0; i + 1 < blocks.size(); i += 2) {
    const auto number = blocks[i].lines.size() == 1 ? zqHangingNumberOf(*blocks[i].lines[0]) : std::nullopt;
    if (!number || !number->alone || (i > 0 && number->value != before + 1)) return columns;
    before = number->value;
    counted += zqSegm(blocks[i].place.left, blocks[i + 1].place.right);
  }
  return blocks.size() > 2 && blocks.size() % 2 == 0 ? counted : columns;
}

/// The texts of a band that stand beside each other. Each has the room beside it, as high as the band is.
std::vector<Block> BlocksOf(const Band& band, int32_t columnGap) {
  const OneDSet columns = ColumnsOf(band, columnGap);
  std::vector<Block> blocks = BlocksIn({&band, 1}, columns);
  for (int32_t i = 0; i < std::ssize(blocks); ++i)
    blocks[i].place = RectOver(band.place.YProj(), columns.GetSegm(i));
  return blocks;
}

/// Texts side by side are read from the left, but not against the arrows between them.
void FollowArrows(std::vector<Block>& blocks, const std::vector<zqArrow>& arrows) {
  const auto leadsBack = [&](const Block& block, const Block& next) {
    return std::ranges::any_of(arrows, [&](const zqArrow& arrow) {
      const int32_t middle = segm::Middle({arrow.from.x, arrow.to.x});
      return arrow.to.x < arrow.from.x && arrow.to.y >= block.place.top && arrow.to.y < block.place.bottom &&
             segm::Middle(block.place.XProj()) < middle && middle < segm::Middle(next.place.XProj());
    });
  };
  if (std::ranges::adjacent_find(blocks, std::not_fn(leadsBack)) == blocks.end())
    std::ranges::reverse(blocks);
}

/// Whether texts side by side stand over the cells of a row, though far away.
bool AreOverCells(const Band& band, const Band& below) {
  int32_t over = 0;
  for (const zqSegm& text : band.cells)
    over += std::ranges::any_of(below.cells, [&](const zqSegm& cell) { return Overlap(text, cell); });
  return below.cells.Count() > 1 && over > 1 && below.place.top >= band.place.bottom &&
         GapBetween(band.place.YProj(), below.place.YProj()) < 2 * kFarthestLines * band.lineHeight;
}

/// The parts in which a region is to be read; none when it is to stay whole.
std::vector<zqRect> PartsOf(const zqWSTPage& page, Bands bands, const std::vector<zqArrow>& arrows,
                            const auto& isRow, const auto& isOverRow, bool tablesAreFound) {
  std::vector<zqRect> parts;
  bool cut = false, open = false;  // the last part takes in more
  for (size_t next = 0; next < bands.size();) {
    const Band& band = bands[next];
    size_t end = next;
    const bool goesOn = open && ShareColumns(bands[next - 1], band);
    std::vector<Block> blocks;
    for (const auto find : {SignaturesFrom, TellingTextsFrom})
      if (blocks.empty() && !goesOn) blocks = find(bands, end);
    if (blocks.empty() && tablesAreFound) blocks = SentencesFrom(bands, end = next);
    // Of recognised text the order tells nothing.
    if (blocks.empty() && !page.scanletDoc) {
      blocks = TablesWritten(bands.subspan(next));
      end = TakeBandsBelow(bands, next, blocks);
    }
    const auto areBlocks = [&](std::vector<Block> found, bool closely = false) {
      end = TakeBandsBelow(bands, next, found);
      const bool apart = tablesAreFound && AreOutOfStep(found);
      if (!AreNoCells(found, tablesAreFound, isOverRow(band)) ||
          (!apart && (isRow(band) || (closely && !AreCentred(found)))))
        return false;
      blocks = std::move(found);
      return true;
    };
    // Cells that are centred to each other may stand closer, and so may texts whose lines make no rows.
    if (!blocks.empty() || areBlocks(BlocksOf(band, GetTLThreshold(band.lineHeight))) ||
        (tablesAreFound && areBlocks(BlocksOf(band, band.lineHeight / 2), true)) ||
        (!page.scanletDoc && areBlocks(BlocksWritten(bands.subspan(next))))) {
      FollowArrows(blocks, arrows);
      for (const Block& block : blocks) parts.push_back(block.place);
      next = end;
      cut = true;
      open = false;
      continue;
    }
    if (!std::exchange(open, true)) parts.emplace_back();
    Grow(parts.back(), bands[next++].place);
  }
  return cut ? parts : std::vector<zqRect>();
}

/// No box stands amid a sentence that goes round it.
void PutBoxesBehindSentences(zqWSTPage& page, std::vector<zqCSO*> parts) {
  PutBoxesBehindTexts(parts, zqOrderFrame());
  ReadRoundBoxes(parts, zqOrderFrame());
  for (size_t i = 1; i < parts.size(); ++i) parts[i - 1]->InsertAfter(parts[i]);
  page.objects.Changed();
}

}  // namespace

void SeparateBlocksSideBySide(zqWSTPage& page, bool tablesAreFound) {
  struct Banded {
    zqCSO* region;
    std::vector<Band> bands;
    zqRect form{};  ///< from its first row with fields on: what stands beside these belongs to them
  };
  std::vector<Banded> regions;
  for (zqCSO* region : page.objects.Blocks(zqTypeRegion)) {
    regions.push_back({region, BandsOf(*region)});
    Banded& own = regions.back();
    for (zqCSO* field : FormFields(*region)) Grow(own.form, PlaceOf(*field));
    if (!own.form.IsValid()) continue;
    const auto first = std::ranges::find_if(own.bands, [&](const Band& band) {
      return band.place.bottom + kFarthestLines * band.lineHeight > own.form.top;
    });
    for (auto band = first; band != own.bands.end(); ++band) Grow(own.form, band->place);
    own.bands.erase(first, own.bands.end());
  }
  const auto isRow = [&](const Band& band) {
    return std::ranges::any_of(regions, [&](const Banded& one) {
      return std::ranges::any_of(
          one.bands, [&](const Band& other) { return &other != &band && ShareColumns(band, other); });
    });
  };
  const auto isOverRow = [&](const Band& band) {
    return std::ranges::any_of(regions, [&](const Banded& one) {
      return std::ranges::any_of(one.bands, [&](const Band& other) { return AreOverCells(band, other); });
    });
  };
  const std::vector<zqArrow> arrows = FindArrows(zqCollect(page.cso, zqAnyPath, zqTypeTable));
  for (const auto& [region, bands, form] : regions) {
    if (!tablesAreFound && AreListsSideBySide({&region, 1})) continue;
    std::vector<zqRect> parts = PartsOf(page, bands, arrows, isRow, isOverRow, tablesAreFound);
    if (!parts.empty() && form.IsValid()) parts.push_back(form);
    const std::vector<zqCSO*> made = CutUp(page, *region, parts);
    if (std::ranges::any_of(bands, &Band::goesRoundBox)) PutBoxesBehindSentences(page, made);
  }
}

}  // namespace wst
