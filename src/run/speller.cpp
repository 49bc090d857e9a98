/*
 * Asks the host's speller which words it knows, to test a single word or to compare languages over
 * a text. The checks go through InitSpell, which once records the languages that have both a code
 * here and a host dictionary, as parallel arrays of languages and codes. InitDoc must run before
 * SpellStr, which answers false without a document; SpellStrs needs none.
 */
#include "run/speller.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "host/core.h"
#include "host/tools.h"

namespace {
constexpr const char* langCodes[csoLanguageCount] = {"ca",    "da",    "nl",    "en", "en-GB", "fi", "fr",
                                                     "fr-CA", "de",    "de-CH", "it", "no",    "nn", "pl",
                                                     "pt",    "pt-BR", "ru",    "es", "sv"};
constexpr std::uint32_t kSpellVersion = 0x10003;
}  // namespace

void zqSpellInf::InitDoc() { m_document = HostAppGetActiveDoc ? HostAppGetActiveDoc() : nullptr; }

const char* zqSpellInf::LanguageCode(csoLanguage language) {
  return language >= 0 && language < csoLanguageCount ? langCodes[language] : "";
}

csoLanguage zqSpellInf::LanguageCode(const char* code) {
  for (int i = 0; i < csoLanguageCount; ++i) {
    if (std::strcmp(code, langCodes[i]) == 0) return csoLanguage(i);
  }
  return csoNoLanguage;
}

bool zqSpellInf::InitSpell() {
  if (m_tried) return m_available;
  // Set before the search, so that a failure is remembered as well and the host is not asked
  // again.
  m_tried = true;
  hostSlots<SpellTable> = HostTableGet(HostAtomFromString(SpellTable::name), kSpellVersion);
  const char* const* names = nullptr;
  std::int32_t count = 0;
  if (!HostSpellGetDictionaries || HostSpellGetDictionaries(&names, &count) == 0 || names == nullptr ||
      count <= 0) {
    return false;
  }
  // Walking our own codes rather than the host's names keeps m_open in enum order and free of
  // duplicates, even if the host lists a name twice, so the arrays cannot overflow.
  for (int i = 0; i < csoLanguageCount; ++i) {
    const auto same = [i](const char* name) { return std::strcmp(name, langCodes[i]) == 0; };
    if (!std::any_of(names, names + count, same)) continue;
    m_open[m_openCount] = csoLanguage(i);
    m_openCodes[m_openCount++] = langCodes[i];
  }
  return m_available = true;
}

std::int32_t zqSpellInf::OpenLangDictionaries(csoLanguage*& languages) {
  if (!InitSpell()) return 0;
  languages = m_open;
  return m_openCount;
}

bool zqSpellInf::SpellStr(const char* word, csoLanguage language) {
  if (!InitSpell() || m_document == nullptr) return false;
  const char* const one = LanguageCode(language);
  const bool all = language == csoNoLanguage;
  return HostSpellCheckWord(m_document, word, nullptr, static_cast<std::int32_t>(std::strlen(word)),
                            all ? m_openCodes : &one, all ? m_openCount : 1) != 0;
}

std::int32_t zqSpellInf::SpellStrs(const char* text, std::int32_t count, const csoLanguage* languages,
                                   std::int32_t* scores) {
  if (count <= 0) return 0;
  std::vector<std::int32_t> own;
  if (scores == nullptr) {
    own.resize(static_cast<std::size_t>(count));
    scores = own.data();
  }
  std::fill_n(scores, count, 0);
  if (!InitSpell()) return 0;
  if (count == 1 && languages[0] != csoNoLanguage) {
    const char* const code = LanguageCode(languages[0]);
    HostSpellCheckWords(text, 1, &code, scores);
  } else {
    // The host counts for every open language, and the counts are then dealt out in the caller's
    // order. With English and French open and counts {3, 7}, a request for {French, German} gets
    // the scores {7, 0} and the answer 0. A language without a dictionary keeps its 0.
    std::int32_t open[csoLanguageCount]{};
    HostSpellCheckWords(text, m_openCount, m_openCodes, open);
    for (int i = 0; i < count; ++i) {
      const auto* at = std::find(m_open, m_open + m_openCount, languages[i]);
      if (at != m_open + m_openCount) scores[i] = open[at - m_open];
    }
  }
  return static_cast<std::int32_t>(std::max_element(scores, scores + count) - scores);
}
