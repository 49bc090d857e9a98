#pragma once
#include <utility>

#include "host/core.h"

/// What a host error is inside the plug-in. It carries nothing: code and message are asked of the host.
struct _miExceptionInfo {
  std::uintptr_t unused = 0;
};

/// The handler of every frame: turns the host's error into a C++ exception.
[[noreturn]] inline void miThrowExceptionToHandler(std::int32_t) { throw _miExceptionInfo{}; }

/// An open error frame of the host. Host errors raised while it is the innermost one arrive as
/// _miExceptionInfo at the function that holds it, which must catch them.
class HostFrame {
 public:
  HostFrame() { HostErrorPushHandler(nullptr, &miThrowExceptionToHandler); }
  ~HostFrame() { HostErrorPopHandler(); }
  HostFrame(const HostFrame&) = delete;
  HostFrame& operator=(const HostFrame&) = delete;
};

/// Runs body inside a frame. Answers 0, or the code of the host error that ended it (-1 for an operation that
/// the host lacks). Exceptions other than the host's pass through, with the frame closed.
template <class Body>
std::int32_t hostTry(Body&& body) {
  try {
    HostFrame frame;
    std::forward<Body>(body)();
    return 0;
  } catch (const _miExceptionInfo&) {
    const std::int32_t code = HostErrorGetCode();
    return code != 0 ? code : -1;
  } catch (const HostMissing&) {
    return -1;
  }
}

/// Raises a host error of the plug-in's own; ends at the innermost frame.
[[noreturn]] inline void hostRaise(std::int32_t code) {
  HostErrorRaise(code);
  throw _miExceptionInfo{};
}

template <auto Procedure>
struct HostProc;

template <class Result, class... Args, Result (*Procedure)(Args...)>
struct HostProc<Procedure> {
  static Result call(Args... args) noexcept {
    if constexpr (std::is_void_v<Result>) {
      try {
        hostTry([&] { Procedure(args...); });
      } catch (...) {
      }
    } else {
      Result result{};
      try {
        if (hostTry([&] { result = Procedure(args...); }) != 0) result = Result{};
      } catch (...) {
        result = Result{};
      }
      return result;
    }
  }
};

/// The procedure as the host may call it: inside a frame of its own, no exception let out, a zero answer on
/// any.
template <auto Procedure>
HostWrapped hostProc() {
  return {reinterpret_cast<HostEntry>(&HostProc<Procedure>::call)};
}
/// The same as a callback, which the host keeps as long as the plug-in.
template <auto Procedure>
HostCallback hostCallback() {
  return HostCallbackCreate(hostProc<Procedure>(), hostExtension);
}
