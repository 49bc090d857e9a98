#pragma once
#include <span>

#include "model/struct_data_records.h"

/// Whether a line names the house that can be reached at an address in one of the texts: "Harbour Trust"
/// above "www.harbour.example".
bool zqNamesHouse(const zqPGData& line, std::span<const zqPGData* const> texts);

/// Whether the texts that a page ends with are the foot of a letter: in small letters where a house is and
/// how to reach it, and above that its name, which may be larger. They belong to the sheet, not to its text.
bool zqIsLetterFoot(std::span<const zqPGData* const> texts, float textSize);
