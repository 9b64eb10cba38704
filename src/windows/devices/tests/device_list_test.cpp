#include "windows/devices/device_list_dialog.h"

#include <gmock/gmock.h>

#include <QFileInfo>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QTreeWidget>
#include <fstream>

#include "core/application_database.h"
#include "core/ftp_locations.h"
#include "core/sheet_sizes.h"
#include "devices/device_manager.h"
#include "devices/device_table.h"
#include "windows/controls/frame_parts.h"
#include "windows/controls/tests/dialog_driver.h"
#include "windows/devices/device_list.h"
#include "windows/devices/roz_printers.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr int kLively = 100, kDead = 101;

struct Controller : CGenericDeviceInterface {
    explicit Controller(bool isDead) : dead(isDead) {}
    /// A dead one never answers: only a stop ends the wait.
    int Open(const std::string&, const std::string&) override {
        return dead ? ended.WaitFor(std::chrono::hours(1)) : 1;
    }
    int IsConnected() override { return !dead; }
    int SignalMonitorStop() override {
        ended.Set();
        return 0;
    }
    const bool dead;
    WaitEvent ended{true};
};

DeviceFamily FamilyOf(int type) {
    return {[type](const CDeviceInfo&) { return std::make_shared<Controller>(type == kDead); },
            [](IDeviceInterface& device, CDeviceInfo&) { device.Open("", ""); }};
}

struct DeviceList : testing::Test {
    DeviceList() {
        EXPECT_TRUE(database.ConnectDatabase());
        EXPECT_TRUE(database.GetConnection()->Execute("delete from tblDVDevices"));
        Add("Wide", kLively);
        Add("Away", kDead);
    }
    void Add(const char* name, int type) {
        CDeviceInfo device;
        device.DeviceName = name;
        device.IPAddress = std::string(name) + ".shop";
        device.PrinterType = type;
        EXPECT_TRUE(InsertDeviceRecord(database, device));
        devices.AddDevice(device);
    }
    size_t Stored() {
        CDeviceManager read([](int) { return DeviceFamily(); });
        LoadDeviceTable(database, read);
        return read.GetDeviceList().size();
    }
    static void Select(CDeviceList& list, const char* name) {
        auto* tree = list.findChild<QTreeWidget*>();
        tree->setCurrentItem(tree->findItems(name, Qt::MatchExactly).value(0));
    }
    static QPushButton* Button(CDeviceList& list, const char* text) {
        for (auto* button : list.findChildren<QPushButton*>())
            if (button->text().remove('&') == text) return button;
        return nullptr;
    }
    static bool Becomes(CDeviceList& list, const char* text) {
        return QTest::qWaitFor([&] {
            const QPushButton* button = Button(list, text);
            return button && button->isEnabled();
        });
    }

    AnsweringOperator asked;
    ApplicationDatabase database;
    CFtpLocationList locations{database};
    CSheetSizeManager sizes{database};
    CDeviceManager devices{FamilyOf};
    ApplicationServices services{database, locations, sizes, devices, {}};
};

TEST_F(DeviceList, ConnectsBesideTheWindow) {
    CDeviceList list(services, CDeviceList::kManage, nullptr);
    BringUp(list);
    EXPECT_TRUE(Button(list, "Connect")->isEnabled());  // the first device is chosen already
    for (const char* name : {"Away", "Wide"}) {  // the first is still connecting when the second is there
        SCOPED_TRACE(name);
        Select(list, name);
        Button(list, "Connect")->click();
        EXPECT_TRUE(Becomes(list, "Disconnect"));
    }
    Select(list, "Away");
    EXPECT_EQ(list.findChildren<QLabel*>().at(0)->text(), "Connecting to Away...");
    Button(list, "Disconnect")->click();
    EXPECT_TRUE(Becomes(list, "Connect"));
    EXPECT_TRUE(devices.GetDeviceInterface("Wide"));
    EXPECT_THAT(asked.asked, IsEmpty());
}

