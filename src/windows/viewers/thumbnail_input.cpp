#include <QDialog>
#include <QDialogButtonBox>
#include <QLabel>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>
#include <QSlider>
#include <QVBoxLayout>
#include <algorithm>

#include "windows/controls/dialog_parts.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/viewers/image_viewer_window.h"
#include "windows/viewers/sheet_menu.h"
#include "windows/viewers/thumbnail_view.h"

namespace {

constexpr QColor kBehind(128, 128, 128), kShadow(0xC8, 0xC8, 0xC8), kSelected(0, 0, 0x84);
constexpr int kStartScale = 75;

}  // namespace

// ---- Painting -----------------------------------------------------------------------------------------------------

QPoint CThumbViewView::Offset() const { return {horizontalScrollBar()->value(), verticalScrollBar()->value()}; }

void CThumbViewView::Paint() {
    QPainter painter(viewport());
    painter.fillRect(viewport()->rect(), kBehind);
    painter.translate(-Offset());
    const QRect sight = viewport()->rect().translated(Offset());
    for (int i = 0; i < static_cast<int>(m_elements.size()); ++i)
        if (Grid().Cell(i).intersects(sight)) PaintElement(painter, i);
}

void CThumbViewView::PaintElement(QPainter& painter, int index) {
    const CThumbElement& element = *m_elements[static_cast<size_t>(index)];
    const QRect picture = Grid().Picture(index), label = Grid().Label(index);
    painter.fillRect(picture.translated(5, 5), kShadow);
    if (element.picture.isNull()) {
        painter.fillRect(picture, Qt::white);
        painter.setPen(Qt::darkGray);
        painter.drawText(picture, Qt::AlignCenter, "...");
    } else {
        painter.setRenderHint(QPainter::SmoothPixmapTransform,
                              element.picture.deviceIndependentSize().toSize() != picture.size());
        painter.drawImage(picture, element.picture);
    }
    if (m_pressed.get() == &element && m_mouse.IsMoving() && element.tool == ViewerTool::DragImage) {
        painter.save();
        painter.setClipRect(picture);
        painter.setPen(QPen(Qt::black, 1, Qt::DashLine));
        painter.drawRect(element.filePlace.translated(picture.topLeft() + m_draggedTo - m_mouse.Start()));
        painter.restore();
    }
    painter.fillRect(label, element.selected ? kSelected : QColor(Qt::white));
    painter.setPen(element.selected ? Qt::white : Qt::black);
    const QRect text = label.adjusted(6, 0, -6, 0);
    painter.drawText(text, Qt::AlignCenter,
                     painter.fontMetrics().elidedText(element.label, Qt::ElideMiddle, text.width()));
    if (index != m_focused || !hasFocus()) return;
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(element.selected ? Qt::white : Qt::black, 1, Qt::DotLine));
    painter.drawRect(label.adjusted(2, 2, -3, -3));
}

// ---- Mouse --------------------------------------------------------------------------------------------------------

int CThumbViewView::ElementAt(QPoint at) const {
    for (int i = 0; i < static_cast<int>(m_elements.size()); ++i)
        if (Grid().Picture(i).contains(at + Offset()) || Grid().Label(i).contains(at + Offset())) return i;
    return -1;
}

bool CThumbViewView::viewportEvent(QEvent* event) {
    switch (event->type()) {
        case QEvent::Paint: Paint(); return true;
        case QEvent::MouseButtonPress: OnPress(*static_cast<QMouseEvent*>(event)); return true;
        case QEvent::MouseMove: OnMove(*static_cast<QMouseEvent*>(event)); return true;
        case QEvent::MouseButtonRelease: OnRelease(*static_cast<QMouseEvent*>(event)); return true;
        case QEvent::MouseButtonDblClick: OnDoubleClick(*static_cast<QMouseEvent*>(event)); return true;
        case QEvent::ContextMenu: {
            const auto& menu = *static_cast<QContextMenuEvent*>(event);
            event->accept();
            const int index = ElementAt(menu.pos());
            if (menu.reason() == QContextMenuEvent::Keyboard)
                ShowMenu(viewport()->mapToGlobal(Grid().Label(m_focused).center() - Offset()));
            else if (index < 0 || m_elements[static_cast<size_t>(index)]->tool != ViewerTool::ZoomByClick ||
                     !Grid().Picture(index).contains(menu.pos() + Offset()))
                ShowMenu(menu.globalPos());
            return true;
        }
        default: return QAbstractScrollArea::viewportEvent(event);
    }
}

