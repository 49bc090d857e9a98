/*
 * Keeps gutters, column contents and groups of uniform lines consistent while they are filled. A
 * gutter stores its ends twice, as extent and as correctedEnds, and the two move methods write
 * both. Counting a table also cleans and sorts it, by the order of CompareSepars.
 */
#include "ks/regions/columns/column_separator.h"

#include <algorithm>
#include <tuple>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/text_line_record.h"
#include "model/cso.h"

zqColSepar& zqColSepar::operator=(const zqColSepar& other) {
  // Saved first because the move assignment below replaces every field, this mark included.
  const bool corrected = endsCorrected;
  *this = zqColSepar(other);
  endsCorrected = corrected;
  return *this;
}

zqRect zqColSepar::Rect() const { return zqAxes{vertical}.Rect(position, extent); }

void zqColSepar::MoveStart(int32_t to) {
  extent.start = correctedEnds.start = to;
  endsCorrected = false;
}

void zqColSepar::MoveEnd(int32_t to) {
  extent.end = correctedEnds.end = to;
  endsCorrected = false;
}

void zqColSepar::ReevaluatePosition() {
  // Without an adjustment, confidence stays as it stands; it is not reset to the base.
  if (positionAdjust == 0) return;
  const int32_t target = positionAdjust > 0 ? 100 : 0;
  // Computed from the base each time, so repeated calls do not add up. A base of 60 with an
  // adjustment of -50 goes halfway to 0, which is 30.
  confidence = zqRamp(std::abs(positionAdjust), {0, baseConfidence}, {100, target});
}

int CompareSepars(const zqColSepar& a, const zqColSepar& b) {
  const auto key = [](const zqColSepar& s) { return std::tuple(!s.valid, s.position.start, s.extent.start); };
  return key(a) < key(b) ? -1 : key(b) < key(a);
}

int32_t CountValidSeparators(std::vector<zqColSepar>& separators) {
  std::erase_if(separators, [](const zqColSepar& s) { return !s.valid; });
  std::stable_sort(separators.begin(), separators.end(),
                   [](const zqColSepar& a, const zqColSepar& b) { return CompareSepars(a, b) < 0; });
  // Borders stay in the table but are not counted.
  return static_cast<int32_t>(std::ranges::count_if(separators, &zqColSepar::IsInner));
}

int16_t zqColContent::AddElem(bool yAxis, const zqRect& rect) {
  const zqSegm extent = ExtentAcross(rect, yAxis);
  const int32_t length = extent.end - extent.start;
  bounds.Enclose(rect);
  if (minExtent <= 0 || length < minExtent) minExtent = length;
  return projections += extent;
}

void zqUniformPart::AddTxtLine(const zqTxtLn& line) {
  ++count;
  // A line without a cso keeps -1, so it reaches the profiles only in a part whose writing mode is
  // -1 too.
  int32_t ownMode = -1;
  if (line.cso != nullptr) {
    ownMode = line.cso->WritingMode();
    frame.Enclose(line.CombinedFrame());
  }
  firstLine = std::min(firstLine, line.index);
  lastLine = std::max(lastLine, line.index);
  zqSegm along, cross;
  if (!line.EffSizes(along, cross)) return;
  const int32_t size = cross.end - cross.start;
  minSize = std::min(minSize, size);
  maxSize = std::max(maxSize, size);
  sizeSum += size;
  // A frame can put a line into a part of another direction; such a line says nothing about the part's rows.
  if (ownMode != writingMode || line.orientation != orientation) return;
  alongProjs += along;
  crossProjs += cross;
}
