#include "pdfio/formula_text.h"

#include <algorithm>
#include <cmath>
#include <cwctype>
#include <string_view>
#include <utility>

namespace {

using Signs = std::vector<zqFormulaSign>;

bool IsBar(const zqFormulaSign& sign) { return sign.text.empty(); }
float MiddleOf(const zqFormulaSign& sign) { return (sign.bottom + sign.top) / 2; }

/// Of the letters and digits, if there are any: brackets are as large as what they hold.
float LargestSize(const Signs& signs) {
  float letters = 0, all = 0;
  for (const zqFormulaSign& sign : signs) {
    all = std::max(all, sign.size);
    if (!IsBar(sign) && std::iswalnum(static_cast<wint_t>(sign.text.front())) != 0)
      letters = std::max(letters, sign.size);
  }
  return letters > 0 ? letters : all;
}

/// Whether a sign has its limits above and below it, as a sum has.
bool HasLimits(const zqFormulaSign& sign) {
  return sign.text.length() == 1 && ((sign.text[0] >= L'\u220F' && sign.text[0] <= L'\u2211') ||
                                     (sign.text[0] >= L'\u222B' && sign.text[0] <= L'\u2233') ||
                                     (sign.text[0] >= L'\u22C0' && sign.text[0] <= L'\u22C3'));
}

void Append(std::wstring& text, const std::wstring& more) {
  if (text.empty() || more.empty()) {
    text += more;
    return;
  }
  constexpr std::wstring_view kOpening = L"([{", kClosing = L")]},.;";
  if (kOpening.find(text.back()) == kOpening.npos && kClosing.find(more.front()) == kClosing.npos)
    text += L' ';
  text += more;
}

/// Whether that is the size of an index or a limit.
bool IsSmall(float size, float largest) { return size <= 0.85f * largest; }

/// The letters of a word, or the digits of a number, become one sign; so does all of an index or a limit.
Signs InWords(Signs signs) {
  std::ranges::stable_sort(signs, {}, &zqFormulaSign::left);
  const float largest = LargestSize(signs);
  const auto joins = [largest](const zqFormulaSign& sign, wchar_t c) {
    return !IsBar(sign) && (IsSmall(sign.size, largest) || std::iswalnum(static_cast<wint_t>(c)) != 0);
  };
  Signs words;
  for (zqFormulaSign& sign : signs) {
    const auto goesOn = [&](const zqFormulaSign& word) {
      return joins(word, word.text.back()) && std::abs(word.baseline - sign.baseline) < sign.size / 20 &&
             std::abs(word.size - sign.size) < sign.size / 20 &&
             std::abs(sign.left - word.right) < sign.size / 8;
    };
    const auto word = joins(sign, sign.text.front()) ? std::ranges::find_if(words, goesOn) : words.end();
    if (word == words.end()) {
      words.push_back(std::move(sign));
    } else {
      word->text += sign.text;
      word->right = sign.right;
    }
  }
  return words;
}

/// Parts the signs where a gap goes through them all. They are sorted by where they begin.
template <class Begin, class End>
std::vector<Signs> Parted(Signs signs, float slack, Begin begin, End end) {
  std::ranges::stable_sort(signs, {}, begin);
  std::vector<Signs> parts;
  float reach = 0;
  for (zqFormulaSign& sign : signs) {
    if (parts.empty() || begin(sign) > reach - slack) {
      parts.emplace_back();
      reach = end(sign);
    }
    reach = std::max(reach, end(sign));
    parts.back().push_back(std::move(sign));
  }
  return parts;
}

std::vector<Signs> Columns(const Signs& signs) {
  return Parted(
      signs, LargestSize(signs) / 8, [](const zqFormulaSign& s) { return s.left; },
      [](const zqFormulaSign& s) { return s.right; });
}

/// From the top down.
std::vector<Signs> Rows(const Signs& signs) {
  return Parted(
      signs, LargestSize(signs) / 8, [](const zqFormulaSign& s) { return -s.top; },
      [](const zqFormulaSign& s) { return -s.bottom; });
}

/// Whether these are lines of their own: no fraction, no limits, no exponents.
bool AreLines(const std::vector<Signs>& rows, float size) {
  return rows.size() > 1 && std::ranges::all_of(rows, [size](const Signs& row) {
           return !IsSmall(LargestSize(row), size) && std::ranges::none_of(row, IsBar) &&
                  std::ranges::none_of(row, HasLimits);
         });
}

std::wstring Read(const Signs& signs);

/// What stands above each other without a gap from top to bottom beside it.
std::wstring ReadStack(const Signs& signs) {
  std::wstring text;
  const auto bar = std::ranges::max_element(
      signs, {}, [](const zqFormulaSign& sign) { return IsBar(sign) ? sign.right - sign.left : -1; });
  if (IsBar(*bar)) {
    Signs upper, lower;
    for (const zqFormulaSign& sign : signs)
      if (&sign != &*bar) (MiddleOf(sign) > MiddleOf(*bar) ? upper : lower).push_back(sign);
    text = Read(upper);
    // A line above is that of a root, or of a mean.
    if (!upper.empty() && !lower.empty()) Append(text, L"/");
    Append(text, Read(lower));
    return text;
  }
  std::vector<Signs> rows = Rows(signs);
  const auto sum =
      std::ranges::find_if(rows, [](const Signs& row) { return std::ranges::any_of(row, HasLimits); });
  if (rows.size() == 1) {
    for (const zqFormulaSign& sign : signs) Append(text, sign.text);
  } else if (sum != rows.end()) {
    Append(text, Read(*sum));
    for (auto row = rows.rbegin(); row != rows.rend(); ++row)  // the lower limit comes first
      if (&*row != &*sum) Append(text, Read(*row));
  } else {
    for (const Signs& row : rows) Append(text, Read(row));
  }
  return text;
}

std::wstring Read(const Signs& signs) {
  if (signs.empty()) return {};
  const float size = LargestSize(signs);
  std::wstring text;
  if (const std::vector<Signs> lines = Rows(signs); AreLines(lines, size)) {
    for (const Signs& line : lines) Append(text, Read(line));
    return text;
  }
  const std::vector<Signs> columns = Columns(signs);
  if (columns.size() == 1) return ReadStack(signs);
  const auto isOfMatrix = [size](const Signs& column) { return AreLines(Rows(column), size); };
  for (auto column = columns.begin(); column != columns.end();) {
    const auto end = std::find_if_not(column, columns.end(), isOfMatrix);
    Signs matrix;
    for (auto part = column; part != end; ++part) matrix.insert(matrix.end(), part->begin(), part->end());
    if (end - column > 1 && isOfMatrix(matrix)) {
      for (const Signs& row : Rows(matrix)) Append(text, Read(row));
      column = end;
    } else {
      Append(text, Read(*column++));
    }
  }
  return text;
}

}  // namespace

std::wstring zqReadFormula(std::vector<zqFormulaSign> signs) { return Read(InWords(std::move(signs))); }
