/*
 * Stores records in keeper lists and searches them again: page layout and contents regions in
 * lists of the page, tables in one list of the document. A setter builds its record, opens the
 * list and hands the record over; when either step fails, the page carries the failure status.
 * Readers only look the lists up and go through their payloads, so what they find depends on which
 * setters have run before.
 */
#include "ks/tables/white_space/memory.h"

#include <algorithm>
#include <memory>

#include "ks/common/keeper_lists.h"
#include "ks/common/payloads.h"
#include "ks/tables/white_space/page_layout_info.h"

namespace wst {
namespace {

constexpr char kTableKeeper[] = "WSTableData";

const zqList* PageList(const zqWSTPage& page, const char* name) {
  return FindKeeperList(page.source, zqKeeperPage, name);
}

/// Null, and the page has failed, when the keeper refuses.
zqList* Opened(zqWSTPage& page, zqList* list, const char* failure) {
  // With null the setters skip Keep, and the record they have built is freed by its unique_ptr.
  if (list != nullptr) return list;
  page.failure = zqStatusNoObject;
  page.failureText = failure;
  return nullptr;
}
zqList* CreateNewInfoList(zqWSTPage& page, const char* name) {
  return Opened(page, OpenKeeperList(page.source, zqKeeperPage, name), "Cannot set page keeper");
}
zqList* CreateNewWSTableList(zqWSTPage& page) {
  return Opened(page, OpenGlobalKeeperList(zqKeeperDoc, kTableKeeper), "Cannot set doc keeper");
}

template <class Record>
void Keep(zqWSTPage& page, zqList& list, uint32_t key, std::unique_ptr<Record> record) {
  if (!list.Add(key, nullptr, record.release(), zqOwnedToo)) page.failure = zqStatusNoMemory;
}

}  // namespace

const zqPageLayoutInfo* GetPLInfo(const zqWSTPage& page) {
  const zqList* list = PageList(page, kPageLayoutKeeper);
  return list && list->Head() ? &PayloadOf<zqPageLayoutInfo>(list->Head()) : nullptr;
}

void SetPLInfo(zqWSTPage& page, bool tocPage, bool indexPage) {
  auto info = std::make_unique<zqPageLayoutInfo>();
  info->layoutRect = page.pageRect;
  info->tocPage = tocPage;
  info->indexPage = indexPage;
  if (zqList* list = CreateNewInfoList(page, kPageLayoutKeeper)) Keep(page, *list, 0, std::move(info));
}

bool GetTocRegionInfo(const zqWSTPage& page, const zqCSO& region) {
  const PayloadsOf<zqTocRegionInfo> noted(PageList(page, kTocRegionKeeper));
  return std::ranges::any_of(noted, [&](const zqTocRegionInfo& info) {
    return info.region == &region && info.serial == region.m_serial;
  });
}

void SetTocRegionInfo(zqWSTPage& page, zqCSO& region) {
  auto info = std::make_unique<zqTocRegionInfo>();
  info->region = &region;
  info->serial = region.m_serial;
  info->place = PlaceOf(region);
  if (zqList* list = CreateNewInfoList(page, kTocRegionKeeper)) Keep(page, *list, 0, std::move(info));
}

void AddWSTableData(zqWSTPage& page, const zqRect& table, const OneDSet& columns,
                    std::vector<std::wstring> lastLine) {
  auto data = std::make_unique<zqWStableData>();
  // The page number comes from zqKS; the page argument serves here only to take a failure.
  data->pageIndex = zqKS::PageIndex();
  data->tableRect = table;
  data->columns = columns;
  data->lastLine = std::move(lastLine);
  // Keys count from 1: with two tables in the list, the next one gets 3.
  if (zqList* list = CreateNewWSTableList(page)) Keep(page, *list, list->GetCount() + 1, std::move(data));
}

// Goes through the whole list, so of several matching records the one furthest back wins. Records
// without a last line are passed over.
const zqWStableData* TableAtEndOf(int32_t pageIndex) {
  const zqWStableData* last = nullptr;
  for (const zqWStableData& table :
       PayloadsOf<zqWStableData>(FindGlobalKeeperList(zqKeeperDoc, kTableKeeper)))
    if (!table.lastLine.empty() && table.pageIndex == pageIndex) last = &table;
  return last;
}

bool VerifyWithPrevPages(int32_t width, int32_t columnCount, int32_t pageIndex) {
  constexpr int32_t kSameWidth = 50;  // units
  const PayloadsOf<zqWStableData> tables(FindGlobalKeeperList(zqKeeperDoc, kTableKeeper));
  // Records with a last line are second notes of a table and are left out. For a width of 500 and
  // four columns, a table 450 to 550 units wide with three to five columns matches.
  return std::ranges::any_of(tables, [&](const zqWStableData& table) {
    return table.lastLine.empty() && (pageIndex < 1 || table.pageIndex == pageIndex) &&
           Apart(table.tableRect.Width(), width) <= kSameWidth &&
           Apart(table.columns.Count(), columnCount) < 2;
  });
}

}  // namespace wst
