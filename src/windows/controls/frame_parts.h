#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "records/job_tree.h"
#include "windows/controls/command_ids.h"
#include "windows/controls/documents.h"

class ApplicationDatabase;
class CDeviceManager;
class CClientDestManager;
class CContactsData;
class CDispatchManager;
class CFtpLocationList;
class CSheetSizeManager;
class CUserData;
class IMainFrame;
struct _tagMOSectionInfo;
struct _tagStructPenSet;

/// A scan that the command line asked for with "/s".
struct ScanPreset {
    std::string scanner, value, device, format, folder;
};

/// What lives as long as the program and is shared by all windows. UI thread only, where the types don't say otherwise.
struct ApplicationServices {
    ApplicationDatabase& database;
    CFtpLocationList& ftpLocations;
    CSheetSizeManager& sheetSizes;
    CDeviceManager& devices;
    /// The first job editor takes it.
    std::optional<ScanPreset> scanPreset;
    /// Set before files from outside are opened: the next job editor doesn't ask for the processing engine and clears
    /// it.
    bool skipProcessorChoice = false;
    bool workOrderSummaryAsHtml = false;
    /// Jobs leave through it. Null where nothing is sent.
    CDispatchManager* dispatcher = nullptr;
    /// Who may get work orders. Null where there are none.
    CUserData* users = nullptr;
    CContactsData* contacts = nullptr;
    /// Null until they have been read.
    std::shared_ptr<const CClientDestManager> clientDestinations = {};
};

/// The content of a docking pane. The main window passes on what its callers tell it; a pane overrides what concerns
/// it.
class IFramePane {
public:
    virtual ~IFramePane() = default;
    virtual QWidget* Widget() = 0;
    /// Where the pane's numbered messages go.
    virtual WindowHandle Messages() const { return {}; }
    virtual void UpdateFromJob(_tagJobSettings*, CJobFileDef*, JobFileList*, int /*index*/,
                               const std::string& /*path*/) {}
    /// Null clears the pane.
    virtual void SetPenSet(_tagStructPenSet*, const _tagStructPenSet* /*drawingPens*/, const std::string& /*path*/) {}
    virtual void LoadPenSetFile(const std::string& /*path*/) {}
    /// Before the main window closes: asks about unsaved changes. False when it is to stay open.
    virtual bool SaveModified() { return true; }
    virtual bool AddSet(std::unique_ptr<_tagMOSectionInfo> set);
    virtual bool HasSet(const std::string& /*jobPath*/) const { return false; }
};

/// A command of the main window that another room carries out.
struct FrameCommand {
    std::function<void()> run;
    std::function<CommandState()> state;  // none: always enabled
};

/// What the rooms below put into the main window. Each room with windows has a function "void AddXxx(FrameParts&)" for
/// it, called once before the main window is made. A kind, pane or command that nobody brought is shown disabled.
struct FrameParts {
    /// The view of a new document (empty path) or of the one in this file. The main window puts it into a document
    /// window and then calls its OnInitialUpdate. Null when there can be none; the operator has then been told why.
    using MakeView = std::function<std::unique_ptr<IDocumentView>(IMainFrame& frame, const std::string& path)>;
    /// Called when the pane is shown for the first time.
    using MakePane = std::function<std::unique_ptr<IFramePane>(IMainFrame& frame)>;

    std::map<DocumentKind, MakeView> documents;
    std::map<Pane, MakePane> panes;
    std::map<int, FrameCommand> commands;  // by command number, offered after the active view
};
