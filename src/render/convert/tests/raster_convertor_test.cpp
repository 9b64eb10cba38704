/*
 * Runs CRasterConvertor on small plots, scans, PDF pages, photos and stamps and measures the
 * sheets that come out. The fixture writes the input into a temporary folder, makes the record
 * that describes it, and reads the printed TIFF back as a Picture. The tests compare ink boxes,
 * single pixels or whole files with numbers worked out from inches, resolution and zoom. Colour
 * sheets come in bands instead, through a callback or a writer. A conversion that fails returns -1
 * with a text in m_strError; one that succeeds with a reservation returns 0 and says so in
 * m_strNotice.
 */
#include "render/convert/raster_convertor.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <cstring>
#include <future>

#include <QImage>
#include <QTemporaryDir>

#include "drawing/stamps/stamp_file.h"
#include "jobs/file_checker.h"
#include "kits/pictures.h"
#include "kits/tiff_writer.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "readers/raster/tests/cals_samples.h"
#include "records/job_values.h"
#include "render/writers/raster_files.h"
#include "render/writers/tests/plain_tiff.h"
#include "testing/read_barcodes.h"

// googletest finds this by the namespace of IntRect, so it has to stand outside the unnamed
// namespace below.
static void PrintTo(const IntRect& r, std::ostream* out) {
    *out << r.left << "," << r.top << " - " << r.right << "," << r.bottom;
}

namespace {

constexpr int kPlot = 3, kTiff = 10, kPdf = 16;

/// One-bit rows, or what went wrong.
struct Picture {
    int width = 0, height = 0, dpi = 0;
    std::vector<std::vector<uint8_t>> rows;
    // The highest bit is the leftmost pixel and a set bit is black: x = 10 is byte 1 with mask
    // 0x20. The position isn't checked, so a test has to be sure of the size before it probes.
    bool Black(int x, int y) const {
        return (rows[static_cast<size_t>(y)][static_cast<size_t>(x / 8)] & 0x80 >> x % 8) != 0;
    }
    /// Half open; empty without black.
    IntRect Ink() const {
        // Starts inside out, so that the first black pixel sets all four sides. Without black it
        // stays so, and Width and Height come out negative. The bottom needs no max because the
        // rows run downwards.
        IntRect box{width, height, 0, 0};
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                if (Black(x, y)) box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x + 1), y + 1};
        return box;
    }
};

class RasterConvertor : public testing::Test {
protected:
    std::string Path(const std::string& name) const { return JoinPath({m_folder.path().toStdString(), name}); }
    std::string Save(const std::string& name, const std::string& bytes) const {
        EXPECT_TRUE(SaveWholeFile(Path(name), bytes));
        return Path(name);
    }
    /// A black frame without a gap, 4 x 2 inches and one dot of the pen around them.
    std::string SavePlot() const {
        // A plotter unit is 0.025 mm, so 4064 units are 101.6 mm or 4 inches, and 2032 are 2. The
        // pen of 0.05 mm is thinner than a pixel at 400 dpi.
        return Save("frame.plt", "\x1B%0BINSP1PW0.05PS4064,2032PU0,0PD4064,0PD4064,2032PD0,2032PD0,0PUSP0PG;");
    }
    /// All black but for a white quarter at the upper left.
    std::string SaveScan(int width, int height, uint32_t dpi) const {
        auto tiff = std::move(TiffWriter::Create(Path("scan.tif"), {.width = static_cast<uint32_t>(width),
                                                                    .height = static_cast<uint32_t>(height),
                                                                    .compression = 1, .dpi = dpi,
                                                                    .rowsPerStrip = 1}).Value());
        for (int y = 0; y < height; ++y) {
            std::vector<uint8_t> row(static_cast<size_t>(width + 7) / 8, 0xFF);
            // Counted in whole bytes: 320 pixels give 20 bytes, exactly half of the row, but 200
            // pixels give 12 bytes, which is 96 pixels and not 100. Tests with that width have to
            // reckon with 96.
            if (y < height / 2) std::fill_n(row.begin(), width / 16, uint8_t{0});
            EXPECT_TRUE(tiff->WriteStrip(row));
        }
        EXPECT_TRUE(tiff->Finish());
        return Path("scan.tif");
    }

    static std::unique_ptr<CJobFileDef> MakeFile(const std::string& path, int type, const std::string& sheet) {
        auto file = CreateJobFileDef("1.0");
        WriteField(file->record->folder, GetFilePart(path, FilePart::Folder));
        WriteField(file->record->name, GetFilePart(path, FilePart::Name));
        WriteField(file->record->paperSize, sheet);
        file->record->fileType = type;
        return file;
    }

    Picture Read(const std::string& path) const {
        auto reader = PictureReader::Open(path);
        if (!reader) {
            ADD_FAILURE() << reader.Failure().text;
            return {};
        }
        const PictureInfo& info = reader.Value()->Info();
        Picture picture{static_cast<int>(info.width), static_cast<int>(info.height), static_cast<int>(info.xDpi), {}};
        for (uint32_t y = 0; y < info.height; ++y) {
            picture.rows.emplace_back(reader.Value()->RowBytes());
            EXPECT_TRUE(reader.Value()->ReadRow(picture.rows.back()));
        }
        return picture;
    }
    // The output is asked for as out.x and expected as out.tif: the converter has to put the
    // extension of its format in place of the other. It comes in as an rvalue, but nothing is
    // moved out of it here.
    Picture Convert(const std::string& path, const CJobFileDef& file,
                    CRasterConvertor&& converter = CRasterConvertor(ConversionOptions::Alone())) const {
        EXPECT_EQ(converter.RipToMonoRaster(path, Path("out.x"), file, CRasterConvertor::kTiffFile), 0)
            << converter.m_strError;
        EXPECT_EQ(converter.m_strOutputPath, Path("out.tif"));
        return Read(Path("out.tif"));
    }

    QTemporaryDir m_folder;
};

