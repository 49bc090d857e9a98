/*
 * Finds, judges and moves the runs that make up formulas. PageRuns files the upright runs of a
 * page by where they are drawn, and notes which of them are signs of roots while it takes their
 * bars out of the list of rules. The functions after it tell from characters, sizes and baselines
 * what a run or line is. Gatherer moves runs into one line and remembers the lines they leave,
 * which Finish() must bring up to date after the last move. What they share is m_formula: once it
 * is valid, the run has its place as a part, and the measuring of letters passes it over.
 */
#include "ks/text/formulas/formula_runs.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

#include "foundation/letter_case.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace formulas {
namespace {

// The sign must be alone in its run: "√2" in one run is none.
bool IsRoot(const zqTextRun& run) { return Trimmed(run.m_unicode) == L"\u221A"; }

/// Whether a run can be the point of an arrow: one sign, and none of writing.
bool IsPoint(const zqTextRun& run) {
  constexpr std::wstring_view kWriting = L",.;:?!)]}/";
  // A run of several signs is given a comma, which is in kWriting, and so fails.
  const wchar_t sign = run.m_contentChars == 1 ? run.m_unicode[run.m_leadBlanks] : L',';
  return kWriting.find(sign) == kWriting.npos;
}

/// Whether a letter beside a sum tells the size of its formula, as the index of one before it does not, nor
/// an upper limit, whose baseline is above the middle.
bool IsSummand(const zqTextRun& sum, zqTextRun& letter) {
  // Since y grows downwards, a baseline beyond the middle is a lower one. The letter also fails
  // when its own line has letters so much larger that it is script to them.
  return IsBesideMiddle(sum, letter) && letter.BaseLine(false) > sum.m_visRect.Center().y &&
         std::ranges::none_of(zqRunsOf(*LineOf(letter)), [&](zqTextRun* run) {
           return HasLetters(run) && zqIsScriptSize(EmOf(letter), EmOf(*run));
         });
}

}  // namespace

// Null when the run stands in no line. PageRuns keeps no such runs, so what it finds can be asked
// for its line without a check.
zqTextLine* LineOf(zqTextRun& run) { return static_cast<zqTextLine*>(run.GetMy(zqTypeTextLine)); }

// --- The runs of a page

PageRuns::PageRuns(zqCSO& page) {
  // Runs are filed under the place they are drawn at, not under m_formula, so noting a place later
  // does not upset the index.
  for (zqTextRun* run : zqRunsOf(page, zqTypeArtifact)) {
    if (IsUpright(*run) && run->m_visRect.IsValid() && LineOf(*run) != nullptr)
      m_runs.Add(run, run->m_visRect);
  }
}

void PageRuns::TakeBarsOfSigns(std::vector<zqRect>& bars) {
  // The copy is needed because erase_if shifts the bars while the test still compares each with
  // all others.
  const std::vector<zqRect> all = bars;
  std::erase_if(bars, [&](const zqRect& bar) { return IsPartOfSign(bar, all); });
}

/// Whether the bar of a root is another one, farther up: a fraction that fills the root begins at its sign,
/// too. That of the root in the line above has a sign of its own.
bool PageRuns::HasBarAbove(const zqTextRun& sign, const zqRect& bar, const std::vector<zqRect>& bars) const {
  if (!IsRoot(sign)) return false;
  const int32_t em = EmOf(sign);
  return std::ranges::any_of(bars, [&](const zqRect& other) {
    // With an em of 100 and a bar at 500, the other one must end between 200 and 499. This also
    // rules out the bar itself. It must begin at the same left edge and reach at least as far
    // right.
    if (other.bottom >= bar.top || bar.top - other.bottom > 3 * em ||
        std::abs(other.left - bar.left) > kTouching || other.right + kTouching < bar.right)
      return false;
    // The order is top, bottom, left, right: half an em before the bar, from the upper bar down to
    // this one.
    const std::vector<zqTextRun*> before = Near(zqRect(other.top, bar.top, bar.left - em / 2, bar.left));
    return std::ranges::none_of(before, [&](const zqTextRun* run) { return run != &sign && IsRoot(*run); });
  });
}

/// Notes the signs of roots on the way.
bool PageRuns::IsPartOfSign(const zqRect& bar, const std::vector<zqRect>& bars) {
  const zqRect around = Inflated(bar, kTouching, kTouching);
  bool found = false;
  for (const zqTextRun* run : Near(around)) {
    const zqRect& r = run->m_visRect;
    const bool isRoot =
        std::abs(int64_t{r.right} - bar.left) <= kTouching && !Relates(*run) && !HasBarAbove(*run, bar, bars);
    // The sign hangs from its bar: with the bar at 500 and a height of 120, it gets 500 to 620,
    // wherever its own box lies. When several bars touch one sign, the last in the list counts.
    if (isRoot) m_roots[run] = {bar.top, bar.top + r.Height(), r.left, r.right};
    // The loop goes on after a hit, so that signs of roots found later are still noted.
    found |= isRoot || (std::abs(int64_t{r.left} - bar.right) <= kTouching && IsPoint(*run));
  }
  return found;
}

