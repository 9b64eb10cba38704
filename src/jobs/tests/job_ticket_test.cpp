/*
 * Saves job tickets and their companion files into a temporary folder and checks what comes back,
 * through the project's own reader and through a separate Python script that prints the bytes
 * field by field. SampleJob builds a job with nested overlays, File makes its records, and
 * SameFiles and Dump serve the comparison. A ticket is four blocks of fixed size followed by the
 * file records, and some tests patch or cut it at offsets that follow from those sizes. Others
 * check how folders are resolved after a ticket was moved or copied, and that a failed save or a
 * damaged file leaves earlier data alone.
 */
#include "jobs/job_ticket.h"

#include <gtest/gtest.h>

#include <array>
#include <cstdio>
#include <cstring>
#include <filesystem>

#include "jobs/file_record.h"
#include "jobs/tests/temp_folder.h"
#include "platform/tests/same_answer.h"
#include "platform/text.h"

namespace {

/// A folder with the drawings that the sample job names.
class JobTicket : public testing::Test {
protected:
    std::string In(const char* name) const { return temp.In(name); }

    // Sets only folder, name, fileId and copies. The other values that the dump below expects of a
    // file, such as zoom 100 or a resolution of 400, come with the new record, so a changed
    // default breaks that test and not this helper.
    std::unique_ptr<CJobFileDef> File(const char* name, int16_t copies = 1) const {
        auto file = CreateJobFileDef("1.0");
        WriteField(file->record->folder, folder);
        WriteField(file->record->name, name);
        WriteField(file->record->fileId, std::string("FILE") + name);
        file->record->copies = copies;
        return file;
    }

    /// Two files, the first with two overlays, one of which has one too.
    CJobDef SampleJob() const {
        CJobDef job;
        job.header = std::make_unique<_tagJobArchiveHeader>();
        job.address = std::make_unique<_tagAddressInfo>();
        job.settings = std::make_unique<_tagJobSettings>();
        job.appInfo = std::make_unique<_tagJobAppInfo>();
        // The umlauts here and the Polish city below show that text outside ASCII comes through;
        // no single Latin-1 table would hold both.
        WriteField(job.settings->jobName, "Bürogebäude");
        WriteField(job.settings->windowsUserName, "planner");
        WriteField(job.settings->colorSet, "a.clrset");
        job.settings->collate = 1;
        job.settings->orientationMode = 2;
        WriteField(job.address->city, "Łódź");
        // Only this file gets 3 copies, a zoom fraction and shifts. The expected dump below
        // recognises it by its 3 copies.
        job.files.push_back(File("a.plt", 3));
        job.files[0]->record->zoom = -12;
        job.files[0]->record->zoomFraction = 50;
        job.files[0]->record->shiftX = 1.5f;
        job.files[0]->record->shiftY = 2.5f;
        job.files[0]->overlays.push_back(File("b.plt"));
        job.files[0]->overlays[0]->overlays.push_back(File("c.plt"));
        job.files[0]->overlays.push_back(File("e.plt"));
        job.files.push_back(File("d.plt"));
        // Counts the top level alone: a.plt and d.plt, not the three overlays. The overlayCount of
        // the records is left unset, so the writer has to take it from the lists.
        job.header->fileCount = 2;
        return job;
    }

    TempFolder temp;
    // Bound to a member of temp, so it has to be declared after temp: members are initialised in
    // the order of their declaration.
    const std::string& folder = temp.path;
};

// Compares two trees of files record by record and goes down into the overlays. The form of
// std::equal with both ends also fails on lists of different length, so a lost overlay is noticed
// although its count is ignored. The records are copied first, because the counts are set to zero
// before the comparison.
bool SameFiles(const JobFileList& a, const JobFileList& b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](const auto& x, const auto& y) {
        _tagJobFileInfo left = *x->record, right = *y->record;
        left.overlayCount = right.overlayCount = 0;  // of the file format alone
        return left == right && SameFiles(x->overlays, y->overlays);
    });
}

