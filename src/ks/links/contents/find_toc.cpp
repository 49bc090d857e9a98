#include "ks/links/contents/find_toc.h"

#include <algorithm>
#include <cstdlib>

#include "foundation/win_ansi.h"
#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/payloads.h"
#include "ks/links/contents/entry_lines.h"
#include "ks/links/contents/entry_list.h"
#include "ks/links/contents/entry_reading.h"
#include "ks/links/contents/item_paragraphs.h"
#include "ks/links/contents/page_verdict.h"
#include "ks/tables/white_space/page_layout_info.h"
#include "model/cso.h"
#include "run/keeper_names.h"

using namespace links;

namespace {

/// Contents in two columns may have been taken for a table; any other page with a table has none.
bool HasRealTable(const zqTocPage& page) {
  constexpr int32_t kLeastLeaders = 15;
  if (!page.cso.HasDescendentsOfType(zqTypeTable)) return false;
  int32_t columns = 0, leaders = 0;
  page.PreCheckColumns(columns, leaders);
  return columns != 2 || leaders < kLeastLeaders;
}

/// The value that so many quarters of all do not exceed; zero for none.
int32_t Quartile(std::vector<int32_t> values, int32_t quarters) {
  if (values.empty()) return 0;
  const auto found = values.begin() + quarters * std::ssize(values) / 4;
  std::ranges::nth_element(values, found);
  return *found;
}

/// Drawings and headings may stand between some rows, and a page number far below.
void MeasureRows(const zqTocPage& page, zqColumnInfo& info) {
  std::vector<int32_t> lengths, steps;
  for (const zqOneTxLine& row : page.lineMatrix) {
    lengths.push_back(page.horizontalPage ? row.rect.Width() : row.rect.Height());
    if (&row != &page.lineMatrix.front()) steps.push_back(std::abs(row.position - (&row)[-1].position));
  }
  info.lineCount = page.LineCount();
  info.lineLength = Quartile(lengths, 3);
  info.lineStep = Quartile(steps, 1);
}

/// Whether the rows outside of the known contents end in page numbers, too, as often as those of contents do.
bool AreAlsoBeyond(const zqTocPage& page, const std::vector<zqRect>& blocks) {
  constexpr std::ptrdiff_t kRowsPerNumber = 3;
  const auto isBeyond = [&blocks](const auto& row) {
    return std::ranges::none_of(blocks, [&](const zqRect& block) { return RectsOverlap(block, row.rect); });
  };
  return kRowsPerNumber * std::ranges::count_if(page.links, isBeyond) >=
         std::ranges::count_if(page.lineMatrix, isBeyond);
}

}  // namespace

bool zqFindTOCKS::SearchPage(zqCSO& cso) {
  std::vector<zqRect> blocks = KnownContents();
  const bool sideBySide = std::ranges::any_of(blocks, [&](const zqRect& block) {
    return std::ranges::any_of(blocks, [&](const zqRect& other) {
      return &other != &block && segm::Overlap(other.YProj(), block.YProj());
    });
  });
  if (!sideBySide) std::ranges::sort(blocks, {}, &zqRect::top);
  if (blocks.empty() || sideBySide) return ReadContents(cso, blocks);
  // When all of the page is contents, a block may be only a part of them.
  if (!ReadContents(cso, {})) return false;
  if (GetError(nullptr) != zqStatusNothingToDo) return true;
  m_links.clear();
  SetError(zqStatusOK);
  return ReadContents(cso, blocks);
}

bool zqFindTOCKS::ReadContents(zqCSO& cso, const std::vector<zqRect>& blocks) {
  zqTocPage page(cso, *this, m_links);
  page.columns = blocks;
  if (!page.pageRect.IsValid() || (blocks.empty() && HasRealTable(page)))
    return SetError(zqStatusNothingToDo);
  page.manyFigures = cso.NumDescendentsOfType(zqTypeFigure) > 1;
  bool refused = true;
  if (!CheckUpFields(page, refused)) return false;
  if (refused || m_links.empty() || !IsTOC(page, !blocks.empty() || IsExpected()))
    return SetError(zqStatusNothingToDo);
  if (const auto known = KnownContents(); blocks.empty() && !known.empty() && !AreAlsoBeyond(page, known))
    return SetError(zqStatusNothingToDo);

  if (!AddLinkData(zqKeeperDoc, kTocLinkDataKeeper, m_links) ||
      !AddLinkData(zqKeeperPage, kTocItemsOnThisPageKeeper, m_links))
    return false;
  MarkParagraphsAsFormatted();
  if (!page.dotLeaders && IsRepeatLabel(page)) return true;

  MergeTocItems(page);
  DeleteFalseTocItems(page);
  DeleteItemsOfText(page);
  if (page.columns.size() > 1) DeleteMultiColFalseTocItems(page);
  DoTocItems(page);
  MakeItemParagraphs(page);
  FilterOut(page);
  return AddStructData(page) && SaveTocIndexPageNumbers(PageIndex(), zqContentsPage);
}

