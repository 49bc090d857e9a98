/*
 * Puts links and page labels into a PDF from lists that the session keeps under fixed names.
 * SetPageLinks handles one page: it first has KeepLinkPlaces reserve a reference object for the
 * source of each document link, then creates the annotations for addresses. SetDocLinks comes
 * after the pages whose links it resolves, since it looks up the reserved places in m_linkPlaces
 * by page and rectangle and fills in their annotations. Page numbers count from one in these
 * methods, except in the argument of SetPageLinks, and one is subtracted wherever the host is
 * asked for a page.
 */
#include <algorithm>
#include <cstring>
#include <memory>

#include "host/atoms.h"
#include "host/object_read.h"
#include "host/page_holder.h"
#include "model/annot.h"
#include "model/container.h"
#include "model/link_records.h"
#include "model/object.h"
#include "model/text_run.h"
#include "pdfio/pdf_data.h"
#include "pdfio/struct_service.h"
#include "run/keeper_names.h"
#include "run/quor_utils.h"
#include "run/session.h"

namespace {

// Colour of links that lead somewhere: addresses, and document links with a target page.
constexpr HostAnnotColor kGreen{1, {0, kHostFixedOne, 0, 0}};
// Colour of a document link whose target page is 0; it gets no action.
constexpr HostAnnotColor kRed{1, {kHostFixedOne, 0, 0, 0}};

/// The time from here to the end of the scope, when the run keeps time.
class Timed {
 public:
  Timed(VylStructService* service, const char* label) : m_service(service), m_label(label) {
    if (m_service != nullptr) m_service->StartTiming(m_label);
  }
  ~Timed() {
    if (m_service != nullptr) m_service->FinishTiming(m_label);
  }
  // A copy would finish the same timing a second time.
  Timed(const Timed&) = delete;
  Timed& operator=(const Timed&) = delete;

 private:
  VylStructService* const m_service;
  // Only the pointer is kept, so the label must outlive the scope; string literals do.
  const char* const m_label;
};

// The cast is unchecked: the caller must know that this name holds a zqList in this scope. A null
// result passes through, and the callers take it as nothing to do.
zqList* KeptList(zqSessionData& session, zqKeeperType scope, const char* name) {
  return static_cast<zqList*>(
      session.m_process.m_keeper.Get(zqProcessSession::GlobalKeeperIndex(scope), name));
}

// Rectangles that merely touch do not overlap: with a.right = 10 and b.left = 10 the strict
// comparison fails. An invalid rectangle overlaps nothing.
bool Overlap(const zqRect& a, const zqRect& b) {
  return a.IsValid() && b.IsValid() && a.left < b.right && b.left < a.right && a.top < b.bottom &&
         b.top < a.bottom;
}

/// What is read in the object. Some containers have another text for what they show.
void AppendReadText(const zqCSO& object, zqTmpStr<wchar_t>& text) {
  if (object.IsOfType(zqTypeArtifact)) return;
  if (!object.IsOfType(zqAnyContainer)) {
    object.AppendUnicodeString(text);
    // The page gets its added blanks only when it is written.
    if (object.IsOfType(zqTypeTextRun) && static_cast<const zqTextRun&>(object).m_appendSpace) text += L' ';
    return;
  }
  const auto& container = static_cast<const zqContainer&>(object);
  // ActualText is asked for first and so wins over AlternateText. Either one stands for the whole
  // container, and the kids below it are then not read.
  for (const zqDirectKey key : {zqKeyActualText, zqKeyAlternateText}) {
    if (container.HasDirectKey(key)) {
      text += container.GetDirectKey(key);
      return;
    }
  }
  for (const zqCSO* kid = object.FirstKid(true); kid != nullptr; kid = kid->Next(true))
    AppendReadText(*kid, text);
}

}  // namespace

/// Some readers say this in place of the address or the page that the link leads to.
void zqPDFData::DescribeLink(ObxObj annot, const zqTmpStr<wchar_t>& read) const {
  zqTmpStr<wchar_t> text;
  for (int32_t i = 0; i < read.length(); ++i) {
    // One blank between two words, and none around them.
    if (read[i] != L' ' || (text.length() > 0 && *text.LastChar() != L' ')) text += read[i];
  }
  text.StripTrailingSpaces();
  ObxObj contents{};
  // Without any text left the annotation gets no Contents entry at all, rather than an empty one.
  if (text.length() > 0 && UniStringToObj(text, contents)) HostDictPut(annot, SL_Atoms::Contents_K, contents);
}

// --- Addresses on a page

