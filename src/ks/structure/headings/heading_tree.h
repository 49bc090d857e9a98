#pragma once
#include "ks/structure/headings/doc_survey.h"

/// Finds the headings, ranks them by their fonts and numbers, and leaves their outline in the keeper
/// "DocStructData". False when it cannot be stored.
bool DoDocStructure(zqDocSurvey& doc);
