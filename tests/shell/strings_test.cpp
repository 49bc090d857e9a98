/*
 * Tries the shell's text routines on plain strings and on marked ones, which start with the bytes
 * FE FF and hold two bytes for each character. The same functions take both kinds and tell them
 * apart by the mark, so marked() builds the inputs for the second kind. Further tests cover paths,
 * comma-separated fields, rounding, memory and name patterns, usually as a table of inputs with
 * the results they must give. Copies handed out by the routines are freed through the host, whose
 * tables the fixture installs.
 */
#include "shell/support/strings.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "headless/install.h"
#include "host/frame.h"
#include "shell/support/match_name.h"
#include "shell/support/memory.h"

using namespace std::string_literals;

namespace {

class Strings : public testing::Test {
 protected:
  Strings() { headless::installTables(); }
};

/// A marked string with its end.
std::string marked(const std::string& ascii) {
  std::string out = "\xFE\xFF";
  // A zero high byte goes before each character, so "Abc" takes 2 + 6 bytes and then the two zeros
  // of its end.
  for (const char c : ascii) out += {'\0', c};
  return out + "\0\0"s;
}

TEST_F(Strings, KnowMarkedTexts) {
  const std::string text = marked("Abc"), other = marked("aBd"), none = marked("");
  EXPECT_EQ(miStrlen(text.c_str()), 8u);
  EXPECT_EQ(miStrlen(none.c_str()), 2u);
  EXPECT_TRUE(miStrEmpty(none.c_str()));
  EXPECT_FALSE(miStrEmpty(text.c_str()));
  EXPECT_LT(miStrcmp(text.c_str(), other.c_str()), 0);
  EXPECT_LT(miStricmp(text.c_str(), other.c_str()), 0);
  EXPECT_EQ(miStricmp(text.c_str(), marked("aBC").c_str()), 0);
  // Six bytes cover the mark and two characters, so the differing c and d are not reached.
  EXPECT_EQ(miUCSStrnicmp(text.c_str(), other.c_str(), 6), 0);
  EXPECT_EQ(miStrchr(text.c_str(), 'b'), text.c_str() + 4);
  EXPECT_EQ(miStrrchr(text.c_str(), 'x'), nullptr);
  EXPECT_EQ(miUCSStrstr(text.c_str(), "\0b\0c\0\0"), text.c_str() + 4);

  char* const copy = miCopyStrImpl(text.c_str());
  EXPECT_TRUE(miStrEq(copy, text.c_str()));
  HostMemFree(copy);
  std::string spaced = marked("  a b ");
  EXPECT_TRUE(miStrip(spaced.data()));
  EXPECT_EQ(miStrcmp(spaced.c_str(), marked("a b").c_str()), 0);
  EXPECT_TRUE(miStripAll(spaced.data()));
  EXPECT_EQ(miStrcmp(spaced.c_str(), marked("ab").c_str()), 0);
  std::string blank = marked("   ");
  EXPECT_FALSE(miStrip(blank.data()));
}

TEST_F(Strings, CompareWithAndWithoutCase) {
  EXPECT_EQ(miStrncmp("ABCx", "abcy", 3), 0);
  EXPECT_NE(miStrcmp("ABC", "abc"), 0);
  EXPECT_EQ(miCountStr("aBabAbb", "ab"), 3);
  EXPECT_EQ(miCountStr("abc", ""), 0);
}

TEST_F(Strings, StayInsideTheirBuffers) {
  const std::string text = "abcdefgh", wideText = marked("abcdefgh");
  for (std::uint32_t size = 0; size <= 20; ++size) {
    std::vector<char> buffer(size, 'x');  // the address checks watch its end
    miStrncpy(buffer.data(), text.c_str(), size);
    if (size > 0) {
      EXPECT_EQ(buffer.data(), text.substr(0, size - 1));
      // The buffer started full of x, so a zero last byte at size 20 shows that the space behind
      // the text is cleared too.
      EXPECT_EQ(buffer.back(), 0);
    }
    std::vector<char> wide(size, 'x');
    miStrncpy(wide.data(), wideText.c_str(), size);
    // The strings copied below need four bytes with their ends: "xyz" and one zero, or the mark
    // and two zeros.
    if (size < 4) continue;
    // An odd last byte goes unused and two are kept for the end: size 7 gives 6 - 2 = 4, the mark
    // and one character.
    EXPECT_EQ(miStrlen(wide.data()), std::min(size / 2 * 2 - 2, 18u));
    std::vector<char> tail(size);
    miStrcpy(tail.data(), "xyz");
    // 3 + 8 characters and the end need 12 bytes; with less room the text is cut and the answer is
    // false.
    EXPECT_EQ(miStrncat(tail.data(), text.c_str(), size), size > 11);
    EXPECT_EQ(tail.data(), ("xyz" + text).substr(0, size - 1));
    miStrcpy(tail.data(), marked("").c_str());
    EXPECT_EQ(miStrncat(tail.data(), wideText.c_str(), size), size > 20);
    EXPECT_EQ(miStrlen(tail.data()), std::min(size / 2 * 2 - 2, 18u));
  }
  char full[] = "full";
  EXPECT_FALSE(miStrncat(full, "more", 3));
  EXPECT_STREQ(full, "full");
  char small[4];
  // The result is the length of the whole text, not of the part that fitted.
  EXPECT_EQ(miSnprintf(small, sizeof small, "%d", 123456), 6);
  EXPECT_STREQ(small, "123");
  miSnprintf(small, 0, "%d", 9);
  EXPECT_STREQ(small, "123");
}

TEST_F(Strings, FindCharactersBeyondTheFirstPlane) {
  // A character beyond the first plane takes two units, so the pairs start at 1 and 4 with b
  // between them at 3.
  const std::u16string text = u"a\U0001F600b\U0001F600";
  const auto* const units = reinterpret_cast<const std::uint16_t*>(text.c_str());
  EXPECT_EQ(miUCSStrchr(units, 0x1F600), units + 1);
  EXPECT_EQ(miUCSStrrchr(units, 0x1F600), units + 4);
  EXPECT_EQ(miUCSStrchr(units, 'b'), units + 3);
  EXPECT_EQ(miUCSStrchr(units, 0), nullptr);
}

TEST_F(Strings, PathsLoseTheirDots) {
  // A ".." takes away the folder before it. At the root there is none and it is dropped; at the
  // start of a relative path it has to stay, because it leads above the starting folder.
  const struct {
    std::string path, expected;
  } cases[] = {
      {"a/b/../c", "a/c"},  {"a/./b", "a/b"},           {"b/../c", "c"},        {"/../a", "/a"},
      {"/a/../../b", "/b"}, {"a/b/../../c", "c"},       {"../../x", "../../x"}, {"a/../../x", "../x"},
      {"a/./../b", "b"},    {"/a/b/../c/../d", "/a/d"},
  };
  for (const auto& c : cases) {
    std::string path = c.path;
    miSubstituteDots(path.data());
    EXPECT_STREQ(path.c_str(), c.expected.c_str()) << c.path;
  }
}

TEST_F(Strings, LinesAreTakenApart) {
  // An escaped comma does not part fields in either mode, while keepEscapes leaves \n as two
  // characters. A quote left open runs to the end of the line.
  const struct {
    std::string line;
    bool keepEscapes;
    std::vector<std::string> fields;
  } cases[] = {
      {" a , \"b,c\" ,d", false, {"a", "b,c", "d"}}, {"a\\,b,c\\n,\\\"", false, {"a,b", "c", "\""}},
      {"a\\,b,c\\nd", true, {"a,b", "c\\nd"}},       {",x\\", false, {"", "x"}},
      {"\"open, end", false, {"open, end"}},
  };
  for (const auto& c : cases) {
    std::vector<std::string> fields;
    // The loop ends only because each call moves position forward, even over an empty field.
    for (std::uint32_t position = 0; position < c.line.size();) {
      char* const field = miSnarfEntry(c.line.c_str(), &position, c.keepEscapes);
      fields.push_back(field);
      HostMemFree(field);
    }
    EXPECT_EQ(fields, c.fields) << c.line;
  }
}

TEST_F(Strings, PartsAreTakenFromBetweenMarks) {
  // The stop lies behind the end mark, and its length is added even where max cuts the part short:
  // 3 + 1 + 4 = 8 in the second case. It does not pass the end of the text, so "zz" gives 9.
  const struct {
    const char *begin, *end;
    std::uint32_t max;
    const char* taken;
    int stopped;  ///< -1: nowhere.
  } cases[] = {
      {"<B>", "</b>", 20, "xy", 9}, {"<b>", "</b>", 1, "x", 8},   {"<i>", "", 20, "", -1},
      {"", "", 3, "<b", 3},         {"", "", 20, "<b>xy</b>", 9}, {"", "zz", 8, "<b>xy</b", 9},
  };
  const char* const text = "<b>xy</b>";
  for (const auto& c : cases) {
    // One byte more than the largest max, which does not count the end.
    char out[21];
    const char* const stopped = miSnarf(text, c.begin, c.end, out, c.max);
    EXPECT_STREQ(out, c.taken);
    EXPECT_EQ(stopped, c.stopped < 0 ? nullptr : text + c.stopped) << c.taken;
  }
  char out[64];
  miReplaceStr(out, "one Two two", "two", "2");
  EXPECT_STREQ(out, "one 2 2");
  const std::string wide = marked("axb");
  // The lengths are passed because these strings contain zero bytes.
  miReplaceStrEx(out, wide.c_str(), "\0x", 2, "\0y\0z", 4);
  EXPECT_EQ(miStrcmp(out, marked("ayzb").c_str()), 0);
}

TEST_F(Strings, NumbersAreRounded) {
  // Halves go to the even neighbour, so 2.5 gives 2 and -2.5 gives -2. Values too large for an int
  // become the largest one.
  const struct {
    double x;
    int floor, ceil, round;
  } cases[] = {{2.5, 2, 3, 2}, {-2.5, -3, -2, -2}, {2.6, 2, 3, 3}, {-0.5, -1, 0, 0},
               {0.5, 0, 1, 0}, {-2.6, -3, -2, -3}, {7, 7, 7, 7},   {1e12, INT32_MAX, INT32_MAX, INT32_MAX}};
  for (const auto& c : cases) {
    EXPECT_EQ(miFloor(c.x), c.floor) << c.x;
    EXPECT_EQ(miCeil(c.x), c.ceil) << c.x;
    EXPECT_EQ(miRoundToInt(c.x), c.round) << c.x;
  }
  EXPECT_EQ(miAtoi("99999999999"), INT32_MAX);
}

TEST_F(Strings, MemoryIsGivenOrAnErrorRaised) {
  // The product is 2^32, which would wrap to 0 in 32 bits; it has to be refused and not taken for
  // an empty block.
  EXPECT_EQ(QXcalloc(65536, 65536), nullptr);
  EXPECT_EQ(hostTry([] { QXSureCalloc(65536, 65536); }), kHostErrorNoMemory);
  auto* const block = static_cast<char*>(QXSureRealloc(nullptr, 3));
  EXPECT_EQ(std::string(block, 3), "\0\0\0"s);
  HostMemFree(block);
}

TEST_F(Strings, NamesFitPatterns) {
  // The whole name must fit, not just its start. The last row would keep a matcher that tries all
  // ways to share out the stars busy for a very long time, so it checks the effort as well.
  const struct {
    const char *name, *pattern;
    bool ignoreCase, fits;
  } cases[] = {
      {"report.htm", "*.htm", false, true},
      {"Report.HTM", "*.htm", true, true},
      {"Report.HTM", "*.htm", false, false},
      {"report.htm", "*.htm*", false, true},
      {"", "*", false, true},
      {"", "a", false, false},
      {"abcabd", "*ab*d", false, true},
      {"abc", "ab", false, false},
      {"aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaa", "*a*a*a*a*a*a*a*a*a*a*a*a*b", false, false},
  };
  for (const auto& c : cases)
    EXPECT_EQ(MatchName(c.name, c.pattern, c.ignoreCase), c.fits) << c.name << ' ' << c.pattern;
}

}  // namespace
