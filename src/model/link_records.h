#pragma once
#include <cstdint>

#include "foundation/rect.h"
#include "foundation/subclass.h"
#include "foundation/tmpstr.h"
#include "model/struct_data_records.h"

class zqCSO;
class zqTextLine;

// What the analysis leaves for the pages and the document that are written: the links it has found, and how
// the pages are numbered. The records lie in keepers; pages count from 1.

enum zqLinkType : int32_t {
  zqLinkSpare = -1,
  zqLinkContents = 0,    ///< an entry of a table of contents or an index
  zqLinkPageNumber = 1,  ///< the printed number of the page itself
  zqLinkFootnoteRef = 2,
  zqLinkFootnoteDef = 3,
  zqLinkEndnoteRef = 4,
  zqLinkEndnoteDef = 5,
  zqLinkUrl = 8,
  zqLinkWebAddress = 9,  ///< a web address without its scheme in the text
  zqLinkEmail = 10,
};

enum zqPageFormat : int32_t {
  zqPageFormatNone = -1,
  zqPageFormatRoman = 0,
  zqPageFormatArabic = 1,
  zqPageFormatLetters = 2,
};

/// Something on a page that leads elsewhere, or that others lead to.
class zqLink {
 public:
  zqLink() = default;
  zqLink(const zqLink&) = default;
  zqLink& operator=(const zqLink&) = default;
  virtual ~zqLink() = default;

  /// Value and format of the page number from the label.
  void GetPageData();
  uint16_t PageIndex() const { return static_cast<uint16_t>(pageValue & 0xFFF); }
  /// What counts from page to page: the 12 of "3-12", and all of a label that has no groups.
  uint32_t PageNumber() const;

  // False for a value that is too large: above 4095, and from 3999 on. Roman numbers are in lower case.
  static bool WriteArabicValue(zqTmpStr<char>& out, uint32_t value);
  static bool WriteRomanValue(zqTmpStr<char>& out, uint32_t value);

  bool targetsPage = false;  ///< the label is a page number
  int32_t sourcePage = 0;
  zqLinkType linkType = zqLinkContents;
  zqRect rect;
  zqTmpStr<char> label;  ///< page number, mark of a note, or the address with its scheme
  zqTmpStr<char> kindName;
  zqTmpStr<wchar_t> labelW;
  zqTmpStr<char> extraText;
  int16_t confidence = 0;
  uint32_t pageValue = 0;  ///< groups of numbers, 12 bits each
  zqPageFormat pageFormat = zqPageFormatNone;
  bool resolved = false;
  zqTextLine* textLine = nullptr;  ///< of a contents entry
  zqCSO* annotObject = nullptr;    ///< what an address gets its link annotation in; none without
};

/// A link as the list of a keeper owns it, such as "FootNoteRefData" and "FootNoteDefData".
class zqMyLink : public zqLink, public zqSubClass {
 public:
  explicit zqMyLink(const zqLink& link) : zqLink(link) {}
};

/// A link within the document, from one page to another. Keeper "LinkPairData".
class zqLinkPair {
 public:
  virtual ~zqLinkPair() = default;

  int32_t sourcePage = 0;
  zqRect sourceRect;
  int32_t targetPage = 0;  ///< 0 when it leads nowhere
  zqRect targetRect;
  bool contentsLink = false;  ///< shows the whole target page
};

/// Pages that are numbered in one go, up to the next range. Keeper "PageLabelData".
class zqPageLabel {
 public:
  enum Style : int32_t { kUnset = -1, kNoNumber = 0, kDecimal = 1, kLowerRoman = 2, kUpperRoman = 3 };

  virtual ~zqPageLabel() = default;

  int32_t startPage = 0;
  int32_t firstNumber = 0;
  zqTmpStr<char> prefix;
  int32_t style = kUnset;
};

/// What kind of label an entry of an outline has (zqDocStructData::m_kind).
enum zqDocStructDataIdType : int32_t {
  zqIdNone = -1,
  zqIdNumber = 0,
  zqIdLetter = 1,
  zqIdHyphenated = 2,  ///< numbers joined by a dash
  zqIdBracketed = 3,
  zqIdRoman = 4,
  zqIdChapterMark = 5,  ///< a number with the far-east character for chapter or section
};

/// The keys under which the document keeper "DocStructData" holds outlines, each a zqSubDblList of
/// zqDocStructData.
enum zqOutlineKey : uint32_t {
  zqOutlineOfHeadings = 0,
  zqOutlineOfContents = 1,  ///< its entries are zqTocStructure
  zqOutlineOfRunningHeads = 2,
};

/// An entry of a table of contents. It is read from a contents page, which m_page names, and gets its level
/// and its target when all pages are known; "Resolve Document Structure" then looks for its heading.
class zqTocStructure : public zqDocStructData {
 public:
  int32_t m_entryIndex = 0;  ///< its place among all entries of the document
  zqRect m_rect;
  zqTmpStr<char> m_fontName;  ///< of the title, as the size
  float m_fontSize = 0;
  int32_t m_targetPage = 0;   ///< counted from 0; 0 also when it leads nowhere
  zqTmpStr<char> m_pageText;  ///< the page number as printed
  zqTmpStr<wchar_t> m_wpageText;
};

enum zqTocIndexPageType : int32_t { zqContentsPage = 0, zqIndexPage = 1 };

/// A page of a table of contents or an index. Document keeper "TocIndexPageNumbers".
struct zqTocIndexPageInfo : zqSubClass {
  zqTocIndexPageInfo(int32_t index, zqTocIndexPageType type) : pageIndex(index), pageType(type) {}

  int32_t pageIndex;  ///< counted from 0
  zqTocIndexPageType pageType;
};

/// What kind of form field a "Form" container shows. The page keeper "PrintFields" lists one for each such
/// container, by its serial number.
struct zqPrintField {
  static constexpr uint32_t kText = 0x7F0000;
  static constexpr uint32_t kRadioButton = 0xC000000;

  uint32_t kind = 0;  ///< the kind bit of the form object
};
