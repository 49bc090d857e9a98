#pragma once
#include "host/viewer.h"

// Panels, views, localized strings, suites and resources.

struct ViewerUITable {
  static constexpr const char* name = "QuorViewUserInterface";
  static constexpr unsigned top = 732;
};
struct SuiteTable {
  static constexpr const char* name = "QuorViewBrimble";
  static constexpr unsigned top = 6;
};

template <unsigned Selector, class Signature>
using UIOp = HostOp<ViewerUITable, Selector, Signature>;
template <unsigned Selector, class Signature>
using SuiteOp = HostOp<SuiteTable, Selector, Signature>;

using HostPanelView = struct HostPanelViewRec*;  ///< A panel as one document shows it.
using HostView = struct HostViewRec*;            ///< A part of the screen.
using HostStringSource = struct HostStringSourceRec*;
using HostResourceContext = struct HostResourceContextRec*;

/// How a plug-in fills a panel. The entries after the first texts are callbacks; the plug-in keeps the
/// record.
struct HostPanelHandler {
  std::int32_t size;
  std::int32_t version;  ///< 3
  std::int16_t unused8;  ///< 2
  void* unused12;
  void* unused16;
  HostAtom name;
  HostText title;
  void* icon;
  HostCallback panelCreated;    ///< void(HostPanelView)
  HostCallback panelDestroyed;  ///< void(HostPanelView)
  HostCallback docChanged;      ///< void(HostPanelView)
  HostCallback stateChanged;    ///< void(HostPanelView, std::int32_t state, std::int32_t value)
  HostCallback getMenu;         ///< HostMenu(HostPanelView, HostBool)
  HostCallback unused52;
  HostCallback unused56;
  HostCallback getDefaultLocation;  ///< std::int32_t()
  HostCallback getDefaultState;     ///< std::int32_t(std::int32_t state)
  HostCallback createCustomView;    ///< HostView(HostPanelView, HostView parent)
  HostCallback canShowForDoc;       ///< HostBool(HostViewDoc)
  HostText tooltip;
  void* smallIcon;
  void* unused84;
};

/// Follows a link; answering 0 leaves it to the view.
using HostLinkProc = HostBool (*)(const char* url, void* data);

/// What can be done with a view that shows HTML.
struct HostHTMLViewProcs {
  void (*setLinkProc)(HostView, HostLinkProc, void* data, HostBool);
  void (*goTo)(HostView, const char* location);  ///< A path or an address.
  void (*goToFile)(HostView, HostFileSys, HostPath);
  void (*goToStream)(HostView, HostStream);
  HostView (*create)(HostView parent, void* unused);
};

/// What can be done with any view.
struct HostBaseViewProcs {
  void (*invalidate)(HostView, const HostDeviceRect*);
  void (*getParentRect)(HostView, HostDeviceRect*);
  void (*getClientRect)(HostView, HostDeviceRect*);
  void (*show)(HostView, HostBool);
  HostBool (*isSetVisible)(HostView);  ///< Itself, whatever its parent is; likewise isSetEnabled.
  HostBool (*isVisible)(HostView);
  void (*enable)(HostView, HostBool);
  HostBool (*isEnabled)(HostView);
  HostBool (*isSetEnabled)(HostView);
  void (*select)(HostView, HostBool);
  HostBool (*isSelected)(HostView);
  HostBool (*forwardClick)(HostView);
  HostBool (*forwardRightClick)(HostView);
  void (*setScrollBars)(HostView, HostBool hidden, HostBool disabled);
  void (*reparent)(HostView, HostView parent, const HostDeviceRect*);
  void (*setScrollAmounts)(HostView, std::int32_t, std::int32_t, std::int32_t, std::int32_t);
  void (*scrollTo)(HostView, std::int32_t x, std::int32_t y);
  HostView (*getParent)(HostView);
  HostBool (*hasFocus)(HostView);
  void (*unused19)();
  void (*setFocus)(HostView, std::int32_t reason);
  void (*getAperture)(HostView, HostDeviceRect*);
  void (*arbitrateFocus)(HostView);
  HostBool (*descendantHasFocus)(HostView);
  HostBool (*canDecideFocus)(HostView);
  HostView (*decideFocus)(HostView, std::int8_t direction);
  void (*setFocusController)(HostView, HostView);
  void (*setDecideFocusProc)(HostView, HostCallback, void* data);
  void (*getText)(HostView, HostText);
  void (*setText)(HostView, HostText);
};

/// Event of HostViewRegisterCallback; the callback is void(std::int32_t event, HostView, void* data).
inline constexpr std::int32_t kHostViewDestroyed = 1;

// Panels.
inline constexpr UIOp<1, void(const HostPanelHandler*)> HostPanelRegisterHandler{};
inline constexpr UIOp<2, void(HostPanelView, void* data)> HostPanelViewSetClientData{};
inline constexpr UIOp<3, void*(HostPanelView)> HostPanelViewGetClientData{};
inline constexpr UIOp<4, HostViewDoc(HostPanelView)> HostPanelViewGetViewDoc{};
inline constexpr UIOp<12, HostPanelView(HostViewDoc, HostAtom panel)> HostPanelFind{};
/// The first showing for a document makes the panel's view before it returns.
inline constexpr UIOp<17, void(HostViewDoc, HostAtom panel)> HostPanelShow{};
inline constexpr UIOp<85, void(HostPanelView)> HostPanelViewWillLoadReport{};
inline constexpr UIOp<86, void(HostPanelView)> HostPanelViewDidLoadReport{};
inline constexpr UIOp<320, HostBool(HostViewDoc, HostAtom panel)> HostPanelIsVisible{};
inline constexpr UIOp<346, void(HostViewDoc, HostAtom panel)> HostPanelHide{};

