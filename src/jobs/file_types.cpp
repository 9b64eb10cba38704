#include "jobs/file_types.h"

#include <algorithm>
#include <iterator>

namespace {

using enum FileSign;

constexpr uint32_t kGrey = FileType().color;

constexpr FileType kTypes[] = {
    {kFileUnknown, "Unknown", None, kGrey, FileView::Desktop},
    {kFilePicture, "Auto", Raster, 0xFF6B7C8C, FileView::Sheet, "BMP JPG GIF PNG"},
    {kFileHpgl, "HPGL", Vector, 0xFF1F6FB2},
    {kFileHpgl2, "HPGL2", Vector, 0xFF1F6FB2, FileView::Sheet, "PLT HP2 HP HPG HPGL"},
    {kFileCals, "CALS", Raster, 0xFF8A5A00, FileView::Sheet, "CAL"},
    {kFilePostScript, "Postscript/PDF", Document, 0xFFC0392B, FileView::Desktop, "PS PDF"},
    {kFilePcl, "PCL"},
    {kFileDwg, "Unknown", Vector, 0xFFB0398C},
    {kFileCalComp, "CALCOMP", Vector, 0xFF0B7A75, FileView::Sheet, "CC"},
    {kFileCalComp907, "906907"},
    {kFileTiff, "TIFF", Raster, 0xFF2E8B3D, FileView::Sheet, "TIF"},
    {kFileJpeg, "JPEG", Raster, 0xFF6B7C8C},
    {kFileGif, "GIF", Raster, 0xFF6B7C8C},
    {kFileDgn, "Unknown", Vector, 0xFF5B4B8A},
    {kFileAscii, "ASCII"},
    {kFileCcrf, "CCRF"},
    {kFilePdf, "Postscript/PDF", Document, 0xFFC0392B},
    {kFileRtl, "HPRTL", Vector, 0xFF8A5A00},
    {kFileStamp, "DravikStamp", Stamp, 0xFF1F6FB2, FileView::Sheet, "PSF LBL", "\x8F\xFC\x34\xED\xD0\xFF\xFF\xFF"},
    {kFileDxf, "DXF", None, kGrey, FileView::Sheet, "DXF"},
    {kFileCgm, "CGM"},
    {kFileDwf, "DWF", Vector, 0xFFD06A00, FileView::Sheet, "DWF"},
    {kFileInterPlot, "Intermediate", None, kGrey, FileView::Sheet, "000"},
    {kFileZip, "Unknown", None, kGrey, FileView::None, "", "PK\x03"},
    {kFileCpc, "Unknown", None, kGrey, FileView::None, "CPC", "CPC\xB2"},
    {kFileDjVu, "Unknown", None, kGrey, FileView::None, "DJVU", "AT&TFORM"},
    {kFileOffice, "Office Document", Document, 0xFF1F6FB2, FileView::Desktop, "XLS DOC PPT"},
    {kFilePdfPages, "Postscript/PDF", Document, 0xFFC0392B},
    {kFileJob, "Unknown", None, kGrey, FileView::None, "JOB PJT"},
};

bool HasWord(std::string_view words, std::string_view word) {
    while (!words.empty()) {
        const size_t end = std::min(words.find(' '), words.size());
        if (words.substr(0, end) == word) return true;
        words.remove_prefix(std::min(end + 1, words.size()));
    }
    return false;
}

template <class Fits>
JobFileType FindBy(Fits fits) {
    const auto* const found = std::ranges::find_if(kTypes, fits);
    return found == std::end(kTypes) ? kFileUnknown : found->type;
}

}  // namespace

const FileType& FindFileType(int fileType) {
    static constexpr FileType kOther;
    const auto* const found = std::ranges::find(kTypes, fileType, &FileType::type);
    return found == std::end(kTypes) ? kOther : *found;
}

JobFileType FindFileTypeByExtension(std::string_view extension) {
    return FindBy([extension](const FileType& type) { return HasWord(type.extensions, extension); });
}

JobFileType FindFileTypeByBeginning(std::string_view head) {
    return FindBy([head](const FileType& type) { return !type.beginning.empty() && head.starts_with(type.beginning); });
}
