/*
 * Calls the host's text, encoding, property store, time and spelling functions and compares their
 * results with fixed values. Installing the host's tables comes first, because the calls go
 * through them. Small helpers turn host texts into standard strings and free the copies they were
 * given. Texts, stores and times are handles that the tests destroy themselves.
 */
#include <gtest/gtest.h>

#include <string>

#include "headless/install.h"
#include "host/frame.h"

// Texts, property stores and times, called as a plug-in calls them.

namespace {

class Texts : public testing::Test {
 protected:
  Texts() { headless::installTables(); }
};

// The copy belongs to the caller, so it is freed once the string has its own bytes.
std::string utf8(HostText text) {
  auto* const copy = static_cast<char*>(HostTextGetUnicodeCopy(text, kHostUtf8));
  std::string result = copy;
  HostMemFree(copy);
  return result;
}

// Two zero bytes follow the text, enough to end a UTF-16 string too. They are not part of the
// length, and the length is needed because UTF-16 bytes may contain zeros.
std::string pdfText(HostText text) {
  std::int32_t length = 0;
  char* const copy = HostTextGetPDText(text, &length);
  EXPECT_EQ(copy[length], 0);
  EXPECT_EQ(copy[length + 1], 0);
  std::string result(copy, static_cast<std::size_t>(length));
  HostMemFree(copy);
  return result;
}

// An encoding handle is the number of the name's atom in the shape of a pointer. A name that is no
// encoding still yields a handle, and the error comes when it is used.
HostEncoding named(const char* name) {
  return reinterpret_cast<HostEncoding>(std::uintptr_t{HostAtomFromString(name)});
}

TEST_F(Texts, AreWrittenAsPdfStringsAndReadBack) {
  using namespace std::string_literals;
  // The expected strings carry the s suffix because some contain zero bytes, at which a plain
  // literal would be cut off. Text that fits PDFDocEncoding takes one byte a character, such as A0
  // for the euro sign. One character outside it turns the whole string into big-endian UTF-16
  // after FE FF, and U+1F600 becomes the pair D83D DE00.
  const struct {
    const char* text;
    std::string pdf;
  } cases[] = {
      {"", ""s},
      {"Plain", "Plain"s},
      {"Caf\u00e9 \u2022 \u20ac", "Caf\xE9 \x80 \xA0"s},
      {"\u4e2d\U0001F600", "\xFE\xFF\x4E\x2D\xD8\x3D\xDE\x00"s},
      {"\u00fe\u00ff", "\xFE\xFF\x00\xFE\x00\xFF"s},  // would read as a byte-order mark
      {"\u00ef\u00bb\u00bf", "\xFE\xFF\x00\xEF\x00\xBB\x00\xBF"s},
  };
  for (const auto& c : cases) {
    const HostText text = HostTextFromUnicode(c.text, kHostUtf8);
    const std::string pdf = pdfText(text);
    EXPECT_EQ(pdf, c.pdf) << c.text;
    const HostText back = HostTextFromSizedPDText(pdf.data(), static_cast<std::int32_t>(pdf.size()));
    EXPECT_EQ(utf8(back), c.text);
    // No length is given here, so the end has to be found. For the text ending in DE 00, the end
    // mark makes DE 00 00 00: a search that ignored the two-byte units would stop one byte early.
    HostTextSetPDText(text, (pdf + "\0\0"s).c_str());
    EXPECT_EQ(utf8(text), c.text) << "up to its end mark";
    HostTextDestroy(text);
    HostTextDestroy(back);
  }
}

TEST_F(Texts, SurviveBadBytesAndPoorEncodings) {
  const struct {
    const char* bytes;
    const char* encoding;
    const char* text;
  } cases[] = {
      {"a\xC3(\xFF", "UTF-8", "a\uFFFD(\uFFFD"},
      {"\xED\xA0\x80", "UTF-8", "\uFFFD"},
      {"\xF0\x9F\x98", "UTF-8", "\uFFFD"},
      {"\x93\xFA\x96\x7B", "Shift-JIS", "\u65e5\u672c"},
      {"\x92s", "CP1252", "\u2019s"},
  };
  for (const auto& c : cases) {
    const HostText text = HostTextFromEncoded(c.bytes, named(c.encoding));
    EXPECT_EQ(utf8(text), c.text) << c.encoding;
    HostTextDestroy(text);
  }
  const HostText text = HostTextFromEncoded("\u65e5 x \U0001F600", HostAppGetLanguageEncoding());
  // What the encoding lacks becomes one question mark per character, also for the emoji, which
  // takes two UTF-16 units. No encoding at all gives the same result here.
  EXPECT_STREQ(HostTextGetEncoded(text, named("CP1252")), "? x ?");
  EXPECT_STREQ(HostTextGetEncoded(text, nullptr), "? x ?");
  EXPECT_NE(hostTry([&] { HostTextGetEncoded(text, named("no such thing")); }), 0);
  // This handle comes from no atom; it must raise an error, not be followed as a pointer.
  EXPECT_NE(hostTry([&] { HostTextGetEncoded(text, reinterpret_cast<HostEncoding>(~std::uintptr_t{0})); }),
            0);
  HostTextDestroy(text);
}

TEST_F(Texts, AreEditedAndCompared) {
  const HostText text = HostTextFromEncoded("%s and %s", nullptr), with = HostTextFromEncoded("%s!", nullptr);
  // The replacement contains the pattern itself, so what was just inserted must not be searched
  // again, or the work would not end.
  HostTextReplaceASCII(text, "%s", with);
  EXPECT_EQ(utf8(text), "%s! and %s!");
  // Source and target are one text, so the append must not read what it is adding.
  HostTextAppend(text, text);
  EXPECT_EQ(utf8(text), "%s! and %s!%s! and %s!");
  HostTextSetEncoded(text, "\u00c4rger", HostAppGetLanguageEncoding());
  HostTextSetEncoded(with, "\u00e4RGER", HostAppGetLanguageEncoding());
  // Ignoring case has to cover letters beyond ASCII. With case, C4 sorts before E4, hence the
  // negative result.
  EXPECT_EQ(HostTextCompare(text, with), 0);
  EXPECT_LT(HostTextCompareCaseSensitive(text, with), 0);
  const std::uint16_t* const units = HostTextGetUnicode(text);
  EXPECT_EQ(units[0], 0xC4);
  EXPECT_EQ(units[5], 0);
  HostTextDestroy(text);
  HostTextDestroy(with);
}

TEST_F(Texts, ConversionsTellTheRoomTheyNeed) {
  const std::uint16_t units[] = {'a', 0x4E2D, 'b'};
  std::int32_t length = 0;
  HostBool loss = 0;
  // With no buffer the call reports the room needed: 3 bytes, one per unit. The loss is set
  // because the second unit has no place in the default encoding.
  EXPECT_EQ(HostEncodingConvertEx(units, 3, nullptr, nullptr, 0, &length, &loss), kHostConvertNoRoom);
  EXPECT_EQ(length, 3);
  EXPECT_NE(loss, 0);
  char bytes[8] = {};
  // The same units take 1 + 3 + 1 = 5 bytes here, and the length then serves as the input size for
  // the way back.
  EXPECT_EQ(HostEncodingConvertEx(units, 3, HostAppGetLanguageEncoding(), bytes, 8, &length, &loss),
            kHostConverted);
  EXPECT_STREQ(bytes, "a\u4e2db");
  EXPECT_EQ(loss, 0);
  std::uint16_t back[3] = {};
  EXPECT_EQ(HostEncodingConvert(bytes, length, HostAppGetLanguageEncoding(), back, 3, &length),
            kHostConverted);
  EXPECT_EQ(back[1], 0x4E2D);
}

TEST_F(Texts, StoresAreCombined) {
  // An empty entry ends each table.
  const HostCabEntry one[] = {{"both", kHostCabBool, 1}, {"first", "Pointer", 16}, {}};
  const HostCabEntry two[] = {{"both", kHostCabBool, 0}, {"second", kHostCabBool, 1}, {}};
  const HostCab second = HostCabFromTable(two);
  const struct {
    std::int32_t how;
    std::string keys;
  } cases[] = {{kHostCabAddMissing, "both first second"},
               {kHostCabReplace, "both first second"},
               {kHostCabKeepCommon, "both"}};
  for (const auto& c : cases) {
    // Merging changes the store, so each case starts with a new one, while the second store is
    // shared.
    const HostCab store = HostCabFromTable(one);
    EXPECT_EQ(HostCabGetPointer(store, "first", "Pointer"), reinterpret_cast<void*>(16));
    // A pointer comes back only under the type name it was stored with.
    EXPECT_EQ(HostCabGetPointer(store, "first", "Other"), nullptr);
    HostCabMerge(store, second, c.how);
    std::string keys;
    for (const char* const key : {"both", "first", "second"})
      if (HostCabKnown(store, key)) keys += (keys.empty() ? "" : " ") + std::string(key);
    EXPECT_EQ(keys, c.keys);
    HostCabMakeEmpty(store);
    EXPECT_EQ(HostCabCount(store), 0);
    HostCabDestroy(store);
  }
  const HostCab outer = HostCabNew();
  // A duplicate goes in, because the second store is destroyed separately at the end.
  HostCabPutCab(outer, "inner", HostCabDup(second));
  const HostCab copy = HostCabDup(outer);
  HostCabDestroy(outer);
  // The copy has to own its inner store, since the outer one is gone by now.
  EXPECT_TRUE(HostCabKnown(copy, "inner"));
  HostCabDestroy(copy);
  HostCabDestroy(second);
}

TEST_F(Texts, TimesKeepTheirZone) {
  const HostTime time = HostTimeNew();
  // The offset counts half hours: 4 is two hours, written +02'00'. Converting to UTC would give
  // 22:30 on the day before, so a lost zone would show in the hour and the weekday.
  const HostDateTime summer = {2024, 7, 1, 0, 30, 5, 250, 1, 4};
  HostTimeSetFromRec(time, &summer);
  char* const date = HostTimeGetDateString(time, 1);
  EXPECT_STREQ(date, "D:20240701003005+02'00'");
  HostMemFree(date);
  HostDateTime back{};
  HostTimeGetRec(time, &back);
  EXPECT_EQ(back.hour, 0);
  EXPECT_EQ(back.millisecond, 250);
  EXPECT_EQ(back.weekday, 1);
  EXPECT_EQ(back.utcOffset, 4);
  HostTimeDestroy(time);
}

TEST_F(Texts, TheSpellerKnowsItsLanguages) {
  if (!HostSpellCheckWords) GTEST_SKIP() << "no dictionary is installed";
  const char* const* codes = nullptr;
  std::int32_t count = 0;
  ASSERT_GT(HostSpellGetDictionaries(&codes, &count), 0);
  const char* const wanted[] = {"en", "tlh"};
  // Starts at 7, so a count that was not written cannot pass for a result.
  std::int32_t known[2] = {7, 7};
  // Of the five words one is nonsense, which leaves 4. Byte 92 is the CP1252 apostrophe. The
  // second language is expected to know none.
  HostSpellCheckWords("the house qqzzx don\x92t friday", 2, wanted, known);
  EXPECT_EQ(known[0], 4) << "Friday among them";
  EXPECT_EQ(known[1], 0);
  EXPECT_TRUE(HostSpellCheckWord(nullptr, "housetop", nullptr, 5, wanted, 2))
      << "only the first five letters";
  EXPECT_FALSE(HostSpellCheckWord(nullptr, "qqzzx", nullptr, 5, wanted, 2));
}

}  // namespace
