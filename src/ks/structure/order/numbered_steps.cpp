#include "ks/structure/order/numbered_steps.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <tuple>

#include "foundation/caption_labels.h"
#include "foundation/list_labels.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/order/block_parts.h"
#include "model/region.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

using Objects = std::vector<zqCSO*>;

/// What the numbers of one series have in common: the word before them, font and size.
using Look = std::tuple<std::string, uint32_t, int32_t>;

struct Step {
  zqCSO* line;
  int32_t number;
};

Objects LinesWithSteps(const zqCSO& block, const zqOrderFrame& frame) {
  if (!IsOwnText(block) || static_cast<const zqRegion&>(block).m_tableLike) return {};
  return LinesFromTop(block, frame);
}

/// "3." before a step, "Step 3" above it, or a number that its type alone sets apart, as in a disc.
std::optional<std::pair<Look, Step>> StepIn(zqCSO& line) {
  constexpr std::string_view kDigits = "0123456789";
  constexpr size_t kMostDigits = 2;
  const zqTextRun* const run = FirstRunOf(line);
  const zqTmpStr<char> text = Trimmed(NarrowTextOf(line));
  std::string_view count = View(text);
  const std::string word(count.substr(0, count.find_first_of(kDigits)));
  if (run == nullptr || word.find(' ') + 1 != word.size()) return {};
  count.remove_prefix(word.size());
  const size_t digits = std::min(count.find_first_not_of(kDigits), count.size());
  const int32_t number = digits <= kMostDigits ? std::atoi(std::string(count.substr(0, digits)).c_str()) : 0;
  if (number == 0 || CaptionOf(View(WideTextOf(line))) != zqCaptionOf::kNothing) return {};
  if (ReadCountedLabel(count).label.empty() && !count.substr(digits).starts_with(": ")) {
    const auto* const next = static_cast<const zqTextRun*>(run->NextSiblingOfType(zqTypeTextRun));
    if (Trimmed(NarrowTextOf(*run)).length() > static_cast<int32_t>(word.size() + digits) ||
        (next != nullptr && next->m_fontIndex == run->m_fontIndex && next->m_vSize == run->m_vSize))
      return {};
  }
  return {{{word, run->m_fontIndex, static_cast<int32_t>(std::lround(run->m_vSize))}, {&line, number}}};
}

/// Whether the steps of one series are heard out of turn. Where another number than the lowest comes first,
/// a list from the page before ends, and a new one begins.
bool AreScattered(const std::vector<Step>& steps, const zqOrderFrame& frame) {
  constexpr size_t kFewest = 3;
  const auto areApart = [&](const Step& step, const Step& next) {
    return !segm::Overlap(frame.Inline(step.line->m_visRect), frame.Inline(next.line->m_visRect));
  };
  // A block may hold a list in two columns, whose lines nobody has parted yet.
  const auto areBeside = [&](const Step& step, const Step& next) {
    return step.line->Parent() == next.line->Parent() && areApart(step, next);
  };
  // Numbers that fall only down a column are as their author put them: "14. May" above "13. June".
  const auto fallAside = [&](const Step& step, const Step& next) {
    return next.number < step.number && areApart(step, next);
  };
  if (steps.size() < kFewest || std::ranges::adjacent_find(steps, fallAside) == steps.end() ||
      std::ranges::adjacent_find(steps, areBeside) != steps.end())
    return false;
  std::set<int32_t> numbers;
  for (const Step& step : steps) numbers.insert(step.number);
  // Some may stand on the facing page, but no step stands alone.
  const auto hasNeighbour = [&](int32_t number) {
    return numbers.contains(number - 1) || numbers.contains(number + 1);
  };
  return numbers.size() == steps.size() && *numbers.begin() == steps.front().number &&
         std::ranges::all_of(numbers, hasNeighbour);
}

/// A block with the number of the step that it belongs to; 0 for none.
struct StepPart {
  zqCSO* block;
  int32_t number = 0;
};

/// How far apart two objects stand, along both axes.
int64_t Distance(const zqCSO& a, const zqCSO& b) {
  return std::max<int64_t>(GapBetween(a.m_visRect.XProj(), b.m_visRect.XProj()), 0) +
         std::max<int64_t>(GapBetween(a.m_visRect.YProj(), b.m_visRect.YProj()), 0);
}