bool zqPDFData::SetPageLinks(int32_t page) {
  const Timed timed(m_service, "Set Page Links (structLib)");
  // Comes before the test for addresses, so that the places of document links are reserved on
  // pages without any address too.
  if (!KeepLinkPlaces(page + 1)) return false;
  const zqList* const links =
      m_session != nullptr ? KeptList(*m_session, zqKeeperPage, kURLEmailDefKeeper) : nullptr;
  if (links == nullptr) return true;
  // Each becomes the first kid of its object, so the last one comes first.
  for (const zqListElement* e = links->Tail(); e != nullptr; e = e->Prev()) {
    const auto* const link = static_cast<const zqLink*>(e->Private());
    if (link == nullptr) return false;
    // A link without an object in the tree is passed over, whereas an element without a link ends
    // the whole page with false.
    if (link->annotObject == nullptr) continue;
    const ObxObj created = CreateUrlLink(page + 1, link->rect, link->label);
    if (HostAnnotGetSubtype(created) == kHostNoAtom) continue;
    const ObxObj dict = HostAnnotGetObj(created);
    auto annot = std::make_unique<zqAnnot>(true);
    if (!GetAnnotData(annot.get(), dict, VylCntLink)) continue;
    // Until Prepend succeeds the unique_ptr owns the new node and deletes it on the early return;
    // release() afterwards leaves it to the tree.
    if (!link->annotObject->Prepend(annot.get())) return false;
    zqAnnot* const placed = annot.release();
    placed->AttachObxObject(dict, false);
    placed->m_nodeKind = VylNodeObjRef;
    placed->m_contentKind = VylCntLink;
    // Kept with the page number counted from one, which is what RemoveAddressLink expects.
    m_addressLinks.emplace_back(page + 1, dict);
  }
  return true;
}

// Takes a pair as SetPageLinks stored it in m_addressLinks: the page counted from one and the
// annotation's dictionary.
void zqPDFData::RemoveAddressLink(int32_t page, ObxObj annot) {
  const CSmartPDPage holder(HostDocAcquirePage(m_doc, page - 1));
  HostPageRemoveAnnot(holder.page, annot);
}

// Makes the bare link annotation that CreateUrlLink and CreateDocLink then give an action. The
// rectangle is in the program's own units and is converted for the given page.
ObxObj zqPDFData::CreateAnnot(int32_t page, const zqRect& rect, const HostAnnotColor& color) {
  // Must precede CSCtoPDF, and is repeated for each annotation because CreateDocLink may have left
  // the aspects of a target page set.
  SetPageAspects(page - 1, true);
  const HostRect box = CSCtoPDF(rect);
  const CSmartPDPage holder(HostDocAcquirePage(m_doc, page - 1));
  const ObxObj annot = HostPageCreateAnnot(holder.page, kHostAnnotLast, SL_Atoms::Link_K, &box);
  // A failed annotation is handed back as it is; CreateUrlLink and SetPageLinks recognise it by
  // the same test of the subtype.
  if (HostAnnotGetSubtype(annot) == kHostNoAtom) return annot;
  const HostAnnotBorder none{};
  HostLinkAnnotSetBorder(annot, &none);
  HostAnnotSetColor(annot, &color);
  const ObxObj dict = HostAnnotGetObj(annot);
  // The page entry is added only when the host has not written one itself.
  if (HostDictKnown(dict, SL_Atoms::Page_K) == 0)
    HostDictPut(dict, SL_Atoms::Page_K, HostPageGetObj(holder.page));
  return annot;
}

// The address goes unchanged into the action, while the description made from it leaves out a
// leading "mailto:".
ObxObj zqPDFData::CreateUrlLink(int32_t page, const zqRect& rect, const zqTmpStr<char>& address) {
  const ObxObj annot = CreateAnnot(page, rect, kGreen);
  if (HostAnnotGetSubtype(annot) == kHostNoAtom) return annot;
  const ObxObj action = HostActionNew(m_doc, SL_Atoms::URI_K), dict = HostActionGetObj(action);
  const HostObjDoc objects = HostDocGetObjDoc(m_doc);
  const char* const text = address;
  HostDictPut(dict, SL_Atoms::URI_K,
              HostObjNewString(objects, 0, text, static_cast<int32_t>(std::strlen(text))));
  HostDictPut(dict, SL_Atoms::Type_K, HostObjNewName(objects, 0, HostAtomFromString("Action")));
  HostLinkAnnotSetAction(annot, action);
  constexpr std::string_view kMail = "mailto:";
  zqTmpStr<wchar_t> read;
  UTF8ToUnicodeStr(std::string_view(text).starts_with(kMail) ? text + kMail.size() : text, read);
  DescribeLink(HostAnnotGetObj(annot), read);
  return annot;
}

// --- Links within the document

