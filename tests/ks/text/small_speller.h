#pragma once
#include <set>
#include <sstream>
#include <string>

#include "host/core.h"
#include "host/tools.h"
#include "host/viewer.h"
#include "run/process_session.h"
#include "run/speller.h"

/// A host with an English and a German dictionary of a few words. As in others, numbers are right in both.
class SmallSpeller {
 public:
  SmallSpeller()
      : core_(hostSlots<CoreTable>), coreSwap_(core_.slots()), viewerSwap_(viewer_.slots()), spell_(nullptr) {
    table_
        .provide(HostSpellGetDictionaries,
                 [](const char* const** names, std::int32_t* count) {
                   static const char* const both[] = {"en", "de"};
                   *names = both;
                   return *count = 2;
                 })
        .provide(
            HostSpellCheckWord,
            [](HostViewDoc, const char* word, void*, std::int32_t length, const char* const*, std::int32_t) {
              return HostBool{Knows("en", std::string(word, static_cast<size_t>(length)))};
            })
        .provide(HostSpellCheckWords,
                 [](const char* text, auto count, const char* const* languages, std::int32_t* known) {
                   for (int i = 0; i < count; ++i) {
                     known[i] = 0;
                     asked.insert(languages[i]);
                     std::istringstream words(text);
                     for (std::string word; words >> word;) known[i] += Knows(languages[i], word);
                   }
                 });
    dictionaries = table_.slots();
    core_.provide(HostTableGet, [](HostAtom, std::uint32_t) { return dictionaries; });
    viewer_.provide(HostAppGetActiveDoc, [] { return reinterpret_cast<HostViewDoc>(&dictionaries); });
    zqProcessSession::AcquireSpeller(nullptr)->InitDoc();
  }
  ~SmallSpeller() { zqProcessSession::ReleaseSpeller(); }

  /// The languages that texts were looked up in.
  static inline std::set<std::string> asked;

 private:
  static bool Knows(const std::string& language, const std::string& word) {
    static const std::set<std::string> english{"harbour", "well", "known", "fish", "net", "winter"};
    static const std::set<std::string> german{"hafen", "fisch", "winter"};
    return (language == "en" ? english : german).contains(word) ||
           word.find_first_not_of("0123456789") == std::string::npos;
  }

  static inline HostTable dictionaries = nullptr;
  HostTableImpl<CoreTable> core_;
  HostTableImpl<ViewerTable> viewer_;
  HostTableImpl<SpellTable> table_;
  HostTableSwap<CoreTable> coreSwap_;
  HostTableSwap<ViewerTable> viewerSwap_;
  HostTableSwap<SpellTable> spell_;
};
