/*
 * Turns a loaded Kestrin job into this system's job records. The constructor loads the file and
 * keeps the outcome in m_loaded, which both getters check first. GetJobSettings maps the header,
 * with more fields for 4.25 than for 4.21. GetJobFiles goes through the entries twice, first to
 * tell a JobFileFinder which files to expect, then to fill the records and hang overlays below
 * their file.
 */
#include <algorithm>
#include <cmath>

#include "jobs/job_paths.h"
#include "jobs/kestrin_job.h"
#include "platform/notice.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "records/job_values.h"

namespace {

/// Codes 0 to 9 of a Kestrin job as positions of a job record.
constexpr int kPlacements[] = {3, 4, 5, 1, 7, 0, 2, 6, 8, 9};

int16_t ToShort(int64_t value) {
    // Limits instead of wrapping: 40000 becomes 32767 and -1 becomes 0.
    return static_cast<int16_t>(std::clamp<int64_t>(value, 0, 32767));
}

double PerInch(int dots, int resolution) {
    // A missing resolution counts as 400, as in ToEntry's fitting scale.
    return static_cast<double>(dots) / (resolution > 0 ? resolution : 400);
}

std::pair<std::string, std::string> PlaceOf(const _tagKSFileEntry& entry, const std::string& jobFolder) {
    std::string folder = GetPathPart(entry.path, PathPart::Folder);
    // A relative folder is meant from the job's own folder, and a bare file name lies in that
    // folder itself.
    if (!IsAbsolutePath(folder)) folder = folder.empty() ? jobFolder : JoinPath({jobFolder, folder});
    return {folder, FileNameFromJob(GetPathPart(entry.path, PathPart::Name))};
}

void FillRecord(const _tagKSFileEntry& entry, JobFileFinder& finder, _tagJobFileInfo& file) {
    file.enabled = entry.enabled == 1;
    auto [folder, name] = PlaceOf(entry, finder.JobFolder());
    finder.Find(folder, name);  // a file that is away for now keeps its folder
    Notice(WritePathField(file.folder, folder));
    Notice(WritePathField(file.sourceFolder, folder));
    WriteField(file.name, name);
    WriteField(file.sourceName, name);

    // 13600 x 17600 dots at 400 dots per inch give "34.00 x 44.00".
    WriteField(file.paperSize, Format("%.2f x %.2f", PerInch(entry.paperWidth, entry.paperResolution),
                                      PerInch(entry.paperHeight, entry.paperResolution)));
    WriteField(file.drawingSize, Format("%.2f x %.2f", PerInch(entry.drawingWidth, entry.drawingResolution),
                                        PerInch(entry.drawingHeight, entry.drawingResolution)));
    // Shifts may be negative and keep their sign.
    file.shiftX = static_cast<float>(PerInch(entry.shiftX, entry.drawingResolution));
    file.shiftY = static_cast<float>(PerInch(entry.shiftY, entry.drawingResolution));
    file.resolutionX = entry.paperResolution > 0 ? ToShort(entry.paperResolution) : int16_t{400};
    file.copies = ToShort(entry.copies);
    file.media = entry.media == 2 ? kJobMediaVellum : entry.media == 3 ? kJobMediaFilm : kJobMediaBond;
    file.orientationMode = entry.value141;
    // A scale of 0.29 is a little less as a binary number, but it is 29 percent.
    const double percent = std::round(entry.scale * 10000.0) / 100;
    // Below 1 percent the zoom stays 0 and no fraction is set.
    file.zoom = 0;
    if (percent >= 1) SplitZoomPercent(static_cast<float>(percent), file.zoom, file.zoomFraction);
    file.mirror = entry.mirror == 1;
    // Reverse of kPlacementCodes in the writer: code 5 becomes position 0. Codes above 9, among
    // them 255 for none, place the drawing by its offset.
    file.placement = entry.placement < std::size(kPlacements) ? kPlacements[entry.placement] : kJobPlaceByOffset;
    file.rotation = static_cast<int16_t>(entry.rotation);
    file.setting808 = 2;
    Notice(WritePathField(file.penSet, entry.penSet));
}

}  // namespace

CKSJobTicketReader::CKSJobTicketReader(const std::string& path) : m_path(path) {
    m_loaded = Load(path) == 0;
}

bool CKSJobTicketReader::GetJobSettings(_tagJobSettings& settings) const {
    if (!m_loaded) return false;
    WriteField(settings.userName, ReadField(header.userName));
    WriteField(settings.projectName, ReadField(header.project));
    WriteField(settings.notes, ReadField(header.notes));
    // The record's field is smaller than the header's, hence the limit.
    settings.fileCount = ToShort(header.fileCount);
    const std::string account = ReadField(header.account);
    if (version == kKestrin421) {
        WriteField(settings.account, account);
        return true;
    }
    // Without an account, 4.25 has it in jobText.
    WriteField(settings.accountShort, account.empty() ? ReadField(header.jobText) : account);
    // Read back from the field just written, so that both hold the same text.
    WriteField(settings.account, ReadField(settings.accountShort));
    WriteField(settings.projectNumber, ReadField(header.project));
    if (!header.notes[0]) WriteField(settings.notes, ReadField(header.otherNotes));
    // Trimming removes the blank that is left over when date or time is empty.
    WriteField(settings.dueDate, TrimBlanks(ReadField(header.date) + " " + ReadField(header.time)));
    // The writer's AddressPart looks for exactly these headings and line ends, so change them only
    // together.
    WriteField(settings.addressText, "BillingAddress:\r\n" + ReadField(header.billingAddress) +
                                         "\r\nDeliveryAddress:\r\n" + ReadField(header.deliveryAddress) +
                                         "\r\nSplitDelivery:\r\n" + ReadField(header.splitDelivery));
    settings.collate = 1;
    // Added in 64 bits, because the largest int32_t plus 1 would overflow. A stored 4 means 5
    // copies.
    settings.copies = ToShort(int64_t{header.copiesMinusOne} + 1);
    // The flag lets the first file's copies replace the number just set; without a first file that
    // number stays.
    if (_tagKSFileEntry first; header.copiesOfFirstFile == 1 && GetFile(first, 0))
        settings.copies = ToShort(first.copies);
    return true;
}

bool CKSJobTicketReader::GetJobFiles(JobFileList& files) const {
    if (!m_loaded) return false;
    JobFileFinder finder(FolderOfFile(m_path));
    CJobFileDef* topLevel = nullptr;
    _tagKSFileEntry entry;
    for (int i = 0; GetFile(entry, i); ++i) {
        // Same call as in FillRecord, so the finder is asked for the same places that it was told
        // to expect.
        const auto [folder, name] = PlaceOf(entry, finder.JobFolder());
        finder.Expect(folder, name);
    }
    for (int i = 0; GetFile(entry, i); ++i) {
        auto node = CreateJobFileDef("1.0");
        FillRecord(entry, finder, *node->record);
        // An overlay with no file before it has nothing to belong to and is added as a file of its
        // own.
        if (entry.overlay != 0 && topLevel) {
            topLevel->overlays.push_back(std::move(node));
            continue;
        }
        // Taken before the move. The node stays where it is when its owner moves into the list, so
        // the pointer remains good for the overlays that follow.
        topLevel = node.get();
        files.push_back(std::move(node));
    }
    return true;
}
