// The record and its memory.

#include <string.h>

#include <algorithm>
#include <cstring>

#include "host/frame.h"
#include "host/support.h"
#include "shell/support/encoded/contents.h"
#include "shell/support/memory.h"
#include "shell/support/strings.h"

using namespace estr;

namespace {

constexpr std::int32_t kHostErrorBadArgument = 0x40000003;
constexpr std::int32_t kStep = 32;             // bytes; capacities are multiples of it
constexpr std::int32_t kWorthShrinking = 128;  // bytes
constexpr std::int32_t kMostBytes = 1 << 29;   // so that sums and doubled capacities stay in 32 bits
/// Zero bytes behind the contents: an 8-bit string may begin like a marked one, and have an odd length.
constexpr std::int32_t kEndBytes = 3;

// The length is given because the first byte is zero and would otherwise end the literal.
constexpr std::string_view kEscape{"\0\x1B", 2};

// The size comes as size_t, so a sum of two lengths is tested before it is narrowed to 32 bits.
std::int32_t Checked(std::size_t size) {
  if (size > kMostBytes) hostRaise(kHostErrorNoMemory);
  return static_cast<std::int32_t>(size);
}

/// Changes the length and ends the string there. Bytes that are gained are the caller's to fill.
void Resize(EStr e, std::int32_t length) {
  // EStrCheckImpl provides more bytes than it is asked for, hence the -1. Length 29 asks for 31
  // and gets at least 32, just enough for 29 and the three zeros; length 30 asks for 32 and gets
  // at least 64.
  EStrCheckImpl(e, length + kEndBytes - 1);
  e->length = length;
  e->hash = 0;
  std::memset(e->bytes + length, 0, kEndBytes);
}

OwnedEStr NewRecord() { return OwnedEStr(static_cast<EStr>(QXSureCalloc(1, sizeof(EStrRec)))); }

/// Takes two letters from the start, if they are there.
std::uint16_t TakeCode(std::string_view& rest) {
  // "en" gives 0x656E, with 'e' in the high byte. Anything but two ASCII letters gives 0 and stays
  // in rest.
  const auto isLetter = [](char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); };
  if (rest.size() < 2 || !isLetter(rest[0]) || !isLetter(rest[1])) return 0;
  const auto code = static_cast<std::uint16_t>(rest[0] << 8 | rest[1]);
  rest.remove_prefix(2);
  return code;
}

}  // namespace

void estr::SetContents(EStr e, std::string_view bytes, ESEncoding encoding) {
  // The copy comes first because Resize may move or shorten the buffer that the bytes point into.
  const std::string copy(bytes);
  Resize(e, Checked(copy.size()));
  copy.copy(e->bytes, copy.size());
  e->encoding = encoding;
}

void estr::Append(EStr e, std::string_view bytes) {
  const std::string copy(bytes);
  // An empty two-byte string may lack its mark, so it is set anew before anything follows it.
  if (IsWide(e->encoding) && EStrIsNull(e)) SetContents(e, kMark, e->encoding);
  const std::int32_t end = e->length;
  Resize(e, Checked(Contents(e).size() + copy.size()));
  copy.copy(e->bytes + end, copy.size());
}

std::u16string estr::Characters(EStr e) {
  // Unsigned bytes keep 0xE9 at 0x00E9; a signed char would be extended to 0xFFE9.
  const auto* const bytes = reinterpret_cast<const unsigned char*>(e->bytes);
  if (!IsWide(e->encoding)) return {bytes, bytes + e->length};
  std::u16string units;
  // Reading starts behind the mark, so FE FF 00 41 gives the one unit 0x0041. An odd byte at the
  // end is dropped.
  for (std::int32_t at = 2; at + 1 < e->length; at += 2)
    units += static_cast<char16_t>(bytes[at] << 8 | bytes[at + 1]);
  return units;
}

void estr::SetCharacters(EStr e, std::u16string_view characters, ESEncoding encoding) {
  std::string bytes(IsWide(encoding) ? kMark : "");
  for (const char16_t c : characters) {
    if (IsWide(encoding)) bytes += static_cast<char>(c >> 8);
    // An 8-bit target keeps just the low byte, so the caller must pass characters that already fit
    // it.
    bytes += static_cast<char>(c);
  }
  SetContents(e, bytes, encoding);
}

