/*
 * Asks SNMP printers about rolls, state and jobs, with a local agent in the printer's place. The
 * agent serves plain text rows of number, type and value, and Serve swaps them while a device
 * stays open. A device has to be opened before it is asked; until then it shows no media, isn't
 * ready and has no job list. The last test replaces the agent by a port that never answers, to see
 * that stopping doesn't wait for it.
 */
#include "devices/snmp_devices.h"

#include <gtest/gtest.h>

#include "core/settings.h"
#include "devices/tests/monitored_device.h"
#include "kits/tests/snmp_agent.h"

namespace {

struct Input {
    const char* type;  // of its media
    int width;         // 0: not told
    // The widths in the cases show the units: 360000 in unit 3 and 914400 in unit 4 are both 36
    // inches, so 3 counts ten-thousandths of an inch and 4 micrometres.
    int unit = 3, kind = 6;
    const char* media = "";
};

/// The columns of the printer's inputs, one after the other.
std::string InputRows(const std::vector<Input>& inputs) {
    std::string rows;
    int number = 0;
    for (const Input& input : inputs) {
        // For the second input and column 13 the pieces join to ".1.3.6.1.2.1.43.8.2.1.13.1.2
        // string Roll 2".
        const std::string end = ".1." + std::to_string(++number) + " ", column = ".1.3.6.1.2.1.43.8.2.1.";
        rows += column + "2" + end + "integer " + std::to_string(input.kind) + "\n" + column + "3" + end + "integer " +
                std::to_string(input.unit) + "\n" + column + "12" + end + "string " + input.media + "\n" + column +
                "13" + end + "string Roll " + std::to_string(number) + "\n" + column + "21" + end + "string " +
                input.type + "\n";
        // An untold width leaves its row out altogether, so this column has a gap and values must
        // be matched by their index, not by their position.
        if (input.width != 0) rows += column + "5" + end + "integer " + std::to_string(input.width) + "\n";
    }
    return rows;
}

std::string StateRows(int state) {
    std::string rows;
    for (int column = 1; column <= 6; ++column)
        rows += ".1.3.6.1.2.1.25.3.2.1." + std::to_string(column) + ".1 integer 1\n";
    return rows + ".1.3.6.1.2.1.25.3.5.1.1.1 integer " + std::to_string(state) +
           "\n.1.3.6.1.2.1.25.3.5.1.2.1 string x\n";
}

}  // namespace

TEST(SnmpDevices, LoadedRollsAreShownAsTheyAreCalled) {
    struct Case {
        Input input;
        const char *kind, *size;  // none: no roll
    };
    // Unit 3 is shown in whole inches: 366000 is 36.6 and becomes 37, 364000 is 36.4 and becomes
    // 36. In unit 4, 622300 / 25400 is 24.5 and keeps two decimals. A type without a known name is
    // shown as it is, an empty one gives way to the media text, and if that is empty too, to
    // "Standard". An undefined type or a negative width means no roll.
    const Case cases[] = {{{"ordinary", 360000}, "Bond", "36 in"},
                          {{"Tracing", 914400, 4}, "Vellum", "36 in"},
                          {{"anything", 0}, nullptr, nullptr},  // its row lacks a column; the next ones keep theirs
                          {{"film", 622300, 4}, "Film", "24.50 in"},
                          {{"HP Paper 80g", 366000}, "Bond", "37 in"},
                          {{"paper", 364000}, "paper", "36 in"},
                          {{"", 240000, 3, 6, "Heavy Coated Matte"}, "HW CoatedMatte", "24 in"},
                          {{"", 240000, 3, 6, ""}, "Standard", "24 in"},
                          {{"Undefined", 360000}, nullptr, nullptr},
                          {{"film", -2}, nullptr, nullptr},
                          {{"film", 110000, 3, 4}, nullptr, nullptr}};  // a tray of sheets
    std::vector<Input> inputs;
    for (const Case& c : cases) inputs.push_back(c.input);
    const SnmpAgent agent(InputRows(inputs));
    CHPInterface device(agent.address, "device");
    EXPECT_TRUE(device.GetMediaList().empty()) << "it wasn't opened";
    ASSERT_EQ(device.Open({}, {}), 1);
    const auto media = device.GetMediaList();
    // Counts only the rolls that are shown. The comparison after the loop then catches a roll too
    // many, and the ASSERT inside it one too few.
    size_t at = 0;
    for (size_t i = 0; i < std::size(cases); ++i) {
        if (cases[i].kind == nullptr) continue;
        SCOPED_TRACE(i);
        ASSERT_LT(at, media.size());
        EXPECT_EQ(media[at].mediaKind, cases[i].kind);
        EXPECT_EQ(media[at++].size, cases[i].size);
    }
    EXPECT_EQ(at, media.size());
    EXPECT_EQ(media[1].description, "Roll 2 Vellum");
    // Asked twice, as a second call must not append to the list of the first.
    EXPECT_EQ(device.GetMediaTypes().size(), 8u);
    EXPECT_EQ(device.GetMediaTypes().size(), 8u);
}

