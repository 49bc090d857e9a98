/*
 * Cuts the page's runs into stretches of neighbours with equal spacing, and modifies a stretch
 * only if each run in it permits that. Letter spacing is handled first, then word spacing, whose
 * stretches are found afresh.
 */
#include "ks/text/words/check_kerning.h"

#include <algorithm>
#include <vector>

#include "ks/common/tree_tools.h"
#include "model/text_run.h"

namespace {

void MarkStretches(const std::vector<zqTextRun*>& runs, float zqTextRun::*spacing,
                   bool (zqTextRun::*canModify)() const, bool (zqTextRun::*modify)()) {
  for (auto from = runs.begin(); from != runs.end();) {
    // Spacings of 0, 2, 2, 0 make three stretches; if one of the twos refuses, both stay as they
    // are.
    const auto to = std::find_if(from + 1, runs.end(),
                                 [&](const zqTextRun* run) { return run->*spacing != (*from)->*spacing; });
    if (std::all_of(from, to, [&](const zqTextRun* run) { return (run->*canModify)(); }))
      std::for_each(from, to, [&](zqTextRun* run) { (run->*modify)(); });
    from = to;
  }
}

}  // namespace

zqCheckKerning::zqCheckKerning(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  SetProcessingOption(zqOptionNoKerningCheck);
  m_changes[zqModifyChanged] = zqTypeTextRun;
}

bool zqCheckKerning::Process(zqCSO* page) {
  std::vector<zqTextRun*> runs = zqRunsOf(*page);
  MarkStretches(runs, &zqTextRun::m_charSpacing, &zqTextRun::CanModifyCharSpacing,
                &zqTextRun::ModifyCharSpacing);
  MarkStretches(runs, &zqTextRun::m_wordSpacing, &zqTextRun::CanModifyWordSpacing,
                &zqTextRun::ModifyWordSpacing);
  return true;
}
