#include <gtest/gtest.h>

#include <QProcess>
#include <QTest>

#include "core/settings.h"
#include "jobs/job_ticket.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/registry.h"
#include "platform/text.h"
#include "queues/queue_library.h"

namespace {

std::string MakeJob(const std::string& name) {
    CJobDef job;
    job.header = std::make_unique<_tagJobArchiveHeader>();
    job.address = std::make_unique<_tagAddressInfo>();
    job.settings = std::make_unique<_tagJobSettings>();
    job.appInfo = std::make_unique<_tagJobAppInfo>();
    job.files.push_back(std::make_unique<CJobFileDef>());
    job.files[0]->record = std::make_unique<_tagJobFileInfo>();
    WriteField(job.files[0]->record->name, "plan.plt");
    const std::string path = MakeTempFolder(PrivateTempFolder(), "job").Value() + name;
    CJobTicketArchiveSave archive(path);
    EXPECT_TRUE(archive.WriteJob(job)) << archive.LastError();
    return path;
}

std::string RecentJob(const char* number) {
    CRegistryKey key;
    return key.SetKey("Software\\Dravik\\Dravik\\MRUList\\JOBS", false) ? key.ReadString(number, "") : std::string();
}

/// The real program in the folder of this test.
struct Program : QProcess {
    explicit Program(const std::vector<std::string>& arguments) {
        QStringList list;
        for (const std::string& argument : arguments) list << QString::fromStdString(argument);
        setProcessChannelMode(ForwardedErrorChannel);
        start(PROGRAM, list);
    }
    ~Program() override {
        kill();
        waitForFinished();
    }
};

}  // namespace

TEST(TwoStarts, TheSecondHandsItsFilesOverAndEnds) {
    CRegistryKey settings;
    if (settings.SetKey("Software\\Dravik\\Dravik", false)) settings.DeleteSubKey("MRUList");
    const std::string first = MakeJob("one.pjt"), second = MakeJob("two|2\n.pjt");
    Program running({first});
    ASSERT_TRUE(QTest::qWaitFor([&] { return RecentJob("0") == first; }, 60000));
    Program later({second});
    ASSERT_TRUE(later.waitForFinished(60000));
    EXPECT_EQ(later.exitCode(), 0);
    EXPECT_TRUE(QTest::qWaitFor([&] { return RecentJob("0") == second; }, 60000));
    EXPECT_TRUE(QTest::qWaitFor([&] { return RecentJob("1") == first; }, 10000));  // written one after the other
    EXPECT_EQ(running.state(), QProcess::Running);
}

TEST(CommandLineQueue, IsMadeWithoutAWindow) {
    const std::string folder = MakeTempFolder(PrivateTempFolder(), "queues").Value();
    for (const int expected : {0, 1}) {  // the second time it exists
        Program start({"/c", "/q", "Plots", folder, folder + "out", "file.plt"});
        ASSERT_TRUE(start.waitForFinished(60000));
        EXPECT_EQ(start.exitCode(), expected);
    }
    CQueueInfo queue;
    ASSERT_TRUE(GetQueueInfo(folder + "Plots/Plots.dvq", queue)) << GetLastQueueError();
    QueueOptions options;
    options.destinationKind = 3;
    options.instantMonitoring = options.deleteJob = true;
    options.accounting = false;
    options.outputFolder = folder + "out";
    options.fileType = 10;
    options.resolution = 600;
    EXPECT_TRUE(queue.options == options);
}

TEST(FirstStart, TheSitesPenFileGoesBeforeTheBuiltInOne) {
    const std::string defaults = MakeTempFolder(PrivateTempFolder(), "site").Value() + "site.ini";
    ASSERT_TRUE(SaveWholeFile(defaults, "[Settings]\r\nDefaultPenFile=/site/house.ppn\r\n"));
    const CSettingsManager settings;
    ASSERT_TRUE(settings.SetDefaultSettingsFilePath(defaults));
    CRegistryKey key;
    ASSERT_TRUE(key.SetKey("Software\\Dravik", true));
    for (const char* name : {"DefaultPenFile", "DefaultPenPath"})
        if (key.GetValueType(name) != kRegNone) key.DeleteValue(name);
    Program running({"/m"});
    EXPECT_TRUE(QTest::qWaitFor([&] { return !settings.GetDefaultPenPath().empty(); }, 60000));
    EXPECT_EQ(settings.GetDefaultPenFile(), "/site/house.ppn");
    settings.SetDefaultSettingsFilePath("");
}
