#pragma once

#include <cstdint>

/// Microseconds that this thread has worked, without what is done once for all slices of a page.
uint32_t TimeOfWork();

/// While a DoneOnce lives, its thread's time doesn't count for TimeOfWork: put one around work that serves all slices.
class DoneOnce {
public:
    DoneOnce() : m_start(TimeOfWork()) {}
    ~DoneOnce();
    DoneOnce(const DoneOnce&) = delete;
    DoneOnce& operator=(const DoneOnce&) = delete;

private:
    const uint32_t m_start;
};
