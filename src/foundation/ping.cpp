/*
 * Keeps a list of callback records and, at each forced ping, asks the active ones whether to
 * cancel and runs their ticks once enough processor time has passed. The records live in one
 * unordered vector and are found by id. While a registered function runs, bInCB is set: pings,
 * additions and removals are then refused, so the vector can't move under Call. A wish to cancel
 * stays in bCancel until NeedToCancel collects it.
 */
#include "foundation/ping.h"

#include <algorithm>
#include <ctime>
#include <vector>

namespace {

constexpr std::uint32_t kChecksFactor = 10;

struct zqIterCBData {
  std::uint32_t id;
  bool active;
  zqIterCB::Tick tick;
  zqIterCB::Cancel cancel;
  void* data;
  std::uint32_t interval;
  std::uint32_t lastTick;
  std::uint32_t pings;

  void InitializeCallback() {
    lastTick = zqIterCB::TimeInMilliSecs();
    pings = 0;
  }
};

std::vector<zqIterCBData> cbData;
std::uint32_t numID = 0;

zqIterCBData* find(std::uint32_t id) {
  const auto it = std::find_if(cbData.begin(), cbData.end(), [id](const auto& r) { return r.id == id; });
  return it != cbData.end() ? &*it : nullptr;
}

/// True while a registered function runs, also when it throws.
class Inside {
 public:
  explicit Inside(bool& flag) : flag_(flag) { flag_ = true; }
  ~Inside() { flag_ = false; }
  Inside(const Inside&) = delete;
  Inside& operator=(const Inside&) = delete;

 private:
  bool& flag_;
};

}  // namespace

bool zqIterCB::bInCB = false;
bool zqIterCB::bCancel = false;

std::uint32_t zqIterCB::AddCallback(Tick tick, Cancel cancel, void* data, std::uint32_t intervalMs,
                                    bool active) {
  if (bInCB || intervalMs < 100) return 0;
  // Seven eighths of the interval are kept: 100 ms gives 87, so a tick is due from 88 ms on. The
  // product is taken in 64 bits, where it can't overflow.
  cbData.push_back({++numID, active, tick, cancel, data,
                    static_cast<std::uint32_t>(std::uint64_t{intervalMs} * 7 / 8), 0, 0});
  cbData.back().InitializeCallback();
  return numID;
}

// The last record moves into the gap, so the calling order may change.
bool zqIterCB::RemoveCallback(std::uint32_t id) {
  if (bInCB) return false;
  zqIterCBData* record = find(id);
  if (record == nullptr) return false;
  *record = cbData.back();
  cbData.pop_back();
  return true;
}

bool zqIterCB::ActivateCallback(std::uint32_t id, bool on) {
  zqIterCBData* record = find(id);
  if (record == nullptr) return false;
  record->active = on;
  if (on) record->InitializeCallback();
  return true;
}

bool zqIterCB::ReinitCallback(std::uint32_t id) {
  zqIterCBData* record = find(id);
  if (record == nullptr) return false;
  if (record->active) record->InitializeCallback();
  return true;
}

bool zqIterCB::NeedToCancel() {
  const bool cancel = bCancel;
  bCancel = false;
  return cancel;
}

void zqIterCB::Call() {
  if (bInCB) return;
  for (std::size_t i = 0; i < cbData.size();
       ++i) {  // by index: activating from a callback may touch the record
    if (!cbData[i].active || cbData[i].tick == nullptr) continue;
    if (cbData[i].cancel != nullptr) {
      const Inside inside(bInCB);
      if (cbData[i].cancel(cbData[i].data)) bCancel = true;
    }
    zqIterCBData& record = cbData[i];
    ++record.pings;
    // Unsigned subtraction stays right when the milliseconds wrap around to 0.
    const std::uint32_t elapsed = TimeInMilliSecs() - record.lastTick;
    if (elapsed <= record.interval) continue;
    // Only the low four bits of the ping count survive the shift: 17 pings show as 1.
    const std::uint32_t info = elapsed + (record.pings << 28) + (kChecksFactor << 12);
    {
      const Inside inside(bInCB);
      record.tick(record.data, info);
    }
    // Started again after the tick, so the time it took itself doesn't count toward the next
    // interval.
    cbData[i].InitializeCallback();
  }
}

std::uint32_t zqIterCB::TimeInMilliSecs() {
  // The processor time is a question to the operating system, and pings come all the time. It cannot grow
  // before the system's own clock has ticked, which costs next to nothing to see.
  static timespec asked{};
  static std::uint32_t answer = 0;
  timespec now{};
  ::clock_gettime(CLOCK_MONOTONIC_COARSE, &now);
  if (now.tv_nsec != asked.tv_nsec || now.tv_sec != asked.tv_sec) {
    answer = static_cast<std::uint32_t>(static_cast<std::uint64_t>(std::clock()) / (CLOCKS_PER_SEC / 1000));
    asked = now;
  }
  return answer;
}