bool zqPDFData::KeepLinkPlaces(int32_t page) {
  const zqList* const sources =
      m_session != nullptr ? KeptList(*m_session, zqKeeperPage, "LinkSources") : nullptr;
  if (sources == nullptr) return true;
  const CSmartPDPage holder(HostDocAcquirePage(m_doc, page - 1));
  for (const zqListElement* e = sources->Head(); e != nullptr; e = e->Next()) {
    const auto& source = *static_cast<const zqLink*>(e->Private());
    // Without an object there is no node to hang the reference on, so no place is kept and
    // ResolveDocLinks finds none for this rectangle.
    if (source.annotObject == nullptr) continue;
    const ObxObj place = HostObjNewDict(HostDocGetObjDoc(m_doc), 1, 2);
    HostDictPut(place, SL_Atoms::Page_K, HostPageGetObj(holder.page));
    auto reference = std::make_unique<zqObject>(true);
    if (!source.annotObject->Prepend(reference.get())) return false;
    zqObject* const placed = reference.release();
    placed->AttachObxObject(place, false);
    placed->m_kind = zqObjectRef;
    placed->m_nodeKind = VylNodeObjRef;
    placed->m_contentKind = VylCntObject;
    zqTmpStr<wchar_t> text;
    AppendReadText(*source.annotObject, text);
    // The annotation stays a null object until CreateDocLink fills it, which is how a free place
    // is told from a used one. Several places may share one page and rectangle.
    m_linkPlaces.emplace(std::pair(page, source.rect), LinkPlace{place, HostObjNewNull(), text});
  }
  return true;
}

// An option bit switches off each half separately. A missing session or list counts as success,
// but a failure with the links returns before the labels are tried.
bool zqPDFData::SetDocLinks() {
  const Timed timed(m_service, "Set Document Links (structLib)");
  if (m_session == nullptr) return true;
  const uint32_t options = m_session->m_process.m_options;
  if ((options & zqOptionNoLinks) == 0) {
    zqList* const pairs = KeptList(*m_session, zqKeeperDoc, kLinkPairDataKeeper);
    if (pairs != nullptr && !ResolveDocLinks(pairs)) return false;
  }
  if ((options & zqOptionNoPageLabels) == 0) {
    zqList* const labels = KeptList(*m_session, zqKeeperDoc, kPageLabelDataKeeper);
    if (labels != nullptr && !ResolvePageLabels(labels)) return false;
  }
  return true;
}

// Relies on the pairs being grouped by source page: the annotations are read again at each change
// of page. Should a page come back later, the links made here in the meantime count as taken too.
bool zqPDFData::ResolveDocLinks(zqList* pairs) {
  int32_t page = 0;
  std::vector<zqRect> taken;   // by the annotations that the page had
  std::vector<zqRect> linked;  // texts of the page that have got their link
  for (const zqListElement* e = pairs->Head(); e != nullptr; e = e->Next()) {
    const auto* const pair = static_cast<const zqLinkPair*>(e->Private());
    if (pair == nullptr) return false;
    // The initial 0 differs from any real page number, so the first pair loads its page.
    if (pair->sourcePage != page) {
      page = pair->sourcePage;
      linked.clear();
      SetPageAspects(page - 1, true);
      const CSmartPDPage holder(HostDocAcquirePage(m_doc, page - 1));
      // A negative count from the host is treated as no annotations, since it would become a huge
      // size after the cast.
      taken.resize(static_cast<size_t>(std::max(HostPageGetAnnotCount(holder.page), 0)));
      for (size_t i = 0; i < taken.size(); ++i) {
        HostRect box{};
        HostAnnotGetRect(HostPageGetAnnot(holder.page, static_cast<int32_t>(i)), &box);
        taken[i] = PDFtoCSC(box);
      }
    }
    const auto covers = [&](const zqRect& rect) { return Overlap(pair->sourceRect, rect); };
    // The page's own annotations take precedence: a text that overlaps one gets no second link on
    // top of it.
    if (std::any_of(taken.begin(), taken.end(), covers)) continue;
    // One link for each rectangle, so the first pair in the list decides the target.
    if (std::find(linked.begin(), linked.end(), pair->sourceRect) != linked.end()) continue;
    const auto [first, end] = m_linkPlaces.equal_range({page, pair->sourceRect});
    // Places exist for this text, but none is marked as read, so no link is made. A text with no
    // reserved place at all passes this test and is linked.
    if (first != end && std::none_of(first, end, [](const auto& kept) { return kept.second.isRead; }))
      continue;
    if (!CreateDocLink(page, pair->sourceRect, pair->targetPage, pair->targetRect, pair->contentsLink))
      return false;
    linked.push_back(pair->sourceRect);
  }
  return true;
}

