/*
 * Checks the skip list, the skip tree and array, and ArrList, mostly by doing the same steps on a
 * std::vector and comparing the results. Walk and Values flatten a list into a vector, so that
 * order and contents are checked in one comparison. Ownership is checked by counting the Items
 * that live. The random steps come from fixed seeds, so a failure repeats at the same step.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <random>
#include <vector>

#include "foundation/arrlist.h"
#include "foundation/skiplist.h"
#include "foundation/skiptree.h"

namespace {

// Adds itself to the counter on construction and takes itself off on destruction, so the counter
// must outlive the Item. The tests pass Items by reference or pointer, because an implicit copy
// would be taken off without having been added.
struct Item {
  int key = 0;
  int* alive = nullptr;
  Item(int key, int* alive) : key(key), alive(alive) { ++*alive; }
  ~Item() { --*alive; }
  bool operator<(const Item& other) const { return key < other.key; }
  bool operator==(const Item& other) const { return key == other.key; }
};

std::vector<Item*> Walk(const zqSkipList<Item>& list) {
  std::vector<Item*> items;
  auto it = list.initIterator();
  while (Item* item = it++) items.push_back(item);
  return items;
}

TEST(SkipList, KeepsOrderNewestOfEqualsFirst) {
  int alive = 0;
  std::mt19937 random(1);
  // Owns the Items, also those that are only searched for. It is declared before the list, so the
  // list goes first and its destructor never meets a dead Item.
  std::vector<std::unique_ptr<Item>> items;
  std::vector<Item*> expected;
  zqSkipList<Item> list;
  // lower_bound finds the first of equal keys. Inserting there puts the newest in front, so search
  // must return that one and deleteNode must take it away.
  const auto place = [&](const Item& item) {
    return std::lower_bound(expected.begin(), expected.end(), &item,
                            [](Item* a, const Item* b) { return *a < *b; });
  };
  for (int i = 0; i < 5000; ++i) {
    // With 1000 possible keys in 5000 rounds, equal keys come up often.
    items.push_back(std::make_unique<Item>(static_cast<int>(random() % 1000), &alive));
    Item& item = *items.back();
    const auto at = place(item);
    const bool known = at != expected.end() && **at == item;
    EXPECT_EQ(list.search(item), known ? *at : nullptr);
    if (random() % 3 == 0) {
      EXPECT_EQ(list.deleteNode(item), known);
      if (known) expected.erase(at);
    } else {
      EXPECT_TRUE(list.insert(item));
      expected.insert(at, &item);
    }
    // n may equal the number of elements, which asks for the entry just behind the last and must
    // give null.
    const auto n = static_cast<int32_t>(random() % (expected.size() + 1));
    EXPECT_EQ(list.GetEntry(n), n < list.Count() ? expected[static_cast<size_t>(n)] : nullptr);
  }
  EXPECT_EQ(Walk(list), expected);
  for (int32_t n = list.Count(); n-- > 0;) ASSERT_EQ(list.GetEntry(n), expected[static_cast<size_t>(n)]);
  for (Item* item : expected) {
    // Items of equal key are in the list together, so reset has to find this very Item and not
    // merely one that compares equal.
    auto it = list.initIterator(random() % 2);
    it.reset(item);
    ASSERT_EQ(it.current(), item);
  }
}

TEST(SkipList, DestroysWhatItOwns) {
  int alive = 0;
  {
    zqSkipList<Item> list;
    for (int i = 0; i < 10; ++i) list.insert(*new Item(i, &alive));
    Item* kept = list.GetEntry(5);
    // Detached with KeepElements, the Item with key 5 leaves the list but lives on, so the count
    // stays at 10.
    list.detach(*kept, TShouldDelete::KeepElements);
    EXPECT_EQ(alive, 10);
    list.destroy(*list.GetEntry(0));
    EXPECT_EQ(alive, 9);
    list.deleteType = TShouldDelete::DeleteElements;
    auto it = list.initIterator();
    // The iterator has to survive the destruction of the Item it has just returned. Keys 1, 2 and
    // 3 go here, which takes the count from 9 to 6.
    while (Item* item = it++) {
      if (item->key < 4) list.destroy(*item);
    }
    EXPECT_EQ(alive, 6);
    // Takes its choice from deleteType, set to DeleteElements above, so keys 4, 6, 7, 8 and 9 are
    // deleted. Only the detached Item remains.
    list.flush(TShouldDelete::ListDefault);
    EXPECT_EQ(alive, 1);
    EXPECT_TRUE(list.isEmpty());
    // This element brings its own deleter, which gets a void pointer and must cast it back to the
    // true type. It runs when the list goes out of scope.
    list.insert(*kept, [](void* item) { delete static_cast<Item*>(item); });
  }
  EXPECT_EQ(alive, 0);
}

TEST(SkipList, LevelsRepeat) {
  zqSkipList<Item> list(7);
  std::vector<int> levels;
  for (int i = 0; i < 20; ++i) levels.push_back(list.randomLevel());
  // The exact sequence is pinned, so a change in how levels are drawn shows here.
  EXPECT_EQ(levels, (std::vector<int>{7, 0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 5, 0, 0, 0, 1, 2, 2, 0}));
}

TEST(SkipTree, ElementsStayWhereTheyAre) {
  zqSkipArray<int32_t> array;
  const std::vector<int32_t> values(600, 7);
  EXPECT_TRUE(array.Add(values.data(), 600));
  // Taken before 5000 further additions. The address must still hold afterwards, so growing may
  // not move elements.
  const int32_t* first = array.Get(0);
  for (int32_t i = 0; i < 5000; ++i) array.Add(i);
  EXPECT_EQ(array.Get(0), first);
  EXPECT_EQ(*array[5599], 4999);
  EXPECT_EQ(array[5600], nullptr);
  EXPECT_FALSE(array.Add(nullptr, 1));
  // values holds only 600 elements, so such a count has to be refused before the source is read.
  // The empty array below must refuse it too, where no earlier elements add to the total.
  EXPECT_FALSE(array.Add(values.data(), UINT32_MAX));
  EXPECT_FALSE(zqSkipArray<int32_t>().Add(values.data(), UINT32_MAX));

  int alive = 0;
  {
    zqSkipPtrTree<Item*> tree(true);
    for (int i = 0; i < 300; ++i) tree.Add(new Item(i, &alive));
    // Deletes elements 2, 3 and 4 but keeps their slots: Num stays 300 and later elements keep
    // their index. A second call finds the slots empty and fails. Delete(298, 5) would pass the
    // end and is refused whole, as the count of 295 shows.
    EXPECT_TRUE(tree.Delete(2, 3));
    EXPECT_FALSE(tree.Delete(2, 3));
    EXPECT_FALSE(tree.Delete(298, 5));
    EXPECT_TRUE(tree.Delete(300, 0));
    EXPECT_EQ(alive, 295);
    EXPECT_EQ(tree.Num(), 300u);
    EXPECT_EQ(tree.Get(3), nullptr);
    EXPECT_FALSE(tree.Delete(300, 1));
    EXPECT_EQ(tree.GetPtr(300), nullptr);
    EXPECT_EQ(tree.Get(300), nullptr);
    for (const uint32_t i : {5u, 16u, 255u, 256u, 297u}) EXPECT_EQ(tree.Get(i)->key, static_cast<int>(i));

    // Made with false, this tree does not own its elements, so neither Delete nor Free may change
    // the count.
    zqSkipPtrTree<Item*> borrowed(false);
    borrowed.Add(tree.Get(0));
    borrowed.Add(tree.Get(1));
    EXPECT_TRUE(borrowed.Delete(0, 1));
    borrowed.Free();
    EXPECT_EQ(borrowed.Num(), 0u);
    EXPECT_EQ(alive, 295);
  }
  EXPECT_EQ(alive, 0);
}

std::vector<int> Values(const ArrList<int>& list) {
  std::vector<int> values;
  // Starts at -1 because that is what PrevInd gives for the head, and what Tail gives for an empty
  // list.
  int32_t last = -1;
  for (int32_t i = list.Head(); i >= 0; last = i, i = list.NextInd(i)) {
    EXPECT_EQ(list.PrevInd(i), last);
    values.push_back(*list.Value(i));
  }
  EXPECT_EQ(last, list.Tail());
  EXPECT_EQ(static_cast<int32_t>(values.size()), list.Count());
  return values;
}

TEST(ArrList, MatchesAVector) {
  std::mt19937 random(5);
  ArrList<int> list(32);
  std::vector<int> expected;
  for (int i = 0; i < 4000; ++i) {
    const auto count = static_cast<uint32_t>(expected.size());
    // at and to are positions counted from the head, not the indexes that ArrList links by;
    // IndexFromElemNmb turns one into the other. The range from at to to covers one to five
    // elements and stays inside the list.
    const uint32_t at = count ? random() % count : 0,
                   to = count ? at + random() % std::min(count - at, 5u) : 0;
    switch (count ? random() % 8 : 0) {
      case 0:
        EXPECT_EQ(list.Append(i), zqStatusOK);
        expected.push_back(i);
        break;
      case 1:
      case 2:
        EXPECT_EQ(list.InsertAfterIndex(list.IndexFromElemNmb(static_cast<int32_t>(at)), i), zqStatusOK);
        expected.insert(expected.begin() + at + 1, i);
        break;
      case 3:
        // InsertAfter takes a position, and -1 puts the element before the head.
        EXPECT_EQ(list.InsertAfter(static_cast<int32_t>(at) - 1, i), zqStatusOK);
        expected.insert(expected.begin() + at, i);
        break;
      case 4:
        list.RemoveFromList(list.IndexFromElemNmb(static_cast<int32_t>(at)),
                            list.IndexFromElemNmb(static_cast<int32_t>(to)));
        expected.erase(expected.begin() + at, expected.begin() + to + 1);
        break;
      case 5:
        // The list acts as a ring here: 1 2 3 4 with at = 2 becomes 3 4 1 2.
        list.ChangeHeadIndex(list.IndexFromElemNmb(static_cast<int32_t>(at)));
        std::rotate(expected.begin(), expected.begin() + at, expected.end());
        break;
      case 6:
        list.Reverse();
        // Reverse leaves the head where it is: 1 2 3 4 becomes 1 4 3 2.
        std::reverse(expected.begin() + 1, expected.end());
        break;
      default:
        // An element of the list itself, even when the list must grow for it.
        EXPECT_EQ(list.Append(*list.GetElem(static_cast<int32_t>(at))), zqStatusOK);
        expected.push_back(expected[at]);
    }
    ASSERT_EQ(Values(list), expected) << "step " << i;
  }
  const ArrList<int> copy(list, 32);
  EXPECT_EQ(Values(copy), expected);
}

TEST(ArrList, GrowsByTheIncrement) {
  ArrList<int> list(32);
  for (int i = 0; i < 33; ++i) list.Append(i);
  EXPECT_EQ(list.Capacity(), 96);
  EXPECT_EQ(list.EnsureMemReserve(INT32_MAX), zqStatusNoMemory);
  EXPECT_EQ(list.Count(), 33);
  // Taking away all 96 places would leave no room for the 33 elements.
  EXPECT_EQ(list.IncreaseSize(-96), zqStatusRefused);
}

TEST(ArrList, IteratorsWalkBothWays) {
  ArrList<int> list(4);
  EXPECT_EQ(list.initIterator().current(), nullptr);
  for (int i = 0; i < 5; ++i) list.Append(i);
  auto it = list.initIterator();
  EXPECT_EQ(*it.DeleteCurrentAndContinue(), 1);
  EXPECT_EQ(*++it, 2);
  EXPECT_EQ(*it.prev(), 1);
  it.startAtEnd();
  // A step past the end returns null but leaves the iterator on the last element.
  EXPECT_EQ(++it, nullptr);
  EXPECT_EQ(*it.current(), 4);
  EXPECT_EQ(*it--, 4);
  EXPECT_EQ(*it--, 3);
  it.restart();
  it++;
  EXPECT_EQ(*it.DeleteCurrentAndContinue(), 3);  // took the 2 behind the returned 1
  EXPECT_EQ(Values(list), (std::vector<int>{1, 3, 4}));
}

}  // namespace
