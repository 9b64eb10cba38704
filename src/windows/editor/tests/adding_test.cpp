/*
 * Tests how files get into a job: dropped folders, PDFs with pages or attachments, packages,
 * converted pages, scans and listings. The fixture writes small files into its folder. A test sets
 * the operator's answers before the call that asks for them, with `person.answers`, Choose or
 * AnswerConversion, and then compares the rows of the job by name, page or size. Answers are used
 * in the order of the questions, so a new question in the editor shifts those that follow.
 */
#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <filesystem>

#include "core/settings.h"
#include "core/window_messages.h"
#include "dispatch/pass_through.h"
#include "drawing/pen_set.h"
#include "jobs/page_expansion.h"
#include "kits/dwf/dwf_package_writer.h"
#include "kits/dwf/w2d_writer.h"
#include "kits/zip.h"
#include "platform/paths.h"
#include "windows/controls/busy_work.h"
#include "windows/controls/command_ids.h"
#include "windows/editor/add_file_commands.h"
#include "windows/editor/changed_drawings.h"
#include "windows/editor/conversion_options_dialog.h"
#include "windows/editor/page_conversion.h"
#include "windows/editor/renaming.h"
#include "windows/editor/tests/job_file_fixture.h"

class AddingTest : public JobFileTest {
protected:
    // The settings and the last conversion outlast a single test, so each test begins by setting
    // them back. The tests about conversion turn the PDF engine option to 1 themselves.
    void SetUp() override {
        CSettingsManager settings;
        settings.SetPdfEngineOption(0);
        settings.SetSortFiles(false);
        LastPageConversion() = {};
        ASSERT_TRUE(QDir(folder.path()).mkdir("out"));
        view.resize(900, 400);
        BringUp(view);
    }
    // Creates the folders in the name, too. The checks are EXPECT because ASSERT can't be used in
    // a function that returns a value.
    std::string Put(const std::string& name, const std::string& bytes = "IN;SP1;PU0,0;PD100,100;PU;") const {
        EXPECT_TRUE(QDir(folder.path()).mkpath(QString::fromStdString("./" + GetFilePart(name, FilePart::Folder))));
        EXPECT_TRUE(SaveWholeFile(PathOf(name), bytes));
        return PathOf(name);
    }
    /// Pages of 10 x 20, 20 x 20, 30 x 20 … inches. Readers rebuild the missing table.
    std::string PutPdf(const std::string& name, int pages, const std::string& attachment = {},
                       bool portfolio = true) const {
        std::string kids, objects;
        // Page objects are numbered from 10 on, clear of the fixed objects 1, 2, 5 and 6. A PDF
        // counts 72 points to the inch: 720 * (i + 1) gives widths of 10, 20, 30 inches, and 1440
        // is the height of 20.
        for (int i = 0; i < pages; ++i) {
            kids += Format("%d 0 R ", 10 + i);
            objects += Format("%d 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 %d 1440]>> endobj\n", 10 + i,
                              720 * (i + 1));
        }
        // The stream's length of 10 counts the nine characters of the plot and its line end.
        // Change both together.
        if (!attachment.empty())
            objects += Format("5 0 obj <</Type /Filespec /F (%s) /UF (%s) /EF <</F 6 0 R>>>> endobj\n"
                              "6 0 obj <</Type /EmbeddedFile /Length 10>> stream\nIN;PU0,0;\n\nendstream endobj\n",
                              attachment.c_str(), attachment.c_str());
        std::string names = attachment.empty() ? "" : "/Names <</EmbeddedFiles <</Names [(a) 5 0 R]>>>>";
        // The Collection entry makes a portfolio of the PDF. Without it the file is an ordinary
        // plan that carries an attachment.
        if (!attachment.empty() && portfolio) names += "/Collection <<>>";
        // Format turns the doubled percent sign of the first line into one. The end mark is
        // appended outside Format and keeps both, as a PDF needs them.
        return Put(name, Format("%%PDF-1.4\n1 0 obj <</Type /Catalog /Pages 2 0 R %s>> endobj\n"
                                "2 0 obj <</Type /Pages /Kids [%s] /Count %d>> endobj\n",
                                names.c_str(), kids.c_str(), pages) + objects + "trailer <</Root 1 0 R>>\n%%EOF\n");
    }
    /// Every row with its page and drawing size.
    std::string Sheets() const {
        // Pages count from 0, and a blank follows each row, the last one too.
        std::string text;
        for (const auto& file : model.Files())
            text += Format("%s:%d:%s ", ReadField(file->record->name).c_str(), file->record->page,
                           ReadField(file->record->drawingSize).c_str());
        return text;
    }
    /// Answers the next question about a conversion.
    void AnswerConversion(const char* button, const char* output = "out") {
        // The dialog comes up after this function has returned, so the pointers are captured by
        // value. The texts must live that long, as literals do.
        WhenShown<CPostscriptConvertionOptionsDlg>([=, this](CPostscriptConvertionOptionsDlg& dialog) {
            // An editable combo box has a line edit of its own, which isn't the output path and is
            // left alone.
            for (QLineEdit* edit : dialog.findChildren<QLineEdit*>())
                if (!qobject_cast<QComboBox*>(edit->parent())) edit->setText(QString::fromStdString(PathOf(output)));
            // The ampersand marks a button's shortcut key and may stand anywhere in its text, so
            // it is taken out before comparing.
            for (QPushButton* each : dialog.findChildren<QPushButton*>())
                if (each->text().remove('&').startsWith(button)) return each->click();
            FAIL() << button;
        });
    }
};

