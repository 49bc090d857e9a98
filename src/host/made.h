#pragma once
#include <utility>

#include "host/content.h"
#include "host/frame.h"

/// The one reference that the maker of a page object holds. Released at the end of the scope, also when a
/// host error passes.
template <class Handle>
class Made {
 public:
  explicit Made(Handle object) : m_object(object) {}
  Made(const Made&) = delete;
  Made& operator=(const Made&) = delete;
  ~Made() {
    const Handle object = Keep();
    if (object == nullptr) return;
    try {
      hostTry([&] { HostElemRelease(object); });
    } catch (...) {
    }
  }
  operator Handle() const { return m_object; }
  Handle Keep() { return std::exchange(m_object, nullptr); }

 private:
  Handle m_object;
};
