/*
 * Matches the records of the finders by page and label text, in an order that the later steps rely
 * on. Process takes the page count, completes the printed page numbers and wraps footnotes, then
 * binds entries and marks, makes the labels and, where permitted, builds the outline. The steps
 * share the keeper lists: what CheckPageDefinitions appends is read again through PageNumbers for
 * links, labels and outline. An entry or mark without a partner is passed over quietly, whereas a
 * failed step ends the pass and leaves what was stored before it.
 */
#include "ks/links/link_binder.h"

#include <algorithm>
#include <map>
#include <unordered_map>

#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/links/contents/toc_tree.h"
#include "ks/links/link_text.h"
#include "ks/links/link_util.h"
#include "ks/links/page_labels.h"
#include "model/paragraph.h"
#include "run/keeper_names.h"
#include "run/session.h"

using namespace links;

namespace {

// A paragraph without kids counts as done. The caller reports false as lack of memory.
bool MakeNote(zqParagraph& paragraph) {
  zqCSO* const first = paragraph.FirstKid(true);
  if (first == nullptr || zqIsTagged(*first, "Note")) return true;  // several notes in one paragraph
  zqContainer* const note = zqPlace(zqNewContainer("Note"), paragraph, &zqCSO::Prepend);
  if (note == nullptr) return false;
  // The loop ends because Append takes each kid out of its old place, so that Next gives the one
  // behind it until nothing follows the note. The kids keep their order.
  while (zqCSO* kid = note->Next(true)) {
    if (!note->Append(kid)) return false;
  }
  if (paragraph.Type() != zqTextBody) {
    paragraph.SetType(zqTextBody, true);
    paragraph.m_tag = "P";
  }
  return true;
}

}  // namespace

zqLinkBinderKS::zqLinkBinderKS(uint32_t onMask, uint32_t exceptMask) : zqDocData(onMask, exceptMask) {
  SetProcessingOption(zqOptionNoLinks | zqOptionNoPageLabels);
  m_changes[zqModifyCreated] = zqTypeContainer | zqTypeAnnot;
  m_changes[zqModifyMoved] = zqAnyContainer;
}

bool zqLinkBinderKS::Process(zqCSO* document) {
  m_pageCount = PageIndex();
  if (m_session == nullptr || m_pageCount <= 0) return true;
  if (!DoLinks(*document)) return false;
  const auto& permitted = m_session->m_process.m_permissions;
  // Without leave to create and to move containers the pass still succeeds. The outline alone is
  // left out, for links and labels are stored by now.
  const bool makesStructure =
      (permitted[zqModifyCreated] & zqTypeContainer) != 0 && (permitted[zqModifyMoved] & zqAnyContainer) != 0;
  return !makesStructure || DoStructure(kTocStructureRawDataKeeper);
}

zqLinkBinderKS::Links zqLinkBinderKS::Kept(const char* name) const {
  return zqLinksOf(GetKeeper(zqKeeperDoc, name));
}

zqLinkBinderKS::Links zqLinkBinderKS::PageNumbers() const {
  Links numbers = Kept(kPageNumberDefKeeper);
  // This thins out the local vector; the refused records stay in the keeper.
  std::erase_if(numbers, [](const zqLink* number) { return !number->resolved; });
  return numbers;
}

zqList* zqLinkBinderKS::DocumentList(const char* name) {
  zqList* const list = OpenGlobalKeeperList(zqKeeperDoc, name);
  if (list != nullptr) return list;
  SetError(zqStatusNoMemory);
  return nullptr;
}

bool zqLinkBinderKS::DoLinks(zqCSO& document) {
  const uint32_t options = m_session->m_process.m_options;
  zqList* const pairs = DocumentList(kLinkPairDataKeeper);
  // These steps run whatever the options say. The page definitions come first because links and
  // labels both need the completed numbers.
  if (pairs == nullptr || !CheckPageDefinitions() || !MarkFootnotes(document)) return false;
  if ((options & zqOptionNoLinks) == 0 && (!ResolveDocLinks(*pairs) || !ResolveNoteLinks(*pairs)))
    return false;
  return (options & zqOptionNoPageLabels) != 0 || ResolvePageLabels();
}

