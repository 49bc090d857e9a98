/*
 * Checks what happens at the end of a run, when links found on single pages are bound to their
 * targets, and how the outline of the contents is built. A Binding holds a document and a binder;
 * a test puts page numbers, entries and notes into the document keeper, and Targets then runs the
 * binder and returns the target pages of the pairs it made. Links without a target leave no pair,
 * so a missing number in the expected list is part of the check. The outline tests work on plain
 * lists and need no binder.
 */
#include "ks/links/link_binder.h"

#include <gtest/gtest.h>

#include <ctime>

#include "ks/links/contents/toc_tree.h"
#include "ks/links/link_util.h"
#include "model/paragraph.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

/// The end of a run over so many pages, whose findings a test puts into the keepers.
struct Binding {
  explicit Binding(int32_t pages, const std::string& tree = "Doc") : document(tree) {
    // The window stands at the last page, as after a full run. Pages count from 1 up to this
    // number.
    document.window->m_pageIndex = pages;
  }
  // The lists hold records that the keeper owns, so they are freed while the session still exists.
  ~Binding() { document.session->m_process.m_keeper.FreeAll(zqKeeperDoc); }

  // Puts one link into a list of the document keeper. The default place is shared by printed
  // numbers and notes, which matters where a test compares places.
  void Add(const char* keeper, zqLinkType type, int32_t page, const std::string& label,
           const zqRect& place = {100, 200, 100, 200}) {
    auto* list = static_cast<zqList*>(binder.GetKeeper(zqKeeperDoc, keeper));
    // The first link for a keeper creates its list; later ones are appended to it.
    if (list == nullptr) binder.NewKeeperList(zqKeeperDoc, keeper, list);
    auto* link = new zqMyLink(zqLinkUtilKS::NewLink(type, label.c_str(), place));
    link->sourcePage = page;
    // Reads the page value and format out of the label, so it has to follow the construction of
    // the link.
    link->GetPageData();
    list->Append(0, nullptr, link, zqOwnedToo);
  }
  void Print(int32_t page, const std::string& number) {
    Add("PageNumberDef", zqLinkPageNumber, page, number);
  }
  // The entry stands on page 2 to the right of where Print puts a number, so that it is not
  // mistaken for the page number itself.
  void Cite(const std::string& number) {
    Add("IndexLinkData", zqLinkContents, 2, number, {100, 200, 300, 400});
  }

  // Copies the records, so they outlive the keeper's list. The list must exist by then, as its
  // head is read without a check.
  template <class Record>
  std::vector<Record> Result(const char* keeper) {
    std::vector<Record> records;
    for (auto* e = static_cast<zqList*>(binder.GetKeeper(zqKeeperDoc, keeper))->Head(); e; e = e->Next())
      records.push_back(*static_cast<Record*>(e->Private()));
    return records;
  }
  // Runs the binder, then lists the target pages in the order of the pairs. It has to come after
  // the links are added and before other results are read.
  std::vector<int32_t> Targets() {
    EXPECT_TRUE(binder.Process(document.root.get()));
    std::vector<int32_t> pages;
    for (const zqLinkPair& pair : Result<zqLinkPair>("LinkPairData")) pages.push_back(pair.targetPage);
    return pages;
  }

  TestPage document;
  zqLinkBinderKS binder{0, 0};
};

TEST(LinkBinder, PagesWithoutANumberCountOnFromTheirNeighbours) {
  Binding test(10);
  // Page 2 is "ii", so page 1 counts back to "i". Pages 5 and 7 agree on a distance of two, which
  // puts "1" on page 3, "4" on page 6 in spite of the number printed there, and "8" on page 10.
  // "9" would be page 11, past the end, and has no target.
  test.Print(2, "ii");
  test.Print(5, "3");
  test.Print(6, "4090");  // out of step: nothing counts on from it
  test.Print(7, "5");
  for (const char* number : {"i", "1", "4", "8", "9", "4090", "4091"}) test.Cite(number);
  EXPECT_EQ(test.Targets(), (std::vector{1, 3, 6, 10}));
}

TEST(LinkBinder, ANumberInEveryRunningHeadIsNoPageNumber) {
  Binding test(9);
  for (int32_t page = 1; page <= 9; ++page) {
    // The 7 is printed on all nine pages, from page 2 on beside the true number. Only page 7 may
    // answer to it, and page 1, which shows nothing but the 7, is found by counting back from page
    // 2.
    test.Print(page, "7");
    if (page > 1) test.Print(page, std::to_string(page));
  }
  for (const char* number : {"1", "7", "8"}) test.Cite(number);
  EXPECT_EQ(test.Targets(), (std::vector{1, 7, 8}));
}

