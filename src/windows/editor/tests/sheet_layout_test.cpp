#include "windows/editor/sheet_layout.h"

#include <QLabel>
#include <QLineEdit>
#include <QSpinBox>
#include <QTimer>

#include "core/settings.h"
#include "jobs/file_record.h"
#include "records/job_values.h"
#include "windows/controls/command_ids.h"
#include "windows/controls/entry_dialogs.h"
#include "windows/controls/input_dialog.h"
#include "windows/editor/tests/job_file_fixture.h"

namespace {

CJobFileDef Sheet(const char* paper, const char* drawing, int placement = 0) {
    CJobFileDef file;
    file.record = std::make_unique<_tagJobFileInfo>();
    WriteField(file.record->paperSize, paper);
    WriteField(file.record->drawingSize, drawing);
    file.record->placement = placement;
    return file;
}
void AddOverlay(CJobFileDef& file, const char* drawing, int placement) {
    file.overlays.push_back(std::make_unique<CJobFileDef>(Sheet("8.5x11", drawing, placement)));
}

std::string Place(const _tagJobFileInfo& record) {
    return Format("%s(%g %g)", record.placement == kJobPlaceByOffset ? "" : "?", double{record.shiftX},
                  double{record.shiftY});
}
/// The sheet, then the zoom and place of everything on it.
std::string Layout(const CJobFileDef& file, const JobFileList& more = {}) {
    const auto layer = [](const _tagJobFileInfo& record) {
        const float zoom = GetZoomPercent(record.zoom, record.zoomFraction);
        return " " + (zoom == 100 ? "" : Format("%g%%", double{zoom})) + Place(record);
    };
    std::string text = ReadField(file.record->paperSize) + layer(*file.record);
    for (const auto* list : {&file.overlays, &more})
        for (const auto& overlay : *list) text += layer(*overlay->record);
    return text;
}

TEST(SheetLayout, DoubledSheets) {
    constexpr auto kRight = SecondPlace::Right, kBelow = SecondPlace::Below;
    struct Case {
        const char* name;
        CJobFileDef file;
        SecondPlace place;
        int size;  // 100, 50, or 5 for half with the paper
        float margin;
        const char* layout;
    };
    CJobFileDef turned = Sheet("36x24", "20x30", kJobPlaceCenter), landscape = Sheet("24x36", "24x36"),
                stamped = Sheet("36x24", "30x20", kJobPlaceCenter), large = Sheet("36x24", "18x12", kJobPlaceByOffset),
                shared = Sheet("20x60", "20x30", 7);  // below the other drawing
    turned.record->rotation = 90;
    landscape.record->orientation = kJobOrientationLandscape;
    AddOverlay(stamped, "4x2", 8);
    large.record->zoom = 200;
    large.record->shiftX = 4;
    AddOverlay(large, "4x2", 0);
    AddOverlay(shared, "20x30", 0);
    CJobFileDef bordered = Sheet("42x28", "36x24", kJobPlaceByOffset),
                trimmed = Sheet("34x22", "36x24", kJobPlaceByOffset);
    bordered.record->shiftX = 5, bordered.record->shiftY = 2;
    trimmed.record->shiftX = trimmed.record->shiftY = -1;
    CJobFileDef small = Sheet("36x24", "36x24", 4);
    small.record->zoom = 50;
    AddOverlay(small, "2x1", 0);
    small.overlays[0]->record->fileType = kFileStamp;
    for (const Case& c : std::vector<Case>{
             {"right", Sheet("36x24", "36x24"), kRight, 100, 0, "72.00x24.00 (0 0) (36 0)"},
             {"with a margin", Sheet("36x24", "36x24"), kRight, 100, 1, "73.00x24.00 (0 0) (37 0)"},
             {"below", Sheet("36x24", "30x20", 8), kBelow, 100, 0, "36.00x48.00 (6 4) (6 28)"},
             {"turned drawing", turned, kRight, 100, 0, "72.00x24.00 (3 2) (39 2)"},
             {"sheet laid across", landscape, kRight, 100, 0, "72.00x24.00 (0 0) (36 0)"},
             {"stamp in the corner", stamped, kRight, 100, 0, "72.00x24.00 (3 2) (32 22) (39 2) (68 22)"},
             {"half", Sheet("36x24", "30x20", kJobPlaceCenter), kRight, 50, 0, "36x24 50%(1.5 7) 50%(19.5 7)"},
             {"half below", Sheet("36x24", "36x24"), kBelow, 50, 0, "36x24 50%(0 0) 50%(0 12)"},
             {"half with its paper", Sheet("36x24", "30x20", 8), kRight, 5, 1, "31.00x10.00 50%(0 0) 50%(16 0)"},
             {"half of a shared one", shared, kBelow, 50, 0, "20x60 50%(5 15) 50%(5 0) 50%(5 45) 50%(5 30)"},
             {"with its paper", shared, kRight, 5, 0, "20.00x30.00 50%(0 15) 50%(0 0) 50%(10 15) 50%(10 0)"},
             {"half with borders", bordered, kRight, 50, 0, "42x28 50%(3 2) 50%(24 2)"},
             {"half with borders and its paper", bordered, kRight, 5, 0, "36.00x12.00 50%(0 0) 50%(18 0)"},
             {"half below, by its title block", Sheet("8x6", "8x6", 9), kBelow, 50, 0, "8x6 50%(2 0) 50%(2 3)"},
             {"half of a trimmed one", trimmed, kRight, 50, 0, "34x22 50%(-0.5 -0.5) 50%(16.5 -0.5)"},
             {"half of a small one", small, kRight, 50, 0, "36x24 50%(0 6) (-9 0) 50%(18 6) (9 0)"},
             // Its stamp had the size of the sheet to the drawing; both shrink alike.
             {"half of an enlarged one", large, kRight, 50, 0, "36x24 50%(4 0) 25%(3 0) 50%(22 0) 25%(21 0)"}}) {
        SCOPED_TRACE(c.name);
        CJobFileDef file = c.file;
        const JobFileList more = c.size == 100 ? DoubleUp(file, c.place, c.margin)
                                               : DoubleUpAtHalf(file, c.place, c.margin, c.size == 5);
        EXPECT_EQ(Layout(file, more), c.layout);
    }
    JobFileList copies = DoubleUpAtHalf(trimmed, kRight, 0, false);
    std::ranges::move(copies, std::back_inserter(trimmed.overlays));
    EXPECT_TRUE(DoubleUpAtHalf(trimmed, kRight, 0, false).empty()) << "they would lie over each other";
    CJobFileDef cropped = Sheet("36x24", "36x24");
    cropped.record->cropWidth = cropped.record->cropHeight = 5;
    for (CJobFileDef file : {cropped, Sheet("", "36x24"), Sheet("36x24", "0x0"), Sheet("90000x24", "36x24")})
        EXPECT_TRUE(DoubleUp(file, kRight, 0).empty()) << ReadField(file.record->paperSize);
}

TEST(SheetLayout, NestedSheets) {
    for (const bool withPaper : {false, true}) {
        CJobFileDef first = Sheet("36x24", "30x20"), second = Sheet("24x18", "10x20", 2);
        second.record->rotation = 270;
        second.record->copies = 3;
        AddOverlay(second, "2x2", 0);
        second.overlays[0]->record->fileType = kFileStamp;
        ASSERT_TRUE(Nest(first, second, 2, withPaper));
        EXPECT_EQ(Layout(first), withPaper ? "62.00x24.00 (3 2)" : "36x24 (-6 2)");
        // The stamp stays 4 inches left of its drawing.
        EXPECT_EQ(Layout(second), withPaper ? "24x18 (40 7) (36 7)" : "24x18 (19 7) (15 7)");
        EXPECT_EQ(first.record->copies, 3);
        second.record->negative = 1;
        EXPECT_FALSE(Nest(first, second, 0, withPaper));

        // Two pairs on one sheet.
        CJobFileDef pair = Sheet("40x30", "20x30");
        AddOverlay(pair, "20x30", 2);
        CJobFileDef other = pair;
        ASSERT_TRUE(Nest(pair, other, 0, withPaper));
        EXPECT_EQ(Overlap(pair, other), !withPaper);
        EXPECT_EQ(Layout(pair), withPaper ? "80.00x30.00 (0 0) (20 0)" : "40x30 (-10 0) (10 0)");
        EXPECT_EQ(Layout(other), withPaper ? "40x30 (40 0) (60 0)" : "40x30 (10 0) (30 0)");
    }
}

TEST(SheetLayout, PanelsAndTrimmedSheets) {
    CJobFileDef file = Sheet("40x40", "18x12", kJobPlaceCenter);
    file.record->zoom = 200;
    file.record->marginLeft = file.record->marginRight = 1;
    file.record->cropX = 2;
    file.record->cropWidth = file.record->cropHeight = 10;
    AddOverlay(file, "4x4", kJobPlaceCenter);
    const JobFileList parts = Panel(file, 2, 1);
    ASSERT_EQ(parts.size(), 2u);
    EXPECT_EQ(Layout(*parts[0]), "18.50x24.50 200%(0 0) (16 10)");
    EXPECT_EQ(Layout(*parts[1]), "18.50x24.50 200%(-18.5 0) (-2.5 10)");
    EXPECT_EQ(parts[0]->record->marginLeft + parts[1]->record->marginRight, 2);
    EXPECT_EQ(parts[0]->record->marginRight + parts[1]->record->marginLeft, 0);
    EXPECT_FLOAT_EQ(parts[1]->record->cropX, 2 - (2 + 18.5) / 2);  // the drawing lay 2 inches from the left
    CJobFileDef trimmed = file;
    ASSERT_TRUE(TrimTo(trimmed, std::vector<std::optional<SheetRect>>{SheetRect{1, 2, 11, 7.25f}, std::nullopt}));
    EXPECT_EQ(Layout(trimmed), "10x5.25 200%(-1 -2) (15 8)");
    // What else is printed stays on the sheet.
    ASSERT_TRUE(TrimTo(file, std::vector<std::optional<SheetRect>>{SheetRect{1, 2, 11, 7.25f}, SheetRect{0, 1, 3, 4}}));
    EXPECT_EQ(Layout(file), "18x12 200%(-1 -2) (15 8)");
    // Nothing gets lost between rounded sheets.
    const JobFileList thirds = Panel(Sheet("40x40", "10x10"), 3, 3);
    EXPECT_EQ(Layout(*thirds[4]), "3.83x3.83 (-3.83 -3.83)");
    CJobFileDef shared = Sheet("40x10", "20x10", 2);  // right of the other drawing
    AddOverlay(shared, "20x10", 0);
    const JobFileList halves = Panel(shared, 2, 1);
    EXPECT_EQ(Layout(*halves[0]) + ", " + Layout(*halves[1]),
              "20.50x10.50 (20 0) (0 0), 20.50x10.50 (-0.5 0) (-20.5 0)");
}

}  // namespace

