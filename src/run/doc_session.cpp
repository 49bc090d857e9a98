/*
 * Keeps the fonts of one document for a run and gives their host handles back at the end. A font
 * enters through AddToFontCache, which assigns its id and face index; SetCharEncoding then fills
 * its code tables, and equal tables end up shared. Page counts join the document's in
 * ClearFontCache(true), and CheckDocFonts sums them by face index, so it sees only pages closed
 * that way. Fonts registered by dictionary form a second store, which has to be cleared while the
 * first still exists.
 */
#include "run/doc_session.h"

#include <cstdio>
#include <cstring>
#include <string_view>
#include <unordered_set>

#include "host/frame.h"
#include "host/objects.h"

namespace {

constexpr std::uint32_t kManyUnknown = 8;

// The destructor comes through here too, and an exception leaving a destructor ends the program,
// so whatever the host call throws stops here.
void release(HostFont font) {
  if (font == nullptr || !HostElemRelease) return;
  try {
    hostTry([&] { HostElemRelease(font); });
  } catch (...) {
  }
}

/// What is copied of a record when it enters the cache; all counters start at 0.
zqFontAttrsStruct InitFontAttrs(const zqFontAttrsStruct& from) {
  // Code tables, special codes and the face index are not taken over; they start at their defaults
  // and are set afterwards.
  zqFontAttrsStruct to;
  to.host = from.host;
  to.contentFont = from.contentFont;
  to.editFont = from.editFont;
  to.fontDict = from.fontDict;
  to.editDict = from.editDict;
  to.modifiable = from.modifiable;
  to.program = from.program;
  to.spaceWidth = from.spaceWidth;
  to.charactersAdded = from.charactersAdded;
  return to;
}

/// The name of a composite font may end with that of its encoding.
std::string WithoutEncoding(std::string name) {
  for (const std::string_view encoding : {"-Identity-H", "-Identity-V"}) {
    if (name.ends_with(encoding)) name.resize(name.size() - encoding.size());
  }
  return name;
}

std::size_t hashOf(const zqCodeTables& t) {
  // Without padding, equal tables have equal bytes, on which both this hash and the memcmp in
  // ShareTables rely.
  static_assert(std::has_unique_object_representations_v<zqCodeTables>);
  return std::hash<std::string_view>()({reinterpret_cast<const char*>(&t), sizeof t});
}

}  // namespace

// "ABCDEF+Arial" gives "Arial". The minimum of 8 demands a character after the plus, so "ABCDEF+"
// stays whole. The answer points into the argument and lives no longer than it.
const char* zqFaceName(const char* fontName) {
  if (fontName == nullptr) return "";
  return std::strlen(fontName) >= 8 && fontName[6] == '+' ? fontName + 7 : fontName;
}

// The order matters: ClearPDEFonts reads the edit fonts from the cache to leave them to
// ClearFontCache. With the cache emptied first, it would release them a second time.
zqDocSession::~zqDocSession() {
  ClearPDEFonts();
  ClearFontCache(false);
}

void zqDocSession::SetFileInfo(const char* path, const char* name) {
  m_folder = path;
  m_fileName = name;
}

std::uint32_t zqDocSession::AddToFontCache(const zqFontAttrsStruct* attrs) {
  if (attrs == nullptr) return 0;
  const std::uint32_t index = CalculateEffectiveIndex(attrs);
  m_fonts.push_back(std::make_unique<zqFontAttrsStruct>(InitFontAttrs(*attrs)));
  m_fonts.back()->effectiveIndex = index;
  // Unlike the default font, a cached one starts with its space width unknown.
  m_fonts.back()->spaceWidth = 0;
  const std::uint32_t id = FontCount();
  // If a dictionary is added again, the new record gets its own id, but emplace keeps the old
  // entry, so lookups by dictionary still find the first.
  m_fontIds.emplace(attrs->fontDict, id);
  return id;
}

