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
#include "ks/structure/order/steps.h"
#include "ks/structure/order/text_parts.h"
#include "model/container.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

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

/// Where a text goes round a box or picture: the lines below that which end the paragraph beside it, and the
/// items with which its list goes on.
std::vector<zqCSO*> RestRoundBox(zqCSO& text, zqCSO& box, zqCSO& below, const zqOrderFrame& frame) {
  const auto whole = [&](zqCSO& block) { return TextPart(block, LinesFromTop(block, frame), frame); };
  const TextPart before = whole(text), aside = whole(box), next = whole(below);
  const auto goesOnRightBelow = [&](const TextPart& part) {
    return part.last != nullptr && StandsBelow(*part.last, *next.first) && part.GoesOnIn(next);
  };
  if (before.last == nullptr || next.first == nullptr ||
      (aside.last == nullptr && !box.IsOfType(zqTypeFigure)) || before.GoesOnIn(aside) ||
      goesOnRightBelow(aside) || !segm::Overlap(aside.place.YProj(), before.place.YProj()) ||
      !segm::Overlap(aside.place.XProj(), next.place.XProj()) ||
      segm::Overlap(aside.place.XProj(), frame.AsRead(before.last->m_visRect).XProj()))
    return {};
  std::vector<zqCSO*> lines = LinesFromTop(below, frame);
  const auto ends = [](zqCSO* a, zqCSO* b) {
    auto &line = static_cast<zqTextLine&>(*a), &other = static_cast<zqTextLine&>(*b);
    return !StandsBelow(line, other) || (EndsEarly(line, other) && !IsSentenceCut(line, other));
  };
  size_t end = 0;
  if (goesOnRightBelow(before)) {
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

/// Where a column goes on that was left amid a sentence for what stands beside its rest; the end of the order
/// when it was not.
size_t RestOfColumn(const std::vector<zqCSO*>& order, size_t text, const zqOrderFrame& frame) {
  constexpr int kFewestWords = 5;  // of a sentence; others may be in a table
  const auto whole = [&](zqCSO& block) { return TextPart(block, LinesFromTop(block, frame), frame); };
  if (!IsOwnText(*order[text])) return order.size();
  const TextPart before = whole(*order[text]);
  if (before.last == nullptr || !IsFull(*before.last) ||
      CountWords(View(WideTextOf(*before.last))) < kFewestWords)
    return order.size();
  for (size_t rest = text + 1; rest < order.size(); ++rest) {
    const zqRect place = frame.AsRead(order[rest]->m_visRect);
    if (!segm::Overlap(place.XProj(), before.place.XProj())) continue;
    // One that reaches into the next column holds other text as well.
    const int32_t rim = before.last->m_visRect.Height();
    if (!IsOwnText(*order[rest]) || place.left < before.place.left - rim ||
        place.right > before.place.right + rim)
      break;
    const TextPart next = whole(*order[rest]);
    return next.first != nullptr && StandsBelow(*before.last, *next.first) && before.GoesOnIn(next)
               ? rest
               : order.size();
  }
  return order.size();
}

/// Whether a box is read in the midst of a sentence, which goes on in the text beside it.
bool StandsInSentence(zqCSO& above, zqCSO& box, zqCSO& beside, const zqOrderFrame& frame) {
  const auto whole = [&](zqCSO& block) { return TextPart(block, LinesFromTop(block, frame), frame); };
  const TextPart before = whole(above), aside = whole(box), next = whole(beside);
  return before.last != nullptr && aside.last != nullptr && next.first != nullptr &&
         segm::Overlap(aside.place.YProj(), next.place.YProj()) && before.GoesOnIn(next) &&
         !before.GoesOnIn(aside) && !aside.GoesOnIn(next);
}

/// Whether the sentence at the end of a text goes on at the top of the next column, which is read before it.
bool GoesOnInColumnBefore(const TextPart& text, const TextPart& column) {
  constexpr int kFewestWords = 5;  // of a sentence; others may be in a table
  return text.last != nullptr && column.first != nullptr && column.place.left >= text.place.right &&
         column.place.bottom <= text.place.top && IsFull(*text.last) &&
         CountWords(View(WideTextOf(*text.last))) >= kFewestWords &&
         IsSentenceCut(*text.last, *column.first) && !text.last->FontDiffersFrom(column.first, false);
}

}  // namespace

bool IsSentenceCut(const zqTextLine& line, const zqTextLine& next) {
  constexpr float kSameSize = 0.5f;  // points
  const zqTextRun *const a = FirstRunOf(line), *const b = FirstRunOf(next);
  return a != nullptr && b != nullptr && std::abs(a->m_hSize - b->m_hSize) < kSameSize &&
         GoesOnWithSmallLetter(View(Trimmed(WideTextOf(line))), View(Trimmed(WideTextOf(next))));
}

void ReadRoundBoxes(std::vector<zqCSO*>& order, const zqOrderFrame& frame) {
  for (size_t i = 0; i + 2 < order.size();) {
    if (!GoesRoundBox(order, i, frame)) ++i;
  }
}

void ReadColumnsOn(std::vector<zqCSO*>& order, const zqOrderFrame& frame) {
  for (size_t i = 0; i + 2 < order.size(); ++i) {
    const size_t rest = RestOfColumn(order, i, frame);
    if (rest < order.size())
      std::rotate(order.begin() + static_cast<std::ptrdiff_t>(i) + 1,
                  order.begin() + static_cast<std::ptrdiff_t>(rest),
                  order.begin() + static_cast<std::ptrdiff_t>(rest) + 1);
  }
}

void PutBoxesBehindTexts(std::vector<zqCSO*>& order, const zqOrderFrame& frame) {
  for (size_t i = 0; i + 2 < order.size(); ++i) {
    if (!RestRoundBox(*order[i + 1], *order[i], *order[i + 2], frame).empty())
      std::swap(order[i], order[i + 1]);
    if (StandsInSentence(*order[i], *order[i + 1], *order[i + 2], frame))
      std::swap(order[i + 1], order[i + 2]);
  }
}

void ReadPastPictures(std::vector<zqCSO*>& order, const zqOrderFrame& frame) {
  const auto whole = [&](zqCSO& block) { return TextPart(block, LinesFromTop(block, frame), frame); };
  for (size_t first = 1; first + 2 < order.size(); ++first) {
    // Behind the column stand pictures with what is said of them, and then the text.
    size_t text = first + 1;
    const zqCSO* picture = nullptr;
    for (; text < order.size(); ++text) {
      if (order[text]->IsOfType(zqTypeFigure)) {
        picture = order[text];
      } else if (picture == nullptr || !IsBelowPicture(*order[text], *picture, frame)) {
        break;
      }
    }
    if (picture == nullptr || text == order.size() || !IsOwnText(*order[first]) || !IsOwnText(*order[text]) ||
        !IsOwnText(*order[first - 1]))
      continue;
    const TextPart before = whole(*order[first - 1]), column = whole(*order[first]),
                   next = whole(*order[text]);
    if (!GoesOnInColumnBefore(next, column) || !segm::Overlap(before.place.XProj(), next.place.XProj()) ||
        before.GoesOnIn(column))
      continue;
    std::rotate(order.begin() + static_cast<std::ptrdiff_t>(first),
                order.begin() + static_cast<std::ptrdiff_t>(text),
                order.begin() + static_cast<std::ptrdiff_t>(text) + 1);
  }
}
