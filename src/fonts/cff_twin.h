#pragma once
#include <cstdint>
#include <string>

#include "fonts/bytes.h"

/// A CFF program whose glyphs have numbers, with one more glyph that looks like the one given. The number of
/// the new one is at least *twin, which becomes it, and lies behind all others. Empty for a program that is
/// built otherwise.
std::string WithTwinGlyph(const Bytes& program, std::uint16_t shown, std::uint16_t* twin);
