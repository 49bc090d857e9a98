#include "ks/text/lines/formulas.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "foundation/letter_case.h"
#include "foundation/rect_index.h"
#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/drawn_signs.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "ks/text/words/stand_ins.h"
#include "model/obj_list.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

zqTextLine* LineOf(zqTextRun& run) { return static_cast<zqTextLine*>(run.GetMy(zqTypeTextLine)); }

constexpr int32_t kTouching = 4;  // units
constexpr int32_t kReach = 150;   // percent of an em, from a fraction to what stands beside it

/// The first half of the letters of formulas, which are characters of their own.
constexpr wchar_t kMathematical = 0xD835;

/// Or digits, or signs that stand for a quantity as letters do.
bool HasLetters(zqTextRun* run) {
  return run->HasGlyphType(~uint32_t{zqGlyphPunct | zqGlyphSymbol | zqGlyphOther}) ||
         std::ranges::any_of(View(run->m_unicode), [](wchar_t c) {
           return c == kMathematical || IsLetter(c) || IsOneOf(c, kQuantitySigns);
         });
}

/// Whether a run can be the point of an arrow: one sign, and none of writing.
bool IsPoint(const zqTextRun& run) {
  constexpr std::wstring_view kWriting = L",.;:?!)]}/";
  const wchar_t sign = run.m_contentChars == 1 ? run.m_unicode[run.m_leadBlanks] : L',';
  return kWriting.find(sign) == kWriting.npos;
}

/// "≈", "≤" and the like, but for "=", which stands in tables and lists as well.
bool IsRelation(wchar_t c) { return c >= L'\u2243' && c <= L'\u228B'; }

/// Whether a run is one sign that relates what stands before it to what follows, such as "=" or an arrow.
bool Relates(const zqTextRun& run) {
  const zqTmpStr<wchar_t> text = Trimmed(run.m_unicode);
  return text.length() == 1 && (IsOneOf(text[0], L"=/\u223C") || IsRelation(text[0]) ||
                                (text[0] >= L'\u2190' && text[0] <= L'\u21FF'));
}

/// The upright runs of a page that stand in lines.
class PageRuns {
 public:
  explicit PageRuns(zqCSO& page) {
    for (zqTextRun* run : zqRunsOf(page, zqTypeArtifact)) {
      if (!IsUpright(*run) || !run->m_visRect.IsValid() || LineOf(*run) == nullptr) continue;
      m_index.Add(static_cast<int32_t>(m_runs.size()), run->m_visRect);
      m_runs.push_back(run);
    }
  }
  /// Whether a sign is one with the bar: that of a root, which hangs from it, or the point of an arrow.
  bool IsPartOfSign(const zqRect& bar) {
    const zqRect around = Inflated(bar, kTouching, kTouching);
    bool found = false;
    for (const zqTextRun* run : Near(around)) {
      const zqRect& r = run->m_visRect;
      const bool isRoot = std::abs(int64_t{r.right} - bar.left) <= kTouching && !Relates(*run);
      if (isRoot) m_roots[run] = {bar.top, bar.top + r.Height(), r.left, r.right};
      found |= isRoot || (std::abs(int64_t{r.left} - bar.right) <= kTouching && IsPoint(*run));
    }
    return found;
  }
  /// The signs of roots, with what each stands before: the first letter below its bar.
  std::vector<std::pair<zqTextRun*, zqTextRun*>> Roots() const {
    std::vector<std::pair<zqTextRun*, zqTextRun*>> roots;
    for (zqTextRun* run : m_runs) {
      const auto root = m_roots.find(run);
      if (root == m_roots.end() || Trimmed(run->m_unicode) != L"\u221A") continue;
      const zqRect& place = root->second;
      const int32_t em = EmOf(*run);
      zqTextRun* first = nullptr;
      for (zqTextRun* other : Near(zqRect(place.top, place.bottom, place.right, place.right + em)))
        if (other != run && 4 * std::abs(other->m_visRect.left - place.right) <= em &&
            10 * (other->m_baseline.y - place.top) <= 11 * em &&  // the next line is further down
            (first == nullptr || EmOf(*other) > EmOf(*first)))
          first = other;
      if (first != nullptr) roots.emplace_back(run, first);
    }
    return roots;
  }
  /// From the baseline up. Some fonts tell that their signs are far taller, and none how far that of a root
  /// hangs down.
  zqRect PlaceOf(const zqTextRun& run) const {
    if (run.m_formula.IsValid()) return run.m_formula;
    const auto root = m_roots.find(&run);
    if (root != m_roots.end()) return root->second;
    zqRect place = run.m_visRect;
    if (const int32_t baseLine = run.m_baseline.y; place.top < baseLine) {
      place.top = std::max(place.top, baseLine - EmOf(run));
      place.bottom = std::max(place.bottom, baseLine);
    }
    return place;
  }
  /// Whether a letter or a sign stands between two that follow each other.
  bool HasBetween(const zqRect& a, const zqRect& b) const {
    return std::ranges::any_of(Near(b.left > a.right ? zqRect(a.top, a.bottom, a.right, b.left) : zqRect()),
                               [&](const zqTextRun* run) {
                                 const int32_t middle = run->m_visRect.Center().x;
                                 return a.right <= middle && middle <= b.left;
                               });
  }
  std::vector<zqTextRun*> Near(const zqRect& rect) const {
    std::vector<zqTextRun*> near;
    for (const int32_t i : m_index.Near(rect)) near.push_back(m_runs[static_cast<size_t>(i)]);
    return near;
  }

 private:
  std::vector<zqTextRun*> m_runs;
  zqRectIndex m_index;
  std::unordered_map<const zqTextRun*, zqRect> m_roots;
};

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
  for (zqTextRun* run : near) {
    const zqRect r = page.PlaceOf(*run);
    // A sign is drawn as large as its formula needs it.
    const int32_t em = part.em > 0 && !HasLetters(run) ? part.em : std::max(part.em, EmOf(*run));
    // A lowered letter stands farther from the bar, but beside others, and so does the upper limit of a sum.
    const int64_t beside = part.runs.empty() ? 0 : zqYProjOverlap(r, part.rect);
    if (100 * gapTo(r) > int64_t{kFarthest} * em &&
        (zqIsScriptSize(EmOf(*run), letters) ? 4 : 2) * beside < std::max(r.Height(), 1))
      continue;
    // Larger letters right behind these, away from the bar, are the next line, as in a table of fractions.
    if (letters > 0 && beside <= 0 && HasLetters(run) && zqIsScriptSize(letters, EmOf(*run))) continue;
    part.em = em;
    if (HasLetters(run)) letters = std::max(letters, EmOf(*run));
    part.runs.push_back(run);
    part.rect.Enclose(r);
  }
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

