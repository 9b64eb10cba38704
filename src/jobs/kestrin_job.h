#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "records/job_tree.h"

// Job files of the earlier Kestrin product (".job"), versions 4.21 and 4.25: a header and one record per file.

enum KestrinVersion { kKestrinUnknown = -1, kKestrin421 = 2, kKestrin425 = 3 };

// Numbers are aligned to 4 bytes, also the doubles: take them by value.
#pragma pack(push, 4)

/// The same layout in both versions. Texts as in job records: ReadField and WriteField.
struct _tagKSHeader {
    uint32_t signature = 0;
    int32_t version = 0;
    int32_t value8 = 0;
    char userName[80] = {};
    char jobText[80] = {};        // the account when account is empty (4.25)
    char project[80] = {};
    char gap252[80] = {};
    char deliveryAddress[256] = {};
    char billingAddress[256] = {};
    char splitDelivery[256] = {};
    char notes[1024] = {};
    char gap2124[8] = {};
    int32_t copiesMinusOne = 0;   // 4.25
    char gap2136[1] = {};
    uint8_t copiesOfFirstFile = 0;  // 4.25: 1 = the job's copies are those of its first file
    char gap2138[22] = {};
    char otherNotes[40] = {};     // 4.25: when notes is empty
    char account[40] = {};        // company
    char date[160] = {};          // "%B %d, %Y"
    char time[3468] = {};         // "%I:%M %p"
    int16_t value5868 = 0;
    char gap5870[890] = {};
    int32_t columns[10] = {};
    int32_t fileCount = 0;
    char gap6804[4] = {};
};

/// What the file records of both versions begin with.
struct _tagKSFileStart {
    int32_t length = 0;           // of the record, minus 4
    int32_t overlay = 0;          // 1: overlay of the top-level file before it
    uint32_t paperWidth = 0, paperHeight = 0;          // dots
    uint32_t paperResolutionX = 0, paperResolutionY = 0;  // dots per inch
    uint32_t drawingWidth = 0, drawingHeight = 0;
    uint32_t drawingResolutionX = 0, drawingResolutionY = 0;
    int32_t shiftX = 0, shiftY = 0;                    // dots of the drawing's vertical resolution
    char gap48[16] = {};
    uint32_t drawingWidth2 = 0, drawingHeight2 = 0;
    int16_t copies = 0;
    char gap74[10] = {};
    uint8_t media = 0;            // 2 Vellum, 3 Film, others Bond
    char gap85[11] = {};
    double scale = 0;             // 1.0 = 100 %; 4.25: 0 or less = fit
    double value104 = 0;
    char gap112[28] = {};
    uint8_t value140 = 0, value141 = 0;
    uint8_t rotationA = 0, rotationB = 0;
    uint8_t mirror = 0;
    uint8_t placement = 0;        // flags
    uint8_t value146 = 0, value147 = 0;
    uint8_t enabled = 0;
    char gap149[3] = {};
    uint8_t value152 = 0;
    char gap153[47] = {};
};

struct _tagFile421 {
    _tagKSFileStart start;
    char path[260] = {};
    char penSet[352] = {};
};

struct _tagFile425 {
    _tagKSFileStart start;
    char gap200[260] = {};
    char path[260] = {};
    char penSet[352] = {};
};

#pragma pack(pop)

static_assert(sizeof(_tagKSHeader) == 6808 && sizeof(_tagFile421) == 812 && sizeof(_tagFile425) == 1072);
static_assert(offsetof(_tagKSHeader, deliveryAddress) == 332 && offsetof(_tagKSHeader, notes) == 1100 &&
              offsetof(_tagKSHeader, copiesMinusOne) == 2132 && offsetof(_tagKSHeader, copiesOfFirstFile) == 2137 &&
              offsetof(_tagKSHeader, otherNotes) == 2160 && offsetof(_tagKSHeader, date) == 2240 &&
              offsetof(_tagKSHeader, time) == 2400 && offsetof(_tagKSHeader, value5868) == 5868 &&
              offsetof(_tagKSHeader, columns) == 6760 && offsetof(_tagKSHeader, fileCount) == 6800);
static_assert(offsetof(_tagKSFileStart, shiftX) == 40 && offsetof(_tagKSFileStart, drawingWidth2) == 64 &&
              offsetof(_tagKSFileStart, copies) == 72 && offsetof(_tagKSFileStart, media) == 84 &&
              offsetof(_tagKSFileStart, scale) == 96 && offsetof(_tagKSFileStart, value140) == 140 &&
              offsetof(_tagKSFileStart, enabled) == 148 && offsetof(_tagKSFileStart, value152) == 152);
static_assert(offsetof(_tagFile421, penSet) == 460 && offsetof(_tagFile425, path) == 460 &&
              offsetof(_tagFile425, penSet) == 720);

/// One file of a Kestrin job, the same for both versions.
struct _tagKSFileEntry {
    int enabled = 0;
    std::string path;             // native
    int paperWidth = 0, paperHeight = 0, drawingWidth = 0, drawingHeight = 0;  // dots
    int shiftX = 0, shiftY = 0;   // dots
    int paperResolution = 0, drawingResolution = 0;
    int copies = 0;
    uint8_t media = 0;
    float scale = 0;
    uint8_t value140 = 0;
    uint8_t mirror = 0;
    uint8_t placement = 255;      // 0 to 9, 255 = none
    int rotation = 0;             // degrees
    int value152 = 0;
    int overlay = 0;
    std::string penSet;           // native
    uint8_t value141 = 0;         // 4.25
};

/// A Kestrin job in memory. To write one: set version, fill header with its fileCount, AddFile for each file, Write.
class CKSJobTicket {
public:
    virtual ~CKSJobTicket() = default;

    /// 0, or -1 when the file can't be read or is none.
    int Load(const std::string& path);
    int GetFileCount() const;
    /// False for an index that isn't there.
    bool GetFile(_tagKSFileEntry& entry, int index) const;
    /// The number of files before this one.
    int AddFile(const _tagKSFileEntry& entry);
    /// 0; -1 when the file can't be written or a path didn't fit its field; -2 when header.fileCount is not the number
    /// of files. Whatever fails leaves an existing file as it was.
    int Write(const std::string& path);
    /// Why Write gave -1.
    const std::string& LastError() const { return m_error; }

    int version = kKestrinUnknown;
    _tagKSHeader header;

private:
    std::vector<_tagFile421> m_files421;
    std::vector<_tagFile425> m_files425;
    std::string m_pathError, m_error;
};

/// A Kestrin job as records of this system.
class CKSJobTicketReader : public CKSJobTicket {
public:
    explicit CKSJobTicketReader(const std::string& path);
    bool IsLoaded() const { return m_loaded; }
    /// Changes only the fields that the Kestrin job has. False when nothing is loaded.
    bool GetJobSettings(_tagJobSettings& settings) const;
    /// Appends the files, overlays below their file. False when nothing is loaded.
    bool GetJobFiles(JobFileList& files) const;

private:
    bool m_loaded = false;
    std::string m_path;
};
