/*
 * Judges a cell by its slots and its trimmed text, without keeping state. IsNumber also looks at
 * fields and glyphs, whereas IsAmount sees only a text and is stricter about its form. AmountOf
 * relies on that check having passed.
 */
#include "ks/tables/heads/cell_values.h"

#include <algorithm>
#include <cwchar>

#include "foundation/letter_case.h"
#include "ks/common/amounts.h"
#include "ks/common/drawn_signs.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "model/table_cell.h"

namespace head_cells {

zqRect SlotsOf(const zqTableCell& cell) {
  // The ends are exclusive: a cell in row 2 with a span of 3 has its bottom at 5. A span below 1
  // counts as 1.
  return {cell.m_rowIndex, zqClampCoord(int64_t{cell.m_rowIndex} + std::max(cell.m_rowSpan, 1)),
          cell.m_colIndex, zqClampCoord(int64_t{cell.m_colIndex} + std::max(cell.m_colSpan, 1))};
}

bool IsCorner(const zqTableCell& cell) { return cell.m_rowIndex == 0 && cell.m_colIndex == 0; }

std::map<int32_t, Cells> FilledRowsOf(const Cells& cells) {
  // A row enters with its first filled cell, so no list is empty and callers may take its front.
  std::map<int32_t, Cells> rows;
  for (zqTableCell* cell : cells)
    if (cell->FirstKid()) rows[cell->m_rowIndex].push_back(cell);
  return rows;
}

std::wstring TextOf(const zqCSO& object) { return std::wstring(View(Trimmed(WideTextOf(object)))); }

bool IsNumber(zqTableCell& cell) {
  if (cell.HasDescendentsOfType(zqTypeAnnot) || IsSign(TextOf(cell))) return true;
  zqTmpStr<char> text = NarrowTextOf(cell);
  const uint32_t types = text.GetCharacterTypes() & (zqCharDigit | zqCharUpper | zqCharLower);
  // Digits of other scripts have no narrow form.
  if (types == 0) return (cell.GlyphTypes() & ~uint32_t{zqGlyphPunct}) == zqGlyphDigit;
  // Neither have their letters.
  if (types != zqCharDigit || HasLetter(TextOf(cell))) return false;
  bool afterDot = false;
  // Dots with nothing but blanks between them are a row of dots: "3 . . 12" fails, "1.234.567"
  // passes.
  for (const char c : View(text)) {
    if (c == '.' && afterDot) return false;
    if (c != ' ') afterDot = c == '.';
  }
  return true;
}

bool BeginsWithNumber(std::wstring_view text) {
  const auto start = std::ranges::find_if_not(
      text, [](wchar_t c) { return IsCurrencySign(c) || IsOneOf(c, L"<>~+-\u2212( \u00A0"); });
  return start != text.end() && IsPlainDigit(*start);
}

bool IsDash(const zqTableCell& cell) {
  std::wstring text = TextOf(cell);
  // Blanks after the sign go with it, so "$ -" is tested as "-". A sign alone leaves nothing and
  // is no dash.
  if (!text.empty() && IsCurrencySign(text[0]))
    text.erase(0, std::min(text.find_first_not_of(L" \u00A0", 1), text.size()));
  return !text.empty() && (text == L"." || text.find_first_not_of(L"-\u2010\u2011\u2012\u2013\u2014\u2212") ==
                                               std::wstring_view::npos);
}

bool IsSentence(std::wstring_view text) {
  // For a text of dots alone npos + 1 wraps to 0, so that they are all counted.
  const size_t last = text.find_last_not_of(L". ");
  return std::ranges::count(text.substr(last + 1), L'.') < 2 && IsWholeSentence(text);
}

bool IsAmount(std::wstring_view text) {
  constexpr std::wstring_view kDigits = L"0123456789";
  if (text.find_first_not_of(L"0123456789.,+-\u2212%$\u20AC\u00A3() \u00A0") != text.npos) return false;
  const size_t first = text.find_first_of(kDigits);
  if (first == text.npos || text.find_first_of(L"-\u2212", first) != text.npos) return false;
  const std::wstring_view number = text.substr(first, text.find_last_of(kDigits) + 1 - first);
  // Several dots group thousands only if three digits follow the last: "1.234.567" is an amount,
  // "12.05.2024" a date.
  const auto isDate = std::ranges::count(number, L'.') > 1 && number.size() - number.rfind(L'.') != 4;
  const bool isYear = number.size() == 4 && number.find_first_not_of(kDigits) == number.npos &&
                      (number.starts_with(L"19") || number.starts_with(L"20"));
  return !isDate && !isYear;
}

double AmountOf(std::wstring text) {
  // Reading stops at the first character that fits no number, so "12,5%" gives 12.5.
  std::ranges::replace(text, L',', L'.');
  return std::wcstod(text.c_str(), nullptr);
}

}  // namespace head_cells
