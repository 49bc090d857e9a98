// The runs for one purpose: the structure of a table that the user points at, its cells, finding form fields
// and putting them in order. Each takes up a document, works on its pages and ends it.

#include <algorithm>
#include <vector>

#include "bridge/annot_helpers.h"
#include "bridge/kvl_server.h"
#include "bridge/tab_order.h"
#include "engine/struct_data.h"
#include "host/atoms.h"
#include "host/object_read.h"
#include "host/page_holder.h"
#include "host/structure.h"
#include "model/annot.h"
#include "model/forms/form_iter.h"
#include "model/page.h"
#include "model/text_run.h"
#include "model/walk.h"
#include "pdfio/forms/form_writer.h"
#include "run/session.h"

namespace {

// Table and form runs share one frame: InitializeDoc opens the document, a page goes through
// InitializePagePass, its bounds, PerformPass and FinishPage in that order, and FinalizeDoc
// closes, whether or not the work succeeded. RunTable takes one page, RunForm one page or the
// whole document. SaveTable and SaveForm turn a page tree into host objects. Some results travel
// through members: SaveTable leaves a pointer to g_table in m_tableResult, and SaveForm lends the
// form objects to TagNewFields through m_formPage.
constexpr const char* kNames = "FormNames";
// A lone row or cell counts as a find in RunTable, even without a table around it.
constexpr uint32_t kAnyTablePart = zqTypeTable | zqTypeTableRow | zqTypeTableCell;

/// The structure element of the table found last. Callers hold on to this place.
ObxObj g_table;

/// Whether a page has fields. One without is not read to put them into order, however long it is.
bool HasWidgets(HostDoc document, int32_t index) {
  const CSmartPDPage page(HostDocAcquirePage(document, index));
  const ObxObj annots = HostDictGet(HostPageGetObj(page.page), SL_Atoms::Annots_K);
  // A page without an Annots array counts as having 0 annotations, so the loop is skipped and the
  // answer is false.
  const int32_t count = HostObjGetType(annots) == kHostArray ? HostArrayGetLength(annots) : 0;
  for (int32_t i = 0; i < count; ++i) {
    const ObxObj annot = HostArrayGet(annots, i);
    if (ObxObjIsValidAnnot(annot) && ObxAnnotGetType(annot) == SL_Atoms::Widget_K) return true;
  }
  return false;
}

/// Which font suits the fields of a page, from the script of its text.
zqTextFontType FontType(zqPage& page) {
  // The order is the precedence. Japanese mixes kana with ideographs, so kana is asked first;
  // ideographs decide when no earlier script does.
  constexpr struct {
    uint32_t glyphs;
    zqTextFontType font;
  } scripts[] = {{zqGlyphKana, zqFieldFontJapanese},
                 {zqGlyphHangul, zqFieldFontKorean},
                 {zqGlyphRadical, zqFieldFontChineseSimplified},
                 {zqGlyphIdeograph, zqFieldFontJapanese}};
  constexpr int32_t few = 9;
  int64_t total = 0, counts[4] = {};
  zqTreeWalk walk(&page);
  while (zqCSO* object = walk.Next()) {
    if (!object->IsOfType(zqTypeTextRun)) continue;
    auto& run = static_cast<zqTextRun&>(*object);
    const uint32_t glyphs = run.CalculateGlyphTypes();
    total += run.m_unicode.length();
    for (size_t i = 0; i < 4; ++i) {
      // A run counts with its full length for each script it touches: 20 characters with a single
      // kana among them add 20, and a mixed run adds to several counts.
      if ((glyphs & scripts[i].glyphs) != 0) counts[i] += run.m_unicode.length();
    }
  }
  for (size_t i = 0; i < 4; ++i) {
    // A tenth of the text is enough: 30 of 300 gives 3000 >= 3000. Without the test of total, a
    // page with no text would pass as 0 >= 0 and get the first font.
    if (total > 0 && 100 * counts[i] >= 10 * total) return scripts[i].font;
  }
  for (size_t i = 0; i < 4; ++i) {
    // Catches a script that is rare on a long page: 12 of 1000 characters miss the tenth, but 12 >
    // 9 still picks its font.
    if (counts[i] > few) return scripts[i].font;
  }
  return zqFieldFontHelvetica;
}

}  // namespace

// --- Tables

