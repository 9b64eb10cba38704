/*
 * Checks how jobs are written in their several file kinds, and that a save which fails or is
 * refused leaves both the file and the shown job as they were. The tests show a job, give it a
 * path and a kind, line up the operator's replies, save, and then compare State(), the bytes on
 * disk or the job after it is opened again. SmallDisk makes writing fail for as long as it lives.
 * Besides the ticket itself, the tests follow what belongs to it: drawings in folders below it,
 * recipients, colours and its place in a work order.
 */
#include <sys/resource.h>

#include <chrono>
#include <csignal>
#include <filesystem>
#include <thread>

#include "jobs/text_listing.h"
#include "platform/paths.h"
#include "records/job_values.h"
#include "windows/controls/command_ids.h"
#include "windows/controls/tests/test_frame.h"
#include "windows/editor/job_formats.h"
#include "windows/editor/tests/job_file_fixture.h"

using namespace std::chrono_literals;

namespace {

/// As long as it lives the disk takes no file above this size.
class SmallDisk {
public:
    // Going above the limit raises SIGXFSZ, which ends the process by default; ignored, it lets
    // the write fail with an error that the code can handle. The limit holds for the whole
    // process. Only the soft limit is lowered, because an unprivileged process can't raise the
    // hard one again.
    explicit SmallDisk(rlim_t bytes) {
        signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &m_before);
        const rlimit small{bytes, m_before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
    }
    // Runs also when an ASSERT leaves the block early, so later tests can write again.
    ~SmallDisk() { setrlimit(RLIMIT_FSIZE, &m_before); }

private:
    rlimit m_before;
};

}  // namespace

class SavingTest : public JobFileTest {
protected:
    /// Settings that most kinds keep.
    void ShowJob() {
        // The job has something for each kind to keep or lose: an overlay, a disabled file,
        // settings of the job and settings of a single file.
        Show(File("A.plt", {"over.plt"}), File("B.plt"), File("off.plt"));
        model.Settings().copies = 4;
        model.Settings().collate = 1;
        // Sets the paper of overlays too, so it has to come before the first file gets a size of
        // its own.
        model.Change(model.AllRows(), [](_tagJobFileInfo& file) { WriteField(file.paperSize, "30.00x42.00"); });
        model.Change({model.FileAt(0)}, [](_tagJobFileInfo& file) {
            file.copies = 3;
            file.rotation = 90;
            SplitZoomPercent(62.5f, file.zoom, file.zoomFraction);
            WriteField(file.paperSize, "36.00x24.00");
            file.media = kJobMediaFilm;
            file.placement = 2;
        });
        model.Change({model.FileAt(2)}, [](_tagJobFileInfo& file) { file.enabled = 0; });
    }
    std::vector<std::string> FilesInFolder() const {
        std::vector<std::string> names;
        // Hidden files are listed as well, so that a leftover temporary file shows.
        for (const QString& name : QDir(folder.path()).entryList(QDir::Files | QDir::Hidden))
            names.push_back(name.toStdString());
        return names;
    }
};