// The frame has to keep its size in inches through resolution, zoom and turns. Turns by 90 and 270
// degrees exchange the sides of the box; mirroring must not change it.
TEST_F(RasterConvertor, DrawingsAreTrueToScale) {
    const std::string plot = SavePlot();
    struct Case { int dpi; float zoom; int rotation; bool mirror; };
    for (const Case& c : {Case{400, 100, 0, false},
                          {600, 100, 90, false},
                          {1200, 100, 180, true},
                          {300, 250, 270, false},
                          {400, 33.3f, 0, false}}) {
        SCOPED_TRACE(testing::Message() << c.dpi << " dpi, " << c.zoom << " %, " << c.rotation);
        const auto file = MakeFile(plot, kPlot, "20x20");
        file->record->rotation = static_cast<int16_t>(c.rotation);
        file->record->mirror = c.mirror;
        SplitZoomPercent(c.zoom, file->record->zoom, file->record->zoomFraction);
        CRasterConvertor converter(ConversionOptions::Alone(c.dpi));
        converter.options.fitPageToContent = true;
        const IntRect ink = Convert(plot, *file, std::move(converter)).Ink();
        const double inch = c.dpi * double{c.zoom} / 100;
        // The box is larger than the frame by one pen width, half on either side, and a line has
        // at least one pixel: 0.05 mm are 0.8 pixels at 400 dpi, so 1 counts, but 2.4 at 1200. At
        // 400 dpi and 100 % the box is 801 x 1601.
        const double line = std::max(1.0, 0.05 / 25.4 * inch);
        // The reader lays the long side of the paper along the roll.
        const bool across = c.rotation % 180 != 0;
        EXPECT_NEAR(ink.Width(), (across ? 4 : 2) * inch + line, 1.5);
        EXPECT_NEAR(ink.Height(), (across ? 2 : 4) * inch + line, 1.5);
    }
}

// Half of a wide pen lies outside the path that it draws. That half must be there where the sheet
// has room, and end where the sheet or the margin ends.
TEST_F(RasterConvertor, TheOutermostLinesKeepTheirWidth) {
    // Lines of 5.08 mm: 20 pixels.
    const std::string plot = Save("wide.plt", "INSP1PW5.08;PU0,0PD3048,0PD3048,2032PD0,2032PD0,0");
    struct Case { int rotation; float shift, margin; IntRect ink; };
    // At 100 dpi a shift of 1 inch puts the corner at 100, and half the pen brings the ink to 90.
    // On the far side 100 + 200 + 10 and the last pixel give 311, and 411 for the 3 inches.
    // Without a shift the outer half falls off the sheet; a margin of 1 inch cuts it off at 100.
    for (const Case& c : {Case{0, 1, 0, {90, 90, 311, 411}},
                          {90, 1, 0, {90, 90, 411, 311}},
                          {0, 0, 0, {0, 0, 211, 311}},
                          {0, 1, 1, {100, 100, 311, 411}}}) {
        const auto file = MakeFile(plot, kPlot, "6x6");
        file->record->rotation = static_cast<int16_t>(c.rotation);
        file->record->placement = kJobPlaceByOffset;
        file->record->shiftX = file->record->shiftY = c.shift;
        file->record->marginLeft = file->record->marginTop = c.margin;
        CRasterConvertor converter(ConversionOptions::Alone(100));
        const IntRect ink = Convert(plot, *file, std::move(converter)).Ink();
        for (const auto& [side, wanted] : {std::pair{ink.left, c.ink.left},
                                           {ink.top, c.ink.top},
                                           {ink.right, c.ink.right},
                                           {ink.bottom, c.ink.bottom}})
            EXPECT_NEAR(side, wanted, 2) << testing::PrintToString(ink);
    }
}

// In reduced frames rounding could lose a side at some zoom, so all whole percentages from 5 to 60
// are tried. At 5 % and 100 dpi the frame has only about 10 x 20 pixels.
TEST_F(RasterConvertor, FramesStayWholeInSmallPictures) {
    const std::string plot = SavePlot();
    for (const int dpi : {100, 200})
        for (int zoom = 5; zoom <= 60; ++zoom) {
            const auto file = MakeFile(plot, kPlot, "4x4");
            file->record->zoom = static_cast<int16_t>(zoom);
            for (const bool fits : {false, true}) {
                CRasterConvertor converter(ConversionOptions::Alone(dpi));
                converter.options.fitPageToContent = fits;
                const Picture sheet = Convert(plot, *file, std::move(converter));
                const IntRect ink = sheet.Ink();
                // Without this an empty sheet would pass: its box is inside out, and neither loop
                // would run.
                bool whole = ink.Height() > 2 && ink.Width() > 2;
                for (int x = ink.left; x < ink.right - 1; ++x)  // thin lines end before their last pixel
                    whole = whole && sheet.Black(x, ink.top) && sheet.Black(x, ink.bottom - 1);
                for (int y = ink.top; y < ink.bottom - 1; ++y)
                    whole = whole && sheet.Black(ink.left, y) && sheet.Black(ink.right - 1, y);
                EXPECT_TRUE(whole) << zoom << " % at " << dpi << " dpi" << (fits ? " on its own sheet" : "");
            }
        }
}

// The notice is for news: the drawing is cut and is larger than the size on record. Known as 2x4
// it is cut on a 2x2 sheet as well, but the job could tell that beforehand, so nothing is said.
// Room has to be there the way the drawing lies, which is why the turn by 90 degrees helps on 4x3.
// The conversion succeeds in all cases.
TEST_F(RasterConvertor, ADrawingLargerThanWasKnownIsToldWhenItIsCut) {
    const std::string plot = SavePlot();  // 2 in wide and 4 high, along the roll
    struct Case {
        const char *known, *sheet;
        bool told;
        int rotation = 0;
        bool ownSheet = false;
    };
    for (const Case& c : {Case{"2x2", "2x2", true},
                          {"2x2", "2x4", false},
                          {"2x2", "4x3", true},  // it has room there, but doesn't lie so
                          {"2x2", "4x3", false, 90},
                          {"2x4", "2x2", false},
                          {"30x42", "2x2", true},  // as plots count that name no size
                          {"30x42", "2x2", false, 0, true}}) {
        SCOPED_TRACE(testing::Message() << c.known << " on " << c.sheet << " at " << c.rotation);
        const auto file = MakeFile(plot, kPlot, c.sheet);
        WriteField(file->record->drawingSize, c.known);
        file->record->rotation = static_cast<int16_t>(c.rotation);
        CRasterConvertor converter(ConversionOptions::Alone());
        converter.options.fitPageToContent = c.ownSheet;
        EXPECT_EQ(converter.RipToMonoRaster(plot, Path("out"), *file, CRasterConvertor::kTiffFile), 0);
        EXPECT_EQ(converter.m_strNotice.find("is cut") != std::string::npos, c.told) << converter.m_strNotice;
    }
}

