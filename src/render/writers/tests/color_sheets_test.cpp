/*
 * Checks the colour sheet writers by writing a computed picture and reading it back with libtiff
 * and the program's PDF, picture and plot readers. ColourAt and GreyAt supply both the pixels that
 * are written and those that are expected. AddSheet takes a writer through StartSheet, the bands
 * and EndSheet; jobs for devices also need EndDeviceRasterJob before their file is there. Further
 * tests cover how the settings choose the colour spaces and how they are stored.
 */
#include "render/writers/color_sheets.h"

#include <gtest/gtest.h>
#include <tiffio.h>

#include <QTemporaryDir>

#include "kits/pdf.h"
#include "kits/pictures.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "readers/hpgl/hpgl2_reader.h"
#include "render/writers/tests/drawn_sheet.h"
#include "testing/compare_pictures.h"

namespace {

// The width is no multiple of four, so rows need filling in some formats. Both sides stay small
// enough for ColourAt to use x, and y down to row 200, as colour values without overflow.
constexpr int kWidth = 202, kHeight = 301, kDpi = 100;

/// A sheet with colours that run across it and a flat part.
QRgb ColourAt(int x, int y) { return y > 200 ? qRgb(20, 200, 90) : qRgb(x, y, (3 * x + y) % 256); }
// Runs from 0 in the first column to 255 in the last, with column 100 at 126. Below row 200 it is
// a flat 128.
int GreyAt(int x, int y) { return y > 200 ? 128 : x * 255 / (kWidth - 1); }

// GoogleTest makes a new fixture for each test, so every test has an empty folder, which is
// removed afterwards.
class ColorSheets : public testing::Test {
protected:
    std::string Path(const std::string& name) const { return JoinPath({m_folder.path().toStdString(), name}); }

    /// In bands of that height.
    static Status AddSheet(ColorSheetWriter& writer, const ColorSheet& sheet, int bitsPerPixel, int rows) {
        if (const Status started = writer.StartSheet(sheet); !started) return started;
        for (int top = 0; top < kHeight; top += rows) {
            // The last band takes the rows that are left: bands of 100 end with a single row,
            // bands of 64 with 45.
            const int height = std::min(rows, kHeight - top);
            const BitmapPtr band =
                DeviceBitmap::Create({.width = kWidth, .height = height, .bitsPerPixel = bitsPerPixel}).Value();
            // Whitens the bytes that pad the rows as well, which the loops below don't reach.
            std::fill_n(band->Bits(), band->ByteCount(), uint8_t{255});
            for (int y = 0; y < height; ++y)
                for (int x = 0; x < kWidth; ++x) {
                    // Colours follow the position on the sheet and not in the band, so every band
                    // height must give the same picture.
                    const QRgb colour = ColourAt(x, top + y);
                    if (bitsPerPixel == 8) band->Row(y)[x] = static_cast<uint8_t>(GreyAt(x, top + y));
                    else band->SetPixelValue(x, y, band->PixelOf(Rgb(qRed(colour), qGreen(colour), qBlue(colour))));
                }
            if (const Status written = writer.WriteBand(*band); !written) return written;
        }
        return writer.EndSheet();
    }
    // The name depends on the band height alone. Another format with the same height replaces the
    // file, so callers read each result before they write the next.
    std::string Write(ColorFormat format, const _tagColorPrintSettings& settings, int rows) const {
        const std::string path = Path("sheet" + std::to_string(rows));
        const auto writer = CreateColorSheetWriter(format, {});
        // Both grey formats take bands of 8 bits; the reduction to 2 bits is the writer's work.
        const bool grey = format == ColorFormat::TiffGray8 || format == ColorFormat::TiffGray2;
        const Status done = AddSheet(*writer, {path, {kWidth, kHeight}, kDpi, settings}, grey ? 8 : 24, rows);
        EXPECT_TRUE(done) << done.Failure().text;
        return path;
    }
    QTemporaryDir m_folder;
};

// Gives a null image if the file can't be opened. WrongColours then counts every pixel as wrong,
// so a failed read can't pass for a match.
QImage ReadTiff(const std::string& path) {
    TIFF* const file = TIFFOpen(path.c_str(), "r");
    if (!file) return {};
    uint32_t width = 0, height = 0;
    TIFFGetField(file, TIFFTAG_IMAGEWIDTH, &width);
    TIFFGetField(file, TIFFTAG_IMAGELENGTH, &height);
    QImage image(static_cast<int>(width), static_cast<int>(height), QImage::Format_RGBA8888);
    // The orientation is asked for because libtiff's plain call puts the first row at the bottom,
    // while QImage begins at the top.
    TIFFReadRGBAImageOriented(file, width, height, reinterpret_cast<uint32_t*>(image.bits()), ORIENTATION_TOPLEFT, 1);
    TIFFClose(file);
    return image;
}

int WrongColours(const QImage& image) {
    int wrong = 0;
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < kWidth; ++x)
            wrong += !image.valid(x, y) || (image.pixel(x, y) | 0xFF000000) != ColourAt(x, y);
    return wrong;
}

