/*
 * Picks one of the 17 shade patterns for a pen or fill and makes a device brush from it, solid
 * where no pattern applies.
 */
#include "drawing/pattern_brush.h"

bool CPatternBrush::GetPattern(const HalftonePattern*& pattern, int n) const {
    const auto patterns = BrushPatterns();
    const bool known = n >= 0 && n < static_cast<int>(patterns.size());
    pattern = &patterns[known ? static_cast<size_t>(n) : 0];
    return known;
}

bool CPatternBrush::Create(DeviceBrush& brush, int n, ColorRef colour, bool solid, bool useColour) const {
    if (solid) {
        brush = DeviceBrush::Solid(colour);
        return true;
    }
    if (!useColour) colour = kBlack;
    // The grey is cut to a whole number before scaling: pure red gives 76, then 76 * 16 / 255 = 4.
    if (n == -1 || (useColour && n == 0))
        n = static_cast<int>(0.587 * GreenOf(colour) + 0.299 * RedOf(colour) + 0.114 * BlueOf(colour)) * 16 / 255;
    const HalftonePattern* pattern = nullptr;
    const bool known = GetPattern(pattern, n);
    brush = known && n > 0 ? DeviceBrush::Pattern(*pattern, colour, kWhite) : DeviceBrush::Solid(colour);
    return known;
}