// Lets a Python script, whose path comes from the macro DUMP_JOB, print the ticket. Its error
// output is mixed into the text and a failed exit adds a word that no expected dump has, so a
// script that can't run shows up as a difference with its reason in it.
std::string Dump(const std::string& path) {
    std::string text;
    std::array<char, 4096> part;
    FILE* pipe = popen(("python3 " DUMP_JOB " '" + path + "' 2>&1").c_str(), "r");
    while (const size_t read = fread(part.data(), 1, part.size(), pipe)) text.append(part.data(), read);
    if (pclose(pipe) != 0) text += "FAILED";
    return text;
}

}  // namespace

TEST_F(JobTicket, SavedJobIsWhatAnotherProgramReadsAndComesBackEqual) {
    CJobDef job = SampleJob();
    CJobTicketArchiveSave writer(In("job.pjt"));
    ASSERT_TRUE(writer.WriteJob(job)) << writer.LastError();
    // The writer lives until the end of the test, so the ticket has to be finished here, before
    // the script and the reader open it.
    EXPECT_TRUE(writer.Close());

    // The four blocks lie end to end: 292 + 304 = 596, 596 + 1306 = 1902, and 1902 + 3840 = 5742,
    // where the first file begins. Offsets inside a block count from the start of that block.
    // SampleJob sets neither the block sizes nor the companion name, yet both are expected in the
    // header, the name being that of the ticket with the ending pje.
    std::string expected = R"(header at 0, 292 bytes
  0x0000 fileVersion = '1.0'
  0x0005 settingsVersion = '2.0'
  0x000a appVersion = '1.0'
  0x000f addressVersion = '1.0'
  0x0014 companionName = 'job.pje'
  0x0114 fileSize = 1652
  0x0116 settingsSize = 3840
  0x0118 appSize = 304
  0x011a addressSize = 1306
  0x0120 fileCount = 2
application at 292, 304 bytes
address at 596, 1306 bytes
  0x0354 city = 'Łódź'
  0x0494 version = '1.0'
settings at 1902, 3840 bytes
  0x0000 version = '2.0'
  0x003d jobName = 'Bürogebäude'
  0x0675 orientationMode = 2
  0x067c copies = 1
  0x0680 collate = 1
  0x07c4 windowsUserName = 'planner'
  0x0804 placement = -1
  0x0808 media = -1
  0x0a78 foldPattern = -1
  0x0bc8 colorMode = 1
  0x0bca colorSet = 'a.clrset'
)";
    // Appends the lines of one file record to the expected text. Fields that are zero in a file
    // get no line, which is why zoomFraction and the shifts depend on the 3 copies of a.plt and
    // overlayCount is left out for 0. The indent grows by four blanks for each level of overlays.
    const auto addFile = [&](int at, const char* indent, const char* name, int copies, const char* zoom, int overlays) {
        const auto line = [&](const std::string& text) { expected += indent + text + "\n"; };
        line(Format("file at %d, 1652 bytes", at));
        line("  0x0000 version = '1.0'");
        line("  0x0005 folder = '" + folder + "'");
        line(Format("  0x010e name = '%s'", name));
        line("  0x0319 bitsPerPixel = 1");
        if (copies == 3) line("  0x031c zoomFraction = 50");
        line("  0x0320 enabled = 1");
        line(Format("  0x0324 copies = %d", copies));
        line("  0x0332 pageCount = 1");
        line(Format("  0x0340 zoom = %s", zoom));
        if (copies == 3) line("  0x0358 shiftX = 1.5");
        if (copies == 3) line("  0x035c shiftY = 2.5");
        line("  0x03c8 resolutionX = 400");
        line("  0x03ca resolutionY = 400");
        line("  0x03cc printType = -1");
        if (overlays) line(Format("  0x05fc overlayCount = %d", overlays));
        line(Format("  0x064d fileId = 'FILE%s'", name));
        line("  0x0671 colorMode = 1");
    };
    // Records follow each other depth first, an overlay directly behind the file it lies on: a, b,
    // c, e, d. Each takes 1652 bytes, so 5742 + 1652 = 7394 for b.plt and so on up to 12350 for
    // d.plt.
    addFile(5742, "", "a.plt", 3, "-12", 2);
    addFile(7394, "    ", "b.plt", 1, "100", 1);
    addFile(9046, "        ", "c.plt", 1, "100", 0);
    addFile(10698, "    ", "e.plt", 1, "100", 0);
    addFile(12350, "", "d.plt", 1, "100", 0);
    EXPECT_EQ(Dump(In("job.pjt")), expected);

    CJobTicketArchiveRead reader(In("job.pjt"), 0);
    ASSERT_TRUE(reader.IsHeaderValid()) << reader.LastError();
    EXPECT_EQ(reader.CompanionPath(), In("job.pje"));
    CJobDef read;
    ASSERT_TRUE(reader.ReadJob(read)) << reader.LastError();
    EXPECT_EQ(*read.header, *job.header);
    EXPECT_EQ(*read.appInfo, *job.appInfo);
    EXPECT_EQ(*read.address, *job.address);
    EXPECT_EQ(*read.settings, *job.settings);
    EXPECT_TRUE(SameFiles(read.files, job.files));

    // ReadFileAt counts top level files and skips overlays: index 1 is d.plt, although four
    // records stand before it. An index past the end is no failure. It returns true and clears the
    // node, so a caller has to look at the node to know whether there was a file.
    std::unique_ptr<CJobFileDef> node;
    ASSERT_TRUE(reader.ReadFileAt(node, 1));
    EXPECT_EQ(ReadField(node->record->name), "d.plt");
    EXPECT_TRUE(reader.ReadFileAt(node, 2));
    EXPECT_FALSE(node);
}

