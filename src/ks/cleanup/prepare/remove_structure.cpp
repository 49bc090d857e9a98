/*
 * Strips a page or a document of its old structure, in steps that Process picks by the kind of
 * pass. What old containers know is saved first, style on the text runs and texts and graphic
 * descriptions in lists of the page, because the containers are deleted afterwards. The leaves
 * then become kids of the root in serial order, which the links between contents correct. For a
 * document, the contents of the pages are joined under the root with those old elements that still
 * hold content of pages that failed to load. A step that answers false ends the chain.
 */
#include "ks/cleanup/prepare/remove_structure.h"

#include <algorithm>
#include <map>
#include <string_view>
#include <vector>

#include "foundation/list.h"
#include "host/atoms.h"
#include "host/dict_access.h"
#include "host/doc_model.h"
#include "host/object_read.h"
#include "host/objects.h"
#include "ks/cleanup/page_records.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/object_kinds.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "model/annot.h"
#include "model/container.h"
#include "model/text_run.h"
#include "model/walk.h"
#include "pdfio/silent_texts.h"
#include "run/keeper_names.h"
#include "run/session.h"

namespace {

// The cast is unchecked, so only containers may be passed.
bool HasTag(zqCSO* container, std::initializer_list<std::string_view> tags) {
  return std::find(tags.begin(), tags.end(), static_cast<zqContainer*>(container)->GetTag()) != tags.end();
}

void TakeOverStyle(const zqContainer& span, zqTextRun& run) {
  const double shift = span.m_baselineShift;
  // Half a unit is added away from zero, so that cutting off the fraction rounds to the nearest:
  // 2.6 becomes 3.1 and then 3, and -2.6 becomes -3.1 and then -3.
  run.m_baselineShift = zqClampCoord(shift + (shift > 0 ? 0.5 : -0.5));
  run.m_checkLineHeight = span.m_lineHeight != 0;
  run.m_decoration = span.m_decoration;
  run.m_glyphOrient = span.m_glyphOrient;
}

bool HasMetadata(const VylNode& node) {
  ObxObj value{};
  // The callback answers false for an attribute object that has metadata, which stops the
  // enumeration; hence the negation.
  return node.GetAttribute(SL_Atoms::Metadata_K, value, kHostNoAtom) ||
         !node.EnumAttrObjs(
             [](HostAtom, ObxObj attributes) { return !HostDictKnown(attributes, SL_Atoms::Metadata_K); });
}

// Zero stands for whatever is no page container. Other numbers count from 1, as those of
// KeepUnloaded do, so that RemoveDocStructure can sort both together.
int32_t PageNumber(const zqCSO& object) {
  return object.m_type == zqTypeContainer ? static_cast<const zqContainer&>(object).IsPage() : 0;
}

// --- Old structure of pages that could not be loaded

/// The page of marked content, or of an object that the structure refers to; -1 unknown.
int32_t PageIndexOf(const zqCSO& leaf) {
  ObxObj page{};
  if (!hostIs(leaf.m_object, kHostDict)) return -1;
  if (!ObxDictGetIfKnown(leaf.m_object, SL_Atoms::PDSPage_K, &page))
    page = HostDictGet(leaf.m_object, SL_Atoms::Page_K);
  // The object's own entries go first, then the nearest ancestor that names a page decides. The
  // climb stops as soon as a page is found.
  for (const zqCSO* up = leaf.Parent(); up != nullptr && !hostIs(page, kHostDict); up = up->Parent()) {
    if (hostIs(up->m_object, kHostDict)) ObxDictGetIfKnown(up->m_object, SL_Atoms::PDSPage_K, &page);
  }
  return hostIs(page, kHostDict) ? HostPageIndexOfObj(page) : -1;
}

/// Leaves of an old element only what belongs to pages that kept their content as it was. Answers the first
/// of them, from 1; 0 when nothing is left but the element itself.
int32_t KeepUnloaded(zqCSO& element, zqList& unloaded) {
  int32_t first = 0;
  const std::vector<zqCSO*> objects = zqCollectAll(element, zqAllTypes);
  // Backwards, so that the kids of an element are dealt with before the element itself: one that
  // has lost them all is childless by then and goes as well, while one that still holds something
  // is skipped above the test of pages.
  for (auto at = objects.rbegin(); at != objects.rend(); ++at) {
    zqCSO* object = *at;
    if (object->FirstKid(true) != nullptr) continue;
    const int32_t page = object->IsOfType(zqAnyLeaf) ? PageIndexOf(*object) : -1;
    // Groupings without kids and leaves of an unknown page have -1 here and are deleted, too. With
    // leaves of the page indices 4 and 2 kept, the answer goes from 5 to 3.
    if (page < 0 || unloaded.Find(static_cast<uint32_t>(page)) == nullptr) {
      zqCSO::Delete(object, true);
    } else if (first == 0 || page + 1 < first) {
      first = page + 1;
    }
  }
  return first;
}

}  // namespace

