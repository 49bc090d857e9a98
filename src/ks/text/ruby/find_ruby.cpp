#include "ks/text/ruby/find_ruby.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <unordered_set>

#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "ks/text/ruby/japanese_text.h"
#include "ks/text/ruby/line_matrix.h"
#include "ks/text/ruby/ruby_records.h"
#include "model/text_run.h"

namespace {

// The thickest ruby, in engine units: over a line, beside one, and beside one at a greater distance.
constexpr int32_t kTallestRuby = 54, kWidestRuby = 99, kWidestDistantRuby = 34;

struct zqRubyPair {
  zqTextLine* ruby;
  zqTextLine* base;
};

/// How the lengths of segments differ.
struct Variation {
  int64_t meanLength = 0;
  int64_t meanDeviation = 0;  ///< those of a single unit count as none
  int64_t maxDeviation = 0;
};

/// All 0 for fewer than two segments.
Variation GetVariation(const OneDSet& set) {
  Variation v;
  if (set.Count() < 2) return v;
  v.meanLength = set.SumLength() / set.Count();
  for (const zqSegm& s : set) {
    const int64_t deviation = std::abs(segm::WideLength(s) - v.meanLength);
    v.maxDeviation = std::max(v.maxDeviation, deviation);
    if (deviation > 1) v.meanDeviation += deviation;
  }
  v.meanDeviation /= set.Count();
  return v;
}

/// With ruby, rows are unequally thick and stand unequally far apart.
bool MayHoldRuby(const OneDSet& bands, const Variation& rows) {
  constexpr int32_t kEven = 9;  // units
  if (rows.meanDeviation == 1 || (rows.meanDeviation == 0 && 2 * rows.maxDeviation <= rows.meanLength))
    return false;
  OneDSet gaps;
  bands.GetAllGaps(&gaps);
  if (gaps.Count() != 1) return GetVariation(gaps).meanDeviation >= 2;
  const zqSegm first = bands.GetFirstSegm();
  return rows.meanDeviation > kEven || gaps.SumLength() <= segm::WideLength(first);
}

/// Whether the middle of a ruby lies along its base, give or take a unit.
bool MiddleMeets(const zqSegm& ruby, const zqSegm& base) {
  const int64_t middle = segm::LowMiddle(ruby);
  return middle - 1 < base.end && base.start < middle + 1;
}

/// A character of a horizontal line.
struct Letter {
  wchar_t code;
  int64_t left, right;
  bool underRuby;
};

/// Small type may hang over the kana beside its base, but not over other kanji.
bool IsUnder(const zqSegm& ruby, const zqSegm& letter, wchar_t code) {
  const int64_t common = segm::WideLength(segm::Common(ruby, letter)), width = segm::WideLength(letter);
  return IsKanji(code) ? 8 * common > width : 4 * common > 3 * width;
}

std::vector<Letter> LettersOf(zqTextLine& line, const zqRect& ruby) {
  std::vector<Letter> letters;
  for (zqTextRun* run : zqRunsOf(line)) {
    for (int32_t i = 0; i < run->m_unicode.length(); ++i) {
      const wchar_t code = run->m_unicode[i];
      zqRect box;
      if (code == L' ' || !run->CalculateTextBBox(box, i, 1, false) || !box.IsValid()) continue;
      letters.push_back({code, box.left, box.right, IsUnder(ruby.XProj(), box.XProj(), code)});
    }
  }
  return letters;
}

/// Whether a text can be how the words below it are read: in kana, as many letters or more, and centred over
/// them. A label that asks for such a text is none.
bool MaySpell(const zqTextLine& ruby, zqTextLine& base) {
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(ruby));
  if (!(IsAllHiragana(text) || IsAllKatagana(text)) || View(text) == L"ふりがな" || View(text) == L"フリガナ")
    return false;
  const std::vector<Letter> letters = LettersOf(base, ruby.m_visRect);
  const auto isUnder = [](const Letter& letter) { return letter.underRuby; };
  const auto isKanji = [](const Letter& letter) { return IsKanji(letter.code); };
  auto first = std::ranges::find_if(letters, isUnder), end = std::find_if_not(first, letters.end(), isUnder);
  if (std::none_of(first, end, isKanji)) return false;
  // Nobody is told how half a word is read.
  while (first != letters.begin() && isKanji(*first) && isKanji(first[-1])) --first;
  while (end != letters.end() && isKanji(end[-1]) && isKanji(*end)) ++end;
  const int64_t aside = first->left + end[-1].right - ruby.m_visRect.left - ruby.m_visRect.right;
  return end - first <= text.length() && 2 * std::abs(aside) <= first->right - first->left;
}

