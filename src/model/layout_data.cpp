#include "model/layout_data.h"

#include <cmath>

void zqModifiableData::SetModified(bool modified) { m_modified = m_modified || modified; }

float zqDistData::Approx(float value, float threshold) {
  if (std::fabs(value) < threshold) return 0;
  return static_cast<float>(std::trunc(double{value} * 8 + (value > 0 ? 0.5 : -0.5)) / 8);
}

bool zqDistData::Close(float a, float b, float tolerance) { return std::fabs(a - b) < tolerance; }

zqAlignData::zqAlignData(zqAlign vertical, zqAlign horizontal) : m_linesCentred(horizontal == zqAlignCenter) {
  SetVertAlign(vertical, false);
  SetHorzAlign(horizontal, false);
}

void zqAlignData::SetVertAlign(zqAlign align, bool modified) {
  m_vertAlign = align;
  SetModified(modified);
}

void zqAlignData::SetHorzAlign(zqAlign align, bool modified) {
  m_horzAlign = align;
  SetModified(modified);
}

bool zqAlignData::IsDefaultVertAlign(zqAlign align) const {
  if (align == zqAlignOwn) align = m_vertAlign;
  return align == zqAlignNone || align == zqAlignBefore;
}

bool zqAlignData::IsDefaultHorzAlign(zqAlign align) const {
  if (align == zqAlignOwn) align = m_horzAlign;
  return align == zqAlignNone || align == zqAlignStart;
}

bool zqAlignData::IsDefault() const {
  return IsDefaultVertAlign(m_vertAlign) && IsDefaultHorzAlign(m_horzAlign);
}

void zqAlignData::VertAlignName(zqTmpStr<char>& out, zqAlign align) const {
  switch (align == zqAlignOwn ? m_vertAlign : align) {
    case zqAlignNone:
      out = "None";
      break;
    case zqAlignBefore:
      out = "Before";
      break;
    case zqAlignMiddle:
      out = "Middle";
      break;
    case zqAlignAfter:
      out = "After";
      break;
    case zqAlignJustify:
      out = "Justify";
      break;
    default:
      out = "UnknownAlign";
  }
}

void zqAlignData::HorzAlignName(zqTmpStr<char>& out, zqAlign align) const {
  switch (align == zqAlignOwn ? m_horzAlign : align) {
    case zqAlignNone:
      out = "None";
      break;
    case zqAlignStart:
      out = "Start";
      break;
    case zqAlignCenter:
      out = "Center";
      break;
    case zqAlignEnd:
      out = "End";
      break;
    case zqAlignJustify:
      out = "Justify";
      break;
    default:
      out = "UnknownAlign";
  }
}

bool zqAlignData::operator==(const zqAlignData& other) const {
  return m_vertAlign == other.m_vertAlign && m_horzAlign == other.m_horzAlign;
}

zqMarginData::zqMarginData(float left, float right) {
  SetLeftMargin(left, false);
  SetRightMargin(right, false);
}

void zqMarginData::SetLeftMargin(float value, bool modified) {
  m_leftMargin = Approx(value, zqDistTolerance);
  SetModified(modified);
}

void zqMarginData::SetRightMargin(float value, bool modified) {
  m_rightMargin = Approx(value, zqDistTolerance);
  SetModified(modified);
}

bool zqMarginData::IsDefault() const {
  return IsDefaultLeftMargin(m_leftMargin) && IsDefaultRightMargin(m_rightMargin);
}

bool zqMarginData::operator==(const zqMarginData& other) const {
  return Close(m_leftMargin, other.m_leftMargin, zqDistTolerance) &&
         Close(m_rightMargin, other.m_rightMargin, zqDistTolerance);
}

zqSpaceData::zqSpaceData(float before, float after) {
  SetSpaceBefore(before, false);
  SetSpaceAfter(after, false);
}

void zqSpaceData::SetSpaceBefore(float value, bool modified) {
  m_spaceBefore = Approx(value, zqDistTolerance);
  SetModified(modified);
}

void zqSpaceData::SetSpaceAfter(float value, bool modified) {
  m_spaceAfter = Approx(value, zqDistTolerance);
  SetModified(modified);
}

bool zqSpaceData::IsDefault() const {
  return IsDefaultSpaceBefore(m_spaceBefore) && IsDefaultSpaceAfter(m_spaceAfter);
}

bool zqSpaceData::operator==(const zqSpaceData& other) const {
  return Close(m_spaceBefore, other.m_spaceBefore, zqDistTolerance) &&
         Close(m_spaceAfter, other.m_spaceAfter, zqDistTolerance);
}

zqLayoutData::zqLayoutData(zqAlign vertical, zqAlign horizontal, float left, float right, float indent,
                           float leading)
    : zqMarginData(left, right), zqAlignData(vertical, horizontal) {
  SetIndent(indent, false);
  SetLeading(leading, false);
}

void zqLayoutData::SetIndent(float value, bool modified) {
  m_indent = Approx(value, zqDistTolerance);
  SetModified(modified);
}

void zqLayoutData::SetLeading(float value, bool modified) {
  m_leading = Approx(value, zqLeadingTolerance);
  SetModified(modified);
}

bool zqLayoutData::IsDefault() const {
  return zqAlignData::IsDefault() && zqMarginData::IsDefault() && IsDefaultIndent(m_indent) &&
         IsDefaultLeading(m_leading);
}

bool zqLayoutData::operator==(const zqLayoutData& other) const {
  return zqAlignData::operator==(other) && zqMarginData::operator==(other) &&
         Close(m_indent, other.m_indent, zqDistTolerance) &&
         Close(m_leading, other.m_leading, zqLeadingTolerance);
}

zqPlacementData::zqPlacementData(zqAlign vertical, zqAlign horizontal, float left, float right, float before,
                                 float after, zqPlacement placement)
    : zqLayoutData(vertical, horizontal, left, right, 0, 0), zqSpaceData(before, after) {
  SetPlacement(placement, false);
}

void zqPlacementData::SetPlacement(zqPlacement placement, bool modified) {
  m_placement = placement;
  SetModified(modified);
}

bool zqPlacementData::IsDefaultPlacement(zqPlacement placement) const {
  if (placement == zqPlaceOwn) placement = m_placement;
  return placement == zqPlaceNone || placement == zqPlaceInline;
}

bool zqPlacementData::IsDefault() const {
  return zqLayoutData::IsDefault() && zqSpaceData::IsDefault() && IsDefaultPlacement(m_placement);
}

const char* zqPlacementData::PlacementName() const {
  switch (m_placement) {
    case zqPlaceBlock:
      return "block";
    case zqPlaceInline:
      return "inline";
    case zqPlaceBefore:
      return "before";
    case zqPlaceAfter:
      return "after";
    case zqPlaceStart:
      return "start";
    case zqPlaceEnd:
      return "end";
    default:
      return "none";
  }
}
