#include "shell/support/url/percent.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <new>
#include <optional>
#include <vector>

#include "host/doc_model.h"
#include "host/frame.h"
#include "host/support.h"
#include "host/tools.h"
#include "shell/support/host_text.h"
#include "shell/support/memory.h"

namespace {

using Units = std::vector<std::uint16_t>;

// What is encoded, beside control characters and bytes above 0x7E.
constexpr std::string_view kRFC1738Set = " \"#$%&/:;<=>?@[\\]^`{|}~";
constexpr std::string_view kURLSet = " \"#%<>[\\]^`{}~";
constexpr std::string_view kURLSetWithoutHash = " \"%<>[\\]^`{}~";
constexpr std::string_view kMinimalSet = " #%";

constexpr std::int32_t kHostErrorNoWorkBuffer = 0x40000002;

std::string_view Bytes(const char* data, std::int32_t length) {
  return data != nullptr && length > 0 ? std::string_view(data, static_cast<std::size_t>(length)) : "";
}

std::int32_t Length(const auto& sequence) { return static_cast<std::int32_t>(sequence.size()); }

bool IsHigh(char c) { return (c & 0x80) != 0; }

/// Hands a result over as the conversions do.
template <class Sequence, class Unit>
URLResult Deliver(const Sequence& result, Unit* buffer, std::int32_t* ioLength) {
  const std::int32_t room = buffer != nullptr ? std::max(*ioLength, 0) : 0;
  *ioLength = Length(result);
  std::copy_n(result.begin(), std::min(room, *ioLength), buffer);
  return *ioLength > room ? kURLNoRoom : kURLConverted;
}

/// Runs a conversion that asks the host or needs memory.
template <class Conversion>
URLResult Guarded(Conversion conversion) {
  URLResult result = kURLNotAcceptable;
  try {
    return hostTry([&] { result = conversion(); }) == 0 ? result : kURLNotAcceptable;
  } catch (const std::bad_alloc&) {
    return kURLNoMemory;
  }
}

bool BeginsWithEscape(std::string_view text) {
  return text.size() >= 3 && text[0] == '%' && HexDigitValue(text[1]) >= 0 && HexDigitValue(text[2]) >= 0;
}

std::string Encode(std::string_view text, std::string_view set, bool minimal = false) {
  constexpr std::string_view kDigits = "0123456789ABCDEF";
  std::string out;
  for (; !text.empty(); text.remove_prefix(1)) {
    const auto byte = static_cast<unsigned char>(text[0]);
    const bool special = (minimal ? kMinimalSet : set).find(text[0]) != std::string_view::npos ||
                         (!minimal && (byte < ' ' || byte > '~'));
    if (special && !BeginsWithEscape(text))
      out += {'%', kDigits[byte >> 4], kDigits[byte & 15]};
    else
      out += text[0];
  }
  return out;
}

/// False when a strict decoding stops; out holds what came before.
bool Decode(std::string_view text, bool onlyHigh, bool strict, std::string& out) {
  while (!text.empty()) {
    const bool escape = BeginsWithEscape(text);
    if (text[0] == '%' && !escape && strict) return false;
    const int value = escape ? HexDigitValue(text[1]) * 16 + HexDigitValue(text[2]) : 0;
    const bool decoded = escape && (!onlyHigh || value >= 0x80);
    out += decoded ? static_cast<char>(value) : text[0];
    text.remove_prefix(decoded ? 3 : 1);
  }
  return true;
}

template <class Unit>
std::string ToUTF8(const Unit* units, std::int32_t count) {
  std::string out;
  for (std::int32_t i = 0; i < count; ++i) {
    const unsigned unit = units[i];
    const auto tail = [&](int shift) { return static_cast<char>(0x80 | (unit >> shift & 0x3F)); };
    if (unit < 0x80)
      out += static_cast<char>(unit);
    else if (unit < 0x800)
      out += {static_cast<char>(0xC0 | unit >> 6), tail(0)};
    else
      out += {static_cast<char>(0xE0 | unit >> 12), tail(6), tail(0)};
  }
  return out;
}

/// Nothing for malformed bytes. Sequences may have up to six.
std::optional<Units> FromUTF8(std::string_view bytes) {
  Units out;
  for (std::size_t at = 0; at < bytes.size();) {
    const auto lead = static_cast<unsigned char>(bytes[at++]);
    std::uint32_t value = lead;
    if (lead >= 0x80) {
      int more = std::countl_one(lead) - 1;
      if (more < 1 || more > 5) return {};
      for (value &= 0x3Fu >> more; more > 0; --more) {
        if (at == bytes.size() || (bytes[at] & 0xC0) != 0x80) return {};
        value = value << 6 | (bytes[at++] & 0x3Fu);
      }
    }
    out.push_back(static_cast<std::uint16_t>(value));
  }
  return out;
}

bool IsMultiByteUTF8(std::string_view bytes) {
  return std::any_of(bytes.begin(), bytes.end(), IsHigh) && FromUTF8(bytes).has_value();
}

/// The UTF-8 that a URL spells, if it does.
std::optional<std::string> SpelledUTF8(std::string_view url, bool onlyHigh) {
  std::string decoded;
  if (Decode(url, onlyHigh, true, decoded) && IsMultiByteUTF8(decoded)) return decoded;
  return {};
}

Units Widened(std::string_view latin1) {
  Units units;
  for (const char c : latin1) units.push_back(static_cast<unsigned char>(c));
  return units;
}

URLResult OfHostStatus(std::int32_t status) {
  if (status == kHostConverted || status == kHostConvertNoRoom) return kURLConverted;
  return status == kHostConvertNoMemory ? kURLNoMemory : kURLNotAcceptable;
}

struct HostMemory {
  static char* Allocate(std::size_t size) {
    return static_cast<char*>(QXcalloc(1, static_cast<std::uint32_t>(size)));
  }
  static void Free(char* block) { HostMemFree(block); }
};
struct ArrayMemory {
  static char* Allocate(std::size_t size) { return new (std::nothrow) char[size](); }
  static void Free(char* block) { delete[] block; }
};

/// Calls a conversion twice: for the size, and into a new block.
template <class Memory, class... Flags>
char* Copy(URLResult (*convert)(const char*, std::int32_t, char*, std::int32_t*, Flags...), const char* data,
           std::int32_t length, std::int32_t* outLength, Flags... flags) {
  constexpr std::size_t kEndBytes = 4;
  if (outLength != nullptr) *outLength = 0;
  std::int32_t size = 0;
  const URLResult sized = convert(data, length, nullptr, &size, flags...);
  if (sized != kURLConverted && sized != kURLNoRoom) return nullptr;
  char* const block = Memory::Allocate(static_cast<std::size_t>(size) + kEndBytes);
  if (block == nullptr) return nullptr;
  if (convert(data, length, block, &size, flags...) != kURLConverted) {
    Memory::Free(block);
    return nullptr;
  }
  if (outLength != nullptr) *outLength = size;
  return block;
}

char* InHostMemory(const std::string& text, std::int32_t error) {
  void* const copy = miCopyMem(text.c_str(), static_cast<std::uint32_t>(text.size() + 1));
  if (copy == nullptr) hostRaise(error);
  return static_cast<char*>(copy);
}

}  // namespace

