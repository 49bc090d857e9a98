/*
 * Wraps the host's view functions so that callers need not ask whether the view still exists. The
 * operations take their function from a table that the constructors fetch once for all wrappers,
 * and pass it to Call, which runs it on the attached view or answers an empty value. Attach
 * decides which view that is, and the host's notice of its destruction resets it to none.
 * CQVHTMLView adds a second table and can have the host make the view.
 */
#pragma once
#include "host/viewer_ui.h"

/// A view of the host, borrowed. The host may destroy it at any time; from then on, as before one is
/// attached, the operations do nothing and answer false, null or an empty rectangle.
class CQVBaseView {
 public:
  // The table is needed even by a wrapper that never gets a view: the operations read an entry
  // from it before Call looks at m_view.
  CQVBaseView();
  virtual ~CQVBaseView();
  // A copy would hold the view without being registered for its destruction, and its pointer could
  // go stale.
  CQVBaseView(const CQVBaseView&) = delete;
  CQVBaseView& operator=(const CQVBaseView&) = delete;

  /// Null lets the view go.
  void Attach(HostView);
  HostView View() const { return m_view; }

  virtual void InvalidateRect(const HostDeviceRect* rect) { Call(s_QVBaseViewFTab->invalidate, rect); }
  // The host writes rectangles through a pointer; Rect starts with an empty one, which remains
  // when Call does nothing.
  virtual HostDeviceRect GetParentRect() { return Rect(s_QVBaseViewFTab->getParentRect); }
  virtual HostDeviceRect GetAperture() { return Rect(s_QVBaseViewFTab->getAperture); }
  virtual HostDeviceRect GetClientRect() { return Rect(s_QVBaseViewFTab->getClientRect); }
  virtual void Show(bool on) { Call(s_QVBaseViewFTab->show, on); }
  virtual bool IsSetVisible() { return Call(s_QVBaseViewFTab->isSetVisible); }
  virtual bool IsVisible() { return Call(s_QVBaseViewFTab->isVisible); }
  virtual void Enable(bool on) { Call(s_QVBaseViewFTab->enable, on); }
  virtual bool IsEnabled() { return Call(s_QVBaseViewFTab->isEnabled); }
  virtual bool IsSetEnabled() { return Call(s_QVBaseViewFTab->isSetEnabled); }
  virtual void Select(bool on) { Call(s_QVBaseViewFTab->select, on); }
  virtual bool IsSelected() { return Call(s_QVBaseViewFTab->isSelected); }
  virtual bool ForwardClickToParent() { return Call(s_QVBaseViewFTab->forwardClick); }
  virtual bool ForwardRightClickToParent() { return Call(s_QVBaseViewFTab->forwardRightClick); }
  virtual void SetWantsHiddenDisabledScrollbars(bool hidden, bool disabled) {
    Call(s_QVBaseViewFTab->setScrollBars, hidden, disabled);
  }
  virtual void Reparent(HostView parent, const HostDeviceRect* rect) {
    Call(s_QVBaseViewFTab->reparent, parent, rect);
  }
  virtual void SetScrollAmounts(std::int32_t first, std::int32_t second, std::int32_t third,
                                std::int32_t fourth) {
    Call(s_QVBaseViewFTab->setScrollAmounts, first, second, third, fourth);
  }
  virtual void ScrollTo(std::int32_t x, std::int32_t y) { Call(s_QVBaseViewFTab->scrollTo, x, y); }
  virtual HostView GetParent() { return Call(s_QVBaseViewFTab->getParent); }
  virtual bool HasFocus() { return Call(s_QVBaseViewFTab->hasFocus); }
  virtual void SetFocus(std::int32_t reason) { Call(s_QVBaseViewFTab->setFocus, reason); }
  virtual bool CanDecideFocus() { return Call(s_QVBaseViewFTab->canDecideFocus); }
  virtual HostView DecideFocus(std::int8_t direction) {
    return Call(s_QVBaseViewFTab->decideFocus, direction);
  }
  virtual bool DescendentHasFocus() { return Call(s_QVBaseViewFTab->descendantHasFocus); }
  virtual void SetFocusController(HostView controller) {
    Call(s_QVBaseViewFTab->setFocusController, controller);
  }
  virtual void ArbitrateFocus() { Call(s_QVBaseViewFTab->arbitrateFocus); }
  virtual void SetDecideFocusProc(HostCallback procedure, void* data) {
    Call(s_QVBaseViewFTab->setDecideFocusProc, procedure, data);
  }
  virtual void GetText(HostText out) { Call(s_QVBaseViewFTab->getText, out); }
  // Nothing is remembered for later: a text set before a view is attached is dropped, and so are
  // the other settings.
  virtual void SetText(HostText text) { Call(s_QVBaseViewFTab->setText, text); }

 protected:
  // Parameters come from the table's function and Args from the caller, as two separate packs, so
  // that an argument can convert to the host's own type; a single pack would need both to agree
  // exactly. Result() is valid for void too, so functions without an answer need no second
  // version.
  template <class Result, class... Parameters, class... Args>
  Result Call(Result (*entry)(HostView, Parameters...), Args... args) const {
    return m_view != nullptr ? entry(m_view, args...) : Result();
  }

 private:
  static void MarkDeadCallback(std::int32_t event, HostView, void* wrapper);
  HostDeviceRect Rect(void (*entry)(HostView, HostDeviceRect*)) const;

  static inline const HostBaseViewProcs* s_QVBaseViewFTab = nullptr;
  HostView m_view = nullptr;
};

/// A view that shows HTML.
class CQVHTMLView : public CQVBaseView {
 public:
  CQVHTMLView();

  /// Has the host make a view inside the parent, and attaches it. The view is the parent's.
  void CreateIn(HostView parent) { Attach(s_QVHTMLViewFTab->create(parent, nullptr)); }

  // The handler is set on the attached view alone, so it has to be set again after CreateIn or
  // Attach brings in another.
  virtual void SetHandleHTMLLink(HostLinkProc procedure, void* data, bool flag) {
    Call(s_QVHTMLViewFTab->setLinkProc, procedure, data, flag);
  }
  virtual void GoToURL(const char* url) { Call(s_QVHTMLViewFTab->goTo, url); }
  virtual void GoToFile(HostFileSys fileSys, HostPath path) {
    Call(s_QVHTMLViewFTab->goToFile, fileSys, path);
  }
  virtual void GoToStream(HostStream stream) { Call(s_QVHTMLViewFTab->goToStream, stream); }

 private:
  static inline const HostHTMLViewProcs* s_QVHTMLViewFTab = nullptr;
};
