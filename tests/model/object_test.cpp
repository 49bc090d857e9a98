// What all content objects have in common: order, walks, directions, properties.

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "model/container.h"
#include "model/obj_iter.h"
#include "model/obj_list.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

/// The names of objects, each of one letter.
class Named : public TestPage {
 public:
  Named(std::string_view text, std::string_view names) : TestPage(text), m_names(names) {}
  // Letters are tried in the order of m_names, and the page throws for a name it doesn't have. So
  // '?' comes back only when each letter names an object and none of them is this one.
  char NameOf(const zqCSO* object) const {
    for (const char name : m_names) {
      if ((*this)[std::string(1, name)] == object) return name;
    }
    return '?';
  }
  // Gives the order of the kids as a short string, which the tests compare at a glance.
  std::string Kids(const zqCSO* parent) const {
    std::string names;
    for (const zqCSO* kid = parent->FirstKid(true); kid != nullptr; kid = kid->Next(true))
      names += NameOf(kid);
    return names;
  }

 private:
  std::string m_names;
};

// First moves one kid among its siblings, then puts two of them under a new group. The order
// indices have to be set before the move, or there would be nothing to find a value between.
TEST(Object, AMoveKeepsDocumentOrder) {
  Named page(R"(Page
  TextRun "a" @a x0..100 y0..20
  TextRun "b" @b x0..100 y20..40
  TextRun "c" @c x0..100 y40..60
  TextRun "d" @d x0..100 y60..80
)",
             "abcdk");
  page.root->SetKidOrderIndices(false);
  // The argument is what moves: d goes to the place right behind a.
  ASSERT_TRUE(page["a"]->InsertAfter(page["d"]));
  EXPECT_EQ(page.Kids(page.root.get()), "adbc");
  // The value fits four kids spread evenly over 32 bits: a at 0x33333333 and b at 0x66666666,
  // whose sum halved is 0x4CCCCCCC.
  EXPECT_EQ(page["d"]->m_orderIndex, 0x4CCCCCCCu);  // between its neighbours, which keep theirs
  EXPECT_EQ(page.session->m_process.GetModifyData(zqModifyMoved), uint32_t{zqTypeTextRun});

  zqObjList<zqCSO> list;
  // Added in the wrong order on purpose of the check below: the group must hold them as the
  // document has them, a before d, and not as the list does.
  list.add(*page["d"]);
  list.add(*page["a"]);
  auto* group = new zqContainer("Div", zqTypeContainer, true);
  ASSERT_TRUE(list.MoveUnder(group, false, false));
  EXPECT_EQ(page.root->FirstKid(), group);
  EXPECT_EQ(page.Kids(group), "ad");
  // The rows 0..20 of a and 60..80 of d together span 0..80, though b and c, which lie between
  // them, stay outside the group.
  EXPECT_EQ(group->m_visRect, zqRect(0, 80, 0, 100));
}

// The 300 kids go into one gap, either right before b or right behind a. With halving alone a
// 32-bit gap would be used up after some thirty of them, so indices nearby must be given out anew.
// That c keeps its index shows that this doesn't spread over the whole row of kids.
TEST(Object, ManyKidsPutInAtOnePlaceStayInOrderAndLeaveFarOnesAlone) {
  for (const bool forwards : {true, false}) {
    Named page(R"(Page
  TextRun "a" @a x0..100 y0..20
  TextRun "b" @b x0..100 y20..40
  TextRun "c" @c x0..100 y40..60
)",
               "abc");
    page.root->SetKidOrderIndices(false);
    const uint64_t ofLast = page["c"]->m_orderIndex;
    for (int32_t i = 0; i < 300; ++i) {
      auto* kid = new zqContainer("Div", zqTypeContainer, true);
      ASSERT_TRUE(forwards ? page["b"]->InsertBefore(kid) : page["a"]->InsertAfter(kid));
      // Checked after each kid, so a failure names the step at which the order broke.
      ASSERT_TRUE(page.root->CheckKidOrderIndices(false)) << i;
    }
    EXPECT_EQ(page["c"]->m_orderIndex, ofLast);
  }
}

// 200 rules across and 200 down would leave a grid with thousands of holes if their outlines were
// joined exactly. The new parent is expected to settle for the rectangle around them.
TEST(Object, AGridOfManyRulesGivesItsNewParentOnePlainOutline) {
  std::string text = "Page\n  Artifact @to\n";
  for (int at = 0; at < 2000; at += 10) {
    const std::string across = std::to_string(at) + ".." + std::to_string(at + 2);
    text += "  HorzLine x0..2000 y" + across + "\n  VertLine y0..2000 x" + across + "\n";
  }
  TestPage page(text);
  zqObjList<zqCSO> rules;
  // The rules are collected before they are moved, because a move changes what Next() gives.
  for (zqCSO* rule = page["to"]->Next(); rule != nullptr; rule = rule->Next()) rules.add(*rule);
  ASSERT_TRUE(rules.MoveUnder(page["to"], false, false));
  EXPECT_TRUE(page["to"]->VisOutline().IsRect());
  EXPECT_EQ(page["to"]->VisOutline().GetRect(), zqRect(0, 2000, 0, 2000));
}

