#pragma once

#include "drawing/halftones.h"
#include "platform/gdi/pens.h"

/// The 17 shade patterns with which pens and fills are shown as a monochrome plot shows them.
class CPatternBrush {
public:
    /// True with the pattern n, false with the first one when there is no such pattern.
    bool GetPattern(const HalftonePattern*& pattern, int n) const;
    /// Pattern n screens the colour (or black) on white; 0 is solid. -1, and 0 with a colour, take the pattern from the
    /// colour's grey. False when there is no such pattern: the brush is then solid.
    bool Create(DeviceBrush& brush, int n, ColorRef colour, bool solid, bool useColour) const;
};
