#include "ks/text/lines/fractions.h"

#include <algorithm>
#include <cstdlib>
#include <unordered_map>
#include <vector>

#include "foundation/rect_index.h"
#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/geometry.h"
#include "ks/common/tree_tools.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

zqTextLine* LineOf(zqTextRun& run) { return static_cast<zqTextLine*>(run.GetMy(zqTypeTextLine)); }

constexpr int32_t kTouching = 4;  // units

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
      const bool isRoot = std::abs(int64_t{r.right} - bar.left) <= kTouching;
      if (isRoot) m_roots[run] = {bar.top, bar.top + r.Height(), r.left, r.right};
      found |= isRoot || std::abs(int64_t{r.left} - bar.right) <= kTouching;
    }
    return found;
  }
  /// Fonts do not tell how far the sign of a root hangs down.
  const zqRect& PlaceOf(const zqTextRun& run) const {
    const auto root = m_roots.find(&run);
    return root != m_roots.end() && !run.m_fraction.IsValid() ? root->second : run.PlaceInLine();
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
    const zqRect& r = page.PlaceOf(*run);
    const int32_t slack = EmOf(*run) / 4;
    const bool reachesOver = 3 * gapTo(r) < -r.Height();  // more than a tall sign does
    return r.left < bar.left - slack || r.right > bar.right + slack || reachesOver;
  });
  std::ranges::stable_sort(near, {}, [&](const zqTextRun* run) { return gapTo(page.PlaceOf(*run)); });
  for (zqTextRun* run : near) {
    const zqRect& r = page.PlaceOf(*run);
    const int32_t em = std::max(part.em, EmOf(*run));
    // A lowered letter stands farther from the bar, but beside others.
    if (100 * gapTo(r) > int64_t{kFarthest} * em &&
        (part.runs.empty() || 2 * zqYProjOverlap(r, part.rect) < r.Height()))
      continue;
    part.em = em;
    part.runs.push_back(run);
    part.rect.Enclose(r);
  }
  std::ranges::stable_sort(part.runs, {}, [&](const zqTextRun* run) { return page.PlaceOf(*run).left; });
  return part;
}

/// The run that stands beside the bar, as the sign before a fraction does: at half its height.
zqTextRun* Beside(const PageRuns& page, const zqRect& bar, const Part& upper, const Part& lower,
                  bool before) {
  constexpr int32_t kReach = 150;                        // percent of an em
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
    if (!atHalfHeight || gap <= 0 || 100 * gap > kReach * own || gap >= least) continue;
    if (std::ranges::count(upper.runs, run) + std::ranges::count(lower.runs, run) > 0) continue;
    nearest = run;
    least = gap;
  }
  return nearest;
}

/// Whether a bar parts the two, and neither a rule two rows nor a line a word from what stands below.
bool IsFraction(const zqRect& bar, const Part& upper, const Part& lower, const std::vector<zqRect>& sides) {
  constexpr int64_t kLeastFilled = 40;  // percent of the bar
  // The arrows of a drawing may be letters of a font, with numbers at them.
  const auto hasWords = [](zqTextRun* run) {
    return run->HasGlyphType(~uint32_t{zqGlyphPunct | zqGlyphSymbol | zqGlyphOther});
  };
  if (std::ranges::none_of(upper.runs, hasWords) || std::ranges::none_of(lower.runs, hasWords)) return false;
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

bool Join(const zqRect& bar, const Part& upper, const Part& lower, zqTextRun* before, zqTextRun* after) {
  zqTextLine& line = *LineOf(before != nullptr ? *before : *after);
  std::vector<zqTextLine*> left;
  const auto move = [&](zqTextRun& run) {
    zqTextLine* const from = LineOf(run);
    if (from != &line && std::ranges::find(left, from) == left.end()) left.push_back(from);
    return line.Append(&run);
  };
  zqRect whole = bar;
  whole.Enclose(upper.rect);
  whole.Enclose(lower.rect);
  for (const Part* part : {&upper, &lower}) {
    for (zqTextRun* run : part->runs) {
      run->m_fraction = whole;
      if (!move(*run)) return false;
    }
  }
  if (before != nullptr && after != nullptr && LineOf(*after) != &line) {
    for (zqTextRun* run : zqRunsOf(*LineOf(*after))) {
      if (!move(*run)) return false;
    }
  }
  left.push_back(&line);
  for (zqTextLine* changed : left) {
    if (changed->NumKids(true) == 0) {
      if (!zqCSO::Delete(changed, false)) return false;
      continue;
    }
    changed->CalculateBounds(false, zqDefaultShift);
    if (!changed->Reorder()) return false;
    changed->GlyphTypes(true);
    changed->CalculateBaseLine();
  }
  return true;
}

}  // namespace

zqFindFractions::zqFindFractions(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_changes[zqModifyMoved] = zqTypeTextRun;
}

bool zqFindFractions::Process(zqCSO* page) {
  std::vector<zqRect> bars, sides;
  for (const zqBeam& beam : BeamsOf(PageBeams())) {
    if (!beam.disabled && beam.horizontal != beam.vertical)
      (beam.horizontal ? bars : sides).push_back(beam.rect);
  }
  if (bars.empty()) return true;
  // What stands in a part of another fraction comes first.
  std::ranges::stable_sort(bars, {}, [](const zqRect& bar) { return bar.Width(); });
  PageRuns runs(*page);
  std::erase_if(bars, [&](const zqRect& bar) { return runs.IsPartOfSign(bar); });
  for (const zqRect& bar : bars) {
    const Part upper = PartOf(runs, bar, true), lower = PartOf(runs, bar, false);
    if (!IsFraction(bar, upper, lower, sides)) continue;
    zqTextRun *const before = Beside(runs, bar, upper, lower, true), *const after = Beside(runs, bar, upper,
                                                                                           lower, false);
    if ((before != nullptr || after != nullptr) && !Join(bar, upper, lower, before, after)) return false;
  }
  return true;
}