std::vector<std::pair<zqTextRun*, zqTextRun*>> PageRuns::Roots() const {
  std::vector<std::pair<zqTextRun*, zqTextRun*>> roots;
  for (zqTextRun* run : m_runs.All()) {
    const auto root = m_roots.find(run);
    // Any run that ends where a bar begins may have been noted, unless it relates two sides. Only
    // real signs of roots are joined.
    if (root == m_roots.end() || !IsRoot(*run)) continue;
    const zqRect& place = root->second;
    const int32_t em = EmOf(*run);
    zqTextRun* first = nullptr;
    // What follows must begin within a quarter of an em of the sign's right edge, with its
    // baseline at most 1.1 em below the bar: down to 610 for a bar at 500 and an em of 100. The
    // largest letters win over an index, and the first of equals stays.
    for (zqTextRun* other : Near(zqRect(place.top, place.bottom, place.right, place.right + em)))
      if (other != run && 4 * std::abs(other->m_visRect.left - place.right) <= em &&
          10 * (other->m_baseline.y - place.top) <= 11 * em &&  // the next line is further down
          (first == nullptr || EmOf(*other) > EmOf(*first)))
        first = other;
    if (first != nullptr) roots.emplace_back(run, first);
  }
  return roots;
}

// A place noted by an earlier step goes before that of a root, and both before the box as drawn.
zqRect PageRuns::PlaceOf(const zqTextRun& run) const {
  if (run.m_formula.IsValid()) return run.m_formula;
  const auto root = m_roots.find(&run);
  if (root != m_roots.end()) return root->second;
  zqRect place = run.m_visRect;
  if (const int32_t baseLine = run.m_baseline.y; place.top < baseLine) {
    // Trims tall boxes to one em above the baseline and stretches short ones down to it: 350 to
    // 480 becomes 400 to 500 with a baseline at 500 and an em of 100. A box that lies wholly below
    // its baseline is kept.
    place.top = std::max(place.top, baseLine - EmOf(run));
    place.bottom = std::max(place.bottom, baseLine);
  }
  return place;
}

bool PageRuns::HasBetween(const zqRect& a, const zqRect& b) const {
  return std::ranges::any_of(Near(b.left > a.right ? zqRect(a.top, a.bottom, a.right, b.left) : zqRect()),
                             [&](const zqTextRun* run) {
                               // A run counts by its middle, so one that merely juts into the gap
                               // does not.
                               const int32_t middle = run->m_visRect.Center().x;
                               return a.right <= middle && middle <= b.left;
                             });
}

// --- Signs and letters

bool HasLetters(zqTextRun* run) {
  return run->HasGlyphType(~uint32_t{zqGlyphPunct | zqGlyphSymbol | zqGlyphOther}) ||
         std::ranges::any_of(View(run->m_unicode), [](wchar_t c) {
           // Glyph types may call a run mere symbols although it has letters, so its characters
           // are asked too.
           return c == kMathematical || IsLetter(c) || IsOneOf(c, kQuantitySigns);
         });
}

// Keeps IsPartOfSign() from taking an "=" right before the bar of a fraction for the sign of a
// root.
bool Relates(const zqTextRun& run) {
  const zqTmpStr<wchar_t> text = Trimmed(run.m_unicode);
  return text.length() == 1 && (IsOneOf(text[0], L"=/\u223C") || IsRelation(text[0]) ||
                                (text[0] >= L'\u2190' && text[0] <= L'\u21FF'));
}

// Gives the start and end of each name, the end being one past its last letter. Only whole words
// count, in just this case.
std::vector<std::pair<size_t, size_t>> NamesIn(std::string_view text) {
  constexpr std::string_view kNames[] = {"Pr",  "arg", "argmax", "argmin",   "det",     "ess",
                                         "gcd", "inf", "lim",    "liminf",   "limsup",  "max",
                                         "min", "sup", "plim",   "maximize", "minimize"};
  std::vector<std::pair<size_t, size_t>> names;
  const auto isLetter = [&](size_t i) {
    return i < text.size() && IsOfCharClass(text[i], zqCharUpper | zqCharLower);
  };
  for (size_t at = 0, end = 0; at < text.size(); at = end + 1) {
    for (end = at; isLetter(end);) ++end;
    if (std::ranges::find(kNames, text.substr(at, end - at)) == std::end(kNames)) continue;
    // Names parted by one blank become one: "lim sup" gives 0 to 7. In "max, min" the comma keeps
    // them apart.
    const bool goesOn = !names.empty() && names.back().second + 1 == at && text[at - 1] == ' ';
    if (!goesOn) names.emplace_back(at, end);
    names.back().second = end;
  }
  return names;
}

