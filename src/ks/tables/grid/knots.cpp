/*
 * Stores each crossing of two ruling lines twice, once in the list of either line, so that both
 * directions can be read alike. A matrix is first Reset, then filled row by row, after which
 * FillColumns derives the columns from the rows. From then on Set keeps the two lists in step.
 * Lookups rest on one rule: a list is sorted by the number of the other line and holds no number
 * twice.
 */
#include "ks/tables/grid/knots.h"

#include <algorithm>

namespace {

/// Answers by how many knots the line has grown.
int SetOnLine(std::vector<zqTblKnot>& knots, int32_t at, int32_t code) {
  const auto place = std::ranges::lower_bound(knots, at, {}, &zqTblKnot::At);
  if (place == knots.end() || place->At() != at) {
    if (code == zqIntersNone) return 0;
    knots.emplace(place, at, code);
    return 1;
  }
  if (code == zqIntersNone) {
    knots.erase(place);
    return -1;
  }
  *place = zqTblKnot(at, code);
  return 0;
}

/// How many knots lie with lines before this one.
size_t CountBefore(std::span<const zqTblKnot> knots, int32_t at) {
  if (knots.empty() || at <= knots.front().At()) return 0;
  if (at > knots.back().At()) return knots.size();
  // In a full grid no crossing is missing.
  const auto guess = static_cast<size_t>(at - knots.front().At());
  if (guess < knots.size() && knots[guess].At() == at) return guess;
  return static_cast<size_t>(std::ranges::lower_bound(knots, at, {}, &zqTblKnot::At) - knots.begin());
}

}  // namespace

void zqKnotMatrix::Reset(size_t horzCount, size_t vertCount) {
  m_lines[true].assign(horzCount, {});
  m_lines[false].assign(vertCount, {});
  m_count = 0;
}

void zqKnotMatrix::FillRow(int32_t line, std::span<const zqTblKnot> knots) {
  m_lines[true][line].assign(knots.begin(), knots.end());
  m_count += std::ssize(knots);
}

void zqKnotMatrix::FillColumns() {
  auto &rows = m_lines[true], &columns = m_lines[false];
  std::vector<size_t> counts(columns.size());
  for (const auto& row : rows)
    for (const zqTblKnot knot : row) ++counts[knot.At()];
  for (size_t i = 0; i < columns.size(); ++i) columns[i].reserve(counts[i]);
  // Going through the rows in ascending order leaves each column sorted without a sort of its own.
  for (int32_t i = 0; i < std::ssize(rows); ++i)
    for (const zqTblKnot knot : rows[i]) columns[knot.At()].emplace_back(i, knot.Code());
}

std::span<const zqTblKnot> zqKnotMatrix::On(zqLineAxis axis, int32_t line) const {
  const auto& lines = m_lines[axis.horizontal];
  if (line < 0 || line >= std::ssize(lines)) return {};
  return lines[line];
}

std::span<const zqTblKnot> zqKnotMatrix::On(zqLineAxis axis, int32_t line, int32_t first,
                                            int32_t last) const {
  const auto all = On(axis, line);
  if (first > last) return {};
  // Of knots at 2, 4 and 7, the range 3 to 6 first keeps the 2 below 7, then skips the 1 below 3,
  // which leaves the knot at 4.
  return all.first(CountBefore(all, last + 1)).subspan(CountBefore(all, first));
}

int32_t zqKnotMatrix::Code(zqLineAxis axis, int32_t line, int32_t crossing) const {
  const auto found = On(axis, line, crossing, crossing);
  return found.empty() ? zqIntersNone : found.front().Code();
}

void zqKnotMatrix::Set(zqLineAxis axis, int32_t line, int32_t crossing, int32_t code) {
  // Only this call changes the count, because the next one enters the same knot in the other
  // line's list.
  m_count += SetOnLine(m_lines[axis.horizontal][line], crossing, code);
  SetOnLine(m_lines[!axis.horizontal][crossing], line, code);
}

void zqKnotMatrix::Remove(std::span<const int32_t> horzLines, std::span<const int32_t> vertLines) {
  for (const int32_t line : horzLines) {
    m_count -= std::ssize(m_lines[true][line]);
    m_lines[true][line].clear();
  }
  for (const int32_t line : vertLines) m_lines[false][line].clear();
}
