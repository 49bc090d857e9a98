/*
 * Declares the host's dialog procedures as typed constants, grouped by the suite they come from.
 * Each HostOp joins a suite struct with a procedure number and a signature. Control runs both
 * ways: the plug-in calls these operations on opaque handles, and the host calls back through a
 * HostCallback set on a dialog, item or list. Such a procedure receives little more than the
 * handle, so it finds its state through user data and its surroundings through operations that
 * lead from entry to list, item and dialog. Drawers for measuring, for windows and for images are
 * got and given back in pairs of calls.
 */
#pragma once
#include "host/viewer.h"

// The host's dialog manager (Wdg) and the toolkit that newer dialogs are built on (Gux). They come as suites:
// tables whose procedures count from 0, acquired by name through HostSuiteGetAccess.
//
// Texts are UTF-16 in machine order with a zero unit behind them; lengths and room count units. Dialogs,
// items and entries call back, with themselves as the first argument; a null callback means the default
// handling:
//
//   init      std::int32_t(self), 0 for success      draw      void(self, WdgDrawerRef)
//   track     std::int32_t(self, WdgTrackerRef)      notify    void(self, WdgNotifierRef)
//   destroy   void(self), in which destroying it again does nothing

using WdgDialogRef = struct WdgDialogRec*;
using WdgItemRef = struct WdgItemRec*;
using WdgListRef = struct WdgListRec*;
using WdgEntryRef = struct WdgEntryRec*;  ///< Of a list.
using WdgHierarchyListRef = struct WdgHierarchyListRec*;
using WdgListEntryRef = struct WdgListEntryRec*;  ///< Of a hierarchy list.
using WdgDrawerRef = struct WdgDrawerRec*;
using WdgImageRef = struct WdgImageRec*;
using WdgTrackerRef = struct WdgTrackerRec*;    ///< What the user does with mouse or keys.
using WdgNotifierRef = struct WdgNotifierRec*;  ///< What came of it.
using GuxItemRef = struct GuxItemRec*;
using GuxVisualObjectRef = struct GuxVisualObjectRec*;

using WdgRect = HostDeviceRect;
// Says where WdgDrawerDrawImage puts an image; no size goes with it.
struct WdgPoint {
  std::int32_t x, y;
};

// Ids of items.
inline constexpr std::int32_t kWdgFirstItem = -1, kWdgOKItem = 1, kWdgCancelItem = 2, kWdgHelpItem = 4;
/// The index at which an entry is appended.
inline constexpr std::int32_t kWdgListEnd = -1;
/// A tracker's action, and one of its keys.
inline constexpr std::int32_t kWdgKeyAction = -15;
// Has the 16-bit type that WdgTrackerGetVirtualKey answers, while kWdgKeyAction has the 32-bit
// type of WdgTrackerGetAction. The two numbers belong to different questions: ask for the action
// first, and for the key when the action is a key.
inline constexpr std::int16_t kWdgHelpKey = 14;

// Types of notifiers.
inline constexpr const char* kWdgUserChanged = "Wdg User Changed Notifier";
inline constexpr const char* kWdgBoundsChanged = "Wdg Bounds Changed Notifier";
inline constexpr const char* kWdgMovedByDrag = "Wdg Window Moved By Drag";

// A suite struct is never filled with data; it serves as a template argument whose static members
// describe the table. In each suite here top equals the highest procedure number declared for it,
// so a new operation with a higher number needs top raised too. Since numbers count from 0, a top
// of 21 spans 22 places.
struct WdgHostSuite {
  static constexpr const char* name = "Wdg Host Suite";
  static constexpr std::int32_t version = 6;
  static constexpr unsigned top = 21;
};
/// Ends the editing that is under way, so that the items hold what the user sees.
inline constexpr HostOp<WdgHostSuite, 21, void()> WdgHostCommit{};

