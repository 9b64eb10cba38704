/*
 * Checks that work orders survive being written to a sectioned key=value file and read back, and
 * what changes on the way. Line breaks can't stand in a value, so the instructions are written
 * twice: flattened under Instructions and with escaped breaks under InstructionLines. Reading
 * prefers the second form as long as both agree.
 */
#include "jobs/work_order_file.h"

#include <gtest/gtest.h>

#include "jobs/tests/temp_folder.h"
#include "platform/text.h"

namespace {

// Each test gets a new folder, so an order.dwo of one test can't reach another. The folder is
// deleted even when an ASSERT leaves the test early.
class WorkOrderFile : public testing::Test {
protected:
    std::string In(const char* name) const { return temp.In(name); }
    TempFolder temp;
    const std::string& folder = temp.path;
};

}  // namespace

TEST_F(WorkOrderFile, ComesBackAsItWasWritten) {
    _tagWorkOrderData order;
    order.Fields.Name = "Schule Süd";
    order.Fields.Reimbursable = true;
    order.Fields.Instructions = "one\r\ntwo\nthree";
    // If the break were written as it is, the rest would become a key of its own and could switch
    // Reimbursable off.
    order.Fields.Reason = "repairs\nReimbursable=0";
    order.Fields.DueDate = std::string(40, '7');
    for (const char* name : {"Plans", "Details"}) {
        auto set = std::make_unique<_tagMOSectionInfo>();
        set->Name = name;
        set->Path = std::string("sets\\") + name;
        set->JobFileName = std::string(name) + ".pjs";
        set->LargeMedia = 2;
        set->SmallMedia = 1;
        set->LargeBinding = "Edge Binding";
        set->SmallBinding = "Stapled";
        order.Sections.push_back(std::move(set));
    }
    order.SectionCount = 2;
    ASSERT_TRUE(CDVWorkOrder(In("order.dwo")).Write(order));
    // CR and LF each become a space under Instructions, hence the two spaces after "one". Under
    // InstructionLines the CR becomes a space and the LF a backslash and an n. The literal is
    // split after \xFC because the d that follows would be read as another hex digit.
    EXPECT_EQ(
        ReadWholeFile(In("order.dwo")).Value(),
        "[DVWorkOrder]\r\nName=Schule S\xFC"
        "d\r\nReimbursable=1\r\nArchive=0\r\n"
        "Instructions=one  two three\r\nReason=repairs Reimbursable=0\r\nBillingCode=\r\nDistributionFile=\r\n"
        "DueDate=7777777777777777777777777777777777777777\r\nPO=\r\nProject=\r\nTransmittalFile=\r\nUserName=\r\n"
        "ReceivedDate=\r\nPrintedDate=\r\nProjectPhase=\r\nCustomField=\r\n"
        "InstructionLines=one \\ntwo\\nthree\r\nNoOfSections=2\r\n"
        "[Section.0]\r\nName=Plans\r\nJobFileName=Plans.pjs\r\nPath=sets\\Plans\r\nWOINFO=\r\nLargeMedia=2\r\n"
        "SmallMedia=1\r\nLargeBinding=Edge Binding\r\nSmallBinding=Stapled\r\n"
        "[Section.1]\r\nName=Details\r\nJobFileName=Details.pjs\r\nPath=sets\\Details\r\nWOINFO=\r\nLargeMedia=2\r\n"
        "SmallMedia=1\r\nLargeBinding=Edge Binding\r\nSmallBinding=Stapled\r\n");

    _tagWorkOrderData read;
    ASSERT_TRUE(CDVWorkOrder(In("order.dwo")).Read(read));
    EXPECT_EQ(read.Fields.Name, order.Fields.Name);
    EXPECT_EQ(read.Fields.Instructions, "one \ntwo\nthree");
    EXPECT_TRUE(read.Fields.Reimbursable);
    EXPECT_FALSE(read.Fields.Archive);
    // All 40 characters are in the file, but reading keeps 31.
    EXPECT_EQ(read.Fields.DueDate.size(), 31u);
    ASSERT_EQ(read.Sections.size(), 2u);
    // The stored path is relative with backslashes; reading puts it under the order's folder and
    // adds the job file name.
    EXPECT_EQ(read.Sections[1]->JobPath, In("sets/Details/Details.pjs"));
    EXPECT_EQ(read.Sections[1]->LargeBinding, "Edge Binding");
    EXPECT_EQ(read.Sections[1]->SmallBinding, "Stapled");
    EXPECT_EQ(read.Sections[1]->LargeMedia, 2);
    EXPECT_EQ(read.Sections[1]->SmallMedia, 1);
}

