#include "ks/regions/cuts/blocks_beside.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <optional>
#include <utility>
#include <vector>

#include "foundation/letter_case.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/regions/candidates.h"
#include "ks/regions/cuts/cutting.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/region_candidate.h"
#include "model/text_line.h"

// Tables and tabulated text look much like blocks side by side. What tells them apart is, first, the order of
// writing: a block was written as a whole, where a table's rows run across the gutter. Some tables were
// written column by column, though. So the lines of the two blocks must not stand in rows either, or their
// sentences tell that these are none. Nor is a table what has rows of its own on each side, written one after
// the other. No table stands in a running head or foot.

namespace {

using Lines = std::vector<const zqTxtLn*>;  // as they were written

constexpr int32_t kLarger = 120;  // percent of the size of other text

zqTextLine& LineOf(const zqTxtLn& line) { return *static_cast<zqTextLine*>(line.cso); }
float BaselineOf(const zqTxtLn& line) { return LineOf(line).BaseLine(true); }

// --- One block

/// Lines below each other.
struct Block {
  void Add(const zqTxtLn& line, zqAxes axes) {
    pieces.push_back(&LineOf(line));
    const auto row = std::ranges::find_if(
        lines, [&](const zqTxtLn* other) { return AreInRow(LineOf(line), LineOf(*other)); });
    const auto number = static_cast<size_t>(row - lines.begin());
    if (row == lines.end()) {
      lines.push_back(&line);
      rows.emplace_back();
    }
    rows[number] += axes.Column(line.CombinedFrame());
  }

