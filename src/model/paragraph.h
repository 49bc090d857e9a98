#pragma once
#include <array>
#include <cstdint>
#include <memory>

#include "model/container.h"

class zqTextLine;

/// What turns a paragraph into a page artifact when the document is saved: a running head, or a page number.
struct zqConvertArtifact {
  zqArtType kind = zqArtNone;
  uint32_t edges = 0;  ///< the page edges that it lies at, a mask of zqDirection
  zqRect rect;
  zqOrientation orientation = zqOrientUnknown;
  zqWritingMode writingMode = zqWriteUnknown;
  int32_t page = 0;
};

/// A paragraph: text lines that belong together, with how they are laid out and what they are in the
/// document.
///
/// The paragraph builders make it from the lines of a region, cut and join it; the structure finders tell
/// body text from headings, captions and list items. What is known of it is kept when its page goes, so that
/// the document pass can join what continues on the next page.
class zqParagraph : public zqContainer, public zqPlacementData {
 public:
  /// The tag gives the first text type.
  zqParagraph(const char* tag, bool created);
  zqParagraph(const zqParagraph& other);
  ~zqParagraph() override;
  zqParagraph& operator=(const zqParagraph& other);

  bool GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t level, bool textOnly) override;
  bool GetDocString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t width, bool textOnly) override;
  const char* Nickname() const override { return "Paragraph"; }
  bool TagName(zqTmpStr<char>& text) const override;
  bool AllowedKids(uint32_t typeMask) const override {
    return (typeMask & (zqTypeTextLine | zqAnyLeaf | zqTypeContainer | zqTypeFigure | zqTypeArtifact)) != 0;
  }
  const char* GetTag() override;
  /// The container's confidence, weighed with that of the text type.
  uint16_t GetConfidence(bool combined, zqCSOType type) const override;

  /// The text type with the highest confidence, the lowest on ties.
  zqTextType Type() const;
  void TypeName(zqTmpStr<char>& out, zqTextType type) const;
  void SetTypeConfidence(zqTextType type, uint16_t value, bool clearOthers);
  /// The type for sure, and no other.
  void SetType(zqTextType type, bool modified);
  void SetType(const zqTmpStr<char>& name, bool modified);

  /// Of the first line, across the line; mirrored as the edges of zqCSO are.
  float BaseLine(bool mirrored);
  /// Alignment, margins, leading and baseline from the lines; allowRightJust lets text be aligned at its end.
  bool CalculateAspects(bool allowRightJust);
  /// Centred, short and large enough, in points, for a title. A title is marked as formatted text.
  bool IsTitleText(int32_t minimumSize);

  bool IsFormattedText(uint32_t mask) const { return (m_fixedFormat & mask) != 0; }
  /// Adds reasons to keep the line breaks; the first, or none, switches the line feeds of all lines.
  void MarkAsFormattedText(uint32_t bits);
  bool IsMonospaced();
  /// Whether the lines break where the author wanted: a word that would have fitted begins the next line.
  /// left and right pass out the margins that the lines show, the last two how many breaks speak for it and
  /// against it.
  bool IsFixedFormat(int32_t* left, int32_t* right, bool requireSentences, int32_t* matches,
                     int32_t* mismatches);
  bool NextWordFitsOnLine(bool compareCase, zqTextLine* line, zqTextLine* next, int32_t paraStart,
                          int32_t paraEnd, int32_t flowStart, int32_t flowEnd, int32_t* left, int32_t* right,
                          int32_t* room);

  /// The paragraph's classes in the document's class map: 0 layout, 1 spacing. Null when there is none.
  const char* ClassMapName(int32_t i) const;
  void SetClassMapName(int32_t i, const char* name);

  std::array<uint16_t, zqNumTextTypes> m_typeConfidences{};
  std::array<zqTmpStr<char>, 2> m_classMapNames;
  int32_t m_firstLine = 0;      ///< how many text lines of the page come before it
  int32_t m_pgDataIndex = 0;    ///< number of its record in "ParagraphData", 0 none
  int32_t m_liDataIndex = 0;    ///< number of its record in "ListItemData", 0 none
  int32_t m_footnoteIndex = 0;  ///< number of the footnote that it defines on its page, from 1
  float m_baseline = 0;
  int32_t m_largeSpaceLines = 0;
  int32_t m_smallestLargeSpace = 0;
  int32_t m_lineCount = 0;      ///< the text lines that clean-up dissolved into it
  uint32_t m_fixedFormat = 0;   ///< a mask of zqFixedFormatType
  bool m_lastLineDone = false;  ///< its last line ends a sentence
  bool m_lastLineFull = true;   ///< and reaches about as far as the text around
  bool m_isSetApart = false;    ///< it stands further below the line above than lines of one text do
  int16_t m_artifactLocation =
      -1;  ///< where on the page it could be a running head or foot: 0 to 7, others nowhere
  bool m_isListItem = false;  ///< item of a list or of a table of contents; left out of joining and indenting
  bool m_aspectsFixed = false;                           ///< the alignment is settled
  std::unique_ptr<zqConvertArtifact> m_convertArtifact;  ///< copies go without
  bool m_isAside = false;  ///< a running head or foot that is heard: for the sake of a link, or once
  /// In the document's tree. It interrupts no text.
  bool IsRunning() const { return m_isAside || m_convertArtifact != nullptr; }
};
