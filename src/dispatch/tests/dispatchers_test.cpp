#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <QTcpServer>
#include <QTcpSocket>
#include <QTemporaryDir>
#include <future>

#include "devices/tests/black_part.h"
#include "dispatch/driver_printing.h"
#include "dispatch/family_dispatchers.h"
#include "dispatch/printer_job.h"
#include "dispatch/tests/fake_steps.h"
#include "jobs/file_record.h"
#include "jobs/job_ticket.h"
#include "jobs/kestrin_job.h"
#include "kits/tests/servers.h"
#include "kits/tiff_writer.h"
#include "kits/zip.h"
#include "platform/print/spooler.h"
#include "platform/print/tests/cups_server.h"
#include "platform/tests/network_printer.h"
#include "testing/reserved_port.h"

namespace {

using Texts = std::vector<std::string>;

/// A job for a printer on this machine. Each file holds its own name in brackets.
class Dispatchers : public testing::Test {
protected:
    std::string Path(const std::string& name) const {
        return m_folder.filePath(QString::fromStdString(name)).toStdString();
    }
    std::unique_ptr<CDispatchInfo> Item(int type, const std::string& port, const Texts& names) {
        CDeviceInfo device = Printer("Oak", type);
        device.IPAddress = "127.0.0.1";
        device.Port = port;
        auto item = Job(kDispatchPrint, &device, names);
        for (const auto& file : item->files) {
            const std::string name = ReadField(file->record->name);
            WriteField(file->record->folder, m_folder.path().toStdString());
            EXPECT_TRUE(SaveWholeFile(Path(name), "<" + name + ">"));
        }
        return item;
    }
    static std::string Send(CDispatchInfo& item) {
        const auto dispatcher = CreateDispatcher(item);
        return dispatcher->Dispatch() ? "sent" : dispatcher->GetMessage();
    }
    const QTemporaryDir m_folder;
};

}  // namespace

TEST_F(Dispatchers, PlainPrintersGetEveryCopyInOrder) {
    for (const bool collate : {false, true}) {
        SCOPED_TRACE(collate);
        NetworkPrinter printer;
        auto item = Item(kPrinterGeneric, printer.Port(), {"a", "b"});
        item->settings.copies = 2;
        item->settings.collate = collate;
        item->files[1]->record->copies = 2;
        EXPECT_EQ(Send(*item), "sent");
        EXPECT_EQ(printer.Jobs(6), collate ? (Texts{"<a>", "<b>", "<b>", "<a>", "<b>", "<b>"})
                                           : (Texts{"<a>", "<a>", "<b>", "<b>", "<b>", "<b>"}));
    }
}

TEST_F(Dispatchers, TheNextStartTellsHowFarAKilledProgramHadCome) {
    const SendNote ofThisProgram("Roof");
    for (const size_t killedAt : {0u, 1u, 3u}) {
        const pid_t program = fork();
        if (program == 0) {
            auto item = Item(kPrinterGeneric, "", {"a", "b"});
            item->settings.copies = 2;
            item->settings.collate = 1;
            item->note = std::make_unique<SendNote>("Cellar");
            if (killedAt == 0) _exit(0);
            const Status sent = SendRuns(*item, PlanRuns(*item), [&, print = 0u](auto&, auto&) mutable {
                if (++print == killedAt) _exit(0);
                return Status();
            });
            _exit(sent ? 1 : 2);
        }
        int ended = -1;
        waitpid(program, &ended, 0);
        ASSERT_EQ(ended, 0);
    }
    SendNote("Attic").Sending("Oak");
    const auto unfinished = TakeUnfinishedSends();
    ASSERT_TRUE(unfinished) << unfinished.Failure().text;
    const std::string job = "The job \"Cellar\" was ";
    EXPECT_THAT(unfinished.Value(),
                testing::UnorderedElementsAre(
                    job + "not sent: the program ended before.",
                    job + "broken off on its way to Oak: 0 of 4 prints were sent, then a was begun.",
                    job + "broken off on its way to Oak: 2 of 4 prints were sent, then a was begun."));
    EXPECT_THAT(TakeUnfinishedSends().Value(), testing::IsEmpty()) << "told twice";
}

