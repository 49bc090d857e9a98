/*
 * Gathers the text lines of a page into rows, lines side by side in one string, and finds out
 * where the columns of text stand. The constructor measures the page and settles horizontalPage,
 * on which the axes and the order of rows rest. Both forms of AlignTLines clear lineMatrix and
 * fill it anew through a RowIndex, which looks up the rows that reach over a line's position. The
 * column tests leave lineMatrix alone: they project lines on one axis, and the gaps that remain
 * there part the columns.
 */
#include "ks/links/page_rows.h"

#include "foundation/onedset.h"
#include "foundation/rect_index.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/links/page_number_util.h"
#include "ks/links/words.h"
#include "ks/text/lines/line_tools.h"
#include "model/paragraph.h"
#include "model/text_line.h"
#include "model/text_run.h"

using namespace links;

namespace {

constexpr int32_t kNoColumnGap = 5;        // units
constexpr int32_t kNoPosition = -16657;    // of a line without extent: before all others, and in no row
constexpr uint32_t kManyArtifacts = 1000;  // on a far-east page: its leaders were taken for decoration

bool RunsDown(zqTextLine& line) { return line.EffectiveWritingMode() == zqWriteTbRl; }

int32_t Middle(const zqSegm& s) {
  return zqRect::IsExtent(s.start, s.end) ? segm::LowMiddle(s) : kNoPosition;
}

/// Finds the rows that reach over a position, in their order, however many rows a page has.
class RowIndex {
 public:
  RowIndex(std::vector<zqOneTxLine>& rows, bool horizontal) : m_rows(rows), m_horizontal(horizontal) {}

  zqSegm Across(const zqRect& rect) const { return ExtentAcross(rect, m_horizontal); }

  // The index may bring up rows that lie near the position without reaching it, so they are tested
  // again by their present rectangles, both ends included. That is also what keeps out a row whose
  // rectangle AddTxLineSC has emptied, though its old extent was noted. Extents across the lines
  // go into the index as top and bottom, with left and right at 0.
  std::vector<int32_t> At(int32_t position) const {
    std::vector<int32_t> found = m_index.Near({position, position, 0, 0});
    std::erase_if(found, [&](int32_t i) {
      const zqSegm extent = Across(m_rows[static_cast<size_t>(i)].rect);
      return position < extent.start || position > extent.end;
    });
    return found;
  }
  // The index knows a row by its place in lineMatrix, so rows must not be moved or removed while
  // it is in use; AlignTLines sorts only after the last line is in.
  void Append(const zqOneTxLine& row) {
    m_rows.push_back(row);
    Note(static_cast<int32_t>(m_rows.size() - 1), row.rect);
  }
  void Enclose(int32_t i, const zqRect& rect) {
    m_rows[static_cast<size_t>(i)].rect.Enclose(rect);
    Note(i, rect);
  }

 private:
  void Note(int32_t i, const zqRect& rect) { m_index.Add(i, {Across(rect).start, Across(rect).end, 0, 0}); }

