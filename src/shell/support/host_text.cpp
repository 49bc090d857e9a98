/*
 * Wraps a host text in an owner that creates, converts, searches and edits it. Most conversions
 * are handed to the host by encoding; work on single characters copies the UTF-16 units out,
 * changes the copy and builds a new text from it. Such edits replace the host handle, so one
 * obtained earlier through text() is then dead, while appending, replacing and normalizing line
 * ends keep an existing handle. Having no text and having an empty one are different states,
 * though both count as empty. A second buffer keeps the last PDF bytes lent out and is freed along
 * with the text.
 */
#include "shell/support/host_text.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <utility>

#include "host/doc_model.h"
#include "host/frame.h"
#include "host/objects.h"
#include "host/support.h"
#include "host/tools.h"
#include "host/viewer.h"
#include "shell/support/memory.h"
#include "shell/support/stream_bytes.h"
#include "shell/support/strings.h"

namespace {

// Two zero bytes, which end a byte string as well as a UTF-16 one; "" would give only one.
constexpr std::uint16_t kEndOfUnits = 0;

// Only the default case reads the argument; the host and user encodings are looked up anew at each
// call.
HostEncoding encodingOf(CQXText::encodingType type, CQXText::Argument argument) {
  switch (type) {
    case CQXText::kHostEncoded:
      return HostEncodingGetHost();
    case CQXText::kUserEncoded:
      return HostAppGetLanguageEncoding();
    default:
      return reinterpret_cast<HostEncoding>(argument);
  }
}

/// A copy of the text's units; empty without a text.
std::u16string unitsOf(HostText text) {
  std::u16string units;
  const std::uint16_t* at = text != nullptr ? HostTextGetUnicode(text) : nullptr;
  // Stops at the first zero unit, so nothing behind an embedded zero is seen by the methods built
  // on this.
  for (; at != nullptr && *at != 0; ++at) units += static_cast<char16_t>(*at);
  return units;
}

std::uint16_t* data(std::u16string& units) { return reinterpret_cast<std::uint16_t*>(units.data()); }

std::int32_t bytesOf(std::size_t units) { return static_cast<std::int32_t>(2 * units); }

HostText fromUnits(std::u16string_view units) {
  return HostTextFromSizedUnicode(units.data(), bytesOf(units.size()), kHostUtf16Native);
}

void storeLength(std::int32_t* length, std::size_t value) {
  if (length != nullptr) *length = static_cast<std::int32_t>(value);
}

/// The text of a PDF object's bytes.
HostText fromPdfBytes(const char* bytes, std::int32_t size, bool useScript, std::int32_t script) {
  if (!useScript) return HostTextFromSizedPDText(bytes, size);
  // -1 stands for the host's own encoding and must not reach the script call as a number.
  return script == -1 ? HostTextFromSizedEncoded(bytes, size, HostEncodingGetHost())
                      : HostTextFromSizedScriptText(bytes, size, script);
}

/// The text, or an empty one in place of none.
CQXText orEmpty(const CQXText& text) { return text.text() != nullptr ? text : CQXText(); }

}  // namespace

CQXText::CQXText() : text_(HostTextNew()) {}
// Null stays null here, unlike the default constructor, which makes an empty text.
CQXText::CQXText(HostText text) : text_(text != nullptr ? HostTextDup(text) : nullptr) {}
CQXText::CQXText(std::uint32_t number) : text_(HostTextFromUInt32(number)) {}
CQXText::CQXText(char pdfCharacter) {
  const char bytes[] = {pdfCharacter, 0};
  text_ = HostTextFromPDText(bytes);
}
// The lent PDF bytes are not copied, as two owners would free them twice.
CQXText::CQXText(const CQXText& other) : CQXText(other.text_) {}
CQXText::CQXText(CQXText&& other) noexcept
    : text_(std::exchange(other.text_, nullptr)), kept_(std::exchange(other.kept_, nullptr)) {}
// Taking the argument by value serves both copy and move. After the swap the parameter holds the
// old text and frees it, and assigning an object to itself does no harm.
CQXText& CQXText::operator=(CQXText other) noexcept {
  std::swap(text_, other.text_);
  std::swap(kept_, other.kept_);
  return *this;
}
CQXText::~CQXText() { erase(); }

