// The leaves that the analysis only carries along.

#include "model/describe.h"
#include "model/form_xobj.h"
#include "model/object.h"

zqFormXObj::zqFormXObj(bool created) : zqCSO(zqTypeFormXObj, created) {}
zqFormXObj::zqFormXObj(const zqFormXObj& other) : zqCSO(other.m_type, false) { *this = other; }

zqFormXObj& zqFormXObj::operator=(const zqFormXObj& other) {
  zqCSO::operator=(other);
  m_shading = other.m_shading;
  m_hasStructParents = other.m_hasStructParents;
  m_formula = other.m_formula;
  m_source = other.m_source;
  return *this;
}

zqObject::zqObject(bool created) : zqCSO(zqTypeOther, created) {}
zqObject::zqObject(const zqObject& other) : zqCSO(other.m_type, false) { *this = other; }

zqObject& zqObject::operator=(const zqObject& other) {
  m_kind = other.m_kind;
  zqCSO::operator=(other);
  return *this;
}

bool zqObject::GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t, bool textOnly) {
  if (textOnly) return true;
  static constexpr const char* names[] = {"",        " (path)", " (xgroup)", " (group)",
                                          " (OBJR)", " (MCR)",  " (MP)",     " (PS)"};
  const bool known = m_kind >= zqObjectUnknown && m_kind <= zqObjectPostScript;
  zqDescribe(text, wide, "<%s> %s%s   Z:%u,%u   %s\r\n", GetSerialNumberString().c_str(), Nickname(),
             known ? names[m_kind] : "", SizeZOrderList(false, false), SizeZOrderList(false, true),
             GetRectString().c_str());
  return true;
}
