/*
 * Joins a sheet display, a row of buttons and the mouse tools in one widget. Input on the canvas
 * comes in through an event filter; gestures and menu commands become events that the renderer
 * dispatches, after which the document applies the settings. ShowFile, commands and the filter's
 * own handling stand still while the renderer is loading. Moving to another file is only
 * signalled: the owner answers with ShowFile.
 */
#include "windows/viewers/image_viewer_window.h"

#include <QContextMenuEvent>
#include <QKeyEvent>
#include <QLabel>
#include <QScopedValueRollback>
#include <QToolButton>
#include <QVBoxLayout>

#include "platform/paths.h"
#include "windows/controls/busy_work.h"
#include "windows/controls/house_style.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/viewers/sheet_menu.h"

// The document and the mouse are built from the renderer, so it has to stay declared before them.
// It starts without a parent and becomes a child of this widget through the layout, which means
// that it is deleted after those two members.
CDVImageViewerWnd::CDVImageViewerWnd(IMainFrame& frame, QWidget* parent)
    : QWidget(parent),
      m_job(frame.GetPlotListIterator()),
      m_renderer(new CDisplayRenderer),
      m_document(frame, *m_renderer, {}),
      m_mouse(*m_renderer->Canvas()),
      m_title(new QLabel) {
    setAutoFillBackground(true);
    m_renderer->HideRulers();
    auto* const bar = new QHBoxLayout;
    bar->setContentsMargins(4, 4, 4, 4);
    const auto add = [this, bar](const char* icon, const char* tip, auto&& act) {
        auto* const button = new QToolButton;
        button->setIcon(HouseIcon(icon));
        button->setToolTip(tip);
        button->setAccessibleName(tip);
        button->setAutoRaise(true);
        // A click on a button leaves the keyboard focus where it was, so Page Up, Page Down and
        // Esc go on working on the canvas.
        button->setFocusPolicy(Qt::NoFocus);
        connect(button, &QToolButton::clicked, this, act);
        bar->addWidget(button);
        return button;
    };
    add("thumbnails", "Back to the thumbnails (Esc)", [this] { emit NavigateBack(); });
    m_previous = add("left", "Previous file (Page Up)", [this] { emit Step(-1); });
    m_next = add("right", "Next file (Page Down)", [this] { emit Step(1); });
    m_title->setTextFormat(Qt::PlainText);
    bar->addWidget(m_title, 1);
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addLayout(bar);
    layout->addWidget(m_renderer, 1);
    setFocusProxy(m_renderer);

    m_mouse.toPicture = [this](const QPointF& at) { return m_renderer->InPicture(at); };
    m_mouse.send = [this](CEventInfo& event) { m_renderer->Dispatch(event); };
    m_renderer->Canvas()->installEventFilter(this);
    SetImageActionTool(m_tool);
}

// The canvas outlives the members that the filter uses, so the filter is taken off before they are
// destroyed.
CDVImageViewerWnd::~CDVImageViewerWnd() { m_renderer->Canvas()->removeEventFilter(this); }

void CDVImageViewerWnd::ShowFile(_tagPlotListItemData& file, const QString& place, bool hasPrevious, bool hasNext) {
    // The call is dropped, not put off, when the job is gone or a file is still loading; buttons
    // and title then keep describing the old file.
    if (!m_job || m_renderer->IsLoading()) return;
    m_mouse.Cancel();
    m_previous->setEnabled(hasPrevious);
    m_next->setEnabled(hasNext);
    // ShowCurrentFile is given no file, so the job's current one has to be set first. The title is
    // read after it for the same reason.
    m_job->SetCurrent(&file);
    m_document.ShowCurrentFile();
    m_title->setText(QString::fromStdString(GetFilePart(m_document.Title(), FilePart::Name)) + "   (" + place + ")");
}

void CDVImageViewerWnd::FollowJob() {
    // A reload in the middle of a drag, a measurement or a load would change the layers under it.
    // A call skipped here is not remembered.
    if (!m_renderer->IsLoading() && !m_measuring && !m_mouse.IsDown()) m_document.FollowJob();
}

void CDVImageViewerWnd::SetImageActionTool(ViewerTool tool) {
    m_tool = tool;
    // A gesture begun with the former tool must not be finished with the new one.
    m_mouse.Cancel();
    m_renderer->SetPointer(ToolCursor(tool, devicePixelRatioF()));
}

