#include "ks/text/formulas/bracketed_rows.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <string_view>

#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace formulas {
namespace {

/// A bracket that may stand before several rows, or behind them: the pieces of a tall one from the top, or a
/// sign at the end of a line.
struct Bracket {
  std::vector<zqTextRun*> runs;
  zqRect rect;
  int32_t em = 0;
  bool isTall = false;
  bool isWhole = false;  ///< tall in one piece, and with its match: a bracket, or a bar of a determinant
};

/// What closes that bracket or bar; 0 for other signs.
wchar_t MatchOf(wchar_t sign) {
  constexpr std::wstring_view kOpening = L"([{|\u2016", kClosing = L")]}|\u2016";
  const size_t at = kOpening.find(sign);
  return at == kOpening.npos ? L'\0' : kClosing[at];
}

/// The tall signs in one piece that open, or those that close them. One alone stands behind what it is the
/// end of.
std::vector<Bracket> PairedSignsOf(const std::vector<zqTextRun*>& runs, bool opening) {
  const auto signOf = [](const zqTextRun* run) { return Trimmed(run->m_unicode)[0]; };
  std::vector<Bracket> open, paired;
  std::vector<zqTextRun*> signs, several;  // in a run of their own, or written in one piece, as "]["
  for (zqTextRun* run : runs) {
    const zqTmpStr<wchar_t> text = Trimmed(run->m_unicode);
    if (text.length() > 0 && View(text).find_first_not_of(L"()[]{}|\u2016 ") == std::wstring_view::npos &&
        run->m_visRect.Height() >= 2 * EmOf(*run))
      (text.length() == 1 ? signs : several).push_back(run);
  }
  std::ranges::stable_sort(signs, {}, [](const zqTextRun* run) { return run->m_visRect.left; });
  for (zqTextRun* run : signs) {
    const zqRect& r = run->m_visRect;
    const int32_t em = EmOf(*run);
    // Beside several in one piece nobody can tell which belong together.
    if (std::ranges::any_of(several, [&](const zqTextRun* other) {
          return 2 * std::abs(other->m_visRect.top - r.top) <= em;
        }))
      continue;
    const auto last = std::find_if(open.rbegin(), open.rend(), [&](const Bracket& other) {
      return 2 * std::abs(other.rect.top - r.top) <= em && 2 * std::abs(other.rect.bottom - r.bottom) <= em;
    });
    const Bracket sign{{run}, r, em, true, true};
    if (last != open.rend() && MatchOf(signOf(last->runs[0])) == signOf(run)) {
      paired.push_back(opening ? *last : sign);
      open.erase(std::next(last).base());
    } else if (MatchOf(signOf(run)) != L'\0') {
      open.push_back(sign);
    }
  }
  return paired;
}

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
  std::ranges::copy(PairedSignsOf(runs, opening), std::back_inserter(brackets));
  std::ranges::stable_sort(brackets, {}, [](const Bracket& bracket) { return bracket.rect.Height(); });
  return brackets;
}

/// Whether a tall bracket may close what another one opens: it is as tall, and of its kind.
bool Closes(const Bracket& closing, const Bracket& opening) {
  const auto topOf = [](const Bracket& bracket) { return Trimmed(bracket.runs[0]->m_unicode)[0]; };
  const int32_t em = opening.em, further = topOf(opening) == L'\u23A7' ? 4 : 3;  // in Unicode
  return opening.isTall && closing.isWhole == opening.isWhole && closing.rect.left >= opening.rect.right &&
         2 * std::abs(closing.rect.top - opening.rect.top) <= em &&
         2 * std::abs(closing.rect.bottom - opening.rect.bottom) <= em &&
         topOf(closing) == (opening.isWhole ? MatchOf(topOf(opening)) : topOf(opening) + further);
}

/// The tall bracket that closes what another one opens; null when there is none.
const Bracket* ClosingOf(const Bracket& bracket, const std::vector<Bracket>& closing) {
  const Bracket* end = nullptr;
  for (const Bracket& other : closing)
    if (Closes(other, bracket) && (end == nullptr || other.rect.left < end->rect.left)) end = &other;
  return end;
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
  // The conditions of cases stand in a column of their own, which may be farther away. That behind a matrix
  // is the next one.
  const bool areCases = IsOneOf(Trimmed(bracket.runs[0]->m_unicode)[0], L"\u23A7\u23A8\u23A9\u23AA");
  const auto isOfColumn = [&](const zqTextLine* condition) {
    const auto hasOne = [&](const std::vector<zqTextLine*>& row) {
      return std::ranges::any_of(lines, [&](zqTextLine* line) {
        const auto own = rowOf(line, false);
        return own != rows.end() && &*own == &row && line != row[0] &&
               segm::Overlap(line->m_visRect.XProj(), condition->m_visRect.XProj());
      });
    };
    return areCases && rows.size() > 1 && std::ranges::all_of(rows, hasOne);
  };
  // What follows behind cases stands on the line of the middle one.
  for (const bool last : {false, true}) {
    for (zqTextLine* line : lines) {
      const auto row = rowOf(line, closing != nullptr);
      if (row == rows.end() || row->front() == line) continue;
      const bool isMiddle = closing == nullptr && 2 * (row - rows.begin()) + 1 == std::ssize(rows);
      const int64_t gap = int64_t{line->m_visRect.left} - end;
      if (last != isMiddle) continue;
      if (closing == nullptr && 2 * gap > (last ? 0 : 3 * em) && (last || gap > 3 * em || !isOfColumn(line)))
        continue;
      row->push_back(line);
      end = std::max(end, line->m_visRect.right);
    }
  }
  return rows;
}

