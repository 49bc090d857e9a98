#include "ks/structure/order/cut_sentences.h"

#include <cmath>

#include "ks/common/geometry.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/region.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

/// The first and the last line of a block; null in all but plain text.
struct Ends {
  Ends(const zqCSO& block, const zqOrderFrame& frame) {
    if (!block.IsOfType(zqTypeRegion) || static_cast<const zqRegion&>(block).m_figureText) return;
    for (zqCSO* kid : zqKids(block, zqTypeTextLine)) {
      auto* const line = static_cast<zqTextLine*>(kid);
      const zqRect own = frame.AsRead(line->m_visRect);
      place.Enclose(own);
      if (first == nullptr || own.top < frame.AsRead(first->m_visRect).top) first = line;
      if (last == nullptr || own.bottom > frame.AsRead(last->m_visRect).bottom) last = line;
    }
  }

  /// Whether a sentence of this block goes on in the other one, in the same letters.
  bool GoesOnIn(const Ends& other) const {
    constexpr float kSameSize = 0.5f;  // points
    const zqTextRun *const a = FirstRunOf(*last), *const b = FirstRunOf(*other.first);
    return a != nullptr && b != nullptr && std::abs(a->m_hSize - b->m_hSize) < kSameSize &&
           GoesOnWithSmallLetter(View(Trimmed(WideTextOf(*last))), View(Trimmed(WideTextOf(*other.first))));
  }

  zqRect place;
  zqTextLine *first = nullptr, *last = nullptr;
};

}  // namespace

bool IsSentenceCut(const zqCSO& block, const zqCSO& next, const zqOrderFrame& frame) {
  const Ends before(block, frame), after(next, frame);
  return before.last != nullptr && after.first != nullptr && before.GoesOnIn(after);
}

void KeepSentencesWhole(std::vector<zqCSO*>& order, const zqOrderFrame& frame) {
  for (size_t i = 0; i + 2 < order.size(); ++i) {
    const Ends before(*order[i], frame), box(*order[i + 1], frame), rest(*order[i + 2], frame);
    if (before.first == nullptr || box.first == nullptr || rest.first == nullptr) continue;
    // Its own text would go on right below.
    const bool isHead = before.place.right < box.place.left && before.place.right < rest.place.left &&
                        box.place.bottom + box.last->Block() < rest.place.top;
    if (isHead && before.GoesOnIn(rest) && !before.GoesOnIn(box) && EndsSentence(*rest.last))
      std::swap(order[i + 1], order[i + 2]);
  }
}
