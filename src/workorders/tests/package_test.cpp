/*
 * Tests the way of an order from the sender to the receiver. GenerateWorkOrder packs the tickets,
 * drawings and letters of an order into one folder, GenerateSummaryFromFile reads the order back
 * from it, and ReceivedJob opens a packed ticket as the receiver would. Most tests run this circle
 * and compare the result with what went in: file contents, billing fields and names. The others
 * make a step fail and check that the target folder and the earlier package are unchanged.
 */
#include <gmock/gmock.h>

#include "jobs/file_record.h"
#include "platform/ini.h"
#include "testing/refused_work.h"
#include "workorders/tests/order_fixture.h"
#include "workorders/work_order_generator.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class Package : public OrderTest {
protected:
    std::string Text(const _tagJobFileInfo& record) const { return ReadWholeFile(GetFilePath(record)).Value(); }
    /// The job as the receiver prints it.
    static CJobDef ReceivedJob(const _tagMOSectionInfo& set) {
        CJobDef job;
        EXPECT_TRUE(CJobTicketArchiveRead(set.JobPath, 0).ReadJob(job));
        // The files have to be led to the folder of the ticket before Text can open them there,
        // wherever the package was moved to.
        for (const auto& file : job.files)
            EXPECT_TRUE(RebaseJobFile(*file, GetFilePart(set.JobPath, FilePart::Folder)));
        return job;
    }
    // Without this a name that is taken gets a number, as "Order (2)"; with it the package of that
    // name is written anew.
    static constexpr auto kReplace = CDvWorkOrderGenerator::OlderPackage::Replace;
    CDvWorkOrderGenerator generator;
};

