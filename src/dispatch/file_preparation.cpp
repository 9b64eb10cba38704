#include "dispatch/file_preparation.h"

#include <algorithm>
#include <cstdio>
#include <iterator>

#include "core/strings.h"
#include "devices/device_record.h"
#include "devices/sending.h"
#include "dispatch/color_output.h"
#include "dispatch/file_conversion.h"
#include "dispatch/file_naming.h"
#include "dispatch/page_files.h"
#include "dispatch/pass_through.h"
#include "jobs/file_record.h"
#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "platform/text.h"
#include "render/convert/raster_convertor.h"

namespace {

constexpr int kTextPreparing = 32973;
constexpr char kPdfController[] = "CW910";  // takes PDF files only

/// What the files for a device hold.
struct DeviceFormat {
    int colorKind = ColorOutput::kNone;
    int outputType = CRasterConvertor::kTiffOutput;
    int resolution = 400;
};

constexpr struct {
    int printerType, colorKind, outputType;
} kFormats[] = {
    {kPrinterOce, ColorOutput::kTiff, CRasterConvertor::kTiffOutput},
    {kPrinterRoz, ColorOutput::kTiff, CRasterConvertor::kTiffOutput},
    {kPrinterHp, ColorOutput::kNone, CRasterConvertor::kRtlOutput},
    {kPrinterCanonIpf, ColorOutput::kCanon, CRasterConvertor::kTiffOutput},
    {kPrinterHpDesignJet, ColorOutput::kDesignJet, CRasterConvertor::kTiffOutput},
    {kPrinterHpPageWide, ColorOutput::kPageWide, CRasterConvertor::kRtlOutput},
};

DeviceFormat FormatFor(const CDispatchInfo& item, const _tagJobSettings& settings, const _tagJobFileInfo& record) {
    if (!item.device) return {.resolution = item.target.resolution};
    const CDeviceInfo& device = *item.device;
    DeviceFormat format{.resolution = device.MaxResolution};
    if (PrintsThroughDriver(device)) return format;
    if (device.PrinterType == kPrinterDroplet) {
        const bool isByhx = SameNoCase(device.DeviceModel.substr(0, 4), "BYHX"), fine = device.MaxResolution == 720;
        format.colorKind = isByhx ? ColorOutput::kByhx : ColorOutput::kDroplet;
        if (record.colorMode == kJobColorColor) format.resolution = 360;
        else if (fine) format.colorKind = isByhx ? ColorOutput::kByhx720 : ColorOutput::kDroplet720;
        return format;
    }
    const auto* const found =
        std::ranges::find(kFormats, device.PrinterType, [](const auto& row) { return row.printerType; });
    if (found == std::end(kFormats)) return format;
    format.colorKind = found->colorKind;
    format.outputType = found->outputType;
    if (device.PrinterType == kPrinterHpPageWide && settings.processingEngine == kJobPageWideEngine)
        format.outputType = CRasterConvertor::kPdfOutput;
    return format;
}

ConvertedFile PrepareFile(const CDispatchInfo& item, const _tagJobSettings& settings, const CJobFileDef& file,
                          const FileNumbers& numbers, const std::string& outputPath,
                          std::unique_ptr<ColorSheetWriter>& deviceJob) {
    const std::string source = GetFilePath(*file.record);
    if (PassesThrough(item, file)) return {.path = source};
    const DeviceFormat format = FormatFor(item, settings, *file.record);
    ConversionOptions options = OptionsFor(item, settings, numbers, format.resolution, GetSourcePath(*file.record));
    options.outputType = format.outputType;
    options.bandWriter = format.colorKind;
    CRasterConvertor convertor(std::move(options));

    ConvertedFile made;
    if (file.record->colorMode == kJobColorColor) {
        const bool joins = deviceJob != nullptr && JoinsSheets(format.colorKind);
        const Status written =
            WriteColorSheet(convertor, source, outputPath, file, {format.colorKind, item.target.grayOutput}, deviceJob);
        made = ResultOf(convertor, file, 0);
        made.status = written;
        if (joins) made.path.clear();
    } else {
        made =
            ResultOf(convertor, file, convertor.RipToMonoRaster(source, outputPath, file, CRasterConvertor::kTiffFile));
    }
    if (made.status && item.device && item.device->DeviceModel == kPdfController &&
        !PrintsThroughDriver(*item.device)) {
        const std::string pdf = GetFilePart(made.path, FilePart::BarePath) + ".PDF";
        made.status = ConvertImageToPdf(made.path, pdf);
        std::remove(made.path.c_str());
        made.path = pdf;
    }
    if (made.status && item.target.passthru)
        made.notice += (made.notice.empty() ? "" : "\n") + ReadField(file.record->sourceName) +
                       ": drawn here and not passed through, since its row or the printer needs it.";
    return made;
}

/// The source's record with the place of what was made of it. What lay over the file is drawn into it by now.
Result<std::unique_ptr<CJobFileDef>> DescribePrepared(const CJobFileDef& source, const std::string& path) {
    auto prepared = std::make_unique<CJobFileDef>();
    prepared->record = std::make_unique<_tagJobFileInfo>(*source.record);
    if (path == GetFilePath(*source.record)) return prepared;
    prepared->record->pagesExpanded = 1;
    if (!WriteField(prepared->record->folder, GetFilePart(path, FilePart::Folder)) ||
        !WriteField(prepared->record->name, GetFilePart(path, FilePart::Name)))
        return Error{path + ": the path is too long."};
    return prepared;
}

void StopDropletPrinter() {
    const std::string program = JoinPath({ExecutableFolder(), "CADGUtil"});
    TraceLog("terminating: %s /r 0.0", program.c_str());
    ProcessRequest request;
    request.arguments = {program, "/r", "0.0"};
    request.timeLimit = std::chrono::seconds(10);
    if (!RunToEnd(request))
        TraceLog("%s can't be run", program.c_str());
}

}  // namespace

