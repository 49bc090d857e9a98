// The properties of an object that recognition scripts know by name.

#include <strings.h>

#include <cstring>

#include "model/cso.h"

namespace {
// Answers yes-or-no questions that scripts ask about an object by name, without regard to case.
// HasAspect passes the name along a chain of groups, and the first group that knows it ends the
// search. A group returns whether it knows the name and leaves the answer itself in result, so the
// two must not be confused. An unknown name reads like a property that does not hold: both give
// false.
bool Is(const char* name, const char* known) { return strcasecmp(name, known) == 0; }

/// Two hexadecimal digits; -1 for anything else.
int HexByte(const char* text) {
  int value = 0;
  for (int i = 0; i < 2; ++i) {
    const char c = text[i];
    const int digit = c >= '0' && c <= '9'   ? c - '0'
                      : c >= 'A' && c <= 'F' ? c - 'A' + 10
                      : c >= 'a' && c <= 'f' ? c - 'a' + 10
                                             : -1;
    // The end of the string is no digit either, so a text that is too short stops here and nothing
    // past its terminator is read.
    if (digit < 0) return -1;
    // For 8a this gives 8, then 8 * 16 + 10 = 138.
    value = value * 16 + digit;
  }
  return value;
}
}  // namespace

bool zqCSO::HasAspect(const char* name) {
  bool result = false;
  if (name == nullptr) return false;
  return (HasAgeAspect(name, result) || HasRelationAspect(name, result) || HasColorAspect(name, result) ||
          HasDimensionAspect(name, result) || HasZOrderAspect(name, result) ||
          HasDirectionAspect(name, result) || HasOrientationAspect(name, result) ||
          HasLanguageAspect(name, result)) &&
         result;
}

bool zqCSO::HasAgeAspect(const char* name, bool& result) {
  const bool asksNew = Is(name, "new");
  if (!asksNew && !Is(name, "old")) return false;
  // One test serves both names: for old, asksNew is false, so the answer is true when CheckCreate
  // returns false.
  result = CheckCreate(false) == asksNew;
  return true;
}

// An only kid is first, last and singleton at once, while sibling is the exact opposite of
// singleton.
bool zqCSO::HasRelationAspect(const char* name, bool& result) {
  if (Is(name, "childless")) {
    result = FirstKid() == nullptr;
  } else if (Is(name, "parent")) {
    result = FirstKid() != nullptr;
  } else if (Is(name, "sibling")) {
    result = Prev() != nullptr || Next() != nullptr;
  } else if (Is(name, "singleton")) {
    result = Prev() == nullptr && Next() == nullptr;
  } else if (Is(name, "first")) {
    result = Prev() == nullptr;
  } else if (Is(name, "last")) {
    result = Next() == nullptr;
  } else {
    return false;
  }
  return true;
}

bool zqCSO::HasColorAspect(const char* name, bool& result) {
  if (Is(name, "visible") || Is(name, "invisible")) {
    result = IsVisible() == Is(name, "visible");
    return true;
  }
  const bool white = strncasecmp(name, "white", 5) == 0;
  if (!white && strncasecmp(name, "black", 5) != 0) return false;
  const std::size_t length = std::strlen(name);
  // A bare name means 255, two more characters give the threshold in hexadecimal, and any other
  // length leaves the name unknown: black80 asks with 128, black8 is no aspect.
  const int threshold = length == 5 ? 255 : length == 7 ? HexByte(name + 5) : -1;
  if (threshold < 0) return false;
  result = IsWhite(static_cast<uint8_t>(threshold), false) == white;
  return true;
}

bool zqCSO::HasDimensionAspect(const char* name, bool& result) {
  if (Is(name, "rectangular") || Is(name, "complex")) {
    result = GetOutline(zqPathVisible)->IsRect() == Is(name, "rectangular");
  } else if (Is(name, "clipped") || Is(name, "nonclipped")) {
    result = (m_clipIndex != 0) == Is(name, "clipped");
  } else {
    return false;
  }
  return true;
}

bool zqCSO::HasZOrderAspect(const char* name, bool& result) {
  if (Is(name, "covering") || Is(name, "noncovering")) {
    result = (SizeZOrderList(true, false) > 0) == Is(name, "covering");
  } else if (Is(name, "covered") || Is(name, "uncovered")) {
    result = (SizeZOrderList(true, true) > 0) == Is(name, "covered");
  } else {
    return false;
  }
  return true;
}

bool zqCSO::HasDirectionAspect(const char* name, bool& result) {
  static constexpr struct {
    const char* name;
    zqWritingMode mode;
  } known[] = {{"LRTB", zqWriteLrTb}, {"RLTB", zqWriteRlTb}, {"TBRL", zqWriteTbRl},  {"TBLR", zqWriteTbLr},
               {"Horz", zqWriteHorz}, {"Vert", zqWriteVert}, {"Mixed", zqWriteMixed}};
  for (const auto& entry : known) {
    if (!Is(name, entry.name)) continue;
    // The mode has to match exactly: an object that runs LRTB is not Horz.
    result = WritingMode() == entry.mode;
    return true;
  }
  return false;
}

bool zqCSO::HasOrientationAspect(const char* name, bool& result) {
  if (Is(name, "orientStd")) {
    const zqOrientation orientation = Orientation(false);
    // A range test, so it rests on the order of the enumerators from upright to CW.
    result = orientation >= zqOrientUpright && orientation <= zqOrientCW;
  } else if (Is(name, "orientOther")) {
    result = Orientation(false) == zqOrientOther;
  } else if (Is(name, "oreientMixed")) {  // scripts spell it so
    result = Orientation(false) == zqOrientMixed;
  } else {
    return false;
  }
  return true;
}

bool zqCSO::HasLanguageAspect(const char* name, bool& result) {
  static constexpr struct {
    const char* name;
    uint32_t glyphs;
  } known[] = {{"FarEast", zqGlyphsFarEast}, {"Latin", zqGlyphsLatin},        {"MidEast", zqGlyphRightToLeft},
               {"Asian", zqGlyphIndic},      {"Mongolian", zqGlyphMongolian}, {"Symbolic", zqGlyphSymbol}};
  for (const auto& entry : known) {
    if (!Is(name, entry.name)) continue;
    // Glyph types are bits gathered from the runs below the object, so several of these names can
    // hold for one object.
    result = HasGlyphType(entry.glyphs);
    return true;
  }
  return false;
}