/// Whether a bar that has nothing beside it parts letters of formulas. It may as well be the rule below a
/// title or below the heads of columns, or that between what is known and what follows from it.
bool IsFractionAlone(const PageRuns& page, const Part& upper, const Part& lower) {
  const auto isFormula = [](const zqTextRun* run) {
    constexpr std::wstring_view kSigns = L"\u2202\u2207\u220F\u2211\u221A\u222B";
    const std::wstring_view text = View(run->m_unicode);
    return std::ranges::any_of(text, [&](wchar_t c) {
      const bool isGreek = c >= L'\u0391' && c <= L'\u03C9';
      return c == kMathematical || IsOneOf(c, kSigns) || (isGreek && !HasLongWord(text));
    });
  };
  if (std::ranges::none_of(upper.runs, isFormula)) return false;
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

/// Takes runs into a line, and tidies up the lines that they come from.
class Gatherer {
 public:
  explicit Gatherer(zqTextLine& line) : m_line(line), m_changed{&line} {}
  /// With a place, the run is a part of a formula that fills it.
  bool Take(zqTextRun& run, const zqRect* place = nullptr) {
    Note(run, place);
    return m_line.Append(&run);
  }
  /// A part of a formula is to be read right behind another one.
  bool TakeBehind(zqTextRun& part, zqTextRun& run) {
    Note(run, &part.m_formula);
    return part.InsertAfter(&run);
  }
  /// A run that has just been made, and stands in no line.
  bool Add(zqTextRun& run, const zqRect& place) {
    run.m_formula = place;
    return m_line.Append(&run);
  }
  /// The line of that run, if it is another one.
  bool TakeLineOf(zqTextRun& run) {
    return LineOf(run) == &m_line ||
           std::ranges::all_of(zqRunsOf(*LineOf(run)), [&](zqTextRun* other) { return Take(*other); });
  }
  bool Finish() {
    return std::ranges::all_of(m_changed, [](zqTextLine* line) {
      if (line->NumKids(true) == 0) return zqCSO::Delete(line, false);
      line->CalculateBounds(false, zqDefaultShift);
      if (!line->Reorder()) return false;
      line->GlyphTypes(true);
      line->CalculateBaseLine();
      return true;
    });
  }

 private:
  void Note(zqTextRun& run, const zqRect* place) {
    if (place != nullptr) run.m_formula = *place;
    zqTextLine* const from = LineOf(run);
    if (std::ranges::find(m_changed, from) == m_changed.end()) m_changed.push_back(from);
  }

  zqTextLine& m_line;
  std::vector<zqTextLine*> m_changed;
};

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

/// The largest type of a line.
int32_t LargestEm(zqTextLine& line) {
  int32_t em = 0;
  for (const zqTextRun* run : zqRunsOf(line)) em = std::max(em, EmOf(*run));
  return em;
}

/// The names of functions in a text that may tell below them what they run over, as "max" and "lim sup" do:
/// where each begins and ends.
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
    const bool goesOn = !names.empty() && names.back().second + 1 == at && text[at - 1] == ' ';
    if (!goesOn) names.emplace_back(at, end);
    names.back().second = end;
  }
  return names;
}

/// Whether a run says no more than such a name.
bool IsName(const zqTextRun& run) {
  constexpr int32_t kLongest = 10;  // letters
  if (run.m_contentChars > kLongest ||
      !IsOfCharClass(run.m_text[run.m_leadBlanks], zqCharUpper | zqCharLower))
    return false;
  const std::vector<std::pair<size_t, size_t>> names = NamesIn(View(run.m_text));
  return names.size() == 1 && std::cmp_equal(names[0].second - names[0].first, run.m_contentChars);
}

/// Whether the run is a sign that has its limits above and below it: a sum, a product, an integral; or a name
/// that has one below it.
bool HasLimits(const zqTextRun& run) {
  const auto isOne = [](wchar_t c) {
    return (c >= L'\u220F' && c <= L'\u2211') || (c >= L'\u222B' && c <= L'\u2233') ||
           (c >= L'\u22C0' && c <= L'\u22C3');
  };
  return std::ranges::any_of(View(run.m_unicode), isOne) || IsName(run);
}

/// Whether a letter stands beside such a sign and at half its height, above the lower limit of an integral
/// and below the upper one. A lower limit that stands behind its sign reaches below it.
bool IsBesideMiddle(const zqTextRun& sign, zqTextRun& letter) {
  const zqRect &r = letter.m_visRect, &whole = sign.m_visRect;
  return (r.left >= whole.right || r.right <= whole.left) && letter.BaseLine(false) <= whole.bottom &&
         3 * std::abs(int64_t{r.Center().y} - whole.Center().y) <= whole.Height();
}

/// Whether a letter beside a sum tells the size of its formula, as the index of one before it does not.
bool IsSummand(const zqTextRun& sum, zqTextRun& letter) {
  return IsBesideMiddle(sum, letter) && std::ranges::none_of(zqRunsOf(*LineOf(letter)), [&](zqTextRun* run) {
           return HasLetters(run) && zqIsScriptSize(EmOf(letter), EmOf(*run));
         });
}

/// How large the letters are beside a run. Signs are drawn as large as a formula needs them: 0 when there are
/// no others. What a sum is of may stand in a line of its own.
int32_t LetterSize(const PageRuns& page, zqTextRun& run) {
  if (HasLetters(&run)) return EmOf(run);
  const bool isSum = HasLimits(run);
  int32_t em = 0;
  for (zqTextRun* other : isSum ? page.Near(Inflated(run.m_visRect, EmOf(run), 0)) : zqRunsOf(*LineOf(run)))
    if (HasLetters(other) && !other->m_formula.IsValid() && (!isSum || IsSummand(run, *other)))
      em = std::max(em, EmOf(*other));
  return em == 0 && isSum ? EmOf(run) : em;
}

bool AreOfOneSize(int64_t em, int64_t other) {
  return !zqIsScriptSize(em, other) && !zqIsScriptSize(other, em);
}

bool AreOnOneBaseLine(zqTextRun& run, zqTextRun& other, int32_t em) {
  return 10 * std::abs(int64_t{run.BaseLine(false)} - other.BaseLine(false)) <= em;
}

