#pragma once

class zqCSO;

/// Makes a picture of each drawing that is set in type: the fonts of charts have a glyph for each slice,
/// which says its number. Such letters give themselves away, as they lie over each other in one place.
///
/// The letters come back before the page is written. That nobody hears the numbers, they say nothing then.
/// False when memory has run out.
bool HoldDrawnLetters(zqCSO& page);
