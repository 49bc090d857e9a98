#pragma once
#include "ks/forms/recognize/rec_form_field.h"

// What has no description yet takes the nearest free text as its label, from the side where the page puts the
// labels of its kind. The text joins its field group. A label that speaks of a signature makes a signature
// field.

void GetFieldDesc(zqRecFormField& rec);
/// The same for groups of toggles.
void GetToggleDesc(zqRecFormField& rec);
/// A question without a label takes the nearest text of its row or column. What is left is called by its kind
/// and number.
void NameTheRest(zqRecFormField& rec);

/// Where a label on this side is looked for: from the object to the edge of the page.
zqRect LabelArea(const zqRecFormField& rec, const zqFormObject& object, zqHeading side);
/// Whether a text is nobody's label yet.
inline bool IsFreeText(const zqFormObject& object) {
  return object.IsOfType(zqFormStaticText) && !object.HasParentOfType(zqFormFieldGrp | zqFormToggleGroups);
}
