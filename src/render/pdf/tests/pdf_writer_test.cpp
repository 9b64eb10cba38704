/*
 * Writes drawings made by hand into a temporary folder and reads the files back. One test compares
 * the rendered page with the raster picture of the same drawing, one checks the size of a page
 * beyond the usual limit, and one feeds in broken numbers and asks only that the files can be
 * written and the PDF opened.
 */
#include "render/pdf/pdf_writer.h"

#include <gtest/gtest.h>

#include <QPainter>
#include <QTemporaryDir>

#include "kits/pdf.h"
#include "platform/paths.h"
#include "render/writers/plt_writer.h"
#include "render/writers/tests/drawn_sheet.h"
#include "testing/compare_pictures.h"

namespace {

class PdfWriter : public testing::Test {
protected:
    std::string Path(const std::string& name) const { return JoinPath({m_folder.path().toStdString(), name}); }
    // Each test has its own folder, which goes away with the fixture, so equal file names don't
    // meet.
    QTemporaryDir m_folder;
};

TEST_F(PdfWriter, PagesLookLikeTheRaster) {
    for (const auto draw : {DrawEverything, DrawPictures, DrawAreas}) {
        HandMadeFile file;
        draw(file);
        CPdfWriter writer;
        ASSERT_TRUE(writer.Open(Path("a.pdf")));
        writer.WriteHeader(1, "Title", {}, true);
        _tagVectorPageLayout sheet = SheetOf(file);
        sheet.shown = {250, 200, 5700, 3900};
        ASSERT_TRUE(writer.WritePage(1, sheet));
        ASSERT_TRUE(writer.WriteXrefAndTrailer());
        ASSERT_TRUE(writer.Close());
        auto pdf = PdfDocument::Open(Path("a.pdf"));
        ASSERT_TRUE(pdf) << pdf.Failure().text;
        QImage raster = RasterOf(file);
        // The shown part in pixels, at 200 pixels and 1016 units to the inch: 250 * 200 / 1016 is
        // 49, and 5700 gives 1122. QRect counts its last pixel as inside, hence 1121.
        const QRect shown(QPoint(49, 39), QPoint(1121, 766));  // of 1181 x 787 pixels
        QPainter painter(&raster);
        // What lies outside the shown part is painted white, since the page must leave it empty.
        painter.setClipRegion(QRegion(raster.rect()) - shown);
        painter.fillRect(raster.rect(), Qt::white);
        painter.end();
        const auto drawn = pdf.Value()->Render(0, 200, 0, 0, raster.width(), raster.height());
        ASSERT_TRUE(drawn);
        // Compared in both orders, so neither picture alone decides what counts as strange.
        EXPECT_LT(StrangePixels(raster, drawn.Value()), 0.002);
        EXPECT_LT(StrangePixels(drawn.Value(), raster), 0.002);
    }
}

TEST_F(PdfWriter, LongSheetsKeepTheirLength) {
    HandMadeFile file;
    _tagVectorPageLayout sheet = SheetOf(file);
    sheet.width = 400 * 1016;  // pages end at 200 inches
    CPdfWriter writer;
    ASSERT_TRUE(writer.Open(Path("long.pdf")));
    writer.WriteHeader(1, "Title", {}, true);
    ASSERT_TRUE(writer.WritePage(1, sheet) && writer.WriteXrefAndTrailer() && writer.Close());
    const auto pdf = PdfDocument::Open(Path("long.pdf"));
    ASSERT_TRUE(pdf) << pdf.Failure().text;
    // MediaBox holds whole numbers; at two points to a unit a step is 2 / 72, about 0.028 inches,
    // which is within the tolerance.
    EXPECT_NEAR(pdf.Value()->Page(0).Value().width, 400, 0.05);
    EXPECT_NEAR(pdf.Value()->Page(0).Value().height, 4000 / 1016.0, 0.05);
}

TEST_F(PdfWriter, DamagedDrawingsBecomeFiles) {
    HandMadeFile file;
    // All fifteen combinations end up on one sheet, so a single one that spoils the file fails the
    // test.
    for (const float value : {NAN, INFINITY, 1e30f, -3e9f, 0.0f})
        for (const PlotOperation operation : {kPlotStroke, kPlotFill, kPlotClip}) {
            PlotPathAttributes pen = Pen(0, 0.3f);
            pen.hasLineType = 1, pen.lineType = -3, pen.patternLength = value;
            pen.fillType = operation == kPlotFill ? kFillCrossHatch : kFillSolid;
            pen.fillSpacing = pen.fillAngle = pen.hatchAnchorX = value;
            PathBuilder path = BoxPath(0, value, 3000, 2000);
            PlotPathNode& node = file.Add(path, pen, operation);
            node.box = {0, 0, 6000, 4000};
            node.window = {value, 0, 10, 10};
            file.Write("text", 100, 100, static_cast<int>(std::clamp(value, -1e6f, 1e6f)));
            PlotImageNode& image = file.Page().AddImage(std::make_shared<_tagPlotImage>());
            image.destination = image.box = {0, 0, value, 10};
            const PlotVertex corners[] = {{0, value, 0}, {0, 100, 100}, {0, 0, 100}};
            file.Page().AddShaded(PlotShadedNode::kTriangle, corners);
        }
    CPdfWriter pdf;
    ASSERT_TRUE(pdf.Open(Path("a.pdf")));
    // An empty producer isn't a missing one: the default text is written.
    pdf.WriteHeader(1, "Title", "", true);
    EXPECT_TRUE(pdf.WritePage(1, SheetOf(file)));
    EXPECT_TRUE(pdf.WriteXrefAndTrailer());
    EXPECT_TRUE(pdf.Close());
    EXPECT_TRUE(PdfDocument::Open(Path("a.pdf")));
    CPltWriter plot;
    ASSERT_TRUE(plot.Open(Path("a.plt")));
    EXPECT_TRUE(plot.Write(SheetOf(file)));
    EXPECT_TRUE(plot.Close());
}

}  // namespace
