#pragma once

#include <QFrame>

#include "drawing/pen_set.h"

/// A pen as it draws: its shade and a line in its width.
class CPenPreviewWnd : public QFrame {
public:
    explicit CPenPreviewWnd(QWidget* parent = nullptr);
    void Show(const PenEntry& pen);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    PenEntry m_pen{};
};
