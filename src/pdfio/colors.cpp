/*
 * Turns the colours of a graphics state into zqColor values: the kind of space, its components as
 * bytes, and an RGB equivalent. SetColor goes through GetColorFromSpec, which remembers the last
 * colour, to MakeColor, which asks the cache about spaces that are not plain device ones. What is
 * not known there is sorted by family in GetColorValues, which is called again for the space
 * beneath a pattern or an indexed space. The cache in m_colors is ordered by use, the latest at
 * the back.
 */
#include <algorithm>
#include <cstring>
#include <iterator>

#include "host/atoms.h"
#include "host/numbers.h"
#include "host/object_read.h"
#include "host/support.h"
#include "model/cso.h"
#include "pdfio/fixed.h"
#include "pdfio/pdf_data.h"

namespace {

// The spaces beside the device spaces, as colours are numbered by.
constexpr auto kCalGray = static_cast<zqColorType>(4);
constexpr auto kCalRGB = static_cast<zqColorType>(5);
constexpr auto kCalCMYK = static_cast<zqColorType>(6);
constexpr auto kLab = static_cast<zqColorType>(7);
constexpr auto kICCBased = static_cast<zqColorType>(8);
constexpr auto kSeparation = static_cast<zqColorType>(10);
constexpr auto kDeviceN = static_cast<zqColorType>(11);

/// The null object behind the end of an array.
ObxObj ElementOf(ObxObj array, int32_t index) {
  return index < hostArrayLength(array) ? HostArrayGet(array, index) : HostObjNewNull();
}

/// The name of a space, or the family that an array begins with.
HostAtom FamilyOf(ObxObj space) { return hostName(hostIs(space, kHostArray) ? ElementOf(space, 0) : space); }

bool IsPattern(ObxObj space) { return FamilyOf(space) == SL_Atoms::Pattern_K; }

// Subtracts in 64 bits and clamps, so values far apart end at the limit instead of wrapping round.
HostFixed Difference(HostFixed a, HostFixed b) { return zqClampCoord(int64_t{a} - b); }

/// The bytes from the start of a stream up to size; false when it is shorter.
bool ReadStart(ObxObj stream, int32_t size, uint8_t* out) {
  // Closes the stream on the way out, also when the read comes up short.
  struct Open {
    HostStream stream;
    ~Open() { HostStreamClose(stream); }
  } const open{HostStreamOpenDecoded(stream, kHostStreamDecoded)};
  return open.stream != nullptr && HostStreamRead(out, 1, size, open.stream) == size;
}

}  // namespace

void zqPDFData::SetColor(zqCSO* object, const HostGState& state, bool fill, bool stroke) {
  if (fill) GetColorFromSpec(state.fill, object->m_fillColor);
  if (stroke) GetColorFromSpec(state.stroke, object->m_strokeColor);
}

// Objects in a row often share a colour, so one that equals the last is not made again. A colour
// without a space is made anew each time.
void zqPDFData::GetColorFromSpec(const HostColorSpec& spec, zqColor& out) {
  const HostColorSpec& last = m_last.spec;
  if (spec.space == nullptr || spec.space != last.space || spec.value != last.value ||
      !std::equal(std::begin(spec.components), std::end(spec.components), last.components)) {
    m_last.color = MakeColor(spec);
    m_last.spec = spec;
  }
  out = m_last.color;
}

