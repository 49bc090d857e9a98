#include "foundation/list_labels.h"

#include <algorithm>
#include <string>

namespace {

constexpr std::string_view kOpening = "([{<\xAB", kClosing = ")]}>\xBB.:";

bool IsDigit(char c) { return c >= '0' && c <= '9'; }
bool IsSmall(char c) { return c >= 'a' && c <= 'z'; }
bool IsCapital(char c) { return c >= 'A' && c <= 'Z'; }
bool AreAll(std::string_view text, bool (*test)(char)) {
  return !text.empty() && std::all_of(text.begin(), text.end(), test);
}

/// 0 for what is no number.
int32_t DecimalValueOf(std::string_view count) {
  constexpr size_t kMostDigits = 4;
  if (count.size() > kMostDigits || !AreAll(count, IsDigit)) return 0;
  int32_t value = 0;
  for (const char c : count) value = 10 * value + (c - '0');
  return value;
}

}  // namespace

int32_t RomanValue(std::string_view numeral) {
  std::string small(numeral);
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
  return letters.empty() ? value : 0;
}

std::string_view CountOfLabel(std::string_view label) {
  const size_t start = label.find_first_not_of(kOpening), end = label.find_last_not_of(kClosing);
  if (start == label.npos || end == label.npos || start > end || end + 1 == label.size()) return {};
  const std::string_view count = label.substr(start, end + 1 - start);
  const bool letter = count.size() == 1 && (IsSmall(count[0]) || IsCapital(count[0]));
  return letter || DecimalValueOf(count) != 0 || RomanValue(count) != 0 ? count : std::string_view();
}

bool IsNextLabel(std::string_view label, std::string_view next) {
  const std::string_view a = CountOfLabel(label), b = CountOfLabel(next);
  if (a.empty() || b.empty()) return false;
  const auto before = [](std::string_view all, std::string_view count) {
    return all.substr(0, static_cast<size_t>(count.data() - all.data()));
  };
  const auto after = [&](std::string_view all, std::string_view count) {
    return all.substr(before(all, count).size() + count.size());
  };
  if (before(label, a) != before(next, b) || after(label, a) != after(next, b)) return false;
  if (IsDigit(a[0]) || IsDigit(b[0]))
    return DecimalValueOf(a) != 0 && DecimalValueOf(b) == DecimalValueOf(a) + 1;
  if (IsSmall(a[0]) != IsSmall(b[0])) return false;
  return (a.size() == 1 && b.size() == 1 && b[0] == a[0] + 1) ||
         (RomanValue(a) != 0 && RomanValue(b) == RomanValue(a) + 1);
}
