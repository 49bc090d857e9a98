/*
 * Joins a dialog of the widget toolkit with a window of the host. Init builds the base dialog,
 * wraps it in a host window, attaches objects to the OK and Help buttons, puts the dialog in its
 * preferred place and then lets InitItems fill it. A press on OK goes through NotifyOK to Validate
 * and Save, and one on Help goes to DoHelp. Both Destroy and the destructor release the window and
 * buttons, and whichever comes second finds nothing left to do.
 */
#include "shell/dialogs/dialog.h"

#include <sys/resource.h>

#include <cstdlib>

#include "host/frame.h"
#include "host/viewer_ui.h"
#include "shell/support/encoded/encoded_string.h"

/// A button that its dialog knows of.
class CQuorWdgDialogButtonItem : public BaseWdgItem {
 public:
  CQuorWdgDialogButtonItem(IWdgItem item, CQuorWdgDialog& owner)
      : BaseWdgItem(item, &owner), m_owner(owner) {}
  // Clears the dialog's pointer to this button, so that DeleteButtons cannot delete it again,
  // whoever deleted it first.
  ~CQuorWdgDialogButtonItem() override {
    for (BaseWdgItem** const known : {&m_owner.m_okButton, &m_owner.m_helpButton})
      if (*known == this) *known = nullptr;
  }

 protected:
  static bool IsPress(IWdgNotifier notifier) { return WdgNotifierIsType(notifier, kWdgUserChanged) != 0; }

  CQuorWdgDialog& m_owner;
};

namespace {

class CQuorWdgDialogOKButtonItem : public CQuorWdgDialogButtonItem {
 public:
  using CQuorWdgDialogButtonItem::CQuorWdgDialogButtonItem;
  // When a press on OK fails validation, the base class does not hear of it. All other
  // notifications pass through.
  void Notify(IWdgNotifier notifier) override {
    if (!IsPress(notifier) || m_owner.NotifyOK()) BaseWdgItem::Notify(notifier);
  }
};

class CQuorWdgDialogHelpButtonItem : public CQuorWdgDialogButtonItem {
 public:
  using CQuorWdgDialogButtonItem::CQuorWdgDialogButtonItem;
  void Notify(IWdgNotifier notifier) override {
    if (IsPress(notifier)) m_owner.DoHelp();
    BaseWdgItem::Notify(notifier);
  }
};

// One word of the application's state tells that it is at work.
constexpr std::int32_t kBusy = 1112, kAtRest = 0;
void SetState(std::int32_t state) { HostAppSetState(HostAppFindState(state)); }

/// The process's own processor time, in steps of 16 milliseconds.
std::int32_t CpuTicks() {
  rusage usage{};
  ::getrusage(RUSAGE_SELF, &usage);
  // Counts user time alone, and whole steps: 1 second and 250000 microseconds make 1250
  // milliseconds, or 78 steps.
  return static_cast<std::int32_t>((usage.ru_utime.tv_sec * 1000 + usage.ru_utime.tv_usec / 1000) / 16);
}
constexpr std::int32_t kTicksBetweenEvents = 5;

}  // namespace

CQuorWdgDialog::CQuorWdgDialog(HostViewDoc document) : m_document(document) {
  SetState(kBusy);
  // Without a given document the dialog belongs to the one active now, which may also be none.
  if (m_document == nullptr) m_document = HostAppGetActiveDoc();
  SetState(kAtRest);
}

// Deleted before the host destroys its dialog, the wrapper hears of no Destroy.
CQuorWdgDialog::~CQuorWdgDialog() {
  CleanUp();
  DeleteButtons();
}

std::int32_t CQuorWdgDialog::Init() {
  if (const std::int32_t error = BaseWdgDialog::Init()) {
    SetState(kAtRest);
    return error;
  }
  // Errors of the host become a return value here. The layer is kept in a member because CleanUp
  // must decide by the same value whether a modal begin needs its end.
  const std::int32_t error = hostTry([this] {
    m_layer = DetermineQVWindowLayer();
    m_window = HostWindowNewForDialog(m_layer, DetermineQVWindowFlags(), nullptr, hostExtension,
                                      WdgDialogGetWindow(m_handle));
    if (m_layer == WdgWindowKind::kModal) HostDialogDidBegin(m_window, m_document);
  });
  if (error != 0) return error;

  // A dialog may lack either button; its pointer then stays null.
  if (const IWdgItem ok = WdgDialogGetItem(m_handle, kWdgOKItem))
    m_okButton = new CQuorWdgDialogOKButtonItem(ok, *this);
  if (const IWdgItem help = WdgDialogGetItem(m_handle, kWdgHelpItem))
    m_helpButton = new CQuorWdgDialogHelpButtonItem(help, *this);
  PlaceAsPreferred();
  if (m_window != nullptr) {
    HostViewerOp357(m_window);
    HostViewerOp392(m_window);
  }
  // Comes last, so that the items find the window, the buttons and the placement ready.
  InitItems();
  SetState(kAtRest);
  return 0;
}

// Bounds with an area set both place and size. Bounds without one but not all zero just move the
// dialog: left 40, top 60, right 0 and bottom 0 move it to 40, 60. All zeros leave it where the
// toolkit put it.
void CQuorWdgDialog::PlaceAsPreferred() {
  const WdgRect bounds = GetPrefBounds();
  if (bounds.right > bounds.left && bounds.bottom > bounds.top)
    WdgDialogSetBounds(m_handle, &bounds);
  else if (bounds.left != 0 || bounds.top != 0 || bounds.right != 0 || bounds.bottom != 0)
    WdgDialogMove(m_handle, bounds.left, bounds.top);
}

