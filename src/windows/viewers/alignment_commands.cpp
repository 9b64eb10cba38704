/*
 * Decides, for each viewer command id, whether it can run now, whether it shows a check mark and
 * what it does. Two constant tables drive this: one holds ids or id ranges with small handler
 * functions, the other pairs ids with an image command and an angle. OnCommand asks
 * GetCommandState first, so the handlers run only when the command is enabled. An id may stand in
 * both tables, in which case the first supplies the state and the second the action. Most handlers
 * put their argument into the shared m_event and then call Send.
 */
#include <QApplication>
#include <QScrollBar>
#include <algorithm>

#include "windows/controls/main_frame_interface.h"
#include "windows/viewers/alignment_view.h"
#include "windows/viewers/pan_window.h"

struct CAlignmentViewerView::Command {
    using View = CAlignmentViewerView;
    // Inclusive id range; a single command repeats its id in both.
    int first, last;
    // Receives the actual id, so that one row can serve a whole range. When null, OnCommand looks
    // for the action in kPictureCommands instead.
    void (*run)(View& view, int command);
    bool (*enabled)(const View& view) = nullptr;  // null: with a file in the viewer
    // When null, the command is never shown as checked.
    bool (*checked)(const View& view) = nullptr;
};

namespace {

/// Commands that only name what to do with the picture.
struct PictureCommand {
    int id;
    ImageCommand code;
    int value = 0;  // degrees or percent
};
// Several ids may share a code, and the value can tell them apart: kCmdRotate180 and
// kCmdRotateImageLeft both send RotateImageLeft, with 180 and -90.
constexpr PictureCommand kPictureCommands[] = {
    {kCmdBestFit, ImageCommand::BestFit},
    {kCmdZoomFitPage, ImageCommand::BestFit},
    {kCmdFitBoth, ImageCommand::FitBoth},
    {kCmdMirror, ImageCommand::Mirror},
    {kCmdMenuMirror, ImageCommand::Mirror},
    {kCmdRotateLeft, ImageCommand::RotateLeft, -90},
    {kCmdRotateRight, ImageCommand::RotateRight, 90},
    {kCmdRotatePaper, ImageCommand::RotatePaper},
    {kCmdRotate180, ImageCommand::RotateImageLeft, 180},
    {kCmdRotateImageLeft, ImageCommand::RotateImageLeft, -90},
    {kCmdRotateImageRight, ImageCommand::RotateImageRight, 90},
    {kCmdAlignTopLeft, ImageCommand::AlignTopLeft},
    {kCmdAlignTop, ImageCommand::AlignTop},
    {kCmdAlignTopRight, ImageCommand::AlignTopRight},
    {kCmdAlignLeft, ImageCommand::AlignLeft},
    {kCmdAlignCenter, ImageCommand::AlignCenter},
    {kCmdAlignRight, ImageCommand::AlignRight},
    {kCmdAlignBottomLeft, ImageCommand::AlignBottomLeft},
    {kCmdAlignBottom, ImageCommand::AlignBottom},
    {kCmdAlignBottomRight, ImageCommand::AlignBottomRight},
    {kCmdAlignTitleBlock, ImageCommand::AlignTitleBlock},
    {kCmdEdgesOnly, ImageCommand::EdgesOnly},
};
// Indexed by the distance of an id from the first of its range, so the order here must follow the
// ids and each range must not be longer than its array.
constexpr int kZooms[] = {25, 33, 50, 100, 200, 300}, kPaneZooms[] = {25, 33, 35, 50, 100, 200, 300, 400};

}  // namespace

