#include "ks/regions/graphics/sparse_figures.h"

#include <algorithm>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/figures/figure_text.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/frame_figures.h"
#include "ks/regions/graphics/shapes.h"
#include "ks/regions/region_candidate.h"

// Everything here is a profile across the lines: for each band of the page, what percentage of the text's
// width is taken by text, and what by graphics.

namespace {

/// With less than this nothing can be told.
struct Minimum {
  int32_t lines;
  int32_t elements;  ///< on the page; half as many must be small ones in the area
  int32_t rows;
};
constexpr Minimum kOnPage{32, 16, 24};
constexpr Minimum kInRegion{24, 12, 20};

class SparseSearch {
 public:
  SparseSearch(zqRegionPage& page, const zqRect& area)
      : m_page(page),
        m_area(area),
        m_horizontal(CountsAsLevel(page.pageOrientation)),
        m_textWidth(LengthAlong(page.textRect, m_horizontal)) {}

  /// The band that is a figure, as wide as the text; unset when there is none.
  zqRect Find(const Minimum& minimum) const {
    if (m_page.LineCount() < minimum.lines || m_page.graphicList->GetCount() < uint32_t(minimum.elements) ||
        !m_page.textRect.IsValid())
      return {};
    zqHistogram text, graphics;
    OneDSet rows;
    if (WeightedTextHist(text) < minimum.lines) return {};
    text.GetSegments(&rows);
    if (rows.Count() < minimum.rows || WeightedGraphicsHist(graphics) < minimum.elements / 2) return {};

    const OneDSet bands = MakeGraphEstimProjs(graphics, 2 * CalcNormSize(rows));
    if (bands.Count() != 1) return {};
    zqSegm band = bands.GetFirstSegm();
    if (!HoldsShape(band) || !ConfirmFigureProj(CalcTextPotential(text, rows, bands), band)) return {};
    return RectOfLine(ExtentAlong(m_page.textRect, m_horizontal), band, m_horizontal);
  }

 private:
  int32_t Weight(int64_t length) const {
    return zqClampCoord(std::max<int64_t>(1, length * 100 / m_textWidth));
  }

  /// The distance from row to row.
  int32_t CalcNormSize(const OneDSet& rows) const { return rows.MinGapSize() + m_page.avgLineSize; }

  /// Answers the number of lines.
  int32_t WeightedTextHist(zqHistogram& profile) const {
    zqTxtLnSelector selector;
    selector.rectToCheck = m_area;
    selector.checkMode = 0;
    int32_t count = 0;
    for (int32_t i = 0; i < m_page.LineCount(); ++i) {
      if (!SelectTextlineFromArray(m_page, i, selector)) continue;
      const zqRect frame = m_page.lines[static_cast<size_t>(i)].CombinedFrame();
      profile.AddSegm(ExtentAcross(frame, m_horizontal), Weight(LengthAlong(frame, m_horizontal)));
      ++count;
    }
    return count;
  }

  /// What is large by itself, or lies outside the text, is no part of a sparse figure.
  bool IsBig(const zqGraphicElem& element) const {
    constexpr int32_t kInText = 90;  // percent
    const int64_t area = AreaOf(element.rect), textArea = AreaOf(m_page.textRect);
    const int32_t kind = element.grType;
    if ((kind == zqGrTextBox || kind == zqGrImage) && area >= textArea / 64) return true;
    return (kind == zqGrBackground && area >= textArea / 128) ||
           !m_page.textRect.Contains(element.rect, kInText);
  }

  /// Whether an element may be a part of a sparse figure.
  bool MayBePart(const zqGraphicElem& element) const {
    constexpr int32_t kInside = 95;  // percent
    return !element.IsArtifact() && element.grType != zqGrBox && element.rect.IsValid() &&
           m_area.Contains(element.rect, kInside) && !IsBig(element);
  }

  /// Rules between the rows of a table draw nothing, however many there are.
  bool HoldsShape(const zqSegm& band) const {
    constexpr int32_t kThickestRule = 12;  // units
    return std::ranges::any_of(Principals(m_page), [&](const zqGraphicElem& element) {
      const zqSegm across = ExtentAcross(element.rect, m_horizontal);
      return MayBePart(element) && segm::Overlap(across, band) && segm::Length(across) > kThickestRule;
    });
  }

  /// Answers the number of elements.
  int32_t WeightedGraphicsHist(zqHistogram& profile) const {
    int32_t count = 0;
    for (const zqGraphicElem& element : Principals(m_page)) {
      if (!MayBePart(element)) continue;
      const zqSegm across = ExtentAcross(element.rect, m_horizontal);
      const auto covered = static_cast<int64_t>(element.location.Area());
      const int32_t weight =
          covered == 0
              ? Weight(LengthAlong(element.rect, m_horizontal))
              : zqClampCoord(std::max<int64_t>(1, covered * 100 / (segm::Length(across) * m_textWidth)));
      profile.AddSegm(across, weight);
      ++count;
    }
    return count;
  }

