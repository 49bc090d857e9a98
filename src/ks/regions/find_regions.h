#pragma once
#include <array>
#include <memory>
#include <utility>
#include <vector>

#include "engine/ks.h"
#include "foundation/histogram.h"
#include "foundation/onedset.h"
#include "foundation/rect.h"
#include "ks/regions/columns/column_separator.h"
#include "ks/regions/flows/text_flow.h"
#include "ks/regions/text_line_record.h"

class zqGraphicElem;
class zqRegCandidate;

/// "Find Regions" divides a page into text regions, figures, tables and what is only decoration, and moves
/// the page's lines and drawings under them. "Order Regions" then puts the results into reading order.
///
/// It works on records, not on the tree: an array of text lines, lists of region candidates and of graphic
/// elements. Only the last steps change the tree. The steps stand in one table in page_driver.cpp, with the
/// conditions under which they run; those that are not built yet stand there by name. The sources of the
/// class are split by subject.
///
/// A step answers a status and leaves it in m_status; later steps then look whether all is well.
class zqFindRegions : public zqKS {
 public:
  zqFindRegions(uint32_t onMask, uint32_t exceptMask);
  ~zqFindRegions() override;

  const char* Name() override { return "Find Regions"; }
  bool Process(zqCSO* page) override;

 private:
  friend class FindRegionsTest;

  struct Step;
  static const Step kSteps[];
  /// Whether the step of this name is built.
  static bool Has(const char* step);

  // --- The driver (page_driver.cpp)

  bool ProcessPage(zqCSO* page);
  bool Wanted(const Step& step) const;
  int16_t EndEmptyPage(zqCSO* page);
  int16_t TakeCandidatesAsTheyAre(zqCSO* page);

  // --- Set-up of the page (page_setup.cpp)

  int16_t InitPage(zqCSO* page);
  int16_t MakeTextLineArray(zqCSO* page);
  int16_t EvaluateLineArray();
  int32_t SmoothExtraneousText();
  int16_t GetPageInfo(zqCSO* page);
  int16_t CopyRulingLines();
  int16_t MeasureRulingLines();
  void OrientAnnotations();
  void InitPageParts();
  /// Writing modes from -1 to 11, orientations from -1 to 5, where -1 sums up all; null for others.
  zqUniformPart* GetPagePart(int32_t writingMode, int32_t orientation);
  zqUniformPart* GetPagePart(const zqRegCandidate& candidate);
  int16_t MakeHomogeneousParts(zqCSO* page);

  // --- Candidates from lines (candidates.cpp)

