/*
 * Tests the device manager with simulated controllers in place of real printers. TestFamily makes
 * a Controller whose type number decides whether it answers, fails, throws or takes an hour. Boxes
 * catches the messages meant for the operator, and Listener counts events. Connecting and events
 * run on other threads, so the tests wait with Eventually, which also runs this thread's Qt
 * events. Time limits in the tests show that devices are connected side by side and that waiting
 * ones can be ended.
 */
#include "devices/device_manager.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <atomic>
#include <stdexcept>
#include <thread>

#include "platform/operator.h"
#include "platform/registry.h"
#include "platform/threads.h"

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

/// A controller that needs its time to connect; its monitor posts events without end.
class Controller : public CGenericDeviceInterface {
public:
    // The error text is there from the start, and tests find it again in the manager's messages
    // and in GetConnectionFailure.
    Controller(std::string name, std::chrono::milliseconds time, bool answers, bool canBeWatched)
        : m_time(time), m_answers(answers) {
        m_canBeWatched = canBeWatched;
        m_deviceName = std::move(name);
        m_lastErrorText = "no answer";
    }
    int Open(const std::string&, const std::string&) override {
        // The sleep listens to m_end, so SignalMonitorStop, called from another thread, ends even
        // an hour's wait at once; Open then fails.
        return m_connected = SleepFor(m_time, m_end.get_token()) && m_answers;
    }
    int IsConnected() override { return m_connected; }
    int IsMonitoring() override { return m_thread.joinable(); }
    void StartMonitoring(CNotificationManager& sink, int) override {
        // The thread uses the sink until it is joined, so the sink must last that long. As the
        // last member, m_thread is destroyed first and joined while the other members still exist.
        m_thread = std::jthread([this, &sink](std::stop_token stop) {
            while (SleepFor(1ms, stop)) sink.Post({.deviceName = GetDeviceName(), .code = kStatusChanged});
        });
    }
    int SignalMonitorStop() override { return m_end.request_stop(); }
    int StopMonitoring() override {
        // Assigning an empty jthread asks the old one to stop and joins it, so no event is posted
        // after the return.
        m_thread = {};
        return 0;
    }
    int LoadFoldPresets(CDeviceInfo& device) override {
        device.HasFolder = true;
        device.FoldPresets = {{1, "A4"}, {2, "Ericsson"}};
        return 1;
    }

private:
    const std::chrono::milliseconds m_time;
    const bool m_answers;
    std::stop_source m_end;
    std::atomic<bool> m_connected = false;
    std::jthread m_thread;
};

// These begin at 100 because TestFamily passes lower types on to the real families. kQuick answers
// after 200 ms, kDead fails after as long, kNever takes an hour, kStrange throws, and kForeign
// fails and can't be watched.
constexpr int kQuick = 100, kDead = 101, kNever = 102, kStrange = 103, kForeign = 104;

DeviceFamily TestFamily(int type) {
    if (type < kQuick) return FindDeviceFamily(type);
    return {[type](const CDeviceInfo& device) {
                return std::make_shared<Controller>(device.DeviceName, type == kNever ? 1h : 200ms,
                                                    type != kDead && type != kForeign, type != kForeign);
            },
            [type](IDeviceInterface& device, CDeviceInfo&) {
                // Thrown before Open, so this device fails without the 200 ms.
                if (type == kStrange) throw std::runtime_error("strange answer");
                device.Open("anonymous", "");
            }};
}

CDeviceInfo Device(const std::string& name, int type, bool controller = true) {
    CDeviceInfo device;
    // The id is the name's length: "Plotter" has 7. Names of the same length share an id, so tests
    // that look up by id need care.
    device.DeviceID = static_cast<int>(name.size());
    device.DeviceName = name;
    device.PrinterType = type;
    device.IsController = controller;
    return device;
}

struct Listener : INotificationCallback {
    void OnNotification(_tagDeviceEvent event) override {
        // Counted before last is set: a test that sees the new code in last can rely on calls
        // including it. Both are atomic because the events come from another thread.
        ++calls;
        last = event.code;
    }
    std::atomic<int> calls = 0, last = 0;
};

// Stands in for the operator's windows and gives each question its preset answer, so no test waits
// for a click. Tests make it before the manager, so it is taken away only after the manager is
// gone.
struct Boxes : OperatorWindows {
    Boxes() { InstallOperatorWindows(this); }
    ~Boxes() override { InstallOperatorWindows(nullptr); }
    int ShowMessageBox(const std::string& text, const std::string&, unsigned, int, int answer, bool*) override {
        texts.push_back(text);
        return answer;
    }
    std::optional<std::string> AskText(const std::string&, const std::string&, bool) override { return {}; }
    std::unique_ptr<Progress> BeginProgress(const std::string&, int) override { return nullptr; }
    std::vector<std::string> texts;
};

