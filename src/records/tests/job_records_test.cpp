/*
 * Checks the stored job records, the factories that make them, the tree that joins them into a
 * job, and the lookup of standard sheet names. Records are compared by their raw bytes as well as
 * by their fields. Each test builds its own objects and needs no files.
 */
#include "records/job_records.h"

#include <gtest/gtest.h>

#include <cstring>
#include <new>

#include "platform/text.h"
#include "records/job_tree.h"
#include "records/sheet_sizes.h"

TEST(JobRecords, FreshRecordsHoldTheirDefaults) {
    const _tagJobSettings settings;
    EXPECT_EQ(settings.copies, 1);
    EXPECT_EQ(settings.media, -1);
    EXPECT_EQ(settings.placement, -1);
    EXPECT_EQ(settings.foldPattern, -1);
    EXPECT_EQ(settings.colorMode, 1);
    const std::string colorSet = ReadField(settings.colorSet);
    // "DVC", 10 characters that vary from record to record, and the 7 of ".clrset" make 20.
    EXPECT_EQ(colorSet.size(), 20u);
    EXPECT_EQ(colorSet.substr(0, 3), "DVC");
    EXPECT_EQ(colorSet.substr(13), ".clrset");
    EXPECT_STRNE(settings.colorSet, _tagJobSettings().colorSet);

    const _tagJobFileInfo file;
    EXPECT_EQ(ReadField(file.fileId).size(), 14u);
    EXPECT_EQ(ReadField(file.fileId).substr(0, 4), "FILE");
    EXPECT_EQ(file.zoom, 100);
    EXPECT_EQ(file.printType, -1);
}

// What the program wrote into this memory before must not reach a file.
TEST(JobRecords, NoByteIsLeftUnset) {
    alignas(16) static unsigned char memory[2][sizeof(_tagDefaultJobSettings)];
    std::memset(memory[0], 0xAA, sizeof(memory[0]));
    std::memset(memory[1], 0x55, sizeof(memory[1]));
    // No parentheses after the type: with them the language may zero the memory first and hide a
    // member left unset. 0xAA and 0x55 differ in every bit, so a byte that construction skips
    // differs between the two, padding included.
    auto* a = new (memory[0]) _tagDefaultJobSettings;
    auto* b = new (memory[1]) _tagDefaultJobSettings;
    // These two names are new for each record, so they are made equal before the comparison.
    std::memcpy(b->settings.colorSet, a->settings.colorSet, sizeof(a->settings.colorSet));
    std::memcpy(b->file.fileId, a->file.fileId, sizeof(a->file.fileId));
    EXPECT_EQ(std::memcmp(memory[0], memory[1], sizeof(memory[0])), 0);
}

TEST(JobRecords, FactoriesTakeOnlyKnownVersions) {
    ASSERT_TRUE(CreateJobSettings("1.0"));
    EXPECT_STREQ(CreateJobSettings("1.0")->version, "2.0");
    EXPECT_FALSE(CreateJobSettings("3.0"));
    EXPECT_FALSE(CreateJobSettings("2.00"));
    EXPECT_FALSE(CreateAddressInfo("2.0"));
    // A node of version 2.0 comes without a record, which users of the node must check; the 1.0
    // nodes below have one.
    const auto node = CreateJobFileDef("2.0");
    ASSERT_TRUE(node);
    EXPECT_FALSE(node->record);
}

TEST(JobTree, CopiesAreDeep) {
    CJobDef job;
    EXPECT_TRUE(job.IsIncomplete());
    job.header = std::make_unique<_tagJobArchiveHeader>();
    job.address = std::make_unique<_tagAddressInfo>();
    job.settings = std::make_unique<_tagJobSettings>();
    job.appInfo = std::make_unique<_tagJobAppInfo>();
    EXPECT_TRUE(job.IsIncomplete());
    auto file = CreateJobFileDef("1.0");
    file->overlays.push_back(CreateJobFileDef("1.0"));
    file->overlays.push_back(CreateJobFileDef("1.0"));
    file->overlays[0]->overlays.push_back(CreateJobFileDef("1.0"));
    EXPECT_EQ(CountDescendants(*file), 3);
    EXPECT_EQ(CountDescendants(*file->overlays[1]), 0);
    job.files.push_back(std::move(file));
    EXPECT_FALSE(job.IsIncomplete());

    auto copy = std::make_unique<CJobDef>(job);
    EXPECT_EQ(*copy->settings, *job.settings);
    EXPECT_EQ(*copy->files[0]->overlays[0]->overlays[0]->record, *job.files[0]->overlays[0]->overlays[0]->record);
    // Changing the copy and then destroying it shows that it shares no node with the original,
    // which still exists and still reads 1.
    copy->files[0]->overlays[0]->record->copies = 7;
    copy.reset();
    EXPECT_EQ(job.files[0]->overlays[0]->record->copies, 1);
    // Assigned from a copy of itself, the job must keep its whole tree.
    job = CJobDef(job);
    EXPECT_EQ(CountDescendants(*job.files[0]), 3);
}

TEST(SheetSizes, NamesAreFoundByWholeUnits) {
    struct Case { int width, height; const char* name; };
    // 13 x 19 in times 400 are 5200 x 7600. A0 measures about 13244.09 x 18724.41 units, so a
    // width of 13244 hits and 13245 doesn't.
    for (const Case& c : {Case{3400, 4400, "ANSI-A 8.5 x 11 in"}, {3400, 5200, "LEGAL-1 8.5 x 13 in"},
                          {5200, 7600, "SUPER-B 13 x 19 in"}, {13244, 18724, "A0 841 x 1189 mm"},
                          {13245, 18724, ""}, {4400, 3400, ""}}) {
        EXPECT_EQ(FindStandardSheetName(c.width, c.height), c.name) << c.width << " x " << c.height;
    }
}
