#include "ks/regions/graphics/text_relation.h"

#include <algorithm>
#include <array>

#include "foundation/polygon.h"
#include "foundation/rect_index.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/graphics/graphic_element.h"
#include "model/text_line.h"

/// Where the text lines of a page are: by rectangle, and in the order of each of their edges. Made when it is
/// first asked for; the lines keep their places while regions are found.
struct zqRecordIndex {
  /// A line as something sees it that lies beyond one of its edges.
  struct Edge {
    int32_t at;  ///< negated for bottom and right, so that the way leads up the numbers on all sides
    zqSegm extent;
    int32_t line;
  };
  enum Side { kAbove, kBelow, kLeft, kRight };

  explicit zqRecordIndex(const std::vector<zqTxtLn>& lines) : lineCount(lines.size()) {
    for (int32_t i = 0; i < static_cast<int32_t>(lines.size()); ++i) {
      const zqRect& r = lines[static_cast<size_t>(i)].cso->m_visRect;
      if (!r.IsValid()) continue;
      places.Add(i, r);
      xProjs += r.XProj();
      yProjs += r.YProj();
      edges[kAbove].push_back({Negated(r.bottom), r.XProj(), i});
      edges[kBelow].push_back({r.top, r.XProj(), i});
      edges[kLeft].push_back({Negated(r.right), r.YProj(), i});
      edges[kRight].push_back({r.left, r.YProj(), i});
    }
    for (auto& sorted : edges) std::ranges::sort(sorted, {}, &Edge::at);
  }

  static int32_t Negated(int32_t v) { return zqClampCoord(-int64_t{v}); }

  /// The near edge of the nearest free line on one side of a rectangle; limit when there is none before it.
  int32_t NextText(const std::vector<zqTxtLn>& lines, Side side, int32_t from, const zqSegm& extent,
                   int32_t limit) const {
    if (!((side == kAbove || side == kBelow ? xProjs : yProjs) & extent)) return limit;
    const auto outward = [side](int32_t v) { return side == kAbove || side == kLeft ? Negated(v) : v; };
    const std::vector<Edge>& sorted = edges[side];
    const int32_t end = outward(limit);
    for (auto e = std::ranges::lower_bound(sorted, outward(from), {}, &Edge::at);
         e != sorted.end() && e->at < end; ++e) {
      if (segm::Overlap(e->extent, extent) && lines[static_cast<size_t>(e->line)].IsFree())
        return outward(e->at);
    }
    return limit;
  }

  size_t lineCount;
  zqRectIndex places;
  OneDSet xProjs, yProjs;
  std::array<std::vector<Edge>, 4> edges;
};

namespace {

// Shares of a line, in percent.
constexpr int32_t kSignificantHeight = 10;
constexpr int32_t kTouched = 5;
constexpr int32_t kTakenOver = 70;  ///< from another element, however much that one covers
constexpr int32_t kEnclosed = 90;
constexpr int32_t kCovered = 95;

const zqRecordIndex& IndexOf(const zqRegionPage& page) {
  if (page.lineIndex == nullptr || page.lineIndex->lineCount != page.lines.size())
    page.lineIndex = std::make_shared<const zqRecordIndex>(page.lines);
  return *page.lineIndex;
}

int32_t ShareCovered(const zqComplex& shape, const zqRect& rect) {
  return rect.IsValid() ? static_cast<int32_t>(shape.OverlapArea(rect) * 100 / rect.Area()) : 0;
}

int32_t BaseLineOf(const zqTxtLn& line, bool mirrored) {
  return zqClampCoord(double{static_cast<zqTextLine*>(line.cso)->BaseLine(mirrored)});
}

/// Whether a small graphic stands at the height of the line's letters, as one within a long line does.
bool StandsInBand(const zqTxtLn& line, const zqRect& frame, const zqRect& rect) {
  if (!line.IsTxtLine() || !IsQuarterTurn(line.orientation)) return true;
  const bool turned = IsSideways(line.orientation);
  zqSegm band = ExtentAlong(frame, turned);
  const int32_t base = BaseLineOf(line, true);
  if (band.IsValInside(base)) (line.orientation < zqOrient180 ? band.end : band.start) = base;
  return band.OverlapSize(ExtentAlong(rect, turned)) > segm::WideLength(band) / 4;
}

/// Measures one element against the lines.
class Relation {
 public:
  Relation(zqRegionPage& page, zqGraphicElem& element)
      : m_page(page), m_element(element), m_shape(*element.GetLocationPtr()), m_rect(element.rect) {
    if (zqOutline::allowPolygon && element.outline.GetPolygon().NumbOfLoops() == 1) {
      m_polygon = &element.outline.GetPolygon();
      m_rect = m_polygon->BoundRect();
    }
  }

