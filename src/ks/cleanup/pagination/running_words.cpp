#include "ks/cleanup/pagination/running_words.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <string_view>
#include <utility>

#include "foundation/letter_case.h"
#include "foundation/list_labels.h"
#include "ks/cleanup/pagination/page_words.h"
#include "ks/common/texts.h"

namespace {

constexpr size_t kLongest = 100;  // letters of a name, with that of the form before it
constexpr std::wstring_view kBlanks = L" \u00A0";

/// Also a sign that its font does not name: two texts of such signs are not the same for that.
bool IsPartOfWord(wchar_t c) { return IsLetter(c) || c >= 0xE000; }

/// "iv Contents", "Contents v": the number of a page, as a book begins. 0 for none.
int32_t TakeRomanEnd(std::wstring_view& words, bool atEnd) {
  const size_t blank = atEnd ? words.find_last_of(kBlanks) : words.find_first_of(kBlanks);
  if (blank == words.npos) return 0;
  const std::wstring_view word = atEnd ? words.substr(blank + 1) : words.substr(0, blank);
  if (word.find_first_not_of(L"ivxlc") != word.npos) return 0;
  const int32_t value = RomanValue(std::string(word.begin(), word.end()));
  if (value != 0) words = atEnd ? words.substr(0, blank) : words.substr(blank + 1);
  return value;
}

/// "timber" amid a sentence is not the chapter "Timber", which its head may call "TIMBER".
std::wstring KeyOf(const std::wstring& text) {
  std::wstring key(1, IsSmallLetter(text.front()) ? L'a' : L'A');
  return key.append(zqInSmallLetters(text));
}

/// Heads in small capitals may be written so, and name the chapter "Timber" as "timber".
bool IsInSmallLetters(const std::wstring& key) { return key.front() == L'a'; }

/// Without all that is no letter.
std::wstring LettersOf(std::wstring_view text) {
  std::wstring letters;
  std::ranges::copy_if(text, std::back_inserter(letters), IsPartOfWord);
  return letters;
}

}  // namespace

zqRunningWords::zqRunningWords(const zqPGData& record) {
  const zqTmpStr<char> narrow = Trimmed(record.m_text);
  if (const int32_t roman = RomanValue(View(narrow)); roman != 0) {
    numbers.push_back(roman);
    beginsWithNumber = endsWithNumber = true;
    return;
  }
  constexpr std::array<wchar_t, 5> kZeros = {L'0', 0x660, 0x6F0, 0x966, 0xFF10};
  constexpr int64_t kLargest = 1'000'000'000;
  constexpr size_t kMostNumbers = 16, kFewestOfName = 3;
  const zqTmpStr<wchar_t> text = Trimmed(record.m_unicode.Get());
  std::wstring_view words = View(text);
  const int32_t first = TakeRomanEnd(words, false), last = TakeRomanEnd(words, true);
  if (first != 0) numbers.push_back(first);
  beginsWithNumber = first != 0;
  letters.reserve(words.size());  // and no more, as those of a whole document are kept
  bool inNumber = false, isLabel = false;
  // Right before a number. Where nothing parts words, it is no part of one for that.
  size_t lettersBefore = 0;
  for (const wchar_t c : words) {
    const auto zero =
        std::ranges::find_if(kZeros, [c](wchar_t first) { return c >= first && c <= first + 9; });
    if (zero != kZeros.end()) {
      if (!std::exchange(inNumber, true)) numbers.push_back(0);
      beginsWithNumber |= letters.empty() && numbers.size() == 1;
      // "A2" may be a page, and "scan2" is a name.
      endsWithNumber = lettersBefore < kFewestOfName;
      if (numbers.size() > kMostNumbers) break;
      if (numbers.back() < kLargest) numbers.back() = 10 * numbers.back() + (c - *zero);
      continue;
    }
    // "3." and "3)" count items.
    if (std::exchange(inNumber, false) && numbers.size() == 1 && letters.empty())
      isLabel = IsOneOf(c, std::wstring_view(L".):"));
    endsWithNumber = endsWithNumber && !IsPartOfWord(c);
    lettersBefore = CaseOf(c) == zqLetterCase::kWithoutCase ? 0 : IsPartOfWord(c) ? lettersBefore + 1 : 0;
    if (IsPartOfWord(c)) letters += c;
  }
  if (last != 0) numbers.push_back(last);
  endsWithNumber |= last != 0;
  beginsWithNumber &= !isLabel || letters.empty();
  letters = zqInSmallLetters(letters);
}

