/*
 * Answers where a text line lies, which way it runs and whether a selector wants it. CombinedFrame
 * joins the line with its bullet and its rule, and the oriented sides, the sizes and the overlap
 * tests build on it. SelectIt brings these together with the numbers that earlier steps left in
 * the record. Text annotations differ: their frame is stored beforehand and not worked out from
 * parts.
 */
#include "ks/regions/text_line_record.h"

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/graphics/graphic_element.h"
#include "model/annot.h"
#include "model/text_line.h"

namespace {

bool IsTextAnnot(zqCSO* object) {
  return object->IsOfType(zqTypeAnnot) && static_cast<zqAnnot*>(object)->m_kind == zqAnnotText;
}

}  // namespace

bool IsHorizontalText(int32_t orientation, int32_t writingMode) {
  // The lowest bit of the writing mode swaps the axes: upright text runs along x in an even mode
  // and along y in an odd one, and sideways text the other way round.
  const bool odd = (writingMode & 1) != 0;
  return odd ? IsSideways(orientation) : IsLevel(orientation);
}

bool zqTxtLn::IsTxtLine() const { return cso->IsOfType(zqTypeTextLine); }

bool zqTxtLn::IsTurnedCell() const {
  return IsTxtLine() && orientation == zqOrientUpright && IsSideways(cso->Orientation(false));
}

int32_t zqTxtLn::UpdateIntersFigure(int32_t figure, int32_t overlap) {
  const int32_t before = intersFigureOverlap;
  // A tie keeps the earlier figure. With 30 known, a share of 40 replaces it and 30 is returned; a
  // second figure with 40 then changes nothing and gets 40 back.
  if (overlap > before) {
    intersFigure = figure;
    intersFigureOverlap = overlap;
  }
  return before;
}

bool zqTxtLn::SignificantOverlap(const zqRect& rect, int32_t percent) const {
  if (!RectsOverlap(cso->m_visRect, rect)) return false;
  // At odd angles the sides of the rectangle say little about the line's height, so plain overlap
  // is enough and percent is ignored.
  if (!IsQuarterTurn(orientation)) return true;
  zqRect frame = CombinedFrame();
  if (IsTxtLine()) {
    const int32_t base = zqClampCoord(double{static_cast<zqTextLine*>(cso)->BaseLine(false)});
    const bool turned = IsSideways(orientation);
    int32_t& from = turned ? frame.left : frame.top;
    int32_t& to = turned ? frame.right : frame.bottom;
    // The side where descenders hang is moved to the base line: an upright line from 100 to 120
    // with its base line at 116 counts as 100 to 116. A base line outside the frame changes
    // nothing.
    if (from < base && base < to) (orientation < zqOrient180 ? to : from) = base;
  }
  // Asked again because the cut may have ended the contact: a rectangle that starts at 117 touched
  // the line before, but not now.
  if (!RectsOverlap(frame, rect)) return false;
  if (percent == 0) return true;
  // Only the extent across the line is compared, so a line that runs far beyond the rectangle at
  // its ends can still pass.
  return AxesOf(orientation).Flow(rect).Contains(AxesOf(orientation).Flow(frame), percent);
}

bool zqTxtLn::OwnsGraphBullet() const {
  return graphBullet != nullptr && graphBullet->grType == zqGrBullet && graphBullet->rect.IsValid();
}

void zqTxtLn::SetCombinedFrameForTxtAnnot(int32_t size) {
  // Measures from the side where the first line stands: an upright box from 100 to 400 with size
  // 12 becomes 100 to 112. At odd angles the full box stays.
  if (size <= 0 || !IsTextAnnot(cso)) return;
  combinedFrame = cso->m_visRect;
  if (orientation == zqOrientUpright) combinedFrame.bottom = combinedFrame.top + size;
  if (orientation == zqOrientCCW) combinedFrame.right = combinedFrame.left + size;
  if (orientation == zqOrient180) combinedFrame.top = combinedFrame.bottom - size;
  if (orientation == zqOrientCW) combinedFrame.left = combinedFrame.right - size;
}

zqRect zqTxtLn::CombinedFrame() const {
  zqRect frame = cso->m_visRect;
  if (!IsTxtLine()) return IsTextAnnot(cso) && combinedFrame.IsValid() ? combinedFrame : frame;
  if (frameElem != nullptr) frame.Enclose(frameElem->rect);
  // A drawn bullet goes before a character; the two are not joined together.
  if (OwnsGraphBullet()) {
    frame.Enclose(graphBullet->rect);
  } else if (charBulletLine >= 0 && charBulletRect.IsValid()) {
    frame.Enclose(charBulletRect);
  }
  return frame;
}

void zqTxtLn::InitCombinedFrame() { combinedFrame = cso->m_visRect; }