// The help key works just in dialogs that have a Help button. The key still goes on to the base
// class, which gives the answer.
std::int32_t CQuorWdgDialog::Track(IWdgTracker tracker) {
  if (WdgDialogGetItem(m_handle, kWdgHelpItem) != nullptr && WdgTrackerGetAction(tracker) == kWdgKeyAction &&
      WdgTrackerGetVirtualKey(tracker) == kWdgHelpKey) {
    DoHelp();
  }
  return BaseWdgDialog::Track(tracker);
}

// Saves the bounds after each move or change of size, for PlaceAsPreferred to use.
void CQuorWdgDialog::Notify(IWdgNotifier notifier) {
  BaseWdgDialog::Notify(notifier);
  if (!WdgNotifierIsType(notifier, kWdgMovedByDrag) && !WdgNotifierIsType(notifier, kWdgBoundsChanged))
    return;
  WdgRect bounds{};
  WdgDialogGetBounds(m_handle, &bounds);
  SetPrefBounds(bounds);
}

// DestroyItems runs while the window and buttons still exist, and the host window goes before the
// base dialog.
void CQuorWdgDialog::Destroy() {
  DestroyItems();
  CleanUp();
  BaseWdgDialog::Destroy();
  DeleteButtons();
}

// Deleting a button sets its pointer to null through the button's destructor, so a second call
// deletes nothing.
void CQuorWdgDialog::DeleteButtons() {
  delete m_okButton;
  delete m_helpButton;
}

void CQuorWdgDialog::CleanUp() {
  // Emptied before anything else, so that a repeated or nested call returns at once and the window
  // is destroyed once.
  const HostWindow window = std::exchange(m_window, nullptr);
  if (window == nullptr) return;
  hostTry([&] {
    // Answers the HostDialogDidBegin of Init, while the window still exists.
    if (m_layer == WdgWindowKind::kModal) HostDialogDidEnd(m_document);
    HostWindowDestroy(window);
  });
}

void CQuorWdgDialog::Show(bool show) {
  if (!show) return Hide();
  if (m_window != nullptr) hostTry([this] { HostWindowShow(m_window); });
  if (m_handle != nullptr) WdgDialogShow(m_handle, 1);
}

void CQuorWdgDialog::Hide() {
  if (m_window != nullptr) hostTry([this] { HostWindowHide(m_window); });
  if (m_handle != nullptr) WdgDialogShow(m_handle, 0);
}

// The commit call goes first, ahead of Validate and Save. A false answer makes the OK button hold
// back its press.
bool CQuorWdgDialog::NotifyOK() {
  wdg(WdgHostCommit)();
  return ValidateAndSave();
}

bool CQuorWdgDialog::ValidateAndSave() {
  if (!Validate()) return false;
  Save();
  return true;
}

void CQuorWdgDialog::DoHelp() { HostAppShowHelp(nullptr, m_helpID ? m_helpID->c_str() : nullptr); }

// Keeps its own copy of the text. Null takes the help topic away, which is not the same as an
// empty text.
void CQuorWdgDialog::SetContextHelpID(const char* id) {
  m_helpID = id != nullptr ? std::optional<std::string>(id) : std::nullopt;
}

// Meant to be called often from long work: it lets the host handle events once more than 5 steps
// of processor time, over 80 milliseconds, have passed. The first call merely starts the count,
// for which 0 means not started.
void CQuorWdgDialog::ProcessEvent() {
  const std::int32_t now = CpuTicks();
  if (m_lastTick == 0) m_lastTick = now;
  if (std::abs(now - m_lastTick) <= kTicksBetweenEvents) return;
  HostAppProcessEvents(WdgDialogGetWindow(m_handle));
  m_lastTick = now;
}

// Sets cancelled but does not clear it, so the caller must start it as false. Once a stop is asked
// for, no events are processed.
void CQuorWdgDialog::ProcessEventOrCancelKeystroke(bool& cancelled) {
  void* data = nullptr;
  const HostCancelProc wantsToStop = HostAppGetCancelProc(&data);
  if (wantsToStop != nullptr && wantsToStop(data))
    cancelled = true;
  else
    ProcessEvent();
}

std::int32_t CQuorWdgDialog::DetermineQVWindowLayer() {
  return DetermineQVWindowLayer(WdgDialogGetStyle(m_handle));
}

std::uint32_t CQuorWdgDialog::DetermineQVWindowFlags() {
  return WindowKindOf(WdgDialogGetStyle(m_handle)).flags;
}

bool CQuorWdgDialog::IsUIMirrored() const { return ::IsUIMirrored(); }

HostViewDoc CQuorWdgDialog::DefaultParent() const { return HostAppGetActiveDoc(); }

// Hides the dialog at once and leaves the deletion to an idle call, so that the caller may still
// be inside one of its methods. The dialog must have been made with new.
void CQuorWdgDialog::RegisterForDestruction() {
  Hide();
  HostUIRegisterIdleProc(hostProc<DoIdleDelete>().entry, this);
}

void CQuorWdgDialog::DoIdleDelete(void* dialog) { delete static_cast<CQuorWdgDialog*>(dialog); }
