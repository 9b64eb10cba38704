/*
 * Checks how a job counts, prints and bills pages when a file holds several of them, when it
 * changes after the job was made, and when a plot doesn't fit its sheet. The fixture writes small
 * PDF, TIFF and DWF files with a chosen number of pages. A test builds a job on them, adjusts its
 * records and runs the conversion or the preparation. It then compares the prepared files, the
 * sheets and the notices with what is expected.
 */
#include "dispatch/page_files.h"

#include "core/settings.h"
#include "dispatch/file_conversion.h"
#include "dispatch/file_preparation.h"
#include "dispatch/tests/job_fixture.h"
#include "drawing/stamps/stamp_file.h"
#include "jobs/file_pages.h"
#include "kits/page_joining.h"
#include "readers/dwf/tests/packages.h"

namespace {

// The file name picks both the format and the oddity: "torn.pdf" ends in an unfinished object and
// "thumbnail.tif" has a reduced last picture. Saving the same name again replaces the file at the
// same path, which is how a test changes a file behind a job's back.
class PageFiles : public JobFiles {
protected:
    /// A package of another program, with a line on each sheet.
    std::string SaveDwf(const std::string& name, int sheets) const {
        const Sheet sheet{.resources = {{"2d streaming graphics", Stream("L 0,0 1,1 ")}}};
        const std::vector all(static_cast<size_t>(sheets), sheet);
        return Save(name, ReadWholeFile(WritePackage(::Folder(), name, all)).Value());
    }
    std::string SavePages(const std::string& name, int pages) const {
        if (name == "torn.pdf")  // within what a later saving has appended
            return Save(name, ReadWholeFile(SavePdf(name, pages)).Value() + "90 0 obj\n<</Type /Pa");
        if (name.ends_with(".pdf")) return SavePdf(name, pages);
        if (name.ends_with(".dwf")) return SaveDwf(name, pages);
        // A TIFF file of n pages is the same one-page scan joined n times.
        EXPECT_TRUE(JoinTiffFiles(std::vector(static_cast<size_t>(pages), SaveScan("page.tif")), Path(name)));
        if (name != "thumbnail.tif" || pages < 2) return Path(name);
        std::string bytes = ReadWholeFile(Path(name)).Value();
        // The length is given because the bytes contain zeros, at which a plain literal would end.
        // The search runs from the back to reach the last picture's directory entry.
        const std::string_view subfileType("\xFE\0\4\0\1\0\0\0", 8);
        // A TIFF directory entry has 12 bytes, the last 4 being its value. So `type` is the value
        // right after the 8 bytes found, and 24 bytes on is the value two entries later.
        const size_t type = bytes.rfind(subfileType) + subfileType.size(), height = type + 24;
        bytes.at(type) = 1;  // the last picture is a reduced one
        bytes.at(height) = 100;
        return Save(name, bytes);
    }
    // The setting outlives the manager object that sets it, so it is put back here, even after a
    // failed assertion, lest it leak into the next test.
    void TearDown() override { CSettingsManager().SetDWFUsePaperSettings(false); }
};

}  // namespace

TEST_F(PageFiles, StampsCountAllSheetsOfADwfFile) {
    const auto item = JobOf(kDispatchToFile, nullptr, {SavePlot("a.plt"), SaveDwf("b.dwf", 2), SavePlot("c.plt")});
    CStampState stamp;
    stamp.m_Lines = {"<Page N of M>"};
    ASSERT_TRUE(CPersistStampState().Write(Path("number.psf"), stamp));
    // Only the first file carries the stamp, yet the numbers run through the whole job: 1 + 2 + 1
    // sheets make 4, and the DWF file takes 2 and 3.
    CJobFileDef& overlay = *item->files[0]->overlays.emplace_back(CreateJobFileDef("1.0"));
    ASSERT_TRUE(InitJobFileFromPath(Path("number.psf"), overlay));
    std::string numbers;
    ASSERT_TRUE(ConvertFiles(
        *item, "", 100,
        [](const CJobFileDef& file, const FileNumbers& n) -> ConvertedFile {
            // The path only carries the numbers to the second callback, which strings them
            // together in the order of delivery.
            return {.path = Format("%d of %d, ", n.number, n.count),
                    .pages = file.record->fileType == kFileDwf ? 2 : 1};
        },
        [&](size_t, const ConvertedFile& made) -> Status {
            numbers += made.path;
            return {};
        }));
    EXPECT_EQ(numbers, "1 of 4, 2 of 4, 3 of 4, 4 of 4, ");
}