ObxObj* zqStructData::GetTableStructure(HostPage page, const HostRect* area, const HostPoint* point,
                                        char* error) {
  // Clearing the result on failure keeps a pointer from an earlier run from being returned. What
  // it points to changes with the next SaveTable.
  if (!RunTable(page, area, point, zqPassTablePickerPage, error)) m_tableResult = nullptr;
  return m_tableResult;
}

// With this pass RunTable neither removes pages nor adds a document pass, as both are tied to the
// picker pass.
bool zqStructData::GetTableCells(HostPage page, const HostRect* area, const HostPoint* point, char* error) {
  return RunTable(page, area, point, zqPassTableCellPage, error);
}

bool zqStructData::RunTable(HostPage hostPage, const HostRect* area, const HostPoint* point,
                            zqKSPassType pass, char* error) {
  ShowProgress(0, 1, 0, 1, 0, 1);
  const zqErrCode failure = errCode("IDS_ERR_CONVERT_PAGE");
  int32_t index = 0;
  HostDoc document = nullptr;
  // A failure here returns before InitializeDoc, so there is no document to finalize yet.
  if (m_session == nullptr || !Guarded(error, failure, nullptr, [&] {
        index = HostPageGetNumber(hostPage);
        document = HostPageGetDoc(hostPage);
        return document != nullptr;
      })) {
    return false;
  }
  // What a caller has open keeps its pages. A file that the engine opened itself is reduced to the table's.
  const bool ownFile = HasStatus(zqStateFileOpen) && document == m_doc && !HasCallbacks();
  bool good = InitializeDoc(document, error) && Guarded(error, failure, nullptr, [&] {
                bool documentPass = false;
                if (pass == zqPassTablePickerPage && ownFile) {
                  RemovePagesExcept(index);
                  // The wanted page is now the first one, and the calls below need its index in
                  // the shortened document.
                  index = 0;
                  documentPass = DocPassAdd() == 1;
                }
                if (!LoadScript(error)) return false;
                zqPage* tree = nullptr;
                bool passed = InitializePagePass(tree, index, error) &&
                              SetTablePickerBounds(area, point, error) && PerformPass(error, tree, pass);
                // A pass that ran well but found no table part is turned into a failure, so
                // FinishPage gets passed as false and the tree is not finalized.
                if (passed && !tree->HasDescendentsOfType(kAnyTablePart)) {
                  char none[kMessageSize];
                  SetKSError(error, "Get Table from Coords",
                             GetResourceStr(errCode("IDS_ERR_TABLE_LOCATE_NONE"), none), PageLabel());
                  passed = false;
                }
                if (!FinishPage(tree, index, passed, true, error)) return false;
                if (!documentPass) return true;
                zqDoc* tagged = nullptr;
                const bool done =
                    InitializeDocPass(tagged, error) && PerformPass(error, tagged, zqPassTablePickerDoc);
                // FinalizeDocPass stands left of done so that it also runs after a failed pass. It
                // then gets null for the tree and for error, which leaves the earlier message in
                // place.
                return FinalizeDocPass(done ? tagged : nullptr, done ? error : nullptr) && done;
              });
  // Closes the document on failure too, and then without error, so that the first message
  // survives.
  return FinalizeDoc(true, good ? error : nullptr) && good;
}

// Closes the page pass either way, but answers false whenever passed is false, so callers can
// simply return on it.
bool zqStructData::FinishPage(zqPage* page, int32_t index, bool passed, bool taggedRun, char* error) {
  if (passed) return FinalizePagePass(page, index, false, taggedRun, error);
  SetStatus(zqStatePageOpen, false);
  FinalizePagePass(nullptr, index, false, taggedRun, nullptr);  // lets go of the page; the message is there
  return false;
}

void zqStructData::RemovePagesExcept(int32_t page) {
  if (HasCallbacks()) return;
  // The front goes first, which moves the wanted page to 0. For page 3 of 10, pages 0 to 2 go, 7
  // are left, and then 1 to 6 go. Page 0 has nothing before it and would give the range 0 to -1.
  if (page > 0) HostDocDeletePages(m_doc, 0, page - 1, nullptr, nullptr);
  const int32_t left = HostDocGetPageCount(m_doc);
  if (left > 1) HostDocDeletePages(m_doc, 1, left - 1, nullptr, nullptr);
}

