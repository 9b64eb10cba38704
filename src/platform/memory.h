#pragma once

#include <cstddef>

constexpr size_t kLargePageSize = size_t{2} << 20;

/// For memory aligned to large pages, before its first use: it will fill much faster where the system has such pages.
void PreferLargePages(void* memory, size_t size);
