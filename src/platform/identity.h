#pragma once

#include <string>

std::string GetCurrentUserName();
/// At most 15 characters.
std::string GetComputerNameString();
/// Lower case, without braces.
std::string NewUuid();
/// Letters and digits from the system's random source.
std::string RandomName(int length);
