/*
 * Turns an indented text into a tree of page objects and such a tree back into text. Two tables
 * serve both ways: kKinds says which word makes which object, and Attributes() how each property
 * is written and read. Reader goes through the text line by line, builds the tree and sets
 * properties, and only then works out the places, since a parent's may depend on its kids.
 * PrintPage leaves out what the reader would fill in itself, so the output stays short. TestPage
 * puts a session, a window and a small host around all this, and takes them down in the opposite
 * order.
 */
#include "tests/model/page_text.h"

#include <strings.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <functional>
#include <optional>
#include <unordered_map>
#include <vector>

#include "host/core.h"
#include "host/objects.h"
#include "model/annot.h"
#include "model/artifact.h"
#include "model/compressed.h"
#include "model/diagram.h"
#include "model/form_containers.h"
#include "model/form_xobj.h"
#include "model/graphic.h"
#include "model/image.h"
#include "model/object.h"
#include "model/page.h"
#include "model/paragraph.h"
#include "model/region.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/text_line.h"
#include "model/text_run.h"
#include "run/session.h"

namespace {

// --- Kinds

template <class T, auto... Arguments>
std::unique_ptr<zqCSO> Make(const char* = nullptr) {
  // The tag is ignored here; the parameter is there so that the function fits Kind::make.
  return std::make_unique<T>(Arguments..., false);
}
template <class T>
std::unique_ptr<zqCSO> MakeTagged(const char* tag) {
  return std::make_unique<T>(tag, false);
}

struct Kind {
  const char* name;
  zqCSOType type;
  // Gets the tag of the same entry, which is null for the kinds that have none.
  std::unique_ptr<zqCSO> (*make)(const char* tag);
  const char* tag = nullptr;  ///< of a new container
};

// The tags are also what the "tag" attribute compares with, so a region has one here although its
// maker doesn't use it. A new container kind needs an entry with a tag for that.
constexpr Kind kKinds[] = {
    {"Doc", zqTypeDocument, Make<zqDoc>},
    {"Page", zqTypePage, Make<zqPage>},
    {"TextLine", zqTypeTextLine, Make<zqTextLine>},
    {"TextRun", zqTypeTextRun, Make<zqTextRun>},
    {"Graphic", zqTypeGraphic, Make<zqGraphic, zqTypeGraphic>},
    {"HorzLine", zqTypeHorizontalLine, Make<zqGraphicLine, zqTypeHorizontalLine>},
    {"VertLine", zqTypeVerticalLine, Make<zqGraphicLine, zqTypeVerticalLine>},
    {"GraphicLine", zqTypeGraphicLine, Make<zqGraphicLine, zqTypeGraphicLine>},
    {"GraphicRect", zqTypeRect, Make<zqGraphicRect, zqTypeRect>},
    {"Parallelogram", zqTypeParallelogram, Make<zqGraphicRect, zqTypeParallelogram>},
    {"Image", zqTypeImage, Make<zqImage>},
    {"FormXObj", zqTypeFormXObj, Make<zqFormXObj>},
    {"CompressedGraphic", zqTypeCompressed, Make<zqCmprCSO>},
    {"Annot", zqTypeAnnot, Make<zqAnnot>},
    {"Object", zqTypeOther, Make<zqObject>},
    {"Container", zqTypeContainer,
     [](const char* tag) -> std::unique_ptr<zqCSO> {
       return std::make_unique<zqContainer>(tag, zqTypeContainer, false);
     },
     "Div"},
    {"Paragraph", zqTypeParagraph, MakeTagged<zqParagraph>, "P"},
    {"Figure", zqTypeFigure, MakeTagged<zqFigure>, "Figure"},
    {"Table", zqTypeTable, MakeTagged<zqTable>, "Table"},
    {"TableRow", zqTypeTableRow, MakeTagged<zqTableRow>, "TR"},
    {"TableCell", zqTypeTableCell, MakeTagged<zqTableCell>, "TD"},
    {"Artifact", zqTypeArtifact, MakeTagged<zqArtifact>, "Artifact"},
    {"Region", zqTypeRegion, Make<zqRegion>, "Region"},
    {"ID", zqTypeID, MakeTagged<zqID>, "ID"},
    {"Name", zqTypeName, MakeTagged<zqName>, "Name"},
    {"Instructions", zqTypeInstruction, MakeTagged<zqInstruction>, "Instruction"},
    {"Field", zqTypeField, MakeTagged<zqField>, "Field"},
    {"FieldGroup", zqTypeFieldGroup, MakeTagged<zqFieldGroup>, "FieldGroup"},
    {"Section", zqTypeSection, MakeTagged<zqSection>, "Section"},
};

// Finds the entry whatever the case of the name; null means that there is no such kind.
const Kind* FindKind(const std::string& name) {
  const auto* found = std::find_if(std::begin(kKinds), std::end(kKinds), [&](const Kind& kind) {
    return strcasecmp(kind.name, name.c_str()) == 0;
  });
  return found != std::end(kKinds) ? found : nullptr;
}

// --- Values

/// Numbers, marks, words and colours to text and back. An empty text stands for nothing to tell.
template <class V>
std::string ToText(const V& value) {
  // Numbers are written in the shortest form that reads back as the same value, so 0.4f gives 0.4,
  // and 64 characters are plenty for that.
  char buffer[64];
  return {buffer, std::to_chars(buffer, buffer + sizeof buffer, value).ptr};
}
template <class V>
bool FromText(const std::string& text, V& value) {
  const char* end = text.data() + text.size();
  const auto result = std::from_chars(text.data(), end, value);
  // The whole text has to be used up: "12a" and an empty text are refused, and so is a number too
  // large for the type.
  return result.ec == std::errc() && result.ptr == end;
}

template <>
std::string ToText(const bool& value) {
  return value ? "1" : "0";
}
template <>
bool FromText(const std::string& text, bool& value) {
  // Takes just "1" and "0"; anything else is refused and leaves false behind.
  value = text == "1";
  return value || text == "0";
}

template <>
std::string ToText(const zqTmpStr<char>& value) {
  return std::string(value, static_cast<size_t>(value.length()));
}
template <>
bool FromText(const std::string& text, zqTmpStr<char>& value) {
  value = text.c_str();
  return true;
}

template <>
std::string ToText(const zqTmpStr<wchar_t>& value) {
  zqTmpStr<char> text;
  UnicodeToUTF8Str(value, text);
  return ToText(text);
}
template <>
bool FromText(const std::string& text, zqTmpStr<wchar_t>& value) {
  zqTmpStr<char> narrow(text.c_str());
  UTF8ToUnicodeStr(narrow, value);
  // A text that isn't empty but turns into no characters at all could not be converted.
  return text.empty() || value.length() > 0;
}

template <>
std::string ToText(const std::vector<int32_t>& values) {
  std::string text;
  // The comma goes before each number but the first. This works because a number never has an
  // empty text.
  for (const int32_t value : values) text += (text.empty() ? "" : ",") + ToText(value);
  return text;
}
template <>
bool FromText(const std::string& text, std::vector<int32_t>& values) {
  values.clear();
  // "1,20" gives the parts "1" and "20". An empty text gives an empty list, while an empty part
  // between two commas is no number and ends the reading.
  for (size_t at = 0; at < text.size();) {
    const size_t end = std::min(text.find(',', at), text.size());
    if (!FromText(text.substr(at, end - at), values.emplace_back())) return false;
    at = end + 1;
  }
  return true;
}

constexpr struct {
  const char* name;
  uint8_t r, g, b;
} kColors[] = {{"red", 255, 0, 0}, {"green", 0, 255, 0}, {"blue", 0, 0, 255}, {"yellow", 255, 255, 0}};

template <>
std::string ToText(const zqColor& color) {
  uint8_t r = 0, g = 0, b = 0;
  // A colour that is not set has no RGB values, and "none" is read back as such a colour.
  if (!color.GetRGB(r, g, b)) return "none";
  zqColor gray;
  gray.SetGray(r);
  // Only a colour equal to the one SetGray makes is written as a gray. Others go on to the names
  // and then to the hexadecimal form.
  if (color == gray) return r == 0 ? "black" : r == 255 ? "white" : "gray" + std::to_string(r);
  for (const auto& known : kColors) {
    if (r == known.r && g == known.g && b == known.b) return known.name;
  }
  // Room for the sign, six digits and the closing zero.
  char text[8];
  std::snprintf(text, sizeof text, "#%02X%02X%02X", r, g, b);
  return text;
}
template <>
bool FromText(const std::string& text, zqColor& color) {
  for (const auto& known : kColors) {
    if (text != known.name) continue;
    color.SetRGB(known.r, known.g, known.b);
    return true;
  }
  uint8_t gray = 0;
  unsigned rgb = 0;
  if (text == "none") {
    color.SetInvalid();
  } else if (text == "black" || text == "white") {
    color.SetGray(text == "white" ? 255 : 0);
  } else if (text.compare(0, 4, "gray") == 0 && FromText(text.substr(4), gray)) {
    // The number has to fit into a byte: "gray128" is a gray, "gray300" is refused.
    color.SetGray(gray);
  } else if (text.size() == 7 && text[0] == '#' &&
             std::from_chars(text.data() + 1, text.data() + 7, rgb, 16).ptr == text.data() + 7) {
    // "#FF8000" is read as one number and taken apart again into 255, 128 and 0.
    color.SetRGB(static_cast<uint8_t>(rgb >> 16), static_cast<uint8_t>(rgb >> 8), static_cast<uint8_t>(rgb));
  } else {
    return false;
  }
  return true;
}

// --- Attributes

struct Attribute {
  // The word before the equals sign. Several entries may share a key, such as "kind", as long as
  // their types differ.
  std::string key;
  uint32_t types;                          ///< the kinds that have it
  std::function<std::string(zqCSO&)> get;  ///< empty when there is nothing to tell
  // Answers false when the text is no good, on which the reader gives up with a message.
  std::function<bool(zqCSO&, const std::string&)> set;
  bool mark = false;  ///< stands without a value
};

/// A member of class T, or of a base of it; nothing to tell when it has its standard value.
template <class T, class C, class V>
Attribute Member(const char* key, uint32_t types, V C::*member, std::type_identity_t<V> standard) {
  return {key, types,
          [=](zqCSO& o) {
            const V& value = static_cast<T&>(o).*member;
            return value == standard ? std::string() : ToText(value);
          },
          [=](zqCSO& o, const std::string& text) { return FromText(text, static_cast<T&>(o).*member); },
          std::is_same_v<V, bool>};
}

/// The same for an enum, whose values from 0 on have these names.
template <class T, class C, class V>
Attribute Choice(const char* key, uint32_t types, V C::*member, V standard, std::vector<const char*> names) {
  return {key, types,
          [=](zqCSO& o) {
            const V value = static_cast<T&>(o).*member;
            if (value == standard) return std::string();
            const auto i = static_cast<size_t>(value);
            // A value for which there is no name is shown as a number, so that it isn't lost from
            // the output.
            return i < names.size() ? names[i] : std::to_string(static_cast<int64_t>(value));
          },
          [=](zqCSO& o, const std::string& text) {
            const auto found = std::find_if(names.begin(), names.end(), [&](const char* name) {
              return strcasecmp(name, text.c_str()) == 0;
            });
            if (found == names.end()) return false;
            static_cast<T&>(o).*member = static_cast<V>(found - names.begin());
            return true;
          }};
}

// A text that a container keeps under one of its direct keys. Writing goes through EditDirectKey,
// whose result is filled in place.
Attribute Key(const char* name, zqDirectKey key) {
  return {name, zqAnyContainer,
          [=](zqCSO& o) { return ToText(static_cast<zqContainer&>(o).GetDirectKey(key)); },
          [=](zqCSO& o, const std::string& text) {
            return FromText(text, static_cast<zqContainer&>(o).EditDirectKey(key));
          }};
}

// No font is told when there is no session or when the cache doesn't know the number of the font.
std::string GetFont(zqCSO& object) {
  const auto& run = static_cast<zqTextRun&>(object);
  const auto* font =
      object.m_session != nullptr ? object.m_session->m_doc.CheckFontCache(run.m_fontId) : nullptr;
  return font != nullptr ? run.Font() : "";
}

/// Names tell what readers of fonts ask for: "Bold", "Italic" and "Mono" in them mean what they say.
bool SetFont(zqCSO& object, const std::string& name) {
  if (object.m_session == nullptr) return false;
  zqDocSession& fonts = object.m_session->m_doc;
  auto& run = static_cast<zqTextRun&>(object);
  const HostAtom atom = HostAtomFromString(name.c_str());
  // Counts with the member itself, from 1 on. If the font is known, the loop stops at its number;
  // if not, the number ends up one past the last, which the next test notices.
  for (run.m_fontId = 1; run.m_fontId <= fonts.FontCount(); ++run.m_fontId) {
    if (fonts.CheckFontCache(run.m_fontId)->host.name == atom) break;
  }
  if (run.m_fontId > fonts.FontCount()) {
    // An unknown name gets a new font with fixed measures. "X-BoldItalic", for example, gets a
    // slant of -12 and stems of 140 instead of 80.
    zqFontAttrsStruct font;
    font.host.name = atom;
    font.host.left = -100, font.host.right = 1000, font.host.top = 900, font.host.bottom = -200;
    font.host.capHeight = 700, font.host.ascent = 800, font.host.descent = -200;
    if (name.find("Italic") != name.npos) font.host.flags |= kHostFontItalic, font.host.italicAngle = -12;
    if (name.find("Mono") != name.npos) font.host.flags |= kHostFontFixedPitch;
    font.host.stemWidth = name.find("Bold") != name.npos ? 140 : 80;
    run.m_fontId = fonts.AddToFontCache(&font);
  }
  // Read back from the cache for old and new fonts alike, as the run repeats the index and the
  // fixed pitch of its font.
  const zqFontAttrsStruct& font = *fonts.CheckFontCache(run.m_fontId);
  run.m_fontIndex = font.effectiveIndex;
  run.m_fixedPitch = (font.host.flags & kHostFontFixedPitch) != 0;
  return true;
}

constexpr uint32_t kAligned = zqTypeParagraph | zqTypeTableCell;
constexpr uint32_t kPlaced = zqTypeParagraph | zqAnyDiagram;
// Angles are written in degrees and kept in radians.
constexpr double kDegree = 3.14159265358979323846 / 180;

/// A member of the layout record.
template <class Data, class C, class V>
Attribute Layout(const char* key, uint32_t types, Data* (*dataOf)(zqCSO*), V C::*member) {
  return {key, types,
          [=](zqCSO& o) {
            const V value = dataOf(&o)->*member;
            return value == V() ? std::string() : ToText(value);
          },
          [=](zqCSO& o, const std::string& text) { return FromText(text, dataOf(&o)->*member); }};
}

Attribute Align(const char* key, zqAlign zqAlignData::*member) {
  // In the order of the enum, as the position is stored as its value and used to look up the name.
  // Position 0, "none", is not printed.
  static const std::vector<std::string> names = {"none",  "before", "middle", "after",
                                                 "start", "center", "end",    "justify"};
  return {key, kAligned,
          [=](zqCSO& o) {
            const auto align = static_cast<size_t>(AlignDataOf(&o)->*member);
            return align == 0 || align >= names.size() ? std::string() : names[align];
          },
          [=](zqCSO& o, const std::string& text) {
            const auto found = std::find(names.begin(), names.end(), text);
            AlignDataOf(&o)->*member = static_cast<zqAlign>(found - names.begin());
            return found != names.end();
          }};
}

Attribute Dash() {
  Attribute dash = Choice<zqGraphic>("dash", zqAnyPath, &zqGraphic::m_dashStyle, zqLineSolid,
                                     {"none", "dotted", "dashed", "solid"});
  // Wraps the getter that Choice made: a path without a stroke has no dash to tell. The old getter
  // is moved into a copy of its own, as it is about to be replaced.
  dash.get = [get = dash.get](zqCSO& o) {
    return static_cast<zqGraphic&>(o).m_stroked ? get(o) : std::string();
  };
  return dash;
}

// The direction that a run gets from its glyphs alone. SetText sets it and the "mode" attribute
// leaves it out, so both have to ask here.
zqWritingMode StandardMode(zqCSO& object) {
  if (!object.IsOfType(zqTypeTextRun)) return zqWriteUnknown;
  return object.HasGlyphType(zqGlyphRightToLeft) ? zqWriteRlTb : zqWriteLrTb;
}

/// Layers are known by number; the page's window needs something to tell them apart.
Attribute Layer(const char* key, bool on) {
  return {key, zqAllTypes,
          [=](zqCSO& o) {
            const bool isOn = o.m_window == nullptr || o.m_window->GetOCOn(o.m_ocId);
            return o.m_ocId == 0 || isOn != on ? std::string() : ToText(o.m_ocId);
          },
          [=](zqCSO& o, const std::string& text) {
            uint32_t layer = 0;
            // The object must hang in a tree with a window already, which is why the reader places
            // it before it reads its attributes. The limit keeps a slip of the pen from making
            // layers by the million.
            if (!FromText(text, layer) || layer > 1000 || o.m_window == nullptr) return false;
            // The window hands out its numbers in order, so the layers below are made known first,
            // as visible ones. For layer=3 that means 1, 2 and then 3.
            for (uintptr_t i = 1; i <= layer; ++i)
              o.m_window->GetOptionalContentID(reinterpret_cast<HostOCMD>(i), on || i < layer);
            o.m_ocId = layer;
            o.m_ocOn = on;
            // A layer that the window already holds in the other state is refused, since one page
            // can't have it both on and off.
            return o.m_window->GetOCOn(layer) == on;
          }};
}

// Built at the first call and shared from then on. The order of the entries is the order in which
// properties are printed, so moving one changes the texts that tests expect.
const std::vector<Attribute>& Attributes() {
  constexpr uint32_t run = zqTypeTextRun, cell = zqTypeTableCell, annot = zqTypeAnnot, image = zqTypeImage;
  static const std::vector<Attribute> all = {
      // Every object
      Layer("layer", true),
      Layer("layeroff", false),
      {"clip", zqAnyLeaf, [](zqCSO& o) { return o.m_clipIndex == 0 ? std::string() : ToText(o.m_clipIndex); },
       [](zqCSO& o, const std::string& text) { return FromText(text, o.m_clipIndex); }},
      {"mode", zqAllTypes,
       [](zqCSO& o) {
         const zqWritingMode mode = o.m_writingMode;
         // Three cases go without saying: no direction, the one that follows from the glyphs, and
         // left to right for anything but a run.
         const bool plain = mode == zqWriteUnknown || mode == StandardMode(o) ||
                            (mode == zqWriteLrTb && !o.IsOfType(zqTypeTextRun));
         return plain ? std::string() : std::string(o.WrModeStr());
       },
       [](zqCSO& o, const std::string& text) {
         // Tries the modes one after another on the object itself and compares what it calls them,
         // so the names needn't be repeated here.
         for (int mode = zqWriteLrTb; mode <= zqWriteMixed; ++mode) {
           o.m_writingMode = static_cast<zqWritingMode>(mode);
           if (strcasecmp(o.WrModeStr(), text.c_str()) == 0) return true;
         }
         return false;
       }},
      // Leaves
      {"fill", zqAnyLeaf,
       [](zqCSO& o) {
         const std::string text = ToText(o.m_fillColor);
         // The colour that goes without saying is black for text, which SetText sets, and none for
         // the other leaves.
         return text == (o.IsOfType(zqTypeTextRun) ? "black" : "none") ? std::string() : text;
       },
       [](zqCSO& o, const std::string& text) { return FromText(text, o.m_fillColor); }},
      Member<zqCSO>("stroke", zqAnyLeaf, &zqCSO::m_strokeColor, zqColor()),
      // Text runs
      {"size", run,
       [](zqCSO& o) {
         const float size = static_cast<zqTextRun&>(o).m_vSize;
         // SetText starts each run at 12, so that size is not printed.
         return size == 12 ? std::string() : ToText(size);
       },
       [](zqCSO& o, const std::string& text) {
         auto& r = static_cast<zqTextRun&>(o);
         const bool known = FromText(text, r.m_vSize);
         // Both sizes and both scales follow the one number, so a run read from text is never
         // stretched.
         r.m_hSize = r.m_hScale = r.m_vScale = r.m_vSize;
         return known;
       }},
      {"font", run, GetFont, SetFont},
      {"angle", run,
       [](zqCSO& o) {
         // Rounded to whole degrees, so that 90, which was stored as a float in radians, is
         // printed as 90 again.
         const auto angle = static_cast<int32_t>(std::lround(static_cast<zqTextRun&>(o).m_angle / kDegree));
         return angle == 0 ? std::string() : ToText(angle);
       },
       [](zqCSO& o, const std::string& text) {
         int32_t angle = 0;
         const bool known = FromText(text, angle);
         auto& r = static_cast<zqTextRun&>(o);
         r.m_angle = r.m_angleSum = static_cast<float>(angle * kDegree);
         return known;
       }},
      {"hidden", run | annot,
       [](zqCSO& o) {
         // Annotations have a mark of their own for this; a run is hidden when it isn't visible.
         const bool hidden = o.IsOfType(zqTypeAnnot) ? static_cast<zqAnnot&>(o).m_hidden : !o.IsVisible();
         return std::string(hidden ? "1" : "");
       },
       [](zqCSO& o, const std::string&) {
         if (o.IsOfType(zqTypeAnnot)) return static_cast<zqAnnot&>(o).m_hidden = true;
         static_cast<zqTextRun&>(o).m_visible = false;
         return true;
       },
       true},
      Member<zqTextRun>("recognised", run, &zqTextRun::m_recognised, false),
      Member<zqTextRun>("shift", run, &zqTextRun::m_baselineShift, 0),
      Choice<zqTextRun>("decoration", run, &zqTextRun::m_decoration, zqDecorNone,
                        {"none", "Underline", "Overline", "LineThrough"}),
      Member<zqTextRun>("charspacing", run, &zqTextRun::m_charSpacing, 0),
      Member<zqTextRun>("wordspacing", run, &zqTextRun::m_wordSpacing, 0),
      Member<zqTextRun>("dropcharspacing", run, &zqTextRun::m_modCharSpacing, false),
      Member<zqTextRun>("dropwordspacing", run, &zqTextRun::m_modWordSpacing, false),
      Member<zqTextRun>("addspace", run, &zqTextRun::m_appendSpace, false),
      Member<zqTextRun>("reversed", run, &zqTextRun::m_reversedChars, false),
      Member<zqTextRun>("addtab", run, &zqTextRun::m_appendTab, false),
      Member<zqTextRun>("addslash", run, &zqTextRun::m_appendSlash, false),
      Member<zqTextRun>("gapbehind", run, &zqTextRun::m_appendGap, false),
      Member<zqTextRun>("gapbefore", run, &zqTextRun::m_prependGap, false),
      Member<zqTextRun>("addlinefeed", run, &zqTextRun::m_appendLineFeed, false),
      Member<zqTextRun>("softhyphen", run, &zqTextRun::m_softHyphen, false),
      // Paths
      Member<zqGraphic>("linewidth", zqAnyPath, &zqGraphic::m_lineWidth, 0),
      Dash(),
      Member<zqGraphic>("evenodd", zqAnyPath, &zqGraphic::m_evenOdd, false),
      Member<zqGraphic>("seethrough", zqAnyPath, &zqGraphic::m_transparent, false),
      Member<zqGraphic>("path", zqTypeGraphic | zqTypeGraphicLine | zqTypeParallelogram, &zqGraphic::m_data,
                        {}),
      // Images and other leaves
      Member<zqImage>("transparent", image, &zqImage::m_transparent, false),
      Member<zqImage>("mask", image, &zqImage::m_mask, false),
      Member<zqImage>("external", image, &zqImage::m_external, false),
      Member<zqImage>("shading", image, &zqImage::m_shading, false),
      Member<zqFormXObj>("shading", zqTypeFormXObj, &zqFormXObj::m_shading, false),
      {"formula", zqTypeFormXObj,
       [](zqCSO& o) { return ToText(zqTmpStr<wchar_t>(static_cast<zqFormXObj&>(o).m_formula.c_str())); },
       [](zqCSO& o, const std::string& text) {
         zqTmpStr<wchar_t> formula;
         const bool good = FromText(text, formula);
         static_cast<zqFormXObj&>(o).m_formula = formula;
         return good;
       }},
      Choice<zqObject>("kind", zqTypeOther, &zqObject::m_kind, zqObjectUnknown,
                       {"none", "path", "xgroup", "group", "OBJR", "MCR", "MP", "PS"}),
      Choice<zqAnnot>("kind", annot, &zqAnnot::m_kind, zqAnnotUnknown,
                      {"Underline", "StrikeOut", "Link", "Note", "Text", "Caret", "Circle", "PushBtn",
                       "CheckBox", "RadioBtn", "TextField", "Signature", "ListBox", "ComboBox"}),
      Member<zqAnnot>("maxlength", annot, &zqAnnot::m_maxLength, 0),
      Member<zqAnnot>("group", annot, &zqAnnot::m_fieldGroup, 0),
      Member<zqAnnot>("name", annot, &zqAnnot::m_fullName, zqTmpStr<char>()),
      Member<zqAnnot>("number", annot, &zqAnnot::m_objectNumber, 0),
      {"desc", annot, [](zqCSO& o) { return ToText(static_cast<zqAnnot&>(o).m_shortDesc->text); },
       [](zqCSO& o, const std::string& text) {
         return FromText(text, static_cast<zqAnnot&>(o).m_shortDesc->text);
       }},
      // Containers
      {"tag", zqAnyContainer & ~uint32_t{zqTypeParagraph},
       [](zqCSO& o) {
         // The result isn't compared with the end of the table, so each type that has this
         // attribute must have its entry there. Paragraphs are left out because they tell their
         // kind by "type".
         const auto kind = std::find_if(std::begin(kKinds), std::end(kKinds),
                                        [&](const Kind& k) { return k.type == o.m_type; });
         const std::string tag = static_cast<zqContainer&>(o).GetTag();
         return tag == kind->tag ? std::string() : tag;
       },
       [](zqCSO& o, const std::string& text) { return FromText(text, static_cast<zqContainer&>(o).m_tag); }},
      {"conf", zqAnyContainer,
       [](zqCSO& o) {
         const zqConfidence* own = static_cast<zqContainer&>(o).GetConfElem(zqTypeOwn);
         // Neither a missing confidence nor a full one of 100 is worth printing.
         return own == nullptr || own->value == 100 ? std::string() : ToText(own->value);
       },
       [](zqCSO& o, const std::string& text) {
         uint16_t value = 0;
         const bool known = FromText(text, value);
         static_cast<zqContainer&>(o).SetConfidence(value, "page");
         return known;
       }},
      Member<zqContainer>("form", zqAnyContainer, &zqContainer::m_formConfidence, 0),
      Member<zqContainer>("area", zqAnyContainer, &zqContainer::m_area, 0),
      Key("title", zqKeyTitle),
      Key("actual", zqKeyActualText),
      Key("alt", zqKeyAlternateText),
      Key("lang", zqKeyLanguage),
      Key("expansion", zqKeyExpansion),
      // Paragraphs, figures, tables
      {"type", zqTypeParagraph,
       [](zqCSO& o) {
         zqTmpStr<char> name;
         static_cast<zqParagraph&>(o).TypeName(name, zqTextOwn);
         // "P" is the plain paragraph, which is printed without a type.
         return name == "P" ? std::string() : ToText(name);
       },
       [](zqCSO& o, const std::string& text) {
         static_cast<zqParagraph&>(o).SetType(zqTmpStr<char>(text.c_str()), false);
         return true;
       }},
      Align("align", &zqAlignData::m_horzAlign),
      Align("valign", &zqAlignData::m_vertAlign),
      Layout("leftmargin", kPlaced, &MarginDataOf, &zqMarginData::m_leftMargin),
      Layout("rightmargin", kPlaced, &MarginDataOf, &zqMarginData::m_rightMargin),
      Layout("before", kPlaced, &SpaceDataOf, &zqSpaceData::m_spaceBefore),
      Layout("after", kPlaced, &SpaceDataOf, &zqSpaceData::m_spaceAfter),
      Layout("indent", zqTypeParagraph, &LayoutDataOf, &zqLayoutData::m_indent),
      Layout("leading", zqTypeParagraph, &LayoutDataOf, &zqLayoutData::m_leading),
      Member<zqParagraph>("listitem", zqTypeParagraph, &zqParagraph::m_isListItem, false),
      Member<zqParagraph>("done", zqTypeParagraph, &zqParagraph::m_lastLineDone, false),
      Choice<zqDiagram>("inlinealign", zqAnyDiagram, &zqAlignData::m_horzAlign, zqAlignNone,
                        {"none", "before", "middle", "after", "start", "center", "end"}),
      Choice<zqDiagram>("placement", zqAnyDiagram, &zqPlacementData::m_placement, zqPlaceNone,
                        {"none", "block", "inline", "before", "after", "start", "end"}),
      Member<zqFigure>("initial", zqTypeFigure, &zqFigure::m_initialCapital, false),
      Member<zqTableCell>("header", cell, &zqTableCell::m_header, false),
      Member<zqTableCell>("rowspan", cell, &zqTableCell::m_rowSpan, 1),
      Member<zqTableCell>("colspan", cell, &zqTableCell::m_colSpan, 1),
      // Regions and artifacts
      Member<zqRegion>("tablelike", zqTypeRegion, &zqRegion::m_tableLike, false),
      Member<zqRegion>("figuretext", zqTypeRegion, &zqRegion::m_figureText, false),
      Member<zqRegion>("step", zqTypeRegion, &zqRegion::m_isStep, false),
      Choice<zqArtifact>("kind", zqTypeArtifact, &zqArtifact::m_kind, zqArtNone,
                         {"none", "Pagination", "Layout", "Print", "Background"}),
      Member<zqArtifact>("edges", zqTypeArtifact, &zqArtifact::m_edges, 0),
  };
  return all;
}

// The first entry counts whose key and type both fit. The type matters, as "kind" means something
// else for an annotation than for an artifact. Null tells the caller that this object has no such
// property.
const Attribute* FindAttribute(const std::string& key, zqCSOType type) {
  for (const Attribute& attribute : Attributes()) {
    if ((attribute.types & type) != 0 && attribute.key == key) return &attribute;
  }
  return nullptr;
}

// --- Reading

struct Place {
  // Sides may be set one by one; Arrange fills in those that are still unset.
  zqRect sides;
  int32_t width = 0, height = 0;  // 0 unset
  bool nowhere = false;
};

// One word of a line. For a text in quotes the key holds the text itself, while in alt="a b" only
// the value was quoted, so that word is assigned and not marked as quoted.
struct Word {
  std::string key, value;
  bool quoted = false, assigned = false;
};

// Top, bottom, left, right. With 600 units to the inch, as the text sizes use them, this is 11
// inches high and 8.5 wide.
const zqRect kPageRect(0, 6600, 0, 5100);
constexpr int32_t kMargin = 600;

// Builds one tree from one text. While lines are read, m_open holds the path from the root to the
// latest object, and m_places collects what was said about places. Arrange uses these notes only
// when the tree is complete. The finished root is moved out, so a Reader serves for a single text.
class Reader {
 public:
  explicit Reader(std::map<std::string, zqCSO*>& names) : m_names(names) {}