TEST_F(ColorSheets, FilesShowTheSheetWhateverItsBands) {
    // One band for the whole sheet, two heights that leave a shorter last band, and 7, which
    // divides 301 evenly into 43 bands.
    for (const int rows : {kHeight, 100, 64, 7}) {
        SCOPED_TRACE(rows);
        EXPECT_EQ(WrongColours(ReadTiff(Write(ColorFormat::TiffRgb, {}, rows))), 0);

        const auto pdf = PdfDocument::Open(Write(ColorFormat::Pdf, {}, rows));
        ASSERT_TRUE(pdf) << pdf.Failure().text;
        const auto page = pdf.Value()->Render(0, kDpi, 0, 0, kWidth, kHeight);
        ASSERT_TRUE(page) << page.Failure().text;
        EXPECT_EQ(WrongColours(page.Value()), 0);

        const QImage greys = ReadTiff(Write(ColorFormat::TiffGray8, {}, rows));
        ASSERT_EQ(greys.size(), QSize(204, kHeight)) << "rows of whole groups of four pixels";
        // One row of the gradient is enough to show a shift or a wrong scale; the two columns that
        // fill the row have to be white.
        for (int x = 0; x < 204; ++x) EXPECT_EQ(qRed(greys.pixel(x, 9)), x < kWidth ? GreyAt(x, 9) : 255);
    }
}

// Two bits can't hold a grey of 128, so the writer has to mix steps, and the mixture mustn't
// depend on the bands.
TEST_F(ColorSheets, FourStepsOfGreyKeepTheTones) {
    QImage first;
    for (const int rows : {kHeight, 100, 7}) {
        const std::string path = Write(ColorFormat::TiffGray2, {}, rows);
        const auto picture = PictureReader::Open(path);
        ASSERT_TRUE(picture) << picture.Failure().text;
        EXPECT_EQ(picture.Value()->Info().storedBitsPerPixel, 2);
        QImage image(204, kHeight, QImage::Format_Grayscale8);
        for (int y = 0; y < kHeight; ++y)
            ASSERT_TRUE(picture.Value()->ReadRow({image.scanLine(y), 204}));
        EXPECT_EQ(image.scanLine(9)[203], 255) << "what fills the rows is white";
        int64_t sum = 0;
        // Stays inside the flat part, which begins at row 201, and averages 80 x 200 pixels.
        for (int y = 220; y < 300; ++y)
            for (int x = 0; x < 200; ++x) sum += image.scanLine(y)[x];
        // Even steps lie at 0, 85, 170 and 255. Rounding every pixel to one of them would give 85
        // or 170, both outside 88 to 168, so only a mixture passes.
        EXPECT_NEAR(static_cast<double>(sum) / (80 * 200), 128, 40);
        // The first pass, with a single band, sets the reference. The others must equal it pixel
        // by pixel, so a mixture that restarts at each band would fail.
        if (first.isNull()) first = image;
        EXPECT_TRUE(image == first) << rows;
    }
}

