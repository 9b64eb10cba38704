/*
 * Draws a plan file and its overlays onto one sheet for a file writer, a printer or a band
 * callback. LoadFile reads a picture with its pens, zoom and turn, MakeSheet derives the sheet
 * from the first file, and RenderFileToBand adds a picture as a layer. RenderSheet does this once
 * for a whole one-bit sheet, RenderBands strip by strip. The main file must be loaded first, as it
 * settles an open resolution. Failures of a conversion travel up to Finish, while Tell gathers
 * notices that stop nothing.
 */
#include "render/convert/raster_convertor.h"

#include <chrono>
#include <filesystem>
#include <future>

#include "core/settings.h"
#include "drawing/engine/age_blit.h"
#include "drawing/engine/age_sheet.h"
#include "drawing/stamps/stamp_file.h"
#include "drawing/stamps/stamp_tokens.h"
#include "jobs/file_checker.h"
#include "jobs/file_sizes.h"
#include "jobs/job_paths.h"
#include "jobs/size_texts.h"
#include "kits/pictures.h"
#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/paths.h"
#include "platform/rounding.h"
#include "platform/text.h"
#include "readers/factory/create_vector_file.h"
#include "records/job_values.h"
#include "render/writers/band_printing.h"
#include "render/writers/raster_files.h"

namespace {

constexpr int kRowsPerStrip = 16;
constexpr double kLongestSide = 1e6;  // pixels
constexpr int64_t kBandBytes = 168'739'200;
constexpr int kLeastBands = 3;

// -1 passes through and is settled by the first LoadFile; 50 or 2400 become kInternalResolution.
int ToResolution(int value) { return value == -1 || (value >= 100 && value <= 1200) ? value : kInternalResolution; }

class Stopwatch {
public:
    int Milliseconds() const {
        return static_cast<int>(std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - m_start).count());
    }

private:
    using Clock = std::chrono::steady_clock;
    const Clock::time_point m_start = Clock::now();
};

/// Plots that name no size count as 30 x 42 in until they are measured, and other drawings and scans may have grown
/// since: their sheet was chosen for something else. Who cuts a drawing on purpose knows its size.
bool IsCutUnawares(const _tagJobFileInfo& record, const SheetSize& drawing, const SheetSize& onSheet) {
    constexpr float kRounding = 0.5f;  // inches
    const auto exceeds = [](const SheetSize& size, Sides limit) {
        return !limit.IsEmpty() && !FitsOn({size.width, size.height}, limit, kRounding);
    };
    // A 36 x 48 in drawing recorded as 30 x 42 has outgrown its record and is reported on a 30 x
    // 42 sheet, unless it is cropped. Recorded as 36 x 48 and put on 24 x 36, it passes in silence
    // if that size was not guessed.
    const Sides known = DrawingOf(record);
    const bool isUnknown = (IsDrawing(record.fileType) && IsSame(known, kUnknownDrawing)) || IsSizeGuessed(record) ||
                           exceeds(drawing, known);
    const bool isCropped = record.cropWidth > 0 && record.cropHeight > 0;
    return isUnknown && !isCropped && exceeds(onSheet, SheetOf(record));
}

}  // namespace

// A cause that begins with the path loses it, so that it isn't said twice: "a.tif: no header"
// becomes "Loading a.tif: no header".
Error Failed(const char* step, const std::string& path, std::string cause) {
    if (cause.starts_with(path)) cause.erase(0, path.size());
    while (!cause.empty() && (cause[0] == ':' || cause[0] == ' ')) cause.erase(0, 1);
    return Error{Format("%s %s: %s", step, path.c_str(), cause.c_str())};
}

CRasterConvertor::CRasterConvertor(ConversionOptions itsOptions) : options(std::move(itsOptions)) {
    options.resolution = ToResolution(options.resolution);
}

// Gives 0, or -1 with the text in m_strError. The text goes to the log as an argument, not as the
// format, since a path may hold a "%".
int CRasterConvertor::Finish(const Status& status) {
    if (status) return 0;
    m_strError = status.Failure().text;
    TraceLog("%s", m_strError.c_str());
    return -1;
}

// Notices pile up, one to a line: RipToMonoRaster and RipToColorRaster clear m_strError but leave
// these.
void CRasterConvertor::Tell(const std::string& notice) {
    m_strNotice += (m_strNotice.empty() ? "" : "\n") + notice;
    TraceLog("%s", notice.c_str());
}

