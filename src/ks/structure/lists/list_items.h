#pragma once
#include "ks/structure/headings/doc_survey.h"

struct zqHeadingCandidates;

/// Puts the list items that belong together into "L" containers, inner lists into outer ones. An item that
/// stands alone becomes a plain paragraph again. False when the tree refuses a move.
bool DoListStructure(zqDocSurvey& doc, zqHeadingCandidates& headings);
