#include "windows/devices/device_wizard.h"

#include <gmock/gmock.h>

#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>

#include "devices/device_table.h"
#include "windows/devices/device_models.h"
#include "windows/devices/device_wizard_pages.h"
#include "windows/devices/tests/device_windows.h"

namespace {

using testing::ElementsAre;

struct DeviceWizard : DeviceWindows {
    std::optional<CDeviceInfo> Run(const CDeviceInfo* device, std::function<void(CDVDeviceWiz&)> steps) {
        WhenShown<CDVDeviceWiz>([steps](CDVDeviceWiz& wizard) {
            try {
                steps(wizard);
            } catch (const std::exception& missing) {
                ADD_FAILURE() << missing.what();
            }
            if (wizard.isVisible()) wizard.reject();
        });
        return RunDeviceWizard(database, device, nullptr);
    }
    static void Choose(CDVDeviceWiz& wizard, const char* list, const char* entry) {
        Find<QComboBox>(wizard, list)->setCurrentText(entry);
    }
    static QLineEdit& Edit(CDVDeviceWiz& wizard, const char* name) { return *Find<QLineEdit>(wizard, name); }
};

}  // namespace

TEST_F(DeviceWizard, ANewDeviceStartsFromItsModel) {
    const auto device = Run(nullptr, [](CDVDeviceWiz& wizard) {
        Click(wizard, "Next >");
        const auto tellsOfSending = [&] {
            const auto labels = wizard.findChildren<QLabel*>();
            return std::ranges::any_of(labels, [](const QLabel* l) { return l->text().startsWith("Sending to Canon"); });
        };
        Choose(wizard, "Manufacturer", "Canon");
        EXPECT_FALSE(tellsOfSending());
        Choose(wizard, "Device Type", "iPF750");
        EXPECT_TRUE(tellsOfSending());
        Choose(wizard, "Manufacturer", "Xerox");
        EXPECT_FALSE(tellsOfSending());
        Choose(wizard, "Device Type", "6204");
        EXPECT_EQ(Edit(wizard, "Device Name").text(), "Xerox 6204");
        Edit(wizard, "Device Name").setText("Anna's 6204");
        Click(wizard, "Next >");
        Click(wizard, "Next >");
        EXPECT_EQ(wizard.ActivePage(), 1);  // no address yet
        Edit(wizard, "IP Address").setText(" 10.1.2.3 ");
        Click(wizard, "Next >");
        EXPECT_FALSE(Find<QComboBox>(wizard, "Job header")->isEnabled());
        auto* formats = Find<QListWidget>(wizard, "Format");
        for (int i = 0; i < formats->count(); ++i)
            if (formats->item(i)->text() != "TIFF" && formats->item(i)->text() != "PDF")
                formats->item(i)->setCheckState(Qt::Unchecked);
        Choose(wizard, "Rolls", "");
        Find<QComboBox>(wizard, "Rolls")->setCurrentIndex(-1);
        // Another model after all: what was entered stays.
        Click(wizard, "< Back");
        Click(wizard, "< Back");
        Click(wizard, "Next >");
        EXPECT_EQ(Edit(wizard, "IP Address").text(), "10.1.2.3");
        Click(wizard, "Next >");
        Click(wizard, "Finish");
    });
    EXPECT_THAT(asked.asked, ElementsAre("Please enter device name", "Please enter the valid Ip Addres"));
    ASSERT_TRUE(device);
    EXPECT_EQ(device->DeviceName, "Anna's 6204");
    EXPECT_EQ(device->PrinterType, kPrinterXerox);
    EXPECT_EQ(device->IPAddress, "10.1.2.3");
    EXPECT_EQ(device->SupportedPrintFormats, "TIFF,PDF");
    EXPECT_EQ(device->Rolls, 6);

    // Its address and name are taken now.
    asked.asked.clear();
    EXPECT_FALSE(Run(nullptr, [](CDVDeviceWiz& wizard) {
        Choose(wizard, "Manufacturer", "Generic");
        Choose(wizard, "Device Type", "Plotter");
        Click(wizard, "Next >");
        Edit(wizard, "IP Address").setText("10.1.2.3");
        Click(wizard, "Next >");
        Click(wizard, "Finish");
        EXPECT_TRUE(wizard.isVisible());
    }));
    EXPECT_THAT(asked.asked, ElementsAre("Another device with same IP address exist, Please check IP address"));

    // Edited, it keeps all that isn't changed; cancelled, it is as before.
    const CDeviceInfo before = *device;
    const auto edited = Run(&before, [](CDVDeviceWiz& wizard) {
        EXPECT_EQ(wizard.ActivePage(), 1);
        EXPECT_EQ(wizard.focusWidget(), &Edit(wizard, "IP Address"));  // not the tick of its group
        Edit(wizard, "Port").setText("9100");
        Click(wizard, "Enable this device");
        Click(wizard, "< Back");
        EXPECT_FALSE(Edit(wizard, "Device Name").isEnabled());
        Choose(wizard, "Device Type", "6279");
        Click(wizard, "Next >");
        Click(wizard, "Next >");
        Click(wizard, "Finish");
    });
    ASSERT_TRUE(edited);
    EXPECT_EQ(before.Port, "");
    CDeviceManager stored;
    ASSERT_TRUE(LoadDeviceTable(database, stored));
    const DevicePtr row = stored.FindDeviceByName("Anna's 6204");
    ASSERT_TRUE(row);
    EXPECT_EQ(row->DeviceModel, "6279");
    EXPECT_EQ(row->Port, "9100");
    EXPECT_EQ(row->IPAddress, "10.1.2.3");
    EXPECT_EQ(row->SupportedPrintFormats, "TIFF,PDF");
    EXPECT_FALSE(row->Enabled);
}

TEST_F(DeviceWizard, ADeviceOfAnUnknownModelStaysWhatItIs) {
    CDeviceInfo old;
    old.DeviceName = "Old";
    old.Manufacturer = "HP";
    old.DeviceModel = "DesignJet 750";
    old.PrinterType = kPrinterHpDesignJet;
    old.IPAddress = "10.1.2.9";
    old.UseWindowsDriver = true;
    old.WindowsSharedPrinter = "away";
    ASSERT_TRUE(InsertDeviceRecord(database, old));
    const auto edited = Run(&old, [](CDVDeviceWiz& wizard) {
        Click(wizard, "< Back");
        EXPECT_EQ(Find<QComboBox>(wizard, "Manufacturer")->currentText(), "HP");
        Click(wizard, "Next >");
        Click(wizard, "Next >");
        Click(wizard, "Finish");
    });
    ASSERT_TRUE(edited);
    EXPECT_EQ(edited->DeviceModel, "DesignJet 750");
    EXPECT_EQ(edited->PrinterType, kPrinterHpDesignJet);
    EXPECT_EQ(edited->WindowsSharedPrinter, "away");
}

TEST(DeviceModels, AreFoundByTheirId) {
    const CDeviceMediaDllManager models;
    int all = 0, count = 0;
    const _tagDeviceListEntry* first = models.GetDeviceList(-1, &all);
    ASSERT_TRUE(first);
    EXPECT_EQ(models.GetDeviceList(first[all - 1].id, &count), first + all - 1);
    EXPECT_EQ(count, 1);
    EXPECT_FALSE(models.GetDeviceList(-7, &count));
    EXPECT_EQ(count, all);
    _tagDeviceListEntry wide = *first;
    wide.maxPrintWidth = 36.9f;
    EXPECT_EQ(DeviceOfModel(wide).MaxPrintWidth, 36);
}
