/*
 * Lays a file and its overlays out as one page in plot units and hands that page to the PLT, DWF
 * or PDF writer. ConvertToVectorFormat settles the output path, and WriteVectorPage builds the
 * layout with MakeVectorPage, or with MakePicturePage when the record asks for a negative.
 * MakeVectorPage loads the files, keeps drawings as commands and lets PlaceImage turn the rest
 * into pixels. The layout points into the loaded files, so they have to outlive the writing. A PDF
 * writer shared by a job stays open from page 1 until FinishPdfWriter closes it.
 */
#include <cmath>

#include "platform/paths.h"
#include "platform/text.h"
#include "records/job_values.h"
#include "render/convert/raster_convertor.h"
#include "render/writers/dwf_writer.h"
#include "render/writers/plt_writer.h"

// A file with its overlays as one page of a plot, PDF or DWF file.

namespace {

// A double, so that products and quotients with it keep their fractions.
constexpr double kUnits = kPlotUnitsPerInch;
// 512 MiB. PlaceImage keeps its bands below this, and JoinedPicture leaves memory for a scratch
// file above it.
constexpr size_t kMostMemory = size_t{1} << 29;

// Floats hold whole numbers exactly up to 16,777,216; larger coordinates would be rounded here.
PlotBox ToBox(const AgeRect& r) {
    return {static_cast<float>(r.left), static_cast<float>(r.top), static_cast<float>(r.right),
            static_cast<float>(r.bottom)};
}

/// A picture of that size with its corner at the place, pixels of the sheet.
_tagVectorPageItem PictureItem(BitmapPtr picture, int left, int top, double dpi) {
    // At 200 dpi a picture of 1000 pixels becomes five inches of plot units wide.
    const double unitsPerPixel = kUnits / dpi;
    _tagVectorPageItem item;
    // The size has to be read before the picture is moved into the item below.
    item.box = {0, 0, static_cast<float>(picture->Width() * unitsPerPixel),
                static_cast<float>(picture->Height() * unitsPerPixel)};
    item.x = left * unitsPerPixel, item.y = top * unitsPerPixel;
    item.picture = std::move(picture);
    return item;
}

/// A picture that comes in pieces of 8 or 24 bits per pixel, too large for memory maybe.
class JoinedPicture {
public:
    // Compares the bytes of a row with the share each row may have, so the full size is never
    // multiplied out. With 24 bits and 40000 pixels a row takes 120000 bytes: 4000 rows may have
    // 134217 each and stay in memory, 5000 rows may have 107374 and go to a scratch file. The
    // height must not be zero. Places that no piece covers stay white.
    Status Create(int width, int height, int bitsPerPixel) {
        const bool large = static_cast<size_t>(width) * static_cast<size_t>(bitsPerPixel) / 8 >
                           kMostMemory / static_cast<size_t>(height);
        auto made =
            DeviceBitmap::Create({.width = width,
                                  .height = height,
                                  .bitsPerPixel = bitsPerPixel,
                                  .place = large ? DeviceBitmap::Place::ScratchFile : DeviceBitmap::Place::Memory});
        if (!made) return made.Failure();
        m_whole = std::move(made.Value());
        m_whole->Fill(kWhite);
        return {};
    }
    // Copies the part of the piece that lies on the whole picture and drops the rest. With left =
    // -3 a piece 10 pixels wide fills columns 0 to 6 from its own columns 3 to 9. Both bitmaps
    // must have the same depth, of whole bytes per pixel.
    void Add(const DeviceBitmap& piece, int left, int top) {
        const int first = std::max(0, left), last = std::min(m_whole->Width(), left + piece.Width());
        const size_t pixel = static_cast<size_t>(m_whole->BitsPerPixel()) / 8;
        // Starts below the rows that lie above the picture; a piece entirely beside it fails first
        // < last and copies nothing.
        for (int y = std::max(0, -top); first < last && y < piece.Height() && top + y < m_whole->Height(); ++y)
            std::copy_n(piece.Row(y) + static_cast<size_t>(first - left) * pixel,
                        static_cast<size_t>(last - first) * pixel,
                        m_whole->Row(top + y) + static_cast<size_t>(first) * pixel);
    }
    // Null until Create has succeeded; PlaceImage takes that as the sign that no band had content
    // yet.
    const BitmapPtr& Whole() const { return m_whole; }

private:
    BitmapPtr m_whole;
};

/// The resolution of a scan on its sheet where it needs no other pixels; else that of the sheet.
int ResolutionOf(const SheetPicture& picture, double zoom, int sheet) {
    // 3300 pixels over 11 inches give 300 dpi at zoom 1 and 150 dpi at zoom 2.
    const double dpi = picture.Pixels().cx / (picture.Size().width * zoom),
                 other = picture.Pixels().cy / (picture.Size().height * zoom);
    const int whole = RoundToInt(dpi);
    // Both directions must come within a thousandth of the same whole number: 300.2 passes as 300,
    // 300.4 does not.
    const bool exact = std::abs(dpi - whole) < 0.001 * dpi && std::abs(other - whole) < 0.001 * dpi;
    return exact && whole >= 1 && whole <= sheet ? whole : sheet;
}

}  // namespace