void CThumbViewView::OnPress(const QMouseEvent& event) {
    const QPoint at = event.position().toPoint();
    const int index = ElementAt(at);
    if (index < 0) {
        if (event.button() != Qt::LeftButton) return;
        m_bandStart = at;
        m_band->setGeometry(QRect(at, QSize()));
        m_band->show();
        return;
    }
    SetFocused(index);
    const ElementPtr element = m_elements[static_cast<size_t>(index)];
    const bool onPicture = Grid().Picture(index).contains(at + Offset());
    m_events.clear();
    m_pressed = element;
    if (event.button() == Qt::RightButton && onPicture && element->tool == ViewerTool::ZoomByClick) {
        m_mouse.ZoomOut(event.position());
        OnRelease(event);
    } else if (event.button() == Qt::LeftButton && onPicture && !element->picture.isNull()) {
        m_mouse.Press(element->tool, event.position());
    } else if (event.button() == Qt::LeftButton) {
        element->selected = !element->selected;
    }
    viewport()->update();
}

void CThumbViewView::OnMove(const QMouseEvent& event) {
    const QPoint at = event.position().toPoint();
    if (m_band->isVisible()) m_band->setGeometry(QRect(m_bandStart, at).normalized());
    if (m_mouse.IsDown()) {
        m_draggedTo = event.position();
        m_mouse.Move(m_draggedTo);
        return viewport()->update();
    }
    const int index = ElementAt(at);
    const bool onPicture = index >= 0 && Grid().Picture(index).contains(at + Offset());
    const ViewerTool tool = onPicture ? m_elements[static_cast<size_t>(index)]->tool : ViewerTool::DragImage;
    // Dragging is what a thumbnail always does: the plain pointer stays.
    viewport()->setCursor(tool == ViewerTool::DragImage ? QCursor(Qt::ArrowCursor)
                                                        : ToolCursor(tool, devicePixelRatioF()));
}

void CThumbViewView::OnRelease(const QMouseEvent& event) {
    if (m_band->isVisible()) {
        m_band->hide();
        const QRect band = m_band->geometry().translated(Offset());
        for (int i = 0; i < static_cast<int>(m_elements.size()); ++i)
            if (Grid().Label(i).intersects(band)) m_elements[static_cast<size_t>(i)]->selected = true;
        return viewport()->update();
    }
    const ElementPtr element = std::exchange(m_pressed, nullptr);
    if (!element) return;
    const int under = ElementAt(event.position().toPoint());
    if (m_mouse.IsMoving() && element->tool == ViewerTool::DragImage && under >= 0 &&
        m_elements[static_cast<size_t>(under)] != element) {
        m_mouse.Cancel();  // files are sorted in the job's list
        m_events.clear();
        return viewport()->update();
    }
    m_pressed = element;
    const bool wasDown = m_mouse.IsDown(),
               changes = m_mouse.Release(event.position()) || (!wasDown && !m_events.empty());
    m_pressed.reset();
    const std::vector<CEventInfo> events = std::exchange(m_events, {});
    if (!changes) {
        if (wasDown && element->tool == ViewerTool::DragImage) element->selected = !element->selected;
        return viewport()->update();
    }
    const bool zooms = element->tool == ViewerTool::ZoomByClick;
    if (element->tool == ViewerTool::Crop) element->tool = ViewerTool::DragImage;
    const auto closer = std::make_shared<ThumbnailSheet::Closer>();
    Change({element}, [events, closer, keeps = zooms || element->closer](CAVGraphicsPipeline& sheet) {
        for (CEventInfo command : events) sheet.Dispatch(command);
        const CImageTransform& view = *sheet.FindCurrentDrawState()->transform;
        *closer = {view.GetScale(), view.GetScroll()};
        return keeps;
    });
    if (zooms) element->closer = *closer;
}