TEST_F(DeviceList, AWatchedDeviceStaysAsItIs) {
    ASSERT_TRUE(devices.StartMonitoring("Wide"));
    devices.GetDeviceInterface("Wide")->SetOption(1);
    CDeviceList list(services, CDeviceList::kManage, nullptr);
    BringUp(list);
    list.findChild<QTreeWidget*>()->clearSelection();
    for (const char* button : {"Modify", "Delete"}) Button(list, button)->click();
    EXPECT_EQ(asked.asked, std::vector<std::string>(2, "Please select a device"));
    Select(list, "Wide");
    for (const char* button : {"Modify", "Delete", "Disconnect"}) {
        SCOPED_TRACE(button);
        asked.asked.clear();
        Button(list, button)->click();
        EXPECT_THAT(asked.asked.back(), HasSubstr("disconnect"));
        EXPECT_THAT(asked.asked.back(), HasSubstr("Wide"));
    }
    EXPECT_EQ(Stored(), 2u);
    devices.GetDeviceInterface("Wide")->SetOption(0);
    Button(list, "Delete")->click();
    EXPECT_EQ(Stored(), 1u);
    EXPECT_FALSE(devices.HasDevice("Wide"));
    EXPECT_TRUE(QTest::qWaitFor([&] { return !devices.GetDeviceInterface("Wide"); }));
}

TEST_F(DeviceList, IsAPickerForTheKeyboardToo) {
    for (const auto& [key, name] : {std::pair{Qt::Key_Return, "Away"}, {Qt::Key_Escape, ""}}) {
        WhenShown<CDeviceList>([this, key = key](CDeviceList& list) {
            EXPECT_EQ(list.findChildren<QPushButton*>().size(), 1);
            Add("Late", kLively);  // the devices are still being read
            EXPECT_TRUE(QTest::qWaitFor([&] { return list.findChild<QTreeWidget*>()->topLevelItemCount() > 2; }));
            Press(Qt::Key_Down);
            Press(key);
        });
        EXPECT_EQ(ChooseDevice(services, nullptr), name);
        devices.RemoveDevice("Late");
    }
}

// ---- ROZ printers --------------------------------------------------------------------------------------------------

struct Search {
    /// A program that answers as the printers do.
    explicit Search(const std::string& script) : program(folder.filePath("search").toStdString()) {
        std::ofstream(program) << "#!/bin/sh\n[ \"$*\" = -f ] || exit 9\n" << script;
        QFile::setPermissions(QString::fromStdString(program), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }
    const QTemporaryDir folder;
    const std::string program;
};

TEST(RozPrinters, ReadsWhatThePrintersTell) {
    const auto printers = ReadRozPrinters(
        " 10.0.0.5 KC80~Plan room~2 \n\n 10.0.0.6 ROZ PRINTER \n 10.0.0.7\n 10.0.0.8 K1~only \n 10.0.0.9 K\xE4~Gr\xF6\xDF"
        "e~99999999999x~more \r\n 10.0.0.1");
    ASSERT_EQ(printers.size(), 2u);
    const auto text = [](const KDevice& p) {
        return p.address + "|" + p.model + "|" + p.name + "|" + std::to_string(p.rolls);
    };
    EXPECT_EQ(text(printers[0]), "10.0.0.5|KC80|Plan room|2");
    EXPECT_EQ(text(printers[1]), "10.0.0.9|Kä|Größe|32767");
}

TEST(RozPrinters, OneIsChosenFromThoseThatAnswer) {
    struct Case {
        const char *script, *news, *chosen;
    };
    for (const Case& c : {Case{"echo ' 10.0.0.5 KC80~Plan room~2 '; echo ' 10.0.0.6 KC90~Cellar~4 '", "", "10.0.0.6"},
                          {"echo ' 10.0.0.5 KC80~Plan room~2 '; exit 1", "", "10.0.0.5"},
                          {"", "No printer answered.", ""},
                          {"echo 'There is no network.' >&2; exit 1", "There is no network.", ""}}) {
        SCOPED_TRACE(c.script);
        const Search search(c.script);
        WhenShown<QDialog>([&](QDialog& dialog) {
            auto* news = dialog.findChild<QLabel*>();
            EXPECT_TRUE(QTest::qWaitFor([&] { return news->text() != "Searching the network..."; }));
            EXPECT_EQ(news->text(), c.news);
            Press(Qt::Key_Down);
            Press(*c.chosen ? Qt::Key_Return : Qt::Key_Escape);
        });
        const auto chosen = ChooseRozPrinter(nullptr, search.program);
        EXPECT_EQ(chosen ? chosen->address : "", c.chosen);
    }
}

}  // namespace
