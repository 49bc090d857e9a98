#pragma once
#include <vector>

#include "ks/cleanup/pagination/doc_data.h"

class zqArtifact;
class zqParagraph;

// The document pass works on the structure as it is loaded back from the file, which knows nothing of fonts,
// lines and places. So each page leaves records of its objects in document keepers, and the document pass
// gives them back to the objects, in their order.
//
//  - "ParagraphData" (zqPgPtrArray), "ListItemData" (zqLiPtrArray), "DiagramData" (zqDgmPtrArray): see
//    model/struct_data_records.h. Number 0 is no record, and later steps may empty a slot.
//  - "RegionData": a list of zqRegionData, numbered from 1.
//  - "DocArtifactData": a list of zqPageArt, by the edge that each lies along.

/// Where a page had a region.
struct zqRegionData : zqSubClass {
  zqRect m_rect;
  int32_t m_page = 0;
};

/// One page's share in a zqPageArt.
struct zqPageArtData {
  int32_t m_page = 0;
  zqTmpStr<char> m_text;
  zqTmpStr<wchar_t> m_unicode;
};

/// Running heads or feet that their pages have recognised by themselves, and that line up from page to page.
struct zqPageArt : zqSubClass {
  uint16_t m_confidence = 100;
  int32_t m_baseline = 0;  ///< of the first one
  zqWritingMode m_writingMode = zqWriteUnknown;
  zqOrientation m_orientation = zqOrientUnknown;
  uint32_t m_edges = 0;  ///< of all together, as the rectangle
  zqRect m_rect;
  std::vector<zqPageArtData> m_items;
};

/// "Store Paragraph Data": the records of a page's regions, paragraphs and list items.
class zqStoreParagraphData : public zqDocData {
 public:
  zqStoreParagraphData(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Store Paragraph Data"; }
  bool Process(zqCSO* page) override;

  static void GetParagraphData(zqParagraph& paragraph, zqPGData& record);
  static void GetListItemData(zqParagraph& item, zqLIData& record);
};

/// "Store Diagram Data": the records of a page's figures and tables, also of a difficult page.
class zqStoreDiagramData : public zqDocData {
 public:
  zqStoreDiagramData(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Store Diagram Data"; }
  bool Process(zqCSO* page) override;
};

/// "Store Artifact Data": the pagination artifacts of a page that have text.
class zqStoreArtifactData : public zqDocData {
 public:
  zqStoreArtifactData(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Store Artifact Data"; }
  bool Process(zqCSO* page) override;

 private:
  bool Store(zqArtifact& artifact, zqTextRun& first, zqList& groups);
};

// The next two match objects and records page by page, and need the page numbers that "Remove Structure" has
// just left in the scratch words. Where a page has more or fewer objects than records, none of them gets one,
// and the page counts as a difficult one.

/// "Retrieve Paragraph Data": each paragraph of the document gets its record's number, and its layout back.
class zqRetrieveParagraphData : public zqDocData {
 public:
  zqRetrieveParagraphData(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Retrieve Paragraph Data"; }
  bool Process(zqCSO* document) override;
};

/// "Retrieve Diagram Data": the same for figures and tables.
class zqRetrieveDiagramData : public zqDocData {
 public:
  zqRetrieveDiagramData(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Retrieve Diagram Data"; }
  bool Process(zqCSO* document) override;
};
