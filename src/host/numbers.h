#pragma once
#include <algorithm>
#include <cstdint>
#include <optional>

#include "host/object_read.h"

/// An integer or real object as 16.16, held within what that can say.
inline std::optional<HostFixed> hostNumber(ObxObj object) {
  if (hostIs(object, kHostReal)) return HostObjGetFixed(object);
  const std::optional<std::int32_t> whole = hostInteger(object);
  if (!whole) return {};
  return static_cast<HostFixed>(std::clamp<std::int64_t>(std::int64_t{*whole} * kHostFixedOne, INT32_MIN, INT32_MAX));
}
