/*
 * Turns keyboard and mouse input on the renderer's canvas into viewer commands and pipeline
 * events. The event filter hands keys to a table lookup that ends in OnCommand, and mouse events
 * to the press, move, release and wheel handlers, which fill the shared m_event and send it on. A
 * press sets m_buttonDown and may show the rubber band; the release counts only while that flag is
 * set. While files are loading, events go to the base class untouched.
 */
#include <QContextMenuEvent>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QRubberBand>
#include <QScrollBar>
#include <algorithm>

#include "windows/controls/command_ids.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/controls/status_bar.h"
#include "windows/viewers/alignment_view.h"
#include "windows/viewers/pan_window.h"
#include "windows/viewers/status_texts.h"

namespace {

// Qt reports 120 for one notch of an ordinary wheel; fine wheels and touchpads send smaller parts.
constexpr int kWheelStep = 120;

/// Arrows count wherever they are; digits only on the keypad.
struct Key {
    int key;
    // Has to match exactly, so Ctrl+Shift+G finds nothing although Ctrl+G does.
    Qt::KeyboardModifiers modifiers;
    int command;
};
// The keypad's decimal key gives a period or a comma depending on the keyboard layout, so both
// lead to the same command.
const Key kKeys[] = {
    {Qt::Key_G, Qt::ControlModifier, kCmdAntialiased}, {Qt::Key_E, Qt::ControlModifier, kCmdEdgesOnly},
    {Qt::Key_R, Qt::ControlModifier, kCmdAutoPlay}, {Qt::Key_Left, Qt::ControlModifier, kCmdRotateLeft},
    {Qt::Key_Right, Qt::ControlModifier, kCmdRotateRight}, {Qt::Key_Down, Qt::ControlModifier, kCmdRotate180},
    {Qt::Key_Left, {}, kCmdRotateImageLeft}, {Qt::Key_Right, {}, kCmdRotateImageRight},
    {Qt::Key_Up, {}, kCmdPreviousFile}, {Qt::Key_Down, {}, kCmdNextFile},
    {Qt::Key_Home, {}, kCmdFirstFile}, {Qt::Key_End, {}, kCmdLastFile}, {Qt::Key_Delete, {}, kCmdDisableFile},
    {Qt::Key_Left, Qt::ShiftModifier, kCmdScrollLeft}, {Qt::Key_Right, Qt::ShiftModifier, kCmdScrollRight},
    {Qt::Key_Up, Qt::ShiftModifier, kCmdScrollUp}, {Qt::Key_Down, Qt::ShiftModifier, kCmdScrollDown},
    {Qt::Key_7, Qt::KeypadModifier, kCmdAlignTopLeft}, {Qt::Key_8, Qt::KeypadModifier, kCmdAlignTop},
    {Qt::Key_9, Qt::KeypadModifier, kCmdAlignTopRight}, {Qt::Key_4, Qt::KeypadModifier, kCmdAlignLeft},
    {Qt::Key_5, Qt::KeypadModifier, kCmdAlignCenter}, {Qt::Key_6, Qt::KeypadModifier, kCmdAlignRight},
    {Qt::Key_1, Qt::KeypadModifier, kCmdAlignBottomLeft}, {Qt::Key_2, Qt::KeypadModifier, kCmdAlignBottom},
    {Qt::Key_3, Qt::KeypadModifier, kCmdAlignBottomRight}, {Qt::Key_0, Qt::KeypadModifier, kCmdRotatePaper},
    {Qt::Key_Period, Qt::KeypadModifier, kCmdAlignTitleBlock}, {Qt::Key_Comma, Qt::KeypadModifier, kCmdAlignTitleBlock},
};

}  // namespace

