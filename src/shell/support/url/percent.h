#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "host/types.h"

// The bytes of a URL: escapes such as "%20", and the texts that they stand for.
//
// The conversions take a buffer, which may be null, and its capacity in *ioLength. They write what fits and
// leave the full count in *ioLength, so a first call without a buffer tells the size. They never raise.

enum _t_ConvertURLErrorCode : std::int32_t {
  kURLConverted = 0,
  kURLNotAcceptable = 1,  ///< A malformed escape or UTF-8 sequence, or an error of the host.
  kURLNoRoom = 2,
  kURLNoMemory = 3,
};
using URLResult = _t_ConvertURLErrorCode;

// Escapes that the input has already stay as they are. minimal: only blanks, "#" and "%" are encoded.
URLResult PercentEncodeRFC1738(const char* data, std::int32_t length, char* buffer, std::int32_t* ioLength);
URLResult PercentEncodeURL(const char* data, std::int32_t length, char* buffer, std::int32_t* ioLength,
                           bool minimal);
URLResult PercentEncodeURLExceptHash(const char* data, std::int32_t length, char* buffer,
                                     std::int32_t* ioLength, bool minimal);
/// onlyHigh: escapes below 0x80 stay. strict: a "%" that begins no escape is an error.
URLResult PercentDecodeURL(const char* data, std::int32_t length, char* buffer, std::int32_t* ioLength,
                           bool onlyHigh, bool strict);

// From a URL to a text. Only a URL whose escapes spell UTF-8 is decoded; any other is taken byte by byte.
URLResult ConvertURLToUCS2(const char* url, std::int32_t length, std::uint16_t* units, std::int32_t* ioUnits,
                           bool onlyHigh);
URLResult ConvertURLToSpecifiedQXEncoding(const char* url, std::int32_t length, char* buffer,
                                          std::int32_t* ioLength, bool onlyHigh, HostEncoding);
URLResult ConvertURLToOSHost(const char* url, std::int32_t length, char* buffer, std::int32_t* ioLength,
                             bool onlyHigh);

// From a text to a URL, by way of UTF-8; "#" stays.
URLResult ConvertUCS2ToURL(const std::uint16_t* units, std::int32_t count, char* buffer,
                           std::int32_t* ioLength);
URLResult ConvertSpecifiedEncodingToURL(const char* bytes, std::int32_t length, HostEncoding, char* buffer,
                                        std::int32_t* ioLength);
URLResult ConvertOSHostToURL(const char* bytes, std::int32_t length, char* buffer, std::int32_t* ioLength);

// UTF-8, unit by unit: no surrogate pairs are joined or made, and bits that a unit cannot hold are dropped.
/// For unsigned short (UCS-2) and unsigned char (Latin-1).
template <class Unit>
URLResult ConvertUCSToUTF8(const Unit* units, std::int32_t count, char* bytes, std::int32_t* ioLength);
URLResult ConvertUTF8ToUCS2(const char* bytes, std::int32_t length, std::uint16_t* units,
                            std::int32_t* ioUnits);
URLResult ConvertUTF8ToLatin1(const char* bytes, std::int32_t length, char* latin1, std::int32_t* ioLength);
/// False for a text of 7-bit bytes alone.
bool IsValidMultiByteUTF8(const char* text);
bool NeedsUnicodeBeyondLatin1(const char* utf8);

// Forms that allocate a terminated result; null on any failure. outLength may be null.
// These are freed with HostMemFree,
char* PercentEncodeURLCopy(const char* data, std::int32_t length, std::int32_t* outLength, bool minimal);
char* PercentDecodeURLCopy(const char* data, std::int32_t length, std::int32_t* outLength, bool onlyHigh,
                           bool strict);
char* ConvertURLToOSHostCopy(const char* data, std::int32_t length, std::int32_t* outLength, bool onlyHigh);
char* ConvertOSHostToURLCopy(const char* data, std::int32_t length, std::int32_t* outLength);
// and these with delete[].
char* PercentEncodeURLNewCopy(const char* data, std::int32_t length, std::int32_t* outLength, bool minimal);
char* PercentDecodeURLNewCopy(const char* data, std::int32_t length, std::int32_t* outLength, bool onlyHigh,
                              bool strict);
char* ConvertURLToOSHostNewCopy(const char* data, std::int32_t length, std::int32_t* outLength,
                                bool onlyHigh);
char* ConvertOSHostToURLNewCopy(const char* data, std::int32_t length, std::int32_t* outLength);

// Host texts. These raise the host's errors; what they answer is the caller's.
void QXTextSetSizedURL(HostText, const char* url, std::int32_t length, bool onlyHigh);
void QXTextSetURL(HostText, const char* url, bool onlyHigh);
HostText QXTextFromSizedURL(const char* url, std::int32_t length, bool onlyHigh);
HostText QXTextFromURL(const char* url, bool onlyHigh);
/// A text that fits into Latin-1 stays plain; any other becomes UTF-8 with escapes.
char* QXTextGetURLCopy(HostText);
char* QXTextPercentEncodeURL(HostText);

/// The value of a hexadecimal digit, or -1.
int HexDigitValue(char);
