#pragma once

#include <string>

/// What a file's own content says: false for a job ticket or package that is cut off, and for a list or options file
/// whose folder is still being filled.
bool IsWholeJobFile(const std::string& queueFolder, const std::string& path);

/// A drawing or a text of another job in its folder: no job of its own.
bool BelongsToTicket(const std::string& queueFolder, const std::string& path);
