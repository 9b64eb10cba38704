#pragma once

#include <QAbstractScrollArea>
#include <QTimer>

#include "windows/controls/documents.h"
#include "windows/viewers/sheet_mouse.h"
#include "windows/viewers/thumbnail_grid.h"
#include "windows/viewers/thumbnail_sheet.h"

class CDVImageViewerWnd;
class IMainFrame;

/// One enabled file of the job.
struct CThumbElement {
    uint64_t file = 0;  // runtimeId
    QString label;
    bool selected = false;
    ViewerTool tool = ViewerTool::DragImage;
    std::optional<ThumbnailSheet::Closer> closer;

    std::vector<CImageCommandState> printed;  // what the picture shows
    QImage picture;
    QRectF filePlace;  // in the picture
    bool isDrawn = false;
    std::shared_ptr<ThumbnailSheet> drawing;  // under way
};

/// The files of a job as pictures. They are made on several threads, those in sight first, and only as many are kept as
/// fit into a fixed amount of memory. Commands change the selected ones, and the job has the new values when they end.
class CThumbViewView : public QAbstractScrollArea, public IDocumentView {
    Q_OBJECT
public:
    /// The job is the one whose iterator the main window has.
    explicit CThumbViewView(IMainFrame& frame);
    ~CThumbViewView() override;

    using ElementPtr = std::shared_ptr<CThumbElement>;
    const std::vector<ElementPtr>& Elements() const { return m_elements; }
    ThumbnailGrid Grid() const;
    /// 25 to 125.
    void SetScale(int scale);
    /// A SheetCommand, for the selected ones.
    void RunCommand(int command);
    /// Null while the thumbnails are seen.
    CDVImageViewerWnd* Viewer() const { return m_viewer; }

    // ---- IDocumentView ----
    QWidget* Widget() override { return this; }
    WindowHandle Messages() const override { return m_receiver.Handle(); }
    bool OnInitialUpdate() override;
    std::string Path() const override { return {}; }
    bool OnCommand(int) override { return false; }
    std::optional<CommandState> GetCommandState(int) const override { return std::nullopt; }
    void OnActivateView(bool active) override;
    /// Asks about pens edited in the viewer; all else that was changed is in the job already.
    bool SaveModified() override;

protected:
    bool viewportEvent(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void scrollContentsBy(int, int) override;

private:
    // The job and the pictures: thumbnail_view.cpp
    void Follow();
    void MakePictures();
    void Start(const ElementPtr& element);
    void OnDrawn(const ElementPtr& element, const std::shared_ptr<ThumbnailSheet>& sheet);
    void Take(CThumbElement& element, const ThumbnailSheet& sheet);
    void Change(const std::vector<ElementPtr>& elements, const ThumbnailSheet::Change& change);
    std::vector<ElementPtr> Selected() const;
    IntSize PictureSize() const;
    void LayOut();

    // What is seen and done: thumbnail_input.cpp
    void Paint();
    void PaintElement(QPainter& painter, int index);
    QPoint Offset() const;
    int ElementAt(QPoint at) const;
    void OnPress(const QMouseEvent& event);
    void OnMove(const QMouseEvent& event);
    void OnRelease(const QMouseEvent& event);
    void OnDoubleClick(const QMouseEvent& event);
    void ShowMenu(QPoint position);
    void SetFocused(int index);
    void SelectAll(bool selected);
    void SetTool(const std::vector<ElementPtr>& elements, ViewerTool tool);
    std::optional<CImageCommandState> CommonMargins(const std::vector<ElementPtr>& elements) const;
    void AskScale();
    void OpenViewer(int index);
    void ShowInViewer(int index);
    void CloseViewer();
    void DropViewer();

    IMainFrame& m_frame;
    const PlotListIteratorPointer m_job;
    MessageReceiver m_receiver;
    std::vector<ElementPtr> m_elements;
    int m_scale = 75, m_focused = 0, m_running = 0;
    bool m_changing = false, m_closed = false;
    QTimer m_follow;
    SheetMouse m_mouse;
    std::vector<CEventInfo> m_events;  // of the button that is held
    ElementPtr m_pressed;
    QPointF m_draggedTo;
    QRubberBand* m_band;               // chooses several
    QPoint m_bandStart;
    CDVImageViewerWnd* m_viewer = nullptr;
};
