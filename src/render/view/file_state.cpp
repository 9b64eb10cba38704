/*
 * Turns job file records into the layer states that viewers show, and writes changed states back.
 * On the way in, StatesOfSheet gives one state for the job file and one for each enabled overlay;
 * paper and colour mode come from the job file's record, most of the rest from the file's own. On
 * the way back, StoreState fills a record from a layer. TakeChanges then merges two copies, from
 * before and after, into a third by groups of fields that differ, so that other edits survive.
 */
#include "render/view/file_state.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "jobs/file_sizes.h"
#include "jobs/file_types.h"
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

/// In one of the fields at least.
template <class Record, class... Fields>
bool Differ(const Record& a, const Record& b, Fields... fields) {
    // Compares raw bytes, so it suits only plain fields without padding. Text that differs only
    // behind its terminator counts as changed too.
    return ((std::memcmp(&(a.*fields), &(b.*fields), sizeof(a.*fields)) != 0) || ...);
}

/// Fields that mean something together change together.
template <class Record, class... Fields>
void TakeChanged(Record& to, const Record& before, const Record& after, Fields... fields) {
    if (Differ(before, after, fields...)) (std::memcpy(&(to.*fields), &(after.*fields), sizeof(to.*fields)), ...);
}

/// A viewer measures the lines of a plot, the job its sheet: where nothing was laid out anew, it stays as large as the
/// job's other plots, with which it is fitted to paper.
bool KeepsPlotSheet(const _tagJobFileInfo& record, const _tagJobFileInfo& before, const _tagJobFileInfo& after) {
    using R = _tagJobFileInfo;
    const Sides known = DrawingOf(record);
    return IsPlot(record.fileType) && !IsSame(known, kUnknownDrawing) && !IsSame(known, kUnknownDrawing.Turned()) &&
           !Differ(before, after, &R::paperSize, &R::zoom, &R::zoomFraction, &R::rotation, &R::orientation,
                   &R::placement, &R::shiftX, &R::shiftY, &R::cropX, &R::cropY, &R::cropWidth, &R::cropHeight);
}

}  // namespace

CImageCommandState StateOfFile(CJobFileDef& file, const _tagJobFileInfo& jobFile) {
    const _tagJobFileInfo& record = *file.record;
    CImageCommandState state;
    state.path = JoinPath({ReadField(record.folder), ReadField(record.name)});
    state.penSetPath = ReadField(record.penSet);
    state.fileType = record.fileType;
    state.fileNode = &file;
    // An overlay gets the paper of the job file, whatever its own record says.
    const SheetSize paper = OrientSize(ReadSize(jobFile.paperSize), jobFile.orientation);
    state.paperWidth = paper.width;
    state.paperHeight = paper.height;
    state.sheetChoice = jobFile.sheetChoice;
    // The turn follows from the recorded drawing size here; CAVGraphicsPipeline::Add works it out
    // again once the file is loaded.
    state.rotation = AutoRotation(ReadSize(record.drawingSize), NormalizeRotation(record.rotation), record.orientation);
    state.autoOrientation = record.orientation != kJobOrientationByRotation;
    // Orientation 1 gives -4 and 2 gives -5; zero goes with a rotation that is fixed.
    state.orientationCode = state.autoOrientation ? -3 - record.orientation : 0;
    state.mirrored = record.mirror != 0;
    state.negative = record.negative != 0;
    state.imageZoom = GetZoomPercent(record.zoom, record.zoomFraction) / 100;
    state.anchor = record.placement;
    // Other placements leave the offsets at their defaults, though the record may still hold
    // earlier shifts.
    if (record.placement == kJobPlaceByOffset) state.offsetX = record.shiftX, state.offsetY = record.shiftY;
    // A crop without width or height means none, which is how StoreState clears it.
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
    // The job file has to be first: CAVGraphicsPipeline::Rebuild takes negative and colour from
    // the front.
    states.push_back(StateOfFile(jobFile, *jobFile.record));
    states.front().current = true;
    for (const auto& overlay : jobFile.overlays)
        if (overlay->record && overlay->record->enabled) states.push_back(StateOfFile(*overlay, *jobFile.record));
    for (CImageCommandState& state : states) state.colour = jobFile.record->colorMode == kJobColorColor;
    return states;
}

