#pragma once

#include "records/job_records.h"

// A crop is stored as a part of the sheet, but means a part of the drawing.

bool HasCrop(const _tagJobFileInfo& record);

/// The file's crop shows the part of the drawing that it showed in `before`, however that was moved, zoomed or turned
/// since. Of a drawing of another size it is the part that lies as far from the drawing's own upper left corner.
void CarryCrop(const _tagJobFileInfo& before, _tagJobFileInfo& file);
