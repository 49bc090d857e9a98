#include "ks/text/words/modify_hyphen.h"

#include <algorithm>
#include <array>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/letter_case.h"
#include "foundation/win_ansi.h"
#include "ks/common/dictionaries.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

bool IsCapital(wchar_t c) { return CaseOf(c) == zqLetterCase::kCapital; }
/// Scripts without capitals break no words with a hyphen.
bool IsWordChar(wchar_t c) { return IsWideDigit(c) || IsCapital(c) || IsSmallLetter(c); }

/// Such a language writes compounds as one word, so two words that it knows say nothing against a third.
bool JoinsWords(csoLanguage language) {
  constexpr std::array languages{csoDanish,    csoDutch,   csoFinnish, csoGerman,  csoGermanCH,
                                 csoNorwegian, csoNynorsk, csoPolish,  csoRussian, csoSwedish};
  return std::find(languages.begin(), languages.end(), language) != languages.end();
}

/// Between halves that share what follows the hyphen, as in "Vor- und Nachteile", it stands for a word.
bool IsAnd(const std::wstring& word) {
  constexpr std::array<std::wstring_view, 10> words{L"and",
                                                    L"eller",
                                                    L"och",
                                                    L"oder",
                                                    L"og",
                                                    L"und",
                                                    L"\u0438",
                                                    L"\u0438\u043B\u0438",
                                                    L"\u03BA\u03B1\u03B9",
                                                    L"\u0442\u0430"};
  return std::find(words.begin(), words.end(), word) != words.end();
}

/// The two words around a hyphen, in small letters: "sub-section". Empty without letters on both sides.
std::wstring CompoundOf(std::wstring_view before, std::wstring_view behind) {
  const auto begin = std::find_if_not(before.rbegin(), before.rend(), IsLetter).base();
  const auto end = std::find_if_not(behind.begin(), behind.end(), IsLetter);
  if (begin == before.end() || end == behind.begin()) return {};
  std::wstring compound(begin, before.end());
  compound += L'-';
  compound.append(behind.begin(), end);
  std::ranges::transform(compound, compound.begin(), SmallLetterOf);
  return compound;
}

/// "Reposez-vous", "avons-nous": French has the hyphen between a verb and its subject, and no syllables like
/// these.
bool IsVerbWithSubject(std::wstring_view compound) {
  return compound.ends_with(L"ez-vous") || compound.ends_with(L"ons-nous");
}

/// Whether a line ends within the name of an option, such as "--with-locale", or an address.
bool EndsInExactName(std::wstring_view line) {
  const std::wstring_view word = line.substr(line.find_last_of(L' ') + 1);
  const auto begin = std::ranges::find_if(word, IsLetter);
  return std::wstring_view(word.begin(), begin).ends_with(L"--") || BeginsWithAddress(word);
}

}  // namespace

zqModifyHyphen::zqModifyHyphen(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyChanged] = zqTypeTextRun;
}

bool zqModifyHyphen::Process(zqCSO* page) {
  const std::vector<zqCSO*> lines = zqCollect(*page, zqTypeTextLine, zqTypeArtifact);
  for (const zqCSO* line : lines) {
    const zqTmpStr<wchar_t> whole = WideTextOf(*line);
    const std::wstring_view text = View(whole);
    for (size_t at = text.find(L'-'); at != text.npos; at = text.find(L'-', at + 1)) {
      std::wstring compound = CompoundOf(text.substr(0, at), text.substr(at + 1));
      if (!compound.empty()) m_compounds.insert(std::move(compound));
    }
  }
  for (size_t i = 0; i < lines.size(); ++i) {
    const zqTmpStr<char> text = NarrowTextOf(*lines[i]);
    if (text.length() < 2 || *text.LastChar() != '-') continue;
    if (!IsSoft(*lines[i], i + 1 < lines.size() ? lines[i + 1] : nullptr)) continue;
    auto* run = static_cast<zqTextRun*>(lines[i]->LastDescendentOfType(zqTypeTextRun));
    if (run != nullptr && run->m_text.length() > 0 && *run->m_text.LastChar() == '-') run->ModifyHyphen(true);
  }
  return true;
}

bool zqModifyHyphen::IsSoft(const zqCSO& line, const zqCSO* next) const {
  const zqTmpStr<wchar_t> whole = WideTextOf(line);
  const std::wstring_view text = View(whole).substr(0, static_cast<size_t>(whole.length() - 1));
  const auto begin = std::find_if_not(text.rbegin(), text.rend(), IsWordChar).base();
  const std::wstring first(begin, text.end());
  // A dash, a range of numbers, or a name like "3d-". No syllable has a digit.
  if (first.empty() || std::ranges::any_of(first, IsWideDigit) || EndsInExactName(text)) return false;
  if (next == nullptr) return true;

  const zqTmpStr<wchar_t> following = Trimmed(WideTextOf(*next));
  const std::wstring_view rest = View(following);
  const std::wstring compound = CompoundOf(text, rest);
  if (m_compounds.contains(compound) || IsVerbWithSubject(compound)) return false;

  const std::wstring second(rest.begin(), std::find_if_not(rest.begin(), rest.end(), IsWordChar));
  if (!second.empty() && IsWideDigit(second.front())) return false;
  // "total-/(tax)" is a minus.
  if (!rest.empty() && IsOneOf(rest.front(), L"([{")) return false;
  // "DNA-/binding" is no word that goes on.
  if (std::ranges::all_of(first, IsCapital) && !second.empty() && !IsCapital(second.front())) return false;
  const csoLanguage language = zqLanguageOf(*next);
  if (zqIsKnownWord(first + second, language)) return true;
  if (!second.empty() && (IsCapital(second.front()) || IsAnd(second))) return false;
  return JoinsWords(language) || !zqIsKnownWord(first, language) || !zqIsKnownWord(second, language);
}