// As for drawings, but the true size comes from pixels and resolution: 80 x 160 at 40 dpi are 2 x
// 4 inches. Orientation 6 stands for a quarter turn, so upright the scan is 4 x 2 and has to be
// compared that way.
TEST_F(RasterConvertor, AScanLargerThanWasKnownIsToldWhenItIsCut) {
    struct Case {
        const char *known, *sheet;
        bool told;
        uint32_t orientation = 1, dpi = 40;  // 2 in wide and 4 high, as it is stored
    };
    // In the last case 4 dpi make 20 x 40 inches, far more than the sheet but less than the 30x42
    // on record, so the cut was to be expected.
    for (const Case& c : {Case{"2x2", "2x2", true},
                          {"2x2", "2x4", false},
                          {"2x4", "2x2", false},
                          {"4x2", "2x2", false, 6},  // the job knows it upright
                          {"2x4", "2x4", true, 6},
                          {"30x42", "2x2", false, 1, 4}}) {  // of a scan that size is no guess
        SCOPED_TRACE(testing::Message() << c.known << " on " << c.sheet << ", orientation " << c.orientation);
        const std::string scan =
            Save("scan.tif", PlainTiff(80, 160, c.dpi, c.dpi, c.orientation, std::string(1600, 1)));
        const auto file = MakeFile(scan, kTiff, c.sheet);
        WriteField(file->record->drawingSize, c.known);
        CRasterConvertor converter(ConversionOptions::Alone());
        converter.options.fitPageToContent = false;
        EXPECT_EQ(converter.RipToMonoRaster(scan, Path("out"), *file, CRasterConvertor::kTiffFile), 0);
        EXPECT_EQ(converter.m_strNotice.find("is cut") != std::string::npos, c.told) << converter.m_strNotice;
    }
}

// An overlay that misses the sheet altogether is named in the notice, for dots and for PDF output
// alike. A narrow strip on the sheet is enough for silence.
TEST_F(RasterConvertor, WhatLiesBesideItsSheetIsTold) {
    const std::string plot = SavePlot(), scan = SaveScan(320, 160, 200);  // 1.6 x 0.8 in
    struct Case {
        float x, y;
        bool told;
    };
    // The sheet ends at 4 inches. With 3.9 and -0.7 a piece of 0.1 x 0.1 inch is left in the upper
    // right corner; 4.1 is past the right edge, and -0.9 lifts the 0.8 inches of height over the
    // upper one.
    for (const Case& c : {Case{0, 0, false}, {3.9f, -0.7f, false}, {4.1f, 0, true}, {0, -0.9f, true}}) {
        SCOPED_TRACE(testing::Message() << c.x << " " << c.y);
        const auto file = MakeFile(plot, kPlot, "4x4");
        file->overlays.push_back(MakeFile(scan, kTiff, "4x4"));
        _tagJobFileInfo& overlay = *file->overlays.front()->record;
        overlay.placement = kJobPlaceByOffset;
        overlay.shiftX = c.x, overlay.shiftY = c.y;
        CRasterConvertor raster(ConversionOptions::Alone()), vectors(ConversionOptions::Alone());
        EXPECT_EQ(raster.RipToMonoRaster(plot, Path("out"), *file, CRasterConvertor::kTiffFile), 0);
        EXPECT_EQ(vectors.ConvertToVectorFormat(plot, Path("out"), *file, CRasterConvertor::kPdfOutput), 0);
        for (const CRasterConvertor* converter : {&raster, &vectors})
            EXPECT_EQ(converter->m_strNotice.find("scan.tif is not printed") != std::string::npos, c.told)
                << converter->m_strNotice;
    }
}

// A pen set that isn't there doesn't stop the print, and the notice names it. One that is there
// but can't be read ends the conversion with -1 and is named in the error.
TEST_F(RasterConvertor, AMissingPenSetIsToldAndADamagedOneFails) {
    const std::string plot = SavePlot();
    const auto file = MakeFile(plot, kPlot, "4x4");
    WriteField(file->record->penSet, "/nowhere/thick.ppn");
    CRasterConvertor converter(ConversionOptions::Alone());
    EXPECT_EQ(converter.RipToMonoRaster(plot, Path("out"), *file, CRasterConvertor::kTiffFile), 0);
    EXPECT_NE(converter.m_strNotice.find("thick.ppn"), std::string::npos) << converter.m_strNotice;
    WriteField(file->record->penSet, Save("thick.ppn", "half of a pen set"));
    EXPECT_EQ(converter.RipToMonoRaster(plot, Path("out"), *file, CRasterConvertor::kTiffFile), -1);
    EXPECT_NE(converter.m_strError.find("thick.ppn"), std::string::npos) << converter.m_strError;
}

// One white quarter among three black ones shows how the picture lies. The sheet on record is 1x1,
// smaller than most results; with fitPageToContent the paper gets the size of the turned picture
// instead.
TEST_F(RasterConvertor, ScansComeOutAtTheirSizeAndTurned) {
    const std::string scan = SaveScan(320, 160, 200);
    struct Case { int dpi; int zoom; int rotation; bool mirror; int width, height; IntPoint white; };
    // A dpi of -1 keeps the resolution of the scan. The white quarter is given as column and row,
    // after mirroring first and turning clockwise second: {0,0} mirrored is {1,0}, and 90 degrees
    // bring that to {1,1}.
    for (const Case& c : {Case{-1, 100, 0, false, 320, 160, {0, 0}},
                          {-1, 50, 0, false, 160, 80, {0, 0}},
                          {-1, 100, 0, true, 320, 160, {1, 0}},
                          {-1, 100, 90, false, 160, 320, {1, 0}},
                          {400, 100, 180, false, 640, 320, {1, 1}},
                          {400, 100, 270, false, 320, 640, {0, 1}},
                          {400, 100, 90, true, 320, 640, {1, 1}},
                          {300, 100, 0, false, 480, 240, {0, 0}}}) {
        SCOPED_TRACE(testing::Message() << c.dpi << " dpi, " << c.zoom << " %, " << c.rotation
                                        << (c.mirror ? ", mirrored" : ""));
        const auto file = MakeFile(scan, kTiff, "1x1");
        file->record->resolutionX = file->record->resolutionY = 200;
        file->record->rotation = static_cast<int16_t>(c.rotation);
        file->record->zoom = static_cast<int16_t>(c.zoom);
        file->record->mirror = c.mirror;
        CRasterConvertor converter(ConversionOptions::Alone(c.dpi));
        converter.options.fitPageToContent = true;
        const Picture picture = Convert(scan, *file, std::move(converter));
        ASSERT_EQ(picture.width, c.width);
        ASSERT_EQ(picture.height, c.height);
        EXPECT_EQ(picture.dpi, c.dpi == -1 ? 200 : c.dpi);
        // The middles of the four quarters, for 320 pixels x = 80 and 240, far from the edges
        // where rounding shows.
        for (const int x : {0, 1})
            for (const int y : {0, 1})
                EXPECT_EQ(picture.Black((2 * x + 1) * c.width / 4, (2 * y + 1) * c.height / 4),
                          !(c.white == IntPoint{x, y}))
                    << x << "," << y;
    }
}

