#include "ks/structure/order/order_figures.h"

#include <algorithm>
#include <map>
#include <vector>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/order/block_parts.h"
#include "model/cso.h"
#include "model/layout_data.h"
#include "model/obj_iter.h"

namespace {

using Walk = zqObjBag_It<zqCSO>;

/// The bit of the scratch word for what stands at its place, so that figures can be placed by it.
constexpr uint16_t kPlaced = 0;
/// By how much a line may miss a figure's side and still stand beside it, in engine units.
constexpr int32_t kBesideTolerance = 9;
/// By how much a figure may stand out from its neighbour and still be aligned with it: an eighth of an inch.
constexpr int32_t kOverhang = 75;

/// The line's rectangle, shorter on two opposite sides by a tenth of lineSize, so that mere touching does not
/// count: at its ends, or else at its top and foot.
zqRect Trimmed(zqCSO& line, int32_t lineSize, bool atEnds) {
  const int32_t extent = atEnds ? line.Inline() : lineSize;
  const int32_t by = std::max(zqClampCoord(double{-0.1f * static_cast<float>(lineSize) - 0.5f}),
                              zqClampCoord((int64_t{1} - extent) / 2));
  zqRect rect = line.m_visRect;
  const zqOrientation orientation = line.Orientation(true);
  if (!IsQuarterTurn(orientation)) return rect;
  const bool horizontally = CountsAsLevel(orientation) == atEnds;
  rect.Inflate(horizontally ? by : 0, horizontally ? 0 : by);
  return rect;
}

void SetPlacement(zqCSO& figure, zqPlacement placement) {
  if (zqPlacementData* data = PlacementDataOf(&figure)) data->SetPlacement(placement, true);
}

/// The room that the figure takes is no margin or indent of the paragraph beside it.
void TakeFromMargin(zqLayoutData& layout, float room) {
  if (layout.m_leftMargin > 0 && room > 0) {
    const float taken = std::min(layout.m_leftMargin, room);
    layout.SetLeftMargin(layout.m_leftMargin - taken, true);
    room -= taken;
  }
  if (layout.m_indent > 0 && room > 0) layout.SetIndent(std::max(0.0f, layout.m_indent - room), true);
}

/// Places the figures and tables of one region.
class RegionRun {
 public:
  explicit RegionRun(zqCSO& region) : m_region(region) {}

  bool OrderRegion() {
    if (!TakeFiguresIn()) return false;
    std::vector<zqCSO*> figures = zqCollect(m_region, zqAnyDiagram, zqTypeParagraph);
    // A table in a figure gets no rows and is read with the picture; outside it, its text would be lost.
    std::erase_if(figures, [](zqCSO* object) {
      return object->IsOfType(zqTypeTable) && object->GetMy(zqTypeFigure) != nullptr &&
             !object->HasKidsOfType(zqTypeTableRow);
    });
    if (figures.empty()) return true;
    m_lines = zqCollect(m_region, zqTypeTextLine, zqAnyDiagram);
    zqOutline text;
    for (zqCSO* line : m_lines) text += Trimmed(*line, line->Block(), true);
    for (zqCSO* figure : figures) figure->SetTempBool(false, kPlaced);
    for (zqCSO* paragraph : zqCollect(m_region, zqTypeParagraph, zqAnyDiagram))
      paragraph->SetTempBool(true, kPlaced);

    for (zqCSO* figure : figures) {
      if (!figure->IsOptionalContentModifiable()) continue;
      const zqOutline& outline = *figure->GetOutline(zqPathVisible);
      const std::vector<zqCSO*> over =
          (outline & text) && outline.Area() <= text.Area() ? LinesUnder(outline) : std::vector<zqCSO*>();
      const bool isInline = !over.empty() && StandsInLine(outline.GetRect(), *over.front());
      SetPlacement(*figure, isInline ? zqPlaceInline : zqPlaceBlock);
      zqCSO* next = over.empty() ? FindFollower(*figure) : over.front()->GetMy(zqTypeParagraph);
      // A chart may only reach up into the text above it, with an empty edge.
      const zqSegm rows = outline.GetRect().YProj();
      if (!over.empty() && next->Before() < rows.start && next->After() < segm::Middle(rows))
        next = next->NextSiblingOfType(zqAnyBlock);
      const bool placed = isInline ? OrderInline(*figure, LineRound(outline.GetRect(), *over.front()))
                                   : PlaceBefore(*figure, next);
      if (!placed) return false;
      figure->SetTempBool(true, kPlaced);
    }

    for (const auto& [figure, words] : m_taken) {
      zqCSO* at = figure;
      for (zqCSO* word : words) {
        if (!at->InsertAfter(word)) return false;
        at = word;
      }
    }

    for (zqCSO* figure : zqCollect(m_region, zqAnyDiagram, zqTypeParagraph)) {
      zqPlacementData* data = PlacementDataOf(figure);
      if (figure->IsOptionalContentModifiable() && data != nullptr && data->m_placement != zqPlaceInline)
        SetPlacementData(*figure, *data);
    }
    return true;
  }

