/*
 * Exercises the functions that insert, update, load, delete and check device rows, against a
 * connected application database. SetUp connects and empties tblDVDevices before each test, so a
 * test sees only rows it put there itself, through InsertDeviceRecord or by plain SQL. Rows are
 * read back by LoadDeviceTable into a CDeviceManager and compared as one text made by Fields. One
 * test opens a second ApplicationDatabase with its own manager, to watch a loaded list while the
 * first connection changes the table.
 */
#include "devices/device_table.h"

#include <gtest/gtest.h>

#include "core/application_database.h"
#include "devices/device_manager.h"
#include "tableconnect/table_connector.h"

class DeviceTable : public testing::Test {
protected:
    // A failed ASSERT here is fatal, and gtest then skips the test body, so no test goes on
    // without a connection.
    void SetUp() override {
        ASSERT_TRUE(database.ConnectDatabase()) << database.Failure();
        Execute("delete from tblDVDevices");
    }
    void Execute(const std::string& sql) {
        const Status done = database.GetConnection()->Execute(sql);
        EXPECT_TRUE(done) << done.Failure().text;
    }
    /// No two fields of a kind hold the same.
    static CDeviceInfo Plotter() {
        // Because the values differ, two columns mixed up in reading or writing change the text of
        // Fields. The apostrophes, the backslash, the double quotes and the umlaut show whether
        // text survives the way into the table and back.
        CDeviceInfo device;
        device.DeviceName = "Jim's plotter";
        device.Manufacturer = "Maker";
        device.DeviceModel = "Größe A0";
        device.WindowsSharedPrinter = "queue";
        device.IPAddress = "10.0.0.7'";
        device.Port = "9100";
        device.MaxPrintWidth = 42;
        device.Rolls = 4;
        device.Trays = 3;
        device.JobSubmitHeaders = 2;
        device.MaxResolution = 600;
        device.ProgrammedScannerLocation = "/scans";
        device.UserName = "user";
        device.Pasword = "it's \\ \"secret\"";
        device.Domain = "shop";
        device.SupportedPrintFormats = "PDF,TIFF";
        device.PrinterType = kPrinterCanonIpf;
        return device;
    }
    // Pointers to members let a test set the flags, and Fields read them, in one loop. A bool of
    // CDeviceInfo that isn't listed here, such as HasFolder, is neither varied nor compared.
    static std::vector<bool CDeviceInfo::*> Flags() {
        using D = CDeviceInfo;
        return {&D::Enabled,
                &D::IsPrinterDevice,
                &D::IsScannerDevice,
                &D::IsSmallFormatDevice,
                &D::IsLargeFormatDevice,
                &D::IsColorDevice,
                &D::IsController,
                &D::UseSNMPMonitoring,
                &D::UseLPR,
                &D::UseWindowsDriver,
                &D::UseTwainScanDriver,
                &D::IsProgrammedScanner,
                &D::PassThruSubmit};
    }
    // The bar after each value keeps neighbours apart: "a" and "bc" differ from "ab" and "c". The
    // flags follow as one digit each, in the order of Flags.
    static std::string Fields(const CDeviceInfo& d) {
        std::string text;
        for (const std::string& field :
             {d.DeviceName, d.Manufacturer, d.DeviceModel, d.WindowsSharedPrinter, d.IPAddress, d.Port,
              d.ProgrammedScannerLocation, d.UserName, d.Pasword, d.Domain, d.SupportedPrintFormats})
            text += field + "|";
        // The list needs one element type, and the braces of int{...} accept only conversions that
        // can't lose a value.
        for (const int field : {d.DeviceID, d.MaxPrintWidth, int{d.Rolls}, int{d.Trays}, int{d.JobSubmitHeaders},
                                d.MaxResolution, d.PrinterType})
            text += std::to_string(field) + "|";
        for (const auto flag : Flags()) text += d.*flag ? "1" : "0";
        return text;
    }

    ApplicationDatabase database;
    CDeviceManager devices;
};

TEST_F(DeviceTable, ARecordComesBackAsItWasStored) {
    CDeviceInfo device = Plotter();
    ASSERT_TRUE(InsertDeviceRecord(database, device));
    EXPECT_GT(device.DeviceID, 0);
    // Reads the column itself instead of going through LoadDeviceTable, to see the password as the
    // table holds it.
    const auto storedPassword = [&] {
        Recordset rows;
        std::string error;
        ConnectionPtr connection = database.GetConnection();
        CLocalDB().GetRecordset(connection, "select Pasword from tblDVDevices", rows, error);
        return rows.Field("Pasword").ToText();
    };
    // "secret" is part of the password given, so finding it would mean that the password is stored
    // as plain text. Fields still has to match below, so loading must give the readable password
    // back.
    EXPECT_EQ(storedPassword().find("secret"), std::string::npos);
    device.Rolls = 2;
    device.Port = "9101";
    for (const auto flag : Flags()) {  // each alone
        // Exactly one of the 13 flags is true in each round; in the second, Fields must end in
        // 0100000000000. Two flags that share or swap a column are found this way, which setting
        // all of them at once would hide.
        for (const auto other : Flags()) device.*other = other == flag;
        ASSERT_TRUE(UpdateDeviceRecord(database, device));
        // A new manager each round holds nothing from the round before. Its finder returns an
        // empty DeviceFamily whatever the type, so the comparison doesn't depend on a real family.
        CDeviceManager loaded([](int) { return DeviceFamily(); });
        ASSERT_TRUE(LoadDeviceTable(database, loaded));
        ASSERT_TRUE(loaded.FindDeviceById(device.DeviceID));
        EXPECT_EQ(Fields(*loaded.FindDeviceById(device.DeviceID)), Fields(device));
    }
    EXPECT_EQ(storedPassword().find("secret"), std::string::npos);

    EXPECT_TRUE(DeleteDeviceRecord(database, device));
    // The row is gone, so an update must report failure and not pass for a success.
    EXPECT_FALSE(UpdateDeviceRecord(database, device));
}

