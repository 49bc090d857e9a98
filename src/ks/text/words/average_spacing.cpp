#include "ks/text/words/average_spacing.h"

#include <string_view>
#include <unordered_map>

#include "foundation/histogram.h"
#include "foundation/rect.h"
#include "ks/common/texts.h"
#include "model/obj_iter.h"
#include "model/text_run.h"
#include "run/font_attrs.h"
#include "run/session.h"

namespace {

/// By font, how often it has a gap, in tenths of its size. There are few different ones.
using Gaps = std::unordered_map<uint32_t, std::unordered_map<int32_t, int32_t>>;

Gaps MeasureGaps(zqCSO& page, bool bySize) {
  Gaps gaps;
  zqTextRun* previous = nullptr;  // the run of the character before
  zqRect before;
  char letter = 0;  // that character
  zqObjBag_It<zqCSO> runs(page, zqTypeTextRun, zqTypeArtifact);
  while (zqCSO* object = runs++) {
    auto* run = static_cast<zqTextRun*>(object);
    if (run->Orientation(false) == zqOrientOther) {  // the boxes of slanted letters overlap
      previous = nullptr;
      continue;
    }
    const bool fromRight = previous != nullptr && previous->m_reversedChars && run->m_reversedChars;
    if (previous != nullptr && !previous->ShouldCombineInTextLine(*run, true, fromRight, true, bySize)) {
      previous = nullptr;
    }
    const int32_t length = run->m_text.length();
    const bool backwards = run->m_reversedChars;
    for (int32_t i = 0; i < length; ++i) {
      zqRect box;
      const int32_t at = backwards ? length - 1 - i : i;
      if (const zqRect* own = run->LetterBox(at)) {
        box = *own;
      } else if (!run->CalculateTextBBox(box, at, 1, false)) {
        box = zqRect();
      }
      if (!box.IsValid()) {
        previous = nullptr;
        continue;
      }
      // The dots that lead to a page number are many, and say nothing about letters. The signs of a formula
      // have blanks around them.
      constexpr std::string_view kSigns = "=+<>";
      const char next = run->m_text[at];
      const bool ofLetters =
          !(letter == '.' && next == '.') && !IsOneOf(letter, kSigns) && !IsOneOf(next, kSigns);
      letter = next;
      if (previous != nullptr && ofLetters && previous->m_fontId == run->m_fontId && run->m_fontId != 0 &&
          previous->m_vSize > 0) {
        zqTextRun& measure =
            run->WritingMode() == zqWriteRlTb && previous->WritingMode() != zqWriteRlTb ? *run : *previous;
        const zqEdges edges = measure.Edges();
        // Letters from the right may have been drawn one by one, each at the left of the one before.
        const bool isBack = fromRight && previous != run && edges.Start(box) < edges.Start(before);
        const zqRect &left = isBack ? box : before, &right = isBack ? before : box;
        const double gap = static_cast<double>(edges.Start(right)) - edges.End(left);
        const int32_t tenths = zqClampCoord(gap * 10.0 / previous->m_vSize + 0.5);
        if (tenths < INT32_MAX) ++gaps[run->m_fontId][tenths];
      }
      before = box;
      previous = run;
    }
  }
  return gaps;
}

}  // namespace

zqAverageSpacing::zqAverageSpacing(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyContainer] = zqTypeTextRun;
}

bool zqAverageSpacing::Process(zqCSO* page) {
  if (m_session == nullptr) return SetError(zqStatusNoObject);
  const bool bySize = RecognitionMode() == zqModeFindFields || RecognitionMode() == zqModeOrderFields;

  const Gaps gaps = MeasureGaps(*page, bySize);

  // Only the first loop speaks for the fonts that the page does not use; the layers add what they have.
  const bool first = zqProcessSession::GetOCIndex() == 0;
  for (uint32_t id = 1; id <= m_session->m_doc.FontCount(); ++id) {
    zqFontAttrsStruct* font = m_session->m_doc.CheckFontCache(id);
    const auto measured = gaps.find(id);
    if (font == nullptr || (measured == gaps.end() && !first)) continue;
    constexpr int32_t kFewest = 2;  // gaps; a single one may part two signs of a formula
    zqHistogram histogram;
    int32_t all = 0;
    if (measured != gaps.end()) {
      for (const auto& [gap, count] : measured->second) {
        histogram.AddSegm(zqSegm(gap, gap + 1), count);
        all += count;
      }
    }
    font->averageSpacing = all < kFewest ? 0 : zqClampCoord(histogram.GetMedian1000());
  }
  return true;
}
