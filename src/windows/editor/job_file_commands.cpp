/*
 * Brings jobs into an editor window: chosen by the operator, handed over by a message, loaded with
 * the window, built from a project or begun empty. When a shown job may have changes,
 * MayReplaceJob settles them and a running scan. OpenJobPath then reads the file into a
 * JobFromFile of its own, and ShowJob passes that on to the window. The old job is given up only
 * in ShowJob, so a file that can't be read leaves it in place. Merging goes another way and
 * inserts the files into the shown job.
 */
#include "windows/editor/job_file_commands.h"

#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "core/text_ids.h"
#include "core/window_messages.h"
#include "jobs/file_colors.h"
#include "jobs/file_record.h"
#include "jobs/job_defaults.h"
#include "jobs/job_paths.h"
#include "jobs/late_progress.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/command_ids.h"
#include "windows/controls/file_choosers.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/editor/file_adding.h"
#include "windows/editor/job_formats.h"
#include "windows/editor/package_unzipping.h"
#include "windows/editor/plot_list_view.h"
#include "windows/editor/preflight.h"
#include "windows/editor/row_texts.h"
#include "windows/editor/scanning.h"
#include "windows/editor/setting_requests.h"
#include "windows/viewers/edited_pens.h"
#include "windows/workorders/online_jobs.h"
#include "windows/workorders/set_info_dialog.h"

// Opening, merging and importing; saving is in job_saving.cpp.

