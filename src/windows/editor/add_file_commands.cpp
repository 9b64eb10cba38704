#include "windows/editor/add_file_commands.h"

#include <algorithm>

#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "core/text_ids.h"
#include "core/window_messages.h"
#include "jobs/file_record.h"
#include "jobs/file_types.h"
#include "jobs/listed_files.h"
#include "jobs/page_expansion.h"
#include "platform/files.h"
#include "platform/notice.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/busy_work.h"
#include "windows/controls/command_ids.h"
#include "windows/controls/file_choosers.h"
#include "windows/editor/file_adding.h"
#include "windows/editor/page_splitting.h"
#include "windows/editor/plot_list_view.h"
#include "windows/editor/process_files.h"
#include "windows/editor/scanning.h"

namespace {

const std::string kImageFilter =
    "All Image Files (*.tif, *.tiff, *.plt, *.cal, *.pdf, *.dwg, *.zip, *.psf, *.000, *.hp, *.dwf, *.ps, *.pln, *.eps, *.prn, "
    "*.bmp, *.jpg, *.gif, *.png ) |" +
    kDrawingPatterns +
    ";*.eps;*.bmp;*.jpg;*.gif;*.png| TIF (*.tif)|*.tif;| PLT (*.plt)|*.plt;| CAL (*.cal)|*.cal;| DWG "
    "(*.dwg)|*.dwg;| PDF (*.pdf)|*.pdf;| ZIP (*.zip)|*.zip;| DWF (*.dwf)|*.dwf;| PS (*.ps)|*.ps;| PLN (*.pln)|*.pln;| EPS "
    "(*.eps)|*.eps;| BMP (*.bmp)|*.bmp;| JPG (*.jpg)|*.jpg;| GIF (*.gif)|*.gif;| PNG (*.png)|*.png;| All Files (*.*)|*.*||";

void ChooseFiles(CPlotListView& view, int title, JobRowId parent, JobRowId after) {
    std::vector<std::string> chosen;
    CSettingsManager settings;
    if (!ShowOpenFilesDialog(kImageFilter, LoadResString(title), &view, chosen, settings.GetLastAccessFilesPath(), true,
                             true) ||
        chosen.empty())
        return;
    settings.SetLastAccessFilesPath(GetFilePart(chosen[0], FilePart::Folder));
    AddFiles(view, std::move(chosen), parent, after);
}

void AddToEnd(CPlotListView& view, const CommandCall&) { ChooseFiles(view, kTextSelectFiles, kNoRow, kAtEnd); }

void AddOverlays(CPlotListView& view, const CommandCall&) {
    ChooseFiles(view, 161, view.Model().FirstSelected(), kAtEnd);
}
Status HasSelectedFile(const CPlotListView& view) {
    return view.Model().IsOverlay(view.Model().FirstSelected()) ? Error{"Choose the drawing, not its overlay"}
                                                                : HasSelection(view);
}

void InsertBefore(CPlotListView& view, const CommandCall&) {
    const JobModel& model = view.Model();
    const JobRowId selected = model.FirstSelected(), before = model.Sibling(selected, -1);
    ChooseFiles(view, kTextSelectFiles, model.ParentOf(selected), before == kNoRow ? kAtStart : before);
}

void AddFolder(CPlotListView& view, const CommandCall&) {
    std::string folder;
    if (!BrowseForFolder(folder, LoadResString(301), &view) || folder.empty()) return;
    std::vector<std::string> found;
    BusyWork(view).Run([&] { FindFiles(folder, "*.*", kFileArchive | kFileNormal, found, nullptr, &kDrawingPatterns); });
    AddFiles(view, std::move(found));
}

void AddListing(CPlotListView& view, const CommandCall&) {
    std::vector<std::string> chosen;
    CSettingsManager settings;
    if (!ShowOpenFilesDialog("All Files (*.*)|*.*||", LoadResString(302), &view, chosen,
                             settings.GetLastAccessFilesPath(), false, true) ||
        chosen.empty())
        return;
    settings.SetLastAccessFilesPath(GetFilePart(chosen[0], FilePart::Folder));
    Result<ListedFiles> read = Error{};
    BusyWork(view).Run([&] { read = ReadListedFiles(chosen[0]); });  // missing names are searched for
    if (!read) {
        AskOperator(kBoxOk | kBoxError, LoadResString(303) + "\n" + read.Failure().text);
        return;
    }
    ListedFiles& listed = read.Value();
    int answer = kAnswerNo;
    if (!listed.missing.empty())
        answer = AskOperator(kBoxYesNoCancel | kBoxWarning | kBoxDefault2,
                             LoadResString(304) + ListForMessage(listed.missing));
    if (answer == kAnswerYes) AddFiles(view, std::move(listed.all));
    if (answer == kAnswerNo) AddFiles(view, std::move(listed.found));
}

const EditorCommand kCommands[] = {
    {kCmdAddFiles, AddToEnd},
    {kCmdMenuAddFiles, AddToEnd},
    {kCmdAddFolder, AddFolder},
    {kCmdAddListing, AddListing},
    {kCmdAddOverlay, AddOverlays, HasSelectedFile},
    {kCmdInsertFile, InsertBefore, HasSelection},
    {kCmdProcessFiles, [](CPlotListView& view, const CommandCall&) { ProcessFiles(view); }, HasRows},
    // kCmdExtractPdfPackage is the main window's.
};

/// What comes while the editor works on other files waits.
void WhenIdle(CPlotListView& view, std::function<void(BusyWork&)> work) {
    if (BusyWork::Postpone(view, [&view, work] { WhenIdle(view, work); })) return;
    BusyWork busy(view);
    work(busy);
}

intptr_t OnExpandPages(CPlotListView& view, WindowMessage& message) {
    if (const auto* expanded = message.Value<ExpandedFile>()) {
        WhenIdle(view, [&view, file = *expanded](BusyWork& busy) {
            // The further pages of an overlay are sheets of their own.
            if (view.Model().Find(file.runtimeId))
                SplitPages(view, busy, file.runtimeId, file.pageCount, view.Model().ParentOf(file.runtimeId));
        });
        return 0;
    }
    const JobRowId row = view.RowOf(reinterpret_cast<const _tagPlotListItemData*>(message.wParam));
    const _tagJobFileInfo* record = view.Model().Record(row);
    if (record)
        WhenIdle(view, [&view, row, pages = record->pageCount](BusyWork& busy) { SplitPages(view, busy, row, pages); });
    return 0;
}

/// job: that the scan was for; the editor may go on with another one while it is busy.
void AddScannedFile(CPlotListView& view, const std::string& path, const WindowHandle& job) {
    if (BusyWork::Postpone(view, [&view, path, job] { AddScannedFile(view, path, job); })) return;
    if (view.JobMessages() != job) return Notice(path + ": the job that this file was scanned for is closed.");
    if (CSettingsManager().GetEnableScanPreview()) ShowScan(view, path);
    AddFiles(view, {path}, kNoRow, view.scansBackToFront ? kAtStart : kAtEnd);
}

/// The payload is the scanner's name and the file.
intptr_t OnScannedFile(CPlotListView& view, WindowMessage& message) {
    const auto* scanned = message.Value<std::pair<std::string, std::string>>();
    if (scanned) AddScannedFile(view, scanned->second, view.JobMessages());
    return 0;
}

const EditorMessage kMessages[] = {{WM_JOB_EXPANDPAGES, OnExpandPages}, {WM_SCAN_FILEREADY, OnScannedFile}};

}  // namespace

