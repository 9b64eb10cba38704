/*
 * Converts one input, with further inputs as overlays, into a single output file. Parse turns the
 * command line into an Order, MakeFile makes a job file record for each input, and main picks one
 * of three converter calls by the row of kFormats. The result is first written into a temporary
 * folder beside the wanted file and renamed over it only after success. That folder is deleted
 * whether the conversion succeeded or not, before notices and failures are printed.
 */
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <set>

#include "jobs/file_record.h"
#include "platform/application.h"
#include "platform/files.h"
#include "platform/notice.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "read_number.h"
#include "records/job_values.h"
#include "render/convert/raster_convertor.h"

namespace {

constexpr char kUsage[] = R"(ripfile INPUT [OVERLAY…] --out FILE --as FORMAT [--dpi N] [--rotate 0|90|180|270] [--zoom PERCENT]
Converts a drawing, PDF page or raster file, with others laid over it, as a job does. The sheet has the drawing's size.
Formats: tiff, cals, rtl, pdf in black and white; color, color-rtl, color-pdf; gray (8 bits), gray2 (2 bits);
dwf, plt, vector-pdf as drawings. Resolutions: 100 to 1200, 400 when none is given.
Exit code 0: FILE is written; what is missing in the drawing is told on the error stream. Else nothing is written and the
error stream tells why.
)";

constexpr int kPdfType = 16;  // of a file in a job

constexpr int kAsDrawing = -1;  // in place of a kind

// The row decides the way through the converter: kAsDrawing leads to the vector call, a color for
// which there is a writer to the color call, and all else to the black and white call, the only
// one that is given `kind`.
struct FileFormat {
    std::string_view name;
    int kind, outputType;
    ColorFormat color = {};  // none: in black and white
    int bitsPerPixel = 24;
};
// "gray2" is ripped with 8 bits per pixel like "gray"; the two differ in the color format that the
// writer is made for.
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

// Both limits are allowed. `value` may be overwritten even when an error is returned, so the
// caller must not go on with it.
Status Read(const std::string& option, const std::string& text, double least, double most, double& value) {
    if (ReadNumber(text, value) && value >= least && value <= most) return {};
    return Error{Format("%s is a number from %g to %g, not %s.", option.c_str(), least, most, text.c_str())};
}

// Inputs and options may be mixed, and the order of the inputs counts: the first is the drawing,
// the others are its overlays. When an option is repeated, the last value holds.
Status Parse(int argc, char** argv, Order& order) {
    // These are read as fractions so that Read serves all three numbers; they become whole numbers
    // after the loop.
    double dpi = order.dpi, rotation = 0;
    for (int i = 1; i < argc; ++i) {
        const std::string option = argv[i];
        // An input whose name begins with "-" has to be given with a folder, as "./-a.tif".
        if (!option.starts_with("-")) {
            order.inputs.push_back(option);
            continue;
        }
        static const std::set<std::string> kOptions = {"--out", "--as", "--dpi", "--rotate", "--zoom"};
        if (!kOptions.contains(option)) return Error{"There is no option " + option + "."};
        // This steps on to the value, which is taken as it is, even when it begins with "-".
        if (++i == argc) return Error{option + " needs a value."};
        const std::string value = argv[i];
        Status read;
        if (option == "--out") order.output = value;
        else if (option == "--as") {
            order.format = std::ranges::find(kFormats, value, &FileFormat::name);
            if (order.format == std::end(kFormats)) return Error{"There is no format " + value + "."};
        } else if (option == "--dpi") read = Read(option, value, 100, 1200, dpi);
        else if (option == "--rotate") read = Read(option, value, 0, 270, rotation);
        else read = Read(option, value, 1, 32767, order.zoom);
        if (!read) return read;
    }
    order.dpi = static_cast<int>(dpi);
    order.rotation = static_cast<int>(rotation);
    // The second test catches fractions: 90.5 is cut to 90, which is divisible by 90 but differs
    // from what was typed.
    if (order.rotation % 90 != 0 || order.rotation != rotation) return Error{"--rotate is 0, 90, 180 or 270."};
    if (order.inputs.empty()) return Error{"An input is needed."};
    if (order.output.empty() || !order.format) return Error{"--out and --as are needed."};
    return {};
}

// Drawing and overlays go through here with the same order, so rotation and zoom are the same for
// all of them.
std::unique_ptr<CJobFileDef> MakeFile(const std::string& path, const Order& order) {
    auto file = CreateJobFileDef("1.0");
    InitJobFileFromPath(path, *file);
    // One that can't be opened isn't recognised; its reader tells why.
    if (file->record->fileType == 0 && CompareNoCase(GetFilePart(path, FilePart::Extension), "pdf") == 0)
        file->record->fileType = kPdfType;
    file->record->rotation = static_cast<int16_t>(order.rotation);
    // The record keeps the zoom in two fields, a percentage and its fraction.
    SplitZoomPercent(static_cast<float>(order.zoom), file->record->zoom, file->record->zoomFraction);
    if (order.format->kind == kAsDrawing) file->record->colorMode = kJobColorColor;
    return file;
}

}  // namespace

int main(int argc, char** argv) {
    if (HelpWasAsked(argc, argv, kUsage)) return 0;
    Order order;
    if (const Status parsed = Parse(argc, argv, order); !parsed)
        return Fail(parsed.Failure().text + " \"ripfile --help\" tells how it is called.");
    for (std::string& input : order.inputs) input = MakeAbsolutePath("", input);

    std::error_code missing;
    // An output that doesn't exist yet is fine, and the error code keeps status from throwing for
    // it. Folders and devices are refused here, before the rename could touch them.
    if (const auto status = std::filesystem::status(order.output, missing); exists(status) && !is_regular_file(status))
        return Fail("Writing " + order.output + ": that is no file which could be replaced.");

    const auto file = MakeFile(order.inputs[0], order);
    // The overlays keep the order of the command line.
    for (size_t i = 1; i < order.inputs.size(); ++i) file->overlays.push_back(MakeFile(order.inputs[i], order));

    // The converter chooses the extension itself: it writes beside the wanted file.
    const std::string folder = GetFilePart(MakeAbsolutePath("", order.output), FilePart::Folder);
    // The temporary folder lies in the output's own folder and so normally on the same file
    // system, which rename needs.
    const auto place = MakeTempFolder(folder, ".~rip");
    if (!place) return Fail("Writing " + order.output + ": its folder is missing or can't be written.");
    CRasterConvertor converter(ConversionOptions::Alone(order.dpi));
    converter.options.outputType = order.format->outputType;
    converter.options.fitPageToContent = true;
    std::string failure;
    // The name has no extension; after the conversion m_strOutputPath tells which file was really
    // written.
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
    // Messages may name the temporary file, which the user never asked for, so its path is
    // exchanged for the wanted one. The test for an empty path matters: find would report an empty
    // text at position 0, and the output's name would be put in front of the message.
    if (const size_t at = failure.find(converter.m_strOutputPath);
        !converter.m_strOutputPath.empty() && at != failure.npos)
        failure.replace(at, converter.m_strOutputPath.size(), order.output);
    DeleteFolder(place.Value());
    if (!converter.m_strNotice.empty()) notices.Add(converter.m_strNotice);
    // Notices are printed after a success too and don't change the exit code.
    for (const std::string& notice : notices.Take()) std::fprintf(stderr, "ripfile: %s\n", notice.c_str());
    return failure.empty() ? 0 : Fail(failure);
}
