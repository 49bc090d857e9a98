/*
 * Converts text between UTF-16 and the bytes of a named encoding, with UTF-8 as the step between.
 * PDFDocEncoding goes through qpdf, UTF-8 is handled here, and other encodings go through iconv.
 * What can't be converted becomes U+FFFD on the way in and a question mark on the way out.
 * fromPdfText and toPdfText build on this and choose the form of a PDF string by its leading mark.
 */
#include <iconv.h>

#include <cerrno>
#include <qpdf/QUtil.hh>

#include "headless/store.h"
#include "headless/texts.h"

// Bytes of an encoding to Unicode and back.

namespace headless {

namespace {

// Points above U+FFFF take two units. 0xD7C0 is 0xD800 less 0x40, which takes off the 0x10000 in
// the same step: U+1F600 gives 0xD83D and 0xDE00.
void appendPoint(std::u16string& out, char32_t point) {
  if (point > 0xFFFF) {
    out += static_cast<char16_t>(0xD7C0 + (point >> 10));
    out += static_cast<char16_t>(0xDC00 + (point & 0x3FF));
  } else {
    out += static_cast<char16_t>(point);
  }
}

/// The next character, U+FFFD for half a pair.
char32_t nextPoint(std::u16string_view text, std::size_t& at) {
  const char16_t unit = text[at++];
  if (unit < 0xD800 || unit > 0xDFFF) return unit;
  // Only the one unit is consumed, so whatever follows a lone high half is read as a character of
  // its own.
  if (unit >= 0xDC00 || at == text.size() || text[at] < 0xDC00 || text[at] > 0xDFFF) return 0xFFFD;
  return 0x10000 + ((unit - 0xD800u) << 10) + (text[at++] - 0xDC00u);
}

// The first byte tells the length and each tail byte carries six bits: U+20AC becomes E2 82 AC.
void appendUtf8(std::string& out, char32_t point) {
  const auto tail = [&](int shift) { out += static_cast<char>(0x80 | ((point >> shift) & 0x3F)); };
  if (point < 0x80) {
    out += static_cast<char>(point);
  } else if (point < 0x800) {
    out += static_cast<char>(0xC0 | (point >> 6));
    tail(0);
  } else if (point < 0x10000) {
    out += static_cast<char>(0xE0 | (point >> 12));
    tail(6);
    tail(0);
  } else {
    out += static_cast<char>(0xF0 | (point >> 18));
    tail(12);
    tail(6);
    tail(0);
  }
}

// A null encoding stands for PDFDocEncoding; the handles are compared, not the names.
bool isPdfDoc(HostEncoding encoding) {
  return encoding == nullptr || encoding == encodingNamed("PDFDocEncoding");
}

// The handle is an atom's number held in a pointer. The range is checked before the cast, since
// narrowing a large value could hit the number of some other atom.
const std::string& nameOf(HostEncoding encoding) {
  const auto number = reinterpret_cast<std::uintptr_t>(encoding);
  const std::string& name = atomText(number < kHostNoAtom ? static_cast<HostAtom>(number) : kHostNoAtom);
  if (name.empty()) raise(kErrorArgument, "not an encoding");  // the C library would take the locale's
  return name;
}

/// A conversion of the C library.
class Converter {
 public:
  // Raising here means the destructor never runs on a failed handle. Copies are deleted because
  // two owners would close the same handle twice.
  Converter(const char* to, const char* from) : handle_(::iconv_open(to, from)) {
    if (handle_ == reinterpret_cast<iconv_t>(-1))
      raise(kErrorArgument, std::string("no encoding ") + from + " to " + to);
  }
  ~Converter() { ::iconv_close(handle_); }
  Converter(const Converter&) = delete;
  Converter& operator=(const Converter&) = delete;

  /// Appends what the bytes become; answers how many of them were converted.
  std::size_t run(std::string_view bytes, std::string& out) {
    char* in = const_cast<char*>(bytes.data());
    std::size_t left = bytes.size();
    while (left > 0) {
      char buffer[1024];
      char* end = buffer;
      std::size_t room = sizeof buffer;
      const std::size_t result = ::iconv(handle_, &in, &left, &end, &room);
      // Kept at once, since the append below may allocate and change errno.
      const int reason = errno;
      out.append(buffer, sizeof buffer - room);
      // A full buffer only calls for another round. Any other error stops at the first byte that
      // can't be converted or a sequence cut short, and the caller decides how to go on.
      if (result == static_cast<std::size_t>(-1) && reason != E2BIG) break;
    }
    return bytes.size() - left;
  }

