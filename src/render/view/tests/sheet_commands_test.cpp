/*
 * Exercises the sheet commands on real small files: finding the ink of a bitmap, adding and
 * removing borders, changing the sheet size, and trimming. The command tests share a fixture that
 * turns a job file into the states of a pipeline, sends each command through that pipeline as an
 * event, and hands back the live state of the job's own picture. Expectations are then read from
 * that state or, for trimming, from the pixels of the finally drawn sheet. Show has to come before
 * Run, because Run takes the last draw state without checking that there is one.
 */
#include "sheet_test.h"

#include <QImage>

#include "render/view/ink_box.h"
#include "render/view/sheet_commands.h"

namespace {

BitmapPtr White(int width, int height) {
    return DeviceBitmap::Create({.width = width, .height = height, .bitsPerPixel = 1}).Value();
}
void Blacken(DeviceBitmap& picture, IntRect part) {
    for (int y = part.top; y < part.bottom; ++y)
        for (int x = part.left; x < part.right; ++x) picture.SetPixelValue(x, y, 1);
}

// The single black pixel at (5, 5) is no ink with the filter on, so that call finds nothing until
// the large block is added.
TEST(InkBox, SpecksCountOnlyWithoutTheFilter) {
    const BitmapPtr picture = White(300, 200);
    EXPECT_FALSE(NoWhiteImageRect(*picture, false));
    Blacken(*picture, {5, 5, 6, 6});
    EXPECT_FALSE(NoWhiteImageRect(*picture, true));
    Blacken(*picture, {100, 60, 200, 140});
    const auto all = NoWhiteImageRect(*picture, false), dense = NoWhiteImageRect(*picture, true);
    ASSERT_TRUE(all && dense);
    // The two upper ends are counted differently: the block covers columns 100 to 199 and rows 60
    // to 139, and maxX is the last black column while maxY is one past the last black row. The
    // outer edges then lie half a pixel further out, 5 - 0.5 = 4.5 and 140 + 0.5 = 140.5.
    EXPECT_EQ(std::vector({all->minX, all->minY, all->maxX, all->maxY}), (std::vector{5, 5, 199, 140}));
    EXPECT_FLOAT_EQ(all->left, 4.5f);
    EXPECT_FLOAT_EQ(all->bottom, 140.5f);
    // With the filter, the sides may be up to 8 pixels off, whereas the top is held to one row.
    EXPECT_NEAR(dense->minX, 100, 8);
    EXPECT_NEAR(dense->minY, 60, 1);
    EXPECT_NEAR(dense->maxX, 199, 8);
}

TEST(InkBox, SmallAndOtherPictures) {
    for (int height = 1; height < 5; ++height)
        for (int width = 1; width < 40; ++width)
            for (const bool filter : {false, true}) {
                const BitmapPtr picture = White(width, height);
                picture->Fill(0);
                // Three rows are the least that give a result, and the filter also needs more than
                // 16 columns: 16 x 3 finds nothing with it, 17 x 3 does.
                EXPECT_EQ(NoWhiteImageRect(*picture, filter).has_value(), height >= 3 && (!filter || width > 16))
                    << width << " x " << height;
            }
    EXPECT_FALSE(NoWhiteImageRect(*DeviceBitmap::Create({.width = 9, .height = 9, .bitsPerPixel = 24}).Value(), false));
}

class SheetCommandTest : public SheetTest {
protected:
    // Takes over the file and builds the draw states from it; the tests call it again for each
    // case to start from fresh states.
    void Show(std::unique_ptr<CJobFileDef> file) {
        m_file = std::move(file);
        m_pipeline.SetViewSize({900, 700});
        m_pipeline.Rebuild(StatesOfSheet(*m_file));
    }
    // Returns a reference to the state in the pipeline, not a copy, so a test can keep it and see
    // what later commands do to it. The job's own file is the last draw state; an overlay comes
    // before it.
    const CImageCommandState& Run(int command, const SheetRect& sides = {}) {
        CEventInfo event = PrepareSheetCommand(m_pipeline, command, sides);
        m_pipeline.Dispatch(event);
        return m_pipeline.DrawStates().back()->state;
    }
    std::unique_ptr<CJobFileDef> m_file;
    CAVGraphicsPipeline m_pipeline;
};

// Commands move a side by half an inch. Adding to 79.6 would give 80.1 and removing from 1.2 would
// leave 0.7; both are refused and the size stays as it was.
TEST_F(SheetCommandTest, BordersStopAtTheirLimits) {
    auto file = MakeFile(SavePlot(), kFileHpgl2, "79.6x1.2");
    file->record->marginRight = 1;
    Show(std::move(file));
    EXPECT_FLOAT_EQ(Run(kSheetAddRight).paperWidth, 79.6f);
    const CImageCommandState& state = Run(kSheetRemoveBottom);
    EXPECT_FLOAT_EQ(state.paperHeight, 1.2f);
    EXPECT_FLOAT_EQ(state.margins.right.value(), 0.5f);  // it moves all the same
    EXPECT_EQ(state.anchor, 0);
    // A border at the top pushes the drawing down by the same half inch, so the placement changes
    // from an anchor to an explicit offset.
    Run(kSheetAddTop);
    EXPECT_FLOAT_EQ(state.paperHeight, 1.7f);
    EXPECT_FLOAT_EQ(state.offsetY, 0.5f);
    EXPECT_EQ(state.anchor, kJobPlaceByOffset);
    // The sides are given as left, top, right, bottom: the 2 raises the height from 1.7 to 3.7,
    // and the 1 on the left becomes the horizontal offset.
    Run(kSheetBorders, {1, 0, 0, 2});
    EXPECT_FLOAT_EQ(state.paperHeight, 3.7f);
    EXPECT_FLOAT_EQ(state.offsetX, 1);
    Run(kSheetMargins, {0.25f, 0, 0.5f, 0});
    EXPECT_FLOAT_EQ(state.margins.right.value(), 0.5f);
}

// After the left turn the drawing is 2 wide and 3 high, with its top at 20 - 3 = 17. On a sheet 18
// high it moves up to 18 - 3 = 15 to stay whole; on one 30 high it has room and remains at 17.
TEST_F(SheetCommandTest, ASmallerSheetKeepsTheDrawing) {
    struct Case {
        int turns;
        SheetSize sheet;
        float x, y;
    };
    // The drawing is 3 inches wide and lies at the upper left of 20 x 10, then at the lower left of 10 x 20.
    for (const Case& c : {Case{0, {4, 3}, 0, 0}, {1, {3, 3}, 0, 0}, {1, {12, 18}, 0, 15}, {1, {30, 30}, 0, 17}}) {
        SCOPED_TRACE(c.sheet.width);
        Show(MakeFile(SavePlot(), kFileHpgl2, "20x10"));
        if (c.turns) Run(kSheetRotateLeft);
        ChangeSheetSize(m_pipeline, c.sheet, kJobSheetChosen);
        const CImageCommandState& state = Run(kSheetMargins);
        EXPECT_EQ(state.paperHeight, c.sheet.height);
        EXPECT_NEAR(state.offsetX, c.x, 0.1);
        EXPECT_NEAR(state.offsetY, c.y, 0.1);
    }
}

/// After trimming, the ink begins at the sheet's corner, whatever the turn, the zoom and the kind of file.
TEST_F(SheetCommandTest, TrimmedSheetsShowTheInk) {
    struct Case { const char* name; std::string path; int type, rotation; float zoom; int bits; };
    // The first entry writes plan.pdf, which the next two reuse. Scans have no path here because
    // both are saved under the same name; each is written in the loop with its own depth, just
    // before it is used.
    for (const Case& c : {Case{"pdf", SavePdf(), kFilePdf, 0, 1, 1},
                          {"pdf turned", Path("plan.pdf"), kFilePdf, 90, 1, 1},
                          {"pdf at half size", Path("plan.pdf"), kFilePdf, 0, 0.5f, 1},
                          {"scan", "", kFileTiff, 180, 1, 1},
                          {"grey scan", "", kFileTiff, 0, 2, 8}}) {
        SCOPED_TRACE(c.name);
        auto file = MakeFile(c.path.empty() ? SaveScan({.bits = c.bits}) : c.path, c.type, "11x17");
        file->record->rotation = static_cast<int16_t>(c.rotation);
        file->record->placement = kJobPlaceCenter;
        file->overlays.push_back(MakeFile(SavePlot(), kFileHpgl2, "11x17"));
        Show(std::move(file));
        CImageCommandState& before = m_pipeline.DrawStates().back()->state;
        // The zoom is set on the live state after the build, so the offsets are only right once
        // the next command has run. The distance to the overlay must be measured after that.
        before.imageZoom = c.zoom;
        Run(kSheetMargins);  // realigns
        const float apart = m_pipeline.DrawStates().front()->state.offsetX - before.offsetX;
        const auto area = FindPrintableArea(before, nullptr, false);
        ASSERT_TRUE(area);
        const CImageCommandState& state = Run(kSheetTrim, *area);
        // Trimming has to move the overlay along with the picture, so the distance between them
        // stays the same.
        EXPECT_NEAR(m_pipeline.DrawStates().front()->state.offsetX - state.offsetX, apart, 0.001);
        EXPECT_EQ(state.margins, SheetMargins());
        // The overlay would add ink of its own to the pixels examined below.
        m_pipeline.DrawStates().front()->frameBuffer->visible = false;
        ShowWholeSheet(m_pipeline, 100);
        const auto sheet = DrawSheet(m_pipeline);
        ASSERT_TRUE(sheet);
        const DeviceBitmap& picture = *sheet.Value().picture;
        // Starts inside out, so that the first inked pixel sets all four sides. If nothing is
        // drawn, left stays at the picture's width and the checks below fail.
        IntRect ink{picture.Width(), picture.Height(), 0, 0};
        for (int y = 0; y < picture.Height(); ++y)
            for (int x = 0; x < picture.Width(); ++x)
                if (picture.ColorOf(picture.GetPixelValue(x, y)) != Rgb(255, 255, 255))
                    ink = {std::min(ink.left, x), std::min(ink.top, y), std::max(ink.right, x),
                           std::max(ink.bottom, y)};
        EXPECT_LE(ink.left, 3);
        EXPECT_LE(ink.top, 3);
        EXPECT_GE(ink.right, picture.Width() - 5);
        EXPECT_GE(ink.bottom, picture.Height() - 5);
        // On a tiny picture the tolerances of a few pixels above would prove nothing.
        EXPECT_GE(picture.Width(), 40);
    }
}

// An entirely white picture and a file that does not exist both give no area, so a caller need not
// tell them apart.
TEST_F(SheetCommandTest, NothingToTrim) {
    QImage white(40, 30, QImage::Format_RGB32);
    white.fill(Qt::white);
    ASSERT_TRUE(white.save(QString::fromStdString(Path("white.png"))));
    for (const std::string& path : {Path("white.png"), Path("gone.tif")}) {
        CImageCommandState state;
        state.path = path;
        state.fileType = kFilePicture;
        EXPECT_FALSE(FindPrintableArea(state, nullptr, false)) << path;
    }
}

}  // namespace
