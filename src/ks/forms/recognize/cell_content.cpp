#include "ks/forms/recognize/cell_content.h"

#include <algorithm>
#include <cstdlib>

#include "ks/cleanup/ruling_lines/rect_relations.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "model/forms/form_iter.h"

namespace {

/// A neighbour that has the whole side of a cell.
constexpr uint32_t kCoversSide = zqBorderAligned | zqBorderWithin;

/// How the other cell meets this one on a side; zqBorderNone when it is no neighbour there.
zqBorderType AreCellsNeighbors(const zqRecFormField& rec, const zqFormCell& cell, const zqFormCell& other,
                               zqHeading side) {
  const bool stacked = side == zqHeadingTop || side == zqHeadingBottom;
  if (!stacked && cell.HasLine(zqHeadingTop) != other.HasLine(zqHeadingTop)) return zqBorderNone;
  const zqRect &c = cell.m_rect, &n = other.m_rect;
  const zqSegm mine = ExtentAlong(c, stacked), theirs = ExtentAlong(n, stacked);
  const int32_t leastShared =
      std::max(rec.Inch(32), std::min(LengthAlong(c, stacked), LengthAlong(n, stacked)) / 10);
  if (theirs.end - mine.start < leastShared || mine.end - theirs.start < leastShared) return zqBorderNone;

  const int32_t gaps[] = {c.top - n.bottom, n.top - c.bottom, c.left - n.right, n.left - c.right};
  // The line between them is no gap, however thickly it parts small boxes.
  const int32_t part = stacked ? 16 : 20, shared = zqThickness(cell.m_lines[side]);
  if (gaps[side] < 0 ||
      gaps[side] > std::max(shared, LengthAcross(c, stacked) / part + LengthAcross(n, stacked) / part))
    return zqBorderNone;

  const auto liesIn = [slack = rec.Inch(64)](const zqSegm& a, const zqSegm& b) {
    return a.start >= b.start - slack && a.end <= b.end + slack;
  };
  if (liesIn(mine, theirs)) return liesIn(theirs, mine) ? zqBorderAligned : zqBorderWithin;
  return liesIn(theirs, mine) ? zqBorderContains : zqBorderOverlap;
}

/// Whether a cell with text is only the label of an empty one: it begins a row or a column.
bool IsHeading(const zqFormCell& cell, zqHeading before, zqHeading after) {
  const zqFormCell* const next = cell.CellID(after, zqBorderAligned | zqBorderContains);
  return cell.CellID(before) == nullptr && next != nullptr && next->IsEmpty();
}

/// Whether it is the corner of a table, between the names of its columns and those of its rows.
bool IsCorner(const zqFormCell& cell) {
  constexpr uint32_t kInLine = zqBorderAligned | zqBorderContains;
  const zqFormCell *const beside = cell.CellID(zqHeadingRight, kInLine), *const below = cell.CellID(
                                                                             zqHeadingBottom, kInLine);
  return beside != nullptr && below != nullptr && IsHeading(*beside, zqHeadingTop, zqHeadingBottom) &&
         IsHeading(*below, zqHeadingLeft, zqHeadingRight);
}

/// The first cell with text in a direction, and how many steps away it is.
zqFormCell* FindHeading(const zqFormCell& cell, zqHeading side, int32_t& steps) {
  zqFormCell* heading = cell.CellID(side, kCoversSide);
  for (steps = 1; heading != nullptr && heading->IsEmpty(); ++steps)
    heading = heading->CellID(side, kCoversSide);
  return heading;
}

const zqTmpStr<wchar_t>& UseAsLabel(zqFormCell& cell) {
  cell.SetTempBool(true, kServesAsLabel);
  return cell.m_wtext;
}

}  // namespace

void GetCellLimits(zqRecFormField& rec, zqFormCell& cell) {
  const int32_t hair = rec.Inch(128);
  zqTmpStr<wchar_t> text;
  cell.m_limits = zqRect();
  for (const zqFormObject* object : rec.LinesAndTexts().Near(cell.m_rect)) {
    if (std::ranges::find(cell.m_lines, object) != cell.m_lines.end()) continue;
    const bool isText = object->IsOfType(zqFormStaticText);
    // What only touches the cell is not in it; but the thinnest line keeps its middle.
    const auto inset = [&](int32_t extent, int32_t most) { return -std::clamp((extent - 1) / 2, 0, most); };
    const zqRect& whole = object->m_rect;
    const zqRect core =
        Inflated(whole, inset(whole.Width(), isText ? 2 * hair : hair), inset(whole.Height(), hair));
    if (!RectsOverlap(core, cell.m_rect)) continue;
    if (isText && cell.m_rect.Contains(core, 100)) {
      if (text.length() > 0) text += L' ';
      text += static_cast<const zqStaticText*>(object)->m_wtext;
    }
    cell.m_limits.Enclose(core);
  }
  if (cell.m_limits.IsValid()) cell.m_limits.ClipTo(cell.m_rect);
  zqFormObject::GenValidName(cell.m_wtext, cell.m_text, text);
}

