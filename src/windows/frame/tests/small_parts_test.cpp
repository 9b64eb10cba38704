#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "core/application_database.h"
#include "core/settings.h"
#include "core/shipped_files.h"
#include "devices/device_manager.h"
#include "platform/files.h"
#include "platform/identity.h"
#include "platform/ini.h"
#include "platform/paths.h"
#include "windows/frame/command_line.h"
#include "windows/frame/media_list.h"
#include "windows/frame/recent_files.h"
#include "windows/frame/start_up.h"
#include "workorders/people.h"

using Texts = std::vector<std::string>;

TEST(CommandLine, OptionsAndFiles) {
    struct Case {
        const char* name;
        Texts arguments, files;
    };
    for (const Case& c : {Case{"in order", {"/a.pjt", "/b|c\n.plt"}, {"/a.pjt", "/b|c\n.plt"}},
                          {"nothing after /m", {"/a", "/M", "/b"}, {"/a"}},
                          {"one after /f", {"/a", "/f", "/m", "/b"}, {"/a", "/m"}},
                          {"a last /f", {"/a", "/f"}, {"/a"}},
                          {"no files with /c", {"/C", "/q", "name", "/path", "3", "/a"}, {}},
                          {"/q without its values", {"/q", "/a", "/b"}, {"/a", "/b"}},
                          {"/s with its values", {"/s", "kind", "v", "device", "tif", "/scans", "/a"}, {"/a"}},
                          {"a full path", {"/plans/../a.pjt", ""}, {"/a.pjt"}}}) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(CommandLine::Parse(c.arguments).files, c.files);
    }
    EXPECT_EQ(CommandLine::Parse({"a.pjt"}).files, Texts{(std::filesystem::current_path() / "a.pjt").string()});
    const CommandLine queue = CommandLine::Parse({"/c", "/q", "name", "/path", "3"});
    EXPECT_TRUE(queue.createQueue);
    EXPECT_EQ(queue.queueName + queue.queuePath + queue.queueValue, "name/path3");
    EXPECT_EQ(CommandLine::Parse({"/S", "kind", "v", "device", "tif", "/scans"}).scan->folder, "/scans");
}

TEST(CommandLine, PathsTravelUnchanged) {
    Texts paths;
    for (int i = 0; i < 10000; ++i) paths.push_back("/plans/|" + std::to_string(i) + "\n\".plt");
    EXPECT_EQ(SplitPaths(JoinPaths(paths)), paths);
    EXPECT_EQ(SplitPaths(""), Texts{});
    EXPECT_EQ(SplitPaths(std::string_view("\0/cut", 5)), Texts{"/cut"});
}

TEST(RecentFiles, NewestFirstAcrossRestarts) {
    CMRUList list("TEST");
    for (int i = 0; i < 13; ++i) list.Add("/Plans/Job " + std::to_string(i) + ".pjt");
    list.Add("/PLANS/job 5.PJT");
    EXPECT_EQ(list.Entries().size(), 11u);
    EXPECT_EQ(list.Entries().front(), "/Plans/Job 12.pjt");
    CMRUList later("TEST");
    later.Load();
    EXPECT_EQ(later.Entries(), Texts(list.Entries().begin(), list.Entries().begin() + 10));
}

TEST(PrinterMediaList, NumbersColourPrintersAndKeepsOtherKeys) {
    const std::string share = MakeTempFolder(PrivateTempFolder(), "share").Value();
    std::filesystem::create_directory(share + "/color");
    const std::string file = JoinPath({share, "color", "printermedialist.ini"});
    std::ofstream(file) << "[PrinterList]\nName3=Gone\n[Gone]\nModel=Old\n";
    CSettingsManager().SetServerShare(share);
    ASSERT_TRUE(
        WritePrinterMediaList({{"Plotter A", "X1", true, {{{"Glossy", 5}, {"Bond", 1}}}}, {"B", "X2", false, {}}}));
    const auto get = [&](const char* section, const char* key) { return ReadIniString(file, section, key, "-"); };
    EXPECT_EQ(get("PrinterList", "Name1") + get("PrinterList", "Name2") + get("PrinterList", "Count"), "Plotter AB2");
    EXPECT_EQ(get("PrinterList", "Name3") + get("Gone", "Model"), "GoneOld");
    EXPECT_EQ(get("Plotter A", "Media1") + get("Plotter A", "Count") + get("Plotter A", "Passthru"),
              "5|Glossy|Glossy21");
    EXPECT_EQ(get("B", "Count") + get("B", "Passthru"), "-0");

    CDeviceManager devices;
    for (const bool colour : {false, true}) {
        CDeviceInfo device;
        device.DeviceName = colour ? "C" : "grey";
        device.IsColorDevice = colour;
        device.PrinterType = kPrinterCanonIpf;
        devices.AddDevice(device);
    }
    devices.StartAllMonitoring();
    ASSERT_TRUE(WritePrinterMediaList(GetColourPrinters(devices)));
    EXPECT_EQ(get("PrinterList", "Name1") + get("PrinterList", "Count") + get("C", "Media7"), "C144|Film|Film");
    CSettingsManager().SetServerShare("/nowhere");
    EXPECT_FALSE(WritePrinterMediaList({}));
}

