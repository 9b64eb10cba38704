#pragma once

#include "records/job_records.h"

// Zooms that are computed from the sheet. Files without a size stay as they are.

/// Shifted onto its sheet, as far as that has room. Borders and trimmed edges had moved it.
void KeepOnSheet(_tagJobFileInfo& record);
/// The drawing as large as its sheet allows.
void FitToPage(_tagJobFileInfo& record);
/// The same on this sheet; the drawing is turned to lie as the sheet does.
void FitToSheet(_tagJobFileInfo& record, float width, float height);
/// On the largest sheet of the drawing's shape that can be cut from a roll of this width.
void FitToRoll(_tagJobFileInfo& record, float rollWidth);
