/*
 * Puts the commands into the host's menu and decides, when the host asks, which of them are
 * enabled. CreateMenuItems first fills the shared array of callbacks, since addItem reads from it,
 * and DestroyMenuCallbacks empties it again. Items carry a short text that comes back to
 * ComputeMenuItemEnabled, which chooses its tests by it. The tests that search the document work
 * within fixed limits and may settle for an answer before they have read it all.
 */
#include <cstring>
#include <utility>

#include "host/object_read.h"
#include "host/page_holder.h"
#include "host/tables.h"
#include "host/tagged.h"
#include "host/tools.h"
#include "host/viewer.h"
#include "shell/commands/menus.h"
#include "shell/commands/processed_docs.h"
#include "shell/shell_atoms.h"
#include "shell/support/texts.h"

namespace {

using namespace TGW_Atoms;

enum Callback { kEnabling, kTagging, kFinding, kOrdering, kCallbacks };
HostCallback callbacks[kCallbacks];

// An empty enabling text matches no special case, so such an item has to pass only the common
// tests: an open document, no reflow, and the right to save and modify.
struct Item {
  const char* name;
  StrIDS title;
  Callback execute;
  const char* enabling;
  bool hidden;
};
constexpr Item kItems[] = {
    {"Vantor:Tagwright", strID("IDS_MENU_PRO"), kTagging, "TGW", false},
    {"Vantor:FindsFormFields", strID("IDS_MENU_FORM"), kFinding, "FF", false},
    {"Vantor:AddFormFieldsToTags", strID("IDS_MENU_ORDER"), kOrdering, "AF", false},
    {"Vantor:OrderFormFields", strID("IDS_MENU_ORDER"), kOrdering, "", true},
    // These two only for a host with the table of features.
    {"Vantor:TagwrightCompare", strID("IDS_MENU_PRO"), kTagging, "", true},
    {"Vantor:FindsFormFieldsCompare", strID("IDS_MENU_FORM"), kFinding, "", true},
};
// Counts from the start of kItems, so an item for every host has to stand before the other two.
constexpr int kItemsOfEveryHost = 4;
constexpr std::int32_t kMenuEnd = 10000;

bool addItem(const Item& item, HostMenu menu, std::int32_t position) {
  char title[130] = "";
  mdGetString(item.title, title, sizeof title);
  const HostMenuItem made = HostMenuItemNew(title, item.name, nullptr, 0, 0, 0, nullptr, hostExtension);
  if (made == nullptr) return false;
  HostMenuItemSetExecuteProc(made, callbacks[item.execute],
                             reinterpret_cast<void*>(item.hidden ? kHiddenItem : 0));
  if (item.hidden) HostMenuItemSetProperty(made, callbacks[kEnabling], "false");
  HostMenuItemSetEnabledProc(made, callbacks[kEnabling], item.enabling);
  HostMenuAddItem(menu, made, position);
  HostMenuItemRelease(made);
  return true;
}

ObxObj catalogue(HostDoc document) { return HostObjDocGetRoot(HostDocGetObjDoc(document)); }

/// The value under the key when both are of the right kind.
bool get(ObxObj dict, HostAtom key, HostObjKind kind, ObxObj* out) {
  // On false, out may be untouched or hold a value of the wrong kind, so it is to be used only
  // after true.
  if (!hostIs(dict, kHostDict)) return false;
  *out = HostDictGet(dict, key);
  return hostIs(*out, kind);
}

bool isTagged(HostDoc document) { return hostSaysTagged(document) && hostHasTags(document); }

// The host asks whenever it draws a menu, and files may hold trees without an end.
constexpr int kMostFields = 100, kMostPages = 100, kMostDepth = 100, kMostVisits = 10000;

// One walk is shared by the whole search, so its limits hold for all branches together. visits
// counts the nodes entered, fields those without Kids.
struct FieldWalk {
  int fields = 0, visits = 0;
  bool ended() const { return fields >= kMostFields || visits >= kMostVisits; }
};

// A dictionary without an array of Kids counts as a field, and it is solitary when it has no
// Parent. The depth limit ends a chain that runs in a circle, the visits a tree that keeps
// branching.
bool FindSolitaryField(ObxObj field, FieldWalk& walk, int depth) {
  ++walk.visits;
  if (depth > kMostDepth || !hostIs(field, kHostDict)) return false;
  ObxObj kids;
  if (!get(field, Kids_K, kHostArray, &kids)) {
    ++walk.fields;
    return !HostDictKnown(field, Parent_K);
  }
  for (std::int32_t i = 0; i < HostArrayGetLength(kids) && !walk.ended(); ++i)
    if (FindSolitaryField(HostArrayGet(kids, i), walk, depth + 1)) return true;
  return false;
}

bool haveFonts(ObxObj resources) {
  ObxObj fonts;
  return get(resources, Font_K, kHostDict, &fonts);
}

/// Some programs draw a whole page as one form, which has the fonts then.
bool haveFormWithFonts(ObxObj resources) {
  ObxObj objects;
  if (!get(resources, XObject_K, kHostDict, &objects)) return false;
  // The enumeration goes on while the callback answers 1, so it ends with 0 as soon as one stream
  // has fonts in its own resources. Forms inside that form are not searched.
  const auto isOther = [](ObxObj, ObxObj object, void*) -> HostBool {
    ObxObj own;
    return !hostIs(object, kHostStreamObj) || !get(HostStreamGetDict(object), Resources_K, kHostDict, &own) ||
           !haveFonts(own);
  };
  return HostObjEnum(objects, isOther, nullptr) == 0;
}

bool hasFonts(ObxObj page) {
  ObxObj resources;
  // Pages can inherit resources, so the search climbs the parents. The nearest Resources decide
  // alone, even when those further up have fonts.
  for (int depth = 0; depth <= kMostDepth && hostIs(page, kHostDict);
       ++depth, page = HostDictGet(page, Parent_K))
    if (get(page, Resources_K, kHostDict, &resources))
      return haveFonts(resources) || haveFormWithFonts(resources);
  return false;
}

}  // namespace

