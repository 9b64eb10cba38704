#pragma once

#include <QMainWindow>
#include <map>
#include <set>
#include <span>

#include "core/window_messages.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/frame/chosen_printer.h"
#include "windows/frame/document_manager.h"
#include "windows/frame/frame_menus.h"
#include "windows/frame/recent_files.h"

class CMDIClient;
class NoticeStrip;
class QDockWidget;

/// The main window: menus, toolbars, docking panes and status bar around the document windows. A command goes to the
/// active document's view, then to the room that brought it (FrameParts), then to the table of this window.
class CDVMainFrame : public QMainWindow, public IMainFrame {
    Q_OBJECT
public:
    CDVMainFrame(ApplicationServices& services, FrameParts parts);
    ~CDVMainFrame() override;

    bool RunCommand(int command) override;
    /// Disabled when nobody carries it out.
    CommandState GetCommandState(int command) const;
    /// Opens a file from outside by its kind: a work order, a queue or a job.
    void OpenFileFromOutside(const std::string& path);
    void OpenQueueFile(const std::string& path);
    /// Before the main window is in front of other programs' windows.
    void BringToFront();
    /// Above the status bar.
    NoticeStrip& Notices() { return *m_notices; }

    // ---- IMainFrame ----
    QWidget* Window() override { return this; }
    IDocuments& Documents() override { return m_documents; }
    ApplicationServices& Services() override { return m_services; }
    IDocumentView* OpenFilesInNewJob(const std::string& path) override;
    void AddRecentJob(const std::string& path) override { m_recentJobs.Add(path); }
    void AddRecentPenset(const std::string& path) override { m_recentPensets.Add(path); }
    void ShowPane(Pane pane) override;
    bool IsPropertiesPaneVisible() const override { return IsPaneOpen(Pane::Properties); }
    void UpdateJobSettingsPane(_tagJobSettings* settings, CJobFileDef* file, JobFileList* files, int index,
                               const std::string& path) override;
    void UpdatePensetPane(_tagStructPenSet* penSet, const _tagStructPenSet* drawingPens,
                          const std::string& path) override;
    void LoadPensetIntoPane(const std::string& path) override;
    bool AddWorkOrderToPane(std::unique_ptr<_tagMOSectionInfo> set) override;
    bool IsSetOfWorkOrder(const std::string& jobPath) override;
    void PostWorkOrderToPane(const std::string& path, int flag) override;
    void ShowJobToolbar(bool show) override;
    void ShowViewerToolbar(bool show) override;
    void ShowToolbar2505(bool show) override;
    QToolBar* FindCommandBar(CommandBar bar) override;
    QMenu* GetSendToMenu() override { return m_sendTo; }
    CDVStatusBar* StatusBar() override { return m_statusBar; }
    void SetStatusBarLayout(bool simple) override;
    void SetMainTitle() override;
    void SetPlotListIterator(ZAzarListIterator* iterator) override { m_iterator = iterator; }
    PlotListIteratorPointer GetPlotListIterator() const override { return m_iterator; }

protected:
    void closeEvent(QCloseEvent* event) override;
    void changeEvent(QEvent* event) override;
    void childEvent(QChildEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;
    QMenu* createPopupMenu() override { return nullptr; }

private:
    struct Command {
        using Run = void (*)(CDVMainFrame& frame, int command);
        using State = CommandState (*)(const CDVMainFrame& frame, int command);
        constexpr Command(int id, Run run, State state = nullptr) : Command(id, id, run, state) {}
        constexpr Command(int first, int last, Run run, State state = nullptr)
            : first(first), last(last), run(run), state(state) {}

        int first, last;
        Run run;
        State state;  // null: always enabled
    };
    static std::span<const Command> Commands();  // main_frame_commands.cpp
    static const Command* FindCommand(int command);

    // Menus and toolbars: main_frame_bars.cpp
    void MakeBars();
    QAction* MakeAction(const MenuEntry& entry, QObject* parent);
    void FillMenu(QMenu& menu, std::span<const MenuEntry> entries);
    QMenu* MakeSubMenu(const MenuEntry& entry, QWidget* parent);
    void MakeToolbar(const ToolbarTable& table);
    void MakeKeys();
    void FocusNextToolbar();
    void FocusDocument();
    CommandState StateOf(const QAction& action) const;
    void ShowState(const QList<QAction*>& actions);
    void ShowToolbarStates();
    void FillRecentMenu(QMenu& menu, const CMRUList& list, int firstCommand);
    void FillWindowMenu(QMenu& menu);
    void ShowToolbar(CommandBar bar, bool show);

    // Panes: main_frame_panes.cpp
    struct PaneWindow {
        QDockWidget* dock = nullptr;
        std::unique_ptr<IFramePane> content;  // made when it is first shown
    };
    void MakePanes();
    void FillPane(Pane pane);
    /// Null as long as the pane was not shown.
    IFramePane* PaneContent(Pane pane) const;
    bool HasPane(Pane pane) const { return m_panes.contains(pane); }
    bool IsPaneOpen(Pane pane) const;
    void TogglePane(Pane pane);
    int LayoutVersion() const;
    void LoadLayout();
    void SaveLayout() const;

    // Commands: main_frame_commands.cpp
    IDocumentView* OpenNewJob(JobRequest request);
    void OpenNewPrintMonitor(const std::string& queueFile);
    void OnOpenJob();
    void OnOpenPenset();
    void OnExtractPdfPackage();
    void OnWindowArrangement(int command);
    void OnPrint(void print(IDocumentView&, QPrinter&, QWidget*));

    ApplicationServices& m_services;
    const FrameParts m_parts;
    CMDIClient* m_area;
    NoticeStrip* m_notices;
    CDocTemplateManager m_documents;
    CMRUList m_recentJobs{"JOBS"}, m_recentPensets{"PENSETS"};
    CDVStatusBar* m_statusBar;
    std::map<CommandBar, QToolBar*> m_toolbars;
    std::set<CommandBar> m_barsOfDocument;
    QMenu* m_sendTo = nullptr;
    std::map<Pane, PaneWindow> m_panes;
    /// What was shown last, for panes that are made later.
    std::function<void(IFramePane&)> m_showJob, m_showPenset;
    PlotListIteratorPointer m_iterator;
    ChosenPrinter m_printer;
    bool m_closing = false;
};
