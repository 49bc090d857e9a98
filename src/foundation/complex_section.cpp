/*
 * Cuts an area along a row or column line and gives the pieces as segments. CrossSectComplex
 * collects them in a OneDSet; on top of it Number counts them, Nth picks one and Hull spans them,
 * and the public methods only fix the direction.
 */
#include <algorithm>

#include "foundation/complex.h"
#include "foundation/onedset.h"

namespace {

/// The cells on both sides of a line: what overlaps them has the line inside or on its border.
zqRect Along(bool horizontal, int32_t v) {
  const int32_t from = zqClampCoord(int64_t{v} - 1), to = zqClampCoord(int64_t{v} + 1);
  return horizontal ? zqRect(from, to, INT32_MIN, INT32_MAX) : zqRect(INT32_MIN, INT32_MAX, from, to);
}

bool Nth(const zqComplex& c, bool horizontal, int32_t v, int32_t n, zqSegm& s) {
  OneDSet set;
  // n counts from 0; outside the range s is left unchanged.
  if (CrossSectComplex(c, horizontal, v, set) != zqStatusOK || n < 0 || n >= set.Count()) return false;
  s = set.GetSegm(n);
  return true;
}

int32_t Number(const zqComplex& c, bool horizontal, int32_t v) {
  OneDSet set;
  return CrossSectComplex(c, horizontal, v, set) == zqStatusOK ? set.Count() : 0;
}

bool Hull(const zqComplex& c, bool horizontal, int32_t v, zqSegm& s) {
  OneDSet set;
  CrossSectComplex(c, horizontal, v, set);
  // Gaps between segments are included. Without a segment the ends are reversed, so the test below
  // fails.
  s = set.Count() ? zqSegm(set.Start(), set.End()) : zqSegm(INT32_MAX, INT32_MIN);
  return s.start < s.end;
}

}  // namespace

int16_t CrossSectComplex(const zqComplex& c, bool horizontal, int32_t v, OneDSet& set) {
  set.Clear();
  int16_t status = zqStatusOK;
  c.Rects().ForEachIn(Along(horizontal, v), [&](const zqRect& r) {
    status = set += horizontal ? r.XProj() : r.YProj();
    return status == zqStatusOK;
  });
  return status;
}

int32_t zqComplex::NumHorizontalSections(int32_t y) const { return Number(*this, true, y); }
int32_t zqComplex::NumVerticalSections(int32_t x) const { return Number(*this, false, x); }
bool zqComplex::NthHorizontalSection(int32_t y, int32_t n, zqSegm& s) const {
  return Nth(*this, true, y, n, s);
}
bool zqComplex::NthVerticalSection(int32_t x, int32_t n, zqSegm& s) const {
  return Nth(*this, false, x, n, s);
}
bool zqComplex::HorizontalSection(int32_t y, zqSegm& s) const { return Hull(*this, true, y, s); }
bool zqComplex::VerticalSection(int32_t x, zqSegm& s) const { return Hull(*this, false, x, s); }
