#pragma once
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "foundation/tmpstr.h"

/// One group of a pattern: so many characters of a set.
struct zqStrGroup {
  uint16_t minCount;
  uint16_t maxCount;  ///< 0 is no limit
  std::string_view chars;
};
using zqStrPattern = std::vector<zqStrGroup>;

/// Whether the groups follow each other from the word's first character on, with nothing but characters of
/// trailing after them. Each group takes all it can get.
bool zqMatchesPattern(const zqStrPattern& pattern, std::string_view word, std::string_view trailing);

/// The forms of a page number, as IsPageNumber reports them.
enum zqPageNumberPattern : int16_t {
  zqPatternArabic = 0,       ///< 12
  zqPatternChapterPage = 1,  ///< 3-12
  zqPatternUpperRoman = 2,
  zqPatternLowerRoman = 3,
  zqPatternAppendixPage = 4,  ///< A-3
  zqPatternIndexPage = 5,     ///< Index-2
  zqPatternNone = 6,
};

/// The index of the page at which front matter is over: contents, Roman page numbers.
inline constexpr int32_t zqFrontMatterEnd = 20;

/// Whether a word looks like a page number, and where to find that word in a line. The link finders and the
/// finder of white-space tables, which must tell a table from a contents page, judge by the same tests. They
/// keep no state.
class zqPageNumberUtil {
 public:
  /// What may follow a number.
  static constexpr std::string_view kTrailing = "?!>)]}-;:,.'\"";
  static constexpr std::string_view kDigits = "0123456789";
  static constexpr std::string_view kCapitals = "ABCDEFGHIJKLMNOPQRSTUVWXYZ";

  virtual ~zqPageNumberUtil() = default;

  /// pattern is a zqPageNumberPattern. A single digit passes only as the whole word: "2," does not.
  static bool IsPageNumber(const zqTmpStr<char>& word, int16_t& pattern);
  static bool IsPageNumber(const zqTmpStr<char>& word);
  /// pattern is the number of the first one that matches from the word's first character on, or their count.
  static bool CheckSequences(std::span<const zqStrPattern> patterns, const zqTmpStr<char>& word,
                             int16_t& pattern);
  /// A single Roman letter, which is more often a word or a variable.
  static bool IsExcludedNumber(const zqTmpStr<char>& word);

  /// What follows the last blank or full stop, without punctuation at its end.
  static bool GetTheLastWord(zqTmpStr<char> text, zqTmpStr<char>& word);
  /// The same for UTF-8 text, where wide blanks and dots separate too.
  static bool GetTheLastWordCJK(const zqTmpStr<char>& text, zqTmpStr<wchar_t>& word);
  /// For other callers: takes the first word, and the blank after it, off the text.
  static bool SplitWordBySpace(zqTmpStr<wchar_t>& text, zqTmpStr<wchar_t>& word);
  /// Whether five leader characters are followed by something; start is where their last run begins.
  static bool ContainsDotLeaderCJK(const zqTmpStr<wchar_t>& text, int16_t& start);
  /// Full-width digits and letters become plain ones.
  static bool ConvertUniPNToWinPN(const zqTmpStr<wchar_t>& wide, zqTmpStr<char>& narrow);
};
