/*
 * Checks how copies, zoom, rotation, borders, pens and the other properties of files are changed,
 * from the plain functions up to menu commands, dialogs and the saved job. Most tests run a table
 * of cases with a fresh record or job for each, so that no case inherits from the one before. The
 * functions on a record are tested without a window. The others change the model through a scope
 * or the selection and read the result from the records or the list.
 */
#include "windows/editor/file_properties.h"

#include <QLineEdit>
#include <QProcess>

#include "jobs/file_fitting.h"
#include "records/job_values.h"
#include "windows/controls/command_ids.h"
#include "windows/controls/sheet_sizes_dialog.h"
#include "windows/editor/file_rotation.h"
#include "windows/editor/file_zoom.h"
#include "windows/editor/tests/job_file_fixture.h"

namespace {

// Sizes are texts in inches, width first. Everything else keeps its default, which the tables
// count on.
_tagJobFileInfo Sheet(const char* paper, const char* drawing) {
    _tagJobFileInfo record;
    WriteField(record.paperSize, paper);
    WriteField(record.drawingSize, drawing);
    return record;
}

std::string Paper(const _tagJobFileInfo& record) { return ReadField(record.paperSize); }

}  // namespace

class FilePropertiesTest : public JobFileTest {
protected:
    /// The copies of all rows as the list has them; "-" before those of overlays.
    std::string Copies() const {
        std::string copies;
        for (const JobRowId row : model.AllRows())
            copies += (copies.empty() ? "" : " ") + std::string(model.IsOverlay(row) ? "-" : "") +
                      std::to_string(model.Record(row)->copies);
        return copies;
    }
    // The text that the list shows, so a test with it covers the record and its display together.
    std::string Cell(int file, int column) {
        return Tree().model()->index(file, column).data().toString().toStdString();
    }
    // The apply commands act on the column clicked last, so it is set before the command runs.
    void RunAt(int column, int command) {
        view.List().SetClickedColumn(column);
        Run(command);
    }
};

TEST_F(FilePropertiesTest, ScopesReachTheirRows) {
    struct Case {
        const char* name;
        // An index of -1 means the file itself, and one from 0 up an overlay of it.
        std::vector<JobRowPlace> selected;
        int scope;
        const char* copies;
        bool modified = true;
    };
    // B is disabled; A and D have two overlays and one.
    for (const Case& c : std::vector<Case>{
             {"none", {{0, -1}}, kScopeNone, "1 -1 -1 1 1 1 -1", false},
             {"unknown", {{0, -1}}, 9, "1 -1 -1 1 1 1 -1", false},
             {"selected", {{0, -1}, {0, 1}, {1, -1}}, kScopeSelected, "7 -1 -7 1 1 1 -1"},
             {"down", {{0, -1}}, kScopeDown, "1 -1 -1 1 7 7 -1"},
             {"down without a selection", {}, kScopeDown, "1 -1 -1 1 7 7 -1"},
             {"down from the last", {{3, -1}}, kScopeDown, "1 -1 -1 1 1 1 -1"},
             {"all", {{2, -1}}, kScopeAllFiles, "7 -1 -1 1 7 7 -1"},
             {"all overlays", {{0, 1}}, kScopeAll, "1 -7 -7 1 1 1 -7"},
             {"overlays down", {{3, 0}}, kScopeDown, "1 -1 -1 1 1 1 -7"}}) {
        SCOPED_TRACE(c.name);
        auto disabled = File("B.plt");
        disabled->record->enabled = 0;
        Show(File("A.plt", {"1.plt", "2.plt"}), std::move(disabled), File("C.plt"), File("D.plt", {"3.plt"}));
        std::vector<JobRowId> selected;
        for (const JobRowPlace& place : c.selected) selected.push_back(model.At(place));
        model.Select(selected);
        SetFilesCopies(model, 7, c.scope);
        EXPECT_EQ(Copies(), c.copies);
        // A known scope marks the job as modified even if it reaches no row, as "down from the
        // last" shows.
        EXPECT_EQ(model.IsModified(), c.modified);
    }
}

TEST_F(FilePropertiesTest, HeaderMenusMeanEveryFileWhateverIsSelected) {
    Show(File("A.plt", {"1.plt"}), File("B.plt"));
    model.Select({model.At({0, 0})});
    // Takes precedence over the selection: an overlay is selected, yet the files get the copies
    // and the overlay keeps its 1.
    model.SetWholeJob(true);
    // The number added to the command is the number of copies.
    Run(kCmdCopiesCustom + 4);
    EXPECT_EQ(Copies(), "4 -1 4");
    Run(kCmdColor);
    EXPECT_EQ(model.Settings().colorMode, kJobColorColor);
}

