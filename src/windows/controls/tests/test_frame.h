/*
 * Lets code written against IMainFrame run in a test with a working status bar and little else.
 * Status bar calls reach a real CDVStatusBar, Window gives the frame itself, documents and
 * services throw, and the other calls do nothing or give an empty answer.
 */
#pragma once

#include <QApplication>
#include <QWidget>
#include <stdexcept>

#include "records/work_order.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/controls/status_bar.h"

/// A main window with nothing but its status bar.
class TestFrame : public QWidget, public IMainFrame {
public:
    // The frame is the bar's parent and deletes it. There is no layout, so both get their size by
    // hand.
    TestFrame() : bar(new CDVStatusBar(this)) {
        bar->SetLayout(false);
        bar->resize(900, 24);
        resize(900, 24);
        show();
        // Handles the events that showing has caused before a test looks at the bar.
        QApplication::processEvents();
    }
    QWidget* Window() override { return this; }
    // A reference can't be null, so there is no empty answer to give; the exception stops a test
    // that gets here.
    IDocuments& Documents() override { throw std::logic_error("no documents"); }
    ApplicationServices& Services() override { throw std::logic_error("no services"); }
    IDocumentView* OpenFilesInNewJob(const std::string&) override { return nullptr; }
    void AddRecentJob(const std::string&) override {}
    void AddRecentPenset(const std::string&) override {}
    void ShowPane(Pane) override {}
    bool IsPropertiesPaneVisible() const override { return false; }
    void UpdateJobSettingsPane(_tagJobSettings*, CJobFileDef*, JobFileList*, int, const std::string&) override {}
    void UpdatePensetPane(_tagStructPenSet*, const _tagStructPenSet*, const std::string&) override {}
    void LoadPensetIntoPane(const std::string&) override {}
    // The work order is handed over and is gone when the call ends.
    bool AddWorkOrderToPane(std::unique_ptr<_tagMOSectionInfo>) override { return false; }
    void PostWorkOrderToPane(const std::string&, int) override {}
    void ShowJobToolbar(bool) override {}
    void ShowViewerToolbar(bool) override {}
    void ShowToolbar2505(bool) override {}
    QToolBar* FindCommandBar(CommandBar) override { return nullptr; }
    QMenu* GetSendToMenu() override { return nullptr; }
    CDVStatusBar* StatusBar() override { return bar; }
    void SetStatusBarLayout(bool simple) override { bar->SetLayout(simple); }
    void SetMainTitle() override {}
    void SetPlotListIterator(ZAzarListIterator*) override {}
    PlotListIteratorPointer GetPlotListIterator() const override { return {}; }

    CDVStatusBar* bar;
};
