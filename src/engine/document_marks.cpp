/*
 * Reads and writes the marks that a document carries about itself in its catalog, page
 * dictionaries and information entries: tagged state, language, permissions and numbering of
 * attribute classes. The checks leave their findings in the engine's status and session, where
 * later steps pick them up. CheckForTaggedPDF in particular decides zqStateTagged, and
 * SetTaggedPDF writes nothing while that is set.
 */
#include <algorithm>
#include <string_view>

#include "bridge/kvl_server.h"
#include "engine/struct_data.h"
#include "host/atoms.h"
#include "host/page_holder.h"
#include "host/structure.h"
#include "host/tagged.h"
#include "run/keeper_names.h"
#include "run/session.h"

using namespace SL_Atoms;

namespace {

/// The names of the first five elements, separated by commas; whether there are any.
bool ListNames(const zqList* list, zqTmpStr<char>& names) {
  if (list == nullptr || list->GetCount() == 0) return false;
  int32_t n = 0;
  for (const zqListElement* e = list->Head(); e != nullptr; e = e->Next(), ++n) {
    // The separator comes before the test for five, so six names end in ", ..." while exactly five
    // end without dots.
    if (n > 0) names += ", ";
    if (n == 5) {
      names += "...";
      break;
    }
    names += e->String();
  }
  return true;
}

}  // namespace

bool zqStructData::CheckForScanletDoc() const {
  for (const char* const key : {"Producer", "Creator"}) {
    char text[256];
    const int32_t length = HostDocGetInfo(m_doc, key, text, sizeof text);
    // The reported length may be negative or exceed the buffer, so it is limited to 0 to 255
    // before the view is made.
    const std::string_view maker(text, static_cast<size_t>(std::clamp<int32_t>(length, 0, sizeof text - 1)));
    const auto names = [&](const char* part) { return maker.find(part) != maker.npos; };
    // Both parts of a pair must occur in the same entry; one entry that matches is enough.
    if ((names("Quorvel ") && names(" Scanlet")) || (names("Vantor ") && names(" Vellumkit"))) return true;
  }
  return false;
}

// Answers whether there is a structure tree and, as a side effect, sets the session's class
// counter.
bool zqStructData::CheckForStructuredPDF() {
  ObxObj root{}, classes{};
  const bool structured = HostStructTreeGetRoot(m_doc, &root) != 0;
  if (m_session == nullptr) return structured;
  // New attribute classes go on with the numbers that an earlier run began.
  int32_t next = 1;
  if (structured && HostStructTreeRootGetClassMap(root, &classes)) {
    while (HostClassMapCountAttrs(
               classes, HostAtomFromString(zqDocSession::ClassMapName(static_cast<uint32_t>(next)))) != 0) {
      ++next;
    }
  }
  // The last number in use is stored, not the next free one: with classes 1 to 3 the search stops
  // at 4 and 3 is kept. Without any it is 0. The search ends at the first gap.
  m_session->m_doc.m_nextClassMap = next - 1;
  return structured;
}

bool zqStructData::CheckForTaggedPDF(bool requireOwnMark) {
  // Both flags are cleared first, so no early return leaves the finding of a previous call.
  SetStatus(zqStateUserProperties | zqStateTagged, false);
  const ObxObj info = HostDictGet(m_catalog, MarkInfo_K);
  if (HostObjGetType(info) != kHostDict) return false;
  const ObxObj properties = HostDictGet(info, UserProperties_K);
  SetStatus(zqStateUserProperties,
            HostObjGetType(properties) == kHostBoolean && HostObjGetBoolean(properties) != 0);
  const bool own = m_bridge != nullptr && m_bridge->IsProcessed();
  // The host's word alone is not enough: there must also be tags, unless the document bears the
  // engine's own mark.
  if (!hostSaysTagged(m_doc) || (!own && !hostHasTags(m_doc))) return false;

  // With callbacks the flag is set although the answer is false: the caller goes on tagging, while
  // SetTaggedPDF leaves the catalog alone.
  if (HasCallbacks()) {
    SetStatus(zqStateTagged, true);
    return false;
  }
  if (m_session != nullptr && m_session->m_process.m_mode >= zqModeTable) {
    SetStatus(zqStateTagged, true);
    return true;
  }
  SetStatus(zqStateTagged, own);
  // With requireOwnMark, only a document with the own mark is accepted; without it, only one
  // tagged by others. The flag is set for the own mark alone.
  return requireOwnMark == own;
}

