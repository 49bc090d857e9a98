// Tags a document as the plug-in does, and prints one of its pages after every source that changed it, in the
// form of the page files. The result is thrown away. tools/steps builds this program and calls it.
//
//   page_steps FILE.pdf PAGE
//
// Each source that ran has a line "=== NAME (PASS)", and below it the page when it is no longer as before.

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <string>
#include <unordered_map>
#include <unordered_set>

#include "engine/factory.h"
#include "engine/struct_data.h"
#include "headless/install.h"
#include "ks/catalogue.h"
#include "model/page.h"
#include "model/paragraph.h"
#include "model/struct_data_records.h"
#include "model/walk.h"
#include "run/keeper_names.h"
#include "run/session.h"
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

class Steps : public Caller, public zqStructData {
 public:
  explicit Steps(int32_t page) : zqStructData(&options, zqModeTag), m_wanted(page) {}

  void Run(HostDoc document) {
    if (!InitializeDoc(document, error) || !ConvertDoc(error, warning)) throw Failure{error};
  }

 private:
  bool PerformPass(char* message, zqCSO* root, zqKSPassType pass) override {
    m_root = root;
    m_pass = pass;
    m_onPage.clear();
    if (root != nullptr && root->IsOfType(zqTypePage) && zqKS::PageIndex() == m_wanted && m_last.empty())
      Print("as it is loaded");
    return zqStructData::PerformPass(message, root, pass);
  }

  void Ended(zqKS& source) override {
    zqStructData::Ended(source);
    if (m_root == nullptr) return;
    if (m_root->IsOfType(zqTypePage)) {
      if (zqKS::PageIndex() == m_wanted) Print(source.Name());
      return;
    }
    // The document's tree tells the pages of its objects only now.
    if (std::string(source.Name()) == "Remove Structure") NoteObjectsOfPage();
    Print(source.Name());
  }

  void Failed(zqKS& source) override {
    zqStructData::Failed(source);
    const char* reason = "";
    source.GetError(&reason);
    std::printf("=== %s failed: %s\n", source.Name(), reason);
  }

  /// The tree follows only where it has changed.
  void Print(const char* source) {
    std::string text = m_root->IsOfType(zqTypePage) ? PrintPage(*m_root) : PartOfDocument();
    std::printf("=== %s (%s)\n%s", source, zqScript::PassName(m_pass), text != m_last ? text.c_str() : "");
    m_last = std::move(text);
  }

  // --- The document pass, on a tree that holds the elements of all pages

  void NoteObjectsOfPage() {
    zqTreeWalk walk(m_root, zqAnyDepth, true);
    while (const zqCSO* object = walk.Next()) {
      if (object->TempLong() == m_wanted + 1) m_onPage.insert(object->m_serial);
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
                               [](zqCSO& object) { return TextOf(object); }});
  }

  /// What a paragraph says; the tree has no text of its own.
  static std::string TextOf(zqCSO& object) {
    if (!object.IsOfType(zqTypeParagraph)) return "";
    const auto* records =
        static_cast<const zqPgPtrArray*>(zqKS::GetGlobalKeeper(zqKeeperDoc, kParagraphDataKeeper));
    const int32_t number = static_cast<zqParagraph&>(object).m_pgDataIndex;
    const zqPGData* record =
        records != nullptr && number > 0 ? records->Get(static_cast<uint32_t>(number)) : nullptr;
    if (record == nullptr) return "";
    zqTmpStr<char> text;
    zqTmpStr<wchar_t> wide = record->m_unicode.Get();
    UnicodeToUTF8Str(wide, text);
    char font[200];
    std::snprintf(font, sizeof font, "%s %g: ", static_cast<const char*>(record->m_font.name),
                  record->m_font.vSize);
    std::string line = std::string(font) + static_cast<const char*>(text);
    std::replace(line.begin(), line.end(), '\n', ' ');
    return line;
  }

  const int32_t m_wanted;
  zqCSO* m_root = nullptr;
  zqKSPassType m_pass{};
  std::string m_last;
  std::unordered_set<uint32_t> m_onPage;  ///< serial numbers, in the document's tree
};

}  // namespace

int main(int count, char** arguments) try {
  if (count != 3) throw Failure{"usage: page_steps FILE.pdf PAGE"};
  headless::installTables();
  zqKSFactory::Add(zqKSCatalogue());
  const std::unique_ptr<HostDocRec, decltype(&headless::closeDocument)> document(
      headless::openDocument(arguments[1]), headless::closeDocument);
  const int page = std::atoi(arguments[2]);
  const int32_t pages = HostDocGetPageCount(document.get());
  if (page < 1 || page > pages) throw Failure{"the document has pages 1 to " + std::to_string(pages)};
  Steps(page - 1).Run(document.get());
  return 0;
} catch (const Failure& failure) {
  std::fprintf(stderr, "%s\n", failure.message.c_str());
  return 1;
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