TEST_F(Package, ComesBackWhole) {
    // The names are meant to collide: plan.plt and Plan.plt differ only in case, the overlay below
    // is a third plan.plt, and both folders have a pens.ppn. The two records of pages.pdf mean the
    // same file, so it has to be packed once.
    auto plan = File("a/plan.plt"), samePlan = File("b/Plan.plt"), pages = File("c/pages.pdf"),
         secondPage = File("c/pages.pdf");
    WriteField(plan->record->penSet, Put("a/pens.ppn", "pens of a"));
    WriteField(samePlan->record->penSet, Put("b/pens.ppn", "pens of b"));
    // This is a word and no path, so it has to pass unchanged, while the preset of the next file
    // names a file that must travel along.
    WriteField(samePlan->record->foldPreset, "Automatic");
    WriteField(pages->record->foldPreset, Put("c/half.fop", "half"));
    plan->overlays.push_back(File("d/plan.plt"));
    pages->record->pageCount = secondPage->record->pageCount = 2;
    secondPage->record->page = 1;
    // A disabled file may be gone from the disk without stopping the order. Its record still
    // travels in the ticket.
    auto disabled = File("gone");
    disabled->record->enabled = 0;
    std::filesystem::remove(own.In("gone"));

    _tagWorkOrderData order;
    AddSet(order, "First",
           SaveJob("Job", List(std::move(plan), std::move(samePlan), std::move(pages), std::move(secondPage),
                               std::move(disabled))),
           {2, 3});
    AddSet(order, "Second", SaveJob("Job", List(File("e/other.plt"))), {});
    order.FormProject = std::string(60, 'P');
    order.FormPO = "12/7";
    order.FormArchive = true;
    order.FormDueDate = "12/24/26 05:00 PM";
    order.FormTransmittalFile = Put("letters/list.pdf", "letter");
    order.FormDistributionFile = Put("lists/list.pdf", "list");
    WriteField(order.Address.company, "Müller & Söhne");
    ASSERT_TRUE(generator.GenerateWorkOrder(out.path, "Order [1]", order)) << generator.GetErrorText();
    // The first plan.plt keeps its place, and its overlay and Plan.plt go to the folders _1 and
    // _2, so the drawings keep their names. Pen files, the second job and the second list.pdf get
    // a number in the name instead. Plan.plt must make way too, since a receiver's disk may not
    // tell upper from lower case.
    EXPECT_THAT(Names(out.path),
                ElementsAre("Order [1]/Job/Job.pje", "Order [1]/Job/Job.pjs", "Order [1]/Job/_1/plan.plt",
                            "Order [1]/Job/_2/Plan.plt", "Order [1]/Job/half.fop", "Order [1]/Job/pages.pdf",
                            "Order [1]/Job/pens.ppn", "Order [1]/Job/pens_1.ppn", "Order [1]/Job/plan.plt",
                            "Order [1]/Job_1/Job_1.pje", "Order [1]/Job_1/Job_1.pjs", "Order [1]/Job_1/other.plt",
                            "Order [1]/Order [1].dwo", "Order [1]/list.pdf", "Order [1]/list_1.pdf"));

    // On another station, where nothing of the sender can be reached.
    std::filesystem::rename(own.path, own.path + ".away");
    // With the folder renamed as well, the order can be read only if it refers to its parts
    // relative to itself.
    std::filesystem::rename(out.In("Order [1]"), out.In("received"));
    _tagWorkOrderData read;
    ASSERT_TRUE(generator.GenerateSummaryFromFile(out.In("received/Order [1].dwo"), read, true))
        << generator.GetErrorText();
    EXPECT_EQ(read.FormName, "Order [1]");
    EXPECT_EQ(read.FormProject, order.FormProject);
    EXPECT_EQ(read.FormPO, "12/7");
    EXPECT_TRUE(read.FormArchive);
    EXPECT_EQ(read.FormDueDate, order.FormDueDate);
    EXPECT_EQ(read.Address, order.Address);
    ASSERT_EQ(read.Sections.size(), 2u);
    EXPECT_EQ(read.SectionExtInfo["First"]->Distributions[1]->sets, 3);
    // Four of the five records, since the disabled one isn't counted.
    EXPECT_THAT(generator.GetSummary(), HasSubstr("\t\tFile Count: 4\r\n\t\tplan.plt\r\n"));

    const CJobDef job = ReceivedJob(*read.Sections[0]);
    // The ticket asks for as many copies as all recipients get together: 2 + 3 = 5.
    EXPECT_EQ(job.settings->copies, 5);
    // SaveJob stored the job as printed, and for the receiver it has to begin anew.
    EXPECT_EQ(job.settings->status, kJobPending);
    ASSERT_EQ(job.files.size(), 5u);
    EXPECT_EQ(Text(*job.files[0]->record), "text of a/plan.plt");
    EXPECT_EQ(Text(*job.files[0]->overlays[0]->record), "text of d/plan.plt");
    EXPECT_EQ(Text(*job.files[1]->record), "text of b/Plan.plt");
    EXPECT_EQ(Text(*job.files[3]->record), "text of c/pages.pdf");
    EXPECT_EQ(job.files[3]->record->page, 1);
    EXPECT_EQ(ReadWholeFile(ReadField(job.files[0]->record->penSet)).Value(), "pens of a");
    EXPECT_EQ(ReadWholeFile(ReadField(job.files[1]->record->penSet)).Value(), "pens of b");
    EXPECT_STREQ(job.files[1]->record->foldPreset, "Automatic");
    EXPECT_EQ(ReadWholeFile(ReadField(job.files[2]->record->foldPreset)).Value(), "half");
    // Back to its own path, where the fixture expects the folder.
    std::filesystem::rename(own.path + ".away", own.path);
}

TEST_F(Package, IsBilledToWhoOrdersIt) {
    // The first three are put in: the project of the job, the project of the order and the account
    // of the order. The last two are expected in the received job. In these cases the project
    // number stays where both projects are equal, even if both are empty, and is dropped
    // otherwise, as for "Tower" against "Harbour".
    struct Case {
        const char *project, *ordered, *account, *number, *billed;
    };
    for (const Case& c : {Case{"", "Harbour", "H-7", "", "H-7"},
                          {"Tower", "Harbour", "H-7", "", "H-7"},
                          {"Harbour", "Harbour", "", "T-1", "Towers"},
                          {"", "", "", "T-1", "Towers"},
                          {"Tower", "", "", "", "Towers"}}) {
        SCOPED_TRACE(Format("%s, ordered for %s", c.project, c.ordered));
        _tagWorkOrderData order, read;
        AddSet(order, "Set", SaveJob("Job", List(File("plan.plt"))), {1});
        ASSERT_TRUE(ChangeJobSettings(order.Sections[0]->JobPath, [&](_tagJobSettings& job) {
            WriteField(job.projectName, c.project);
            WriteField(job.projectNumber, "T-1");
            WriteField(job.accountShort, "Towers");
        }));
        order.FormProject = c.ordered;
        // The notes of the address carry the account of the order. If there is one it replaces the
        // "Towers" of the job, and if it is empty "Towers" stays.
        WriteField(order.Address.notes, c.account);
        ASSERT_TRUE(generator.GenerateWorkOrder(out.path, "Order", order)) << generator.GetErrorText();
        // Each round adds a package beside the earlier ones, so the path has to be asked from the
        // generator and can't be put together from the name.
        ASSERT_TRUE(generator.GenerateSummaryFromFile(generator.GetWorkOrderPath(), read, false));
        const CJobDef job = ReceivedJob(*read.Sections[0]);
        EXPECT_STREQ(job.settings->projectNumber, c.number);
        EXPECT_STREQ(job.settings->accountShort, c.billed);
    }
}

