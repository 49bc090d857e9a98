#include "ks/text/words/modify_hyphen.h"

#include <gtest/gtest.h>

#include <string>

#include "model/text_run.h"
#include "tests/ks/text/small_speller.h"
#include "tests/model/page_text.h"

namespace {

bool IsSoft(const std::string& line, const std::string& next, const std::string& language = "") {
  std::string text = "Page\n Paragraph" + (language.empty() ? language : " lang=" + language);
  text += "\n  TextLine\n   TextRun \"" + line + "\" @run\n";
  if (!next.empty()) text += "  TextLine \"" + next + "\"\n";
  TestPage page(text);
  EXPECT_TRUE(zqModifyHyphen(0, 0).Process(page.root.get()));
  return page.Get<zqTextRun>("run").m_softHyphen;
}

TEST(LineEndHyphens, AreSoftWhenTheyOnlyBreakAWord) {
  const struct {
    const char *line, *next, *language;
    bool known, unknown;  // with a dictionary and without
  } cases[] = {
      {"in the (har-", "bour, where", "", true, true},
      {"a well-", "known fact", "", false, true},
      {"ein fish-", "net", "de", true, true},
      {"die Vor-", "und Nachteile", "de", false, false},
      {"the Franco-", "Prussian war", "", false, false},
      {"it breaks off in the mid-", "", "", true, true},
      {"a remark --", "known to all", "", false, false},
      {"pages 120-", "125", "", false, false},
      {"built --with-", "locale", "", false, false},
      {"E-mail: office@harbour-", "trust.example", "", false, false},
      {"растения харак-", "терные", "ru", true, true},
      {"одно-", "и двухместные", "ru", false, false},
      {"no hyphen", "here", "", false, false},
  };
  for (const auto& c : cases) EXPECT_EQ(IsSoft(c.line, c.next, c.language), c.unknown) << c.line;
  TestPage host("Page");
  const SmallSpeller speller;
  for (const auto& c : cases) EXPECT_EQ(IsSoft(c.line, c.next, c.language), c.known) << c.line;
}

}  // namespace
