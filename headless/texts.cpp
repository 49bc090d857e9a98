/*
 * Keeps Unicode texts as UTF-16 code units and offers them to plug-ins through a table of
 * functions. Input in UTF-8, UTF-16, another encoding or PDF text becomes units on the way in and
 * is converted back on the way out. A change of a text goes through set(), which also drops the
 * cached forms that unicode() and encoded() hand out, so a pointer from either lasts until the
 * text is next changed or destroyed. unicodeCopy(), encodedCopy() and pdfText() leave those caches
 * alone.
 */
#include "headless/texts.h"

#include <locale.h>
#include <wctype.h>

#include <cstring>

#include "headless/calls.h"
#include "headless/files.h"

// Unicode texts as the plug-in handles them.

namespace headless {

std::string shownText(HostText text) { return text != nullptr ? toUtf8(text->units) : std::string(); }

namespace {

/// The text, or a host error for null.
HostTextRec& of(HostText text) {
  if (text == nullptr) raise(kErrorArgument, "no text");
  return *text;
}

HostText make(std::u16string units) {
  auto* const text = new HostTextRec;
  text->units = std::move(units);
  return text;
}

// A string_view must not be built from a null pointer, so null reads as no bytes.
std::string_view bytesOf(const char* bytes) {
  return bytes != nullptr ? std::string_view(bytes) : std::string_view();
}
// A negative size gives an empty view; cast to size_t it would become a huge length.
std::string_view bytesOf(const void* bytes, std::int32_t size) {
  return bytes != nullptr && size > 0
             ? std::string_view(static_cast<const char*>(bytes), static_cast<std::size_t>(size))
             : std::string_view();
}

// Sized input is not searched for an end, so zero units inside it are kept.
std::u16string fromSizedUnicode(const void* units, std::int32_t size, std::int16_t format) {
  const std::string_view bytes = bytesOf(units, size);
  if (format == kHostUtf8) return fromUtf8(bytes);
  if (format != kHostUtf16Big && format != kHostUtf16Native) raise(kErrorArgument, "no Unicode format");
  // Halving drops an odd last byte: 5 bytes give 2 units, and the copy below takes 4 bytes.
  std::u16string out(bytes.size() / 2, u'\0');
  if (!out.empty()) std::memcpy(out.data(), bytes.data(), out.size() * 2);
  if (format == kHostUtf16Big)
    for (char16_t& unit : out) {
      // The pair is read byte by byte, so the result does not depend on the machine's byte order:
      // 00 41 becomes 0x0041.
      const auto* const pair = reinterpret_cast<const unsigned char*>(&unit);
      unit = static_cast<char16_t>(pair[0] << 8 | pair[1]);
    }
  return out;
}

// Measures a text that ends in zero and leaves the conversion to fromSizedUnicode. The end is one
// zero byte in UTF-8 but a zero pair in UTF-16, looked for in steps of two, since a plain "A"
// already holds one zero byte. A longer size is cut to INT32_MAX because it travels as a signed
// 32-bit number.
std::u16string fromUnicode(const void* units, std::int16_t format) {
  if (units == nullptr) return {};
  const char* const bytes = static_cast<const char*>(units);
  std::size_t size = 0;
  if (format == kHostUtf8)
    size = std::strlen(bytes);
  else
    while (bytes[size] != 0 || bytes[size + 1] != 0) size += 2;
  return fromSizedUnicode(units, static_cast<std::int32_t>(std::min<std::size_t>(size, INT32_MAX)), format);
}

std::u16string fromPdfTextEnded(const char* bytes) {
  if (bytes == nullptr) return {};
  std::size_t size = std::strlen(bytes);
  // UTF-16 behind FE FF needs its own search, as strlen stops at the first zero byte: for FE FF 00
  // 41 00 00 it finds 2, this loop 4.
  if (std::strncmp(bytes, "\xFE\xFF", 2) == 0)
    for (size = 2; bytes[size] != 0 || bytes[size + 1] != 0;) size += 2;
  return fromPdfText({bytes, size});
}

HostText newText() { return make({}); }
HostText newFromUnicode(const void* units, std::int16_t format) { return make(fromUnicode(units, format)); }
HostText newFromSizedUnicode(const void* units, std::int32_t size, std::int16_t format) {
  return make(fromSizedUnicode(units, size, format));
}
HostText newFromEncoded(const char* bytes, HostEncoding encoding) {
  return make(fromEncoded(bytesOf(bytes), encoding));
}
HostText newFromSizedEncoded(const char* bytes, std::int32_t size, HostEncoding encoding) {
  return make(fromEncoded(bytesOf(bytes, size), encoding));
}
// The script number is ignored; the bytes are read as UTF-8.
HostText newFromScript(const char* bytes, std::int32_t) { return make(fromUtf8(bytesOf(bytes))); }
HostText newFromSizedScript(const char* bytes, std::int32_t size, std::int32_t) {
  return make(fromUtf8(bytesOf(bytes, size)));
}
HostText newFromPdfText(const char* bytes) { return make(fromPdfTextEnded(bytes)); }
HostText newFromSizedPdfText(const char* bytes, std::int32_t size) {
  return make(fromPdfText(bytesOf(bytes, size)));
}
HostText newFromInt32(std::int32_t number) { return make(fromUtf8(std::to_string(number))); }
HostText newFromUInt32(std::uint32_t number) { return make(fromUtf8(std::to_string(number))); }
// Copies the units alone; the new text builds its own cached forms when asked.
HostText duplicate(HostText text) { return make(of(text).units); }
void destroy(HostText text) { delete text; }

// The units are converted before set() clears the caches, so a pointer that unicode() gave for
// this same text is still valid input.
void setUnicode(HostText text, const void* units, std::int16_t format) {
  of(text).set(fromUnicode(units, format));
}
void setSizedUnicode(HostText text, const void* units, std::int32_t size, std::int16_t format) {
  of(text).set(fromSizedUnicode(units, size, format));
}
void setEncoded(HostText text, const char* bytes, HostEncoding encoding) {
  of(text).set(fromEncoded(bytesOf(bytes), encoding));
}
void setPdfText(HostText text, const char* bytes) { of(text).set(fromPdfTextEnded(bytes)); }
void makeEmpty(HostText text) { of(text).set({}); }
// The copy is made first, so a text may be assigned to itself.
void assign(HostText target, HostText source) { of(target).set(std::u16string(of(source).units)); }
void append(HostText text, HostText tail) { of(text).set(text->units + of(tail).units); }

// Works on a copy and stores it at the end, so the replacement may be the very text that is
// changed. An empty pattern leaves the text alone, as it would match at every position.
void replaceAll(HostText text, const std::u16string& what, HostText with) {
  std::u16string out = of(text).units;
  const std::u16string& other = of(with).units;
  if (what.empty()) return;
  // The search goes on behind the inserted text, so a replacement that contains the pattern is not
  // replaced again. With "a" to "aa", "a-a" becomes "aa-aa" while the position goes 0, 2, 3, 5.
  for (std::size_t at = 0; (at = out.find(what, at)) != std::u16string::npos; at += other.size())
    out.replace(at, what.size(), other);
  text->set(std::move(out));
}
void replace(HostText text, HostText what, HostText with) {
  replaceAll(text, std::u16string(of(what).units), with);
}
void replaceAscii(HostText text, const char* what, HostText with) {
  replaceAll(text, fromUtf8(bytesOf(what)), with);
}

const std::uint16_t* unicode(HostText text) {
  auto& shown = of(text).shown;
  // Empty means not built yet, since a built form holds at least the closing zero, even for an
  // empty text.
  if (shown.empty()) {
    shown.assign(text->units.begin(), text->units.end());
    shown.push_back(0);
  }
  return shown.data();
}

void* unicodeCopy(HostText text, std::int16_t format) {
  const std::u16string& units = of(text).units;
  if (format == kHostUtf8) return hostCopy(toUtf8(units));
  if (format == kHostUtf16Big) return hostCopy(toUtf16Big(units));
  if (format != kHostUtf16Native) raise(kErrorArgument, "no Unicode format");
  return hostCopy({reinterpret_cast<const char*>(units.data()), units.size() * 2});
}

// Converts once for each encoding and keeps the result. Map nodes do not move, so asking for a
// second encoding leaves the pointer for the first one valid.
const char* encoded(HostText text, HostEncoding encoding) {
  auto& known = of(text).encoded;
  const auto found = known.find(encoding);
  return (found != known.end() ? found : known.emplace(encoding, toEncoded(text->units, encoding)).first)
      ->second.c_str();
}
char* encodedCopy(HostText text, HostEncoding encoding) {
  return hostCopy(toEncoded(of(text).units, encoding));
}
const char* scriptText(HostText text, std::int32_t) { return encoded(text, hostEncoding()); }
char* scriptTextCopy(HostText text, std::int32_t) { return encodedCopy(text, hostEncoding()); }

// The length counts bytes, and a caller may decline it with null. It matters when the result is
// UTF-16, which may contain zero bytes.
char* pdfText(HostText text, std::int32_t* length) {
  const std::string bytes = toPdfText(of(text).units);
  if (length != nullptr) *length = static_cast<std::int32_t>(bytes.size());
  return hostCopy(bytes);
}

HostEncoding bestEncoding(HostText, HostEncoding preferred) { return preferred; }
// Null counts as empty here instead of raising.
HostBool isEmpty(HostText text) { return text == nullptr || text->units.empty(); }

// Orders by code unit, not by code point: U+1F600 begins with D83D and so comes before U+FF01.
std::int32_t compareExactly(HostText a, HostText b) { return of(a).units.compare(of(b).units); }
// Folds copies to lower case unit by unit, then compares. "B" comes after "a" here, while
// compareExactly puts it first, 0x42 before 0x61.
std::int32_t compare(HostText a, HostText b) {
  // Made once and kept, so the folding does not hang on the user's locale. If it cannot be made,
  // the comparison is case-sensitive.
  static const locale_t anywhere = ::newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  const auto folded = [](std::u16string text) {
    if (anywhere != nullptr)
      for (char16_t& unit : text) unit = static_cast<char16_t>(::towlower_l(unit, anywhere));
    return text;
  };
  return folded(of(a).units).compare(folded(of(b).units));
}

void leaveCode(HostText, std::uint16_t) {}
void leave(HostText) {}
void leaveFiltered(HostText, std::int16_t) {}

// Functions that may call raise are entered through guarded; those entered bare never call it.
const TablePart<ExtraTable> texts(0x60000, [](auto& table) {
  table.provide(HostTextNew, guarded<newText>)
      .provide(HostTextFromUnicode, guarded<newFromUnicode>)
      .provide(HostTextFromSizedUnicode, guarded<newFromSizedUnicode>)
      .provide(HostTextFromEncoded, guarded<newFromEncoded>)
      .provide(HostTextFromSizedEncoded, guarded<newFromSizedEncoded>)
      .provide(HostTextFromScriptText, guarded<newFromScript>)
      .provide(HostTextFromSizedScriptText, guarded<newFromSizedScript>)
      .provide(HostTextFromPDText, guarded<newFromPdfText>)
      .provide(HostTextFromSizedPDText, guarded<newFromSizedPdfText>)
      .provide(HostTextDestroy, destroy)
      .provide(HostTextSetUnicode, guarded<setUnicode>)
      .provide(HostTextSetSizedUnicode, guarded<setSizedUnicode>)
      .provide(HostTextSetEncoded, guarded<setEncoded>)
      .provide(HostTextSetPDText, guarded<setPdfText>)
      .provide(HostTextGetUnicode, guarded<unicode>)
      .provide(HostTextGetUnicodeCopy, guarded<unicodeCopy>)
      .provide(HostTextGetEncoded, guarded<encoded>)
      .provide(HostTextGetEncodedCopy, guarded<encodedCopy>)
      .provide(HostTextGetScriptText, guarded<scriptText>)
      .provide(HostTextGetScriptTextCopy, guarded<scriptTextCopy>)
      .provide(HostTextGetPDText, guarded<pdfText>)
      .provide(HostTextGetBestEncoding, bestEncoding)
      .provide(HostTextSetCountryCode, leaveCode)
      .provide(HostTextSetLanguageCode, leaveCode)
      .provide(HostTextAppend, guarded<append>)
      .provide(HostTextAssign, guarded<assign>)
      .provide(HostTextDup, guarded<duplicate>)
      .provide(HostTextCompare, guarded<compare>)
      .provide(HostTextReplace, guarded<replace>)
      .provide(HostTextReplaceASCII, guarded<replaceAscii>)
      .provide(HostTextIsEmpty, isEmpty)
      .provide(HostTextPrepareForDialog, leave)
      .provide(HostTextFromInt32, guarded<newFromInt32>)
      .provide(HostTextFromUInt32, guarded<newFromUInt32>)
      .provide(HostTextMakeEmpty, guarded<makeEmpty>)
      .provide(HostTextCompareCaseSensitive, guarded<compareExactly>)
      .provide(HostTextFilterForUI, leaveFiltered);
});

}  // namespace

}  // namespace headless