int HexDigitValue(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  if (c >= 'A' && c <= 'F') return c - 'A' + 10;
  return c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
}

// Escapes.

URLResult PercentEncodeRFC1738(const char* data, std::int32_t length, char* buffer, std::int32_t* ioLength) {
  return Deliver(Encode(Bytes(data, length), kRFC1738Set), buffer, ioLength);
}

URLResult PercentEncodeURL(const char* data, std::int32_t length, char* buffer, std::int32_t* ioLength,
                           bool minimal) {
  return Deliver(Encode(Bytes(data, length), kURLSet, minimal), buffer, ioLength);
}

URLResult PercentEncodeURLExceptHash(const char* data, std::int32_t length, char* buffer,
                                     std::int32_t* ioLength, bool minimal) {
  return Deliver(Encode(Bytes(data, length), kURLSetWithoutHash, minimal), buffer, ioLength);
}

URLResult PercentDecodeURL(const char* data, std::int32_t length, char* buffer, std::int32_t* ioLength,
                           bool onlyHigh, bool strict) {
  std::string decoded;
  const bool whole = Decode(Bytes(data, length), onlyHigh, strict, decoded);
  const URLResult result = Deliver(decoded, buffer, ioLength);
  return whole ? result : kURLNotAcceptable;
}

// Texts.

