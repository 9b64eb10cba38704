/*
 * Checks what opening and merging do to the shown job, for tickets, listings, orders and zip
 * packages, above all when a file can't be read or the operator backs out. The tests put files
 * into the fixture's folder, line up the operator's replies in person.answers and the choice in
 * the file dialog with Choose, and then open by path or by command. The replies have to stand in
 * the order in which the questions come, and person.asked holds the texts afterwards. State() sums
 * up the shown job as one string, so equal strings before and after mean that the job wasn't
 * replaced.
 */
#include "core/utilities.h"
#include "jobs/job_paths.h"
#include "jobs/job_ticket.h"
#include "kits/zip.h"
#include "platform/ini.h"
#include "platform/paths.h"
#include "windows/controls/command_ids.h"
#include "windows/editor/job_formats.h"
#include "windows/editor/tests/job_file_fixture.h"

class OpeningTest : public JobFileTest {
protected:
    /// A job with unsaved work in "shown.pjt".
    void ShowOpenJob() {
        Show(File("A.plt"), File("B.plt"));
        model.SetPath(PathOf("shown.pjt"), kJobKindTicket);
        // Saving first puts a whole ticket on disk, so the change that follows is the unsaved
        // work. Clearing person.asked afterwards lets a test count just its own questions.
        ASSERT_TRUE(SaveJob(view));
        model.Change({model.FileAt(0)}, [](_tagJobFileInfo& file) { file.copies = 3; });
        person.asked.clear();
    }
    // Writes a ticket without touching the shown job. Its settings name a colour set without a
    // folder, other.clrset for other.pjs. A failed ASSERT leaves only this helper, not the test
    // that called it.
    void PutTicket(const std::string& name, JobFileList files) {
        CJobDef job;
        job.files = std::move(files);
        JobModel other;
        other.SetJob(std::move(job));
        job = other.CopyJob(true);
        WriteField(job.settings->colorSet, GetFilePart(name, FilePart::BareName) + ".clrset");
        ASSERT_TRUE(CJobTicketArchiveSave(PathOf(name)).WriteJob(job));
    }
    void PutZip(const std::string& name, const std::vector<std::string>& files) {
        ZipWriter zip(PathOf(name));
        // The second argument is the name inside the archive, so the files unpack straight into
        // the chosen folder.
        for (const std::string& file : files) ASSERT_TRUE(zip.AddFile(PathOf(file), file));
        ASSERT_TRUE(zip.Save());
    }
    void PutPackage() {
        JobFileList files;
        files.push_back(File("inner.plt"));
        // This is neither the folder of the package nor the one it is unpacked to, so the test can
        // tell whether opening pointed the file to its new place.
        WriteField(files[0]->record->folder, "/elsewhere");
        PutTicket("inner.pjt", std::move(files));
        PutZip("package.zip", {"inner.plt", "inner.pjt"});
        ASSERT_TRUE(QDir(folder.path()).mkdir("unpacked"));
    }
};

TEST_F(OpeningTest, WhatCantBeOpenedChangesNothing) {
    ShowOpenJob();
    const std::string ticket = Bytes("shown.pjt");
    // One ticket lacks its last 100 bytes, one ends after 200, and count.pjt has its full length
    // with a single byte changed. The reader has to notice each of these before it replaces the
    // shown job.
    Put("cut.pjt", ticket.substr(0, ticket.size() - 100));
    Put("short.pjt", ticket.substr(0, 200));
    Put("empty.pjs", "");
    std::string count = ticket;
    count[288] = 77;
    Put("count.pjt", count);
    for (const char* name : {"other.job", "cut.job", "other.roz", "other.vjt", "other.doc", "bare", "other.pfs"})
        Put(name, "Not a job at all");
    // Not empty in bytes: it holds a blank line and one path, and still must not become a job.
    Put("empty.txt", "\r\n/etc/hosts\r\n");

    const std::string before = State();
    for (const char* name :
         {"missing.pjt", "cut.pjt", "short.pjt", "empty.pjs", "count.pjt", "other.job", "cut.job", "other.roz",
          "other.vjt", "other.doc", "bare", "other.pfs", "empty.txt", "missing.txt", "missing.pfs"}) {
        SCOPED_TRACE(name);
        person.asked.clear();
        EXPECT_FALSE(OpenJobPath(view, PathOf(name)));
        EXPECT_EQ(State(), before);
        EXPECT_EQ(person.asked.size(), 1u) << "the operator is told once";
        // The unsaved value is looked at as well, since loading shown.pjt again would bring back
        // the same names and path but lose it.
        EXPECT_EQ(model.Files()[0]->record->copies, 3);
    }
    EXPECT_EQ(Bytes("shown.pjt"), ticket);
}

