#include "pdfio/formula_text.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <string_view>
#include <utility>

#include "foundation/letter_case.h"

namespace {

using Signs = std::vector<zqFormulaSign>;

const std::wstring kUnread = L"\uFFFD";

bool IsBar(const zqFormulaSign& sign) { return sign.text.empty(); }
bool IsLetterOrDigit(wchar_t c) { return IsLetter(c) || (c >= L'0' && c <= L'9'); }
float MiddleOf(const zqFormulaSign& sign) { return (sign.bottom + sign.top) / 2; }

/// Of the letters and digits, if there are any: brackets are as large as what they hold.
float LargestSize(const Signs& signs) {
  float letters = 0, all = 0;
  for (const zqFormulaSign& sign : signs) {
    all = std::max(all, sign.size);
    if (!IsBar(sign) && IsLetterOrDigit(sign.text.front())) letters = std::max(letters, sign.size);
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
  if (more == kSilentPiece) return;
  if (text.empty() || more.empty()) {
    text += more;
    return;
  }
  constexpr std::wstring_view kOpening = L"([{", kClosing = L")]},.;";
  const auto isDigit = [](wchar_t c) { return c >= L'0' && c <= L'9'; };
  const bool isDecimal =
      text.length() > 1 && text.back() == L'.' && isDigit(text[text.length() - 2]) && isDigit(more.front());
  if (kOpening.find(text.back()) == kOpening.npos && kClosing.find(more.front()) == kClosing.npos &&
      !isDecimal)
    text += L' ';
  text += more;
}

/// A part of a fraction, or what is below a root, as it is told from what follows.
std::wstring Grouped(const std::wstring& text) {
  return text.find(L' ') == text.npos ? text : L"(" + text + L")";
}

/// Whether that is the size of an index or a limit.
bool IsSmall(float size, float largest) { return size <= 0.85f * largest; }

/// The letters of a word, or the digits of a number, become one sign; so does all of an index or a limit.
Signs InWords(Signs signs) {
  std::ranges::stable_sort(signs, {}, &zqFormulaSign::left);
  const float largest = LargestSize(signs);
  const auto joins = [largest](const zqFormulaSign& sign, wchar_t c) {
    return !IsBar(sign) && (IsSmall(sign.size, largest) || IsLetterOrDigit(c));
  };
  Signs words;
  for (zqFormulaSign& sign : signs) {
    const auto goesOn = [&](const zqFormulaSign& word) {
      return joins(word, word.text.back()) && std::abs(word.baseline - sign.baseline) < sign.size / 20 &&
             std::abs(word.size - sign.size) < sign.size / 20 &&
             std::abs(sign.left - word.right) < sign.size / (IsSmall(sign.size, largest) ? 4 : 8);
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

/// From the top down. A bar stays with what is above and below it.
std::vector<Signs> Rows(const Signs& signs) {
  const float size = LargestSize(signs);
  const auto reach = [size](const zqFormulaSign& sign) { return IsBar(sign) ? size * 3 / 4 : 0; };
  return Parted(
      signs, size / 20, [&](const zqFormulaSign& s) { return -s.top - reach(s); },
      [&](const zqFormulaSign& s) { return -s.bottom + reach(s); });
}

/// Whether these are lines of their own, and no limits or exponents.
bool AreLines(const std::vector<Signs>& rows, float size) {
  return rows.size() > 1 && std::ranges::all_of(rows, [size](const Signs& row) {
           return !IsSmall(LargestSize(row), size) && std::ranges::none_of(row, HasLimits);
         });
}

float HeightOf(const Signs& signs) {
  return std::ranges::max(signs, {}, &zqFormulaSign::top).top -
         std::ranges::min(signs, {}, &zqFormulaSign::bottom).bottom;
}

std::wstring Read(const Signs& signs);

/// A fraction, or what stands below a line.
std::wstring ReadAtBar(const Signs& signs, const zqFormulaSign& bar) {
  Signs before, upper, lower, behind;
  for (const zqFormulaSign& sign : signs) {
    if (&sign == &bar) continue;
    const float middle = (sign.left + sign.right) / 2;
    const bool isBeside = middle < bar.left || middle > bar.right;
    const bool isLevel = std::abs(MiddleOf(sign) - MiddleOf(bar)) <= (sign.top - sign.bottom) / 4;
    if (isBeside != isLevel) return kUnread;
    if (isBeside)
      (middle < bar.left ? before : behind).push_back(sign);
    else
      (MiddleOf(sign) > MiddleOf(bar) ? upper : lower).push_back(sign);
  }
  std::wstring text = Read(before);
  if (!upper.empty() && !lower.empty()) {
    Append(text, Grouped(Read(upper)));
    Append(text, L"/");
    Append(text, Grouped(Read(lower)));
  } else {
    Append(text, Read(upper) + Read(lower));
  }
  Append(text, Read(behind));
  return text;
}

/// What stands above each other without a gap from top to bottom beside it.
std::wstring ReadStack(const Signs& signs) {
  const auto width = [](const zqFormulaSign& sign) { return IsBar(sign) ? sign.right - sign.left : -1; };
  if (const auto bar = std::ranges::max_element(signs, {}, width); IsBar(*bar)) return ReadAtBar(signs, *bar);
  std::wstring text;
  if (const auto sum = std::ranges::find_if(signs, HasLimits); sum != signs.end()) {
    Signs upper, lower;
    for (const zqFormulaSign& sign : signs) {
      if (&sign == &*sum) continue;
      if (sign.bottom < MiddleOf(*sum) && sign.top > MiddleOf(*sum)) return kUnread;
      (MiddleOf(sign) > MiddleOf(*sum) ? upper : lower).push_back(sign);
    }
    Append(text, sum->text);
    Append(text, Read(lower));
    Append(text, Read(upper));
    return text;
  }
  const std::vector<Signs> rows = Rows(signs);
  if (rows.size() > 1) {
    for (const Signs& row : rows) Append(text, Read(row));
    return text;
  }
  // Only an accent can share the place of a letter.
  const auto isLetter = [](const zqFormulaSign& sign) {
    return std::ranges::any_of(sign.text, IsLetterOrDigit);
  };
  if (std::ranges::count_if(signs, isLetter) > 1) return kUnread;
  for (const bool letters : {true, false})
    for (const zqFormulaSign& sign : signs)
      if (isLetter(sign) == letters) Append(text, sign.text);
  return text;
}

/// An index comes before the exponent above it.
std::wstring ReadIndex(const Signs& signs) {
  const std::vector<Signs> rows = Rows(signs);
  std::wstring text;
  for (auto row = rows.rbegin(); row != rows.rend(); ++row) Append(text, Read(*row));
  return text;
}

/// Columns that are a bracket as high as all else: what stands between them is read on its own.
std::vector<bool> TallBrackets(const std::vector<Signs>& columns, float size) {
  constexpr float kTall = 1.5f, kAlike = 0.9f;
  const auto isBracket = [](const zqFormulaSign& sign) {
    return sign.text == kSilentPiece ||
           (sign.text.length() == 1 &&
            std::wstring_view(L"([{|}])").find(sign.text[0]) != std::wstring::npos);
  };
  std::vector<float> heights;
  for (const Signs& column : columns)
    heights.push_back(std::ranges::all_of(column, isBracket) ? HeightOf(column) : 0);
  const float least = std::max(kTall * size, kAlike * std::ranges::max(heights));
  std::vector<bool> found;
  for (const float height : heights) found.push_back(height >= least);
  return found;
}

/// Of the pieces of a bracket the first speaks.
std::wstring ReadBracket(const Signs& pieces) {
  for (const zqFormulaSign& piece : pieces)
    if (piece.text != kSilentPiece) return piece.text;
  return {};
}

std::wstring Read(const Signs& signs) {
  if (signs.empty()) return {};
  if (signs.size() == 1) return signs.front().text;
  const float size = LargestSize(signs);
  std::wstring text;
  if (const std::vector<Signs> lines = Rows(signs); AreLines(lines, size)) {
    for (const Signs& line : lines) Append(text, Read(line));
    return text;
  }
  const std::vector<Signs> columns = Columns(signs);
  if (columns.size() == 1) return ReadStack(signs);
  const std::vector<bool> brackets = TallBrackets(columns, size);
  const bool hasBrackets = std::ranges::find(brackets, true) != brackets.end();
  for (size_t i = 0; i < columns.size();) {
    if (brackets[i]) {
      Append(text, ReadBracket(columns[i++]));
      continue;
    }
    Signs part = columns[i++];
    for (; hasBrackets && i < columns.size() && !brackets[i]; ++i)
      part.insert(part.end(), columns[i].begin(), columns[i].end());
    const bool isIndex =
        !hasBrackets && IsSmall(LargestSize(part), size) && std::ranges::none_of(part, HasLimits);
    // Who knows what lines in one column belong to in the other?
    const bool isSure = hasBrackets || isIndex || !AreLines(Rows(part), size);
    const std::wstring read = !isSure ? kUnread : isIndex ? ReadIndex(part) : Read(part);
    Append(text, text.ends_with(L'\u221A') ? Grouped(read) : read);
  }
  return text;
}

/// Without the lines above a letter, which are not read. Those of a root tell how far it reaches.
Signs WithoutMeans(Signs signs) {
  const float near = LargestSize(signs) / 3;
  const auto isMean = [&](const zqFormulaSign& bar) {
    return IsBar(bar) && std::ranges::none_of(signs, [&](const zqFormulaSign& sign) {
             const float middle = (sign.left + sign.right) / 2;
             return sign.text == L"\u221A" ? std::abs(sign.right - bar.left) < near
                                           : middle > bar.left && middle < bar.right && &sign != &bar &&
                                                 sign.top > bar.top && sign.bottom < bar.top + near;
           });
  };
  Signs left;
  std::ranges::remove_copy_if(signs, std::back_inserter(left), isMean);
  return left;
}

/// What nobody can read, or in more than one way.
bool IsUnread(wchar_t c) { return c < L' ' || c == kUnread[0] || (c >= 0xE000 && c <= 0xF8FF); }

}  // namespace

std::wstring zqReadFormula(std::vector<zqFormulaSign> signs) {
  const std::wstring text = Read(InWords(WithoutMeans(std::move(signs))));
  return std::ranges::any_of(text, IsUnread) ? std::wstring() : text;
}
