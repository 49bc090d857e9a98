#include "shell/support/memory.h"

#include <cstring>

#include "host/frame.h"
#include "host/support.h"
#include "shell/support/strings.h"

namespace {

void* sure(void* block) {
  if (block == nullptr) hostRaise(kHostErrorNoMemory);
  return block;
}

}  // namespace

void QXIfNotNullFree(void* block) {
  if (block != nullptr) HostMemFree(block);
}

void* miCopyMem(const void* from, std::uint32_t size) {
  void* const block = HostMemAlloc(size);
  if (block != nullptr && size != 0) std::memcpy(block, from, size);
  return block;
}

char* miCopyStrImpl(const char* text) {
  if (text == nullptr) return nullptr;
  auto* const copy = static_cast<char*>(HostMemAlloc(miStrlen(text) + 2));
  return copy != nullptr ? miStrcpy(copy, text) : nullptr;
}

void* QXcalloc(std::uint32_t count, std::uint32_t size) {
  const std::uint64_t bytes = std::uint64_t{count} * size;
  if (bytes > UINT32_MAX) return nullptr;
  void* const block = HostMemAlloc(static_cast<std::uint32_t>(bytes));
  if (block != nullptr) std::memset(block, 0, bytes);
  return block;
}

void* QXSureMalloc(std::uint32_t size) { return sure(HostMemAlloc(size)); }

void* QXSureCalloc(std::uint32_t count, std::uint32_t size) { return sure(QXcalloc(count, size)); }

void* QXSureRealloc(void* block, std::uint32_t size) {
  return block == nullptr ? QXSureCalloc(1, size) : sure(HostMemRealloc(block, size));
}
