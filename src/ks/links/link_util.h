#pragma once
#include <cstdint>
#include <span>
#include <vector>

#include "engine/ks.h"
#include "ks/links/page_number_util.h"
#include "model/link_records.h"

// The link finders run when a page's paragraphs are final. Each leaves zqMyLink records in keeper lists,
// which "Combine Links" binds to each other when all pages are known:
//
//  - of the document: "TocLinkData", "PageNumberDef", "IndexLinkData", "FootNoteDefData", "FootNoteRefData",
//    "EndNoteDefData", "EndNoteRefData". Their records point to no objects, for the pages go.
//  - of the page: "TocItemsOnThisPage" and "FootNoteDefsOnThisPage" for the finders that follow, and
//    "URLEmailDef", whose links are written with the page.

/// What "Find TOC Links" found out about the layout of a page, whether it is a contents page or not. The
/// first item of the page keeper "PageColumnData"; a page with a table, or without text, mostly has none.
struct zqColumnInfo : zqSubClass {
  int32_t columnCount = 0;  ///< 0 for a single column
  int32_t lineCount = 0;    ///< rows over the whole width
  int32_t lineLength = 0;   ///< of the longer ones
  int32_t lineStep = 0;     ///< from one to the next, where they stand close; 0 for a single one
  zqRect rect;              ///< of the text
  bool layoutOk = false;    ///< many rows end in a number, as in contents and indexes
  bool dotLeaders = false;
};

/// The links of a keeper list, in their order. No list has none.
std::vector<zqLink*> zqLinksOf(const void* keeper);

/// The base of the link finders: the table of the links of one page, and the way from there into keepers.
class zqLinkUtilKS : public zqKS, public zqPageNumberUtil {
 public:
  using zqKS::zqKS;

  /// Starts with an empty table, and without the status that the search of another layer has left.
  bool Process(zqCSO* page) final;

  /// A link of the current page, with the kind name and the confidence of its type.
  static zqLink NewLink(zqLinkType type, const zqTmpStr<char>& label, const zqRect& rect);

 protected:
  virtual bool SearchPage(zqCSO& page) = 0;

  void AddLink(const zqLink& link) { m_links.push_back(link); }
  /// Appends copies to a keeper list, which is made when it is missing.
  bool AddLinkData(zqKeeperType scope, const char* name, std::span<const zqLink> links, bool global = false);

  bool SetColumnInfo(const zqColumnInfo& info);
  /// Null when the page has none.
  zqColumnInfo* GetColumnInfo() const;
  bool SaveTocIndexPageNumbers(int32_t pageIndex, zqTocIndexPageType type);
  /// The payload of the first item of a page keeper; null when there is none.
  void* FirstItem(const char* name) const;

  std::vector<zqLink> m_links;

 private:
  /// Null, and the error set, when there is none and none can be made.
  zqList* KeeperList(zqKeeperType scope, const char* name, bool global = false);
};
