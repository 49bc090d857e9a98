#include "ks/tables/white_space/line_matrix.h"

#include <string_view>

#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/white_space/cell_text.h"
#include "ks/tables/white_space/table_page.h"
#include "model/obj_iter.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace wst {
namespace {

constexpr int32_t kSameTop = 5;  // units

int32_t CenterY(const zqRect& r) { return segm::LowMiddle(r.YProj()); }
int32_t BandOf(int32_t y) { return y >> 7; }

/// Two neighbours pass when one holds the other or their bottoms agree. A leader has no height to speak of,
/// so nothing else counts for it; other pairs pass with one top, or with an excuse.
template <class Excuse>
bool PairIsAligned(const zqWSTText& first, const zqWSTText& second, int32_t tolerance, Excuse excused) {
  const zqRect &a = first.rect, &b = second.rect;
  if (Holds(a.YProj(), b.YProj()) || (b.top < a.top && a.bottom < b.bottom)) return true;
  if (Apart(a.bottom, b.bottom) <= tolerance) return true;
  if (IsAllDotSpaceUnicode(*first.line) || IsAllDotSpaceUnicode(*second.line)) return false;
  return Apart(a.top, b.top) <= kSameTop || excused();
}

/// Tabs that lead from one text to the next may be lines of their own.
bool HoldsOnlyTabs(const zqTextLine& line) {
  constexpr std::wstring_view kTabs = L"\t ";
  const zqTextRun* const first = FirstRunOf(line);  // which settles it for most
  if (first != nullptr && View(first->m_unicode).find_first_not_of(kTabs) != kTabs.npos) return false;
  const zqTmpStr<wchar_t> text = WideTextOf(line);
  return View(text).find(L'\t') != kTabs.npos && View(text).find_first_not_of(kTabs) == kTabs.npos;
}

/// Dots may lie so low that they reach no letter of their line, and were taken for a row of their own.
void TakeInDots(zqLineMatrix& matrix) {
  for (size_t row = 1; row < matrix.size(); ++row) {
    zqWSTLine &line = matrix[row - 1], &dots = matrix[row];
    if (4 * dots.bounds.Height() > line.height || !AreInRow(*line.lines[0].line, *dots.lines[0].line))
      continue;
    line.lines.insert(line.lines.end(), dots.lines.begin(), dots.lines.end());
    Grow(line.bounds, dots.bounds);
    matrix.erase(matrix.begin() + static_cast<ptrdiff_t>(row--));
  }
}

template <class Test>
bool AllNeighbours(const zqLineMatrix& matrix, Test passes) {
  for (const zqWSTLine& row : matrix)
    for (size_t i = 1; i < row.lines.size(); ++i)
      if (!passes(row.lines[i - 1], row.lines[i])) return false;
  return !matrix.empty();
}

}  // namespace

size_t zqRowFinder::RowOf(const zqRect& rect) {
  const int32_t centre = CenterY(rect);
  size_t found = m_rows.size();
  for (int32_t band = BandOf(rect.top); band <= BandOf(rect.bottom); ++band) {
    const auto rows = m_bands.find(band);
    if (rows == m_bands.end()) continue;
    for (const size_t i : rows->second) {
      const auto [centerY, half] = m_rows[i];
      if ((rect.top <= centerY && centerY <= rect.bottom) || Apart(centre, centerY) < half)
        found = std::min(found, i);
    }
  }
  if (found < m_rows.size()) return found;

  const int32_t half = rect.Height() / 2;
  m_rows.push_back({centre, half});
  for (int32_t band = BandOf(centre - half); band <= BandOf(centre + half); ++band)
    m_bands[band].push_back(found);
  return found;
}

std::vector<zqTextLine*> UprightLines(zqCSO& root) {
  std::vector<zqTextLine*> lines = zqLinesOf(root);
  std::erase_if(lines, [](zqTextLine* line) { return !IsUpright(*line) || HoldsOnlyTabs(*line); });
  return lines;
}

std::vector<zqTextLine*> UprightLines(std::span<zqCSO* const> roots) {
  std::vector<zqTextLine*> lines;
  for (zqCSO* root : roots) std::ranges::copy(UprightLines(*root), std::back_inserter(lines));
  return lines;
}

zqWSTText::zqWSTText(zqTextLine& line)
    : line(&line), rect(PlaceOf(line)), record(line.Record()), text(View(record->text)) {}

bool LookAlike(const zqWSTText& a, const zqWSTText& b) {
  return ::LookAlike(*a.line, *b.line) &&
         FirstRunOf(*a.line)->m_fillColor == FirstRunOf(*b.line)->m_fillColor;
}

zqLineMatrix CollectTextLines(std::span<zqTextLine* const> lines) {
  zqLineMatrix matrix;
  zqRowFinder rows;
  for (zqTextLine* line : lines) {
    const zqRect rect = PlaceOf(*line);
    const size_t row = rows.RowOf(rect);
    if (row == matrix.size()) matrix.push_back({CenterY(rect), rect.Height(), {}, rect});
    matrix[row].lines.emplace_back(*line);
    Grow(matrix[row].bounds, rect);
  }
  std::ranges::stable_sort(matrix, {}, &zqWSTLine::centerY);
  TakeInDots(matrix);
  return matrix;
}