// Runs with 5 and with 100 objects, so that a short list and a long one must end in the same
// order.
TEST(Object, ManyKidsAreSortedByPaintingOrderAsFewAre) {
  for (const int count : {5, 100}) {
    TestPage page("Page\n  Container @from\n  Container @to");
    std::vector<zqCSO*> made;
    for (int i = 0; i < count; ++i) made.push_back(new zqContainer("", zqTypeContainer, true));
    // The even ones stand there already; the others come last to first.
    for (int i = 0; i < count; i += 2) page["to"]->Append(made[static_cast<std::size_t>(i)]);
    // Putting each one in front turns them round, so the odd ones stand under their first parent
    // in the order opposite to the one wanted.
    for (int i = 1; i < count; i += 2) page["from"]->Prepend(made[static_cast<std::size_t>(i)]);
    zqObjList<zqCSO> list;
    for (zqCSO* object : made) list.add(*object);
    ASSERT_TRUE(list.MoveUnder(page["to"], true, true));
    const zqCSO* kid = page["to"]->FirstKid();
    // The check stops the test when the kids run out early, so Next() isn't called on null.
    for (int i = 0; i < count; ++i, kid = kid->Next()) ASSERT_EQ(kid, made[static_cast<std::size_t>(i)]) << i;
    EXPECT_EQ(kid, nullptr);
  }
}

// Runs each walk forwards and backwards and expects the same objects in document order, a parent
// before its kids. Excluded types hide what is below them too: without diagrams and artifacts, b,
// c and d are gone. A depth of 1 reaches only the kids of the page, which leaves e, and 0 sets no
// limit. The region that must hold a table is p, since q has none.
TEST(Object, WalksHandOutWhatPasses) {
  Named page(R"(Page
  Region @p
    TextLine "a" @a
    Table
      TableRow
        TableCell
          TextLine "b" @b
  Region @q
    Artifact
      TextLine "c" @c
  Figure @f
    TextLine "d" @d
    GraphicRect @g fill=white
  TextLine "e" @e
  GraphicRect @h fill=black
)",
             "abcdefghpq");
  constexpr uint32_t line = zqTypeTextLine, rect = zqTypeRect, region = zqTypeRegion;
  const struct {
    uint32_t include;
    const char* aspect;
    uint32_t holding, exclude;
    int32_t depth;
    const char* expected;
  } cases[] = {
      {line, nullptr, 0, 0, 0, "abcde"},
      {line, nullptr, 0, zqAnyDiagram | zqTypeArtifact, 0, "ae"},
      {line, nullptr, 0, 0, 1, "e"},
      {line, nullptr, 0, 0, 2, "ade"},
      {region, nullptr, zqTypeTable, 0, 0, "p"},
      {rect, "white", 0, 0, 0, "g"},
      {rect, nullptr, 0, 0, 0, "gh"},
      {region | line | zqTypeFigure, nullptr, 0, 0, 0, "pabqcfde"},
      {zqTypeImage, nullptr, 0, 0, 0, ""},
  };
  for (const auto& c : cases) {
    zqObjBag_It<zqCSO> walk(*page.root, c.include, c.aspect, c.holding, nullptr, c.exclude, nullptr, 0,
                            nullptr, true, c.depth);
    std::string forwards, backwards;
    // Asked before the first step; counting must not use up the walk that follows.
    EXPECT_EQ(walk.count(true), static_cast<int32_t>(std::string(c.expected).size()));
    while (const zqCSO* object = walk++) forwards += page.NameOf(object);
    // Sets the walk to its far end, so that the steps back start from the last object.
    walk.restart(false);
    while (const zqCSO* object = walk--) backwards.insert(0, 1, page.NameOf(object));
    EXPECT_EQ(forwards, c.expected);
    EXPECT_EQ(backwards, c.expected);
  }
}

