/*
 * Checks what three device interfaces report with no printer present: the generic one, Canon's
 * list of media, and the droplet one, which turns the exit code of a separate utility into a ready
 * state. For the last, the test writes a shell script under the utility's name into the folder of
 * the executable, so that folder must be writable.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "devices/canon_ipf.h"
#include "devices/droplet.h"
#include "platform/paths.h"

TEST(Families, AGenericDeviceKnowsNothing) {
    CGenericDeviceInterface device;
    EXPECT_EQ(device.GetReadyState(), kStateUnknown);
    EXPECT_EQ(device.GetBusyState(), kStateUnknown);
    EXPECT_TRUE(device.IsConnected() && device.GetMediaList().empty() && !device.GetJobList());
    CDeviceInfo record;
    // Starts with a folder and three presets, to show that loading none also clears what the
    // record held before.
    record.HasFolder = true;
    record.FoldPresets.resize(3);
    EXPECT_EQ(device.LoadFoldPresets(record), 0);
    EXPECT_TRUE(!record.HasFolder && record.FoldPresets.empty());
    EXPECT_EQ(record.FolderName, "No Folder found");
}

TEST(Families, CanonMediaAreTheSameEachTime) {
    CCanonIPFInterface device;
    for (int i = 0; i < 2; ++i) {
        const auto media = device.GetMediaTypes();
        // A list that grew with each call would have 14 entries in the second round.
        ASSERT_EQ(media.size(), 7u);
        EXPECT_EQ(media[4].mediaKind, "SemiGlossy Paper");
        EXPECT_EQ(media[4].code, 38);
    }
}

/// The vendor's utility is played by a script that wants exactly these arguments.
TEST(Families, DropletPrintersAreAskedByTheirUtility) {
    const std::string utility = ExecutableFolder() + "CADGUtil";
    struct Case { const char *model, *word; int exitCode, state; };
    for (const Case& c : {Case{"CADG AGC 36", "agc", 1, kReady},
                          {"CADG agc", "byhx", 3, kReady},
                          {"AGC", "agc", 0, kNotReady},
                          {"AGC", "agc", 2, kNotReady},
                          {"AGC", "agc", 254, kStateUnknown},
                          {"AGC", "agc", 255, kReady}}) {
        SCOPED_TRACE(c.exitCode);
        // The script compares all its arguments, joined by blanks, and exits with 4 on any
        // difference. The address contains a semicolon, at which a shell would end the command, so
        // it arrives whole only if it is passed on as a plain argument.
        std::ofstream(utility) << "#!/bin/sh\n[ \"$*\" = \"/t /m " << c.word
                               << " /p 10.0.0.9; reboot /c ready\" ] || exit 4\nexit " << c.exitCode << "\n";
        std::filesystem::permissions(utility, std::filesystem::perms(0755));
        EXPECT_EQ(CCADGDropletDeviceInterface("10.0.0.9; reboot", "d", c.model, 0).GetReadyState(), c.state);
    }
    std::filesystem::remove(utility);
    // With the utility removed, the state is kNotReady, not kStateUnknown.
    EXPECT_EQ(CCADGDropletDeviceInterface("10.0.0.9", "d", "AGC", 0).GetReadyState(), kNotReady);
}
