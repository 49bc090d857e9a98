#pragma once
#include "ks/forms/recognize/rec_form_field.h"

/// Fill-in lines, labelled boxes and the cells of tables get a text field in their free part.
void CreateStrings(zqRecFormField& rec);
/// Takes the fields from lines that only part the page.
void FilterFalseFields(zqRecFormField& rec);
/// Keeps new fields off the lines of their boxes, and gives those on fill-in lines one height.
void FixStringBorders(zqRecFormField& rec);
