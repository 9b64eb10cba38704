#pragma once

#include "dispatch/dispatch_info.h"

/// Whether the printer gets the file as it is: because the operator wants it so, or because the controllers of PageWide
/// printers draw such files themselves. Only when the row asks for nothing that has to be drawn into it.
bool PassesThrough(const CDispatchInfo& item, const CJobFileDef& file);
/// On a sheet of the drawing's size, but for the rounding to sizes of papers.
bool IsDrawingsOwnSize(const _tagJobFileInfo& record);