/// What may be an exponent, an index or a limit of something in another line.
struct Script {
  std::vector<zqTextRun*> runs;
  zqTextRun* letter = nullptr;  ///< the first of the largest
  zqRect rect;
  int32_t em = 0;

  /// All of a line, or only the small letters that it begins with: what follows was written on behind them.
  Script(zqTextLine& line, bool whole) : runs(zqRunsOf(line)) {
    const int32_t largest = LargestEm(line);
    const auto isLarge = [=](const zqTextRun* run) {
      return run->m_formula.IsValid() || !zqIsScriptSize(EmOf(*run), largest);
    };
    if (!whole) {
      const auto end = std::ranges::find_if(runs, isLarge);
      // Small capitals stand on the baseline.
      const bool isInLine =
          end == runs.begin() || end == runs.end() || AreOnOneBaseLine(**std::prev(end), **end, largest);
      runs.erase(isInLine ? runs.begin() : end, runs.end());
    }
    for (zqTextRun* run : runs) {
      rect.Enclose(run->m_visRect);
      if (EmOf(*run) > em) letter = run;
      em = std::max(em, EmOf(*run));
    }
  }
};

/// Whether words in the size of some letters stand at their end, as those behind a large initial do.
bool GoesOnBehind(const PageRuns& page, const Script& script) {
  const int32_t em = script.em;
  const std::vector<zqTextRun*> near = page.Near(Inflated(script.rect, em, 0));
  return std::ranges::any_of(near, [&](zqTextRun* run) {
    const int64_t gap = int64_t{run->m_visRect.left} - script.rect.right;
    return LineOf(*run) != LineOf(*script.letter) && HasLongWord(View(run->m_unicode)) && 4 * gap > -em &&
           gap < em && AreOfOneSize(em, EmOf(*run)) && AreOnOneBaseLine(*run, *script.letter, em);
  });
}

/// Whether a few letters stand over the middle of a relation that they tell more of, as "def" does over "=".
bool IsLabelOf(const Script& script, const zqTextRun& run) {
  const zqRect &r = run.m_visRect, &rect = script.rect;
  return Relates(run) && HasLetters(script.letter) && rect.Width() <= 2 * r.Width() &&
         4 * std::abs(int64_t{rect.Center().x} - r.Center().x) <= script.em && rect.bottom <= r.Center().y &&
         int64_t{r.top} - rect.bottom < script.em;
}

/// Whether an arrow, or a piece of one, is drawn over a letter: it is closer than two lines can stand, and no
/// text is beside it.
bool IsArrowOver(const PageRuns& page, const Script& script, zqTextRun& run) {
  constexpr std::wstring_view kArrows = L"\u2190\u2192\u2194\u2212";
  const int32_t em = script.em, up = run.BaseLine(false) - script.letter->BaseLine(false);
  const auto isArrow = [&](const zqTextRun* piece) {
    const zqTmpStr<wchar_t> text = Trimmed(piece->m_unicode);
    return text.length() == 1 && IsOneOf(text[0], kArrows);
  };
  return std::ranges::all_of(script.runs, isArrow) && HasLetters(&run) && 3 * up > em &&
         10 * int64_t{up} < 9 * int64_t{em} && run.m_visRect.XProj().IsValInside(script.rect.Center().x) &&
         std::ranges::none_of(page.Near(Inflated(script.rect, em, 0)), [&](zqTextRun* other) {
           return HasLetters(other) && AreOnOneBaseLine(*other, *script.letter, em);
         });
}

/// Whether an exponent or index goes on in some letters behind a run of it, which may be an exponent there.
bool GoesOnFrom(const PageRuns& page, const Script& script, zqTextRun& run) {
  const int32_t em = script.em, largest = LargestEm(*LineOf(run));
  const auto isInRow = [&](zqTextRun* other) {
    const int32_t size = LetterSize(page, *other);
    return AreOfOneSize(em, size) && zqIsScriptSize(size, largest) &&
           AreOnOneBaseLine(*other, *script.letter, em);
  };
  if (!zqIsScriptSize(EmOf(run), em)) return isInRow(&run);
  return run.m_formula.IsValid() && std::ranges::any_of(zqRunsOf(*LineOf(run)), [&](zqTextRun* other) {
           return other->m_formula == run.m_formula && isInRow(other);
         });
}

/// Whether a few letters stand below the middle of a name in a run, closer than two lines of text can.
bool IsBelowName(const Script& script, const zqRect& name, zqTextRun& run) {
  const int64_t em = EmOf(run), down = int64_t{script.letter->BaseLine(false)} - run.BaseLine(false);
  return zqIsScriptSize(script.em, em) && 3 * down > em && 10 * down < 9 * em &&
         2 * std::abs(int64_t{script.rect.Center().x} - name.Center().x) <= em;
}

/// What a few small letters stand at, as an exponent, an index or a limit, or behind the first of them. Null
/// when they are a line of their own, or a word.
zqTextRun* HostOf(const PageRuns& page, const Script& script) {
  constexpr int32_t kWidest = 8;  // times their size
  const int32_t em = script.em;
  const zqRect& rect = script.rect;
  if (em == 0 || rect.Width() > int64_t{kWidest} * em || GoesOnBehind(page, script)) return nullptr;
  // The letters of a formula are in several fonts.
  const bool isWord = std::ranges::any_of(
      script.runs, [](const zqTextRun* run) { return HasLongWord(View(run->m_unicode)); });
  zqTextLine* const line = LineOf(*script.letter);
  zqTextRun *nearest = nullptr, *before = nullptr;
  int64_t least = INT64_MAX;
  for (zqTextRun* run : page.Near(Inflated(rect, em, 2 * em))) {
    const bool isLabel = IsLabelOf(script, *run), isArrow = IsArrowOver(page, script, *run);
    if (LineOf(*run) == line || (isWord && !isLabel)) continue;
    const zqRect& r = run->m_visRect;
    const int64_t behind = int64_t{rect.left} - r.right;
    const int64_t above = int64_t{r.top} - rect.bottom, below = int64_t{rect.top} - r.bottom;
    const int64_t apart = std::max({above, below, int64_t{0}});
    // Letters from the right are set in larger type than others beside them.
    const int32_t size = isLabel                                 ? EmOf(*run)
                         : run->HasGlyphType(zqGlyphRightToLeft) ? 4 * EmOf(*run) / 5
                                                                 : LetterSize(page, *run);
    if (4 * behind > -em && 2 * behind < em && GoesOnFrom(page, script, *run) && !page.HasBetween(r, rect) &&
        (before == nullptr || r.right > before->m_visRect.right))
      before = run;
    if (!zqIsScriptSize(em, size) && !isArrow) continue;
    const bool isScript = 4 * behind > -size && 4 * behind < em && 4 * apart < em;
    const bool isLimit = isLabel || isArrow ||
                         (IsName(*run) ? IsBelowName(script, r, *run)
                                       : HasLimits(*run) && apart < EmOf(*run) &&
                                             std::abs(int64_t{rect.Center().x} - r.Center().x) < size);
    // What stands wholly below a letter is rather the limit of the sum beside it.
    const int64_t distance = std::max(behind, int64_t{0}) + apart + (apart > 0 && !isLimit ? 2 * em : 0);
    if ((!isScript && !isLimit) || distance >= least) continue;
    nearest = run;
    least = distance;
  }
  return nearest != nullptr ? nearest : before;
}

