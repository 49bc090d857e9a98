/*
 * Converts layout values between the engine and PDF objects, and keeps them in the attribute
 * dictionaries of structure elements. On the way out a Make method builds the object, then a Set
 * method passes it through SetAttr into the dictionary that SetDictAttr finds for the owner. On
 * the way in, Entry fetches the object and a converter checks it before the output is written.
 * Both ways share the name tables. Lengths, points and rectangles depend on the page state in
 * zqPDFBase, so SetPageAspects has to select the right page first.
 */
#include "pdfio/pdf_attr.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <span>

#include "host/atoms.h"
#include "host/dict_access.h"
#include "host/numbers.h"
#include "host/object_read.h"
#include "model/color.h"
#include "model/cso.h"
#include "pdfio/fixed.h"

using namespace SL_Atoms;

namespace {

/// Names by value; null where a value has none.
using Names = std::span<const NameAtom* const>;

// A position in these tables is the numeric value of the enumerator, so entries can't be sorted or
// removed without changing what is written and read. A null holds the place of a value without a
// name: MakeValueName refuses it and ValueOf steps over it.
constexpr const NameAtom* kArts[] = {nullptr, &Art_Pagination_K, &Art_Layout_K, &Art_Print_K,
                                     &Art_Background_K};
constexpr const NameAtom* kAligns[] = {&None_K,      &TopAlign_K,    &MiddleAlign_K, &BottomAlign_K,
                                       &LeftAlign_K, &CenterAlign_K, &RightAlign_K,  &FullAlign_K};
constexpr const NameAtom* kPlaces[] = {&None_K,       &PlaceBlock_K, &PlaceInline_K, &PlaceBefore_K,
                                       &PlaceAfter_K, &PlaceStart_K, &PlaceEnd_K};
constexpr const NameAtom* kDecorations[] = {&None_K, &Underline_K, &Overline_K, &LineThrough_K};
constexpr const NameAtom* kStyles[] = {&None_K,   &Dotted_K, &Dashed_K, &Solid_K, &Double_K,
                                       &Hidden_K, &Groove_K, &Ridge_K,  &Inset_K, &Outset_K};
constexpr const NameAtom* kWritingModes[] = {&LRTB_K, nullptr, nullptr, &TBRL_K, &RLTB_K, &TBLR_K};
constexpr const NameAtom* kNumberings[] = {&Disc_K,       &Circle_K,     &Square_K,     &Decimal_K,
                                           &UpperRoman_K, &LowerRoman_K, &UpperAlpha_K, &LowerAlpha_K};
// Here the position is a bit number in a mask of sides: Top_K is bit 0, Bot_K 1, Left_K 2 and
// Right_K 3.
constexpr const NameAtom* kSides[] = {&Top_K, &Bot_K, &Left_K, &Right_K};

// Returns the position of the first match, or -1. Null entries are tested before they are
// dereferenced, and kHostNoAtom is refused even if an entry should equal it.
int32_t ValueOf(Names names, HostAtom name) {
  const auto at =
      std::find_if(names.begin(), names.end(), [name](const NameAtom* n) { return n && *n == name; });
  return at != names.end() && name != kHostNoAtom ? static_cast<int32_t>(at - names.begin()) : -1;
}

// Writes out only on a match, so a caller's default survives an unknown name. LeftAlign_K stands
// at 4 in kAligns and gives the value 4.
template <class Value>
bool FromName(Names names, ObxObj object, Value& out) {
  const int32_t value = ValueOf(names, hostName(object));
  if (value < 0) return false;
  out = static_cast<Value>(value);
  return true;
}

/// The null object for a missing key, and for anything but a dictionary.
ObxObj Entry(ObxObj dict, HostAtom key) {
  ObxObj value{};
  return ObxDictGetIfKnown(dict, key, &value) ? value : HostObjNewNull();
}

// The product is formed in 64 bits because a document may hold large integers: 40000 points times
// 65536 is already past the 32-bit range.
HostFixed Whole(int32_t points) { return zqClampCoord(int64_t{points} * kHostFixedOne); }

/// Whole numbers only.
template <size_t N>
bool IntegerArray(ObxObj array, std::array<int32_t, N>& out) {
  // The length must match exactly, and one element that isn't an integer rejects the array. out
  // may be half filled by then, so callers pass a local array.
  if (hostArrayLength(array) != static_cast<int32_t>(N)) return false;
  for (size_t i = 0; i < N; ++i) {
    const auto value = hostInteger(HostArrayGet(array, static_cast<int32_t>(i)));
    if (!value) return false;
    out[i] = *value;
  }
  return true;
}

bool MakeIntegerArray(HostObjDoc document, std::span<const int32_t> values, ObxObj& out) {
  out = HostObjNewArray(document, 0, static_cast<int32_t>(values.size()));
  if (!hostIs(out, kHostArray)) return false;
  for (const int32_t value : values)
    HostArrayInsert(out, kHostArrayEnd, HostObjNewInteger(document, 0, value));
  return true;
}

bool MakeValueName(const zqPDFAttr& attr, Names names, int32_t value, ObxObj& out) {
  // A negative value turns into a very large size_t, so the one comparison with the table size
  // guards both ends.
  const auto at = static_cast<size_t>(value);
  return at < names.size() && names[at] != nullptr && attr.MakeName(*names[at], out);
}

}  // namespace

