/*
 * Gives hanging first lines a tab in two passes. Process takes one paragraph at a time, puts the
 * tab after the run that FindJump names and notes the hang in a keeper list of the page. Finalize
 * needs that list filled: it tries paragraphs of a single line against the known hangs, and
 * failing that looks for a very wide gap. Without a list it changes nothing.
 */
#include "ks/text/paragraphs/indent_tabs.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/object_kinds.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "model/obj_iter.h"
#include "model/paragraph.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

constexpr const char* kKeeper = "NegativeIndents";
constexpr int32_t kLeastJump = 37;  // a sixteenth of an inch
constexpr int32_t kWideGap = zqUnitsPerInch;

using Runs = std::vector<zqTextRun*>;

/// How far a paragraph hangs, and how closely another must match that.
struct Hang {
  int64_t indent, tolerance;
  bool operator==(const Hang&) const = default;
};

int64_t StartIn(zqParagraph& paragraph, const zqCSO* object) { return paragraph.Start(&object->m_visRect); }
int64_t EndIn(zqParagraph& paragraph, const zqCSO* object) { return paragraph.End(&object->m_visRect); }

/// The run of a hanging paragraph's first line after which the text jumps; null when it does not.
zqTextRun* FindJump(zqParagraph& paragraph) {
  const std::vector<zqTextLine*> lines = zqLinesOf(paragraph);
  const Runs runs = lines.empty() ? Runs() : zqRunsOf(*lines.front());
  if (runs.size() < 2) return nullptr;
  zqTextLine& line = *lines.front();
  // A quarter of the way from the line's upper edge to its baseline, so the slack grows with the
  // letters.
  const int64_t tolerance = (int64_t{zqClampCoord(line.BaseLine(true) + 0.5)} - line.Before()) / 4;
  const auto beyondABlank = [&](size_t i) {
    return StartIn(paragraph, runs[i]) - EndIn(paragraph, runs[i - 1]) - runs[i - 1]->m_spaceWidth;
  };
  // The label of a list item is taken to be its first run, so only the gap behind that is
  // measured, and one line is enough.
  if (paragraph.m_isListItem) return beyondABlank(1) >= tolerance ? runs.front() : nullptr;
  if (lines.size() < 2) return nullptr;

  // The indent is negative here, so the body lies further in: a start of 100 and an indent of -50
  // give 150.
  const int64_t body = StartIn(paragraph, &line) - zqClampCoord(double{paragraph.m_indent});
  for (size_t i = 1; i < runs.size(); ++i) {
    if (std::abs(StartIn(paragraph, runs[i]) - body) >= tolerance) continue;
    // The first run found at the body decides alone; later ones are not tried. A gap narrower than
    // a blank by the tolerance passes too, since only the difference counts.
    return runs[i - 1]->m_trailBlanks > 0 && std::abs(beyondABlank(i)) >= tolerance ? runs[i - 1] : nullptr;
  }
  return nullptr;
}

bool MatchKnownHang(zqParagraph& paragraph, const zqTextLine& line, const Runs& runs,
                    const std::vector<Hang>& hangs) {
  const int32_t jump = std::max(line.m_rect.Height(), kLeastJump);
  for (const Hang& hang : hangs) {
    for (size_t i = 0; i < runs.size(); ++i) {
      const int64_t start = StartIn(paragraph, runs[i]);
      // A hang of 60 with a tolerance of 12 takes a run that starts 55 in, but not one at 72.
      if (std::abs(start - paragraph.Start() - hang.indent) >= hang.tolerance) continue;
      // No run stands before the first one to carry the tab, so the next hang is tried.
      if (i == 0) break;
      if (EndIn(paragraph, runs[i - 1]) >= start - jump) continue;
      runs[i - 1]->AppendTab(true);
      // Takes the known hang, not the measured one, so that the line agrees with the paragraph it
      // was matched to.
      paragraph.SetIndent(-static_cast<float>(hang.indent), true);
      return true;
    }
  }
  return false;
}

void MatchWidestGap(zqParagraph& paragraph, const Runs& runs) {
  int64_t widest = kWideGap;
  // Stays 0 when no gap exceeds an inch.
  size_t after = 0;
  for (size_t i = 1; i < runs.size(); ++i) {
    const int64_t gap = StartIn(paragraph, runs[i]) - EndIn(paragraph, runs[i - 1]);
    // A blank has no place to measure from.
    if (gap <= widest || !runs[i]->m_visRect.IsValid() || !runs[i - 1]->m_visRect.IsValid()) continue;
    widest = gap;
    after = i;
  }
  if (after == 0) return;
  // A start of 100 and a run at 400 give an indent of -300.
  paragraph.SetIndent(static_cast<float>(paragraph.Start() - StartIn(paragraph, runs[after])), true);
  runs[after - 1]->AppendTab(true);
  if (paragraph.m_horzAlign == zqAlignJustify) paragraph.SetHorzAlign(zqAlignStart, true);
}

}  // namespace

zqIndentTab::zqIndentTab(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  SetProcessingOption(zqOptionNoLayoutAttributes);
  m_changes[zqModifyChanged] = zqTypeTextRun;
  m_changes[zqModifyContainer] = zqTypeParagraph;
}

bool zqIndentTab::Process(zqCSO* object) {
  auto& paragraph = *static_cast<zqParagraph*>(object);
  const bool atMargin = paragraph.m_horzAlign == zqAlignStart || paragraph.m_horzAlign == zqAlignJustify;
  zqTextRun* run =
      paragraph.m_indent < 0 && (paragraph.m_isListItem || atMargin) ? FindJump(paragraph) : nullptr;
  if (run == nullptr) return true;
  run->AppendTab(true);
  zqList* const found = OpenGlobalKeeperList(zqKeeperPage, kKeeper);
  const auto hang = static_cast<uint32_t>(zqClampCoord(-double{paragraph.m_indent}));
  // The list does not own the paragraph; Finalize reads its leading through this pointer for the
  // tolerance.
  return (found != nullptr && found->Append(hang, nullptr, &paragraph, zqNotOwned)) ||
         SetError(zqStatusNoMemory);
}

bool zqIndentTab::Finalize(zqCSO* root) {
  const zqList* found = FindGlobalKeeperList(zqKeeperPage, kKeeper);
  if (found == nullptr) return true;
  std::vector<Hang> hangs;
  for (const zqListElement* e = found->Head(); e != nullptr; e = e->Next()) {
    const Hang hang{e->Numeric(),
                    zqClampCoord(double{static_cast<const zqParagraph*>(e->Private())->m_leading}) / 4};
    if (std::find(hangs.begin(), hangs.end(), hang) == hangs.end()) hangs.push_back(hang);
  }

  zqObjBag_It<zqCSO> paragraphs(*root, zqTypeParagraph, zqBesideText);
  while (auto* paragraph = static_cast<zqParagraph*>(paragraphs++)) {
    const std::vector<zqTextLine*> lines = zqLinesOf(*paragraph);
    if (lines.size() > 1) continue;
    const Runs runs = zqRunsOf(*paragraph);
    // Leaves alone what already has a tab, such as a single-line item that Process dealt with.
    if (std::any_of(runs.begin(), runs.end(), [](const zqTextRun* run) { return run->m_appendTab; }))
      continue;
    // A centred line goes straight to the widest gap, as does a paragraph without lines; the order
    // of the tests keeps front() from an empty list.
    if (lines.empty() || paragraph->m_horzAlign == zqAlignCenter ||
        !MatchKnownHang(*paragraph, *lines.front(), zqRunsOf(*lines.front()), hangs))
      MatchWidestGap(*paragraph, runs);
  }
  return true;
}
