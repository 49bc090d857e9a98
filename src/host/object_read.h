#pragma once
#include <algorithm>
#include <optional>
#include <string_view>

#include "host/core.h"
#include "host/objects.h"

// Reading PDF objects whose kind is not known beforehand. The host's own getters may raise an error on
// another kind; these answer nothing instead.

inline bool hostIs(ObxObj object, HostObjKind kind) { return HostObjGetType(object) == kind; }

inline std::optional<std::int32_t> hostInteger(ObxObj object) {
  if (!hostIs(object, kHostInteger)) return {};
  return HostObjGetInteger(object);
}

/// An integer as it is, a real rounded to a whole number.
inline std::optional<std::int32_t> hostWhole(ObxObj object) {
  if (!hostIs(object, kHostReal)) return hostInteger(object);
  return static_cast<std::int32_t>((std::int64_t{HostObjGetFixed(object)} + 0x8000) >> 16);
}

/// The name, or kHostNoAtom.
inline HostAtom hostName(ObxObj object) {
  return hostIs(object, kHostName) ? HostObjGetName(object) : kHostNoAtom;
}

/// The text of an atom, which the host keeps; empty when it has none.
inline const char* hostAtomText(HostAtom atom) {
  const char* text = atom == kHostNoAtom ? nullptr : HostAtomGetString(atom);
  return text ? text : "";
}

/// The bytes of a string, which the host keeps until the document closes.
inline std::optional<std::string_view> hostString(ObxObj object) {
  if (!hostIs(object, kHostString)) return {};
  std::int32_t length = 0;
  const char* bytes = HostObjGetString(object, &length);
  if (!bytes) return {};
  return std::string_view(bytes, static_cast<std::size_t>(std::max(length, 0)));
}

/// The number of elements; 0 for anything but an array.
inline std::int32_t hostArrayLength(ObxObj object) {
  return hostIs(object, kHostArray) ? HostArrayGetLength(object) : 0;
}
