#include "ks/tables/white_space/verdict.h"

#include <cmath>
#include <utility>

#include "foundation/letter_case.h"
#include "foundation/list_labels.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/white_space/cell_text.h"
#include "ks/tables/white_space/segments.h"
#include "model/text_line.h"
#include "model/text_run.h"

// The order of the rules is part of the result, and their numbers, in engine units, were set against each
// other.
namespace wst {
namespace {

constexpr int32_t kGutter = 200;       // the columns of a page stand closer than this
constexpr int32_t kEvenGaps = 99;      // gaps between captions differ by no more
constexpr int32_t kTextColumn = 1300;  // a column of running text is wider

/// Two rows alone are a table when one of them is really several, which touch a rule between them.
bool HasTallRuledRow(zqPageRules& rules, const OneDSet& rows) {
  for (const zqSegm& row : rows)
    if (rules.AcrossOthogonal(row.start, row.end, true)) return Length(row) > 2 * rows.MinSegmSize();
  return false;
}

/// The parts of a plain number such as 3 or 2.1; empty for all else. Those of labels are small.
std::vector<int32_t> PartsOfNumber(std::string_view text) {
  constexpr size_t kMostDigits = 3;
  std::vector<int32_t> parts;
  for (text = TrimEnd(text, zqCharSpace); !text.empty();) {
    const std::string_view digits = text.substr(0, text.find('.'));
    if (digits.empty() || digits.size() > kMostDigits || !std::ranges::all_of(digits, IsAsciiDigit))
      return {};
    parts.push_back(std::stoi(std::string(digits)));
    text.remove_prefix(std::min(digits.size() + 1, text.size()));
  }
  return parts;
}

/// What a text is known by in the references: "[Gar95]" or "[BP]".
bool NamesReference(std::string_view text) {
  text = TrimEnd(text, zqCharSpace);
  return text.size() > 3 && text.front() == '[' && text.find(']') == text.size() - 1 &&
         IsOfCharClass(text[1], zqCharUpper) && text.find(' ') == text.npos;
}

/// Finds the labels before the text of each row. Plain numbers are labels while they count on; in the first
/// column of a table they may do so, too.
class LabelReader {
 public:
  bool IsLabel(std::string_view text) {
    const zqTextKind kind = KindOf(text, true);
    if (kind == zqTextKind::kValue && GoesOnFromLast(text)) return plainNumbers = true;
    return kind == zqTextKind::kLabel || NamesReference(text);
  }
  bool plainNumbers = false;