// Start is less than End and Before less than After in each mode, also where reading goes left or
// up, so these values can't be plain page coordinates. The two position functions must undo each
// other, and the edges must agree with the corners turned the same way.
TEST(Object, EdgesFollowTheWritingMode) {
  TestPage page("Page y0..2000 x0..1000\n  Container @c y100..300 x50..250");
  zqCSO& object = *page["c"];
  const zqRect r = object.m_visRect;
  for (int m = zqWriteLrTb; m <= zqWriteBtRl; ++m) {
    const auto mode = static_cast<zqWritingMode>(m);
    object.SetWritingMode(mode, true);
    EXPECT_LT(object.Start(), object.End()) << m;
    EXPECT_LT(object.Before(), object.After()) << m;
    // The corner at which reading begins has the least of both coordinates.
    int32_t first[2] = {INT32_MAX, INT32_MAX};
    for (const zqPoint& corner : {zqPoint(r.top, r.left), zqPoint(r.top, r.right), zqPoint(r.bottom, r.left),
                                  zqPoint(r.bottom, r.right)}) {
      int32_t x = corner.x, y = corner.y;
      object.EffectivePosition(x, y, mode);
      first[0] = std::min(first[0], x);
      first[1] = std::min(first[1], y);
      object.ActualPosition(x, y, mode);
      EXPECT_EQ(zqPoint(y, x), corner) << m;
    }
    EXPECT_EQ(first[0], object.Start()) << m;
    EXPECT_EQ(first[1], object.Before()) << m;
    // The setters work on this copy, so the object is the same for the next mode. A start moved on
    // by 10 shortens the line direction by 10, and an end moved by 20 adds 20 across it.
    zqRect moved = r;
    object.SetStart(object.Start() + 10, &moved);
    object.SetAfter(object.After() + 20, &moved);
    EXPECT_EQ(object.Inline(&moved), object.Inline() - 10) << m;
    EXPECT_EQ(object.Block(&moved), object.Block() + 20) << m;
  }
}

TEST(Object, DirectionComesWithTheText) {
  TestPage page(
      "Page\n  Container @outer\n    Container @inner\n      Image\n  TextLine \"a\" @line\n  Container "
      "@other");
  zqCSO& outer = *page["outer"];
  for (int i = 0; i < 2; ++i) {  // the second answer is remembered
    EXPECT_STREQ(outer.OrientStr(), "<unknown>");
    EXPECT_STREQ(outer.WrModeStr(), "<unknown>");
  }
  // An appended container without text brings no direction, so the remembered answer may stay. The
  // line appended next does bring one, and the "unknown" remembered further up has to go.
  ASSERT_TRUE(page["inner"]->Append(page["other"]));
  EXPECT_STREQ(outer.WrModeStr(), "<unknown>");
  ASSERT_TRUE(page["other"]->Append(page["line"]));
  EXPECT_STREQ(outer.OrientStr(), "0");
  EXPECT_STREQ(outer.WrModeStr(), "LrTb");

  // A kid that is given a direction gives it to those above.
  TestPage second("Page\n  Container @outer\n    Container @inner");
  EXPECT_EQ(second["outer"]->WritingMode(), zqWriteUnknown);
  second["inner"]->SetWritingMode(zqWriteTbRl, true);
  EXPECT_EQ(second["outer"]->WritingMode(), zqWriteTbRl);
  EXPECT_EQ(second["outer"]->Orientation(true), zqOrientUnknown);
  second["inner"]->SetOrientation(zqOrientCW, true);
  EXPECT_EQ(second["outer"]->Orientation(true), zqOrientCW);

  // Text of a hidden layer says nothing until the layer is shown.
  TestPage layered("Page\n  Container @box\n    TextLine @line\n      TextRun \"a\" layer=1");
  // Bit 0 stands for objects without a layer and bit 1 for layer 1, so 1 hides the text and 3
  // shows it.
  layered.ShowLayers(1);
  // Sets both back to unknown, so that the next question has to be answered from the text.
  for (const char* name : {"box", "line"}) layered[name]->SetWritingMode(zqWriteUnknown, false);
  EXPECT_EQ(layered["box"]->WritingMode(), zqWriteUnknown);
  layered.ShowLayers(3);
  EXPECT_EQ(layered["box"]->WritingMode(), zqWriteLrTb);
}

