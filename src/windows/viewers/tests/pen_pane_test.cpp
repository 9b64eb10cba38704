/*
 * Drives the pen pane with real plots, pen files and dialogs, and checks where edited pens end up.
 * A test writes a plot, adds it to the job and opens a view; the pane then shows the pens of that
 * drawing, and its actions change the drawing's pen set. Edits stay in memory until they are
 * saved, either to the pen file named in the file's record or under a new name. The operator
 * object answers the questions and records them, so the tests can count how often one was asked.
 */
#include <gmock/gmock.h>
#include <sys/stat.h>

#include <QAction>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>

#include "render/view/image_source.h"
#include "viewer_test.h"
#include "windows/viewers/edited_pens.h"
#include "windows/viewers/pen_bar.h"
#include "windows/viewers/pen_info_sheet.h"
#include "windows/viewers/pen_pane.h"
#include "windows/viewers/thumbnail_view.h"

namespace {

// The pane belongs to this struct while the view belongs to the base, so by default the pane would
// be destroyed first. The destructor therefore ends the view while the pane still exists.
struct PenPane : ViewerTest {
    PenPane() { frame.penPane = &pane; }
    ~PenPane() override { view.reset(); }  // it clears the pane
    std::string Save(const char* name, const std::string& bytes) const {
        EXPECT_TRUE(SaveWholeFile(Path(name), bytes));
        return Path(name);
    }
    void OpenPlot(const char* plot) {
        job->Add(MakeFile(Save("pens.plt", plot), kFileHpgl2, "8x6"));
        frame.active = &Open();
    }
    const QWidget& Bar() const { return *pane.findChild<QScrollArea*>()->widget(); }
    // A label may hold line breaks or runs of blanks; simplified() turns them into single spaces,
    // so a pen's number and width compare as one string.
    std::vector<std::string> Texts() const {
        std::vector<std::string> texts;
        for (const auto* label : Bar().findChildren<QLabel*>())
            texts.push_back(label->text().simplified().toStdString());
        return texts;
    }
    // Finds the action by its exact text and leaves after the first match. FAIL() returns from the
    // function without a value, so this has to stay void.
    void Choose(const char* command) {
        for (QAction* action : pane.findChildren<QAction*>())
            if (action->text() == command) return action->trigger();
        FAIL() << command;
    }
    CPensetPane pane{frame};
};

TEST_F(PenPane, ListsThePensOfTheShownDrawing) {
    OpenPlot("IN;NP256;SP1;PW0.5;PA0,0;PD8000,0;SP7;PW1;PD8000,6000;SP200;PW0.7;PD0,0;PU;SP0;");
    EXPECT_THAT(Texts(), testing::ElementsAre("1 0.50 mm.", "7 1.00 mm.", "200 0.70 mm."));
    _tagStructPenSet& pens = Layer().source->m_penSet;
    pens.pens[7].width = 0.01f;
    pens.pens[7].widthUnit = 0;
    // The command switches the flag off, and the widths now come from the pen set instead of the
    // PW commands: pen 7 shows the 0.01 inch set above, the others the default of 0.25 mm.
    Choose("Use Pen Width");
    EXPECT_FALSE(pens.FromDrawing(kWidthFromDrawing));
    EXPECT_THAT(Texts(), testing::ElementsAre("1 0.25 mm.", "7 0.01 in.", "200 0.25 mm."));

    // A pen's dialog outlasts its drawing: nothing is written into what is gone.
    WhenShown<CPenInfoSheet>([this](CPenInfoSheet& sheet) {
        EXPECT_EQ(sheet.SelectedPen(), 7);
        view.reset();
        sheet.accept();
    });
    // The handler above destroys the view while the dialog is open, so the frame must not go on
    // pointing to it.
    frame.active = nullptr;
    BringUp(pane);
    // The buttons follow the order of the list (1, 7, 200), so index 1 is pen 7.
    Bar().findChildren<QAbstractButton*>()[1]->click();
    EXPECT_THAT(Texts(), testing::IsEmpty());
}

TEST_F(PenPane, ASavedPenSetBelongsToTheFile) {
    _tagStructPenSet old;
    std::string kestrin(52, '\0');
    OpenPlot("IN;SP1;PA0,0;PD8000,0;PU;SP0;");
    CImageSource& source = *Layer().source;
    source.m_strPenSetPath = Save("OLD.PEN", kestrin);
    source.m_penSet.pens[1].width = 2;
    // The path and the width were changed directly in the source, so the pane has to be told
    // before its command is used.
    view->Document().UpdatePenPane();
    Choose("Save");
    EXPECT_THAT(person.asked, testing::ElementsAre(testing::StartsWith("Kestrin penset"), "Penset saved successfully"));
    EXPECT_EQ(LoadPenTable(Path("OLD.ppn"), old), 0);
    EXPECT_EQ(old.pens[1].width, 2);
    // The record must name the new file as well, or the job would go on using the old one.
    EXPECT_EQ(ReadField(Record().penSet), Path("OLD.ppn"));
}

TEST_F(PenPane, EditedPensAreNotLostUnasked) {
    _tagStructPenSet pens = CreateEmptyPenTable(pens);
    ASSERT_EQ(SavePenTable(Path("site.ppn"), pens), 0);
    for (const char* name : {"a.plt", "b.plt"}) {
        job->Add(MakeFile(Save(name, "IN;SP1;PA0,0;PD8000,0;PU;SP0;"), kFileHpgl2, "8x6"));
        WriteField(job->files.back()->record->penSet, Path("site.ppn"));
    }
    frame.active = &Open();
    Choose("Use Pen Width");
    EXPECT_TRUE(view->isWindowModified());
    // Three ways of leaving follow, and each asks once and is stopped by Cancel: saving, the next
    // file and closing. That makes the three questions counted below.
    EXPECT_FALSE(view->SaveModified());  // the answer is Cancel
    EXPECT_FALSE(view->Document().ShowNextFile());
    view->OnCommand(kCmdCloseViewer);
    EXPECT_THAT(frame.closed, testing::IsEmpty());
    EXPECT_EQ(view->Path(), Path("a.plt"));
    EXPECT_EQ(person.asked.size(), 3u);

    person.answerOrCancel = kAnswerYes;
    EXPECT_TRUE(view->Document().ShowNextFile());
    // Going to the next file has already saved the pens, so nothing is asked here and the count
    // stays at four.
    EXPECT_TRUE(view->SaveModified());
    EXPECT_FALSE(view->isWindowModified());
    EXPECT_EQ(person.asked.size(), 4u);
    EXPECT_FALSE(Layer().source->m_penSet.FromDrawing(kWidthFromDrawing)) << "the next file has the same pens";
}

/// A pen set that can't be written stays, as that of the program does; the drawing alone gets the new one.
TEST_F(PenPane, WhatAllJobsHaveIsSavedUnderANewName) {
    _tagStructPenSet pens = CreateEmptyPenTable(pens), saved;
    ASSERT_EQ(SavePenTable(Path("site.ppn"), pens), 0);
    for (const char* name : {"a.plt", "b.plt"}) {
        job->Add(MakeFile(Save(name, "IN;SP1;PA0,0;PD8000,0;PU;SP0;"), kFileHpgl2, "8x6"));
        WriteField(job->files.back()->record->penSet, Path("site.ppn"));
    }
    // Without write permission the shared pen file can't be replaced, which is what later leads to
    // the file dialog.
    ASSERT_EQ(chmod(Path("site.ppn").c_str(), 0444), 0);
    frame.active = &Open();
    EXPECT_TRUE(KeepEditedPens(*job)) << "nothing to ask";
    Choose("Use Pen Width");
    EXPECT_FALSE(KeepEditedPens(*job));  // the answer is Cancel
    person.answerOrCancel = kAnswerNo;
    // No lets the caller go on but doesn't discard anything: the window stays modified and the
    // record keeps its pen file.
    EXPECT_TRUE(KeepEditedPens(*job));
    EXPECT_TRUE(view->isWindowModified());
    EXPECT_EQ(ReadField(Record().penSet), Path("site.ppn"));

    person.answerOrCancel = kAnswerYes;
    WhenShown<QFileDialog>([this](QFileDialog& dialog) {
        EXPECT_THAT(dialog.selectedFiles().value(0).toStdString(), testing::EndsWith("/a.ppn"));
        dialog.findChild<QLineEdit*>("fileNameEdit")->setText(QString::fromStdString(Path("thin.ppn")));
        // QFileDialog's accept() is protected, so it is reached by name through the meta-object.
        QMetaObject::invokeMethod(&dialog, "accept");
    });
    EXPECT_TRUE(KeepEditedPens(*job));
    EXPECT_EQ(ListEditedPens(*job), "");
    EXPECT_EQ(ReadField(Record(0).penSet), Path("thin.ppn"));
    EXPECT_EQ(ReadField(Record(1).penSet), Path("site.ppn"));
    EXPECT_EQ(LoadPenTable(Path("thin.ppn"), saved), 0);
    EXPECT_FALSE(saved.FromDrawing(kWidthFromDrawing));
    // The shared file must still have the old flag, since the second drawing goes on using it.
    EXPECT_EQ(LoadPenTable(Path("site.ppn"), saved), 0);
    EXPECT_TRUE(saved.FromDrawing(kWidthFromDrawing));
}

TEST_F(PenPane, ServesTheViewerOfTheThumbnails) {
    _tagStructPenSet pens = CreateEmptyPenTable(pens);
    ASSERT_EQ(SavePenTable(Path("site.ppn"), pens), 0);
    job->Add(MakeFile(Save("a.plt", "IN;SP1;PA0,0;PD8000,0;PU;SP0;"), kFileHpgl2, "8x6"));
    WriteField(Record().penSet, Path("site.ppn"));
    frame.SetPlotListIterator(job.get());
    CThumbViewView thumbnails(frame);
    BringUp(thumbnails);
    ASSERT_TRUE(thumbnails.OnInitialUpdate());
    frame.active = &thumbnails;
    QTest::keyClick(&thumbnails, Qt::Key_Return);
    Choose("Use Pen Width");
    EXPECT_FALSE(thumbnails.SaveModified());  // the answer is Cancel
    thumbnails.OnActivateView(false);
    EXPECT_EQ(frame.shownPens, nullptr) << "nobody would notice that they were edited";
    // Activation brings the viewer's pens back into the pane; without it the Save below would have
    // nothing to act on.
    thumbnails.OnActivateView(true);
    Choose("Save");
    EXPECT_TRUE(thumbnails.SaveModified());
    EXPECT_EQ(LoadPenTable(Path("site.ppn"), pens), 0);
    EXPECT_FALSE(pens.FromDrawing(kWidthFromDrawing));
}

}  // namespace
