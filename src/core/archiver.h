#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/result.h"

class Progress;
class ZipWriter;

class CBaseArchiver {
public:
    virtual ~CBaseArchiver() = default;
    virtual bool SaveArchiver() = 0;
    virtual bool CreateArchiverFile(const std::string& path) = 0;
    virtual bool CreateArchiver() = 0;
    virtual std::string GetArchiverName() const = 0;
    virtual bool AddFileToArchiver(const std::string& path) = 0;
};

/// One zip archive. Failures are in the log and in the results.
class CArchiver : public CBaseArchiver {
public:
    CArchiver();
    ~CArchiver() override;
    /// An existing file is replaced when the archive is saved.
    bool CreateArchiverFile(const std::string& path) override;
    bool CreateArchiver() override;
    std::string GetArchiverName() const override { return m_path; }
    /// Stored with its folders.
    bool AddFileToArchiver(const std::string& path) override;
    bool AddFileAs(const std::string& path, const std::string& name);
    bool RenameFileInArchiver(size_t index, const std::string& name);
    bool SaveArchiver() override { return SaveArchiver(nullptr); }
    /// With a progress, which counts to 100, the work runs on another thread. When it is cancelled an older file stays.
    bool SaveArchiver(Progress* progress);

    /// Unpacks everything below the folder and adds what was written to the names: full paths, or names below the
    /// folder. An archive with an entry that leads out of the folder is refused whole. When the password does not fit,
    /// the operator of an attended station is asked once. The progress counts to 100.
    static bool UnZipFiles(const std::string& archive, const std::string& folder, const std::string& password,
                           std::vector<std::string>& names, bool fullPaths, Progress* progress = nullptr);
    /// As they would lie below a folder.
    static bool GetFilesInZip(const std::string& archive, std::vector<std::string>& names);

private:
    std::string m_path;
    std::unique_ptr<ZipWriter> m_zip;
};

/// Packs the files under the given names, or under their own without folders; where two different files have the same
/// name, the second goes into a folder "_1" and so on. What can't be read is left out and the rest still saved; the
/// failure names it. Without a progress, which counts to 100, it shows its own.
Status ZipFiles(const std::string& archive, const std::vector<std::string>& files,
                const std::vector<std::string>* names = nullptr, Progress* progress = nullptr);

bool UnZipArchive(const std::string& archive, const std::string& folder, const std::string& password,
                  std::vector<std::string>& names, bool fullPaths, Progress* progress = nullptr);
