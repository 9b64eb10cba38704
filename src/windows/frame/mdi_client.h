#pragma once

#include <QMdiArea>
#include <QPixmap>
#include <functional>

/// The area of the document windows. What they leave free shows a colour or a picture, chosen by the values
/// DisplayMode, BkColor, FileName, OriginX and OriginY of the user's settings, takes files that are dropped on it, and
/// has a small menu.
class CMDIClient : public QMdiArea {
public:
    enum DisplayMode { kTile = 0, kCentre = 1, kStretch = 2, kAtOrigin = 3 };
    explicit CMDIClient(QWidget* parent);
    void LoadState();
    void SaveState() const;
    void SetBackgroundColor(const QColor& color);

    /// One window at a time, the others on tabs. It begins so, and comes back when a window is maximised.
    void ShowTabs();
    /// All windows side by side.
    void ShowWindows();

    std::function<void(const QStringList& files)> onDropped;
    /// A command of the menu.
    std::function<void(int command)> onCommand;

protected:
    void paintEvent(QPaintEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    QPixmap m_picture;
    QString m_file;
    QColor m_color;
    int m_mode = kTile, m_originX = 0, m_originY = 0;
};