CommandGroup AddFileCommands() { return {kCommands, kMessages}; }

bool AddFiles(CPlotListView& view, std::vector<std::string> paths, JobRowId parent, JobRowId after,
              const CJobFileDef* settings, bool* firstConversion) {
    if (paths.empty()) return false;
    BusyWork busy(view);
    bool ask = !firstConversion || *firstConversion;
    FileAdding(view, busy, settings).AddAll(std::move(paths), {parent, after}, ask);
    if (firstConversion) *firstConversion = ask;
    view.ShowSelection();  // counts the files, and the job may have got its defaults
    return true;
}

JobRowId AddFile(CPlotListView& view, const std::string& path, JobRowId parent, JobRowId after,
                 const CJobFileDef* settings) {
    BusyWork busy(view);
    return FileAdding(view, busy, settings).AddOne(path, {parent, after});
}

void AddDroppedPaths(CPlotListView& view, const std::vector<std::string>& paths) {
    if (BusyWork::Postpone(view, [&view, paths] { AddDroppedPaths(view, paths); })) return;
    std::vector<std::string> files;
    for (const std::string& path : paths) {
        if (!IsDirectory(path)) files.push_back(path);
        else if (AskOperator(kBoxYesNo | kBoxQuestion, Format(LoadResString(192).c_str(), path.c_str())) == kAnswerYes)
            BusyWork(view).Run([&] {
                FindFiles(path, "*.*", kFileReadOnly | kFileArchive | kFileNormal, files, nullptr, &kDrawingPatterns);
            });
    }
    AddFiles(view, std::move(files));
}
