/*
 * Checks what a picture or drawing gives once it is loaded: its size, parts cut from it, its
 * colours, greys and profiles. The patch tests write a TIFF of one colour, load it and compare a
 * pixel from two paths, a direct render and a print of the same file through the raster converter.
 * Both paths look up colour settings through the fixture's job and record, and the print reads the
 * patch from disk, so the patch has to be loaded first. The other tests make their own sources,
 * hand over job data where it matters, then load and look at sizes or pixels.
 */
#include "sheet_test.h"

#include <QImage>

#include "kits/pictures.h"
#include "kits/tiff_writer.h"
#include "render/convert/raster_convertor.h"

namespace {

/// A square inch of one colour, seen and printed.
class ImageSourceTest : public SheetTest {
protected:
    // Serves as pixel count and as resolution, so 100 pixels at 100 dpi stay one inch if the
    // number is changed.
    static constexpr uint32_t kSide = 100;
    static std::string Profile(const std::string& name) { return "/usr/share/color/icc/ghostscript/" + name + ".icc"; }

    /// `samples`: red, green and blue, or four inks.
    std::unique_ptr<CImageSource> LoadPatch(const std::vector<uint8_t>& samples, const std::string& profile) {
        TiffPage page{.width = kSide, .height = kSide, .bitsPerSample = 8, .compression = 1, .dpi = kSide};
        page.samplesPerPixel = static_cast<uint16_t>(samples.size());
        // In TIFF, 5 stands for separated inks and 2 for RGB, so the number of samples alone
        // decides how the patch is read.
        page.photometric = samples.size() == 4 ? 5 : 2;
        // One strip holds the whole picture, which is why a single WriteStrip is enough: 100 x 100
        // x 3 = 30000 bytes for RGB, 40000 for four inks.
        page.rowsPerStrip = kSide;
        if (!profile.empty()) page.colourProfile = ReadWholeFile(Profile(profile)).Value();
        std::vector<uint8_t> pixels;
        for (uint32_t i = 0; i < kSide * kSide; ++i) pixels.insert(pixels.end(), samples.begin(), samples.end());
        const auto tiff = TiffWriter::Create(Path("patch.tif"), page);
        EXPECT_TRUE(tiff.Value()->WriteStrip(pixels) && tiff.Value()->Finish());
        // Names a settings file without writing it. A test that wants settings saves them there
        // under FILE1, the id the record gets below.
        WriteField(m_patchJob.colorSet, Path("patch.clrset"));
        m_patch->record->fileType = kFileTiff;
        WriteField(m_patch->record->fileId, "FILE1");
        auto source = CImageSourceFactory::CreateImageSource(Path("patch.tif"), kFileTiff);
        // Plain pointers into the fixture: the sources are locals of the test bodies and go before
        // these members do.
        source->m_pJobFile = m_patch.get();
        source->m_pJobSettings = &m_patchJob;
        EXPECT_TRUE(source->Load());
        return source;
    }
    static ColorRef Seen(CImageSource& source, const _tagImageRenderParams& params) {
        // Ten pixels at ten dots per inch cover the one inch of the patch, and (5, 5) is its
        // middle, away from the edges.
        const BitmapPtr picture = source.Render(params, {{10, 10}, 10, {0, 0, 10, 10}}).Value();
        return picture->ColorOf(picture->GetPixelValue(5, 5));
    }
    // Reads patch.tif from disk, so LoadPatch must have run in the same test.
    ColorRef Printed(bool inColour) {
        CRasterConvertor converter(ConversionOptions::Alone(kSide));
        converter.options.job = &m_patchJob;
        converter.options.fitPageToContent = true;
        const auto writer = CreateColorSheetWriter(inColour ? ColorFormat::TiffRgb : ColorFormat::TiffGray8, {});
        const int bits = inColour ? 24 : 8;
        EXPECT_EQ(converter.RipToColorRaster(Path("patch.tif"), Path("out.tif"), *m_patch, bits, *writer), 0);
        const auto sheet = PictureReader::Open(Path("out.tif"));
        std::vector<uint8_t> row(sheet.Value()->RowBytes());
        EXPECT_TRUE(sheet.Value()->ReadRow(row));
        // In grey a pixel is one byte, so these are three neighbouring pixels. As the patch is
        // even they make Rgb(g, g, g), and both modes can be compared in the same way.
        return Rgb(row[0], row[1], row[2]);
    }

