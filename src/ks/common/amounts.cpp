/*
 * Splits a text at its last number, and judges by what stands before and behind it whether it
 * tells an amount. Both tests build an Amount first: IsQuantity allows no letter before the
 * number, while IsNameWithPrice needs one, and a sign of money as well.
 */
#include "ks/common/amounts.h"

#include <algorithm>

#include "foundation/letter_case.h"
#include "ks/common/texts.h"

namespace {

constexpr std::wstring_view kBlanks = L" \u00A0\u2009\u202F";

std::wstring_view WithoutBlanks(std::wstring_view text) {
  // Where all is blank, npos + 1 is 0 and the text becomes empty; the minimum below then keeps
  // substr within its range.
  text = text.substr(0, text.find_last_not_of(kBlanks) + 1);
  return text.substr(std::min(text.find_first_not_of(kBlanks), text.size()));
}

/// The last number of a text with what stands before and behind it.
struct Amount {
  explicit Amount(std::wstring_view text) {
    constexpr std::wstring_view kDigits = L"0123456789", kInNumbers = L"0123456789.,' \u00A0\u2009\u202F";
    const size_t last = text.find_last_of(kDigits);
    if (last == text.npos) return;
    // Goes back over digits, separators and blanks, then on to the first digit. "Total due 1 284
    // EUR" gives "Total due", "1 284" and "EUR".
    const size_t start = text.find_first_of(kDigits, text.find_last_not_of(kInNumbers, last) + 1);
    before = WithoutBlanks(text.substr(0, start));
    number = text.substr(start, last + 1 - start);
    unit = WithoutBlanks(text.substr(last + 1));
    isParted = !unit.empty() && IsOneOf(text[last + 1], kBlanks);
  }
  bool HasCurrencySign() const {
    return std::ranges::any_of(unit, IsCurrencySign) || (!before.empty() && IsCurrencySign(before.back()));
  }
  /// By thousands, or before the cents.
  bool HasGroups() const {
    // Counted from the end, the fourth character of "12,500" is a sign, and the third of "12.50".
    // "2.1" is too short for either.
    const auto isSign = [this](size_t fromEnd) {
      return number.size() > fromEnd && !IsPlainDigit(number[number.size() - fromEnd]);
    };
    return isSign(3) || isSign(4);
  }

  std::wstring_view before{}, number{}, unit{};
  bool isParted = false;  ///< the unit from the number
};

/// "km/h" or "EUR": no word has so few letters. Behind the number of a section "DNS" may be one, and "1.1 a"
/// is a part of an exercise.
bool HasUnit(const Amount& amount) {
  constexpr int kLetters = 4;
  const auto isLetter = [](wchar_t c, bool wanted) { return IsLetter(c) == wanted; };
  const std::wstring_view unit = amount.unit;
  if (unit.empty() || unit.find_first_of(L" \u00A0\u2009\u202F.,;:()") != unit.npos ||
      std::search_n(unit.begin(), unit.end(), kLetters, true, isLetter) != unit.end())
    return false;
  // Capitals need a number with groups: "1 284 EUR" passes, but "1.1 DNS" does not.
  const bool isCurrency = unit.size() == 2 || std::ranges::none_of(unit, IsNoCapital);  // "K\u010D"
  return IsOneOf(unit[0], L"%\u2030\u00B0") || IsCurrencySign(unit[0]) ||
         (amount.isParted && unit.size() > 1 &&
          (IsSmallLetter(unit[0]) || (isCurrency && amount.HasGroups())));
}

}  // namespace

bool IsCurrencySign(wchar_t c) { return IsOneOf(c, L"$\u00A3\u00A5") || (c >= 0x20A0 && c <= 0x20CF); }

bool IsQuantity(std::wstring_view text) {
  constexpr size_t kDigitsOfDay = 2;
  constexpr std::ptrdiff_t kLettersOfMonth = 3;
  const Amount amount(text);
  if (amount.number.empty() || std::ranges::any_of(amount.before, IsLetter)) return false;
  // "3 mai" would pass as a number with a unit, and is held back here for its three small letters.
  // So is "38 min", but not "120 min".
  const bool mayBeDay = amount.number.size() <= kDigitsOfDay &&
                        std::ranges::count_if(amount.unit, IsSmallLetter) == kLettersOfMonth;
  return amount.unit.empty() ? amount.HasCurrencySign() : HasUnit(amount) && !mayBeDay;
}

bool IsNameWithPrice(std::wstring_view text) {
  const Amount amount(text);
  return std::ranges::any_of(amount.before, IsLetter) &&
         (amount.unit.empty() ? amount.HasCurrencySign()
                              : HasUnit(amount) && (amount.HasCurrencySign() || amount.HasGroups()));
}
