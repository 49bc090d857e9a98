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

bool IsMonth(std::wstring_view text) {
  const std::optional<DateParts> date = DatePartsOf(text);
  return date && date->years == 1 && date->days == 0 && date->words == 1;
}