 private:
  /// The pictures round which the text goes: each gets its place among the paragraphs, with its words.
  bool TakeFiguresIn() {
    constexpr int32_t kInside = 95;  // percent
    if (!IsOwnText(m_region)) return true;
    const std::vector<zqCSO*> lines = zqCollect(m_region, zqTypeTextLine, zqAnyDiagram);
    zqRect text;
    for (const zqCSO* line : lines) text.Enclose(line->m_visRect);
    const std::vector<zqCSO*> figures = zqKids(*m_region.Parent(), zqTypeFigure);
    for (zqCSO* figure : figures) {
      const zqRect& place = figure->m_visRect;
      const auto isOver = [&](const zqCSO* line) { return RectsOverlap(line->m_visRect, place); };
      const auto isBeside = [&](const zqCSO* line) {
        return segm::Overlap(line->m_visRect.YProj(), place.YProj());
      };
      const auto goesRound = [&](const zqCSO* line) {
        return line->m_visRect.XProj().IsValInside(segm::Middle(place.XProj()));
      };
      if (text.YProj().Contains(place.YProj(), kInside) && std::ranges::none_of(lines, isOver) &&
          std::ranges::any_of(lines, isBeside) && std::ranges::any_of(lines, goesRound))
        m_taken[figure];
    }
    if (m_taken.empty()) return true;
    for (zqCSO* block : zqKids(*m_region.Parent(), zqTypeRegion)) {
      if (IsOwnText(*block)) continue;
      zqCSO* const nearest = *std::ranges::min_element(
          figures, {}, [&](const zqCSO* figure) { return GapBetween(block->m_visRect, figure->m_visRect); });
      if (m_taken.contains(nearest)) m_taken[nearest].push_back(block);
    }
    return std::ranges::all_of(
        figures, [&](zqCSO* figure) { return !m_taken.contains(figure) || m_region.Append(figure); });
  }

  std::vector<zqCSO*> LinesUnder(const zqOutline& outline) const {
    std::vector<zqCSO*> lines;
    std::ranges::copy_if(m_lines, std::back_inserter(lines),
                         [&](const zqCSO* line) { return outline & line->m_visRect; });
    return lines;
  }

  /// Whether a figure stands in a line as a word does; a fraction or a root is higher than that. What is
  /// higher still lies beside or behind the text, and told amid a line it would tear the sentence. A line
  /// that is a paragraph of its own may be a label on it, unless it reaches out.
  static bool StandsInLine(const zqRect& figure, const zqCSO& line) {
    constexpr int32_t kHighestSign = 3;  // lines
    const zqRect& text = line.m_visRect;
    return figure.Height() <= kHighestSign * text.Height() ||
           (zqKids(*line.Parent(), zqTypeTextLine).size() < 2 && segm::Covers(figure.XProj(), text.XProj()));
  }

  /// The line of the paragraph in which a figure stands. It may only touch the one above, as the sign at the
  /// end of an article does.
  static zqCSO& LineRound(const zqRect& figure, zqCSO& touched) {
    const std::vector<zqCSO*> lines = zqKids(*touched.Parent(), zqTypeTextLine);
    const auto shared = [&](const zqCSO* line) {
      const zqRect& text = line->m_visRect;
      const bool isNear = GapBetween(text.XProj(), figure.XProj()) < text.Height();
      return isNear ? text.YProj().OverlapSize(figure.YProj()) : 0;
    };
    const auto most = std::ranges::max_element(lines, {}, shared);
    return most != lines.end() && shared(*most) > shared(&touched) ? **most : touched;
  }

