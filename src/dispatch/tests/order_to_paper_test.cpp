/*
 * Sends whole orders out on each road and turns what arrives into text, so that two orders can be
 * compared as strings. A test takes Usual, changes it and hands it to Arrives, which builds the
 * dispatch item, runs the matching dispatcher and collects the bytes at a printer, the pages at a
 * print server, the files in a folder or the tickets of a package. Tickets are read back and
 * printed on the raw road, so their text includes what a printer would get. Billed does the same
 * for log and accounting records.
 */
#include <QTcpSocket>
#include <regex>
#include <sstream>

#include "core/archiver.h"
#include "core/settings.h"
#include "dispatch/dispatcher_thread.h"
#include "dispatch/driver_printing.h"
#include "dispatch/ftp_job_ticket.h"
#include "dispatch/job_archive_dispatcher.h"
#include "dispatch/print_order.h"
#include "dispatch/tests/job_fixture.h"
#include "drawing/pen_set.h"
#include "drawing/stamps/stamp_file.h"
#include "jobs/file_fitting.h"
#include "jobs/file_pages.h"
#include "jobs/job_ticket.h"
#include "jobs/kestrin_job.h"
#include "jobs/size_texts.h"
#include "kits/pdf.h"
#include "platform/log_file.h"
#include "platform/print/spooler.h"
#include "platform/print/tests/cups_server.h"
#include "platform/tests/network_printer.h"
#include "queues/queue_dispatcher.h"
#include "queues/queue_library.h"
#include "render/writers/color_print_options.h"

namespace {

/// A way that jobs go out on.
struct Road {
    const char* name;
    DispatchKind kind;
    int printerType = kPrinterGeneric, tickets = 1;  // of a Kestrin queue: its version
    bool lpr = false, driver = false, vectors = false;

    CDeviceInfo Device() const {
        CDeviceInfo device = Printer("Oak", printerType);
        device.JobSubmitHeaders = static_cast<int16_t>(tickets);
        device.MaxResolution = 100;
        device.IPAddress = "127.0.0.1";
        device.UseLPR = lpr;
        device.UseWindowsDriver = driver;
        if (driver) device.WindowsSharedPrinter = "plotter";
        return device;
    }
};
// The order counts: TicketsIn prints on the first entry, a search by kind finds the first match,
// and EveryChoiceArrives joins the names in this order and compares them with fixed strings. A new
// road goes into those strings at the same place.
constexpr Road kRoads[] = {{"raw", kDispatchPrint},
                           {"lpr", kDispatchPrint, kPrinterGeneric, 1, true},
                           {"pjl", kDispatchPrint, kPrinterHp},
                           {"ojt", kDispatchPrint, kPrinterOce},
                           {"rcf", kDispatchPrint, kPrinterOce, 2},
                           {"driver", kDispatchPrint, kPrinterGeneric, 1, false, true},
                           {"files", kDispatchToFile},
                           {"plots", kDispatchToFile, kPrinterGeneric, 1, false, false, true},
                           {"kestrin", kDispatchKestrinFolder},
                           {"kestrin421", kDispatchKestrinFolder, kPrinterGeneric, 0},
                           {"archive", kDispatchArchive},
                           {"ftp", kDispatchFtp},
                           {"queue", kDispatchQueue}};

struct Order {
    CJobDef job;
    SendToChoice choice;
    bool greysBecomeDots = false;
    // Above 1, moreDevices gets this many entries of the same device.
    size_t printers = 1;
};

/// What comes out of an order on each road, as comparable text.
class OrderToPaper : public JobFiles {
protected:
    void SetUp() override {
        _tagStructPenSet pens;
        ASSERT_EQ(SavePenTable(Save("pens/default.ppn", ""), CreateEmptyPenTable(pens)), 0);
        // wide.ppn differs from default.ppn in this flag of the default pen and in its widths of
        // 5, so a swap of the pen sets changes what is drawn.
        pens.defaultPen.flags &= ~kWidthFromDrawing;
        for (PenEntry& pen : pens.pens) pen.width = 5;
        ASSERT_EQ(SavePenTable(Path("pens/wide.ppn"), pens), 0);
        m_program.SetDefaultPenFile(Path("pens/default.ppn"));
        SavePlot("a.plt");
        Save("b.plt", "\x1B%0BINSP2PW0.05PS2032,2032PU0,0PD2032,2032PUSP0PG;");
        // Every fourth dot.
        auto tiff =
            std::move(TiffWriter::Create(Path("c.tif"),
                                         {.width = 400, .height = 200, .compression = 1, .dpi = 200, .rowsPerStrip = 1})
                          .Value());
        // Even rows have every other bit set, odd rows all of them. At 100 dpi each output dot
        // covers 2 x 2 of these, three set and one clear, so the scaling option decides what
        // becomes of it.
        for (int y = 0; y < 200; ++y) ASSERT_TRUE(tiff->WriteStrip(std::vector<uint8_t>(50, y % 2 ? 0xFF : 0x55)));
        ASSERT_TRUE(tiff->Finish());
    }
    void TearDown() override { m_program.SetRasterScalingOption(0); }

