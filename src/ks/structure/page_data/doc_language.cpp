#include "ks/structure/page_data/doc_language.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "foundation/letter_case.h"
#include "ks/common/scripts.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/words/language.h"
#include "model/paragraph.h"
#include "run/session.h"

namespace {

struct Text {
  zqParagraph* paragraph;
  std::string language;
  int64_t lines;
  zqWritingSystem script;  ///< of a text without a language
  /// Numbers and the shortest words are in any language. A layer may hold a translation.
  bool votes;
};

/// By lines; of equals the one met first. Empty where most text is in none that is known: a document is not
/// English for one English line. But much of that is code and names, so it weighs less. counts tells of which
/// languages.
template <class Counts>
std::string CommonestLanguage(const std::vector<Text>& texts, const std::string& ofOthers,
                              const Counts& counts) {
  constexpr int64_t kNamed = 3;
  std::vector<std::pair<std::string, int64_t>> tallies;
  for (const Text& text : texts) {
    const std::string& language = text.language.empty() ? ofOthers : text.language;
    if (!text.votes || !counts(language)) continue;
    auto tally = std::ranges::find(tallies, language, &std::pair<std::string, int64_t>::first);
    if (tally == tallies.end()) tally = tallies.insert(tally, {language, 0});
    tally->second += language.empty() ? text.lines : kNamed * text.lines;
  }
  const auto winner = std::ranges::max_element(tallies, {}, &std::pair<std::string, int64_t>::second);
  return winner != tallies.end() ? winner->first : std::string();
}

/// Titles have too few words to tell Persian from Arabic, and Japanese ones may look Chinese. They are in the
/// language of the other texts in their letters.
void NameShortTexts(std::vector<Text>& texts, const std::wstring& together, std::string_view named) {
  for (const zqWritingSystem script : {zqWritingSystem::kChinese, zqWritingSystem::kArabic,
                                       zqWritingSystem::kCyrillic, zqWritingSystem::kOther}) {
    if (!named.empty() && IsWrittenIn(named, script)) continue;
    std::string language = CommonestLanguage(texts, {}, [script](const std::string& other) {
      return IsKnownLanguage(other) && IsWrittenIn(other, script);
    });
    if (language.empty()) language = LanguageOfScript(script);
    if (language.empty() && script == zqWritingSystem::kCyrillic) language = LanguageOfAlphabet(together);
    for (Text& text : texts) {
      if (text.language.empty() && text.script == script) text.language = language;
    }
  }
}

/// "en" says nothing new in a document in "en-GB", nor in one in "EN".
bool IsSameLanguage(std::string_view own, std::string_view ground) {
  return own == ground || std::ranges::equal(own, ground.substr(0, ground.find('-')), {}, {}, [](char c) {
           return static_cast<char>(SmallLetterOf(static_cast<unsigned char>(c)));
         });
}

void SetLanguage(zqContainer& container, const std::string& language) {
  container.SetLangStr(language.c_str(), true);
  container.SetModified(true);
}

}  // namespace

zqFindDocLanguage::zqFindDocLanguage(uint32_t onMask, uint32_t exceptMask) : zqDocData(onMask, exceptMask) {
  m_changes[zqModifyContainer] = zqTypeDocument;
  SetProcessingOption(zqOptionNoLanguage);
}

bool zqFindDocLanguage::Process(zqCSO* document) {
  if (m_session == nullptr) return SetError(zqStatusNoObject);
  FindDocKeepers();
  std::vector<Text> texts;
  std::wstring withoutLanguage, inOtherLetters;
  for (auto* paragraph : zqCollect<zqParagraph>(*document, zqTypeParagraph)) {
    const auto* const record = static_cast<const zqPGData*>(RecordOf(*paragraph));
    zqTmpStr<char> language;
    const bool isNamed = paragraph->GetLangStr(language);
    const zqTmpStr<wchar_t> text =
        !isNamed && record != nullptr ? record->m_unicode.Get() : zqTmpStr<wchar_t>();
    texts.push_back({paragraph, std::string(View(language)), record != nullptr ? record->m_lineCount : 1,
                     ScriptOf(View(text)), paragraph->m_ocId == 0 && (isNamed || MayTellLanguage(text))});
    (texts.back().script == zqWritingSystem::kLatin ? withoutLanguage : inOtherLetters).append(View(text)) +=
        L' ';
  }
  zqTmpStr<char>& named = m_session->m_doc.m_language;
  NameShortTexts(texts, inOtherLetters, View(named));

  // Texts without a language of their own are looked at as one, as each may be too short. Against what the
  // document says they are no proof.
  std::string ofOthers;
  if (named.length() == 0) {
    const std::string likely =
        CommonestLanguage(texts, {}, [](const std::string& language) { return !language.empty(); });
    ofOthers = LanguageOfCommonWords(withoutLanguage, likely);
  }
  const std::string spoken = CommonestLanguage(texts, ofOthers, [](const std::string&) { return true; });
  if (named.length() == 0 && m_paragraphData != nullptr) named = spoken.c_str();
  const std::string declared(View(named));
  const bool isMisnamed = !spoken.empty() && !IsSameLanguage(spoken, declared) && IsKnownLanguage(declared);
  if (isMisnamed) {
    for (zqCSO* part : zqKids(*document, zqAnyContainer)) {
      if (!part->IsOfType(zqTypeParagraph)) SetLanguage(static_cast<zqContainer&>(*part), spoken);
    }
  }
  const std::string& around = isMisnamed ? spoken : declared;
  for (const Text& text : texts) {
    const auto* const record = static_cast<const zqPGData*>(RecordOf(*text.paragraph));
    std::string own = text.language;
    if (own.empty() || (record != nullptr && !IsSameLanguage(own, around) &&
                        !IsChangeOfLanguage(View(record->m_unicode.Get()), own, around)))
      own = around;
    if (IsSameLanguage(own, text.paragraph->Parent() != document ? around : declared)) own.clear();
    zqTmpStr<char> before;
    text.paragraph->GetLangStr(before);
    if (View(before) != own) SetLanguage(*text.paragraph, own);
  }
  return true;
}
