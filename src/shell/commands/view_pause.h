#pragma once
#include "host/frame.h"
#include "host/viewer_ui.h"

/// Some views want to be told when a command begins and ends its work. The view may be null.
class ViewPause {
 public:
  explicit ViewPause(HostViewDoc view) : view_(view != nullptr && HostUIOp571(view) == 1 ? view : nullptr) {
    if (view_ != nullptr) HostUIOp572(view_, 0);
  }
  ~ViewPause() {
    if (view_ != nullptr) hostTry([this] { HostUIOp572(view_, 1); });
  }
  ViewPause(const ViewPause&) = delete;
  ViewPause& operator=(const ViewPause&) = delete;

 private:
  HostViewDoc view_;
};
