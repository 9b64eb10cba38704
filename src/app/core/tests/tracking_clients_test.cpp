/*
 * Fills a temporary folder with one complete plugin, one incomplete one and a text file posing as
 * a library, then checks which calls reach a plugin.
 */
#include "app/core/tracking_clients.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "platform/files.h"
#include "platform/paths.h"

TEST(TrackingClients, CompletePluginsGetEveryCallOthersAreLeftOut) {
    const std::string folder = MakeTempFolder(PrivateTempFolder(), "tracking").Value();
    std::filesystem::copy(TRACKING_PLUGIN, folder);
    std::filesystem::copy(INCOMPLETE_TRACKING_PLUGIN, folder);
    ASSERT_TRUE(SaveWholeFile(JoinPath({folder, "broken.so"}), "no library"));

    CControllerManager host(folder, "Dravik Server", "1.0.0");
    EXPECT_TRUE(host.LoadClients());
    EXPECT_EQ(host.ListClients().size(), 1u);
    EXPECT_TRUE(host.NotifyPrintJob("<printinfo/>"));
    EXPECT_TRUE(host.ChangeOptions());
    host.UnloadClients();
    // With no client left the call reports false, and no second options line turns up in the file.
    EXPECT_FALSE(host.ChangeOptions());
    EXPECT_EQ(ReadWholeFile(JoinPath({folder, "calls"})).Value(),
              "start 1 Dravik Server\nversion 1 1.0.0\nprint 1 <printinfo/>\noptions 1 \nclose 1 \n");
    DeleteFolder(folder);
}
