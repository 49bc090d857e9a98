#pragma once
#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "host/dialogs.h"

// Dialogs without a screen. They stand in memory, and what a user would do to them comes from a script.
// Nothing here outlives its dialog.

namespace headless {

struct WidgetProcs {
  HostCallback draw = nullptr, track = nullptr, notify = nullptr, destroy = nullptr;
};

/// What dialogs, items and entries have in common.
struct Widget {
  void* data = nullptr;
  std::u16string text;
  int defaultEvents = 0;  ///< That the host's own handling got.
  bool dying = false;
};

/// Every character is so many pixels wide and high.
inline constexpr std::int32_t kCharacterWidth = 8, kLineHeight = 16;

}  // namespace headless

struct WdgNotifierRec {
  std::string type;
};

struct WdgTrackerRec {
  std::int32_t action = 0;
  std::int16_t key = 0;
};

struct WdgDrawerRec {
  WdgRect bounds{};
  std::vector<WdgPoint> images = {};  ///< The sizes of those that were drawn with it.
};

struct WdgImageRec {
  WdgPoint size;
  WdgDrawerRec drawer;
};

struct WdgEntryRec : headless::Widget {
  WdgListRef list = nullptr;
  std::int32_t id = 0, picture = 0;
  std::string pictureName;
  bool selected = false, separator = false;
};

struct WdgListRec {
  WdgItemRef item = nullptr;
  void* data = nullptr;
  headless::WidgetProcs procs;  ///< Of its entries.
  std::vector<std::unique_ptr<WdgEntryRec>> entries;
  WdgEntryRef active = nullptr;
};

struct WdgHierarchyListRec {
  WdgItemRef item = nullptr;
  WdgListEntryRef parent = nullptr;
  std::vector<std::unique_ptr<WdgListEntryRec>> entries;
};

struct WdgListEntryRec : headless::Widget {
  WdgHierarchyListRef list = nullptr;
  WdgHierarchyListRec below;
  std::int32_t id = 0;
  bool selected = false;
};

/// A node of the toolkit's tree. The root stands for the dialog and has no item.
struct GuxVisualObjectRec {
  WdgDialogRef dialog = nullptr;
  WdgItemRef item = nullptr;
};
struct GuxItemRec : GuxVisualObjectRec {};

struct WdgItemRec : headless::Widget {
  WdgDialogRef dialog = nullptr;
  std::int32_t id = 0;
  std::string type;  ///< With "List" or "Popup" in it the item has a list, with "Hierarchy" a hierarchy list.
  WdgRect bounds{};
  bool visible = true, allowsSeveral = false;
  headless::WidgetProcs procs;
  WdgListRec list;
  WdgHierarchyListRec hierarchy;
  GuxItemRec node;
  WdgItemRef parent = nullptr;  ///< In the toolkit's tree.
};

struct WdgDialogRec : headless::Widget {
  std::int32_t style = 0;
  bool onToolkit = false;
  WdgRect bounds{};
  bool visible = false, updating = true;
  headless::WidgetProcs procs;
  std::vector<std::unique_ptr<WdgItemRec>> items;
  GuxItemRec root;

  /// What the user does while it is modal, until OK or Cancel ends that. When nothing is left, they cancel.
  std::deque<std::function<void()>> script;
  std::int32_t endedBy = 0;
};

/// The host's window around a dialog.
struct HostWindowRec {
  std::int32_t layer;
  std::uint32_t flags;
  bool visible = false;
};

namespace headless {

/// An empty dialog, as a description in a plug-in's resources would begin it. WdgDialogDestroy ends it.
WdgDialogRef newDialog(std::int32_t style, const WdgRect& bounds);
WdgItemRef addItem(WdgDialogRef, std::int32_t id, const std::string& type, const WdgRect& bounds);
/// Hands the dialog to the plug-in. False when its init procedure fails; the dialog is destroyed then.
bool startDialog(WdgDialogRef, HostCallback init, void* data);

// What happens to a dialog, an item or an entry.
template <class Ref>
void sendDraw(Ref, WdgDrawerRec&);
template <class Ref>
std::int32_t sendTrack(Ref, WdgTrackerRec);
template <class Ref>
void sendNotify(Ref, const char* type);

/// What the host keeps beside the dialogs.
struct DialogDesk {
  std::vector<std::unique_ptr<WdgDialogRec>> dialogs;
  std::vector<std::unique_ptr<HostWindowRec>> windows;
  int modalDialogs = 0;           ///< Begun and not yet ended.
  int eventTurns = 0;             ///< How often a plug-in let the host handle events.
  std::vector<std::string> help;  ///< The ids for which help was shown.
};
DialogDesk& dialogDesk();

/// The suite of that name if the host has it at the version or a later one, else null.
HostTable findDialogSuite(std::string_view name, std::int32_t version);

}  // namespace headless