TEST(LinkBinder, APageNumberIsNoEntryThatLeadsToItself) {
  Binding test(3);
  for (const int32_t page : {1, 2, 3}) test.Print(page, std::to_string(page));
  // These entries lie where the page numbers are printed. On page 2 the "2" is therefore the
  // page's own number and gives no pair, while the "3" still leads to page 3.
  for (const char* number : {"2", "3"}) test.Add("IndexLinkData", zqLinkContents, 2, number);
  EXPECT_EQ(test.Targets(), std::vector{3});
}

TEST(LinkBinder, LabelsBeginAnewWhereTheCountingDoes) {
  Binding test(7);
  int32_t page = 2;
  // The numbers go on pages 2 to 7; page 1 has none.
  for (const char* number : {"II", "III", "1", "2", "A-3", "A-4"}) test.Print(page++, number);
  // Called just to run the binder; the labels are read from another keeper below.
  test.Targets();
  std::string ranges;
  for (const zqPageLabel& range : test.Result<zqPageLabel>("PageLabelData")) {
    // The style picks its letter from the string: 1 gives D for digits, 2 r and 3 R for small and
    // capital Roman numbers. So "6:A-D3" is a range that starts on page 6 with the prefix "A-" and
    // the number 3.
    ranges += std::to_string(range.startPage) + ":" + std::string(range.prefix) + "-DrR"[range.style] +
              std::to_string(range.firstNumber) + " ";
  }
  // Page 1 gets a range of its own in small Roman numbers, since the capitals begin with the
  // printed II on page 2.
  EXPECT_EQ(ranges, "1:r1 2:R2 4:D1 6:A-D3 ");
}

TEST(LinkBinder, MarksFindTheirNotesWithoutPageNumbers) {
  Binding test(9);
  // All notes and marks are labelled 3, so the label alone cannot decide. Five marks give three
  // pairs: the footnotes on pages 4 and 6 and the endnote on page 8 are reached, those on pages 1
  // and 3 are not.
  for (const int32_t page : {1, 4, 6}) test.Add("FootNoteDefData", zqLinkFootnoteDef, page, "3");
  for (const int32_t page : {2, 4, 5}) test.Add("FootNoteRefData", zqLinkFootnoteRef, page, "3");
  for (const int32_t page : {3, 8}) test.Add("EndNoteDefData", zqLinkEndnoteDef, page, "3");
  for (const int32_t page : {2, 9}) test.Add("EndNoteRefData", zqLinkEndnoteRef, page, "3");
  EXPECT_EQ(test.Targets(), (std::vector{4, 6, 8}));
}

TEST(LinkBinder, TheParagraphThatAFootnoteTouchesIsNoNote) {
  Binding test(1, R"(Doc
  Paragraph "Text" y10..110 x100..200 @text
  Paragraph "1 Note" y100..200 x100..200 @note
)");
  // The two paragraphs overlap by 10 units, y100..110, and the note's place is y100..200. The
  // upper one is touched by it but must not be wrapped as a note.
  auto* records = new zqPgPtrArray;
  test.binder.SetKeeper(zqKeeperDoc, "ParagraphData", records, zqOwnedToo);
  // Index 0 holds no record, so a paragraph's index of 0 can't be mistaken for a real one.
  records->Add(static_cast<zqPGData*>(nullptr));
  for (const char* name : {"text", "note"}) {
    // The index is taken before the record is added, so it is the one that the record is about to
    // get.
    test.document.Get<zqParagraph>(name).m_pgDataIndex = static_cast<int32_t>(records->Num());
    records->Add(new zqPGData);
  }
  test.Add("FootNoteDefData", zqLinkFootnoteDef, 1, "1");
  ASSERT_TRUE(test.binder.Process(test.document.root.get()));
  EXPECT_FALSE(test.document["text"]->HasKidsOfType(zqTypeContainer));
  EXPECT_TRUE(test.document["note"]->HasKidsOfType(zqTypeContainer));
}

