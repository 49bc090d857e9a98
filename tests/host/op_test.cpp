#include <gtest/gtest.h>

#include <vector>

#include "host/frame.h"
#include "host/objects.h"

namespace {

std::vector<HostErrorHandler> frames;
std::int32_t lastCode = 0;

HostTable coreTable() {
  static const auto table = HostTableImpl<CoreTable>()
                                .provide(HostErrorPushHandler, [](void*, HostErrorHandler h) { frames.push_back(h); })
                                .provide(HostErrorPopHandler, [] { frames.pop_back(); })
                                .provide(HostErrorGetCode, [] { return lastCode; })
                                .provide(HostErrorRaise, [](std::int32_t code) {
                                  lastCode = code;
                                  frames.back()(code);
                                });
  return table.slots();
}

TEST(HostBoundary, ErrorsStopAtTheFrameThatWasOpened) {
  const HostTableSwap<CoreTable> core(coreTable());
  EXPECT_EQ(hostTry([] {}), 0);
  EXPECT_EQ(hostTry([] {
              EXPECT_EQ(hostTry([] { hostRaise(7); }), 7);
              EXPECT_EQ(frames.size(), 1u);
              hostRaise(8);
            }),
            8);
  EXPECT_TRUE(frames.empty());
}

TEST(HostBoundary, AMissingOperationIsACaughtError) {
  const HostTableSwap<CoreTable> core(coreTable());
  EXPECT_FALSE(HostObjEqual);
  EXPECT_EQ(hostTry([] { HostObjEqual({}, {}); }), -1);
  EXPECT_TRUE(frames.empty());
}

int answer(int value) {
  if (value < 0) hostRaise(9);
  if (value == 0) throw 1;
  return value;
}

TEST(HostBoundary, AWrappedProcedureAnswersZeroOnAnyException) {
  const HostTableSwap<CoreTable> core(coreTable());
  const auto call = reinterpret_cast<int (*)(int)>(hostProc<&answer>().entry);
  EXPECT_EQ(call(5), 5);
  EXPECT_EQ(call(-1), 0);
  EXPECT_EQ(call(0), 0);
  EXPECT_TRUE(frames.empty());
}

}  // namespace