class SheetLayoutTest : public JobFileTest {
protected:
    std::unique_ptr<CJobFileDef> Plan(const std::string& name, const char* paper = "36x24",
                                      const std::vector<std::string>& overlays = {}) {
        auto file = File(name, overlays);
        for (auto* record :
             {file->record.get(), overlays.empty() ? file->record.get() : file->overlays[0]->record.get()}) {
            WriteField(record->paperSize, paper);
            WriteField(record->drawingSize, "20x10");
            record->pagesExpanded = 1;
        }
        return file;
    }
    void AnswerMargin(const char* margin, const char* unit = "in") {
        WhenShown<CGenInputDlg>([=, this](CGenInputDlg& dialog) {
            EXPECT_NE(dialog.findChild<QLabel*>()->text().indexOf(unit), -1);
            dialog.findChild<QLineEdit*>()->setText("1.250,5");
            dialog.accept();
            EXPECT_TRUE(dialog.isVisible());
            EXPECT_EQ(std::exchange(person.asked, {}).size(), 1u);
            dialog.findChild<QLineEdit*>()->setText(margin);
            dialog.accept();
        });
    }
    /// Each file with its sheet; overlays in brackets.
    std::string Sheets() const {
        std::string text;
        for (const auto& file : model.Files()) {
            text +=
                (text.empty() ? "" : " ") + ReadField(file->record->name) + ":" + ReadField(file->record->paperSize);
            for (const auto& overlay : file->overlays) text += "[" + ReadField(overlay->record->name) + "]";
        }
        return text;
    }
};