TEST(FileRotation, OwnShiftsTurnWithTheSheet) {
    struct Case { int from, to; float x, y; };
    // A drawing of 10 x 20 at half its size, 1 from the left and 2 from the top of a sheet of 30 x 40 as it lies.
    for (const Case& c : {Case{0, 90, 28, 1}, {0, 180, 24, 28}, {0, 270, 2, 24}, {90, 0, 2, 19}, {90, 180, 33, 1},
                          {90, 270, 19, 33}, {180, 0, 24, 28}, {180, 90, 2, 24}, {180, 270, 28, 1}, {270, 0, 33, 1},
                          {270, 90, 19, 33}, {270, 180, 2, 19}, {90, 90, 1, 2}}) {
        SCOPED_TRACE(c.from * 1000 + c.to);
        WholeSheet record{Sheet("30x40", "10x20")};
        record.zoom = 50;
        record.rotation = static_cast<int16_t>(c.from);
        record.placement = kJobPlaceByOffset;
        record.shiftX = 1;
        record.shiftY = 2;
        WholeSheet alone = record;
        RotateSheet(record, c.to, true);
        EXPECT_EQ(std::pair(record.shiftX, record.shiftY), std::pair(c.x, c.y));
        // The remainder is not zero for a quarter turn in either direction, as C++ keeps the sign,
        // and then the sides of the sheet change places.
        EXPECT_EQ(Paper(record), (c.to - c.from) % 180 ? "40x30" : "30x40");
        // With false the drawing turns alone, and neither the sheet nor the shift follows.
        RotateSheet(alone, c.to, false);
        EXPECT_EQ(alone.rotation, c.to);
        EXPECT_EQ(alone.shiftX, 1);
        EXPECT_EQ(Paper(alone), "30x40");
    }
}

TEST(FileRotation, DrawingsAreLaidToTheSheet) {
    struct Case { int code; const char *before, *drawing, *paper; int rotation, orientation; };
    // The sheet is first brought to the wanted format, and the drawing is turned by 90 if it lies
    // across it. The 180 codes add a half turn, so a 36x24 drawing on a portrait sheet ends at
    // 270. A sheet that is already as wanted gets no half turn, as the second case shows. The
    // print codes set the orientation as well, and without sizes nothing changes.
    for (const Case& c : {Case{kTurnLandscape, "24x36", "24x36", "36x24", 90, 0},
                          {kTurnPortrait180, "24x36", "24x36", "24x36", 0, 0},
                          {kTurnPortrait180, "36x24", "24x36", "24x36", 180, 0},
                          {kTurnPortrait180, "36x24", "36x24", "24x36", 270, 0},
                          {kTurnLandscape180, "24x36", "36x24", "36x24", 180, 0},
                          {kTurnPrintPortrait, "36x24", "36x24", "24x36", 90, 1},
                          {kTurnPrintLandscape, "36x24", "36x24", "36x24", 0, 2},
                          {kTurnPortrait, "", "", "", 0, 0}}) {
        SCOPED_TRACE(std::string(c.before) + " " + std::to_string(c.code));
        WholeSheet record{Sheet(c.before, c.drawing)};
        RotateSheet(record, c.code, false);
        EXPECT_EQ(Paper(record), c.paper);
        EXPECT_EQ(record.rotation, c.rotation);
        EXPECT_EQ(record.orientation, c.orientation);
    }
}

