/*
 * Tries the shell's small support routines on the headless host: preferences, reading lines,
 * searching for keys, rules for names and the pointer array. The fixture installs the host tables
 * first, as the checks themselves call the host to read and free preferences. Values written by
 * the routines are read back through the host and the other way round, so that an error shared by
 * a writer and its reader still shows.
 */
#include <gtest/gtest.h>

#include "headless/viewer/viewer.h"
#include "shell/support/file_helpers.h"
#include "shell/support/path_name.h"
#include "shell/support/platform.h"
#include "shell/support/pointer_array.h"
#include "shell/support/preferences.h"
#include "tests/headless/written_pdf.h"

using namespace std::string_literals;

namespace {

class SmallHelpers : public testing::Test {
 protected:
  SmallHelpers() { headless::installTables(); }
  static std::string stored(const char* section, const char* key) {
    char* const value = HostPrefGetText(section, key);
    const std::string text = value != nullptr ? value : "(none)";
    HostMemFree(value);
    return text;
  }
};

TEST_F(SmallHelpers, PreferencesComeBackAsTheyWereWritten) {
  const std::unique_ptr<IniRec, void (*)(IniRec*)> ini(Ini_New(), Ini_Delete);
  // Each letter stands for one argument: b turns 1 into Y, and x is a fixed-point number with 16
  // fraction bits, so 0x18000 / 0x10000 gives 1.5. The index 2 is joined to the key.
  Ini_Printf(ini.get(), "Recent", 2, "dblxs", 7, 1, -3, 0x18000, "the rest");
  EXPECT_EQ(stored("Tagwright", "Recent2"), "7 Y -3 1.5 the rest");
  headless::setPreference("Tagwright", "Commas", "7,Y, -3 1.5,the rest");
  for (const auto& [key, index] :
       {std::pair<const char*, std::uint16_t>{"Recent", 2}, {"Commas", kIniNoIndex}}) {
    std::int16_t d = 0;
    std::uint16_t b = 0;
    std::int32_t l = 0, x = 0;
    char s[7] = "";
    EXPECT_TRUE(Ini_Scanf(ini.get(), key, index, "dblxs", &d, &b, &l, &x, s, 7));
    EXPECT_EQ(std::tuple(d, b, l, x, std::string(s)), std::tuple(7, 1, -3, 0x18000, "the re"));
  }

  char buffer[300];
  Ini_SaveString("S", "Marked", "\xFE\xFF\0A\xAB\xCD\0");
  // Two literals, because the hex digits that follow would otherwise be read as part of the escape
  // for FF.
  EXPECT_EQ(stored("S", "Marked"),
            "\xFE\xFF"
            "0041abcd");
  EXPECT_EQ(std::string(buffer, std::size_t(Ini_ReadString("S", "Marked", "", buffer, 8))),
            "\xFE\xFF\0A\xAB\xCD"s);
  // Two of the seven bytes go to the end and half a character is not given, so four of the six
  // bytes come back.
  EXPECT_EQ(Ini_ReadString("S", "Marked", "", buffer, 7), 4);
  EXPECT_EQ(Ini_ReadString("S", "None", "usual", buffer, 7), 5);
  Ini_SaveString("S", "Long", std::string(400, 'x').c_str());
  EXPECT_EQ(Ini_ReadString("S", "Long", "", buffer, sizeof buffer), 255);
  EXPECT_EQ(Ini_ReadInt("S", "None", 9), 9);

  const char* const urls[] = {nullptr, "http://a/"};
  char* const into[] = {nullptr, buffer};
  Ini_SaveURL("Seen", urls, 2);
  Ini_RestoreURL("Seen", into, 2, sizeof buffer);
  EXPECT_STREQ(buffer, urls[1]);
}

TEST_F(SmallHelpers, LinesAreReadFromAPosition) {
  const ScratchFolder folder;
  std::ofstream(folder.file("lines")) << "ab\r\n\r\n" << std::string(5000, 'c');
  const CQXPathName path(folder.file("lines").c_str(), false);
  HostFile file = nullptr;
  ASSERT_EQ(HostFileOpen(path.fileSys(), path.path(), kHostFileReadMode, &file), 0);
  const OwnedEStr line(EStrNewImpl(nullptr, kESEHost));
  // Reading stops behind the \r at 2, so the next start is 3. Line ends met at a start are
  // skipped, which swallows the empty line; the long line runs from 6 to 6 + 5000.
  for (const auto& [from, next, length] : {std::tuple{0, 3, 2}, {3, 5006, 5000}, {5006, -1, 0}}) {
    EXPECT_EQ(QXFileGetLine(file, line.get(), from), next);
    EXPECT_EQ(line->length, length);
  }
  HostFileClose(file);
}

TEST_F(SmallHelpers, AValueIsFoundBetweenItsKeys) {
  // Blanks in the stream are passed over while a mark is matched, so "Title =" and "- >" both fit,
  // but a blank in the value is kept. A full buffer still counts as found; a missing end mark does
  // not.
  const std::tuple<std::string, const char*, int, const char*> cases[] = {
      {"x Title = Hello; y", ";", 20, " Hello"},
      {"Title=a-b- >c", "->", 20, "a-b"},
      {"Title=Hello;", ";", 3, "He"},
      {"Title=Hello", ";", 20, nullptr}};
  for (auto [text, end, size, expected] : cases) {
    std::FILE* const stream = ::fmemopen(text.data(), text.size(), "r");
    char buffer[20];
    EXPECT_STREQ(miFfind(stream, "Title=", end, buffer, size) ? buffer : nullptr, expected);
    std::fclose(stream);
  }
}

TEST_F(SmallHelpers, NamesAreJudgedAndDerived) {
  EXPECT_TRUE(miIsValidDOSPath("C:/DIR/FILE.TXT"));
  for (const char* const path : {"C:/DIR/LONGFILENAME.TXT", "C:/FILE.TEXT", "C:/A B", "DIR/A"})
    EXPECT_FALSE(miIsValidDOSPath(path)) << path;
  EXPECT_TRUE(miIsValidDOSDIPath("DIR/A"));
  EXPECT_FALSE(miIsValidDOSDIPath("/DIR"));
  // A null keeps that part of the path. Only the last dot starts an extension, and a dot in a
  // folder name does not count.
  const std::array<const char*, 5> cases[] = {{"a/b.tar.gz", nullptr, nullptr, "d", "a/b.tar.d"},
                                              {"b.c", "x", nullptr, nullptr, "x/b.c"},
                                              {"/a.b/c", nullptr, "n", nullptr, "/a.b/n"}};
  for (const auto& [path, folder, name, extension, expected] : cases) {
    char out[32];
    miFNDerive(path, folder, name, extension, out);
    EXPECT_STREQ(out, expected);
  }
  EXPECT_TRUE(mdIsCommandLineSafe("a \"b\""));
  EXPECT_FALSE(mdIsCommandLineSafe("a;b"));
}

TEST_F(SmallHelpers, AnArrayGrowsSortsAndShrinks) {
  const auto item = [](std::uintptr_t number) { return reinterpret_cast<void*>(number); };
  ArrayRec* const array = ArrayNew([](ArrayRec*, void*) -> std::int16_t { return 0; });
  // 17 and 41 share no factor, so i * 17 % 41 gives each number from 0 to 40 once, out of order.
  // Zero goes in first and is expected at index 40, behind the later ones.
  for (std::uintptr_t i = 0; i < 41; ++i) ArrayAddItem(array, item(i * 17 % 41));
  EXPECT_EQ(ArrayGetItemIndex(array, item(0)), 40);
  EXPECT_EQ(ArrayGetItemIndex(array, item(41)), -1);
  ArraySort(array, ArrayCompareUnsignedLongs, nullptr);
  for (std::uintptr_t i = 0; i < 41; ++i) {
    EXPECT_EQ(ArrayGetItem(array, 0), item(i));
    ArrayDeleteItem(array, 0);
  }
  EXPECT_EQ(array->capacity, 8);
  ArrayDelete(array);
}

}  // namespace
