#pragma once
#include <cstdint>
#include <vector>

#include "foundation/rect.h"
#include "model/cso_types.h"

class zqBeam;
class zqCSO;
class zqTableCell;

/// Which of the lines that the table finders have left among a page's beams lie along which edges of its
/// cells. Good while these beams and cells stay as they are.
class zqCellBorders {
 public:
  explicit zqCellBorders(zqCSO& page);

  /// Gives each side of the cell the width, style and colour of its line. Set the background first: a line of
  /// that colour cannot be seen.
  void GetBorders(zqTableCell& cell, zqCSO& table);

 private:
  /// The edges of one table's cells that lie on one line, and the beams there.
  struct Band {
    const zqCSO* table;
    zqRect rect;
    std::vector<const zqBeam*> beams;
  };

  /// A strip around a side of the cell, without its corners.
  zqRect GetOverlapRect(zqTableCell& cell, zqDirection side) const;
  Band* FindBand(const zqCSO* table, const zqRect& strip, bool horizontal);

  // A fifth of the page's narrowest and of its lowest cell.
  int32_t m_toleranceX = 0;
  int32_t m_toleranceY = 0;
  std::vector<Band> m_bands[2];  ///< vertical, horizontal
};
