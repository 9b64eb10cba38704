#pragma once

/// Settings that have to exist get their first values; present ones stay.
void WriteFirstSettings();

/// Deletes what conversions and work orders left in the program's own temporary folder a week ago or earlier. Links are not
/// followed. Only for the first instance: others may be using theirs.
void CleanTemporaryFiles();
