/*
 * Drives the plug-in from outside its own menu, inside a headless host. The fixture loads
 * Tagwright and then a small client plug-in; a test shows generated or stored documents, runs a
 * batch command or a client menu item, and compares the messages, reports and tags that result.
 * Client items work on the active document and answer "yes" or "no", followed by what the client
 * heard since its last message. Faults noted by the host during a test, unloading included, make
 * it fail.
 */
#include <gtest/gtest.h>

#include <optional>

#include "headless/calls.h"
#include "headless/files.h"
#include "headless/plugin.h"
#include "headless/viewer/optional_tables.h"
#include "headless/viewer/run.h"
#include "shell/commands/struct_lib_table.h"
#include "tests/shell/shown_documents.h"

// The plug-in as others than its menu see it: batch sequences, a second plug-in, hosts with more tables.

namespace {

using Texts = std::vector<std::string>;

// The words, then an inline grey image of 2 by 2 pixels, drawn 100 wide and 80 high with its
// corner at 20, 20.
const std::string kPicture =
    kWords + "q 100 0 0 80 20 20 cm BI /W 2 /H 2 /BPC 8 /CS /G /F /AHx ID 00FF80C0> EI Q";
// A structure tree with a single paragraph that Tagwright did not write, so the batch refuses the
// file.
const std::string kForeignTags =
    "/MarkInfo << /Marked true >> /StructTreeRoot << /Type /StructTreeRoot "
    "/K << /S /P /Pg 3 0 R /K 0 >> >>";

// Two labels, each followed by a line from x 60 to 250 that is to be filled in. The field tests
// expect one field for each line.
const std::string kBlanks =
    "BT /F1 12 Tf 20 150 Td (Name:) Tj 0 -40 Td (Town:) Tj ET 0.5 w 60 148 m 250 148 l S 60 108 m 250 108 l "
    "S";

// Draws a ruled grid of 3 by 3 cells, from 30, 70 to 270, 160, numbered from the top left. Cell 4,
// for example, is in the middle: its text 104 starts at 120, 110. The rules are all written before
// the first text, which lets a test cut them off.
std::string gridOfCells() {
  std::string content = "0.5 w ";
  for (int i = 0; i <= 3; ++i) {
    const std::string x = std::to_string(30 + 80 * i), y = std::to_string(70 + 30 * i);
    content += x + " 70 m " + x + " 160 l S 30 " + y + " m 270 " + y + " l S ";
  }
  for (int cell = 0; cell < 9; ++cell)
    content += "BT /F1 10 Tf " + std::to_string(40 + 80 * (cell % 3)) + " " +
               std::to_string(140 - 30 * (cell / 3)) + " Td (" + std::to_string(100 + cell) + ") Tj ET ";
  return content;
}

/// Whether the text begins with the first of these words and has the others after it, in this order.
bool tellsInOrder(const std::string& text, std::initializer_list<std::string_view> words) {
  // Each search starts behind the word found before, so a repeated word needs a second occurrence.
  // The list must not be empty, because the return reads its first word.
  std::size_t at = 0;
  for (const std::string_view word : words) {
    at = text.find(word, at);
    if (at == text.npos) return false;
    at += word.size();
  }
  return text.starts_with(*words.begin());
}

/// Every object, with the data of streams.
std::string everythingIn(HostDoc doc) {
  // Settles the document first, so that the text shows its finished state and two calls can be
  // compared for changes.
  headless::settle(doc);
  std::string all;
  for (QPDFObjectHandle& object : doc->pdf->getAllObjects())
    all += object.isStream() ? object.getDict().unparse() + headless::decodedData(object)
                             : object.unparseResolved();
  return all;
}

/// For each row of a table, how many cells it has. A page that is written again goes to the end of the tags.
std::vector<int> cellsOfRows(HostDoc doc) {
  headless::settle(doc);
  std::vector<int> cells;
  QPDFObjectHandle top = doc->pdf->getRoot().getKey("/StructTreeRoot").getKey("/K");
  // Walks the tags with a stack instead of recursion. It follows only /K, never the way back to a
  // parent, and skips kids that are plain content numbers. Later kids are popped first, so the
  // rows come out in reverse order.
  for (std::vector open{top.isArray() ? top.getArrayAsVector().back() : top}; !open.empty();) {
    QPDFObjectHandle node = open.back();
    open.pop_back();
    if (node.isArray()) {
      for (const QPDFObjectHandle& kid : node.getArrayAsVector()) open.push_back(kid);
    } else if (node.isDictionary()) {
      open.push_back(node.getKey("/K"));
      // The back of the stack is the /K that was just pushed, so its length is the number of cells
      // in this row.
      if (node.getKey("/S").isNameAndEquals("/TR")) cells.push_back(open.back().getArrayNItems());
    }
  }
  return cells;
}

class Callers : public testing::Test {
 protected:
  void SetUp() override {
    headless::installTables();
    headless::clearFaults();
    load();
  }
  void TearDown() override {
    // Unloads before the optional tables are cleared, as the plug-in may still use them while it
    // goes. The faults are checked last, to include those of unloading.
    plugin_.reset();
    headless::optionalTables() = {};
    EXPECT_EQ(headless::faults(), Texts{});
  }
  // Drops the old plug-in before the new one is loaded. Tests call this again to see a fresh
  // start, for example after they change what the host offers.
  void load() {
    plugin_.reset();
    plugin_.emplace(BINARY_DIR "/lib/tagwright.so");
    plugin_->loadBeside(BINARY_DIR "/lib/test_client.so");
  }
  /// What the user is told of a menu item.
  Texts choose(const char* item) {
    // Forgets earlier messages, then also runs the idle calls, so an answer that the client gives
    // only at idle time is in the result.
    user_.told.clear();
    EXPECT_TRUE(headless::choose(headless::menuItem(item))) << item;
    headless::runIdleCalls();
    return user_.told;
  }
  ShownFile show(const Texts& contents, const std::string& catalogue = {}) {
    // Numbers the files, so that documents shown in the same test do not overwrite each other.
    return {folder_.file(std::to_string(++files_) + ".pdf"), pagesWith(contents, catalogue)};
  }