// Checks the results on a document large enough that slow searches would show in the printed time,
// which itself is not tested.
TEST(LinkBinder, BindsALargeDocument) {
  constexpr int32_t kPages = 5000, kEntries = 20000, kNotes = 10000;
  Binding test(kPages);
  auto* records = new zqPgPtrArray;
  test.binder.SetKeeper(zqKeeperDoc, "ParagraphData", records, zqOwnedToo);
  records->Add(static_cast<zqPGData*>(nullptr));
  for (int32_t page = 1; page <= kPages; ++page) {
    // One page in the middle has no printed number, so "5000" has to be found beyond the gap.
    if (page != 4096) test.Print(page, std::to_string(page));
    auto* record = new zqPGData;
    // The record counts pages from 0, whereas the links count from 1. With the null at index 0,
    // the record of page n stands at index n.
    record->m_page = page - 1;
    records->Add(record);
    auto* paragraph = new zqParagraph("P", true);
    paragraph->m_pgDataIndex = page;
    test.document.root->Append(paragraph);
    paragraph->Append(new zqContainer("Span", zqTypeContainer, true));
    // All paragraphs lie exactly where Add puts a link by default, so both notes of a page fall on
    // its one paragraph.
    paragraph->m_visRect = {100, 200, 100, 200};
  }
  for (const char* number : {"12", "4095", "5000"}) test.Add("TocLinkData", zqLinkContents, 1, number);
  // The numbers run from 1 to 4000 and start over, five rounds in all, and each must be bound
  // again.
  for (int32_t i = 0; i < kEntries; ++i) test.Cite(std::to_string(1 + i % 4000));
  for (int32_t i = 0; i < kNotes; ++i) {
    // Two notes to a page, "1" and "2", fill pages 1 to 5000: the last i, 9999, gives 1 + 4999.
    test.Add("FootNoteDefData", zqLinkFootnoteDef, 1 + i / 2, i % 2 ? "2" : "1");
    test.Add("FootNoteRefData", zqLinkFootnoteRef, 1 + i / 2, i % 2 ? "2" : "1");
  }

  const std::clock_t start = std::clock();
  const std::vector<int32_t> targets = test.Targets();
  std::printf("%d entries and %d notes on %d pages: %.2f s\n", kEntries, kNotes, kPages,
              static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC);
  ASSERT_EQ(std::ssize(targets), 3 + kEntries + kNotes);
  // The three entries of the contents come first in the pairs, before those of the index.
  EXPECT_EQ(std::vector(targets.begin(), targets.begin() + 3), (std::vector{12, 4095, 5000}));
  // A paragraph has its Span from above and one Note, although two notes lie on it, which makes
  // two containers a page.
  EXPECT_EQ(test.document.root->NumDescendentsOfType(zqTypeContainer), 2u * kPages)
      << "one Note to a paragraph";
}

// --- The outline

zqTocStructure& AddEntry(zqDblList& raw, float size) {
  auto* entry = new zqTocStructure;
  // Counted before the entry is appended, so the index is its position from 0. The tests know an
  // entry by it, as all titles are alike.
  entry->m_entryIndex = static_cast<int32_t>(raw.GetCount());
  entry->m_fontSize = size;
  entry->m_rect = {0, 80, 600, 3000};
  entry->m_title = "Title";
  raw.Append(entry);
  return *entry;
}

// Writes the indices of a level one after another, with the entries below each in brackets. It can
// call itself on an entry because an entry is a node and a list at once.
std::string Outline(const zqDblList& level) {
  std::string text;
  for (zqDblListNode* node = level.Head(); node != nullptr; node = node->Next()) {
    const auto& entry = *static_cast<zqTocStructure*>(node);
    text += std::to_string(entry.m_entryIndex) + (entry.GetCount() > 0 ? "(" + Outline(entry) + ")" : "");
  }
  return text;
}

TEST(ContentsTree, SmallerFontsHangUnderLargerOnes) {
  // In the first case the 9 and the 12 hang under the 14 before them, and the 10 under the 12; the
  // second 14 starts anew. A small entry before the first large one stays at the top, and entries
  // of size 0 are left out.
  const std::pair<std::vector<float>, const char*> cases[] = {{{14, 9, 12, 10, 14, 12}, "0(12(3))4(5)"},
                                                              {{10, 14, 10}, "01(2)"},
                                                              {{14, 0, 12}, "0(2)"},
                                                              {{0, 0}, ""}};
  for (const auto& [sizes, expected] : cases) {
    zqDblList raw, root;
    for (const float size : sizes) AddEntry(raw, size);
    links::DoTocStructure(raw, root);
    EXPECT_EQ(Outline(root), expected);
  }
}

TEST(ContentsTree, AListOfFiguresIsNoPartOfIt) {
  zqDblList raw;
  const auto add = [&](int32_t page, int32_t target, float size) {
    zqTocStructure& entry = AddEntry(raw, size);
    entry.m_page = page;
    entry.m_targetPage = target;
  };
  add(1, 10, 12);
  add(1, 120, 12);
  // The targets fall back from 120 to 5 here, where a second list begins. It takes in the entry on
  // page 3 as well, whose target 90 is still below 120; the last one, 130, goes on from the
  // contents.
  for (int32_t i = 0; i < 7; ++i) add(2, 5 + i, 10);
  add(3, 90, 10);
  add(4, 130, 12);
  links::DelFigTblItems(raw);
  // Reads as 0, 1, 10: entries 2 to 9 are gone.
  EXPECT_EQ(Outline(raw), "0110");
}

}  // namespace
