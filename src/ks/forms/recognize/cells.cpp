#include "ks/forms/recognize/cells.h"

#include <algorithm>
#include <cstdlib>

#include "ks/cleanup/ruling_lines/rect_relations.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/forms/recognize/cell_content.h"

namespace {

/// Top, bottom, left, right.
using Borders = std::array<zqOrthLine*, 4>;

/// A cell has room for a character. The boxes of a comb, and check boxes, may be smaller.
void CreateCell(zqRecFormField& rec, const zqRect& rect, const Borders& lines, int32_t boxBorder = 0) {
  const int32_t least = MinCellSize(rec), shorter = ShorterSide(rect);
  const bool standsLikeU = lines[zqHeadingBottom] && lines[zqHeadingLeft] && lines[zqHeadingRight];
  const bool smallBox = standsLikeU && shorter >= least / 4 && rect.Height() <= 3 * rect.Width();
  if (!rect.IsValid() || (shorter < least && !smallBox)) return;
  zqFormCell& cell = rec.page.Adopt(std::make_unique<zqFormCell>());
  cell.SetRect(rect);
  cell.m_lines = lines;
  cell.m_boxBorder = boxBorder;
  for (const zqOrthLine* line : lines) {
    if (line != nullptr) rec.lineCells[line].push_back(&cell);
  }
  GetCellLimits(rec, cell);
  GetCellFillType(rec, cell);
}

// --- Fill-in lines

/// Whether the line runs through the text, or close under it.
bool Decorates(const zqRecFormField& rec, const zqRect& line, const zqRect& text) {
  const int32_t margin = rec.Inch(32);
  return text.right - margin >= line.left && line.right >= text.left + margin && text.bottom >= line.top &&
         line.bottom >= text.top + margin && 4 * ((line.top - (text.bottom - margin)) * 25 / margin) < 50;
}

/// How far down an object reaches over a line; nothing when it is beside or below it.
std::optional<int32_t> BottomOver(const zqRecFormField& rec, const zqRect& line, const zqFormObject& object) {
  zqRect r = object.m_rect;
  if (object.IsOfType(zqFormStaticText)) {
    const auto& text = static_cast<const zqStaticText&>(object);
    const int32_t margin = 2 * rec.Inch(32);
    // A label on the line may take its first tenth.
    const bool onLine = std::abs(r.bottom - line.top) < rec.Inch(12);
    r = {r.top + rec.Inch(32), text.m_baseline + rec.TextSize(text) / 5, r.left + margin,
         r.right - (onLine ? std::max(margin, (line.Width() + 5) / 10) : margin)};
  }
  if (r.right < line.left || line.right < r.left || line.bottom < r.top) return {};
  return r.bottom;
}

/// Whether a text stands close below a typed line, which is as thick as its type, and says what to write
/// there. A footnote reaches beyond its line.
bool IsCaption(const zqFormObject& text, const zqRect& line) {
  const zqRect& r = text.m_rect;
  return text.IsOfType(zqFormStaticText) && r.top > line.top && r.left >= line.left && r.right <= line.right;
}

/// The room to write in above a line; not valid when there is none.
zqRect RoomAbove(const zqRecFormField& rec, const zqOrthLine& line, const zqFormIndex& objects) {
  const zqRect& l = line.m_rect;
  zqRect room(std::max(l.top - rec.Inch(2), 0), l.top, l.left, l.right);
  const std::vector<zqFormObject*> near = objects.Near({room.top, l.bottom, l.left, l.right});
  for (const zqFormObject* object : near) {
    if (object == &line || IsCaption(*object, l)) continue;
    if (object->IsOfType(zqFormStaticText) && Decorates(rec, l, object->m_rect)) return {};
    const std::optional<int32_t> bottom = BottomOver(rec, l, *object);
    if (!bottom || *bottom <= 0) continue;
    if (l.top - *bottom < rec.Inch(12)) return {};
    room.top = std::max(room.top, *bottom);
  }
  for (const zqFormObject* object : near) {
    zqRect label = object->m_rect;
    label.top += rec.Inch(32);
    if (!object->IsOfType(zqFormStaticText) || !RectsOverlap(label, room)) continue;
    if (label.right < room.right) {
      room.left = label.right;
    } else if (room.left < label.left) {
      room.right = label.left;
    }
  }
  return room;
}

// --- Boxes

/// The crossing of a line that follows another one, or precedes it, and reaches this side. Null stays null.
zqOrthLine* Beside(const zqOrthLine* line, zqOrthLine::Walk walk, const zqOrthLine* crossing,
                   zqCrossType side) {
  return line != nullptr && crossing != nullptr ? line->SibCrossPoint(walk, crossing->Position(), side)
                                                : nullptr;
}

/// Two arms that leave a base on one side, with no line between them further out.
void FindBucket(zqRecFormField& rec, zqOrthLine& base, zqOrthLine* first, zqCrossType side) {
  zqOrthLine* const second = Beside(&base, kForward, first, side);
  const bool before = side == zqCrossBefore, horizontal = base.IsHorizontal();
  const auto outward = before ? kBackward : kForward;
  if (Beside(&base, kBackward, second, side) != first ||
      Beside(first, outward, &base, zqCrossAfter) != nullptr ||
      Beside(second, outward, &base, zqCrossBefore) != nullptr) {
    return;
  }
  const zqRect arms = Enclosing(first->m_rect, second->m_rect);
  const zqSegm width(ExtentAlong(first->m_rect, horizontal).end,
                     ExtentAlong(second->m_rect, horizontal).start);
  const zqSegm reach = ExtentAcross(arms, horizontal), floor = ExtentAcross(base.m_rect, horizontal);
  const zqSegm depth = before ? zqSegm(reach.start, floor.start) : zqSegm(floor.end, reach.end);
  zqOrthLine *const nearBase = before ? nullptr : &base, *const farBase = before ? &base : nullptr;
  CreateCell(
      rec, RectOfLine(width, depth, horizontal),
      horizontal ? Borders{nearBase, farBase, first, second} : Borders{first, second, nearBase, farBase});
}

/// The line width of a box that could be a check box: alone, hardly wider than high, drawn with one pen. Else
/// 0.
int32_t BoxBorder(const zqRect& inside, const Borders& lines) {
  constexpr int32_t kSamePen = 2;  // units
  const int32_t top = lines[zqHeadingTop]->Thickness(), bottom = lines[zqHeadingBottom]->Thickness();
  const int32_t left = lines[zqHeadingLeft]->Thickness(), right = lines[zqHeadingRight]->Thickness();
  const bool alone =
      std::ranges::all_of(lines, [](const zqOrthLine* line) { return line->NumCrossPoint() == 2; });
  const bool onePen =
      std::max({std::abs(top - bottom), std::abs(left - right), std::abs(top - right)}) <= kSamePen;
  return alone && onePen && 3 * inside.Height() >= 2 * inside.Width() ? (top + bottom + left + right + 2) / 4
                                                                      : 0;
}

}  // namespace

