#pragma once

#include <cstddef>

// Where the PDF library finds no memory, it leaves out what it was to draw, and tells nobody. So this program has its
// own functions for memory in the place of the system's: they note each lack.

/// From now on a lack ends the program: the threads share the memory, and the one that asked goes on with a single
/// thread. Only what not even that one could have, `most` bytes or more, is left out: damaged files ask for it.
void EndWithoutMemory(size_t most);
/// Whether there was a lack since the last call.
bool TakeLackOfMemory();
