// Random edits on random pages. Whatever is done, and whichever layers are shown at the time: no object gets
// lost or hangs in two places, and links, order and partners in the drawing order agree.

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <set>
#include <string>
#include <vector>

#include "model/container.h"
#include "model/diagram.h"
#include "model/image.h"
#include "model/obj_iter.h"
#include "model/obj_list.h"
#include "model/paragraph.h"
#include "model/region.h"
#include "model/text_line.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

// Layers are numbered 1 to 3, and 0 stands for none, so Below(kLayers + 1) draws one of the four.
constexpr uint32_t kLayers = 3;

// A page with a generator of its own. Step makes one random edit, and IsSound then walks the tree
// and compares its leaves with m_leaves, the record of those that should exist. Edits that may add
// or remove leaves have to update that record; for the others an unchanged record is the test.
// IsSound draws from m_random too, so leaving out a check changes the edits that follow.
class Edits {
 public:
  explicit Edits(uint32_t seed) : m_random(seed), m_page("Page\n  Image layer=3 y0..10 x0..10") {
    for (int i = 0; i < 60; ++i) AddSomething();
    for (int i = 0; i < 20; ++i) {
      // Without any leaf both picks would be null and thus equal, so nothing is dereferenced.
      zqCSO *upper = Pick(zqAnyLeaf), *lower = Pick(zqAnyLeaf);
      if (upper != lower && !upper->IsInZOrder(*lower, false, true)) zqCSO::AddZOrderObjects(*upper, *lower);
    }
    // The record is taken when the page is finished; the additions above do not keep it up to
    // date.
    m_leaves = Leaves(*m_page.root);
  }

  /// Makes one edit; answers what it was.
  std::string Step() {
    // Half of the steps show everything, the others a single layer: a draw of 2 gives mask 4,
    // which leaves just the objects of layer 2 in view. The edits thus run with hidden objects
    // between the shown ones.
    m_page.ShowLayers(Below(2) ? ~0u : 1u << Below(kLayers + 1));
    // Twelve equal chances, of which splitting has two.
    switch (Below(12)) {
      case 0:
        // For these four moves a refusal is allowed, but an edit that reports success must have
        // put the object exactly there. The links are read with true, so a hidden object in
        // between counts as well.
        return Move("before",
                    [](zqCSO& a, zqCSO& b) { return !a.InsertBefore(&b) || &a == &b || b.Next(true) == &a; });
      case 1:
        return Move("after",
                    [](zqCSO& a, zqCSO& b) { return !a.InsertAfter(&b) || &a == &b || b.Prev(true) == &a; });
      case 2:
        return Move("first in", [](zqCSO& a, zqCSO& b) { return !a.Prepend(&b) || a.FirstKid(true) == &b; });
      case 3:
        return Move("last in", [](zqCSO& a, zqCSO& b) { return !a.Append(&b) || a.LastKid(true) == &b; });
      case 4:
        return Gather();
      case 5:
      case 6:
        return Split();
      case 7:
        return Merge();
      case 8:
        return Copy();
      case 9:
        return Delete();
      case 10:
        // The record of leaves stays as it is: flattening may take containers away, but no leaf.
        if (zqCSO* object = Pick(zqAnyContainer)) object->FlattenKids();
        return "flatten";
      default:
        AddSomething();
        // A new image is a new leaf, and Append may also refuse the object, so the record is taken
        // anew. Losses from earlier steps are not covered up by this as long as IsSound runs after
        // each step.
        m_leaves = Leaves(*m_page.root);
        return "add";
    }
  }

