/*
 * Carries the links of one page from the finder's own table into keeper lists, where later steps
 * pick them up. Process clears the table and the status and then hands the page to SearchPage of
 * the derived finder, which collects links and stores them through AddLinkData. The lists own
 * copies, so the table can be emptied for the next page without harm to them.
 */
#include "ks/links/link_util.h"

#include "ks/common/keeper_lists.h"
#include "ks/common/payloads.h"
#include "run/keeper_names.h"

namespace {

constexpr char kPageColumnDataKeeper[] = "PageColumnData";

}  // namespace

std::vector<zqLink*> zqLinksOf(const void* keeper) {
  std::vector<zqLink*> links;
  // The pointers lead to the payloads themselves, so a change through them changes the list's
  // record, and they hold only as long as the list keeps it.
  for (zqMyLink& link : PayloadsOf<zqMyLink>(static_cast<const zqList*>(keeper))) links.push_back(&link);
  return links;
}

bool zqLinkUtilKS::Process(zqCSO* page) {
  if (page == nullptr) return SetError(zqStatusNoObject);
  SetError(zqStatusOK);
  m_links.clear();
  return SearchPage(*page);
}

zqLink zqLinkUtilKS::NewLink(zqLinkType type, const zqTmpStr<char>& label, const zqRect& rect) {
  constexpr int32_t kUnsure = 10, kLikely = 90;  // confidence
  const bool footnote = type == zqLinkFootnoteRef || type == zqLinkFootnoteDef;
  const bool endnote = type == zqLinkEndnoteRef || type == zqLinkEndnoteDef;
  zqLink link;
  link.targetsPage = type == zqLinkContents || type == zqLinkPageNumber;
  // PageIndex counts from 0 and links from 1: index 0 becomes page 1.
  link.sourcePage = PageIndex() + 1;
  link.linkType = type;
  link.rect = rect;
  link.label = label;
  link.kindName = link.targetsPage ? "page" : footnote ? "FootNote" : endnote ? "EndNote" : "";
  // Notes get 10 and other types 90.
  link.confidence = footnote || endnote ? kUnsure : kLikely;
  return link;
}

zqList* zqLinkUtilKS::KeeperList(zqKeeperType scope, const char* name, bool global) {
  zqList* const list = global ? OpenGlobalKeeperList(scope, name) : OpenKeeperList(*this, scope, name);
  if (list != nullptr) return list;
  SetError(zqStatusNoObject, scope == zqKeeperDoc ? "Cannot set doc keeper" : "Cannot set page keeper");
  return nullptr;
}

bool zqLinkUtilKS::AddLinkData(zqKeeperType scope, const char* name, std::span<const zqLink> links,
                               bool global) {
  zqList* const list = KeeperList(scope, name, global);
  if (list == nullptr) return false;
  for (const zqLink& link : links) {
    auto* const copy = new zqMyLink(link);
    // GetPageData runs while the copy still has its text line, which is cleared right after.
    copy->GetPageData();
    copy->textLine = nullptr;
    // A failure here leaves the copies already appended in the list.
    if (!list->Append(list->GetCount(), nullptr, copy, zqOwnedToo)) return SetError(zqStatusNoMemory);
  }
  return true;
}

bool zqLinkUtilKS::SetColumnInfo(const zqColumnInfo& info) {
  zqList* const list = KeeperList(zqKeeperPage, kPageColumnDataKeeper);
  return list != nullptr &&
         (list->Append(0, nullptr, new zqColumnInfo(info), zqOwnedToo) || SetError(zqStatusNoMemory));
}

zqColumnInfo* zqLinkUtilKS::GetColumnInfo() const {
  return static_cast<zqColumnInfo*>(FirstItem(kPageColumnDataKeeper));
}

bool zqLinkUtilKS::SaveTocIndexPageNumbers(int32_t pageIndex, zqTocIndexPageType type) {
  zqList* const list = KeeperList(zqKeeperDoc, kTocIndexPageNumbersKeeper);
  return list != nullptr && (list->Append(0, nullptr, new zqTocIndexPageInfo(pageIndex, type), zqOwnedToo) ||
                             SetError(zqStatusNoMemory));
}

void* zqLinkUtilKS::FirstItem(const char* name) const {
  const zqList* const list = FindKeeperList(*this, zqKeeperPage, name);
  // The list keeps ownership of the payload. Its type is not checked, so the caller must cast to
  // what was stored under that name.
  return list != nullptr && list->Head() != nullptr ? list->Head()->Private() : nullptr;
}