TEST_F(SavingTest, EveryKindComesBack) {
    // The two flags say what the kind can hold: the settings of the files, and the overlays. A
    // listing has neither and leaves out the disabled off.plt, hence its shorter names.
    struct Case {
        int kind;
        const char* file;
        bool settings, overlays;
        const char* names;
    };
    constexpr const char* kAll = "A.plt B.plt off.plt";
    for (const Case& c : {Case{kJobKindTicket, "job.pjt", true, true, kAll},
                          {kJobKindTicket, "JOB2.PJT", true, true, kAll},
                          {kJobKindSet, "job.pjs", true, true, kAll},
                          {kJobKindKestrin425, "new.job", true, true, kAll},
                          {kJobKindKestrin421, "old.job", true, true, kAll},
                          {kJobKindListing, "job.txt", false, false, "A.plt B.plt"}}) {
        SCOPED_TRACE(c.file);
        ShowJob();
        // The kind is given apart from the path because new.job and old.job share an extension;
        // opening has to find out from the content which of the two it is.
        model.SetPath(PathOf(c.file), c.kind);
        // Version 4.21 has no sets, a listing nothing but names.
        if (c.kind == kJobKindKestrin421 || c.kind == kJobKindListing) person.answers = {kAnswerNo};
        ASSERT_TRUE(SaveJob(view));
        EXPECT_FALSE(model.IsModified());
        // The second round opens what the first one saved, so a value that is lost between reading
        // and writing shows there.
        for (int round = 0; round < 2; ++round) {  // what was opened is saved the same way
            ASSERT_TRUE(OpenJobPath(view, PathOf(c.file)));
            EXPECT_EQ(model.SaveKind(), c.kind);
            EXPECT_EQ(model.Path(), PathOf(c.file));
            EXPECT_EQ(Names(), c.names);
            EXPECT_EQ(model.Files()[0]->overlays.size(), c.overlays ? 1u : 0u);
            if (c.settings) {
                const _tagJobFileInfo& file = *model.Files()[0]->record;
                EXPECT_EQ(file.copies, 3);
                EXPECT_EQ(file.rotation, 90);
                // 62.5 has an exact float value, so splitting it into two fields and joining them
                // again can be compared without a tolerance.
                EXPECT_EQ(GetZoomPercent(file.zoom, file.zoomFraction), 62.5f);
                EXPECT_EQ(file.media, kJobMediaFilm);
                EXPECT_EQ(file.placement, 2);
                EXPECT_EQ(model.Files()[2]->record->enabled, 0);
            }
            ASSERT_TRUE(SaveJob(view));
        }
    }
}

TEST_F(SavingTest, WhatLiesBelowTheTicketGoesWithIt) {
    const auto put = [this](const std::string& name, const std::string& text) {
        QDir().mkpath(QString::fromStdString(GetFilePart(PathOf(name), FilePart::Folder)));
        std::ofstream(PathOf(name)) << text;
    };
    // Both files of a row point into the given subfolder, while the pen set lies beside the
    // ticket. That covers paths one level below the ticket as well as in its own folder.
    const auto row = [this](const std::string& sub) {
        auto file = File("plan.plt", {"north.plt"});
        for (_tagJobFileInfo* record : {file->record.get(), file->overlays[0]->record.get()})
            WriteField(record->folder, PathOf("old/" + sub));
        WriteField(file->record->penSet, PathOf("old/fine.ppn"));
        return file;
    };
    // EG and OG hold drawings of the same names with different text, so a search by name alone
    // could pick the wrong one.
    for (const char* level : {"old/EG", "old/OG"})
        for (const char* name : {"/plan.plt", "/north.plt"}) put(std::string(level) + name, level);
    put("old/fine.ppn", "");
    put("outside.plt", "");
    Show(row("EG"), row("OG"), File("outside.plt"));
    model.SetPath(PathOf("old/job.pjt"), kJobKindTicket);
    ASSERT_TRUE(SaveJob(view));
    // This copy goes to a folder that has no EG or OG in it, so its paths must go on pointing to
    // old.
    ASSERT_TRUE(QFile::copy(folder.filePath("old/job.pjt"), folder.filePath("alone.pjt")));
    std::filesystem::copy(PathOf("old"), PathOf("new"), std::filesystem::copy_options::recursive);
    // The missing overlay is still expected under new, although old/OG/north.plt exists: one gap
    // must not send a row back to the old folder.
    ASSERT_TRUE(QFile::remove(folder.filePath("new/OG/north.plt")));

    struct Case {
        const char *ticket, *folder;
    };
    // The old folder is still there when the copied ticket is opened, so paths left unchanged
    // would work but lead to the wrong drawings.
    for (const Case& c : {Case{"old/job.pjt", "old"}, {"new/job.pjt", "new"}, {"alone.pjt", "old"}}) {
        SCOPED_TRACE(c.ticket);
        ASSERT_TRUE(OpenJobPath(view, PathOf(c.ticket)));
        const std::string where = PathOf(c.folder);
        for (const int i : {0, 1}) {
            const CJobFileDef& file = *model.Files()[i];
            EXPECT_EQ(GetFilePath(*file.record), where + (i ? "/OG/plan.plt" : "/EG/plan.plt"));
            EXPECT_EQ(GetFilePath(*file.overlays[0]->record), where + (i ? "/OG/north.plt" : "/EG/north.plt"));
            EXPECT_EQ(ReadField(file.record->penSet), where + "/fine.ppn");
        }
        // A drawing that doesn't lie below the ticket keeps its path wherever the ticket goes.
        EXPECT_EQ(GetFilePath(*model.Files()[2]->record), PathOf("outside.plt"));
    }
}