  std::vector<zqOneTxLine>& m_rows;
  const bool m_horizontal;
  zqRectIndex m_index;
};

/// A row that stands out to the left of the one before it, and in another font than the line, is a note in
/// the margin. What lies in the last quarter of the text is a page number, and goes with any row.
bool IsBesideTheText(const zqPageRows& page, size_t i, const zqOneTxLine& line) {
  // With text from 0 to 600 the middle is 300, and the last quarter begins at (300 + 600) / 2 =
  // 450.
  const int32_t lastQuarter = (Middle(page.pageRect.XProj()) + page.pageRect.right) / 2;
  const zqOneTxLine& row = page.lineMatrix[i];
  return line.rect.left < lastQuarter && line.font != row.font && i >= 2 &&
         int64_t{row.rect.left} + line.rect.Height() < page.lineMatrix[i - 1].rect.left;
}

void AddTxLineSC(zqPageRows& page, RowIndex& index, const zqOneTxLine& line) {
  for (const int32_t i : index.At(line.position)) {
    zqOneTxLine& row = page.lineMatrix[static_cast<size_t>(i)];
    if (page.horizontalPage && IsBesideTheText(page, static_cast<size_t>(i), line)) {
      // The note keeps its text and position, but with an empty rectangle it takes no more lines
      // at its old place; the search goes on with the next row found.
      row.rect = {0, 0, 0, 0};
      continue;
    }
    const bool behind =
        page.horizontalPage ? row.rect.right < line.rect.right : row.rect.bottom < line.rect.bottom;
    const bool before = !page.horizontalPage && !behind && line.rect.bottom < row.rect.top;
    if (behind || before) index.Enclose(i, line.rect);
    if (before) {
      row.text.PrependStr(line.text, 0);
    } else {
      row.text += line.text;
    }
    return;
  }
  index.Append(line);
}

void AddTxLine(zqPageRows& page, RowIndex& index, const zqOneTxLine& line) {
  const std::vector<int32_t> found = index.At(Middle(index.Across(line.rect)));
  if (found.empty()) return index.Append(line);
  zqOneTxLine& row = page.lineMatrix[static_cast<size_t>(found.front())];
  if (page.horizontalPage ? line.rect.right > row.rect.right : line.rect.bottom > row.rect.bottom)
    index.Enclose(found.front(), line.rect);
  row.text += line.text;
}

zqOneTxLine RowOf(zqTextLine& line, const Text& text, const zqTextRun* firstRun) {
  return {line.Middle(), line.Block(), line.m_visRect, text, &line, Font(firstRun)};
}

/// Where the leader is gone from a line, the page number in its last run clings to the title.
void SeparatePageNumber(Text& text, const zqTextRun& lastRun) {
  // For a line that reads Summary12 with 12 as its last run, the last word is no page number while
  // the run is one, and the text becomes Summary 12. A line whose last word is a page number
  // already stays as it is.
  Text word, number = TextOf(lastRun, true), title = text;
  number.StripTrailingSpaces();
  title.StripTrailingSpaces();
  zqPageNumberUtil::GetTheLastWord(title, word);
  if (zqPageNumberUtil::IsPageNumber(word) || !zqPageNumberUtil::IsPageNumber(number)) return;
  title.StripTrailingCharacters(number);
  text = title;
  text += ' ';
  text += number;
}

/// Without program text: what a program has answered may end in numbers as contents do.
std::vector<zqTextLine*> LinesOfText(zqCSO& page) {
  std::vector<zqTextLine*> lines = ParagraphLines(page);
  std::erase_if(lines, [](const zqTextLine* line) {
    const auto& paragraph = static_cast<const zqParagraph&>(*line->Parent());
    return paragraph.Type() == zqTextAsItStands && paragraph.IsFormattedText(zqFormatPitch);
  });
  return lines;
}

}  // namespace

zqPageRows::zqPageRows(zqCSO& page) : cso(page), farEastPage(IsFarEastPage(page)) { GetPageRect(); }

void zqPageRows::GetPageRect() {
  uint32_t vertical = 0;
  for (zqTextLine* line : ParagraphLines(cso)) {
    pageRect.Enclose(line->m_visRect);
    if (farEastPage && RunsDown(*line)) ++vertical;
  }
  // Level lines win a tie: of 10 lines, 5 vertical ones still leave the page horizontal, 6 do not.
  horizontalPage = vertical == 0 || cso.NumDescendentsOfType(zqTypeTextLine) >= 2 * vertical;
}

// --- Rows

void zqPageRows::AlignTLines() {
  const bool glued = farEastPage && cso.NumDescendentsOfType(zqTypeArtifact) > kManyArtifacts;
  lineMatrix.clear();
  RowIndex index(lineMatrix, horizontalPage);
  for (zqTextLine* line : LinesOfText(cso)) {
    Text text = TextOf(*line, farEastPage);
    // Page numbers lie level in vertical text too.
    const bool levelNumber = !horizontalPage && !RunsDown(*line);
    if (levelNumber) {
      Text number = text;
      number.StripTrailingSpaces();
      if (!zqPageNumberUtil::IsPageNumber(number)) continue;
    }
    std::vector<zqTextRun*> runs = zqRunsOf(*line);
    std::erase_if(runs, [](zqTextRun* run) { return !IsUpright(*run); });
    if (glued && !runs.empty()) SeparatePageNumber(text, *runs.back());
    if (IsAllSpaceCh(text)) continue;
    zqOneTxLine row = RowOf(*line, text, runs.empty() ? nullptr : runs.front());
    // AddTxLineSC looks for a row over this position, so on a vertical page it has to lie on the x
    // axis.
    if (!horizontalPage) row.position = levelNumber ? line->Center() : Middle(row.rect.XProj());
    AddTxLineSC(*this, index, row);
  }
  // Vertical lines are read from right to left, so there the greater position comes first. Equal
  // positions keep the order in which the rows were made.
  std::stable_sort(lineMatrix.begin(), lineMatrix.end(), [this](const zqOneTxLine& a, const zqOneTxLine& b) {
    return horizontalPage ? a.position < b.position : a.position > b.position;
  });
}

