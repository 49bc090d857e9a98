#pragma once
#include <cstdint>
#include <span>
#include <vector>

#include "ks/tables/white_space/line_matrix.h"
#include "ks/tables/white_space/table_page.h"

// The rows of a form, where fields stand among the text lines.
namespace wst {

struct zqFormWSTLine {
  int32_t centerY = 0;
  std::vector<zqCSO*> objects;  ///< from left to right
};

/// Some lines and fields, in rows from the top down, and measured.
struct zqFormRows {
  explicit zqFormRows(std::span<zqCSO* const> objects);

  std::vector<zqFormWSTLine> rows;
  OneDSet x, y;
  int32_t minLineHeight = kUnmeasured;
};

// What lies below an object. Of the fields only those count that are as high as a line.
std::vector<zqCSO*> FormFields(zqCSO& root);
std::vector<zqCSO*> FormTexts(zqCSO& root);
std::vector<zqCSO*> FormFieldsAndTexts(std::span<zqCSO* const> roots);

/// Whether each object of a row shares an edge with some column.
bool BeLeftRightAlignedAnnots(const zqFormWSTLine& row, int32_t tolerance, const OneDSet& columns);
/// Makes one cell of a label and the field after it, and of a box and its "yes" or "no": the first of each
/// pair is enlarged over the second, for good.
void JoinLabelsAndFields(const zqFormWSTLine& row, int32_t maxGap);

// For other callers.
/// Deletes the sections whose content a table has taken. What they still hold goes to the page.
bool ResolveFormTableSections(zqWSTPage& page, std::span<zqCSO* const> sections);

}  // namespace wst