// --- New objects

bool zqPDFAttr::MakeLong(int32_t value, ObxObj& out) const {
  out = HostObjNewInteger(TargetDoc(), 0, value);
  return hostIs(out, kHostInteger);
}

bool zqPDFAttr::MakeFloat(float value, ObxObj& out) const {
  out = HostObjNewFixed(TargetDoc(), 0, zqClampCoord(value * 65536 + 0.5f));
  return hostIs(out, kHostReal);
}

bool zqPDFAttr::MakeName(HostAtom name, ObxObj& out) const {
  out = HostObjNewName(TargetDoc(), 0, name);
  return hostIs(out, kHostName);
}

bool zqPDFAttr::MakeString(const char* bytes, int32_t length, ObxObj& out) const {
  out = HostObjNewString(TargetDoc(), 0, bytes, length);
  return hostIs(out, kHostString);
}

bool zqPDFAttr::MakeDist(float length, int32_t precision, ObxObj& out) const {
  // Counts the length in parts of 1/precision point and rounds to the nearest count, the half
  // taking the sign of the number. With precision 8, 12.03 points are 96.24 parts, so n is 96 and
  // the integer 12 is written; 10.3 points are 82.4 parts, so n is 82 and the real 10.25 follows.
  // precision divides here and must not be zero.
  const float parts = static_cast<float>(CSCtoPDF(length)) / 65536 * static_cast<float>(precision);
  const int32_t n = zqClampCoord(parts + (parts > 0 ? 0.5 : -0.5));
  if (n % precision == 0) return MakeLong(n / precision, out);
  out = HostObjNewFixed(TargetDoc(), 0, zqClampCoord(int64_t{n} * kHostFixedOne / precision));
  return hostIs(out, kHostReal);
}

bool zqPDFAttr::MakePoint(const zqPoint& point, ObxObj& out) const {
  const HostPoint p = CSCtoPDF(point);
  const int32_t values[] = {ZQFixedWhole(p.h), ZQFixedWhole(p.v)};
  return MakeIntegerArray(TargetDoc(), values, out);
}

bool zqPDFAttr::MakeRect(const zqRect& rect, ObxObj& out) const {
  const HostRect r = CSCtoPDF(rect);
  const int32_t left = ZQFixedWhole(r.left), bottom = ZQFixedWhole(r.bottom);
  // The order is left, bottom, right, top, the one GetRectAttr reads back. A hairline from 100 to
  // 100 is written as 100 to 101.
  const int32_t values[] = {left, bottom, std::max(ZQFixedWhole(r.right), left + 1),
                            std::max(ZQFixedWhole(r.top), bottom + 1)};
  return MakeIntegerArray(TargetDoc(), values, out);
}

bool zqPDFAttr::MakeColor(const zqColor& color, ObxObj& out) const {
  std::array<uint8_t, 3> rgb{};
  // A colour without RGB values still counts as success, so SetColorAttr then puts the null object
  // under the key.
  if (!color.GetRGB(rgb[0], rgb[1], rgb[2])) {
    out = HostObjNewNull();
    return true;
  }
  out = HostObjNewArray(TargetDoc(), 0, 3);
  if (!hostIs(out, kHostArray)) return false;
  for (const uint8_t byte : rgb) {
    ObxObj part{};
    // Bytes 0 and 255 become the integers 0 and 1, the others reals: 128 gives about 0.502, which
    // SetColor turns back into 128.
    if (!(byte % 255 == 0 ? MakeLong(byte / 255, part) : MakeFloat(static_cast<float>(byte) / 255, part)))
      return false;
    HostArrayInsert(out, kHostArrayEnd, part);
  }
  return true;
}

