/*
 * Sets aside rules, borders, shapes that run off the page and annotation frames, so that they do
 * not count as content. FilterOutArtifacts goes in sequence: crop marks, then rules at the edge,
 * then what EdgeFilter finds among the graphics that remain. Objects are moved through
 * PutIntoArtifact, and list elements are destroyed only after it has answered zqStatusOK. The
 * marking functions leave the objects where they are and change grType or merge elements.
 */
#include "ks/regions/graphics/stage/artifacts.h"

#include <array>

#include "engine/ks.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/shapes.h"
#include "ks/regions/graphics/stage/steps.h"
#include "ks/regions/graphics/text_relation.h"
#include "model/artifact.h"
#include "model/obj_list.h"

namespace {

constexpr uint32_t kMayBeBig = zqTypeGraphic | zqTypeRect | zqTypeImage | zqTypeFormXObj;
constexpr int32_t kAtEdge = 2;  ///< engine units
constexpr int32_t kManyGraphics = 32;

/// A rule along an edge of the page, or one from edge to edge through its text.
bool IsEdgeLine(const zqRegionPage& page, const zqGraphicElem& element) {
  constexpr int32_t kNearlyStraight = 64;  // times as long as it is slanted
  const zqRect& rect = element.rect;
  const bool slanted = element.cso->IsOfType(zqTypeGraphicLine);
  const bool horizontal = element.cso->IsOfType(zqTypeHorizontalLine) ||
                          (slanted && rect.Width() > int64_t{kNearlyStraight} * rect.Height());
  const bool vertical = element.cso->IsOfType(zqTypeVerticalLine) ||
                        (slanted && rect.Height() > int64_t{kNearlyStraight} * rect.Width());
  if (!horizontal && !vertical) return false;

  const zqRect inner = Inflated(page.pageRect, -kAtEdge);
  const zqSegm place = ExtentAcross(rect, horizontal), room = ExtentAcross(inner, horizontal);
  // Reaching into the outer kAtEdge units is enough: on a page that starts at 0, a rule from 1 to
  // 3 counts, as 1 <= 0 + 2.
  if (place.start <= room.start || place.end >= room.end) return true;
  const bool acrossText = horizontal ? IsSideways(page.pageOrientation) : IsLevel(page.pageOrientation);
  const zqSegm length = ExtentAlong(rect, horizontal), span = ExtentAlong(inner, horizontal);
  return acrossText && segm::Covers(length, span) && element.overlappedLineCount > 1;
}

int16_t ProcessArtifactGraphicLines(zqRegionPage& page) {
  const zqElemIndex index(page);
  std::vector<zqGraphicElem*> lines;
  for (zqGraphicElem& element : Principals(page)) {
    if (element.IsArtifact() || !IsEdgeLine(page, element) || !LowestLayer(page, index, element)) continue;
    if (PutIntoArtifact(page, {&element}, zqArtLayout) != zqStatusOK) break;
    element.grType = zqGrArtifact;
    lines.push_back(&element);
  }
  // Destroyed only after the loop, because the index and the walk over the list still refer to
  // these elements.
  DestroyGraphicElems(page, lines);
  return page.status;
}

/// Finds the graphics beyond the page and round it.
class EdgeFilter {
 public:
  explicit EdgeFilter(zqRegionPage& page)
      : m_page(page), m_bounds(page.pageRect), m_bigArea(AreaOf(m_bounds) / 16) {
    // The margin is the outer eighth of the page, as far as it has no text.
    zqRect centre = Inflated(m_bounds, -(m_bounds.Width() / 8), -(m_bounds.Height() / 8));
    centre.Enclose(page.textRect);
    // When the text reaches out to all edges there is no margin; it stays empty, and Find then
    // answers nothing, not even what lies wholly beyond the page.
    if (centre.Area() >= m_bounds.Area()) return;
    m_margin.Set(m_bounds);
    Succeeded(page, m_margin -= centre);
    m_hasBigGraphic =
        CountPrincipalElems(page, zqAnyGrType, 0, zqAnyDrawing, nullptr, nullptr) < kManyGraphics &&
        CountPrincipalElems(page, zqAnyGrType, m_bigArea, kMayBeBig, nullptr, nullptr) > 0;
  }

  const std::vector<zqGraphicElem*>& Find() {
    if (m_margin.IsEmpty()) return m_found;
    zqCancelPoll poll(m_page);
    for (zqGraphicElem& element : Principals(m_page)) {
      if (poll.Cancelled() || m_page.status != zqStatusOK) break;
      if (element.IsArtifact()) continue;
      // IsBorderOnceCut alters the element even when it answers false, so it comes last, and what
      // the other tests find keeps its full extent. IsLineOnBigGraphic reads m_found, so the order
      // of the list matters too.
      if (LiesBeyond(element) || IsPageSized(element) || IsLineOnBigGraphic(element) ||
          IsBorderOnceCut(element))
        m_found.push_back(&element);
    }
    return m_found;
  }

