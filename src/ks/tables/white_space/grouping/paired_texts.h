#pragma once

namespace wst {
struct zqWSTPage;

/// Makes a table of terms with what they mean: commands, abbreviations or parts at the left, and behind a
/// gap, all from one place on, the text of each, which may take several lines. One row holds a term with its
/// whole text.
void MakeTablesOfPairs(zqWSTPage& page);

}  // namespace wst
