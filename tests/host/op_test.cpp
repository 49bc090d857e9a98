/*
 * Checks how hostTry, hostRaise and hostProc turn errors into numbers, on the stack of frames that
 * SmallHost keeps. Each test makes its SmallHost first, as that swaps in the table, and ends by
 * checking that no frame was left open.
 */
#include <gtest/gtest.h>

#include "host/frame.h"
#include "host/objects.h"
#include "tests/host/small_host.h"

namespace {

TEST(HostBoundary, ErrorsStopAtTheFrameThatWasOpened) {
  const SmallHost host;
  EXPECT_EQ(hostTry([] {}), 0);
  EXPECT_EQ(hostTry([] {
              EXPECT_EQ(hostTry([] { hostRaise(7); }), 7);
              // The inner frame is closed by now, so the 8 raised next goes to the outer one.
              EXPECT_EQ(SmallHost::frames().size(), 1u);
              hostRaise(8);
            }),
            8);
  EXPECT_TRUE(SmallHost::frames().empty());
}

TEST(HostBoundary, AMissingOperationIsACaughtError) {
  const SmallHost host;
  EXPECT_FALSE(HostObjEqual);
  EXPECT_EQ(hostTry([] { HostObjEqual({}, {}); }), -1);
  EXPECT_TRUE(SmallHost::frames().empty());
}

int answer(int value) {
  if (value < 0) hostRaise(9);
  if (value == 0) throw 1;
  return value;
}

TEST(HostBoundary, AWrappedProcedureAnswersZeroOnAnyException) {
  const SmallHost host;
  const auto call = reinterpret_cast<int (*)(int)>(hostProc<&answer>().entry);
  EXPECT_EQ(call(5), 5);
  EXPECT_EQ(call(-1), 0);
  EXPECT_EQ(call(0), 0);
  EXPECT_TRUE(SmallHost::frames().empty());
}

}  // namespace