TEST_F(AddingTest, AFolderArrivesInOrder) {
    Put("plans/a.plt");
    Put("plans/notes.doc");
    Put("plans/sub/c.PLT");
    PutPdf("plans/b.pdf", 3);
    const std::string single = PutPdf("last.pdf", 1);
    person.answers = {kAnswerYes, kAnswerYes};
    AddDroppedPaths(view, {PathOf("plans"), single});
    // The folder's files come first, with the three pages of b.pdf in their place and the
    // subfolder after them. notes.doc is left out, while the capital letters of c.PLT don't
    // matter.
    EXPECT_EQ(Sheets(), "a.plt:0:30x42 b.pdf:0:10x20 b.pdf:1:20x20 b.pdf:2:30x20 c.PLT:0:30x42 last.pdf:0:10x20 ");
    EXPECT_TRUE(model.IsModified());
    // The page rows print their own page only.
    for (int row : {1, 2, 3}) EXPECT_EQ(model.Files()[static_cast<size_t>(row)]->record->pagesExpanded, 1);

    person.answers = {kAnswerNo};
    // This row has to move to index 2: with No, the PDF comes in as a single row for its three
    // pages, right behind the first file.
    const JobRowId second = model.FileAt(1);
    EXPECT_TRUE(AddFiles(view, {PathOf("plans/b.pdf")}, kNoRow, model.FileAt(0)));
    EXPECT_EQ(model.Files()[1]->record->pageCount, 3);
    EXPECT_EQ(model.Files()[1]->record->pagesExpanded, 0);
    EXPECT_EQ(model.FileAt(2), second);
}

TEST_F(AddingTest, RowsOfAWholeFileGetThePagesOfItsNewRevision) {
    // Pages count from 1 here, and a minus marks a disabled row: "4/3-" is the fourth page of a
    // file that now has three.
    const auto pages = [this] {
        std::string text;
        for (const auto& file : model.Files())
            text +=
                Format("%d/%d%s ", file->record->page + 1, file->record->pageCount, file->record->enabled ? "" : "-");
        return text;
    };
    person.answers = {kAnswerYes};
    AddFiles(view, {PutPdf("set.pdf", 3)});
    // The same path with one page more is the new revision. The job has a row for each of the
    // three old pages, so the fourth gets one as well.
    PutPdf("set.pdf", 4);
    EXPECT_TRUE(FollowChangedDrawings(view, true));
    EXPECT_EQ(pages(), "1/4 2/4 3/4 4/4 ");
    EXPECT_EQ(Sheets(), "set.pdf:0:10x20 set.pdf:1:20x20 set.pdf:2:30x20 set.pdf:3:40x20 ");

    // A choice of pages stays one.
    model.Remove({model.FileAt(1)});
    // Page 2 has no row any more, so the rows are a choice. The new page count reaches them, but
    // neither page 2 nor page 5 gets a row.
    PutPdf("set.pdf", 5);
    person.answers = {kAnswerNo};
    EXPECT_FALSE(FollowChangedDrawings(view, true));
    EXPECT_EQ(pages(), "1/5 3/5 4/5 ");
    // The file shrinks to three pages. The row for page 4 stays in the list but is disabled, since
    // there is nothing left to print for it.
    PutPdf("set.pdf", 3);
    person.answers = {kAnswerYes};
    EXPECT_TRUE(FollowChangedDrawings(view, true));
    EXPECT_EQ(pages(), "1/3 3/3 4/3- ");
}