  std::vector<zqTextLine*> pieces;
  Lines lines;                ///< the first of each row
  std::vector<OneDSet> rows;  ///< where each has text
};

/// Whether the lines of the block with fewer are all equally far from the nearest line of the other.
bool StandInRows(const Block& a, const Block& b) {
  constexpr float kEquallyFar = 0.1F;  // of the letters' height
  const bool aIsShorter = a.lines.size() <= b.lines.size();
  const Lines &shorter = aIsShorter ? a.lines : b.lines, &longer = aIsShorter ? b.lines : a.lines;
  float least = std::numeric_limits<float>::max(), most = std::numeric_limits<float>::lowest();
  for (const zqTxtLn* line : shorter) {
    const auto distance = [&](const zqTxtLn* other) { return BaselineOf(*other) - BaselineOf(*line); };
    const float nearest = distance(*std::ranges::min_element(
        longer, {}, [&](const zqTxtLn* other) { return std::abs(distance(other)); }));
    least = std::min(least, nearest);
    most = std::max(most, nearest);
  }
  return most - least <= kEquallyFar * static_cast<float>(shorter.front()->fontHeight);
}

/// How far the lines below the first, which may be a title, are from each other. Nothing when they are not
/// spaced evenly, as the marks of a scale are.
std::optional<float> StepOf(const Block& block) {
  constexpr size_t kFewest = 5;       // lines
  constexpr float kRounding = 0.15F;  // of the letters' height
  if (block.lines.size() < kFewest) return {};
  std::vector<float> places;
  std::ranges::transform(block.lines, std::back_inserter(places),
                         [](const zqTxtLn* line) { return BaselineOf(*line); });
  std::ranges::sort(places);
  const float first = places[1], step = (places.back() - first) / static_cast<float>(places.size() - 2);
  for (size_t i = 1; i < places.size(); ++i) {
    if (std::abs(places[i] - first - step * static_cast<float>(i - 1)) >
        kRounding * static_cast<float>(block.lines.front()->fontHeight))
      return {};
  }
  return step;
}

/// Whether both are spaced evenly, but each in its own way, so that they make no rows: in a table every
/// second row may have text in a column, or every third.
bool AreTwoScales(const Block& a, const Block& b) {
  constexpr float kClose = 0.15F;
  const std::optional<float> step = StepOf(a), other = StepOf(b);
  if (!step || !other || std::min(*step, *other) <= 0) return false;
  const float ratio = std::max(*step, *other) / std::min(*step, *other);
  return std::abs(ratio - std::round(ratio)) > kClose;
}

/// Whether the text goes on in a row, behind a gutter, time after time: it was written as a table is.
bool IsWrittenInRows(zqTextPieces pieces, int32_t fontHeight) {
  constexpr ptrdiff_t kFewestRows = 4;
  ptrdiff_t rows = 0;
  for (size_t i = 1; i < pieces.size(); ++i)
    rows += AreInRow(*pieces[i - 1], *pieces[i]) &&
            pieces[i]->Start() - int64_t{pieces[i - 1]->End()} > fontHeight;
  return rows >= kFewestRows;
}

/// Whether no gutter runs through the block. The blanks of a justified line may be as wide as one, but then
/// other lines of the text go on there. Beside running text one row in pieces makes no columns.
bool IsColumn(const Block& block, bool besideText = false) {
  const int32_t wide = block.lines.front()->fontHeight;
  const auto isWhole = [wide](const OneDSet& row) { return row.MaxGapSize() < wide; };
  if (std::ranges::count_if(block.rows, isWhole) + besideText >= std::ssize(block.rows)) return true;
  OneDSet all;
  for (const OneDSet& row : block.rows) all += row;
  return isWhole(all) && IsRunningText(block.pieces);
}

/// The numbers and single letters of a drawing or a table are no words.
ptrdiff_t LinesOfWords(const Block& block) {
  constexpr int32_t kShortestWord = 3;
  return std::ranges::count_if(block.lines, [](const zqTxtLn* line) {
    const zqTmpStr<wchar_t> text = WideTextOf(*line->cso);
    const wchar_t *begin = text, *end = begin + text.length();
    return std::search_n(begin, end, kShortestWord, true,
                         [](wchar_t c, bool letter) { return IsLetter(c) == letter; }) != end;
  });
}

/// Whether every line of one block is larger than all lines of the other, as a name beside an address.
bool DifferInSize(const Block& a, const Block& b) {
  const auto sizes = [](const Block& block) {
    const auto [least, most] = std::ranges::minmax(block.lines, {}, &zqTxtLn::fontHeight);
    return zqSegm(least->fontHeight, most->fontHeight);
  };
  const zqSegm first = sizes(a), second = sizes(b);
  return std::max(first.start, second.start) * 100 > std::min(first.end, second.end) * kLarger;
}

/// The cells of a table that was written column by column are shorter, or values.
bool IsOfPhrases(const Block& block) {
  constexpr size_t kFewest = 3;
  return block.lines.size() >= kFewest &&
         std::ranges::all_of(block.lines, [](const zqTxtLn* line) { return IsPhrase(*line->cso); });
}

/// Where the sizes tell the two apart, a line of words in each is enough: opening hours have no more.
bool AreOfWords(const Block& a, const Block& b) {
  const ptrdiff_t inFirst = LinesOfWords(a), inSecond = LinesOfWords(b);
  if (DifferInSize(a, b)) return inFirst > 0 && inSecond > 0;
  return 2 * inFirst > std::ssize(a.lines) && 2 * inSecond > std::ssize(b.lines);
}

/// A bullet that was written apart from its text, or a mark.
bool IsSign(const zqTxtLn& line) {
  constexpr int32_t kLongest = 2;
  return Trimmed(WideTextOf(*line.cso)).length() <= kLongest;
}

// --- The rows of a candidate

struct SideBySide {
  int32_t first;  ///< rows
  int32_t last;
  zqSegm gutter;
};

class BlockSearch {
 public:
  BlockSearch(const zqRegionPage& page, const zqRegCandidate& candidate)
      : m_candidate(candidate),
        m_axes{AreLinesHorizontal(page, candidate)},
        m_width(m_axes.Column(candidate.complex.BoundRect())),
        m_rows(static_cast<size_t>(candidate.crossProjs.Count())) {
    for (int32_t i = candidate.firstLine; i <= candidate.lastLine; ++i) {
      const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
      if (line.regionNumb != candidate.number || !line.IsTxtLine()) continue;
      // A bullet stands where its line does, though it may be drawn behind all text.
      if (line.bulletOwner >= 0 && line.bulletOwner != line.index) continue;
      m_written.push_back(&line);
      if (IsSign(line)) continue;
      zqSegm extent;
      int32_t row;
      if (candidate.crossProjs.GetParentSegm(segm::Middle(m_axes.Flow(line.CombinedFrame())), &extent, &row))
        m_rows[static_cast<size_t>(row)].push_back(&line);
    }
  }

