#pragma once
#include <vector>

#include "host/core.h"

/// Error frames without a host behind them, for code that only opens frames. Lives as long as the test needs
/// it.
class SmallHost {
 public:
  SmallHost()
      : core_(HostTableImpl<CoreTable>()
                  .provide(HostErrorPushHandler, [](void*, HostErrorHandler h) { frames().push_back(h); })
                  .provide(HostErrorPopHandler, [] { frames().pop_back(); })
                  .provide(HostErrorGetCode, [] { return code(); })
                  .provide(HostErrorRaise,
                           [](std::int32_t c) {
                             code() = c;
                             frames().back()(c);
                           })),
        swap_(core_.slots()) {}

  static std::vector<HostErrorHandler>& frames() {
    static std::vector<HostErrorHandler> open;
    return open;
  }

 private:
  static std::int32_t& code() {
    static std::int32_t last = 0;
    return last;
  }
  HostTableImpl<CoreTable> core_;
  HostTableSwap<CoreTable> swap_;
};