// Needs the two ICC profiles in this folder on the machine that runs the test.
TEST_F(ColorSheets, SettingsChangeTheColoursAndProfilesGoAlong) {
    const std::string folder = "/usr/share/color/icc/ghostscript/";
    _tagColorPrintSettings settings;
    settings.inputProfile = folder + "srgb.icc";
    settings.outputProfile = folder + "rommrgb.icc";
    settings.inType = settings.outType = kColorProfile;
    const std::string path = Write(ColorFormat::TiffRgb, settings, 100);
    TIFF* const file = TIFFOpen(path.c_str(), "r");
    ASSERT_TRUE(file);
    uint32_t size = 0;
    void* profile = nullptr;
    ASSERT_EQ(TIFFGetField(file, TIFFTAG_ICCPROFILE, &size, &profile), 1);
    // The file has to carry the output profile byte for byte, since its pixels are already
    // converted to that space.
    EXPECT_EQ(std::string(static_cast<const char*>(profile), size), ReadWholeFile(settings.outputProfile).Value());
    TIFFClose(file);
    // Shows only that the conversion took place: more than 30,401 of the 60,802 pixels must differ
    // from the drawn ones.
    EXPECT_GT(WrongColours(ReadTiff(path)), kWidth * kHeight / 2);

    // A profile that can't be loaded doesn't stop the sheet. It comes out with its colours
    // unchanged, and the notice names the profile.
    settings.outputProfile = Path("missing.icc");
    const auto writer = CreateColorSheetWriter(ColorFormat::TiffRgb, {});
    ASSERT_TRUE(AddSheet(*writer, {Path("plain"), {kWidth, kHeight}, kDpi, settings}, 24, 100));
    EXPECT_NE(writer->Notice().find("missing.icc"), std::string::npos);
    EXPECT_EQ(WrongColours(ReadTiff(Path("plain"))), 0);
}

TEST(ColorSides, TypesAndProfilesSayWhatIsConverted) {
    using enum ColourSpace::Kind;
    // The profiles are mere names here: the test concerns the choice of the two sides, not the
    // conversion.
    const ColourSpace srgb{Srgb}, adobe{AdobeRgb}, a{Profile, "a"}, b{Profile, "b"};
    struct Case {
        int inType;
        const char* inputProfile;
        int outType;
        const char* outputProfile;
        std::optional<ColorSides> wanted;
    };
    // An empty last entry means that the settings must be refused: a profile type without a
    // profile name, or CMYK output. With sRGB on both sides a lone output profile is ignored,
    // while two profile names win over the types.
    for (const Case& c : {Case{kColorSrgb, "", kColorSrgb, "", {{srgb, srgb}}},
                          {kColorSrgb, "", kColorProfile, "b", {{srgb, b}}},
                          {kColorSrgb, "", kColorSrgb, "b", {{srgb, srgb}}},
                          {kColorAdobeRgb, "", kColorSrgb, "", {{adobe, srgb}}},
                          {kColorAdobeRgb, "a", kColorAdobeRgb, "", {{adobe, adobe}}},
                          {kColorProfile, "a", kColorSrgb, "", {{a, srgb}}},
                          {kColorSrgb, "a", kColorSrgb, "b", {{a, b}}},  // of earlier versions
                          {kColorProfile, "a", kColorProfile, "b", {{a, b}}},
                          {kColorProfile, "", kColorSrgb, "", {}},
                          {kColorSrgb, "", kColorCmyk, "", {}}}) {
        SCOPED_TRACE(testing::Message() << c.inType << c.inputProfile << c.outType << c.outputProfile);
        _tagColorPrintSettings settings;
        settings.inType = c.inType, settings.outType = c.outType;
        settings.inputProfile = c.inputProfile, settings.outputProfile = c.outputProfile;
        // The settings pass through their stored form first, so a field lost in writing or reading
        // would show up as a wrong pair.
        IniText stored;
        CColorPrintOptions::Write(stored, "FILE", settings);
        const auto sides = SidesOf(CColorPrintOptions::Read(stored, "FILE"));
        ASSERT_EQ(bool(sides), c.wanted.has_value());
        // The value is read only on success; the line before has already compared success with
        // what was wanted.
        EXPECT_TRUE(!sides || sides.Value() == *c.wanted);
    }
}

TEST_F(ColorSheets, UnfinishedSheetsLeaveWhatWasThere) {
    for (const ColorFormat format :
         {ColorFormat::TiffRgb, ColorFormat::Pdf, ColorFormat::Rtl, ColorFormat::DesignJet}) {
        ASSERT_TRUE(SaveWholeFile(Path("old"), "old"));
        const auto writer = CreateColorSheetWriter(format, {});
        // The sheet is started but never ended, and the writer goes out of scope at the end of the
        // pass.
        const Status started = writer->StartSheet({Path("old"), {kWidth, kHeight}});
        ASSERT_TRUE(started) << started.Failure().text;
        // A folder that doesn't exist has to be reported when the sheet starts, before any band is
        // made.
        EXPECT_FALSE(CreateColorSheetWriter(format, {})->StartSheet({Path("no folder/new"), {kWidth, kHeight}}));
    }
    EXPECT_EQ(ReadWholeFile(Path("old")).Value(), "old");
}

