#pragma once

#include "records/job_records.h"

/// A new record with what is not drawn into a sheet: which file it is, its paper, and what the printer does with it.
/// Whatever a row can hold beside that alters the drawing.
_tagJobFileInfo WithoutDrawing(const _tagJobFileInfo& record);

/// The record of a sheet that was made: everything else has been applied to it.
void DescribeAsSheet(_tagJobFileInfo& record, int fileType);
