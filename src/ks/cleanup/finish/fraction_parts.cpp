#include "ks/cleanup/finish/fraction_parts.h"

#include <algorithm>
#include <string>

#include "foundation/letter_case.h"
#include "ks/common/drawn_signs.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "model/page.h"
#include "model/page_element.h"
#include "model/text_run.h"

namespace {

/// The runs that are read next to the bar, on one side, and stand over it or under it. They end before the
/// bar of a longer fraction that this one is a part of.
std::vector<zqTextRun*> PartAt(const std::vector<zqTextRun*>& runs, size_t bar, bool isBelow) {
  const zqTextRun& letter = *runs[bar];
  const zqRect& place = letter.m_visRect;
  std::vector<zqTextRun*> part;
  for (size_t i = isBelow ? bar + 1 : bar - 1; i < runs.size(); isBelow ? ++i : --i) {
    zqTextRun* const run = runs[i];
    const zqPoint middle = run->m_visRect.Center();
    const bool isLongerBar =
        View(run->m_unicode) == View(letter.m_unicode) && run->m_visRect.Width() >= place.Width();
    if (run->m_formula != letter.m_formula || !place.XProj().IsValInside(middle.x) ||
        (middle.y > place.Center().y) != isBelow || isLongerBar)
      break;
    part.push_back(run);
  }
  if (!isBelow) std::ranges::reverse(part);
  return part;
}

std::wstring TextWithoutExponents(const std::vector<zqTextRun*>& part) {
  int32_t em = 0;
  for (const zqTextRun* run : part) em = std::max(em, EmOf(*run));
  std::wstring text;
  for (const zqTextRun* run : part)
    if (!zqIsScriptSize(EmOf(*run), em)) text += View(run->m_unicode);
  std::erase_if(text, IsWideBlank);
  return text;
}

/// What a run begins or ends with on the page.
zqTextRun* PieceAt(zqTextRun& run, bool end) {
  const uint32_t count = run.NumCompressed();
  return count == 0 ? &run : run.GetCompressedRun(end ? count - 1 : 0);
}

}  // namespace

bool NeedsBrackets(std::wstring_view part, bool isBelow) {
  constexpr std::wstring_view kSums = L"+\u00B1\u2212\u2213", kProducts = L"*\u00B7\u00D7\u2217\u22C5";
  constexpr std::wstring_view kOpening = L"([{", kClosing = L")]}";
  const bool hasWords = HasLongWord(part);  // whose hyphens are no signs, and which are no factors
  int32_t depth = 0;
  wchar_t before = 0;
  bool isFactorOpen = false;  // the bracket stands behind a letter
  for (const wchar_t c : part) {
    const bool opens = IsOneOf(c, kOpening), closes = IsOneOf(c, kClosing);
    const bool isFirst = before == 0 || IsOneOf(before, kOpening);
    const bool isSum = !isFirst && (IsOneOf(c, kSums) || (!hasWords && IsWideDash(c)));
    if (closes) --depth;
    if (depth == 0 && !closes) {
      if (isSum || (!isFirst && c == kFractionBar) || (isBelow && IsOneOf(c, kProducts))) return true;
      const bool isBehindFactor = (before >= L'0' && before <= L'9') || IsOneOf(before, kClosing);
      if (isBelow && !hasWords && isBehindFactor && (opens || IsLetter(c))) return true;
      if (opens) isFactorOpen = IsLetter(before);
    } else if (isBelow && !hasWords && isFactorOpen && isSum) {
      return true;  // "f(x)" is one factor, and "x(x - 1)" has two
    }
    if (opens) ++depth;
    before = c;
  }
  return false;
}

void BracketParts(zqPage& page, const std::vector<zqTextRun*>& runs, size_t bar) {
  constexpr int32_t kMost = 3;  // at one place: a character that is not seen stands for a few at most
  const auto canTell = [](const zqTextRun* run) {
    return run->m_element != nullptr && (run->m_element->m_flags & VylPDERefuseEdits) == 0;
  };
  for (const bool isBelow : {false, true}) {
    const std::vector<zqTextRun*> part = PartAt(runs, bar, isBelow);
    if (part.empty() || !NeedsBrackets(TextWithoutExponents(part), isBelow)) continue;
    zqTextRun* const first = PieceAt(*part.front(), false);
    zqTextRun* const last = PieceAt(*part.back(), true);
    if (!canTell(first) || !canTell(last)) continue;
    int32_t& before = page.m_untyped[first->m_serial].bracketsBefore;
    int32_t& behind = page.m_untyped[last->m_serial].bracketsBehind;
    if (std::max(before, behind) >= kMost) continue;
    ++before;
    ++behind;
    first->SetModified(true);
    last->SetModified(true);
  }
}
