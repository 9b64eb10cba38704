#include "platform/memory.h"

#include <sys/mman.h>

void PreferLargePages(void* memory, size_t size) {
    // A refusal leaves ordinary pages.
    (void)madvise(memory, size / kLargePageSize * kLargePageSize, MADV_HUGEPAGE);
}