// Views. The tables are fetched once and kept.
inline constexpr UIOp<158, const HostBaseViewProcs*()> HostBaseViewGetProcs{};
inline constexpr UIOp<500, const HostHTMLViewProcs*()> HostHTMLViewGetProcs{};
inline constexpr UIOp<483, void(HostView, std::int32_t event, HostCallback, void* data)>
    HostViewRegisterCallback{};
inline constexpr UIOp<484, void(HostView, std::int32_t event, HostCallback, void* data)>
    HostViewUnregisterCallback{};
inline constexpr UIOp<337, void*(const char* file)> HostUIGetIconByName{};

// Texts.
inline constexpr UIOp<502, const char*()> HostUIGetDecimalSeparator{};
inline constexpr UIOp<535, void(const char* key, HostText value)> HostZStringAdd{};
/// Fills the text; an unknown key leaves it empty.
inline constexpr UIOp<536, void(HostStringSource, const char* key, HostText out)> HostZStringGet{};
inline constexpr UIOp<732, HostBool()> HostUIIsMirrored{};

// Around commands and dialogs.
/// The host keeps the value, which the caller allocated with HostMemAlloc.
inline constexpr UIOp<73, void(const char* section, const char* key, char* value)> HostPrefSetText{};
inline constexpr UIOp<319, void(HostViewDoc, std::int32_t)> HostUIOp319{};
/// The callback is void(void* data), called once at the next idle time.
inline constexpr UIOp<404, void(HostCallback, void* data)> HostUIRegisterIdleProc{};
inline constexpr UIOp<459, HostBool(std::int32_t folder, HostText name, HostFileSys*, HostPath*)>
    HostAppGetUserDataFile{};
inline constexpr UIOp<472, void()> HostDialogSuitesWereAcquired{};
inline constexpr UIOp<503, void()> HostDialogSuitesWillBeAcquired{};
/// When 1, HostUIOp572 is called with 0 before a command's work and with 1 after it.
inline constexpr UIOp<571, std::int32_t(HostViewDoc)> HostUIOp571{};
inline constexpr UIOp<572, void(HostViewDoc, std::int32_t)> HostUIOp572{};
inline constexpr UIOp<599, void(HostWindow, void* document)> HostDialogDidBegin{};
inline constexpr UIOp<604, void(void* document)> HostDialogDidEnd{};
inline constexpr UIOp<625, void(HostViewDoc, std::int32_t, std::int32_t)> HostUIOp625{};

/// How suites of procedures are acquired by name. An unknown suite leaves out as it is.
struct HostSuiteAccess {
  std::int32_t (*acquire)(const char* name, std::int32_t version, void** out);
  std::int32_t (*release)(const char* name, std::int32_t version);
};

/// The suite "QB Access Suite", version 3.
struct HostAccessSuite {
  void (*unused[7])();
  /// The string tables of the module whose handle is current.
  std::int32_t (*getStringSource)(HostResourceContext, HostStringSource* out);
};

inline constexpr SuiteOp<1, const HostSuiteAccess*()> HostSuiteGetAccess{};
inline constexpr SuiteOp<2, HostResourceContext()> HostResourceGetContext{};
/// A resource handle is what dlopen answers for the module.
inline constexpr SuiteOp<3, void(HostResourceContext, void** handle)> HostResourceGetCurrent{};
inline constexpr SuiteOp<4, void(HostResourceContext, void* handle)> HostResourceSetCurrent{};
/// Lets the host process events.
inline constexpr SuiteOp<6, void(void* platformWindow)> HostAppProcessEvents{};

// Resources of a module: the plug-in exports these four with C linkage, so does a language library. The
// context is not used; a null type or name fits all.
using HostResource = const struct HostResourceRec*;
using HostResourceProc = std::int32_t (*)(void* context, const char* type, std::int32_t id, void* data);
/// "_enumResourcesInType": calls the procedure for each resource of the type until it answers 0.
using HostEnumResources = std::int32_t (*)(void* context, const char* type, HostResourceProc, void* data);
/// "_localFindResource"
using HostFindResource = HostResource (*)(void* context, std::int32_t id, const char* type, const char* name);
/// "_localLoadResource"
using HostLoadResource = const void* (*)(void* context, HostResource);
/// "_localSizeOfResource"
using HostSizeOfResource = std::uint32_t (*)(void* context, HostResource);

// The same for any module that was loaded, by its handle; functions of the host's library, not of a table.
extern "C" {
HostResource LrxFindResource(void* handle, const char* type, std::int32_t id, const char* name);
std::int32_t LrxSizeofResource(void* handle, HostResource);
const void* LrxLoadResource(void* handle, HostResource);
}