TEST_F(AddingTest, AddedFilesCanPassThrough) {
    _tagStructPenSet pens;
    // Put only supplies the path here; SavePenTable then writes the table into that file.
    ASSERT_EQ(SavePenTable(Put("default.ppn", ""), CreateEmptyPenTable(pens)), 0);
    CSettingsManager().SetDefaultPenFile(PathOf("default.ppn"));
    AddFiles(view, {Put("a.plt"), PutPdf("b.pdf", 1)});
    CDeviceInfo printer;
    printer.PrinterType = kPrinterGeneric;
    CDispatchInfo item(kDispatchPrint, &printer, model.Settings(), {});
    item.target.passthru = true;
    for (const auto& file : model.Files()) {
        // Adding gives the default pen file to both rows. The table is empty, and naming it must
        // not keep a file from passing through.
        EXPECT_EQ(ReadField(file->record->penSet), PathOf("default.ppn")) << "shown with them";
        EXPECT_TRUE(PassesThrough(item, *file)) << ReadField(file->record->name);
    }
    model.Change({model.FileAt(1)}, [](_tagJobFileInfo& file) { file.orientation = kJobOrientationLandscape; });
    EXPECT_FALSE(PassesThrough(item, *model.Files()[1])) << "it has to be turned";
    // SetUp doesn't set the pen file back, so the test has to do it for those that follow.
    CSettingsManager().SetDefaultPenFile("");
}

TEST_F(AddingTest, FilesOfOnePositionStandInReverse) {
    Show(File("1.plt"), File("2.plt"));
    AddFiles(view, {Put("a.plt"), Put("b.plt")}, kNoRow, model.FileAt(0));
    // Each file is put straight behind 1.plt, so b.plt, which comes later, pushes a.plt down.
    EXPECT_EQ(Names(), "1.plt b.plt a.plt 2.plt");
    const JobRowId parent = model.FileAt(3);
    // The same two files as overlays of one parent keep the order in which they were given.
    AddFiles(view, {PathOf("a.plt"), PathOf("b.plt")}, parent);
    ASSERT_EQ(model.OverlaysOf(parent).size(), 2u);
    EXPECT_EQ(ReadField(model.Record(model.OverlaysOf(parent)[0])->name), "a.plt");
    // Sorting orders the files that are added together. The rows that are there already keep their
    // places.
    CSettingsManager().SetSortFiles(true);
    AddFiles(view, {PathOf("b.plt"), PathOf("a.plt")});
    EXPECT_EQ(Names(), "1.plt b.plt a.plt 2.plt a.plt b.plt");
}

TEST_F(AddingTest, AttachmentsComeInPlaceOfTheirPdf) {
    // The attachment's name has folders in front. Only its last part counts, so the file lands in
    // the chosen folder as out/evil.plt.
    const std::string portfolio = PutPdf("folio.pdf", 2, "../../evil.plt");
    Choose("out");
    person.answers = {kAnswerOk};
    AddFiles(view, {portfolio, Put("next.plt")});
    // The attachment stands where the portfolio stood in the list, before next.plt, and the PDF
    // itself gets no row.
    EXPECT_EQ(Names(), "evil.plt next.plt");
    EXPECT_TRUE(FileExists(PathOf("out/evil.plt")));

    // Who declines gets the PDF itself.
    person.answers = {kAnswerCancel, kAnswerNo};
    // Cancel turns the attachments down. With No, the two pages of the PDF then stay in one row.
    AddFiles(view, {portfolio});
    EXPECT_EQ(Names(), "evil.plt next.plt folio.pdf");

    // A plan that only carries a file is added itself, without a question.
    AddFiles(view, {PutPdf("plan.pdf", 1, "plan.plt", false)});
    EXPECT_EQ(Names(), "evil.plt next.plt folio.pdf plan.pdf");
}

