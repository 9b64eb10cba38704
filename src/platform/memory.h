#pragma once

#include <cstddef>

constexpr size_t kLargePageSize = size_t{2} << 20;

/// Zeros straight from the system, in large pages where it has them: these fill much faster. For buffers of many
/// megabytes; nothing of them stays in the heap, which would grow from drawing to drawing. Null when there is no
/// memory.
void* MapLargePages(size_t size);
/// With the same size; null is allowed.
void UnmapLargePages(void* memory, size_t size);

/// Gives the system what is free within the heap: large pictures leave holes there that would otherwise stay. Takes a
/// tenth of a second at most, and nothing when there is nothing to give.
void ReturnFreeMemory();
