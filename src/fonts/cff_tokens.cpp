/*
 * Cuts the bytes of DICTs and charstrings into tokens: integers, packed reals, named operators and
 * hint masks. Both lexers work on OperandBytes, which holds the position, the bytes left and the
 * number of pending operands. A call goes through begin, then the first byte decides how the rest
 * is read. The charstring lexer also counts stems, because the length of a mask depends on them,
 * so a charstring must be read in order from its start.
 */
#include "fonts/cff_tokens.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string_view>

namespace {

// Indexed by the operator byte. Bytes 12 and 28 to 30 are never looked up here, since they begin
// an escape or a number. The spelling must match the field tables in cff.cpp, or a value is lost
// without notice.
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
// Indexed by the byte after 12. escapeCode lets only codes below 40 through, so the table needs
// all 40 places.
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
constexpr const char* kCharOperators[32] = {
    "*0*",        "hstem",      "*2*",       "vstem",     "vmoveto",  "rlineto",   "hlineto",   "vlineto",
    "rrcurveto",  "closepath",  "callsubr",  "return",    "escape",   "hsbw",      "endchar",   "*15*",
    "blend",      "*17*",       "hstemhm",   "hintmask",  "cntrmask", "rmoveto",   "hmoveto",   "vstemhm",
    "rcurveline", "rlinecurve", "vvcurveto", "hhcurveto", "",         "callgsubr", "vhcurveto", "hvcurveto"};

/// An escape operator of charstrings and what it does to the number of operands.
struct CharEscape {
  const char* name;
  // Results less operands: "add" takes two and leaves one, so -1; "ifelse" takes four and leaves
  // one, so -3.
  std::int32_t effect;
};
constexpr CharEscape kCharEscapes[40] = {{"dotsection", 0},    {"vstem3", 0},
                                         {"hstem3", 0},        {"and", -1},
                                         {"or", -1},           {"not", 0},
                                         {"seac", 0},          {"sbw", 0},
                                         {"store", -4},        {"abs", 0},
                                         {"add", -1},          {"sub", -1},
                                         {"div", -1},          {"load", -3},
                                         {"neg", 0},           {"eq", -1},
                                         {"callothersubr", 0}, {"pop", 0},
                                         {"drop", -1},         {"*12.19*", 0},
                                         {"put", -2},          {"get", 0},
                                         {"ifelse", -3},       {"random", 1},
                                         {"mul", -1},          {"*12.25*", 0},
                                         {"sqrt", 0},          {"dup", 1},
                                         {"exch", 0},          {"index", -1},
                                         {"roll", -2},         {"*12.31*", 0},
                                         {"*12.32*", 0},       {"setcurrentpoint", 0},
                                         {"hflex", 0},         {"flex", 0},
                                         {"hflex1", 0},        {"flex1", 0},
                                         {"*12.38*", 0},       {"*12.39*", 0}};

constexpr std::int32_t kMostOperands =
    0xFFFF;  // Far above any sound charstring; keeps the counts from wrapping.

// Checks nothing: the caller makes sure that left is above 0. Both counters move together, so
// position + left stays the end of the data.
std::uint8_t take(OperandBytes& from) {
  --from.left;
  return from.data[from.position++];
}

// Cuts a name that is too long and ends it with a zero byte, on which every string_view made from
// text relies.
void setName(_t_CFFToken& token, const char* name) {
  token.kind = kCFFOperator;
  std::snprintf(token.text, sizeof token.text, "%s", name);
}

/// What both lexers do first. Answers kCFFOk when there is a byte to read.
std::int32_t begin(OperandBytes& from, _t_CFFToken& token) {
  token = {};
  // A call that gets kCFFOk from here goes on to take at least one byte, so an unmoved position
  // means that the end was already answered. Asking again after kCFFAtEnd gives kCFFUnterminated.
  if (from.position == from.lastPosition) return kCFFUnterminated;
  from.lastPosition = from.position;
  return from.left > 0 ? kCFFOk : kCFFAtEnd;
}

/// Reads the rest of a number that begins with this byte; length is how many more bytes it takes.
std::int32_t number(OperandBytes& from, _t_CFFToken& token, std::uint8_t first) {
  // 28 is followed by two bytes, 29 and 255 by four, 247 to 254 by one. The bytes from 32 to 246
  // hold the whole number themselves, -107 to 107.
  const std::int32_t length = first == 28 ? 2 : first == 29 || first == 255 ? 4 : first >= 247 ? 1 : 0;
  if (from.left < length) return kCFFUnterminated;
  std::uint32_t bytes = 0;
  for (std::int32_t i = 0; i < length; ++i) bytes = bytes << 8 | take(from);
  const auto value = static_cast<std::int32_t>(bytes);
  token.kind = kCFFNumber;
  if (first == 28) {
    // The cast to 16 bits restores the sign: FF FE is -2, not 65534.
    token.value = static_cast<std::int16_t>(bytes);
  } else if (length == 4) {
    token.value = value;
  } else if (first <= 246) {
    token.value = first - 139;
  } else {
    // Continues the one-byte range with 108 to 1131 and the same below zero. 248 followed by 10 is
    // 256 + 10 + 108 = 374; 252 followed by 10 is -374.
    token.value = first <= 250 ? (first - 247) * 256 + value + 108 : -((first - 251) * 256 + value + 108);
  }
  // Kept for blend, whose last operand tells how many operands remain after it.
  from.lastOperand = token.value;
  from.operands = std::min(from.operands + 1, kMostOperands);
  return kCFFOk;
}

std::int32_t real(OperandBytes& from, _t_CFFToken& token) {
  constexpr std::int32_t kLongest = 16;
  // The bytes stay packed in text, with value as their number. A low half of 0xF ends the real: 12
  // A5 FF is 12.5 in three bytes. Without such an end within 16 bytes it counts as unterminated,
  // which also bounds the writes to text.
  for (std::int32_t i = 0; i < kLongest && from.left > 0; ++i) {
    const std::uint8_t byte = take(from);
    token.text[i] = static_cast<char>(byte);
    if ((byte & 0xF) != 0xF) continue;
    token.kind = kCFFReal;
    token.value = i + 1;
    from.lastOperand = token.value;
    from.operands = std::min(from.operands + 1, kMostOperands);
    return kCFFOk;
  }
  return kCFFUnterminated;
}

/// The code after an escape byte; -1 when the data ends, -2 with the token's text set when it is unknown.
std::int32_t escapeCode(OperandBytes& from, _t_CFFToken& token) {
  if (from.left < 1) return -1;
  const std::uint8_t code = take(from);
  if (code < 40) return code;
  token.kind = kCFFOperator;
  // Short codes are padded with a blank: 45 reads "*12. 45*".
  std::snprintf(token.text, sizeof token.text, "*12.%3d*", code);
  return -2;
}

// Everything but data and left starts from the defaults of the type. A negative length counts as
// 0. Only the pointer is kept, so the bytes must outlive the tokenizer.
template <class Tokenizer>
Tokenizer tokenizerOver(const std::uint8_t* data, std::int32_t length) {
  Tokenizer tokenizer;
  tokenizer.data = data;
  tokenizer.left = std::max(length, 0);
  return tokenizer;
}

}  // namespace