TEST_F(Dispatchers, FailuresNamePrinterFileAndCause) {
    auto item = Item(kPrinterGeneric, "", {"a", "b"});
    item->device->IPAddress = "";
    EXPECT_EQ(Send(*item), "Oak: a: the printer has no address.");

    NetworkPrinter printer;
    item = Item(kPrinterGeneric, printer.Port(), {"a", "b"});
    std::filesystem::remove(Path("b"));
    EXPECT_EQ(Send(*item),
              "Oak: b: the file can't be read: No such file or directory\n1 of 2 prints were sent before.");

    NetworkPrinter refusing(NetworkPrinter::Answer("\1"));
    item = Item(kPrinterGeneric, refusing.Port(), {"a"});
    item->device->UseLPR = true;
    EXPECT_EQ(Send(*item), "Oak: a: Target printer rejected job.");
    NetworkPrinter full(NetworkPrinter::Answer(std::string("\0\0\0\0\1", 5)));  // when it has the data
    item->device->Port = full.Port();
    EXPECT_EQ(Send(*item), "Oak: a: Target printer rejected job.");
    EXPECT_NE(Send(*Item(kPrinterDroplet, "", {"a"})).find("not available"), std::string::npos);
}

TEST_F(Dispatchers, ABusyPrinterIsAskedAgain) {
    const ReservedPort port;
    auto item = Item(kPrinterGeneric, std::to_string(port.Number()), {"a"});
    std::unique_ptr<NetworkPrinter> printer;
    std::jthread before([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(700));
        printer = std::make_unique<NetworkPrinter>(NetworkPrinter::Listen, port.Number());
    });
    EXPECT_EQ(Send(*item), "sent");
    before.join();
    EXPECT_EQ(printer->Jobs(1), Texts{"<a>"});
}

TEST_F(Dispatchers, OnlyABusyPrinterIsWaitedFor) {
    auto item = Item(kPrinterGeneric, "1", {"a"});
    item->device->IPAddress = "255.255.255.255";  // no road leads there
    Listener window;
    item->status = window.Status();
    window.onStatus = [&] { *window.cancelled = window.texts.back().find("Trying again") != std::string::npos; };
    EXPECT_NE(Send(*item), "sent");
    EXPECT_FALSE(*window.cancelled);
}

TEST_F(Dispatchers, ACancelTellsWhatABusyPrinterMayHave) {
    struct Case {
        int type;
        bool lpr;
        int16_t page, pageCount;
        Texts told;
    };
    for (const Case& c : {Case{kPrinterGeneric, false, 0, 1, {"Oak may still print a, which was being sent."}},
                          {kPrinterGeneric, false, 2, 7, {"Oak may still print page 3 of a, which was being sent."}},
                          {kPrinterHp, false, 0, 7, {"Oak may still print page 1 of a, which was being sent."}},
                          {kPrinterGeneric, true, 0, 1, {}}}) {  // an LPR job that isn't accepted yet has no data
        SCOPED_TRACE(Format("type: %d, LPR: %d, page: %d of %d", c.type, c.lpr, c.page, c.pageCount));
        QTcpServer printer;
        ASSERT_TRUE(printer.listen(QHostAddress::LocalHost));
        auto item = Item(c.type, std::to_string(printer.serverPort()), {"a"});
        std::filesystem::resize_file(Path("a"), 64 << 20);  // more than the network takes at once
        item->device->UseLPR = c.lpr;
        item->files[0]->record->page = c.page;
        item->files[0]->record->pageCount = c.pageCount;
        item->files[0]->record->pagesExpanded = 1;
        item->status.cancelled = std::make_shared<std::atomic<bool>>(false);
        const auto sent = std::async(std::launch::async, [&] {
            const ItemWork here(*item);
            return Send(*item);
        });
        EXPECT_TRUE(printer.waitForNewConnection(10000) && printer.nextPendingConnection()->waitForReadyRead(10000));
        *item->status.cancelled = true;
        sent.wait();
        EXPECT_EQ(item->notices.Take(), c.told);
    }
}

