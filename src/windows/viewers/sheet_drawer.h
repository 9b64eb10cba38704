#pragma once

#include <QObject>
#include <functional>

#include "render/view/sheet_order.h"

/// Draws sheets on another thread, one at a time: of the orders that come meanwhile only the newest counts. UI thread.
class SheetDrawer : public QObject {
public:
    ~SheetDrawer() override { Drop(); }
    /// Asked when a drawing begins.
    std::function<SheetOrder()> makeOrder;
    std::function<void(SheetOrder& order, Result<SheetView> view)> onDrawn;

    /// What is quickly drawn is there at once.
    void Draw();
    bool IsDrawing() const { return m_drawing != nullptr; }
    /// The order under way is of no use any more: it stops soon.
    void Drop();

private:
    struct Drawing;
    void End(const std::shared_ptr<Drawing>& drawing);

    std::shared_ptr<Drawing> m_drawing;
    bool m_again = false;
};
