#include "ks/regions/graphics/stage/grounds.h"

#include <algorithm>
#include <vector>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/text_relation.h"
#include "model/cso.h"

namespace {

/// Whether a line passes over something drawn from one side to the other, or a rule runs through its letters.
bool Crosses(const zqTxtLn& line, const zqRect& drawn) {
  const zqAxes axes = AxesOf(line.orientation);
  const zqRect body = BodyOf(line);
  const int32_t rim = ShorterSide(body) / 4;
  const zqSegm along = Widened(axes.Column(body), -rim), across = Widened(axes.Flow(body), -rim);
  return (segm::Covers(along, axes.Column(drawn)) && segm::Covers(axes.Flow(drawn), across)) ||
         (segm::Covers(axes.Column(drawn), along) && segm::Covers(across, axes.Flow(drawn)));
}

/// Whether a drawing lies behind running text or round it. A picture must be behind all text of the page, or
/// mostly covered by text; else it is one with words on it.
bool IsGround(const zqRegionPage& page, zqGraphicElem& element) {
  constexpr int32_t kMostRectsToFill = 512;
  constexpr int32_t kHeld = 90;  // percent of a line
  const auto isRunning = [](const zqTxtLn& line) { return line.IsRunningText() && line.IsFree(); };
  if (!AnyLineNear(page, element.rect, isRunning)) return false;
  const bool picture = element.cso->IsOfType(zqAnyPicture);
  zqComplex shape = *element.GetLocationPtr();
  if (shape.GetNumberOfEntries() <= kMostRectsToFill) shape.Fill(true);
  zqRect text;
  bool running = false;
  for (int32_t i : LinesNear(page, element.rect)) {
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    if (!line.IsFree() || !line.IsTxtLine()) continue;
    const zqRect body = BodyOf(line);
    if (!(shape & body)) continue;
    text.Enclose(body);
    if (!isRunning(line)) continue;
    if (Crosses(line, element.rect) || (!picture && shape.Contains(body, kHeld))) return true;
    running = true;
  }
  return picture && running &&
         (element.rect.Contains(page.textRect, 100) ||
          2 * text.CommonArea(element.rect) >= element.rect.Area());
}

/// Stripes, the lines of a grid, the letters of a drawn word.
bool AreOfOnePattern(const zqGraphicElem& a, const zqGraphicElem& b) {
  if (a.csoType != b.csoType || !a.cso->SameColor(*b.cso, true, true)) return false;
  if (!a.IsLine()) return RectsOverlap(Inflated(a.rect, 1), b.rect);
  const bool horizontal = a.grType == zqGrHorzLine;
  return a.grType == b.grType && ExtentAlong(a.rect, horizontal) == ExtentAlong(b.rect, horizontal);
}

}  // namespace

void SetGroundsAside(zqRegionPage& page) {
  std::vector<zqGraphicElem*> grounds, others;
  for (zqGraphicElem& element : Principals(page)) {
    if (element.IsArtifact() || element.grType == zqGrBox || element.grType == zqGrBullet) continue;
    (IsGround(page, element) ? grounds : others).push_back(&element);
  }
  for (size_t i = 0; i < grounds.size(); ++i) {
    const auto rest = std::ranges::partition(
        others, [&](const zqGraphicElem* other) { return !AreOfOnePattern(*grounds[i], *other); });
    grounds.insert(grounds.end(), rest.begin(), rest.end());
    others.erase(rest.begin(), rest.end());
  }
  for (zqGraphicElem* ground : grounds) {
    ground->ground = true;
    if (ground->grType != zqGrTextBox) ground->grType = zqGrArtifact;
  }
}
