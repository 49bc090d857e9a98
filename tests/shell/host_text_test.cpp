/*
 * Checks the wrapper around the host's texts: conversion, behaviour without a text, ownership,
 * numbers, parsing and tidying. Input goes in through of and is read back through shown, both in
 * UTF-8, so expected values can be plain literals. shown gives an empty string for a missing text
 * too, so tests that care about the difference ask the text itself.
 */
#include "shell/support/host_text.h"

#include <gtest/gtest.h>

#include <string>

#include "headless/install.h"
#include "tests/headless/written_pdf.h"

using namespace std::string_literals;

namespace {

class HostTexts : public testing::Test {
 protected:
  HostTexts() { headless::installTables(); }
};

CQXText of(const char* utf8) {
  CQXText text;
  text.set(utf8, CQXText::kUnicode, kHostUtf8);
  return text;
}

std::string shown(const CQXText& text) {
  char* const copy = text.getStringCopy(nullptr, CQXText::kUnicode, kHostUtf8);
  std::string result = copy != nullptr ? copy : "";
  if (copy != nullptr) HostMemFree(copy);
  return result;
}

// Holds no text at all, not an empty one. It is built before a fixture has installed the tables.
const CQXText kNone{HostText{}};

TEST_F(HostTexts, AreReadInEveryForm) {
  // Lengths are in bytes, and the UTF-16 forms contain zero bytes, so results are compared by
  // length and not up to the first zero.
  const struct {
    CQXText::encodingType type;
    CQXText::Argument argument;
    std::string bytes;
  } cases[] = {
      {CQXText::kPdfText, 0, "a\xE9"s},
      {CQXText::kUserEncoded, 0, "a\xC3\xA9"s},
      {CQXText::kUnicode, kHostUtf16Big, "\0a\0\xE9"s},
      {CQXText::kUnicode, kHostUtf16Native, "a\0\xE9\0"s},
      {CQXText::kUnicode, kHostUtf8, "a\xC3\xA9"s},
      {CQXText::kMarkedUnicode, 0, "\xFE\xFF\0a\0\xE9"s},
  };
  const CQXText text = of("a\u00e9");
  for (const auto& c : cases) {
    std::int32_t length = 0;
    char* const copy = text.getStringCopy(&length, c.type, c.argument);
    EXPECT_EQ(std::string(copy, static_cast<std::size_t>(length)), c.bytes) << c.type;
    HostMemFree(copy);
    EXPECT_EQ(text.len(c.type, c.argument), length);
    if (c.type == CQXText::kMarkedUnicode) continue;
    CQXText back;
    back.set(c.bytes.data(), length, c.type, c.argument);
    EXPECT_EQ(back.compareCaseSensitive(text.text()), 0) << c.type;
  }
  std::int32_t length = 0;
  // Unlike a copy, this pointer is not freed here.
  EXPECT_STREQ(text.getString(&length, CQXText::kPdfText, 0), "a\xE9");
  EXPECT_EQ(length, 2);
  EXPECT_TRUE(text.canPDEncode());
  EXPECT_FALSE(of("\u4e2d").canPDEncode());
}

TEST_F(HostTexts, WithoutATextAnswerNothing) {
  CQXText none = kNone;
  EXPECT_TRUE(none.isEmpty());
  // A missing text equals another missing one and sorts before any other.
  EXPECT_EQ(none.compare(nullptr), 0);
  EXPECT_EQ(none.compare(of("a").text()), -1);
  EXPECT_EQ(of("a").compare(nullptr), 1);
  EXPECT_EQ(none.find(of("a").text()), -1);
  EXPECT_EQ(none.getStringCopy(nullptr, CQXText::kPdfText, 0), nullptr);
  EXPECT_EQ(none.getQXAtom(), kHostNoAtom);
  EXPECT_EQ(none[0], 0);
  none.stripSpaces(true);
  none.replace("a", none);
  none += of("b").text();
  EXPECT_EQ(shown(none), "b");
}

TEST_F(HostTexts, AreCopiedAndGivenAway) {
  CQXText text = of("one");
  CQXText copy = text;
  // Source and target are the same text here, so the source must be read before the target
  // changes.
  copy.set(copy.text());
  copy += copy.text();
  EXPECT_EQ(shown(copy + text.text()), "oneoneone");
  text = copy;
  const HostText given = text.detach();
  EXPECT_TRUE(text.isEmpty());
  HostTextDestroy(given);
  EXPECT_EQ(shown(copy), "oneone");
  EXPECT_EQ(copy.find(of("eo").text()), 2);
  EXPECT_EQ(copy.find(of("").text()), 0);
  EXPECT_EQ(copy.find(of("oneoneone").text()), -1);
}

TEST_F(HostTexts, HoldNumbers) {
  CQXText text(4294967295u);
  text.appendInt32(-5);
  text.appendUns32(7, 10);
  text.appendUns32(4294967295u, 16);
  EXPECT_EQ(shown(text), "4294967295-57-1");
  EXPECT_EQ(of("-12x").valueAsQXInt32(), -12);

  // A digit keeps its distance from zero: 2 becomes 0x660 + 2. Digits from 0xBE6 get no zero of
  // their own, so 10 becomes U+0BE7 followed by a plain 0. 0x31 is not accepted as a zero, and the
  // text stays as it is.
  const struct {
    const char* from;
    std::uint32_t fromZero, toZero;
    const char* to;
  } cases[] = {
      {"2009", 0x30, 0x660, "\u0662\u0660\u0660\u0669"},
      {"\u1369\u1371", 0x1368, 0x30, "19"},
      {"\u1368\u1369", 0x1368, 0x30, "\u13681"},  // no zero, but a character of its own
      {"10", 0x30, 0xBE6, "\u0BE70"},
      {"10", 0x30, 0x31, "10"},
  };
  for (const auto& c : cases) {
    CQXText digits = of(c.from);
    digits.replaceDigits(c.fromZero, c.toZero);
    EXPECT_EQ(shown(digits), c.to);
  }
}

TEST_F(HostTexts, AreTakenApart) {
  CQXText out;
  const CQXText bracketed = of("[ab]c");
  // Positions count bytes of UTF-16, two for each character here: the closing mark is the fourth
  // character, so the search ends at 8. Without an opening mark the piece starts at the given
  // position. A result of 0 means that nothing was found.
  EXPECT_EQ(bracketed.snarf(0, of("["), of("]"), out), 8);
  EXPECT_EQ(shown(out), "ab");
  EXPECT_EQ(bracketed.snarf(8, kNone, of("]"), out), 10) << "the rest";
  EXPECT_EQ(shown(out), "c");
  EXPECT_EQ(bracketed.snarf(2, of("["), kNone, out), 0);
  EXPECT_EQ(bracketed.snarf(10, kNone, kNone, out), 0);
  CQXText itself = of("<x>");
  EXPECT_EQ(itself.snarf(0, of("<"), of(">"), itself), 6);
  EXPECT_EQ(shown(itself), "x");

  // Quotes or a backslash keep a comma within its entry, and the spaces around entries are
  // dropped. The first entry ends behind the comma, after 7 characters, at position 14.
  CQXText line = of(" \"x,y\",z\\,\\\" ");
  std::uint32_t position = 0;
  EXPECT_TRUE(line.snarfEntry(&position, out, 0));
  EXPECT_EQ(shown(out), "x,y");
  EXPECT_EQ(position, 14u);
  EXPECT_TRUE(line.snarfEntry(&position, out, 0));
  EXPECT_EQ(shown(out), "z,\"");
  EXPECT_FALSE(line.snarfEntry(&position, out, 0));
}

TEST_F(HostTexts, AreTidied) {
  // A carriage return and a line feed count as one end of line in either order, two carriage
  // returns as two.
  CQXText text = of("a\r\nb\r\rc\n\r");
  text.normalizeEndOfLineFast();
  EXPECT_EQ(shown(text), "a\nb\n\nc\n");
  CQXText spaced = of("\u3000 a b\u00a0");
  CQXText all = spaced;
  spaced.stripSpaces(false);
  all.stripSpaces(true);
  EXPECT_EQ(shown(spaced), "a b");
  EXPECT_EQ(shown(all), "ab");
  CQXText blank = of("  ");
  blank.stripSpaces(false);
  // Where only spaces were, no text remains, not even an empty one.
  EXPECT_EQ(blank.text(), nullptr);
}

TEST_F(HostTexts, AreMadeOfPdfObjects) {
  const HostDoc doc = headless::openMemory(writtenPdf(onePage()));
  const HostObjDoc objects = HostDocGetObjDoc(doc);
  const std::string bytes = "\xFE\xFF\x4E\x2D";
  const ObxObj string = HostObjNewString(objects, 0, bytes.data(), 4);
  EXPECT_EQ(shown(CQXText(string, 0, 0)), "\u4e2d");
  EXPECT_EQ(shown(CQXText(HostObjNewName(objects, 0, HostAtomFromString("N\u00e4")), 1, -1)), "N\u00e4");
  EXPECT_TRUE(CQXText(HostObjNewInteger(objects, 0, 5), 0, 0).isEmpty());
  headless::closeDocument(doc);
}

}  // namespace