TEST(StartUp, CleansOnlyOldLeftOversOfItsOwn) {
    namespace fs = std::filesystem;
    const fs::path folder = PrivateTempFolder(), outside = MakeTempFolder(PrivateTempFolder(), "outside").Value();
    const auto make = [](const fs::path& path, bool old) {
        std::ofstream(path) << "x";
        if (old) fs::last_write_time(path, fs::file_time_type::clock::now() - std::chrono::days(8));
    };
    make(outside / "plan.tif", true);
    fs::create_directory(folder / "WorkOrder_1");
    make(folder / "WorkOrder_1" / "plan.tif", true);
    fs::last_write_time(folder / "WorkOrder_1", fs::file_time_type::clock::now() - std::chrono::days(8));
    fs::create_directory_symlink(outside, folder / "WorkOrder_2");
    for (const char* name : {"old.tif", "~tmp20dv.pjt", "notes.txt"}) make(folder / name, true);
    make(folder / "new.tif", false);
    CleanTemporaryFiles();
    for (const char* gone : {"old.tif", "WorkOrder_1"}) EXPECT_FALSE(fs::exists(folder / gone)) << gone;
    for (const char* kept : {"new.tif", "~tmp20dv.pjt", "notes.txt", "WorkOrder_2"})
        EXPECT_TRUE(fs::exists(folder / kept)) << kept;
    EXPECT_TRUE(fs::exists(outside / "plan.tif"));
}

TEST(StartUp, FirstSettingsDontReplaceThose) {
    CRegistryKey key;
    ASSERT_TRUE(key.SetKey("Software\\Dravik", true));
    key.WriteInt("Antialiasing", 0);
    key.WriteString("DefaultPenPath", "");
    for (const char* missing : {"SheetOptions", "DefaultPenFile"}) key.DeleteValue(missing);
    WriteFirstSettings();
    EXPECT_FALSE(CSettingsManager().GetAntialiasing());
    EXPECT_EQ(CSettingsManager().GetDefaultPenPath(), "");
    EXPECT_EQ(CSettingsManager().GetSheetOptions(), "111111");
    EXPECT_TRUE(CSettingsManager().GetDefaultPenFile().ends_with("/pensets/default.ppn"));
}

TEST(StartUp, ShippedPensAreFoundAfterTheProgramMoved) {
    CRegistryKey folders, settings;
    ASSERT_TRUE(folders.SetKey("Software\\Dravik\\ProgramFolders", true));
    folders.WriteInt("/opt/former/", 1);
    ASSERT_TRUE(settings.SetKey("Software\\Dravik", true));
    settings.WriteString("DefaultPenPath", "/opt/former/pensets/");
    settings.WriteString("DefaultPenFile", "/opt/former/pensets/default.ppn");
    WriteFirstSettings();
    const std::string now = ProgramFolder() + "pensets/";
    EXPECT_EQ(CSettingsManager().GetDefaultPenPath(), now);
    EXPECT_EQ(CSettingsManager().GetDefaultPenFile(), now + "default.ppn");
    // Of a share that is away at the moment, and one's own.
    for (const char* other : {"/mnt/share/pensets/default.ppn", "/opt/former/pensets/mine.ppn"})
        EXPECT_EQ(FindShippedFile(other), other);
}

TEST(People, WhoeverIsLoggedInBecomesAUserOnce) {
    ApplicationDatabase database;
    ASSERT_TRUE(database.ConnectDatabase());
    ASSERT_TRUE(database.GetConnection()->Execute("delete from tblUsersInfo"));
    for (int start = 0; start < 3; ++start) {
        CUserData users(database);
        CContactsData contacts(database);
        LoadPeople(users, contacts);
        ASSERT_EQ(users.GetUsers().size(), 1u);
        EXPECT_EQ(users.GetUsers()[0]->LoginId, GetCurrentUserName());
        ASSERT_TRUE(database.GetConnection()->Execute("update tblUsersInfo set UserName = upper(UserName)"));
    }
}
