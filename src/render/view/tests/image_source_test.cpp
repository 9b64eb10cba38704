#include "sheet_test.h"

#include <QImage>

namespace {

using ImageSourceTest = SheetTest;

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
                    const IntSize whole{static_cast<int>(inches.width * dpi + 0.5),
                                        static_cast<int>(inches.height * dpi + 0.5)};
                    const _tagImageRenderParams look{.antialias = antialias};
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
    struct Case { SheetTest::Scan scan; IntSize pixels; SheetSize inches; };
    for (const Case& c :
         {Case{{.xDpi = 200, .yDpi = 100, .width = 400, .height = 300}, {400, 300}, {2, 3}},
          {{.xDpi = 1, .yDpi = 1, .width = 400, .height = 200}, {400, 200}, {1, 0.5f}},
          {{.xDpi = 0, .yDpi = 200, .width = 400, .height = 200}, {400, 200}, {1, 0.5f}},
          {{.orientation = 4, .xDpi = 100, .yDpi = 100, .width = 400, .height = 200}, {400, 200}, {4, 2}},
          {{.orientation = 8, .xDpi = 200, .yDpi = 100, .width = 400, .height = 300}, {300, 400}, {3, 2}}}) {
        SCOPED_TRACE(testing::Message() << c.scan.xDpi << " dpi, orientation " << c.scan.orientation);
        const auto source = CImageSourceFactory::CreateImageSource(SaveScan(c.scan), kFileTiff);
        ASSERT_TRUE(source->Load());
        EXPECT_EQ(source->GetImageSize(), c.pixels);
        EXPECT_FLOAT_EQ(source->GetPageSize().width, c.inches.width);
        EXPECT_FLOAT_EQ(source->GetPageSize().height, c.inches.height);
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
    EXPECT_EQ(greys.Value()->ColorOf(greys.Value()->GetPixelValue(3, 5)), Rgb(149, 149, 149));
    EXPECT_EQ(source->Render({}, {{20, 10}, 72, {0, 0, 20, 10}}).Value()->BitsPerPixel(), 1);
}

TEST_F(ImageSourceTest, CutScansEndInAnAnswer) {
    const std::string whole = ReadWholeFile(SaveScan({.width = 40, .height = 30})).Value();
    for (size_t size = 0; size < whole.size(); size += 7) {
        ASSERT_TRUE(SaveWholeFile(Path("cut.tif"), whole.substr(0, size)));
        const auto source = CImageSourceFactory::CreateImageSource(Path("cut.tif"), kFileTiff);
        if (source->Load()) continue;
        EXPECT_FALSE(source->IsLoaded());
        EXPECT_TRUE(source->Render({}, {{40, 30}, 100, {0, 0, 40, 30}}));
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
    ASSERT_TRUE(
        CColorPrintOptions::Save(Path("job.clrset"), "FILE1",
                                 {.inputProfile = profiles + "rommrgb.icc", .outputProfile = profiles + "srgb.icc"}));
    const auto source = CImageSourceFactory::CreateImageSource(Path("colours.png"), kFilePicture);
    source->m_pJobFile = &file;
    source->m_pJobSettings = &settings;
    source->m_bColourSettings = true;
    ASSERT_TRUE(source->Load());
    for (const auto& [checks, left] : {std::pair{false, Rgb(0, 255, 0)}, {true, Rgb(255, 0, 0)}}) {
        const auto picture =
            source->Render({.colour = true, .antialias = true, .gamutCheck = checks}, {{20, 10}, 72, {0, 0, 20, 10}});
        ASSERT_TRUE(picture);
        EXPECT_EQ(picture.Value()->ColorOf(picture.Value()->GetPixelValue(3, 5)), left);
        EXPECT_EQ(picture.Value()->ColorOf(picture.Value()->GetPixelValue(15, 5)), Rgb(100, 100, 100));
    }
}

}  // namespace
