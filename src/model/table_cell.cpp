#include "model/table_cell.h"

#include <cmath>

#include "model/describe.h"

namespace {

/// The place of a side in the list of borders; -1 for none.
int32_t Slot(zqDirection side) {
  switch (side) {
    case zqDirTop:
    case zqDirBefore:
      return 0;
    case zqDirBottom:
    case zqDirAfter:
      return 1;
    case zqDirLeft:
    case zqDirStart:
      return 2;
    case zqDirRight:
    case zqDirEnd:
      return 3;
    default:
      return -1;
  }
}

template <class Borders>
auto* BorderAt(Borders& borders, zqDirection side) {
  const int32_t slot = Slot(side);
  return slot < 0 ? nullptr : &borders[static_cast<size_t>(slot)];
}

bool GetColor(const zqColor& color, zqColor& out) {
  uint8_t r, g, b;
  if (color.GetRGB(r, g, b))
    out.SetRGB(r, g, b);
  else
    out.SetInvalid();
  return color.IsSet();
}

/// Counts the kids of one kind up to this one.
int32_t IndexAmong(const zqCSO* parent, const zqCSO* object, zqCSOType type) {
  int32_t index = 0;
  for (const zqCSO* kid = parent ? parent->FirstKid() : nullptr; kid; kid = kid->Next()) {
    if (kid == object) return index;
    index += kid->m_type == type;
  }
  return -1;
}

/// One text for all four sides when they are the same, else each in turn.
template <class Side>
void AppendSides(zqTmpStr<char>& out, bool same, Side side) {
  zqTmpStr<char> text;
  side(text, 0);
  if (!same) out += "[";
  out += text;
  if (same) return;
  for (size_t i = 1; i < 4; ++i) {
    side(text, i);
    out += " ";
    out += text;
  }
  out += "]";
}

}  // namespace

zqTableRow::zqTableRow(const char* tag, bool created) : zqContainer(tag, zqTypeTableRow, created) {}

zqTableRow::zqTableRow(const zqTableRow& other) : zqTableRow("", false) { *this = other; }

int32_t zqTableRow::IndexInTable() const { return IndexAmong(GetMy(zqTypeTable), this, zqTypeTableRow); }

zqTableCell::zqTableCell(const char* tag, bool created)
    : zqContainer(tag, zqTypeTableCell, created), zqAlignData(zqAlignNone, zqAlignNone), m_typeFixed(true) {
  m_header = m_tag == "TH";
  m_tag = m_header ? "TH" : "TD";
  m_flags |= VylNodeKeepAlways;
}

zqTableCell::zqTableCell() : zqTableCell("TD", true) { m_typeFixed = false; }

zqTableCell::zqTableCell(const zqTableCell& other) : zqTableCell("", false) { *this = other; }

bool zqTableCell::TagName(zqTmpStr<char>& text) const {
  text = m_header ? "TH" : "TD";
  return true;
}

int32_t zqTableCell::IndexInRow() const { return IndexAmong(GetMy(zqTypeTableRow), this, zqTypeTableCell); }

void zqTableCell::SetHeader(bool header) {
  m_header = header;
  m_tag = header ? "TH" : "TD";
  SetModified(true);
}

int32_t zqTableCell::CellWidth() {
  if (!m_widthFixed) m_width = GetRect(zqPathVisible)->Width();
  return m_width;
}

int32_t zqTableCell::CellHeight() {
  if (!m_heightFixed) m_height = GetRect(zqPathVisible)->Height();
  return m_height;
}

// --- Borders and background

float zqTableCell::BorderWidth(zqDirection side) const {
  const Border* border = BorderAt(m_borders, side);
  return border ? border->width : 0;
}

void zqTableCell::SetBorderWidth(zqDirection side, float width, bool modified) {
  if (Border* border = BorderAt(m_borders, side)) border->width = width;
  SetModified(modified);
}

zqLineStyle zqTableCell::BorderStyle(zqDirection side) const {
  const Border* border = BorderAt(m_borders, side);
  return border ? border->style : zqLineNone;
}

void zqTableCell::SetBorderStyle(zqDirection side, zqLineStyle style, bool modified) {
  if (Border* border = BorderAt(m_borders, side)) border->style = style;
  SetModified(modified);
}

bool zqTableCell::BorderColor(zqDirection side, zqColor& out) const {
  const Border* border = BorderAt(m_borders, side);
  return GetColor(border ? border->color : zqColor(), out);
}

bool zqTableCell::BorderColor(zqDirection side, uint8_t& r, uint8_t& g, uint8_t& b) const {
  const Border* border = BorderAt(m_borders, side);
  return (border ? border->color : zqColor()).GetRGB(r, g, b);
}

