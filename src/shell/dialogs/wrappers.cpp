/*
 * Ties each wrapper to its host object through the host's user data, and routes the host's
 * callbacks to the wrapper's virtual methods. The static procedures find the wrapper with
 * WrapperOf; the base Draw, Track and Notify hand the event on to the host's default. Items and
 * entries are hooked up by Attach, from the constructor or from Create, a dialog by Init, which
 * the host reaches through InitProc. Deleting an item, entry or dialog wrapper clears the user
 * data before the host object is destroyed, so that the destruction cannot lead back to it.
 */
#include "shell/dialogs/wrappers.h"

#include "host/frame.h"
#include "host/tools.h"

namespace {

template <auto Procedure>
HostCallback Callback() {
  return hostProc<Procedure>().entry;
}

// The cast back from void* is right only for a pointer that was stored as a BaseWdgItem*, as
// Attach and Create store it; the same holds for the entry and dialog forms.
BaseWdgItem* WrapperOf(IWdgItem item) { return static_cast<BaseWdgItem*>(wdg(WdgItemGetUserData)(item)); }
BaseWdgEntry* WrapperOf(IWdgEntry entry) {
  return static_cast<BaseWdgEntry*>(wdg(WdgEntryGetUserData)(entry));
}
BaseWdgDialog* WrapperOf(IWdgDialog dialog) {
  return static_cast<BaseWdgDialog*>(wdg(WdgDialogGetUserData)(dialog));
}

template <class Wrapper>
std::int32_t RunInit(Wrapper& wrapper) {
  // The result starts as the error, so that a host error that cuts Init short leaves it standing;
  // otherwise Init's own answer replaces it.
  std::int32_t result = kWdgBadParameter;
  hostTry([&] { result = wrapper.Init(); });
  return result;
}

}  // namespace

BaseWdgList::BaseWdgList(IWdgList list, void* userData) : WdgWrapper(list, userData) {
  if (list != nullptr) wdg(WdgListSetUserData)(list, this);
}

// Items.

BaseWdgItem::BaseWdgItem(IWdgItem item, void* userData) : WdgWrapper(item, userData) { Attach(); }

BaseWdgItem::~BaseWdgItem() {
  if (m_handle == nullptr) return;
  // The user data goes first: a procedure that the host still calls during the destruction then
  // finds no wrapper. hostTry keeps a host error from leaving the destructor.
  hostTry([this] {
    WdgItemSetUserData(m_handle, nullptr);
    WdgItemSetDrawProc(m_handle, nullptr);
    WdgItemSetNotifyProc(m_handle, nullptr);
    WdgItemSetDestroyProc(m_handle, nullptr);
    WdgItemDestroy(m_handle);
  });
}

void BaseWdgItem::Attach() {
  if (m_handle == nullptr) return;
  wdg(WdgItemSetUserData)(m_handle, this);
  WdgItemSetDrawProc(m_handle, Callback<DrawProc>());
  WdgItemSetTrackProc(m_handle, Callback<TrackProc>());
  WdgItemSetNotifyProc(m_handle, Callback<NotifyProc>());
  WdgItemSetDestroyProc(m_handle, Callback<DestroyProc>());
}

IWdgItem BaseWdgItem::Create(IWdgDialog dialog, const WdgRect& bounds, const char* type, std::int32_t id) {
  // The host gets the wrapper as user data with the call itself, because InitProc may need it
  // before WdgItemCreate returns. When no item was made, the handle is null and Attach does
  // nothing.
  m_handle = wdg(WdgItemCreate)(dialog, id, type, &bounds, Callback<InitProc>(), this, 0);
  Attach();
  return m_handle;
}

void BaseWdgItem::Draw(IWdgDrawer drawer) { WdgItemDefaultDraw(m_handle, drawer); }
std::int32_t BaseWdgItem::Track(IWdgTracker tracker) { return WdgItemDefaultTrack(m_handle, tracker); }
void BaseWdgItem::Notify(IWdgNotifier notifier) { WdgItemDefaultNotify(m_handle, notifier); }

std::int32_t BaseWdgItem::InitProc(IWdgItem item) {
  BaseWdgItem* const self = WrapperOf(item);
  if (self == nullptr) return kWdgBadParameter;
  // Stored before Init runs, so that an override can already use Handle() while Create is still
  // waiting for the host.
  self->m_handle = item;
  return RunInit(*self);
}
void BaseWdgItem::DrawProc(IWdgItem item, IWdgDrawer drawer) {
  if (BaseWdgItem* const self = WrapperOf(item)) self->BaseDraw(drawer);
}
std::int32_t BaseWdgItem::TrackProc(IWdgItem item, IWdgTracker tracker) {
  BaseWdgItem* const self = WrapperOf(item);
  return self != nullptr ? self->Track(tracker) : 0;
}
void BaseWdgItem::NotifyProc(IWdgItem item, IWdgNotifier notifier) {
  if (BaseWdgItem* const self = WrapperOf(item)) self->Notify(notifier);
}
void BaseWdgItem::DestroyProc(IWdgItem item) { delete WrapperOf(item); }

