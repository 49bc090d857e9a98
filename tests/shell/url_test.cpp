/*
 * Tries the taking apart, joining and comparing of URLs, and then the percent escapes and their
 * way into host texts and back. The first tests need no host; those with escapes install its
 * tables, because the copies they get are freed through it. cracked() and taken() turn results
 * into plain strings, so that a failure shows all parts at once and each copy is released in one
 * place.
 */
#include <gtest/gtest.h>

#include "headless/install.h"
#include "headless/texts.h"
#include "shell/support/host_text.h"
#include "shell/support/url/percent.h"
#include "shell/support/url/url_parts.h"

namespace {

std::string cracked(const char* url) {
  miUrlParts p;
  if (const miUrlError error = miCrackUrl(url, &p)) return std::to_string(error);
  std::string text = std::to_string(p.kind);
  // Needs a name of its own, because the list below holds views and does not keep their text
  // alive.
  const std::string port = std::to_string(p.port);
  for (const std::string_view part :
       {p.scheme, p.user, p.password, p.host, std::string_view(port), p.path, p.query, p.fragment})
    text.append("|").append(part);
  return text;
}

TEST(Urls, AreCracked) {
  // The scheme is lowered but the host keeps its case. A port left out becomes the default of the
  // scheme, one that is no number becomes 0, and one too large is an error. In "/c|/x" the bar
  // belongs to the path.
  const std::pair<const char*, const char*> cases[] = {
      {"http://u:p@Host:8080/a/b?q=1#f", "1|http|u|p|Host|8080|/a/b|?q=1|#f"},
      {"HTTPS://h", "2|HTTPS|||h|443|||"},
      {"ftp://h:x/", "3|ftp|||h|0|/||"},
      {"file:///x.pdf#a?b", "4|file||||0|/x.pdf||#a?b"},
      {"file:////srv/x.pdf", "4|file||||0|//srv/x.pdf||"},
      {"file://///srv/x.pdf", "4|file||||0|//srv/x.pdf||"},
      {"file://srv/x.pdf", "4|file||||0|//srv/x.pdf||"},
      {"file://LOCALHOST/x.pdf", "4|file||||0|/x.pdf||"},
      {"file://c|/x", "4|file||||0|/c|/x||"},
      {"http:/a", "5|||||0|/a||"},
      {"mailto:a@b", "0|mailto||||0|a@b||"},
      {"", "5|||||0|||"},
      {"http://", "-5"},
      {"file://", "-5"},
      {"http://h:99999999999/", "-5"},
      {nullptr, "-2"},
  };
  for (const auto& [url, parts] : cases) EXPECT_EQ(cracked(url), parts);
}

TEST(Urls, AreCombinedAndMadeCanonical) {
  const char* const base = "http://u@H:81/a/b/c?q#f";
  // Links start from the folder /a/b/ of the base. The second one has five ".." for the four
  // folders a, b, x and y, and the extra one is dropped at the root. A port that is the scheme's
  // default is left out.
  const std::array<const char*, 3> cases[] = {
      {base, "../d", "http://u@h:81/a/d"},        {base, "./x/./y/../../../../../z/.", "http://u@h:81/z/"},
      {base, "/r?s#t", "http://u@h:81/r?s#t"},    {base, "#g", "http://u@h:81/a/b/c?q#g"},
      {base, "//other/p", "http://other/p"},      {base, "ftp://f:21", "ftp://f/"},
      {"file://c:\\a\\b", "c", "file:///c|/a/c"}, {"", "a", "a"},
  };
  char buffer[64];
  std::int32_t length = 0, error = 0;
  for (const auto& [from, link, expected] : cases) {
    // length carries the room in and the length out, so it is set anew for each call.
    EXPECT_TRUE(miCombineUrl(from, link, buffer, &(length = sizeof buffer), &error));
    EXPECT_STREQ(buffer, expected);
  }
  // The result has 15 characters and needs 16 bytes with its end. The refused call leaves that 16
  // in length, and the next call passes it on unchanged.
  EXPECT_FALSE(miCanonicalizeUrl("HTTP://Host:80/a/./b/../c", buffer, &(length = 15), &error));
  EXPECT_EQ(std::pair(error, length), std::pair(std::int32_t{kUrlNoRoom}, 16));
  EXPECT_TRUE(miCanonicalizeUrl("HTTP://Host:80/a/./b/../c", buffer, &length, &error));
  EXPECT_STREQ(buffer, "http://host/a/c");
}

TEST(Urls, AreCompared) {
  const std::uint32_t all = kUrlCompareKind | kUrlCompareHost | kUrlComparePort | kUrlComparePath;
  // Case in the host, a default port and "x/../" make no difference, but case in the path and in
  // escapes does unless a flag lifts it. Above is meant by folder: /a/ lies above /a/b/, and /
  // above /a/.
  const std::tuple<const char*, std::uint32_t, miUrlRelation> cases[] = {
      {"http://H:80/a/x/../%2F", all, kUrlsEqual},
      {"http://h/a/%2f", all, kUrlsSameFolder},
      {"http://h/a/%2f", all | kUrlEscapesAnyCase, kUrlsEqual},
      {"http://h/a/b/c", all, kUrlFirstAbove},
      {"http://h/c", all, kUrlSecondAbove},
      {"http://h/A/%2F", all, kUrlsDiffer},
      {"http://h/A/%2F", all | kUrlPathAnyCase, kUrlsEqual},
      {"https://h/a/%2F", all, kUrlsDiffer},
      {"http://other/", kUrlCompareKind, kUrlsEqual},
      {"http://", all, kUrlsNotCompared},
  };
  for (const auto& [other, flags, relation] : cases)
    EXPECT_EQ(miCompareUrl("http://h/a/%2F", other, flags, nullptr), relation) << other;
}

std::string taken(char* bytes) {
  const std::string text = bytes != nullptr ? bytes : "(null)";
  HostMemFree(bytes);
  return text;
}

TEST(Urls, HaveTheirEscapesMadeAndUndone) {
  headless::installTables();
  const auto encoded = [](std::string s, bool minimal) {
    return taken(PercentEncodeURLCopy(s.data(), int(s.size()), nullptr, minimal));
  };
  const auto decoded = [](std::string s, bool high, bool strict) {
    return taken(PercentDecodeURLCopy(s.data(), int(s.size()), nullptr, high, strict));
  };
  // The complete escape %41 is kept, while the % of the broken %4 is itself encoded as %25, which
  // gives %254.
  EXPECT_EQ(encoded("a b#%41%4<\xE9/", false), "a%20b%23%41%254%3C%E9/");
  EXPECT_EQ(encoded("a b#<", true), "a%20b%23<");
  EXPECT_EQ(decoded("%41%e9%zz%4", false, false), "A\xE9%zz%4");
  // With high set, only bytes from 0x80 up are decoded. strict refuses a broken escape that would
  // otherwise stay as it is.
  EXPECT_EQ(decoded("%41%e9", true, true), "%41\xE9");
  EXPECT_EQ(decoded("%zz", false, true), "(null)");

  char small[3] = {'.', '.', '.'};
  std::int32_t length = 2;
  // The result a%2F needs four bytes. The two that fit are written without an end, the third stays
  // a dot, and length reports the need.
  EXPECT_EQ(PercentEncodeRFC1738("a/", 2, small, &length), kURLNoRoom);
  EXPECT_EQ(std::string(small, 3) + std::to_string(length), "a%.4");
  EXPECT_EQ(taken(ConvertOSHostToURLCopy("\u4e2d #", 5, nullptr)), "%E4%B8%AD%20#");
  EXPECT_EQ(taken(ConvertURLToOSHostCopy("%E4%B8%AD%20", 12, nullptr, false)), "\u4e2d ");
  EXPECT_EQ(ConvertURLToSpecifiedQXEncoding("%E4%B8%AD", 9, small, &length, false, nullptr),
            kURLNotAcceptable);
}

TEST(Urls, BecomeTextsOnlyWhereTheySpellUtf8) {
  headless::installTables();
  const std::array<const char*, 3> cases[] = {{"%C3%A9%20", "\u00e9 ", "\xE9 "},
                                              {"%E4%B8%AD%20", "\u4e2d ", "%E4%B8%AD%20"},
                                              {"%E9%20", "%E9%20", "%E9%20"},
                                              {"\xE9", "\u00e9", "\xE9"}};
  for (const auto& [url, shown, back] : cases) {
    const CQXText text;
    QXTextSetURL(text.text(), url, false);
    EXPECT_EQ(text.utf8(), shown);
    EXPECT_EQ(taken(QXTextGetURLCopy(text.text())), back);
  }
}

}  // namespace
