#pragma once
#include <cstddef>

// What this process may use of the machine. A container or `taskset` may leave it less than there is.

std::size_t usableProcessors();
/// In bytes, with what the system would give up for it.
std::size_t freeMemory();