/// Cuts a block before the steps that do not count on from the one above. Nothing when there is no memory
/// left.
std::vector<StepPart> CutBeforeSteps(zqCSO& block, const std::vector<Step>& steps,
                                     const zqOrderFrame& frame) {
  std::vector<StepPart> pieces{{&block}};
  std::vector<Objects> lines(1);
  int32_t previous = 0;
  for (zqCSO* line : LinesWithSteps(block, frame)) {
    const auto step = std::ranges::find(steps, line, &Step::line);
    if (step != steps.end()) {
      if (previous == 0 || step->number != previous + 1) {
        if (!lines.back().empty()) {
          pieces.push_back({nullptr});
          lines.emplace_back();
        }
        pieces.back().number = step->number;
      }
      previous = step->number;
    }
    lines.back().push_back(line);
  }
  std::vector<zqOrderElem> parts(1);
  parts.front().object = &block;
  for (size_t i = 1; i < pieces.size(); ++i) {
    if (!LiftOut(parts, 0, lines[i])) return {};
    pieces[i].block = parts.back().object;
  }
  if (pieces.size() == 1) return pieces;
  PlaceRound(parts.front(), lines.front());
  for (zqCSO* picture : zqKids(block, zqAnyDiagram)) {
    const auto distance = [&](const StepPart& piece) { return Distance(*piece.block, *picture); };
    if (!std::ranges::min_element(pieces, {}, distance)->block->Append(picture)) return {};
  }
  return pieces;
}

/// Gives what stands at steps, such as their pictures, to the one that it is nearest to, the nearest first.
/// What is not nearer than the limit stays without. Tells how far the farthest stood.
int64_t GiveToSteps(std::span<StepPart> pieces, int64_t limit) {
  int64_t farthest = 0;
  for (;;) {
    StepPart* nearest = nullptr;
    int32_t number = 0;
    int64_t least = limit;
    for (StepPart& piece : pieces) {
      if (piece.number != 0) continue;
      for (const StepPart& step : pieces) {
        if (step.number == 0 || Distance(*piece.block, *step.block) >= least) continue;
        least = Distance(*piece.block, *step.block);
        nearest = &piece;
        number = step.number;
      }
    }
    if (nearest == nullptr) return farthest;
    nearest->number = number;
    farthest = std::max(farthest, least);
  }
}

}  // namespace

bool ReadStepsInTurn(Objects& order, const zqOrderFrame& frame) {
  std::map<Look, std::vector<Step>> series;
  for (const zqCSO* block : order) {
    for (zqCSO* line : LinesWithSteps(*block, frame)) {
      if (const auto step = StepIn(*line)) series[step->first].push_back(step->second);
    }
  }
  const auto scattered =
      std::ranges::find_if(series, [&](const auto& entry) { return AreScattered(entry.second, frame); });
  if (scattered == series.end()) return true;
  std::vector<StepPart> pieces;
  for (zqCSO* block : order) {
    const std::vector<StepPart> more = CutBeforeSteps(*block, scattered->second, frame);
    if (more.empty()) return false;
    pieces.insert(pieces.end(), more.begin(), more.end());
  }
  const auto isStep = [](const StepPart& piece) { return piece.number != 0; };
  const auto first = std::ranges::find_if(pieces, isStep);
  auto last = std::find_if(pieces.rbegin(), pieces.rend(), isStep).base();
  const int64_t farthest = GiveToSteps({first, last}, std::numeric_limits<int64_t>::max());
  // The step that was read last may have its text behind it, as near as the others have theirs. What stands
  // below several columns of steps belongs to none.
  const auto areInColumn = [&](const StepPart& a, const StepPart& b) {
    return segm::Overlap(frame.Inline(a.block->m_visRect), frame.Inline(b.block->m_visRect));
  };
  const auto isBelowColumns = [&](const StepPart& piece) {
    return std::any_of(first, last, [&](const StepPart& one) {
      return areInColumn(one, piece) && std::any_of(first, last, [&](const StepPart& other) {
               return areInColumn(other, piece) && !areInColumn(other, one);
             });
    });
  };
  const auto end = std::find_if(last, pieces.end(), isBelowColumns);
  GiveToSteps({first, end}, 2 * farthest);
  last = std::find_if_not(last, end, isStep);
  std::stable_sort(first, last, [](const StepPart& a, const StepPart& b) { return a.number < b.number; });
  order.clear();
  for (const StepPart& piece : pieces) order.push_back(piece.block);
  return true;
}
