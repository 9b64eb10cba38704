#pragma once

#include <QWidget>

/// A small sheet with a sample drawing, as the settings beside it place it. Lengths in inches.
class CImagePreview : public QWidget {
public:
    enum Anchor { kTopLeft = 0, kTopRight = 2, kBottomRight = 8, kByOffset = 9 };

    explicit CImagePreview(QWidget* parent = nullptr);
    void SetPaperSize(QSizeF size);
    void SetScale(double percent);
    /// Degrees, in quarters.
    void SetRotation(int degrees);
    void SetMirrored(bool mirrored);
    /// One of the nine places, rows from the top.
    void SetAnchor(int anchor);
    void SetPlacementOffset(QPointF offset);

    /// The drawing on the sheet.
    QRectF Place() const;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QSizeF m_sheet{36, 48};
    double m_scale = 1;
    int m_rotation = 0;
    bool m_mirrored = false;
    int m_anchor = kTopLeft;
    QPointF m_offset;
};
