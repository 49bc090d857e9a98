#pragma once
#include "host/op.h"

// The application: menus, commands, messages, notifications, preferences and the views of documents.
// Procedures that the plug-in gives to the host are callbacks (HostCallbackCreate); their signatures stand
// beside the operations that take them. The data word comes back with every call.

struct HostDateTime;

struct ViewerTable {
  static constexpr const char* name = "QuorView";
  static constexpr unsigned top = 562;
};

template <unsigned Selector, class Signature>
using ViewerOp = HostOp<ViewerTable, Selector, Signature>;

using HostWindow = struct HostWindowRec*;          ///< The host's window around a dialog.
using HostIconBundle = struct HostIconBundleRec*;  ///< Pictures of one icon for several states.

/// What a job tells of its progress. Any procedure may be null.
struct HostProgressMonitor {
  std::int32_t size;
  void (*begin)(void* data);
  void (*end)(void* data);
  void (*setDuration)(std::int32_t, void* data);
  void (*setValue)(std::int32_t, void* data);
  void (*unused5)();
  void (*unused6)();
  void (*setText)(HostText, void* data);  ///< The caller destroys the text afterwards.
};

/// Not 0: stop.
using HostCancelProc = HostBool (*)(void* data);

/// Takes a message. The kind is a HostReportKind; the caller keeps the text.
using HostReportProc = void (*)(std::int16_t kind, std::int32_t, HostText, void*, void*, void* data);
enum HostReportKind : std::int16_t { kHostReportNotice = 0, kHostReportWarning = 1, kHostReportError = 2 };

/// A message to the user. Button titles may be null: the host's own for the button set.
struct HostAlertRecord {
  std::int32_t size;
  HostViewDoc owner;
  HostText title;
  std::int32_t icon;  ///< A HostAlertIcon.
  HostText message;
  std::int16_t unknown20;  ///< 0 or 1, as the next but one; nobody knows what for
  std::int16_t unused22;
  std::int16_t unknown24;
  std::int16_t unused26;
  HostText button1;
  void* unused32;
  HostText button2;
  void* unused40;
  HostText button3;
  void* unused48;
  void* unused52;
  void* unused56;
  std::int16_t buttons;
  void* unused64;
};
enum HostAlertIcon : std::int32_t { kHostAlertError = 1, kHostAlertWarning = 2, kHostAlertNotice = 3 };

/// How a plug-in carries out a batch command. Every entry is a callback; the plug-in keeps the record.
struct HostCommandHandler {
  std::int32_t size;
  HostCallback initialize;  ///< HostBool(); makes the default parameters. Called first.
  HostCallback terminate;   ///< void(); called last.
  HostCallback setUp;       ///< HostBool()
  HostCallback reset;       ///< HostBool(HostCommand); gives the command empty parameters.
  HostCallback slot5;       ///< void(); called when the last document is done.
  HostCallback setParams;  ///< HostBool(HostCommand, HostCab)
  HostCallback getParams;  ///< HostBool(HostCommand, HostCab out)
  HostCallback getProps;   ///< HostBool(HostCommand, HostCab out)
  HostCallback prepare;    ///< std::int32_t(HostCommand); answers a HostCommandStatus, like work.
  HostCallback work;       ///< Does the work on the document that HostCommandGetProps tells.
  HostCallback canceled;   ///< The next two are called like prepare, after the work on a document.
  HostCallback worked;
  HostCallback unused[5];
};
enum HostCommandStatus : std::int32_t {
  kHostCommandReady = 0,
  kHostCommandDone = 2,
  kHostCommandCanceled = 3,
  kHostCommandFailed = 4,
};

/// Who shows the selection of a document. Every entry but size is a callback.
struct HostSelectionServer {
  std::int32_t size;
  HostCallback getType;  ///< HostAtom()
  HostCallback getting;  ///< void(HostViewDoc, void* record, HostBool highlight)
  HostCallback unused12;
  HostCallback losing;  ///< void(HostViewDoc, void* record, HostBool highlight); frees the record.
  HostCallback unused20[16];
  HostCallback highlight;  ///< void(HostViewDoc, void* record)
  HostCallback unused88[11];
};

/// A rectangle on the screen.
struct HostDeviceRect {
  std::int32_t left, top, right, bottom;
};

