#pragma once
#include "ks/cleanup/pagination/doc_data.h"

/// On which pages something stands, by their index from 0.
enum zqPageParity : uint32_t { zqEvenPages = 1, zqOddPages = 2, zqAllPages = 3 };
inline zqPageParity zqParityOf(int32_t page) { return page % 2 == 0 ? zqEvenPages : zqOddPages; }

/// A place where many pages have a running head, a running foot or their number. "Find Pagination Artifacts"
/// makes it; the document keeper "ArtifactData" owns it, under a key of its edges and its pages.
struct zqArtTemplate : zqSubClass {
  static uint32_t Key(uint32_t edges, uint32_t parity) { return edges << 16 | parity; }
  static uint32_t EdgesOf(uint32_t key) { return key >> 16; }
  static bool IsOnPage(uint32_t key, int32_t page) { return (key & zqParityOf(page)) != 0; }
  /// More lines than a running head usually has: such a text must be the same, and in the very same place.
  static bool IsMultiLine(int32_t lines) { return lines > 2; }

  int32_t m_maxLines = 0;
  zqOrientation m_orientation = zqOrientUnknown;
  zqWritingMode m_writingMode = zqWriteUnknown;
  uint32_t m_location = 0;  ///< the key of all four sides, as it was found
  zqMatchDir m_match = zqMatchNone;
  zqRect m_rect;  ///< widened as far as the body of the pages
};

/// "Find Pagination Artifacts" looks, over the records of all pages, for texts that recur in one place near
/// an edge. The largest groups come first; one becomes a template when its texts look alike from page to
/// page, or when nearly every page has one.
class zqFindDocArtifacts : public zqDocData {
 public:
  zqFindDocArtifacts(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Find Pagination Artifacts"; }
  bool Process(zqCSO* document) override;

 private:
  /// Settles the edges of each template, and widens it.
  void FixupTemplates(const zqRect& page);
  bool CheckIfBetterDirection(const zqRect& page, const zqRect& rect, uint32_t& edges, zqMatchDir kind);
  void WidenTowardBody(zqArtTemplate& found, uint32_t key) const;
};
