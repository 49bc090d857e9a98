#pragma once
#include <cstdint>
#include <vector>

#include "foundation/rect_index.h"
#include "model/cso.h"

class zqList;
class zqTable;
class zqTableCell;
class zqTableRow;

// What all who work on tables ask of a page's tree.

inline constexpr uint32_t zqAnyText = zqTypeTextLine | zqTypeTextRun;

inline zqRect& VisibleRectOf(zqCSO& object) { return *object.GetRect(zqPathVisible); }
/// Gives a new container its place: rectangle and outline, own and visible.
void PlaceContainer(zqCSO& container, const zqRect& rect);

/// The objects of these kinds below root, in document order, whose parent is of one of the other kinds.
std::vector<zqCSO*> ObjectsUnder(zqCSO& root, uint32_t kinds, uint32_t parentKinds = zqAllTypes);
std::vector<zqTable*> TablesUnder(zqCSO& root);
std::vector<zqTableRow*> RowsUnder(zqCSO& root);
std::vector<zqTableCell*> CellsUnder(zqCSO& root);

/// Clears the owner of every beam whose drawing is no longer on the page, so that the others can be followed.
void ForgetDeletedOwners(zqCSO& page, const zqList* beams);

/// Objects by their places, as they were when it was made.
class zqPlacedObjects {
 public:
  explicit zqPlacedObjects(std::vector<zqCSO*> objects);

  /// Those of which the area holds at least so many per cent, in their order; with 0, all that overlap it.
  std::vector<zqCSO*> In(const zqRect& area, int32_t percent) const;

 private:
  std::vector<zqCSO*> m_objects;
  zqRectIndex m_index;
};
