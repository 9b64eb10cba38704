/*
 * Sends small plots, PDF files and scans through PrintToFile and reads back what lands in the
 * output folder. A test builds a job with OutputOf, changes its target or its records and hands it
 * to Run, which returns the names in the folder or the failure as one text to compare. Where names
 * don't say enough, the made pages are opened again and their size, dots or titles are checked.
 * Rounds of a test often share the folder "out", so its contents carry over unless they are
 * deleted in between.
 */
#include "dispatch/print_to_file.h"

#include <sys/resource.h>

#include <QImage>
#include <csignal>

#include "core/operator.h"
#include "core/settings.h"
#include "dispatch/file_conversion.h"
#include "dispatch/tests/job_fixture.h"
#include "jobs/file_sizes.h"
#include "jobs/job_ticket.h"
#include "jobs/kestrin_job.h"
#include "jobs/size_texts.h"
#include "kits/dwf/dwf_package.h"
#include "kits/pdf.h"
#include "platform/rounding.h"
#include "platform/tests/same_answer.h"
#include "render/convert/raster_convertor.h"

namespace {

class PrintToFiles : public JobFiles {
protected:
    // The caller owns the job and may still change it before Run, as nothing is printed here. The
    // output folder is made at once, so a test for a missing folder has to set another path
    // afterwards.
    std::unique_ptr<CDispatchInfo> OutputOf(const std::vector<std::string>& paths, int type) const {
        auto item = JobOf(kDispatchToFile, nullptr, paths);
        item->target.outputFolder = Folder("out");
        item->target.fileType = type;
        return item;
    }
    /// What the files of a job hold, each as its size and its dots.
    static std::vector<std::string> SheetsOf(const JobFileList& files) {
        std::vector<std::string> all;
        for (const auto& file : files) {
            auto picture = PictureReader::Open(GetFilePath(*file->record), file->record->page);
            if (!picture) {
                // A file that doesn't open still takes its place in the list, with the error as
                // its text, so the positions keep matching the files of the job.
                all.push_back(picture.Failure().text);
                continue;
            }
            const PictureInfo& info = picture.Value()->Info();
            // The size comes first as text, such as "500x600 ", which tests check with
            // starts_with. The raw rows follow, so two entries are equal when size and dots both
            // are.
            std::string& text = all.emplace_back(Format("%ux%u ", info.width, info.height));
            std::vector<uint8_t> row(picture.Value()->RowBytes());
            // Reading stops at the first row that fails. The text is then shorter than that of a
            // whole page and doesn't compare equal to it.
            for (uint32_t y = 0; y < info.height && picture.Value()->ReadRow(row); ++y)
                text.append(row.begin(), row.end());
        }
        return all;
    }
    // Success gives the names in the folder, the mark among them, as in "Harbour.done plan.tif". A
    // job that was aborted has no error text and gives just "failed: ".
    static std::string Run(CDispatchInfo& item) {
        const Status done = PrintToFile(item);
        return done ? NamesIn(item.target.outputFolder) : "failed: " + done.Failure().text;
    }
};

/// No file can grow beyond a few bytes, as on a full disk.
class FullDisk {
public:
    FullDisk() {
        // Writing past the limit raises SIGXFSZ, which ends the process by default. Once it is
        // ignored, the write fails with an error that the code under test can report.
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &m_before);
        // Just the soft limit drops to 100 bytes. The hard limit stays as it was, because a
        // process without privileges can't raise that one again and the destructor has to restore
        // the old state.
        const rlimit small{100, m_before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &m_before); }

private:
    rlimit m_before{};
};

}  // namespace

