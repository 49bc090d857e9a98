#include "ks/forms/recognize/cell_content.h"

#include <algorithm>
#include <cstdlib>
#include <cwctype>
#include <string>
#include <string_view>

#include "foundation/list_labels.h"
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

// --- Amounts

/// Whether a text is only what forms print in front of an amount: its currency, or what to do with it.
bool LeadsAmount(std::wstring_view text) { return text.find_first_not_of(L"$€£¥+-−–=×÷ ") == text.npos; }
/// The same for what stands behind it: its cents, or the sign of a share.
bool EndsAmount(std::wstring_view text) {
  return text.find(L"00") != text.npos ? text.find_first_not_of(L"., 0") == text.npos && text.size() <= 4
                                       : text == L"%";
}

/// The cell for the cents of the amount in this one; null when there is none.
const zqFormCell* CentsOf(const zqFormCell& cell) {
  const zqFormCell* const next = cell.CellID(zqHeadingRight, zqBorderAligned);
  const bool narrow = next != nullptr && 2 * next->m_rect.Width() < cell.m_rect.Width();
  return narrow && !next->HasCell(zqHeadingRight) &&
                 (next->IsEmpty() || EndsAmount(std::wstring(next->m_wtext)))
             ? next
             : nullptr;
}

// --- What asks for nothing

std::ptrdiff_t LettersIn(const zqFormCell& cell) {
  return std::ranges::count_if(std::wstring(cell.m_wtext),
                               [](wchar_t c) { return std::iswalpha(static_cast<wint_t>(c)) != 0; });
}

bool HasDigits(const zqFormCell& cell) {
  return std::string(cell.m_text).find_first_of("0123456789") != std::string::npos;
}

/// Whether its text is only the number of a line, as "12", "B." and "1A" are.
bool OnlyCounts(const zqFormCell& cell) {
  constexpr int32_t kLongest = 4;
  const std::ptrdiff_t letters = LettersIn(cell);
  return cell.m_wtext.length() <= kLongest && (letters == 1 || (letters == 0 && HasDigits(cell)));
}

/// Whether a cell's text asks for nothing: it is a value, or the number of a line without room beside it.
bool IsNoQuestion(const zqFormCell& cell) {
  const bool counts = cell.m_fill == zqCellLabelLeft && !CountOfLabel(std::string(cell.m_text)).empty();
  return !counts && (OnlyCounts(cell) || (LettersIn(cell) == 0 && HasDigits(cell)));
}

/// Whether the answer to a cell's text is printed beside or below it.
bool IsAnswered(const zqFormCell& cell) {
  return std::ranges::any_of(std::array{zqHeadingRight, zqHeadingBottom}, [&](zqHeading side) {
    const zqFormCell* const next = cell.CellID(side, kCoversSide);
    return next != nullptr && !next->IsEmpty() && LettersIn(*next) == 0;
  });
}

/// Whether a text over empty cells is no head, but a value in a column that is filled in print.
bool IsPrintedAnswer(const zqFormCell& cell) {
  const zqFormCell* const above = cell.CellID(zqHeadingTop, kCoversSide);
  return above != nullptr && !above->IsEmpty() && LettersIn(cell) == 0;
}

bool HasText(zqRecFormField& rec, const zqRect& area) {
  return std::ranges::any_of(rec.LinesAndTexts().Near(area), [&](const zqFormObject* object) {
    return object->IsOfType(zqFormStaticText) && RectsOverlap(object->m_rect, area);
  });
}

/// Whether words outside the lines tell what belongs into a cell for which no other cell does: those close
/// above or below it, or in front of its row. These may be far from a place that stands alone.
bool IsAskedFromOutside(zqRecFormField& rec, const zqFormCell& cell) {
  const bool cents = CentsOf(cell) != nullptr;
  if (!cell.HasLine(zqHeadingBottom) || (!cell.StandsBetweenLines() && !cents)) return false;
  const zqRect& r = cell.m_rect;
  const int32_t near = 2 * rec.textSize, middle = r.Center().y;
  const bool first = !cell.HasCell(zqHeadingTop), last = !cell.HasCell(zqHeadingBottom),
             begins = !cell.HasCell(zqHeadingLeft),
             alone = first && last && (cents || !cell.HasCell(zqHeadingRight));
  if (!alone && !cell.HasLine(zqHeadingTop)) return false;
  return (first && HasText(rec, {r.top - near, r.top, r.left, r.right})) ||
         (last && HasText(rec, {r.bottom, r.bottom + near, r.left, r.right})) ||
         (begins && (HasText(rec, {middle, middle + 1, r.left - near, r.left}) ||
                     (alone && HasText(rec, {r.top, r.bottom, rec.page.m_rect.left, r.left}))));
}

