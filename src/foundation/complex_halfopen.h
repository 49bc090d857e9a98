#pragma once

#include "foundation/complex.h"

/// Takes an area out of inclusive mode for a while, so that all computing is done in half-open coordinates.
class zqComplex::HalfOpen {
 public:
  explicit HalfOpen(const zqComplex& c) : m_complex(c), m_wasInclusive(c.m_inclusive) { c.ExcludeRgtBot(); }
  ~HalfOpen() {
    if (m_wasInclusive) m_complex.IncludeRgtBot();
  }
  HalfOpen(const HalfOpen&) = delete;

 private:
  const zqComplex& m_complex;
  bool m_wasInclusive;
};
