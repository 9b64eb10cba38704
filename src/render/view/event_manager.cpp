/*
 * Turns one viewer command into changes to the layers of a pipeline and brings the display up to
 * date. HandleEvent makes a CommandRun for the event, and Run picks the branch by the event's
 * code. Commands act on all layers, on those whose frame buffer is current, or on the job file,
 * which is the last layer. Layers are changed first; Finish then shares the view, renders and
 * updates the display, and branches that need less call the display themselves. The event can
 * change too: dragging moves its downPoint forward.
 */
#include "render/view/event_manager.h"

#include <algorithm>
#include <cmath>

#include "core/operator.h"
#include "render/view/graphics_pipeline.h"

namespace {

constexpr int kLeastBand = 50;  // pixels; smaller rubber bands are clicks

/// Runs one command over the images of a pipeline.
class CommandRun {
public:
    CommandRun(CEventInfo& event, CAVGraphicsPipeline& pipeline) : m_event(event), m_pipeline(pipeline) {}
    void Run();

private:
    template <class Action>
    void ForAll(Action action) {
        for (const auto& drawState : m_pipeline.DrawStates()) action(*drawState);
    }
    template <class Action>
    void ForCurrent(Action action) {
        // The frame buffer's flag decides, not the one in the layer's state.
        ForAll([&](CImageDrawState& drawState) {
            if (drawState.frameBuffer->current) action(drawState);
        });
    }
    /// The crop and what else belongs to the sheet as a whole, whichever layer is worked on.
    CImageDrawState& JobFile() const { return *m_pipeline.DrawStates().back(); }
    // Client positions are shifted to count from the picture's left edge: with pictureLeft 20, x
    // 120 becomes 100.
    IntPoint InPicture(IntPoint client) const { return {client.x - m_pipeline.pictureLeft, client.y}; }
    IntRect InPicture(const IntRect& client) const {
        const int left = m_pipeline.pictureLeft;
        return {client.left - left, client.top, client.right - left, client.bottom};
    }
    void Finish(bool redraw = true) {
        m_pipeline.ShareView();
        m_pipeline.Render();
        m_pipeline.Display().Update();
        if (redraw) m_pipeline.Display().Redraw();
    }

    void ZoomDrawings(double percent);
    void FitDrawings();

    void Scroll(int dx, int dy);
    void Relayout();
    void ButtonDown();
    void PointerMove();
    void RightButton();
    void Align();
    void Toggle(bool _tagImageRenderParams::*flag);
    void ApplyStates();