CQXText::CQXText(ObxObj object, std::uint16_t useScript, std::int32_t script) : text_(nullptr) {
  switch (HostObjGetType(object)) {
    case kHostString: {
      std::int32_t size = 0;
      // The string comes as a copy that has to be freed here, while the name below is only
      // borrowed from its atom.
      char* const bytes = HostObjCopyString(object, &size);
      text_ = fromPdfBytes(bytes, size, useScript != 0, script);
      QXIfNotNullFree(bytes);
      break;
    }
    case kHostName: {
      const char* const name = HostAtomGetString(HostObjGetName(object));
      text_ = fromPdfBytes(name, static_cast<std::int32_t>(std::strlen(name)), useScript != 0, script);
      break;
    }
    case kHostStreamObj: {
      const std::string bytes = decodedBytes(object);
      // An empty stream, or one whose size does not fit the host's 32-bit count, leaves no text
      // rather than an empty one.
      if (!bytes.empty() && bytes.size() <= INT32_MAX)
        text_ = fromPdfBytes(bytes.data(), static_cast<std::int32_t>(bytes.size()), useScript != 0, script);
      break;
    }
    default:
      text_ = HostTextNew();
  }
}

CQXText CQXText::ofUser(const char* bytes) {
  // The braces pick the constructor from a HostText, so the object starts without a text and stays
  // so for null bytes.
  CQXText text{HostText{}};
  if (bytes != nullptr) text.set(bytes, kUserEncoded, 0);
  return text;
}

CQXText CQXText::ofId(StrIDS id) {
  CQXText text;
  text.set(id);
  return text;
}

HostText CQXText::detach() {
  // Taken out first, so that erase frees only the lent bytes and not the text given away.
  const HostText text = std::exchange(text_, nullptr);
  erase();
  return text;
}

void CQXText::ensure() {
  if (text_ == nullptr) text_ = HostTextNew();
}

void CQXText::erase(bool) {
  if (text_ == nullptr && kept_ == nullptr) return;
  hostTry([this] {
    if (text_ != nullptr) HostTextDestroy(text_);
    QXIfNotNullFree(kept_);
  });
  // Cleared after hostTry, not inside it, so that a failing destroy cannot leave a handle to be
  // destroyed a second time.
  text_ = nullptr;
  kept_ = nullptr;
}

// Becomes the owner of fresh, which must not be the text already held. Callers build fresh before
// the old text goes, so a source that belongs to this very object is still alive while it is read.
void CQXText::take(HostText fresh) {
  erase();
  text_ = fresh;
}

void CQXText::set(HostText const& text) { take(text != nullptr ? HostTextDup(text) : nullptr); }

void CQXText::set(StrIDS id) {
  // miGetQXText writes into an existing text, so there must be one.
  ensure();
  miGetQXText(id, text_);
}

void CQXText::set(std::int32_t number) { take(HostTextFromInt32(number)); }

void CQXText::set(const std::uint16_t* units, std::int32_t size, std::int16_t format) {
  // Size 0 means that the units end with a zero, not that there are none. The sized set for bytes
  // below differs: there 0 is passed on as the length.
  take(size != 0 ? HostTextFromSizedUnicode(units, size, format) : HostTextFromUnicode(units, format));
}

void CQXText::set(const char* bytes, encodingType type, Argument argument) {
  // Without the host's extra table the call does nothing, and the old text stays.
  if (hostSlots<ExtraTable> == nullptr) return;
  // Null bytes make an empty text, not a missing one, in whichever encoding is asked for.
  if (bytes == nullptr) bytes = reinterpret_cast<const char*>(&kEndOfUnits);
  switch (type) {
    case kScriptText:
      return take(HostTextFromScriptText(bytes, static_cast<std::int32_t>(argument)));
    case kEncoded:
    case kHostEncoded:
    case kUserEncoded:
      return take(HostTextFromEncoded(bytes, encodingOf(type, argument)));
    case kUnicode:
      return take(HostTextFromUnicode(bytes, static_cast<std::int16_t>(argument)));
    default:
      return take(HostTextFromPDText(bytes));
  }
}

void CQXText::set(const char* bytes, std::int32_t size, encodingType type, Argument argument) {
  if (hostSlots<ExtraTable> == nullptr) return;
  if (bytes == nullptr) {
    bytes = "";
    size = 0;
  }
  switch (type) {
    case kScriptText:
      return take(HostTextFromSizedScriptText(bytes, size, static_cast<std::int32_t>(argument)));
    case kEncoded:
    case kHostEncoded:
    case kUserEncoded:
      return take(HostTextFromSizedEncoded(bytes, size, encodingOf(type, argument)));
    case kUnicode:
      return take(HostTextFromSizedUnicode(bytes, size, static_cast<std::int16_t>(argument)));
    default:
      return take(HostTextFromSizedPDText(bytes, size));
  }
}

