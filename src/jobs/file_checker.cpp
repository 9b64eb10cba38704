/*
 * Finds out what a file is and how large its drawing is. CheckFile settles a type from the
 * extension, the first bytes and the extension again, in that order, and the type selects a
 * Measure method, which may still correct it or set it to kFileUnknown. The results gather in a
 * local record that replaces the caller's at the end. m_head holds the first bytes of the current
 * file for these methods, while the open PDF document outlives the call.
 */
#include "jobs/file_checker.h"

#include <sys/stat.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <memory>
#include <optional>

#include "drawing/stamps/stamp_file.h"
#include "jobs/file_record.h"
#include "jobs/file_sizes.h"
#include "jobs/file_types.h"
#include "jobs/postscript_facts.h"
#include "kits/cals_header.h"
#include "kits/pdf.h"
#include "kits/pictures.h"
#include "platform/files.h"
#include "platform/text.h"
#include "readers/calcomp/calcomp_reader.h"
#include "readers/dwf/dwf_file.h"

namespace {

constexpr size_t kHeadSize = 20480;

std::string ReadHead(const std::string& path) {
    std::string head;
    const std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(path.c_str(), "rbe"),
                                                     [](FILE* f) { return f ? std::fclose(f) : 0; });
    if (!file) return head;
    std::setvbuf(file.get(), nullptr, _IONBF, 0);
    head.resize(kHeadSize);
    // The second resize cuts the buffer to what was read: a file of 300 bytes gives 300. A file
    // that can't be opened gives an empty head.
    head.resize(std::fread(head.data(), 1, head.size(), file.get()));
    return head;
}

std::string ExtensionOf(const std::string& path) {
    // Without a dot rfind gives npos, and npos + 1 is 0, so the whole path is taken. Only the
    // letters a to z are raised, whatever the locale.
    std::string extension = TrimBlanks(std::string_view(path).substr(path.rfind('.') + 1));
    std::ranges::transform(extension, extension.begin(),
                           [](char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c; });
    return extension;
}

/// Extensions that decide before the content is looked at.
JobFileType ClassifyFirst(const std::string& extension) {
    for (const char* office : {"XLS", "DOC", "PPT", "XLSX", "DOCX", "PPTX"})
        if (extension == office) return kFileOffice;
    // This type is provisional: the head is still read, and MeasureRaster makes a TIFF file named
    // JPG a kFileTiff.
    for (const char* picture : {"BMP", "JPG", "GIF", "PNG"})
        if (extension == picture) return kFilePicture;
    return extension == "PSF" ? kFileStamp : extension == "PJT" ? kFileJob : kFileUnknown;
}

// Zero, negative lengths and NaN fail as well, which matters for numbers taken straight from a
// file.
bool IsLength(double inches) { return inches > 0 && inches < 10'000; }

// The record holds pixels at 400 to the inch: 8.5 by 11 inches become 3400 by 4400.
void SetInches(tagFileCheckInfo& info, double width, double height) {
    info.width = width * kDefaultResolution;
    info.height = height * kDefaultResolution;
}

std::optional<CalsSize> ReadCals(const std::string& path, std::string_view head) {
    if (auto size = ReadCalsSize(head)) return size;
    // Only files with this sign are read whole; for others the head has to be enough.
    if (!head.starts_with("IIN1")) return std::nullopt;
    const auto whole = ReadWholeFile(path);  // its directory mostly lies at the end
    return whole ? ReadCalsSize(whole.Value()) : std::nullopt;
}

}  // namespace

bool IsSizeGuessed(const _tagJobFileInfo& record) {
    const Sides known = DrawingOf(record);
    if (record.fileType == kFileDwf) return IsSame(known, kUnknownDrawing.Turned());  // its own paper may not count
    // The tests run from cheap to dear: the file is read only for a plot whose stored size equals
    // the unknown one.
    return IsPlot(record.fileType) && IsSame(known, kUnknownDrawing) &&
           !MeasurePlot(ReadHead(GetFilePath(record))).isTold;
}

CFileChecker::CFileChecker() = default;
CFileChecker::~CFileChecker() = default;