void EStrCheckImpl(EStr e, std::int32_t needed) {
  if (needed < 0) hostRaise(kHostErrorBadArgument);
  // The result is strictly above what was asked: 31 gives 32, but 32 gives 64. Growth then
  // doubles, so a capacity of 32 with 100 needed goes through 64 to 128.
  const std::int32_t rounded = Checked(static_cast<std::size_t>(needed)) / kStep * kStep + kStep;
  std::int32_t capacity = e->capacity == 0 ? rounded : e->capacity;
  while (capacity < rounded) capacity *= 2;
  // Shrinking waits until half would do, which avoids moving the buffer for small changes. A
  // capacity of 256 with 100 needed falls to 128, and one of 128 or less never shrinks.
  if (e->capacity > kWorthShrinking && rounded <= e->capacity / 2) capacity = rounded;
  if (capacity == e->capacity) return;
  // When this fails, the string stays what it was.
  e->bytes = static_cast<char*>(QXSureRealloc(e->bytes, static_cast<std::uint32_t>(capacity)));
  e->capacity = capacity;
  if (e->length + kEndBytes <= capacity) return;
  e->length = capacity - kEndBytes - 1;  // less was asked for than it held
  e->hash = 0;
  std::memset(e->bytes + e->length, 0, kEndBytes);
}

void EStrSetSize(EStr e, std::int32_t size, bool zero) {
  if (size < 0) hostRaise(kHostErrorBadArgument);
  // This is worked out before Resize overwrites the old length. Growing from 5 to 8 clears bytes 5
  // to 7; with zero set, all 8 are cleared, a mark included.
  const std::int32_t kept = zero ? 0 : std::min(e->length, size);
  Resize(e, Checked(static_cast<std::size_t>(size)));
  std::fill(e->bytes + kept, e->bytes + size, 0);
}

EStr EStrNewImpl(const char* bytes, ESEncoding encoding) {
  OwnedEStr e = NewRecord();
  EStrSetBytes(e.get(), bytes, encoding);
  return e.release();
}

EStr EStrNewSizeImpl(std::int32_t size, ESEncoding encoding) {
  OwnedEStr e(EStrNewImpl(nullptr, encoding));
  // A negative size passes through for EStrSetSize to refuse. Otherwise the size is at least what
  // the empty string holds, so a Unicode string of size 0 still keeps its 2-byte mark.
  EStrSetSize(e.get(), size < 0 ? size : std::max(size, e->length), false);
  return e.release();
}

EStr EStrCopyImpl(EStr e) {
  OwnedEStr copy = NewRecord();
  EStrAssign(copy.get(), e);
  return copy.release();
}

EStr EStrCopySetEncodingImpl(EStr e, ESEncoding encoding) {
  if (e == nullptr) return nullptr;
  OwnedEStr copy(EStrCopyImpl(e));
  EStrSetEncoding(copy.get(), encoding);
  copy->language = e->language;
  copy->country = e->country;
  return copy.release();
}

void EStrAssign(EStr to, EStr from) {
  if (to == from) return;
  SetContents(to, Contents(from), from->encoding);
  // SetContents has reset the hash, but equal bytes in the same encoding may share the one already
  // worked out.
  to->hash = from->hash;
  to->language = from->language;
  to->country = from->country;
}

void EStrSetBytes(EStr e, const char* bytes, ESEncoding encoding) {
  // An empty text becomes an 8-bit string of length 0, while null in a Unicode encoding gives a
  // string with only the mark.
  if (bytes != nullptr && *bytes == 0 && IsWide(encoding)) encoding = kESEPdfDoc;
  EStrSetBytesWithSize(e, bytes, encoding, bytes != nullptr ? Checked(miStrlen(bytes)) : 0);
}

void EStrSetBytesWithSize(EStr e, const char* bytes, ESEncoding encoding, std::int32_t size) {
  if (size < 0) hostRaise(kHostErrorBadArgument);
  if (bytes == nullptr || size == 0)
    return SetCharacters(e, {}, encoding == kESEAutomatic ? kESEPdfDoc : encoding);
  std::string_view given(bytes, static_cast<std::size_t>(size));
  // An automatic request is tried as Unicode and falls back in the next line when the mark is
  // missing. "Hi" becomes an 8-bit string of 2 bytes, and FE FF 00 48 a Unicode one of 4.
  if (encoding == kESEAutomatic) encoding = kESEUnicode;
  if (IsWide(encoding) && !given.starts_with(kMark)) encoding = kESEPdfDoc;
  if (IsWide(encoding)) given.remove_suffix(given.size() % 2);  // half a unit
  SetContents(e, given, encoding);
  EStrCollapseCountryAndLanguageEscapes(e);
}