// The result keeps a pointer to record, which must outlive it. isFirst guards what the convertor
// remembers of the main file: an overlay must not overwrite its page count and size.
Result<CRasterConvertor::LoadedFile> CRasterConvertor::LoadFile(const std::string& path, const _tagJobFileInfo& record,
                                                                bool isFirst) {
    std::error_code missing;  // the readers tell about that
    if (const auto status = std::filesystem::status(path, missing); exists(status) && !is_regular_file(status))
        return Failed("Loading", path, "that is no file.");  // a pipe could wait for ever
    const Stopwatch time;
    const IntSize stored{record.resolutionX < 1 ? kInternalResolution : record.resolutionX,
                         record.resolutionY < 1 ? kInternalResolution : record.resolutionY};
    // Still open, so the finer direction of this file decides: 200 x 400 dpi give 400. The option
    // itself is overwritten, and the overlays, MakeSheet and later calls on this convertor go on
    // with the same number.
    if (options.resolution == -1) options.resolution = std::max(stored.cx, stored.cy);

    LoadedFile file;
    file.path = path;
    file.record = &record;
    file.isFirst = isFirst;
    file.zoom = GetZoomPercent(record.zoom, record.zoomFraction) / 100.0;
    if (!(file.zoom > 0)) return Failed("Loading", path, "the zoom is 0.");

    file.penSet = std::make_unique<_tagStructPenSet>();
    // The default pens come first, so a missing pen set costs no more than a notice. One that
    // exists but can't be read ends the loading.
    CreateEmptyPenTable(*file.penSet);
    const std::string named = ReadField(record.penSet), penSetPath = IsNoFile(named) ? std::string() : named;
    if (!penSetPath.empty() && !FileExists(penSetPath)) {
        Tell(Format("%s is drawn with the default pens: its pen set %s is missing.", path.c_str(), penSetPath.c_str()));
    } else if (!penSetPath.empty() && !IsPenSetUsable(LoadPenTable(penSetPath, *file.penSet))) {
        return Failed("Loading", path, "the pen set " + penSetPath + " can't be read.");
    }

    Result<std::unique_ptr<SheetPicture>> picture = std::unique_ptr<SheetPicture>();
    if (IsDrawing(record.fileType)) {
        const DrawingOptions drawn{.loadOption = options.drawings,
                                   .greySteps = options.bandWriter == 4   ? 5
                                                : options.bandWriter == 5 ? 4
                                                                          : 0,
                                   .greyStrips = options.greysBecomeDots,
                                   .cancelled = options.cancelled};
        int pages = 0;
        picture = LoadVectorFile(path, record.fileType, record.page, *file.penSet, drawn, pages);
        if (isFirst) m_nPageCount = pages;
    } else if (record.fileType == kFileStamp) {
        picture = LoadStamp(path);
    } else {
        picture = LoadRasterImage(path, record.page,
                                  {.resolution = stored,
                                   .drawing = DrawingOf(record),
                                   .halftone = file.penSet->rasterDither,
                                   .keepTones = KeepsTones(*file.penSet, penSetPath, (options.drawings & 2) != 0)});
    }
    if (!picture) return Failed("Loading", path, picture.Failure().text);
    file.picture = std::move(picture.Value());
    const CVectorFile* const reader = file.picture->Reader();
    if (reader && !reader->Missing().empty())
        Tell(Format("%s: sheet %d is incomplete: %s", path.c_str(), record.page + 1, reader->Missing().c_str()));
    if (reader && reader->Plot().PageCount() > 0 && !reader->Plot().HasContent())
        Tell(path + ": nothing is drawn in it.");
    TraceLog(">>Load:%d", time.Milliseconds());

    // Two turns follow each other: upright sets the stored picture straight, then comes the one
    // for the record. The size is upright already, so content swaps its sides for the second turn
    // alone, while file.turn joins both for the pixels.
    const PictureTurn upright = file.picture->Upright();
    const SheetSize drawing = upright.SwapsSides() ? file.picture->Size().Turned() : file.picture->Size();
    const auto zoomed = [&](float side) { return static_cast<float>(side * file.zoom); };
    const SheetSize size{zoomed(drawing.width), zoomed(drawing.height)};
    // Zoomed, but without the turn of the record: 11 x 17 in at 50 percent with a quarter turn
    // give 5.5 x 8.5 here and 8.5 x 5.5 as content.
    if (isFirst) m_fResultWidth = size.width, m_fResultHeight = size.height;
    const int rotation = AutoRotation(size, NormalizeRotation(record.rotation), record.orientation);
    const PictureTurn turn{record.mirror != 0, rotation / 90};
    file.turn = upright.Then(turn);
    file.content = turn.SwapsSides() ? size.Turned() : size;
    if (isFirst && record.fileType != kFileStamp && !options.fitPageToContent &&
        IsCutUnawares(record, drawing, file.content)) {
        const int units = CSettingsManager().GetUnits();
        const Sides sheet = SheetOf(record);
        Tell(Format("%s is cut: it is %s, larger than its sheet of %s.", path.c_str(),
                    FormatSizeInUnits(file.content.width, file.content.height, units).c_str(),
                    FormatSizeInUnits(sheet.width, sheet.height, units).c_str()));
    }
    return file;
}

