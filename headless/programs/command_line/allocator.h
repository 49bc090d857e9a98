#pragma once
#include <cstddef>

/// Tells the allocator how long the document is that will be worked on next.
void fitAllocatorTo(std::size_t pages);
/// Has the system refuse more memory than a document of so many pages and bytes can need. Otherwise one that
/// asks for all there is would make it end processes, and perhaps not ours.
void boundMemory(std::size_t pages, std::size_t bytes);
/// How a process exits that was refused memory.
inline constexpr int kEndedWithoutMemory = 1;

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
