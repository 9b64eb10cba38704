#pragma once

#include <optional>
#include <string>

#include "platform/gdi/geometry.h"
#include "records/job_tree.h"

enum class MarginCommand { Left = 43, Top = 44, Right = 45, Bottom = 46, Clear = 48 };

/// Inches.
struct SheetRect {
    float left = 0, top = 0, right = 0, bottom = 0;
    float Width() const { return right - left; }
    float Height() const { return bottom - top; }
    bool operator==(const SheetRect&) const = default;
};

/// Red lines on the sheet: how far each lies from its own edge, in inches.
struct SheetMargins {
    std::optional<float> left, top, right, bottom;
    bool operator==(const SheetMargins&) const = default;
};

/// Margins from the distances on the four sides; 0 is no margin, nor is what damaged jobs hold below it.
inline SheetMargins MakeMargins(const SheetRect& sides) {
    const auto margin = [](float side) { return side > 0 ? std::optional(side) : std::nullopt; };
    return {margin(sides.left), margin(sides.top), margin(sides.right), margin(sides.bottom)};
}

/// Everything that shows one file the same way again. The image transform keeps it up to date.
struct CImageCommandState {
    static constexpr int kFreePlacement = -1;

    std::string path;
    std::string penSetPath;
    int fileType = 0;
    int rotation = 0;              // 0, 90, 180, 270 clockwise
    bool mirrored = false;
    bool negative = false;
    bool antialias = false;
    bool colour = false;
    bool hairline = false;
    bool gamutCheck = false;
    float imageZoom = 1;           // 1 prints the file in its own size
    float paperWidth = 0, paperHeight = 0;
    uint8_t sheetChoice = kJobSheetNotSaid;  // whose that paper is
    float offsetX = 0, offsetY = 0;  // from the paper's upper left corner to the image's
    int anchor = 0;                // 0 to 9 as JobPlacement, else kFreePlacement
    bool cropActive = false;
    bool cropOption = false;       // the inside of the crop is removed, not kept
    SheetRect crop;                // as in the job record: inches on the paper divided by the zoom
    SheetMargins margins;
    bool autoOrientation = false;  // the paper follows the drawing
    int orientationCode = 0;       // then -4 portrait or -5 landscape
    bool current = false;          // the layer the operator works on
    int commandCode = 0;           // in snapshots: the command before it
    IntPoint scrollPosition;       // in snapshots
    CJobFileDef* fileNode = nullptr;  // stays the caller's

    bool operator==(const CImageCommandState&) const = default;
};

/// Gives the state what differs between two others in how a file prints; all else of it stays.
void TakeChanges(CImageCommandState& state, const CImageCommandState& before, const CImageCommandState& after);
