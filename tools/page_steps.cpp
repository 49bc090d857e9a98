// Tags a document as the plug-in does, and prints one of its pages after every source that changed it, in the
// form of the page files. The result is thrown away. tools/steps builds this program and calls it.
//
//   page_steps FILE.pdf PAGE [only]   with "only" the run ends when the page is done: no document pass
//   page_steps < PAGE_FILE            what becomes of the page of a page file
//
// Each source that ran has a line "=== LINE NAME (PASS)", and below it the page when it is no longer as
// before. LINE counts the lines of the pass that run a source, from 0.

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <iostream>
#include <iterator>
#include <memory>
#include <string>
#include <unordered_set>
#include <vector>

#include "engine/factory.h"
#include "engine/struct_data.h"
#include "headless/install.h"
#include "ks/catalogue.h"
#include "ks/structure/outline_entries.h"
#include "model/page.h"
#include "model/paragraph.h"
#include "model/struct_data_records.h"
#include "model/walk.h"
#include "run/keeper_names.h"
#include "run/session.h"
#include "tests/ks/page_file.h"
#include "tests/model/page_text.h"

namespace {

struct Failure {
  std::string message;
};

/// Like a caller of the menu's command.
struct Caller {
  Caller() {
    options.optionFlags = zqOptionStructureAllowed | zqOptionUnknownGlyphsWarn | zqOptionNoPageLabels;
    options.resourceProc = [](void*, int32_t index, char* text) { SL_SafeStrCpy(text, kStringKeys[index]); };
  }
  zqStructLibOptions options;
  char error[kMessageSize] = "", warning[kMessageSize] = "";  ///< the names of messages
};

/// What the document pass knows of a paragraph; its tree has no text.
std::string TextOf(const zqPGData& record) {
  zqTmpStr<char> text;
  zqTmpStr<wchar_t> wide = record.m_unicode.Get();
  UnicodeToUTF8Str(wide, text);
  char font[200];
  std::snprintf(font, sizeof font, "%s %g: ", static_cast<const char*>(record.m_font.name),
                static_cast<double>(record.m_font.vSize));
  std::string line = std::string(font) + static_cast<const char*>(text);
  std::replace(line.begin(), line.end(), '\n', ' ');
  return line;
}

class Steps : public Caller, public zqStructData {
 public:
  Steps(int32_t page, bool only) : zqStructData(&options, zqModeTag), m_wanted(page), m_only(only) {}

  void Run(HostDoc document) {
    if (!(InitializeDoc(document, error) && ConvertDoc(error, warning)) && !m_done) throw Failure{error};
  }

 private:
  struct Line {
    const zqScriptRef_tag* ref;
    std::vector<const zqScriptRef_tag*> groups;  ///< the lines that led here
  };

  void ListLines(const zqScriptFGD_tag& group, std::vector<const zqScriptRef_tag*>& above) {
    for (uint16_t i = 0; i < group.count; ++i) {
      const zqScriptRef_tag& ref = group.refs[i];
      if (ref.Group() == nullptr) {
        m_lines.push_back({&ref, above});
        continue;
      }
      above.push_back(&ref);
      ListLines(*ref.Group(), above);
      above.pop_back();
    }
  }

  bool PerformPass(char* message, zqCSO* root, zqKSPassType pass) override {
    const bool wanted = zqKS::PageIndex() == m_wanted;
    if (m_only && (m_done = m_done || zqKS::PageIndex() > m_wanted)) return false;
    m_root = root != nullptr && (wanted || root->IsOfType(zqTypeDocument)) ? root : nullptr;
    m_pass = pass;
    m_line = 0;
    m_lines.clear();
    std::vector<const zqScriptRef_tag*> above;
    if (const zqScriptFGD_tag* group = AcquirePass(pass, message)) ListLines(*group, above);
    if (m_root != nullptr && m_last.empty()) Print("as it is loaded");
    return zqStructData::PerformPass(message, root, pass);
  }

  bool Starting(zqKS& source) override {
    // Lines are left out where nothing new is there to work on.
    const auto runs = [&](const Line& line) {
      return line.ref->Source()->source == &source && !NothingNew(*line.ref) &&
             std::none_of(line.groups.begin(), line.groups.end(),
                          [](const auto* group) { return NothingNew(*group); });
    };
    while (m_line < m_lines.size() && !runs(m_lines[m_line])) ++m_line;
    return zqStructData::Starting(source);
  }

  void Ended(zqKS& source) override {
    zqStructData::Ended(source);
    if (m_root != nullptr) {
      // The document's tree tells the pages of its objects only now.
      const std::string name = source.Name();
      if (m_root->IsOfType(zqTypeDocument) && name == "Remove Structure") NoteObjectsOfPage();
      if (name == "Find Doc Structure") NoteHeadings();
      Print(source.Name());
    }
    ++m_line;
  }