    /// Rows as the editor adds them; two sets, each in its order.
    Order Usual() {
        // A choice may have left its mark on the scaling option or the colour file, which live
        // outside the order; both go back before the next one.
        m_program.SetRasterScalingOption(0);
        std::remove(Path("job.clrset").c_str());
        Order order;
        order.job.header = std::make_unique<_tagJobArchiveHeader>();
        order.job.settings = std::make_unique<_tagJobSettings>(m_settings);
        order.job.address = std::make_unique<_tagAddressInfo>();
        order.job.appInfo = std::make_unique<_tagJobAppInfo>();
        WriteField(order.job.settings->colorSet, Path("job.clrset"));
        for (const char* name : {"a.plt", "b.plt", "c.tif"}) {
            auto& file = order.job.files.emplace_back(CreateJobFileDef("1.0"));
            EXPECT_TRUE(InitJobFileFromPath(Path(name), *file));
            WriteField(file->record->fileId, name);
            WriteField(file->record->penSet, m_program.GetDefaultPenFile());
        }
        QueueOptions& options = order.choice.options;
        options.sets = 2;
        options.backToFront = false;
        options.resolution = 100;
        options.paperSizeName = "A1";  // one print job for all sheets
        // In tenths of a millimetre: A1 is 594 x 841 mm.
        options.paperWidth = 5940;
        options.paperLength = 8410;
        return order;
    }

    // Works on its own copy of the order and fills in device, folders and kind. The out folder is
    // shared by the roads and deleted at the end, so its files don't reach the next run. TicketsIn
    // comes back here for the raw road while the outer call is still running; the inner call
    // prints from that folder and then deletes it, so the outer one must be done with it by then.
    std::string Arrives(const Road& road, Order order) {
        CDeviceInfo device = road.Device();
        NetworkPrinter printer(road.lpr ? Agree : NetworkPrinter::Listen);
        // The printer picks its port, so it has to exist before the device is copied into the
        // order.
        device.Port = printer.Port();
        order.choice.device = std::make_shared<CDeviceInfo>(device);
        if (order.printers > 1) order.choice.moreDevices.assign(order.printers, order.choice.device);
        order.choice.options.destinationKind = road.kind;
        order.choice.options.outputFolder = Folder("out");
        if (road.vectors) order.choice.options.fileType = kFileHpgl;
        order.choice.options.kestrinFolder = Folder("out");
        order.choice.options.kestrinJobNumber = "00000001";
        order.choice.options.kestrinType = road.tickets;
        // The archive alone goes by what the job says, so changes to the options leave its result
        // as it was in EveryChoiceArrives.
        auto item = MakeDispatchItem(order.job, order.choice,
                                     road.kind == kDispatchArchive ? Delivery::AsTheJobSays : Delivery::AsChosen);
        item->colorRender = order.greysBecomeDots;
        if (!m_sheets.empty()) item->sheets = m_sheets;
        item->retainColorVectors = road.vectors;
        std::string all;
        if (road.kind == kDispatchArchive) {
            EXPECT_TRUE(CJobArchiveDispatcher(*item).Dispatch());
            all = TicketsIn(Path("out"));
        } else if (road.kind == kDispatchFtp) {
            CFtpJobTicket package(*item);
            EXPECT_TRUE(package.CreatePackage()) << package.m_strError;
            std::vector<std::string> names;
            EXPECT_TRUE(UnZipArchive(package.m_strZipPath, Path("out"), "", names, false));
            all = TicketsIn(Path("out"));
        } else if (road.kind == kDispatchQueue) {
            all = ThroughQueue(*item);
        } else {
            Send(std::move(item));
            // Tested before the kind, since the driver road has kDispatchPrint as well. The job is
            // taken first and its options are asked for after that.
            if (road.driver) all = PagesOf(m_server.Take("plotter")), all += Lasting(m_server.Options());
            else if (road.kind == kDispatchPrint) all = Jobs(printer);
            else all = FilesIn(Path("out"));
        }
        DeleteFolder(Path("out"));
        return all;
    }

    /// The ticket that comes with the files of a job.
    _tagJobSettings TicketOf(DispatchKind kind, Order order) {
        // Runs the order on one of the two kinds that leave a ticket, then reads its settings. For
        // files this takes jobTicketWithOutput, which the caller sets; the ftp package is unzipped
        // here instead of sent.
        order.choice.options.destinationKind = kind;
        order.choice.options.outputFolder = Folder("out");
        auto item = MakeDispatchItem(order.job, order.choice);
        if (kind == kDispatchFtp) {
            CFtpJobTicket package(*item);
            EXPECT_TRUE(package.CreatePackage()) << package.m_strError;
            std::vector<std::string> names;
            EXPECT_TRUE(UnZipArchive(package.m_strZipPath, Path("out"), "", names, false));
        } else {
            Send(std::move(item));
        }
        auto settings = std::make_unique<_tagJobSettings>();
        for (const auto& entry : std::filesystem::directory_iterator(Path("out"))) {
            if (entry.path().extension() != ".pjt") continue;
            EXPECT_TRUE(CJobTicketArchiveRead(entry.path(), 0).ReadJobSettings(settings));
        }
        DeleteFolder(Path("out"));
        return *settings;
    }

