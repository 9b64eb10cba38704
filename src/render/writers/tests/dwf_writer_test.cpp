/*
 * Each test writes hand-made drawings to a DWF package with WriteDwfPackage, loads it with
 * CDwfFile and compares the outcome with the drawing it came from. One test compares whole sheets
 * as pixels, the other looks at the nodes and fonts of the page read back. A layout only points at
 * the pages of its drawings, so these must live until the package is written.
 */
#include "render/writers/dwf_writer.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "platform/paths.h"
#include "platform/text.h"
#include "readers/dwf/dwf_file.h"
#include "render/writers/tests/drawn_sheet.h"
#include "testing/compare_pictures.h"

namespace {

/// What the format has no words for, and texts in unusual fonts.
void DrawOddities(HandMadeFile& file) {
    LineTypeDefinition own{.lineType = 3, .count = 4, .segments = {60, 10, 20, 10}};
    // The same dashes go in twice, under 3 and under -3, and the loop below draws one path with
    // each number.
    file.Page().AddLineType(own);
    own.lineType = -3;
    file.Page().AddLineType(own);
    PlotPathAttributes dashed = Pen(0, 0.5f);
    dashed.hasLineType = 1, dashed.patternLength = 300;
    for (int i = 0; i < 2; ++i) {
        dashed.lineType = i ? -3 : 3;
        const float y = 200 + 300 * static_cast<float>(i);
        PathBuilder path;
        // EndFigure leaves the path open, so the dashes have to run round one corner, at x = 2000,
        // and then stop.
        path.MoveTo(200, y), path.LineTo(2000, y), path.LineTo(2500, y + 200), path.EndFigure();
        file.Add(path, dashed);
    }
    // A star that covers its middle, and one that doesn't.
    for (int winding = 0; winding < 2; ++winding) {
        PathBuilder star;
        for (int i = 0; i < 5; ++i) {
            // Each step turns by 144 degrees, so the sides cross and go twice round the pentagon
            // in the middle; there the two fill modes differ.
            const float angle = static_cast<float>(i * 4 * std::numbers::pi / 5),
                        x = 3500 + 1500 * static_cast<float>(winding) + 600 * std::cos(angle),
                        y = 800 + 600 * std::sin(angle);
            i ? star.LineTo(x, y) : star.MoveTo(x, y);
        }
        star.CloseFigure();
        PlotPathAttributes area = Pen(0xFF0000, 0);
        area.fillMode = winding;
        file.Add(star, area, kPlotFill);
    }
    // More corners than an object of the format can have.
    PathBuilder comb;
    comb.MoveTo(200, 3800);
    // The teeth run from x = 200 to just under 5800. With the first and last corner that makes
    // 70,002 points, more than 16 bits can count.
    for (int i = 0; i < 70'000; ++i) comb.LineTo(200 + 0.08f * static_cast<float>(i), i % 2 ? 3000.0f : 3300.0f);
    comb.LineTo(5800, 3800), comb.CloseFigure();
    file.Add(comb, Pen(0x008000, 0), kPlotFill);
    for (int i = 0; i < 4; ++i) {
        // The texts lie two by two: 0 and 1 at y = 1700, 2 and 3 at y = 2200. Only text 0 keeps
        // the default width.
        PlotTextNode& text =
            file.Write("Text with its own width", 300 + 2700 * (i % 2), 1700 + 500 * (i / 2), 120, i == 3 ? 100 : 0);
        if (i > 0) text.font.width = 90;
        text.characterExtra = i == 2 ? 30 : 0;
        if (i == 0) text.font.pitchAndFamily = 1, WriteField(text.font.faceName, "No such face");
    }
}

TEST(DwfWriter, OurReaderDrawsTheSameSheet) {
    const QTemporaryDir folder;
    const std::string path = JoinPath({folder.path().toStdString(), "sheet.dwf"});
    for (const auto draw : {DrawEverything, DrawPictures, DrawOddities}) {
        HandMadeFile file;
        draw(file);
        ASSERT_TRUE(WriteDwfPackage(path, SheetOf(file), "sheet"));
        CDwfFile read;
        loadParamBlk_t load;
        ASSERT_TRUE(read.LoadFile(path, load)) << read.Failure();
        // The drawing read back has its sheet at y = -4000 to 0, so the shift moves the window
        // there; the hand-made one starts at 0.
        const QImage wanted = RasterOf(file), found = RasterOf(read, {0, 4000});
        EXPECT_LT(StrangePixels(wanted, found), 0.001);
        EXPECT_LT(StrangePixels(found, wanted), 0.001);
    }
}

TEST(DwfWriter, FontsOfADrawingGoOnWithIt) {
    const QTemporaryDir folder;
    const std::string path = JoinPath({folder.path().toStdString(), "sheet.dwf"}),
                      font = JoinPath({folder.path().toStdString(), "font.eot"});
    // Courier New gives all letters one width, so an "i" in it is far wider than in a proportional
    // font. The checks below tell the embedded font from an installed one by this.
    ASSERT_TRUE(WriteEmbeddedFont("Courier New", font));
    HandMadeFile file, stamp;
    file.Page().AddEmbeddedFont("House Letters", "", font);
    // Both drawings have the same text at the same place, but only `file` has the font embedded.
    for (HandMadeFile* each : {&file, &stamp})
        WriteField(each->Write("iiii", 1000, 1000, 200).font.faceName, "House Letters");
    // What lies over it means the installed font by the same name.
    _tagVectorPageLayout sheet = SheetOf(file);
    sheet.items.push_back(SheetOf(stamp).items[0]);
    ASSERT_TRUE(WriteDwfPackage(path, sheet, "sheet"));
    CDwfFile read;
    loadParamBlk_t load;
    ASSERT_TRUE(read.LoadFile(path, load)) << read.Failure();
    const _tagPlotPage& page = *read.Plot().GetPage(0);
    const PlotTextNode* const text = AsText(page.firstNode);
    ASSERT_TRUE(text);
    EXPECT_GT(TextFont::Make(page.FontOf(*text))->CharWidth('i'),
              1.5 * TextFont::Make(ToLogFont(text->font))->CharWidth('i'));
    // The text from `stamp` comes second and as outlines, since its font name would otherwise lead
    // to the embedded font.
    const PlotPathNode* const outlines = AsPath(text->next);
    ASSERT_TRUE(outlines);
    EXPECT_LT(outlines->box.x2 - outlines->box.x1, 0.6 * (text->box.x2 - text->box.x1));
}

}  // namespace
