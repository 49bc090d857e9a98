/*
 * Guards the border between host and plug-in. A call runs inside an error frame of the host's own;
 * a host error arrives there as a HostError and makes the call fail quietly, while other
 * exceptions and unbalanced frames are printed and kept as faults until they are cleared.
 */
#include "headless/calls.h"

#include <cstdio>

#include "host/core.h"

namespace headless {

namespace {

struct HostError {};
[[noreturn]] void end(std::int32_t) { throw HostError{}; }

std::vector<std::string>& allFaults() {
  static std::vector<std::string> all;
  return all;
}

void fault(const std::string& text) {
  std::fprintf(stderr, "%s\n", text.c_str());
  allFaults().push_back(text);
}

}  // namespace

bool intoPlugin(const char* what, const std::function<void()>& call) {
  own(HostErrorPushHandler)(nullptr, end);
  // The depth includes the frame just pushed. If it is 3 and the plug-in leaves 5, the loop below
  // closes 5, 4 and 3, so that the caller finds 2 as before.
  const std::size_t depth = frameDepth();
  bool succeeded = false;
  try {
    call();
    succeeded = true;
  } catch (const HostError&) {
    // An error that the plug-in left to its caller.
  } catch (const std::exception& error) {
    fault(std::string(what) + " let an exception out: " + error.what());
  } catch (...) {
    fault(std::string(what) + " let an exception out");
  }
  if (frameDepth() != depth) fault(std::string(what) + " did not close its error frames");
  while (frameDepth() >= depth) own(HostErrorPopHandler)();
  return succeeded;
}

const std::vector<std::string>& faults() { return allFaults(); }
void clearFaults() { allFaults().clear(); }

}  // namespace headless