  std::unique_ptr<zqCSO> Read(std::string_view text) {
    while (!text.empty()) {
      const size_t end = std::min(text.find('\n'), text.size());
      ++m_line;
      ReadLine(std::string(text.substr(0, end)));
      // The last line may lack its line break, in which case there is nothing to skip behind it.
      text.remove_prefix(std::min(end + 1, text.size()));
    }
    if (m_root == nullptr) throw PageTextError(m_line, "no page");
    Arrange(*m_root, kMargin, kMargin);
    // Comes after all objects have been added, so that the indices cover the final rows of kids.
    m_root->SetKidOrderIndices(true);
    if (m_root->m_session != nullptr) {
      // Building the page counts as creating and changing. That is wiped here, so a test later
      // sees just the changes it made itself.
      m_root->m_session->m_process.m_createdTypes = 0;
      m_root->m_session->m_process.ClearModifyData();
    }
    return std::move(m_root);
  }

 private:
  // Ends the reading by an exception. What has been built so far belongs to m_root and is freed
  // along with the reader.
  [[noreturn]] void Fail(const std::string& what) const { throw PageTextError(m_line, what); }

  // Cuts a line into words at blanks, except inside quotes. A '#' starts a remark only at the
  // beginning of a word, so the colour in fill=#FF0000 is read as a value.
  std::vector<Word> Split(const std::string& line, size_t at) const {
    std::vector<Word> words;
    while (true) {
      at = line.find_first_not_of(" \r", at);
      if (at == line.npos || line[at] == '#') return words;
      Word word;
      std::string* part = &word.key;
      for (; at < line.size() && line[at] != ' ' && line[at] != '\r'; ++at) {
        if (line[at] == '"') {
          if (part == &word.key) word.quoted = true;
          // Comes back at the closing quote, which the loop then steps over. Text may go on right
          // behind it and joins the same word.
          at = Unquote(line, at, *part);
        } else if (line[at] == '=' && !word.assigned && !word.quoted) {
          // Just the first equals sign divides the word; later ones belong to the value.
          word.assigned = true;
          part = &word.value;
        } else {
          *part += line[at];
        }
      }
      words.push_back(std::move(word));
    }
  }

