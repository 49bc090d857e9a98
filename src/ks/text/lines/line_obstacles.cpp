#include "ks/text/lines/line_obstacles.h"

#include <algorithm>
#include <set>
#include <unordered_map>
#include <utility>

#include "ks/common/directions.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/close_columns.h"
#include "model/cso.h"
#include "model/obj_iter.h"
#include "model/text_run.h"

namespace {

/// Whether something above a text is at least as wide.
bool ReachesOver(const zqRect& above, const zqRect& text) {
  const int32_t tolerance = text.Height() / 4;
  return above.left <= text.left + tolerance && above.right >= text.right - tolerance;
}

/// Whether there are two, side by side with a gap between them.
bool AreApart(const zqRect* a, const zqRect* b, int32_t gap) {
  return a != nullptr && b != nullptr &&
         int64_t{std::max(a->left, b->left)} - std::min(a->right, b->right) > gap;
}

/// A line that was drawn by hand is a rule, too, though not quite upright.
bool IsSteep(const zqCSO& line) {
  constexpr int64_t kSteep = 10;  // times as high as wide
  return line.m_visRect.Height() > kSteep * line.m_visRect.Width();
}

/// Whether something stands between two texts as a letter does that was drawn as an outline: a blank behind
/// the one, and close to the other. A rule is thinner.
bool StandsInWord(const zqEdges& edges, const zqRect& before, const zqRect& drawing, const zqRect& after) {
  const int32_t size = std::max(edges.Block(before), edges.Block(after)), height = edges.Block(drawing);
  const int32_t width = edges.Inline(drawing);
  return height <= size && width <= height && 4 * width >= height && 2 * height >= size &&
         2 * (edges.Start(drawing) - edges.End(before)) <= size &&
         8 * (edges.Start(after) - edges.End(drawing)) <= size;
}

}  // namespace

void zqLineObstacles::Find(zqCSO& page) {
  m_blocks = Find(page, zqTypeRect | zqTypeParallelogram | zqTypeAnnot | zqAnyDiagram);
  m_horizontalRules = Find(page, zqTypeHorizontalLine);
  m_verticalRules = Find(page, zqTypeVerticalLine | zqTypeGraphicLine);
  LeaveOutSquares(page, m_verticalRules);
  m_pictures = Find(page, zqTypeFigure | zqTypeImage).byTop;
  std::ranges::sort(m_pictures, {}, &zqRect::bottom);
}

void zqLineObstacles::FindCloseColumns(zqCSO& page) {
  m_columnGaps = zqFindCloseColumns(page);
  std::vector<const zqRect*> gaps;
  for (const zqRect& gap : m_columnGaps) gaps.push_back(&gap);
  m_closeColumns = Sorted(std::move(gaps));
}

/// The rules of squared paper run through more words than between them.
void zqLineObstacles::LeaveOutSquares(zqCSO& page, Obstacles& verticalRules) {
  if (verticalRules.byLeft.empty()) return;
  std::unordered_map<const zqRect*, int32_t> parted;
  const auto count = [&](const zqRect& row, int32_t left, int32_t right, int32_t change) {
    auto at = std::upper_bound(verticalRules.byLeft.begin(), verticalRules.byLeft.end(), left,
                               [](int32_t value, const zqRect* r) { return value < r->left; });
    for (; at != verticalRules.byLeft.end() && (*at)->left < right; ++at) {
      if ((*at)->right < right && (*at)->top < row.top && (*at)->bottom > row.bottom) parted[*at] += change;
    }
  };
  const zqRect* previous = nullptr;
  for (const zqTextRun* run : zqRunsOf(page, zqTypeArtifact)) {
    const zqRect& word = run->m_visRect;
    count(word, word.left, word.right, -1);
    if (previous != nullptr && segm::Overlap(previous->YProj(), word.YProj()))
      count(word, previous->right, word.left, 1);
    previous = &word;
  }
  // A rule of a form may run through a word or two. On squared paper most do.
  const auto runsThrough = [](const auto& rule) { return rule.second < 0; };
  if (2 * std::ranges::count_if(parted, runsThrough) <= std::ssize(parted)) return;
  // All are of one length, also the one that happens to run between the bullets and their text.
  std::set<std::pair<int32_t, int32_t>> lengths;
  for (const auto& rule : parted) {
    if (runsThrough(rule)) lengths.emplace(rule.first->top, rule.first->bottom);
  }
  const auto isSquare = [&](const zqRect* rule) { return lengths.contains({rule->top, rule->bottom}); };
  std::erase_if(verticalRules.byLeft, isSquare);
  std::erase_if(verticalRules.byTop, isSquare);
}

