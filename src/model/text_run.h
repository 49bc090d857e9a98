#pragma once
#include <cstdint>
#include <memory>

#include "model/cso.h"
#include "model/layout_data.h"

class zqList;
struct zqFontAttrsStruct;

/// How high a part of a letter reaches: below the baseline, on it, or some way up to the top of the capitals.
enum zqCharPosition : int32_t {
  zqCharDescent = 0,
  zqCharLow = 1,
  zqCharBelow = 2,
  zqCharBase = 3,
  zqCharBaseToo = 4,
  zqCharThird = 5,
  zqCharHalf = 6,
  zqCharMiddle = 7,
  zqCharHigh = 8,
  zqCharAscent = 9,
};

/// Which way the glyphs of a run advance; the first two together mean a vertical font.
enum zqAdvance : uint32_t {
  zqAdvanceUp = 0x1,
  zqAdvanceDown = 0x2,
  zqAdvanceLeft = 0x4,
  zqAdvanceRight = 0x8,
};
inline constexpr uint32_t zqAdvanceVertical = zqAdvanceDown | zqAdvanceUp;

/// A run of characters that the page draws in one go: one font, size, direction and colour.
///
/// Page import makes and fills it. The clean-up merges the pieces of a word ("compresses" them) and takes
/// them apart again, the text-line finders gather runs into lines, and many knowledge sources mark what is to
/// be changed: spaces and line feeds to add, blanks to take away, hyphens that are soft. Write-back applies
/// the marks to the page.
///
/// Positions in the run count characters of the 8-bit text. An appended space is not in the text; it counts
/// as its one trailing blank.
class zqTextRun : public zqCSO, public virtual zqModifiableData {
 public:
  explicit zqTextRun(bool created);
  zqTextRun(const zqTextRun& other);
  ~zqTextRun() override;
  zqTextRun& operator=(const zqTextRun& other);
  /// A run for the second half of a split; the run of the analysis does not count it as new text.
  static std::unique_ptr<zqTextRun> NewTextRunPiece();

