// ripfile INPUT [OVERLAY…] --out FILE --as FORMAT [--dpi N] [--rotate 0|90|180|270] [--zoom PERCENT]
// Converts a drawing, PDF page or raster file, with others laid over it, as a job does. The sheet has the drawing's
// size. Formats: tiff, cals, rtl, pdf in black and white; color, color-rtl, color-pdf; gray (8 bits), gray2 (2 bits);
// dwf, plt, vector-pdf as drawings.
// Exit code 0: FILE is written; what is missing in the drawing is told on the error stream. Else nothing is written and
// one line on the error stream tells why.

#include <charconv>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <optional>

#include "jobs/file_record.h"
#include "platform/files.h"
#include "platform/notice.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "records/job_values.h"
#include "render/convert/raster_convertor.h"

namespace {

constexpr int kPdfType = 16;  // of a file in a job

constexpr int kAsDrawing = -1;  // in place of a kind

struct FileFormat {
    const char* name;
    int kind, outputType;
    ColorFormat color = {};  // none: in black and white
    int bitsPerPixel = 24;
};
constexpr FileFormat kFormats[] = {{"tiff", CRasterConvertor::kTiffFile, CRasterConvertor::kTiffOutput},
                               {"cals", CRasterConvertor::kCalsFile, CRasterConvertor::kTiffOutput},
                               {"rtl", CRasterConvertor::kTiffFile, CRasterConvertor::kRtlOutput},
                               {"pdf", CRasterConvertor::kTiffFile, CRasterConvertor::kPdfOutput},
                               {"color", 0, 0, ColorFormat::TiffRgb},
                               {"gray", 0, 0, ColorFormat::TiffGray8, 8},
                               {"gray2", 0, 0, ColorFormat::TiffGray2, 8},
                               {"color-rtl", 0, 0, ColorFormat::Rtl},
                               {"color-pdf", 0, 0, ColorFormat::Pdf},
                               {"dwf", kAsDrawing, CRasterConvertor::kDwfOutput},
                               {"plt", kAsDrawing, CRasterConvertor::kPlotOutput},
                               {"vector-pdf", kAsDrawing, CRasterConvertor::kPdfOutput}};

struct Order {
    std::vector<std::string> inputs;
    std::string output;
    const FileFormat* format = nullptr;
    int dpi = 400, rotation = 0;
    double zoom = 100;
};

int Fail(const std::string& text) {
    std::fprintf(stderr, "ripfile: %s\n", text.c_str());
    return 1;
}

std::optional<double> Number(const char* text, double least, double most) {
    double value = 0;
    const char* const end = text + std::strlen(text);
    const auto [stop, code] = std::from_chars(text, end, value);
    if (code != std::errc{} || stop != end || value < least || value > most) return std::nullopt;
    return value;
}

bool Parse(int argc, char** argv, Order& order) {
    for (int i = 1; i < argc; ++i) {
        const std::string_view option = argv[i];
        if (!option.starts_with("--")) {
            order.inputs.emplace_back(option);
            continue;
        }
        if (++i == argc) return false;
        if (option == "--out") {
            order.output = argv[i];
        } else if (option == "--as") {
            for (const FileFormat& format : kFormats)
                if (std::strcmp(format.name, argv[i]) == 0) order.format = &format;
        } else {
            const auto value = option == "--dpi"      ? Number(argv[i], 100, 1200)
                               : option == "--rotate" ? Number(argv[i], 0, 270)
                               : option == "--zoom"   ? Number(argv[i], 1, 32767)
                                                      : std::nullopt;
            if (!value) return false;
            if (option == "--dpi") order.dpi = static_cast<int>(*value);
            if (option == "--rotate") order.rotation = static_cast<int>(*value);
            if (option == "--zoom") order.zoom = *value;
        }
    }
    return !order.inputs.empty() && !order.output.empty() && order.format && order.rotation % 90 == 0;
}

std::unique_ptr<CJobFileDef> MakeFile(const std::string& path, const Order& order) {
    auto file = CreateJobFileDef("1.0");
    InitJobFileFromPath(path, *file);
    // One that can't be opened isn't recognised; its reader tells why.
    if (file->record->fileType == 0 && CompareNoCase(GetFilePart(path, FilePart::Extension), "pdf") == 0)
        file->record->fileType = kPdfType;
    file->record->rotation = static_cast<int16_t>(order.rotation);
    SplitZoomPercent(static_cast<float>(order.zoom), file->record->zoom, file->record->zoomFraction);
    if (order.format->kind == kAsDrawing) file->record->colorMode = kJobColorColor;
    return file;
}

}  // namespace

int main(int argc, char** argv) {
    Order order;
    if (!Parse(argc, argv, order))
        return Fail(
            "ripfile INPUT [OVERLAY...] --out FILE --as FORMAT [--dpi N] [--rotate 0|90|180|270] [--zoom PERCENT]");
    for (std::string& input : order.inputs) input = MakeAbsolutePath("", input);

    std::error_code missing;
    if (const auto status = std::filesystem::status(order.output, missing); exists(status) && !is_regular_file(status))
        return Fail("Writing " + order.output + ": that is no file which could be replaced.");

    const auto file = MakeFile(order.inputs[0], order);
    for (size_t i = 1; i < order.inputs.size(); ++i) file->overlays.push_back(MakeFile(order.inputs[i], order));

    // The converter chooses the extension itself: it writes beside the wanted file.
    const std::string folder = GetFilePart(MakeAbsolutePath("", order.output), FilePart::Folder);
    const auto place = MakeTempFolder(folder, ".~rip");
    if (!place) return Fail("Writing " + order.output + ": its folder is missing or can't be written.");
    CRasterConvertor converter(ConversionOptions::Alone(order.dpi));
    converter.options.outputType = order.format->outputType;
    converter.options.fitPageToContent = true;
    std::string failure;
    const std::string sheet = JoinPath({place.Value(), "sheet"});
    Notices notices;
    const NoticesTo here(&notices);
    const auto writer = CreateColorSheetWriter(order.format->color, {});
    const int result =
        order.format->kind == kAsDrawing
            ? converter.ConvertToVectorFormat(order.inputs[0], sheet, *file, order.format->outputType)
        : writer ? converter.RipToColorRaster(order.inputs[0], sheet, *file, order.format->bitsPerPixel, *writer)
                 : converter.RipToMonoRaster(order.inputs[0], sheet, *file, order.format->kind);
    if (result != 0)
        failure = converter.m_strError;
    else if (std::rename(converter.m_strOutputPath.c_str(), order.output.c_str()) != 0)
        failure = "Writing " + order.output + ": " + std::strerror(errno);
    if (const size_t at = failure.find(converter.m_strOutputPath);
        !converter.m_strOutputPath.empty() && at != failure.npos)
        failure.replace(at, converter.m_strOutputPath.size(), order.output);
    DeleteFolder(place.Value());
    if (!converter.m_strNotice.empty()) notices.Add(converter.m_strNotice);
    for (const std::string& notice : notices.Take()) std::fprintf(stderr, "ripfile: %s\n", notice.c_str());
    return failure.empty() ? 0 : Fail(failure);
}
