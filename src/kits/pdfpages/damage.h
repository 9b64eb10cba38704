#pragma once

#include <string>

class Stream;

// Damaged pages are drawn as far as they can be read. What the library says about it is kept, for the thread that
// draws.

/// From now on; all else that the library reports is dropped.
void WatchDamage();
/// What was wrong since the last call of this thread; empty: nothing that shows.
std::string TakeDamage();
/// Reads the compressed bytes once more for their checksum, which the library passes over: false when they were
/// changed.
bool IsUnchanged(Stream& stream);
