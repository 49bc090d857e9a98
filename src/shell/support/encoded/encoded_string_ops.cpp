/*
 * Builds, compares, searches, edits and splits encoded strings, whose bytes are either 8-bit or
 * big-endian UTF-16 behind a mark. Edits by position lift the contents into a u16string, change it
 * there and write it back, so that a position cannot fall inside a unit. Appending and hashing
 * work on the stored bytes instead. When a pattern, replacement or tail has another encoding,
 * Adopted converts the caller's own object, while AppendConverted converts a copy. A string or
 * array that is returned as new belongs to the caller.
 */
#include "shell/support/encoded/encoded_string_ops.h"

#include <algorithm>
#include <array>
#include <cstdarg>
#include <vector>

#include "shell/support/encoded/contents.h"
#include "shell/support/strings.h"

using namespace estr;

namespace {

constexpr std::size_t npos = std::u16string::npos;

std::int32_t Position(std::size_t found) { return found == npos ? -1 : static_cast<std::int32_t>(found); }

/// A position, forced into the text.
std::size_t Within(const std::u16string& text, std::int32_t position) {
  // Negative positions must be raised to 0 before the cast, since as a size_t they would be huge
  // and land at the end. In a text of 5 characters, -3 gives 0 and 9 gives 5.
  return std::min(static_cast<std::size_t>(std::max(position, 0)), text.size());
}

// The position just behind the last character does not exist, although Within accepts it.
bool Exists(EStr e, std::int32_t position) { return position >= 0 && position < EStrGetCharLen(e); }

template <class Change>
void Edit(EStr e, Change change) {
  std::u16string text = Characters(e);
  change(text);
  SetCharacters(e, text, e->encoding);
}

/// Converts the other string to this one's encoding, and answers its characters.
std::u16string Adopted(EStr e, EStr other) {
  // This changes the caller's string for good: a pattern passed to a search comes back in the
  // encoding of the searched string.
  EStrSetEncoding(other, e->encoding);
  return Characters(other);
}

OwnedEStr Converted(EStr e, ESEncoding encoding) { return OwnedEStr(EStrCopySetEncodingImpl(e, encoding)); }

void AppendConverted(EStr e, EStr tail) {
  if (EStrIsNull(tail)) return;
  // The copy leaves the caller's tail unchanged and lets a string be appended to itself.
  const OwnedEStr copy = Converted(tail, e->encoding);
  // A wide copy starts with its own mark, which in the middle of e would count as a character.
  Append(e, Contents(copy.get()).substr(IsWide(copy->encoding) ? kMark.size() : 0));
}

std::vector<EStr> ListOf(EStr first, std::va_list more) {
  std::vector<EStr> all;
  // The arguments must end with a null EStr, because nothing else stops the walk. A null first
  // gives an empty list.
  for (EStr e = first; e != nullptr; e = va_arg(more, EStr)) all.push_back(e);
  return all;
}

std::int16_t Compare(EStr a, EStr b, std::int32_t (*order)(const char*, const char*)) {
  // Equal encodings are compared byte for byte, others through temporary Unicode copies, which
  // live until order has returned.
  const std::int32_t difference =
      a->encoding == b->encoding ? order(a->bytes, b->bytes)
                                 : order(Converted(a, kESEUnicode)->bytes, Converted(b, kESEUnicode)->bytes);
  // Clamping comes before the narrowing: a difference of 65536 cut to 16 bits would be 0 and
  // report equality.
  return static_cast<std::int16_t>(std::clamp(difference, -1, 1));
}

void StripWith(EStr e, bool (*strip)(char*)) {
  const std::int32_t before = e->length;
  strip(e->bytes);
  // The strip function shortens the bytes in place and knows nothing of the length field, so the
  // length is measured again; it can shrink but not grow.
  EStrSetSize(e, std::min(static_cast<std::int32_t>(miStrlen(e->bytes)), before), false);
}

ArrayRec* ArrayOf(const std::vector<std::u16string>& pieces, ESEncoding encoding) {
  std::vector<OwnedEStr> strings;
  std::unique_ptr<ArrayRec, void (*)(ArrayRec*)> array(ArrayNew(nullptr), ArrayDelete);
  for (const std::u16string& piece : pieces) {
    const EStr e = strings.emplace_back(EStrNewImpl(nullptr, encoding)).get();
    SetCharacters(e, piece, encoding);
    ArrayAddItem(array.get(), e);
  }
  // Until here the vector owns the strings, so an exception in the loop frees them. They are let
  // go only when nothing more can fail.
  for (OwnedEStr& e : strings) static_cast<void>(e.release());
  return array.release();
}

/// The hash function that was published as "lookup2".
std::uint32_t Lookup2(std::string_view bytes, std::uint32_t initial) {
  constexpr std::uint32_t kGoldenRatio = 0x9E3779B9;
  constexpr std::size_t kBlock = 12;
  std::array<std::uint32_t, 3> state = {kGoldenRatio, kGoldenRatio, initial};
  const auto mix = [&] {
    auto& [a, b, c] = state;
    constexpr int kShifts[3][3] = {{13, 8, 13}, {12, 16, 5}, {3, 10, 15}};
    for (const auto& shift : kShifts) {
      a = (a - b - c) ^ (c >> shift[0]);
      b = (b - c - a) ^ (a << shift[1]);
      c = (c - a - b) ^ (b >> shift[2]);
    }
  };
  const auto add = [&](std::size_t place, char byte) {
    // Bytes fill each word from its low end on any machine: place 6 goes to the second word,
    // shifted by 16. The unsigned cast keeps bytes from 0x80 up from being sign-extended over the
    // rest of the word.
    state[place / 4] += std::uint32_t{static_cast<unsigned char>(byte)} << 8 * (place % 4);
  };
  // Taken before the loop, which shortens the view.
  const auto length = static_cast<std::uint32_t>(bytes.size());
  for (; bytes.size() >= kBlock; bytes.remove_prefix(kBlock)) {
    for (std::size_t i = 0; i < kBlock; ++i) add(i, bytes[i]);
    mix();
  }
  // The lowest byte of the third word is the length's.
  state[2] += length;
  // At most 11 bytes are left, so the ninth goes to place 9 and an eleventh to place 11, the top
  // of the third word.
  for (std::size_t i = 0; i < bytes.size(); ++i) add(i < 8 ? i : i + 1, bytes[i]);
  // Runs even without leftover bytes, so that the length added above is mixed in as well.
  mix();
  return state[2];
}

}  // namespace

