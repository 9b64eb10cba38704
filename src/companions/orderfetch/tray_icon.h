#pragma once

#include <QSystemTrayIcon>
#include <QTimer>

/// The downloader's icon in the notification area, there while its window is hidden.
class CTrayIcon : public QObject {
public:
    explicit CTrayIcon(QWidget& window);
    /// Hides the window behind the icon; minimises it where there is no notification area. Moving tells of work going
    /// on.
    void HideWindow(bool moving);
    void ShowWindow();

private:
    void ShowFrame(int frame);

    QWidget& m_window;
    QSystemTrayIcon m_icon;
    QTimer m_timer;
    int m_frame = 0;
};