// --- Pages

bool zqLinkBinderKS::CheckPageDefinitions() {
  zqList* const list = DocumentList(kPageNumberDefKeeper);
  if (list == nullptr) return false;
  // The new numbers go behind those already in the list, so that a page with a printed "5" wins
  // over one that was merely given "5".
  for (const zqLink& made : AddMissingPages(RemoveBadPages(zqLinksOf(list)), m_pageCount)) {
    if (!list->Append(list->GetCount(), nullptr, new zqMyLink(made), zqOwnedToo))
      return SetError(zqStatusNoMemory);
  }
  return true;
}

bool zqLinkBinderKS::ResolvePageLabels() {
  zqList* const list = DocumentList(kPageLabelDataKeeper);
  if (list == nullptr) return false;
  for (const zqPageLabel& range : ProcessPageLabels(PageNumbers(), m_pageCount)) {
    if (!list->Append(list->GetCount(), nullptr, new zqPageLabel(range), zqOwnedToo))
      return SetError(zqStatusNoMemory);
  }
  return true;
}

// --- Links

bool zqLinkBinderKS::StoreDocLink(zqList& pairs, const zqLink& source, const zqLink& target) {
  const auto exists = [this](int32_t page) { return page >= 1 && page <= m_pageCount; };
  // A record outside the pages, or a source without a valid box, is skipped as a success, so that
  // it does not stop the others. Of 10 pages, 0 and 11 are refused.
  if (!exists(source.sourcePage) || !exists(target.sourcePage) || !source.rect.IsValid()) return true;
  auto* const pair = new zqLinkPair;
  pair->sourcePage = source.sourcePage;
  pair->sourceRect = source.rect;
  pair->targetPage = target.sourcePage;
  pair->targetRect = target.rect;
  pair->contentsLink = source.linkType == zqLinkContents;
  return pairs.Append(pairs.GetCount(), nullptr, pair, zqOwnedToo) || SetError(zqStatusNoMemory);
}

// By the text of the number, not by its value. Numbers that were read come before those that were made.
bool zqLinkBinderKS::ResolveDocLinks(zqList& pairs) {
  // The keys are views into the labels of the records, which must outlive the map. Where two pages
  // bear "1", emplace keeps the first.
  std::unordered_map<std::string_view, const zqLink*> pages;
  for (const zqLink* number : PageNumbers()) pages.emplace(View(number->label), number);
  Links entries = Kept(kTocLinkDataKeeper);
  // Contents in columns may pass for an index as well. One link to an entry is enough.
  std::map<std::pair<int32_t, std::string_view>, std::vector<zqRect>> rows;
  for (const zqLink* entry : entries) rows[{entry->sourcePage, View(entry->label)}].push_back(entry->rect);
  for (zqLink* entry : Kept(kIndexLinkDataKeeper)) {
    const auto same = rows.find({entry->sourcePage, View(entry->label)});
    const auto covers = [entry](const zqRect& row) { return RectsOverlap(row, entry->rect); };
    // An index entry "12" is dropped when a contents entry "12" of the same page overlaps it.
    // Another "12" lower on that page is kept.
    if (same == rows.end() || std::none_of(same->second.begin(), same->second.end(), covers))
      entries.push_back(entry);
  }
  // The sort is stable, so within a page the contents entries stay ahead of those of the index.
  std::stable_sort(entries.begin(), entries.end(),
                   [](const zqLink* a, const zqLink* b) { return a->sourcePage < b->sourcePage; });
  for (const zqLink* entry : entries) {
    const auto page = pages.find(View(entry->label));
    // Labels must agree in each character: "012" does not find a page labelled "12", and then gets
    // no link.
    if (page == pages.end()) continue;
    // On a page of lone numbers its own may pass for an entry too, and would lead to itself.
    const zqLink& number = *page->second;
    if (number.sourcePage == entry->sourcePage && RectsOverlap(number.rect, entry->rect)) continue;
    if (!StoreDocLink(pairs, *entry, number)) return false;
  }
  return true;
}

