#pragma once

#include <QWidget>

#include "windows/viewers/alignment_document.h"
#include "windows/viewers/sheet_mouse.h"

class QLabel;
class QToolButton;

/// The alignment viewer without a document window of its own, to be put into another window: one file of the job with
/// its overlays on its sheet. What the operator changes is in the job at once.
class CDVImageViewerWnd : public QWidget {
    Q_OBJECT
public:
    /// The job is the one whose iterator the main window has.
    explicit CDVImageViewerWnd(IMainFrame& frame, QWidget* parent = nullptr);
    ~CDVImageViewerWnd() override;

    /// The place is "3 of 40".
    void ShowFile(_tagPlotListItemData& file, const QString& place, bool hasPrevious, bool hasNext);
    /// Reads the job again when it was changed elsewhere.
    void FollowJob();
    CDisplayRenderer& Renderer() { return *m_renderer; }
    CAlignmentViewerDoc& Document() { return m_document; }
    /// A SheetCommand.
    void RunCommand(int command);
    ViewerTool GetImageActionTool() const { return m_tool; }
    void SetImageActionTool(ViewerTool tool);

signals:
    void NavigateBack();
    void Step(int direction);

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    bool OnKey(int key);
    void Trim(int command);

    const PlotListIteratorPointer m_job;
    CDisplayRenderer* const m_renderer;
    CAlignmentViewerDoc m_document;
    SheetMouse m_mouse;
    ViewerTool m_tool = ViewerTool::DragImage;
    bool m_measuring = false;
    QLabel* m_title;
    QToolButton *m_previous, *m_next;
};
