#include "ks/links/contents/entry_ids.h"

#include <array>

#include "engine/ks.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/links/page_number_util.h"
#include "ks/text/lines/line_tools.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace links {
namespace {

using Id = Identifier<char>;
using WideId = Identifier<wchar_t>;

constexpr std::string_view kDigits = zqPageNumberUtil::kDigits;
constexpr const char* kEmDash = "\x97";

std::string_view AllButLast(const Text& text) { return View(text).substr(0, View(text).size() - 1); }

Text Before(const Text& text, const char* set) { return Part(text, 0, text.Strcspn(set)); }

bool IsID(const Text& text) { return text.Strcspn("0123456789.") < text.length(); }

bool IsIdNumber(const Text& word) {
  return View(word).ends_with(':') && ConsistsOf(AllButLast(word), kDigits);
}

/// Such as 7., 12., A. or B2.
bool IsSingleIDFormat(const Text& word) {
  const std::string_view head = AllButLast(word);
  return word.length() <= 3 && View(word).ends_with('.') && !head.empty() &&
         (IsOneOf(head[0], kDigits) || IsOneOf(head[0], zqPageNumberUtil::kCapitals)) &&
         ConsistsOf(head.substr(1), kDigits);
}

/// "12.", "B-3." and "iv.", but neither "St." nor "U.S."
bool IsNumberWithStop(const Text& word) {
  return word.length() == 2 || View(word).find_first_of(kDigits) != std::string_view::npos ||
         IsRomanIdNumber(word, true);
}

// --- Identifiers of 8-bit rows

/// "Chapter 3: ..." in bold, or "3: ...". A colon before a date is that of a field.
bool EndsAtColon(const Words& words, const Text& word, const zqTextLine& line, Text rest) {
  if (!IsBoldFont(line) && !IsIdNumber(word)) return false;
  rest.StripLeadingCharacters(word);
  return words.size() != 2 || !IsFormattedDate(Trimmed(rest));
}

/// Reads words until a colon, a full stop or a dash shows that they were an identifier.
std::optional<Id> IdByPunctuation(const Words& words, const zqTextLine& line, const Text& row) {
  const Text& first = words[0].text;
  Text id;
  for (size_t k = 0; k + 1 < words.size(); ++k, id += ' ') {
    const Text& word = words[k].text;
    if (k > 0 && first == "PART" && IsRomanIdNumber(words[1].text, false) && word == kEmDash) return Id{id};
    const Text before = id;
    id += word;
    if (Contains(word, "..")) break;
    if (Contains(word, ":")) {
      if (EndsAtColon(words, word, line, row)) return Id{id, zqIdNumber};
      break;
    }
    const int32_t stop = word.Find('.');
    if (stop < 0) continue;
    // The title may cling to a Roman number by a dash.
    const Text head = Before(word, kEmDash);
    if (k < 2 && head.length() == stop + 1 && IsRomanIdNumber(head, true))
      return Id{Text(before) += head, zqIdRoman};
    if (k == 0 && (IsIDFormat(word) || IsSingleIDFormat(word))) return Id{id};
    if (!CheckDots(row, word) || (k == 0 && !IsNumberWithStop(word))) break;
    if (k == 0 || (k == 1 && first == "Exhibit" && IsIDFormat(word))) return Id{id};
  }
  return std::nullopt;
}

/// One or two words with a number among them, and a wide gap after them.
std::optional<Id> IdByGap(const Words& words, zqTextLine& line, const Text& row, const Text& pageText) {
  constexpr int32_t kWidestGap = 800;  // units; in a row without page number
  const auto boxOf = [&](const Text& word) { return TextBox(line, Find(row, word), word.length()); };
  Text id = words[0].text;
  zqRect previous = boxOf(id);
  const int32_t height = previous.Height();
  for (size_t k = 1; k < std::min<size_t>(words.size(), 3); ++k) {
    const Text& word = words[k].text;
    const zqRect box = boxOf(word);
    if (!previous.IsValid() || !box.IsValid()) break;
    const int32_t gap = box.left - previous.right;
    if (gap > 2 * height && word != pageText) {
      id = Before(id, ":");
      if (!IsID(id) || (IsEmpty(pageText) && gap > kWidestGap)) break;
      return Id{id};
    }
    (id += ' ') += word;
    previous = box;
  }
  return std::nullopt;
}

/// What stands before a wide gap or a change of font, short of the last run; empty when there is neither.
Text CheckGap(zqTextLine& line) {
  const std::vector<zqTextRun*> runs = zqRunsOf(line);
  if (runs.empty()) return {};
  const int64_t wide = 4 * int64_t{runs[0]->m_visRect.Height()};
  const Text font = Font(runs[0]).name;
  Text head = NarrowTextOf(*runs[0]);
  for (size_t i = 1; i + 1 < runs.size(); ++i) {
    const Text text = NarrowTextOf(*runs[i]);
    if (IsAllDot(text)) break;
    if (runs[i]->m_visRect.left > runs[i - 1]->m_visRect.right + wide || Font(runs[i]).name != font)
      return head;
    head += text;
  }
  return {};
}

template <class T>
zqTmpStr<T> CutTitle(zqTmpStr<T> title, const zqTmpStr<T>& head, const zqTmpStr<T>& pageText) {
  const auto text = [](T a, T b) { return zqTmpStr<T>(std::array<T, 3>{a, b, 0}.data()); };
  if (!IsEmpty(head) && Contains(title, head)) title = Part(title, head.length());
  const int32_t number = IsEmpty(pageText) ? -1 : FindLast(title, pageText);
  if (number > 0) title.TruncateTo(number);
  const int32_t dots = Find(title, text('.', '.'));
  const int32_t leader = dots >= 0 ? dots : Find(title, text(' ', '.'));
  if (leader >= 0) title.TruncateTo(leader);
  title.StripTrailingSpaces();
  title.StripTrailingCharacters(text(':', '.'));
  title.StripLeadingCharacters(text(':', ' '));
  return title;
}

// --- Identifiers of far-east rows

bool IsWideDigit(wchar_t c) { return zqKS::IsDigitCJK(&c); }
bool IsWideNumeral(wchar_t c) { return IsWideDigit(c) || zqKS::IsRomanNumberCJK(&c); }

bool IsAlphabetCharCJK(wchar_t c) {
  return (c >= L'A' && c <= L'Z') || (c >= L'a' && c <= L'z') || (c >= L'\uFF21' && c <= L'\uFF3A') ||
         (c >= L'\uFF41' && c <= L'\uFF5A');
}

/// Up to and with the character that ends the identifier, unless that is the last one of the row.
WideId UpTo(const WideText& row, int32_t at, zqDocStructDataIdType kind) {
  return {Part(row, 0, at + 1 < row.length() ? at + 1 : at), kind};
}

/// Up to three numbers of up to three digits, joined by full stops or dashes, and a full stop or a blank.
std::optional<WideId> GetFormatSubSecCJK(const WideText& row) {
  if (!IsWideDigit(row[0])) return std::nullopt;
  bool dashed = false;
  int32_t at = 0;
  for (int32_t group = 1;; ++group, ++at) {
    const int32_t start = at;
    while (IsWideDigit(row[at])) ++at;
    if (at - start > 3) return std::nullopt;
    if (group == 3 || !(IsWideDash(row[at]) || IsWideStop(row[at]))) break;
    dashed |= IsWideDash(row[at]);
  }
  if (!IsWideStop(row[at]) && !IsWideBlank(row[at])) return std::nullopt;
  return UpTo(row, at, dashed ? zqIdHyphenated : zqIdNumber);
}

bool IsAlphabetCJK(const WideText& row) {
  return IsAlphabetCharCJK(row[0]) && IsWideStop(row[1]) && !IsAlphabetCharCJK(row[2]) &&
         !IsWideDigit(row[2]);
}

}  // namespace

