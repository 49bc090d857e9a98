#include "ks/text/words/modify_hyphen.h"

#include <gtest/gtest.h>

#include <cstring>
#include <set>
#include <string>

#include "host/core.h"
#include "host/tools.h"
#include "host/viewer.h"
#include "model/text_run.h"
#include "run/process_session.h"
#include "run/speller.h"
#include "tests/model/page_text.h"

namespace {

HostTable dictionaries = nullptr;

/// A host whose only dictionary holds a few words.
class SmallSpeller {
 public:
  SmallSpeller()
      : core_(hostSlots<CoreTable>), coreSwap_(core_.slots()), viewerSwap_(viewer_.slots()), spell_(nullptr) {
    table_
        .provide(HostSpellGetDictionaries,
                 [](const char* const** names, std::int32_t* count) {
                   static const char* const one = "en";
                   *names = &one;
                   return *count = 1;
                 })
        .provide(HostSpellCheckWord, [](HostViewDoc, const char* word, void*, std::int32_t length,
                                        const char* const*, std::int32_t) {
          static const std::set<std::string> known{"harbour", "well", "known", "fish", "net"};
          return HostBool{known.count(std::string(word, static_cast<size_t>(length))) != 0};
        });
    dictionaries = table_.slots();
    core_.provide(HostTableGet, [](HostAtom, std::uint32_t) { return dictionaries; });
    viewer_.provide(HostAppGetActiveDoc, [] { return reinterpret_cast<HostViewDoc>(&dictionaries); });
    zqProcessSession::AcquireSpeller(nullptr)->InitDoc();
  }
  ~SmallSpeller() { zqProcessSession::ReleaseSpeller(); }

 private:
  HostTableImpl<CoreTable> core_;
  HostTableImpl<ViewerTable> viewer_;
  HostTableImpl<SpellTable> table_;
  HostTableSwap<CoreTable> coreSwap_;
  HostTableSwap<ViewerTable> viewerSwap_;
  HostTableSwap<SpellTable> spell_;
};

bool IsSoft(const std::string& line, const std::string& next, const std::string& language = "") {
  std::string text = "Page\n Paragraph" + (language.empty() ? language : " lang=" + language);
  text += "\n  TextLine\n   TextRun \"" + line + "\" @run\n";
  if (!next.empty()) text += "  TextLine \"" + next + "\"\n";
  TestPage page(text);
  EXPECT_TRUE(zqModifyHyphen(0, 0).Process(page.root.get()));
  return page.Get<zqTextRun>("run").m_softHyphen;
}

TEST(LineEndHyphens, AreSoftWhenTheyOnlyBreakAWord) {
  const struct {
    const char *line, *next, *language;
    bool known, unknown;  // with a dictionary and without
  } cases[] = {
      {"in the (har-", "bour, where", "", true, true},
      {"a well-", "known fact", "", false, true},
      {"ein fish-", "net", "de", true, true},
      {"die Vor-", "und Nachteile", "de", false, false},
      {"the Franco-", "Prussian war", "", false, false},
      {"it breaks off in the mid-", "", "", true, true},
      {"a remark --", "known to all", "", false, false},
      {"pages 120-", "125", "", false, false},
      {"no hyphen", "here", "", false, false},
  };
  for (const auto& c : cases) EXPECT_EQ(IsSoft(c.line, c.next, c.language), c.unknown) << c.line;
  TestPage host("Page");
  const SmallSpeller speller;
  for (const auto& c : cases) EXPECT_EQ(IsSoft(c.line, c.next, c.language), c.known) << c.line;
}

}  // namespace