/// The picture is enlarged here; the name opens the file as the job editor does.
void CThumbViewView::OnDoubleClick(const QMouseEvent& event) {
    const QPoint at = event.position().toPoint();
    const int index = ElementAt(at);
    if (event.button() != Qt::LeftButton || index < 0) return;
    const ElementPtr element = m_elements[static_cast<size_t>(index)];
    const bool onPicture = Grid().Picture(index).contains(at + Offset());
    if (onPicture && element->tool != ViewerTool::DragImage) return OnPress(event);
    element->selected = !element->selected;  // the first click changed it
    if (onPicture) return OpenViewer(index);
    viewport()->update();
    _tagPlotListItemData* const item = m_job ? m_job->FindItem(element->file) : nullptr;
    auto* const editor = item ? dynamic_cast<IDocumentView*>(m_job->GetView()) : nullptr;
    if (!editor) return;
    m_job->SelectItem(item);
    editor->OnCommand(kCmdViewFile);
}

void CThumbViewView::resizeEvent(QResizeEvent* event) {
    QAbstractScrollArea::resizeEvent(event);
    if (m_viewer) m_viewer->setGeometry(rect());
    LayOut();
}

void CThumbViewView::scrollContentsBy(int, int) {
    viewport()->update();
    MakePictures();
}

// ---- Keys ---------------------------------------------------------------------------------------------------------

void CThumbViewView::SetFocused(int index) {
    m_focused = std::clamp(index, 0, std::max(static_cast<int>(m_elements.size()) - 1, 0));
    const QRect cell = Grid().Cell(m_focused), sight = viewport()->rect().translated(Offset());
    if (cell.top() < sight.top()) verticalScrollBar()->setValue(cell.top());
    else if (cell.bottom() > sight.bottom())
        verticalScrollBar()->setValue(std::min(cell.bottom() - sight.height() + 1, cell.top()));
    viewport()->update();
}

void CThumbViewView::keyPressEvent(QKeyEvent* event) {
    if (m_elements.empty()) return;
    const int row = Grid().Columns(), rows = std::max(viewport()->height() / Grid().CellSize().height(), 1);
    switch (event->key()) {
        case Qt::Key_Left: return SetFocused(m_focused - 1);
        case Qt::Key_Right: return SetFocused(m_focused + 1);
        case Qt::Key_Up: return m_focused >= row ? SetFocused(m_focused - row) : void();
        case Qt::Key_Down: return SetFocused(m_focused + row);
        case Qt::Key_PageUp: return SetFocused(m_focused - row * rows);
        case Qt::Key_PageDown: return SetFocused(m_focused + row * rows);
        case Qt::Key_Home: return SetFocused(0);
        case Qt::Key_End: return SetFocused(static_cast<int>(m_elements.size()) - 1);
        case Qt::Key_Space: {
            bool& selected = m_elements[static_cast<size_t>(m_focused)]->selected;
            selected = !selected;
            return viewport()->update();
        }
        case Qt::Key_Return:
        case Qt::Key_Enter: return OpenViewer(m_focused);
        case Qt::Key_Escape:
            m_mouse.Cancel();
            m_band->hide();
            return SetTool(m_elements, ViewerTool::DragImage);
        default:
            if (event->key() == Qt::Key_A && event->modifiers() == Qt::ControlModifier) SelectAll(true);
            else QAbstractScrollArea::keyPressEvent(event);
    }
}

// ---- Commands -----------------------------------------------------------------------------------------------------

void CThumbViewView::SelectAll(bool selected) {
    for (const ElementPtr& element : m_elements) element->selected = selected;
    viewport()->update();
}

/// Without the zoom tool a thumbnail shows its whole sheet.
void CThumbViewView::SetTool(const std::vector<ElementPtr>& elements, ViewerTool tool) {
    for (const ElementPtr& element : elements) {
        element->tool = tool;
        if (tool == ViewerTool::ZoomByClick || !element->closer) continue;
        element->closer.reset();
        element->isDrawn = false;
        if (element->drawing) element->drawing->Stop();
    }
    MakePictures();
}

void CThumbViewView::ShowMenu(QPoint position) {
    if (!m_elements.empty())
        ShowSheetMenu(this, position, true, !Selected().empty(), [this](int command) { RunCommand(command); });
}

/// The margins that all these sheets have, with the smallest of their papers; nothing where they differ.
std::optional<CImageCommandState> CThumbViewView::CommonMargins(const std::vector<ElementPtr>& elements) const {
    std::optional<CImageCommandState> common;
    for (const ElementPtr& element : elements) {
        const _tagPlotListItemData* const item = m_job ? m_job->FindItem(element->file) : nullptr;
        if (!item) continue;
        const CImageCommandState sheet = PrintedStates(*item->file).front();
        if (!common) common = sheet;
        if (common->margins != sheet.margins) return std::nullopt;
        common->paperWidth = std::min(common->paperWidth, sheet.paperWidth);
        common->paperHeight = std::min(common->paperHeight, sheet.paperHeight);
    }
    return common;
}