BaseWdgImageItem::~BaseWdgImageItem() {
  if (m_image != nullptr) hostTry([this] { WdgImageDestroy(m_image); });
}

// The image is kept from one drawing to the next while the size stays the same. Bounds from 10 to
// 110 across and 5 to 45 down need 100 by 40; an image of another size is destroyed and made anew.
// The exchange empties m_image before the destroy call, so an error there leaves no stale pointer.
void BaseWdgImageItem::FitImage(const WdgRect& bounds) {
  const std::int32_t width = bounds.right - bounds.left, height = bounds.bottom - bounds.top;
  if (m_image != nullptr && (WdgImageGetWidth(m_image) != width || WdgImageGetHeight(m_image) != height))
    WdgImageDestroy(std::exchange(m_image, nullptr));
  if (m_image == nullptr) m_image = WdgImageCreateOffScreen(width, height, m_imageOptions);
}

void BaseWdgImageItem::BaseDraw(IWdgDrawer drawer) {
  if (!UseImage()) return Draw(drawer);
  WdgRect bounds{};
  WdgDrawerGetBounds(drawer, &bounds);
  FitImage(bounds);
  if (m_image == nullptr) return Draw(drawer);

  const IWdgDrawer offScreen = WdgImageBeginDrawing(m_image);
  if (offScreen != nullptr) {
    WdgDrawerSetBounds(offScreen, &bounds);
    // An error in Draw is held here, so that the drawing that was begun on the image is still
    // ended.
    hostTry([&] { Draw(offScreen); });
    WdgImageEndDrawing(m_image);
  }
  constexpr WdgPoint kOrigin{};
  WdgDrawerDrawImage(drawer, m_image, &kOrigin);
  if (offScreen == nullptr) Draw(drawer);
}

// Entries.

BaseWdgEntry::BaseWdgEntry(IWdgEntry entry, void* userData) : WdgWrapper(entry, userData) {
  if (entry != nullptr) m_list = wdg(WdgEntryGetList)(entry);
  Attach();
}

BaseWdgEntry::~BaseWdgEntry() {
  if (m_handle == nullptr) return;
  hostTry([this] {
    // The list's destroy procedure serves the other entries too and stays; it must not find this wrapper.
    WdgEntrySetUserData(m_handle, nullptr);
    WdgEntryDestroy(m_handle);
  });
}

// The four procedures belong to the list, so attaching one entry sets them for the others in it
// too. Each call finds its wrapper by the entry's own user data; for an entry without one,
// DrawProc does nothing and TrackProc answers 0.
void BaseWdgEntry::Attach() {
  if (m_handle == nullptr || m_list == nullptr) return;
  WdgEntrySetUserData(m_handle, this);
  WdgListSetDrawProc(m_list, Callback<DrawProc>());
  WdgListSetTrackProc(m_list, Callback<TrackProc>());
  WdgListSetNotifyProc(m_list, Callback<NotifyProc>());
  WdgListSetDestroyProc(m_list, Callback<DestroyProc>());
}

IWdgEntry BaseWdgEntry::Create(IWdgList list, void* userData) {
  m_userData = userData;
  m_list = list;
  if (list != nullptr) m_handle = wdg(WdgEntryCreate)(list);
  Attach();
  return m_handle;
}

void BaseWdgEntry::Draw(IWdgDrawer drawer) { WdgEntryDefaultDraw(m_handle, drawer); }
std::int32_t BaseWdgEntry::Track(IWdgTracker tracker) { return WdgEntryDefaultTrack(m_handle, tracker); }
void BaseWdgEntry::Notify(IWdgNotifier notifier) { WdgEntryDefaultNotify(m_handle, notifier); }

std::int32_t BaseWdgEntry::InitProc(IWdgEntry entry) {
  BaseWdgEntry* const self = WrapperOf(entry);
  if (self == nullptr) return kWdgBadParameter;
  self->m_handle = entry;
  return RunInit(*self);
}
void BaseWdgEntry::DrawProc(IWdgEntry entry, IWdgDrawer drawer) {
  if (BaseWdgEntry* const self = WrapperOf(entry)) self->BaseDraw(drawer);
}
std::int32_t BaseWdgEntry::TrackProc(IWdgEntry entry, IWdgTracker tracker) {
  BaseWdgEntry* const self = WrapperOf(entry);
  return self != nullptr ? self->Track(tracker) : 0;
}
void BaseWdgEntry::NotifyProc(IWdgEntry entry, IWdgNotifier notifier) {
  if (BaseWdgEntry* const self = WrapperOf(entry)) self->Notify(notifier);
}
void BaseWdgEntry::DestroyProc(IWdgEntry entry) { delete WrapperOf(entry); }

