/*
 * Drives the job groups pane as a user does, through its toolbar, tree and file chooser, and
 * checks what the tree shows, what was asked and what lies on disk. Answers are queued in `person`
 * before the command that asks for them. A separate CGroupManager writes group files directly and
 * so plays another program at the same file. The last tests pin the byte layout and what happens
 * when it is damaged.
 */
#include "windows/editor/job_groups_pane.h"

#include <gmock/gmock.h>

#include <QFileDialog>
#include <QLineEdit>
#include <QTemporaryDir>
#include <QToolBar>
#include <QTreeWidget>
#include <fstream>

#include "platform/files.h"
#include "platform/paths.h"
#include "windows/controls/tests/dialog_driver.h"
#include "windows/controls/tests/test_frame.h"
#include "windows/editor/group_file.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

struct JobGroups : testing::Test {
    struct Frame : TestFrame {
        IDocumentView* OpenFilesInNewJob(const std::string& path) override {
            opened.push_back(path);
            return nullptr;
        }
        std::vector<std::string> opened;
    };
    /// Gives the next answer to each question, the default one when there is none left.
    struct Person : AnsweringOperator {
        int ShowMessageBox(const std::string& text, const std::string& caption, unsigned style, int time, int answer,
                           bool* by) override {
            // The base is called even when an answer is queued: nothing here fills `asked`, which
            // the tests read afterwards.
            const int usual = AnsweringOperator::ShowMessageBox(text, caption, style, time, answer, by);
            if (answers.empty()) return usual;
            const int next = answers.front();
            answers.erase(answers.begin());
            return next;
        }
        std::vector<int> answers;
    };

    JobGroups() { BringUp(pane); }
    std::string Path(const char* name) const { return folder.filePath(name).toStdString(); }
    std::string Job(const char* name) const {
        std::ofstream(Path(name)) << "job";
        return Path(name);
    }
    void Run(const QString& command, const std::string& file = {}) {
        // Set up before the trigger, since a chooser can hold the trigger until it is closed.
        if (!file.empty())
            WhenShown<QFileDialog>([file](QFileDialog& dialog) {
                dialog.findChild<QLineEdit*>()->setText(QString::fromStdString(file));
                Press(Qt::Key_Return);
            });
        for (QAction* action : pane.findChild<QToolBar*>()->actions())
            if (action->text() == command) return action->trigger();
        ADD_FAILURE() << "no command " << command.toStdString();
    }
    /// "Group/Section: a.pjt b.pjt"
    std::string Shown() const {
        const QTreeWidgetItem* root = pane.findChild<QTreeWidget*>()->topLevelItem(0);
        std::string text = root->text(0).toStdString();
        for (int i = 0; i < root->childCount(); ++i) {
            text += "/" + root->child(i)->text(0).toStdString() + ":";
            for (int j = 0; j < root->child(i)->childCount(); ++j)
                text += " " + GetFilePart(root->child(i)->child(j)->text(0).toStdString(), FilePart::Name);
        }
        return text;
    }

    // The order counts: members end in reverse, so the pane goes before the frame it refers to,
    // and the folder goes last.
    const QTemporaryDir folder;
    Person person;
    Frame frame;
    CJobGroupsPane pane{frame};
};

TEST_F(JobGroups, AGroupIsGatheredSavedAndOpenedAgain) {
    Run("Add", Job("a.pjt"));
    Run("Add", Job("b.job"));
    // Differs from a.pjt in case only and is refused as a duplicate.
    Run("Add", Job("A.PJT"));
    EXPECT_THAT(person.asked, ElementsAre("Job already exist in the group"));
    EXPECT_EQ(Shown(), "Default/Jobs: a.pjt b.job");
    // Only the last extension is replaced: Harbour.txt.txt is stored as Harbour.txt.grp, and the
    // group is then called Harbour.txt.
    Run("Save", Path("Harbour.txt.txt"));
    EXPECT_EQ(Shown(), "Harbour.txt/Jobs: a.pjt b.job");
    EXPECT_TRUE(FileExists(Path("Harbour.txt.grp")));

    Run("Delete");
    EXPECT_EQ(Shown(), "Harbour.txt/Jobs: a.pjt b.job") << "nothing is selected";
    auto& tree = *pane.findChild<QTreeWidget*>();
    BringUp(pane);
    tree.setFocus();
    tree.setCurrentItem(tree.topLevelItem(0)->child(0)->child(1));
    Press(Qt::Key_Return);
    EXPECT_THAT(frame.opened, ElementsAre(Path("b.job")));
    Press(Qt::Key_Delete);

    // SaveModified uses up the Cancel and returns false; Load uses up the Yes. Load then reads the
    // very file that was just saved, so b.job is gone from the disk too.
    person.answers = {kAnswerCancel, kAnswerYes};
    EXPECT_FALSE(pane.SaveModified());
    Run("Load", Path("Harbour.txt.grp"));  // saves it before, when asked
    EXPECT_EQ(Shown(), "Harbour.txt/Jobs: a.pjt");
    EXPECT_TRUE(pane.SaveModified());
}

