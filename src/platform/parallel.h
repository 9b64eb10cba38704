#pragma once

#include <functional>

/// Runs the work on so many threads at once, this one among them, and waits for all. While others of the process do so
/// too, and where the system gives fewer, fewer do it: the work has to share itself out. What one of them throws comes
/// here.
void RunOnThreads(int threads, const std::function<void()>& work);

/// Calls `part` for 0 to count - 1, in any order, on all processors that are free.
void ForEachOnThreads(int count, const std::function<void(int)>& part);