// Names are found whatever their case. Digits behind "white" and "black" are hexadecimal limits:
// gray 128 is 0x80, so it is as light as white80 but not as white81, and dark enough for black81.
// Something that is no number, as in whiteG0, makes the answer no, and so do an unknown name and
// null.
TEST(Object, PropertiesHaveNames) {
  TestPage page(R"(Page
  GraphicRect @rect fill=gray128 y0..100 x0..100
  Container @box
    TextLine "abc" @line
    TextLine "def"
)");
  const struct {
    const char *object, *aspect;
    bool has;
  } cases[] = {
      {"rect", "Childless", true},   {"rect", "parent", false},    {"rect", "FIRST", true},
      {"rect", "last", false},       {"rect", "singleton", false}, {"rect", "white80", true},
      {"rect", "white81", false},    {"rect", "black81", true},    {"rect", "whiteG0", false},
      {"rect", "blackG0", false},    {"rect", "white", false},     {"rect", "whitesmoke", false},
      {"rect", "rectangular", true}, {"rect", "nonclipped", true}, {"rect", "uncovered", true},
      {"box", "Latin", true},        {"box", "FarEast", false},    {"box", "LRTB", true},
      {"box", "Vert", false},        {"box", "orientStd", true},   {"box", "oreientMixed", false},
      {"box", "parent", true},       {"line", "sibling", true},    {"line", "no such name", false},
      {"line", nullptr, false},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(page[c.object]->HasAspect(c.aspect), c.has)
        << c.object << ' ' << (c.aspect ? c.aspect : "null");
  }
  // Set on the root but asked of a line deep inside, so it must reach down the tree.
  page.root->SetCreate(false, true, zqAllTypes);
  EXPECT_TRUE(page["line"]->HasAspect("old"));
  page["line"]->SetCreate(true, false, zqAllTypes);
  EXPECT_TRUE(page["line"]->HasAspect("new"));
}

TEST(Object, AMoveMustKeepThePaintingOrder) {
  Named page(R"(Page
  GraphicRect @a fill=red y0..100 x0..100
  GraphicRect @b fill=green y50..150 x0..100
  Container @k
    GraphicRect @c fill=blue y100..200 x0..100
  GraphicRect @d fill=red y500..600 x0..100
)",
             "abcdk");
  zqCSO &a = *page["a"], &b = *page["b"], &c = *page["c"], &d = *page["d"];
  // Records that b lies over a and c over b. The object d touches none of them and may be painted
  // at any time.
  ASSERT_TRUE(zqCSO::AddZOrderObjects(b, a) && zqCSO::AddZOrderObjects(c, b));
  EXPECT_TRUE(page.root->IsValidZOrder(true));
  EXPECT_TRUE(a.HasAspect("covering"));  // something that covers lies over it
  EXPECT_FALSE(d.InsertAfterZOrderOK(&a, true, true));
  EXPECT_TRUE(a.InsertBeforeZOrderOK(&d, true, true));
  // Moving k would take c along, and c would then come before b, over which it lies.
  EXPECT_FALSE(a.InsertBeforeZOrderOK(page["k"], true, true));
  // The move itself does not ask whether the order allows it, so the page is now painted wrongly:
  // a comes after b and c. Putting a back before b mends it.
  ASSERT_TRUE(d.InsertAfter(&a));
  EXPECT_FALSE(page.root->IsValidZOrder(true));
  ASSERT_TRUE(b.InsertBefore(&a));
  EXPECT_TRUE(page.root->IsValidZOrder(true));

  // What no longer overlaps is forgotten on both sides.
  b.SetOutline(zqRect(800, 900, 0, 100), zqPathVisible);
  EXPECT_FALSE(b.RecalcZOrders() && b.SizeZOrderList(false, false) != 0);
  EXPECT_EQ(a.SizeZOrderList(false, false) + c.SizeZOrderList(false, true), 0u);
}

TEST(Node, KidsStandInTheOrderOfTheirKeys) {
  VylNode root;
  for (const int32_t key : {5, 2, 9, -1}) {
    auto* kid = new VylNode;
    kid->m_orderKey = key;
    root.AddKidInPlace(kid);
  }
  const auto keys = [&root] {
    std::vector<int32_t> found;
    for (zqDblListNode* at = root.m_kids.Head(); at != nullptr; at = at->Next())
      found.push_back(static_cast<VylNode*>(at)->m_orderKey);
    return found;
  };
  EXPECT_EQ(keys(), (std::vector<int32_t>{-1, 2, 5, 9}));

  // Nodes are counted from 0, so this is the one with key 2.
  auto* group = static_cast<VylNode*>(root.m_kids.GetNode(1));
  for (const int32_t key : {20, 21, 22}) {
    auto* kid = new VylNode;
    kid->m_orderKey = key;
    group->AddToBack(kid);
  }
  VylNode stranger;
  VylNode* other = &stranger;
  // A node that is not a kid of root must be left alone, and so must the pointer to it; this one
  // lives on the stack.
  root.MergeKid(other);
  EXPECT_EQ(other, &stranger);
  // The kids of the group take its place whatever their keys are, so 20 to 22 stand before 5. The
  // pointer comes back null because the group is gone.
  root.MergeKid(group);
  EXPECT_EQ(group, nullptr);
  EXPECT_EQ(keys(), (std::vector<int32_t>{-1, 20, 21, 22, 5, 9}));
}

}  // namespace