bool IsName(const zqTextRun& run) {
  constexpr int32_t kLongest = 10;  // letters
  if (run.m_contentChars > kLongest ||
      !IsOfCharClass(run.m_text[run.m_leadBlanks], zqCharUpper | zqCharLower))
    return false;
  const std::vector<std::pair<size_t, size_t>> names = NamesIn(View(run.m_text));
  // The name must fill the run: "lim sup" has 7 of 7 signs, but "lim x" only 3 of 5.
  return names.size() == 1 && std::cmp_equal(names[0].second - names[0].first, run.m_contentChars);
}

bool HasSum(const zqTextRun& run) {
  const auto isOne = [](wchar_t c) {
    return (c >= L'\u220F' && c <= L'\u2211') || (c >= L'\u222B' && c <= L'\u2233') ||
           (c >= L'\u22C0' && c <= L'\u22C3');
  };
  // A union of many sets is a taller sign than that of two, but fonts may call both the same.
  constexpr std::wstring_view kOfTwo = L"\u2227\u2228\u2229\u222A\u228E\u2294\u2295\u2297\u2299";
  // A sign that may also stand between two sets must be alone and higher than 1.1 em: at an em of
  // 100, 111 will do and 110 will not.
  const zqTmpStr<wchar_t> text = Trimmed(run.m_unicode);
  return std::ranges::any_of(View(text), isOne) || (text.length() == 1 && IsOneOf(text[0], kOfTwo) &&
                                                    10 * int64_t{run.m_visRect.Height()} > 11 * EmOf(run));
}

bool HasLimits(const zqTextRun& run) { return HasSum(run) || IsName(run); }

bool IsBesideMiddle(const zqTextRun& sign, zqTextRun& letter) {
  const zqRect &r = letter.m_visRect, &whole = sign.m_visRect;
  // For a sign 300 high, the middles may be up to 100 apart.
  return (r.left >= whole.right || r.right <= whole.left) && letter.BaseLine(false) <= whole.bottom &&
         3 * std::abs(int64_t{r.Center().y} - whole.Center().y) <= whole.Height();
}

// --- Sizes

int32_t LargestEm(zqTextLine& line) {
  int32_t em = 0;
  for (const zqTextRun* run : zqRunsOf(line)) em = std::max(em, EmOf(*run));
  return em;
}

// The size of the letters a sign belongs to; 0 for a sign other than a sum when its line has no
// letters to tell.
int32_t LetterSize(const PageRuns& page, zqTextRun& run) {
  if (HasLetters(&run)) return EmOf(run);
  const bool isSum = HasLimits(run);
  const auto largestOf = [&](const std::vector<zqTextRun*>& others, bool beside) {
    int32_t em = 0;
    for (zqTextRun* other : others)
      if (HasLetters(other) && !other->m_formula.IsValid() && (!beside || IsSummand(run, *other)))
        em = std::max(em, EmOf(*other));
    return em;
  };
  const int32_t besideSum = isSum ? largestOf(page.Near(Inflated(run.m_visRect, EmOf(run), 0)), true) : 0;
  // Its limits may keep all letters away from it. Then those before it in its line tell.
  const int32_t em = besideSum > 0 ? besideSum : largestOf(zqRunsOf(*LineOf(run)), false);
  // Letters beside a sum decide even when they are smaller than its own em. Without them the sum
  // counts at least with its own: 140 against 90 in the line gives 140.
  return isSum ? std::max(em, besideSum > 0 ? 0 : EmOf(run)) : em;
}

int32_t LineSize(const PageRuns& page, zqTextLine& line) {
  const std::vector<zqTextRun*> runs = zqRunsOf(line);
  const auto sum = std::ranges::find_if(runs, [](const zqTextRun* run) { return HasLimits(*run); });
  // The first sum or name in the line decides, so that a large sign does not make its letters look
  // like script.
  return sum != runs.end() ? LetterSize(page, **sum) : LargestEm(line);
}

bool AreOfOneSize(int64_t em, int64_t other) {
  return !zqIsScriptSize(em, other) && !zqIsScriptSize(other, em);
}

bool AreOnOneBaseLine(zqTextRun& run, zqTextRun& other, int32_t em) {
  return 10 * std::abs(int64_t{run.BaseLine(false)} - other.BaseLine(false)) <= em;
}

