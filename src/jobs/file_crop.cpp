#include "jobs/file_crop.h"

#include <utility>

#include "jobs/file_sizes.h"
#include "jobs/size_texts.h"
#include "records/job_values.h"

namespace {

/// How a drawing lies on its sheet, in the unit of crops: inches divided by the zoom.
struct Lie {
    float x = 0, y = 0;
    int quarters = 0;  // clockwise
    bool operator==(const Lie&) const = default;
};

Lie LieOf(const _tagJobFileInfo& record) {
    Lie lie;
    if (record.placement == kJobPlaceByOffset) lie = {record.shiftX, record.shiftY};
    const Sides image = ImageOf(record), sheet = SheetOf(record);
    GetAlignmentOffsets(image.width, image.height, sheet.width, sheet.height, record.placement, lie.x, lie.y);
    const float zoom = GetZoomPercent(record.zoom, record.zoomFraction) / 100;
    const int degrees = record.orientation == kJobOrientationByRotation ? DecodeRotationCode(record.rotation)
                        : IsSideways(record)                            ? 90
                                                                        : 0;
    return {lie.x / zoom, lie.y / zoom, (degrees / 90 % 4 + 4) % 4};
}

/// Clockwise with a drawing of that size, from whose corner the crop counts meanwhile.
void TurnCrop(_tagJobFileInfo& file, Sides drawing, int quarters) {
    for (; quarters > 0; --quarters) {
        file.cropY = std::exchange(file.cropX, drawing.height - file.cropY - file.cropHeight);
        std::swap(file.cropWidth, file.cropHeight);
        drawing = drawing.Turned();
    }
}

}  // namespace

bool HasCrop(const _tagJobFileInfo& record) { return record.cropWidth > 0 && record.cropHeight > 0; }

void CarryCrop(const _tagJobFileInfo& before, _tagJobFileInfo& file) {
    if (!HasCrop(before) || ImageOf(before).IsEmpty() || ImageOf(file).IsEmpty()) return;
    const Lie was = LieOf(before), is = LieOf(file);
    const Sides old = DrawingOf(before), drawing = DrawingOf(file);
    if (was == is && IsSame(old, drawing)) return;  // not even rounded anew
    file.cropX = before.cropX - was.x, file.cropY = before.cropY - was.y;
    file.cropWidth = before.cropWidth, file.cropHeight = before.cropHeight;
    TurnCrop(file, was.quarters % 2 != 0 ? old.Turned() : old, (4 - was.quarters) % 4);
    TurnCrop(file, drawing, is.quarters);
    file.cropX += is.x, file.cropY += is.y;
}
