#pragma once
#include "model/cso.h"

/// What a zqObject stands for.
enum zqObjectKind : int32_t {
  zqObjectUnknown = 0,
  zqObjectPath = 1,  ///< of a page with too many of them
  zqObjectTransGroup = 2,
  zqObjectGroup = 3,
  zqObjectRef = 4,  ///< something outside the page that the structure refers to
  zqObjectMCRef = 5,
  zqObjectMarkedPoint = 6,
  zqObjectPostScript = 7,
};

/// Any object of the page that the analysis only carries along.
class zqObject : public zqCSO {
 public:
  explicit zqObject(bool created);
  zqObject(const zqObject& other);
  zqObject& operator=(const zqObject& other);

  bool GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t level, bool textOnly) override;
  const char* Nickname() const override { return "Object"; }
  bool NeedsOBJR() const override { return m_kind == zqObjectRef; }
  bool AllowedKids(uint32_t) const override { return false; }

  zqObjectKind m_kind = zqObjectUnknown;
};
