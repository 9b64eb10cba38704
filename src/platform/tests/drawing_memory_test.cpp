#include "platform/drawing_memory.h"

#include <gtest/gtest.h>

#include <new>

namespace {

TEST(DrawingMemory, IsSharedByAllDrawings) {
    const size_t part = DrawingMemory::Limit() / 2;
    DrawingMemory first;
    first.Take(part);
    {
        DrawingMemory second;
        second.Take(part - 1);
        EXPECT_THROW(first.Take(part), std::bad_alloc);
    }
    EXPECT_NO_THROW(first.Take(part - 1)) << "the second one has gone";
    EXPECT_THROW(first.Take(SIZE_MAX), std::bad_alloc);
    EXPECT_EQ(first.Taken(), 2 * part - 1);
}

}  // namespace