/// Whether what stands behind a run is a pair in a bracket, such as "n over k". It hangs on nothing.
bool OpensBracket(const zqTextRun& run) {
  const zqTmpStr<wchar_t> text = Trimmed(run.m_unicode);
  return text.length() > 0 && IsOneOf(text[text.length() - 1], L"([{\u239B");
}

/// Puts an exponent, an index or a limit behind what it stands at. An index comes before an exponent, and the
/// limit that a sum begins with before the other. A pair in a bracket and the lines of one limit are read
/// from the top.
bool JoinScript(const PageRuns& page, const Script& script, zqTextRun& host) {
  zqTextLine& line = *LineOf(host);
  Gatherer gather(line);
  if (host.m_formula.IsValid()) {
    zqTextRun* last = &host;
    const auto take = [&](zqTextRun* run) { return gather.TakeBehind(*std::exchange(last, run), *run); };
    return std::ranges::all_of(script.runs, take) && gather.Finish();
  }
  const bool isBehind = script.rect.left >= host.m_visRect.Center().x;
  zqRect place = isBehind ? script.rect : host.PlaceInLine(), other;
  std::vector<zqTextRun*> runs;  // that stand there
  for (zqTextRun* run : zqRunsOf(line)) {
    const bool standsThere = isBehind ? zqIsScriptSize(EmOf(*run), LetterSize(page, host)) &&
                                            !AreOnOneBaseLine(*run, host, LetterSize(page, host)) &&
                                            run->m_visRect.left <= place.right &&
                                            run->PlaceInLine().right >= place.left
                                      : run->m_formula == place;
    if (!standsThere || run == &host) continue;
    if (isBehind) place.Enclose(run->PlaceInLine());
    other.Enclose(run->m_visRect);
    runs.push_back(run);
  }
  const int32_t lower = runs.empty() ? 0 : script.rect.Center().y - other.Center().y;
  auto at = (OpensBracket(host) ? lower < 0 : lower > 0) ? runs.begin() : runs.end();
  const auto isAbove = [&](const zqRect& r) { return r.Center().y < host.m_visRect.Center().y; };
  const auto isOfLimit = [&](const zqTextRun* run) {
    return !isBehind && isAbove(run->m_visRect) == isAbove(script.rect);
  };
  const auto first = std::ranges::find_if(runs, isOfLimit);
  const auto last = std::find_if_not(first, runs.end(), isOfLimit);
  zqRect limit;
  for (auto run = first; run != last; ++run) limit.Enclose((*run)->m_visRect);
  if (first != last && script.rect.bottom <= limit.top) at = first;
  if (first != last && script.rect.top >= limit.bottom) at = last;
  runs.insert(at, script.runs.begin(), script.runs.end());
  return std::ranges::all_of(runs, [&](zqTextRun* run) { return gather.Take(*run, &place); }) &&
         gather.Finish();
}

/// The upright lines of a page, those in the smallest type first, and of one size from left to right.
std::vector<zqTextLine*> LinesBySize(zqCSO& page) {
  std::vector<std::pair<std::pair<int32_t, int32_t>, zqTextLine*>> sized;
  for (zqTextRun* run : zqRunsOf(page, zqTypeArtifact)) {
    zqTextLine* const line = IsUpright(*run) ? LineOf(*run) : nullptr;
    if (line != nullptr && (sized.empty() || sized.back().second != line))
      sized.push_back({{LargestEm(*line), line->m_visRect.left}, line});
  }
  std::ranges::stable_sort(sized, {}, [](const auto& entry) { return entry.first; });
  std::vector<zqTextLine*> lines;
  for (const auto& [em, line] : sized) lines.push_back(line);
  return lines;
}

/// The size of a line's letters, or of those beside its sum.
int32_t LineSize(const PageRuns& page, zqTextLine& line) {
  const std::vector<zqTextRun*> runs = zqRunsOf(line);
  const auto sum = std::ranges::find_if(runs, [](const zqTextRun* run) { return HasLimits(*run); });
  return sum != runs.end() ? LetterSize(page, **sum) : LargestEm(line);
}

/// What stands on the baseline where a line ends, or where it begins; null when all is part of formulas.
zqTextRun* LetterAt(const PageRuns& page, zqTextLine& line, bool end) {
  std::vector<zqTextRun*> runs = zqRunsOf(line);
  const int32_t em = LineSize(page, line);
  std::erase_if(
      runs, [=](const zqTextRun* run) { return run->m_formula.IsValid() || zqIsScriptSize(EmOf(*run), em); });
  const auto left = [](const zqTextRun* run) { return run->m_visRect.left; };
  if (runs.empty()) return nullptr;
  return end ? *std::ranges::max_element(runs, {}, left) : *std::ranges::min_element(runs, {}, left);
}

/// Whether a run waits for what stands behind its last sign.
bool EndsWithRelation(const zqTextRun& run) {
  const zqTmpStr<wchar_t> text = Trimmed(run.m_unicode);
  return text.length() > 0 && IsRelation(text[text.length() - 1]);
}

/// Whether a part of a formula was put into the line: that of a fraction, or an exponent.
bool HasParts(zqTextLine& line) {
  return std::ranges::any_of(zqRunsOf(line), [](const zqTextRun* run) { return run->m_formula.IsValid(); });
}

/// Whether a line has a formula: such parts, mathematical letters, relations, or accents of their own.
bool HasFormula(zqTextLine& line) {
  const auto isSign = [](wchar_t c) {
    return c == kMathematical || IsRelation(c) || (c >= L'\u0300' && c <= L'\u036F') ||
           (c >= L'\u20D0' && c <= L'\u20FF');
  };
  return HasParts(line) || std::ranges::any_of(zqRunsOf(line), [&](const zqTextRun* run) {
           return std::ranges::any_of(View(run->m_unicode), isSign);
         });
}

