/*
 * Reads and writes the INI form of a job. ReadPfsJob collects the numbered sections, builds the
 * files in a list of its own and touches the job only when nothing can fail any more. WritePfsJob
 * puts the whole text together before it saves, so that a job it refuses writes nothing.
 */
#include "jobs/pfs_job.h"

#include <algorithm>
#include <cstdint>

#include "core/strings.h"
#include "core/text_ids.h"
#include "jobs/file_record.h"
#include "jobs/job_paths.h"
#include "jobs/late_progress.h"
#include "jobs/single_pages.h"
#include "platform/files.h"
#include "platform/ini.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "records/job_values.h"

namespace {

constexpr uint64_t kLargestIni = 64 << 20;

// Anything but the two known names, a missing one too, becomes bond.
int MediaOfName(const std::string& name) {
    if (SameNoCase(name, "VELLUM")) return kJobMediaVellum;
    return SameNoCase(name, "FILM") ? kJobMediaFilm : kJobMediaBond;
}

void ReadJobKeys(const IniText& ini, _tagJobSettings& settings) {
    WriteField(settings.notes, ini.Get("JOB", "Comment"));
    WriteField(settings.projectName, ini.Get("JOB", "Project"));
    // Both fields take the one key that the format has; the writer fills it from the name.
    WriteField(settings.projectNumber, ini.Get("JOB", "Project"));
    settings.media = MediaOfName(ini.Get("JOB", "Media"));
    // A missing key counts as one set; the limits keep the number within the 16 bits of the field.
    settings.copies = static_cast<int16_t>(std::clamp<int>(ToInt(ini.Get("JOB", "Sets", "1")), 1, INT16_MAX));
    settings.collate = settings.copies > 1;
}

void ReadZoom(const std::string& finalSize, _tagJobFileInfo& file) {
    // In "Percentage,50%" the number begins behind the last comma. Without a comma, npos + 1 wraps
    // to 0 and the whole text is read.
    const double percent = ToNumber(finalSize.substr(finalSize.rfind(',') + 1));
    // Less than 1 percent is taken for no usable zoom and becomes 100.
    SplitZoomPercent(percent >= 1 ? static_cast<float>(std::min(percent, double{INT16_MAX})) : 100, file.zoom,
                     file.zoomFraction);
}

/// "width,height"; both sizes of the file become it.
void ReadSize(const std::string& text, _tagJobFileInfo& file) {
    const size_t comma = text.rfind(',');
    // Without a comma the sizes stay as they were before, so that an absent key does no harm.
    if (comma == text.npos) return;
    const std::string size = Format("%.2fx%.2f", ToNumber(text), ToNumber(text.substr(comma + 1)));
    WriteField(file.drawingSize, size);
    WriteField(file.paperSize, size);
}

std::string PathOfFile(const IniText& ini, const std::string& section, const std::string& jobFolder) {
    const std::string name = ToNativePath(ini.Get(section, "FileName"));
    const std::string folder = ToNativePath(ini.Get(section, "Directory"));
    const std::string path = folder.empty() ? name : JoinPath({folder, name});
    // The name may bring its folder along when "Directory" is empty. What is relative even then
    // counts from the folder of the job file.
    return FindPathNoCase(IsAbsolutePath(path) ? path : JoinPath({jobFolder, path}));
}

/// A line of the file. Blanks and quotes at the ends of a value are lost without quotes around them.
std::string KeyLine(const char* key, std::string value) {
    // A line break within a value would begin a new line, which a reader could take for another
    // key or section.
    std::ranges::replace_if(value, [](char c) { return c == '\r' || c == '\n'; }, ' ');
    const auto needsQuotes = [](char c) { return c == ' ' || c == '"' || c == '\''; };
    if (!value.empty() && (needsQuotes(value.front()) || needsQuotes(value.back()))) value = '"' + value + '"';
    return ToStored(std::string(key) + "=" + value) + "\r\n";
}

}  // namespace

Status ReadPfsJob(const std::string& path, CJobDef& job) {
    const auto bytes = ReadWholeFile(path, kLargestIni);
    if (!bytes) return bytes.Failure();
    const IniText ini = IniText::Parse(bytes.Value());
    const std::string folder = FolderOfFile(path);
    std::vector<std::string> sections;
    for (int i = 1;; ++i) {
        std::string section = Format("FILE.%d", i);
        // The numbers must have no gap: with FILE.1 and FILE.3 only the first is read.
        if (ini.Get(section, "FileName").empty()) break;
        sections.push_back(std::move(section));
    }
    // A job without files is accepted as long as the text has a section at all.
    if (sections.empty() && ini.Sections().empty())
        return Error{GetFilePart(path, FilePart::Name) + " is no job file."};

    JobFileList files;
    LateProgress progress(LoadResString(kTextAddingFiles), sections.size());
    for (const std::string& section : sections) {
        if (!progress.Next()) return CancelledByOperator();
        auto file = CreateJobFileDef("1.0");
        const std::string filePath = PathOfFile(ini, section, folder);
        InitJobFileFromPath(filePath, *file);
        // A path that the record can't hold whole would name another file or none.
        if (!HasPath(*file->record, filePath)) return Error{filePath + ": the path is too long for a job."};
        ReadZoom(ini.Get(section, "FinalSize", "Percentage,100%"), *file->record);
        ReadSize(ini.Get(section, "MediaSize"), *file->record);
        const std::string size = ini.Get(section, "Size");  // something else stands before the numbers
        // From "E,36,48" the part up to the first comma is dropped, which leaves 36 by 48. This
        // comes after "MediaSize" and so overrides it; with fewer than two commas that one stands.
        if (std::ranges::count(size, ',') >= 2) ReadSize(size.substr(size.find(',') + 1), *file->record);
        files.push_back(std::move(file));
    }
    ReadJobKeys(ini, *job.settings);
    std::ranges::move(files, std::back_inserter(job.files));
    return {};
}

Status WritePfsJob(const std::string& path, const CJobDef& job) {
    const _tagJobSettings& settings = *job.settings;
    const char* const media = settings.media == kJobMediaVellum ? "VELLUM"
                              : settings.media == kJobMediaFilm ? "FILM"
                                                                : "BOND";
    std::string text = "[JOB]\r\n" + KeyLine("Comment", ReadField(settings.notes)) +
                       KeyLine("Project", ReadField(settings.projectName)) +
                       KeyLine("Media", media) + KeyLine("Sets", std::to_string(std::max<int>(settings.copies, 1)));
    if (Status whole = CheckWholeFiles(job.files); !whole) return whole;
    int number = 0;
    for (const auto& file : job.files) {
        const _tagJobFileInfo& record = *file->record;
        if (record.enabled == 0) continue;
        if (!file->overlays.empty())
            return Error{ReadField(record.name) + ": this kind of job file can't hold overlays."};
        // The number grows only for files that are written, so that disabled ones leave no gap at
        // which the reader would stop.
        text += Format("[FILE.%d]\r\n", ++number) + KeyLine("FileName", ReadField(record.name)) +
                KeyLine("Directory", ToStoredPath(ReadField(record.folder))) +
                KeyLine("FinalSize", Format("Percentage,%.2f%%", GetZoomPercent(record.zoom, record.zoomFraction)));
        const float width = GetSizeWidth(ReadField(record.paperSize)),
                    height = GetSizeHeight(ReadField(record.paperSize));
        // Without a usable paper size the key is left out, and the reader then keeps the size that
        // it measured.
        if (width > 0 && height > 0) text += KeyLine("MediaSize", Format("%.2f,%.2f", width, height));
    }
    return SaveWholeFile(path, text);
}
