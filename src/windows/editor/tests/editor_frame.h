/*
 * Takes the place of the main window for editors under test and is its own document manager. Calls
 * from an editor are recorded in public members, passed on to a properties pane if a test has set
 * one, or answered with fixed values. The services are real objects built on one database, so
 * commands that need them can run.
 */
#pragma once

#include "core/application_database.h"
#include "core/ftp_locations.h"
#include "core/sheet_sizes.h"
#include "devices/device_manager.h"
#include "records/work_order.h"
#include "windows/controls/tests/test_frame.h"
#include "windows/editor/plot_list_view.h"

/// The main window of job editors, out of sight. It keeps what they tell it.
class EditorFrame : public TestFrame, public IDocuments {
public:
    EditorFrame() { hide(); }
    IDocuments& Documents() override { return *this; }
    ApplicationServices& Services() override { return services; }
    void AddRecentJob(const std::string& path) override { recent.push_back(path); }
    void UpdateJobSettingsPane(_tagJobSettings* settings, CJobFileDef* file, JobFileList* files, int index,
                               const std::string& path) override {
        shown = settings;
        // The settings are noted even without a pane, so tests can check what would be shown.
        if (properties) properties->UpdateFromJob(settings, file, files, index, path);
    }
    bool AddWorkOrderToPane(std::unique_ptr<_tagMOSectionInfo> set) override {
        // A refused set is destroyed on return, since the frame owns it by then.
        if (takesSets) sets.push_back(std::move(set));
        return takesSets;
    }
    bool IsSetOfWorkOrder(const std::string& jobPath) override {
        return std::ranges::find(sets, jobPath, [](const auto& set) { return set->JobPath; }) != sets.end();
    }

    // Fixed answers from here on, except for ActiveView. Nothing is opened or closed, and
    // SaveModifiedJobs reports success without saving.
    IDocumentView* OpenDocument(DocumentKind, const std::string&) override { return nullptr; }
    bool SaveModifiedJobs(const std::string&) override { return true; }
    IDocumentView* ActiveView() const override { return active; }
    std::optional<DocumentKind> ActiveKind() const override { return {}; }
    bool ActivateDocumentWindow(const std::string&) override { return false; }
    void CloseDocument(IDocumentView*) override {}
    std::string GetNextJobTitle() override { return "Job 7"; }
    // The old view is told before the new one. A null view leaves none active.
    void Activate(CPlotListView* view) {
        if (active) active->OnActivateView(false);
        active = view;
        if (active) active->OnActivateView(true);
    }

    // Has to stay first: the members below are built from it and must be destroyed before it.
    ApplicationDatabase database;
    CFtpLocationList ftpLocations{database};
    CSheetSizeManager sheetSizes{database};
    CDeviceManager devices;
    ApplicationServices services{database, ftpLocations, sheetSizes, devices, {}};
    CPlotListView* active = nullptr;
    const _tagJobSettings* shown = nullptr;  // in the properties
    // Not owned. Whoever sets it has to clear it before the pane is destroyed.
    IFramePane* properties = nullptr;
    std::vector<std::string> recent;
    bool takesSets = true;
    std::vector<std::unique_ptr<_tagMOSectionInfo>> sets;
};