bool zqPDFAttr::MakeArt(zqArtType value, ObxObj& out) const {
  return MakeValueName(*this, kArts, value, out);
}
bool zqPDFAttr::MakeAlign(zqAlign value, ObxObj& out) const {
  return MakeValueName(*this, kAligns, value, out);
}
bool zqPDFAttr::MakePlace(zqPlacement value, ObxObj& out) const {
  return MakeValueName(*this, kPlaces, value, out);
}
bool zqPDFAttr::MakeDeco(zqDecoration value, ObxObj& out) const {
  return MakeValueName(*this, kDecorations, value, out);
}
bool zqPDFAttr::MakeStyle(zqLineStyle value, ObxObj& out) const {
  return MakeValueName(*this, kStyles, value, out);
}
bool zqPDFAttr::MakeWrtMode(zqWritingMode value, ObxObj& out) const {
  return MakeValueName(*this, kWritingModes, value, out);
}
bool zqPDFAttr::MakeListNum(zqListNumberingType value, ObxObj& out) const {
  return MakeValueName(*this, kNumberings, value, out);
}

bool zqPDFAttr::MakeDir(uint32_t sides, ObxObj& out) const {
  out = HostObjNewArray(TargetDoc(), 0, 4);
  if (!hostIs(out, kHostArray)) return false;
  // Bits are taken from low to high, so the names follow the order of kSides. A mask of 5 gives
  // Top_K and Left_K, 0 gives an empty array, and bits above 3 are ignored.
  for (size_t i = 0; i < std::size(kSides); ++i) {
    if ((sides >> i & 1) == 0) continue;
    ObxObj side{};
    if (!MakeName(*kSides[i], side)) return false;
    HostArrayInsert(out, kHostArrayEnd, side);
  }
  return true;
}

// --- Into the attributes of a node

bool zqPDFAttr::SetDictAttr(zqCSO& object, HostAtom owner, ObxObj& out) const {
  // Without inline elements, or for None_K, the node hands out the dictionary for the owner
  // directly. Otherwise None_K is used to get the element, and the attributes sit in a dictionary
  // under its Attributes_K key.
  if (!GetInlineElements(true) || owner == None_K) {
    out = object.CreateAttrObj(TargetDoc(), owner);
    return hostIs(out, kHostDict);
  }
  const ObxObj element = object.CreateAttrObj(TargetDoc(), None_K);
  if (!hostIs(element, kHostDict)) return false;
  if (ObxDictGetIfKnown(element, Attributes_K, &out)) return hostIs(out, kHostDict);
  out = HostObjNewDict(TargetDoc(), 0, 1);
  if (!hostIs(out, kHostDict)) return false;
  HostDictPut(element, Attributes_K, out);
  // The owner is written only when the dictionary is new. GetAttrDict recognises a dictionary by
  // this key and wouldn't find the attributes without it.
  return AddName(out, Owner_K, owner);
}

bool zqPDFAttr::ClearAttrs(zqCSO& object, HostAtom owner) const {
  return object.DeleteAttrObj(GetInlineElements(true) ? HostAtom{None_K} : owner);
}

bool zqPDFAttr::SetAttr(zqCSO& object, HostAtom owner, HostAtom key, ObxObj value) const {
  ObxObj dict{};
  if (!SetDictAttr(object, owner, dict)) return false;
  HostDictPut(dict, key, value);
  return true;
}

bool zqPDFAttr::SetLongAttr(zqCSO& object, HostAtom owner, HostAtom key, int32_t value) const {
  ObxObj made{};
  // The value is made first, here and in the setters below: when that fails, && skips SetAttr, so
  // no empty dictionary is left on the node.
  return MakeLong(value, made) && SetAttr(object, owner, key, made);
}

bool zqPDFAttr::SetDistAttr(zqCSO& object, HostAtom owner, HostAtom key, float length,
                            int32_t precision) const {
  ObxObj made{};
  return MakeDist(length, precision, made) && SetAttr(object, owner, key, made);
}

bool zqPDFAttr::SetNameAttr(zqCSO& object, HostAtom owner, HostAtom key, HostAtom name) const {
  ObxObj made{};
  return MakeName(name, made) && SetAttr(object, owner, key, made);
}

bool zqPDFAttr::SetRectAttr(zqCSO& object, HostAtom owner, HostAtom key, const zqRect& rect) const {
  ObxObj made{};
  return MakeRect(rect, made) && SetAttr(object, owner, key, made);
}