TEST_F(Package, NothingGoesToAnEarlierCustomer) {
    // The customer is the one the job was made for, and the rest is what the received job should
    // hold. The order comes from "Harbour". A job of "Towers" loses its mail address and project
    // number and is billed to "Harbour"; the same holds for "Harb", as the beginning of a name is
    // no match. A job of "Harbour", or of nobody, keeps all three.
    struct Case {
        const char *customer, *mail, *account, *project;
    };
    for (const auto& [customer, mail, account, project] : {Case{"Towers", "", "Harbour", ""},
                                                           {"Harb", "", "Harbour", ""},
                                                           {"Harbour", "ann@shop.example", "T-1", "P-9"},
                                                           {"", "ann@shop.example", "T-1", "P-9"}}) {
        SCOPED_TRACE(customer);
        _tagWorkOrderData order, read;
        AddSet(order, "Set", SaveJob("Job", List(File("plan.plt"))), {1});
        ASSERT_TRUE(ChangeJobSettings(order.Sections[0]->JobPath, [&](_tagJobSettings& job) {
            WriteField(job.account, customer);
            WriteField(job.accountShort, "T-1");
            WriteField(job.projectNumber, "P-9");
            WriteField(job.noticeEmail, "ann@shop.example");
        }));
        WriteField(order.Address.company, "Harbour");  // without an account of its own
        ASSERT_TRUE(generator.GenerateWorkOrder(out.path, "Order", order)) << generator.GetErrorText();
        ASSERT_TRUE(generator.GenerateSummaryFromFile(generator.GetWorkOrderPath(), read, false));
        const CJobDef job = ReceivedJob(*read.Sections[0]);
        EXPECT_STREQ(job.settings->noticeEmail, mail);
        EXPECT_STREQ(job.settings->accountShort, account);
        EXPECT_STREQ(job.settings->projectNumber, project);
    }
}

// The customer of the job counts as the one who orders if it matches the company, whatever the
// case and the blanks around it, or the account in the notes. So "harbour " and "H-7" keep the
// number, and "T-1" matches neither and loses it.
TEST_F(Package, TheSameCustomerKeepsHisProjectNumber) {
    // What the job has as its "Account".
    for (const auto& [customer, project] : {std::pair{"harbour ", "P-9"}, {"H-7", "P-9"}, {"T-1", ""}}) {
        SCOPED_TRACE(customer);
        _tagWorkOrderData order, read;
        AddSet(order, "Set", SaveJob("Job", List(File("plan.plt"))), {1});
        ASSERT_TRUE(ChangeJobSettings(order.Sections[0]->JobPath, [&](_tagJobSettings& job) {
            WriteField(job.account, customer);
            WriteField(job.projectName, "Pier");
            WriteField(job.projectNumber, "P-9");
        }));
        // The project is the same in all rounds, so only the customer can decide about the number.
        // For "T-1" the equal project isn't enough.
        order.FormProject = "Pier";
        WriteField(order.Address.company, "Harbour");
        WriteField(order.Address.notes, "H-7");
        ASSERT_TRUE(generator.GenerateWorkOrder(out.path, "Order", order)) << generator.GetErrorText();
        ASSERT_TRUE(generator.GenerateSummaryFromFile(generator.GetWorkOrderPath(), read, false));
        EXPECT_STREQ(ReceivedJob(*read.Sections[0]).settings->projectNumber, project);
    }
}