TEST_F(AddingTest, WhatCantBeReadIsToldOnceAndMarked) {
    Put("empty.plt", "");
    Put("letter.xyz", "Dear all");
    Put("map.djvu", "AT&TFORM");
    std::filesystem::create_directory(PathOf("folder"));
    AddFiles(view, {PathOf("empty.plt"), PathOf("letter.xyz"), Put("good.plt"), PathOf("folder"),
                    PathOf("map.djvu")});
    // Four of the five paths can't be used, and they share one message.
    ASSERT_EQ(person.asked.size(), 1u);
    std::string ticked;
    for (const auto& file : model.Files()) ticked += file->record->enabled ? "1" : "0";
    // One digit for each row in the order given: all five are in the job, but only good.plt is
    // enabled.
    EXPECT_EQ(ticked, "00100") << "what can't be read would stop the job";
    EXPECT_NE(person.asked[0].find("letter.xyz: this kind of file is not known"), std::string::npos) << person.asked[0];
    const auto tip = [this](int row) { return Tree().model()->index(row, 0).data(Qt::ToolTipRole).toString(); };
    EXPECT_TRUE(tip(1).contains("not known"));
    EXPECT_EQ(tip(2).toStdString(), PathOf("good.plt"));
    ASSERT_TRUE(QFile::remove(QString::fromStdString(PathOf("good.plt"))));
    // The row is changed once its file is gone. Its tip then tells of the missing file, and its
    // text gets a colour of its own.
    model.Change({model.FileAt(2)}, [](_tagJobFileInfo& record) { record.copies = 2; });
    EXPECT_TRUE(tip(2).contains("missing"));
    EXPECT_TRUE(Tree().model()->index(2, 0).data(Qt::ForegroundRole).isValid());
}

TEST_F(AddingTest, KeptFilesSendAPackageElsewhere) {
    Put("inner.plt");
    Put("out/inner.plt", "mine");
    ASSERT_TRUE(QDir(folder.path()).mkdir("other"));
    {
        // The block ends the writer before the package is read.
        ZipWriter zip(PathOf("pack.zip"));
        ASSERT_TRUE(zip.AddFile(PathOf("inner.plt"), "inner.plt"));
        ASSERT_TRUE(zip.Save());
    }
    Choose("out");
    person.answers = {kAnswerOk, kAnswerNo};
    // The package asks for a folder twice: it gets `out` first and, once replacing is refused,
    // `other`. The choice is therefore changed while that question is being asked.
    person.onQuestion = [this](const std::string& text) {
        if (text.find("replace them") != text.npos) Choose("other");
    };
    AddFiles(view, {PathOf("pack.zip")});
    EXPECT_EQ(Names(), "inner.plt");
    EXPECT_EQ(Bytes("out/inner.plt"), "mine");
    EXPECT_TRUE(FileExists(PathOf("other/inner.plt")));
}

TEST_F(AddingTest, ARenamedPageAndWhatTookItsNameStay) {
    Show(File("page.tif"));
    auto other = std::make_unique<CPlotListView>(frame);
    // The page belongs to a second editor, though the first one shows and renames it. LetGo
    // therefore has to reach the lists of all editors.
    other->Pages().Add(PathOf("page.tif"));
    model.Select({model.FileAt(0)});
    ASSERT_TRUE(RenameSheet(view, "plan", false));
    Put("page.tif", "the operator's own");
    // An editor deletes its remaining pages when it ends. Were the old name still on its list, the
    // operator's new page.tif would be lost here.
    other.reset();
    EXPECT_EQ(Bytes("page.tif"), "the operator's own");
    EXPECT_TRUE(FileExists(PathOf("plan.tif")));
}

TEST_F(AddingTest, PackagesAndJobs) {
    Show(File("shown.plt"));
    Put("inner.plt");
    Put("inner.pjt", "no ticket");
    {
        ZipWriter zip(PathOf("pack.zip"));
        ASSERT_TRUE(zip.AddFile(PathOf("inner.plt"), "inner.plt"));
        ASSERT_TRUE(zip.AddFile(PathOf("inner.pjt"), "inner.pjt"));
        ASSERT_TRUE(zip.Save());
    }
    Choose("out");
    person.answers = {kAnswerNo, kAnswerOk, kAnswerIgnore};  // the ticket; unzip, ignore its ticket
    AddFiles(view, {PathOf("inner.pjt"), PathOf("pack.zip"), Put("next.plt")});
    // Neither ticket leaves a row: inner.pjt is turned down, and of the package only the drawing
    // is added.
    EXPECT_EQ(Names(), "shown.plt inner.plt next.plt");

    // The package's job would take the place of unsaved work: that is asked first, and nothing further is added.
    ASSERT_TRUE(model.IsModified());
    Choose("out");
    person.answers = {kAnswerOk, kAnswerYes, kAnswerRetry, kAnswerCancel};
    AddFiles(view, {PathOf("pack.zip"), PathOf("next.plt")});
    EXPECT_EQ(Names(), "shown.plt inner.plt next.plt");
}

