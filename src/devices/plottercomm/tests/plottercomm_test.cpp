#include "devices/plottercomm/plottercomm.h"

#include <gtest/gtest.h>

#include <future>

#include "devices/plottercomm/roz_monitor.h"
#include "devices/plottercomm/tests/connected_roz.h"
#include "platform/files.h"

using namespace std::chrono_literals;

TEST(PlotterComm, TheWatchTellsEveryChangeOnce) {
    static constexpr char kAddress[] = "watched";
    ConnectedRoz printer;
    auto watch = std::async(std::launch::async, ConnectROZPrinter, kAddress);
    while (printer.polls == 0) std::this_thread::sleep_for(5ms);
    _tagRozPrinterStatus status;
    ASSERT_EQ(GetROZPrinterStatus(kAddress, &status), 0);
    EXPECT_TRUE(status.online && status.ready && !status.error);
    printer.Tell("Online=False\r\nRoll1=34\r\n");
    EXPECT_EQ(watch.get(), kRozStateChanged);
    printer.SetJobs("a");
    EXPECT_EQ(ConnectROZPrinter(kAddress), kRozMediaChanged);
    EXPECT_EQ(ConnectROZPrinter(kAddress), kRozJobsChanged);
    ASSERT_EQ(GetROZPrinterStatus(kAddress, &status), 0);
    EXPECT_FALSE(status.online);

    // An end comes through while the tool hangs, too.
    watch = std::async(std::launch::async, ConnectROZPrinter, kAddress);
    printer.silent = true;
    auto request = std::async(std::launch::async, VerifyROZPrinter, kAddress);
    std::this_thread::sleep_for(1200ms);
    EXPECT_EQ(DisconnectROZPrinter(kAddress), 0);
    ASSERT_EQ(watch.wait_for(1s), std::future_status::ready);
    EXPECT_EQ(watch.get(), kRozWatchEnded);
    ASSERT_EQ(request.wait_for(1s), std::future_status::ready);
    EXPECT_EQ(request.get(), 0);
    EXPECT_EQ(DisconnectROZPrinter(kAddress), 1);
}

TEST(PlotterComm, RealPrintersCannotBeReachedYet) {
    _tagRozRollInfo rolls;
    EXPECT_EQ(VerifyROZPrinter("127.0.0.1"), 0);
    EXPECT_NE(GetROZRollInfo("127.0.0.1", &rolls), 0);
    EXPECT_EQ(DeleteROZJob("127.0.0.1", "job"), 1);
}

TEST(PlotterComm, OnlyAddressesBecomeFolders) {
    for (const char* good : {"10.0.0.5", "plotter-2.shop_a", "fe80::1"}) EXPECT_TRUE(IsRozAddress(good)) << good;
    for (const char* bad : {"", "..", "../x", "a/b", "a b", "-r", "a\"b"}) EXPECT_FALSE(IsRozAddress(bad)) << bad;
    ConnectedRoz printer;
    EXPECT_EQ(VerifyROZPrinter("plotter"), 1);
    EXPECT_EQ(VerifyROZPrinter("../plotter"), 0);
}

TEST(RozMonitor, ReadsTheStatusFile) {
    ConnectedRoz printer;
    printer.Tell(
        "CyanTonerAmountRemaining=1\r\nTonerAmountRemaining=3\r\nOnline=true\r\nDoorOpen=1\r\n"
        "Roll1=841\r\nRoll1Media={2}\r\nRoll1Remain=2\r\nRoll2=8.5\r\nRoll2Media=vellum 90\r\nRoll3=7\r\nRoll3Remain=1\r\nCustomMedia2=Film matt\r\n" +
        std::string(20000, 'x') + "\r\nCustomMedia3=" + std::string(20000, 'y'));
    CRozMonitor monitor("status");
    _tagRozRollInfo info;
    CRozMonitor::TonerLevels toner;
    EXPECT_EQ(monitor.GetRollInfo(info), -1);
    EXPECT_EQ(monitor.Poll(), 0);
    ASSERT_TRUE(monitor.GetRollInfo(info) == 0 && monitor.GetTonerLevels(toner) == 0);
    EXPECT_TRUE(toner.black == 3 && toner.cyan == 1 && toner.yellow == 0);
    const auto& rolls = info.rolls;
    EXPECT_TRUE(rolls[0].mediaKind == 2 && rolls[0].customMedia == 2 && rolls[0].size == 0 && !rolls[0].empty);
    EXPECT_TRUE(rolls[1].mediaKind == 4 && rolls[1].size == 9 && rolls[1].empty);
    EXPECT_TRUE(rolls[2].size == -1 && !rolls[2].empty && rolls[3].size == -1 && rolls[3].empty);
    EXPECT_EQ(monitor.GetCustomMediaName(3).size(), 20000u);
}

TEST(RozMonitor, TellsWhatChanged) {
    ConnectedRoz printer;
    CRozMonitor monitor("changes");
    EXPECT_EQ(monitor.Poll(), 0);
    EXPECT_EQ(monitor.Poll(), 0);
    struct Case { const char *status, *jobs; bool away; int flags; };
    for (const Case& c : {Case{"Online=False\r\nRoll1=36", "", false, kRozStateFlag | kRozMediaFlag},
                          {"Online=False\r\nRoll1=36\r\nTime=1", "a", false, kRozJobsFlag},
                          {"Online=False\r\nRoll1=36\r\nCustomMedia3=x", "a", false, kRozMediaFlag},
                          {"", "", true, kRozStateFlag},
                          {"", "", true, 0},
                          {"Online=False", "a", false, kRozStateFlag | kRozJobsFlag}}) {
        printer.SetAway(c.away);
        printer.Tell(c.status);
        printer.SetJobs(c.jobs);
        EXPECT_EQ(monitor.Poll(), c.flags) << c.status;
    }
}

TEST(RozMonitor, OlderPrintersTellTheirRollsOnOneLine) {
    RozPrinter silent;
    struct Tool {
        explicit Tool(RozPrinter& printer) {
            SetRozTool([&](const std::vector<std::string>& arguments, const RozCancel&) {
                std::ostringstream output;
                return RunTransfer(arguments, printer, output, output) == 0;
            });
        }
        ~Tool() { SetRozTool({}); }
    } tool(silent);
    silent.Put("\\LogDir\\RollInfo.Dat",
               "Roll 1: 36\" Film - 80% Roll 2: 24 Roll 3:  Roll 4: 11\" Vellum\r\nRoll 5: 9\" x - 9%");
    CRozMonitor monitor("older");
    monitor.Poll();
    _tagRozRollInfo info;
    ASSERT_EQ(monitor.GetRollInfo(info), 0);
    const auto& rolls = info.rolls;
    EXPECT_TRUE(rolls[0].size == 0 && rolls[0].mediaKind == 2 && rolls[0].remaining == 3);
    EXPECT_TRUE(rolls[1].size == 3 && rolls[1].empty && rolls[2].size == -1);
    EXPECT_TRUE(rolls[3].size == 8 && rolls[3].mediaKind == 4 && rolls[4].size == -1);
}
