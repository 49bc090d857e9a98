#pragma once
#include <array>
#include <memory>

#include "host/content.h"

struct _t_FTFontData;

/// The characters that write-back may have to add to a font. Their places index the arrays below.
enum zqSpecialChar : std::int32_t {
  zqSpecialSpace = 0,
  zqSpecialSoftHyphen = 1,
  zqSpecialLineFeed = 2,
  zqSpecialTab = 3,
  zqSpecialCount = 4,
};

/// What the 256 codes of a single-byte font mean: up to seven characters each, as narrow and as Unicode text.
struct zqCodeTables {
  char narrow[256][8]{};
  wchar_t wide[256][8]{};
};

/// What the engine knows of one font of the document. Page import fills it, the document session keeps it for
/// the whole run, text runs name it by its 1-based id.
struct zqFontAttrsStruct {
  HostFontAttrs host{};
  std::array<std::uint16_t, zqSpecialCount> specialCodes{};  ///< The font's codes for them, 0 while unknown.
  std::array<bool, zqSpecialCount> specialCreated{};         ///< The code was made in the run's default font.
  std::array<bool, zqSpecialCount> specialInserted{};        ///< The code is new to the font itself.
  std::int16_t spaceWidth = 0;      ///< Advance of the space in thousandths of text space, 0 while unknown.
  std::int32_t averageSpacing = 0;  ///< Learned from the lines of the page; 0 while unknown.
  std::shared_ptr<const zqCodeTables> codes;  ///< Null for a composite font. Equal tables are shared.
  HostFont contentFont = nullptr;             ///< The font as the page content uses it.
  HostFont editFont = nullptr;                ///< The one that text write-back uses.
  ObxObj fontDict{};
  ObxObj editDict{};  ///< The dictionary that text write-back edits.
  bool modifiable = false;
  bool isBoldWithoutName = false;    ///< See IsBoldWithoutName.
  std::uint32_t effectiveIndex = 0;  ///< Shared by the subsets of one face.
  _t_FTFontData* program = nullptr;  ///< The font library's record.
  float glyphScale = 1;              ///< How large its letters are, beside the text size.
  std::uint32_t pageGlyphs = 0;
  std::uint32_t pageUnknown = 0;
  std::uint32_t docGlyphs = 0;
  std::uint32_t docUnknown = 0;
  bool manyUnknown = false;  ///< More than eight unknown glyphs on one page.
  bool charactersAdded =
      false;  ///< A page uses a code that was added, so the font's ToUnicode must be written.
  bool spaceMeasured = false;  ///< The space width was looked for, also when it was not found.
};
