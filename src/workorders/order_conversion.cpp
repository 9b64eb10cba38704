#include "workorders/order_conversion.h"

#include <cstdio>
#include <iterator>
#include <set>

#include "jobs/file_colors.h"
#include "jobs/file_record.h"
#include "kits/djvu.h"
#include "platform/files.h"
#include "platform/parallel.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "platform/text.h"

namespace {

/// Converts one file; the answer is the number of its pages.
class Converter {
public:
    Converter(const JobFileList& files, WorkWatch& watch, const std::set<std::string>& older)
        : m_watch(watch), m_older(older) {
        for (const auto& file : files) m_taken.insert(GetFilePath(*file->record));
    }

    Result<int> Convert(const std::string& path, int type) {
        auto pages = type == kFileCpc ? ConvertCpc(path) : ConvertDjVu(path);
        for (int page = 1; pages && page <= pages.Value(); ++page) m_taken.insert(PathOfPage(path, page));
        return pages;
    }

private:
    /// A drawing of the same name is not overwritten.
    Status CheckTarget(const std::string& target) const {
        if (m_taken.contains(target)) return Error{target + " is another file of this job."};
        if (FileExists(target) && !m_older.contains(target)) return Error{target + " is there already and stays."};
        return {};
    }

    Result<int> ConvertCpc(const std::string& path) const {
        const std::string tool = ExecutableFolder() + "cpctool", target = PathOfPage(path, 1);
        if (!FileExists(tool)) return Error{path + ": the conversion of CPC images is not available."};
        if (const Status free = CheckTarget(target); !free) return free.Failure();
        ProcessRequest request;
        request.arguments = {tool, path, "-O", target};
        request.cancel = m_watch.cancel;
        const auto code = RunToEnd(request);
        if (!code) return Error{path + ": " + code.Failure().text};
        if (code.Value() != 0) return Error{path + ": the CPC image can't be converted."};
        return 1;
    }

    Result<int> ConvertDjVu(const std::string& path) const {
        const auto pages = CountDjVuPages(path);
        if (!pages) return pages;
        for (int page = 1; page <= pages.Value(); ++page) {
            const std::string target = PathOfPage(path, page);
            Status written = CheckTarget(target);
            if (written) written = WriteDjVuPage(path, page - 1, target, m_watch.cancel);
            if (written) continue;
            while (--page > 0) std::remove(PathOfPage(path, page).c_str());
            return written.Failure();
        }
        return pages;
    }

    WorkWatch& m_watch;
    const std::set<std::string>& m_older;
    std::set<std::string> m_taken;
};

/// Behind the document: a node for each page after the first.
bool AddPages(JobFileList& files, size_t at, const std::string& path, int pages) {
    _tagJobFileInfo& first = *files[at]->record;
    if (!WriteField(first.name, GetFilePart(PathOfPage(path, 1), FilePart::Name))) return false;
    JobFileList added;
    for (int page = 2; page <= pages; ++page) {
        auto& file = added.emplace_back(std::make_unique<CJobFileDef>());
        file->record = std::make_unique<_tagJobFileInfo>();
        *file->record = first;
        SeparateColors(*file->record);
        if (!WriteField(file->record->name, GetFilePart(PathOfPage(path, page), FilePart::Name))) return false;
    }
    files.insert(files.begin() + static_cast<ptrdiff_t>(at) + 1, std::move_iterator(added.begin()),
                 std::move_iterator(added.end()));
    return true;
}

void Refresh(JobFileList& files) {
    ForEachOnThreads(static_cast<int>(files.size()), [&](int i) {
        const int32_t enabled = files[i]->record->enabled;
        InitJobFileFromPath(GetFilePath(*files[i]->record), *files[i]);
        files[i]->record->enabled = enabled;
    });
}

}  // namespace

bool NeedsConversion(const _tagJobFileInfo& record) {
    return record.fileType == kFileCpc || record.fileType == kFileDjVu;
}

std::string PathOfPage(const std::string& document, int page) {
    return GetPathWithoutExtension(document) + (page > 1 ? Format("_P%d", page) : "") + ".tif";
}

std::vector<std::string> FilesInTheWay(const JobFileList& files) {
    std::set<std::string> own;
    for (const auto& file : files) own.insert(GetFilePath(*file->record));
    std::vector<std::string> found;
    for (const auto& file : files) {
        if (file->record->enabled == 0 || !NeedsConversion(*file->record)) continue;
        const std::string path = GetFilePath(*file->record);
        for (int page = 1; FileExists(PathOfPage(path, page)); ++page)
            if (!own.contains(PathOfPage(path, page))) found.push_back(PathOfPage(path, page));
    }
    return found;
}

bool ConvertOrderFiles(JobFileList& files, WorkWatch& watch, std::vector<std::string>& failures,
                       const std::set<std::string>& older) {
    Converter converter(files, watch, older);
    for (size_t i = 0; i < files.size(); ++i) {
        _tagJobFileInfo& record = *files[i]->record;
        if (watch.Cancelled()) return false;
        if (record.enabled == 0 || !NeedsConversion(record)) continue;
        const std::string path = GetFilePath(record);
        watch.Show(path, static_cast<int>(i));
        const auto pages = converter.Convert(path, record.fileType);
        if (watch.Cancelled()) return false;
        if (pages && AddPages(files, i, path, pages.Value())) {
            i += static_cast<size_t>(pages.Value()) - 1;
        } else {
            record.enabled = 0;
            failures.push_back(pages ? path + ": the names of its pages are too long for a job."
                                     : pages.Failure().text);
        }
    }
    Refresh(files);
    return true;
}