int CFileChecker::CheckFile(const std::string& path, tagFileCheckInfo& caller) {
    // Types that skip ReadHead must not see the bytes of the file before.
    m_head.clear();
    struct stat status;
    if (path.empty()) return -1;
    if (stat(path.c_str(), &status) != 0) {
        // A missing file or folder on the way gives -1 and leaves the caller's record alone. Other
        // failures, such as a denied folder, give -2 and set its path.
        if (errno == ENOENT || errno == ENOTDIR) return -1;
        caller.path = path;
        return -2;
    }
    // A fresh record keeps values of an earlier file out. Only the page, raised to 0 if negative,
    // and the flags are carried over.
    tagFileCheckInfo info;
    info.pageIndex = std::max(0, caller.pageIndex);
    info.optionFlags = caller.optionFlags;
    info.path = path;
    if (!S_ISREG(status.st_mode)) {  // folders, and pipes that would wait for ever
        caller.path = path;
        return -2;
    }
    info.fileSize = status.st_size;
    info.modificationTime = status.st_mtime;
    // st_ctime is the time of the last status change, not of creation, so the earlier of the two
    // times is taken.
    info.creationTime = std::min(status.st_ctime, status.st_mtime);

    const std::string extension = ExtensionOf(path);
    info.fileType = ClassifyFirst(extension);
    if (info.fileType == kFileUnknown || info.fileType == kFilePicture) m_head = ReadHead(path);
    // The content is asked before the extension table, so the table counts only when the bytes
    // tell nothing.
    if (info.fileType == kFileUnknown) info.fileType = ClassifyContent(m_head, extension);
    if (info.fileType == kFileUnknown) info.fileType = FindFileTypeByExtension(extension);

    switch (info.fileType) {
        case kFilePicture:
        case kFileCals:
        case kFileTiff: MeasureRaster(info); break;
        case kFilePostScript:
        case kFilePdf: MeasurePdf(info); break;
        case kFileHpgl2: {
            // The length runs along the height. A plot that tells no size keeps 30 by 42 inches,
            // so 12,000 by 16,800 pixels, the record's default turned.
            const PlotSize size = MeasurePlot(m_head);
            SetInches(info, size.width / kPlotUnitsPerInch, size.length / kPlotUnitsPerInch);
            if (size.rtl) info.fileType = kFileRtl;
            break;
        }
        case kFileInterPlot: MeasureInterPlot(info); break;
        case kFileStamp: MeasureStamp(info); break;
        case kFileCalComp:
        case kFileCalComp907: MeasureCalComp(info); break;
        case kFileDwf:
            // A drawing that is no sheet counts only with kMeasureDwfPaper; otherwise the default
            // size and one page stay.
            if (const auto dwf = GetDwfFileInfo(path, info.pageIndex);
                dwf && (dwf.Value().isSheet || (info.optionFlags & tagFileCheckInfo::kMeasureDwfPaper) != 0)) {
                SetInches(info, dwf.Value().width, dwf.Value().height);
                info.pageCount = dwf.Value().pages;
            }
            break;
        // Office files are not opened; they count as 8.5 by 11 inches.
        case kFileOffice: SetInches(info, 8.5, 11); break;
        default: break;
    }
    // The result is 0 even when a Measure method found the file unreadable, so callers have to
    // look at fileType too.
    caller = std::move(info);
    return 0;
}

void CFileChecker::MeasureRaster(tagFileCheckInfo& info) const {
    const auto set = [&info](double width, double height, double xDpi, double yDpi) {
        info.width = width;
        info.height = height;
        // The size in pixels is kept in any case; unusable resolutions leave the default of 400.
        if (!AreUsableDpi(xDpi, yDpi)) return;
        info.xResolution = static_cast<int16_t>(std::lround(xDpi));
        info.yResolution = static_cast<int16_t>(std::lround(yDpi));
    };
    if (const auto opened = PictureReader::Open(info.path, info.pageIndex)) {
        const PictureInfo& picture = opened.Value()->Info();
        // Orientations 5 to 8 lie on their side, so sides and resolutions swap together: 3000 by
        // 2000 pixels count as 2000 by 3000.
        const bool turned = picture.orientation >= 5;
        set(turned ? picture.height : picture.width, turned ? picture.width : picture.height,
            turned ? picture.yDpi : picture.xDpi, turned ? picture.xDpi : picture.yDpi);
        info.pageCount = picture.pages;
        info.bitsPerPixel = static_cast<int16_t>(picture.storedBitsPerPixel);
        info.color = info.bitsPerPixel > 1;
        // The empty extension keeps out signs that count for certain extensions only, so the bytes
        // alone decide here.
        const JobFileType content = ClassifyContent(m_head, "");
        info.fileType = content == kFileTiff || content == kFileCals ? content : kFilePicture;
    } else if (const auto cals = ReadCals(info.path, m_head)) {
        set(cals->width, cals->height, cals->dpi, cals->dpi);
        // Only size and resolution are known here; page count and bits per pixel keep their
        // default of 1.
        info.fileType = kFileCals;
    } else {
        info.fileType = kFileUnknown;
        info.problem = opened.Failure().text;
    }
}

