/*
 * Checks which lines of a page are marked as running text, as opposed to labels, leaders and short
 * notes. Helpers build rows from positions, type sizes and words, because width, spacing, size and
 * wording all bear on the answer. MarkRunningText sees the page as a whole, and the result is read
 * back line by line as a string of R and dots.
 */
#include "ks/regions/running_text.h"

#include "tests/ks/regions/cuts/cut_page.h"

namespace {

// Rows are 70 high; at the usual step of 120 they leave 50 between them.
std::string Text(int32_t y, int32_t from, int32_t to, int32_t size = 12) {
  return Line({y, y + 70, from, to}, "size=" + std::to_string(size));
}

TEST(RunningText, IsSeveralLongRowsOfOneSize) {
  // The last row is only 300 wide and still counts, carried by the long rows above it. Four rows
  // of that same width by themselves, as at an axis, do not.
  const std::string paragraph = Text(1000, 600, 3000) + Text(1120, 600, 3000) + Text(1240, 600, 900);
  const auto capital = [](const char* letter, int32_t right) {
    // The capital reaches from 980 to 1310, down to the foot of the third row beside it, 1240 +
    // 70. It is expected to be marked with the text despite its larger size.
    return At("TextLine \"" + std::string(letter) + "\"", {980, 1310, 600, right}, "size=40");
  };
  const std::string beside = Text(1000, 900, 3000) + Text(1120, 900, 3000) + Text(1240, 900, 3000);
  const auto column = [](const char* words) {
    std::string text;
    // Gives six rows, from 1000 to 1600. Their geometry is the same for both uses, so the words
    // alone decide between a sentence that goes on and a label.
    for (int32_t y = 1000; y < 1720; y += 120)
      text += At("TextLine \"" + std::string(words) + "\"", {y, y + 70, 600, 1100}, "size=12");
    return text;
  };
  const auto sentence = [](int32_t right, int32_t rows = 4, const char* last = "what we do") {
    std::string text = At("TextLine \"Come and see\"", {1000, 1070, 600, right}, "size=12");
    for (int32_t row = 1, y = 1120; row < rows; ++row, y += 120) {
      // The last row alone takes the closing words. With three rows as wide as each other, "for
      // our town." makes running text and "what we do" does not.
      const std::string words = row + 1 < rows ? "what we do" : last;
      text += At("TextLine \"" + words + "\"", {y, y + 70, 600, right}, "size=12");
    }
    return text;
  };
  const struct {
    const char* what;
    std::string text;
    std::string running;  // R for each line that is, in the order of the page
  } cases[] = {
      {"a paragraph", paragraph, "RRR"},
      {"one line", Text(1000, 600, 3000), "."},
      {"the labels at an axis",
       Text(1000, 600, 900) + Text(1120, 600, 900) + Text(1240, 600, 900) + Text(1360, 600, 900), "...."},
      {"labels below a paragraph, further apart than its lines",
       paragraph + Text(1470, 600, 900) + Text(1700, 600, 900) + Text(1930, 600, 900), "RRR..."},
      {"double spacing", Text(1000, 600, 3000) + Text(1240, 600, 3000) + Text(1480, 600, 2400), "RRR"},
      {"a row that spaces cut into words",
       Text(1000, 600, 1400) + Text(1000, 1460, 3000) + Text(1120, 600, 3000), "RRR"},
      {"justified rows, of which wide blanks cut some in two",
       Text(1000, 600, 1500) + Text(1000, 1700, 2600) + Text(1120, 600, 2600) + Text(1240, 600, 1500) +
           Text(1240, 1700, 2600) + Text(1360, 600, 2600),
       "RRRRRR"},
      {"two rows in a size of their own", paragraph + Text(2000, 600, 3000, 8) + Text(2080, 600, 3000, 8),
       "RRR.."},
      {"rows with dots that lead to a number",
       Text(1000, 600, 2400) + Text(1000, 2550, 2570) + Text(1000, 2700, 2720) + Text(1120, 600, 2400) +
           Text(1120, 2550, 2570),
       "R..R."},
      {"a paragraph with its dropped capital", capital("T", 850) + beside, "RRRR"},
      {"a narrow column, in which sentences go on", column("and so on"), "RRRRRR"},
      {"one sentence of a few rows", sentence(1500), "RRRR"},
      {"one in a box of a diagram", sentence(1100), "...."},
      {"a slogan", sentence(1500, 3, "for our town."), "RRR"},
      {"a label of three rows", sentence(1500, 3), "..."},
      {"as many labels", column("run 2"), "......"},
      {"a short one", capital("T", 850) + Text(1000, 900, 1500) + Text(1120, 900, 1300), "RRR"},
  };
  for (const auto& c : cases) {
    CutPage page(c.text);
    MarkRunningText(page.page);
    std::string running;
    for (const zqTxtLn& line : page.page.lines) running += line.IsRunningText() ? 'R' : '.';
    // Comparing whole strings also catches a line too many or too few on the page.
    EXPECT_EQ(running, c.running) << c.what;
  }
}

}  // namespace
