/*
 * Plays a dialog toolkit without a screen: plug-ins get tables of functions, called suites, whose
 * calls change plain records in memory. The desk owns dialogs and windows, a dialog its items, and
 * an item its lists with their entries, while plug-ins hold bare pointers. The send functions
 * deliver an event to the plug-in's procedure, or to a default that counts it when none is set.
 * runModal() takes steps from a script in place of a user. Dialogs, items and plain list entries
 * are destroyed by way of beginToDie(), which tells the plug-in before the memory goes.
 */
#include "headless/viewer/dialogs.h"

#include <algorithm>

#include "headless/calls.h"
#include "host/viewer_ui.h"

namespace headless {

namespace {

constexpr const char* kWhat = "a dialog's procedure";

// Stands before each first use of a pointer from a plug-in. It also serves for plain arguments
// such as rectangles and type names, where &of(type) gives the same pointer back once it is known
// not to be null.
template <class Record>
Record& of(Record* record) {
  if (record == nullptr) raise(kErrorArgument, "no such part of a dialog");
  return *record;
}

std::int32_t countOf(const auto& list) { return static_cast<std::int32_t>(list.size()); }

// Gives the size of the list when the record is not in it. Callers build on that: the size is also
// an index for which at() returns null. Just addresses are compared, so the pointer may lead to a
// record that is already gone.
template <class Record>
std::int32_t indexIn(const std::vector<std::unique_ptr<Record>>& list, const Record* one) {
  const auto found =
      std::find_if(list.begin(), list.end(), [&](const auto& other) { return other.get() == one; });
  return static_cast<std::int32_t>(found - list.begin());
}

// Frees the record, as the list owns it. A null or unknown pointer matches nothing and leaves the
// list as it is.
template <class Record>
void eraseFrom(std::vector<std::unique_ptr<Record>>& list, const Record* one) {
  std::erase_if(list, [&](const auto& other) { return other.get() == one; });
}

/// Null where there is none.
template <class Pointer>
auto at(const std::vector<Pointer>& list, std::int32_t index) {
  return index >= 0 && index < countOf(list) ? &*list[static_cast<std::size_t>(index)] : nullptr;
}

// An index outside the list appends: with 3 entries, 1 inserts before the second, while 3 or -1
// goes to the end. The records are held by pointer, so those already handed out stay valid when
// the vector shifts or grows.
template <class List>
auto insertEntry(List* list, std::int32_t index) {
  auto& entries = of(list).entries;
  // The expression inside decltype is not evaluated, so entries[0] does no harm in an empty list;
  // it just names the record type.
  auto entry = std::make_unique<std::remove_reference_t<decltype(*entries[0])>>();
  entry->list = list;
  const auto place = index >= 0 && index < countOf(entries) ? entries.begin() + index : entries.end();
  return entries.insert(place, std::move(entry))->get();
}

// What all kinds of widgets do alike.

WidgetProcs& procsOf(auto* widget) { return of(widget).procs; }
// An entry has no procedures of its own but uses those of its list, so a procedure set on the list
// holds for all its entries, present and later.
WidgetProcs& procsOf(WdgEntryRef entry) { return of(entry).list->procs; }

/// The operations that write and read one field.
template <class Ref, auto Field, class Value>
void set(Ref widget, Value value) {
  of(widget).*Field = value;
}
template <class Ref, auto Field, class Value>
Value get(Ref widget) {
  return of(widget).*Field;
}
template <class Ref, HostCallback WidgetProcs::*Which>
void setProc(Ref widget, HostCallback procedure) {
  procsOf(widget).*Which = procedure;
}

// The text is cleared first, so null units leave it empty. Otherwise units are taken up to the
// closing zero.
template <class Ref>
void setText(Ref widget, const std::uint16_t* units) {
  of(widget).text.clear();
  for (; units != nullptr && *units != 0; ++units) widget->text += static_cast<char16_t>(*units);
}
// The room includes the closing zero: "Hello" with a room of 4 gives "Hel" and a zero. copy_n
// returns the place behind the last unit, and that is where the zero goes. With a room of 0 or
// less nothing is written.
template <class Ref>
void getText(Ref widget, std::uint16_t* out, std::int32_t room) {
  if (room > 0) *std::copy_n(of(widget).text.begin(), std::min(room - 1, countOf(of(widget).text)), out) = 0;
}
// Without the closing zero, so getText needs a room of one more for the whole text.
template <class Ref>
std::int32_t textLength(Ref widget) {
  return countOf(of(widget).text);
}
template <class Ref>
void setBounds(Ref widget, const WdgRect* bounds) {
  of(widget).bounds = of(bounds);
}
template <class Ref>
void getBounds(Ref widget, WdgRect* out) {
  of(out) = of(widget).bounds;
}

// Draws nothing. The count shows that an event reached the default, either because no procedure
// was set or because the plug-in's procedure passed it on.
template <class Ref>
void defaultDraw(Ref widget, WdgDrawerRef) {
  ++of(widget).defaultEvents;
}
template <class Ref>
std::int32_t defaultTrack(Ref widget, WdgTrackerRef) {
  ++of(widget).defaultEvents;
  return 1;
}
// Where a dialog comes to its end: a user change of the OK or Cancel item puts its id into
// endedBy, which runModal() checks between steps. A plug-in with its own notify procedure has to
// pass the event on to this default, or the dialog stays open.
template <class Ref>
void defaultNotify(Ref widget, WdgNotifierRef notifier) {
  ++of(widget).defaultEvents;
  // Resolved at compile time, since the other kinds of widgets need not have the fields used here.
  if constexpr (std::is_same_v<Ref, WdgItemRef>) {
    if (of(notifier).type == kWdgUserChanged && (widget->id == kWdgOKItem || widget->id == kWdgCancelItem))
      widget->dialog->endedBy = widget->id;
  }
}

/// Tells the plug-in; false when the widget is on its way out already.
template <class Ref>
bool beginToDie(Ref widget) {
  // The mark is set before the plug-in is called, because its destroy procedure may ask for the
  // same widget to be destroyed again. That inner call returns false and frees nothing, so the
  // widget stays whole until the outer call is done.
  if (std::exchange(of(widget).dying, true)) return false;
  callBack<void>(kWhat, procsOf(widget).destroy, widget);
  return true;
}

void destroyEntry(WdgEntryRef entry) {
  if (!beginToDie(entry)) return;
  // The list must not keep a pointer to an entry that is about to be freed.
  if (entry->list->active == entry) entry->list->active = nullptr;
  eraseFrom(entry->list->entries, entry);
}

// Order matters: the item's own procedure is called first, then its entries go, then its children
// are handed on, and the memory is freed last.
void destroyItem(WdgItemRef item) {
  if (!beginToDie(item)) return;
  // Goes from the back, so a removal does not shift the entries still to come. A plug-in may
  // remove others from within its procedure; at() then gives null for an index that no longer
  // exists, and the loop passes over it.
  for (std::int32_t i = countOf(item->list.entries); i-- > 0;)
    if (const WdgEntryRef entry = at(item->list.entries, i)) destroyEntry(entry);
  // Children outlive their parent and move up to the next level. If A holds B and B holds C,
  // destroying B leaves C under A.
  for (const auto& other : item->dialog->items)
    if (other->parent == item) other->parent = item->parent;
  eraseFrom(item->dialog->items, item);
}

// Works like destroyItem, one level up: the dialog's procedure first, then the items from last to
// first. The final line frees the dialog, so its pointer is dead from then on.
void destroyDialog(WdgDialogRef dialog) {
  if (!beginToDie(dialog)) return;
  for (std::int32_t i = countOf(dialog->items); i-- > 0;)
    if (const WdgItemRef item = at(dialog->items, i)) destroyItem(item);
  eraseFrom(dialogDesk().dialogs, dialog);
}

// Dialogs.

std::int32_t runModal(WdgDialogRef dialog) {
  // Runs the script until a step ends the dialog or no step is left. endedBy is reset first, so
  // the dialog can be shown again. Steps that remain after the end stay in the script for the next
  // showing.
  of(dialog).visible = true;
  dialog->endedBy = 0;
  while (dialog->endedBy == 0 && !dialog->script.empty()) {
    // The step is taken out of the script before it runs, because it may add steps or destroy the
    // dialog, and the script along with it.
    const auto step = std::move(dialog->script.front());
    dialog->script.pop_front();
    step();
    // The step may have destroyed the dialog. This looks for its address on the desk without
    // reading the record, and if it is gone, returns before the loop touches it again.
    if (indexIn(dialogDesk().dialogs, dialog) == countOf(dialogDesk().dialogs)) return kWdgCancelItem;
  }
  dialog->visible = false;
  // A script that runs out without ending the dialog counts as Cancel.
  return dialog->endedBy != 0 ? dialog->endedBy : kWdgCancelItem;
}

// Keeps width and height: bounds of 10, 20, 110, 70 moved to 0, 0 become 0, 0, 100, 50. Unlike the
// suite's WdgDialogSetBounds it sends no notification.
void moveDialog(WdgDialogRef dialog, std::int32_t left, std::int32_t top) {
  const WdgRect old = of(dialog).bounds;
  dialog->bounds = {left, top, left + old.right - old.left, top + old.bottom - old.top};
}

// kWdgFirstItem matches whatever item comes first. If two items share an id, the one added earlier
// is found; an unknown id gives null.
WdgItemRef itemOf(WdgDialogRef dialog, std::int32_t id) {
  for (const auto& item : of(dialog).items)
    if (id == kWdgFirstItem || item->id == id) return item.get();
  return nullptr;
}

// The provided functions have to match the signatures of the suite's slots, and for that the
// templates are instantiated with Ref and the field types. WdgDialogGetWindow returns the dialog
// itself as its window.
HostTable dialogSuite() {
  using Ref = WdgDialogRef;
  return tableOf<WdgDialogSuite>()
      .provide(WdgDialogDisplayAsModal, runModal)
      .provide(WdgDialogDestroy, destroyDialog)
      .provide(WdgDialogSetDrawProc, setProc<Ref, &WidgetProcs::draw>)
      .provide(WdgDialogSetTrackProc, setProc<Ref, &WidgetProcs::track>)
      .provide(WdgDialogSetNotifyProc, setProc<Ref, &WidgetProcs::notify>)
      .provide(WdgDialogSetDestroyProc, setProc<Ref, &WidgetProcs::destroy>)
      .provide(WdgDialogDefaultDraw, defaultDraw<Ref>)
      .provide(WdgDialogDefaultTrack, defaultTrack<Ref>)
      .provide(WdgDialogDefaultNotify, defaultNotify<Ref>)
      .provide(WdgDialogSetUserData, set<Ref, &Widget::data, void*>)
      .provide(WdgDialogGetUserData, get<Ref, &Widget::data, void*>)
      .provide(WdgDialogGetWindow, [](Ref dialog) -> void* { return dialog; })
      .provide(WdgDialogGetStyle, get<Ref, &WdgDialogRec::style, std::int32_t>)
      .provide(WdgDialogShow, set<Ref, &WdgDialogRec::visible, HostBool>)
      .provide(WdgDialogSetBounds,
               [](Ref dialog, const WdgRect* bounds) {
                 // Stored before the event goes out, so a notify procedure that asks for the
                 // bounds gets the new ones.
                 setBounds(dialog, bounds);
                 sendNotify(dialog, kWdgBoundsChanged);
               })
      .provide(WdgDialogGetBounds, getBounds<Ref>)
      .provide(WdgDialogMove, moveDialog)
      .provide(WdgDialogSetText, setText<Ref>)
      .provide(WdgDialogGetText, getText<Ref>)
      .provide(WdgDialogGetTextLength, textLength<Ref>)
      .provide(WdgDialogGetItem, itemOf)
      .provide(WdgDialogGetNextItem,
               [](Ref dialog, WdgItemRef item) {
                 // The last item leads to the size of the list and an item of another dialog to
                 // one beyond it; at() turns both into null.
                 return at(of(dialog).items, indexIn(of(dialog).items, item) + 1);
               })
      .provide(WdgDialogSetUpdating, set<Ref, &WdgDialogRec::updating, HostBool>)
      .provide(WdgDialogIsUpdating, get<Ref, &WdgDialogRec::updating, HostBool>)
      .slots();
}

// Items.

WdgItemRef createItem(WdgDialogRef dialog, std::int32_t id, const char* type, const WdgRect* bounds,
                      HostCallback init, void* data, std::int32_t) {
  const WdgItemRef item = addItem(dialog, id, &of(type), of(bounds));
  // Set before init is called, so that init can read it through WdgItemGetUserData.
  item->data = data;
  if (callBack<std::int32_t>(kWhat, init, item) == 0) return item;
  destroyItem(item);
  return nullptr;
}

// Looks for the word anywhere in the type's name, so one name can match several words.
bool isA(WdgItemRef item, const char* word) { return of(item).type.find(word) != std::string::npos; }

HostTable itemSuite() {
  using Ref = WdgItemRef;
  return tableOf<WdgItemSuite>()
      .provide(WdgItemCreate, guarded<createItem>)
      .provide(WdgItemDestroy, destroyItem)
      .provide(WdgItemSetDrawProc, setProc<Ref, &WidgetProcs::draw>)
      .provide(WdgItemSetTrackProc, setProc<Ref, &WidgetProcs::track>)
      .provide(WdgItemSetNotifyProc, setProc<Ref, &WidgetProcs::notify>)
      .provide(WdgItemSetDestroyProc, setProc<Ref, &WidgetProcs::destroy>)
      .provide(WdgItemDefaultDraw, defaultDraw<Ref>)
      .provide(WdgItemDefaultTrack, defaultTrack<Ref>)
      .provide(WdgItemDefaultNotify, defaultNotify<Ref>)
      .provide(WdgItemSetUserData, set<Ref, &Widget::data, void*>)
      .provide(WdgItemGetUserData, get<Ref, &Widget::data, void*>)
      .provide(WdgItemGetID, get<Ref, &WdgItemRec::id, std::int32_t>)
      .provide(WdgItemGetDialog, get<Ref, &WdgItemRec::dialog, WdgDialogRef>)
      .provide(WdgItemGetList,
               [](Ref item) {
                 // "Hierarchy" is ruled out first, because a type name may contain both that word
                 // and "List". Such an item gives its hierarchy in the slot below and null here.
                 return !isA(item, "Hierarchy") && (isA(item, "List") || isA(item, "Popup")) ? &item->list
                                                                                             : nullptr;
               })
      .provide(WdgItemGetHierarchyList,
               [](Ref item) { return isA(item, "Hierarchy") ? &item->hierarchy : nullptr; })
      .provide(WdgItemGetType, [](Ref item) { return of(item).type.c_str(); })
      .provide(WdgItemAllowsSeveral, get<Ref, &WdgItemRec::allowsSeveral, HostBool>)
      .provide(WdgItemShow, set<Ref, &WdgItemRec::visible, HostBool>)
      .provide(WdgItemSetBounds, setBounds<Ref>)
      .provide(WdgItemGetBounds, getBounds<Ref>)
      .provide(WdgItemGetFont, [](Ref) { return 0; })
      .provide(WdgItemSetText, setText<Ref>)
      .provide(WdgItemGetText, getText<Ref>)
      .provide(WdgItemGetTextLength, textLength<Ref>)
      .slots();
}

// Lists.

std::vector<WdgEntryRef> selectedIn(WdgListRef list) {
  std::vector<WdgEntryRef> selected;
  for (const auto& entry : of(list).entries)
    if (entry->selected) selected.push_back(entry.get());
  return selected;
}

// Walks depth first: an entry comes before the selected ones below it, and those before its next
// neighbour. Entries below are visited even when the upper one is not selected. With A over B, and
// C after A, all selected, the result is A, B, C.
std::vector<WdgListEntryRef> selectedIn(WdgHierarchyListRef list) {
  std::vector<WdgListEntryRef> selected;
  for (const auto& entry : of(list).entries) {
    if (entry->selected) selected.push_back(entry.get());
    for (const WdgListEntryRef lower : selectedIn(&entry->below)) selected.push_back(lower);
  }
  return selected;
}

// The index for WdgListGetSelectedEntry counts among the selected entries: when entries 1 and 3 of
// a list are selected, index 1 gives entry 3.
HostTable listSuite() {
  using Ref = WdgListRef;
  return tableOf<WdgListSuite>()
      .provide(WdgListGetItem, get<Ref, &WdgListRec::item, WdgItemRef>)
      .provide(WdgListSetUserData, set<Ref, &WdgListRec::data, void*>)
      .provide(WdgListSetDrawProc, setProc<Ref, &WidgetProcs::draw>)
      .provide(WdgListSetTrackProc, setProc<Ref, &WidgetProcs::track>)
      .provide(WdgListSetNotifyProc, setProc<Ref, &WidgetProcs::notify>)
      .provide(WdgListSetDestroyProc, setProc<Ref, &WidgetProcs::destroy>)
      .provide(WdgListInsertEntry, insertEntry<WdgListRec>)
      .provide(WdgListRemoveEntry,
               [](Ref list, std::int32_t index) { destroyEntry(at(of(list).entries, index)); })
      .provide(WdgListGetEntry, [](Ref list, std::int32_t index) { return at(of(list).entries, index); })
      .provide(WdgListGetActiveEntry, get<Ref, &WdgListRec::active, WdgEntryRef>)
      .provide(WdgListGetSelectedEntry,
               [](Ref list, std::int32_t among) { return at(selectedIn(list), among); })
      .provide(WdgListCountEntries, [](Ref list) { return countOf(of(list).entries); })
      .provide(WdgListCountSelected, [](Ref list) { return countOf(selectedIn(list)); })
      .slots();
}

// Selection is kept in each entry, so several can be selected at once, while activity is one
// pointer in the list, so activating an entry takes the place of the one before.
HostTable entrySuite() {
  using Ref = WdgEntryRef;
  return tableOf<WdgEntrySuite>()
      .provide(WdgEntryCreate, [](WdgListRef list) { return insertEntry(list, kWdgListEnd); })
      .provide(WdgEntryDestroy, destroyEntry)
      .provide(WdgEntryDefaultDraw, defaultDraw<Ref>)
      .provide(WdgEntryDefaultTrack, defaultTrack<Ref>)
      .provide(WdgEntryDefaultNotify, defaultNotify<Ref>)
      .provide(WdgEntryGetIndex, [](Ref entry) { return indexIn(of(entry).list->entries, entry); })
      .provide(WdgEntryGetList, get<Ref, &WdgEntryRec::list, WdgListRef>)
      .provide(WdgEntrySetUserData, set<Ref, &Widget::data, void*>)
      .provide(WdgEntryGetUserData, get<Ref, &Widget::data, void*>)
      .provide(WdgEntrySelect, set<Ref, &WdgEntryRec::selected, HostBool>)
      .provide(WdgEntrySetID, set<Ref, &WdgEntryRec::id, std::int32_t>)
      .provide(WdgEntryActivate,
               [](Ref entry, HostBool on) { of(entry).list->active = on != 0 ? entry : nullptr; })
      .provide(WdgEntryMakeSeparator, set<Ref, &WdgEntryRec::separator, HostBool>)
      .provide(WdgEntrySetPicture,
               [](Ref entry, std::int32_t id, const char* name) {
                 of(entry).picture = id;
                 // A std::string cannot be built from null, so a missing name is stored as an
                 // empty one.
                 entry->pictureName = name != nullptr ? name : "";
               })
      .provide(WdgEntrySetText, setText<Ref>)
      .provide(WdgEntryGetText, getText<Ref>)
      .provide(WdgEntryGetTextLength, textLength<Ref>)
      .slots();
}

// Removal here erases the entry directly, together with everything below it, and calls no destroy
// procedure. An index outside the list removes nothing. WdgHierarchyListCountEntries counts one
// level, but WdgHierarchyListCountSelected also counts the levels below.
HostTable hierarchySuite() {
  using Ref = WdgHierarchyListRef;
  return tableOf<WdgHierarchyListSuite>()
      .provide(WdgHierarchyListGetItem, get<Ref, &WdgHierarchyListRec::item, WdgItemRef>)
      .provide(WdgHierarchyListInsertEntry,
               [](Ref list, std::int32_t index) {
                 const WdgListEntryRef entry = insertEntry(list, index);
                 // The lower list is part of the entry. It gets the same item as the list above it
                 // and a way back up to its entry, which WdgHierarchyListGetParentEntry reads. The
                 // assignment also yields the entry to return.
                 entry->below.item = list->item;
                 return entry->below.parent = entry;
               })
      .provide(WdgHierarchyListRemoveEntry,
               [](Ref list, std::int32_t index) { eraseFrom(of(list).entries, at(of(list).entries, index)); })
      .provide(WdgHierarchyListGetSelectedEntry,
               [](Ref list, std::int32_t among) { return at(selectedIn(list), among); })
      .provide(WdgHierarchyListCountEntries, [](Ref list) { return countOf(of(list).entries); })
      .provide(WdgHierarchyListCountSelected, [](Ref list) { return countOf(selectedIn(list)); })
      .provide(WdgHierarchyListGetParentEntry, get<Ref, &WdgHierarchyListRec::parent, WdgListEntryRef>)
      .slots();
}

HostTable listEntrySuite() {
  using Ref = WdgListEntryRef;
  return tableOf<WdgListEntrySuite>()
      .provide(WdgListEntryGetList, get<Ref, &WdgListEntryRec::list, WdgHierarchyListRef>)
      .provide(WdgListEntrySelect, set<Ref, &WdgListEntryRec::selected, HostBool>)
      .provide(WdgListEntrySetID, set<Ref, &WdgListEntryRec::id, std::int32_t>)
      .provide(WdgListEntrySetText, setText<Ref>)
      .provide(WdgListEntryGetText, getText<Ref>)
      .provide(WdgListEntryGetTextLength, textLength<Ref>)
      .slots();
}

// Drawing and measuring.

std::int32_t textHeight(const std::uint16_t* units, std::int32_t width) {
  // At least one unit a line, so a width narrower than a character does not lead to a division by
  // zero.
  const std::int32_t perLine = std::max(width / kCharacterWidth, 1);
  std::int32_t length = 0;
  while ((&of(units))[length] != 0) ++length;
  return (length + perLine - 1) / perLine * kLineHeight;
}

// A drawer from WdgDrawerCreateMeasuring or WdgDrawerAcquireForWindow is allocated here and lives
// until the matching release. Drawing an image records just its size, in the order of the calls.
HostTable drawerSuite() {
  using Ref = WdgDrawerRef;
  return tableOf<WdgDrawerSuite>()
      .provide(WdgDrawerGetBounds, getBounds<Ref>)
      .provide(WdgDrawerSetBounds, setBounds<Ref>)
      .provide(WdgDrawerSetFont, [](Ref, std::int32_t) {})
      .provide(WdgDrawerCreateMeasuring, [](Ref, const WdgRect* bounds, std::int32_t,
                                            std::int32_t) { return new WdgDrawerRec{of(bounds)}; })
      .provide(WdgDrawerReleaseMeasuring, [](Ref drawer) { delete drawer; })
      .provide(WdgDrawerAcquireForWindow, [](void*) { return new WdgDrawerRec; })
      .provide(WdgDrawerReleaseForWindow, [](void*, Ref drawer) { delete drawer; })
      .provide(WdgDrawerDrawImage, [](Ref drawer, WdgImageRef image,
                                      const WdgPoint*) { of(drawer).images.push_back(of(image).size); })
      .provide(WdgDrawerGetTextHeight,
               [](Ref, const std::uint16_t* units, std::int16_t width) {
                 return static_cast<std::int16_t>(textHeight(units, width));
               })
      .slots();
}

// The drawer from WdgImageBeginDrawing is a part of the image: it ends with the image and must not
// be given to a release function of the drawer suite.
HostTable imageSuite() {
  using Ref = WdgImageRef;
  return tableOf<WdgImageSuite>()
      .provide(WdgImageCreateOffScreen,
               [](std::int32_t width, std::int32_t height, std::int32_t) {
                 // A width or height of 0 or less gives null instead of an image.
                 return width > 0 && height > 0 ? new WdgImageRec{{width, height}, {}} : nullptr;
               })
      .provide(WdgImageDestroy, [](Ref image) { delete image; })
      .provide(WdgImageGetWidth, [](Ref image) { return of(image).size.x; })
      .provide(WdgImageGetHeight, [](Ref image) { return of(image).size.y; })
      .provide(WdgImageBeginDrawing, [](Ref image) { return &of(image).drawer; })
      .provide(WdgImageEndDrawing, [](Ref) {})
      .slots();
}

// The toolkit.

constexpr std::int32_t kFrameKey = 2;

// The dialog keeps its items in one flat list, and the parent pointers make the tree. The root
// node has no item, so for it the items without a parent are found.
std::vector<GuxItemRef> childrenOf(const GuxVisualObjectRec& node) {
  std::vector<GuxItemRef> children;
  for (const auto& item : node.dialog->items)
    if (item->parent == node.item) children.push_back(&item->node);
  return children;
}

// Returns a reference, so that setFrame can read the old frame and write the new one in one step.
// A node without an item is the dialog's root and stands for the bounds of the dialog.
WdgRect& frameOf(GuxVisualObjectRef object, std::int32_t key) {
  if (key != kFrameKey) raise(kErrorArgument, "no such property");
  return of(object).item != nullptr ? object->item->bounds : object->dialog->bounds;
}

// Children move along with their parent but keep their size. If the left edge goes from 10 to 20
// and the top stays, across is 10 and down is 0, so a child at 12, 12, 20, 20 lands at 22, 12, 30,
// 20. A change of the right or bottom edge alone does not move them.
void setFrame(GuxVisualObjectRef object, std::int32_t key, const void* value) {
  const WdgRect frame = of(static_cast<const WdgRect*>(value)),
                old = std::exchange(frameOf(object, key), frame);
  const std::int32_t across = frame.left - old.left, down = frame.top - old.top;
  for (const GuxItemRef child : childrenOf(*object)) {
    const WdgRect own = child->item->bounds;
    const WdgRect moved{own.left + across, own.top + down, own.right + across, own.bottom + down};
    // The call goes through setFrame again, so that the child's own children move by the same
    // distance.
    setFrame(child, key, &moved);
  }
}

/// Keys are numbered from 1.
void getConstants(std::int32_t* out, std::int32_t, std::int32_t size) {
  for (std::int32_t i = 0; i < size / 4; ++i) out[i] = i + 1;
}

HostTable guxItemSuite() {
  using Ref = GuxItemRef;
  return tableOf<GuxItemSuite>()
      .provide(GuxItemGetVisualObject, [](Ref node, GuxVisualObjectRef* out) { of(out) = node; })
      .provide(GuxItemGetConstants, getConstants)
      .provide(GuxItemGetParent,
               [](Ref node, Ref* out) {
                 // The root has no parent and gives null. An item without a parent item lies
                 // directly under the root, so its answer is the dialog's root node.
                 const WdgItemRef item = of(node).item;
                 of(out) = item == nullptr           ? nullptr
                           : item->parent != nullptr ? &item->parent->node
                                                     : &node->dialog->root;
               })
      .provide(GuxItemCountChildren,
               [](Ref node, std::int32_t* out) { of(out) = countOf(childrenOf(of(node))); })
      .provide(GuxItemGetChild,
               [](Ref node, std::int32_t index, Ref* out) { of(out) = at(childrenOf(of(node)), index); })
      .provide(GuxItemGetTextHeight, [](Ref, const std::uint16_t* units, const std::int32_t* width,
                                        std::int32_t* out) { of(out) = textHeight(units, of(width)); })
      .slots();
}

// The property's value travels as an untyped pointer and is read and written as a WdgRect, which
// fits because frameOf raises for every key but the frame's.
HostTable visualObjectSuite() {
  return tableOf<GuxVisualObjectSuite>()
      .provide(GuxVisualObjectGetConstants, getConstants)
      .provide(GuxVisualObjectSetProperty, setFrame)
      .provide(GuxVisualObjectGetProperty,
               [](GuxVisualObjectRef object, std::int32_t key, void* out) {
                 of(static_cast<WdgRect*>(out)) = frameOf(object, key);
               })
      .slots();
}

// The way from node to item gives null for a dialog's root. The way back gives null unless the
// dialog is marked as onToolkit.
HostTable conversionSuite() {
  return tableOf<WdgGuxConversionSuite>()
      .provide(WdgItemOfGuxItem, [](GuxItemRef node) { return of(node).item; })
      .provide(GuxItemOfWdgItem,
               [](WdgItemRef item) { return of(item).dialog->onToolkit ? &item->node : nullptr; })
      .slots();
}

// Events, and the windows around dialogs.

HostTable notifierSuite() {
  return tableOf<WdgNotifierSuite>()
      .provide(WdgNotifierIsType,
               [](WdgNotifierRef notifier, const char* type) -> HostBool {
                 return of(notifier).type == &of(type);
               })
      .slots();
}

HostTable trackerSuite() {
  return tableOf<WdgTrackerSuite>()
      .provide(WdgTrackerGetAction, get<WdgTrackerRef, &WdgTrackerRec::action, std::int32_t>)
      .provide(WdgTrackerGetVirtualKey, get<WdgTrackerRef, &WdgTrackerRec::key, std::int16_t>)
      .slots();
}

/// A script puts its texts into the items at once; nothing is ever half typed.
HostTable hostSuite() {
  return tableOf<WdgHostSuite>().provide(WdgHostCommit, [] {}).slots();
}

// The dialog is required but not kept, so the window record has no link to it. The window belongs
// to the desk until HostWindowDestroy.
HostWindow newWindow(std::int32_t layer, std::uint32_t flags, void*, HostExtension, void* dialog) {
  if (dialog == nullptr) raise(kErrorArgument, "a window needs a dialog");
  return dialogDesk()
      .windows.emplace_back(std::make_unique<HostWindowRec>(HostWindowRec{layer, flags}))
      .get();
}

// Showing and hiding just set a flag. Help requests are collected on the desk in the order they
// come, with a null id stored as an empty one.
const TablePart<ViewerTable> windows(0x60000, [](auto& table) {
  table.provide(HostWindowNewForDialog, guarded<newWindow>)
      .provide(HostWindowDestroy, [](HostWindow window) { eraseFrom(dialogDesk().windows, window); })
      .provide(HostWindowShow, [](HostWindow window) { of(window).visible = true; })
      .provide(HostWindowHide, [](HostWindow window) { of(window).visible = false; })
      .provide(HostViewerOp357, [](HostWindow) {})
      .provide(HostViewerOp392, [](HostWindow) {})
      .provide(HostAppShowHelp,
               [](void*, const char* id) { dialogDesk().help.emplace_back(id != nullptr ? id : ""); });
});

// Begin and end have to come in pairs; a count other than 0 afterwards means that one of them is
// missing.
const TablePart<ViewerUITable> modality(0x60000, [](auto& table) {
  table.provide(HostDialogSuitesWereAcquired, [] {})
      .provide(HostDialogSuitesWillBeAcquired, [] {})
      .provide(HostDialogDidBegin, [](HostWindow, void*) { ++dialogDesk().modalDialogs; })
      .provide(HostDialogDidEnd, [](void*) { --dialogDesk().modalDialogs; });
});

const TablePart<SuiteTable> events(0x50000, [](auto& table) {
  table.provide(HostAppProcessEvents, [](void*) { ++dialogDesk().eventTurns; });
});

// Holds the function that fills the table rather than the table, so a suite is built when it is
// asked for.
struct Suite {
  std::string_view name;
  std::int32_t version;
  HostTable (*fill)();
};
// Takes name and version from the same tag, so the two cannot be mixed up in the list below.
template <class Tag>
constexpr Suite suite(HostTable (*fill)()) {
  return {Tag::name, Tag::version, fill};
}
constexpr Suite kSuites[] = {
    suite<WdgHostSuite>(hostSuite),           suite<WdgDialogSuite>(dialogSuite),
    suite<WdgItemSuite>(itemSuite),           suite<WdgListSuite>(listSuite),
    suite<WdgEntrySuite>(entrySuite),         suite<WdgHierarchyListSuite>(hierarchySuite),
    suite<WdgListEntrySuite>(listEntrySuite), suite<WdgNotifierSuite>(notifierSuite),
    suite<WdgTrackerSuite>(trackerSuite),     suite<WdgDrawerSuite>(drawerSuite),
    suite<WdgImageSuite>(imageSuite),         suite<WdgGuxConversionSuite>(conversionSuite),
    suite<GuxItemSuite>(guxItemSuite),        suite<GuxVisualObjectSuite>(visualObjectSuite),
};

}  // namespace

// Built on first use, so it is ready whichever caller comes first.
DialogDesk& dialogDesk() {
  static DialogDesk one;
  return one;
}

// A suite also answers for older versions: one of version 3 is found when 2 is asked for, but not
// when 4 is. An unknown name gives null.
HostTable findDialogSuite(std::string_view name, std::int32_t version) {
  for (const Suite& one : kSuites)
    if (one.name == name && one.version >= version) return one.fill();
  return nullptr;
}

// The desk owns the dialog. The root has to know it, because childrenOf and frameOf reach the
// items and bounds through that link. No procedure of the plug-in is called yet; that is left to
// startDialog.
WdgDialogRef newDialog(std::int32_t style, const WdgRect& bounds) {
  const WdgDialogRef dialog = dialogDesk().dialogs.emplace_back(std::make_unique<WdgDialogRec>()).get();
  dialog->style = style;
  dialog->bounds = bounds;
  return dialog->root.dialog = dialog;
}

// Ids are not checked for duplicates. The item belongs to the dialog, and its address stays the
// same as more are added, so the links set here remain valid.
WdgItemRef addItem(WdgDialogRef dialog, std::int32_t id, const std::string& type, const WdgRect& bounds) {
  const WdgItemRef item = of(dialog).items.emplace_back(std::make_unique<WdgItemRec>()).get();
  item->dialog = item->node.dialog = dialog;
  // Both lists and the node lie inside the item and point back to it, so that a plug-in holding
  // one of them can get to the item.
  item->list.item = item->hierarchy.item = item->node.item = item;
  item->id = id;
  item->type = type;
  item->bounds = bounds;
  return item;
}

// After false the dialog is already destroyed and the caller's pointer must not be used. The data
// is set before init runs, so that init can read it.
bool startDialog(WdgDialogRef dialog, HostCallback init, void* data) {
  dialog->data = data;
  if (callBack<std::int32_t>(kWhat, init, dialog) == 0) return true;
  destroyDialog(dialog);
  return false;
}

template <class Ref>
void sendDraw(Ref widget, WdgDrawerRec& drawer) {
  if (procsOf(widget).draw == nullptr) return defaultDraw(widget, &drawer);
  callBack<void>(kWhat, procsOf(widget).draw, widget, &drawer);
}

// The tracker is this function's own copy, so the pointer given to the plug-in is good just for
// the length of the call.
template <class Ref>
std::int32_t sendTrack(Ref widget, WdgTrackerRec tracker) {
  if (procsOf(widget).track == nullptr) return defaultTrack(widget, &tracker);
  return callBack<std::int32_t>(kWhat, procsOf(widget).track, widget, &tracker);
}

// The notifier lives on the stack for this one call. Nothing reads the widget after the callback,
// since the plug-in's procedure may have destroyed it.
template <class Ref>
void sendNotify(Ref widget, const char* type) {
  WdgNotifierRec notifier{type};
  if (procsOf(widget).notify == nullptr) return defaultNotify(widget, &notifier);
  callBack<void>(kWhat, procsOf(widget).notify, widget, &notifier);
}

// The send templates are defined in this source file, so other sources can link just to the
// instances named here. A new kind of widget needs its own lines.
template void sendDraw(WdgDialogRef, WdgDrawerRec&);
template void sendDraw(WdgItemRef, WdgDrawerRec&);
template void sendDraw(WdgEntryRef, WdgDrawerRec&);
template std::int32_t sendTrack(WdgDialogRef, WdgTrackerRec);
template std::int32_t sendTrack(WdgItemRef, WdgTrackerRec);
template std::int32_t sendTrack(WdgEntryRef, WdgTrackerRec);
template void sendNotify(WdgDialogRef, const char*);
template void sendNotify(WdgItemRef, const char*);
template void sendNotify(WdgEntryRef, const char*);

}  // namespace headless
