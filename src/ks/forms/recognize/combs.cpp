#include "ks/forms/recognize/combs.h"

#include <algorithm>
#include <cstdlib>
#include <set>
#include <span>
#include <utility>

#include "ks/common/geometry.h"
#include "ks/forms/recognize/cells.h"
#include "ks/forms/recognize/toggles.h"
#include "model/forms/form_iter.h"

namespace {

/// A closed box is about as wide as a character is.
bool HasCombDimensions(const zqRect& r, bool closed) {
  return !closed || (r.Width() / 5 <= r.Height() / 4 && r.Height() / 5 <= r.Width() / 3);
}

bool AboutEqual(int32_t a, int32_t b) { return std::abs(a - b) <= (a + b) / 10; }

/// Ticks do not say how high their field is.
int32_t OpenCombHeight(const zqRecFormField& rec, int32_t boxWidth) {
  return std::min(2 * rec.Inch(5), 4 * boxWidth / 3);
}

zqFormCell* AsCell(zqFormObject* box) {
  return box->IsOfType(zqFormFormCell) ? static_cast<zqFormCell*>(box) : nullptr;
}

zqFormField*& OwnerOf(zqFormObject* box) {
  return AsCell(box) != nullptr ? AsCell(box)->m_owner : static_cast<zqEnclosure*>(box)->m_field;
}

bool StandsAlone(const zqFormCell& cell) {
  return cell.CellID(zqHeadingLeft) == nullptr && cell.CellID(zqHeadingRight) == nullptr;
}

/// A comb as it was found.
struct Comb {
  zqFormType kind;
  zqRect rect;
  int32_t length;
  std::span<zqFormObject* const> boxes;
  zqOrthLine* ceiling = nullptr;  ///< a line of something else that has cut its top
};

void MakeComb(zqRecFormField& rec, const Comb& comb) {
  zqFormField* field = nullptr;
  if (rec.matchFields) {
    // A comb that has got its end caps, or has been joined with others, is wider than the row of boxes that
    // is found again, and perhaps a little lower.
    field = LocateObject(rec, comb.rect, true);
    if (field == nullptr) field = LocateObject(rec, comb.rect, false, 2 * kSamePlace / 3);
  }
  if (field != nullptr) {
    if (field->IsOfType(zqFormToggles)) return;  // it is yet to be grouped with its box
    if (field->IsOfType(zqFormStrings)) field->m_type = comb.kind;
  } else if (rec.createFields && comb.rect.IsValid()) {
    auto& made = SetFormField<zqStringField>(rec, comb.kind, zqRecComb, comb.rect);
    made.m_maxLength = comb.length;
    if (!comb.boxes.empty()) comb.boxes.front()->InsertBefore(made);
    if (comb.ceiling != nullptr)
      rec.lineCombs.emplace(comb.ceiling->m_serial, std::pair(comb.ceiling, &made));
    field = &made;
  } else {
    return;
  }
  for (zqFormObject* box : comb.boxes) OwnerOf(box) = field;
}

// --- Spaced combs

/// A separate box, and how it is drawn.
struct SpacedBox {
  zqFormObject* box;
  uint32_t sides = 0;
  int32_t thickness = 0;
  zqFormColor color{};
  int32_t row = 0;
};

std::optional<SpacedBox> AsSpacedBox(zqFormObject* box) {
  SpacedBox spaced{box};
  if (const zqFormCell* cell = AsCell(box)) {
    if (!cell->IsComb(&spaced.sides, &spaced.thickness) || spaced.sides != zqFormCell::kAllSides ||
        !StandsAlone(*cell) || !HasCombDimensions(cell->m_rect, true))
      return {};
    spaced.color = cell->m_lines[zqHeadingBottom]->m_color;
  } else {
    spaced.thickness = static_cast<zqEnclosure*>(box)->m_thickness;
    spaced.color = static_cast<zqEnclosure*>(box)->m_color;
  }
  return spaced;
}

/// The nearest known row, the lower of two; else a new one.
int32_t RowAt(std::set<int32_t>& rows, int32_t y, int32_t tolerance) {
  for (int32_t off = 0; off <= tolerance; ++off) {
    if (rows.contains(y + off)) return y + off;
    if (rows.contains(y - off)) return y - off;
  }
  return *rows.insert(y).first;
}

bool Continues(const SpacedBox& first, const SpacedBox& next, int32_t tolerance) {
  const zqRect &a = first.box->m_rect, &b = next.box->m_rect;
  const int32_t pens = first.thickness + next.thickness, gap = b.left - a.right - pens;
  return first.sides == next.sides && first.thickness == next.thickness && first.color == next.color &&
         std::abs(int64_t{b.Center().y} - a.Center().y) < tolerance &&
         std::abs(b.Width() - a.Width()) < tolerance && std::abs(b.Height() - a.Height()) < tolerance &&
         pens / 4 <= gap && gap <= a.Width() / 4;
}

void BuildASpacedComb(zqRecFormField& rec, std::span<const SpacedBox> run) {
  const auto count = static_cast<int32_t>(run.size());
  if (count < 2) return;
  zqRect rect;
  int32_t widths = 0;
  std::vector<zqFormObject*> boxes;
  for (const SpacedBox& spaced : run) {
    const int32_t pen = AsCell(spaced.box) != nullptr ? 0 : spaced.thickness;
    const zqRect inside = Inflated(spaced.box->m_rect, -pen, -pen);
    rect.Enclose(inside);
    widths += inside.Width();
    boxes.push_back(spaced.box);
  }
  // With half a gap at each end, every box lies in the middle of its share.
  rect.Inflate((rect.Width() - widths + count - 1) / (2 * count - 2), 0);
  MakeComb(rec, {zqFormCloseComb, rect, count, boxes});
}

// --- Touching combs

bool IsTouchingBox(const zqFormCell& cell, bool closed) {
  return cell.IsEmpty() && cell.StandsBetweenLines() && HasCombDimensions(cell.m_rect, closed);
}

/// Whether two cells of a row stand under one label, or under none.
bool ColumnsMeet(const zqFormCell* a, const zqFormCell* b) {
  for (bool aligned = true; aligned && a != nullptr && b != nullptr && a != b;) {
    aligned = a->m_borders[zqHeadingTop] == zqBorderAligned && b->m_borders[zqHeadingTop] == zqBorderAligned;
    a = a->CellID(zqHeadingTop);
    b = b->CellID(zqHeadingTop);
  }
  return a == b;
}

void BuildATouchingComb(zqRecFormField& rec, const std::vector<zqFormObject*>& cells) {
  if (cells.size() < 2) return;
  const zqFormCell &first = *AsCell(cells.front()), &last = *AsCell(cells.back());
  const bool closed = first.HasLine(zqHeadingTop);
  Comb comb{closed ? zqFormCloseComb : zqFormOpenComb, first.m_rect, static_cast<int32_t>(cells.size()),
            cells};
  zqRect& r = comb.rect;
  r.left -= zqThickness(first.m_lines[zqHeadingLeft]) / 2;
  r.right = last.m_rect.right + zqThickness(last.m_lines[zqHeadingRight]) / 2;
  const int32_t height = OpenCombHeight(rec, first.m_rect.Width());
  if (!closed) r.top = r.bottom - height;
  for (const zqFormObject* cell : cells) {
    r.bottom = std::min(r.bottom, cell->m_rect.bottom);
    r.top = std::max(r.top, closed ? cell->m_rect.top : cell->m_rect.bottom - height);
  }
  for (const zqFormBand& band : rec.horzOrths.Near(r)) {
    if (closed || band.line == first.m_lines[zqHeadingBottom] || !RectsOverlap(band.rect, r)) continue;
    r.top = band.rect.bottom;
    comb.ceiling = band.line;
  }
  MakeComb(rec, comb);
}

/// A row may hold several combs, each under a label of its own.
void BuildTouchingCombs(zqRecFormField& rec, zqFormCell* cell, int32_t count) {
  std::vector<zqFormObject*> comb;
  for (; cell != nullptr && count > 0; cell = cell->CellID(zqHeadingRight), --count) {
    if (!comb.empty() && !ColumnsMeet(AsCell(comb.front()), cell)) {
      BuildATouchingComb(rec, comb);
      comb.clear();
    }
    comb.push_back(cell);
  }
  BuildATouchingComb(rec, comb);
}

// --- Single boxes

void BuildASingletonComb(zqRecFormField& rec, zqFormObject* box, zqFormType kind) {
  Comb comb{kind, box->m_rect, 1, {&box, 1}};
  zqRect& r = comb.rect;
  const zqFormCell* const cell = AsCell(box);
  if (cell == nullptr) {
    const int32_t pen = static_cast<zqEnclosure*>(box)->m_thickness;
    r.Inflate(-pen / 2, -pen);
  } else {
    r.left -= zqThickness(cell->m_lines[zqHeadingLeft]) / 2;
    r.right += zqThickness(cell->m_lines[zqHeadingRight]) / 2;
  }
  if (cell != nullptr && !cell->HasLine(zqHeadingTop)) {
    r.top = r.bottom - OpenCombHeight(rec, r.Width());
    for (const zqFormBand& band : rec.horzOrths.Near(r)) {
      const zqRect& l = band.rect;
      if (l.bottom <= r.top || l.bottom >= r.bottom || l.left >= r.left || l.right <= r.right) continue;
      r.top = l.bottom;
      comb.ceiling = band.line;
    }
  }
  MakeComb(rec, comb);
}

// --- Combs in groups

/// Whether the next comb carries on the first, behind a place for a sign such as the stroke in a date.
bool CarriesOn(const zqRecFormField& rec, const zqStringField& comb, const zqStringField& next,
               const zqFormIndex& texts) {
  const zqRect &a = comb.m_rect, &b = next.m_rect;
  const int32_t place = a.Width() / comb.m_maxLength;
  if (std::abs(a.top - b.top) > rec.Inch(64) || std::abs(a.bottom - b.bottom) > rec.Inch(64) ||
      !AboutEqual(place, b.Width() / next.m_maxLength) || !AboutEqual(place, b.left - a.right))
    return false;
  const zqRect gap(a.top, a.bottom, a.right, b.left);
  const std::vector<zqFormObject*> between = texts.Near(gap);
  return std::ranges::all_of(between, [&](const zqFormObject* text) {
    return !RectsOverlap(text->m_rect, gap) || static_cast<const zqStaticText*>(text)->m_wtext.length() == 1;
  });
}

// --- End caps

/// A closed box whose lines meet nothing outside it. Only its bottom may carry more.
struct CappedBox {
  const zqOrthLine *left, *right, *bottom;
  zqRect rect;  ///< between the middles of its sides
};

std::optional<CappedBox> BoxUnder(const zqOrthLine& top) {
  if (top.NumCrossPoint() != 2 || top.ExtCrossPoint(kForward, zqCrossBefore) != nullptr) return {};
  const zqOrthLine *left = top.ExtCrossPoint(kForward, zqCrossAfter),
                   *right = top.ExtCrossPoint(kBackward, zqCrossAfter);
  if (left == nullptr || left->NumCrossPoint() != 2 || left->ExtCrossPoint(kForward, zqCrossAfter) != &top ||
      right == nullptr || right->NumCrossPoint() != 2 ||
      right->ExtCrossPoint(kForward, zqCrossBefore) != &top)
    return {};
  const zqOrthLine* const bottom = left->ExtCrossPoint(kBackward, zqCrossAfter);
  if (bottom == nullptr || bottom != right->ExtCrossPoint(kBackward, zqCrossBefore) ||
      bottom->ExtCrossPoint(kForward, zqCrossBefore) != left ||
      bottom->ExtCrossPoint(kBackward, zqCrossBefore) != right ||
      bottom->ExtCrossPoint(kForward, zqCrossAfter) != nullptr)
    return {};
  return CappedBox{
      left, right, bottom, {top.m_rect.bottom, bottom->m_rect.top, left->Position(), right->Position()}};
}

/// Gives an open comb the box around it, when that leaves one place free at each end.
bool CheckCombEndCap(const zqOrthLine& top, zqStringField& comb) {
  const std::optional<CappedBox> box = BoxUnder(top);
  if (!box || comb.m_rect.bottom != box->rect.bottom) return false;
  const int32_t place = (comb.m_rect.Width() + comb.m_maxLength / 2) / comb.m_maxLength;
  if (!AboutEqual(comb.m_rect.left - box->rect.left, place) ||
      !AboutEqual(box->rect.right - comb.m_rect.right, place))
    return false;
  comb.m_type = zqFormCloseComb;
  comb.m_maxLength += 2;
  comb.SetRect(box->rect);
  return true;
}

void CheckTwoCellComb(zqRecFormField& rec, zqOrthLine& top) {
  const std::optional<CappedBox> box = BoxUnder(top);
  if (!box || box->bottom->NumCrossPoint() != 3) return;
  const zqOrthLine& tick = *box->bottom->GetCrossPoint(1);
  if (tick.NumCrossPoint() != 1 || tick.ExtCrossPoint(kForward, zqCrossAfter) != box->bottom ||
      tick.ExtCrossPoint(kForward, zqCrossBefore) != box->bottom)
    return;
  const zqRect first(box->rect.top, box->rect.bottom, box->left->m_rect.right, tick.m_rect.left);
  const zqRect second(box->rect.top, box->rect.bottom, tick.m_rect.right, box->right->m_rect.left);
  if (AboutEqual(first.Width(), second.Width()) && HasCombDimensions(first, true) &&
      HasCombDimensions(second, true))
    MakeComb(rec, {zqFormCloseComb, box->rect, 2, {}, &top});
}

}  // namespace

