#pragma once

#include <QImage>
#include <QWidget>
#include <optional>
#include <string>

#include "drawing/stamps/stamp_renderer.h"

/// Shows a stamp as it is printed, in its own size or smaller when it doesn't fit, and what is wrong with it.
class CStPreviewPane : public QWidget {
public:
    explicit CStPreviewPane(QWidget* parent = nullptr);
    void SetStamp(const CStampState& state);
    /// The lines before they are turned, inches.
    QSizeF StampSize() const;
    const QString& Problem() const { return m_problem; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QImage Picture(double scale) const;

    std::optional<CStampRenderer> m_stamp;
    QString m_problem;
    QImage m_picture;  // of the last painting
    double m_pictureScale = 0;
};

/// Shows where a stamp comes to lie on a sheet.
class CStPositionPane : public QWidget {
public:
    /// Inches.
    explicit CStPositionPane(QSizeF sheet, QWidget* parent = nullptr);
    void SetStamp(const CStampState& state, QSizeF size);
    /// The turned stamp on the sheet, inches.
    QPolygonF Place() const;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    const QSizeF m_sheet;
    QSizeF m_stamp;
    double m_degrees = 0;  // counter-clockwise
    int m_anchor = 0;
    QPointF m_offset;
};
