#include "ks/text/formulas/fractions.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <utility>

#include "ks/common/drawn_signs.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/formulas/bracketed_rows.h"
#include "ks/text/lines/line_tools.h"
#include "ks/text/words/stand_ins.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace formulas {
namespace {

constexpr int32_t kReach = 150;  // percent of an em, from a fraction to what stands beside it

/// What stands over the bar or under it.
struct Part {
  std::vector<zqTextRun*> runs;
  zqRect rect;
  int32_t em = 0;
};

/// Exponents and indices that stand over each other, as the limits of a sum do, are read one row after the
/// other. The runs come from left to right.
void KeepRowsOfScripts(const PageRuns& page, Part& part) {
  const auto isScript = [&](const zqTextRun* run) { return zqIsScriptSize(EmOf(*run), part.em); };
  for (auto begin = part.runs.begin(); begin != part.runs.end();) {
    begin = std::find_if(begin, part.runs.end(), isScript);
    const auto end = std::find_if_not(begin, part.runs.end(), isScript);
    zqRect whole, upper, lower;
    for (auto run = begin; run != end; ++run) whole.Enclose(page.PlaceOf(**run));
    const auto isUpper = [&](const zqTextRun* run) {
      return page.PlaceOf(*run).Center().y < whole.Center().y;
    };
    for (auto run = begin; run != end; ++run) (isUpper(*run) ? upper : lower).Enclose(page.PlaceOf(**run));
    const auto isLower = [&](const zqTextRun* run) { return !isUpper(run); };
    if (upper.IsValid() && lower.IsValid() && upper.bottom <= lower.top &&
        !std::is_partitioned(begin, end, isLower))
      std::stable_partition(begin, end, isLower);
    begin = end;
  }
}

Part PartOf(const PageRuns& page, const zqRect& bar, bool upper) {
  constexpr int32_t kFarthest = 80;  // percent of an em
  const auto gapTo = [&](const zqRect& r) {
    return upper ? int64_t{bar.top} - r.bottom : int64_t{r.top} - bar.bottom;
  };
  zqRect around = bar;
  around.Inflate(0, 4 * bar.Width());
  (upper ? around.bottom : around.top) = bar.Center().y;
  Part part;
  std::vector<zqTextRun*> near = page.Near(around);
  std::erase_if(near, [&](const zqTextRun* run) {
    const zqRect r = page.PlaceOf(*run);
    const int32_t slack = EmOf(*run) / 4;
    const bool reachesOver = 3 * gapTo(r) < -r.Height();  // more than a tall sign does
    return r.left < bar.left - slack || r.right > bar.right + slack || reachesOver;
  });
  std::ranges::stable_sort(near, {}, [&](const zqTextRun* run) { return gapTo(page.PlaceOf(*run)); });
  int32_t letters = 0;  // their size
  const auto take = [&](zqTextRun* run) {
    const zqRect r = page.PlaceOf(*run);
    // A sign is drawn as large as its formula needs it.
    const int32_t em = part.em > 0 && !HasLetters(run) ? part.em : std::max(part.em, EmOf(*run));
    // A lowered letter stands farther from the bar, but beside others, and so does the upper limit of a sum.
    const int64_t beside = part.runs.empty() ? 0 : zqYProjOverlap(r, part.rect);
    const auto hangsOn = [&](const zqTextRun* letter) {  // as a high exponent does on what it stands behind
      const zqRect before = page.PlaceOf(*letter);
      return zqIsScriptSize(EmOf(*run), EmOf(*letter)) && zqYProjOverlap(r, before) > 0 &&
             4 * std::abs(int64_t{r.left} - before.right) <= EmOf(*run);
    };
    if (100 * gapTo(r) > int64_t{kFarthest} * em &&
        (zqIsScriptSize(EmOf(*run), letters) ? 4 : 2) * beside < std::max(r.Height(), 1) &&
        std::ranges::none_of(part.runs, hangsOn))
      return false;
    // Larger letters right behind these, away from the bar, are the next line, as in a table of fractions.
    if (letters > 0 && beside <= 0 && HasLetters(run) && zqIsScriptSize(letters, EmOf(*run))) return false;
    part.em = em;
    if (HasLetters(run)) letters = std::max(letters, EmOf(*run));
    part.runs.push_back(run);
    part.rect.Enclose(r);
    return true;
  };
  std::vector<zqTextRun*> signs;  // that are too far off for an exponent, as the bars round its letter may be
  for (zqTextRun* run : near)
    if (!take(run) && !HasLetters(run)) signs.push_back(run);
  std::ranges::for_each(signs, take);
  std::ranges::stable_sort(part.runs, {}, [&](const zqTextRun* run) { return page.PlaceOf(*run).left; });
  KeepRowsOfScripts(page, part);
  return part;
}

/// The run that stands beside the bar, as the sign before a fraction does: at half its height. The letter
/// that has a fraction for its exponent or index stands right before it, and reaches up or down to it.
zqTextRun* Beside(const PageRuns& page, const zqRect& bar, const Part& upper, const Part& lower,
                  bool before) {
  constexpr int32_t kLeastHeight = 8, kMostHeight = 45;  // percent of an em, from the baseline up
  const int32_t em = std::max(upper.em, lower.em), middle = bar.Center().y;
  zqRect around = bar;
  around.Inflate(2 * em, em);
  zqTextRun* nearest = nullptr;
  int64_t least = INT64_MAX;
  for (zqTextRun* run : page.Near(around)) {
    const zqRect& r = run->m_visRect;
    const int64_t gap = before ? int64_t{bar.left} - r.right : int64_t{r.left} - bar.right;
    const int64_t own = EmOf(*run), height = 100 * (int64_t{run->BaseLine(false)} - middle);
    const bool atHalfHeight = (height >= kLeastHeight * own && height <= kMostHeight * own) ||
                              10 * std::abs(int64_t{r.Center().y} - middle) <= own;
    const bool hasScript = before && zqIsScriptSize(em, own) && 4 * gap < own && upper.rect.top < r.bottom &&
                           r.top < lower.rect.bottom;
    if ((!atHalfHeight && !hasScript) || gap < -kTouching || 100 * gap > kReach * own || gap >= least)
      continue;
    if (std::ranges::count(upper.runs, run) + std::ranges::count(lower.runs, run) > 0) continue;
    nearest = run;
    least = gap;
  }
  return nearest;
}

/// Whether a bar parts the two, and neither a rule two rows nor a line a word from what stands below. It may
/// also strike a word out.
bool IsFraction(const PageRuns& page, const zqRect& bar, const Part& upper, const Part& lower,
                const std::vector<zqRect>& sides) {
  constexpr int64_t kLeastFilled = 40;  // percent of the bar
  // The arrows of a drawing may be letters of a font, with numbers at them.
  if (std::ranges::none_of(upper.runs, HasLetters) || std::ranges::none_of(lower.runs, HasLetters))
    return false;
  const auto isStruck = [&](const zqTextRun* run) {
    const zqRect r = page.PlaceOf(*run);
    return r.left <= bar.Center().x && bar.Center().x <= r.right &&
           4 * (int64_t{bar.top} - r.top) > r.Height() && 4 * (int64_t{r.bottom} - bar.bottom) > r.Height();
  };
  if (std::ranges::any_of(page.Near(bar), isStruck)) return false;
  // The parts may have boxes to be filled in. The columns of a table go on above and below.
  const zqRect ends = Inflated(bar, kTouching, kTouching);
  const auto isColumn = [&](const zqRect& side) {
    return RectsOverlap(side, ends) &&
           (side.top < upper.rect.top - upper.em || side.bottom > lower.rect.bottom + lower.em);
  };
  if (std::ranges::any_of(sides, isColumn)) return false;
  const auto isCentred = [&](const Part& part) {
    return 2 * std::abs(int64_t{part.rect.Center().x} - bar.Center().x) <= part.em;
  };
  return isCentred(upper) && isCentred(lower) &&
         100 * int64_t{std::max(upper.rect.Width(), lower.rect.Width())} >= kLeastFilled * bar.Width();
}

/// Whether a line goes on beside the part of it that the bar reaches over, as the bar over a conjugate number
/// does. Letters of another fraction have a bar of their own.
bool GoesOnBeside(const PageRuns& page, const zqRect& bar, const Part& part,
                  const std::vector<zqRect>& bars) {
  const auto isOfOther = [&](const zqRect& place) {
    return std::ranges::any_of(bars, [&](const zqRect& other) {
      return std::abs(other.Center().y - bar.Center().y) <= kTouching && other.left <= place.Center().x &&
             place.Center().x <= other.right;
    });
  };
  return std::ranges::any_of(page.Near(Inflated(part.rect, part.em / 2, 0)), [&](zqTextRun* run) {
    const zqRect place = page.PlaceOf(*run);
    const auto isOnLine = [&](zqTextRun* other) {
      return AreOnOneBaseLine(*run, *other, part.em) && AreOfOneSize(EmOf(*run), EmOf(*other));
    };
    return (place.Center().x < bar.left || place.Center().x > bar.right) && !isOfOther(place) &&
           std::ranges::any_of(part.runs, isOnLine);
  });
}

/// Whether a bar that has nothing beside it parts letters of formulas. It may as well be the rule below a
/// title or below the heads of columns, or that between what is known and what follows from it.
bool IsFractionAlone(const PageRuns& page, const zqRect& bar, const Part& upper, const Part& lower,
                     const std::vector<zqRect>& bars) {
  const auto isFormula = [](const zqTextRun* run) {
    constexpr std::wstring_view kSigns = L"\u2202\u2207\u220F\u2211\u221A\u222B";
    const std::wstring_view text = View(run->m_unicode);
    return std::ranges::any_of(text, [&](wchar_t c) {
      const bool isGreek = c >= L'\u0391' && c <= L'\u03C9';
      return c == kMathematical || IsOneOf(c, kSigns) || (isGreek && !HasLongWord(text));
    });
  };
  // Over a formula, a number is neither a title nor a head where the bar is as long as the formula. With
  // others beside it, it may be in a row of a matrix.
  const auto isNumber = [](const zqTextRun* run) {
    return std::ranges::all_of(View(Trimmed(run->m_unicode)), IsPlainDigit);
  };
  const auto isAtOneHeight = [&](const zqRect& other) {
    return std::abs(other.Center().y - bar.Center().y) <= kTouching;
  };
  const bool isNumberOver =
      std::ranges::any_of(lower.runs, isFormula) && std::ranges::all_of(upper.runs, isNumber) &&
      4 * std::max(std::abs(lower.rect.left - bar.left), std::abs(lower.rect.right - bar.right)) <=
          lower.em &&
      std::ranges::count_if(bars, isAtOneHeight) <= 1;
  if ((std::ranges::none_of(upper.runs, isFormula) && !isNumberOver) ||
      GoesOnBeside(page, bar, upper, bars) || GoesOnBeside(page, bar, lower, bars))
    return false;
  // Columns are parted by a blank that goes down past the rule, and is wider than any in a formula.
  std::vector<zqRect> places;
  for (const Part* part : {&upper, &lower})
    for (const zqTextRun* run : part->runs) places.push_back(page.PlaceOf(*run));
  std::ranges::sort(places, {}, &zqRect::left);
  int64_t end = places.front().right;
  return std::ranges::none_of(places, [&](const zqRect& place) {
    const int64_t blank = place.left - end;
    end = std::max(end, int64_t{place.right});
    return 2 * blank > std::max(upper.em, lower.em);
  });
}

/// Whether a bar that has nothing beside it parts an entry of a matrix. No titles or heads stand there, but a
/// letter may have a bar of its own, below the row above. Fractions are in smaller type than such letters.
bool IsEntry(const PageRuns& page, const zqRect& bar, const Part& upper, const Part& lower,
             const std::vector<zqRect>& matrices) {
  const int32_t em = std::max(upper.em, lower.em);
  const auto isLarger = [&](zqTextRun* run) { return HasLetters(run) && zqIsScriptSize(em, EmOf(*run)); };
  return std::ranges::any_of(matrices, [&](const zqRect& matrix) {
    // All entries may be fractions. Then the letters before the matrix tell.
    return matrix.Contains(bar, 100) && std::ranges::any_of(page.Near(Inflated(matrix, 3 * em, 0)), isLarger);
  });
}

/// The pieces of tall brackets that a fraction stands between, from the top.
std::vector<zqTextRun*> BracketsAt(const PageRuns& page, const zqRect& bar, const zqRect& fraction,
                                   int32_t em) {
  const auto isPiece = [](wchar_t c) { return c >= L'\u239B' && c <= L'\u23AD'; };
  std::vector<zqTextRun*> pieces = page.Near(Inflated(fraction, em / 2, 0));
  zqRect whole;
  std::erase_if(pieces,
                [&](const zqTextRun* run) { return std::ranges::none_of(View(run->m_unicode), isPiece); });
  for (const zqTextRun* run : pieces) whole.Enclose(run->m_visRect);
  // Those of the next line may reach up to the fraction. Fonts do not tell how far they hang down.
  const int32_t middle = bar.Center().y;
  if (pieces.empty() || whole.top > middle || whole.bottom + em < middle) return {};
  std::ranges::stable_sort(pieces, {}, [](const zqTextRun* run) { return run->m_visRect.top; });
  return pieces;
}

/// Whether two bars stand at one height and close to each other, as in a product of fractions.
bool AreSideBySide(const zqRect& bar, const zqRect& other, int32_t em) {
  const int64_t gap = std::max(int64_t{other.left} - bar.right, int64_t{bar.left} - other.right);
  return std::abs(int64_t{bar.Center().y} - other.Center().y) <= kTouching && gap > 0 &&
         100 * gap <= int64_t{kReach} * em;
}

/// The runs of a part. A fraction within it keeps its order, and what is read for its bar.
std::vector<zqTextRun*> RunsOf(const Part& part) {
  std::vector<zqTextRun*> runs;
  for (zqTextRun* run : part.runs) {
    if (std::ranges::find(runs, run) != runs.end()) continue;
    if (!run->m_formula.IsValid()) {
      runs.push_back(run);
      continue;
    }
    for (zqTextRun* other : zqRunsOf(*LineOf(*run)))
      if (other->m_formula == run->m_formula) runs.push_back(other);
  }
  return runs;
}

/// The letter that is read for the bar stands between the two parts, and what stands beside them belongs to
/// the same line.
bool Join(const zqRect& bar, const Part& upper, const Part& lower, const std::vector<zqTextRun*>& beside,
          zqTextRun* letter) {
  Gatherer gather(*LineOf(beside.empty() ? *upper.runs.front() : *beside.front()));
  zqRect whole = bar;
  whole.Enclose(upper.rect);
  whole.Enclose(lower.rect);
  const auto take = [&](zqTextRun* run) { return gather.Take(*run, &whole); };
  return std::ranges::all_of(RunsOf(upper), take) && (letter == nullptr || gather.Add(*letter, whole)) &&
         std::ranges::all_of(RunsOf(lower), take) &&
         std::ranges::all_of(beside, [&](zqTextRun* run) { return gather.TakeLineOf(*run); }) &&
         gather.Finish();
}

/// The bars of the fractions that were found, and one run of each.
using Fractions = std::vector<std::pair<zqRect, zqTextRun*>>;

/// What belongs to the line of a fraction: other fractions and letters beside it, and the brackets round it.
/// Nothing when it stands alone, and may be none.
std::optional<std::vector<zqTextRun*>> RestOfLine(const PageRuns& runs, const zqRect& bar, const Part& upper,
                                                  const Part& lower, const Fractions& others,
                                                  const std::vector<zqRect>& bars) {
  std::vector<zqTextRun*> rest;
  for (const bool before : {true, false})
    if (zqTextRun* const run = Beside(runs, bar, upper, lower, before); run != nullptr) rest.push_back(run);
  for (const auto& [other, run] : others)
    if (AreSideBySide(bar, other, std::max(upper.em, lower.em))) rest.push_back(run);
  if (rest.empty() && !IsFractionAlone(runs, bar, upper, lower, bars)) return std::nullopt;
  const std::vector<zqTextRun*> brackets = BracketsAt(runs, bar, Enclosing(upper.rect, lower.rect), upper.em);
  rest.insert(rest.begin(), brackets.begin(), brackets.end());
  return rest;
}

/// Makes the letter that is read for a bar, if that is one of the drawings. False when memory has run out.
bool ReadBar(zqKS& source, const zqRect& bar, zqTextRun& beside, std::vector<zqCSO*>& drawings,
             zqTextRun*& letter) {
  const auto drawing = std::ranges::find_if(drawings, [&](const zqCSO* object) {
    return Inflated(bar, kTouching).Contains(object->m_visRect, 100);
  });
  if (drawing == drawings.end()) return true;
  letter = zqLetStandFor(source, {*drawing}, kFractionBar, bar, beside);
  if (letter == nullptr) return source.SetError(zqStatusNoMemory);
  drawings.erase(drawing);
  return true;
}

}  // namespace

