#pragma once
#include <cstdint>
#include <set>
#include <span>
#include <vector>

#include "ks/tables/white_space/table_page.h"

class zqTextLine;

// Bands of text below each other that may be the rows of a table, however many lines their cells have. What
// parts them is for others to find: blanks, or the tints of rows.
namespace wst {

using Lines = std::vector<zqTextLine*>;

int32_t BaselineOf(zqTextLine* line);
/// The steps from lines to those right below. That of the text is one of them.
std::set<int32_t> StepsOf(const Lines& lines);

/// The text of one band.
struct BandOfText {
  void Add(zqTextLine* line);
  Lines In(const zqSegm& column) const;

  Lines lines;  ///< from the top down
  zqRect place;
  OneDSet cells;  ///< leaders apart
  int32_t lastBaseline = 0, lineHeight = kUnmeasured;
};

/// Joins columns of which one has nothing but words of justified lines: these stand apart, too, but never
/// far, and only in some rows at one place.
void JoinWords(std::span<const BandOfText> rows, OneDSet& columns);

/// The columns of some rows. A few cells may span several.
OneDSet ColumnsOf(std::span<const BandOfText> rows);

struct RowsFound {
  zqRect place;
  OneDSet rows, columns;
  std::vector<zqRect> wideCells = {};  ///< over several columns
  bool rowsAreKnown = true;            ///< or still to be found among the lines
};
/// Cuts the rows out of their regions and makes their table, so that it comes between the texts above and
/// below.
void MakeTableOf(zqWSTPage& page, std::span<zqCSO* const> regions, RowsFound found);

}  // namespace wst
