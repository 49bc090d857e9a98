#include "model/table.h"

#include "model/describe.h"

zqTable::zqTable(const char* tag, bool created) : zqDiagram(tag, zqTypeTable, created) {}

void zqTable::SetLineStyle(int32_t shift, zqLineStyle style) {
  if (style < zqLineNone || style > zqLineOutset) return;
  m_lineStyles = (m_lineStyles & ~(0xFu << shift)) | static_cast<uint32_t>(style) << shift;
}

zqLineStyle zqTable::BorderStyle(zqDirection side) const {
  switch (side) {
    case zqDirTop:
      return LineStyle(0);
    case zqDirBottom:
      return LineStyle(4);
    case zqDirLeft:
      return LineStyle(8);
    case zqDirRight:
      return LineStyle(12);
    default:
      return static_cast<zqLineStyle>(-1);
  }
}

void zqTable::SetBorderStyle(zqDirection side, zqLineStyle style) {
  switch (side) {
    case zqDirTop:
      return SetLineStyle(0, style);
    case zqDirBottom:
      return SetLineStyle(4, style);
    case zqDirLeft:
      return SetLineStyle(8, style);
    case zqDirRight:
      return SetLineStyle(12, style);
    default:
      return;
  }
}

bool zqTable::IsWhiteSpace(bool horizontal, bool useMarks) const {
  if (m_whiteSpaceKnown || useMarks) return horizontal ? m_horzWhiteSpace : m_vertWhiteSpace;
  return SeparatorStyle(horizontal) == zqLineNone;
}

bool zqTable::HasAspect(const char* name) {
  if (!name) return false;
  const auto is = [name](const char* known) { return zqTmpStr<char>::Stricmp(name, 0, known, 0) == 0; };
  if (is("regular")) return m_regular;
  if (is("irregular")) return !m_regular;
  if (is("whitespace")) return IsWhiteSpace(true, false) && IsWhiteSpace(false, false);
  if (is("lined")) return !IsWhiteSpace(true, false) || !IsWhiteSpace(false, false);
  return zqCSO::HasAspect(name);
}

bool zqTable::GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t, bool textOnly) {
  if (textOnly) {
    zqDescribe(text, wide, "<%s>\r\n\r\n", GetTag());
    return true;
  }
  const auto yes = [this](bool horizontal) { return IsWhiteSpace(horizontal, false) ? "yes" : "no"; };
  DescribeLayout(text, wide, (std::string("WST:[h:") + yes(true) + " v:" + yes(false) + "]   ").c_str());
  return true;
}