TEST_F(DeviceTable, ReadsWhatOthersWroteThere) {
    // Blanks around the name and port are dropped on loading, and nulls become an empty text or 0.
    Execute(
        "insert into tblDVDevices(DeviceName, DeviceModel, Rolls, Port, Enabled) values('  A ', null, null, ' 23 ', 0)");
    // Once the first name is trimmed, this one is the same. Three rows therefore give two devices,
    // and Rolls of 0 instead of 5 shows that the first row was kept.
    Execute("insert into tblDVDevices(DeviceName, Rolls, Enabled) values('A', 5, 0)");
    // A text that is no number is read as 0 rather than making the load fail.
    Execute("insert into tblDVDevices(DeviceName, Rolls, Enabled) values('B', 'two', 0)");
    ASSERT_TRUE(LoadDeviceTable(database, devices));
    ASSERT_EQ(devices.GetDeviceList().size(), 2u);
    // The lookup ignores case: "a" finds "A".
    const DevicePtr a = devices.FindDeviceByName("a");
    ASSERT_TRUE(a);
    EXPECT_EQ(a->DeviceName, "A");
    EXPECT_EQ(a->DeviceModel, "");
    EXPECT_EQ(a->Port, "23");
    EXPECT_EQ(a->Rolls, 0);
    EXPECT_EQ(devices.FindDeviceByName("B")->Rolls, 0);
}

TEST_F(DeviceTable, FollowsAndKeepsWhatAColleagueChanged) {
    CDeviceInfo stored = Plotter();
    stored.IsController = false;
    ASSERT_TRUE(InsertDeviceRecord(database, stored));
    ApplicationDatabase other;
    ASSERT_TRUE(other.ConnectDatabase());
    CDeviceManager theirs;
    ASSERT_TRUE(LoadDeviceTable(other, theirs));
    const DevicePtr opened = theirs.FindDeviceById(stored.DeviceID);

    stored.IPAddress = "10.0.0.70";
    ASSERT_TRUE(UpdateDeviceRecord(database, stored));
    // There was no second LoadDeviceTable for this manager; the lookup itself has to bring the new
    // address.
    EXPECT_EQ(theirs.FindDeviceById(stored.DeviceID)->IPAddress, "10.0.0.70");
    CDeviceInfo changed = *opened;
    changed.Rolls = 1;
    // The record as opened goes along with the changed one. Only Rolls was altered, so the address
    // saved over the first connection must stand in changed afterwards and not be overwritten by
    // an older one.
    ASSERT_TRUE(UpdateDeviceRecord(other, changed, opened.get()));
    EXPECT_EQ(changed.IPAddress, "10.0.0.70");

    CDeviceInfo added = Plotter();
    added.DeviceName = "new";
    ASSERT_TRUE(InsertDeviceRecord(database, added));
    ASSERT_TRUE(DeleteDeviceRecord(database, stored));
    // One device, one added, one deleted: the list follows both changes made over the first
    // connection.
    ASSERT_EQ(theirs.GetDeviceList().size(), 1u);
    EXPECT_EQ(theirs.GetDeviceList()[0]->DeviceName, "new");
}

TEST_F(DeviceTable, TellsNamesAndAddressesInUse) {
    CDeviceInfo stored = Plotter(), unreachable = Plotter();
    stored.IPAddress = "10.0.0.7";
    unreachable.DeviceName = "by driver";
    // With a stored device that has no address, a new one without an address must still count as
    // new: two missing addresses are no clash.
    unreachable.IPAddress.clear();
    ASSERT_TRUE(InsertDeviceRecord(database, stored) && InsertDeviceRecord(database, unreachable));
    struct Case { const char *name, *address; int expected; };
    for (const Case& c : {Case{"Jim's plotter", "10.0.0.7", kDeviceBothInUse}, {"Jim's plotter", "", kDeviceNameInUse},
                          {"Jim's plotter", "10.0.0.8", kDeviceNameInUse}, {"new", "10.0.0.7", kDeviceAddressInUse},
                          {"new", "", kDeviceIsNew}, {"new", "10.0.0.8", kDeviceIsNew}}) {
        SCOPED_TRACE(std::string(c.name) + " " + c.address);
        CDeviceInfo device;
        device.DeviceName = c.name;
        device.IPAddress = c.address;
        EXPECT_EQ(CheckDeviceRecord(database, device), c.expected);
    }
}
