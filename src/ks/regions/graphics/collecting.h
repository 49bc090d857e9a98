#pragma once
#include <memory>

#include "ks/regions/region_page.h"

// The drawings and pictures of the page become graphic elements.

/// Makes and classifies the elements of all that lies directly on the page; frames take those that draw them.
int16_t CollectAllGraphics(zqRegionPage& page);
/// Appends an element for the object, measured against the text but not classified. out may be null.
int16_t MakeGraphicElem(zqRegionPage& page, zqCSO& object, zqGraphicElem** out);
int16_t AddGraphicsToList(zqRegionPage& page, zqList* list, std::unique_ptr<zqGraphicElem> element);
/// Says what the principal elements are that are of no kind yet: line, text box, image, frame or other.
void ClassifyGraphics(zqRegionPage& page);