  void Failed(zqKS& source) override {
    zqStructData::Failed(source);
    const char* reason = "";
    source.GetError(&reason);
    std::fprintf(stderr, "%s failed: %s\n", source.Name(), reason);
  }

  /// The tree follows only where it has changed.
  void Print(const char* source) {
    std::string text = m_root->IsOfType(zqTypePage) ? PrintPage(*m_root) : PartOfDocument();
    std::printf("=== %zu %s (%s)\n%s", m_line, source, zqScript::PassName(m_pass),
                text != m_last ? text.c_str() : "");
    m_last = std::move(text);
  }

  // --- The document pass, on a tree that holds the elements of all pages

  void NoteObjectsOfPage() {
    zqTreeWalk walk(m_root, zqAnyDepth, true);
    while (const zqCSO* object = walk.Next()) {
      if (object->TempLong() == m_wanted + 1) m_onPage.insert(object->m_serial);
    }
  }

  /// Headings are found in the records, and the tree shows them only one source later.
  void NoteHeadings() {
    m_headingsKnown = true;
    std::vector<const zqDblList*> lists{
        OutlineOf(zqKS::GetGlobalKeeper(zqKeeperDoc, kDocStructDataKeeper), zqOutlineOfHeadings)};
    while (!lists.empty()) {
      const zqDblList* const list = lists.back();
      lists.pop_back();
      for (const auto* entry = list != nullptr ? FirstEntry(*list) : nullptr; entry != nullptr;
           entry = NextEntry(entry)) {
        m_headings.insert(entry->m_pgData);
        lists.push_back(entry);
      }
    }
  }

  std::string PartOfDocument() {
    std::unordered_set<const zqCSO*> shown;
    zqTreeWalk walk(m_root, zqAnyDepth, true);
    while (const zqCSO* object = walk.Next()) {
      if (!m_onPage.contains(object->m_serial)) continue;
      for (; object != nullptr && shown.insert(object).second; object = object->Parent()) {
      }
    }
    return PrintPage(*m_root, {true, [&](const zqCSO& object) { return shown.contains(&object); },
                               [this](zqCSO& object) { return Remark(object); }});
  }

  std::string Remark(zqCSO& object) const {
    if (!object.IsOfType(zqTypeParagraph)) return "";
    const auto* records =
        static_cast<const zqPgPtrArray*>(zqKS::GetGlobalKeeper(zqKeeperDoc, kParagraphDataKeeper));
    const int32_t number = static_cast<zqParagraph&>(object).m_pgDataIndex;
    const zqPGData* record =
        records != nullptr && number > 0 ? records->Get(static_cast<uint32_t>(number)) : nullptr;
    if (record == nullptr) return "no record";
    std::string text = TextOf(*record);
    if (m_headingsKnown)
      text.insert(0, m_headings.contains(record) ? "taken for a heading, " : "no heading, ");
    return text;
  }

  const int32_t m_wanted;
  const bool m_only;
  bool m_done = false;
  zqCSO* m_root = nullptr;  ///< null while other pages are worked on
  zqKSPassType m_pass{};
  std::vector<Line> m_lines;  ///< of the pass
  size_t m_line = 0;
  std::string m_last;
  std::unordered_set<uint32_t> m_onPage;  ///< serial numbers, in the document's tree
  std::unordered_set<const zqPGData*> m_headings;
  bool m_headingsKnown = false;
};

void ShowSteps(const char* path, int32_t page, bool only) {
  const std::unique_ptr<HostDocRec, decltype(&headless::closeDocument)> document(headless::openDocument(path),
                                                                                 headless::closeDocument);
  const int32_t pages = HostDocGetPageCount(document.get());
  if (page < 1 || page > pages) throw Failure{"the document has pages 1 to " + std::to_string(pages)};
  Steps(page - 1, only).Run(document.get());
}

void RunPageFile() {
  const PageFile::Result result = PageFile({std::istreambuf_iterator<char>(std::cin), {}}).Run();
  std::printf("%s", result.page.c_str());
  if (!result.sameText) throw Failure{"text is lost, or doubled"};
}

}  // namespace

int main(int count, char** arguments) try {
  headless::installTables();
  zqKSFactory::Add(zqKSCatalogue());
  if (count > 2) {
    ShowSteps(arguments[1], std::atoi(arguments[2]), count > 3);
  } else {
    RunPageFile();
  }
  return 0;
} catch (const Failure& failure) {
  std::fprintf(stderr, "%s\n", failure.message.c_str());
  return 1;
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