  // Adds the text between the quotes to the word and returns the place of the closing quote. A
  // backslash before n or t stands for a line break or a tab, before other characters for the
  // character itself, so \" doesn't end the text.
  size_t Unquote(const std::string& line, size_t at, std::string& out) const {
    for (++at; at < line.size() && line[at] != '"'; ++at) {
      if (line[at] == '\\' && at + 1 < line.size()) {
        ++at;
        out += line[at] == 'n' ? '\n' : line[at] == 't' ? '\t' : line[at];
      } else {
        out += line[at];
      }
    }
    if (at >= line.size()) Fail("a text without end");
    return at;
  }

  // Makes the object of one line. Objects in m_open that stand as far to the right as this one, or
  // further, are closed first, and the last one left is its parent. After indents of 0, 2 and 4, a
  // line at 2 closes two objects and hangs below the first.
  void ReadLine(const std::string& line) {
    const size_t indent = line.find_first_not_of(" \r");
    if (indent == line.npos || line[indent] == '#') return;
    if (line[indent] == '\t') Fail("indent with blanks");
    std::vector<Word> words = Split(line, indent);
    while (!m_open.empty() && m_open.back().first >= indent) m_open.pop_back();

    const Kind* kind = FindKind(words[0].key);
    if (kind == nullptr) Fail("unknown object \"" + words[0].key + "\"");
    // The first object must be a root and no later one may be. A line that starts as far left as
    // the root closes the root too, leaves m_open empty and is refused as well.
    const bool root = (kind->type & zqAnyRoot) != 0;
    if (root != (m_root == nullptr) || (!root && m_open.empty()))
      Fail("one page, or document, holds all other objects");
    std::unique_ptr<zqCSO> made = kind->make(kind->tag);
    // Taken before the pointer is moved, as the object is still needed after the tree has become
    // its owner.
    zqCSO& object = *made;
    if (root) {
      m_root = std::move(made);
      // Only a default: sides given on the line replace these one by one.
      if (object.IsOfType(zqTypePage)) m_places[&object].sides = kPageRect;
    } else {
      Hang(*m_open.back().second, std::move(made));
    }
    m_open.emplace_back(indent, &object);

    const std::string* text = nullptr;
    // If there are several texts, the last one counts.
    for (size_t i = 1; i < words.size(); ++i) {
      if (words[i].quoted) text = &words[i].key;
    }
    std::vector<zqCSO*> runs;
    if (object.IsOfType(zqTypeTextRun)) {
      // Comes before the other words are applied, because it also sets the standard size, colour
      // and visibility, which would overwrite them. A run without text is set up in the same way,
      // as an empty one.
      SetText(object, text != nullptr ? *text : "");
    } else if (text != nullptr) {
      runs = MakeRuns(object, *text);
    }
    for (size_t i = 1; i < words.size(); ++i) {
      if (!words[i].quoted) Apply(words[i], object, runs);
    }
    object.SetCreate(true, false, zqAllTypes);
  }

