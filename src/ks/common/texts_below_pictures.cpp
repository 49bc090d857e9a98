#include "ks/common/texts_below_pictures.h"

#include <algorithm>

#include "foundation/caption_labels.h"
#include "foundation/list_labels.h"
#include "ks/common/geometry.h"
#include "ks/common/sentences.h"
#include "ks/common/text_size.h"
#include "ks/common/texts.h"
#include "model/text_line.h"

namespace {

/// The nearest line below; null when there is none.
const zqTextLine* NextBelow(const zqTextLine& line, std::span<zqTextLine* const> page) {
  const zqTextLine* nearest = nullptr;
  for (const zqTextLine* other : page) {
    const zqRect& place = other->m_visRect;
    if (place.top >= line.m_visRect.bottom && segm::Overlap(place.XProj(), line.m_visRect.XProj()) &&
        (nearest == nullptr || place.top < nearest->m_visRect.top))
      nearest = other;
  }
  return nearest;
}

bool BeginsItem(const zqTextLine* line) {
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*line));
  return text.length() > 0 && (IsBulletShape(text[0]) || IsWideDash(text[0]));
}

}  // namespace

bool BeginsCaption(const zqCSO& line) {
  return CaptionOf(View(Trimmed(WideTextOf(line)))) != zqCaptionOf::kNothing;
}

bool BeginsWhatFollows(std::span<zqTextLine* const> lines, std::span<zqTextLine* const> page) {
  constexpr float kLarger = 1.2f;
  if (lines.empty() || BeginsCaption(*lines.front())) return false;
  const zqTextLine* const next = NextBelow(*lines.back(), page);
  if (next != nullptr && BeginsCaption(*next)) return false;
  if (SizeOfText(lines) > kLarger * SizeOfText(page)) return true;
  // The sign of an item may be a line of its own.
  const auto isNextItem = [&](const zqTextLine* line) {
    return BeginsItem(line) && segm::Overlap(line->m_visRect.YProj(), next->m_visRect.YProj());
  };
  if (next != nullptr && std::ranges::any_of(lines, BeginsItem) && std::ranges::any_of(page, isNextItem))
    return true;
  return std::ranges::any_of(page, [&](zqTextLine* next) {
    return std::ranges::find(lines, next) == lines.end() && SentenceGoesOn(*lines.back(), *next);
  });
}
