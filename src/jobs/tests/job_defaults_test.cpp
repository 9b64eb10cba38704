#include "jobs/job_defaults.h"

#include <gtest/gtest.h>

#include "jobs/tests/temp_folder.h"
#include "platform/text.h"

namespace {

_tagDefaultJobSettings SomeDefaults() {
    _tagDefaultJobSettings defaults;
    defaults.settings.media = kJobMediaVellum;
    defaults.settings.rotation = 90;
    defaults.settings.bindingLength = 3;
    defaults.settings.customFoldWidth = 8;
    defaults.settings.sizePolicy = kJobSizeLarger;
    defaults.file.stripLeading = 0.5f;
    defaults.file.foldMode = 10;  // a line feed
    WriteField(defaults.settings.notes, "one\r\ntwo\n");
    WriteField(defaults.address.company, "Northern Prints");
    return defaults;
}

TEST(JobDefaults, FileKeepsEveryByteOfTheBlock) {
    const TempFolder folder;
    const _tagDefaultJobSettings defaults = SomeDefaults();
    const std::string path = folder.In("d.dvs");
    ASSERT_TRUE(SaveDefaultJobSettings(path, defaults));
    const std::string stored = ReadWholeFile(path).Value();
    EXPECT_EQ(stored.size(), 6803u) << "three line feeds";
    EXPECT_EQ(LoadDefaultJobSettings(path), defaults);
    EXPECT_FALSE(LoadDefaultJobSettings(folder.Put("short.dvs", stored.substr(0, 6802))));
    EXPECT_FALSE(LoadDefaultJobSettings(folder.In("missing.dvs")));
    const std::string raw(reinterpret_cast<const char*>(&defaults), sizeof defaults);
    EXPECT_EQ(LoadDefaultJobSettings(folder.Put("memory.dvs", raw)), defaults) << "as it lies in memory";
}

TEST(JobDefaults, WhatTheOperatorTypedStays) {
    const _tagDefaultJobSettings defaults = SomeDefaults();
    CJobDef job = CreateJobRecords();
    JobDefaults site;
    const auto first = CreateJobFileDef("1.0"), second = CreateJobFileDef("1.0");
    site.Apply(defaults, *first->record, *job.settings, *job.address);
    EXPECT_EQ(first->record->media, kJobMediaVellum);
    EXPECT_EQ(first->record->cutLength, 3);
    EXPECT_EQ(first->record->customFoldWidth, 8) << "as the finishing page has it";
    EXPECT_EQ(first->record->customFoldLength, 3);
    EXPECT_EQ(first->record->mediaFallback, kJobSizeLarger);
    EXPECT_EQ(first->record->stripLeading, 0.5f);
    EXPECT_EQ(job.settings->rotation, 90);
    EXPECT_EQ(ReadField(job.address->company), "Northern Prints");

    WriteField(job.address->company, "Customer");
    site.Apply(defaults, *second->record, *job.settings, *job.address);
    EXPECT_EQ(second->record->rotation, 90);
    EXPECT_EQ(ReadField(job.address->company), "Customer");

    _tagDefaultJobSettings changed = defaults;
    changed.settings.rotation = 180;
    site.Apply(changed, *second->record, *job.settings, *job.address);
    EXPECT_EQ(job.settings->rotation, 180) << "still as the defaults left it";
    job.settings->rotation = 0;
    site.Apply(defaults, *second->record, *job.settings, *job.address);
    EXPECT_EQ(job.settings->rotation, 0);
}

}  // namespace