TEST_F(PageFiles, AFileIsPrintedAndBilledWithThePagesThatItHasNow) {
    enum Way { kDrawn, kPassed, kSplitFirst };
    struct Case {
        const char* file;
        int before, now;
        const char* expected;        // files for the printer, sheets on the bill, notices
        std::vector<int> rows = {};  // the pages that have one of their own
        Way way = kDrawn;
    };
    // Rows count from 0, notices from 1. With rows {2, 0} and 6 pages now, pages 3 and 1 are
    // printed, so page 2 and 4-6 are reported. Without rows, the one entry stands for the whole
    // file and follows its new length. Rows {0, 2} of an unchanged file give no notice, although
    // page 2 is left out.
    const Case cases[] = {{"a.pdf", 3, 5, "5 5"},
                          {"a.pdf", 3, 2, "2 2"},
                          {"a.pdf", 3, 1, "1 1"},
                          {"torn.pdf", 3, 2, "failed"},
                          {"a.tif", 3, 5, "5 5"},
                          {"a.tif", 1, 3, "3 3"},
                          {"a.tif", 3, 2, "failed"},
                          {"thumbnail.tif", 1, 2, "1 1"},
                          {"thumbnail.tif", 1, 3, "2 2"},
                          {"thumbnail.tif", 3, 2, "1 1"},
                          {"a.dwf", 2, 3, "3 3"},
                          {"a.pdf", 3, 5, "1 5", {}, kPassed},
                          {"a.pdf", 3, 2, "1 2", {}, kPassed},
                          {"a.pdf", 1, 3, "1 3", {0}, kPassed},
                          {"a.pdf", 3, 5, "5 5", {}, kSplitFirst},
                          {"a.pdf", 3, 2, "2 2", {}, kSplitFirst},
                          {"a.pdf", 3, 3, "2 2", {0, 2}},
                          {"a.pdf", 3, 2, "failed", {0, 1, 2}},
                          {"a.pdf", 3, 4, "3 3: 4 pages instead of 3, not printed: page 4", {0, 1, 2}},
                          {"a.tif", 3, 6, "2 2: 6 pages instead of 3, not printed: page 2, 4-6", {2, 0}},
                          {"a.tif", 1, 2, "2 2: 2 pages instead of 1, not printed: page 2", {0, 0}}};
    CSettingsManager().SetDWFUsePaperSettings(true);  // then the job knows how many sheets a DWF file has
    CDeviceInfo oak = Printer("Oak");
    oak.MaxResolution = 100;
    for (const Case& c : cases) {
        SCOPED_TRACE(testing::Message() << c.file << " of " << c.before << ", now " << c.now << ", way " << c.way);
        const std::string path = SavePages(c.file, c.before);
        // One entry for each row, all on the same path, and a single one if there are no rows.
        const auto item = JobOf(kDispatchPrint, &oak, std::vector(std::max<size_t>(c.rows.size(), 1), path));
        for (size_t i = 0; i < c.rows.size(); ++i) {
            item->files[i]->record->page = static_cast<int16_t>(c.rows[i]);
            item->files[i]->record->pagesExpanded = 1;
            // Measured while the file still has its old pages, so this must come before the second
            // SavePages.
            MeasurePage(*item->files[i], path);
            SetPaper(*item->files[i]->record, DrawingOf(*item->files[i]->record));
        }
        item->target.passthru = c.way == kPassed;
        item->pdfEngine = c.way == kSplitFirst;
        // From here on the job's records describe a file that no longer exists in that form.
        SavePages(c.file, c.now);
        JobFileList prepared;
        std::string result = "failed";
        if (ProcessJobFiles(*item, prepared, false))
            result = Format("%zu %zu", prepared.size(), SheetsOf(*item, CopyFiles(prepared)).size());
        // A notice begins with the path, which is cut off so that the table needn't know the
        // folder. Notices are added after a failure too, so a plain "failed" also means that none
        // was given.
        for (const std::string& notice : item->notices.Take()) result += notice.substr(path.size());
        EXPECT_EQ(result, c.expected);
    }
}

/// The job doesn't know its size, so nobody is asked before.
TEST_F(PageFiles, ADwfDrawingWhosePaperDoesntCountIsToldWhenItIsCut) {
    // The same drawing gets a larger and a smaller paper: side 2 gives no notice, side 0.25 gives
    // one.
    for (const float side : {2.f, 0.25f}) {
        const auto item = JobOf(kDispatchToFile, nullptr, {SaveDwf("a.dwf", 1)});
        SetPaper(*item->files[0]->record, {side, side});
        JobFileList prepared;
        ASSERT_TRUE(ProcessJobFiles(*item, prepared, false));
        EXPECT_EQ(item->notices.Take().size(), side < 1 ? 1u : 0u) << side;
    }
}

/// A plot that asks for no page counts as 30 x 42 inches, though this one draws 36 x 24. It may lie whole on a sheet
/// that would be turned for 30 x 42.
TEST_F(PageFiles, ASheetIsTurnedForAPlotOfKnownSizeOnly) {
    struct Case {
        const char *plot, *sheet;
        int rotation;
        const char* printed;
        size_t told;
    };
    // At 1016 plotter units to the inch, 24384 is 24 inches and 36576 is 36. The first two plots
    // state their size with PS, and their sheets are turned. The others don't, so the sheet stays
    // as it is, and 24x36 is reported as too small for the assumed 30 x 42.
    for (const Case& c : {Case{"PS24384,36576PU0,0PD36576,24384", "24x36", 0, "36x24", 0},
                          {"PS24384,36576PU0,0PD36576,24384", "36x24", 90, "24x36", 0},
                          {"PU0,0PD24384,36576", "30x42", 90, "30x42", 0},
                          {"PU0,0PD24384,36576", "24x36", 0, "24x36", 1}}) {
        SCOPED_TRACE(testing::Message() << c.plot << " on " << c.sheet);
        const std::string path = Save("a.plt", std::string("\x1B%0BINSP1") + c.plot + "PUSP0PG;");
        const auto item = JobOf(kDispatchToFile, nullptr, {path});
        WriteField(item->files[0]->record->paperSize, c.sheet);
        item->files[0]->record->rotation = static_cast<int16_t>(c.rotation);
        item->target.resolution = 100;
        JobFileList prepared;
        ASSERT_TRUE(ProcessJobFiles(*item, prepared, false));
        EXPECT_EQ(ReadField(prepared[0]->record->paperSize), c.printed);
        EXPECT_EQ(item->notices.Take().size(), c.told) << "that it is cut";
    }
}
