#pragma once
#include <cstdint>

// The value sets of the form objects.

/// What a form object is. Every object has exactly one of these bits, so a set of kinds is a mask.
enum zqFormType : uint32_t {
  zqFormNone = 0,
  // What is gathered from the page, and the cells that its lines make.
  zqFormOrthLine = 0x1,
  zqFormEnclosure = 0x2,
  zqFormStaticText = 0x4,
  zqFormFormCell = 0x8,
  // Groups.
  zqFormPageRoot = 0x100,
  zqFormFieldGrp = 0x200,  ///< a field with its label and its cell or box
  zqFormLogicGrp = 0x400,
  zqFormTableRow = 0x800,
  zqFormTable = 0x1000,
  zqFormToggleGrp = 0x2000,
  zqFormRadioGrp0 = 0x4000,  ///< all buttons may be off
  zqFormRadioGrp1 = 0x8000,  ///< exactly one is on
  // Fields for text.
  zqFormFillInUL = 0x10000,   ///< on a fill-in line
  zqFormFillInSL = 0x20000,   ///< of one line, in a box
  zqFormFillInML = 0x40000,   ///< of several lines, in a box
  zqFormFillInTbl = 0x80000,  ///< in a cell of a table
  zqFormOpenComb = 0x100000,  ///< a box for each character, open at the top
  zqFormCloseComb = 0x200000,
  zqFormDigSig = 0x400000,
  // Buttons that are on or off: alone, and in each of the three groups.
  zqFormToggleBtn = 0x1000000,
  zqFormTogGrpBtn = 0x2000000,
  zqFormRadioBtn0 = 0x4000000,
  zqFormRadioBtn1 = 0x8000000,
  // Fields that only come with a document.
  zqFormListBox = 0x10000000,
  zqFormComboBox = 0x20000000,
  zqFormGenField = 0x40000000,
};

inline constexpr uint32_t zqFormAll = 0xFFFFFFFF;
inline constexpr uint32_t zqFormMarks = zqFormOrthLine | zqFormEnclosure | zqFormStaticText;  ///< printed
inline constexpr uint32_t zqFormBoxes = zqFormEnclosure | zqFormFormCell;
inline constexpr uint32_t zqFormOtherDrawings = 0xF0;  ///< reserved
inline constexpr uint32_t zqFormGroups = 0xFF00;
inline constexpr uint32_t zqFormRadioGroups = zqFormRadioGrp0 | zqFormRadioGrp1;
inline constexpr uint32_t zqFormToggleGroups = zqFormToggleGrp | zqFormRadioGroups;
inline constexpr uint32_t zqFormStrings = 0x7F0000;
inline constexpr uint32_t zqFormCombs = zqFormOpenComb | zqFormCloseComb;
inline constexpr uint32_t zqFormToggles = 0xF000000;
inline constexpr uint32_t zqFormRadioButtons = zqFormRadioBtn0 | zqFormRadioBtn1;
inline constexpr uint32_t zqFormGenerals = 0x70000000;
inline constexpr uint32_t zqFormFields = zqFormStrings | zqFormToggles | zqFormGenerals;

enum zqBoxShape : int32_t { zqBoxNone = 0, zqBoxOval = 1, zqBoxSquare = 2, zqBoxDiamond = 3 };

enum class zqLineType : int32_t { kNone = 0, kSolid = 1, kDashed = 2, kDotted = 3, kDashDot = 4 };

/// A side of a ruling line.
enum zqCrossType : int32_t {
  zqCrossNone = 0,
  zqCrossBefore = 1,  ///< above a horizontal line, left of a vertical one
  zqCrossAfter = 2,
};

/// A side of a cell, or a direction seen from a field.
enum zqHeading : uint32_t {
  zqHeadingTop = 0,
  zqHeadingBottom = 1,
  zqHeadingLeft = 2,
  zqHeadingRight = 3,
  zqHeadingAny = 4,
};
inline constexpr zqHeading zqHeadings[] = {zqHeadingTop, zqHeadingBottom, zqHeadingLeft, zqHeadingRight};

/// How the side of a cell meets that of its neighbour. A side with several neighbours has several bits.
enum zqBorderType : uint32_t {
  zqBorderNone = 0,
  zqBorderAligned = 1,
  zqBorderOverlap = 2,
  zqBorderWithin = 4,    ///< the neighbour is wider
  zqBorderContains = 8,  ///< the neighbour is narrower
};

/// Where a cell has something printed in it.
enum zqCellFill : uint32_t {
  zqCellUnknown = 0,
  zqCellEmpty = 1,
  zqCellLabelTop = 2,
  zqCellLabelLeft = 3,
  zqCellLabelTopLeft = 4,
  zqCellFull = 5,  ///< no room is left to write in
};

struct zqFormColor {
  uint8_t red = 255, green = 255, blue = 255;
  bool operator==(const zqFormColor&) const = default;
};