Result<std::unique_ptr<SheetPicture>> CRasterConvertor::LoadStamp(const std::string& path) {
    CStampState stamp;
    if (const Status read = CPersistStampState().Read(path, stamp); !read) return read.Failure();
    StampTexts texts{kNoFileText, kNoFileText, {}, {}, {}};
    // Without stampPath the stamp shows the output path, so that must be set before a stamp is
    // loaded.
    const std::string& shown = options.stampPath.empty() ? m_strOutputPath : options.stampPath;
    if (!shown.empty()) texts.fileName = GetFilePart(shown, FilePart::Name), texts.filePath = shown;
    // Numbers below 1 leave the page texts empty; 3 and 12 give "3" and "3 of 12".
    if (options.fileNumber > 0) texts.pageNumber = std::to_string(options.fileNumber);
    if (options.fileNumber > 0 && options.fileCount > 0)
        texts.pageOfPages = Format("%d of %d", options.fileNumber, options.fileCount);
    if (options.job) texts.jobName = ReadField(options.job->jobName);
    ExpandStampTokens(stamp.m_Lines, texts);
    std::string missing;
    auto picture = MakeStampPicture(stamp, missing);
    if (!missing.empty()) Tell(path + ": " + missing);
    return picture;
}

Result<CRasterConvertor::LoadedFile> CRasterConvertor::LoadOverlay(const CJobFileDef& overlay, const SheetSize& page) {
    if (!overlay.record) return Error{"An overlay has no record in the job."};
    auto loaded = LoadFile(JoinPath({ReadField(overlay.record->folder), ReadField(overlay.record->name)}),
                           *overlay.record, false);
    if (loaded) TellWhenBeside(loaded.Value(), page);
    return loaded;
}

void CRasterConvertor::TellWhenBeside(const LoadedFile& file, const SheetSize& page) {
    // In inches. A picture that just touches an edge counts as beside: with x equal to the width
    // of the page, no part of it is on the sheet.
    const auto [x, y] = ComputeAnchorOffset(*file.record, file.content, page);
    if (x < page.width && y < page.height && x + file.content.width > 0 && y + file.content.height > 0) return;
    Tell(Format("%s is not printed: it lies beside its sheet of %.1f x %.1f in.", file.path.c_str(), double{page.width},
                double{page.height}));
}

