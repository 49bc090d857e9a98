#pragma once
#include <cstdint>
#include <cstdio>
#include <string_view>

#include "fonts/bytes.h"

struct _t_FTTempFontData;

/// Where the elements of an INDEX stand in a CFF program.
struct CFFIndex {
  std::int32_t start = 0;
  std::uint16_t count = 0;
  std::uint8_t offsetSize = 0;
  std::int32_t offsets = 0;
  std::int32_t base = 0;  ///< Element i runs from base + offset[i] to base + offset[i + 1].
};

/// Answers where the INDEX ends. One that does not fit into the program counts as empty.
std::int32_t ReadCFFIndex(const Bytes& program, std::int32_t start, CFFIndex*);
/// Empty when it lies outside the program.
Bytes CFFElement(const Bytes& program, const CFFIndex&, std::uint32_t element);

/// A CFF program as its header, its INDEXes and its Top DICT describe it. Strings are identifiers,
/// measures 16.16, offsets count from the start of the program.
struct _t_CFFFont {
  Bytes data;
  std::uint8_t major = 0, minor = 0, headerSize = 0, offsetSize = 0;
  CFFIndex names, topDicts, strings, globalSubrs;
  std::uint16_t version = 0, notice = 0, copyright = 0, fullName = 0, familyName = 0, weight = 0;
  std::uint16_t isFixedPitch = 0;
  std::int32_t italicAngle = 0, underlinePosition = -100 * 65536, underlineThickness = 50 * 65536;
  std::int32_t paintType = 0, charstringType = 2;
  std::int32_t fontMatrix[6] = {66, 0, 0, 66, 0, 0};
  std::int32_t uniqueID = 0;
  std::int32_t fontBBox[4] = {};
  std::int32_t strokeWidth = 0;
  std::int32_t charset = 0, encoding = 0, charStrings = 0;
  std::int32_t privateOffset = 0, privateSize = 0;
  std::int32_t syntheticBase = 0;
  std::uint16_t postScript = 0, baseFontName = 0;
  bool isCid = false;  ///< Glyphs have numbers instead of names.
  std::uint16_t registry = 0, ordering = 0;
  std::int32_t supplement = 0, cidFontVersion = 0, cidFontRevision = 0, cidFontType = 0, cidCount = 0;
  std::int32_t fdArray = 0, fdSelect = 0;
  std::uint16_t fontName = 0;
  std::int32_t chameleon = 0, defaultWidthX = 0, nominalWidthX = 0;
};

/// Reads glyph names and built-in encoding of a CFF program ("FontFile3"). Answers 0, or 1 with err -11 when
/// out of memory. The record is filled on the way; the data must outlive it. Of several fonts the first is
/// read. A program whose glyphs have numbers instead of names gives the one name ".notdef".
std::int32_t ParseCFF1Ex(_t_CFFFont*, const std::uint8_t* data, std::int32_t length, _t_FTTempFontData*,
                         std::int32_t* err);

/// The text of a string identifier; ".notdef" for an empty string and one outside the program.
std::string_view GetCFFString(const _t_CFFFont&, std::uint16_t identifier);

// For other callers: a look into font programs.

/// Fills the record alone. Answers the number of glyphs.
std::int32_t ParseCFF1(_t_CFFFont*, const std::uint8_t* data, std::int32_t length);
/// The advance width that a glyph's charstring gives.
std::int32_t CFFGlyphWidth(const _t_CFFFont&, std::uint16_t glyph);
/// Lists header, INDEXes and the values of the Top DICT.
void DumpCFFFont(std::FILE*, const _t_CFFFont&);
