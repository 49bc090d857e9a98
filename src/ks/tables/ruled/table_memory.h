#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "foundation/onedset.h"
#include "foundation/xmlstore.h"
#include "ks/tables/ruled/struct_params.h"

/// A table that reached the foot of the page before, and may go on at the head of this one: often without a
/// top rule, or with nothing but the rules between its columns.
struct zqUnfinishedTable {
  /// Whether some of a page's lines are its column rules, going on. Where no horizontal line crosses them,
  /// closing receives two beams that close them above and below.
  bool OpenTableExtendsPrevTable(std::span<zqBeam* const> beams, const zqRect& pageRect,
                                 std::vector<zqBeam>& closing) const;
  /// How well a grid at the head of the page matches it in width and columns, 0 to 100.
  int32_t IsCompatibleWithPrevPageTable(const zqTblPrototype& grid, const zqRect& pageRect) const;

  zqRect rect;  ///< inside its border lines
  int32_t numbCols = 0;
  OneDSet cols;
  OneDSet separs;  ///< between them
};

/// The ruled tables of the last pages: the container "tables" of the document's layout memory, which the
/// global keeper "DocXmlTree" holds as text. "Find Frames" reads it at the start of a page, and saves what it
/// has added at the end. Without that keeper nothing is remembered.
class zqTableMemory {
 public:
  zqTableMemory();

  /// Only one with several columns can be told again.
  std::optional<zqUnfinishedTable> FindUnfinishedTables(int32_t pageNumber) const;
  void UpdateXMLTree(zqCSO& page, int32_t pageNumber, const zqTblPrototype& grid);
  void UpdateXMLKeeper();

 private:
  std::unique_ptr<zqXmlStore> m_tree;
  zqTmpStr<char>* m_text = nullptr;
  bool m_changed = false;
};
