#include "ks/regions/graphics/stage/steps.h"

#include <optional>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/payloads.h"
#include "ks/regions/cuts/complex_embedding.h"
#include "ks/regions/graphics/collecting.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/shapes.h"
#include "ks/regions/graphics/text_relation.h"
#include "ks/regions/line_geometry.h"

namespace {

bool ShouldSplit(zqRegionPage& page, zqGraphicElem& element) {
  // One that stands for others would leave them behind.
  if (element.splitFrom >= 0 || element.componentCount != 1 || element.grType == zqGrFrame ||
      element.IsArtifact())
    return false;
  zqCSO& object = *element.cso;
  if (object.GetComplex(zqPathVisible)->IsConnected(true)) return false;
  if (object.GetOutline(zqPathVisible)->GetFlatness() == 0) return true;
  // The shape of curves is only roughly known, and is trusted only where it would otherwise swallow text.
  GraphicsToTextRelation(page, &element);
  return element.enclosedLineCount == 0 && element.crossedLineCount > 0 &&
         OverlappingLineFound(page, object.m_visRect);
}

int16_t AddPiece(zqRegionPage& page, const zqGraphicElem& whole, zqComplexEmbedding& parts, int32_t number) {
  auto piece = std::make_unique<zqGraphicElem>();
  int32_t partCount;
  if (!Succeeded(page, parts.CopyHereNthComponent(number, piece->location, &partCount))) return page.status;
  if (partCount > 1) piece->location.Fill(true);
  piece->id = page.nextGraphicId++;
  piece->splitFrom = number;
  piece->cso = whole.cso;
  piece->csoType = whole.csoType;
  piece->rect = piece->location.BoundRect();
  piece->area = static_cast<int64_t>(piece->location.Area());
  piece->rectArea = AreaOf(piece->rect);
  piece->componentCount = 1;
  GraphicsToTextRelation(page, piece.get());
  return AddGraphicsToList(page, page.graphicList.get(), std::move(piece));
}

/// Grows one line. Its thickness and its first place are kept, so that it does not creep sideways.
class LineGrowth {
 public:
  LineGrowth(zqRegionPage& page, zqGraphicElem& line)
      : m_page(page),
        m_line(line),
        m_horizontal(line.grType == zqGrHorzLine),
        m_start(line.rect),
        m_thickness(LengthAcross(m_start, m_horizontal)),
        m_band(ExtentAcross(Inflated(m_start, m_thickness), m_horizontal)) {}

  void Run(const zqElemIndex& index, zqCancelPoll& poll) {
    // A gap may be as long as the line is thick by then.
    const auto reach = [&] { return Inflated(m_line.rect, LengthAcross(m_line.rect, m_horizontal)); };
    for (int32_t before = 0; before != m_line.componentCount && m_page.status == zqStatusOK;) {
      before = m_line.componentCount;
      index.WalkNear(reach, [&](zqGraphicElem& other) {
        if (MayBePiece(other) && (Continues(other) || IsBridged(other))) MergeGrElems(m_page, other, m_line);
        return !poll.Cancelled() && m_page.status == zqStatusOK;
      });
    }
  }

 private:
  bool MayBePiece(const zqGraphicElem& other) const {
    const int32_t kind = other.grType;
    if (&other == &m_line || kind == zqGrBackground || kind == zqGrArtifact ||
        (other.IsLine() && kind != m_line.grType))
      return false;
    const zqSegm across = ExtentAcross(other.rect, m_horizontal);
    if (segm::Length(across) > int64_t{2} * m_thickness || !segm::Overlap(across, m_band)) return false;
    return !(kind == zqGrTextBox && m_page.lightPage && other.cso->IsWhite(zqWhiteBoxGray, false));
  }

  bool Continues(const zqGraphicElem& other) const {
    const zqSegm own = ExtentAlong(m_line.rect, m_horizontal), next = ExtentAlong(other.rect, m_horizontal);
    return RectsOverlap(m_line.rect, other.rect) || own.start == next.end || own.end == next.start;
  }

  /// Two pieces of one rule, with a rule of the other direction in the gap between them.
  bool IsBridged(const zqGraphicElem& other) {
    const zqSegm own = ExtentAlong(m_line.rect, m_horizontal), next = ExtentAlong(other.rect, m_horizontal);
    if (other.grType != m_line.grType ||
        !segm::Overlap(ExtentAcross(m_start, m_horizontal), ExtentAcross(other.rect, m_horizontal)) ||
        segm::Overlap(ExtentAlong(m_start, m_horizontal), next))
      return false;
    const zqSegm gap = segm::Between(own, next);
    if (segm::Length(gap) > LengthAcross(m_line.rect, m_horizontal)) return false;
    return std::ranges::any_of(Crossings(),
                               [&](const zqSegm& crossing) { return crossing.Contains(gap, 100); });
  }

  /// Where lines of the other direction meet the band, components too.
  const std::vector<zqSegm>& Crossings() {
    if (m_crossings) return *m_crossings;
    m_crossings.emplace();
    for (const zqGraphicElem& rule : PayloadsOf<zqGraphicElem>(m_page.graphicList.get())) {
      if (rule.IsLine() && rule.grType != m_line.grType &&
          segm::Overlap(ExtentAcross(rule.rect, m_horizontal), m_band))
        m_crossings->push_back(ExtentAlong(rule.rect, m_horizontal));
    }
    return *m_crossings;
  }

  zqRegionPage& m_page;
  zqGraphicElem& m_line;
  const bool m_horizontal;
  const zqRect m_start;
  const int32_t m_thickness;
  const zqSegm m_band;  ///< across the line; a piece must reach into it
  std::optional<std::vector<zqSegm>> m_crossings;
};

}  // namespace

int16_t SplitDisconnectedGraphics(zqRegionPage& page) {
  std::vector<zqGraphicElem*> split;
  zqCancelPoll poll(page);
  for (zqGraphicElem& element : Principals(page)) {
    if (poll.Cancelled() || page.status != zqStatusOK) break;
    if (!ShouldSplit(page, element)) continue;
    zqComplexEmbedding parts;
    if (!Succeeded(page, parts.Set(*element.cso->GetComplex(zqPathVisible))) || parts.NumbOfBigComp() < 2)
      continue;
    for (int32_t n = 0; n < parts.NumbOfBigComp() && page.status == zqStatusOK; ++n)
      AddPiece(page, element, parts, n);
    split.push_back(&element);
  }
  if (split.empty()) return page.status;
  DestroyGraphicElems(page, split);
  ClassifyGraphics(page);
  return page.status;
}

int16_t ExtendGrLines(zqRegionPage& page) {
  zqElemIndex index(page);
  zqCancelPoll poll(page);
  for (zqGraphicElem& line : Principals(page)) {
    if (page.status != zqStatusOK) break;
    if (!line.IsLine()) continue;
    LineGrowth(page, line).Run(index, poll);
    index.Grown(line);
  }
  return page.status;
}
