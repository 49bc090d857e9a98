#pragma once
#include <cstdint>

// Memory of the host's allocator. Whoever gets a block releases it with HostMemFree or QXIfNotNullFree.

/// What a failed allocation raises.
inline constexpr std::int32_t kHostErrorNoMemory = 2;

void QXIfNotNullFree(void* block);

/// Null when the host has no memory.
void* miCopyMem(const void* from, std::uint32_t size);
/// Copies an 8-bit or a marked string (see strings.h); null for null.
char* miCopyStrImpl(const char* text);
/// Zero-filled; null when the product does not fit in 32 bits or the host has no memory.
void* QXcalloc(std::uint32_t count, std::uint32_t size);

// These never answer null: they raise host error 2, which ends at the caller's frame.
void* QXSureMalloc(std::uint32_t size);
void* QXSureCalloc(std::uint32_t count, std::uint32_t size);
void* QXSureRealloc(void* block, std::uint32_t size);
