#pragma once
#include <cstdint>

// What a run is told and what it knows of itself, as codes and masks.

/// The passes of a run, each a tree of knowledge sources in the script.
enum zqKSPassType : std::int32_t {
  zqPassStandardInitial = 0,
  zqPassStandardReload = 1,
  zqPassStandardMirror = 2,
  zqPassStandardInteractive = 3,
  zqPassStandardFinal = 4,
  zqPassStandardDocument = 5,
  zqPassTablePickerPage = 6,
  zqPassTablePickerDoc = 7,
  zqPassTableCellPage = 8,
  zqPassFormInitial = 9,
  zqPassFormReload = 10,
  zqPassFormMirror = 11,
  zqPassFormInteractive = 12,
  zqPassFormFinal = 13,
  zqPassFormDocument = 14,
  zqPassFormFields = 15,
  zqPassFormOrder = 16,
  zqPassCount = 17,
};

/// What a run is for. Modes from zqModeForm up use the form passes.
enum zqRecognitionMode : std::int32_t {
  zqModeTag = 0,
  zqModePageByPage = 1,  ///< tags without a look at the whole document; no command asks for it
  zqModeForm = 2,        ///< a form as a whole, from its look to its structure; no command either
  zqModeTable = 3,
  zqModeTableCells = 4,
  zqModeFindFields = 5,
  zqModeOrderFields = 6,
};

/// What the caller allows and asks for.
enum zqProcessOptionFlag : std::uint32_t {
  zqOptionStructureAllowed = 0x1,
  zqOptionTaggedAllowed = 0x2,
  zqOptionNoFontEditing = 0x4,
  zqOptionUnknownGlyphsWarn = 0x8,
  zqOptionComparison = 0x80,
  zqOptionRaisedCapitals = 0x100,
  zqOptionNoPageLabels = 0x200,
  zqOptionNoLinks = 0x400,
  zqOptionNoKerningCheck = 0x800,        ///< letter spacing that hardly shows is kept
  zqOptionNoClassMaps = 0x800,           ///< the same bit: paragraphs share no attribute classes
  zqOptionNoDocStructure = 0x1000,       ///< no headings, lists and sections, and no tables joined over pages
  zqOptionNoPageData = 0x2000,           ///< nothing is prepared or kept for the document pass
  zqOptionNoLanguage = 0x4000,           ///< the language of paragraphs is not looked for
  zqOptionNoNotes = 0x8000,              ///< footnotes and endnotes are not looked for
  zqOptionNoLabels = 0x10000,            ///< nor the labels of captions
  zqOptionNoLayoutAttributes = 0x20000,  ///< no alignment, indents and spacing
  zqOptionNoAnnotOrder = 0x80000,        ///< annotations stay where they are among the text
  zqOptionNoWhiteSpaceTables = 0x100000,  ///< tables without rules are not looked for
  zqOptionNoTableAnalysis = 0x200000,     ///< tables get no rows and cells
  zqOptionNoParagraphRepair = 0x400000,   ///< paragraphs are neither cut nor joined once they are made
  zqOptionNoPermissionCheck = 0x800000,
};

/// What is known of the run and its document.
enum zqProcessStateFlag : std::uint32_t {
  zqStateHasStructTree = 0x1,
  zqStateTagged = 0x2,
  zqStateUserProperties = 0x4,
  zqStateScanned = 0x8,
  zqStateToolQuery = 0x10,
  zqStateDocOpen = 0x100,
  zqStateFileOpen = 0x200,
  zqStateOwnHostLayer = 0x400,
  zqStateError = 0x800,
  zqStateProcessCallbacks = 0x1000,
  zqStateWholeDoc = 0x2000,
  zqStateLoadFailed = 0x10000,
  zqStateLoadCancelled = 0x20000,
  zqStatePageOpen = 0x40000,
  zqStateInlineElems = 0x100000,
  zqStateInlineTableElems = 0x200000,
};

/// What happened to an object. The run keeps one mask of object types for each, and one that sums up the
/// changes to layers that may not be changed.
enum zqModifyType : std::int32_t {
  zqModifyDeleted = 0,
  zqModifyCreated = 1,
  zqModifyChanged = 2,
  zqModifyMoved = 3,
  zqModifyContainer = 4,
  zqModifySummary = 5,
};

/// What the run numbers: each kind has a counter of its own.
enum zqSerialNumType : std::int32_t {
  zqSerialNode = 0,
  zqSerialPageElement = 1,
  zqSerialTextLineGroup = 2,
  zqSerialConfidence = 3,
  zqSerialScriptToken = 4,
  zqSerialCount = 6,
};