// Looks up to 500 times, 5 ms apart, so it gives up after 2.5 seconds or somewhat more. Events are
// processed between the looks, since what is posted to this thread would otherwise never run. The
// last look decides the result.
template <class Condition>
bool Eventually(Condition condition) {
    for (int i = 0; i < 500 && !condition(); ++i) {
        QCoreApplication::processEvents();
        std::this_thread::sleep_for(5ms);
    }
    return condition();
}

}  // namespace

TEST(DeviceManager, NamesAreExactButFoundInAnyCase) {
    CDeviceManager devices;
    EXPECT_TRUE(devices.AddDevice(Device("Plotter", kPrinterGeneric)));
    EXPECT_FALSE(devices.AddDevice(Device("Plotter", kPrinterOce)));
    EXPECT_FALSE(devices.HasDevice("plotter"));
    EXPECT_EQ(devices.FindDeviceByName("PLOTTER")->PrinterType, kPrinterGeneric);
    // Another spelling is another device: adding and HasDevice compare exactly, while
    // FindDeviceByName above found "Plotter" as "PLOTTER".
    EXPECT_TRUE(devices.AddDevice(Device("plotter", kPrinterOce)));
    EXPECT_FALSE(devices.FindDeviceById(99));
    // Held across the removal: whoever has the pointer can still read the record after the manager
    // has dropped it.
    const DevicePtr kept = devices.FindDeviceById(7);
    EXPECT_TRUE(devices.RemoveDevice("Plotter"));
    EXPECT_FALSE(devices.RemoveDevice("Plotter"));
    EXPECT_EQ(kept->DeviceName, "Plotter");
}

TEST(DeviceManager, AJobGoesToThePrinterOfItsNameOrNowhere) {
    CDeviceManager devices;
    devices.AddDevice(Device("Plotter", kPrinterGeneric));
    CDeviceInfo posted = *devices.FindDeviceByName("Plotter");
    EXPECT_TRUE(devices.Renew(posted));
    devices.RemoveDevice("Plotter");
    const Status gone = devices.Renew(posted);
    ASSERT_FALSE(gone);
    EXPECT_EQ(gone.Failure().text, "Plotter: this printer was deleted.");
    CDeviceInfo anew = Device("Plotter", kPrinterGeneric);
    // With another id, the renewal below can succeed only by the name, and the job's copy must
    // take over the new record's id.
    anew.DeviceID = 99;
    devices.AddDevice(anew);
    EXPECT_TRUE(devices.Renew(posted));
    EXPECT_EQ(posted.DeviceID, 99);
}

TEST(DeviceManager, StartsEachKindOfDeviceAsItNeeds) {
    CDeviceManager devices(TestFamily);
    for (const CDeviceInfo& device : {Device("controller", kQuick), Device("plain", kQuick, false),
                                      Device("none", kPrinterNoFamily), Device("none, plain", 77, false)})
        devices.AddDevice(device);
    EXPECT_TRUE(devices.StartMonitoring("controller"));
    EXPECT_TRUE(devices.GetDeviceInterface("controller")->IsMonitoring());
    // The presets were filled in while connecting, so the manager has to write them back to its
    // own record.
    EXPECT_EQ(devices.FindDeviceByName("controller")->FoldPresets.size(), 2u);
    EXPECT_FALSE(devices.StartMonitoring("controller"));

    // A device that isn't a controller isn't watched after its first start. The second start sets
    // its monitor going, where a controller's second start fails.
    EXPECT_TRUE(devices.StartMonitoring("plain"));
    EXPECT_FALSE(devices.GetDeviceInterface("plain")->IsMonitoring());
    EXPECT_TRUE(devices.StartMonitoring("plain"));
    EXPECT_TRUE(devices.GetDeviceInterface("plain")->IsMonitoring());

    // A device of type kDead fails when it is tried, so the success below shows that a disabled
    // one is left alone.
    CDeviceInfo off = Device("off", kDead);
    off.Enabled = false;
    devices.AddDevice(off);
    EXPECT_TRUE(devices.StartMonitoring("off"));  // nobody asks it anything

    // Changed while it connects.
    devices.AddDevice(Device("edited", kQuick));
    // Connecting takes 200 ms, which leaves time for the update. Both must survive: the edited
    // Rolls, and the HasFolder that the connection found. Writing back the record from before the
    // start would lose the 4.
    std::jthread start([&] { devices.StartMonitoring("edited"); });
    EXPECT_TRUE(Eventually([&] { return devices.IsConnecting("edited"); }));
    CDeviceInfo edited = Device("edited", kQuick);
    edited.Rolls = 4;
    devices.UpdateDevice(edited);
    start.join();
    EXPECT_EQ(devices.FindDeviceByName("edited")->Rolls, 4);
    EXPECT_TRUE(devices.FindDeviceByName("edited")->HasFolder);

    // Without a family a controller fails, but a plain device counts as started, though it gets no
    // interface.
    EXPECT_FALSE(devices.StartMonitoring("none"));
    EXPECT_TRUE(devices.StartMonitoring("none, plain"));
    EXPECT_FALSE(devices.GetDeviceInterface("none, plain"));
    EXPECT_FALSE(devices.StartMonitoring("unknown"));

    // Keeps the interface alive after the manager has let go of it, so that the test can see that
    // its monitor was stopped.
    const auto held = devices.GetDeviceInterface("controller");
    EXPECT_TRUE(devices.StopMonitoring("controller"));
    EXPECT_FALSE(devices.StopMonitoring("controller"));
    EXPECT_FALSE(held->IsMonitoring());
}