bool zqFindTOCKS::CheckUpFields(zqTocPage& page, bool& refused) {
  const bool areKnown = !page.columns.empty();
  areKnown ? page.AlignTLines(page.columns) : page.AlignTLines();
  bool arabicNumbers = false;
  zqColumnInfo info;
  info.layoutOk = PreCheckPageLayout(page, arabicNumbers);
  // An outline without page numbers keeps its line breaks, and that is all.
  if (!info.layoutOk && PreCheckTocID(page) && CheckTOCFormat(page)) MarkParagraphsAsFormatted();
  const bool inColumns = areKnown || page.FindColumn(page.columns);
  info.columnCount = static_cast<int32_t>(page.columns.size());
  MeasureRows(page, info);
  info.rect = page.pageRect;
  info.dotLeaders = page.dotLeaders;
  if (!SetColumnInfo(info)) return false;

  if (!info.layoutOk) return true;
  if (inColumns) {
    if (!page.dotLeaders && !areKnown && !(info.columnCount == 2 && arabicNumbers)) return true;
    if (!areKnown) page.AlignTLines(page.columns);
  }
  // Lists of numbers are the mark of an index.
  refused = PickUpNumber(page) >= 2;
  DropYearsOfTitles(page);
  return true;
}

std::vector<zqRect> zqFindTOCKS::KnownContents() const {
  std::vector<zqRect> blocks;
  for (const auto& info :
       PayloadsOf<zqTocRegionInfo>(FindKeeperList(*this, zqKeeperPage, kTocRegionKeeper))) {
    // Of a region that goes on below the contents in it, these would be read twice, and the text with them.
    const auto goesOn = [&place = info.place](const zqRect& block) {
      return block.Contains(place, 100) && block.bottom > place.bottom;
    };
    if (std::ranges::none_of(blocks, goesOn)) blocks.push_back(info.place);
  }
  return blocks;
}

bool zqFindTOCKS::IsExpected() const {
  const auto* const layout = static_cast<const zqPageLayoutInfo*>(FirstItem(kPageLayoutKeeper));
  return (layout != nullptr && (layout->tocPage || layout->indexPage)) || RetrievePrevTOCData();
}

bool zqFindTOCKS::RetrievePrevTOCData() const {
  const zqList* const list = FindKeeperList(*this, zqKeeperDoc, kTocLinkDataKeeper);
  if (m_links.empty() || list == nullptr || list->Tail() == nullptr) return false;
  const zqLink& last = *static_cast<const zqMyLink*>(list->Tail()->Private());
  const zqLink& first = m_links.front();
  return last.sourcePage + 1 == first.sourcePage &&
         static_cast<int>(last.label) <= static_cast<int>(first.label);
}

bool zqFindTOCKS::AddStructData(zqTocPage& page) {
  auto* list = static_cast<zqSubDblList*>(GetKeeper(zqKeeperDoc, kTocStructureRawDataKeeper));
  if (list == nullptr) {
    list = new zqSubDblList;
    if (!SetKeeper(zqKeeperDoc, kTocStructureRawDataKeeper, list, zqOwnedToo))
      return SetError(zqStatusNoObject, "Cannot set doc keeper");
  }
  for (zqTocStructure& entry : page.tocEntries) {
    // The wide title is kept where the other cannot tell one heading from the next.
    if (!page.farEastPage && entry.m_title.Find(zqNoNarrowForm) < 0) {
      entry.m_wlabel.Clear();
      entry.m_wtitle.Clear();
    }
    entry.m_entryIndex = static_cast<int32_t>(list->GetCount());
    list->Append(new zqTocStructure(entry));
  }
  return true;
}
