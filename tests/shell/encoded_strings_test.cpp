/*
 * Checks how encoded strings are stored, converted, edited, split and exchanged with PDF objects
 * and times. Most tests make a string from UTF-8 with made, act on it and compare. bytes shows
 * what is stored, byte order mark included, while utf8 converts a copy, so that strings in
 * different encodings can be compared. Written and read dates depend on the time zone of the
 * process, which the Times fixture sets and restores.
 */
#include <gtest/gtest.h>

#include "headless/texts.h"
#include "headless/viewer/optional_tables.h"
#include "shell/support/encoded/encoded_string_ops.h"
#include "shell/support/encoded/time_text.h"
#include "shell/support/host_text.h"
#include "tests/headless/written_pdf.h"

using namespace std::string_literals;

namespace {

// The text comes in as UTF-8 and is converted afterwards, so encoding names the wanted result and
// not the form of the argument.
OwnedEStr made(const char* utf8, ESEncoding encoding = kESEHost) {
  OwnedEStr e(EStrNewImpl(utf8, kESEHost));
  EStrSetEncoding(e.get(), encoding);
  return e;
}
std::string bytes(const OwnedEStr& e) { return {e->bytes, static_cast<std::size_t>(e->length)}; }
std::string utf8(EStr e) { return bytes(OwnedEStr(EStrCopySetEncodingImpl(e, kESEHost))); }

class EncodedStrings : public testing::Test {
 protected:
  EncodedStrings() { headless::installTables(); }
};

TEST_F(EncodedStrings, KeepTheLanguageThatTheyBeginWith) {
  // The literal is split because \x1B would take the e of enUS as another hex digit. The last \0
  // and the literal's own terminator form the 16-bit zero that ends the text. The codes between
  // the two escapes move to language and country: 0x656E is en, 0x5553 is US.
  const OwnedEStr e(
      EStrNewImpl("\xFE\xFF\0\x1B"
                  "enUS\0\x1B\0A\0",
                  kESEAutomatic));
  EXPECT_EQ(bytes(e), "\xFE\xFF\0A"s);
  EXPECT_EQ(std::tuple(e->encoding, e->language, e->country), std::tuple(kESEUnicode, 0x656E, 0x5553));
  EXPECT_EQ(OwnedEStr(EStrCopySetEncodingImpl(e.get(), kESEPdfDoc))->language, 0x656E);
  // Unicode was asked for, but without a byte order mark the bytes are taken as kESEPdfDoc.
  EXPECT_EQ(OwnedEStr(EStrNewImpl("plain", kESEUnicode))->encoding, kESEPdfDoc);
}

TEST_F(EncodedStrings, AreConverted) {
  // A character that the PDF encoding lacks becomes 0x80, its bullet. The automatic choice takes
  // that encoding where the text fits, except for U+00FE U+00FF: the bytes 0xFE 0xFF would read as
  // a byte order mark, so this text becomes Unicode.
  const std::tuple<const char*, ESEncoding, ESEncoding, std::string> cases[] = {
      {"", kESEUnicode, kESEUnicode, "\xFE\xFF"},
      {"A\u4e2dB\u4e2d", kESEPdfDoc, kESEPdfDoc,
       "A\x80"
       "B\x80"},
      {"\u4e2d", kESEShiftJIS, kESEShiftJIS, "\x92\x86"},
      {"\u00e9", kESEAutomatic, kESEPdfDoc, "\xE9"},
      {"\u4e2d", kESEAutomatic, kESEUnicode, "\xFE\xFF\x4E\x2D"},
      {"\u00fe\u00ff", kESEAutomatic, kESEUnicode, "\xFE\xFF\0\xFE\0\xFF"s},
      {"A", kESEUnicodeWithEscapes, kESEUnicodeWithEscapes, "\xFE\xFF\0A"s},
  };
  for (const auto& [text, asked, got, expected] : cases) {
    const OwnedEStr e = made(text, asked);
    EXPECT_EQ(std::pair(e->encoding, bytes(e)), std::pair(got, expected)) << text;
  }
  EXPECT_EQ(EStrCharAt(made("\u2022", kESEPdfDoc).get(), 0), 0x2022);
  EXPECT_EQ(EStrCharAt(made("a").get(), 1), 0);
}

TEST_F(EncodedStrings, AskTheHostForTheBestEncodingIfItCanTell) {
  // Starts with no script table fetched. A failed fetch must not be remembered: once the table is
  // offered, the same question gets kESEShiftJIS.
  const HostTableSwap<ScriptTable> unfetched(nullptr);
  const OwnedEStr latin = made("\u00e9", kESEUnicode), japanese = made("\u4e2d", kESEUnicode);
  EXPECT_EQ(EStrGetBestEncodingWithPref(japanese.get(), kESEPdfDoc), kESEHost);
  headless::optionalTables().scripts = true;
  EXPECT_EQ(EStrGetBestEncodingWithPref(japanese.get(), kESEPdfDoc), kESEShiftJIS);
  EXPECT_EQ(EStrGetBestEncodingWithPref(latin.get(), kESEShiftJIS), kESEPdfDoc);
  // The best encodings of the two texts differ, so the result is the difference of the encodings.
  EXPECT_EQ(EStrLexicalCmp(latin.get(), japanese.get(), kESEShiftJIS), kESEPdfDoc - kESEShiftJIS);
  headless::optionalTables() = {};
}

TEST_F(EncodedStrings, AreEditedAlikeInBothForms) {
  // Positions beyond the end are allowed: inserting at 9 appends, and replacing at 4 in ABCD does
  // nothing. A replacement is not searched again, so aaab becomes aaa + ab. EStrCatEStr and
  // EStrSnarf must cope with a source that is also the target. EStrSnarf returns the place behind
  // the closing mark, 6 in x[abc]y, or the length if there is none.
  const std::tuple<const char*, void (*)(EStr), const char*> cases[] = {
      {"ABCD", [](EStr e) { EStrTrunc(e, 2); }, "AB"},
      {"ABCD", [](EStr e) { EStrTruncFront(e, 9); }, ""},
      {"ABCD", [](EStr e) { EStrRemoveCharAt(e, 1); }, "ACD"},
      {"AC", [](EStr e) { EStrInsertChar(e, 'B', 1), EStrInsertChar(e, 'D', 9), EStrReplaceChar(e, 'x', 4); },
       "ABCD"},
      {"a-b-c", [](EStr e) { EStrStripChar(e, '-'); }, "abc"},
      {" a b ", EStrStrip, "a b"},
      {"aaab", [](EStr e) { EStrReplace(e, made("aa").get(), made("aaa").get()); }, "aaaab"},
      {"ab", [](EStr e) { EStrReplace(e, made("").get(), made("x").get()); }, "ab"},
      {"abcd", [](EStr e) { EStrReplaceByIndex(e, made("X").get(), 1, 99); }, "aX"},
      {"ab", [](EStr e) { EStrCatEStr(e, e, made("\u00e9").get(), EStr{}); }, "abab\u00e9"},
      {"b", [](EStr e) { EStrPrepend(e, "a"); }, "ab"},
      {"x[abc]y", [](EStr e) { EXPECT_EQ(EStrSnarf(e, made("[").get(), made("]").get(), 0, e), 6); }, "abc"},
      {"x[abc", [](EStr e) { EXPECT_EQ(EStrSnarf(e, made("[").get(), made("]").get(), 0, e), 5); }, "abc"},
      {"a12", [](EStr e) { EStrReplaceDigits(e, 0x660); }, "a\u0661\u0662"},
      {"</\u00e9", EStrIffyCharsToCharEntities, "&lt;&#47;&#233;"},
      {"aaab",
       [](EStr e) {
         // Both searches run before e is overwritten. With false, EStrIndexOf finds the last a, at
         // 2.
         EStrPrintf(e, "%d %d", EStrFindStr(e, made("aab").get(), 0), EStrIndexOf(e, 'a', false));
       },
       "1 2"},
  };
  // Both forms must give the same text, even where the PDF encoding lacks the new characters, as
  // with the digits U+0661 and U+0662.
  for (const ESEncoding form : {kESEPdfDoc, kESEUnicode}) {
    for (const auto& [before, edit, after] : cases) {
      const OwnedEStr e = made(before, form);
      const std::uint32_t hash = EStrHash(e.get());
      edit(e.get());
      EXPECT_EQ(utf8(e.get()), after) << form;
      // The hash may stay the same only where the edit changes nothing, as with the empty search
      // text.
      EXPECT_EQ(EStrHash(e.get()) == hash, std::string(before) == after) << before;
      EXPECT_EQ(EStrCmp(e.get(), made(after, kESEUnicode).get()), 0) << after;
    }
  }
}

TEST_F(EncodedStrings, AreSplit) {
  // Takes over the pieces: each is freed by its OwnedEStr, then the array itself.
  const auto joined = [](ArrayRec* pieces) {
    std::string all;
    for (std::int16_t i = 0; i < ArrayGetCount(pieces); ++i)
      all += "<" + utf8(OwnedEStr(static_cast<EStr>(ArrayGetItem(pieces, i))).get()) + ">";
    ArrayDelete(pieces);
    return all;
  };
  // A count of 0 gives as many pieces as there are, without an empty one at the end. A count of 2
  // leaves the rest unsplit in the last piece, and 3 fills up with empty pieces. The separator
  // counts as a whole, or the last case would have an empty piece between comma and space.
  const std::tuple<const char*, const char*, int, const char*> cases[] = {{"a,b,,c,", ",", 0, "<a><b><><c>"},
                                                                          {"a,b,,c", ",", 2, "<a><b,,c>"},
                                                                          {"a", ",", 3, "<a><><>"},
                                                                          {"a, b", ", ", 0, "<a><b>"}};
  for (const auto& [text, seps, count, pieces] : cases)
    EXPECT_EQ(joined(EStrSplitNum(made(text, kESEUnicode).get(), made(seps).get(), count)), pieces);
  EXPECT_EQ(joined(EStrSplitKeep(made("a;;b").get(), made(";").get())), "<a;><;><b>");
}

TEST_F(EncodedStrings, ComeFromPdfObjectsAndGoThere) {
  auto objects = onePage("/All [null -7 1.5 false /N (\\376\\377\\116\\055) <<>> [] 4 0 R]");
  // Becomes object 4, the last entry of the array above.
  objects.push_back("<< /Length 1500 >>\nstream\n" + std::string(1500, 's') + "\nendstream");
  const OpenDocument document(objects);
  const ObxObj root = document.object(1);
  std::string all;
  for (int i = 0; i < 9; ++i)
    all += utf8(OwnedEStr(EStrNewFromObxObjImpl(HostArrayGet(entry(root, "All"), i))).get()) + "|";
  EXPECT_EQ(all, "|-7|1.5|false|N|\u4e2d|<<dict>>|[array]|" + std::string(1500, 's') + "|");

  EStrObxDictPut(root, name("T"), made("\u00e9\u4e2d").get());
  const HostText text = QXTextFromEStr(OwnedEStr(EStrObxDictGet(root, name("T"))).get());
  EXPECT_EQ(utf8(OwnedEStr(EStrNewFromQXText(text)).get()), "\u00e9\u4e2d");
  HostTextDestroy(text);
  EXPECT_EQ(EStrObxDictGet(root, name("All")), nullptr);
  // The target is an array and not a dictionary, so the host raises an error, which hostTry
  // returns.
  EXPECT_EQ(hostTry([&] { EStrObxDictPut(entry(root, "All"), name("T"), made("a").get()); }), 2);
}

/// An hour east of UTC, all year.
class Times : public EncodedStrings {
 protected:
  Times() {
    // Copied, because setenv may invalidate what getenv returned. The sign in TZ is reversed, so
    // TEST-1 lies an hour east.
    if (const char* const zone = std::getenv("TZ")) before_ = zone;
    ::setenv("TZ", "TEST-1", 1);
    ::tzset();
  }
  ~Times() override {
    before_ ? ::setenv("TZ", before_->c_str(), 1) : ::unsetenv("TZ");
    ::tzset();
  }
  static std::string text(const QXTimeRec& time, miTimeStringKind kind) {
    return utf8(OwnedEStr(EStrNewFromTimeRec(&time, kind)).get());
  }
  std::optional<std::string> before_;
};

TEST_F(Times, AreWritten) {
  // The offset counts half hours: 2 is +01'00' and -11 is -05'30'. kTimePDFLocal leaves out the
  // zone if it is the local one. With -20, ten hours west, 14:05 is 00:05 UTC on the 16th and
  // 01:05 here.
  const std::tuple<std::int16_t, miTimeStringKind, const char*> cases[] = {
      {2, kTimePDF, "D:20040315140509+01'00'"},        {0, kTimePDF, "D:20040315140509Z"},
      {-11, kTimePDFLocal, "D:20040315140509-05'30'"}, {2, kTimePDFLocal, "D:20040315140509"},
      {2, kTimeNumeric, "2004.03.15 14:05:09 "},       {0, kTimeHostWithZone, "2004-03-15 14:05 Z"},
      {-20, kTimeHostLocal, "2004-03-16 01:05"}};
  for (const auto& [zone, kind, expected] : cases)
    EXPECT_EQ(text({2004, 3, 15, 14, 5, 9, 0, 0, zone}, kind), expected);

  QXTimeRec time;
  // This is 13:05:09 UTC, so 14:05:09 here. In the pattern below yyy gives nothing, a backslash
  // makes the next letter literal, and one at the end vanishes.
  miTimeGetTime(&time, 1079355909);
  const OwnedEStr out = made("");
  miTimePrintf(out.get(), &time, made("yy yyy m/d h:M tt \\z z\\", kESEUnicode).get());
  EXPECT_EQ(utf8(out.get()), "04  3/15 2: 5 pm z +0100");
}

TEST_F(Times, AreRead) {
  // D:2004 is filled up to the start of 1 January in UTC, while the full date without a zone is
  // taken as local. 05'45' is 11.5 half hours, cut to 11, which is 05'30'.
  const std::pair<const char*, const char*> cases[] = {{"D:2004", "D:20040101000000Z"},
                                                       {"20040315140509", "D:20040315140509+01'00'"},
                                                       {"D:20040315140509Z", "D:20040315140509Z"},
                                                       {"D:20040315140509-05'", "D:20040315140509-05'00'"},
                                                       {"D:20040315140509+05'45'", "D:20040315140509+05'30'"},
                                                       {"D:200413", nullptr},
                                                       {"D:2004031x", nullptr},
                                                       {"D:20", nullptr},
                                                       {"D:20040315140509+25'00'", nullptr}};
  QXTimeRec time;
  for (const auto& [date, expected] : cases) {
    EXPECT_EQ(miTimeStringToTimeRec(date, &time), expected != nullptr) << date;
    if (expected != nullptr) {
      EXPECT_EQ(text(time, kTimePDF), expected);
    }
  }
  const OpenDocument document(onePage());
  // The weekday goes in as 0; the 1 read back is worked out from the date.
  const QXTimeRec leapDay{2000, 2, 29, 1, 2, 3, 0, 0, -3};
  miTimeObxDictSetDate(document.object(1), name("M"), &leapDay);
  ASSERT_TRUE(miTimeObxDictGetDate(document.object(1), name("M"), &time));
  EXPECT_EQ(std::tuple(time.day, time.utcOffset, time.weekday), std::tuple(29, -3, 1)) << "a Tuesday";
}

}  // namespace
