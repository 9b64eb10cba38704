/*
 * Shows the surroundings of a point on the renderer's sheet, using a drawer of its own. Moving the
 * point or resizing asks for a new picture; onDrawn stores it, and painting shows the last one
 * stored.
 */
#include "windows/viewers/pan_window.h"

#include <QPainter>

CPanView::CPanView(CDisplayRenderer& renderer, QWidget* parent) : QDialog(parent, Qt::Tool), m_renderer(renderer) {
    setWindowTitle("Pan Window");
    setAttribute(Qt::WA_ShowWithoutActivating);
    resize(258, 212);
    const IntSize view = renderer.Pipeline().GetViewSize();
    m_point = {view.cx / 2, view.cy / 2};
    m_drawer.makeOrder = [this] { return SheetOrder::Around(m_renderer.Pipeline(), m_point, PictureSize()); };
    m_drawer.onDrawn = [this](SheetOrder& order, Result<SheetView> view) {
        // A failed drawing leaves an empty view on the paper.
        m_shown = ShownSheet::Of(view ? view.Value() : SheetView{}, order.Paper());
        update();
    };
}

IntSize CPanView::PictureSize() const {
    const IntPoint size = m_renderer.InPicture({double(width()), double(height())});
    return {size.x, size.y};
}

void CPanView::Follow(IntPoint point) {
    m_point = point;
    Refresh();
}

void CPanView::Refresh() {
    // The order reads the renderer's pipeline, which must not be touched while it loads.
    if (!m_renderer.IsLoading()) m_drawer.Draw();
}

void CPanView::resizeEvent(QResizeEvent*) { Refresh(); }

void CPanView::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), QColor(128, 128, 128));
    // Undoes Qt's scaling, so that the picture is painted in device pixels.
    painter.scale(1 / devicePixelRatioF(), 1 / devicePixelRatioF());
    m_shown.Paint(painter, m_shown.paper);
}
