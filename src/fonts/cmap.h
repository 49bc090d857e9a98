#pragma once
#include <string>
#include <string_view>

#include "fonts/ft_records.h"
#include "fonts/ps_tokens.h"
#include "host/support.h"

// CMap files and streams: which glyph number a code of a Type 0 font stands for, and which text a glyph
// number of a character collection stands for.

/// What one CMap and all that it refers to may cost. References may lead back to themselves, and a range of
/// all codes takes 20 bytes of text.
struct CMapBudget {
  std::int32_t references = 16;      ///< How often "usecmap" and "UseCMap" are still followed.
  std::int64_t stores = 16'000'000;  ///< Codes that may still be stored.
};

/// Where a CMap's entries go: an encoding map for codes, or a table of text for glyph numbers.
struct CMapTarget {
  EncodingMap* encoding = nullptr;
  UniTable* unicode = nullptr;
};

/// Copies the path of the host's CMap folder. err -16 when the host has none.
void CMapGetDirectory(std::string* folder, std::int32_t* err);

/// The last eight tokens; the newest at index.
struct CMapWindow {
  _t_StmToken tokens[8];
  unsigned index = 0;
  const _t_StmToken& back(unsigned steps) const { return tokens[(index - steps) % 8]; }
};

/// Where the reading of one CMap stands. A CMap that it uses is read with a state of its own.
struct CMapParseState {
  std::int32_t state = 0;       ///< The section and the position in its current entry.
  std::int32_t fontNumber = 0;  ///< Of the last "usefont"; nothing needs it.
  std::uint32_t low = 0, high = 0;
  std::uint32_t currentCode = 0;  ///< The next code of a destination array.
  CMapTarget target;
  CMapBudget* budget = nullptr;
};

/// Acts on the newest token; false ends the reading.
bool ParseCMapToken(_t_FTData*, const CMapWindow&, CMapParseState*, std::int32_t* err);

/// Reads CMap text from any source. A broken text ends the reading quietly; what was stored stays.
void ParseCMapText(_t_FTData*, StmReadProc, void* context, CMapTarget, CMapBudget*, std::int32_t* err);

/// Reads the CMap file of that name from the document's folder. err -16 when there is none, or when the name
/// could lead out of the folder.
void ParseCMapFile(_t_FTData*, std::string_view name, CMapTarget, CMapBudget*, std::int32_t* err);

/// Reads a CMap stream of the file into an encoding map, and before it the one that its "UseCMap" names.
void ParseCMapStream(_t_FTData*, ObxObj stream, EncodingMap*, CMapBudget*, std::int32_t* err);

/// The built-in "Identity-H" and "Identity-V"; null for any other name.
std::shared_ptr<const EncodingMap> SetIdentityCMap(std::string_view name);

/// From the text of one code of a range to that of the next. The standard forbids ranges that run past a last
/// byte of 255, but the published CMaps have them, and mean the next character.
inline void AdvanceRangeText(std::string& bytes) {
  if (!bytes.empty() && ++bytes.back() == 0 && bytes.size() > 1) ++bytes[bytes.size() - 2];
}