// The records of one annotation share this owner. When the last of them goes and nobody has put
// the annotation back into a tree, it is deleted here.
zqDetachedAnnot::~zqDetachedAnnot() {
  if (!m_returned) delete m_annot;
}

// Digits and punctuation count as well; only spaces, no-break spaces and tabs do not. "No. 7" has
// four.
int32_t zqCountLetters(const zqCSO& object) {
  zqTmpStr<wchar_t> text = WideTextOf(object);
  return static_cast<int32_t>(std::count_if(text + 0, text + text.length(),
                                            [](wchar_t c) { return c != L' ' && c != 0xA0 && c != L'\t'; }));
}

zqRemoveStruct::zqRemoveStruct(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_changes[zqModifyDeleted] = zqAnyGrouping;
  SetProcessingOption(zqRunOnUserProperties | zqRunOnDifficult);
}

bool zqRemoveStruct::Process(zqCSO* root) {
  const zqPageWindow* window = zqSession::GetPageWindow();
  if (m_session == nullptr || window == nullptr) return SetError(zqStatusNoObject);
  switch (PassType()) {
    case zqPassStandardInitial:
    case zqPassTablePickerPage:
      // Annotations are detached even from a page with user properties, which otherwise keeps its
      // structure and leaves at the next line.
      if (!DetachAnnots(root)) return false;
      if ((window->m_properties & zqPageUserProperties) != 0) return true;
      [[fallthrough]];
    case zqPassFormInitial:
      // The order matters. Styles and texts are read while their containers still exist, and
      // RemovePageStructure deletes these. RestorePageOrder follows, as it moves objects only
      // among the kids of one parent, which the leaves have in common by then.
      return RemoveTextLineContainers(root) && GetContainerInformation(root) && RemovePageStructure(root) &&
             RestorePageOrder(root) && ModifyScanletData(root) && ModifyOtherOCRData(root) &&
             RemoveHiddenAnnots(root);
    case zqPassStandardReload:
    case zqPassFormReload:
      // A reloaded page keeps its structure, so only wrappers and hidden annotations go, and no
      // order has to be restored.
      return RemovePageContainers(root) && RemoveTextLineContainers(root) && RemoveAnnotContainers(root) &&
             RemoveHiddenAnnots(root);
    case zqPassStandardMirror:
    case zqPassFormMirror:
      return RemoveTextLineContainers(root) && RemovePageStructure(root) && RestorePageOrder(root);
    case zqPassFormFields:
    case zqPassFormOrder:
      return RemoveTextLineContainers(root) && RemovePageStructure(root) && RestorePageOrder(root) &&
             ModifyScanletData(root) && ModifyOtherOCRData(root);
    case zqPassStandardDocument:
    case zqPassTablePickerDoc:
    case zqPassFormDocument:
      return RemoveDocStructure(root) && zqCSO::CleanUpTree(root, true, true);
    default:
      return false;
  }
}

// Sets the error itself, so that callers only have to return false on null.
zqList* zqRemoveStruct::PageList(const char* name) {
  zqList* const list = OpenKeeperList(*this, zqKeeperPage, name);
  if (list == nullptr) SetError(zqStatusNoMemory);
  return list;
}

// --- Annotations