void FindFillInLines(zqRecFormField& rec) {
  const zqFormIndex objects(rec, zqFormAll);
  for (const zqFormBand& band : rec.horzOrths) {
    if (band.line->NumCrossPoint() == 0 && band.rect.Width() >= rec.Inch(4))
      CreateCell(rec, RoomAbove(rec, *band.line, objects), {nullptr, band.line, nullptr, nullptr});
  }
}

void FindCorners(zqRecFormField& rec) {
  for (const zqFormBand& band : rec.horzOrths) {
    zqOrthLine* const flat = band.line;
    const zqRect& h = band.rect;
    // The outermost upright on a side makes a corner when this line is its outermost, too.
    for (const bool leftEnd : {true, false}) {
      for (const bool above : {true, false}) {
        zqOrthLine* const upright =
            flat->ExtCrossPoint(leftEnd ? kForward : kBackward, above ? zqCrossBefore : zqCrossAfter);
        if (upright == nullptr || upright->ExtCrossPoint(above ? kForward : kBackward,
                                                         leftEnd ? zqCrossBefore : zqCrossAfter) != flat)
          continue;
        const zqRect& v = upright->m_rect;
        Borders lines{};
        lines[above ? zqHeadingBottom : zqHeadingTop] = flat;
        lines[leftEnd ? zqHeadingRight : zqHeadingLeft] = upright;
        CreateCell(rec,
                   {above ? v.top : h.bottom, above ? h.top : v.bottom, leftEnd ? h.left : v.right,
                    leftEnd ? v.left : h.right},
                   lines);
      }
    }
  }
}

void FindBuckets(zqRecFormField& rec) {
  for (const zqFormBands* bases : {&rec.horzOrths, &rec.vertOrths}) {
    for (const zqFormBand& base : *bases) {
      for (uint32_t i = 0; i + 1 < base.line->NumCrossPoint(); ++i) {
        for (const zqCrossType side : {zqCrossBefore, zqCrossAfter})
          FindBucket(rec, *base.line, base.line->GetCrossPoint(i), side);
      }
    }
  }
}

void FindRectangles(zqRecFormField& rec) {
  const zqRect& page = rec.page.m_rect;
  for (const zqFormBand& band : rec.horzOrths) {
    zqOrthLine* const top = band.line;
    for (uint32_t i = 0; i + 1 < top->NumCrossPoint(); ++i) {
      zqOrthLine* const left = top->GetCrossPoint(i);
      zqOrthLine* const bottom = Beside(left, kForward, top, zqCrossAfter);
      zqOrthLine* const right = Beside(bottom, kForward, left, zqCrossBefore);
      if (Beside(right, kBackward, bottom, zqCrossBefore) != top ||
          Beside(top, kBackward, right, zqCrossAfter) != left)
        continue;
      const zqRect inside(top->m_rect.bottom, bottom->m_rect.top, left->m_rect.right, right->m_rect.left);
      const bool frame = inside.Width() > page.Width() / 8 && inside.Height() > page.Height() / 8;
      const Borders lines{top, bottom, left, right};
      if (!frame) CreateCell(rec, inside, lines, BoxBorder(inside, lines));
    }
  }
}