    /// A stamp near the lower right corner.
    void AddNumber(CJobFileDef& file) const {
        // The stamp prints page number and count, so a sheet that is counted wrongly changes the
        // output. PlaceStamp is given the drawing's record: set paper, zoom and rotation before
        // calling this. The stamp is added at the end of the overlays, and the list may move in
        // memory, so references to its entries must not be used afterwards.
        CStampState number;
        number.m_Lines = {"<Page N of M>"};
        number.m_nFontSize = 24;
        number.m_nPattern = number.m_nRotationMode = 1;
        number.m_fCharSpacing = number.m_fLineSpacing = 1;
        number.m_nAnchor = 8;
        number.m_fOffsetX = number.m_fOffsetY = -5;
        CPersistStampState stamps;
        stamps.m_fStampWidth = 0.8f, stamps.m_fStampHeight = 0.3f;
        EXPECT_TRUE(stamps.Write(Path("number.psf"), number));
        auto& stamp = file.overlays.emplace_back(CreateJobFileDef("1.0"));
        EXPECT_TRUE(InitJobFileFromPath(Path("number.psf"), *stamp));
        EXPECT_TRUE(PlaceStamp(*stamp->record, *file.record));
    }
    static void FoldAsSite(Order& order) {
        // Sets folding on the files alone. Whether it counts depends on foldMode of the order:
        // kJobFoldNotSet lets it through, while the mode that Usual leaves in place suppresses it,
        // as two of the choices show.
        for (const auto& file : order.job.files) {
            file->record->foldMode = kJobFoldOn;
            file->record->foldMethod = kJobFoldEricsson;
            file->record->punch = 1;
        }
    }
    /// What the print log and the accounting got since this was asked last, without the time.
    std::string Billed() {
        // Two sources flow together: the records that the dispatcher reported during Send, already
        // in m_billed, and the csv files of the logs folder. Files are deleted once read and
        // m_billed is emptied, so each call gives what came since the last. Tests that compare
        // bills call this once beforehand to drop what was there.
        std::string folder;
        GetLogsFolder(folder);
        for (const auto& entry : std::filesystem::directory_iterator(folder)) {
            if (entry.path().extension() != ".csv") continue;
            m_billed += ReadWholeFile(entry.path()).Value();
            std::filesystem::remove(entry);
        }
        // The pattern takes in the minutes too, so two runs on either side of a full minute still
        // compare equal.
        static const std::regex time("[0-9]{2}/[0-9]{2}/[0-9]{2} [0-9]{2}:[0-9]{2} [AP]M");
        return std::regex_replace(std::exchange(m_billed, {}), time, "now");
    }