bool zqRemoveStruct::DetachAnnots(zqCSO* root) {
  constexpr int32_t kObjectsPerPing = 1000;
  if (root == nullptr) return false;
  const bool keep = (m_session->m_process.m_options & zqOptionNoAnnotOrder) == 0;
  // What somebody has typed onto a printed page shapes none of its columns, lines and tables.
  const bool typedToo = keep && PassType() == zqPassStandardInitial &&
                        (zqSession::GetPageWindow()->m_properties & zqPageUserProperties) == 0;
  uint32_t handled = 0;
  for (zqCSO* object : zqCollectAll(*root, zqTypeAnnot)) {
    auto* annot = static_cast<zqAnnot*>(object);
    const bool link = annot->m_kind == zqAnnotLink;
    // Hidden text is left in the tree, where RemoveHiddenAnnots finds it at the end of the same
    // pass.
    const bool typed = annot->m_kind == zqAnnotText && typedToo && !annot->m_hidden;
    if (!link && !typed && annot->m_kind != zqAnnotNote && annot->m_kind != zqAnnotCaret &&
        annot->m_kind != zqAnnotCircle)
      continue;
    if (++handled % kObjectsPerPing == 0 && !Ping()) return SetError(zqStatusCancelled);
    if (!annot->Remove()) return false;
    // Made only after the removal has succeeded: until then the tree owns the annotation, and a
    // second owner would delete it twice. Where nothing is kept, this is the sole share, and it
    // ends with this turn of the loop.
    const auto detached = std::make_shared<zqDetachedAnnot>(annot);
    if (!keep) continue;
    zqList* list = PageList(link ? kLinkAnnotsKeeper : typed ? kTypedTextsKeeper : kNoteAnnotsKeeper);
    if (list == nullptr) return false;
    // One record for each rectangle: a link that is broken over two lines has two records, which
    // share one annotation.
    for (const zqRect& rect : annot->GetOutline(zqPathVisible)->GetComplex()) {
      auto* data = new zqAnnotData;
      data->rect = rect;
      data->annot = detached;
      // The key holds the running number above the lowest four bits and the kind in them, so keys
      // stay distinct and ascending while kinds are below 16. The third record of kind 1 gets 3 *
      // 16 + 1 = 49.
      if (!list->Append((list->GetCount() + 1) * 16 + static_cast<uint32_t>(annot->m_kind), nullptr, data,
                        zqOwnedToo))
        return SetError(zqStatusNoMemory);
    }
  }
  return true;
}

bool zqRemoveStruct::RemoveHiddenAnnots(zqCSO* root) {
  for (zqCSO* object : zqCollectAll(*root, zqTypeAnnot)) {
    if (static_cast<zqAnnot*>(object)->m_hidden && !zqCSO::Delete(object, true)) return false;
  }
  return true;
}

bool zqRemoveStruct::RemoveAnnotContainers(zqCSO* root) {
  for (zqCSO* object : zqCollectAll(*root, zqTypeContainer)) {
    if (HasTag(object, {"Form", "Link", "Annot"}) && !zqDissolve(object, false)) return false;
  }
  return true;
}

// --- What old containers know

bool zqRemoveStruct::RemoveTextLineContainers(zqCSO* root) {
  for (zqCSO* object : zqCollectAll(*root, zqTypeContainer)) {
    const bool reversed = HasTag(object, {"ReversedChars"});
    if (!reversed && !HasTag(object, {"StyleSpan"})) continue;
    for (zqCSO* run : zqCollectAll(*object, zqTypeTextRun)) {
      if (reversed) {
        static_cast<zqTextRun*>(run)->m_reversedChars = true;
      } else {
        TakeOverStyle(static_cast<zqContainer&>(*object), static_cast<zqTextRun&>(*run));
      }
    }
    if (reversed && !zqDissolve(object, true)) return false;
  }
  return true;
}