/// Whether the rows are those of a determinant or a matrix. Where texts overlap, all was drawn twice, as to
/// look bold.
bool AreOfMatrix(const std::vector<std::vector<zqTextLine*>>& rows, int32_t em) {
  const auto overlap = [em](const zqTextLine* line, const zqTextLine* next) {
    return 4 * (int64_t{line->m_visRect.right} - next->m_visRect.left) > em;
  };
  return rows.size() > 1 && std::ranges::none_of(rows, [&](const std::vector<zqTextLine*>& row) {
           return std::ranges::adjacent_find(row, overlap) != row.end();
         });
}

/// Whether the rows are all that stands between two brackets, and none of it at half their height, as what
/// follows both of two rows does.
bool AreAllBetween(const PageRuns& page, const Bracket& opening, const Bracket& closing,
                   const std::vector<std::vector<zqTextLine*>>& rows) {
  const zqRect inside(opening.rect.top, opening.rect.bottom, opening.rect.right, closing.rect.left);
  return std::ranges::all_of(page.Near(inside), [&](zqTextRun* run) {
    const zqPoint at = run->m_visRect.Center();
    if (!inside.XProj().IsValInside(at.x) || !inside.YProj().IsValInside(at.y)) return true;
    const auto hasIt = [&](const std::vector<zqTextLine*>& row) {
      return std::ranges::find(row, LineOf(*run)) != row.end();
    };
    const int32_t middle = LineOf(*run)->m_visRect.Center().y;
    return std::ranges::any_of(rows, hasIt) &&
           (rows.size() % 2 != 0 || 4 * std::abs(middle - inside.Center().y) > opening.em);
  });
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

/// Whether a line says no more than the number of a formula, such as "(3)" behind some dots.
bool IsNumber(zqTextLine& line) {
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(line));
  const std::wstring_view all = View(text);
  const size_t opens = all.find(L'(');
  return all.ends_with(L')') && all.size() - opens <= 6 &&
         all.substr(0, opens).find_first_not_of(L" .\u00B7\u22C5\u2026\u22EF") == all.npos;
}

}  // namespace

std::vector<zqRect> InsidesOfBrackets(zqCSO& page) {
  std::vector<zqRect> insides;
  const std::vector<Bracket> closing = BracketsOf(page, false);
  if (closing.empty()) return insides;
  for (const Bracket& bracket : BracketsOf(page, true)) {
    const Bracket* const end = ClosingOf(bracket, closing);
    if (end == nullptr) continue;
    insides.push_back(bracket.rect);
    insides.back().left = bracket.rect.right;
    insides.back().right = end->rect.left;
  }
  return insides;
}

bool JoinRows(zqCSO& page, const PageRuns& runs) {
  const std::vector<Bracket> closing = BracketsOf(page, false);
  for (const Bracket& bracket : closing) {
    if (bracket.isWhole) continue;
    Gatherer gather(*LineOf(*bracket.runs.front()));
    const auto take = [&](zqTextRun* run) { return gather.Take(*run, &bracket.rect); };
    if (!std::ranges::all_of(bracket.runs, take) || !gather.Finish()) return false;
  }
  for (const Bracket& bracket : BracketsOf(page, true)) {
    const int32_t em = bracket.em, middle = bracket.rect.Center().y;
    const Bracket* const end = ClosingOf(bracket, closing);
    const std::vector<std::vector<zqTextLine*>> rows = RowsBehind(runs, bracket, end);
    if (rows.empty() || (!bracket.isTall && !StandsBetween(*bracket.runs[0], rows)) ||
        (bracket.isWhole && (end == nullptr || bracket.runs[0]->m_formula.IsValid() ||
                             !AreOfMatrix(rows, em) || !AreAllBetween(runs, bracket, *end, rows))))
      continue;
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

bool JoinClosedRows(zqCSO& page, const PageRuns& runs) {
  constexpr int32_t kWidest = 50;  // times the size of the letters
  for (const Bracket& bracket : BracketsOf(page, false)) {
    if (bracket.isWhole) continue;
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

bool JoinPieces(zqCSO& page, const PageRuns& runs) {
  for (const bool opening : {true, false}) {
    for (const Bracket& bracket : BracketsOf(page, opening)) {
      if (bracket.runs.size() < 2) continue;
      // One of them may be in that line already, and else what stands right behind a bracket that opens, or
      // before one that closes, tells it.
      const auto isOther = [&](const zqTextRun* run) {
        return std::ranges::find(bracket.runs, run) == bracket.runs.end();
      };
      zqTextLine* line = nullptr;
      for (zqTextRun* piece : bracket.runs)
        if (std::ranges::any_of(zqRunsOf(*LineOf(*piece)), isOther)) line = LineOf(*piece);
      int64_t least = bracket.em;
      for (zqTextRun* run :
           line == nullptr ? runs.Near(Inflated(bracket.rect, bracket.em, 0)) : std::vector<zqTextRun*>()) {
        const zqRect place = runs.PlaceOf(*run);
        const int64_t gap =
            opening ? int64_t{place.left} - bracket.rect.right : int64_t{bracket.rect.left} - place.right;
        if (!isOther(run) || 4 * gap < -bracket.em || gap >= least ||
            3 * std::abs(int64_t{place.Center().y} - bracket.rect.Center().y) > bracket.em)
          continue;
        least = gap;
        line = LineOf(*run);
      }
      const auto isThere = [&](zqTextRun* piece) { return LineOf(*piece) == line; };
      if (line == nullptr || !HasFormula(*line) || std::ranges::all_of(bracket.runs, isThere)) continue;
      Gatherer gather(*line);
      const auto take = [&](zqTextRun* run) { return gather.Take(*run, &bracket.rect); };
      if (!std::ranges::all_of(bracket.runs, take) || !gather.Finish()) return false;
    }
  }
  return true;
}

}  // namespace formulas