// Building.

EStr EStrNewFromIntImpl(std::int32_t number) { return EStrNewImpl(std::to_string(number).c_str(), kESEHost); }

EStr EStrSetBytesFromInt(EStr e, std::int32_t number) {
  if (e != nullptr) SetContents(e, std::to_string(number), kESEHost);
  return e;
}

EStr EStrNewFromIDImpl(StrIDS id) {
  OwnedEStr e(EStrNewImpl(nullptr, kESEHost));
  EStrSetBytesFromID(e.get(), id);
  return e.release();
}

EStr EStrSetBytesFromID(EStr e, StrIDS id) {
  // Starts out empty, so an id for which nothing is written gives an empty string.
  char text[1026] = "";
  mdGetString(id, text, sizeof text);
  SetContents(e, text, kESEHost);
  return e;
}

void EStrPrintf(EStr e, const char* format, ...) {
  char text[4096] = "";
  std::va_list args;
  va_start(args, format);
  miVsnprintf(text, sizeof text, format, args);
  va_end(args);
  const ESEncoding own = e->encoding;
  // The formatted text is 8-bit, so a wide string takes it as PDFDocEncoding first and is
  // converted back afterwards. As the text was finished in its own buffer, the arguments may point
  // into e.
  SetContents(e, text, IsWide(own) ? kESEPdfDoc : own);
  EStrSetEncoding(e, own);
}

EStr EStrNewFromEStr(EStr first, ...) {
  std::va_list more;
  va_start(more, first);
  const std::vector<EStr> all = ListOf(first, more);
  va_end(more);
  OwnedEStr joined;
  for (const EStr e : all) {
    // Empty strings before the first one with text are skipped, so they do not decide the encoding
    // of the result.
    if (joined != nullptr)
      AppendConverted(joined.get(), e);
    else if (!EStrIsNull(e))
      joined.reset(EStrCopyImpl(e));
  }
  if (joined != nullptr) EStrCollapseCountryAndLanguageEscapes(joined.get());
  return joined.release();
}

