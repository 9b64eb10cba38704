#include "dispatch/packed_files.h"

#include "jobs/chosen_pens.h"
#include "jobs/file_record.h"
#include "jobs/job_paths.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

void PackedFiles::Reserve(const std::string& place) { m_sources.try_emplace(FoldCase(place)); }

std::string PackedFiles::Add(const std::string& source, std::string name) {
    if (name.empty()) name = GetFilePart(source, FilePart::Name);
    std::string place = name;
    for (int i = 1;; ++i) {
        const auto [owner, added] = m_sources.try_emplace(FoldCase(place), source);
        if (added) m_places.emplace_back(source, place);
        if (owner->second == source) return place;
        place = Format("_%d/", i) + name;
    }
}

Status PackedFiles::Add(CJobFileDef& file) {
    _tagJobFileInfo& record = *file.record;
    if (record.folder[0] == '\0') return Error{ReadField(record.name) + ": the file's folder is not known."};
    WriteField(record.folder, GetFilePart(Add(GetFilePath(record)), FilePart::Folder));
    const auto take = [&](std::span<char> field) {
        const std::string path = ReadField(field);
        if (!IsNoFile(path) && FileExists(path) && !IsDirectory(path)) WriteField(field, Add(path));
    };
    LeaveDefaultPens(record);
    take(record.penSet);
    take(record.foldPreset);
    for (const auto& overlay : file.overlays)
        if (Status added = Add(*overlay); !added) return added;
    return {};
}