    CSettingsManager m_program;
    std::vector<SheetInfoPtr> m_sheets;  // of the site
    bool m_readsTickets = true;  // else what their files become on paper alone

private:
    void Send(std::unique_ptr<CDispatchInfo> item) {
        // The window and the steps are declared before the dispatcher and so outlive it, as its
        // thread may still report to the one and call the other.
        Listener window;
        item->status = window.Status();
        DispatchSteps steps;
        steps.printWithDriver = [this](CDispatchInfo& printed) { return PrintOnServer(printed, m_spooler); };
        CDispatcherThread dispatcher(steps, [this](const std::string& record) { m_billed += record; });
        dispatcher.Start(true);
        DispatchItems items;
        items.push_back(std::move(item));
        dispatcher.Post(DISPATCH_KEY_JOB, std::move(items));
        ASSERT_TRUE(PumpUntil([&] { return !window.finished.empty(); }));
        EXPECT_TRUE(window.finished[0].starts_with("1 ")) << window.finished[0];
    }
    /// A print server that takes everything.
    static void Agree(TcpSocket& caller, std::string& got) {
        char buffer[65536];
        // Each chunk received gets one zero byte, be it a command, a control file or a part of the
        // data, so more answers may come than the sender waits for. The length is given since a
        // zero byte alone would make an empty text.
        for (int64_t count; (count = caller.Receive(buffer)) > 0; caller.Send({"\0", 1}))
            got.append(buffer, static_cast<size_t>(count));
    }
    /// Without what differs from job to job.
    static std::string Lasting(const std::string& options) {
        // Only words that begin with one of the names below are kept; others may change with each
        // job and would spoil the comparison.
        std::string all;
        std::istringstream words(options);
        for (std::string word; words >> word;)
            for (const char* kept : {"PageSize", "media", "InputSlot", "copies", "multiple-document"})
                if (word.find(kept) == 0) all += word + " ";
        return all;
    }
    static std::string Jobs(NetworkPrinter& printer) {
        // An extra call without data marks the end. Callers are served one after the other, so
        // once its empty job is there the earlier ones are complete.
        QTcpSocket last;  // the printer talks with one after the other
        last.connectToHost("127.0.0.1", static_cast<quint16>(ToInt(printer.Port())));
        EXPECT_TRUE(last.waitForConnected());
        last.disconnectFromHost();
        std::string all;
        // Asks for one job more than there were last time until the last is the empty one: with
        // two jobs back, count becomes 2 and then 3. The brackets keep two jobs apart from one
        // that holds the same bytes, [a][b][] against [ab][]. If no jobs come back at all, the
        // text is empty, which EveryChoiceArrives rejects.
        for (size_t count = 1;; ++count) {
            const std::vector<std::string> jobs = printer.Jobs(count);
            if (jobs.empty()) return all;
            if (jobs.back().empty()) {
                for (const std::string& job : jobs) all += "[" + job + "]";
                return all;
            }
            count = jobs.size();
        }
    }
    std::string PagesOf(const std::string& pdf) const {
        // Reduces the pages to text that stays the same from run to run: size in inches and the
        // sum of ink. At 40 dpi a page of 4 x 2 inches is 160 x 80 dots, each adding from 0 for
        // white to 255 for black. The sum tells how much is printed, not where on the page.
        const auto document = PdfDocument::Open(Save("printed.pdf", pdf));
        if (!document) return document.Failure().text;
        std::string all;
        for (int i = 0; i < document.Value()->PageCount(); ++i) {
            const PdfPage page = document.Value()->Page(i).Value();
            constexpr int kDpi = 40;
            const QImage image = document.Value()
                                     ->Render(i, kDpi, 0, 0, static_cast<int>(page.width * kDpi),
                                              static_cast<int>(page.height * kDpi), {.gray = true})
                                     .Value();
            int ink = 0;
            for (int y = 0; y < image.height(); ++y)
                for (int x = 0; x < image.width(); ++x) ink += 255 - image.constScanLine(y)[x];
            all += Format("%.1fx%.1f:%d ", page.width, page.height, ink);
        }
        return all;
    }
    static std::string FilesIn(const std::string& folder) {
        // The map sorts by path, since a directory is listed in no fixed order. Whole paths can be
        // compared because each run writes to the same out folder.
        std::map<std::string, std::string> files;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
            if (!entry.is_directory()) files[entry.path().string()] = ReadWholeFile(entry.path().string()).Value();
        std::string all;
        for (const auto& [name, bytes] : files) all += name + "=" + bytes + "\n";
        return all;
    }
    /// What the job says of itself there, without dates and numbers, and what a printer then gets of it.
    std::string TicketsIn(const std::string& folder) {
        std::string all;
        // Filled from the ticket alone, so the print at the end shows whether files, pens and
        // colours can be found from it.
        Order there;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
            if (entry.path().extension() != ".pjt") continue;
            CJobDef job;
            CJobTicketArchiveRead ticket(entry.path(), 0);
            std::unique_ptr<_tagJobSettings> settings;
            EXPECT_TRUE(ticket.ReadJob(job) && ticket.ReadJobSettings(settings)) << ticket.LastError();
            // The settings are compared as raw bytes, so these fields are wiped to their full
            // length and not merely ended early.
            for (const std::span<char> field :
                 {std::span<char>(settings->jobNumber), std::span<char>(settings->submitDate),
                  std::span<char>(settings->dueDate), std::span<char>(settings->colorSet)})
                std::ranges::fill(field, '\0');
            if (m_readsTickets) all.append(reinterpret_cast<const char*>(settings.get()), sizeof *settings);
            // Of a file only path and copies are compared here. A change to another field shows if
            // the raw print below changes with it, which is why a fold preset or the manual feed
            // of one file isn't listed for ftp and queue.
            for (const auto& file : job.files)
                if (m_readsTickets) all += GetSourcePath(*file->record) + std::to_string(file->record->copies);
            there.job = std::move(job);
            // Read a second time, since the copy above has lost its colour set, which the print
            // needs.
            EXPECT_TRUE(ticket.ReadJobSettings(there.job.settings));
            there.choice.options.passthru = settings->passthrough != 0;
        }
        return all + Arrives(kRoads[0], std::move(there));
    }
    std::string ThroughQueue(const CDispatchInfo& item) {
        CQueueInfo queue;
        queue.SetQueuePath(Path("out"));
        queue.SetQueueName("Plots");
        EXPECT_TRUE(CreateQueue(queue)) << GetLastQueueError();
        const std::string file = QueueFile(queue);
        CQueueDispatcher dispatcher({.queueFile = file,
                                     .files = item.files,
                                     .header = item.header,
                                     .appInfo = item.appInfo,
                                     .address = item.address,
                                     .settings = item.settings,
                                     .passThrough = item.target.passthru});
        EXPECT_TRUE(dispatcher.Dispatch()) << dispatcher.GetMessage();
        return TicketsIn(QueueFolder(queue));
    }

    const _tagJobSettings m_settings;
    std::string m_billed;
    // Declared before the spooler, which needs the name of the running server.
    const CupsServer m_server;
    Spooler m_spooler{m_server.Name()};
};

}  // namespace