// Number and signature of an operation are written by hand and the compiler cannot check them
// against the host: a wrong number calls another procedure with these arguments.
struct WdgDialogSuite {
  static constexpr const char* name = "Wdg Dialog Suite";
  static constexpr std::int32_t version = 9;
  static constexpr unsigned top = 94;
};
/// Answers the id of the item that ended it.
inline constexpr HostOp<WdgDialogSuite, 3, std::int32_t(WdgDialogRef)> WdgDialogDisplayAsModal{};
// The destroy procedure runs with the dialog's handle, so user data that it reads must still exist
// at this call.
inline constexpr HostOp<WdgDialogSuite, 4, void(WdgDialogRef)> WdgDialogDestroy{};
// Takes a HostCallback, not a function pointer: hostProc wraps the function so that no exception
// gets out, HostCallbackCreate turns that into the callback, and it must not be destroyed while
// the dialog can still call it.
inline constexpr HostOp<WdgDialogSuite, 5, void(WdgDialogRef, HostCallback)> WdgDialogSetDrawProc{};
// Setting a draw procedure replaces the default handling, so a procedure that just adds something
// calls this itself for the rest.
inline constexpr HostOp<WdgDialogSuite, 7, void(WdgDialogRef, WdgDrawerRef)> WdgDialogDefaultDraw{};
inline constexpr HostOp<WdgDialogSuite, 8, void(WdgDialogRef, HostCallback)> WdgDialogSetTrackProc{};
// Its result is what a track procedure should pass back for events that it does not handle itself.
inline constexpr HostOp<WdgDialogSuite, 10, std::int32_t(WdgDialogRef, WdgTrackerRef)>
    WdgDialogDefaultTrack{};
inline constexpr HostOp<WdgDialogSuite, 13, void(WdgDialogRef, HostCallback)> WdgDialogSetNotifyProc{};
// A notify procedure that leaves this out for a notifier also suppresses what the default would
// have done with it.
inline constexpr HostOp<WdgDialogSuite, 15, void(WdgDialogRef, WdgNotifierRef)> WdgDialogDefaultNotify{};
inline constexpr HostOp<WdgDialogSuite, 19, void(WdgDialogRef, HostCallback)> WdgDialogSetDestroyProc{};
// The pointer is untyped, so the setter and the procedures that read it have to agree on one type.
// Set it before a procedure that relies on it can be called.
inline constexpr HostOp<WdgDialogSuite, 23, void(WdgDialogRef, void*)> WdgDialogSetUserData{};
inline constexpr HostOp<WdgDialogSuite, 24, void*(WdgDialogRef)> WdgDialogGetUserData{};
/// The platform's own.
inline constexpr HostOp<WdgDialogSuite, 28, void*(WdgDialogRef)> WdgDialogGetWindow{};
inline constexpr HostOp<WdgDialogSuite, 30, std::int32_t(WdgDialogRef)> WdgDialogGetStyle{};
inline constexpr HostOp<WdgDialogSuite, 31, void(WdgDialogRef, HostBool)> WdgDialogShow{};
inline constexpr HostOp<WdgDialogSuite, 39, void(WdgDialogRef, const WdgRect*)> WdgDialogSetBounds{};
inline constexpr HostOp<WdgDialogSuite, 40, void(WdgDialogRef, WdgRect*)> WdgDialogGetBounds{};
// Takes the left and top edges alone, where WdgDialogSetBounds wants a whole rectangle.
inline constexpr HostOp<WdgDialogSuite, 41, void(WdgDialogRef, std::int32_t left, std::int32_t top)>
    WdgDialogMove{};
// std::uint16_t is a type apart from char16_t and wchar_t, so a text of either needs a cast. A
// character beyond the basic plane takes two units.
inline constexpr HostOp<WdgDialogSuite, 55, void(WdgDialogRef, const std::uint16_t*)> WdgDialogSetText{};
// Room counts units, not bytes: a text of 5 units needs 6 with its zero, which is 12 bytes, and
// the room to pass is 6.
inline constexpr HostOp<WdgDialogSuite, 57, void(WdgDialogRef, std::uint16_t*, std::int32_t room)>
    WdgDialogGetText{};