TEST_F(PrintToFiles, EveryFormatGetsItsFileAndItsName) {
    // Two sources are both called plan, so the second file gets "_1". The PDF has two pages and
    // gives "_P1" and "_P2", while sources of one page keep their plain name.
    const std::vector<std::string> files{SavePlot("a/plan.plt"), SavePlot("b/plan.plt"), SavePdf("set.pdf", 2),
                                         SaveScan("scan.tif")};
    struct Case {
        int type;
        // The content is how each made file has to begin, not the whole of it.
        const char *names, *content;
        bool asVectors = false;
    };
    for (const Case& c :
         {Case{kFileTiff, "Harbour.done plan.tif plan_1.tif scan.tif set_P1.tif set_P2.tif", "II*"},
          {kFileCals, "Harbour.done plan.cal plan_1.cal scan.cal set_P1.cal set_P2.cal", "srcdocid"},
          {kFilePdf, "Harbour.done plan.pdf plan_1.pdf scan.pdf set_P1.pdf set_P2.pdf", "%PDF"},
          {kFileHpgl, "Harbour.done plan.plt plan_1.plt scan.plt set_P1.plt set_P2.plt", "\x1B%0B"},
          {kFilePdf, "Harbour.done plan.pdf plan_1.pdf scan.pdf set_P1.pdf set_P2.pdf", "%PDF-1.3", true},
          {kFileHpgl, "Harbour.done plan.plt plan_1.plt scan.plt set_P1.plt set_P2.plt", "\x1B%0BBPINPS", true},
          {kFileDwf, "Harbour.done plan.dwf plan_1.dwf scan.dwf set_P1.dwf set_P2.dwf", "(DWF V06.00)"},
          {kFileDwf, "Harbour.done plan.dwf plan_1.dwf scan.dwf set_P1.dwf set_P2.dwf", "(DWF V06.00)", true}}) {
        SCOPED_TRACE(c.type);
        const auto item = OutputOf(files, c.type);
        item->retainColorVectors = c.asVectors;
        ASSERT_EQ(Run(*item), c.names);
        // "Harbour.done " takes 13 characters and "plan" 4 more, so substr(17, 4) cuts the
        // extension out of the expected names, such as ".tif".
        for (const char* name : {"plan", "set_P2", "scan"})
            EXPECT_TRUE(ReadWholeFile(JoinPath({item->target.outputFolder, name}) + std::string(c.names).substr(17, 4))
                            .Value()
                            .starts_with(c.content));
        // Several types come twice in the table. Files left from one round would show up in the
        // names of the next, or raise the question whether to replace them.
        DeleteFolder(item->target.outputFolder);
    }
}

TEST_F(PrintToFiles, AllPagesInOneFile) {
    // One page, three pages and one page make the 5 that each format has to hold.
    const std::vector<std::string> files{SavePlot("plan.plt"), SavePdf("set.pdf", 3), SaveScan("scan.tif")};
    for (const int type : {kFilePdf, kFileTiff, kFileDwf}) {
        const auto item = OutputOf(files, type);
        item->target.multipage = true;
        // The mask tries to climb out of the output folder. The file is then looked for in that
        // folder alone, so one written beside it would leave the path empty and fail to open.
        item->target.fileMask = "../Whole set";
        const std::string names = Run(*item);
        std::string whole;
        for (const auto& entry : std::filesystem::directory_iterator(item->target.outputFolder))
            if (entry.path().extension() != ".done") whole = entry.path().string();
        if (type == kFilePdf) {
            const auto pdf = PdfDocument::Open(whole);
            ASSERT_TRUE(pdf) << names;
            EXPECT_EQ(pdf.Value()->PageCount(), 5);
            EXPECT_NEAR(pdf.Value()->Page(0).Value().height, 4, 0.02);
        } else if (type == kFileDwf) {
            const auto dwf = DwfPackage::Open(whole);
            ASSERT_TRUE(dwf) << names;
            std::string titles;
            for (int i = 0; i < dwf.Value()->SheetCount(); ++i) titles += dwf.Value()->ReadSheet(i).Value().name + "\n";
            // The numbers run through the whole job and don't start again with each source. The
            // three pages of the PDF share its name.
            EXPECT_EQ(titles, "1. plan\n2. set\n3. set\n4. set\n5. scan\n");
        } else {
            const auto tiff = PictureReader::Open(whole, 4);
            ASSERT_TRUE(tiff) << names;
            EXPECT_EQ(tiff.Value()->Info().pages, 5);
        }
        DeleteFolder(item->target.outputFolder);
    }
}

