#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "platform/result.h"

// Zip archives. Names inside have "/" between their parts and are UTF-8 in memory.

/// A new archive. It takes the place of an older file only in Save; dropping the object without it keeps the old file.
class ZipWriter {
public:
    explicit ZipWriter(std::string path);
    ~ZipWriter();
    ZipWriter(const ZipWriter&) = delete;
    ZipWriter& operator=(const ZipWriter&) = delete;

    /// Fails for a file that can't be read now and for a name that is taken. The file itself is read in Save.
    Status AddFile(const std::string& file, const std::string& name);
    Status Rename(size_t index, const std::string& name);
    bool IsOpen() const;
    /// The function gets the part that is done, from 0 to 1; false stops and keeps an older file.
    Status Save(const std::function<bool(double done)>& onProgress = {});

private:
    struct Archive;
    std::unique_ptr<Archive> m_archive;
    std::string m_path;
    size_t m_count = 0;
};

struct ZipEntry {
    std::string name;   // a folder's ends with "/"
    std::string place;  // below the folder that it is unpacked into; empty when it leads out of that
    uint64_t size = 0;
    bool folder = false;
    bool encrypted = false;
    bool special = false;  // a link or another thing that is neither file nor folder
};

/// An entry as it lies in an archive, for another archive.
struct PackedZipEntry {
    uint16_t method = 0;
    uint32_t checksum = 0;
    uint64_t size = 0, packedSize = 0;
    /// Part by part; 0 at the end and at a fault. It ends with the reader.
    std::function<size_t(std::span<uint8_t> part)> bytes;
};

class ZipReader {
public:
    /// The archive may begin so many bytes into the file.
    static Result<std::unique_ptr<ZipReader>> Open(const std::string& path, uint64_t start = 0);
    ~ZipReader();
    ZipReader(const ZipReader&) = delete;
    ZipReader& operator=(const ZipReader&) = delete;

    const std::vector<ZipEntry>& Entries() const { return m_entries; }
    /// For the older encryption and for AES.
    void SetPassword(const std::string& password);
    /// False when an encrypted entry does not open with the password set.
    bool PasswordFits();

    /// Nothing of an archive may reach beyond the folder it is unpacked into: fails for names that are absolute, begin
    /// with a drive or hold "..", for links, and when the contents don't fit on the disk. To be asked before Extract.
    Status MayExtractTo(const std::string& folder) const;
    /// Unpacks one entry with its folders and gives its path below the folder; a folder is made. A failure leaves no
    /// part of the file.
    Result<std::string> Extract(size_t index, const std::string& folder);
    /// The unpacked bytes of an entry, part by part; 0 at the end and at a fault. It ends with the reader.
    Result<std::function<size_t(std::span<uint8_t> part)>> OpenEntry(size_t index) const;
    /// Fails for an encrypted entry.
    Result<PackedZipEntry> OpenPacked(size_t index) const;

private:
    ZipReader() = default;
    struct Archive;
    std::unique_ptr<Archive> m_archive;
    std::vector<ZipEntry> m_entries;
};