TEST_F(SheetLayoutTest, DoubledFilesKeepWhatTheyHave) {
    Show(Plan("A.plt"), Plan("B.plt", "36x24", {"stamp.plt"}));
    model.Change({model.FileAt(0)}, [](_tagJobFileInfo& record) {
        record.page = 4;
        record.mirror = 1;
        record.enabled = 0;
    });
    Run(kCmdDoubleUpVertical100);
    EXPECT_EQ(Sheets(), "A.plt:36.00x48.00[A.plt] B.plt:36.00x48.00[stamp.plt][B.plt][stamp.plt]");
    const _tagJobFileInfo& copy = *model.Record(model.At({0, 0}));
    EXPECT_EQ(std::tuple(copy.page, copy.mirror, copy.enabled, copy.shiftY), std::tuple(4, 1, 1, 24.0f));
    EXPECT_TRUE(model.IsModified());

    // With the paper the margin is asked for, in the operator's unit.
    CSettingsManager().SetSingleClkMode(1);
    CSettingsManager().SetUnits(1);
    Show(Plan("A.plt"));
    AnswerMargin("25,4", "mm");
    Run(kCmdDoubleUpHorizontal50);
    EXPECT_EQ(Sheets(), "A.plt:21.00x5.00[A.plt]");
    CSettingsManager().SetSingleClkMode(0);
    CSettingsManager().SetUnits(0);
}