bool zqStructData::SaveTable(zqPage* page, int32_t index, char* error) {
  m_tableResult = nullptr;
  if (!PrepareSave(page, index, error)) return false;
  // The outcome of the guard needs no test: m_tableResult is set last, so a host error or a null
  // root leaves it null, and the return below reports that.
  HostGuarded([&] {
    g_table = m_bridge->GetTableRoot(index);
    if (HostObjGetType(g_table) != kHostNull) m_tableResult = &g_table;
  });
  return m_tableResult != nullptr || SetError(error, errCode("IDS_ERR_EXPORT_PAGE"), PageLabel());
}

// --- Form fields

bool zqStructData::FindFormFields(HostDoc document, int32_t page, const HostRect* area, char* error,
                                  char* warning) {
  if (warning != nullptr) *warning = 0;
  bool found = false;
  if (!RunForm(document, page, area, nullptr, zqPassFormFields, found, error)) return false;
  // Finding nothing new is no failure: the answer stays true and the text goes to warning instead
  // of error.
  if (!found) SetError(warning, warnCode("IDS_WARN_NO_NEW_FIELDS"));
  return true;
}

bool zqStructData::OrderFormFields(HostDoc document, int32_t page, const HostRect* area,
                                   const ObxObj* annotation, char* error) {
  bool found = false;
  return RunForm(document, page, area, annotation, zqPassFormOrder, found, error);
}

// A negative page means the whole document: with 12 pages, -1 gives 0 to 11, while 4 gives 4 to 4.
// The first page that fails ends the run.
bool zqStructData::RunForm(HostDoc document, int32_t page, const HostRect* area, const ObxObj* annotation,
                           zqKSPassType pass, bool& found, char* error) {
  ShowProgress(0, 1, 0, 1, 0, 1);
  const bool good =
      InitializeDoc(document, error) && Guarded(error, errCode("IDS_ERR_CONVERT_DOC"), nullptr, [&] {
        if (!LoadScript(error)) return false;
        m_firstPage = page >= 0 ? page : 0;
        m_lastPage = page >= 0 ? page : HostDocGetPageCount(m_doc) - 1;
        for (int32_t index = m_firstPage; index <= m_lastPage; ++index) {
          // Skipped for ordering alone; a search for new fields has to look at pages that have
          // none.
          if (pass == zqPassFormOrder && !HasWidgets(m_doc, index)) continue;
          zqPage* tree = nullptr;
          const bool passed = InitializePagePass(tree, index, error) &&
                              SetAnnotationBounds(area, annotation, error) && PerformPass(error, tree, pass);
          // Counted before FinishPage, so that a rise from 3 to 5, say, is put down to finishing
          // this page. An unchanged count leaves found as it was.
          const int32_t before = GetNumAnnots(m_doc, index);
          if (!FinishPage(tree, index, passed, false, error)) return false;
          found |= GetNumAnnots(m_doc, index) > before;
        }
        // Ordering by tags concerns the whole document, so a run limited to a page, an area or an
        // annotation leaves it out.
        if (HasStatus(zqStateTagged) && page < 0 && area == nullptr && annotation == nullptr)
          OrderWidgetsByTags(m_doc, pass == zqPassFormOrder);
        return true;
      });
  return FinalizeDoc(true, good ? error : nullptr) && good;
}

// Built once and then taken from the keeper. It covers all pages, not just those being worked on,
// and the top field names. If a step fails, the answer is null and no partial list is stored.
zqList* zqStructData::FormNames() {
  if (zqList* const known = DocumentList(kNames, false)) return known;
  auto names = std::make_unique<zqList>(zqListByName | zqListDuplicates);
  const int32_t count = HostDocGetPageCount(m_doc);
  for (int32_t index = 0; index < count; ++index) {
    const CSmartPDPage page(HostDocAcquirePage(m_doc, index));
    const ObxObj annots = HostDictGet(HostPageGetObj(page.page), SL_Atoms::Annots_K);
    if (!EnterWidgetNames(*names, annots)) return nullptr;
  }
  if (!EnterTopFieldNames(*names, m_objDoc)) return nullptr;
  // The keeper gets the list as zqOwned, so the unique_ptr must let go of it or it would be
  // deleted twice.
  zqList* const list = names.release();
  const uint32_t index = zqProcessSession::GlobalKeeperIndex(zqKeeperDoc);
  return m_session->m_process.m_keeper.Set(index, kNames, list, zqOwned) ? list : nullptr;
}

bool zqStructData::SaveFields(zqPage* page, int32_t index, char* error) {
  return SaveForm(page, index, false, error);
}

