#pragma once
#include "foundation/rect.h"
#include "foundation/subclass.h"

/// A rectangle that a list can own.
struct zqSubRect : zqSubClass {
  explicit zqSubRect(const zqRect& r) : rect(r) {}

  zqRect rect;
};
