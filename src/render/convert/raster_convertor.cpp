#include "render/convert/raster_convertor.h"

#include <chrono>
#include <cmath>

#include "Include/LogFile.h"
#include "jobs/records/job_values.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "render/engine/age_blit.h"
#include "render/engine/age_sheet.h"
#include "render/engine/age_transforms.h"
#include "render/targets/mdc.h"
#include "render/targets/mirror_bitmap.h"
#include "render/writers/band_printing.h"
#include "render/writers/raster_files.h"

namespace {

constexpr int kRowsPerStrip = 16;
constexpr double kLongestSide = 1e6;  // pixels
constexpr int kStamp = 18;

bool IsVectorType(int fileType) {
    constexpr int kTypes[] = {2, 3, 5, 8, 16, 17, 21, 22, 27};
    return std::ranges::find(kTypes, fileType) != std::end(kTypes);
}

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

/// What went wrong with which file. Readers name the file themselves, by its whole path.
Error Failed(const char* step, const std::string& path, std::string cause) {
    if (cause.starts_with(path)) cause.erase(0, path.size());
    while (!cause.empty() && (cause[0] == ':' || cause[0] == ' ')) cause.erase(0, 1);
    return Error{Format("%s %s: %s", step, path.c_str(), cause.c_str())};
}

/// Turns and mirrors the part; its place becomes that in the turned picture.
Status Turn(PicturePart& part, const PictureTurn& turn, IntSize whole) {
    const Stopwatch time;
    if (turn.mirrored) MirrorBitsHorizontally(DescribeBitmap(*part.bitmap));
    if (turn.quarters != 0) {
        const int width = part.bitmap->Width(), height = part.bitmap->Height();
        auto turned = turn.SwapsSides() ? CreateDIB(height, width, 1) : CreateDIB(width, height, 1);
        if (!turned) return turned.Failure();
        DeviceContext from, to;
        from.SelectBitmap(part.bitmap);
        to.SelectBitmap(turned.Value());
        CMirrorDIBitmap::Rotate(to, from, turn.quarters * 90);
        part.bitmap = turned.Value();
    }
    part.place = turn.Apply(part.place, whole);
    TraceLog(">>%s:%d.", turn.quarters != 0 ? "RO" : "FLP", time.Milliseconds());
    return {};
}

}  // namespace

Result<BitmapPtr> CreateDIB(int width, int height, int bitsPerPixel) {
    auto made = DeviceBitmap::Create({.width = width, .height = height, .bitsPerPixel = bitsPerPixel});
    if (!made)
        made = DeviceBitmap::Create({.width = width, .height = height, .bitsPerPixel = bitsPerPixel,
                                     .place = DeviceBitmap::Place::ScratchFile});
    return made;
}

void CRasterConvertor::SetResolution(int x, int y) {
    m_nResolution = std::max(ToResolution(x), ToResolution(y));
}

int CRasterConvertor::Finish(const Status& status, const std::string& path) {
    if (status) return 0;
    m_strError = status.Failure().text;
    if (m_strError.find(path) == std::string::npos) m_strError = path + ": " + m_strError;
    TraceLog("%s", m_strError.c_str());
    return -1;
}

