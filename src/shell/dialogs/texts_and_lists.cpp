#include <string_view>
#include <vector>

#include "host/frame.h"
#include "host/viewer_ui.h"
#include "shell/dialogs/wdg_utils.h"
#include "shell/support/host_text.h"

namespace WdgUtils {

namespace {

/// The three operations by which a target has a text.
template <class Set, class Get, class Length>
struct TextOps {
  Set set;
  Get get;
  Length length;
};
template <class... Ops>
TextOps<Ops...> Together(Ops... ops) {
  return {wdg(ops)...};
}
auto OpsOf(IWdgDialog) { return Together(WdgDialogSetText, WdgDialogGetText, WdgDialogGetTextLength); }
auto OpsOf(IWdgItem) { return Together(WdgItemSetText, WdgItemGetText, WdgItemGetTextLength); }
auto OpsOf(IWdgEntry) { return Together(WdgEntrySetText, WdgEntryGetText, WdgEntryGetTextLength); }
auto OpsOf(IWdgListEntry) {
  return Together(WdgListEntrySetText, WdgListEntryGetText, WdgListEntryGetTextLength);
}

CQXText TextOf(StrIDS id) { return CQXText::ofId(id); }

CQXText TextOf(const std::uint16_t* units) {
  CQXText text;
  if (units != nullptr) HostTextSetUnicode(text.text(), units, kHostUtf16Native);
  return text;
}

IWdgList ListOf(IWdgItem item) { return item != nullptr ? wdg(WdgItemGetList)(item) : nullptr; }

/// The index of the first entry whose text compares to the given one as wanted; the count when there is none.
template <class Wanted>
std::int32_t FindEntry(IWdgList list, HostText text, Wanted wanted) {
  const CQXText own;
  const std::int32_t count = WdgListCountEntries(list);
  for (std::int32_t index = 0; index < count; ++index) {
    GetQXText(WdgListGetEntry(list, index), own.text());
    if (wanted(HostTextCompare(own.text(), text))) return index;
  }
  return count;
}

IWdgEntry NewEntry(IWdgList list, std::int32_t index, HostText text, bool select, std::int32_t id) {
  if (list == nullptr) return nullptr;
  const IWdgEntry entry = WdgListInsertEntry(list, index);
  WdgEntrySetID(entry, id);
  SetQXText(entry, text);
  if (select) SmartSelect(entry, true);
  return entry;
}

}  // namespace

bool IsWdgAvailable() { return HostTableGet(HostAtomFromString(SuiteTable::name), 0x50000) != nullptr; }

// Texts.

template <class Target>
void SetQXText(Target target, HostText text) {
  constexpr std::uint16_t kEmpty = 0;
  if (text == nullptr) return OpsOf(target).set(target, &kEmpty);
  const CQXText prepared(text);
  HostTextPrepareForDialog(prepared.text());
  const std::uint16_t* const units = HostTextGetUnicode(prepared.text());
  OpsOf(target).set(target, units != nullptr ? units : &kEmpty);
}

template <class Target>
void GetQXText(Target target, HostText out) {
  HostTextMakeEmpty(out);
  const std::int32_t length = OpsOf(target).length(target);
  if (length <= 0) return;
  const std::int32_t error = hostTry([&] {
    std::vector<std::uint16_t> units(static_cast<std::size_t>(length) + 2);
    OpsOf(target).get(target, units.data(), length + 2);
    HostTextSetUnicode(out, units.data(), kHostUtf16Native);
  });
  if (error != 0) HostTextSetPDText(out, "");
}

template <class Target>
HostText GetQXText(Target target) {
  CQXText text;
  GetQXText(target, text.text());
  return text.detach();
}

template void SetQXText(IWdgDialog, HostText);
template void SetQXText(IWdgItem, HostText);
template void SetQXText(IWdgEntry, HostText);
template void SetQXText(IWdgListEntry, HostText);
template void GetQXText(IWdgDialog, HostText);
template void GetQXText(IWdgItem, HostText);
template void GetQXText(IWdgEntry, HostText);
template void GetQXText(IWdgListEntry, HostText);
template HostText GetQXText(IWdgDialog);
template HostText GetQXText(IWdgItem);
template HostText GetQXText(IWdgEntry);
template HostText GetQXText(IWdgListEntry);

void SetDialogText(IWdgDialog dialog, StrIDS id) {
  if (dialog != nullptr) SetQXText(dialog, TextOf(id).text());
}

void SetItemText(IWdgItem item, StrIDS id) {
  if (item != nullptr) SetQXText(item, TextOf(id).text());
}

// Filling lists.

IWdgEntry InsertStringToItemList(IWdgItem item, HostText text, bool select, std::int32_t entryID) {
  const IWdgList list = ListOf(item);
  const std::int32_t index = list != nullptr && text != nullptr
                                 ? FindEntry(list, text, [](std::int32_t order) { return order > 0; })
                                 : 0;
  return NewEntry(list, index, text, select, entryID);
}

IWdgEntry InsertStringToItemList(IWdgItem item, StrIDS id, bool select, std::int32_t entryID) {
  return InsertStringToItemList(item, TextOf(id).text(), select, entryID);
}

IWdgEntry InsertStringToItemList(IWdgItem item, const std::uint16_t* units, bool select,
                                 std::int32_t entryID) {
  return InsertStringToItemList(item, TextOf(units).text(), select, entryID);
}

IWdgEntry AddStringToItemList(IWdgItem item, HostText text, bool select, std::int32_t entryID) {
  return NewEntry(ListOf(item), kWdgListEnd, text, select, entryID);
}

IWdgEntry AddStringToItemList(IWdgItem item, StrIDS id, bool select, std::int32_t entryID) {
  return AddStringToItemList(item, TextOf(id).text(), select, entryID);
}

IWdgEntry AddStringToItemList(IWdgItem item, const std::uint16_t* units, bool select, std::int32_t entryID) {
  const IWdgEntry entry = NewEntry(ListOf(item), kWdgListEnd, nullptr, select, entryID);
  if (entry != nullptr && units != nullptr) WdgEntrySetText(entry, units);
  return entry;
}

IWdgListEntry AddStringToItemHierarchyList(IWdgHierarchyList list, HostText text, bool select,
                                           std::int32_t entryID) {
  if (list == nullptr) return nullptr;
  const IWdgListEntry entry = wdg(WdgHierarchyListInsertEntry)(list, kWdgListEnd);
  SetQXText(entry, text);
  WdgListEntrySetID(entry, entryID);
  if (select) SmartSelect(entry, true);
  return entry;
}

void AddPictureToItem(IWdgEntry entry, std::int32_t pictureID, const char* pictureName) {
  if (pictureID != 0 || pictureName != nullptr) wdg(WdgEntrySetPicture)(entry, pictureID, pictureName);
}

void AddSeparatorToItemList(IWdgItem item) {
  if (const IWdgList list = ListOf(item)) WdgEntryMakeSeparator(WdgListInsertEntry(list, kWdgListEnd), 1);
}

void RemoveAllEntries(IWdgItem item) {
  if (const IWdgList list = ListOf(item))
    for (std::int32_t left = WdgListCountEntries(list); left > 0; --left) WdgListRemoveEntry(list, 0);
  RemoveAllEntriesFromHierarchy(WdgItemGetHierarchyList(item));
}

void RemoveAllEntriesFromHierarchy(IWdgHierarchyList list) {
  if (list == nullptr) return;
  for (std::int32_t left = wdg(WdgHierarchyListCountEntries)(list); left > 0; --left)
    WdgHierarchyListRemoveEntry(list, 0);
}

// The selection.

ListKind GetItemListKind(IWdgItem item) {
  const std::string_view type = wdg(WdgItemGetType)(item);
  if (type == "Wdg List Box Type") return kListBox;
  return type == "Wdg Text Edit Popup Type" || type == "Wdg Text Edit Scrolling Popup Type" ? kTextEditPopup
                                                                                            : kPopup;
}

IWdgEntry GetSelectedEntry(IWdgItem item) {
  const IWdgList list = ListOf(item);
  if (list == nullptr) return nullptr;
  return GetItemListKind(item) == kListBox ? WdgListGetSelectedEntry(list, 0) : WdgListGetActiveEntry(list);
}

std::int32_t GetIndexOfSelectedEntry(IWdgItem item) {
  const IWdgEntry entry = GetSelectedEntry(item);
  return entry != nullptr ? WdgEntryGetIndex(entry) : -1;
}

void GetTextOfSelectedEntry(IWdgItem item, HostText out) {
  if (const IWdgEntry entry = GetSelectedEntry(item))
    GetQXText(entry, out);
  else if (GetItemListKind(item) == kTextEditPopup)
    GetQXText(item, out);
}

void SetSelectedEntryByIndex(IWdgItem item, std::int32_t index) {
  const IWdgList list = ListOf(item);
  const IWdgEntry entry = list != nullptr ? WdgListGetEntry(list, index) : nullptr;
  if (entry == nullptr) return;
  if (GetItemListKind(item) == kListBox)
    SmartSelect(entry, true);
  else
    WdgEntryActivate(entry, 1);
}

void SetSelectedEntryByText(IWdgItem item, HostText text) {
  const IWdgList list = ListOf(item);
  if (list == nullptr || text == nullptr) return;
  const std::int32_t index = FindEntry(list, text, [](std::int32_t order) { return order == 0; });
  if (index < WdgListCountEntries(list)) SetSelectedEntryByIndex(item, index);
}

void SelectAllEntries(IWdgItem item, bool select) {
  const IWdgList list = ListOf(item);
  for (std::int32_t i = 0; list != nullptr && i < WdgListCountEntries(list); ++i)
    WdgEntrySelect(WdgListGetEntry(list, i), select);
}

void SmartSelect(IWdgEntry entry, bool select) {
  const IWdgList list = wdg(WdgEntryGetList)(entry);
  if (select && !WdgItemAllowsSeveral(WdgListGetItem(list)))
    for (std::int32_t left = WdgListCountSelected(list); left > 0; --left)
      WdgEntrySelect(WdgListGetSelectedEntry(list, 0), 0);
  WdgEntrySelect(entry, select);
}

void SmartSelect(IWdgListEntry entry, bool select) {
  IWdgHierarchyList list = wdg(WdgListEntryGetList)(entry);
  if (select && !WdgItemAllowsSeveral(WdgHierarchyListGetItem(list))) {
    while (const IWdgListEntry parent = WdgHierarchyListGetParentEntry(list))
      list = WdgListEntryGetList(parent);
    for (std::int32_t left = WdgHierarchyListCountSelected(list); left > 0; --left)
      WdgListEntrySelect(WdgHierarchyListGetSelectedEntry(list, 0), 0);
  }
  WdgListEntrySelect(entry, select);
}

}  // namespace WdgUtils