  /// Makes a candidate of the lines that the selector picks; null when there are none. attach gives it the
  /// lines. In the table list it is the selector's rectangle instead, and always takes its lines.
  int16_t MakeRegAndPutInList(zqCSO* page, zqList* list, zqTxtLnSelector& selector, zqRegCandidate** out,
                              bool attach);
  int16_t MakeNewRegion(const zqRect& rect, int32_t orientation, std::unique_ptr<zqRegCandidate>& out);
  int16_t AddRegToList(zqList* list, std::unique_ptr<zqRegCandidate> candidate);
  int16_t CalcRegProperties(zqCSO* page, zqRegCandidate& candidate, zqTxtLnSelector& selector);
  static int32_t CalcAlignment(const zqHistogram& histogram, int32_t total, int32_t* left, int32_t* right);
  /// Moves the lines of one candidate into another and disables it. The outlines are joined, by rectangle or
  /// as they touch.
  int16_t CombineRegns(zqCSO* page, zqRegCandidate& kept, zqRegCandidate& absorbed, bool asRect);
  int32_t SelectTxtLinesForReg(int32_t mark, const zqTxtLnSelector& selector, int32_t* first, int32_t* last,
                               zqRect* bounds);
  bool SelectTextlineFromArray(int32_t index, const zqTxtLnSelector& selector) const;
  int32_t CountSelectedTxtLines(const zqTxtLnSelector& selector, int64_t* area, int32_t* first,
                                int32_t* last) const;
  int32_t CountAttachedTxtLines(const zqGraphicElem& element) const;
  int16_t EvalSubregionYProjs(bool vertical, const zqTxtLnSelector& selector, OneDSet* out);
  int16_t MakeRegXHistogram(const zqRegCandidate& candidate, zqHistogram& histogram,
                            const zqTxtLnSelector* extra, int32_t number);
  int32_t AttachTextLinesToReg(int32_t number, const zqTxtLnSelector& selector);
  int32_t AttachTextLinesToFrameReg(int32_t number, const zqTxtLnSelector& selector);
  int32_t DetachTextLinesFromFrameReg(int32_t number);
  bool AreLinesHorizontal(const zqRegCandidate& candidate) const;
  static bool AreLinesHorizontal(int32_t orientation, int32_t writingMode);
  /// The picked lines, sorted by position.
  std::vector<tlRef> MakeTextLineRefs(const zqTxtLnSelector& selector) const;
  /// -1, 0 or 1. The first line says in which direction; turned lines go from left to right.
  static int CmpLines(const tlRef& a, const tlRef& b);
  /// The range of records that a selector names; false when there is nothing in it.
  bool RangeOf(const zqTxtLnSelector& selector, int32_t& first, int32_t& last) const;
  std::pair<int32_t, int32_t> RangeOrAll(const zqTxtLnSelector& selector) const;

  // --- What "Find Frames" has found (tables_and_frames.cpp)

  int16_t ExtractTables(zqCSO* page);
  /// Text in a frame becomes a framed region, which "InitializeComplexList" takes as it is when directions
  /// mix.
  int16_t InitFrames(zqCSO* page);
  int16_t MakeFramedRegion(zqCSO* page, const zqComplex& frame);
  /// A frame round all text of the page, which says nothing about its parts.
  bool IsPageFrame(const zqComplex& frame);
  /// Whether a frame holds lines of several directions. They count as lines of the most frequent one.
  bool MixedFramesExist() const;
  int16_t RenewPageParts(zqCSO* page);
  /// The extents along the lines of the main text, which is not in frames; its valleys part the columns.
  /// Passes out how many lines were taken, and how many the selector picks in any orientation; both may be
  /// null.
  int16_t MakeDominantTextXHist(const zqTxtLnSelector& selector, zqHistogram& histogram, int32_t* counted,
                                int32_t* all);

  // --- Heads and feet of pages (page_bands.cpp)

  int16_t SeparatePageHeaderFooter(zqCSO* page);
  /// Whether the sheet may show two facing pages; with separators, one of them must run down the middle.
  bool PossibleDoublePage(bool withSeparators) const;
  /// Where the columns of the page end: passes out the area of the separators, their ends, and a profile of
  /// those that are not sure, when most are not. True when some were cut short.
  bool CalcSeparatorsEnds(zqRect& bounds, zqHistogram& lowConfidence, zqSegm& ends) const;

  // --- The first candidates (complex_list.cpp)

  int16_t InitializeComplexList(zqCSO* page);
  int32_t CountHomogeneousParts(zqUniformPart** first, zqUniformPart** other);
  int16_t InitSeveralParts(zqCSO* page);
  int16_t AddPartRegion(zqCSO* page, zqTxtLnSelector& selector, zqRegCandidate** out);
  int16_t InitOrientedRegions(zqCSO* page, zqUniformPart& part);
  /// Whether the part's lines have an area for themselves; passes it out.
  bool IsContinuousRegion(const zqUniformPart& part, zqComplex& area);
  /// Cuts off what another part's rectangle takes, where that costs the part no line.
  bool EdgeRectRemoved(const zqUniformPart& part, zqComplex& area, const zqRect& rect);
  int16_t InitNonContinuousRegs(zqCSO* page, const zqUniformPart& part);
  int16_t CopyFramedRegsToComplexList(zqCSO* page, const zqUniformPart& part);
  int32_t MergeEmbeddedParts(zqCSO* page);
  bool ReconnectAdjacentParts(zqCSO* page);
  /// A single large slanted line over other text is a stamp and stands apart.
  int32_t ExtractStampLayers(zqCSO* page);

