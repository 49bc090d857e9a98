/*
 * Tests what a text run does to its text, its codes and its geometry: cutting, joining, adding and
 * removing blanks, measuring boxes, and judging whether a neighbour continues the line. The runs
 * come mostly from TextPage::Add, which pairs them with a fake host element, so the tests can
 * compare the model's codes with the host's character counts. Check holds the rules that tie the
 * fields of a run together, and tests call it after edits. The later tests set fields by hand and
 * look at single calculations, such as glyph kinds, letter extents and orientation.
 */
#include <gtest/gtest.h>

#include <random>

#include "foundation/list.h"
#include "foundation/onedset.h"
#include "model/obj_list.h"
#include "tests/model/page_text.h"
#include "text_page.h"

namespace {

std::string Narrow(const zqTmpStr<char>& text) { return static_cast<const char*>(text); }

// Counts are stored as digits, one for each code: "211" stands for 4 characters.
int32_t Sum(const zqTmpStr<char>& counts) {
  int32_t sum = 0;
  for (int32_t i = 0; i < counts.length(); ++i) sum += counts[i] - '0';
  return sum;
}

/// What must agree in every run.
void Check(const zqTextRun& run) {
  const int32_t length = run.m_text.length();
  EXPECT_EQ(run.m_unicode.length(), length);
  // An appended space counts as a trailing blank but is not part of m_text, hence the one added to
  // the length.
  EXPECT_EQ(run.m_leadBlanks + run.m_contentChars + run.m_trailBlanks, length + run.m_appendSpace);
  // The extra entry behind the last letter is part of the array.
  EXPECT_EQ(run.m_numCharRects, length + 1);
  EXPECT_EQ(Sum(run.m_codeByteCounts), run.m_numBytes);
  EXPECT_EQ(run.m_codeTextCounts.length(), run.m_codeByteCounts.length());
  // Removed blanks leave the text at once, while their codes stay until the removal is written
  // back to the host. The codes therefore cover the length plus what was removed.
  int32_t removed = run.m_removedLead + run.m_removedTrail;
  if (run.NumCompressed()) {
    // A joined run keeps the removed blanks in its parts, so they are summed from there and its
    // own two fields are left out. The parts must obey the same rules.
    removed = 0;
    for (uint32_t i = 0; i < run.NumCompressed(); ++i) {
      const zqTextRun& part = *run.GetCompressedRun(i);
      Check(part);
      removed += part.m_removedLead + part.m_removedTrail;
    }
  }
  EXPECT_EQ(Sum(run.m_codeTextCounts), length + removed);
  EXPECT_EQ(Sum(run.m_codeUnicodeCounts), length + removed);
}

TEST(TextRun, ACutCountsTheBlanksThatThePageStillHas) {
  TextPage page;
  zqTextRun *first = page.Add("  ab cd", 0), *second = nullptr;
  // With a number, the blanks go from the text but not from the host: the text is "ab cd", while
  // the host still has 7 characters.
  first->RemovePrecedingSpaces(2);
  ASSERT_TRUE(zqTextRun::SplitRun(3, first, second));
  EXPECT_EQ(Narrow(first->m_text), "ab ");
  EXPECT_EQ(Narrow(second->m_text), "cd");
  // Two removed blanks and "ab " make 5, so the host is cut at 5 although the model was cut at 3.
  EXPECT_EQ(first->m_numBytes, 5);
  EXPECT_EQ(HostTexts::Of(first->m_element->m_element).runs, (std::vector<int32_t>{5, 2}));
  EXPECT_EQ(second->m_partNum, 3);
  EXPECT_EQ(second->m_removedLead, 0);
  EXPECT_EQ(second->m_visRect, zqRect(100, 140, 100, 140));
  // The first baseline has moved to 40, behind the two removed blanks, and the c stands at 100.
  EXPECT_EQ(second->m_baseline.x - first->m_baseline.x, 60);
  Check(*first);
  Check(*second);
  // Written back, the blanks are gone for good, and later cuts fall where the text says.
  ASSERT_TRUE(first->RemovePrecedingSpaces());
  ASSERT_TRUE(zqTextRun::SplitRun(1, first, second));
  // From {5, 2} the removal takes two and leaves {3, 2}; the cut at 1 then gives {1, 2, 2}.
  EXPECT_EQ(HostTexts::Of(first->m_element->m_element).runs, (std::vector<int32_t>{1, 2, 2}));
  Check(*second);
}

// Applies random edits to eight runs and checks after each step that text, codes and host still
// agree. The sequence of the generator is fixed by the standard, and the trace names the seed, so
// a failing case can be run again.
TEST(TextRun, AnyEditsKeepTheTextAndItsCodesTogether) {
  for (uint32_t seed = 0; seed < 60; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    // Gives 0 to n with n included; n must not be negative, or the division would be by zero.
    const auto upTo = [&](int32_t n) {
      return static_cast<int32_t>(random() % static_cast<uint32_t>(n + 1));
    };
    // Edits may add or remove blanks, but the letters must survive in their order, so they are
    // compared without blanks.
    const auto letters = [](std::string text) {
      std::erase(text, ' ');
      return text;
    };
    TextPage page;
    std::string all;
    for (int32_t i = 0; i < 8; ++i) {
      const std::string text = std::string(static_cast<std::size_t>(upTo(2)), ' ') + "fin" +
                               std::string(static_cast<std::size_t>(upTo(2)), ' ') + "word" +
                               std::string(static_cast<std::size_t>(upTo(2)), ' ');
      // "fi" is a single code, so there is one count fewer than letters. Just blanks stand before
      // it, with one code each, so its position in the text is also its position in the counts: "
      // fin word" gets "12111111".
      std::string counts(text.size() - 1, '1');
      counts[text.find("fi")] = '2';
      // The longest text has 13 characters, 260 units, so runs placed 400 apart do not overlap.
      page.Add(text, i * 400, counts);
      all += text;
    }
    for (int32_t step = 0; step < 60 && !HasFailure(); ++step) {
      const std::string before = page.Text();
      auto* run = static_cast<zqTextRun*>(page.page->NthKidOfType(
          zqTypeTextRun, static_cast<uint32_t>(upTo(static_cast<int32_t>(page.page->NumKids()) - 1))));
      zqTextRun* rest = nullptr;
      // Two of the eight numbers cut, which gives cuts twice the share of joins.
      const int32_t operation = upTo(7);
      switch (operation) {
        case 0:
        case 1:
          // Both ends are possible positions as well. The result is not looked at, because a
          // refused cut must keep the rules too.
          zqTextRun::SplitRun(static_cast<uint32_t>(upTo(run->m_text.length())), run, rest);
          break;
        case 2:
          // Asks for 2 to 5 runs, even where fewer follow.
          run->Compress(2 + static_cast<uint32_t>(upTo(3)), nullptr);
          break;
        case 3:
          zqTextRun::Decompress(run, true, false);
          break;
        case 4:
          run->AppendSpace(true);
          break;
        case 5:
          run->RemovePrecedingSpaces(upTo(2));
          break;
        case 6:
          run->RemoveTrailingSpaces(upTo(2));
          break;
        default:
          // Without a number the blanks are taken from the host too, and the codes shrink with
          // them.
          run->RemovePrecedingSpaces();
          run->RemoveTrailingSpaces();
      }
      const std::string after = page.Text();
      // Cutting, joining and taking apart must not change even a blank.
      if (operation < 4) {
        EXPECT_EQ(after, before) << operation;
      }
      EXPECT_EQ(letters(after), letters(all)) << operation;
      int32_t codes = 0;
      for (zqCSO* kid = page.page->FirstKid(); kid; kid = kid->Next()) {
        const auto& each = static_cast<zqTextRun&>(*kid);
        Check(each);
        // A joined run repeats the codes of its parts, so the parts are counted in its place.
        // Adding both would count them twice.
        if (!each.NumCompressed()) codes += each.m_codeTextCounts.length();
        for (uint32_t i = 0; i < each.NumCompressed(); ++i) {
          codes += each.GetCompressedRun(i)->m_codeTextCounts.length();
        }
      }
      EXPECT_EQ(codes, page.HostLength()) << operation;
    }
    // The first seed that fails ends the test, so that its report is not buried under others.
    if (HasFailure()) return;
  }
}

TEST(TextRun, JoiningRefusesWhatIsNoPlainRunAndLosesNothing) {
  TextPage page;
  zqTextRun* first = page.Add("ab", 0);
  first->AppendSpace(true);
  page.Add("cd", 60);
  page.page->Append(new zqTextLine(true));
  page.Add("ef", 200);
  // The third kid is a text line, so joining three gives null and leaves the page as it was.
  // Joining just one run gives the run itself.
  EXPECT_EQ(first->Compress(3, nullptr), nullptr);
  EXPECT_EQ(page.Text(), "ab cdef");
  EXPECT_EQ(first->Compress(1, nullptr), first);

  zqTextRun* whole = first->Compress(2, nullptr);
  ASSERT_NE(whole, nullptr);
  EXPECT_EQ(Narrow(whole->m_text), "ab cd");
  // Index 2 is the appended space, which has no place on the page.
  EXPECT_FALSE(whole->m_charRects[2].IsValid());
  // In "ab cd" index 4 is the d. One part lies before the one that holds it, and there the d has
  // index 1; both variables are changed by the call.
  uint32_t before = 0, index = 4;
  EXPECT_EQ(whole->GetCompressedSplitIndices(before, index), whole->GetCompressedRun(1));
  EXPECT_EQ(before, 1u);
  EXPECT_EQ(index, 1u);
  EXPECT_TRUE(whole->RemovePrecedingSpaces(1));
  // A joined run refuses the call without a number, which would write to the host.
  EXPECT_FALSE(whole->RemovePrecedingSpaces());
  // What was marked on the whole reaches its last part; a cut between two parts frees them.
  whole->ModifyHyphen(true);
  zqTextRun* rest = nullptr;
  // Index 3 is where the second part begins, so no part is cut. The pointer is set back to the
  // first run, and the hyphen marked on the whole is found on "cd".
  ASSERT_TRUE(zqTextRun::SplitRun(3, whole, rest));
  EXPECT_EQ(whole, first);
  EXPECT_EQ(Narrow(rest->m_text), "cd");
  EXPECT_TRUE(rest->m_softHyphen);
  // The two freed runs, the text line and "ef".
  EXPECT_EQ(page.page->NumKids(), 4u);
}

TEST(TextRun, ACutPutsEachPieceOnItsSide) {
  // Letter i of a run that is not backwards spans 1000 + 20 * i to 1020 + 20 * i.
  constexpr int32_t left = 1000, w = TextPage::kWidth;
  const struct {
    const char* name;
    const char* text;
    bool backwards;
    bool atWordGap;
    int32_t at;
    bool done;
    const char *before, *after;
  } cases[] = {
      {"left of the run", "abcd", false, false, left, true, "", "abcd"},
      {"right of the run", "abcd", false, false, left + 4 * w, true, "abcd", ""},
      {"between letters", "abcd", false, false, left + 2 * w, true, "ab", "cd"},
      {"a letter goes where its centre lies", "abcd", false, false, left + w + w / 2 + 1, true, "ab", "cd"},
      {"first letter only touched", "abcd", false, false, left + 2, true, "", "abcd"},
      {"right to left", "abcd", true, false, left + w, true, "d", "abc"},
      {"gap of words", "ab cd ef", false, true, left + 5 * w + 5, true, "ab cd ", "ef"},
      {"gap behind leading blanks", "  ab cd", false, true, left + 4 * w + 5, true, "  ab ", "cd"},
      {"gap from right to left", "ab cd ef", true, true, left + 2 * w + 5, true, "ef", "ab cd "},
      {"no gap there", "ab cd", false, true, left + w, false, "", ""},
  };
  // A letter goes to the side of its centre: at 1031 the b, with its centre at 1030, falls before
  // the cut, while at 1002 the a, with its centre at 1010, stays behind it. In a word gap the
  // blank stays with the text in front of it in storage, so backwards "ab cd ef" cut at 1045 puts
  // "ef" on the left and "ab cd " on the right.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TextPage page;
    zqTextRun* run = page.Add(c.text, left, "", c.backwards);
    zqObjList<zqCSO> toDelete, before, after;
    // Before and after mean left and right on the page, not the order of the text. Where no gap is
    // found, both lists stay empty.
    EXPECT_EQ(run->SplitAmong(c.at, true, c.atWordGap, &toDelete, &before, &after), c.done);
    const auto text = [](const zqObjList<zqCSO>& list) {
      zqTmpStr<char> out;
      for (auto it = list.initIterator(); const zqCSO* object = it++;) object->AppendTextString(out);
      return Narrow(out);
    };
    EXPECT_EQ(text(before), c.before);
    EXPECT_EQ(text(after), c.after);
    // Whatever the side, the pieces stay in the page in the order of the text.
    EXPECT_EQ(page.Text(), c.text);
  }
}

