/*
 * Recognizes what stands before a list item: a bullet sign, looked up in one constant table, or a
 * count in digits, letters or Roman numerals with the signs around it. CountOfLabel is the centre
 * of the second half: it strips the signs and yields the bare count, and the functions that read,
 * compare and order labels build on it. Labels written with a dash, a degree sign or another
 * alphabet are first rewritten in plain Latin form, so "1 - Tasks" gives "1)", and the same
 * comparisons then serve for them. Nothing here keeps state between calls.
 */
#include "foundation/list_labels.h"

#include <algorithm>
#include <string>

#include "foundation/drawn_text.h"
#include "foundation/win_ansi.h"

namespace {

using enum zqListSign::Shape;

// Named because the table and IsPointer have to agree on these two bytes.
constexpr char kArrow = '\x9D', kTriangle = '\x8D';

// clang-format off
constexpr zqListSign kSigns[] = {
    // sign  narrow  times  blank  farEast   common  shape
    {0x2022, '\x95', 1,     false, false,    true,   kDisc},
    {0x25C7, '\x90', 1,     false, false,    false,  kDisc},  // a diamond
    {0x2192, kArrow, 1,     false, false,    false,  kDisc},
    {0x25B6, kTriangle, 1,  false, false,    false,  kOtherShape},
    {0x25CB, '\x81', 1,     false, false,    false,  kCircle},
    {0x25A0, '\x7F', 1,     false, false,    false,  kSquare},  // filled
    {0x25A1, '\x8F', 1,     false, false,    false,  kSquare},  // hollow
    {0x2020, '\x86', 3,     false, false,    false,  kNoShape},  // the daggers
    {0x2021, '\x87', 3,     false, false,    false,  kNoShape},
    {L'*',   '*',    1,     true,  true,     true,   kNoShape},
    {L'+',   '+',    1,     true,  false,    false,  kNoShape},
    {L'o',   'o',    1,     true,  false,    false,  kNoShape},
    {L'-',   '-',    1,     true,  false,    false,  kNoShape},
    {0x00AD, '\xAD', 1,     true,  false,    false,  kNoShape},  // the soft hyphen
    {0x00BB, '\xBB', 1,     true,  false,    false,  kNoShape},  // a closing quotation mark, as an arrow
    {0x2013, '\x96', 1,     true,  true,     false,  kNoShape},  // the dashes
    {0x2014, '\x97', 1,     true,  false,    false,  kNoShape},
    {0x00B7, '\xB7', 1,     true,  true,     false,  kNoShape},  // middle dots
    {0x30FB, 0,      0,     true,  true,     false,  kNoShape},
    {0xFF65, 0,      0,     true,  true,     false,  kNoShape},
    {0x203B, 0,      0,     true,  true,     false,  kNoShape},  // the reference mark
    {0x2217, 0,      0,     true,  true,     false,  kNoShape},  // asterisks
    {0x22C6, 0,      0,     true,  true,     false,  kNoShape},
    {0xFF0A, 0,      0,     true,  true,     false,  kNoShape},
};
// clang-format on

template <class Test>
const zqListSign* Find(Test test) {
  const auto* const found = std::find_if(std::begin(kSigns), std::end(kSigns), test);
  return found != std::end(kSigns) ? found : nullptr;
}

// Two sets rather than pairs: CountOfLabel strips any run of them, so "(1]" reads like "(1)". A
// full stop or colon can close a label but not open one.
constexpr std::string_view kOpening = "([{<\xAB", kClosing = ")]}>\xBB.:";

// Plain comparisons also hold for bytes above 0x7F, which may be negative as char and must not go
// to the <cctype> functions without a cast.
bool IsDigit(char c) { return c >= '0' && c <= '9'; }
bool IsSmall(char c) { return c >= 'a' && c <= 'z'; }
bool IsCapital(char c) { return c >= 'A' && c <= 'Z'; }
bool AreAll(std::string_view text, bool (*test)(char)) {
  // all_of is true for an empty range, so emptiness has to be refused separately.
  return !text.empty() && std::all_of(text.begin(), text.end(), test);
}

/// 0 for what is no number.
int32_t DecimalValueOf(std::string_view count) {
  constexpr size_t kMostDigits = 4;
  // "0" and "000" give 0 as well, so a count of zero is treated like no number, and "12345" is too
  // long to be one. "007" gives 7.
  if (count.size() > kMostDigits || !AreAll(count, IsDigit)) return 0;
  int32_t value = 0;
  for (const char c : count) value = 10 * value + (c - '0');
  return value;
}

}  // namespace