bool zqPDFAttr::SetColorAttr(zqCSO& object, HostAtom owner, HostAtom key, const zqColor& color) const {
  ObxObj made{};
  return MakeColor(color, made) && SetAttr(object, owner, key, made);
}

bool zqPDFAttr::SetArtAttr(zqCSO& object, HostAtom owner, HostAtom key, zqArtType value) const {
  ObxObj made{};
  return MakeArt(value, made) && SetAttr(object, owner, key, made);
}

bool zqPDFAttr::SetAlignAttr(zqCSO& object, HostAtom owner, HostAtom key, zqAlign value) const {
  ObxObj made{};
  return MakeAlign(value, made) && SetAttr(object, owner, key, made);
}

bool zqPDFAttr::SetPlaceAttr(zqCSO& object, HostAtom owner, HostAtom key, zqPlacement value) const {
  ObxObj made{};
  return MakePlace(value, made) && SetAttr(object, owner, key, made);
}

bool zqPDFAttr::SetDecoAttr(zqCSO& object, HostAtom owner, HostAtom key, zqDecoration value) const {
  ObxObj made{};
  return MakeDeco(value, made) && SetAttr(object, owner, key, made);
}

bool zqPDFAttr::SetWrtModeAttr(zqCSO& object, HostAtom owner, HostAtom key, zqWritingMode value) const {
  ObxObj made{};
  return MakeWrtMode(value, made) && SetAttr(object, owner, key, made);
}

bool zqPDFAttr::SetListNumAttr(zqCSO& object, HostAtom owner, HostAtom key, zqListNumberingType value) const {
  ObxObj made{};
  return MakeListNum(value, made) && SetAttr(object, owner, key, made);
}

bool zqPDFAttr::SetDirAttr(zqCSO& object, HostAtom owner, HostAtom key, uint32_t sides) const {
  ObxObj made{};
  return MakeDir(sides, made) && SetAttr(object, owner, key, made);
}

bool zqPDFAttr::AddDist(ObxObj dict, HostAtom key, float length, int32_t precision) const {
  ObxObj made{};
  if (!MakeDist(length, precision, made)) return false;
  HostDictPut(dict, key, made);
  return true;
}

bool zqPDFAttr::AddName(ObxObj dict, HostAtom key, HostAtom name) const {
  ObxObj made{};
  if (!MakeName(name, made)) return false;
  HostDictPut(dict, key, made);
  return true;
}

bool zqPDFAttr::AddAlign(ObxObj dict, HostAtom key, zqAlign value) const {
  ObxObj made{};
  if (!MakeAlign(value, made)) return false;
  HostDictPut(dict, key, made);
  return true;
}

// --- Out of a dictionary

bool zqPDFAttr::GetLongAttr(ObxObj dict, HostAtom key, int32_t& out) {
  const auto value = hostInteger(Entry(dict, key));
  if (value) out = *value;
  return value.has_value();
}

bool zqPDFAttr::GetDistAttr(ObxObj dict, HostAtom key, float& out) const {
  return SetDist(Entry(dict, key), out);
}

bool zqPDFAttr::GetRectAttr(ObxObj dict, HostAtom key, zqRect& out) const {
  std::array<int32_t, 4> box{};
  if (!IntegerArray(Entry(dict, key), box)) return false;
  // HostRect is filled as left, top, right, bottom, hence the indexes 0, 3, 2, 1. An array of 10,
  // 20, 110, 220 gives left 10, top 220, right 110 and bottom 20. PDFtoCSC sorts the edges, so
  // swapped corners in the document do no harm.
  out = PDFtoCSC(HostRect{Whole(box[0]), Whole(box[3]), Whole(box[2]), Whole(box[1])});
  return true;
}

bool zqPDFAttr::GetPointAttr(ObxObj dict, HostAtom key, zqPoint& out) const {
  std::array<int32_t, 2> point{};
  if (!IntegerArray(Entry(dict, key), point)) return false;
  out = PDFtoCSC(HostPoint{Whole(point[0]), Whole(point[1])});
  return true;
}

bool zqPDFAttr::GetColorAttr(ObxObj dict, HostAtom key, zqColor& out) {
  return SetColor(Entry(dict, key), out);
}

bool zqPDFAttr::GetArtAttr(ObxObj dict, HostAtom key, zqArtType& out) {
  const ObxObj value = Entry(dict, key);
  // Unlike the other name getters, this one tells a wrong type from an unknown name: the first
  // returns false and leaves out alone, the second returns true.
  if (!hostIs(value, kHostName)) return false;
  if (!FromName(kArts, value, out)) out = zqArtNone;
  return true;
}

