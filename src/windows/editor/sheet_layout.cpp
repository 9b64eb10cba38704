#include "windows/editor/sheet_layout.h"

#include <algorithm>

#include "jobs/file_sizes.h"
#include "platform/text.h"
#include "records/job_values.h"
#include "render/convert/sheet_geometry.h"

namespace {

bool SetSheet(_tagJobFileInfo& record, Sides paper) {
    return SetPaper(record, paper) &&
           WriteField(record.paperSize, Format("%.2fx%.2f", double{paper.width}, double{paper.height}));
}

bool HasCrop(const _tagJobFileInfo& record) { return record.cropWidth > 0 && record.cropHeight > 0; }

/// A sheet has a single crop, which would hide what comes beside the file.
bool CanShareSheet(const _tagJobFileInfo& record) {
    return !PaperOf(record).IsEmpty() && !ImageOf(record).IsEmpty() && !HasCrop(record);
}

/// From the corner of a sheet to the record's drawing.
SheetSize PlaceOn(const _tagJobFileInfo& record, Sides sheet) {
    const Sides image = ImageOf(record);
    return ComputeAnchorOffset(record, {image.width, image.height}, {sheet.width, sheet.height});
}

void Shift(_tagJobFileInfo& record, float x, float y) {
    record.placement = kJobPlaceByOffset;
    record.shiftX = x;
    record.shiftY = y;
}

/// What follows from the sheet becomes the file's own, so that it stays when the sheet changes.
void FixPlaces(CJobFileDef& file) {
    _tagJobFileInfo& record = *file.record;
    const Sides stored = PaperOf(record);
    const SheetSize oriented = OrientSize({stored.width, stored.height}, record.orientation);
    const Sides sheet{oriented.width, oriented.height};
    if (sheet.width != stored.width) SetSheet(record, sheet);
    const auto fix = [&sheet](_tagJobFileInfo& layer) {
        const Sides drawing = DrawingOf(layer);
        layer.rotation = static_cast<int16_t>(
            AutoRotation({drawing.width, drawing.height}, NormalizeRotation(layer.rotation), layer.orientation));
        layer.orientation = kJobOrientationByRotation;
        const SheetSize place = PlaceOn(layer, sheet);
        Shift(layer, place.width, place.height);
    };
    fix(record);
    for (const auto& overlay : file.overlays) fix(*overlay->record);
}

/// Everything on the sheet goes along, the crop too.
void MoveTo(CJobFileDef& file, float x, float y, float factor = 1) {
    _tagJobFileInfo& record = *file.record;
    const float oldX = record.shiftX, oldY = record.shiftY;
    const float oldZoom = GetZoomPercent(record.zoom, record.zoomFraction) / 100, zoom = oldZoom * factor;
    if (HasCrop(record) && oldZoom > 0) {
        record.cropX += x / zoom - oldX / oldZoom;
        record.cropY += y / zoom - oldY / oldZoom;
    }
    const auto move = [&](_tagJobFileInfo& layer) {
        Shift(layer, x + (layer.shiftX - oldX) * factor, y + (layer.shiftY - oldY) * factor);
        if (factor != 1)
            SplitZoomPercent(GetZoomPercent(layer.zoom, layer.zoomFraction) * factor, layer.zoom, layer.zoomFraction);
    };
    for (const auto& overlay : file.overlays) move(*overlay->record);
    move(record);
}

/// The file and its overlays once more, to lie on the same sheet.
JobFileList CopyOnSheet(const CJobFileDef& file, float x, float y) {
    CJobFileDef copy(file);
    MoveTo(copy, x, y);
    JobFileList layers = std::move(copy.overlays);
    copy.overlays.clear();
    copy.record->enabled = 1;  // printed whenever its sheet is
    layers.insert(layers.begin(), std::make_unique<CJobFileDef>(std::move(copy)));
    return layers;
}

JobFileList CopyBeside(const CJobFileDef& file, SecondPlace place, float distance) {
    const float x = file.record->shiftX, y = file.record->shiftY;
    return place == SecondPlace::Right ? CopyOnSheet(file, x + distance, y) : CopyOnSheet(file, x, y + distance);
}

float Sides::* Along(SecondPlace place) { return place == SecondPlace::Right ? &Sides::width : &Sides::height; }

void Center(CJobFileDef& file, float left, float width, float height) {
    const Sides image = ImageOf(*file.record);
    MoveTo(file, left + (width - image.width) / 2, (height - image.height) / 2);
}

}  // namespace

JobFileList DoubleUp(CJobFileDef& file, SecondPlace place, float margin) {
    if (!CanShareSheet(*file.record)) return {};
    FixPlaces(file);
    Sides sheet = PaperOf(*file.record);
    float& side = sheet.*Along(place);
    const float distance = side + margin;
    side += distance;
    if (!SetSheet(*file.record, sheet)) return {};
    return CopyBeside(file, place, distance);
}