 private:
  iconv_t handle_;
};

}  // namespace

std::u16string fromUtf8(std::string_view bytes) {
  std::u16string out;
  out.reserve(bytes.size());
  for (std::size_t at = 0; at < bytes.size();) {
    const auto first = static_cast<unsigned char>(bytes[at++]);
    if (first < 0x80) {
      out += static_cast<char16_t>(first);
      continue;
    }
    // C0 and C1 could only begin overlong forms, and F5 and above would pass U+10FFFF, so they
    // count as invalid first bytes.
    const int more = first >= 0xC2 && first < 0xE0   ? 1
                     : first >= 0xE0 && first < 0xF0 ? 2
                     : first >= 0xF0 && first < 0xF5 ? 3
                                                     : 0;
    // The mask keeps the payload of the first byte: five, four or three bits for one, two or three
    // tail bytes.
    char32_t point = first & (0x3F >> more);
    int have = 0;
    while (have < more && at < bytes.size() && (bytes[at] & 0xC0) == 0x80) {
      point = point << 6 | (static_cast<unsigned char>(bytes[at]) & 0x3F);
      ++at;
      ++have;
    }
    const bool tooLong = (more == 2 && point < 0x800) || (more == 3 && point < 0x10000);
    // One U+FFFD stands for the bytes consumed so far. In E2 82 41 the first two give U+FFFD and
    // 41 is then read as A. Overlong forms and encoded surrogates are refused too.
    if (more == 0 || have < more || tooLong || point > 0x10FFFF || (point >= 0xD800 && point < 0xE000))
      point = 0xFFFD;
    appendPoint(out, point);
  }
  return out;
}

std::string toUtf8(std::u16string_view text) {
  std::string out;
  out.reserve(text.size());
  for (std::size_t at = 0; at < text.size();) appendUtf8(out, nextPoint(text, at));
  return out;
}

std::u16string fromEncoded(std::string_view bytes, HostEncoding encoding) {
  if (isPdfDoc(encoding)) return fromUtf8(QUtil::pdf_doc_to_utf8(std::string(bytes)));
  if (encoding == hostEncoding()) return fromUtf8(bytes);
  Converter converter("UTF-8", nameOf(encoding).c_str());
  std::string out;
  while (!bytes.empty()) {
    bytes.remove_prefix(converter.run(bytes, out));
    if (bytes.empty()) break;
    out += "\xEF\xBF\xBD";
    // Dropping one byte guarantees progress even when nothing was converted, and the rest gets a
    // new try.
    bytes.remove_prefix(1);
  }
  return fromUtf8(out);
}

std::string toEncoded(std::u16string_view text, HostEncoding encoding, bool* loss) {
  if (loss != nullptr) *loss = false;
  const std::string utf8 = toUtf8(text);
  if (encoding == hostEncoding()) return utf8;
  std::string out;
  if (isPdfDoc(encoding)) {
    const bool whole = QUtil::utf8_to_pdf_doc(utf8, out, '?');
    if (loss != nullptr) *loss = !whole;
    return out;
  }
  Converter converter(nameOf(encoding).c_str(), "UTF-8");
  for (std::string_view left = utf8; !left.empty();) {
    left.remove_prefix(converter.run(left, out));
    if (left.empty()) break;
    out += '?';
    if (loss != nullptr) *loss = true;
    // Drops the whole UTF-8 character, first byte and tail, so a three-byte character leaves one
    // question mark and the next run starts on a boundary.
    do left.remove_prefix(1);
    while (!left.empty() && (left.front() & 0xC0) == 0x80);
  }
  return out;
}

// FE FF means big-endian UTF-16, EF BB BF means UTF-8, and no mark means PDFDocEncoding. An odd
// last byte of UTF-16 is dropped.
std::u16string fromPdfText(std::string_view bytes) {
  const auto byte = [&](std::size_t at) { return static_cast<unsigned char>(bytes[at]); };
  if (bytes.size() >= 2 && byte(0) == 0xFE && byte(1) == 0xFF) {
    std::u16string out;
    for (std::size_t at = 2; at + 1 < bytes.size(); at += 2)
      out += static_cast<char16_t>(byte(at) << 8 | byte(at + 1));
    return out;
  }
  if (bytes.substr(0, 3) == "\xEF\xBB\xBF") return fromUtf8(bytes.substr(3));
  return fromEncoded(bytes, nullptr);
}

// Writes no mark; toPdfText puts it in front.
std::string toUtf16Big(std::u16string_view text) {
  std::string out;
  for (const char16_t unit : text) {
    out += static_cast<char>(unit >> 8);
    out += static_cast<char>(unit & 0xFF);
  }
  return out;
}

std::string toPdfText(std::u16string_view text) {
  bool loss = false;
  std::string out = toEncoded(text, nullptr, &loss);
  // The short form is used only if it reads back the same. The text þÿ is FE FF in PDFDocEncoding
  // and would be taken for a mark, so it is written as FE FF 00 FE 00 FF.
  return !loss && fromPdfText(out) == text ? out : "\xFE\xFF" + toUtf16Big(text);
}

HostEncoding hostEncoding() {
  static const HostEncoding utf8 = encodingNamed("UTF-8");
  return utf8;
}

}  // namespace headless
