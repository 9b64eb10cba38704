/*
 * Maps zeroed memory whose start lies on a large page, by mapping too much and cutting off both
 * ends.
 */
#include "platform/memory.h"

#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cstdint>

namespace {

size_t WholePages(size_t size) {
    const auto page = static_cast<size_t>(sysconf(_SC_PAGESIZE));
    return (size + page - 1) / page * page;
}

}  // namespace

void* MapLargePages(size_t size) {
    // The upper limit keeps the sums below from overflowing.
    if (size == 0 || size > SIZE_MAX / 2) return nullptr;
    // More than is wanted, cut to a start on a large page.
    const size_t room = WholePages(size) + kLargePageSize;
    void* const mapped = mmap(nullptr, room, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (mapped == MAP_FAILED) return nullptr;
    char* const first = static_cast<char*>(mapped);
    // A start at 3 MiB needs 1 MiB cut off; the outer remainder turns a full 2 MiB into 0 for a
    // start that fits already.
    const size_t before = (kLargePageSize - reinterpret_cast<uintptr_t>(first) % kLargePageSize) % kLargePageSize;
    char* const start = first + before;
    if (before > 0) munmap(first, before);
    if (const size_t used = before + WholePages(size); used < room) munmap(first + used, room - used);
    (void)madvise(start, size / kLargePageSize * kLargePageSize, MADV_HUGEPAGE);  // a refusal leaves ordinary pages
    return start;
}

void UnmapLargePages(void* memory, size_t size) {
    // Rounded as in MapLargePages, so that the whole mapping goes.
    if (memory) munmap(memory, WholePages(size));
}

void ReturnFreeMemory() { malloc_trim(0); }