TEST(TextRun, ACutAlongTheLineTearsNoWord) {
  TextPage page;
  zqTextRun* run = page.Add("page", 0);
  run->m_charRects[0].Offset(0, 10);  // the p hangs low
  zqObjList<zqCSO> toDelete, before, after;
  // The p now spans 110 to 150 with its centre at 130, below the cut at 125, and the other letters
  // have theirs at 120, above it. The run still goes to one side as a whole.
  EXPECT_TRUE(run->SplitAmong(125, false, false, &toDelete, &before, &after));
  EXPECT_EQ(before.GetEntry(0), run);
  EXPECT_TRUE(after.isEmpty());
}

TEST(TextRun, GapsAreWhereTheBlanksAreStored) {
  TextPage page;
  zqTextRun* run = page.Add("1 234", 0);  // read from the right: "234 1"
  run->m_reversedChars = true;
  OneDSet gaps;
  ASSERT_TRUE(run->GetSplitRunSet(&gaps, nullptr, true, 0));
  // The stored blank is index 1, at 20 to 40. Looked up in the order of reading it would be index
  // 3, and the gap would start at 60.
  EXPECT_EQ(gaps.GetSegm(0).start, 20);
}

TEST(TextRun, BlanksWidenABoxButHaveNoneOfTheirOwn) {
  TextPage page;
  zqTextRun* run = page.Add(" a", 0);  // the letter stands at 20 to 40
  // A box with known values shows that a range of blanks alone returns true and leaves it
  // untouched.
  zqRect r(0, 10, 0, 10);
  EXPECT_TRUE(run->CalculateTextBBox(r, 0, 1, false));
  EXPECT_EQ(r, zqRect(0, 10, 0, 10));
  r = zqRect();
  EXPECT_TRUE(run->CalculateTextBBox(r, 0, 2, false));
  // Together with the letter the blank does count: the left edge is 0 and not 20.
  EXPECT_EQ(r, zqRect(100, 140, 0, 40));
  r = zqRect();
  // A start behind the last character gives false, and the box becomes that of the whole run.
  EXPECT_FALSE(run->CalculateTextBBox(r, 2, 0, false));
  EXPECT_EQ(r, run->m_visRect);
}

