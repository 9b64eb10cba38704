#pragma once

#include <QRect>
#include <algorithm>

/// Where the thumbnails stand: as many beside each other as the window takes. Points.
class ThumbnailGrid {
public:
    ThumbnailGrid(int count, int scale, int clientWidth)
        : m_cell(3 * scale + 45, 3 * scale + 110), m_count(count),
          m_columns(std::clamp(clientWidth / m_cell.width(), 1, std::max(count, 1))) {}

    int Columns() const { return m_columns; }
    QSize CellSize() const { return m_cell; }
    QSize Total() const {
        return m_count == 0
                   ? QSize(0, 0)
                   : QSize(m_columns * m_cell.width(), (m_count + m_columns - 1) / m_columns * m_cell.height());
    }
    QRect Cell(int index) const {
        return {QPoint(index % m_columns * m_cell.width(), index / m_columns * m_cell.height()), m_cell};
    }
    QRect Picture(int index) const { return Cell(index).adjusted(10, 10, -10, -50); }
    QRect Label(int index) const {
        const QRect cell = Cell(index);
        return {cell.left() + 10, cell.bottom() - 39, cell.width() - 15, 40};
    }

private:
    QSize m_cell;
    int m_count, m_columns;
};
