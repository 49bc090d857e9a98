#include "ks/text/words/language.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <numeric>
#include <span>

#include "foundation/letter_case.h"
#include "ks/common/texts.h"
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

/// Of the letters of a text. Each of the first five is written by one language only.
enum Script : uint8_t {
  kGreek,
  kHebrew,
  kThai,
  kKana,
  kHangul,
  kChinese,
  kNoDictionary,
  kAlphabet,
  kNoLetter
};
constexpr std::array<const char*, 5> kScriptLanguages = {"el", "he", "th", "ja", "ko"};

constexpr struct {
  wchar_t first, last;
  Script script;
} kScripts[] = {
    {'A', 'Z', kAlphabet},           {'a', 'z', kAlphabet},           {0xC0, 0x36F, kAlphabet},
    {0x370, 0x3FF, kGreek},          {0x400, 0x58F, kNoDictionary},   {0x590, 0x5FF, kHebrew},
    {0x600, 0xDFF, kNoDictionary},   {0xE00, 0xE7F, kThai},           {0xE80, 0x10FF, kNoDictionary},
    {0x1100, 0x11FF, kHangul},       {0x1200, 0x1DFF, kNoDictionary}, {0x1E00, 0x1EFF, kAlphabet},
    {0x1F00, 0x1FFF, kGreek},        {0x3041, 0x30FA, kKana},         {0x3131, 0x318E, kHangul},
    {0x3400, 0x9FFF, kChinese},      {0xA000, 0xABFF, kNoDictionary}, {0xAC00, 0xD7FF, kHangul},
    {0xF900, 0xFAFF, kChinese},      {0xFB1D, 0xFB4F, kHebrew},       {0xFB50, 0xFDFF, kNoDictionary},
    {0xFE70, 0xFEFC, kNoDictionary}, {0xFF66, 0xFF9F, kKana},
};

Script ScriptOf(wchar_t c) {
  const auto* const range = std::find_if(std::begin(kScripts), std::end(kScripts),
                                         [c](const auto& r) { return r.first <= c && c <= r.last; });
  return range != std::end(kScripts) ? range->script : kNoLetter;
}

/// The language that alone writes the script of most letters. Empty for scripts of several languages and
/// without a dictionary, and null where the words must tell.
const char* LanguageOfScript(const zqTmpStr<wchar_t>& text) {
  std::array<int64_t, kNoLetter + 1> letters{};
  const auto all = View(text);
  for (auto at = all.begin(); at != all.end();) {
    const Script script = ScriptOf(*at);
    const auto next = std::find_if(at, all.end(), [=](wchar_t c) { return ScriptOf(c) != script; });
    // Formulas of any language have single Greek letters.
    if (script != kGreek || next - at >= kShortestWord) letters[script] += next - at;
    at = next;
  }
  const int64_t count = std::accumulate(letters.begin(), letters.begin() + kNoLetter, int64_t{0});
  if (2 * letters[kAlphabet] >= count) return nullptr;
  const auto most = std::max_element(letters.begin(), letters.begin() + kScriptLanguages.size());
  const auto script = static_cast<size_t>(most - letters.begin());
  // Japanese and Korean have Chinese characters too, and a Chinese text may name a thing in kana.
  const int64_t chinese = script == kKana || script == kHangul ? letters[kChinese] : 0;
  return 2 * (*most + chinese) > count && 4 * *most > chinese ? kScriptLanguages[script] : "";
}

}  // namespace

bool MayTellLanguage(const zqTmpStr<wchar_t>& text) {
  if (LanguageOfScript(text) != nullptr) return true;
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
  m_speller = zqProcessSession::m_pSpeller;
  m_languageCount = m_speller != nullptr ? m_speller->OpenLangDictionaries(m_languages) : 0;
  if (m_lastLanguage != csoNoLanguage) m_earlierLanguage = m_lastLanguage;
  m_lastLanguage = csoNoLanguage;
  m_preferred = m_session != nullptr ? LanguageOf(m_session->m_doc.m_language) : csoNoLanguage;
  if (m_preferred == csoNoLanguage) m_preferred = m_earlierLanguage;
  return true;
}

bool zqLanguageKS::Process(zqCSO* paragraph) {
  if (const char* const language = LanguageOfScript(WideTextOf(*paragraph)); language != nullptr) {
    if (*language != 0) static_cast<zqContainer*>(paragraph)->SetLangStr(language, true);
    return true;
  }
  if (m_languageCount == 0) return true;
  const Words words = SetupDictString(*paragraph);
  if (words.count == 0) return true;
  const csoLanguage language =
      TestLastLanguage(words, m_lastLanguage, true) ? m_lastLanguage : TestAllLanguages(words);
  if (language == csoNoLanguage) return true;
  if (language != m_lastLanguage && language != m_preferred && !KnowsMost(*paragraph, language)) return true;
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
      // Every dictionary knows a year.
      if (word.length() < kShortestWord || word.length() > kLongestWord ||
          !word.AllCharsOfType(zqCharDigit | zqCharUpper | zqCharLower) || word.AllCharsOfType(zqCharDigit))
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
  if (isOther && all < kFewest) return false;
  m_speller->SpellStrs(text.c_str(), 1, &language, &known);
  return isOther ? 4 * known > 3 * count : 5 * known >= 3 * count;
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
