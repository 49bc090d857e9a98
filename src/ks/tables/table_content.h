#pragma once
#include <cstdint>
#include <vector>

#include "model/cso.h"

class zqList;
class zqTable;
class zqTableCell;
class zqTableRow;

// What all who work on tables ask of a page's tree.

inline zqRect& VisibleRectOf(zqCSO& object) { return object.m_visRect; }

/// The objects of these kinds below root, in document order, whose parent is of one of the other kinds.
std::vector<zqCSO*> ObjectsUnder(zqCSO& root, uint32_t kinds, uint32_t parentKinds = zqAllTypes);
std::vector<zqTable*> TablesUnder(zqCSO& root);
std::vector<zqTableRow*> RowsUnder(zqCSO& root);
std::vector<zqTableCell*> CellsUnder(zqCSO& root);

/// Clears the owner of every beam whose drawing is no longer on the page, so that the others can be followed.
void ForgetDeletedOwners(zqCSO& page, const zqList* beams);
