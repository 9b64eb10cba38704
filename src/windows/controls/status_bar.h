#pragma once

#include <QStatusBar>
#include <vector>

class StatusPane;

/// The status bar of the main window: panes with a text and, in the full layout, an icon.
class CDVStatusBar : public QStatusBar {
    Q_OBJECT
public:
    explicit CDVStatusBar(QWidget* parent = nullptr);
    /// Simple: one pane. Full: message, paper size, image size, two zooms and offset.
    void SetLayout(bool simple);
    int PaneCount() const { return static_cast<int>(m_panes.size()); }
    /// Shown at once; a pane that doesn't exist is no mistake.
    void SetPaneTextSafe(int pane, const QString& text);
    QString PaneText(int pane) const;
    /// In the bar's coordinates.
    QRect PaneRect(int pane) const;
    /// -1 beside the panes.
    int HitTestPane(const QPoint& point) const;

signals:
    void PaneClicked(int pane, const QRect& rect);

protected:
    void mousePressEvent(QMouseEvent* event) override;

private:
    std::vector<StatusPane*> m_panes;
};
