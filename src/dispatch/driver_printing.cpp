#include "dispatch/driver_printing.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <optional>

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

constexpr int kTextPrinting = 32972;              // "Printing %s"
constexpr size_t kMostJobs = 50;                  // that are open at a time
constexpr std::chrono::minutes kLongestOpen{10};  // the print server gives up those that are silent for longer

bool IsPrinted(const _tagJobFileInfo& record) { return record.enabled && record.fileType != kFileOffice; }

/// Sheets that follow each other and get the same paper: a print job has one only.
struct Run {
    std::vector<const _tagJobFileInfo*> files;
    PrinterPaper paper;  // none: the setup names it, or the largest sheet decides
    PrinterSetup setup;
};

PrinterSetup SetupFor(const CDispatchInfo& item, const _tagJobFileInfo& first) {
    PrinterSetup setup;
    const std::string sheet = ReadField(first.paperSize);
    setup.landscape = GetSizeHeight(sheet) < GetSizeWidth(sheet);
    setup.copies = std::max<int>(item.settings.copies, 1);
    setup.collate = item.settings.collate != 0;
    if (!item.target.paperSizeName.empty()) {
        setup.paper = item.target.paperSizeName;
        setup.customWidth = item.target.paperWidth;
        setup.customLength = item.target.paperLength;
    }
    setup.source = item.target.mediaBin;
    return setup;
}

bool IsSamePaper(const PrinterPaper& a, const PrinterPaper& b) {
    constexpr int kMillimetre = 10;
    return a.keyword == b.keyword && std::abs(a.width - b.width) <= kMillimetre &&
           std::abs(a.length - b.length) <= kMillimetre;
}

/// With the queue each sheet gets the paper that suits it, else all get the same.
std::vector<Run> RunsOf(const CDispatchInfo& item, const PrinterQueue* queue) {
    const auto tenths = [](uint32_t pixels, double dpi) {
        return static_cast<int32_t>(std::lround(pixels * 254.0 / (dpi >= 1 ? dpi : kInternalResolution)));
    };
    std::vector<Run> runs;
    for (const auto& file : item.files) {
        if (!IsPrinted(*file->record)) continue;
        PictureInfo info;
        if (const auto picture = PictureReader::Open(GetFilePath(*file->record))) info = picture.Value()->Info();
        const auto [narrow, wide] = std::minmax({tenths(info.width, info.xDpi), tenths(info.height, info.yDpi)});
        const PrinterPaper paper = queue && narrow > 0 ? queue->PaperFor(narrow, wide) : PrinterPaper();
        if (runs.empty() || !IsSamePaper(runs.back().paper, paper))
            runs.push_back({{}, paper, SetupFor(item, *file->record)});
        Run& run = runs.back();
        run.files.push_back(file->record.get());
        run.setup.colour |= info.bitsPerPixel > 1;
        run.setup.sheetWidth = std::max(run.setup.sheetWidth, narrow);
        run.setup.sheetLength = std::max(run.setup.sheetLength, wide);
    }
    return runs;
}

/// A class gives each print job to any of its printers, but the parts of a job belong together: the working printer
/// that has the fewest jobs gets them all.
std::string PrinterForAll(const std::string& name, Spooler& spooler) {
    const PicturePtr picture = spooler.Refresh();
    const PrinterQueue* const group = picture->Find(name);
    std::string chosen = name;
    std::optional<size_t> fewest;
    for (const std::string& member : group ? group->members : std::vector<std::string>()) {
        const PrinterQueue* const printer = picture->Find(member);
        if (!printer || !printer->Works()) continue;
        const auto jobs = spooler.GetJobs(member);
        if (!jobs || (fewest && jobs.Value().size() >= *fewest)) continue;
        chosen = member;
        fewest = jobs.Value().size();
    }
    return chosen;
}

/// How much of its size a picture of so many dots of the page keeps on it.
double ScaleToFit(double width, double height, const DeviceCaps& caps) {
    const double rounding = caps.logPixelsX / 25.4;  // a millimetre: papers and sheets are told in rounded lengths
    if (width <= caps.physicalWidth + rounding && height <= caps.physicalHeight + rounding) return 1;
    return std::min(caps.physicalWidth / width, caps.physicalHeight / height);
}

