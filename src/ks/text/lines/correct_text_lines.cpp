#include "ks/text/lines/correct_text_lines.h"

#include <algorithm>
#include <cstdlib>

#include "ks/common/directions.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "model/obj_list.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

using Lines = zqCorrectTextLine::Lines;

zqTextLine* AsLine(zqCSO* object) {
  return object != nullptr && object->IsOfType(zqTypeTextLine) ? static_cast<zqTextLine*>(object) : nullptr;
}

bool IsVerticalLine(zqCSO* object) {
  return AsLine(object) != nullptr && object->Orientation(false) == zqOrientUpright &&
         object->WritingMode() == zqWriteTbRl;
}

bool HasVertSibling(const zqTextLine& line) {
  return IsVerticalLine(line.Prev()) || IsVerticalLine(line.Next());
}

bool AreAboutAsThick(zqTextLine& line, zqTextLine& other) {
  return std::abs(int64_t{other.Block()} - line.Block()) < line.Block() / 2;
}

void MakeUpright(zqTextLine& line) {
  for (const bool nearest : {false, true}) line.SetOrientation(zqOrientUpright, nearest);
  line.CalculateBaseLine();
}

/// A new line with the runs of these, at the place of the first. Null when they cannot be moved.
zqTextLine* JoinRuns(const Lines& lines) {
  zqObjList<zqCSO> runs;
  for (zqTextLine* line : lines) {
    for (zqTextRun* run : zqRunsOf(*line)) runs.add(*run);
  }
  zqTextLine* made = zqPlace(std::make_unique<zqTextLine>(true), *lines.front(), &zqCSO::InsertBefore);
  if (made == nullptr || !runs.MoveUnder(made, false, false)) return nullptr;
  made->CalculateBounds(false, zqDefaultShift);
  return made;
}

/// A line that holds more than its runs did stays.
bool PurgeOldTextLines(const Lines& lines) {
  return std::all_of(lines.begin(), lines.end(),
                     [](zqTextLine* line) { return line->NumKids(true) != 0 || zqCSO::Delete(line, false); });
}

zqTextLine* MakeOneTextLine(const Lines& lines) {
  for (const zqTextLine* line : lines)
    line->FirstDescendentOfType(zqTypeTextRun)->SetWritingMode(zqWriteTbRl, true);
  zqTextLine* made = JoinRuns(lines);
  if (made == nullptr) return nullptr;
  if (!made->Reorder()) return nullptr;
  MakeUpright(*made);
  return made;
}

bool MergeTextLines(const Lines& lines) {
  zqTextLine* made = JoinRuns(lines);
  if (made == nullptr) return false;
  // Upright first: a line that still counted as turned would be sorted across itself.
  made->SetWritingMode(zqWriteTbRl, true);
  MakeUpright(*made);
  return zqSortAlongLine(*made) && PurgeOldTextLines(lines);
}

/// The first of the lines that stand right before this one, if a column further left is among them.
zqTextLine* FindTargetPosition(const std::unordered_set<const zqCSO*>& made, const zqTextLine& line) {
  zqTextLine* target = nullptr;
  for (zqTextLine* other = AsLine(line.Prev()); other != nullptr; other = AsLine(other->Prev())) {
    if (target != nullptr || (made.contains(other) && other->SerialNumberCompare(line) > 0)) target = other;
  }
  return target;
}

bool ReorderNewTextLines(const Lines& lines) {
  const std::unordered_set<const zqCSO*> made(lines.begin(), lines.end());
  for (zqTextLine* line : lines) {
    zqTextLine* target = FindTargetPosition(made, *line);
    if (target == nullptr) continue;
    // The columns further right have gone to the front before, and stay there.
    while (made.contains(target) && target->SerialNumberCompare(*line) < 0) target = AsLine(target->Next());
    if (!target->InsertBefore(line)) return false;
  }
  return true;
}

}  // namespace

zqCorrectTextLine::zqCorrectTextLine(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyCreated] = zqTypeTextLine;
}

bool zqCorrectTextLine::ShouldProcess(zqCSO* page) {
  return page == nullptr || page->HasGlyphType(zqGlyphsFarEast);
}

bool zqCorrectTextLine::Process(zqCSO* page) {
  const zqWritingMode mode = page->EffectiveWritingMode();
  if (mode != zqWriteTbRl && mode != zqWriteMixed) return true;
  CheckSingleCharTextLines(page);
  if (m_columns.empty()) return true;
  bool good = MergeSingleCharTextLines();
  ClearColumns();
  if (good) FindRotatedTextLines(page);
  good = good && MergeRotatedTextLines();
  ClearColumns();
  return good;
}

void zqCorrectTextLine::ClearColumns() {
  m_columns.clear();
  m_columnIndex.Clear();
  m_collected.clear();
}

bool zqCorrectTextLine::IsSingleCharTextLine(zqTextLine* line) {
  const std::vector<zqTextRun*> runs = zqRunsOf(*line);
  return runs.size() == 1 && Trimmed(WideTextOf(*runs.front())).length() == 1;
}

bool zqCorrectTextLine::GetFontSize(zqTextLine* line, float& size) {
  const zqTextRun* run = FirstRunOf(*line);
  if (run == nullptr) return false;
  const zqOrientation orientation = line->Orientation(false);
  size = IsSideways(orientation) ? run->m_hSize : run->m_vSize;
  return true;
}

