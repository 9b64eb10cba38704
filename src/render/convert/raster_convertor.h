#pragma once

#include <functional>

#include "drawing/pen_set.h"
#include "platform/gdi/device_context.h"
#include "records/job_tree.h"
#include "render/convert/sheet_picture.h"
#include "render/pdf/pdf_writer.h"
#include "render/writers/band_image.h"
#include "render/writers/color_sheets.h"

/// What is to be made of a file. What has no default here every caller decides.
struct ConversionOptions {
    /// Dots per inch from 100 to 1200, or -1 for those of the file; anything else becomes 400.
    int resolution;
    const _tagJobSettings* job;       // for stamps and colours; stays the caller's; null: none
    int fileNumber, fileCount;        // this file in the job, from 1, and all; for stamps; 0: not told
    std::string stampPath;            // what stamps call the file; empty: as the output is called
    int drawings;                     // loadParamBlk_t::options
    bool greysBecomeDots;             // one-bit sheets: drawings are drawn in greys first
    std::function<bool()> cancelled;  // damaged PDF pages can take minutes; asked several times a second

    int outputType = 10;            // OutputType: what a file of the kind kTiffFile holds
    int bandWriter = 0;             // 4 and 5 draw in greys of five and four steps
    int bands = 0;                  // in which coloured sheets are drawn; 0: as memory allows
    bool fitPageToContent = false;  // the sheet takes the size of the first file's picture
    int pageNumber = 1;             // TIFF: above 1 the sheet is added to the file that is there
    std::string pdfTitle = {};      // of a job's PDF file; else it has the file's name
    bool pdfOutlines = true;

    /// For a file that belongs to no job.
    static ConversionOptions Alone(int resolution = 400) {
        return {.resolution = resolution,
                .job = nullptr,
                .fileNumber = 0,
                .fileCount = 0,
                .stampPath = {},
                .drawings = 0,
                .greysBecomeDots = false,
                .cancelled = {}};
    }
};

/// Turns one file of a job, with its overlays, into print data. Make one for each conversion, call one of the
/// conversions and read the results. A converter belongs to one thread; several work side by side.
class CRasterConvertor {
public:
    enum FileKind { kCalsFile = 4, kTiffFile = 10 };
    enum OutputType { kPlotOutput = 2, kTiffOutput = 10, kPdfOutput = 16, kRtlOutput = 17, kDwfOutput = 21 };

    explicit CRasterConvertor(ConversionOptions options);
    ConversionOptions options;

    // Each gives 0, or -1 with the reason in m_strError; nothing is left of a file that could not be finished.

    /// One-bit. The extension becomes that of the kind, ".cal" or ".tif": see m_strOutputPath.
    int RipToMonoRaster(const std::string& path, const std::string& outputPath, const CJobFileDef& file, int kind);
    /// The same onto the page of a printer or preview, as large as it fits.
    int RipToMonoRaster(const std::string& path, DeviceContext& printer, const CJobFileDef& file);
    /// Greys (8) or colours (24 bits per pixel), in bands from the top down. `write` runs on a thread of its own, while
    /// the next band is drawn; a failure of it ends the work.
    using BandWriter = std::function<Status(DeviceBitmap& band, int index, int count)>;
    int RipToColorRaster(const std::string& path, const CJobFileDef& file, int bitsPerPixel, const BandWriter& write);
    /// As a sheet of the writer's job, with the colour settings that the job has for the file.
    int RipToColorRaster(const std::string& path, const std::string& outputPath, const CJobFileDef& file,
                         int bitsPerPixel, ColorSheetWriter& writer);
    /// Drawing commands: HP-GL/2 (".plt"), PDF or DWF. Raster files and stamps lie in them as pictures. With the writer
    /// of a job the file becomes its page pageNumber, of so many, and is in the PDF file at once. A DWF file gets
    /// one sheet more when pageNumber is above 1.
    int ConvertToVectorFormat(const std::string& path, const std::string& outputPath, const CJobFileDef& file, int type,
                              CPdfWriter* jobWriter = nullptr, int pages = 1);
    /// For all files of a job: null for all types but PDF.
    static std::unique_ptr<CPdfWriter> CreatePdfWriterFor(int type);
    static Status FinishPdfWriter(int type, std::unique_ptr<CPdfWriter> writer);

    /// One page of a raster file, upright, in a context of its own; for printing through a driver.
    static Result<DeviceContext> LoadTiffToDC(const std::string& path, int page, IntSize& resolution);

    std::string m_strError;
    std::string m_strNotice;                          // what the operator should know though the work was done
    std::string m_strOutputPath;
    int m_nPageCount = 0;                             // of the first file, when it is a drawing or PDF file
    float m_fResultWidth = 0, m_fResultHeight = 0;    // of the first file's picture, zoomed; inches

private:
    /// A file that was opened, and how it comes onto the sheet.
    struct LoadedFile {
        std::string path;
        const _tagJobFileInfo* record = nullptr;
        bool isFirst = false; // all others add their black to it
        std::unique_ptr<_tagStructPenSet> penSet;  // the picture refers to it
        std::unique_ptr<SheetPicture> picture;
        SheetSize content;    // turned and zoomed
        PictureTurn turn;     // from the stored picture to the sheet
        double zoom = 1;
    };
    struct Sheet {
        SheetSize size;
        PrintArea area;
        BandImage image;      // without layers
    };
    Result<Sheet> MakeSheet(const LoadedFile& first, const std::string& path);
    Status RenderSheet(const std::string& path, const CJobFileDef& file, BandImage& image);
    /// `start` gets the sheet's size in pixels and the first file's picture before the first band.
    Status RenderBands(const std::string& path, const CJobFileDef& file, int bitsPerPixel, const BandWriter& write,
                       const std::function<Status(IntSize, const SheetPicture&)>& start = {});
    Result<LoadedFile> LoadFile(const std::string& path, const _tagJobFileInfo& record, bool isFirst);
    Result<std::unique_ptr<SheetPicture>> LoadStamp(const std::string& path);
    Result<LoadedFile> LoadOverlay(const CJobFileDef& overlay, const SheetSize& page);
    void TellWhenBeside(const LoadedFile& file, const SheetSize& page);
    /// `top` is the band's first row on the sheet, `spare` as in CreateDIB.
    Status RenderFileToBand(const LoadedFile& file, const SheetSize& page, int top, int bitsPerPixel, BandImage& band,
                            BitmapPtr* spare = nullptr) const;
    void Tell(const std::string& notice);
    int Finish(const Status& status);

    Result<_tagVectorPageLayout> MakeVectorPage(const std::string& path, const CJobFileDef& file,
                                                std::vector<LoadedFile>& files);
    Result<_tagVectorPageLayout> MakePicturePage(const std::string& path, const CJobFileDef& file);
    /// The file on such a sheet.
    Result<_tagVectorPageItem> PlaceVectors(const LoadedFile& file, const SheetSize& page,
                                            const _tagPlotPage& drawing) const;
    Result<_tagVectorPageItem> PlaceImage(const LoadedFile& file, const SheetSize& page) const;
    Status WriteVectorPage(const std::string& path, const CJobFileDef& file, int type, CPdfWriter* jobWriter,
                           int pages);
};