// Adding and removing.

void EStrCat(EStr e, const char* bytes) {
  if (bytes != nullptr && *bytes != 0)
    Append(e, std::string_view(bytes, miStrlen(bytes)).substr(miIsMarked(bytes) ? kMark.size() : 0));
}

void EStrCatEStr(EStr e, EStr first, ...) {
  if (first == nullptr || EStrIsNull(first)) return;
  std::va_list more;
  va_start(more, first);
  const std::vector<EStr> all = ListOf(first, more);
  va_end(more);
  for (const EStr tail : all) AppendConverted(e, tail);
}

void EStrPrepend(EStr e, const char* bytes) {
  if (miStrEmpty(bytes)) return;
  const OwnedEStr front(EStrNewImpl(bytes, e->encoding));
  EStrSetEncoding(front.get(), e->encoding);  // 8-bit bytes before a Unicode text
  // The old text of e is read here in full, before the assignment replaces it.
  AppendConverted(front.get(), e);
  EStrAssign(e, front.get());
}

void EStrCatChar(EStr e, std::uint16_t character) {
  // The high byte comes first, as in the stored Unicode form. An 8-bit string gets the low byte
  // alone: 0x0141 is appended as 0x41.
  const char unit[] = {static_cast<char>(character >> 8), static_cast<char>(character)};
  Append(e, std::string_view(unit, 2).substr(IsWide(e->encoding) ? 0 : 1));
}

void EStrInsertChar(EStr e, std::uint16_t character, std::int32_t position) {
  if (position >= 0)
    Edit(e, [&](std::u16string& text) { text.insert(Within(text, position), 1, character); });
}

void EStrReplaceChar(EStr e, std::uint16_t character, std::int32_t position) {
  // The check is needed because Within would turn a position beyond the end into the terminator's
  // place, which must not be overwritten.
  if (Exists(e, position)) Edit(e, [&](std::u16string& text) { text[Within(text, position)] = character; });
}

void EStrRemoveCharAt(EStr e, std::int32_t position) {
  if (Exists(e, position)) Edit(e, [&](std::u16string& text) { text.erase(Within(text, position), 1); });
}

// Comparison.

std::int16_t EStrCmp(EStr a, EStr b) { return Compare(a, b, miStrcmp); }

std::int16_t EStrICmp(EStr a, EStr b) { return Compare(a, b, miStricmp); }

std::int16_t EStrCmpStrict(EStr a, EStr b) {
  if (a->encoding == b->encoding) return EStrCmp(a, b);
  // The text plays no part here. Swapping the arguments flips the sign, so the order holds up in
  // sorting.
  return a->encoding == kESEUnicode || (b->encoding != kESEUnicode && a->encoding > b->encoding) ? 1 : -1;
}

std::int16_t EStrLexicalCmp(EStr a, EStr b, ESEncoding preferred) {
  const auto suited = [&](EStr e) {
    OwnedEStr copy = Converted(e, kESEUnicode);
    // Both texts start from Unicode copies, so the arguments stay as they are. The preferred
    // encoding is used only if the host picks it for this text; otherwise the text's own best one
    // is.
    EStrSetEncoding(copy.get(),
                    EStrGetBestEncodingWithPref(copy.get(), preferred) == preferred ? preferred : kESEBest);
    return copy;
  };
  const OwnedEStr first = suited(a), second = suited(b);
  if (first->encoding != second->encoding)
    return static_cast<std::int16_t>(first->encoding - second->encoding);
  return ComparePtfmString(first->bytes, second->bytes, ConvertEncodingToPtfm(first->encoding));
}

std::int16_t ComparePtfmString(const char*, const char*, HostEncoding) { return 0; }

// Search.

std::int32_t EStrIndexOfStartAt(EStr e, std::uint16_t character, std::int32_t start, bool forward) {
  const std::u16string text = Characters(e);
  if (forward) return Position(text.find(character, Within(text, start)));
  // A backward search includes start itself. A start beyond the end is pulled back, which is why
  // EStrIndexOf can pass INT32_MAX without measuring the text.
  return start < 0 ? -1 : Position(text.rfind(character, Within(text, start)));
}