  // Hands the object to the tree. The pointer lets go of it only after Append has succeeded, so an
  // object that is refused is still freed.
  void Hang(zqCSO& parent, std::unique_ptr<zqCSO> object) const {
    if (!parent.AllowedKids(object->m_type)) {
      Fail(std::string("a ") + parent.Nickname() + " holds no " + object->Nickname());
    }
    if (!parent.Append(object.get())) Fail("cannot be placed");
    (void)object.release();
  }

  // Makes runs for a text that stands on something other than a run. A text line gets one run.
  // Others get a text line with one run for each line of the text, so "a\nb" on a paragraph makes
  // two lines. The runs are returned so that the attributes of the same line can reach them.
  std::vector<zqCSO*> MakeRuns(zqCSO& object, const std::string& text) {
    std::vector<zqCSO*> runs;
    const auto add = [&](zqCSO& line, const std::string& part) {
      auto run = Make<zqTextRun>();
      runs.push_back(run.get());
      Hang(line, std::move(run));
      SetText(*runs.back(), part);
    };
    if (object.IsOfType(zqTypeTextLine)) {
      add(object, text);
      return runs;
    }
    // Goes on while at equals the size, so an empty text still makes one line and a break at the
    // end one more, empty line.
    for (size_t at = 0; at <= text.size();) {
      const size_t end = std::min(text.find('\n', at), text.size());
      auto made = Make<zqTextLine>();
      zqCSO& line = *made;
      Hang(object, std::move(made));
      add(line, text.substr(at, end - at));
      at = end + 1;
    }
    return runs;
  }