inline constexpr HostOp<WdgDialogSuite, 59, std::int32_t(WdgDialogRef)> WdgDialogGetTextLength{};
/// kWdgFirstItem: the first one.
inline constexpr HostOp<WdgDialogSuite, 72, WdgItemRef(WdgDialogRef, std::int32_t id)> WdgDialogGetItem{};
// Steps through the items: begin with WdgDialogGetItem and kWdgFirstItem, then hand in the item
// that was answered last.
inline constexpr HostOp<WdgDialogSuite, 75, WdgItemRef(WdgDialogRef, WdgItemRef)> WdgDialogGetNextItem{};
/// Whether changes show at once.
inline constexpr HostOp<WdgDialogSuite, 93, void(WdgDialogRef, HostBool)> WdgDialogSetUpdating{};
// Lets code that turns updating off put back the state it found. Turning it on regardless would
// end the quiet period of an outer caller too early.
inline constexpr HostOp<WdgDialogSuite, 94, HostBool(WdgDialogRef)> WdgDialogIsUpdating{};

// Items follow the dialog's pattern: a procedure set here replaces the default handling, which
// stays available through the matching Default operation.
struct WdgItemSuite {
  static constexpr const char* name = "Wdg Item Suite";
  static constexpr std::int32_t version = 9;
  static constexpr unsigned top = 131;
};
/// Null when the init procedure fails.
inline constexpr HostOp<WdgItemSuite, 0,
                        WdgItemRef(WdgDialogRef, std::int32_t id, const char* type, const WdgRect*,
                                   HostCallback init, void* data, std::int32_t options)>
    WdgItemCreate{};
inline constexpr HostOp<WdgItemSuite, 1, void(WdgItemRef)> WdgItemDestroy{};
inline constexpr HostOp<WdgItemSuite, 2, void(WdgItemRef, HostCallback)> WdgItemSetDrawProc{};
inline constexpr HostOp<WdgItemSuite, 4, void(WdgItemRef, WdgDrawerRef)> WdgItemDefaultDraw{};
inline constexpr HostOp<WdgItemSuite, 5, void(WdgItemRef, HostCallback)> WdgItemSetTrackProc{};
// Like the dialog's default, it answers a number that the item's own track procedure can return
// unchanged.
inline constexpr HostOp<WdgItemSuite, 7, std::int32_t(WdgItemRef, WdgTrackerRef)> WdgItemDefaultTrack{};
inline constexpr HostOp<WdgItemSuite, 10, void(WdgItemRef, HostCallback)> WdgItemSetNotifyProc{};
inline constexpr HostOp<WdgItemSuite, 12, void(WdgItemRef, WdgNotifierRef)> WdgItemDefaultNotify{};
inline constexpr HostOp<WdgItemSuite, 16, void(WdgItemRef, HostCallback)> WdgItemSetDestroyProc{};
inline constexpr HostOp<WdgItemSuite, 20, void(WdgItemRef, void*)> WdgItemSetUserData{};
inline constexpr HostOp<WdgItemSuite, 21, void*(WdgItemRef)> WdgItemGetUserData{};
// The same kind of id that WdgDialogGetItem takes and WdgDialogDisplayAsModal answers, for example
// kWdgOKItem.
inline constexpr HostOp<WdgItemSuite, 22, std::int32_t(WdgItemRef)> WdgItemGetID{};
// Leads an item's procedure, which is given the item alone, to the dialog and from there to other
// items.
inline constexpr HostOp<WdgItemSuite, 23, WdgDialogRef(WdgItemRef)> WdgItemGetDialog{};
/// Null for an item without one, like the hierarchy list.
inline constexpr HostOp<WdgItemSuite, 25, WdgListRef(WdgItemRef)> WdgItemGetList{};
// The type is a text, so compare its characters; comparing the pointers would say nothing
// reliable.
inline constexpr HostOp<WdgItemSuite, 30, const char*(WdgItemRef)> WdgItemGetType{};
/// Selected entries.
inline constexpr HostOp<WdgItemSuite, 32, HostBool(WdgItemRef)> WdgItemAllowsSeveral{};
inline constexpr HostOp<WdgItemSuite, 33, void(WdgItemRef, HostBool)> WdgItemShow{};
inline constexpr HostOp<WdgItemSuite, 43, void(WdgItemRef, const WdgRect*)> WdgItemSetBounds{};
inline constexpr HostOp<WdgItemSuite, 44, void(WdgItemRef, WdgRect*)> WdgItemGetBounds{};
inline constexpr HostOp<WdgItemSuite, 74, std::int32_t(WdgItemRef)> WdgItemGetFont{};
// Follows the dialog's rules for text: UTF-16 units with a zero behind them, and a buffer whose
// room counts that zero.
inline constexpr HostOp<WdgItemSuite, 76, void(WdgItemRef, const std::uint16_t*)> WdgItemSetText{};
inline constexpr HostOp<WdgItemSuite, 78, void(WdgItemRef, std::uint16_t*, std::int32_t room)>
    WdgItemGetText{};
