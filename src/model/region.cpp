#include "model/region.h"

#include "model/describe.h"

zqRegion::zqRegion(bool created) : zqContainer("Region", zqTypeRegion, created) {
  m_nodeKind = VylNodeGrouping;
}

zqRegion::zqRegion(const zqRegion& other) : zqContainer("", zqTypeRegion, true) {
  m_nodeKind = VylNodeGrouping;
  *this = other;
}

zqRegion& zqRegion::operator=(const zqRegion& other) {
  m_tableLike = other.m_tableLike;
  m_figureText = other.m_figureText;
  m_isStep = other.m_isStep;
  m_atPicture = other.m_atPicture;
  zqContainer::operator=(other);
  return *this;
}

bool zqRegion::GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t, bool textOnly) {
  if (textOnly) return true;
  zqDescribe(text, wide, "<%s> %s (\"%s\")   Cf:%d   %s\r\n", GetSerialNumberString().c_str(), Nickname(),
             GetTag(), GetConfidence(false, zqTypeOwn), GetRectString().c_str());
  return true;
}