TEST_F(AddingTest, ConvertedPagesNeverReplaceThoseOfTheJob) {
    CSettingsManager().SetPdfEngineOption(1);
    // A low resolution keeps the page files small and the test quick.
    LastPageConversion().options.resolution = 50;
    AnswerConversion("Convert");
    AddFiles(view, {PutPdf("a/plan.pdf", 2), PutPdf("b/plan.pdf", 2), Put("c.plt")});
    // Both PDFs are named plan and write into the same folder, so the pages of the second get
    // another name. One answer serves for both.
    EXPECT_EQ(Names(), "plan_1.tif plan_2.tif plan (2)_1.tif plan (2)_2.tif c.plt");
    // Two PDFs with two pages each; c.plt was not converted and doesn't count as a page file.
    EXPECT_EQ(view.Pages().Paths().size(), 4u);

    // What is the same comes from the files that are there, whichever way they were asked for.
    AnswerConversion("Convert");
    AddFiles(view, {PathOf("b/plan.pdf")});
    EXPECT_EQ(Names(), "plan_1.tif plan_2.tif plan (2)_1.tif plan (2)_2.tif c.plt plan (2)_1.tif plan (2)_2.tif");
    // The second request for b/plan.pdf adds rows but no page files: pages of the same source are
    // used again.
    EXPECT_EQ(view.Pages().Paths().size(), 4u);
    for (int i = 0; i < 2; ++i) model.Remove({model.FileAt(model.FileCount() - 1)});

    // Nor those of a job that was closed.
    Put("out/old_1.tif", "of a saved job");
    AnswerConversion("Convert");
    AddFiles(view, {PutPdf("d/old.pdf", 1)});
    // old_1.tif is on the disk but isn't a page of this editor, so the new page has to give way to
    // it.
    EXPECT_EQ(ReadField(model.Files().back()->record->name), "old (2)_1.tif");
    EXPECT_EQ(ReadWholeFile(PathOf("out/old_1.tif")).Value(), "of a saved job");
    model.Remove({model.FileAt(model.FileCount() - 1)});

    // Nor the customer's own beside the source.
    LastPageConversion().options.besideSource = true;
    Put("e/own_1.tif", "the customer's own");
    AnswerConversion("Convert");
    AddFiles(view, {PutPdf("e/own.pdf", 1)});
    EXPECT_EQ(GetFilePath(*model.Files().back()->record), PathOf("e/own (2)_1.tif"));
    model.Remove({model.FileAt(model.FileCount() - 1)});
    AnswerConversion("Convert");
    AddFiles(view, {PathOf("e/own.pdf")});
    // The row was removed, but the page still counts as made from this PDF. So its name is used
    // again instead of a third one.
    EXPECT_EQ(GetFilePath(*model.Files().back()->record), PathOf("e/own (2)_1.tif"));
    EXPECT_EQ(ReadWholeFile(PathOf("e/own_1.tif")).Value(), "the customer's own");
    model.Remove({model.FileAt(model.FileCount() - 1)});
    LastPageConversion().options.besideSource = false;

    // The answer holds for the rest: added as they are, then none of them.
    AnswerConversion("Just Add");
    person.answers = {};
    AddFiles(view, {PathOf("a/plan.pdf"), PathOf("b/plan.pdf")});
    // Five rows are left at this point, and each PDF adds one for all its pages.
    EXPECT_EQ(model.FileCount(), 7);
    AnswerConversion("Cancel");
    AddFiles(view, {PathOf("a/plan.pdf"), PathOf("c.plt")});
    // Cancel ends the whole list: even c.plt, which needs no conversion, is not added.
    EXPECT_EQ(model.FileCount(), 7);
}