void zqTableCell::SetBorderColor(zqDirection side, bool set, uint8_t r, uint8_t g, uint8_t b, bool modified) {
  if (Border* border = BorderAt(m_borders, side)) {
    if (set)
      border->color.SetRGB(r, g, b);
    else
      border->color.SetInvalid();
  }
  SetModified(modified);
}

void zqTableCell::SetBorderColor(zqDirection side, const zqColor& color, bool modified) {
  uint8_t r, g, b;
  const bool set = color.GetRGB(r, g, b);
  SetBorderColor(side, set, r, g, b, modified);
}

bool zqTableCell::BorderWidthSame() const {
  return m_borders[1].width == m_borders[0].width && m_borders[2].width == m_borders[0].width &&
         m_borders[3].width == m_borders[0].width;
}

bool zqTableCell::BorderStyleSame() const {
  return m_borders[1].style == m_borders[0].style && m_borders[2].style == m_borders[0].style &&
         m_borders[3].style == m_borders[0].style;
}

bool zqTableCell::BorderColorSame() const {
  return m_borders[1].color == m_borders[0].color && m_borders[2].color == m_borders[0].color &&
         m_borders[3].color == m_borders[0].color;
}

bool zqTableCell::BackgroundColor(zqColor& out) const { return GetColor(m_background, out); }

bool zqTableCell::BackgroundColor(uint8_t& r, uint8_t& g, uint8_t& b) const {
  return m_background.GetRGB(r, g, b);
}

void zqTableCell::SetBackgroundColor(bool set, uint8_t r, uint8_t g, uint8_t b, bool modified) {
  if (set)
    m_background.SetRGB(r, g, b);
  else
    m_background.SetInvalid();
  SetModified(modified);
}

void zqTableCell::SetBackgroundColor(const zqColor& color, bool modified) {
  uint8_t r, g, b;
  const bool set = color.GetRGB(r, g, b);
  SetBackgroundColor(set, r, g, b, modified);
}

// --- Descriptions

void zqTableCell::GetColorString(zqTmpStr<char>& out, const zqColor& color) {
  uint8_t r, g, b;
  out = color.GetRGB(r, g, b) ? GetColorCode(r, g, b).c_str() : "<none>";
}

void zqTableCell::GetStyleString(zqTmpStr<char>& out, zqLineStyle style) {
  static constexpr const char* kNames[] = {"none",   "dotted", "dashed", "solid", "double",
                                           "hidden", "groove", "ridge",  "inset", "outset"};
  out = style >= zqLineNone && style <= zqLineOutset ? kNames[style] : "<unknown>";
}

void zqTableCell::GetWidthString(zqTmpStr<char>& out, float width) {
  const int32_t tenths = zqClampCoord(std::floor(double{width} * 10 + 0.5));
  out = ((tenths < 0 ? "-" : "") + std::to_string(std::abs(tenths / 10)) + "." +
         std::to_string(std::abs(tenths % 10)))
            .c_str();
}

void zqTableCell::BorderColorName(zqTmpStr<char>& out) const {
  AppendSides(out, BorderColorSame(),
              [this](auto& text, size_t i) { GetColorString(text, m_borders[i].color); });
}

void zqTableCell::BorderStyleName(zqTmpStr<char>& out) const {
  AppendSides(out, BorderStyleSame(),
              [this](auto& text, size_t i) { GetStyleString(text, m_borders[i].style); });
}

void zqTableCell::BorderWidthName(zqTmpStr<char>& out) const {
  AppendSides(out, BorderWidthSame(),
              [this](auto& text, size_t i) { GetWidthString(text, m_borders[i].width); });
}

bool zqTableCell::GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t, bool textOnly) {
  if (textOnly) return true;
  zqTmpStr<char> vertical, horizontal, colors, styles, widths, background;
  VertAlignName(vertical, zqAlignOwn);
  HorzAlignName(horizontal, zqAlignOwn);
  BorderColorName(colors);
  BorderStyleName(styles);
  BorderWidthName(widths);
  GetColorString(background, m_background);
  const auto cstr = [](const zqTmpStr<char>& name) { return static_cast<const char*>(name); };
  zqDescribe(text, wide,
             "<%s> %s (%s)   Cf:%d   RI:%d NR:%d H(%c):%d CI:%d NC:%d W(%c):%d\r\n"
             "%24sVA:%s  HA:%s  BC:%s  BS:%s  BW:%s\r\n"
             "%24sBkgdC:%s  %s\r\n",
             GetSerialNumberString().c_str(), Nickname(), m_header ? "header" : "data",
             GetConfidence(false, zqTypeOwn), m_rowIndex, m_rowSpan, m_heightFixed ? 'a' : 'e', CellHeight(),
             m_colIndex, m_colSpan, m_widthFixed ? 'a' : 'e', CellWidth(), "", cstr(vertical),
             cstr(horizontal), cstr(colors), cstr(styles), cstr(widths), "", cstr(background),
             GetRectString().c_str());
  return true;
}
