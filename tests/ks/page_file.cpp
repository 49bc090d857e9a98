/*
 * Reads a test page, runs one pass of a recognition script over it and gives back the tree it
 * leaves as text. The constructor cuts the file at its two markers and sorts the lines ahead of
 * the first into settings and script lines. Run builds the tree from the text between the markers,
 * puts the script together, acquires the pass, runs it and prints the result. The letters are
 * gathered just before and just after the pass, so that the comparison covers what the pass did
 * and nothing else.
 */
#include "tests/ks/page_file.h"

#include <algorithm>
#include <fstream>
#include <iostream>
#include <iterator>
#include <sstream>
#include <stdexcept>

#include "engine/ks.h"
#include "engine/pass_run.h"
#include "model/walk.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

bool PrintSpied(void*, void* node) {
  if (auto* object = dynamic_cast<zqCSO*>(static_cast<zqDblListNode*>(node))) std::cout << PrintPage(*object);
  return true;
}

/// All letters in the tree, sorted.
std::wstring LettersOf(const zqCSO& root) {
  // Sorting makes the comparison blind to order, so a pass may move text about freely, while a
  // letter lost or doubled still changes the string. Blanks are left out, as joining or splitting
  // lines may alter them.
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
    // A pass reaches from its own header to the next line that begins with "start " or "functional
    // ", so skip is decided anew at each header and holds for the lines between. The header of the
    // pass goes too, since skip is set before the line is kept.
    if (line.rfind("start ", 0) == 0 || line.rfind("functional ", 0) == 0)
      skip = line == "start " + pass + " pass";
    if (!skip) kept += line + "\n";
  }
  return kept;
}

zqRecognitionMode ModeOf(const std::string& name) {
  if (name == "table") return zqModeTable;
  if (name == "cells") return zqModeTableCells;
  if (name == "fields") return zqModeFindFields;
  if (name == "order") return zqModeOrderFields;
  throw std::runtime_error("no mode " + name);
}

zqKSPassType PassOf(const std::string& name) {
  for (int32_t i = 0; i < zqPassCount; ++i) {
    if (name == zqScript::PassName(i)) return static_cast<zqKSPassType>(i);
  }
  throw std::runtime_error("no pass " + name);
}

}  // namespace

std::string ReadFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  std::ostringstream text;
  text << file.rdbuf();
  // A file that could not be opened is noticed here, after the copying; an empty one gives an
  // empty string.
  if (!file) throw std::runtime_error("cannot read " + path);
  return text.str();
}

PageFile::PageFile(const std::string& text) {
  const std::string kBefore = "=== before\n", kAfter = "=== after\n";
  const size_t page = text.find(kBefore), result = text.find(kAfter);
  if (page == text.npos || result == text.npos || result < page)
    throw std::runtime_error("no page before and after");
  head = text.substr(0, result + kAfter.size());
  // The page starts after its marker and ends where the next begins: with the markers at 20 and
  // 50, the 11 characters of the first leave 19 from 31 on.
  before = text.substr(page + kBefore.size(), result - page - kBefore.size());
  after = text.substr(result + kAfter.size());
  std::istringstream orders(text.substr(0, page));
  for (std::string line; std::getline(orders, line);) {
    if (line.rfind("pass ", 0) == 0) {
      pass = line.substr(5);
    } else if (line.rfind("mode ", 0) == 0) {
      mode = ModeOf(line.substr(5));
    } else if (line.rfind("pages ", 0) == 0) {
      pages = std::stoi(line.substr(6));
    } else if (line == "show places") {
      places = true;
    } else if (!line.empty() && line.rfind("//", 0) != 0) {
      // What is neither a setting, a comment nor empty counts as script, so a misspelt setting
      // ends up here and not in an error of its own.
      lines += line + "\n";
    }
  }
}

PageFile::Result PageFile::Run() const {
  TestPage page(before);
  page.window->m_pageCount = pages;
  zqProcessSession& run = page.session->m_process;
  run.m_mode = mode;
  // What a run may change that tags a document without structure.
  run.m_permissions = {0x3FFF1FF4, 0x3FFF5FF4, zqAllTypes, zqAllTypes, zqAllTypes, 0};
  run.SetParameterOverride("Spy Timeout", 0);
  zqProcessSession::SetSpy(&PrintSpied, nullptr);
  page.root->SetCreate(true, true, zqAllTypes);

  zqScript script("", "");
  const char* error = nullptr;
  // The lines of the file take the place of the pass of that name; the rest of the script follows
  // them, so that its other groups can still be found.
  const std::string text = lines.empty() ? ReadFile(SOURCE_DIR "/src/resources/Script.zqs")
                                         : "start " + pass + " pass\n" + lines + ScriptWithout(pass);
  if (!script.SetText(text, error)) throw std::runtime_error(error);
  zqScriptFGD_tag* group = script.AcquirePass(PassOf(pass), error);
  if (group == nullptr) throw std::runtime_error(error);

  struct Reporter : zqPassRun {
    std::string report;
    void Failed(zqKS& source) override {
      const char* reason = "";
      source.GetError(&reason);
      // Each failure overwrites the one before, so the last one is reported.
      report = std::string(source.Name()) + " failed: " + reason + "\n";
    }
  } pass_run;
  const std::wstring letters = LettersOf(*page.root);
  pass_run.RunPass(*group, PassOf(pass), *page.root);
  const bool sameText = LettersOf(*page.root) == letters;
  script.ReleasePass(group);
  run.m_keeper.FreeAll(zqKeeperPage | zqKeeperDoc);
  return {pass_run.report + page.Text(places), sameText};
}
