#pragma once

struct zqRulingPage;

// Check boxes are no little tables. These three note their places in the keeper kCheckboxLocationsKeeper, and
// the first two take their sides out of the raw lines, unless the page is read as a form.

/// Small stroked squares that stand free.
void ExtractCheckboxRects(zqRulingPage& page);
/// The widgets of form fields.
void ExtractCheckboxFrames(zqRulingPage& page);
/// Box characters in the text.
void ExtractCheckboxSymbols(zqRulingPage& page);