Result<CRasterConvertor::LoadedFile> CRasterConvertor::LoadFile(const std::string& path, const _tagJobFileInfo& record,
                                                                bool isFirst) {
    const Stopwatch time;
    const IntSize stored{record.resolutionX < 1 ? kInternalResolution : record.resolutionX,
                         record.resolutionY < 1 ? kInternalResolution : record.resolutionY};
    if (m_nResolution == -1) m_nResolution = std::max(stored.cx, stored.cy);

    LoadedFile file;
    file.record = &record;
    file.zoom = GetZoomPercent(record.zoom, record.zoomFraction) / 100.0;
    if (!(file.zoom > 0)) return Failed("Loading", path, "the zoom is 0.");

    file.penSet = std::make_unique<_tagStructPenSet>();
    CreateEmptyPenTable(*file.penSet);
    file.penSet->rasterScaling = (m_nLoadOption & 2) != 0;
    const std::string penSetPath = ReadField(record.penSet);
    if (!penSetPath.empty() && FileExists(penSetPath) && LoadPenTable(penSetPath, *file.penSet) == -1)
        return Failed("Loading", path, "the pen set " + penSetPath + " can't be read.");

    Result<std::unique_ptr<SheetPicture>> picture = Error{"stamps are not available."};
    if (IsVectorType(record.fileType)) {
        const DrawingOptions options{.loadOption = m_nLoadOption,
                                     .greySteps = m_nBandWriter == 4 ? 5 : m_nBandWriter == 5 ? 4 : 0,
                                     .greyStrips = m_bStripRender};
        picture = LoadVectorFile(path, record.fileType, record.page, *file.penSet, options, m_nPageCount);
    } else if (record.fileType != kStamp) {
        picture = LoadRasterImage(path, record.page, stored, file.penSet->rasterDither, file.penSet->rasterScaling != 0);
    }
    if (!picture) return Failed("Loading", path, picture.Failure().text);
    file.picture = std::move(picture.Value());
    TraceLog(">>Load:%d", time.Milliseconds());

    const PictureTurn upright = file.picture->Upright();
    SheetSize size = file.picture->Size();
    if (upright.SwapsSides()) size = size.Turned();
    const auto zoomed = [&](float side) { return static_cast<float>(side * file.zoom); };
    size = {zoomed(size.width), zoomed(size.height)};
    if (isFirst && IsVectorType(record.fileType)) m_fResultWidth = size.width, m_fResultHeight = size.height;
    const int rotation = AutoRotation(size, NormalizeRotation(record.rotation), record.orientation);
    const PictureTurn turn{record.mirror != 0, rotation / 90};
    file.turn = upright.Then(turn);
    file.content = turn.SwapsSides() ? size.Turned() : size;
    return file;
}

Status CRasterConvertor::RenderFileToBand(const LoadedFile& file, const SheetSize& page, uint32_t operation,
                                          BandImage& band) const {
    const SheetSize offset = ComputeAnchorOffset(*file.record, file.content, page);
    const double width = double{file.content.width} * m_nResolution, height = double{file.content.height} * m_nResolution;
    const double left = double{offset.width} * m_nResolution, top = double{offset.height} * m_nResolution;
    if (width > kLongestSide || height > kLongestSide) return Error{"the picture is too large at this zoom and resolution."};
    if (!(std::abs(left) < 1e8 && std::abs(top) < 1e8)) return {};  // far outside
    const IntSize placed{std::max(1, static_cast<int>(width + 0.5)), std::max(1, static_cast<int>(height + 0.5))};
    const IntPoint corner{static_cast<int>(left), static_cast<int>(top)};
    const IntSize whole = file.turn.SwapsSides() ? IntSize{placed.cy, placed.cx} : placed;

    // Only what falls on the sheet is drawn.
    const IntRect visible = IntRect{-corner.x, -corner.y, band.Width() - corner.x, band.Height() - corner.y}.Intersected(
        {0, 0, placed.cx, placed.cy});
    if (visible.IsEmpty()) return {};
    const Stopwatch time;
    auto drawn = file.picture->Draw(whole, m_nResolution * file.zoom, file.turn.Undo(visible, whole));
    if (!drawn) return drawn.Failure();
    TraceLog(">>DRAW:%d", time.Milliseconds());
    PicturePart& part = drawn.Value();
    if (file.turn.mirrored || file.turn.quarters != 0)
        if (const Status turned = Turn(part, file.turn, whole); !turned) return turned;
    band.layers.push_back(BandLayer::Picture(part.bitmap, corner.x + part.place.left, corner.y + part.place.top, operation));
    return {};
}