bool zqPDFAttr::GetAlignAttr(ObxObj dict, HostAtom key, zqAlign& out) {
  return FromName(kAligns, Entry(dict, key), out);
}
bool zqPDFAttr::GetPlaceAttr(ObxObj dict, HostAtom key, zqPlacement& out) {
  return FromName(kPlaces, Entry(dict, key), out);
}
bool zqPDFAttr::GetDecoAttr(ObxObj dict, HostAtom key, zqDecoration& out) {
  return FromName(kDecorations, Entry(dict, key), out);
}
bool zqPDFAttr::GetWrtModeAttr(ObxObj dict, HostAtom key, zqWritingMode& out) {
  return FromName(kWritingModes, Entry(dict, key), out);
}
bool zqPDFAttr::GetListNumAttr(ObxObj dict, HostAtom key, zqListNumberingType& out) {
  return FromName(kNumberings, Entry(dict, key), out);
}

bool zqPDFAttr::GetDirAttr(ObxObj dict, HostAtom key, uint32_t& sides) {
  const ObxObj array = Entry(dict, key);
  // The mask is cleared only once the array is certain, so a missing key keeps the caller's sides.
  // An empty array answers true, with 0.
  if (!hostIs(array, kHostArray)) return false;
  sides = 0;
  for (int32_t i = 0; i < HostArrayGetLength(array); ++i) {
    // Elements that name no side are skipped instead of failing the array, and repeats do nothing:
    // left, top, left gives 4 | 1, or 5.
    const int32_t side = ValueOf(kSides, hostName(HostArrayGet(array, i)));
    if (side >= 0) sides |= 1u << side;
  }
  return true;
}

bool zqPDFAttr::SetDist(ObxObj value, float& out) const {
  const std::optional<HostFixed> points = hostNumber(value);
  if (points) out = PDFtoCSC(*points);
  return points.has_value();
}

bool zqPDFAttr::SetColor(ObxObj value, zqColor& out) {
  std::array<uint8_t, 3> rgb{};
  // Integers and reals may be mixed, as MakeColor writes them. out is set only after all three
  // parts are read, so a bad third part leaves the old colour.
  if (hostArrayLength(value) != 3) return false;
  for (size_t i = 0; i < rgb.size(); ++i) {
    const ObxObj part = HostArrayGet(value, static_cast<int32_t>(i));
    float level = 0;
    if (hostIs(part, kHostReal)) {
      level = static_cast<float>(HostObjGetFixed(part)) / 65536;
    } else if (const auto whole = hostInteger(part)) {
      level = static_cast<float>(*whole);
    } else {
      return false;
    }
    // Clamping before the cast keeps the byte in range: an integer 7 counts as 1 and gives 255.
    // The added half rounds, so 0.5 becomes 128.
    rgb[i] = static_cast<uint8_t>(std::clamp(level, 0.0f, 1.0f) * 255 + 0.5f);
  }
  out.SetRGB(rgb[0], rgb[1], rgb[2]);
  return true;
}

bool zqPDFAttr::SetStyle(ObxObj value, zqLineStyle& out) { return FromName(kStyles, value, out); }

bool zqPDFAttr::GetAttrDict(ObxObj element, ObxObj& out, HostAtom owner) const {
  // out is cleared even when the answer will be false; the loop uses the null to see whether a
  // match came before.
  out = HostObjNewNull();
  const ObxObj attributes = Entry(element, Attributes_K);
  const auto isOwners = [owner](ObxObj dict) {
    return hostIs(dict, kHostDict) && hostName(Entry(dict, Owner_K)) == owner;
  };
  if (isOwners(attributes)) out = attributes;
  bool joined = false;
  for (int32_t i = 0; i < hostArrayLength(attributes); ++i) {
    const ObxObj dict = HostArrayGet(attributes, i);
    if (!isOwners(dict)) continue;
    if (hostIs(out, kHostNull)) {
      out = dict;
      continue;
    }
    // A single match is returned as the document's own object. Only a second one makes a new
    // dictionary, filled from the first match before the others, so that merging leaves the
    // originals alone and earlier keys win: {a 1} and {a 2, b 3} join to {a 1, b 3}. joined keeps
    // a third match from starting over.
    if (!joined) {
      const ObxObj all = HostObjNewDict(TargetDoc(), 0, 4);
      ObxDictAddMissing(all, out);
      out = all;
      joined = true;
    }
    ObxDictAddMissing(out, dict);
  }
  return hostIs(out, kHostDict);
}
