#include <gmock/gmock.h>

#include <QLineEdit>
#include <QListWidget>
#include <QTemporaryDir>

#include "core/settings.h"
#include "devices/fold_patterns.h"
#include "windows/devices/folder_config_sheet.h"
#include "windows/devices/tests/device_windows.h"

namespace {

struct FoldWizard : DeviceWindows {
    FoldWizard() {
        CSettingsManager().SetFoldPresetsPath(folder.path().toStdString());
        CDeviceInfo oce, roz, plain;
        oce.DeviceName = "TDS";
        oce.PrinterType = kPrinterOce;
        roz.DeviceName = "Roz";
        roz.PrinterType = kPrinterRoz;
        roz.FolderName = "Bay Folder";
        roz.FolderType = 2;
        roz.FoldPresets = {{1, "Fan"}, {4, "A4"}};
        plain.DeviceName = "Bare";
        plain.PrinterType = kPrinterRoz;
        for (const CDeviceInfo& device : {oce, roz, plain}) devices.AddDevice(device);
        BringUp(sheet);
    }
    void Choose(const char* printer) {
        auto* printers = Find<QComboBox>(sheet, "Printer");
        printers->setCurrentIndex(printers->findText(printer));
    }
    QTemporaryDir folder;
    CFolderConfigSheet sheet{devices, nullptr};
};

}  // namespace

TEST_F(FoldWizard, AnOcePatternIsDefined) {
    EXPECT_FALSE(Find<QAbstractButton>(sheet, "Next >")->isEnabled());
    Choose("Bare");
    EXPECT_FALSE(Find<QAbstractButton>(sheet, "Next >")->isEnabled());
    Choose("TDS");
    Click(sheet, "Next >");
    Click(sheet, "Save Fold Pattern");
    Find<QLineEdit>(sheet, "Name")->setText("Archive");
    Click(sheet, "Save Fold Pattern");
    Find<QComboBox>(sheet, "Fold Method")->setCurrentText("Ericsson");
    Click(sheet, "Binding Edge");
    Find<QDoubleSpinBox>(sheet, "Binding Edge")->setValue(20);
    Find<QLineEdit>(sheet, "Name")->setFocus();
    Press(Qt::Key_Return);
    EXPECT_THAT(asked.asked, testing::ElementsAre("Please enter fold pattern name", "Please select fold method",
                                                  "Folding pattern \"Archive\" saved successfully"));
    auto* patterns = Find<QListWidget>(sheet, "Preset");
    ASSERT_EQ(patterns->count(), 1);
    patterns->setCurrentRow(0);
    patterns->setFocus();
    Press(Qt::Key_Return);
    EXPECT_TRUE(sheet.isVisible());
    EXPECT_EQ(Find<QLineEdit>(sheet, "Name")->text(), "Archive");
    EXPECT_EQ(Find<QDoubleSpinBox>(sheet, "Binding Edge")->value(), 20);
    // Finish asks about what isn't saved; the answer here is yes.
    Click(sheet, "Punch");
    Click(sheet, "Finish");
    EXPECT_FALSE(sheet.isVisible());
    EXPECT_TRUE(LoadFoldPattern(FindFoldPatterns(true).at(0))->punch);
}

TEST_F(FoldWizard, PresetsAreCopiedFromThePrinter) {
    Choose("Roz");
    Click(sheet, "Next >");
    EXPECT_EQ(sheet.ActivePage(), CFolderConfigSheet::kCopyPage);
    Click(sheet, "Select All");
    Click(sheet, "Create");
    EXPECT_THAT(asked.asked,
                testing::ElementsAre("2 folding pattern files created in \"" + folder.path().toStdString() + "\""));
    EXPECT_EQ(FindFoldPatterns(false).size(), 2u);
    EXPECT_TRUE(FindFoldPatterns(true).empty());
}