// The table has static storage, so the span and pointers into it stay valid after the call. The
// lambdas capture nothing, which lets them convert to the plain function pointers in Command.
std::span<const CAlignmentViewerView::Command> CAlignmentViewerView::Commands() {
    using V = CAlignmentViewerView;
    // Applies only once a layer exists; before that, GetCommandState decides from its own short
    // list of ids.
    static constexpr auto kAlways = [](const V&) { return true; };
    static constexpr auto kOtherTool = [](V& v, int) { v.SetTool(ViewerTool::ZoomByClick); };
    // Negates what the pipeline shows now, not the last value left in m_event, so the request is
    // the opposite of the current picture.
    static constexpr auto kNegative = [](V& v, int) {
        v.m_event.negative = !v.m_renderer->Pipeline().negative;
        v.Send(ImageCommand::Negative);
    };
    static constexpr auto kIsNegative = [](const V& v) { return v.m_renderer->Pipeline().negative; };
    // Layer() is dereferenced without a test here and in other callbacks; GetCommandState must
    // therefore rule out a null layer before it calls them.
    static constexpr auto kIsMirrored = [](const V& v) { return v.Layer()->source->IsMirrored(); };
    static constexpr auto kIsCropping = [](const V& v) { return v.m_tool == ViewerTool::Crop || v.m_cropMode; };
    static constexpr auto kIsDragging = [](const V& v) { return v.m_tool == ViewerTool::DragImage; };
    static constexpr auto kIsZooming = [](const V& v) { return v.m_tool == ViewerTool::ZoomRectangle; };
    static constexpr auto kDrag = [](V& v, int) { v.SetTool(ViewerTool::DragImage); };
    static constexpr auto kZoom = [](V& v, int) { v.SetTool(ViewerTool::ZoomRectangle); };
    static constexpr auto kToolMenu = [](V& v, int id) { v.ShowToolMenu(id, v.BelowButton(id)); };
    // Any id in the row's range other than kCmdScrollLeft pages forward.
    static constexpr auto kScrollAcross = [](V& v, int id) {
        v.m_renderer->ScrollBar(Qt::Horizontal)
            ->triggerAction(id == kCmdScrollLeft ? QAbstractSlider::SliderPageStepSub
                                                 : QAbstractSlider::SliderPageStepAdd);
    };
    static constexpr auto kScrollDown = [](V& v, int id) {
        v.m_renderer->ScrollBar(Qt::Vertical)
            ->triggerAction(id == kCmdScrollUp ? QAbstractSlider::SliderPageStepSub
                                               : QAbstractSlider::SliderPageStepAdd);
    };
    static constexpr auto kHasJob = [](const V& v) { return v.m_document.HasJobFile(); };

    // FindCommand takes the first row that covers an id, so an overlapping later row would be
    // unreachable. Rows with a null handler are either completed by kPictureCommands, as for
    // mirroring, or permanently disabled, as for kCmdViewFile.
    static constexpr Command kCommands[] = {
        // Tools
        {kCmdZoom, kCmdZoom, kZoom, nullptr, kIsZooming},
        {kCmdMenuZoom, kCmdMenuZoom, kZoom, nullptr, kIsZooming},
        {kCmdZoomByClick, kCmdZoomByClick, kOtherTool},
        {kCmdZoomByClickToo, kCmdZoomByClickToo, kOtherTool},
        {kCmdDrag, kCmdDrag, kDrag, nullptr, kIsDragging},
        {kCmdMenuDrag, kCmdMenuDrag, kDrag, nullptr, kIsDragging},
        {kCmdCrop, kCmdCrop, [](V& v, int) { v.ToggleCrop(ViewerTool::Crop); }, nullptr, kIsCropping},
        {kCmdMenuCrop, kCmdMenuCrop,
         [](V& v, int) { v.ToggleCrop(v.m_tool == ViewerTool::Crop ? ViewerTool::ZoomByClick : ViewerTool::Crop); },
         nullptr, kIsCropping},
        {kCmdCropOption, kCmdCropOption,
         [](V& v, int) {
             // Unlike the negative switch, this flips the flag kept in m_event itself, and the
             // check mark reads that same flag.
             v.m_event.cropOption = !v.m_event.cropOption;
             v.Send(ImageCommand::CropOption);
         },
         [](const V& v) {
             // back() needs at least one draw state; only the last one is asked whether a crop is
             // active.
             return v.m_tool == ViewerTool::Crop || v.m_renderer->Pipeline().DrawStates().back()->state.cropActive;
         },
         [](const V& v) { return v.m_event.cropOption; }},
        {kCmdPanWindow, kCmdPanWindow, [](V& v, int) { v.TogglePanWindow(); }, nullptr,
         [](const V& v) { return !v.m_panWindow.isNull(); }},
        {kCmdFitImage, kCmdFitImage, kToolMenu},
        {kCmdRotate, kCmdRotate, kToolMenu},
        {kCmdAlignment, kCmdAlignment, kToolMenu},

        // How it looks
        {kCmdNegative, kCmdNegative, kNegative, nullptr, kIsNegative},
        {kCmdMenuNegative, kCmdMenuNegative, kNegative, nullptr, kIsNegative},
        {kCmdMirror, kCmdMirror, nullptr, nullptr, kIsMirrored},
        {kCmdMenuMirror, kCmdMenuMirror, nullptr, nullptr, kIsMirrored},
        {kCmdAntialiased, kCmdAntialiased,
         [](V& v, int) {
             v.Send(ImageCommand::Antialias);
             // Read back after Send, so the document records the setting the pipeline ended up
             // with. The colour, hairline and gamut switches below keep the same order.
             v.m_document.antialias = v.m_renderer->Pipeline().antialias;
         },
         nullptr, [](const V& v) { return v.m_renderer->Pipeline().antialias; }},
        {kCmdToggleColor, kCmdToggleColor,
         [](V& v, int) {
             v.Send(ImageCommand::Colour);
             v.m_document.colour = v.Layer()->frameBuffer->look.colour;
         },
         nullptr, [](const V& v) { return v.Layer()->frameBuffer->look.colour; }},
        {kCmdToggleHairline, kCmdToggleHairline,
         [](V& v, int) {
             v.Send(ImageCommand::Hairline);
             // Hairline is the inverse of lineWidths: with line widths off, hairline is on.
             v.m_document.hairline = !v.Layer()->frameBuffer->look.lineWidths;
         },
         nullptr, [](const V& v) { return !v.Layer()->frameBuffer->look.lineWidths; }},
        {kCmdGamutCheck, kCmdGamutCheck,
         [](V& v, int) {
             v.Send(ImageCommand::GamutCheck);
             v.m_document.gamutCheck = v.Layer()->frameBuffer->look.gamutCheck;
         },
         nullptr, [](const V& v) { return v.Layer()->frameBuffer->look.gamutCheck; }},
        {kCmdEdgesOnly, kCmdEdgesOnly, nullptr, nullptr,
         [](const V& v) { return v.Layer()->frameBuffer->look.edgesOnly; }},
        {kCmdImageZoom25, kCmdImageZoom25 + 5,
         [](V& v, int id) {
             // With id kCmdImageZoom25 + 3 the index is 3, which gives 100.
             v.m_event.imageZoom = kZooms[id - kCmdImageZoom25];
             v.Send(ImageCommand::ImageZoom);
         }},
        {kCmdTotalZoom25, kCmdTotalZoom25 + 5,
         [](V& v, int id) {
             v.m_event.totalZoom = kZooms[id - kCmdTotalZoom25];
             v.Send(ImageCommand::TotalZoom);
         }},
        {kCmdZoom25, kCmdZoom400,
         [](V& v, int id) {
             // This range uses the longer pane list, where offset 2 means 35 and not 50 as in
             // kZooms.
             v.m_event.imageZoom = kPaneZooms[id - kCmdZoom25];
             v.Send(ImageCommand::ImageZoom);
         }},
        {kCmdPaneTotalZoom25, kCmdPaneTotalZoom25 + 7,
         [](V& v, int id) {
             v.m_event.totalZoom = kPaneZooms[id - kCmdPaneTotalZoom25];
             v.Send(ImageCommand::TotalZoom);
         }},
        {kCmdZoomCustom, kCmdZoomCustom, [](V& v, int) { v.AskImageZoom(); }},
        {kCmdMarginLeft, kCmdClearMargins, [](V& v, int id) { v.SetMargin(id); }},
        {kCmdLayer, kCmdLayerLast,
         [](V& v, int id) {
             // The id range is fixed but the number of draw states is not. With three states,
             // kCmdLayer + 2 selects the last one and kCmdLayer + 3 does nothing.
             if (static_cast<size_t>(id - kCmdLayer) < v.m_renderer->Pipeline().DrawStates().size())
                 v.m_renderer->Pipeline().SetCurrent(static_cast<size_t>(id - kCmdLayer));
         }},
        {kCmdScrollLeft, kCmdScrollRight, kScrollAcross},
        {kCmdScrollUp, kCmdScrollDown, kScrollDown},

        // Files
        {kCmdFileOpen, kCmdFileOpen, [](V& v, int) { v.OpenLooseFiles(); }, kAlways},
        {kCmdNextFile, kCmdNextFile, [](V& v, int) { v.m_document.ShowNextFile(); },
         [](const V& v) { return v.m_document.HasNext(); }},
        {kCmdPreviousFile, kCmdPreviousFile, [](V& v, int) { v.m_document.ShowPreviousFile(); },
         [](const V& v) { return v.m_document.HasPrevious(); }},
        {kCmdFirstFile, kCmdFirstFile, [](V& v, int) { v.m_document.ShowFirstFile(); }, kHasJob},
        {kCmdLastFile, kCmdLastFile, [](V&, int) { QApplication::beep(); }, kHasJob},
        {kCmdApplyDown, kCmdApplyDown, [](V& v, int) { v.m_document.ApplyDown(); }, kHasJob},
        {kCmdDisableFile, kCmdDisableFile, [](V& v, int) { v.m_document.DisableFile(); }, kHasJob},
        {kCmdAutoPlay, kCmdAutoPlay,
         [](V& v, int) {
             // A second press stops playback. The row stays enabled while playing even when no
             // next file is left, so it can still be switched off.
             if (v.m_playing) return v.StopPlaying();
             v.m_playing = true;
             v.Play();
         },
         [](const V& v) { return v.m_playing || v.m_document.HasNext(); }, [](const V& v) { return v.m_playing; }},
        {kCmdStamp, kCmdStamp, [](V& v, int) { v.m_frame.RunCommand(kCmdCreateStamp); }, kAlways},
        {kCmdCloseViewer, kCmdCloseViewer,
         [](V& v, int) {
             // If SaveModified returns false the viewer stays open. OnCommand touches no member
             // once this handler returns, which should stay so because the view has just been
             // handed over for closing.
             if (v.SaveModified()) v.m_frame.Documents().CloseDocument(&v);
         },
         kAlways},
        {kCmdViewFile, kCmdViewFile, nullptr, [](const V&) { return false; }},
        {kCmdViewFileButton, kCmdViewFileButton, nullptr, [](const V&) { return false; }},

        {kCmdUndo, kCmdUndo, [](V& v, int) { v.Restore(v.m_history.Undo()); },
         [](const V& v) { return v.m_history.CanUndo(); }},
        {kCmdRedo, kCmdRedo, [](V& v, int) { v.Restore(v.m_history.Redo()); },
         [](const V& v) { return v.m_history.CanRedo(); }},
    };
    // Checked while compiling, for this table only. Ids such as kCmdMirror also appear in
    // kPictureCommands on purpose.
    static_assert(HasEachNumberOnce(kCommands));
    return kCommands;
}

