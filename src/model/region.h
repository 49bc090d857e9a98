#pragma once
#include "model/container.h"

/// A block of the page: a column, a text flow, a framed area. "Find Regions" makes regions and "Order
/// Regions" puts them into reading order; they are never written, their kids go to the region's parent.
class zqRegion : public zqContainer {
 public:
  explicit zqRegion(bool created);
  zqRegion(const zqRegion& other);
  zqRegion& operator=(const zqRegion& other);

  bool GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t level, bool textOnly) override;
  const char* Nickname() const override { return "Region"; }
  bool AllowedKids(uint32_t typeMask) const override { return (typeMask & 0xC07FFFFC) != 0; }

  bool m_tableLike = false;   ///< looked like a table when it was found
  bool m_figureText = false;  ///< made from the text inside a figure, or its caption
  bool m_isStep = false;      ///< stands on a step of a flow chart, which is the heading of nothing
  bool m_atPicture = false;   ///< stands at one of several pictures side by side, and is no column of a table
};