CQXText::Argument CQXText::getDefaultFormat(encodingType type) {
  // Only these two types get a value other than 0. The host and user encodings need none, because
  // encodingOf ignores the argument for them.
  if (type == kEncoded) return reinterpret_cast<Argument>(HostAppGetLanguageEncoding());
  return type == kUnicode ? kHostUtf16Native : 0;
}

CQXText& CQXText::operator+=(HostText tail) {
  // An empty tail changes nothing, so an object without a text stays without one.
  if (tail == nullptr || HostTextIsEmpty(tail) != 0) return *this;
  if (text_ == nullptr)
    text_ = HostTextDup(tail);
  else
    HostTextAppend(text_, tail);
  return *this;
}

CQXText CQXText::operator+(HostText tail) const {
  CQXText sum(*this);
  sum += tail;
  return sum;
}

void CQXText::appendInt32(std::int32_t number) {
  // Starts without a text, since set would at once throw away an empty one.
  CQXText digits{HostText{}};
  digits.set(number);
  *this += digits.text_;
}

void CQXText::appendUns32(std::uint32_t number, std::int16_t base) {
  // The base only chooses between unsigned and signed: 4294967295 gives "4294967295" with base 10
  // and "-1" with base 16.
  if (base != 10) return appendInt32(static_cast<std::int32_t>(number));
  *this += CQXText(number).text_;
}

std::int32_t CQXText::compare(HostText const& other) const {
  // No text sorts before any text, even an empty one; two missing texts are equal.
  if (text_ == nullptr || other == nullptr) return (text_ != nullptr) - (other != nullptr);
  return HostTextCompare(text_, other);
}

std::int32_t CQXText::compareCaseSensitive(HostText const& other) const {
  if (text_ == nullptr || other == nullptr) return (text_ != nullptr) - (other != nullptr);
  return HostTextCompareCaseSensitive(text_, other);
}

std::int32_t CQXText::find(HostText const& other) const {
  if (text_ == nullptr || other == nullptr) return -1;
  // Answers an index in units, not bytes as snarf does. An empty text is found at 0.
  const std::size_t at = unitsOf(text_).find(unitsOf(other));
  return at != std::u16string::npos ? static_cast<std::int32_t>(at) : -1;
}

bool CQXText::isEmpty() const { return text_ == nullptr || HostTextIsEmpty(text_) != 0; }

void CQXText::makeEmpty() const {
  if (text_ != nullptr) HostTextMakeEmpty(text_);
}

bool CQXText::canPDEncode() const {
  std::int32_t length = 0;
  char* const bytes = getStringCopy(&length, kPdfText, 0);
  // The PDF form turns to marked UTF-16 when PDFDocEncoding cannot hold the text, so a mark in
  // front means no. An empty text gives null and length 0, and so counts as encodable.
  const bool marked = length > 1 && miIsMarked(bytes);
  QXIfNotNullFree(bytes);
  return !marked;
}

char* CQXText::getStringCopy(std::int32_t* length, encodingType type, Argument argument) const {
  // Set before anything can return, so that length is defined on every path.
  storeLength(length, 0);
  if (isEmpty()) return nullptr;
  char* copy = nullptr;
  switch (type) {
    case kPdfText: {
      std::int32_t size = 0;
      copy = HostTextGetPDText(text_, &size);
      storeLength(length, static_cast<std::size_t>(size));
      return copy;
    }
    case kScriptText:
      copy = HostTextGetScriptTextCopy(text_, static_cast<std::int32_t>(argument));
      break;
    case kEncoded:
    case kHostEncoded:
    case kUserEncoded:
      copy = HostTextGetEncodedCopy(text_, encodingOf(type, argument));
      break;
    case kUnicode:
      copy = static_cast<char*>(HostTextGetUnicodeCopy(text_, static_cast<std::int16_t>(argument)));
      // UTF-8 has no fixed size per unit and is measured by strlen below. The UTF-16 forms contain
      // zero bytes, so their length comes from the unit count.
      if (argument == kHostUtf8) break;
      storeLength(length, std::size_t{2} * charLen());
      return copy;
    case kMarkedUnicode: {
      const std::u16string units = unitsOf(text_);
      // Two units more than the text, for the mark in front and the zero behind. "A" becomes FE FF
      // 00 41 00 00, and its length of 4 leaves out the zero.
      copy = static_cast<char*>(QXSureMalloc(static_cast<std::uint32_t>(bytesOf(units.size() + 2))));
      char* at = copy;
      for (const char16_t unit : u'\uFEFF' + units + u'\0') {
        *at++ = static_cast<char>(unit >> 8);
        *at++ = static_cast<char>(unit);
      }
      storeLength(length, 2 * units.size() + 2);
      return copy;
    }
    default:
      return nullptr;
  }
  if (copy != nullptr) storeLength(length, std::strlen(copy));
  return copy;
}