TEST_F(JobTicket, PathsCountFromTheTicketsFolder) {
    CJobDef job = SampleJob();
    // Stored in capitals, so that the case with d.plt shows that the drawing beside the ticket is
    // found whatever its case, and that the record then takes the spelling of the disk.
    ASSERT_TRUE(SaveWholeFile(In("D.PLT"), "IN;"));
    job.files.resize(1);
    job.files[0]->overlays.clear();
    _tagJobFileInfo& file = *job.files[0]->record;
    struct Case { const char *folder, *name, *foundIn, *found; };
    // A relative folder is put behind the ticket's folder and gets forward slashes. Drive and
    // server paths stay as they are. A folder that doesn't exist gives way to the ticket's folder
    // when the drawing lies there, as with d.plt, and stays otherwise. Steps upward in the name
    // are cut off, so "..\..\x.plt" becomes x.plt in the same folder.
    for (const Case& c : {Case{"", "x.plt", "", "x.plt"},
                          {"sub\\deep", "x.plt", "/sub/deep", "x.plt"},
                          {"Z:\\plots", "x.plt", "Z:\\plots", "x.plt"},
                          {"\\\\srv\\plots", "x.plt", "\\\\srv\\plots", "x.plt"},
                          {"/gone", "d.plt", "", "D.PLT"},
                          {"/gone", "..\\..\\x.plt", "/gone", "x.plt"}}) {
        SCOPED_TRACE(c.folder);
        WriteField(file.folder, c.folder);
        WriteField(file.name, c.name);
        WriteField(file.foldPreset, "automatic");
        WriteField(file.penSet, "pens\\a.pen");
        // The writer is a temporary that is gone at the end of this statement, so the ticket is
        // complete before the next lines read it.
        CJobTicketArchiveSave(In("job.pjt")).WriteJob(job);
        CJobDef read;
        ASSERT_TRUE(CJobTicketArchiveRead(In("job.pjt"), 0).ReadJob(read));
        const _tagJobFileInfo& back = *read.files[0]->record;
        const std::string where = c.foundIn;
        // "/sub/deep" looks absolute but is meant to follow the ticket's folder; the test for the
        // letter s at its second place tells it apart. "\\srv\plots" has a backslash at that place
        // and "/gone" a g, so they are compared as they stand.
        EXPECT_EQ(ReadField(back.folder), IsAbsolutePath(where) && where[1] != 's' ? where : folder + where);
        EXPECT_EQ(ReadField(back.name), c.found);
        EXPECT_EQ(ReadField(back.foldPreset), "automatic");
        EXPECT_EQ(ReadField(back.penSet), In("pens/a.pen"));
    }
    // Like "automatic" above, this is a word and not a path. It has to come back unchanged and not
    // as a file in the ticket's folder.
    WriteField(file.penSet, "None");
    CJobTicketArchiveSave(In("job.pjt")).WriteJob(job);
    CJobDef read;
    ASSERT_TRUE(CJobTicketArchiveRead(In("job.pjt"), 0).ReadJob(read));
    EXPECT_EQ(ReadField(read.files[0]->record->penSet), "None");
}

