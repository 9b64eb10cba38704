#include "platform/drawing_memory.h"

#include <unistd.h>

#include <atomic>
#include <new>
#include <utility>

namespace {
std::atomic<size_t> taken = 0;  // by all drawings
}

size_t DrawingMemory::Limit() {
    static const size_t limit =
        static_cast<size_t>(sysconf(_SC_PHYS_PAGES)) / 2 * static_cast<size_t>(sysconf(_SC_PAGESIZE));
    return limit;
}

void DrawingMemory::Take(size_t bytes) {
    size_t before = taken;
    do {
        if (bytes > Limit() || before > Limit() - bytes) throw std::bad_alloc();
    } while (!taken.compare_exchange_weak(before, before + bytes));
    m_taken += bytes;
}

void DrawingMemory::GiveBack() { taken -= std::exchange(m_taken, 0); }
