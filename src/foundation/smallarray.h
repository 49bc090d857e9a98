#pragma once
#include <algorithm>
#include <cstdint>
#include <memory>
#include <new>
#include <utility>

/// An array that usually holds nothing or one element: the first lies inside the object, the others in a
/// block whose size is a multiple of the increment.
template <class T>
class zqArray {
 public:
  explicit zqArray(int increment) : m_increment(std::max(increment, 1)) {}
  zqArray(const zqArray&) = delete;
  zqArray& operator=(const zqArray&) = delete;

  /// Appends copies of n elements. False, and nothing changed, for bad arguments or without memory.
  bool Add(const T* src, std::int32_t n) {
    if (n == 0) return true;
    if (!src || n < 0) return false;
    const std::int64_t total = std::int64_t{m_count} + n;
    const std::int64_t needed = total < 2 ? 0 : ((total - 2) / m_increment + 1) * m_increment;
    if (needed > INT32_MAX) return false;
    std::unique_ptr<T[]> old;  // src may lie in it
    if (needed > m_capacity) {
      std::unique_ptr<T[]> block(new (std::nothrow) T[static_cast<std::size_t>(needed)]);
      if (!block) return false;
      if (m_count > 1) std::copy_n(m_block.get(), m_count - 1, block.get());
      old = std::exchange(m_block, std::move(block));
      m_capacity = static_cast<std::int32_t>(needed);
    }
    if (m_count == 0) {
      m_first = *src++;
      ++m_count;
      --n;
    }
    if (n) std::copy_n(src, n, m_block.get() + m_count - 1);
    m_count += n;
    return true;
  }
  std::int32_t GetCount() const { return m_count; }
  /// Null when i is out of range.
  T* operator[](std::int32_t i) const {
    if (i < 0 || i >= m_count) return nullptr;
    return i ? m_block.get() + i - 1 : &m_first;
  }
  bool Detach(std::int32_t i) {
    if (i < 0 || i >= m_count) return false;
    for (; i + 1 < m_count; ++i) *(*this)[i] = *(*this)[i + 1];
    --m_count;
    return true;
  }
  void Clear() {
    m_count = m_capacity = 0;
    m_block.reset();
  }

 private:
  int m_increment;
  std::int32_t m_count = 0;
  std::int32_t m_capacity = 0;
  mutable T m_first{};
  std::unique_ptr<T[]> m_block;
};

/// A key and its value in a zqMapArray.
template <class K, class V>
class zqMapItem {
 public:
  zqMapItem() = default;
  zqMapItem(const K& k, const V& v) : key(k), value(v) {}

  K key{};
  V value{};
};

/// A short unsorted map. The same key can be added twice; the older pair is found first.
template <class K, class V>
class zqMapArray {
 public:
  explicit zqMapArray(int increment) : m_pairs(increment) {}

  bool Add(const K& key, const V& value) {
    const zqMapItem<K, V> pair(key, value);
    return m_pairs.Add(&pair, 1);
  }
  V* Find(const K& key) const { return Value(IndexOf(key)); }
  bool Detach(const K& key) { return m_pairs.Detach(IndexOf(key)); }
  std::int32_t GetCount() const { return m_pairs.GetCount(); }
  K* Key(std::int32_t i) const { return m_pairs[i] ? &m_pairs[i]->key : nullptr; }
  V* Value(std::int32_t i) const { return m_pairs[i] ? &m_pairs[i]->value : nullptr; }
  void Clear() { m_pairs.Clear(); }

 private:
  std::int32_t IndexOf(const K& key) const {
    for (std::int32_t i = 0; i < m_pairs.GetCount(); ++i)
      if (m_pairs[i]->key == key) return i;
    return -1;
  }
  zqArray<zqMapItem<K, V>> m_pairs;
};

/// A plain growable array.
template <class T>
class zqMiniArray {
 public:
  zqMiniArray() = default;
  zqMiniArray(const zqMiniArray&) = delete;
  zqMiniArray& operator=(const zqMiniArray&) = delete;
  virtual ~zqMiniArray() = default;

  /// Adds n elements, copied from src when there is one.
  bool AddData(std::uint32_t n, const T* src) {
    const std::uint64_t needed = (std::uint64_t{m_count} + n + 7) / 8 * 8;
    if (n == 0 || needed > UINT32_MAX) return false;
    std::unique_ptr<T[]> old;  // src may lie in it
    if (needed > m_capacity) {
      std::unique_ptr<T[]> data(new (std::nothrow) T[needed]);
      if (!data) return false;
      std::copy_n(m_data.get(), m_count, data.get());
      old = std::exchange(m_data, std::move(data));
      m_capacity = static_cast<std::uint32_t>(needed);
    }
    if (src) std::copy_n(src, n, m_data.get() + m_count);
    m_count += n;
    return true;
  }
  void FreeData(bool release) {
    m_count = 0;
    if (!release) return;
    m_capacity = 0;
    m_data.reset();
  }
  std::uint32_t GetCount() const { return m_count; }
  std::uint32_t GetCapacity() const { return m_capacity; }
  T* GetData() const { return m_data.get(); }

 private:
  std::uint32_t m_capacity = 0;
  std::uint32_t m_count = 0;
  std::unique_ptr<T[]> m_data;
};
