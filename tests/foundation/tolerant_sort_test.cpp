/*
 * Sorts shuffled numbers of several lengths and compares the result with std::stable_sort, then
 * sorts again with comparisons that contradict themselves.
 */
#include "foundation/tolerant_sort.h"

#include <gtest/gtest.h>

#include <numeric>
#include <random>

namespace {

TEST(TolerantSort, IsStableUnderATrueOrderAndLosesNothingUnderNone) {
  std::mt19937 random(1);
  for (size_t count : {0, 1, 2, 16, 17, 33, 500}) {
    std::vector<int> items(count);
    std::iota(items.begin(), items.end(), 0);
    std::shuffle(items.begin(), items.end(), random);
    // Numbers with the same tens are equal, so 12 and 17 must keep their shuffled order.
    const auto byTens = [](int a, int b) { return a / 10 < b / 10; };
    std::vector<int> expected = items, sorted = items;
    std::stable_sort(expected.begin(), expected.end(), byTens);
    zqTolerantSort(sorted, byTens);
    EXPECT_EQ(sorted, expected);

    zqTolerantSort(sorted, [](int, int) { return true; });
    zqTolerantSort(sorted, [&](int, int) { return random() % 2 == 0; });
    // No order can be expected now, only that each number is still there once.
    EXPECT_TRUE(std::is_permutation(sorted.begin(), sorted.end(), items.begin(), items.end()));
  }
}

}  // namespace