  ::testing::AssertionResult IsSound() {
    m_page.ShowLayers(~0u);
    // Notes each object when the walk reaches it. A second visit ends the check, which also keeps
    // a ring of links from running forever; later it tells living partners from dead ones.
    std::set<const zqCSO*> seen;
    std::vector<zqCSO*> order;
    for (zqCSO* at = m_page.root.get(); at != nullptr;) {
      if (!seen.insert(at).second) return ::testing::AssertionFailure() << "an object hangs in two places";
      order.push_back(at);
      uint32_t kids = 0;
      const zqCSO* prev = nullptr;
      for (zqCSO* kid = at->FirstKid(true); kid != nullptr; prev = kid, kid = kid->Next(true), ++kids) {
        if (kid->Parent() != at || kid->Prev(true) != prev)
          return ::testing::AssertionFailure() << "broken links";
        // Indices may have gaps but no equals; two kids with the same index would have no order
        // between them.
        if (prev != nullptr && prev->m_orderIndex >= kid->m_orderIndex) {
          return ::testing::AssertionFailure() << "the order does not ascend";
        }
      }
      if (at->LastKid(true) != prev || at->NumKids(true) != kids)
        return ::testing::AssertionFailure() << "broken list";
      // Goes down to the first kid, else up until an ancestor has a next sibling. Above the root
      // both pointers become null and the walk ends. It needs no recursion.
      zqCSO* next = at->FirstKid(true);
      for (; next == nullptr && at != nullptr; at = at->Parent()) next = at->Next(true);
      at = next;
    }
    for (size_t i = 1; i < order.size(); ++i) {
      // Each object is compared with one random object before it, since all pairs would be too
      // slow. The loop starts at 1 because Below(0) would divide by zero.
      const size_t other = Below(static_cast<uint32_t>(i));
      // An object and its ancestor are left out; of two separate objects the one met earlier in
      // the walk must compare as less.
      if (!order[i]->IsInTree(order[other]) && !order[other]->IsInTree(order[i]) &&
          order[other]->Compare(*order[i]) >= 0) {
        return ::testing::AssertionFailure() << "two objects compare against their order";
      }
      for (const bool list : {false, true}) {
        for (uint32_t n = 0; n < order[i]->SizeZOrderList(false, list); ++n) {
          const zqCSO* partner = order[i]->GetZOrderObject(n, list);
          // The address is looked up before the partner is used, so a pointer to a deleted object
          // is reported and not followed.
          if (!seen.count(partner)) return ::testing::AssertionFailure() << "a partner that is gone";
          // What stands in one list of an object must have that object in its opposite list.
          if (!partner->IsInZOrder(*order[i], false, !list))
            return ::testing::AssertionFailure() << "a one-sided partner";
        }
      }
    }
    // Compares addresses, not just numbers, so a leaf lost and another one gained do not cancel
    // out.
    const std::multiset<const zqCSO*> leaves = Leaves(*m_page.root);
    if (leaves != m_leaves) {
      return ::testing::AssertionFailure() << leaves.size() << " leaves instead of " << m_leaves.size();
    }
    return ::testing::AssertionSuccess();
  }

  std::string Text() { return m_page.Text(true); }

 private:
  // A number from 0 to n - 1; n must not be 0. All random choices go through here, so a seed that
  // fails can be run again.
  uint32_t Below(uint32_t n) { return static_cast<uint32_t>(m_random() % n); }

  // The walk must not climb past root, which may be a branch: Delete asks for the leaves of one
  // object, and the siblings of that object must not be among them.
  static std::multiset<const zqCSO*> Leaves(const zqCSO& root) {
    std::multiset<const zqCSO*> leaves;
    const zqCSO* at = &root;
    while (true) {
      if (at->IsOfType(zqAnyLeaf)) leaves.insert(at);
      const zqCSO* next = at->FirstKid(true);
      for (; next == nullptr && at != &root; at = at->Parent()) next = at->Next(true);
      if (next == nullptr) return leaves;
      at = next;
    }
  }

  /// Any object of these kinds, shown or not; null when there is none.
  zqCSO* Pick(uint32_t kinds) {
    // Collected in the order of the tree, not by address, so the same seed picks the same object
    // in the next run.
    std::vector<zqCSO*> found;
    for (zqCSO* at = m_page.root.get(); at != nullptr;) {
      if (at->IsOfType(kinds)) found.push_back(at);
      zqCSO* next = at->FirstKid(true);
      for (; next == nullptr && at != nullptr; at = at->Parent()) next = at->Next(true);
      at = next;
    }
    return found.empty() ? nullptr : found[Below(static_cast<uint32_t>(found.size()))];
  }

