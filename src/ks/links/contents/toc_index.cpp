/*
 * Sets what a finder of contents or indexes processes and changes, and fixes the line breaks of
 * paragraphs by counting the links whose text lines they own.
 */
#include "ks/links/contents/toc_index.h"

#include <unordered_map>
#include <utility>

#include "model/paragraph.h"
#include "model/text_line.h"

zqTOCIndexKS::zqTOCIndexKS(uint32_t onMask, uint32_t exceptMask) : zqLinkUtilKS(onMask, exceptMask) {
  SetProcessingOption(zqOptionNoLinks | zqOptionNoPageLabels);
  m_process = zqProcessEachLayer;
  m_changes[zqModifyCreated] = zqTypeAnnot;
  m_changes[zqModifyChanged] = zqTypeTextRun;
}

void zqTOCIndexKS::MarkParagraphsAsFormatted() {
  std::unordered_map<zqCSO*, uint32_t> counts;
  for (zqLink& link : m_links) {
    const zqTextLine* const line = std::exchange(link.textLine, nullptr);
    if (zqCSO* paragraph = line != nullptr ? line->GetMy(zqTypeParagraph) : nullptr) ++counts[paragraph];
  }
  for (const auto& [object, count] : counts) {
    auto& paragraph = static_cast<zqParagraph&>(*object);
    // The division rounds down: 14 lines need 2 links, and below five lines the one that brought
    // the paragraph here is enough. An alignment already set is kept.
    if (paragraph.NumDescendentsOfType(zqTypeTextLine) / 5 > count) continue;
    paragraph.MarkAsFormattedText(zqFormatFixed);
    if (paragraph.m_horzAlign != zqAlignNone) continue;
    paragraph.SetHorzAlign(zqAlignStart, true);
    paragraph.m_aspectsFixed = true;
  }
}
