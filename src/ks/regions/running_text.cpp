#include "ks/regions/running_text.h"

#include <algorithm>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "foundation/letter_case.h"
#include "foundation/rect_index.h"
#include "foundation/word_count.h"
#include "ks/common/directions.h"
#include "ks/common/drawn_signs.h"
#include "ks/common/geometry.h"
#include "ks/common/groups.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/regions/candidates.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/graphics/text_relation.h"
#include "ks/text/lines/form_rows.h"
#include "model/cso.h"

namespace {

/// What stands on one baseline with no more than spaces between. Wide spaces and formulas cut a line of text
/// into several records.
struct Row {
  zqRect rect;
  zqAxes axes;
  int32_t orientation = 0;
  int32_t typeSize = 0;
  int32_t baseline = 0;
  std::vector<int32_t> lines;

  int32_t Length() const { return axes.ColumnSize(rect); }
};

/// Rows of one size that follow each other like those of a paragraph.
struct Block {
  int32_t rows = 0;
  int32_t typeSize = 0;
  int64_t length = 0;     ///< of all rows
  int32_t continued = 0;  ///< rows in which a sentence goes on
  bool capital = false;   ///< begins with a dropped one, as no label does, or has a row of a form or a list
  std::wstring text;

  bool HasRows(int32_t count) const {
    constexpr int64_t kLeastLength = 14;  // times the type size, on average
    return rows >= count && length >= kLeastLength * typeSize * rows;
  }
  /// One sentence that fills a few rows of many words. In the boxes of a diagram there is room for less, and
  /// labels have no full stop.
  bool IsSentence() const {
    constexpr int32_t kFewestRows = 3;
    constexpr int64_t kLeastLength = 10;  // times the type size, on average
    return continued >= rows - 1 && length >= kLeastLength * typeSize * rows &&
           (rows > kFewestRows || (rows == kFewestRows && IsWholeSentence(text)));
  }
  /// Its rows may be as short as labels, but the sentences of these end sooner.
  bool IsNarrowColumn() const {
    constexpr int32_t kFewestRows = 6;
    return rows >= kFewestRows && 2 * continued >= rows;
  }
};

bool IsText(const zqTxtLn& line) {
  return line.IsFree() && line.IsTxtLine() && IsQuarterTurn(line.orientation);
}

zqAxes AxesOf(const zqTxtLn& line) { return {AreLinesHorizontal(line.orientation, line.writingMode)}; }

int32_t TypeSizeOf(const zqTxtLn& line) {
  return line.fontHeight > 0 ? line.fontHeight : AxesOf(line).FlowSize(line.cso->m_visRect);
}

int32_t BaselineOf(const zqTxtLn& line) {
  const zqSegm body = AxesOf(line).Flow(BodyOf(line));
  return line.orientation < zqOrient180 ? body.end : body.start;
}

/// Converted files round their type sizes.
bool AreOfOneSize(int32_t a, int32_t b) {
  constexpr int32_t kRounding = 5;  // percent
  return std::abs(a - b) * 100 <= std::max(a, b) * kRounding;
}

/// The line whose first word begins with this dropped capital: the first of those that begin beside it, at
/// one edge. Null when the line is none.
const zqTxtLn* LineOfCapital(const zqRegionPage& page, const zqTxtLn& capital) {
  constexpr int32_t kMostLetters = 3;  // a quotation mark may go with it
  if (!IsText(capital) ||
      AxesOf(capital).ColumnSize(capital.cso->m_visRect) > kMostLetters * TypeSizeOf(capital))
    return nullptr;
  const zqTmpStr<wchar_t> text = WideTextOf(*capital.cso);
  if (text.length() > kMostLetters || !HasLetter(View(text))) return nullptr;
  const zqRect& own = capital.cso->m_visRect;
  const zqEdges edges = capital.cso->Edges();
  const int32_t farthest = TypeSizeOf(capital) / 3;
  const zqTxtLn* first = nullptr;
  int32_t beside = 0;
  for (int32_t i : LinesNear(page, Inflated(own, farthest))) {
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    if (!IsText(line) || line.orientation != capital.orientation) continue;
    const zqRect& rect = line.cso->m_visRect;
    const int64_t gap = int64_t{edges.Start(rect)} - edges.End(own);
    const int32_t size = TypeSizeOf(line), middle = edges.Middle(rect);
    if (edges.Center(rect) < edges.End(own) || gap > farthest || middle < edges.Before(own) ||
        middle > edges.After(own))
      continue;
    if (2 * size > TypeSizeOf(capital)) return nullptr;
    if (first != nullptr &&
        std::abs(int64_t{edges.Start(rect)} - edges.Start(first->cso->m_visRect)) > size / 4)
      return nullptr;
    if (first == nullptr || edges.Before(rect) < edges.Before(first->cso->m_visRect)) first = &line;
    ++beside;
  }
  return beside > 1 ? first : nullptr;
}

/// The dropped capitals of a page, and the lines that they begin.
using Capitals = std::map<int32_t, int32_t>;

/// Whether a row of so many words begins in the midst of a sentence. Two may be a label, such as "run 2".
bool ContinuesSentence(const zqRegionPage& page, const Row& row, int32_t words) {
  constexpr int32_t kFewestWords = 3;
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*page.lines[static_cast<size_t>(row.lines.front())].cso));
  return IsSmallLetter(text[0]) && words >= kFewestWords;
}

