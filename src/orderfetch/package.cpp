#include "orderfetch/package.h"

#include <algorithm>
#include <set>

#include "platform/files.h"
#include "platform/paths.h"

std::string FolderOfSheet(const std::string& destination, bool subfolders, const CDnldDoc& sheet) {
    std::string folder = destination;
    if (folder.size() > 1 && IsPathSeparator(folder.back())) folder.pop_back();
    if (!subfolders) return folder;
    for (const std::string& part : {sheet.issue, sheet.discipline})
        if (!part.empty()) folder = JoinPath({folder, PlainComponent(part)});
    return folder;
}

std::vector<std::string> FilesOfSheets(const DocumentList& documents, bool subfolders) {
    std::vector<std::string> files;
    for (const auto& sheet : documents)
        if (sheet->include && !sheet->name.empty())
            files.push_back(JoinPath({FolderOfSheet({}, subfolders, *sheet), PlainComponent(sheet->name)}));
    return files;
}

Status CFolderPackage::Load(const std::string& path, DocumentList* refused) {
    auto read = ReadOrderPackage(path);
    if (!read) return read.Failure();
    DocumentList& documents = read.Value().documents;
    helpUrl = read.Value().helpUrl;
    const bool chosen = automatic || !m_choose || m_choose(*this, documents);
    std::erase_if(documents, [](const auto& document) { return !document->include; });
    if (!chosen) {
        if (refused) *refused = std::move(documents);
        return Error{""};
    }
    const bool mayReplace = automatic ? replace : bool(m_choose);
    std::set<std::string> awaited;  // of sheets with one name only the first takes the place of an older file
    for (const auto& document : m_documents)
        if (document->IsOpen()) awaited.insert(document->GetLocalPath());
    for (auto& document : documents) {
        document->state = kDocumentQueued;
        document->localFolder = FolderOfSheet(destination, subfolders, *document);
        const std::string file = document->GetLocalPath();
        document->replaces = awaited.insert(file).second && mayReplace && FileExists(file);
        m_documents.push_back(std::move(document));
    }
    return {};
}

void CFolderPackage::Remove(int first, int last) {
    const auto begin = m_documents.begin() + first, end = m_documents.begin() + last + 1;
    m_lostFailed |= std::any_of(begin, end, [](const auto& document) { return document->state == kDocumentFailed; });
    m_documents.erase(begin, end);
}

bool CFolderPackage::IsComplete() const {
    return !m_lostFailed &&
           std::ranges::all_of(m_documents, [](const auto& document) { return document->state == kDocumentComplete; });
}

void CFolderPackage::Move(int first, int last, int to) {
    const auto begin = m_documents.begin();
    if (to < first) std::rotate(begin + to, begin + first, begin + last + 1);
    else if (to > last) std::rotate(begin + first, begin + last + 1, begin + to);
}

bool CFolderPackage::IsWaitingBlock(const QueueSelection& selection) const {
    return selection.IsBlock() &&
           std::all_of(m_documents.begin() + selection.first, m_documents.begin() + selection.last + 1,
                       [](const auto& document) { return document->IsWaiting(); });
}

int CFolderPackage::PlaceUp(const QueueSelection& selection, bool farthest) const {
    if (!IsWaitingBlock(selection)) return -1;
    int place = selection.first;
    while (place > 0 && m_documents[place - 1]->IsWaiting() && (farthest || place == selection.first)) --place;
    return place == selection.first ? -1 : place;
}

int CFolderPackage::PlaceDown(const QueueSelection& selection, bool farthest) const {
    if (!IsWaitingBlock(selection) || selection.last + 1 == Count()) return -1;
    return farthest ? Count() - selection.count : selection.first + 1;
}