std::int32_t EStrIndexOf(EStr e, std::uint16_t character, bool forward) {
  return EStrIndexOfStartAt(e, character, forward ? 0 : INT32_MAX, forward);
}

std::int32_t EStrFindStr(EStr e, EStr pattern, std::int32_t start) {
  if (pattern == nullptr) return -1;
  const std::u16string wanted = Adopted(e, pattern);
  // The test for start must precede the cast below, where a negative value would turn huge. The
  // answer counts from the beginning of e, not from start.
  if (wanted.empty() || !Exists(e, start)) return -1;
  return Position(Characters(e).find(wanted, static_cast<std::size_t>(start)));
}

EStr EStrrStr(EStr e, EStr pattern) {
  // The search runs over bytes, and in a wide string a match could begin in the second half of a
  // unit.
  if (IsWide(e->encoding) || e->encoding != pattern->encoding) return nullptr;
  const std::size_t at = Contents(e).rfind(Contents(pattern));
  if (at == npos) return nullptr;
  OwnedEStr tail(EStrNewImpl(nullptr, e->encoding));
  SetContents(tail.get(), Contents(e).substr(at), e->encoding);
  return tail.release();
}

std::int32_t EStrSnarf(EStr e, EStr begin, EStr end, std::int32_t start, EStr out) {
  const std::int32_t length = EStrGetCharLen(e);
  // In "a(bc)d" with "(" and ")" from 0, opening is 1 and closing 4; out gets the 2 characters
  // from position 2, "bc", and the answer is 5. With a null begin, a start of -1 takes the text
  // from its first character.
  const std::int32_t opening =
      begin != nullptr ? EStrFindStr(e, begin, start) : std::clamp(start, -1, length);
  if (begin != nullptr && opening < 0) return -1;
  // A null or absent end gives -1, which turns into the count that takes the rest. If begin is not
  // found, out is left untouched.
  const std::int32_t closing = EStrFindStr(e, end, opening + 1);
  EStrSubstr(out, e, opening + 1, closing >= 0 ? closing - opening - 1 : -1);
  return closing >= 0 ? closing + 1 : length;
}

void EStrSubstr(EStr to, EStr from, std::int32_t start, std::int32_t count) {
  // The source is copied first, so to and from may be the same string, as in EStrTrunc. A negative
  // count other than -1 takes nothing.
  const std::u16string text = Characters(from);
  SetCharacters(to, text.substr(Within(text, start), count == -1 ? npos : Within(text, count)),
                from->encoding);
}

// Editing.

void EStrReplace(EStr e, EStr pattern, EStr replacement) {
  const std::u16string what = Adopted(e, pattern), with = Adopted(e, replacement), text = Characters(e);
  if (what.empty()) return;
  std::u16string out;
  std::size_t done = 0;
  // The search goes on behind each match in the unchanged text, so a replacement that contains the
  // pattern is not searched again: "a" to "aa" ends.
  for (std::size_t at; (at = text.find(what, done)) != npos; done = at + what.size())
    out.append(text, done, at - done).append(with);
  SetCharacters(e, out.append(text, done), e->encoding);
}

void EStrReplaceByIndex(EStr e, EStr replacement, std::int32_t from, std::int32_t to) {
  const std::u16string with = Adopted(e, replacement);
  Edit(e, [&](std::u16string& text) {
    // Both positions refer to the old text, and to is not included; equal ones insert. From must
    // not exceed to, or the characters between them appear twice.
    text = text.substr(0, Within(text, from)) + with + text.substr(Within(text, to));
  });
  e->language = e->country = 0;
}

void EStrReplaceDigits(EStr e, std::uint32_t zero) {
  if (zero == 0 || zero == '0' || zero > 0xFFFF) return;
  const std::u16string before = Characters(Converted(e, kESEUnicode).get());
  std::u16string text = before;
  // With zero 0x0660, the digit 7 becomes 0x0667.
  for (char16_t& c : text)
    if (c >= '0' && c <= '9') c = static_cast<char16_t>(zero + c - '0');
  // Without digits the string keeps its encoding; with them it becomes Unicode.
  if (text != before) SetCharacters(e, text, kESEUnicode);
}

