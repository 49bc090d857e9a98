#pragma once
#include <cstdint>
#include <vector>

#include "ks/links/link_text.h"

/// One row of text: the lines that stand side by side.
struct zqOneTxLine {
  int32_t position = 0;  ///< the middle of the first line, across the line
  int32_t extent = 0;    ///< of the first line, across the line
  zqRect rect;
  links::Text text;                ///< of all its lines, with nothing between them
  zqTextLine* textLine = nullptr;  ///< the first
  links::Font font;                ///< in which the first line begins
};

/// The paragraph text of one page, measured, and on demand read row by row and column by column. A link
/// finder makes one for the page in its hand.
struct zqPageRows {
  /// Measures the page. Without upright paragraph text pageRect is not valid.
  explicit zqPageRows(zqCSO& page);

  int32_t LineCount() const { return static_cast<int32_t>(lineMatrix.size()); }

  /// The rows of the whole page, in reading direction.
  void AlignTLines();
  /// The rows of one area after the other.
  void AlignTLines(const std::vector<zqRect>& areas);

  /// The columns of the text, without its head and foot. False for a single one.
  bool FindColumn(std::vector<zqRect>& columns) const;
  /// Counts the columns of all lines, and the lines with a dot leader. False for a single column.
  bool PreCheckColumns(int32_t& columnCount, int32_t& dotLineCount) const;

  zqCSO& cso;
  bool farEastPage;
  bool horizontalPage = true;  ///< false when most lines of a far-east page are vertical
  zqRect pageRect;             ///< of the upright lines in paragraphs
  std::vector<zqOneTxLine> lineMatrix;

 private:
  void GetPageRect();
  /// pageRect, less a number alone in the last row: the page's own, which may stand far below a short text.
  zqRect RectWithoutNumber() const;
  bool IsVertical() const;
  std::vector<zqTextLine*> ColumnLines() const;
};
