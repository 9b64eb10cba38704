#include "core/archiver.h"

#include <algorithm>
#include <atomic>
#include <map>
#include <thread>

#include "core/operator.h"
#include "core/settings.h"
#include "kits/zip.h"
#include "platform/log_file.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "platform/threads.h"

namespace {

std::unique_ptr<ZipReader> OpenForReading(const std::string& archive) {
    auto reader = ZipReader::Open(archive);
    if (reader) return std::move(reader.Value());
    TraceLog("UnZipFiles - ERROR\t-  Failed to open zip file");
    return nullptr;
}

bool ReadFailed(const std::string& reason) {
    TraceLog("UnZipFiles - ERROR\t- Failed to read zip: %s", reason.c_str());
    return false;
}

/// Asks at most once; what the operator enters shows its worth in the extraction.
void AskForPassword(ZipReader& reader) {
    OperatorWindows* windows = InstalledOperatorWindows();
    if (windows == nullptr || CSettingsManager().GetUnattendedMode() != 0) return;  // nobody is there
    if (const auto entered = windows->AskText("Enter zip password", "", true)) reader.SetPassword(*entered);
}

}  // namespace

CArchiver::CArchiver() = default;
CArchiver::~CArchiver() = default;

bool CArchiver::CreateArchiverFile(const std::string& path) {
    m_path = path;
    return CreateArchiver();
}

bool CArchiver::CreateArchiver() {
    m_zip = std::make_unique<ZipWriter>(m_path);
    if (m_zip->IsOpen()) return true;
    TraceLog("CArchiver::CreateArchiver() : Failed To Create Archiver.");
    return false;
}

bool CArchiver::AddFileToArchiver(const std::string& path) {
    return AddFileAs(path, path.substr(std::min(path.find_first_not_of("/\\"), path.size())));
}

bool CArchiver::AddFileAs(const std::string& path, const std::string& name) {
    if (m_zip && m_zip->AddFile(path, name)) return true;
    TraceLog("CArchiver::AddFileToArchiver() : Failed To Add File %s To Archiver. Unable To Access The File.",
             path.c_str());
    return false;
}

bool CArchiver::RenameFileInArchiver(size_t index, const std::string& name) {
    if (m_zip && m_zip->Rename(index, name)) return true;
    TraceLog("CArchiver::RenameFileInArchiver() : Failed To Rename File %zu In Archiver.", index);
    return false;
}

bool CArchiver::SaveArchiver(Progress* progress) {
    Status saved = Error{"no archive"};
    if (m_zip && !progress) saved = m_zip->Save();
    if (m_zip && progress) {
        WaitEvent done(true);
        std::atomic<double> part = 0;
        std::atomic<bool> stop = false;
        std::jthread packer([&] {
            saved = m_zip->Save([&](double now) {
                part = now;
                return !stop;
            });
            done.Set();
        });
        while (!done.WaitFor(std::chrono::milliseconds(30))) {
            progress->SetPosition(static_cast<int>(100 * part));
            if (progress->Cancelled()) stop = true;
        }
    }
    if (saved) return true;
    TraceLog("CArchiver::SaveArchiver() : Failed To Save Archiver.");
    TraceLog("%s", saved.Failure().text.c_str());
    return false;
}

bool CArchiver::UnZipFiles(const std::string& archive, const std::string& folder, const std::string& password,
                           std::vector<std::string>& names, bool fullPaths, Progress* progress) {
    const auto reader = OpenForReading(archive);
    if (!reader) return false;
    const Status allowed = reader->MayExtractTo(folder);
    if (!allowed) return ReadFailed(allowed.Failure().text);
    reader->SetPassword(password);
    if (!reader->PasswordFits()) AskForPassword(*reader);

    uint64_t total = 0, done = 0;  // the total was checked against the disk
    for (const ZipEntry& entry : reader->Entries()) total += entry.size;
    for (size_t i = 0; i < reader->Entries().size(); ++i) {
        const double part = total > 0 ? static_cast<double>(done) / static_cast<double>(total) : 0;
        if (progress) progress->SetPosition(static_cast<int>(100 * part));
        if (progress && progress->Cancelled()) return ReadFailed(archive + ": unpacking was stopped.");
        done += reader->Entries()[i].size;
        const auto place = reader->Extract(i, folder);
        if (!place) return ReadFailed(place.Failure().text);
        if (!reader->Entries()[i].folder)
            names.push_back(fullPaths ? JoinPath({folder, place.Value()}) : place.Value());
    }
    return true;
}

bool CArchiver::GetFilesInZip(const std::string& archive, std::vector<std::string>& names) {
    const auto reader = OpenForReading(archive);
    if (!reader) return false;
    for (const ZipEntry& entry : reader->Entries()) {
        if (!entry.folder) names.push_back(entry.place);
    }
    return true;
}

Status ZipFiles(const std::string& archive, const std::vector<std::string>& files,
                const std::vector<std::string>* names, Progress* progress) {
    const auto own = progress ? nullptr : BeginProgress("Zipping Files.", 100);

    CArchiver archiver;
    if (!archiver.CreateArchiverFile(archive)) return Error{archive + " can't be written."};
    std::string missing;
    if (names && names->size() < files.size()) missing = "\na name for each file";
    std::map<std::string, std::string> stored;  // name in the archive -> file
    for (size_t i = 0; i < files.size(); ++i) {
        const bool named = names != nullptr && i < names->size();
        const std::string wanted = named ? (*names)[i] : GetFilePart(files[i], FilePart::Name);
        std::string name = wanted;
        // A pen set that several drawings use comes once; of two different files none may be lost, also where the
        // archive is unpacked by a system that doesn't tell "A" from "a".
        const auto key = [&] { return named ? name : FoldCase(name); };
        for (int k = 1; !named && stored.contains(key()) && stored[key()] != files[i]; ++k) {
            name = "_" + std::to_string(k) + "/" + wanted;
        }
        if (const auto same = stored.find(key()); same != stored.end()) {
            if (same->second == files[i]) continue;
            missing += "\n" + files[i] + ": another file has the name " + name;
            continue;
        }
        if (archiver.AddFileAs(files[i], name)) {
            stored[key()] = files[i];
        } else {
            missing += "\n" + files[i];
        }
    }
    if (!archiver.SaveArchiver(progress ? progress : own.get())) return Error{archive + " can't be written."};
    return missing.empty() ? Status() : Error{archive + " lacks:" + missing};
}

bool UnZipArchive(const std::string& archive, const std::string& folder, const std::string& password,
                  std::vector<std::string>& names, bool fullPaths, Progress* progress) {
    return CArchiver::UnZipFiles(archive, folder, password, names, fullPaths, progress);
}
