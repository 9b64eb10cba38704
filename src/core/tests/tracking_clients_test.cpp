#include "core/tracking_clients.h"

#include <gmock/gmock.h>

#include <chrono>
#include <filesystem>
#include <thread>

#include "platform/files.h"
#include "platform/paths.h"

namespace {

class TrackingClients : public testing::Test {
protected:
    ~TrackingClients() override { DeleteFolder(folder); }
    std::string Calls() const {
        const auto calls = ReadWholeFile(JoinPath({folder, "calls"}));
        return calls ? calls.Value() : std::string();
    }

    const std::string folder = MakeTempFolder(PrivateTempFolder(), "tracking").Value();
    CControllerManager host{folder, "Dravik Server", "1.0.0"};
};

TEST_F(TrackingClients, CompletePluginsGetEveryCallWhateverTheOthersDo) {
    for (const char* plugin : {TRACKING_PLUGIN, INCOMPLETE_TRACKING_PLUGIN, THROWING_TRACKING_PLUGIN})
        std::filesystem::copy(plugin, folder);
    ASSERT_TRUE(SaveWholeFile(JoinPath({folder, "broken.so"}), "no library"));
    // The first one gets the options call.
    std::filesystem::rename(JoinPath({folder, GetFilePart(TRACKING_PLUGIN, FilePart::Name)}),
                            JoinPath({folder, "a.so"}));

    EXPECT_TRUE(host.LoadClients());
    EXPECT_EQ(host.ListClients().size(), 2u);
    EXPECT_TRUE(host.NotifyPrintJob("<printinfo/>"));
    EXPECT_TRUE(host.ChangeOptions());
    host.UnloadClients();
    EXPECT_FALSE(host.ChangeOptions());
    EXPECT_EQ(Calls(), "start 1 Dravik Server\nversion 1 1.0.0\nprint 1 <printinfo/>\noptions 1 \nclose 1 \n");
}

TEST_F(TrackingClients, StayLoadedWhileTheyWork) {
    std::filesystem::copy(TRACKING_PLUGIN, folder);
    ASSERT_TRUE(host.LoadClients());
    std::jthread notifier([this] { host.NotifyPrintJob("wait"); });
    while (Calls().find("wait") == std::string::npos) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    host.UnloadClients();
    EXPECT_TRUE(host.ListClients().empty());
    EXPECT_THAT(Calls(), testing::EndsWith("print 1 wait\n"));
    std::filesystem::remove(JoinPath({folder, "calls"}));
    notifier.join();  // its code is still there
}

}  // namespace
