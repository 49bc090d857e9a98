/*
 * Checks the small XML tree: how it is read from lines of text, typed, searched, changed, copied
 * and written back. Most tests load a text, write the tree again and compare the two, so reading
 * and writing check each other. A tree owns its children, and the tests that move, remove or copy
 * them depend on who owns what afterwards.
 */
#include "foundation/xmlstore.h"

#include <gtest/gtest.h>

#include <string>

#include "foundation/list.h"

namespace {

// Each level is indented by 4 blanks, starting from level 0.
std::string TextOf(const zqXmlStore& store, bool compact = false) {
  zqTmpStr<char> text;
  store.Value(text, 4, 0, compact);
  return static_cast<const char*>(text);
}

// Load may find several trees side by side; they are written one after another, and "none" stands
// for a count of 0.
std::string Reread(std::string text) {
  zqTmpStr<char> lines(text.c_str());
  zqXmlCont stores;
  if (zqXmlStore::Load(lines, stores) == 0) return "none";
  std::string all;
  for (const auto& store : stores) all += TextOf(*store);
  return all;
}

TEST(XmlStore, KeepsARectangleFromPageToPage) {
  zqXmlStore layout("layout", zqXmlContainer);
  ASSERT_TRUE(layout.AddRect({10, 20, 30, 40}));
  const std::string text = TextOf(layout);
  EXPECT_EQ(text,
            "<layout>\n    <rect>\n        <top>10</top>\n        <bottom>20</bottom>\n"
            "        <left>30</left>\n        <right>40</right>\n    </rect>\n</layout>\n");
  EXPECT_EQ(TextOf(layout, true), "<layout>\n    <rect> (t:b, l:r)=(10:20, 30:40) </rect>\n</layout>\n");

  zqList keeper;
  // The string is handed over with the list entry and is not deleted here.
  keeper.Append(0, nullptr, new zqTmpStr<char>(text.c_str()), zqOwned);
  std::unique_ptr<zqXmlStore> tree;
  ASSERT_TRUE(zqXmlStore::GetXmlTreeFromKeeperList(&keeper, &tree, nullptr));
  const std::int32_t bottom = -5;
  // Children count from 1, and a null pointer leaves its side as it is. Only bottom changes, and
  // is kept although it is now less than top.
  EXPECT_TRUE(tree->Item(1, "rect")->UpdateRectTBLR(nullptr, &bottom, nullptr, nullptr));
  zqXmlStore other("other", zqXmlContainer);
  // A deep copy goes in, so the rectangle can still be read from the other tree once this one is
  // gone.
  other.Add(std::make_unique<zqXmlStore>(*tree));  // into another tree
  tree.reset();
  zqRect r;
  EXPECT_TRUE(other.Item(1)->Item(1)->GetRect(r));
  EXPECT_EQ(r, zqRect(10, -5, 30, 40));
}

TEST(XmlStore, ReadsValuesBackAsTyped) {
  // About 1e-401 in size, too small for a double, so it reads as zero and is written without its
  // minus sign.
  const std::string tiny = "-0." + std::string(400, '0') + "1";
  // The type follows from the exact characters: a blank after "true" makes it a string, though the
  // blank is not written back. Exponents and a plus sign make strings too. Whole numbers beyond 32
  // bits stop at the limit, and a lone minus is 0.
  const struct {
    const char* value;
    zqXmlType type;
    const char* written;
  } cases[] = {
      {"", zqXmlNull, ""},
      {"true", zqXmlBool, "true"},
      {"true ", zqXmlString, "true"},
      {"-7", zqXmlInt, "-7"},
      {"3.", zqXmlReal, "3."},
      {".5", zqXmlReal, "0.5"},
      {"-2.125", zqXmlReal, "-2.125"},
      {"0.1", zqXmlReal, "0.1"},
      {"1e5", zqXmlString, "1e5"},
      {"+3", zqXmlString, "+3"},
      {"12abc", zqXmlString, "12abc"},
      {" a b ", zqXmlString, "a b"},
      {"99999999999", zqXmlInt, "2147483647"},
      {"-", zqXmlInt, "0"},
      {"-.", zqXmlReal, "0."},
      {tiny.c_str(), zqXmlReal, "0."},
  };
  for (const auto& c : cases) {
    // The line end is needed, as a last line without one is not read.
    zqTmpStr<char> text((std::string("<v>") + c.value + "</v>\n").c_str());
    zqXmlCont stores;
    ASSERT_EQ(zqXmlStore::Load(text, stores), 1) << c.value;
    EXPECT_EQ(stores[0]->Type(), c.type) << c.value;
    EXPECT_EQ(TextOf(*stores[0]), std::string("<v>") + c.written + "</v>\n");
  }
}

TEST(XmlStore, RefusesMalformedText) {
  // The second text is what gets written back. Characters before the first tag of a line are
  // skipped, but any after the closing tag spoil the line, a carriage return included. Trees
  // completed before a bad line are kept.
  const std::pair<std::string, std::string> cases[] = {
      {"\n  < a >\n\t\n x<b>1</ b >  \n</a> \n", "<a>\n    <b>1</b>\n</a>\n"},
      {"<a>\n</a>\n<b></b>\n", "<a>\n</a>\n<b></b>\n"},
      {"<a>1</b>\n", "none"},
      {"<a>1</a> x\n", "none"},
      {"<a>\n</b>\n", "none"},
      {"<a>1\n", "none"},
      {"<a>1</a>\r\n", "none"},
      {"no tag\n", "none"},
      {"<a>1</a>\n<b>2</b>", "<a>1</a>\n"},                                 // the last line has no end
      {"<a>\n<b>2</b>\n", "<a>\n    <b>2</b>\n</a>\n"},                     // the end closes all
      {"<a>1</a>\n<b>" + std::string(1100, 'x') + "</b>\n", "<a>1</a>\n"},  // too long a line
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(Reread(text), expected) << text;

  zqList keeper;
  keeper.Append(0, nullptr, new zqTmpStr<char>("<a>1</a>\n<b>2</b>\n"), zqOwned);
  std::unique_ptr<zqXmlStore> tree;
  EXPECT_FALSE(zqXmlStore::GetXmlTreeFromKeeperList(&keeper, &tree, nullptr));  // two trees
  EXPECT_EQ(tree, nullptr);
}

TEST(XmlStore, SurvivesDeepNesting) {
  std::string text;
  // None of the tags is closed; the end of the text closes them all, leaving one tree.
  for (int i = 0; i < 50000; ++i) text += "<a>\n";
  zqTmpStr<char> lines(text.c_str()), out;
  zqXmlCont stores;
  ASSERT_EQ(zqXmlStore::Load(lines, stores), 1);
  // Loading, copying, writing and destroying must all manage 50000 levels, where a recursive walk
  // could exhaust the stack.
  const zqXmlStore copy(*stores[0]);
  copy.Value(out, 0, 0, false);
  // Without indentation each level takes 4 characters to open and 5 to close, line ends included.
  EXPECT_EQ(out.length(), 50000 * 9);
}

TEST(XmlStore, FindsAndRemovesChildren) {
  zqXmlStore store("s", zqXmlContainer);
  // The size is read before the child is added, so each child's value is its position, 0 to 4.
  for (const char* tag : {"a", "b", "a", "c", "a"})
    store.Add(std::make_unique<zqXmlStore>(tag, store.Size()));
  const auto numbers = [&] {
    std::string all;
    for (const auto& child : store.Items()) all += std::to_string(child->Int());
    return all;
  };
  std::uint32_t pos;
  // The second "a" is asked for by a count from 1, but its position is reported from 0.
  EXPECT_EQ(store.Item(2, "a", &pos)->Int(), 2);
  EXPECT_EQ(pos, 2u);
  EXPECT_EQ(store.Item(4, "a"), nullptr);
  // The search starts behind position 0, so the "a" there is passed over and the second match is
  // at 4.
  EXPECT_EQ(store.NthItemAfter(0, 2, "a")->Int(), 4);
  EXPECT_EQ(store.NthItemAfter(2, 1)->Int(), 3);
  EXPECT_EQ(store.NthItemAfter(4, 1), nullptr);
  EXPECT_TRUE(store.AddAfterIndx(0, std::make_unique<zqXmlStore>("d", 9)));
  // With six children the last position is 5.
  EXPECT_FALSE(store.AddAfterIndx(6, std::make_unique<zqXmlStore>("d", 9)));
  EXPECT_EQ(numbers(), "091234");
  const std::unique_ptr<zqXmlStore> taken(store.LastItem("c"));
  // False takes the child out without deleting it, which is needed because taken already owns it;
  // true would lead to a double delete.
  EXPECT_TRUE(store.RemoveLastItem("c", false));
  EXPECT_EQ(taken->Int(), 3);
  // Three children are removed; the 2 is the number that remain.
  EXPECT_EQ(store.RemoveItems("a", true), 2);
  EXPECT_EQ(numbers(), "91");
  EXPECT_EQ(store.LocateTagInXmlTree("table", true), nullptr);
  // Looking for this tag creates it, together with the "layout" child counted next, while "table"
  // above is not created.
  EXPECT_NE(store.LocateTagInXmlTree("footerPattern", true), nullptr);
  EXPECT_EQ(store.Size("layout"), 1);
  EXPECT_EQ(store.CompactIt(true), 2);
  store = zqXmlStore(*store.Item(1));  // a tree may be replaced by its own part
  EXPECT_EQ(store.Int(), 9);
}

}  // namespace