  // Fills a run as if it had been loaded from a page: the text in Unicode and in bytes, the
  // counts, the blanks and the standard look. Each character becomes exactly one byte, which is
  // what keeps the counts and the boxes simple.
  static void SetText(zqCSO& object, const std::string& text) {
    auto& run = static_cast<zqTextRun&>(object);
    FromText(text, run.m_unicode);
    std::string narrow;
    for (int32_t i = 0; i < run.m_unicode.length(); ++i) narrow += Narrow(run.m_unicode[i]);
    const auto n = static_cast<int32_t>(narrow.size());
    run.m_text = narrow.c_str();
    // One '1' for each character: each code has one byte and stands for one character.
    const std::string ones(narrow.size(), '1');
    run.m_codeUnicodeCounts = run.m_codeTextCounts = run.m_codeByteCounts = ones.c_str();
    if (uint8_t* bytes = n > 0 ? run.AllocateBytes(n) : nullptr)
      std::copy(narrow.begin(), narrow.end(), bytes);
    // For "  ab " this gives 2 blanks in front, 1 behind and 2 characters of content. A text of
    // nothing but blanks counts them all as trailing, so that they aren't counted twice.
    const auto first = narrow.find_first_not_of(' ');
    run.m_leadBlanks = first == narrow.npos ? 0 : static_cast<int32_t>(first);
    run.m_trailBlanks = first == narrow.npos ? n : n - 1 - static_cast<int32_t>(narrow.find_last_not_of(' '));
    run.m_contentChars = n - run.m_leadBlanks - run.m_trailBlanks;
    run.m_visible = true;
    run.m_loaded = true;
    run.m_advance = zqAdvanceRight;
    run.m_fillColor.SetGray(0);
    run.m_hSize = run.m_vSize = run.m_hScale = run.m_vScale = 12;
    // Has to come before the writing mode, which is chosen by the types of the glyphs.
    run.CalculateGlyphTypes();
    run.m_writingMode = StandardMode(run);
  }

