#include "ks/regions/figures/steps.h"

#include <optional>

#include "engine/ks.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/captions/caption_text.h"
#include "ks/regions/cuts/gap_rows.h"
#include "ks/regions/figures/figure_columns.h"
#include "ks/regions/figures/figure_outline.h"
#include "ks/regions/figures/figure_text.h"
#include "ks/regions/figures/figure_tools.h"
#include "ks/regions/figures/surroundings.h"
#include "ks/regions/graphics/text_relation.h"
#include "ks/regions/results/figure_lines.h"
#include "ks/regions/running_text.h"
#include "model/cso.h"

namespace {

/// The figures and frames that lie in a band.
struct BandContent {
  int32_t count = 0;
  int32_t linesInside = 0;
  zqRect bounds;
  OneDSet extents;  ///< along the lines

  zqSegm Span() const { return {extents.Start(), extents.End()}; }
};

/// How far a band's figure reaches along the lines.
struct BandWidth {
  zqSegm extent;
  bool gains = false;  ///< it joins figures, or takes in text
};

/// Makes the rectangle one figure, with all that lies in it. False, and nothing changed, when it cuts through
/// a drawing, holds more running text than a caption, or gains nothing.
bool ExtendFiguresToThisRect(zqRegionPage& page, const zqRect& rect, int32_t& count) {
  constexpr int32_t kLongestCaption = 6;  // rows
  zqGraphicElem* target = nullptr;
  std::vector<zqGraphicElem*> others;
  for (zqGraphicElem& element : Principals(page)) {
    if (!RectsOverlap(element.rect, rect)) continue;
    if (!rect.Contains(element.rect, 100)) {
      if (!element.IsArtifact()) return false;
    } else if (target == nullptr && element.IsGrFigure()) {
      target = &element;
    } else {
      others.push_back(&element);
    }
  }
  // A curve may go on beyond its labels, but no chart goes on in a pie.
  const auto isPie = [](const zqGraphicElem* e) { return IsPie({e}); };
  const bool hasPie = (target != nullptr && isPie(target)) || std::ranges::any_of(others, isPie);
  const auto isFramed = [&](auto* e) {
    return IsWholePicture(e) || ((hasPie || !e->hasLabels) && IsWhole(page, *e));
  };
  if (target == nullptr || CountRunningRows(page, rect) > kLongestCaption ||
      std::ranges::count_if(others, isFramed) + isFramed(target) > 1)
    return false;

  const zqOutline oldOutline = std::exchange(target->outline, zqOutline(rect));
  const zqRect oldRect = std::exchange(target->rect, rect);
  const int32_t oldOrigin = std::exchange(target->figureOrigin, zqFigPostProcessed);
  const int32_t oldComponents = target->componentCount;
  for (zqGraphicElem* other : others) {
    if (MergeGrElems(page, *other, *target) != zqStatusOK) return false;
  }
  if (!others.empty()) CalcFigureOutline(page, *target);
  GraphicsToTextRelation(page, target);
  count = AttachTextLinesToThisFigure(page, *target, true);
  const bool gained = count > 0 || target->componentCount > oldComponents;
  if (!gained) {
    target->outline = oldOutline;
    target->rect = oldRect;
    target->figureOrigin = oldOrigin;
  }
  if (count > 0 || !gained) GraphicsToTextRelation(page, target);
  return gained;
}

/// One look at the page, or at a part of it.
class BirdsEye {
 public:
  BirdsEye(zqRegionPage& page, const zqRect* limit)
      : m_page(page),
        m_axes(AxesOf(page.pageOrientation)),
        m_limit(limit),
        m_area(limit != nullptr ? *limit : page.cso->m_visRect) {
    for (const zqRegCandidate& region : zqEnabledCandidates(page.regionList.get())) {
      if (region.columnNumb >= 0 && InView(region.complex.BoundRect())) m_columns.push_back(&region);
    }
    CollectPageTxtlineInfo();
  }

