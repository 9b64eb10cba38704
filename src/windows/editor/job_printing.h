#pragma once

#include <functional>

#include "platform/result.h"
#include "records/job_tree.h"

class DeviceContext;

/// Draws the sheet of a file with its overlays as the dispatcher makes it, as large as it fits on the page of a printer
/// or preview, turned when the page lies the other way. On any thread.
Status PrintJobFile(const CJobFileDef& file, const _tagJobSettings& settings, int page, int pageCount,
                    DeviceContext& printer, std::function<bool()> cancelled = {});
