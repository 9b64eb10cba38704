/*
 * Turns presses, moves, releases and wheel turns into image commands, with one m_event that is
 * filled step by step and sent again and again. Press fixes the tool and the start, Move and
 * Release go by that tool, and Cancel makes a later Release do nothing. A crop is the exception:
 * it only draws a rubber band until the button is let go.
 */
#include "windows/viewers/sheet_mouse.h"

#include <QApplication>
#include <cstdlib>
#include <utility>

#include "windows/controls/house_style.h"

namespace {
// Qt's angle delta for one notch of a common wheel; finer devices send smaller parts.
constexpr int kWheelStep = 120;
}

QCursor ToolCursor(ViewerTool tool, double ratio) {
    switch (tool) {
        case ViewerTool::DragImage: return Qt::SizeAllCursor;
        case ViewerTool::Crop: return Qt::CrossCursor;
        case ViewerTool::ZoomByClick:
        case ViewerTool::ZoomRectangle:
        // The hot spot is the point 10, 10 of the 24 pixel icon.
        case ViewerTool::Pan: return QCursor(HouseIcon("zoom").pixmap(QSize(24, 24), ratio), 10, 10);
        default: return {};
    }
}

void SheetMouse::Send(ImageCommand code) {
    m_event.code = code;
    send(m_event);
}

void SheetMouse::Cancel() {
    m_down = false;
    m_band->hide();
}

void SheetMouse::Press(ViewerTool tool, const QPointF& at) {
    m_down = true;
    m_moved = false;
    m_start = at;
    m_event.mode = tool;
    m_event.downPoint = toPicture(at);
    m_event.buttonHeld = true;
    if (tool == ViewerTool::Crop) {
        m_band->setGeometry(QRect(at.toPoint(), QSize()));
        m_band->show();
    } else {
        Send(ImageCommand::ButtonDown);
    }
}

void SheetMouse::Move(const QPointF& at) {
    // An unsteady click moves no drawing.
    if (!m_down || (!m_moved && (at - m_start).manhattanLength() < QApplication::startDragDistance())) return;
    m_moved = true;
    if (m_event.mode == ViewerTool::Crop) {
        m_band->setGeometry(QRectF(m_start, at).normalized().toRect());
    } else if (m_event.mode == ViewerTool::DragImage) {
        m_event.movePoint = toPicture(at);
        Send(ImageCommand::PointerMove);
        m_event.downPoint = m_event.movePoint;  // the next step goes on from there
    }
}

bool SheetMouse::Release(const QPointF& at) {
    // Clears the flag in any case, so a second release, or one after Cancel, sends nothing.
    if (!std::exchange(m_down, false)) return false;
    m_band->hide();
    if (m_event.mode == ViewerTool::Crop) {
        // Normalized, so a band may be drawn from any corner.
        const QRectF band = QRectF(m_start, at).normalized();
        const IntPoint from = toPicture(band.topLeft()), to = toPicture(band.bottomRight());
        m_event.cropRect = {from.x, from.y, to.x, to.y};
        // Checked in picture units: a crop without an area is dropped and nothing is sent.
        if (m_event.cropRect.IsEmpty()) return false;
        m_event.cropMode = true;
        Send(ImageCommand::ButtonDown);
        return true;
    }
    m_event.buttonHeld = false;
    Send(ImageCommand::ButtonUp);
    return m_moved || m_event.mode == ViewerTool::ZoomByClick;
}

void SheetMouse::Wheel(const QPointF& at, int delta) {
    // Parts of a step add up: 50 and then 100 make 150, which gives one step and leaves 30.
    // Division and remainder both cut towards zero, so turning back works alike: -200 on top of
    // that 30 makes -170, one step back with -50 left.
    m_wheel += delta;
    const int steps = m_wheel / kWheelStep;
    m_wheel %= kWheelStep;
    for (int i = 0; i < std::abs(steps); ++i) {
        m_event.mode = ViewerTool::ZoomByClick;
        // Asked anew for each step, as the command before may have changed what lies under the
        // pointer.
        m_event.downPoint = toPicture(at);
        m_event.wheelDelta = steps < 0 ? -kWheelStep : kWheelStep;
        Send(ImageCommand::Wheel);
    }
}

void SheetMouse::ZoomOut(const QPointF& at) {
    m_event.mode = ViewerTool::ZoomByClick;
    m_event.rightPoint = toPicture(at);
    Send(ImageCommand::RightButton);
}