/// Events of HostNotificationRegister; the callback is void(void* first, void* second, void* data).
enum HostNotification : std::int32_t {
  kHostDocChanged = 24,         ///< first: the HostDoc
  kHostPageChanged = 34,        ///< first: the HostPage
  kHostPageFieldsChanged = 36,  ///< first: the HostPage
  kHostPageFieldChanged = 39,   ///< second: the HostPage
  kHostDocClosing = 77,         ///< first: the HostDoc
  kHostShutdown = 116,
};

// Messages and progress.
/// Icon 0 to 3; up to three buttons; answers the button pressed, from 1.
inline constexpr ViewerOp<4, std::int32_t(const char* text, std::int32_t icon, const char* button1,
                                          const char* button2, const char* button3, HostBool sound)>
    HostAlert{};
/// The application's cancel procedure, or null when a job cannot be canceled.
inline constexpr ViewerOp<10, HostCancelProc(void** data)> HostAppGetCancelProc{};
inline constexpr ViewerOp<15, const HostProgressMonitor*(void** data)> HostAppGetProgressMonitor{};
inline constexpr ViewerOp<360, HostReportProc(void** data)> HostAppGetReportProc{};
/// Answers the button pressed: 1, 2 or 3.
inline constexpr ViewerOp<370, std::int32_t(const HostAlertRecord*)> HostAlertWithParams{};

// Documents and their views.
inline constexpr ViewerOp<12, HostViewDoc()> HostAppGetActiveDoc{};
inline constexpr ViewerOp<48, HostDoc(HostViewDoc)> HostViewDocGetDoc{};
/// The view's pages; null without a screen.
inline constexpr ViewerOp<49, HostPageView(HostViewDoc)> HostViewDocGetPageView{};
/// The view takes the record over until it calls the server's losing procedure.
inline constexpr ViewerOp<58, void(HostViewDoc, HostAtom server, void* record, HostBool highlight)>
    HostViewDocSetSelection{};
inline constexpr ViewerOp<60, void(HostViewDoc, HostBool highlight)> HostViewDocClearSelection{};
/// How the pages are fitted into the view; kHostZoomReflowed while they are reflowed.
inline constexpr ViewerOp<111, std::int8_t(HostPageView)> HostPageViewGetZoom{};
inline constexpr std::int8_t kHostZoomReflowed = 6;
inline constexpr ViewerOp<117, void(HostPageView, std::int32_t page)> HostPageViewShowPage{};
inline constexpr ViewerOp<221, HostBool(HostPageView, std::int32_t page)> HostPageViewHasOnScreen{};
/// Sets the page for drawing; answers the one before.
inline constexpr ViewerOp<222, std::int32_t(HostPageView, std::int32_t page)> HostPageViewSetDrawnPage{};
/// Null when the document has none.
inline constexpr ViewerOp<358, HostViewDoc(HostDoc)> HostDocGetViewDoc{};
inline constexpr ViewerOp<361, HostBool(HostPageView)> HostPageViewForbidsHighlight{};
/// 1 when the user may do the operation.
inline constexpr ViewerOp<387, std::int32_t(HostViewDoc, std::int32_t object, std::int32_t operation)>
    HostViewDocPermits{};
inline constexpr ViewerOp<405, void(const HostSelectionServer*)> HostSelectionServerRegister{};
inline constexpr ViewerOp<407,
                          void(HostPageView, const HostDeviceRect*, std::int32_t, std::int32_t, std::int32_t)>
    HostPageViewScrollToRect{};
inline constexpr ViewerOp<408, void(HostPageView, const HostDeviceRect*)> HostPageViewInvalidateRect{};
inline constexpr ViewerOp<409, void(HostPageView, const HostDeviceRect*, std::int32_t)>
    HostPageViewInvertRect{};
inline constexpr ViewerOp<413, void(HostPageView, const HostRect* page, HostDeviceRect* out)>
    HostPageViewRectToDevice{};
inline constexpr ViewerOp<485, HostViewDoc(HostPath, HostFileSys, HostText title)> HostDocOpenInViewer{};

