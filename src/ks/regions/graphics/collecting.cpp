/*
 * Turns the drawings and pictures that lie directly on a page into graphic elements and settles
 * what kind each one is. CollectAllGraphics drives the work: MakeGraphicElem measures an object
 * and appends it to the page's list, ruling lines and frames take their share, pictures that were
 * held back come in, and KindOf judges what is still unknown. The steps share the page record,
 * whose status carries a failure or a cancellation out. Classification comes late because it reads
 * the shapes that the earlier steps leave behind.
 */
#include "ks/regions/graphics/collecting.h"

#include "engine/ks.h"
#include "foundation/polygon.h"
#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/object_kinds.h"
#include "ks/common/payloads.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/frames.h"
#include "ks/regions/graphics/predefined_figures.h"
#include "ks/regions/graphics/ruling_lines.h"
#include "ks/regions/graphics/shapes.h"
#include "ks/regions/graphics/text_relation.h"
#include "model/obj_list.h"
#include "run/keeper_names.h"

namespace {

bool HasEntries(const zqList* list) { return list != nullptr && list->GetCount() > 0; }

// The rectangles matter only between the two limits on elements: 1025 elements give 5 whatever
// their shapes, 300 give 5 with 9000 rectangles and 3 with 600, and 64 or fewer give 0.
int32_t ComplexityOf(int32_t elements, int64_t rects) {
  constexpr int32_t kVeryMany = 216;             // elements
  constexpr int32_t kVeryIntricate = 8192;       // rectangles
  constexpr int32_t kHeavy = 5;                  // complexity
  constexpr int32_t kMasses = 1024, kMany = 64;  // elements
  constexpr int32_t kIntricate = 512;            // rectangles
  constexpr int32_t kMiddling = 3;               // complexity
  if (elements > kMasses || (elements > kVeryMany && rects > kVeryIntricate)) return kHeavy;
  return elements > kMany && rects > kIntricate ? kMiddling : 0;
}

/// A picture with an outline of its own hides the filled shape that was painted in its place.
void DiscardShapeUnder(zqRegionPage& page, zqCSO& image) {
  if (!zqOutline::allowPolygon || !image.IsOfType(zqTypeImage)) return;
  zqPolygon& outline = *image.GetPolygon(zqPathVisible);
  if (outline.IsEmpty()) return;
  for (zqGraphicElem& element : Principals(page)) {
    if (element.componentCount != 1 || !IsFilled(element.cso) ||
        !element.cso->IsOfType(zqTypeGraphic | zqTypeGraphicLine | zqTypeParallelogram))
      continue;
    zqPolygon& shape = *element.cso->GetPolygon(zqPathVisible);
    if (shape.IsEmpty() || !(shape & outline)) continue;
    // The shape stays in the list as an artifact, and the search ends with the first one that
    // fits.
    element.grType = zqGrArtifact;
    return;
  }
}

/// The clean-up has put pictures aside that would have hindered the search for lines and tables.
int16_t BringBackTrickyImages(zqRegionPage& page) {
  zqList* held = FindGlobalKeeperList(zqKeeperPage, kTrickyImagesKeeper);
  for (zqListElement *e = held != nullptr ? held->Head() : nullptr, *next; e != nullptr; e = next) {
    next = e->Next();
    zqCSO& image = PayloadOf<zqCSO>(e);
    if (!RectsOverlap(image.m_visRect, page.pageRect)) continue;
    zqObjList<zqCSO> one;
    one.add(image);
    if (!one.MoveUnder(page.cso, false, false)) return page.status = zqStatusRefused;
    // The keeper lets go only after the move has succeeded; a refused picture is still held.
    held->Delete(e);
    if (MakeGraphicElem(page, image, nullptr) != zqStatusOK) break;
    DiscardShapeUnder(page, image);
  }
  return page.status;
}

int16_t ApproximateComplexGraphics(zqRegionPage& page) {
  zqCancelPoll poll(page);
  for (zqGraphicElem& element : Principals(page)) {
    if (poll.Cancelled()) break;
    // Frames are left as they are. A break needs no code of its own, as the page's status already
    // tells why.
    if (element.grType != zqGrFrame && SimplifyElemLocation(page, element) != zqStatusOK) break;
  }
  return page.status;
}

/// Anything whose shape is a plain rectangle may be a line.
bool IsLineLike(zqGraphicElem& element) {
  if (element.cso->IsOfType(zqTypeRect) || !element.cso->IsOfType(zqAnyPath)) return true;
  return element.GetLocationPtr()->GetNumberOfEntries() == 1 &&
         element.cso->GetOutline(zqPathVisible)->GetFlatness() == 0;
}

// Size has the first word. A picture with significant text over it is no image and falls through
// to the last test, where only a rectangle or a shading becomes a text box.
int32_t KindOfFilledRectangle(const zqRegionPage& page, const zqGraphicElem& element) {
  const int32_t bySize = GraphLineAbsSizeTest(page, element.rect);
  if (bySize != zqGrOther) return bySize;
  if (element.cso->IsOfType(zqAnyPicture) && !element.SignifTextOverlapping()) return zqGrImage;
  return element.cso->IsOfType(zqTypeRect) || IsShading(element.cso) ? zqGrTextBox : zqGrOther;
}

int32_t KindOf(const zqRegionPage& page, zqGraphicElem& element) {
  const zqCSO& object = *element.cso;
  const bool single = element.componentCount == 1;
  if (single && object.IsOfType(zqTypeHorizontalLine)) return zqGrHorzLine;
  if (single && object.IsOfType(zqTypeVerticalLine)) return zqGrVertLine;

  if (IsLineLike(element)) {
    const int32_t line = GraphLinePreTest(page, element);
    if (line == zqGrHorzLine || line == zqGrVertLine) {
      // A rectangle thicker than minLineSize with text over it is the background of that text,
      // even if the pre-test took it for a line.
      const bool banner = ShorterSide(element.rect) > page.minLineSize && element.SignifTextOverlapping() &&
                          object.IsOfType(zqTypeRect);
      return banner ? zqGrTextBox : line;
    }
    if (element.filled) return KindOfFilledRectangle(page, element);
  }
  if (single && IsStroked(&object)) {
    // No thicker than its pen.
    const int64_t pen = int64_t{PenWidth(&object)} + 1;
    // With a pen width of 2, pen is 3: a stroke at most 3 high and at least 12 wide is a
    // horizontal line. The factor of four keeps dots out.
    if (element.rect.Height() <= pen && element.rect.Width() >= 4 * pen) return zqGrHorzLine;
    if (element.rect.Width() <= pen && element.rect.Height() >= 4 * pen) return zqGrVertLine;
  }
  return object.IsOfType(zqTypeGraphic) && IrregularFrameDetected(page, element) ? zqGrFrame : zqGrOther;
}

}  // namespace

