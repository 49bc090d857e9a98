#pragma once
#include "ks/structure/headings/heading_candidates.h"

/// "§ 1 Name" and "Agenda:" do, and name no document.
bool HeadsPart(const zqPGData& heading);

/// Larger, or in a type or colour that is seen before the other's.
bool IsMoreProminent(const zqPGData& line, const zqPGData& other);

/// The slot of the line that names the document, where no heading does: of the lines above its first text the
/// one that is set to be seen most. Only there a single line says enough, for it stands above all others.
/// 0 when there is none.
uint32_t FindDocumentTitle(const zqDocSurvey& doc, const zqHeadingCandidates& candidates);
