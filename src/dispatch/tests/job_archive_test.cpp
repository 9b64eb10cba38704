/*
 * Sends one job to an archive, once as a folder and once as a zip, and reads it back from another
 * place with its sources gone. The round trip runs from saved files through the dispatch item and
 * the dispatcher to the ticket reader, which has to find each drawing, overlay, pen set, fold
 * preset and colour set again. A second test drives one dispatcher through failing and succeeding
 * runs and checks what is left on disk.
 */
#include "dispatch/job_archive_dispatcher.h"

#include "core/archiver.h"
#include "dispatch/tests/job_fixture.h"
#include "jobs/job_ticket.h"
#include "records/job_values.h"

namespace {

using JobArchive = JobFiles;

}  // namespace

TEST_F(JobArchive, OpensElsewhereWithAllItsFiles) {
    for (const bool zip : {false, true}) {
        SCOPED_TRACE(zip ? "zip" : "folder");
        const std::string pens = Save("pens/house.ppn", "pens"), fold = Save("pens/bay.fop", "fold"),
                          colors = Save("pens/colors.ini", "colours");
        // These names differ by folder or by case alone, so they would clash if the archive put
        // the files side by side under their own names. The first one is in the job twice.
        const std::string first = Save("a/plan.plt", "IN;first"), second = Save("b/Plan.plt", "IN;second"),
                          over = Save("b/plan.plt", "IN;over");
        const auto item = JobOf(kDispatchArchive, nullptr, {first, second, first});
        WriteField(item->files[0]->record->penSet, pens);
        WriteField(item->files[0]->record->foldPreset, fold);
        WriteField(item->files[2]->record->foldPreset, "Automatic");
        WriteField(item->settings.colorSet, colors);
        // The copy keeps the file name plan.plt, so changing its folder to b makes it point to
        // b/plan.plt, the source of IN;over.
        item->files[1]->overlays.push_back(std::make_unique<CJobFileDef>(*item->files[0]));
        WriteField(item->files[1]->overlays[0]->record->folder, Path("b"));
        WriteField(item->settings.jobName, "Harbour/West");
        item->target.outputFolder = Folder("archive");
        CJobArchiveDispatcher dispatcher(*item);
        dispatcher.m_bZip = zip;
        ASSERT_TRUE(dispatcher.Dispatch()) << dispatcher.GetMessage();

        std::string folder = Path("elsewhere");
        if (zip) {
            std::vector<std::string> names;
            EXPECT_EQ(NamesIn(Path("archive")), "Harbour_West.zip");
            ASSERT_TRUE(UnZipArchive(Path("archive/Harbour_West.zip"), Folder("elsewhere"), "", names, false));
        } else {
            std::filesystem::rename(Path("archive/Harbour_West"), folder);
        }
        // With the sources gone, a path in the ticket that still led to the old place would fail
        // to read.
        for (const char* name : {"a", "b", "pens"}) DeleteFolder(Path(name));
        CJobTicketArchiveRead reader(JoinPath({folder, "Harbour_West.pjt"}), 0);
        CJobDef job;
        ASSERT_TRUE(reader.ReadJob(job)) << reader.LastError();
        ASSERT_EQ(job.files.size(), 3u);
        const auto text = [](const CJobFileDef& file) {
            const auto read = ReadWholeFile(GetFilePath(*file.record));
            return read ? read.Value() : read.Failure().text;
        };
        EXPECT_EQ(text(*job.files[0]), "IN;first");
        EXPECT_EQ(text(*job.files[1]), "IN;second");
        EXPECT_EQ(text(*job.files[1]->overlays.at(0)), "IN;over");
        EXPECT_EQ(text(*job.files[2]), "IN;first");
        EXPECT_EQ(ReadWholeFile(ReadField(job.files[0]->record->penSet)).Value(), "pens");
        EXPECT_EQ(ReadWholeFile(ReadField(job.files[0]->record->foldPreset)).Value(), "fold");
        EXPECT_STREQ(job.files[2]->record->foldPreset, "Automatic");
        EXPECT_EQ(ReadWholeFile(GetColorSetPath(job.settings.get(), &folder)).Value(), "colours");
        DeleteFolder(folder);
        DeleteFolder(Path("archive"));
    }
}

TEST_F(JobArchive, FailuresAreToldAndLeaveNothing) {
    const std::string plan = SavePlot("plan.plt"), gone = SavePlot("gone.plt");
    for (const bool zip : {false, true}) {
        SCOPED_TRACE(zip ? "zip" : "folder");
        const auto item = JobOf(kDispatchArchive, nullptr, {plan, gone});
        CJobArchiveDispatcher dispatcher(*item);
        dispatcher.m_bZip = zip;
        // The dispatcher was built before this, so the test relies on it reading the item anew at
        // each Dispatch.
        item->target.outputFolder = Path("missing");
        EXPECT_FALSE(dispatcher.Dispatch());
        EXPECT_EQ(dispatcher.GetMessage(), "Invalid directory path");
        item->target.outputFolder = Folder("archive");
        // The job was made while the file still existed, so it is left to the dispatcher to notice
        // the loss.
        std::remove(gone.c_str());
        EXPECT_FALSE(dispatcher.Dispatch());
        EXPECT_NE(dispatcher.GetMessage().find(gone), std::string::npos) << dispatcher.GetMessage();
        EXPECT_TRUE(std::filesystem::is_empty(Path("archive")));
        SavePlot("gone.plt");
        EXPECT_TRUE(dispatcher.Dispatch());
        EXPECT_EQ(dispatcher.Dispatch(), zip);  // a folder of an earlier archive stays as it is
        DeleteFolder(Path("archive"));
    }
}