namespace {

/// "Failed to open job", with file and cause; nothing when the operator cancelled.
void TellNotOpened(const std::string& path, const Error& cause) {
    if (IsCancelled(cause)) return;
    const std::string name = GetFilePart(path, FilePart::Name);
    // Some causes name the file already, such as ReadTicket's "plan.pjt is damaged or no job
    // file"; the name isn't put in front a second time.
    const bool named = cause.text.find(name) != cause.text.npos;
    AskOperator(kBoxOk | kBoxError, LoadResString(kTextOpenJobFailed) + "\n" + (named ? "" : name + ": ") + cause.text);
}

/// Every job comes here, also a new one: the window begins anew with it.
void ShowJob(CPlotListView& view, JobFromFile opened) {
    EndScan(view);
    view.ForgetJob();
    // The settings are copied while opened still holds them. SetJob below moves the job away, so
    // whatever reads opened.job has to come before it.
    view.Ordered() = *opened.job.settings;
    const bool isNew = opened.path.empty() || opened.kind == kJobKindListing;  // its files have just been added
    view.Drawings().NoteOpened(opened.job.files, isNew ? "" : opened.path, opened.isCopy);
    if (!isNew) view.OpenedOutside() = FindOutsideFiles(opened.job.files, FolderOfFile(opened.path));
    // The panes are told of the new job while it comes.
    view.Model().SetPath(opened.path, opened.path.empty() ? int{kJobKindTicket} : opened.kind, opened.fileHash);
    view.Model().SetJob(std::move(opened.job));
    view.SetDocumentTitle(opened.path.empty() ? view.Frame().Documents().GetNextJobTitle() : opened.path);
    if (!opened.path.empty()) view.Frame().AddRecentJob(opened.path);
    view.ShowSelection();
    ShowPageWidePreflight(view);
}

/// What becomes of unsaved changes before another job takes their place; false: they stay. A new file that couldn't
/// hold all of them leaves the question open. A running scan is stopped, or goes on with the job that it is for.
bool MayReplaceJob(CPlotListView& view, bool underNewName = false) {
    if (!view.Scanner().empty()) {
        if (AskOperator(kBoxYesNo | kBoxWarning | kBoxDefault2,
                        "A scan into " + view.DocumentTitle() + " is running.\nDo you want to stop it?") != kAnswerYes)
            return false;
        StopScan(view);
    }
    while (view.Model().IsModified() || !ListEditedPens(view).empty()) {
        const int answer = AskOperator(kBoxYesNoCancel | kBoxQuestion, LoadResString(307) + ListEditedPens(view));
        if (answer != kAnswerYes) return answer == kAnswerNo;
        if (!SaveEditedPens(view)) return false;
        // IsModified is asked anew after the pens were saved: when only pens had been edited and
        // the job itself is unchanged, no job file is written.
        if (view.Model().IsModified() && !(underNewName ? SaveJobAs(view) : SaveJob(view))) return false;
        // Without rows SaveJob answers true but saves nothing, so the job could stay modified and
        // the question would come back without end.
        if (view.Model().RowCount() == 0) break;  // nothing to save
    }
    return true;
}

void OpenJob(CPlotListView& view, const CommandCall&) {
    // Changes to a job that has a path go through Save As, where the operator picks the file; a
    // job without one takes the plain Save.
    if (!MayReplaceJob(view, !view.Model().Path().empty())) return;
    static constexpr char kFilter[] =
        "Job Files (*.pjt;*.job;*.zjt;*.zip)|*.pjt; *.job; *.zjt; *.zip; *.pfs|Job (*.pjt)|*.pjt|Kestrin Job (*.job)|*.job|"
        "Remote Job (*.zjt)|*.zjt|Kestrin Remote Job (*.zip)|*.zip|All Files (*.*)|*.*||";
    std::vector<std::string> chosen;
    if (!ShowOpenFilesDialog(kFilter, LoadResString(kCmdOpenJob), &view, chosen,
                             CSettingsManager().GetJobPath(), false, true) ||
        chosen.empty())
        return;
    std::string path = chosen[0];
    if (SameNoCase(GetFilePart(path, FilePart::Extension), "zip")) {
        // Three things can come of a zip: the job file found in it is opened in its place, a
        // package without a job file is refused, and without a package the zip's own path goes on
        // to OpenJobPath.
        const std::optional<UnzippedPackage> package = UnzipPackage(&view, path);
        if (package && package->jobFile.empty()) {
            AskOperator(kBoxOk | kBoxWarning, Format(LoadResString(309).c_str(), path.c_str()));
            return;
        }
        if (package) path = package->jobFile;
    }
    OpenJobPath(view, path);
}

void SeparateAll(const JobFileList& files, std::vector<ColorCopy>& copies) {
    // Overlays can have overlays of their own, so this goes down the whole tree; a file comes
    // before its overlays in the list.
    for (const auto& file : files) {
        copies.push_back(SeparateColors(*file->record));
        SeparateAll(file->overlays, copies);
    }
}

/// The merged files keep their colours.
Status BringColors(const JobModel& model, const CJobDef& job, const std::string& path) {
    std::vector<ColorCopy> copies;
    SeparateAll(job.files, copies);
    return CopyColors(ColorSetOfJob(*job.settings, path), ColorSetOfJob(*model.Job().settings, model.Path()), copies);
}

void MergeJobs(CPlotListView& view, const CommandCall&) {
    std::vector<std::string> chosen;
    if (!ShowOpenFilesDialog("All Job Files (*.pjt,*.pjs) |*.pjt;*.pjs||", LoadResString(kTextSelectJob), &view, chosen,
                             CSettingsManager().GetJobPath(), false, true) ||
        chosen.empty())
        return;
    // Both offered extensions are read as a ticket. That kind is in the format table, so the
    // lookup below can't give null.
    JobFromFile merged{CreateJobRecords(), chosen[0], kJobKindTicket};
    if (const Status read = FindJobFormat(merged.kind)->read(chosen[0], merged); !read)
        return TellNotOpened(chosen[0], read.Failure());
    const CJobDef& job = merged.job;
    // Failed colours are told but don't stop the merging: the files are inserted all the same.
    if (const Status colors = BringColors(view.Model(), job, chosen[0]); !colors)
        AskOperator(kBoxOk | kBoxError, colors.Failure().text);
    // Has to see the files before the loop below moves them into the model.
    view.Drawings().NoteOpened(job.files, chosen[0], merged.isCopy);
    const JobModel::Bulk bulk(view.Model());
    for (auto& file : merged.job.files) view.Model().Insert(std::move(file));
}

void PrintRaveloProject(CPlotListView& view, const CommandCall&) {
    JobFromFile project;
    project.job = CreateJobRecords();
    if (!CRaveloJobBuilder().BuildJob(project.job.files, *project.job.settings) || !MayReplaceJob(view)) return;
    LateProgress progress(LoadResString(kTextAddingFiles), project.job.files.size());
    for (const auto& file : project.job.files) {
        // Leaving here comes before ShowJob, so the shown job stays as it is.
        if (!progress.Next()) return;
        InitJobFileFromPath(GetFilePath(*file->record), *file);
    }
    ShowJob(view, std::move(project));
}

void SaveSet(CPlotListView& view, const CommandCall&) {
    if (view.Frame().IsSetOfWorkOrder(view.Model().Path())) {  // it was opened from there
        SaveJob(view);
        return;
    }
    auto set = std::make_unique<_tagMOSectionInfo>();
    // Qt's placeholder "[*]" for the modified mark is part of the title's text and must not get
    // into the name of the set.
    set->Name = CutText(view.windowTitle().remove("[*]").toStdString(), kSetNameLength);
    if (!KeepEditedPens(view) || !FollowChangedDrawings(view, false)) return;
    if (CSetInfoDlg(*set, &view).exec() == QDialog::Accepted) SaveJobAsSet(view, std::move(set));
}

const EditorCommand kCommands[] = {
    {kCmdFileOpen, OpenJob},
    {kCmdSaveJob, [](CPlotListView& view, const CommandCall&) { SaveJob(view); }, HasRows},
    {kCmdSaveJobAs, [](CPlotListView& view, const CommandCall&) { SaveJobAs(view); }, HasRows},
    {kCmdSaveSet, SaveSet,
     [](const CPlotListView& view) { return view.Scanner().empty() ? HasRows(view) : Error{"A scan is running"}; }},
    {kCmdMergeJobs, MergeJobs, HasRows},
    {kCmdPrintRaveloProject, PrintRaveloProject},
};

/// A path that another window hands over.
intptr_t OpenHandedPath(CPlotListView& view, WindowMessage& message) {
    const std::string* path = message.Value<std::string>();
    // Two cases go on to the closing check below: no path came with the message, or the file could
    // not be opened. When the operator keeps the shown job, or the opening succeeds, the window
    // stays and this returns at once.
    if (!path || path->empty()) AskOperator(kBoxOk | kBoxError, LoadResString(kTextOpenJobFailed));
    else if (!MayReplaceJob(view) || OpenJobPath(view, *path)) return 0;
    // A window that was opened for this job alone has nothing to show.
    if (view.Model().RowCount() == 0 && !view.Model().IsModified()) view.Frame().Documents().CloseDocument(&view);
    return 0;
}

/// The first two come from the main window, right after it opened the editor.
intptr_t RunRequest(CPlotListView& view, WindowMessage& message) {
    if (message.wParam == kRequestOpenJob) view.Run({.id = kCmdFileOpen});
    if (message.wParam == kRequestAddFiles) view.Run({.id = kCmdAddFiles});
    RunSettingRequest(view, message);
    return 0;
}

const EditorMessage kMessages[] = {{WM_JOB_ADDFILE, OpenHandedPath}, {WM_WORKORDER_SUBMITTED, RunRequest}};

}  // namespace