// Draws the link at the source and, unless targetPage is 0, gives it a destination. Returns false
// only when the host rejects that destination.
bool zqPDFData::CreateDocLink(int32_t page, const zqRect& rect, int32_t targetPage, const zqRect& targetRect,
                              bool fitPage) {
  const ObxObj annot = CreateAnnot(page, rect, targetPage != 0 ? kGreen : kRed);
  const auto [first, end] = m_linkPlaces.equal_range({page, rect});
  const auto free =
      std::find_if(first, end, [](const auto& kept) { return hostIs(kept.second.annot, kHostNull); });
  // Takes the first place still without an annotation. If none is free the link is still made, but
  // without a description.
  if (free != end) {
    free->second.annot = HostAnnotGetObj(annot);
    DescribeLink(free->second.annot, free->second.text);
  }
  if (targetPage == 0) return true;

  const CSmartPDPage target(HostDocAcquirePage(m_doc, targetPage - 1));
  HostRect area{};
  // A whole page is shown on request, and also when the target has no usable rectangle.
  if (fitPage || !targetRect.IsValid()) {
    HostPageGetMediaBox(target.page, &area);
  } else {
    // The target may differ from the source page in its aspects, so these are switched before its
    // rectangle is converted.
    SetPageAspects(targetPage - 1, true);
    area = CSCtoPDF(targetRect);
  }
  const ObxObj dest =
      HostViewDestNew(m_doc, target.page, SL_Atoms::Fit_K, &area, kHostNoZoom, targetPage - 1);
  if (HostViewDestIsValid(dest) == 0) return false;
  HostLinkAnnotSetAction(annot, HostActionNewFromDest(m_doc, dest, m_doc));
  return true;
}

// --- Page labels

bool zqPDFData::ResolvePageLabels(zqList* labels) {
  // Returning here leaves the labels that the catalog may already have; going on would replace
  // them.
  if (labels->GetCount() == 0) return true;
  // Starts as false so that a guarded block that breaks off before the assignment cannot count as
  // written.
  bool written = false;
  const bool done = HostGuarded([&] {
    std::vector<zqPageLabel> ranges;
    for (const zqListElement* e = labels->Head(); e != nullptr; e = e->Next()) {
      if (const auto* const range = static_cast<const zqPageLabel*>(e->Private())) ranges.push_back(*range);
    }
    written = CreatePageLabels(ranges);
  });
  return done && written;
}

// Builds a number tree whose array alternates between a page index and a label dictionary. The
// order of the input is kept and such keys must ascend, so the caller has to pass the ranges
// sorted by startPage. For startPage 5, style 2 and firstNumber 1 the array gets 4 and a
// dictionary holding just the lower-case roman style.
bool zqPDFData::CreatePageLabels(const std::vector<zqPageLabel>& labels) {
  const HostObjDoc objects = TargetDoc();
  const ObxObj tree = HostObjNewDict(objects, 1, 1);
  const ObxObj ranges = HostObjNewArray(objects, 0, static_cast<int32_t>(2 * labels.size()));
  if (!hostIs(tree, kHostDict) || !hostIs(ranges, kHostArray)) return false;
  for (const zqPageLabel& label : labels) {
    if (label.style == -1) continue;
    const ObxObj dict = HostObjNewDict(objects, 0, 3);
    if (!hostIs(dict, kHostDict)) return false;
    // Style 0 writes an empty dictionary: it ends the range before it, and its pages show no
    // label. Prefix and first number are ignored in that case.
    if (label.style != 0) {
      // Counting from 1 is the default of the format, so it is not written.
      if (label.firstNumber != 1) {
        HostDictPut(dict, SL_Atoms::Start_K, HostObjNewInteger(objects, 0, label.firstNumber));
      }
      if (label.prefix.length() > 0) {
        HostDictPut(dict, SL_Atoms::Prefix_K,
                    HostObjNewString(objects, 0, label.prefix, label.prefix.length()));
      }
      const HostAtom style = label.style == 3   ? SL_Atoms::UpperRomanLbl_K
                             : label.style == 2 ? SL_Atoms::LowerRomanLbl_K
                                                : SL_Atoms::NumericLbl_K;
      HostDictPut(dict, SL_Atoms::LabelStyle_K, HostObjNewName(objects, 0, style));
    }
    HostArrayInsert(ranges, kHostArrayEnd, HostObjNewInteger(objects, 0, label.startPage - 1));
    HostArrayInsert(ranges, kHostArrayEnd, dict);
  }
  // The catalog is touched last: when an object could not be created above, its old entry is still
  // in place.
  HostDictPut(tree, SL_Atoms::Nums_K, ranges);
  HostDictPut(m_catalog, SL_Atoms::PageLabels_K, tree);
  return true;
}
