/*
 * Checks that ReadFromRight turns text stored in the order it is drawn into the order it is read.
 * Letters written from the right are reversed and Arabic shapes become plain letters.
 */
#include "foundation/drawn_text.h"

#include <gtest/gtest.h>

namespace {

TEST(DrawnText, IsReadFromTheRight) {
  const struct {
    const char* what;
    // Numbers and Latin words keep their inner order and only change places as whole runs, so "20
    // 10" behind a Hebrew word is read as 10, then 20.
    const wchar_t *drawn, *read;
  } cases[] = {
      {"Hebrew", L"םולש", L"שלום"},
      {"Arabic letters in the shapes that they take", L"\uFEDE\uFEDC\uFEB7", L"شكل"},
      {"the last shapes of the table", L"\uFEF1\uFE80\uFEEF\uFEF4", L"يىءي"},
      {"those of Persian, Urdu and Uyghur", L"\uFB50\uFB58\uFBB1\uFBD3\uFBDD\uFBE9\uFBFF",
       L"\u06CC\u0649\u0677\u06AD\u06D3\u067E\u0671"},
      {"numbers and words from the left", L"Windows 2.10 םע 12", L"12 עם Windows 2.10"},
      {"two numbers", L"םע 20 10", L"10 20 עם"},
      {"a sign behind the last letter", L".ףוס", L"סוף."},
      {"a label, whose bracket is drawn as its mirror", L"(12", L"12)"},
      {"a bracket among letters, which is stored as it is meant", L"(ףוס)", L")סוף("},
      {"a blank", L" ", L" "},
      {"nothing", L"", L""},
  };
  for (const auto& c : cases) EXPECT_EQ(ReadFromRight(c.drawn), c.read) << c.what;
}

}  // namespace
