#include "ks/regions/figures/labels_around.h"

#include <algorithm>
#include <map>
#include <set>
#include <vector>

#include "foundation/caption_labels.h"
#include "foundation/list_labels.h"
#include "foundation/rect_index.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/figures/figure_text.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/signs.h"
#include "ks/regions/graphics/text_relation.h"
#include "ks/regions/results/figure_lines.h"
#include "model/text_run.h"

namespace {

/// A word or two with more than a space on each side. The names below an axis are one line of several.
struct Label {
  zqRect rect;
  int32_t size = 0;  ///< of its type
  int32_t line = 0;
};

/// The numbers of an axis may stand closer to each other than words, which could be those of a paragraph.
bool StandsAlone(const zqRegionPage& page, const zqTxtLn& line, const zqRect& rect) {
  const zqAxes axes = AxesOf(line.orientation);
  const int32_t room = HasWord(&line) ? line.fontHeight : line.fontHeight / 2;
  const zqRect around = axes.Rect(axes.Column(rect), Widened(axes.Flow(rect), room));
  return !AnyLineNear(page, around, [&](const zqTxtLn& other) {
    return other.index != line.index && other.IsTxtLine() && RectsOverlap(other.cso->m_visRect, around);
  });
}

/// Nothing when one of them is too long for a label, or it begins an item or a caption.
std::vector<Label> LabelsOf(const zqRegionPage& page, const zqTxtLn& line) {
  constexpr int32_t kLongest = 10;  // times the type size
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*line.cso));
  if (text.length() == 0 || IsBulletShape(text[0]) || !line.IsFree() || !line.IsTxtLine() ||
      line.IsRunningText() || line.figureNumb >= 0 || line.charBulletLine >= 0 || line.OwnsGraphBullet() ||
      !IsQuarterTurn(line.orientation) || line.fontHeight <= 0 ||
      CaptionOf(View(text)) != zqCaptionOf::kNothing)
    return {};
  const zqAxes axes = AxesOf(line.orientation);
  std::vector<Label> labels;
  std::vector<zqRect> places;
  for (const zqTextRun* run : zqRunsOf(*line.cso)) places.push_back(run->m_visRect);
  std::ranges::sort(places, {}, [&](const zqRect& place) { return axes.Column(place).start; });
  for (const zqRect& place : places) {
    if (!labels.empty() &&
        GapBetween(axes.Column(labels.back().rect), axes.Column(place)) < line.fontHeight) {
      labels.back().rect.Enclose(place);
    } else {
      labels.push_back({place, line.fontHeight, line.index});
    }
  }
  const bool fits = std::ranges::all_of(labels, [&](const Label& label) {
    return axes.ColumnSize(label.rect) <= kLongest * label.size && StandsAlone(page, line, label.rect);
  });
  return fits ? labels : std::vector<Label>();
}

bool MayBeDrawn(const zqGraphicElem& element) {
  constexpr int32_t kKinds = zqGrVertLine | zqGrHorzLine | zqGrTextBox | zqGrOther | zqGrFigure;
  return element.ContainsSubType(kKinds) && !element.ground;
}

/// Rules and boxes that hold text only part it.
bool IsStroke(const zqRegionPage& page, const zqGraphicElem& part) {
  return !part.cso->IsOfType(zqAnyRule) && !(IsBox(part) && !part.filled) &&
         CountLinesInRect(page, part.cso->m_visRect, 0) == 0;
}

/// Drawings that touch each other, and the labels round them.
class Drawing {
 public:
  Drawing(zqRegionPage& page, const zqElemIndex& index, zqGraphicElem& first) : m_page(page), m_index(index) {
    Add(first);
  }

  /// Takes in what the labels show to be part of the drawing, such as the grid beyond a curve, and the labels
  /// of that.
  void FindLabels(const std::vector<Label>& labels, const zqRectIndex& places) {
    constexpr int32_t kFarthest = 5;  // halves of the type size
    for (zqRect known; known != m_drawn;) {
      known = m_drawn;
      for (const int32_t i : places.Near(Inflated(m_drawn, 3 * m_page.maxLineSize))) {
        const Label& label = labels[static_cast<size_t>(i)];
        if (RectsOverlap(label.rect, Inflated(m_drawn, kFarthest * label.size / 2)))
          m_labels.emplace(i, &label);
      }
      RemoveHeadings();
      for (zqGraphicElem* other : m_index.Near(Bounds())) {
        if (MayBeDrawn(*other) && Bounds().Contains(other->rect, 100)) Add(*other);
      }
    }
  }

