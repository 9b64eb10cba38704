#pragma once

#include <QPointer>
#include <QTimer>
#include <QWidget>
#include <span>

#include "windows/controls/documents.h"
#include "windows/viewers/alignment_document.h"
#include "windows/viewers/command_history.h"

class CPanView;
class QMenu;
class QMouseEvent;
class QRubberBand;
class QWheelEvent;

/// The alignment viewer: turns what the operator does into image commands and shows the state in the status bar. The
/// document writes each change into the job at once.
class CAlignmentViewerView : public QWidget, public IDocumentView {
    Q_OBJECT
public:
    explicit CAlignmentViewerView(IMainFrame& frame);
    ~CAlignmentViewerView() override;

    CDisplayRenderer& Renderer() { return *m_renderer; }
    CAlignmentViewerDoc& Document() { return m_document; }
    ViewerTool Tool() const { return m_tool; }

    // ---- IDocumentView ----
    QWidget* Widget() override { return this; }
    WindowHandle Messages() const override { return m_receiver.Handle(); }
    bool OnInitialUpdate() override;
    std::string Path() const override { return m_document.Path(); }
    bool OnCommand(int command) override;
    std::optional<CommandState> GetCommandState(int command) const override;
    void OnActivateView(bool active) override;
    /// Asks about edited pens; all else that was changed is in the job already.
    bool SaveModified() override { return m_document.KeepPens(); }
    int GetPrintPageCount() const override { return Layer() ? 1 : 0; }
    Status OnPrint(DeviceContext& page, int number) override;

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    struct Command;                                       // alignment_commands.cpp
    static std::span<const Command> Commands();
    static const Command* FindCommand(int id);

    /// Null while files are being loaded, and without any.
    const CImageDrawState* Layer() const;
    void Send(ImageCommand code);
    void Record(ImageCommand code);
    void Restore(const CImageCommandHistory::Snapshot* snapshot);
    void SetTool(ViewerTool tool);
    void ToggleCrop(ViewerTool after);
    void ClearCrop();
    void SetMargin(int command);
    void SetPaperSize(SheetSize size, JobSheetChoice choice = kJobSheetChosen);
    void AskPaperSize(SheetSize size);
    void AskImageZoom();
    void TogglePanWindow();
    void Play();
    void StopPlaying();
    void OpenLooseFiles();
    intptr_t OnMessage(WindowMessage& message);
    void OnLaidOut();
    void FollowJob();
    void ShowStatus();

    // Mouse and keys: alignment_input.cpp
    void OnPress(const QMouseEvent& event);
    void OnMove(const QMouseEvent& event);
    void OnRelease(const QMouseEvent& event);
    void OnWheel(const QWheelEvent& event);
    bool OnKey(int key, Qt::KeyboardModifiers modifiers);
    void EndBand(const QRectF& band);

    // Menus: alignment_menus.cpp
    void PopUp(QMenu* menu, const QPoint& position);
    QPoint BelowButton(int command) const;
    void ShowToolMenu(int command, const QPoint& position);
    void ShowContextMenu(const QPoint& position);
    void ShowPaneMenu(int message, const QRect& pane);

    IMainFrame& m_frame;
    CDisplayRenderer* const m_renderer;
    MessageReceiver m_receiver;
    CAlignmentViewerDoc m_document;
    CImageCommandHistory m_history;
    CEventInfo m_event;
    ViewerTool m_tool = ViewerTool::ZoomRectangle;
    bool m_cropMode = false;      // the next band is a crop
    bool m_buttonDown = false;
    bool m_active = false, m_laidOut = false, m_playing = false, m_closing = false;
    int m_wheel = 0;              // what is left of a step
    QPointF m_bandStart;
    QRubberBand* m_band;
    IntPoint m_contextPoint;
    QPointer<CPanView> m_panWindow;
    QTimer m_nextFile;                     // of the automatic play
    QTimer m_follow;
    std::vector<WindowMessage> m_waiting;  // came while files were loaded
};
