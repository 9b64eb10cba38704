#pragma once

#include <QDialog>

#include "windows/viewers/display_renderer.h"

/// The "Pan Window": what lies around the mouse, enlarged.
class CPanView : public QDialog {
public:
    CPanView(CDisplayRenderer& renderer, QWidget* parent);
    void Follow(IntPoint point);
    /// The sheet has changed.
    void Refresh();

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    IntSize PictureSize() const;

    CDisplayRenderer& m_renderer;
    SheetDrawer m_drawer;
    ShownSheet m_shown;
    IntPoint m_point;
};
