#pragma once

#include <cstddef>

/// What a loaded drawing takes of the memory that all drawings of the process share: half of the machine's.
class DrawingMemory {
public:
    DrawingMemory() = default;
    ~DrawingMemory() { GiveBack(); }
    DrawingMemory(const DrawingMemory&) = delete;
    DrawingMemory& operator=(const DrawingMemory&) = delete;

    /// Throws std::bad_alloc when the others leave too little.
    void Take(size_t bytes);
    void GiveBack();
    size_t Taken() const { return m_taken; }

    static size_t Limit();

private:
    size_t m_taken = 0;
};
