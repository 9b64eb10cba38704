/*
 * Takes files into the job that an editor shows. AddAll has each path examined on another thread,
 * and AddRecognised then sends the result, in the order of the list, to unpacking, conversion to
 * pages or straight to Insert, where a file becomes a row. Packages and attachments go through
 * AddAll again, so a false answer from within ends the outer lists too. Paths that can't be kept
 * and files that can't be read are collected on the way and told once, when the FileAdding object
 * is destroyed.
 */
#include "windows/editor/file_adding.h"

#include <algorithm>
#include <deque>

#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "core/text_ids.h"
#include "jobs/file_checker.h"
#include "jobs/file_record.h"
#include "jobs/overlay_places.h"
#include "jobs/size_texts.h"
#include "kits/pdf.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/busy_work.h"
#include "windows/controls/file_choosers.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/controls/progress_bar.h"
#include "windows/editor/job_file_commands.h"
#include "windows/editor/package_unzipping.h"
#include "windows/editor/page_conversion.h"
#include "windows/editor/page_splitting.h"
#include "windows/editor/plot_list_view.h"
#include "windows/editor/row_texts.h"
#include "windows/workorders/hub_jobs.h"

namespace {

constexpr int kPagesAsPictures = 1;  // of the PdfEngineOption setting

bool ConvertsPdf() { return CSettingsManager().GetPdfEngineOption() == kPagesAsPictures; }

bool IsKnownFile(const std::string& path) {
    tagFileCheckInfo info;
    return CFileChecker().CheckFile(path, info) == 0 && info.fileType != kFileUnknown;
}

bool IsPdf(int fileType) { return fileType == kFilePdf || fileType == kFilePdfPages; }

}  // namespace

// Each path begins with its own line break, so the text can be put right behind a sentence. Of 20
// paths 15 are listed, followed by "(and 5 more)"; exactly 15 get no such ending.
std::string ListForMessage(const std::vector<std::string>& paths) {
    constexpr size_t kShown = 15;
    std::string text;
    for (size_t i = 0; i < std::min(paths.size(), kShown); ++i) text += "\n" + paths[i];
    if (paths.size() > kShown) text += Format("\n(and %zu more)", paths.size() - kShown);
    return text;
}

void TellUnreadable(const std::vector<std::string>& problems) {
    if (!problems.empty())
        AskOperator(kBoxOk | kBoxWarning,
                    "These files can't be read. They are unchecked, and the job is printed without them:" +
                        ListForMessage(problems));
}

FileAdding::~FileAdding() {
    if (!m_refused.empty())
        AskOperator(kBoxOk | kBoxError,
                    LoadResString(318) + "\nThe path does not fit into a job:" + ListForMessage(m_refused));
    TellUnreadable(m_unreadable);
}

// The thread's function holds its own reference to the Recognition, so the data stays alive when
// AddAll stops early and drops its queue. Until done is signalled, file and isPortfolio belong to
// that thread; read them only after Await.
std::shared_ptr<FileAdding::Recognition> FileAdding::StartRecognition(const std::string& path) const {
    auto recognition = std::make_shared<Recognition>();
    recognition->path = path;
    recognition->file = m_settings ? std::make_unique<CJobFileDef>(*m_settings) : std::make_unique<CJobFileDef>();
    std::unique_ptr<_tagJobFileInfo>& record = recognition->file->record;
    if (!record) record = std::make_unique<_tagJobFileInfo>();
    record->page = 0;
    // The template's copies are read here, before the thread starts, and written back after
    // InitJobFileFromPath has filled the record. Without a template, or with 0 copies in it, the
    // value left by that call stays.
    recognition->done = BusyWork::Start([recognition, copies = m_settings ? record->copies : int16_t{0}] {
        const std::unique_ptr<CJobFileDef>& file = recognition->file;
        InitJobFileFromPath(recognition->path, *file);
        if (copies > 0) file->record->copies = copies;
        if (!IsPdf(file->record->fileType)) return;
        const auto document = PdfDocument::Open(recognition->path);
        // A PDF file that can't be opened leaves this false and goes on as an ordinary PDF file.
        recognition->isPortfolio = document && document.Value()->HasAttachments() && document.Value()->IsPortfolio();
    });
    return recognition;
}

std::unique_ptr<CJobFileDef> FileAdding::Recognise(const std::string& path) {
    const auto recognition = StartRecognition(path);
    m_busy.Await(*recognition->done);
    return std::move(recognition->file);
}

