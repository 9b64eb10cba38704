/*
 * Holds the built-in sheet sizes as one constant table and looks a sheet up by its size. Inches
 * and Millimeters convert into units of 1/400 inch at compile time, so the inch sizes come out
 * whole and the metric ones don't. StandardSheetSizeTable hands the table out as it stands, while
 * FindStandardSheetName walks it and compares sizes cut down to whole units.
 */
#include "records/sheet_sizes.h"

namespace {

constexpr double Inches(double length) { return length * 400; }
// An inch has 25.4 mm: 841 mm are 841 * 400 / 25.4, about 13244.09 units.
constexpr double Millimeters(double length) { return length * 400 / 25.4; }

// The order is not that of the ids: 12 to 18 stand at the end. The two inch columns are written
// out, as no single rule of rounding yields them: 594 mm are 23.386 in and stand as 23.38, 210 mm
// are 8.268 in and stand as 8.27. The last member, flag, is left to its default of 1.
constexpr StandardSheetSize kSheets[] = {
    {1, "ANSI-A ", kSheetAnsi, "ANSI-A 8.5 x 11 in", Inches(8.5), Inches(11), 8.5, 11, "A"},
    {2, "ANSI-B ", kSheetAnsi, "ANSI-B 11 x 17 in", Inches(11), Inches(17), 11, 17, "B"},
    {3, "ANSI-C ", kSheetAnsi, "ANSI-C 17 x 22 in", Inches(17), Inches(22), 17, 22, "C"},
    {4, "ANSI-D ", kSheetAnsi, "ANSI-D 22 x 34 in", Inches(22), Inches(34), 22, 34, "D"},
    {5, "ANSI-E ", kSheetAnsi, "ANSI-E 34 x 44 in", Inches(34), Inches(44), 34, 44, "E"},
    {6, "ARCH-A ", kSheetArch, "ARCH-A 9 x 12 in", Inches(9), Inches(12), 9, 12, "A+"},
    {7, "ARCH-B ", kSheetArch, "ARCH-B 12 x 18 in", Inches(12), Inches(18), 12, 18, "B+"},
    {8, "ARCH-C ", kSheetArch, "ARCH-C 18 x 24 in", Inches(18), Inches(24), 18, 24, "C+"},
    {9, "ARCH-D ", kSheetArch, "ARCH-D 24 x 36 in", Inches(24), Inches(36), 24, 36, "D+"},
    {10, "ARCH-E ", kSheetArch, "ARCH-E 36 x 48 in", Inches(36), Inches(48), 36, 48, "E+"},
    {11, "ARCH-F ", kSheetArch, "ARCH-F 30 x 42 in", Inches(30), Inches(42), 30, 42, "30inch"},
    {19, "A0 ", kSheetIsoA, "A0 841 x 1189 mm", Millimeters(841), Millimeters(1189), 33.11, 46.81, "A0"},
    {20, "A1 ", kSheetIsoA, "A1 594 x 841 mm", Millimeters(594), Millimeters(841), 23.38, 33.11, "A1"},
    {21, "A2 ", kSheetIsoA, "A2 420 x 594 mm", Millimeters(420), Millimeters(594), 16.53, 23.38, "A2"},
    {22, "A3 ", kSheetIsoA, "A3 297 x 420 mm", Millimeters(297), Millimeters(420), 11.69, 16.53, "A3"},
    {23, "A4 ", kSheetIsoA, "A4 210 x 297 mm", Millimeters(210), Millimeters(297), 8.27, 11.69, "A4"},
    {24, "A5 ", kSheetIsoA, "A5 148 x 210 mm", Millimeters(148), Millimeters(210), 5.82, 8.27, ""},
    {25, "A6 ", kSheetIsoA, "A6 105 x 148 mm", Millimeters(105), Millimeters(148), 4.13, 5.82, ""},
    {26, "B1 ", kSheetIsoB, "ISO-B1 707 x 1000 mm", Millimeters(707), Millimeters(1000), 27.83, 39.37, "707mm"},
    {27, "B2 ", kSheetIsoB, "ISO-B2 500 x 707 mm", Millimeters(500), Millimeters(707), 19.68, 27.83, ""},
    {28, "B3 ", kSheetIsoB, "ISO-B3 353 x 500 mm", Millimeters(353), Millimeters(500), 13.89, 19.68, ""},
    {29, "B4 ", kSheetIsoB, "ISO-B4 250 x 353 mm", Millimeters(250), Millimeters(353), 9.84, 13.89, ""},
    {30, "C3 ", kSheetIsoC, "C3 324 x 458 mm", Millimeters(324), Millimeters(458), 12.76, 18.03, ""},
    {31, "C4 ", kSheetIsoC, "C4 229 x 324 mm", Millimeters(229), Millimeters(324), 9.01, 12.76, ""},
    {32, "C5 ", kSheetIsoC, "C5 162 x 229 mm", Millimeters(162), Millimeters(229), 6.38, 9.01, ""},
    {33, "C6 ", kSheetIsoC, "C6 114 x 162 mm", Millimeters(114), Millimeters(162), 4.48, 6.38, ""},
    {12, "SUPER-B ", kSheetCustom, "SUPER-B 13 x 19 in", Inches(13), Inches(19), 13, 19, ""},
    {13, "LEGAL-1 ", kSheetCustom, "LEGAL-1 8.5 x 13 in", Inches(8.5), Inches(13), 8.5, 13, ""},
    {14, "LEGAL-2 ", kSheetCustom, "LEGAL-2 8.5 x 14 in", Inches(8.5), Inches(14), 8.5, 14, ""},
    {15, "PHOTO-3x5 ", kSheetCustom, "PHOTO-3x5 3 x 5 in", Inches(3), Inches(5), 3, 5, ""},
    {16, "PHOTO-4x6 ", kSheetCustom, "PHOTO-4x6 4 x 6 in", Inches(4), Inches(6), 4, 6, ""},
    {17, "PHOTO-5x7 ", kSheetCustom, "PHOTO-5x7 5 x 7 in", Inches(5), Inches(7), 5, 7, ""},
    {18, "PHOTO-8x10 ", kSheetCustom, "PHOTO-8x10 8 x 10 in", Inches(8), Inches(10), 8, 10, ""},
};
// A row added or dropped stops the build here until the number is changed, too.
static_assert(std::size(kSheets) == 33);

}  // namespace

// The span points into static memory and stays valid for the whole run.
std::span<const StandardSheetSize> StandardSheetSizeTable() {
    return kSheets;
}

// Sizes are cut, not rounded: the 148 mm of A5 are 2330.7 units and match 2330, not 2331. Both
// sides must match exactly, without kSheetTolerance.
std::string FindStandardSheetName(int width, int height) {
    for (const StandardSheetSize& sheet : kSheets)
        if (static_cast<int>(sheet.width) == width && static_cast<int>(sheet.height) == height) return sheet.longName;
    return {};
}
