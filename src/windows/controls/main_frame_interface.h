#pragma once

#include <memory>
#include <string>

#include "windows/controls/command_ids.h"
#include "windows/controls/documents.h"
#include "windows/controls/frame_parts.h"
#include "windows/controls/plot_list_iterator.h"

class CDVStatusBar;
class QMenu;
class QToolBar;

/// What every room may ask of the main window. UI thread only.
class IMainFrame {
public:
    virtual ~IMainFrame() = default;
    /// The owner for dialogs.
    virtual QWidget* Window() = 0;
    virtual IDocuments& Documents() = 0;
    virtual ApplicationServices& Services() = 0;

    /// A command of the menus and toolbars, offered to the active view first; false when nobody has it.
    virtual bool RunCommand(int /*command*/) { return false; }
    /// Opens a new job editor on this path, or shows the one that has it. Null when it could not be opened.
    virtual IDocumentView* OpenFilesInNewJob(const std::string& path) = 0;
    virtual void AddRecentJob(const std::string& path) = 0;
    virtual void AddRecentPenset(const std::string& path) = 0;

    virtual void ShowPane(Pane pane) = 0;
    virtual bool IsPropertiesPaneVisible() const = 0;
    /// The records stay the job editor's; it calls again, with nothing, before they end.
    virtual void UpdateJobSettingsPane(_tagJobSettings* settings, CJobFileDef* file, JobFileList* files, int index,
                                       const std::string& path) = 0;
    /// Both sets stay the viewer's; null clears the pane.
    virtual void UpdatePensetPane(_tagStructPenSet* penSet, const _tagStructPenSet* drawingPens,
                                  const std::string& path) = 0;
    virtual void LoadPensetIntoPane(const std::string& path) = 0;
    /// False when the pane refused the set, which is then gone.
    virtual bool AddWorkOrderToPane(std::unique_ptr<_tagMOSectionInfo> set) = 0;
    /// Whether the order in the pane has this job as a set.
    virtual bool IsSetOfWorkOrder(const std::string& /*jobPath*/) { return false; }
    virtual void PostWorkOrderToPane(const std::string& path, int flag) = 0;

    virtual void ShowJobToolbar(bool show) = 0;
    virtual void ShowViewerToolbar(bool show) = 0;
    virtual void ShowToolbar2505(bool show) = 0;
    virtual QToolBar* FindCommandBar(CommandBar bar) = 0;
    virtual QMenu* GetSendToMenu() = 0;
    /// Never null while the window stands.
    virtual CDVStatusBar* StatusBar() = 0;
    virtual void SetStatusBarLayout(bool simple) = 0;
    /// The caption is the program's title, whatever is open.
    virtual void SetMainTitle() = 0;

    /// The job editor whose files the next viewer or thumbnail view shows.
    virtual void SetPlotListIterator(ZAzarListIterator* iterator) = 0;
    virtual PlotListIteratorPointer GetPlotListIterator() const = 0;
};

/// The program's main window; null in programs without one, and before and after its life.
IMainFrame* MainFrame();