std::optional<Id> GetID(const Words& words, zqTextLine& line, const Text& pageText) {
  if (words.size() < 2) return std::nullopt;
  const Text row = NarrowTextOf(line);
  std::optional<Id> id = IdByPunctuation(words, line, row);
  if (id) {
    id->text = Before(id->text, ":");
    id->text.StripTrailingSpaces();
    return id;
  }
  if (IsRomanIdNumber(words[0].text, false) && words.size() > 3 && HasFiveDots(row))
    return Id{words[0].text, zqIdRoman};
  return IdByGap(words, line, row, pageText);
}

std::optional<WideId> GetIDWordCJK(const WideText& row) {
  constexpr wchar_t kOrdinal = L'\u7B2C';
  constexpr std::wstring_view kMarkers = L"\u7AE0\u7BC0\u8B1B";  // chapter, section, lecture
  if (IsEmpty(row)) return std::nullopt;
  if (const auto id = GetFormatSubSecCJK(row)) return id;
  if (IsAlphabetCJK(row)) return WideId{Part(row, 0, 2), zqIdLetter};
  if (row[0] != kOrdinal && !IsWideNumeral(row[0])) return std::nullopt;
  int32_t at = 1, numerals = 0;
  for (; IsWideNumeral(row[at]) || IsWideBlank(row[at]); ++at) numerals += !IsWideBlank(row[at]);
  if (numerals >= 3) return std::nullopt;
  if (IsOneOf(row[at], kMarkers)) return UpTo(row, at, zqIdChapterMark);
  if (IsWideStop(row[at])) return UpTo(row, at, IsWideDigit(row[0]) ? zqIdNumber : zqIdRoman);
  return std::nullopt;
}

