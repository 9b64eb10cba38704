/*
 * Reads and writes Kestrin jobs of two versions and hides their differences behind one entry type.
 * Load copies the header and the raw records into the vector of the version it finds, and GetFile
 * turns a record into an entry through ToEntry. In the other direction AddFile builds a record
 * through FromEntry, and Write joins header and records in one buffer and saves it. The member
 * version selects vector and conversion, so it must be set before AddFile and stay the same until
 * Write.
 */
#include "jobs/kestrin_job.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

constexpr uint32_t kSignature = 0xED34FC8C;
// Means "none" in an entry; the file has 0 for that.
constexpr uint8_t kNoPlacement = 255;
// The index is the code in an entry, the value is the byte in the file: code 5 is stored as 0x14.
constexpr uint8_t kPlacementFlags[] = {0x10, 0x01, 0x20, 0x04, 0x08, 0x14, 0x24, 0x18, 0x28, 0x02};

struct Rotation {
    int degrees;
    uint8_t a, b;
};
// The versions differ in the quarter turns only: 90 degrees is 1, 0 here but 1, 1 in 4.25.
constexpr Rotation kRotations421[] = {{0, 0, 0}, {90, 1, 0}, {180, 0, 1}, {270, 1, 1}};
constexpr Rotation kRotations425[] = {{0, 0, 0}, {90, 1, 1}, {180, 0, 1}, {270, 1, 0}};

/// The corners in the order in which 4.25 turns them with a sideways page.
constexpr uint8_t kCorners[] = {5, 6, 8, 7};

// Moves a corner along the ring of kCorners and leaves other codes alone. One step turns 7 into 5,
// since (3 + 1) % 4 is 0; three more steps lead back to 7.
uint8_t TurnedCorner(uint8_t code, int steps) {
    const auto* corner = std::ranges::find(kCorners, code);
    return corner == std::end(kCorners) ? code : kCorners[(corner - kCorners + steps) % 4];
}

bool IsSideways(int degrees) {
    return degrees == 90 || degrees == 270;
}

int ToWhole(uint32_t value) {
    // Values above the int range would turn negative in the cast, so 4000000000 becomes
    // 2147483647.
    return static_cast<int>(std::min<uint32_t>(value, std::numeric_limits<int>::max()));
}

double Resolution(uint32_t dotsPerInch) {
    // Also keeps the divisions below from dividing by 0.
    return dotsPerInch ? dotsPerInch : 400;
}

/// The largest scale at which the drawing fits the paper.
double FittingScale(const _tagKSFileStart& file) {
    const double width = file.drawingWidth / Resolution(file.drawingResolutionX);
    const double height = file.drawingHeight / Resolution(file.drawingResolutionY);
    // Without both sizes there is nothing to fit, and the scale stays 1.
    if (width <= 0 || height <= 0 || !file.paperWidth || !file.paperHeight) return 1;
    // A drawing of 10 x 5 inches on paper of 20 x 20 inches could grow by 2 or by 4; the smaller
    // factor keeps both sides on the paper.
    return std::min(file.paperWidth / Resolution(file.paperResolutionX) / width,
                    file.paperHeight / Resolution(file.paperResolutionY) / height);
}