const zqListSign* FindListSign(char narrow) {
  // Rows without a narrow form hold 0 there, so a search for 0 would wrongly return the first of
  // them.
  return narrow != 0 ? Find([narrow](const zqListSign& known) { return known.narrow == narrow; }) : nullptr;
}

const zqListSign* FindListSign(wchar_t sign) {
  return Find([sign](const zqListSign& known) { return known.sign == sign; });
}

bool IsBulletShape(char narrow) {
  const zqListSign* const sign = FindListSign(narrow);
  // Being in the table is not enough: '*' and the dashes are known signs without a shape, and give
  // false.
  return sign != nullptr && sign->shape != kNoShape;
}

bool IsBulletShape(wchar_t c) {
  char narrow[8];
  unsigned int count = 0;
  return UnicodeCharToWinAnsiStr(c, narrow, count) && IsBulletShape(narrow[0]);
}

bool IsPointer(char narrow) { return narrow == kArrow || narrow == kTriangle; }

bool IsAllDotBullets(std::wstring_view text) {
  constexpr std::wstring_view kOthers = L".\uFF0E\u2022\u3000";
  return !text.empty() && std::all_of(text.begin(), text.end(), [&](wchar_t c) {
    const zqListSign* const sign = FindListSign(c);
    // The round bullet is listed in kOthers because its row is not marked farEast. One character
    // outside both groups refuses the whole text.
    return (sign != nullptr && sign->farEast) || kOthers.find(c) != kOthers.npos;
  });
}

// Reads greedily from the highest digit to the lowest: "xiv" takes "x" for 10, then "iv" for 4,
// and gives 14. There are no digits for 500 and 1000, so "mix" gives 0.
int32_t RomanValue(std::string_view numeral) {
  std::string small(numeral);
  // Only a numeral wholly in capitals is made small. "Iv" stays mixed, matches no digit and gives
  // 0.
  if (AreAll(numeral, IsCapital))
    std::transform(small.begin(), small.end(), small.begin(),
                   [](char c) { return static_cast<char>(c - 'A' + 'a'); });
  std::string_view letters = small;
  constexpr struct {
    std::string_view letters;
    int32_t value;
    int32_t most;  ///< times in a row
  } kDigits[] = {{"c", 100, 3}, {"xc", 90, 1}, {"l", 50, 1}, {"xl", 40, 1}, {"x", 10, 3},
                 {"ix", 9, 1},  {"v", 5, 1},   {"iv", 4, 1}, {"i", 1, 3}};
  int32_t value = 0;
  // Each digit gets one turn, in falling order, so "vx" takes 5 and leaves the "x" unread.
  for (const auto& digit : kDigits) {
    // A pair wins over the single letter that it begins with.
    const auto begins = [&] {
      if (!letters.starts_with(digit.letters)) return false;
      return digit.letters.size() == 2 ||
             std::none_of(std::begin(kDigits), std::end(kDigits), [&](const auto& pair) {
               return pair.letters.size() == 2 && letters.starts_with(pair.letters);
             });
    };
    for (int32_t times = 0; times < digit.most && begins(); ++times) {
      value += digit.value;
      letters.remove_prefix(digit.letters.size());
    }
  }
  // Letters left over spoil the whole numeral: "iiii" has one "i" beyond the three allowed and
  // gives 0, not 3.
  return letters.empty() ? value : 0;
}

/// As laws count below "a)" and behind "z)". With a full stop such letters are short for a word: "pp."
static bool IsDoubledLetter(std::string_view count) {
  return count.size() == 2 && IsSmall(count[0]) && count[0] == count[1];
}

// The result is a view into the label, not a copy: it lives no longer than the label's characters,
// and AreOfOneForm finds its position by pointer. It is empty when there is no count.
std::string_view CountOfLabel(std::string_view label) {
  const size_t start = label.find_first_not_of(kOpening), end = label.find_last_not_of(kClosing);
  // "()" gives start 1 and end 0, hence the test of their order. The last test demands a closing
  // sign, so a bare "12" is no label, and it keeps label[end + 1] below within bounds.
  if (start == label.npos || end == label.npos || start > end || end + 1 == label.size()) return {};
  const std::string_view count = label.substr(start, end + 1 - start);
  const bool letter = count.size() == 1 && (IsSmall(count[0]) || IsCapital(count[0]));
  const bool doubled = IsDoubledLetter(count) && label[end + 1] == ')';
  // "pp." fails here, but "ii." passes despite its full stop, as the Roman number 2.
  return letter || doubled || DecimalValueOf(count) != 0 || RomanValue(count) != 0 ? count
                                                                                   : std::string_view();
}

