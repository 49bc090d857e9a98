#pragma once
#include <cstdint>

/// Grows whenever some line may say something else than before: as text comes, goes or changes, and when
/// other layers are shown. What was read before that is read again.
inline std::uint64_t zqTextEdits = 1;
/// The same for objects of any kind, as they come, go or move.
inline std::uint64_t zqTreeEdits = 1;
