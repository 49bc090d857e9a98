/*
 * Tells the language of a paragraph from its script, and for Latin letters from how many of its
 * words the dictionaries know. Initialize opens the dictionaries and sets what language to expect,
 * then Process takes the paragraphs one by one. For Latin text it collects a sample of words,
 * tries the language of the last long paragraph, then the others, and holds an unexpected result
 * against the whole paragraph. As that last language is carried along, the order of the paragraphs
 * affects the result.
 */
#include "ks/text/words/language.h"

#include <algorithm>
#include <span>

#include "foundation/letter_case.h"
#include "ks/common/scripts.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "model/container.h"
#include "model/text_line.h"
#include "run/session.h"

namespace {

// Shorter words belong to many languages, and longer ones are often in no dictionary.
constexpr int32_t kShortestWord = 4, kLongestWord = 8;
// Counts only the words that SetupDictString picks, so the paragraph itself may have many more.
constexpr int32_t kLongParagraph = 16;  // words
constexpr int32_t kLongestTitle = 40;   // Chinese letters

/// A country without a language of its own here counts for nothing: "en-US" is "en".
csoLanguage LanguageOf(const zqTmpStr<char>& code) {
  // The whole code goes first, so an entry for a country's variant wins over the bare language.
  // Without a hyphen both names are the same.
  for (const zqTmpStr<char>& name : {code, zqTmpStr<char>(code, 0, code.Strcspn("-"))}) {
    for (int32_t i = 0; i < csoLanguageCount; ++i) {
      if (name.IsEqualTo(zqSpellInf::LanguageCode(csoLanguage(i)), false)) return csoLanguage(i);
    }
  }
  return csoNoLanguage;
}

}  // namespace

bool MayTellLanguage(const zqTmpStr<wchar_t>& text) {
  if (const zqWritingSystem script = ScriptOf(View(text)); script != zqWritingSystem::kLatin)
    return script != zqWritingSystem::kNone;
  // Counts letters in a row and starts again at anything else: "word" is enough, but "don't" gives
  // 3 and then 1.
  int32_t letters = 0;
  return std::ranges::any_of(View(text), [&letters](wchar_t c) {
    return (letters = IsLetter(c) ? letters + 1 : 0) == kShortestWord;
  });
}

zqLanguageKS::zqLanguageKS(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  SetProcessingOption(zqOptionNoLanguage);
  m_changes[zqModifyContainer] = zqTypeParagraph;
}

bool zqLanguageKS::Initialize(zqCSO*) {
  // Without a speller the count is 0, and LanguageOfDictionary returns before it would use the
  // pointer.
  m_speller = zqProcessSession::m_pSpeller;
  m_languageCount = m_speller != nullptr ? m_speller->OpenLangDictionaries(m_languages) : 0;
  // Has to come before the reset below. A run that found no language leaves the earlier one as it
  // was, to be preferred where the document names none that is known here.
  if (m_lastLanguage != csoNoLanguage) m_earlierLanguage = m_lastLanguage;
  m_lastLanguage = csoNoLanguage;
  m_preferred = m_session != nullptr ? LanguageOf(m_session->m_doc.m_language) : csoNoLanguage;
  if (m_preferred == csoNoLanguage) m_preferred = m_earlierLanguage;
  m_isChineseExpected = m_session != nullptr && m_session->m_doc.m_language.length() > 0 &&
                        IsWrittenIn(View(m_session->m_doc.m_language), zqWritingSystem::kChinese);
  return true;
}

bool zqLanguageKS::Process(zqCSO* object) {
  auto& paragraph = *static_cast<zqContainer*>(object);
  const zqTmpStr<wchar_t> text = WideTextOf(paragraph);
  const zqWritingSystem script = ScriptOf(View(text));
  // Only a first choice: the steps below may replace it, and common words are asked only while
  // there is no code. If there is none in the end, the paragraph's language is not set.
  std::string_view code = IsOfOneLanguage(script) ? LanguageOfScript(script) : "";
  if (script == zqWritingSystem::kLatin) code = zqSpellInf::LanguageCode(LanguageOfDictionary(paragraph));
  // No Japanese sentence does without kana.
  if (script == zqWritingSystem::kChinese && text.length() > kLongestTitle && !m_isChineseExpected)
    code = LanguageOfScript(script);
  if (script == zqWritingSystem::kCyrillic) code = LanguageOfAlphabet(View(text));
  if (code.empty()) code = LanguageOfCommonWords(View(text));
  if (!code.empty()) paragraph.SetLangStr(code.data(), true);
  return true;
}

csoLanguage zqLanguageKS::LanguageOfDictionary(zqCSO& paragraph) {
  if (m_languageCount == 0) return csoNoLanguage;
  const Words words = SetupDictString(paragraph);
  if (words.count == 0) return csoNoLanguage;
  const csoLanguage language =
      TestLastLanguage(words, m_lastLanguage, true) ? m_lastLanguage : TestAllLanguages(words);
  if (language == csoNoLanguage) return csoNoLanguage;
  // A language that is neither the last nor the preferred one must prove itself on the longer
  // words too, which the sample leaves out.
  if (language != m_lastLanguage && language != m_preferred && !KnowsMost(paragraph, language))
    return csoNoLanguage;
  // A short quotation in another language does not change what the next paragraphs are tried with
  // first.
  if (words.count >= kLongParagraph) m_lastLanguage = language;
  return language;
}

