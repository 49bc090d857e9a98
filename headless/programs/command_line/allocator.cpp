#include "headless/programs/command_line/allocator.h"

#ifdef TAGWRIGHT_MIMALLOC
#include <mimalloc.h>

// A run is short and all its memory is fresh. Taking that from the system 4 kB at a time costs a third of the
// run in a virtual machine, so the allocator asks for large pages; where there are none, it gets small ones
// as before. MIMALLOC_LARGE_OS_PAGES=0 in the environment turns this off.

namespace {

void askForLargePages(int, char**, char**) { mi_option_set_enabled_default(mi_option_large_os_pages, true); }

// The allocator takes its first 32 MB when the libraries are initialised, long before main().
using StartProc = void (*)(int, char**, char**);
[[gnu::used, gnu::section(".preinit_array")]] const StartProc beforeAllLibraries = askForLargePages;

}  // namespace

// A long run uses its memory many times over. It gains little by large pages, and they are never quite full.
void fitAllocatorTo(std::size_t pages) {
  constexpr std::size_t kLongDocument = 500;
  if (pages >= kLongDocument) mi_option_disable(mi_option_large_os_pages);
}

SharedMemory::SharedMemory() : before_(mi_heap_set_default(mi_heap_new())) {}
SharedMemory::~SharedMemory() { mi_heap_set_default(static_cast<mi_heap_t*>(before_)); }
void leaveSharedMemory() { mi_heap_set_default(mi_heap_new()); }

#else
void fitAllocatorTo(std::size_t) {}
SharedMemory::SharedMemory() : before_(nullptr) {}
SharedMemory::~SharedMemory() = default;
void leaveSharedMemory() {}
#endif