void ToEntry(const _tagKSFileStart& file, bool is425, _tagKSFileEntry& entry) {
    entry.enabled = file.enabled;
    entry.paperWidth = ToWhole(file.paperWidth);
    entry.paperHeight = ToWhole(file.paperHeight);
    entry.drawingWidth = ToWhole(file.drawingWidth);
    entry.drawingHeight = ToWhole(file.drawingHeight);
    entry.shiftX = file.shiftX;
    entry.shiftY = file.shiftY;
    entry.paperResolution = ToWhole(file.paperResolutionX);
    entry.drawingResolution = ToWhole(file.drawingResolutionY);
    entry.copies = file.copies;
    entry.media = file.media;
    double scale = file.scale;
    // A scale that is no number becomes 0 in 4.25, which the next line replaces by the fitting
    // scale; 4.21 has no such rule and gets 1.
    if (!std::isfinite(scale)) scale = is425 ? 0 : 1;
    if (is425 && scale <= 0) scale = FittingScale(file);
    entry.scale = static_cast<float>(std::min(scale, 1e6));
    entry.value140 = file.value140;
    entry.value141 = is425 ? file.value141 : uint8_t{0};
    entry.mirror = file.mirror;
    entry.value152 = file.value152;
    entry.overlay = file.overlay;

    // Stays 0 when the pair of bytes is not in the table.
    entry.rotation = 0;
    for (const Rotation& r : is425 ? kRotations425 : kRotations421)
        if (file.rotationA == r.a && file.rotationB == r.b) entry.rotation = r.degrees;

    entry.placement = file.placement ? file.placement : kNoPlacement;
    // A known flag byte becomes its index, so 0x20 gives 2. An unknown one stays as it is.
    const auto* flags = std::ranges::find(kPlacementFlags, file.placement);
    if (flags != std::end(kPlacementFlags)) entry.placement = static_cast<uint8_t>(flags - kPlacementFlags);
    // Must follow the rotation and the lookup above, because it needs the degrees and works on
    // codes, not on flag bytes. FromEntry undoes it with three steps.
    if (is425 && IsSideways(entry.rotation)) entry.placement = TurnedCorner(entry.placement, 1);
}

_tagKSFileStart FromEntry(const _tagKSFileEntry& entry, bool is425) {
    _tagKSFileStart file;
    file.overlay = entry.overlay;
    file.paperWidth = static_cast<uint32_t>(entry.paperWidth);
    file.paperHeight = static_cast<uint32_t>(entry.paperHeight);
    file.paperResolutionX = file.paperResolutionY = static_cast<uint32_t>(entry.paperResolution);
    file.drawingWidth = file.drawingWidth2 = static_cast<uint32_t>(entry.drawingWidth);
    file.drawingHeight = file.drawingHeight2 = static_cast<uint32_t>(entry.drawingHeight);
    file.drawingResolutionX = file.drawingResolutionY = static_cast<uint32_t>(entry.drawingResolution);
    file.shiftX = entry.shiftX;
    file.shiftY = entry.shiftY;
    // The field is an int16_t; a larger number would wrap.
    file.copies = static_cast<int16_t>(std::clamp(entry.copies, 0, 32767));
    file.media = entry.media;
    file.scale = entry.scale;
    file.value104 = 0.05;
    file.value140 = entry.value140;
    if (is425) file.value141 = entry.value141;
    file.mirror = entry.mirror;
    file.value146 = file.value147 = 1;
    file.enabled = static_cast<uint8_t>(entry.enabled);
    file.value152 = static_cast<uint8_t>(entry.value152);

    file.rotationA = static_cast<uint8_t>(entry.rotation);
    for (const Rotation& r : is425 ? kRotations425 : kRotations421)
        if (entry.rotation == r.degrees) {
            file.rotationA = r.a;
            file.rotationB = r.b;
        }

    // Three steps forward are one step back on a ring of four, the reverse of ToEntry: a sideways
    // 6 becomes 5 again and is stored as 0x14.
    const uint8_t code = is425 && IsSideways(entry.rotation) ? TurnedCorner(entry.placement, 3) : entry.placement;
    file.placement = code < std::size(kPlacementFlags) ? kPlacementFlags[code]
                     : code == kNoPlacement            ? uint8_t{0}
                                                       : code;
    return file;
}

/// One record of the rest of a file; false when it is cut off.
template <class File>
bool LoadFiles(std::string_view bytes, int32_t count, std::vector<File>& files) {
    // Counts only records that are no overlays, so the overlays of the last file are still read
    // after count is reached. The next top-level record ends the loop, and whatever follows is
    // ignored.
    int32_t topLevel = 0;
    while (!bytes.empty()) {
        if (bytes.size() < sizeof(File)) return false;
        File file;
        // Copied because the bytes in the buffer need not be aligned for the struct.
        std::memcpy(static_cast<void*>(&file), bytes.data(), sizeof(file));
        bytes.remove_prefix(sizeof(file));
        if (file.start.overlay == 0 && ++topLevel > count) return true;
        files.push_back(file);
    }
    return true;
}

