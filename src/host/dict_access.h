#pragma once
#include "host/objects.h"

// Reading dictionaries of any kind and shape, telling the objects of a structure tree apart, and bringing an
// object into another document. Host errors pass to the caller's frame. VylQXAtomsInit must have run.

/// The name under the key: the one at the index of an array, or a single name for index 0. kHostNoAtom
/// without one.
HostAtom GetAtomValue(ObxObj dict, HostAtom key, std::int32_t index);
/// Whether a dictionary has the key; false for any other object.
bool ObxDictGetIfKnown(ObxObj dict, HostAtom key, ObxObj* out);
/// The name under "Type". Without one "StructElem" for a structure element and "MCR" for an integer.
HostAtom ObxDictGetTypeEntry(ObxObj object);
bool ObxDictIsEmpty(ObxObj dict);
/// Puts in the entries of the other dictionary whose keys this one lacks.
void ObxDictAddMissing(ObxObj dict, ObxObj from);
/// The box under the key as it stands in the file: left, bottom, right, top. Empty, and false, without four
/// entries.
bool ObxGetRect(ObxObj dict, HostAtom key, HostRect* out);

bool ObxObjIsPDSTreeRoot(ObxObj object);
/// A dictionary with a structure type and a parent.
bool ObxObjIsPDSElement(ObxObj object);
bool ObxObjIsPDSOBJR(ObxObj object);
/// A marked-content reference, or the integer that stands for one.
bool ObxObjIsPDSMCR(ObxObj object);

/// The object as the target document may use it: itself when it is an indirect object of the target, else a
/// copy of it with all it holds. A dictionary comes out indirect.
ObxObj TransferObxObj(ObxObj object, HostObjDoc target);

// Rectangles in PDF space, where top is above bottom.

using _t_QXFixedRect = HostRect;

/// Also answers the rectangle. The union with an empty one changes nothing.
HostRect* FixedRectSetEmpty(HostRect* rect);
bool FixedRectEmpty(const HostRect& rect);
void FixedRectCopy(HostRect* to, const HostRect& from);
/// Touching rectangles overlap.
bool FixedRectOverlap(const HostRect& a, const HostRect& b);
void FixedRectUnion(const HostRect& a, const HostRect& b, HostRect* out);
