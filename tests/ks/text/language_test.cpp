#include "ks/text/words/language.h"

#include <gtest/gtest.h>

#include "model/container.h"
#include "run/session.h"
#include "tests/ks/text/small_speller.h"
#include "tests/model/page_text.h"

namespace {

std::string Times(int n, const std::string& word) { return n == 0 ? "" : word + " " + Times(n - 1, word); }

/// That a text gets where it stands alone on its page.
zqTmpStr<char> LanguageIn(const char* text) {
  TestPage page(std::string("Page\n Paragraph \"") + text + "\" @text\n");
  const SmallSpeller speller;
  zqLanguageKS source(0, 0);
  source.Initialize(page.root.get());
  EXPECT_TRUE(source.Process(page["text"]));
  zqTmpStr<char> language;
  page.Get<zqContainer>("text").GetLangStr(language);
  return language;
}

TEST(Language, IsThatOfMostWords) {
  const struct {
    std::string before, text, document, expected;
  } cases[] = {
      {"", "(Hafen), Fisch und fish", "", "de"},
      {"", "fish well harbour zzzz zzzz", "", "en"},
      {"", "fish well zzzz zzzz", "", ""},
      {"", "net harbour's fish-well", "", ""},
      {"", "zzzz 2004, 2005", "", ""},
      // Words of both: the paragraph before decides if it was long, then the document, then the lower number.
      {"", "Winter", "", "en"},
      {"", "Winter", "de-AT", "de"},
      {Times(16, "hafen"), "Winter", "en-US", "de"},
      {Times(15, "hafen"), "Winter", "en-US", "en"},
      // Words of one language that another has, too, and a few words of another one in the text.
      {"", "fish zzzzzzzzzzzz zzzzzzzzzzzz", "", ""},
      {"", "fish", "de", ""},
      {"", "fish well, a harbour", "de", "en"},
      // The first words only suggest a language.
      {"", Times(10, "fish") + Times(20, "hafen"), "", "de"},
  };
  for (const auto& c : cases) {
    TestPage page("Page\n Paragraph \"x " + c.before + "\" @before\n Paragraph \"" + c.text + "\" @text\n");
    const SmallSpeller speller;
    page.session->m_doc.m_language = c.document.c_str();
    zqLanguageKS source(0, 0);
    source.Initialize(page.root.get());
    for (const char* name : {"before", "text"}) EXPECT_TRUE(source.Process(page[name]));
    zqTmpStr<char> language;
    page.Get<zqContainer>("text").GetLangStr(language);
    EXPECT_STREQ(language, c.expected.c_str()) << c.text;
  }
}

TEST(Language, IsThatOfTheScriptWhereOnlyOneHasIt) {
  const struct {
    const char *text, *expected;
  } cases[] = {
      {"港の年次報告です harbour", "ja"},
      {"항구 연례 보고서 (2021)", "ko"},
      {"รายงานประจำปี", "th"},
      {"הדוח השנתי harbour", "he"},
      {"Ετήσια έκθεση", "el"},
      // Several languages have these, and English words among them don't make them English.
      {"港口年度報告書的全文 harbour", ""},
      {"港口年度報告書的全文及附錄 の", ""},
      {"التقرير السنوي harbour", ""},
      {"Годовой отчёт harbour", ""},
      {"αβ, γ: fish well", "en"},
      {"α = β", ""},
  };
  for (const auto& c : cases) EXPECT_STREQ(LanguageIn(c.text), c.expected) << c.text;
}

TEST(Language, IsTheOnlyOneWhoseAlphabetHasAllLetters) {
  const struct {
    const char *text, *expected;
  } cases[] = {
      {"Вађење зуба", "sr"},
      {"Поправка на заби, ќе ви се јавиме", "mk"},
      {"Дитяча стрижка їжачка", "uk"},
      {"Выдача билетов", "ru"},
      {"Ён быў на рынку", "be"},
      {"Замена вентила", ""},
      {"Prednáška v múzeu Эрмитаж", ""},
  };
  for (const auto& c : cases) EXPECT_STREQ(LanguageIn(c.text), c.expected) << c.text;
}

TEST(Language, IsThatOfTheCommonestWordsWithoutADictionary) {
  const struct {
    const char *text, *expected;
  } cases[] = {
      {"Os sócios que não pagam a quota perdem o direito de voto na assembleia.", "pt"},
      {"Los socios que no pagan la cuota pierden el derecho de voto y el de palabra en las asambleas.", "es"},
      {"Els socis que no paguen la quota perden el dret de vot a l'assemblea, i els altres.", "ca"},
      {"Для тех, кто не внёс взнос, совет готовит письмо о том, что к собранию не допустит.", "ru"},
      {"لا يحق للعضو أن يصوت في الاجتماع أو ينوب عن غيره من الأعضاء", "ar"},
      {"本會會員若未繳納年費則不得於大會中投票亦不得當選為理事或監事，其他規定由理事會另行公布並送交全體會員"
       "知悉。",
       "zh"},
      // Neighbours share most of them.
      {"a) Haga un esquema del problema donde muestre claramente el sistema de referencia a utilizar.", ""},
      // Formulas and code have single letters, and names what they like.
      {"z = a + s v, k o z", ""},
      {"Rua de São Bento, Lisboa", ""},
  };
  for (const auto& c : cases) EXPECT_STREQ(LanguageIn(c.text), c.expected) << c.text;
}

TEST(Language, OtherDictionariesRestWhereOneKnowsEveryWord) {
  const struct {
    const char *text, *document;
    std::set<std::string> asked;
  } cases[] = {
      {"fish well", "", {"en"}},
      {"hafen fisch", "de", {"de"}},
      {"hafen fisch zzzz", "de", {"de", "en"}},
      {"winter", "de", {"de"}},
  };
  for (const auto& c : cases) {
    TestPage page(std::string("Page\n Paragraph \"") + c.text + "\" @text\n");
    const SmallSpeller speller;
    SmallSpeller::asked.clear();
    page.session->m_doc.m_language = c.document;
    zqLanguageKS source(0, 0);
    source.Initialize(page.root.get());
    source.Process(page["text"]);
    EXPECT_EQ(SmallSpeller::asked, c.asked) << c.text;
  }
}

}  // namespace
