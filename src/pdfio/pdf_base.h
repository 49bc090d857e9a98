#pragma once
#include <cstdint>
#include <map>
#include <set>

#include "foundation/rect.h"
#include "foundation/tmpstr.h"
#include "host/types.h"

class VylStructService;
class zqPageWindow;
class zqSessionData;
struct zqFontAttrsStruct;

/// The document of a run, and the page that is being read or written: where everything on it lies, in PDF
/// user space (16.16 points, y up) and in engine units (600 to the inch, y down, as the page is shown).
///
/// The one shared base of page import and export and of the structure attributes, so a run has exactly one.
/// The engine fills in the handles when it opens the document; conversions are for the page that
/// SetPageAspects made current. Host errors pass to the caller's frame.
class zqPDFBase {
 public:
  zqPDFBase() = default;
  virtual ~zqPDFBase() = default;
  zqPDFBase(const zqPDFBase&) = delete;
  zqPDFBase& operator=(const zqPDFBase&) = delete;

  /// Pages count from 0. With onlyIfNew the page that is current already is not read again.
  void SetPageAspects(int32_t page, bool onlyIfNew);

  // Page to engine. A length is not rounded.
  float PDFtoCSC(HostFixed length) const;
  zqPoint PDFtoCSC(const HostPoint& point) const;
  zqRect PDFtoCSC(const HostRect& rect) const;
  zqRect PDFtoCSC(const HostQuad& quad) const;  ///< the bounds
  /// Angles in radians.
  void ConvertAngle(float& angle) const;

  // Engine to page. An upright rectangle comes out with top above bottom.
  HostFixed CSCtoPDF(float length) const;
  HostPoint CSCtoPDF(const zqPoint& point) const;
  HostRect CSCtoPDF(const zqRect& rect) const;

  // Engine coordinates of the page as it lies in the file to those of the page as it is shown, or back.
  void Rotate(zqPoint& point, bool toEngine) const;
  void Rotate(zqRect& rect, bool toEngine) const;
  /// Of the sides of the page (zqDirection) those that running heads are known by: of a page that was read
  /// turned it is the one at which the rectangle stands when the page is shown.
  uint32_t ShownSides(uint32_t sides, const zqRect& rect) const;

  /// A new text string, direct. Characters beyond U+FFFF lose their upper half: texts hold them as two.
  bool UniStringToObj(const zqTmpStr<wchar_t>& text, ObxObj& out) const;
  /// Reads UTF-16, UTF-8 and PDFDocEncoding; false, and an empty text, for anything but a sound text string.
  static bool UniStringValue(ObxObj string, zqTmpStr<wchar_t>& out);

  /// A font whose letters are pictures.
  static bool IsWingdings(const zqFontAttrsStruct& font);
  /// Who looks for fields sees in such a font only what can be ticked: the hollow box, circle or diamond that
  /// a code of so many bytes shows, else U+FFFD.
  static uint16_t BoxOfWingdings(const zqFontAttrsStruct& font, uint16_t code, int32_t bytes,
                                 uint16_t character);
  /// A picture in another font. Office programs that miss a font of pictures take their own signs, among
  /// letters and mathematics, and publish them by their places in the font that is missing.
  static bool IsStandInForWingdings(const zqFontAttrsStruct& font, uint16_t character);
  /// One of the hollow boxes, in a font whose name does not tell that it has pictures.
  static bool IsBoxWithoutName(const zqFontAttrsStruct& font, uint16_t character);
  /// Whether codes can be added to the font, going by the dictionary that write-back edits, or by the page's
  /// own.
  static bool CanModifyFont(const zqFontAttrsStruct& font, bool edited);
  /// Whether the run may change fonts at all.
  bool CanEditFonts() const;
  /// Settles which font write-back uses: a private copy, or the page's own when there is nothing to edit or
  /// no copy is wanted. The record then holds a reference to the copy, which the document session's font
  /// cache gives back.
  bool ProcessPDEFont(zqFontAttrsStruct& font, bool wantEditCopy);
  /// Has an encoding and widths of its own and shares the rest, font program included.
  ObxObj FontCopy(ObxObj font) const;

  /// Whether attributes go into the structure element itself. The general setting holds for whatever is being
  /// written; the other one is what the user wants for tables, and takes its place while one is written.
  bool GetInlineElements(bool general) const;
  void SetInlineElements(bool general, bool on);

  /// Where new objects are made.
  HostObjDoc TargetDoc() const { return m_scratchDoc != nullptr ? m_scratchDoc : m_objDoc; }

  zqSessionData* m_session = nullptr;     ///< null before the run is set up
  zqPageWindow* m_window = nullptr;       ///< of the page that is being processed
  VylStructService* m_service = nullptr;  ///< the structure bridge
  HostDoc m_doc = nullptr;
  HostObjDoc m_objDoc = nullptr;      ///< of the document
  HostObjDoc m_scratchDoc = nullptr;  ///< given by the caller of the engine; takes all new objects
  ObxObj m_catalog{};

  int32_t m_page = -1;  ///< whose geometry follows; -1 none
  HostRect m_pageBox{};
  HostFixed m_factor =
      kHostFixedOne;  ///< 1, 2, 4 …: a large page is scaled down, so that it fits into 30,000 units
  // Of the page as it lies in the file, in engine units.
  int32_t m_pageWidth = 0;
  int32_t m_pageHeight = 0;
  int16_t m_rotation = 0;  ///< degrees, clockwise
  bool m_mirrored = false;
  /// Pages whose text runs down in columns. They are read turned, so that their columns are lines.
  std::set<int32_t> m_columnPages;
  /// Pages whose text lies on its side, with the degrees, clockwise, by which they are read turned.
  std::map<int32_t, int16_t> m_lyingPages;
  /// Pages whose text is read from the right. They are read in the mirror, so that it begins at the left.
  std::set<int32_t> m_mirroredPages;
  /// Posters and the like, with the factor by which they are read smaller.
  std::map<int32_t, int32_t> m_shrunkPages;
};