/// Each page on a sheet of its own size, with its frame up to the last corner.
TEST_F(PrintToFiles, PagesOfUnequalSizeComeWhole) {
    // Draws a rectangle 10 units inside the sheet. HP-GL has 1016 units to the inch, so that is
    // about one dot at 100 dpi. PS takes the length first, which is why height comes before width
    // in the text.
    const auto frame = [](int width, int height) {
        return Format("PS%d,%dPU10,10PD%d,10PD%d,%dPD10,%dPD10,10PU", height, width, height - 10, height - 10,
                      width - 10, width - 10);
    };
    // Each PG ends a page. 2032 by 4064 units are 2 by 4 inches and 5080 by 6096 are 5 by 6, so at
    // 100 dpi the pages measure 200x400 and 500x600 dots, the same as those of the scan below.
    const std::string plot =
        Save("set.plt", "\x1B%0BINSP1PW0.5" + frame(2032, 4064) + "PG;" + frame(5080, 6096) + "SP0PG;");
    const std::string scan = Path("scans.tif");
    for (const auto& [page, width, height] : {std::tuple{1, 200u, 400u}, {2, 500u, 600u}}) {
        auto tiff = std::move(
            TiffWriter::Create(
                scan,
                {.width = width, .height = height, .compression = 1, .dpi = 100, .rowsPerStrip = 1, .number = page})
                .Value());
        for (uint32_t y = 0; y < height; ++y) {
            // Rows are rounded up to whole bytes. A width of 500 takes 63 bytes or 504 bits, so
            // just 4 bits of the last byte lie on the page. The check of the right edge looks at 5
            // columns and still meets them.
            std::vector<uint8_t> row((width + 7) / 8);
            if (y < 2 || y + 2 >= height) std::ranges::fill(row, uint8_t{0xFF});
            row.front() = row.back() = 0xFF;
            ASSERT_TRUE(tiff->WriteStrip(row));
        }
        ASSERT_TRUE(tiff->Finish());
    }
    struct Case {
        const char* name;
        int type, rotation, color;
        bool asVectors;
    };
    for (const Case& c : {Case{"plain", kFileTiff, 0, kJobColorBlackWhite, false},
                          {"turned in colour", kFileTiff, 90, kJobColorColor, false},
                          {"vectors", kFilePdf, 0, kJobColorBlackWhite, true}}) {
        SCOPED_TRACE(c.name);
        const auto item = OutputOf({plot, scan}, c.type);
        item->retainColorVectors = c.asVectors;
        item->target.resolution = 100;
        for (const auto& file : item->files) {
            file->record->colorMode = static_cast<uint8_t>(c.color);
            file->record->rotation = static_cast<int16_t>(c.rotation);
            // The paper is turned along with the drawing. Page 1 then comes out as 400x200, which
            // is what the transposed size below expects.
            if (c.rotation) SetPaper(*file->record, PaperOf(*file->record).Turned());
        }
        ASSERT_EQ(Run(*item).find("failed"), std::string::npos);
        for (const char* const name : {"set", "scans"})
            for (const auto& [page, width, height] : {std::tuple{1, 200, 400}, {2, 500, 600}}) {
                SCOPED_TRACE(Format("%s, page %d", name, page));
                const std::string path = Path(Format("out/%s_P%d.%s", name, page, c.type == kFilePdf ? "pdf" : "tif"));
                QImage sheet;
                if (c.type == kFilePdf) {
                    const auto pdf = PdfDocument::Open(path);
                    ASSERT_TRUE(pdf);
                    const auto size = pdf.Value()->Page(0).Value();
                    // Page sizes are in inches. Rendering at 100 dpi with the size times 100 gives
                    // the same dots as the TIFF branch, so both can share the checks that follow.
                    sheet = pdf.Value()
                                ->Render(0, 100, 0, 0, RoundToInt(size.width * 100), RoundToInt(size.height * 100))
                                .Value();
                } else {
                    IntSize dpi;
                    const auto made = CRasterConvertor::LoadTiffToDC(path, 0, dpi);
                    ASSERT_TRUE(made) << made.Failure().text;
                    const DeviceBitmap& bits = *made.Value().GetCurrentBitmap();
                    sheet = QImage(bits.Width(), bits.Height(), QImage::Format_RGB32);
                    for (int y = 0; y < bits.Height(); ++y)
                        for (int x = 0; x < bits.Width(); ++x)
                            sheet.setPixel(x, y, bits.ColorOf(bits.GetPixelValue(x, y)));
                }
                const QSize wanted(width, height);
                EXPECT_EQ(sheet.size(), c.rotation ? wanted.transposed() : wanted);
                // Tells whether a part has a dot darker than middle grey. The bottom and right of
                // a QRect belong to it, so the loops include them, and points outside the sheet
                // are skipped.
                const auto inked = [&sheet](const QRect& part) {
                    for (int y = part.top(); y <= part.bottom(); ++y)
                        for (int x = part.left(); x <= part.right(); ++x)
                            if (sheet.valid(x, y) && qGray(sheet.pixel(x, y)) < 128) return true;
                    return false;
                };
                // The frame has to reach the far edges and leave the middle empty. A page cut to
                // the size of the other one would lose its right or lower line, and one on too
                // large a sheet would have that line inside.
                EXPECT_TRUE(inked({sheet.width() - 5, sheet.height() / 2, 5, 1})) << "the right edge";
                EXPECT_TRUE(inked({sheet.width() / 2, sheet.height() - 5, 1, 5})) << "the lower edge";
                EXPECT_FALSE(inked({10, 10, sheet.width() - 20, sheet.height() - 20}));
            }
        DeleteFolder(item->target.outputFolder);
    }
    // So do our own DWF sheets, also where the paper of others doesn't count.
    auto item = OutputOf({plot, scan}, kFileDwf);
    item->target.multipage = true;
    ASSERT_EQ(Run(*item), "Harbour.done Harbour.dwf");
    // The file is the source of the next jobs, so it moves out of the folder that is deleted after
    // each round.
    std::filesystem::rename(Path("out/Harbour.dwf"), Path("sheets.dwf"));
    const CSettingsManager settings;
    for (const bool paperCounts : {true, false}) {
        settings.SetDWFUsePaperSettings(paperCounts);
        item = OutputOf({Path("sheets.dwf")}, kFileTiff);
        if (paperCounts) item->options |= kDispatchDWFUsePaperSettings;
        item->target.resolution = 100;
        // Two pages of the plot and two of the scan make four sheets. The second is the large page
        // of the plot, 5 by 6 inches, whether the paper counts or not.
        EXPECT_NE(Run(*item).find("sheets_P4.tif"), std::string::npos);
        EXPECT_EQ(SizeInInches(Path("out/sheets_P2.tif")), "5x6@100");
        DeleteFolder(Path("out"));
    }
    // Where new files get standard sheets, so do the pages.
    item = OutputOf({scan}, kFileTiff);
    item->target.resolution = 100;
    // Adds the sheets to the job and then fits its first file to them. The list has to be filled
    // first, as the fitting chooses from it.
    const auto takeStandard = [&item](std::initializer_list<std::pair<float, float>> sizes) {
        for (const auto& [width, height] : sizes) {
            auto sheet = std::make_shared<_tagSheetInfo>();
            sheet->SheetSizeX = width;
            sheet->SheetSizeY = height;
            item->sheets.push_back(sheet);
        }
        FitFileToStandardSheet(*item->files[0]->record, item->sheets);
    };
    takeStandard({{3, 4.5f}, {6, 7}});
    ASSERT_EQ(Run(*item), "Harbour.done scans_P1.tif scans_P2.tif");
    // Page 2 measures 5 by 6 inches and is too large for 3 by 4.5. It gets the 6 by 7 sheet lying
    // on its side, 7 wide and 6 high, which still holds it.
    EXPECT_EQ(SizeInInches(Path("out/scans_P2.tif")), "7x6@100") << "less of the roll";
    EXPECT_THAT(item->notices.Take(), testing::IsEmpty());
    // One that was chosen for all may cut some, which nobody saw.
    for (const float trimmed : {0.f, 0.5f}) {
        DeleteFolder(Path("out"));
        item = OutputOf({scan}, kFileTiff);
        item->target.resolution = 100;
        _tagJobFileInfo& record = *item->files[0]->record;
        // The chosen paper comes from the record and is too small for page 2, which is 5 by 6
        // inches. The notice has to end in that page both with the width as it is and with half an
        // inch taken off.
        SetPaper(record, {PaperOf(record).width - trimmed, PaperOf(record).height});
        record.sheetChoice = kJobSheetChosen;
        ASSERT_EQ(Run(*item), "Harbour.done scans_P1.tif scans_P2.tif");
        EXPECT_THAT(item->notices.Take(), testing::ElementsAre(testing::EndsWith("cut: page 2"))) << trimmed;
    }
    DeleteFolder(Path("out"));
    item = OutputOf({scan}, kFileTiff);
    item->files[0]->record->sheetChoice = kJobSheetChosen;
    item->files[0]->record->cropWidth = item->files[0]->record->cropHeight = 1;
    ASSERT_EQ(Run(*item), "Harbour.done scans_P1.tif scans_P2.tif");
    EXPECT_THAT(item->notices.Take(), testing::IsEmpty()) << "a part of each was chosen";
    // Half an A4 and half an A3 miss only the half millimetre by which A6 and A5 are smaller.
    DeleteFolder(Path("out"));
    // With 40 units to the millimetre, the pages are 297 by 210 and 420 by 297 mm. At a zoom of 50
    // they become 148.5 by 105 and 210 by 148.5 mm, while the sheets offered below measure 5.82
    // inches there, about 148 mm. So small a lack must neither lead to a larger sheet nor raise a
    // notice.
    item = OutputOf({Save("metric.plt", "\x1B%0BINSP1PS11880,8400PD99,99PG;PS16800,11880PD99,99PG;")}, kFileTiff);
    item->target.resolution = 100;
    item->files[0]->record->zoom = 50;
    takeStandard({{4.13f, 5.82f}, {5.82f, 8.27f}});
    ASSERT_EQ(Run(*item), "Harbour.done metric_P1.tif metric_P2.tif");
    // The sheet of 5.82 by 8.27 inches lies on its side, and its size is given here in whole
    // inches.
    EXPECT_EQ(SizeInInches(Path("out/metric_P2.tif")), "8x6@100");
    EXPECT_THAT(item->notices.Take(), testing::IsEmpty());
}