TEST(SnmpDevices, StatesFollowThePrinter) {
    SnmpAgent agent("");
    CRatioInterface device(agent.address, "device");
    EXPECT_EQ(device.GetReadyState(), kNotReady) << "it wasn't opened";
    device.Open({}, {});
    EXPECT_EQ(device.GetReadyState(), 2) << "the agent knows no printer";
    // A printer that tells 1 says no more than an agent without one: both give 2. 3 and 4 count as
    // ready, 5 doesn't.
    for (const auto& [told, state] : {std::pair(1, 2), {3, int{kReady}}, {4, int{kReady}}, {5, int{kNotReady}}}) {
        // The device isn't opened again, so each question has to reach the agent anew.
        agent.Serve(StateRows(told));
        EXPECT_EQ(device.GetReadyState(), state) << told;
    }
}

TEST(SnmpDevices, XeroxJobsGetTheirFurtherTexts) {
    std::string rows;
    // The first number is the job's plus a multiple of 100: 1 and 2 name the jobs, 101 and 201 add
    // texts to job 1, 301 and 302 tell the senders. 303 belongs to a job 3 that has no name and
    // must not create one.
    for (const char* row :
         {"1.3.1 string plan", "2.3.1 string detail", "2.4.1 string other", "101.3.1 string held", "201.3.1 string x",
          "301.3.1 string anna", "302.3.1 string ben", "303.3.1 string nobody", "401.3.1 string more"})
        rows += std::string(".1.3.6.1.4.1.253.8.51.5.1.1.4.101.") + row + "\n";
    SnmpAgent agent(rows);
    CRatioInterface device(agent.address, "device");
    EXPECT_FALSE(device.GetJobList());
    device.Open({}, {});
    const auto jobs = device.GetJobList();
    ASSERT_TRUE(jobs && jobs->size() == 2);
    EXPECT_EQ((*jobs)[0].jobName + (*jobs)[0].text4 + (*jobs)[0].text6 + (*jobs)[0].sender, "planheldxanna");
    EXPECT_EQ((*jobs)[1].jobName + (*jobs)[1].text4 + (*jobs)[1].sender, "detailben");
    EXPECT_EQ((*jobs)[1].jobNumber, 2);
    // No answer gives no list at all, rather than an empty one or the jobs of the last answer.
    agent.Serve("");
    EXPECT_FALSE(device.GetJobList());
}

TEST(SnmpDevices, TheSiteNamesItsCommunity) {
    const SnmpAgent agent(StateRows(3), "plans");
    ASSERT_TRUE(CSettingsManager().SetSnmpCommunity("plans"));
    CRatioInterface device(agent.address, "device");
    device.Open({}, {});
    EXPECT_EQ(device.GetReadyState(), kReady);
    // The setting outlives the manager that wrote it, so it is put back for the tests that follow.
    CSettingsManager().SetSnmpCommunity("");
}

TEST(SnmpDevices, ASilentPrinterHoldsNobodyBack) {
    const UdpPort silent;
    MonitoredDevice monitored(kPrinterRicoh, silent.address, "");
    EXPECT_TRUE(monitored.started);
    monitored.device->Open({}, {});
    // Asks from a second thread, since the call blocks until the stop below breaks it off; the
    // answer is then 2.
    std::jthread asking([&] { EXPECT_EQ(monitored.device->GetReadyState(), 2); });
    char request;
    // Waits until a request is really on its way, else the stop could be timed with nothing
    // pending. One byte is enough to know that.
    EXPECT_GT(recv(silent.Handle(), &request, 1, 0), 0);
    EXPECT_LT(monitored.TimeToStop(), std::chrono::seconds(2));
    asking.join();  // long before the agent would have been given up
}
