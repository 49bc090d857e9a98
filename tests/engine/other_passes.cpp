#include <cstdio>
#include <memory>
#include <string>
#include <string_view>

#include "bridge/content_count.h"
#include "bridge/content_loader.h"
#include "bridge/page_content.h"
#include "engine/entries.h"
#include "engine/factory.h"
#include "engine/struct_data.h"
#include "headless/install.h"
#include "headless/store.h"
#include "host/page_holder.h"
#include "host/structure.h"
#include "ks/catalogue.h"
#include "ks/text/lines/line_tools.h"

// other_passes COMMAND IN.pdf -o OUT.pdf: runs the passes of the script that no command of the menu reaches.
//
//   pick-tables   looks for tables in an area of a page, or at a point; writes nothing
//   make-cells    makes the cells of a tagged document's tables anew
//   mirror        tags the document, and once more with that result as its template
//   mirror-form   the same with the passes for forms

namespace {

struct Failure {
  std::string message;
};

struct Caller {
  explicit Caller(zqRecognitionMode mode) {
    options.optionFlags =
        zqOptionStructureAllowed | zqOptionTaggedAllowed | zqOptionUnknownGlyphsWarn | zqOptionNoPageLabels;
    if (mode == zqModeTable || mode == zqModeTableCells) options.optionFlags |= zqOptionNoFontEditing;
    options.resourceProc = [](void*, int32_t index, char* text) { SL_SafeStrCpy(text, kStringKeys[index]); };
  }
  zqStructLibOptions options;
  char error[kMessageSize] = "", warning[kMessageSize] = "";  ///< the names of messages
};

/// The table picker reads no page of drawings alone, nor one of too many parts.
bool IsNoPageForPicking(HostPage page) {
  const HostContent content = PDPageGrabPDEContent(page, nullptr);
  VylContentCount count;
  CountContents(content, count);
  PDPageFreePDEContent(page, content);
  return count.IsComplex();
}

/// An engine for one run. It opens no files, so it is handed the documents as if it had.
class Engine : public Caller, public zqStructData {
 public:
  explicit Engine(zqRecognitionMode mode) : Caller(mode), zqStructData(&options, mode) {}

  /// A template is a document that had a structure tree before, and has had no pass over the whole of it.
  void MakeTemplate(HostDoc document) {
    ObxObj root;
    HostStructTreeRootCreate(document, &root);
    Require(InitializeDoc(document, error) && PagePass(-1, error) && SetTaggedPDF() &&
            FinalizeDoc(true, error));
  }
  void Learn(HostDoc model) {
    m_doc = model;
    Require(ProcessTemplate(error));
  }
  void Tag(HostDoc document) {
    Require(InitializeDoc(document, error) && ConvertDoc(error, warning) && StructLibSaveDoc(this, error));
  }
  /// Leaves nothing of the document but the table.
  void PickAsOwn(HostDoc document, const HostRect& area) {
    m_doc = document;
    SetStatus(zqStateFileOpen, true);
    GetTableStructure(CSmartPDPage(HostDocAcquirePage(document, 0)).page, &area, nullptr, error);
    SetStatus(zqStateFileOpen, false);
  }

  void Require(bool done) const {
    if (!done) throw Failure{error};
  }
  /// The sources that look for the table say by failing that there is none.
  void RequireAnswer(HostPage page) const {
    const std::string_view said = error;
    Require(said.empty() || said.find("<Create Table from Coords") != said.npos ||
            said.find("<Get Table from Coords") != said.npos ||
            (said.starts_with("IDS_ERR_IMPORT_PAGE_GENERAL") && IsNoPageForPicking(page)));
  }
};

constexpr HostRect kArea{50 * kHostFixedOne, 730 * kHostFixedOne, 560 * kHostFixedOne, 380 * kHostFixedOne};
constexpr HostPoint kPoint{100 * kHostFixedOne, 700 * kHostFixedOne};

using Document = std::unique_ptr<HostDocRec, decltype(&headless::closeDocument)>;
Document Open(const char* path) { return {headless::openDocument(path), headless::closeDocument}; }

template <class Pick>
void PickOnEachPage(HostDoc document, zqRecognitionMode mode, Pick&& pick) {
  for (int32_t index = 0; index < HostDocGetPageCount(document); ++index) {
    Engine engine(mode);
    const CSmartPDPage held(HostDocAcquirePage(document, index));
    pick(engine, held.page);
    engine.RequireAnswer(held.page);
  }
}

void PickTables(const char* input) {
  PickOnEachPage(Open(input).get(), zqModeTable, [turn = 0](Engine& engine, HostPage page) mutable {
    const bool byArea = ++turn % 2 != 0;
    engine.GetTableStructure(page, byArea ? &kArea : nullptr, byArea ? nullptr : &kPoint, engine.error);
  });
  const Document document = Open(input);
  Engine engine(zqModeTable);
  engine.PickAsOwn(document.get(), kArea);
  engine.RequireAnswer(CSmartPDPage(HostDocAcquirePage(document.get(), 0)).page);
}

void MakeCells(const char* input, const char* output) {
  const Document document = Open(input);
  PickOnEachPage(document.get(), zqModeTableCells, [](Engine& engine, HostPage page) {
    engine.GetTableCells(page, nullptr, &kPoint, engine.error);
  });
  headless::saveDocument(document.get(), output);
}

void Mirror(zqRecognitionMode mode, const char* input, const char* output) {
  const Document model = Open(input), document = Open(input);
  Engine(mode).MakeTemplate(model.get());
  {
    Engine engine(mode);
    engine.Learn(model.get());
    engine.Tag(document.get());
  }
  headless::saveDocument(document.get(), output);
}

}  // namespace

int main(int count, char** arguments) try {
  if (count != 5) throw Failure{"usage: other_passes COMMAND IN.pdf -o OUT.pdf"};
  const std::string_view command = arguments[1];
  const char *const input = arguments[2], *const output = arguments[4];
  headless::installTables();
  zqKSFactory::Add(zqKSCatalogue());
  if (command == "pick-tables") {
    PickTables(input);
  } else if (command == "make-cells") {
    MakeCells(input, output);
  } else if (command == "mirror" || command == "mirror-form") {
    Mirror(command == "mirror" ? zqModeTag : zqModeForm, input, output);
  } else {
    throw Failure{"there is no such command"};
  }
  return 0;
} catch (const Failure& failure) {
  std::fprintf(stderr, "%s\n", failure.message.c_str());
  return 1;
}