// A TIFF file can say in which corner its first row begins. All eight orientations are combined
// with turns and mirroring, and the file check has to report the same upright size that the
// converter prints.
TEST_F(RasterConvertor, ScansLieAsTheyTell) {
    // 1.6 x 0.8 inches as stored, black but for the first corner.
    std::string rows(40 * 80, '\xFF');
    for (size_t y = 0; y < 40; ++y) rows.replace(40 * y, 20, 20, '\0');
    // Where the white quarter lies once the picture is upright, for orientations 1 to 8; the last
    // four also exchange the sides.
    constexpr IntPoint kFirst[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}, {1, 0}, {1, 1}, {0, 1}};
    for (int orientation = 1; orientation <= 8; ++orientation) {
        const std::string path =
            Save("scan.tif", PlainTiff(320, 80, 200, 100, static_cast<uint32_t>(orientation), rows));
        const bool upright = orientation > 4;
        tagFileCheckInfo info;
        ASSERT_EQ(CFileChecker().CheckFile(path, info), 0);
        EXPECT_NEAR(info.width / info.xResolution, upright ? 0.8 : 1.6, 0.01) << orientation;
        EXPECT_NEAR(info.height / info.yResolution, upright ? 1.6 : 0.8, 0.01) << orientation;
        for (const int turn : {0, 90, 180, 270, 360})  // the last one: as the sheet lies
            for (const bool mirror : {false, true}) {
                SCOPED_TRACE(testing::Message() << orientation << ", " << turn << (mirror ? ", mirrored" : ""));
                // 360 is no angle here: the record gets rotation 0 and landscape instead. Only a
                // picture that is high when upright needs a quarter turn then, so the bool below
                // serves as the number of quarters.
                const bool across = turn == 360;
                const auto file = MakeFile(path, kTiff, "2x2");
                file->record->rotation = static_cast<int16_t>(turn % 360);
                file->record->mirror = mirror;
                if (across) file->record->orientation = kJobOrientationLandscape;
                const int quarters = across ? upright : turn / 90;
                IntPoint white = kFirst[orientation - 1];
                // Mirrored before it is turned, as in TurnPicture. Orientation 6, mirrored and
                // turned by 90: {1,0} becomes {0,0} and then {1,0} again.
                if (mirror) white.x = 1 - white.x;
                for (int i = 0; i < quarters; ++i) white = {1 - white.y, white.x};
                // An odd number of quarters exchanges the sides once more: what is high when
                // upright lies wide after 90 degrees, 320 x 160.
                const bool high = upright != (quarters % 2 != 0);
                CRasterConvertor converter(ConversionOptions::Alone(200));
                converter.options.fitPageToContent = true;
                const Picture picture = Convert(path, *file, std::move(converter));
                ASSERT_EQ(picture.width, high ? 160 : 320);
                ASSERT_EQ(picture.height, high ? 320 : 160);
                for (const int x : {0, 1})
                    for (const int y : {0, 1})
                        EXPECT_EQ(picture.Black((2 * x + 1) * picture.width / 4, (2 * y + 1) * picture.height / 4),
                                  !(white == IntPoint{x, y}))
                            << x << "," << y;
            }
    }
}

// Converted at the sample's own resolution, so that pixels correspond one to one and can be
// compared without tolerance.
TEST_F(RasterConvertor, CalsFilesOfEveryKindArePrinted) {
    for (const CalsSample& sample : CalsSamples(600)) {
        SCOPED_TRACE(sample.name);
        const std::string scan = Save("scan.cal", sample.file);
        CRasterConvertor converter(ConversionOptions::Alone(sample.dpi));
        converter.options.fitPageToContent = true;
        const Picture picture = Convert(scan, *MakeFile(scan, kFileCals, "1x1"), std::move(converter));
        ASSERT_EQ(picture.width, sample.width);
        ASSERT_EQ(picture.height, sample.height);
        int differences = 0;
        for (int y = 0; y < sample.height; ++y)
            for (int x = 0; x < sample.width; ++x) differences += picture.Black(x, y) != TestPixel(x, y);
        EXPECT_EQ(differences, 0);
    }
}

TEST_F(RasterConvertor, OfEnlargedScansOnlyTheSheetIsMade) {
    // Whole, the picture would have 96,000 x 48,000 pixels and more than a sheet may hold.
    const std::string scan = SaveScan(3200, 1600, 100);
    for (const int zoom : {2000, 2999}) {
        const auto file = MakeFile(scan, kTiff, "4x2");
        file->record->zoom = static_cast<int16_t>(zoom);
        file->record->placement = kJobPlaceByOffset;
        // The scan is 32 x 16 inches and its white quarter ends at 16 and 8, so at z percent that
        // corner lies at 0.16 z and 0.08 z inches. The shift brings it to 2 and 1, the middle of
        // the sheet: at 2000 % it is 2 - 320 = -318 across.
        file->record->shiftX = 2 - 0.16f * static_cast<float>(zoom),
        file->record->shiftY = 1 - 0.08f * static_cast<float>(zoom);
        CRasterConvertor converter(ConversionOptions::Alone(100));
        const Picture picture = Convert(scan, *file, std::move(converter));
        // The corner of the white quarter lies in the middle.
        EXPECT_FALSE(picture.Black(190, 90)) << zoom;
        EXPECT_TRUE(picture.Black(210, 90)) << zoom;
        EXPECT_TRUE(picture.Black(190, 110)) << zoom;
    }
}