/// The lines of a plot, and a page that lies over them as a picture.
TEST_F(PrintToFiles, PdfFilesBecomeGreyWhereThatIsChosen) {
    const std::string plot = Save("red.plt", "\x1B%0BINPC1,255,0,0SP1PW5PS4064,2032PU0,0PD4064,2032PUSP0PG;");
    std::string blue = ReadWholeFile(SavePdf("blue.pdf", 1)).Value();
    // The added "0 0 1 rg " sets blue as the fill colour and is 9 bytes long, so the length of the
    // stream goes from 14 to 23. The 22 characters replaced are exactly the text that is searched
    // for.
    blue.replace(blue.find("<</Length 14>>\nstream\n"), 22, "<</Length 23>>\nstream\n0 0 1 rg ");
    const std::string page = Save("blue.pdf", blue);
    for (const bool isGrey : {false, true}) {
        const auto item = OutputOf({plot}, kFilePdf);
        item->target.grayOutput = isGrey;
        auto& overlay = item->files[0]->overlays.emplace_back(CreateJobFileDef("1.0"));
        ASSERT_TRUE(InitJobFileFromPath(page, *overlay));
        // Both the plot and the page over it ask for colour, so grey can come from nothing but the
        // choice in the target.
        item->files[0]->record->colorMode = overlay->record->colorMode = kJobColorColor;
        ASSERT_EQ(Run(*item), "Harbour.done red.pdf");
        const auto pdf = PdfDocument::Open(Path("out/red.pdf"));
        ASSERT_TRUE(pdf);
        const QImage sheet = pdf.Value()->Render(0, 50, 0, 0, 100, 200).Value();
        bool line = false, square = false;  // in colours
        for (int y = 0; y < sheet.height(); ++y)
            for (int x = 0; x < sheet.width(); ++x) {
                // A pixel with more blue than red counts for the square, one with more red for the
                // line. Where both are equal, as in white, black and grey, the comparison adds
                // false and changes neither.
                const QColor colour = sheet.pixelColor(x, y);
                (colour.blue() > colour.red() ? square : line) |= colour.red() != colour.blue();
            }
        EXPECT_EQ(line, !isGrey);
        EXPECT_EQ(square, !isGrey);
        DeleteFolder(item->target.outputFolder);
    }
}

