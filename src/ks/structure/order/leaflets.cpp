#include "ks/structure/order/leaflets.h"

#include <algorithm>
#include <vector>

#include "foundation/onedset.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"

namespace {

using Records = std::vector<const zqPGData*>;

/// Whether the title of all stands last on the first page, as on no sheet but one that is folded. Only names
/// stand above it there: large words amid a column are none. With sentences below it, it might head the last
/// of three columns, but not if it stands out from all other titles.
bool HasCoverBehind(int32_t fold, const Records& texts) {
  constexpr float kClearlyLarger = 1.2f;
  const auto sizeOf = [](const zqPGData* text) { return text->m_font.vSize; };
  const auto isOnCover = [&](const zqPGData* text) {
    return text->m_page == 0 && text->AsRead().left >= fold;
  };
  const auto isSentence = [](const zqPGData* text) { return EndsWithStop(View(text->m_unicode.Get())); };
  const zqPGData& title = **std::ranges::max_element(texts, {}, sizeOf);
  const bool hasText = std::ranges::any_of(texts, [&](const zqPGData* text) {
    return text != &title && isOnCover(text) && text->m_lineCount > 1 && isSentence(text);
  });
  return std::ranges::all_of(texts, [&](const zqPGData* text) {
    if (!isOnCover(text)) return sizeOf(text) * (hasText ? kClearlyLarger : 1) < sizeOf(&title);
    return text->m_rect.top >= title.m_rect.top || !isSentence(text);
  });
}

}  // namespace

std::optional<std::array<zqSegm, 2>> FindFolds(const OneDSet& texts, const zqRect& sheet) {
  constexpr int32_t kLeastFold = zqUnitsPerInch / 6;
  const auto foldAt = [&](int32_t third) {
    zqSegm fold;
    return texts.GetParentGap(sheet.left + zqScaled(sheet.Width(), third, 3), &fold) ? fold : zqSegm();
  };
  const zqSegm first = foldAt(1), second = foldAt(2);
  if (sheet.Width() <= sheet.Height() || std::min(segm::Length(first), segm::Length(second)) < kLeastFold)
    return std::nullopt;
  return {{first, second}};
}

zqOrderLeaflet::zqOrderLeaflet(uint32_t onMask, uint32_t exceptMask) : zqDocData(onMask, exceptMask) {
  m_changes[zqModifyMoved] = zqTypeParagraph | zqAnyDiagram | zqAnyContainer;
}

bool zqOrderLeaflet::Process(zqCSO* document) {
  constexpr int32_t kSides = 2;
  FindDocKeepers();
  if (PageIndex() != kSides) return true;
  Records texts;
  for (const zqCSO* paragraph : zqCollect(*document, zqTypeParagraph, zqAnyDiagram | zqTypeArtifact)) {
    const auto* const record = static_cast<const zqPGData*>(RecordOf(*paragraph));
    // One may cut the sheet along a row of dots in the fold.
    if (record != nullptr && HasLongWord(View(record->m_unicode.Get()))) texts.push_back(record);
  }
  if (texts.empty() || texts.front()->m_page != 0) return true;
  const zqPGData& first = *texts.front();
  OneDSet widths;
  const auto addWidth = [&](const zqDgmData* record) {
    if (record != nullptr && record->m_page == 0) widths += first.AsRead(record->m_rect).XProj();
  };
  std::ranges::for_each(texts, addWidth);
  for (const zqCSO* table : zqCollect(*document, zqTypeTable)) addWidth(RecordOf(*table));
  const auto folds = FindFolds(widths, first.AsRead(document->m_visRect));
  if (!folds || !HasCoverBehind(folds->back().start, texts)) return true;

  const auto isBeforeCover = [&](zqCSO& kid) {
    std::vector<zqCSO*> blocks = zqCollect(kid, zqTypeParagraph | zqAnyDiagram);
    blocks.push_back(&kid);
    return std::ranges::any_of(blocks, [&](const zqCSO* block) {
      const zqDgmData* const record = RecordOf(*block);
      return record != nullptr && record->m_page == 0 &&
             first.AsRead(record->m_rect).right <= folds->back().end;
    });
  };
  for (zqCSO* kid : zqAllKids(*document)) {
    if (isBeforeCover(*kid) && !document->Append(kid)) return SetError(zqStatusNoMemory);
  }
  return true;
}
