#include "fonts/ft_records.h"

#include <algorithm>

const char* GlyphNames::name(std::int32_t index) const {
  return index >= 0 && index < count() ? entries_[static_cast<std::size_t>(index)].name : nullptr;
}

const char* GlyphNames::fullName(std::int32_t index) const {
  return index >= 0 && index < count() ? entries_[static_cast<std::size_t>(index)].fullName : nullptr;
}

std::int32_t GlyphNames::find(std::string_view name) const {
  const auto found = first_.find(name);
  return found == first_.end() ? -1 : found->second;
}

std::int32_t GlyphNames::add(std::string_view fullName) {
  fullName = fullName.substr(0, fullName.find('\0'));
  texts_.emplace_back(fullName);
  Entry entry{texts_.back().c_str(), texts_.back().c_str()};
  const std::size_t dot = fullName.find('.');
  if (dot != std::string_view::npos && dot != 0 && dot + 1 != fullName.size()) {
    texts_.emplace_back(fullName.substr(0, dot));
    entry.name = texts_.back().c_str();
  }
  append(entry);
  return count() - 1;
}

void GlyphNames::use(const _t_SortList& table) {
  clear();
  entries_.reserve(static_cast<std::size_t>(table.count));
  first_.reserve(static_cast<std::size_t>(table.count));
  for (std::int32_t i = 0; i < table.count; ++i) append({table.names[i], table.names[i]});
}

void GlyphNames::clear() {
  entries_.clear();
  first_.clear();
  texts_.clear();
}

void GlyphNames::append(Entry entry) {
  first_.try_emplace(entry.name, count());
  entries_.push_back(entry);
}

void UniTable::store(std::uint16_t code, const std::uint16_t* values, std::int32_t count) {
  constexpr std::size_t kMostPooled = 1'000'000;
  UniEntry& entry = entries.at(code);
  entry.set = true;
  entry.inFile = false;
  entry.count = static_cast<std::uint8_t>(std::clamp(count, 0, 255));
  if (entry.count == 1) entry.value = values[0];
  if (entry.count < 2) return;
  if (pool.size() + entry.count > kMostPooled) {
    entry.count = 1;
    entry.value = kUnknownUnicode;
    return;
  }
  // Codes may share a sequence, so an old one is never written over.
  entry.offset = static_cast<std::uint32_t>(pool.size());
  pool.insert(pool.end(), values, values + entry.count);
}

std::uint16_t EncodingMap::cid(std::uint16_t code) const {
  if (identity && !cids.touched(code >> 8)) return code;
  return cids[code];
}

namespace {

template <class Range>
const Range* find(const std::vector<Range>& ranges, std::uint16_t cid) {
  const auto after =
      std::upper_bound(ranges.begin(), ranges.end(), cid,
                       [](std::uint16_t value, const Range& range) { return value < range.first; });
  if (after == ranges.begin()) return nullptr;
  const Range& range = *(after - 1);
  return cid <= range.last ? &range : nullptr;
}

}  // namespace

std::int16_t CidMetrics::width(std::uint16_t cid) const {
  const Widths* range = find(widths, cid);
  return range ? range->width : defaultWidth;
}

CidMetrics::Verticals CidMetrics::vertical(std::uint16_t cid) const {
  if (const Verticals* range = find(verticals, cid)) return *range;
  return {cid, cid, defaultW1y, static_cast<std::int16_t>(width(cid) >> 1), defaultVy};
}

UniView unicodeOf(const _t_FTFontData& font, std::uint16_t code) {
  static const std::uint16_t unknown = kUnknownUnicode;
  const auto view = [](const UniTable& table, const UniEntry& entry) {
    return UniView{entry.count > 1 ? table.pool.data() + entry.offset : &entry.value, entry.count, false};
  };
  const UniEntry& own = font.unicode.entries[code];
  if (own.set) return view(font.unicode, own);
  if (!font.singleByte && font.encoding) {
    const std::uint16_t cid = font.encoding->cid(code);
    if (font.collection) return view(*font.collection, font.collection->entries[cid]);
    if (font.identityCollection) {
      static std::uint16_t number;
      number = font.codesAreText ? code : cid;
      return {&number, 1, !font.codesAreText};
    }
  }
  return {&unknown, 1, false};
}

_t_FTData::~_t_FTData() {
  while (fonts) fonts = std::move(fonts->next);
}

void AddUniUVs(_t_FTFontData* font, std::uint16_t code, const _t_UVs* sequence) {
  AddUniUns16(font, code, sequence->value, std::min<std::int32_t>(sequence->count, 7));
}

void AddUniUns16(_t_FTFontData* font, std::uint16_t code, const std::uint16_t* values, std::int32_t count) {
  if (font->singleByte && code > 0xFF) return;
  font->unicode.store(code, values, count);
}

void AddUniBytes(_t_FTFontData* font, std::uint16_t code, const std::uint8_t* bytes, std::int32_t count) {
  if (code < font->firstCode || code > font->lastCode) return;
  std::uint16_t values[255];
  const std::int32_t pairs = std::clamp(count / 2, 0, 255);
  for (std::int32_t i = 0; i < pairs; ++i) {
    values[i] = static_cast<std::uint16_t>(bytes[2 * i] << 8 | bytes[2 * i + 1]);
  }
  AddUniUns16(font, code, values, pairs);
  if (!font->singleByte || code <= 0xFF) font->unicode.entries.at(code).inFile = true;
}
