#include "dispatch/driver_printing.h"

#include <algorithm>

#include "Include/LogFile.h"
#include "app/core/strings.h"
#include "devices/device_record.h"
#include "jobs/files/file_record.h"
#include "jobs/files/late_progress.h"
#include "jobs/records/job_values.h"
#include "kits/pictures.h"
#include "platform/paths.h"
#include "platform/print/printer_context.h"
#include "platform/text.h"
#include "render/convert/raster_convertor.h"

namespace {

constexpr int kTextPrinting = 32972;  // "Printing %s"

bool IsPrinted(const _tagJobFileInfo& record) { return record.enabled && record.fileType != kFileOffice; }

/// A print job has one kind of pages.
bool HasColours(const CDispatchInfo& item) {
    return std::ranges::any_of(item.files, [](const auto& file) {
        if (!IsPrinted(*file->record)) return false;
        const auto picture = PictureReader::Open(GetFilePath(*file->record));
        return picture && picture.Value()->Info().bitsPerPixel > 1;
    });
}

PrinterSetup SetupFor(const CDispatchInfo& item, int resolution) {
    PrinterSetup setup;
    const std::string sheet = ReadField(item.files.front()->record->paperSize);
    setup.landscape = GetSizeHeight(sheet) < GetSizeWidth(sheet);
    setup.copies = std::max<int>(item.settings.copies, 1);
    setup.collate = item.settings.collate != 0;
    setup.resolution = resolution;
    setup.colour = HasColours(item);
    if (item.driverPaper.valid) {
        setup.paper = ReadField(item.driverPaper.name);
        setup.customWidth = item.driverPaper.width;
        setup.customLength = item.driverPaper.length;
    }
    if (item.driverTray.valid) setup.source = ReadField(item.driverTray.name);
    return setup;
}

/// In the middle of the sheet at its own size, or reduced to fit. Gives the scale.
Result<double> PrintPage(PrinterContext& job, const DeviceContext& image, IntSize resolution) {
    auto page = job.StartPage();
    if (!page) return page.Failure();
    DeviceContext& target = *page.Value();
    const DeviceCaps& caps = target.GetDeviceCaps();
    const DeviceBitmap& bitmap = *image.GetCurrentBitmap();
    const double width = 1.0 * bitmap.Width() * caps.logPixelsX / resolution.cx;
    const double height = 1.0 * bitmap.Height() * caps.logPixelsY / resolution.cy;
    const double rounding = caps.logPixelsX / 50.0;  // half a millimetre: papers are told in rounded lengths
    const bool fits = width <= caps.physicalWidth + rounding && height <= caps.physicalHeight + rounding;
    const double scale = fits ? 1 : std::min(caps.physicalWidth / width, caps.physicalHeight / height);
    const int shownWidth = static_cast<int>(width * scale), shownHeight = static_cast<int>(height * scale);
    target.SetStretchBltMode(StretchMode::Halftone);
    target.SetBrushOrg(0, 0);
    if (!target.StretchBlt((caps.physicalWidth - shownWidth) / 2 - caps.physicalOffsetX,
                           (caps.physicalHeight - shownHeight) / 2 - caps.physicalOffsetY, shownWidth, shownHeight, &image, 0, 0,
                           bitmap.Width(), bitmap.Height(), kSrcCopy))
        return Error{"The page could not be drawn."};
    if (const Status ended = job.EndPage(); !ended) return ended.Failure();
    return scale;
}

}  // namespace

Status PrintWithDriver(CDispatchInfo& item) { return PrintOnServer(item, SystemSpooler()); }

Status PrintOnServer(CDispatchInfo& item, Spooler& spooler) {
    if (!item.device) return Error{"The job has no printer."};
    const std::string& printer = item.device->WindowsSharedPrinter;
    const auto failed = [&](const std::string& what, const Error& cause) { return Error{printer + ": " + what + ": " + cause.text}; };
    item.ReportStatus("Printing Job");
    std::unique_ptr<PrinterContext> job;
    for (const auto& file : item.files) {
        if (!IsPrinted(*file->record)) continue;
        const std::string path = GetFilePath(*file->record), name = ReadField(file->record->sourceName);
        if (!SameNoCase(GetFilePart(path, FilePart::Extension), "tif"))
            return failed(name, Error{"only TIFF files can be printed through a printer driver."});
        item.ReportStatus(Format(LoadResString(kTextPrinting).c_str(), name.c_str()));
        IntSize resolution{};
        const auto image = CRasterConvertor::LoadTiffToDC(path, 0, resolution);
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
            const std::string text = Format("%s was reduced to %.0f %% to fit the paper", name.c_str(), scale.Value() * 100);
            TraceLog("%s: %s", printer.c_str(), text.c_str());
            item.ReportStatus(text);
        }
    }
    if (!job) return Error{printer + ": the job has no file that can be printed."};
    const auto ended = job->EndDoc();
    return ended ? Status() : failed("ending the job", ended.Failure());
}
