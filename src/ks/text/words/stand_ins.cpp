#include "ks/text/words/stand_ins.h"

#include <algorithm>
#include <memory>

#include "foundation/list.h"
#include "foundation/win_ansi.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/tree_tools.h"
#include "model/diagram.h"
#include "model/text_run.h"
#include "run/keeper_names.h"

namespace {

std::unique_ptr<zqTextRun> MakeLetter(wchar_t letter, const zqRect& place, zqTextRun& beside) {
  auto run = std::make_unique<zqTextRun>(true);
  run->CopyAspects(beside);
  run->m_formula = {};
  run->m_ocId = beside.m_ocId;
  run->m_fillColor = beside.m_fillColor;
  run->m_visible = true;
  run->SetWritingMode(beside.WritingMode(), false);
  run->SetUnicodeText(&letter, 1);
  UnicodeToWinAnsi(run->m_unicode, run->m_text);
  run->m_contentChars = run->m_text.length();
  run->m_codeUnicodeCounts = run->m_codeTextCounts = run->m_codeByteCounts = "1";
  *run->AllocateBytes(1) = 0;
  std::fill_n(run->AllocateRects(run->m_text.length()), run->m_text.length(), place);
  run->m_baseline = {beside.m_baseline.y, place.left};
  run->SetRect(place, zqPathBoth);
  run->SetOutline(place, zqPathBoth);
  return run;
}

}  // namespace

zqTextRun* zqLetStandFor(zqKS& source, const std::vector<zqCSO*>& drawings, wchar_t letter,
                         const zqRect& place, zqTextRun& beside) {
  zqCSO& first = *drawings.front();
  zqList* const drawn = OpenKeeperList(source, zqKeeperPage, kDrawnSignsKeeper);
  zqTextRun* const run = zqPlace(MakeLetter(letter, place, beside), first, &zqCSO::InsertBefore);
  zqFigure* const figure = zqPlace(std::make_unique<zqFigure>(), first, &zqCSO::InsertBefore);
  if (drawn == nullptr || run == nullptr || figure == nullptr) return nullptr;
  const bool isMoved =
      std::ranges::all_of(drawings, [&](zqCSO* drawing) { return figure->Append(drawing); }) &&
      figure->Remove() && drawn->Append(run->m_serial, nullptr, figure, zqOwned);
  return isMoved ? run : nullptr;
}