 private:
  bool GoesOnFromLast(std::string_view text) {
    constexpr int32_t kWidestStep = 5;  // as between line numbers
    const std::vector<int32_t> last = std::exchange(m_last, PartsOfNumber(text));
    const bool beginsAnew = m_last == std::vector<int32_t>{1};  // below a heading
    return beginsAnew ||
           (!m_last.empty() && (last.empty() || (last < m_last && m_last[0] - last[0] <= kWidestStep)));
  }
  std::vector<int32_t> m_last;
};

/// A letter with a number, such as "Q1" and "A1" before questions and answers. It may as well name a row.
bool IsLetterWithNumber(const zqTextLine& line) {
  constexpr size_t kLongest = 4;
  std::wstring label(View(Trimmed(WideTextOf(line))));
  std::ranges::transform(label, label.begin(), PlainForm);
  if (label.ends_with(L'.') || label.ends_with(L':')) label.pop_back();
  return label.size() > 1 && label.size() <= kLongest && CaseOf(label[0]) == zqLetterCase::kCapital &&
         std::ranges::all_of(label.substr(1), IsPlainDigit);
}

/// What a question is worth, "[3]" or "(3 marks)", or the number of an equation.
bool IsMark(std::string_view text) {
  constexpr size_t kMostDigits = 2;
  text = TrimEnd(text, zqCharSpace);
  if (text.size() < 3 || !IsOneOf(text.front(), "([") || !IsOneOf(text.back(), ")]")) return false;
  text = text.substr(1, text.size() - 2);
  const size_t digits = std::min(text.find_first_not_of("0123456789"), text.size());
  text = TrimStart(text.substr(digits), zqCharSpace);
  return digits > 0 && digits <= kMostDigits &&
         std::ranges::all_of(text, [](char c) { return IsOfCharClass(c, zqCharLower | zqCharUpper); });
}

/// The number of an equation at the end of its line, "(5)", "(2.1)" or "(8a)"; empty for all else.
std::vector<int32_t> NumberOfEquation(std::string_view text) {
  text = TrimEnd(text, zqCharSpace);
  if (text.size() < 3 || text.front() != '(' || text.back() != ')') return {};
  text = text.substr(1, text.size() - 2);
  const bool hasLetter = text.back() >= 'a' && text.back() <= 'z';
  std::vector<int32_t> parts = PartsOfNumber(text.substr(0, text.size() - hasLetter));
  if (hasLetter && !parts.empty()) parts.push_back(text.back() - 'a' + 1);
  return parts;
}

/// A column of cells, as far as its rows have been read.
class CellColumn {
 public:
  void Read(std::string_view text) {
    const zqTextKind kind = KindOf(text, false);
    if (kind == zqTextKind::kNothing) return;  // a dash stands for no amount, and is no word among them
    ++m_cells;
    if (kind != zqTextKind::kValue || IsMark(text)) return;
    ++m_values;
    std::vector<int32_t> number = PartsOfNumber(text);
    if (number.size() != 1) number = NumberOfEquation(text);  // "2.1" alone is an amount
    m_counted += !number.empty() && number == m_due;
    if (!number.empty()) ++number.back();
    m_due = std::move(number);
  }
  /// Values and nothing else, below a head, in most of the rows. Numbers that count its lines or equations
  /// are none.
  bool HoldsValues(int32_t rows) const {
    return m_values > 1 && m_cells - m_values <= 1 && 2 * m_values >= rows && m_counted + 1 < m_values;
  }

