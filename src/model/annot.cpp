#include "model/annot.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>

#include "model/describe.h"

zqAnnot::zqAnnot(bool created) : zqCSO(zqTypeAnnot, created), m_shortDesc(std::make_shared<ShortDesc>()) {}

zqAnnot::zqAnnot(const zqAnnot& other)
    : zqCSO(other.m_type, false), m_shortDesc(std::make_shared<ShortDesc>()) {
  *this = other;
}

zqAnnot::~zqAnnot() = default;

zqAnnot& zqAnnot::operator=(const zqAnnot& other) {
  if (&other == this) return *this;
  m_objectNumber = other.m_objectNumber;
  m_fullName = other.m_fullName;
  m_kind = other.m_kind;
  m_hidden = other.m_hidden;
  m_maxLength = other.m_maxLength;
  m_fieldGroup = other.m_fieldGroup;
  m_exportValueChanged = other.m_exportValueChanged;
  m_hasExportValue = other.m_hasExportValue;
  m_exportValue = other.m_exportValue;
  if (m_shortDesc != other.m_shortDesc) *m_shortDesc = *other.m_shortDesc;
  m_quads = other.m_quads;
  zqCSO::operator=(other);
  return *this;
}

void zqAnnot::SetModified(bool modified) {
  SetModifyType(zqModifyChanged, true);
  zqModifiableData::SetModified(modified);
}

const char* zqAnnot::SubTypeName() const {
  switch (m_kind) {
    case zqAnnotUnderline:
      return "Underline";
    case zqAnnotStrikeOut:
      return "StrikeOut";
    case zqAnnotLink:
      return "Link";
    case zqAnnotNote:
      return "Note";
    case zqAnnotText:
      return "Text";
    case zqAnnotCaret:
      return "Caret";
    case zqAnnotCircle:
      return "Circle";
    case zqAnnotPushButton:
      return "PushBtn";
    case zqAnnotCheckBox:
      return "CheckBox";
    case zqAnnotRadioButton:
      return "RadioBtn";
    case zqAnnotTextField:
      return m_maxLength == kMultiLine ? "MultiText" : m_maxLength < 0 ? "CombText" : "SingleText";
    case zqAnnotSignature:
      return "Signature";
    case zqAnnotListBox:
      return "ListBox";
    case zqAnnotComboBox:
      return "ComboBox";
    default:
      return "Unknown";
  }
}

bool zqAnnot::GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t, bool textOnly) {
  if (textOnly) return true;
  std::string length;
  if (m_kind == zqAnnotTextField && m_maxLength != kMultiLine) {
    length = "  Mx:" + std::to_string(std::abs(int64_t{m_maxLength}));
  }
  zqDescribe(text, wide, "<%s> %s   ST:%s  T:%s%s   ID:%d   Z:%u,%u   %s\r\n",
             GetSerialNumberString().c_str(), Nickname(), SubTypeName(), static_cast<const char*>(m_fullName),
             length.c_str(), m_objectNumber, SizeZOrderList(false, false), SizeZOrderList(false, true),
             GetRectString().c_str());
  return true;
}

// Seen from a point inside, the corners lie all around: no two neighbouring quarters of the view are empty.
bool zqAnnot::ContainsPoint(const zqPoint& point) const {
  constexpr double kDegrees = 180 / 3.14159265358979323846;
  for (const auto& quad : m_quads) {
    const auto [left, right] = std::minmax({quad[0].x, quad[1].x, quad[2].x, quad[3].x});
    const auto [top, bottom] = std::minmax({quad[0].y, quad[1].y, quad[2].y, quad[3].y});
    // A markup can have a quadrilateral for each line of a long page.
    if (point.x < left || point.x > right || point.y < top || point.y > bottom) continue;
    std::array<int, 4> angles{};
    for (size_t i = 0; i < 4; ++i) {
      if (quad[i] == point) return true;
      const auto dy = static_cast<double>(int64_t{quad[i].y} - point.y);
      const auto dx = static_cast<double>(int64_t{quad[i].x} - point.x);
      angles[i] = static_cast<int>(std::atan2(dy, dx) * kDegrees);
    }
    const int least = *std::min_element(angles.begin(), angles.end());
    std::array<bool, 4> seen{};
    for (const int angle : angles) seen[static_cast<size_t>(std::min((angle - least) / 90, 3))] = true;
    if ((seen[0] || seen[1]) && (seen[1] || seen[2]) && (seen[2] || seen[3]) && (seen[3] || seen[0]))
      return true;
  }
  return false;
}