std::uint32_t zqDocSession::CheckFontCache(const zqFontAttrsStruct* attrs) {
  // One object always has the same handle, so the map finds what a comparison with each font would.
  if (attrs == nullptr) return 0;
  const auto found = m_fontIds.find(attrs->fontDict);
  return found != m_fontIds.end() ? found->second : 0;
}

// The pointers lead into the font's table, which a later SetCharEncoding may replace, so they are
// for immediate use.
bool zqDocSession::GetCharEncoding(std::uint32_t id, std::uint8_t code, const wchar_t*& unicode,
                                   const char*& narrow) {
  const zqFontAttrsStruct* font = CheckFontCache(id);
  if (font == nullptr || font->codes == nullptr) return false;
  unicode = font->codes->wide[code];
  narrow = font->codes->narrow[code];
  return true;
}

bool zqDocSession::SetCharEncoding(std::uint32_t id, std::uint8_t code, const wchar_t* unicode,
                                   const char* narrow) {
  if (unicode == nullptr) unicode = L"";
  if (narrow == nullptr) narrow = "";
  zqFontAttrsStruct* font = CheckFontCache(id);
  if (font == nullptr || std::wcslen(unicode) > 7 || std::strlen(narrow) > 7) return false;
  // Turning to another font closes the tables of the previous one. This font then gets a private
  // copy, because its present table may be shared and must not change under other fonts.
  if (m_tablesOf != id) {
    ShareTables();
    font->codes = font->codes != nullptr ? std::make_shared<zqCodeTables>(*font->codes)
                                         : std::make_shared<zqCodeTables>();
    m_tablesOf = id;
  }
  auto& tables = const_cast<zqCodeTables&>(*font->codes);  // its only owner until ShareTables
  // Characters left over behind a shorter text would make tables of the same meaning differ in
  // hash and bytes.
  std::wmemset(tables.wide[code], 0, 8);
  std::memset(tables.narrow[code], 0, 8);
  std::wcscpy(tables.wide[code], unicode);
  std::strcpy(tables.narrow[code], narrow);
  if (code == 0xFF) ShareTables();  // fonts are filled in the order of their codes
  return true;
}

// Most fonts of a document mean the same by their codes, and the tables are 10 KB a font.
void zqDocSession::ShareTables() {
  zqFontAttrsStruct* font = CheckFontCache(m_tablesOf);
  m_tablesOf = 0;
  if (font == nullptr || font->codes == nullptr) return;
  const std::size_t hash = hashOf(*font->codes);
  // An equal hash only nominates a candidate; the bytes decide. The map holds weak pointers, so a
  // table goes with its last font and its dead entry is passed over.
  const auto [begin, end] = m_tables.equal_range(hash);
  for (auto it = begin; it != end; ++it) {
    if (const auto other = it->second.lock();
        other != nullptr && std::memcmp(other.get(), font->codes.get(), sizeof *other) == 0) {
      font->codes = other;
      return;
    }
  }
  m_tables.emplace(hash, font->codes);
}

bool zqDocSession::SetDefault(const zqFontAttrsStruct* attrs) {
  // Once a default exists the answer is true even for null. The default stays outside the cache,
  // so its counts never enter CheckDocFonts.
  if (m_default != nullptr) return true;
  if (attrs == nullptr) return false;
  m_default = std::make_unique<zqFontAttrsStruct>(InitFontAttrs(*attrs));
  m_default->specialCodes[zqSpecialSpace] = 32;
  m_default->docGlyphs = 4;
  m_default->charactersAdded = true;
  return true;
}

// "ABCDEF+Arial-Identity-H" and "GHIJKL+Arial" both reduce to "Arial" and get one index. A
// nameless font takes a new number at each call, so asking twice gives two answers.
std::uint32_t zqDocSession::CalculateEffectiveIndex(const zqFontAttrsStruct* attrs) {
  // Programs write one face in several fonts, of one type for most letters and of another for the rest. What
  // has no name is a face by itself: plain and bold may differ in nothing but their drawings.
  const std::string name = WithoutEncoding(zqFaceName(HostAtomGetString(attrs->host.name)));
  if (name.empty()) return ++m_effectiveCount;
  const auto [it, added] = m_effective.try_emplace({name, kHostNoAtom, kHostNoAtom}, std::uint32_t{0});
  if (added) it->second = ++m_effectiveCount;
  return it->second;
}

