/*
 * Exercises the growing string class, the packed text store and the conversions between UTF-8 and
 * wide text. Most tests are tables: a string is built, edited or searched, and its text, length or
 * position compared. A string marked as UTF-8 follows stricter rules than a plain one, refusing
 * edits that would split a character. The buffer tests watch capacity, which leaves out the
 * terminator, and the conversion tests watch what is written at the end of the room.
 */
#include "foundation/tmpstr.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <vector>

#include "foundation/kept_text.h"
#include "foundation/utf8.h"

namespace {

using Str = zqTmpStr<char>;
using Wide = zqTmpStr<wchar_t>;

// Takes the length the string reports instead of stopping at the first zero, so a terminator
// counted as text would show up.
std::string Text(const Str& s) { return std::string(s, static_cast<std::size_t>(s.length())); }

// The mark is set after the text is in place; from then on edits must respect whole characters.
Str Utf8(const char* text) {
  Str s(text);
  s.SetUTF8(true);
  return s;
}

TEST(TmpStr, Edits) {
  // Several edits read from the buffer they change. Appending "abcdefgh" to itself needs 16
  // elements where a fresh string holds 15, so the buffer must grow while the source still lies in
  // it. The character case crosses the same limit with 'p', after the zero has been ignored.
  const struct {
    const char* name;
    Str start;
    std::function<void(Str&)> edit;
    // An edit that can't be done leaves the text as it was: inserting at the very end, prepending
    // to nothing, or cutting a UTF-8 character in two. Replace pairs characters by position, and
    // one without a partner ends the text there: "a-b_c" becomes "a-b".
    std::string expected;
  } cases[] = {
      {"append itself", "abcdefgh", [](Str& s) { s += s; }, "abcdefghabcdefgh"},
      {"append characters", "abcdefghijklmn", [](Str& s) { ((s += 'o') += '\0') += 'p'; },
       "abcdefghijklmnop"},
      {"append own end", "abcdefgh", [](Str& s) { s.AppendStr(s + 4, 100); }, "abcdefghefgh"},
      {"copy own middle", "abcdefgh", [](Str& s) { s.CopyStr(s + 2, 4); }, "cdef"},
      {"insert itself", "abcd", [](Str& s) { s.InsertStr(2, s, 0); }, "ababcdcd"},
      {"assign itself", "abc", [](Str& s) { s = *&s; }, "abc"},
      {"insert at end", "abc", [](Str& s) { s.InsertStr(3, "x", 0); }, "abc"},
      {"prepend to nothing", "", [](Str& s) { s.PrependStr("x", 0); }, ""},
      {"delete past the end", "abcde", [](Str& s) { s.Delete(2, INT32_MAX); }, "ab"},
      {"delete at the end", "abcde", [](Str& s) { s.Delete(5, 1); }, "abcde"},
      {"cut longer", "abc", [](Str& s) { s.TruncateTo(4); }, "abc"},
      {"map", "a-b_c", [](Str& s) { s.Replace("-_", "+ "); }, "a+b c"},
      {"map to the end", "a-b_c", [](Str& s) { s.Replace("_", ""); }, "a-b"},
      {"remove", "a-b-c", [](Str& s) { s.Remove("-c"); }, "ab"},
      {"numbers", "", [](Str& s) { ((s += 0u) += INT32_MIN) += 4294967295u; }, "0-21474836484294967295"},
      {"wide numbers", "", [](Str& s) { (s += INT64_MIN) += UINT64_MAX; },
       "-922337203685477580818446744073709551615"},
      {"UTF-8 cut inside a character", Utf8("a\xC3\xA9"), [](Str& s) { s.TruncateTo(2); }, "a\xC3\xA9"},
      {"UTF-8 delete inside", Utf8("\xC3\xA9"), [](Str& s) { s.Delete(1, 1); }, "\xC3\xA9"},
      {"UTF-8 insert inside", Utf8("\xC3\xA9"), [](Str& s) { s.InsertStr(1, "x", 0); }, "\xC3\xA9"},
      {"UTF-8 append half a character", Utf8("a"), [](Str& s) { s += '\xE9'; }, "a"},
      {"UTF-8 append a character", Utf8("a"), [](Str& s) { s.AppendStr("\xC3\xA9", 50); }, "a\xC3\xA9"},
      {"UTF-8 assign half a character", Utf8("a"), [](Str& s) { s = "\xE9"; }, "\xE9"},
      {"lower", "\x8A\x9F\xC9\xD7\xDFZ[", [](Str& s) { s.ToLower(); }, "\x9A\xFF\xE9\xD7\xDFz["},
      {"upper", "\xFF\x9E\xE9\xF7\xDFz", [](Str& s) { s.ToUpper(); }, "\x9F\x8E\xC9\xF7\xDFZ"},
      {"UTF-8 lower", Utf8("\xC3\x89\xC3\x9F\xC3\x97\xE2\x82\xAC"), [](Str& s) { s.ToLower(); },
       "\xC3\xA9\xC3\x9F\xC3\x97\xE2\x82\xAC"},
      {"UTF-8 upper", Utf8("\xC3\xA9\xC3\xB7\xC3\xBF"), [](Str& s) { s.ToUpper(); },
       "\xC3\x89\xC3\xB7\xC2\x9F"},
      {"strip", " \t.(a b). ",
       [](Str& s) {
         // The order matters, as each step uncovers the next: blanks, then ".(", then the last
         // blank. Each returns whether it removed something.
         EXPECT_TRUE(s.StripLeadingSpaces() && s.StripLeadingPuncs() && s.StripTrailingSpaces());
         EXPECT_FALSE(s.StripTrailingSpaces());
         // The argument is a set of characters, so "b)." goes and the blank, which isn't in it,
         // stops the stripping.
         EXPECT_TRUE(s.StripTrailingCharacters(Str("b).")));
       },
       "a "},
  };
  for (const auto& c : cases) {
    // The table is const and the edits change their string, so each works on a copy.
    Str s(c.start);
    c.edit(s);
    EXPECT_EQ(Text(s), c.expected) << c.name;
    // The terminator must stand right at the stored length, also after a refused edit.
    EXPECT_EQ(Str::Strlen(s), s.length()) << c.name;
  }
}

TEST(TmpStr, GrowsInPowersOfTwo) {
  Str s;
  EXPECT_EQ(s.capacity(), 15);
  std::vector<std::int32_t> steps;
  // The check runs before each append, so a step is noted once, when the capacity first differs.
  // The last, 1023, is enough for all 1000 characters.
  for (std::int32_t before = 15; s.length() < 1000; s += 'x')
    if (s.capacity() != before) steps.push_back(before = s.capacity());
  EXPECT_EQ(steps, (std::vector<std::int32_t>{31, 63, 127, 255, 511, 1023}));
  // Clearing drops the text but keeps the buffer.
  EXPECT_EQ(s.Clear().capacity(), 1023);
  EXPECT_FALSE(s.SetBuffSize(INT32_MAX, true));
}

TEST(TmpStr, ShrinksToItsTextAndGrowsAgain) {
  // 15 is the longest text that fits the smallest buffer and 16 the first that doesn't.
  for (const std::int32_t length : {0, 15, 16, 70}) {
    const std::string text(static_cast<std::size_t>(length), 'x');
    Str s(200);
    s += text.c_str();
    s.ShrinkToFit();
    EXPECT_EQ(s.capacity(), std::max(length, 15));
    // For 16 and 70 the buffer is now exactly full, so this append must grow it from a capacity
    // that is no power of two less one.
    EXPECT_STREQ(s += 'y', (text + 'y').c_str());
  }
}

TEST(KeptText, GivesBackEveryElement) {
  // The values sit on both sides of what 7 and 14 bits can hold, with a lone surrogate, the last
  // Unicode code point and a negative element.
  const wchar_t odd[] = {0x7F, 0x80, 0x3FFF, 0x4000, 0xD835, L'a', 0x10FFFF, -1, 0};
  zqKeptText kept;
  // One object takes all three texts in turn, so each assignment must wholly replace the one
  // before, down to the empty text.
  for (const wchar_t* text : {L"plain", &odd[0], L""}) EXPECT_STREQ((kept = text).Get(), text);
}

TEST(TmpStr, ComparesSignedElements) {
  EXPECT_LT(Str("abc"), Str("abcd"));
  // As a signed char 0xE9 is -23, less than the 0 that ends "abc".
  EXPECT_GT(Str("abc"), Str("abc\xE9"));  // upper bytes come before the terminator
  EXPECT_TRUE(Str("ABC").IsEqualTo("abc", false));
  // Ignoring case covers ASCII letters here but not accented ones, although ToLower changes those.
  EXPECT_FALSE(Str("\xC9").IsEqualTo("\xE9", false));
  EXPECT_TRUE(Str("a") == "a");
  EXPECT_FALSE(Str("") == static_cast<const char*>(nullptr));
  // A null text is not equal to an empty one and sorts before it.
  EXPECT_EQ(Str::Strcmp(nullptr, 0, "", 0), -1);
}

TEST(TmpStr, ReadsNumbers) {
  // Leading blanks and one sign are accepted and reading stops at the first other character. A tab
  // is no blank here, so "\t5" gives 0.
  const std::pair<const char*, int> cases[] = {
      {"  -42x", -42}, {"+-3", 0}, {" 1 2", 1}, {"", 0}, {"-2147483648", INT32_MIN}, {"\t5", 0}};
  for (const auto& [text, value] : cases) EXPECT_EQ(static_cast<int>(Str(text)), value) << text;
}

TEST(TmpStr, Tokens) {
  const Str text(" a,,bc "), separators(" ,");
  Str token;
  std::int32_t pos;
  // Tokens count from 1, and a run of separators counts as one: in " a,,bc " the second token is
  // "bc", at position 4.
  EXPECT_TRUE(text.GetToken(2, &token, separators, &pos));
  EXPECT_EQ(Text(token), "bc");
  EXPECT_EQ(pos, 4);
  EXPECT_FALSE(text.GetToken(3, &token, separators));
  EXPECT_EQ(text.GetNumTokens(separators), 2);

  // A walk minds only its own string, and survives its shortening.
  Str list("a,b"), other("x");
  // Number 0 asks for the next token of a walk that a call with number 1 has begun; without one it
  // fails.
  EXPECT_FALSE(list.GetToken(0, &token, ","));
  EXPECT_TRUE(list.GetToken(1, &token, ","));
  other.Clear();
  EXPECT_FALSE(other.GetToken(0, &token, ","));
  EXPECT_TRUE(list.GetToken(0, &token, ","));
  EXPECT_EQ(Text(token), "b");
  EXPECT_TRUE(list.GetToken(1, &token, ","));
  // The walk stood behind "a", beyond the end of the text as it is now.
  list.Clear();
  EXPECT_FALSE(list.GetToken(0, &token, ","));

  // Only whole characters separate: the bytes of an accented letter do not.
  EXPECT_EQ(Utf8("\xC3\xA9 \xC3\xA8").GetNumTokens(" \xC3\xA9"), 2);
}

TEST(TmpStr, Searches) {
  const Str s("Find the Thin thing");
  std::int32_t pos;
  EXPECT_TRUE(s.ContainsStr("thin", 0, &pos, true));
  EXPECT_EQ(pos, 14);
  EXPECT_TRUE(s.ContainsStr("THIN", 0, &pos, false));
  EXPECT_EQ(pos, 9);
  EXPECT_FALSE(s.ContainsStr("thin", 15, &pos));
  // A failed ContainsStr sets the position to 0, a failed LastInstance to -1, so only the return
  // value tells a miss from a hit at the start.
  EXPECT_EQ(pos, 0);
  EXPECT_TRUE(s.LastInstance('t', pos) && pos == 14);
  EXPECT_FALSE(s.LastInstance('q', pos) || pos != -1);
  const Str u = Utf8("a\xC3\xA9z");
  // The byte 0xA9 is there, but only as the second half of a character.
  EXPECT_EQ(u.Find('\xA9'), -1);
  // Characters count from 0, so number 2 is 'z', which starts at byte 3 after the two bytes of the
  // accented letter.
  EXPECT_EQ(u.GetNChar(2) - u.FirstChar(), 3);
  EXPECT_EQ(u.CharPrev(u.LastChar()) - u.FirstChar(), 1);
  EXPECT_EQ(u.GetNChar(4), nullptr);
}

TEST(TmpStr, Classes) {
  const std::pair<wchar_t, int> wide[] = {{0xA0, 0x02},   {0x3000, 0x02}, {0xB2, 0x04},   {0xFF15, 0x04},
                                          {0x95, 0x40},   {0x1A, 0x80},   {0xFFFD, 0x80}, {0x2014, 0x20},
                                          {0x300C, 0x20}, {0x4E00, 0x08}, {0x0410, 0x08}, {0xD7, 0x20},
                                          {0x9E, 0x10}};
  for (const auto& [c, type] : wide) EXPECT_EQ(Wide::GetCharType(c), type) << std::hex << static_cast<int>(c);
  // Masks combine type bits, and a character passes if its bit is among them. An empty text has
  // none that fails.
  EXPECT_TRUE(Str("").AllCharsOfType(0x18));
  EXPECT_FALSE(Str("semi-dry").AllCharsOfType(0x18));
  EXPECT_TRUE(Str("semi-dry").AllCharsOfType(0x18, "-"));
  EXPECT_EQ(Str("A1-b").NumCharsOfType(0x1C), 3);
  // The literal is split because a hexadecimal escape would otherwise take the digit 1 as part of
  // it. The result joins 0x10 for the letters with 0x04 for the digit.
  EXPECT_EQ(Utf8("a\xC3\xA9"
                 "1")
                .GetCharacterTypes(),
            0x14);
  Wide w(L"\u00C9\u0410\uFF21");
  EXPECT_TRUE(w.ToLower() == L"\u00E9\u0410\uFF21");
}

TEST(Utf8, Converts) {
  const struct {
    const char* bytes;
    // Sequences longer than needed, four-byte ones, cut-off ones and stray continuation bytes are
    // refused, while a single surrogate in three bytes is accepted.
    std::vector<wchar_t> codes;  // none: invalid
  } cases[] = {
      {"\xC3\xA9\xE2\x82\xAC", {0xE9, 0x20AC}},
      {"\xE0\xA0\x80", {0x800}},
      {"\xED\xA0\x80", {0xD800}},
      {"\xC0\x80", {}},
      {"\xE0\x80\x80", {}},
      {"\xF0\x9F\x98\x80", {}},
      {"a\xE2\x82", {}},
      {"\x80", {}},
  };
  for (const auto& c : cases) {
    // The old text shows that a failed conversion empties the target.
    Wide w(L"old text");
    UTF8ToUnicodeStr(c.bytes, w);
    EXPECT_EQ(std::vector<wchar_t>(static_cast<const wchar_t*>(w), w + w.length()), c.codes) << c.bytes;
    if (c.codes.empty()) continue;
    Str back;
    UnicodeToUTF8Str(w, back);
    EXPECT_TRUE(back.IsUTF8(false));
    EXPECT_EQ(Text(back), c.bytes);
  }
}

TEST(Utf8, StopsWhereTheRoomEnds) {
  // The nines reveal any write beyond the room given.
  wchar_t wide[4] = {9, 9, 9, 9};
  // Two elements fill the room, so no terminator is written; with room for four it follows the
  // text.
  EXPECT_EQ(UTF8ToUnicode(wide, 2, "abc"), 2u);
  EXPECT_EQ(wide[2], 9);
  EXPECT_EQ(UTF8ToUnicode(wide, 4, "abc"), 3u);
  EXPECT_EQ(wide[3], 0);
  // Without a target the call only counts the elements needed.
  EXPECT_EQ(UTF8ToUnicode(nullptr, 0, "abc"), 3u);
  char bytes[4] = {9, 9, 9, 9};
  // The letter needs two bytes. With room for one, nothing of it is written but a terminator.
  EXPECT_EQ(UnicodeToUTF8(bytes, 1, L"\u00E9"), 0u);
  EXPECT_EQ(bytes[0], 0);
  EXPECT_EQ(UnicodeToUTF8(bytes, 2, L"\u00E9"), 2u);
  EXPECT_EQ(bytes[2], 9);
}

TEST(Utf8, NothingToConvertLeavesAPlainString) {
  Str bytes("old");
  UnicodeToUTF8Str(L"", bytes);
  // A string marked as UTF-8 would refuse this lone byte, so the append proves that the mark is
  // not set.
  EXPECT_EQ(Text(bytes += '\xE9'), "\xE9");
}

// What lies beyond three bytes travels as two surrogates, and comes back as them.
TEST(Utf8, SplitsSupplementaryCharacters) {
  Str bytes;
  UnicodeToUTF8Str(L"\U0001F600", bytes);
  Wide wide;
  UTF8ToUnicodeStr(bytes, wide);
  ASSERT_EQ(wide.length(), 2);
  // 0x1F600 less 0x10000 is 0xF600: its upper ten bits, 0x3D, are added to 0xD800 and its lower
  // ten, 0x200, to 0xDC00.
  EXPECT_EQ(wide[0], 0xD83D);
  EXPECT_EQ(wide[1], 0xDE00);
}

}  // namespace