inline constexpr HostOp<WdgItemSuite, 80, std::int32_t(WdgItemRef)> WdgItemGetTextLength{};
// The way to the list of a hierarchy item, for which WdgItemGetList answers null.
inline constexpr HostOp<WdgItemSuite, 131, WdgHierarchyListRef(WdgItemRef)> WdgItemGetHierarchyList{};

// Serves flat lists. WdgListRef and WdgHierarchyListRef are unrelated pointer types, so the
// compiler refuses to mix them up, and the same goes for the two kinds of entry.
struct WdgListSuite {
  static constexpr const char* name = "Wdg List Suite";
  static constexpr std::int32_t version = 4;
  static constexpr unsigned top = 30;
};
inline constexpr HostOp<WdgListSuite, 2, WdgItemRef(WdgListRef)> WdgListGetItem{};
inline constexpr HostOp<WdgListSuite, 3, void(WdgListRef, void*)> WdgListSetUserData{};
/// These four serve all its entries.
inline constexpr HostOp<WdgListSuite, 7, void(WdgListRef, HostCallback)> WdgListSetDrawProc{};
// The procedure gets the entry concerned, not the list; it can turn to WdgEntryDefaultTrack for
// what it does not handle and to WdgEntryGetIndex for the position.
inline constexpr HostOp<WdgListSuite, 9, void(WdgListRef, HostCallback)> WdgListSetTrackProc{};
inline constexpr HostOp<WdgListSuite, 11, void(WdgListRef, HostCallback)> WdgListSetNotifyProc{};
inline constexpr HostOp<WdgListSuite, 13, void(WdgListRef, HostCallback)> WdgListSetDestroyProc{};
// Takes kWdgListEnd to append. Inserting elsewhere moves the entries behind, so indices noted
// earlier no longer fit.
inline constexpr HostOp<WdgListSuite, 21, WdgEntryRef(WdgListRef, std::int32_t index)> WdgListInsertEntry{};
// Entries behind the removed one move up. To remove 2 and 5, take 5 first; after removing 2, the
// other would stand at 4.
inline constexpr HostOp<WdgListSuite, 22, void(WdgListRef, std::int32_t index)> WdgListRemoveEntry{};
/// Null where there is none, like the next two.
inline constexpr HostOp<WdgListSuite, 24, WdgEntryRef(WdgListRef, std::int32_t index)> WdgListGetEntry{};
inline constexpr HostOp<WdgListSuite, 27, WdgEntryRef(WdgListRef)> WdgListGetActiveEntry{};
// The number counts within the selection, not the list. With a single entry selected, it is the
// first of the selected ones wherever it stands.
inline constexpr HostOp<WdgListSuite, 28, WdgEntryRef(WdgListRef, std::int32_t among)>
    WdgListGetSelectedEntry{};
inline constexpr HostOp<WdgListSuite, 29, std::int32_t(WdgListRef)> WdgListCountEntries{};
inline constexpr HostOp<WdgListSuite, 30, std::int32_t(WdgListRef)> WdgListCountSelected{};