std::vector<zqRunningWords> zqRunningPieces(const zqPGData& record) {
  std::vector<zqRunningWords> pieces;
  zqPGData own;
  for (const zqKeptText& piece : record.m_pieces) {
    own.m_unicode = piece;
    pieces.emplace_back(own);
  }
  if (pieces.empty()) pieces.emplace_back(record);
  return pieces;
}

size_t zqLengthOfPartNumber(std::wstring_view title) {
  const size_t word = std::min(title.find_first_of(kBlanks), title.size());
  if (word == 0 || IsWideDigit(title[0])) return word;
  const size_t end = std::min(title.find_first_of(kBlanks, word + 1), title.size());
  const std::wstring count = zqSignsOf(title.substr(word, end - word));
  const bool counts = count.size() == 1 || (!count.empty() && std::ranges::all_of(count, IsWideDigit)) ||
                      RomanValue(std::string(count.begin(), count.end())) != 0;
  return counts && std::ranges::all_of(title.substr(0, word), IsLetter) ? end : 0;
}

zqSaidNames::zqSaidNames(const std::vector<const zqPGData*>& texts) {
  for (const zqPGData* text : texts) {
    const std::wstring whole = LettersOf(View(text->m_unicode.Get()));
    if (whole.empty()) continue;
    m_beginnings.push_back(KeyOf(whole.substr(0, kLongest)));
    if (whole.size() <= kLongest) m_titles.push_back(whole);
  }
  std::ranges::sort(m_beginnings);
}

bool zqSaidNames::Hold(std::wstring_view head) const {
  const std::wstring name = LettersOf(head), title = LettersOf(head.substr(zqLengthOfPartNumber(head)));
  return !name.empty() &&
         (Begins(name) || Ends(name) || (!title.empty() && Begins(title)) || AreTwoTitles(head));
}

bool zqSaidNames::AreTwoTitles(std::wstring_view text) const {
  const auto isTitle = [this](std::wstring_view part) {
    const std::wstring name = LettersOf(part);
    return !name.empty() && std::ranges::binary_search(m_beginnings, KeyOf(name.substr(0, kLongest)));
  };
  for (size_t blank = text.find_first_of(kBlanks); blank != text.npos;
       blank = text.find_first_of(kBlanks, blank + 1)) {
    if (isTitle(text.substr(0, blank)) && isTitle(text.substr(blank))) return true;
  }
  return false;
}

bool zqSaidNames::Begins(const std::wstring& name) const {
  const std::wstring key = KeyOf(name.substr(0, kLongest));
  const auto begins = [this](const std::wstring& words) {
    const auto found = std::ranges::lower_bound(m_beginnings, words);
    return found != m_beginnings.end() && found->starts_with(words);
  };
  return begins(key) || (IsInSmallLetters(key) && begins(L'A' + key.substr(1)));
}

bool zqSaidNames::Ends(const std::wstring& name) const {
  const std::wstring key = KeyOf(name);
  return std::ranges::any_of(m_titles, [&](const std::wstring& title) {
    if (title.size() < name.size() || SmallLetterOf(title.back()) != key.back()) return false;
    const std::wstring end = KeyOf(title.substr(title.size() - name.size()));
    return end == key || (IsInSmallLetters(key) && end.substr(1) == key.substr(1));
  });
}