// Maps a letter to the Latin one at the same place, so that neighbours stay neighbours: "к" is at
// place 9 and becomes 'j'. No alphabet here has more than 26 letters, which keeps the sum within a
// to z. An unlisted letter gives 0.
char CountingLetter(wchar_t letter) {
  // As they are counted with: letters that look like others are left out, and the sixth Greek number is none.
  constexpr struct {
    std::wstring_view alphabet;
    char first;
  } kAlphabets[] = {{L"абвгдежзиклмнопрстуфхцчшщэ", 'a'},     {L"АБВГДЕЖЗИКЛМНОПРСТУФХЦЧШЩЭ", 'A'},
                    {L"αβγδε\u03DBζηθικλμνξοπρστυφχψω", 'a'}, {L"ΑΒΓΔΕ\u03DAΖΗΘΙΚΛΜΝΞΟΠΡΣΤΥΦΧΨΩ", 'A'},
                    {L"أبجدهوزحطيكلمنسعفصقرشت", 'a'},         {L"אבגדהוזחטיכלמנסעפצקרשת", 'a'}};
  for (const auto& [alphabet, first] : kAlphabets) {
    const size_t place = alphabet.find(WithoutShape(letter));
    if (place != alphabet.npos) return static_cast<char>(first + static_cast<int>(place));
  }
  return 0;
}

/// Of a label with no blank before its text, as "6." of "6.Tasks" and "a)" of "a)Tasks"; 0 without one. Small
/// letters behind a number have to be a word, unlike those of "2.dm" and "e.g.".
static size_t LengthOfLabelBeforeWord(std::string_view text) {
  constexpr size_t kShortestWord = 3;
  const auto isCapital = [](char c) { return IsCapital(c) || (c >= '\xC0' && c <= '\xDE' && c != '\xD7'); };
  // The bracket counts as one character, so start is 0 or 1.
  const size_t start = text.starts_with('(');
  const size_t digits = std::min(text.find_first_not_of("0123456789", start), text.size());
  const bool isLetter = digits == start && start < text.size() && IsSmall(text[start]);
  const size_t sign = digits + isLetter;
  // In "12)Tasks" sign is 2, the place of the bracket, and the result is 3. Something must follow
  // the sign, which makes rest[0] below valid. After an opening bracket only ')' closes, so
  // "(1.Tasks" is refused.
  if (sign == start || sign + 1 >= text.size() || (text[sign] != ')' && (text[sign] != '.' || start > 0)) ||
      (!isLetter && DecimalValueOf(text.substr(start, digits - start)) == 0))
    return 0;
  const std::string_view rest = text.substr(sign + 1);
  if (isCapital(rest[0])) return isLetter && rest.substr(1).starts_with('.') ? 0 : sign + 1;  // "z.B."
  const auto word = std::ranges::find_if_not(rest, IsSmall) - rest.begin();
  // "6.tasks" passes with five small letters, "2.dm" has only two. A letter before a small word
  // never passes.
  return !isLetter && static_cast<size_t>(word) >= kShortestWord ? sign + 1 : 0;
}

// Gives the label and how much of the text it takes up. The two can differ in length, as the label
// may be rewritten: "1 - Tasks" gives "1)" and 3.
zqCountedLabel ReadCountedLabel(std::string_view text) {
  constexpr std::string_view kHabits = "-\xAD\x96\x97\xBA\xB0/";  // dashes, signs of ordinals
  const auto isClosed = [](std::string_view label) { return label.ends_with('.') || label.ends_with(')'); };
  // Tried before the split at the blank, which would take "1)Boats" of "1)Boats and oars" for one
  // word.
  if (const size_t length = LengthOfLabelBeforeWord(text); length > 0)
    return {std::string(text.substr(0, length)), length};

  const size_t end = text.find(' '), rest = text.find_first_not_of(' ', end);
  if (end == text.npos) return {};
  const std::string_view word = text.substr(0, end);
  if (word.ends_with("\xB0)") || word.ends_with("\xBA)")) {  // "1°) Boats"
    // CountOfLabel does not strip the ordinal sign, so it is cut out here. The length returned is
    // still that of the original word.
    const std::string label = std::string(word.substr(0, word.size() - 2)) + ')';
    return CountOfLabel(label).size() + 1 == label.size() ? zqCountedLabel{label, end} : zqCountedLabel();
  }
  // It may stand beside a formula, alone in its line.
  if (isClosed(word) && CountOfLabel(word).size() + 1 == word.size()) return {std::string(word), end};
  if (rest == text.npos) return {};
  // "1 - Tasks", but not "1 - 2".
  const bool apart = kHabits.find(text[rest]) != kHabits.npos && text.substr(rest + 1).starts_with(' ') &&
                     rest + 2 < text.size() && !IsDigit(text[rest + 2]);
  const size_t last = word.find_last_not_of(kHabits);
  const bool hasHabit = last != word.npos && last + 1 < word.size();
  // Just one of the two forms may be present: a dash standing apart, or a sign attached to the
  // count as in "1- Tasks". With neither, "2 Tasks" is ordinary text.
  if (apart == hasHabit) return {};
  // A full stop before the attached sign is dropped too: "1.- Tasks" becomes "1)", where "1.)"
  // would have one sign too many for the check below.
  const std::string label =
      std::string(word.substr(0, hasHabit && word[last] == '.' ? last : last + 1)) + ')';
  return CountOfLabel(label).size() + 1 == label.size() ? zqCountedLabel{label, apart ? rest + 1 : end}
                                                        : zqCountedLabel();
}

