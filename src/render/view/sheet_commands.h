#pragma once

#include <optional>

#include "render/view/graphics_pipeline.h"

/// What the menus of the embedded viewer and of the thumbnails do to a sheet.
enum SheetCommand {
    kSheetRotateLeft = 20003, kSheetRotateRight, kSheetRotatePaper, kSheetRotateImageLeft, kSheetRotateImageRight,
    kSheetTopLeft, kSheetTop, kSheetTopRight, kSheetLeft, kSheetCenter, kSheetRight, kSheetBottomLeft, kSheetBottom,
    kSheetBottomRight, kSheetTitleBlock,
    kThumbnailZoom, kThumbnailSelectAll, kThumbnailClearAll,
    kSheetAddRight = 20022, kSheetRemoveRight, kSheetAddBottom, kSheetRemoveBottom, kSheetAddLeft, kSheetRemoveLeft,
    kSheetAddTop, kSheetRemoveTop,
    kSheetTrim, kSheetTrimScan, kSheetMargins, kSheetDrag, kSheetZoom, kSheetCropSet, kSheetCropClear, kSheetBorders
};

/// Gives all layers another paper. A drawing that lay on the old one beyond the edge of a smaller one moves onto it.
void ChangeSheetSize(CAVGraphicsPipeline& pipeline, SheetSize size, JobSheetChoice choice);

/// Changes the paper of all layers when the command does so, and gives what has then to be dispatched. The sides, in
/// inches, belong to three commands: the margins, the borders to be added, and the part of the file's image that the
/// trimmed sheet shows.
CEventInfo PrepareSheetCommand(CAVGraphicsPipeline& pipeline, int command, const SheetRect& sides = {});

/// The part of the file's image that has ink, in inches from its upper left corner as it is turned and zoomed. Nothing
/// for an empty page, a file that can't be read, and when it is stopped. Reads the file anew, on any thread.
std::optional<SheetRect> FindPrintableArea(CImageCommandState file, const _tagJobSettings* settings, bool noiseFilter,
                                           const std::function<bool()>& isStopped = {});
