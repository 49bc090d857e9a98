#pragma once
#include <cstdint>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "foundation/placed.h"
#include "foundation/rect.h"

class zqCSO;
class zqTextLine;
class zqTextRun;

// What the steps of "Find Formulas" ask of the text of a page.

namespace formulas {

inline constexpr int32_t kTouching = 4;  // units

/// The first half of the letters of formulas, which are characters of their own.
inline constexpr wchar_t kMathematical = 0xD835;

zqTextLine* LineOf(zqTextRun& run);

/// The upright runs of a page that stand in lines.
class PageRuns {
 public:
  explicit PageRuns(zqCSO& page);
  /// Takes out the bars that are one with a sign: that of a root, which hangs from its bar, or the point of
  /// an arrow.
  void TakeBarsOfSigns(std::vector<zqRect>& bars);
  /// The signs of roots, with what each stands before: the first letter below its bar.
  std::vector<std::pair<zqTextRun*, zqTextRun*>> Roots() const;
  /// From the baseline up. Some fonts tell that their signs are far taller, and none how far that of a root
  /// hangs down.
  zqRect PlaceOf(const zqTextRun& run) const;
  /// Whether a letter or a sign stands between two that follow each other.
  bool HasBetween(const zqRect& a, const zqRect& b) const;
  std::vector<zqTextRun*> Near(const zqRect& rect) const { return m_runs.Near(rect); }

 private:
  bool HasBarAbove(const zqTextRun& sign, const zqRect& bar, const std::vector<zqRect>& bars) const;
  bool IsPartOfSign(const zqRect& bar, const std::vector<zqRect>& bars);

  zqPlaced<zqTextRun*> m_runs;
  std::unordered_map<const zqTextRun*, zqRect> m_roots;
};

// --- Signs and letters

/// Or digits, or signs that stand for a quantity as letters do.
bool HasLetters(zqTextRun* run);
/// "≈", "≤" and the like, but for "=", which stands in tables and lists as well.
inline bool IsRelation(wchar_t c) { return c >= L'\u2243' && c <= L'\u228B'; }
/// Whether a run is one sign that relates what stands before it to what follows, such as "=" or an arrow.
bool Relates(const zqTextRun& run);
/// The names of functions in a text that may tell below them what they run over, as "max" and "lim sup" do:
/// where each begins and ends.
std::vector<std::pair<size_t, size_t>> NamesIn(std::string_view text);
/// Whether a run says no more than such a name.
bool IsName(const zqTextRun& run);
/// Whether a sum, a product or an integral is in the run.
bool HasSum(const zqTextRun& run);
/// Whether the run is a sign that has its limits above and below it: a sum, a product, an integral; or a name
/// that has one below it.
bool HasLimits(const zqTextRun& run);
/// Whether a letter stands beside such a sign and at half its height, above the lower limit of an integral
/// and below the upper one. A lower limit that stands behind its sign reaches below it.
bool IsBesideMiddle(const zqTextRun& sign, zqTextRun& letter);

// --- Sizes

/// The largest type of a line.
int32_t LargestEm(zqTextLine& line);
/// How large the letters are beside a run. Signs are drawn as large as a formula needs them: 0 when there are
/// no others. What a sum is of may stand in a line of its own.
int32_t LetterSize(const PageRuns& page, zqTextRun& run);
/// The size of a line's letters, or of those beside its sum.
int32_t LineSize(const PageRuns& page, zqTextLine& line);
bool AreOfOneSize(int64_t em, int64_t other);
bool AreOnOneBaseLine(zqTextRun& run, zqTextRun& other, int32_t em);

// --- Lines

/// The upright lines of a page, those in the smallest type first, and of one size from left to right.
std::vector<zqTextLine*> LinesBySize(zqCSO& page);
/// What stands on the baseline where a line ends, or where it begins; null when all is part of formulas.
zqTextRun* LetterAt(const PageRuns& page, zqTextLine& line, bool end);
/// Whether a part of a formula was put into the line: that of a fraction, or an exponent.
bool HasParts(zqTextLine& line);
/// Whether a line has a formula: such parts, mathematical letters, sums, relations, or accents of their own.
bool HasFormula(zqTextLine& line);
/// The lines that have, in the order of LinesBySize.
std::vector<zqTextLine*> FormulasOf(zqCSO& page);

/// Takes runs into a line, and tidies up the lines that they come from.
class Gatherer {
 public:
  explicit Gatherer(zqTextLine& line) : m_line(line), m_changed{&line} {}
  /// With a place, the run is a part of a formula that fills it.
  bool Take(zqTextRun& run, const zqRect* place = nullptr);
  /// A part of a formula is to be read right behind another one.
  bool TakeBehind(zqTextRun& part, zqTextRun& run);
  /// A run that has just been made, and stands in no line.
  bool Add(zqTextRun& run, const zqRect& place);
  /// The line of that run, if it is another one.
  bool TakeLineOf(zqTextRun& run);
  bool Finish();

 private:
  void Note(zqTextRun& run, const zqRect* place);

  zqTextLine& m_line;
  std::vector<zqTextLine*> m_changed;
};

}  // namespace formulas