TEST(DeviceManager, DeadDevicesHoldNobodyUpAndAreToldOnce) {
    Boxes boxes;
    CDeviceManager devices(TestFamily);
    devices.StartNotificationThread();
    for (int i = 0; i < 20; ++i) devices.AddDevice(Device("good " + std::to_string(i), kQuick));
    devices.AddDevice(Device("dead 1", kDead));
    devices.AddDevice(Device("dead 2", kStrange));
    devices.AddDevice(Device("foreign", kForeign));
    const auto start = Clock::now();
    EXPECT_TRUE(devices.StartAllMonitoring());
    // Twenty good ones, "dead 1" and "foreign" take 200 ms each, 22 times 0.2 s in a row; "dead 2"
    // throws at once.
    EXPECT_LT(Clock::now() - start, 2s);  // one after the other: 4.4 s
    EXPECT_TRUE(devices.GetDeviceInterface("good 19"));
    EXPECT_FALSE(devices.GetDeviceInterface("dead 1"));
    ASSERT_TRUE(Eventually([&] { return !boxes.texts.empty(); }));
    // Both failures come in one box, an exception with its text like any other. "foreign" failed
    // as well but isn't told, as it can't be watched.
    EXPECT_EQ(boxes.texts, std::vector<std::string>{"Failed to Connect Controller ( dead 1 )\nno answer\n\n"
                                                    "Failed to Connect Controller ( dead 2 )\nstrange answer"});
    EXPECT_EQ(devices.GetConnectionFailure("foreign"), "no answer") << "known where devices are listed";
    EXPECT_EQ(devices.GetConnectionFailure("good 1"), "");
}

TEST(DeviceManager, ClosingEndsWhatIsStillConnecting) {
    Boxes boxes;
    CDeviceManager devices(TestFamily);
    devices.StartNotificationThread();
    for (int i = 0; i < 10; ++i) {
        devices.AddDevice(Device("never " + std::to_string(i), kNever));
        devices.AddDevice(Device("good " + std::to_string(i), kQuick));
    }
    std::jthread worker([&](std::stop_token stop) { devices.StartAllMonitoring(stop); });
    // The good ones must be usable while ten others still wait for their hour.
    ASSERT_TRUE(Eventually([&] { return devices.GetDeviceInterface("good 9") != nullptr; }));
    // One device can be stopped while it connects, even though StartAllMonitoring is still at work
    // on it.
    std::jthread single([&] { EXPECT_TRUE(devices.StopMonitoring("never 3")); });
    single.join();
    const auto start = Clock::now();
    // Stop and join the worker first, so that it starts nothing more while StopAllMonitoring ends
    // the rest. The limit of one second holds only if the waiting connections are broken off.
    worker.request_stop();
    worker.join();
    devices.StopAllMonitoring();
    devices.StopNotificationThread();
    EXPECT_LT(Clock::now() - start, 1s);
    EXPECT_FALSE(devices.GetDeviceInterface("good 9"));
    // Lets a box that was already posted appear before the test looks: connections ended on
    // purpose must not be reported as failures.
    QCoreApplication::processEvents();
    EXPECT_TRUE(boxes.texts.empty());
}

TEST(DeviceManager, TheLastReconnectionHolds) {
    Boxes boxes;
    CDeviceManager devices(TestFamily);
    devices.StartNotificationThread();
    for (const auto& [name, type] : {std::pair{"good", kQuick}, {"never", kNever}, {"late", kNever}})
        devices.AddDevice(Device(name, type));
    // Requests follow each other faster than the 200 ms that connecting takes. The last one asks
    // for a start, so "good" must end up connected.
    for (const bool start : {true, true, false, true}) devices.Reconnect("good", start);
    devices.Reconnect("never", true);
    EXPECT_TRUE(Eventually([&] { return devices.GetDeviceInterface("good") && devices.IsConnecting("never"); }));
    devices.Reconnect("never", false);
    EXPECT_TRUE(Eventually([&] { return !devices.IsConnecting("never"); }));
    // Stopped right after the request, perhaps before connecting has begun. StopAllMonitoring must
    // cover such a request too, or the device would start afterwards.
    devices.Reconnect("late", true);
    devices.StopAllMonitoring();
    for (const char* name : {"good", "never", "late"})
        EXPECT_FALSE(devices.GetDeviceInterface(name) || devices.IsConnecting(name));
    QCoreApplication::processEvents();
    EXPECT_TRUE(boxes.texts.empty());
}

