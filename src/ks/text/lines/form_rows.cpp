#include "ks/text/lines/form_rows.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <iterator>
#include <set>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/annot.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

constexpr std::string_view kBlanks = " \xA0\t\r\n";

/// The number of a row: "8", "16a", or "b" below it.
struct Number {
  std::string_view digits, letter;
  bool apart = false;  ///< the letter may be a word

  bool IsSet() const { return !digits.empty() || !letter.empty(); }
};

Number NumberIn(std::string_view word) {
  constexpr size_t kMostDigits = 3;
  if (word.ends_with('.')) word.remove_suffix(1);
  const size_t length = std::min(word.find_first_not_of("0123456789"), word.size());
  const Number number{word.substr(0, length), word.substr(length), false};
  const bool counts = length <= kMostDigits && !word.starts_with('0') &&
                      (number.letter.empty() || (number.letter.size() == 1 &&
                                                 IsOfCharClass(number.letter[0], zqCharUpper | zqCharLower)));
  return counts ? number : Number();
}

std::string_view FirstWord(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
  return text.substr(0, text.find_first_of(kBlanks));
}

/// "8a", or "8 a" with a blank between.
Number FirstNumber(std::string_view text) {
  const std::string_view word = FirstWord(text);
  Number number = NumberIn(word);
  if (number.digits.empty() || !number.letter.empty()) return number;
  const Number next = NumberIn(FirstWord(text.substr(static_cast<size_t>(word.end() - text.begin()))));
  if (next.digits.empty() && next.IsSet()) number = {number.digits, next.letter, true};
  return number;
}

/// What stands at the place of an answer, such as a bracket or the "00" of an amount.
bool IsPartOfAnswer(std::string_view word) { return ConsistsOf(word, " \xA0\t\r\n0().,$%"); }

/// The last word before the answer. Dots may lead to it.
std::string_view LastWord(std::string_view text) {
  while (true) {
    text = text.substr(0, text.find_last_not_of(kBlanks) + 1);
    const size_t blank = text.find_last_of(kBlanks);
    if (blank == text.npos || !IsPartOfAnswer(text.substr(blank))) break;
    text = text.substr(0, blank);
  }
  const size_t before = text.substr(0, text.size() - text.ends_with('.')).find_last_of(" \xA0\t\r\n.");
  return before == text.npos ? text : text.substr(before + 1);
}

/// Whether the number before an answer is that of the row: "8b" for "8b", "b", and "8" where "b" comes next.
bool AreOfOneRow(std::string_view first, std::string_view last) {
  const Number begin = FirstNumber(first), end = NumberIn(LastWord(last));
  return !end.digits.empty() && begin.IsSet() && (begin.digits.empty() || begin.digits == end.digits) &&
         (begin.letter.empty() || begin.letter == end.letter || (begin.apart && end.letter.empty()));
}

bool IsNumberAlone(std::string_view text) {
  const std::string_view word = FirstWord(text);
  return word == LastWord(text) && !NumberIn(word).digits.empty();
}

bool HasWords(const zqTextLine& line) { return HasLongWord(View(WideTextOf(line))); }

/// The fields to fill in.
std::vector<zqRect> FieldsOf(zqCSO& page) {
  std::vector<zqRect> fields;
  for (const auto* annot : zqCollect<zqAnnot>(page, zqTypeAnnot)) {
    if (annot->IsWidget() && annot->m_kind != zqAnnotPushButton) fields.push_back(annot->m_visRect);
  }
  return fields;
}

/// The place for an answer behind a number, up to the next text in its row; invalid where no field is.
zqRect AnswerBehind(const std::vector<zqRect>& fields, const zqRect& number, int32_t next) {
  const auto found = std::ranges::find_if(fields, [&](const zqRect& field) {
    const int32_t level = segm::Middle(number.YProj()), middle = segm::Middle(field.XProj());
    return field.top < level && level < field.bottom && number.right < middle && middle < next;
  });
  return found != fields.end() ? zqRect(found->top, found->bottom, number.right, next) : zqRect();
}

/// A piece of a row.
struct Piece {
  explicit Piece(zqTextLine& ofLine) : line(&ofLine), text(View(NarrowTextOf(ofLine))) {}

  bool IsNumber() const { return IsNumberAlone(text); }

  zqTextLine* line;
  std::string text;
};

