#pragma once
#include "host/types.h"

/// Puts the widgets of each page into the order in which the tags refer to them: the tab key goes by that on
/// tagged pages, but there are viewers that only know the order of the annotations. All other annotations
/// keep their places. Without everywhere, only pages count that ask for it. What fails here costs the
/// document nothing.
void OrderWidgetsByTags(HostDoc document, bool everywhere);
