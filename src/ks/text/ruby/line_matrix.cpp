/*
 * Sorts the lines of a region into rows, in two ways. GetTextLineAspect compares the lines with
 * each other and also answers the bands that they cover; CollectTLinesAlongSegs starts again from
 * such bands, so that lines of different heights can share a row. Each call empties the rows first
 * and leaves them in reading order. While rows are being filled, an index finds them by their
 * position, so they must not be reordered as long as it is in use.
 */
#include "ks/text/ruby/line_matrix.h"

#include <algorithm>
#include <cstdlib>

#include "foundation/list_labels.h"
#include "foundation/rect_index.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "ks/text/ruby/japanese_text.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

/// An extent across the rows, as the index knows it.
zqRect Strip(const zqSegm& s) { return {s.start, s.end, 0, 1}; }

/// A sign or two that nobody can read, such as an ornament.
bool IsUnknownSign(const zqTextLine& line) {
  zqTmpStr<wchar_t> text = WideTextOf(line);
  return text.length() <= 2 && text[0] == kUnknownCharacter;
}

float GetMaxFontSize(zqTextLine& line) {
  float largest = 0;
  for (zqTextRun* run : zqRunsOf(line)) {
    zqTmpStr<wchar_t> text = WideTextOf(*run);
    if (run->Orientation(false) == zqOrientUpright && !IsAllDotBullets(View(text)))
      largest = std::max(largest, run->m_vSize);
  }
  return largest;
}

void Add(zqRubyLine& row, zqTextLine& line) {
  row.lines.push_back(&line);
  row.maxFontSize = std::max(row.maxFontSize, GetMaxFontSize(line));
}

}  // namespace

zqLineMatrix::zqLineMatrix(zqCSO& r)
    : region(r),
      horizontal(r.Orientation(false) == zqOrientUpright && r.EffectiveWritingMode() != zqWriteTbRl) {}

// A row is judged by the center and size of its first line, which later lines do not change. With
// center 100 and size 40, an extent of 60 to 90 has its middle 25 away, too far for the first
// test; but it shares 10 of its 30 units with the row, and together they cover 60, less than 80,
// so it belongs. One of 50 to 90 shares only 10 of 40 and does not.
bool zqLineMatrix::BelongsTo(const zqRubyLine& row, const zqSegm& extent) const {
  const int32_t half = row.size / 2;
  if ((extent.start <= row.center && row.center <= extent.end) ||
      std::abs(int64_t{segm::LowMiddle(extent)} - row.center) < half)
    return true;
  zqSegm both(row.center - half, row.center + half);
  if (!horizontal || !OneDSet::OverlapOrTouch(both, extent)) return false;
  // A ruby reaches a little into the line that it stands over.
  if (extent.end < row.center && 3 * (extent.end - both.start) < segm::WideLength(extent)) return false;
  both.Enclose(extent);
  return segm::WideLength(both) < 2 * int64_t{row.size};
}

OneDSet zqLineMatrix::GetTextLineAspect() {
  rows.clear();
  OneDSet bands;
  zqRectIndex index;
  for (zqTextLine* line : zqLinesOf(region)) {
    if (!line->m_visRect.IsValid() || IsUnknownSign(*line)) continue;
    const zqSegm extent = Across(line->m_visRect);
    bands += extent;
    const std::vector<int32_t> near = index.Near(Strip(extent));
    const auto found = std::find_if(
        near.begin(), near.end(), [&](int32_t i) { return BelongsTo(rows[static_cast<size_t>(i)], extent); });
    if (found == near.end()) {
      // The number for the index is the position that the row gets in the next step, so the two
      // must stay in this order.
      index.Add(static_cast<int32_t>(rows.size()), Strip(extent));
      rows.push_back({segm::LowMiddle(extent), zqClampCoord(Thickness(line->m_visRect)), 0, {}});
    }
    Add(found != near.end() ? rows[static_cast<size_t>(*found)] : rows.back(), *line);
  }
  // Vertical text is read from the right.
  std::stable_sort(rows.begin(), rows.end(), [this](const zqRubyLine& a, const zqRubyLine& b) {
    return horizontal ? a.center < b.center : a.center > b.center;
  });
  return bands;
}

void zqLineMatrix::CollectTLinesAlongSegs(const OneDSet& bands) {
  rows.clear();
  for (const zqSegm& band : bands) {
    rows.push_back({segm::Middle(band), segm::Length(band), 0, {}});
  }
  // Comes before the index is filled, because that stores positions.
  if (!horizontal) std::reverse(rows.begin(), rows.end());
  const auto reachOf = [](const zqRubyLine& row) {
    // The extra unit makes up for halving whole numbers: a band of 80 to 121 with its middle taken
    // as 100 would reach only to 120 and miss the very line that made it.
    const int64_t half = row.size / 2 + 1;
    return zqSegm(zqClampCoord(row.center - half), zqClampCoord(row.center + half));
  };
  zqRectIndex index;
  for (size_t i = 0; i < rows.size(); ++i) index.Add(static_cast<int32_t>(i), Strip(reachOf(rows[i])));
  for (zqTextLine* line : zqLinesOf(region)) {
    const zqSegm extent = Across(line->m_visRect);
    for (const int32_t i : index.Near(Strip(extent))) {
      zqRubyLine& row = rows[static_cast<size_t>(i)];
      // A line that no row covers is left out of the rows.
      if (!segm::Covers(reachOf(row), extent)) continue;
      Add(row, *line);
      break;
    }
  }
}

bool zqLineMatrix::GetTextRow(size_t& row, const zqRect& area) const {
  const zqSegm extent = Across(area);
  for (row = 0; row < rows.size(); ++row) {
    // The middle must lie strictly inside. When no row fits, row is left equal to the number of
    // rows and must not be used.
    if (extent.start < rows[row].center && rows[row].center < extent.end) return true;
  }
  return false;
}

zqTextLine* zqCutLine(zqTextLine& line, int64_t at, bool horizontal) {
  // The given line keeps the first part. Rows that list it are not told of the second.
  auto* rest = static_cast<zqTextLine*>(line.Split(zqClampCoord(at), horizontal, true, false));
  if (rest == nullptr) return nullptr;
  line.CalculateBaseLine();
  rest->CalculateBaseLine();
  return rest;
}