void CreateMenuItems() {
  const HostMenubar bar = HostAppGetMenubar();
  const HostMenuItem group = HostMenubarFindItem(bar, "endAccCheckGroup");
  HostMenu menu = nullptr;
  std::int32_t position = kMenuEnd;
  if (group != nullptr) {
    menu = HostMenuItemGetParentMenu(group);
    position = HostMenuGetItemIndex(menu, group) + 1;
  } else {
    menu = HostMenubarFindMenu(bar, "Accessibility");
    if (menu == nullptr) menu = HostMenubarFindMenu(bar, "Advanced");
  }
  if (menu == nullptr) return;

  callbacks[kEnabling] = hostCallback<ComputeMenuItemEnabled>();
  callbacks[kTagging] = hostCallback<TagwrightProc>();
  callbacks[kFinding] = hostCallback<FindFormFieldsProc>();
  callbacks[kOrdering] = hostCallback<OrderFormFieldsProc>();

  const int count = hostOffers<FeatureTable>(1) ? static_cast<int>(std::size(kItems)) : kItemsOfEveryHost;
  // Behind the group the position moves on only after an item was added, which keeps the order of
  // kItems; at the end of a menu it stays the same.
  for (int i = 0; i < count; ++i)
    if (addItem(kItems[i], menu, position) && group != nullptr) ++position;

  if (group != nullptr)
    HostMenuItemRelease(group);
  else
    HostMenuRelease(menu);
}

void DestroyMenuCallbacks() {
  // Each entry is cleared before its callback is destroyed, so a second call finds nothing to do.
  for (HostCallback& callback : callbacks)
    if (const HostCallback one = std::exchange(callback, nullptr)) HostCallbackDestroy(one);
}

HostBool ComputeMenuItemEnabled(const char* text) {
  const auto is = [text](const char* other) { return std::strcmp(text, other) == 0; };
  if (is("true")) return 1;
  if (is("false") || (HostReflowIsActive && HostReflowIsActive() != 0)) return 0;
  const HostViewDoc view = HostAppGetActiveDoc();
  if (view == nullptr) return 0;
  const HostPageView pages = HostViewDocGetPageView(view);
  if (pages != nullptr && HostPageViewGetZoom(pages) == kHostZoomReflowed) return 0;
  const HostDoc document = HostViewDocGetDoc(view);
  if (document == nullptr) return 0;

  const bool maySave = HostViewDocPermits(view, 1, kHostPermSave) == 1;
  const bool mayModify = HostViewDocPermits(view, 1, kHostPermModify) == 1;
  const bool mayMakeFields = HostViewDocPermits(view, 7, 2) == 1;
  if (!maySave || !mayModify) return 0;
  if (is("TGW")) return !isTagged(document);
  // The walk through the fields comes last, so it is spared when the document is untagged or
  // already in the list.
  if (is("AF")) return isTagged(document) && !IsOrderInTGWDocList(document) && HasSolitaryAnnots(document);
  if (is("FF")) return mayMakeFields && !IsDetectInTGWDocList(document) && HasFieldCandidates(document);
  return 1;
}

bool HasSolitaryAnnots(HostDoc document) {
  bool found = false;
  hostTry([&] {
    ObxObj form, fields;
    if (!get(catalogue(document), QuorForm_K, kHostDict, &form) || !get(form, Fields_K, kHostArray, &fields))
      return;
    FieldWalk walk;
    // The two limits answer differently: 100 fields mean yes even if each has a Parent, while
    // 10000 visits with fewer fields mean no unless a solitary one was found.
    for (std::int32_t i = 0; !found && i < HostArrayGetLength(fields) && walk.visits < kMostVisits; ++i)
      // A form so large is taken to have one.
      found = FindSolitaryField(HostArrayGet(fields, i), walk, 0) || walk.fields >= kMostFields;
  });
  return found;
}

bool HasFieldCandidates(HostDoc document) {
  bool found = false;
  hostTry([&] {
    const std::int32_t count = HostDocGetPageCount(document);
    // At index 99, the hundredth page, the answer is yes without a look at its fonts. A document
    // of 99 pages without fonts gets a no, as does one without pages.
    for (std::int32_t i = 0; i < count && !found; ++i) {
      const CSmartPDPage page(HostDocAcquirePage(document, i));
      // A document so long is taken to have one.
      found = i + 1 >= kMostPages || hasFonts(HostPageGetObj(page.page));
    }
  });
  return found;
}