// Tries each choice on each road and notes where the output differs from that of the plain order.
// The list has to match the expected one exactly, so a choice that gets lost on a road fails, as
// does one that begins to matter on another.
TEST_F(OrderToPaper, EveryChoiceArrives) {
    struct Choice {
        const char* name;
        std::function<void(Order&)> set;
        const char* roads;                      // where something else arrives
        // If set, TakesPart has to agree with the output on the roads checked below.
        std::optional<DeliveryPart> part = {};  // what the sheet offers there, and nowhere else
    };
    constexpr char kAll[] = "raw lpr pjl ojt rcf driver files plots kestrin kestrin421 archive ftp queue";
    const Choice choices[] = {
        {"nothing", [](Order&) {}, ""},
        {"sets", [](Order& o) { o.choice.options.sets = 3; },
         "raw lpr pjl ojt rcf driver kestrin kestrin421 ftp queue"},
        {"not collated", [](Order& o) { o.choice.options.collate = false; }, "raw lpr pjl ojt driver ftp queue",
         kCollation},
        {"back to front", [](Order& o) { o.choice.options.backToFront = true; },
         "raw lpr pjl ojt rcf driver kestrin kestrin421 queue"},
        {"copies of a file", [](Order& o) { o.job.files[1]->record->copies = 2; },
         "raw lpr pjl ojt rcf driver kestrin kestrin421 archive ftp queue"},
        {"roll", [](Order& o) { o.choice.options.roll = 2; }, "pjl ojt rcf ftp queue", kRollAndFeed},
        {"manual feed", [](Order& o) { o.choice.options.roll = kJobRollManualFeed; }, "pjl ojt rcf ftp queue"},
        {"manual feed of a file", [](Order& o) { o.job.files[1]->record->manualFeed = 1; }, "rcf"},
        {"any size", [](Order& o) { o.choice.options.sizePolicy = kJobSizeAny; }, "pjl ojt rcf ftp queue", kSizeRule},
        {"folded", [](Order& o) { o.choice.options.foldMode = kJobFoldOn; }, "ojt rcf ftp queue", kFinishing},
        {"folded as the site has it", [](Order& o) { FoldAsSite(o), o.choice.options.foldMode = kJobFoldNotSet; },
         "ojt rcf ftp queue"},
        {"not folded against the site", [](Order& o) { FoldAsSite(o); }, ""},
        {"punched, but not folded", [](Order& o) { FoldAsSite(o), o.choice.options.punch = true; }, "ftp queue"},
        {"folded otherwise than the site",
         [](Order& o) {
             FoldAsSite(o);
             o.choice.options.foldMode = kJobFoldOn;
         },
         "ojt rcf ftp queue"},
        {"a drawing folded by its preset against job and site",
         [this](Order& o) {
             // The order leaves folding as in Usual, where the folds of the site don't count, and
             // yet the preset of this drawing does.
             FoldAsSite(o);
             WriteField(o.job.files[1]->record->foldPreset,
                        Save("afnor.fop", "[FinishConfig]\nFolderType=1\nFoldMethod=Afnor\n"));
         },
         "ojt rcf"},
        {"punched",
         [](Order& o) {
             o.choice.options.foldMode = kJobFoldOn;
             o.choice.options.punch = true;
         },
         "ojt rcf ftp queue"},
        {"second stacker", [](Order& o) { o.choice.options.outputTray = 1; }, "ojt ftp queue", kAlternateTray},
        {"media bin", [](Order& o) { o.choice.options.mediaBin = "Roll 2"; }, "driver"},
        {"paper",
         [](Order& o) {
             o.choice.options.paperSizeName = "A4";
             o.choice.options.paperWidth = 2100;
             o.choice.options.paperLength = 2970;
         },
         "driver"},
        {"pens", [this](Order& o) { WriteField(o.job.files[1]->record->penSet, Path("pens/wide.ppn")); }, kAll},
        {"negative", [](Order& o) { o.job.files[1]->record->negative = 1; }, kAll},
        {"in colour", [](Order& o) { o.job.files[1]->record->colorMode = kJobColorColor; }, ""},
        {"in darker colours",
         [this](Order& o) {
             // Compared with the choice before it, which set the baseline for colour, so the
             // intensity alone makes the difference.
             o.job.files[1]->record->colorMode = kJobColorColor;
             _tagColorPrintSettings darker;
             darker.adjustments.intensity = 0.3f;
             ASSERT_TRUE(CColorPrintOptions::Save(Path("job.clrset"), "b.plt", darker));
         },
         "raw lpr pjl ojt rcf driver files kestrin kestrin421 archive ftp queue"},
        {"reduced as photos", [this](Order&) { m_program.SetRasterScalingOption(1); }, kAll},
        {"passed through", [](Order& o) { o.choice.options.passthru = true; }, "raw lpr pjl ojt rcf queue", kPassthru},
        {"greys become dots", [](Order& o) { o.greysBecomeDots = true; },
         "raw lpr pjl ojt rcf driver files kestrin kestrin421"},
        {"resolution", [](Order& o) { o.choice.options.resolution = 200; }, "files plots kestrin kestrin421"},
        {"one file for all",
         [](Order& o) {
             o.choice.options.multipage = true;
             o.choice.options.fileMask = "set";
         },
         "files plots"},
        // One set for each; the last choice, since the print server keeps the second job.
        {"two printers", [](Order& o) { o.printers = 2; }, "ojt rcf driver"},
    };
    // The first output of a road becomes its baseline, so the first choice must change nothing,
    // and "in colour" must come before "in darker colours". Both of these first ones compare with
    // themselves, hence their empty lists.
    std::map<std::string, std::string> usual[2];  // and in colour
    for (const Choice& choice : choices) {
        std::string roads;
        for (const Road& road : kRoads) {
            Order order = Usual();
            choice.set(order);
            const bool inColor = order.job.files[1]->record->colorMode == kJobColorColor;
            const std::string arrived = Arrives(road, std::move(order));
            std::string& before = usual[inColor].try_emplace(road.name, arrived).first->second;
            EXPECT_FALSE(arrived.empty()) << road.name;
            // TakesPart is checked on the print roads, and on the Kestrin folders for collation
            // only; elsewhere a difference in the output is not held against it.
            const bool isTold =
                road.kind == kDispatchPrint || (road.kind == kDispatchKestrinFolder && choice.part == kCollation);
            if (const CDeviceInfo device = road.Device(); choice.part && isTold) {
                EXPECT_EQ(bool(TakesPart(*choice.part, road.kind, &device)), arrived != before)
                    << choice.name << ": " << road.name;
            }
            if (arrived != before) roads += (roads.empty() ? "" : " ") + std::string(road.name);
        }
        EXPECT_EQ(roads, choice.roads) << choice.name;
    }
}

