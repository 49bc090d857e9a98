#include "headless/programs/command_line/allocator.h"

#ifdef TAGWRIGHT_MIMALLOC
#include <mimalloc.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <memory>
#include <string_view>

#include "headless/files.h"

// A run is short and all its memory is fresh. Taking that from the system 4 kB at a time costs a third of the
// run in a virtual machine, so the allocator asks for large pages; where there are none, it gets small ones
// as before. MIMALLOC_LARGE_OS_PAGES=0 in the environment turns this off.

namespace {

// So many milliseconds the allocator keeps what is no longer used, as it may soon be asked for again.
constexpr long kShortRunKeeps = 10000, kLongRunKeeps = 25;

void setOptions(int, char**, char**) {
  mi_option_set_enabled_default(mi_option_large_os_pages, true);
  mi_option_set_default(mi_option_decommit_delay, kShortRunKeeps);
}

// The allocator takes its first 32 MB when the libraries are initialised, long before main().
using StartProc = void (*)(int, char**, char**);
[[gnu::used, gnu::section(".preinit_array")]] const StartProc beforeAllLibraries = setOptions;

/// Has the system hand over at once what the shortest documents need. Of small pages each would otherwise
/// interrupt the run when it is first written to.
void takeFirstMemory() {
  constexpr std::size_t kNeeded = std::size_t{12} << 20, kPage = 4096;
  void* const block = mi_malloc(kNeeded);
  void* start = block;
  std::size_t size = kNeeded;
  if (std::align(kPage, kNeeded - kPage, start, size) != nullptr)
    ::madvise(start, kNeeded - kPage, MADV_POPULATE_WRITE);  // before Linux 5.14 it does nothing
  mi_free(block);
}

bool isBounded = false;  ///< Whether the program itself set the limit.

/// The allocator throws nothing: it would abort without a word.
void endWithoutMemory(int error, void*) {
  if (error != ENOMEM) return;
  const std::string_view kMessage =
      isBounded
          ? "tagwright: not written: the file asks for far more memory than a document of its length needs\n"
          : "tagwright: there is not enough memory\n";
  headless::dropTemporaries();
  static_cast<void>(::write(STDERR_FILENO, kMessage.data(), kMessage.size()) != 0);
  ::_exit(kEndedWithoutMemory);
}

}  // namespace

void fitAllocatorTo(std::size_t pages) {
  static const bool once = (takeFirstMemory(), true);
  static_cast<void>(once);
  constexpr std::size_t kLongDocument = 500;
  if (pages < kLongDocument) return;
  // A long run uses its memory many times over. It gains little by large pages, and they are never quite
  // full.
  mi_option_disable(mi_option_large_os_pages);
  mi_option_set(mi_option_decommit_delay, kLongRunKeeps);
}

void boundMemory(std::size_t pages, std::size_t bytes) {
  // 2,000 pages of prose take some 300 MB. A page full of tables takes 4 MB, and has 16 kB in the file.
  constexpr rlim_t kShortest = rlim_t{1} << 30, kPage = rlim_t{1} << 20, kByte = 500;
  static const rlimit given = [] {
    rlimit limit{RLIM_INFINITY, RLIM_INFINITY};
    ::getrlimit(RLIMIT_DATA, &limit);
    return limit;
  }();
  const rlimit limit{std::min(given.rlim_cur, kShortest + kPage * pages + kByte * bytes), given.rlim_max};
  ::setrlimit(RLIMIT_DATA, &limit);
  isBounded = limit.rlim_cur != given.rlim_cur;
  mi_register_error(endWithoutMemory, nullptr);
}

SharedMemory::SharedMemory() : before_(mi_heap_set_default(mi_heap_new())) {}
SharedMemory::~SharedMemory() { mi_heap_set_default(static_cast<mi_heap_t*>(before_)); }
void leaveSharedMemory() { mi_heap_set_default(mi_heap_new()); }

#else
void fitAllocatorTo(std::size_t) {}
void boundMemory(std::size_t, std::size_t) {}
SharedMemory::SharedMemory() : before_(nullptr) {}
SharedMemory::~SharedMemory() = default;
void leaveSharedMemory() {}
#endif
