#pragma once
#include <string>

#include "model/container.h"

/// A block that is not text, with a layout of its own: a figure or a table.
class zqDiagram : public zqContainer, public zqPlacementData {
 public:
  zqDiagram(const char* tag, zqCSOType type, bool created);

  bool GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t level, bool textOnly) override;
  bool GetDocString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t width, bool textOnly) override;

  // How far the diagram may move in the text. A new diagram has no range.
  bool GetPlacementRange(zqPlaceRange& from, zqCSO*& fromAnchor, zqPlaceRange& to, zqCSO*& toAnchor) const;
  bool IsPlacementRangeValid() const { return m_rangeFrom != zqRangeNone; }
  bool IsPlacementRangeAny() const { return m_rangeFrom == zqRangeAny && m_rangeTo == zqRangeAny; }
  bool IsPlacementRangeFixed() const { return m_rangeFrom == zqRangeFixed && m_rangeTo == zqRangeFixed; }
  /// An end "before" or "after" needs an anchor on the diagram's page, the first not after the second. The
  /// anchors must outlive the range.
  bool SetPlacementRange(zqPlaceRange from, zqCSO* fromAnchor, zqPlaceRange to, zqCSO* toAnchor);
  const char* GetPlacementRangeString() const { return m_rangeText.c_str(); }

  int32_t m_dgmDataIndex = 0;  ///< number of its record in "DiagramData", 0 none

 protected:
  /// The object's line in a dump; grid is what a table adds to it.
  void DescribeLayout(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, const char* grid);

 private:
  zqPlaceRange m_rangeFrom = zqRangeNone;
  zqPlaceRange m_rangeTo = zqRangeNone;
  zqCSO* m_fromAnchor = nullptr;
  zqCSO* m_toAnchor = nullptr;
  std::string m_rangeText = "<undefined>";
};

/// A picture made of any drawings, with the text that belongs into it. Region finding gathers it.
class zqFigure : public zqDiagram {
 public:
  explicit zqFigure(const char* tag = "Figure", bool created = true);
  const char* Nickname() const override { return "Figure"; }
  bool AllowedKids(uint32_t typeMask) const override {
    return (typeMask & (zqTypeTextLine | zqAnyLeaf | zqTypeContainer)) != 0;
  }

  bool m_initialCapital = false;  ///< holds the large first letter of a text
};
