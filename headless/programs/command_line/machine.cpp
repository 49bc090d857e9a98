#include "headless/programs/command_line/machine.h"

#include <sched.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

namespace fs = std::filesystem;

namespace {

/// The number behind a word of the file, or the first one of all; not a number when there is none.
double numberIn(const fs::path& path, const std::string& word = {}) {
  std::ifstream file(path);
  for (std::string name; !word.empty() && name != word;)
    if (!(file >> name)) return NAN;
  double number = NAN;
  return file >> number ? number : NAN;
}

/// The folders that tell what the control groups of this process may use: each group and those around it. In
/// a container the outermost one is its own.
std::vector<fs::path> controlGroups() {
  std::vector<fs::path> folders;
  std::ifstream groups("/proc/self/cgroup");
  for (std::string line; std::getline(groups, line);) {  // such as "4:memory:/user/1"
    const std::size_t first = line.find(':'), second = line.find(':', first + 1);
    if (second == std::string::npos) continue;
    const std::string top = "/sys/fs/cgroup/" + line.substr(first + 1, second - first - 1);
    std::string group = line.substr(second + 1);
    while (group.size() > 1) {
      folders.push_back(top + group);
      group.resize(group.rfind('/'));
    }
    folders.emplace_back(top);
  }
  return folders;
}

}  // namespace

std::size_t usableProcessors() {
  cpu_set_t processors;
  double count = ::sched_getaffinity(0, sizeof processors, &processors) == 0 ? CPU_COUNT(&processors) : 1;
  for (const fs::path& group : controlGroups()) {
    // Microseconds of work in each period: "200000 100000" stands for two processors. Both generations of
    // control groups are in use.
    std::ifstream both(group / "cpu.max");
    double quota = NAN, period = NAN;
    if (!(both >> quota >> period)) {
      quota = numberIn(group / "cpu.cfs_quota_us");
      period = numberIn(group / "cpu.cfs_period_us");
    }
    if (quota > 0 && period > 0) count = std::min(count, std::ceil(quota / period));
  }
  return static_cast<std::size_t>(std::max(count, 1.0));
}

std::size_t freeMemory() {
  const double available = 1024 * numberIn("/proc/meminfo", "MemAvailable:");
  double free = available > 0 ? available : 0;
  for (const fs::path& group : controlGroups()) {
    for (const auto& [limit, used] :
         {std::pair{"memory.max", "anon"}, {"memory.limit_in_bytes", "total_rss"}}) {
      const double most = numberIn(group / limit);
      if (std::isnan(most)) continue;  // no limit, as in nearly every group
      const double left = most - numberIn(group / "memory.stat", used);
      if (!std::isnan(left)) free = std::min(free, std::max(left, 0.0));
    }
  }
  return static_cast<std::size_t>(free);
}