// The offset of a counted label behind a leading arrow or triangle, or 0. With an arrow, a blank
// and "1. Tasks" it is 2; blanks between the two are optional.
size_t LengthOfMarkBeforeLabel(std::string_view text) {
  const size_t label = text.empty() || !IsPointer(text[0]) ? text.npos : text.find_first_not_of(' ', 1);
  return label == text.npos || CountOfLabel(text.substr(label, text.find(' ', label) - label)).empty()
             ? 0
             : label;
}

namespace {

/// The letter of another alphabet that a text begins with, or the number in Arabic or Persian digits, as it
/// reads in Latin ones.
std::string ForeignCountOf(std::wstring_view text) {
  if (const char letter = text.empty() ? '\0' : CountingLetter(text[0]); letter != '\0') return {letter};
  std::string digits;
  for (const wchar_t c : text) {
    if (!IsArabicDigit(c)) break;
    // Both ranges of these digits start at a code ending in 0, so the low four bits are the value:
    // U+0665 gives '5'.
    digits += static_cast<char>('0' + (c & 0xF));
  }
  return DecimalValueOf(digits) != 0 ? digits : std::string();
}

}  // namespace

// Gives where the count begins, where its closing sign ends, and the label in Latin form: "(б) "
// gives 1, 3 and "(b)". The start lies behind an opening bracket, though the label includes it.
zqForeignCount FindForeignCount(std::wstring_view text) {
  constexpr std::wstring_view kBlanks = L" \u00A0\u3000", kDashes = L"-\u2013\u2014", kStroke = L"\u0640";
  // Held to the size, since substr throws for a position beyond the end.
  size_t at = std::min(text.find_first_not_of(kBlanks), text.size());
  // In text from the right brackets may be stored as they are drawn.
  constexpr std::wstring_view kBrackets = L"()";
  const bool opened = at < text.size() && kBrackets.find(text[at]) != kBrackets.npos,
             turned = opened && text[at] == L')';
  if (opened) at = std::min(text.find_first_not_of(kBlanks, at + 1), text.size());
  constexpr std::wstring_view kSixth = L"\u03C3\u03C4";  // for the old letter
  const bool isSixth = text.substr(at).starts_with(kSixth);
  const std::string count = isSixth ? "f" : ForeignCountOf(text.substr(at));
  if (count.empty()) return {};
  // Behind a full stop, Cyrillic and Greek letters are short for words rather, but for the first Greek ones:
  // "г. Москва", "κ. Αλέξης".
  constexpr std::wstring_view kNoWords = L"αβγδεζηθι";
  // The Hebrew block begins at U+0590 and the Arabic ones follow, while Greek and Cyrillic lie
  // below. The count is not empty here, so text[at] exists.
  const bool fromRight = text[at] >= 0x0590, isNoWord = isSixth || kNoWords.find(text[at]) != kNoWords.npos;
  if (turned && !fromRight) return {};
  // Each digit or letter read gave one Latin character, so the count's size is also its length in
  // the text. The sixth Greek number is the exception: two letters became one "f".
  size_t end = at + (isSixth ? kSixth.size() : count.size());
  // A stroke makes a letter longer.
  if (fromRight) end = std::min(text.find_first_not_of(kStroke, end), text.size());
  if (fromRight && end < text.size() && kBlanks.find(text[end]) != kBlanks.npos) ++end;
  if (end >= text.size()) return {};
  // From the right, '(' may close as well, and a full stop or dash will do. Cyrillic letters need
  // ')': "г)" passes, "г." does not.
  const bool bracket = text[end] == L')' || (fromRight && text[end] == L'('),
             sign = (isNoWord && text[end] == L'.') ||
                    (fromRight && (text[end] == L'.' || kDashes.find(text[end]) != kDashes.npos));
  if (!bracket && !sign) return {};
  // A blank or the end of the text must follow, so "а)б" is no label.
  if (end + 1 < text.size() && kBlanks.find(text[end + 1]) == kBlanks.npos) return {};
  // Any closing sign but the full stop is written as ')', a form that CountOfLabel can strip: an
  // Arabic 3 with a dash becomes "3)".
  return {at, end + 1, (opened ? "(" : "") + count + (text[end] == L'.' ? '.' : ')')};
}