TEST_F(SheetLayoutTest, CancelChangesNothing) {
    CSettingsManager().SetSingleClkMode(1);
    for (const int command : {kCmdNestNextFile, kCmdDoubleUpHorizontal50, kCmdDoubleUpVertical100, kCmdPanelDrawing}) {
        SCOPED_TRACE(command);
        Show(Plan("A.plt"), Plan("B.plt"));
        model.SelectAllFiles();
        WhenShown<QDialog>([](QDialog& dialog) { dialog.reject(); });
        Run(command);
        EXPECT_EQ(Sheets(), "A.plt:36x24 B.plt:36x24");
        EXPECT_FALSE(model.IsModified());
    }
    CSettingsManager().SetSingleClkMode(0);
}

TEST_F(SheetLayoutTest, NeighboursShareASheet) {
    auto disabled = Plan("off.plt"), cropped = Plan("cropped.plt");
    disabled->record->enabled = 0;
    cropped->record->cropWidth = cropped->record->cropHeight = 3;
    Show(Plan("A.plt"), std::move(disabled), Plan("B.plt", "24x18", {"stamp.plt"}), Plan("C.plt"), std::move(cropped),
         Plan("D.plt"));
    AnswerMargin("0");
    Run(kCmdNestNextFile);
    EXPECT_EQ(Sheets(), "A.plt:36x24[stamp.plt][B.plt] off.plt:36x24 C.plt:36x24 cropped.plt:36x24 D.plt:36x24");
    ASSERT_EQ(person.asked.size(), 2u);
    EXPECT_NE(person.asked[0].find("cropped.plt"), std::string::npos);
    EXPECT_NE(person.asked[1].find("lie over each other"), std::string::npos) << "20 inches on a half of 18";
}

