/*
 * Writes Kestrin job files through CKSJobTicket or from a whole job, reads them back and checks
 * single bytes, the conversion into the program's own records and the handling of damage. A file
 * has a header of 6808 bytes followed by records of equal size, 812 bytes in one version and 1072
 * in the other, and the tests reach into it by these numbers. Entry supplies the sample record,
 * ByteAt looks at the first one on disk. The header's fileCount is set by the caller and has to
 * match the number of AddFile calls before Write.
 */
#include "jobs/kestrin_job.h"

#include <gtest/gtest.h>

#include <cstddef>
#include <cstring>

#include "jobs/file_record.h"
#include "jobs/kestrin_job_writer.h"
#include "jobs/tests/temp_folder.h"
#include "platform/text.h"

namespace {

class KestrinJob : public testing::Test {
protected:
    std::string In(const char* name) const { return temp.In(name); }
    TempFolder temp;
    // Refers into temp and therefore has to stay below it.
    const std::string& folder = temp.path;
};

// Sizes are in dots of their own resolution: the paper is 36 x 24 inches at 400, the drawing 18 x
// 24 at 200. The shifts belong to the drawing's resolution, so 100 is half an inch. Placement 255
// together with rotation 0 is stored as zeros and comes back as 255.
_tagKSFileEntry Entry(int rotation = 0, uint8_t placement = 255) {
    _tagKSFileEntry entry;
    entry.enabled = 1;
    entry.path = "/plots/a.plt";
    entry.paperWidth = 36 * 400;
    entry.paperHeight = 24 * 400;
    entry.drawingWidth = 18 * 200;
    entry.drawingHeight = 24 * 200;
    entry.paperResolution = 400;
    entry.drawingResolution = 200;
    entry.shiftX = 100;
    entry.shiftY = 50;
    entry.copies = 2;
    entry.media = 3;
    entry.scale = 0.29f;
    entry.rotation = rotation;
    entry.placement = placement;
    return entry;
}

/// The stored byte of the first file record.
int ByteAt(const std::string& path, size_t offset) {
    // Without the cast a byte of 128 or more could come out negative where char is signed.
    return static_cast<uint8_t>(ReadWholeFile(path).Value()[6808 + offset]);
}

}  // namespace

TEST_F(KestrinJob, RotationAndPlacementBytes) {
    struct Case { int version, rotation; uint8_t placement; int a, b, flags; };
    // The two versions store the same turn differently. For 90 degrees the second byte is 0 in the
    // first version and 1 in the other, and for 270 it is the other way round. The flags differ as
    // well: placement 5 at 90 degrees gives 0x14 in one and 0x18 in the other.
    for (const Case& c : {Case{kKestrin421, 90, 5, 1, 0, 0x14}, {kKestrin425, 90, 5, 1, 1, 0x18},
                          {kKestrin421, 270, 9, 1, 1, 0x02}, {kKestrin425, 270, 0, 1, 0, 0x10},
                          {kKestrin425, 180, 8, 0, 1, 0x28}, {kKestrin421, 0, 255, 0, 0, 0}}) {
        SCOPED_TRACE(testing::Message() << c.version << " " << c.rotation);
        CKSJobTicket ticket;
        ticket.version = c.version;
        ticket.header.fileCount = 1;
        EXPECT_EQ(ticket.AddFile(Entry(c.rotation, c.placement)), 0);
        ASSERT_EQ(ticket.Write(In("job.job")), 0);
        EXPECT_EQ(ReadWholeFile(In("job.job")).Value().size(), 6808u + (c.version == kKestrin421 ? 812 : 1072));
        EXPECT_EQ(ByteAt(In("job.job"), 142), c.a);
        EXPECT_EQ(ByteAt(In("job.job"), 143), c.b);
        EXPECT_EQ(ByteAt(In("job.job"), 145), c.flags);
        // This ticket isn't told the version. The rotation can only come back right if Load finds
        // out which layout the file has.
        CKSJobTicket back;
        ASSERT_EQ(back.Load(In("job.job")), 0);
        _tagKSFileEntry entry;
        ASSERT_TRUE(back.GetFile(entry, 0));
        // An index past the end returns false and must leave the entry alone, since the checks
        // below still look at file 0.
        EXPECT_FALSE(back.GetFile(entry, 1));
        EXPECT_EQ(entry.rotation, c.rotation);
        EXPECT_EQ(entry.placement, c.placement);
        EXPECT_EQ(entry.path, "/plots/a.plt");
    }
}

