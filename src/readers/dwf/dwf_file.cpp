/*
 * Loads one sheet into the display list, or looks up its paper size. Both ways first settle the
 * path and classify the file, then treat a plain W2D stream and a package separately. LoadFile
 * resets the reader, lets ReadInto do the work and turns its error into the failure text.
 */
#include "readers/dwf/dwf_file.h"

#include <cstdio>
#include <filesystem>
#include <new>

#include "platform/text.h"
#include "readers/dwf/euc_cn.h"
#include "readers/dwf/page_reader.h"
#include "readers/dwf/paper_size.h"

namespace {

ByteStream FileStream(const std::string& path) {
    // The stream's copies share the file, which closes with the last of them. The deleter tests
    // for null because shared_ptr calls it even then; a file that didn't open reads as empty.
    const std::shared_ptr<FILE> file(std::fopen(path.c_str(), "rbe"), [](FILE* f) { if (f) std::fclose(f); });
    return [file](std::span<uint8_t> part) { return file ? std::fread(part.data(), 1, part.size(), file.get()) : 0; };
}

std::string ExistingPath(const std::string& path) {
    std::error_code error;
    // A path that is no valid UTF-8 and names nothing on disk is taken for EUC-CN.
    if (IsValidUtf8(path) || std::filesystem::exists(path, error)) return path;
    return ToUtf8(EucCnToUnicode(path));
}

Error NotReadable(const std::string& path, DwfKind kind) {
    std::error_code error;
    if (!std::filesystem::is_regular_file(path, error)) return Error{path + ": the file is missing."};
    return Error{path + (kind == DwfKind::OldDrawing ? ": DWF files from before version 6.00 can't be read."
                         : kind == DwfKind::OtherZip ? ": this is a zip archive, not a DWF file."
                                                     : ": this is no DWF file.")};
}

}  // namespace

Status CDwfFile::ReadInto(const std::string& path, loadParamBlk_t& params) {
    const DwfKind kind = ClassifyDwf(path);
    std::error_code error;
    const uint64_t size = std::filesystem::file_size(path, error);
    const bool fitPaper = (params.options & loadParamBlk_t::kUsePaperSettings) != 0;
    bool cancelled = false;
    uint64_t whole = size;  // of what is unpacked
    int reported = 0;
    // Captures by reference, so it sees the new total that the package branch sets before reading.
    const DwfProgress report = [&](uint64_t bytes) {
        // 50 of 200 bytes give 25. The cap holds when more is unpacked than was expected, and a
        // total of 0 counts as done.
        const int percent = whole ? static_cast<int>(std::min<uint64_t>(100, 100 * bytes / whole)) : 100;
        // The callback runs when the percentage rises, not for every block. Once it sets the flag,
        // the reader gets false.
        if (progress && percent > reported) progress(reported = percent, static_cast<int64_t>(bytes), cancelled);
        return !cancelled;
    };
    if (kind == DwfKind::Stream) {
        // The page is in the plot before reading starts, so what was read before a failure stays.
        DwfReadState state(m_plot.AddPage(), size);
        if (const Status read = ReadPlainW2d(FileStream(path), state, fitPaper, report); !read)
            return Error{path + ": " + read.Failure().text};
        m_missing = state.missing;
    } else if (kind == DwfKind::Package) {
        const auto package = DwfPackage::Open(path);
        if (!package) return package.Failure();
        // Set before the sheet is read, so the caller learns the count even if that sheet fails.
        params.pages = package.Value()->SheetCount();
        const auto sheet = package.Value()->ReadSheet(params.page);
        if (!sheet) return sheet.Failure();
        whole = package.Value()->SizeOf(sheet.Value());
        DwfReadState state(m_plot.AddPage(), size);
        ReadEPlotPage(*package.Value(), sheet.Value(), state, fitPaper, report);
        m_missing = state.missing;
    } else {
        return NotReadable(path, kind);
    }
    if (cancelled) return Error{path + ": the loading was stopped."};
    // Missing parts are a failure if nothing at all can be shown; otherwise Missing() reports
    // them.
    if (!m_missing.empty() && !m_plot.HasContent()) return Error{path + ": " + m_missing};
    return {};
}

bool CDwfFile::LoadFile(const std::string& path, loadParamBlk_t& params) {
    m_plot.Clear();
    m_plot.status = 1;
    m_failure.clear();
    m_missing.clear();
    params.pages = 1;
    try {
        if (const Status read = ReadInto(ExistingPath(path), params); !read) m_failure = read.Failure().text;
    } catch (const std::bad_alloc&) {
        m_failure = path + ": the drawing needs more memory than there is.";
    }
    // Success is judged by the empty text, so an error from ReadInto must carry a message.
    return m_failure.empty();
}

Result<DwfFileInfo> GetDwfFileInfo(const std::string& givenPath, int page, const std::string& password) {
    const std::string path = ExistingPath(givenPath);
    const DwfKind kind = ClassifyDwf(path);
    const Error unknown{path + ": the paper size is not told."};
    DwfPaperSize size;
    if (kind == DwfKind::Stream) {
        if (!ReadPaperSize(FileStream(path), size)) return unknown;
        return DwfFileInfo{1, size.width, size.height};
    }
    if (kind != DwfKind::Package) return NotReadable(path, kind);
    const auto package = DwfPackage::Open(path, password);
    if (!package) return package.Failure();
    const auto sheet = package.Value()->ReadSheet(page);
    if (!sheet) return sheet.Failure();
    // The paper named for a sheet from an old drawing is ignored here; the loop below asks its
    // streams.
    if (const auto& paper = sheet.Value().paper; paper && !sheet.Value().fromOldDrawing) {
        // The result is in inches: 297 mm become about 11.69.
        const double unit = paper->inches ? 1 : 25.4;
        size = {paper->width / unit, paper->height / unit};
    }
    // Sheets that were old drawings tell their paper in these.
    for (const DwfResource& resource : sheet.Value().resources) {
        if (!sheet.Value().fromOldDrawing || !(resource.role.starts_with("2d ") || resource.role.starts_with("3d ")))
            continue;
        // A resource that can't be opened is passed over, and the next one is tried.
        if (auto stream = package.Value()->OpenFile(resource.href)) ReadPaperSize(std::move(stream.Value()), size);
    }
    // Written so that NaN is refused along with zero and negative sizes.
    if (!(size.width > 0 && size.height > 0)) return unknown;
    return DwfFileInfo{package.Value()->SheetCount(), size.width, size.height, sheet.Value().isOurs};
}
