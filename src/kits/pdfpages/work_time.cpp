/*
 * Reads the thread's CPU clock in microseconds, minus what each ended DoneOnce has added to the
 * thread's t_once.
 */
#include "kits/pdfpages/work_time.h"

#include <ctime>

namespace {

thread_local uint32_t t_once = 0;

}  // namespace

uint32_t TimeOfWork() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<uint32_t>(time.tv_sec * 1'000'000 + time.tv_nsec / 1000) - t_once;
}

DoneOnce::~DoneOnce() { t_once += TimeOfWork() - m_start; }
