#pragma once
#include <functional>
#include <list>
#include <memory>
#include <string>
#include <vector>

#include "headless/store.h"
#include "headless/texts.h"
#include "host/viewer_ui.h"

// The viewer without a screen: what a program or a test needs to run a plug-in's commands and see what they
// say.

struct HostMenuItemRec {
  std::string title, name;
  HostCallback execute = nullptr, enabled = nullptr, shown = nullptr;
  void* executeData = nullptr;
  const char* enabledData = nullptr;
  const char* shownData = nullptr;
  HostMenu menu = nullptr;
  int references = 1;
};

struct HostMenuRec {
  std::string name;
  std::vector<HostMenuItem> items;  ///< Each counts as a reference.
};

struct HostMenubarRec {
  std::list<HostMenuRec> menus;
};

/// A part of the screen, remembered only.
struct HostViewRec {
  struct Callback {
    HostCallback procedure;
    void* data;
  };
  HostView parent = nullptr;
  std::vector<Callback> whenDestroyed;
  HostLinkProc follow = nullptr;
  void* followData = nullptr;
  std::string location;  ///< What an HTML view shows.
  std::u16string text;
  bool visible = true, enabled = true, selected = false;
};

/// A panel as one document shows it.
struct HostPanelViewRec {
  HostViewDoc view = nullptr;
  const HostPanelHandler* handler = nullptr;
  HostViewRec frame;
  HostView content = nullptr;  ///< What the plug-in made inside the frame.
  void* data = nullptr;
  bool visible = false;
};

/// The pages of a document in the viewer: one at a time, a pixel to the point, from its top left corner.
struct HostPageViewRec {
  HostDoc doc = nullptr;
  std::int32_t page = 0, drawingPage = 0;
  std::int8_t zoom = 0;  ///< Or kHostZoomReflowed.
  std::int32_t scrolledDown = 0;
  std::vector<HostDeviceRect> highlights;  ///< Inverted, and not drawn anew since.
};

struct HostToolRec {
  const char* name;
};

/// A document in the viewer.
struct HostViewDocRec {
  HostDoc doc = nullptr;
  HostPageViewRec pages;
  bool ownsDoc = false;
  std::list<HostPanelViewRec> panels;
  HostAtom selectionServer = kHostNoAtom;
  void* selection = nullptr;
};

namespace headless {

/// The user at the screen, whom somebody has to stand in for.
class User {
 public:
  struct Message {
    std::int32_t icon;  ///< A HostAlertIcon.
    std::string title, text;
  };
  virtual ~User() = default;
  /// Answers the button pressed, from 1.
  virtual std::int32_t answer(const Message&) { return 1; }
  virtual void progress(std::int32_t percent, const std::string& text) {}
  /// A report is shown; the file lies there.
  virtual void report(const std::string& path) {}
  virtual bool canceled() { return false; }
};
/// Who is asked from now on. Null: nobody, which presses the first button.
void setUser(User*);
User& user();

/// Shows a document in the viewer and makes it the active one. Without a view commands have nothing to work
/// on.
HostViewDoc openView(HostDoc);
/// Ends the view with its panels; the plug-in forgets the document. Close the document afterwards.
void closeView(HostViewDoc);
HostViewDoc viewOf(HostDoc);
HostViewDoc activeView();
void notify(HostNotification, void* first, void* second = nullptr);

/// The menu item of that name, or null.
HostMenuItem menuItem(const std::string& name);
bool isShown(HostMenuItem);
bool isEnabled(HostMenuItem);
/// Chooses the item. False when it is disabled or its procedure failed.
bool choose(HostMenuItem);

/// The host has one menu item of its own, "VSEditor": how often it was chosen.
int editorOpenings();
/// "Hand" at first; "Tx", "CheckBox", "RadioButton" and "Sig" make form fields.
HostTool activeTool();

/// A batch command on its way over one document after another. It ends before the plug-in does.
class BatchSequence {
 public:
  /// Parameters may be null: the command's own. Throws std::runtime_error when no plug-in offers the
  /// command, or not for batches.
  explicit BatchSequence(const std::string& name, HostCab parameters = nullptr);
  ~BatchSequence();

  /// The document is changed, not saved. One that fails stops no other; once the user has canceled, none is
  /// begun.
  HostCommandStatus run(HostDoc);

  /// As the command holds them.
  std::unique_ptr<HostCabRec> parameters() const;
  /// Fills the store with the properties that it has keys for; an empty one with all.
  void askProperties(HostCabRec&) const;

 private:
  const HostCommandHandler& handler_;
  const std::unique_ptr<HostCommandRec> command_;
  bool canceled_ = false;
};

/// A sequence over one document.
HostCommandStatus runCommand(const std::string& name, HostDoc);

/// Follows a link in an HTML view, relative to what it shows. True when the plug-in took care of it.
bool follow(HostView, const std::string& link);
void destroyView(HostView);

/// Calls what asked to be called when nothing else is to be done.
void runIdleCalls();

void setPreference(const std::string& section, const std::string& key, const std::string& value);

// A plug-in never takes back its menu items, commands and panels. These end them, in this order, around its
// unload callback.
void closeAllViews();
void finishCommands();
void forgetMenus();
void forgetCommands();
void forgetPanels();
void forgetStrings();

}  // namespace headless