void GetCellFillType(const zqRecFormField& rec, zqFormCell& cell) {
  const zqRect &r = cell.m_rect, &printed = cell.m_limits;
  if (!printed.IsValid()) {
    cell.m_fill = zqCellEmpty;
    return;
  }
  // What is printed blocks a direction when it is centred, reaches into the last third, or leaves too little.
  const auto blocks = [](const zqSegm& whole, const zqSegm& used, int32_t leastRoom, int32_t centredWithin) {
    const auto room = [=](int32_t length) { return length < leastRoom ? 0 : length; };
    const int32_t before = room(used.start - whole.start), after = room(whole.end - used.end);
    return std::abs(after - before) < centredWithin || used.end > whole.start / 3 + 2 * (whole.end / 3) ||
           after == 0;
  };
  const bool down = blocks(r.YProj(), printed.YProj(), MinCellSize(rec), r.Height() / 4);
  const bool right = blocks(r.XProj(), printed.XProj(), 2 * MinCellSize(rec), r.Width() / 8);
  cell.m_fill = down && right ? zqCellFull
                : down        ? zqCellLabelLeft
                : right       ? zqCellLabelTop
                              : zqCellLabelTopLeft;
}

void GetCellNeighbors(zqRecFormField& rec) {
  const std::vector<zqFormCell*> cells = zqFormObjects<zqFormCell>(rec.page, zqFormFormCell);
  for (zqFormCell* cell : cells) {
    for (const zqHeading side : zqHeadings) {
      if (!cell->HasLine(side)) continue;
      for (zqFormCell* other : rec.lineCells[cell->m_lines[side]]) {
        const zqBorderType border =
            other != cell ? AreCellsNeighbors(rec, *cell, *other, side) : zqBorderNone;
        if (border != zqBorderNone) cell->SetCellID(side, other, border);
        if ((border & kCoversSide) != 0) break;
      }
    }
  }
  for (zqFormCell* cell : cells) {
    const bool small = ShorterSide(cell->m_rect) < rec.TextSpread();
    const bool ofOpenComb = !cell->HasLine(zqHeadingTop) && cell->StandsBetweenLines();
    if (small && !ofOpenComb && cell->CellID(zqHeadingBottom) != nullptr) DeleteCell(rec, *cell);
  }
}

zqFormType GetStringType(const zqRecFormField& rec, const zqFormCell& cell, zqTmpStr<wchar_t>& label) {
  label.Clear();
  if (cell.m_fill == zqCellFull) return zqFormNone;
  if (!cell.HasLine(zqHeadingLeft) && !cell.HasLine(zqHeadingRight))
    return cell.IsEmpty() ? zqFormFillInUL : zqFormNone;
  if (!cell.IsEmpty()) {
    if (IsHeading(cell, zqHeadingTop, zqHeadingBottom) || IsHeading(cell, zqHeadingLeft, zqHeadingRight) ||
        IsCorner(cell))
      return zqFormNone;
    constexpr int32_t kLongestLabel = 200;  // characters; more is a text to be read
    if (cell.m_wtext.length() > kLongestLabel) return zqFormNone;
    label = cell.m_wtext;
    return zqFormFillInSL;
  }

  int32_t row = 0, column = 0;
  zqFormCell* const ofColumn = FindHeading(cell, zqHeadingTop, row);
  zqFormCell* const ofRow = FindHeading(cell, zqHeadingLeft, column);
  // A text above that reaches over the row's heading as well is the title of the whole.
  if (ofColumn != nullptr &&
      (ofRow == nullptr || ofRow->m_rect.right - ofColumn->m_rect.left <= rec.Inch(128))) {
    std::wstring rowName = ofRow != nullptr ? std::wstring(UseAsLabel(*ofRow)) : L"";
    if (rowName.empty()) rowName = L"<Row " + std::to_wstring(row) + L">";
    label = (L"(" + std::wstring(UseAsLabel(*ofColumn)) + L", " + rowName + L")").c_str();
    return zqFormFillInTbl;
  }
  if (ofRow == nullptr || column != 1) return zqFormNone;
  label = UseAsLabel(*ofRow);
  return zqFormFillInSL;
}