void CThumbViewView::RunCommand(int command) {
    const std::vector<ElementPtr> selected = Selected();
    SheetRect sides;
    switch (command) {
        case kThumbnailZoom: return AskScale();
        case kThumbnailSelectAll: return SelectAll(true);
        case kThumbnailClearAll: return SelectAll(false);
        case kSheetDrag: return SetTool(selected, ViewerTool::DragImage);
        case kSheetZoom: return SetTool(selected, ViewerTool::ZoomByClick);
        case kSheetCropSet: return SetTool(selected, ViewerTool::Crop);
        case kSheetMargins:
        case kSheetBorders: {
            const auto sheet = CommonMargins(selected);
            const auto asked = AskSides(command, sheet ? &*sheet : nullptr, this);
            if (!asked) return;
            sides = *asked;
            break;
        }
        default: break;
    }
    Change(selected, [command, sides](CAVGraphicsPipeline& sheet) {
        SheetRect given = sides;
        if (command == kSheetTrim || command == kSheetTrimScan) {
            const auto area =
                FindPrintableArea(sheet.DrawStates().back()->state, sheet.m_pJobSettings, command == kSheetTrimScan);
            if (!area) return false;
            given = *area;
        }
        CEventInfo event = PrepareSheetCommand(sheet, command, given);
        sheet.Dispatch(event);
        return false;
    });
}

/// The thumbnails follow the slider at once.
void CThumbViewView::AskScale() {
    QDialog dialog(this);
    dialog.setWindowTitle(ResText(kThumbnailZoom));
    auto* const slider = new QSlider(Qt::Horizontal);
    slider->setRange(25, 125);
    slider->setValue(kStartScale);
    slider->setMinimumWidth(260);
    slider->setAccessibleName(dialog.windowTitle());
    connect(slider, &QSlider::valueChanged, this, &CThumbViewView::SetScale);
    auto* const buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    auto* const layout = new QVBoxLayout(&dialog);
    layout->addWidget(slider);
    layout->addWidget(buttons);
    dialog.exec();
}

// ---- The viewer on top of them ------------------------------------------------------------------------------------

void CThumbViewView::OpenViewer(int index) {
    if (!m_job || m_viewer) return;
    m_frame.SetPlotListIterator(m_job.Get());
    m_viewer = new CDVImageViewerWnd(m_frame, this);
    connect(m_viewer, &CDVImageViewerWnd::NavigateBack, this, &CThumbViewView::CloseViewer);
    connect(m_viewer, &CDVImageViewerWnd::Step, this, [this](int direction) { ShowInViewer(m_focused + direction); });
    m_viewer->setGeometry(rect());
    m_viewer->raise();
    m_viewer->show();
    m_viewer->setFocus();
    ShowInViewer(index);
}

void CThumbViewView::ShowInViewer(int index) {
    if (!m_viewer->Document().KeepPens()) return;
    const int count = static_cast<int>(m_elements.size());
    _tagPlotListItemData* const item =
        m_job && index >= 0 && index < count ? m_job->FindItem(m_elements[static_cast<size_t>(index)]->file) : nullptr;
    if (!item) return;
    SetFocused(index);
    m_viewer->ShowFile(*item, QString("%1 of %2").arg(index + 1).arg(count), index > 0, index + 1 < count);
}

bool CThumbViewView::SaveModified() { return !m_viewer || m_viewer->Document().KeepPens(); }

void CThumbViewView::CloseViewer() {
    if (!m_viewer->Document().KeepPens()) return;
    m_viewer->hide();
    m_viewer->deleteLater();
    m_viewer = nullptr;
    setFocus();
    Follow();
    MakePictures();
}

/// Its file was deleted, or another job is shown: that one's question was about the pens, too.
void CThumbViewView::DropViewer() {
    const QPointer viewer = std::exchange(m_viewer, nullptr);
    viewer->hide();
    if (std::ranges::any_of(m_elements, [this](const ElementPtr& element) { return m_job->FindItem(element->file); }))
        viewer->Document().KeepPens(false);
    if (viewer) viewer->deleteLater();
}
