#include "ks/structure/page_data/cut_sentences.h"

#include <cmath>

#include "ks/common/sentences.h"
#include "ks/common/texts.h"

bool SurelyGoesOn(const zqPGData& text, const zqPGData& rest) {
  const zqTmpStr<wchar_t> words = text.m_unicode.Get(), next = rest.m_unicode.Get();
  return GoesOnWithSmallLetter(View(words), View(next)) || RemarkGoesOn(View(words), View(next));
}

bool IsCutSentence(const zqPGData& text, const zqPGData& rest) {
  const zqRect &place = text.AsRead(), &next = rest.AsRead();
  const bool isElsewhere = rest.m_page == text.m_page + 1 ||
                           (rest.m_page == text.m_page && next.left > place.right && next.top < place.top);
  return isElsewhere && text.m_lastLineFull &&
         (text.m_font.fontIndex == rest.m_font.fontIndex || EndsInWord(View(text.m_unicode.Get()))) &&
         std::abs(text.m_font.vSize - rest.m_font.vSize) < kSameTextSize &&
         (text.m_colour == 0 || rest.m_colour == 0 || text.m_colour == rest.m_colour) &&
         SurelyGoesOn(text, rest);
}