// --- Lines

std::vector<zqTextLine*> LinesBySize(zqCSO& page) {
  std::vector<std::pair<std::pair<int32_t, int32_t>, zqTextLine*>> sized;
  for (zqTextRun* run : zqRunsOf(page, zqTypeArtifact)) {
    zqTextLine* const line = IsUpright(*run) ? LineOf(*run) : nullptr;
    // Compares with the last line only, which is enough while the runs of a line follow each
    // other.
    if (line != nullptr && (sized.empty() || sized.back().second != line))
      sized.push_back({{LargestEm(*line), line->m_visRect.left}, line});
  }
  // Smallest letters first, and from the left among equals. Finish() deletes lines that have lost
  // all their runs, so pointers from this list may not outlast it.
  std::ranges::stable_sort(sized, {}, [](const auto& entry) { return entry.first; });
  std::vector<zqTextLine*> lines;
  for (const auto& [em, line] : sized) lines.push_back(line);
  return lines;
}

// The last letter of full size when end is true, else the first; null when the line has only parts
// and script.
zqTextRun* LetterAt(const PageRuns& page, zqTextLine& line, bool end) {
  std::vector<zqTextRun*> runs = zqRunsOf(line);
  const int32_t em = LineSize(page, line);
  std::erase_if(
      runs, [=](const zqTextRun* run) { return run->m_formula.IsValid() || zqIsScriptSize(EmOf(*run), em); });
  const auto left = [](const zqTextRun* run) { return run->m_visRect.left; };
  if (runs.empty()) return nullptr;
  return end ? *std::ranges::max_element(runs, {}, left) : *std::ranges::min_element(runs, {}, left);
}

bool HasParts(zqTextLine& line) {
  return std::ranges::any_of(zqRunsOf(line), [](const zqTextRun* run) { return run->m_formula.IsValid(); });
}

bool HasFormula(zqTextLine& line) {
  const auto isSign = [](wchar_t c) {
    return c == kMathematical || IsRelation(c) || (c >= L'\u0300' && c <= L'\u036F') ||
           (c >= L'\u20D0' && c <= L'\u20FF');
  };
  // As the hat over several letters, which is drawn apart from them.
  const auto isAccent = [](const zqTmpStr<wchar_t>& text) {
    return text.length() == 1 && IsOneOf(text[0], L"\u02C6\u02DC");
  };
  return HasParts(line) || std::ranges::any_of(zqRunsOf(line), [&](const zqTextRun* run) {
           return std::ranges::any_of(View(run->m_unicode), isSign) || isAccent(Trimmed(run->m_unicode)) ||
                  HasSum(*run);
         });
}

std::vector<zqTextLine*> FormulasOf(zqCSO& page) {
  std::vector<zqTextLine*> lines = LinesBySize(page);
  std::erase_if(lines, [](zqTextLine* line) { return !HasFormula(*line); });
  return lines;
}

// Noting comes first, because after Append() the run no longer tells which line it left.
bool Gatherer::Take(zqTextRun& run, const zqRect* place) {
  Note(run, place);
  return m_line.Append(&run);
}

// The run shares the place of the part and is read right after it.
bool Gatherer::TakeBehind(zqTextRun& part, zqTextRun& run) {
  Note(run, &part.m_formula);
  return part.InsertAfter(&run);
}

// Notes no line as left, which suits a run that stands in none yet.
bool Gatherer::Add(zqTextRun& run, const zqRect& place) {
  run.m_formula = place;
  return m_line.Append(&run);
}

bool Gatherer::TakeLineOf(zqTextRun& run) {
  return LineOf(run) == &m_line ||
         std::ranges::all_of(zqRunsOf(*LineOf(run)), [&](zqTextRun* other) { return Take(*other); });
}

bool Gatherer::Finish() {
  return std::ranges::all_of(m_changed, [](zqTextLine* line) {
    // An emptied line is deleted; the others are measured anew. The first failure ends the work.
    if (line->NumKids(true) == 0) return zqCSO::Delete(line, false);
    line->CalculateBounds(false, zqDefaultShift);
    if (!line->Reorder()) return false;
    line->GlyphTypes(true);
    line->CalculateBaseLine();
    return true;
  });
}

void Gatherer::Note(zqTextRun& run, const zqRect* place) {
  if (place != nullptr) run.m_formula = *place;
  zqTextLine* const from = LineOf(run);
  // Each line is kept once, or an emptied one would be deleted twice.
  if (std::ranges::find(m_changed, from) == m_changed.end()) m_changed.push_back(from);
}

}  // namespace formulas