TEST_F(OpeningTest, AJobFileThatCameIntoAQueueAloneTakesNoNamesakeUntold) {
    Show(File("A.plt"), File("B.plt"));
    model.SetPath(PathOf("job.pjt"), kJobKindTicket);
    ASSERT_TRUE(SaveJob(view));
    ASSERT_TRUE(QDir(folder.path()).mkdir("Plots"));
    Put("Plots/Plots.dvq", "");
    // The ticket goes into the queue's folder without its drawings; its records still name those
    // in the folder above.
    Put("Plots/job.pjt", Bytes("job.pjt"));
    struct Case {
        const char *first, *second;  // what lies in the queue under the names of the drawings
        std::deque<int> answers;
        const char *told, *job, *shown;
    };
    // The drawings hold their own names as text, so "A.plt" means an equal file and "another" a
    // different one. While B.plt is missing from the queue, No opens the queue's ticket with the
    // drawings it named before. With both there and one different, No keeps the old job and Yes
    // takes the queue's drawings. Equal files are taken without a question.
    for (const Case& c : {Case{"another", nullptr, {kAnswerNo}, "was copied here", "Plots/job.pjt", "A.plt"},
                          {"another", "B.plt", {kAnswerNo}, "and they differ", "job.pjt", "A.plt"},
                          {"another", "B.plt", {kAnswerYes}, "and they differ", "Plots/job.pjt", "Plots/A.plt"},
                          {"A.plt", "B.plt", {}, "", "Plots/job.pjt", "Plots/A.plt"}}) {
        SCOPED_TRACE(std::string(c.told) + ", " + c.job);
        // Each round starts from the job outside the queue, so the path shows whether the opening
        // was refused.
        ASSERT_TRUE(OpenJobPath(view, PathOf("job.pjt")));
        Put("Plots/A.plt", c.first);
        // The case without a B.plt has to come first, because the later rounds leave theirs in the
        // folder.
        if (c.second) Put("Plots/B.plt", c.second);
        person.asked.clear();
        person.answers = c.answers;
        OpenJobPath(view, PathOf("Plots/job.pjt"));
        EXPECT_EQ(person.asked.size(), c.answers.size());
        for (const std::string& text : person.asked) EXPECT_NE(text.find(c.told), text.npos) << text;
        EXPECT_EQ(model.Path(), PathOf(c.job));
        EXPECT_EQ(GetFilePath(*model.Files()[0]->record), PathOf(c.shown));
    }
}

TEST_F(OpeningTest, UnsavedWorkIsAskedAbout) {
    // A job without files, which is why its State begins with an empty list of names.
    PutTicket("next.pjt", {});
    ShowOpenJob();
    const std::string before = State(), ticket = Bytes("shown.pjt");
    person.answers = {kAnswerCancel};
    Run(kCmdFileOpen);
    EXPECT_EQ(State(), before);

    person.answers = {kAnswerYes};  // the job has a file: a copy is offered
    Choose("");
    Run(kCmdFileOpen);
    EXPECT_EQ(State(), before) << "nothing was saved, so nothing is opened";

    // Yes leads to a copy in a listing, after which the job still counts as unsaved. The second
    // reply, Cancel, then stops the opening.
    person.answers = {kAnswerYes, kAnswerCancel};
    Choose("listing", 4);
    Run(kCmdFileOpen);
    EXPECT_EQ(State(), before) << "a listing doesn't hold the copies";

    person.answers = {kAnswerNo};
    Choose("");
    Run(kCmdFileOpen);
    EXPECT_EQ(State(), before) << "No counts only when another job comes";

    // Now No comes together with a chosen job: the change to the copies is dropped and the ticket
    // on disk keeps its bytes.
    person.answers = {kAnswerNo};
    Choose("next.pjt");
    Run(kCmdFileOpen);
    EXPECT_EQ(State(), "|" + PathOf("next.pjt") + "|6|saved|" + PathOf("next.pjt"));
    EXPECT_EQ(Bytes("shown.pjt"), ticket);
}

TEST_F(OpeningTest, PackagesAreUnpacked) {
    struct Case {
        std::deque<int> answers;
        const char* chosenFolder;  // null: it doesn't come to the folder
        bool opened;
    };
    PutPackage();
    ShowOpenJob();
    const std::string before = State();
    // The order of the cases matters. The third one unpacks the files before it aborts, so the
    // later ones find them in the folder and are asked about replacing them first. No is the reply
    // about the unsaved work, Ok the one about unzipping, and of the last replies only Retry ends
    // in an opened job.
    for (const Case& c : {Case{{kAnswerNo, kAnswerCancel}, nullptr, false},
                          {{kAnswerNo, kAnswerOk}, "", false},
                          {{kAnswerNo, kAnswerOk, kAnswerAbort}, "unpacked", false},
                          {{kAnswerNo, kAnswerOk, kAnswerNo}, "unpacked", false},  // the files are there by now
                          {{kAnswerNo, kAnswerOk, kAnswerYes, kAnswerIgnore}, "unpacked", false},
                          {{kAnswerNo, kAnswerOk, kAnswerYes, kAnswerRetry}, "unpacked", true}}) {
        SCOPED_TRACE(c.answers.size());
        person.answers = c.answers;
        Choose("package.zip");
        // The chooser of the package is still there when the folder's is waited for.
        const auto chooseFolder = [](const std::string& folder) {
            // The folder is captured by value, because the inner function runs when the dialog
            // appears and the argument may be gone by then.
            WhenShown<QFileDialog>([folder](QFileDialog& dialog) {
                if (folder.empty()) return dialog.reject();
                dialog.findChild<QLineEdit*>("fileNameEdit")->setText(QString::fromStdString(folder));
                // QFileDialog keeps accept protected, so it is called by name through the meta
                // object.
                QMetaObject::invokeMethod(&dialog, "accept");
            });
        };
        person.onQuestion = [&](const std::string& text) {
            if (c.chosenFolder && text.find("unzip the contents") != text.npos)
                chooseFolder(*c.chosenFolder ? PathOf(c.chosenFolder) : "");
            // Files that are to stay need another folder.
            if (text.find("replace them") != text.npos && c.answers.back() == kAnswerNo) chooseFolder("");
        };
        Run(kCmdFileOpen);
        // A round that fails must leave the unsaved job as it was, or the next one would start
        // with other questions.
        if (!c.opened) { EXPECT_EQ(State(), before); }
    }
    EXPECT_EQ(Names(), "inner.plt");
    EXPECT_EQ(model.Path(), PathOf("unpacked/inner.pjt"));
    EXPECT_EQ(ReadField(model.Files()[0]->record->folder), PathOf("unpacked"));
}

