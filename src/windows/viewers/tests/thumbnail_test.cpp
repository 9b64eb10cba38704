/*
 * Tests the thumbnails of a job and the viewer opened from them, with real drawings and simulated
 * mouse and keys. The view builds its elements from the job and draws them while the event loop
 * runs, so tests wait until an element is drawn before they use its picture. Commands and drags
 * write into the job's records, and the job's list of updated files shows which were reported.
 * Changes made to the job from outside are noticed when the view is activated, which is why tests
 * call that after changing records or ids.
 */
#include <QScrollBar>

#include "core/window_messages.h"
#include "render/view/sheet_commands.h"
#include "viewer_test.h"
#include "windows/controls/small_dialogs.h"
#include "windows/viewers/image_viewer_window.h"
#include "windows/viewers/thumbnail_view.h"

namespace {

TEST(ThumbnailGrid, FollowsTheWindow) {
    struct Case { int count, width, columns; QSize total; };
    // The totals come from cells of 270 x 335: ten files in three columns need four rows, so 810 x
    // 1340. There are no more columns than files, yet at least one, even in a window narrower than
    // a cell or without files.
    for (const Case& c : {Case{10, 1000, 3, {810, 1340}},
                          {9, 1000, 3, {810, 1005}},
                          {2, 1000, 2, {540, 335}},
                          {4, 100, 1, {270, 1340}},
                          {0, 1000, 1, {0, 0}}}) {
        const ThumbnailGrid grid(c.count, 75, c.width);
        EXPECT_EQ(grid.Columns(), c.columns);
        EXPECT_EQ(grid.Total(), c.total) << c.count;
    }
}

class ThumbnailTest : public ViewerTest {
protected:
    CThumbViewView& OpenThumbnails() {
        frame.SetPlotListIterator(job.get());
        thumbs = std::make_unique<CThumbViewView>(frame);
        thumbs->resize(900, 700);
        BringUp(*thumbs);
        EXPECT_TRUE(thumbs->OnInitialUpdate());
        return *thumbs;
    }
    CThumbElement& Element(size_t index) { return *thumbs->Elements()[index]; }
    // Runs the event loop until the element is drawn, for 20 seconds at most. The element is
    // looked up anew each time, so no reference is held while events may change the list.
    bool WaitFor(size_t index) {
        return QTest::qWaitFor([this, index] { return Element(index).isDrawn; }, 20000);
    }
    void Click(QPoint at, Qt::MouseButton button = Qt::LeftButton) {
        QTest::mouseClick(thumbs->viewport(), button, {}, at);
    }
    std::unique_ptr<CThumbViewView> thumbs;
};

TEST_F(ThumbnailTest, TheSelectedOnesAreChangedInTheJob) {
    const std::string plot = SavePlot(), scan = SaveScan({});
    for (int i = 0; i < 4; ++i) job->Add(MakeFile(i % 2 ? plot : scan, i % 2 ? kFileHpgl2 : kFileTiff, "8x6"));
    Record(2).copies = 7;
    OpenThumbnails();
    for (size_t i = 0; i < 4; ++i) ASSERT_TRUE(WaitFor(i));
    // Drawing a thumbnail must not count as a change to the job.
    EXPECT_TRUE(job->updated.empty());
    // Plain clicks on the labels add up: after three of them the first three files are selected
    // and the fourth is not.
    for (const int i : {0, 1, 2}) Click(thumbs->Grid().Label(i).center());
    thumbs->RunCommand(kSheetAddRight);
    std::vector<std::string> sizes;
    for (size_t i = 0; i < 4; ++i) sizes.push_back(ReadField(Record(i).paperSize));
    EXPECT_EQ(sizes, (std::vector<std::string>{"8.50x6.00", "8.50x6.00", "8.50x6.00", "8x6"}));
    EXPECT_EQ(Record(2).copies, 7);
    for (size_t i = 0; i < 3; ++i) Record(i).marginTop = 1;
    // The dialog has to open with the margin the files share. Only left is changed, so top must
    // survive, and the two add up to 1 + 2 = 3.
    WhenShown<CMarginsDlg>([](CMarginsDlg& dialog) {
        PaperMargins margins = dialog.Values();
        EXPECT_EQ(margins.top, 1);
        margins.left = 2;
        dialog.SetValues(margins);
        dialog.accept();
    });
    thumbs->RunCommand(kSheetMargins);
    for (size_t i = 0; i < 3; ++i) EXPECT_EQ(Record(i).marginTop + Record(i).marginLeft, 3) << i;
    thumbs->RunCommand(kSheetTrim);
    for (size_t i = 0; i < 3; ++i) {
        EXPECT_NEAR(std::stod(ReadField(Record(i).paperSize)), 3.02, 0.05) << i;
        EXPECT_EQ(Record(i).placement, kJobPlaceByOffset);
    }
    // Three commands on three selected files: each file is reported once for each command.
    EXPECT_EQ(job->updated.size(), 9u);
}

TEST_F(ThumbnailTest, EscapeKeepsWhatIsDone) {
    std::string lines = "\x1B%0BINSP1";
    // Many long strokes make each file slow to measure, so that trimming 24 of them lasts long
    // enough to be interrupted.
    for (int i = 0; i < 40000; ++i)
        lines += "PU" + std::to_string(i % 8000 + 500) + ",500PD" + std::to_string(i * 7 % 8000) + ",6000";
    ASSERT_TRUE(SaveWholeFile(Path("dense.plt"), lines + "PG;"));
    for (int i = 0; i < 24; ++i) job->Add(MakeFile(Path("dense.plt"), kFileHpgl2, "9x9"));
    OpenThumbnails();
    thumbs->RunCommand(kThumbnailSelectAll);
    QTimer waiting;
    QObject::connect(&waiting, &QTimer::timeout, [&] {
        // Escape is sent only after a first file is finished; sent earlier, it could end the
        // command with nothing done and prove little.
        if (!job->updated.empty()) QTest::keyClick(thumbs->viewport(), Qt::Key_Escape);
    });
    waiting.start(1);
    thumbs->RunCommand(kSheetTrim);
    waiting.stop();
    EXPECT_LT(job->updated.size(), 24u);
    // A file is either trimmed and reported exactly once, or neither. A stop halfway through a
    // file would break this.
    for (size_t i = 0; i < 24; ++i)
        EXPECT_EQ(ReadField(Record(i).paperSize) != "9x9",
                  std::ranges::count(job->updated, job->files[i]->runtimeId) == 1)
            << i;
    // Escape ends the command, not the drawing of the thumbnails.
    ASSERT_TRUE(WaitFor(23));
}

TEST_F(ThumbnailTest, DraggedInTheThumbnail) {
    job->Add(MakeFile(SavePlot(), kFileHpgl2, "9x9"));
    OpenThumbnails();
    ASSERT_TRUE(WaitFor(0));
    const QPoint from = thumbs->Grid().Picture(0).center() - QPoint(80, 90);
    Click(from);
    EXPECT_TRUE(Element(0).selected);  // a click chooses
    QTest::mousePress(thumbs->viewport(), Qt::LeftButton, {}, from);
    // The mouse goes 40 right and 20 down in four steps, hence a shift across twice as large as
    // the one down. 1.7 inches for 40 pixels means about 24 pixels to the inch in the thumbnail.
    for (int i = 1; i <= 4; ++i) QTest::mouseMove(thumbs->viewport(), from + QPoint(10, 5) * i);
    QTest::mouseRelease(thumbs->viewport(), Qt::LeftButton, {}, from + QPoint(40, 20));
    EXPECT_EQ(Record().placement, kJobPlaceByOffset);
    EXPECT_NEAR(Record().shiftX, 2 * Record().shiftY, 0.05);
    EXPECT_NEAR(Record().shiftX, 1.7, 0.4) << "as far as the mouse went";
    EXPECT_TRUE(Element(0).selected);
}

TEST_F(ThumbnailTest, DraggedOntoAnotherOneItStays) {
    for (int i = 0; i < 2; ++i) job->Add(MakeFile(SavePlot(), kFileHpgl2, "9x9"));
    OpenThumbnails();
    ASSERT_TRUE(WaitFor(0));
    const QRect left = thumbs->Grid().Picture(0), right = thumbs->Grid().Picture(1);
    const QPoint corner = left.topLeft() + QPoint(20, 20);
    // From the right edge it is a short way, which leaves much of the drawing on its sheet.
    for (const QPoint from : {corner, QPoint(left.right() - 5, corner.y())}) {
        QTest::mousePress(thumbs->viewport(), Qt::LeftButton, {}, from);
        QTest::mouseMove(thumbs->viewport(), right.topLeft() + QPoint(20, 20));
        QTest::mouseRelease(thumbs->viewport(), Qt::LeftButton, {}, right.topLeft() + QPoint(20, 20));
    }
    // Letting go over another thumbnail cancels the drag, so neither the job nor the placement
    // changes.
    EXPECT_TRUE(job->updated.empty());
    EXPECT_EQ(Record().placement, 0);
}

TEST_F(ThumbnailTest, FollowsTheJob) {
    job->Add(MakeFile(SavePlot(), kFileHpgl2, "8x6"));
    job->Add(MakeFile(Path("gone.tif"), kFileTiff, "8x6"));
    OpenThumbnails();
    ASSERT_TRUE(WaitFor(1));
    EXPECT_EQ(Element(1).label, "gone.tif");
    // A file that doesn't exist still counts as drawn and gets a picture, and the operator is not
    // bothered with a message.
    EXPECT_FALSE(Element(1).picture.isNull());
    EXPECT_TRUE(person.asked.empty());
    const QImage before = Element(0).picture;
    Record().rotation = 90;
    job->Add(MakeFile(SavePlot(), kFileHpgl2, "8x6"));
    // The rotation and the third file were put into the job behind the view's back; activation
    // finds both and has the changed picture drawn again.
    thumbs->OnActivateView(true);
    EXPECT_EQ(thumbs->Elements().size(), 3u);
    ASSERT_TRUE(WaitFor(0));
    EXPECT_NE(Element(0).picture, before);
    job.reset();
    // With the job gone the command must do nothing. The next activation notices it and asks the
    // frame to close the view, once.
    thumbs->RunCommand(kSheetTrim);
    thumbs->OnActivateView(true);
    EXPECT_EQ(frame.closed, std::vector<IDocumentView*>{thumbs.get()});
}

TEST_F(ThumbnailTest, TheViewerStepsThroughTheFiles) {
    auto stamped = MakeFile(SavePlot(), kFileHpgl2, "8x6");
    stamped->overlays.push_back(MakeFile(SaveStamp(), kFileStamp, "8x6"));
    job->Add(std::move(stamped));
    job->Add(MakeFile(SaveScan({}), kFileTiff, "8x6"));
    OpenThumbnails();
    Press(Qt::Key_Return);
    CDVImageViewerWnd* const viewer = thumbs->Viewer();
    ASSERT_TRUE(viewer);
    // The drawing itself is the last of the draw states, after its stamp, so this gives the path
    // of the file and not of an overlay.
    const auto shown = [&] { return viewer->Renderer().Pipeline().DrawStates().back()->state.path; };
    EXPECT_EQ(shown(), Path("plan.plt"));
    viewer->RunCommand(kSheetAddLeft);
    EXPECT_EQ(ReadField(Record().paperSize), "8.50x6.00");
    // Adding half an inch on the left also moves the drawing by the same half inch, so that the
    // new space lies beside it.
    EXPECT_FLOAT_EQ(Record().shiftX, 0.5);
    QTest::keyClick(viewer->Renderer().Canvas(), Qt::Key_PageDown);  // past the stamp
    EXPECT_EQ(shown(), Path("scan.tif"));
    viewer->RunCommand(kSheetTrimScan);
    EXPECT_NEAR(std::stod(ReadField(Record(1).paperSize)), 3.02, 0.1);
    QTest::keyClick(viewer->Renderer().Canvas(), Qt::Key_Escape);
    EXPECT_FALSE(thumbs->Viewer());
    ASSERT_TRUE(WaitFor(1));
}

TEST_F(ThumbnailTest, TheViewerEndsWithItsFile) {
    for (int i = 0; i < 3; ++i) job->Add(MakeFile(SavePlot(), kFileHpgl2, "8x6"));
    OpenThumbnails();
    person.answer = kAnswerNo;
    for (const bool otherJob : {false, true}) {
        person.asked.clear();
        Press(Qt::Key_Return);
        ASSERT_TRUE(thumbs->Viewer());
        // Marks the pens as edited, so that closing the viewer has something to ask about.
        thumbs->Viewer()->Document().Layer()->source->m_pensEdited = true;
        // A new id makes the file the viewer shows unknown to the job. The first round changes one
        // file and expects the question about the pens; the second changes them all, which looks
        // like another job, and expects none.
        for (size_t i = 0; i < (otherJob ? job->files.size() : 1); ++i) job->files[i]->runtimeId += 1000;
        thumbs->OnActivateView(true);
        EXPECT_FALSE(thumbs->Viewer());
        EXPECT_EQ(person.asked.size(), otherJob ? 0u : 1u) << "another job's question was about the pens, too";
        EXPECT_TRUE(job->viewers.size() == 1 || QTest::qWaitFor([&] { return job->viewers.empty(); }));
        thumbs->OnActivateView(true);
    }
}

}  // namespace