TEST_F(KestrinJob, FilesBecomeRecords) {
    CKSJobTicket ticket;
    ticket.version = kKestrin425;
    ticket.header.fileCount = 3;
    WriteField(ticket.header.jobText, "Miller");
    WriteField(ticket.header.otherNotes, "call first");
    // Stored as one less than the number wanted, so 4 is read as 5 copies.
    ticket.header.copiesMinusOne = 4;
    for (int i = 0; i < 3; ++i) ticket.AddFile(Entry(0, 5));
    ASSERT_EQ(ticket.Write(In("job.job")), 0);
    std::string bytes = ReadWholeFile(In("job.job")).Value();
    // Patched in the stored bytes: the second record starts at 6808 + 1072 = 7880, and its byte 4
    // makes it an overlay of the file before. Three records thus become two files.
    bytes[6808 + 1072 + 4] = 1;               // the second is an overlay
    std::memset(&bytes[6808 + 2 * 1072 + 96], 0, 8);  // the third shall fit
    ASSERT_TRUE(SaveWholeFile(In("job.job"), bytes));
    // The records name /plots/a.plt. The drawing beside the job is taken instead, in spite of the
    // capital, and the record gets its spelling and its folder.
    ASSERT_TRUE(SaveWholeFile(In("A.plt"), "IN;"));

    const CKSJobTicketReader reader(In("job.job"));
    ASSERT_TRUE(reader.IsLoaded());
    _tagJobSettings settings;
    ASSERT_TRUE(reader.GetJobSettings(settings));
    EXPECT_EQ(ReadField(settings.account), "Miller");
    EXPECT_EQ(ReadField(settings.notes), "call first");
    EXPECT_EQ(settings.copies, 5);
    // With this set, the header's 5 copies no longer count and the settings take the 2 copies of
    // the first file.
    bytes[offsetof(_tagKSHeader, copiesOfFirstFile)] = 1;
    ASSERT_TRUE(SaveWholeFile(In("other.job"), bytes));
    ASSERT_TRUE(CKSJobTicketReader(In("other.job")).GetJobSettings(settings));
    EXPECT_EQ(settings.copies, 2);
    JobFileList files;
    ASSERT_TRUE(reader.GetJobFiles(files));
    ASSERT_EQ(files.size(), 2u);
    ASSERT_EQ(files[0]->overlays.size(), 1u);
    const _tagJobFileInfo& file = *files[0]->record;
    EXPECT_EQ(ReadField(file.folder), folder);
    EXPECT_EQ(ReadField(file.name), "A.plt");
    // 14400 dots at 400 make 36.00 inches, and 3600 at 200 make the 18.00 of the drawing. The
    // shifts follow the same way: 100 / 200 = 0.5 and 50 / 200 = 0.25.
    EXPECT_EQ(ReadField(file.paperSize), "36.00 x 24.00");
    EXPECT_EQ(ReadField(file.drawingSize), "18.00 x 24.00");
    EXPECT_EQ(file.shiftX, 0.5f);
    EXPECT_EQ(file.shiftY, 0.25f);
    EXPECT_EQ(file.copies, 2);
    EXPECT_EQ(file.media, 2);
    // As a float 0.29 is slightly too small, so a hundred times its exact value lies just under
    // 29. Cutting off the fraction could give 28.
    EXPECT_EQ(file.zoom, 29);
    EXPECT_EQ(file.placement, 0);
    // This is the third record, whose eight bytes were cleared above; the second one went below
    // the first file.
    EXPECT_EQ(files[1]->record->zoom, 100);
}

