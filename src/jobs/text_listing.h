#pragma once

#include <string>

#include "platform/result.h"
#include "records/job_tree.h"

// Text files that name one file or folder a line.

/// Appends the files, measured. Of a folder everything below it is taken; behind an empty line what names no drawing is
/// a note, and so is the folder of drawings listed before. Fails when there is no file or the first line is empty, and
/// when the operator cancels; nothing is appended then.
Status ReadTextListing(const std::string& path, JobFileList& files);
/// One line for each enabled file, also when each of its pages has a row; fails for a part of the pages. Overlays and
/// all settings are left out.
Status WriteTextListing(const std::string& path, const JobFileList& files);