template <class File>
File MakeFile(const _tagKSFileEntry& entry, bool is425, std::string& pathError) {
    File file;
    file.start = FromEntry(entry, is425);
    // A path that doesn't fit doesn't stop the caller here; the text stays in pathError, and Write
    // refuses the job because of it.
    for (const auto& [field, path] :
         {std::pair{std::span<char>(file.path), entry.path}, {std::span<char>(file.penSet), entry.penSet}})
        if (!WriteField(field, ToStoredPath(path)))
            pathError = path + ": the path is too long for this kind of job file.";
    return file;
}

template <class File>
void AppendFiles(std::string& bytes, std::vector<File>& files) {
    for (File& file : files) {
        // The length doesn't include its own 4 bytes: 812 - 4 = 808 for 4.21 and 1072 - 4 = 1068
        // for 4.25.
        file.start.length = static_cast<int32_t>(sizeof(File) - 4);
        bytes.append(reinterpret_cast<const char*>(&file), sizeof(file));
    }
}

}  // namespace

int CKSJobTicket::Load(const std::string& path) {
    // Stays unknown until every record needed has been read, so a failed Load never leaves a valid
    // version behind.
    version = kKestrinUnknown;
    header = {};
    m_files421.clear();
    m_files425.clear();
    m_pathError.clear();
    const auto file = ReadWholeFile(path);
    if (!file || file.Value().size() < sizeof(header)) return -1;
    std::string_view bytes = file.Value();
    // Byte 4 is the low byte of header.version, right behind the 4 bytes of the signature.
    const int found = bytes[4] == 'g' ? kKestrin421 : bytes[4] == 'h' ? kKestrin425 : kKestrinUnknown;
    if (found == kKestrinUnknown) return -1;
    std::memcpy(static_cast<void*>(&header), bytes.data(), sizeof(header));
    bytes.remove_prefix(sizeof(header));
    if (!(found == kKestrin421 ? LoadFiles(bytes, header.fileCount, m_files421)
                               : LoadFiles(bytes, header.fileCount, m_files425)))
        return -1;
    version = found;
    return 0;
}

int CKSJobTicket::GetFileCount() const {
    return static_cast<int>(version == kKestrin421 ? m_files421.size() : m_files425.size());
}

bool CKSJobTicket::GetFile(_tagKSFileEntry& entry, int index) const {
    if (index < 0 || index >= GetFileCount()) return false;
    const auto at = static_cast<size_t>(index);
    const auto fill = [&](const auto& file, bool is425) {
        // Sets every field but the two paths, which follow, so a caller can use one entry for a
        // whole loop.
        ToEntry(file.start, is425, entry);
        entry.path = ToNativePath(ReadField(file.path));
        entry.penSet = ToNativePath(ReadField(file.penSet));
    };
    if (version == kKestrin421) fill(m_files421[at], false);
    else fill(m_files425[at], true);
    return true;
}

int CKSJobTicket::AddFile(const _tagKSFileEntry& entry) {
    // Taken before the push, so it is also the index of the new file.
    const int before = GetFileCount();
    if (version == kKestrin421) m_files421.push_back(MakeFile<_tagFile421>(entry, false, m_pathError));
    else m_files425.push_back(MakeFile<_tagFile425>(entry, true, m_pathError));
    return before;
}

int CKSJobTicket::Write(const std::string& path) {
    m_error = m_pathError;
    // Counts overlays too, since each has a record of its own.
    if (header.fileCount != GetFileCount()) return -2;
    if (!m_error.empty()) return -1;
    static constexpr int32_t columns[] = {120, 35, 105, 55, 105, 50, 95, 80, 40, 30};
    // The fixed fields are set here, so a caller fills in only the job's own data and the file
    // count.
    header.signature = kSignature;
    header.version = version == kKestrin421 ? 'g' : 'h';
    header.value8 = 5856;
    header.value5868 = 888;
    std::ranges::copy(columns, header.columns);
    std::string bytes(reinterpret_cast<const char*>(&header), sizeof(header));
    if (version == kKestrin421) AppendFiles(bytes, m_files421);
    else AppendFiles(bytes, m_files425);
    const Status saved = SaveWholeFile(path, bytes);
    if (!saved) m_error = saved.Failure().text;
    return saved ? 0 : -1;
}
