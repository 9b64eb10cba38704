#pragma once

#include <string>

/// The kinds of job files that the editor opens and saves.
enum JobKind {
    kJobKindPfs = 3, kJobKindRoz = 5, kJobKindTicket = 6, kJobKindKestrin421 = 7, kJobKindKestrin425 = 8,
    kJobKindVexmoor = 9, kJobKindListing = 10, kJobKindSet = 11, kJobKindNone = 12
};

/// By the extension, in any case; kJobKindNone for others. An empty path leaves the kind as it was.
int JobKindOfPath(const std::string& path, int current);
/// Where Save writes a job of this kind: the path itself when its extension fits in any case, else with the kind's own
/// extension; the folder for kJobKindRoz. Empty for an empty path.
std::string JobFilePathForKind(const std::string& path, int kind);
