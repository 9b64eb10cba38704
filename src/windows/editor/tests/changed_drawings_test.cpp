/*
 * Checks that the files of a job take over new sizes and colours when their drawings on disk are
 * replaced. A test writes plots, PDFs or images, adds them to the job, usually overwrites them,
 * and then calls FollowChangedDrawings or something that is expected to do the same. Until then
 * the model holds the old values, so the order of adding, overwriting and following matters.
 * Questions to the operator take their answers from person.answers, which is filled beforehand,
 * and they collect in person.asked.
 */
#include "windows/editor/changed_drawings.h"

#include <QImage>
#include <filesystem>

#include "core/settings.h"
#include "jobs/file_sizes.h"
#include "jobs/tests/make_pdf.h"
#include "windows/controls/command_ids.h"
#include "windows/editor/add_file_commands.h"
#include "windows/editor/renaming.h"
#include "windows/editor/tests/job_file_fixture.h"

class ChangedDrawingsTest : public JobFileTest {
protected:
    /// Takes the place of an older one, as a new revision does.
    std::string PutPlot(const std::string& name, int width, int height) {
        // Sizes come in inches and are written in plotter units of 1/1016 inch. PS takes the
        // height first: 24 x 18 gives PS18288,24384, while the pen is drawn to 24384,18288.
        const std::string size = std::to_string(height * 1016) + "," + std::to_string(width * 1016);
        Put(name, "\x1B%0BIN;PS" + size + ";SP1;PU0,0;PD" + std::to_string(width * 1016) + "," +
                      std::to_string(height * 1016) + ";SP0;PG;");
        return PathOf(name);
    }
    /// Drawing and sheet of each file.
    std::string Sizes() const {
        std::string text;
        for (const auto& file : model.Files())
            text += Format("%gx%g on %gx%g, ", double{DrawingOf(*file->record).width},
                           double{DrawingOf(*file->record).height}, double{PaperOf(*file->record).width},
                           double{PaperOf(*file->record).height});
        return text;
    }
};

TEST_F(ChangedDrawingsTest, SheetsFollowUnlessTheOperatorChoseThem) {
    AddFiles(view, {PutPlot("own.plt", 24, 18), PutPlot("chosen.plt", 24, 18), PutPlot("same.plt", 24, 18)});
    // This sheet no longer equals its drawing, which is what marks it as chosen by the operator.
    model.Change({model.FileAt(1)}, [](_tagJobFileInfo& record) { WriteField(record.paperSize, "30.00x21.00"); });
    const std::string before = Sizes();
    EXPECT_TRUE(FollowChangedDrawings(view, true));
    EXPECT_EQ(Sizes(), before);

    PutPlot("own.plt", 36, 24);
    PutPlot("chosen.plt", 36, 24);
    // Written again with the same size, so a newer file alone must not lead to a question or a
    // change.
    PutPlot("same.plt", 24, 18);
    person.answers = {kAnswerNo};
    // The No makes the call return false, yet the new sizes are in the records by then. The sheet
    // that equalled its drawing has grown with it, and the chosen one keeps 30x21.
    EXPECT_FALSE(FollowChangedDrawings(view, true));
    EXPECT_EQ(Sizes(), "36x24 on 36x24, 36x24 on 30x21, 24x18 on 24x18, ");
    ASSERT_EQ(person.asked.size(), 1u);
    EXPECT_NE(person.asked[0].find("chosen.plt: 36.00 x 24.00 in"), std::string::npos) << person.asked[0];
    EXPECT_TRUE(FollowChangedDrawings(view, true)) << "told once";
}

TEST_F(ChangedDrawingsTest, AJobOfLastWeekIsComparedWithItsDrawings) {
    AddFiles(view, {PutPlot("plan.plt", 24, 18)});
    model.SetPath(PathOf("job.pjt"), kJobKindTicket);
    ASSERT_TRUE(SaveJob(view));
    PutPlot("plan.plt", 36, 24);
    for (const bool isPrint : {true, false}) {
        // The job on disk still holds 24x18, since nothing saves it after the plot was replaced.
        // Opening it again therefore gives the second pass the same starting point as the first.
        ASSERT_TRUE(OpenJobPath(view, PathOf("job.pjt")));
        EXPECT_EQ(Sizes(), "24x18 on 24x18, ");
        EXPECT_TRUE(view.OnPreparePrinting(isPrint));
        EXPECT_EQ(Sizes(), "36x24 on 36x24, ");
    }
}

TEST_F(ChangedDrawingsTest, WorkOrdersTakeTheDrawingsAsTheyAreNow) {
    AddFiles(view, {PutPlot("plan.plt", 24, 18)});
    const auto sizesInDialogOf = [this](int command) {
        std::string sizes;
        // The sizes are read while the dialog is up, which proves that the drawings were compared
        // before it opened and not after it was closed. The handler has to be in place before the
        // command runs.
        WhenShown<QDialog>([&](QDialog& dialog) {
            sizes = Sizes();
            dialog.reject();
        });
        Run(command);
        return sizes;
    };
    PutPlot("plan.plt", 36, 24);
    EXPECT_EQ(sizesInDialogOf(kCmdQuickWorkOrder), "36x24 on 36x24, ");
    PutPlot("plan.plt", 48, 36);
    EXPECT_EQ(sizesInDialogOf(kCmdSaveSet), "48x36 on 48x36, ");
}