 private:
  int32_t m_cells = 0, m_values = 0, m_counted = 0;
  std::vector<int32_t> m_due;  ///< the number that would count on
};

/// Whether rows have text in two of the columns. Addresses at the left and right of a letter's head have not,
/// nor has most text with a word at its side. Two rows amid others are a table by their values alone, and one
/// is none: the words of a song stand apart, too. Nor is the one row in
/// larger letters than the lines around it, a title, unless it has a value, as a dish with its price.
bool DoRowsGoAcross(const zqLineMatrix& matrix, const OneDSet& columns) {
  const auto isTitle = [&](const zqWSTLine& row) {
    return &row != &matrix.front() && &row != &matrix.back() &&
           std::ranges::all_of(row.lines, [&](const zqWSTText& text) {
             return KindOf(text.text, false) != zqTextKind::kValue && IsLargerThan(text, *(&row - 1)) &&
                    IsLargerThan(text, *(&row + 1));
           });
  };
  const bool hasTitle = std::ranges::count_if(matrix, isTitle) == 1;
  int32_t values = 0;
  int32_t across = 0, alone = 0, since = 0;  // texts that begin in the first column, between rows across
  const zqWSTText* above = nullptr;
  for (const zqWSTLine& row : matrix) {
    const auto filled =
        std::ranges::count_if(columns, [&](const zqSegm& column) { return TextIn(row, column) != nullptr; });
    const zqWSTText& first = FirstOf(row);
    if (filled > 1 && hasTitle && isTitle(row)) {
      since = 0;
    } else if (filled > 1) {
      if (across++ > 0) alone += since;
      since = 0;
      values += KindOf(InReadingOrder(row).back()->text, false) == zqTextKind::kValue;
    } else if (InColumn(first.rect, columns.GetFirstSegm())) {
      since += above == nullptr ||
               !GoesOnWithSmallLetter(View(WideTextOf(*above->line)), View(WideTextOf(*first.line)));
    }
    above = &first;
  }
  return across > 1 && alone < 2 * across && (across > 2 || alone == 0 || values == across);
}

/// Whether the texts of some column behind the first begin, end or have their middle at one place. Gaps in a
/// few lines, such as those of an address, make no column.
bool StandBelowEachOther(const zqLineMatrix& matrix, const OneDSet& columns) {
  constexpr int32_t kSamePlace = 10;  // units
  int32_t compared = 0;
  for (int32_t i = 1; i < columns.Count(); ++i) {
    std::vector<zqSegm> cells;
    for (const zqWSTLine& row : matrix) {
      OneDSet cell;
      for (const zqWSTText& text : row.lines)
        if (InColumn(text.rect, columns.GetSegm(i))) cell += text.rect.XProj();
      if (cell.Count() == 0) continue;
      if (std::ranges::any_of(
              cells, [&](const zqSegm& above) { return AreSetAlike(above, Extent(cell), kSamePlace); }))
        return true;
      cells.push_back(Extent(cell));
    }
    compared += cells.size() > 1;
  }
  return compared == 0;
}

/// Whether half of the texts behind the first of a row begin where others do in the next row.
bool ShareCells(std::span<const zqWSTText* const> row, std::span<const zqWSTText* const> next) {
  constexpr int32_t kSameEdge = 6;  // units
  const auto isBelow = [&](const zqWSTText* text) {
    return std::ranges::any_of(next.subspan(1), [&](const zqWSTText* other) {
      return Apart(text->rect.left, other->rect.left) <= kSameEdge;
    });
  };
  return 2 * std::ranges::count_if(row.subspan(1), isBelow) >= std::ssize(row) - 1;
}

/// Whether the second goes on with the label of the first, as the choices below a question do: "A. root" and
/// "B. leaf".
bool AreChoices(std::string_view first, std::string_view second) {
  constexpr std::string_view kBlanks = " \xA0";
  const size_t a = first.find_first_of(kBlanks), b = second.find_first_of(kBlanks);
  return a != first.npos && b != second.npos && IsNextLabel(first.substr(0, a), second.substr(0, b));
}

/// What stands around an equation with its number is text.
bool IsNumberedEquation(const zqWSTLine& row) {
  const auto texts = InReadingOrder(row);
  return texts.size() > 1 && !NumberOfEquation(texts.back()->text).empty() &&
         std::ranges::any_of(texts, [](const zqWSTText* text) { return Contains(text->text, "="); });
}

std::optional<float> GetFontSize(const zqTextLine& line) {
  const zqTextRun* run = FirstRunOf(line);
  return run ? std::optional(run->m_vSize) : std::nullopt;
}

/// Whether a text is the letter behind the last one, or the first, as notes have them, and the choices of an
/// exam in boxes.
bool IsNextLetter(std::string_view text, char& last) {
  text = TrimEnd(text, zqCharSpace);
  if (text.size() != 1 || !(IsOneOf(text[0], "Aa") || text[0] == last + 1)) return false;
  last = text[0];
  return true;
}

bool BeConsistentFont(const zqLineMatrix& matrix, float points) {
  for (const zqWSTLine& row : matrix) {
    for (size_t i = 1; i < row.lines.size(); ++i) {
      const auto a = GetFontSize(*row.lines[i - 1].line), b = GetFontSize(*row.lines[i].line);
      if (!a || !b || std::abs(*a - *b) >= points) return false;
    }
  }
  return true;
}

/// Whether the last row is as high as the others, and so no footer.
bool BeConsistentFontSize(const OneDSet& rows) {
  constexpr int32_t kSameHeight = 10;
  if (rows.Count() <= 1) return true;
  const int32_t last = Length(rows.GetLastSegm());
  return Apart(last, (rows.SumLength() - last) / (rows.Count() - 1)) <= kSameHeight;
}

/// What the widths of the columns say.
enum class Look { kTable, kDoubtful, kText, kPageColumns };

/// A block with its columns, under judgement.
class Candidate {
 public:
  Candidate(zqWSTPage& page, const zqTextBlock& block, const zqTableQuestion& question,
            const OneDSet& columns, int32_t threshold)
      : m_page(page),
        m_block(block),
        m_question(question),
        m_columns(columns),
        m_count(columns.Count()),
        m_threshold(threshold),
        m_heights(block.xHist, columns),
        m_widths(BeSameWidthColumn(columns, threshold)),
        m_widestGap(columns.MaxGapSize()),
        m_narrowestGap(columns.MinGapSize()) {}

