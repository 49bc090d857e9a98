#pragma once
#include <cstdint>
#include <string_view>

#include "fonts/bytes.h"

struct _t_FTTempFontData;

/// Where the elements of an INDEX stand in a CFF program.
struct CFFIndex {
  std::uint16_t count = 0;
  std::uint8_t offsetSize = 0;
  std::int32_t offsets = 0;
  std::int32_t base = 0;  ///< Element i runs from base + offset[i] to base + offset[i + 1].
};

/// What leads to the names and codes of a CFF program. Offsets count from its start; small ones stand for
/// charsets and encodings that all readers know.
struct _t_CFFFont {
  Bytes data;
  CFFIndex strings;
  std::int32_t charset = 0, encoding = 0, charStrings = 0;
  bool isCid = false;  ///< Glyphs have numbers instead of names.
};

/// Reads glyph names and built-in encoding of a CFF program ("FontFile3"). Answers 0, or 1 with err -11 when
/// out of memory. The record is filled on the way; the data must outlive it. Of several fonts the first is
/// read. A program whose glyphs have numbers instead of names gives the one name ".notdef".
std::int32_t ParseCFF1Ex(_t_CFFFont*, const std::uint8_t* data, std::int32_t length, _t_FTTempFontData*,
                         std::int32_t* err);

/// The text of a string identifier; ".notdef" for an empty string and one outside the program.
std::string_view GetCFFString(const _t_CFFFont&, std::uint16_t identifier);