// An entry's appearance and behaviour come from procedures set on its list; the Default operations
// here are what those procedures fall back on.
struct WdgEntrySuite {
  static constexpr const char* name = "Wdg Entry Suite";
  static constexpr std::int32_t version = 6;
  static constexpr unsigned top = 50;
};
inline constexpr HostOp<WdgEntrySuite, 0, WdgEntryRef(WdgListRef)> WdgEntryCreate{};
inline constexpr HostOp<WdgEntrySuite, 1, void(WdgEntryRef)> WdgEntryDestroy{};
inline constexpr HostOp<WdgEntrySuite, 2, void(WdgEntryRef, WdgDrawerRef)> WdgEntryDefaultDraw{};
inline constexpr HostOp<WdgEntrySuite, 3, std::int32_t(WdgEntryRef, WdgTrackerRef)> WdgEntryDefaultTrack{};
inline constexpr HostOp<WdgEntrySuite, 4, void(WdgEntryRef, WdgNotifierRef)> WdgEntryDefaultNotify{};
// The position changes when entries before it are inserted or removed, so ask for it just before
// using it, as with WdgListRemoveEntry.
inline constexpr HostOp<WdgEntrySuite, 6, std::int32_t(WdgEntryRef)> WdgEntryGetIndex{};
// First step from an entry's procedure to its dialog: this list, then WdgListGetItem, then
// WdgItemGetDialog.
inline constexpr HostOp<WdgEntrySuite, 7, WdgListRef(WdgEntryRef)> WdgEntryGetList{};
inline constexpr HostOp<WdgEntrySuite, 10, void(WdgEntryRef, void*)> WdgEntrySetUserData{};
inline constexpr HostOp<WdgEntrySuite, 11, void*(WdgEntryRef)> WdgEntryGetUserData{};
inline constexpr HostOp<WdgEntrySuite, 12, void(WdgEntryRef, HostBool)> WdgEntrySelect{};
inline constexpr HostOp<WdgEntrySuite, 16, void(WdgEntryRef, std::int32_t)> WdgEntrySetID{};
// Belongs with WdgListGetActiveEntry, as WdgEntrySelect does with WdgListGetSelectedEntry; active
// and selected are separate states.
inline constexpr HostOp<WdgEntrySuite, 18, void(WdgEntryRef, HostBool)> WdgEntryActivate{};
inline constexpr HostOp<WdgEntrySuite, 22, void(WdgEntryRef, HostBool)> WdgEntryMakeSeparator{};
inline constexpr HostOp<WdgEntrySuite, 33, void(WdgEntryRef, std::int32_t id, const char* name)>
    WdgEntrySetPicture{};
inline constexpr HostOp<WdgEntrySuite, 46, void(WdgEntryRef, const std::uint16_t*)> WdgEntrySetText{};
inline constexpr HostOp<WdgEntrySuite, 48, void(WdgEntryRef, std::uint16_t*, std::int32_t room)>
    WdgEntryGetText{};
inline constexpr HostOp<WdgEntrySuite, 50, std::int32_t(WdgEntryRef)> WdgEntryGetTextLength{};

// A tree made of lists: an entry may have a list below it, and a list below the top has a parent
// entry. An index therefore means something only together with its list.
struct WdgHierarchyListSuite {
  static constexpr const char* name = "Wdg Hierarchy List Suite";
  static constexpr std::int32_t version = 5;
  static constexpr unsigned top = 54;
};
inline constexpr HostOp<WdgHierarchyListSuite, 2, WdgItemRef(WdgHierarchyListRef)> WdgHierarchyListGetItem{};
inline constexpr HostOp<WdgHierarchyListSuite, 38, WdgListEntryRef(WdgHierarchyListRef, std::int32_t index)>
    WdgHierarchyListInsertEntry{};
inline constexpr HostOp<WdgHierarchyListSuite, 39, void(WdgHierarchyListRef, std::int32_t index)>
    WdgHierarchyListRemoveEntry{};
/// Also in the lists below it, like the count of them.
inline constexpr HostOp<WdgHierarchyListSuite, 48, WdgListEntryRef(WdgHierarchyListRef, std::int32_t among)>
    WdgHierarchyListGetSelectedEntry{};
inline constexpr HostOp<WdgHierarchyListSuite, 50, std::int32_t(WdgHierarchyListRef)>
    WdgHierarchyListCountEntries{};
// Covers the lists below as well, so the result can exceed the number of selected entries in this
// list itself.
inline constexpr HostOp<WdgHierarchyListSuite, 52, std::int32_t(WdgHierarchyListRef)>
    WdgHierarchyListCountSelected{};
/// Null for the top list.
inline constexpr HostOp<WdgHierarchyListSuite, 54, WdgListEntryRef(WdgHierarchyListRef)>
    WdgHierarchyListGetParentEntry{};