void FindSpacedCombs(zqRecFormField& rec) {
  const int32_t tolerance = rec.Inch(256);
  std::vector<SpacedBox> boxes;
  std::set<int32_t> rows;
  for (zqFormObject* box : zqFormObjects(rec.page, zqFormBoxes)) {
    if (std::optional<SpacedBox> spaced = AsSpacedBox(box)) {
      spaced->row = RowAt(rows, box->m_rect.Center().y, tolerance);
      boxes.push_back(*spaced);
    }
  }
  std::ranges::stable_sort(boxes, {},
                           [](const SpacedBox& b) { return std::pair(b.row, b.box->m_rect.Center().x); });
  for (auto first = boxes.begin(), end = first; first != boxes.end(); first = end) {
    for (++end; end != boxes.end() && Continues(end[-1], *end, tolerance);) ++end;
    BuildASpacedComb(rec, {first, end});
  }
}

void FindTouchingCombs(zqRecFormField& rec) {
  std::set<const zqFormCell*> seen;
  for (zqFormCell* start : zqFormObjects<zqFormCell>(rec.page, zqFormFormCell)) {
    const bool closed = start->HasLine(zqHeadingTop);
    if (!seen.insert(start).second || !IsTouchingBox(*start, closed)) continue;
    int32_t count = 1;
    const auto walk = [&](zqHeading side) {
      zqFormCell* last = start;
      for (zqFormCell* next = last->CellID(side); next != nullptr;
           last = next, next = last->CellID(side), ++count) {
        if (!IsTouchingBox(*next, closed) || (closed && last->m_borders[side] != zqBorderAligned) ||
            !AboutEqual(next->m_rect.Width(), start->m_rect.Width()))
          break;
        seen.insert(next);
      }
      return last;
    };
    zqFormCell* const first = walk(zqHeadingLeft);
    walk(zqHeadingRight);
    BuildTouchingCombs(rec, first, count);
  }
}

