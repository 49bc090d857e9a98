/*
 * Cuts lines into words, and judges words by their characters or by their neighbours in the list.
 * ForEachToken does the cutting for narrow and wide text; ExtractWords then has SplitDotWords part
 * a leader from its number, and the tests that take a list and an index work on what came out. No
 * function keeps anything from one call to the next.
 */
#include "ks/links/words.h"

#include <array>

#include "foundation/list_labels.h"
#include "ks/common/texts.h"
#include "ks/links/page_number_util.h"

namespace links {
namespace {

constexpr std::string_view kDigits = zqPageNumberUtil::kDigits;

constexpr std::array<std::string_view, 12> linkMonth = {"January",   "February", "March",    "April",
                                                        "May",       "June",     "July",     "August",
                                                        "September", "October",  "November", "December"};

/// Calls take with the start and the end of each run of characters that are no separators.
template <class T, class Take>
void ForEachToken(std::basic_string_view<T> text, std::basic_string_view<T> separators, Take take) {
  // Separators alone, or no text, give npos at once, and take is not called. The last run ends
  // where the text ends: in "  a bc" the runs are 2 to 3 and 4 to 6.
  for (size_t at = text.find_first_not_of(separators); at != text.npos;) {
    const size_t end = std::min(text.find_first_of(separators, at), text.size());
    take(static_cast<int32_t>(at), static_cast<int32_t>(end));
    at = text.find_first_not_of(separators, end);
  }
}

bool SplitDotWords(const zqMyString& word, Words& words) {
  // Intro....12 at position 7 gives Intro.... at 7 and 12 at 16; 2.3 stays whole, as it has no two
  // dots in a row. With nothing after the last dot the caller keeps the word uncut.
  if (!BeginWithDot(word.text) && !Contains(word.text, "..")) return false;
  const auto cut = static_cast<int32_t>(View(word.text).rfind('.') + 1);
  if (cut == word.text.length()) return false;
  words.push_back({Part(word.text, 0, cut), word.position});
  words.push_back({Part(word.text, cut), word.position + cut});
  return true;
}

}  // namespace

// --- Cutting

Words Tokens(const Text& text, std::string_view separators) {
  Words words;
  ForEachToken(View(text), separators, [&](int32_t from, int32_t to) {
    words.push_back({Part(text, from, to), from});
  });
  return words;
}

Words ExtractWords(const Text& text) {
  Words words;
  for (const zqMyString& word : Tokens(text, " ")) {
    if (word.text != "." && !SplitDotWords(word, words)) words.push_back(word);
  }
  return words;
}

Words ExtractWordsCJK(const WideText& text) {
  Words words;
  ForEachToken<wchar_t>(View(text), L" \u00A0\u3000", [&](int32_t from, int32_t to) {
    words.push_back({ToUTF8(Part(text, from, to)), from});
  });
  return words;
}

Words WordsOf(const zqCSO& line, bool farEast) {
  return farEast ? ExtractWordsCJK(WideTextOf(line)) : ExtractWords(NarrowTextOf(line));
}

Text GetTheFirstWord(Text text) {
  text.StripTrailingPuncs();
  Text word;
  text.GetToken(1, &word, " ");
  return word;
}

// --- What a text consists of

bool IsAllSpaceCh(const Text& text) { return ConsistsOf(View(text), " "); }
bool IsAllDigits(const Text& text) { return ConsistsOf(View(text), kDigits); }
bool IsAllDot(const Text& text) { return ConsistsOf(View(text), ". "); }
bool IsAllDotSpaceCJK(const WideText& text) { return text.Strspn(L".\uFF0E\u3000") == text.length(); }

bool BeginWithDot(const Text& word) { return View(word).starts_with('.'); }

bool IsAllBulletDotsUnicode(const Text& word) {
  return !IsEmpty(word) && IsAllDotBullets(View(FromUTF8(word)));
}

bool HasDotLeader(const Text& text) { return ContainsAny(text, {"......", ". . . ."}); }

bool HasDashCJK(const WideText& text, int32_t& position) {
  // Without a dash Strcspn gives the length, and position goes back to 0. As 0 is also the place
  // of a leading dash, only the result tells the two apart.
  position = text.Strcspn(L"-\u2010\u2011\u2012\u2013\u2014\u2015\uFF0D");
  if (position < text.length()) return true;
  position = 0;
  return false;
}

// --- Numbers that are no page numbers

bool CheckNextWords(const Words& words, size_t i) {
  return i + 1 >= words.size() || IsEmpty(words[i + 1].text) ||
         zqPageNumberUtil::IsPageNumber(words[i + 1].text);
}

bool IsDate(const Words& words, size_t i) {
  // For 2004 in "March 3, 2004" the word before it is too short, and the second one back gives the
  // month. A row of dots ends the search, since what stands before a leader does not belong to the
  // number.
  for (size_t back = 1; back <= std::min<size_t>(i, 2); ++back) {
    Text word = words[i - back].text;
    if (IsAllDot(word)) return false;
    word.StripTrailingPuncs();
    const auto abbreviates = [&](std::string_view month) { return month.starts_with(View(word)); };
    // The word may be the beginning of a month's name, if it has more than two letters: Mar.
    // counts, but neither Ma nor mar in small letters.
    if (word.length() > 2 && std::any_of(linkMonth.begin(), linkMonth.end(), abbreviates)) return true;
  }
  return false;
}

bool IsPhoneNumber(const Words& words, size_t i) {
  static const zqStrPattern kAreaCode = {{1, 1, "("}, {3, 3, kDigits}, {1, 1, ")"}};
  return i > 0 && zqMatchesPattern(kAreaCode, View(words[i - 1].text), "");
}

bool IsFormattedDate(const Text& word) {
  // A group takes what it can, so 2004-12-31 fails: the first takes 20, and the 0 after it is no
  // separator. The two separators may differ.
  static const zqStrPattern kDate = {
      {1, 2, kDigits}, {1, 1, "-/."}, {1, 2, kDigits}, {1, 1, "-/."}, {2, 4, kDigits}};
  return zqMatchesPattern(kDate, View(word), "");
}

bool FollowPunc(const Text& word) {
  const int32_t last = word.length() - 1;
  return word.CharIsOfType(last, zqCharPunct) && word.Find('-') != last && word.Find(',') != last;
}

// --- Marks of notes

bool IsFootNoteSymbol(const Text& word, bool& numeric) {
  const std::string_view mark = View(word);
  if (mark.empty()) return false;
  if (mark.back() != '.') return ConsistsOf(mark, "*\x86\x87");  // dagger, double dagger
  if (mark.size() > 3 || !ConsistsOf(mark.substr(0, mark.size() - 1), kDigits)) return false;
  // For other marks numeric keeps the value it came with.
  numeric = true;
  return true;
}

bool IsEndNoteSymbol(const Text& word, bool bracketsOnly) {
  const std::string_view mark = View(word);
  if (mark.empty()) return false;
  if (mark.back() == '.') return !bracketsOnly && ConsistsOf(mark.substr(0, mark.size() - 1), kDigits);
  return IsOneOf(mark.front(), "[]") && IsOneOf(mark.back(), "[]") &&
         ConsistsOf(mark.substr(1, mark.size() - 2), kDigits);
}

bool StripBrackets(Text& word) {
  // [12] and 12. both leave 12, and [] leaves nothing. At most one character goes from either end.
  if (View(word).ends_with(']') || View(word).ends_with('.')) word.StripTrailingCharacters(1);
  if (View(word).starts_with('[')) word.StripLeadingCharacters(1);
  return !IsEmpty(word);
}

}  // namespace links