zqLanguageKS::Words zqLanguageKS::SetupDictString(zqCSO& paragraph) {
  Words words;
  const zqTmpStr<char> blank(" ");
  // "The year 2024 begins, surely extraordinary" gives "year begins surely": the first word is too
  // short, the last too long, and the number is left out. A word that comes twice counts twice.
  for (const zqTextLine* line : zqLinesOf(paragraph, zqAnyContainer)) {
    zqTmpStr<char> text, word;
    line->GetTextString(text);
    for (bool more = text.GetToken(1, &word, blank); more; more = text.GetToken(0, &word, blank)) {
      word.StripLeadingPuncs();
      word.StripTrailingPuncs();
      // Every dictionary knows a year.
      if (word.length() < kShortestWord || word.length() > kLongestWord ||
          !word.AllCharsOfType(zqCharDigit | zqCharUpper | zqCharLower) || word.AllCharsOfType(zqCharDigit))
        continue;
      if (words.count++ > 0) words.text += ' ';
      words.text += static_cast<const char*>(word.ToLower());
      // Notes where the text ends after that many words, before the next blank is added, so that
      // TestAllLanguages can cut a sample there.
      for (size_t i = 0; i < kAttemptWords.size(); ++i) {
        if (words.count == kAttemptWords[i]) words.cutLengths[i] = words.text.size();
      }
    }
  }
  return words;
}

bool zqLanguageKS::TestLastLanguage(const Words& words, csoLanguage language, bool strict) const {
  if (language == csoNoLanguage) return false;
  int32_t known = 0;
  m_speller->SpellStrs(words.text.c_str(), 1, &language, &known);
  // Of 10 words the strict test wants 8 known, the other 6. No words at all would pass, so callers
  // rule that out first.
  return 5 * known >= (strict ? 4 : 3) * words.count;
}

bool zqLanguageKS::KnowsMost(zqCSO& paragraph, csoLanguage language) const {
  // Among text of another language a few such words are names or chance.
  const bool isOther = m_lastLanguage != csoNoLanguage || m_preferred != csoNoLanguage;
  constexpr int32_t kFewest = 3;  // of any length
  constexpr char kApostrophe = '\x92';
  std::string text;
  int32_t all = 0, count = 0, known = 0;
  for (const zqTextLine* line : zqLinesOf(paragraph, zqAnyContainer)) {
    zqTmpStr<char> words = NarrowTextOf(*line), word;
    words.Replace(kApostrophe, '\'');
    const zqTmpStr<char> blank(" ");
    for (bool more = words.GetToken(1, &word, blank); more; more = words.GetToken(0, &word, blank)) {
      word.StripLeadingPuncs();
      word.StripTrailingPuncs();
      if (!word.HasCharsOfType(zqCharUpper | zqCharLower)) continue;
      ++all;
      if (word.length() < kShortestWord) continue;
      if (count++ > 0) text += ' ';
      text += static_cast<const char*>(word.ToLower());
    }
  }
  // In a document with an expected language, "Guten Morgen" alone is too little to tell of
  // another.
  if (isOther && all < kFewest) return false;
  m_speller->SpellStrs(text.c_str(), 1, &language, &known);
  // Of 8 words, 7 must be known against an expected language, since 6 are just three quarters;
  // without one, 5 will do.
  return isOther ? 4 * known > 3 * count : 5 * known >= 3 * count;
}

csoLanguage zqLanguageKS::TestAllLanguages(const Words& words) const {
  // A sample is tried only if the paragraph has at least twice its words, and its winner must also
  // know three fifths of them all. Otherwise a larger sample follows, and at last the whole text.
  for (size_t i = 0; i < kAttemptWords.size() && words.count >= 2 * kAttemptWords[i]; ++i) {
    const csoLanguage language = FindBest(words.text.substr(0, words.cutLengths[i]), kAttemptWords[i]);
    if (TestLastLanguage(words, language, false)) return language;
  }
  return FindBest(words.text, words.count);
}

csoLanguage zqLanguageKS::FindBest(const std::string& text, int32_t count) const {
  csoLanguage best = csoNoLanguage;
  int32_t most = 0;
  const auto ask = [&](csoLanguage language) {
    int32_t known = 0;
    m_speller->SpellStrs(text.c_str(), 1, &language, &known);
    if (known > most) {
      best = language;
      most = known;
    }
  };
  const std::span<const csoLanguage> all(m_languages, static_cast<size_t>(m_languageCount));
  // Asked first, the preferred language also wins a tie, as another has to know more words to
  // replace it.
  if (std::find(all.begin(), all.end(), m_preferred) != all.end()) ask(m_preferred);
  // Reading a dictionary takes as long as a few pages do, and where one language knows every word, no other
  // can know more.
  for (const csoLanguage language : all) {
    if (language != m_preferred && most < count) ask(language);
  }
  // With 10 words, the best language must know at least 6.
  return 5 * most >= 3 * count ? best : csoNoLanguage;
}
