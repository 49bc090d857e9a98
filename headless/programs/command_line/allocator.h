#pragma once
#include <cstddef>

/// Tells the allocator how long the document is that will be worked on next.
void fitAllocatorTo(std::size_t pages);
// A process that was forked shares its parent's memory until one of them writes to it: then 4 kB are copied,
// and a large page falls apart. So the two are kept from each other's pages.

/// What is allocated while this lives gets pages of its own, which nobody writes to later.
class SharedMemory {
 public:
  SharedMemory();
  ~SharedMemory();
  SharedMemory(const SharedMemory&) = delete;
  SharedMemory& operator=(const SharedMemory&) = delete;

 private:
  void* const before_;
};

/// A process that was forked takes new pages from now on.
void leaveSharedMemory();