/// Whether a sign is the accent of a letter in that line. It may have a width or none.
bool IsAccentIn(zqTextLine& line, zqTextRun& sign) {
  const zqRect& r = sign.m_visRect;
  return !HasLetters(&sign) && std::ranges::any_of(zqRunsOf(line), [&](zqTextRun* run) {
    const zqRect& letter = run->m_visRect;
    return letter.left < r.left && r.right <= letter.right + kTouching && RectsOverlap(letter, r) &&
           4 * std::abs(int64_t{run->BaseLine(false)} - sign.BaseLine(false)) <= EmOf(sign);
  });
}

/// Whether two runs stand on one baseline, or beside each other at a sum, which may hang from its own.
bool AreInOneRow(zqTextRun& run, zqTextRun& other, int32_t em) {
  return AreOnOneBaseLine(run, other, em) || (HasLimits(run) && IsBesideMiddle(run, other)) ||
         (HasLimits(other) && IsBesideMiddle(other, run));
}

/// Whether a bracket in larger type, as one round a fraction is set, has some letters beside its middle.
bool IsTallBracketAt(zqTextRun& sign, zqTextRun& letter) {
  return !HasLetters(&sign) && HasLetters(&letter) && zqIsScriptSize(EmOf(letter), EmOf(sign)) &&
         IsBesideMiddle(sign, letter);
}

/// Whether one line goes on in the other, with a formula between them, or both are pieces of one.
bool AreHalves(const PageRuns& page, zqTextLine& a, zqTextLine& b) {
  const bool inOrder = a.m_visRect.left < b.m_visRect.left;
  zqTextLine &first = inOrder ? a : b, &second = inOrder ? b : a;
  zqTextRun *const last = LetterAt(page, first, true), *const next = LetterAt(page, second, false);
  const int32_t size = LineSize(page, a), other = LineSize(page, b), em = std::min(size, other);
  if (last == nullptr || next == nullptr) return false;
  const bool isAtBracket = IsTallBracketAt(*last, *next) || IsTallBracketAt(*next, *last);
  if (!AreOfOneSize(size, other) && !isAtBracket) return false;
  if (IsAccentIn(first, *next)) return true;
  const bool hasParts = HasParts(a) || HasParts(b), waits = EndsWithRelation(*last);
  const bool isRelated = waits || (hasParts && (View(last->m_unicode).find(L'=') != std::wstring_view::npos ||
                                                View(next->m_unicode).find(L'=') != std::wstring_view::npos));
  const int64_t gap = int64_t{second.m_visRect.left} - first.m_visRect.right;
  return (waits || hasParts || (HasFormula(a) && HasFormula(b))) &&
         (isRelated ? 1 : 2) * std::abs(gap) <= em && (isAtBracket || AreInOneRow(*last, *next, em));
}

/// Whether a line stands in a gap of another one that has room for no more, as what a program wrote later
/// does, since it is in another font.
bool FillsGap(const PageRuns& page, zqTextLine& piece, zqTextLine& line) {
  const zqRect& r = piece.m_visRect;
  const int32_t em = LineSize(page, line);
  const zqTextRun *before = nullptr, *behind = nullptr;
  for (zqTextRun* run : zqRunsOf(line)) {
    const zqRect& other = run->m_visRect;
    if (RectsOverlap(r, other) || !AreOnOneBaseLine(*run, *zqRunsOf(piece).front(), em)) continue;
    if (other.right <= r.left && (before == nullptr || other.right > before->m_visRect.right)) before = run;
    if (other.left >= r.right && (behind == nullptr || other.left < behind->m_visRect.left)) behind = run;
  }
  return before != nullptr && behind != nullptr && AreOfOneSize(em, LineSize(page, piece)) &&
         2 * (int64_t{r.left} - before->m_visRect.right) < em &&
         2 * (int64_t{behind->m_visRect.left} - r.right) < em;
}

/// Makes each name a run of its own that has its limit below it, and other text beside it.
bool PartNames(zqCSO& page) {
  const PageRuns runs(page);
  const auto hasLimit = [&](const zqRect& name, zqTextRun& run) {
    const int32_t em = EmOf(run);
    return std::ranges::any_of(runs.Near(zqRect(name.bottom, name.bottom + em, name.left, name.right)),
                               [&](zqTextRun* other) {
                                 const Script script(*LineOf(*other), true);
                                 return script.em > 0 && IsBelowName(script, name, run);
                               });
  };
  for (zqTextRun* run : zqRunsOf(page, zqTypeArtifact)) {
    if (!IsUpright(*run) || LineOf(*run) == nullptr || IsName(*run)) continue;
    std::vector<std::pair<size_t, size_t>> names = NamesIn(View(run->m_text));
    std::erase_if(names, [&](const std::pair<size_t, size_t>& name) {
      zqRect place;
      run->CalculateTextBBox(place, static_cast<int32_t>(name.first),
                             static_cast<int32_t>(name.second - name.first), false);
      return !place.IsValid() || !hasLimit(place, *run);
    });
    for (; !names.empty(); names.pop_back()) {
      for (const size_t at : {names.back().second, names.back().first}) {
        zqTextRun* rest = nullptr;
        const auto index = static_cast<uint32_t>(at);
        if (run->CanSplitRun(index) && !zqTextRun::SplitRun(index, run, rest)) return false;
      }
    }
  }
  return true;
}

/// Puts the sign of a root before what it is of. Where its font does not tell that it hangs down, it seems to
/// stand over the line.
bool JoinRoots(const PageRuns& runs) {
  return std::ranges::all_of(runs.Roots(), [&](const auto& root) {
    const auto& [sign, first] = root;
    if (LineOf(*sign) == LineOf(*first)) return true;
    const zqRect place = runs.PlaceOf(*sign);
    Gatherer gather(*LineOf(*first));
    return gather.Take(*sign, &place) && gather.Finish();
  });
}

/// An exponent may have one of its own, so the smallest come first.
bool JoinScripts(zqCSO& page, const PageRuns& runs) {
  for (zqTextLine* line : LinesBySize(page)) {
    for (const bool whole : {true, false}) {
      const Script script(*line, whole);
      zqTextRun* const host = HostOf(runs, script);
      if (host == nullptr) continue;
      if (!JoinScript(runs, script, *host)) return false;
      break;
    }
  }
  return true;
}