 private:
  // A shape may hang over the edge by a fiftieth of the page, 20 units on a width of 1000, if 90
  // percent of it is on the page. One that hangs out further still stays if it is a text box
  // crossed by lines, or a picture that does not cover the whole page.
  bool LiesBeyond(const zqGraphicElem& element) const {
    constexpr int32_t kBleed = 50;   // one part in so many
    constexpr int32_t kOnPage = 90;  // percent
    if (!RectsOverlap(element.rect, m_bounds)) return true;
    zqRect bleed = Inflated(m_bounds, m_bounds.Width() / kBleed, m_bounds.Height() / kBleed);
    if (bleed.Contains(element.rect, 100) && m_bounds.Contains(element.rect, kOnPage)) return false;
    if (element.grType == zqGrTextBox && element.crossedLineCount > 0) return false;
    return element.grType != zqGrImage || element.rect.Contains(m_bounds, 100);
  }

  // Catches the stroked rectangle that fits the page exactly, which LiesBeyond lets pass as within
  // the bleed, and rules that stick out of the page clear of the text.
  bool IsPageSized(const zqGraphicElem& element) const {
    if (element.cso->IsOfType(zqTypeRect))
      return IsStroked(element.cso) && element.rect.Contains(m_bounds, 100);
    return element.cso->IsOfType(zqAnyRule) && !m_bounds.Contains(element.rect, 100) &&
           !RectsOverlap(element.rect, m_page.textRect);
  }

  /// A rule between the text that runs into one large picture, and meets nothing else.
  bool IsLineOnBigGraphic(const zqGraphicElem& line) const {
    constexpr int32_t kInside = 95, kSamePlace = 98;  // percent
    if (!m_hasBigGraphic || line.componentCount != 1 || !line.cso->IsOfType(zqAnyRule) ||
        line.overlappedLineCount != 0 || !RectsOverlap(line.rect, m_page.textRect))
      return false;
    zqRect big;
    for (const zqGraphicElem& other : Principals(m_page)) {
      if (&other == &line || !RectsOverlap(other.rect, line.rect) || std::ranges::count(m_found, &other) > 0)
        continue;
      if (other.rect.Contains(line.rect, kInside)) break;
      if ((other.csoType & kMayBeBig) == 0 || AreaOf(other.rect) <= m_bigArea) return false;
      if (big.IsValid() && !(big.Contains(other.rect, kSamePlace) && other.rect.Contains(big, kSamePlace)))
        return false;
      big.Enclose(other.rect);
    }
    return big.IsValid();
  }

  /// Cuts the element to the page. What is left may go round all text, in the margin.
  bool IsBorderOnceCut(zqGraphicElem& element) {
    zqComplex* shape = element.GetLocationPtr();
    if (m_bounds.Contains(element.rect, 100) &&
        (shape->IsEmpty() || m_bounds.Contains(shape->BoundRect(), 100)))
      return false;
    const zqComplex visible = shape->Inside(m_bounds);
    // The cut stays even when the answer is false, so later steps see only the part on the page.
    element.location = element.location.IsEmpty() ? visible : element.location.Inside(m_bounds);
    element.rect.ClipTo(m_bounds);
    element.rectArea = AreaOf(element.rect);
    // A frame that took the area of its rectangle would pass for a solid box, and get the text inside.
    element.area =
        element.location.IsEmpty() ? element.rectArea : static_cast<int64_t>(element.location.Area());
    // What is visible must miss the centre while the rectangle goes round all text; a text box is
    // cut but never taken.
    return element.grType != zqGrTextBox && (visible.IsEmpty() || m_margin.Contains(visible, 100)) &&
           element.rect.Contains(m_page.textRect, 100);
  }

  zqRegionPage& m_page;
  const zqRect m_bounds;
  const int64_t m_bigArea;
  zqComplex m_margin;
  bool m_hasBigGraphic = false;  ///< on a page of few graphics
  std::vector<zqGraphicElem*> m_found;
};

}  // namespace

int16_t PutIntoArtifact(zqRegionPage& page, const std::vector<zqGraphicElem*>& elements, zqArtType kind) {
  zqObjList<zqCSO> objects;
  // Another piece of the same path may have taken it into a figure.
  const auto add = [&](const zqGraphicElem* part) {
    if (part->cso->Parent() == page.cso && objects.search(*part->cso) == nullptr) objects.add(*part->cso);
  };
  for (const zqGraphicElem* element : elements) {
    add(element);
    std::ranges::for_each(element->components, add);
  }
  // Nothing left to move is no error: the status stays as it was, no empty artifact is made, and
  // callers may go on to destroy their elements.
  if (objects.isEmpty()) return page.status;
  zqArtifact* artifact = page.source.CreateArtifacts(&objects, kind, 100);
  if (artifact == nullptr || !page.cso->Prepend(artifact)) page.status = zqStatusNoMemory;
  return page.status;
}

