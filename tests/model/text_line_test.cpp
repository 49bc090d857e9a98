/*
 * Tests how a text line puts its runs in reading order, takes writing mode and baseline from them,
 * merges with another line, measures boxes and fonts, and is written out as text. A test hangs
 * empty lines under a TextPage with AddLine and fills them through TextPage::Add with the line as
 * parent. Reorder and CalculateBaseLine are called once the runs are in place, and LineText then
 * reads the line back as one string, which shows the order of its runs.
 */
#include <gtest/gtest.h>

#include "model/artifact.h"
#include "model/struct_data_records.h"
#include "run/session.h"
#include "text_page.h"

namespace {

// The new line becomes the last kid of the page, so lines are siblings in the order of the calls.
zqTextLine* AddLine(TextPage& page) {
  auto* line = new zqTextLine(false);
  page.page->Append(line);
  return line;
}

std::string LineText(const zqCSO& object) {
  zqTmpStr<char> text;
  object.GetTextString(text);
  return static_cast<const char*>(text);
}

TEST(TextLine, RunsStandInReadingOrder) {
  TextPage page;
  zqTextLine* line = AddLine(page);
  // Stored as c, a, d, b, the runs are sorted by their left edge into a 0, b 100, c 200, d 300.
  for (const auto& [text, left] : {std::pair{"c", 200}, {"a", 0}, {"d", 300}, {"b", 100}}) {
    page.Add(text, left, "", false, line);
  }
  // A run of blanks whose letters were cut off has no place, and stays where it stands.
  zqTextRun* blank = page.Add(" ", 0);
  blank->SetRect(zqRect(), zqPathBoth);
  // Add has put the blank under the page; here it goes into the line behind c. With no rectangle
  // to sort by it keeps following c, hence "abc d".
  line->FirstKid()->InsertAfter(blank);
  ASSERT_TRUE(line->Reorder());
  EXPECT_EQ(LineText(*line), "abc d");

  // Right to left, but a number and the words around it keep their own direction.
  zqTextLine* mixed = AddLine(page);
  // NumKids is read before the run is added, so the five runs stand at 0, 100, 200, 300 and 400.
  for (const char* text : {"(", "N", "-", "1", ")"})
    page.Add(text, static_cast<int32_t>(mixed->NumKids()) * 100, "", false, mixed);
  for (const int32_t left : {-100, 700}) {
    zqTextRun* run = page.Add(left < 0 ? "L" : "R", left, "", false, mixed);
    // Mode and glyph types are set by hand, since L and R are Latin letters and would not count as
    // right to left.
    run->SetWritingMode(zqWriteRlTb, false);
    run->SetGlyphTypes(zqGlyphRightToLeft);
  }
  ASSERT_TRUE(mixed->Reorder());
  EXPECT_EQ(mixed->WritingMode(), zqWriteRlTb);
  // From left to right the page shows L(N-1)R. Read from the right that is R and ), then N-1 in
  // its own order, then ( and L.
  EXPECT_EQ(LineText(*mixed), "R)N-1(L");
}

TEST(TextLine, NumbersAreReadAsTheirPageIs) {
  TextPage page;
  zqTextRun* word = page.Add("R", 700, "", false, AddLine(page));
  word->SetWritingMode(zqWriteRlTb, false);
  word->SetGlyphTypes(zqGlyphRightToLeft);
  zqTextLine* numbers = AddLine(page);
  // Digits alone give no direction, so the line takes that of R on the same page. The 2 ends at
  // 420 where the 0 begins, and both are read left to right as 20; from the right, 20 comes before
  // 19. Read left to right the line would be 1920.
  for (const auto& [text, left] : {std::pair{"19", 0}, {"2", 400}, {"0", 420}})
    page.Add(text, left, "", false, numbers);
  ASSERT_TRUE(numbers->Reorder());
  EXPECT_EQ(numbers->WritingMode(), zqWriteRlTb);
  EXPECT_EQ(LineText(*numbers), "2019");
}

TEST(TextLine, MergedLinesKeepTheBaselineOfMoreText) {
  TextPage page;
  zqTextLine *first = AddLine(page), *second = AddLine(page);
  page.Add("ab", 0, "", false, first);
  zqTextRun* longer = page.Add("cdefg", 100, "", false, second);
  // Five letters at 128 outweigh two at 130, the baseline that Add gives.
  longer->m_baseline.y = 128;
  first->CalculateBaseLine();
  second->CalculateBaseLine();
  zqTextLine* elsewhere = AddLine(page);
  // A run is not a line, so Combine refuses it. Had it been taken here, the text compared below
  // would hold cdefg in the wrong way.
  EXPECT_FALSE(first->Combine(*longer, true));
  ASSERT_TRUE(first->Combine(*second, true));
  // Combine takes over the runs but leaves deleting the other line to the caller.
  EXPECT_TRUE(zqCSO::Delete(second, true));
  EXPECT_EQ(LineText(*first), "abcdefg");
  EXPECT_EQ(first->BaseLine(false), 128);
  EXPECT_EQ(page.page->LastKid(), elsewhere);
}

TEST(TextLine, StandsWhereItsLettersFromTheRightDo) {
  TextPage page;
  zqTextLine* line = AddLine(page);
  // One character of size 28 at 140 is stored first, then five of size 11 at 128. The result is
  // 128 itself: neither the first run, nor the largest, nor a mean of the two decides.
  zqTextRun* number = page.Add("1", 0, "", false, line);
  number->m_vSize = 28;
  number->m_baseline.y = 140;
  for (int32_t left = 100; left < 600; left += 100) {
    zqTextRun* letter = page.Add("l", left, "", false, line);
    letter->m_vSize = 11;
    letter->m_baseline.y = 128;
    letter->m_reversedChars = true;
  }
  line->CalculateBaseLine();
  EXPECT_EQ(line->BaseLine(false), 128);
}

TEST(TextLine, HiddenTextSurvivesAMerge) {
  TextPage page;
  const auto layer = reinterpret_cast<HostOCMD>(&page);
  ASSERT_EQ(page.Session().m_page.AcquireWindow(0, "1")->GetOptionalContentID(layer, true), 1u);
  ASSERT_TRUE(zqProcessSession::AcquireOCList(1));
  zqTextLine *first = AddLine(page), *second = AddLine(page);
  page.Add("a", 0, "", false, first);
  page.Add("b", 100, "", false, second);
  page.Add("c", 200, "", false, second)->m_ocId = 1;
  // Hidden before the merge, c is a run that Combine must carry over although LineText does not
  // show it. Making the layer visible again proves that it was moved and not dropped.
  zqProcessSession::SetOCViz(1, false);
  EXPECT_TRUE(first->Combine(*second, true));
  zqCSO::Delete(second, true);
  EXPECT_EQ(LineText(*first), "ab");
  zqProcessSession::SetOCViz(1, true);
  EXPECT_EQ(LineText(*first), "abc");
  // The list is reached through the process and not through the page, so the test gives it back
  // itself.
  zqProcessSession::ReleaseOCList();
}

TEST(TextLine, ABoxCountsTheTextOfArtifactsButLeavesThemOut) {
  TextPage page;
  zqTextLine* line = AddLine(page);
  page.Add("ab", 0, "", false, line);
  auto* artifact = new zqArtifact("", false);
  line->Append(artifact);
  page.Add("xyz", 1000, "", false, artifact);
  page.Add("cd", 40, "", false, line);
  zqRect r;
  // Counted from 0, the characters are a, b, x, y, z, c, d, so five from index 1 end with c. The
  // box goes from b at 20 to the end of c at 60; xyz use up three of the five, but their place at
  // 1000 does not widen it.
  EXPECT_TRUE(line->CalculateTextBBox(r, 1, 5, false));  // b, xyz, c
  EXPECT_EQ(r, zqRect(100, 140, 20, 60));
  EXPECT_FALSE(line->CalculateTextBBox(r, 7, 1, false));
}

// Of "1. ba" from the right the full stop is the last letter that is stored, and stands beside the number.
TEST(TextLine, ABoxGoesByTheTextAsItIsRead) {
  TextPage page;
  zqTextLine* line = AddLine(page);
  const zqTextRun* number = page.Add("1", 0, "", false, line);
  zqTextRun* text = page.Add("ba .", 100, "", false, line);
  text->m_reversedChars = true;
  // Add put b at 100 and the full stop at 160. Turned round, the full stop stands at 100 to 120
  // beside the number and b at 160 to 180.
  std::reverse(text->m_charRects.get(), text->m_charRects.get() + text->m_text.length());
  ASSERT_EQ(LineText(*line), "1. ba");
  zqRect label;
  EXPECT_TRUE(line->CalculateTextBBox(label, 0, 2, false));
  EXPECT_EQ(label.left, number->m_visRect.left);
  EXPECT_EQ(label.right, text->m_charRects[3].right);
  EXPECT_LT(label.right, text->m_charRects[0].left);
}

TEST(TextLine, SizesFontsAndColours) {
  const struct {
    const char* text;
    float sizes[3];
    float average;  // in points
  } cases[] = {{"AB", {10, 10, 14}, 14}, {"AB", {10, 30, 0}, 20}, {"ab", {10, 10, 13}, 11}};
  // The last two rows are plain means, (10 + 30) / 2 and (10 + 10 + 13) / 3. The first gives its
  // largest size, 14, where the mean would be 11.33. A size of 0 adds no run.
  for (const auto& c : cases) {
    TextPage page;
    zqTextLine* line = AddLine(page);
    for (const float size : c.sizes) {
      if (size > 0) page.Add(c.text, 0, "", false, line)->m_vSize = size;
    }
    EXPECT_NEAR(line->AverageScaleY(), c.average * 8.333333, 0.01);
  }

  TextPage page;
  zqTextLine *line = AddLine(page), *other = AddLine(page);
  page.Add("abcdefghij", 0, "", false, line)->m_vSize = 12;
  page.Add("abcdefghijabcdefghijabcdefghij", 0, "", false, line)->m_vSize = 8;
  uint32_t face = 0;
  float size = 0;
  // The size is weighted by characters: (10 * 12 + 30 * 8) / 40 = 9.
  EXPECT_EQ(line->ConsistentFont(1, &face, &size), 1);
  EXPECT_EQ(size, 9);
  EXPECT_TRUE(line->ColorDiffersFrom(other));
  EXPECT_TRUE(line->FontDiffersFrom(other, false));
  zqTextRun* run = page.Add("ABC", 0, "", false, other);
  // 12 is the size of the first run of line, whose weighted size is 9. That is close enough with
  // false as the second argument, but not with true; 13 differs even with false.
  run->m_vSize = 12;
  EXPECT_FALSE(line->FontDiffersFrom(other, false));
  EXPECT_TRUE(line->FontDiffersFrom(other, true));
  run->m_vSize = 13;
  EXPECT_TRUE(line->FontDiffersFrom(other, false));
}

TEST(Descriptions, APageShowsEachLineWithItsRuns) {
  TextPage page;
  zqTextLine* line = AddLine(page);
  line->SetRect({100, 140, 0, 100}, zqPathBoth);
  page.Add("ab", 0, "", false, line)->AppendSpace(true);
  page.Add("cd", 60, "", false, line);
  AddLine(page);
  const uint32_t first = line->m_serial;
  zqTmpStr<char> text;
  zqTmpStr<wchar_t> wide;
  for (zqCSO* object = line; object; object = object->Next()) {
    object->WritePageStructure(text, wide, zqAllTypes, false, 4, 1);
  }
  // Serials rise by one in the order of creation: line, ab, cd, second line. Counting from the
  // first one keeps the test independent of where the numbering starts.
  const auto number = [first](uint32_t n) { return "<" + std::to_string(first + n) + ">"; };
  EXPECT_EQ(std::string(text), "    " + number(0) + " TextLine   B:0   O:0  WM:LrTb  [100 140 0 100] ==> " +
                                   number(1) + "ab " + number(2) + "cd\r\n    " + number(3) +
                                   " TextLine   B:0   O:<unknown>  WM:<unknown>  [invalid rect] ==> \r\n");
  EXPECT_EQ(wide.length(), text.length());

  text.Clear();
  // With true as the fourth argument the text alone is written, and the empty line still gives its
  // line break.
  page.page->WritePageStructure(text, wide, zqAllTypes, true, 0, 0);
  EXPECT_EQ(std::string(text), "ab cd\r\n\r\n");
}

TEST(Descriptions, ARecordIsCutToItsLength) {
  TextPage page;
  auto* store = new zqPgPtrArray;
  store->Add(nullptr);
  store->Add(new zqPGData);
  // The array is handed over as owned, so the test must not delete it.
  page.Session().m_process.m_keeper.Set(zqProcessSession::GlobalKeeperIndex(zqKeeperDoc), "ParagraphData",
                                        store, zqOwned);
  zqPGData& record = **store->GetPtr(1);
  const auto describe = [&page](int32_t index, int32_t maxLen) {
    zqTmpStr<char> text;
    zqTmpStr<wchar_t> wide;
    // Index 0 holds a null entry and index 2 lies behind the end; both give false and no text.
    EXPECT_EQ(page.page->GetParagraphString(text, wide, index, maxLen, true), index == 1);
    return std::string(text);
  };
  const std::string longText(60, 'x');
  record.m_text = longText.c_str();
  // The mark counts towards the limit: 36 letters and the 4 characters of " ..." make 40.
  EXPECT_EQ(describe(1, 40), longText.substr(0, 36) + " ...");
  record.m_text = "short";
  EXPECT_EQ(describe(1, 40), "short");
  record.m_rect = {1, 2, 3, 4};
  EXPECT_EQ(describe(1, 0).substr(0, 20), "[1 2 3 4]   R:1   P:");
  EXPECT_EQ(describe(0, 0), "");
  EXPECT_EQ(describe(2, 0), "");
}

TEST(Descriptions, TheFontOfMostCharacters) {
  TextPage page;
  zqFontData font;
  font.count = 7;
  // Without runs the call fails and leaves the struct as it was, which the 7 shows.
  EXPECT_FALSE(page.page->GetDominantFont(&font));
  EXPECT_EQ(font.count, 7u);
  page.Add("abcdefghij", 0);
  for (int32_t i = 0; i < 2; ++i) page.Add("abcdef", 0)->m_fontIndex = 3;
  ASSERT_TRUE(page.page->GetDominantFont(&font));
  EXPECT_EQ(font.fontIndex, 3);
  // Twelve letters of index 3 beat ten of the other. The page has 22 characters, so 54 is a
  // weighted count and not a length.
  EXPECT_EQ(font.count, 54u);
  EXPECT_EQ(font.faceCount, 54u);
  zqTextRun& larger = *page.Add("abcdef", 0);
  larger.m_fontIndex = 3;
  larger.m_vSize = 99;
  ASSERT_TRUE(page.page->GetDominantFont(&font));
  // The same font in another size splits the counts: the one for the face grows to 64, while the
  // one for the dominant size falls to 42.
  EXPECT_EQ(font.count, 42u);
  EXPECT_EQ(font.faceCount, 64u);
  EXPECT_EQ(std::string(font.name), "Times");
}

}  // namespace