  /// Goes through the bands until one is changed; false when none is. Adds the lines that it took.
  bool CorrectOneBand(int32_t& count) {
    if (!NoteFiguresOutsideColumns()) return false;
    OneDSet bands = m_extents;
    if (bands.Count() > 1) bands.CloseSmallGaps(Times(m_page.minLineSize, 2));
    const zqSegm view = m_axes.Flow(m_area);
    int32_t freeFrom = view.start;
    for (int32_t i = 0; i < bands.Count(); ++i) {
      const zqSegm band = bands.GetSegm(i);
      const int32_t freeTo = i + 1 < bands.Count() ? bands.GetSegm(i + 1).start : view.end;
      const zqSegm grown(ExtendFigureYCoord(true, {freeFrom, band.start}),
                         ExtendFigureYCoord(false, {band.end, freeTo}));
      const std::optional<BandWidth> width = ExtendFigureXCoords(m_axes.Rect(m_axes.Column(m_area), grown));
      if (!width) continue;
      freeFrom = band.end;
      int32_t lines = 0;
      if ((width->gains || grown != band) &&
          ExtendFiguresToThisRect(m_page, m_axes.Rect(width->extent, grown), lines)) {
        count += lines;
        return true;
      }
    }
    return false;
  }

 private:
  bool InView(const zqRect& rect) const {
    constexpr int32_t kInside = 95;  // percent
    return m_limit == nullptr || m_limit->Contains(rect, kInside);
  }

  /// The rows of the text that no figure has.
  void CollectPageTxtlineInfo() {
    zqTxtLnSelector selector;
    if (m_limit != nullptr) selector.rectToCheck = *m_limit, selector.checkMode = 0;
    OneDSet rows;
    if (EvalSubregionYProjs(m_page, m_axes.horizontal, selector, &rows) != zqStatusOK) return;
    std::vector<txtProjProp>& records = m_page.yGapProps;
    records.assign(static_cast<size_t>(std::min(rows.Count(), zqMaxDescribedRows + 1)), {});
    for (size_t i = 0; i < records.size(); ++i) {
      const zqSegm row = rows.GetSegm(static_cast<int32_t>(i));
      records[i].start = row.start;
      records[i].end = row.end;
      if (i > 0) records[i].gapStart = records[i - 1].end, records[i].gapEnd = row.start;
    }
    int32_t lines = 0;
    const auto lastRow = static_cast<int32_t>(records.size()) - 1;
    if (SetYPropTxtLinesInfo(m_page, selector, m_axes.horizontal, lastRow, &lines) != zqStatusOK) return;
    // The last row of a page is no label.
    if (lastRow > 0) m_rows.assign(records.begin(), records.end() - 1);
  }

  /// Adds where figures stand that have no column's text beside them; false when there are none.
  bool NoteFiguresOutsideColumns() {
    bool any = false;
    for (zqGraphicElem* figure : FiguresInBirdsEyeView(m_page)) {
      if (!InView(figure->rect)) continue;
      zqRect withLines;
      GraphicsToTextRelation(m_page, figure, &withLines);
      withLines.Enclose(figure->rect);
      const zqSegm height = m_axes.Flow(withLines);
      if (std::ranges::any_of(m_columns, [&](const zqRegCandidate* column) {
            return m_axes.Flow(column->complex.BoundRect()).OverlapSize(height) >= column->minThickness / 2;
          }))
        continue;
      m_extents += height;
      any = true;
    }
    return any;
  }

  /// The edge of a band that has this room before it, or after it: it takes in the nearest row when that is a
  /// row of labels, far closer to the band than the other rows are to each other.
  int32_t ExtendFigureYCoord(bool toStart, const zqSegm& room) const {
    constexpr int32_t kInRoom = 70;  // percent
    const int32_t edge = toStart ? room.end : room.start;
    const txtProjProp *first = nullptr, *last = nullptr, *closest = nullptr;
    int32_t used = 0, leastHeight = INT32_MAX, leastGap = INT32_MAX;
    int64_t heights = 0, gaps = 0;
    for (size_t i = 0; i < m_rows.size() && m_rows[i].start <= room.end; ++i) {
      const txtProjProp& row = m_rows[i];
      if (!room.Contains(row.Row(), kInRoom)) continue;
      // Towards the band.
      const int32_t next = i + 1 < m_rows.size() ? std::min(m_rows[i + 1].start, room.end) : room.end;
      const int32_t previous = i > 0 ? std::max(m_rows[i - 1].end, room.start) : room.start;
      int32_t gap = segm::Length(toStart ? zqSegm(row.end, next) : zqSegm(previous, row.start));
      if (gap < 0) gap = 1;
      if (used++ == 0) first = &row;
      last = &row;
      if (closest == nullptr || gap < leastGap) closest = &row, leastGap = gap;
      leastHeight = std::min(leastHeight, segm::Length(row.Row()));
      heights += segm::Length(row.Row());
      gaps += gap;
    }
    if (used == 0) return edge;
    const bool regular = leastHeight >= heights / used / 2 && leastGap >= gaps / used / 2;
    if (regular || closest != (toStart ? last : first) || leastGap >= closest->lineSize / 2) return edge;
    const int64_t growth = toStart ? int64_t{edge} - closest->start : int64_t{closest->end} - edge;
    if (growth < 0 || growth > leastGap + heights / used) return edge;
    zqTxtLnSelector row;
    row.rectToCheck = m_axes.Rect(m_axes.Column(m_area), closest->Row());
    row.checkMode = kInRoom;
    const auto isText = [&](int32_t i) { return ReadsLikeSentence(m_page.lines[static_cast<size_t>(i)]); };
    if (IsNoCaption(m_page, row) || std::ranges::any_of(SelectLinesInRect(m_page, row), isText)) return edge;
    return toStart ? closest->start : closest->end;
  }

