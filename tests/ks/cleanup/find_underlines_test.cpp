/*
 * Checks where zqUnderlineKS cuts a run of text and which parts it marks as decorated. Decorated
 * builds a page with one line and one stroke, registers the stroke as a beam, runs the pass over
 * the region and prints the runs with brackets round the decorated ones. The beam has to be
 * registered before the pass runs.
 */
#include "ks/cleanup/ruling_lines/find_underlines.h"

#include <gtest/gtest.h>

#include "ks/cleanup/ruling_lines/orthogonal_lines.h"
#include "model/graphic.h"
#include "model/region.h"
#include "model/text_line.h"
#include "tests/model/text_page.h"

namespace {

template <class T>
T* Append(zqCSO* parent, T* kid, const zqRect& rect) {
  parent->Append(kid);
  kid->SetRect(rect, zqPathBoth);
  return kid;
}

/// The runs that a text of characters 20 units wide, on the baseline 130, is cut into by a stroke; decorated
/// ones in brackets.
std::string Decorated(const std::string& text, const std::string& counts, const zqRect& stroke,
                      zqBeamType type = zqBeamUnderText) {
  TextPage page;
  const zqRect box(100, 140, 0, TextPage::kWidth * static_cast<int32_t>(text.size()));
  auto* region = Append(page.page, new zqRegion(true), box);
  auto* line = Append(region, new zqTextLine(true), box);
  page.Add(text, 0, counts, false, line);
  line->CalculateBaseLine();
  Append(region, new zqGraphicLine(zqTypeHorizontalLine, true), stroke);
  zqOrthogonalLines::AddBeam(stroke, type);

  EXPECT_TRUE(zqUnderlineKS(0, 0).Process(region));
  std::string runs;
  // The pass may have cut the one run into several siblings, so the line's kids are walked again.
  for (zqCSO* kid = line->FirstKid(); kid != nullptr; kid = kid->Next()) {
    const auto& run = *static_cast<zqTextRun*>(kid);
    const std::string letters = static_cast<const char*>(run.m_text);
    runs += run.m_decoration != zqDecorNone ? "[" + letters + "]" : letters;
  }
  return runs;
}

// At 20 units a letter, "office" reaches from 80 to 200. A stroke from 90 to 190 covers just half
// of its first and last letter. In the row with counts the digits add up to the 15 characters of
// the text, the 3 falling on "ffi".
TEST(FindUnderlines, CutsRunsWhereTheLineEnds) {
  const struct {
    const char* counts;
    zqRect stroke;
    const char* runs;
  } cases[] = {
      {"", {134, 136, 80, 200}, "the [office] door"},
      {"", {134, 136, 90, 190}, "the [office] door"},  // half of a letter is enough
      {"", {134, 136, 91, 189}, "the [office] door"},  // browsers leave out a "g"
      {"", {134, 136, 0, 60}, "[the] office door"},
      {"1111131111111", {134, 136, 80, 140}, "the [office] door"},
      {"", {159, 161, 80, 200}, "the [office] door"},
      {"", {169, 171, 80, 200}, "the office door"},  // too far below
      {"", {130, 151, 80, 200}, "the office door"},  // too thick for the text
  };
  for (const auto& c : cases) EXPECT_EQ(Decorated("the office door", c.counts, c.stroke), c.runs);
}

// Both rules lie at the same height above the text. The one from 0 to 140 begins with the line and
// ends in the midst of "office"; the other spans just that word.
TEST(FindUnderlines, ARuleAboveANoteIsNoOverline) {
  EXPECT_EQ(Decorated("the office door", "", {99, 101, 0, 140}, zqBeamOverText), "the office door");
  EXPECT_EQ(Decorated("the office door", "", {99, 101, 80, 200}, zqBeamOverText), "the [office] door");
}

}  // namespace