TEST_F(PrintToFiles, TheJobFileOpensWhatWasMade) {
    const auto item = OutputOf({SavePlot("in/sub/plan.plt"), SavePdf("in/set.pdf", 2)}, kFileTiff);
    item->target.sourceRoot = Path("in");
    item->target.jobTicketWithOutput = true;
    // The turning and the inversion go into the dots of the made file. The job file must therefore
    // say 0 for both, or they would be applied a second time when it is printed.
    item->files[0]->record->rotation = 90;
    item->files[0]->record->negative = 1;
    // The name of the job must not lead out of the folder either. What it becomes isn't fixed
    // here, so the job file is found by its extension.
    WriteField(item->settings.jobName, "../x");
    ASSERT_EQ(Run(*item).find("failed"), std::string::npos);
    std::string ticket;
    for (const auto& entry : std::filesystem::directory_iterator(item->target.outputFolder))
        if (entry.path().extension() == ".pjt") ticket = entry.path().string();
    CJobTicketArchiveRead reader(ticket, 0);
    CJobDef job;
    ASSERT_TRUE(reader.ReadJob(job)) << reader.LastError();
    std::string files;
    for (const auto& file : job.files) {
        const _tagJobFileInfo& record = *file->record;
        const std::string path = GetFilePath(record);
        // What follows the output folder is compared. "in/sub/plan.plt" keeps its "sub" because
        // the source root is "in", and a file that the job names but that isn't there shows as
        // missing.
        files += path.substr(item->target.outputFolder.size() + 1) + (FileExists(path) ? " " : " is missing ") +
                 Format("%d %d %d %d\n", record.fileType, record.page, record.rotation, record.negative);
    }
    EXPECT_EQ(files, "sub/plan.tif 10 0 0 0\nset_P1.tif 10 0 0 0\nset_P2.tif 10 0 0 0\n");
}