TEST(FileFitting, ZoomFollowsTheSheet) {
    struct Case {
        const char* name;
        _tagJobFileInfo record;
        void (*fit)(_tagJobFileInfo&);
        const char* paper;
        int rotation;
        float zoom;
    };
    // The size with a zero side is there for the rule that a drawing without a size keeps its
    // zoom, 70 here, and its sheet.
    _tagJobFileInfo turned = Sheet("36x24", "24x36"), untouched = Sheet("36x24", "0x36"),
                    landscape = Sheet("24x36", "18x12"), portrait = Sheet("36x24", "12x18");
    turned.rotation = 270;
    untouched.zoom = 70;
    // The orientation decides how the sheet is printed: 24x36 in landscape offers 36x24, and a
    // drawing of 18x12 fits at 200 percent.
    landscape.orientation = kJobOrientationLandscape;
    portrait.orientation = kJobOrientationPortrait;
    portrait.rotation = 90;  // means nothing then
    // The lambdas capture nothing, so they convert to the plain function pointer in Case.
    const auto wide = [](_tagJobFileInfo& r) { FitToSheet(r, 36, 24); };
    const auto roll = [](_tagJobFileInfo& r) { FitToRoll(r, 36); };
    const auto a1 = [](_tagJobFileInfo& r) { FitToSheet(r, 23.38f, 33.11f); };
    const auto a1Roll = [](_tagJobFileInfo& r) { FitToRoll(r, 23.38f); };
    // The smaller ratio of the sides wins: 24x36 on 12x36 gives 50 percent. On a roll the long
    // side goes across if it fits. 24x30 on a roll of 36 is turned, enlarged by 36/30 to 120
    // percent and becomes 24 x 1.2 = 28.80 long, while 24x48 stays upright at 150. A difference of
    // 0.01, as between 23.39 and 23.38, counts as equal, so A1 stays at 100 percent and is not
    // shrunk slightly.
    for (const Case& c : {Case{"page", Sheet("12x36", "24x36"), FitToPage, "12x36", 0, 50},
                          {"turned", turned, FitToPage, "36x24", 270, 100},
                          {"printed across", landscape, FitToPage, "24x36", 0, 200},
                          {"printed upright", portrait, FitToPage, "36x24", 90, 200},
                          {"no size", untouched, FitToPage, "36x24", 0, 70},
                          {"no size, roll", untouched, roll, "36x24", 0, 70},
                          {"across", Sheet("1x1", "24x36"), wide, "36x24", 90, 100},
                          {"along again", turned, [](_tagJobFileInfo& r) { FitToSheet(r, 24, 36); }, "24x36", 0, 100},
                          {"short roll", Sheet("1x1", "24x30"), roll, "36x28.80", 90, 120},
                          {"A1 on A1", Sheet("1x1", "33.11x23.39"), a1, "23.38x33.11", 90, 100},
                          {"A2 across an A2 roll", Sheet("1x1", "16.54x23.39"), a1Roll, "23.38x16.54", 90, 100},
                          {"a long plan", Sheet("1x1", "23.39x200"), a1Roll, "23.38x200", 0, 100},
                          {"long roll", Sheet("1x1", "24x48"), roll, "36x72", 0, 150}}) {
        SCOPED_TRACE(c.name);
        _tagJobFileInfo record = c.record;
        c.fit(record);
        EXPECT_EQ(Paper(record), c.paper);
        EXPECT_EQ(record.rotation, c.rotation);
        // The zoom is kept in two fields, and both are needed for the percentage.
        EXPECT_FLOAT_EQ(GetZoomPercent(record.zoom, record.zoomFraction), c.zoom);
    }
}

TEST_F(FilePropertiesTest, BordersKeepTheDrawingInPlace) {
    struct Case { int placement; SheetEdges borders; const char* paper; int placed; float x, y; };
    // Borders are left, top, right, bottom. The centred 9x13 drawing had margins of 1 and 2 on
    // 11x17, so borders of 1 and 2 move it to 2, 4, now as an offset. Borders at the right and
    // bottom alone leave the placement as it is. A border of -20 would leave no sheet, so it is
    // refused and nothing changes.
    for (const Case& c : {Case{0, {1, 0, 1, 0}, "13x17", kJobPlaceByOffset, 1, 0},
                          {0, {0, 0, 1, 1}, "12x18", 0, 0, 0},
                          {kJobPlaceCenter, {1, 2, 0, 0}, "12x19", kJobPlaceByOffset, 2, 4},
                          {0, {-20, 0, 0, 0}, "11x17", 0, 0, 0}}) {
        SCOPED_TRACE(c.paper);
        Show(File("A.plt"));
        *model.Record(model.FileAt(0)) = Sheet("11x17", "9x13");
        model.Record(model.FileAt(0))->placement = c.placement;
        AddFileBorders(model, c.borders, kScopeAll);
        const _tagJobFileInfo& record = *model.Record(model.FileAt(0));
        EXPECT_EQ(Paper(record), c.paper);
        EXPECT_EQ(record.placement, c.placed);
        EXPECT_EQ(std::pair(record.shiftX, record.shiftY), std::pair(c.x, c.y));
    }
}

