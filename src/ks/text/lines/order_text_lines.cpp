#include "ks/text/lines/order_text_lines.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>
#include <vector>

#include "foundation/letter_case.h"
#include "ks/common/object_kinds.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "ks/text/lines/texts_whole.h"
#include "model/obj_iter.h"
#include "model/paragraph.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

constexpr int32_t kRowTolerance = 18;

struct Candidate {
  zqCSO* object;
  int32_t baseline;
  size_t place;  ///< in the document
};

/// Takes the next one of a group until none is left. The selection itself says what comes out, and must not
/// be replaced by a sort.
void SelectInto(std::vector<Candidate>& sorted, std::vector<Candidate> group) {
  std::sort(group.begin(), group.end(), [](const auto& a, const auto& b) { return a.place < b.place; });
  while (!group.empty()) {
    auto best = group.begin();
    for (auto at = best + 1; at != group.end(); ++at) {
      const double below = static_cast<double>(at->baseline) - best->baseline;
      if (zqIsReadBefore(*at->object, *best->object, below, kRowTolerance)) best = at;
    }
    sorted.push_back(*best);
    group.erase(best);
  }
}

bool StandsBefore(zqTextLine& line, zqTextLine& other) {
  return line.End() <= line.Start(&other.m_visRect) && AreInRow(line, other);
}

/// What stands first in its row is read first, also where its baseline is lower, as that of a title is than
/// the small letters at its end; but it does not break into a sentence that began in a row above.
void ReadAlongRows(std::vector<Candidate>& sorted) {
  const auto lineAt = [&](size_t at) -> zqTextLine& { return static_cast<zqTextLine&>(*sorted[at].object); };
  for (size_t i = 1; i < sorted.size(); ++i) {
    zqTextLine& line = lineAt(i);
    size_t place = i;
    for (size_t at = i; at-- > 0 && StandsBefore(line, lineAt(at));)
      if (at == 0 || !SentenceGoesOn(lineAt(at - 1), lineAt(at))) place = at;
    const auto begin = sorted.begin();
    std::rotate(begin + static_cast<ptrdiff_t>(place), begin + static_cast<ptrdiff_t>(i),
                begin + static_cast<ptrdiff_t>(i) + 1);
  }
}

void KeepTextsWhole(std::vector<Candidate>& sorted) {
  std::vector<zqTextLine*> lines;
  for (const Candidate& line : sorted) lines.push_back(static_cast<zqTextLine*>(line.object));
  KeepTextsWhole(lines, kRowTolerance);
  for (auto at = sorted.begin(); at != sorted.end(); ++at) {
    const zqCSO* const line = lines[static_cast<size_t>(at - sorted.begin())];
    const auto found = std::find_if(at, sorted.end(), [&](const Candidate& c) { return c.object == line; });
    std::rotate(at, found, found + 1);
  }
}

/// Whether a line stands above another, in the same column and upright like it.
bool StandsAbove(zqCSO& line, zqCSO& other) {
  return line.Orientation(false) == other.Orientation(false) &&
         line.After() <= line.Middle(&other.m_visRect) && line.Middle() <= line.Before(&other.m_visRect) &&
         line.Start() < line.End(&other.m_visRect) && line.Start(&other.m_visRect) < line.End();
}

/// Reads the number of each choice with its words, where a form has written the numbers first, or last. A
/// single one may be anything.
bool NumbersBeforeChoices(zqCSO& cell) {
  constexpr size_t kMostDigits = 2;
  std::vector<zqTextLine*> numbers, words;
  for (zqCSO* kid : zqKids(cell, zqTypeTextLine)) {
    auto& line = static_cast<zqTextLine&>(*kid);
    const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(line));
    if (View(text).empty()) continue;
    const bool isNumber = View(text).size() <= kMostDigits && std::ranges::all_of(View(text), IsPlainDigit);
    if (isNumber || HasLetter(View(text))) (isNumber ? numbers : words).push_back(&line);
  }
  std::vector<std::pair<zqTextLine*, zqTextLine*>> choices;
  for (zqTextLine* number : numbers) {
    zqTextLine* own = nullptr;
    for (zqTextLine* line : words)
      if (StandsBefore(*number, *line) && (own == nullptr || line->Start() < own->Start())) own = line;
    if (own != nullptr) choices.emplace_back(number, own);
  }
  return choices.size() < 2 || 2 * choices.size() <= numbers.size() ||
         std::ranges::all_of(choices, [](const auto& choice) {
           return choice.second->Prev() == choice.first || choice.second->InsertBefore(choice.first);
         });
}

}  // namespace

zqOrderTextLines::zqOrderTextLines(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyMoved] = zqTypeTextLine;
}

