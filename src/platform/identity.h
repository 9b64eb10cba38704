#pragma once

#include <string>

std::string GetCurrentUserName();
/// At most 15 characters.
std::string GetComputerNameString();
/// Lower case, without braces.
std::string NewUuid();
/// Letters and digits from the system's random source.
std::string RandomName(int length);

/// From the start of the machine to its end.
std::string MachineRun();
/// One word, another for each call: this run of the program among those of all stations.
std::string ThisRun();
/// Whether that program still runs here; nobody can tell of other machines.
bool IsRunning(const std::string& run);