/// Whether a text stands right above another that is twice as large. The boxes of some fonts are much lower
/// than their letters, and then seem far apart.
bool IsRightAbove(zqTextLine& ruby, zqTextLine& base) {
  constexpr double kAscent = 0.88, kDescent = 0.12;  // of Japanese letters, in ems
  const std::vector<zqTextRun*> small = zqRunsOf(ruby), large = zqRunsOf(base);
  if (small.empty() || large.empty()) return false;
  const double em = EmOf(*small.front()), baseEm = EmOf(*large.front());
  const double gap = double{base.BaseLine(true)} - kAscent * baseEm - (ruby.BaseLine(true) + kDescent * em);
  return 2 * em <= baseEm + 2 && gap <= em;
}

/// Close above a line of about twice its height, into which it reaches by less than a third.
bool StandsOver(zqTextLine& rubyLine, zqTextLine& baseLine) {
  constexpr int32_t kSlack = 8;  // units
  const zqRect &ruby = rubyLine.m_visRect, &base = baseLine.m_visRect;
  const int64_t height = ruby.Height(), gap = int64_t{base.top} - ruby.bottom;
  return ruby.top < base.top && height <= kTallestRuby &&
         (gap <= height + 2 || (IsRightAbove(rubyLine, baseLine) && MaySpell(rubyLine, baseLine))) &&
         base.Height() > 2 * height - kSlack && base.left < ruby.right &&
         base.right > segm::LowMiddle(ruby.XProj()) &&
         (gap > 0 || (MiddleMeets(ruby.XProj(), base.XProj()) && -3 * gap < height));
}

/// The same to the right of a vertical line.
bool StandsBeside(const zqRect& ruby, const zqRect& base) {
  constexpr int32_t kGapSlack = 20, kWidthSlack = 5;  // units
  const int64_t width = ruby.Width(), gap = int64_t{ruby.left} - base.right;
  const bool close = (width <= kWidestRuby && gap < width) ||
                     (width <= kWidestDistantRuby && gap < int64_t{base.Width()} + kGapSlack &&
                      ruby.Height() < base.Height());
  return ruby.right > base.left && close && base.Width() > 2 * width - kWidthSlack &&
         ruby.top < base.bottom && ruby.bottom > base.top && MiddleMeets(ruby.YProj(), base.YProj()) &&
         -3 * gap < width;
}

/// The line of the next row that this one is the ruby of; null when it is none.
zqTextLine* CheckWithBaseText(const zqLineMatrix& matrix, zqTextLine& ruby, const zqRubyLine& next) {
  for (zqTextLine* base : next.lines) {
    if (matrix.horizontal ? StandsOver(ruby, *base) : StandsBeside(ruby.m_visRect, base->m_visRect))
      return base;
  }
  return nullptr;
}

bool IsRealRuby(const zqTextLine& line) {
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(line));
  return !line.Parent()->IsOfType(zqTypeFigure) && text.length() > 0 &&
         (IsAllHiragana(text) || IsAllKatagana(text) || IsAllAlphabetLatin(text));
}

std::vector<zqRubyPair> FindRuby(const zqLineMatrix& matrix, int64_t meanRowHeight) {
  std::vector<zqRubyPair> pairs;
  std::unordered_set<const zqTextLine*> bases;
  for (size_t row = 0; row + 1 < matrix.rows.size(); ++row) {
    for (zqTextLine* line : matrix.rows[row].lines) {
      if (line->Block() >= meanRowHeight || bases.contains(line)) continue;
      zqTextLine* base = CheckWithBaseText(matrix, *line, matrix.rows[row + 1]);
      if (base == nullptr || !IsRealRuby(*line)) continue;
      pairs.push_back({line, base});
      bases.insert(base);
    }
  }
  return pairs;
}

// --- Cutting the base text out of its line

/// Before the first kanji under the ruby.
std::optional<int64_t> GetSplitPositionSmall(zqTextLine& base, const zqRect& ruby) {
  int64_t previous = base.m_visRect.left;
  for (const Letter& letter : LettersOf(base, ruby)) {
    if (letter.underRuby && IsKanji(letter.code)) return (previous + letter.left) / 2;
    previous = letter.right;
  }
  return {};
}

