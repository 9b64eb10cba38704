#pragma once

#include <string>

class Stream;

// Damaged pages are drawn as far as they can be read. The library's first message about damage is kept, for each
// drawing thread by itself.

/// Begins to keep the library's messages about damage; its other messages are dropped.
void WatchDamage();
/// The first damage that this thread met since its last call; empty: none that would show on the page.
std::string TakeDamage();
/// False when a Flate stream doesn't match its checksum. The library ignores that checksum, so the stream is unpacked
/// once more here.
bool IsUnchanged(Stream& stream);