bool zqStructData::SaveOrder(zqPage* page, int32_t index, char* error) {
  return SaveForm(page, index, true, error);
}

bool zqStructData::SaveForm(zqPage* page, int32_t index, bool orderOnly, char* error) {
  if (m_session == nullptr || page == nullptr) return false;
  const std::string label = PageLabelText();
  // Ordering makes no new fields and therefore needs no names; the writer then gets null.
  zqList* const names = orderOnly ? nullptr : FormNames();
  if (!orderOnly && names == nullptr) return false;
  m_formPage = static_cast<zqFormPage*>(m_session->m_process.m_keeper.Get(
      zqProcessSession::GlobalKeeperIndex(zqKeeperPage), kFormObjectsKeeper));
  // Without form objects there is nothing to write: the page may be a cover.
  // And a document may call itself tagged without having a tree to put fields into.
  ObxObj tree{};
  const bool tagged =
      m_formPage != nullptr && HasStatus(zqStateTagged) && HostStructTreeGetRoot(m_doc, &tree) != 0;
  bool good = true;
  if (m_formPage != nullptr) {
    const CSmartPDPage hostPage(HostDocAcquirePage(m_doc, index));
    zqAddFormPDF writer(AnnotationProc(), AnnotationData(), names, FontType(*page));
    good =
        hostPage.page != nullptr &&
        writer.ProcessList(*m_formPage, orderOnly ? zqFormProcessOrder : zqFormProcessFields, hostPage.page);
    if (!orderOnly) {
      DrawContainerBoxes(m_formPage, index);
    }
    good = good && (!tagged || TagNewFields(page));
    // A log that cannot be written is dropped, but good stays as it is: the page does not fail for
    // it.
    if (good && !orderOnly && !OutputLogStd(index, page)) DropLog();
    good = good && (!tagged || Synchronize(page, error, label.c_str()));
  }
  // The form objects belong to the keeper; the borrowed pointer is cleared on success and failure
  // alike.
  m_formPage = nullptr;
  if (!good) return SetError(error, errCode("IDS_ERR_EXPORT_PAGE"), label.c_str());

  return Guarded(error, errCode("IDS_ERR_EXPORT_PAGE_EXC"), label.c_str(), [&] {
    // Without form objects tagged is false, so such a page is released and not replaced.
    if (!(tagged ? m_bridge->ReplacePage(index) : m_bridge->ReleasePage(index)))
      return SetError(error, errCode("IDS_ERR_EXPORT_PAGE"), label.c_str());
    return ShowMessage(2, progCode("IDS_PROG_PAGE_EXPORT"), label.c_str()) ||
           SetError(error, zqErrUserCancel);
  });
}

// --- Fields in the structure

bool zqStructData::TagNewFields(zqPage* page) {
  for (const zqFormField* field : zqFormObjects<zqFormField>(*m_formPage, zqFormFields)) {
    zqContainer* const element = field->m_element;
    // An element that already has a kid is left alone, so no second annotation is put into it.
    if (element == nullptr || element->FirstKid(true) != nullptr) continue;
    const auto number = static_cast<int32_t>(field->m_source);
    bool made = number != 0;
    const bool read = HostGuarded([&] {
      if (!made) return;
      const ObxObj widget = HostObjDocGetObjByID(m_objDoc, number);
      auto annot = std::make_unique<zqAnnot>(true);
      annot->AttachObxObject(widget, true);
      annot->m_contentKind = VylCntWidget;
      annot->m_nodeKind = VylNodeObjRef;
      // Once appended, the annotation belongs to the tree and is released below; if either step
      // fails, the unique_ptr deletes it.
      made = GetAnnotData(annot.get(), widget, VylCntWidget) && element->Append(annot.get());
      if (made) annot.release();
    });
    // Number 0 means there is no widget, and the empty element is deleted. A number whose
    // annotation could not be made is an error, as is a failed read or deletion.
    if (!read || (number != 0 && !made) || (!made && !zqCSO::Delete(element, true))) return false;
  }
  // What is in no tag stays so.
  for (zqCSO *kid = page->FirstKid(true), *next = nullptr; kid != nullptr; kid = next) {
    // Taken before the deletion, after which kid can no longer be asked for its neighbour.
    next = kid->Next(true);
    if (kid->IsOfType(zqTypeAnnot) && !zqCSO::Delete(kid, true)) return false;
  }
  return true;
}