zqColor zqPDFData::MakeColor(const HostColorSpec& spec) {
  ObxObj space = HostObjNewNull();
  if (spec.space != nullptr) HostColorSpaceGetName(spec.space, &space);
  if (!IsSimpleDeviceColorSpace(space)) {
    // Copied at once, because the pointer leads into the cache and holds only until that changes.
    if (const zqColor* const known = CheckColorCache(spec)) return *known;
  }
  int32_t count = 0;
  uint8_t bytes[kMaxComponents] = {};
  bool indexed = false;
  const zqColorType kind = GetColorValues(space, spec.components, count, bytes, indexed);

  // Middle grey stays for what cannot be converted: an unset colour, or a pattern without
  // components.
  uint8_t rgb[3] = {127, 127, 127};
  if (kind == zqColorGray || kind == kCalGray) {
    std::fill_n(rgb, 3, bytes[0]);
  } else if (kind == zqColorRGB || kind == kCalRGB) {
    std::copy_n(bytes, 3, rgb);
  } else if (kind == zqColorCMYK || kind == kCalCMYK) {
    // Ink and black are both taken from white: cyan 100 and black 50 leave red 255 - 100 - 50 =
    // 105. Sums over 255 would fall below zero and end at 0.
    for (int i = 0; i < 3; ++i) rgb[i] = static_cast<uint8_t>(std::max(255 - bytes[i] - bytes[3], 0));
  } else if (kind != zqColorUnset && count > 0) {
    HostFixed parts[3] = {};
    HostColorSpecToRGB(&spec, parts);
    for (int i = 0; i < 3; ++i) {
      // Half a unit is added to round: a part of 0.5 gives 127.5, then 128. The clamp keeps parts
      // outside 0 to 1 within a byte.
      const int64_t scaled = int64_t{ZQFixedMul(255 * kHostFixedOne, parts[i])} + kHostFixedOne / 2;
      rgb[i] = static_cast<uint8_t>(std::clamp<int64_t>(scaled / kHostFixedOne, 0, 255));
    }
  }
  zqColor color;
  color.Set(kind, count, bytes, HostObjIsIndirect(space) ? HostObjGetID(space) : 0, rgb);
  // The range test needs the device kinds to be neighbours in zqColorType. An indexed space over a
  // device space comes back with a device kind, but it had to be looked up in a table, so it is
  // cached as well.
  const bool device = kind >= zqColorGray && kind <= zqColorCMYK;
  if (kind != zqColorUnset && (!device || indexed)) {
    UpdateColorCache(space, spec.value, count, spec.components, color);
  }
  return color;
}

// --- Components

zqColorType zqPDFData::GetColorValues(ObxObj space, const HostFixed* values, int32_t& count, uint8_t* bytes,
                                      bool& indexed) {
  count = 0;
  // For families whose components already run from 0 to 1.
  const auto plain = [&](int32_t n, zqColorType kind) {
    count = n;
    GetCompValues(n, values, bytes);
    return kind;
  };
  const HostAtom family = FamilyOf(space);
  if (family == kHostNoAtom) return zqColorUnset;
  // As a bare name only the device spaces and the pattern are known; the families below need the
  // array with their parameters.
  if (!hostIs(space, kHostArray)) {
    if (family == SL_Atoms::DevGray_K) return plain(1, zqColorGray);
    if (family == SL_Atoms::DevRGB_K) return plain(3, zqColorRGB);
    if (family == SL_Atoms::DevCMYK_K) return plain(4, zqColorCMYK);
    return family == SL_Atoms::Pattern_K ? zqColorPattern : zqColorUnset;
  }
  if (family == SL_Atoms::CalGray_K) return plain(1, kCalGray);
  if (family == SL_Atoms::CalRGB_K) return plain(3, kCalRGB);
  if (family == SL_Atoms::CalCMYK_K) return plain(4, kCalCMYK);
  if (family == SL_Atoms::Separation_K) return plain(1, kSeparation);
  if (family == SL_Atoms::Pattern_K) return GetPattern(space, values, count, bytes, indexed);
  if (family == SL_Atoms::ICC_K) return GetICC(space, values, count, bytes);
  if (family == SL_Atoms::Lab_K) {
    // Entries of an index table arrive here as fractions from 0 to 1, so the range of the space
    // must not be applied to them.
    if (indexed) return plain(3, kLab);
    count = 3;
    return GetLab(space, values, bytes);
  }
  if (family == SL_Atoms::DeviceN_K) {
    const int32_t n = GetNumDeviceNVals(space);
    // More components than bytes has room for are refused before anything is written.
    return n <= kMaxComponents ? plain(n, kDeviceN) : zqColorUnset;
  }
  // The flag lets one table through. An indexed space based on another finds it set and ends as
  // unset, which also ends the recursion. The caller uses it to decide about caching.
  if (family == SL_Atoms::Indexed_K && !indexed) {
    indexed = true;
    return GetIndexed(space, values, count, bytes, indexed);
  }
  return zqColorUnset;
}

zqColorType zqPDFData::GetPattern(ObxObj space, const HostFixed* values, int32_t& count, uint8_t* bytes,
                                  bool& indexed) {
  count = 0;
  const ObxObj under = ElementOf(space, 1);
  // No space beneath means a pattern that brings its own colours. Otherwise count and bytes
  // describe the colour beneath, while the kind stays pattern.
  if (hostIs(under, kHostNull)) return zqColorPattern;
  if (IsPattern(under)) return zqColorUnset;
  return GetColorValues(under, values, count, bytes, indexed) != zqColorUnset ? zqColorPattern : zqColorUnset;
}