  /// The first blocks from the top, with all that goes on below them. Where rows stand far apart, each of
  /// them may begin a block and end one; after so many vain tries it is a long table.
  std::optional<SideBySide> Find() const {
    int32_t triesLeft = 500;
    for (int32_t first = 0; first < RowCount() && triesLeft > 0; ++first) {
      if (const auto found = FindFrom(first, triesLeft)) return found;
    }
    return {};
  }

  /// Whether there are two columns and no rows, as the scale of a chart and the legend beside it. They may
  /// stand close together.
  bool HoldsTwoScales() const {
    if (m_candidate.alongGaps.Count() != 1) return false;
    Block before, after;
    for (const zqTxtLn* line : m_written)
      (StandsBefore(*line, m_candidate.alongGaps.GetSegm(0)) ? before : after).Add(*line, m_axes);
    return AreTwoScales(before, after);
  }

  /// The place for a cut. What stands in the gutter, such as bullets or a column of dates, belongs to the
  /// side with which it was written.
  int32_t GapIn(const SideBySide& rows) const {
    int32_t best = -1;
    std::pair<size_t, int32_t> least;
    for (int32_t i = 0; i < m_candidate.alongGaps.Count(); ++i) {
      const zqSegm gap = m_candidate.alongGaps.GetSegm(i);
      if (!segm::Covers(rows.gutter, gap)) continue;
      const std::pair cost(TurnsRound({rows.first, rows.last, gap}).size(), -segm::Length(gap));
      if (best < 0 || cost < least) best = i, least = cost;
    }
    return best;
  }

 private:
  int32_t RowCount() const { return static_cast<int32_t>(m_rows.size()); }
  const Lines& Row(int32_t i) const { return m_rows[static_cast<size_t>(i)]; }
  zqSegm PlaceOf(const zqTxtLn& line) const { return m_axes.Column(line.CombinedFrame()); }
  bool StandsBefore(const zqTxtLn& line, const zqSegm& gutter) const {
    return PlaceOf(line).end <= gutter.start;
  }
  int32_t GapAfter(int32_t row) const { return LengthOf(m_candidate.crossGaps.GetSegm(row)); }
  bool EndsAtBlankLine(int32_t row) const {
    return row < 0 || row + 1 >= RowCount() || GapAfter(row) > m_candidate.avgFontHeight;
  }

  /// The stretches of the candidate's width that the text leaves free.
  std::vector<zqSegm> GuttersIn(const OneDSet& text) const {
    std::vector<zqSegm> gutters;
    int32_t end = m_width.start;
    const auto add = [&](int32_t start) {
      if (start - end > m_candidate.avgFontHeight / 2) gutters.push_back({end, start});
    };
    for (const zqSegm& s : text) {
      add(s.start);
      end = s.end;
    }
    add(m_width.end);
    return gutters;
  }

