#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <sstream>

#include "engine/factory.h"
#include "engine/pass_run.h"
#include "ks/catalogue.h"
#include "model/artifact.h"
#include "model/walk.h"
#include "run/session.h"
#include "tests/model/page_text.h"

// Every file below tests/pages/ is a test: what to run, a page, and what becomes of it.
//
//     // A first letter over two lines joins them.   what the page shows
//     run Find Drop Caps on new Paragraph            lines of the script
//     === before
//     Page ...                                       see tests/model/page_text.h
//     === after
//     Page ...                                       written by test_ks --update
//
// The lines are those of one pass, and "do" finds every group of the recognition script. Before them may
// stand:
//  - "pass Standard Final": the pass that the lines are in, else Standard Interactive. Without lines it is
//  run
//    as the script has it.
//  - "mode table": what the run is for: table, cells, fields or order, else tagging.
//  - "show places": the tree afterwards is printed with the places of its objects.
//
// "run Spy" between two lines prints the tree as it is there.
//
// A run that fails has the name of the knowledge source and its reason above the tree. One that loses a
// letter fails the test whatever the file says: what is not in the tree vanishes from the user's page.

namespace {

bool g_update = false;

std::string ReadFile(const std::filesystem::path& path) {
  std::ifstream file(path, std::ios::binary);
  std::ostringstream text;
  text << file.rdbuf();
  EXPECT_TRUE(file) << path;
  return text.str();
}

/// Puts each object into an artifact of its own, to show what a line selects.
class WrapSource : public zqKS {
 public:
  WrapSource(uint32_t on, uint32_t except) : zqKS(on, except) { m_changes[zqModifyCreated] = zqTypeArtifact; }
  const char* Name() override { return "Wrap"; }
  bool Process(zqCSO* object) override { return CreateArtifact(*object, zqArtLayout, false) != nullptr; }
};

constexpr zqKSMaker kTestSources[] = {{"Wrap", &zqMakeKS<WrapSource>}};

bool PrintSpied(void*, void* node) {
  if (auto* object = dynamic_cast<zqCSO*>(static_cast<zqDblListNode*>(node))) std::cout << PrintPage(*object);
  return true;
}

/// All letters in the tree, sorted.
std::wstring LettersOf(const zqCSO& root) {
  std::wstring letters;
  zqTreeWalk walk(&root, zqAnyDepth, true);
  while (const zqCSO* object = walk.Next()) {
    if (!object->IsOfType(zqTypeTextRun)) continue;
    zqTmpStr<wchar_t> text;
    object->GetUnicodeString(text);
    std::copy_if(text + 0, text + text.length(), std::back_inserter(letters),
                 [](wchar_t c) { return c != ' '; });
  }
  std::sort(letters.begin(), letters.end());
  return letters;
}

/// The recognition script without one of its passes.
std::string ScriptWithout(const std::string& pass) {
  std::istringstream script(ReadFile(SOURCE_DIR "/src/resources/Script.zqs"));
  std::string kept;
  bool skip = false;
  for (std::string line; std::getline(script, line);) {
    if (line.rfind("start ", 0) == 0 || line.rfind("functional ", 0) == 0)
      skip = line == "start " + pass + " pass";
    if (!skip) kept += line + "\n";
  }
  return kept;
}

struct PageFile {
  std::string head;    // all up to the tree afterwards
  std::string before;  // the page
  std::string after;
  std::string pass = "Standard Interactive";
  std::string lines;
  zqRecognitionMode mode = zqModeTag;
  bool places = false;

  explicit PageFile(const std::string& text) {
    const std::string kBefore = "=== before\n", kAfter = "=== after\n";
    const size_t page = text.find(kBefore), result = text.find(kAfter);
    if (page == text.npos || result == text.npos || result < page)
      throw std::runtime_error("no page before and after");
    head = text.substr(0, result + kAfter.size());
    before = text.substr(page + kBefore.size(), result - page - kBefore.size());
    after = text.substr(result + kAfter.size());
    std::istringstream orders(text.substr(0, page));
    for (std::string line; std::getline(orders, line);) {
      if (line.rfind("pass ", 0) == 0) {
        pass = line.substr(5);
      } else if (line.rfind("mode ", 0) == 0) {
        mode = Mode(line.substr(5));
      } else if (line == "show places") {
        places = true;
      } else if (!line.empty() && line.rfind("//", 0) != 0) {
        lines += line + "\n";
      }
    }
  }

  static zqRecognitionMode Mode(const std::string& name) {
    if (name == "table") return zqModeTable;
    if (name == "cells") return zqModeTableCells;
    if (name == "fields") return zqModeFindFields;
    if (name == "order") return zqModeOrderFields;
    throw std::runtime_error("no mode " + name);
  }

  zqKSPassType Pass() const {
    for (int32_t i = 0; i < zqPassCount; ++i) {
      if (pass == zqScript::PassName(i)) return static_cast<zqKSPassType>(i);
    }
    throw std::runtime_error("no pass " + pass);
  }

  std::string Run() const {
    TestPage page(before);
    zqProcessSession& run = page.session->m_process;
    run.m_mode = mode;
    // What a run may change that tags a document without structure.
    run.m_permissions = {0x3FFF1FF4, 0x3FFF5FF4, zqAllTypes, zqAllTypes, zqAllTypes, 0};
    run.SetParameterOverride("Spy Timeout", 0);
    zqProcessSession::SetSpy(&PrintSpied, nullptr);
    page.root->SetCreate(true, true, zqAllTypes);

    zqScript script("", "");
    const char* error = nullptr;
    const std::string text = lines.empty() ? ReadFile(SOURCE_DIR "/src/resources/Script.zqs")
                                           : "start " + pass + " pass\n" + lines + ScriptWithout(pass);
    if (!script.SetText(text, error)) throw std::runtime_error(error);
    zqScriptFGD_tag* group = script.AcquirePass(Pass(), error);
    if (group == nullptr) throw std::runtime_error(error);

    struct Reporter : zqPassRun {
      std::string report;
      void Failed(zqKS& source) override {
        const char* reason = "";
        source.GetError(&reason);
        report = std::string(source.Name()) + " failed: " + reason + "\n";
      }
    } pass_run;
    const std::wstring letters = LettersOf(*page.root);
    pass_run.RunPass(*group, Pass(), *page.root);
    EXPECT_EQ(LettersOf(*page.root), letters) << "text is lost, or doubled";
    script.ReleasePass(group);
    run.m_keeper.FreeAll(zqKeeperPage | zqKeeperDoc);
    return pass_run.report + page.Text(places);
  }
};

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
  const std::string after = file.Run();
  if (g_update && after != file.after) {
    std::ofstream(path, std::ios::binary) << file.head << after;
  } else {
    EXPECT_EQ(after, file.after) << "If this is right, run test_ks --update and read the difference.";
  }
}

INSTANTIATE_TEST_SUITE_P(All, Pages, testing::ValuesIn(PageNames()), [](const auto& info) {
  std::string name = info.param;
  std::replace(name.begin(), name.end(), '/', '_');
  return name;
});

}  // namespace

int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
  g_update = std::find(argv + 1, argv + argc, std::string_view("--update")) != argv + argc;
  zqKSFactory::Add(zqKSCatalogue());
  zqKSFactory::Add(kTestSources);
  return RUN_ALL_TESTS();
}
