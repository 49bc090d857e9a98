#pragma once
#include <cstdint>

/// The periodic callbacks of everybody who wants to be heard during long work. The engine registers one whose
/// tick animates the progress text and whose test asks the caller whether to cancel; the runner of knowledge
/// sources pings before each of them. One thread: the guard only keeps a callback from re-entering.
class zqIterCB {
 public:
  /// info: elapsed milliseconds in the low 12 bits, the checks factor in bits 12 to 27, the ping count on
  /// top.
  using Tick = void (*)(void* data, std::uint32_t info);
  using Cancel = bool (*)(void* data);

  /// Answers the registration's id; 0 when refused (inside a callback, or an interval below 100 ms).
  static std::uint32_t AddCallback(Tick, Cancel, void* data, std::uint32_t intervalMs, bool active);
  static bool RemoveCallback(std::uint32_t id);
  static bool ActivateCallback(std::uint32_t id, bool on);
  /// Starts an active registration's interval anew.
  static bool ReinitCallback(std::uint32_t id);
  /// Tells whether a ping saw a wish to cancel, and forgets it.
  static bool NeedToCancel();
  /// false returns at once; iterators and containers ping that way.
  static void Ping(bool force) {
    if (force) Call();
  }
  /// Processor time, not the clock on the wall.
  static std::uint32_t TimeInMilliSecs();

 private:
  static void Call();

  static bool bInCB;
  static bool bCancel;
};
