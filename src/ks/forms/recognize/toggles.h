#pragma once
#include "ks/forms/recognize/rec_form_field.h"

/// Small empty boxes with a text beside them become check boxes.
void CreateCheckBoxes(zqRecFormField& rec);
/// Check boxes in one row or column become a toggle group, the longest rows first.
void GroupToggles(zqRecFormField& rec);
/// A new group becomes a radio group when its labels are the answers of a known choice, such as Yes and No,
void CheckRadioToggles(zqRecFormField& rec);
/// or when its own label is a known question.
void CheckRadioGroup(zqRecFormField& rec);

/// Whether a word stands close behind a box, as what is ticked with it does.
bool HasAnswerBehind(zqRecFormField& rec, const zqRect& box);