zqColorType zqPDFData::GetICC(ObxObj space, const HostFixed* values, int32_t& count, uint8_t* bytes) {
  count = GetNumICCVals(space);
  if (count == 0) return zqColorUnset;
  // The range holds a pair for each component: number 2 has its bounds at 4 and 5. Where a bound
  // is missing, 0 and 1 are used.
  const ObxObj range = HostDictGet(HostStreamGetDict(ElementOf(space, 1)), SL_Atoms::Range_K);
  for (int32_t i = 0; i < count; ++i) bytes[i] = AdjustRange(range, 2 * i, 0, kHostFixedOne, values[i]);
  return kICCBased;
}

zqColorType zqPDFData::GetLab(ObxObj space, const HostFixed* values, uint8_t* bytes) {
  const ObxObj dict = ElementOf(space, 1);
  if (!hostIs(dict, kHostDict)) return zqColorUnset;
  constexpr HostFixed kHundred = 100 * kHostFixedOne;
  const ObxObj range = HostDictGet(dict, SL_Atoms::Range_K);
  // Lightness runs from 0 to 100 whatever the dictionary says, so the null object is passed for
  // its range. The other two take theirs from places 0 and 2: with -100 to 100 a value of 0 lies
  // at 0.5 and gives 127.
  bytes[0] = AdjustRange(HostObjNewNull(), 0, 0, kHundred, values[0]);
  bytes[1] = AdjustRange(range, 0, -kHundred, kHundred, values[1]);
  bytes[2] = AdjustRange(range, 2, -kHundred, kHundred, values[2]);
  return kLab;
}

zqColorType zqPDFData::GetIndexed(ObxObj space, const HostFixed* values, int32_t& count, uint8_t* bytes,
                                  bool& indexed) {
  const ObxObj base = ElementOf(space, 1), table = ElementOf(space, 3);
  const int32_t n = NumColorVals(base);
  const auto highest = hostInteger(ElementOf(space, 2));
  if (n < 1 || n > kMaxComponents || !highest) return zqColorUnset;
  // An index above the highest one takes the highest, and the clamp keeps it within the 256
  // entries that the buffer holds: 300 with a highest of 15 gives 15.
  const int32_t index = std::clamp(std::min(values[0] / kHostFixedOne, *highest), 0, 255);

  uint8_t entries[256 * kMaxComponents];
  // The table is read just to the end of the chosen entry. Index 2 with three components needs 9
  // bytes and uses the last three, so a table cut off further on still serves.
  const int32_t end = (index + 1) * n;
  if (const auto text = hostString(table)) {
    if (text->size() < static_cast<size_t>(end)) return zqColorUnset;
    std::memcpy(entries, text->data(), static_cast<size_t>(end));
  } else if (!hostIs(table, kHostStreamObj) || !ReadStart(table, end, entries)) {
    return zqColorUnset;
  }
  HostFixed parts[kMaxComponents] = {};
  for (int32_t i = 0; i < n; ++i) {
    // Makes a fraction of each byte, 255 becoming 1, as the base space takes its components.
    parts[i] = ZQFixedDiv(entries[end - n + i] * kHostFixedOne, 255 * kHostFixedOne);
  }
  return GetColorValues(base, parts, count, bytes, indexed);
}

// How many components a colour of the space has, and so how long a table entry over it is. 0 means
// that the space cannot be used.
int32_t zqPDFData::NumColorVals(ObxObj space) {
  const HostAtom family = FamilyOf(space);
  if (family == kHostNoAtom) return 0;
  if (!hostIs(space, kHostArray)) {
    return family == SL_Atoms::DevGray_K   ? 1
           : family == SL_Atoms::DevRGB_K  ? 3
           : family == SL_Atoms::DevCMYK_K ? 4
                                           : 0;
  }
  if (family == SL_Atoms::Indexed_K || family == SL_Atoms::Separation_K || family == SL_Atoms::CalGray_K)
    return 1;
  if (family == SL_Atoms::CalRGB_K || family == SL_Atoms::Lab_K) return 3;
  if (family == SL_Atoms::CalCMYK_K) return 4;
  if (family == SL_Atoms::ICC_K) return GetNumICCVals(space);
  if (family == SL_Atoms::DeviceN_K) return GetNumDeviceNVals(space);
  return family == SL_Atoms::Pattern_K ? GetNumPatternVals(space) : 0;
}