  bool OrderInline(zqCSO& figure, zqCSO& line) {
    Walk runs(line, zqTypeTextRun);
    zqCSO* run = runs++;
    while (run != nullptr && run->Start() <= run->Start(figure.GetRect(zqPathVisible))) run = runs++;
    // The run may be the label of a figure that went into the line before; this one is not to land in that.
    for (zqCSO* up = run; up != nullptr && up != &line; up = up->Parent()) {
      if (up->IsOfType(zqAnyDiagram)) run = up;
    }
    if (!(run != nullptr ? run->InsertBefore(&figure) : line.Append(&figure))) return false;
    line.CalculateBounds(true, zqDefaultShift);
    m_moved.push_back(&figure);
    return true;
  }

  /// Before none it is the last of the region.
  bool PlaceBefore(zqCSO& figure, zqCSO* next) {
    if (next != &figure && !(next != nullptr ? next->InsertBefore(&figure) : m_region.Append(&figure)))
      return false;
    m_moved.push_back(&figure);
    RenewBounds();
    return true;
  }

  /// What is read after the figure; null when it is the last of the region.
  zqCSO* FindFollower(zqCSO& figure) {
    const zqRect rect = figure.m_visRect;
    const bool isTaken = m_taken.contains(&figure);  // they come in order, and go by the text alone
    for (zqCSO* other = figure.Parent()->FirstKid(); other != nullptr; other = other->Next()) {
      if (other == &figure || !other->IsOfType(zqAnyBlock) || !other->TempBool(kPlaced)) continue;
      const zqEdges edges = other->Edges();
      const zqRect& place = other->m_visRect;
      if (edges.After(place) <= edges.Before(rect)) continue;

      if (other->IsOfType(zqAnyDiagram)) {
        if (isTaken) continue;
        const int64_t shared = int64_t{std::min(edges.After(rect), edges.After(place))} -
                               std::max(edges.Before(rect), edges.Before(place));
        const bool sideBySide = 200 * shared > 75 * (int64_t{edges.Block(place)} + edges.Block(rect));
        return sideBySide && edges.Start(rect) > edges.Start(place) ? other->NextSiblingOfType(zqAnyBlock)
                                                                    : other;
      }
      zqCSO* first = other->FirstKid();
      if (first == nullptr) return edges.After(rect) <= edges.Before(place) ? other : nullptr;
      const zqRect& line = first->m_visRect;
      const bool isBeside = edges.End(rect) <= edges.Start(line) || edges.End(line) <= edges.Start(rect);
      // The letters of a line right below may reach up into a table's last row or a picture's edge.
      if (edges.After(rect) <= (isBeside ? edges.Before(place) : edges.Middle(line))) return other;
      if (int64_t{edges.After(line)} + kBesideTolerance < edges.Before(rect) ||
          int64_t{edges.Start(line)} + kBesideTolerance < edges.End(rect))
        continue;
      if (isTaken || figure.IsOfType(zqTypeTable)) return other;  // no text goes on round a table
      WrapTextAround(figure, *other);
      return first;
    }
    return nullptr;
  }

  /// The figure stands at the start of the paragraph's first lines, and reaches up to the text beside it.
  void WrapTextAround(zqCSO& figure, zqCSO& paragraph) {
    SetPlacement(figure, zqPlaceStart);
    LayoutDataOf(&paragraph)->SetIndent(0, true);
    const zqEdges edges = paragraph.Edges();
    const zqRect rect = figure.m_visRect;
    const int32_t textStart = StartOfTextBeside(paragraph, edges.After(rect));
    figure.SetEnd(textStart);

    const auto room = static_cast<float>(int64_t{textStart} - edges.Start(rect));
    for (zqCSO* beside : ParagraphsFrom(paragraph)) {
      if (beside->Before() > edges.After(rect)) break;
      TakeFromMargin(*LayoutDataOf(beside), room);
    }
  }

  /// Where the first of the lines begins that stand beside a figure, which ends at figureAfter.
  int32_t StartOfTextBeside(zqCSO& paragraph, int32_t figureAfter) const {
    const zqRect first = paragraph.FirstKid()->m_visRect;
    const int32_t lineSize = paragraph.Block(&first);
    int32_t start = paragraph.Start(&first);
    for (zqCSO* beside : ParagraphsFrom(paragraph)) {
      for (Walk lines(*beside, zqTypeTextLine); zqCSO* line = lines++;) {
        const zqRect body = Trimmed(*line, lineSize, false);
        if (line->Before(&body) > figureAfter) return start;
        start = std::min(start, line->Start(&body));
      }
    }
    return start;
  }