TEST_F(SheetLayoutTest, PanelsFollowTheirFile) {
    auto disabled = Plan("off.plt");
    disabled->record->enabled = 0;
    Show(std::move(disabled), Plan("A.plt"), Plan("B.plt"));
    // Two pages that nobody counted yet.
    Put("B.plt", "IN;SP1;PU0,0;PD10160,0,10160,10160;PG;PU0,0;PD10160,0,10160,10160;PG;");
    model.Change({model.FileAt(2)}, [](_tagJobFileInfo& record) { record.pagesExpanded = 0; });
    model.Select({model.FileAt(2)});
    WhenShown<CPanelDrawingsDlg>([](CPanelDrawingsDlg& dialog) {
        dialog.findChildren<QSpinBox*>()[0]->setValue(2);
        dialog.accept();
    });
    Run(kCmdPanelDrawing);
    ASSERT_EQ(Names(), "off.plt A.plt B.plt B.plt B.plt B.plt");
    for (const int file : {2, 3, 4, 5}) {
        const _tagJobFileInfo& record = *model.Record(model.FileAt(file));
        EXPECT_EQ(record.page, file / 4);
        EXPECT_NEAR(record.shiftX, file % 2 ? -5.5 : 0, 0.1);
    }
}

TEST_F(SheetLayoutTest, SheetsAreTrimmedToTheirInk) {
    // 2 x 1 inches with a block of 1 x 0.5 in the middle, and a speck.
    std::string picture = "P4 800 400\n" + std::string(40'000, '\0');
    const size_t pixels = picture.size() - 40'000;
    for (size_t y = 100; y < 300; ++y)
        std::fill_n(picture.begin() + static_cast<long>(pixels + y * 100 + 25), 50, '\xFF');
    picture[pixels + 20 * 100 + 2] = '\x08';
    auto scan = Plan("scan.pbm", "10x10", {"stamp.plt"}), blank = Plan("blank.pbm"), off = Plan("off.pbm");
    scan->record->placement = kJobPlaceByOffset;
    scan->record->shiftX = 3;
    scan->overlays[0]->record->placement = kJobPlaceByOffset;
    scan->overlays[0]->record->shiftX = 4;
    off->record->enabled = 0;
    for (auto* file : {scan.get(), blank.get(), off.get()}) file->record->fileType = kFilePicture;
    Show(std::move(scan), std::move(blank), std::move(off));
    for (const char* name : {"scan.pbm", "off.pbm"}) Put(name, picture);
    Put("blank.pbm", "P4 80 40\n" + std::string(400, '\0'));
    model.SetWholeJob(true);
    Run(kCmdPaperTrimScan);
    EXPECT_EQ(Sheets(), "scan.pbm:1x0.51[stamp.plt] blank.pbm:36x24 off.pbm:36x24");
    const _tagJobFileInfo& record = *model.Record(model.FileAt(0));
    EXPECT_NEAR(record.shiftX, -0.5, 0.01);
    EXPECT_NEAR(record.shiftY, -0.25, 0.01);
    EXPECT_NEAR(model.Record(model.At({0, 0}))->shiftX, 0.5, 0.01);
    ASSERT_EQ(person.asked.size(), 1u);
    EXPECT_NE(person.asked[0].find("blank.pbm"), std::string::npos);

    model.SetWholeJob(false);
    model.Select({model.At({0, 0})});  // it lies on the same sheet
    Run(kCmdPaperTrim);
    EXPECT_EQ(ReadField(record.paperSize), "1.46x0.71");
}

TEST_F(SheetLayoutTest, EscapeKeepsTheSheetsThatAreTrimmed) {
    constexpr int kScans = 2000;
    const auto scan = Plan("scan.pbm");
    scan->record->fileType = kFilePicture;
    JobFileList scans;
    for (int i = 0; i < kScans; ++i) scans.push_back(std::make_unique<CJobFileDef>(*scan));
    Show(std::move(scans));
    Put("scan.pbm", "P4 1600 1000\n" + std::string(200'000, '\xFF'));
    const auto isTrimmed = [](const auto& file) { return ReadField(file->record->paperSize) != "36x24"; };
    QTimer keys;
    QObject::connect(&keys, &QTimer::timeout, [&] {
        if (isTrimmed(model.Files().front())) QTest::keyClick(&view.List(), Qt::Key_Escape);
    });
    keys.start(0);
    model.SelectAllFiles();
    Run(kCmdPaperTrim);
    const auto trimmed = std::ranges::count_if(model.Files(), isTrimmed);
    EXPECT_GT(trimmed, 0);
    EXPECT_LT(trimmed, kScans);
    EXPECT_TRUE(model.IsModified());
}