TEST_F(Package, IsThereWholeOrNotAtAll) {
    _tagWorkOrderData order;
    AddSet(order, "Set", SaveJob("Job", List(File("plan.plt"))), {1});
    ASSERT_TRUE(generator.GenerateWorkOrder(out.path, "Order", order));
    const auto before = Names(out.path);

    // Sent once more it doesn't touch the first one.
    ASSERT_TRUE(generator.GenerateWorkOrder(out.path, "Order", order));
    EXPECT_EQ(generator.GetWorkOrderPath(), out.In("Order (2)/Order (2).dwo"));
    std::filesystem::remove_all(out.In("Order (2)"));
    EXPECT_EQ(Names(out.path), before);

    // The order is opened from its package, changed and written to the same place.
    _tagWorkOrderData again;
    ASSERT_TRUE(generator.GenerateSummaryFromFile(out.In("Order/Order.dwo"), again, false));
    // The only copy of the drawing now lies in the package about to be replaced, so it has to be
    // copied before the old package goes.
    std::filesystem::remove(own.In("plan.plt"));
    again.FormPO = "new";
    ASSERT_TRUE(generator.GenerateWorkOrder(out.path, "Order", again, kReplace)) << generator.GetErrorText();
    EXPECT_EQ(Names(out.path), before);
    EXPECT_EQ(ReadIniString(out.In("Order/Order.dwo"), "DVWorkOrder", "PO", ""), "new");

    // A drawing is missing.
    AddSet(order, "Other", SaveJob("Other", List(File("gone.plt"))), {1});
    // Removed only now, because SaveJob needed the file to be described first.
    std::filesystem::remove(own.In("gone.plt"));
    // The drawing of the first set was removed above as well. Left in, that set could fail first
    // and the error would name the wrong file.
    order.Sections.erase(order.Sections.begin());
    EXPECT_FALSE(generator.GenerateWorkOrder(out.path, "Order", order, kReplace));
    EXPECT_THAT(generator.GetErrorText(), HasSubstr(own.In("gone.plt")));
    EXPECT_EQ(Names(out.path), before);
    // A failed attempt may not leave its paths in the order of the caller, who may correct it and
    // try again.
    EXPECT_EQ(order.Sections[0]->Path, "");

    // What has the name and is no package stays.
    std::filesystem::create_directories(out.In("Plans"));
    out.Put("Plans/mine", "");
    // Even with kReplace only a package gives way. This folder holds a file of its own and no
    // order, so the call fails.
    EXPECT_FALSE(generator.GenerateWorkOrder(out.path, "Plans", again, kReplace));
    EXPECT_TRUE(FileExists(out.In("Plans/mine")));
}

TEST_F(Package, SetsFollowTheirFilesIntoTheNewOne) {
    _tagWorkOrderData order, again;
    for (const char* name : {"a", "b", "c"})
        AddSet(order, name, SaveJob("Job", List(File(name + std::string(".plt")))), {1});
    ASSERT_TRUE(generator.GenerateWorkOrder(out.path, "Order", order));
    ASSERT_TRUE(generator.GenerateSummaryFromFile(generator.GetWorkOrderPath(), again, false));
    // All three jobs are called "Job", so their folders were told apart by numbers. Without the
    // first set, b moves into the folder that a had and c into the one of b, while both are still
    // read from the old package.
    again.Sections.erase(again.Sections.begin());  // the others take its names
    ASSERT_TRUE(generator.GenerateWorkOrder(out.path, "Order", again, kReplace)) << generator.GetErrorText();
    // The sets were changed to lead into the new package. With its former path, the first one
    // would now show the drawing of c or none.
    EXPECT_EQ(Text(*ReceivedJob(*again.Sections[0]).files[0]->record), "text of b.plt");
    EXPECT_EQ(Text(*ReceivedJob(*again.Sections[1]).files[0]->record), "text of c.plt");
}

TEST_F(Package, IsTheOldOrTheNewOneWhateverIsRefused) {
    // Two drawings of one name, a pen file and a letter, so that the package is written in many
    // steps that can each be refused.
    auto plan = File("a/plan.plt");
    WriteField(plan->record->penSet, Put("a/pens.ppn", "pens"));
    const std::string job = SaveJob("Job", List(std::move(plan), File("b/plan.plt"))),
                      letter = Put("letter.pdf", "letter");
    const auto generate = [&](const char* number) -> Status {
        // A new order for each call, because a successful one changes the paths in it and the next
        // would then read from the package instead of the sources.
        _tagWorkOrderData order;
        AddSet(order, "Set", job, {1});
        order.FormPO = number;
        order.FormTransmittalFile = letter;
        if (generator.GenerateWorkOrder(out.path, "Order", order, kReplace)) return {};
        return Error{generator.GetErrorText()};
    };
    // The package with "old" is there first, then the one with "new" is tried in its place. After
    // a refusal the contents have to equal those before, with no file half written or left over.
    RefuseEach(
        out.path, [&] { ASSERT_TRUE(generate("old")); }, [&] { return generate("new"); },
        [](const Contents& before, const Contents& now) { EXPECT_TRUE(now == before); });
}

