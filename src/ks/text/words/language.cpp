#include "ks/text/words/language.h"

#include <algorithm>
#include <span>

#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "model/container.h"
#include "model/text_line.h"
#include "run/session.h"

namespace {

// Shorter words belong to many languages, and longer ones are often in no dictionary.
constexpr int32_t kShortestWord = 4, kLongestWord = 8;
constexpr int32_t kLongParagraph = 16;  // words

/// A country without a language of its own here counts for nothing: "en-US" is "en".
csoLanguage LanguageOf(const zqTmpStr<char>& code) {
  for (const zqTmpStr<char>& name : {code, zqTmpStr<char>(code, 0, code.Strcspn("-"))}) {
    for (int32_t i = 0; i < csoLanguageCount; ++i) {
      if (name.IsEqualTo(zqSpellInf::LanguageCode(csoLanguage(i)), false)) return csoLanguage(i);
    }
  }
  return csoNoLanguage;
}

}  // namespace

zqLanguageKS::zqLanguageKS(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  SetProcessingOption(zqOptionNoLanguage);
  m_changes[zqModifyContainer] = zqTypeParagraph;
}

bool zqLanguageKS::Initialize(zqCSO*) {
  m_speller = zqProcessSession::m_pSpeller;
  m_languageCount = m_speller != nullptr ? m_speller->OpenLangDictionaries(m_languages) : 0;
  if (m_lastLanguage != csoNoLanguage) m_earlierLanguage = m_lastLanguage;
  m_lastLanguage = csoNoLanguage;
  m_preferred = m_session != nullptr ? LanguageOf(m_session->m_doc.m_language) : csoNoLanguage;
  if (m_preferred == csoNoLanguage) m_preferred = m_earlierLanguage;
  return true;
}

bool zqLanguageKS::Process(zqCSO* paragraph) {
  if (m_languageCount == 0) return true;
  const Words words = SetupDictString(*paragraph);
  if (words.count == 0) return true;
  const csoLanguage language =
      TestLastLanguage(words, m_lastLanguage, true) ? m_lastLanguage : TestAllLanguages(words);
  if (language == csoNoLanguage) return true;
  static_cast<zqContainer*>(paragraph)->SetLangStr(zqSpellInf::LanguageCode(language), true);
  if (words.count >= kLongParagraph) m_lastLanguage = language;
  return true;
}

zqLanguageKS::Words zqLanguageKS::SetupDictString(zqCSO& paragraph) {
  Words words;
  const zqTmpStr<char> blank(" ");
  for (const zqTextLine* line : zqLinesOf(paragraph, zqAnyContainer)) {
    zqTmpStr<char> text, word;
    line->GetTextString(text);
    for (bool more = text.GetToken(1, &word, blank); more; more = text.GetToken(0, &word, blank)) {
      word.StripLeadingPuncs();
      word.StripTrailingPuncs();
      if (word.length() < kShortestWord || word.length() > kLongestWord ||
          !word.AllCharsOfType(zqCharDigit | zqCharUpper | zqCharLower))
        continue;
      if (words.count++ > 0) words.text += ' ';
      words.text += static_cast<const char*>(word.ToLower());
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
  return 5 * known >= (strict ? 4 : 3) * words.count;
}

csoLanguage zqLanguageKS::TestAllLanguages(const Words& words) const {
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
  if (std::find(all.begin(), all.end(), m_preferred) != all.end()) ask(m_preferred);
  // Reading a dictionary takes as long as a few pages do, and where one language knows every word, no other
  // can know more.
  for (const csoLanguage language : all) {
    if (language != m_preferred && most < count) ask(language);
  }
  return 5 * most >= 3 * count ? best : csoNoLanguage;
}
