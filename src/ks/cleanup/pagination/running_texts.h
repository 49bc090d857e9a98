#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <set>
#include <span>
#include <unordered_map>
#include <vector>

#include "ks/common/geometry.h"
#include "model/struct_data_records.h"

/// Tells which texts of a document are decoration: running heads, running feet and the numbers of its pages.
/// "Find Pagination Artifacts" adds what all pages have left, and asks once.
///
/// Decoration is what nobody would read out. As far as a page's own text goes, that is only
///  - what stands at the edge of the page and says the same there on other pages, but for numbers that count
///    on with them; between several lines and the text there is a blank one;
///  - a head or foot, no larger than the text, that changes with the chapter or entry and repeats its name;
///  - the number of the page, no larger than the text, that keeps away from it;
///  - small print that many pages have at the same place beside their text, as the names of parts on slides.
/// Everything else is text, though it recurs or counts on: copies of one letter, the titles of slides, years
/// above budgets, the names of rows beside a table. What only running heads say is heard where it stands
/// first, if the document or a chapter begins there; else, as what only feet say, behind the text.
///
/// A page by itself does not know what recurs. So it keeps what may be decoration in a paragraph of its own;
/// a rule that takes text out of the page at once must be sure of it.
class zqRunningTexts {
 public:
  zqRunningTexts(int32_t pages, const zqRect& sheet)
      : m_pages(static_cast<size_t>(pages)), m_isWide(sheet.Width() > sheet.Height()) {}

  /// The record must outlive the answer. One that its page has made an artifact is decided already, and only
  /// bears witness.
  void Add(zqPGData& record, bool isArtifact);
  /// The text of tables is not known, but that the page has some.
  void AddTable(const zqTblData& table);
  /// Nor is that of figures, which may hold their captions.
  void AddFigure(const zqDgmData& figure);
  std::vector<zqPGData*> Find();

 private:
  // Heads of left and of right pages may differ, so the page before the last one counts too.
  static constexpr size_t kReach = 2;
  static constexpr int32_t kSamePlace = zqUnitsPerInch / 16;
  static constexpr size_t kFewPages = 4;
  static constexpr int32_t kMostLines = 2;  ///< of a head that does not recur, or has no blank line beside it

  enum Side { kNoSide, kHead, kFoot, kAtSide };
  struct Text {
    zqPGData* record = nullptr;
    size_t words = 0;    ///< the same for texts that differ in their numbers, signs and order only
    size_t inOrder = 0;  ///< the same for those that have the same order, too
    size_t letters = 0;  ///< how many there are
    std::vector<int64_t> numbers;
    bool beginsWithNumber = false;
    zqSegm place;  ///< from the head of the page to its foot
    zqSegm along;  ///< from the start of the lines to their end
    int32_t before = 0, start = 0;  ///< where it stands on the sheet, seen in its own direction
    int32_t lastBaseline = 0;
    bool isTurned = false;  ///< against most of the page
    bool isArtifact = false;
    bool recurs = false;
    bool countsOn = false;
    Side side = kNoSide;

    /// As far as is known by now.
    bool IsHeard() const { return !isArtifact && side == kNoSide; }
  };
  struct Page {
    std::vector<Text> texts;     ///< from the head to the foot
    std::vector<Text*> byWords;  ///< and then by their places
    int32_t end = 0;             ///< of its last text
    size_t letters = 0;
    size_t lettersWithin = 0;    ///< between the heads and feet
    std::vector<zqRect> tables;  ///< whose letters do not count
    std::vector<zqSegm> tablePlaces;
    int32_t tableStart = INT32_MAX;  ///< of the first one
    bool hasFigures = false;
  };
  /// Where the same words stand. Those within the text are a label, which may come first on a page, too.
  struct Use {
    size_t pages = 0;                ///< at whose head or foot they recur
    size_t belowTables = 0;          ///< of others, which have them elsewhere, but below a table, too
    size_t mostLetters = 0;          ///< that one of these has between its heads and feet
    std::map<float, size_t> within;  ///< how often in the midst of a page, by their size
    size_t running = 0;              ///< how many run
    zqSegm place;                    ///< where those stand
  };
  /// A text at the edge of its page that recurs nowhere.
  struct Single {
    size_t page;
    Side side;
    Text* text;
  };

  /// What heads that say the same words differ in, by these words.
  using PartHeads = std::unordered_map<size_t, std::set<size_t>>;
  /// A running text that may be heard where it stands first.
  struct First {
    size_t page;
    Text* text;
    Text* heard;   ///< the same, or the last that says so
    bool isAside;  ///< where it stands, it would be read amid the text
  };

