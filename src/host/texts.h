#pragma once
#include "host/op.h"

// Unicode texts, property stores and times.

struct ExtraTable {
  static constexpr const char* name = "QXExtra";
  static constexpr unsigned top = 141;
};

template <unsigned Selector, class Signature>
using ExtraOp = HostOp<ExtraTable, Selector, Signature>;

/// Formats of Unicode bytes. UTF-8 ends with one zero byte, the others with a zero unit.
inline constexpr std::int16_t kHostUtf16Big = 0;     ///< UTF-16, high byte first.
inline constexpr std::int16_t kHostUtf16Native = 1;  ///< UTF-16 in machine order.
inline constexpr std::int16_t kHostUtf8 = 2;

/// A point in time by its parts.
struct HostDateTime {
  std::int16_t year, month, day, hour, minute, second, millisecond;
  std::int16_t weekday;    ///< Sunday is 0.
  std::int16_t utcOffset;  ///< In half hours, positive east.
};

/// One entry of the array that HostCabFromTable reads; a null key ends it.
struct HostCabEntry {
  const char* key;
  const char* type;  ///< kHostCabBool, or the name that HostCabGetPointer asks for.
  std::uintptr_t value;
};
inline constexpr const char* kHostCabBool = "Bool";

// Texts. Every text that an operation answers belongs to the caller, who ends it with HostTextDestroy.
// Sizes of Unicode are bytes, whatever the format.
inline constexpr ExtraOp<3, HostText()> HostTextNew{};
inline constexpr ExtraOp<4, HostText(const void* units, std::int16_t format)> HostTextFromUnicode{};
inline constexpr ExtraOp<5, HostText(const void* units, std::int32_t size, std::int16_t format)>
    HostTextFromSizedUnicode{};
inline constexpr ExtraOp<6, HostText(const char* bytes, HostEncoding)> HostTextFromEncoded{};
inline constexpr ExtraOp<7, HostText(const char* bytes, std::int32_t size, HostEncoding)>
    HostTextFromSizedEncoded{};
inline constexpr ExtraOp<8, HostText(const char* bytes, std::int32_t script)> HostTextFromScriptText{};
inline constexpr ExtraOp<9, HostText(const char* bytes, std::int32_t size, std::int32_t script)>
    HostTextFromSizedScriptText{};
/// From a PDF text string: UTF-16 behind FE FF up to a zero unit, else PDFDocEncoding up to a zero byte.
inline constexpr ExtraOp<10, HostText(const char* bytes)> HostTextFromPDText{};
inline constexpr ExtraOp<11, HostText(const char* bytes, std::int32_t length)> HostTextFromSizedPDText{};
inline constexpr ExtraOp<12, void(HostText)> HostTextDestroy{};
inline constexpr ExtraOp<13, void(HostText, const void* units, std::int16_t format)> HostTextSetUnicode{};
inline constexpr ExtraOp<14, void(HostText, const void* units, std::int32_t size, std::int16_t format)>
    HostTextSetSizedUnicode{};
