#pragma once
#include "host/types.h"

/// Whether the place that SettleLinkPlace speaks of is still in the structure. That in a running head has left
/// it.
bool StandsInStructure(ObxObj place);

/// Ends the wait of a "Link" element that was written with its page, before it was known where the link
/// leads. The element has held a reference to the place, a dictionary whose "P" is the page; the annotation
/// comes in its stead. With the null object for an annotation the text leads nowhere, and its element is no
/// link.
///
/// Nothing happens for a place that has left the structure. Host errors pass to the caller's frame.
void SettleLinkPlace(ObxObj place, ObxObj annot);
