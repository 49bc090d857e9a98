#include "ks/structure/order/cut_sentences.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include "foundation/list_labels.h"
#include "foundation/word_count.h"
#include "ks/common/geometry.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/order/block_parts.h"
#include "model/container.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

/// The first and the last line of a text, which a picture may be drawn over; null in all else.
struct Ends {
  Ends(const zqCSO& block, const zqOrderFrame& frame) {
    if (!block.IsOfType(zqTypeRegion)) return;
    for (zqCSO* kid : zqKids(block, zqTypeTextLine)) {
      auto* const line = static_cast<zqTextLine*>(kid);
      const zqRect own = frame.AsRead(line->m_visRect);
      place.Enclose(own);
      if (first == nullptr || own.top < frame.AsRead(first->m_visRect).top) first = line;
      if (last == nullptr || own.bottom > frame.AsRead(last->m_visRect).bottom) last = line;
    }
  }

  bool GoesOnIn(const Ends& other) const { return IsSentenceCut(*last, *other.first); }
  bool GoesOnRightBelow(const Ends& other) const {
    return StandsBelow(*last, *other.first) && GoesOnIn(other);
  }

  zqRect place;
  zqTextLine *first = nullptr, *last = nullptr;
};

/// The text in which the sentence or title at the end of another one goes on right below, though something
/// beside it was to be read first, such as a code with its label. The other one itself when there is none.
size_t RestBelow(const std::vector<zqCSO*>& order, size_t text, const zqOrderFrame& frame) {
  constexpr size_t kMostBetween = 8;
  constexpr int kFewestWords = 4;  // others may name what stands beside them
  const Ends before(*order[text], frame);
  if (before.last == nullptr || CountWords(View(WideTextOf(*before.last))) < kFewestWords) return text;
  zqRect between;
  for (size_t i = text + 1; i < order.size() && i - text <= kMostBetween + 1; ++i) {
    const Ends next(*order[i], frame);
    if (next.first == nullptr) continue;
    if (StandsBelow(*before.last, *next.first))
      return before.GoesOnIn(next) && !segm::Overlap(between.XProj(), next.place.XProj()) ? i : text;
    if (next.place.top < before.place.bottom) return text;  // it stands beside the other one, too
    between.Enclose(next.place);
  }
  return text;
}

/// The list at the end of a text, by the number of its last item. That may be a line of its own.
class CountedList {
 public:
  CountedList(const zqCSO& text, const zqOrderFrame& frame) : m_frame(frame) {
    for (const zqCSO* line : LinesFromTop(text, frame)) {
      if (std::string label = LabelOf(*line); !label.empty()) {
        m_label = std::move(label);
        m_place = frame.AsRead(line->m_visRect);
      } else if (!HangsIn(*line)) {
        m_label.clear();
      }
    }
  }

  /// Where the items end that count on from a line on; that line when none does.
  size_t EndIn(const std::vector<zqCSO*>& lines, size_t from) {
    const auto isNext = [&](const zqCSO* line) {
      return !HangsIn(*line) && IsInRow(*line, *lines[from]) && IsNextLabel(m_label, LabelOf(*line));
    };
    while (from < lines.size() && !m_label.empty()) {
      const auto item = std::find_if(lines.begin() + static_cast<std::ptrdiff_t>(from), lines.end(), isNext);
      if (item == lines.end()) break;
      m_label = LabelOf(**item);
      const zqCSO& first = *lines[from];
      const auto goesOn = [&](size_t at) {
        auto &line = static_cast<zqTextLine&>(*lines[at - 1]), &next = static_cast<zqTextLine&>(*lines[at]);
        return LabelOf(next).empty() && StandsBelow(line, next) && !EndsEarly(line, next);
      };
      while (from < lines.size() && (IsInRow(*lines[from], first) || HangsIn(*lines[from]) || goesOn(from)))
        ++from;
    }
    return from;
  }

