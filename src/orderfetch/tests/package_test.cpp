#include "orderfetch/package.h"

#include <gmock/gmock.h>

#include "orderfetch/tests/order_files.h"
#include "platform/files.h"
#include "platform/paths.h"

namespace {

using testing::ElementsAre;

class Package : public testing::Test {
protected:
    ~Package() override { DeleteFolder(folder); }
    std::string Put(const std::string& text) const {
        EXPECT_TRUE(SaveWholeFile(folder + "/order.vjt", text));
        return folder + "/order.vjt";
    }
    static std::vector<std::string> Names(const CFolderPackage& package) {
        std::vector<std::string> names;
        for (const auto& document : package.Documents()) names.push_back(document->name);
        return names;
    }
    const std::string folder = MakeTempFolder(PrivateTempFolder(), "package").Value();
};

TEST_F(Package, SheetsGetWhatStandsBeforeThem) {
    const auto read = ReadOrderPackage(
        Put(R"(<!-- an order --><ravelo sessionid="s" urlbase="http://h/" project="x" sheet="y" helpurl="http://help/">
        <sheet name="first"/><download/><project name="Tower &amp; Co" folder="A\B" projectkey="k"><sheet name="inside"/></project>
        <Sheet name="no"/><sheet name="second" size="12abc" view="10" date="12/20/2004 15:34:40" discipline="D" issue="I"
          description="Ground floor" sheetid="7" path="a/b"/>
        <sheet name="third" size="5000000000" date=" 2004-12-20" view="yes"/></ravelo>)"));
    ASSERT_TRUE(read) << read.Failure().text;
    const DocumentList& documents = read.Value().documents;
    ASSERT_EQ(documents.size(), 3u);
    EXPECT_EQ(documents[0]->sessionId, "s");
    EXPECT_FALSE(documents[0]->include);
    EXPECT_EQ(documents[0]->projectName, "");
    const CDnldDoc& second = *documents[1];
    EXPECT_TRUE(second.include);
    EXPECT_EQ(second.projectName + second.projectFolder + second.projectKey, "Tower & CoA\\Bk");
    EXPECT_EQ(second.size, 12);
    EXPECT_TRUE(second.view);
    EXPECT_EQ(second.date, 1103556880);
    EXPECT_EQ(second.GetDisplayName(), "Ground floor");
    EXPECT_EQ(documents[2]->size, 5000000000);
    EXPECT_EQ(documents[2]->date, 1103500800);
    EXPECT_FALSE(documents[2]->view);
    EXPECT_EQ(read.Value().helpUrl, "http://help/");

    EXPECT_TRUE(ReadOrderPackage(Put("<Ravelo><sheet/></Ravelo>")).Value().documents.empty());
    EXPECT_FALSE(ReadOrderPackage(Put("an order")));
    EXPECT_FALSE(ReadOrderPackage(Put("<ravelo><sheet/>")));
    EXPECT_FALSE(ReadOrderPackage(folder + "/missing"));
}

TEST_F(Package, NothingLeavesTheDestination) {
    struct Case {
        const char *issue, *discipline, *name, *path;
    };
    for (const Case& c : {Case{"A", "B", "s.plt", "/dl/A/B/s.plt"},
                          {"", "B", "s.plt", "/dl/B/s.plt"},
                          {"..", "", "s", "/dl/__/s"},
                          {"../..", "/etc", "../../x", "/dl/_._../_etc/_._.._x"},
                          {"C:\\", "", "a\\b", "/dl/C__/a_b"},
                          {".config", ".autostart", ".bashrc", "/dl/_config/_autostart/_bashrc"},
                          {"A", "", "", ""}}) {
        CDnldDoc sheet;
        sheet.issue = c.issue;
        sheet.discipline = c.discipline;
        sheet.name = c.name;
        sheet.localFolder = FolderOfSheet("/dl/", true, sheet);
        EXPECT_EQ(sheet.GetLocalPath(), c.path);
        EXPECT_EQ(FolderOfSheet("/dl/", false, sheet), "/dl");
    }
}

TEST_F(Package, ACancelledDestinationQueuesNothing) {
    const std::string path = Put(R"(<ravelo download=""><sheet name="a"/></ravelo>)");
    bool answer = false;
    CFolderPackage package([&](CFolderPackage& self, const DocumentList& documents) {
        EXPECT_EQ(documents.size(), 1u);
        self.destination = "/dl";
        return answer;
    });
    DocumentList refused;
    const Status cancelled = package.Load(path, &refused);
    ASSERT_FALSE(cancelled);
    EXPECT_EQ(cancelled.Failure().text, "");
    EXPECT_EQ(package.Count(), 0);
    EXPECT_EQ(refused.size(), 1u);
    answer = true;
    EXPECT_TRUE(package.Load(path));
    EXPECT_TRUE(package.Load(path));
    EXPECT_EQ(package.Count(), 2);
    EXPECT_EQ(package.Documents()[0]->state, kDocumentQueued);
}

TEST_F(Package, BlocksMoveThroughTheQueue) {
    std::string text = "<ravelo download=\"\">";
    for (const char* name : {"a", "b", "c", "d", "e", "f"}) text += std::string("<sheet name=\"") + name + "\"/>";
    const std::string path = Put(text + "</ravelo>");
    struct Case {
        QueueSelection selection;
        int up, first, down, last;
    };
    CFolderPackage package;
    ASSERT_TRUE(package.Load(path));
    package.Documents()[0]->state = kDocumentComplete;
    for (const Case& c : {Case{{2, 3, 4}, 2, 1, 4, 4},
                          {{1, 1, 1}, -1, -1, 2, 5},
                          {{2, 1, 3}, -1, -1, -1, -1},
                          {{}, -1, -1, -1, -1},
                          {{1, 5, 5}, 4, 1, -1, -1},
                          {{1, 0, 0}, -1, -1, -1, -1}}) {
        SCOPED_TRACE(c.selection.first);
        EXPECT_EQ(package.PlaceUp(c.selection, false), c.up);
        EXPECT_EQ(package.PlaceUp(c.selection, true), c.first);
        EXPECT_EQ(package.PlaceDown(c.selection, false), c.down);
        EXPECT_EQ(package.PlaceDown(c.selection, true), c.last);
    }
    package.Move(3, 4, 1);
    EXPECT_THAT(Names(package), ElementsAre("a", "d", "e", "b", "c", "f"));
    package.Move(1, 2, 6);
    EXPECT_THAT(Names(package), ElementsAre("a", "b", "c", "f", "d", "e"));
}

}  // namespace
