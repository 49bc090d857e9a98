#pragma once
#include <cstdint>
#include <vector>

#include "ks/tables/ruled/struct_params.h"

// How sure it is that a grid of ruling lines is a table, or a form; 0 to 100. The parameters are the grid's
// own.

/// From this confidence on a grid becomes a table.
inline constexpr uint16_t zqTableThreshold = 50;

/// By its shape and by how its cells are filled. May delete inner lines that meet no other.
uint16_t CalcTblConfidence(const zqTablePageText& text, zqTblPrototype& grid,
                           const zqTblStructParams& params);
/// Whether the grid has room for a few words, and is more than a thick border.
bool ValidateTableSize(const zqTablePageText& text, const zqTblPrototype& grid);
/// Whether parts of some text, each of several lines, stand side by side. Read as one text their lines would
/// mix.
bool StandInColumns(const std::vector<zqCSO*>& lines);
/// Whether its boxes hold the columns of a page, as those of a poster do: text side by side in boxes one
/// below the other, or articles, each below a title of its own, in boxes side by side. Either may have a
/// table in it.
bool HoldsTextColumns(zqCSO& page, const zqTblPrototype& grid);
/// Whether the rectangle holds some lines of text and interrupts running text over its whole width. With
/// nothing above it, it may be the title of a form.
bool InterruptsText(zqCSO& page, const zqRect& rect);
/// Whether the lines were drawn for something else.
/// - Squared paper has a vast number of cells, next to none of them with text, or text written across them.
/// - Boxes with paragraphs that stand apart, one below the other, are framed articles, and no table of one
///   column; nor are the boxes below an article that runs over several columns.
/// - What cuts through a frame with text in it is a line that leads there, as in a family tree.
/// - The rules of a form part the places for the answers, and its rows are written across them.
/// - Boxes on a picture that fills the grid are remarks on it.
/// - A row of boxes whose names stand right below them holds the values of a form.
/// - The bars of a chart are boxes, too, stacked or side by side, with their names beyond them.
bool IsNoTable(const zqTblPrototype& grid, const zqTblStructParams& params, zqCSO& page);

/// By check boxes, fill-in lines among the page's beams, and size.
uint16_t CalculateFormConfidence(const zqTblPrototype& grid, const zqTblStructParams& params,
                                 const zqRect& pageRect, const zqList* beams);

/// Whether numbers stand at the ends of most of its rules, as on the scale of a chart. What names a row
/// stands between the rules.
bool HasScale(const zqTblPrototype& grid, zqCSO& page);

/// Whether most of it are panels with a diagram in each, amid the labels of its axes: what is drawn there is
/// larger than a sign or a box to tick, and no ground of a text or a cell.
bool HoldsDiagrams(const zqTblPrototype& grid, zqCSO& page);
