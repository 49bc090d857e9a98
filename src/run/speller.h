#pragma once
#include "host/viewer.h"

/// The languages that the engine can tell apart by their words, in the order of the speller's codes.
enum csoLanguage : std::int32_t {
  csoNoLanguage = -1,
  csoCatalan = 0,
  csoDanish,
  csoDutch,
  csoEnglish,
  csoEnglishUK,
  csoFinnish,
  csoFrench,
  csoFrenchCA,
  csoGerman,
  csoGermanCH,
  csoItalian,
  csoNorwegian,
  csoNynorsk,
  csoPolish,
  csoPortuguese,
  csoPortugueseBR,
  csoRussian,
  csoSpanish,
  csoSwedish,
  csoLanguageCount,
};

/// The host's speller, for telling the language of text and whether a joined word is a word. The host may
/// have none; every check then answers false. One is shared by all runs (zqProcessSession::AcquireSpeller).
class zqSpellInf {
 public:
  /// Remembers the host's active document, which single words are checked for.
  void InitDoc();

  static const char* LanguageCode(csoLanguage language);
  static csoLanguage LanguageCode(const char* code);

  // The host's speller looks after its dictionaries itself.
  void SetDictPath(const char*) {}
  void OpenLangDictionary(csoLanguage) {}
  void CloseLangDictionary(csoLanguage) {}

  /// Looks for the speller once; later calls give the first answer.
  bool InitSpell();
  /// The number of languages with a dictionary, and which.
  std::int32_t OpenLangDictionaries(csoLanguage*& languages);

  /// Whether the word is in the dictionary of the language, or with none given in any.
  bool SpellStr(const char* word, csoLanguage language);
  /// Counts how many words of the text each language knows; answers the index of the best, the first of
  /// equals.
  std::int32_t SpellStrs(const char* text, std::int32_t count, const csoLanguage* languages,
                         std::int32_t* scores);

 private:
  csoLanguage m_open[csoLanguageCount]{};
  const char* m_openCodes[csoLanguageCount]{};
  std::uint16_t m_openCount = 0;
  HostViewDoc m_document = nullptr;
  bool m_tried = false;
  bool m_available = false;
};