TEST_F(AddingTest, ProcessingKeepsWhatCantBeConverted) {
    // Four copies are an unusual number, by which the converted pages show whether they took over
    // the record of their PDF.
    const auto put = [this](const std::string& path, int type) {
        auto file = File(GetFilePart(path, FilePart::Name));
        file->record->fileType = type;
        file->record->copies = 4;
        return file;
    };
    Show(put("bad.ps", 5), put("plan.pdf", 27), File("line.plt"));
    Put("bad.ps", "%!PS\nnonsense\n");
    PutPdf("plan.pdf", 2);
    // HP-GL has 1016 units to the inch, so this line spans 4 x 2 inches. The measured size below
    // is slightly larger, with the shorter side first.
    Put("line.plt", "IN;SP1;PU0,0;PD4064,2032;PU;");
    CSettingsManager().SetPdfEngineOption(1);
    AnswerConversion("Convert");
    person.answers = {kAnswerOk};  // go on after the failure
    Run(kCmdProcessFiles);
    // The file that fails keeps its row and its place, and the two after it are still processed.
    EXPECT_EQ(Names(), "bad.ps plan_1.tif plan_2.tif line.plt");
    EXPECT_EQ(model.Files()[2]->record->copies, 4);
    EXPECT_EQ(ReadField(model.Files()[3]->record->drawingSize), "2.02x4.02");
}

TEST_F(AddingTest, EachSheetOfAPackageIsMeasured) {
    auto file = File("set.dwf");
    file->record->fileType = kFileDwf;
    const auto writer = DwfPackageWriter::Create(PathOf("set.dwf"));
    ASSERT_TRUE(writer);
    for (const int inches : {2, 5}) {
        // At 1016 units to the inch the line reaches 2 or 5 inches across and 1 inch down. The
        // view is 10 x 10 inches on both sheets, so it can't give the expected sizes.
        const auto draw = [inches](const DwfSheetToWrite::Sink& sink) {
            W2dWriter stream(sink);
            stream.Write(W2dView{{0, -10160}, {10160, 0}});
            stream.Write(W2dPolyline{{{0, 0}, {inches * 1016, -1016}}});
            return stream.Finish();
        };
        ASSERT_TRUE(writer.Value()->AddSheet(
            {.title = "", .name = "set", .width = double(inches), .height = 1, .fonts = {}, .writeDrawing = draw}));
    }
    ASSERT_TRUE(writer.Value()->Finish());
    Show(std::move(file));
    Run(kCmdProcessFiles);
    // One row becomes two, one for each sheet. This is an ASSERT because the next lines reach for
    // the second row.
    ASSERT_EQ(Names(), "set.dwf set.dwf");
    EXPECT_EQ(ReadField(model.Files()[0]->record->drawingSize), "2.00x1.00");
    EXPECT_EQ(ReadField(model.Files()[1]->record->drawingSize), "5.00x1.00");
}

TEST_F(AddingTest, PagesAreExpandedOnce) {
    Show(File("set.tif"), File("next.plt"));
    const JobRowId file = model.FileAt(0);
    // The first two messages carry no page count, so the record has to supply it.
    model.Record(file)->pageCount = 3;
    const auto item = reinterpret_cast<intptr_t>(view.ItemOf(file));
    // Three messages in two forms ask for the same pages. Only the first may add rows: there are
    // three for set.tif in the end, not more.
    for (int window = 0; window < 2; ++window) SendMessage(view.Messages(), {WM_JOB_EXPANDPAGES, item, 0, nullptr});
    SendMessage(view.Messages(), WindowMessage::With(WM_JOB_EXPANDPAGES, ExpandedFile{file, 3}));
    EXPECT_EQ(Names(), "set.tif set.tif set.tif next.plt");
    EXPECT_EQ(model.Files()[2]->record->page, 2);
}