/// The plot's sheet in its place and size: RasterOf has twice the resolution.
void ExpectSheetIn(const std::string& path, int pages) {
    CHPGL2 plot;
    loadParamBlk_t load;
    ASSERT_TRUE(plot.LoadFile(path, load)) << plot.Failure();
    EXPECT_EQ(load.pages, pages);
    QImage wanted(kWidth, kHeight, QImage::Format_RGB32);
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < kWidth; ++x) wanted.setPixel(x, y, ColourAt(x, y));
    const QImage found = RasterOf(plot);
    // The wanted picture is doubled to match the resolution of RasterOf.
    EXPECT_LT(StrangePixels(wanted.scaled(2 * kWidth, 2 * kHeight), found), 0.01);
    // Four pixels beyond the right edge, and below the bottom edge in the next line, the paper
    // must be white, which catches a sheet that is plotted too large.
    EXPECT_EQ(found.pixel(2 * kWidth + 4, 100), qRgb(255, 255, 255));
    EXPECT_EQ(found.pixel(100, 2 * kHeight + 4), qRgb(255, 255, 255));
}

TEST_F(ColorSheets, PlotsShowTheSheetInItsSize) {
    ExpectSheetIn(Write(ColorFormat::Rtl, {}, kHeight), 1);
    // Bands of 70 rows end with one of 21; the plot must still show a single page with the whole
    // sheet.
    ExpectSheetIn(Write(ColorFormat::Rtl, {}, 70), 1);
}

/// RTL can't count the size of such sheets.
TEST_F(ColorSheets, VeryLongSheetsComeWhole) {
    // 65,535 decipoints reach about 91 inches. At 3 dpi only the length goes beyond that; at 2 dpi
    // the width does too, so the sheet must be divided in both directions.
    for (const ColorFormat format : {ColorFormat::Rtl, ColorFormat::DesignJet})
        for (const int dpi : {3, 2}) {  // 67 x 100 and 101 x 150 inches
            SCOPED_TRACE(dpi);
            const auto writer = CreateColorSheetWriter(format, {});
            ASSERT_TRUE(AddSheet(*writer, {Path("long"), {kWidth, kHeight}, dpi}, 24, 100));
            ASSERT_TRUE(writer->EndDeviceRasterJob());
            CHPGL2 plot;
            loadParamBlk_t load;
            ASSERT_TRUE(plot.LoadFile(Path("long"), load)) << plot.Failure();
            // No deviation is allowed, so a seam, a gap or a shifted piece between rasters would
            // fail.
            EXPECT_EQ(WrongColours(WholeSheetOf(plot, kWidth, kHeight, dpi)), 0);
        }
}

TEST_F(ColorSheets, DesignJetJobsHoldAllSheetsInTheirFirstFile) {
    // Quotes and an ampersand in the job name check that it can't break the text of the job around
    // it.
    const auto writer = CreateColorSheetWriter(ColorFormat::DesignJet, {.name = "Plan \"1\" & more"});
    for (const char* const name : {"1.prn", "2.prn", "3.prn"}) {
        const Status added = AddSheet(*writer, {Path(name), {kWidth, kHeight}, kDpi}, 24, 100);
        ASSERT_TRUE(added) << added.Failure().text;
    }
    // Three sheets have been ended, yet the first file appears only when the job ends.
    EXPECT_FALSE(FileExists(Path("1.prn")));
    // The second call finds the job already ended and has to succeed as well.
    for (int i = 0; i < 2; ++i) ASSERT_TRUE(writer->EndDeviceRasterJob());
    EXPECT_FALSE(FileExists(Path("2.prn")));
    // The file counts three pages, and the other names given to StartSheet serve for none of their
    // own.
    ExpectSheetIn(Path("1.prn"), 3);
}