  Look ByWidths() const {
    const auto stacked = std::ranges::count_if(m_heights.lines, [](int32_t lines) { return lines != 1; });
    if (stacked == 1) return Look::kText;
    return m_widths.same ? ByEqualWidths() : ByUnequalWidths();
  }

  bool IsTable(bool plausible) const {
    constexpr int32_t kFewRows = 4;
    constexpr float kSameSize = 1.5f, kSimilarSize = 5.0f;  // points
    if (AreLinesOfText(m_block.matrix) || IsTextWithLabels(m_block.matrix, m_threshold) ||
        HoldsEquations(m_block.matrix, m_columns))
      return false;
    if (plausible && m_count != 2) {
      const zqLineMatrix& matrix = m_block.matrix;
      plausible = (Rows() > kFewRows || BeConsistentFont(matrix, kSameSize)) &&
                  (m_count != 3 || BeConsistentFont(matrix, kSimilarSize));
      if (plausible) return true;
    }
    return !(m_count == 2 && AreTwoTexts()) && ByRowGaps(plausible);
  }

 private:
  int32_t Rows() const { return m_block.ySegs.Count(); }
  int32_t Width(int32_t column) const { return Length(m_columns.GetSegm(column)); }
  bool RepeatsPageColumns() const {
    return m_page.hasNumberedRegions && CheckPossibleColumns(m_page, m_columns) &&
           !IsNumberTable(m_block.matrix, m_columns);
  }

  /// Three texts, evenly and well apart, below pictures.
  bool AreCaptions(int32_t gapSpread) const {
    constexpr int32_t kWellApart = 180;
    return m_question.mindFigures && m_count == 3 && m_narrowestGap > kWellApart &&
           m_widestGap - m_narrowestGap <= gapSpread &&
           HasBigFigureAbove(m_page, RectOver(Extent(m_block.ySegs), Extent(m_columns)));
  }

  Look ByUnequalWidths() const {
    constexpr int32_t kShortCaption = 5;                           // rows
    constexpr int32_t kRoughlyEvenGaps = 200, kWiderColumn = 500;  // units
    constexpr int32_t kSimilarWidth = 200, kEmptyColumn = 2000;
    if (m_count == 3 && m_question.mindFigures && m_widths.widest - m_widths.narrowest < kSimilarWidth)
      return AreCaptions(Rows() <= kShortCaption ? kRoughlyEvenGaps : kEvenGaps) ? Look::kText : Look::kTable;
    // The outer columns of a page whose middle one holds no text here.
    if (m_widestGap > kEmptyColumn && m_columns.MaxSegmSize() < m_widestGap + kWiderColumn &&
        RepeatsPageColumns())
      return Look::kPageColumns;
    return Look::kTable;
  }

  Look ByEqualWidths() const {
    constexpr int32_t kMostPageColumns = 6;
    constexpr int32_t kSlack = 10, kRagged = 150;  // units
    constexpr int32_t kWidestTable = 5900;
    const int32_t width = m_columns.Size();
    if (width > kWidestTable && m_count <= kMostPageColumns) return Look::kPageColumns;

    const int32_t range = Length(m_block.xHist.TotalRange());
    int32_t pitch = range / m_count;
    // A lone word at the side, such as a page number, is no column.
    const auto isStray = [&](int32_t i) { return m_heights.lines[i] == 1 && Width(i) < 2 * m_threshold; };
    if (const int32_t strays = isStray(0) + isStray(m_count - 1); strays > 0 && m_count > 2) {
      const OneDSet& rows = m_block.ySegs;
      if (Length(GapAfter(rows, Rows() - 2)) + kSlack > m_threshold || !BeConsistentFontSize(rows))
        pitch = range / (m_count - strays);
      if (m_widths.widest <= pitch && RepeatsPageColumns()) return Look::kText;
    }

    const bool fillPitch = m_widths.widest <= pitch && m_widths.widest >= pitch - pitch / 10 - kRagged;
    if (fillPitch) return ByGutters();
    const int32_t pageColumns = m_page.regionXCoverage.Size();
    return Apart(width, pageColumns) < pageColumns / 20 && RepeatsPageColumns() ? Look::kText : Look::kTable;
  }

