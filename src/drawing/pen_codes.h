#pragma once

#include <span>
#include <string>

// The codes of a pen entry as words, as the pen-set editors show them. Names match exactly, case included.

struct GreyLevel {
    const char* name;   // stored as the pen's pattern name
    const char* label;  // on the pattern page
};
/// From black to white.
std::span<const GreyLevel, 17> GreyLevels();
/// Empty outside 0 to 16.
std::string GreyLevelName(int index);
/// 0 for an unknown name.
int GreyIndexFromName(const std::string& name);

std::string LineStyleName(int code);
std::string EndCapName(int code);
std::string EffectName(int code);
std::string JoinName(int code);
int LineStyleFromName(const std::string& name);
int EndCapFromName(const std::string& name);
int EffectFromName(const std::string& name);
int JoinFromName(const std::string& name);

struct WidthUnit {
    int unit;             // LengthUnit
    const char* menu;     // null: can't be chosen, only be met in a file
    const char* heading;  // of the grid's width column
    const char* text;     // after a width on the pen page
    double step;          // one pixel at 400 per inch
};
/// Millimetres for an unknown unit.
const WidthUnit& FindWidthUnit(int unit);
std::span<const WidthUnit> WidthUnits();
