/*
 * Runs one drawing at a time on a worker thread and hands its result to onDrawn on the UI thread.
 * Draw starts one, or just sets m_again while one is under way, and End then starts the next with
 * a fresh order. Drop lets go of m_drawing, so a late result is ignored.
 */
#include "windows/viewers/sheet_drawer.h"

#include <QPointer>
#include <atomic>

#include "platform/messages.h"
#include "windows/controls/busy_work.h"

namespace {
constexpr std::chrono::milliseconds kAtOnce{20};
}

struct SheetDrawer::Drawing {
    SheetOrder order;
    Result<SheetView> view = SheetView{};
    std::atomic<bool> dropped = false;
    explicit Drawing(SheetOrder made) : order(std::move(made)) {
        // The lambda keeps this, so a Drawing must not move; the shared pointer holds it in place.
        order.StopWhen([this] { return dropped.load(); });
    }
};

void SheetDrawer::Draw() {
    m_again = IsDrawing();
    if (m_again) return;
    const auto drawing = m_drawing = std::make_shared<Drawing>(makeOrder());
    const std::shared_ptr<WaitEvent> done = BusyWork::Start([drawing, drawer = QPointer(this)] {
        drawing->view = drawing->order.Draw();
        PostToUi([drawing, drawer] {
            if (drawer) drawer->End(drawing);
        });
    });
    if (done->WaitFor(kAtOnce)) End(drawing);
}

void SheetDrawer::End(const std::shared_ptr<Drawing>& drawing) {
    // End can be reached twice, by the short wait in Draw and by the posted call; the second finds
    // m_drawing changed and does nothing.
    if (drawing != m_drawing) return;
    m_drawing.reset();
    onDrawn(drawing->order, std::move(drawing->view));
    if (m_again) Draw();
}

void SheetDrawer::Drop() {
    if (m_drawing) m_drawing->dropped = true;
    m_drawing.reset();
    m_again = false;
}