// The item borrows the drawing and the pen set by address, so the loaded file must live until the
// page is written.
Result<_tagVectorPageItem> CRasterConvertor::PlaceVectors(const LoadedFile& file, const SheetSize& page,
                                                          const _tagPlotPage& drawing) const {
    CVectorFile& reader = *file.picture->Reader();
    IntRect extents;
    IntSize size;
    reader.GetLogicalExtents(extents, file.record->page);
    reader.GetLogicalSize(size, file.record->page);
    const SheetSize offset = ComputeAnchorOffset(*file.record, file.content, page);
    _tagVectorPageItem item;
    item.page = &drawing;
    item.penSet = file.penSet.get();
    item.box = {static_cast<float>(extents.left), static_cast<float>(extents.top),
                static_cast<float>(extents.left + size.cx), static_cast<float>(extents.top + size.cy)};
    // The offset comes in inches, the item wants plot units.
    item.x = offset.width * kUnits, item.y = offset.height * kUnits;
    item.scale = file.zoom;
    // Counts the quarter turns the other way round: 1 becomes 270, 3 becomes 90, and the remainder
    // keeps 0 at 0.
    item.rotation = (4 - file.turn.quarters) % 4 * 90;
    item.mirrored = file.turn.mirrored;
    return item;
}

// Draws a file as pixels, for scans and for readers without a drawing to pass on. A sheet too
// large for one band is drawn in several and joined.
Result<_tagVectorPageItem> CRasterConvertor::PlaceImage(const LoadedFile& file, const SheetSize& page) const {
    const bool scan = !file.picture->Reader();
    const int depth = scan ? file.picture->BitsPerPixel() : 24;
    // Colour is brought down to grey unless the job is in colour; scans of other depths keep
    // theirs.
    const int bits = depth == 24 && file.record->colorMode != kJobColorColor ? 8 : depth;
    BandImage band;
    band.resolution = scan ? ResolutionOf(*file.picture, file.zoom, options.resolution) : options.resolution;
    const double dpi = band.resolution;
    // Rounded up, so that a last fraction of a pixel still gets its column or row.
    const int width = static_cast<int>(std::ceil(page.width * dpi)),
              height = static_cast<int>(std::ceil(page.height * dpi));
    const size_t rowBytes = static_cast<size_t>(width) * static_cast<size_t>(bits) / 8;
    // One-bit pictures are drawn in one go, as JoinedPicture can copy whole bytes only. Others get
    // as many rows as fit the memory limit: at 120000 bytes a row that is 4473, so 10000 rows take
    // three bands, the last of 1054. The height must be at least 1 for the clamp to hold.
    const int rows = bits == 1 ? height
                               : static_cast<int>(std::clamp<size_t>(kMostMemory / std::max<size_t>(rowBytes, 1), 1,
                                                                     static_cast<size_t>(height)));

    _tagVectorPageItem item;
    JoinedPicture joined;  // of more than one band
    for (int top = 0; top < height; top += rows) {
        band.imageRect = {.bottom = std::min(rows, height - top), .right = width};
        // The band is used again for each round, and layers of the last one would otherwise be
        // taken for new ones.
        band.layers.clear();
        if (const Status drawn = RenderFileToBand(file, page, top, bits, band); !drawn) return drawn.Failure();
        // A band without layers stays white in the joined picture. If none has a layer, the item
        // keeps its default values.
        if (band.layers.empty()) continue;
        const BandLayer& layer = band.layers.front();
        // With a single band its picture goes into the item directly, without a second large
        // bitmap.
        if (rows == height) {
            item = PictureItem(layer.picture, layer.rectangle.left, layer.rectangle.top, dpi);
            break;
        }
        // Made at the first band with content, so an empty file costs no bitmap. The item shares
        // this bitmap, which is why bands added later show up in it too.
        if (!joined.Whole()) {
            if (const Status made = joined.Create(width, height, bits); !made)
                return Failed("Drawing", file.path, made.Failure().text);
            item = PictureItem(joined.Whole(), 0, 0, dpi);
        }
        // The layer's place counts from the top of its band, so the band's own top is added.
        joined.Add(*layer.picture, layer.rectangle.left, top + layer.rectangle.top);
    }
    item.darkens = true;  // as on rasters
    return item;
}