// One a.plt lies beside the ticket, and three files of the job bear that name. It may stand in for
// all of them only if they came from one folder.
TEST_F(JobTicket, TwoFilesOfOneNameStayTwo) {
    ASSERT_TRUE(SaveWholeFile(In("a.plt"), "IN;"));
    CJobDef job = SampleJob();
    job.files.resize(1);
    job.files[0]->overlays.clear();
    job.files.push_back(File("a.plt"));
    job.files.push_back(File("a.plt"));
    struct Case {
        const char *first, *last, *found;
    };
    // In the first case all three files name the same lost folder, so each is led to the a.plt
    // beside the ticket. In the second the last one comes from another level. The single drawing
    // can't be both, so every file keeps the folder it was saved with. An empty third value stands
    // for the ticket's folder.
    for (const Case& c : {Case{"/old/level 1", "/old/level 1", ""}, {"/old/level 1", "/old/level 2", "/old/level 1"}}) {
        WriteField(job.files[0]->record->folder, c.first);
        WriteField(job.files[1]->record->folder, c.first);
        WriteField(job.files[2]->record->folder, c.last);
        CJobTicketArchiveSave(In("job.pjt")).WriteJob(job);
        CJobDef read;
        ASSERT_TRUE(CJobTicketArchiveRead(In("job.pjt"), 0).ReadJob(read));
        EXPECT_EQ(ReadField(read.files[0]->record->folder), *c.found ? c.found : folder);
        EXPECT_EQ(ReadField(read.files[2]->record->folder), *c.found ? c.last : folder);
    }
    // A folder of the job from which the drawing was taken.
    std::filesystem::create_directory(In("sub"));
    job.files.resize(1);
    // The folder exists but is empty, while an a.plt still lies beside the ticket. Because the
    // folder is there, the file stays with it and the other a.plt isn't taken, unlike the drawing
    // in "/gone" above.
    WriteField(job.files[0]->record->folder, "sub");
    CJobTicketArchiveSave(In("job.pjt")).WriteJob(job);
    CJobDef read;
    ASSERT_TRUE(CJobTicketArchiveRead(In("job.pjt"), 0).ReadJob(read));
    EXPECT_EQ(ReadField(read.files[0]->record->folder), In("sub"));
}