std::wstring TextOf(const zqRegionPage& page, const Row& row) {
  std::wstring text;
  for (const int32_t line : row.lines)
    text.append(View(WideTextOf(*page.lines[static_cast<size_t>(line)].cso))).push_back(L' ');
  return text;
}

std::vector<Row> FindRows(const zqRegionPage& page, const Capitals& capitals) {
  const auto isInRow = [&](const zqTxtLn& line) { return IsText(line) && !capitals.contains(line.index); };
  zqGroups groups(page.lines.size());
  for (const zqTxtLn& line : page.lines) {
    if (!isInRow(line)) continue;
    const zqAxes axes = AxesOf(line);
    const zqRect& own = line.cso->m_visRect;
    const int32_t space = TypeSizeOf(line);
    for (int32_t i : LinesNear(page, axes.Rect(Widened(axes.Column(own), space), axes.Flow(own)))) {
      const zqTxtLn& other = page.lines[static_cast<size_t>(i)];
      if (i <= line.index || !isInRow(other) || other.orientation != line.orientation) continue;
      const zqSegm a = axes.Flow(own), b = axes.Flow(other.cso->m_visRect);
      if (2 * a.OverlapSize(b) > std::min(segm::Length(a), segm::Length(b))) groups.Join(i, line.index);
    }
  }
  std::map<int32_t, Row> rows;
  for (const zqTxtLn& line : page.lines) {
    if (!isInRow(line)) continue;
    Row& row = rows[groups.Of(line.index)];
    if (row.lines.empty()) {
      row.axes = AxesOf(line);
      row.orientation = line.orientation;
      row.baseline = BaselineOf(line);
    }
    row.rect.Enclose(line.cso->m_visRect);
    row.typeSize = std::max(row.typeSize, TypeSizeOf(line));
    row.lines.push_back(line.index);
  }
  std::vector<Row> result;
  for (auto& [group, row] : rows)  // but not the dots that lead to a page number
    if (row.Length() > row.typeSize) result.push_back(std::move(row));
  return result;
}

/// The way from a row to the next of its size, up or down the page; there may be several of these side by
/// side.
struct Step {
  int32_t distance = 0;  ///< from baseline to baseline; 0 when none is near
  std::vector<int32_t> to;
};

Step NextRows(const std::vector<Row>& rows, const zqRectIndex& places, const Row& row) {
  const zqAxes axes = row.axes;
  const int32_t farthest = 5 * row.typeSize / 2;
  Step step;
  for (int32_t i : places.Near(axes.Rect(axes.Column(row.rect), Widened(axes.Flow(row.rect), farthest)))) {
    const Row& other = rows[static_cast<size_t>(i)];
    const int32_t distance = other.baseline - row.baseline;
    if (other.orientation != row.orientation || distance <= row.typeSize / 2 || distance > farthest) continue;
    const zqSegm a = axes.Column(row.rect), b = axes.Column(other.rect);
    if (2 * a.OverlapSize(b) < std::min(segm::Length(a), segm::Length(b))) continue;
    if (step.distance == 0 || distance < step.distance) step.distance = distance;
    step.to.push_back(i);
  }
  std::erase_if(step.to, [&](int32_t i) {
    const Row& other = rows[static_cast<size_t>(i)];
    return other.baseline - row.baseline > step.distance + row.typeSize / 4 ||
           !AreOfOneSize(row.typeSize, other.typeSize);
  });
  return step;
}

/// Joins the rows of a paragraph. Those that stand further apart must do so before and after as well.
zqGroups FindBlocks(const std::vector<Row>& rows, const zqRectIndex& places) {
  std::vector<Step> steps;
  std::vector<int32_t> before(rows.size());  // the distance from the row before
  for (const Row& row : rows) {
    const Step& step = steps.emplace_back(NextRows(rows, places, row));
    for (int32_t i : step.to) before[static_cast<size_t>(i)] = step.distance;
  }
  zqGroups blocks(rows.size());
  for (size_t i = 0; i < rows.size(); ++i) {
    const int32_t distance = steps[i].distance, size = rows[i].typeSize;
    const auto isRegular = [&](int32_t other) {
      return other == 0 || std::abs(other - distance) <= size / 8;
    };
    for (int32_t next : steps[i].to) {
      const int32_t after = steps[static_cast<size_t>(next)].distance;
      const bool close = 5 * distance <= 8 * size;
      if (close || (before[i] + after > 0 && isRegular(before[i]) && isRegular(after)))
        blocks.Join(next, static_cast<int32_t>(i));
    }
  }
  return blocks;
}