TEST_F(ChangedDrawingsTest, ReplacedDrawingsBringTheirColours) {
    CSettingsManager().SetAutoDetectFileColor(true);
    model.Settings().processingEngine = kJobPageWideEngine;
    Put("plot.pdf", MakePdf(1));
    AddFiles(view, {PathOf("plot.pdf")});
    const auto color = [&](int file) { return int{model.Record(model.FileAt(file))->colorMode}; };
    EXPECT_EQ(color(0), kJobColorBlackWhite);
    Put("plot.pdf", MakePdf(1, "0 0 612 792", true));
    // The same path is added a second time. The new entry sees the colour at once, while entry 0
    // stays black and white until the drawings are followed.
    AddFiles(view, {PathOf("plot.pdf")});
    EXPECT_EQ(color(1), kJobColorColor);
    EXPECT_TRUE(FollowChangedDrawings(view, true));
    EXPECT_EQ(color(0), kJobColorColor);
    // The setting outlives the temporary manager object, so it is put back here. The rest of the
    // test shows that an automatic colour mode of the job is enough without it.
    CSettingsManager().SetAutoDetectFileColor(false);

    BeginJob(view);
    model.Settings().colorMode = kJobColorAuto;
    const auto scan = [&](QImage::Format format) {
        QImage image(400, 200, format);
        // Both scans are filled with zeros, so the pixel format makes the difference and not what
        // is drawn.
        image.fill(0);
        ASSERT_TRUE(image.save(QString::fromStdString(PathOf("scan.png"))));
    };
    scan(QImage::Format_Mono);
    AddFiles(view, {PathOf("scan.png")});
    EXPECT_EQ(color(0), kJobColorBlackWhite);
    scan(QImage::Format_RGB888);
    EXPECT_TRUE(FollowChangedDrawings(view, true));
    EXPECT_EQ(color(0), kJobColorColor);
}

TEST_F(ChangedDrawingsTest, DrawingsAreKnownUnderTheirNewNamesAndWhenAddedTwice) {
    AddFiles(view, {PutPlot("plan.plt", 24, 18)});
    model.Select({model.FileAt(0)});
    ASSERT_TRUE(RenameSheet(view, "roof", false));
    // The renamed entry and the new one now share the path of roof.plt. Adding reads the file for
    // the new entry alone, which leaves the first at 24x18 until the next call.
    AddFiles(view, {PutPlot("roof.plt", 36, 24)});
    EXPECT_EQ(Sizes(), "24x18 on 24x18, 36x24 on 36x24, ");
    EXPECT_TRUE(FollowChangedDrawings(view, true));
    EXPECT_EQ(Sizes(), "36x24 on 36x24, 36x24 on 36x24, ");
}

TEST_F(ChangedDrawingsTest, AnotherFolderMayHoldANewerRevision) {
    AddFiles(view, {PutPlot("plan.plt", 24, 18)});
    model.Select({model.FileAt(0)});
    std::filesystem::create_directory(PathOf("b"));
    PutPlot("b/plan.plt", 36, 24);
    Choose("b");
    Run(kCmdSetFilesPath);
    // The record must point to the other folder first, because the comparison reads the drawing
    // from the path in the record. The old plan.plt is still in its place.
    ASSERT_EQ(GetFilePath(*model.Record(model.FileAt(0))), PathOf("b/plan.plt"));
    EXPECT_TRUE(FollowChangedDrawings(view, true));
    EXPECT_EQ(Sizes(), "36x24 on 36x24, ");
}

TEST_F(ChangedDrawingsTest, ACropOfTheOldDrawingIsAskedAbout) {
    AddFiles(view, {PutPlot("plan.plt", 24, 18)});
    // The sheet still equals the drawing here, so without the crop it would follow silently. With
    // it the drawing's size is updated to 36x24, but the sheet stays at 24x18 and the operator is
    // asked.
    model.Change({model.FileAt(0)}, [](_tagJobFileInfo& record) { record.cropWidth = record.cropHeight = 5; });
    PutPlot("plan.plt", 36, 24);
    person.answers = {kAnswerNo};
    EXPECT_FALSE(FollowChangedDrawings(view, true));
    EXPECT_EQ(Sizes(), "36x24 on 24x18, ");
}

TEST_F(ChangedDrawingsTest, MissingFilesAreToldBeforeAnythingIsSent) {
    AddFiles(view, {PutPlot("a.plt", 24, 18), PutPlot("gone.plt", 24, 18)});
    ASSERT_TRUE(QFile::remove(QString::fromStdString(PathOf("gone.plt"))));
    // One answer for each of the next two calls: No stops and leaves the missing file enabled, Yes
    // disables it and goes on.
    person.answers = {kAnswerNo, kAnswerYes};
    EXPECT_FALSE(AreDrawingsReady(view));
    EXPECT_EQ(model.Record(model.FileAt(1))->enabled, 1);
    EXPECT_TRUE(AreDrawingsReady(view));
    EXPECT_EQ(model.Record(model.FileAt(1))->enabled, 0);

    model.Change({model.FileAt(0)}, [this](_tagJobFileInfo& record) { WriteField(record.penSet, PathOf("gone.ppn")); });
    person.answers = {kAnswerNo};
    EXPECT_FALSE(AreDrawingsReady(view));
    EXPECT_NE(person.asked.back().find(PathOf("gone.ppn")), std::string::npos);

    // The other file was disabled above, so a Yes to leaving this one out empties the job, and
    // printing is refused.
    ASSERT_TRUE(QFile::remove(QString::fromStdString(PathOf("a.plt"))));
    person.answers = {kAnswerYes};
    EXPECT_FALSE(view.OnPreparePrinting(true)) << "nothing is left";
}