/// A bracket that may stand before several rows, or behind them: the pieces of a tall one from the top, or a
/// sign at the end of a line.
struct Bracket {
  std::vector<zqTextRun*> runs;
  zqRect rect;
  int32_t em = 0;
  bool isTall = false;
};

/// The brackets of a page that open, the lowest first, or the tall ones that close.
std::vector<Bracket> BracketsOf(zqCSO& page, bool opening) {
  const std::wstring_view pieces = opening ? L"\u239B\u239C\u239D\u23A1\u23A2\u23A3\u23A7\u23A8\u23A9\u23AA"
                                           : L"\u239E\u239F\u23A0\u23A4\u23A5\u23A6\u23AB\u23AC\u23AD\u23AA";
  std::vector<Bracket> brackets;
  std::vector<zqTextRun*> runs = zqRunsOf(page, zqTypeArtifact), unknown;
  std::erase_if(runs, [](zqTextRun* run) { return !IsUpright(*run) || LineOf(*run) == nullptr; });
  std::ranges::stable_sort(runs, {}, [](const zqTextRun* run) { return run->m_visRect.top; });
  for (zqTextRun* run : runs) {
    const zqTmpStr<wchar_t> text = Trimmed(run->m_unicode);
    if (text.length() == 0) continue;
    const wchar_t sign = text[text.length() - 1];
    const zqRect& r = run->m_visRect;
    const int32_t em = EmOf(*run);
    if (opening && IsOneOf(sign, L"([{") && LineOf(*run)->LastKid() == run)
      brackets.push_back({{run}, Inflated(r, 0, em), em, false});
    // Fonts need not tell what is between the ends.
    const auto goesOn = [&](const Bracket& other) {
      return other.isTall && std::abs(other.rect.left - r.left) <= kTouching &&
             r.top - other.rect.bottom <= 2 * em;
    };
    const auto found = text.length() == 1 ? std::ranges::find_if(brackets, goesOn) : brackets.end();
    if (found == brackets.end() && (text.length() > 1 || !IsOneOf(sign, pieces))) continue;
    Bracket& bracket = found != brackets.end() ? *found : brackets.emplace_back(Bracket{{}, r, em, true});
    bracket.runs.push_back(run);
    bracket.rect.Enclose(r);
  }
  // Nor how far the last piece hangs down: as far as the first.
  for (Bracket& bracket : brackets)
    if (bracket.runs.size() > 1)
      bracket.rect.bottom += bracket.runs[1]->m_visRect.bottom - bracket.runs[0]->m_visRect.bottom;
  std::ranges::stable_sort(brackets, {}, [](const Bracket& bracket) { return bracket.rect.Height(); });
  return brackets;
}

/// Whether a tall bracket may close what another one opens: it is as tall, and of its kind.
bool Closes(const Bracket& closing, const Bracket& opening) {
  const auto topOf = [](const Bracket& bracket) { return Trimmed(bracket.runs[0]->m_unicode)[0]; };
  const int32_t em = opening.em;
  return opening.isTall && closing.rect.left >= opening.rect.right &&
         2 * std::abs(closing.rect.top - opening.rect.top) <= em &&
         2 * std::abs(closing.rect.bottom - opening.rect.bottom) <= em &&
         topOf(closing) - topOf(opening) == (topOf(opening) == L'\u23A7' ? 4 : 3);
}

/// The rows that stand behind a bracket: of a matrix, which is closed, or the cases of a function. Each has
/// its lines from the left.
std::vector<std::vector<zqTextLine*>> RowsBehind(const PageRuns& page, const Bracket& bracket,
                                                 const Bracket* closing) {
  constexpr int32_t kWidest = 50;  // times the size of the letters
  const int32_t em = bracket.em;
  zqRect around = bracket.rect;
  around.left = bracket.rect.right;
  around.right =
      closing != nullptr ? closing->rect.left : zqClampCoord(bracket.rect.right + int64_t{kWidest} * em);
  std::vector<zqTextLine*> lines;
  for (zqTextRun* run : page.Near(around)) {
    zqTextLine* const line = LineOf(*run);
    const zqRect& r = line->m_visRect;
    if (8 * (int64_t{around.left} - r.left) <= em && 4 * (int64_t{r.right} - around.right) <= em &&
        r.Center().y > around.top + em / 4 && r.Center().y < around.bottom &&
        std::ranges::find(lines, line) == lines.end())
      lines.push_back(line);
  }
  std::ranges::stable_sort(lines, {}, [](const zqTextLine* line) { return line->m_visRect.left; });
  const auto baseLineOf = [&](zqTextLine* line) {
    zqTextRun* const letter = LetterAt(page, *line, false);
    return letter != nullptr ? letter->BaseLine(false) : line->m_visRect.Center().y + em / 4;
  };
  const auto isDot = [](zqTextLine* line) { return ConsistsOf(View(NarrowTextOf(*line)), ". "); };
  std::vector<std::vector<zqTextLine*>> rows;
  const auto rowOf = [&](zqTextLine* line, bool nearest) {
    const auto apart = [&](const auto& row) { return std::abs(baseLineOf(line) - baseLineOf(row[0])); };
    const auto row = std::ranges::min_element(rows, {}, apart);
    // The dots for rows that are left out stand above each other.
    const int32_t most = !rows.empty() && isDot(line) && isDot(row->front()) ? em : em / 5;
    return row == rows.end() || nearest || apart(*row) <= most ? row : rows.end();
  };
  int32_t end = bracket.rect.right, column = end + em;  // where all ends, and the first column
  for (zqTextLine* line : lines) {
    const zqRect& r = line->m_visRect;
    if (r.left > column || rowOf(line, false) != rows.end()) continue;
    rows.push_back({line});
    column = std::max(column, r.right);
    end = std::max(end, r.right);
  }
  std::ranges::stable_sort(rows, {}, [&](const auto& row) { return baseLineOf(row[0]); });
  const auto areClose = [&](const auto& row, const auto& next) {
    return 2 * (baseLineOf(next[0]) - baseLineOf(row[0])) < em;
  };
  if (std::ranges::adjacent_find(rows, areClose) != rows.end()) return {};
  // What follows behind cases stands on the line of the middle one.
  for (const bool last : {false, true}) {
    for (zqTextLine* line : lines) {
      const auto row = rowOf(line, closing != nullptr);
      if (row == rows.end() || row->front() == line) continue;
      const bool isMiddle = closing == nullptr && 2 * (row - rows.begin()) + 1 == std::ssize(rows);
      const int64_t gap = int64_t{line->m_visRect.left} - end;
      if (last != isMiddle || (closing == nullptr && 2 * gap > (last ? 0 : 3 * em))) continue;
      row->push_back(line);
      end = std::max(end, line->m_visRect.right);
    }
  }
  return rows;
}

