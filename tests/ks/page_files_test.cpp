/*
 * Turns each page file on disk into a test case of its own and compares the tree that its run
 * leaves with the one it records. With --update, a differing result is written back into the file.
 * The main function reads that flag and registers the sources that scripts may name, which has to
 * happen before the tests run.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <string_view>
#include <vector>

#include "engine/factory.h"
#include "ks/catalogue.h"
#include "model/artifact.h"
#include "tests/ks/page_file.h"

// Every file below tests/pages/ is a test: see page_file.h.

namespace {

bool g_update = false;

/// Puts each object into an artifact of its own, to show what a line selects.
class WrapSource : public zqKS {
 public:
  WrapSource(uint32_t on, uint32_t except) : zqKS(on, except) { m_changes[zqModifyCreated] = zqTypeArtifact; }
  const char* Name() override { return "Wrap"; }
  bool Process(zqCSO* object) override { return CreateArtifact(*object, zqArtLayout, false) != nullptr; }
};

constexpr zqKSMaker kTestSources[] = {{"Wrap", &zqMakeKS<WrapSource>}};

// Names are paths below the directory without the extension, "a/b" for a/b.page. They are sorted
// because the directory is walked in no fixed order.
std::vector<std::string> PageNames() {
  std::vector<std::string> names;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(TEST_PAGES)) {
    if (entry.path().extension() == ".page")
      names.push_back(entry.path().lexically_relative(TEST_PAGES).replace_extension());
  }
  std::sort(names.begin(), names.end());
  return names;
}

class Pages : public testing::TestWithParam<std::string> {};

TEST_P(Pages, BecomeWhatTheyShould) {
  const std::string path = TEST_PAGES "/" + GetParam() + ".page";
  const PageFile file(ReadFile(path));
  const auto [after, sameText] = file.Run();
  // This is checked under --update as well, so lost text still fails there.
  EXPECT_TRUE(sameText) << "text is lost, or doubled";
  if (g_update && after != file.after) {
    // The head ends with the marker of the second tree, so head and new tree make up the whole
    // file.
    std::ofstream(path, std::ios::binary) << file.head << after;
  } else {
    EXPECT_EQ(after, file.after) << "If this is right, run test_ks --update and read the difference.";
  }
}

INSTANTIATE_TEST_SUITE_P(All, Pages, testing::ValuesIn(PageNames()), [](const auto& info) {
  std::string name = info.param;
  // GoogleTest takes only letters, digits and underscores in these names.
  std::replace(name.begin(), name.end(), '/', '_');
  return name;
});

}  // namespace

int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
  // InitGoogleTest has by now taken its own flags out of argv and lowered argc.
  g_update = std::find(argv + 1, argv + argc, std::string_view("--update")) != argv + argc;
  zqKSFactory::Add(zqKSCatalogue());
  zqKSFactory::Add(kTestSources);
  return RUN_ALL_TESTS();
}
