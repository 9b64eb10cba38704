#pragma once

#include <QCursor>
#include <QRubberBand>
#include <functional>

#include "render/view/event_manager.h"

class QMouseEvent;

QCursor ToolCursor(ViewerTool tool, double ratio);

/// Turns what the left button and the wheel do on a sheet into image commands, by the tool.
class SheetMouse {
public:
    explicit SheetMouse(QWidget& canvas) : m_band(new QRubberBand(QRubberBand::Rectangle, &canvas)) {}

    std::function<IntPoint(const QPointF&)> toPicture;
    std::function<void(CEventInfo&)> send;

    bool IsDown() const { return m_down; }
    bool IsMoving() const { return m_down && m_moved; }
    QPointF Start() const { return m_start; }
    /// Something came between: the next release does nothing.
    void Cancel();
    void Press(ViewerTool tool, const QPointF& at);
    void Move(const QPointF& at);
    /// True when the sheet may have changed.
    bool Release(const QPointF& at);
    /// One command for each whole step.
    void Wheel(const QPointF& at, int delta);
    /// The right button with the zoom tool.
    void ZoomOut(const QPointF& at);

private:
    void Send(ImageCommand code);

    QRubberBand* const m_band;
    CEventInfo m_event;
    QPointF m_start;
    bool m_down = false, m_moved = false;
    int m_wheel = 0;  // what is left of a step
};