 private:
  static std::string LabelOf(const zqCSO& line) {
    return ReadCountedLabel(std::string(View(Trimmed(NarrowTextOf(line)))) + " A").label;
  }
  bool HangsIn(const zqCSO& line) const {
    return m_frame.AsRead(line.m_visRect).left > m_place.left + m_place.Height() / 2;
  }
  bool IsInRow(const zqCSO& line, const zqCSO& other) const {
    return std::abs(m_frame.AsRead(line.m_visRect).top - m_frame.AsRead(other.m_visRect).top) <
           m_place.Height() / 2;
  }

  const zqOrderFrame& m_frame;
  std::string m_label;
  zqRect m_place;
};

/// Where a text goes round a box: the lines below the box that end the paragraph beside it, and the items
/// with which its list goes on.
std::vector<zqCSO*> RestRoundBox(const zqCSO& text, const zqCSO& box, const zqCSO& below,
                                 const zqOrderFrame& frame) {
  const Ends before(text, frame), aside(box, frame), next(below, frame);
  if (before.last == nullptr || aside.last == nullptr || next.first == nullptr || before.GoesOnIn(aside) ||
      aside.GoesOnRightBelow(next) || !segm::Overlap(aside.place.YProj(), before.place.YProj()) ||
      !segm::Overlap(aside.place.XProj(), next.place.XProj()) ||
      segm::Overlap(aside.place.XProj(), frame.AsRead(before.last->m_visRect).XProj()))
    return {};
  std::vector<zqCSO*> lines = LinesFromTop(below, frame);
  const auto ends = [](zqCSO* a, zqCSO* b) {
    auto &line = static_cast<zqTextLine&>(*a), &other = static_cast<zqTextLine&>(*b);
    return !StandsBelow(line, other) || (EndsEarly(line, other) && !IsSentenceCut(line, other));
  };
  size_t end = 0;
  if (before.GoesOnRightBelow(next)) {
    const auto last = std::ranges::adjacent_find(lines, ends);
    end = last == lines.end() ? lines.size() : static_cast<size_t>(last - lines.begin()) + 1;
  }
  lines.resize(CountedList(text, frame).EndIn(lines, end));
  return lines;
}

/// Gives a text the end of its last paragraph or list, so that the box comes behind that. Whether there was
/// any.
bool GoesRoundBox(std::vector<zqCSO*>& order, size_t text, const zqOrderFrame& frame) {
  zqCSO &before = *order[text], &below = *order[text + 2];
  const std::vector<zqCSO*> rest = RestRoundBox(before, *order[text + 1], below, frame);
  if (rest.empty() || !std::ranges::all_of(rest, [&](zqCSO* line) { return before.Append(line); }))
    return false;
  for (zqCSO* block : {&before, &below}) {
    zqRect place;
    for (const zqCSO* kid : zqAllKids(*block)) place.Enclose(kid->m_visRect);
    PlaceContainer(static_cast<zqContainer&>(*block), place);
  }
  if (below.FirstKid() == nullptr && zqCSO::Delete(&below, false))
    order.erase(order.begin() + static_cast<std::ptrdiff_t>(text) + 2);
  return true;
}

}  // namespace

bool IsSentenceCut(const zqTextLine& line, const zqTextLine& next) {
  constexpr float kSameSize = 0.5f;  // points
  const zqTextRun *const a = FirstRunOf(line), *const b = FirstRunOf(next);
  return a != nullptr && b != nullptr && std::abs(a->m_hSize - b->m_hSize) < kSameSize &&
         GoesOnWithSmallLetter(View(Trimmed(WideTextOf(line))), View(Trimmed(WideTextOf(next))));
}

void KeepSentencesWhole(std::vector<zqCSO*>& order, const zqOrderFrame& frame) {
  for (size_t i = 0; i + 2 < order.size(); ++i) {
    const size_t rest = RestBelow(order, i, frame);
    if (rest > i + 1) std::rotate(&order[i + 1], &order[rest], &order[rest] + 1);
  }
  for (size_t i = 0; i + 2 < order.size();) {
    if (!GoesRoundBox(order, i, frame)) ++i;
  }
}