void FindSingletonCombs(zqRecFormField& rec) {
  const auto sizeOf = [&](const zqFormObject* box) { return box->m_rect.Width() / rec.Inch(64); };
  const auto keepLonger = [](const zqStringField*& best, const zqStringField* comb) {
    if (comb != nullptr && (best == nullptr || comb->m_maxLength > best->m_maxLength)) best = comb;
  };
  const std::vector<zqFormObject*> boxes = zqFormObjects(rec.page, zqFormBoxes);
  std::map<int32_t, const zqStringField*> longest;  // by the size of its boxes
  for (zqFormObject* box : boxes) {
    const zqFormField* const owner = OwnerOf(box);
    if (owner != nullptr && owner->IsOfType(zqFormCombs))
      keepLonger(longest[sizeOf(box)], static_cast<const zqStringField*>(owner));
  }
  for (zqFormObject* box : boxes) {
    const zqFormCell* const cell = AsCell(box);
    const int32_t size = sizeOf(box);
    if (OwnerOf(box) != nullptr || size == 0 ||
        (cell != nullptr && !(cell->IsComb() && StandsAlone(*cell))) ||
        !HasCombDimensions(box->m_rect, cell == nullptr || cell->HasLine(zqHeadingTop)) ||
        HasAnswerBehind(rec, box->m_rect))
      continue;
    const zqStringField* model = nullptr;
    for (const int32_t similar : {size - 1, size, size + 1}) keepLonger(model, longest[similar]);
    if (model != nullptr) BuildASingletonComb(rec, box, model->m_type);
  }
}