// Rows are not sorted here: they stay in the order of the areas, and within one in the order in
// which their first lines come. A line that overlaps two areas is read into both.
void zqPageRows::AlignTLines(const std::vector<zqRect>& areas) {
  lineMatrix.clear();
  const std::vector<zqTextLine*> lines = LinesOfText(cso);
  for (const zqRect& area : areas) {
    RowIndex index(lineMatrix, horizontalPage);  // knows the rows of this area only
    for (zqTextLine* line : lines) {
      if (!RectsOverlap(area, line->m_visRect) || (!horizontalPage && !RunsDown(*line))) continue;
      zqTextRun* const run = FirstRunOf(*line);
      const Text text = TextOf(*line, farEastPage);
      if ((run == nullptr || IsUpright(*run)) && !IsAllSpaceCh(text))
        AddTxLine(*this, index, RowOf(*line, text, run));
    }
  }
}

// --- Columns

bool zqPageRows::IsVertical() const { return !horizontalPage || cso.WritingMode() == zqWriteTbRl; }

std::vector<zqTextLine*> zqPageRows::ColumnLines() const {
  const bool vertical = IsVertical();
  std::vector<zqTextLine*> lines = zqLinesOf(cso);
  std::erase_if(lines, [vertical](zqTextLine* line) {
    return !IsInParagraph(*line) || (!vertical && !IsUpright(*line)) || IsAllSpaceCh(NarrowTextOf(*line));
  });
  return lines;
}

zqRect zqPageRows::RectWithoutNumber() const {
  std::vector<zqTextLine*> lines = ParagraphLines(cso);
  // Without lines this is the end of the list, so the count is tested before it is dereferenced.
  const auto lowest =
      std::ranges::max_element(lines, {}, [](const zqTextLine* line) { return line->m_visRect.bottom; });
  if (lines.size() < 2 || IsVertical()) return pageRect;
  Text text = TextOf(**lowest, farEastPage);
  text.StripTrailingSpaces();
  zqRect rest;
  for (const zqTextLine* line : lines) {
    if (line == *lowest) continue;
    if (segm::Overlap(line->m_visRect.YProj(), (*lowest)->m_visRect.YProj())) return pageRect;
    rest.Enclose(line->m_visRect);
  }
  return zqPageNumberUtil::IsPageNumber(text) ? rest : pageRect;
}

bool zqPageRows::FindColumn(std::vector<zqRect>& columns) const {
  const bool vertical = IsVertical();
  const zqRect text = RectWithoutNumber();
  zqRect head = text, foot = text, middle = text;
  if (vertical) {
    head.left = head.right - text.Width() / 10;
    foot.right = foot.left + text.Width() / 10;
  } else {
    // With text from 0 to 1000 the head is 0 to 100, the foot 900 to 1000, and the middle becomes
    // 250 to 750. Lines that overlap head or foot do not count.
    head.bottom = head.top + text.Height() / 10;
    foot.top = foot.bottom - text.Height() / 10;
  }
  middle.Inflate(0, -(text.Height() / 4));

  OneDSet ofBody, ofMiddle;
  for (const zqTextLine* line : ColumnLines()) {
    const zqRect& rect = line->m_visRect;
    if (!rect.IsValid() || RectsOverlap(rect, head) || RectsOverlap(rect, foot)) continue;
    // Columns are sought on the other axis than rows: side by side on x for level lines, one above
    // the other on y for vertical ones.
    ofBody += ExtentAcross(rect, vertical);
    if (!vertical && RectsOverlap(rect, middle)) ofMiddle += rect.XProj();
  }
  ofBody.CloseSmallGaps(kNoColumnGap);
  ofMiddle.CloseSmallGaps(kNoColumnGap);

  // A heading over all columns may reach into the body; then the middle half of the page tells.
  if (ofBody.Count() == 1 && ofMiddle.Count() < 2) return false;
  for (const zqSegm& s : ofBody.Count() == 1 ? ofMiddle : ofBody) {
    columns.push_back(vertical ? zqRect(s.start, s.end, pageRect.left, pageRect.right)
                               : zqRect(pageRect.top, pageRect.bottom, s.start, s.end));
  }
  return true;
}

bool zqPageRows::PreCheckColumns(int32_t& columnCount, int32_t& dotLineCount) const {
  const bool vertical = IsVertical();
  OneDSet columns;
  dotLineCount = 0;
  // Head and foot count here, unlike in FindColumn, so a heading over the whole width joins the
  // columns into one.
  for (const zqTextLine* line : ColumnLines()) {
    if (HasDotLeader(NarrowTextOf(*line))) ++dotLineCount;
    columns += ExtentAcross(line->m_visRect, vertical);
  }
  columns.CloseSmallGaps(kNoColumnGap);
  columnCount = columns.Count();
  return columnCount != 1;
}
