#include "ks/common/dictionaries.h"

#include "foundation/win_ansi.h"
#include "ks/common/texts.h"
#include "model/container.h"
#include "run/process_session.h"

csoLanguage zqLanguageOf(const zqCSO& object) {
  const auto* paragraph = static_cast<const zqContainer*>(object.GetMy(zqTypeParagraph));
  zqTmpStr<char> code;
  return paragraph != nullptr && paragraph->GetLangStr(code) ? zqSpellInf::LanguageCode(code) : csoNoLanguage;
}

bool zqIsKnownWord(const std::string& word, csoLanguage own) {
  zqSpellInf* const speller = zqProcessSession::m_pSpeller;
  return speller != nullptr && ((own != csoNoLanguage && speller->SpellStr(word.c_str(), own)) ||
                                speller->SpellStr(word.c_str(), csoNoLanguage));
}

bool zqIsKnownWord(const std::wstring& word, csoLanguage own) {
  zqTmpStr<char> narrow;
  return UnicodeToWinAnsi(word.c_str(), narrow) && zqIsKnownWord(std::string(View(narrow)), own);
}