  /// Windows-1252, as far as tests have used it.
  static char Narrow(wchar_t c) {
    static const std::map<wchar_t, uint8_t> special = {
        {0x2610, 0x8F}, {0x20AC, 0x80}, {0x2026, 0x85}, {0x2020, 0x86}, {0x2021, 0x87},
        {0x2018, 0x91}, {0x2019, 0x92}, {0x201C, 0x93}, {0x201D, 0x94}, {0x2022, 0x95},
        {0x2013, 0x96}, {0x2014, 0x97}, {0x2122, 0x99}, {0x200B, ' '}};
    const auto found = special.find(c);
    // What has no place in the table and lies above 0xFF becomes 0x1A. It still takes one byte, so
    // the lengths agree.
    return static_cast<char>(found != special.end() ? found->second : c < 0x100 ? c : 0x1A);
  }

  // Deals with a word that isn't a text: a name, a place or an attribute, tried in this order. An
  // attribute goes to the object and to the runs made from its text, each of which takes what its
  // own type knows. So in TextLine "a" size=10 the run gets the size, and only a word that none of
  // them knows is an error.
  void Apply(const Word& word, zqCSO& object, const std::vector<zqCSO*>& runs) {
    if (!word.assigned && word.key[0] == '@') {
      // A name is kept without its '@' and may be given once in a page, or a test could get hold
      // of the wrong object.
      if (!m_names.emplace(word.key.substr(1), &object).second) Fail("two objects " + word.key);
      return;
    }
    if (word.key == "nowhere") {
      m_places[&object].nowhere = true;
      return;
    }
    // A word that fails as a place is looked up as an attribute next, so most slips in a place end
    // in the message that there is no such property.
    if (!word.assigned && ReadPlace(word.key, m_places[&object])) return;
    // A mark without a value is set as if "=1" stood behind it.
    const std::string value = word.assigned ? word.value : "1";
    bool known = false;
    const auto apply = [&](zqCSO& target) {
      const Attribute* attribute = FindAttribute(word.key, target.m_type);
      if (attribute == nullptr) return;
      if (!attribute->mark && !word.assigned) Fail(word.key + " needs a value");
      if (!attribute->set(target, value)) Fail(word.key + " cannot be \"" + value + "\"");
      known = true;
    };
    apply(object);
    for (zqCSO* run : runs) apply(*run);
    if (!known) Fail(std::string("a ") + object.Nickname() + " has no \"" + word.key + "\"");
  }

  // Reads "300x200" as width and height, and "x50..250" or "y20" as sides. An 'x' at the very
  // start means the axis, one further on divides the two sizes.
  static bool ReadPlace(const std::string& word, Place& place) {
    const size_t cross = word.find('x');
    if (cross != 0 && cross != word.npos) {
      return FromText(word.substr(0, cross), place.width) && FromText(word.substr(cross + 1), place.height);
    }
    if (word[0] != 'x' && word[0] != 'y') return false;
    int32_t& low = word[0] == 'x' ? place.sides.left : place.sides.top;
    int32_t& high = word[0] == 'x' ? place.sides.right : place.sides.bottom;
    const size_t dots = word.find("..");
    // In "x50..250" the dots are at index 3, so two characters from index 1 on are the lower side.
    // With "x50" alone the upper side stays unset and follows from the size or the kids.
    if (!FromText(word.substr(1, dots == word.npos ? dots : dots - 1), low)) return false;
    return dots == word.npos || FromText(word.substr(dots + 2), high);
  }

  /// Gives the object, which comes next at this point, and all below it their places.
  void Arrange(zqCSO& object, int32_t x, int32_t y) {
    const auto found = m_places.find(&object);
    const Place place = found != m_places.end() ? found->second : Place();
    // Sides that were not given hold a special value, as 0 is a place like any other.
    const auto set = [](int32_t side) { return side != zqUnsetCoord; };
    zqRect rect = place.sides;
    if (set(rect.left)) x = rect.left;
    if (set(rect.top)) y = rect.top;

    const bool leaf = object.IsOfType(zqAnyLeaf);
    if (object.IsOfType(zqTypePage)) {
      // The first kid of a page stands 600 in from its edge, but on small pages only an eighth of
      // the size: 125 on one that is 1000 wide.
      x = rect.left + std::min(kMargin, place.sides.Width() / 8);
      y = rect.top + std::min(kMargin, place.sides.Height() / 8);
    }
    zqRect kids;
    // Runs in a line and cells in a row follow each other to the right; the kids of other objects
    // are stacked downwards.
    const bool sideways = object.IsOfType(zqTypeTextLine | zqTypeTableRow);
    int32_t nextX = x, nextY = y;
    for (zqCSO* kid = object.FirstKid(true); kid != nullptr; kid = kid->Next(true)) {
      Arrange(*kid, nextX, nextY);
      // A kid without a place neither moves the next one on nor widens its parent.
      if (!kid->m_rect.IsValid()) continue;
      kids.Enclose(kid->m_rect);
      (sideways ? nextX : nextY) = sideways ? kid->m_rect.right : kid->m_rect.bottom;
    }

    int32_t width = place.width, height = place.height;
    if (leaf) {
      // Only leaves have a standard size. A container without one takes its size from its kids.
      const Size standard = StandardSize(object);
      if (width == 0) width = standard.width;
      if (height == 0) height = standard.height;
    }
    // Fills in the missing sides along one axis. What was given wins, then a known length, then
    // the extent of the kids. An image at 600 with a standard length of 300 gets 600..900, while a
    // container whose kids span 100..300 gets just that.
    const auto complete = [&](int32_t& low, int32_t& high, int32_t start, int32_t length, int32_t kidsLow,
                              int32_t kidsHigh) {
      if (!set(low))
        low = set(high) && length > 0 ? high - length : length > 0 || !set(kidsLow) ? start : kidsLow;
      if (!set(high)) high = length > 0 ? low + length : set(kidsHigh) ? kidsHigh : zqUnsetCoord;
    };
    complete(rect.top, rect.bottom, y, height, kids.top, kids.bottom);
    complete(rect.left, rect.right, x, width, kids.left, kids.right);
    if (!rect.IsValid() || place.nowhere) rect = zqRect();  // as that of an empty container
    // The rectangle has to be set first, as the characters and paths below are fitted into m_rect.
    // The outline follows them.
    object.SetRect(rect, zqPathBoth);
    if (object.IsOfType(zqTypeTextRun)) ArrangeText(static_cast<zqTextRun&>(object));
    if (object.IsOfType(zqAnyPath)) ArrangePath(static_cast<zqGraphic&>(object));
    // Holds for the first two kinds, underline and strike-out, which mark text by the four corners
    // of what they cover.
    if (auto* annot = dynamic_cast<zqAnnot*>(&object); annot != nullptr && annot->m_kind <= zqAnnotStrikeOut)
      annot->m_quads = {{rect.TopLeft(), rect.TopRight(), rect.BotLeft(), rect.BotRight()}};
    object.SetOutline(rect, zqPathBoth);
    if (object.IsOfType(zqAnyPath) && static_cast<zqGraphic&>(object).m_evenOdd)
      static_cast<zqGraphic&>(object).GenerateOutline(0, true);  // with its holes
    // The kids have been arranged by now, so the runs have the baselines from which that of the
    // line is taken.
    if (object.IsOfType(zqTypeTextLine)) static_cast<zqTextLine&>(object).CalculateBaseLine();
    zqCSO* first = object.FirstKidOfType(zqTypeTextLine);
    // A paragraph has the baseline of its first line, which exists since it was arranged as a kid
    // before.
    if (first != nullptr && object.IsOfType(zqTypeParagraph))
      static_cast<zqParagraph&>(object).m_baseline = static_cast<zqTextLine*>(first)->BaseLine(false);
  }

