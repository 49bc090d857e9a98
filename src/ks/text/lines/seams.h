#pragma once
#include <string_view>
#include <vector>

#include "foundation/rect.h"

class zqTextRun;

/// The texts on one baseline, from left to right.
using RunsOfRow = std::vector<zqTextRun*>;

int32_t GapBefore(const RunsOfRow& row, size_t i);
/// Clearly wider than a blank.
bool IsWide(const RunsOfRow& row, size_t i);
bool SaysSomething(std::wstring_view text);
/// "1/23/15", "10:30" and "2,400" count nothing, as the numbers in front of texts do.
bool HoldsValue(std::wstring_view text);
/// "3", "2.10" and "b" in front of a text, but no "1200.50".
bool MayBeLabel(std::wstring_view text);

/// The gaps of a page that writes the blanks between its words, but none here: what stands behind is no word
/// of the same sentence, however close it is. Many programs leave a gap in place of each blank, and tell
/// nothing.
class zqLeaps {
 public:
  explicit zqLeaps(const std::vector<RunsOfRow>& rows);
  /// Whether there is one before a text of a row.
  bool IsOne(const RunsOfRow& row, size_t i) const;
  /// Whether most narrow gaps are blanks. Else some text may come from a program that writes none.
  bool AreFew() const { return m_areFew; }

 private:
  bool m_writesBlanks, m_areFew;
};

/// Some rows that stand below each other.
struct RowsInTurn {
  size_t first, last;
};
/// The same with those above and below whose cells part at this place as well, though they begin and end
/// elsewhere. Between them some may have no text behind it.
RowsInTurn LeadOnAt(int32_t x, RowsInTurn parted, const std::vector<RunsOfRow>& rows,
                    const std::vector<std::vector<zqSegm>>& gaps);

/// Narrow areas where two columns touch: sheets set numbers to the right and the texts behind them to the
/// left, with less between the two than between words. So all rows have one gap, in which no blank is
/// written, and the lines of a text never do.
std::vector<zqRect> zqFindSeams(const std::vector<RunsOfRow>& rows, const zqLeaps& leaps);
