/*
 * Tests how an order of the hub becomes a list of job files and how the documents in that list
 * become TIFF sheets. The fixture writes a small tree of drawings and an order that names them.
 * ReadHubOrder turns the order into a list, and ConvertOrderFiles then changes that list in place.
 * The tests compare the names left in the list, the reported failures and the bytes on the disk,
 * since a document that can't be converted has to stay visible and files of others have to stay as
 * they are.
 */
#include "workorders/hub_order.h"

#include <gmock/gmock.h>

#include "jobs/file_record.h"
#include "jobs/tests/temp_folder.h"
#include "platform/text.h"
#include "workorders/order_conversion.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class HubOrder : public testing::Test {
protected:
    // Each file stands for one outcome: plan.djvu has three pages and converts, cut.djvu ends
    // after 200 bytes and fails, old.cpc is of a kind that isn't converted, and last.plt needs no
    // conversion. The order also names lost.plt, which is never written, so it has to turn up as
    // missing.
    HubOrder() {
        for (const char* name : {"A", "A/Plans"}) EXPECT_TRUE(MakeFolder(folder.In(name)));
        const std::string djvu = ReadWholeFile(SAMPLES_FOLDER "/three-sheets.djvu").Value();
        folder.Put("A/Plans/plan.djvu", djvu);
        folder.Put("A/Plans/cut.djvu", djvu.substr(0, 200));
        folder.Put("A/Plans/old.cpc", "CPC\xB2...");
        folder.Put("A/Plans/last.plt", "IN;SP1;PU0,0;PD1016,1016;PU;SP0;");
        std::string text = "<ravelo download=\"\"><project name=\"Tower\"/>";
        for (const char* name : {"plan.djvu", "cut.djvu", "old.cpc", "lost.plt", "last.plt"})
            text += std::string("<sheet issue=\"A\" discipline=\"Plans\" name=\"") + name + "\"/>";
        order = folder.Put("order.vjt", text + "</ravelo>");
    }
    // A leading "-" marks a record that isn't enabled, so one comparison covers names, order and
    // state.
    static std::vector<std::string> Names(const JobFileList& files) {
        std::vector<std::string> names;
        for (const auto& file : files)
            names.push_back((file->record->enabled ? "" : "-") + ReadField(file->record->name));
        return names;
    }
    const TempFolder folder;
    std::string order;
    WorkWatch watch;
};

TEST_F(HubOrder, DocumentsBecomeSheets) {
    auto read = ReadHubOrder(order, folder.path, false, watch);
    ASSERT_TRUE(read) << read.Failure().text;
    JobFileList& files = read.Value().files;
    EXPECT_EQ(read.Value().projectName, "Tower");
    EXPECT_THAT(Names(files), ElementsAre("plan.djvu", "cut.djvu", "old.cpc", "last.plt"));
    EXPECT_THAT(read.Value().missing, ElementsAre(folder.In("A/Plans/lost.plt")));
    // Under the name of a sheet that failed lies one of another order.
    const DownloadedFiles came{{folder.In("A/Plans/plan.djvu"), folder.In("A/Plans/plan.djvu")}};
    const auto part = ReadHubOrder(order, folder.path, false, watch, &came);
    EXPECT_THAT(Names(part.Value().files), ElementsAre("plan.djvu"));
    // Five sheets less the one that came are four, although three of these four lie on the disk.
    EXPECT_EQ(part.Value().missing.size(), 4u);

    std::vector<std::string> failures;
    // The call succeeds although two documents fail. A failure costs only its own document, which
    // keeps its place in the list, is disabled and gets a line in failures.
    ASSERT_TRUE(ConvertOrderFiles(files, watch, failures));
    EXPECT_THAT(Names(files),
                ElementsAre("plan.tif", "plan_P2.tif", "plan_P3.tif", "-cut.djvu", "-old.cpc", "last.plt"));
    EXPECT_THAT(failures, ElementsAre(HasSubstr("cut.djvu: the DjVu document is damaged"),
                                      HasSubstr("old.cpc: the conversion of CPC")));
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(files[i]->record->fileType, kFileTiff);
        // The pages differ in resolution, 100, 200 and 300, so sheets in the wrong order would
        // show here.
        EXPECT_EQ(files[i]->record->resolutionX, 100 * (i + 1));
    }
    EXPECT_NE(ReadField(files[0]->record->fileId), ReadField(files[1]->record->fileId));
    // A failed conversion may not leave a partial sheet behind, which a later reading could take
    // for a finished one.
    EXPECT_FALSE(FileExists(folder.In("A/Plans/cut.tif")));

    // Reading with true puts the sheets made above in the place of plan.djvu. The fourth fits the
    // pattern of their names, but the document has three pages, so it has to be left out.
    folder.Put("A/Plans/plan_P4.tif", "of an older issue");
    const auto again = ReadHubOrder(order, folder.path, true, watch);
    EXPECT_THAT(Names(again.Value().files),
                ElementsAre("plan.tif", "plan_P2.tif", "plan_P3.tif", "cut.djvu", "old.cpc", "last.plt"));
}