URLResult ConvertURLToUCS2(const char* url, std::int32_t length, std::uint16_t* units, std::int32_t* ioUnits,
                           bool onlyHigh) {
  const auto utf8 = SpelledUTF8(Bytes(url, length), onlyHigh);
  return Deliver(utf8 ? *FromUTF8(*utf8) : Widened(Bytes(url, length)), units, ioUnits);
}

URLResult ConvertURLToSpecifiedQXEncoding(const char* url, std::int32_t length, char* buffer,
                                          std::int32_t* ioLength, bool onlyHigh, HostEncoding encoding) {
  return Guarded([&] {
    const auto utf8 = SpelledUTF8(Bytes(url, length), onlyHigh);
    if (!utf8) return Deliver(Bytes(url, length), buffer, ioLength);
    const Units units = *FromUTF8(*utf8);
    std::string bytes;
    HostBool loss = 0;
    for (int call = 0; call < 2; ++call) {  // for the size, for the bytes
      std::int32_t size = 0;
      const URLResult status = OfHostStatus(HostEncodingConvertEx(units.data(), Length(units), encoding,
                                                                  bytes.data(), Length(bytes), &size, &loss));
      if (status != kURLConverted) return status;
      bytes.resize(static_cast<std::size_t>(size));
    }
    return loss != 0 ? kURLNotAcceptable : Deliver(bytes, buffer, ioLength);
  });
}

URLResult ConvertURLToOSHost(const char* url, std::int32_t length, char* buffer, std::int32_t* ioLength,
                             bool onlyHigh) {
  return Guarded([&] {
    return ConvertURLToSpecifiedQXEncoding(url, length, buffer, ioLength, onlyHigh, HostEncodingGetHost());
  });
}

URLResult ConvertUCS2ToURL(const std::uint16_t* units, std::int32_t count, char* buffer,
                           std::int32_t* ioLength) {
  return Deliver(Encode(ToUTF8(units, count), kURLSetWithoutHash), buffer, ioLength);
}

URLResult ConvertSpecifiedEncodingToURL(const char* bytes, std::int32_t length, HostEncoding encoding,
                                        char* buffer, std::int32_t* ioLength) {
  return Guarded([&] {
    Units units;
    for (int call = 0; call < 2 && length > 0; ++call) {  // for the size, for the units
      std::int32_t count = 0;
      const URLResult status =
          OfHostStatus(HostEncodingConvert(bytes, length, encoding, units.data(), Length(units), &count));
      if (status != kURLConverted) return status;
      units.resize(static_cast<std::size_t>(count));
    }
    return ConvertUCS2ToURL(units.data(), Length(units), buffer, ioLength);
  });
}

URLResult ConvertOSHostToURL(const char* bytes, std::int32_t length, char* buffer, std::int32_t* ioLength) {
  return Guarded(
      [&] { return ConvertSpecifiedEncodingToURL(bytes, length, HostEncodingGetHost(), buffer, ioLength); });
}

// UTF-8.

template <class Unit>
URLResult ConvertUCSToUTF8(const Unit* units, std::int32_t count, char* bytes, std::int32_t* ioLength) {
  return Deliver(ToUTF8(units, count), bytes, ioLength);
}
template URLResult ConvertUCSToUTF8(const unsigned short*, std::int32_t, char*, std::int32_t*);
template URLResult ConvertUCSToUTF8(const unsigned char*, std::int32_t, char*, std::int32_t*);

URLResult ConvertUTF8ToUCS2(const char* bytes, std::int32_t length, std::uint16_t* units,
                            std::int32_t* ioUnits) {
  const auto read = FromUTF8(Bytes(bytes, length));
  return read ? Deliver(*read, units, ioUnits) : kURLNotAcceptable;
}