bool zqRemoveStruct::GetContainerInformation(zqCSO* root) {
  if (root == nullptr) return false;
  zqDirectKeyData* told = nullptr;  // the last text for glyphs
  const zqCSO* toldBy = nullptr;
  for (zqCSO* object : zqCollectAll(*root, zqAnyContainer)) {
    auto* container = static_cast<zqContainer*>(object);
    // A replacement text may stand for glyphs in several containers, of which only the first
    // carries it. Silent ones that follow it directly are added to its record: a text told by a
    // container of three letters, with two silent siblings of one letter each, ends with five.
    // Kids of these containers do not break the row, since their previous sibling is another and
    // the record stays open.
    if (told != nullptr && container->Prev(true) == toldBy && SaysNothing(*container)) {
      told->rect.Enclose(container->m_visRect);
      told->letters += zqCountLetters(*container);
      toldBy = container;
      continue;
    }
    for (const zqDirectKey key : {zqKeyActualText, zqKeyAlternateText, zqKeyLanguage, zqKeyExpansion}) {
      if (!container->HasDirectKey(key)) continue;
      // Ordinary files name the language with every piece of content.
      if (key == zqKeyLanguage && container->m_nodeKind == VylNodeInline) continue;
      zqList* list = PageList(kDirectKeysKeeper);
      if (list == nullptr) return false;
      auto* data = new zqDirectKeyData;
      data->rect = container->m_visRect;
      data->key = key;
      data->text = container->GetDirectKey(key);
      data->letters = zqCountLetters(*container);
      if (!list->Append(list->GetCount() + 1, nullptr, data, zqOwnedToo)) return SetError(zqStatusNoMemory);
      // Only a replacement text is extended over later siblings; a language, an alternate text or
      // an expansion covers its own container alone.
      if (key != zqKeyActualText) continue;
      told = data;
      toldBy = container;
    }
    if (HasTag(container, {"PlacedGraphic"}) && HasMetadata(*container) && !KeepGraphicDescription(container))
      return false;
  }
  return true;
}

// Keeps a container with metadata for the image it describes: one inside it or, when it is empty,
// one in the object that follows. Which of the two applies is settled before the kids are moved
// out, as it also chooses the list.
bool zqRemoveStruct::KeepGraphicDescription(zqCSO* container) {
  const bool holds = container->FirstKid(true) != nullptr;
  zqCSO* image = holds ? container->FirstKid(true) : container->Next(true);
  if (image != nullptr && !image->IsOfType(zqTypeImage)) image = image->FirstDescendentOfType(zqTypeImage);
  // Without an image the container stays in the tree and is removed with the rest of the
  // structure.
  if (image == nullptr) return true;
  // The image may be cut or deleted before it is asked for.
  container->SetTempLong(image->m_origSerial);
  zqList* list = PageList(holds ? kPlacedGraphicDescKeeper : kPlacedGraphicNextKeeper);
  // The kids have to stay on the page, so they are moved out before the container leaves the tree
  // for the list, which owns it from then on.
  if (list == nullptr || !zqMoveKidsBefore(*container) || !container->Remove()) return false;
  return list->Append(list->GetCount() + 1, nullptr, container, zqOwned) || SetError(zqStatusNoMemory);
}

// --- The structure itself

bool zqRemoveStruct::RemovePageStructure(zqCSO* root) {
  if (PassType() == zqPassTablePickerPage && root->CheckOptionalContent(false)) return RemoveForTables(root);
  const std::vector<zqCSO*> containers = zqCollectAll(*root, zqAnyGrouping);
  // Without containers nothing is sorted either: the order of the kids stands as it is.
  if (containers.empty()) return true;
  if (!Ping(1, 4)) return SetError(zqStatusCancelled);

  std::vector<zqCSO*> leaves = zqCollectAll(*root, ~zqAnyGrouping);
  // Stable, so leaves that compare as equal keep their order in the tree. Appending them one by
  // one leaves the root's kids sorted: serials 7, 3, 5 end as 3, 5, 7.
  std::stable_sort(leaves.begin(), leaves.end(),
                   [](const zqCSO* a, const zqCSO* b) { return a->SerialNumberCompare(*b) < 0; });
  for (zqCSO* leaf : leaves) {
    if (!root->Append(leaf)) return false;
  }
  if (!Ping(2, 4)) return SetError(zqStatusCancelled);

  // From the last to the first, so that each is empty when its turn comes.
  uint32_t deleted = 0;
  for (auto at = containers.rbegin(); at != containers.rend(); ++at) {
    if (!zqCSO::Delete(*at, true)) return false;
    if (++deleted % 100 == 0 && !Ping()) return SetError(zqStatusCancelled);
  }
  return true;
}