  struct Size {
    int32_t width, height;
  };
  // The size of a leaf for which none was given: 300 by 300, but lines are 5 thick.
  static Size StandardSize(const zqCSO& object) {
    if (!object.IsOfType(zqTypeTextRun)) {
      return {object.IsOfType(zqTypeVerticalLine) ? 5 : 300, object.IsOfType(zqTypeHorizontalLine) ? 5 : 300};
    }
    const auto& run = static_cast<const zqTextRun&>(object);
    // Points to units: a size of 12 is 100 high, and each character is half as wide as high, so
    // "abc" takes 150 by 100. An empty text gets the width of one character.
    const auto height = static_cast<int32_t>(std::lround(run.m_vSize * 600 / 72));
    const int32_t width = std::max(run.m_text.length(), 1) * std::max(height / 2, 1);
    // Up to about 44 degrees the text counts as upright; beyond that its height and width change
    // places.
    const bool upright = std::abs(std::sin(run.m_angle)) < 0.7;
    return upright ? Size{width, height} : Size{height, width};
  }

  /// Equal boxes for the characters, and a baseline that leaves a fifth below it.
  static void ArrangeText(zqTextRun& run) {
    const zqRect& r = run.m_rect;
    const zqWritingMode mode = run.EffectiveWritingMode();
    const bool down = mode == zqWriteTbRl || mode == zqWriteTbLr,
               up = mode == zqWriteBtLr || mode == zqWriteBtRl;
    // The first character stands at the right or at the bottom, so the boxes are handed out from
    // the far end.
    const bool backwards = up || mode == zqWriteRlTb || mode == zqWriteRlBt;
    const int32_t n = run.m_text.length();
    // In 64 bits, because it is multiplied by the number of a character below.
    const int64_t length = up || down ? r.Height() : r.Width();
    run.m_spaceWidth = n > 0 ? static_cast<int32_t>(length / n) : 0;
    zqRect* boxes = n > 0 ? run.AllocateRects(n) : nullptr;
    for (int32_t i = 0; boxes != nullptr && i < n; ++i) {
      const int32_t place = backwards ? n - 1 - i : i;
      // Both edges are computed by the same division, so each box starts where the one before ends
      // and none of the length is lost: 100 for three characters gives 0..33, 33..66 and 66..100.
      const auto from = static_cast<int32_t>(length * place / n),
                 to = static_cast<int32_t>(length * (place + 1) / n);
      boxes[i] = up || down ? zqRect(r.top + from, r.top + to, r.left, r.right)
                            : zqRect(r.top, r.bottom, r.left + from, r.left + to);
    }
    run.CheckForInvalidCharRects();
    // The fifth lies on the side towards which the letters stand with their feet: at the left for
    // text going down, at the right for text going up. For a run at y 0..100 the baseline is at
    // 80.
    run.m_baseline = down ? zqPoint(r.top, r.left + r.Width() / 5)
                     : up ? zqPoint(r.bottom, r.right - r.Width() / 5)
                          : zqPoint(r.bottom - r.Height() / 5, backwards ? r.right : r.left);
  }

  /// A path that fills the object's place, unless one was given.
  static void ArrangePath(zqGraphic& graphic) {
    const zqRect& r = graphic.m_rect;
    // Rectangles end one past the last row and column, while the points of a path lie on it.
    const int32_t bottom = r.bottom - 1, right = r.right - 1;
    std::vector<int32_t>& data = graphic.m_data;
    const bool bar = graphic.IsOfType(zqTypeHorizontalLine | zqTypeVerticalLine);
    // Bars and rectangles are always drawn anew from their place, which is why they have no "path"
    // attribute. The other kinds keep the data they were given.
    if (bar) {
      const bool flat = graphic.IsOfType(zqTypeHorizontalLine);
      const int32_t y = (r.top + r.bottom) / 2, x = (r.left + r.right) / 2;
      data = flat ? std::vector<int32_t>{0, y, r.left, 1, y, right}
                  : std::vector<int32_t>{0, r.top, x, 1, bottom, x};
      // The thickness of the bar becomes its line width: a horizontal one at y 0..2 runs along y 1
      // with a width of 2.
      graphic.m_lineWidth = static_cast<float>(flat ? r.Height() : r.Width());
    } else if (graphic.IsOfType(zqTypeRect)) {
      data = {5, r.top, r.left, bottom, right};
    } else if (data.empty() && graphic.IsOfType(zqTypeGraphicLine)) {
      data = {0, r.top, r.left, 1, bottom, right};
    } else if (data.empty() && graphic.IsOfType(zqTypeParallelogram)) {
      // The upper side is moved to the right by a quarter of the width against the lower one.
      const int32_t slant = r.Width() / 4;
      data = {0, r.top, r.left + slant, 1, r.top, right, 1, bottom, right - slant, 1, bottom, r.left, 6};
    } else if (data.empty()) {
      // A plain graphic becomes a closed triangle, which is neither a line nor a rectangle.
      data = {0, bottom, r.left, 1, r.top, (r.left + right) / 2, 1, bottom, right, 6};
    }
    const bool line = graphic.IsOfType(zqTypeHorizontalLine | zqTypeVerticalLine | zqTypeGraphicLine);
    // A path without colours would paint nothing, so it gets a black stroke.
    if (!graphic.m_fillColor.IsSet() && !graphic.m_strokeColor.IsSet()) graphic.m_strokeColor.SetGray(0);
    // These two marks must agree with the colours, so they are set only after the black stroke may
    // have been added.
    graphic.m_filled = graphic.m_fillColor.IsSet();
    graphic.m_stroked = graphic.m_strokeColor.IsSet();
    if (graphic.m_stroked && graphic.m_dashStyle == zqLineNone) graphic.m_dashStyle = zqLineSolid;
    const auto point = [&](size_t i) { return zqPoint(data.at(i), data.at(i + 1)); };
    // Six numbers are two points with their codes in front, so the coordinates start at 1 and 4.
    // Shorter data is left without points.
    if (line && data.size() >= 6) {
      static_cast<zqGraphicLine&>(graphic).SetPoints(point(1), point(4));
    } else if (graphic.IsOfType(zqTypeRect)) {
      static_cast<zqGraphicRect&>(graphic).SetPoints({r.top, r.left}, {bottom, r.left}, {bottom, right},
                                                     {r.top, right});
    } else if (graphic.IsOfType(zqTypeParallelogram) && data.size() >= 12) {
      static_cast<zqGraphicRect&>(graphic).SetPoints(point(1), point(4), point(7), point(10));
    }
  }