_t_CFFTokenizer CreateCFFTokenizer(const std::uint8_t* data, std::int32_t length) {
  return tokenizerOver<_t_CFFTokenizer>(data, length);
}

_t_CSTokenizer CreateCSTokenizer(const std::uint8_t* data, std::int32_t length) {
  return tokenizerOver<_t_CSTokenizer>(data, length);
}

// The first byte decides: 30 begins a real, 28, 29 and 32 upwards an integer, 12 an escape. What
// remains, 0 to 27 and 31, fits the 32 places of kDictOperators.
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
  tokenizer->operands = 0;
  return kCFFOk;
}

std::int32_t NextCSToken(_t_CSTokenizer* tokenizer, _t_CSToken* token) {
  if (const std::int32_t status = begin(*tokenizer, *token); status != kCFFOk) return status;
  const std::uint8_t first = take(*tokenizer);
  // Unlike in DICTs, 29 is no number here but the operator callgsubr.
  if (first == 28 || first >= 32) return number(*tokenizer, *token, first);
  std::int32_t& operands = tokenizer->operands;
  if (first == 12) {
    const std::int32_t code = escapeCode(*tokenizer, *token);
    if (code < 0) return code == -1 ? kCFFUnterminated : kCFFUnknownOperator;
    setName(*token, kCharEscapes[code].name);
    // Arithmetic leaves results for the next operator, so the count is adjusted and not cleared.
    // The lower limit is for broken charstrings that take more than is there.
    operands = std::clamp(operands + kCharEscapes[code].effect, 0, kMostOperands);
    return kCFFOk;
  }
  setName(*token, kCharOperators[first]);
  const std::string_view name = token->text;
  const bool isMask = name == "hintmask" || name == "cntrmask";
  // A stem takes two operands and the halving drops an odd one, so 5 operands add 2 stems.
  // Operands right before a mask count as stems too, and must be added before the mask's length is
  // worked out.
  if (isMask || name == "hstem" || name == "vstem" || name == "hstemhm" || name == "vstemhm") {
    tokenizer->stems = std::min(tokenizer->stems + operands / 2, kMostOperands);
  }
  if (isMask) {
    // One bit for each stem, rounded up: 9 stems take 2 bytes. They must be taken here, or the
    // next call would read them as numbers and operators.
    const std::int32_t length = (tokenizer->stems + 7) / 8;
    if (tokenizer->left < length) return kCFFUnterminated;
    std::uint32_t mask = 0;
    for (std::int32_t i = 0; i < length; ++i) {
      const std::uint8_t byte = take(*tokenizer);
      // The value has room for the first four bytes only; further ones are taken but not kept.
      if (i < 4) mask = mask << 8 | byte;
    }
    token->kind = kCFFMask;
    token->value = static_cast<std::int32_t>(mask);
  }
  // Operators use up their operands, except that blend leaves as many as its last operand says.
  // That number comes from the font and may be negative or huge, hence the clamp.
  operands = name == "blend" ? std::clamp(tokenizer->lastOperand, 0, kMostOperands) : 0;
  return kCFFOk;
}
