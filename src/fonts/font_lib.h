#pragma once
#include <cstdint>

#include "host/types.h"

// What the font library offers: from the bytes that a page shows to text, widths and boxes.
//
// One document record lives for a run. FontedTextSetFontEx makes a font current; the conversions take a font
// record, or null for the current one. A font record stays valid until FontedTextDocFinish. Nothing here
// throws: a host error ends as err -12 or as a false answer.

struct _t_FTData;
struct _t_FTFontData;

/// What err can say. The message for -k is number 53 + k of the error texts.
enum FontError : std::int32_t {
  kFontOk = 0,
  kFontBadParameter = -1,
  kFontBad = -2,
  kFontBadType0 = -3,
  kFontBadType1 = -4,
  kFontBadType2 = -5,
  kFontBadType3 = -6,
  kFontUnsupportedType0 = -7,
  kFontUnsupportedType1 = -8,
  kFontUnsupportedType2 = -9,
  kFontUnsupportedType3 = -10,
  kFontNoMemory = -11,
  kFontHostError = -12,
  kFontFull = -13,
  kFontGlyphMissing = -14,
  kFontCannotChange = -15,
  kFontNoCMap = -16,
};

extern "C" {

void FontedTextInit();
void FontedTextFinish();
/// folder is where CMap files are looked for; null leaves it to the host.
void FontedTextDocInitEx(HostDoc, _t_FTData** out, const char* folder);
void FontedTextDocInit(HostDoc, _t_FTData** out);
void FontedTextDocFinish(HostDoc, _t_FTData*);

/// Parses the font dictionary and makes it current. With isNew given, a font that was parsed from an equal
/// dictionary is taken instead, and isNew tells which it was.
_t_FTFontData* FontedTextSetFontEx(HostDoc, _t_FTData*, ObxObj font, HostAtom fallback, std::int32_t* err,
                                   std::int16_t* isNew);
/// Stands for a font that could not be read, for the reason given: its codes have a length, and no text that
/// is known.
_t_FTFontData* FontedTextUnreadFont(_t_FTData*, ObxObj font, std::int32_t err);
/// That reason; 0 for a font that was read.
std::int32_t FontedTextErrorOf(const _t_FTFontData*);
/// The name of the last font that could not be read, for the message that says so.
const char* FontedTextRefusedFont(const _t_FTData*);
_t_FTFontData* FontedTextSetFont(HostDoc, _t_FTData*, ObxObj font, HostAtom fallback);

// The conversions answer -2 for bad arguments.

std::int32_t CharCodeSize(_t_FTFontData*, _t_FTData*, std::uint16_t code);
/// Answers the number of bytes used; count gets the number of codes.
std::int32_t StringToCharCode(_t_FTFontData*, _t_FTData*, const std::uint8_t* bytes, std::int32_t length,
                              std::uint16_t* codes, std::int32_t capacity, std::int32_t* count);
/// Answers the number of codes converted; count gets the number of values. A code gives 0 to 7 values, and
/// 0xFFFD where its text is unknown.
std::int32_t CharCodeToUnicode(_t_FTFontData*, _t_FTData*, const std::uint16_t* codes, std::int32_t length,
                               std::uint16_t* values, std::int32_t capacity, std::int32_t* count);
/// One byte for each code: 0 when its text is unknown.
std::int32_t CharCodeToUniDefined(_t_FTFontData*, _t_FTData*, const std::uint16_t* codes, std::int32_t length,
                                  std::uint8_t* flags);
/// Two numbers for each code, horizontal and vertical advance, in thousandths of the text size.
std::int32_t CharCodeToDisplacement(_t_FTFontData*, _t_FTData*, const std::uint16_t* codes,
                                    std::int32_t length, std::int32_t* pairs);
/// How many times as wide the letters of a single-byte font are as those of a common text face at the same
/// text size. Where it has none 1 if it measures in thousandths of that size, as other fonts do, else 0.
float LetterScale(const _t_FTFontData&);
/// How far a sign of mathematics hangs down from its origin, in thousandths of the text size, as its name
/// tells. Its middle is that of the line. 0 for what stands on the line.
std::int32_t HangingDepth(const _t_FTFontData&, std::uint8_t code);
/// Whether any code in use is a letter or a digit, as in all faces for text.
bool HasLettersOrDigits(const _t_FTFontData&);
/// Whether a font is bold though its name tells no weight: some programs number their fonts, as "CIDFont+F2".
bool IsBoldWithoutName(const _t_FTFontData&);
/// How wide all letters of a typewriter's font are, in thousandths of the text size; 0 where they differ.
/// Those of typesetters and browsers often do not say that they are such fonts.
std::int32_t WidthOfLetters(const _t_FTFontData&);
/// Left, right, top, bottom of the codes set side by side, in thousandths of the text size.
std::int32_t CharCodeToBBox(_t_FTFontData*, _t_FTData*, const std::uint16_t* codes, std::int32_t length,
                            std::int32_t* box);

/// A code that shows the glyph and reads as the values: one that exists (existed becomes 1), or a new one,
/// entered into the font dictionary. 0 on failure.
std::uint16_t InsertCharCodeEx(_t_FTFontData*, _t_FTData*, const std::uint16_t* values, std::int32_t count,
                               const char* glyph, std::int16_t* existed, std::int32_t* err);
std::uint16_t InsertCharCode(_t_FTFontData*, _t_FTData*, const std::uint16_t* values, std::int32_t count,
                             const char* glyph, std::int16_t* existed);
/// The same for a code that shows what another one of a single-byte font shows.
std::uint16_t InsertTwinCode(_t_FTFontData*, std::uint16_t code, std::uint16_t value, std::int16_t* existed);

/// How wide a new blank is, in thousandths of the text size.
inline constexpr std::int16_t kNewBlankWidth = 250;
/// A code that reads as the value, a blank of some kind, in a font that has none. It may show the same glyph
/// as the code given, which the page shows, so it is to be drawn invisibly. 0 where the font has no room, or
/// where readers would no longer guess what its other codes say.
std::uint16_t InsertBlankCode(_t_FTFontData*, _t_FTData*, std::uint16_t value, std::uint16_t shown);

/// What a code says from now on; "WriteToUni" tells the readers.
void SetCodeText(_t_FTFontData*, std::uint16_t code, const std::uint16_t* values, std::int32_t count);
/// Whether the file itself tells the text of all codes.
bool HasToUni(_t_FTFontData*, _t_FTData*);
/// Writes the text of all codes into the font dictionary, as "ToUnicode".
bool WriteToUni(_t_FTFontData*, _t_FTData*);

}  // extern "C"
