#include "ks/text/words/modify_hyphen.h"

#include <algorithm>
#include <array>
#include <string>
#include <string_view>

#include "ks/common/dictionaries.h"
#include "ks/common/texts.h"
#include "model/obj_iter.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

bool IsWordChar(char c) { return IsOfCharClass(c, zqCharDigit | zqCharUpper | zqCharLower); }

bool IsCapital(char c) {
  const auto byte = static_cast<unsigned char>(c);
  return (byte >= 'A' && byte <= 'Z') || (byte >= 0xC0 && byte <= 0xDD);
}

/// Such a language writes compounds as one word, so two words that it knows say nothing against a third.
bool JoinsWords(csoLanguage language) {
  constexpr std::array languages{csoDanish,    csoDutch,   csoFinnish, csoGerman,  csoGermanCH,
                                 csoNorwegian, csoNynorsk, csoPolish,  csoRussian, csoSwedish};
  return std::find(languages.begin(), languages.end(), language) != languages.end();
}

/// Between halves that share what follows the hyphen, as in "Vor- und Nachteile", it stands for a word.
bool IsAnd(const std::string& word) {
  constexpr std::array<std::string_view, 6> words{"and", "eller", "och", "oder", "og", "und"};
  return std::find(words.begin(), words.end(), word) != words.end();
}

}  // namespace

zqModifyHyphen::zqModifyHyphen(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyChanged] = zqTypeTextRun;
}

bool zqModifyHyphen::Process(zqCSO* page) {
  zqObjBag_It<zqCSO> lines(*page, zqTypeTextLine, zqTypeArtifact);
  while (zqCSO* line = lines++) {
    zqTmpStr<char> text = NarrowTextOf(*line);
    if (text.length() < 2 || *text.LastChar() != '-') continue;
    if (!IsSoft(text, static_cast<const zqTextLine*>(lines.current()))) continue;
    auto* run = static_cast<zqTextRun*>(line->LastDescendentOfType(zqTypeTextRun));
    if (run != nullptr && run->m_text.length() > 0 && *run->m_text.LastChar() == '-') run->ModifyHyphen(true);
  }
  return true;
}

bool zqModifyHyphen::IsSoft(const zqTmpStr<char>& text, const zqTextLine* next) {
  const std::string_view line(text, static_cast<size_t>(text.length() - 1));
  const auto begin = std::find_if_not(line.rbegin(), line.rend(), IsWordChar).base();
  const std::string first(begin, line.end());
  // A dash, or a range of numbers.
  if (first.empty() || IsAsciiDigit(first.back())) return false;
  if (next == nullptr) return true;

  zqTmpStr<char> following = NarrowTextOf(*next);
  following.StripLeadingSpaces();
  const std::string_view rest = View(following);
  const std::string second(rest.begin(), std::find_if_not(rest.begin(), rest.end(), IsWordChar));
  if (!second.empty() && IsAsciiDigit(second.front())) return false;
  const csoLanguage language = zqLanguageOf(*next);
  if (zqIsKnownWord(first + second, language)) return true;
  if (!second.empty() && (IsCapital(second.front()) || IsAnd(second))) return false;
  return JoinsWords(language) || !zqIsKnownWord(first, language) || !zqIsKnownWord(second, language);
}