// Returns null for ids outside the table, including those known only to kPictureCommands.
const CAlignmentViewerView::Command* CAlignmentViewerView::FindCommand(int id) {
    const auto commands = Commands();
    const auto found = std::ranges::find_if(
        commands, [id](const Command& command) { return id >= command.first && id <= command.last; });
    // The span refers to the static table, so this is the address of the row itself and not of a
    // copy.
    return found == commands.end() ? nullptr : &*found;
}

// An empty result means that neither table knows the id, which differs from a known command that
// is disabled. The order of the tests matters: loading, then a missing layer, and only then the
// row's callbacks, which rely on the layer.
std::optional<CommandState> CAlignmentViewerView::GetCommandState(int id) const {
    const Command* const command = FindCommand(id);
    if (!command && std::ranges::find(kPictureCommands, id, &PictureCommand::id) == std::end(kPictureCommands))
        return std::nullopt;
    // While loading, every known command is disabled, even opening and closing.
    if (m_renderer->IsLoading()) return CommandState{.enabled = false, .needs = "The drawing is still being read"};
    if (!Layer())
        return CommandState{.enabled = command && (id == kCmdFileOpen || id == kCmdStamp || id == kCmdCloseViewer),
                            .needs = "Open a drawing first"};
    // An id found only in kPictureCommands, such as kCmdBestFit, has no row here and so is enabled
    // and unchecked.
    return CommandState{.enabled = !command || !command->enabled || command->enabled(*this),
                        .checked = command && command->checked && command->checked(*this)};
}

// Returns false only for an unknown id. A disabled command counts as handled, though nothing is
// run for it.
bool CAlignmentViewerView::OnCommand(int id) {
    // Comes before the state is computed, and happens for unknown and disabled ids too.
    m_document.FollowPlacement();
    const std::optional<CommandState> state = GetCommandState(id);
    if (!state) return false;
    if (!state->enabled) return true;
    // Any other enabled command ends playback before it runs. kCmdAutoPlay is left out because its
    // handler needs m_playing as it stood to choose between stopping and starting.
    if (id != kCmdAutoPlay) StopPlaying();
    if (const Command* command = FindCommand(id); command && command->run) {
        command->run(*this, id);
        return true;
    }
    const auto picture = std::ranges::find(kPictureCommands, id, &PictureCommand::id);
    if (picture == std::end(kPictureCommands)) return true;
    // Set for every picture command, so one without a value sends 0 instead of the angle left by
    // an earlier rotation.
    m_event.angle = picture->value;
    Send(picture->code);
    return true;
}