TEST_F(FilePropertiesTest, EachMenuEntryChangesRecordAndRow) {
    struct Case { int command, column; const char* shown; };
    const auto sheet = std::make_shared<_tagSheetInfo>();
    // Sheet sizes are held in inches, so millimetres are divided by 25.4.
    sheet->SheetSizeX = 841 / 25.4f;
    sheet->SheetSizeY = 1189 / 25.4f;
    sheet->ShortName = "A0 841 x 1189 mm";
    // The drawing is 12x18 on a 24x36 sheet, so fitting it to the page gives 200 percent. Fitting
    // to the A0 sheet is limited by the height: 46.81 / 18 is about 2.6, less than 33.11 / 12.
    for (const Case& c : {Case{kCmdCopiesCustom + 9, kColumnCopies, "9"},
                          {kCmdZoom33, kColumnZoom, "33.00%"},
                          {kCmdZoomFitPage, kColumnZoom, "200.00%"},
                          {kCmdMediaFilm, kColumnMedia, "Film"},
                          {kCmdPaperSheetLast, kColumnPaperSize, "A0 841 x 1189 mm"},
                          {kCmdPaperAsDrawing, kColumnPaperSize, "ARCH-B 12 x 18 in"},
                          {kCmdPaperRotate, kColumnPaperSize, "36x24 in"},
                          {kCmdFitToSheet, kColumnZoom, "260.05%"},
                          {kCmdPlaceCenter, kColumnAlignment, "Center"},
                          {kCmdTurn270, kColumnRotation, "270°"},
                          {kCmdPrintLandscape, kColumnRotation, "Landscape"},
                          {kCmdAutomaticFold, kColumnFold, "Automatic"},
                          {kCmdPensetFile, kColumnPenSet, "site.ppn"},
                          {kCmdNoPenset, kColumnPenSet, "None"},
                          {kCmdColor, kColumnColor, "Color"}}) {
        SCOPED_TRACE(c.shown);
        Show(File("A.plt"), File("B.plt"));
        model.Change(model.AllRows(), [](_tagJobFileInfo& record) {
            WriteField(record.drawingSize, "12x18");
            WriteField(record.paperSize, "24x36");
        });
        // Taken after the sizes are set and before the command runs, so any difference in the
        // second row comes from the command.
        const std::string before = Cell(1, c.column);
        model.Select({model.FileAt(0)});
        // Setting the sizes went through the model too, so the flag is cleared to see the command
        // alone.
        model.SetModified(false);
        view.Run({.id = c.command, .sheet = sheet, .path = "/pens/site.ppn"});
        EXPECT_EQ(Cell(0, c.column), c.shown);
        EXPECT_EQ(Cell(1, c.column), before);
        EXPECT_TRUE(model.IsModified());
    }
}

TEST_F(FilePropertiesTest, EnteredCopiesStayWithinTheirRange) {
    Show(File("A.plt"));
    model.Select({model.FileAt(0)});
    // The order matters: 1000, 0 and an empty entry are refused, so the 999 of the first case has
    // to remain.
    for (const auto& [typed, copies] :
         {std::pair{"999", "999"}, {"1000", "999"}, {"0", "999"}, {"", "999"}, {"12", "12"}}) {
        WhenShown<QDialog>([&](QDialog& dialog) {
            Press(Qt::Key_Delete);
            Type(typed);
            Press(Qt::Key_Return);
            // A refused entry leaves the dialog open, and it has to be closed for Run to return.
            if (dialog.isVisible()) dialog.reject();
        });
        Run(kCmdCopiesCustom);
        EXPECT_EQ(Cell(0, kColumnCopies), copies) << typed;
    }
    EXPECT_EQ(person.asked.size(), 3u);
}