/// Whoever leaves the pages of a file in one row gets what he would get with a row for each.
TEST_F(OrderToPaper, PagesNeedNoRowsOfTheirOwn) {
    // One row and several rows make different tickets by nature; what reaches the paper must not
    // differ.
    m_readsTickets = false;
    for (const float side : {2.5f, 4.5f}) {
        auto sheet = std::make_shared<_tagSheetInfo>();
        sheet->SheetSizeX = side;
        sheet->SheetSizeY = side * 1.4f;
        m_sheets.push_back(sheet);
    }
    const auto paper = [](Sides size) {
        return [size](_tagJobFileInfo& r) {
            SetPaper(r, size);
            r.sheetChoice = kJobSheetChosen;
        };
    };
    struct Choice {
        const char* name;
        std::function<void(_tagJobFileInfo&)> ofFile = {};
        void (*ofOrder)(QueueOptions&) = {};
        // Only these roads are tried; two stand for the rest unless a choice names others.
        std::string_view roads = "ojt files";
        const char* file = "d.pdf";
    };
    const Choice choices[] = {
        {"nothing", {}, {}, "raw lpr pjl ojt rcf driver files plots kestrin kestrin421 archive ftp queue"},
        {"fitted to a sheet", [](auto& r) { FitToSheet(r, 1.2f, 1.7f); }, {}, "ojt driver files plots kestrin queue"},
        {"fitted to a roll", [](auto& r) { FitToRoll(r, 1.5f); }},
        {"on a sheet", paper({3, 4})},
        {"on a sheet, zoomed to it", [&](auto& r) { paper({3, 5})(r), FitToPage(r); }},
        {"at half size on half the sheet", [](auto& r) { r.zoom = 50, SetPaper(r, ImageOf(r)); }},
        {"at half size on the same sheet", [](auto& r) { r.zoom = 50; }},
        {"turned", [](auto& r) { r.rotation = 90, SetPaper(r, ImageOf(r)); }},
        {"on standard sheets", [this](auto& r) { FitFileToStandardSheet(r, m_sheets); }},
        {"with borders", [](auto& r) { SetPaper(r, {PaperOf(r).width + 1, PaperOf(r).height + 0.5f}); }},
        {"at the lower right of a sheet", [&](auto& r) { paper({4, 5})(r), r.placement = 8; }},
        {"turned without their sheets", [](auto& r) { r.rotation = 90; }},
        {"some on a sheet across", paper({1.5f, 2.5f})},
        {"copied", [](auto& r) { r.copies = 2; }, {}, "ojt rcf kestrin"},
        {"folded by the site", [](auto& r) { r.foldMode = kJobFoldOn; }, [](auto& o) { o.foldMode = kJobFoldNotSet; },
         "ojt rcf"},
        {"folded and punched", {}, [](auto& o) { o.foldMode = kJobFoldOn, o.punch = true; }, "ojt rcf"},
        {"back to front", {}, [](auto& o) { o.backToFront = true; }, "ojt rcf kestrin"},
        {"not collated", {}, [](auto& o) { o.collate = false; }, "raw pjl ojt"},
        {"from a roll", {}, [](auto& o) { o.roll = 2; }, "pjl ojt rcf"},
        {"a plot", {}, {}, "ojt files", "d.plt"},
        {"a plot fitted to a sheet", [](auto& r) { FitToSheet(r, 1.2f, 1.7f); }, {}, "ojt files", "d.plt"},
        {"a plot, its first page on a sheet across", paper({3, 5}), {}, "ojt files", "e.plt"},
        {"numbered names", {}, [](auto& o) { o.fileMask = "sheet ##"; }, "files"},
        {"in one file", {}, [](auto& o) { o.multipage = true, o.fileMask = "set"; }, "files"},
        // As one file and as three, but billed the same.
        {"passed through", {}, [](auto& o) { o.passthru = true; }, "raw ojt"},
        {"a plot passed through", {}, [](auto& o) { o.passthru = true; }, "raw ojt", "d.plt"},
    };
    SavePdf("d.pdf", 3);
    // At 1016 units to the inch the sheets are 2 x 1, 2 x 4 and 4 x 2 here, and 4 x 2, 1 x 1 and 2
    // x 4 in e.plt. On paper of 3 x 5 it is thus the first page of e.plt that has to lie across.
    Save("d.plt", "\x1B%0BINSP1PS2032,1016PD99,99PG;PS2032,4064PD99,99PG;PS4064,2032PD99,99PG;");
    Save("e.plt", "\x1B%0BINSP1PS4064,2032PD99,99PG;PS1016,1016PD99,99PG;PS2032,4064PD99,99PG;");
    Billed();
    for (const Choice& choice : choices) {
        for (const Road& road : kRoads) {
            // The blanks on both sides keep kestrin from being found in kestrin421.
            if ((" " + std::string(choice.roads) + " ").find(Format(" %s ", road.name)) == std::string::npos) continue;
            SCOPED_TRACE(Format("%s: %s", choice.name, road.name));
            std::string arrived[2], billed[2];
            for (const bool inRows : {false, true}) {
                Order order = Usual();
                if (choice.ofOrder) choice.ofOrder(order.choice.options);
                JobFileList& files = order.job.files;
                // a.plt stays as the last row, behind the file under test, so its stamp shows
                // whether the pages before it were counted.
                files.resize(1);
                files.insert(files.begin(), CreateJobFileDef("1.0"));
                ASSERT_TRUE(InitJobFileFromPath(Path(choice.file), *files[0]));
                JobFileList pages;
                if (inRows) pages = TakePages(*files[0], 3, {});
                files.insert(files.begin() + 1, std::make_move_iterator(pages.begin()),
                             std::make_move_iterator(pages.end()));
                for (const auto& row : files) {
                    // Changes come before the stamp, which is placed by the record as it is at
                    // that moment.
                    if (choice.ofFile) choice.ofFile(*row->record);
                    if (order.choice.options.passthru) continue;
                    AddNumber(*row);
                }
                arrived[inRows] = Arrives(road, std::move(order));
                billed[inRows] = Billed();
            }
            EXPECT_FALSE(arrived[0].empty());
            // The expectation hangs on the choice's name: with "passed through" in it the two must
            // differ, otherwise they must be equal. Rename with care.
            EXPECT_EQ(arrived[0] == arrived[1], std::string_view(choice.name).find("passed through") == std::string::npos);
            EXPECT_EQ(billed[0], billed[1]);
        }
    }
}