  std::unique_ptr<zqCSO> NewObject() {
    // Five of nine draws make a kind of container or a line, the other four an image, which is the
    // one leaf made here.
    switch (Below(9)) {
      case 0:
        return std::make_unique<zqContainer>("Div", zqTypeContainer, true);
      case 1:
        return std::make_unique<zqParagraph>("P", true);
      case 2:
        return std::make_unique<zqRegion>(true);
      case 3:
        return std::make_unique<zqTextLine>(true);
      case 4:
        return std::make_unique<zqFigure>("Figure", true);
      default: {
        auto image = std::make_unique<zqImage>(true);
        const auto x = static_cast<int32_t>(Below(5000)), y = static_cast<int32_t>(Below(6000));
        // The 1 keeps boxes from being empty: a draw of 0 gives a width of 1, a draw of 299 gives
        // 300.
        image->SetRect(
            zqRect(y, y + 1 + static_cast<int32_t>(Below(300)), x, x + 1 + static_cast<int32_t>(Below(300))),
            zqPathBoth);
        image->CalculateOutline(false, 0);
        return image;
      }
    }
  }

  void AddSomething() {
    std::unique_ptr<zqCSO> object = NewObject();
    // A third of the objects draw from 0 to 3, and a quarter of these get 0 again, so about one
    // object in four is on a layer.
    object->m_ocId = Below(3) == 0 ? Below(kLayers + 1) : 0;
    zqCSO* parent = Pick(zqTypePage | zqTypeTextLine | zqAnyContainer);
    // The tree owns the object only after a successful Append; a refused one is deleted at the end
    // of the function.
    if (parent->Append(object.get())) (void)object.release();
  }

  template <class Place>
  std::string Move(const char* where, Place place) {
    // The page itself is a possible target, so target is not null; object is null when the page is
    // empty. The object may hold the target, in which case the move has to be refused.
    zqCSO *target = Pick(~uint32_t{zqAnyLeaf}), *object = Pick(~uint32_t{zqTypePage});
    EXPECT_TRUE(object == nullptr || place(*target, *object)) << where;
    return std::string("move ") + where;
  }

  std::string Gather() {
    zqObjList<zqCSO> list;
    zqCSO* parent = Pick(zqTypePage | zqAnyContainer);
    // Without true, hidden kids are passed over, so a group may be formed around objects that stay
    // behind.
    for (zqCSO* kid = parent->FirstKid(); kid != nullptr; kid = kid->Next()) {
      if (Below(2)) list.add(*kid);
    }
    if (list.isEmpty()) return "gather nothing";
    auto group = std::make_unique<zqContainer>("Div", zqTypeContainer, true);
    EXPECT_TRUE(list.MoveUnder(group.get(), Below(2) != 0, Below(2) != 0));
    // Once it has a parent the group belongs to the tree, and keeping it here would delete it
    // twice.
    if (group->Parent() != nullptr) (void)group.release();
    return "gather";
  }

  std::string Split() {
    zqCSO* object = Pick(zqTypeTextLine | zqAnyContainer);
    if (object == nullptr) return "split nothing";
    // Earlier edits may have moved things, so the bounds are worked out again before the middle is
    // read from them.
    m_page.root->CalculateBounds(true, 0);
    object->CalculateBounds(true, 0);
    const bool vertical = Below(2) != 0;
    // The middle of the box: left 100 and width 50 give a cut at 125.
    const int32_t at = vertical ? object->m_visRect.left + object->m_visRect.Width() / 2
                                : object->m_visRect.top + object->m_visRect.Height() / 2;
    const zqCSO* second = object->Split(at, vertical, true, false);
    // Null means that there was nothing to split; otherwise the second half must directly follow
    // the first, with no hidden object between them.
    EXPECT_TRUE(second == nullptr || second == object->Next(true));
    return "split";
  }

  std::string Merge() {
    zqCSO *a = Pick(zqTypeTextLine | zqAnyContainer), *b = Pick(zqTypeTextLine | zqAnyContainer);
    // Both picks use the same kinds, so when a is not null b is not either. Merging an object with
    // its own ancestor would make a ring, hence the last two tests.
    if (a == nullptr || a == b || a->m_type != b->m_type || a->IsInTree(b) || b->IsInTree(a))
      return "merge nothing";
    if (Below(2)) {
      a->SimpleMerge(b);
      return "simple merge";
    }
    // Combine empties b but leaves it in the tree, so it is deleted here; after a refusal b stays
    // as it was.
    if (a->Combine(*b, Below(2) != 0)) {
      EXPECT_EQ(b->NumKids(true), 0u);
      zqCSO::Delete(b, false);
    }
    return "combine";
  }

