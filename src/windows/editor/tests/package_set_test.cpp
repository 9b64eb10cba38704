/*
 * Saves a job set that lies in a generated work order package and checks which files the save
 * copies into the package's folder. The fixture saves a ticket, generates the package from it and
 * opens the resulting set, so a test starts with one row, plan.plt. Tests then change rows, save
 * through the view and compare the files found in the set's folder with the contents reached
 * through the job file as read back from disk. Files made here contain their own relative name, so
 * the content of a copy tells which original it came from.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "jobs/file_record.h"
#include "jobs/job_paths.h"
#include "jobs/job_ticket.h"
#include "platform/paths.h"
#include "windows/editor/tests/job_file_fixture.h"
#include "workorders/work_order_generator.h"

namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::UnorderedElementsAre;

/// The editor shows the set of the package "Order", with the drawing "plan.plt".
class PackageSetTest : public JobFileTest {
protected:
    // The order matters: the ticket must be on disk before the work order refers to its path, and
    // the set exists only after the package is generated. Opening it last makes the later saves go
    // to the set and not to the ticket.
    void SetUp() override {
        Show(File("plan.plt"));
        model.SetPath(PathOf("Job.pjt"), kJobKindTicket);
        ASSERT_TRUE(SaveJob(view));
        _tagWorkOrderData order;
        order.Sections.push_back(std::make_unique<_tagMOSectionInfo>());
        order.Sections[0]->JobPath = model.Path();
        ASSERT_TRUE(CDvWorkOrderGenerator().GenerateWorkOrder(Folder(), "Order", order));
        ASSERT_TRUE(OpenJobPath(view, set));
    }
    /// Its file holds its own path.
    std::unique_ptr<CJobFileDef> Row(const std::string& name) {
        auto row = CreateJobFileDef("1.0");
        WriteField(row->record->folder, FolderOfFile(Made(name)));
        WriteField(row->record->name, GetFilePart(name, FilePart::Name));
        return row;
    }
    std::string Made(const std::string& name) {
        fs::create_directories(FolderOfFile(PathOf(name)));
        Put(name, name);
        return PathOf(name);
    }
    /// What the files hold that the work order prints with.
    std::vector<std::string> Printed() const {
        // Reads the set from disk and not from the model, so only what was really saved counts.
        CJobDef job;
        EXPECT_TRUE(CJobTicketArchiveRead(set, 0).ReadJob(job));
        std::vector<std::string> texts;
        const auto add = [&texts](const _tagJobFileInfo& row) {
            // Each row gives its drawing, pen set and fold preset in this order. A field that
            // names no file is left out, while a named file that doesn't exist gives "missing".
            for (const std::string& path : {GetFilePath(row), ReadField(row.penSet), ReadField(row.foldPreset)})
                if (!IsNoFile(path)) texts.push_back(FileExists(path) ? ReadWholeFile(path).Value() : "missing");
        };
        for (const auto& file : job.files) {
            EXPECT_TRUE(RebaseJobFile(*file, FolderOfFile(set)));
            add(*file->record);
            for (const auto& overlay : file->overlays) add(*overlay->record);
        }
        return texts;
    }
    /// All in the folder of the set but its job file.
    std::vector<std::string> Held() const {
        std::vector<std::string> names;
        // The iterator walks into subfolders in no fixed order, so lists of several names have to
        // be compared without regard to order.
        for (const auto& entry : fs::recursive_directory_iterator(FolderOfFile(set)))
            if (entry.path() != set) names.push_back(entry.path().lexically_relative(FolderOfFile(set)));
        return names;
    }
    const std::string set = PathOf("Order/Job/Job.pjs");
};

TEST_F(PackageSetTest, WhatIsAddedIsPrinted) {
    // The row goes but its file stays in the folder, so the plan.plt inserted next meets a file of
    // the same name.
    model.Remove({model.FileAt(0)});
    auto row = Row("new/plan.plt");
    WriteField(row->record->penSet, Made("new/pens.ppn"));
    WriteField(row->record->foldPreset, Made("new/half.fop"));
    row->overlays.push_back(Row("stamps/paid.stp"));
    model.Insert(std::move(row));
    // This drawing already lies below the set's folder, but its pen set doesn't. That pen set
    // shares the name pens.ppn with the one in "new", and both contents must still be printed.
    row = Row("Order/Job/late/plan.plt");
    WriteField(row->record->penSet, Made("other/pens.ppn"));
    model.Insert(std::move(row));
    ASSERT_TRUE(SaveJob(view));
    EXPECT_FALSE(model.IsModified());
    EXPECT_THAT(Printed(), ElementsAre("new/plan.plt", "new/pens.ppn", "new/half.fop", "stamps/paid.stp",
                                       "Order/Job/late/plan.plt", "other/pens.ppn"));
    EXPECT_EQ(Bytes("Order/Job/plan.plt"), "plan.plt") << "nothing is replaced";

    // Nothing is copied twice, and the originals are needed no more.
    const auto held = Held();
    // With the originals gone, the first row can print "new/plan.plt" only from its copy. The
    // stamp inserted again must leave the list of held files as it was.
    fs::remove_all(PathOf("new"));
    model.Insert(Row("stamps/paid.stp"));
    ASSERT_TRUE(SaveJob(view));
    EXPECT_THAT(Held(), testing::UnorderedElementsAreArray(held));
    EXPECT_EQ(Printed().front() + ", " + Printed().back(), "new/plan.plt, stamps/paid.stp");
    EXPECT_THAT(person.asked, testing::IsEmpty());
}

TEST_F(PackageSetTest, AFailedCopySavesNothing) {
    const std::string before = Bytes("Order/Job/Job.pjs");
    model.Insert(Row("new/plan.plt"));
    model.Insert(Row("new/section.plt"));
    // The row was made while the file existed; removing it now makes the copying fail during the
    // save.
    fs::remove(PathOf("new/section.plt"));
    EXPECT_FALSE(SaveJob(view));
    EXPECT_THAT(person.asked, ElementsAre(HasSubstr(PathOf("new/section.plt"))));
    EXPECT_EQ(Bytes("Order/Job/Job.pjs"), before);
    // The drawing new/plan.plt could be copied, yet no copy of it may stay behind when a later one
    // fails.
    EXPECT_THAT(Held(), ElementsAre("plan.plt"));
    EXPECT_TRUE(model.IsModified());

    // Index 2 is new/section.plt, after plan.plt and new/plan.plt. Once it is disabled, its
    // absence no longer stops the save, and the row is kept with a path that leads nowhere.
    model.Change({model.FileAt(2)}, [](_tagJobFileInfo& row) { row.enabled = 0; });
    ASSERT_TRUE(SaveJob(view));
    EXPECT_THAT(Printed(), ElementsAre("plan.plt", "new/plan.plt", "missing"));
}

TEST_F(PackageSetTest, WhatThePackageItselfNamesElsewhereIsNotTakenUnasked) {
    CJobDef job = model.CopyJob(true);
    job.files.push_back(Row("theirs/secret.plt"));
    WriteField(job.files[0]->record->penSet, Made("theirs/secret.key"));
    // Written straight to disk and opened again, so the two outside paths come from the set itself
    // and not from an insertion in the editor.
    ASSERT_TRUE(CJobTicketArchiveSave(set).WriteJob(job));
    ASSERT_TRUE(OpenJobPath(view, set));
    model.Insert(Row("new/section.plt"));
    // The first save uses the No and the second the Yes. One question covers both outside files,
    // and the section inserted by hand isn't mentioned in it.
    person.answers = {kAnswerNo, kAnswerYes};
    ASSERT_TRUE(SaveJob(view));
    EXPECT_THAT(person.asked, ElementsAre(testing::AllOf(HasSubstr("secret.plt"), HasSubstr("secret.key"))));
    EXPECT_THAT(Held(), UnorderedElementsAre("plan.plt", "section.plt"));
    EXPECT_THAT(Printed(), ElementsAre("plan.plt", "missing", "missing", "new/section.plt"));

    // After the No both files printed as "missing"; saving again with the Yes brings their
    // contents in.
    ASSERT_TRUE(SaveJob(view));
    EXPECT_THAT(Printed(), ElementsAre("plan.plt", "theirs/secret.key", "theirs/secret.plt", "new/section.plt"));
}

TEST_F(PackageSetTest, ASetOfNoPackageGetsNoCopies) {
    model.Insert(Row("new/section.plt"));
    // The new path is in the same folder as the package's set, so the folder alone doesn't decide
    // about copying. Held leaves out only Job.pjs, which is why Loose.pjs shows up in it.
    model.SetPath(PathOf("Order/Job/Loose.pjs"), kJobKindSet);
    ASSERT_TRUE(SaveJob(view));
    EXPECT_THAT(Held(), UnorderedElementsAre("plan.plt", "Loose.pjs"));
    EXPECT_EQ(GetFilePath(*model.Files()[1]->record), PathOf("new/section.plt"));
}

}  // namespace
