#include "ks/text/lines/line_tools.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>
#include <utility>
#include <vector>

#include "foundation/list_labels.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/obj_list.h"
#include "model/paragraph.h"
#include "model/text_line.h"
#include "model/text_run.h"

bool zqSortAlongLine(zqTextLine& line) {
  std::vector<std::pair<int32_t, zqCSO*>> kids;
  int32_t start = std::numeric_limits<int32_t>::min();
  const zqEdges edges = line.Edges();
  for (zqCSO* kid = line.FirstKid(); kid != nullptr; kid = kid->Next()) {
    // A blank without a place stays behind its neighbour.
    if (kid->m_visRect.IsValid()) start = edges.Start(kid->m_visRect);
    kids.emplace_back(start, kid);
  }
  const auto earlier = [](const auto& a, const auto& b) { return a.first < b.first; };
  if (std::is_sorted(kids.begin(), kids.end(), earlier)) return true;
  std::stable_sort(kids.begin(), kids.end(), earlier);
  zqCSO* at = line.FirstKid();
  for (const auto& [_, kid] : kids) {
    if (kid == at) {
      at = at->Next();
    } else if (!at->InsertBefore(kid)) {
      return false;
    }
  }
  return true;
}

bool zqIsReadBefore(zqCSO& a, zqCSO& b, double below, double rowTolerance) {
  if (!(std::fabs(below) <= rowTolerance)) return below < 0;
  zqCSO& measure = a.WritingMode() != zqWriteLrTb ? a : b;
  return measure.End(&a.m_visRect) < measure.Start(&b.m_visRect);
}

zqParagraph* zqMakeParagraph(const std::vector<zqTextLine*>& lines, zqCSO* after) {
  auto made = std::make_unique<zqParagraph>("P", true);
  if (after != nullptr && !after->InsertAfter(made.get())) return nullptr;
  zqObjList<zqCSO> list;
  for (zqTextLine* line : lines) list.add(*line);
  const bool moved = list.MoveUnder(made.get(), true, false);  // they are calculated below
  zqParagraph* paragraph = made->Parent() != nullptr ? made.release() : nullptr;
  if (!moved || paragraph == nullptr) return nullptr;
  paragraph->CalculateBounds(false, zqDefaultShift);
  paragraph->m_baseline = lines.front()->BaseLine(false);
  return paragraph;
}

void zqNameCountingLetter(zqTextLine& line) {
  const zqForeignCount count = FindForeignCount(View(WideTextOf(line)));
  if (count.label.empty()) return;
  auto at = static_cast<int32_t>(count.place);
  const char letter = CountOfLabel(count.label)[0];
  for (zqTextRun* run : zqRunsOf(line)) {
    const int32_t length = run->m_text.length();
    if (at < length) {
      run->m_text.Replace(run->m_reversedChars ? length - 1 - at : at, letter);
      return;
    }
    at -= length;
  }
}