  /// Follows the gutters that begin in a row down to where text closes them. Blocks end there or at a blank
  /// line.
  std::optional<SideBySide> FindFrom(int32_t first, int32_t& triesLeft) const {
    const auto guttersWith = [this](OneDSet& text, int32_t row) {
      for (const zqTxtLn* line : Row(row)) text += PlaceOf(*line);
      return GuttersIn(text);
    };
    OneDSet text, textAbove;
    OneDSet useless;  ///< gutters that come from further up, or across which the text was written
    if (!EndsAtBlankLine(first - 1)) {
      std::vector<zqSegm> above = guttersWith(textAbove, first - 1);
      // The last line of a paragraph is short, and what it leaves free is no gutter.
      if (textAbove.Count() == 1 && !EndsAtBlankLine(first - 2)) above = guttersWith(textAbove, first - 2);
      for (const zqSegm& gutter : above) useless += gutter;
    }
    std::optional<SideBySide> found;
    std::vector<zqSegm> gutters = guttersWith(text, first);
    for (int32_t last = first;; ++last) {
      const zqSegm filled(text.Start(), text.End());
      std::vector<zqSegm> next;
      if (last + 1 < RowCount()) next = guttersWith(text, last + 1);
      bool any = false;
      for (const zqSegm& gutter : gutters) {
        if (useless & gutter) continue;
        any = true;
        if (filled.start >= gutter.start || filled.end <= gutter.end) continue;  // a margin, up to now
        SideBySide rows = WithoutNeighbours({first, last, gutter});
        constexpr size_t kFewTurns = 3;  // which the next rows may still fill up
        const std::vector<Lines> turns = TurnsRound(rows);
        const bool areBlocks = AreBlocksInTurn(turns);
        if (turns.size() > kFewTurns && !areBlocks) {
          useless += gutter;
          continue;
        }
        const bool ends = EndsAtBlankLine(last) || std::ranges::none_of(next, [&](const zqSegm& s) {
                            return segm::Overlap(s, gutter);
                          });
        bool inTurn = areBlocks;
        if (!ends) {
          rows.last = last;
          inTurn = TurnsRound(rows).size() == 2 && WasWrittenBelow(rows);
        }
        if (inTurn &&
            (!found || found->last != rows.last || segm::Length(gutter) > segm::Length(found->gutter)) &&
            triesLeft-- > 0 && PartsBlocks(rows, gutters, ends && turns.size() <= kFewTurns))
          found = rows;
      }
      if (!any || triesLeft <= 0) return found;
      gutters = std::move(next);
    }
  }

  /// Whether the next row was written after all of these. A text and its translation stand side by side
  /// paragraph by paragraph.
  bool WasWrittenBelow(const SideBySide& rows) const {
    const Lines lines = LinesOf(rows);
    return !lines.empty() && rows.last + 1 < RowCount() &&
           std::ranges::all_of(Row(rows.last + 1),
                               [&](const zqTxtLn* next) { return next->index > lines.back()->index; });
  }

  /// Short lines above and below, such as the last one of a paragraph, leave a gutter open without being part
  /// of a block.
  SideBySide WithoutNeighbours(SideBySide rows) const {
    const auto isOnOneSide = [&](int32_t row) {
      const auto before = std::ranges::count_if(
          Row(row), [&](const zqTxtLn* line) { return StandsBefore(*line, rows.gutter); });
      return before == 0 || before == std::ssize(Row(row));
    };
    while (rows.first > 0 && rows.first < rows.last && isOnOneSide(rows.first) &&
           GapAfter(rows.first - 1) <= GapAfter(rows.first))
      ++rows.first;
    while (rows.last + 1 < RowCount() && rows.first < rows.last && isOnOneSide(rows.last) &&
           GapAfter(rows.last) <= GapAfter(rows.last - 1))
      --rows.last;
    return rows;
  }

  Lines LinesOf(const SideBySide& rows) const {
    Lines lines;
    for (int32_t i = rows.first; i <= rows.last; ++i) lines.insert(lines.end(), Row(i).begin(), Row(i).end());
    std::ranges::sort(lines, {}, &zqTxtLn::index);
    return lines;
  }

  /// The lines that were written on one side before the text went on at the other, time after time. What
  /// stands in the gutter does not count.
  std::vector<Lines> TurnsRound(const SideBySide& rows) const {
    const zqSegm height(m_candidate.crossProjs.GetSegm(rows.first).start,
                        m_candidate.crossProjs.GetSegm(rows.last).end);
    std::vector<Lines> turns;
    bool wasBefore = false;
    for (const zqTxtLn* line : m_written) {
      const zqSegm place = PlaceOf(*line);
      const bool before = place.start < rows.gutter.start;
      if (!segm::Overlap(m_axes.Flow(line->CombinedFrame()), height) ||
          (!before && place.end <= rows.gutter.end))
        continue;
      if (turns.empty() || before != wasBefore) turns.emplace_back();
      turns.back().push_back(line);
      wasBefore = before;
    }
    return turns;
  }