TEST_F(SavingTest, SettingsThatTheFileCantHoldAreNotLost) {
    Show(File("A.plt"));
    ASSERT_TRUE(WriteTextListing(PathOf("list.txt"), model.Files()));
    ASSERT_TRUE(OpenJobPath(view, PathOf("list.txt")));
    // A second row for the same drawing makes the job modified without adding anything that a
    // listing can't hold.
    model.Insert(std::make_unique<CJobFileDef>(*model.Files()[0]));
    EXPECT_TRUE(SaveJob(view)) << "nothing but the files: no question";

    const auto change = [this](int16_t copies) {
        model.Change({model.FileAt(1)}, [copies](_tagJobFileInfo& file) { file.copies = copies; });
    };
    change(5);
    // Cancel saves nothing and keeps the mark. No, further down, writes the listing without the
    // copies and counts as saved.
    person.answers = {kAnswerCancel};
    EXPECT_FALSE(SaveJob(view));
    EXPECT_TRUE(model.IsModified());
    person.answers = {kAnswerNo};
    EXPECT_TRUE(SaveJob(view));
    EXPECT_FALSE(model.IsModified());
    EXPECT_EQ(model.Path(), PathOf("list.txt"));
    EXPECT_TRUE(SaveJob(view)) << "nothing new since the answer";

    change(6);
    // The first Yes is for saving, the second for taking a ticket in place of the listing, which
    // turns list.txt into list.pjt.
    person.answers = {kAnswerYes, kAnswerYes};  // when the window closes
    EXPECT_TRUE(view.SaveModified());
    EXPECT_EQ(model.Path(), PathOf("list.pjt"));
    ASSERT_TRUE(OpenJobPath(view, PathOf("list.pjt")));
    EXPECT_EQ(model.Files()[1]->record->copies, 6);
}

TEST_F(SavingTest, ChangesOfAnotherProgramAreNotOverwrittenUnasked) {
    ShowJob();
    model.SetPath(PathOf("job.pjt"), kJobKindTicket);
    ASSERT_TRUE(SaveJob(view));
    // A second view on the same ticket plays the other program; removing a file there makes sure
    // that the bytes differ.
    CPlotListView other(frame);
    ASSERT_TRUE(OpenJobPath(other, PathOf("job.pjt")));
    other.Model().Remove({other.Model().FileAt(0)});
    ASSERT_TRUE(SaveJob(other));
    const std::string theirs = Bytes("job.pjt");

    model.Change({model.FileAt(0)}, [](_tagJobFileInfo& file) { file.copies = 9; });
    const std::string before = State();
    // No must leave both sides alone: the other one's file and the unsaved change in this view.
    person.answers = {kAnswerNo};
    EXPECT_FALSE(SaveJob(view));
    EXPECT_EQ(State(), before);
    EXPECT_EQ(Bytes("job.pjt"), theirs);
    // Once the operator agrees to overwrite, the file counts as known again, so the save after
    // that needs no reply.
    person.answers = {kAnswerYes};
    EXPECT_TRUE(SaveJob(view));
    EXPECT_NE(Bytes("job.pjt"), theirs);
    EXPECT_TRUE(SaveJob(view)) << "it is this job's file again";
}

