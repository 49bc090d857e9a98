/*
 * Exercises the linked lists and small arrays by changing them and then reading back their whole
 * content. Keys and Order turn a list into a string and check the backward links and the tail on
 * the way, so that one comparison covers both order and linkage. Counted tells how often a payload
 * was destroyed. The longest test runs random changes against a plain sorted vector of the same
 * element pointers.
 */
#include "foundation/list.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <string>
#include <vector>

#include "foundation/dbllist.h"
#include "foundation/smallarray.h"
#include "foundation/subclass.h"

namespace {

struct Counted {
  explicit Counted(int* ended) : ended(ended) {}
  ~Counted() { ++*ended; }
  int* ended;
};

std::string Keys(const zqList& list) {
  std::string text;
  const zqListElement* prev = nullptr;
  for (const zqListElement* e = list.Head(); e; prev = e, e = e->Next()) {
    EXPECT_EQ(e->Prev(), prev);
    // An element with an empty name shows its number instead. String() is read without a check, so
    // it has to point to an empty string even for elements added with a null name.
    text += *e->String() ? e->String() : std::to_string(e->Numeric());
    text += ' ';
  }
  EXPECT_EQ(list.Tail(), prev);
  return text;
}

TEST(List, DestroysOwnedPayloadsOnce) {
  int first = 0, second = 0, borrowed = 0;
  Counted mine(&borrowed);
  {
    zqList list(zqListById);
    EXPECT_TRUE(list.Add(7, nullptr, new Counted(&first), zqOwnedToo));
    // The key 7 is taken, so the element is refused, but the payload was already handed over: it
    // is destroyed at once, not left to the caller.
    EXPECT_FALSE(list.Add(7, nullptr, new Counted(&second), zqOwnedToo));
    EXPECT_EQ(second, 1);
    EXPECT_TRUE(list.Add(8, nullptr, &mine, zqNotOwned));
    EXPECT_EQ(first, 0);
  }
  EXPECT_EQ(first, 1);
  EXPECT_EQ(second, 1);
  EXPECT_EQ(borrowed, 0);
}

TEST(List, OrdersByName) {
  zqList list(zqListByName);
  for (const char* name : {"pear", "", "fig", "apple", "", "fig"}) list.Add(1, name, nullptr, zqNotOwned);
  // The second "fig" is refused as a duplicate, while both empty names stay, at the front and
  // shown as their number 1. Empty names thus do not count as equal, and Find("") has nothing to
  // give.
  EXPECT_EQ(Keys(list), "1 1 apple fig pear ");
  EXPECT_EQ(list.Find(""), nullptr);
  EXPECT_STREQ(list.Find("fig")->String(), "fig");
  list.Append(1, "bean", nullptr, zqNotOwned);  // only Add keeps the order
  EXPECT_EQ(list.Find("bean"), nullptr);
}

TEST(List, KeepsTheMostRecentFirst) {
  zqList list(0x04, 3);
  for (std::uint32_t key : {1, 2, 3, 4}) list.Append(key, nullptr, nullptr, zqNotOwned);
  // New elements go to the front, and of the four keys the oldest, 1, has dropped out. Find is no
  // mere query in such a list: it moves what it finds to the front.
  EXPECT_EQ(Keys(list), "4 3 2 ");
  list.Find(2);
  EXPECT_EQ(Keys(list), "2 4 3 ");
}

TEST(List, MovesBetweenLists) {
  zqList a(zqListById), b;
  for (std::uint32_t key : {5, 1, 3, 1}) b.Append(key, nullptr, nullptr, zqNotOwned);
  EXPECT_FALSE(a.Add(&b));  // stops at the second 1 and gives it back
  EXPECT_EQ(Keys(a), "1 3 5 ");
  EXPECT_EQ(Keys(b), "1 ");
  EXPECT_TRUE(b.Append(&b));
  EXPECT_TRUE(b.Prepend(&a));
  EXPECT_EQ(Keys(b), "1 3 5 1 ");
  zqListElement *x = b.Head(), *y = b.Tail()->Prev();
  // Takes the two pointers by reference and exchanges them as well, so x still names the first
  // place, which now holds 5.
  b.SwapIncRefs(x, y);
  EXPECT_EQ(Keys(b), "5 3 1 1 ");
  EXPECT_EQ(x, b.Head());
  b.Swap(b.GetNth(1), b.GetNth(2));
  EXPECT_EQ(Keys(b), "5 1 3 1 ");
  EXPECT_EQ(b.GetNth(4), nullptr);
}

// Long lists find through an index; it must give what a plain walk gives, through every kind of change.
TEST(List, IndexAgreesWithAWalk) {
  std::mt19937 random(5);
  for (const std::uint16_t flags :
       {zqListById | 0, zqListById | zqListDuplicates, zqListByName | zqListDuplicates}) {
    const bool byName = flags & zqListByName;
    zqList list(flags);
    std::vector<zqListElement*> plain;  // in order
    const auto key = [&](const zqListElement* e) { return std::stoi(e->String()); };
    for (int step = 0; step < 6000; ++step) {
      // All keys have four digits, so their order as strings is the same as their order as numbers
      // and one model serves both kinds of list.
      const std::uint32_t k = 1000 + random() % 300;
      const std::string name = std::to_string(k);
      const auto less = [&](const zqListElement* e, int v) { return key(e) < v; };
      const auto first = std::lower_bound(plain.begin(), plain.end(), static_cast<int>(k), less);
      const auto past = std::lower_bound(first, plain.end(), static_cast<int>(k + 1), less);
      zqListElement* found = byName ? list.Find(name.c_str()) : list.Find(k);
      ASSERT_EQ(found, first == past ? nullptr : *first);
      for (auto it = first; it != past; ++it) {
        ASSERT_EQ(found, *it);
        // FindNext goes on from the last search, so no other search may come between. Equal keys
        // must come in the order in which they were added.
        found = byName ? list.FindNext(name.c_str()) : list.FindNext(k);
      }
      ASSERT_EQ(found, nullptr);
      // Two steps in three try to add. Without duplicates the list settles near 150 elements,
      // where half of the 300 keys are refused; with duplicates it grows to about 2000.
      if (random() % 3 || plain.empty()) {
        auto* e = new zqListElement(k, name.c_str(), nullptr, zqNotOwned);
        // A refused element remains the caller's and is deleted below, unlike a payload passed
        // straight to Add.
        const bool taken = list.Add(e);
        ASSERT_EQ(taken, first == past || (flags & zqListDuplicates));
        if (taken)
          plain.insert(past, e);
        else
          delete e;
      } else {
        const auto gone = plain.begin() + static_cast<std::ptrdiff_t>(random() % plain.size());
        list.Delete(*gone);
        plain.erase(gone);
      }
      ASSERT_EQ(list.GetCount(), plain.size());
    }
    for (std::size_t i = 0; i < plain.size(); ++i)
      ASSERT_EQ(list.GetNth(static_cast<std::int32_t>(i)), plain[i]);
    plain.front()->Numeric(5000);  // out of order from here on: Find walks and stops at the first greater key
    plain.front()->String("5000");
    EXPECT_EQ(byName ? list.Find(plain.back()->String()) : list.Find(plain.back()->Numeric()), nullptr);
  }
}

struct Node : zqDblListNode {
  explicit Node(int key) : key(key) {}
  bool IsLessThan(zqDblListNode* other) override { return key < static_cast<Node*>(other)->key; }
  int key;
};

std::string Order(const zqDblList& list) {
  std::string text;
  const zqDblListNode* prev = nullptr;
  for (zqDblListNode* n = list.Head(); n; prev = n, n = n->Next()) {
    EXPECT_EQ(n->Prev(), prev);
    text += std::to_string(static_cast<Node*>(n)->key) + ' ';
  }
  EXPECT_EQ(list.Tail(), prev);
  return text;
}

TEST(DblList, InsertsSorted) {
  const struct {
    std::vector<int> nodes;
    int key;
    // A new 5 goes before the one in 1 3 5 7 (index 2) but behind the one in 5 7 (index 1), so
    // nothing may depend on the order of equal nodes.
    std::int32_t index;  // among equals, the end of the list that decides first says where
  } cases[] = {{{}, 1, 0},           {{1, 3, 5, 7}, 4, 2}, {{1, 3, 5, 7}, 0, 0}, {{1, 3, 5, 7}, 9, 4},
               {{1, 3, 5, 7}, 5, 2}, {{5, 7}, 5, 1},       {{5, 5}, 5, 2}};
  for (const auto& c : cases) {
    zqSubDblList list;
    for (int key : c.nodes) list.Append(new Node(key));
    auto* n = new Node(c.key);
    list.InsertSorted(n);
    EXPECT_EQ(list.GetIndexOf(n), c.index) << Order(list);
    EXPECT_EQ(list.GetNode(static_cast<std::uint32_t>(c.index)), n);
  }
}

TEST(DblList, RelinksNodes) {
  zqDblList list;
  for (int key = 0; key < 5; ++key) list.Append(new Node(key));
  list.Swap(list.Head(), list.Tail());
  EXPECT_EQ(Order(list), "4 1 2 3 0 ");
  // Neighbours, with the later one given first: each node's link to the other must not end up
  // pointing to itself.
  list.Swap(list.GetNode(2), list.GetNode(1));
  EXPECT_EQ(Order(list), "4 2 1 3 0 ");
  list.Swap(list.GetNode(1), list.GetNode(3));
  EXPECT_EQ(Order(list), "4 3 1 2 0 ");
  list.Replace(list.Tail(), new Node(9));
  zqDblListNode* n = list.GetNode(1);
  list.Detach(n);
  EXPECT_EQ(n->Next(), list.GetNode(1));  // a walk can step on from a detached node
  EXPECT_EQ(list.GetIndexOf(n), -1);
  EXPECT_FALSE(list.Contains(n));
  // A null second argument puts the node at the head.
  list.Insert(n, nullptr);
  EXPECT_EQ(Order(list), "3 4 1 2 9 ");
  EXPECT_EQ(list.GetCount(), 5u);
}

TEST(SmallArray, AddsAndDetaches) {
  zqArray<int> a(4);
  const int values[] = {1, 2, 3, 4, 5, 6};
  EXPECT_EQ(a[0], nullptr);
  EXPECT_TRUE(a.Add(values, 6));
  EXPECT_TRUE(a.Add(a[1], 3));  // from its own block, which grows
  EXPECT_FALSE(a.Add(values, -1));
  EXPECT_TRUE(a.Detach(0));
  EXPECT_TRUE(a.Detach(7));
  EXPECT_FALSE(a.Detach(7));
  std::vector<int> left;
  for (std::int32_t i = 0; a[i]; ++i) left.push_back(*a[i]);
  EXPECT_EQ(left, (std::vector<int>{2, 3, 4, 5, 6, 2, 3}));

  zqMapArray<std::uint16_t, std::string> map(4);
  map.Add(7, "old");
  map.Add(7, "new");
  // Both entries for the key are kept and the earlier one is found, until Detach takes it away and
  // uncovers the later.
  EXPECT_EQ(*map.Find(7), "old");
  EXPECT_TRUE(map.Detach(7));
  EXPECT_EQ(*map.Find(7), "new");
  EXPECT_FALSE(map.Detach(8));

  zqMiniArray<int> mini;
  EXPECT_FALSE(mini.AddData(0, values));
  for (int i = 0; i < 9; ++i) EXPECT_TRUE(mini.AddData(1, &i));
  EXPECT_EQ(mini.GetCapacity(), 16u);
  EXPECT_EQ(mini.GetData()[8], 8);
  // With false the block is kept for reuse, so the capacity stays at 16.
  mini.FreeData(false);
  EXPECT_EQ(mini.GetCapacity(), 16u);
}

}  // namespace
