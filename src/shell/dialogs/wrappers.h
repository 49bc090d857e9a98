#pragma once
#include "shell/dialogs/suites.h"

// A dialog as a family of objects. Each wrapper makes itself the user data of its host object, whose
// callbacks then reach its virtual operations; those that nobody overrides leave the event to the host. A
// host error in one ends that event and nothing else.
//
// Items, entries and dialogs are made with new, and end together with their host objects, whichever of the
// two goes first.

using IWdgDialog = WdgDialogRef;
using IWdgItem = WdgItemRef;
using IWdgList = WdgListRef;
using IWdgEntry = WdgEntryRef;
using IWdgListEntry = WdgListEntryRef;
using IWdgHierarchyList = WdgHierarchyListRef;
using IWdgDrawer = WdgDrawerRef;
using IWdgTracker = WdgTrackerRef;
using IWdgNotifier = WdgNotifierRef;

using WdgDialogStyle = std::int32_t;

/// What an init procedure answers without a wrapper, or after a host error: "PARM".
inline constexpr std::int32_t kWdgBadParameter = 0x5041524D;

/// What the wrappers have in common.
template <class Ref>
class WdgWrapper {
 public:
  virtual ~WdgWrapper() = default;
  WdgWrapper(const WdgWrapper&) = delete;
  WdgWrapper& operator=(const WdgWrapper&) = delete;

  Ref Handle() const { return m_handle; }
  void* UserData() const { return m_userData; }

 protected:
  WdgWrapper(Ref handle, void* userData) : m_handle(handle), m_userData(userData) {}

  Ref m_handle;
  void* m_userData;
};

/// The list is its item's, and outlives the wrapper or not.
class BaseWdgList : public WdgWrapper<IWdgList> {
 public:
  BaseWdgList(IWdgList, void* userData);
};

class BaseWdgItem : public WdgWrapper<IWdgItem> {
 public:
  /// Wraps an item of a dialog; null for one that Create is to make.
  BaseWdgItem(IWdgItem, void* userData);
  ~BaseWdgItem() override;

  virtual std::int32_t Init() { return 0; }
  virtual void Draw(IWdgDrawer);
  virtual std::int32_t Track(IWdgTracker);
  virtual void Notify(IWdgNotifier);
  virtual void BaseDraw(IWdgDrawer drawer) { Draw(drawer); }
  virtual IWdgItem Create(IWdgDialog, const WdgRect& bounds, const char* type, std::int32_t id);

  static std::int32_t InitProc(IWdgItem);
  static void DrawProc(IWdgItem, IWdgDrawer);
  static std::int32_t TrackProc(IWdgItem, IWdgTracker);
  static void NotifyProc(IWdgItem, IWdgNotifier);
  static void DestroyProc(IWdgItem);

 private:
  void Attach();
};

/// An item that draws off the screen first, so that it does not flicker.
class BaseWdgImageItem : public BaseWdgItem {
 public:
  BaseWdgImageItem(IWdgItem item, void* userData, std::int32_t imageOptions)
      : BaseWdgItem(item, userData), m_imageOptions(imageOptions) {}
  ~BaseWdgImageItem() override;

  void BaseDraw(IWdgDrawer) override;
  virtual bool UseImage() { return true; }

 private:
  void FitImage(const WdgRect& bounds);

  WdgImageRef m_image = nullptr;
  const std::int32_t m_imageOptions;
};

class BaseWdgEntry : public WdgWrapper<IWdgEntry> {
 public:
  /// Wraps an entry of a list; null for one that Create is to make.
  BaseWdgEntry(IWdgEntry, void* userData);
  ~BaseWdgEntry() override;

  virtual std::int32_t Init() { return 0; }
  virtual void Draw(IWdgDrawer);
  virtual std::int32_t Track(IWdgTracker);
  virtual void Notify(IWdgNotifier);
  virtual void BaseDraw(IWdgDrawer drawer) { Draw(drawer); }
  virtual IWdgEntry Create(IWdgList, void* userData);

  static std::int32_t InitProc(IWdgEntry);
  static void DrawProc(IWdgEntry, IWdgDrawer);
  static std::int32_t TrackProc(IWdgEntry, IWdgTracker);
  static void NotifyProc(IWdgEntry, IWdgNotifier);
  static void DestroyProc(IWdgEntry);

 private:
  void Attach();

  IWdgList m_list = nullptr;
};

/// A subclass has the host make the dialog, with InitProc as its init procedure and the wrapper, as a
/// BaseWdgDialog, for its user data.
class BaseWdgDialog : public WdgWrapper<IWdgDialog> {
 public:
  BaseWdgDialog() : WdgWrapper(nullptr, nullptr) {}
  ~BaseWdgDialog() override;

  virtual std::int32_t Init();
  virtual void Draw(IWdgDrawer);
  virtual std::int32_t Track(IWdgTracker);
  virtual void Notify(IWdgNotifier);
  /// The host is about to destroy the dialog.
  virtual void Destroy() {}
  virtual std::int32_t DisplayAsModal();

  /// The platform's window that a dialog of this style belongs to.
  static void* GetAppropriateParentWindow(HostViewDoc, WdgDialogStyle);
  static void* GetAppropriateParentWindow(HostWindow, WdgDialogStyle);

  static std::int32_t InitProc(IWdgDialog);
  static void DrawProc(IWdgDialog, IWdgDrawer);
  static std::int32_t TrackProc(IWdgDialog, IWdgTracker);
  static void NotifyProc(IWdgDialog, IWdgNotifier);
  static void DestroyProc(IWdgDialog);

 protected:
  bool m_kept = false;  ///< The wrapper outlives its dialog, and does not destroy it.

 private:
  bool m_initialized = false;  ///< Until then events are the host's.
};

/// How the host's window around a dialog of some style is made.
struct WdgWindowKind {
  static constexpr std::int32_t kFloating = 2, kModal = 3;
  std::int32_t layer;
  std::uint32_t flags;
};
WdgWindowKind WindowKindOf(WdgDialogStyle);