TEST_F(Dispatchers, PrintersListenAtThePortOfTheirWay) {
    // An address of this process: others may test at the same time.
    const int process = static_cast<int>(getpid());
    const std::string address = Format("127.%d.%d.1", 1 + process / 250 % 250, 1 + process % 250);
    for (const bool lpr : {false, true})
        for (const char* stored : {"", lpr ? "9100" : "515"}) {  // one of the other way is a leftover
            SCOPED_TRACE(Format("LPR: %d, port: %s", lpr, stored));
            QTcpServer printer;
            if (!printer.listen(QHostAddress(QString::fromStdString(address)), lpr ? 515 : 9100))
                continue;  // only root's
            auto item = Item(kPrinterGeneric, stored, {"a"});
            item->device->IPAddress = address;
            item->device->UseLPR = lpr;
            item->status.cancelled = std::make_shared<std::atomic<bool>>(false);
            const auto sent = std::async(std::launch::async, [&] { return Send(*item); });
            EXPECT_TRUE(printer.waitForNewConnection(10000));
            *item->status.cancelled = true;
        }
}

TEST_F(Dispatchers, FamiliesPutTheirTicketsAroundTheData) {
    struct Case {
        int type, headers;
        Texts parts;  // of the jobs, in this order
        size_t jobs;
    };
    for (const Case& c :
         {Case{kPrinterOce, 1, {"*OceJobBegin", "%!EndTicket\r\n\r\n*OceJobData\r\n<a><b>"}, 1},
          {kPrinterOce, 2, {"BEGMF", "JB=1", "ENDMF ;\r\n<a>", "BEGMF", "JB=2", "ENDMF ;\r\n<b>"}, 2},
          {kPrinterXerox, 1, {"COPIES=3", "LANGUAGE=AUTO\n<a>\x1b%-12345X@PJL EOJ", "COPIES=3", "<b>"}, 2},
          {kPrinterHp, 1, {"COPIES=3", "LANGUAGE=AUTO\n<a>\x1b%-12345X@PJL EOJ", "<b>"}, 2},
          {kPrinterHpPageWide, 1, {"<a>", "<a>", "<a>", "<b>", "<b>", "<b>"}, 6}}) {
        SCOPED_TRACE(c.type * 10 + c.headers);
        NetworkPrinter printer;
        auto item = Item(c.type, printer.Port(), {"a", "b"});
        item->device->JobSubmitHeaders = static_cast<int16_t>(c.headers);
        item->settings.copies = 3;
        EXPECT_EQ(Send(*item), "sent");
        std::string all;
        for (const std::string& job : printer.Jobs(c.jobs)) all += job;
        size_t at = 0;
        for (const std::string& part : c.parts) {
            at = all.find(part, at);
            ASSERT_NE(at, std::string::npos) << part << " in " << all;
            at += part.size();
        }
    }
}

