#pragma once
#include <cstdint>
#include <vector>

class zqCSO;

/// Text that runs down the page, in columns from right to left. A page of such text is read turned by a
/// quarter: then its columns are lines, and all that holds for lines from left to right holds for them.
///
/// Hardly a font tells. Many programs draw a column letter by letter, as if each stood in a line of its own;
/// others draw a line that lies on its side, of letters that lie on their backs.
class zqColumnText {
 public:
  /// Looks at a page as it lies in the file.
  explicit zqColumnText(zqCSO& page);
  /// Whether most of the page's letters stand in columns.
  bool Prevails() const { return m_inColumns > m_inLines && m_inColumns > m_lying / 4; }
  /// On the same page, loaded anew and turned, the letters of the columns lie on their backs. Stands them up,
  /// each in the place that it takes in its line.
  void StandUp(zqCSO& turned) const;
  /// The paragraphs and tables of a turned page whose lines are columns when it is shown.
  static std::vector<zqCSO*> ReadTurned(zqCSO& turned);

 private:
  /// The place of a letter, or of a short number whose digits stand side by side. In a font for vertical text
  /// it is as long as the run.
  struct Cell {
    uint32_t first;  ///< of the page's runs
    uint32_t count = 1;
    bool inColumn = false;
    bool follows = false;  ///< the cell before, in the same column
  };
  std::vector<Cell> m_cells;
  // Letters. Those of other scripts lie on their side in a column; much of them is text that was turned.
  int64_t m_inColumns = 0, m_inLines = 0, m_lying = 0;
  bool m_hasRuby = false;  ///< small letters between the columns that tell how a word is spoken
};
