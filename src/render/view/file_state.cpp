#include "render/view/file_state.h"

#include <cmath>

#include "platform/paths.h"
#include "platform/text.h"
#include "records/job_values.h"

namespace {

SheetSize ReadSize(std::span<const char> field) {
    const std::string text = ReadField(field);
    return {GetSizeWidth(text), GetSizeHeight(text)};
}
std::string SizeText(SheetSize size) { return Format("%.2fx%.2f", double{size.width}, double{size.height}); }

/// A drawing's side just below a whole inch counts as that inch.
float Rounded(float side) { return std::ceil(side) - side <= 0.05f ? std::ceil(side) : side; }

}  // namespace

CImageCommandState StateOfFile(CJobFileDef& file, const _tagJobFileInfo& jobFile) {
    const _tagJobFileInfo& record = *file.record;
    CImageCommandState state;
    state.path = JoinPath({ReadField(record.folder), ReadField(record.name)});
    state.penSetPath = ReadField(record.penSet);
    state.fileType = record.fileType;
    state.fileNode = &file;
    const SheetSize paper = OrientSize(ReadSize(jobFile.paperSize), jobFile.orientation);
    state.paperWidth = paper.width;
    state.paperHeight = paper.height;
    state.rotation = AutoRotation(ReadSize(record.drawingSize), NormalizeRotation(record.rotation), record.orientation);
    state.autoOrientation = record.orientation != kJobOrientationByRotation;
    state.orientationCode = state.autoOrientation ? -3 - record.orientation : 0;
    state.mirrored = record.mirror != 0;
    state.negative = record.negative != 0;
    state.imageZoom = GetZoomPercent(record.zoom, record.zoomFraction) / 100;
    state.anchor = record.placement;
    if (record.placement == kJobPlaceByOffset) state.offsetX = record.shiftX, state.offsetY = record.shiftY;
    state.cropActive = record.cropWidth > 0 && record.cropHeight > 0;
    state.cropOption = (record.cropOptions & 2) != 0;
    if (state.cropActive)
        state.crop = {record.cropX, record.cropY, record.cropX + record.cropWidth, record.cropY + record.cropHeight};
    state.margins = MakeMargins({record.marginLeft, record.marginTop, record.marginRight, record.marginBottom});
    return state;
}

std::vector<CImageCommandState> StatesOfSheet(CJobFileDef& jobFile) {
    std::vector<CImageCommandState> states;
    if (!jobFile.record) return states;
    states.push_back(StateOfFile(jobFile, *jobFile.record));
    states.front().current = true;
    for (const auto& overlay : jobFile.overlays)
        if (overlay->record && overlay->record->enabled) states.push_back(StateOfFile(*overlay, *jobFile.record));
    return states;
}

void StoreState(const CImageDrawState& layer, const CAVGraphicsPipeline& sheet) {
    const CImageCommandState& state = layer.state;
    if (!state.fileNode || !state.fileNode->record) return;
    _tagJobFileInfo& record = *state.fileNode->record;
    const SheetSize paper{state.paperWidth, state.paperHeight};
    WriteField(record.paperSize, SizeText(paper));
    if (layer.source->IsLoaded()) {
        const SheetSize shown = layer.transform->GetImageInches();
        const SheetSize rounded{Rounded(shown.width), Rounded(shown.height)};
        WriteField(record.drawingSize, SizeText(state.rotation % 180 != 0 ? rounded.Turned() : rounded));
    }
    const SheetSize drawing = layer.transform->GetImageInches();
    const uint8_t orientation = paper.height < paper.width ? kJobOrientationLandscape : kJobOrientationPortrait;
    const SheetSize unturned = state.rotation % 180 != 0 ? drawing.Turned() : drawing;
    if (state.autoOrientation && state.rotation == AutoRotation(unturned, 0, orientation)) {
        record.orientation = orientation;
        record.rotation = 0;
    } else {
        record.orientation = kJobOrientationByRotation;
        record.rotation = static_cast<int16_t>(state.rotation);
    }
    record.marginLeft = state.margins.left.value_or(0);
    record.marginTop = state.margins.top.value_or(0);
    record.marginRight = state.margins.right.value_or(0);
    record.marginBottom = state.margins.bottom.value_or(0);
    SplitZoomPercent(state.imageZoom * 100, record.zoom, record.zoomFraction);
    record.placement = state.anchor;
    if (state.anchor == kJobPlaceByOffset) record.shiftX = state.offsetX, record.shiftY = state.offsetY;
    record.mirror = state.mirrored;
    const bool isJobFile = &layer == sheet.DrawStates().back().get();
    record.negative = isJobFile && sheet.negative;
    const SheetRect crop = isJobFile && state.cropActive ? state.crop : SheetRect{};
    record.cropX = crop.left, record.cropY = crop.top, record.cropWidth = crop.Width(),
    record.cropHeight = crop.Height();
    record.cropOptions = static_cast<uint8_t>((record.cropOptions & ~3) | (state.cropOption ? 2 : 1));
    // A pen set that can't be read now stays chosen.
    if (layer.source->GetSourceClass() == CImageSource::kVector && !layer.source->m_strPenSetPath.empty())
        WriteField(record.penSet, layer.source->m_strPenSetPath);
}
