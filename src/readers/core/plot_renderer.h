#pragma once

#include "readers/core/vector_file.h"

/// Draws a page of a display list into a target, by the rules of the pen set. The display list isn't changed, so several
/// threads may render it at once.
void RenderPlotPage(const _tagPlotPage& page, const _tagRenderParams& params, MDC& target);