TEST_F(Dispatchers, FtpLocationsGetAPackageThatOpensElsewhere) {
    const QTemporaryDir served;
    const TestServer server("ftp", served.path().toStdString());
    std::filesystem::create_directory(served.path().toStdString() + "/in");
    std::filesystem::create_directory(Path("other"));
    auto item = Item(kPrinterGeneric, "", {"a.plt", "b.plt", "a.plt"});
    item->kind = kDispatchFtp;
    item->target.ftpAddress = server.Address();
    item->target.ftpUserName = "shop";
    item->target.ftpPassword = "secret";
    item->target.ftpFolder = "in";
    item->target.ftpPassive = true;
    ASSERT_TRUE(SaveWholeFile(Path("other/a.plt"), "another"));
    WriteField(item->files[2]->record->folder, Path("other"));
    ASSERT_TRUE(SaveWholeFile(Path("thin.ppn"), "pens"));
    WriteField(item->files[0]->record->penSet, Path("thin.ppn"));
    WriteField(item->files[0]->record->foldPreset, "Automatic");
    WriteField(item->files[1]->record->penSet, "None");
    ASSERT_TRUE(SaveWholeFile(Path("warm.clrset"), "colours"));
    WriteField(item->settings.colorSet, Path("warm.clrset"));
    item->files[1]->overlays.push_back(std::make_unique<CJobFileDef>(*item->files[2]));
    WriteField(item->files[1]->overlays[0]->record->name, "stamp.plt");
    ASSERT_TRUE(SaveWholeFile(Path("other/stamp.plt"), "over"));
    for (int i = 0; i < 3; ++i) EXPECT_EQ(Send(*item), "sent");
    EXPECT_EQ(GetFilePath(*item->files[0]->record), Path("a.plt"));
    const std::filesystem::directory_iterator packages(served.path().toStdString() + "/in");
    EXPECT_EQ(std::distance(begin(packages), end(packages)), 3) << "jobs of one second";

    std::string package;
    for (const auto& entry : std::filesystem::directory_iterator(served.path().toStdString() + "/in"))
        package = entry.path();
    ASSERT_TRUE(GetFilePart(package, FilePart::Name).starts_with("Harbour_FTP_")) << package;
    auto zip = ZipReader::Open(package);
    ASSERT_TRUE(zip) << zip.Failure().text;
    const std::string target = Path("unpacked");
    std::filesystem::create_directory(target);
    Texts names;
    for (size_t i = 0; i < zip.Value()->Entries().size(); ++i) {
        names.push_back(zip.Value()->Entries()[i].name);
        EXPECT_TRUE(zip.Value()->Extract(i, target));
    }
    const std::string ticket = GetFilePart(package, FilePart::BareName) + ".pjt";
    EXPECT_EQ(names, (Texts{"a.plt", "thin.ppn", "b.plt", "stamp.plt", "_1/a.plt", "warm.clrset", ticket}));
    CJobDef job;
    CJobTicketArchiveRead read(JoinPath({target, ticket}), 0);
    ASSERT_TRUE(read.ReadJob(job)) << read.LastError();
    ASSERT_EQ(job.files.size(), 3u);
    EXPECT_EQ(ReadWholeFile(GetFilePath(*job.files[2]->record)).Value(), "another");
    EXPECT_EQ(ReadWholeFile(GetFilePath(*job.files[1]->overlays[0]->record)).Value(), "over");
    EXPECT_EQ(ReadField(job.files[0]->record->penSet), JoinPath({target, "thin.ppn"}));
    EXPECT_STREQ(job.settings->colorSet, "warm.clrset");

    std::filesystem::remove(Path("b.plt"));
    EXPECT_EQ(Send(*item), Path("b.plt") + ": the file is missing");
    ASSERT_TRUE(SaveWholeFile(Path("b.plt"), "b"));
    item->target.ftpFolder = "gone";
    EXPECT_EQ(Send(*item).find(server.Address() + ": gone: "), 0u);
    item->target.ftpPassword = "wrong";
    EXPECT_NE(Send(*item).find("Unable to connect to FTP server: " + server.Address()), std::string::npos);
}

TEST_F(Dispatchers, FujiPrintersGetEachFileOnceOverFtp) {
    const QTemporaryDir served;
    const TestServer server("ftp", served.path().toStdString());
    auto item = Item(kPrinterXeroxFuji, "", {"a", "b"});
    item->device->IPAddress = server.Address();
    item->device->UserName = "drop";  // stores, and does nothing else
    item->device->Pasword = "secret";
    EXPECT_EQ(Send(*item), "sent");
    Texts jobs;
    for (const auto& entry : std::filesystem::directory_iterator(served.path().toStdString()))
        jobs.push_back(ReadWholeFile(entry.path()).Value());
    std::ranges::sort(jobs);
    ASSERT_EQ(jobs.size(), 2u);
    EXPECT_NE(jobs[0].find("LANGUAGE=TIFF6\n<a>\x1b%-12345X@PJL EOJ"), std::string::npos);
    std::filesystem::remove(Path("a"));
    EXPECT_NE(Send(*item).find(Path("a")), std::string::npos);
}