bool zqLinkBinderKS::ResolveNoteLinks(zqList& pairs) {
  // A footnote stands on the page of its mark, or on the next one.
  std::map<std::pair<std::string_view, int32_t>, const zqLink*> footnotes;
  for (const zqLink* note : Kept(kFootNoteDefDataKeeper))
    footnotes.emplace(std::pair(View(note->label), note->sourcePage), note);
  for (const zqLink* mark : Kept(kFootNoteRefDataKeeper)) {
    auto note = footnotes.find({View(mark->label), mark->sourcePage});
    // A mark "3" on page 7 tries note "3" of page 7 first and that of page 8 second.
    if (note == footnotes.end()) note = footnotes.find({View(mark->label), mark->sourcePage + 1});
    if (note != footnotes.end() && !StoreDocLink(pairs, *mark, *note->second)) return false;
  }

  // An endnote is the last of its number in the document.
  std::unordered_map<std::string_view, const zqLink*> endnotes;
  // Assignment overwrites, unlike the emplace for footnotes, and so leaves the last note of each
  // label.
  for (const zqLink* note : Kept(kEndNoteDefDataKeeper)) endnotes[View(note->label)] = note;
  for (const zqLink* mark : Kept(kEndNoteRefDataKeeper)) {
    const auto note = endnotes.find(View(mark->label));
    // A note on the page of its mark is accepted, one on an earlier page is not.
    if (note == endnotes.end() || note->second->sourcePage < mark->sourcePage) continue;
    if (!StoreDocLink(pairs, *mark, *note->second)) return false;
  }
  return true;
}

// --- Structure

bool zqLinkBinderKS::MarkFootnotes(zqCSO& document) {
  FindDocKeepers();
  const Links notes = Kept(kFootNoteDefDataKeeper);
  if (notes.empty()) return true;
  std::unordered_map<int32_t, std::vector<zqCSO*>> paragraphs;  // by the index of their page
  int32_t page = 0;
  for (zqCSO* paragraph : zqCollect(document, zqTypeParagraph)) {
    const zqDgmData* const record = RecordOf(*paragraph);
    // The page index may only rise: after a paragraph of index 4, one of index 2 is left out.
    if (record == nullptr || record->m_page < page) continue;
    page = record->m_page;
    paragraphs[page].push_back(paragraph);
  }
  for (const zqLink* note : notes) {
    // Links count pages from 1 and the records from 0, so a note on page 3 looks at index 2. A
    // page without paragraphs gets an empty vector, for which max_element answers the end.
    const std::vector<zqCSO*>& near = paragraphs[note->sourcePage - 1];
    // Lines that are set close reach into the paragraph above.
    const auto shared = [&](const zqCSO* p) { return p->m_visRect.CommonArea(note->rect); };
    const auto found = std::ranges::max_element(near, {}, shared);
    // The best paragraph may still share no area with the note, and is then left as it is.
    if (found != near.end() && shared(*found) > 0 && !MakeNote(static_cast<zqParagraph&>(**found)))
      return SetError(zqStatusNoMemory);
  }
  return true;
}

bool zqLinkBinderKS::DoStructure(const char* rawName) {
  auto* const raw = static_cast<zqSubDblList*>(GetKeeper(zqKeeperDoc, rawName));
  if (raw == nullptr) return true;
  zqList* const outlines = DocumentList(kDocStructDataKeeper);
  if (outlines == nullptr) return false;
  auto* const root = new zqSubDblList;
  // The list owns the root from here on. It is filled in place below, and stays in the list even
  // if it gets no items.
  if (!outlines->Append(zqOutlineOfContents, nullptr, root, zqOwnedToo)) return SetError(zqStatusNoMemory);

  const Links numbers = PageNumbers();
  if (m_farEastDocument && !BothPageNumDashFormatCJK(*raw, numbers)) {
    MapPageNumberCJK(*raw, numbers);
  } else {
    MapPageNumber(*raw, numbers);
  }
  DelFigTblItems(*raw);
  DoTocStructure(*raw, *root);
  return true;
}