// Two levels of a building have a drawing of the same name. Their folder is copied as a whole, and
// the copied tickets have to lead to the copied drawings without mixing up the levels.
TEST_F(JobTicket, CopiedTicketsTellOfTheDrawingsThatCameAlong) {
    // Writes a ticket with one plan.plt for each level. With tellsFolder the ticket also stores
    // the folder it was saved in, and the files are made relative to it; without it they keep full
    // paths and the reader has less to go by.
    const auto put = [this](const char* ticket, std::initializer_list<const char*> levels, bool tellsFolder) {
        CJobDef job = SampleJob();
        job.files.clear();
        for (const char* level : levels) {
            job.files.push_back(File("plan.plt"));
            WriteField(job.files.back()->record->folder, In(level) + "/");
            WriteField(job.files.back()->record->sourceFolder, In(level) + "/");
            WriteField(job.files.back()->record->sourceName, "plan.plt");
            if (tellsFolder) MakeRelative(*job.files.back(), FolderOfFile(In(ticket)));
        }
        if (tellsFolder) WriteField(job.appInfo->ticketFolder, FolderOfFile(In(ticket)));
        EXPECT_TRUE(CJobTicketArchiveSave(In(ticket)).WriteJob(job));
    };
    for (const char* level : {"a/EG", "a/OG"}) {
        std::filesystem::create_directories(In(level));
        ASSERT_TRUE(SaveWholeFile(In(level) + "/plan.plt", level));
    }
    put("a/EG/older.pjt", {"a/EG", "a/OG"}, false);
    put("a/EG/other.pjt", {"a/OG"}, false);  // its own folder has a drawing of that name, which isn't meant
    put("a/EG/job.pjt", {"a/EG", "a/OG"}, true);
    std::filesystem::copy(In("a"), In("b"), std::filesystem::copy_options::recursive);
    // A second way to the same folder. A ticket opened through it lies at another path but hasn't
    // been copied.
    std::filesystem::create_directory_symlink(In("a"), In("link"));

    using Copies = std::map<std::string, std::string>;
    // Keys are the drawings that the ticket names, values their copies. The pairs have the entry
    // type of the map, so they can be listed directly in the cases below.
    const std::pair<const std::string, std::string> ground{In("a/EG/plan.plt"), In("b/EG/plan.plt")},
        upper{In("a/OG/plan.plt"), In("b/OG/plan.plt")};
    struct Case {
        const char* ticket;
        Copies copies;
    };
    // Tickets in their own place offer no copies, nor does one that is reached through the link.
    // In the copied folder older.pjt still names both drawings by their old paths, so both are
    // offered. For job.pjt the one in its own folder is already found in b on reading, which
    // leaves the upper one.
    for (const Case& c : {Case{"a/EG/older.pjt", {}},
                          {"a/EG/other.pjt", {}},
                          {"a/EG/job.pjt", {}},
                          {"link/EG/job.pjt", {}},
                          {"b/EG/older.pjt", {ground, upper}},
                          {"b/EG/job.pjt", {upper}}}) {
        SCOPED_TRACE(c.ticket);
        CJobTicketArchiveRead reader(In(c.ticket), 0);
        CJobDef job;
        ASSERT_TRUE(reader.ReadJob(job));
        const std::string old = reader.FindOldFolder(), here = FolderOfFile(In(c.ticket));
        // An empty old folder means that the ticket wasn't copied, and then FindCopies isn't asked
        // at all.
        EXPECT_EQ(old.empty() ? Copies() : FindCopies(job.files, old, here), c.copies);
        if (c.copies.empty()) continue;
        // UseCopies changes the drawings in the map, MoveSources the source paths below the old
        // folder. Both are needed: for b/EG/job.pjt the map holds only the upper drawing, and yet
        // both source paths have to end in b.
        UseCopies(job.files, c.copies);
        MoveSources(job.files, old, here);
        for (const int i : {0, 1}) {
            EXPECT_EQ(GetFilePath(*job.files[i]->record), i ? upper.second : ground.second);
            EXPECT_EQ(GetSourcePath(*job.files[i]->record), i ? upper.second : ground.second);
        }
    }
    // With the old folder gone there is no choice left to offer, so reading alone has to find the
    // copy. The ticket was saved in a/EG and the drawing lay in a/OG; seen from b/EG the same step
    // leads to b/OG.
    std::filesystem::remove_all(In("a"));
    CJobDef job;
    ASSERT_TRUE(CJobTicketArchiveRead(In("b/EG/job.pjt"), 0).ReadJob(job));
    EXPECT_EQ(ReadField(job.files[1]->record->folder), In("b/OG")) << "not the one beside the ticket";
    // Saved by a station that sees the folder as a drive.
    WriteField(job.appInfo->ticketFolder, "X:\\tower\\EG");
    // This path can't exist here, so only its relation to the stored ticket folder helps: from EG
    // one level up and into OG.
    WriteField(job.files[1]->record->folder, "X:\\tower\\OG\\");
    ASSERT_TRUE(CJobTicketArchiveSave(In("b/EG/job.pjt")).WriteJob(job));
    ASSERT_TRUE(CJobTicketArchiveRead(In("b/EG/job.pjt"), 0).ReadJob(job));
    EXPECT_EQ(ReadField(job.files[1]->record->folder), In("b/OG"));
}

