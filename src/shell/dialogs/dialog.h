#pragma once
#include <optional>
#include <string>

#include "shell/dialogs/wrappers.h"

/// A dialog as the application's own are: inside a window of the host, with OK and Help buttons that do what
/// users expect, at the place where it stood last. A subclass brings the items and what is saved of them.
class CQuorWdgDialog : public BaseWdgDialog {
 public:
  /// Null: for the active document.
  explicit CQuorWdgDialog(HostViewDoc);
  ~CQuorWdgDialog() override;

  static void AcquireWdgSuites() { AcquireWdgSuitesFromCQuorWdgDialog(); }
  static void AcquireWdgSuitesHelper() { AcquireMissingWdgSuites(); }

  std::int32_t Init() override;
  std::int32_t Track(IWdgTracker) override;
  void Notify(IWdgNotifier) override;
  void Destroy() override;
  virtual void Show(bool);
  virtual void Hide();

  virtual void InitItems() = 0;
  virtual void DestroyItems() = 0;

  /// The OK button was pressed; false keeps the dialog open.
  virtual bool NotifyOK();
  virtual bool ValidateAndSave();
  virtual bool Validate() { return false; }
  virtual void Save() {}

  virtual void DoHelp();
  virtual void SetContextHelpID(const char*);

  /// Where the dialog is to stand. All zero: where the host puts it; without an extent: only its corner.
  virtual WdgRect GetPrefBounds() { return {}; }
  virtual void SetPrefBounds(const WdgRect&) {}

  /// To be called often during long work: now and then the host gets to handle events.
  virtual void ProcessEvent();
  virtual void ProcessEventOrCancelKeystroke(bool& cancelled);

  static std::int32_t DetermineQVWindowLayer(WdgDialogStyle style) { return WindowKindOf(style).layer; }
  virtual std::int32_t DetermineQVWindowLayer();
  virtual std::uint32_t DetermineQVWindowFlags();

  /// Ends the host's window.
  void CleanUp();
  bool IsUIMirrored() const;
  HostViewDoc DefaultParent() const;
  /// Hides the dialog and has it deleted when the host is idle, for one that is to end inside its own event.
  void RegisterForDestruction();
  static void DoIdleDelete(void* dialog);

 private:
  friend class CQuorWdgDialogButtonItem;

  void PlaceAsPreferred();
  void DeleteButtons();

  std::int32_t m_lastTick = 0;
  HostWindow m_window = nullptr;
  std::int32_t m_layer = 0;
  // Like all items they end with their host items; then they make these null.
  BaseWdgItem* m_okButton = nullptr;
  BaseWdgItem* m_helpButton = nullptr;
  std::optional<std::string> m_helpID;
  HostViewDoc m_document;
};