// The first file settles the size of the sheet, and the overlays are loaded to that size. It has
// to stay at the front of the list, where the print area takes its zoom from.
Result<_tagVectorPageLayout> CRasterConvertor::MakeVectorPage(const std::string& path, const CJobFileDef& file,
                                                              std::vector<LoadedFile>& files) {
    auto first = LoadFile(path, *file.record, true);
    if (!first) return first.Failure();
    const auto sheet = MakeSheet(first.Value(), path);
    if (!sheet) return sheet.Failure();
    const SheetSize size = sheet.Value().size;
    files.push_back(std::move(first.Value()));
    for (const auto& overlay : file.overlays) {
        auto loaded = LoadOverlay(*overlay, size);
        if (!loaded) return loaded.Failure();
        files.push_back(std::move(loaded.Value()));
    }

    const AgeRect whole{.bottom = RoundToInt(size.height * kUnits), .right = RoundToInt(size.width * kUnits)};
    const PrintArea area = ComputePrintRect(*file.record, size, kPlotUnitsPerInch, files.front().zoom, whole);
    _tagVectorPageLayout page;
    page.width = whole.right, page.height = whole.bottom;
    page.shown = ToBox(area.page);
    if (!area.cutOut.Empty()) page.cutOut = ToBox(area.cutOut);
    // Runs after the list is complete, and gives the items the order of the files: main file
    // first, then the overlays.
    for (LoadedFile& loaded : files) {
        CVectorFile* const reader = loaded.picture->Reader();
        const CPlot* const plot = reader ? &reader->Plot() : nullptr;
        // Readers of single sheets have just the one.
        const _tagPlotPage* const drawing =
            !plot ? nullptr : plot->GetPage(plot->PageCount() > 1 ? loaded.record->page : 0);
        // Without a reader, or without a page from its plot, the file goes onto the page as
        // pixels.
        auto item = drawing ? PlaceVectors(loaded, size, *drawing) : PlaceImage(loaded, size);
        if (!item) return item.Failure();
        page.items.push_back(std::move(item.Value()));
        // The pixels are in the item by now. A file with a drawing must keep its picture, because
        // the item points into it.
        if (!drawing) loaded.picture.reset();  // makes room
    }
    return page;
}

/// Commands can't turn what they draw into its negative.
Result<_tagVectorPageLayout> CRasterConvertor::MakePicturePage(const std::string& path, const CJobFileDef& file) {
    const int bits = file.record->colorMode == kJobColorColor ? 24 : 8;
    JoinedPicture sheet;
    int top = 0;
    // Needs the bands in order from index 0, as each is put below the rows counted so far.
    const Status drawn = RenderBands(path, file, bits, [&](DeviceBitmap& band, int index, int count) -> Status {
        // Reckons with the first band's height for every band, so a shorter last one leaves white
        // rows at the end.
        if (index == 0)
            if (const Status made = sheet.Create(band.Width(), band.Height() * count, bits); !made) return made;
        sheet.Add(band, 0, top);
        top += band.Height();
        return {};
    });
    if (!drawn) return drawn.Failure();
    _tagVectorPageLayout page;
    page.items.push_back(PictureItem(sheet.Whole(), 0, 0, options.resolution));
    page.shown = page.items.front().box;
    // Cuts those white rows off: bands of 1000, 1000 and 600 rows make a bitmap of 3000, of which
    // 2600 are shown.
    page.shown.y2 = static_cast<float>(top * kUnits / options.resolution);
    page.width = std::round(page.shown.x2), page.height = std::round(page.shown.y2);
    return page;
}

