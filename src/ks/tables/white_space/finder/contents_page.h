#pragma once
#include <cstdint>

#include "ks/tables/white_space/line_matrix.h"
#include "ks/tables/white_space/table_page.h"

// Contents and indexes look like tables: entries in rows, numbers in a column. What gives them away is that
// the numbers of the one rise, and the words of the other are in alphabetical order.
namespace wst {

enum class zqPageKind { kOrdinary, kContents, kIndex };

/// From all text of the page, and the number of columns that it is set in.
zqPageKind BeTocIndexPage(const zqWSTPage& page, const zqLineMatrix& matrix, int32_t columnCount);
/// Two columns of entries with leaders; far-east words have no order that could be told here.
bool BeJapaneseIndexPage(zqWSTPage& page);
/// Whether a text ends with the number of a page of this document, or of any behind a leader, which may stand
/// in a text before it; number receives its last word in any case. In parentheses stands a year or a
/// reference.
bool HasPageNumber(std::string_view text, std::string& number, bool led = false);
inline bool HasPageNumber(std::string_view text) {
  std::string number;
  return HasPageNumber(text, number);
}
/// From the text of one region.
bool BeTocRegion(const zqLineMatrix& matrix);
/// Whether all rows are entries with a number in front and that of a page behind. They need no leaders.
bool AreNumberedEntries(const zqLineMatrix& matrix);

}  // namespace wst