bool zqCorrectTextLine::BelongToThisLine(const Lines& column, const zqTextLine* line, int32_t width) {
  const int64_t above = int64_t{column.front()->m_visRect.top} - line->m_visRect.bottom;
  const int64_t below = int64_t{line->m_visRect.top} - column.back()->m_visRect.bottom;
  return 2 * std::max(above, below) <= width;
}

void zqCorrectTextLine::CollectTextLines(zqTextLine* line) {
  const zqRect& r = line->m_visRect;
  float size = 0;
  if (!r.IsValid() || !GetFontSize(line, size)) return;
  m_collected.insert(line);
  const int32_t centre = r.Center().x;
  const zqRect extent(0, 1, r.left, r.right);
  for (const int32_t i : m_columnIndex.Near(extent)) {
    zqSingleVertLine& column = m_columns[static_cast<size_t>(i)];
    const int64_t axis = -int64_t{column.m_centreKey};
    const bool inLine = (r.left < axis && axis < r.right) || std::abs(centre - axis) < column.m_width / 2;
    if (!inLine || size != column.m_fontSize || !BelongToThisLine(column.m_lines, line, column.m_width))
      continue;
    const auto isBelow = [&](const zqTextLine* other) { return other->m_visRect.top > r.bottom; };
    column.m_lines.insert(std::find_if(column.m_lines.begin(), column.m_lines.end(), isBelow), line);
    column.m_top = std::min(column.m_top, r.top);
    return;
  }
  m_columnIndex.Add(static_cast<int32_t>(m_columns.size()), extent);
  m_columns.push_back({zqClampCoord(-int64_t{centre}), r.top, r.Width(), size, {line}});
}

void zqCorrectTextLine::CheckSingleCharTextLines(zqCSO* page) {
  ClearColumns();
  for (zqTextLine* line : zqLinesOf(*page)) {
    if (IsSingleCharTextLine(line)) CollectTextLines(line);
  }
  std::stable_sort(m_columns.begin(), m_columns.end());
}

bool zqCorrectTextLine::MergeSingleCharTextLines() {
  Lines made;
  for (const zqSingleVertLine& column : m_columns) {
    zqTextLine* line = column.m_lines.size() > 1 ? MakeOneTextLine(column.m_lines) : nullptr;
    if (line == nullptr) continue;
    made.push_back(line);
    if (!PurgeOldTextLines(column.m_lines)) return false;
  }
  return ReorderNewTextLines(made);
}

void zqCorrectTextLine::FindRotatedTextLines(zqCSO* page) {
  for (zqTextLine* line : zqLinesOf(*page)) {
    if (line->Orientation(false) != zqOrientUpright || line->WritingMode() == zqWriteVert)
      GatherTextLines(line);
  }
}

void zqCorrectTextLine::GatherTextLines(zqTextLine* line) {
  if (IsInTLineArray(line)) return;
  const auto gather = [&](bool upwards) {
    const auto neighbour = [=](const zqTextLine* at) { return AsLine(upwards ? at->Prev() : at->Next()); };
    for (zqTextLine *last = line, *other; (other = neighbour(last)) != nullptr; last = other) {
      const zqRect &upper = (upwards ? other : last)->m_visRect, &lower = (upwards ? last : other)->m_visRect;
      const int32_t centre = other->m_visRect.Center().x;
      if (centre <= line->m_visRect.left || centre >= line->m_visRect.right ||
          !AreAboutAsThick(*line, *other) || std::abs(int64_t{lower.top} - upper.bottom) >= line->Block())
        return;
      if (!IsInTLineArray(other)) CollectTextLines(other);
    }
  };
  gather(true);
  CollectTextLines(line);
  gather(false);
}

bool zqCorrectTextLine::MergeRotatedTextLines() {
  for (const zqSingleVertLine& column : m_columns) {
    zqTextLine& first = *column.m_lines.front();
    if (column.m_lines.size() > 1) {
      if (!MergeTextLines(column.m_lines)) return false;
    } else if (HasVertSibling(first)) {
      first.SetWritingMode(zqWriteTbRl, true);
      MakeUpright(first);
    }
  }
  return true;
}

bool zqCorrectTextLine::MoveTextRuns(zqTextLine* from, zqTextLine* to, bool before) {
  std::vector<zqTextRun*> runs = zqRunsOf(*from);
  if (before) std::reverse(runs.begin(), runs.end());
  for (zqTextRun* run : runs) {
    if (!(before ? to->Prepend(run) : to->Append(run))) return false;
  }
  to->CalculateBounds(false, zqDefaultShift);
  return zqSortAlongLine(*to);
}

bool zqCorrectTextLine::GetMergeTargetTextLine(zqTextLine* line, zqTextLine*& target, bool& before) {
  for (zqTextLine* other : {AsLine(line->Prev()), AsLine(line->Next())}) {
    if (!IsVerticalLine(other) || other->m_visRect.XProj().OverlapSize(line->m_visRect.XProj()) <= 0 ||
        !AreAboutAsThick(*line, *other) || IsSingleCharTextLine(other))
      continue;
    target = other;
    before = other == line->Prev();
    return true;
  }
  return false;
}