// A scan of 2 x 1 inches lies on a sheet of 6 x 4 with a few fields changed for each case. Unless
// something cuts it, its box is that of the whole scan although a quarter is white, since the
// black quarters reach all four sides.
TEST_F(RasterConvertor, FilesLieWhereTheRecordSays) {
    const std::string scan = SaveScan(200, 100, 100);  // 2 x 1 inches
    struct Case { const char* name; std::function<void(_tagJobFileInfo&)> change; IntRect ink; };
    // At 100 dpi. Partly outside: from -150 to 50 and 350 to 450, of which the sheet keeps 0 to 50
    // and 350 to 400. Margins: 5 inches at the right leave 100 pixels. At zoom 200 the picture is
    // 400 x 200, and 3 inches at the bottom leave its upper half, where the white ends at 2 x 96 =
    // 192. The crop from 0.5 to 1.5 inches doubles to 1 to 3. Negative blackens the empty paper
    // too.
    const Case cases[] = {
        {"lower right", [](auto& r) { r.placement = 8; }, {400, 300, 600, 400}},
        {"by offset",
         [](auto& r) { r.placement = kJobPlaceByOffset, r.shiftX = 1, r.shiftY = 0.5f; },
         {100, 50, 300, 150}},
        {"partly outside",
         [](auto& r) { r.placement = kJobPlaceByOffset, r.shiftX = -1.5f, r.shiftY = 3.5f; },
         {0, 350, 50, 400}},
        {"margins", [](auto& r) { r.marginTop = 0.25f, r.marginRight = 5; }, {0, 25, 100, 100}},
        {"margins don't follow the zoom",
         [](auto& r) { r.zoom = 200, r.marginBottom = 3, r.marginLeft = 1; },
         {192, 0, 400, 100}},
        {"crop follows it",
         [](auto& r) { r.zoom = 200, r.cropX = 0.5f, r.cropWidth = 1, r.cropHeight = 0.75f; },
         {100, 0, 300, 150}},
        {"upright on an upright sheet", [](auto& r) { r.orientation = kJobOrientationPortrait; }, {0, 0, 100, 200}},
        {"negative", [](auto& r) { r.negative = 1; }, {0, 0, 600, 400}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const auto file = MakeFile(scan, kTiff, "6x4");
        c.change(*file->record);
        CRasterConvertor converter(ConversionOptions::Alone(100));
        EXPECT_EQ(Convert(scan, *file, std::move(converter)).Ink(), c.ink);
    }
}

// What is black in one of the files is black on the sheet. A cut-out belongs to the file whose
// record has it and leaves alone what is laid over it.
TEST_F(RasterConvertor, OverlaysAddAndCutOutsOnlyClearTheFirstFile) {
    const std::string scan = SaveScan(200, 100, 100);
    const auto file = MakeFile(scan, kTiff, "2x1");
    // With 2 the crop area is cleared instead of kept: here the right half, from 1 to 2 inches.
    file->record->cropOptions = 2;
    file->record->cropX = 1, file->record->cropWidth = 1, file->record->cropHeight = 1;
    file->overlays.push_back(MakeFile(scan, kTiff, "2x1"));
    file->overlays[0]->record->rotation = 180;
    CRasterConvertor converter(ConversionOptions::Alone(100));
    const Picture picture = Convert(scan, *file, std::move(converter));
    // First file: its left half without the upper quarter. The overlay: all but the lower right quarter.
    EXPECT_TRUE(picture.Black(50, 25));
    EXPECT_TRUE(picture.Black(50, 75));
    // The first file is cleared on this side, so this black can come from the overlay alone.
    EXPECT_TRUE(picture.Black(150, 25));
    EXPECT_FALSE(picture.Black(150, 75));

    // What is white in an overlay covers nothing.
    const auto framed = MakeFile(scan, kTiff, "2x1");
    framed->overlays.push_back(MakeFile(SavePlot(), kPlot, "2x1"));
    CRasterConvertor again(ConversionOptions::Alone(100));
    EXPECT_TRUE(Convert(scan, *framed, std::move(again)).Black(50, 75));
}

// A barcode that can be read back from the dots shows that its fields were replaced and its bars
// stayed sharp. It is tried on a plot, a PDF page, a scan and as a file of its own, in all four
// turns.
TEST_F(RasterConvertor, StampsLieOnEveryKindOfSheet) {
    CStampState stamp;
    stamp.m_Lines = {"<Barcode:Code128 $JOB/<Page N of M>/<Page Number>>", "Approved"};
    stamp.m_nFontSize = 40;
    stamp.m_nPattern = stamp.m_nRotationMode = 1;
    stamp.m_fCharSpacing = stamp.m_fLineSpacing = 1;
    ASSERT_TRUE(CPersistStampState().Write(Path("stamp.psf"), stamp));
    const std::string pdf = Save("empty.pdf", "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n"
                                              "2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj\n"
                                              "3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 144 72]>>endobj\n"
                                              "trailer<</Root 1 0 R>>\n%%EOF\n");
    _tagJobSettings settings{};
    WriteField(settings.jobName, "Bridge");
    struct Case { std::string path; int type; };
    for (const Case& c :
         {Case{SavePlot(), kPlot}, {pdf, kPdf}, {SaveScan(80, 80, 400), kTiff}, {Path("stamp.psf"), kFileStamp}})
        for (const int rotation : {0, 90, 180, 270}) {
            SCOPED_TRACE(testing::Message() << c.path << ", " << rotation);
            const auto file = MakeFile(c.path, c.type, "8x8");
            CJobFileDef* stamped = file.get();
            // A stamp file is itself what gets turned and placed; the others carry the stamp as an
            // overlay. The plain pointer stays valid as long as file holds the record.
            if (c.type != kFileStamp)
                stamped = file->overlays.emplace_back(MakeFile(Path("stamp.psf"), kFileStamp, "8x8")).get();
            stamped->record->rotation = static_cast<int16_t>(rotation);
            stamped->record->placement = 8;
            CRasterConvertor converter(ConversionOptions::Alone());
            converter.options.job = &settings;
            converter.options.fileNumber = 2, converter.options.fileCount = 5;
            const Picture sheet = Convert(c.path, *file, std::move(converter));
            EXPECT_EQ(ReadBarcodes(sheet.width, sheet.height, [&](int x, int y) { return sheet.Black(x, y); }),
                      std::vector<std::string>{"Bridge/2of5/2"});
            // At 400 dpi the sheet has 3200 pixels a side, so the stamp has to come within a
            // quarter inch of the right and lower edges.
            EXPECT_GT(sheet.Ink().right, 3100);
            EXPECT_GT(sheet.Ink().bottom, 3100);
        }

    const auto stamped = MakeFile(pdf, kPdf, "8x8");
    stamped->overlays.push_back(MakeFile(Path("stamp.psf"), kFileStamp, "8x8"));
    for (const int zoom : {50, 100})
        for (const int bits : {8, 24}) {
            stamped->overlays[0]->record->zoom = static_cast<int16_t>(zoom);
            CRasterConvertor converter(ConversionOptions::Alone(300));
            double ink = 0;
            const auto add = [&](DeviceBitmap& band, int, int) -> Status {
                for (const uint8_t byte : std::span(band.Bits(), band.ByteCount())) ink += (255 - byte) / 255.0;
                return {};
            };
            EXPECT_EQ(converter.RipToColorRaster(pdf, *stamped, bits, add), 0) << converter.m_strError;
            // From summed darkness to square inches at full size: divided by 90,000 pixels to the
            // square inch, by the square of the zoom and by the bytes of a pixel. At 50 % and 24
            // bits that is 90,000 x 0.25 x 3 = 67,500. The result must not depend on zoom or
            // depth.
            ink /= 300.0 * 300 * zoom * zoom / 10000 * bits / 8;
            EXPECT_NEAR(ink, 0.627, 0.002) << bits << " bits at " << zoom << " %";  // square inches
        }

    // EAN-8 holds digits only, so this text can't become a barcode. The print succeeds all the
    // same, and the notice names file and barcode.
    stamp.m_Lines[0] = "<Barcode:Ean8 Bridge>";
    ASSERT_TRUE(CPersistStampState().Write(Path("stamp.psf"), stamp));
    CRasterConvertor converter(ConversionOptions::Alone());
    EXPECT_EQ(converter.RipToMonoRaster(Path("stamp.psf"), Path("out"), *MakeFile(Path("stamp.psf"), kFileStamp, "8x8"),
                                        CRasterConvertor::kTiffFile), 0);
    EXPECT_NE(converter.m_strNotice.find("stamp.psf: Barcode Ean8"), std::string::npos) << converter.m_strNotice;
}

// Bad input has to end with -1, a text that names the faulty file, and no output. Where the file
// or its type is at fault, the case runs a second time as an overlay on a good plot, and then the
// overlay has to be named.
TEST_F(RasterConvertor, FailuresNameFileAndCauseAndLeaveNoOutput) {
    const std::string plot = SavePlot();
    const std::string scan = SaveScan(800, 400, 100);
    const std::string whole = ReadWholeFile(scan).Value();
    const std::string cut = Save("cut.tif", whole.substr(0, 3000) + std::string(whole.size() - 3000, '\0'));
    struct Case { const char* name; int type; const char* sheet; };
    for (const Case& c : {Case{"missing.plt", kPlot, "4x4"},
                          {"empty.plt", kPlot, "4x4"},
                          {"missing.tif", kTiff, "4x4"},
                          {"broken.pdf", kPdf, "4x4"},
                          {"cut.tif", kTiff, "4x4"},
                          {"frame.plt", 22, "4x4"},
                          {"frame.plt", kPlot, ""},
                          {"frame.plt", kPlot, "9000x9000"}}) {
        SCOPED_TRACE(testing::Message() << c.name << " on " << c.sheet);
        Save("broken.pdf", "%PDF-1.4 and nothing else");
        Save("empty.plt", "");
        const std::string path = Path(c.name);
        for (const bool overlay : {false, true}) {
            // The last two cases have a faulty sheet and a good file. The paper is that of the
            // first file, so they mean nothing as overlays.
            if (overlay && GetSizeWidth(c.sheet) != 4) continue;
            const auto file = overlay ? MakeFile(plot, kPlot, "4x4") : MakeFile(path, c.type, c.sheet);
            if (overlay) file->overlays.push_back(MakeFile(path, c.type, c.sheet));
            CRasterConvertor converter(ConversionOptions::Alone());
            EXPECT_EQ(
                converter.RipToMonoRaster(overlay ? plot : path, Path("out.tif"), *file, CRasterConvertor::kTiffFile),
                -1);
            EXPECT_NE(converter.m_strError.find(c.name), std::string::npos) << converter.m_strError;
            EXPECT_FALSE(FileExists(Path("out.tif")));
        }
    }
    const auto file = MakeFile(plot, kPlot, "4x4");
    CRasterConvertor converter(ConversionOptions::Alone());
    // The folder doesn't exist, so the plot can be read but not written; the text has to name that
    // step.
    EXPECT_EQ(converter.RipToMonoRaster(plot, Path("no folder/out.tif"), *file, CRasterConvertor::kTiffFile), -1);
    EXPECT_NE(converter.m_strError.find("Writing"), std::string::npos) << converter.m_strError;
}

TEST_F(RasterConvertor, TiffPagesComeUprightForDriverPrinting) {
    const std::string scan = SaveScan(320, 160, 200);
    std::string bytes = ReadWholeFile(scan).Value();
    // The directory entry for the orientation: tag, type, count and the value 1, low byte first.
    // The length 9 is given because the pattern contains zero bytes, at which a plain literal
    // would end.
    const size_t entry = bytes.rfind(std::string("\x12\x01\x03\0\x01\0\0\0\x01", 9));
    ASSERT_NE(entry, bytes.npos);
    bytes[entry + 8] = 6;  // has to be turned by a quarter
    IntSize resolution;
    const auto page = CRasterConvertor::LoadTiffToDC(Save("turned.tif", bytes), 0, resolution);
    ASSERT_TRUE(page) << page.Failure().text;
    EXPECT_EQ(resolution, (IntSize{200, 200}));
    const DeviceBitmap& bitmap = *page.Value().GetCurrentBitmap();
    ASSERT_EQ(bitmap.Width(), 160);
    // The quarter turn moves the white from the upper left to the upper right of a picture of 160
    // x 320; 0 is white and 1 is black.
    EXPECT_EQ(bitmap.GetPixelValue(120, 80), 0u);
    EXPECT_EQ(bitmap.GetPixelValue(40, 80), 1u);
    EXPECT_FALSE(CRasterConvertor::LoadTiffToDC(scan, 1, resolution)) << "there is one page";
}

// A strip of a single byte stands for a million rows of 125,000 bytes, 125 GB in all. The picture
// has to be refused for its size, before anything of that size is laid out.
TEST_F(RasterConvertor, AFewBytesCantFillTheDisk) {
    const std::string path = Path("announced.tif");
    auto file = TiffWriter::Create(path, {.width = 1'000'000, .height = 1'000'000, .rowsPerStrip = 1'000'000});
    ASSERT_TRUE(file && file.Value()->WriteStrip(std::array<uint8_t, 1>{0xFF}) && file.Value()->Finish());
    IntSize resolution;
    const auto page = CRasterConvertor::LoadTiffToDC(path, 0, resolution);
    ASSERT_FALSE(page);
    EXPECT_NE(page.Failure().text.find("too large"), std::string::npos) << page.Failure().text;
}

// Pages of 2, 3 and 4 inches go into the same file, so that the width tells later which one was
// read.
TEST_F(RasterConvertor, PagesAreAddedToAFileAndChosenFromIt) {
    const std::string scan = SaveScan(200, 100, 100);
    for (const int page : {1, 2, 3}) {
        const auto file = MakeFile(scan, kTiff, Format("%dx1", page + 1));
        CRasterConvertor converter(ConversionOptions::Alone(100));
        // Counted from 1 when writing, while the page of the record counts from 0 when reading:
        // page 2 there is the third and 400 pixels wide, and page 3 doesn't exist.
        converter.options.pageNumber = page;
        ASSERT_EQ(converter.RipToMonoRaster(scan, Path("pages.tif"), *file, CRasterConvertor::kTiffFile), 0)
            << converter.m_strError;
    }
    ASSERT_TRUE(WrapTiffAsPdf(Path("pages.tif"), Path("pages.pdf")));
    for (const auto& [name, type] : {std::pair{"pages.tif", kTiff}, {"pages.pdf", kPdf}, {"pages.pdf", 27}})
        for (const int page : {0, 2, 3}) {
            SCOPED_TRACE(testing::Message() << name << " as " << type << ", page " << page);
            const auto file = MakeFile(Path(name), type, "5x5");
            file->record->page = static_cast<int16_t>(page);
            CRasterConvertor converter(ConversionOptions::Alone(100));
            converter.options.fitPageToContent = true;
            if (page < 3) EXPECT_EQ(Convert(Path(name), *file, std::move(converter)).width, (page + 2) * 100);
            else
                EXPECT_EQ(converter.RipToMonoRaster(Path(name), Path("none.tif"), *file, CRasterConvertor::kTiffFile),
                          -1);
        }
    EXPECT_FALSE(FileExists(Path("none.tif")));
}

// Converters must share nothing that shows in the result: four at once have to make the same bytes
// as one alone, although their files have other names.
TEST_F(RasterConvertor, SeveralWorkAtTheSameTime) {
    const std::string plot = SavePlot();
    const auto convert = [&](const std::string& name) {
        const auto file = MakeFile(plot, kPlot, "4x4");
        CRasterConvertor converter(ConversionOptions::Alone());
        EXPECT_EQ(converter.RipToMonoRaster(plot, Path(name), *file, CRasterConvertor::kTiffFile), 0);
        return ReadWholeFile(converter.m_strOutputPath).Value();
    };
    const std::string alone = convert("alone.tif");
    std::vector<std::future<std::string>> others;
    for (int i = 0; i < 4; ++i) others.push_back(std::async(std::launch::async, convert, Format("%d.tif", i)));
    // A plain comparison, because EXPECT_EQ would print both files whole when they differ.
    for (auto& other : others) EXPECT_TRUE(other.get() == alone);
}

TEST_F(RasterConvertor, ColourBandsMakeTheWholeSheet) {
    QImage photo(300, 200, QImage::Format_RGB888);
    // The colour tells the place: red is half of x, which keeps it below 256, and green is y.
    for (int y = 0; y < 200; ++y)
        for (int x = 0; x < 300; ++x) photo.setPixel(x, y, qRgb(x / 2, y, 200));
    photo.setDotsPerMeterX(3937), photo.setDotsPerMeterY(3937);
    ASSERT_TRUE(photo.save(QString::fromStdString(Path("photo.png"))));
    for (const int rotation : {0, 90}) {
        SCOPED_TRACE(rotation);
        const auto file = MakeFile(Path("photo.png"), 1, "4x4");
        file->record->rotation = static_cast<int16_t>(rotation);
        file->record->marginTop = 0.1f;
        CRasterConvertor converter(ConversionOptions::Alone(100));
        // The row runs on over the bands, so they have to come from top to bottom without gap or
        // overlap; 400 at the end shows that none is missing.
        int row = 0, wrong = 0;
        const auto check = [&](DeviceBitmap& band, int index, int count) -> Status {
            EXPECT_EQ(count, 3);
            EXPECT_LT(index, count);
            for (int y = 0; y < band.Height(); ++y, ++row)
                for (int x = 0; x < band.Width(); ++x) {
                    // Back from the sheet to the photo: turned clockwise, its columns become rows
                    // and its lowest row comes to the left edge.
                    const int u = rotation == 0 ? x : row, v = rotation == 0 ? row : 199 - x;
                    // The margin of 0.1 inch hides the first 10 rows and doesn't move the picture:
                    // unturned, row 10 shows v = 10.
                    const bool inside = row >= 10 && u < 300 && v >= 0 && v < 200;
                    const ColorRef want = inside ? Rgb(u / 2, v, 200) : kWhite;
                    wrong += band.ColorOf(band.GetPixelValue(x, y)) != want;
                }
            return {};
        };
        EXPECT_EQ(converter.RipToColorRaster(Path("photo.png"), *file, 24, check), 0) << converter.m_strError;
        EXPECT_EQ(row, 400);
        EXPECT_EQ(wrong, 0);
    }
}

// The line is 0.1 point wide, 0.4 pixels at 300 dpi. Smoothing by coverage would leave it a pale
// grey, so not one grey pixel is allowed.
TEST_F(RasterConvertor, ThinSlantedLinesOfPdfFilesStayBlack) {
    const std::string line = "0.1 w 10 10 m 130 60 l S";
    const std::string pdf = Save("thin.pdf",
                                 "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n"
                                 "2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj\n"
                                 "3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 144 72]/Contents 4 0 R>>endobj\n"
                                 "4 0 obj<</Length " +
                                     std::to_string(line.size()) + ">>stream\n" + line +
                                     "\nendstream endobj\ntrailer<</Size 5/Root 1 0 R>>\n%%EOF\n");
    const auto file = MakeFile(pdf, kPdf, "2x1");
    CRasterConvertor converter(ConversionOptions::Alone(300));
    int black = 0, grey = 0;
    EXPECT_EQ(converter.RipToColorRaster(pdf, *file, 24, [&](DeviceBitmap& band, int, int) -> Status {
        for (int y = 0; y < band.Height(); ++y)
            for (int x = 0; x < band.Width(); ++x) {
                const ColorRef colour = band.ColorOf(band.GetPixelValue(x, y));
                black += colour == kBlack, grey += colour != kBlack && colour != kWhite;
            }
        return {};
    }), 0) << converter.m_strError;
    // From 10 to 130 points are 120 points, or 500 columns at 300 dpi, with at least one black
    // pixel in each.
    EXPECT_GE(black, 500);
    EXPECT_EQ(grey, 0);
}

// Dots and colours are asked for by different methods, but placement and crop have to come out the
// same to a pixel. The converter for colours is used for both depths.
TEST_F(RasterConvertor, DrawingsLieTheSameInDotsAndColours) {
    const std::string plot = SavePlot();
    const auto file = MakeFile(plot, kPlot, "4x6");
    file->record->placement = 4;
    file->record->cropOptions = 2;  // without its left half
    file->record->cropWidth = 2, file->record->cropHeight = 6;
    CRasterConvertor dots(ConversionOptions::Alone(300)), colours(ConversionOptions::Alone(300));
    const IntRect ink = Convert(plot, *file, std::move(dots)).Ink();
    // The area taken out ends at 2 inches, which is 600 at 300 dpi.
    EXPECT_NEAR(ink.left, 600, 1);
    for (const int depth : {8, 24}) {
        IntRect box{9999, 9999, 0, 0};
        int row = 0;
        EXPECT_EQ(colours.RipToColorRaster(plot, *file, depth, [&](DeviceBitmap& band, int, int) -> Status {
            for (int y = 0; y < band.Height(); ++y, ++row)
                for (int x = 0; x < band.Width(); ++x)
                    if (band.ColorOf(band.GetPixelValue(x, y)) != kWhite)
                        box = {std::min(box.left, x), std::min(box.top, row), std::max(box.right, x + 1), row + 1};
            return {};
        }), 0) << colours.m_strError;
        EXPECT_NEAR(box.left, ink.left, 1);
        EXPECT_NEAR(box.top, ink.top, 1);
        EXPECT_NEAR(box.right, ink.right, 1);
        EXPECT_NEAR(box.bottom, ink.bottom, 1);
    }
}

/// Slanted hairlines, a shading and letters on a page of 4 x 3 inches.
const char kColourPage[] =
    "q 1 0 0 rg 20 20 100 60 re f Q 0 0 1 RG 0.2 w 5 5 m 280 210 l S 0 .6 0 RG 3 w 10 200 m 280 30 l S "
    "q 150 100 100 100 re W n /Sh sh Q BT /F 30 Tf 30 120 Td (Colour) Tj ET";

// Puts all rows into one string, row y beginning at y times RowBytes, so that two files can be
// compared byte by byte.
std::string PixelsOf(const std::string& path) {
    const auto picture = PictureReader::Open(path);
    if (!picture) return picture.Failure().text;
    const size_t rowBytes = picture.Value()->RowBytes();
    std::string pixels(rowBytes * picture.Value()->Info().height, '\0');
    for (size_t at = 0; at < pixels.size(); at += rowBytes)
        EXPECT_TRUE(picture.Value()->ReadRow({reinterpret_cast<uint8_t*>(&pixels[at]), rowBytes}));
    return pixels;
}

// A sheet may be drawn in 1, 3 or 14 bands, and where they join must not show. The single band
// comes first and is the measure for the others.
TEST_F(RasterConvertor, ColourFilesAreTheSameInAnyBands) {
    const std::string pdf = Save(
        "colours.pdf",
        "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n"
        "2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj\n3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 288 216]/Contents 4 0 R"
        "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>/Shading<</Sh<</ShadingType 2/ColorSpace/DeviceRGB"
        "/Coords[150 100 250 200]/Function<</FunctionType 2/Domain[0 1]/C0[1 1 0]/C1[0 0 1]/N 1>>>>>>>>>>endobj\n"
        "4 0 obj<</Length " +
            std::to_string(strlen(kColourPage)) + ">>stream\n" + kColourPage +
            "\nendstream endobj\ntrailer<</Size 5/Root 1 0 R>>\n%%EOF\n");
    // The profiles are those that Ghostscript installs, so the test needs its folder on the
    // machine.
    const std::string plot = SavePlot(), profiles = "/usr/share/color/icc/ghostscript/";
    auto settings = std::make_unique<_tagJobSettings>();
    WriteField(settings->colorSet, Path("job.clrset"));
    for (const auto& [path, type] : {std::pair{pdf, kPdf}, {plot, kPlot}}) {
        const auto file = MakeFile(path, type, "4x3");
        // The colour settings are saved under the same id below; it ties them to this record.
        WriteField(file->record->fileId, "FILE1");
        _tagColorPrintSettings colours;
        colours.adjustments.hue = 20;
        colours.inputProfile = profiles + "srgb.icc", colours.outputProfile = profiles + "default_cmyk.icc";
        ASSERT_TRUE(CColorPrintOptions::Save(Path("job.clrset"), "FILE1", colours));
        for (const int depth : {24, 8}) {
            std::string first;
            for (const int bands : {1, 3, 14}) {
                SCOPED_TRACE(testing::Message() << path << ", " << depth << " bits in " << bands << " bands");
                CRasterConvertor converter(ConversionOptions::Alone(200));
                converter.options.job = settings.get();
                converter.options.bands = bands;
                const auto writer =
                    CreateColorSheetWriter(depth == 24 ? ColorFormat::TiffRgb : ColorFormat::TiffGray8, {});
                ASSERT_EQ(converter.RipToColorRaster(path, Path("out.tif"), *file, depth, *writer), 0)
                    << converter.m_strError;
                EXPECT_EQ(converter.m_strNotice, "");
                const std::string made = PixelsOf(Path("out.tif"));
                if (first.empty()) first = made;
                ASSERT_EQ(made.size(), first.size());
                int difference = 0;
                // A char can be signed, and without the casts 0xFF and 0x00 would differ by 1 and
                // not by 255.
                for (size_t i = 0; i < made.size(); ++i)
                    difference = std::max(difference, std::abs(uint8_t(made[i]) - uint8_t(first[i])));
                // Drawings have to match exactly; bytes of PDF pages may differ by up to 5 of 255.
                EXPECT_LE(difference, type == kPdf ? 5 : 0) << "shadings are rounded from where they begin";
            }
        }
    }
}

}  // namespace