bool zqOrderTextLines::Initialize(zqCSO*) {
  m_lineCount = 0;
  return true;
}

bool zqOrderTextLines::Process(zqCSO* container) {
  if (container->IsOfType(zqTypeTableCell)) return OrderCell(*container);
  return container->IsOfType(zqTypeParagraph) ? SetBaseLines(container) : OrderTextLines(container);
}

zqCSO* zqOrderTextLines::GetOrderObject(zqCSO* object) const {
  zqCSO* field = RecognitionMode() == zqModeForm ? object->GetMy(zqTypeField) : nullptr;
  return field != nullptr ? field : object;
}

int32_t zqOrderTextLines::BaseLine(zqCSO* object) {
  zqCSO* line = object->IsOfType(zqTypeTextLine) ? object : object->FirstDescendentOfType(zqTypeTextLine);
  if (line == nullptr) return object->After();
  const float baseline = static_cast<zqTextLine*>(line)->BaseLine(true);
  return std::isnan(baseline) ? std::numeric_limits<int32_t>::max() : zqClampCoord(double{baseline});
}

bool zqOrderTextLines::OrderTextLines(zqCSO* container) {
  const bool form = RecognitionMode() == zqModeForm;
  std::vector<zqCSO*> objects;
  zqObjBag_It<zqCSO> walk(*container,
                          form ? zqTypeTextLine | zqTypeField | zqTypeArtifact | zqTypeAnnot : zqTypeTextLine,
                          form ? zqAnyDiagram : zqBesideText);
  while (zqCSO* object = walk++) {
    if (GetOrderObject(object) == object) objects.push_back(object);
  }
  const std::vector<double> places =
      zqPlacesInRows(objects, [](zqCSO& object) { return static_cast<double>(BaseLine(&object)); });
  std::vector<Candidate> all;
  for (size_t i = 0; i < objects.size(); ++i) all.push_back({objects[i], zqClampCoord(places[i]), i});

  // Lines further apart than a row never change places, so each stretch without such a gap is ordered alone.
  std::vector<Candidate> byBaseline = all, sorted;
  std::stable_sort(byBaseline.begin(), byBaseline.end(),
                   [](const auto& a, const auto& b) { return a.baseline < b.baseline; });
  for (auto from = byBaseline.begin(); from != byBaseline.end();) {
    const auto end = std::adjacent_find(from, byBaseline.end(), [](const auto& a, const auto& b) {
      return int64_t{b.baseline} - a.baseline > kRowTolerance;
    });
    const auto next = end == byBaseline.end() ? end : end + 1;
    SelectInto(sorted, {from, next});
    from = next;
  }
  if (!form) {
    ReadAlongRows(sorted);
    KeepTextsWhole(sorted);
  }

  std::vector<bool> placed(all.size());
  size_t at = 0;  // the first in the document that has no place yet
  for (const Candidate& candidate : sorted) {
    while (placed[at]) ++at;
    if (candidate.place != at && !all[at].object->InsertBefore(candidate.object)) return false;
    placed[candidate.place] = true;
  }
  return true;
}

bool zqOrderTextLines::OrderCell(zqCSO& cell) {
  // Words that were drawn against their reading, with numbers between them, are in no row in that order.
  const bool reversed = std::ranges::any_of(zqRunsOf(cell), &zqTextRun::m_reversedChars);
  std::vector<zqCSO*> lines;
  for (zqCSO* line : zqKids(cell, zqTypeTextLine)) {
    const auto below = std::ranges::find_if(lines, [&](zqCSO* other) {
      return StandsAbove(*line, *other) ||
             (reversed &&
              AreInRow(static_cast<zqTextLine&>(*line), static_cast<zqTextLine&>(*lines.back())) &&
              StandsBefore(static_cast<zqTextLine&>(*line), static_cast<zqTextLine&>(*other)));
    });
    if (below != lines.end() && !(*below)->InsertBefore(line)) return false;
    lines.insert(below, line);
  }
  return NumbersBeforeChoices(cell);
}

bool zqOrderTextLines::SetBaseLines(zqCSO* object) {
  auto* paragraph = static_cast<zqParagraph*>(object);
  paragraph->m_firstLine = m_lineCount;
  m_lineCount += static_cast<int32_t>(paragraph->NumDescendentsOfType(zqTypeTextLine));
  if (!OrderTextLines(paragraph)) return false;
  zqObjBag_It<zqCSO> lines(*paragraph, zqTypeTextLine, zqBesideText);
  if (lines) paragraph->m_baseline = static_cast<zqTextLine*>(lines.current())->BaseLine(false);
  return true;
}
