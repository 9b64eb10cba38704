#pragma once

#include <string>
#include <vector>

/// A block of text that is printed on a sheet, and where it starts out there. Lines may hold tokens (see
/// stamp_tokens.h) and barcodes: "<Barcode:Code39 A-101>". Angles are tenths of a degree, counter-clockwise.
struct CStampState {
    enum RotationMode { kCharacters = 1, kBaseline = 2 };  // all others are kBaseline

    std::vector<std::string> m_Lines;
    bool m_bItalic = false;
    int m_nFontSize = 0;                  // the height of a line: 96 are an inch
    int m_nWeight = 0;                    // 400 normal, 700 bold, 0 as the font is
    int m_nCharRotation = 0;              // of the whole text
    int m_nBaselineRotation = 0;          // of the line on which upright characters stand
    int m_nPattern = 0;                   // 0 grey, 1 black, 2 to 17 ever lighter patterns
    float m_fCharSpacing = 0;             // 1 = normal
    float m_fLineSpacing = 0;
    float m_fOffsetX = 0, m_fOffsetY = 0; // from the anchor, millimetres
    int m_nRotationMode = 0;
    int m_nAnchor = 0;                    // 0 to 8: by rows from the top left
    std::string m_strFaceName;

    bool operator==(const CStampState&) const = default;
};