// With ten paths, six are started at once and the seventh when the first has been dealt with.
// Results are taken from the front, so a slow file holds back those behind it, but rows and
// questions keep the order of the list.
bool FileAdding::AddAll(std::vector<std::string> paths, AddPosition position, bool& ask) {
    if (CSettingsManager().GetSortFiles())
        std::ranges::stable_sort(paths, [](const auto& a, const auto& b) { return CompareNoCase(a, b) < 0; });
    CProgressBar progress(QString::fromStdString(LoadResString(kTextAddingFiles)), 25, static_cast<int>(paths.size()));
    constexpr size_t kAhead = 6;  // files that are looked at while the first of them is added
    std::deque<std::shared_ptr<Recognition>> ahead;
    auto next = paths.begin();
    for (int done = 1; next != paths.end() || !ahead.empty(); ++done) {
        while (next != paths.end() && ahead.size() < kAhead) ahead.push_back(StartRecognition(*next++));
        const auto recognised = std::move(ahead.front());
        ahead.pop_front();
        m_busy.Await(*recognised->done);
        const bool goOn = AddRecognised(*recognised, position, ask);
        // GoOn comes first, so the progress moves on even for the file at which the operator
        // stops.
        if (!m_busy.GoOn(&progress, done) || !goOn) return false;
    }
    return true;
}

// The order of the tests matters: packages and portfolios are opened up before anything is
// converted or inserted. True means that the next file may follow, not that this one was added; a
// job file, for example, gives true whether it is opened or declined.
bool FileAdding::AddRecognised(Recognition& recognised, AddPosition position, bool& ask) {
    const std::string& path = recognised.path;
    std::unique_ptr<CJobFileDef> file = std::move(recognised.file);
    const int type = file->record->fileType;
    if (type == kFileJob) {
        if (AskOperator(kBoxYesNo | kBoxQuestion, Format(LoadResString(146).c_str(), path.c_str())) == kAnswerYes)
            m_view.Frame().OpenFilesInNewJob(path);
        return true;
    }
    if (type == kFileZip) return AddPackage(path, position, ask);
    if (recognised.isPortfolio) {
        std::vector<std::string> attachments = ExtractPdfAttachments(m_view, m_busy, path);
        // No attachments, because the operator declined, the extraction failed or none was of a
        // known type: the portfolio is then treated below like any other PDF file.
        if (!attachments.empty()) return AddAll(std::move(attachments), position, ask);
    }
    if (type == kFilePostScript || (IsPdf(type) && ConvertsPdf()))
        return AddConverted(std::move(file), path, position, ask);
    if (type == kFileCpc) {
        JobFileList list;
        list.push_back(std::move(file));
        if (!CVXJobManager("").ConvertDownloadedFiles(list)) return true;
        file = std::move(list.front());
        // The path is read from the record again, since Insert compares the two. It must be
        // fetched before the file is moved away.
        const std::string converted = GetFilePath(*file->record);
        Insert(std::move(file), converted, position);
        return true;
    }
    Insert(std::move(file), path, position);
    return true;
}

// A package that gives no result is skipped and the remaining files go on. One that holds a job
// file has that opened instead, and false ends the adding.
bool FileAdding::AddPackage(const std::string& path, AddPosition position, bool& ask) {
    const std::optional<UnzippedPackage> package = UnzipPackage(&m_view, path);
    if (!package) return true;
    if (package->jobFile.empty()) return AddAll(package->files, position, ask);
    OpenJobInstead(m_view, package->jobFile);
    return false;
}

bool FileAdding::AddConverted(std::unique_ptr<CJobFileDef> file, const std::string& path, AddPosition position,
                              bool& ask) {
    // The call gets the present value of ask and clears it for the caller in the same step, so
    // later files, also those from nested packages, are converted without the question.
    const PagesOfFile converted = ConvertPagesToTiff(m_view, path, file->record->pageCount, std::exchange(ask, false));
    switch (converted.result) {
        case PagesOfFile::kConverted:
            for (const std::string& page : converted.pages)
                if (const JobRowId row = AddOne(page, position); row != kNoRow) position.after = row;
            return true;
        case PagesOfFile::kFailed: {
            const std::string text = Format(LoadResString(147).c_str(), (path + "\n" + converted.cause).c_str());
            return AskOperator(kBoxOkCancel | kBoxError, text) == kAnswerOk;
        }
        case PagesOfFile::kAddAsItIs:
            if (!m_settings) Insert(std::move(file), path, position);
            return true;
        case PagesOfFile::kRestSkipped: return false;
        default: return true;
    }
}

