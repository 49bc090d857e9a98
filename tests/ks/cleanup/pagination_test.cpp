/*
 * Runs the passes that tell the decoration of pages from what is to be heard, on documents made by
 * hand. Document puts a tree and an array of records into the keepers; a test adds a body and some
 * lines at the edges for each page, runs zqFindDocArtifacts once over the root and reads the
 * verdicts from the same records. m_runs marks a text as decoration, which may still be heard
 * once; zqIsPageLocation tells that it is silent. The last tests store and retrieve records or
 * work page by page.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>

#include "ks/cleanup/pagination/apply_doc_artifacts.h"
#include "ks/cleanup/pagination/check_page_artifacts.h"
#include "ks/cleanup/pagination/find_doc_artifacts.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/page_data/page_data.h"
#include "model/artifact.h"
#include "model/image.h"
#include "model/link_records.h"
#include "model/paragraph.h"
#include "model/table.h"
#include "run/keeper_names.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

// What m_artifactLocation holds before the pass runs. kTop is given to feet and to lines at the
// sides as well as to heads, so it is the rect of a record, not this value, that tells where it
// stands.
constexpr int16_t kTop = 1, kBody = -1;

/// The records of a document's pages, and its tree.
struct Document : TestPage {
  // The number of pages has to be given here, as records alone do not tell it: a page may have
  // none. Records count their pages from 0, so a document of 3 pages has records on 0 to 2.
  explicit Document(int32_t pages, std::string_view text = "Doc") : TestPage(text) {
    window->m_pageIndex = pages;
    // The keepers own the arrays from here on; the tests go on using them through plain pointers.
    zqKS::SetGlobalKeeper(zqKeeperDoc, "ParagraphData", records, zqOwned);
    zqKS::SetGlobalKeeper(zqKeeperDoc, "ListItemData", new zqLiPtrArray, zqOwned);
    // Place 0 stays empty, so the first record has the number 1 and an index of 0 in a paragraph
    // can mean that it has no record. The arrays of diagrams in the tests below begin with a null
    // for the same reason.
    records->Add(nullptr);
  }
  // The keepers belong to the document as a whole and are freed with it, so nothing that Add or
  // List gave out may be used afterwards.
  ~Document() { session->m_process.m_keeper.FreeAll(zqKeeperDoc); }

  // Makes a record of one upright line, read from left to right, and returns it so that a test can
  // change what differs before the pass runs. The rect is given as top, bottom, left and right:
  // {1000, 6000, 600, 4500} is a body 5000 units high.
  zqPGData& Add(int32_t page, const std::string& text, int16_t location, const zqRect& rect,
                float size = 10) {
    auto* const record = new zqPGData;
    record->m_page = page;
    record->m_text = text.c_str();
    // The wide text is made from the narrow one just once, here. A test that changes one of them
    // later has to see to the other itself if both matter.
    record->m_unicode = FromUTF8(record->m_text);
    record->m_artifactLocation = location;
    record->m_rect = rect;
    record->m_baseline = static_cast<float>(rect.bottom);
    record->m_lineCount = 1;
    record->m_orientation = zqOrientUpright;
    record->m_writingMode = zqWriteLrTb;
    record->m_font.vSize = size;
    record->m_font.count = 100;
    // The array holds pointers, so references given out earlier stay good while more records are
    // added.
    records->Add(record);
    return *record;
  }
  static zqList* List(const char* name) {
    return static_cast<zqList*>(zqKS::GetGlobalKeeper(zqKeeperDoc, name));
  }

  zqPgPtrArray* const records = new zqPgPtrArray;
};

// The edges tell which sides have to agree. All sides of the first rect are off by the same 75 and
// still match. A rect that ends at 300 instead of 200 matches by its top but not by its bottom.
// 1200 to 1800 has the centre of 1000 to 2000, which is 1500, and 0 to 300 has the middle of 100
// to 200, which is 150. With top and right asked for, a right side of 1500 against 2000 is no
// match, though top and left agree.
TEST(Pagination, InWhatTwoPlacesAgree) {
  const struct {
    zqRect other;
    uint32_t edges;
    zqMatchDir match;
  } cases[] = {
      {{175, 275, 1075, 2075}, zqDirTop, zqMatchAll},
      {{100, 300, 1000, 2000}, zqDirTop, zqMatchTop},
      {{100, 300, 1100, 2000}, zqDirTop, zqMatchNone},
      {{100, 300, 1000, 2000}, zqDirBottom, zqMatchNone},
      {{100, 200, 1200, 1800}, zqDirTop, zqMatchCenter},
      {{100, 200, 1500, 2000}, zqDirBottom, zqMatchRight},
      {{0, 300, 1000, 2000}, zqDirLeft, zqMatchMiddle},
      {{100, 200, 1000, 1500}, zqDirTop | zqDirLeft, zqMatchLeft},
      {{100, 200, 1000, 1500}, zqDirTop | zqDirRight, zqMatchNone},
  };
  for (const auto& c : cases)
    EXPECT_EQ(zqDocData::GetMatchDir({100, 200, 1000, 2000}, c.other, c.edges), c.match) << &c - cases;
}

/// A text at the head or foot of a page, and whether it is decoration, be it heard once.
struct EdgeText {
  // Counted from 0, while the numbers printed on pages mostly count from 1: "Page 1 of 3" is the
  // right number on page 0.
  int32_t page;
  const char* text;
  // Compared with m_runs after the pass.
  bool silent;
  // The defaults make a line at the head, in the size of the body and at its left edge, so that a
  // row names only what is special about it.
  int32_t top = 300;
  float size = 10;
  int32_t left = 600;
};

// Each case is a document of its own. All its pages get a body from 1000 to 6000, whether or not
// the row has a text there, and then the row's texts. A text at 3000 therefore lies within the
// body and stands for a title or a sentence there, to which the heads can be compared; texts below
// 1000 or from 6000 on stand at the edges.
TEST(Pagination, WhatRecursIsDecorationUnlessItIsText) {
  // Below the bodies, which end at 6000, by 200 units.
  constexpr int32_t kFoot = 6200;
  const struct {
    const char* what;
    int32_t pages;
    // Gives all pages the same body, as copies of a letter or the steps of a slide have, instead
    // of a letter of their own. Then a line that recurs may be as much text as the body is.
    bool sameBody;
    // Many rows differ from another in one thing, which shows what decides. The pages 0, 1, 3 and
    // 4 with 13, 14, 17 and 20 give 13, 13, 14 and 16 once the page is taken off, as in a book
    // with pages left out, and are decoration. 13, 25, 36 and 48 on four pages in a row grow by
    // about 12 each time and are results. "2024" to "2027" count on with the pages but are heard,
    // while "05" to "08" in the same place and size are not.
    std::vector<EdgeText> texts;
  } cases[] = {
      {"a head on two pages", 2, false, {{0, "Annual Report", false}, {1, "Annual Report", true}}},
      {"feet that count on",
       3,
       false,
       {{0, "Page 1 of 3", true, kFoot}, {1, "Page 2 of 3", true, kFoot}, {2, "Page 3 of 3", true, kFoot}}},
      {"a number that changes sides",
       2,
       false,
       {{0, "Harbour News 1", true, kFoot}, {1, "2 Harbour News", true, kFoot}}},
      {"one of two pages in some language", 2, false, {{0, "Blad 1 av 2", true}}},
      {"a formula that has the numbers of both pages", 2, false, {{0, "Ek(x1,y2)", false}}},
      {"two pages of a book on each sheet", 2, false, {{0, "4 5", true, kFoot}, {1, "6 7", true, kFoot}}},
      {"a number below a chapter's first page",
       3,
       false,
       {{0, "7 Roads", true}, {1, "8 Roads", true}, {2, "9", true, kFoot}, {0, "Roads", false, 3000}}},
      {"a number behind the cover", 2, false, {{1, "1", true, kFoot}}},
      {"commands that end with the numbers of their pages",
       2,
       false,
       {{0, "void draw1", false, kFoot}, {1, "double scan2", false, kFoot}}},
      {"chapters in a script that parts no words",
       2,
       false,
       {{0, "港の歴史1", true, kFoot}, {1, "船の種類2", true, kFoot}}},
      {"pages of an appendix", 2, false, {{0, "Roads A1", true, kFoot}, {1, "Bridges A2", true, kFoot}}},
      {"a bold number between others",
       3,
       false,
       {{0, "1", true, kFoot}, {1, "2", true, 6220, 11}, {2, "3", true, kFoot}}},
      {"the number of a chapter that begins on the first page",
       3,
       false,
       {{0, "1", false, 300, 30}, {1, "2", true, kFoot}, {2, "3", true, kFoot}}},
      {"the only head carries on the numbers below the text",
       3,
       false,
       {{0, "1", true, kFoot}, {1, "2 Locks", true}, {2, "3", true, kFoot}, {0, "Locks", false, 3000}}},
      {"a head right above the text, where other pages have their numbers",
       4,
       false,
       {{0, "1", true},
        {1, "2 Harbour Act", true},
        {1, "and so they went", false, 410},
        {2, "3", true},
        {0, "Harbour Act", false, 3000}}},
      {"heads that name section and chapter",
       6,
       false,
       {{0, "1.1 Upkeep Roads", true, 300, 9},
        {2, "1.2 Traffic Roads", true, 300, 9},
        {4, "1.3 Costs Roads", true, 300, 9},
        {4, "Costs", false, 2000},
        {0, "Roads", false, 2000},
        {0, "Upkeep", false, 3000},
        {1, "Traffic", false, 3000}}},
      {"a head that begins on the second page",
       3,
       false,
       {{1, "Harbour Act", true}, {2, "Harbour Act", true}, {1, "Roads", false, 900}}},
      {"the number of a part that is that of its page at first",
       3,
       false,
       {{0, "Part 1", true}, {1, "Part 2", true}, {2, "Part 2", true}, {2, "Roads", false, 900}}},
      {"a head that begins in the midst of a sentence",
       3,
       false,
       {{1, "Harbour Act", true}, {2, "Harbour Act", true}}},
      {"a head that rests for some pages",
       9,
       false,
       {{0, "Harbour Act", false}, {1, "Harbour Act", true}, {8, "Harbour Act", true}}},
      {"a number with dashes", 2, false, {{0, "- 7 -", true, kFoot}, {1, "- 8 -", true, kFoot}}},
      {"roman numbers", 2, false, {{0, "iv", true, kFoot}, {1, "v", true, kFoot}}},
      {"the number of a single page", 1, false, {{0, "17", true, kFoot}}},
      {"the number of a single page, called so, right below its text",
       1,
       false,
       {{0, "- Page IV -", true, 6010}}},
      {"numbers over two columns, which are one text but for the first",
       4,
       false,
       {{0, "1", true, 910},
        {0, "2", true, 910, 10, 1200},
        {1, "3 4", true, 910},
        {2, "5 6", true, 910},
        {3, "7 8", true, 910}}},
      {"numbers that do not count on", 2, false, {{0, "70", false, kFoot}, {1, "50", false, kFoot}}},
      {"some pages of a book",
       5,
       false,
       {{0, "13", true, kFoot}, {1, "14", true, kFoot}, {3, "17", true, kFoot}, {4, "20", true, kFoot}}},
      {"two pages of a book on each sheet, some with one number",
       5,
       false,
       {{0, "4", true, kFoot},
        {0, "5", true, kFoot, 10, 1200},
        {1, "7", true, kFoot, 10, 1200},
        {2, "8 9", true, kFoot},
        {3, "10", true, kFoot}}},
      {"results at the foot",
       4,
       false,
       {{0, "13", false, kFoot}, {1, "25", false, kFoot}, {2, "36", false, kFoot}, {3, "48", false, kFoot}}},
      {"the last row of sums",
       2,
       false,
       {{0, "(28) 3 - 2 = (29) 5 + 4 =", false, kFoot}, {1, "(28) 4 - 2 = (29) 6 + 3 =", false, kFoot}}},
      {"a sum of the series above",
       2,
       false,
       {{0, "(27) 5 + 4 =", false, 3000},
        {1, "(27) 1 + 8 =", false, 3000},
        {0, "(28) 3 - 2 =", false, kFoot},
        {1, "(28) 5 - 2 =", false, kFoot}}},
      {"captions of two tables",
       2,
       false,
       {{0, "Table 1: Ships (part 1)", false}, {1, "Table 2: Ships (part 2)", false}}},
      {"captions at the head below one in the text",
       4,
       false,
       {{0, "Table 1: Ships", false, 3000},
        {1, "Table 2: Ships", false},
        {2, "Table 4: Ships", false},
        {3, "Table 7: Ships", false}}},
      {"years above budgets", 2, false, {{0, "2024", false, 300, 12}, {1, "2025", false, 300, 12}}},
      {"years above budgets on four pages",
       4,
       false,
       {{0, "2024", false, 300, 12},
        {1, "2025", false, 300, 12},
        {2, "2026", false, 300, 12},
        {3, "2027", false, 300, 12}}},
      {"the number of the page alone, set larger than the text",
       4,
       false,
       {{0, "05", true, 300, 12},
        {1, "06", true, 300, 12},
        {2, "07", true, 300, 12},
        {3, "08", true, 300, 12}}},
      {"the number of a page, and those of the sheets to be filled in on a form",
       2,
       false,
       {{0, "Sheet 1", false, 5900}, {0, "Sheet 2", false, kFoot}, {1, "Sheet 7", true, kFoot}}},
      {"numbers of questions on numbered pages",
       4,
       false,
       {{0, "1", false, 300, 12},
        {1, "2", false, 300, 12},
        {2, "3", false, 300, 12},
        {3, "4", false, 300, 12},
        {0, "Page 1", true, kFoot},
        {1, "Page 2", true, kFoot},
        {2, "Page 3", true, kFoot},
        {3, "Page 4", true, kFoot}}},
      {"titles that count on with the pages",
       4,
       false,
       {{0, "Day 1", false, 300, 11},
        {1, "Day 2", false, 300, 11},
        {2, "Day 3", false, 300, 11},
        {3, "Day 4", false, 300, 11}}},
      {"heads that look like titles and have the number of the page",
       4,
       false,
       {{0, "Roads 7", true, 300, 11},
        {1, "8 Roads", true, 300, 11},
        {2, "Roads 9", true, 300, 11},
        {3, "10 Roads", true, 300, 11},
        {0, "Roads", false, 3000}}},
      {"heads that look like titles and say that their number is the page's",
       3,
       false,
       {{0, "Vollmacht Seite 1", true, 300, 11},
        {1, "Vollmacht Seite 2", true, 300, 11},
        {2, "Vollmacht Seite 3", true, 300, 11}}},
      {"titles of slides that go on",
       2,
       false,
       {{0, "Results (1)", false, 300, 24}, {1, "Results (2)", false, 300, 24}}},
      {"the title of a slide that is built up",
       4,
       true,
       {{0, "Results", false, 300, 24},
        {1, "Results", false, 300, 24},
        {2, "Results", false, 300, 24},
        {3, "Results", false, 300, 24}}},
      {"copies of a letter", 2, true, {{0, "Harbour Office", false}, {1, "Harbour Office", false}}},
      {"pages with one text and numbers",
       2,
       true,
       {{0, "Harbour Office", false},
        {1, "Harbour Office", true},
        {0, "1", true, kFoot},
        {1, "2", true, kFoot}}},
      {"copies of an exam that each begin with page 1",
       4,
       true,
       {{0, "Harbour School", false},
        {1, "Harbour School", false},
        {2, "Harbour School", false},
        {3, "Harbour School", false},
        {0, "1", true, kFoot},
        {1, "1", true, kFoot},
        {2, "1", true, kFoot},
        {3, "1", true, kFoot}}},
      {"lines below each other that several pages end with",
       4,
       false,
       {{0, "Seen by:", false, 6200},
        {0, "Seen by:", false, 6400},
        {1, "Seen by:", false, 6200},
        {1, "Seen by:", false, 6400}}},
      {"what both the heads and the feet say",
       4,
       false,
       {{0, "Harbour Report", false},
        {1, "Harbour Report", true},
        {2, "Harbour Report", true},
        {3, "Harbour Report", true},
        {0, "Harbour Report", true, kFoot},
        {1, "Harbour Report", true, kFoot},
        {2, "Harbour Report", true, kFoot},
        {3, "Harbour Report", true, kFoot}}},
      {"a title that has the number of its page, which stands at the foot",
       4,
       false,
       {{1, "2 Roads", false, 300, 13},
        {2, "Sheet for lock 3", false, 300, 13},
        {0, "1", true, kFoot},
        {1, "2", true, kFoot},
        {2, "3", true, kFoot},
        {3, "4", true, kFoot}}},
      {"chapters that only their heads name",
       8,
       false,
       {{0, "Roads", false}, {1, "Roads", true}, {2, "Locks", true}, {3, "Locks", true}}},
      {"chapters that the text names",
       8,
       false,
       {{0, "Roads", true},
        {1, "Roads", true},
        {2, "Locks", true},
        {3, "Locks", true},
        {0, "ROADS", false, 3000},
        {2, "Locks and gates", false, 3000}}},
      {"heads right above the titles that they say",
       4,
       false,
       {{1, "Roads", true},
        {2, "Locks", true},
        {3, "Boats", true},
        {1, "Roads", false, 450, 14},
        {2, "Locks", false, 450, 14},
        {3, "Boats", false, 450, 14}}},
      {"lines right above a larger one on a single page",
       4,
       false,
       {{1, "Roads", false}, {1, "Roads", false, 450, 14}, {2, "Locks", false, 450, 14}}},
      {"heads that change with each page",
       3,
       false,
       {{0, "Soups: Borscht", true, 300, 9},
        {1, "Soups: Goulash", true, 300, 9},
        {2, "Soups: Gazpacho", true, 300, 9},
        {2, "Gazpacho", false, 3000},
        {0, "Soups", false, 2000},
        {0, "Borscht", false, 3000},
        {1, "Goulash", false, 3000}}},
      {"an appendix whose title has a number",
       9,
       false,
       {{2, "Tides", true}, {3, "Tides", true}, {1, "Appendix A. Tides", false, 3000}}},
      {"a part whose name begins another title far away",
       12,
       false,
       {{0, "Tides in brief", false, 3000}, {6, "Tides", true}, {7, "Tides", true}}},
      {"a part whose name stands on the cover",
       12,
       false,
       {{0, "Harbour Act", false, 3000}, {6, "Harbour Act", true}, {7, "Harbour Act", true}}},
      {"a head that stands lower on one of three pages",
       3,
       false,
       {{0, "Until June", false}, {1, "Until June", true}, {2, "Until June", true, 400}}},
      {"sections that each chapter has",
       3,
       false,
       {{0, "1.2. BUILDING", true},
        {1, "1.3. UPKEEP", true},
        {2, "2.2. BUILDING", true},
        {0, "1.2 Building", false, 3000},
        {1, "1.3 Upkeep", false, 3000},
        {2, "2.2 Building", false, 3000}}},
      {"headings of sections whose titles the text says, too",
       5,
       false,
       {{0, "1.1 Roads", false, 3000},
        {1, "1.2 Tides", false},
        {2, "1.3 Locks", false},
        {1, "Tides", false, 3000},
        {2, "Locks", false, 3000}}},
      {"first lines that say something else each time",
       3,
       false,
       {{0, "and so they went", false}, {1, "into the harbour", false}, {2, "where it ends", false}}},
      {"a label that comes first on two pages",
       2,
       false,
       {{0, "Evidence:", false},
        {1, "Evidence:", false},
        {0, "Evidence:", false, 2000},
        {1, "Evidence:", false, 3000}}},
      {"heads of scanned pages",
       5,
       false,
       {{0, "Harbour Act", false},
        {1, "Harbour Act", true},
        {2, "Harbour Act", true},
        {3, "Harbour Act", true},
        {4, "Harbour Act", true, 500}}},
      {"a head that looks like a title, and that only the cover is without",
       5,
       false,
       {{1, "Harbour Act", true, 300, 14},
        {2, "Harbour Act", true, 300, 14},
        {3, "Harbour Act", true, 300, 14},
        {4, "Harbour Act", true, 300, 14}}},
      {"a title that the heads before it say",
       5,
       false,
       {{0, "Harbour Act", true},
        {1, "Harbour Act", true},
        {2, "Harbour Act", true},
        {3, "Harbour Act", true},
        {4, "Harbour Act", false, 500, 16}}},
      {"a small head whose words are names in the text",
       2,
       false,
       {{0, "Harbour Office", true, 300, 8},
        {1, "Harbour Office", true, 300, 8},
        {0, "Harbour Office", false, 2000},
        {1, "Harbour Office", false, 3000}}},
      {"labels beside the text on one of two pages",
       2,
       false,
       {{0, "Opinion", false, 940}, {1, "Opinion", false, 970}}},
      {"the last item of two lists",
       2,
       false,
       {{0, "Roads and bridges", false, 6100},
        {0, "Locks", false, 6250},
        {0, "Planning", false, 6400},
        {1, "Boats", false, 6100},
        {1, "Their crews", false, 6250},
        {1, "Planning", false, 6400}}},
      {"a foot that keeps away from two lists",
       2,
       false,
       {{0, "Roads and bridges", false, 6100},
        {0, "Locks", false, 6250},
        {0, "Planning", true, 6500},
        {1, "Boats", false, 6100},
        {1, "Their crews", false, 6250},
        {1, "Planning", true, 6500}}},
      {"the first sentence of two pages",
       2,
       false,
       {{0, "It is a number.", false, 300},
        {0, "Long ones have the form", false, 480},
        {0, "long 16", false, 660, 10, 800},
        {1, "It is a number.", false, 300},
        {1, "Short ones are made of", false, 480},
        {1, "short 4", false, 660, 10, 800}}},
      {"what each exam of a file asks for, lower on the pages that begin with a title",
       18,
       false,
       {{0, "Answer all questions in full.", false, 300},
        {3, "Answer all questions in full.", false, 480},
        {6, "Answer all questions in full.", false, 300},
        {9, "Answer all questions in full.", false, 480},
        {12, "Answer all questions in full.", false, 300},
        {15, "Answer all questions in full.", false, 480}}},
      {"a foot beyond which the text of one page reaches",
       5,
       false,
       {{0, "Harbour Office", true, 6200},
        {1, "Harbour Office", true, 6200},
        {2, "Harbour Office", true, 6200},
        {3, "Harbour Office", true, 6200},
        {4, "Harbour Office", true, 6200},
        {4, "and so they went", false, 6285}}},
      {"a number beyond which the text of one page reaches",
       5,
       false,
       {{0, "1", true, 6200},
        {1, "2", true, 6200},
        {2, "3", true, 6200},
        {3, "4", true, 6200},
        {4, "5", true, 6200},
        {4, "and so they went", false, 6285},
        {3, "}", false, 6200, 10, 2000}}},
      {"a foot that stands elsewhere on the first page",
       5,
       false,
       {{0, "Harbour Office", true, 6000},
        {1, "Harbour Office", true, 6200},
        {2, "Harbour Office", true, 6200},
        {3, "Harbour Office", true, 6200},
        {4, "Harbour Office", true, 6200}}},
      {"a foot above its number, which both stand higher on the first page",
       4,
       false,
       {{0, "Ask first", true, 6080},
        {0, "1", true, 6180},
        {1, "Ask first", true, 6160},
        {1, "2", true, 6260},
        {2, "Ask first", true, 6160},
        {2, "3", true, 6260},
        {3, "Ask first", true, 6160},
        {3, "4", true, 6260}}},
      {"a chapter's name beside the number at the foot",
       8,
       false,
       {{0, "Roads 1", true, 6200}, {1, "Roads 2", true, 6200}}},
      {"bold feet with the number of the page by its name",
       4,
       false,
       {{0, "Harbour Notes", false, 2000, 16},
        {1, "Page 2", true, kFoot, 11},
        {1, "Harbour Notes", true, kFoot, 11, 1200},
        {2, "Harbour Notes", true, kFoot, 11},
        {2, "Page 3", true, kFoot, 11, 1200}}},
      {"a head whose number stands apart on one page",
       2,
       false,
       {{0, "Chapter 1", true}, {0, "1", true, 300, 10, 1200}, {1, "Chapter 1 2", true}}},
      {"feet that name the author on right pages and the title on left ones",
       2,
       false,
       {{0, "Repairs", false, 900, 20},
        {0, "Anna Berg 1", true, kFoot, 9},
        {1, "2 Repairs", true, kFoot, 9}}},
      {"a heading that begins each page, set like the next one there",
       4,
       false,
       {{0, "Present", false, 300, 13},
        {1, "Present", false, 300, 13},
        {2, "Present", false, 300, 13},
        {3, "Present", false, 300, 13},
        {0, "Anna", false, 480},
        {1, "Berta", false, 480},
        {2, "Carla", false, 480},
        {3, "Dora", false, 480},
        {0, "Decisions", false, 820, 13},
        {1, "Decisions", false, 820, 13},
        {2, "Decisions", false, 820, 13},
        {3, "Decisions", false, 820, 13}}},
      {"exercises that count on with the pages, which have numbers of their own",
       4,
       false,
       {{0, "Exercise Z-1", false},
        {1, "Exercise Z-2", false},
        {2, "Exercise Z-3", false},
        {3, "Exercise Z-4", false},
        {0, "7", true, kFoot},
        {1, "8", true, kFoot},
        {2, "9", true, kFoot},
        {3, "10", true, kFoot}}},
      {"how the next page begins",
       3,
       false,
       {{0, "Article 5 ...", true, kFoot},
        {1, "Article 5 tells who pays", false},
        {1, "Article 9 ...", true, kFoot},
        {2, "Article 9 tells where", false}}},
      {"a head that was printed over the text, below other titles",
       4,
       false,
       {{0, "Roads", false, 500},
        {1, "Locks", false, 500},
        {2, "Boats", false, 500},
        {3, "Tides", false, 500},
        {0, "Harbour Act", false, 960},
        {1, "Harbour Act", true, 960},
        {2, "Harbour Act", true, 960},
        {3, "Harbour Act", true, 960}}},
      {"tiny numbers of drawings, which begin with that of the document",
       4,
       false,
       {{0, "Sheet 9063", true, kFoot},
        {1, "Sheet 9063", true, kFoot},
        {2, "Sheet 9063", true, kFoot},
        {3, "Sheet 9063", true, kFoot},
        {0, "906301", true, 3000, 5},
        {0, "906302", true, 4000, 5},
        {1, "906307", true, 3000, 5},
        {2, "906312", true, 3500, 5}}},
      {"tiny years below photographs of the year in the feet",
       4,
       false,
       {{0, "Harbour 2024", true, kFoot},
        {1, "Harbour 2024", true, kFoot},
        {2, "Harbour 2024", true, kFoot},
        {3, "Harbour 2024", true, kFoot},
        {0, "2024", false, 3000, 5},
        {0, "202401", false, 4000, 5},
        {1, "202402", false, 3000, 5},
        {2, "20240312", false, 3500, 5},
        {3, "202407", false, 3500, 5}}},
      {"the first line of a figure on some pages, between their head and the next line",
       8,
       false,
       {{0, "Harbour Act", false},
        {1, "Harbour Act", true},
        {2, "Harbour Act", true},
        {3, "Harbour Act", true},
        {4, "Harbour Act", true},
        {5, "Harbour Act", true},
        {6, "Harbour Act", true},
        {7, "Harbour Act", true},
        {1, "Each boat does so:", false, 500},
        {1, "it waits", false, 600},
        {3, "Each boat does so:", false, 500},
        {3, "it leaves", false, 600}}},
      {"the name of a newsletter, in smaller type than on the first page",
       6,
       false,
       {{0, "Harbour News", false, 900, 36},
        {1, "Harbour News", true, 300, 18},
        {3, "Harbour News", true, 300, 18}}},
      {"a name that one of the titles below has, too, where heads stand beside other titles",
       5,
       false,
       {{0, "Harbour Journal", false},
        {1, "Harbour Journal", true},
        {2, "Harbour Journal", true},
        {3, "Harbour Journal", true},
        {4, "Harbour Journal", true},
        {1, "Roads", false, 290, 20, 3000},
        {2, "Locks", false, 290, 20, 3000},
        {3, "Boats", false, 290, 20, 3000},
        {4, "Tides", false, 300, 10, 3000},
        {4, "Tides", false, 3000}}},
      {"a number and the name of the book or the chapter, nearer to the text than to the foot below",
       5,
       false,
       {{0, "2 Harbour Book", true, 6060},
        {1, "Boats 3", true, 6060},
        {2, "4 Harbour Book", true, 6060},
        {3, "Boats 5", true, 6060},
        {4, "6 Harbour Book", true, 6060},
        {0, "Reprint", true, 6500, 8},
        {1, "Reprint", true, 6500, 8},
        {2, "Reprint", true, 6500, 8},
        {3, "Reprint", true, 6500, 8},
        {4, "Reprint", true, 6500, 8},
        {0, "Boats", false, 3000, 20}}},
      {"a large name over a second head, on some pages",
       8,
       false,
       {{0, "Pump P20", false, 300, 14},
        {1, "Pump P20", true, 300, 14},
        {2, "Pump P20", true, 300, 14},
        {0, "Harbour Works", false, 420, 8},
        {1, "Harbour Works", true, 420, 8},
        {2, "Harbour Works", true, 420, 8}}},
      {"a head that says the title again",
       2,
       false,
       {{0, "Harbour Days", false, 900, 36}, {1, "Harbour Days", true}}},
      {"the title of a leaflet, on its cover and inside",
       2,
       false,
       {{0, "Harbour Days", false, 900, 36}, {1, "Harbour Days", false, 300, 18}}},
      {"a sum on a single page", 1, false, {{0, "1850", false, kFoot}}},
      {"the scale at the edge of a map", 1, false, {{0, "60", false}, {0, "61", false}}},
      {"names of rows beside a table", 2, false, {{0, "Bergen", false, 3000}, {1, "Bergen", false, 3000}}},
  };
  for (const auto& c : cases) {
    Document document(c.pages);
    std::vector<const zqPGData*> records;
    for (int32_t page = 0; page < c.pages; ++page) {
      // No case has more than 18 pages, so the letters stay within the alphabet and no two pages
      // share a body unless the case wants it.
      const std::string text(300, c.sameBody ? 'x' : static_cast<char>('a' + page));
      document.Add(page, text, kBody, {1000, 6000, 600, 4500}).m_lineCount = 40;
    }
    for (const EdgeText& text : c.texts) {
      // Texts that begin left of 1500 end there, whatever their length; those further right are
      // 900 wide. So a text at 600 and one at 1200 overlap in breadth and end at the same side.
      const int32_t right = text.left < 1500 ? 1500 : text.left + 900;
      // Lines within the body get kTop, too. That they are no heads has to follow from their
      // place.
      records.push_back(
          &document.Add(text.page, text.text, kTop, {text.top, text.top + 80, text.left, right}, text.size));
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    // The records were added in the order of the row's texts, so the same index serves for both.
    // The bodies are not checked.
    for (size_t i = 0; i < records.size(); ++i)
      EXPECT_EQ(records[i]->m_runs, c.texts[i].silent)
          << c.what << ": " << c.texts[i].text << " on page " << c.texts[i].page;
  }
}

// On however many pages it stands. The number of a house is no mark, nor is that of the page, unless the text
// has the same.
TEST(Pagination, ANoteToWhichTheTextRefersIsHeard) {
  // "7 Quay Street" has the same number on all pages and no mark in the text, so it runs. "2
  // Harbour News" and its followers count on with the pages and run as well, unless marks with
  // those numbers stand in the text. The last two rows have no marks and are notes all the same:
  // the words differ in one, and in the other the number jumps from 5 to 9 between two pages in a
  // row.
  const struct {
    std::array<const char*, 3> feet;
    bool areReferredTo, areNotes;
  } cases[] = {{{"1 Statistical office", "1 Statistical office", "1 Statistical office"}, false, true},
               {{"7 Quay Street", "7 Quay Street", "7 Quay Street"}, false, false},
               {{"2 Harbour News", "3 Harbour News", "4 Harbour News"}, false, false},
               {{"2 Harbour News", "3 Harbour News", "4 Harbour News"}, true, true},
               {{"4 See section 12", "5 See section 3", "6 See section 8"}, false, true},
               {{"4 See the law", "5 See the law", "9 See the law"}, false, true}};
  for (const auto& [feet, areReferredTo, areNotes] : cases) {
    std::string tree = "Doc\n";
    // Two paragraphs for each page, the body and the foot; the second has a container with the tag
    // of a note. Their order has to be that in which the records are added below.
    for (int i = 0; i < 3; ++i) tree += " Paragraph\n Paragraph\n  Container tag=Note\n";
    Document document(3, tree);
    // The list is there in each case and stays empty where nothing refers to the feet.
    auto* const marks = new zqList;
    zqKS::SetGlobalKeeper(zqKeeperDoc, kFootNoteRefDataKeeper, marks, zqOwned);
    std::vector<const zqPGData*> notes;
    for (int32_t page = 0; page < 3; ++page) {
      const char* const foot = feet[static_cast<size_t>(page)];
      document.Add(page, std::string(300, static_cast<char>('a' + page)), kBody, {1000, 6000, 600, 4500})
          .m_lineCount = 40;
      notes.push_back(&document.Add(page, foot, kTop, {6200, 6280, 600, 1500}));
      zqLink mark;
      // Links count pages from 1, records from 0.
      mark.sourcePage = page + 1;
      // The label is the first character of the foot, so the numbers in this table must have one
      // digit.
      mark.label = std::string(foot, 1).c_str();
      if (areReferredTo) marks->Append(page, nullptr, new zqMyLink(mark), zqOwnedToo);
    }
    const std::vector<zqCSO*> paragraphs = zqAllKids(*document.root);
    // Ties each paragraph to its record. Records and paragraphs come in the same order, body and
    // foot by turns, and record 0 is the empty one, so paragraph 0 has record 1.
    for (size_t i = 0; i < paragraphs.size(); ++i)
      static_cast<zqParagraph&>(*paragraphs[i]).m_pgDataIndex = static_cast<int32_t>(i) + 1;
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    for (const zqPGData* note : notes)
      EXPECT_EQ(note->m_runs, !areNotes) << feet[0] << " on page " << note->m_page;
  }
}

// That of the document, as behind a cover, is heard at the end, and that of a chapter with its first page: in
// the text only where a paragraph begins there.
// The heads of all pages would be text if that line told where these begin.
TEST(Pagination, ALineHighOnTheCoverIsNoMeasureForOtherPages) {
  // The first page has a line at 200 to 280, far above the heads of the other seven at 1250 to
  // 1330. Those stand lower than heads usually do, but above the body of their pages, which begins
  // at 1500. All seven must run.
  Document document(8);
  document.Add(0, "Office for boats", kBody, {200, 280, 600, 1500});
  std::vector<const zqPGData*> heads;
  for (int32_t page = 0; page < 8; ++page) {
    const std::string text(300, static_cast<char>('a' + page));
    // Begins with a capital and ends with a full stop, so that no sentence seems to go on over the
    // page and a head between two pages interrupts nothing.
    document.Add(page, "It is " + text + ".", kBody, {1500, 5600, 600, 4500}).m_lineCount = 40;
    if (page > 0) heads.push_back(&document.Add(page, "Harbour Report", kTop, {1250, 1330, 600, 1500}, 9));
  }
  ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
  for (const zqPGData* head : heads) EXPECT_TRUE(head->m_runs) << head->m_page;
}

// The head stands on the second and third page only. In a document of three pages it is heard
// where it comes last; in one of nine, where it comes first. There it is part of the text if the
// page before ended its sentence, and is kept aside if the sentence goes on across it.
TEST(Pagination, AHeadThatBeginsLaterTearsNoText) {
  const struct {
    int32_t pages;
    bool goesOn;
    size_t heard;  ///< of its two heads
    // The expected m_runs of the head that is heard. The other one has it set in each case.
    bool isAside;
  } cases[] = {{3, true, 1, true}, {3, false, 1, true}, {9, true, 0, true}, {9, false, 0, false}};
  for (const auto& c : cases) {
    Document document(c.pages);
    std::vector<const zqPGData*> heads;
    for (int32_t page = 0; page < c.pages; ++page) {
      const std::string text(300, static_cast<char>('A' + page));  // begins as a name does
      zqPGData& body = document.Add(page, text, kBody, {1000, 6000, 600, 4500});
      body.m_lineCount = 40;
      // Tells the pass that the sentence does not end with the page. The letters alone cannot:
      // each body begins with a capital, as a new sentence would.
      body.m_lastLineOpen = c.goesOn;
      if (page == 1 || page == 2)
        heads.push_back(&document.Add(page, "Harbour News", kTop, {300, 380, 600, 1500}));
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    // Index 0 is the head on page 1 and index 1 that on page 2. One of the two is heard in each
    // case, never both and never none.
    for (size_t i = 0; i < heads.size(); ++i) {
      EXPECT_EQ(zqIsPageLocation(heads[i]->m_artifactLocation), i != c.heard) << c.pages << " pages";
      EXPECT_EQ(heads[i]->m_runs, i != c.heard || c.isAside) << c.pages << " pages";
    }
  }
}

/// A line with its parts at the sides of the page.
zqPGData& AddSpread(Document& document, int32_t page, const std::vector<std::string>& pieces, int32_t top) {
  // The record gets both forms: the whole line, with a blank behind each part, and the parts by
  // themselves in m_pieces. A test that wants the line without known parts clears m_pieces
  // afterwards. The rect spans the breadth of the body, since the parts stand at its two sides.
  std::string whole;
  for (const std::string& piece : pieces) whole += piece + ' ';
  zqPGData& record = document.Add(page, whole, kTop, {top, top + 80, 600, 4500});
  for (const std::string& piece : pieces)
    record.m_pieces.emplace_back() = std::wstring(piece.begin(), piece.end()).c_str();
  return record;
}

// What stands at one side of a right page stands at the other of a left one. The title of the way back is one
// text.
// Only the last paragraph of a page does so.
TEST(Pagination, NoHeadGoesOnOverleaf) {
  // The sentence of the first page goes on with "and came back" on the second. The head has three
  // lines, as a paragraph might, and stands between the two; it must not be taken for the part of
  // the text that goes on. It is heard on the first page and runs on the second.
  Document document(2);
  std::vector<const zqPGData*> heads;
  for (int32_t page = 0; page < 2; ++page) {
    document.Add(page, page == 0 ? "We went out" : "and came back", kBody, {1000, 6000, 600, 4500})
        .m_lineCount = 40;
    zqPGData& head = document.Add(page, "Friends of the old harbour", kTop, {300, 540, 600, 1500});
    head.m_lineCount = 3;
    heads.push_back(&head);
  }
  ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
  EXPECT_FALSE(heads[0]->m_runs);
  EXPECT_TRUE(heads[1]->m_runs);
}

// The second page has the parts of the first in reverse. With its parts known it says the same
// again and is silent. Without them only the whole lines are left, "Harbour Lighthouse" and
// "Lighthouse Harbour", which are two different texts, so it is heard.
TEST(Pagination, LeftPagesHaveThePartsOfAHeadTheOtherWayRound) {
  for (const bool haveParts : {true, false}) {
    Document document(2);
    const zqPGData* second = nullptr;
    for (const std::vector<std::string>& parts :
         {std::vector<std::string>{"Harbour", "Lighthouse"}, {"Lighthouse", "Harbour"}}) {
      // No head has been added yet on the first round, which makes it page 0.
      const int32_t page = second == nullptr ? 0 : 1;
      document.Add(page, std::string(300, static_cast<char>('a' + page)), kBody, {1000, 6000, 600, 4500})
          .m_lineCount = 40;
      zqPGData& head = AddSpread(document, page, parts, 300);
      if (!haveParts) head.m_pieces.clear();
      second = &head;
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    EXPECT_EQ(zqIsPageLocation(second->m_artifactLocation), haveParts);
  }
}

// The body of the second page is turned while its head is not. If the whole page were taken as
// turned, the upper edge would no longer be where heads are sought, and the head there would be
// heard. All three must be silent, the first included.
TEST(Pagination, AHeadKeepsItsPlaceThoughATableIsTurnedBelowIt) {
  Document document(3);
  std::vector<const zqPGData*> heads;
  for (int32_t page = 0; page < 3; ++page) {
    const std::string text(300, static_cast<char>('a' + page));
    zqPGData& body = document.Add(page, text, kBody, {1000, 6000, 600, 4500});
    body.m_lineCount = 40;
    if (page == 1) body.m_orientation = zqOrientCCW;
    heads.push_back(
        &document.Add(page, "Harbour log p. " + std::to_string(page + 1), kTop, {300, 380, 600, 4500}));
  }
  ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
  for (const zqPGData* head : heads) EXPECT_TRUE(zqIsPageLocation(head->m_artifactLocation)) << head->m_page;
}

// Some programs set the arrows of a diagram in dots. With the page taken for one of columns, all lines that
// begin at its left edge would stand at its head.
TEST(Pagination, LinesAreHeardBesideArrowsThatAreSetInDots) {
  // Each page has three lines at its left edge, a wide line of text below them and ten narrow
  // columns of dots to the right. The lines recur in the same place on all four pages, which alone
  // might make them heads.
  Document document(4);
  std::vector<const zqPGData*> lines;
  for (int32_t page = 0; page < 4; ++page) {
    for (int32_t top = 2000; const char* const line : {"draw the harbour", "draw the pier", "link both"}) {
      lines.push_back(&document.Add(page, line, kTop, {top, top + 80, 600, 1400}));
      top += 300;
    }
    document.Add(page, std::string(60, static_cast<char>('a' + page)), kBody, {2900, 2980, 600, 3400});
    // Ten columns, from 2000 to 3800 in steps of 200, each 20 wide and 1000 high and written
    // downwards.
    for (int32_t left = 2000; left < 4000; left += 200)
      document.Add(page, "....", kTop, {3500, 4500, left, left + 20}).m_writingMode = zqWriteTbRl;
  }
  ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
  for (const zqPGData* line : lines) EXPECT_FALSE(zqIsPageLocation(line->m_artifactLocation)) << line->m_text;
}

// Where it crosses text, its page has made it an artifact already. A slanted line on a flyer stands there
// once.
TEST(Pagination, AStampIsSilentOnPagesWithoutTextBelowIt) {
  // The body ends at 1600 and the slanted word begins at 2200, so it crosses no text. The stamp
  // stands on the second and fourth page, the line of the flyer on the second only.
  for (const bool isStamp : {true, false}) {
    Document document(4);
    std::vector<const zqPGData*> records;
    for (int32_t page = 0; page < 4; ++page) {
      document.Add(page, std::string(300, static_cast<char>('a' + page)), kBody, {600, 1600, 600, 4500})
          .m_lineCount = 12;
      // Leaves out the pages 0 and 2 in both cases, and page 3 as well where the line is to stand
      // there once.
      if (page % 2 == 0 || (page > 1 && !isStamp)) continue;
      zqPGData& record = document.Add(page, "Draft", kTop, {2200, 4400, 1500, 3700}, 90);
      record.m_orientation = zqOrientOther;
      records.push_back(&record);
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    for (const zqPGData* record : records) EXPECT_EQ(zqIsPageLocation(record->m_artifactLocation), isStamp);
  }
}

// However often a stamp says the same.
TEST(Pagination, SlantedLinesThatSayMoreThanAStampAreHeard) {
  // All lines are slanted and recur on each of the four pages, so only what they say tells a stamp
  // from text. Six times "Draft" is more lines than the four of the sentence, but they have one
  // word between them; "not for sale" beside it is still short enough for a stamp.
  const struct {
    std::vector<const char*> lines;
    bool isStamp;
  } cases[] = {{{"Bring a warm coat", "and a friend,", "as it is cold", "out on the pier"}, false},
               {{"Draft", "Draft", "Draft", "Draft", "Draft", "Draft"}, true},
               {{"Draft", "not for sale"}, true}};
  for (const auto& [lines, isStamp] : cases) {
    Document document(4);
    std::vector<const zqPGData*> records;
    for (int32_t page = 0; page < 4; ++page) {
      document.Add(page, std::string(300, static_cast<char>('a' + page)), kBody, {600, 1600, 600, 4500})
          .m_lineCount = 12;
      // Lines are 400 high and begin 450 apart, so they follow each other without overlapping.
      for (int32_t top = 2200; const char* const line : lines) {
        zqPGData& record = document.Add(page, line, kTop, {top, top + 400, 1500, 2700}, 16);
        record.m_orientation = zqOrientOther;
        records.push_back(&record);
        top += 450;
      }
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    for (const zqPGData* record : records)
      EXPECT_EQ(zqIsPageLocation(record->m_artifactLocation), isStamp)
          << record->m_text << " on page " << record->m_page;
  }
}

// Where columns are narrow, their heads are turned, and the last one stands at the edge of the page.
TEST(Pagination, ATurnedHeadOverAColumnIsHeardOnEachPage) {
  // The turned head stands at 4300 to 4400, to the right of the body, which ends at 3900. With a
  // column of numbers below it, it belongs to a table and is heard on each page. Without one it is
  // a note at the side that recurs: it is silent but for the last page.
  for (const bool hasColumn : {true, false}) {
    Document document(4);
    std::vector<const zqPGData*> heads;
    for (int32_t page = 0; page < 4; ++page) {
      document.Add(page, std::string(300, static_cast<char>('a' + page)), kBody, {1800, 6000, 600, 3900})
          .m_lineCount = 40;
      // 3, 10, 17 and 24: they stand right below the turned head and differ by 7, so they cannot
      // pass for the numbers of the pages.
      if (hasColumn) document.Add(page, std::to_string(7 * page + 3), kBody, {3000, 3080, 4300, 4400});
      zqPGData& head = document.Add(page, "Not at all", kTop, {2000, 2700, 4300, 4400});
      head.m_orientation = zqOrientCCW;
      heads.push_back(&head);
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    for (const zqPGData* head : heads)
      EXPECT_EQ(zqIsPageLocation(head->m_artifactLocation), !hasColumn && head != heads.back())
          << hasColumn << " on page " << head->m_page;
  }
}

// What runs is said by the text in any case. A masthead is no word amid a sentence.
TEST(Pagination, TheNameOnACoverIsNotSaidByASentenceThatMentionsIt) {
  // The same name is set once as small as the text and once three times as large. The small one on
  // the first page is silent, as a sentence on the second page says the name; the large one is a
  // masthead and is heard there in spite of that sentence. On the second page the head is silent
  // in either size.
  for (const float size : {10, 30}) {
    Document document(4);
    std::vector<const zqPGData*> heads;
    for (int32_t page = 0; page < 4; ++page) {
      const std::string text(300, static_cast<char>('a' + page));
      document.Add(page, text, kBody, {1000, 5000, 600, 4500}).m_lineCount = 40;
      heads.push_back(&document.Add(page, "Harbour News", kTop, {300, 380, 600, 1500}, size));
    }
    // The only text that has the name apart from the heads. It begins with it, but goes on as a
    // sentence.
    document.Add(1, "Harbour News has the account 7040 0440.", kBody, {5200, 5280, 600, 2500});
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    EXPECT_EQ(zqIsPageLocation(heads[0]->m_artifactLocation), size < 20) << size;
    EXPECT_TRUE(zqIsPageLocation(heads[1]->m_artifactLocation)) << size;
  }
}

// The first entry of a page may have begun on the one before. What heads say that no entry does is heard.
TEST(Pagination, HeadsThatNameTheEntriesOfTheirPageAreSilent) {
  // Two entries for each page, so the four pages use up the eight names: page 1 has "Canal" and
  // "Dock".
  constexpr std::array kEntries = {"Anchor", "Bow", "Canal", "Dock", "Ebb", "Ferry", "Gale", "Hatch"};
  const struct {
    const char* between;  ///< the two names; null where each stands at its side of the page
    bool areEntries;
  } cases[] = {{" \u2013 ", true}, {" - ", true}, {nullptr, true}, {" \u2013 ", false}, {nullptr, false}};
  for (const auto& [between, areEntries] : cases) {
    Document document(4);
    std::vector<const zqPGData*> heads;
    for (size_t page = 0; page < 4; ++page) {
      const std::string first = kEntries[2 * page], last = kEntries[2 * page + 1];
      const auto number = static_cast<int32_t>(page);
      // The third page names "Dock" first, which is the last entry of the page before, though its
      // own first entry is "Ebb". Such a head must count as one that names its entries, too.
      const std::vector<std::string> names = {page == 2 ? kEntries[3] : first, last};
      zqPGData& head = AddSpread(document, number, names, 300);
      // Turns the spread line into one with a dash between the names. The parts go, and only the
      // wide text gets the dash; m_text keeps the two names with a blank.
      if (between != nullptr) {
        head.m_pieces.clear();
        const std::wstring sign = std::string_view(between) == " - " ? L" - " : L" \u2013 ";
        head.m_unicode = (std::wstring(names[0].begin(), names[0].end()) + sign +
                          std::wstring(names[1].begin(), names[1].end()))
                             .c_str();
      }
      heads.push_back(&head);
      for (int32_t top = 500; const std::string& entry : {first, last}) {
        // Without entries each paragraph begins with "Then", so no text of the page has the names,
        // and the heads say something new on every page.
        const std::string text = (areEntries ? entry : "Then") + " is " + std::string(200, 'a' + number);
        document.Add(number, text, kBody, {top, top + 2400, 600, 4500}).m_lineCount = 25;
        top += 2500;
      }
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    for (const zqPGData* head : heads)
      EXPECT_EQ(zqIsPageLocation(head->m_artifactLocation), areEntries)
          << (between != nullptr ? between : "at the sides") << " on page " << head->m_page;
  }
}

// Each foot stands on all three pages, so it runs in each case. If it says something that the text
// does not, it is heard once, on the last page; otherwise it is silent everywhere.
TEST(Pagination, WhatOnlyFeetSayIsHeardOnce) {
  struct Foot {
    const char* text;  ///< with the number of the page for "%"
    // True for "Harbour Office" in the row where "Open until 6" stands beside it, though the same
    // words alone are not new: the parts of a foot are heard together.
    bool isNew;
    zqOrientation orientation = zqOrientUpright;
  };
  const std::vector<Foot> cases[] = {{{"Telephone", true}, {"555 1234", true}},
                                     {{"Harbour Office", false}},
                                     {{"Harbour Office", true}, {"Open until 6", true}},
                                     {{"Draft", true, zqOrientCCW}},
                                     {{"Tel. 0800 555 1234, page %", true}},
                                     {{"Account 7040 0440 5320 1300, page %", true}},
                                     {{"Revised 12.05.2024, page %", true}},
                                     {{"Harbour Accounts (Rev. 10/13) page %", true}},
                                     {{"Harbour Accounts %/12", false}},
                                     {{"Register of Pilots %/12", true}},
                                     {{"Register, page %", false}},
                                     {{"D:\\Registers\\Pilots.doc %/12", false}},
                                     {{"© Harbour Traders, page %", true}},
                                     {{"Act of the harbour, page %", false}},
                                     {{"% www.harbour.org", false}}};
  for (const std::vector<Foot>& feet : cases) {
    Document document(3);
    std::vector<std::vector<const zqPGData*>> records;
    for (int32_t page = 0; page < 3; ++page) {
      const std::string text(300, static_cast<char>('a' + page));
      document.Add(page, text, kBody, {1000, 6000, 600, 4500}).m_lineCount = 40;
      // One page of the text names the office and the address of its site, so feet that say only
      // these have nothing new. The words "Register", "Pilots" and "Accounts" stand in no text,
      // whether or not their row counts as new.
      if (page == 1)
        document.Add(page, "Ask at the harbour office, or www.harbour.org.", kBody, {800, 880, 600, 1800});
      records.emplace_back();
      for (int32_t left = 600; const Foot& foot : feet) {
        const bool isUpright = foot.orientation == zqOrientUpright;
        // Upright feet stand in one line at the bottom, 900 wide and 1000 apart. A turned one
        // stands in the left margin, beside the body, where it is higher than wide.
        const zqRect place = isUpright ? zqRect{6200, 6280, left, left + 900} : zqRect{2000, 2900, 300, 380};
        std::string words = foot.text;
        // Feet without the sign are the same on each page. The others get the number of the page,
        // counted from 1, and differ in it alone.
        if (const size_t at = words.find('%'); at != words.npos)
          words.replace(at, 1, std::to_string(page + 1));
        zqPGData& record = document.Add(page, words, kTop, place);
        record.m_orientation = foot.orientation;
        records.back().push_back(&record);
        left += 1000;
      }
      // Every page also has its number by itself in the right corner. Feet that have the number as
      // well repeat it.
      document.Add(page, std::to_string(page + 1), kTop, {6200, 6280, 4400, 4500});
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    for (size_t page = 0; page < 3; ++page) {
      for (size_t i = 0; i < feet.size(); ++i) {
        EXPECT_TRUE(records[page][i]->m_runs) << feet[i].text;
        // Pages 0 and 1 are silent in each case; what is new can be heard on page 2 alone.
        EXPECT_EQ(zqIsPageLocation(records[page][i]->m_artifactLocation), page < 2 || !feet[i].isNew)
            << feet[i].text << " on page " << page;
      }
    }
  }
}

// The number of its page stands alone, too.
TEST(Pagination, ATelephoneNumberIsHeardWithTheHeadThatItStandsIn) {
  // Name, telephone number and page number stand in two lines at the head. The first page must say
  // the name and the telephone number together, but not its page number. On the second page all
  // three are silent.
  Document document(2);
  std::vector<const zqPGData*> heads;
  for (int32_t page = 0; page < 2; ++page) {
    document.Add(page, std::string(300, static_cast<char>('a' + page)), kBody, {1200, 6000, 600, 4500})
        .m_lineCount = 40;
    heads.push_back(&document.Add(page, "Harbour Traders", kTop, {300, 380, 600, 1800}));
    heads.push_back(&document.Add(page, "+256 755501234", kTop, {450, 530, 600, 1800}));
    heads.push_back(&document.Add(page, std::to_string(page + 1), kTop, {450, 530, 4400, 4500}));
  }
  ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
  // The records come in threes. On the first page 0 is the name, 1 the telephone number and 2 the
  // number of the page; 3 to 5 are those of the second page. All from 2 on are silent.
  for (size_t i = 0; i < heads.size(); ++i)
    EXPECT_EQ(zqIsPageLocation(heads[i]->m_artifactLocation), i > 1) << heads[i]->m_text << " at " << i;
}

// A second page has its number.
TEST(Pagination, EachLetterHasItsHead) {
  // Five pages that make four letters. The same three lines stand at the head of all of them and
  // have to be heard with each letter, not once for the whole file.
  Document document(5);
  std::vector<const zqPGData*> lines;
  // The first letter has two pages, numbered 1 and 2, and the second has one, numbered 1. The
  // zeros stand for pages without a number, each a letter by itself. So the second page of the
  // file is the only one whose head is silent.
  const std::array<int32_t, 5> numbers = {1, 2, 1, 0, 0};
  for (int32_t page = 0; page < 5; ++page) {
    const int32_t number = numbers[static_cast<size_t>(page)];
    // The greeting marks the beginning of a letter, but the second page of the first one has it as
    // well. Its number must decide there.
    document
        .Add(page, "Dear " + std::string(300, static_cast<char>('a' + page)) + ".", kBody,
             {1200, 6000, 600, 4500})
        .m_lineCount = 40;
    for (int32_t top = 300;
         const char* const line : {"Harbour Office", "12 Quay Road", "Tel. 0800 555 1234"}) {
      lines.push_back(&document.Add(page, line, kTop, {top, top + 80, 600, 1500}));
      top += 100;
    }
    if (number > 0) document.Add(page, std::to_string(number), kTop, {6200, 6280, 2400, 2500});
  }
  ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
  for (const zqPGData* line : lines)
    EXPECT_EQ(zqIsPageLocation(line->m_artifactLocation), numbers[static_cast<size_t>(line->m_page)] == 2)
        << line->m_text << " on " << line->m_page;
}

// The chapter may begin far from the page on which its section does, where the head stands first.
TEST(Pagination, AHeadIsSaidWhereEachOfItsPartsIs) {
  // The head is silent if the text has said each of its parts before. A part may differ in its
  // letters' case and may have "Chapter 2:" or "Appendix C." before the title. "Boats near Their
  // locks" is heard although it ends with a title, and so is "The keeper", which no title has.
  const struct {
    std::vector<std::string> pieces;
    bool silent;
  } cases[] = {{{"Harbours", "Their locks"}, true},
               {{"harbours", "their locks"}, true},  // in small capitals
               {{"tides", "their locks"}, true},     // beside the number of the chapter
               {{"Harbours", "The keeper"}, false},
               {{"Chapter 2: Their locks", "Harbours"}, true},
               {{"Appendix C. THEIR LOCKS", "Harbours"}, true},
               {{"Boats near Their locks", "Harbours"}, false},
               {{"Their locks", "Page 9"}, true}};
  for (const auto& [pieces, silent] : cases) {
    Document document(16);
    for (int32_t page = 0; page < 16; ++page) {
      const std::string text(300, static_cast<char>('a' + page));
      document.Add(page, text, kBody, {1000, 6000, 600, 4500}).m_lineCount = 40;
    }
    // The title of the chapter stands nine pages before the first head. The other two are on the
    // page right before it, below the body.
    document.Add(0, "Harbours", kBody, {700, 820, 600, 1500}, 16);
    document.Add(8, "2 Tides", kBody, {5800, 5920, 600, 1500}, 16);
    document.Add(8, "Their locks", kBody, {6100, 6180, 600, 1500}, 12);
    // Of the two pages with this head the first is checked, since something new would be heard
    // there. The second makes it one that recurs.
    const zqPGData& first = AddSpread(document, 9, pieces, 300);
    AddSpread(document, 10, pieces, 300);
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    EXPECT_EQ(zqIsPageLocation(first.m_artifactLocation), silent) << pieces.back();
  }
}

// The right part is "Harbour" on each page and the left one a title that changes and that no text
// repeats. The line is therefore never silent on the second page. If it is as large as the text it
// counts as a head that is heard; if it is larger it is a title and does not run.
TEST(Pagination, ATitleBesideANameThatRecursKeepsItsPlace) {
  for (const bool isLarger : {true, false}) {
    Document document(3);
    std::vector<const zqPGData*> heads;
    for (const char* const title : {"Berths", "Fees for boats", "Lost anchors"}) {
      // The heads collected so far give the number of the page.
      const auto page = static_cast<int32_t>(heads.size());
      const std::string text(300, static_cast<char>('a' + page));
      document.Add(page, text, kBody, {1000, 6000, 600, 4500}).m_lineCount = 40;
      zqPGData& head = AddSpread(document, page, {title, "Harbour"}, 300);
      if (isLarger) head.m_font.vSize = 11;
      heads.push_back(&head);
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    EXPECT_FALSE(zqIsPageLocation(heads[1]->m_artifactLocation));
    EXPECT_EQ(heads[1]->m_runs, !isLarger);
  }
}

// Two pages of a short document say too little for heads that change, unless each names two titles at once.
TEST(Pagination, TwoPagesHaveHeadsThatNameSectionAndChapter) {
  // Heads stand on the second and third page only and change from one to the other. With section
  // and chapter at the two sides they are silent, as the text has both titles. With the section's
  // title alone, said by the text just as well, two pages are too few and the heads are heard.
  for (const bool areSpread : {true, false}) {
    Document document(3);
    for (int32_t page = 0; page < 3; ++page) {
      const std::string text(300, static_cast<char>('a' + page));
      document.Add(page, text, kBody, {1000, 5000, 600, 4500}).m_lineCount = 40;
    }
    std::vector<const zqPGData*> heads;
    const std::vector<std::string> titles[] = {{"Their locks", "Harbours"}, {"Fees", "Tides"}};
    for (const std::vector<std::string>& named : titles) {
      const auto page = static_cast<int32_t>(heads.size()) + 1;
      document.Add(page, named[0], kBody, {5200, 5280, 600, 1500}, 12);
      // The chapter begins on the page before, below its body, so the head names it where it is
      // already known. The section begins on the head's own page.
      document.Add(page - 1, named[1], kBody, {5600, 5720, 600, 1500}, 16);
      // Both forms go through AddSpread and have the same breadth, so the number of parts is the
      // only difference between them.
      heads.push_back(&AddSpread(document, page, areSpread ? named : std::vector{named[0]}, 300));
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    for (const zqPGData* head : heads)
      EXPECT_EQ(zqIsPageLocation(head->m_artifactLocation), areSpread) << head->m_text;
  }
}

// Without a blank line between them and a table, they are one paragraph. It might part the table from its
// rows on the page before.
TEST(Pagination, TwoHeadsThatAreOneTextOnSomePagesSayNothingNew) {
  // Ten pages have two heads, one below the other, and two pages have both as one paragraph. That
  // is silent if its words are those of the two heads. With "Rules", which no other page says, it
  // is heard on page 5 and silent on page 7, which only repeats it.
  for (const bool isNew : {false, true}) {
    Document document(12);
    std::vector<zqPGData*> joined;
    for (int32_t page = 0; page < 12; ++page) {
      document.Add(page, std::string(300, static_cast<char>('a' + page)), kBody, {1000, 6000, 600, 4500});
      // The joined record spans 300 to 480, which is just the room that the two separate ones take
      // on other pages, and has two lines.
      if (page == 5 || page == 7) {
        joined.push_back(&document.Add(page,
                                       isNew ? "Harbour Call 2009 Rules" : "Harbour Call 2009 Locks 400",
                                       kTop, {300, 480, 600, 1500}));
        joined.back()->m_lineCount = 2;
      } else {
        document.Add(page, "Harbour Call 2009", kTop, {300, 380, 600, 1500});
        document.Add(page, "Locks 400", kTop, {400, 480, 600, 1500});
      }
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    EXPECT_EQ(zqIsPageLocation(joined.front()->m_artifactLocation), !isNew) << isNew;
    EXPECT_TRUE(zqIsPageLocation(joined.back()->m_artifactLocation)) << isNew;
  }
}

// The text of a page may reach down to the foot, and be taken for one with its first lines.
TEST(Pagination, AFootInSeveralParagraphsRunsAsTheWholeOneDoes) {
  // Five pages have the foot as one paragraph of two lines and one page has it as two paragraphs.
  // Each half that the whole foot contains is silent. "Ask on board." is not in it and is heard,
  // while the first half beside it stays silent.
  for (const char* const last : {"Ask at the office.", "Ask on board."}) {
    Document document(6);
    std::vector<const zqPGData*> torn;
    for (int32_t page = 0; page < 6; ++page) {
      const std::string text(300, static_cast<char>('a' + page));
      document.Add(page, text, kBody, {1000, 6000, 600, 4500}).m_lineCount = 40;
      // The two parts cover the same 6200 to 6380 as the whole foot does elsewhere.
      if (page == 3) {
        torn.push_back(&document.Add(page, "Prices may change.", kTop, {6200, 6280, 600, 1500}));
        torn.push_back(&document.Add(page, last, kTop, {6300, 6380, 600, 1500}));
      } else {
        document.Add(page, "Prices may change. Ask at the office.", kTop, {6200, 6380, 600, 1500})
            .m_lineCount = 2;
      }
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    EXPECT_TRUE(zqIsPageLocation(torn[0]->m_artifactLocation)) << last;
    EXPECT_EQ(zqIsPageLocation(torn[1]->m_artifactLocation), last == std::string("Ask at the office."));
  }
}

// The chapter changes with each page and the title right below the head says it, and the number is
// that of the page. Only "Harbour Manual" is new. For its sake the head is heard on the first
// page; the other three are silent although each differs from the one before.
TEST(Pagination, WhatHeadsOfChaptersHaveInCommonIsHeardOnce) {
  Document document(4);
  std::vector<const zqPGData*> heads;
  for (int32_t page = 0; page < 4; ++page) {
    const std::string chapter = std::array{"Roads", "Locks", "Boats", "Tides"}[static_cast<size_t>(page)];
    document.Add(page, std::string(300, static_cast<char>('a' + page)), kBody, {1000, 6000, 600, 4500});
    document.Add(page, chapter, kBody, {800, 920, 600, 1500}, 16);
    heads.push_back(&AddSpread(document, page, {chapter, "Harbour Manual", std::to_string(page + 1)}, 300));
  }
  ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
  for (const zqPGData* head : heads)
    EXPECT_EQ(zqIsPageLocation(head->m_artifactLocation), head != heads.front()) << head->m_page;
}

// The number beside the name counts on with the pages, and "By Ann" recurs on the last one. The
// text has none of the names, so a silent foot would leave a recipe without its author: all four
// are heard, the second "By Ann" too.
TEST(Pagination, TheAuthorOfTwoRecipesIsHeardWithEach) {
  Document document(4);
  std::vector<const zqPGData*> feet;
  for (int32_t page = 0; page < 4; ++page) {
    const std::string author = std::array{"By Ann", "By Eve", "By Joan", "By Ann"}[static_cast<size_t>(page)];
    document.Add(page, std::string(300, static_cast<char>('a' + page)), kBody, {1000, 6000, 600, 4500});
    feet.push_back(&AddSpread(document, page, {author, std::to_string(page + 1)}, 6200));
  }
  ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
  for (const zqPGData* foot : feet) EXPECT_FALSE(zqIsPageLocation(foot->m_artifactLocation)) << foot->m_page;
}

// It comes between no sentence and the next, unless the titles say it already. An equation has a number at
// the side, too.
TEST(Pagination, WhatStandsBesideTheNumberOfAPageRunsThoughItIsHeard) {
  // The foot stands on the third page only, so it cannot be known by recurring; the number beside
  // it must tell. With "3" it runs, and is silent if the text has its words: "CHAPTER 1. BOATS" is
  // what the two titles on page 1 say together. The "(7)" is not the number of this page, so the
  // equation is text.
  const struct {
    std::vector<std::string> pieces;
    bool runs, isSilent;
  } cases[] = {{{"Continued on the next page", "3"}, true, false},
               {{"CHAPTER 1. BOATS", "3"}, true, true},
               {{"a + b = c", "(7)"}, false, false}};
  for (const auto& [pieces, runs, isSilent] : cases) {
    Document document(5);
    for (int32_t page = 0; page < 5; ++page) {
      const std::string text(300, static_cast<char>('a' + page));
      document.Add(page, text, kBody, {1000, 6000, 600, 4500}).m_lineCount = 40;
      // The other pages have their number alone at the right. The third page gets it only through
      // its foot, which closes the row 1 to 5.
      if (page != 2) document.Add(page, std::to_string(page + 1), kTop, {6200, 6280, 4400, 4500});
    }
    document.Add(1, "Chapter 1", kBody, {2000, 2200, 600, 1500}, 20);
    document.Add(1, "Boats", kBody, {2400, 2600, 600, 1500}, 20);
    const zqPGData& foot = AddSpread(document, 2, pieces, 6200);
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    EXPECT_EQ(foot.m_runs, runs) << pieces.front();
    EXPECT_EQ(zqIsPageLocation(foot.m_artifactLocation), isSilent) << pieces.front();
  }
}

// It may be the only one that tells where to send a form.
TEST(Pagination, AnAddressBesideTheNumberOfAPageIsHeardOnce) {
  // The address is the same on each page and no text has it, so it is heard with one of them, the
  // last. The number beside it makes the three lines differ, and it must not keep them from being
  // known as the same foot.
  Document document(3);
  std::vector<const zqPGData*> feet;
  for (int32_t page = 0; page < 3; ++page) {
    document.Add(page, std::string(300, static_cast<char>('a' + page)), kBody, {1000, 6000, 600, 4500})
        .m_lineCount = 40;
    const std::string number = "Page " + std::to_string(page + 1) + " of 3";
    feet.push_back(
        &AddSpread(document, page, {"Please send it to: Pier 1, 72250 Harbourtown", number}, 6200));
  }
  ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
  for (const zqPGData* foot : feet)
    EXPECT_EQ(zqIsPageLocation(foot->m_artifactLocation), foot != feet.back());
}

// The pages of a manual may begin at any number.
TEST(Pagination, ABoldFootNamesTheSectionOnceBesideItsPage) {
  // The pages count from 16 to 21, and left and right pages have different feet: the number and
  // the chapter on one, the section and the number on the other. All six are silent, though the
  // feet are bold and look like titles.
  Document document(6);
  std::vector<const zqPGData*> feet;
  const char* const names[] = {"4.2. Piers", "4.3. Lights", "4.5. Boats"};
  for (int32_t page = 0; page < 6; ++page) {
    // Two pages for each section: the first has its name as a title, and the foot of the second
    // repeats it.
    const char* const name = names[page / 2];
    document.Add(page, std::string(300, static_cast<char>('a' + page)), kBody, {1000, 6000, 600, 4500})
        .m_lineCount = 40;
    if (page % 2 == 0) document.Add(page, name, kBody, {800, 880, 600, 1500}, 14);
    const std::string number = std::to_string(page + 16);
    // Index 0 has the number 16, so the even indexes are the even numbers and have the number at
    // the left.
    zqPGData& foot = page % 2 == 0 ? AddSpread(document, page, {number, "Chapter 4. The harbour"}, 6200)
                                   : AddSpread(document, page, {name, number}, 6200);
    foot.m_font.name = "Serif-Bold";
    feet.push_back(&foot);
  }
  ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
  for (const zqPGData* foot : feet) EXPECT_TRUE(zqIsPageLocation(foot->m_artifactLocation));
}

// Only the second page has a foot, so nothing recurs. With "Page 2 of 2" the line is known as a
// foot, and the date was said on the first page, so it is silent. "Room 2 of 2" has the same
// numbers but does not speak of the page, and the line is heard.
TEST(Pagination, TheSecondPageOfALetterSaysItsDateAgain) {
  const std::pair<const char*, bool> cases[] = {{"Page 2 of 2", true}, {"Room 2 of 2", false}};
  for (const auto& [number, silent] : cases) {
    Document document(2);
    document.Add(0, "January 3, 2016", kBody, {3000, 3080, 600, 1500});
    for (int32_t page = 0; page < 2; ++page)
      document.Add(page, std::string(300, static_cast<char>('a' + page)), kBody, {1000, 6000, 600, 4500})
          .m_lineCount = 40;
    const zqPGData& foot = AddSpread(document, 1, {"January 3, 2016", number}, 6200);
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    EXPECT_EQ(zqIsPageLocation(foot.m_artifactLocation), silent) << number;
  }
}

// The words at the left are in the text of each page, so the number alone decides. 11, 12 and 13
// count on, and so do 3.8, 3.9 and 3.10 in their last part; 2021 is the same throughout. 1240, 974
// and 1011 do neither, so they are sums and the lines are heard.
TEST(Pagination, ANumberAtTheSideOfALineIsThatOfThePageOrText) {
  const struct {
    std::vector<std::vector<std::string>> feet;  ///< by pages
    bool silent;
  } cases[] = {{{{"Total", "1240"}, {"Total", "974"}, {"Total", "1011"}}, false},
               {{{"Total", "11"}, {"Members", "12"}, {"Total", "13"}}, true},
               {{{"Total", "2021"}, {"Members", "2021"}, {"Boats", "2021"}}, true},
               {{{"Total", "3.8"}, {"Members", "3.9"}, {"Total", "3.10"}}, true}};
  for (const auto& [feet, silent] : cases) {
    Document document(3);
    std::vector<const zqPGData*> records;
    for (int32_t page = 0; page < 3; ++page) {
      const std::string text(300, static_cast<char>('a' + page));
      document.Add(page, text, kBody, {1000, 6000, 600, 4500}).m_lineCount = 40;
      records.push_back(&AddSpread(document, page, feet[static_cast<size_t>(page)], 6200));
    }
    // The sum of the first page is repeated at the head of the second, as accounts do when they go
    // on. This line is not checked itself.
    if (!silent) AddSpread(document, 1, {"Carried forward", "1240"}, 300);
    // These three lines have the words "Total", "Members" and "Boats", so that a foot is not heard
    // merely because its word is new.
    document.Add(0, "Total costs of the harbours", kBody, {3000, 3080, 600, 1800});
    document.Add(1, "Members of the crews", kBody, {3000, 3080, 600, 1800});
    document.Add(2, "Boats of the harbours", kBody, {3000, 3080, 600, 1800});
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    for (const zqPGData* record : records)
      EXPECT_EQ(zqIsPageLocation(record->m_artifactLocation), silent) << record->m_text;
  }
}

// What stands alone on its page is both its head and its foot.
TEST(Pagination, APageMayHaveOneLine) {
  // Every page has one line and no body at all. The lines are alike in form and place, but each is
  // the whole of what its page says, so none may be silent.
  Document document(6);
  std::vector<const zqPGData*> tickets;
  // The list gives both the number of pages and where the line stands. Five agree in their place
  // and the last one stands lower.
  for (const int32_t top : {600, 600, 600, 600, 600, 4000}) {
    const auto page = static_cast<int32_t>(tickets.size());
    const std::string name(6, static_cast<char>('a' + page));
    tickets.push_back(&AddSpread(document, page, {"Boat " + name, "To the " + name}, top));
  }
  ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
  for (const zqPGData* ticket : tickets) EXPECT_FALSE(zqIsPageLocation(ticket->m_artifactLocation));
}

// Such as those of signs and their names, set so close that the frames of the lines overlap.
// Its numbers may be those of the page and of how many there are.
TEST(Pagination, TheLastLineOfAPageIsText) {
  // "List 2 di 3" stands on the second page of three and has just these two numbers, so it is a
  // foot in whatever language. "2 eggs, 3 yolks" has the same numbers on the same page, but words
  // go with each of them, and it is heard. The others show that a 1 on a single page proves
  // nothing.
  const struct {
    const char* text;
    int32_t page, pages;
    bool runs;
  } cases[] = {
      {"List 2 di 3", 1, 3, true},      {"1 onion, 1 leek", 0, 1, false}, {"Ann Lee 1.01", 0, 1, false},
      {"2 eggs, 3 yolks", 1, 3, false}, {"1.1 Scope", 0, 1, false},
  };
  for (const auto& c : cases) {
    Document document(c.pages);
    const zqPGData* last = nullptr;
    for (int32_t page = 0; page < c.pages; ++page) {
      document.Add(page, std::string(300, static_cast<char>('a' + page)), kBody, {600, 6000, 600, 4500})
          .m_lineCount = 40;
      if (page == c.page) last = &document.Add(page, c.text, kTop, {6200, 6280, 600, 1400});
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    EXPECT_EQ(zqIsPageLocation(last->m_artifactLocation), c.runs) << c.text;
  }
}

// A list of 73 lines fills each of the two pages and reaches down to where feet stand. No line of
// it may be silent, even though its last lines recur within the page.
TEST(Pagination, TheLastLinesOfAListAreText) {
  Document document(2);
  std::vector<const zqPGData*> lines;
  for (int32_t page = 0; page < 2; ++page) {
    for (int32_t i = 0; i < 73; ++i) {
      const size_t sign = static_cast<size_t>(i) % 50;  // the last lines say what others do
      const std::string name =
          (page == 0 ? "Boat " : "Crew ") + std::string(sign / 10 + 1, 'x') + std::string(sign % 10 + 1, 'y');
      // Lines are 80 high but only 77 apart, so each overlaps the next by 3. The last one ends at
      // 6224, above the number at 6500.
      const int32_t top = 600 + 77 * i;
      lines.push_back(&document.Add(page, name, kTop, {top, top + 80, 600, 1500}));
    }
    document.Add(page, std::to_string(page + 1), kBody, {6500, 6580, 2400, 2500});
  }
  ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
  for (const zqPGData* line : lines) EXPECT_FALSE(zqIsPageLocation(line->m_artifactLocation)) << line->m_text;
}

// The foot is heard on each page only if it names a source, stands on some of the pages and has
// figures above it. The other rows take away one of these: the figures, the rarity, with all
// twelve pages having it, or the word "Source".
TEST(Pagination, TheSourceOfAChartIsHeardWithEach) {
  const struct {
    const char* foot;
    size_t pages;  ///< of twelve that have it
    bool haveFigures, silent;
  } cases[] = {{"Source: Harbour office", 3, true, false},
               {"Source: Harbour office", 3, false, true},
               {"Source: Harbour office", 12, true, true},
               {"Harbour office", 3, true, true}};
  for (const auto& [foot, pages, haveFigures, silent] : cases) {
    Document document(12);
    auto* const diagrams = new zqDgmPtrArray;
    // The array is there even without figures; it then holds nothing but its empty first place.
    zqKS::SetGlobalKeeper(zqKeeperDoc, "DiagramData", diagrams, zqOwned);
    diagrams->Add(nullptr);
    const zqPGData* second = nullptr;
    for (int32_t page = 0; page < 12; ++page) {
      const std::string text(300, static_cast<char>('a' + page));
      document.Add(page, text, kBody, {1000, 3000, 600, 4500}).m_lineCount = 10;
      if (haveFigures) {
        auto* const figure = new zqDgmData;
        figure->m_page = page;
        figure->m_rect = {3200, 6000, 600, 4500};
        diagrams->Add(figure);
      }
      // The foot stands on the first pages, as many as the row says. The figures are on all
      // twelve.
      if (static_cast<size_t>(page) >= pages) continue;
      const zqPGData& record = document.Add(page, foot, kTop, {6200, 6280, 600, 1500});
      if (page == 1) second = &record;
    }
    // The text says the words of both feet, so a foot is not heard for being new. What is left to
    // decide is whether it belongs to a figure.
    document.Add(11, "Ask at the harbour office. Source: Harbour office", kBody, {700, 780, 600, 1800});
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    EXPECT_EQ(zqIsPageLocation(second->m_artifactLocation), silent) << foot << " on " << pages;
  }
}

// The page is wider than high, as slides are, and the text is set in 10. A name in 9 is taken for
// the title and heard on each slide; one in 6 is too small for that and is silent.
TEST(Pagination, TheTitleOfASlideMayBeSmallerThanItsTextAndSaidInIt) {
  for (const float size : {6, 9}) {
    Document document(4);
    document.root->SetRect({0, 4000, 0, 7000}, zqPathBoth);
    std::vector<const zqPGData*> names;
    for (int32_t page = 0; page < 4; ++page) {
      const std::string name = std::string("Harbour ") + "ABCD"[page];
      names.push_back(&document.Add(page, name, kTop, {300, 360, 600, 1500}, size));
      // The text repeats the name, so nothing new keeps the small one from being silent.
      document.Add(page, name + " is seen from the hill", kBody, {1500, 1600, 600, 6500});
      document.Add(page, std::string(100, static_cast<char>('a' + page)), kBody, {1700, 3600, 600, 6500});
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    for (const zqPGData* name : names)
      EXPECT_EQ(zqIsPageLocation(name->m_artifactLocation), size < 8) << size << " on page " << name->m_page;
  }
}

// It may stand on several slides, but what most of them have is the name of the talk, unless they are the
// steps in which one is built up. Without numbers these are told by their text.
TEST(Pagination, TheLargestLineOfASlideIsItsTitleThoughHardlyLarger) {
  // With last at 4, "Sampling" stands on pages 2 to 4 of eight and is heard on each. With 7 it
  // stands on all eight and is the name of the talk, silent after the first slide. With four steps
  // the slides are two that are built up, and the name is their title again, heard on every page.
  const struct {
    int32_t last, steps;
    bool isCounted = true;
  } cases[] = {{4, 1}, {7, 1}, {7, 4}, {7, 1, false}, {7, 4, false}};
  for (const auto& [last, steps, isCounted] : cases) {
    Document document(8);
    document.root->SetRect({0, 4000, 0, 7000}, zqPathBoth);
    std::vector<const zqPGData*> titles;
    for (int32_t page = 0; page < 8; ++page) {
      // Where slides have numbers, each page has a text of its own and only the number shows the
      // steps. Without numbers the text does: with four steps, pages 0 to 3 have the letter a and
      // pages 4 to 7 the letter b.
      const std::string text(100, static_cast<char>('a' + (isCounted ? page : page / steps)));
      document.Add(page, text, kBody, {1500, 3600, 600, 6500}, 20).m_lineCount = 6;
      const bool isSame = page > 1 && page <= last;
      titles.push_back(&document.Add(page, isSame || last == 7 ? "Sampling" : text.substr(0, 9), kTop,
                                     {300, 440, 600, 1500}, 21));
      // With four steps the numbers are 1 on the first four pages and 2 on the others.
      if (isCounted) document.Add(page, std::to_string(page / steps + 1), kTop, {3800, 3860, 6000, 6060}, 8);
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    for (const zqPGData* title : titles)
      EXPECT_EQ(zqIsPageLocation(title->m_artifactLocation),
                last == 7 && steps == 1 && title != titles.front())
          << last << ", " << steps << ", " << isCounted << " on page " << title->m_page;
  }
}

// As those of a sheet that is folded twice. Its number stands beside the first lines of the other page.
TEST(Pagination, OfTwoPagesOnASheetOneMayStandOnItsHead) {
  // Each sheet has two pages side by side, both with the same text and the same number. The right
  // one is upright and has its number below the text. The left one is turned by 180 degrees, so
  // its foot is at the top of the sheet. All eight numbers must be silent.
  Document document(4);
  document.root->SetRect({0, 4000, 0, 7000}, zqPathBoth);
  std::vector<const zqPGData*> numbers;
  for (int32_t page = 0; page < 4; ++page) {
    const std::string text(300, static_cast<char>('a' + page)), number = std::to_string(page + 5);
    document.Add(page, text, kBody, {300, 3300, 3900, 6500}).m_lineCount = 30;
    numbers.push_back(&document.Add(page, number, kTop, {3500, 3580, 5200, 5280}));
    zqPGData& other = document.Add(page, text, kBody, {700, 3700, 500, 3100});
    other.m_lineCount = 30;
    // Ends at 500, above the turned body, which begins at 700. Seen from the upright page it
    // stands level with the first lines, which begin at 300.
    zqPGData& otherNumber = document.Add(page, number, kTop, {420, 500, 1720, 1800});
    other.m_orientation = otherNumber.m_orientation = zqOrient180;
    numbers.push_back(&otherNumber);
  }
  ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
  for (const zqPGData* number : numbers)
    EXPECT_TRUE(zqIsPageLocation(number->m_artifactLocation))
        << number->m_text << " on page " << number->m_page;
}

// The names of texts stand level with what is said of each, wherever in its height.
TEST(Pagination, TheOutlineBesideSlidesIsSilent) {
  // The same three names stand at the left of all six slides, at 1400, 1700 and 2000, with other
  // text to their right. Whether they are an outline or the names of those texts depends on how
  // they stand to them.
  constexpr std::array kNames = {"Boats", "Locks", "Tides"};
  const struct {
    // A name at 1400 ends at 1480. It belongs to its text if they begin together, as with 0, if
    // they end together, as 1290 to 1480 does, or if they share their middle, as 1345 to 1535 does
    // at 1440. The text from 1310 to 1440 does none of these, so there the names are an outline
    // and silent.
    int32_t above, height;  ///< of the text beside a name, from the top of that
    bool isOutline;
  } cases[] = {{-90, 130, true}, {0, 80, false}, {0, 190, false}, {-55, 190, false}, {-110, 190, false}};
  for (const auto& c : cases) {
    Document document(6);
    document.root->SetRect({0, 4000, 0, 7000}, zqPathBoth);
    std::vector<const zqPGData*> names;
    for (int32_t page = 0; page < 6; ++page) {
      // The title of the slide is one of the names in the outline, by turns, so the text says all
      // three of them.
      document.Add(page, kNames[page % 3], kBody, {300, 420, 2000, 3000}, 20);
      for (int32_t i = 0; i < 3; ++i) {
        const int32_t top = 1400 + 300 * i;
        names.push_back(&document.Add(page, kNames[i], kTop, {top, top + 80, 100, 500}));
        // Three texts on each of six pages use 18 letters, so none recurs beside its name.
        const std::string text(40, static_cast<char>('a' + 3 * page + i));
        document.Add(page, text, kBody, {top + c.above, top + c.above + c.height, 2000, 6500});
      }
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    for (const zqPGData* name : names)
      EXPECT_EQ(zqIsPageLocation(name->m_artifactLocation), c.isOutline) << c.above << ' ' << name->m_page;
  }
}

// All pages have the same body, as the steps of a slide do, whose large titles are heard each
// time. This name is large as well, but it is turned and stands in the margin, so it is silent
// after the first page.
TEST(Pagination, ALargeNameThatRunsUpTheSideIsNoTitleOfASlide) {
  Document document(4);
  std::vector<const zqPGData*> names;
  for (int32_t page = 0; page < 4; ++page) {
    document.Add(page, std::string(300, 'x'), kBody, {1000, 6000, 600, 4500}).m_lineCount = 40;
    document.Add(page, std::to_string(page + 1), kTop, {6400, 6480, 2400, 2500});
    zqPGData& name = document.Add(page, "Harbour Lamp", kTop, {300, 1200, 100, 200}, 24);
    name.m_orientation = zqOrientCCW;
    names.push_back(&name);
  }
  ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
  for (const zqPGData* name : names)
    EXPECT_EQ(zqIsPageLocation(name->m_artifactLocation), name != names.front()) << name->m_page;
}

// The records claim two or four lines, as when a number was parted from its line, but the rect is
// only 80 high, the height of one line here. They have to be treated as single lines and be
// silent, whether they came as items of a list or of a table of contents.
TEST(Pagination, AHeadWithANumberIsOneLineThoughItsNumberWasCutOff) {
  for (const auto& [type, lines] : {std::pair(zqTextListItem, 2), std::pair(zqTextTocItem, 4)}) {
    Document document(3);
    std::vector<const zqPGData*> heads;
    for (int32_t page = 0; page < 3; ++page) {
      const std::string name = "1." + std::to_string(page + 1) + " On " + "ABC"[page] + "nts";
      zqPGData& head = document.Add(page, name, kTop, {300, 380, 600, 1500});
      head.m_type = type;
      head.m_lineCount = lines;
      heads.push_back(&head);
      // The title on the page itself has the same number and words, so the head says nothing new.
      document.Add(page, name, kBody, {600, 700, 600, 1500}, 16);
      document.Add(page, std::string(300, static_cast<char>('a' + page)), kBody, {1000, 6000, 600, 4500})
          .m_lineCount = 40;
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    for (const zqPGData* head : heads)
      EXPECT_TRUE(zqIsPageLocation(head->m_artifactLocation)) << type << " on " << head->m_page;
  }
}

// The head stands at 1270, lower than in most tests here, and the body is short and ends at 2500.
// Measured from where the page's text begins it is still a head: heard on the first page and
// silent on the second.
TEST(Pagination, TheHeadOfAShortPageStandsAtItsBeginning) {
  Document document(2);
  std::vector<const zqPGData*> heads;
  for (int32_t page = 0; page < 2; ++page) {
    heads.push_back(&document.Add(page, "Harbour School", kTop, {1270, 1330, 600, 1500}));
    document.Add(page, std::string(300, static_cast<char>('a' + page)), kBody, {1700, 2500, 600, 4500})
        .m_lineCount = 8;
  }
  ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
  EXPECT_FALSE(zqIsPageLocation(heads[0]->m_artifactLocation));
  EXPECT_TRUE(zqIsPageLocation(heads[1]->m_artifactLocation));
}

// The bold line is slightly larger than the text. On the first page it may serve as the title of
// what follows, unless a larger bold title stands there; then m_headsNothing is set. On the second
// page it is silent in both cases.
TEST(Pagination, ABoldHeadMayBeTheOnlyTitle) {
  for (const bool hasOther : {false, true}) {
    Document document(3);
    std::vector<const zqPGData*> heads;
    for (int32_t page = 0; page < 3; ++page) {
      zqPGData& head = document.Add(page, "Skatepark Project", kTop, {300, 400, 600, 1500}, 12);
      head.m_font.name = "Serif-Bold";
      heads.push_back(&head);
      if (hasOther && page == 0)
        document.Add(page, "What We Built", kBody, {600, 800, 600, 2500}, 20).m_font.name = "Serif-Bold";
      document.Add(page, std::string(3000, static_cast<char>('a' + page)), kBody, {1000, 6000, 600, 4500})
          .m_lineCount = 40;
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    EXPECT_EQ(heads[0]->m_headsNothing, hasOther);
    EXPECT_TRUE(zqIsPageLocation(heads[1]->m_artifactLocation));
  }
}

// A foot of four lines recurs on both pages. With 20 or 60 units of white between it and the body
// it is text, unless its type is much smaller, 6 against 10. With 300 units it is a foot in the
// size of the text as well.
TEST(Pagination, AFootOfSeveralLinesKeepsAwayFromTheText) {
  const struct {
    int32_t white;
    float size;
    bool silent;
    bool followsFoot = false;  ///< of one line, which keeps away instead
  } cases[] = {{20, 10, false}, {60, 10, false}, {60, 6, true}, {300, 10, true}, {300, 10, true, true}};
  for (const auto& [white, size, silent, followsFoot] : cases) {
    Document document(2);
    std::vector<const zqPGData*> feet;
    for (int32_t page = 0; page < 2; ++page) {
      document.Add(page, std::string(300, static_cast<char>('a' + page)), kBody, {1000, 5600, 600, 4500})
          .m_lineCount = 40;
      // The body ends at 5600, so white is the distance between the two.
      const int32_t top = 5600 + white;
      zqPGData& foot =
          document.Add(page, "Name: Kind: Limits: Unit:", kTop, {top, top + 440, 600, 1500}, size);
      foot.m_lineCount = 4;
      feet.push_back(&foot);
      // A line of its own between body and foot, from 5810 to 5890 where the foot begins at 5900.
      // The foot is close to that line but both are far from the body, and both have to run.
      if (followsFoot) feet.push_back(&document.Add(page, "Tides", kTop, {top - 90, top - 10, 600, 1500}));
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    for (const zqPGData* foot : feet) EXPECT_EQ(foot->m_runs, silent) << white << " on " << foot->m_page;
  }
}

TEST(Pagination, WhatStandsRightBelowATableOrATitleIsText) {
  enum Above { kTable, kTitle, kPlainLine };
  const struct {
    Above above;
    int32_t white, lines;
    bool silent;
  } cases[] = {{kTable, 20, 3, false}, {kTable, 300, 3, true}, {kTable, 20, 1, true},
               {kTitle, 40, 1, false}, {kTitle, 300, 1, true}, {kPlainLine, 40, 1, true}};
  for (const auto& [above, white, lines, silent] : cases) {
    Document document(6);
    auto* const diagrams = new zqDgmPtrArray;
    zqKS::SetGlobalKeeper(zqKeeperDoc, "DiagramData", diagrams, zqOwned);
    diagrams->Add(nullptr);
    std::vector<const zqPGData*> feet;
    for (int32_t page = 0; page < 6; ++page) {
      const std::string own(300, static_cast<char>('a' + page));
      document.Add(page, own, kBody, {1000, 5000, 600, 4500}).m_lineCount = 40;
      if (above == kTable) {
        auto* const table = new zqTblData;
        table->m_page = page;
        table->m_rect = {5100, 5600, 600, 4500};
        diagrams->Add(table);
      } else {
        // The title and the plain line have the same words and place and differ only in their
        // size.
        document.Add(page, "On " + own.substr(0, 9), kBody, {5480, 5600, 600, 1500},
                     above == kTitle ? 14.0f : 10.0f);
      }
      const int32_t top = 5600 + white;
      if (above != kTable && page != 1 && page != 3) continue;  // a table has its notes on some pages
      zqPGData& foot =
          document.Add(page, "Whoever comes late waits.", kTop, {top, top + 110 * lines, 600, 3000});
      foot.m_lineCount = lines;
      feet.push_back(&foot);
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    // Either mark is enough here: the foot may count as one that runs, or be silent. Text must
    // have neither.
    for (const zqPGData* foot : feet)
      EXPECT_EQ(foot->m_runs || zqIsPageLocation(foot->m_artifactLocation), silent)
          << above << " with " << white << " on " << foot->m_page;
  }
}

// Chapters may end with the same words, on pages that are numbered.
TEST(Pagination, TheEndOfASentenceFromThePageBeforeIsNoHead) {
  // Pages 3 and 5 begin with the same three lines. If the page before them breaks off with "and",
  // they are the end of its sentence and heard both times. If it ended with a full stop, the
  // second is a repetition and silent.
  for (const bool goesOn : {true, false}) {
    Document document(8);
    std::vector<const zqPGData*> ends;
    for (int32_t page = 0; page < 8; ++page) {
      document.Add(page, std::to_string(page + 1), kTop, {6200, 6280, 2400, 2500});
      const std::string own(300, static_cast<char>('a' + page));
      // The pages without those lines have a body that begins at 700 and ends either open or
      // closed; pages 2 and 4 are the ones whose end matters.
      if (page != 3 && page != 5) {
        document.Add(page, own + (goesOn ? " and" : " were gone."), kBody, {700, 6000, 600, 4500})
            .m_lineCount = 40;
        continue;
      }
      zqPGData& end = document.Add(page, "so they came home, and all was well.", kTop, {300, 600, 600, 4500});
      end.m_lineCount = 3;
      ends.push_back(&end);
      document.Add(page, own, kBody, {1500, 6000, 600, 4500}).m_lineCount = 30;
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    EXPECT_FALSE(zqIsPageLocation(ends[0]->m_artifactLocation)) << goesOn;
    EXPECT_EQ(zqIsPageLocation(ends[1]->m_artifactLocation), !goesOn);
  }
}

// But for the number of the sheet, and what is said with it.
TEST(Pagination, PagesThatSayNothingElseKeepTheirText) {
  // The first three pages have one line each and nothing else; the last has a body. "Plate" with
  // its number is all that such a page says and is heard on each. The longer line is heard on the
  // first page and then silent, as it changes only in the number of the sheet.
  for (const std::string name : {"Plate ", "Harbour Patent, sheet "}) {
    Document document(4);
    for (int32_t page = 0; page < 3; ++page)
      document.Add(page, name + std::to_string(page + 1), kTop, {300, 380, 600, 1500});
    document.Add(3, std::string(300, 'a'), kBody, {1000, 6000, 600, 4500}).m_lineCount = 40;
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    // The first three records are these lines; record 0 is the empty one.
    for (uint32_t i = 1; i <= 3; ++i)
      EXPECT_EQ(zqIsPageLocation(document.records->Get(i)->m_artifactLocation), i > 1 && name != "Plate ")
          << name << i;
  }
}

// A table is no text, but the page is as long as it, and it keeps the rows around it apart. The title of all
// is heard once.
TEST(Pagination, HeadsStandAboveTables) {
  // The pages hold a table and no running text, and the heads differ from page to page. If a title
  // below the head says the same words, all four are silent. "Prices 0" to "Prices 3" have no such
  // title and differ only in a number that counts on, so the first is heard and the others are
  // not.
  for (const bool isNamed : {false, true}) {
    Document document(4);
    auto* const diagrams = new zqDgmPtrArray;
    zqKS::SetGlobalKeeper(zqKeeperDoc, "DiagramData", diagrams, zqOwned);
    diagrams->Add(nullptr);
    std::vector<const zqPGData*> heads;
    for (int32_t page = 0; page < 4; ++page) {
      auto* const table = new zqTblData;
      table->m_page = page;
      // From 1000 to 6000, the room that the body takes in other tests.
      table->m_rect = {1000, 6000, 600, 4500};
      diagrams->Add(table);
      const std::string head =
          isNamed ? std::string(1, "ABCD"[page]) + "nts" : "Prices " + std::to_string(page);
      heads.push_back(&document.Add(page, head, kTop, {300, 380, 600, 1500}));
      if (!isNamed) continue;
      document.Add(page, head, kBody, {700, 820, 600, 1500}, 16);
      document.Add(page, std::to_string(page), kTop, {6200, 6280, 600, 700});
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    for (const zqPGData* head : heads)
      EXPECT_EQ(zqIsPageLocation(head->m_artifactLocation), isNamed || head->m_page > 0)
          << isNamed << " on " << head->m_page;
  }
}

// The name of a document that only heads say is heard at its end, not as the title of some table.
TEST(Pagination, AHeadAboveTheOnlyTableDoesNotNameIt) {
  // The head stands on pages 1 to 8, and only page 5 has a table below it instead of text. The one
  // that is heard has to be the last, on page 8, and not the one above the table.
  Document document(9);
  auto* const diagrams = new zqDgmPtrArray;
  zqKS::SetGlobalKeeper(zqKeeperDoc, "DiagramData", diagrams, zqOwned);
  diagrams->Add(nullptr);
  std::vector<const zqPGData*> heads;
  for (int32_t page = 0; page < 9; ++page) {
    if (page > 0) heads.push_back(&document.Add(page, "Harbour Report", kTop, {300, 380, 600, 1500}));
    if (page == 5) {
      auto* const table = new zqTblData;
      table->m_page = page;
      table->m_rect = {1000, 6000, 600, 4500};
      diagrams->Add(table);
    } else {
      const std::string text(300, static_cast<char>('a' + page));
      document.Add(page, "It is " + text + ".", kBody, {1400, 6000, 600, 4500}).m_lineCount = 40;
    }
  }
  ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
  for (const zqPGData* head : heads)
    EXPECT_EQ(zqIsPageLocation(head->m_artifactLocation), head->m_page < 8) << head->m_page;
}

TEST(Pagination, NotesStandWhereTheirTablesEnd) {
  // The notes begin 200 units below these ends, so most of them stand at heights of their own.
  // Those on pages 3 and 5 both stand at 5700.
  constexpr int32_t kEnds[] = {3000, 5000, 4000, 5500, 4500, 5500};  // twice at the same place
  Document document(7);
  auto* const diagrams = new zqDgmPtrArray;
  zqKS::SetGlobalKeeper(zqKeeperDoc, "DiagramData", diagrams, zqOwned);
  diagrams->Add(nullptr);
  std::vector<const zqPGData*> notes;
  for (int32_t page = 0; page < 6; ++page) {
    auto* const table = new zqTblData;
    table->m_page = page;
    table->m_rect = {1000, kEnds[page], 600, 4500};
    diagrams->Add(table);
    document.Add(page, std::string(9, static_cast<char>('a' + page)), kTop, {700, 780, 600, 1500});
    notes.push_back(
        &document.Add(page, "(a) in a week", kTop, {kEnds[page] + 200, kEnds[page] + 280, 600, 1500}));
  }
  // Where they recur, another page ends with text of its own.
  document.Add(6, std::string(300, 'k'), kBody, {1000, 5000, 600, 4500}).m_lineCount = 40;
  // At 5700, too, so the place of the two notes that agree is one where a page has ordinary text.
  // None of the six may run.
  document.Add(6, "Written in winter", kTop, {5700, 5780, 600, 1500});
  ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
  for (const zqPGData* note : notes) EXPECT_FALSE(note->m_runs) << note->m_page;
}

// Those of the sections in a law change in the midst of its sentences.
TEST(Pagination, DatesThatTellReportsApartAreHeardWithEach) {
  // The date changes after every second page. Where each body is a closed sentence the dates begin
  // new reports, and each is heard on its first page. Where the letters run on across the pages,
  // only the one on the first page of all is heard.
  for (const bool areReports : {true, false}) {
    Document document(6);
    std::vector<const zqPGData*> heads;
    for (int32_t page = 0; page < 6; ++page) {
      std::string text(300, static_cast<char>('a' + page));
      if (areReports) text = "It is " + text + ".";
      document.Add(page, text, kBody, {1000, 6000, 600, 4500}).m_lineCount = 40;
      // Pages 0 and 1 have 3 July, pages 2 and 3 have 17 July and pages 4 and 5 have 31 July.
      const std::string head = "As of " + std::to_string(3 + 14 * (page / 2)) + " July";
      heads.push_back(&document.Add(page, head, kTop, {300, 380, 600, 1500}));
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    for (const zqPGData* head : heads) {
      const bool isFirst = areReports ? head->m_page % 2 == 0 : head->m_page == 0;
      EXPECT_EQ(zqIsPageLocation(head->m_artifactLocation), !isFirst) << head->m_page;
    }
  }
}

// The head recurs on five pages and is silent from the second on. On the first it is silent only
// if the text there has the same name. "Form AB-24" is a different form, though it begins alike,
// so the head must be heard to name this one.
TEST(Pagination, AFormIsNamedThoughItsTextNamesAnotherOfItsNumber) {
  for (const char* const named : {"Form AB-24", "2021 Form AB-40"}) {
    Document document(5);
    std::vector<const zqPGData*> heads;
    for (int32_t page = 0; page < 5; ++page) {
      heads.push_back(&document.Add(page, "2021 Form AB-40", kTop, {300, 380, 600, 1500}));
      if (page == 0) document.Add(page, named, kBody, {1000, 1080, 600, 1200});
      const std::string text(300, static_cast<char>('a' + page));
      document.Add(page, "It is " + text + ".", kBody, {1400, 6000, 600, 4500}).m_lineCount = 40;
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    const bool isSaid = std::string_view(named).find("40") != std::string_view::npos;
    for (const zqPGData* head : heads)
      EXPECT_EQ(zqIsPageLocation(head->m_artifactLocation), head->m_page > 0 || isSaid)
          << named << head->m_page;
  }
}

// The head of a chapter may stand above a page that is blank or a picture.
TEST(Pagination, WhatStandsAloneOnMostOfItsPagesIsTheirText) {
  // The head stands on pages 8 to 11 of 16, and the last of these, as many as the row says, have
  // no text. With one such page it runs; with three it is the text of those pages and heard on
  // each. It runs all the same if figures fill the three pages, or if it counts them.
  const struct {
    int32_t blank;  ///< of its four pages
    bool haveFigures, runs;
    bool saysPage = false;
  } cases[] = {{1, false, true}, {3, false, false}, {3, true, true}, {3, false, true, true}};
  for (const auto& [blank, haveFigures, runs, saysPage] : cases) {
    Document document(16);
    auto* const diagrams = new zqDgmPtrArray;
    zqKS::SetGlobalKeeper(zqKeeperDoc, "DiagramData", diagrams, zqOwned);
    diagrams->Add(nullptr);
    std::vector<const zqPGData*> heads;
    for (int32_t page = 0; page < 16; ++page) {
      const bool isNamed = page >= 8 && page < 12;
      // Counts from 1 within the four pages: page 8 is sheet 1. The number at the foot says 9
      // there, so the two do not agree.
      const std::string head = saysPage ? "Harbours, sheet " + std::to_string(page - 7) : "Harbours";
      if (isNamed) heads.push_back(&document.Add(page, head, kTop, {300, 380, 600, 1500}));
      // With three blank pages this leaves out 9, 10 and 11, so page 8 always has a text.
      if (page >= 12 || page < 12 - blank) {
        document.Add(page, std::string(300, static_cast<char>('a' + page)), kBody, {1000, 6000, 600, 4500});
      } else if (haveFigures) {
        auto* const figure = new zqDgmData;
        figure->m_page = page;
        figure->m_rect = {1000, 6000, 600, 4500};
        diagrams->Add(figure);
      }
      document.Add(page, std::to_string(page + 1), kTop, {6200, 6280, 600, 700});
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    for (const zqPGData* head : heads)
      EXPECT_EQ(zqIsPageLocation(head->m_artifactLocation), runs && head != heads.front())
          << (saysPage ? "sheets " : "") << blank << (haveFigures ? " with figures" : " blank") << ", page "
          << head->m_page;
  }
}

TEST(Pagination, ALargeHeadIsHeardOnceUnlessItIsTheTitleOfSlides) {
  // The head is set in 16 over text in 10. On two of four pages with little text it is the title
  // of slides and heard on both. On all four, or with 3000 letters on the pages, it is heard once.
  // One full page is enough: the last row has the 3000 letters on the first page only.
  const struct {
    int32_t pages;  ///< on which it stands, of four
    size_t letters, lettersOfFirst;
    bool isTitle;
  } cases[] = {{4, 300, 300, false}, {2, 300, 300, true}, {2, 3000, 3000, false}, {2, 300, 3000, false}};
  for (const auto& c : cases) {
    Document document(4);
    std::vector<const zqPGData*> heads;
    for (int32_t page = 0; page < 4; ++page) {
      document.Add(page, std::string(page == 0 ? c.lettersOfFirst : c.letters, static_cast<char>('a' + page)),
                   kBody, {1000, 6000, 600, 4500});
      if (page < c.pages)
        heads.push_back(&document.Add(page, "Primary Election", kTop, {300, 420, 600, 1500}, 16));
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    // Checks the location itself: below 0 means that the head stays in the text.
    for (const zqPGData* head : heads)
      EXPECT_EQ(head->m_artifactLocation >= 0, head->m_page > 0 && !c.isTitle)
          << c.pages << " pages with " << c.letters << " letters, page " << head->m_page;
  }
}

// It may hold words, as a letterhead does. Where hardly any text stands, the drawing is the page.
TEST(Pagination, WhatLiesBehindTheTextOfAllPagesIsHeardOnTheFirst) {
  // The same drawing covers the whole of each page behind the text. With 30 lines of text it is a
  // background: heard on the first page and given the location 6 on the others. With two lines it
  // is what the page shows, and all four keep their -1.
  for (const int32_t lines : {30, 2}) {
    Document document(4);
    auto* const diagrams = new zqDgmPtrArray;
    zqKS::SetGlobalKeeper(zqKeeperDoc, "DiagramData", diagrams, zqOwned);
    diagrams->Add(nullptr);
    std::vector<int16_t> found;
    for (int32_t page = 0; page < 4; ++page) {
      document
          .Add(page, "text of page " + std::string(static_cast<size_t>(page) + 1, 'x'), kBody,
               {900, 6000, 600, 4500})
          .m_lineCount = lines;
      auto* const sheet = new zqDgmData;
      sheet->m_page = page;
      sheet->m_rect = {0, 7000, 0, 5000};
      // The same number on each page stands for the same drawing.
      sheet->m_parts = {7};
      diagrams->Add(sheet);
    }
    EXPECT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    for (uint32_t i = 1; i < diagrams->Num(); ++i) found.push_back(diagrams->Get(i)->m_artifactLocation);
    EXPECT_EQ(found, lines > 2 ? (std::vector<int16_t>{-1, 6, 6, 6}) : std::vector<int16_t>(4, -1));
  }
}

// The picture has the same parts on all five pages, so size, place and the text around it decide.
// One that stays in its place is an ornament from the second page on, even at 2000 by 2000. That
// large one is kept on slides with the same text, whereas the small heart is not. With a step of
// 40 it moves from 2700 to 2860 and is kept as well.
TEST(Pagination, APictureAtOnePlaceIsHeardOnTheFirstPage) {
  const struct {
    const char* what;
    int32_t height, width, step;  ///< from page to page
    bool sameText, silent;
  } cases[] = {{"a heart at the margin", 300, 300, 0, false, true},
               {"a stroke below the titles", 200, 4000, 0, false, true},
               {"a heart on slides that are built up", 300, 300, 0, true, true},
               {"the ornament of all slides", 2000, 2000, 0, false, true},
               {"a photo on slides that are built up", 2000, 2000, 0, true, false},
               {"a step", 300, 300, 40, false, false}};
  for (const auto& c : cases) {
    Document document(5);
    auto* const diagrams = new zqDgmPtrArray;
    zqKS::SetGlobalKeeper(zqKeeperDoc, "DiagramData", diagrams, zqOwned);
    diagrams->Add(nullptr);
    for (int32_t page = 0; page < 5; ++page) {
      // The same letter on all pages makes them the steps of one slide.
      const auto letter = static_cast<char>(c.sameText ? 'a' : 'a' + page);
      document.Add(page, std::string(300, letter), kBody, {1000, 6000, 600, 4500}).m_lineCount = 40;
      auto* const figure = new zqDgmData;
      const int32_t top = 2700 + page * c.step;
      figure->m_page = page;
      figure->m_rect = {top, top + c.height, 200, 200 + c.width};
      figure->m_parts = {7};
      diagrams->Add(figure);
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    for (uint32_t i = 1; i < diagrams->Num(); ++i)
      EXPECT_EQ(diagrams->Get(i)->m_isOrnament, c.silent && i > 1) << c.what << ", " << i;
  }
}

TEST(Pagination, ASignBeforeTextsSaysNothingBesideThem) {
  // Static, because the default in the struct below could not use an ordinary local variable of
  // this function.
  static const zqRect kBeside{1000, 1080, 600, 680};
  struct Sign {
    // Goes into the parts of the figure, so signs with the same number are the same picture.
    size_t look;
    zqRect place = kBeside;
    const char* text = "Mind the step.";  ///< its first line begins at 700
    bool isNamed = false;
  };
  // The text is a line at 1000 to 1080, from 700 to 1500. The usual sign is as high as it and ends
  // 20 units before it. The others break one condition each: kLarge is 300 by 300, kBehind begins
  // where the text has ended, and kBelow stands under its line.
  const zqRect kLarge{900, 1200, 300, 600}, kBehind{1000, 1080, 1600, 1680}, kBelow{1200, 1280, 600, 680};
  const struct {
    const char* what;
    // One for each page, four at most. The same sign three times is an ornament, but not twice,
    // and not with another sign in the same place on a fourth page. A sign with a name of its own
    // is kept, and so is one whose texts differ, since they tell what it does.
    std::vector<Sign> signs;
    bool silent;
  } cases[] = {
      {"the same three times", {{1}, {1}, {1}}, true},
      {"twice", {{1}, {1}}, false},
      {"crosses among ticks", {{1}, {1}, {1}, {2}}, false},
      {"boxes to be ticked",
       {{1, kBeside, "Visa", true}, {1, kBeside, "Cash", true}, {1, kBeside, "Bill", true}},
       false},
      {"photos", {{1, kLarge}, {1, kLarge}, {1, kLarge}}, false},
      {"behind the text", {{1, kBehind}, {1, kBehind}, {1, kBehind}}, false},
      {"below its first line", {{1, kBelow}, {1, kBelow}, {1, kBelow}}, false},
      {"buttons that the text is about",
       {{1, kBeside, "opens the lock."}, {1, kBeside, "shuts it."}, {1, kBeside, "fills it."}},
       false},
  };
  for (const auto& c : cases) {
    Document document(4);
    auto* const diagrams = new zqDgmPtrArray;
    zqKS::SetGlobalKeeper(zqKeeperDoc, "DiagramData", diagrams, zqOwned);
    diagrams->Add(nullptr);
    for (int32_t page = 0; page < std::ssize(c.signs); ++page) {
      const Sign& sign = c.signs[static_cast<size_t>(page)];
      document.Add(page, sign.text, kBody, {1000, 1080, 700, 1500});
      auto* const figure = new zqDgmData;
      figure->m_page = page;
      figure->m_rect = sign.place;
      figure->m_parts = {sign.look};
      figure->m_isNamed = sign.isNamed;
      diagrams->Add(figure);
    }
    ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
    // The verdict holds for all signs of a row alike; unlike a recurring picture, the first one is
    // silent, too.
    for (uint32_t i = 1; i < diagrams->Num(); ++i)
      EXPECT_EQ(diagrams->Get(i)->m_isOrnament, c.silent) << c.what << ", " << i;
  }
}

// The frame is a square from 1000 to 1200, and the second baseline lies one leading of 100 behind
// the first in the direction of reading. Upright that is 1070 + 100 = 1170, the new bottom; turned
// by 180 degrees it is 1130 - 100 = 1030, the new top. For the two quarter turns the same numbers
// give the right and the left side. The rects are written as top, bottom, left and right.
TEST(Pagination, AHeadOfTwoLinesEndsAtItsSecondBaselineHoweverItIsTurned) {
  const struct {
    zqOrientation orientation;
    float baseline;
    zqRect effective;
  } cases[] = {{zqOrientUpright, 1070, {1000, 1170, 1000, 1200}},
               {zqOrientCCW, 1070, {1000, 1200, 1000, 1170}},
               {zqOrient180, 1130, {1030, 1200, 1000, 1200}},
               {zqOrientCW, 1130, {1000, 1200, 1030, 1200}}};
  for (const auto& c : cases) {
    zqPGData record;
    record.m_rect = {1000, 1200, 1000, 1200};
    record.m_writingMode = zqWriteLrTb;
    record.m_orientation = c.orientation;
    record.m_baseline = c.baseline;
    record.m_lineCount = 2;
    record.m_placement.m_leading = 100;
    EXPECT_EQ(zqDocData::EffectiveRect(record), c.effective) << c.orientation;
  }
}

// The letters make the heads "On Ants" twice, "On Bnts" three times and "On Cnts" twice. The
// outline must have one entry for each name, at the page where it first stands: 0, 2 and 5.
TEST(Pagination, HeadsThatNameTheChapterGiveAnOutline) {
  Document document(7);
  for (int32_t page = 0; page < 7; ++page) {
    const std::string name = std::string("On ") + "AABBBCC"[page] + "nts";
    document.Add(page, name, kTop, {300, 400, 600, 900});
    // The body begins with the words of its head, so the names are in the text as well.
    document.Add(page, name + std::string(300, static_cast<char>('a' + page)), kBody,
                 {1000, 6000, 600, 4500});
  }
  ASSERT_TRUE(zqFindDocArtifacts(0, 0).Process(document.root.get()));
  // Builds the outline from what the first pass found, so it has to run second.
  ASSERT_TRUE(zqStructFromArtifacts(0, 0).Process(document.root.get()));
  std::vector<int32_t> starts;
  for (zqDblListNode* node =
           static_cast<zqDblList*>(document.List("DocStructData")->Find(2)->Private())->Head();
       node != nullptr; node = node->Next())
    starts.push_back(static_cast<zqDocStructData*>(node)->m_page);
  EXPECT_EQ(starts, (std::vector<int32_t>{0, 2, 5}));
}

TEST(Pagination, WithoutADocumentPassEarlierPagesTell) {
  Document document(1, R"(Page
  Artifact kind=Pagination edges=2 conf=95
    TextRun "Page 1" y6200 x2400
  Region @region
    Paragraph "The body" y3000 x600
    Paragraph "Page 2" y6200 x2400
)");
  // Has to be set before the passes run. In this mode no pass over the whole document comes first,
  // so all that is known of other pages is what was stored from them.
  document.session->m_process.m_mode = zqModePageByPage;
  zqCheckPageArtifacts source(0, 0);
  // The order matters: the artifact "Page 1" is stored first, and only then can the check know
  // that a line in that place with the next number is one, too. "Page 2" becomes an artifact, and
  // the body beside it stays a paragraph.
  ASSERT_TRUE(zqStoreArtifactData(0, 0).Process(document.root.get()) &&
              source.Initialize(document.root.get()) && source.Process(document["region"]));
  EXPECT_EQ(PrintPage(*document["region"], false), R"(Region
  Paragraph
    TextLine "The body"
  Artifact conf=90 kind=Pagination edges=2
    TextLine "Page 2"
)");
}

// There are nine records, three on the first page, two on the second and four on the third, but
// ten paragraphs, split 3, 3 and 4. The second page does not fit, so its paragraphs get 0, no
// record. The third still begins at record 6, as the count goes by the records and not by the
// paragraphs.
TEST(PageData, APageWhoseRecordsDoNotFitShiftsNothing) {
  std::string tree = "Doc\n";
  for (int i = 0; i < 10; ++i) tree += " Paragraph\n";
  Document document(3, tree);
  for (const int32_t page : {0, 0, 0, 1, 1, 2, 2, 2, 2})
    document.Add(page, "item", kBody, {}).m_type = zqTextListItem;
  const std::vector<zqCSO*> paragraphs = zqAllKids(*document.root);
  // Gives each paragraph its page, here counted from 1, while the records count from 0.
  for (size_t i = 0; i < paragraphs.size(); ++i) paragraphs[i]->SetTempLong(i < 3 ? 1 : i < 6 ? 2 : 3);
  ASSERT_TRUE(zqRetrieveParagraphData(0, 0).Process(document.root.get()));
  std::vector<int32_t> numbers;
  for (const zqCSO* object : paragraphs) {
    const auto& paragraph = static_cast<const zqParagraph&>(*object);
    numbers.push_back(paragraph.m_pgDataIndex);
    // Each record is an item of a list, so the number in the array of items keeps step with that
    // of the record.
    EXPECT_EQ(paragraph.m_liDataIndex, paragraph.m_pgDataIndex);
  }
  EXPECT_EQ(numbers, (std::vector<int32_t>{1, 2, 3, 0, 0, 0, 6, 7, 8, 9}));
}

// Stores the table of one tree and retrieves it into an empty table of another. Its frame, the
// coordinate of a row and the style of its rules must come back.
TEST(PageData, ATableGetsItsGridAndItsRulesBack) {
  Document document(0, "Page\n Table y100..400 x100..900 @table\n");
  auto& stored = document.Get<zqTable>("table");
  stored.SetRowSpan(3);
  stored.SetRowCoord(3, 400);
  stored.SetSeparatorStyle(true, zqLineSolid);
  ASSERT_TRUE(zqStoreDiagramData(0, 0).Process(document.root.get()));

  const std::unique_ptr<zqCSO> loaded = ReadPage("Doc\n Table\n");
  auto& table = static_cast<zqTable&>(*loaded->FirstKid());
  // The page of the table, counted from 1; it has to be set before the retrieval.
  table.SetTempLong(1);
  ASSERT_TRUE(zqRetrieveDiagramData(0, 0).Process(loaded.get()));
  EXPECT_EQ(table.m_visRect, stored.m_visRect);
  EXPECT_EQ(table.RowCoord(3), 400);
  // The solid rules were set for one direction only. The other must still be white, or the two
  // have been mixed up.
  EXPECT_FALSE(table.IsWhiteSpace(true, false));
  EXPECT_TRUE(table.IsWhiteSpace(false, false));
}

// A logo at the head of a page may touch the shaded head of a table, which is as wide as its columns.
TEST(PageData, ABoxThatAPictureTouchesIsNoPartOfIt) {
  Document document(0, R"(Page y0..7000 x0..5000
  Figure y160..830 x150..1110
    Image y160..830 x150..1110 @alone
  Figure y160..890 x150..1200
    Image y160..830 x150..1110 @touching
    GraphicRect y790..890 x640..1200
  Figure y160..830 x150..1110
    Image y160..830 x150..1110 @withBar
    GraphicRect y300..700 x300..400
)");
  // All three images get the same source, so the stored parts can differ only through the
  // rectangles beside them.
  for (const char* const name : {"alone", "touching", "withBar"}) document.Get<zqImage>(name).m_source = 5;
  ASSERT_TRUE(zqStoreDiagramData(0, 0).Process(document.root.get()));
  const auto& diagrams = *static_cast<zqDgmPtrArray*>(zqKS::GetGlobalKeeper(zqKeeperDoc, "DiagramData"));
  // The empty first place and the three figures.
  ASSERT_EQ(diagrams.Num(), 4u);
  EXPECT_FALSE(diagrams.Get(1)->m_parts.empty());
  // The box reaches from 790 to 890, so it overlaps the image, which ends at 830, but sticks out
  // below it: it is left out, and the figure equals the one with the image alone. The bar lies
  // wholly within the image and does count as a part.
  EXPECT_EQ(diagrams.Get(1)->m_parts, diagrams.Get(2)->m_parts);
  EXPECT_NE(diagrams.Get(1)->m_parts, diagrams.Get(3)->m_parts);
}

}  // namespace