  /// Equal columns that fill their share of the width, as those of running text do.
  Look ByGutters() const {
    constexpr int32_t kSameGap = 20, kSmallMargin = 200, kNarrowGutter = 150, kNoMargin = 100;  // units
    const int32_t margin = m_page.pageRect.Width() - m_columns.Size();
    const bool even = m_widestGap < m_narrowestGap + kSameGap;
    if (m_count == 2)
      return m_widestGap < kGutter ? Look::kDoubtful : margin < kSmallMargin ? Look::kText : Look::kTable;
    if (m_count > 4) return even && m_widestGap < kNarrowGutter ? Look::kDoubtful : Look::kTable;

    constexpr int32_t kPageColumn = 2000, kWiderThanAnyCell = 2200;
    if (AreCaptions(kEvenGaps) || m_widths.narrowest > kWiderThanAnyCell ||
        (m_widths.narrowest > kPageColumn && CheckPossibleColumns(m_page, m_columns)))
      return Look::kText;
    const bool justified =
        m_widths.widest == m_widths.narrowest && m_widestGap == m_narrowestGap && margin == 0;
    const bool likeText =
        (m_widestGap < kGutter && (even || margin < kNoMargin)) || (m_widestGap < 2 * kGutter && justified);
    return likeText ? Look::kDoubtful : Look::kTable;
  }

  /// Of two columns: marginal notes, or the two columns of a page.
  bool AreTwoTexts() const {
    constexpr int32_t kLong = 24, kMiddling = 14;  // lines
    constexpr int32_t kSameWidth = 10;             // units
    const int32_t labels = m_heights.lines[0], lines = m_heights.tallest;
    const int32_t linesPerNote = lines > kLong ? 8 : lines > kMiddling ? 7 : 6;
    if (labels * linesPerNote <= lines) return true;
    return labels == lines && m_page.hasNumberedRegions && Apart(Width(0), Width(1)) < kSameWidth &&
           labels - m_heights.lines[1] <= 1 && Width(0) > kTextColumn;
  }

  /// The rows of a table stand farther apart than lines of text, and at one height in all columns. The less
  /// air there is, the more else must speak for it.
  bool ByRowGaps(bool plausible) const {
    constexpr int32_t kHair = 3, kRoughly = 20, kNearly = 5;  // units that a gap may fall short
    constexpr int32_t kClearGap = 15, kScannedGap = 30, kWideGap = 20, kSmallGap = 8,
                      kNarrowColumn = 150;  // units
    const zqLineMatrix& matrix = m_block.matrix;
    const int32_t line = m_question.lineHeight;
    const int32_t least = m_block.ySegs.MinGapSize(), most = m_block.ySegs.MaxGapSize();
    const bool aligned = AreLinesAligned(matrix, line, false);
    const bool uneven =
        std::ranges::any_of(m_columns,
                            [&](const zqSegm& c) { return HasSparseColumn(matrix, c, m_threshold); }) ||
        (aligned && std::ranges::min(m_heights.lines) < 2 * m_heights.tallest / 3);
    const bool unequal = !m_widths.same, lenient = !m_question.remap;
    const bool someAir = 2 * least > line / 2 - kHair, blankRow = most > 2 * line - kRoughly;

    if (3 * least > line && aligned && uneven) return true;
    if (unequal && (aligned || uneven)) {
      if (2 * least > line - kNearly) return true;
      if (someAir && (most > 2 * line - kNearly || (lenient && blankRow))) return true;
    }
    if (unequal && lenient) {
      if (someAir && least > kClearGap && aligned) return true;
      if (least > 4 && blankRow && AreLinesAligned(matrix, line, true)) return true;
    }
    if (least > 2 && blankRow) {
      if (CheckAcrossHorzOthogonalLines(m_page.rules, Gaps(m_block.ySegs)) ||
          (m_page.scanletDoc && least > kScannedGap))
        return true;
      return lenient && aligned &&
             (unequal || !BeSameWidthColumn(HackHistogram(m_block.xHist, 2), m_threshold).same);
    }
    if ((least > 3 || m_page.scanletDoc) && most > kWideGap && unequal && aligned)
      return StackedColumns(m_block.xHist, 2).Count() > 2;
    if (plausible && least > kSmallGap && most > kWideGap && unequal &&
        m_columns.MinSegmSize() < kNarrowColumn)
      return true;
    return aligned && IsNumberTable(matrix, m_columns);
  }

