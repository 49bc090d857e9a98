/*
 * Tests when a region is cut into blocks that stand side by side and when it has to stay whole, as
 * the rows of a table must. Each page is written as text lines with places, made into a candidate
 * region and handed to SeparateBlocksSideBySide. The tests then look at how many lines each
 * resulting region holds, or only at whether a cut was made. Further cases cover the foot of a
 * page, a long table where the search has to end early, and blocks with other text above and
 * below.
 */
#include "ks/regions/cuts/blocks_beside.h"

#include <ctime>

#include "tests/ks/regions/cuts/cut_page.h"

namespace {

/// Lines below each other, from a top on, in the order of writing.
std::string Block(int32_t left, int32_t top, int32_t leading, const std::vector<std::string>& lines) {
  std::string text;
  for (const std::string& line : lines) {
    // Lines are 80 high, and a line is 40 wide for each byte, not for each letter: "Ann Lee" takes
    // 280, and a Chinese character, three bytes in UTF-8, takes 120. A leading of 0 is enough
    // where there is just one line.
    text += At("TextLine \"" + line + "\" font=Times",
               {top, top + 80, left, left + 40 * static_cast<int32_t>(line.size())});
    top += leading;
  }
  return text;
}

const std::vector<std::string> kSender{"Harbour Trading Company", "Quay Street 664", "3012 CN Rotterdam",
                                       "The Netherlands", "Telephone 010 555 0100"};
const std::vector<std::string> kCustomer{"Ann Lee", "Garden Street 32", "1025 RX Amsterdam"};
const std::vector<std::string> kArticle{"The harbour was built in the", "year 1402 and burned down",
                                        "twice. Today it is used by", "small boats only."};

TEST(BlocksSideBySide, AreReadOneAfterTheOther) {
  // Writes left and right by turns, row after row, as tabulated text comes. Both lists need the
  // same length, as the left one sets the number of rows.
  const auto rows = [](int32_t top, const std::vector<std::string>& left,
                       const std::vector<std::string>& right) {
    std::string text;
    for (size_t i = 0; i < left.size(); ++i, top += 120)
      text += Block(600, top, 0, {left[i]}) + Block(2400, top, 0, {right[i]});
    return text;
  };
  const struct {
    const char* what;
    std::string page;
    Counts lines;
  } cases[] = {
      {"two addresses", Block(2400, 500, 100, kSender) + Block(600, 590, 120, kCustomer), {3, 5}},
      {"two columns of text in step",
       Block(600, 500, 120, kArticle) + Block(2400, 500, 120, kArticle),
       {4, 4}},
      {"an article, and dates with events",
       Block(600, 500, 105, kArticle) + Block(2400, 540, 0, {"6/27"}) + Block(2800, 540, 0, {"No meeting"}) +
           Block(2400, 680, 0, {"7/11"}) + Block(2800, 680, 0, {"Club assembly"}) +
           Block(2400, 820, 0, {"7/18"}) + Block(2800, 820, 0, {"Installation banquet"}),
       {4, 6}},
      {"text beside a list whose bullets were written apart",
       Block(600, 500, 120, kArticle) + Block(2400, 500, 0, {"*"}) + Block(2560, 500, 120, kArticle),
       {4, 5}},
      {"a name in large letters beside opening hours",
       At("TextLine \"4GUYS\" font=Times size=24", {500, 700, 600, 1200}) +
           At("TextLine \"COFFEE\" font=Times size=24", {740, 940, 600, 1300}) +
           Block(2400, 500, 140, {"Open daily", "07:00 AM -", "09:00 PM"}),
       {2, 3}},
      {"two columns with wide blanks in a justified line",
       Block(600, 500, 0, {"The harbour"}) + Block(1240, 500, 0, {"was built"}) +
           Block(600, 620, 120, {"in the year 1402 and burned", "down twice since then"}) +
           Block(2400, 500, 120, kArticle),
       {4, 4}},
      {"two columns right below the short last line of a paragraph",
       Block(600, 500, 0, {"All about the harbour,"}) +
           Block(1540, 500, 0, {"its boats and the people who live there and"}) +
           Block(600, 620, 0, {"work."}) + Block(600, 740, 120, kArticle) + Block(2000, 740, 120, kArticle),
       {3, 8}},
      {"tabulated text", rows(500, kCustomer, {"Invoice", "Date", "Customer"}), {6}},
      {"a table written column by column",
       Block(600, 500, 120, {"France", "Italy", "Spain"}) +
           Block(2400, 500, 120, {"Paris", "Rome", "Madrid"}),
       {6}},
      {"two columns of letters without capitals",
       Block(600, 500, 120, {"船只每年检查一次所有成员", "都必须参加并且带上绳索和", "钥匙。"}) +
           Block(2400, 500, 120, {"冬天船只停在岸上大棚里由", "成员看守他们每晚记录水位", "情况。"}),
       {3, 3}},
      {"a table of such letters, written column by column",
       Block(600, 500, 120, {"法国", "意大利", "西班牙"}) + Block(2400, 500, 120, {"巴黎", "罗马", "马德里"}),
       {6}},
      {"authors whose lines stand in rows",
       Block(600, 500, 120, {"Ann Lee", "School of Ships", "Rotterdam, Holland"}) +
           Block(2400, 500, 120, {"Robert Stone", "Harbour Trading Company", "Cork, Ireland"}),
       {3, 3}},
      {"terms and what they mean",
       Block(600, 500, 120, {"Dyke", "Sluice", "Weir"}) +
           Block(2400, 500, 120,
                 {"a wall that keeps the sea out", "a gate that lets water through", "a low dam"}),
       {6}},
      {"labels of cells that wrap",
       Block(600, 500, 240, {"Harbour", "Boats"}) + Block(2400, 500, 120, kArticle),
       {6}},
      {"the columns of an index",
       Block(600, 500, 120, {"boats 4, 17,", "33, 45", "crews 8"}) +
           Block(2400, 500, 120, {"masts 7, 19,", "21", "nets 2"}),
       {3, 3}},
      {"labels of a drawing", Block(600, 500, 100, {"N", "S"}) + Block(2400, 530, 150, {"D0", "D1"}), {4}},
      {"numbers beside the bars of a chart",
       Block(600, 500, 100, {"8.4", "10.2"}) + Block(2400, 530, 150, {"Any disability", "Severe disability"}),
       {4}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    CutPage p(c.page);
    bool made = false;
    ASSERT_EQ(SeparateBlocksSideBySide(p.page, p.Candidate(), &made), zqStatusOK);
    EXPECT_EQ(p.LinesOfEach(), c.lines);
    // The flag has to agree with the result: set exactly when there is more than one region.
    EXPECT_EQ(made, c.lines.size() > 1);
  }
}

// Three blocks whose lines share the same rows look like a table. With headerFooter at 0 they are
// left whole, and with 1 the same lines are cut.
TEST(BlocksSideBySide, MayStandInRowsAtTheFootOfAPage) {
  const std::string foot = Block(600, 6200, 100, {"Harbour Company", "Quay Street 664", "Rotterdam"}) +
                           Block(2000, 6200, 100, {"Bank of Rotterdam", "NL12 3456 7890", "ROTTNL2A"}) +
                           Block(3400, 6200, 100, {"Director", "Robert Stone", "Register 14-223"});
  for (const int32_t side : {0, 1}) {
    CutPage p(foot);
    zqRegCandidate& candidate = p.Candidate();
    candidate.headerFooter = side;
    bool made = false;
    ASSERT_EQ(SeparateBlocksSideBySide(p.page, candidate, &made), zqStatusOK);
    EXPECT_EQ(made, side != 0);
  }
}

TEST(BlocksSideBySide, AreSoonGivenUpInALongTable) {
  const std::vector<std::string> countries(200, "France");
  // The last of the 200 rows starts at 48260, so the page is made 50000 high to hold them.
  CutPage p(Block(600, 500, 240, countries) + Block(2400, 500, 240, countries), "y0..50000 x0..5100");
  zqRegCandidate& table = p.Candidate();
  const std::clock_t start = std::clock();
  bool made = false;
  ASSERT_EQ(SeparateBlocksSideBySide(p.page, table, &made), zqStatusOK);
  EXPECT_FALSE(made);
  // clock counts processor time, not time on the wall, so waiting for other programs does not
  // count.
  EXPECT_LT((std::clock() - start) / CLOCKS_PER_SEC, 10);  // it took longer than that for all tries
}

// Where other text stands above or below, the first call cuts across the page and not between the
// addresses: 2 lines above, the 5 of the sender and 3 of the customer still together as 8, and the
// rest below. A table underneath must not be drawn into their rows, so its 4 cells form a region
// of their own.
TEST(BlocksSideBySide, FirstGetTheirRowsForThemselves) {
  const std::string text = Lines(200, 2) + Block(2400, 600, 100, kSender) + Block(600, 690, 120, kCustomer);
  const struct {
    const char* what;
    std::string below;
    int32_t after;
  } cases[] = {{"above a text", Lines(1300, 3), 3},
               {"above a table",
                Block(600, 1300, 0, {"Rope"}) + Block(2000, 1300, 0, {"14.00"}) +
                    Block(600, 1420, 0, {"Anchor"}) + Block(2000, 1420, 0, {"80.00"}),
                4}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    CutPage p(text + c.below);
    bool made = false;
    ASSERT_EQ(SeparateBlocksSideBySide(p.page, p.Candidate(), &made), zqStatusOK);
    EXPECT_EQ(p.LinesOfEach(), (Counts{2, 8, c.after}));
  }
}

}  // namespace