TEST(TextRun, AnAppendedSpaceIsTheOneTrailingBlank) {
  TextPage page;
  zqTextRun* run = page.Add("ab", 0);
  // Creating the run has left marks of its own; they are cleared so that those of AppendSpace
  // stand alone.
  page.Session().m_process.ClearModifyData();
  EXPECT_TRUE(run->AppendSpace(true));
  EXPECT_TRUE(run->NeedToSynchronize());
  EXPECT_EQ(page.Session().m_process.GetModifyData(zqModifyChanged), uint32_t{zqTypeTextRun});
  EXPECT_EQ(page.Text(), "ab ");
  zqTextRun* rest = nullptr;
  // The appended space goes with the second piece, so the text does not change.
  ASSERT_TRUE(zqTextRun::SplitRun(1, run, rest));
  EXPECT_EQ(page.Text(), "ab ");
  // Five are asked for and one is there. It was never in the host, so nothing is noted as removed.
  EXPECT_TRUE(rest->RemoveTrailingSpaces(5));
  EXPECT_EQ(page.Text(), "ab");
  EXPECT_EQ(rest->m_removedTrail, 0);
  // This run ends with a blank of its own, and a second one is refused.
  EXPECT_FALSE(page.Add("c ", 200)->AppendSpace(true));
}