void EStrTrunc(EStr e, std::int32_t kept) {
  // A negative count leaves the text whole rather than emptying it.
  if (Exists(e, kept)) EStrSubstr(e, e, 0, kept);
}

void EStrCharTrunc(EStr e, std::int32_t kept) { EStrTrunc(e, kept); }

void EStrTruncFront(EStr e, std::int32_t removed) { EStrSubstr(e, e, removed, -1); }

void EStrStrip(EStr e) { StripWith(e, miStrip); }

void EStrStripAll(EStr e) { StripWith(e, miStripAll); }

void EStrStripChar(EStr e, std::uint16_t character) {
  Edit(e, [&](std::u16string& text) { std::erase(text, static_cast<char16_t>(character)); });
}

void EStrIffyCharsToCharEntities(EStr e) {
  EStrSetEncoding(e, kESEUnicode);
  const std::u16string text = Characters(e);
  std::string out;
  for (std::size_t i = 0; i < text.size() && text[i] != 0; ++i) {
    // Looking one unit ahead is allowed at the last one too, where it reads the terminating 0. The
    // pair D83D DE00 gives 0x1F600, written as &#128512;.
    std::uint32_t c = text[i];
    // A reference names a whole character; halves of one are no HTML.
    if ((c & 0xFC00) == 0xD800 && (text[i + 1] & 0xFC00) == 0xDC00)
      c = 0x10000 + ((c & 0x3FF) << 10) + (text[++i] & 0x3FFu);
    if (c == '<')
      out += "&lt;";
    else if (c == '>')
      out += "&gt;";
    else if (c == '&')
      out += "&amp;";
    else if (c == '/' || c > 0x7F)
      out.append("&#").append(std::to_string(c)).append(";");
    else
      out += static_cast<char>(c);
  }
  SetContents(e, out, kESEPdfDoc);
}

// Splitting.

ArrayRec* EStrSplit(EStr e, EStr seps) { return EStrSplitNum(e, seps, 0); }

ArrayRec* EStrSplitNum(EStr e, EStr seps, std::int32_t count) {
  const std::u16string separators = Adopted(e, seps), text = Characters(e);
  const auto wanted = static_cast<std::size_t>(std::clamp<std::int32_t>(count, 0, INT16_MAX));
  std::vector<std::u16string> pieces;
  for (std::size_t at = 0; at < text.size();) {
    // A wanted of 0 never equals the count here, so there is no limit. At npos the length below is
    // still huge, and substr cuts it to the rest.
    const std::size_t end = pieces.size() + 1 == wanted ? npos : text.find_first_of(separators, at);
    pieces.push_back(text.substr(at, end - at));
    at = end == npos ? text.size() : end + separators.size();
  }
  // A separator at the very end leaves no empty piece: "a,b," gives two. Only a requested number
  // is filled up with empty ones.
  pieces.resize(std::max(pieces.size(), wanted));
  return ArrayOf(pieces, e->encoding);
}

ArrayRec* EStrSplitKeep(EStr e, EStr seps) {
  const std::u16string separators = Adopted(e, seps), text = Characters(e);
  std::vector<std::u16string> pieces;
  // The separator is counted in, so a piece has at least one character and the loop moves on. At
  // the end the length is one too many, which substr cuts: "a-b" gives "a-" and "b".
  for (std::size_t at = 0; at < text.size(); at += pieces.back().size())
    pieces.push_back(text.substr(at, std::min(text.find_first_of(separators, at), text.size()) + 1 - at));
  return ArrayOf(pieces, e->encoding);
}

std::uint32_t EStrHash(EStr e) {
  constexpr std::uint32_t kInitial = 725005;
  // The result is kept in the string, where 0 means not computed yet; hence a computed 0 is
  // replaced below. Whatever changes the bytes must reset it. The bytes include the encoding's
  // form, so one text in two encodings may hash differently.
  if (e->hash == 0) e->hash = Lookup2(Contents(e), kInitial);
  if (e->hash == 0) e->hash = kInitial;
  return e->hash;
}