  /// The paragraph and those that follow it, up to the next figure or table.
  std::vector<zqCSO*> ParagraphsFrom(zqCSO& paragraph) const {
    std::vector<zqCSO*> paragraphs;
    Walk walk(m_region, zqAnyBlock);
    walk.reset(&paragraph);
    for (zqCSO* next; (next = walk++) != nullptr && next->IsOfType(zqTypeParagraph);)
      paragraphs.push_back(next);
    return paragraphs;
  }

  /// Of the whole region once; from then on only the ancestors of what has moved change.
  void RenewBounds() {
    if (!m_measured) {
      m_region.CalculateBounds(true, zqDefaultShift);
      m_measured = true;
    } else {
      for (zqCSO* figure : m_moved) {
        figure->CalculateBounds(true, zqDefaultShift);
        for (zqCSO* up = figure->Parent(); up != &m_region; up = up->Parent())
          up->CalculateBounds(false, zqDefaultShift);
      }
      m_region.CalculateBounds(false, zqDefaultShift);
    }
    m_moved.clear();
  }

  void SetPlacementData(zqCSO& figure, zqMarginData& margins) const {
    const zqRect* rect = figure.GetRect(zqPathVisible);
    margins.SetLeftMargin(static_cast<float>(int64_t{m_region.Start(rect)} - m_region.Start()), true);
    margins.SetRightMargin(static_cast<float>(int64_t{m_region.End()} - m_region.End(rect)), true);
  }

  zqCSO& m_region;
  std::vector<zqCSO*> m_lines;  ///< of its own text
  std::map<zqCSO*, std::vector<zqCSO*>> m_taken;  ///< figures that stood beside the region, with their words
  std::vector<zqCSO*> m_moved;  ///< since the bounds were renewed
  bool m_measured = false;
};

void GetAlignment(zqCSO& figure, zqAlignData& data) {
  zqCSO* parent = figure.Parent();
  if (parent == nullptr) return;
  const zqEdges edges = parent->Edges();
  const zqRect& rect = figure.m_visRect;
  const auto roomBefore = [&](zqCSO& in) { return int64_t{edges.Start(rect)} - edges.Start(in.m_visRect); };
  const auto roomAfter = [&](zqCSO& in) { return int64_t{edges.End(in.m_visRect)} - edges.End(rect); };
  int64_t gapStart = roomBefore(*parent), gapEnd = roomAfter(*parent);

  // The page is wider than its text: a neighbour that is at least as wide as the figure shows the margins.
  for (zqCSO* neighbour : {figure.Prev(), figure.Next()}) {
    if (neighbour == nullptr || !parent->IsOfType(zqTypePage)) continue;
    const int64_t before = roomBefore(*neighbour), after = roomAfter(*neighbour);
    if (before < -kOverhang || before >= gapStart || after < -kOverhang || after >= gapEnd) continue;
    gapStart = std::max<int64_t>(before, 0);
    gapEnd = std::max<int64_t>(after, 0);
  }

  // One that nearly fills the width counts as centred.
  const auto leavesRoom = [&](int64_t gap, int64_t opposite) {
    return 2 * opposite < gap && edges.Inline(rect) < 5 * gap;
  };
  data.SetHorzAlign(leavesRoom(gapEnd, gapStart)   ? zqAlignStart
                    : leavesRoom(gapStart, gapEnd) ? zqAlignEnd
                                                   : zqAlignCenter,
                    true);
}

bool OrderDiagram(zqCSO& figure) {
  if (!figure.IsOptionalContentModifiable()) return true;
  zqPlacementData* data = PlacementDataOf(&figure);
  if (data == nullptr) return false;
  // Text wraps only round the first thing in its paragraph.
  if (data->m_placement == zqPlaceNone || (data->m_placement == zqPlaceStart && figure.Prev() != nullptr))
    data->SetPlacement(zqPlaceBlock, true);
  if (data->m_placement == zqPlaceBlock) GetAlignment(figure, *data);
  return true;
}

}  // namespace

zqOrderFigures::zqOrderFigures(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessLayerAndBase;
  SetProcessingOption(zqOptionNoLayoutAttributes);
  m_changes[zqModifyMoved] = zqAnyDiagram | zqTypeRegion;
  m_changes[zqModifyContainer] = zqTypeParagraph | zqAnyDiagram;
}

bool zqOrderFigures::Process(zqCSO* object) {
  return object->IsOfType(zqTypeRegion) ? RegionRun(*object).OrderRegion() : OrderDiagram(*object);
}
