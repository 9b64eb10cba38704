/*
 * Turns the rows of a file set into the job records the wizard manager keeps. The paths are first
 * looked up on threads while the operator waits; only then does one loop ask about missing files
 * and fill the records. That loop walks the found files and a copy of the rows side by side, so
 * both must keep the same order and length.
 */
#include <algorithm>

#include "core/operator.h"
#include "platform/files.h"
#include "platform/parallel.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/awaited_answer.h"
#include "windows/orderbridge/order_database.h"
#include "windows/orderbridge/wizard_manager.h"

namespace {

constexpr char kNotAvailable[] =
    "File %s is not available. Do you want to continue? \n \nClick Yes - add this file and continue\n"
    "Click No - to skip this file and continue\nClick Cancel - to exit";

struct FoundFile {
    std::string path;
    bool exists = false;
};

/// On a share that is away each file may take a while.
std::vector<FoundFile> FindFiles(Recordset set) {
    std::vector<FoundFile> files;
    for (; !set.IsEOF(); set.MoveNext()) files.push_back({ToNativePath(ColumnText(set, "File_Path"))});
    // Each call touches only the element of its own index and the vector no longer grows, so the
    // threads need no lock.
    ForEachOnThreads(static_cast<int>(files.size()), [&](int i) {
        FoundFile& file = files[i];
        // An empty path stays marked as not existing, so BuildFiles asks about it.
        if (file.path.empty()) return;
        file.path = FindPathNoCase(file.path);
        file.exists = FileExists(file.path);
    });
    return files;
}

// A number beyond 16 bits is held at the limit instead of wrapping: 40000 gives 32767.
int16_t Number(const Recordset& set, const char* column) {
    return static_cast<int16_t>(std::clamp(ToInt(ColumnText(set, column)), INT16_MIN, INT16_MAX));
}

/// False when the path is too long for the record.
bool SetPath(_tagJobFileInfo& record, const std::string& path) {
    const size_t end = path.find_last_of("\\/");
    if (end == path.npos) return WriteField(record.name, path);
    // A file right under the root keeps the separator as its folder: "/a.pdf" gives "/" and
    // "a.pdf", while "/x/a.pdf" gives "/x" and "a.pdf".
    const std::string folder = end == 0 ? path.substr(0, 1) : path.substr(0, end);
    const bool fits = WriteField(record.name, path.substr(end + 1));
    return WriteField(record.folder, folder) && fits;
}

}  // namespace

bool CWizardManager::BuildFiles(const Recordset& fileSet) {
    const auto found = AwaitAnswer("Looking for the files of the project...", [fileSet] { return FindFiles(fileSet); });
    if (!found) return false;
    m_files.clear();
    Recordset set = fileSet;
    for (auto file = found->begin(); file != found->end(); ++file, set.MoveNext()) {
        if (!file->exists) {
            const int answer = AskOperator(kBoxYesNoCancel | kBoxQuestion, Format(kNotAvailable, file->path.c_str()));
            // Cancel counts as finished with no files, hence true; false is left for a search that
            // gave no answer.
            if (answer == kAnswerCancel) {
                m_files.clear();
                return true;
            }
            if (answer == kAnswerNo) continue;
        }
        auto node = CreateJobFileDef("1.0");
        _tagJobFileInfo& record = *node->record;
        if (SetPath(record, file->path)) {
            WriteField(record.paperSize, ColumnText(set, "Sheet_size"));
            record.rotation = Number(set, "Rotation_Angle");
            // Zero or less leaves the zoom that CreateJobFileDef set.
            if (const int16_t zoom = Number(set, "JobZoom"); zoom > 0) record.zoom = zoom;
            // Each accepted row writes these texts again, so the last one decides.
            WriteField(m_settings.submitDate, ColumnText(set, "File_Date"));
            WriteField(m_settings.dueDate, ColumnText(set, "Rev_Date"));
            WriteField(m_settings.projectName, ColumnText(set, "Project_Name"));
            WriteField(m_settings.projectKey, ColumnText(set, "Project_Key"));
            m_files.push_back(std::move(node));
        } else {
            AskOperator(kBoxOk | kBoxWarning, file->path + ": this path is too long for a job. The file is left out.");
        }
    }
    return true;
}