/// Whether a sign stands at half the height of two rows: closer to both than to another line of text.
bool StandsBetween(const zqTextRun& sign, const std::vector<std::vector<zqTextLine*>>& rows) {
  if (rows.size() != 2) return false;
  const int32_t em = EmOf(sign), middle = sign.m_visRect.Center().y;
  const int32_t above = middle - rows[0][0]->m_visRect.Center().y;
  const int32_t below = rows[1][0]->m_visRect.Center().y - middle;
  return 3 * above > em && 3 * below > em && 10 * std::max(above, below) < 9 * em &&
         3 * std::abs(above - below) <= em;
}

/// Puts the rows behind a bracket into one line, with what stands before them and behind.
bool JoinRows(zqCSO& page, const PageRuns& runs) {
  const std::vector<Bracket> closing = BracketsOf(page, false);
  for (const Bracket& bracket : closing) {
    Gatherer gather(*LineOf(*bracket.runs.front()));
    const auto take = [&](zqTextRun* run) { return gather.Take(*run, &bracket.rect); };
    if (!std::ranges::all_of(bracket.runs, take) || !gather.Finish()) return false;
  }
  for (const Bracket& bracket : BracketsOf(page, true)) {
    const int32_t em = bracket.em, middle = bracket.rect.Center().y;
    const Bracket* end = nullptr;
    for (const Bracket& other : closing)
      if (Closes(other, bracket) && (end == nullptr || other.rect.left < end->rect.left)) end = &other;
    const std::vector<std::vector<zqTextLine*>> rows = RowsBehind(runs, bracket, end);
    if (rows.empty() || (!bracket.isTall && !StandsBetween(*bracket.runs[0], rows))) continue;
    std::vector<zqTextRun*> parts;
    zqRect whole;
    if (bracket.isTall) {
      parts = bracket.runs;
      whole = bracket.rect;
    }
    for (const std::vector<zqTextLine*>& row : rows) {
      for (zqTextLine* line : row) {
        std::ranges::copy(zqRunsOf(*line), std::back_inserter(parts));
        whole.Enclose(line->m_visRect);
      }
    }
    if (end != nullptr) {
      std::ranges::copy(end->runs, std::back_inserter(parts));
      whole.Enclose(end->rect);
    }
    Gatherer gather(*LineOf(*bracket.runs.front()));
    if (!std::ranges::all_of(parts, [&](zqTextRun* run) { return gather.Take(*run, &whole); })) return false;
    for (zqTextRun* run : runs.Near(Inflated(whole, em, 0))) {
      const zqRect& r = run->m_visRect;
      const int64_t gap = std::max(int64_t{whole.left} - r.right, int64_t{r.left} - whole.right);
      const bool isBeside = 4 * gap >= -em && gap <= em && 2 * std::abs(r.Center().y - middle) <= em;
      if (isBeside && !run->m_formula.IsValid() && !gather.TakeLineOf(*run)) return false;
    }
    if (!gather.Finish()) return false;
  }
  return true;
}

std::vector<zqTextLine*> FormulasOf(zqCSO& page) {
  std::vector<zqTextLine*> lines = LinesBySize(page);
  std::erase_if(lines, [](zqTextLine* line) { return !HasFormula(*line); });
  return lines;
}

bool JoinHalves(zqCSO& page, const PageRuns& runs) {
  std::vector<zqTextLine*> lines = LinesBySize(page), formulas = FormulasOf(page);
  while (!formulas.empty()) {
    zqTextLine& line = *formulas.back();
    const int32_t em = LargestEm(line);
    const auto half = std::ranges::find_if(lines, [&](zqTextLine* other) {
      return other != &line && RectsOverlap(Inflated(line.m_visRect, em, 0), other->m_visRect) &&
             (AreHalves(runs, line, *other) || FillsGap(runs, *other, line));
    });
    if (half == lines.end()) {
      formulas.pop_back();
      continue;
    }
    Gatherer gather(line);
    if (!gather.TakeLineOf(*zqRunsOf(**half).front()) || !gather.Finish()) return false;
    std::erase(formulas, *half);
    lines.erase(half);
  }
  return true;
}

/// Whether a line says no more than the number of a formula, such as "(3)" behind some dots.
bool IsNumber(zqTextLine& line) {
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(line));
  const std::wstring_view all = View(text);
  const size_t opens = all.find(L'(');
  return all.ends_with(L')') && all.size() - opens <= 6 &&
         all.substr(0, opens).find_first_not_of(L" .\u00B7\u22C5\u2026\u22EF") == all.npos;
}

/// Puts the formulas that a tall bracket closes into one line with it, and with their number behind it.
bool JoinClosedRows(zqCSO& page, const PageRuns& runs) {
  constexpr int32_t kWidest = 50;  // times the size of the letters
  for (const Bracket& bracket : BracketsOf(page, false)) {
    zqTextLine* const own = LineOf(*bracket.runs.front());
    if (zqRunsOf(*own).size() != bracket.runs.size()) continue;  // it closes what another opens
    zqRect around = bracket.rect;
    around.left = zqClampCoord(around.left - int64_t{kWidest} * bracket.em);
    around.right = zqClampCoord(around.right + int64_t{kWidest} * bracket.em);
    std::vector<zqTextLine*> rows, behind;
    for (zqTextRun* run : runs.Near(around)) {
      zqTextLine* const line = LineOf(*run);
      const zqRect& r = line->m_visRect;
      if (!bracket.rect.YProj().IsValInside(r.Center().y) || line == own) continue;
      const bool isBefore = r.right <= bracket.rect.left;
      if (!isBefore && !IsNumber(*line)) continue;
      std::vector<zqTextLine*>& side = isBefore ? rows : behind;
      if (std::ranges::find(side, line) == side.end()) side.push_back(line);
    }
    std::ranges::stable_sort(rows, {}, [](const zqTextLine* line) { return line->m_visRect.Center().y; });
    const auto areInOneRow = [](const zqTextLine* row, const zqTextLine* next) {
      return next->m_visRect.top < row->m_visRect.Center().y;
    };
    if (rows.size() < 2 || !std::ranges::all_of(rows, [](zqTextLine* line) { return HasFormula(*line); }) ||
        std::ranges::adjacent_find(rows, areInOneRow) != rows.end())
      continue;
    zqRect whole = bracket.rect;
    std::vector<zqTextRun*> parts;
    for (zqTextLine* line : rows) {
      std::ranges::copy(zqRunsOf(*line), std::back_inserter(parts));
      whole.Enclose(line->m_visRect);
    }
    parts.insert(parts.end(), bracket.runs.begin(), bracket.runs.end());
    Gatherer gather(*rows.front());
    const auto take = [&](zqTextRun* run) { return gather.Take(*run, &whole); };
    const auto takeLine = [&](zqTextLine* line) { return gather.TakeLineOf(*zqRunsOf(*line).front()); };
    if (!std::ranges::all_of(parts, take) || !std::ranges::all_of(behind, takeLine) || !gather.Finish())
      return false;
  }
  return true;
}