void CFileChecker::MeasurePdf(tagFileCheckInfo& info) {
    std::string problem;
    // Asking for one page after another opens the file once. A changed modification time opens it
    // again, and so does an earlier failure, which brings back its problem text.
    if (!m_pdf || m_pdfPath != info.path || m_pdfTime != info.modificationTime) {
        auto opened = PdfDocument::Open(info.path);
        if (!opened) problem = opened.Failure().text;
        m_pdf = opened ? std::move(opened.Value()) : nullptr;
        m_pdfPath = info.path, m_pdfTime = info.modificationTime;
    }
    if (m_pdf) {
        const auto page = m_pdf->Page(info.pageIndex);
        // A page beyond the end makes the type unknown and leaves the default size.
        info.fileType = !page ? kFileUnknown : m_pdf->PageCount() > 1 ? kFilePdfPages : kFilePdf;
        if (!page) return;
        info.pageCount = m_pdf->PageCount();
        SetInches(info, page.Value().width, page.Value().height);
    } else if (const PostScriptFacts facts = ReadPostScriptFacts(info.path);
               info.fileType == kFilePostScript && facts.isPostScript) {
        // Only a file already typed as PostScript gets here. A PDF file that didn't open becomes
        // unknown, with the reason in problem.
        info.pageCount = facts.pages;
        SetInches(info, facts.width, facts.height);
    } else {
        info.fileType = kFileUnknown;
        info.problem = problem;
    }
}

void CFileChecker::MeasureInterPlot(tagFileCheckInfo& info) const {
    float corners[4];  // x1, y1, x2, y2
    // The four floats start at byte 32, so the head must hold 48 bytes before they are copied.
    if (m_head.find("DRAVIK V2.0") == m_head.npos || m_head.size() < 32 + sizeof corners) {
        info.fileType = kFileUnknown;
        return;
    }
    std::memcpy(corners, m_head.data() + 32, sizeof corners);
    // The corners may come in either order, hence the absolute difference.
    const double width = std::abs(double{corners[2]} - corners[0]) / kPlotUnitsPerInch;
    const double height = std::abs(double{corners[3]} - corners[1]) / kPlotUnitsPerInch;
    // Implausible sides leave the default size but keep the type.
    if (IsLength(width) && IsLength(height)) SetInches(info, width, height);
}

void CFileChecker::MeasureStamp(tagFileCheckInfo& info) const {
    CStampState stamp;
    CPersistStampState file;
    if (!file.Read(info.path, stamp)) {
        info.fileType = kFileUnknown;
        return;
    }
    // A stamp that was read but has no plausible size keeps its type and the default size; only an
    // unreadable one becomes unknown.
    if (!IsLength(file.m_fStampWidth) || !IsLength(file.m_fStampHeight)) return;
    const auto [width, height] = file.TurnedSize(stamp);
    SetInches(info, width, height);
}

/// These plots don't tell their size: it is that of their lines.
void CFileChecker::MeasureCalComp(tagFileCheckInfo& info) const {
    CCalcomFile reader;
    loadParamBlk_t load;
    // A plot that doesn't load keeps its type and the default size.
    if (!reader.LoadFile(info.path, load)) return;
    const PlotBox& lines = reader.Plot().GetPage(0)->extents;
    const double width = double{lines.x2} - lines.x1, height = double{lines.y2} - lines.y1;
    // A single straight line along an axis has no height or no width, so the default size stays.
    if (width > 0 && height > 0) SetInches(info, width / kPlotUnitsPerInch, height / kPlotUnitsPerInch);
}
