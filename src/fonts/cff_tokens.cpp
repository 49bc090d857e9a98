#include "fonts/cff_tokens.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string_view>

namespace {

constexpr const char* kDictOperators[32] = {"version",
                                            "Notice",
                                            "FullName",
                                            "FamilyName",
                                            "Weight",
                                            "FontBBox",
                                            "BlueValues",
                                            "OtherBlues",
                                            "FamilyBlues",
                                            "FamilyOtherBlues",
                                            "StdHW",
                                            "StdVW",
                                            "escape",
                                            "UniqueID",
                                            "XUID",
                                            "charset",
                                            "Encoding",
                                            "CharStrings",
                                            "Private",
                                            "Subrs",
                                            "defaultWidthX",
                                            "nominalWidthX",
                                            "*22*",
                                            "*23*",
                                            "*24*",
                                            "*25*",
                                            "*26*",
                                            "*27*",
                                            "",
                                            "",
                                            "",
                                            "T2"};
constexpr const char* kDictEscapes[40] = {"Copyright",
                                          "isFixedPitch",
                                          "ItalicAngle",
                                          "UnderlinePosition",
                                          "UnderlineThickness",
                                          "PaintType",
                                          "CharstringType",
                                          "FontMatrix",
                                          "StrokeWidth",
                                          "BlueScale",
                                          "BlueShift",
                                          "BlueFuzz",
                                          "StemSnapH",
                                          "StemSnapV",
                                          "ForceBold",
                                          "ForceBoldThreshold",
                                          "lenIV",
                                          "LanguageGroup",
                                          "ExpansionFactor",
                                          "initialRandomSeed",
                                          "SyntheticBase",
                                          "PostScript",
                                          "BaseFontName",
                                          "BaseFontBlend",
                                          "MultipleMaster",
                                          "*12.25*",
                                          "BlendAxisTypes",
                                          "*12.27*",
                                          "*12.28*",
                                          "*12.29*",
                                          "ROS",
                                          "CIDFontVersion",
                                          "CIDFontRevision",
                                          "CIDFontType",
                                          "CIDCount",
                                          "UIDBase",
                                          "FDArray",
                                          "FDSelect",
                                          "FDName",
                                          "Chameleon"};
std::uint8_t take(_t_CFFTokenizer& from) {
  --from.left;
  return from.data[from.position++];
}

void setName(_t_CFFToken& token, const char* name) {
  token.kind = kCFFOperator;
  std::snprintf(token.text, sizeof token.text, "%s", name);
}

/// Answers kCFFOk when there is a byte to read.
std::int32_t begin(_t_CFFTokenizer& from, _t_CFFToken& token) {
  token = {};
  if (from.position == from.lastPosition) return kCFFUnterminated;
  from.lastPosition = from.position;
  return from.left > 0 ? kCFFOk : kCFFAtEnd;
}

/// Reads the rest of a number that begins with this byte; length is how many more bytes it takes.
std::int32_t number(_t_CFFTokenizer& from, _t_CFFToken& token, std::uint8_t first) {
  const std::int32_t length = first == 28 ? 2 : first == 29 || first == 255 ? 4 : first >= 247 ? 1 : 0;
  if (from.left < length) return kCFFUnterminated;
  std::uint32_t bytes = 0;
  for (std::int32_t i = 0; i < length; ++i) bytes = bytes << 8 | take(from);
  const auto value = static_cast<std::int32_t>(bytes);
  token.kind = kCFFNumber;
  if (first == 28) {
    token.value = static_cast<std::int16_t>(bytes);
  } else if (length == 4) {
    token.value = value;
  } else if (first <= 246) {
    token.value = first - 139;
  } else {
    token.value = first <= 250 ? (first - 247) * 256 + value + 108 : -((first - 251) * 256 + value + 108);
  }
  return kCFFOk;
}

std::int32_t real(_t_CFFTokenizer& from, _t_CFFToken& token) {
  constexpr std::int32_t kLongest = 16;
  for (std::int32_t i = 0; i < kLongest && from.left > 0; ++i) {
    const std::uint8_t byte = take(from);
    token.text[i] = static_cast<char>(byte);
    if ((byte & 0xF) != 0xF) continue;
    token.kind = kCFFReal;
    token.value = i + 1;
    return kCFFOk;
  }
  return kCFFUnterminated;
}

/// The code after an escape byte; -1 when the data ends, -2 with the token's text set when it is unknown.
std::int32_t escapeCode(_t_CFFTokenizer& from, _t_CFFToken& token) {
  if (from.left < 1) return -1;
  const std::uint8_t code = take(from);
  if (code < 40) return code;
  token.kind = kCFFOperator;
  std::snprintf(token.text, sizeof token.text, "*12.%3d*", code);
  return -2;
}

}  // namespace

_t_CFFTokenizer CreateCFFTokenizer(const std::uint8_t* data, std::int32_t length) {
  return {data, std::max(length, 0)};
}

std::int32_t NextCFFToken(_t_CFFTokenizer* tokenizer, _t_CFFToken* token) {
  if (const std::int32_t status = begin(*tokenizer, *token); status != kCFFOk) return status;
  const std::uint8_t first = take(*tokenizer);
  if (first == 30) return real(*tokenizer, *token);
  if (first == 28 || first == 29 || first >= 32) return number(*tokenizer, *token, first);
  if (first == 12) {
    const std::int32_t code = escapeCode(*tokenizer, *token);
    if (code < 0) return code == -1 ? kCFFUnterminated : kCFFUnknownOperator;
    setName(*token, kDictEscapes[code]);
  } else {
    setName(*token, kDictOperators[first]);
  }
  return kCFFOk;
}