URLResult ConvertUTF8ToLatin1(const char* bytes, std::int32_t length, char* latin1, std::int32_t* ioLength) {
  const auto read = FromUTF8(Bytes(bytes, length));
  return read ? Deliver(*read, latin1, ioLength) : kURLNotAcceptable;
}

bool IsValidMultiByteUTF8(const char* text) { return IsMultiByteUTF8(text); }

bool NeedsUnicodeBeyondLatin1(const char* utf8) {
  // Bytes from 0x80 to 0xBF continue a character; the leads up to 0xC3 begin those of Latin-1.
  return std::any_of(utf8, utf8 + std::strlen(utf8), [](unsigned char byte) { return byte > 0xC3; });
}

// Copies.

char* PercentEncodeURLCopy(const char* data, std::int32_t length, std::int32_t* outLength, bool minimal) {
  return Copy<HostMemory>(PercentEncodeURL, data, length, outLength, minimal);
}
char* PercentDecodeURLCopy(const char* data, std::int32_t length, std::int32_t* outLength, bool onlyHigh,
                           bool strict) {
  return Copy<HostMemory>(PercentDecodeURL, data, length, outLength, onlyHigh, strict);
}
char* ConvertURLToOSHostCopy(const char* data, std::int32_t length, std::int32_t* outLength, bool onlyHigh) {
  return Copy<HostMemory>(ConvertURLToOSHost, data, length, outLength, onlyHigh);
}
char* ConvertOSHostToURLCopy(const char* data, std::int32_t length, std::int32_t* outLength) {
  return Copy<HostMemory>(ConvertOSHostToURL, data, length, outLength);
}
char* PercentEncodeURLNewCopy(const char* data, std::int32_t length, std::int32_t* outLength, bool minimal) {
  return Copy<ArrayMemory>(PercentEncodeURL, data, length, outLength, minimal);
}
char* PercentDecodeURLNewCopy(const char* data, std::int32_t length, std::int32_t* outLength, bool onlyHigh,
                              bool strict) {
  return Copy<ArrayMemory>(PercentDecodeURL, data, length, outLength, onlyHigh, strict);
}
char* ConvertURLToOSHostNewCopy(const char* data, std::int32_t length, std::int32_t* outLength,
                                bool onlyHigh) {
  return Copy<ArrayMemory>(ConvertURLToOSHost, data, length, outLength, onlyHigh);
}
char* ConvertOSHostToURLNewCopy(const char* data, std::int32_t length, std::int32_t* outLength) {
  return Copy<ArrayMemory>(ConvertOSHostToURL, data, length, outLength);
}

// Host texts.

void QXTextSetSizedURL(HostText text, const char* url, std::int32_t length, bool onlyHigh) {
  if (const auto utf8 = SpelledUTF8(Bytes(url, length), onlyHigh)) {
    HostTextSetUnicode(text, utf8->c_str(), kHostUtf8);
    return;
  }
  Units units = Widened(Bytes(url, length));
  units.push_back(0);
  HostTextSetUnicode(text, units.data(), kHostUtf16Native);
}

void QXTextSetURL(HostText text, const char* url, bool onlyHigh) {
  QXTextSetSizedURL(text, url, Length(std::string_view(url)), onlyHigh);
}

HostText QXTextFromSizedURL(const char* url, std::int32_t length, bool onlyHigh) {
  CQXText text;
  QXTextSetSizedURL(text.text(), url, length, onlyHigh);
  return text.detach();
}

HostText QXTextFromURL(const char* url, bool onlyHigh) {
  return QXTextFromSizedURL(url, Length(std::string_view(url)), onlyHigh);
}

char* QXTextGetURLCopy(HostText text) {
  const std::string utf8 = CQXText(text).utf8();
  if (NeedsUnicodeBeyondLatin1(utf8.c_str()))
    return InHostMemory(Encode(utf8, kURLSetWithoutHash), kHostErrorNoWorkBuffer);
  const Units units = FromUTF8(utf8).value_or(Units{});
  return InHostMemory(std::string(units.begin(), units.end()), kHostErrorNoWorkBuffer);
}

char* QXTextPercentEncodeURL(HostText text) {
  return text != nullptr ? InHostMemory(Encode(CQXText(text).utf8(), kURLSet), kHostErrorNoMemory) : nullptr;
}