  /// The turns that are left without titles. One in a box of its own may be written long after its text, amid
  /// that of the other side.
  std::vector<Lines> WithoutTitles(const std::vector<Lines>& turns) const {
    const auto isTitle = [this](const zqTxtLn* line) {
      return line->fontHeight > zqScaled(m_candidate.avgFontHeight, kLarger, 100);
    };
    std::vector<Lines> left;
    size_t last = 0;
    for (size_t i = 0; i < turns.size(); ++i) {
      if (std::ranges::all_of(turns[i], isTitle)) continue;
      if (left.empty() || (i - last) % 2 != 0) left.emplace_back();
      left.back().insert(left.back().end(), turns[i].begin(), turns[i].end());
      last = i;
    }
    return left;
  }

  /// Whether the text went on at the other side only after a whole block: once, between two parts of one
  /// side, or again and again, as offers on a menu do. The cells of a table begin in rows.
  bool AreBlocksInTurn(const std::vector<Lines>& turns) const {
    const auto isBlock = [](const Lines& turn) { return turn.size() >= 3; };
    if (turns.size() <= 3) return turns.size() == 2 || (turns.size() == 3 && isBlock(turns[1]));
    const std::vector<Lines> ofText = WithoutTitles(turns);
    if (ofText.size() == 2 && std::ranges::all_of(ofText, isBlock)) return true;
    bool inRows = true;
    for (size_t i = 1; i < turns.size(); i += 2)
      inRows = inRows && AreInRow(LineOf(*turns[i - 1].front()), LineOf(*turns[i].front()));
    return !inRows && std::ranges::all_of(turns, isBlock);
  }

  /// Only the blocks next to the gutter are compared: behind one of them there may be others. Where the
  /// gutter goes on below, or many blocks were written in turn, only sentences tell them from a table's rows.
  bool PartsBlocks(const SideBySide& rows, const std::vector<zqSegm>& gutters, bool end) const {
    const Lines lines = LinesOf(rows);
    const zqSegm& gutter = rows.gutter;
    const bool areAlone = rows.first == 0 && rows.last + 1 == RowCount();
    if (end && (IsLabelled(lines, gutter, areAlone) || HaveRowsOfTheirOwn(lines, gutter))) return true;
    zqSegm both = m_width;
    for (const zqSegm& other : gutters) {
      if (other.end <= gutter.start) both.start = other.end;
      if (other.start >= gutter.end) both.end = std::min(both.end, other.start);
    }
    zqSegm height[2];
    for (const zqTxtLn* line : lines) {
      if (segm::Covers(both, PlaceOf(*line)))
        height[StandsBefore(*line, gutter)].Enclose(m_axes.Flow(line->CombinedFrame()));
    }
    const zqSegm shared = segm::Common(height[0], height[1]);
    Block before, after;
    for (const zqTxtLn* line : lines) {
      if (segm::Covers(both, PlaceOf(*line)) && segm::Overlap(m_axes.Flow(line->CombinedFrame()), shared))
        (StandsBefore(*line, gutter) ? before : after).Add(*line, m_axes);
    }
    // Heads of a table's columns are written like that, too, but they are no sentences.
    const bool mayBeHeads =
        !std::ranges::all_of(lines, [&](const zqTxtLn* line) { return segm::Covers(both, PlaceOf(*line)); });
    const bool runsBefore = IsRunningText(before.pieces), runsAfter = IsRunningText(after.pieces);
    if (std::min(before.lines.size(), after.lines.size()) < (mayBeHeads ? 3U : 2U) ||
        !IsColumn(before, runsAfter) || !IsColumn(after, runsBefore))
      return false;
    const bool mayBeTable = m_candidate.headerFooter == 0;
    if ((runsBefore && runsAfter) || !end) return runsBefore && runsAfter;
    if (mayBeTable && StandInRows(before, after))
      return areAlone && IsOfPhrases(before) && IsOfPhrases(after);
    return runsBefore || runsAfter || (!(mayBeTable && mayBeHeads) && AreOfWords(before, after));
  }

