#pragma once

/// Coordinates of drawings are in plot units.
constexpr int kPlotUnitsPerInch = 1016;
constexpr int kPlotUnitsPerMillimetre = 40;
/// Dots per inch at which readers and renderers measure drawings.
constexpr int kInternalResolution = 400;

enum LengthUnit { kUnitInch = 0, kUnitMillimetre = 1, kUnitTenthMillimetre = 2, kUnitPixel = 3 };

/// What a length in the first unit is multiplied by to get it in the second; 0 for an unknown unit. Millimetres to
/// inches is the rounded 0.0394 with which stored pen sets were converted.
double GetUnitFactor(int fromUnit, int toUnit);
