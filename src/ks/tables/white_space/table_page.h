#pragma once
#include <cstdint>
#include <optional>
#include <unordered_set>
#include <vector>

#include "engine/ks.h"
#include "ks/common/object_cache.h"
#include "ks/tables/table_content.h"
#include "ks/tables/white_space/page_rules.h"

// Tables without rules. They are seen through projections: that of the text on the x axis gives the columns,
// that on the y axis the rows, and the gaps are the white space between cells.
//
// Three knowledge sources share the tools of this folder. Two look for such tables when a page is tagged:
// finder/ among regions that stand side by side, grouping/ inside regions and among those below each other.
// They make a table without rows, and leave its boundaries as separators among the page's beams. analysis/
// does only the latter, for a table that the user has picked.

/// The base of the three. One bit of the caller's options switches them all off.
class zqWSTUtil : public zqKS {
 public:
  zqWSTUtil(uint32_t onMask, uint32_t exceptMask);
  /// The document's text was recognised from scans, and stands less exactly.
  bool IsScanletDoc() const;
};

namespace wst {

inline zqRect PlaceOf(zqCSO& object) { return Tamed(VisibleRectOf(object)); }
/// Region finding numbers the regions that are the columns of a page.
bool IsNumbered(const zqCSO& object);
/// A region that region finding kept in one piece because it looked like a table.
bool IsTableLike(const zqCSO* object);

/// An object that may be gone when it is wanted: making a table deletes and cuts the regions around it.
struct zqHeldObject {
  zqHeldObject(zqCSO& object) : object(&object), serial(object.m_serial) {}

  zqCSO* object;
  uint32_t serial;
};

/// The objects of the page by kind and place, so that no rule walks the page for each region. Who changes the
/// tree, or a rectangle in it, says so.
class zqPageObjects {
 public:
  explicit zqPageObjects(zqCSO& page) : m_page(page) {}
  void Changed();

  /// Of regions, tables, figures and images, in the tree's order.
  std::vector<zqCSO*> Blocks(uint32_t kinds);
  /// Those that were found to be tables. The lines of a program have only their frame.
  std::vector<zqCSO*> Tables();
  /// Of those, and of drawings.
  std::vector<zqCSO*> Overlapping(const zqRect& area, uint32_t kinds);

  /// Null for an object that is no longer on the page.
  zqCSO* Find(const zqHeldObject& held);
  /// Those that still are.
  std::vector<zqCSO*> Find(const std::vector<zqHeldObject>& held);

 private:
  zqCSO& m_page;
  bool m_changed = false;
  std::optional<std::vector<zqCSO*>> m_blocks;
  std::optional<zqObjectCache> m_placedBlocks, m_placedDrawings;
  std::unordered_set<const zqCSO*> m_present;
};

/// A group of regions that may be one table.
struct zqWSTRegion {
  zqRect rect;
  std::vector<zqHeldObject> objects;

  void Add(zqCSO& object);
};

/// What a script may ask of a table. No rule is tuned to these yet.
struct zqWSTParameters {
  int32_t minColumns = 3;
  int32_t minRows = 4;
  bool allowSparse = false;
};
zqWSTParameters GetWSTParameters(const zqKS& source);

/// What a knowledge source knows of one page, in one loop over its layers.
struct zqWSTPage {
  zqWSTPage(zqWSTUtil& source, zqCSO& page);
  /// What Process answers. An odd page is no failure: only lost memory is.
  bool Finish();

  zqWSTUtil& source;
  zqCSO& cso;
  zqPageObjects objects;
  zqPageRules rules;

  zqRect pageRect;  ///< around the content
  bool farEastPage;
  bool scanletDoc;
  zqWSTParameters parameters;

  /// The regions, by their serials, that hold none: lists side by side, running heads and feet.
  std::unordered_set<uint32_t> noTables;
  std::vector<zqWSTRegion> regionMatrix;
  OneDSet regionXCoverage;          ///< the columns of the page, as its regions show them
  bool hasNumberedRegions = false;  ///< among the regions in question

  int16_t failure = zqStatusOK;
  const char* failureText = nullptr;
};

/// Around the regions, tables and pictures; without any, its top lies below its bottom.
zqRect GetPageRect(zqCSO& page);
/// Whether the object shares a group with another.
bool FindRegionInArray(const zqWSTPage& page, const zqCSO& object);

}  // namespace wst