// Adds a layer for the part of the picture that falls on the band; top is the band's first row,
// counted on the whole sheet. No overlap is a success without a layer.
Status CRasterConvertor::RenderFileToBand(const LoadedFile& file, const SheetSize& page, int top, int bitsPerPixel,
                                          BandImage& band, BitmapPtr* spare) const {
    const SheetSize offset = ComputeAnchorOffset(*file.record, file.content, page);
    const double width = double{file.content.width} * band.resolution,
                 height = double{file.content.height} * band.resolution;
    if (width > kLongestSide || height > kLongestSide)
        return Failed("Drawing", file.path, "the picture is too large at this zoom and resolution.");
    const IntRect placed = PlacePicture(file.content, offset, band.resolution);
    // The size before the turn, as Draw works on the picture as it is stored.
    const IntSize whole = file.turn.SwapsSides() ? IntSize{placed.Height(), placed.Width()}
                                                 : IntSize{placed.Width(), placed.Height()};

    // Only what falls on the band is drawn.
    PictureOrder order{.whole = whole, .dpi = band.resolution * file.zoom, .part = {}, .bitsPerPixel = bitsPerPixel};
    // The sheet as seen from the picture, then turned back: with the picture 100 pixels from the
    // left, the sheet begins at -100. It spans the full height of the page, not of the band.
    order.sheet = file.turn.Undo({-placed.left, -placed.top, band.Width() - placed.left,
                                  RoundToInt(double{page.height} * band.resolution) - placed.top},
                                 whole);
    // The frame is widened by this on all sides, so that a band which meets just the overhang is
    // still drawn.
    const int more = file.picture->Overhang(order);
    const IntRect shown =
        IntRect{placed.left - more, placed.top - more, placed.right + more, placed.bottom + more}.Intersected(
            {0, top, band.Width(), top + band.Height()});
    if (shown.IsEmpty()) return {};
    // From the sheet to the turned picture: with top 5000, a band of 1000 rows and placed.top 200,
    // a long picture shows its rows 4800 to 5800. Undo then finds the same area before the turn.
    const IntRect visible{shown.left - placed.left, shown.top - placed.top, shown.right - placed.left,
                          shown.bottom - placed.top};
    const Stopwatch time;
    order.part = file.turn.Undo(visible, whole);
    order.spare = spare;
    auto drawn = file.picture->Draw(order);
    if (!drawn) return Failed("Drawing", file.path, drawn.Failure().text);
    TraceLog(">>DRAW:%d", time.Milliseconds());
    PicturePart& part = drawn.Value();
    const Stopwatch turning;
    if (const Status turned = TurnPicture(part, file.turn, whole); !turned)
        return Failed("Turning", file.path, turned.Failure().text);
    if (file.turn != PictureTurn{})
        TraceLog(">>%s:%d.", file.turn.quarters != 0 ? "RO" : "FLP", turning.Milliseconds());
    // The way back into the band: a part.place.top of 4800 gives 200 - 5000 + 4800 = 0, the first
    // row. The first file replaces what is below it and the overlays are combined with it, so the
    // order of the layers matters.
    band.layers.push_back(BandLayer::Picture(part.bitmap, placed.left + part.place.left,
                                             placed.top - top + part.place.top,
                                             file.isFirst ? kRopSrcCopy : kRopSrcPaint));
    return {};
}

Result<CRasterConvertor::Sheet> CRasterConvertor::MakeSheet(const LoadedFile& first, const std::string& path) {
    const _tagJobFileInfo& record = *first.record;
    const std::string text = ReadField(record.paperSize);
    Sheet sheet;
    sheet.size = options.fitPageToContent ? first.content
                                          : OrientSize({GetSizeWidth(text), GetSizeHeight(text)}, record.orientation);
    // The half makes the later cut to int a rounding: 8.5 in at 300 dpi are 2550.5 and give 2550.
    // LoadFile must have settled the resolution by now.
    const double width = double{sheet.size.width} * options.resolution + 0.5;
    const double height = double{sheet.size.height} * options.resolution + 0.5;
    // Catches NaN as well, and a paperSize without an "x", which reads as 0 x 0.
    if (!(width >= 1 && height >= 1)) return Failed("Drawing", path, "the sheet has no size.");
    // Counted with one bit per pixel, for colour too. The limits come before the casts to int
    // below.
    if (width > kLongestSide || height > kLongestSide || width * height / 8 > double{AgeSheet::kMaxBytes})
        return Failed("Drawing", path,
                      Format("a sheet of %.0f x %.0f inches is too large at %d dpi.", double{sheet.size.width},
                             double{sheet.size.height}, options.resolution));
    TellWhenBeside(first, sheet.size);
    sheet.image.resolution = options.resolution;
    sheet.image.imageRect = {.bottom = static_cast<int>(height), .right = static_cast<int>(width)};
    sheet.image.invert = record.negative != 0;
    sheet.area = ComputePrintRect(record, sheet.size, options.resolution, first.zoom, sheet.image.imageRect);
    sheet.image.pageRect = sheet.area.page;
    return sheet;
}