TEST_F(Dispatchers, KestrinQueuesGetSheetsAndJobFile) {
    auto item = Item(kPrinterGeneric, "", {"a_1.tif"});
    item->kind = kDispatchKestrinFolder;
    item->target.kestrinFolder = Path("queue");
    item->target.kestrinJobNumber = "00000012";
    EXPECT_NE(Send(*item).find("can't be reached"), std::string::npos);
    std::filesystem::create_directory(Path("queue"));
    std::filesystem::rename(Path("a_1.tif"), Path("away"));
    EXPECT_NE(Send(*item), "sent");  // and its number is free again
    std::filesystem::rename(Path("away"), Path("a_1.tif"));
    EXPECT_EQ(Send(*item), "sent");
    const CKSJobTicketReader job(Path("queue/00000012.job"));
    JobFileList files;
    ASSERT_TRUE(job.GetJobFiles(files));
    EXPECT_EQ(job.version, kKestrin425);
    EXPECT_EQ(ReadWholeFile(GetFilePath(*files.at(0)->record)).Value(), "<a_1.tif>");
    EXPECT_NE(Send(*item).find("there is a job of this number already"), std::string::npos);
    EXPECT_TRUE(FileExists(Path("queue/00000012/a_1.tif")));
    DeleteFolder(Path("queue/00000012"));
    EXPECT_NE(Send(*item).find("there is a job of this number already"), std::string::npos) << "its job file waits";
    item->target.kestrinType = 3;
    EXPECT_NE(Send(*item).find("not available"), std::string::npos);
}

TEST_F(Dispatchers, DriversTurnEverySheetTheSameWay) {
    const CupsServer server;
    Spooler spooler(server.Name());
    struct Sheet {
        const char *name, *paper;
        uint32_t width, height;
        bool isAtLeft;  // the black quarter of the sheet at its top, on the paper
    };
    const Sheet upright{"upright.tif", "8x11", 2400, 3300, false}, across{"across.tif", "11x8", 3296, 2400, true};
    for (const auto& sheets : {std::vector{upright, across}, {across, upright}}) {
        auto item = Item(kPrinterGeneric, "", {sheets[0].name, sheets[1].name});
        for (const Sheet& sheet : {upright, across}) {
            auto tiff = TiffWriter::Create(Path(sheet.name), {.width = sheet.width,
                                                              .height = sheet.height,
                                                              .compression = 1,
                                                              .dpi = 300,
                                                              .rowsPerStrip = sheet.height});
            std::vector<uint8_t> rows((sheet.width + 7) / 8 * sheet.height);
            std::fill_n(rows.begin(), rows.size() / 4, uint8_t{0xFF});
            ASSERT_TRUE(tiff && tiff.Value()->WriteStrip(rows) && tiff.Value()->Finish());
        }
        item->device->WindowsSharedPrinter = "plotter";
        item->target.paperSizeName = "A4";
        item->target.paperWidth = 2100;
        item->target.paperLength = 2970;
        for (int i = 0; i < 2; ++i) WriteField(item->files[i]->record->paperSize, sheets[i].paper);
        const Status printed = PrintOnServer(*item, spooler);
        ASSERT_TRUE(printed) << printed.Failure().text;
        ASSERT_TRUE(SaveWholeFile(Path("out.pdf"), server.Take("plotter")));
        const auto document = PdfDocument::Open(Path("out.pdf"));
        ASSERT_TRUE(document && document.Value()->PageCount() == 2);
        for (int i = 0; i < 2; ++i) {
            SCOPED_TRACE(std::string(sheets[i].name) + " as number " + std::to_string(i + 1));
            const Box black = BlackPart(*document.Value(), i);
            EXPECT_NEAR(black.left, 0, 10);
            EXPECT_NEAR(black.top, 0, 15);
            EXPECT_EQ(black.bottom - black.top > black.right - black.left, sheets[i].isAtLeft);
        }
    }
}

