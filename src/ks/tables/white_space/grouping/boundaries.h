#pragma once
#include <cstdint>
#include <optional>

#include "ks/tables/white_space/line_matrix.h"
#include "ks/tables/white_space/table_page.h"

// From the white space of a table that has just been made to its separators.
namespace wst {

/// Whether the lines are two rows, however close they stand. A value does not wrap, so below another one, and
/// with text beside both, it begins a row. A mark that touches a letter is no value.
bool AreTwoRows(const zqWSTLine& above, const zqWSTLine& below);

struct zqTableLayout {
  zqRect rect;
  OneDSet columns;
  OneDSet rows;  ///< at first one for each line of text; wrapped cells join several
  int32_t minLineHeight = 0;
  bool regrouped = false;   ///< the columns are finer than some of the cells, which span them
  zqCSO* header = nullptr;  ///< a region right before the table that is to become its head
  bool rowsAreKnown = false;  ///< and what touches in them belongs together
};

// Steps that may come first, to join the lines of one row. hist counts the lines over each x.

/// Whether there is a rule for each label.
bool HasAcrossHorzOthogonalLines(zqPageRules& rules, const zqHistogram& hist, const zqTableLayout& table);
/// For such a table: gaps narrower than any ruled one part no rows.
void ReDoYSegsByHorzLines(zqPageRules& rules, zqTableLayout& table);

// These two answer the narrowest gap that parts rows, and nothing for a table of another kind.
/// There is a double rule for each label.
std::optional<int32_t> AcrossDoubleHorzOthogonalLines(zqPageRules& rules, const zqTextBlock& text,
                                                      const zqTableLayout& table);
/// The gaps are of two sizes and some column is short: cells are wrapped. Not where close lines name their
/// own numbers.
std::optional<int32_t> NeedRegroupYSegs(zqPageRules& rules, const zqLineMatrix& matrix,
                                        const zqHistogram& hist, const zqTableLayout& table);

/// When the region above ends with the headings of the columns, behind a rule: makes them a region of their
/// own, and the table's header.
void DoHeaderRegions(zqWSTPage& page, zqCSO& above, zqTableLayout& table);

/// Adds the separators to the page's beams, takes the header in, and notes the table for later pages.
void AnalyzeWSTable(zqWSTPage& page, const zqLineMatrix& matrix, zqTableLayout table);

}  // namespace wst