/// A row of the page, from the left, and what of it is to be joined.
struct Row {
  void Join(size_t first, size_t last) {
    from = std::min(from, first);
    to = std::max(to, last + 1);
  }
  /// What is printed at the place of an answer may stand a little higher or lower than the row.
  bool IsAnsweredWith(const Piece& piece) const {
    const zqRect& own = piece.line->m_visRect;
    const int32_t level = segm::Middle(own.YProj());
    return IsPartOfAnswer(piece.text) && std::ranges::any_of(answers, [&](const zqRect& place) {
             return place.top < level && level < place.bottom && segm::Covers(place.XProj(), own.XProj());
           });
  }

  std::vector<Piece> pieces;
  size_t from = SIZE_MAX, to = 0;
  std::vector<zqRect> answers;
};

std::vector<Row> PiecesInRows(zqCSO& page) {
  std::vector<zqTextLine*> lines = zqLinesOf(page, zqTypeArtifact);
  std::erase_if(lines, [](zqTextLine* line) { return !IsUpright(*line); });
  std::ranges::stable_sort(lines, {}, [](zqTextLine* line) { return line->BaseLine(true); });
  std::vector<Row> rows;
  for (zqTextLine* line : lines) {
    const auto isBelow = [&](zqTextLine& other) {
      return 3 * (line->BaseLine(true) - other.BaseLine(true)) > line->AverageScaleY();
    };
    if (rows.empty() || isBelow(*rows.back().pieces.back().line)) rows.emplace_back();
    rows.back().pieces.emplace_back(*line);
  }
  for (Row& row : rows)
    std::ranges::stable_sort(row.pieces, {}, [](const Piece& piece) { return piece.line->Start(); });
  return rows;
}

/// Marks what belongs to the number before an answer: all from where its row begins, which may be some lines
/// further up. False where no row has this number.
bool FindRowOf(std::vector<Row>& rows, size_t at, size_t last) {
  constexpr size_t kMostLines = 4;
  const Piece& number = rows[at].pieces[last];
  const auto hasWords = [](const Piece& piece) { return HasWords(*piece.line); };
  for (size_t up = 0; up < kMostLines && up <= at; ++up) {
    const std::vector<Piece>& pieces = rows[at - up].pieces;
    for (size_t first = 0; first < (up == 0 ? last + 1 : pieces.size()); ++first) {
      const Piece& begin = pieces[first];
      if (begin.line->Start() > number.line->Start() || !AreOfOneRow(begin.text, number.text)) continue;
      const auto end = up == 0 ? pieces.begin() + static_cast<ptrdiff_t>(last) + 1 : pieces.end();
      if (std::none_of(pieces.begin() + static_cast<ptrdiff_t>(first), end, hasWords)) continue;
      for (size_t i = at - up; i <= at; ++i) {
        for (size_t k = 0; k < rows[i].pieces.size(); ++k) {
          zqTextLine& line = *rows[i].pieces[k].line;
          const bool isWithin = &line == number.line || &line == begin.line ||
                                (line.Start() >= begin.line->Start() && line.End() <= number.line->Start());
          if (isWithin) rows[i].Join(k, k);
        }
      }
      return true;
    }
    const auto isAnother = [&](const Piece& piece) {
      return &piece != &number && piece.IsNumber() &&
             segm::Overlap(piece.line->m_visRect.XProj(), number.line->m_visRect.XProj());
    };
    if (std::ranges::any_of(pieces, isAnother)) return false;
  }
  return false;
}

/// Whether a number stands right behind a field. A bullet may stand between.
bool IsBehindField(const zqTextRun& number, const std::vector<zqRect>& fields) {
  const zqRect& own = number.m_visRect;
  const int32_t level = segm::Middle(own.YProj()), em = EmOf(number);
  return std::ranges::any_of(fields, [&](const zqRect& field) {
    return field.top < level && level < field.bottom && field.right <= own.left + em / 4 &&
           own.left - field.right < 2 * em;
  });
}

/// Marks the rows that end with their number, right behind the field for the answer, as long as these count
/// on down the page: "Add lines 17 and 18  = [     ] 19".
void FindRowsThatEndWithNumbers(std::vector<Row>& rows, const std::vector<zqRect>& fields) {
  constexpr int kFewest = 3;
  const auto hasTextAbove = [&](zqTextLine& line) {
    const zqRect& own = line.m_visRect;
    return std::ranges::any_of(rows, [&](const Row& row) {
      return std::ranges::any_of(row.pieces, [&](const Piece& above) {
        const int32_t gap = own.top - above.line->m_visRect.bottom;
        return gap >= 0 && 2 * gap < own.Height() && HasWords(*above.line) &&
               segm::Overlap(above.line->m_visRect.XProj(), own.XProj());
      });
    });
  };
  std::vector<std::pair<Row*, size_t>> ends;
  int last = 0, steps = 0;
  for (Row& row : rows) {
    const Piece& end = row.pieces.back();
    if (row.from < row.to || !end.IsNumber() || !IsBehindField(*zqRunsOf(*end.line).front(), fields))
      continue;
    const std::string_view digits = NumberIn(FirstWord(end.text)).digits;
    int number = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), number);
    steps += number == last + 1;
    last = number;
    auto words = std::ranges::find_if(row.pieces, [](const Piece& p) { return HasWords(*p.line); });
    if (words == row.pieces.end()) continue;
    // Of two texts side by side with several lines each, the second tells what is filled in.
    for (auto next = words + 1; next != row.pieces.end(); ++next)
      if (HasWords(*next->line) && hasTextAbove(*next->line)) words = next;
    ends.emplace_back(&row, words - row.pieces.begin());
  }
  if (steps < kFewest || 2 * static_cast<size_t>(steps) < ends.size()) return;
  for (const auto& [row, first] : ends) row->Join(first, row->pieces.size() - 1);
}

}  // namespace

