#pragma once

#include "drawing/engine/age_types.h"
#include "platform/gdi/geometry.h"
#include "records/job_records.h"

// Sizes and places on a sheet.

/// Inches.
struct SheetSize {
    float width = 0, height = 0;
    SheetSize Turned() const { return {height, width}; }
};

/// A mirror image (left to right) where asked, then quarter turns clockwise.
struct PictureTurn {
    bool mirrored = false;
    int quarters = 0;  // 0 to 3

    bool SwapsSides() const { return quarters % 2 != 0; }
    bool operator==(const PictureTurn&) const = default;
    PictureTurn Then(const PictureTurn& next) const;
    /// Where a part of a picture of that size comes to, and the other way.
    IntRect Apply(IntRect part, IntSize picture) const;
    IntRect Undo(IntRect part, IntSize picture) const;
};
/// What brings a picture with this TIFF orientation upright.
PictureTurn TurnOfOrientation(int orientation);

/// 0 to 270 degrees clockwise, from the degrees or code of a record.
int NormalizeRotation(int rotation);
/// The sheet upright or across, as the record says.
SheetSize OrientSize(SheetSize sheet, uint8_t orientation);
/// A picture's rotation on such a sheet; pictures that are not fitted to the sheet keep theirs.
int AutoRotation(SheetSize picture, int rotation, uint8_t orientation);
/// From the sheet's upper left corner to the picture's, inches. Stamps: see KeepStampWhole.
SheetSize ComputeAnchorOffset(const _tagJobFileInfo& record, SheetSize picture, SheetSize sheet);
/// A stamp is placed before its text is known, which may be longer than `placed` and reach over the edge. Then the
/// stamp moves as far as it takes to print it whole. One that was placed over the edge stays: where a drawing is
/// divided into sheets, the next sheet goes on with it.
SheetSize KeepStampWhole(SheetSize offset, SheetSize picture, SheetSize placed, SheetSize sheet);

/// The place of a picture of that size on a sheet; pixels.
IntRect PlacePicture(SheetSize picture, SheetSize offset, double dpi);

/// Where an edge of a crop falls. Its size was stored in few digits: just below a pixel's border means that border.
int CropPixel(double pixels);

/// What the margins and the crop of a file leave of its sheet.
struct PrintArea {
    AgeRect page;             // nothing is printed outside
    AgeRect cutOut;           // made white in the file's own picture; empty for none
};
/// The crop lies in the zoomed drawing.
PrintArea ComputePrintRect(const _tagJobFileInfo& record, SheetSize sheet, int dpi, double zoom,
                           const AgeRect& whole);