struct WdgListEntrySuite {
  static constexpr const char* name = "Wdg List Entry Suite";
  static constexpr std::int32_t version = 4;
  static constexpr unsigned top = 55;
};
// A selected entry may sit in a nested list, so get its own list here before changing things by
// index. Alternating this with WdgHierarchyListGetParentEntry climbs the tree: from the third
// level that yields two parent entries, then null.
inline constexpr HostOp<WdgListEntrySuite, 4, WdgHierarchyListRef(WdgListEntryRef)> WdgListEntryGetList{};
inline constexpr HostOp<WdgListEntrySuite, 24, void(WdgListEntryRef, HostBool)> WdgListEntrySelect{};
inline constexpr HostOp<WdgListEntrySuite, 27, void(WdgListEntryRef, std::int32_t)> WdgListEntrySetID{};
inline constexpr HostOp<WdgListEntrySuite, 51, void(WdgListEntryRef, const std::uint16_t*)>
    WdgListEntrySetText{};
inline constexpr HostOp<WdgListEntrySuite, 53, void(WdgListEntryRef, std::uint16_t*, std::int32_t room)>
    WdgListEntryGetText{};
inline constexpr HostOp<WdgListEntrySuite, 55, std::int32_t(WdgListEntryRef)> WdgListEntryGetTextLength{};

struct WdgNotifierSuite {
  static constexpr const char* name = "Wdg Notifier Suite";
  static constexpr std::int32_t version = 2;
  static constexpr unsigned top = 2;
};
inline constexpr HostOp<WdgNotifierSuite, 2, HostBool(WdgNotifierRef, const char* type)> WdgNotifierIsType{};

// A track procedure receives its tracker as the second argument, and passes the same one on to the
// default handling.
struct WdgTrackerSuite {
  static constexpr const char* name = "Wdg Tracker Suite";
  static constexpr std::int32_t version = 1;
  static constexpr unsigned top = 9;
};
inline constexpr HostOp<WdgTrackerSuite, 1, std::int32_t(WdgTrackerRef)> WdgTrackerGetAction{};
inline constexpr HostOp<WdgTrackerSuite, 9, std::int16_t(WdgTrackerRef)> WdgTrackerGetVirtualKey{};

struct WdgDrawerSuite {
  static constexpr const char* name = "Wdg Drawer Suite";
  static constexpr std::int32_t version = 5;
  static constexpr unsigned top = 70;
};
inline constexpr HostOp<WdgDrawerSuite, 2, void(WdgDrawerRef, WdgRect*)> WdgDrawerGetBounds{};
inline constexpr HostOp<WdgDrawerSuite, 21, void(WdgDrawerRef, std::int32_t)> WdgDrawerSetFont{};
inline constexpr HostOp<WdgDrawerSuite, 27, void(WdgDrawerRef, const WdgRect*)> WdgDrawerSetBounds{};
// The window argument is a drawer, not the platform's window. The order is WdgDialogGetWindow,
// WdgDrawerAcquireForWindow, this, then WdgDrawerGetTextHeight on the result; afterwards release
// the measuring drawer first and the window's drawer last.
inline constexpr HostOp<WdgDrawerSuite, 59,
                        WdgDrawerRef(WdgDrawerRef window, const WdgRect*, std::int32_t font, std::int32_t)>
    WdgDrawerCreateMeasuring{};
inline constexpr HostOp<WdgDrawerSuite, 60, void(WdgDrawerRef)> WdgDrawerReleaseMeasuring{};
inline constexpr HostOp<WdgDrawerSuite, 61, void(WdgDrawerRef, WdgImageRef, const WdgPoint*)>
    WdgDrawerDrawImage{};
inline constexpr HostOp<WdgDrawerSuite, 63, WdgDrawerRef(void* window)> WdgDrawerAcquireForWindow{};
// Wants the window again along with the drawer, so keep both until the end.
inline constexpr HostOp<WdgDrawerSuite, 64, void(void* window, WdgDrawerRef)> WdgDrawerReleaseForWindow{};
/// Of the text wrapped to the width.
inline constexpr HostOp<WdgDrawerSuite, 70,
                        std::int16_t(WdgDrawerRef, const std::uint16_t*, std::int16_t width)>
    WdgDrawerGetTextHeight{};