/// Whoever turns a drawing without its sheet, or the sheet alone, gets and pays what he would get with both turned.
TEST_F(OrderToPaper, SheetsAreTurnedToHoldTheirDrawings) {
    struct Case {
        const char* name;
        int rotation;
        bool passthru = false;
    };
    Billed();
    for (const Case& c : {Case{"on a sheet across", 0}, {"turned alone", 90}, {"passed through", 0, true}}) {
        for (const Road& road : kRoads) {
            SCOPED_TRACE(Format("%s: %s", c.name, road.name));
            std::string arrived[2], billed[2];
            for (const bool turnsBoth : {false, true}) {
                Order order = Usual();
                order.choice.options.passthru = c.passthru;
                for (const auto& file : order.job.files) {
                    _tagJobFileInfo& record = *file->record;
                    record.rotation = static_cast<int16_t>(c.rotation);
                    record.placement = kJobPlaceCenter;
                    const Sides image = ImageOf(record);
                    // At rotation 0 a.plt draws 4 x 2 inches. With both turned its sheet is 4 x 2
                    // too, otherwise 2 x 4 and so across the drawing; b.plt is square, and its
                    // sheet stays the same.
                    SetPaper(record, turnsBoth ? image : image.Turned());
                    if (c.passthru) continue;
                    auto& overlay = file->overlays.emplace_back(CreateJobFileDef("1.0"));
                    ASSERT_TRUE(InitJobFileFromPath(Path("c.tif"), *overlay));
                    overlay->record->zoom = 25;
                    overlay->record->placement = kJobPlaceByOffset;  // an eighth from the drawing's corner
                    // The drawing is centred, so its corner lies at half the difference between
                    // paper and image. For a.plt at rotation 0 on a sheet of 2 x 4 that gives
                    // 0.125 + (2 - 4) / 2 = -0.875 across and 0.125 + (4 - 2) / 2 = 1.125 down; on
                    // its own 4 x 2 both shifts are 0.125. Either way the overlay keeps its place
                    // on the drawing.
                    overlay->record->shiftX = 0.125f + (PaperOf(record).width - image.width) / 2;
                    overlay->record->shiftY = 0.125f + (PaperOf(record).height - image.height) / 2;
                    // Last, since adding the stamp may leave the reference overlay dangling.
                    AddNumber(*file);
                }
                arrived[turnsBoth] = Arrives(road, std::move(order));
                billed[turnsBoth] = Billed();
            }
            EXPECT_FALSE(arrived[0].empty());
            EXPECT_TRUE(arrived[0] == arrived[1]);
            EXPECT_EQ(billed[0], billed[1]);
        }
    }
}

