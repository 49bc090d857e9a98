#include "ks/text/formulas/halves.h"

#include <algorithm>
#include <cstdlib>

#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace formulas {
namespace {

/// Whether a run waits for what stands behind its last sign.
bool EndsWithRelation(const zqTextRun& run) {
  const zqTmpStr<wchar_t> text = Trimmed(run.m_unicode);
  return (text.length() > 0 && IsRelation(text[text.length() - 1])) || (text.length() == 1 && HasSum(run));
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

/// Whether two runs stand on one baseline, or beside each other at a sum, which may hang from its own, or at
/// a tall bar or bracket, which has none.
bool AreInOneRow(zqTextRun& run, zqTextRun& other, int32_t em) {
  const auto hangs = [](zqTextRun& sign) {
    return HasLimits(sign) || (!HasLetters(&sign) && 2 * sign.m_visRect.Height() > 3 * EmOf(sign));
  };
  return AreOnOneBaseLine(run, other, em) || (hangs(run) && IsBesideMiddle(run, other)) ||
         (hangs(other) && IsBesideMiddle(other, run));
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
    if (RectsOverlap(r, other) || !AreInOneRow(*run, *zqRunsOf(piece).front(), em)) continue;
    if (other.right <= r.left && (before == nullptr || other.right > before->m_visRect.right)) before = run;
    if (other.left >= r.right && (behind == nullptr || other.left < behind->m_visRect.left)) behind = run;
  }
  return before != nullptr && behind != nullptr && AreOfOneSize(em, LineSize(page, piece)) &&
         2 * (int64_t{r.left} - before->m_visRect.right) < em &&
         2 * (int64_t{behind->m_visRect.left} - r.right) < em;
}

}  // namespace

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

}  // namespace formulas