  // --- Results (hierarchy.cpp, confidence.cpp)

  int16_t CreateFinalList(zqCSO* page);
  void MoveRegToFinalList(zqListElement* element);
  int32_t MoveLayersToFinalList(zqList* list);
  int16_t FinishLayers(zqCSO* page);
  int16_t RenewHierarchy(zqCSO* page);
  int16_t CreateHierarchy(zqCSO* page);
  void ClearHierarchy();
  int16_t FindHierParents(zqCSO* page);
  void MakeHierLevels();
  int16_t MakeFiguresList(zqCSO* page);
  /// Candidates that are not disabled; an origin of 0 is any.
  static int32_t CountValidRegions(const zqList* list, int32_t* lineSum, bool withHeaderFooter,
                                   int32_t origin);
  /// -1 at the head of the page, 1 at its foot, in reading direction.
  int32_t InsideHeaderFooterMargin(const zqRect& rect) const;
  void MarkHeaderFooter(zqRegCandidate& candidate) const;
  int32_t EvalConfidenceReg(zqRegCandidate& candidate, int32_t regionCount) const;
  int32_t EvalStandardTextCapacity(int32_t regionCount) const;
  int32_t TextCapacityCompon(const zqRegCandidate& candidate, int32_t capacity) const;
  static int32_t ColumnCapacityCompon(const zqRegCandidate& candidate, int32_t capacity);
  int32_t EvalFigureOverlap(const zqRegCandidate& candidate) const;
  static int32_t EvalConfidenceFig(zqGraphicElem& element);

  // --- Into the tree (page_objects.cpp, page_clean_up.cpp)

  int16_t CreateEmptyCSOs(zqCSO* page);
  bool CreateRegion(zqCSO* page, zqRegCandidate& candidate);
  int16_t CreateFigure(zqCSO* page, zqGraphicElem& element);
  int16_t FillUpCSOs(zqCSO* page);
  int16_t GrowContainers(zqCSO* page);
  void MoveRegTextlinesIntoCSO(const zqRegCandidate& candidate, zqObjList<zqCSO>& objects) const;
  /// The kids of the page that lie in the outline by half, and the boxes that touch it.
  void SelectKidCSOs(zqCSO* page, const zqOutline& outline, int32_t orientation, uint32_t include,
                     uint32_t exclude, bool byRect, zqObjList<zqCSO>& objects) const;
  int16_t RemoveEmptyRegs(zqCSO* page);
  bool DissolveRegion(zqCSO* page, zqRegCandidate& candidate);
  int16_t PageCleanUp(zqCSO* page);
  int16_t MakeRegionOfStrays(zqCSO* page, zqObjList<zqCSO>& lines);
  /// The container that suits an object best, and how well: 100 when it lies in it. Null without a choice.
  zqCSO* FindBestParent(const std::vector<zqCSO*>& homes, zqCSO* object, int32_t* score) const;
  void ReleasePage();
  void RemoveDependentsFromList(zqList* list);

  // --- The page

  int32_t m_pageIndex = -1;
  int32_t m_docColumnCount = 0;  ///< columns that the document has on page after page
  std::array<zqRect, 6> m_docColumns;
  zqRect m_pageRect;
  bool m_portrait = true;
  int32_t m_orientationCount = 0;
  int32_t m_writingModeCount = 0;
  int32_t m_pagePartCount = 0;
  bool m_forceHorizontal = true;  ///< all text runs from left to right and down the page
  std::array<std::array<zqUniformPart, 7>, 13> m_pageParts;
  int32_t m_pageWritingMode = -1;  ///< that of most lines
  int32_t m_pageOrientation = -1;
  int32_t m_headerFooterMargin = 0;
  int32_t m_lightThreshold = 216;  ///< gray from which a colour counts as white
  bool m_lightPage = true;

