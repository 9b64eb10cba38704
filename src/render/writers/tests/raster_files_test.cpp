/*
 * Sends small one-bit sheets through the TIFF, RTL, CALS and PDF writers and through printing, and
 * compares what comes back with the sheet's own dots. MakeSheet supplies the pattern, and the
 * RowsOf functions turn a sheet or a picture file into packed rows that compare as strings. Tests
 * with files use the RasterFiles fixture, which gives each its own temporary folder.
 */
#include "render/writers/raster_files.h"

#include <gtest/gtest.h>
#include <tiffio.h>

#include <filesystem>

#include <QTemporaryDir>

#include "drawing/engine/age_blit.h"
#include "kits/pdf.h"
#include "kits/pictures.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "readers/raster/fax_rows.h"
#include "render/writers/band_printing.h"
#include "render/writers/tests/plain_tiff.h"

namespace {

// Only the dots for which `black` holds are set; the others stay as Create leaves them.
BitmapPtr MakeBitmap(int width, int height, const std::function<bool(int x, int y)>& black) {
    const BitmapPtr bitmap = DeviceBitmap::Create({.width = width, .height = height, .bitsPerPixel = 1}).Value();
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            if (black(x, y)) bitmap->SetPixelValue(x, y, 1);
    return bitmap;
}

/// A sheet with a slanted pattern in it.
BandImage MakeSheet(int width, int height) {
    BandImage sheet{.imageRect = {.bottom = height, .right = width}, .pageRect = {.bottom = height, .right = width}};
    sheet.layers = {BandLayer::White(sheet.imageRect),
                    BandLayer::Picture(MakeBitmap(width, height, [](int x, int y) { return (x + 3 * y) % 50 < 5; }), 0,
                                       0, kRopSrcCopy)};
    return sheet;
}

std::string RowsOf(const BandImage& sheet) {
    // Rows are packed to whole bytes without further padding, as the overload for files expects of
    // its reader: 333 dots take 42 bytes.
    std::string rows((static_cast<size_t>(sheet.Width()) + 7) / 8 * static_cast<size_t>(sheet.Height()), '\0');
    ComposeRows(sheet, 0, sheet.Height(), std::span(reinterpret_cast<uint8_t*>(rows.data()), rows.size()));
    return rows;
}
std::string RowsOf(const std::string& path, int page = 0) {
    auto picture = PictureReader::Open(path, page);
    // A failure comes back as its text in place of the rows, so the comparison in the test fails
    // instead of reading a missing picture.
    if (!picture) return picture.Failure().text;
    const size_t rowBytes = picture.Value()->RowBytes();
    std::string rows(rowBytes * picture.Value()->Info().height, '\0');
    for (size_t at = 0; at < rows.size(); at += rowBytes)
        if (const Status read =
                picture.Value()->ReadRow(std::span(reinterpret_cast<uint8_t*>(rows.data()) + at, rowBytes));
            !read)
            return read.Failure().text;
    return rows;
}

class RasterFiles : public testing::Test {
protected:
    std::string Path(const char* name) const { return JoinPath({m_folder.path().toStdString(), name}); }
    QTemporaryDir m_folder;
};

TEST(BandComposition, LaterLayersHideOrAdd) {
    const auto rowOf = [](uint32_t operation, bool invert) {
        // The page ends at 14, two dots before the image. The right picture has its black at 4, 6,
        // 8, 10, 12 and 14, and the last of these is cut off: the second byte is 0xA8 and not
        // 0xAA.
        BandImage sheet{
            .imageRect = {.bottom = 1, .right = 16}, .pageRect = {.bottom = 1, .right = 14}, .invert = invert};
        const BitmapPtr left = MakeBitmap(8, 1, [](int, int) { return true; });
        const BitmapPtr right = MakeBitmap(12, 1, [](int x, int) { return x % 2 == 0; });
        sheet.layers = {BandLayer::White(sheet.imageRect), BandLayer::Picture(left, 0, 0, kRopSrcCopy),
                        BandLayer::Picture(right, 4, 0, operation)};
        ComposeVisibleRegions(sheet);
        return RowsOf(sheet);
    };
    EXPECT_EQ(rowOf(kRopSrcCopy, false), "\xFA\xA8") << "the right picture's white covers the left one";
    EXPECT_EQ(rowOf(kRopSrcPaint, false), "\xFF\xA8") << "its white leaves the left one";
    // Inversion also reaches the two dots behind the page, so 0xA8 becomes 0x57. The length is
    // given because the string starts with a zero byte.
    EXPECT_EQ(rowOf(kRopSrcPaint, true), std::string("\x00\x57", 2));
}

TEST_F(RasterFiles, TiffPagesFollowOneAnother) {
    const std::string path = Path("pages.tif");
    // With 16 rows to a strip, 149 rows make nine full strips and one of five rows, the ten that
    // are counted below.
    BandImage first = MakeSheet(333, 16 * 9 + 5), second = MakeSheet(90, 40);
    ASSERT_TRUE(WriteTiffG4(first, path, 16, 1));
    ASSERT_TRUE(WriteTiffG4(second, path, 16, 2));
    EXPECT_TRUE(RowsOf(path, 0) == RowsOf(first));
    EXPECT_TRUE(RowsOf(path, 1) == RowsOf(second));

    TIFF* const tiff = TIFFOpen(path.c_str(), "r");
    ASSERT_NE(tiff, nullptr);
    EXPECT_EQ(TIFFNumberOfStrips(tiff), 10u);
    // libtiff answers for the current directory, so the strips of the first page are counted
    // before this moves on to the second.
    ASSERT_TRUE(TIFFSetDirectory(tiff, 1));
    uint32_t kind = 0;
    uint16_t page = 0, pages = 0;
    const char* name = "";
    float dpi = 0;
    TIFFGetField(tiff, TIFFTAG_SUBFILETYPE, &kind);
    TIFFGetField(tiff, TIFFTAG_PAGENUMBER, &page, &pages);
    TIFFGetField(tiff, TIFFTAG_PAGENAME, &name);
    TIFFGetField(tiff, TIFFTAG_YRESOLUTION, &dpi);
    EXPECT_EQ(kind, 2u);
    EXPECT_EQ(page, 2);
    EXPECT_EQ(pages, 2);
    EXPECT_STREQ(name, "Page 2");
    // MakeSheet sets no resolution, so this is the default of BandImage.
    EXPECT_EQ(dpi, 400);
    TIFFClose(tiff);
}

/// The rows of a file that holds nothing but whole commands, or where it doesn't. Strips are coded by Group 4 behind
/// their width.
std::string RowsOfRtl(const std::string& rtl) {
    std::string rows;
    uint32_t width = 0, height = 0;
    // Reading starts behind the switch from HP-GL/2 to RTL; what comes before is checked by the
    // test itself.
    size_t at = rtl.find("\x1B%0A") + 4;
    while (at < rtl.size()) {
        // Dots between commands are filling and are stepped over.
        if (rtl[at] == '.') {
            ++at;
            continue;
        }
        if (rtl.compare(at, 2, "\x1B*") != 0) return "no command at " + std::to_string(at);
        const char group = rtl[at + 2];
        char letter = 0;
        uint32_t number = 0;
        // One command can hold several numbers, each ended by a small letter, and a capital ends
        // the whole. "*r4000s16t1A" would set the width to 4000 and the height to 16. The loop
        // stops one place behind the capital, where the data of a W command begins.
        for (at += 3; at < rtl.size() && !(letter >= 'A' && letter <= 'Z'); ++at) {
            letter = rtl[at];
            if (letter >= '0' && letter <= '9') {
                number = number * 10 + static_cast<uint32_t>(letter - '0');
                continue;
            }
            if (group == 'r' && letter == 's') width = number;
            if (group == 'r' && letter == 't') height = number;
            // The number before W is kept, as it counts the bytes of data that follow.
            if (letter != 'W') number = 0;
        }
        if (letter != 'W') continue;
        if (group == 'b') {
            const size_t rowBytes = (width + 7) / 8;
            std::string strip(rowBytes * height, '\0');
            const RasterRows target{.bits = reinterpret_cast<uint8_t*>(strip.data()),
                                    .stride = rowBytes,
                                    .height = height,
                                    .planeBytes = rowBytes};
            const std::span data(reinterpret_cast<const uint8_t*>(rtl.data()) + at, number);
            // Only the rows that were really decoded are added, so a strip that holds fewer than
            // `height` rows doesn't add white ones.
            rows += strip.substr(0, rowBytes * DecodeFaxG4Rows(data, target).rows);
        }
        // Data of other groups is skipped by its length too, so its bytes are never taken for
        // commands.
        at += number;
    }
    return rows;
}

TEST_F(RasterFiles, RtlHoldsTheSheet) {
    struct Case { int width, height, dpi; const char* start; };
    // Sizes are in units of 1/1016 inch with 100 added: 4000 dots at 400 dpi are 10 inches, 10160
    // units, written as 10260. The longer side stands second for wide sheets and first for the
    // tall one, and the rotation changes with it.
    for (const Case& c : {Case{4000, 2000, 400, "\x1B%0BBP5,1;INPS5180,10260RO180PU;PA0,0;\x1B%0A\x1B*t400R"},
                          {2000, 4000, 400, "\x1B%0BBP5,1;INPS10260,5180RO90PU;PA0,0;\x1B%0A\x1B*t400R"},
                          {3000, 1200, 600, "\x1B%0BBP5,1;INPS2132,5180RO180PU;PA0,0;\x1B%0A\x1B*t600R"}}) {
        BandImage sheet = MakeSheet(c.width, c.height);
        sheet.resolution = c.dpi;
        ASSERT_TRUE(WriteRtlBand(sheet, Path("sheet.rtl"), 16));
        const std::string rtl = ReadWholeFile(Path("sheet.rtl")).Value();
        EXPECT_TRUE(rtl.starts_with(c.start)) << c.width;
        const std::string rows = RowsOfRtl(rtl), wanted = RowsOf(sheet);
        // If RowsOfRtl gave up, the start of `rows` is its message, which is printed here.
        EXPECT_EQ(rows.size(), wanted.size()) << rows.substr(0, 40);
        EXPECT_TRUE(rows == wanted) << c.width;
    }
}

TEST_F(RasterFiles, CalsReadsTheSame) {
    // A width of 1001 leaves seven unused bits at the end of each row.
    BandImage sheet = MakeSheet(1001, 300);
    ASSERT_TRUE(WriteCalsType1(sheet, Path("sheet.cal")));
    // The header consists of records of 128 bytes. This is the ninth, with 22 characters of text
    // and 106 spaces.
    EXPECT_EQ(ReadWholeFile(Path("sheet.cal")).Value().substr(8 * 128, 128),
              "rpelcnt: 001001,000300" + std::string(106, ' '));
    EXPECT_TRUE(RowsOf(Path("sheet.cal")) == RowsOf(sheet));
}

TEST_F(RasterFiles, PdfPagesHaveTheSheetsSizeAndPicture) {
    BandImage sheet = MakeSheet(800, 400);
    ASSERT_TRUE(WriteTiffG4(sheet, Path("sheet.tif"), 16, 1));
    // Page 2 goes into the same TIFF, so the PDF made from it must have two pages.
    ASSERT_TRUE(WriteTiffG4(sheet, Path("sheet.tif"), 16, 2));
    ASSERT_TRUE(WrapTiffAsPdf(Path("sheet.tif"), Path("pages.pdf")));
    ASSERT_TRUE(WritePdfPage(sheet, Path("sheet.pdf")));
    for (const char* name : {"pages.pdf", "sheet.pdf"}) {
        SCOPED_TRACE(name);
        const auto pdf = PdfDocument::Open(Path(name));
        ASSERT_TRUE(pdf) << pdf.Failure().text;
        EXPECT_EQ(pdf.Value()->PageCount(), name == std::string("pages.pdf") ? 2 : 1);
        // 800 dots at the default 400 dpi are 2 inches.
        EXPECT_NEAR(pdf.Value()->Page(0).Value().width, 2, 1e-4);
        // Drawn at 400 dpi without smoothing, each dot of the sheet is one pixel, so the pattern
        // can be checked dot by dot.
        const QImage page = pdf.Value()->Render(0, 400, 0, 0, 800, 400, {.gray = true, .smooth = false}).Value();
        int wrong = 0;
        for (int y = 0; y < 400; ++y)
            for (int x = 0; x < 800; ++x) wrong += (page.constScanLine(y)[x] < 128) != ((x + 3 * y) % 50 < 5);
        EXPECT_EQ(wrong, 0);
    }
}

TEST_F(RasterFiles, PdfPagesKeepUnequalDotsAndGreatLengths) {
    struct Case {
        uint32_t height, xDpi, yDpi;
        double width, length;
    };
    // Width and length are dots divided by dpi: 50 rows at 100 dpi are half an inch, 2500 at 10
    // dpi are 250 inches. The latter is 18000 points, more than the 14400 units usual as a limit
    // for a PDF page.
    for (const Case& c : {Case{50, 16, 100, 1, 0.5}, {2500, 16, 10, 1, 250}}) {
        ASSERT_TRUE(SaveWholeFile(Path("scan.tif"),
                                  PlainTiff(16, c.height, c.xDpi, c.yDpi, 1, std::string(2 * size_t{c.height}, '\0'))));
        ASSERT_TRUE(WrapTiffAsPdf(Path("scan.tif"), Path("scan.pdf")));
        const auto pdf = PdfDocument::Open(Path("scan.pdf"));
        ASSERT_TRUE(pdf);
        EXPECT_NEAR(pdf.Value()->Page(0).Value().width, c.width, 0.01);
        EXPECT_NEAR(pdf.Value()->Page(0).Value().height, c.length, 0.01);
    }
}

TEST_F(RasterFiles, FailuresKeepWhatWasThere) {
    BandImage sheet = MakeSheet(100, 100);
    ASSERT_TRUE(SaveWholeFile(Path("text.tif"), "no picture"));
    EXPECT_FALSE(WriteTiffG4(sheet, Path("text.tif"), 16, 2)) << "a page can't be added to this";
    EXPECT_EQ(ReadWholeFile(Path("text.tif")).Value(), "no picture");
    EXPECT_FALSE(WrapTiffAsPdf(Path("text.tif"), Path("new.pdf")));
    std::filesystem::create_directories(Path("folder/full"));  // the last step fails: nothing can take its place
    // WriteRtlBand takes a third argument, so it is wrapped to fit the list of writers.
    const auto writeRtl = [](BandImage& image, const std::string& path) { return WriteRtlBand(image, path, 16); };
    for (const std::function<Status(BandImage&, const std::string&)>& write :
         {std::function<Status(BandImage&, const std::string&)>(WriteCalsType1), {WritePdfPage}, {writeRtl}})
        for (const char* place : {"missing/sheet", "folder"}) EXPECT_FALSE(write(sheet, Path(place))) << place;
    // Only "text.tif" and "folder" may be left: neither "new.pdf" nor a temporary file of any
    // writer.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(m_folder.path().toStdString()), {}), 2)
        << "nothing half-written";
}

TEST(BandPrinting, SheetsLieInTheMiddleFromTheTop) {
    BandImage sheet{.imageRect = {.bottom = 1000, .right = 500}, .pageRect = {.bottom = 1000, .right = 500}};
    sheet.layers = {BandLayer::Picture(MakeBitmap(500, 1000, [](int, int) { return true; }), 0, 0, kRopSrcCopy)};
    struct Case { const char* name; int width, height, dpi; IntRect black; };
    // The sheet keeps its shape. At half the size it is 250 wide on a page of 400, which leaves 75
    // on each side. In the last case 120 inches at 5 dpi allow 600 rows, so the width is 300 and
    // the margins are 350.
    for (const Case& c : {Case{"half the size", 400, 500, 100, {75, 0, 325, 500}},
                          {"twice the size", 1000, 2400, 100, {0, 0, 1000, 2000}},
                          {"no longer than 120 inches", 1000, 2000, 5, {350, 0, 650, 600}}}) {
        SCOPED_TRACE(c.name);
        DeviceContext page =
            std::move(CreateBitmapContext({.width = c.width, .height = c.height, .bitsPerPixel = 1}).Value());
        // The bitmap stands for a printer's page, so it is told the size and resolution that a
        // printer would report.
        page.SetDeviceCaps({c.width, c.height, c.width, c.height, 0, 0, c.dpi, c.dpi});
        ASSERT_TRUE(PrintBandToDC(sheet, page));
        int wrong = 0;
        for (int y = 0; y < c.height; ++y)
            for (int x = 0; x < c.width; ++x) {
                const bool inside = x >= c.black.left && x < c.black.right && y >= c.black.top && y < c.black.bottom;
                // Counts both black outside the rectangle and white inside it, and reports one
                // total instead of a failure for each dot.
                wrong += (page.GetCurrentBitmap()->GetPixelValue(x, y) == 1) != inside;
            }
        EXPECT_EQ(wrong, 0);
    }
}

}  // namespace
