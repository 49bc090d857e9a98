#pragma once
#include <cstdint>

#include "ks/cleanup/ruling_lines/area_text.h"
#include "ks/tables/grid/depot.h"

/// What a grid is like on its page: which sides are drawn, how much text it holds, and whether it touches the
/// head or the foot of the text. The ratings of a candidate and the search for unruled rows start from it.
struct zqTblStructParams {
  bool OpenTop() const { return topClosed != zqEdgeClosed; }
  bool OpenBottom() const { return bottomClosed != zqEdgeClosed; }
  bool OpenLeft() const { return leftClosed != zqEdgeClosed; }
  bool OpenRight() const { return rightClosed != zqEdgeClosed; }
  bool IsClosed() const { return !OpenTop() && !OpenBottom() && !OpenLeft() && !OpenRight(); }
  int32_t ContentCount() const { return lines.count + annots.count; }

  // A side that only a virtual beam closes is open.
  zqEdgeState topClosed = zqEdgeClosed;
  zqEdgeState bottomClosed = zqEdgeClosed;
  zqEdgeState leftClosed = zqEdgeClosed;
  zqEdgeState rightClosed = zqEdgeClosed;

  zqHeights lines;  ///< inside the table
  zqHeights annots;
  int32_t cellsWithText = 0;
  int32_t cellsWithAnnots = 0;
  int32_t rowsWithContent = 0;

  int32_t rows = 0;
  int32_t cols = 0;
  int32_t maxRowSpan = 1;
  int32_t maxColSpan = 1;

  // Nothing but margin lies between the table and that end of the page's text.
  bool onPageTop = false;
  bool onPageBottom = false;
};

/// What all candidates of a page are measured against; good until the page's tree or the size of its text
/// changes.
struct zqTablePageText {
  explicit zqTablePageText(zqCSO& page);

  zqCSO& page;
  zqAreaHeights heights;
  zqRect textArea;
  int32_t looseTexts = 0;  ///< lines and runs on the page
  bool tagging = false;    ///< the run is for that
};

zqTblStructParams CalcTblStructParams(const zqTablePageText& text, const zqTblPrototype& grid);
inline zqTblStructParams CalcTblStructParams(zqCSO* page, const zqTblPrototype& grid) {
  return CalcTblStructParams(zqTablePageText(*page), grid);
}