/// The dispatcher and the viewers tell so, when a file was added as one row.
TEST_F(AddingTest, FurtherPagesGetTheirOwnSheet) {
    const std::string pdf = PutPdf("set.pdf", 3);
    // Three plot pages as large as those of the PDF: PS20320,10160 is 20 x 10 inches at 1016 units
    // to the inch. PG ends a page, and the last one does without.
    const std::string plot =
        Put("set.plt", "\x1B%0BINSP1PS20320,10160PD99,99PG;PS20320,20320PD99,99PG;PS20320,30480PD99,99");
    struct Case {
        std::string set;
        const char* chosen;
        bool isSaid = true;  // not by jobs of earlier versions
    };
    // A sheet that was chosen goes to all pages, and otherwise each page gets a sheet of its own
    // size. Where the record doesn't say which it was, the result must be the same.
    for (const auto& [set, chosen, isSaid] :
         {Case{pdf, ""}, {pdf, "36x48"}, {plot, ""}, {plot, "36x48"}, {pdf, "", false}, {plot, "36x48", false}}) {
        SCOPED_TRACE(set + chosen);
        auto file = CreateJobFileDef("1.0");
        InitJobFileFromPath(set, *file);
        if (*chosen != '\0') {
            WriteField(file->record->paperSize, chosen);
            file->record->sheetChoice = kJobSheetChosen;
        }
        if (!isSaid) file->record->sheetChoice = kJobSheetNotSaid;
        Show(std::move(file));
        SendMessage(view.Messages(), WindowMessage::With(WM_JOB_EXPANDPAGES, ExpandedFile{model.FileAt(0), 3}));
        std::string sheets;
        for (const auto& page : model.Files()) sheets += ReadField(page->record->paperSize) + " ";
        EXPECT_EQ(sheets, *chosen == '\0' ? "10x20 20x20 30x20 " : "36x48 36x48 36x48 ");
    }
}

TEST_F(AddingTest, EscapeStopsAndNothingElseGetsThrough) {
    // One path 3000 times, so that the work is still going on when the keys arrive.
    std::vector<std::string> paths(3000, Put("a.plt"));
    int presses = 0;
    QTimer keys;
    QObject::connect(&keys, &QTimer::timeout, [&] {
        ++presses;
        // Select all and Delete would empty the job if they got through to the list.
        QTest::keyClick(&view.List(), Qt::Key_A, Qt::ControlModifier);
        QTest::keyClick(&view.List(), Qt::Key_Delete);
        // Closing is refused while files are being added, but it isn't forgotten: the view closes
        // once the work has ended.
        EXPECT_FALSE(view.close());
        AddDroppedPaths(view, {PathOf("a.plt")});  // waits
        if (presses == 2) QTest::keyClick(&view.List(), Qt::Key_Escape);
    });
    // With an interval of 0 the timer fires whenever the work lets events through.
    keys.start(0);
    AddFiles(view, paths);
    keys.stop();
    // Counted before the event loop runs again, so the dropped files that wait are not in it yet.
    const int added = model.FileCount();
    EXPECT_GT(added, 0);
    EXPECT_LT(added, 3000);
    EXPECT_TRUE(view.isVisible());
    EXPECT_TRUE(QTest::qWaitFor([this] { return !view.isVisible(); })) << "closes afterwards";
    // Each tick dropped one file, and all of them are added after the work that was stopped.
    EXPECT_EQ(model.FileCount(), added + presses);
}

TEST_F(AddingTest, ScannedFilesComeWhereTheOperatorWantsThem) {
    Show(File("1.tif"));
    const auto scan = [this](const char* name) {
        SendMessage(view.Messages(), 
                    WindowMessage::With(WM_SCAN_FILEREADY, std::pair<std::string, std::string>("Scanner", Put(name))));
    };
    scan("2.plt");
    // From here on each scan goes to the top, so 4.plt ends up above 3.plt. The earlier 2.plt went
    // to the end.
    view.scansBackToFront = true;
    scan("3.plt");
    scan("4.plt");
    EXPECT_EQ(Names(), "4.plt 3.plt 1.tif 2.plt");
}

TEST_F(AddingTest, AListingNamesFiles) {
    Put("plans/a.plt");
    // The first line has a backslash, capitals and a path relative to the listing, and still finds
    // plans/a.plt. The empty line is skipped, and the third names the same file in full, so two
    // rows come from one file.
    Put("list.txt", "plans\\A.PLT\r\n\r\n" + PathOf("plans/a.plt") + "\nmissing.plt\n");
    // Cancel adds nothing, No adds the two that were found, and Yes adds the missing one as well.
    // The map runs in the order of the answer values, so each round starts with an empty job.
    for (const auto& [answer, added] : std::map<int, int>{{kAnswerCancel, 0}, {kAnswerNo, 2}, {kAnswerYes, 3}}) {
        SCOPED_TRACE(answer);
        model.ClearJob();
        Choose("list.txt");
        person.answers = {answer};
        Run(kCmdAddListing);
        EXPECT_EQ(model.FileCount(), added);
        EXPECT_NE(person.asked.back().find("missing.plt"), std::string::npos);
    }
}
