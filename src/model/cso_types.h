#pragma once
#include <cstdint>

#include "run/run_types.h"

// The value sets of the content objects: kinds, masks and codes that the whole analysis speaks in.

/// What a content object is. Every object has exactly one of these bits, so a set of kinds is a mask.
enum zqCSOType : uint32_t {
  zqTypeOwn = 0,  ///< where a kind is asked for: the object's own
  zqTypeDocument = 0x1,
  zqTypePage = 0x2,
  zqTypeTextLine = 0x4,
  zqTypeTextRun = 0x8,
  zqTypeGraphic = 0x10,  ///< a path of no simpler shape
  zqTypeHorizontalLine = 0x20,
  zqTypeVerticalLine = 0x40,
  zqTypeGraphicLine = 0x80,  ///< a slanted line
  zqTypeRect = 0x100,
  zqTypeParallelogram = 0x200,
  zqTypeImage = 0x400,
  zqTypeFormXObj = 0x800,
  zqTypeCompressed = 0x1000,  ///< many small drawings held as one object
  zqTypeOpaque = 0x2000,      ///< no class makes these
  zqTypeAnnot = 0x4000,
  zqTypeOther = 0x8000,
  zqTypeContainer = 0x10000,  ///< a plain container
  zqTypeParagraph = 0x20000,
  zqTypeFigure = 0x40000,
  zqTypeTable = 0x80000,
  zqTypeTableRow = 0x100000,
  zqTypeTableCell = 0x200000,
  zqTypeArtifact = 0x400000,
  zqTypeRegion = 0x800000,
  zqTypeID = 0x1000000,
  zqTypeName = 0x2000000,
  zqTypeInstruction = 0x4000000,
  zqTypeField = 0x8000000,
  zqTypeFieldGroup = 0x10000000,
  zqTypeSection = 0x20000000,
};

inline constexpr uint32_t zqAllTypes = 0xFFFFFFFF;
inline constexpr uint32_t zqAnyRoot = 0x3;
inline constexpr uint32_t zqAnyLeaf = 0xFFF8;     ///< what is drawn or referred to; a text line is no leaf
inline constexpr uint32_t zqAnyPath = 0x3F0;      ///< every class of vector path
inline constexpr uint32_t zqAnyDrawing = 0x1FF0;  ///< paths, images, form XObjects and compressed groups
inline constexpr uint32_t zqAnyDiagram = 0xC0000;
inline constexpr uint32_t zqAnyContainer = 0x3FFF0000;

/// Where a query takes a number of levels: no limit.
inline constexpr uint32_t zqAnyDepth = 0xFFFFFFFF;
/// Where an outline is coarsened to a grid of 2^shift units: as much as the run does by default.
inline constexpr int32_t zqDefaultShift = -1;

/// Which of an object's shapes is meant.
enum zqPathType : int32_t {
  zqPathOwn = 0,          ///< what the object itself covers
  zqPathClip = 1,         ///< the clip it is drawn under; read only
  zqPathVisible = 2,      ///< what is left of the own shape inside the clip
  zqPathBoth = 3,         ///< setting only: own and visible
  zqPathBothClipped = 4,  ///< setting only: own, and visible cut by the clip
};

/// How far text is turned against the page.
enum zqOrientation : int32_t {
  zqOrientUnknown = -1,
  zqOrientUpright = 0,
  zqOrientCCW = 1,
  zqOrient180 = 2,
  zqOrientCW = 3,
  zqOrientOther = 4,
  zqOrientMixed = 5,  ///< the kids differ
};

/// The direction along a line, then the direction from line to line: Lr is left to right, Bt bottom to top.
/// Modes 0 to 3 are the first turned counter-clockwise by 0 to 3 quarters, 4 to 7 likewise.
enum zqWritingMode : int32_t {
  zqWriteUnknown = -1,
  zqWriteLrTb = 0,
  zqWriteBtLr = 1,
  zqWriteRlBt = 2,
  zqWriteTbRl = 3,
  zqWriteRlTb = 4,
  zqWriteTbLr = 5,
  zqWriteLrBt = 6,
  zqWriteBtRl = 7,
  zqWriteHorz = 8,  ///< horizontal, which way is not settled yet
  zqWriteVert = 9,
  zqWriteOther = 10,
  zqWriteMixed = 11,
};

/// The classes of characters found in a text; masks of them are plain numbers.
enum zqGlyphTypes : uint32_t {
  zqGlyphDigit = 0x1,
  zqGlyphLetter = 0x2,
  zqGlyphPunct = 0x4,
  zqGlyphRadical = 0x10,  ///< also Bopomofo and Yi
  zqGlyphKana = 0x20,
  zqGlyphHangul = 0x40,
  zqGlyphIdeograph = 0x80,  ///< also CJK punctuation and full-width forms
  zqGlyphIndic = 0x100,     ///< also the scripts of South-East Asia
  zqGlyphRightToLeft = 0x200,
  zqGlyphMongolian = 0x400,
  zqGlyphSymbol = 0x800,
  zqGlyphEthiopic = 0x1000,  ///< also Cherokee
  zqGlyphOther = 0x2000,
};
inline constexpr uint32_t zqGlyphsLatin = 0x7;
inline constexpr uint32_t zqGlyphsFarEast = 0xF0;