/// A table may lie in one layer only, so containers that belong to a layer stay with what they hold.
bool zqRemoveStruct::RemoveForTables(zqCSO* root) {
  const std::vector<zqCSO*> containers = zqCollectAll(*root, zqAnyGrouping);
  for (auto at = containers.rbegin(); at != containers.rend(); ++at) {
    // Text lines go even when they belong to a layer. What is dissolved leaves its kids in the
    // tree, so layers further out keep their content.
    if (((*at)->IsOfType(zqTypeTextLine) || (*at)->m_ocId == 0) && !zqDissolve(*at, true)) return false;
  }
  return true;
}

// Walks the tree in depth and brings together siblings that the content links join but that do not
// stand side by side. Links to an object under another parent are ignored, so nothing changes its
// container.
bool zqRemoveStruct::RestorePageOrder(zqCSO* root) {
  // Each object is moved once at most, even when the chain is broken.
  size_t moves = zqCollectAll(*root, zqAllTypes).size();
  zqCSO* object = root->FirstKid(true);
  while (object != nullptr) {
    auto* next = static_cast<zqCSO*>(object->m_nextContent);
    // The count of moves is what ends a ring. If two siblings name each other as next, each move
    // calls for another; once the count is used up, links are ignored and the walk goes on through
    // the tree.
    if (next != nullptr && next->Parent() == object->Parent() && next != object->Next(true) && moves > 0) {
      if (!object->InsertAfter(next)) return false;
      --moves;
      object = next;
      continue;
    }
    if (zqCSO* kid = object->FirstKid(true)) {
      object = kid;
      continue;
    }
    while (object != root && object->Next(true) == nullptr) object = object->Parent();
    // The root ends the walk, even if it has siblings of its own.
    object = object != root ? object->Next(true) : nullptr;
  }
  return true;
}

// --- The document

bool zqRemoveStruct::RemovePageContainers(zqCSO* root) {
  for (zqCSO* kid : zqAllKids(*root)) {
    if (PageNumber(*kid) > 0 && !zqDissolve(kid, false)) return false;
  }
  return true;
}

// Puts the root's kids in the order of pages. Old elements remain only if they hold content of
// pages that failed to load; when there is no list of such pages, all of them are deleted.
bool zqRemoveStruct::RemoveDocStructure(zqCSO* root) {
  struct Kid {
    zqCSO* object;
    int32_t page;
    bool old;
  };
  zqList* unloaded = FindGlobalKeeperList(zqKeeperDoc, kFailedToLoadPagesKeeper);
  std::vector<Kid> kids;
  for (zqCSO* object : zqAllKids(*root)) {
    Kid kid{object, PageNumber(*object), false};
    if (kid.page == 0) {
      // The elements of the pages that have new ones.
      if (!Ping(1, 2)) return SetError(zqStatusCancelled);
      kid.old = true;
      if (unloaded != nullptr) kid.page = KeepUnloaded(*object, *unloaded);
      if (kid.page == 0) {
        if (!zqCSO::Delete(object, true)) return false;
        continue;
      }
    }
    kids.push_back(kid);
  }
  if (!Ping(2, 2)) return SetError(zqStatusCancelled);

  // An old element is placed by the first page it still serves. If that has index 2, its number is
  // 3, and it comes between the containers of pages 2 and 4. Equal numbers keep their order.
  std::stable_sort(kids.begin(), kids.end(), [](const Kid& a, const Kid& b) { return a.page < b.page; });
  // Everything is appended: inserting among the root's kids would have them all renumbered, page after page.
  for (const Kid& kid : kids) {
    kid.object->SetTempLong(kid.page, true);
    const bool stays = kid.old || RecognitionMode() == zqModeForm;
    // Old elements stay whole, and in form mode page containers do, too. Otherwise the kids of a
    // page container are moved to the root before the container is deleted, so that they outlive
    // it.
    if (stays ? !root->Append(kid.object)
              : !zqMoveKids(*kid.object, *root) || !zqCSO::Delete(kid.object, false))
      return false;
  }
  return true;
}
