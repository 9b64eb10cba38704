#pragma once

#include <string>

#include "platform/result.h"

// Passwords at rest. Callers hold clear text; what is stored carries a mark and is sealed with a key file of the site
// folder. Text without the mark is an old plain value and is read as it stands.

/// An empty text stays empty.
Result<std::string> SealSecret(const std::string& clear);
/// Fails when the key is missing or not the one that sealed it: the password has to be entered again.
Result<std::string> OpenSecret(const std::string& stored);
bool IsSealed(const std::string& stored);

/// A salted hash for passwords that are only compared, never shown again. The case of letters does not count.
Result<std::string> HashPassword(const std::string& clear);
/// Knows the plain texts of old files too.
bool PasswordFits(const std::string& stored, const std::string& entered);