TEST_F(JobTicket, FilesWrittenOneByOneAreCounted) {
    CJobDef job = SampleJob();
    // A wrong number on purpose. The reader must later find 1 file, so the writer has to replace
    // this value with the number of files that it was given.
    job.header->fileCount = 9;
    {
        CJobTicketArchiveSave writer(In("job.pjt"));
        // A file before the job's own blocks is refused, but the writer stays usable, as the next
        // lines show.
        EXPECT_FALSE(writer.WriteFile(*job.files[0]));
        ASSERT_TRUE(writer.WriteJobInfo(*job.header, *job.appInfo, *job.address, *job.settings));
        EXPECT_TRUE(writer.WriteFile(*job.files[0]));
        EXPECT_TRUE(writer.Close());
        // There is nothing left to finish, so a second Close reports failure.
        EXPECT_FALSE(writer.Close());
    }
    CJobDef read;
    ASSERT_TRUE(CJobTicketArchiveRead(In("job.pjt"), 1).ReadJob(read));
    // One WriteFile call counts as one file, though a.plt brings three overlays with it.
    EXPECT_EQ(read.files.size(), 1u);
}

TEST_F(JobTicket, FailedSaveKeepsTheOldTicket) {
    CJobDef job = SampleJob();
    ASSERT_TRUE(CJobTicketArchiveSave(In("job.pjt")).WriteJob(job));
    const std::string before = ReadWholeFile(In("job.pjt")).Value();
    // A file without a record can't be written. It is the second one, so the job fails after a
    // sound first file.
    job.files[1]->record.reset();
    EXPECT_FALSE(CJobTicketArchiveSave(In("job.pjt")).WriteJob(job));
    {
        // Goes out of scope without Close, which gives up the save although the blocks were
        // written. The ticket on disk has to stay the old one.
        CJobTicketArchiveSave given_up(In("job.pjt"));
        ASSERT_TRUE(given_up.WriteJobInfo(*job.header, *job.appInfo, *job.address, *job.settings));
    }
    EXPECT_EQ(ReadWholeFile(In("job.pjt")).Value(), before);
}

// Cut at any byte a ticket is refused; changed at any byte it is read or refused. The caller's job stays in both cases.
TEST_F(JobTicket, DamagedTicketsEndInAnAnswer) {
    CJobDef job = SampleJob();
    ASSERT_TRUE(CJobTicketArchiveSave(In("job.pjt")).WriteJob(job));
    const std::string good = ReadWholeFile(In("job.pjt")).Value();
    const std::string path = In("bad.pjt");
    // Reads the bytes as a ticket and returns whether that worked. The job gets settings
    // beforehand, so that a refused read can be seen to have changed nothing: no header, no files,
    // the same settings. ReadFileAt is called as well, whatever the outcome, because it takes its
    // own way through the records.
    const auto read = [&](const std::string& bytes) {
        temp.Put("bad.pjt", bytes);
        CJobTicketArchiveRead reader(path, 1);
        CJobDef mine;
        mine.settings = std::make_unique<_tagJobSettings>(*job.settings);
        const bool done = reader.ReadJob(mine);
        EXPECT_TRUE(done || (!mine.header && mine.files.empty() && *mine.settings == *job.settings));
        std::unique_ptr<CJobFileDef> node;
        reader.ReadFileAt(node, 1);
        return done;
    };
    // Each cut leaves at least one byte out, so all of them must be refused. For a changed byte
    // the result isn't checked here: a different letter in a name is still a good ticket, so the
    // checks inside the lambda have to do.
    for (size_t i = 0; i < good.size(); ++i) {
        EXPECT_FALSE(read(good.substr(0, i))) << i;
        std::string bad = good;
        bad[i] = static_cast<char>(bad[i] ^ 0xFF);
        read(bad);
    }
    // Counts that no file can hold, and overlays without end.
    for (const int32_t overlays : {INT32_MAX, INT32_MIN, -1}) {
        std::string bad = good;
        // The record of a.plt starts at 5742 and its overlayCount lies 1532 bytes further, which
        // is the 0x05fc of the dump above.
        std::memcpy(&bad[5742 + 1532], &overlays, 4);
        EXPECT_FALSE(read(bad)) << overlays;
    }
    // Each copy of the first record announces two overlays, so the reader takes the next one for
    // its overlay and would go 1000 levels deep, still with overlays owed when the data ends.
    std::string deep = good.substr(0, 5742);
    for (int i = 0; i < 1000; ++i) deep += good.substr(5742, 1652);
    EXPECT_FALSE(read(deep));
}