  bool HaveRowsOfTheirOwn(const Lines& lines, const zqSegm& gutter) const {
    Block before, after;
    for (const zqTxtLn* line : lines) (StandsBefore(*line, gutter) ? before : after).Add(*line, m_axes);
    return IsWrittenInRows(before.pieces, m_candidate.avgFontHeight) &&
           IsWrittenInRows(after.pieces, m_candidate.avgFontHeight) && !StandInRows(before, after);
  }

  /// A label in the middle of the running text behind it belongs to all of its lines. So does what stands in
  /// another size behind a title, as the year of a form, when both are alone.
  bool IsLabelled(const Lines& lines, const zqSegm& gutter, bool areAlone) const {
    constexpr size_t kFewest = 3;  // heads of columns may have fewer
    Block before, after;
    for (const zqTxtLn* line : lines) (StandsBefore(*line, gutter) ? before : after).Add(*line, m_axes);
    const auto isPhrase = [](const zqTxtLn* line) { return IsPhrase(*line->cso); };
    if (after.lines.size() == 1 && before.lines.size() > 1)
      return areAlone && DifferInSize(before, after) && std::ranges::all_of(before.lines, isPhrase) &&
             IsInMiddleOf(before, after);
    return before.lines.size() == 1 && after.lines.size() >= kFewest && LinesOfWords(before) > 0 &&
           IsRunningText(after.pieces) && IsInMiddleOf(after, before);
  }
  bool IsInMiddleOf(const Block& text, const Block& label) const {
    const float middle = (BaselineOf(*text.lines.front()) + BaselineOf(*text.lines.back())) / 2;
    return IsColumn(text) && !HasCellBeside(text, label) &&
           2 * std::abs(BaselineOf(*label.lines.front()) - middle) <
               static_cast<float>(m_candidate.avgFontHeight);
  }

  /// Whether the text has a column with nothing but a cell of the label's row. Then the label is a cell, too:
  /// those of a table may be centred to each other.
  bool HasCellBeside(const Block& text, const Block& label) const {
    OneDSet columns;
    for (const OneDSet& row : text.rows) columns += row;
    columns.CloseSmallGaps(text.lines.front()->fontHeight);
    return columns.Count() > 1 && std::ranges::any_of(columns, [&](const zqSegm& column) {
             return std::ranges::all_of(text.pieces, [&](zqTextLine* piece) {
               return !segm::Overlap(column, m_axes.Column(piece->m_visRect)) ||
                      AreInRow(*piece, *label.pieces.front());
             });
           });
  }

  const zqRegCandidate& m_candidate;
  const zqAxes m_axes;
  const zqSegm m_width;
  Lines m_written;
  std::vector<Lines> m_rows;  ///< without signs
};

}  // namespace

int16_t SeparateBlocksSideBySide(zqRegionPage& page, zqRegCandidate& candidate, bool* made) {
  *made = false;
  const BlockSearch search(page, candidate);
  const bool areScales = search.HoldsTwoScales();
  const std::optional<SideBySide> found = areScales ? std::nullopt : search.Find();
  if (!found && !areScales) return zqStatusOK;

  // Rows with blocks come back as a candidate of their own.
  const bool isAll = areScales || (found->first == 0 && found->last + 1 == candidate.crossProjs.Count());
  InitCutPoints(page, !isAll);
  const auto cutIn = [&](int32_t gap) {
    constexpr int32_t kSure = 100;
    AddCutPoint(page, !isAll, candidate, gap, kSure, zqCutInMiddle);
  };
  if (isAll) {
    cutIn(areScales ? 0 : search.GapIn(*found));
  } else {
    cutIn(found->first - 1);
    cutIn(found->last);
  }
  return MakeAllCuts(page, !isAll, candidate, zqRegTryCuts | zqRegClassifyAgain, made);
}