// The error is written only on refusal. The first condition lists the cases in which the host need
// not be asked.
bool zqStructData::CheckForPermission(zqErrCode& error) const {
  if (HostDocGetPermissions(m_doc) == kHostAllPermissions || HasCallbacks() || m_session == nullptr ||
      (m_session->m_process.m_options & zqOptionNoPermissionCheck) != 0 ||
      m_session->m_process.m_mode >= zqModeTable) {
    return true;
  }
  constexpr int32_t document = 1;
  // The host answers zero for a granted request, so any other value is a refusal.
  if (HostDocPermRequest(m_doc, document, kHostPermModify, nullptr) != 0) {
    error = errCode("IDS_ERR_PERMIT_MODIFY");
    return false;
  }
  if (HostDocPermRequest(m_doc, document, kHostPermSave, nullptr) != 0) {
    error = errCode("IDS_ERR_PERMIT_SAVEAS");
    return false;
  }
  return true;
}

bool zqStructData::GetLanguage() {
  if (m_session == nullptr) return true;
  zqTmpStr<char>& language = m_session->m_doc.m_language;
  // Cleared first, so a document without a language does not inherit that of the one before.
  language.Clear();
  const ObxObj value = HostDictGet(m_catalog, LangText_K);
  if (HostObjGetType(value) != kHostString) return true;
  int32_t length = 0;
  const char* const text = HostObjGetString(value, &length);
  if (text != nullptr && length > 0) language.CopyStr(text, length);
  return true;
}

// Writes the language only where the catalog has no entry at all; an existing one stays, whatever
// its type.
bool zqStructData::SetLanguage() {
  if (m_session == nullptr || HostObjGetType(HostDictGet(m_catalog, LangText_K)) != kHostNull) return true;
  const zqTmpStr<char>& language = m_session->m_doc.m_language;
  if (language.length() > 0) {
    HostDictPut(m_catalog, LangText_K, HostObjNewString(m_objDoc, false, language, language.length()));
  }
  return true;
}

bool zqStructData::SetTaggedPage(int32_t index, bool on) {
  const CSmartPDPage page(HostDocAcquirePage(m_doc, index));
  if (page.page == nullptr) return false;
  const ObxObj dict = HostPageGetObj(page.page);
  if (!on) {
    // Only the mark is removed; the tab order stays as it is.
    HostDictRemove(dict, Marked_K);
    return true;
  }
  const ObxObj marked = HostObjNewBoolean(m_objDoc, false, true);
  const ObxObj order = HostObjNewName(m_objDoc, false, DocStructOrder_K);
  // Both objects are checked before either is stored, so a failure here leaves the page unchanged.
  if (HostObjGetType(marked) != kHostBoolean || HostObjGetType(order) != kHostName) return false;
  HostDictPut(dict, Marked_K, marked);
  HostDictPut(dict, TabOrder_K, order);
  return true;
}

bool zqStructData::SetTaggedPDF() {
  if (HasStatus(zqStateTagged)) return true;
  ObxObj info = HostDictGet(m_catalog, MarkInfo_K);
  if (HostObjGetType(info) == kHostNull) {
    info = HostObjNewDict(m_objDoc, false, 1);
    HostDictPut(m_catalog, MarkInfo_K, info);
    // Read back from the catalog, so that the type check below sees what was really stored.
    info = HostDictGet(m_catalog, MarkInfo_K);
  }
  if (HostObjGetType(info) != kHostDict) return false;
  HostDictPut(info, Marked_K, HostObjNewBoolean(m_objDoc, false, true));
  const int32_t pages = HostDocGetPageCount(m_doc);
  for (int32_t page = 0; page < pages; ++page) {
    // The mark on the document takes the place of the marks on single pages, which are removed.
    if (!SetTaggedPage(page, false)) return false;
  }
  return true;
}

int32_t zqStructData::GetNumAnnots(HostDoc document, int32_t index) {
  const CSmartPDPage page(HostDocAcquirePage(document, index));
  if (page.page == nullptr) return 0;
  const ObxObj annots = HostDictGet(HostPageGetObj(page.page), Annots_K);
  return HostObjGetType(annots) == kHostArray ? HostArrayGetLength(annots) : 0;
}

// True means that no page is listed; names is then left untouched.
bool zqStructData::CheckDifficultPages(zqTmpStr<char>& names) const {
  return !ListNames(DocumentList(kDifficultPagesKeeper, false), names);
}

bool zqStructData::CheckFailedToLoadPages(zqTmpStr<char>& names) const {
  return !ListNames(DocumentList(kFailedToLoadPagesKeeper, false), names);
}