  std::string Copy() {
    zqCSO* object = Pick(zqTypeTextLine | zqAnyContainer);
    // The record of leaves is not touched, so Copy(false) must bring none along; a copied leaf
    // would show up as one too many.
    std::unique_ptr<zqCSO> copy = object != nullptr ? object->Copy(false) : nullptr;
    if (copy != nullptr && object->InsertAfter(copy.get())) (void)copy.release();
    return "copy";
  }

  std::string Delete() {
    if (Below(3) == 0) {
      // Cleaning up may remove containers, but the leaves must survive, as the record is not
      // changed.
      zqCSO::CleanUpTree(m_page.root.get(), Below(2) != 0, false);
      return "clean up";
    }
    zqCSO* object = Pick(~uint32_t{zqTypePage});
    if (object == nullptr) return "delete nothing";
    // Done before the deletion, since the object cannot be walked afterwards. Either way of
    // deleting must take along what is below the object.
    for (const zqCSO* leaf : Leaves(*object)) m_leaves.erase(leaf);
    EXPECT_TRUE(Below(2) ? zqCSO::Delete(object, false) : zqCSO::DeleteTree(object, false));
    return "delete";
  }

  std::mt19937 m_random;
  TestPage m_page;
  std::multiset<const zqCSO*> m_leaves;
};

TEST(RandomEdits, NothingIsLostAndAllLinksAgree) {
  // That makes 150 * 100 = 15,000 edits, with the first failure ending the test. The text of the
  // page before each edit is kept, because afterwards the state that led to the failure is gone.
  for (uint32_t seed = 1; seed <= 150; ++seed) {
    Edits edits(seed);
    std::string before = edits.Text();
    for (int step = 0; step < 100; ++step) {
      const std::string what = edits.Step();
      ASSERT_TRUE(edits.IsSound()) << "seed " << seed << ", step " << step << ": " << what << "\nbefore:\n"
                                   << before << "after:\n"
                                   << edits.Text();
      before = edits.Text();
    }
  }
}

TEST(DeepTree, DoesNoHarm) {
  // Deep enough that code calling itself for each level would run out of stack.
  constexpr uint32_t kLevels = 100'000;
  TestPage page("Page\n  TextLine \"Down here\" @line");
  // Each new container takes the place of the old top and that under it.
  zqCSO* top = page["line"];
  for (uint32_t i = 0; i < kLevels; ++i) {
    auto* container = new zqContainer("Div", zqTypeContainer, false);
    ASSERT_TRUE(page.root->Append(container));
    // Moves the old top out of the page, so the page keeps a single kid and the line sinks one
    // level deeper each time.
    ASSERT_TRUE(container->Append(top));
    top = container;
  }
  zqTmpStr<char> text;
  page.root->GetTextString(text);
  EXPECT_TRUE(text == "Down here");
  page.root->CalculateBounds(true, 0);
  // The line is the one thing with a size, so its bounds must arrive unchanged at the outermost
  // container.
  EXPECT_EQ(top->m_visRect, page["line"]->m_visRect);
  EXPECT_EQ(page.root->NumDescendentsOfType(zqTypeContainer), kLevels);
  EXPECT_EQ(page.root->WritingMode(), zqWriteLrTb);
  EXPECT_EQ(page.root->Orientation(false), zqOrientUpright);
  EXPECT_TRUE(page.root->HasGlyphType(zqGlyphLetter));
  EXPECT_FALSE(top->IsWhite(255, true));
  page.root->SetKidOrderIndices(true);
  // An object comes after the ancestor that holds it.
  EXPECT_EQ(page["line"]->Compare(*top), 1);
  zqObjBag_It<zqCSO> lines(*page.root, zqTypeTextLine);
  EXPECT_EQ(lines++, page["line"]);
  EXPECT_EQ(lines++, nullptr);
  // Starts over from the end, so that the same line is found walking backwards.
  lines.restart(false);
  EXPECT_EQ(lines--, page["line"]);
  ASSERT_TRUE(zqCSO::DeleteTree(page["line"], false));
  // With the line gone the containers hold nothing, and the cleaning must remove the whole chain.
  ASSERT_TRUE(zqCSO::CleanUpTree(page.root.get(), true, false));
  EXPECT_EQ(page.root->NumKids(true), 0u);
}

}  // namespace