void StoreState(const CImageDrawState& layer, const CAVGraphicsPipeline& sheet) {
    const CImageCommandState& state = layer.state;
    if (!state.fileNode || !state.fileNode->record) return;
    _tagJobFileInfo& record = *state.fileNode->record;
    const SheetSize paper{state.paperWidth, state.paperHeight};
    WriteField(record.paperSize, SizeText(paper));
    record.sheetChoice = state.sheetChoice;
    if (layer.source->IsLoaded()) {
        const SheetSize shown = layer.transform->GetImageInches();
        // 10.96 becomes 11, as only 0.04 is missing, while 10.9 stays. The size is stored
        // unturned, so a quarter turn swaps the sides back.
        const SheetSize rounded{Rounded(shown.width), Rounded(shown.height)};
        WriteField(record.drawingSize, SizeText(state.rotation % 180 != 0 ? rounded.Turned() : rounded));
    }
    const SheetSize drawing = layer.transform->GetImageInches();
    const uint8_t orientation = paper.height < paper.width ? kJobOrientationLandscape : kJobOrientationPortrait;
    const SheetSize unturned = state.rotation % 180 != 0 ? drawing.Turned() : drawing;
    // The automatic orientation is kept only if it leads to the rotation shown; rotation 0 then
    // lets StateOfFile derive the turn again. Otherwise the angle itself is stored.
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
    // The pipeline's list runs backwards, so the job file is last. Addresses are compared: the
    // layer must be the pipeline's own object, not a copy.
    const bool isJobFile = &layer == sheet.DrawStates().back().get();
    record.negative = isJobFile && sheet.negative;
    const SheetRect crop = isJobFile && state.cropActive ? state.crop : SheetRect{};
    record.cropX = crop.left, record.cropY = crop.top, record.cropWidth = crop.Width(),
    record.cropHeight = crop.Height();
    // Only the two lowest bits change: 5 becomes 6 with the option and stays 5 without.
    record.cropOptions = static_cast<uint8_t>((record.cropOptions & ~3) | (state.cropOption ? 2 : 1));
    // A pen set that can't be read now stays chosen.
    if (layer.source->GetSourceClass() == CImageSource::kVector && !layer.source->m_strPenSetPath.empty())
        WriteField(record.penSet, layer.source->m_strPenSetPath);
}

// If only the zoom differs between before and after, zoom and zoomFraction are taken, and margins
// that the record got meanwhile stay. The drawing size is taken without such a comparison.
void TakeChanges(_tagJobFileInfo& record, const _tagJobFileInfo& before, const _tagJobFileInfo& after) {
    using R = _tagJobFileInfo;
    const auto take = [&](auto... fields) { TakeChanged(record, before, after, fields...); };
    take(&R::paperSize, &R::sheetChoice);
    // A rotation alone would be misread, as the orientation decides whether it is fixed or worked
    // out.
    take(&R::rotation, &R::orientation);
    take(&R::marginLeft, &R::marginTop, &R::marginRight, &R::marginBottom);
    take(&R::zoom, &R::zoomFraction);
    take(&R::placement, &R::shiftX, &R::shiftY);
    take(&R::mirror);
    take(&R::negative);
    take(&R::cropX, &R::cropY, &R::cropWidth, &R::cropHeight, &R::cropOptions);
    take(&R::penSet);
    // The viewer found the place of a stamp for the text that it shows.
    if (record.fileType == kFileStamp && !IsSame(DrawingOf(record), DrawingOf(after)))
        record.placement = after.placement, record.shiftX = after.shiftX, record.shiftY = after.shiftY;
    if (!KeepsPlotSheet(record, before, after))
        std::ranges::copy(after.drawingSize, record.drawingSize);  // was measured: the job may have guessed it
}

// The same merge for states in memory; path, file node and scroll position stay those of the
// target.
void TakeChanges(CImageCommandState& state, const CImageCommandState& before, const CImageCommandState& after) {
    using S = CImageCommandState;
    const auto take = [&](auto... fields) { TakeChanged(state, before, after, fields...); };
    take(&S::paperWidth, &S::paperHeight, &S::sheetChoice);
    take(&S::rotation, &S::autoOrientation, &S::orientationCode);
    take(&S::imageZoom);
    take(&S::anchor, &S::offsetX, &S::offsetY);
    take(&S::mirrored);
    take(&S::negative);
    take(&S::cropActive, &S::cropOption, &S::crop);
    take(&S::colour);
    // Margins can be absent, and the bytes behind an absent value mean nothing, so they are
    // compared as values.
    if (before.margins != after.margins) state.margins = after.margins;
}