// Layers from the bottom up: white, the first file, white over the cut-out, then the overlays,
// which can therefore print inside it.
Status CRasterConvertor::RenderSheet(const std::string& path, const CJobFileDef& file, BandImage& image) {
    if (!file.record) return Failed("Loading", path, "the job has no record of it.");
    auto first = LoadFile(path, *file.record, true);
    if (!first) return first.Failure();
    const auto sheet = MakeSheet(first.Value(), path);
    if (!sheet) return sheet.Failure();
    const auto& [size, area, empty] = sheet.Value();
    image = empty;
    image.layers.push_back(BandLayer::White(image.imageRect));
    if (const Status drawn = RenderFileToBand(first.Value(), size, 0, 1, image); !drawn) return drawn;
    first.Value().picture.reset();  // makes room for the overlays
    if (!area.cutOut.Empty()) image.layers.push_back(BandLayer::White(area.cutOut));
    for (const auto& overlay : file.overlays) {
        const auto loaded = LoadOverlay(*overlay, sheet.Value().size);
        if (!loaded) return loaded.Failure();
        if (const Status drawn = RenderFileToBand(loaded.Value(), size, 0, 1, image); !drawn) return drawn;
    }
    return {};
}

// All files stay loaded, as each band is drawn from them again. When given, start runs after the
// loading and before the first write, so a file that fails to load leaves no sheet started.
Status CRasterConvertor::RenderBands(const std::string& path, const CJobFileDef& file, int bitsPerPixel,
                                     const BandWriter& write,
                                     const std::function<Status(IntSize, const SheetPicture&)>& start) {
    if (!file.record) return Failed("Loading", path, "the job has no record of it.");
    std::vector<LoadedFile> files;
    auto first = LoadFile(path, *file.record, true);
    if (!first) return first.Failure();
    const auto sheet = MakeSheet(first.Value(), path);
    if (!sheet) return sheet.Failure();
    files.push_back(std::move(first.Value()));
    for (const auto& overlay : file.overlays) {
        auto loaded = LoadOverlay(*overlay, sheet.Value().size);
        if (!loaded) return loaded.Failure();
        files.push_back(std::move(loaded.Value()));
    }

    const auto& [size, area, whole] = sheet.Value();
    const int height = whole.Height();
    const int64_t pixels = int64_t{whole.Width()} * height;
    // The division rounds down, so a band may exceed kBandBytes: 14400 x 19200 pixels of 24 bits
    // are 829440000 bytes and make 4 bands. A positive options.bands overrides this and the
    // minimum of kLeastBands.
    const int64_t needed =
        options.bands > 0 ? options.bands : std::max<int64_t>(pixels * (bitsPerPixel / 8) / kBandBytes, kLeastBands);
    const int count = static_cast<int>(std::min<int64_t>(needed, height));
    // Both divisions round up, which can save a band: 9 rows and a count of 4 give 3 bands of 3
    // rows, while 10 rows give bands of 3, 3, 3 and 1.
    const int rows = (height + count - 1) / count, bands = (height + rows - 1) / rows;
    if (start)
        if (const Status started = start({whole.Width(), height}, *files.front().picture); !started) return started;
    std::future<Status> writing;  // the band before, while the next one is drawn
    BitmapPtr last, spare;        // that band, and the one before it
    for (int index = 0; index < bands; ++index) {
        const int top = index * rows, bottom = std::min(top + rows, height);
        const auto inBand = [&](AgeRect rect) {
            rect.top -= top;
            rect.bottom -= top;
            return rect;
        };
        BandImage band = whole;
        band.imageRect.bottom = bottom - top;
        band.pageRect = IntersectRects(inBand(area.page), band.imageRect);
        for (const LoadedFile& loaded : files) {
            if (const Status drawn = RenderFileToBand(loaded, size, top, bitsPerPixel, band, &spare); !drawn)
                return drawn;
            if (loaded.isFirst && !area.cutOut.Empty()) band.layers.push_back(BandLayer::White(inBand(area.cutOut)));
        }
        spare.reset();
        const auto composed = ComposeColorBand(band, bitsPerPixel);
        if (!composed) return Failed("Drawing", path, composed.Failure().text);
        // Waiting here keeps the writes in order and to one at a time. A failed write is therefore
        // noticed only after the next band is drawn.
        if (writing.valid())
            if (const Status written = writing.get(); !written) return written;
        // The task holds its own pointer to the bitmap, but write by reference. If a later band
        // fails, the destructor of writing waits for a running task, so that none is left when
        // this function returns.
        writing =
            std::async([&write, picture = composed.Value(), index, bands] { return write(*picture, index, bands); });
        // The write of the band before this one ended with the get() above, so its memory can be
        // offered to the next Draw: after band 1, spare holds band 0 and last holds band 1, which
        // is still being written.
        spare = std::exchange(last, composed.Value());
    }
    return writing.valid() ? writing.get() : Status();
}

