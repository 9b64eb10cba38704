#include "platform/memory.h"

#include <malloc.h>

#include <cstdlib>
#include <fstream>
#include <vector>

#include <gtest/gtest.h>

#ifndef __SANITIZE_ADDRESS__  // which has a heap of its own

namespace {

size_t PagesInUse() {
    size_t all = 0, used = 0;
    std::ifstream("/proc/self/statm") >> all >> used;
    return used;
}

}  // namespace

TEST(Memory, HolesInTheHeapGoBackToTheSystem) {
    constexpr size_t kPicture = 4 << 20, kCount = 20;
    void* volatile first = malloc(2 * kPicture);
    free(first);  // from now on such blocks come from the heap
    std::vector<std::vector<char>> gone, kept;
    for (size_t i = 0; i < kCount; ++i) {
        gone.emplace_back(kPicture, 'x');
        kept.emplace_back(kPicture, 'x');
    }
    gone.clear();
    const size_t before = PagesInUse();
    ReturnFreeMemory();
    EXPECT_LT(PagesInUse() + kCount / 2 * kPicture / 4096, before);
}

#endif
