#pragma once
#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

#include "foundation/histogram.h"
#include "foundation/onedset.h"
#include "foundation/rect.h"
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

  int32_t pageNumber = -1;
  zqRect pageRect;
  zqRect textRect;
  std::vector<zqRect> lines;  ///< their frames only, for a group outlasts the objects of its page
  int32_t minLineSize = 0;  ///< across the line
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
class zqPageEnvironment {
 public:
  /// A record for each object of these kinds that lies wholly on the page, directly or in a table. Fonts take
  /// time.
  static std::vector<zqTxtLn> MakeTextLineArray(zqCSO* page, uint32_t typeMask, bool withFont);
  /// Where the ruling lines of one direction are, on one axis: as a profile, and as a set. Either may be
  /// null. An unset rectangle takes every line.
  static int16_t ProjectRulingLines(const zqList* beams, bool vertical, bool yProjection,
                                    const zqRect& within, zqHistogram* histogram, OneDSet* set);

  /// Measures the text of a page and finds its separators. A few lines make no profile. rulingLines may be
  /// null.
  static int16_t CollectPageInfo(zqCSO* page, pageEnvGroup& group, const zqList* rulingLines = nullptr);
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

 private:
  static void EvalTextElems(zqCSO* page, pageEnvGroup& group);
  static int16_t MakeDominantTextHistograms(pageEnvGroup& group);
  static void FindPageSeparCandidates(pageEnvGroup& group, const zqList* rulingLines);
};