// Compares the whole output of a job of two sheets as text, so the order of the calls to the
// printer module counts as much as their values.
TEST_F(ColorSheets, PrinterModulesGetTheirJobs) {
    const ColorJob job{.name = "A & B", .roll = 0, .module = PRINTER_MODULE};
    _tagColorPrintSettings settings;
    settings.quality = 5, settings.mediaId = 7, settings.mediaName = "<thick>";
    const auto run = [&](ColorFormat format) {
        const auto writer = CreateColorSheetWriter(format, job);
        for (const char* const name : {"a", "b"})
            EXPECT_TRUE(AddSheet(*writer, {Path(name), {kWidth, kHeight}, 720, settings}, 24, 200));
        // Ends the job before the file is read; both sheets are then in the file named by the
        // first.
        EXPECT_TRUE(writer->EndDeviceRasterJob());
        return ReadWholeFile(Path("a")).Value();
    };
    // Bands keep the heights they were written with, 200 and 101 rows. One start and one end
    // enclose the job, and a restart divides its two sheets.
    EXPECT_EQ(run(ColorFormat::CanonCpca), "Init 720 quality 2\nStart\nAddBand 202x200 0\nAddBand 202x101 0\nReStart\n"
                                           "AddBand 202x200 0\nAddBand 202x101 0\nEnd\n");
    const std::string head = "<?xml version=\"1.0\" encoding=\"UTF-8\" ?>";
    const std::string page =
        head + "<PageInfo><Width>2693</Width><Height>4013</Height></PageInfo>\n" + head +
        "<RasterFormat alignment=\"1\"><Plane order=\"0\" hres=\"600\" vres=\"600\" layout=\"RRRRRRRRGGGGGGGGBBBBBBBB\"/>"
        "</RasterFormat>202x301\nRasterEnd\nPageEnd\n";
    // Job information comes once, then both pages, then one end. The ampersand of the job name and
    // the angle brackets of the medium must arrive escaped, as they stand inside XML.
    EXPECT_EQ(
        run(ColorFormat::DesignJet),
        head +
            "<JobInfo><Copies>1</Copies><PrinterModel>HP DesignJet 4500</PrinterModel><JobTitle>A &amp; B</JobTitle>"
            "<MediaSource>Tray</MediaSource><MarginType method=\"Included\">Normal</MarginType><PrintMode type=\"Standard\">"
            "<MediaTypeId builtinUniqueId=\"7\">&lt;thick&gt;</MediaTypeId><Quality>Normal_Graphics</Quality>"
            "<EconoMode>Off</EconoMode><ExtendedPM></ExtendedPM></PrintMode></JobInfo>\n" +
            page + page + "JobEnd\n");
}

// Without a module in the job the sheet has to be refused at its start, and no file may be left
// behind.
TEST_F(ColorSheets, CanonDataIsNotAvailable) {
    const auto writer = CreateColorSheetWriter(ColorFormat::CanonCpca, {});
    EXPECT_FALSE(writer->StartSheet({Path("a"), {kWidth, kHeight}}));
    EXPECT_FALSE(FileExists(Path("a")));
}

TEST_F(ColorSheets, SettingsAreKeptBesideForeignKeys) {
    const std::string path = Path("job.clrset");
    ASSERT_TRUE(SaveWholeFile(path, "[FILEabc]\r\nHue=12.5\r\nMine=1\r\n[Job]\r\nMediaID=4\r\n"));
    // The section is asked for in other letter case than it is stored, and must still be found.
    _tagColorPrintSettings settings = CColorPrintOptions::Load(path, "filEABC");
    EXPECT_EQ(settings.adjustments.hue, 12.5f);
    // Keys missing from the file give defaults, here 1 for the saturation and for the quality. The
    // medium comes from the section of the job, not from that of the file.
    EXPECT_EQ(settings.adjustments.saturation, 1);
    EXPECT_EQ(settings.mediaId, 4);
    EXPECT_EQ(settings.quality, 1);
    settings.adjustments.saturation = 1.5f;
    settings.outputProfile = "C:\\a.icc";
    // Saving merges into the existing file: the unknown key and the untouched values must survive
    // beside the changed ones.
    ASSERT_TRUE(CColorPrintOptions::Save(path, "FILEabc", settings));
    const std::string text = ReadWholeFile(path).Value();
    // Numbers are stored with six decimals, so the 12.5 that was read comes back as 12.500000.
    for (const char* line :
         {"Mine=1\r\n", "Hue=12.500000\r\n", "Saturation=1.500000\r\n", "OutputProfile=C:\\a.icc\r\n", "MediaID=4\r\n"})
        EXPECT_NE(text.find(line), std::string::npos) << line;
    EXPECT_EQ(CColorPrintOptions::Load(path, "FILEabc").adjustments.saturation, 1.5f);
}

}  // namespace
