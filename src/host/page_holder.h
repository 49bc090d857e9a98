#pragma once
#include "host/doc_model.h"
#include "host/frame.h"

/// Holds one host page and releases it when it goes. A copy takes a reference of its own.
class CSmartPDPage {
 public:
  CSmartPDPage() = default;
  explicit CSmartPDPage(HostPage page) : page(page) {}
  CSmartPDPage(const CSmartPDPage& other) : page(other.page) { addReference(); }
  CSmartPDPage(CSmartPDPage&& other) noexcept : page(std::exchange(other.page, nullptr)) {}
  CSmartPDPage& operator=(CSmartPDPage other) noexcept {
    std::swap(page, other.page);
    return *this;
  }
  ~CSmartPDPage() { reset(); }

  /// Releases the page; a host error there is absorbed.
  void reset() noexcept {
    const HostPage held = std::exchange(page, nullptr);
    if (held == nullptr) return;
    try {
      hostTry([&] { HostPageRelease(held); });
    } catch (...) {
    }
  }

  HostPage page = nullptr;

 private:
  void addReference() {
    if (page != nullptr && hostTry([&] { HostPageAddReference(page); }) != 0) page = nullptr;
  }
};