TEST_F(JobGroups, AJobThatAColleagueAddedStays) {
    CGroupManager group;
    group.sections = {{"Jobs", {Job("a.pjt")}}};
    ASSERT_TRUE(group.WriteFile(Path("g.grp")));
    Run("Load", Path("g.grp"));
    Run("Add", Job("mine.pjt"));
    group.sections[0].jobs.push_back(Job("hers.pjt"));
    ASSERT_TRUE(group.WriteFile(Path("g.grp")));
    person.answers = {kAnswerNo};
    Run("Save");
    ASSERT_EQ(person.asked.size(), 1u);
    EXPECT_THAT(person.asked[0], HasSubstr("was changed by another program"));
    ASSERT_TRUE(group.ReadFile(Path("g.grp")));
    EXPECT_EQ(group.sections[0].jobs.size(), 2u);
    EXPECT_EQ(Shown(), "g/Jobs: a.pjt mine.pjt");
    person.answers = {kAnswerNo};  // my change is given up
    Run("Load", Path("g.grp"));
    Run("Add", Job("mine.pjt"));
    Run("Save");
    // hers.pjt can only come from the file, which shows that the refused save left it as it was.
    EXPECT_EQ(Shown(), "g/Jobs: a.pjt hers.pjt mine.pjt");
    // One question for each No: the second Save asks nothing, as the file is unchanged since it
    // was loaded.
    EXPECT_EQ(person.asked.size(), 2u);
}

TEST_F(JobGroups, JobsOutOfReachLeaveTheGroupOnlyWhenTold) {
    CGroupManager group;
    group.sections = {{"Jobs", {Job("a.pjt"), Path("away.pjt")}}, {"Others", {"X:\\plots\\c.pjt"}}};
    ASSERT_TRUE(group.WriteFile(Path("g.grp")));
    Run("Load", Path("g.grp"));
    // Yes comes last because it takes both jobs out. The count of 2 in each round shows that
    // Cancel and No left them in. The emptied section stays.
    for (const auto& [answer, shown] : {std::pair{kAnswerCancel, "g/Jobs: a.pjt away.pjt/Others: c.pjt"},
                                        {kAnswerNo, "g/Jobs: a.pjt away.pjt/Others: c.pjt"},
                                        {kAnswerYes, "g/Jobs: a.pjt/Others:"}}) {
        person.answers = {answer};
        Run("Save");
        EXPECT_THAT(person.asked.back(), HasSubstr("2 of the group's jobs can't be found"));
        EXPECT_EQ(Shown(), shown);
    }
}

TEST_F(JobGroups, OtherStationsReadTheFile) {
    CGroupManager group;
    group.sections = {{"Jobs", {"plans\\a.pjt"}}};
    ASSERT_TRUE(group.WriteFile(Path("g.grp")));
    const std::string bytes = ReadWholeFile(Path("g.grp")).Value();
    // 16 bytes come before the section of 80 and the job of 428. The job starts at 16 + 80 = 96,
    // and its last 36 bytes at 96 + 392.
    ASSERT_EQ(bytes.size(), 16u + 80 + 428);
    EXPECT_EQ(bytes.substr(0, 8), std::string("\1\0\0\0\x50\0\0\0", 8));
    EXPECT_STREQ(bytes.c_str() + 16, "Jobs");
    EXPECT_EQ(bytes.substr(16 + 64, 8), std::string("\0\0\0\0\1\0\0\0", 8));
    EXPECT_STREQ(bytes.c_str() + 96, "a.pjt");
    EXPECT_STREQ(bytes.c_str() + 96 + 128, "plans\\a.pjt");
    EXPECT_EQ(bytes.substr(96 + 392), std::string(36, '\0'));
}

TEST_F(JobGroups, DamagedFilesAreTold) {
    CGroupManager group;
    group.sections = {{"Jobs", {"/a.pjt", "/b.pjt"}}};
    ASSERT_TRUE(group.WriteFile(Path("good.grp")));
    const std::string good = ReadWholeFile(Path("good.grp")).Value();
    const auto reads = [&](const std::string& bytes) {
        std::ofstream(Path("bad.grp"), std::ios::binary) << bytes;
        return bool(CGroupManager().ReadFile(Path("bad.grp")));
    };
    EXPECT_TRUE(reads(good));
    for (size_t length = 0; length < good.size(); length += 7) EXPECT_FALSE(reads(good.substr(0, length))) << length;
    for (size_t i = 0; i < good.size(); i += 3) {
        std::string bad = good;
        bad[i] = static_cast<char>(bad[i] ^ 0xFF);
        // Only a change in these ranges must make reading fail. The second job starts at 96 + 428
        // = 524. Steps of 3 hit each four-byte range at least once, such as byte 489 in 488 to
        // 491.
        const bool isCounted = i < 4 || (i >= 16 + 64 && i < 16 + 72) || (i >= 96 + 392 && i < 96 + 396) ||
                               (i >= 524 + 392 && i < 524 + 396);
        EXPECT_EQ(reads(bad), !isCounted) << i;
    }
    // The loop's last round left bad.grp with byte 951 inverted, the final one of 16 + 80 + 2 *
    // 428 = 952.
    Run("Load", Path("bad.grp"));  // its last bytes are reserved
    EXPECT_EQ(Shown(), "bad/Jobs: a.pjt b.pjt");
    reads(good.substr(0, 100));
    Run("Load", Path("bad.grp"));
    EXPECT_THAT(person.asked.back(), HasSubstr("Failed to load group"));
    // A failed load leaves an empty default group, not the one shown before.
    EXPECT_EQ(Shown(), "Default/Jobs:");
}

}  // namespace