TEST_F(Package, NamesLeadNowhereElse) {
    for (const char* name : {"..", "../x", "/tmp/x", "a\\b:c"}) {
        SCOPED_TRACE(name);
        // The target is a folder within this one, so a name like "../x" that led out of it would
        // still land where the first count sees it.
        const TempFolder inner;
        std::filesystem::create_directories(inner.In("out"));
        _tagWorkOrderData order;
        AddSet(order, name, SaveJob(name, List(File("plan.plt"))), {1});
        ASSERT_TRUE(generator.GenerateWorkOrder(inner.In("out"), name, order)) << generator.GetErrorText();
        // Four files make the package: the order, the two files of its job and the drawing. Four
        // below the outer folder and four below "out" mean that none lies beside it, and none is
        // lacking because it went to an absolute path.
        EXPECT_EQ(Names(inner.path).size(), 4u);
        EXPECT_EQ(Names(inner.In("out")).size(), 4u);
        _tagWorkOrderData read;
        EXPECT_TRUE(generator.GenerateSummaryFromFile(generator.GetWorkOrderPath(), read, true))
            << generator.GetErrorText();
    }
    _tagWorkOrderData order;
    // A name of blanks leaves nothing to call a folder by, so it is refused before something is
    // written.
    for (const char* name : {"", "  "}) EXPECT_FALSE(generator.GenerateWorkOrder(out.path, name, order));
    EXPECT_THAT(Names(out.path), IsEmpty());
}

TEST_F(Package, HostileOrDamagedOrdersAreRefused) {
    const std::string outside = SaveJob("Job", List(File("plan.plt")));
    const std::string set = "[DVWorkOrder]\r\nNoOfSections=1\r\n[Section.0]\r\nName=A\r\nJobFileName=" +
                            GetFilePart(outside, FilePart::Name) + "\r\n";
    struct Case {
        std::string text;
        const char* error;
    };
    std::filesystem::create_directories(own.In("order/set"));
    // The ticket lies both beside the folder of the order and in its set. So "Path=.." leads to a
    // ticket that could be read, and only the check of the path refuses it.
    std::filesystem::copy_file(outside, own.In("order/set/" + GetFilePart(outside, FilePart::Name)));
    own.Put("order/set/cut.pjs", ReadWholeFile(outside).Value().substr(0, 1000));
    // From "..\\..\\x.pje" only the last part is used, so the error names set/x.pje and not a file
    // two folders up. The remaining cases are a recipient file that isn't there, a folder that
    // isn't there and a ticket cut after 1000 bytes.
    for (const Case& c : {Case{set + "Path=..\r\n", "leads out"},
                          {set + "Path=set\r\nWOINFO=gone.pje\r\n", "gone.pje"},
                          {set + "Path=set\r\nWOINFO=..\\..\\x.pje\r\n", "set/x.pje"},
                          {set + "Path=nowhere\r\n", "Failed to read job info"},
                          {"[DVWorkOrder]\r\nNoOfSections=1\r\n[Section.0]\r\nPath=set\r\nJobFileName=cut.pjs\r\n",
                           "Failed to read job info"}}) {
        SCOPED_TRACE(c.text);
        own.Put("order/o.dwo", c.text);
        _tagWorkOrderData order;
        EXPECT_FALSE(generator.GenerateSummaryFromFile(own.In("order/o.dwo"), order, true));
        EXPECT_THAT(generator.GetErrorText(), HasSubstr(c.error));
    }
    _tagWorkOrderData order;
    EXPECT_FALSE(generator.GenerateSummaryFromFile(own.In("missing.dwo"), order, true));

    // An order without keys is shown with the time of its file, not with "ERROR".
    own.Put("order/o.dwo", "[DVWorkOrder]\r\n");
    ASSERT_TRUE(generator.GenerateSummaryFromFile(own.In("order/o.dwo"), order, true));
    EXPECT_EQ(order.FormPO, "");
    EXPECT_THAT(order.FormOrderDate, testing::MatchesRegex("[0-9/]+ [0-9:]+ [AP]M"));

    // A ticket that names files elsewhere is led back into its own folder.
    CJobFileDef file = *File("secret");
    WriteField(file.record->name, "../../secret");
    WriteField(file.record->penSet, "/etc/passwd");
    ASSERT_TRUE(RebaseJobFile(file, "/orders/set"));
    // Only the last part of each path is kept and put behind the folder of the set, whether the
    // path was relative or absolute.
    EXPECT_EQ(GetFilePath(*file.record), "/orders/set/secret");
    EXPECT_STREQ(file.record->penSet, "/orders/set/passwd");
}

}  // namespace
