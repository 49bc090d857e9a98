#pragma once
#include <cstdint>
#include <string_view>

/// Word processors publish the signs of fonts for symbols and pictures by their places in them, U+F020 to
/// U+F0FF, which tell a listener nothing. The character of such a place, for a font name without the prefix
/// of its subset; 0 for other values, and for signs that have none. Fonts of the Euro sign publish it as the
/// letter that they call it by.
std::uint16_t TextOfSign(std::string_view fontName, std::uint16_t value);
