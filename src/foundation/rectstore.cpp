#include "foundation/rectstore.h"

#include <algorithm>
#include <iterator>

namespace {

// Small enough to move cheaply, large enough that a page has some hundred blocks at most.
constexpr size_t kFull = 128;
constexpr size_t kGoodSize = 64;

void Widen(zqRect& box, const zqRect& r) {
  box.top = std::min(box.top, r.top);
  box.bottom = std::max(box.bottom, r.bottom);
  box.left = std::min(box.left, r.left);
  box.right = std::max(box.right, r.right);
}

zqRect BoxOf(const std::vector<zqRect>& rects) {
  zqRect box = rects.front();
  for (const zqRect& r : rects) Widen(box, r);
  return box;
}

}  // namespace

zqRectStore::Position zqRectStore::Find(const zqRect& r) const {
  const auto block =
      std::partition_point(m_blocks.begin(), m_blocks.end(), [&](const Block& b) { return b.rects.back() < r; });
  const auto number = static_cast<uint32_t>(block - m_blocks.begin());
  if (block == m_blocks.end()) return {number, 0};
  const auto place = std::lower_bound(block->rects.begin(), block->rects.end(), r);
  return {number, static_cast<uint32_t>(place - block->rects.begin())};
}

const zqRect* zqRectStore::At(uint32_t n) const {
  if (n >= m_size) return nullptr;
  if (n < m_cachedFirst && n < m_cachedFirst / 2) m_cachedBlock = m_cachedFirst = 0;
  while (n < m_cachedFirst) m_cachedFirst -= static_cast<uint32_t>(m_blocks[--m_cachedBlock].rects.size());
  while (n - m_cachedFirst >= m_blocks[m_cachedBlock].rects.size()) {
    m_cachedFirst += static_cast<uint32_t>(m_blocks[m_cachedBlock++].rects.size());
  }
  return &m_blocks[m_cachedBlock].rects[n - m_cachedFirst];
}

zqRect zqRectStore::Bound() const {
  if (m_blocks.empty()) return {};
  zqRect bound = m_blocks.front().box;
  for (const Block& block : m_blocks) Widen(bound, block.box);
  return bound;
}

void zqRectStore::Insert(const zqRect& r) {
  ++m_size;
  m_cachedBlock = m_cachedFirst = 0;
  Position at = Find(r);
  if (at.block == m_blocks.size()) {
    if (m_blocks.empty() || m_blocks.back().rects.size() >= kFull) {
      m_blocks.push_back({r, {r}});
      return;
    }
    at = {at.block - 1, static_cast<uint32_t>(m_blocks.back().rects.size())};
  }
  Block& block = m_blocks[at.block];
  block.rects.insert(block.rects.begin() + at.index, r);
  Widen(block.box, r);
  if (block.rects.size() <= kFull) return;
  Block second;
  second.rects.assign(block.rects.begin() + kGoodSize, block.rects.end());
  second.box = BoxOf(second.rects);
  block.rects.resize(kGoodSize);
  block.box = BoxOf(block.rects);
  m_blocks.insert(m_blocks.begin() + at.block + 1, std::move(second));
}

bool zqRectStore::Remove(const zqRect& r) {
  const Position at = Find(r);
  if (at.block == m_blocks.size()) return false;
  Block& block = m_blocks[at.block];
  if (block.rects[at.index] != r) return false;
  --m_size;
  m_cachedBlock = m_cachedFirst = 0;
  block.rects.erase(block.rects.begin() + at.index);
  const auto here = m_blocks.begin() + at.block;
  if (block.rects.empty()) {
    m_blocks.erase(here);
    return true;
  }
  if (here + 1 != m_blocks.end() && block.rects.size() + here[1].rects.size() <= kGoodSize) {
    block.rects.insert(block.rects.end(), here[1].rects.begin(), here[1].rects.end());
    m_blocks.erase(here + 1);
  }
  block.box = BoxOf(block.rects);
  return true;
}

void zqRectStore::Clear() {
  m_blocks.clear();
  m_size = m_cachedBlock = m_cachedFirst = 0;
}

void zqRectStore::MoveFarSides(int32_t by) {
  const auto move = [by](zqRect& r) {
    r.bottom = zqClampCoord(int64_t{r.bottom} + by);
    r.right = zqClampCoord(int64_t{r.right} + by);
  };
  for (Block& block : m_blocks) {
    move(block.box);
    for (zqRect& r : block.rects) move(r);
  }
}

void zqRectStore::Assign(const std::vector<zqRect>& sorted) {
  Clear();
  m_size = static_cast<uint32_t>(sorted.size());
  for (auto from = sorted.begin(); from != sorted.end();) {
    const auto to = from + std::min<std::ptrdiff_t>(kGoodSize, sorted.end() - from);
    Block block{{}, {from, to}};
    block.box = BoxOf(block.rects);
    m_blocks.push_back(std::move(block));
    from = to;
  }
}