  void Arrange(Page& page) const;
  void MeasureBody();
  void Compare(Page& first, Page& second, int64_t distance);
  void FindRecurring();
  void KeepOnlyTexts();
  void FindShifted();
  void FindSideBars();
  void FindStamps();
  void FindSingles();
  void FindNames(std::vector<Single>& singles, const std::vector<zqSegm>& bodies);
  bool HasSum(const Single& single) const;
  std::set<const Text*> FindRunningPieces(const std::vector<Single>& singles) const;
  PartHeads FindPartHeads() const;
  static bool TellsPart(const Text& text, const PartHeads& heads);
  bool IsAmidSentence(size_t page) const;
  bool IsAmidParagraph(size_t page) const;
  std::vector<First> FindFirstNames(const PartHeads& heads);
  Text* LastLike(Text& text);
  bool NamesPart(const Text& first, const Text& last) const;
  void KeepFirstNames();
  void KeepFeetOnce();

  /// One side of a page: the texts that may run and stand clear of all that may not, and the outermost of
  /// those, if any.
  struct Edge {
    std::vector<Text*> running;
    const Text* body = nullptr;
  };
  bool IsFootWithNumber(const Page& page, const Text& text, const Page& otherPage, const Text& other) const;
  static std::vector<int64_t> NumbersOfRow(const Page& page, const Text& text);
  static bool StandAlike(const Text& text, const Text& other);
  bool AreInOrder(const Text& text, const Text& other) const;
  static bool AreClose(const zqSegm& a, const zqSegm& b);
  static bool IsCaption(const Text& text);
  static bool IsSourceOf(const Page& page, const Text& text);
  static bool IsBelowTable(const Page& page, const Text& text);
  bool AreMost(size_t pages) const;
  static int32_t Pitch(const Text& upper, const Text& lower);
  static const Text* NextInwards(const Page& page, const Text& text, Side side);
  bool GoesOn(const Page& page, const Text& text, Side side) const;
  Edge EdgeOf(Page& page, Side side, const std::function<bool(const Text&)>& mayRun) const;
  static std::vector<zqSegm> RowsOf(const Page& page, const std::function<bool(const Text&)>& counts);
  bool KeepsAway(const Text& text, const std::vector<zqSegm>& rows) const;
  bool IsInBand(const Page& page, const Text& text, Side side) const;
  /// Whether it stands neither at the head or foot nor, turned, at the side.
  bool IsWithin(const Page& page, const Text& text) const;
  bool HasLargeType(const Text& text) const;
  bool IsLarge(const Text& text) const;
  bool IsSetAsHeading(const Text& text) const;
  int64_t AheadOf(const Page& page, const Text& text) const;
  void FindNumbersInHeads();
  bool IsClear(const Text& text, Side side, const std::vector<zqSegm>& rows) const;
  bool IsSpread(const Text& text) const;
  size_t TimesWithin(const Text& text) const;
  static bool CountsForItself(const Page& page, const Text& text);
  static bool NamesPage(const Text& text);
  bool MayRun(const Page& page, const Text& text, Side side) const;
  bool IsNumberOfPage(const Text& text, size_t page) const;
  bool AreNumbered(size_t around, int64_t ahead) const;
  bool MayNameSlide(const Page& page, const Text& text) const;
  static bool SaysPage(const Text& text, size_t number);
  static bool IsBesideNumber(const Page& page, const Text& text, size_t number);
  bool StandsForTitle(size_t around, const Text& text, Side side) const;
  bool StandsForNumber(size_t around, const Text& text, Side side) const;
  void FindCounts();
  void FindMarksOfDrawings();
  bool GrowsWithPages(const Text& text, size_t page) const;
  static size_t KeyOf(const Text& text, std::span<const int64_t> numbers);
  bool HasNumberOfPage(const Text& text, size_t page) const;
  bool IsAlone(const Single& single) const;
  bool RepeatsTitle(const Text& text) const;
  static bool IsSaidWithNumbers(const Text& text, std::span<const Page> pages);
  bool MayHead(const Page& page, const Text& text) const;
  std::vector<const zqPGData*> HeardTexts(size_t first, size_t last) const;

  std::vector<Page> m_pages;
  bool m_isWide;                           ///< as slides are
  std::unordered_map<size_t, Use> m_uses;  ///< by words
  std::set<int64_t> m_aheads;              ///< of the pages' numbers in heads
  /// The number that the head or foot of a page has alone, by pages.
  std::map<Side, std::map<size_t, int64_t>> m_counts;
  int32_t m_start = 0;  ///< of the text, on the page where it begins farthest out
  int32_t m_depth = 0;  ///< of the band at the head or foot that running texts keep to
  int32_t m_left = 0, m_width = 0, m_height = 0;
  float m_bodySize = 0;
  bool m_bodyIsBold = false;
};
