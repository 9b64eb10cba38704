#pragma once

#include <string>

#include "platform/result.h"
#include "records/job_tree.h"

// Text files that name one file or folder a line.

/// Appends the files, measured, up to the first empty line. Of a folder everything below it is taken. Fails when there
/// is none, and when the operator cancels; nothing is appended then.
Status ReadTextListing(const std::string& path, JobFileList& files);
/// One line for each enabled file, also when each of its pages has a row; fails for a part of the pages. Overlays and
/// all settings are left out.
Status WriteTextListing(const std::string& path, const JobFileList& files);
