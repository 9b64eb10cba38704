#include "jobs/file_sizes.h"

#include <cmath>

#include "core/utilities.h"
#include "platform/text.h"
#include "records/job_values.h"

namespace {

Sides SidesOf(const std::string& size) { return {GetSizeWidth(size), GetSizeHeight(size)}; }

}  // namespace

bool IsSame(Sides a, Sides b) {
    constexpr float kSameSize = 0.06f;
    return std::abs(a.width - b.width) < kSameSize && std::abs(a.height - b.height) < kSameSize;
}

bool IsSideways(const _tagJobFileInfo& record) {
    if (record.orientation == kJobOrientationPortrait) return DrawingOf(record).IsWide();
    if (record.orientation == kJobOrientationLandscape) return DrawingOf(record).IsHigh();
    const int rotation = DecodeRotationCode(record.rotation);
    return rotation == 90 || rotation == 270;
}

Sides PaperOf(const _tagJobFileInfo& record) { return SidesOf(ReadField(record.paperSize)); }

Sides SheetOf(const _tagJobFileInfo& record) {
    const Sides paper = PaperOf(record);
    const bool turns = record.orientation == kJobOrientationPortrait
                           ? paper.IsWide()
                           : record.orientation == kJobOrientationLandscape && paper.IsHigh();
    return turns ? paper.Turned() : paper;
}

bool SetPaper(_tagJobFileInfo& record, Sides paper) {
    constexpr float kLongest = 100'000;
    if (paper.IsEmpty() || paper.width > kLongest || paper.height > kLongest) return false;
    return WriteField(record.paperSize, FormatSheetSizeName(paper.width, paper.height));
}

Sides DrawingOf(const _tagJobFileInfo& record) { return SidesOf(ReadField(record.drawingSize)); }

Sides ImageOf(const _tagJobFileInfo& record) {
    const float zoom = GetZoomPercent(record.zoom, record.zoomFraction) / 100;
    const Sides drawing = DrawingOf(record), image{drawing.width * zoom, drawing.height * zoom};
    return IsSideways(record) ? image.Turned() : image;
}

bool FitsOn(Sides image, Sides sheet, float tolerance) {
    return image.width <= sheet.width + tolerance && image.height <= sheet.height + tolerance;
}
