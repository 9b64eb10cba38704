#pragma once

#include <string>
#include <vector>

#include "platform/result.h"
#include "records/job_records.h"

// Each file of a job has its settings of colour in the job's colour set, in the section that its identifier names.

/// What the new section begins with.
struct ColorCopy {
    std::string from, to;
};

/// A copy of a file gets an identifier of its own, so that its colours can be set alone.
ColorCopy SeparateColors(_tagJobFileInfo& copy);
/// Copies sections within a colour set, or from one into another. Files without settings have none afterwards too.
Status CopyColors(const std::string& fromSet, const std::string& toSet, const std::vector<ColorCopy>& copies);
