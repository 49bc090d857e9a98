#pragma once
#include "ks/structure/headings/doc_survey.h"

/// Puts the entries on the contents pages into "TOC" containers, those of lower rank into inner ones. False
/// when the tree refuses a move.
bool DoTOCItemStructure(zqDocSurvey& doc);
