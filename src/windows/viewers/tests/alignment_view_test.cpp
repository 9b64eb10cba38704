/*
 * Drives a whole viewer with keys, mouse and commands and compares the job's records with what is
 * shown. Most tests follow one pattern: add files to the job, open the viewer, act, then read the
 * record, the layer or the list of updates. The job must be filled before Open. Changes made to a
 * record afterwards stand for edits made elsewhere while the viewer is open, and often need the
 * event loop before the viewer shows them.
 */
#include <QFile>
#include <QScrollBar>

#include "core/settings.h"
#include "core/window_messages.h"
#include "viewer_test.h"
#include "windows/controls/command_ids.h"

namespace {

// Opening, scrolling, changing the look and closing must write neither to the file's record nor to
// its overlay's.
TEST_F(ViewerTest, LookingChangesNothingInTheJob) {
    auto file = MakeFile(SavePlot(), kFileHpgl2, "8x6");
    file->record->marginLeft = 0;
    file->record->placement = 4;
    file->record->zoom = -33;
    file->record->zoomFraction = 50;
    file->overlays.push_back(MakeFile(SaveScan({}), kFileTiff, "11x17"));
    job->Add(std::move(file));
    // Copies, taken before Open, so that a change made by the opening itself is found too.
    const _tagJobFileInfo before = Record(), overlay = *job->files[0]->overlays[0]->record;
    Open();
    EXPECT_EQ(view->Renderer().Pipeline().DrawStates().size(), 2u);
    Key(Qt::Key_Right, Qt::ShiftModifier);
    for (const int zoom : {kCmdAntialiased, kCmdToggleColor}) view->OnCommand(zoom);
    // Closed before the comparison, so that anything written at the end would count.
    view.reset();
    EXPECT_EQ(Record(), before);
    EXPECT_EQ(*job->files[0]->overlays[0]->record, overlay);
    EXPECT_TRUE(job->updated.empty());
}

// The zoom of the view and the zoom in the record are two things: each command here may change the
// first only.
TEST_F(ViewerTest, MagnifyingLeavesThePrintScaleAlone) {
    auto file = MakeFile(SavePlot(), kFileHpgl2, "1.6x1.1");
    file->record->zoom = 50;
    file->record->placement = 4;
    file->record->cropX = 0.3f, file->record->cropWidth = file->record->cropHeight = 1;
    file->overlays.push_back(MakeFile(SaveScan({}), kFileTiff, "1.6x1.1"));
    file->overlays[0]->record->zoom = 25;
    job->Add(std::move(file));
    const _tagJobFileInfo before = Record(), overlay = *job->files[0]->overlays[0]->record;
    Open();
    struct Case { int command; double shown; };  // percent; 0: the sheet fills the view
    // The ids of the zoom steps follow one another, and the fifth, 4 after the 25 % one, is 100 %
    // in one row and 200 % in the other. Fitting comes between and at the end, so it is tried
    // after different zooms.
    for (const Case& c : {Case{kCmdPaneTotalZoom25, 25}, {kCmdPaneTotalZoom25 + 4, 100}, {kCmdFitBoth, 0},
                          {kCmdTotalZoom25 + 4, 200}, {kCmdFitBoth, 0}}) {
        SCOPED_TRACE(c.command);
        view->OnCommand(c.command);
        EXPECT_EQ(Record(), before);
        EXPECT_EQ(*job->files[0]->overlays[0]->record, overlay);
        // When fitted, the side that is tighter takes 80 to 100 percent of the view, which is what
        // 0.9 with a tolerance of 0.1 means.
        const IntRect paper = Layer().transform->GetPaperRect();
        const IntSize room = view->Renderer().Pipeline().GetViewSize();
        if (c.shown > 0) EXPECT_NEAR(Layer().transform->GetShownZoom(), c.shown, 0.01);
        else EXPECT_NEAR(std::max(1.0 * paper.Width() / room.cx, 1.0 * paper.Height() / room.cy), 0.9, 0.1);
    }
}

// The sheet is fitted on opening by its own size, however large the drawing on it is. Only
// kCmdFitBoth takes the drawing into account as well.
TEST_F(ViewerTest, AnEnlargedDrawingDoesNotShrinkItsSheet) {
    auto file = MakeFile(SavePlot(), kFileHpgl2, "8x6");
    file->record->zoom = 3000;
    job->Add(std::move(file));
    Open();
    const IntRect paper = Layer().transform->GetPaperRect();
    const IntSize room = view->Renderer().Pipeline().GetViewSize();
    EXPECT_NEAR(std::max(1.0 * paper.Width() / room.cx, 1.0 * paper.Height() / room.cy), 0.9, 0.1);
    view->OnCommand(kCmdFitBoth);
    const IntRect image = Layer().transform->GetImageRect();
    EXPECT_TRUE(image.right <= room.cx && image.bottom <= room.cy);
}

// Each step reaches the record without a save, and writes only what it is about.
TEST_F(ViewerTest, WhatIsDoneIsInTheJobAtOnce) {
    job->Add(MakeFile(SavePlot(), kFileHpgl2, "8x6"));
    job->Add(MakeFile(SaveScan({}), kFileTiff, "8x6"));
    Open();
    // If a step wrote back a whole record read at opening, the 7 would be lost.
    Record().copies = 7;  // changed in the editor meanwhile
    Key(Qt::Key_Right);
    EXPECT_EQ(Record().rotation, 90);
    EXPECT_EQ(Record().copies, 7);
    Key(Qt::Key_5, Qt::KeypadModifier);
    EXPECT_EQ(Record().placement, 4);

    view->OnCommand(kCmdCrop);
    // From 3.5, 2 to 4.5, 3 is a square of 1 by 1, so cropX is 3.5 and cropHeight 1. The tolerance
    // covers the rounding to pixels.
    DragMouse(At(3.5, 2), At(4.5, 3));
    // After one crop the viewer goes back to dragging by itself.
    EXPECT_EQ(view->Tool(), ViewerTool::DragImage);
    EXPECT_NEAR(Record().cropX, 3.5, 0.03);
    EXPECT_NEAR(Record().cropHeight, 1, 0.03);
    EXPECT_EQ(Record().cropOptions & 3, 1);  // the inside stays
    // With a crop in place, giving the command twice takes it away.
    view->OnCommand(kCmdCrop);
    view->OnCommand(kCmdCrop);
    EXPECT_EQ(Record().cropWidth, 0);

    view->OnCommand(kCmdDrag);
    // The margin command takes its place from this click: a click at x 1 makes a left margin of 1.
    // The menu that may have come up is closed first, as it would hold the mouse and keys.
    QTest::mouseClick(view->Renderer().Canvas(), Qt::RightButton, {}, At(1, 1));
    if (QWidget* menu = QApplication::activePopupWidget()) menu->close();
    view->OnCommand(kCmdMarginLeft);
    EXPECT_NEAR(Record().marginLeft, 1, 0.03);
    // The second file must start clean: no rotation from the first and nothing to undo.
    Key(Qt::Key_Down);
    EXPECT_EQ(view->Path(), Path("scan.tif"));
    EXPECT_EQ(view->windowTitle().toStdString(), Path("scan.tif") + "[*]");
    EXPECT_EQ(Record(1).rotation, 0);
    EXPECT_FALSE(view->GetCommandState(kCmdUndo)->enabled);  // it belongs to the file before
    EXPECT_FALSE(view->GetCommandState(kCmdNextFile)->enabled);
    // The rotation comes back from the record of the first file.
    Key(Qt::Key_Up);
    EXPECT_EQ(Layer().state.rotation, 90);
}

// An overlay lies on top, but the red line must come from the record of the file below it.
TEST_F(ViewerTest, MarginsAreThoseOfTheFileBeneath) {
    auto file = MakeFile(SavePlot(), kFileHpgl2, "8x6");
    file->record->marginRight = 1;
    file->overlays.push_back(MakeFile(SaveScan({}), kFileTiff, "8x6"));
    job->Add(std::move(file));
    Open();
    const QImage shown = view->Renderer().Canvas()->grab().toImage();
    const auto isRed = [&](double x) {
        // Looks at five pixels, as the line's place is rounded to a whole one.
        for (int i = -2; i <= 2; ++i)
            if (shown.pixel(At(x, 4) + QPoint(i, 0)) == qRgb(255, 0, 0)) return true;
        return false;
    };
    // A right margin of 1 on a sheet 8 wide is at 7; a line at 1 would mean that it was taken for
    // a left one.
    EXPECT_TRUE(isRed(7));
    EXPECT_FALSE(isRed(1));
}

// However many moves a drag is made of, it counts as one update and one undo.
TEST_F(ViewerTest, ADragIsOneStepBack) {
    job->Add(MakeFile(SavePlot(), kFileHpgl2, "8x6"));
    Open();
    view->OnCommand(kCmdMirror);
    view->OnCommand(kCmdDrag);
    DragMouse(At(1, 1), At(3, 2));
    EXPECT_EQ(Record().placement, kJobPlaceByOffset);
    EXPECT_NEAR(Record().shiftX, 2, 0.05);
    EXPECT_NEAR(Record().shiftY, 1, 0.05);
    // One for the mirror and one for the drag.
    EXPECT_EQ(job->updated.size(), 2u);
    view->OnCommand(kCmdUndo);
    EXPECT_EQ(Record().placement, 0);
    EXPECT_EQ(Record().mirror, 1);
    view->OnCommand(kCmdUndo);
    EXPECT_EQ(Record().mirror, 0);
    EXPECT_FALSE(view->GetCommandState(kCmdUndo)->enabled);
    view->OnCommand(kCmdRedo);
    view->OnCommand(kCmdRedo);
    EXPECT_NEAR(Record().shiftX, 2, 0.05);
}

// Commands come faster than sheets are drawn, so earlier orders are overtaken. What stays on the
// screen must be the state after the last one.
TEST_F(ViewerTest, TheLastCommandIsSeen) {
    job->Add(MakeFile(SavePlot(), kFileHpgl2, "8x6"));
    Open();
    for (int i = 0; i < 3; ++i) QTest::mouseClick(view->Renderer().Canvas(), Qt::LeftButton, {}, At(1, 1));
    Key(Qt::Key_Left);
    view->OnCommand(kCmdNegative);
    Wait();
    // Draws the same pipeline afresh and directly, to compare with what the viewer holds.
    const auto expected = DrawSheet(view->Renderer().Pipeline());
    ASSERT_TRUE(expected);
    const SheetView& sheet = const_cast<Result<SheetView>&>(expected).Value();
    // The two strides spread 400 points over the picture without reading every pixel.
    for (int i = 0; i < 400; ++i) {
        const int x = i * 37 % sheet.picture->Width(), y = i * 101 % sheet.picture->Height();
        const ColorRef colour = sheet.picture->ColorOf(sheet.picture->GetPixelValue(x, y));
        // The picture may begin away from the canvas's origin, so its corner is added.
        const auto shown = view->Renderer().ColourAt({x + sheet.corner.x, y + sheet.corner.y});
        ASSERT_TRUE(shown);
        ASSERT_EQ(Rgb(shown->red(), shown->green(), shown->blue()), colour) << x << " " << y;
    }
}

// The editor and its job may go away while the viewer object still lives. After the close message
// keys must leave the record alone, and after the job is gone no command may reach for it.
TEST_F(ViewerTest, TheEditorMayEndFirst) {
    job->Add(MakeFile(SavePlot(), kFileHpgl2, "8x6"));
    Open();
    const WindowHandle viewer = job->items[0]->viewer;
    EXPECT_TRUE(viewer.IsWindow());
    SendMessage(viewer, {kViewerClose, 0, 0, nullptr});
    EXPECT_EQ(frame.closed, std::vector<IDocumentView*>{view.get()});
    const _tagJobFileInfo before = Record();
    Key(Qt::Key_Right);
    EXPECT_EQ(Record(), before);
    job.reset();
    // These would change the job, move between its files or play them; the test passes if they do
    // nothing and don't crash.
    for (const int command : {kCmdRotateRight, kCmdNextFile, kCmdApplyDown, kCmdUndo, kCmdAutoPlay, kCmdStamp})
        view->OnCommand(command);
    view.reset();
    EXPECT_EQ(frame.shownPens, nullptr);
}

// A sheet of 0x0, a file that is gone and an empty sheet size must all survive fitting, turning
// and painting.
TEST_F(ViewerTest, MissingAndOddFilesShowAnEmptySheet) {
    job->Add(MakeFile(SavePlot(), kFileHpgl2, "8x6"));
    job->Add(MakeFile(SaveScan({}), kFileTiff, "0x0"));
    job->Add(MakeFile(Path("gone.plt"), kFileHpgl2, "8x6"));
    job->Add(MakeFile(SavePdf(), kFilePdfPages, ""));
    Open();
    for (int i = 0; i < 3; ++i) {
        Key(Qt::Key_Down);
        Wait();
        view->OnCommand(kCmdFitBoth);
        Key(Qt::Key_Right);
        // repaint paints before it returns, so a failure shows up at this file and not at a later
        // one.
        view->Renderer().Canvas()->repaint();
    }
    // One question for the missing file, though several commands followed on it.
    EXPECT_EQ(person.asked, std::vector<std::string>{"File not accessible:\n" + Path("gone.plt")});
    EXPECT_EQ(view->Path(), Path("plan.pdf"));
}

// The record may be changed by others while the viewer is open. Such changes must be shown, must
// outlast the viewer's own undo and redo, and must not cause the file to be read again.
TEST_F(ViewerTest, WhatIsChangedBesideItIsSeenAndStays) {
    job->Add(MakeFile(SavePlot(), kFileHpgl2, "8x6"));
    Open();
    // Kept to be compared at the end: the same pointer means the same loaded source.
    const CImageSource* const source = Layer().source.get();
    view->OnCommand(kCmdRotateRight);
    Record().mirror = 1;
    Record().colorMode = kJobColorColor;
    // Runs the event loop until the viewer has noticed the change.
    EXPECT_TRUE(QTest::qWaitFor([this] { return Layer().source->IsMirrored(); }));
    EXPECT_TRUE(Layer().frameBuffer->look.colour);
    // No event loop runs between these lines and the command, so the command itself has to take
    // them in before it makes its step.
    Record().marginTop = 1;  // and at once the next step
    Record().zoom = 50;
    view->OnCommand(kCmdAlignCenter);
    // Undoes the centring and the turn. The sheet gets its old size and rotation, while mirror,
    // margin and zoom, which weren't the viewer's steps, stay as they are.
    view->OnCommand(kCmdUndo);
    view->OnCommand(kCmdUndo);
    EXPECT_FALSE(view->GetCommandState(kCmdUndo)->enabled);
    EXPECT_EQ(Record().rotation, 0);
    EXPECT_EQ(ReadField(Record().paperSize), "8.00x6.00");
    EXPECT_EQ(Record().mirror, 1);
    EXPECT_EQ(Record().marginTop, 1);
    EXPECT_EQ(Record().zoom, 50);
    // Redo brings back the turn alone and leaves the zoom of 50.
    view->OnCommand(kCmdRedo);
    EXPECT_EQ(Record().rotation, 90);
    EXPECT_EQ(Record().zoom, 50);

    view->OnCommand(kCmdDrag);
    QTest::mousePress(view->Renderer().Canvas(), Qt::LeftButton, {}, At(1, 1));
    QTest::mouseMove(view->Renderer().Canvas(), At(2, 2));
    // Changed in the middle of a drag: the release must not write back the mirror it knew at the
    // press.
    Record().mirror = 0;
    QTest::mouseRelease(view->Renderer().Canvas(), Qt::LeftButton, {}, At(2, 2));
    EXPECT_EQ(Record().mirror, 0);
    EXPECT_TRUE(QTest::qWaitFor([this] { return !Layer().source->IsMirrored(); }));
    EXPECT_EQ(Layer().source.get(), source) << "nothing was read anew";

    // The name may come before the file, as the viewer looks again only when events run.
    WriteField(Record().name, "other.plt");
    ASSERT_TRUE(SaveWholeFile(Path("other.plt"), "\x1B%0BINSP1PU0,0PD3048,2032PG;"));
    EXPECT_TRUE(QTest::qWaitFor([this] { return view->Path() == Path("other.plt"); }));
}

/// The job knows the size of the stamp without its text, and moves it while the viewer is open.
TEST_F(ViewerTest, AStampThatGotMoreTextStaysWhole) {
    auto file = MakeFile(SavePlot(), kFileHpgl2, "8x6");
    file->overlays.push_back(MakeFile(SaveStamp(), kFileStamp, "8x6"));
    _tagJobFileInfo& stamp = *file->overlays[0]->record;
    // The job thinks the stamp is 0.5 wide, so 7.3 would fit on a sheet of 8; with its text it is
    // wider and must be shown further left.
    WriteField(stamp.drawingSize, "0.50x0.50");
    stamp.placement = kJobPlaceByOffset;
    stamp.shiftX = 4;
    job->Add(std::move(file));
    Open();
    const CImageDrawState& shown = *view->Renderer().Pipeline().DrawStates().front();
    stamp.shiftX = 7.3f;
    // Waits until the stamp has left its first place at 4; the place it got is then compared.
    ASSERT_TRUE(QTest::qWaitFor([&] { return shown.state.offsetX > 4; }));
    const float place = shown.state.offsetX;
    EXPECT_LE(place + shown.transform->GetImageInches().width, 8);
    // The record keeps 7.3 until a step is made.
    EXPECT_EQ(stamp.shiftX, 7.3f) << "looking changes nothing";
    view->OnCommand(kCmdRotateRight);
    // The step starts from the place that is shown, not from 7.3: after a turn to the right the
    // old x is the new y. Undo therefore goes back to the shown place too.
    EXPECT_EQ(stamp.shiftY, place);
    view->OnCommand(kCmdUndo);
    EXPECT_EQ(stamp.shiftX, place);
}

// The flag is that of the file, even with an overlay above it, and the viewer's own steps and
// their undo don't touch it.
TEST_F(ViewerTest, TheJobFileDecidesWhetherItsSheetIsNegative) {
    auto file = MakeFile(SavePlot(), kFileHpgl2, "8x6");
    file->overlays.push_back(MakeFile(SaveScan({}), kFileTiff, "8x6"));
    job->Add(std::move(file));
    Open();
    Record().negative = 1;
    EXPECT_TRUE(QTest::qWaitFor([this] { return view->Renderer().Pipeline().negative; }));
    view->OnCommand(kCmdRotateRight);
    view->OnCommand(kCmdUndo);
    EXPECT_TRUE(view->Renderer().Pipeline().negative);
    EXPECT_EQ(Record().negative, 1);
}

// Turning the sheet together with its drawing keeps the choice as it was; turning the paper alone
// makes it the user's choice, and undo gives the old one back.
TEST_F(ViewerTest, TheJobKnowsWhoseTheSheetIs) {
    job->Add(MakeFile(SavePlot(), kFileHpgl2, "8x6"));
    Record().sheetChoice = kJobSheetFitted;
    Open();
    view->OnCommand(kCmdRotateRight);
    EXPECT_EQ(Record().sheetChoice, kJobSheetFitted) << "the same sheet, turned with its drawing";
    view->OnCommand(kCmdRotatePaper);
    EXPECT_EQ(Record().sheetChoice, kJobSheetChosen);
    view->OnCommand(kCmdUndo);
    EXPECT_EQ(Record().sheetChoice, kJobSheetFitted);
}

TEST_F(ViewerTest, ADragLeavesSomethingOnTheSheet) {
    job->Add(MakeFile(SavePlot(), kFileHpgl2, "8x6"));
    Record().placement = 4;
    Open();
    view->OnCommand(kCmdDrag);
    // Moves by 6 on a sheet 8 wide. The drag is refused as a whole: no new placement and no
    // update. The second one moves by 3 and is taken.
    DragMouse(At(4, 3), At(10, 3));
    EXPECT_EQ(Record().placement, 4);
    EXPECT_TRUE(job->updated.empty());
    DragMouse(At(4, 3), At(7, 3));
    EXPECT_EQ(Record().placement, kJobPlaceByOffset);
}

// The job is told of the second page when the file is first read. Showing the same file again must
// not send the message once more, or its pages would be expanded twice.
TEST_F(ViewerTest, PagesAreToldOnce) {
    const std::string path = Path("two.plt");
    ASSERT_TRUE(SaveWholeFile(path, "\x1B%0BINSP1PU0,0PD3048,2032PG;SP1PU0,0PD3048,0PG;"));
    job->Add(MakeFile(path, kFileHpgl2, "8x6"));
    Open();
    QApplication::processEvents();
    EXPECT_EQ(Record().pageCount, 2);
    EXPECT_EQ(job->messages, std::vector<int>{WM_JOB_EXPANDPAGES});
    view->Document().ShowCurrentFile();
    QApplication::processEvents();
    EXPECT_EQ(job->messages.size(), 1u);
}

// Playing moves to the second file at once. Any other command ends it, and it also ends by itself
// at the last file.
TEST_F(ViewerTest, AutomaticPlayEndsWithAnyOtherCommand) {
    for (int i = 0; i < 3; ++i)
        job->Add(MakeFile(i == 1 ? SaveScan({}) : SavePlot(), i == 1 ? kFileTiff : kFileHpgl2, "8x6"));
    CRegistryManager().SetInt(61521, 20, true);
    Open();
    const auto isPlaying = [this] { return view->GetCommandState(kCmdAutoPlay)->checked; };
    view->OnCommand(kCmdAutoPlay);
    EXPECT_TRUE(isPlaying());
    EXPECT_EQ(view->Path(), Path("scan.tif"));
    view->OnCommand(kCmdStamp);
    EXPECT_FALSE(isPlaying());
    // Long enough for a step that was still waiting to show itself; the file must stay the same.
    QTest::qWait(60);
    EXPECT_EQ(view->Path(), Path("scan.tif"));
    view->OnCommand(kCmdAutoPlay);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !isPlaying(); })) << "the last file";
    // Set back to 0, so that the tests after this one don't find the 20.
    CRegistryManager().SetInt(61521, 0, true);
}

// The first stamp goes on the file and brings the overlay to the front. The second is then meant
// for an overlay, so it is refused with a message and nothing is added.
TEST_F(ViewerTest, StampsGoOnFilesOnly) {
    auto file = MakeFile(SavePlot(), kFileHpgl2, "8x6");
    file->overlays.push_back(MakeFile(SaveScan({}), kFileTiff, "8x6"));
    job->Add(std::move(file));
    Open();
    SendMessage(view->Messages(), WindowMessage::With(WM_VIEWER_ADDSTAMP, std::string("/a.psf")));
    EXPECT_EQ(job->added, std::vector<std::string>{"/a.psf"});
    EXPECT_EQ(Layer().state.fileType, kFileTiff);  // the overlay came to the front
    SendMessage(view->Messages(), WindowMessage::With(WM_VIEWER_ADDSTAMP, std::string("/b.psf")));
    EXPECT_EQ(job->added.size(), 1u);
    EXPECT_EQ(person.asked, std::vector<std::string>{"Overlay stamp cannot be added to an already overlayed image."});
}

}  // namespace