void zqDocSession::ClearFontCache(bool keepFonts) {
  if (keepFonts) {
    for (const auto& font : m_fonts) {
      font->docGlyphs += font->pageGlyphs;
      font->docUnknown += font->pageUnknown;
      // Judged page by page, before the page counts are reset: nine unknown glyphs on one page set
      // the mark, five on each of two pages do not.
      font->manyUnknown |= font->pageUnknown > kManyUnknown;
      font->pageGlyphs = font->pageUnknown = 0;
    }
    return;
  }
  for (const auto& font : m_fonts) {
    if (font->editFont != font->contentFont) release(font->editFont);
  }
  if (m_default != nullptr) release(m_default->contentFont);
  m_default.reset();
  m_fonts.clear();
  m_fontIds.clear();
  m_effective.clear();
  m_effectiveCount = 0;
  m_tables.clear();
  // Ids start again from 1. A number kept here could match a new font, and SetCharEncoding would
  // then skip making its tables.
  m_tablesOf = 0;
}

bool zqDocSession::CheckDocFonts(zqList* list) {
  if (list != nullptr) list->Purge();
  struct Face {
    std::uint64_t glyphs = 0, unknown = 0;
    bool flagged = false;
    HostAtom name = kHostNoAtom;
  };
  // Face indexes count from 1, so place 0 stays empty and is never listed.
  std::vector<Face> faces(m_effectiveCount + std::size_t{1});
  std::uint64_t glyphs = 0, unknown = 0;
  bool flagged = false;
  for (const auto& font : m_fonts) {
    Face& face = faces[font->effectiveIndex];
    if (face.name == kHostNoAtom) face.name = font->host.name;
    face.glyphs += font->docGlyphs;
    face.unknown += font->docUnknown;
    face.flagged |= font->manyUnknown;
    flagged |= font->manyUnknown;
    glyphs += font->docGlyphs;
    unknown += font->docUnknown;
  }
  for (const Face& face : faces) {
    if (!face.flagged || list == nullptr) continue;
    list->Append(static_cast<std::uint32_t>(face.unknown), zqFaceName(HostAtomGetString(face.name)),
                 reinterpret_cast<void*>(static_cast<std::uintptr_t>(face.glyphs)), zqNotOwned);
  }
  // With 1000 glyphs and a flagged font, 99 unknown still pass (9900 < 10000) and 100 fail.
  // Without a flagged font the share does not matter.
  return !flagged || unknown * 100 < glyphs * 10;
}

const char* zqDocSession::ClassMapName(std::uint32_t number) {
  static char name[16];
  // The longest result, a negative number of ten digits, takes 13 characters and the terminator.
  std::snprintf(name, sizeof name, "CM%d", static_cast<std::int32_t>(number));
  return name;
}

HostFont zqDocSession::GetPDEFont(ObxObj fontDict) {
  if (!HostObjIsIndirect(fontDict)) return nullptr;
  const auto found = m_hostFonts.find(fontDict);
  return found != m_hostFonts.end() ? found->second : nullptr;
}

bool zqDocSession::AddPDEFont(ObxObj fontDict, HostFont font) {
  if (!HostObjIsIndirect(fontDict) || HostObjGetType(fontDict) != kHostDict) return false;
  m_hostFonts.emplace(fontDict, font);
  return true;
}

void zqDocSession::ClearPDEFonts() {
  std::unordered_set<HostFont> known;
  for (const auto& font : m_fonts) known.insert(font->editFont);
  // The others were made for fonts that could not be read.
  for (const auto& [dict, font] : m_hostFonts) {
    if (!known.contains(font)) release(font);
  }
  m_hostFonts.clear();
}
