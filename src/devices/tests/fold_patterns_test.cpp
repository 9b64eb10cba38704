/*
 * Checks the files that hold fold patterns and fold presets, down to the byte, and the search that
 * lists them. The folder is a setting reached through CSettingsManager, which outlives the
 * temporary object it is set through, so each test sets it before saving.
 */
#include "devices/fold_patterns.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "core/settings.h"
#include "platform/files.h"
#include "platform/paths.h"

namespace {

TEST(FoldPatterns, AreKeptInFilesThatOthersRead) {
    const QTemporaryDir place;
    const std::string folder = place.path().toStdString();
    CSettingsManager().SetFoldPresetsPath(folder);
    const FoldPattern pattern{.name = "24\"x36\"",
                              .finisher = "Folder",
                              .method = "Afnor",
                              .punch = true,
                              .portrait = true,
                              .isCustom = true,
                              .width = 210,
                              .length = 297.5,
                              .bindingStrip = 20};
    const auto saved = SaveFoldPattern(pattern);
    ASSERT_TRUE(saved);
    // Each double quote in the name becomes " in ", with its blanks, so 24"x36" turns into "24 in
    // x36 in ".
    EXPECT_EQ(saved.Value(), folder + "/24 in x36 in .fop");
    // Lines end in CR LF and lengths have two decimals: 297.5 is written as 297.50.
    EXPECT_EQ(
        ReadWholeFile(saved.Value()).Value(),
        "[FinishConfig]\r\nFinisher=Folder\r\nFolder=Oce Folder\r\nFolderType=1\r\nFoldMethod=Afnor\r\nFirstFoldOnly=0\r\n"
        "Punch=1\r\nReinforce=0\r\nOrientation=1\r\nIsCustomFold=1\r\nCustomFoldWidth=210.00\r\nCustomFoldLength=297.50\r\n"
        "BindingStrip=20.00\r\n");
    FoldPattern read = LoadFoldPattern(saved.Value()).value();
    // The file name no longer holds the quotes, so the name is put back before the other fields
    // are compared.
    read.name = pattern.name;
    EXPECT_EQ(read, pattern);

    CDeviceInfo device;
    device.FolderName = "Bay Folder";
    device.FolderType = 2;
    const auto preset = SaveFoldPreset(device, {7, "A4/Fan"});
    ASSERT_TRUE(preset);
    EXPECT_EQ(ReadWholeFile(preset.Value()).Value(),
              "[FinishConfig]\r\nFinisher=Bay Folder\r\nFolder=Bay Folder\r\nFolderType=2\r\n"
              "FoldPreset=A4/Fan\r\nFoldPresetNumber=7\r\n");
    // A preset has the same section heading but no fold method, and must not load as a pattern.
    // With true the search leaves it out, with false it lists both files.
    EXPECT_FALSE(LoadFoldPattern(preset.Value()));
    EXPECT_EQ(FindFoldPatterns(true), std::vector{saved.Value()});
    EXPECT_EQ(FindFoldPatterns(false).size(), 2u);
}

TEST(FoldPatterns, HaveAFolderOfTheSiteOrSayWhyNot) {
    CSettingsManager().SetFoldPresetsPath("");
    const auto saved = SaveFoldPattern({.name = ".5 fold", .method = "Standard"});
    ASSERT_TRUE(saved);
    EXPECT_EQ(FindFoldPatterns(true), std::vector{saved.Value()});  // a hidden file would not be offered
    // The path leads through a regular file, where no folder can be made, so saving must fail.
    CSettingsManager().SetFoldPresetsPath(saved.Value() + "/sub");
    EXPECT_FALSE(SaveFoldPattern({.name = "A", .method = "Standard"}));
    CSettingsManager().SetFoldPresetsPath("");
}

}  // namespace