std::string CQXText::utf8() const {
  char* const bytes = getStringCopy(nullptr, kUnicode, kHostUtf8);
  const std::string copy = bytes != nullptr ? bytes : "";
  QXIfNotNullFree(bytes);
  return copy;
}

const char* CQXText::getString(std::int32_t* length, encodingType type, Argument argument) const {
  storeLength(length, 0);
  if (text_ == nullptr) return nullptr;
  const char* bytes = nullptr;
  switch (type) {
    case kPdfText: {
      std::int32_t size = 0;
      // The host makes a new buffer for each PDF text, so this object keeps it and frees the
      // previous one here. kept_ is null during the host call and cannot point to freed bytes if
      // that fails.
      QXIfNotNullFree(std::exchange(kept_, nullptr));
      kept_ = HostTextGetPDText(text_, &size);
      storeLength(length, static_cast<std::size_t>(size));
      return kept_;
    }
    case kScriptText:
      bytes = HostTextGetScriptText(text_, static_cast<std::int32_t>(argument));
      break;
    case kEncoded:
    case kHostEncoded:
    case kUserEncoded:
      bytes = HostTextGetEncoded(text_, encodingOf(type, argument));
      break;
    case kUnicode:
      storeLength(length, std::size_t{2} * charLen());
      return reinterpret_cast<const char*>(HostTextGetUnicode(text_));
    default:
      return nullptr;
  }
  if (bytes != nullptr) storeLength(length, std::strlen(bytes));
  return bytes;
}

std::int32_t CQXText::len(encodingType type, Argument argument) const {
  std::int32_t length = 0;
  // Makes a whole copy just to measure it. The answer is in bytes, without the closing zero.
  QXIfNotNullFree(getStringCopy(&length, type, argument));
  return length;
}

// Counts UTF-16 units, so a character outside the basic plane counts twice. Each call walks and
// copies the whole text, and indexing calls it too; keep both out of long loops.
std::uint32_t CQXText::charLen() const { return static_cast<std::uint32_t>(unitsOf(text_).size()); }

std::uint16_t CQXText::operator[](std::uint32_t index) const {
  return index < charLen() ? HostTextGetUnicode(text_)[index] : 0;
}

HostAtom CQXText::getQXAtom() const {
  return isEmpty() ? kHostNoAtom
                   : HostAtomFromString(HostTextGetEncoded(text_, HostAppGetLanguageEncoding()));
}

HostEncoding CQXText::getBestEncoding() const {
  return isEmpty() ? nullptr : HostTextGetBestEncoding(text_, HostEncodingGetHost());
}

std::int32_t CQXText::valueAsQXInt32() const {
  std::string narrow;
  for (const char16_t unit : unitsOf(text_)) narrow += static_cast<char>(unit);
  return miAtoi(narrow.c_str());
}

void CQXText::replace(const CQXText& what, const CQXText& with) {
  // A missing replacement is passed as an empty text instead of null. The temporary copy lives
  // until the host call is over.
  if (text_ != nullptr && what.text_ != nullptr) HostTextReplace(text_, what.text_, orEmpty(with).text_);
}

void CQXText::replace(const char* what, const CQXText& with) {
  if (text_ != nullptr && what != nullptr) HostTextReplaceASCII(text_, what, orEmpty(with).text_);
}

void CQXText::replaceDigits(std::uint32_t fromZero, std::uint32_t toZero) {
  static constexpr std::uint32_t kZeros[] = {0x30,  0x660,  0x6F0,  0x966,  0x9E6,  0xA66, 0xAE6,
                                             0xB66, 0xBE6,  0xC66,  0xCE6,  0xD66,  0xE50, 0xED0,
                                             0xF20, 0x1040, 0x1368, 0x17E0, 0x1810, 0xFF10};
  const auto isZero = [](std::uint32_t c) {
    return std::find(std::begin(kZeros), std::end(kZeros), c) != std::end(kZeros);
  };
  // Two scripts have no digit zero; what stands in its place is another character.
  const auto lacksZero = [](std::uint32_t zero) { return zero == 0xBE6 || zero == 0x1368; };
  // Both zeros must be in the table, otherwise the text stays as it is.
  if (text_ == nullptr || fromZero == toZero || !isZero(fromZero) || !isZero(toZero)) return;

  std::u16string units = unitsOf(text_);
  for (char16_t& unit : units) {
    if (unit < fromZero || unit > fromZero + 9) continue;
    // The distance from the zero is the digit's value. From 0x30 to 0x660, "7" is 0x37, distance
    // 7, and becomes 0x667.
    const std::uint32_t digit = unit - fromZero;
    if (digit != 0)
      unit = static_cast<char16_t>(toZero + digit);
    else if (!lacksZero(fromZero))
      unit = static_cast<char16_t>(lacksZero(toZero) ? '0' : toZero);
  }
  take(fromUnits(units));
}

