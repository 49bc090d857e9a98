/*
 * Measures named steps and writes the times to a text file. Each label has a timer with one clock
 * for the current pass and one for the whole run: StartTiming notes the time, FinishTiming adds
 * the difference to both, and FinalizeTiming prints one of them. Until InitializeTiming has made
 * the list, the others return at once.
 */
#include <algorithm>
#include <cstdio>
#include <memory>
#include <vector>

#include "bridge/kvl_server.h"
#include "foundation/ping.h"
#include "foundation/subclass.h"

namespace {

struct Clock {
  int32_t milliseconds = 0;
  int32_t count = 0;
};

class zqTimingData : public zqSubClass {
 public:
  Clock m_pass;
  Clock m_overall;
  // One start for each label: starting a label again before it is finished discards the earlier
  // start.
  uint32_t m_start = 0;
};

zqTimingData* timingOf(const zqListElement* element) {
  return element == nullptr ? nullptr : static_cast<zqTimingData*>(element->Private());
}

}  // namespace

void VylKvlSrv::InitializeTiming() {
  // Later calls keep the list and the overall clocks and set only the pass clocks to zero.
  if (m_timers == nullptr) {
    m_timers = std::make_unique<zqList>(zqListByName);
    m_newTimingFile = true;
  }
  for (zqListElement* each = m_timers->Head(); each != nullptr; each = each->Next())
    timingOf(each)->m_pass = {};
}

void VylKvlSrv::StartTiming(const char* label) {
  if (m_timers == nullptr) return;
  zqTimingData* timer = timingOf(m_timers->Find(label));
  if (timer == nullptr) {
    timer = new zqTimingData;
    if (!m_timers->Add(m_timers->GetCount() + 1, label, timer, zqOwned)) return;
  }
  timer->m_start = zqIterCB::TimeInMilliSecs();
}

void VylKvlSrv::FinishTiming(const char* label) {
  if (m_timers == nullptr) return;
  // Read before the search, so that looking up the label is not counted.
  const uint32_t now = zqIterCB::TimeInMilliSecs();
  zqTimingData* const timer = timingOf(m_timers->Find(label));
  if (timer == nullptr) return;
  for (Clock* const clock : {&timer->m_pass, &timer->m_overall}) {
    // Unsigned subtraction stays right when the millisecond counter wraps: from 4294967290 to 10
    // gives 16.
    clock->milliseconds += static_cast<int32_t>(now - timer->m_start);
    ++clock->count;
  }
}

void VylKvlSrv::FinalizeTiming(const char* fileName, int32_t pass, bool byName, bool includeZero) {
  if (m_timers == nullptr) return;
  // The first report starts the file anew and later ones are appended. The flag is cleared by the
  // attempt, even if the file does not open.
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> opened(
      std::fopen(fileName, std::exchange(m_newTimingFile, false) ? "w" : "a"), &std::fclose);
  std::FILE* const file = opened.get();
  if (file == nullptr) return;

  if (pass > 0)
    std::fprintf(file, "\n\n%17s<<< Stats for Page Pass %4ld >>>\n", "", static_cast<long>(pass));
  else if (pass == 0)
    std::fprintf(file, "\n\n%17s<<< Stats for Document Pass >>>\n", "");
  else
    std::fprintf(file, "\n\n\n\n%18s<<< Overall Stats >>>\n", "");
  std::fprintf(file, "Process Name%31sCount%5sSecs\n", "", "");
  std::fprintf(file, "------------%31s-----%5s----\n\n", "", "");

  struct Row {
    const char* name;
    Clock* clock;
  };
  std::vector<Row> rows;  // by name, as the list is
  for (zqListElement* each = m_timers->Head(); each != nullptr; each = each->Next()) {
    zqTimingData* const timer = timingOf(each);
    Clock* const clock = pass < 0 ? &timer->m_overall : &timer->m_pass;
    // A clock without a finished step is left out in any case. One with three steps in 0
    // milliseconds appears only with includeZero.
    if (clock->count != 0 && (includeZero || clock->milliseconds != 0))
      rows.push_back({each->String(), clock});
  }
  if (!byName)
    std::stable_sort(rows.begin(), rows.end(), [](const Row& a, const Row& b) {
      return a.clock->milliseconds > b.clock->milliseconds;
    });

  float total = 0;
  long count = 0;
  for (const Row& row : rows) {
    const float seconds = static_cast<float>(row.clock->milliseconds) / 1000.0f;
    std::fprintf(file, "%-40s%8ld%9.3f\n", row.name, static_cast<long>(row.clock->count), seconds);
    total += seconds;
    // Printing sets the count back to 0, so the next report passes over this clock until
    // FinishTiming counts it again. The totals cover only the rows printed.
    count += std::exchange(row.clock->count, 0);
  }
  std::fprintf(file, "%40s%8ld%9.3f\n", "TOTAL ===>", count, total);
}