TEST_F(SavingTest, AFullDiskLeavesFileAndJob) {
    for (const int kind :
         {kJobKindTicket, kJobKindSet, kJobKindKestrin425, kJobKindKestrin421, kJobKindListing, kJobKindPfs}) {
        SCOPED_TRACE(kind);
        Show(File("A.plt"), File("B.plt"));
        // The extension has to suit the kind, and the file is read back from the same path after
        // the failed save.
        const std::string path = JobFilePathForKind(PathOf("job.pjt"), kind);
        model.SetPath(path, kind);
        ASSERT_TRUE(SaveJob(view));
        const std::string stored = ReadWholeFile(path).Value();
        // Makes the job modified and writes C.plt; both have to happen before the folder is listed
        // and the limit is set.
        model.Insert(File("C.plt"));
        const std::string before = State();
        const auto files = FilesInFolder();
        {
            // Sixteen bytes are too few for any of these jobs. Reading isn't limited, and the
            // block ends before the comparisons.
            const SmallDisk disk(16);
            EXPECT_FALSE(SaveJob(view));
            person.answers = {kAnswerYes};
            EXPECT_FALSE(view.SaveModified()) << "the window stays";
            EXPECT_EQ(SaveTemporaryCopy(view, PathOf("copy.pjt")), "");
        }
        EXPECT_EQ(State(), before);
        // Equal bytes mean that the old file wasn't cut or half overwritten by the failed save.
        EXPECT_EQ(ReadWholeFile(path).Value(), stored);
        EXPECT_EQ(FilesInFolder(), files);
    }
}

TEST_F(SavingTest, NewJobsGetANameAndKind) {
    struct Case {
        const char* typed;
        int filter, kind;
        const char* file;
    };
    // An extension that was typed stays as it is, also in capitals. Otherwise the one of the
    // filter is added, and the ".2" of rev.2 doesn't count as an extension, so it becomes
    // rev.2.pjt.
    for (const Case& c : {Case{"plan", 0, kJobKindTicket, "plan.pjt"}, {"rev.2", 0, kJobKindTicket, "rev.2.pjt"},
                          {"Set.PJS", 1, kJobKindSet, "Set.PJS"}, {"k25", 2, kJobKindKestrin425, "k25.job"},
                          {"k21", 3, kJobKindKestrin421, "k21.job"}, {"list.TXT", 4, kJobKindListing, "list.TXT"}}) {
        SCOPED_TRACE(c.typed);
        Show(File("A.plt"));
        model.SetPath({}, kJobKindTicket);
        Choose(c.typed, c.filter);
        Run(kCmdSaveJob);
        EXPECT_EQ(model.Path(), PathOf(c.file));
        EXPECT_EQ(model.SaveKind(), c.kind);
        EXPECT_TRUE(FileExists(PathOf(c.file)));
        // The first save names the job after its file, rev.2 for rev.2.pjt. A later save to the
        // same file must leave a name that was entered since.
        EXPECT_EQ(ReadField(model.Settings().jobName), GetFilePart(c.file, FilePart::BareName));
        WriteField(model.Settings().jobName, "Harbour");
        Run(kCmdSaveJob);
        EXPECT_EQ(ReadField(model.Settings().jobName), "Harbour") << "it has this file already";
    }
    // The name with its extension is another file than the one that was typed.
    Put("taken.pjt", "precious");
    Show(File("A.plt"));
    model.SetPath({}, kJobKindTicket);
    const std::string before = State();
    person.answers = {kAnswerNo};
    // The empty choice is set when the question appears, so it dismisses the chooser that comes
    // after the No.
    person.onQuestion = [this](const std::string&) { Choose(""); };
    Choose("taken", 0);
    Run(kCmdSaveJob);
    EXPECT_EQ(State(), before);
    EXPECT_EQ(Bytes("taken.pjt"), "precious");
}

