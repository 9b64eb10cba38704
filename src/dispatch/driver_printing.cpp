#include "dispatch/driver_printing.h"

#include <algorithm>
#include <cmath>

#include "core/strings.h"
#include "devices/device_record.h"
#include "jobs/file_record.h"
#include "jobs/late_progress.h"
#include "kits/pictures.h"
#include "platform/log_file.h"
#include "platform/paths.h"
#include "platform/print/printer_context.h"
#include "platform/text.h"
#include "records/job_values.h"
#include "render/convert/raster_convertor.h"
#include "render/convert/sheet_picture.h"

namespace {

constexpr int kTextPrinting = 32972;  // "Printing %s"

bool IsPrinted(const _tagJobFileInfo& record) { return record.enabled && record.fileType != kFileOffice; }

/// A print job has one kind of pages and one paper, which has to hold them all.
void FitToSheets(const CDispatchInfo& item, PrinterSetup& setup) {
    const auto tenths = [](uint32_t pixels, double dpi) {
        return static_cast<int32_t>(std::lround(pixels * 254.0 / (dpi >= 1 ? dpi : kInternalResolution)));
    };
    for (const auto& file : item.files) {
        if (!IsPrinted(*file->record)) continue;
        const auto picture = PictureReader::Open(GetFilePath(*file->record));
        if (!picture) continue;
        const PictureInfo& info = picture.Value()->Info();
        setup.colour |= info.bitsPerPixel > 1;
        const auto [narrow, wide] = std::minmax({tenths(info.width, info.xDpi), tenths(info.height, info.yDpi)});
        setup.sheetWidth = std::max(setup.sheetWidth, narrow);
        setup.sheetLength = std::max(setup.sheetLength, wide);
    }
}

PrinterSetup SetupFor(const CDispatchInfo& item, int resolution) {
    PrinterSetup setup;
    const std::string sheet = ReadField(item.files.front()->record->paperSize);
    setup.landscape = GetSizeHeight(sheet) < GetSizeWidth(sheet);
    setup.copies = std::max<int>(item.settings.copies, 1);
    setup.collate = item.settings.collate != 0;
    setup.resolution = resolution;
    FitToSheets(item, setup);
    if (!item.target.paperSizeName.empty()) {
        setup.paper = item.target.paperSizeName;
        setup.customWidth = item.target.paperWidth;
        setup.customLength = item.target.paperLength;
    }
    setup.source = item.target.mediaBin;
    return setup;
}

/// How much of its size a picture of so many dots of the page keeps on it.
double ScaleToFit(double width, double height, const DeviceCaps& caps) {
    const double rounding = caps.logPixelsX / 25.4;  // a millimetre: papers and sheets are told in rounded lengths
    if (width <= caps.physicalWidth + rounding && height <= caps.physicalHeight + rounding) return 1;
    return std::min(caps.physicalWidth / width, caps.physicalHeight / height);
}

/// In the middle of the sheet at its own size. What is too large is turned when that helps, and reduced to fit. Gives
/// the scale.
Result<double> PrintPage(PrinterContext& job, DeviceContext& image, IntSize& resolution) {
    auto page = job.StartPage();
    if (!page) return page.Failure();
    DeviceContext& target = *page.Value();
    const DeviceCaps& caps = target.GetDeviceCaps();
    PicturePart picture{image.GetCurrentBitmap(), {}};
    double width = 1.0 * picture.bitmap->Width() * caps.logPixelsX / resolution.cx;
    double height = 1.0 * picture.bitmap->Height() * caps.logPixelsY / resolution.cy;
    if (ScaleToFit(height, width, caps) > ScaleToFit(width, height, caps)) {
        if (const Status turned = TurnPicture(picture, {.mirrored = false, .quarters = 1}, {}); !turned)
            return turned.Failure();
        image.SelectBitmap(picture.bitmap);  // for further copies, too
        std::swap(resolution.cx, resolution.cy);
        std::swap(width, height);
    }
    const double scale = ScaleToFit(width, height, caps);
    const int shownWidth = static_cast<int>(width * scale), shownHeight = static_cast<int>(height * scale);
    target.SetStretchBltMode(StretchMode::Halftone);
    target.SetBrushOrg(0, 0);
    if (!target.StretchBlt((caps.physicalWidth - shownWidth) / 2 - caps.physicalOffsetX,
                           (caps.physicalHeight - shownHeight) / 2 - caps.physicalOffsetY, shownWidth, shownHeight,
                           &image, 0, 0, picture.bitmap->Width(), picture.bitmap->Height(), kSrcCopy))
        return Error{"The page could not be drawn."};
    if (const Status ended = job.EndPage(); !ended) return ended.Failure();
    return scale;
}

}  // namespace

Status PrintWithDriver(CDispatchInfo& item) { return PrintOnServer(item, SystemSpooler()); }

Status PrintOnServer(CDispatchInfo& item, Spooler& spooler) {
    if (!item.device) return Error{"The job has no printer."};
    const std::string& printer = item.device->WindowsSharedPrinter;
    const auto failed = [&](const std::string& what, const Error& cause) {
        return Error{printer + ": " + what + ": " + cause.text};
    };
    item.ReportStatus("Printing Job");
    std::unique_ptr<PrinterContext> job;
    std::string reduced;
    for (const auto& file : item.files) {
        if (!IsPrinted(*file->record)) continue;
        const std::string path = GetFilePath(*file->record), name = ReadField(file->record->sourceName);
        if (!SameNoCase(GetFilePart(path, FilePart::Extension), "tif"))
            return failed(name, Error{"only TIFF files can be printed through a printer driver."});
        item.ReportStatus(Format(LoadResString(kTextPrinting).c_str(), name.c_str()));
        IntSize resolution{};
        auto image = CRasterConvertor::LoadTiffToDC(path, 0, resolution);
        if (!image) return failed(name, image.Failure());
        if (!job) {
            std::string title = ReadField(item.settings.jobName);
            if (title.empty()) title = "Dravik Job";
            auto started = PrinterContext::StartDoc(spooler, printer, title, SetupFor(item, resolution.cx));
            if (!started) return failed("starting the job", started.Failure());
            job = std::move(started.Value());
        }
        for (int copy = 0; copy < std::max<int>(file->record->copies, 1); ++copy) {
            if (item.Cancelled()) return CancelledByOperator();
            const auto scale = PrintPage(*job, image.Value(), resolution);
            if (!scale) return failed(name, scale.Failure());
            if (copy > 0 || scale.Value() == 1) continue;
            const std::string text = Format("%s (%.2f %%)", name.c_str(), scale.Value() * 100);
            TraceLog("%s: reduced to fit the paper: %s", printer.c_str(), text.c_str());
            reduced += (reduced.empty() ? "" : ", ") + text;
        }
    }
    if (!job) return Error{printer + ": the job has no file that can be printed."};
    if (const auto ended = job->EndDoc(); !ended) return failed("ending the job", ended.Failure());
    if (!reduced.empty()) item.notices.Add("Reduced to fit the paper: " + reduced);
    const PicturePtr picture = spooler.Refresh();
    if (const PrinterQueue* queue = picture->Find(printer))
        if (const Status works = queue->Works(); !works) item.notices.Add(works.Failure().text);
    return {};
}