bool JoinFractions(zqKS& source, zqCSO& page, const PageRuns& runs, const std::vector<zqRect>& bars,
                   const std::vector<zqRect>& sides, std::vector<zqCSO*>& drawings) {
  Fractions fractions;
  // One that stands alone is known by another beside it, which may come later.
  std::vector<zqRect> waiting = bars;
  std::optional<std::vector<zqRect>> matrices;
  for (size_t known = SIZE_MAX; known != fractions.size();) {
    known = fractions.size();
    std::vector<zqRect> alone;
    for (const zqRect& bar : waiting) {
      const Part upper = PartOf(runs, bar, true), lower = PartOf(runs, bar, false);
      if (!IsFraction(runs, bar, upper, lower, sides)) continue;
      auto rest = RestOfLine(runs, bar, upper, lower, fractions, bars);
      if (!rest) {
        if (!matrices) matrices = InsidesOfBrackets(page);
        if (IsEntry(runs, bar, upper, lower, *matrices)) rest.emplace();
      }
      if (!rest) {
        alone.push_back(bar);
        continue;
      }
      zqTextRun* letter = nullptr;
      if (!ReadBar(source, bar, *upper.runs.front(), drawings, letter)) return false;
      fractions.emplace_back(bar, upper.runs.front());
      if (!Join(bar, upper, lower, *rest, letter)) return false;
    }
    waiting = std::move(alone);
  }
  return true;
}

}  // namespace formulas