TEST_F(SavingTest, TheJobGoesOnUnderItsNewNameUnlessTheFileLacksSettings) {
    ShowJob();
    std::this_thread::sleep_for(20ms);  // a drawing as new as its ticket counts as changed
    model.SetPath(PathOf("own.pjt"), kJobKindTicket);
    ASSERT_TRUE(SaveJob(view));
    const std::string stored = Bytes("own.pjt");
    model.Change({model.FileAt(1)}, [](_tagJobFileInfo& file) { file.copies = 9; });

    const std::string before = State();
    Choose("");
    EXPECT_FALSE(SaveJobAs(view));
    EXPECT_EQ(State(), before);
    Choose("list", 4);
    EXPECT_TRUE(SaveJobAs(view));
    EXPECT_EQ(State(), before) << "a listing doesn't hold the copies";
    // The disabled off.plt and the overlay are left out, and the drawings are written with their
    // full paths.
    EXPECT_EQ(Bytes("list.txt"), PathOf("A.plt") + "\r\n" + PathOf("B.plt") + "\r\n");
    EXPECT_NE(person.asked.back().find("list.txt can't hold all settings"), std::string::npos);
    // A ticket holds everything, so the job moves on to copy.pjt and counts as saved.
    Choose("copy", 0);
    EXPECT_TRUE(SaveJobAs(view));
    EXPECT_EQ(State(), Names() + "|" + PathOf("copy.pjt") + "|6|saved|" + PathOf("copy.pjt"));
    // Changed and saved after the move, to show that the save goes to copy.pjt and own.pjt keeps
    // its bytes.
    model.Change({model.FileAt(0)}, [](_tagJobFileInfo& file) { file.copies = 7; });
    ASSERT_TRUE(SaveJob(view));
    EXPECT_EQ(Bytes("own.pjt"), stored);
    // What the operator types chooses the kind, also where a listing is proposed.
    view.SetDocumentTitle(PathOf("list.txt"));
    // Filter 4 stands for a listing, as in the cases above, but the typed extension wins; the
    // copies that are read back prove that a ticket was written.
    Choose("typed.pjt", 4);
    EXPECT_TRUE(SaveJobAs(view));
    ASSERT_TRUE(OpenJobPath(view, PathOf("typed.pjt")));
    EXPECT_EQ(model.Files()[1]->record->copies, 9);
    ASSERT_TRUE(OpenJobPath(view, PathOf("own.pjt")));
    // The ".5" is part of the name, so .pjt is added after it.
    Choose("Level 1.5", 0);
    EXPECT_TRUE(SaveJobAs(view));
    EXPECT_TRUE(FileExists(PathOf("Level 1.5.pjt")));
    EXPECT_EQ(Bytes("own.pjt"), stored);
    ASSERT_TRUE(OpenJobPath(view, PathOf("own.pjt")));
    ASSERT_TRUE(SaveJob(view));
    EXPECT_EQ(Bytes("own.pjt"), stored) << "saved as it was opened";

    // A file that can't hold the settings, and none at all, give way to the first ticket.
    for (const std::string& path : {PathOf("list.txt"), std::string()}) {
        model.SetPath(path, path.empty() ? kJobKindTicket : kJobKindListing);
        Choose("list2", 4);
        EXPECT_TRUE(SaveJobAs(view));
        EXPECT_EQ(model.Path(), path);
        // Removed so that the second round meets no existing file and needs no reply about it.
        QFile::remove(folder.filePath("first.pjt"));
        Choose("first", 0);
        EXPECT_TRUE(SaveJobAs(view));
        EXPECT_EQ(model.Path(), PathOf("first.pjt"));
        QFile::remove(folder.filePath("list2.txt"));
    }
}

TEST_F(SavingTest, RecipientsStayWithTheJob) {
    ShowJob();
    model.SetPath(PathOf("own.pjt"), kJobKindTicket);
    ASSERT_TRUE(SaveJob(view));
    // The recipients lie in a .pje file of the ticket's name, and saving under a new name has to
    // bring them along.
    Put("own.pje", "recipients");
    Choose("copy", 0);
    ASSERT_TRUE(SaveJobAs(view));
    EXPECT_EQ(Bytes("copy.pje"), "recipients");

    // A ticket that was renamed still names its old companion.
    ASSERT_TRUE(QFile::rename(folder.filePath("own.pjt"), folder.filePath("renamed.pjt")));
    ASSERT_TRUE(OpenJobPath(view, PathOf("renamed.pjt")));
    ASSERT_TRUE(SaveJob(view));
    EXPECT_EQ(Bytes("renamed.pje"), "recipients");
    // Once the ticket has a companion of its own name, saving must not put the old one over it.
    Put("renamed.pje", "more recipients");
    ASSERT_TRUE(SaveJob(view));
    EXPECT_EQ(Bytes("renamed.pje"), "more recipients");

    Show(File("other.plt"));  // a new job in place of the copy
    model.SetPath({}, kJobKindTicket);
    EXPECT_EQ(SaveTemporaryCopy(view, PathOf("copy.pjt")), PathOf("copy.pjt"));
    EXPECT_FALSE(FileExists(PathOf("copy.pje"))) << "it would go to the recipients of the old one";
}