  void FindOverlappedLines(zqRect* withLines) {
    for (int32_t i : LinesNear(m_page, m_rect)) {
      zqTxtLn& line = m_page.lines[static_cast<size_t>(i)];
      if (!line.IsFree() || line.isTextInFigure || !line.SignificantOverlap(m_rect, kSignificantHeight))
        continue;
      const zqRect frame = line.CombinedFrame();
      if (withLines != nullptr) withLines->Enclose(frame);
      int32_t share = 0;
      const bool inside = LiesInside(line, frame, share);
      if (inside) line.UpdateIntersFigure(m_element.id, share);
      m_overlapped.push_back({&line, inside});
    }
    m_element.overlappedLineCount = static_cast<int32_t>(m_overlapped.size());
  }

  void CountCoveredLines() {
    m_element.crossedLineCount = m_element.partlyCoveredLineCount = m_element.enclosedLineCount = 0;
    m_element.crossedLineArea = m_element.textOverlapArea = 0;
    const zqComplex filled = FilledShape();
    for (auto [line, inside] : m_overlapped) {
      zqRect body = line->cso->m_visRect;
      if (inside && line->IsTxtLine() && OwnShare(*line) <= kCovered) {
        body = BodyOf(*line);
        inside = MeasureBody(*line, body);
      }
      const int32_t share = OwnShare(*line);
      if (share > kCovered) {
        ++m_element.crossedLineCount;
        m_element.crossedLineArea += static_cast<int64_t>(body.Area());
      } else if (share >= kTouched) {
        ++m_element.partlyCoveredLineCount;
      } else if (!inside && !filled.IsEmpty() && filled.Contains(body, kEnclosed)) {
        ++m_element.enclosedLineCount;
      }
    }
  }

  void FindFreeSpace() {
    const zqRecordIndex& index = IndexOf(m_page);
    const zqRect& limit = m_page.pageRect;
    const auto& lines = m_page.lines;
    const zqSegm x = m_rect.XProj(), y = m_rect.YProj();
    m_element.freeTop = index.NextText(lines, zqRecordIndex::kAbove, m_rect.top, x, limit.top);
    m_element.freeBottom = index.NextText(lines, zqRecordIndex::kBelow, m_rect.bottom, x, limit.bottom);
    m_element.freeLeft = index.NextText(lines, zqRecordIndex::kLeft, m_rect.left, y, limit.left);
    m_element.freeRight = index.NextText(lines, zqRecordIndex::kRight, m_rect.right, y, limit.right);
  }

 private:
  struct Overlapped {
    zqTxtLn* line;
    bool inside;  ///< in the element's shape, not just in its rectangle
  };

  /// 0 for a line that another element covers more.
  int32_t OwnShare(const zqTxtLn& line) const {
    return line.intersFigure == m_element.id ? line.intersFigureOverlap : 0;
  }

  bool LiesInside(const zqTxtLn& line, const zqRect& frame, int32_t& share) const {
    constexpr int32_t kMostRects = 99;
    if (!m_rect.Contains(frame, kTouched, &share) && !StandsInBand(line, frame, m_rect)) return false;
    if (m_polygon != nullptr) return m_polygon->Contains(frame, kTouched, &share);
    // A very intricate shape counts as its rectangle.
    const int32_t rects = m_shape.GetNumberOfEntries();
    if (rects < 2 || rects > kMostRects) return true;
    share = ShareCovered(m_shape, frame);
    return share > kTouched;
  }

