#pragma once
#include "ks/forms/recognize/rec_form_field.h"

// What one fill-in line alone cannot tell.

/// A line with several captions under it becomes a field for each.
void SepMultiFields(zqRecFormField& rec);
/// Lines that are stacked evenly under one label join its group, as "Label [1]", "Label [2]".
void GroupMultiFields(zqRecFormField& rec);