bool CAlignmentViewerView::eventFilter(QObject* object, QEvent* event) {
    // The handlers below use the pipeline's layers, which aren't complete during a load.
    if (object != m_renderer->Canvas() || m_renderer->IsLoading()) return QWidget::eventFilter(object, event);
    switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick: OnPress(*static_cast<QMouseEvent*>(event)); return true;
        case QEvent::MouseMove: OnMove(*static_cast<QMouseEvent*>(event)); return false;  // the rulers follow too
        case QEvent::MouseButtonRelease: OnRelease(*static_cast<QMouseEvent*>(event)); return true;
        case QEvent::ContextMenu:
            event->accept();  // the window behind has a menu too
            if (const auto& menu = *static_cast<QContextMenuEvent*>(event);
                menu.reason() == QContextMenuEvent::Keyboard) {
                // Only the keyboard's menu is opened here; with the mouse, OnPress has already
                // dealt with the right button, and a second menu would follow.
                m_contextPoint = m_renderer->InPicture(menu.pos());
                ShowContextMenu(menu.globalPos());
            }
            return true;
        case QEvent::Wheel: OnWheel(*static_cast<QWheelEvent*>(event)); return true;
        case QEvent::KeyPress: {
            const auto& key = *static_cast<QKeyEvent*>(event);
            // False for a key without a command, which then goes on to the canvas.
            return OnKey(key.key(), key.modifiers());
        }
        default: return QWidget::eventFilter(object, event);
    }
}

bool CAlignmentViewerView::OnKey(int key, Qt::KeyboardModifiers modifiers) {
    // Works with any modifiers. Clearing m_buttonDown makes the release that still follows do
    // nothing, so a band given up here neither zooms nor crops.
    if (key == Qt::Key_Escape) {
        StopPlaying();
        m_buttonDown = false;
        m_band->hide();
        return true;
    }
    const bool digit = (key >= Qt::Key_0 && key <= Qt::Key_9) || key == Qt::Key_Period || key == Qt::Key_Comma;
    // Arrows on the keypad carry this modifier too and would miss their entries. Digits keep it: 4
    // on the keypad aligns left, while 4 in the top row finds nothing.
    if (!digit) modifiers &= ~Qt::KeypadModifier;
    const auto found =
        std::ranges::find_if(kKeys, [&](const Key& entry) { return entry.key == key && entry.modifiers == modifiers; });
    return found != std::end(kKeys) && OnCommand(found->command);
}

void CAlignmentViewerView::OnPress(const QMouseEvent& event) {
    StopPlaying();
    // Takes in what changed in the job first, so that a drag starts from the present placement.
    m_document.FollowPlacement();
    m_renderer->Canvas()->setFocus(Qt::MouseFocusReason);
    const IntPoint point = m_renderer->InPicture(event.position());
    if (event.button() == Qt::RightButton) {
        m_contextPoint = point;
        // Only this tool opens the menu with the right button; with the others the click goes to
        // the pipeline as a point.
        if (m_tool == ViewerTool::DragImage) return ShowContextMenu(event.globalPosition().toPoint());
        m_event.rightPoint = point;
        m_event.buttonHeld = false;
        return Send(ImageCommand::RightButton);
    }
    if (event.button() != Qt::LeftButton) return;
    m_buttonDown = true;
    m_event.downPoint = point;
    m_event.buttonHeld = true;
    // These two only draw a band for now; EndBand sends the event once the rectangle is known.
    if (m_tool == ViewerTool::ZoomRectangle || (m_tool == ViewerTool::Crop && m_cropMode)) {
        m_bandStart = event.position();
        m_band->setGeometry(QRect(m_bandStart.toPoint(), QSize()));
        m_band->show();
    } else if (m_tool == ViewerTool::Margins) {
        SetTool(ViewerTool::DragImage);
        // The click is used up by changing the tool, so its release must not send a ButtonUp.
        m_buttonDown = false;
    } else if (m_tool == ViewerTool::Crop) {
        // Without crop mode there is no band to draw, and the click takes the crop away instead.
        ClearCrop();
    } else {
        Send(ImageCommand::ButtonDown);
    }
}