CommandGroup JobFileCommands() { return {kCommands, kMessages}; }

// Replaces what the window shows without a question, so unsaved changes have to be settled before
// the call.
void BeginJob(CPlotListView& view) {
    JobFromFile fresh;
    fresh.job = CreateJobRecords();
    fresh.job.settings->colorMode = CSettingsManager().GetProblemErrorCodeValue() ? kJobColorColor : kJobColorDefault;
    ShowJob(view, std::move(fresh));
}

bool LoadDocument(CPlotListView& view, const std::string& path) {
    ApplicationServices& services = view.Frame().Services();
    const bool isOpen = path.empty() || OpenJobPath(view, path);
    if (isOpen) CheckPageWidePreflight(view);
    // Reset before the early return, so that a failed load doesn't leave the choice to the next
    // window either.
    services.skipProcessorChoice = false;  // it was for this window
    if (!isOpen) return false;
    if (services.scanPreset) PostMessage(view.Messages(), {kMessageScanStation, 0, 0, nullptr});
    return true;
}

bool OpenJobPath(CPlotListView& view, const std::string& path) {
    JobFromFile opened;
    opened.path = path;
    opened.kind = JobKindOfPath(path, kJobKindNone);
    const JobFormat* format = FindJobFormat(opened.kind);
    if (!format) {
        AskOperator(kBoxOk | kBoxWarning, LoadResString(310) + "\n" + path);
        return false;
    }
    opened.job = CreateJobRecords();
    // Taken before the reading: should the file change in between, the hash belongs to the older
    // content, and a later comparison still shows a difference.
    opened.fileHash = HashJobFile(path);
    // The reader may change what was set above: ReadKestrin sets the kind by the version it finds,
    // and ReadTicket empties the path when the job can't go on with this file. What follows
    // therefore goes by opened, not by the path that was passed in.
    if (const Status read = format->read(path, opened); !read) {
        TellNotOpened(path, read.Failure());
        return false;
    }
    const bool isListing = opened.kind == kJobKindListing;
    // These only name their files, which have just been looked at.
    const bool isOrder = opened.kind == kJobKindVexmoor || opened.kind == kJobKindPfs;
    std::vector<std::string> problems;
    // In a listing each of these files is examined, in an order just those that came disabled;
    // other kinds get an empty text and stay as they are. For an order of five files with two
    // disabled, those two are looked at. A file with a problem stays in the job, but disabled.
    for (const auto& file : opened.job.files)
        if (const std::string problem =
                isListing || (isOrder && !file->record->enabled) ? ReadingProblem(*file->record) : "";
            !problem.empty()) {
            problems.push_back(GetFilePath(*file->record) + ": " + problem);
            file->record->enabled = 0;
        }
    // The problems were gathered as texts before this, since opened is moved away here; they are
    // told once the job is shown.
    ShowJob(view, std::move(opened));
    TellUnreadable(problems);
    return true;
}

bool OpenJobInstead(CPlotListView& view, const std::string& path) {
    return MayReplaceJob(view) && OpenJobPath(view, path);
}