int16_t FilterOutArtifacts(zqRegionPage& page) {
  if (page.lines.empty()) return page.status;
  int32_t marks;
  if (RemoveLShapedCropMarks(page, marks) != zqStatusOK || ProcessArtifactGraphicLines(page) != zqStatusOK)
    return page.status;
  // Built only now, because its constructor counts the graphics, and the steps above may have
  // destroyed some. The list that Find answers belongs to the filter, which must outlive its use.
  EdgeFilter filter(page);
  const std::vector<zqGraphicElem*>& found = filter.Find();
  if (page.status == zqStatusOK && PutIntoArtifact(page, found, zqArtLayout) == zqStatusOK)
    DestroyGraphicElems(page, found);
  return page.status;
}

int32_t MarkApparentArtifacts(zqRegionPage& page) {
  zqRect content = page.lines.empty() ? zqRect() : page.textRect;
  for (const zqGraphicElem& element : Principals(page)) {
    // The rules themselves widen content too, so an outermost rule has its outer edge exactly on
    // it, and the test below can ask for equality.
    if (!element.IsArtifact()) content.Enclose(element.rect);
  }
  std::array<zqGraphicElem*, 4> sides{};  // top, bottom, left, right
  for (zqGraphicElem& line : Principals(page)) {
    if (!line.IsLine()) continue;
    const bool horizontal = line.grType == zqGrHorzLine;
    const zqSegm place = ExtentAcross(line.rect, horizontal), room = ExtentAcross(content, horizontal);
    const zqSegm length = ExtentAlong(line.rect, horizontal), span = ExtentAlong(content, horizontal);
    const int64_t thickness = segm::Length(place);
    // With a shorter side of 640 a rule may be 10 thick, and it may stop short of either end by
    // its own thickness.
    if (thickness > ShorterSide(content) / 64 || length.start > span.start + thickness ||
        length.end < span.end - thickness)
      continue;
    // A vertical rule at the right gets 2 + 1 = 3. A later rule at the same edge replaces the
    // earlier one, so at most one a side is marked.
    if (place.start == room.start || place.end == room.end)
      sides[(horizontal ? 0u : 2u) + (place.start == room.start ? 0u : 1u)] = &line;
  }
  // Four make a frame; and a search for tables needs all its rules.
  const auto count = static_cast<int32_t>(4 - std::ranges::count(sides, nullptr));
  if (count == 4 || page.source.RecognitionMode() != zqModeTag) return 0;
  for (zqGraphicElem* line : sides) {
    if (line != nullptr) line->grType = zqGrArtifact;
  }
  return count;
}

int16_t ConvertToArtifacts(zqRegionPage& page) {
  zqCancelPoll poll(page);
  for (zqGraphicElem& element : Principals(page)) {
    if (poll.Cancelled()) break;
    // Objects that a figure or an artifact already holds have another parent than the page. The
    // elements stay in the list; only their objects move.
    if (element.figureCso != nullptr || element.cso->Parent() != page.cso) continue;
    if (PutIntoArtifact(page, {&element}, zqArtLayout) != zqStatusOK) break;
  }
  return page.status;
}

int16_t ConvertGrElemWithComponentsIntoArtifact(zqRegionPage& page, zqArtType kind, zqListElement*& place,
                                                bool remove) {
  zqGraphicElem* element = zqGraphicElem::Of(place);
  // Moves on before the element can be destroyed, since its place in the list goes with it; the
  // caller finds it advanced on failure too.
  place = zqGraphicElem::NextPrincipal(place);
  if (PutIntoArtifact(page, {element}, kind) == zqStatusOK && remove) DestroyGraphicElems(page, {element});
  return page.status;
}

int32_t MarkAnnotFrames(zqRegionPage& page) {
  constexpr int32_t kAround = 35;  // percent of its shorter side
  int32_t merges = 0;
  for (const zqTxtLn& annotation : page.lines) {
    if (!annotation.IsFree() || annotation.IsTxtLine()) continue;
    const zqRect frame = annotation.CombinedFrame();
    // A frame of 200 by 40 is widened by 35 * 40 / 100 = 14 units on each side, and a graphic must
    // lie wholly within that.
    const zqRect around = Inflated(frame, static_cast<int32_t>(int64_t{kAround} * ShorterSide(frame) / 100));
    zqGraphicElem* first = nullptr;
    for (zqGraphicElem& element : Principals(page)) {
      if (!around.Contains(element.rect, 100)) continue;
      if (first == nullptr) {
        // The first graphic found takes in the others: three round one annotation make two merges,
        // while a single one is marked but adds nothing to the count.
        first = &element;
        first->grType = zqGrAnnotFrame;
        continue;
      }
      if (MergeGrElems(page, element, *first) != zqStatusOK) return merges;
      ++merges;
    }
  }
  return merges;
}