Text GetTocLabel(zqTextLine& line, const Text& row, const Text& id, const Text& pageText) {
  return CutTitle(row, IsEmpty(id) ? CheckGap(line) : id, pageText);
}

WideText GetTocLabelCJK(const WideText& row, const WideText& id, const Text& pageText) {
  return CutTitle(row, id, FromUTF8(pageText));
}

// --- Single words

bool IsIDFormat(const Text& word) {
  const int32_t stop = word.Find('.');
  return stop >= 0 && IsOneOf(word[stop + 1], kDigits);
}

bool IsRomanIdNumber(const Text& word, bool needFullStop) {
  constexpr int32_t kTooLong = 7;  // characters
  constexpr std::string_view kNumerals = "IVXivx";
  if (IsEmpty(word) || word.length() >= kTooLong || !ConsistsOf(AllButLast(word), kNumerals)) return false;
  const char last = View(word).back();
  return needFullStop ? last == '.'
                      : IsOneOf(last, kNumerals) || !IsOfCharClass(last, zqCharUpper | zqCharLower);
}

bool IsLessThan(const Text& a, const Text& b) {
  const Text chapterA = Before(a, "."), chapterB = Before(b, ".");
  return chapterA != chapterB ? chapterA < chapterB : a < b || Contains(b, a);
}

bool CheckDots(const Text& text, const Text& word) {
  const int32_t at = Find(text, word);
  return at >= 0 && Find(text, "..", at + 1) < 0 && Find(text, ". .", at + 1) < 0;
}

bool IsBoldFont(const zqTextLine& line) { return IsBoldName(View(Font(FirstRunOf(line)).name)); }

bool IsSection(Text text) {
  const int32_t at = Find(text, "PART");
  if (at < 0 || at > 3 || HasFiveDots(text)) return false;
  text.StripLeadingCharacters(Text("PART"));
  return IsRomanIdNumber(Trimmed(text), false);
}

bool IsAllLowerCase(const Text& text) {
  return View(text).ends_with('.') && ConsistsOf(AllButLast(text), "abcdefghijklmnopqrstuvwxyz");
}

}  // namespace links