void JoinCombs(zqRecFormField& rec) {
  std::vector<zqStringField*> combs = zqFormObjects<zqStringField>(rec.page, zqFormCloseComb);
  std::erase_if(combs, [](const zqStringField* comb) { return !comb->m_permitted || comb->m_maxLength < 1; });
  std::ranges::stable_sort(combs, {}, [](const zqStringField* comb) { return comb->m_rect.left; });
  const zqFormIndex texts(rec, zqFormStaticText);
  const std::vector<zqFormObject*> boxes = zqFormObjects(rec.page, zqFormBoxes);
  for (auto first = combs.begin(); first != combs.end(); ++first) {
    if (*first == nullptr) continue;
    zqStringField& comb = **first;
    for (auto other = first + 1; other != combs.end(); ++other) {
      if (*other == nullptr || !CarriesOn(rec, comb, **other, texts)) continue;
      zqStringField& next = *std::exchange(*other, nullptr);
      for (zqFormObject* box : boxes) {
        if (OwnerOf(box) == &next) OwnerOf(box) = &comb;
      }
      comb.m_maxLength += 1 + next.m_maxLength;
      comb.m_rect.Enclose(next.m_rect);
      Discard(rec, next);
    }
  }
}

void FindOpenCombEndCaps(zqRecFormField& rec) {
  std::set<const zqOrthLine*> topsOfFields;
  for (const zqFormCell* cell : zqFormObjects<zqFormCell>(rec.page, zqFormFormCell)) {
    if (cell->m_owner != nullptr) topsOfFields.insert(cell->m_lines[zqHeadingTop]);
  }
  for (const auto& [serial, cut] : rec.lineCombs) {
    const auto [top, comb] = cut;
    if (comb->m_rect.top != top->m_rect.bottom) break;
    if (CheckCombEndCap(*top, *comb)) topsOfFields.insert(top);
  }
  for (const zqFormBand& band : rec.horzOrths) {
    if (!topsOfFields.contains(band.line)) CheckTwoCellComb(rec, *band.line);
  }
}