TEST_F(WorkOrderFile, InstructionsAreReadToTheirEnd) {
    for (const char* between : {" ", "\n"}) {
        _tagWorkOrderData order, read;
        // This makes over 95,000 characters, once as a single line and once as 5,001 lines. The
        // closing sentence shows whether the end was cut off.
        for (int i = 0; i < 5000; ++i) order.Fields.Instructions += std::string("Größe A1, gefaltet") + between;
        order.Fields.Instructions += "Do not deliver before Friday.";
        ASSERT_TRUE(CDVWorkOrder(In("order.dwo")).Write(order));
        ASSERT_TRUE(CDVWorkOrder(In("order.dwo")).Read(read));
        EXPECT_EQ(read.Fields.Instructions, order.Fields.Instructions);
    }
}

TEST_F(WorkOrderFile, OlderStationsChangeTheInstructions) {
    _tagWorkOrderData order, read;
    // The backslash and n in the path must not come back as a line break, while the real break
    // must.
    order.Fields.Instructions = "C:\\new\nthen fold";
    ASSERT_TRUE(CDVWorkOrder(In("order.dwo")).Write(order));
    std::string bytes = ReadWholeFile(In("order.dwo")).Value();
    ASSERT_TRUE(CDVWorkOrder(In("order.dwo")).Read(read));
    EXPECT_EQ(read.Fields.Instructions, order.Fields.Instructions);
    // This hits the first "then", which is under Instructions, and leaves InstructionLines as it
    // was. The two now disagree, so the changed text wins and its line break stays a space.
    bytes.replace(bytes.find("then"), 4, "only");
    ASSERT_TRUE(SaveWholeFile(In("order.dwo"), bytes));
    ASSERT_TRUE(CDVWorkOrder(In("order.dwo")).Read(read));
    EXPECT_EQ(read.Fields.Instructions, "C:\\new only fold");
}

TEST_F(WorkOrderFile, MissingKeysAndClaimedSections) {
    _tagWorkOrderData order;
    EXPECT_FALSE(CDVWorkOrder(In("none.dwo")).Read(order));
    // The claimed count must not create sections that aren't there: one is found, so one comes
    // back. Lower-case section names and bare LF line ends are accepted.
    ASSERT_TRUE(SaveWholeFile(In("order.dwo"), "[DVWorkOrder]\nNoOfSections=1000000000\n[section.0]\nName=Only\n"));
    ASSERT_TRUE(CDVWorkOrder(In("order.dwo")).Read(order));
    // A missing text key reads as this word, while a missing flag is false and a missing number 0.
    EXPECT_EQ(order.Fields.PO, "ERROR");
    EXPECT_FALSE(order.Fields.Reimbursable);
    ASSERT_EQ(order.Sections.size(), 1u);
    EXPECT_EQ(order.Sections[0]->LargeMedia, 0);
    ASSERT_TRUE(SaveWholeFile(In("order.dwo"), "[DVWorkOrder]\nName=x\n"));
    _tagWorkOrderData empty;
    ASSERT_TRUE(CDVWorkOrder(In("order.dwo")).Read(empty));
    EXPECT_TRUE(empty.Sections.empty());
}
