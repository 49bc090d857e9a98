/*
 * Recognizes the shapes of page numbers and cuts the word that may be one from the end of a line
 * of text. Shapes are lists of character groups, tried in a fixed order, and the index of the
 * first that fits tells the kind of number. The word cutters work on narrow text or, for far-east
 * text, on wide characters with their own separators. No state is kept between calls.
 */
#include "ks/links/page_number_util.h"

#include <algorithm>

#include "foundation/list_labels.h"
#include "foundation/win_ansi.h"

namespace {

constexpr wchar_t kIdeographicSpace = L'\u3000';

/// A word of one character serves every group of exactly one, and the group after it: 7 is a first digit, and
/// the digits that must follow a first digit.
bool Matches(const zqStrPattern& pattern, std::string_view word) {
  const zqStrGroup& first = pattern.front();
  if (word.size() == 1 && first.minCount == 1 && first.maxCount == 1 && pattern.size() > 1)
    return first.chars.find(word[0]) != word.npos && Matches({pattern.begin() + 1, pattern.end()}, word);
  return zqMatchesPattern(pattern, word, zqPageNumberUtil::kTrailing);
}

}  // namespace

// Each group takes as many characters as it may and gives none back; a maxCount of 0 sets no
// limit. So in "7" a first-digit group leaves nothing for the digits after it, the case that
// Matches handles beforehand.
bool zqMatchesPattern(const zqStrPattern& pattern, std::string_view word, std::string_view trailing) {
  for (const zqStrGroup& group : pattern) {
    const std::string_view most = word.substr(0, group.maxCount != 0 ? group.maxCount : word.npos);
    const size_t count = std::min(most.find_first_not_of(group.chars), most.size());
    if (count < group.minCount) return false;
    word.remove_prefix(count);
  }
  return word.find_first_not_of(trailing) == word.npos;
}

bool zqPageNumberUtil::CheckSequences(std::span<const zqStrPattern> patterns, const zqTmpStr<char>& word,
                                      int16_t& pattern) {
  const std::string_view text(word, static_cast<size_t>(word.length()));
  const auto found =
      std::find_if(patterns.begin(), patterns.end(), [&](const zqStrPattern& p) { return Matches(p, text); });
  // When nothing fits, this is the number of patterns, which for the table in IsPageNumber equals
  // zqPatternNone.
  pattern = static_cast<int16_t>(found - patterns.begin());
  return found != patterns.end();
}

bool zqPageNumberUtil::IsPageNumber(const zqTmpStr<char>& word, int16_t& pattern) {
  // The order of the rows is the meaning of the index, and no row may be missing, as Matches reads
  // the first group of each. The roman rows check letters, not their order: "iix" passes like
  // "xii".
  static const zqStrPattern kPatterns[zqPatternNone] = {
      {{1, 1, "123456789"}, {1, 0, kDigits}},
      {{1, 0, kDigits}, {1, 1, "-"}, {1, 0, kDigits}},
      {{1, 0, "IVX"}},
      {{1, 0, "ivx"}},
      {{1, 0, kCapitals}, {1, 1, "-"}, {1, 0, kDigits}},
      {{1, 1, "iI"}, {1, 1, "nN"}, {1, 1, "dD"}, {1, 1, "eE"}, {1, 1, "xX"}, {1, 0, "-"}, {1, 0, kDigits}},
  };
  return CheckSequences(kPatterns, word, pattern);
}

bool zqPageNumberUtil::IsPageNumber(const zqTmpStr<char>& word) {
  int16_t pattern = zqPatternNone;
  return IsPageNumber(word, pattern);
}

// True for a lone I, V or X in either case. IsPageNumber accepts these, so a caller that doesn't
// want them must ask here too.
bool zqPageNumberUtil::IsExcludedNumber(const zqTmpStr<char>& word) {
  return word.length() == 1 && word.Strspn("ivxIVX") == 1;
}

bool zqPageNumberUtil::GetTheLastWord(zqTmpStr<char> text, zqTmpStr<char>& word) {
  text.StripTrailingPuncs();
  if (text.length() == 0) return false;
  const std::string_view all(text, static_cast<size_t>(text.length()));
  const size_t last = all.find_last_not_of(" .");
  // Only blanks and stops are left: this succeeds with an empty word, whereas empty text fails and
  // leaves word alone.
  if (last == all.npos) {
    word.Clear();
    return true;
  }
  // A stop parts words as a blank does, so "see 4.2" gives "2". Without either, npos + 1 is 0 and
  // the word begins the text.
  const size_t first = all.find_last_of(" .", last) + 1;
  word = zqTmpStr<char>(text, static_cast<int32_t>(first), static_cast<int32_t>(last + 1));
  return true;
}

bool zqPageNumberUtil::GetTheLastWordCJK(const zqTmpStr<char>& text, zqTmpStr<wchar_t>& word) {
  zqTmpStr<char> last;
  if (!GetTheLastWord(text, last)) return false;
  UTF8ToUnicodeStr(last, word);
  word.StripLeadingPuncs();
  if (word.length() == 0) return false;
  // Leaves out the last character, so that cutting behind a separator keeps at least one. The
  // check for an empty word must come first, or the length would wrap.
  const std::wstring_view inner(word, static_cast<size_t>(word.length() - 1));
  const size_t separator = inner.find_last_of(L"\u3000\uFF0E\u30FB\uFF65");
  if (separator != inner.npos && separator > 0)
    word.StripLeadingCharacters(static_cast<int32_t>(separator + 1));
  return true;
}

bool zqPageNumberUtil::SplitWordBySpace(zqTmpStr<wchar_t>& text, zqTmpStr<wchar_t>& word) {
  if (text.length() == 0) return false;
  const int32_t end = text.Strcspn(L" \u00A0\u3000");
  word = text;
  word.TruncateTo(end);
  // Removes one blank with the word, so two blanks in a row yield an empty word in between. The
  // minimum covers a last word with no blank behind it.
  text.StripLeadingCharacters(std::min(end + 1, text.length()));
  return true;
}

bool zqPageNumberUtil::ContainsDotLeaderCJK(const zqTmpStr<wchar_t>& text, int16_t& start) {
  constexpr std::wstring_view kStops = L".\uFF0E\u2026\u2025";
  constexpr int32_t kEnoughRepeats = 4;
  int32_t repeats = 0;
  bool inRun = false;
  for (int32_t i = 0; i < text.length(); ++i) {
    // Repeats add up over separate runs: five leaders in a row make four, and so do two runs of
    // three. The count is tested before the next character, so something must follow the fourth
    // repeat.
    if (repeats >= kEnoughRepeats) return true;
    if (text[i] == kIdeographicSpace) continue;
    const zqListSign* const sign = FindListSign(text[i]);
    const bool leader = (sign != nullptr && sign->farEast) || kStops.find(text[i]) != kStops.npos;
    if (leader && inRun) ++repeats;
    // Ends up as the start of the latest run, not of the first, and may be set even when the
    // result is false.
    if (leader && !inRun) start = static_cast<int16_t>(i);
    inRun = leader;
  }
  return false;
}

bool zqPageNumberUtil::ConvertUniPNToWinPN(const zqTmpStr<wchar_t>& wide, zqTmpStr<char>& narrow) {
  UnicodeToWinAnsi(wide, narrow);
  return true;
}
