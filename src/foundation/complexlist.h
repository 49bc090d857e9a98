#pragma once

#include <cstdint>
#include <list>

#include "foundation/complex.h"
#include "foundation/status.h"

/// A list of areas that stay where they are; the newest comes first. For other callers.
class zqComplexList {
 public:
  zqComplexList() = default;
  zqComplexList(const zqComplexList&) = delete;
  ~zqComplexList() {
    for (zqComplex* c : m_complexes) {
      if (ownsComplexes) delete c;
    }
  }

  int16_t Add(zqComplex* c) {
    m_complexes.push_front(c);
    return zqStatusOK;
  }
  /// Forgets an area, which lives on.
  void Detach(zqComplex* c) {
    for (auto link = m_complexes.begin(); link != m_complexes.end(); ++link) {
      if (*link != c) continue;
      if (m_cursor == link) ++m_cursor;
      m_complexes.erase(link);
      return;
    }
  }
  zqComplex* First() {
    m_cursor = m_complexes.begin();
    return Next();
  }
  /// Null behind the last.
  zqComplex* Next() { return m_cursor == m_complexes.end() ? nullptr : *m_cursor++; }

  bool ownsComplexes = false;

 private:
  std::list<zqComplex*> m_complexes;
  std::list<zqComplex*>::iterator m_cursor = m_complexes.end();
};