bool AreOfOneForm(std::string_view label, std::string_view other) {
  const std::string_view a = CountOfLabel(label), b = CountOfLabel(other);
  // Must come first: an empty count has no a[0], and its data pointer does not point into the
  // label.
  if (a.empty() || b.empty()) return false;
  const auto before = [](std::string_view all, std::string_view count) {
    return all.substr(0, static_cast<size_t>(count.data() - all.data()));
  };
  const auto after = [&](std::string_view all, std::string_view count) {
    return all.substr(before(all, count).size() + count.size());
  };
  // The first character tells the kind, because a count is all digits, all small letters or all
  // capitals. "(1)" and "(2)" agree; "1." and "2)" do not, nor "a)" and "B)".
  return before(label, a) == before(other, b) && after(label, a) == after(other, b) &&
         IsDigit(a[0]) == IsDigit(b[0]) && IsSmall(a[0]) == IsSmall(b[0]);
}

bool IsNextLabel(std::string_view label, std::string_view next) {
  if (!AreOfOneForm(label, next)) return false;
  const std::string_view a = CountOfLabel(label), b = CountOfLabel(next);
  if (IsDigit(a[0])) return DecimalValueOf(a) != 0 && DecimalValueOf(b) == DecimalValueOf(a) + 1;
  // A letter may be read in two ways, and either will do: "i)" is followed by "j)" as a letter and
  // by "ii)" as a Roman number.
  return (a.size() == 1 && b.size() == 1 && b[0] == a[0] + 1) ||
         (IsDoubledLetter(a) && IsDoubledLetter(b) && b[0] == a[0] + 1) || (a == "z" && b == "aa") ||
         (RomanValue(a) != 0 && RomanValue(b) == RomanValue(a) + 1);
}

bool IsFirstLabel(std::string_view label) {
  const std::string_view count = CountOfLabel(label);
  // Compared as text, so "01." is not a first label. "i" counts as first even where it is the
  // ninth letter.
  return count == "1" || count == "a" || count == "aa" || count == "A" || count == "i" || count == "I";
}

// Collects the first labels of deeper levels that share a line with the text's own label: "2. a)
// i) Tasks" gives "a)" and "i)". The own label is not among them.
std::vector<std::string> FirstLabelsInside(std::string_view text) {
  std::vector<std::string> labels;
  const auto firstWord = [&text] { return text.substr(0, text.find(' ')); };
  const auto skipWord = [&text] {
    text.remove_prefix(std::min(text.find(' '), text.size()));
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  };
  const std::string_view own = firstWord();
  // A number such as "2.1" has no closing sign and hence no count for CountOfLabel, but is
  // accepted as the own label.
  if (CountOfLabel(own).empty() && own.find_first_not_of("0123456789.") != own.npos) return labels;
  // Ends at the first word that is not a first label; the search for a dash goes on from there.
  for (skipWord(); !text.empty(); skipWord()) {
    if (!IsFirstLabel(firstWord()) || CountOfLabel(firstWord()).size() == firstWord().size()) break;
    labels.emplace_back(firstWord());
  }
  // A bracketed label may also follow a heading and a dash: with "1. Tasks", a dash and "(a)
  // boats", "(a)" is added. Only the first dash is looked at, and without one start is npos.
  const size_t dash = text.find_first_of("\x96\x97"), start = text.find_first_not_of("\x96\x97 ", dash);
  if (start == text.npos || text[start] != '(') return labels;
  text.remove_prefix(start);
  if (IsFirstLabel(firstWord())) labels.emplace_back(firstWord());
  return labels;
}