TEST(DeviceManager, EventsReachTheirSubscribersUntilTheyLeave) {
    CDeviceManager devices(TestFamily);
    devices.StartNotificationThread();
    devices.AddDevice(Device("a", kQuick));
    ASSERT_TRUE(devices.StartMonitoring("a"));
    CNotificationManager& notifications = devices.Notifications();
    Listener listener, other;
    // The code 113 is given twice here and when unregistering: a repeated code must neither stay
    // behind nor take 109 with it.
    notifications.Register("a", &listener, std::vector<int>{113, 109, 113});
    notifications.Register("b", &other, std::vector<int>{113});
    EXPECT_TRUE(Eventually([&] { return listener.calls >= 20; }));
    notifications.Unregister("a", &listener, std::vector<int>{113, 113});
    // Read directly after Unregister, so no call may still be under way when that returns. The
    // monitor goes on posting about once a millisecond, and the 20 ms that follow would show a
    // call that slipped through.
    const int calls = listener.calls;
    std::this_thread::sleep_for(20ms);
    EXPECT_EQ(listener.calls, calls);
    // The subscription that is left must still bring this event, and exactly once.
    notifications.Post({.deviceName = "a", .code = kMediaChanged});
    EXPECT_TRUE(Eventually([&] { return listener.last == kMediaChanged; }));
    EXPECT_EQ(listener.calls, calls + 1);
    EXPECT_EQ(other.calls, 0);
}

TEST(DeviceManager, AControllerThatGoesAwayIsStopped) {
    Boxes boxes;
    CDeviceManager devices(TestFamily);
    devices.StartNotificationThread();
    devices.AddDevice(Device("a", kQuick));
    ASSERT_TRUE(devices.StartMonitoring("a"));
    devices.Notifications().Post({.deviceName = "a", .code = kControllerRestarted});
    ASSERT_TRUE(Eventually([&] { return !boxes.texts.empty(); }));
    // Zero means that the message begins with this text; what follows it is left open. The device
    // must already be gone when the box has been seen.
    EXPECT_EQ(boxes.texts.front().find("Controller on a is shutting down or restarted."), 0u);
    EXPECT_FALSE(devices.GetDeviceInterface("a"));
}

/// Everybody at once, for the thread sanitizer.
TEST(DeviceManager, ManyThreadsMayUseIt) {
    CDeviceManager devices(TestFamily);
    devices.StartNotificationThread();
    std::vector<std::jthread> users;
    for (int user = 0; user < 4; ++user)
        users.emplace_back([&, user] {
            Listener listener;
            const std::vector<int> codes{113};
            for (int i = 0; i < 10; ++i) {
                // Four threads share three names, so they keep adding, starting and removing the
                // same devices under each other's hands. Results aren't checked in the loop, since
                // they depend on who comes first.
                const std::string name = "d" + std::to_string((user + i) % 3);
                devices.AddDevice(Device(name, i % 2 ? kQuick : kPrinterGeneric));
                devices.Notifications().Register(name, &listener, codes);
                devices.StartMonitoring(name);
                if (const auto device = devices.GetDeviceInterface(name)) device->SetOption(device->GetOption() + 1);
                // The listener lives on this thread's stack, so each registration is taken back
                // before the thread ends.
                devices.Notifications().Unregister(name, &listener, codes);
                devices.StopMonitoring(name);
                devices.RemoveDevice(name);
            }
        });
    // Destroying the jthreads joins them, so nobody uses the manager any more when the last stop
    // comes. After that no interface may be left over from a start that crossed a removal.
    users.clear();
    devices.StopAllMonitoring();
    for (const char* name : {"d0", "d1", "d2"}) EXPECT_FALSE(devices.GetDeviceInterface(name));
}

TEST(DeviceManager, ReadsHowRozPrintersAreWatched) {
    // Without the value the answer is 0. The later call must see the 1 written in between, so the
    // setting may not be remembered from the first call.
    EXPECT_EQ(CDeviceManager::IsRozMonitorDirect(), 0);
    CRegistryKey key;
    key.SetRootKey(RegistryRoot::LocalMachine);
    ASSERT_TRUE(key.SetKey("Software\\Dravik", true) && key.WriteInt("RozMonitorDirect", 1));
    EXPECT_EQ(CDeviceManager::IsRozMonitorDirect(), 1);
    key.WriteInt("RozMonitorDirect", 0);  // for the tests behind this one
}
