#pragma once

#include <span>
#include <string>

enum SheetCategory { kSheetAnsi = 1, kSheetArch, kSheetIsoA, kSheetIsoB, kSheetIsoC, kSheetCustom };

struct StandardSheetSize {
    int id;
    const char* shortName;  // with a closing blank
    SheetCategory category;
    const char* longName;   // as shown
    double width, height;   // 1/400 inch, portrait; metric sizes are not whole numbers
    double widthInches, heightInches;  // as lists show them
    const char* code;       // may be empty
    int flag = 1;
};

/// Inches: half a millimetre. Sizes in files and lists are rounded, and those of scans never quite fit.
constexpr float kSheetTolerance = 0.5f / 25.4f;
constexpr bool FitsOn(float length, float side) { return length <= side + kSheetTolerance; }
constexpr bool IsSameLength(float length, float side) { return FitsOn(length, side) && FitsOn(side, length); }

/// The 33 built-in sheet sizes in the order of all lists.
std::span<const StandardSheetSize> StandardSheetSizeTable();

/// The long name of the sheet with this size in whole 1/400 inches; empty when there is none. Turned sizes don't match.
std::string FindStandardSheetName(int width, int height);
