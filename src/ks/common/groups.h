#pragma once
#include <cstdint>
#include <numeric>
#include <vector>

/// Numbers that belong together; each group goes by one of them.
class zqGroups {
 public:
  explicit zqGroups(size_t count) : m_parent(count) { std::iota(m_parent.begin(), m_parent.end(), 0); }
  int32_t Of(int32_t i) {
    while (Parent(i) != i) i = Parent(i) = Parent(Parent(i));
    return i;
  }
  void Join(int32_t a, int32_t b) { Parent(Of(a)) = Of(b); }

 private:
  int32_t& Parent(int32_t i) { return m_parent[static_cast<size_t>(i)]; }
  std::vector<int32_t> m_parent;
};