  /// Nothing when the band is not to become one figure.
  std::optional<BandWidth> ExtendFigureXCoords(const zqRect& band) const {
    const std::optional<BandContent> figures = ContentOf(band);
    if (!figures || HoldsRunningText(*figures) || FiguresStandApart(*figures, band)) return std::nullopt;
    const zqSegm span = figures->Span(), whole = m_axes.Column(band), bounds = m_axes.Column(figures->bounds);
    const BandWidth asItIs{span, figures->count > 1};
    const bool before = MergableTextFound(band, {whole.start, bounds.start});
    const bool after = MergableTextFound(band, {bounds.end, whole.end});
    if (!before && !after) return asItIs;

    zqTxtLnSelector selector;
    selector.rectToCheck =
        m_axes.Rect({before ? whole.start : span.start, after ? whole.end : span.end}, m_axes.Flow(band));
    selector.checkMode = 0;
    struct Side {
      int32_t freeLines = 0, regionLines = 0;
    } start, end;
    zqSegm text = span;
    for (int32_t i : SelectLinesInRect(m_page, selector)) {
      const zqTxtLn& line = m_page.lines[static_cast<size_t>(i)];
      const zqSegm extent = m_axes.Column(line.CombinedFrame());
      text.Enclose(extent);
      if (line.regionNumb >= 0) {
        start.regionLines += extent.start < span.start;
        end.regionLines += extent.end > span.end;
      } else if (segm::Overlap(extent, span)) {
        return std::nullopt;
      } else {
        ++(extent.end <= span.start ? start : end).freeLines;
      }
    }
    // Labels are short beside their figure; the more of the page's lines they are, the shorter.
    const auto takes = [&](const Side& side, int64_t reach) {
      const int32_t allowed = segm::Length(span) / (side.regionLines < m_page.LineCount() / 8 ? 2 : 4);
      return side.freeLines == 0 && reach < allowed;
    };
    const zqSegm wider(takes(start, int64_t{span.start} - text.start) ? text.start : span.start,
                       takes(end, int64_t{text.end} - span.end) ? text.end : span.end);
    return BandWidth{wider, asItIs.gains || wider != span};
  }

  /// Nothing when there are no figures, or one reaches out of the band.
  std::optional<BandContent> ContentOf(const zqRect& band) const {
    BandContent content;
    for (const zqGraphicElem& element : Principals(m_page)) {
      if ((!element.IsGrFigure() && element.grType != zqGrFrame) || element.IsAnnotFrame() ||
          element.IsCheckbox() || !RectsOverlap(element.rect, band))
        continue;
      if (!band.Contains(element.rect, 100)) return std::nullopt;
      ++content.count;
      content.linesInside += element.crossedLineCount + element.enclosedLineCount;
      content.bounds.Enclose(element.rect);
      content.extents += m_axes.Column(element.rect);
    }
    if (content.count == 0) return std::nullopt;
    return content;
  }

  /// More lines in and among the figures than labels would be, or those of a table.
  bool HoldsRunningText(const BandContent& figures) const {
    constexpr int32_t kMostLinesInFigures = 24, kMostLinesBetween = 8;
    if (figures.linesInside > std::min(m_page.LineCount() / 2, kMostLinesInFigures)) return true;
    zqTxtLnSelector withTables;
    withTables.rectToCheck = figures.bounds;
    withTables.checkMode = 1;
    withTables.skipTableLines = false;
    const auto among = std::ssize(SelectLinesInRect(m_page, withTables));
    return among - figures.linesInside > std::min(m_page.LineCount() / 4, kMostLinesBetween) ||
           CountLinesInRect(m_page, figures.bounds, 0) < among;
  }