/// Jobs of hot folders and orders bring them along.
TEST_F(OrderToPaper, DisabledOverlaysAreNotPrinted) {
    for (const Road& road : kRoads) {
        if (road.kind == kDispatchArchive) continue;  // keeps them
        SCOPED_TRACE(road.name);
        std::string arrived[2];
        for (const bool hasOverlay : {false, true}) {
            Order order = Usual();
            order.job.files.resize(1);
            if (hasOverlay) {
                auto& overlay = order.job.files[0]->overlays.emplace_back(CreateJobFileDef("1.0"));
                ASSERT_TRUE(InitJobFileFromPath(Path("b.plt"), *overlay));
                // The overlay stays in the job and is only switched off; b.plt would add lines to
                // the output if a road drew it anyway.
                overlay->record->enabled = 0;
            }
            arrived[hasOverlay] = Arrives(road, std::move(order));
        }
        EXPECT_TRUE(arrived[0] == arrived[1]);
    }
}

TEST_F(OrderToPaper, SheetsAreTheSameInEitherOrder) {
    const Road& road = *std::ranges::find(kRoads, kDispatchKestrinFolder, &Road::kind);
    std::string sheets[2];
    for (const bool backToFront : {false, true}) {
        Order order = Usual();
        order.choice.options.backToFront = backToFront;
        for (const auto& file : order.job.files) AddNumber(*file);
        const std::string arrived = Arrives(road, std::move(order));
        // FilesIn joins name=bytes in the order of the paths, and the job file in front may
        // differ, since it tells the order of the sheets. Without a .tif, find gives npos and
        // substr throws, so two empty results can't pass as equal.
        sheets[backToFront] = arrived.substr(arrived.find(".tif="));  // behind the job file
    }
    EXPECT_TRUE(sheets[0] == sheets[1]);
}

/// Else the next printer waits for exact sheets that nobody asked for, and prints them the other way round.
TEST_F(OrderToPaper, TicketsOfFilesSayOfPaperAndOrderWhatTheirJobSays) {
    for (const DispatchKind kind : {kDispatchToFile, kDispatchFtp}) {
        for (const auto& [sizes, backToFront] :
             {std::pair{kJobSizeNotSet, 0}, {kJobSizeExact, 0}, {kJobSizeExact, 1}, {kJobSizeAny, 1}}) {
            SCOPED_TRACE(Format("%d: %d %d", kind, sizes, backToFront));
            Order order = Usual();
            order.job.settings->sizePolicy = sizes;
            order.job.settings->backToFront = backToFront;
            // The step under test: Usual has its own backToFront, and OptionsForJob has to bring
            // in what the job says before the item is made.
            order.choice.options = OptionsForJob(order.choice.options, *order.job.settings);
            order.choice.options.jobTicketWithOutput = true;
            const _tagJobSettings settings = TicketOf(kind, std::move(order));
            EXPECT_EQ(settings.sizePolicy, sizes);
            EXPECT_EQ(settings.backToFront, backToFront);
        }
    }
}

TEST_F(OrderToPaper, FilesPassThroughByteForByte) {
    SavePdf("d.pdf", 2);
    for (const char* name : {"a.plt", "c.tif", "d.pdf"}) {
        const std::string bytes = ReadWholeFile(Path(name)).Value();
        for (const Road& road : kRoads) {
            // Leaves the roads that react to passthru in EveryChoiceArrives: raw, lpr, pjl, ojt,
            // rcf and queue.
            if (road.driver || (road.kind != kDispatchPrint && road.kind != kDispatchQueue)) continue;
            SCOPED_TRACE(std::string(name) + " " + road.name);
            Order order = Usual();
            order.job.files.resize(1);
            ASSERT_TRUE(InitJobFileFromPath(Path(name), *order.job.files[0]));
            order.choice.options.passthru = true;
            // A copy goes out, as the order is used again below. The bytes are searched for and
            // not compared as a whole, since a road may put text of its own around them.
            EXPECT_NE(Arrives(road, order).find(bytes), std::string::npos);
            // The site's own pens say widths that the printer doesn't know.
            WriteField(order.job.files[0]->record->penSet, Path("pens/wide.ppn"));
            // The file's pen set and the default are now the same, and still the bytes must change
            // for a.plt. The scan and the PDF take no pens and have to arrive as before.
            m_program.SetDefaultPenFile(Path("pens/wide.ppn"));
            EXPECT_EQ(Arrives(road, order).find(bytes) == std::string::npos, std::string_view(name) == "a.plt");
            // Set back for the next road, whose first run expects the bytes unchanged.
            m_program.SetDefaultPenFile(Path("pens/default.ppn"));
        }
    }
}
