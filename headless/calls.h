#pragma once
#include <functional>
#include <string>

#include "headless/store.h"

// Calls from the host into a plug-in, and of the host's own operations.

namespace headless {

/// The host's own procedure for an operation: own(HostMemAlloc)(16).
template <class Tag, unsigned Selector, class Result, class... Args>
auto own(const HostOp<Tag, Selector, Result(Args...)>&) {
  return reinterpret_cast<Result (*)(Args...)>(tableOf<Tag>().slots()[Selector]);
}

/// Runs a call into the plug-in inside an error frame of the host's own. False when a host error or an
/// exception came out of it. Frames that the plug-in left open are closed and count as a fault, as exceptions
/// do.
bool intoPlugin(const char* what, const std::function<void()>& call);

/// Calls a procedure that the plug-in registered; null or a failure gives a zero answer.
template <class Result, class... Args>
Result callBack(const char* what, HostCallback procedure, Args... args) {
  if constexpr (std::is_void_v<Result>) {
    if (procedure != nullptr)
      intoPlugin(what, [&] { reinterpret_cast<Result (*)(Args...)>(procedure)(args...); });
  } else {
    Result result{};
    if (procedure != nullptr &&
        !intoPlugin(what, [&] { result = reinterpret_cast<Result (*)(Args...)>(procedure)(args...); }))
      result = Result{};
    return result;
  }
}

/// What the plug-in did that no plug-in may do, for the program's and the tests' judgement: frames left open
/// or closed once too often, exceptions let out.
const std::vector<std::string>& faults();
void clearFaults();

}  // namespace headless