TEST_F(Dispatchers, DriversPrintSheetsAtTheirSizeOrFitThem) {
    const CupsServer server;
    Spooler spooler(server.Name());
    auto item = Item(kPrinterGeneric, "", {"small.tif", "large.tif"});
    item->device->WindowsSharedPrinter = "plotter";
    item->target.paperSizeName = "A4";
    item->target.paperWidth = 2100;
    item->target.paperLength = 2970;
    WriteField(item->files[0]->record->paperSize, "8x11");
    item->files[1]->record->copies = 2;
    for (const auto& [name, width] : {std::pair("small.tif", 1200u), {"large.tif", 12000u}}) {  // black sheets
        constexpr uint32_t kHeight = 600;
        auto tiff = TiffWriter::Create(
            Path(name), {.width = width, .height = kHeight, .compression = 1, .dpi = 300, .rowsPerStrip = kHeight});
        ASSERT_TRUE(tiff);
        ASSERT_TRUE(tiff.Value()->WriteStrip(std::vector<uint8_t>(width / 8 * kHeight, 0xFF)) &&
                    tiff.Value()->Finish());
    }
    const Status printed = PrintOnServer(*item, spooler);
    ASSERT_TRUE(printed) << printed.Failure().text;
    ASSERT_TRUE(SaveWholeFile(Path("out.pdf"), server.Take("plotter")));
    const auto document = PdfDocument::Open(Path("out.pdf"));
    ASSERT_TRUE(document) << document.Failure().text;
    ASSERT_EQ(document.Value()->PageCount(), 3);
    const Box small = BlackPart(*document.Value(), 0), large = BlackPart(*document.Value(), 2);
    EXPECT_NEAR(small.right - small.left, 101.6, 0.3);  // 4 x 2 inches
    EXPECT_NEAR(small.bottom - small.top, 50.8, 0.3);
    EXPECT_NEAR((small.left + small.right) / 2, 105, 0.5);
    EXPECT_NEAR((small.top + small.bottom) / 2, 148.5, 0.5);
    EXPECT_NEAR(large.right - large.left, 297 * 600 / 12000.0, 0.3) << "turned, where more of its size fits";
    EXPECT_THAT(item->notices.Take(), testing::ElementsAre("Reduced to fit the paper: large.tif (29.23 %)"));

    // Without a chosen paper each gets its own, and sets stay together, more of them than are open at a time.
    item->target.paperSizeName.clear();
    item->settings.copies = 26;
    item->settings.collate = 1;
    item->files[1]->record->copies = 1;
    ASSERT_TRUE(PrintOnServer(*item, spooler));
    for (int set = 0; set < 26; ++set)
        for (const double length : {4 * 25.4, 40 * 25.4}) {
            ASSERT_TRUE(SaveWholeFile(Path("own.pdf"), server.Take("plotter")));
            ASSERT_NE(server.Options().find("copies=1"), std::string::npos) << server.Options();
            const auto own = PdfDocument::Open(Path("own.pdf"));
            ASSERT_TRUE(own && own.Value()->PageCount() == 1);
            EXPECT_NEAR(own.Value()->Page(0).Value().height * 25.4, length, 1);
        }
    EXPECT_TRUE(item->notices.Take().empty()) << "in their own size";
    item->settings.copies = 1;
    item->target.paperSizeName = "A4";

    // With a coloured sheet among them.
    auto red = TiffWriter::Create(Path("small.tif"), {.width = 600,
                                                      .height = 300,
                                                      .bitsPerSample = 8,
                                                      .samplesPerPixel = 3,
                                                      .compression = 1,
                                                      .photometric = 2,
                                                      .dpi = 300,
                                                      .rowsPerStrip = 300});
    std::vector<uint8_t> pixels(3 * 600 * 300);
    for (size_t i = 0; i < pixels.size(); i += 3) pixels[i] = 220;
    ASSERT_TRUE(red && red.Value()->WriteStrip(pixels) && red.Value()->Finish());
    ASSERT_TRUE(PrintOnServer(*item, spooler));
    ASSERT_TRUE(SaveWholeFile(Path("colours.pdf"), server.Take("plotter")));
    const auto colours = PdfDocument::Open(Path("colours.pdf"));
    ASSERT_TRUE(colours) << colours.Failure().text;
    const auto middle = [&](int page) { return colours.Value()->Render(page, 72, 297, 420, 1, 1).Value().pixel(0, 0); };
    EXPECT_EQ(middle(0), qRgb(220, 0, 0));
    EXPECT_EQ(middle(1), qRgb(0, 0, 0));

    ASSERT_TRUE(SaveWholeFile(Path("large.tif"), "no picture"));
    const Status broken = PrintOnServer(*item, spooler);
    ASSERT_FALSE(broken);
    EXPECT_EQ(broken.Failure().text.find("plotter: large.tif: "), 0u) << broken.Failure().text;
    EXPECT_TRUE(spooler.GetJobs().Value().empty());
    EXPECT_FALSE(PrintOnServer(*Item(kPrinterGeneric, "", {}), spooler));
    EXPECT_FALSE(PrintOnServer(*Item(kPrinterGeneric, "", {"a.pdf"}), spooler));
}