TEST_F(PrintToFiles, WhatWasMadePrintsAgainAsItIs) {
    for (const bool combine : {false, true}) {
        SCOPED_TRACE(combine);
        // The last plot lies outside the source root, so its path relative to that root would
        // start with "..". It still has to land in the output folder.
        auto item = OutputOf({SavePlot("in/a.plt"), SavePdf("in/set.pdf", 2), SavePlot("beside/b.plt")}, kFileTiff);
        item->target.sourceRoot = Path("in");
        item->target.jobTicketWithOutput = true;
        item->target.multipage = combine;
        item->target.resolution = 100;
        _tagJobFileInfo& first = *item->files[0]->record;
        // These settings change the dots of the first print. If the job file repeated one of them,
        // the second print would differ from the first.
        first.zoom = 200;
        first.mirror = 1;
        first.cropWidth = 1;
        first.cropHeight = 2;
        first.rotation = 90;
        item->files[1]->record->placement = kJobPlaceCenter;
        WriteField(item->files[1]->record->paperSize, "5x6");
        item->files[1]->record->sheetChoice = kJobSheetChosen;  // for all its pages
        item->files[2]->record->colorMode = kJobColorColor;
        ASSERT_EQ(Run(*item).find("failed"), std::string::npos);
        EXPECT_FALSE(FileExists(Path("beside/b.tif"))) << "beside the source root, not beside the output";

        CJobDef job;
        CJobTicketArchiveRead ticket(Path("out/Harbour.pjt"), 0);
        ASSERT_TRUE(ticket.ReadJob(job)) << ticket.LastError();
        ASSERT_EQ(job.files.size(), 4u);
        const std::vector<std::string> made = SheetsOf(job.files);
        EXPECT_TRUE(made[1].starts_with("500x600 ") && made[2].starts_with("500x600 "));
        // The two pages must differ, or a job file that names the same page twice would pass the
        // comparison at the end.
        EXPECT_NE(made[1], made[2]);

        CDispatchInfo again(kDispatchToFile, nullptr, *job.settings, job.files);
        // The second print takes over the format, resolution and combining of the first. Its
        // sources now lie in "out", so the old source root no longer applies.
        again.target = item->target;
        again.target.outputFolder = Folder("again");
        again.target.sourceRoot.clear();
        ASSERT_EQ(Run(again).find("failed"), std::string::npos);
        CJobDef second;
        CJobTicketArchiveRead other(Path("again/Harbour.pjt"), 0);
        ASSERT_TRUE(other.ReadJob(second)) << other.LastError();
        EXPECT_TRUE(SheetsOf(second.files) == made);
        DeleteFolder(Path("out"));
        DeleteFolder(Path("again"));
    }
}

TEST_F(PrintToFiles, AKestrinJobPrintsAgainAsItIs) {
    auto item = OutputOf({SavePlot("a.plt"), SavePdf("set.pdf", 2)}, kFileTiff);
    item->kind = kDispatchKestrinFolder;
    item->target.kestrinFolder = Folder("queue");
    item->target.kestrinJobNumber = "00000007";
    item->target.resolution = 100;
    _tagJobFileInfo& first = *item->files[0]->record;
    first.zoom = 50;
    first.mirror = 1;
    first.rotation = 90;
    WriteField(first.paperSize, "5x6");
    Listener window;
    // The status has to be set before the job is posted, as the manager takes over the item. The
    // item and the reference to its first record aren't used after that.
    item->status = window.Status();
    CDispatchManager manager;
    manager.PostJob(std::move(item));
    // The job ends later than PostJob returns. Events are pumped until the listener has its
    // report, and the files in the queue are read after that.
    ASSERT_TRUE(PumpUntil([&] { return !window.finished.empty(); }));
    ASSERT_TRUE(window.finished[0].starts_with("1 ")) << window.finished[0];

    JobFileList files;
    ASSERT_TRUE(CKSJobTicketReader(Path("queue/00000007.job")).GetJobFiles(files));
    const std::vector<std::string> made = SheetsOf(files);
    ASSERT_EQ(made.size(), 3u);
    EXPECT_TRUE(made[0].starts_with("500x600 "));
    // This job gets empty settings and so has no name. Its job file is then "job.pjt" instead of
    // one named after the job.
    CDispatchInfo again(kDispatchToFile, nullptr, {}, files);
    again.target.outputFolder = Folder("again");
    again.target.resolution = 100;
    again.target.jobTicketWithOutput = true;
    ASSERT_EQ(Run(again).find("failed"), std::string::npos);
    CJobDef printed;
    CJobTicketArchiveRead ticket(Path("again/job.pjt"), 0);
    ASSERT_TRUE(ticket.ReadJob(printed)) << ticket.LastError();
    EXPECT_TRUE(SheetsOf(printed.files) == made);
}

