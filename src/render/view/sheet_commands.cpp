/*
 * Turns menu commands into changes of paper size, margins and layer placement, and measures which
 * part of a file has ink. A plain command is only looked up and handed back as an event. A paper
 * command first alters the state of each layer, because all lie on one sheet, and then names the
 * event that the caller has to dispatch. The measurement runs in a pipeline of its own and gives
 * its result in the form that trimming takes.
 */
#include "render/view/sheet_commands.h"

#include <algorithm>
#include <cmath>

#include "records/job_values.h"
#include "render/view/ink_box.h"

namespace {

constexpr float kBorder = 0.5f, kSmallestSide = 1, kLargestSide = 80;
constexpr double kDrawingDpi = 100;
constexpr float kReserve = 0.01f;  // beyond the last line of a drawing

struct PlainCommand {
    int command;
    ImageCommand code;
    int angle = 0;
};
const PlainCommand kPlain[] = {{kSheetRotateLeft, ImageCommand::RotateLeft, -90},
                               {kSheetRotateRight, ImageCommand::RotateRight, 90},
                               {kSheetRotatePaper, ImageCommand::RotatePaper},
                               {kSheetRotateImageLeft, ImageCommand::RotateImageLeft, -90},
                               {kSheetRotateImageRight, ImageCommand::RotateImageRight, 90},
                               {kSheetTopLeft, ImageCommand::AlignTopLeft},
                               {kSheetTop, ImageCommand::AlignTop},
                               {kSheetTopRight, ImageCommand::AlignTopRight},
                               {kSheetLeft, ImageCommand::AlignLeft},
                               {kSheetCenter, ImageCommand::AlignCenter},
                               {kSheetRight, ImageCommand::AlignRight},
                               {kSheetBottomLeft, ImageCommand::AlignBottomLeft},
                               {kSheetBottom, ImageCommand::AlignBottom},
                               {kSheetBottomRight, ImageCommand::AlignBottomRight},
                               {kSheetTitleBlock, ImageCommand::AlignTitleBlock}};

/// Half an inch more or less on one side. A sheet at its limit keeps its size, and only the margin and the drawing
/// move.
void ChangeBorder(CImageCommandState& state, int command) {
    // The arithmetic relies on the order of the enum: add and remove alternate, and the sides
    // follow as right, bottom, left, top. kSheetRemoveTop is 7 after kSheetAddRight: 7 % 4 = 3
    // means the height, and the odd 7 means half an inch less.
    const bool across = (command - kSheetAddRight) % 4 < 2;  // right, bottom, left, top: two commands each
    const bool nearSide = command >= kSheetAddLeft;
    const float by = (command - kSheetAddRight) % 2 == 0 ? kBorder : -kBorder;
    float& side = across ? state.paperWidth : state.paperHeight;
    std::optional<float>& margin = across ? state.margins.right : state.margins.bottom;
    // At the limit the margin takes the change with the opposite sign: adding to an 80 inch side
    // turns a margin of 0.75 into 0.25, and removing from a side of 1 inch makes the margin
    // larger. It doesn't go below 0.
    if (by > 0 ? side + by <= kLargestSide : side + by >= kSmallestSide) side += by;
    else if (margin) margin = std::max(*margin - by, 0.0f);
    // Offsets count from the upper left, so a change at the right or bottom leaves them and the
    // anchor alone. One at the left or top has to move the drawing along with the paper's corner.
    if (!nearSide) return;
    (across ? state.offsetX : state.offsetY) += by;
    state.anchor = CImageCommandState::kFreePlacement;
}

void AddBorders(CImageCommandState& state, const SheetRect& borders) {
    state.paperWidth += borders.left + borders.right;
    state.paperHeight += borders.top + borders.bottom;
    // Without a border at the left or top the anchor is kept. Otherwise the shifted offsets only
    // hold as a free placement.
    if (borders.left == 0 && borders.top == 0) return;
    state.offsetX += borders.left;
    state.offsetY += borders.top;
    state.anchor = CImageCommandState::kFreePlacement;
}

/// The layers keep their places on each other.
void Trim(CImageCommandState& state, const SheetRect& part, float fileX, float fileY) {
    state.paperWidth = part.Width();
    state.paperHeight = part.Height();
    // The part counts from the corner of the file's image, so the new paper corner lies at the
    // file's offset plus the part's on the old paper. With the file at 2 and the part from 1 it is
    // at 3: a layer at 4 goes to 1, the file itself to -1.
    state.offsetX -= fileX + part.left;
    state.offsetY -= fileY + part.top;
    state.anchor = CImageCommandState::kFreePlacement;
}

bool IsPlot(int fileType) {
    return fileType == kFileHpgl || fileType == kFileHpgl2 || fileType == kFileRtl || fileType == kFileDwf;
}

/// As sizes are stored. Rounded up: the last row and column of the ink would be cut off.
float Hundredths(double value) { return static_cast<float>(std::ceil(value * 100 - 0.01) / 100); }

}  // namespace

