#pragma once
#include <string_view>

// What a text asks its reader to fill in. Such a text heads nothing, and is no item of a list because of its
// first box.

/// Whether a box to be ticked stands behind words, with its answer: "Can you swim? ☐ yes ☐ no".
bool HasChoices(std::wstring_view text);
/// Whether a text begins with such a box.
bool BeginsWithBox(std::wstring_view text);
/// Whether there are choices, or a row of dots or a typed line, which may lead on to a value.
bool AsksForAnswer(std::wstring_view text);
/// Whether such dots or such a line end a text: they are there to write on.
bool EndsWithLineToFillIn(std::wstring_view text);
