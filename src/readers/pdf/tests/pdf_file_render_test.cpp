/*
 * Writes a small PDF with two pages into a temporary folder before each test, loads it and checks
 * sizes, pixels and failures. Draw renders a window into a new bitmap of the wanted depth, and
 * CountBlack counts in colours rather than pixel values, so that the same expectations serve all
 * depths.
 */
#include "readers/pdf/pdf_file_render.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "drawing/targets/mdcage.h"
#include "drawing/targets/mdcgdi.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

/// Pages of 2 x 1 and 10 x 20 inches. The first one has a black square of half an inch at its lower left and a grey one
/// beside it. The file has no table of its objects; readers make one.
class PdfFileRender : public testing::Test {
protected:
    void SetUp() override {
        // PDF counts in 1/72 inch from the lower left, so 36 is half an inch. The first square is
        // black without being told, as that is the colour a page starts with.
        const std::string draw = "0 0 36 36 re f 0.5 g 36 0 36 36 re f";
        const std::string pdf = "%PDF-1.4\n1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj\n"
                                "2 0 obj <</Type /Pages /Kids [3 0 R 4 0 R] /Count 2>> endobj\n"
                                "3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 144 72] /Contents 5 0 R>> endobj\n"
                                "4 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 720 1440]>> endobj\n5 0 obj " +
                                Format("<</Length %zu>>\nstream\n", draw.size()) + draw +
                                "\nendstream endobj\ntrailer <</Root 1 0 R>>\n%%EOF\n";
        m_path = JoinPath({m_folder.path().toStdString(), "two.pdf"});
        ASSERT_TRUE(SaveWholeFile(m_path, pdf));
        ASSERT_TRUE(m_reader.LoadFile(m_path, m_load)) << m_reader.Failure();
    }

    // The page is the size of the whole window in pixels, while size is that of the bitmap; origin
    // says where in the window the bitmap begins.
    template <class Target>
    BitmapPtr Draw(const PlotBox& window, IntSize page, IntPoint origin, IntSize size, int bitsPerPixel) {
        Target target;
        target.Attach(std::move(
            CreateBitmapContext({.width = size.cx, .height = size.cy, .bitsPerPixel = bitsPerPixel}).Value()));
        target.PrepareTarget();
        _tagRenderParams params;
        params.window = window;
        params.pageRect = {0, 0, static_cast<float>(page.cx), static_cast<float>(page.cy)};
        params.origin = origin;
        m_reader.Render(params, target);
        return target.GetCurrentBitmap();
    }
    static int CountBlack(const DeviceBitmap& bitmap, const IntRect& part) {
        int count = 0;
        for (int y = part.top; y < part.bottom; ++y)
            for (int x = part.left; x < part.right; ++x) count += bitmap.ColorOf(bitmap.GetPixelValue(x, y)) == kBlack;
        return count;
    }

    QTemporaryDir m_folder;
    std::string m_path;
    loadParamBlk_t m_load;
    CPDFFileRender m_reader;
};

TEST_F(PdfFileRender, PagesAreMeasuredInPlotUnits) {
    EXPECT_EQ(m_load.pages, 2);
    _tagQueryFileParams file;
    m_reader.QueryFile(file);
    EXPECT_EQ(file.kind, 2);
    EXPECT_EQ(file.pages, 2);
    IntSize size;
    m_reader.GetLogicalSize(size, 1);
    EXPECT_EQ(size, (IntSize{10160, 20320}));
    // There is no page 7, which gives the smallest size instead of an error.
    m_reader.GetLogicalSize(size, 7);
    EXPECT_EQ(size, (IntSize{1, 1}));
}

TEST_F(PdfFileRender, PartsFitTogetherOnEveryDepth) {
    // 2 x 1 inches on 400 x 200 pixels are 200 dpi, so each square is 100 pixels wide and fills
    // 10000 pixels in the lower half.
    const PlotBox page{0, 0, 2032, 1016};
    const IntSize size{400, 200};
    for (const int depth : {1, 8, 24, 32}) {
        SCOPED_TRACE(depth);
        const auto draw = [&](const PlotBox& window, IntSize whole, IntPoint origin, IntSize part) {
            return depth == 1 ? Draw<MDCAGE>(window, whole, origin, part, depth)
                              : Draw<MDCGDI>(window, whole, origin, part, depth);
        };
        const BitmapPtr whole = draw(page, size, {}, size);
        EXPECT_EQ(CountBlack(*whole, {0, 0, 400, 100}), 0);
        EXPECT_EQ(CountBlack(*whole, {0, 100, 100, 200}), 10000);
        const int grey = CountBlack(*whole, {100, 100, 200, 200});
        // With one bit the middle grey becomes dots, about half of them black; with more bits it
        // stays grey and none is black.
        if (depth == 1) EXPECT_NEAR(grey, 5000, 400);
        else EXPECT_EQ(grey, 0);

        // Begins 4 rows above the squares and spans the border between black and grey. It has to
        // match the same place in the whole picture pixel for pixel, dots included.
        const BitmapPtr part = draw(page, size, {48, 96}, {104, 80});
        // The same resolution reached through a smaller window: half an inch on 100 pixels, which
        // shows just the black square.
        const BitmapPtr lowerLeft = draw({0, 508, 508, 1016}, {100, 100}, {}, {100, 100});
        int wrong = 0;
        for (int y = 0; y < 80; ++y)
            for (int x = 0; x < 104; ++x) wrong += part->GetPixelValue(x, y) != whole->GetPixelValue(x + 48, y + 96);
        EXPECT_EQ(wrong, 0);
        EXPECT_EQ(CountBlack(*lowerLeft, {0, 0, 100, 100}), 10000);
    }
}

TEST_F(PdfFileRender, WhatCannotBeReadIsTold) {
    CPDFFileRender reader;
    // Starts at 5 so that the 0 below must come from the failed load.
    loadParamBlk_t load{.pages = 5};
    ASSERT_TRUE(SaveWholeFile(m_path, "%PDF-1.4 cut off"));
    EXPECT_FALSE(reader.LoadFile(m_path, load));
    EXPECT_EQ(load.pages, 0);
    EXPECT_NE(reader.Failure().find("two.pdf"), std::string::npos);

    m_reader.CloseSourceFile();
    // The 9 has to be overwritten, even though no file is open.
    _tagQueryFileParams file{2, 9};
    m_reader.QueryFile(file);
    EXPECT_EQ(file.pages, 0);
}

}  // namespace