inline constexpr ExtraOp<15, void(HostText, const char* bytes, HostEncoding)> HostTextSetEncoded{};
inline constexpr ExtraOp<19, void(HostText, const char* bytes)> HostTextSetPDText{};
/// In machine order; the text keeps the units until it changes.
inline constexpr ExtraOp<21, const std::uint16_t*(HostText)> HostTextGetUnicode{};
/// A copy that the caller frees with HostMemFree; so are all copies below.
inline constexpr ExtraOp<22, void*(HostText, std::int16_t format)> HostTextGetUnicodeCopy{};
/// The text keeps the bytes until it changes.
inline constexpr ExtraOp<23, const char*(HostText, HostEncoding)> HostTextGetEncoded{};
inline constexpr ExtraOp<24, char*(HostText, HostEncoding)> HostTextGetEncodedCopy{};
inline constexpr ExtraOp<25, const char*(HostText, std::int32_t script)> HostTextGetScriptText{};
inline constexpr ExtraOp<26, char*(HostText, std::int32_t script)> HostTextGetScriptTextCopy{};
/// PDFDocEncoding when every character fits, else UTF-16 behind FE FF. Two zero bytes follow the length.
inline constexpr ExtraOp<27, char*(HostText, std::int32_t* length)> HostTextGetPDText{};
inline constexpr ExtraOp<28, HostEncoding(HostText, HostEncoding preferred)> HostTextGetBestEncoding{};
inline constexpr ExtraOp<31, void(HostText, std::uint16_t code)> HostTextSetCountryCode{};
inline constexpr ExtraOp<33, void(HostText, std::uint16_t code)> HostTextSetLanguageCode{};
inline constexpr ExtraOp<34, void(HostText, HostText tail)> HostTextAppend{};
inline constexpr ExtraOp<36, void(HostText target, HostText source)> HostTextAssign{};
inline constexpr ExtraOp<37, HostText(HostText)> HostTextDup{};
/// Below 0, 0 or above 0; case does not count.
inline constexpr ExtraOp<38, std::int32_t(HostText, HostText)> HostTextCompare{};
/// Replaces every occurrence.
inline constexpr ExtraOp<39, void(HostText, HostText what, HostText with)> HostTextReplace{};
inline constexpr ExtraOp<40, void(HostText, const char* what, HostText with)> HostTextReplaceASCII{};
inline constexpr ExtraOp<90, HostBool(HostText)> HostTextIsEmpty{};
/// Prepares a copy for a dialog item.
inline constexpr ExtraOp<91, void(HostText)> HostTextPrepareForDialog{};
inline constexpr ExtraOp<92, HostText(std::int32_t)> HostTextFromInt32{};
inline constexpr ExtraOp<93, HostText(std::uint32_t)> HostTextFromUInt32{};
inline constexpr ExtraOp<94, void(HostText)> HostTextMakeEmpty{};
inline constexpr ExtraOp<139, std::int32_t(HostText, HostText)> HostTextCompareCaseSensitive{};
/// Applied to every text of the string tables, with the preference "uiStringFilter".
inline constexpr ExtraOp<141, void(HostText, std::int16_t filter)> HostTextFilterForUI{};

// Property stores.
inline constexpr ExtraOp<41, HostCab()> HostCabNew{};
inline constexpr ExtraOp<42, HostCab(const HostCabEntry*)> HostCabFromTable{};
inline constexpr ExtraOp<43, void(HostCab)> HostCabDestroy{};
inline constexpr ExtraOp<44, std::int32_t(HostCab)> HostCabCount{};
inline constexpr ExtraOp<45, HostBool(HostCab, const char* key)> HostCabKnown{};
/// The pointer under the key, if it was stored under that type name.
inline constexpr ExtraOp<57, void*(HostCab, const char* key, const char* type)> HostCabGetPointer{};
/// The store takes the value over.
inline constexpr ExtraOp<62, void(HostCab, const char* key, HostCab value)> HostCabPutCab{};
/// The store keeps a copy.
inline constexpr ExtraOp<71, void(HostCab, const char* key, HostText)> HostCabPutText{};
inline constexpr ExtraOp<77, void(HostCab)> HostCabMakeEmpty{};
inline constexpr ExtraOp<80, HostCab(HostCab)> HostCabDup{};
inline constexpr ExtraOp<83, void(HostCab target, HostCab second, std::int32_t how)> HostCabMerge{};

inline constexpr std::int32_t kHostCabAddMissing = 1;  ///< Adds the entries that the target lacks.
inline constexpr std::int32_t kHostCabReplace = 4;     ///< Takes over every entry of the second store.
inline constexpr std::int32_t kHostCabReplaceAll = 5;  ///< The same.
inline constexpr std::int32_t kHostCabKeepCommon =
    6;  ///< Drops the entries whose keys the second store lacks.

// Times.
inline constexpr ExtraOp<98, HostTime()> HostTimeNew{};
inline constexpr ExtraOp<102, void(HostTime)> HostTimeDestroy{};
inline constexpr ExtraOp<109, void(HostTime)> HostTimeMakeLocal{};
inline constexpr ExtraOp<111, void(HostTime, const HostDateTime*)> HostTimeSetFromRec{};
/// The PDF date, with its zone; freed by the caller. The format is 1.
inline constexpr ExtraOp<118, char*(HostTime, std::int32_t format)> HostTimeGetDateString{};
inline constexpr ExtraOp<120, void(HostTime, HostDateTime* out)> HostTimeGetRec{};