TEST_F(FilePropertiesTest, EnteredValues) {
    Show(File("A.plt"), File("B.plt"));
    model.Select({model.FileAt(0)});
    // The first three are refused with a message each: too small, too large and not a number. The
    // last shows that a decimal comma and a percent sign are accepted.
    std::vector<std::string> zooms{"0", "5000", "3.333,5", "33,5 %"};
    std::function<void(QDialog&)> enter = [&](QDialog& dialog) {
        dialog.findChild<QLineEdit*>()->setText(QString::fromStdString(zooms.front()));
        zooms.erase(zooms.begin());
        // Registered before accept, so that it is in place when the dialog comes up for the next
        // entry. It refers to itself, which is why it is a std::function and not a plain lambda.
        if (!zooms.empty()) WhenShown<QDialog>(enter);
        dialog.accept();
    };
    WhenShown<QDialog>(enter);
    Run(kCmdZoomCustom);
    EXPECT_EQ(Cell(0, kColumnZoom), "33.50%");
    EXPECT_EQ(person.asked.size(), 3u);
    WhenShown<CCustomSheetSizeDlg>([](CCustomSheetSizeDlg& dialog) {
        // Offsets may be negative, unlike copies or zoom.
        dialog.SetSize(2.5, -1);
        dialog.accept();
    });
    Run(kCmdPlaceCustom);
    EXPECT_EQ(Cell(0, kColumnAlignment), "2.50 x -1.00 in");
    // A path of 300 characters is refused, and the record keeps what it had.
    EXPECT_FALSE(SetFilesPenSet(model, std::string(300, 'x'), kScopeAll));
    EXPECT_EQ(Cell(0, kColumnPenSet), "None");
}

TEST_F(FilePropertiesTest, ApplyGivesTheClickedColumnOnly) {
    Show(File("A.plt"), File("B.plt"), File("C.plt"), File("D.plt"));
    model.Change({model.FileAt(1)}, [](_tagJobFileInfo& record) {
        record.copies = 5;
        record.orientation = kJobOrientationLandscape;
        SplitZoomPercent(62.5f, record.zoom, record.zoomFraction);
    });
    model.Change({model.FileAt(3)}, [](_tagJobFileInfo& record) { record.enabled = 0; });
    model.Select({model.FileAt(1)});
    RunAt(kColumnZoom, kCmdRowApplyDown);
    // The zoom goes down to C, but not up to A and not to D, which is disabled. The copies of B
    // stay its own, since another column was clicked.
    EXPECT_EQ(Cell(0, kColumnZoom) + Cell(2, kColumnZoom) + Cell(3, kColumnZoom), "100.00%62.50%100.00%");
    EXPECT_EQ(Copies(), "1 5 1 1");
    RunAt(kColumnCopies, kCmdRowApplyAll);
    EXPECT_EQ(Copies(), "5 5 5 5");
    // Applying to all reaches the disabled file as well and enables it, unlike applying down.
    EXPECT_EQ(model.Record(model.FileAt(3))->enabled, 1);
    // The rotation column stands for the orientation too, so that is handed on with it.
    RunAt(kColumnRotation, kCmdRowApplyAll);
    EXPECT_EQ(Cell(0, kColumnRotation), "Landscape");
}

TEST_F(FilePropertiesTest, ChangesAreInTheSavedJob) {
    Show(File("A.plt"), File("B.plt"));
    model.Change(model.AllRows(), [](_tagJobFileInfo& record) { WriteField(record.paperSize, "24x36"); });
    model.Select({model.FileAt(1)});
    // The first entry is a sum of type int, so the others are converted for the list to have a
    // single type.
    for (const int command : {kCmdCopiesCustom + 6, int{kCmdZoom35}, int{kCmdMediaVellum}, int{kCmdPlaceBottomRight},
                              int{kCmdTurn90}, int{kCmdAutomaticFold}})
        Run(command);
    // Comes after the placement. The left border widens the sheet from 24 to 25.50 and moves the
    // drawing by the same 1.5, from 24 to 25.5, as it has no size and so starts at the right edge.
    AddFileBorders(model, {.left = 1.5f}, kScopeSelected);
    model.SetPath(PathOf("job.pjt"), kJobKindTicket);
    ASSERT_TRUE(SaveJob(view));
    QProcess dump;
    // The saved file is read by a script, not by the program's own loader, so an error shared by
    // saving and loading would still show.
    dump.start("python3", {DUMP_JOB, folder.filePath("job.pjt")});
    ASSERT_TRUE(dump.waitForFinished());
    const std::string text = dump.readAllStandardOutput().toStdString();
    // Looks from the name of the last file onward, so that values of A cannot satisfy the checks.
    // If the name is missing, min keeps substr within the text, and the checks fail on an empty
    // string instead of an exception.
    const std::string last = text.substr(std::min(text.size(), text.find("'B.plt'")));
    for (const char* field : {"copies = 6", "zoom = 35", "media = 1", "rotation = 90", "placement = -1",
                              "shiftX = 25.5", "paperSize = '25.50x36'", "foldPreset = 'Automatic'"})
        EXPECT_NE(last.find(field), last.npos) << field << last;
}
