#include "ks/tables/grid/knots.h"

#include <algorithm>

namespace {

/// Answers by how many knots the line has grown.
int SetOnLine(std::vector<zqTblKnot>& knots, int32_t at, int32_t code) {
  const auto place = std::ranges::lower_bound(knots, at, {}, &zqTblKnot::At);
  if (place == knots.end() || place->At() != at) {
    if (code == zqKnotNone) return 0;
    knots.emplace(place, at, code);
    return 1;
  }
  if (code == zqKnotNone) {
    knots.erase(place);
    return -1;
  }
  *place = zqTblKnot(at, code);
  return 0;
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
  const auto from = std::ranges::lower_bound(all, first, {}, &zqTblKnot::At);
  auto to = from;
  if (last - first < 4) {
    while (to != all.end() && to->At() <= last) ++to;
  } else {
    to = std::ranges::upper_bound(from, all.end(), last, {}, &zqTblKnot::At);
  }
  return {from, to};
}

int32_t zqKnotMatrix::Code(zqLineAxis axis, int32_t line, int32_t crossing) const {
  const auto found = On(axis, line, crossing, crossing);
  return found.empty() ? zqKnotNone : found.front().Code();
}

void zqKnotMatrix::Set(zqLineAxis axis, int32_t line, int32_t crossing, int32_t code) {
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