TEST(TextRun, NeighboursThatContinueALine) {
  const struct {
    const char* name;
    const char *first, *second;
    int32_t gap, drop;
    int32_t letterGap;  // what the font leaves between letters, in 1/10000 of its size
    bool allowSpace, joins, needsSpace;
  } cases[] = {
      // the runs are 40 units high, and may stand half of that apart
      {"close", "ab", "cd", 20, 0, 0, false, true, true},
      {"too far", "ab", "cd", 21, 0, 0, false, false, true},
      {"one space apart", "ab", "cd", 40, 0, 0, true, true, true},
      {"no space needed", "ab", "cd", 8, 0, 0, false, true, false},
      {"a little more", "ab", "cd", 9, 0, 0, false, true, true},
      {"letters set wide", "ab", "cd", 28, 0, 20000, false, true, false},
      {"another line", "ab", "cd", 0, 60, 0, false, false, false},
      {"leaders", "a", "...", 60, 0, 0, false, false, true},
      {"leaders both", "..", "...", 60, 0, 0, false, true, true},
      {"leaders too far", "..", "...", 81, 0, 0, false, false, true},
      {"a hyphen, flat as it is", "ab", "-", 8, 0, 0, false, true, false},
      {"a hyphen over the text", "ab", "-", -14, 0, 0, false, false, false},
      {"a letter of a narrow face", "ab", "i", 0, 0, 0, false, true, false},
      {"a bar between texts", "ab", "|", 8, 0, 0, false, false, false},
      {"dots closer than they are wide", "\xB7", "\xB7", -14, 0, 0, false, true, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TextPage page;
    // The cached font is changed in place, and both runs share it. The session is new for each
    // case, so the value does not carry over.
    page.Session().m_doc.CheckFontCache(1)->averageSpacing = c.letterGap;
    zqTextRun* a = page.Add(c.first, 0);
    // "ab" ends at 40, so a gap of 20 puts the second run at 60. A negative gap makes them
    // overlap.
    zqTextRun* b = page.Add(c.second, a->m_visRect.right + c.gap);
    // The drop moves box and baseline by the same amount, as on a lower line.
    b->m_visRect.Offset(0, c.drop);
    b->m_baseline.y += c.drop;
    if (std::string_view(c.second).find_first_of("i|") == 0) b->m_visRect.right = b->m_visRect.left + 4;
    const bool isFlat = *c.second == '-' || *c.second == '\xB7';
    // Shrinks the box from 40 units of height to the 6 of a dash or dot, 110 to 116 when nothing
    // is dropped. The height can then no longer stand for the size of the font.
    if (isFlat) {
      b->m_visRect.top = b->m_baseline.y - 20;
      b->m_visRect.bottom = b->m_baseline.y - 14;
    }
    EXPECT_EQ(a->ShouldCombineInTextLine(*b, false, false, c.allowSpace, false, isFlat), c.joins);
    EXPECT_EQ(a->ShouldNeedSpace(*b, 1), c.needsSpace);
  }
}

// The rows of a matrix overlap with it, but stand on lines of their own.
TEST(TextRun, ATallBracketContinuesTheLineOfItsMiddle) {
  for (const int32_t raised : {0, 25, -25}) {
    TextPage page;
    zqTextRun* const bracket = page.Add("[", 0);
    zqTextRun* const behind = page.Add("1", bracket->m_visRect.right + 8);
    bracket->m_vSize = behind->m_vSize = 4.8f;  // 40 units
    bracket->m_visRect.top -= 50;
    bracket->m_visRect.bottom += 50;
    // The bracket reaches from 50 to 190. Raised by 25 either way, the neighbour spans 75 to 115
    // or 125 to 165 and lies fully inside it, so overlap alone must not join them.
    behind->m_visRect.Offset(0, -raised);
    behind->m_baseline.y -= raised;
    EXPECT_EQ(bracket->ShouldCombineInTextLine(*behind, false, false, true, false, true), raised == 0)
        << raised;
  }
}

TEST(TextRun, KindsOfCharacters) {
  const struct {
    const wchar_t* unicode;
    const char* narrow;
    uint32_t kinds;
  } cases[] = {
      {L"Page 7", "Page 7", zqGlyphLetter | zqGlyphDigit},
      {L"\u2013", "\x96", zqGlyphPunct},
      {L"\u65E5\u2013", "?-", zqGlyphIdeograph},  // the dash alone does not make it Latin
      {L"\u3042\uAC00", "??", zqGlyphKana | zqGlyphHangul},
      {L"\u05D0\u0E01", "??", zqGlyphRightToLeft | zqGlyphIndic},
      {L"\u2200\u00E9", "?\xE9", zqGlyphSymbol | zqGlyphLetter | zqGlyphPunct},
      {L"\u20AC", "\x80", zqGlyphOther},
  };
  TextPage page;
  for (const auto& c : cases) {
    zqTextRun* run = page.Add("x", 0);
    // The strings are replaced without new rectangles, so these runs serve for their kinds alone.
    // Within a row both forms have the same length, with ? where the narrow one has no letter.
    run->m_unicode = c.unicode;
    run->m_text = c.narrow;
    EXPECT_EQ(run->CalculateGlyphTypes(), c.kinds) << c.narrow;
  }
}

TEST(TextRun, LettersAreFittedToTheirShapes) {
  TextPage page;
  zqTextRun* run = page.Add("xg\"\xCD\xD0\xB4", 0);
  run->m_unicode = L"xg\"\u00CD\u00D0\u2032";
  run->m_vScale = 12;  // 100 units
  auto& font = *page.Session().m_doc.CheckFontCache(1);
  // The font's values are thousandths of its size: at 100 units, 1000 and -200 give 100 and -20.
  font.host.top = 1000;
  font.host.bottom = -200;
  float ascent = 0, descent = 0;
  run->GetCharacterExtents(&ascent, &descent, true);
  EXPECT_NEAR(ascent, 100, 0.01);
  EXPECT_NEAR(descent, -20, 0.01);
  EXPECT_EQ(run->m_charRects[0], zqRect(78, 130, 0, 20));    // up to about half the ascent
  EXPECT_EQ(run->m_charRects[1], zqRect(78, 149, 20, 40));   // and down to the descender
  EXPECT_EQ(run->m_charRects[2], zqRect(53, 78, 40, 60));    // a quotation mark hangs at the top
  EXPECT_EQ(run->m_charRects[3], zqRect(35, 130, 60, 80));   // an accent stands above the capital
  EXPECT_EQ(run->m_charRects[4], zqRect(53, 130, 80, 100));  // without one
  EXPECT_EQ(run->m_charRects[5],
            zqRect(53, 130, 100, 120));  // the prime of a formula stands on its own baseline

  // A font that has its origin at the top of the letters: the baseline moves down to where they stand.
  font.host.top = 700;
  // Taken as they are, the values would give 70 and -150. The capital height of 70 is added to
  // both, which makes 140 and -80, and the baseline goes from 130 to 200.
  font.host.bottom = -1500;
  font.host.capHeight = 700;
  run->GetCharacterExtents(&ascent, &descent, true);
  EXPECT_NEAR(ascent, 140, 0.01);
  EXPECT_NEAR(descent, -80, 0.01);
  EXPECT_EQ(run->m_baseline.y, 200);

  // Fonts with a few signs that are several lines high: the letters are no higher for them.
  font.host.ascent = 880;
  // The font object is the same throughout, so values set earlier still apply; the capital height
  // of 700 counts here too. In both rows 880 and -220 decide, and not top and bottom.
  font.host.descent = -220;
  for (const auto& [top, bottom] : {std::pair(3100, -2500), std::pair(1809, -1049)}) {
    font.host.top = top;
    font.host.bottom = bottom;
    run->GetCharacterExtents(&ascent, &descent, false);
    EXPECT_NEAR(ascent, 88, 0.01) << top;
    EXPECT_NEAR(descent, -22, 0.01) << top;
  }
  // Those of a text font may hang down by three lines. A font without capitals, or without accents over them,
  // has nothing but such signs.
  font.host.ascent = 700;
  font.host.descent = -230;
  font.host.bottom = -2960;
  // In the first row ascent and descent decide. Without a capital height, top and bottom do,
  // giving 110 and -296. In the last row the capital height of 66 is added to both: 74 + 66 = 140
  // and -296 + 66 = -230.
  for (const auto& [top, capHeight, high, low] :
       {std::tuple(1100, 700, 70, -23), std::tuple(1100, 0, 110, -296), std::tuple(740, 660, 140, -230)}) {
    font.host.top = top;
    font.host.capHeight = capHeight;
    run->GetCharacterExtents(&ascent, &descent, false);
    EXPECT_NEAR(ascent, high, 0.01) << top << " " << capHeight;
    EXPECT_NEAR(descent, low, 0.01) << top << " " << capHeight;
  }
  // One with a few signs that hang down, whatever it says of its letters.
  font.host.top = 800;
  font.host.bottom = font.host.descent = -960;
  // The top of 800 gives 80, but -960 is not taken for the letters although both fields say so.
  run->GetCharacterExtents(&ascent, &descent, false);
  EXPECT_NEAR(ascent, 80, 0.01);
  EXPECT_NEAR(descent, -20, 0.01);
  run->m_fontId = 0;
  run->GetCharacterExtents(&ascent, &descent, true);
  EXPECT_EQ(ascent, 0);
}

TEST(TextRun, DirectionComesFromTheAngle) {
  const struct {
    double degrees;
    zqOrientation exact, nearest;
  } cases[] = {{0.4, zqOrientUpright, zqOrientUpright}, {89.6, zqOrientCCW, zqOrientCCW},
               {89.4, zqOrientOther, zqOrientCCW},      {30, zqOrientOther, zqOrientUpright},
               {-179.8, zqOrient180, zqOrient180},      {-91, zqOrientOther, zqOrientCW}};
  TextPage page;
  for (const auto& c : cases) {
    zqTextRun* run = page.Add("a", 0);
    // An orientation that is already known would hide the angle, so both kinds are set to unknown
    // first.
    run->SetOrientation(zqOrientUnknown, false);
    run->SetOrientation(zqOrientUnknown, true);
    // The angle is in radians, and positive ones turn counterclockwise. The exact answer allows
    // 0.4 degrees of deviation but not 0.6; the nearest one goes to the closest quarter turn, so
    // 30 is upright.
    run->m_angle = static_cast<float>(c.degrees * 3.14159265358979 / 180);
    EXPECT_EQ(run->Orientation(false), c.exact) << c.degrees;
    EXPECT_EQ(run->Orientation(true), c.nearest) << c.degrees;
  }
}

// Its letters have no narrow form, but where a word begins counts: a bullet may stand there.
TEST(TextRun, ABlankBeforeAWordFromTheRightIsReadBeforeIt) {
  const TestPage page("Page\n  TextRun \"\u0632 \" y1000..1070 x600..650 reversed @run\n");
  zqTmpStr<char> text;
  page.Get<zqTextRun>("run").GetTextString(text);
  // The letter is stored first and the blank second; read from the right, the blank comes out in
  // front. The letter has no narrow form, so its own character is not compared.
  EXPECT_EQ(text[0], ' ');
}

}  // namespace