/// In the middle of the sheet at its own size. What is too large is turned when that helps, and reduced to fit. Gives
/// the scale. The top of a turned drawing lies at the left edge of the paper, whatever was printed before it.
Result<double> PrintPage(PrinterContext& job, bool landscape, DeviceContext& image, IntSize& resolution) {
    auto page = job.StartPage();
    if (!page) return page.Failure();
    DeviceContext& target = *page.Value();
    const DeviceCaps& caps = target.GetDeviceCaps();
    PicturePart picture{image.GetCurrentBitmap(), {}};
    double width = 1.0 * picture.bitmap->Width() * caps.logPixelsX / resolution.cx;
    double height = 1.0 * picture.bitmap->Height() * caps.logPixelsY / resolution.cy;
    if (ScaleToFit(height, width, caps) > ScaleToFit(width, height, caps)) {
        if (const Status turned = TurnPicture(picture, {.mirrored = false, .quarters = landscape ? 1 : 3}, {}); !turned)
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

/// A print job that is drawn and not ended yet; the reduced sheets are named.
Result<std::unique_ptr<PrinterContext>> DrawRun(CDispatchInfo& item, Spooler& spooler, const std::string& printer,
                                                const std::string& title, Run run, std::vector<std::string>& reduced) {
    const auto failed = [](const std::string& what, const Error& cause) { return Error{what + ": " + cause.text}; };
    std::unique_ptr<PrinterContext> job;
    for (const _tagJobFileInfo* record : run.files) {
        const std::string path = GetFilePath(*record), name = ReadField(record->sourceName);
        if (!SameNoCase(GetFilePart(path, FilePart::Extension), "tif"))
            return failed(name, Error{"only TIFF files can be printed through a printer driver."});
        item.ReportStatus(Format(LoadResString(kTextPrinting).c_str(), name.c_str()));
        IntSize resolution{};
        auto image = CRasterConvertor::LoadTiffToDC(path, 0, resolution);
        if (!image) return failed(name, image.Failure());
        if (!job) {
            run.setup.resolution = resolution.cx;
            auto started = PrinterContext::StartDoc(spooler, printer, title, run.setup);
            if (!started) return failed("starting the job", started.Failure());
            job = std::move(started.Value());
        }
        for (int copy = 0; copy < std::max<int>(record->copies, 1); ++copy) {
            if (item.Cancelled()) return CancelledByOperator();
            const auto scale = PrintPage(*job, run.setup.landscape, image.Value(), resolution);
            if (!scale) return failed(name, scale.Failure());
            if (copy == 0 && scale.Value() != 1)
                reduced.push_back(Format("%s (%.2f %%)", name.c_str(), scale.Value() * 100));
        }
    }
    return job;
}

}  // namespace

Status PrintWithDriver(CDispatchInfo& item) { return PrintOnServer(item, SystemSpooler()); }

Status PrintOnServer(CDispatchInfo& item, Spooler& spooler) {
    if (!item.device) return Error{"The job has no printer."};
    std::string printer = item.device->WindowsSharedPrinter;
    const auto failed = [&](const Error& cause) {
        return IsCancelled(cause) ? cause : Error{printer + ": " + cause.text};
    };
    item.ReportStatus("Printing Job");
    std::string title = ReadField(item.settings.jobName);
    if (title.empty()) title = "Dravik Job";
    PicturePtr picture = spooler.Printers();
    if (!picture->Find(printer)) picture = spooler.Refresh();
    std::vector<Run> runs = RunsOf(item, item.target.paperSizeName.empty() ? picture->Find(printer) : nullptr);
    if (runs.empty()) return failed(Error{"the job has no file that can be printed."});

    if (runs.size() > 1) printer = PrinterForAll(printer, spooler);

    // A printer puts sets together only within a job.
    const PrinterSetup& setup = runs.front().setup;
    const size_t sets = runs.size() > 1 && setup.collate ? static_cast<size_t>(setup.copies) : 1;
    if (sets > 1)
        for (Run& run : runs) run.setup.copies = 1;

    std::vector<std::unique_ptr<PrinterContext>> jobs;  // none is ended before all are whole, or too many
    std::vector<std::string> reduced;
    const size_t count = runs.size() * sets;
    size_t sent = 0;
    const auto stopped = [&](const Error& cause) {
        if (sent == 0) return failed(cause);
        return failed(Error{Format("only %zu of %zu parts were sent: ", sent, count) +
                            (IsCancelled(cause) ? "it was cancelled." : cause.text)});
    };
    auto opened = std::chrono::steady_clock::now();
    for (size_t i = 0; i < count; ++i) {
        const std::string part = count > 1 ? Format(" (%zu of %zu)", i + 1, count) : "";
        auto job = DrawRun(item, spooler, printer, title + part, runs[i % runs.size()], reduced);
        if (!job) return stopped(job.Failure());
        jobs.push_back(std::move(job.Value()));
        const auto now = std::chrono::steady_clock::now();
        if (i + 1 < count && jobs.size() < kMostJobs && now - opened < kLongestOpen) continue;
        for (const auto& whole : jobs) {
            if (const auto ended = whole->EndDoc(); !ended)
                return stopped(Error{"ending the job: " + ended.Failure().text});
            ++sent;
        }
        jobs.clear();
        opened = now;
    }
    std::string names;
    for (const std::string& sheet : reduced)
        if (names.find(sheet) == names.npos) names += (names.empty() ? "" : ", ") + sheet;
    if (!names.empty()) {
        TraceLog("%s: reduced to fit the paper: %s", printer.c_str(), names.c_str());
        item.notices.Add("Reduced to fit the paper: " + names);
    }
    picture = spooler.Refresh();
    if (const PrinterQueue* queue = picture->Find(printer))
        if (const Status works = queue->Works(); !works) item.notices.Add(works.Failure().text);
    return {};
}
