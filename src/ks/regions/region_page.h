#pragma once
#include <array>
#include <memory>
#include <utility>
#include <vector>

#include "foundation/histogram.h"
#include "foundation/list.h"
#include "foundation/onedset.h"
#include "foundation/rect.h"
#include "foundation/status.h"
#include "ks/common/object_kinds.h"
#include "ks/regions/columns/column_separator.h"
#include "ks/regions/cuts/cut_point.h"
#include "ks/regions/cuts/gap_properties.h"
#include "ks/regions/flows/text_flow.h"
#include "ks/regions/text_line_record.h"

class zqGraphicElem;
class zqKS;
class zqRegCandidate;
struct zqRecordIndex;

/// All that "Find Regions" knows of the page in hand: an array of text lines, lists of region candidates and
/// of graphic elements, the separators between columns. The driver makes one for each page and layer, and the
/// families of functions in this folder and below work on it; only the last of them change the page's tree.
/// ReleasePage hands the results on to "Order Regions".
///
/// A step answers a status and leaves it in `status`; later steps then look whether all is well.
struct zqRegionPage {
  zqRegionPage(zqKS& source, zqCSO* cso) : source(source), cso(cso) {}

  zqKS& source;  ///< makes artifacts and keepers, and signs confidences
  zqCSO* cso;    ///< the page itself

  int32_t pageIndex = -1;
  int32_t docColumnCount = 0;  ///< columns that the document has on page after page
  std::array<zqRect, 6> docColumns;
  zqRect pageRect;
  bool portrait = true;
  int32_t orientationCount = 0;
  int32_t writingModeCount = 0;
  int32_t pagePartCount = 0;
  bool forceHorizontal = true;  ///< all text runs from left to right and down the page
  std::array<std::array<zqUniformPart, 7>, 13> pageParts;
  int32_t pageWritingMode = -1;  ///< that of most lines
  int32_t pageOrientation = -1;
  int32_t headerFooterMargin = 0;
  int32_t lightThreshold = zqWhiteLimit;  ///< gray from which a colour counts as white
  bool lightPage = true;

  // Ruling lines of this layer, and where they are
  std::unique_ptr<zqList> rulingLines;  ///< of zqBeam
  zqHistogram horzRulesHist;            ///< along x
  zqHistogram vertRulesHist;            ///< along y
  OneDSet horzRulesX, horzRulesY, vertRulesX, vertRulesY;

  // Text lines
  std::vector<zqTxtLn> lines;
  int32_t LineCount() const { return static_cast<int32_t>(lines.size()); }
  mutable std::shared_ptr<const zqRecordIndex> lineIndex;  ///< behind LinesNear
  int32_t textLineCount = 0;
  int32_t annotLineCount = 0;
  int32_t tableLineCount = 0;  ///< in ruled tables
  int32_t minLineSize = 0;     ///< across the line
  int32_t maxLineSize = 0;
  int32_t avgLineSize = 0;
  int64_t lineArea = 0;
  // By orientation, the last for all others: as counted, and as the page parts have them.
  std::array<int32_t, 5> orientationLines{};
  std::array<int32_t, 5> partLines{};
  std::array<zqRect, 5> orientationRects;
  std::array<int32_t, 12> writingModeLines{};
  std::array<int32_t, 3> glyphClassLines{};  ///< Latin, far-east, right to left
  zqRect textRect;
  zqHistogram dominantTextHist;
  zqRect headerZone;  ///< where the document has its running heads and feet
  zqRect footerZone;
  int32_t charBulletCount = 0;
  int32_t graphBulletCount = 0;
  zqRect bulletExtent;
  OneDSet pagewideProjs;  ///< rules as wide as the page, across the lines

  // Candidates and elements. The lists own what is in them.
  std::unique_ptr<zqList> complexList;  ///< candidates that are being worked on
  std::unique_ptr<zqList> regionList;   ///< final ones; goes on as "InternRegList"
  std::unique_ptr<zqList> tableList;    ///< ruled tables; "InternTblList"
  std::unique_ptr<zqList> layerList;    ///< stamps
  std::unique_ptr<zqList> framedList;   ///< text in frames
  std::unique_ptr<zqList> flowList;
  std::unique_ptr<zqList> backgroundList;
  std::unique_ptr<zqList> graphicList;  ///< graphic elements
  std::unique_ptr<zqList> figureList;   ///< those that became figures; "InternFigList"
  std::unique_ptr<zqList> tablePrototypes;
  zqList* frameList = nullptr;  ///< what "Find Frames" left, as the next two
  zqList* highConfTables = nullptr;
  zqList* lowConfTables = nullptr;
  int32_t nextRegionNumber = 0;  ///< flows and frames are counted with the regions
  int32_t nextColumnNumber = 0;
  int32_t highestLevel = -1;

  // Separators between columns
  static constexpr int32_t kMinLinesInColumn = 4;
  std::vector<zqColSepar> pageSeparators;      ///< of the whole page
  std::vector<zqColSepar> completeSeparators;  ///< with borders and ends, for numbering the columns
  std::vector<zqColSepar> internalSeparators;  ///< of the candidate in hand
  std::vector<zqColSepar> regionSeparators;    ///< the same, one level further in
  int32_t spanningFigureCount = 0;

  // Of the candidate that is being cut
  std::vector<txtProjProp> yGapProps;  ///< record i is row i and the gap before it
  std::vector<zqCutPoint> yCutPoints;  ///< between its rows
  std::vector<zqCutPoint> xCutPoints;  ///< between its columns

  // Graphics
  int32_t nextGraphicId = 0;
  int32_t graphicsComplexity = 0;  ///< 0, 3 or 5
  /// So many that shapes are coarsened.
  bool HasHeavyGraphics() const { return graphicsComplexity > 3; }
  static constexpr int32_t kUsualInlineThreshold = 50;
  int32_t inlineThreshold = kUsualInlineThreshold;  ///< the inlineScore from which a graphic stands in a line

  flowSet candidateFlows;
  int16_t status = zqStatusOK;
};
