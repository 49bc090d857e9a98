#pragma once
#include <map>
#include <memory>
#include <string>
#include <tuple>
#include <unordered_map>
#include <vector>

#include "foundation/list.h"
#include "foundation/rect.h"
#include "foundation/tmpstr.h"
#include "run/font_attrs.h"

/// What a run keeps about its document: the fonts with their glyph counts and character codes, the host's
/// fonts by dictionary, file and language. Page import fills it, knowledge sources read it.
class zqDocSession {
 public:
  zqDocSession() = default;
  ~zqDocSession();
  zqDocSession(const zqDocSession&) = delete;
  zqDocSession& operator=(const zqDocSession&) = delete;

  zqRect m_pageRect;
  zqTmpStr<char> m_folder{256};
  zqTmpStr<char> m_fileName{256};
  zqTmpStr<char> m_language;
  std::int32_t m_nextClassMap = 0;

  void SetFileInfo(const char* path, const char* name);

  /// Answers the record's id, which counts from 1; 0 when there is none. Records never move.
  std::uint32_t AddToFontCache(const zqFontAttrsStruct* attrs);
  zqFontAttrsStruct* CheckFontCache(std::uint32_t id) {
    return id >= 1 && id <= m_fonts.size() ? m_fonts[id - 1].get() : nullptr;
  }
  /// The id of the record of the same font dictionary, not of an equal one; 0 when there is none.
  std::uint32_t CheckFontCache(const zqFontAttrsStruct* attrs);
  std::uint32_t FontCount() const { return static_cast<std::uint32_t>(m_fonts.size()); }

  bool GetCharEncoding(std::uint32_t id, std::uint8_t code, const wchar_t*& unicode, const char*& narrow);
  /// Refuses texts of more than seven characters.
  bool SetCharEncoding(std::uint32_t id, std::uint8_t code, const wchar_t* unicode, const char* narrow);

  /// Keeps the first default font it is given.
  bool SetDefault(const zqFontAttrsStruct* attrs);
  zqFontAttrsStruct* GetDefault() const { return m_default.get(); }

  /// Subsets of one face share an index, and with it their statistics.
  std::uint32_t CalculateEffectiveIndex(const zqFontAttrsStruct* attrs);

  /// At the end of a page the fonts stay and their page counts join those of the document; at the start and
  /// end of a document everything goes.
  void ClearFontCache(bool keepFonts);
  /// Lists the fonts with many unknown glyphs: key unknown glyphs, name, payload (a number) all glyphs. False
  /// when there are some and a tenth or more of the document's glyphs is unknown.
  bool CheckDocFonts(zqList* list);

  /// The next call overwrites the text.
  static const char* ClassMapName(std::uint32_t number);

  HostFont GetPDEFont(ObxObj fontDict);
  bool AddPDEFont(ObxObj fontDict, HostFont font);
  /// Before the font cache is cleared, which gives back the fonts that it knows.
  void ClearPDEFonts();

 private:
  std::vector<std::unique_ptr<zqFontAttrsStruct>> m_fonts;
  std::unique_ptr<zqFontAttrsStruct> m_default;
  std::uint32_t m_effectiveCount = 0;
  std::map<std::tuple<std::string, HostAtom, HostAtom>, std::uint32_t> m_effective;
  std::map<ObxObj, std::uint32_t, ObxObjLess> m_fontIds;
  std::map<ObxObj, HostFont, ObxObjLess> m_hostFonts;
  std::unordered_multimap<std::size_t, std::weak_ptr<const zqCodeTables>> m_tables;
  std::uint32_t m_tablesOf = 0;  // the font whose tables are being filled and belong to it alone

  void ShareTables();
};

/// The name of a font without the prefix that marks a subset; empty for null.
const char* zqFaceName(const char* fontName);