/// The boxes that are drawn round parts of a line, as round the results in a formula.
std::vector<zqRect> BoxesIn(zqTextLine& line, const std::vector<zqRect>& bars,
                            const std::vector<zqRect>& sides) {
  const zqRect text = Inflated(line.m_visRect, LargestEm(line) / 2);
  const std::vector<zqTextRun*> runs = zqRunsOf(line);
  std::vector<zqRect> near, boxes;
  std::ranges::copy_if(sides, std::back_inserter(near),
                       [&](const zqRect& side) { return text.Contains(side, 100); });
  for (const zqRect& left : near) {
    for (const zqRect& right : near) {
      if (left.left >= right.left || std::abs(left.top - right.top) > kTouching ||
          std::abs(left.bottom - right.bottom) > kTouching)
        continue;
      zqRect box = left;
      box.Enclose(right);
      const auto closes = [&](const zqRect& bar) {
        return Inflated(box, kTouching).Contains(bar, 100) && bar.Width() + kTouching >= box.Width();
      };
      const auto isInside = [&](const zqTextRun* run) { return box.Contains(run->m_visRect, 100); };
      const auto inside = std::ranges::count_if(runs, isInside);
      if (inside > 0 && inside < std::ssize(runs) && std::ranges::any_of(bars, closes)) boxes.push_back(box);
    }
  }
  return boxes;
}

}  // namespace

zqFindFormulas::zqFindFormulas(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_changes[zqModifyMoved] = zqTypeTextRun | zqAnyPath;
  m_changes[zqModifyCreated] = zqTypeTextRun | zqTypeFigure | zqTypeArtifact;
}

bool zqFindFormulas::Process(zqCSO* page) {
  if (!PartNames(*page)) return false;
  std::vector<zqRect> bars, sides;
  for (const zqBeam& beam : BeamsOf(PageBeams())) {
    if (!beam.disabled && beam.horizontal != beam.vertical)
      (beam.horizontal ? bars : sides).push_back(beam.rect);
  }
  // What stands in a part of another fraction comes first.
  std::ranges::stable_sort(bars, {}, [](const zqRect& bar) { return bar.Width(); });
  PageRuns runs(*page);
  std::erase_if(bars, [&](const zqRect& bar) { return runs.IsPartOfSign(bar); });
  std::vector<zqCSO*> drawings;
  if (RecognitionMode() == zqModeTag) drawings = zqCollect(*page, zqAnyPath, zqTypeArtifact | zqTypeFigure);
  std::vector<std::pair<zqRect, zqTextRun*>> fractions;  // their bars, and one run of each
  const auto join = [&](const zqRect& bar, const Part& upper, const Part& lower) {
    std::vector<zqTextRun*> beside;
    for (const bool before : {true, false})
      if (zqTextRun* const run = Beside(runs, bar, upper, lower, before); run != nullptr)
        beside.push_back(run);
    for (const auto& [other, run] : fractions)
      if (AreSideBySide(bar, other, std::max(upper.em, lower.em))) beside.push_back(run);
    if (beside.empty() && !IsFractionAlone(runs, upper, lower)) return true;
    zqRect whole = upper.rect;
    whole.Enclose(lower.rect);
    const std::vector<zqTextRun*> brackets = BracketsAt(runs, bar, whole, upper.em);
    beside.insert(beside.begin(), brackets.begin(), brackets.end());
    const auto drawing = std::ranges::find_if(drawings, [&](const zqCSO* object) {
      return Inflated(bar, kTouching).Contains(object->m_visRect, 100);
    });
    zqTextRun* letter = nullptr;
    if (drawing != drawings.end()) {
      letter = zqLetStandFor(*this, {*drawing}, kFractionBar, bar, *upper.runs.front());
      if (letter == nullptr) return SetError(zqStatusNoMemory);
      drawings.erase(drawing);
    }
    fractions.emplace_back(bar, upper.runs.front());
    return Join(bar, upper, lower, beside, letter);
  };
  // One that stands alone is known by another beside it, which may come later.
  std::vector<zqRect> waiting = bars;
  for (size_t known = SIZE_MAX; known != fractions.size();) {
    known = fractions.size();
    std::vector<zqRect> alone;
    for (const zqRect& bar : waiting) {
      const Part upper = PartOf(runs, bar, true), lower = PartOf(runs, bar, false);
      if (!IsFraction(runs, bar, upper, lower, sides)) continue;
      const size_t before = fractions.size();
      if (!join(bar, upper, lower)) return false;
      if (fractions.size() == before) alone.push_back(bar);
    }
    waiting = std::move(alone);
  }
  if (!JoinRoots(runs) || !JoinScripts(*page, runs) || !JoinRows(*page, runs) || !JoinHalves(*page, runs) ||
      !JoinClosedRows(*page, runs))
    return false;
  if (drawings.empty() || sides.empty()) return true;
  // What is drawn round a part of a formula is no drawing with labels.
  std::vector<zqRect> boxes;
  for (zqTextLine* line : FormulasOf(*page))
    std::ranges::copy(BoxesIn(*line, bars, sides), std::back_inserter(boxes));
  const auto isOfBox = [&](const zqRect& rule) {
    return std::ranges::any_of(
        boxes, [&](const zqRect& box) { return Inflated(box, kTouching).Contains(rule, 100); });
  };
  zqObjList<zqCSO> rules;
  for (zqCSO* drawing : drawings)
    if (drawing->IsOfType(zqAnyRule) && isOfBox(drawing->m_visRect)) rules.add(*drawing);
  for (zqBeam& beam : BeamsOf(PageBeams())) beam.disabled |= isOfBox(beam.rect);
  return rules.isEmpty() || CreateArtifacts(&rules, zqArtLayout, 100) != nullptr;
}