TEST_F(HubOrder, NothingIsInTheJobTwice) {
    // This name is both a sheet of the order and the one that the first page of plan.djvu would
    // get. It may be listed only once, as the sheet.
    folder.Put("A/Plans/plan.tif", "no picture, and so not enabled");
    std::string text = "<ravelo download=\"\">";
    for (const char* name : {"last.plt", "plan.djvu", "plan.tif", "last.plt"})
        text += std::string("<sheet issue=\"A\" discipline=\"Plans\" name=\"") + name + "\"/>";
    const auto read = ReadHubOrder(folder.Put("order.vjt", text + "</ravelo>"), folder.path, true, watch);
    EXPECT_THAT(Names(read.Value().files), ElementsAre("last.plt", "plan.djvu", "-plan.tif"));
    EXPECT_THAT(read.Value().missing, ElementsAre(HasSubstr("last.plt: another sheet has the same name")));
}

TEST_F(HubOrder, DrawingsOfTheSameNameStay) {
    // The second page of plan.djvu would be written under this name, which is taken by a file of
    // the same list.
    folder.Put("A/Plans/plan_P2.tif", "another drawing");
    JobFileList files;
    for (const char* name : {"A/Plans/plan.djvu", "A/Plans/plan_P2.tif"}) {
        files.push_back(CreateJobFileDef("1.0"));
        InitJobFileFromPath(folder.In(name), *files.back());
    }
    std::vector<std::string> failures;
    EXPECT_TRUE(ConvertOrderFiles(files, watch, failures));
    EXPECT_THAT(failures, ElementsAre(HasSubstr("another file of this job")));
    EXPECT_EQ(ReadWholeFile(folder.In("A/Plans/plan_P2.tif")).Value(), "another drawing");
    // One name in the way refuses the whole document, so its first page isn't left on the disk
    // either.
    EXPECT_FALSE(FileExists(folder.In("A/Plans/plan.tif")));

    // So do those of others, unless the operator agreed.
    files.pop_back();
    // The refusal has to come first, since the round with consent replaces both files. That
    // plan_P2.tif is in the way again in the second round shows that the first one left it there.
    for (const bool agreed : {false, true}) {
        SCOPED_TRACE(agreed);
        folder.Put("A/Plans/plan.tif", "the customer's own");
        // The failed conversion before has disabled the record, and without this the document
        // would be passed over.
        files[0]->record->enabled = 1;
        const std::vector<std::string> older = FilesInTheWay(files);
        EXPECT_THAT(older, ElementsAre(folder.In("A/Plans/plan.tif"), folder.In("A/Plans/plan_P2.tif")));
        failures.clear();
        EXPECT_TRUE(ConvertOrderFiles(files, watch, failures,
                                      agreed ? std::set(older.begin(), older.end()) : std::set<std::string>()));
        EXPECT_EQ(failures.size(), agreed ? 0u : 1u);
        EXPECT_EQ(ReadWholeFile(folder.In("A/Plans/plan.tif")).Value() == "the customer's own", !agreed);
    }

    // Cancelling makes the result itself false, unlike a document that fails. The record is
    // enabled again so that there is work left to cancel.
    watch.cancel->Set();
    files[0]->record->enabled = 1;
    EXPECT_FALSE(ConvertOrderFiles(files, watch, failures));
    EXPECT_FALSE(ReadHubOrder(order, folder.path, false, watch));
}

}  // namespace