void EStrSetUCSBytesWithSize(EStr e, const char* bigEndian, std::int32_t size) {
  if (size < 0) hostRaise(kHostErrorBadArgument);
  // The mark is put in front because EStrSetBytesWithSize would otherwise take the bytes as 8-bit.
  std::string marked(kMark);
  if (bigEndian != nullptr)
    marked.append(bigEndian, size > 0 ? static_cast<std::size_t>(size) : miUCSStrlen(bigEndian));
  EStrSetBytesWithSize(e, marked.data(), kESEUnicode, Checked(marked.size()));
}

void EStrSetHostEndianUCSBytesWithSize(EStr e, const std::uint16_t* units, std::int32_t size) {
  if (size < 0) hostRaise(kHostErrorBadArgument);
  std::u16string text;
  // A size of 6 or 7 reads three units. Null units give an empty string with its mark.
  for (std::int32_t i = 0; units != nullptr && (size > 0 ? i < size / 2 : units[i] != 0); ++i)
    text += static_cast<char16_t>(units[i]);
  SetCharacters(e, text, kESEUnicode);
  EStrCollapseCountryAndLanguageEscapes(e);
}

EStr EStrNewFromQXUns16(const std::uint16_t* units) { return EStrNewFromQXUns16WithLen(units, 0); }

EStr EStrNewFromQXUns16WithLen(const std::uint16_t* units, std::int32_t size) {
  OwnedEStr e = NewRecord();
  EStrSetHostEndianUCSBytesWithSize(e.get(), units, size);
  return e.release();
}

void EStrDelete(EStr e) {
  if (e == nullptr) return;
  QXIfNotNullFree(e->bytes);
  HostMemFree(e);
}

void EStrDeleteSecure(EStr e) {
  if (e == nullptr) return;
  // The whole capacity is wiped, not just the length, since longer earlier contents may have left
  // bytes behind the end. explicit_bzero is used because a plain memset before a free may be
  // optimized away.
  if (e->bytes != nullptr) ::explicit_bzero(e->bytes, static_cast<std::size_t>(e->capacity));
  QXIfNotNullFree(e->bytes);
  ::explicit_bzero(e, sizeof *e);
  HostMemFree(e);
}

void EStrDestroy(EStr* e) {
  if (e != nullptr) EStrDeleteSecure(std::exchange(*e, nullptr));
}

EStr EStrThisIsTheEncoding(EStr e, ESEncoding encoding) {
  e->encoding = encoding;
  e->hash = 0;
  return e;
}

std::int32_t EStrGetCharLen(EStr e) {
  // FE FF 00 41 00 42 has 6 bytes and 2 characters. The max covers a string that was labelled
  // Unicode while shorter than a mark.
  return IsWide(e->encoding) ? std::max(e->length - 2, 0) / 2 : e->length;
}

bool EStrIsNull(EStr e) { return e->length <= (IsWide(e->encoding) ? 2 : 0); }

void EStrCollapseCountryAndLanguageEscapes(EStr e) {
  if (e->encoding != kESEUnicode || EStrIsNull(e)) return;
  std::string_view rest = Contents(e).substr(kMark.size());
  if (!rest.starts_with(kEscape)) return;
  rest.remove_prefix(kEscape.size());
  // The language must be taken before the country. FE FF 00 1B "enUS" 00 1B 00 41 gives 0x656E and
  // 0x5553 and leaves FE FF 00 41. A missing code is stored as 0, and the closing escape is
  // optional.
  e->language = TakeCode(rest);
  e->country = TakeCode(rest);
  if (rest.starts_with(kEscape)) rest.remove_prefix(kEscape.size());
  SetContents(e, std::string(kMark).append(rest), kESEUnicode);
}

EStr EStrFlipBytes(EStr e) {
  if (e->encoding != kESEUnicode) return e;
  // The mark turns into FF FE while the label stays Unicode, so the result no longer passes a test
  // for the mark; a second call restores it.
  for (std::int32_t at = 0; at + 1 < e->length; at += 2) std::swap(e->bytes[at], e->bytes[at + 1]);
  e->hash = 0;
  return e;
}