TEST_F(KestrinJob, AWrittenJobComesBack) {
    CJobDef job;
    job.settings = std::make_unique<_tagJobSettings>();
    job.settings->copies = 3;
    WriteField(job.settings->userName, "Ann");
    WriteField(job.settings->projectName, "Harbour");
    WriteField(job.settings->notes, "call first");
    WriteField(job.settings->account, "Miller");
    auto& file = job.files.emplace_back(CreateJobFileDef("1.0"));
    _tagJobFileInfo& record = *file->record;
    WriteField(record.folder, folder);
    // The drawing is really created, so the path in the job leads to an existing file when it is
    // read again.
    WriteField(record.name, GetFilePart(temp.Put("a.tif", "II"), FilePart::Name));
    WriteField(record.paperSize, "36.00 x 24.00");
    WriteField(record.drawingSize, "18.00 x 12.00");
    record.copies = 2;
    record.zoom = 60;
    record.shiftX = 0.5f;
    record.shiftY = 1.25f;
    record.media = kJobMediaFilm;
    record.mirror = 1;
    record.rotation = 180;
    ASSERT_TRUE(WriteKestrinJob(In("job.job"), job, kKestrin425));

    const CKSJobTicketReader reader(In("job.job"));
    _tagJobSettings settings;
    JobFileList files;
    ASSERT_TRUE(reader.GetJobSettings(settings) && reader.GetJobFiles(files));
    ASSERT_EQ(files.size(), 1u);
    // Puts the compared values into one line, so a difference shows them all at once. A field that
    // isn't listed here isn't compared, so a newly converted one has to be added to the format and
    // to the arguments in the same order.
    const auto text = [](const _tagJobSettings& s, const _tagJobFileInfo& f) {
        return Format("%d %s %s %s %s; %s %s %s x%d %d%% %g %g %d %d %d", s.copies, s.userName, s.projectName, s.notes,
                      s.account, GetFilePath(f).c_str(), f.paperSize, f.drawingSize, f.copies, f.zoom, f.shiftX,
                      f.shiftY, f.media, f.mirror, f.rotation);
    };
    EXPECT_EQ(text(settings, *files[0]->record), text(*job.settings, record));
}

TEST_F(KestrinJob, FilesThatAreAwayKeepTheirFolder) {
    CKSJobTicket ticket;
    ticket.version = kKestrin425;
    ticket.header.fileCount = 1;
    auto away = Entry();
    // No drawing of this name lies beside the job, so the server path has to come through whole,
    // with its backslashes.
    away.path = "\\\\server\\plots\\a.plt";
    away.mirror = 1;
    ticket.AddFile(away);
    ASSERT_EQ(ticket.Write(In("job.job")), 0);
    JobFileList files;
    ASSERT_TRUE(CKSJobTicketReader(In("job.job")).GetJobFiles(files));
    EXPECT_EQ(GetFilePath(*files[0]->record), away.path);
    EXPECT_EQ(files[0]->record->mirror, 1);
    EXPECT_EQ(files[0]->record->negative, 0) << "it would print as a black sheet";
}

TEST_F(KestrinJob, WrongCountAndLongPathsWriteNothing) {
    CKSJobTicket ticket;
    ticket.version = kKestrin421;
    ticket.header.fileCount = 3;
    ticket.AddFile(Entry());
    EXPECT_EQ(ticket.Write(In("job.job")), -2);
    auto entry = Entry();
    entry.path = "/" + std::string(300, 'x');
    ticket.AddFile(entry);
    // Set only after the second AddFile, so the count is right now and the path of 301 characters
    // is what makes Write fail. The call before failed with another number because one file stood
    // against a count of 3.
    ticket.header.fileCount = 2;
    EXPECT_EQ(ticket.Write(In("job.job")), -1);
    EXPECT_FALSE(FileExists(In("job.job")));
}

TEST_F(KestrinJob, DamagedFilesEndInAnAnswer) {
    for (const int version : {kKestrin421, kKestrin425}) {
        CKSJobTicket ticket;
        ticket.version = version;
        ticket.header.fileCount = 2;
        ticket.AddFile(Entry());
        ticket.AddFile(Entry());
        ASSERT_EQ(ticket.Write(In("job.job")), 0);
        const std::string good = ReadWholeFile(In("job.job")).Value();
        // The getters are called even when the file wasn't loaded; they have to return in that
        // case too.
        const auto read = [&](const std::string& bytes) {
            const CKSJobTicketReader reader(temp.Put("bad.job", bytes));
            _tagJobSettings settings;
            JobFileList files;
            reader.GetJobSettings(settings);
            reader.GetJobFiles(files);
            return reader.IsLoaded();
        };
        const size_t record = (good.size() - 6808) / 2;
        // Takes every 13th byte of the header up to about 6700 to save time, and from there each
        // single one, so that the ends of the header and of the records are all met.
        for (size_t i = 0; i < good.size(); i += i < 6700 ? 13 : 1) {
            // A cut right behind the header or behind the first record still loads, although the
            // header promises two files. Any other cut is refused.
            const bool whole = i == 6808 || i == 6808 + record;
            EXPECT_EQ(read(good.substr(0, i)), whole) << i;
            // One pattern turns all bits over, the other just the highest, which makes a number
            // negative or very large and keeps its other bits.
            for (const int bits : {0xFF, 0x80}) {
                std::string bad = good;
                bad[i] = static_cast<char>(bad[i] ^ bits);
                read(bad);
            }
        }
    }
}
