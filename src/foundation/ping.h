#pragma once

/// The progress ping. Long loops call Ping(false), which costs nothing; the driver calls Ping(true) between
/// knowledge sources, and whoever keeps the periodic callbacks hears it through onPing.
class zqIterCB {
 public:
  static void Ping(bool force) {
    if (force && onPing) onPing();
  }
  static inline void (*onPing)() = nullptr;
};