/// After the last character under it.
std::optional<int64_t> GetSplitPositionBig(zqTextLine& base, const zqRect& ruby) {
  std::optional<int64_t> last;
  for (const Letter& letter : LettersOf(base, ruby)) {
    if (letter.underRuby) {
      last = letter.right;
    } else if (last) {
      return (*last + letter.left) / 2;
    }
  }
  return last;
}

// Both leave in base the piece that the ruby belongs to, and answer what follows it; null when nothing was
// cut off there.

zqTextLine* BreakBaseTLineHorz(const zqRect& ruby, zqTextLine*& base) {
  const int64_t half = base->m_visRect.Height() / 2;  // a letter
  const auto before = GetSplitPositionSmall(*base, ruby);
  if (before && *before > base->m_visRect.left + half)
    if (zqTextLine* piece = zqCutLine(*base, *before, true)) base = piece;
  const auto behind = GetSplitPositionBig(*base, ruby);
  return behind && *behind + half < base->m_visRect.right ? zqCutLine(*base, *behind, true) : nullptr;
}

zqTextLine* BreakBaseTLineVert(const zqRect& ruby, zqTextLine*& base) {
  const int64_t letter = ruby.Width();
  if (base->m_visRect.top + letter < ruby.top) {
    if (zqTextLine* piece = zqCutLine(*base, ruby.top, false)) base = piece;
  }
  return ruby.bottom + letter < base->m_visRect.bottom ? zqCutLine(*base, ruby.bottom, false) : nullptr;
}

/// Whether the base is such that somebody may need to be told how to read it.
bool NeedsRuby(const zqTextLine& base, const zqTextLine& ruby) {
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(base));
  return (text.length() > 0 && (IsAllKanji(text) || IsAllKatagana(text))) || IsAllHiraganaAndKanji(text) ||
         (IsAllHiragana(text) && !IsAllHiragana(Trimmed(WideTextOf(ruby))));
}

/// Takes the ruby out of the tree. False when memory has run out.
bool StoreRuby(zqList& keeper, zqTextLine& ruby, zqTextLine& base, const zqCSO& region) {
  const std::vector<zqTextRun*> runs = zqRunsOf(base);
  if (runs.empty()) return true;
  auto* record = new zqRubyWarichuStruct;
  if (!keeper.Append(0, nullptr, record, zqOwned) || !ruby.Remove()) return false;
  record->rubyLine.reset(&ruby);
  record->firstBaseRun = runs.front()->m_serial;
  record->lastBaseRun = runs.back()->m_serial;
  record->region = region.m_serial;
  return true;
}

}  // namespace

zqFindRubyWarichu::zqFindRubyWarichu(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyCreated] = zqTypeContainer | zqTypeAnnot;
  m_changes[zqModifyChanged] = zqTypeTextRun;
}

bool zqFindRubyWarichu::ShouldProcess(zqCSO* region) {
  return region == nullptr || region->HasGlyphType(zqGlyphsFarEast);
}

bool zqFindRubyWarichu::Process(zqCSO* region) {
  zqLineMatrix matrix(*region);
  const OneDSet bands = matrix.GetTextLineAspect();
  return CheckRuby(matrix, bands) && CheckWarichu(matrix, bands);
}

zqList* zqFindRubyWarichu::CreateNewInfoList(const char* name) {
  zqList* const list = OpenKeeperList(*this, zqKeeperPage, name);
  if (list != nullptr) return list;
  SetError(zqStatusNoObject, "Cannot set page keeper");
  return nullptr;
}

bool zqFindRubyWarichu::CheckRuby(const zqLineMatrix& matrix, const OneDSet& bands) {
  const Variation rows = GetVariation(bands);
  if (!MayHoldRuby(bands, rows)) return true;
  std::vector<zqRubyPair> pairs = FindRuby(matrix, rows.meanLength);
  if (pairs.empty()) return true;
  zqList* keeper = CreateNewInfoList(zqRubyKeeper);
  if (keeper == nullptr) return false;

  for (auto pair = pairs.begin(); pair != pairs.end(); ++pair) {
    const zqRect& ruby = pair->ruby->m_visRect;
    zqTextLine* base = pair->base;
    zqTextLine* rest = matrix.horizontal ? BreakBaseTLineHorz(ruby, base) : BreakBaseTLineVert(ruby, base);
    // The base of the line's next ruby lies in what is left.
    for (auto next = pair + 1; rest != nullptr && next != pairs.end() && next->base == pair->base; ++next)
      next->base = rest;
    if (NeedsRuby(*base, *pair->ruby) && !StoreRuby(*keeper, *pair->ruby, *base, matrix.region))
      return SetError(zqStatusNoMemory);
  }
  return true;
}