  // Ruling lines of this layer, and where they are
  std::unique_ptr<zqList> m_rulingLines;  ///< of zqBeam
  zqHistogram m_horzRulesHist;            ///< along x
  zqHistogram m_vertRulesHist;            ///< along y
  OneDSet m_horzRulesX, m_horzRulesY, m_vertRulesX, m_vertRulesY;
  int32_t m_boxRuleCount = 0;

  // Text lines
  std::vector<zqTxtLn> m_lines;
  int32_t LineCount() const { return static_cast<int32_t>(m_lines.size()); }
  int32_t m_textLineCount = 0;
  int32_t m_annotLineCount = 0;
  int32_t m_tableLineCount = 0;  ///< in ruled tables
  int32_t m_minLineSize = 0;     ///< across the line
  int32_t m_maxLineSize = 0;
  int32_t m_avgLineSize = 0;
  int64_t m_lineArea = 0;
  // By orientation, the last for all others: as counted, and as the page parts have them.
  std::array<int32_t, 5> m_orientationLines{};
  std::array<int32_t, 5> m_partLines{};
  std::array<zqRect, 5> m_orientationRects;
  std::array<int32_t, 12> m_writingModeLines{};
  int32_t m_pageOrientationLines = 0;
  std::array<int32_t, 3> m_glyphClassLines{};  ///< Latin, far-east, right to left
  zqRect m_textRect;
  zqHistogram m_dominantTextHist;
  zqRect m_headerZone;  ///< where the document has its running heads and feet
  zqRect m_footerZone;
  int32_t m_charBulletCount = 0;
  int32_t m_graphBulletCount = 0;
  zqRect m_bulletExtent;
  OneDSet m_pagewideProjs;  ///< rules as wide as the page, across the lines

  // Candidates and elements. The lists own what is in them.
  using Candidates = std::unique_ptr<zqList>;
  Candidates m_complexList;  ///< candidates that are being worked on
  Candidates m_regionList;   ///< final ones; goes on as "InternRegList"
  Candidates m_tableList;    ///< ruled tables; "InternTblList"
  Candidates m_layerList;    ///< stamps
  Candidates m_framedList;   ///< text in frames
  Candidates m_flowList;
  Candidates m_backgroundList;
  Candidates m_graphicList;  ///< graphic elements
  Candidates m_figureList;   ///< those that became figures; "InternFigList"
  Candidates m_tablePrototypes;
  zqList* m_frameList = nullptr;  ///< what "Find Frames" left, as the next two
  zqList* m_highConfTables = nullptr;
  zqList* m_lowConfTables = nullptr;
  int32_t m_nextRegionNumber = 0;  ///< flows and frames are counted with the regions
  int32_t m_nextColumnNumber = 0;
  int32_t m_highestLevel = -1;
  bool m_resultsChanged = false;  ///< since the hierarchy was made

  // Separators between columns
  static constexpr int32_t kMinLinesInColumn = 4;
  std::vector<zqColSepar> m_pageSeparators;      ///< of the whole page
  std::vector<zqColSepar> m_completeSeparators;  ///< with borders and ends, for numbering the columns
  std::vector<zqColSepar> m_internalSeparators;  ///< of the candidate in hand
  std::vector<zqColSepar> m_regionSeparators;    ///< the same, one level further in
  int32_t m_spanningFigureCount = 0;

  // Graphics
  int32_t m_nextGraphicId = 0;
  int32_t m_graphicsComplexity = 0;
  int32_t m_inlineGraphicCount = 0;
  int32_t m_inlineThreshold = 50;

  flowSet m_candidateFlows;
  int16_t m_status = zqStatusOK;
  bool m_done = false;  ///< the driver has nothing more to do on this page
};
