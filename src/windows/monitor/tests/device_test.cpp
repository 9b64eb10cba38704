/*
 * Puts a made-up printer behind a queue and checks what the monitor shows of it. The fixture hands
 * its own family lookup to MonitorTest, so that the type kLively leads to LivelyPrinter and other
 * types to the usual families. The tests then read labels, lamps and job rows from the panel and
 * watch the printer's option change as connections come and go.
 */
#include <gmock/gmock.h>

#include <QLabel>

#include "windows/monitor/device_panel.h"
#include "windows/monitor/tests/monitor_fixture.h"

namespace {

using testing::Contains;
using testing::ElementsAre;

constexpr int kLively = 100;

/// A printer with two rolls, an empty one and a sheet feeder, and one job that can't be aborted.
struct LivelyPrinter : CGenericDeviceInterface {
    LivelyPrinter() {
        // A remaining amount of -1 means there is none to tell: the bond with 40 is labelled "Bond
        // 36 in-40%", the film just "Film 24 in".
        const auto roll = [&](const char* kind, float width, const char* size, const char* state, int remaining) {
            _tagMediaInfo& media = m_media.emplace_back();
            media.mediaKind = kind;
            media.width = width;
            media.size = size;
            media.state = state;
            media.remaining = remaining;
        };
        roll("Bond", 36, "36 in", "Ok", 40);
        roll("Film", 24, "24 in", "none", -1);
        roll("Sheets", 11, "A", "Ok", -1);
        // Fed by hand, this entry is expected under the bare label "Roll 3", without its kind and
        // size.
        m_media.back().feedKind = "manual";
        m_inks = {{1, "C", "Cyan", 70}};
    }
    std::optional<std::vector<_tagJobInfo>> GetJobList() override {
        // The panel test finds the words for these type and state numbers in the job's row.
        _tagJobInfo job;
        job.jobName = "Harbour";
        job.jobType = 350;
        job.jobState = 254;
        job.scheduleState = 301;
        job.reason = 237;
        job.jobNumber = 12;
        return std::vector{job};
    }
    int GetReadyState() override { return kReady; }
};

struct DeviceSide : MonitorTest {
    DeviceSide()
        : MonitorTest([](int type) -> DeviceFamily {
              if (type != kLively) return FindDeviceFamily(type);
              return {[](const CDeviceInfo&) { return std::make_shared<LivelyPrinter>(); }, nullptr};
          }) {
        devices.StartNotificationThread();
        CDeviceInfo lively = Printer("Lively", kLively);
        lively.IsController = true;
        devices.AddDevice(lively);
        // The printer has to be known and monitored before the queue that names it is stored.
        EXPECT_TRUE(devices.StartMonitoring("Lively"));
        queue.options.printerName = "Lively";
        Store();
    }
    std::vector<std::string> Labels() const {
        std::vector<std::string> texts;
        for (const QLabel* label : PartsOf<QLabel>(*PartsOf<DevicePanel>(*view)[0]))
            texts.push_back(label->text().toStdString());
        return texts;
    }
    std::vector<int> Lamps() const {
        std::vector<int> states;
        for (const StateLamp* lamp : PartsOf<StateLamp>(*PartsOf<DevicePanel>(*view)[0]))
            states.push_back(lamp->State());
        // Cut or filled up to five entries, the result can be compared with a list of fixed
        // length.
        states.resize(5);
        return states;
    }
};

TEST_F(DeviceSide, TheChosenJobStaysChosenWhileTheListMoves) {
    const auto jobs = [](std::vector<std::pair<const char*, int>> named) {
        std::vector<_tagJobInfo> list(named.size());
        for (size_t i = 0; i < list.size(); ++i) list[i].jobName = named[i].first, list[i].jobNumber = named[i].second;
        return list;
    };
    PrinterJobList list;
    list.ShowJobs(jobs({{"a", 0}, {"b", 0}}));  // some printers have no numbers
    // Without numbers the name alone tells the jobs apart: b moves from place 1 to 0 and stays
    // chosen, and once it is gone nothing is.
    list.SelectItem(1);
    list.ShowJobs(jobs({{"b", 0}, {"c", 0}}));
    EXPECT_EQ(list.GetFirstSelectedItem(), 0);
    list.ShowJobs(jobs({{"c", 0}}));
    EXPECT_EQ(list.GetFirstSelectedItem(), -1);
    // Here a number is just the place in the list. When a is done, b moves up and gets number 1;
    // going by the number alone, the list would now choose b.
    list.ShowJobs(jobs({{"a", 1}, {"b", 2}}));  // and some number the places
    list.SelectItem(0);
    list.ShowJobs(jobs({{"b", 1}}));
    EXPECT_EQ(list.GetFirstSelectedItem(), -1);
}

TEST_F(DeviceSide, ThePanelShowsThePrinterOfTheQueue) {
    Open();
    auto& jobs = *PartsOf<PrinterJobList>(*view)[0];
    // The job list comes from the device some time after the window is open.
    ASSERT_TRUE(PumpUntil([&] { return jobs.GetItemCount() == 1; })) << Notes() << view->windowTitle().toStdString();
    EXPECT_THAT(Labels(), testing::IsSupersetOf({"Bond 36 in-40%", "Film 24 in", "Roll 3", "Ink Info:\nCyan: 70%"}));
    EXPECT_THAT(Lamps(), ElementsAre(kReady, kReady, kNotReady, kStateUnknown, kStateUnknown));
    std::string row;
    for (int column = 0; column < jobs.GetColumnCount(); ++column)
        row += jobs.GetCellText(0, column).toStdString() + "|";
    EXPECT_EQ(row, "12|Harbour||Print|1|1|Printing|Running|unknown|");
    // The rolls are also written to a file of the queue, with the width as "36.00" and the status
    // 0 for the film, whose state is "none".
    const std::string rolls = Read(QueuePrinterFile(queue));
    EXPECT_THAT(rolls, testing::AllOf(testing::HasSubstr("Rolls=3"), testing::HasSubstr("ROLL1=Bond 36 in-40%"),
                                      testing::HasSubstr("ROLL1Size=36.00"), testing::HasSubstr("ROLL2Status=0")));

    // Aborting needs a chosen job. The command counts as handled although this printer can't
    // abort; the failure is told later, as a message.
    jobs.SelectItem(0);
    EXPECT_TRUE(view->OnCommand(kCmdAbortPrinting));
    EXPECT_TRUE(PumpUntil([&] { return !asked.asked.empty(); }));
    EXPECT_THAT(asked.asked, ElementsAre("Failed to Abort Job"));

    {
        // The option follows the number of connections: the panel's own makes 1, this one 2.
        // Leaving the block ends the second, and stopping the monitor brings it to 0.
        const DeviceConnection second(devices, *devices.FindDeviceByName("Lively"), "", [](const DeviceReport&) {});
        EXPECT_EQ(devices.GetDeviceInterface("Lively")->GetOption(), 2);
    }
    EXPECT_EQ(devices.GetDeviceInterface("Lively")->GetOption(), 1);
    EXPECT_TRUE(view->OnCommand(kCmdStopMonitor));
    EXPECT_EQ(devices.GetDeviceInterface("Lively")->GetOption(), 0);
    // After the stop nothing of the printer may remain: no jobs, no known lamp, and the bare "Roll
    // 1" instead of the bond.
    EXPECT_EQ(jobs.GetItemCount(), 0);
    EXPECT_THAT(Lamps(), testing::Each(kStateUnknown));
    EXPECT_THAT(Labels(), Contains("Roll 1"));
}

}  // namespace
