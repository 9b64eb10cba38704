#pragma once

#include <string>

#include "records/job_records.h"

// New files name the site's default pen set. That is nobody's choice, wherever a copy of it has come to lie.

/// Neither none nor the default pens. A set that is missing counts unless it is called like the default one.
bool IsChosenPenSet(const std::string& path);
/// Whether the file would come out otherwise without its pen set: pictures and PDF files have no pens. Also for a set
/// that can't be read.
bool DoPensMatter(const _tagJobFileInfo& record);

/// For a copy of the job that goes elsewhere: default pens that don't matter stay behind.
void LeaveDefaultPens(_tagJobFileInfo& copy);