int16_t AddGraphicsToList(zqRegionPage& page, zqList* list, std::unique_ptr<zqGraphicElem> element) {
  if (!list->Append(0, nullptr, element.release(), zqOwned)) page.status = zqStatusNoMemory;
  return page.status;
}

int16_t MakeGraphicElem(zqRegionPage& page, zqCSO& object, zqGraphicElem** out) {
  auto element = std::make_unique<zqGraphicElem>();
  // Numbers rise in the order of appending, and MakeComponent sorts by them to keep the list
  // order.
  element->id = page.nextGraphicId++;
  element->cso = &object;
  element->csoType = object.m_type;
  element->rect = object.m_visRect;
  element->rectArea = AreaOf(element->rect);
  const zqOutline& shape = *object.GetOutline(zqPathVisible);
  element->area = shape.IsEmpty() ? element->rectArea : static_cast<int64_t>(shape.Area());
  element->filled = PathOf(&object) == nullptr || IsFilled(&object);
  element->stroked = IsStroked(&object);
  element->componentCount = 1;
  GraphicsToTextRelation(page, element.get());

  // The list owns the element after the move, so the plain pointer is noted beforehand. It is
  // handed out only while the page's status is good, even if the failure is older than this call.
  zqGraphicElem* made = element.get();
  AddGraphicsToList(page, page.graphicList.get(), std::move(element));
  if (out != nullptr) *out = page.status == zqStatusOK ? made : nullptr;
  return page.status;
}

void ClassifyGraphics(zqRegionPage& page) {
  for (zqGraphicElem& element : Principals(page)) {
    // A kind settled earlier, such as the artifact made by DiscardShapeUnder, is kept.
    if (element.ContainsSubType(zqGrUnknown)) element.grType = KindOf(page, element);
  }
}

int16_t CollectAllGraphics(zqRegionPage& page) {
  page.graphicsComplexity = 0;
  ClearTextFigureOverlapFlags(page);
  int32_t splits;
  if (ProcessPredefinedFigures(page, splits) != zqStatusOK) return page.status;

  int64_t rectCount = 0;
  zqCancelPoll poll(page);
  for (zqCSO* kid = page.cso->FirstKid(); kid != nullptr; kid = kid->Next()) {
    if (!kid->IsOfType(zqAnyDrawing) || !RectsOverlap(kid->m_visRect, page.pageRect)) continue;
    if (poll.Cancelled() || MakeGraphicElem(page, *kid, nullptr) != zqStatusOK) return page.status;
    // An object with an empty shape still weighs as one rectangle.
    rectCount += std::max(1, kid->GetComplex(zqPathVisible)->GetNumberOfEntries());
  }

  // A page without ruling lines counts as simple, however many graphics it has.
  if (HasEntries(page.rulingLines.get())) {
    UtilizeOrthogLines(page);
    page.graphicsComplexity =
        ComplexityOf(CountPrincipalElems(page, zqAnyGrType, 0, zqAnyDrawing, nullptr, nullptr), rectCount);
  }
  // The held pictures must come in after the loop over the page's children, which would otherwise
  // meet them again and make a second element for each.
  if (GrabAllFramesComponents(page) != zqStatusOK || BringBackTrickyImages(page) != zqStatusOK)
    return page.status;
  // Has to precede the classification: IsLineLike asks whether the location is a single rectangle,
  // and simplifying can make it one.
  if (page.HasHeavyGraphics() && ApproximateComplexGraphics(page) != zqStatusOK) return page.status;
  ClassifyGraphics(page);
  return SaveNewFramesAsPageFrames(page);
}
