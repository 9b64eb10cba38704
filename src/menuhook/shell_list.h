#pragma once

#include <string>
#include <vector>

#include "platform/result.h"

/// The job submitter beside this program, or Dravik when there is none.
std::string GetSubmitterPath();

/// Hands files and folders chosen in a file manager to the submitter: by a list of their full paths, one in a line.
/// Each call has a list of its own, since the submitter may still read the one before. Names that can't stand in it are
/// left out and told as a failure.
Status SubmitPaths(const std::vector<std::string>& paths, const std::string& submitter);
