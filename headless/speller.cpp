#include "headless/speller.h"

#include <unistd.h>
#include <hunspell.hxx>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <sstream>
#include <unordered_map>

#include "headless/store.h"
#include "headless/texts.h"
#include "host/tools.h"

// The speller, over the dictionaries that are installed. Without any there is no such table.

namespace headless {

namespace {

struct Language {
  const char* code;
  const char* files[4];  ///< Names of dictionaries that serve, the best first.
};
constexpr Language kLanguages[] = {
    {"ca", {"ca_ES", "ca"}},    {"da", {"da_DK"}},    {"nl", {"nl_NL", "nl"}},
    {"en", {"en_US", "en_GB"}}, {"en-GB", {"en_GB"}}, {"fi", {"fi_FI", "fi"}},
    {"fr", {"fr_FR", "fr"}},    {"fr-CA", {"fr_CA"}}, {"de", {"de_DE", "de_AT"}},
    {"de-CH", {"de_CH"}},       {"it", {"it_IT"}},    {"no", {"nb_NO", "no_NO"}},
    {"nn", {"nn_NO"}},          {"pl", {"pl_PL"}},    {"pt", {"pt_PT"}},
    {"pt-BR", {"pt_BR"}},       {"ru", {"ru_RU"}},    {"es", {"es_ES", "es"}},
    {"sv", {"sv_SE", "sv_FI"}},
};

std::optional<std::string> installed(const Language& language) {
  const char* const chosen = std::getenv("DICPATH");
  std::istringstream folders((chosen != nullptr ? std::string(chosen) + ":" : "") + "/usr/share/hunspell");
  for (std::string folder; std::getline(folders, folder, ':');) {
    for (const char* const name : language.files) {
      if (name == nullptr) break;
      const std::string base = folder + "/" + name;
      if (::access((base + ".aff").c_str(), R_OK) == 0 && ::access((base + ".dic").c_str(), R_OK) == 0)
        return base;
    }
  }
  return {};
}

/// The same for dictionaries that are links to the same files.
std::string filesOf(const std::string& base) {
  std::error_code none;
  return std::filesystem::canonical(base + ".aff", none).string() + ":" +
         std::filesystem::canonical(base + ".dic", none).string();
}

/// A dictionary, read at its first word at the latest. It remembers its answers: the same words are asked for
/// again and again.
class Dictionary {
 public:
  explicit Dictionary(std::string base) : base_(std::move(base)) {}

  void read() {
    if (speller_ != nullptr) return;
    speller_ = std::make_unique<Hunspell>((base_ + ".aff").c_str(), (base_ + ".dic").c_str());
    encoding_ = encodingNamed(speller_->get_dict_encoding());
  }

  /// The word is in Windows-1252.
  bool knows(const std::string& word) {
    const auto [answer, fresh] = answers_.try_emplace(word, false);
    if (!fresh) return answer->second;
    read();
    bool loss = false;
    const std::string own = toEncoded(fromEncoded(word, encodingNamed("CP1252")), encoding_, &loss);
    return answer->second = !loss && !own.empty() && speller_->spell(own);
  }

 private:
  std::string base_;
  std::unique_ptr<Hunspell> speller_;
  HostEncoding encoding_ = nullptr;
  std::unordered_map<std::string, bool> answers_;
};

struct Speller {
  std::map<std::string, Dictionary> dictionaries;  ///< By their files: Canada may have those of France.
  std::map<std::string, Dictionary*, std::less<>> languages;
  std::vector<const char*> codes;

  Speller() {
    for (const Language& language : kLanguages)
      if (const auto base = installed(language)) {
        languages[language.code] = &dictionaries.try_emplace(filesOf(*base), *base).first->second;
        codes.push_back(language.code);
      }
  }
  bool knows(const char* code, const std::string& word) {
    const auto found = code != nullptr ? languages.find(std::string_view(code)) : languages.end();
    return found != languages.end() && found->second->knows(word);
  }
};
Speller& speller() {
  // Never ended: a dictionary would give back its words one by one, just before the process ends anyway.
  static Speller& one = *new Speller;
  return one;
}

HostBool checkWord(HostViewDoc, const char* word, void*, std::int32_t length, const char* const* codes,
                   std::int32_t count) {
  if (word == nullptr || length <= 0) return 0;
  const std::string text(word, ::strnlen(word, static_cast<std::size_t>(length)));
  for (std::int32_t i = 0; i < count; ++i)
    if (speller().knows(codes[i], text)) return 1;
  return 0;
}

/// The word with a capital in front, in Windows-1252.
std::string capitalized(std::string word) {
  const auto first = static_cast<unsigned char>(word.front());
  const bool small = (first >= 'a' && first <= 'z') || (first >= 0xE0 && first != 0xF7 && first != 0xFF);
  if (small) word.front() = static_cast<char>(first - 0x20);
  return word;
}

/// The words come in small letters, whatever they were: a name, or any noun in German, is only known with its
/// capital.
void checkWords(const char* words, std::int32_t count, const char* const* codes, std::int32_t* known) {
  std::fill_n(known, std::max(count, 0), 0);
  std::istringstream all(words != nullptr ? words : "");
  for (std::string word; all >> word;)
    for (std::int32_t i = 0; i < count; ++i)
      known[i] += speller().knows(codes[i], word) || speller().knows(codes[i], capitalized(word));
}

std::int32_t dictionaries(const char* const** codes, std::int32_t* count) {
  *codes = speller().codes.data();
  *count = static_cast<std::int32_t>(speller().codes.size());
  return *count;
}

struct SpellerTable {
  SpellerTable() {
    if (speller().codes.empty()) return;
    const TablePart<SpellTable> part(0x10003, [](auto& table) {
      table.provide(HostSpellCheckWord, guarded<checkWord>)
          .provide(HostSpellCheckWords, guarded<checkWords>)
          .provide(HostSpellGetDictionaries, guarded<dictionaries>);
    });
  }
} const spellerTable;

}  // namespace

void readDictionaries() {
  for (auto& [files, dictionary] : speller().dictionaries) dictionary.read();
}

}  // namespace headless
