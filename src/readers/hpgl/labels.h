#pragma once

#include "readers/hpgl/context.h"

/// Remembers the pen as the start of the line that labels return to.
inline void SavePenPosition(HpglContext& context) { context.labels.savedPen = context.pen; }
inline void RestorePenPosition(HpglContext& context) { context.pen = context.labels.savedPen; }

/// The symbol of SM, centred on the pen. Called at every point while symbol mode is on.
void DrawSymbolAtPen(HpglContext& context);