// Menus and tools. What a find operation answers is released by the caller.
inline constexpr ViewerOp<16, HostMenubar()> HostAppGetMenubar{};
inline constexpr ViewerOp<21, void(HostTool, HostBool persistent)> HostAppSetActiveTool{};
inline constexpr ViewerOp<22, HostTool(HostAtom name)> HostAppGetToolByName{};
inline constexpr ViewerOp<71, HostMenu(HostMenubar, const char* name)> HostMenubarFindMenu{};
inline constexpr ViewerOp<74, HostMenuItem(HostMenubar, const char* name)> HostMenubarFindItem{};
inline constexpr ViewerOp<79, HostMenu(HostMenu)> HostViewerOp79{};
inline constexpr ViewerOp<80, void(HostMenu)> HostMenuRelease{};
inline constexpr ViewerOp<86, std::int32_t(HostMenu, HostMenuItem)> HostMenuGetItemIndex{};
/// Inserts at the position; beyond the end it appends.
inline constexpr ViewerOp<89, void(HostMenu, HostMenuItem, std::int32_t position)> HostMenuAddItem{};
inline constexpr ViewerOp<90, HostMenuItem(const char* title, const char* name, HostMenu submenu, HostBool,
                                           char, std::int16_t, void* icon, HostExtension)>
    HostMenuItemNew{};
inline constexpr ViewerOp<92, void(HostMenuItem)> HostMenuItemRelease{};
/// The callback is void(void* data).
inline constexpr ViewerOp<99, void(HostMenuItem, HostCallback, void* data)> HostMenuItemSetExecuteProc{};
/// The callback is HostBool(const char* data); the text must live as long as the item.
inline constexpr ViewerOp<100, void(HostMenuItem, HostCallback, const char* data)>
    HostMenuItemSetEnabledProc{};
inline constexpr ViewerOp<104, HostBool(HostMenuItem)> HostMenuItemIsMarked{};
inline constexpr ViewerOp<105, void(HostMenuItem)> HostMenuItemExecute{};
/// Not released by the caller.
inline constexpr ViewerOp<106, HostMenu(HostMenuItem)> HostMenuItemGetParentMenu{};
/// The same kind of callback as for HostMenuItemSetEnabledProc decides whether the item is shown.
inline constexpr ViewerOp<530, void(HostMenuItem, HostCallback, const char* data)> HostMenuItemSetProperty{};

inline constexpr ViewerOp<41, void(std::int32_t event, HostExtension, HostCallback, void* data)>
    HostNotificationRegister{};
inline constexpr ViewerOp<42, void(std::int32_t event, HostExtension, HostCallback, void* data)>
    HostNotificationUnregister{};

// One word of the application's state: the first finds a value by number, for the second to put in force.
inline constexpr ViewerOp<159, void*(std::int32_t number)> HostAppFindState{};
inline constexpr ViewerOp<160, void(void* value)> HostAppSetState{};
inline constexpr ViewerOp<161, void*()> HostAppGetState{};

// Batch commands.
inline constexpr ViewerOp<303, HostCommand(HostAtom name)> HostCommandNew{};
/// The command keeps the store.
inline constexpr ViewerOp<307, HostCab(HostCommand, const char* key, HostBool create)> HostCommandGetCab{};
/// The command takes the store over; null removes the key.
inline constexpr ViewerOp<308, void(HostCommand, const char* key, HostCab)> HostCommandPutCab{};
/// The command keeps a copy.
inline constexpr ViewerOp<309, void(HostCommand, HostCab)> HostCommandSetParams{};
/// Fills the store: "PDDoc" the document, "QVDoc" its view if there is one.
inline constexpr ViewerOp<315, void(HostCommand, HostCab out)> HostCommandGetProps{};
// The data word of the next three is the command itself.
inline constexpr ViewerOp<323, HostReportProc(HostCommand)> HostCommandGetReportProc{};
inline constexpr ViewerOp<324, const HostProgressMonitor*(HostCommand)> HostCommandGetProgressMonitor{};
inline constexpr ViewerOp<325, HostCancelProc(HostCommand)> HostCommandGetCancelProc{};
inline constexpr ViewerOp<326, void(HostAtom name, const HostCommandHandler*)> HostCommandRegisterHandler{};
inline constexpr ViewerOp<328, void(HostCommand)> HostCommandDestroy{};
/// Null when no handler has the name.
inline constexpr ViewerOp<329, const HostCommandHandler*(HostAtom name)> HostCommandHandlerFind{};

