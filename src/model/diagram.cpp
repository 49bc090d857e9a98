#include "model/diagram.h"

#include "model/describe.h"

zqDiagram::zqDiagram(const char* tag, zqCSOType type, bool created)
    : zqContainer(tag, type, created), zqPlacementData(zqAlignNone, zqAlignNone, 0, 0, 0, 0, zqPlaceNone) {}

bool zqDiagram::GetPlacementRange(zqPlaceRange& from, zqCSO*& fromAnchor, zqPlaceRange& to,
                                  zqCSO*& toAnchor) const {
  from = m_rangeFrom;
  fromAnchor = m_fromAnchor;
  to = m_rangeTo;
  toAnchor = m_toAnchor;
  return IsPlacementRangeValid();
}

bool zqDiagram::SetPlacementRange(zqPlaceRange from, zqCSO* fromAnchor, zqPlaceRange to, zqCSO* toAnchor) {
  const zqCSO* page = GetMy(zqTypePage);
  const auto accept = [page](zqPlaceRange end, zqCSO*& anchor) {
    if (end == zqRangeBefore || end == zqRangeAfter) return page && anchor && anchor->IsInTree(page);
    anchor = nullptr;
    return end == zqRangeAny || end == zqRangeFixed;
  };
  if (!accept(from, fromAnchor) || !accept(to, toAnchor) || (from == zqRangeFixed) != (to == zqRangeFixed))
    return false;
  if (fromAnchor && toAnchor && fromAnchor->Compare(*toAnchor) > 0) return false;

  m_rangeFrom = from;
  m_fromAnchor = fromAnchor;
  m_rangeTo = to;
  m_toAnchor = toAnchor;
  const auto name = [](zqPlaceRange end, const zqCSO* anchor) {
    if (!anchor) return std::string("any");
    return (end == zqRangeBefore ? "before " : "after ") + std::to_string(anchor->m_serial);
  };
  m_rangeText = IsPlacementRangeFixed() ? "fixed"
                : IsPlacementRangeAny() ? "any"
                                        : "[" + name(from, fromAnchor) + "," + name(to, toAnchor) + "]";
  return true;
}

bool zqDiagram::GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t, bool textOnly) {
  if (textOnly)
    zqDescribe(text, wide, "\r\n<%s>\r\n", GetTag());
  else
    DescribeLayout(text, wide, "");
  return true;
}

void zqDiagram::DescribeLayout(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, const char* grid) {
  zqDescribe(text, wide, "<%s> %s   Cf:%d   S:[%d, %d]   M:[%s]   %sP:%s   RR:%s   %s\r\n",
             GetSerialNumberString().c_str(), GetTag(), GetConfidence(false, zqTypeOwn),
             zqWhole(m_spaceBefore), zqWhole(m_spaceAfter),
             zqMarginText(m_horzAlign, m_leftMargin, m_rightMargin).c_str(), grid, PlacementName(),
             GetPlacementRangeString(), GetRectString().c_str());
}

bool zqDiagram::GetDocString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t width, bool textOnly) {
  if (textOnly) {
    zqDescribe(text, wide, "<%s>\r\n\r\n", GetTag());
    return true;
  }
  zqTmpStr<char> part;
  zqTmpStr<wchar_t> widePart;
  zqDescribe(part, widePart, "<%s> %s", GetSerialNumberString().c_str(), GetTag());
  text += part;
  wide += widePart;
  const int32_t room = zqRoomAfter(" ==> ", zqRoomAfter(part, width));
  part.Clear();
  widePart.Clear();
  if (m_dgmDataIndex && GetDiagramString(part, widePart, m_dgmDataIndex, room)) {
    text += " ==> ";
    text += part;
    wide += L" ==> ";
    wide += widePart;
  }
  return true;
}

zqFigure::zqFigure(const char* tag, bool created) : zqDiagram(tag, zqTypeFigure, created) {}
