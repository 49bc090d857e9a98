/*
 * Splits an area into its connected parts, finds which parts touch or enclose each other with
 * holes filled, and points each one to the outermost part of its group. Set must run first.
 * NumbOfBigComp must follow it, since CopyHereNthComponent refuses every n until the groups are
 * counted.
 */
#include "ks/regions/cuts/complex_embedding.h"

#include <algorithm>

#include "ks/common/geometry.h"
#include "ks/regions/text_line_record.h"

namespace {
/// 1 when b lies inside a, -1 when they overlap otherwise, 0 when they don't. Their holes are filled.
int32_t Enclosure(const zqComplex& a, const zqComplex& b) {
  if (!RectsOverlap(a.BoundRect(), b.BoundRect()) || !(a & b)) return 0;
  return a.Contains(b, 100) ? 1 : -1;
}
}  // namespace

void zqComplexEmbedding::Clear() {
  m_components.clear();
  m_parents.clear();
  m_count = m_bigCount = 0;
}

int16_t zqComplexEmbedding::Set(const zqComplex& complex) {
  m_status = zqStatusOK;
  Clear();
  m_count = complex.NumberConnectedComplexs(true);
  if (m_count < 2) return zqStatusOK;

  auto rest = std::make_unique<zqComplex>(complex);
  m_components.resize(static_cast<size_t>(m_count));
  m_parents.assign(static_cast<size_t>(m_count), -1);
  for (int32_t i = 0; i + 1 < m_count; ++i) {
    m_components[i] = rest->RemoveDisconnectedComplex(true);
    if (m_components[i] == nullptr) return zqStatusOK;
  }
  // After m_count - 1 removals, what remains is the last part.
  m_components.back() = std::move(rest);

  // Holes are filled once for each part, not for each pair.
  std::vector<zqComplex> filled;
  for (const auto& part : m_components) {
    // Filling works on a copy, so the parts handed out later keep their holes.
    filled.push_back(*part);
    const int16_t status = filled.back().Fill(true);
    if (status != zqStatusOK && status != zqStatusRefused) return m_status = status;
  }
  bool nested = false;
  for (int32_t i = 0; i < m_count; ++i) {
    for (int32_t j = i + 1; j < m_count; ++j) {
      const int32_t enclosure = Enclosure(filled[i], filled[j]);
      if (enclosure == 0) continue;
      // With -1 the earlier part goes under the later one, which also covers i lying inside j. A
      // later pair overwrites an earlier parent.
      m_parents[enclosure > 0 ? j : i] = enclosure > 0 ? i : j;
      nested = true;
    }
  }
  // Every part is to name the outermost one around it. Parts that overlap in a ring never settle.
  for (int32_t pass = 0; nested; ++pass) {
    if (pass > m_count + 2) {
      m_bigCount = 1;
      break;
    }
    nested = false;
    for (int32_t& parent : m_parents) {
      if (parent < 0 || m_parents[parent] < 0) continue;
      // Parents 1, 2, -1 become 2, 2, -1 in one pass; the next pass changes nothing and ends the
      // loop.
      parent = m_parents[parent];
      nested = true;
    }
  }
  return zqStatusOK;
}

int32_t zqComplexEmbedding::EnclosedComplex(const zqComplex& a, const zqComplex& b) {
  if (!RectsOverlap(a.BoundRect(), b.BoundRect())) return 0;
  zqComplex outer = a, inner = b;
  for (zqComplex* area : {&outer, &inner}) {
    const int16_t status = area->Fill(true);
    if (status != zqStatusOK && status != zqStatusRefused) return m_status = status, 0;
  }
  return Enclosure(outer, inner);
}

int32_t zqComplexEmbedding::NumbOfBigComp() {
  // Zero means not counted yet, as Set leaves it.
  if (m_bigCount == 0) CountBigComponents();
  return m_bigCount;
}

void zqComplexEmbedding::CountBigComponents() {
  m_bigCount = static_cast<int32_t>(
      std::count_if(m_parents.begin(), m_parents.end(), [](int32_t p) { return p < 0; }));
}

int16_t zqComplexEmbedding::CopyHereNthComponent(int32_t n, zqComplex& out, int32_t* count) {
  *count = 0;
  out.DeleteAllBlocks();
  if (n < 0 || n >= m_bigCount) return zqStatusRefused;
  int32_t root = -1;
  for (int32_t i = 0; i < m_count && root < 0; ++i) {
    // Only outermost parts use up n: with parents 2, -1, -1 and n = 1, the root is part 2.
    if (m_parents[i] < 0 && n-- == 0) root = i;
  }
  if (root < 0) return zqStatusRefused;
  for (int32_t i = 0; i < m_count; ++i) {
    // One comparison is enough, because Set has already flattened the chains.
    if (i != root && m_parents[i] != root) continue;
    // Set stops at the first part it can't split off, so later slots are empty too.
    if (m_components[i] == nullptr) break;
    m_status = out += *m_components[i];
    if (m_status != zqStatusOK) return m_status;
    ++*count;
  }
  return zqStatusOK;
}