// An off-screen image is created, drawn on through the drawer of WdgImageBeginDrawing, closed with
// WdgImageEndDrawing, shown by WdgDrawerDrawImage and finally destroyed. Check both the image and
// its drawer for null on the way.
struct WdgImageSuite {
  static constexpr const char* name = "Wdg Image Suite";
  static constexpr std::int32_t version = 2;
  static constexpr unsigned top = 15;
};
inline constexpr HostOp<WdgImageSuite, 1, void(WdgImageRef)> WdgImageDestroy{};
inline constexpr HostOp<WdgImageSuite, 2, std::int32_t(WdgImageRef)> WdgImageGetWidth{};
inline constexpr HostOp<WdgImageSuite, 3, std::int32_t(WdgImageRef)> WdgImageGetHeight{};
/// May answer null, like the making of an image.
inline constexpr HostOp<WdgImageSuite, 8, WdgDrawerRef(WdgImageRef)> WdgImageBeginDrawing{};
// Takes the image, not the drawer that the beginning answered.
inline constexpr HostOp<WdgImageSuite, 9, void(WdgImageRef)> WdgImageEndDrawing{};
inline constexpr HostOp<WdgImageSuite, 15,
                        WdgImageRef(std::int32_t width, std::int32_t height, std::int32_t options)>
    WdgImageCreateOffScreen{};

struct WdgGuxConversionSuite {
  static constexpr const char* name = "Wdg Gux Conversion Suite";
  static constexpr std::int32_t version = 2;
  static constexpr unsigned top = 1;
};
/// Null when there is none, both ways.
inline constexpr HostOp<WdgGuxConversionSuite, 0, WdgItemRef(GuxItemRef)> WdgItemOfGuxItem{};
// Crosses from a classic item to the newer toolkit; test for null before using the Gux operations
// on the result.
inline constexpr HostOp<WdgGuxConversionSuite, 1, GuxItemRef(WdgItemRef)> GuxItemOfWdgItem{};

// Operations of this suite return nothing and write their answers through pointers, so the caller
// supplies the variables.
struct GuxItemSuite {
  static constexpr const char* name = "Gux Item Suite";
  static constexpr std::int32_t version = 3;
  static constexpr unsigned top = 22;
};
inline constexpr HostOp<GuxItemSuite, 0, void(GuxItemRef, GuxVisualObjectRef*)> GuxItemGetVisualObject{};
/// Two words; the second is the key of an item's frame.
inline constexpr HostOp<GuxItemSuite, 2, void(std::int32_t* out, std::int32_t version, std::int32_t size)>
    GuxItemGetConstants{};
/// Null at the top.
inline constexpr HostOp<GuxItemSuite, 9, void(GuxItemRef, GuxItemRef*)> GuxItemGetParent{};
// Together with GuxItemGetChild this walks the tree downwards; GuxItemGetParent walks it upwards.
inline constexpr HostOp<GuxItemSuite, 12, void(GuxItemRef, std::int32_t*)> GuxItemCountChildren{};
inline constexpr HostOp<GuxItemSuite, 13, void(GuxItemRef, std::int32_t index, GuxItemRef*)>
    GuxItemGetChild{};
// Even the width is passed by address, and both measures are 32-bit, unlike those of
// WdgDrawerGetTextHeight.
inline constexpr HostOp<
    GuxItemSuite, 22, void(GuxItemRef, const std::uint16_t*, const std::int32_t* width, std::int32_t* height)>
    GuxItemGetTextHeight{};

struct GuxVisualObjectSuite {
  static constexpr const char* name = "Gux VisualObject Suite";
  static constexpr std::int32_t version = 1;
  static constexpr unsigned top = 5;
};
/// One word.
inline constexpr HostOp<GuxVisualObjectSuite, 0,
                        void(std::int32_t* out, std::int32_t version, std::int32_t size)>
    GuxVisualObjectGetConstants{};
// The value is untyped, so the compiler cannot tell whether what it points to suits the key. Keys
// come from the host's constants at run time, such as the frame key that GuxItemGetConstants fills
// in.
inline constexpr HostOp<GuxVisualObjectSuite, 1,
                        void(GuxVisualObjectRef, std::int32_t key, const void* value)>
    GuxVisualObjectSetProperty{};
// Writes through the pointer, so the variable behind it must have the type and size that belong to
// the key.
inline constexpr HostOp<GuxVisualObjectSuite, 5, void(GuxVisualObjectRef, std::int32_t key, void* value)>
    GuxVisualObjectGetProperty{};