  /// A wide gap between the figures, or a gutter of the page.
  bool FiguresStandApart(const BandContent& figures, const zqRect& band) const {
    constexpr int64_t kWideInLines = 8;
    const OneDSet& extents = figures.extents;
    if (extents.Count() < 2) return false;
    const int64_t widestGap = std::min((int64_t{extents.MinSegmSize()} + extents.MaxSegmSize()) / 3,
                                       kWideInLines * m_page.avgLineSize);
    if (extents.MaxGapSize() > widestGap) return true;
    OneDSet gaps;
    extents.GetAllGaps(&gaps);
    return std::ranges::any_of(gaps, [&](const zqSegm& gap) {
      return RunsGutterThrough(m_page, m_axes.Rect(gap, m_axes.Flow(band)));
    });
  }

  /// Whether this stretch of the band has text that may belong to its figures. Turned text out in the margin,
  /// and longer than they are high, does not.
  bool MergableTextFound(const zqRect& band, const zqSegm& stretch) const {
    constexpr int32_t kReachesIn = 20, kInBand = 95;  // percent
    zqTxtLnSelector selector;
    selector.rectToCheck = m_axes.Rect(stretch, m_axes.Flow(band));
    selector.checkMode = kReachesIn;
    const std::vector<int32_t> found = SelectLinesInRect(m_page, selector);
    if (found.empty()) return false;
    const zqTxtLn& first = m_page.lines[static_cast<size_t>(found.front())];
    const bool severalRegions = std::ranges::any_of(found, [&](int32_t i) {
      const int32_t number = m_page.lines[static_cast<size_t>(i)].regionNumb;
      return number >= 0 && number != first.regionNumb;
    });
    if (first.regionNumb < 0 || first.orientation == m_page.pageOrientation || severalRegions) return true;
    for (const zqRegCandidate& region : zqCandidates(m_page.regionList.get())) {
      if (region.number != first.regionNumb || region.domOrientation == m_page.pageOrientation) continue;
      const zqRect& box = region.complex.BoundRect();
      return RectsOverlap(box, m_page.orientationRects[static_cast<size_t>(m_page.pageOrientation)]) ||
             (m_axes.FlowSize(box) <= m_axes.FlowSize(m_page.pageRect) / 2 &&
              m_axes.Flow(band).Contains(m_axes.Flow(box), kInBand));
    }
    return true;
  }

  zqRegionPage& m_page;
  const zqAxes m_axes;
  const zqRect* m_limit;
  const zqRect m_area;
  std::vector<const zqRegCandidate*> m_columns;  ///< the regions that stand in one
  std::vector<txtProjProp> m_rows;
  OneDSet m_extents;  ///< across the lines, of all figures that were ever noted
};

}  // namespace

std::vector<zqGraphicElem*> FiguresInBirdsEyeView(zqRegionPage& page) {
  constexpr int32_t kWholeByThemselves =
      zqGrImage | zqGrBackground | zqGrFrame | zqGrAnnotFrame | zqGrCheckBox;
  constexpr int64_t kLeastPhotograph = 128;  // square units for each unit of the lines' size
  const auto isPhotograph = [&page](const zqGraphicElem& e) {
    return e.csoType == zqTypeImage && ((e.componentCount <= 2 && static_cast<int64_t>(e.location.Area()) >
                                                                      kLeastPhotograph * page.avgLineSize) ||
                                        (ItIsBigImage(page, e) && IsPagewide(page, e.rect, true, true)));
  };
  std::vector<zqGraphicElem*> figures;
  for (zqGraphicElem& element : Principals(page)) {
    if (element.IsGrFigure() && !element.ContainsSubType(kWholeByThemselves) &&
        element.inlineScore < page.inlineThreshold && element.captionLineCount == 0 && !isPhotograph(element))
      figures.push_back(&element);
  }
  return figures;
}

void BirdViewFiguresCorrection(zqRegionPage& page, bool& changed, int32_t& count, const zqRect* limit) {
  changed = false;
  count = 0;
  if (!IsQuarterTurn(page.pageOrientation)) return;
  BirdsEye view(page, limit);
  // Each change uses up an element or a line.
  while (page.status == zqStatusOK && view.CorrectOneBand(count)) {
    changed = true;
    if (!zqKS::Ping()) page.status = zqStatusCancelled;
  }
}
