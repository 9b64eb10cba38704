#pragma once

#include <QWidget>

/// Inches, or millimetres, from one tick with a number to the next; 0: the scale is too small or too large for ticks.
double RulerStep(double pixelsPerUnit, bool metric);

/// Measures the sheet and follows the mouse. All lengths are pixels of the ruler.
class CRuler : public QWidget {
public:
    void SetScale(double pixelsPerInch, double origin);
    void SetMouse(int position);

protected:
    CRuler(Qt::Orientation orientation, QWidget* parent);
    void paintEvent(QPaintEvent* event) override;

private:
    const Qt::Orientation m_orientation;
    double m_pixelsPerInch = 0, m_origin = 0;
    int m_mouse = -1;
};

/// Along the sheet's width, from its left edge.
class CRulerHorz : public CRuler {
public:
    explicit CRulerHorz(QWidget* parent = nullptr) : CRuler(Qt::Horizontal, parent) {}
};
/// Along its height, from its lower edge upwards.
class CRulerVert : public CRuler {
public:
    explicit CRulerVert(QWidget* parent = nullptr) : CRuler(Qt::Vertical, parent) {}
};
