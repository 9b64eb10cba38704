#include <algorithm>
#include <array>

#include "core/settings.h"
#include "jobs/overlay_places.h"
#include "platform/files.h"
#include "windows/controls/command_ids.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/error_report_dialog.h"
#include "windows/controls/input_dialog.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/editor/add_file_commands.h"
#include "windows/editor/job_file_commands.h"
#include "windows/editor/job_list_ctrl.h"
#include "windows/editor/plot_list_view.h"
#include "windows/editor/row_texts.h"

// Order, file types and overlays of the list, and what shows or reports the job as a whole.

namespace {

struct FileFormat {
    const char* name;
    JobFileType fileType;
};
constexpr FileFormat kFormats[] = {
    {"Unknown", kFileUnknown}, {"Auto", kFilePicture}, {"Hpgl/2", kFileHpgl2}, {"CalComp", kFileCalComp},
    {"Dwg/Dxf", kFileDwg}, {"Dwf", kFileDwf}, {"Dgn", kFileDgn}, {"Tiff", kFileTiff}, {"Cal", kFileCals},
    {"Ps", kFilePostScript}, {"Pdf", kFilePdf}, {"Dravik Stamp", kFileStamp}, {"Other Raster Formats", kFilePicture},
    {"SmallFormat Office Documents", kFileOffice}};

void ChangeFormat(CPlotListView& view, const CommandCall&) {
    CGenInputDlg dialog(&view);
    dialog.SetInput(CGenInputDlg::kList, ResText(195));
    QStringList names;
    for (const FileFormat& format : kFormats) names << format.name;
    dialog.SetItems(names);
    if (dialog.exec() != QDialog::Accepted) return;
    const int chosen = dialog.ChosenIndex();
    if (chosen < 0) return;  // Enter alone must not make the files unrecognised
    const JobFileType fileType = kFormats[chosen].fileType;
    view.Model().Change(view.Model().CommandRows(),
                        [fileType](_tagJobFileInfo& record) { record.fileType = fileType; });
}

/// Every file below gets a copy of the overlay, at its place on that sheet.
void CopyOverlayDown(CPlotListView& view, const CommandCall&) {
    JobModel& model = view.Model();
    const JobRowId overlay = model.FirstSelected();
    const JobRowId parent = model.ParentOf(overlay);
    if (parent == kNoRow) return;
    const CJobFileDef source(*model.Find(overlay));
    const _tagJobFileInfo sheet = *model.Record(parent);
    const std::string path = GetFilePath(*source.record);
    std::vector<JobRowId> files;
    for (int file = model.PlaceOf(parent).file + 1; file < model.FileCount(); ++file)
        files.push_back(model.FileAt(file));
    const StampRules rules;
    const JobModel::Bulk bulk(model);
    for (const JobRowId file : files) {
        CJobFileDef settings(source);
        MoveToSheet(*settings.record, sheet, *model.Record(file), rules);
        AddFile(view, path, file, kAtEnd, &settings);
    }
}

/// One place up (-1) or down (1); the list follows.
void MoveRows(CPlotListView& view, int direction) {
    if (!view.Model().MoveSelected(direction)) return;
    const std::vector<JobRowId> rows = view.Model().SelectedRows();
    view.List().EnsureVisible(direction < 0 ? rows.front() : rows.back());
}

void ShowThumbnails(CPlotListView& view, const CommandCall&) {
    view.Frame().SetPlotListIterator(&view);
    view.Frame().Documents().OpenDocument(DocumentKind::Thumbnails);
}

void ReportError(CPlotListView& view, const CommandCall&) {
    const auto paths = PathsOf(view.Model().Files());
    std::vector<std::string> files(paths.begin(), paths.end());
    std::ranges::sort(files);
    files.insert(files.begin(), SaveTemporaryCopy(view));
    files.push_back(CSettingsManager().GetTempPath() + "Dravik.log");
    std::erase_if(files, [](const std::string& path) { return !FileExists(path) || IsDirectory(path); });
    CDVErrorReportDlg dialog(&view);
    dialog.SetAttachments(files);
    dialog.exec();
}

const EditorCommand kCommands[] = {
    {kCmdMoveUp, [](CPlotListView& view, const CommandCall&) { MoveRows(view, -1); }, HasSelection},
    {kCmdMoveDown, [](CPlotListView& view, const CommandCall&) { MoveRows(view, 1); }, HasSelection},
    {kCmdSortAscending, [](CPlotListView& view, const CommandCall&) { view.Model().SortFiles(true); }},
    {kCmdSortDescending, [](CPlotListView& view, const CommandCall&) { view.Model().SortFiles(false); }},
    {kCmdChangeFormat, ChangeFormat, HasCommandRows},
    {kCmdCopyOverlayDown, kCmdCopyOverlayDownToo, CopyOverlayDown, HasSelection},
    {kCmdRemoveAllOverlays, [](CPlotListView& view, const CommandCall&) { view.Model().RemoveAllOverlays(); }},
    {kCmdThumbnailsStatic, nullptr},
    {kCmdThumbnails, ShowThumbnails,
     [](const CPlotListView& view) {
         return view.Model().RowCount() <= 150 ? HasRows(view) : Error{"Only for jobs of up to 150 drawings"};
     }},
    {kCmdReportJobError, ReportError,
     [](const CPlotListView&) {
         return CCustomerErrorReport::IsAvailable() ? Status() : Error{"The site has no address for the support"};
     }},
};

}  // namespace

CommandGroup ArrangeCommands() { return {kCommands}; }