TEST_F(OpeningTest, ListsOfTheFileManagerAndSentJobsHaveNoFileOfTheirOwn) {
    // Called for the drawing that it writes to disk; the returned node isn't needed.
    File("A.plt");
    Put("letter.xyz", "Dear all");
    // A listing of this name doesn't become the job's own file: the path stays empty and the job
    // will be saved as a ticket. The letter is told as a kind that can't be used, but keeps its
    // row.
    Put("dv_shell_list.txt", PathOf("A.plt") + "\r\n" + PathOf("letter.xyz") + "\r\n");
    ASSERT_TRUE(OpenJobPath(view, PathOf("dv_shell_list.txt")));
    EXPECT_EQ(Names(), "A.plt letter.xyz");
    ASSERT_EQ(person.asked.size(), 1u);
    EXPECT_NE(person.asked[0].find("letter.xyz: this kind"), std::string::npos);
    EXPECT_EQ(model.Path(), "");
    EXPECT_EQ(model.SaveKind(), kJobKindTicket);

    model.Insert(File("B.plt"));
    // Without a path the copy goes to the place of the last sent job. It doesn't count as saving,
    // so the job keeps its unsaved mark.
    EXPECT_EQ(SaveTemporaryCopy(view), LastSentJobPath());
    EXPECT_EQ(model.Path(), "");
    EXPECT_TRUE(model.IsModified());
    ASSERT_TRUE(OpenJobPath(view, LastSentJobPath()));
    EXPECT_EQ(Names(), "A.plt letter.xyz B.plt");
    EXPECT_EQ(model.Path(), "") << "the next job that is sent takes that place";
}

TEST_F(OpeningTest, FilesOfAnOrderThatNothingReadsAreTold) {
    File("A.plt");
    Put("plan.dxf", "0\nSECTION\n");
    Put("order.pfs", "[FILE.1]\r\nFileName=A.plt\r\n[FILE.2]\r\nFileName=plan.dxf\r\n");
    ASSERT_TRUE(OpenJobPath(view, PathOf("order.pfs")));
    // The drawing that can't be read keeps its row but is switched off.
    EXPECT_EQ(std::pair(model.Files()[0]->record->enabled, model.Files()[1]->record->enabled), std::pair(1, 0));
    ASSERT_EQ(person.asked.size(), 1u);
    EXPECT_NE(person.asked[0].find("plan.dxf: "), std::string::npos);
}

TEST_F(OpeningTest, MergedJobsBringTheirOverlaysAndColours) {
    JobFileList files;
    files.push_back(File("C.plt", {"D.plt"}));
    // The colours are filed under the drawing's id, which has to be read before the node is moved
    // into the ticket.
    Put("other.clrset", "[" + ReadField(files[0]->record->fileId) + "]\r\nQuality=5\r\n");
    // With no folder in the record, merging has to fill in the folder of the merged ticket.
    WriteField(files[0]->record->folder, "");
    PutTicket("other.pjs", std::move(files));
    Put("bad.pjt", "?");
    Show(File("A.plt"));

    Choose("bad.pjt");
    Run(kCmdMergeJobs);
    EXPECT_EQ(Names(), "A.plt");
    EXPECT_FALSE(model.IsModified());
    Choose("other.pjs");
    Run(kCmdMergeJobs);
    EXPECT_EQ(Names(), "A.plt C.plt");
    EXPECT_TRUE(model.IsModified());
    EXPECT_EQ(ReadField(model.Files()[1]->record->folder), Folder());
    EXPECT_EQ(model.Files()[1]->overlays.size(), 1u);
    // The id is taken from the merged row, so the colours must be found under whatever id the file
    // has after merging.
    EXPECT_EQ(ReadIniInt(ColorSetOfJob(model.Settings(), model.Path()), ReadField(model.Files()[1]->record->fileId),
                         "Quality", 0),
              5);
}
