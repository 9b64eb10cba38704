/*
 * Opens the file of a row, either in the program's own viewer or, for types marked so, with the
 * application that the desktop has for it. ViewFile starts a viewer or brings the row's open one
 * to the front, and tells the operator why when a file can't be shown. ShowInOpenViewer moves an
 * existing viewer to another row and does nothing, without a message, when that isn't possible.
 */
#include "windows/editor/file_viewing.h"

#include <unistd.h>

#include <QDesktopServices>
#include <QUrl>
#include <algorithm>
#include <fstream>

#include "core/operator.h"
#include "core/strings.h"
#include "core/text_ids.h"
#include "jobs/file_types.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/editor/plot_list_view.h"
#include "windows/editor/row_texts.h"

namespace {

const char* const kProgramExtensions[] = {
    "desktop", "sh",  "bash", "csh", "run",  "appimage",   "bin",     "out", "so", "exe", "com",
    "bat",     "cmd", "msi",  "scr", "pif",  "ps1",        "vbs",     "vbe", "js", "jse", "wsf",
    "hta",     "lnk", "url",  "jar", "py",   "pyc",        "pyw",     "pl",  "rb", "php", "tcl",
    "lua",     "deb", "rpm",  "reg", "jnlp", "flatpakref", "service", "snap"};

bool IsForDesktop(const _tagJobFileInfo& record) {
    return FindFileType(record.fileType).view == FileView::Desktop;
}

void OpenByDesktop(const std::string& path) {
    // Readability is tested first because IsProgramFile looks into the file, and one that can't be
    // read would show no program mark there.
    if (access(path.c_str(), R_OK) != 0) {
        AskOperator(kBoxOk | kBoxError, Format(LoadResString(kTextFileNotAccessible).c_str(), path.c_str()));
        return;
    }
    if (IsProgramFile(path)) {
        AskOperator(kBoxOk | kBoxError, path + "\nis a program and is not opened from a job.");
        return;
    }
    if (!QDesktopServices::openUrl(QUrl::fromLocalFile(QString::fromStdString(path))))
        AskOperator(kBoxOk | kBoxError, path + "\nNo application of the desktop opens this file.");
}

}  // namespace

// The name is tested first, without regard to case, and then the content, so a script or binary
// under a harmless extension is found too.
bool IsProgramFile(const std::string& path) {
    const std::string extension = GetFilePart(path, FilePart::Extension);
    if (std::ranges::any_of(kProgramExtensions, [&](const char* known) { return SameNoCase(extension, known); }))
        return true;
    std::ifstream file(path, std::ios::binary);
    // At most 15 bytes are read, enough for the longest mark, which has 14. The rest stays zero,
    // so a short or unreadable file simply matches none.
    char bytes[16] = {};
    file.read(bytes, sizeof bytes - 1);
    const std::string start(bytes, sizeof bytes);
    return start.starts_with("#!") || start.starts_with("\x7F" "ELF") || start.starts_with("MZ") ||
           start.starts_with("[Desktop Entry");
}

void ViewFile(CPlotListView& view, JobRowId row, ZAzarListIterator& iterator) {
    _tagPlotListItemData* item = view.ItemOf(row);
    if (!item) return;
    // This comes before the other tests: an open viewer is brought forward even if the row has
    // been disabled since.
    if (item->viewer.IsWindow()) {
        SendMessage(item->viewer, {kViewerActivate, 0, 0, nullptr});
        return;
    }
    const _tagJobFileInfo& record = *item->file->record;
    if (record.enabled == 0) {
        AskOperator(kBoxOk, LoadResString(175));
        return;
    }
    const std::string path = GetFilePath(record);
    if (IsForDesktop(record)) {
        OpenByDesktop(path);
        return;
    }
    if (access(path.c_str(), R_OK) != 0) {
        AskOperator(kBoxOk | kBoxError, Format(LoadResString(kTextFileNotAccessible).c_str(), path.c_str()));
        return;
    }
    // Following changed drawings may alter the list, so the item is fetched again and the old
    // pointer and record are not used after this.
    if (!FollowChangedDrawings(view, false) || !(item = view.ItemOf(row))) return;
    iterator.SetCurrent(item);
    // The frame gets the iterator's address, so the iterator must live as long as the frame uses
    // it. It stands on the row before the document is opened.
    view.Frame().SetPlotListIterator(&iterator);
    view.Frame().Documents().OpenDocument(DocumentKind::AlignmentViewer, path);
}

void ShowInOpenViewer(CPlotListView& view, const WindowHandle& viewer, JobRowId row) {
    const _tagJobFileInfo* record = view.Model().Record(row);
    if (!viewer.IsWindow() || !record || IsForDesktop(*record) || access(GetFilePath(*record).c_str(), R_OK) != 0)
        return;
    // The message names no row, so the current item has to be set before it is sent.
    view.SetCurrent(view.ItemOf(row));
    SendMessage(viewer, {kViewerShowCurrent, 0, 0, nullptr});
}