void CAlignmentViewerView::OnMove(const QMouseEvent& event) {
    const IntPoint point = m_renderer->InPicture(event.position());
    // Needs no button: the pan window follows the bare pointer.
    if (m_tool == ViewerTool::Pan && m_panWindow) m_panWindow->Follow(point);
    if (m_band->isVisible()) {
        // Normalized because the pointer may go up or left of the start: from (50, 40) to (20, 10)
        // gives a band at (20, 10), 30 wide and 30 high.
        m_band->setGeometry(QRectF(m_bandStart, event.position()).normalized().toRect());
    } else if (m_buttonDown && m_tool == ViewerTool::DragImage) {
        // Recorded when the button is released.
        m_event.code = ImageCommand::PointerMove;
        // The event goes straight to the renderer, so code and tool are filled in here.
        m_event.mode = m_tool;
        m_event.movePoint = point;
        m_renderer->Dispatch(m_event);
    } else if (const CImageDrawState* layer = Layer(); layer && m_active) {
        const IntRect image = m_renderer->Pipeline().DrawStates().front()->transform->GetImageRect();
        // Right and bottom lie outside: in an image from 0 to 100, x = 99 counts and x = 100
        // doesn't.
        const bool onImage =
            point.x >= image.left && point.x < image.right && point.y >= image.top && point.y < image.bottom;
        const auto colour = onImage && layer->frameBuffer->look.colour ? m_renderer->ColourAt(point) : std::nullopt;
        // Also written without a colour, as the empty text removes what the last point left there.
        m_frame.StatusBar()->SetPaneTextSafe(
            0, colour ? QString::fromStdString(PenInformation(*layer->source, *colour)) : QString());
    }
}

void CAlignmentViewerView::OnRelease(const QMouseEvent& event) {
    // The exchange clears the flag and tells whether a press is still open; after Escape or a
    // click with the margins tool there is none.
    if (event.button() != Qt::LeftButton || !std::exchange(m_buttonDown, false)) return;
    if (m_band->isVisible()) {
        m_band->hide();
        return EndBand(QRectF(m_bandStart, event.position()).normalized());
    }
    m_event.buttonHeld = false;
    Send(ImageCommand::ButtonUp);
}

/// A click is an empty band.
void CAlignmentViewerView::EndBand(const QRectF& band) {
    const IntPoint from = m_renderer->InPicture(band.topLeft()), to = m_renderer->InPicture(band.bottomRight());
    const IntRect rect{from.x, from.y, to.x, to.y};
    if (m_tool == ViewerTool::ZoomRectangle) {
        m_event.zoomRect = rect;
        // Sent for an empty rectangle too, so a plain click reaches the pipeline as well.
        return Send(ImageCommand::ButtonDown);
    }
    // A click leaves crop mode and tool as they are, and the operator can draw the band again.
    if (rect.IsEmpty()) return;
    m_event.cropRect = rect;
    m_event.cropMode = true;
    // Sent while crop is still the tool; only then does the view go back to dragging, which makes
    // each crop a single action.
    Send(ImageCommand::ButtonDown);
    m_cropMode = false;
    SetTool(ViewerTool::DragImage);
}

void CAlignmentViewerView::OnWheel(const QWheelEvent& event) {
    // Parts of a notch add up over several events: three of 50 make 150, which gives one step and
    // leaves 30 for the next. Division rounds toward zero, so -150 gives one step back and leaves
    // -30.
    m_wheel += event.angleDelta().y();
    const int steps = m_wheel / kWheelStep;
    m_wheel %= kWheelStep;
    for (int i = 0; i < std::abs(steps); ++i) {
        if (m_tool == ViewerTool::DragImage) {
            // Steps above zero scroll up and those below scroll down, one command for each whole
            // step.
            OnCommand(steps < 0 ? kCmdScrollDown : kCmdScrollUp);
            continue;
        }
        // Worked out again for each step, since the one before may have moved the picture under
        // the pointer.
        m_event.downPoint = m_renderer->InPicture(event.position());
        // Carries a single step with its sign; a fast turn of three notches sends three events.
        m_event.wheelDelta = steps < 0 ? -kWheelStep : kWheelStep;
        Send(ImageCommand::Wheel);
    }
}
