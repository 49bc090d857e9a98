#pragma once
#include <cstddef>

/// Tells the allocator how long the document is that will be worked on next.
void fitAllocatorTo(std::size_t pages);
