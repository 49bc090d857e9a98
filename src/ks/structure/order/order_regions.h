#pragma once
#include <algorithm>
#include <utility>
#include <vector>

#include "engine/ks.h"
#include "foundation/rect.h"
#include "ks/common/directions.h"
#include "ks/structure/order/order_frame.h"

/// Where on the page a block is read.
enum zqOrderZone : int32_t {
  zqZoneLeading = 0,
  zqZoneHeader = 1,
  zqZoneBody = 2,
  zqZoneColumn = 3,
  zqZoneFooter = 7,
  zqZoneTrailing = 8,
};

/// A block of the page that waits for its place in the reading order: a region, a table or a figure.
///
/// Blocks that are known to follow each other are linked into a chain. Its first one, the head, stands for
/// the whole chain: only heads are compared, with the rectangle of all.
struct zqOrderElem {
  int32_t group = -1;
  int32_t zone = zqZoneBody;
  uint32_t type = 0;  ///< zqCSOType of the object
  zqCSO* object = nullptr;
  int32_t previous = -1;  ///< neighbours in the chain, as places in the array of elements
  int32_t next = -1;
  zqRect rect;
  int32_t combination = -1;  ///< of orientation and writing mode; 1 is that of the page
  int32_t column = -1;
  int32_t number = -1;        ///< that of the candidate or graphic element
  int32_t lineCount = 0;      ///< of a region
  int32_t fontHeight = 0;     ///< the largest in a region
  bool standAlone = true;     ///< is never drawn into a column
  int32_t figureText = -1;    ///< the number of the figure that this region's text belongs to
  int32_t stackingLevel = 0;  ///< the lower, the more lies below it

  bool IsHead() const { return previous < 0; }
  /// Neither read before all others nor after them.
  bool IsInside() const { return zone != zqZoneLeading && zone != zqZoneTrailing; }
};

/// "Order Regions" puts the blocks that "Find Regions" has made into reading order: regions, tables and
/// figures become siblings in the order in which a person reads them.
///
/// A sheet may show two pages of a book (facing_pages.h). Folds and headlines may divide the page
/// (page_parts.h). Where text from below the end of columns is read before text from above it, these are read
/// apart (page_sections.h). The blocks of each part are first grouped by zone, direction and column. Within
/// each group, then among all, two blocks are joined when one clearly follows the other; what is left is
/// sorted by its corners. A zqOrderFrame says which way that is on the page.
///
/// It takes the lists of "Find Regions" from their keepers, which nobody needs afterwards, and frees them.
class zqOrderRegions : public zqKS {
 public:
  zqOrderRegions(uint32_t onMask, uint32_t exceptMask);

  const char* Name() override { return "Order Regions"; }
  bool Process(zqCSO* page) override;

 private:
  friend class OrderRegionsTest;

  // --- The page (order_regions.cpp)

  using Blocks = std::vector<zqOrderElem>;

  bool ProcessPage(zqCSO* page);
  // The blocks of a sheet, of one of its pages, of a section and of what no panel holds, in reading order.
  std::vector<zqCSO*> ReadSheet(zqCSO* page, Blocks blocks);
  std::vector<zqCSO*> ReadPage(zqCSO* page, Blocks blocks, const zqRect& sheet);
  std::vector<zqCSO*> ReadWithPanels(zqCSO* page, Blocks& blocks, const zqRect& sheet);
  std::vector<zqCSO*> ReadParts(zqCSO* page, const Blocks& blocks, const zqRect& sheet);
  void InitPage(zqCSO* page);
  int32_t SetGroupType(int32_t headerFooter, int32_t column);
  /// What stands below text of the page is no head, and what stands above some is no foot.
  void SetHeadsAndFeetRight();
  void PutCaptionIntoColumn(zqOrderElem& foot);
  void ReleasePage();
  void EvaluatePageOrientAndMode(zqCSO* page);
  bool ForceDominantCombination(const zqOrderElem& element) const;
  bool IsElemDominant(const zqOrderElem& element) const;
  int16_t CalcOrder(zqCSO* page);
  int32_t CountGroupEntries(int32_t group) const;
  void CalcOrientAndMode(int32_t group);
  static void MakeSiblings(const std::vector<zqCSO*>& order);