std::vector<const zqWSTText*> InReadingOrder(const zqWSTLine& row) {
  std::vector<const zqWSTText*> texts;
  for (const zqWSTText& text : row.lines) texts.push_back(&text);
  // Labels and numbers read from left to right in any text.
  const bool fromRight = std::ranges::any_of(
      texts, [](const zqWSTText* text) { return text->line->WritingMode() == zqWriteRlTb; });
  std::ranges::stable_sort(
      texts, {}, [&](const zqWSTText* text) { return fromRight ? -text->rect.right : text->rect.left; });
  return texts;
}

std::vector<const zqWSTText*> FromLeftToRight(const zqWSTLine& row) {
  std::vector<const zqWSTText*> texts;
  for (const zqWSTText& text : row.lines) texts.push_back(&text);
  std::ranges::stable_sort(texts, {}, [](const zqWSTText* text) { return text->rect.left; });
  return texts;
}

int32_t StepTo(std::span<const zqWSTLine> rows, size_t row) {
  const auto baselineOf = [](const zqWSTLine& one) {
    return static_cast<int32_t>(one.lines[0].line->BaseLine(false));
  };
  return baselineOf(rows[row]) - baselineOf(rows[row - 1]);
}

const zqWSTText* TextIn(const zqWSTLine& row, const zqSegm& column) {
  const auto text =
      std::ranges::find_if(row.lines, [&](const zqWSTText& own) { return InColumn(own.rect, column); });
  return text != row.lines.end() ? &*text : nullptr;
}

std::vector<zqTextKind> KindsOf(const zqWSTLine& row) {
  std::vector<zqTextKind> kinds(row.lines.size());
  bool first = true;
  for (const zqWSTText* text : InReadingOrder(row)) {
    const zqTextKind kind = KindOf(text->text, first);
    kinds[static_cast<size_t>(text - row.lines.data())] = kind;
    first = first && kind == zqTextKind::kLabel;
  }
  return kinds;
}

void RefreshPlaces(zqLineMatrix& matrix) {
  for (zqWSTLine& row : matrix) {
    row.bounds = zqRect();
    for (zqWSTText& line : row.lines) Grow(row.bounds, line.rect = PlaceOf(*line.line));
  }
}

std::vector<const zqWSTText*> LinesIn(const zqLineMatrix& matrix, const zqRect& area) {
  std::vector<const zqWSTText*> found;
  for (const zqWSTLine& row : matrix) {
    if (!Overlap(row.bounds, area)) continue;
    for (const zqWSTText& line : row.lines)
      if (Overlap(line.rect, area)) found.push_back(&line);
  }
  return found;
}

zqTextBlock MapHist(std::span<zqCSO* const> regions) {
  zqTextBlock block;
  std::vector<zqTextLine*> lines;
  for (zqCSO* region : regions) {
    for (zqTextLine* line : UprightLines(*region)) {
      const zqRect rect = PlaceOf(*line);
      block.xHist += rect.XProj();
      block.ySegs += rect.YProj();
      NoteLineHeight(block.minLineHeight, rect.Height());
      lines.push_back(line);
    }
  }
  block.matrix = CollectTextLines(lines);
  for (const zqWSTLine& row : block.matrix) block.ySegs += row.bounds.YProj();
  return block;
}

zqAreaText LineUpTextLines(zqCSO& page, const zqRect& area) {
  constexpr int32_t kLowestText = 31, kHighestText = 99, kUsualHeight = 50;  // units
  zqAreaText text;
  std::vector<zqTextLine*> lines;
  int32_t sum = 0, count = 0;
  for (zqTextLine* line : UprightLines(page)) {
    const zqRect rect = PlaceOf(*line);
    if (!Overlap(rect, area)) continue;
    text.ySegs += rect.YProj();
    if (IsDecorativeLine(TextOf(*line))) continue;
    if (rect.Height() >= kLowestText && rect.Height() <= kHighestText) sum += rect.Height(), ++count;
    lines.push_back(line);
  }
  // Somewhat below the true mean, and the tolerances are set for that.
  text.meanLineHeight = count > 0 ? sum / (count + 1) : kUsualHeight;
  text.matrix = CollectTextLines(lines);
  return text;
}

bool AreLinesAligned(const zqLineMatrix& matrix, int32_t lineHeight, bool strict) {
  return AllNeighbours(matrix, [&](const zqWSTText& a, const zqWSTText& b) {
    return PairIsAligned(a, b, strict ? kSameTop : lineHeight / 3, [&] {
      return !strict && Apart(CenterY(a.rect), CenterY(b.rect)) <= lineHeight / 2;
    });
  });
}

bool BeClearlyAligned(const zqLineMatrix& matrix, const zqRect& area) {
  constexpr int32_t kUsualLine = 50, kAscender = 20;  // units
  return AllNeighbours(matrix, [&](const zqWSTText& a, const zqWSTText& b) {
    if (!Overlap(a.rect, area) || !Overlap(b.rect, area)) return true;
    return PairIsAligned(a, b, kUsualLine / 3, [&] {
      return a.line->BaseLine(true) == b.line->BaseLine(true) && Apart(a.rect.top, b.rect.top) < kAscender &&
             Apart(a.rect.bottom, b.rect.bottom) < kAscender;
    });
  });
}

bool IsSingleLineRegion(zqCSO* object) {
  if (!object || !object->IsOfType(zqTypeRegion | zqTypeParagraph)) return true;
  OneDSet rows;
  zqObjBag_It<zqCSO> walk(*object, zqTypeTextLine);
  while (zqCSO* line = walk++) {
    if (!IsUpright(*line)) return true;
    rows += PlaceOf(*line).YProj();
  }
  return rows.Count() <= 1;
}

}  // namespace wst
