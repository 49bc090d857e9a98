#include "ks/common/dates.h"

#include <algorithm>
#include <optional>

#include "foundation/letter_case.h"
#include "ks/common/texts.h"

namespace {

/// What a date is made of.
struct DateParts {
  int32_t days = 0, years = 0, words = 0;
  bool joined = false;  ///< as in "Account 12/2014", which names a month
};

/// Nothing where anything else is said.
std::optional<DateParts> DatePartsOf(std::wstring_view text) {
  constexpr std::wstring_view kBetween = L" \u00A0\u3000,./-()";
  constexpr size_t kLongestEnding = 2;  // "4th", "le 1er", "2 de mayo", "10\u6708"
  DateParts date;
  for (size_t at = 0; at < text.size();) {
    const auto isPart = [digit = IsWideDigit(text[at])](wchar_t c) {
      return digit ? IsWideDigit(c) : IsLetter(c);
    };
    const auto end = static_cast<size_t>(
        std::find_if_not(text.begin() + static_cast<ptrdiff_t>(at), text.end(), isPart) - text.begin());
    if (end == at) {
      if (!IsOneOf(text[at++], kBetween)) return std::nullopt;
      continue;
    }
    if (IsWideDigit(text[at])) {
      int32_t value = 0;
      for (size_t i = at; i < end && i < at + 5; ++i) value = 10 * value + (text[i] & 0xF);
      if (value > 1900 && value < 2100)
        ++date.years;
      else if (value >= 1 && value <= 31)
        ++date.days;
      else
        return std::nullopt;
      date.joined |= end + 1 < text.size() && IsOneOf(text[end], L"/.-") && IsWideDigit(text[end + 1]);
    } else {
      date.words += end - at > kLongestEnding;
    }
    at = end;
  }
  return date;
}

}  // namespace

bool IsDay(std::wstring_view text) {
  const std::optional<DateParts> date = DatePartsOf(text);
  return date && date->years == 1 && date->days + date->words == 2 && date->days > 0 &&
         !(date->joined && date->words > 0);
}

std::wstring_view DayIn(std::wstring_view text) {
  constexpr size_t kWordsOfDay = 3;
  constexpr std::wstring_view kBlanks = L" \u00A0\t\u3000";
  for (size_t at = text.find_first_not_of(kBlanks); at != text.npos;) {
    size_t end = at, next = at;
    for (size_t words = 0; words < kWordsOfDay && next != text.npos; ++words) {
      end = std::min(text.find_first_of(kBlanks, next), text.size());
      if (const std::wstring_view day = text.substr(at, end - at); IsDay(day)) return day;
      next = text.find_first_not_of(kBlanks, end);
    }
    at = text.find_first_not_of(kBlanks, std::min(text.find_first_of(kBlanks, at), text.size()));
  }
  return {};
}

int32_t MonthIn(std::wstring_view text) {
  constexpr std::wstring_view kBetween = L" \u00A0\t\u3000()[],;";
  constexpr int32_t kMonths = 12;
  while (!text.empty()) {
    const size_t end = std::min(text.find_first_of(kBetween), text.size());
    const std::wstring_view word = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    const size_t stroke = word.find(L'/');
    if (stroke != 1 && stroke != 2) continue;
    const std::wstring_view month = word.substr(0, stroke), year = word.substr(stroke + 1);
    const bool isYear = year.size() == 2 || (year.size() == 4 && (year[0] == L'1' || year[0] == L'2'));
    if (!isYear || !std::ranges::all_of(month, IsPlainDigit) || !std::ranges::all_of(year, IsPlainDigit))
      continue;
    int32_t number = 0;
    for (const wchar_t c : month) number = 10 * number + (c - L'0');
    if (number > 0 && number <= kMonths) return number;
  }
  return 0;
}

bool IsMonth(std::wstring_view text) {
  const std::optional<DateParts> date = DatePartsOf(text);
  return date && date->years == 1 && date->days == 0 && date->words == 1;
}
