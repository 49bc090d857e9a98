/*
 * Keeps a wrapper's view pointer in step with the host: Attach registers for the view's
 * destruction, and MarkDeadCallback then clears the pointer.
 */
#include "shell/report/host_views.h"

#include "host/frame.h"

CQVBaseView::CQVBaseView() {
  if (s_QVBaseViewFTab == nullptr) s_QVBaseViewFTab = HostBaseViewGetProcs();
}

CQVBaseView::~CQVBaseView() {
  // Without this the host could later call MarkDeadCallback with a deleted wrapper.
  hostTry([this] { Attach(nullptr); });
}

void CQVBaseView::Attach(HostView view) {
  if (view == m_view) return;
  const HostCallback markDead = hostProc<MarkDeadCallback>().entry;
  if (const HostView old = std::exchange(m_view, nullptr))
    HostViewUnregisterCallback(old, kHostViewDestroyed, markDead, this);
  // The pointer is set only after the registration, so an error here leaves no view held whose end
  // would go unnoticed.
  if (view != nullptr) HostViewRegisterCallback(view, kHostViewDestroyed, markDead, this);
  m_view = view;
}

void CQVBaseView::MarkDeadCallback(std::int32_t, HostView view, void* wrapper) {
  auto& self = *static_cast<CQVBaseView*>(wrapper);
  if (view == self.m_view) self.Attach(nullptr);
}

HostDeviceRect CQVBaseView::Rect(void (*entry)(HostView, HostDeviceRect*)) const {
  HostDeviceRect rect{};
  Call(entry, &rect);
  return rect;
}

CQVHTMLView::CQVHTMLView() {
  if (s_QVHTMLViewFTab == nullptr) s_QVHTMLViewFTab = HostHTMLViewGetProcs();
}
