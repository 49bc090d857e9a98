/*
 * Loads the built plug-in library and reads its texts back through the shell's look-up functions,
 * so that the tables, the look-up and the choice of language are tried together. SetUp loads the
 * library into gHandle, where the look-up of its exported functions finds it, and starts from the
 * default language. chooseLanguage sets the preference and the environment before it calls mdInit,
 * which has to see both. That choice outlives a test object, so TearDown puts it back.
 */
#include "shell/support/texts.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <map>

#include "headless/install.h"
#include "headless/viewer/viewer.h"
#include "shell/support/platform.h"
#include "shell/support/resource_context.h"

// Texts as the plug-in file carries them, read back by the host.

namespace {

constexpr const char* kPlugin = BINARY_DIR "/lib/tagwright.so";

class Texts : public testing::Test {
 protected:
  void SetUp() override {
    headless::installTables();
    gHandle = ::dlopen(kPlugin, RTLD_NOW);
    ASSERT_NE(gHandle, nullptr) << ::dlerror();
    chooseLanguage("0", nullptr);
  }
  void TearDown() override { chooseLanguage("0", nullptr); }

  static void chooseLanguage(const char* preference, const char* environment) {
    headless::setPreference("QVPrivate", "UnixLanguageStartup", preference);
    if (environment != nullptr)
      ::setenv("QUOR_LANG", environment, 1);
    else
      ::unsetenv("QUOR_LANG");
    mdInit();
  }
};

std::string text(int index) {
  // Starts empty, so a look-up that writes nothing reads as an empty text.
  char buffer[2048] = "";
  mdGetString(StrIDS(index), buffer, sizeof buffer);
  return buffer;
}

TEST_F(Texts, AllAreThereAndTakeTheArgumentsTheyGet) {
  // The formats a text must hold, in their order; a key that is not listed must hold none. A text
  // that breaks this would no longer suit the arguments passed with it.
  const std::map<std::string, std::string> arguments = {
      {"IDS_ERROR_WRAPPER", "%s"},
      {"IDS_WARNING_WRAPPER", "%s"},
      {"IDS_NOACCESS_WRAPPER", "%s"},
      {"IDS_CONF_TAGS_TITLE", "%s"},
      {"IDS_CONF_FORM_TITLE", "%s"},
      {"IDS_CONF_HOW_TO_FIX_TAGS", "%s"},
      {"IDS_CONF_HOW_TO_FIX_FORM", "%s"},
      {"IDS_CONF_NO_ALT_TEXT_ONE", "%ld"},
      {"IDS_CONF_SUM_BAD_TAGS", "%ld"},
      {"IDS_CONF_SUM_GOT_FORM", "%ld"},
      {"IDS_CONF_SUM_ALT_TEXT", "%ld"},
      {"IDS_CONF_SUM_BAD_FONT", "%ld"},
      {"IDS_CONF_NO_ALT_TEXT_GROUP", "%ld"},
      {"IDS_CONF_TO_UNICODE_GROUP", "%ld"},
      {"IDS_CONF_TO_UNICODE_NOTE", "%s%ld%ld"},
      {"IDS_PROG_PAGE_PASS", "%ld%ld"},
      {"IDS_PROG_OBJECTS_NUM", "%ld%ld"},
      {"IDS_PROG_OBJECTS_PROCESS", "%ld"},
      {"IDS_WARN_GLYPHS_UNKNOWN", "%ld%ld"},
  };
  for (int i = 0; i < kStringCount; ++i) {
    const std::string key = kStringKeys[i], value = text(i);
    EXPECT_EQ(value.empty(), key.ends_with("_OFFSET")) << key;
    EXPECT_LT(value.size(), 470u) << key << " does not fit into the lines of the report";
    std::string found;
    // Takes %s as two characters and anything else as three, enough for %ld. A stray % or a %d is
    // thus collected too and fails the comparison.
    for (std::size_t at = 0; (at = value.find('%', at)) != std::string::npos; ++at)
      found += value.substr(at, value[at + 1] == 's' ? 2 : 3);
    const auto expected = arguments.find(key);
    EXPECT_EQ(found, expected != arguments.end() ? expected->second : "") << key;
  }
  // Fixed numbers tie an index to its text, so a key added or removed ahead of them shows up here.
  EXPECT_EQ(text(39), "Tagwright") << "from the first table";
  EXPECT_EQ(text(42), "Failure to initialize PDF toolkit");
  EXPECT_EQ(text(284), "Process canceled by user");
  EXPECT_EQ(text(288), "Document permission does not allow modification");
  EXPECT_EQ(text(47),
            "Quorvel could not open the Recognition Report.\n\nThe HTML file does not appear to be a valid "
            "report.");
}

TEST_F(Texts, FillTheBufferAsFarAsItGoes) {
  char buffer[8] = "before";
  // An index out of range leaves the buffer alone, while the empty text of IDS_CONF_OFFSET below
  // clears it; both return null.
  EXPECT_EQ(miGetZString(StrIDS(350), buffer, sizeof buffer), nullptr);
  EXPECT_EQ(miGetZString(StrIDS(-1), buffer, sizeof buffer), nullptr);
  EXPECT_STREQ(buffer, "before");
  EXPECT_EQ(miGetZString(strID("IDS_ACCLOGVIEWER_PANEL_TITLE"), buffer, sizeof buffer), buffer);
  EXPECT_STREQ(buffer, "Recogni");
  EXPECT_EQ(miGetZString(strID("IDS_CONF_OFFSET"), buffer, sizeof buffer), nullptr);
  EXPECT_STREQ(buffer, "");
  EXPECT_EQ(miGetZString(strID("IDS_OK"), buffer, 0), nullptr);
  EXPECT_EQ(mdGetButtonString(strID("IDS_OK"), buffer, sizeof buffer), std::string("OK")) << "without &";
}

TEST_F(Texts, ComeFromTheLanguageLibraryOrElseInEnglish) {
  HostTableImpl<UnixTable> table(hostSlots<UnixTable>);
  // The host is made to name the built plug-in, since the language libraries are looked for in its
  // folder.
  table.provide(HostPluginGetPath, [](HostExtension) { return kPlugin; });
  const HostTableSwap<UnixTable> swap(table.slots());
  // What the environment names must not lead out of the folder.
  const std::filesystem::path trap = BINARY_DIR "/lib/Tagwright.";
  // With this folder in place, "Tagwright." followed by "/../Tagwright.DEU" is a path that really
  // leads to the German library. Without it the last case would end in English merely because the
  // path does not exist.
  std::filesystem::create_directory(trap);
  // The preference spells the language in its bytes: 0x44, 0x45 and 0x55 are D, E and U. Zero
  // leaves the choice to the environment.
  const struct {
    const char* preference;
    const char* environment;
    bool german;
  } cases[] = {
      {"4474197", nullptr, true},  // 0x444555
      {"0", "DEU", true},          //
      {"0", "ENU", false},         //
      {"0", "XYZ", false},         // no such library
      {"5", "DEU", false},         // no language; the environment is not asked
      {"4542037", "DEU", false},   // 0x454E55, English
      {"0", "/../Tagwright.DEU", false},
  };
  // Serves only as an address to recognize: the look-up must put back the current resource file it
  // found.
  void* const elsewhere = &table;
  for (const auto& c : cases) {
    chooseLanguage(c.preference, c.environment);
    HostResourceSetCurrent(HostResourceGetContext(), elsewhere);
    EXPECT_EQ(text(strID("IDS_MENU_PRO")), c.german ? "Einf\u00fcgen" : "&Add Tags to Document")
        << c.preference;
    // Expected in English even in the German cases, so the fallback works for a single text and
    // not just for a whole library.
    EXPECT_EQ(text(strID("IDS_MENU_FORM")), "R&un Form Field Recognition");
    void* current = nullptr;
    HostResourceGetCurrent(HostResourceGetContext(), &current);
    EXPECT_EQ(current, elsewhere) << "as before the look-up";
  }
  std::filesystem::remove(trap);
  // Set back because elsewhere points to table, which ends with this test.
  HostResourceSetCurrent(HostResourceGetContext(), nullptr);
}

TEST_F(Texts, SurviveTheReleaseOfTheSuite) {
  ReleaseZStringSuites();
  EXPECT_EQ(text(strID("IDS_GROUP")), "Document");
}

TEST_F(Texts, ResourcesAreFoundByNumberAndType) {
  const auto find = reinterpret_cast<HostFindResource>(::dlsym(gHandle, "_localFindResource"));
  const auto size = reinterpret_cast<HostSizeOfResource>(::dlsym(gHandle, "_localSizeOfResource"));
  const auto each = reinterpret_cast<HostEnumResources>(::dlsym(gHandle, "_enumResourcesInType"));
  EXPECT_NE(find(nullptr, 10001, "zdct", nullptr), nullptr);
  EXPECT_EQ(find(nullptr, 10001, "PNGI", nullptr), nullptr);
  EXPECT_EQ(find(nullptr, 10002, nullptr, nullptr), nullptr);
  EXPECT_LT(size(nullptr, find(nullptr, 10000, nullptr, nullptr)),
            size(nullptr, find(nullptr, 10001, nullptr, nullptr)));

  // Static, since lambdas that become plain function pointers cannot capture a local.
  static int calls;
  const auto stop = [](void*, const char*, std::int32_t, void*) { return ++calls, 0; };
  const auto last = [](void*, const char*, std::int32_t id, void*) { return ++calls, id; };
  // A callback that returns 0 ends the walk, and the result is then 1. Otherwise the result is
  // what the last call gave: 10001 after two calls, which makes three in all.
  EXPECT_EQ(each(nullptr, "ZDCT", stop, nullptr), 1);
  EXPECT_EQ(calls, 1);
  EXPECT_EQ(each(nullptr, "ZDCT", last, nullptr), 10001);
  EXPECT_EQ(each(nullptr, "zdct", last, nullptr), 0) << "minds the case";
  EXPECT_EQ(calls, 3);
}

}  // namespace
