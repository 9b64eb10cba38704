/*
 * Writes a job of this system as a Kestrin job. WriteKestrinJob fills the header from the job's
 * settings, adds an entry for each file and overlay, and leaves the file format to CKSJobTicket.
 * EntryOf converts one record, mostly from inches to dots, and AddFiles flattens the overlay tree
 * into the plain sequence that the format has. Most conversions mirror those of the reader.
 */
#include "jobs/kestrin_job_writer.h"

#include <algorithm>
#include <cmath>

#include "core/settings.h"
#include "jobs/file_record.h"
#include "jobs/single_pages.h"
#include "platform/text.h"
#include "records/job_values.h"

namespace {

/// The positions of job records as codes 0 to 9 of a Kestrin job.
constexpr uint8_t kPlacementCodes[] = {5, 3, 6, 0, 1, 2, 7, 4, 8, 9};
constexpr uint8_t kNoPlacement = 255;

int Dots(float inches, int resolution) {
    if (!std::isfinite(inches)) return 0;
    // The limit comes before the multiplication, so the result fits an int even at resolution
    // 32767. 34 inches at 400 give 13600 dots, -0.5 inches give -200.
    return static_cast<int>(std::lround(std::clamp(inches, -1e4f, 1e4f) * static_cast<float>(resolution)));
}

_tagKSFileEntry EntryOf(const _tagJobFileInfo& file, bool overlay) {
    const int resolution = file.resolutionX > 0 ? file.resolutionX : 400;
    const std::string paper = ReadField(file.paperSize), drawing = ReadField(file.drawingSize);
    _tagKSFileEntry entry;
    entry.enabled = file.enabled != 0;
    entry.path = GetFilePath(file);
    // Sizes end up in unsigned fields, where a negative number would become a huge one; shifts
    // below may be negative.
    entry.paperWidth = std::max(Dots(GetSizeWidth(paper), resolution), 0);
    entry.paperHeight = std::max(Dots(GetSizeHeight(paper), resolution), 0);
    entry.drawingWidth = std::max(Dots(GetSizeWidth(drawing), resolution), 0);
    entry.drawingHeight = std::max(Dots(GetSizeHeight(drawing), resolution), 0);
    entry.shiftX = Dots(file.shiftX, resolution);
    entry.shiftY = Dots(file.shiftY, resolution);
    // Sizes and shifts were all computed with this one resolution, so both fields must carry it.
    entry.paperResolution = entry.drawingResolution = resolution;
    entry.copies = file.copies;
    entry.media = file.media == kJobMediaVellum ? 2 : file.media == kJobMediaFilm ? 3 : 1;
    entry.scale = GetZoomPercent(file.zoom, file.zoomFraction) / 100;
    entry.mirror = file.mirror != 0;
    const bool placed = file.placement >= 0 && file.placement < static_cast<int>(std::size(kPlacementCodes));
    // Reverse of kPlacements in the reader: position 0 becomes code 5. Other positions are stored
    // as none.
    entry.placement = placed ? kPlacementCodes[file.placement] : kNoPlacement;
    const int rotation = DecodeRotationCode(file.rotation);
    // Other angles leave the rotation at 0. The step after this swaps 90 and 270 for a top-level
    // file with orientationMode 0, while 180 stays the same.
    if (rotation == 90 || rotation == 180 || rotation == 270) entry.rotation = rotation;
    // The stations count the quarter turns of files without an orientation of their own the other way round.
    if (!overlay && file.orientationMode == 0 && rotation % 180 != 0 && entry.rotation != 0)
        entry.rotation = 360 - rotation;
    entry.overlay = overlay;
    entry.penSet = ReadField(file.penSet);
    entry.value141 = file.orientationMode;
    return entry;
}

void AddFiles(const JobFileList& files, bool overlays, CKSJobTicket& ticket) {
    for (const auto& file : files) {
        ticket.AddFile(EntryOf(*file->record, overlays));
        // The format knows one level of overlays, so deeper ones are marked alike: A with overlay
        // B, which has overlay C, gives 0, 1, 1.
        AddFiles(file->overlays, true, ticket);
    }
}

/// The text behind a heading of the job's address text, up to the next one.
std::string AddressPart(const std::string& text, const std::string& heading, const std::string& next) {
    const size_t at = text.find(heading + "\r\n");
    if (at == text.npos) return {};
    // The 2 is the line end behind the heading. In "BillingAddress:\r\nHall\r\nDeliveryAddress:"
    // the part starts at 17, ends at 21 and is "Hall".
    const size_t start = at + heading.size() + 2;
    const size_t end = next.empty() ? text.npos : text.find("\r\n" + next, start);
    // Without a next heading the part runs to the end of the text.
    return text.substr(start, end == text.npos ? end : end - start);
}

void FillDueDate(const std::string& dueDate, _tagKSHeader& header) {
    const std::string format = CSettingsManager().GetDateFormat();
    std::tm time = {};
    if (ParseTime(dueDate, (format.empty() ? "%m/%d/%y" : format) + " %I:%M %p", time)) {
        WriteField(header.date, FormatTime(time, "%B %d, %Y"));
        WriteField(header.time, FormatTime(time, "%I:%M %p"));
    } else {
        // Text that is no date in the expected format is kept whole. The time stays empty, so the
        // reader gets the same text back.
        WriteField(header.date, dueDate);
    }
}

void FillHeader(const _tagJobSettings& settings, bool is425, _tagKSHeader& header) {
    WriteField(header.userName, ReadField(settings.userName));
    WriteField(header.project, ReadField(settings.projectName));
    WriteField(header.notes, ReadField(settings.notes));
    WriteField(header.account, ReadField(settings.account));
    // It would be read as the account of a job that has none.
    if (settings.account[0]) WriteField(header.jobText, ReadField(settings.jobName));
    FillDueDate(ReadField(settings.dueDate), header);
    const std::string address = ReadField(settings.addressText);
    WriteField(header.billingAddress, AddressPart(address, "BillingAddress:", "DeliveryAddress:"));
    WriteField(header.deliveryAddress, AddressPart(address, "DeliveryAddress:", "SplitDelivery:"));
    WriteField(header.splitDelivery, AddressPart(address, "SplitDelivery:", ""));
    // 5 copies are stored as 4. 0 copies are stored as 0 too, which reads back as 1.
    if (is425) header.copiesMinusOne = std::max(settings.copies - 1, 0);
}

}  // namespace

Status WriteKestrinJob(const std::string& path, const CJobDef& job, KestrinVersion version) {
    if (Status whole = CheckWholeFiles(job.files); !whole) return whole;
    CKSJobTicket ticket;
    // Must come before AddFiles, because AddFile picks the record type by it.
    ticket.version = version;
    FillHeader(*job.settings, version == kKestrin425, ticket.header);
    AddFiles(job.files, false, ticket);
    // Overlays are included. Write compares this number with its records and gives -2 when they
    // differ, so it is set after the last AddFile.
    ticket.header.fileCount = ticket.GetFileCount();
    if (ticket.Write(path) == 0) return {};
    // Also tells of a path that was too long in AddFile, which doesn't report it itself.
    return Error{ticket.LastError()};
}
