#pragma once

#include <cstdint>

/// Microseconds that this thread has worked, without what is done once for all slices of a page.
uint32_t TimeOfWork();

/// Lasts as long as such a thing is done.
class DoneOnce {
public:
    DoneOnce() : m_start(TimeOfWork()) {}
    ~DoneOnce();
    DoneOnce(const DoneOnce&) = delete;
    DoneOnce& operator=(const DoneOnce&) = delete;

private:
    const uint32_t m_start;
};
