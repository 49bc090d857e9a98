#pragma once
#include <cstdint>
#include <string_view>

// What stands before an item of a list.

/// Of a Roman numeral in letters of one case; 0 when it is none.
int32_t RomanValue(std::string_view numeral);
/// What a label counts with, without the signs around it: "c" of "(c)", "IV" of "IV.". Empty when the label
/// does not count.
std::string_view CountOfLabel(std::string_view label);
/// Whether a label comes right after another of the same form: "(c)" after "(b)", "IV." after "III.".
bool IsNextLabel(std::string_view label, std::string_view next);
