#pragma once
#include <cstdint>
#include <memory>

#include "host/types.h"

// A string that knows its encoding: either UTF-16, high byte first, behind the mark FE FF, or 8-bit bytes. It
// also keeps the language and country that a PDF text string may begin with.
//
// What a function with "New" or "Copy" in its name answers is the caller's, who ends it with EStrDelete. A
// failed allocation raises host error 2. encoded_string_ops.h has the operations on the contents.

/// The numbers from 5 to 14, and 16, are further encodings of other platforms; here they are kESEPdfDoc.
enum ESEncoding : std::int32_t {
  kESEHost = 0,
  kESEPdfDoc = 1,
  kESEUnicode = 2,
  /// Only a request. For given bytes: Unicode when they have the mark. As a target: the PDF document
  /// encoding when nothing is lost, else Unicode.
  kESEAutomatic = 3,
  kESEShiftJIS = 4,
  kESEHostToo = 15,
  kESEBest = 17,  ///< As a target: what suits the text best. As a preference: none.
  kESEUnicodeWithEscapes = 18,
};

/// In the host's memory, like its bytes. Zero bytes follow the contents, enough to end them in either form.
struct EStrRec {
  ESEncoding encoding;
  char* bytes;
  std::int32_t length;  ///< In bytes, with the mark.
  std::int32_t capacity;
  std::uint32_t hash;               ///< 0 until it is asked for, and again after every change.
  std::uint16_t language, country;  ///< Two letters, the first in the high byte; 0 for none.
};
using EStr = EStrRec*;

void EStrDelete(EStr);
/// Wipes the memory first.
void EStrDeleteSecure(EStr);
/// The same, and the variable becomes null.
void EStrDestroy(EStr*);

struct EStrDeleter {
  void operator()(EStr e) const { EStrDelete(e); }
};
using OwnedEStr = std::unique_ptr<EStrRec, EStrDeleter>;

// Making and setting. Bytes without the mark are never Unicode, whatever is asked for. A language escape at
// the start of a Unicode text is taken out and kept as its language and country.
EStr EStrNewImpl(const char* bytes, ESEncoding);
/// So many bytes, all zero but for the mark.
EStr EStrNewSizeImpl(std::int32_t size, ESEncoding);
EStr EStrCopyImpl(EStr);
EStr EStrCopySetEncodingImpl(EStr, ESEncoding);
void EStrAssign(EStr to, EStr from);
void EStrSetBytes(EStr, const char* bytes, ESEncoding);
void EStrSetBytesWithSize(EStr, const char* bytes, ESEncoding, std::int32_t size);
// Units without the mark. Sizes count bytes; 0 means up to the first zero unit.
void EStrSetUCSBytesWithSize(EStr, const char* bigEndian, std::int32_t size);
void EStrSetHostEndianUCSBytesWithSize(EStr, const std::uint16_t* units, std::int32_t size);
EStr EStrNewFromQXUns16(const std::uint16_t* units);
EStr EStrNewFromQXUns16WithLen(const std::uint16_t* units, std::int32_t size);
/// Bytes that are gained are zero; with `zero` all are.
void EStrSetSize(EStr, std::int32_t size, bool zero);
/// Fits the buffer to more than so many bytes.
void EStrCheckImpl(EStr, std::int32_t needed);

inline char* EStrGetBytes(EStr e) { return e->bytes; }
inline std::int32_t EStrGetLen(EStr e) { return e->length; }
inline ESEncoding EStrGetEncoding(EStr e) { return e->encoding; }
inline std::uint16_t EStrGetLanguage(EStr e) { return e->language; }
inline std::uint16_t EStrGetCountry(EStr e) { return e->country; }
/// Changes the label, not the bytes.
EStr EStrThisIsTheEncoding(EStr, ESEncoding);
/// Characters are the units of a Unicode string, and the bytes of any other.
std::int32_t EStrGetCharLen(EStr);
bool EStrIsNull(EStr);
/// As UTF-16, a byte read in the PDF document encoding; 0 where there is no character.
std::uint16_t EStrCharAt(EStr, std::int32_t index);

// Encodings.
/// Converts; characters that the target lacks become bullets.
void EStrSetEncoding(EStr, ESEncoding);
/// To the encoding of the user interface, as kESEHost; for the scripts 32 and -1 to Unicode.
void EStrSetEncodingWithPDScript(EStr, std::int32_t script);
/// kESEHost when the host has no table for scripts.
ESEncoding EStrGetBestESEEncoding(EStr);
ESEncoding EStrGetBestEncodingWithPref(EStr, ESEncoding preferred);
/// Converts with kESEAutomatic; null when that gives the PDF document encoding.
HostEncoding EStrGetBestEncoding(EStr);
HostEncoding ConvertEncodingToPtfm(ESEncoding);
ESEncoding ConvertPtfmToEncoding(HostEncoding);
std::int32_t ESEToFontType(ESEncoding);
ESEncoding FontTypeToESE(std::int32_t type);
/// The bytes, read in that encoding, as a marked string for the caller to free. The outputs may be null.
char* ESHost2UCS(EStr, HostEncoding, std::int32_t* outLength, HostBool* loss);
void EStrCollapseCountryAndLanguageEscapes(EStr);
/// Swaps the bytes of every unit of a Unicode string, the mark too.
EStr EStrFlipBytes(EStr);
/// Whether the host's user interface runs from right to left.
bool IsUIMirrored();

// Host texts and PDF objects.
HostText QXTextFromEStr(EStr);
EStr EStrNewFromQXText(HostText);
/// The text of a string, name or stream; numbers and truth values as they are written.
EStr EStrNewFromObxObjImpl(ObxObj);
EStr EStrSetBytesFromObxObj(EStr, ObxObj);
void EStrObxDictPut(ObxObj dict, HostAtom key, EStr);
/// Null unless there is a string.
EStr EStrObxDictGet(ObxObj dict, HostAtom key);
