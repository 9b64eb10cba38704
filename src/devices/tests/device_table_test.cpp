#include "devices/device_table.h"

#include <gtest/gtest.h>

#include "core/application_database.h"
#include "devices/device_manager.h"
#include "tableconnect/table_connector.h"

class DeviceTable : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(database.ConnectDatabase()) << database.Failure();
        Execute("delete from tblDVDevices");
    }
    void Execute(const std::string& sql) {
        const Status done = database.GetConnection()->Execute(sql);
        EXPECT_TRUE(done) << done.Failure().text;
    }
    static CDeviceInfo Plotter() {
        CDeviceInfo device;
        device.DeviceName = "Jim's plotter";
        device.DeviceModel = "Größe A0";
        device.IPAddress = "10.0.0.7";
        device.Pasword = "it's \\ \"secret\"";
        device.Domain = "shop";
        device.Rolls = 4;
        device.MaxResolution = 600;
        device.PassThruSubmit = true;
        device.IsController = false;
        device.PrinterType = kPrinterCanonIpf;
        return device;
    }

    ApplicationDatabase database;
    CDeviceManager devices;
};

TEST_F(DeviceTable, ARecordComesBackAsItWasStored) {
    CDeviceInfo device = Plotter();
    ASSERT_TRUE(InsertDeviceRecord(database, device));
    EXPECT_GT(device.DeviceID, 0);
    const auto storedPassword = [&] {
        Recordset rows;
        std::string error;
        ConnectionPtr connection = database.GetConnection();
        CLocalDB().GetRecordset(connection, "select Pasword from tblDVDevices", rows, error);
        return rows.Field("Pasword").ToText();
    };
    EXPECT_EQ(storedPassword().find("secret"), std::string::npos);
    device.Rolls = 2;
    device.Port = "9100";
    ASSERT_TRUE(UpdateDeviceRecord(database, device));
    EXPECT_EQ(storedPassword().find("secret"), std::string::npos);
    ASSERT_TRUE(LoadDeviceTable(database, devices));
    const DevicePtr loaded = devices.FindDeviceById(device.DeviceID);
    ASSERT_TRUE(loaded);
    EXPECT_EQ(
        std::tie(loaded->DeviceName, loaded->DeviceModel, loaded->IPAddress, loaded->Port, loaded->Pasword,
                 loaded->Domain),
        std::tie(device.DeviceName, device.DeviceModel, device.IPAddress, device.Port, device.Pasword, device.Domain));
    EXPECT_EQ(loaded->Rolls, 2);
    EXPECT_EQ(loaded->MaxResolution, 600);
    EXPECT_TRUE(loaded->PassThruSubmit && loaded->Enabled && !loaded->IsController);
    EXPECT_EQ(loaded->PrinterType, kPrinterCanonIpf);
    EXPECT_TRUE(devices.GetDeviceInterface(device.DeviceName));

    EXPECT_TRUE(DeleteDeviceRecord(database, device));
    EXPECT_FALSE(UpdateDeviceRecord(database, device));
}

TEST_F(DeviceTable, ReadsWhatOthersWroteThere) {
    Execute(
        "insert into tblDVDevices(DeviceName, DeviceModel, Rolls, Port, Enabled) values('  A ', null, null, ' 23 ', 0)");
    Execute("insert into tblDVDevices(DeviceName, Rolls, Enabled) values('A', 5, 0)");
    Execute("insert into tblDVDevices(DeviceName, Rolls, Enabled) values('B', 'two', 0)");
    ASSERT_TRUE(LoadDeviceTable(database, devices));
    ASSERT_EQ(devices.GetDeviceList().size(), 2u);
    const DevicePtr a = devices.FindDeviceByName("a");
    ASSERT_TRUE(a);
    EXPECT_EQ(a->DeviceName, "A");
    EXPECT_EQ(a->DeviceModel, "");
    EXPECT_EQ(a->Port, "23");
    EXPECT_EQ(a->Rolls, 0);
    EXPECT_EQ(devices.FindDeviceByName("B")->Rolls, 0);
}

TEST_F(DeviceTable, TellsNamesAndAddressesInUse) {
    CDeviceInfo stored = Plotter();
    ASSERT_TRUE(InsertDeviceRecord(database, stored));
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
