#pragma once
#include <cstdint>
#include <optional>
#include <vector>

#include "ks/tables/white_space/analysis/picked_table.h"

// The head of a table, its body and its notes seldom have the same columns. Each is a block of rows.
namespace wst {

/// False when all rows follow the columns of the whole table.
bool ContainsBlocks(const zqPickedTable& table);
/// Whether the first row is the table's title, and no heading of its columns.
bool IsTitleLine(const zqPickedTable& table, zqRowBlock body);

/// Cuts the rows of a table into blocks. Each has at least one row.
class zqRowBlocks {
 public:
  explicit zqRowBlocks(const zqPickedTable& table);

  /// The first of those with the most columns; none unless one has two rows and two columns.
  std::optional<zqRowBlock> SeekTableBody() const;
  /// Grown downward from a row, and upward.
  zqRowBlock GetTableBlock(int32_t first) const;
  zqRowBlock GetHeaderBlock(int32_t last) const;

 private:
  /// A row that is about to join a block from below.
  struct Step {
    const OneDSet& block;  ///< the columns so far
    int32_t first, row;
    int32_t gapAbove, gapBelow;
    bool setOff;  ///< the gap above is wider than most
    bool sameForm;
  };

  bool EndsBeforeFittingRow(const Step& step) const;
  bool EndsBeforeOtherRow(const Step& step) const;
  bool NewColumnsBegin(const Step& step) const;
  bool PlainTextBegins(const Step& step) const;
  bool EndsAboveHeaderRow(const OneDSet& block, int32_t row, int32_t last) const;

  int32_t GapAbove(int32_t row) const;
  bool BelongOneYBlock(int32_t row) const;
  bool LinesUp(const OneDSet& cells, int32_t row) const;
  bool CheckForward(int32_t row, bool withLineUp) const;
  bool SidesWithRow(const OneDSet& block, int32_t row, int32_t beyond, zqRowBlock dashRows) const;
  bool BeDashOnlyColumn(const OneDSet& block, const OneDSet& cells, zqRowBlock rows) const;
  bool IsStopLine(const OneDSet& cells) const;

  const zqPickedTable& m_table;
  int32_t m_count;
  int32_t m_line;
  std::vector<OneDSet> m_cells;  ///< by row
  OneDSet m_yBlocks;             ///< the rows, joined over all but the wide gaps
};

}  // namespace wst