// Dialogs.

WdgWindowKind WindowKindOf(WdgDialogStyle style) {
  // A style that is not listed becomes modal. GetAppropriateParentWindow looks at the layer alone:
  // style 5 is floating and gets HostUnixOp24(), style 10 is modal and gets the document's parent
  // window.
  switch (style) {
    case 0:
    case 10:
      return {WdgWindowKind::kModal, 0x8A000000};
    case 2:
    case 3:
      return {WdgWindowKind::kFloating, 0x5A000000};
    case 4:
    case 5:
      return {WdgWindowKind::kFloating, 0xDA000000};
    case 7:
      return {WdgWindowKind::kFloating, 0x1A000000};
    default:
      return {WdgWindowKind::kModal, 0x08000000};
  }
}

BaseWdgDialog::~BaseWdgDialog() {
  if (m_handle == nullptr) return;
  hostTry([this] {
    WdgDialogSetUserData(m_handle, nullptr);
    WdgDialogSetDrawProc(m_handle, nullptr);
    WdgDialogSetNotifyProc(m_handle, nullptr);
    WdgDialogSetDestroyProc(m_handle, nullptr);
    // A kept wrapper only lets go of a dialog that still exists. If the dialog went first,
    // DestroyProc has cleared the handle of a kept wrapper, and the destructor has returned above.
    if (!m_kept) WdgDialogDestroy(m_handle);
  });
}

// Nothing else here installs these procedures, so an override of Init has to call this one for
// events to reach its methods. InitProc has set the handle by then.
std::int32_t BaseWdgDialog::Init() {
  WdgDialogSetDrawProc(m_handle, Callback<DrawProc>());
  WdgDialogSetTrackProc(m_handle, Callback<TrackProc>());
  WdgDialogSetNotifyProc(m_handle, Callback<NotifyProc>());
  WdgDialogSetDestroyProc(m_handle, Callback<DestroyProc>());
  return 0;
}

void BaseWdgDialog::Draw(IWdgDrawer drawer) { WdgDialogDefaultDraw(m_handle, drawer); }
std::int32_t BaseWdgDialog::Track(IWdgTracker tracker) { return WdgDialogDefaultTrack(m_handle, tracker); }
void BaseWdgDialog::Notify(IWdgNotifier notifier) { WdgDialogDefaultNotify(m_handle, notifier); }
std::int32_t BaseWdgDialog::DisplayAsModal() { return wdg(WdgDialogDisplayAsModal)(m_handle); }

void* BaseWdgDialog::GetAppropriateParentWindow(HostViewDoc document, WdgDialogStyle style) {
  return WindowKindOf(style).layer == WdgWindowKind::kModal ? HostUnixGetParentWindow(document)
                                                            : HostUnixOp24();
}

void* BaseWdgDialog::GetAppropriateParentWindow(HostWindow window, WdgDialogStyle style) {
  return window != nullptr ? GetAppropriateParentWindow(HostViewDoc{}, style) : nullptr;
}

std::int32_t BaseWdgDialog::InitProc(IWdgDialog dialog) {
  BaseWdgDialog* const self = WrapperOf(dialog);
  if (self == nullptr) return kWdgBadParameter;
  self->m_handle = dialog;
  const std::int32_t result = RunInit(*self);
  // Set only after Init, and whatever it answered, so that tracking and notifications that arrive
  // while it runs take the host's default path. Drawing does not wait for this flag.
  self->m_initialized = true;
  return result;
}

void BaseWdgDialog::DrawProc(IWdgDialog dialog, IWdgDrawer drawer) {
  BaseWdgDialog* const self = WrapperOf(dialog);
  if (self != nullptr && self->m_handle == dialog) self->Draw(drawer);
}

std::int32_t BaseWdgDialog::TrackProc(IWdgDialog dialog, IWdgTracker tracker) {
  BaseWdgDialog* const self = WrapperOf(dialog);
  if (self == nullptr || self->m_handle != dialog) return 0;
  return self->m_initialized ? self->Track(tracker) : WdgDialogDefaultTrack(dialog, tracker);
}

void BaseWdgDialog::NotifyProc(IWdgDialog dialog, IWdgNotifier notifier) {
  BaseWdgDialog* const self = WrapperOf(dialog);
  if (self != nullptr && self->m_initialized)
    self->Notify(notifier);
  else
    WdgDialogDefaultNotify(dialog, notifier);
}

void BaseWdgDialog::DestroyProc(IWdgDialog dialog) {
  BaseWdgDialog* const self = WrapperOf(dialog);
  if (self == nullptr) return;
  // The subclass hears of it while the handle is still set, and a host error in its Destroy does
  // not stop what follows. A kept wrapper then forgets the handle, so that its destructor leaves
  // the dialog alone.
  hostTry([&] { self->Destroy(); });
  if (self->m_kept)
    self->m_handle = nullptr;
  else
    delete self;
}