void CQXText::stripSpaces(bool all) {
  if (text_ == nullptr) return;
  std::u16string units = unitsOf(text_);
  const bool left = all ? miUCSStripAll(data(units)) : miUCSStrip(data(units));
  // The strip functions shorten the buffer in place, so the result is read up to its zero and not
  // by the string's old size. When nothing is left, the object ends up without a text.
  take(left ? HostTextFromUnicode(units.c_str(), kHostUtf16Native) : nullptr);
}

std::int32_t CQXText::snarf(std::int32_t start, const CQXText& begin, const CQXText& end,
                            CQXText& out) const {
  // All three are copied before out is erased, so out may be this text or one of the marks.
  const std::u16string units = unitsOf(text_), opening = unitsOf(begin.text_), closing = unitsOf(end.text_);
  out.erase();
  if (start < 0) start = 0;
  // A start at or behind the end answers 0, which ends a loop that feeds each answer back in. It
  // also keeps the pointer below inside the text.
  if (bytesOf(units.size()) <= start) return 0;
  const auto search = [](const char16_t* text, const std::u16string& pattern) {
    return reinterpret_cast<const char16_t*>(
        HostUnitsFind(reinterpret_cast<const std::uint16_t*>(text),
                      reinterpret_cast<const std::uint16_t*>(pattern.c_str())));
  };
  const char16_t* from = units.c_str() + start / 2;
  if (!opening.empty()) {
    from = search(from, opening);
    if (from == nullptr) return 0;
    from += opening.size();
  }
  // Without an end mark, or when it is not found, everything up to the end of the text is taken.
  const char16_t* const found = closing.empty() ? nullptr : search(from, closing);
  const char16_t* const to = found != nullptr ? found : units.c_str() + units.size();
  out.take(fromUnits({from, static_cast<std::size_t>(to - from)}));
  // For "a<b>c" with "<" and ">" from 0, out is "b"; the end mark is unit 3, so the answer is (3 +
  // 1) * 2 = 8.
  return bytesOf(static_cast<std::size_t>(to - units.c_str()) + (found != nullptr ? closing.size() : 0));
}

bool CQXText::snarfEntry(std::uint32_t* position, CQXText& out, std::uint16_t) {
  const std::u16string units = unitsOf(text_);
  out.erase();
  std::size_t at = *position / 2;
  // The position stays put at the end of the text. An empty field between two commas also answers
  // false but moves it on, which is how a caller can tell the two apart.
  if (at >= units.size()) return false;
  while (at < units.size() && miUCSIsSpace(units[at])) ++at;
  std::u16string field;
  // Quotes are dropped but protect commas, and a backslash keeps the next character as it is. From
  // 0, the text a, "b,c" gives a and position 4, then b,c and position 16.
  for (bool quoted = false; at < units.size() && (quoted || units[at] != ','); ++at) {
    if (units[at] == '"')
      quoted = !quoted;
    else if (units[at] != '\\')
      field += units[at];
    else if (at + 1 < units.size())
      field += units[++at];
  }
  // Steps over the comma, so that the next call starts with the following field.
  if (at < units.size()) ++at;
  *position = static_cast<std::uint32_t>(2 * at);
  while (!field.empty() && miUCSIsSpace(field.back())) field.pop_back();
  out.take(fromUnits(field));
  return !out.isEmpty();
}

void CQXText::normalizeEndOfLineFast() {
  if (text_ == nullptr) return;
  const std::u16string units = unitsOf(text_);
  std::u16string lines;
  const auto endsLine = [](char16_t unit) { return unit == '\r' || unit == '\n'; };
  for (std::size_t i = 0; i < units.size(); ++i) {
    lines += endsLine(units[i]) ? u'\n' : units[i];
    // Two different line ends in a row are one break, two equal ones are two: "\r\n" and "\n\r"
    // give one "\n", while "\n\n" stays.
    if (endsLine(units[i]) && i + 1 < units.size() && endsLine(units[i + 1]) && units[i + 1] != units[i]) ++i;
  }
  // Written into the existing text, so handles from text() stay valid.
  HostTextSetSizedUnicode(text_, lines.data(), bytesOf(lines.size()), kHostUtf16Native);
}