void ChangeSheetSize(CAVGraphicsPipeline& pipeline, SheetSize size, JobSheetChoice choice) {
    const CImageDrawState* const current = pipeline.FindCurrentDrawState();
    if (!current) return;
    const CImageCommandState& now = current->state;
    const SheetSize own = current->transform->GetImageInches();
    const SheetSize drawing{own.width * now.imageZoom, own.height * now.imageZoom};
    const auto shift = [](float offset, float drawing, float before, float after) {
        // Moves just far enough to bring the drawing's end onto the paper, but no more than the
        // paper shrinks and not past its corner. A drawing of 10 inches at 20, on paper cut from
        // 36 to 24, gives min(6, 12, 20) = 6 and ends at 24. Larger paper makes the second term
        // negative, so nothing moves.
        return std::max(std::min({offset + drawing - after, before - after, offset}), 0.0f);
    };
    // Both shifts are worked out before the loop, since now refers to live state. They come from
    // the current layer alone and go to each free layer, so that these keep their places on each
    // other.
    const bool free = now.anchor == CImageCommandState::kFreePlacement;
    const float left = free ? shift(now.offsetX, drawing.width, now.paperWidth, size.width) : 0;
    const float up = free ? shift(now.offsetY, drawing.height, now.paperHeight, size.height) : 0;
    for (const auto& layer : pipeline.DrawStates()) {
        CImageCommandState& state = layer->state;
        state.paperWidth = size.width;
        state.paperHeight = size.height;
        state.sheetChoice = choice;
        if (state.anchor != CImageCommandState::kFreePlacement) continue;
        state.offsetX -= left;
        state.offsetY -= up;
    }
}

CEventInfo PrepareSheetCommand(CAVGraphicsPipeline& pipeline, int command, const SheetRect& sides) {
    CEventInfo event;
    if (const auto* plain = std::ranges::find(kPlain, command, &PlainCommand::command); plain != std::end(kPlain)) {
        event.code = plain->code;
        event.angle = plain->angle;
        return event;
    }
    if (pipeline.DrawStates().empty()) return event;
    if (command == kSheetCropClear) {
        event.code = ImageCommand::ButtonDown;
        event.mode = ViewerTool::Crop;
        return event;
    }
    // The last layer is the job file. Its offsets from before the change are the common reference
    // for trimming all layers.
    const CImageCommandState file = pipeline.DrawStates().back()->state;
    for (const auto& layer : pipeline.DrawStates()) {
        CImageCommandState& state = layer->state;
        if (command >= kSheetAddRight && command <= kSheetRemoveTop) ChangeBorder(state, command);
        else if (command == kSheetBorders) AddBorders(state, sides);
        else if (command == kSheetTrim || command == kSheetTrimScan) Trim(state, sides, file.offsetX, file.offsetY);
        else if (command == kSheetMargins) state.margins = MakeMargins(sides);
        else return event;
        // A trimmed sheet counts as chosen outright, other changes of paper derive the choice from
        // the previous one, and margins leave it alone.
        if (command == kSheetTrim || command == kSheetTrimScan) state.sheetChoice = kJobSheetChosen;
        else if (command != kSheetMargins) state.sheetChoice = ChoiceOfChangedSheet(state.sheetChoice);
    }
    if (command != kSheetMargins) pipeline.FitView();
    event.code = command == kSheetMargins ? ImageCommand::MarginsChanged : ImageCommand::PaperFitted;
    return event;
}

std::optional<SheetRect> FindPrintableArea(CImageCommandState file, const _tagJobSettings* settings, bool noiseFilter,
                                           const std::function<bool()>& isStopped) {
    // A local pipeline keeps the measurement apart from the view's state, which is what lets it
    // run on any thread.
    CAVGraphicsPipeline pipeline;
    pipeline.m_pJobSettings = settings;
    pipeline.isStopped = isStopped;
    pipeline.monochrome = pipeline.drawsLater = pipeline.quiet = true;
    pipeline.Rebuild({file});
    CImageSource& source = *pipeline.DrawStates().front()->source;
    if (!source.IsLoaded()) return std::nullopt;
    const SheetSize page = source.GetPageSize();
    const auto pixels = [](float inches) { return std::max(static_cast<int>(inches * kDrawingDpi + 0.5), 1); };
    const bool drawing = source.GetSourceClass() == CImageSource::kVector;
    const IntSize whole = drawing ? IntSize{pixels(page.width), pixels(page.height)} : source.GetImageSize();
    // A drawing is rendered at 100 dpi, at least one pixel each way, other sources in their own
    // pixels. The two directions may differ in resolution, so each is converted back to inches
    // with its own.
    const double dpiX = double(whole.cx) / page.width, dpiY = double(whole.cy) / page.height;
    PageLook look = source.GetLook({});
    look.isStopped = isStopped;
    const auto picture = source.RenderAs(look, {whole, dpiX, {0, 0, whole.cx, whole.cy}});
    const auto ink = picture ? NoWhiteImageRect(*picture.Value(), noiseFilter) : std::nullopt;
    if (!ink) return std::nullopt;
    const double left = ink->left / dpiX, top = ink->top / dpiY;
    // At 100 dpi, ink from 99.5 to 299.5 starts at 0.995 inches and is 2.005 wide, which at zoom 1
    // is rounded up to 2.01.
    double width = (ink->right - ink->left + 0.5) / dpiX, height = (ink->bottom - ink->top + 0.5) / dpiY;
    // For plot files the area runs to the end of the page instead of the last ink: on a page 34
    // inches wide with ink from 1 inch on, the width is 33.01.
    if (IsPlot(file.fileType)) {
        width = page.width + kReserve - left;
        height = page.height + kReserve - top;
    }
    const double zoom = file.imageZoom > 0 ? file.imageZoom : 1;
    const float x = static_cast<float>(left * zoom), y = static_cast<float>(top * zoom);
    return SheetRect{x, y, x + Hundredths(width * zoom), y + Hundredths(height * zoom)};
}