  const ScratchFolder folder_;
  int files_ = 0;
  NotingUser user_;
  std::optional<headless::Plugin> plugin_;
};

TEST_F(Callers, BatchCommandsDescribeThemselvesAndTakeNoParameters) {
  for (const auto& [name, title] : {std::pair{"Tagwright", u"Tagwright"},
                                    {"FindsFormFields", u"Detect Form Fields"},
                                    {"AddFormFieldsToTags", u"Order Form Fields"}}) {
    // An unknown parameter in the given record is dropped. An empty record asks for every property
    // and gets seven; one that names Title gets that and GroupTitle, but not the others checked
    // below.
    HostCabRec given, all, some;
    given.entries["Unknown"] = true;
    some.entries["Title"] = true;
    const headless::BatchSequence batch(name, &given);
    EXPECT_TRUE(batch.parameters()->entries.empty());
    batch.askProperties(all);
    batch.askProperties(some);
    EXPECT_EQ(all.entries.size(), 7u);
    EXPECT_EQ(std::get<std::u16string>(all.entries["GenericTitle"]), title);
    EXPECT_EQ(std::get<std::u16string>(some.entries["Title"]), title);
    EXPECT_EQ(std::get<std::u16string>(some.entries["GroupTitle"]), u"Document");
    EXPECT_EQ(some.entries.count("GenericTitle") + some.entries.count("ParamsDesc"), 0u);
  }
}

TEST_F(Callers, ABatchGoesOnAfterAFailureAndEndsWithACancel) {
  const ShownFile first = show({kPicture}), foreign = show({kWords}, kForeignTags), third = show({kWords});
  const ShownFile broken = show({kWords}), last = show({kWords});
  const std::string before = everythingIn(foreign.doc);
  headless::BatchSequence batch("Tagwright");
  EXPECT_EQ(batch.run(first.doc), kHostCommandDone);
  EXPECT_EQ(batch.run(foreign.doc), kHostCommandFailed);
  // A missing document fails without a message, so the one text expected below belongs to the
  // foreign file.
  EXPECT_EQ(batch.run(nullptr), kHostCommandFailed);
  EXPECT_EQ(batch.run(third.doc), kHostCommandDone);
  EXPECT_EQ(user_.told, Texts{"File has already been tagged by another application."});
  EXPECT_EQ(user_.icons, std::vector<std::int32_t>{kHostAlertError});
  EXPECT_EQ(everythingIn(foreign.doc), before);
  EXPECT_TRUE(user_.reports.empty());

  // Says yes from the third question on, so the cancel arrives while the file is being worked on.
  user_.cancels = [asked = 0]() mutable { return ++asked > 2; };
  EXPECT_EQ(batch.run(broken.doc), kHostCommandCanceled);
  // The user no longer cancels, but the batch remembers it and refuses the next file as well.
  user_.cancels = nullptr;
  EXPECT_EQ(batch.run(last.doc), kHostCommandCanceled);
  for (const ShownFile* file : {&first, &third, &broken, &last})
    EXPECT_EQ(headless::isTagged(file->doc), file == &first || file == &third);
  // The client gathers notifications until its next message, so any from the batch would show up
  // in this answer. What remains is actions 2 and 1, both with focus 2, from tagging one page.
  EXPECT_EQ(choose("Client:TagPage"), Texts{"yes 2/2 1/2"}) << "subscribers heard nothing of the batch";
}

TEST_F(Callers, AClientGetsTheStructureInPlaceOfTheDocument) {
  const ShownFile file = show({kPicture});
  // Kept to show that the page object is the same afterwards, as the tags go to the client's
  // callbacks.
  const std::string page = file.doc->pages[0]->object.unparseResolved();
  EXPECT_TRUE(tellsInOrder(choose("Client:OwnStructure").at(0), {"yes", " P", " Figure"})) << user_.told[0];
  EXPECT_FALSE(file.doc->pdf->getRoot().hasKey("/StructTreeRoot"));
  EXPECT_EQ(file.doc->pages[0]->object.unparseResolved(), page);
}

TEST_F(Callers, AClientHasATableMadeOfAnArea) {
  // The grid is on the second page because the client's table items use page index 1.
  const ShownFile file = show({kWords, gridOfCells(), kWords});
  // The client makes the table twice, from an area and from a point inside it, and gets three rows
  // of three cells each time.
  EXPECT_EQ(choose("Client:Tables"), Texts(2, "yes Table TR TD TD TD TR TD TD TD TR TD TD TD"));

  EXPECT_EQ(choose("Client:TableInPlace"), Texts{"no"}) << "without callbacks there is no element to answer";
  ASSERT_EQ(file.doc->pages.size(), 3u);
  for (const std::size_t other : {0u, 2u})
    EXPECT_EQ(headless::decodedData(file.doc->pages[other]->object.getKey("/Contents")), kWords);
}

TEST_F(Callers, AClientHasATableMadeOfAnAreaWithoutRules) {
  const std::string ruled = gridOfCells();
  // Cuts everything before the first text, which removes all the rules and leaves only the nine
  // numbers.
  const ShownFile file = show({kWords, ruled.substr(ruled.find("BT"))});
  EXPECT_EQ(choose("Client:Tables").at(0), "yes Table TR TD TD TD TR TD TD TD TR TD TD TD");
}

TEST_F(Callers, AClientHasTheCellsOfATaggedTableMadeAnew) {
  const ShownFile file = show({kWords, gridOfCells()});
  // The table must have tags before its cells can be made anew.
  ASSERT_EQ(headless::runCommand("Tagwright", file.doc), kHostCommandDone);
  EXPECT_EQ(choose("Client:Cells"), Texts(2, "yes"));
}

TEST_F(Callers, AClientGetsTheRowsAndCellsOfAnAccountWithoutRules) {
  // Lets this test call Tagwright's table directly, without the client.
  const HostTableSwap<StructLibTable> table(HostTableGet(name(StructLibTable::name), kStructLibVersion));
  // Left, top, right and bottom, with the top the larger value because y grows upwards. The point
  // below lies within this area.
  constexpr HostRect kAround{60 * kHostFixedOne, 627 * kHostFixedOne, 320 * kHostFixedOne,
                             488 * kHostFixedOne};
  constexpr HostPoint kInside{150 * kHostFixedOne, 560 * kHostFixedOne};
  StructLibCallerOptions options{};
  options.length = sizeof options;
  options.flags = 0x209;
  // Eleven rows of four cells. They are all alike, so the reverse order of cellsOfRows does not
  // matter.
  const std::vector account(11, 4);
  {
    const ShownFile untagged(folder_.file("1.pdf"), bytesOf(TEST_DATA "/statement.pdf"));
    StructLibHFTMakeTable(untagged.doc->pages[0], &kAround, &options);
    EXPECT_EQ(cellsOfRows(untagged.doc), account);
  }
  const ShownFile tagged(folder_.file("2.pdf"), bytesOf(TEST_DATA "/statement.pdf"));
  ASSERT_EQ(headless::runCommand("Tagwright", tagged.doc), kHostCommandDone);
  EXPECT_TRUE(StructLibHFTMakeTableCells(tagged.doc->pages[0], &kAround, &options));
  EXPECT_EQ(cellsOfRows(tagged.doc), account);
  // A second pass, now from a point, still gives eleven rows: the cells are replaced and not
  // added.
  EXPECT_TRUE(StructLibHFTMakeTableCellsAlt(tagged.doc->pages[0], &kInside, &options));
  EXPECT_EQ(cellsOfRows(tagged.doc), account);
}

TEST_F(Callers, SubscribersHearWhatIsDoneToFieldsAndToHowMuch) {
  const ShownFile file = show({kBlanks});
  ASSERT_EQ(headless::runCommand("Tagwright", file.doc), kHostCommandDone);
  // One text for each call the client makes, as action/focus pairs. Finding gives 5 and 4,
  // ordering 8 and 7. The focus is 1 for the document, 2 for a page, 3 for an area and 4 for a
  // single field.
  EXPECT_EQ(choose("Client:Fields"), (Texts{"yes 5/1 4/1", "yes 5/2 4/2", "yes 5/3 4/3", "yes 8/1 7/1",
                                            "yes 8/2 7/2", "yes 8/3 7/3", "yes 8/4 7/4"}));
}

TEST_F(Callers, ABackgroundRunGoesOnAtIdleTime) {
  const ShownFile file = show({kWords});
  EXPECT_EQ(choose("Client:Begin"), Texts{"yes"});
  // One choice is enough, since the client registers itself for idle time again until the run has
  // completed.
  EXPECT_TRUE(tellsInOrder(choose("Client:StepWhenIdle").at(0), {"yes", " P"})) << user_.told[0];
  EXPECT_EQ(choose("Client:End"), Texts{"yes"});
}

TEST_F(Callers, ABackgroundRunEndsWithItsDocumentOrThePlugin) {
  {
    const ShownFile closed = show({kWords});
    EXPECT_EQ(choose("Client:Begin"), Texts{"yes"});
  }
  // The client still holds its cookie, but the run went with the document, so there is nothing to
  // step or to end.
  EXPECT_EQ(choose("Client:StepWhenIdle"), Texts{"no"});
  EXPECT_EQ(choose("Client:End"), Texts{"no"});

  // A document without a view is not closed when the plug-in goes, and the module stays in memory.
  const OpenDocument unseen(headless::openMemory(pagesWith({kWords})));
  const CSmartPDPage page(HostDocAcquirePage(unseen.doc, 0));
  // Fetched anew on each call, because loading again brings a new table.
  const auto table = [] { return HostTableGet(name(StructLibTable::name), kStructLibVersion); };
  const HostTableSwap<StructLibTable> first(table());
  StructLibCallerOptions options{};
  _StructLibCookie* const cookie = StructLibHFTTagwrightPageBkgInit(
      page.page, &options, [](void*) -> std::uint16_t { return 0; }, nullptr);
  EXPECT_NE(StructLibHFTGetResultPair(nullptr, cookie, nullptr), nullptr);
  // The new plug-in must not accept a cookie that the old one gave out.
  load();
  const HostTableSwap<StructLibTable> second(table());
  EXPECT_EQ(StructLibHFTGetResultPair(nullptr, cookie, nullptr), nullptr);
}

TEST_F(Callers, ALinkOfARealReportHighlightsItsFigure) {
  const ShownFile file = show({kWords, kPicture});
  ASSERT_EQ(headless::runMenuCommand("Vantor:Tagwright", file.doc), headless::Ending::succeeded);
  ASSERT_EQ(user_.reports.size(), 1u);
  const std::string report = bytesOf(user_.reports[0]);
  constexpr std::string_view kStart = "HREF=\"", kAnd = "&amp;";
  // Finds the link from its visible text: the nearest HREF before it is the one that belongs to
  // it.
  const std::size_t end = report.find("\">Figure missing");
  ASSERT_NE(end, report.npos);
  const std::size_t start = report.rfind(kStart, end) + kStart.size(), both = report.find(kAnd, start);
  ASSERT_LT(both, end);
  // Undoes the escaping in the link: the first part keeps the & of &amp; and the second goes on
  // behind the semicolon.
  const std::string link =
      report.substr(start, both + 1 - start) + report.substr(both + kAnd.size(), end - both - kAnd.size());
  EXPECT_TRUE(headless::follow(file.view->panels.front().content, link));
  // Pages count from 0, so this is the second one, which has the picture. Its right edge is 20 +
  // 100 = 120.
  EXPECT_EQ(file.view->pages.page, 1);
  ASSERT_EQ(file.view->pages.highlights.size(), 1u);
  EXPECT_NEAR(file.view->pages.highlights[0].right, 120, 1);
  EXPECT_NEAR(file.view->pages.highlights[0].top, 300, 1);
}

TEST_F(Callers, ADocumentCannotPutALinkIntoItsReport) {
  const ShownFile file = show({kWords, "these bytes were never packed"},
                              "/PageLabels << /Nums [0 << /P (<A HREF=\"#menuItem=Close\">) >>] >>");
  // Declares the plain bytes as Flate data, so that the contents of this page cannot be decoded.
  file.doc->pages[1]
      ->object.getKey("/Contents")
      .getDict()
      .replaceKey("/Filter", QPDFObjectHandle::newName("/FlateDecode"));
  ASSERT_EQ(headless::runMenuCommand("Vantor:Tagwright", file.doc), headless::Ending::succeeded);
  const std::string report = bytesOf(user_.reports.at(0));
  // The page label has to appear in the report as text. The next check makes sure that its quoted
  // target is nowhere written as a working link.
  EXPECT_NE(report.find("&lt;A HREF=&quot;#menuItem=Close&quot;&gt;"), std::string::npos);
  EXPECT_EQ(report.find("\"#menuItem=Close"), std::string::npos);
}

TEST_F(Callers, AHostWithFeaturesGetsMoreItemsAndMayWantNoReport) {
  EXPECT_EQ(headless::menuItem("Vantor:TagwrightCompare"), nullptr);
  headless::optionalTables().features = headless::optionalTables().wantsQuiet = true;
  // The menu is built on loading, so the plug-in must start again to see the new features.
  load();
  ASSERT_NE(headless::menuItem("Vantor:TagwrightCompare"), nullptr);
  EXPECT_FALSE(headless::isShown(headless::menuItem("Vantor:TagwrightCompare")));
  const ShownFile file = show({kPicture});
  EXPECT_EQ(headless::runMenuCommand("Vantor:Tagwright", file.doc), headless::Ending::succeeded);
  EXPECT_TRUE(user_.reports.empty());
}

TEST_F(Callers, AHostWithFormsIsToldOfTheFieldsThatABatchFinds) {
  headless::optionalTables().forms = true;
  const ShownFile file = show({kBlanks});
  EXPECT_EQ(headless::runCommand("FindsFormFields", file.doc), kHostCommandDone);
  const std::vector<ObxObj>& told = headless::optionalTables().newFields;
  ASSERT_EQ(told.size(), 2u);
  // The host is told of the new fields in the order in which the page lists its annotations.
  const ObxObj widgets = entry(HostPageGetObj(file.doc->pages[0]), "Annots");
  for (std::int32_t i = 0; i < 2; ++i)
    EXPECT_TRUE(HostObjEqual(told[static_cast<std::size_t>(i)], HostArrayGet(widgets, i)));

  ASSERT_EQ(headless::runCommand("Tagwright", file.doc), kHostCommandDone);
  EXPECT_EQ(headless::runCommand("AddFormFieldsToTags", file.doc), kHostCommandDone);
}

}  // namespace
