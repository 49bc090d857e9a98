#pragma once
#include "host/dict_access.h"

// Questions about annotations and destinations. Host errors pass to the caller's frame unless a line says
// otherwise.

/// Host errors are recorded and give false.
bool ObxObjIsValidAnnot(ObxObj object);
/// kHostNoAtom for anything but an annotation.
HostAtom ObxAnnotGetType(ObxObj annot);
/// Whether the object has a key into the parent tree; the key may lead nowhere.
bool ObxObjRefdInStructure(ObxObj object);

/// Whether the annotation is printed as part of the page.
bool PDAnnotIsPageContentAnnotation(ObxObj annot);
bool PDAnnotIsPageContentAnnotWithTextFace(ObxObj annot);

/// Where a link leads within its document: an array, or what the document knows under a name.
bool PDAnnotGetDestination(ObxObj annot, ObxObj* destination);
bool PDDocFindNamedDest(HostDoc document, HostAtom name, ObxObj* destination);
/// The view that an explicit destination asks for; sides that it leaves open are those of the page. The page
/// is -1 when it is not in the document.
void NamedDestGetDestInfo(ObxObj destination, std::int32_t* page, HostRect* view);
