#pragma once

#include <QImage>
#include <QWidget>

/// Shows with a sample drawing how a file will lie on its sheet: size, scale, turn, mirror and place.
class CImagePreview : public QWidget {
public:
    enum Anchor { kTopLeft, kTopCenter, kTopRight, kMiddleLeft, kCenter, kMiddleRight, kBottomLeft, kBottomCenter, kBottomRight, kByOffset };

    explicit CImagePreview(QWidget* parent = nullptr);

    /// "24x36" in any unit; a text without two sizes changes nothing.
    void SetPaperSize(const std::string& text);
    /// Percent.
    void SetScale(const std::string& text);
    void SetPortrait() { SetLandscape(false); }
    void SetLandscape() { SetLandscape(true); }
    /// Degrees clockwise in quarters: 0, 90, 180, 270.
    void SetRotation(int degrees);
    void ToggleMirror();
    void SetAnchor(Anchor anchor);
    /// In the unit of the paper.
    void SetPlacementOffset(const std::string& x, const std::string& y);

    QSizeF PaperSize() const { return m_paper; }
    /// Where the drawing lies on the sheet, in the unit of the paper.
    QRectF Drawing() const;
    QSize sizeHint() const override { return {180, 180}; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    void SetLandscape(bool landscape);

    QImage m_sample;
    QSizeF m_paper{36, 48};
    bool m_landscape = false, m_mirrored = false;
    int m_rotation = 0;
    double m_scale = 1;
    Anchor m_anchor = kTopLeft;
    QPointF m_offset;
};