  // --- Groups (order_groups.cpp)

  void MakeGroups(zqCSO* page);
  void SortIntoGroups();
  int64_t OrderVal(const zqOrderElem& element) const;
  int CompareGroupElems(const zqOrderElem& a, const zqOrderElem& b) const;
  /// Coloured blocks at the page's edges; each passes out how many elements lie on it.
  void FindSideBlocks(zqCSO* page, int32_t& startCount, int32_t& endCount, zqRect& start, zqRect& end) const;
  int32_t TestForEdgeBackgroundBlock(const zqRect& block, bool& atStart, bool& atEnd) const;
  /// Without a rectangle: for all that have no column yet.
  int32_t SetColNumbers(int32_t column, const zqRect* rect);
  int32_t ExtendColumns();
  int32_t ClosestTopElem(const zqRect& rect, const zqOrderElem& element) const;

  // --- Chains (order_chains.cpp)

  void MakeSeparList(zqCSO* page);
  /// A negative direction puts the chain of i first, another one that of j.
  void ConnectChains(int32_t i, int32_t j, int32_t direction);
  void MakeFactorList(int32_t group);
  /// False when the user has cancelled.
  bool MakeStrongConnections(zqCSO* page, int32_t group);
  /// Like ConnectChains; 0 when neither clearly follows the other. between is an element that may lie between
  /// them, and receives the one that does.
  int32_t StronglyConnectedPair(zqCSO* page, int32_t group, int32_t i, int32_t j, int32_t& between) const;
  bool ExtraneousRegion(int32_t i, int32_t j, int32_t group, int32_t& between) const;
  /// Whether nothing beside the two makes it doubtful that b follows a.
  bool SealedPair(regOverlapType relation, int32_t group, int32_t a, int32_t b) const;
  void OrderSpecialCases(int32_t group);
  bool IsAllGroups(int32_t group) const { return group == m_groupCount; }
  bool IsInCycle(const zqOrderElem& element, int32_t group) const {
    return element.IsHead() && (IsAllGroups(group) || element.group == group);
  }

  // --- Stacking, and the order of last resort (order_levels.cpp)

  void CalcYTolerance();
  /// Sorts the chains and links them. With rebuild these are all chains of the page, else those of the cycle.
  void EmergencyOrdering(bool rebuild);
  void ConnectOrderedFactors();
  int CompareFramesCorners(const zqOrderElem& a, const zqOrderElem& b) const;
  using Relations = std::vector<std::pair<int32_t, int32_t>>;  ///< an element, and one that is drawn over it
  void CalcZOrderLevels(zqCSO* page);
  void RaiseTitles();
  Relations MakeRelationList() const;
  int32_t MarkGenerations(const Relations& relations);

  zqOrderElem& Elem(int32_t i) { return m_elements[static_cast<size_t>(i)]; }
  const zqOrderElem& Elem(int32_t i) const { return m_elements[static_cast<size_t>(i)]; }
  int32_t ElemCount() const { return static_cast<int32_t>(m_elements.size()); }
  /// Columns are looked for side by side on the sheet as its text is turned, whatever the writing mode.
  zqAxes PageAxes() const { return AxesOf(m_dominantOrientation); }

  // All of it is about one page.
  std::vector<zqOrderElem> m_elements;
  std::vector<zqRect> m_separators;  ///< drawings that may part blocks
  std::vector<zqRect> m_rules, m_panels, m_bands;
  int16_t m_status = 0;
  std::vector<int32_t> m_chains;  ///< heads of the chains of the cycle
  int32_t m_first = -1;           ///< head of the final chain
  int32_t m_groupCount = 0;
  int32_t m_headerGroups = 0;
  int32_t m_footerGroups = 0;
  int32_t m_levelCount = 1;  ///< of stacking; 0 when elements lie over each other in a circle
  bool m_columnsAssigned = false;
  bool m_spread = false;  ///< two pages side by side
  int32_t m_dominantMode = -1;
  int32_t m_dominantOrientation = -1;
  int32_t m_orientation = 0;  ///< of the group in hand
  int32_t m_mode = 0;
  int32_t m_yTolerance = 0;
  zqOrderFrame m_pageFrame;
  zqOrderFrame m_frame;  ///< of the group in hand
};
