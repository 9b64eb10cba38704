#pragma once

#include <string>
#include <vector>

#include "readers/hpgl/geometry.h"
#include "readers/hpgl/label_fonts.h"

/// A character that the drawing defines as strokes, in units of its cell.
struct HpglDownloadedCharacter {
    struct Point {
        HpglPoint at;
        bool penUp = false;       // a new stroke starts here
    };
    uint8_t code = 0;
    std::vector<Point> points;
};

/// What labels remember between instructions.
struct HpglLabelState {
    uint8_t terminator = 3;       // ETX
    bool printsTerminator = false;
    bool wide = false;            // texts in pairs of bytes
    bool symbolMode = false;
    std::string symbol;
    HpglPoint savedPen;           // where a carriage return leads; user units

    HpglFontDefinition fonts[2];  // standard and alternate
    int selectedFont = 0;
    /// What SI and SR set, and SD for the height: plot units, negative to turn or mirror; 0 = as the font is defined.
    HpglPoint size;
    HpglPoint direction{1, 0};    // run and rise
    int path = 0;                 // 0 right, 1 down, 2 left, 3 up
    bool linesUpwards = false;    // against the usual way
    int origin = 1;
    HpglPoint extraSpace;         // parts of a character and of a line
    double slant = 0;
    std::vector<HpglDownloadedCharacter> downloaded;
};