bool zqIsFormRow(std::string_view text) { return AreOfOneRow(text, text); }

bool zqIsFormRow(zqCSO& line) {
  return line.IsOfType(zqTypeTextLine) &&
         zqIsFormRow(static_cast<zqTextLine&>(line), static_cast<zqTextLine&>(line));
}

bool zqIsFormRow(zqTextLine& first, zqTextLine& last) {
  const zqTmpStr<char> text = NarrowTextOf(last);
  if (!HasWords(first) && !HasWords(last)) return false;
  const std::string_view number = LastWord(View(text));
  zqCSO* const page = last.GetMy(zqTypePage);
  if (!AreOfOneRow(View(NarrowTextOf(first)), View(text))) {
    const std::vector<zqTextRun*> runs = zqRunsOf(last);
    return runs.size() > 1 && page != nullptr && IsNumberAlone(View(runs.back()->m_text)) &&
           IsBehindField(*runs.back(), FieldsOf(*page));
  }
  zqRect place;
  return page != nullptr &&
         last.CalculateTextBBox(place, static_cast<int32_t>(number.data() - View(text).data()),
                                static_cast<int32_t>(number.size()), false) &&
         AnswerBehind(FieldsOf(*page), place, INT32_MAX).IsValid();
}

bool zqBeginsFormRow(zqCSO& line) {
  return line.IsOfType(zqTypeTextLine) && zqIsFormRow(View(NarrowTextOf(static_cast<zqTextLine&>(line)))) &&
         zqIsFormRow(line);
}

bool zqJoinFormRows(zqCSO& page) {
  constexpr size_t kFewest = 3;  // rows, or the numbers may be equal by chance
  const std::vector<zqRect> fields = FieldsOf(page);
  if (fields.size() < kFewest) return true;
  std::vector<Row> rows = PiecesInRows(page);
  std::set<std::string_view> numbers;
  for (size_t i = 0; i < rows.size(); ++i) {
    const std::vector<Piece>& pieces = rows[i].pieces;
    for (size_t last = 0; last < pieces.size(); ++last) {
      const std::string_view number = LastWord(pieces[last].text);
      if (NumberIn(number).digits.empty()) continue;
      const auto next = std::find_if(pieces.begin() + static_cast<ptrdiff_t>(last) + 1, pieces.end(),
                                     [](const Piece& piece) { return !IsPartOfAnswer(piece.text); });
      const zqRect answer = AnswerBehind(fields, pieces[last].line->m_visRect,
                                         next != pieces.end() ? next->line->m_visRect.left : INT32_MAX);
      if (!answer.IsValid() || !FindRowOf(rows, i, last)) continue;
      rows[i].answers.push_back(answer);
      numbers.insert(number);
    }
  }
  if (numbers.size() < kFewest) {
    for (Row& row : rows) row.from = SIZE_MAX, row.to = 0, row.answers.clear();
  }
  FindRowsThatEndWithNumbers(rows, fields);
  for (Row& row : rows) {
    if (row.from >= row.to) continue;
    zqTextLine& joined = *row.pieces[row.from].line;
    const auto take = [&joined](Piece& piece) {
      zqTextLine* const line = std::exchange(piece.line, nullptr);
      return line == nullptr || line == &joined ||
             (joined.Combine(*line, true) && zqCSO::Delete(line, false));
    };
    for (size_t i = row.from; i < row.to; ++i) {
      if (!take(row.pieces[i])) return false;
    }
    for (Row& other : rows) {
      for (Piece& piece : other.pieces) {
        if (piece.line != nullptr && row.IsAnsweredWith(piece) && !take(piece)) return false;
      }
    }
    joined.CalculateBounds(false, zqDefaultShift);
  }
  return true;
}