    CEventInfo& m_event;
    CAVGraphicsPipeline& m_pipeline;
};

bool IsStamp(const CImageDrawState& layer) { return layer.state.fileType == kFileStamp; }

// The layer's area on the paper in inches: offset 1, width 10 and zoom 0.5 reach from 1 to 6.
SheetRect PartOf(const CImageDrawState& layer) {
    const CImageCommandState& state = layer.state;
    const SheetSize own = layer.transform->GetImageInches();
    return {state.offsetX, state.offsetY, state.offsetX + own.width * state.imageZoom,
            state.offsetY + own.height * state.imageZoom};
}

void MoveTo(CImageDrawState& layer, float x, float y) {
    constexpr float kSamePlace = 0.005f;
    CImageCommandState& state = layer.state;
    // A layer within 0.005 inches of the place in both directions stays as it is and keeps its
    // anchor; one that moves becomes freely placed.
    if (std::abs(state.offsetX - x) < kSamePlace && std::abs(state.offsetY - y) < kSamePlace) return;
    state.offsetX = x;
    state.offsetY = y;
    layer.transform->Align(CImageCommandState::kFreePlacement);
}

/// The job file gets this zoom, and what else is drawn on its sheet stays where it lies on it. Stamps keep their size.
/// An overlay that is worked on is zoomed alone.
void CommandRun::ZoomDrawings(double percent) {
    CImageDrawState &current = *m_pipeline.FindCurrentDrawState(), &file = JobFile();
    // A copy, because zooming changes the state that file refers to when the job file is current.
    const CImageCommandState before = file.state;
    current.transform->SetImageZoom(percent);
    if (&current != &file) return;
    // Taken from the state rather than from percent, so it follows the zoom that was in fact set.
    const float factor = file.state.imageZoom / before.imageZoom;
    ForAll([&](CImageDrawState& layer) {
        if (&layer == &file || IsStamp(layer)) return;
        // Distances from the file's corner grow by the factor: with the file staying at 1 and
        // zoomed to double, an overlay at 3 goes to 1 + (3 - 1) * 2 = 5. This is worked out before
        // the layer's own zoom is set, which may shift its offset.
        const float x = file.state.offsetX + (layer.state.offsetX - before.offsetX) * factor,
                    y = file.state.offsetY + (layer.state.offsetY - before.offsetY) * factor;
        layer.transform->SetImageZoom(100 * layer.state.imageZoom * factor);
        MoveTo(layer, x, y);
    });
}

/// As large as the paper takes them.
void CommandRun::FitDrawings() {
    CImageDrawState &current = *m_pipeline.FindCurrentDrawState(), &file = JobFile();
    // The same layers that ZoomDrawings zooms: the current one alone or, if that is the job file,
    // all others but stamps with it.
    const auto isMeant = [&](const CImageDrawState& layer) {
        return &layer == &current || (&current == &file && !IsStamp(layer));
    };
    const auto measure = [&] {
        SheetRect all = PartOf(current);
        ForAll([&](CImageDrawState& layer) {
            if (!isMeant(layer)) return;
            const SheetRect part = PartOf(layer);
            all = {std::min(all.left, part.left), std::min(all.top, part.top), std::max(all.right, part.right),
                   std::max(all.bottom, part.bottom)};
        });
        return all;
    };
    const float width = current.state.paperWidth, height = current.state.paperHeight;
    const SheetRect before = measure();
    // The tighter side decides: drawings of 40 x 10 inches on paper of 20 x 10 get min(0.5, 1), so
    // a zoom of 1 becomes 50 percent.
    ZoomDrawings(100 * current.state.imageZoom * std::min(width / before.Width(), height / before.Height()));
    const SheetRect all = measure();
    // One shift for the whole group, so its layers keep their places to each other. With left at
    // -2 and 5 inches to spare, the clamp gives 0 and the shift is 2; a group wider than the paper
    // starts at its edge.
    const float x = std::clamp(all.left, 0.f, std::max(width - all.Width(), 0.f)) - all.left,
                y = std::clamp(all.top, 0.f, std::max(height - all.Height(), 0.f)) - all.top;
    ForAll([&](CImageDrawState& layer) {
        if (isMeant(layer)) MoveTo(layer, layer.state.offsetX + x, layer.state.offsetY + y);
    });
}

void CommandRun::Scroll(int dx, int dy) {
    if (dx == 0 && dy == 0) return;
    ForAll([&](CImageDrawState& s) { s.transform->Scroll(dx, dy); });
    Finish(false);
}

void CommandRun::Relayout() {
    // While the display is busy the new size isn't taken over and nothing is rendered; only
    // FinishLayout is called.
    if (!m_pipeline.Display().IsBusy()) {
        if (m_event.code == ImageCommand::WindowSize)
            m_pipeline.SetViewSize({m_event.windowRect.Width(), m_event.windowRect.Height()});
        Finish();
    }
    m_pipeline.Display().FinishLayout();
}

void CommandRun::ButtonDown() {
    const IntPoint point = InPicture(m_event.downPoint);
    switch (m_event.mode) {
        case ViewerTool::DragImage:
            ForCurrent([&](CImageDrawState& s) {
                if (m_event.buttonHeld) s.transform->StartDrag(point);
            });
            break;
        case ViewerTool::ZoomByClick: ForAll([&](CImageDrawState& s) { s.transform->ZoomInAtPoint(point); }); break;
        case ViewerTool::ZoomRectangle: {
            // Normalized first, because a band drawn from right to left would have a negative
            // width and could pass for a click.
            const IntRect band = InPicture(m_event.zoomRect.Normalized());
            // Both sides must be small: a band of 200 x 10 pixels is still zoomed to.
            const bool click = band.Width() < kLeastBand && band.Height() < kLeastBand;
            ForAll([&](CImageDrawState& s) {
                click ? s.transform->ZoomInAtPoint(point) : s.transform->ZoomToRectangle(band);
            });
            break;
        }
        case ViewerTool::Crop:
            // The option is set before the rectangle; without crop mode the rectangle is an empty
            // one.
            JobFile().state.cropOption = m_event.cropOption;
            JobFile().transform->SetCropViewRect(m_event.cropMode ? InPicture(m_event.cropRect) : IntRect{});
            break;
        default: break;
    }
    Finish();
}

void CommandRun::PointerMove() {
    if (m_event.mode == ViewerTool::DragImage) {
        const int dx = m_event.movePoint.x - m_event.downPoint.x, dy = m_event.movePoint.y - m_event.downPoint.y;
        ForCurrent([&](CImageDrawState& s) { s.transform->Drag(dx, dy); });
        // The next move is measured from here: positions 10, 14 and 20 give steps of 4 and 6, not
        // 4 and 10.
        m_event.downPoint = m_event.movePoint;
    }
    // The display tracks the mouse in every mode; nothing is rendered here, and in a drag the
    // display is just updated.
    m_pipeline.Display().TrackMouse(m_event);
    if (m_event.mode == ViewerTool::DragImage) m_pipeline.Display().Update();
}

void CommandRun::RightButton() {
    const IntPoint point = InPicture(m_event.rightPoint);
    if (m_event.mode == ViewerTool::ZoomByClick || m_event.mode == ViewerTool::ZoomRectangle)
        ForAll([&](CImageDrawState& s) { s.transform->ZoomOutAtPoint(point); });
    else if (m_event.mode == ViewerTool::Margins)
        ForAll([&](CImageDrawState& s) { s.transform->SetMarginAtPoint(m_event.marginCommand, point); });
    Finish();
}

void CommandRun::Align() {
    // In the order of the commands.
    static constexpr int kAnchors[] = {0, 2, 6, 8, 3, 5, 1, 7, 4, 9};
    // The align commands must have consecutive codes with AlignTopLeft first, ten as in the table.
    // The code four above it takes entry 4 and so anchor 3.
    const int anchor = kAnchors[static_cast<int>(m_event.code) - static_cast<int>(ImageCommand::AlignTopLeft)];
    ForCurrent([&](CImageDrawState& s) { s.transform->Align(anchor); });
    Finish();
}

void CommandRun::Toggle(bool _tagImageRenderParams::*flag) {
    // Each layer's flag is flipped by itself, so layers that differed still differ afterwards.
    ForAll([&](CImageDrawState& s) { s.frameBuffer->look.*flag = !(s.frameBuffer->look.*flag); });
    Finish(false);
}

void CommandRun::ApplyStates() {
    const auto& drawStates = m_pipeline.DrawStates();
    // States belong to layers by position, so a list of another length is ignored as a whole.
    if (!m_event.states || m_event.states->size() != drawStates.size()) return;
    for (size_t i = 0; i < drawStates.size(); ++i) {
        const CImageCommandState& state = (*m_event.states)[i];
        CImageDrawState& drawState = *drawStates[i];
        // Rotate is given a turn, not a position: from 90 to 270 it gets 180, from 270 to 0 it
        // gets -270.
        drawState.source->Rotate(state.rotation - drawState.source->GetRotation());
        if (drawState.source->IsMirrored() != state.mirrored) drawState.source->ToggleMirror();
        // Which layer is worked on outlives the command; the rest of the state is replaced.
        const bool current = drawState.state.current;
        drawState.state = state;
        drawState.state.current = current;
        PlaceAsPrinted(drawState);
        drawState.transform->Restore();
        _tagImageRenderParams& look = drawState.frameBuffer->look;
        look.antialias = state.antialias;
        look.colour = state.colour;
        // Hairlines are lines without their widths, so the flag is the other way round; the
        // Hairline command toggles lineWidths for the same reason.
        look.lineWidths = !state.hairline;
        look.gamutCheck = state.gamutCheck;
    }
    m_pipeline.negative = m_event.states->back().negative;  // the job file's, as in print
    m_pipeline.antialias = m_event.states->front().antialias;
    Finish();
}

void CommandRun::Run() {
    const auto transformAll = [this](auto&& action) {
        ForAll([&](CImageDrawState& s) { action(*s.transform); });
        Finish();
    };
    // Turning by hand ends the automatic choice of orientation on all layers, so the paper no
    // longer follows the drawing.
    const auto keepsOrientation = [this] {
        ForAll([](CImageDrawState& s) { s.state.autoOrientation = false, s.state.orientationCode = 0; });
    };
    IImageDisplay& display = m_pipeline.Display();
    switch (m_event.code) {
        case ImageCommand::ApplyStates: return ApplyStates();
        case ImageCommand::HorizontalScroll: return Scroll(display.HorizontalScroll(m_event), 0);
        case ImageCommand::VerticalScroll: return Scroll(0, display.VerticalScroll(m_event));
        case ImageCommand::Relayout:
        case ImageCommand::WindowSize: return Relayout();
        case ImageCommand::ButtonDown: return ButtonDown();
        case ImageCommand::PointerMove: return PointerMove();
        case ImageCommand::Wheel:
            return transformAll([&, point = InPicture(m_event.downPoint)](CImageTransform& t) {
                // A delta of 0 changes no layer, but Finish still runs.
                if (m_event.wheelDelta < 0) t.ZoomInWheel(point);
                else if (m_event.wheelDelta > 0) t.ZoomOutWheel(point);
            });
        case ImageCommand::ButtonUp:
            // Only a drag has something to end; with other tools nothing is rendered.
            if (m_event.mode != ViewerTool::DragImage) return;
            ForAll([](CImageDrawState& s) { s.transform->EndDrag(); });
            return Finish(false);
        case ImageCommand::RightButton: return RightButton();
        case ImageCommand::Antialias:
            Toggle(&_tagImageRenderParams::antialias);
            m_pipeline.antialias = m_pipeline.DrawStates().back()->frameBuffer->look.antialias;
            return;
        case ImageCommand::BestFit: FitDrawings(); return Finish();
        case ImageCommand::FitBoth: return transformAll([](CImageTransform& t) { t.FitBoth(); });
        case ImageCommand::ImageZoom: ZoomDrawings(m_event.imageZoom); return Finish();
        case ImageCommand::TotalZoom:
            return transformAll([&](CImageTransform& t) { t.SetTotalZoom(m_event.totalZoom); });
        case ImageCommand::Negative: m_pipeline.negative = m_event.negative; return display.Update();
        case ImageCommand::Mirror:
            ForCurrent([](CImageDrawState& s) { s.transform->MirrorImage(); });
            return Finish();
        case ImageCommand::AlignTopLeft: case ImageCommand::AlignTopRight: case ImageCommand::AlignBottomLeft:
        case ImageCommand::AlignBottomRight: case ImageCommand::AlignLeft: case ImageCommand::AlignRight:
        case ImageCommand::AlignTop: case ImageCommand::AlignBottom: case ImageCommand::AlignCenter:
        case ImageCommand::AlignTitleBlock: return Align();
        case ImageCommand::RotateLeft:
        case ImageCommand::RotateRight:
            return transformAll([&](CImageTransform& t) { t.RotatePaperAndImage(m_event.angle); });
        case ImageCommand::RotatePaper:
            keepsOrientation();
            return transformAll([](CImageTransform& t) { t.SwapPaper(); });
        case ImageCommand::RotateImageLeft:
        case ImageCommand::RotateImageRight:
            keepsOrientation();
            ForCurrent([&](CImageDrawState& s) { s.transform->RotateImage(m_event.angle); });
            return Finish();
        case ImageCommand::DisplayOption:
            m_pipeline.displayOption = m_event.displayOption;
            display.Update();
            display.FinishLayout();
            return display.Redraw();
        case ImageCommand::Colour: return Toggle(&_tagImageRenderParams::colour);
        case ImageCommand::Hairline: return Toggle(&_tagImageRenderParams::lineWidths);
        case ImageCommand::EdgesOnly: return Toggle(&_tagImageRenderParams::edgesOnly);
        case ImageCommand::Refresh:
            m_pipeline.Render(true);
            return display.Update();
        case ImageCommand::GamutCheck: return Toggle(&_tagImageRenderParams::gamutCheck);
        case ImageCommand::CropOption: JobFile().state.cropOption = m_event.cropOption; return Finish();
        // No value is read from the event: Realign works with what the layers already hold.
        case ImageCommand::MarginsChanged: case ImageCommand::PaperWidth: case ImageCommand::PaperHeight:
        case ImageCommand::PaperFitted: return transformAll([](CImageTransform& t) { t.Realign(); });
        case ImageCommand::None:
        case ImageCommand::Layout: return;
    }
}

}  // namespace

void CEventManager::HandleEvent(CEventInfo& event, CAVGraphicsPipeline& pipeline) {
    // JobFile takes the last layer, so at least one has to be there.
    if (!pipeline.DrawStates().empty()) CommandRun(event, pipeline).Run();
}
