#pragma once
#include <cstdint>
#include <span>
#include <vector>

#include "ks/tables/white_space/table_page.h"

class zqRegion;

// What the finders ask of regions, and how they cut them and turn them into tables. What leaves the tree
// vanishes from the page, so no object is deleted here that still holds anything, on any layer.
namespace wst {

// --- Asking

bool IntersectWSTable(zqWSTPage& page, zqCSO& object);
/// A table, a figure or an image.
bool IntersectGraphic(zqWSTPage& page, zqCSO& object);
/// Whether the rectangle of a group holds a region that is none of its own, or cuts into a region or figure.
bool OverlapWithOthers(zqWSTPage& page, const zqRect& rect, std::span<zqCSO* const> own);
/// Whether the drawings in an object are no more than the ornaments of its lines.
bool BeIgnorableFigure(const zqWSTPage& page, zqCSO& object);
/// A share of the regions' mean confidence.
uint16_t GetRegionConfidence(std::span<zqCSO* const> regions, int32_t percent);

// --- Changing

/// Makes a table without rows over the rectangle. Any region near it may be cut or deleted.
void CommonMarkWSTable(zqWSTPage& page, const zqRect& rect, uint16_t confidence);

/// Makes regions that reach over others as wide as their text, as that of one column does when it holds a
/// rule across the page. They would take the tables of the other columns.
void KeepRegionsApart(zqWSTPage& page);
/// Gives values, as the prices of a menu, back to the names that each was written right behind, in its row.
/// Where the blank between them is wide, region finding took them for a column.
void JoinValuesToNames(zqWSTPage& page);

/// An empty region after its neighbour, or before it; null when the tree refuses.
zqRegion* NewRegion(zqWSTPage& page, zqCSO& neighbour, const zqRect& rect, bool before = false);
/// Moves the lower part of a region, or the upper one, into a new region beside it, and answers that.
zqRegion* SplitOff(zqWSTPage& page, zqCSO& region, const zqRect& part, bool upper);
/// The same of its text above y, or below it; null when none or all of it stands there.
zqRegion* SplitOffText(zqWSTPage& page, zqCSO& region, int32_t y, bool above);
/// Leaves the end of a paragraph above the table out of its regions, and the beginning of one below. Answers
/// whether there was any.
bool TrimText(zqWSTPage& page, std::span<zqCSO* const> regions, int32_t minLineHeight, zqRect& table);
/// The lines, drawings, figures, artifacts and annotations below root that overlap the rectangle, each whole.
std::vector<zqCSO*> GetKidList(zqCSO& root, const zqRect& rect);
/// Appends them to a parent, which keeps its rectangle.
bool MoveObjects(zqWSTPage& page, std::span<zqCSO* const> objects, zqCSO& parent);
/// Puts what some regions hold into new ones, a region for each part, where the first of them stood, and
/// answers these. Without parts, or when the tree refuses, they stay whole.
std::vector<zqCSO*> CutUp(zqWSTPage& page, std::span<zqCSO* const> regions, std::span<const zqRect> parts);
inline std::vector<zqCSO*> CutUp(zqWSTPage& page, zqCSO& region, std::span<const zqRect> parts) {
  zqCSO* const one = &region;
  return CutUp(page, std::span(&one, 1), parts);
}
/// Hands all that a container holds to its heirs, in the old order, and deletes it. An object goes to the
/// first heir that it overlaps, else to the nearest.
bool Dissolve(zqWSTPage& page, zqCSO& container, std::span<zqCSO* const> heirs);

/// Deletes the paragraphs below an object that hold nothing.
void DeleteEmptyKidContainers(zqCSO& root);

// For other callers.
/// Deletes the lines below an object that hold nothing.
void DeleteEmptyTextLines(zqCSO& root);
/// Turns an artifact of text back into a line, in its place. What else it holds stays an artifact.
bool CvtArtifactToTextLine(zqWSTPage& page, zqCSO& artifact);
bool MoveGraphicToTable(zqWSTPage& page, zqCSO& from, zqTable& table);

}  // namespace wst
