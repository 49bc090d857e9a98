#pragma once
#include "ks/links/contents/toc_index.h"

struct zqTocPage;

/// "Find TOC Links": whether a page is one of a table of contents. If so, each entry becomes a paragraph
/// "TOCI" with containers for label, title, leader and page number. Its link goes to "TocLinkData", and the
/// entry itself to "TocStructureRawData", a zqSubDblList of zqTocStructure.
///
/// It runs before the other link finders, and leaves them a zqColumnInfo also of the pages that it refuses.
class zqFindTOCKS : public zqTOCIndexKS {
 public:
  zqFindTOCKS(uint32_t onMask, uint32_t exceptMask) : zqTOCIndexKS(onMask, exceptMask) {}
  const char* Name() override { return "Find TOC Links"; }

 private:
  bool SearchPage(zqCSO& page) override;
  /// Makes entries of the rows in some blocks, or of the whole page without one.
  bool ReadContents(zqCSO& page, const std::vector<zqRect>& blocks);
  /// Judges the layout, and reads the entries if it passes. refused tells that it has not.
  bool CheckUpFields(zqTocPage& page, bool& refused);
  /// The blocks of contents on a page that may hold other text, too, as the search for tables has found them.
  std::vector<zqRect> KnownContents() const;
  /// Whether the search for tables has taken the page for contents, or the page before leads up to it.
  bool IsExpected() const;
  bool RetrievePrevTOCData() const;
  bool AddStructData(zqTocPage& page);
};