bool FileAdding::AddPages(const std::string& path, AddPosition position, bool& ask) {
    return AddConverted(Recognise(path), path, position, ask);
}

JobRowId FileAdding::AddOne(const std::string& path, AddPosition position) {
    return Insert(Recognise(path), path, position);
}

// The file is completed before the model gets it: settings, colour mode and the enabled mark are
// all in the record by then. The model owns it from its Insert on, so later steps work with the
// row. kNoRow means that nothing was added or counted.
JobRowId FileAdding::Insert(std::unique_ptr<CJobFileDef> file, const std::string& path, AddPosition position) {
    JobModel& model = m_view.Model();
    _tagJobFileInfo& record = *file->record;
    // A path that the record could not hold whole reads back differently. Such a file is refused
    // here, as its row would point to another place.
    if (GetFilePath(record) !=
        MakeAbsolutePath(GetFilePart(path, FilePart::Folder), GetFilePart(path, FilePart::Name))) {
        m_refused.push_back(path);
        return kNoRow;
    }
    if (!m_settings) {
        const CSettingsManager settings;
        WriteField(record.penSet, settings.GetDefaultPenFile());
        record.zoom = 100;
        record.zoomFraction = 0;
        record.media = settings.GetDefaultMedia();
        m_view.Defaults().Apply(record, model.Settings(), *model.Job().address);
        if (const auto sheets = StandardSheetsFor(m_view.Frame(), record); !sheets.empty())
            FitFileToStandardSheet(record, sheets);
        if (const _tagJobFileInfo* sheet = model.Record(position.parent)) PlaceStamp(record, *sheet);
    } else {
        FollowSheet(*file, *m_settings->record);
    }
    // A job with automatic colour settles the mode for each file: 1 bit per pixel gives black and
    // white, 8 or 24 give colour.
    if (model.Settings().colorMode == kJobColorAuto)
        record.colorMode = record.bitsPerPixel < 2 ? kJobColorBlackWhite : kJobColorColor;
    // A missing file is not asked for a reading problem and so isn't switched off here. One with a
    // problem still gets its row, but disabled.
    const std::string problem = FileExists(path) ? ReadingProblem(record) : std::string();
    if (!problem.empty()) record.enabled = 0;
    const JobRowId row = model.Insert(std::move(file), position.parent, position.after);
    if (row == kNoRow) return kNoRow;
    m_view.Drawings().Note(path);
    if (!problem.empty()) m_unreadable.push_back(path + ": " + problem);
    ++m_added;
    // Overlays are never offered for splitting; only rows without a parent are.
    if (position.parent == kNoRow) OfferPages(row, path);
    return row;
}

void FileAdding::OfferPages(JobRowId row, const std::string& path) {
    const _tagJobFileInfo& record = *m_view.Model().Record(row);
    const int type = record.fileType, pages = record.pageCount;
    // PDF files are asked about only where they aren't turned into pictures, because there
    // AddConverted has already dealt with their pages.
    if (pages < 2 || !(type == kFileTiff || type == kFileDwf || (IsPdf(type) && !ConvertsPdf()))) return;
    if (AskOperator(kBoxYesNo | kBoxQuestion, Format(LoadResString(316).c_str(), path.c_str(), pages)) != kAnswerYes)
        return;
    SplitPages(m_view, m_busy, row, pages);
}

std::vector<std::string> ExtractPdfAttachments(CPlotListView& view, BusyWork& busy, const std::string& path) {
    if (AskOperator(kBoxOkCancel | kBoxQuestion, Format(LoadResString(202).c_str(), path.c_str())) != kAnswerOk)
        return {};
    std::string folder;
    if (!BrowseForFolder(folder, LoadResString(kTextSelectAttachmentsFolder), &view) || folder.empty()) return {};

    Result<std::vector<std::string>> written = Error{};
    busy.Run([&] {
        const auto document = PdfDocument::Open(path);
        written = document ? document.Value()->ExtractAttachments(folder) : document.Failure();
        // Files of unknown type are dropped from the list only; they stay in the folder.
        if (written) std::erase_if(written.Value(), [](const std::string& file) { return !IsKnownFile(file); });
    });
    if (written) return written.Value();
    AskOperator(kBoxOk | kBoxError, written.Failure().text);
    return {};
}