TEST_F(SavingTest, RecipientsOfASetOfTheSameNameStay) {
    ShowJob();
    model.SetPath({}, kJobKindTicket);
    // plan.pjs and plan.pjt would share plan.pje, so saving the new ticket has to ask first even
    // though plan.pjt doesn't exist yet. After No neither file is written.
    Put("plan.pjs", "another job");
    Put("plan.pje", "its recipients");
    Choose("plan", 0);
    person.answers = {kAnswerNo};
    EXPECT_FALSE(SaveJob(view));
    EXPECT_EQ(Bytes("plan.pje"), "its recipients");
    EXPECT_FALSE(FileExists(PathOf("plan.pjt")));

    // And its colours.
    std::filesystem::remove(PathOf("plan.pje"));
    Put("plan.clrset", "its colours");
    Put("mine.clrset", "of this job");
    WriteField(model.Settings().colorSet, PathOf("mine.clrset"));
    Choose("plan", 0);
    person.answers = {kAnswerNo};
    EXPECT_FALSE(SaveJob(view));
    EXPECT_EQ(Bytes("plan.clrset"), "its colours");
}

TEST_F(SavingTest, SetsGoToTheWorkOrder) {
    // Makes a new set for each call, because SaveJobAsSet takes over its ownership. The slash in
    // the name can't be part of a file name.
    const auto set = [] {
        auto made = std::make_unique<_tagMOSectionInfo>();
        made->Name = "Level 1/2";
        return made;
    };
    ShowJob();
    model.SetPath(PathOf("own.pjt"), kJobKindTicket);
    const std::string before = State();
    // First the frame refuses the set, then it would take it but the disk is full. Either way the
    // job must stay shown and unsaved.
    frame.takesSets = false;
    EXPECT_FALSE(SaveJobAsSet(view, set()));
    EXPECT_EQ(State(), before);
    {
        const SmallDisk disk(16);
        frame.takesSets = true;
        EXPECT_FALSE(SaveJobAsSet(view, set()));
    }
    EXPECT_EQ(State(), before);

    ASSERT_TRUE(SaveJobAsSet(view, set()));
    // A set that was taken leaves the view with an empty new job that has no path.
    EXPECT_EQ(State(), "||6|saved|Job 7");
    Show(File("other.plt"));
    // The same set name comes a second time and has to get a path of its own.
    ASSERT_TRUE(SaveJobAsSet(view, set()));
    ASSERT_EQ(frame.sets.size(), 2u);
    EXPECT_NE(frame.sets[0]->JobPath, frame.sets[1]->JobPath) << "the first set keeps its job";
    ASSERT_TRUE(OpenJobPath(view, frame.sets[0]->JobPath));
    EXPECT_EQ(Names(), "A.plt B.plt off.plt");
    EXPECT_EQ(frame.recent, std::vector{frame.sets[0]->JobPath});
    model.Settings().copies = 7;
    // The settings were changed through a reference, which the model doesn't notice, so the mark
    // is set by hand.
    model.SetModified(true);
    view.Run({.id = kCmdSaveSet});
    EXPECT_FALSE(model.IsModified());
    EXPECT_EQ(frame.sets.size(), 2u) << "it has its place in the order";
    ASSERT_TRUE(OpenJobPath(view, frame.sets[0]->JobPath));
    EXPECT_EQ(model.Settings().copies, 7);
    // The paths were chosen by the code under test, so the jobs are removed one by one here.
    for (const auto& each : frame.sets) std::remove(each->JobPath.c_str());
}