// The extension follows from kind alone: "a.plt" becomes "a.cal" or "a.tif", whatever outputType
// is. The path is set before RenderSheet because a stamp may show it.
int CRasterConvertor::RipToMonoRaster(const std::string& path, const std::string& outputPath, const CJobFileDef& file,
                                      int kind) {
    m_strError.clear();
    m_strOutputPath = GetFilePart(outputPath, FilePart::BarePath) + (kind == kCalsFile ? ".cal" : ".tif");
    BandImage sheet;
    if (const Status drawn = RenderSheet(path, file, sheet); !drawn) return Finish(drawn);
    const Stopwatch time;
    const Status written = kind == kCalsFile                  ? WriteCalsType1(sheet, m_strOutputPath)
                           : options.outputType == kRtlOutput ? WriteRtlBand(sheet, m_strOutputPath, kRowsPerStrip)
                           : options.outputType == kPdfOutput
                               ? WritePdfPage(sheet, m_strOutputPath)
                               : WriteTiffG4(sheet, m_strOutputPath, kRowsPerStrip, options.pageNumber);
    TraceLog(">>G4:%d", time.Milliseconds());
    return Finish(written ? Status() : Failed("Writing", m_strOutputPath, written.Failure().text));
}

int CRasterConvertor::RipToMonoRaster(const std::string& path, DeviceContext& printer, const CJobFileDef& file) {
    m_strError.clear();
    BandImage sheet;
    if (const Status drawn = RenderSheet(path, file, sheet); !drawn) return Finish(drawn);
    const Stopwatch time;
    const Status printed = PrintBandToDC(sheet, printer);
    TraceLog(">>G4:%d", time.Milliseconds());
    return Finish(printed ? Status() : Failed("Printing", path, printed.Failure().text));
}

// The bands go to write, which may run on another thread while the next one is drawn here; after
// the return no call is left running.
int CRasterConvertor::RipToColorRaster(const std::string& path, const CJobFileDef& file, int bitsPerPixel,
                                       const BandWriter& write) {
    m_strError.clear();
    if (bitsPerPixel != 8 && bitsPerPixel != 24)
        return Finish(Failed("Drawing", path, "pictures have 8 or 24 bits per pixel."));
    return Finish(RenderBands(path, file, bitsPerPixel, write));
}

// Loads one page upright. Failures come back in the Result and leave m_strError alone; resolution
// is not touched until all rows are read.
Result<DeviceContext> CRasterConvertor::LoadTiffToDC(const std::string& path, int page, IntSize& resolution) {
    auto reader = PictureReader::Open(path, page);
    if (!reader) return Failed("Loading", path, reader.Failure().text);
    const PictureInfo& info = reader.Value()->Info();
    const IntSize size{static_cast<int>(info.width), static_cast<int>(info.height)};
    auto bitmap = CreateDIB(size.cx, size.cy, info.bitsPerPixel);
    if (!bitmap) return Failed("Loading", path, bitmap.Failure().text);
    for (int y = 0; y < size.cy; ++y) {
        // The reader gets the whole stride, padding included, while just the 3 * width bytes of
        // colour are swapped below, since a DIB stores blue first.
        const std::span row(bitmap.Value()->Row(y), bitmap.Value()->Stride());
        if (const Status read = reader.Value()->ReadRow(row); !read)
            return Failed("Loading", path, read.Failure().text);
        if (info.bitsPerPixel == 24) SwapRedAndBlue(row.first(3 * size_t{info.width}));
    }

    // 0, NaN and figures above 32767 count as unknown.
    const auto told = [](double dpi) { return dpi >= 1 && dpi <= 32767 ? RoundToInt(dpi) : kInternalResolution; };
    resolution = {told(info.xDpi), told(info.yDpi)};
    const PictureTurn upright = TurnOfOrientation(info.orientation);
    // A quarter turn swaps the axes: a scan of 200 x 400 dpi becomes one of 400 x 200.
    if (upright.SwapsSides()) std::swap(resolution.cx, resolution.cy);
    PicturePart whole{bitmap.Value(), {0, 0, size.cx, size.cy}};
    if (const Status turned = TurnPicture(whole, upright, size); !turned)
        return Failed("Turning", path, turned.Failure().text);
    DeviceContext context;
    // TurnPicture may have put another bitmap into whole, so that one is taken.
    context.SelectBitmap(whole.bitmap);
    return context;
}
