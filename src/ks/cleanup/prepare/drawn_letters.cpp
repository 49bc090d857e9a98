#include "ks/cleanup/prepare/drawn_letters.h"

#include "ks/cleanup/prepare/dense_drawings.h"
#include "ks/common/geometry.h"
#include "ks/common/tree_tools.h"
#include "model/image.h"
#include "model/page.h"
#include "model/text_run.h"

namespace {

/// Whether a run is set over the one before, and carries the text no further than that.
bool IsSetOver(zqTextRun& run, zqTextRun& before) {
  return run.m_fontId == before.m_fontId && run.Parent() == before.Parent() && run.m_visible &&
         run.m_contentChars > 0 && run.Inline() <= 1 &&
         RectsOverlap(Inflated(run.m_visRect, 1), before.m_visRect);
}

}  // namespace

bool HoldDrawnLetters(zqCSO& page) {
  constexpr ptrdiff_t kFewest = 4;                   // a letter and its marks are no more
  constexpr int32_t kSmallest = zqUnitsPerInch / 2;  // a sign may be put together as well
  constexpr wchar_t kNothing = 0xAD;                 // a character that readers skip
  const std::vector<zqTextRun*> runs = zqRunsOf(page);
  for (auto begin = runs.begin(), end = begin; begin != runs.end(); begin = end) {
    zqRect place = (*begin)->m_visRect;
    for (++end; end != runs.end() && IsSetOver(**end, **(end - 1)); ++end) place.Enclose((*end)->m_visRect);
    if (end - begin < kFewest || ShorterSide(place) < kSmallest) continue;
    if (page.IsOfType(zqTypePage)) {
      static_cast<zqPage&>(page).m_actualTexts[end[-1]->m_origSerial] = {(*begin)->m_origSerial,
                                                                         zqTmpStr<wchar_t>(&kNothing, 1)};
    }
    zqDenseDrawing drawing{{begin, end}, {}};
    drawing.shape.Set(place);
    zqImage* const picture = MakePicture(drawing);
    if (picture == nullptr) return false;
    picture->m_origSerial = (*begin)->m_origSerial;  // what is painted with it is part of the chart
  }
  return true;
}
