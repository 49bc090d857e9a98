/*
 * Runs the services of zqKS on small pages and checks what they leave behind. A TestPage turns an
 * indented outline into a tree whose @names the test can look up; a service then moves, wraps or
 * measures objects, and page.Text() prints the tree for comparison. Two tests end with
 * FreeKeepers, while the page still exists, to release what Source holds for it. The later tests
 * are tables of texts that the static checks must accept or refuse, with the label or length they
 * report.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "engine/ks.h"
#include "engine/spied.h"
#include "engine/sub_grid.h"
#include "foundation/subrect.h"
#include "model/artifact.h"
#include "model/obj_list.h"
#include "model/text_line.h"
#include "model/text_run.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

class Source : public zqKS {
 public:
  Source() : zqKS(0, 0) {}
  const char* Name() override { return "Source"; }
};

// Text is treated differently from an image: in the initial pass it stays, hidden, under a new
// Layout artifact although none was asked for, while the image just goes. In the form fields pass
// the text goes too. A new artifact follows the plain one at the top and is not merged with it.
TEST(Services, ObjectsLeaveThePage) {
  const std::string text = "Page\n Artifact\n Region @region\n  TextRun \"a\" @text\n  Image @image\n Region";
  const struct {
    const char* object;
    bool asArtifact;
    zqKSPassType pass;
    const char* after;
  } cases[] = {
      {"image", false, zqPassStandardInitial, "Page\n  Artifact\n  Region\n    TextRun \"a\"\n  Region\n"},
      {"image", true, zqPassStandardInitial,
       "Page\n  Artifact\n  Artifact kind=Layout\n    Image\n  Region\n    TextRun \"a\"\n  Region\n"},
      {"text", false, zqPassStandardInitial,
       "Page\n  Artifact\n  Artifact kind=Layout\n    TextRun \"a\" hidden\n  Region\n    Image\n  Region\n"},
      {"text", false, zqPassFormFields, "Page\n  Artifact\n  Region\n    Image\n  Region\n"},
  };
  for (const auto& [object, asArtifact, pass, after] : cases) {
    TestPage page(text);
    page.session->m_process.m_passType = pass;
    // Outside the passes for form fields a tagged document is no special case: nothing would come back.
    if (pass != zqPassFormFields) page.session->m_process.m_status = zqStateTagged;
    zqArtifact* artifact = nullptr;
    EXPECT_TRUE(Source().RemoveKidFromPage(asArtifact, artifact, page.root.get(), page[object]));
    EXPECT_EQ(page.Text(), after);
  }
}

// Here removed objects are held back for RetrieveKidsFromPage, and asking for an artifact makes no
// difference. They return in the order of their removal, text before image, not in their old order
// on the page.
TEST(Services, ObjectsOfATaggedPageComeBack) {
  for (const bool retrieve : {false, true}) {
    TestPage page("Page\n Image @image\n TextRun \"a\" @text");
    page.session->m_process.m_status = zqStateTagged;
    page.session->m_process.m_passType = zqPassFormFields;
    Source source;
    zqArtifact* artifact = nullptr;
    EXPECT_TRUE(source.RemoveKidFromPage(true, artifact, page.root.get(), page["text"]));
    EXPECT_TRUE(source.RemoveKidFromPage(false, artifact, page.root.get(), page["image"]));
    EXPECT_EQ(page.Text(), "Page\n");
    if (retrieve) {
      EXPECT_TRUE(source.RetrieveKidsFromPage(page.root.get()));
      EXPECT_EQ(page.Text(), "Page\n  TextRun \"a\"\n  Image\n");
    }
    // Nothing is lost or freed twice when the page ends.
    EXPECT_TRUE(source.FreeKeepers(zqKeeperPage));
  }
}

// An empty list yields null. Otherwise the artifact stands where the first image stood, although
// the last one was added to the list before it. The region's artifact takes both runs and leaves
// the region behind, empty.
TEST(Services, ArtifactsTakeThePlaceOfWhatTheyHold) {
  TestPage page("Page\n Image @first\n Region @region\n  TextRun \"a\"\n  TextRun \"b\"\n Image @last");
  Source source;
  zqObjList<zqCSO> images;
  EXPECT_EQ(source.CreateArtifacts(&images, zqArtPrint, 50), nullptr);
  images.add(*page["last"]);
  images.add(*page["first"]);
  ASSERT_NE(source.CreateArtifacts(&images, zqArtPrint, 50), nullptr);
  ASSERT_NE(source.CreateArtifact(*page["region"], zqArtPagination, true), nullptr);
  EXPECT_EQ(page.Text(),
            "Page\n  Artifact conf=50 kind=Print\n    Image\n    Image\n"
            "  Artifact kind=Pagination\n    TextRun \"a\"\n    TextRun \"b\"\n  Region\n");
}

// The first line has 10 units a character, so "ba" ends at 60, "r" goes on to 70, and the word
// "bar" covers 40 to 70 across two runs. The end of a line ends a word. A zqRect is given as top,
// bottom, left, right.
TEST(Services, WordsGoOnInTheNextRun) {
  TestPage page(R"(Page
  TextLine
    TextRun "foo ba" y0..10 x0..60
    TextRun "r baz" y0..10 x60..110
  TextLine
    TextRun "end" y20..30 x0..30
)");
  const struct {
    // The four words have three letters each, so 3 keeps them and 4 gives an empty list, which
    // still counts as success.
    int32_t minLength;
    std::vector<std::pair<uint32_t, zqRect>> words;
  } cases[] = {
      {3, {{3, {0, 10, 0, 30}}, {3, {0, 10, 40, 70}}, {3, {0, 10, 80, 110}}, {3, {20, 30, 0, 30}}}},
      {4, {}},
  };
  for (const auto& [minLength, words] : cases) {
    zqList list;
    EXPECT_TRUE(Source().BuildWordsList(list, page.root.get(), minLength));
    ASSERT_EQ(list.GetCount(), words.size());
    const zqListElement* e = list.Head();
    for (const auto& [length, rect] : words) {
      EXPECT_EQ(e->Numeric(), length);
      EXPECT_EQ(static_cast<zqSubRect*>(e->Private())->rect, rect);
      e = e->Next();
    }
  }
}

// The returned pointer tells where the outline is: in the caller's variable for a run, in the
// object itself for an image, nowhere when it is null. The run of 100 by 200 shrinks to 70 by 192;
// the one 8 units wide yields null.
TEST(Services, TextOverlapsByItsLettersOnly) {
  TestPage page(R"(Page
  TextRun "text" @run y0..100 x0..200
  TextRun "i" @thin y200..300 x0..8
  Image @image y0..10 x0..10
)");
  page.Get<zqTextRun>("run").m_baseline = {75, 0};
  Source source;
  zqOutline outline;
  ASSERT_EQ(source.GetEffectiveOutline(page["run"], outline), &outline);
  EXPECT_EQ(outline.GetRect(), zqRect(18, 88, 4, 196));
  EXPECT_EQ(source.GetEffectiveOutline(page["thin"], outline), nullptr);
  EXPECT_EQ(source.GetEffectiveOutline(page["image"], outline), page["image"]->GetOutline(zqPathVisible));
}

// Images stand 40 to a row, so more of them mean more rows and a smaller resolution: 200 give
// 1200, 400 give 600, 3200 give 75. For 150 the answer is 0.
TEST(Services, FullPagesGetFinerGrids) {
  const struct {
    int images;
    int32_t resolution;
  } cases[] = {{150, 0}, {200, 75 * 16}, {400, 75 * 8}, {3200, 75}};
  for (const auto& [images, resolution] : cases) {
    std::string text = "Page\n";
    for (int i = 0; i < images; ++i) {
      const int x = i % 40 * 75, y = i / 40 * 75;
      text += " Image y" + std::to_string(y) + ".." + std::to_string(y + 75) + " x" + std::to_string(x) +
              ".." + std::to_string(x + 75) + "\n";
    }
    TestPage page(text);
    page.root->CalculateBounds(false, 0);
    Source source;
    EXPECT_EQ(source.CalculateGridRes(page.root.get()), resolution);
    // Leaving here also keeps the resolution of 0 out of the division below. Columns are rounded
    // up: a width of 3000 at 600 gives (3000 + 599) / 600 = 5.
    if (images != 400) continue;
    const zqSubGrid* grid = source.FindGrid(page.root.get(), zqGridRect, 0);
    ASSERT_NE(grid, nullptr);
    EXPECT_EQ(grid->Columns(), (page.root->GetRect(zqPathVisible)->Width() + resolution - 1) / resolution);
    EXPECT_TRUE(source.FreeKeepers(zqKeeperPage));
  }
}

// The arguments are a count, a sum and a sum of squares. For 1, 2, 3, 4 these are 4, 10 and 30,
// and the spread is the root of 30 - 10 * 10 / 4 = 5, not divided by the count. In the third call
// that difference is about -1e-10, whose root would not be a number, so 0 is wanted. A count of 0
// leaves mean untouched.
TEST(Services, SpreadOfEqualValuesIsANumber) {
  double mean = -1, spread = -1;
  EXPECT_FALSE(zqKS::GetAvgSD(0, 1, 1, mean, spread));
  EXPECT_EQ(mean, -1);
  EXPECT_TRUE(zqKS::GetAvgSD(4, 10, 30, mean, spread));
  EXPECT_EQ(mean, 2.5);
  EXPECT_NEAR(spread, 2.2360679, 1e-6);
  EXPECT_TRUE(zqKS::GetAvgSD(3, 0.3, 0.0299999999, mean, spread));
  EXPECT_EQ(spread, 0);
}

/// A node of another tree, as the forms have them.
class Other : public zqDblListNode, public zqSpied {
 public:
  void GetInfo(zqTmpStr<char>& text, uint32_t) override { text = "a field\r\n"; }
};

// The page is offered three times and written once: one of the first two calls falls to Spy Skip
// Times, the last to Spy Skip Pages, and both still return true. A node that is no zqSpied returns
// false.
TEST(Spy, WritesTheTreeBesideTheDocument) {
  char folder[] = "/tmp/spy-XXXXXX";
  ASSERT_NE(mkdtemp(folder), nullptr);
  TestPage page("Page\n TextRun \"seen\"");
  zqProcessSession& run = page.session->m_process;
  page.session->m_doc.m_folder = folder;
  page.session->m_doc.m_fileName = "a.b.pdf";
  Source source;
  Other other;
  zqDblListNode stranger;
  run.SetParameterOverride("Spy Skip Times", 1);
  for (int i = 0; i < 2; ++i) EXPECT_TRUE(source.CallSpy(page.root.get()));
  EXPECT_TRUE(source.CallSpy(&other));
  EXPECT_FALSE(source.CallSpy(&stranger));
  run.SetParameterOverride("Spy Skip Pages", 1);
  EXPECT_TRUE(source.CallSpy(page.root.get()));

  std::ifstream file(std::string(folder) + "/a.b_spy.txt");
  std::stringstream text;
  text << file.rdbuf();
  const std::string rule(50, '-');
  // The heading is centred over the rule: 22 blanks, the 6 characters of "Page 1" and 22 more make
  // 50.
  EXPECT_EQ(text.str().rfind(rule + "\n" + std::string(22, ' ') + "Page 1\n" + rule + "\n\n", 0), 0u)
      << text.str();
  EXPECT_EQ(text.str().find('\r'), std::string::npos);
  const size_t seen = text.str().find("seen");
  EXPECT_NE(seen, std::string::npos);
  EXPECT_EQ(text.str().find("seen", seen + 1), std::string::npos)
      << "one call was to be skipped, one page left out";
  EXPECT_TRUE(text.str().ends_with(rule + "\n\na field\n\n"));
  std::filesystem::remove_all(folder);
  // A skipped page returns true without writing, so the skip is lifted before a failure to write
  // is looked for.
  run.RemoveParameterOverride("Spy Skip Pages");
  EXPECT_FALSE(source.CallSpy(&other)) << "there is no folder";
}

// CheckRoman refuses malformed repeats but neither other letters nor an empty text, so a yes does
// not prove a number. Page numbers may not mix cases, hence xiv but not Xi, and a lone c passes as
// a Roman digit where b does not. A date needs one blank after it.
TEST(TextTests, Texts) {
  using Test = bool (*)(const zqTmpStr<char>&);
  const struct {
    const char* name;
    Test test;
    std::vector<const char*> yes, no;
  } cases[] = {
      {"roman",
       &zqKS::CheckRoman,
       {"xiv", "cccxc", "lxl", "ivi", "XIV", "", "ask"},
       {"iiii", "vx", "ixix", "vv"}},
      {"page number",
       &zqKS::IsPageNumberString,
       {"12", "xiv", "A-12", "3.2 ", "ii-4", "iv", "IV", "b.3", "c"},
       {"A", "12-", "Xi", "Iv", "p12", "", "b", "1 2", "iiii", "12a", "iiii-4"}},
      {"date",
       &zqKS::IsDateString,
       {"12/03/2004 ", "1.2.3 "},
       {"12/03/2004", "12/2004 ", "12/03/2004 x", "", "1 May "}},
  };
  for (const auto& [name, test, yes, no] : cases) {
    for (const char* text : yes) EXPECT_TRUE(test(text)) << name << ": " << text;
    for (const char* text : no) EXPECT_FALSE(test(text)) << name << ": " << text;
  }
}

TEST(TextTests, Lines) {
  // The second argument lets a figure act as the bullet; with false the text alone decides.
  const auto listItem = [](zqTextLine* line) { return zqKS::CheckListItem(line, false); };
  const struct {
    const char* name;
    std::function<bool(zqTextLine*)> test;
    std::vector<std::string> yes, no;
  } cases[] = {
      {"note",
       &zqKS::CheckNote,
       {"1. Text", "(a) x", "(iv) x", "[12] x", "A: x", "2.1.3 x", "(1)Text", "  1 . x", "1."},
       {"Hello", "12", "(12 x", "a) x", "1..2 x", "(1)Intro", "(a)Text", "iiii.2 Text", "2.iiii Text",
        "1234. x", "(a] x", "Vi. x", "", "(.) x"}},
      {"list item",
       listItem,
       {"- item", "\xE2\x80\xA2item", "1. item", "\xE2\x80\xA0\xE2\x80\xA0 item", "o item", "- one",
        "\xE2\x80\xA2 -t, an option", "\xE2\x80\x93\xE6\xB8\xAF\xE3\x81\xAE\xE7\xAA\x93"},
       {"-item", "- item -", "item", "-", "-- item", "* - item", "only words"}},
  };
  for (const auto& [name, test, yes, no] : cases) {
    for (const bool want : {true, false}) {
      for (const std::string& text : want ? yes : no) {
        TestPage page("Page\n TextLine \"" + text + "\" @line");
        EXPECT_EQ(test(&page.Get<zqTextLine>("line")), want) << name << ": " << text;
      }
    }
  }
}

// The figure that counts ends 20 units before the line and lies within its height. The two at a
// wrong height keep the same gap of 20, so height alone rules them out.
TEST(TextTests, AFigureCanBeTheBullet) {
  const struct {
    const char* place;
    bool bullet;
  } cases[] = {
      {"y110..190 x900..980", true},    {"y110..190 x500..580", false},  // too far away
      {"y110..190 x1100..1180", false},                                  // in the text
      {"y0..170 x800..980", false},                                      // too high
      {"y210..290 x900..980", false},                                    // at the next line
  };
  for (const auto& [place, bullet] : cases) {
    TestPage page(std::string("Page\n Region\n  TextLine \"words\" @line y100..200 x1000..1500\n  Figure ") +
                  place + "\n   Image " + place);
    page["line"]->GetMy(zqTypeRegion)->CalculateBounds(true, 0);
    EXPECT_EQ(zqKS::CheckListItem(&page.Get<zqTextLine>("line"), true), bullet) << place;
  }
}

// The length covers punctuation and inner blanks: "12." gives 3, and the label with blanks around
// 12 gives 1 + 1 + 2 + 1 + 1 = 6. Three digits are too many for these checks. A refused text
// leaves length at 0.
TEST(TextTests, FarEastLabels) {
  using Test = bool (*)(const zqTmpStr<wchar_t>&, int16_t&);
  const struct {
    Test test;
    const wchar_t* text;
    int16_t length;  // 0 is no label
  } cases[] = {
      {&zqKS::CheckNumberPeriod, L"12. Text", 3},
      {&zqKS::CheckNumberPeriod, L"\uFF11\uFF0E\u6587", 2},
      {&zqKS::CheckNumberPeriod, L"123. Text", 0},
      {&zqKS::CheckNumberPeriod, L"1.. Text", 0},
      {&zqKS::CheckNumberPeriod, L"1.", 0},
      {&zqKS::IsParenthesizedNumber, L"(12) x", 4},
      {&zqKS::IsParenthesizedNumber, L"a) xyz", 2},
      {&zqKS::IsParenthesizedNumber, L"\uFF08\u30A2\uFF09\u6E05\u7B97", 3},
      {&zqKS::IsParenthesizedNumber, L"\uFF08\u30A2\u30A4\uFF09\u6E05\u7B97", 0},
      {&zqKS::IsParenthesizedNumber, L"(123) x", 0},
      {&zqKS::IsParenthesizedNumber, L"1)x", 0},
      {&zqKS::IsFormattedListItemCJK, L"\u7B2C 12 \u6761 x", 6},
      {&zqKS::IsFormattedListItemCJK, L"\u7B2C123\u6761 x", 0},
      {&zqKS::IsFormattedListItemCJK, L"\u7B2C1\u6761x", 0},
  };
  for (const auto& [test, text, want] : cases) {
    int16_t length = 0;
    EXPECT_EQ(test(text, length), want != 0) << &text - &cases[0].text;
    EXPECT_EQ(length, want);
  }
}

TEST(TextTests, FarEastLabelsCountAsLatinOnes) {
  const struct {
    const wchar_t* text;
    const char* label;
  } cases[] = {
      {L"\u4E00\u3001\u6587", "1."},
      {L"\u4E8C\u5341\u4E09\u3001\u6587", "23."},
      {L"\uFF11\uFF12\uFF0E\u6587", "12."},
      {L"\uFF08\uFF13\uFF09\u6587", "(3)"},
      {L"\u30A4\uFF0E\u6587", "b."},
      {L"\u30A6\uFF09\u6587", "c)"},
      {L"\uAC00. \u6587", "a."},
      {L"\u30A2\u3000\u6587", "a."},
      {L"\u4E8C \u6587", ""},
      {L"1.5\u5143", ""},
      {L"\uFF08\uFF13\u3001\u6587", ""},
      {L"\u30A4\u30AB", ""},
  };
  for (const auto& [text, label] : cases) {
    int16_t length = 0;
    EXPECT_EQ(zqKS::CountedLabelCJK(text, length), label) << &text - &cases[0].text;
  }
}

// Leading bullets are counted even when the whole text is no label, as in "\x95 1". The letter o
// is a label but not counted as a bullet.
TEST(TextTests, LabelsOfLists) {
  const struct {
    const char* text;
    bool label;
    int16_t bullets;
    const char* leading;  // bullets; null when there are none
  } cases[] = {
      {"\x95", true, 1, "\x95"},    {"1.", true, 0, nullptr},
      {"1a", false, 0, nullptr},    {"\x86\x87 ", true, 2, "\x86\x87"},
      {"\x95 1", false, 1, "\x95"}, {"", false, 0, nullptr},
      {"o", true, 0, nullptr},      {"a", false, 0, nullptr},
  };
  for (const auto& [text, label, bullets, leading] : cases) {
    int16_t count = 0;
    EXPECT_EQ(zqKS::IsListLabel(text, count), label) << text;
    EXPECT_EQ(count, bullets) << text;
    // GetBulletLabel cuts its argument down to the bullets, so it works on a copy; without bullets
    // the copy stays as it was.
    zqTmpStr<char> cut(text);
    EXPECT_EQ(zqKS::GetBulletLabel(cut), leading != nullptr) << text;
    EXPECT_STREQ(cut, leading != nullptr ? leading : text);
  }
}

}  // namespace
