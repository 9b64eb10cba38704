/*
 * Swaps a window for an icon in the notification area and brings it back on a click. HideWindow
 * draws the first frame and, for a moving icon, starts the timer that steps through the others;
 * ShowWindow stops it again.
 */
#include "companions/orderfetch/tray_icon.h"

#include <QWidget>

#include "windows/controls/house_style.h"

namespace {
constexpr const char* kFrames[] = {"download", "download-2", "download-3"};
constexpr int kFrameTime = 500;  // milliseconds
}  // namespace

CTrayIcon::CTrayIcon(QWidget& window) : QObject(&window), m_window(window) {
    connect(&m_timer, &QTimer::timeout, this, [this] { ShowFrame(m_frame + 1); });
    connect(&m_icon, &QSystemTrayIcon::activated, this, [this](QSystemTrayIcon::ActivationReason reason) {
        // Many desktops tell only of single clicks.
        if (reason == QSystemTrayIcon::DoubleClick || reason == QSystemTrayIcon::Trigger) ShowWindow();
    });
}

void CTrayIcon::ShowFrame(int frame) {
    // Wraps round, so the timer can pass m_frame + 1 unchecked: with three frames, 2 + 1 gives 0.
    m_frame = frame % static_cast<int>(std::size(kFrames));
    m_icon.setIcon(HouseIcon(kFrames[m_frame]));
}

void CTrayIcon::HideWindow(bool moving) {
    if (!QSystemTrayIcon::isSystemTrayAvailable()) return m_window.showMinimized();
    ShowFrame(0);
    m_icon.setToolTip(m_window.windowTitle());
    m_icon.show();
    if (moving) m_timer.start(kFrameTime);
    m_window.hide();
}

void CTrayIcon::ShowWindow() {
    m_timer.stop();
    m_icon.hide();
    // Clears just this bit, so that a maximised window comes back maximised.
    m_window.setWindowState(m_window.windowState() & ~Qt::WindowMinimized);
    m_window.show();
    m_window.raise();
    m_window.activateWindow();
}