// Folders, files and preferences. Answers 0 for success; the caller releases the path.
inline constexpr ViewerOp<335, std::int32_t(std::int32_t category, std::int32_t folder, HostBool create,
                                            HostFileSys* fileSys, HostPath* path)>
    HostAppGetSpecialFolder{};
inline constexpr ViewerOp<336, std::int32_t(std::int32_t category, std::int32_t folder, const char* name,
                                            HostFileSys* fileSys, HostPath* path)>
    HostAppGetSpecialFile{};
inline constexpr ViewerOp<488, std::int32_t(std::int32_t category, std::int32_t folder, HostText name,
                                            HostFileSys* fileSys, HostPath* path)>
    HostAppGetSpecialFileText{};
inline constexpr std::int32_t kHostAppCategory = 1;
inline constexpr std::int32_t kHostPluginFolder = 8;
inline constexpr std::int32_t kHostCMapFolder = 13;  ///< Holds the folder "CMap".

/// Splits the file name at its extension (without the point; null when there is none). The caller frees both.
inline constexpr ViewerOp<341, HostBool(HostFileSys, HostPath, char** base, char** extension)>
    HostPathGetBaseNameAndExt{};
/// The same; extensions that consist of several parts may be listed.
inline constexpr ViewerOp<487, HostBool(HostFileSys, HostPath, std::int32_t count,
                                        const char* const* extensions, HostText base, char** extension)>
    HostPathGetBaseNameText{};
inline constexpr ViewerOp<362, HostBool(const char* section, const char* key, HostBool otherwise)>
    HostPrefGetBool{};
inline constexpr ViewerOp<363, std::int32_t(const char* section, const char* key, std::int32_t otherwise)>
    HostPrefGetInt{};
/// Freed by the caller; null when the preference is not set.
inline constexpr ViewerOp<366, char*(const char* section, const char* key)> HostPrefGetText{};
/// The encoding of every user text in bytes.
inline constexpr ViewerOp<384, HostEncoding()> HostAppGetLanguageEncoding{};

// Windows around dialogs, pictures, and times as the user reads them.
inline constexpr ViewerOp<184, void(HostWindow)> HostWindowDestroy{};
inline constexpr ViewerOp<187, void(HostWindow)> HostWindowShow{};
inline constexpr ViewerOp<188, void(HostWindow)> HostWindowHide{};
inline constexpr ViewerOp<357, void(HostWindow)> HostViewerOp357{};
inline constexpr ViewerOp<392, void(HostWindow)> HostViewerOp392{};
inline constexpr ViewerOp<445, HostWindow(std::int32_t layer, std::uint32_t flags, void* unused,
                                          HostExtension, void* platformWindow)>
    HostWindowNewForDialog{};
inline constexpr ViewerOp<466, void(void* unused, const char* helpId)> HostAppShowHelp{};

/// What every icon bundle begins with. A plug-in may make bundles of its own kind.
struct HostIconBundleProcs {
  HostStream (*openPicture)(HostIconBundle, std::int32_t state);  ///< Null for a state without a picture.
  void (*destroy)(HostIconBundle);
};
struct HostIconBundleRec {
  std::uint32_t mark;     ///< kHostIconBundleMark
  std::uint32_t version;  ///< kHostIconBundleVersion
  const HostIconBundleProcs* procs;
};
inline constexpr std::uint32_t kHostIconBundleMark = 0x49434F4E;  // "ICON"
inline constexpr std::uint32_t kHostIconBundleVersion = 1;

struct HostIconEntry {
  HostStream picture;
  std::int32_t state;  ///< 0 normal, 1 disabled, 2 pointed at.
};
inline constexpr ViewerOp<520, HostIconBundle(std::int32_t kind, const HostIconEntry*, std::int32_t count)>
    HostIconBundleNew{};
/// Freed by the caller.
inline constexpr ViewerOp<270, char*(const HostDateTime*)> HostTimeRecGetDisplayString{};
inline constexpr ViewerOp<562, void(const HostDateTime*, HostText out)> HostTimeRecGetDisplayText{};