JobFileList DoubleUpAtHalf(CJobFileDef& file, SecondPlace place, float margin, bool withPaper) {
    constexpr float kHalf = 50;  // percent
    _tagJobFileInfo& record = *file.record;
    if (!CanShareSheet(record)) return {};
    _tagJobFileInfo placed = record;
    FixPlaces(file);
    const float factor = kHalf / GetZoomPercent(record.zoom, record.zoomFraction);
    placed.rotation = record.rotation;
    SplitZoomPercent(kHalf, placed.zoom, placed.zoomFraction);

    Sides half = PaperOf(record);
    float& side = half.*Along(place);
    if (withPaper) {
        Sides sheet = half = ImageOf(placed);
        sheet.*Along(place) += side + margin;
        if (!SetSheet(record, sheet)) return {};
        placed.shiftX /= 2;
        placed.shiftY /= 2;
    } else {
        side /= 2;
    }
    const SheetSize corner = PlaceOn(placed, half);
    MoveTo(file, corner.width, corner.height, factor);
    return CopyBeside(file, place, side + margin);
}

bool Nest(CJobFileDef& first, CJobFileDef& second, float margin, bool withPaper) {
    if (!CanShareSheet(*first.record) || !CanShareSheet(*second.record)) return false;
    if ((first.record->negative != 0) != (second.record->negative != 0)) return false;
    FixPlaces(first);
    FixPlaces(second);
    const Sides sheet = PaperOf(*first.record), other = PaperOf(*second.record);
    const float left = withPaper ? sheet.width : sheet.width / 2, right = withPaper ? other.width : left;
    const float height = withPaper ? std::max(sheet.height, other.height) : sheet.height;
    if (withPaper && !SetSheet(*first.record, {left + margin + right, height})) return false;
    Center(first, 0, left, height);
    Center(second, left + margin, right, height);
    first.record->copies = std::max(first.record->copies, second.record->copies);
    return true;
}

bool Overlap(const _tagJobFileInfo& first, const _tagJobFileInfo& second) {
    constexpr float kTouching = 0.01f;
    const Sides a = ImageOf(first), b = ImageOf(second);
    return first.shiftX + a.width > second.shiftX + kTouching && second.shiftX + b.width > first.shiftX + kTouching &&
           first.shiftY + a.height > second.shiftY + kTouching && second.shiftY + b.height > first.shiftY + kTouching;
}

JobFileList Panel(CJobFileDef file, int columns, int rows) {
    constexpr float kReserve = 0.5f;
    const Sides image = ImageOf(*file.record);
    if (image.IsEmpty()) return {};
    FixPlaces(file);
    if (!SetPaper(*file.record, {image.width / static_cast<float>(columns) + kReserve,
                                 image.height / static_cast<float>(rows) + kReserve}))
        return {};
    const Sides part = PaperOf(*file.record);  // as rounded: nothing is lost between two sheets
    file.record->pagesExpanded = 1;
    JobFileList parts;
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) {
            auto made = std::make_unique<CJobFileDef>(file);
            MoveTo(*made, -part.width * static_cast<float>(column), -part.height * static_cast<float>(row));
            // The margins of the drawing are not those of its parts.
            _tagJobFileInfo& record = *made->record;
            if (column > 0) record.marginLeft = 0;
            if (column < columns - 1) record.marginRight = 0;
            if (row > 0) record.marginTop = 0;
            if (row < rows - 1) record.marginBottom = 0;
            parts.push_back(std::move(made));
        }
    return parts;
}

bool TrimTo(CJobFileDef& file, std::span<const std::optional<SheetRect>> parts) {
    FixPlaces(file);
    std::optional<SheetRect> sheet;
    for (size_t i = 0; i < parts.size(); ++i) {
        if (!parts[i]) continue;
        const _tagJobFileInfo& layer = i == 0 ? *file.record : *file.overlays[i - 1]->record;
        const float x = layer.shiftX - file.record->shiftX, y = layer.shiftY - file.record->shiftY;
        const SheetRect part{x + parts[i]->left, y + parts[i]->top, x + parts[i]->right, y + parts[i]->bottom};
        if (!sheet) sheet = part;
        sheet = {std::min(sheet->left, part.left), std::min(sheet->top, part.top), std::max(sheet->right, part.right),
                 std::max(sheet->bottom, part.bottom)};
    }
    if (!sheet || !SetPaper(*file.record, {sheet->Width(), sheet->Height()})) return false;
    MoveTo(file, -sheet->left, -sheet->top);
    return true;
}
