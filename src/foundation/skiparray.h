#pragma once

#include <cstdint>
#include <memory>
#include <new>
#include <vector>

/// A growing array whose elements never move: pointers into it stay good until it is freed.
/// Elements are made by the block of 256, so T needs a default constructor.
template <class T>
class zqSkipArray {
 public:
  zqSkipArray() = default;
  zqSkipArray(const zqSkipArray&) = delete;
  zqSkipArray& operator=(const zqSkipArray&) = delete;
  virtual ~zqSkipArray() = default;

  virtual void Free() {
    m_blocks.clear();
    m_count = 0;
  }

  /// Appends copies of n values. False, with nothing appended, without a source, memory or room for the
  /// number.
  bool Add(const T* src, uint32_t n) {
    if (n == 0) return true;
    if (!src || uint64_t{m_count} + n > kMost) return false;
    try {
      while (uint64_t{m_blocks.size()} * kBlock < uint64_t{m_count} + n)
        m_blocks.push_back(std::make_unique<T[]>(kBlock));
    } catch (const std::bad_alloc&) {
      return false;
    }
    for (uint32_t i = 0; i < n; ++i) At(m_count + i) = src[i];
    m_count += n;
    return true;
  }
  bool Add(const T& v) { return Add(&v, 1); }

  /// The element at an index, null behind the last.
  T* GetLeaf(uint32_t i) const { return i < m_count ? &At(i) : nullptr; }
  T* Get(uint32_t i) const { return GetLeaf(i); }
  T* operator[](uint32_t i) const { return GetLeaf(i); }
  uint32_t Num() const { return m_count; }

 private:
  static constexpr uint32_t kBlock = 256;
  static constexpr uint64_t kMost = uint64_t{UINT32_MAX} / kBlock * kBlock;  ///< a whole number of blocks
  T& At(uint32_t i) const { return m_blocks[i / kBlock][i % kBlock]; }

  std::vector<std::unique_ptr<T[]>> m_blocks;
  uint32_t m_count = 0;
};