Status CRasterConvertor::RenderSheet(const std::string& path, const CJobFileDef& file, BandImage& sheet) {
    if (!file.record) return Error{"the job's record of the file is missing."};
    const _tagJobFileInfo& record = *file.record;
    auto first = LoadFile(path, record, true);
    if (!first) return first.Failure();

    const std::string size = ReadField(record.paperSize);
    SheetSize page = OrientSize({GetSizeWidth(size), GetSizeHeight(size)}, record.orientation);
    if (m_bFitPageToContent) page = first.Value().content;
    const double width = double{page.width} * m_nResolution + 0.5, height = double{page.height} * m_nResolution + 0.5;
    if (!(width >= 1 && height >= 1)) return Failed("Drawing", path, "the sheet has no size.");
    if (width > kLongestSide || height > kLongestSide || width * height / 8 > double{AgeSheet::kMaxBytes})
        return Failed("Drawing", path, Format("a sheet of %s inches is too large at %d dpi.", size.c_str(), m_nResolution));

    sheet.resolution = m_nResolution;
    sheet.imageRect = {0, 0, static_cast<int>(height), static_cast<int>(width)};
    sheet.invert = record.negative != 0;
    const PrintArea area = ComputePrintRect(record, page, m_nResolution, first.Value().zoom, sheet.imageRect);
    sheet.pageRect = area.page;
    sheet.layers.push_back(BandLayer::White(sheet.imageRect));
    if (const Status drawn = RenderFileToBand(first.Value(), page, kRopSrcCopy, sheet); !drawn)
        return Failed("Drawing", path, drawn.Failure().text);
    first.Value().picture.reset();
    if (!area.cutOut.Empty()) sheet.layers.push_back(BandLayer::White(area.cutOut));

    for (const auto& overlay : file.overlays) {
        if (!overlay->record) return Error{"the job's record of an overlay is missing."};
        const std::string overlayPath = JoinPath({ReadField(overlay->record->folder), ReadField(overlay->record->name)});
        const auto loaded = LoadFile(overlayPath, *overlay->record, false);
        if (!loaded) return loaded.Failure();
        if (const Status drawn = RenderFileToBand(loaded.Value(), page, kRopSrcPaint, sheet); !drawn)
            return Failed("Drawing", overlayPath, drawn.Failure().text);
    }
    return {};
}

int CRasterConvertor::RipToMonoRaster(const std::string& path, const std::string& outputPath, const CJobFileDef& file,
                                      int kind) {
    m_strError.clear();
    m_strOutputPath = GetFilePart(outputPath, 4) + (kind == kCalsFile ? ".cal" : ".tif");
    BandImage sheet;
    if (const Status drawn = RenderSheet(path, file, sheet); !drawn) return Finish(drawn, path);
    const Stopwatch time;
    const Status written = kind == kCalsFile              ? WriteCalsType1(sheet, m_strOutputPath)
                           : m_nOutputType == kRtlOutput ? WriteRtlBand(sheet, m_strOutputPath, kRowsPerStrip)
                           : m_nOutputType == kPdfOutput
                               ? WritePdfPage(sheet, m_strOutputPath)
                               : WriteTiffG4(sheet, m_strOutputPath, kRowsPerStrip, m_nPageNumber);
    TraceLog(">>G4:%d", time.Milliseconds());
    return Finish(written ? Status() : Failed("Writing", m_strOutputPath, written.Failure().text), path);
}

int CRasterConvertor::RipToMonoRaster(const std::string& path, DeviceContext& printer, const CJobFileDef& file) {
    m_strError.clear();
    BandImage sheet;
    if (const Status drawn = RenderSheet(path, file, sheet); !drawn) return Finish(drawn, path);
    const Stopwatch time;
    const Status printed = PrintBandToDC(sheet, printer);
    TraceLog(">>G4:%d", time.Milliseconds());
    return Finish(printed ? Status() : Failed("Printing", path, printed.Failure().text), path);
}

int CRasterConvertor::RipToColorRaster(const std::string& path, const std::string&, const CJobFileDef&, int) {
    return Finish(Error{"Printing in colour is not available."}, path);
}

int CRasterConvertor::ConvertToVectorFormat(const std::string& path, const std::string&, const CJobFileDef&, int) {
    return Finish(Error{"Conversion to vector formats is not available."}, path);
}