    _tagJobSettings m_patchJob;
    const std::unique_ptr<CJobFileDef> m_patch = CreateJobFileDef("1.0");
};

/// Whatever part of the page is in view, its pixels are those of the whole page.
TEST_F(ImageSourceTest, PartsAreCutFromOnePicture) {
    struct Kind { const char* name; std::string path; int type; };
    for (const Kind& kind :
         {Kind{"drawing", SavePlot(), kFileHpgl2}, {"scan", SaveScan({.orientation = 3}), kFileTiff}}) {
        for (const double size : {0.31, 0.5, 1.0, 1.7, 3.0})
            for (int rotation = 0; rotation < 360; rotation += 90)
                for (const bool antialias : {false, true}) {
                    SCOPED_TRACE(testing::Message()
                                 << kind.name << " x " << size << ", " << rotation << (antialias ? " in greys" : ""));
                    const auto source = CImageSourceFactory::CreateImageSource(kind.path, kind.type);
                    ASSERT_TRUE(source->Load());
                    source->Rotate(rotation);
                    if (rotation == 90) source->ToggleMirror();
                    const SheetSize inches = source->GetPageSize();
                    const double dpi = 150 * size;
                    // Rounds to the nearest pixel: 2 inches at size 0.31 are 2 x 46.5 = 93 pixels.
                    const IntSize whole{static_cast<int>(inches.width * dpi + 0.5),
                                        static_cast<int>(inches.height * dpi + 0.5)};
                    const _tagImageRenderParams look{.antialias = antialias};
                    // The insets differ, 13 left, 31 top, 27 right and 5 bottom, so a part taken
                    // from the wrong side or with exchanged axes shows in the count.
                    const IntRect part{13, 31, whole.cx - 27, whole.cy - 5};
                    auto all = source->Render(look, {whole, dpi, {0, 0, whole.cx, whole.cy}});
                    auto some = source->Render(look, {whole, dpi, part});
                    ASSERT_TRUE(all && some);
                    ASSERT_EQ(some.Value()->Width(), part.Width());
                    ASSERT_EQ(some.Value()->Height(), part.Height());
                    int differences = 0;
                    for (int y = 0; y < part.Height(); ++y)
                        for (int x = 0; x < part.Width(); ++x)
                            differences += some.Value()->GetPixelValue(x, y) !=
                                           all.Value()->GetPixelValue(x + part.left, y + part.top);
                    // Where a slanted line passes exactly between two pixels, either may have it.
                    EXPECT_LE(differences, kind.type == kFileHpgl2 ? 40 : 0);
                }
    }
}

TEST_F(ImageSourceTest, ResolutionsAreThoseOfTheFile) {
    struct Case { SheetTest::Scan scan; IntSize pixels; SheetSize inches; const char* laidOutAs = ""; };
    // Resolutions of 1, of 2400 or with a zero give way to 400 dpi, where 400 pixels are 1 inch.
    // 2000 dpi stands where the record holds the matching size: 200 / 2000 by 400 / 2000 is 0.10 x
    // 0.20. Orientations 6 and 8 exchange the sides together with their resolutions, so 400 x 300
    // pixels at 200 x 100 dpi become 300 / 100 by 400 / 200 = 3 x 2 inches.
    for (const Case& c :
         {Case{{.xDpi = 200, .yDpi = 100, .width = 400, .height = 300}, {400, 300}, {2, 3}},
          {{.xDpi = 1, .yDpi = 1, .width = 400, .height = 200}, {400, 200}, {1, 0.5f}},
          {{.xDpi = 0, .yDpi = 200, .width = 400, .height = 200}, {400, 200}, {1, 0.5f}},
          {{.xDpi = 2400, .yDpi = 2400, .width = 400, .height = 200}, {400, 200}, {1, 0.5f}},
          {{.orientation = 6, .xDpi = 2400, .yDpi = 1200, .width = 400, .height = 200}, {200, 400}, {0.5f, 1}},
          {{.orientation = 6, .xDpi = 2000, .yDpi = 2000, .width = 400, .height = 200},
           {200, 400},
           {0.1f, 0.2f},
           "0.10x0.20"},
          {{.orientation = 4, .xDpi = 100, .yDpi = 100, .width = 400, .height = 200}, {400, 200}, {4, 2}},
          {{.orientation = 8, .xDpi = 200, .yDpi = 100, .width = 400, .height = 300}, {300, 400}, {3, 2}}}) {
        SCOPED_TRACE(testing::Message() << c.scan.xDpi << " dpi, orientation " << c.scan.orientation);
        const auto source = CImageSourceFactory::CreateImageSource(SaveScan(c.scan), kFileTiff);
        CJobFileDef file;
        file.record = std::make_unique<_tagJobFileInfo>();
        WriteField(file.record->drawingSize, c.laidOutAs);
        source->m_pJobFile = &file;
        ASSERT_TRUE(source->Load());
        EXPECT_EQ(source->GetImageSize(), c.pixels);
        EXPECT_FLOAT_EQ(source->GetPageSize().width, c.inches.width);
        EXPECT_FLOAT_EQ(source->GetPageSize().height, c.inches.height);
        // A turn by -90 is kept as 270. The orientation tag is not counted in: files with tags 4,
        // 6 and 8 give 270 as well.
        source->Rotate(-90);
        EXPECT_EQ(source->GetRotation(), 270);
        EXPECT_EQ(source->GetImageSize(), (IntSize{c.pixels.cy, c.pixels.cx}));
    }
}

TEST_F(ImageSourceTest, PicturesInBlackAndWhiteHaveNoColours) {
    QImage green(200, 100, QImage::Format_RGB888);
    green.fill(qRgb(0, 255, 0));
    ASSERT_TRUE(green.save(QString::fromStdString(Path("green.png"))));
    const auto source = CImageSourceFactory::CreateImageSource(Path("green.png"), kFilePicture);
    source->m_bMonochrome = true;
    ASSERT_TRUE(source->Load());
    const auto greys = source->Render({.antialias = true}, {{20, 10}, 72, {0, 0, 20, 10}});
    // Pure green becomes 149, near 0.587 x 255, the usual weight of green in brightness. A plain
    // mean of the channels would be 85.
    EXPECT_EQ(greys.Value()->ColorOf(greys.Value()->GetPixelValue(3, 5)), Rgb(149, 149, 149));
    EXPECT_EQ(source->Render({}, {{20, 10}, 72, {0, 0, 20, 10}}).Value()->BitsPerPixel(), 1);
}

TEST_F(ImageSourceTest, BlackInkIsBlackWhereThereAreNoColours) {
    struct Case { std::vector<uint8_t> samples; const char* profile; ColorRef colour; uint8_t grey; };
    // With black ink, grey is not the brightness of the colour: full black is seen as (35, 31,
    // 32), whose brightness is 32, yet it must be 0 in grey. The last case has that same colour as
    // RGB, without ink, and there 32 is right. Yellow holds no black and goes by its brightness,
    // 218.
    for (const Case& c : {Case{{0, 0, 0, 255}, "", Rgb(35, 31, 32), 0},
                          {{0, 0, 0, 255}, "default_cmyk", Rgb(35, 31, 32), 0},
                          {{0, 0, 255, 255}, "", Rgb(28, 26, 0), 0},
                          {{0, 0, 0, 128}, "", Rgb(145, 143, 143), 128},
                          {{0, 0, 0, 0}, "", kWhite, 255},
                          {{0, 0, 255, 0}, "", Rgb(255, 242, 0), 218},
                          {{35, 31, 32}, "", Rgb(35, 31, 32), 32}}) {
        SCOPED_TRACE(testing::PrintToString(c.samples) + c.profile);
        const auto source = LoadPatch(c.samples, c.profile);
        // Set after loading here. It does not take the colour from a render that asks for it; the
        // params choose between the two results below.
        source->m_bMonochrome = true;
        EXPECT_EQ(Printed(true), c.colour);
        EXPECT_EQ(Seen(*source, {.colour = true, .antialias = true}), c.colour);
        EXPECT_EQ(Printed(false), Rgb(c.grey, c.grey, c.grey));
        EXPECT_EQ(Seen(*source, {.antialias = true}), Rgb(c.grey, c.grey, c.grey));
    }
}

TEST_F(ImageSourceTest, CutScansEndInAnAnswer) {
    const std::string whole = ReadWholeFile(SaveScan({.width = 40, .height = 30})).Value();
    for (size_t size = 0; size < whole.size(); size += 7) {
        ASSERT_TRUE(SaveWholeFile(Path("cut.tif"), whole.substr(0, size)));
        const auto source = CImageSourceFactory::CreateImageSource(Path("cut.tif"), kFileTiff);
        // Either answer will do, as a cut file may still be readable. After a refusal the source
        // must say that it is not loaded and still render.
        if (source->Load()) continue;
        EXPECT_FALSE(source->IsLoaded());
        EXPECT_TRUE(source->Render({}, {{40, 30}, 100, {0, 0, 40, 30}}));
    }
}

TEST_F(ImageSourceTest, TheProfileOfAPictureGoesBeforeTheInputType) {
    // `counts` tells whether the embedded profile applies. default_cmyk describes four inks and
    // cannot fit three samples, so it is treated like no profile.
    struct Case { const char* profile; bool counts; };
    for (const Case& c : {Case{"a98", true}, {"srgb", true}, {"", false}, {"default_cmyk", false}}) {
        SCOPED_TRACE(c.profile);
        const auto source = LoadPatch({40, 200, 60}, c.profile);
        source->m_bColourSettings = true;
        // Replaces the settings and renders both ways. The source is loaded once per profile, so
        // it has to notice new settings without another Load.
        const auto with = [&](const _tagColorPrintSettings& settings) {
            EXPECT_TRUE(CColorPrintOptions::Save(Path("patch.clrset"), "FILE1", settings));
            return std::pair{Printed(true), Seen(*source, {.colour = true, .antialias = true, .gamutCheck = true})};
        };
        // Where the picture's own profile counts, another input type changes nothing. Elsewhere
        // the results must differ, which proves that the settings are read.
        const auto plain = with({}), named = with({.inType = kColorAdobeRgb});
        EXPECT_EQ(named.first == plain.first, c.counts);
        EXPECT_EQ(named.second == plain.second, c.counts);
        const std::string output = Profile("default_cmyk");
        const auto converted = with({.outputProfile = output, .outType = kColorProfile});
        EXPECT_NE(converted.first, plain.first);
        // An input profile given as a file yields to the picture's own just as a type does.
        EXPECT_EQ(with({.inputProfile = Profile("a98"), .outputProfile = output}).first == converted.first, c.counts);
    }
}

TEST_F(ImageSourceTest, TheGamutCheckGoesByTheProfilesOfTheJob) {
    QImage colours(20, 10, QImage::Format_RGB888);
    colours.fill(qRgb(0, 255, 0));
    for (int y = 0; y < 10; ++y)
        for (int x = 10; x < 20; ++x) colours.setPixel(x, y, qRgb(100, 100, 100));
    ASSERT_TRUE(colours.save(QString::fromStdString(Path("colours.png"))));
    _tagJobSettings settings;
    WriteField(settings.colorSet, Path("job.clrset"));
    CJobFileDef file;
    file.record = std::make_unique<_tagJobFileInfo>();
    WriteField(file.record->fileId, "FILE1");
    const std::string profiles = "/usr/share/color/icc/ghostscript/";
    // The job reads the picture as ROMM RGB, whose full green lies far outside sRGB, while a
    // neutral grey fits into both.
    ASSERT_TRUE(
        CColorPrintOptions::Save(Path("job.clrset"), "FILE1",
                                 {.inputProfile = profiles + "rommrgb.icc", .outputProfile = profiles + "srgb.icc"}));
    const auto source = CImageSourceFactory::CreateImageSource(Path("colours.png"), kFilePicture);
    source->m_pJobFile = &file;
    source->m_pJobSettings = &settings;
    source->m_bColourSettings = true;
    ASSERT_TRUE(source->Load());
    // With the check on, the green that the output cannot reach is shown in red. The grey must
    // stay untouched both times.
    for (const auto& [checks, left] : {std::pair{false, Rgb(0, 255, 0)}, {true, Rgb(255, 0, 0)}}) {
        const auto picture =
            source->Render({.colour = true, .antialias = true, .gamutCheck = checks}, {{20, 10}, 72, {0, 0, 20, 10}});
        ASSERT_TRUE(picture);
        EXPECT_EQ(picture.Value()->ColorOf(picture.Value()->GetPixelValue(3, 5)), left);
        EXPECT_EQ(picture.Value()->ColorOf(picture.Value()->GetPixelValue(15, 5)), Rgb(100, 100, 100));
    }
}

}  // namespace