  bool GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t level, bool textOnly) override;
  void GetTextString(zqTmpStr<char>& text) const override;
  void AppendTextString(zqTmpStr<char>& text) const override;
  void GetUnicodeString(zqTmpStr<wchar_t>& text) const override;
  void AppendUnicodeString(zqTmpStr<wchar_t>& text) const override;
  bool NeedToSynchronize() const override { return WasModified(); }
  const char* Nickname() const override { return "TextRun"; }
  bool IsVisible() const override { return m_visible; }
  bool AllowedKids(uint32_t) const override { return false; }
  bool IsWhite(uint8_t threshold, bool all) const override;
  zqOrientation Orientation(bool nearest) override;
  bool SplitAmong(int32_t at, bool vertical, bool atWordGap, zqObjList<zqCSO>* toDelete,
                  zqObjList<zqCSO>* before, zqObjList<zqCSO>* after) override;
  /// Reports changed text on every call, and marks the run when modified.
  void SetModified(bool modified) override;

  // The groups of data that assignment copies. Two of them answer whether anything differed.
  void CopyBase(const zqTextRun& other);
  void CopyAspects(const zqTextRun& other);
  void CopyPreData(const zqTextRun& other);
  void CopyPostData(const zqTextRun& other);
  void CopyByteData(const zqTextRun& other);
  bool CopyModsData(const zqTextRun& other);
  bool CopyOthrData(const zqTextRun& other);

  /// Of the text, or of the Unicode text, with an appended space.
  int32_t Length(bool unicode) const {
    return (unicode ? m_unicode.length() : m_text.length()) + (HasAppendedSpace() ? 1 : 0);
  }
  /// The box of a letter of the text. Null for a blank, which has none of its own, and without boxes.
  const zqRect* LetterBox(int32_t i) const {
    const bool letter = i >= m_leadBlanks && i < Length(false) - m_trailBlanks;
    return letter && i < m_numCharRects ? &m_charRects[static_cast<std::size_t>(i)] : nullptr;
  }
  /// Without text: n characters that stand for unknown ones.
  void SetText(const char* text, int32_t n, bool modified);
  void SetUnicodeText(const wchar_t* text, int32_t n);
  /// What the run knows of the font; null outside a run of the analysis, and for a font it does not keep.
  const zqFontAttrsStruct* FontRecord() const;
  /// The font's name, kept by the host; null without a font record.
  const char* Font() const;

  // Marks for the write-back. They answer false where the text ends that way already, or cannot take the
  // change.
  bool AppendTab(bool on);
  /// In place of a blank.
  bool AppendSlash();
  /// Behind the text or before it.
  bool AddGap(bool before);
  bool AppendSpace(bool on);
  bool AppendLineFeed(bool on);
  bool ModifyHyphen(bool soft);
  bool SetCheckLineHeight(bool on);
  bool SetLineHeight(float points);
  bool CanModifyCharSpacing() const;
  bool ModifyCharSpacing();
  bool CanModifyWordSpacing() const;
  bool ModifyWordSpacing();

  /// Takes up to n blanks from the text, and remembers them for the page content.
  bool RemovePrecedingSpaces(int32_t n);
  bool RemoveTrailingSpaces(int32_t n);
  // The same for the page content: removes the blanks remembered.
  bool RemovePrecedingSpaces();
  bool RemoveTrailingSpaces();

  /// The place of the baseline across the line; mirrored as the edges of zqCSO are.
  int32_t BaseLine(bool mirrored);
  /// Grows r by the box of some characters; count 0 is to the end. False for a range outside the text, and
  /// then r grows by the whole run.
  bool CalculateTextBBox(zqRect& r, int32_t start, int32_t count, bool unicode);
  /// How far the letters reach above and below the baseline (null when not wanted). adjust also fits the
  /// character rectangles to the shapes of the letters, and may move the baseline: once per run, at import.
  void GetCharacterExtents(float* ascent, float* descent, bool adjust);
  static float GetExactPosition(zqCharPosition position, float ascent, float descent);
  uint32_t CalculateGlyphTypes();
  /// Unsets the rectangles of blanks.
  void CheckForInvalidCharRects();
  // These answer null when the run has the array already.
  uint8_t* AllocateBytes(int32_t n);
  void DeleteBytes();
  zqRect* AllocateRects(int32_t n);  ///< one more than n
  void DeleteRects();

  /// Whether the run can be cut before a character, and how much of its data lies before the cut.
  bool CanSplitRun(uint32_t index, uint32_t* codes = nullptr, uint32_t* bytes = nullptr,
                   uint32_t* unicodeChars = nullptr) const;
  /// Cuts first before a character; second becomes the rest, its next sibling. A compressed run is replaced:
  /// first is another run then, and the old one is deleted, or with NoDelete left in the tree without text.
  static bool SplitRun(uint32_t index, zqTextRun*& first, zqTextRun*& second);
  static bool SplitRunNoDelete(uint32_t index, zqTextRun*& first, zqTextRun*& second);
  static bool SplitRunCompressed(uint32_t index, zqTextRun*& first, zqTextRun*& second);
  /// The gaps between words: where they lie along the axis, and between which characters. False when there
  /// are none.
  bool GetSplitRunSet(OneDSet* gaps, OneDSet* indices, bool vertical, int32_t margin);

  // A compressed run holds the runs that it was made of, out of the tree.
  uint32_t NumCompressed() const;
  zqTextRun* GetCompressedRun(uint32_t n) const;
  /// The part that holds a character; index becomes relative to it, count the number of parts before.
  zqTextRun* GetCompressedSplitIndices(uint32_t& count, uint32_t& index) const;
  /// Merges n neighbours, from this one on, into target or a new run. Null, and nothing changed, when one of
  /// them is no plain run; this run when n is 1.
  zqTextRun* Compress(uint32_t n, zqTextRun* target);
  /// Puts the parts back in place of run, which becomes the first of them; answers how many.
  static uint32_t Decompress(zqTextRun*& run, bool deleteCompressed, bool countPlain);
  void DeleteCompressed();

  /// Layers seen at once, same direction and parent.
  bool CanCombineInTextLine(zqTextRun& other);
  /// Whether the other run continues this one on a line. bothWays also looks the other way round, allowSpace
  /// lets one space lie between them, bySize goes by font sizes instead of heights, and with flatSigns a lone
  /// hyphen is as large as it stands above the baseline, and a lone underscore as a small letter.
  bool ShouldCombineInTextLine(zqTextRun& other, bool anyFont, bool bothWays, bool allowSpace, bool bySize,
                               bool flatSigns = false);
  /// What the run fills of its line: the parts of a fraction, or of a sum with its limits, fill the same.
  const zqRect& PlaceInLine() const { return m_formula.IsValid() ? m_formula : m_visRect; }
  /// The gap to the next run along the line, less what the font leaves between letters and a number of
  /// spaces.
  int32_t DistFromAlign(zqTextRun& other, uint16_t spaces);
  bool ShouldNeedSpace(zqTextRun& other, uint16_t spaces);

  // What the knowledge sources ask of every run comes first, close together.
  zqPoint m_baseline;  ///< where the run begins on its baseline
  float m_vSize = 0;   ///< as the other sizes below
  int32_t m_spaceWidth = 0;
  // The text is this many blanks, other characters, and blanks again.
  int32_t m_leadBlanks = 0;
  int32_t m_contentChars = 0;
  int32_t m_trailBlanks = 0;
  bool m_appendSpace = false;
  bool m_blankFollows = false;  ///< drawn by itself, and put aside by "Fix Font Changes"
  static constexpr uint32_t kDrawnBold = 1U << 30;
  uint32_t m_fontIndex = 0;  ///< the same for all fonts of one face; with kDrawnBold that of its bold one
  uint32_t m_fontId = 0;     ///< number of the font record in the document session, 0 none
  int32_t m_numCharRects = 0;
  std::unique_ptr<zqRect[]> m_charRects;  ///< one for each character, and one that belongs to none
  zqTmpStr<char> m_text;
  zqTmpStr<wchar_t> m_unicode;

  /// Where the fraction stands, or the exponent or limit, that the run is a part of; not valid for others.
  zqRect m_formula;
  int32_t m_baselineShift = 0;         ///< how far the run is set below its line; negative above
  std::unique_ptr<uint8_t[]> m_bytes;  ///< the codes as the page has them
  int32_t m_numBytes = 0;
  // One digit for each code: how many characters or bytes it stands for.
  zqTmpStr<char> m_codeUnicodeCounts;
  zqTmpStr<char> m_codeTextCounts;
  zqTmpStr<char> m_codeByteCounts;
  bool m_visible = false;
  /// Hidden on the page and read all the same, as the text of a scan. It is visible to the analysis alone.
  bool m_recognised = false;
  bool m_fixedPitch = false;
  /// The text says more than the font does: a letter has the accent that is drawn apart, and that is silent.
  bool m_retold = false;
  // Sizes in points: of the text space, and as used for measuring, which differs for fonts made of drawings.
  // A page that is scaled down to fit the engine's units scales them with it.
  float m_hScale = 0;
  float m_hSize = 0;
  float m_vScale = 0;
  float m_angle = 0;     ///< of the baseline, radians
  float m_angleSum = 0;  ///< of the baseline and of the letters' upright together
  float m_charSpacing = 0;
  float m_wordSpacing = 0;
  bool m_loaded = false;  ///< empty: it has no characters, and goes once the page is loaded
  bool m_appendTab = false;
  bool m_appendSlash = false;  ///< stands for the bar that is drawn below the text, or beside it
  bool m_softHyphen = false;
  bool m_modCharSpacing = false;
  bool m_appendGap = false;       ///< behind the text is a gap to be filled in, with a line drawn below it
  bool m_prependGap = false;      ///< or before it
  int32_t m_charSpacingFrom = 0;  ///< first character of the change, removed blanks counted
  bool m_modWordSpacing = false;
  bool m_appendLineFeed = false;
  bool m_checkLineHeight = false;
  float m_lineHeight = 0;
  std::unique_ptr<zqList>
      m_compressed;  ///< key: end of the part in the text; payload: the run, which this one owns
  // Blanks gone from the text, but not yet from the page.
  int32_t m_removedLead = 0;
  int32_t m_removedTrail = 0;
  zqDecoration m_decoration = zqDecorNone;
  uint32_t m_advance = 0;
  int32_t m_glyphOrient = -1;    ///< quarter turns of the glyphs in vertical text, -1 unset
  bool m_reversedChars = false;  ///< stored against the reading order

 private:
  /// The gap to the next run along the line, less what the font leaves between letters.
  int64_t GapTo(zqTextRun& other);
  bool HasAppendedSpace() const { return m_appendSpace && m_trailBlanks >= 1; }
  bool EndsWith(char c) const;
  bool Mark(bool zqTextRun::*mark, bool on);
  bool RemoveFromPage(int32_t& removed, bool fromEnd);
  void CountBlanksAgain();
  void ClearText();
  void FitToCharacters();
  void SetBounds(const zqRect& r);
};
