/*
 * Finds check boxes drawn as small rectangles, placed as form fields or set as symbol characters,
 * and records their rectangles in a page keeper. For the first two, unless the page is handled for
 * forms, the beams that draw a box are disabled so that they do not pass for ruling lines, and the
 * page's rectangles are sorted again if there were any. The index of lines is built before that,
 * so it goes on listing beams that have been disabled since.
 */
#include "ks/cleanup/ruling_lines/check_boxes.h"

#include <algorithm>
#include <string_view>

#include "ks/cleanup/ruling_lines/line_sources.h"
#include "ks/cleanup/ruling_lines/orthogonal_lines.h"
#include "ks/cleanup/ruling_lines/ruling_page.h"
#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/annot.h"
#include "model/graphic.h"
#include "model/text_run.h"

namespace {

constexpr char kBoxCharacter = '\x8F';  // in 8-bit text: any white square or ballot box
constexpr int32_t kWidgetMarginPercent = 35;

void RecordCheckbox(const zqRect& rect) {
  zqList* const list = OpenGlobalKeeperList(zqKeeperPage, kCheckboxLocationsKeeper);
  if (list != nullptr) zqOrthogonalLines::AddRectToList(*list, rect);
}

/// Answers how many were still enabled.
int32_t DisableLinesIn(const zqLineIndex& lines, const zqRect& box) {
  int32_t count = 0;
  for (zqBeam* line : lines.Near(box)) {
    // Skipping disabled lines keeps one that lies in two boxes from being counted twice.
    if (line->disabled || !box.Contains(line->rect, 100)) continue;
    line->disabled = true;
    ++count;
  }
  return count;
}

/// Stroked, about square, and about as large as the text.
bool LooksLikeCheckbox(zqRulingPage& page, const zqGraphic& graphic) {
  const zqRect& box = graphic.m_visRect;
  const int64_t longer = LongerSide(box), shorter = ShorterSide(box);
  // Twice the smallest text height, or halfway from the average to the largest if that is more.
  // Heights of 10, 12 and 30 allow a box of 21.
  const int64_t largest =
      std::max(2 * int64_t{page.minTextHeight}, (int64_t{page.avgTextHeight} + page.maxTextHeight) / 2);
  // The longer side may be up to twice the shorter: 20 by 10 passes, 20 by 9 does not.
  return graphic.m_stroked && box.IsValid() && longer <= largest && longer <= 2 * shorter &&
         !page.IsBlank(graphic) && !page.IsPartOfAnnot(graphic);
}

/// A small cell of a grid has other lines at all four corners.
bool HasFreeCorner(const zqLineIndex& lines, const zqGraphic& graphic) {
  const zqRect& box = graphic.m_visRect;
  const int32_t pen = PenWidth(graphic);
  const zqRect inner = Inflated(box, -pen, -pen);
  // The four squares, one pen wide, where the strokes of the box meet. Each is given as top,
  // bottom, left and right.
  const zqRect corners[] = {{box.top, inner.top, box.left, inner.left},
                            {box.top, inner.top, inner.right, box.right},
                            {inner.bottom, box.bottom, inner.right, box.right},
                            {inner.bottom, box.bottom, box.left, inner.left}};
  // One corner that no outside line reaches is enough.
  return std::ranges::any_of(corners, [&](const zqRect& corner) {
    return std::ranges::none_of(lines.Near(Inflated(corner, pen, pen)), [&](const zqBeam* line) {
      const int32_t dx = zqXProjOverlap(line->rect, corner), dy = zqYProjOverlap(line->rect, corner);
      // The lines of the box itself do not count. Another line reaches the corner if it comes
      // within 1 of it in one direction and within the pen's width in the other.
      return !box.Contains(line->rect, 100) && std::max(dx, dy) >= -1 && std::min(dx, dy) >= -pen;
    });
  });
}

bool TextRunLooksLikeCheckbox(zqTextRun& run) {
  const std::string_view text = View(run.m_text);
  // Both are needed, since the same character code can stand for something else in a font without
  // symbols.
  return run.IsVisible() && run.HasGlyphType(zqGlyphSymbol) && text.find(kBoxCharacter) != text.npos;
}

}  // namespace

void ExtractCheckboxRects(zqRulingPage& page) {
  if (page.LineCount() <= 1) return;
  const zqLineIndex lines = page.IndexOfLines();
  std::vector<zqRect> boxes;
  int32_t removed = 0;
  for (const zqCSO* object : zqCollect(page.cso, zqTypeRect, zqTypeArtifact)) {
    if (page.PingExit()) return;
    const auto& graphic = *static_cast<const zqGraphic*>(object);
    if (!LooksLikeCheckbox(page, graphic) || !HasFreeCorner(lines, graphic)) continue;
    if (!page.forForms) removed += DisableLinesIn(lines, graphic.m_visRect);
    // Kept back until all lines in boxes are disabled, because only then does it show whether the
    // page has other lines.
    boxes.push_back(graphic.m_visRect);
  }
  if (removed > 0) page.SortRects();
  // Only on a page without other lines; what the table finder takes for a form is set against that.
  if (page.lines.empty()) std::ranges::for_each(boxes, RecordCheckbox);
}

void ExtractCheckboxFrames(zqRulingPage& page) {
  const std::vector<zqCSO*>& annots = page.Cache(kAnnotCache).Objects();
  if (page.LineCount() <= 1 || annots.empty()) return;
  const zqLineIndex lines = page.IndexOfLines();
  int32_t removed = 0;
  for (const zqCSO* object : annots) {
    const zqAnnotKind kind = static_cast<const zqAnnot*>(object)->m_kind;
    if (kind == zqAnnotText || kind == zqAnnotPushButton || kind == zqAnnotSignature) continue;
    const zqRect& rect = object->m_visRect;
    // The drawn frame may lie outside the field, so the field is grown by 35 percent of its
    // shorter side: 20 by 30 gains 7 on each side.
    const int32_t margin = zqClampCoord(int64_t{ShorterSide(rect)} * kWidgetMarginPercent / 100);
    const zqRect box = Inflated(rect, margin, margin);
    if (!page.forForms && kind == zqAnnotCheckBox) {
      const int32_t sides = DisableLinesIn(lines, box);
      removed += sides;
      // A frame has four sides. With any other number the field is not recorded, though the lines
      // found in it stay disabled.
      if (sides != 4) continue;
    }
    RecordCheckbox(box);
  }
  if (removed > 0) page.SortRects();
}

void ExtractCheckboxSymbols(zqRulingPage& page) {
  if (page.textElems.Objects().size() <= 3) return;
  const auto examine = [](zqCSO* run) {
    if (TextRunLooksLikeCheckbox(*static_cast<zqTextRun*>(run))) RecordCheckbox(run->m_visRect);
  };
  for (zqCSO* element : page.textElems.Objects()) {
    // An element is either a text run or something that holds runs; the latter is searched for
    // them.
    if (element->IsOfType(zqTypeTextRun))
      examine(element);
    else
      std::ranges::for_each(zqCollect(*element, zqTypeTextRun), examine);
  }
}