const zqTmpStr<wchar_t>& UseAsLabel(zqFormCell& cell) {
  cell.SetTempBool(true, kServesAsLabel);
  return cell.m_wtext;
}

}  // namespace

zqRect RoomForAmount(zqRecFormField& rec, const zqFormCell& cell) {
  zqRect room = cell.m_rect;
  for (const zqFormObject* object : rec.LinesAndTexts().Near(cell.m_rect)) {
    const zqRect& r = object->m_rect;
    if (!object->IsOfType(zqFormStaticText) || !cell.m_rect.Contains(r, 50)) continue;
    const std::wstring text(static_cast<const zqStaticText*>(object)->m_wtext);
    const bool first = r.Center().x < cell.m_rect.Center().x;
    if (first && LeadsAmount(text)) {
      room.left = std::max(room.left, r.right);
    } else if (!first && EndsAmount(text)) {
      room.right = std::min(room.right, r.left);
    } else {
      return cell.m_rect;
    }
  }
  return 2 * room.Width() > cell.m_rect.Width() ? room : cell.m_rect;
}

void GetCellLimits(zqRecFormField& rec, zqFormCell& cell) {
  const int32_t hair = rec.Inch(128);
  const bool signsOnly = RoomForAmount(rec, cell).Width() < cell.m_rect.Width();
  zqTmpStr<wchar_t> text;
  cell.m_limits = zqRect();
  for (const zqFormObject* object : rec.LinesAndTexts().Near(cell.m_rect)) {
    if (std::ranges::find(cell.m_lines, object) != cell.m_lines.end()) continue;
    const bool isText = object->IsOfType(zqFormStaticText);
    if (isText && signsOnly) continue;  // the cell is to be filled in like an empty one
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
  // A label in the corner has room on both sides. One writes below it where a line fits in.
  const bool low = r.bottom - printed.bottom < rec.textSize;
  cell.m_fill = down && right             ? zqCellFull
                : down || (low && !right) ? zqCellLabelLeft
                : right                   ? zqCellLabelTop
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

const zqFormCell* LineNumberOf(const zqFormCell& cell) {
  int32_t steps = 0;
  const zqFormCell* const row = FindHeading(cell, zqHeadingLeft, steps);
  if (row == nullptr || !OnlyCounts(*row)) return nullptr;
  const int32_t above = row->m_limits.top - cell.m_rect.top,
                below = cell.m_rect.bottom - row->m_limits.bottom;
  return above > 2 * below ? row : nullptr;
}

zqFormType GetStringType(zqRecFormField& rec, const zqFormCell& cell, zqTmpStr<wchar_t>& label) {
  label.Clear();
  if (cell.m_fill == zqCellFull) return zqFormNone;
  if (!cell.HasLine(zqHeadingLeft) && !cell.HasLine(zqHeadingRight))
    return cell.IsEmpty() ? zqFormFillInUL : zqFormNone;
  if (!cell.IsEmpty()) {
    if (IsHeading(cell, zqHeadingTop, zqHeadingBottom) || IsHeading(cell, zqHeadingLeft, zqHeadingRight) ||
        IsCorner(cell))
      return zqFormNone;
    if (IsAnswered(cell) || IsNoQuestion(cell)) return zqFormNone;
    if (cell.m_wtext.length() == 0) return zqFormNone;  // but for words of its neighbours
    constexpr int32_t kLongestLabel = 200;  // characters; more is a text to be read
    if (cell.m_wtext.length() > kLongestLabel) return zqFormNone;
    label = cell.m_wtext;
    return zqFormFillInSL;
  }

  int32_t row = 0, column = 0;
  zqFormCell* const ofColumn = FindHeading(cell, zqHeadingTop, row);
  zqFormCell* const ofRow = FindHeading(cell, zqHeadingLeft, column);
  if (ofColumn != nullptr && IsPrintedAnswer(*ofColumn)) return zqFormNone;
  // A text above that reaches over the row's heading as well is the title of the whole.
  if (ofColumn != nullptr &&
      (ofRow == nullptr || ofRow->m_rect.right - ofColumn->m_rect.left <= rec.Inch(128))) {
    std::wstring rowName = ofRow != nullptr ? std::wstring(UseAsLabel(*ofRow)) : L"";
    if (rowName.empty()) rowName = L"<Row " + std::to_wstring(row) + L">";
    label = (L"(" + std::wstring(UseAsLabel(*ofColumn)) + L", " + rowName + L")").c_str();
    return zqFormFillInTbl;
  }
  if (ofRow == nullptr && IsAskedFromOutside(rec, cell)) return zqFormFillInSL;
  if (ofRow == nullptr || column != 1) return zqFormNone;
  label = UseAsLabel(*ofRow);
  return zqFormFillInSL;
}