void zqTxtLn::AddCharBullet(zqTxtLn& bulletRecord) {
  // Links both records by their index, so the indices must be set before. The row is handed on so
  // that the bullet counts as running text like its line.
  charBulletLine = bulletRecord.index;
  bulletRecord.bulletOwner = index;
  if (IsRunningText()) bulletRecord.runningRow = runningRow;
  charBulletRect = bulletRecord.cso->m_visRect;
}

void zqTxtLn::OrientedFrame(int32_t* before, int32_t* after, int32_t* start, int32_t* end,
                            bool combined) const {
  // The sides follow the reading direction and may therefore run backwards: for text turned by 180
  // degrees, before is the bottom and larger than after. Leaving combined off affects text lines
  // only.
  const zqRect r = !combined && IsTxtLine() ? cso->m_visRect : CombinedFrame();
  switch (orientation) {
    case zqOrientCCW:
      *before = r.left, *after = r.right, *start = r.bottom, *end = r.top;
      break;
    case zqOrient180:
      *before = r.bottom, *after = r.top, *start = r.right, *end = r.left;
      break;
    case zqOrientCW:
      *before = r.right, *after = r.left, *start = r.top, *end = r.bottom;
      break;
    default:
      *before = r.top, *after = r.bottom, *start = r.left, *end = r.right;
      break;
  }
}

void zqTxtLn::GetDirection(bool* horizontal, bool* vertical) const {
  const bool known = IsDirectedMode(writingMode) && IsQuarterTurn(orientation);
  *horizontal = known && IsHorizontalText(orientation, writingMode);
  *vertical = known && !*horizontal;
}

bool zqTxtLn::EffSizes(zqSegm& along, zqSegm& cross) const {
  along = cross = zqSegm();
  if (cso == nullptr) return false;
  bool horizontal, vertical;
  GetDirection(&horizontal, &vertical);
  if (!horizontal && !vertical) return false;
  const zqRect frame = CombinedFrame();
  along = ExtentAlong(frame, horizontal);
  cross = ExtentAcross(frame, horizontal);
  return true;
}

bool zqTxtLn::SelectIt(const zqTxtLnSelector& s) const {
  // A negative number switches a condition off, so a selector cannot ask this way for lines that
  // have no region or figure.
  const auto differs = [](int32_t wanted, int32_t value) { return wanted >= 0 && wanted != value; };
  if (!s.includeStampLines && stampLayer) return false;
  if (s.figTextOnly && !isTextInFigure) return false;
  // Asking for a certain region or figure overrules its skip flag, but the flag for tables holds
  // regardless.
  if (s.skipRegionLines && s.regionNumb < 0 && regionNumb >= 0) return false;
  if (s.skipFigureLines && s.figureNumb < 0 && figureNumb >= 0) return false;
  if (s.skipTableLines && !IsFree()) return false;
  if (differs(s.regionNumb, regionNumb) || differs(s.figureNumb, figureNumb) ||
      differs(s.frameNumb, frameNumb) || differs(s.flowNumb, flowNumb))
    return false;
  if ((s.firstLine >= 0 && index < s.firstLine) || (s.lastLine >= 0 && index > s.lastLine)) return false;
  if (differs(s.mark, mark)) return false;

  if (IsTxtLine()) {
    // Direction is asked of text lines only, and what the frame says goes before the line's own.
    if (s.writingMode != -1 && s.writingMode != (frameWritingMode != -1 ? frameWritingMode : writingMode))
      return false;
    if (s.orientation != zqOrientUnknown &&
        s.orientation != (frameOrientation != zqOrientUnknown ? frameOrientation : orientation))
      return false;
  }

  if (s.checkMode >= 0) {
    const bool inComplex = !s.complexToCheck.IsEmpty(), inRect = s.rectToCheck.IsValid();
    // This comes on top of the test of the full frame below; a line must pass both.
    if (inRect && !SignificantOverlap(s.rectToCheck, s.checkMode)) return false;  // as of most lines
    if (inComplex || inRect) {
      // A bullet, and a line that has one, is then judged by its text alone.
      const zqRect frame =
          s.ownRecordOnly && IsTxtLine() && charBulletLine >= 0 ? cso->m_visRect : CombinedFrame();
      if (inComplex &&
          !(s.checkMode == 0 ? s.complexToCheck & frame : s.complexToCheck.Contains(frame, s.checkMode)))
        return false;
      if (inRect && (s.checkMode == 0 ? !RectsOverlap(frame, s.rectToCheck)
                                      : !s.rectToCheck.Contains(frame, s.checkMode)))
        return false;
    }
  }
  return s.parentType == 0 || cso == nullptr ||
         (cso->Parent() != nullptr && cso->Parent()->m_type == s.parentType);
}

void zqTxtLnSelector::SetComplexToCheck(const zqComplex* complex, int32_t mode) {
  // The mode also governs rectToCheck, so passing null switches that test off too.
  checkMode = complex != nullptr ? mode : -1;
  if (complex != nullptr) {
    complexToCheck = *complex;
  } else {
    complexToCheck.DeleteAllBlocks();
  }
}