void CDVImageViewerWnd::RunCommand(int command) {
    CAVGraphicsPipeline& pipeline = m_renderer->Pipeline();
    // The layers are checked here because the code below, and Trim, take the last one without
    // asking again.
    if (m_renderer->IsLoading() || pipeline.DrawStates().empty()) return;
    SheetRect sides;
    switch (command) {
        case kSheetDrag: return SetImageActionTool(ViewerTool::DragImage);
        case kSheetZoom: return SetImageActionTool(ViewerTool::ZoomByClick);
        case kSheetCropSet: return SetImageActionTool(ViewerTool::Crop);
        case kSheetTrim:
        case kSheetTrimScan: return Trim(command);
        case kSheetMargins:
        case kSheetBorders: {
            // The dialog starts from the state of the last layer, which is the job file; overlays
            // come before it. Cancelling leaves the sheet as it is.
            const auto asked = AskSides(command, &pipeline.DrawStates().back()->state, this);
            if (!asked) return;
            sides = *asked;
            break;
        }
        default: break;
    }
    // Commands that need no sides arrive here with the default rectangle.
    CEventInfo event = PrepareSheetCommand(pipeline, command, sides);
    m_renderer->Dispatch(event);
    m_document.ApplySettings();
}

void CDVImageViewerWnd::Trim(int command) {
    const CImageCommandState& file = m_renderer->Pipeline().DrawStates().back()->state;
    std::optional<SheetRect> area;
    // While this is set FollowJob keeps out, so that the state behind the reference above is not
    // replaced during the measurement. The rollback clears it on every way out.
    const QScopedValueRollback measuring(m_measuring, true);
    BusyWork busy(*this);
    busy.Run([&] {
        area = FindPrintableArea(file, m_renderer->Pipeline().m_pJobSettings, command == kSheetTrimScan,
                                 [&busy] { return busy.IsStopped(); });
    });
    // Both are tested, as a stop may come when an area has already been found. Nothing is changed
    // then.
    if (!area || busy.IsStopped()) return;
    CEventInfo event = PrepareSheetCommand(m_renderer->Pipeline(), command, *area);
    m_renderer->Dispatch(event);
    m_document.ApplySettings();
}

bool CDVImageViewerWnd::OnKey(int key) {
    switch (key) {
        case Qt::Key_Escape:
            // Escape works in two steps: the first leaves a tool for dragging, the next goes back
            // to the thumbnails.
            if (m_tool == ViewerTool::DragImage) emit NavigateBack();
            else SetImageActionTool(ViewerTool::DragImage);
            return true;
        case Qt::Key_PageUp:
        case Qt::Key_Up: emit Step(-1); return true;
        case Qt::Key_PageDown:
        case Qt::Key_Down: emit Step(1); return true;
        default: return false;
    }
}

bool CDVImageViewerWnd::eventFilter(QObject* object, QEvent* event) {
    // Returning true keeps an event from the canvas, false lets the canvas handle it too.
    if (object != m_renderer->Canvas() || m_renderer->IsLoading()) return QWidget::eventFilter(object, event);
    switch (event->type()) {
        case QEvent::MouseButtonPress:
        // Qt sends a double click in place of the second press, so it has to count as a press, or
        // every other one of several quick clicks would be lost.
        case QEvent::MouseButtonDblClick: {
            const auto& mouse = *static_cast<QMouseEvent*>(event);
            m_renderer->Canvas()->setFocus(Qt::MouseFocusReason);
            if (mouse.button() == Qt::LeftButton) m_mouse.Press(m_tool, mouse.position());
            else if (mouse.button() == Qt::RightButton && m_tool == ViewerTool::ZoomByClick)
                m_mouse.ZoomOut(mouse.position());
            return true;
        }
        case QEvent::MouseMove: m_mouse.Move(static_cast<QMouseEvent*>(event)->position()); return false;
        case QEvent::MouseButtonRelease: {
            const auto& mouse = *static_cast<QMouseEvent*>(event);
            // Other buttons, and gestures for which Release returns false, end here without
            // settings being applied.
            if (mouse.button() != Qt::LeftButton || !m_mouse.Release(mouse.position())) return true;
            m_document.ApplySettings();
            // Cropping is for one time: after a finished crop the mouse drags again.
            if (m_tool == ViewerTool::Crop) SetImageActionTool(ViewerTool::DragImage);
            return true;
        }
        case QEvent::ContextMenu: {
            const auto& menu = *static_cast<QContextMenuEvent*>(event);
            event->accept();
            // With the other tools a right click opens no menu, as it zooms out in ZoomByClick.
            // The menu key works with all of them.
            if (m_tool == ViewerTool::DragImage || menu.reason() == QContextMenuEvent::Keyboard)
                ShowSheetMenu(this, menu.globalPos(), false, true, [this](int command) { RunCommand(command); });
            return true;
        }
        case QEvent::Wheel: {
            const auto& wheel = *static_cast<QWheelEvent*>(event);
            if (m_tool == ViewerTool::DragImage) return false;  // scrolls
            m_mouse.Wheel(wheel.position(), wheel.angleDelta().y());
            return true;
        }
        case QEvent::KeyPress: return OnKey(static_cast<QKeyEvent*>(event)->key());
        default: return QWidget::eventFilter(object, event);
    }
}