TEST_F(PrintToFiles, StampsDontCountOurCoverSheet) {
    auto item = OutputOf({SavePdf("summary.pdf", 2), SavePdf("set.pdf", 2), SavePlot("plan.plt")}, kFileTiff);
    // The first file becomes the cover sheet by its id. Its two pages are converted like the
    // others but don't count, which leaves 2 + 1 = 3 pages for the stamps.
    item->coverSheet = ReadField(item->files[0]->record->fileId);
    ASSERT_FALSE(item->coverSheet.empty());
    std::string numbers;
    ASSERT_TRUE(ConvertFiles(
        *item, "", 100,
        [](const CJobFileDef& file, const FileNumbers& n) -> ConvertedFile {
            // No file is made. The path carries the numbers that the converter was given over to
            // the second function, which collects them.
            return {.path = Format("%s %d of %d, ", ReadField(file.record->name).c_str(), n.number, n.count)};
        },
        [&](size_t position, const ConvertedFile& made) -> Status {
            // Positions start at 0 and include the cover sheet, so 0 and 1 are its pages and are
            // left out.
            if (position > 1) numbers += made.path;
            return {};
        }));
    EXPECT_EQ(numbers, "set.pdf 1 of 3, set.pdf 2 of 3, plan.plt 3 of 3, ");
}

TEST_F(PrintToFiles, NamesFollowThePattern) {
    const auto item = OutputOf({SavePlot("plan.plt"), SavePlot("roof.plt")}, kFileTiff);
    // In the result <J> is the name of the job, <N:###> the running number filled up to three
    // digits and <F> the name of the source without its extension.
    item->target.fileMask = "<J>_<N:###>_<F>";
    EXPECT_EQ(Run(*item), "Harbour.done Harbour_001_plan.tif Harbour_002_roof.tif");
}

TEST_F(PrintToFiles, FilesOfEarlierRunsAreAskedAbout) {
    const std::vector<std::string> files{SavePlot("plan.plt"), SavePlot("roof.plt")};
    struct Case {
        // Abort ends the job at the first question and leaves the old files. Retry replaces that
        // one file, so the second file asks again. Ignore replaces all after one question.
        int answer, asked;
        const char* result;
    };
    for (const Case& c : {Case{kAnswerAbort, 1, "failed: "},
                          {kAnswerRetry, 2, "Harbour.done plan.tif roof.tif"},
                          {kAnswerIgnore, 1, "Harbour.done plan.tif roof.tif"}}) {
        SCOPED_TRACE(c.answer);
        for (const char* name : {"out/plan.tif", "out/roof.tif", "out/Harbour.done"}) Save(name, "old");
        SameAnswer operatorSays(c.answer);
        const auto item = OutputOf(files, kFileTiff);
        EXPECT_EQ(Run(*item), c.result);
        EXPECT_EQ(operatorSays.asked, c.asked);
        EXPECT_EQ(ReadWholeFile(Path("out/plan.tif")).Value() == "old", c.answer == kAnswerAbort);
        // Of a job whose files stay, the mark does, too.
        EXPECT_TRUE(FileExists(Path("out/Harbour.done")));
    }
    // The file of all pages, too, in every format.
    for (const auto& [type, name] :
         {std::pair{kFilePdf, "out/Harbour.pdf"}, {kFileTiff, "out/Harbour.tif"}, {kFileDwf, "out/Harbour.dwf"}})
        for (const int answer : {kAnswerAbort, kAnswerRetry}) {
            SCOPED_TRACE(Format("%s %d", name, answer));
            Save(name, "of another customer");
            const SameAnswer operatorSays(answer);
            const auto item = OutputOf(files, type);
            item->target.multipage = true;
            EXPECT_EQ(Run(*item) == "failed: ", answer == kAnswerAbort);
            // All pages share one file, so retry asks once here, not once for each source.
            EXPECT_EQ(operatorSays.asked, 1);
            EXPECT_EQ(ReadWholeFile(Path(name)).Value() == "of another customer", answer == kAnswerAbort);
            // The last job of this test compares all names in the folder, so these files may not
            // stay.
            std::filesystem::remove(Path(name));
        }
    // Nobody is there to answer for a hot folder: both customers get theirs.
    const SameAnswer nobody(kAnswerAbort);
    const UnattendedWork quiet;
    const auto item = OutputOf(files, kFileTiff);
    // Nobody is asked, the files already there stay as they are, and the new ones get "_1". Each
    // of the two changed names gives a notice.
    item->unattended = true;
    const std::string before = ReadWholeFile(Path("out/plan.tif")).Value();
    EXPECT_EQ(Run(*item), "Harbour.done plan.tif plan_1.tif roof.tif roof_1.tif");
    EXPECT_EQ(ReadWholeFile(Path("out/plan.tif")).Value(), before);
    EXPECT_EQ(nobody.asked, 0);
    EXPECT_EQ(item->notices.Take().size(), 2u);
}

