#pragma once
#include "shell/dialogs/wrappers.h"
#include "shell/support/texts.h"

/// What dialogs need again and again: texts, lists and their selection, static texts that grow and shrink.
/// A null text counts as an empty one.
namespace WdgUtils {

bool IsWdgAvailable();

// Texts. The target is an IWdgDialog, IWdgItem, IWdgEntry or IWdgListEntry.
template <class Target>
void SetQXText(Target, HostText);
template <class Target>
void GetQXText(Target, HostText out);
/// The caller destroys it.
template <class Target>
HostText GetQXText(Target);
void SetDialogText(IWdgDialog, StrIDS);
void SetItemText(IWdgItem, StrIDS);

// Layout.
/// Gives the item the height that the text needs at its width.
void ResizeItemToFitText(IWdgItem, HostText);
/// Sets the text of a static item and moves what lies below it: down when it grows, and with moveUp also up.
/// An item without a text is hidden and gives up its room. ignoreIDs, which may be null, lists the items that
/// stay, up to a 0.
void SetTextAndResize(IWdgItem, HostText, const std::int32_t* ignoreIDs, bool moveUp, bool growDialog);
GuxItemRef GuxItemGetRoot(GuxItemRef);

// Filling lists. These answer the new entry, null for a null item.
/// In alphabetical order, behind equal texts.
IWdgEntry InsertStringToItemList(IWdgItem, HostText, bool select, std::int32_t entryID);
IWdgEntry InsertStringToItemList(IWdgItem, StrIDS, bool select, std::int32_t entryID);
IWdgEntry InsertStringToItemList(IWdgItem, const std::uint16_t* units, bool select, std::int32_t entryID);
/// At the end.
IWdgEntry AddStringToItemList(IWdgItem, HostText, bool select, std::int32_t entryID);
IWdgEntry AddStringToItemList(IWdgItem, StrIDS, bool select, std::int32_t entryID);
IWdgEntry AddStringToItemList(IWdgItem, const std::uint16_t* units, bool select, std::int32_t entryID);
IWdgListEntry AddStringToItemHierarchyList(IWdgHierarchyList, HostText, bool select, std::int32_t entryID);
void AddPictureToItem(IWdgEntry, std::int32_t pictureID, const char* pictureName);
void AddSeparatorToItemList(IWdgItem);
void RemoveAllEntries(IWdgItem);
void RemoveAllEntriesFromHierarchy(IWdgHierarchyList);

// The selection, whatever the kind of list: that of a popup is its active entry.
enum ListKind { kPopup = 1, kListBox = 2, kTextEditPopup = 3 };
ListKind GetItemListKind(IWdgItem);
IWdgEntry GetSelectedEntry(IWdgItem);
/// -1 when there is none.
std::int32_t GetIndexOfSelectedEntry(IWdgItem);
/// Without one, what the user typed into a text-edit popup; else out stays as it is.
void GetTextOfSelectedEntry(IWdgItem, HostText out);
void SetSelectedEntryByIndex(IWdgItem, std::int32_t index);
void SetSelectedEntryByText(IWdgItem, HostText);
void SelectAllEntries(IWdgItem, bool select);
/// Where only one entry may be selected, the others lose their selection.
void SmartSelect(IWdgEntry, bool select);
void SmartSelect(IWdgListEntry, bool select);

}  // namespace WdgUtils