TEST_F(JobTicket, OlderTicketIsOnlyOpenedWhenItCanBeConverted) {
    ASSERT_TRUE(SaveWholeFile(In("old.pjt"), "dvtXML enciphered"));
    // Whatever the operator answers, this content can't be converted. The question is already
    // asked once while the reader is constructed, and the file must keep its bytes in all three
    // cases.
    for (const int answer : {kAnswerYes, kAnswerNo, kAnswerCancel}) {
        SameAnswer operatorWindows(answer);
        CJobTicketArchiveRead reader(In("old.pjt"), 0);
        EXPECT_EQ(operatorWindows.asked, 1);
        EXPECT_FALSE(reader.IsHeaderValid());
        EXPECT_NE(reader.LastError(), "");
        CJobDef job;
        EXPECT_FALSE(reader.ReadJob(job));
        EXPECT_EQ(ReadWholeFile(In("old.pjt")).Value(), "dvtXML enciphered");
    }
}

TEST_F(JobTicket, CompanionFile) {
    AttachmentList attachments;
    DistributionList distributions;
    CBaseAttachmentInfo attachment;
    WriteField(attachment.text0, "door list.pdf");
    AddAttachmentCopy(attachments, attachment);
    AddAttachmentCopy(attachments, attachment);
    _tagPjeHeader header;
    ASSERT_TRUE(CJobExtensionFile(In("job.pje"), 0).Write(header, attachments, distributions));
    // A header of 18 bytes and two attachments of 773 each make 1564. The same attachment added
    // twice is stored twice, and the empty distribution list takes no room.
    EXPECT_EQ(ReadWholeFile(In("job.pje")).Value().size(), 18u + 2 * 773);

    CBaseDistributionInfo recipient;
    WriteField(recipient.address.city, "Kiel");
    WriteField(recipient.binding, "Staple");
    recipient.sets = 4;
    AddDistributionCopy(distributions, recipient);
    ASSERT_TRUE(CJobExtensionFile(In("job.pje"), 0).Write(header, attachments, distributions));

    AttachmentList readAttachments;
    DistributionList readDistributions;
    _tagPjeHeader readHeader;
    ASSERT_TRUE(CJobExtensionFile(In("job.pje"), 1).Read(readHeader, readAttachments, readDistributions));
    EXPECT_EQ(readHeader, header);
    ASSERT_EQ(readAttachments.size(), 2u);
    EXPECT_EQ(*readAttachments[1], attachment);
    ASSERT_EQ(readDistributions.size(), 1u);
    EXPECT_EQ(*readDistributions[0], recipient);

    const std::string good = ReadWholeFile(In("job.pje")).Value();
    // Every cut is refused, also one that ends exactly behind a record, as at 18 or 18 + 773 =
    // 791. The lists filled above keep their two attachments, so a failed read doesn't touch what
    // the caller holds.
    for (size_t i = 0; i < good.size(); ++i) {
        temp.Put("bad.pje", good.substr(0, i));
        EXPECT_FALSE(CJobExtensionFile(In("bad.pje"), 1).Read(readHeader, readAttachments, readDistributions));
        EXPECT_EQ(readAttachments.size(), 2u);
        // Only the bytes of the header are changed. Such a file may still be read, so fresh lists
        // take the result and the two attachments checked in each round stay as they are.
        if (i >= 18) continue;
        std::string bad = good;
        bad[i] = static_cast<char>(bad[i] ^ 0xFF);
        temp.Put("bad.pje", bad);
        AttachmentList a;
        DistributionList d;
        CJobExtensionFile(In("bad.pje"), 1).Read(readHeader, a, d);
    }
}
