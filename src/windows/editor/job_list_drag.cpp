#include <QApplication>
#include <QDrag>
#include <QDragEnterEvent>
#include <QMimeData>
#include <QPainter>
#include <QScrollBar>

#include "platform/text.h"
#include "windows/editor/job_list_ctrl.h"
#include "windows/editor/job_list_model.h"

// Rows are moved, with Ctrl copied, by dragging them onto another row; files come in from the desktop.

namespace {

const char kRowsFormat[] = "application/x-dravik-job-rows";

}  // namespace

QPixmap JobListCtrl::DragPicture() const {
    const std::vector<JobRowId> rows = m_job.SelectedRows();
    QString text = QString::fromStdString(ReadField(m_job.Record(rows.front())->name));
    text = fontMetrics().elidedText(text, Qt::ElideMiddle, 220);
    if (rows.size() > 1) text += QString(" + %1").arg(rows.size() - 1);
    const QSize size(fontMetrics().horizontalAdvance(text) + 16, fontMetrics().height() + 6);
    QPixmap picture(size * devicePixelRatioF());
    picture.setDevicePixelRatio(devicePixelRatioF());
    picture.fill(palette().color(QPalette::Active, QPalette::Highlight));
    QPainter painter(&picture);
    painter.setFont(font());
    painter.setPen(palette().color(QPalette::Active, QPalette::HighlightedText));
    painter.drawText(QRect({}, size), Qt::AlignCenter, text);
    return picture;
}

void JobListCtrl::startDrag(Qt::DropActions) {
    if (!m_job.HasSelection()) return;
    auto* data = new QMimeData;
    data->setData(kRowsFormat, {});
    auto* drag = new QDrag(this);
    drag->setMimeData(data);
    drag->setPixmap(DragPicture());
    drag->setHotSpot({-12, -8});
    // At the edges the list scrolls below a resting cursor.
    const auto scrolling = connect(verticalScrollBar(), &QScrollBar::valueChanged, this, [this] {
        if (state() == DraggingState) ShowDropTarget(viewport()->mapFromGlobal(QCursor::pos()));
    });
    drag->exec(Qt::MoveAction | Qt::CopyAction, Qt::MoveAction);
    disconnect(scrolling);
}

void JobListCtrl::dragEnterEvent(QDragEnterEvent* event) {
    const bool ownRows = event->source() == this && event->mimeData()->hasFormat(kRowsFormat);
    if (!ownRows && !event->mimeData()->hasUrls()) return event->ignore();
    setState(DraggingState);
    event->acceptProposedAction();
}

void JobListCtrl::dragMoveEvent(QDragMoveEvent* event) {
    QTreeView::dragMoveEvent(event);  // scrolls at the edges
    const bool ownRows = event->source() == this;
    if (ownRows) ShowDropTarget(event->position().toPoint());
    if (!ownRows) {
        event->setDropAction(Qt::CopyAction);
        event->accept();
    } else if (m_dropTarget != kNoRow) {
        event->setDropAction(event->modifiers() & Qt::ControlModifier ? Qt::CopyAction : Qt::MoveAction);
        event->accept();
    } else {
        event->ignore();
    }
}

void JobListCtrl::dragLeaveEvent(QDragLeaveEvent* event) {
    QTreeView::dragLeaveEvent(event);
    MarkDropTarget(kNoRow);
}

void JobListCtrl::dropEvent(QDropEvent* event) {
    stopAutoScroll();
    setState(NoState);
    MarkDropTarget(kNoRow);
    if (event->source() == this) {
        const bool copy = event->modifiers() & Qt::ControlModifier;
        event->setDropAction(copy ? Qt::CopyAction : Qt::MoveAction);
        event->accept();
        m_job.DropSelected(RowAt(event->position().toPoint()), copy);
        return;
    }
    QStringList paths;
    for (const QUrl& url : event->mimeData()->urls())
        if (url.isLocalFile()) paths << url.toLocalFile();
    event->setDropAction(Qt::CopyAction);
    event->accept();
    // The program that the files come from waits for the end of this call.
    if (!paths.isEmpty())
        QMetaObject::invokeMethod(
            this, [this, paths] { emit PathsDropped(paths); }, Qt::QueuedConnection);
}

void JobListCtrl::ShowDropTarget(const QPoint& position) {
    const JobRowId row = RowAt(position);
    MarkDropTarget(m_job.IsSelected(row) ? kNoRow : row);
}

void JobListCtrl::MarkDropTarget(JobRowId row) {
    if (m_dropTarget == row) return;
    m_dropTarget = row;
    viewport()->update();
}

void JobListCtrl::paintEvent(QPaintEvent* event) {
    QTreeView::paintEvent(event);
    if (m_job.RowCount() == 0) {
        QPainter painter(viewport());
        painter.setPen(palette().color(QPalette::Shadow));
        painter.drawText(viewport()->rect(), Qt::AlignCenter | Qt::TextWordWrap,
                         "Drop drawings here, or choose Add Files");
    }
    if (m_dropTarget == kNoRow) return;
    QRect row = visualRect(m_rows->IndexOf(m_dropTarget));
    row.setLeft(0);
    row.setRight(viewport()->width() - 1);
    QPainter painter(viewport());
    const QColor color = palette().color(QPalette::Active, QPalette::Highlight);
    // A line where files will stand; a frame around what takes the rows as its overlays.
    const bool before = !m_job.IsOverlay(m_dropTarget) && !m_job.IsOverlay(m_job.FirstSelected());
    if (before) painter.fillRect(QRect(row.left(), row.top() - 1, row.width(), 3), color);
    painter.setPen(color);
    if (!before) painter.drawRect(row.adjusted(0, 0, 0, -1));
}