Status CRasterConvertor::WriteVectorPage(const std::string& path, const CJobFileDef& file, int type,
                                         CPdfWriter* jobWriter, int pages) {
    if (type != kPlotOutput && type != kPdfOutput && type != kDwfOutput)
        return Failed("Converting", path, Format("there is no vector format %d.", type));
    if (!file.record) return Failed("Loading", path, "the job has no record of it.");
    std::vector<LoadedFile> files;  // the page refers to them
    auto made = file.record->negative ? MakePicturePage(path, file) : MakeVectorPage(path, file, files);
    if (!made) return made.Failure();
    _tagVectorPageLayout& page = made.Value();
    page.grey = file.record->colorMode != kJobColorColor;
    // What was drawn before has another name now.
    const std::string source = ReadField(file.record->sourceName);
    page.title =
        Format("%d. %s", options.pageNumber, GetFilePart(source.empty() ? path : source, FilePart::BareName).c_str());

    // Each step below runs only if the one before it succeeded, so the first failure is the one
    // reported.
    Status done;
    if (type == kPlotOutput) {
        CPltWriter writer;
        done = writer.Open(m_strOutputPath);
        if (done) done = writer.Write(page);
        if (done) done = writer.Close();
    } else if (type == kDwfOutput) {
        done = WriteDwfPackage(
            m_strOutputPath, page,
            GetFilePart(options.stampPath.empty() ? m_strOutputPath : options.stampPath, FilePart::BareName),
            options.pageNumber > 1);
    } else {
        // Used when the job brings no writer; the file then has this one page, numbered 1.
        CPdfWriter own;
        CPdfWriter& writer = jobWriter ? *jobWriter : own;
        const int number = jobWriter ? options.pageNumber : 1;
        // Page 1 opens the file and writes the header, so with a shared writer it has to come
        // before the other pages.
        if (number == 1) {
            const std::string name = GetFilePart(jobWriter ? m_strOutputPath : path, FilePart::BareName);
            done = writer.Open(m_strOutputPath);
            if (done)
                writer.WriteHeader(
                    jobWriter ? pages : 1,
                    jobWriter && options.fileCount != 1 && !options.pdfTitle.empty() ? options.pdfTitle : name, {},
                    options.pdfOutlines);
        }
        if (done) done = writer.WritePage(number, page);
        if (done) done = writer.WriteXrefAndTrailer();
        // A shared writer stays open for the next page.
        if (done && !jobWriter) done = writer.Close();
    }
    return done ? done : Failed("Writing", m_strOutputPath, done.Failure().text);
}

int CRasterConvertor::ConvertToVectorFormat(const std::string& path, const std::string& outputPath,
                                            const CJobFileDef& file, int type, CPdfWriter* jobWriter, int pages) {
    m_strError.clear();
    // An unknown type gets the last ending too, but WriteVectorPage refuses it before writing.
    m_strOutputPath = GetFilePart(outputPath, FilePart::BarePath) + (type == kPlotOutput  ? ".plt"
                                                                     : type == kPdfOutput ? ".pdf"
                                                                                          : ".dwf");
    return Finish(WriteVectorPage(path, file, type, jobWriter, pages));
}

// Null for plot and DWF output, which are written without a job writer.
std::unique_ptr<CPdfWriter> CRasterConvertor::CreatePdfWriterFor(int type) {
    return type == kPdfOutput ? std::make_unique<CPdfWriter>() : nullptr;
}

// Takes the writer over and destroys it on return, after a failure as well. No writer counts as
// success.
Status CRasterConvertor::FinishPdfWriter(int type, std::unique_ptr<CPdfWriter> writer) {
    if (type != kPdfOutput || !writer) return {};
    const Status written = writer->WriteXrefAndTrailer();
    return written ? writer->Close() : written;
}