  /// The bands with graphics; only the longest, where that is longer than a gap may be.
  static OneDSet MakeGraphEstimProjs(const zqHistogram& graphics, int32_t widestGap) {
    OneDSet bands;
    graphics.GetSegments(&bands);
    bands.CloseSmallGaps(widestGap);
    zqSegm longest;
    if (bands.GetMaxSegm(&longest, true) && segm::Length(longest) > widestGap) bands = longest;
    return bands;
  }

  /// The text profile with the spaces between ordinary rows filled, so that running text stands as one block.
  zqHistogram CalcTextPotential(const zqHistogram& text, const OneDSet& rows, const OneDSet& bands) const {
    const auto average = [&](const zqSegm& s) { return zqClampCoord(text.GetAverage1000(s) / 1000); };
    const int32_t norm = CalcNormSize(rows);
    zqHistogram potential;
    zqSegm before = rows.GetFirstSegm();
    int32_t levelBefore = std::max(1, average(before));
    potential.AddSegm(before, levelBefore);
    for (auto row = rows.begin() + 1; row != rows.end(); ++row) {
      const int32_t level = std::max(1, average(*row));
      const zqSegm both(before.start, row->end), space(before.end, row->start);
      if (bands.Contains(both)) {
        potential.AddSegm(both, average(both));
      } else {
        potential.AddSegm(*row, level);
        if (segm::Length(space) <= norm) {
          if (bands & space) continue;
          potential.AddSegm(space, (levelBefore + level + 1) / 2);
        }
      }
      before = *row;
      levelBefore = level;
    }
    return potential;
  }

  /// Whether there is text on both sides of the band, and much less of it inside. The band grows over labels
  /// that stick out a little.
  bool ConfirmFigureProj(const zqHistogram& potential, zqSegm& band) const {
    constexpr int64_t kLeastContrast = 70;  // percent of the text's width, of both sides together
    OneDSet blocks;
    potential.GetSegments(&blocks);
    if (blocks.Count() < 2 || blocks.GetFirstSegm().end >= band.start ||
        blocks.GetLastSegm().start <= band.end)
      return false;
    struct Side {
      int64_t area = 0, length = 0;
      int64_t Density() const { return area / std::max<int64_t>(1, length); }
    } before, inside, after;
    zqSegm grown = band;
    for (const zqSegm& block : blocks) {
      Side& side = block.end < band.start ? before : block.start > band.end ? after : inside;
      side.area += potential.GetArea(block);
      side.length += segm::Length(block);
      if (&side == &inside) grown.Enclose(block);
    }
    inside.length = segm::Length(grown);
    const int64_t slack = int64_t{4} * m_page.avgLineSize;
    if (before.Density() + after.Density() < 2 * inside.Density() + kLeastContrast ||
        grown.start < band.start - slack || grown.end > band.end + slack)
      return false;
    band = grown;
    return true;
  }

  zqRegionPage& m_page;
  const zqRect m_area;
  const bool m_horizontal;
  const int64_t m_textWidth;  ///< along the lines
};

/// Answers whether several elements became one figure.
bool CreateSparseFigureFromRect(zqRegionPage& page, const zqRect& rect) {
  int32_t merged;
  zqRect bounds;
  zqGraphicElem* figure = MergeAllInside(page, rect, false, merged, bounds);
  if (figure == nullptr) return false;
  figure->SetOutlineRect(bounds);
  figure->figureOrigin = zqFigSparse;
  AttachTextLinesToThisFigure(page, *figure, false);
  return merged > 0;
}

bool FindSparseFiguresInsideElement(zqRegionPage& page, const zqRect& area, const Minimum& minimum) {
  const zqRect band = SparseSearch(page, area).Find(minimum);
  return band.IsValid() && CreateSparseFigureFromRect(page, band);
}

}  // namespace

int16_t DetectSparseFigures(zqRegionPage& page, int32_t& count, bool inRegions) {
  count = 0;
  if (!IsQuarterTurn(page.pageOrientation)) return page.status;
  if (!inRegions) {
    FindSparseFiguresInsideElement(page, page.cso->m_visRect, kOnPage);
    return page.status;
  }
  for (const zqListElement* e = page.complexList->Head(); e != nullptr && page.status == zqStatusOK;
       e = e->Next()) {
    const zqRegCandidate& candidate = CandidateOf(e);
    if (!candidate.IsDisabled() && candidate.columnNumb >= 0)
      count += FindSparseFiguresInsideElement(page, candidate.complex.BoundRect(), kInRegion);
  }
  return page.status;
}