Status ProcessJobFiles(CDispatchInfo& item, JobFileList& output, bool pageNames, const SendPreparedFile& send) {
    item.ReportStatus(LoadResString(kTextPreparing));
    const auto folder = item.WorkFolder();
    if (!folder) return folder.Failure();
    const _tagJobSettings settings = item.settings;  // a dispatcher changes them while the next files are prepared

    std::unique_ptr<ColorSheetWriter> deviceJob;
    const auto convert = [&](const CJobFileDef& file, const FileNumbers& numbers) {
        const std::string name =
            pageNames ? MakeRasterFileName(ReadField(file.record->name), file.record->page, numbers.printed)
                      : MakeGuidName(".tif");
        return PrepareFile(item, settings, file, numbers, JoinPath({folder.Value(), name}), deviceJob);
    };
    const auto take = [&](size_t position, const ConvertedFile& made) -> Status {
        if (made.path.empty()) return {};
        auto prepared = DescribePrepared(*item.files[position], made.path);
        if (!prepared) return prepared.Failure();
        if (!send) {
            output.push_back(std::move(prepared.Value()));
            return {};
        }
        item.currentFile = static_cast<int>(position) + 1;
        item.fileCount = static_cast<int>(item.files.size());
        item.currentFileName = ReadField(item.files[position]->record->name);
        JobFileList one;
        one.push_back(std::move(prepared.Value()));
        return send(std::move(one));
    };
    const int resolution = item.device ? item.device->MaxResolution : item.target.resolution;
    const bool joins = std::ranges::any_of(
        item.files, [&](const auto& file) { return JoinsSheets(FormatFor(item, settings, *file->record).colorKind); });
    const Status done = ConvertFiles(item, "Error in Print to Printer", resolution, convert, take,
                                     joins ? Colors::InOrder : Colors::SideBySide);
    if (!done && send && item.Cancelled()) StopDropletPrinter();
    return done && deviceJob ? deviceJob->EndDeviceRasterJob() : done;
}
