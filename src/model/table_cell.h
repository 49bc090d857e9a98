#pragma once
#include <array>
#include <cstdint>

#include "model/container.h"

/// A row of a table.
class zqTableRow : public zqContainer {
 public:
  explicit zqTableRow(const char* tag = "TR", bool created = true);
  zqTableRow(const zqTableRow& other);
  zqTableRow& operator=(const zqTableRow& other) = default;

  const char* Nickname() const override { return "TableRow"; }
  bool AllowedKids(uint32_t typeMask) const override {
    return (typeMask & (zqTypeTextLine | zqAnyLeaf | zqTypeContainer | zqTypeTableCell | zqTypeArtifact)) !=
           0;
  }
  /// Its number among the rows of its table, -1 outside one.
  int32_t IndexInTable() const;
};

/// A cell of a table: its place on the grid, its borders, and whether it is a header.
///
/// Spans come from the document as they are and may be anything; the table's numbering takes those below 1
/// as 1.
class zqTableCell : public zqContainer, public zqAlignData {
 public:
  /// From the document's structure: the tag settles whether it is a header.
  zqTableCell(const char* tag, bool created);
  /// Made by the analysis: a data cell until the table decides.
  zqTableCell();
  zqTableCell(const zqTableCell& other);
  zqTableCell& operator=(const zqTableCell& other) = default;

  bool GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t level, bool textOnly) override;
  const char* Nickname() const override { return "TableCell"; }
  bool TagName(zqTmpStr<char>& text) const override;
  bool AllowedKids(uint32_t typeMask) const override {
    return (typeMask & (zqTypeTextLine | zqAnyLeaf | zqTypeContainer | zqTypeArtifact)) != 0;
  }

  /// Its number among the cells of its row, -1 outside one.
  int32_t IndexInRow() const;
  /// With the tag that belongs to it.
  void SetHeader(bool header);
  // Measured on the page unless the size is fixed.
  int32_t CellWidth();
  int32_t CellHeight();

  // The borders, by side; both the sides of the page and those of the writing direction name them.
  float BorderWidth(zqDirection side) const;
  void SetBorderWidth(zqDirection side, float width, bool modified);
  zqLineStyle BorderStyle(zqDirection side) const;
  void SetBorderStyle(zqDirection side, zqLineStyle style, bool modified);
  bool BorderColor(zqDirection side, zqColor& out) const;
  bool BorderColor(zqDirection side, uint8_t& r, uint8_t& g, uint8_t& b) const;
  void SetBorderColor(zqDirection side, bool set, uint8_t r, uint8_t g, uint8_t b, bool modified);
  void SetBorderColor(zqDirection side, const zqColor& color, bool modified);
  bool BorderWidthSame() const;
  bool BorderStyleSame() const;
  bool BorderColorSame() const;
  bool BackgroundColor(zqColor& out) const;
  bool BackgroundColor(uint8_t& r, uint8_t& g, uint8_t& b) const;
  void SetBackgroundColor(bool set, uint8_t r, uint8_t g, uint8_t b, bool modified);
  void SetBackgroundColor(const zqColor& color, bool modified);

  // For dumps; the border names append.
  static void GetColorString(zqTmpStr<char>& out, const zqColor& color);
  static void GetStyleString(zqTmpStr<char>& out, zqLineStyle style);
  static void GetWidthString(zqTmpStr<char>& out, float width);
  void BorderColorName(zqTmpStr<char>& out) const;
  void BorderStyleName(zqTmpStr<char>& out) const;
  void BorderWidthName(zqTmpStr<char>& out) const;

  struct Border {
    zqColor color;
    zqLineStyle style = zqLineNone;
    float width = 0;
  };

  bool m_typeFixed = false;  ///< header or not came with the tag
  bool m_header = false;
  bool m_widthFixed = false;
  bool m_heightFixed = false;
  int32_t m_width = 0;
  int32_t m_height = 0;
  int32_t m_rowSpan = 1;
  int32_t m_colSpan = 1;
  int32_t m_rowIndex = 0;
  int32_t m_colIndex = 0;
  std::array<Border, 4> m_borders;  ///< top, bottom, left, right
  zqColor m_background;
};