  /// Whether the labels follow the drawing: round it, or in a row or column along one of its sides. The text
  /// of a table stands between its rules.
  bool IsLabelled() const {
    constexpr int32_t kFewestInRow = 3, kFewestAround = 4;
    std::map<zqDirection, std::vector<const Label*>> sides;
    ptrdiff_t around = 0;
    for (const auto& [i, label] : m_labels) {
      const zqPoint at = label->rect.Center();
      if (at.y < m_drawn.top)
        sides[zqDirTop].push_back(label);
      else if (at.y >= m_drawn.bottom)
        sides[zqDirBottom].push_back(label);
      else if (at.x < m_drawn.left)
        sides[zqDirLeft].push_back(label);
      else if (at.x >= m_drawn.right)
        sides[zqDirRight].push_back(label);
    }
    for (const auto& [side, beside] : sides) around += std::ssize(beside);
    if (2 * around < std::ssize(m_labels)) return false;
    const auto follows = [&](const auto& side) {
      const bool horizontal = IsTopOrBottom(side.first);
      zqRect span;
      for (const Label* label : side.second) span.Enclose(label->rect);
      return std::ssize(side.second) >= kFewestInRow &&
             2 * OverlapAlong(span, m_drawn, horizontal) >= LengthAlong(m_drawn, horizontal);
    };
    return (sides.size() > 1 && around >= kFewestAround) || std::ranges::any_of(sides, follows);
  }

  bool IsDrawing() const {
    constexpr int32_t kSmallest = 3;  // lines
    const auto draws = [&](const zqGraphicElem* element) {
      return !StandsForWord(m_page, m_index, *element) &&
             (IsStroke(m_page, *element) ||
              std::ranges::any_of(element->components,
                                  [&](const zqGraphicElem* part) { return IsStroke(m_page, *part); }));
    };
    return ShorterSide(m_drawn) >= kSmallest * m_page.avgLineSize && std::ranges::any_of(m_parts, draws);
  }

  /// Answers how many lines it took.
  int32_t MakeFigure() {
    zqGraphicElem& figure = *m_parts.front();
    for (zqGraphicElem* part : m_parts) {
      if (part != &figure && !Succeeded(m_page, MergeGrElems(m_page, *part, figure))) return 0;
    }
    figure.grType = zqGrFigure;
    figure.SetOutlineRect(Bounds());
    int32_t count = 0;
    for (const auto& [i, label] : m_labels) {
      m_page.lines[static_cast<size_t>(label->line)].isLabel = true;
      AttachOneTextLineToFigure(m_page, figure, label->line, count);
    }
    GraphicsToTextRelation(m_page, &figure);
    return count;
  }

  zqRect Bounds() const {
    zqRect bounds = m_drawn;
    for (const auto& [i, label] : m_labels) bounds.Enclose(label->rect);
    return bounds;
  }
  const std::vector<zqGraphicElem*>& Parts() const { return m_parts; }

 private:
  /// The labels of a drawing have one size, or some are smaller.
  void RemoveHeadings() {
    std::vector<int32_t> sizes;
    for (const auto& [i, label] : m_labels) sizes.push_back(label->size);
    if (sizes.empty()) return;
    const auto middle = sizes.begin() + std::ssize(sizes) / 2;
    std::ranges::nth_element(sizes, middle);
    std::erase_if(m_labels, [&](const auto& label) { return 5 * label.second->size > 6 * *middle; });
  }

  void Add(zqGraphicElem& element) {
    if (std::ranges::count(m_parts, &element) > 0) return;
    m_parts.push_back(&element);
    m_drawn.Enclose(element.rect);
    for (zqGraphicElem* other : m_index.Near(Inflated(element.rect, 1))) {
      if (MayBeDrawn(*other) && RectsOverlap(Inflated(element.rect, 1), other->rect)) Add(*other);
    }
  }

  zqRegionPage& m_page;
  const zqElemIndex& m_index;
  zqRect m_drawn;
  std::vector<zqGraphicElem*> m_parts;
  std::map<int32_t, const Label*> m_labels;
};

}  // namespace

int32_t AttachLabelsAroundDrawings(zqRegionPage& page) {
  std::vector<Label> labels;
  for (const zqTxtLn& line : page.lines) std::ranges::copy(LabelsOf(page, line), std::back_inserter(labels));
  zqRectIndex places;
  for (size_t i = 0; i < labels.size(); ++i) places.Add(static_cast<int32_t>(i), labels[i].rect);
  if (labels.empty()) return 0;
  const zqElemIndex index(page);
  std::set<const zqGraphicElem*> seen;
  int32_t count = 0;
  for (zqGraphicElem& element : Principals(page)) {
    if (!MayBeDrawn(element) || seen.contains(&element)) continue;
    Drawing drawing(page, index, element);
    drawing.FindLabels(labels, places);
    seen.insert(drawing.Parts().begin(), drawing.Parts().end());
    if (drawing.IsLabelled() && drawing.IsDrawing()) count += drawing.MakeFigure();
  }
  return count;
}