  zqWSTPage& m_page;
  const zqTextBlock& m_block;
  const zqTableQuestion& m_question;
  const OneDSet& m_columns;
  int32_t m_count;
  int32_t m_threshold;
  zqColumnHeights m_heights;
  zqColumnWidths m_widths;
  int32_t m_widestGap, m_narrowestGap;
};

}  // namespace

bool AreLinesOfText(std::span<const zqWSTLine> rows) {
  zqRect all;
  for (const zqWSTLine& row : rows) Grow(all, row.bounds);
  int32_t parted = 0, goingOn = 0;
  for (size_t i = 1; i < rows.size(); ++i) {
    const auto texts = InReadingOrder(rows[i - 1]), next = InReadingOrder(rows[i]);
    if (texts.size() < 2) continue;
    ++parted;
    goingOn +=
        all.Width() - rows[i - 1].bounds.Width() <= rows[i - 1].height &&
        Overlap(texts.front()->rect.XProj(), next.front()->rect.XProj()) && !ShareCells(texts, next) &&
        KindOf(texts.back()->text, false) == zqTextKind::kWords &&
        GoesOnWithSmallLetter(View(WideTextOf(*texts.back()->line)), View(WideTextOf(*next.front()->line)));
  }
  return goingOn > 0 && 2 * goingOn >= parted;
}

bool IsEquationNumberColumn(const zqLineMatrix& matrix, const zqSegm& column) {
  int32_t numbers = 0;
  std::vector<int32_t> due;
  for (const zqWSTLine& row : matrix) {
    for (const zqWSTText& line : row.lines) {
      if (!InColumn(line.rect, column)) continue;
      std::vector<int32_t> number = NumberOfEquation(line.text);
      if (number.empty() || (numbers++ > 0 && number != due)) return false;
      ++number.back();
      due = std::move(number);
    }
  }
  return numbers > 1;
}

bool HoldsEquations(const zqLineMatrix& matrix, const OneDSet& columns) {
  return std::ranges::any_of(matrix, IsNumberedEquation) ||
         IsEquationNumberColumn(matrix, columns.GetLastSegm());
}

bool IsTextWithLabels(const zqLineMatrix& matrix, int32_t columnGap) {
  LabelReader reader;
  OneDSet column;
  int32_t labels = 0, names = 0;  // these may be those of rows
  int32_t sentences = 0;          // that are whole, or go on in the next row
  char letter = 0;
  const zqWSTText* above = nullptr;
  const auto goesOn = [](const zqWSTText& text, const zqWSTText& next) {
    return SentenceGoesOn(View(WideTextOf(*text.line)), View(WideTextOf(*next.line)));
  };
  for (const zqWSTLine& row : matrix) {
    const zqWSTText *first = nullptr, *last = nullptr;  // of its words
    zqRect words;
    bool marked = false;
    for (const zqWSTText* text : InReadingOrder(row)) {
      if (first == nullptr && (reader.IsLabel(text->text) || IsNextLetter(text->text, letter))) {
        ++labels;
      } else if (first == nullptr && IsLetterWithNumber(*text->line)) {
        ++names;
      } else if (IsMark(text->text)) {
        marked = true;
      } else if (first == nullptr ||
                 (!marked && (AreChoices(last->text, text->text) ||
                              GapBetween(words.XProj(), text->rect.XProj()) < columnGap))) {
        if (first == nullptr) first = text;
        // Beside a large number two lines are one row.
        sentences += last != nullptr && text->rect.top >= last->rect.Center().y && goesOn(*last, *text);
        last = text;
        Grow(words, text->rect);
      } else {
        return false;
      }
    }
    if (first == nullptr) continue;
    column += words.XProj();
    sentences += IsWholeSentence(View(Trimmed(WideTextOf(*last->line)))) ||
                 (above != nullptr && goesOn(*above, *first));
    above = last;
  }
  return column.Count() == 1 && 2 * sentences >= names &&
         ((labels > 1 && !reader.plainNumbers) || (labels + names > 0 && sentences > 0));
}

bool HasColumnOfValues(const zqLineMatrix& matrix, const OneDSet& columns, int32_t columnGap) {
  constexpr int32_t kFewestRows = 3, kFewestRowsOfTwo = 4;
  std::vector<CellColumn> cells(static_cast<size_t>(columns.Count()));
  LabelReader reader;
  int32_t rows = 0, labels = 0, names = 0;
  for (const zqWSTLine& row : matrix) {
    const CellColumn *first = nullptr, *last = nullptr;
    for (const zqWSTText* text : InReadingOrder(row)) {
      const auto place =
          std::ranges::find_if(columns, [&](const zqSegm& c) { return InColumn(text->rect, c); });
      if (place == columns.end()) continue;
      const std::string_view said = TrimEnd(text->text, zqCharSpace);
      CellColumn& column = cells[static_cast<size_t>(place - columns.begin())];
      column.Read(said);
      last = &column;
      if (first != nullptr) continue;
      first = &column;
      labels += reader.IsLabel(said);
      names += said.ends_with(':');
    }
    rows += first != last;
  }
  const auto withValues =
      std::ranges::count_if(cells, [&](const CellColumn& column) { return column.HoldsValues(rows); });
  return rows >= (columns.Count() > 2 ? kFewestRows : kFewestRowsOfTwo) && 2 * rows >= RowCount(matrix) &&
         2 * names < rows && withValues > (2 * labels > rows ? 1 : 0) && !IsTextWithLabels(matrix, columnGap);
}

zqTableVerdict BeRealWSTable(zqWSTPage& page, const zqTextBlock& block, const zqTableQuestion& question) {
  zqTableVerdict verdict;
  const int32_t rows = block.ySegs.Count();
  if (rows < 2 || (rows == 2 && !HasTallRuledRow(page.rules, block.ySegs))) return verdict;

  constexpr int32_t kHairGap = 7;
  const OneDSet raw = Covered(block.xHist);
  const int32_t narrowest = raw.MinGapSize();
  const bool everyGap = question.tableLikeRegion && narrowest > kHairGap;
  int32_t threshold = GetTLThreshold(question.lineHeight);
  if (everyGap && narrowest < threshold && threshold < 5 * narrowest) threshold = narrowest - 1;
  if (question.remap && RemapSegments(raw, threshold).Count() < 2) return verdict;
  verdict.columns = everyGap ? raw : RemapSegments(raw, question.lineHeight);
  if (verdict.columns.Count() < 2 || !DoRowsGoAcross(block.matrix, verdict.columns) ||
      (verdict.columns.Count() == 2 && !StandBelowEachOther(block.matrix, verdict.columns)))
    return verdict;

  const Candidate candidate(page, block, question, verdict.columns, threshold);
  const Look look = candidate.ByWidths();
  verdict.isColumns = look == Look::kPageColumns;
  verdict.isTable =
      (look == Look::kTable || look == Look::kDoubtful) && candidate.IsTable(look == Look::kTable);
  return verdict;
}

bool IsNumberTable(const zqLineMatrix& matrix, const OneDSet& columns) {
  if (columns.Count() < 3) return false;
  const int32_t afterLabels = columns.GetSegm(1).start;
  for (size_t row = 1; row < matrix.size(); ++row)
    for (const zqWSTText& line : matrix[row].lines)
      if (line.rect.left >= afterLabels && KindOf(line.text, false) == zqTextKind::kWords) return false;
  return true;
}

int32_t GetTLThreshold(int32_t lineHeight) {
  constexpr int32_t kSmallBody = 90, kLargeBody = 125, kForBody = 95;  // units
  // Body text of the common sizes gets one value.
  const int32_t twice = 2 * lineHeight;
  return twice > kSmallBody && twice < kLargeBody ? kForBody : twice;
}

OneDSet RemapSegments(const OneDSet& segs, int32_t maxGap) {
  constexpr int32_t kManyColumns = 8, kTightGap = 30;
  return CombineSegments(segs,
                         segs.Count() > kManyColumns && segs.MinGapSize() > kTightGap ? kTightGap : maxGap);
}

zqColumnWidths BeSameWidthColumn(const OneDSet& columns, int32_t minWidth) {
  constexpr int32_t kExact = 3, kClose = 9;  // units
  constexpr int32_t kRagged = 150, kRaggedWide = 400, kWideColumn = 2000;
  zqColumnWidths widths;
  bool alike = true, compared = false;
  int32_t exactPairs = 0, closePairs = 0;
  for (int32_t i = 0; i + 1 < columns.Count(); ++i) {
    const int32_t width = Length(columns.GetSegm(i)), next = Length(columns.GetSegm(i + 1));
    if (width < 2 * minWidth || next < 2 * minWidth) continue;
    compared = true;
    widths.widest = std::max(widths.widest, width);
    widths.narrowest = std::min(widths.narrowest, width);
    const int32_t difference = Apart(width, next);
    exactPairs += difference <= kExact;
    closePairs += difference <= kClose;
    if (difference <= kRagged) continue;
    // After justified columns one may be short, as the last of an article is.
    const bool justified = (closePairs >= 2 || exactPairs >= 1) && widths.narrowest > kTextColumn;
    alike &= widths.narrowest >= kWideColumn ? difference <= kRaggedWide : justified;
  }
  if (!compared) return widths;
  const int32_t last = Length(columns.GetLastSegm());
  widths.widest = std::max(widths.widest, last);
  if (last > minWidth) widths.narrowest = std::min(widths.narrowest, last);
  widths.same = alike;
  return widths;
}

bool CheckPossibleColumns(const zqWSTPage& page, const OneDSet& columns) {
  constexpr int32_t kSameGutter = 60;
  const OneDSet& coverage = page.regionXCoverage;
  int32_t shared = 0;
  for (const zqSegm& column : columns)
    for (const zqSegm& band : coverage) shared += column.start == band.start || column.end == band.end;
  const bool sameGutter = Apart(columns.MinGapSize(), coverage.MinGapSize()) < kSameGutter;
  return shared > 0 && coverage.Count() <= shared + (sameGutter ? 2 : 1);
}

bool CheckAcrossHorzOthogonalLines(zqPageRules& rules, const OneDSet& rowGaps) {
  constexpr int32_t kSeveralRules = 4;
  constexpr int32_t kLongTable = 30;  // gaps
  const auto ruled = std::ranges::count_if(rowGaps, [&](const zqSegm& gap) { return rules.RuleRowGap(gap); });
  return (ruled >= kSeveralRules && 3 * ruled + 1 >= rowGaps.Count()) ||
         (ruled >= 1 && rowGaps.Count() > kLongTable);
}

bool HasSparseColumn(const zqLineMatrix& matrix, const zqSegm& column, int32_t gapLimit) {
  int32_t skips = 0;
  const zqRect* above = nullptr;
  for (const zqWSTLine& row : matrix) {
    const zqWSTText* const line = TextIn(row, column);
    if (!line) continue;
    if (above && line->rect.top - above->bottom > gapLimit) ++skips;
    above = &line->rect;
  }
  return skips > RowCount(matrix) / 3;
}

bool HasBigFigureAbove(zqWSTPage& page, const zqRect& text) {
  constexpr int32_t kCaptionGap = 100, kSameWidth = 150, kBigHeight = 1000;
  const zqRect reach(text.top - kCaptionGap, text.bottom, text.left, text.right);
  const std::vector<zqCSO*> pictures = page.objects.Overlapping(reach, zqTypeFigure | zqTypeImage);
  return pictures.size() == 3 || std::ranges::any_of(pictures, [&](zqCSO* picture) {
           const zqRect place = PlaceOf(*picture);
           return Apart(place.Width(), text.Width()) < kSameWidth &&
                  place.Height() + kCaptionGap > kBigHeight;
         });
}

}  // namespace wst
