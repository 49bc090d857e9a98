#pragma once
#include <array>
#include <string>

#include "engine/ks.h"
#include "foundation/tmpstr.h"
#include "run/speller.h"

/// Whether a text is long enough to tell its language, be there a dictionary for it or not.
bool MayTellLanguage(const zqTmpStr<wchar_t>& text);

/// Gives a paragraph the language that alone writes its script, else the one whose dictionary knows most of
/// its words, if that is enough of them, else the one whose commonest words it has. A short text of a
/// language without a dictionary gets none.
class zqLanguageKS : public zqKS {
 public:
  zqLanguageKS(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Identify Language"; }
  bool Initialize(zqCSO* page) override;
  bool Process(zqCSO* paragraph) override;

 private:
  /// A long paragraph is looked up in all dictionaries by so many of its first words, and in one as a whole.
  static constexpr std::array<int32_t, 3> kAttemptWords{10, 40, 160};

  /// The words that tell a language, in lower case, with single blanks between them.
  struct Words {
    std::string text;
    int32_t count = 0;
    std::array<size_t, kAttemptWords.size()> cutLengths{};  ///< where the words of each attempt end
  };

  csoLanguage LanguageOfDictionary(zqCSO& paragraph);
  static Words SetupDictString(zqCSO& paragraph);
  /// Whether the language knows 80 percent of the words, or 60 unless strict.
  bool TestLastLanguage(const Words& words, csoLanguage language, bool strict) const;
  /// Whether the language knows most words, the long ones, too. It finds some that it knows in any text.
  bool KnowsMost(zqCSO& paragraph, csoLanguage language) const;
  csoLanguage TestAllLanguages(const Words& words) const;
  /// The language that knows most of so many words; none when that is under 60 percent.
  csoLanguage FindBest(const std::string& text, int32_t count) const;

  zqSpellInf* m_speller = nullptr;
  csoLanguage* m_languages = nullptr;  ///< those with a dictionary; the speller's list
  int32_t m_languageCount = 0;
  csoLanguage m_lastLanguage = csoNoLanguage;     ///< of the last long paragraph of this page
  csoLanguage m_earlierLanguage = csoNoLanguage;  ///< the same for the pages before
  csoLanguage m_preferred = csoNoLanguage;        ///< wins where several know as many words
  bool m_isChineseExpected = false;               ///< the document's own language has such letters
};