zqLineObstacles::Obstacles zqLineObstacles::Find(zqCSO& page, uint32_t types) {
  std::vector<const zqRect*> found;
  zqObjBag_It<zqCSO> objects(page, types);
  while (const zqCSO* object = objects++) {
    if (object->m_visRect.IsValid() && !(object->IsOfType(zqTypeGraphicLine) && !IsSteep(*object)))
      found.push_back(&object->m_visRect);
  }
  return Sorted(std::move(found));
}

zqLineObstacles::Obstacles zqLineObstacles::Sorted(std::vector<const zqRect*> rects) {
  Obstacles found{rects, std::move(rects)};
  std::sort(found.byLeft.begin(), found.byLeft.end(),
            [](const zqRect* a, const zqRect* b) { return a->left < b->left; });
  std::sort(found.byTop.begin(), found.byTop.end(),
            [](const zqRect* a, const zqRect* b) { return a->top < b->top; });
  return found;
}

bool zqLineObstacles::StandsBetween(zqCSO& measure, const zqRect& a, const zqRect& b) const {
  const zqWritingMode mode = measure.EffectiveWritingMode();
  const bool horizontal = IsModeOfRows(mode) || mode == zqWriteHorz;
  return StandsBetween(m_blocks, measure, a, b) || StandsBetween(m_closeColumns, measure, a, b) ||
         StandsBetween(horizontal ? m_verticalRules : m_horizontalRules, measure, a, b) ||
         (horizontal && (AreApart(RuleAbove(a), RuleAbove(b), std::max(a.Height(), b.Height())) ||
                         AreApart(PictureAbove(a), PictureAbove(b), std::max(a.Height(), b.Height()))));
}

const zqRect* zqLineObstacles::RuleAbove(const zqRect& text) const {
  constexpr int32_t kLeastRoom = 8;  // heights of the text below; the bar of a fraction is shorter
  const int32_t height = text.Height();
  auto at = std::ranges::upper_bound(m_horizontalRules.byTop, text.top - height, {}, &zqRect::top);
  for (; at != m_horizontalRules.byTop.end() && (*at)->top < text.top; ++at)
    if (ReachesOver(**at, text) && (*at)->Width() > kLeastRoom * height) return *at;
  return nullptr;
}

const zqRect* zqLineObstacles::PictureAbove(const zqRect& text) const {
  auto at = std::ranges::upper_bound(m_pictures, text.top - text.Height(), {}, &zqRect::bottom);
  for (; at != m_pictures.end() && (*at)->bottom <= text.top + text.Height() / 4; ++at)
    if (ReachesOver(**at, text)) return *at;
  return nullptr;
}

bool zqLineObstacles::StandsBetween(const Obstacles& obstacles, zqCSO& measure, const zqRect& a,
                                    const zqRect& b) {
  if (obstacles.byLeft.empty()) return false;
  const zqEdges edges = measure.Edges();

  // Only what begins within the gap can lie in it, whichever way the text runs along its axis.
  const zqRect unit(0, 1, 0, 0);
  const bool alongX = edges.Inline(unit) == 0;
  const auto low = [alongX](const zqRect& r) { return alongX ? r.left : r.top; };
  const auto high = [alongX](const zqRect& r) { return alongX ? r.right : r.bottom; };
  const int32_t gapLow = std::min(high(a), high(b)), gapHigh = std::max(low(a), low(b));
  const auto& sorted = alongX ? obstacles.byLeft : obstacles.byTop;
  auto at = std::upper_bound(sorted.begin(), sorted.end(), gapLow,
                             [low](int32_t value, const zqRect* r) { return value < low(*r); });
  for (; at != sorted.end() && low(**at) < gapHigh; ++at) {
    const zqRect& r = **at;
    if (edges.End(a) < edges.Start(r) && edges.End(r) < edges.Start(b) &&
        edges.Before(r) < std::min(edges.After(a), edges.After(b)) &&
        edges.After(r) > std::max(edges.Before(a), edges.Before(b)) && !StandsInWord(edges, a, r, b))
      return true;
  }
  return false;
}
