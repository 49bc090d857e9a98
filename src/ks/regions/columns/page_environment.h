#pragma once
#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "foundation/histogram.h"
#include "foundation/onedset.h"
#include "foundation/rect.h"
#include "foundation/status.h"
#include "ks/regions/columns/column_separator.h"
#include "ks/regions/text_line_record.h"

class zqCSO;
class zqList;

/// What one page tells about the layout of its document: its lines, where they lie side by side and one below
/// the other, and the gaps between its columns. Kept for some pages, which are then compared.
struct pageEnvGroup {
  void Init() { *this = pageEnvGroup(); }
  /// Forgets the lines and what was measured of them, not the separators and the running heads.
  void ClearText();
  /// Gives back the memory of the lines, profiles and bands.
  void ReleaseMem();

  int32_t pageNumber = -1;
  zqRect pageRect;
  zqRect textRect;
  std::vector<zqRect> lines;  ///< their frames only, for a group outlasts the objects of its page
  int32_t minLineSize = 0;    ///< across the line
  int32_t avgLineSize = 0;
  int32_t maxLineSize = 0;
  int32_t dominantWritingMode = -1;
  int32_t dominantOrientation = -1;
  zqHistogram lineProfile;    ///< how many lines there are at each place across them
  zqHistogram columnProfile;  ///< and along them
  OneDSet lineBands;          ///< where there are any
  OneDSet columnBands;
  std::vector<zqColSepar> separs;
  // How alike the running head is to that of another page, and where it stands.
  int32_t headerScore = 0;
  zqRect headerRect;
  int32_t footerScore = 0;
  zqRect footerRect;
};

/// Measures a page for its layout, for "Find Regions" and for what is learned from page to page.
///
/// "Evaluate Environment" uses one to fill the groups of its pages: Init, the page's number and ruling lines,
/// CollectPageInfo, ReleasePage. What needs no page in hand is static.
class zqPageEnvironment {
 public:
  void Init() { Clear(); }
  /// Forgets the page, except the profiles of its ruling lines.
  void Clear();
  void ReleasePage();
  /// Measures the text of a page and finds its separators. A few lines make no profile.
  int16_t CollectPageInfo(zqCSO* page, pageEnvGroup& group);

  /// The objects of these kinds that lie wholly on the page, directly or in a table.
  static size_t CountTextLines(zqCSO* page, uint32_t typeMask);
  /// Gives each of them a record; refuses when there are no records, or not just enough. Fonts take time.
  static int16_t FillTextLineArray(zqCSO* page, uint32_t typeMask, std::span<zqTxtLn> lines, bool withFont);
  /// Where the ruling lines of one direction are, on one axis: as a profile, and as a set. Either may be
  /// null. An unset rectangle takes every line.
  static int16_t ProjectRulingLines(const zqList* beams, bool vertical, bool yProjection,
                                    const zqRect& within, zqHistogram* histogram, OneDSet* set);
  static int16_t OrthogLinesHistogram(const zqList* beams, bool vertical, bool yProjection,
                                      const zqRect& within, zqHistogram& histogram) {
    return ProjectRulingLines(beams, vertical, yProjection, within, &histogram, nullptr);
  }

  /// The separators that speak for a page: the surest first, then others that come near it.
  static std::vector<zqColSepar> GetPageSepars(const pageEnvGroup& group, size_t maxCount);
  /// The first of the highest among so many counts, -1 when all are 0.
  template <size_t N>
  static int32_t IndexOfMost(const std::array<int32_t, N>& counts, size_t among = N) {
    const auto most = std::max_element(counts.begin(), counts.begin() + among);
    return *most > 0 ? static_cast<int32_t>(most - counts.begin()) : -1;
  }
  /// Counts the lines that lie wholly in an area, and passes out where they are.
  static int32_t TextElemsInsideRect(const std::vector<zqRect>& lines, const zqRect& area, zqRect* out);

  const zqList* m_rulingLines = nullptr;  ///< known of the current page only

 private:
  int16_t EvalTextElems(zqCSO* page, pageEnvGroup& group);
  void MeasureLine(const zqTxtLn& line, const zqRect& frame, int64_t& sumOfSizes);
  int16_t MakeDominantTextHistograms(pageEnvGroup& group) const;
  int16_t FindPageSeparCandidates(pageEnvGroup& group);

  zqRect m_pageRect;
  zqRect m_textRect;
  int32_t m_minLineSize = 0;
  int32_t m_avgLineSize = 0;
  int32_t m_maxLineSize = 0;
  int32_t m_dominantWritingMode = -1;
  int32_t m_dominantOrientation = -1;
  zqHistogram m_vertRulesHist;
  std::array<int32_t, 12> m_writingModeCounts{};
  std::array<int32_t, 4> m_orientationCounts{};
};