/// The row of its block that a row is the rest of, when a wide blank of justified text parts them; else -1.
int32_t RowBeforeBlank(const std::vector<Row>& rows, const zqRectIndex& places, zqGroups& blocks,
                       size_t row) {
  constexpr int32_t kWidestBlank = 3;  // times the type size
  const Row& own = rows[row];
  const zqSegm column = own.axes.Column(own.rect);
  const zqSegm before(column.start - kWidestBlank * own.typeSize, column.start);
  const std::vector<int32_t> near = places.Near(own.axes.Rect(before, own.axes.Flow(own.rect)));
  const auto found = std::ranges::find_if(near, [&](int32_t i) {
    const Row& other = rows[static_cast<size_t>(i)];
    return own.axes.Column(other.rect).start < column.start && other.orientation == own.orientation &&
           std::abs(other.baseline - own.baseline) <= own.typeSize / 4 &&
           blocks.Of(i) == blocks.Of(static_cast<int32_t>(row));
  });
  return found != near.end() ? *found : -1;
}

}  // namespace

void MarkRunningText(zqRegionPage& page) {
  constexpr int32_t kFewestRows = 4, kFewestRowsInMainSize = 2;
  Capitals capitals;
  std::set<int32_t> begun;
  const std::set<const zqCSO*> items = ItemsWithDrawnBullets(*page.cso);
  for (const zqTxtLn& line : page.lines) {
    if (zqBeginsFormRow(*line.cso) || items.contains(line.cso)) begun.insert(line.index);
    const zqTxtLn* const first = LineOfCapital(page, line);
    if (first == nullptr) continue;
    capitals.emplace(line.index, first->index);
    begun.insert(first->index);
  }
  const std::vector<Row> rows = FindRows(page, capitals);
  zqRectIndex places;
  for (size_t i = 0; i < rows.size(); ++i) places.Add(static_cast<int32_t>(i), rows[i].rect);
  zqGroups groups = FindBlocks(rows, places);
  std::map<int32_t, Block> blocks;
  const auto blockOf = [&](size_t row) -> Block& { return blocks[groups.Of(static_cast<int32_t>(row))]; };
  zqGroups printed(rows.size());  // rows without their wide blanks
  std::vector<bool> torn(rows.size());
  for (size_t i = 0; i < rows.size(); ++i) {
    const int32_t before = RowBeforeBlank(rows, places, groups, i);
    torn[i] = before >= 0;
    if (torn[i]) printed.Join(static_cast<int32_t>(i), before);
  }
  std::map<int32_t, int32_t> words;
  const auto wordsOf = [&](size_t row) -> int32_t& { return words[printed.Of(static_cast<int32_t>(row))]; };
  std::vector<std::wstring> texts;
  for (size_t i = 0; i < rows.size(); ++i) {
    texts.push_back(TextOf(page, rows[i]));
    wordsOf(i) += CountWords(texts.back());
  }
  for (size_t i = 0; i < rows.size(); ++i) {
    Block& block = blockOf(i);
    block.rows += !torn[i];
    block.typeSize = std::max(block.typeSize, rows[i].typeSize);
    block.length += rows[i].Length();
    block.text += texts[i];
    block.continued += !torn[i] && ContinuesSentence(page, rows[i], wordsOf(i));
    block.capital |= std::ranges::any_of(rows[i].lines, [&](int32_t line) { return begun.contains(line); });
  }
  std::map<int32_t, int64_t> lengths;  // of the text in each size
  for (const auto& [group, block] : blocks) {
    if (block.HasRows(kFewestRowsInMainSize)) lengths[block.typeSize] += block.length;
  }
  const auto mainSize = std::ranges::max_element(lengths, {}, [](const auto& size) { return size.second; });
  for (size_t i = 0; i < rows.size(); ++i) {
    const Block& block = blockOf(i);
    const bool inMainSize = mainSize != lengths.end() && AreOfOneSize(block.typeSize, mainSize->first);
    if (!block.capital && !block.IsNarrowColumn() && !block.IsSentence() &&
        !block.HasRows(inMainSize ? kFewestRowsInMainSize : kFewestRows))
      continue;
    for (int32_t line : rows[i].lines)
      page.lines[static_cast<size_t>(line)].runningRow = static_cast<int32_t>(i);
  }
  for (const auto& [capital, line] : capitals)
    page.lines[static_cast<size_t>(capital)].runningRow = page.lines[static_cast<size_t>(line)].runningRow;
}

int32_t CountRunningRows(const zqRegionPage& page, const zqRect& rect) {
  constexpr int32_t kInside = 50;  // percent
  std::set<int32_t> rows;
  for (int32_t i : LinesNear(page, rect)) {
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    if (line.IsRunningText() && line.IsFree() && rect.Contains(line.cso->m_visRect, kInside))
      rows.insert(line.runningRow);
  }
  return static_cast<int32_t>(rows.size());
}
