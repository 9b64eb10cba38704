/*
 * Runs the Oce interface against OceController, which plays the controller and keeps count of its
 * connections, sessions and subscriptions. Job and Feed build its records as pairs of a number and
 * a value, and the tests check what the interface makes of them. Two tests start the device
 * through MonitoredDevice, the last one uses CRCLInterface directly. All of them check that no
 * connection is left behind.
 */
#include "devices/oce.h"

#include <gtest/gtest.h>

#include "devices/device_manager.h"
#include "devices/rcl/tests/oce_controller.h"
#include "devices/tests/monitored_device.h"

using namespace std::chrono_literals;

namespace {

// The first test expects these values back: 200 as jobNumber, 20204 as jobName, 10207 as jobType
// and 218 as sets.
OceController::Record Job(int32_t number, int32_t state) {
    return {{200, number},        {10201, state}, {10202, 301}, {20203, u"anna"},
            {20204, u"Grundriß"}, {10207, 350},   {218, 3}};
}

OceController::Record Feed(int32_t size, int32_t feedClass, int32_t orientation, int32_t kind) {
    return {{11200, 1270}, {11201, orientation}, {11202, size}, {11203, feedClass},
            {11204, kind}, {11205, 1310},        {21206, u"Top"}, {1210, 75}};
}

}  // namespace

TEST(Oce, AControllerIsShownAndServed) {
    OceController controller;
    // The jobs differ only in number and state, and two of the four are listed, so the state
    // decides which are shown.
    controller.jobs = {{4, Job(4, 254)}, {5, Job(5, 257)}, {6, Job(6, 259)}, {7, Job(7, 255)}};
    // The first two feeds have the same size and the same weight of 75, but the second must get
    // the asterisk, the orientation and another unit. The last has a size and a kind without a
    // text; both stay empty and the feed is still listed.
    controller.feeds = {Feed(1240, 1290, 1280, 1300), Feed(1240, 1291, 1281, 1302), Feed(1354, 1290, 1283, 1299),
                        Feed(1300, 1290, 1280, 1307)};
    controller.devices = {{802, {{10828, 852}}}, {803, {{10828, 855}}}, {804, {{10828, 853}, {20821, u"Folder 1"}}}};
    MonitoredDevice oce(kPrinterOce, "oce");
    ASSERT_TRUE(oce.started);
    IDeviceInterface& device = *oce.device;

    const auto media = device.GetMediaList();
    ASSERT_EQ(media.size(), 4u);
    EXPECT_EQ(media[0].size + media[0].orientation + media[0].mediaKind + media[0].weight, "8.5 inBond75 grams/m2");
    EXPECT_EQ(media[1].size + media[1].orientation + media[1].mediaKind + media[1].weight,
              "*8.5 inLandscapePolyester75 0.1 mil");
    EXPECT_EQ(media[2].size + media[2].orientation + media[2].mediaKind + media[2].description, "15 inTop");
    EXPECT_EQ(media[3].size + media[3].mediaKind, "");
    EXPECT_TRUE(device.GetReadyState() == kReady && device.GetBusyState() == 1);
    EXPECT_EQ(device.GetLastErrorText(), "Command Successfull");
    // The folder's name comes from the controller and ends up in the manager's record, which was
    // added without one.
    EXPECT_EQ(oce.devices.FindDeviceByName("device")->FolderName, "Folder 1");

    const auto jobs = device.GetJobList();
    ASSERT_TRUE(jobs && jobs->size() == 2);
    EXPECT_EQ((*jobs)[0].jobName, "Grundriß");
    EXPECT_TRUE((*jobs)[0].jobNumber == 4 && (*jobs)[0].sets == 3 && (*jobs)[0].jobType == 350);
    EXPECT_TRUE(device.HoldJob("", 4));
    EXPECT_EQ((*device.GetJobList())[0].scheduleState, 300);
    EXPECT_TRUE(device.ReleaseJob("", 4));
    EXPECT_EQ((*device.GetJobList())[0].scheduleState, 301);
    EXPECT_TRUE(device.DeleteJob("", 4));
    // Passes only if all three calls fail: the job is already deleted, and -1 is no job.
    EXPECT_FALSE(device.DeleteJob("", 4) || device.DeleteJob("", -1) || device.HoldJob("", 4));
    EXPECT_EQ(device.GetJobList()->size(), 1u);

    EXPECT_EQ(controller.subscriptions.size(), 18u);
    for (const int code : {kJobListChanged, kMediaChanged, kStatusChanged}) {
        controller.Notify(code);
        EXPECT_TRUE(oce.Hears(code));
    }
    EXPECT_LT(oce.TimeToStop(), 1s);
    // Stopping has to give back everything that starting took: subscriptions, session and
    // connection.
    EXPECT_TRUE(controller.subscriptions.empty() && controller.sessions == 0 && controller.connections == 0);
    // The shared pointer keeps the interface alive after the stop, so it must still answer, with
    // failure or an unknown state.
    EXPECT_FALSE(device.IsConnected() || device.GetJobList() || device.DeleteJob("", 7));
    EXPECT_EQ(device.GetReadyState(), kStateUnknown);
}

TEST(Oce, AControllerThatFellSilentIsLeftAtOnce) {
    OceController controller;
    MonitoredDevice oce(kPrinterOce, "oce");
    ASSERT_TRUE(oce.started);
    controller.silent = true;
    // No reply will come any more, so stopping must not wait for one, and the connection has to be
    // closed all the same.
    EXPECT_LT(oce.TimeToStop(), 1s);
    EXPECT_EQ(controller.connections, 0);
}

TEST(Oce, AFailedLoginLeavesNoConnection) {
    OceController controller;
    CRCLInterface device("oce", "device", 0), away("away", "device", 0);
    device.Open("stranger", "");
    EXPECT_EQ(device.Connect(), 0);
    EXPECT_EQ(device.GetLastErrorText(), "Error returned from controller : (-35)");
    // The controller was reached and refused the login, so the connection made for it must be
    // closed again.
    EXPECT_EQ(controller.connections, 0);
    EXPECT_EQ(away.Connect(), 0);
    EXPECT_EQ(away.GetLastErrorText(), "Watching this controller is not available. Jobs are printed all the same.");
}