int32_t zqPDFData::GetNumICCVals(ObxObj space) {
  const ObxObj profile = ElementOf(space, 1);
  if (!hostIs(profile, kHostStreamObj)) return 0;
  const int32_t n = hostInteger(HostDictGet(HostStreamGetDict(profile), SL_Atoms::N_K)).value_or(0);
  // A count outside the room for components is treated like a missing profile.
  return n >= 1 && n <= kMaxComponents ? n : 0;
}

// One component for each name in the list. No limit is applied here, so callers compare with
// kMaxComponents before they fill a buffer.
int32_t zqPDFData::GetNumDeviceNVals(ObxObj space) { return hostArrayLength(ElementOf(space, 1)); }

int32_t zqPDFData::GetNumPatternVals(ObxObj space) {
  const ObxObj under = ElementOf(space, 1);
  // A pattern over a pattern has no components; stopping here also ends the recursion through
  // NumColorVals.
  return IsPattern(under) ? 0 : NumColorVals(under);
}

void zqPDFData::GetCompValues(int32_t count, const HostFixed* values, uint8_t* bytes) {
  std::transform(values, values + count, bytes, GetCompValue);
}

// Cuts off instead of rounding: 0.5 gives 127. Values outside 0 to 1 end at 0 or 255.
uint8_t zqPDFData::GetCompValue(HostFixed value) {
  return static_cast<uint8_t>(std::clamp(ZQFixedMul(255 * kHostFixedOne, value) / kHostFixedOne, 0, 255));
}

uint8_t zqPDFData::AdjustRange(ObxObj range, int32_t index, HostFixed low, HostFixed high, HostFixed value) {
  // Each bound falls back to its default by itself.
  const HostFixed from = hostNumber(ElementOf(range, index)).value_or(low);
  const HostFixed to = hostNumber(ElementOf(range, index + 1)).value_or(high);
  return GetCompValue(ZQFixedDiv(Difference(value, from), Difference(to, from)));
}

bool zqPDFData::IsSimpleDeviceColorSpace(ObxObj space) {
  const HostAtom name = hostName(space);
  return name != kHostNoAtom &&
         (name == SL_Atoms::DevGray_K || name == SL_Atoms::DevRGB_K || name == SL_Atoms::DevCMYK_K);
}

// --- The cache

bool zqPDFData::InitializeColorCache() {
  FinalizeColorCache();
  return true;
}

void zqPDFData::FinalizeColorCache() { m_colors.clear(); }

const zqColor* zqPDFData::CheckColorCache(const HostColorSpec& spec) {
  if (m_colors.empty() || spec.space == nullptr) return nullptr;
  ObxObj space{};
  HostColorSpaceGetName(spec.space, &space);
  // Searched from the back, where the colours used last are.
  for (size_t i = m_colors.size(); i-- > 0;) {
    const CachedColor& known = m_colors[i];
    if (known.value != spec.value || HostObjEqual(known.space, space) == 0 ||
        !std::equal(known.values.begin(), known.values.begin() + known.count, spec.components)) {
      continue;
    }
    const auto found = m_colors.begin() + static_cast<ptrdiff_t>(i);
    // Moves the hit to the back and keeps the order of the rest: A B C with a hit on A becomes B C
    // A. The entry at the front is thus the one unused for longest.
    std::rotate(found, found + 1, m_colors.end());
    return &m_colors.back().color;
  }
  return nullptr;
}

void zqPDFData::UpdateColorCache(ObxObj space, HostColorValue value, int32_t count, const HostFixed* values,
                                 const zqColor& color) {
  // Makes room by dropping the front entry, before the new one is added and a reference to it
  // taken.
  if (m_colors.size() == kCachedColors) m_colors.erase(m_colors.begin());
  CachedColor& entry = m_colors.emplace_back();
  entry = {space, value, std::clamp(count, 0, kMaxComponents), {}, color};
  // The clamped count keeps the copy within the array of the entry.
  std::copy_n(values, entry.count, entry.values.begin());
}