/// A side of an object on the page, or of a table cell in its writing direction. A set of sides is a mask.
enum zqDirection : uint32_t {
  zqDirNone = 0,
  zqDirTop = 0x1,
  zqDirBottom = 0x2,
  zqDirLeft = 0x4,
  zqDirRight = 0x8,
  zqDirBefore = 0x10,
  zqDirAfter = 0x20,
  zqDirStart = 0x40,
  zqDirEnd = 0x80,
};

enum zqLineStyle : int32_t {
  zqLineNone = 0,
  zqLineDotted = 1,
  zqLineDashed = 2,
  zqLineSolid = 3,
  zqLineDouble = 4,
  zqLineHidden = 5,
  zqLineGroove = 6,
  zqLineRidge = 7,
  zqLineInset = 8,
  zqLineOutset = 9,
};

enum zqAlign : int32_t {
  zqAlignNone = 0,
  zqAlignBefore = 1,
  zqAlignMiddle = 2,
  zqAlignAfter = 3,
  zqAlignStart = 4,
  zqAlignCenter = 5,
  zqAlignEnd = 6,
  zqAlignJustify = 7,
  zqAlignOwn = 8,  ///< in tests and names: the value that the record holds
};

enum zqPlacement : int32_t {
  zqPlaceNone = 0,
  zqPlaceBlock = 1,
  zqPlaceInline = 2,
  zqPlaceBefore = 3,
  zqPlaceAfter = 4,
  zqPlaceStart = 5,
  zqPlaceEnd = 6,
  zqPlaceOwn = 7,  ///< in tests: the value that the record holds
};

/// How far a diagram may move from its place, by either end of the range.
enum zqPlaceRange : uint32_t {
  zqRangeNone = 0,
  zqRangeAny = 0x100,
  zqRangeBefore = 0x200,  ///< up to an anchor object
  zqRangeAfter = 0x400,   ///< from an anchor object on
  zqRangeFixed = 0x800,
};

/// What a paragraph is in the document. It keeps a confidence for each; the highest one decides.
enum zqTextType : int32_t {
  zqTextPlain = 0,  ///< nothing known; written as "P"
  zqTextCaption = 1,
  zqTextAsItStands = 2,  ///< no item, heading or note, and no later step cuts it
  zqTextRunningHead = 3,
  zqTextRunningFoot = 4,
  zqTextBody = 5,
  zqTextHeading = 6,  ///< level not known
  zqTextHeading1 = 7,
  zqTextHeading2 = 8,
  zqTextHeading3 = 9,
  zqTextHeading4 = 10,
  zqTextHeading5 = 11,
  zqTextHeading6 = 12,
  zqTextListItem = 13,
  zqTextTocItem = 14,
  zqTextOwn = 15,  ///< in names: the paragraph's own type
};
inline constexpr int32_t zqNumTextTypes = 15;

/// Why a paragraph keeps its line breaks; masks of them are plain numbers.
enum zqFixedFormatType : uint32_t {
  zqFormatLayout = 0x1,
  zqFormatFixed = 0x2,
  zqFormatPitch = 0x4,
  zqFormatTitle = 0x8,
  zqFormatLeaders = 0x10,
};

enum zqArtType : int32_t {
  zqArtNone = 0,
  zqArtPagination = 1,
  zqArtLayout = 2,
  zqArtPrint = 3,
  zqArtBackground = 4,
  zqArtOwn = 5,  ///< in names: the artifact's own kind
};

/// The texts that a container hands directly to its structure element.
enum zqDirectKey : int32_t {
  zqKeyAny = -1,  ///< in tests
  zqKeyTitle = 0,
  zqKeyActualText = 1,
  zqKeyAlternateText = 2,
  zqKeyLanguage = 3,
  zqKeyExpansion = 4,
};
inline constexpr int32_t zqNumDirectKeys = 5;

enum zqDecoration : int32_t {
  zqDecorNone = 0,
  zqDecorUnderline = 1,
  zqDecorOverline = 2,
  zqDecorLineThrough = 3,
};

enum zqListNumberingType : int32_t {
  zqNumberNone = -1,
  zqNumberDisc = 0,
  zqNumberCircle = 1,
  zqNumberSquare = 2,
  zqNumberDecimal = 3,
  zqNumberUpperRoman = 4,
  zqNumberLowerRoman = 5,
  zqNumberUpperAlpha = 6,
  zqNumberLowerAlpha = 7,
};

/// Why drawings were gathered into one group.
enum zqCompressType : uint32_t {
  zqCompressDefault = 0,
  zqCompressBlend = 1,
  zqCompressLocal = 2,
  zqCompressTouch = 4,
};

/// When a tree is checked; every tree passes.
enum zqCheckStructLevel : int32_t { zqCheckLoaded = 1, zqCheckBeforeSave = 2, zqCheckStep = 8 };