  /// Descenders may hang out of a box that holds the line. False when only they were in it.
  bool MeasureBody(zqTxtLn& line, const zqRect& body) const {
    const bool own = line.intersFigure == m_element.id;
    if (own && line.CombinedFrame() == body) return true;
    const int32_t share = ShareCovered(m_shape, body);
    if (share <= kTouched) return false;
    if (!own) {
      if (share >= kTakenOver) line.intersFigureOverlap = 0;
      line.UpdateIntersFigure(m_element.id, share);
    }
    return true;
  }

  /// The shape with its holes filled, where it has some that could hold a line; else empty.
  zqComplex FilledShape() const {
    constexpr int32_t kMostRectsAmongMany = 15, kMostRects = 127;
    if (m_polygon != nullptr || m_overlapped.empty() || !m_element.outline.GetComplex().IsEmpty() ||
        ShorterSide(m_rect) <= m_page.minLineSize)
      return {};
    const int32_t rects = m_shape.GetNumberOfEntries();
    if (rects <= 3 || rects > (m_page.HasHeavyGraphics() ? kMostRectsAmongMany : kMostRects)) return {};
    zqComplex filled = m_shape;
    filled.Fill(true);
    if (filled.Area() <= m_shape.Area()) return {};
    return filled;
  }

  zqRegionPage& m_page;
  zqGraphicElem& m_element;
  const zqComplex& m_shape;
  zqRect m_rect;
  zqPolygon* m_polygon = nullptr;  ///< of an outline that is one loop
  std::vector<Overlapped> m_overlapped;
};

}  // namespace

void GraphicsToTextRelation(zqRegionPage& page, zqGraphicElem* element, zqRect* withLines) {
  if (withLines != nullptr) *withLines = element != nullptr ? element->rect : zqRect();
  if (element == nullptr) return;
  Relation relation(page, *element);
  relation.FindOverlappedLines(withLines);
  relation.CountCoveredLines();
  relation.FindFreeSpace();
}

void ClearTextFigureOverlapFlags(zqRegionPage& page) {
  for (zqTxtLn& line : page.lines) {
    line.intersFigure = -1;
    line.intersFigureOverlap = 0;
  }
}

zqRect BodyOf(const zqTxtLn& line) {
  zqRect body = line.cso->m_visRect;
  if (!line.IsTxtLine() || !IsQuarterTurn(line.orientation)) return body;
  const bool turned = IsSideways(line.orientation);
  int32_t& from = turned ? body.left : body.top;
  int32_t& to = turned ? body.right : body.bottom;
  const int32_t base = BaseLineOf(line, false);
  if (from < base && base < to) (line.orientation < zqOrient180 ? to : from) = base;
  return body;
}

std::vector<int32_t> LinesNear(const zqRegionPage& page, const zqRect& rect) {
  return IndexOf(page).places.Near(rect);
}

bool AnyLineNear(const zqRegionPage& page, const zqRect& rect,
                 const std::function<bool(const zqTxtLn&)>& test) {
  return IndexOf(page).places.Any(rect, [&](int32_t i) { return test(page.lines[static_cast<size_t>(i)]); });
}

std::vector<int32_t> SelectLinesInRect(const zqRegionPage& page, const zqTxtLnSelector& selector) {
  std::vector<int32_t> picked;
  if (!selector.rectToCheck.IsValid()) return picked;
  for (int32_t i : LinesNear(page, selector.rectToCheck)) {
    // A bullet is judged by its line, wherever it lies itself.
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    if ((line.bulletOwner >= 0 && line.bulletOwner != i) || !line.SelectIt(selector)) continue;
    picked.push_back(i);
    if (line.charBulletLine >= 0 && line.charBulletLine != i) picked.push_back(line.charBulletLine);
  }
  std::ranges::sort(picked);
  return picked;
}

int32_t CountLinesInRect(const zqRegionPage& page, const zqRect& rect, int32_t percent) {
  zqTxtLnSelector selector;
  selector.rectToCheck = rect;
  selector.checkMode = percent;
  if (!rect.IsValid()) return CountSelectedTxtLines(page, selector);
  return static_cast<int32_t>(SelectLinesInRect(page, selector).size());
}