  // Belongs to the caller and has to outlive the reader. It gets its entries while lines are read.
  std::map<std::string, zqCSO*>& m_names;
  std::unique_ptr<zqCSO> m_root;
  std::vector<std::pair<size_t, zqCSO*>> m_open;  // the objects that may still get kids, with their indents
  // Holds what the text says about places from the reading of a line until Arrange comes to the
  // object. An object without an entry is treated as one of which nothing was said.
  std::unordered_map<const zqCSO*, Place> m_places;
  // Counts from 1, remarks and empty lines included, so that messages point at the right line.
  int m_line = 0;
};

// --- Printing

std::string Quoted(const std::string& text) {
  std::string out = "\"";
  for (const char c : text) {
    if (c == '\n' || c == '\t') {
      out += c == '\n' ? "\\n" : "\\t";
    } else {
      if (c == '"' || c == '\\') out += '\\';
      out += c;
    }
  }
  return out + '"';
}

// Lists the properties that have something to tell, each with a blank in front. With except set,
// those which that type has too are left out.
std::string AttributesOf(zqCSO& object, uint32_t except = 0) {
  std::string out;
  for (const Attribute& attribute : Attributes()) {
    if ((attribute.types & object.m_type) == 0 || (except != 0 && (attribute.types & except) != 0)) continue;
    const std::string value = attribute.get(object);
    if (value.empty()) continue;
    out += ' ' + attribute.key;
    if (attribute.mark) continue;
    // A value is put in quotes only if it holds something that would end a word or be taken for a
    // quote or an escape.
    const bool plain = value.find_first_of(" \"\\\n\t") == value.npos;
    out += '=' + (plain ? value : Quoted(value));
  }
  return out;
}

std::string PlaceOf(const zqRect& r) {
  // The same word that the reader takes for an object without a place.
  if (!r.IsValid()) return " nowhere";
  const auto range = [](char axis, int32_t from, int32_t to) {
    return std::string(" ") + axis + std::to_string(from) + ".." + std::to_string(to);
  };
  return range('y', r.top, r.bottom) + range('x', r.left, r.right);
}

/// Whether the reader would make this run from the text of its line.
bool SaysItAll(zqCSO& line, zqCSO& run) {
  // The run must be an only kid with the place and the layer of its line. Otherwise it is printed
  // on a line of its own, as joining them would lose the difference.
  return line.IsOfType(zqTypeTextLine) && run.IsOfType(zqTypeTextRun) && run.Prev(true) == nullptr &&
         run.Next(true) == nullptr && run.m_visRect == line.m_visRect && run.m_ocId == line.m_ocId;
}

}  // namespace

std::unique_ptr<zqCSO> ReadPage(std::string_view text, std::map<std::string, zqCSO*>* names) {
  // The reader needs a map even if the caller has no use for the names.
  std::map<std::string, zqCSO*> unused;
  return Reader(names != nullptr ? *names : unused).Read(text);
}

std::string PrintPage(zqCSO& root, bool places) { return PrintPage(root, {places, {}, {}}); }

std::string PrintPage(zqCSO& root, const PagePart& part) {
  // Skips objects that are not to be shown, and with them all that is below them. The root isn't
  // asked about.
  const auto shown = [&](zqCSO* object) {
    while (object != nullptr && part.shows && !part.shows(*object)) object = object->Next(true);
    return object;
  };
  std::string out;
  size_t level = 0;
  // Goes through the tree without recursion: down to the first kid, else on to the next sibling,
  // else up until there is one. The level follows each step and gives the indent.
  for (zqCSO* at = &root; at != nullptr;) {
    zqCSO* kid = shown(at->FirstKid(true));
    zqCSO* run = at->IsOfType(zqTypeTextRun) ? at : kid != nullptr && SaysItAll(*at, *kid) ? kid : nullptr;
    out.append(2 * level, ' ');
    out += at->Nickname();
    if (run != nullptr) out += ' ' + Quoted(ToText(static_cast<zqTextRun&>(*run).m_unicode));
    if (part.places) {
      // Works out the place that the reader would choose by itself, the full page or the extent of
      // the kids, and prints the real one only if it differs. Text has no such standard here, so
      // its place is printed whenever it has one.
      zqRect standard = at->IsOfType(zqTypePage) ? kPageRect : zqRect();
      for (zqCSO* k = standard.IsValid() || run != nullptr ? nullptr : kid; k != nullptr; k = k->Next(true)) {
        standard.Enclose(k->m_visRect);
      }
      if (at->m_visRect != standard && (at->m_visRect.IsValid() || standard.IsValid()))
        out += PlaceOf(at->m_visRect);
    }
    out += AttributesOf(*at);
    if (run != nullptr && run != at) {
      // The line has just printed what both types have in common, such as the layer, so only what
      // belongs to the run alone is added. The run is then not visited again.
      out += AttributesOf(*run, zqTypeTextLine);
      kid = nullptr;
    }
    if (const std::string remark = part.remark ? part.remark(*at) : ""; !remark.empty())
      out += "  # " + remark;
    out += '\n';

    if (kid != nullptr) {
      at = kid;
      ++level;
      continue;
    }
    zqCSO* next = nullptr;
    // Stops at the root before asking for its sibling, so printing a part of a page stays within
    // that part.
    while (at != &root && (next = shown(at->Next(true))) == nullptr) {
      at = at->Parent();
      --level;
    }
    at = at != &root ? next : nullptr;
  }
  return out;
}

/// As much of a host as the model asks for without a document: names, and error frames.
class TestPage::Names {
 public:
  Names() {
    // An atom is an index into this list, which is kept from page to page, so a name has the same
    // atom throughout the run.
    static std::vector<std::string> names;
    static const HostTableImpl<CoreTable> core = [] {
      HostTableImpl<CoreTable> table;
      table.provide(HostErrorPushHandler, [](void*, HostErrorHandler) {})
          .provide(HostErrorPopHandler, [] {})
          .provide(HostErrorGetCode, [] { return std::int32_t{0}; })
          .provide(HostAtomGetString,
                   [](HostAtom atom) { return atom < names.size() ? names[atom].c_str() : ""; })
          .provide(HostAtomFromString, [](const char* text) {
            const auto found = std::find(names.begin(), names.end(), text);
            // For a new name this is the size of the list, which is the index it gets in the next
            // line.
            const auto atom = static_cast<HostAtom>(found - names.begin());
            if (found == names.end()) names.emplace_back(text);
            return atom;
          });
      return table;
    }();
    static const HostTableImpl<ObxTable> objects = [] {
      HostTableImpl<ObxTable> table;
      table.provide(HostObjIsIndirect, [](ObxObj) { return HostBool{0}; });
      return table;
    }();
    m_core.emplace(core.slots());
    // Left alone if a test has already brought a table for objects.
    if (!HostObjIsIndirect) m_objects.emplace(objects.slots());
  }

 private:
  // Empty until the constructor has the tables ready; the second stays empty when it isn't needed.
  std::optional<HostTableSwap<CoreTable>> m_core;
  std::optional<HostTableSwap<ObxTable>> m_objects;
};

// Each step needs the one before: names for the session, the session for its window, the window
// for the layers that are read. The list of layers comes last, because their number is known only
// after the text has been read.
TestPage::TestPage(std::string_view text) {
  // Skipped when a host that knows names is already there, so that it isn't replaced.
  if (!HostAtomFromString) m_host = std::make_unique<Names>();
  session = zqSession::NewSession(m_id, m_before);
  window = session->m_page.AcquireWindow(0, "1");
  zqProcessSession::AcquireAreas();
  root = ReadPage(text, &m_names);
  zqProcessSession::AcquireOCList(window->OptionalContentCount());
}

TestPage::~TestPage() {
  // The objects go first, while the lists, the window and the session are still there, and the
  // rest follows in the opposite order of the constructor. The host is a member and so goes after
  // this body has run.
  root.reset();
  zqProcessSession::ReleaseOCList();
  zqProcessSession::ReleaseAreas();
  session->m_page.ReleaseWindow(0);
  zqSession::FreeSession(m_id, m_before);
}

// Throws for an unknown name, so a misspelt one stops the test with a clear message instead of a
// null pointer.
zqCSO* TestPage::operator[](const std::string& name) const {
  const auto found = m_names.find(name);
  if (found == m_names.end()) throw std::out_of_range("no object @" + name + " on the page");
  return found->second;
}

// Bit i of the mask is for layer i, and bit 0 for what is on no layer, so a mask of 3 shows that
// and layer 1. The mask has 32 bits, so higher layers keep their state.
void TestPage::ShowLayers(uint32_t mask) {
  for (uint32_t i = 0; i <= window->OptionalContentCount() && i < 32; ++i) {
    zqProcessSession::SetOCViz(i, (mask >> i & 1) != 0);
  }
}
