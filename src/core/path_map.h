#pragma once

/// Takes the site's table of old path prefixes over: the texts of the machine's key "Software\Dravik\PathMap", each
/// named by a prefix of stored paths ("X:\plots", "\\server\share") and holding the folder of this machine. To be
/// called once at the start of a program.
void LoadPathMap();
