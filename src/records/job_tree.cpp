#include "records/job_tree.h"

namespace {

template <class T>
std::unique_ptr<T> CopyOf(const std::unique_ptr<T>& source) {
    return source ? std::make_unique<T>(*source) : nullptr;
}

}  // namespace

JobFileList CopyFiles(const JobFileList& files) {
    JobFileList copies;
    copies.reserve(files.size());
    for (const auto& file : files) copies.push_back(CopyOf(file));
    return copies;
}

CJobFileDef::CJobFileDef(const CJobFileDef& other)
    : record(CopyOf(other.record)), overlays(CopyFiles(other.overlays)), runtimeId(other.runtimeId) {}

CJobFileDef& CJobFileDef::operator=(const CJobFileDef& other) {
    return *this = CJobFileDef(other);
}

CJobDef::CJobDef(const CJobDef& other)
    : header(CopyOf(other.header)), files(CopyFiles(other.files)), address(CopyOf(other.address)),
      settings(CopyOf(other.settings)), appInfo(CopyOf(other.appInfo)) {}

CJobDef& CJobDef::operator=(const CJobDef& other) {
    return *this = CJobDef(other);
}

bool CJobDef::IsIncomplete() const {
    return !header || !address || !settings || !appInfo || files.empty();
}

int CountDescendants(const CJobFileDef& node) {
    int count = 0;
    for (const auto& overlay : node.overlays) count += 1 + (overlay ? CountDescendants(*overlay) : 0);
    return count;
}

std::unique_ptr<CJobFileDef> CreateJobFileDef(const std::string& version) {
    auto node = std::make_unique<CJobFileDef>();
    node->record = CreateJobFileInfo(version);
    return node;
}