/// Other programs wait for a mark and then open the job file of its name.
TEST_F(PrintToFiles, EachJobOfOneNameHasItsOwnJobFileAndMark) {
    const UnattendedWork quiet;
    const auto print = [this](const std::string& drawing) {
        const auto item = OutputOf({drawing}, kFileTiff);
        item->target.jobTicketWithOutput = true;
        return Run(*item);
    };
    const std::string first = "Harbour.done Harbour.pjt plan.tif";
    EXPECT_EQ(print(SavePlot("a/plan.plt")), first);
    // The second job finds both names of the first in use, so its job file and its mark move on to
    // "_1" together.
    EXPECT_EQ(print(SavePlot("b/plan.plt")), "Harbour.done Harbour.pjt Harbour_1.done Harbour_1.pjt plan.tif plan_1.tif");
    // Where the first was fetched, its name is free again.
    for (const char* name : {"out/Harbour.pjt", "out/plan.tif"}) std::filesystem::remove(Path(name));
    // The mark of the first job is still there, but its job file is gone and that frees the name.
    // Otherwise a third pair with "_2" would appear.
    EXPECT_EQ(print(SavePlot("c/plan.plt")), "Harbour.done Harbour.pjt Harbour_1.done Harbour_1.pjt plan.tif plan_1.tif");
}

TEST_F(PrintToFiles, LongNamesFit) {
    const UnattendedWork quiet;
    for (const bool joined : {false, true})
        for (int run = 0; run < 2; ++run) {
            const auto item = OutputOf({SavePlot("plan.plt")}, kFilePdf);
            // With an extension, 255 letters exceed the 255 bytes that Linux file systems commonly
            // allow for a name. The name goes into the joined file and the job file in one round
            // and through the mask in the other.
            WriteField(item->settings.jobName, std::string(255, 'n'));
            item->target.jobTicketWithOutput = item->target.multipage = joined;
            item->target.fileMask = joined ? "" : "<J>";
            EXPECT_FALSE(Run(*item).starts_with("failed")) << Run(*item);
        }
}

TEST_F(PrintToFiles, FailuresLeaveNothingHalfAndNoSourceChanges) {
    Folder("out");
    // The scan lies in the output folder, so the job would write its result over its own source.
    // It must refuse and leave no mark.
    const std::string scan = SaveScan("out/scan.tif"), before = ReadWholeFile(scan).Value();
    auto item = OutputOf({scan}, kFileTiff);
    EXPECT_EQ(Run(*item), "failed: " + scan + ": this file belongs to the job and isn't replaced.");
    EXPECT_EQ(ReadWholeFile(scan).Value(), before);
    EXPECT_EQ(NamesIn(Path("out")), "scan.tif");

    const std::string plot = SavePlot("plan.plt"), bad = SavePdf("bad.pdf", 1);
    item = OutputOf({plot, bad}, kFilePdf);
    item->target.multipage = true;
    // The PDF is sound while the job is built and is broken just before the print. The plot comes
    // first, so its page may already be made when the failure shows, and it mustn't stay behind.
    Save("bad.pdf", "%PDF-1.4\nno more");
    EXPECT_NE(Run(*item).find(bad), std::string::npos);
    EXPECT_EQ(NamesIn(Path("out")), "scan.tif");

    for (const auto& [type, combine] : {std::pair{kFilePdf, false}, {kFilePdf, true}, {kFileDwf, true}}) {
        item = OutputOf({plot}, type);
        item->target.multipage = combine;
        // The limit starts after the job is built and ends with the round, so it meets the print
        // and not the making of its sources.
        const FullDisk full;
        EXPECT_TRUE(Run(*item).starts_with("failed: "));
        EXPECT_EQ(NamesIn(Path("out")), "scan.tif");
    }

    item = OutputOf({plot}, kFileTiff);
    // Path just gives the name, while Folder would also make the folder.
    item->target.outputFolder = Path("away");
    EXPECT_EQ(Run(*item), "failed: " + Path("away") + ": the output folder is missing.");
}
