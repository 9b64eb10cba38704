#include <gmock/gmock.h>

#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <thread>

#include "app/controls/tests/dialog_driver.h"
#include "app/controls/tests/test_frame.h"
#include "app/core/application_database.h"
#include "app/core/ftp_locations.h"
#include "app/core/settings.h"
#include "app/core/sheet_sizes.h"
#include "devices/device_manager.h"
#include "dispatch/tests/fake_steps.h"
#include "queues/monitor/job_lists.h"
#include "queues/monitor/print_monitor_view.h"
#include "queues/tests/test_queue.h"

namespace {

namespace fs = std::filesystem;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

/// A shop with the printer "Wide", whose jobs FakeShop notes, and the queue "Plots" that prints there.
class PrintMonitor : public TestQueue {
protected:
    struct Frame : TestFrame {
        explicit Frame(ApplicationServices& itsServices) : services(itsServices) {}
        ApplicationServices& Services() override { return services; }
        ApplicationServices& services;
    };

    PrintMonitor() {
        devices.AddDevice(Printer("Wide"));
        queue.options.destinationKind = kDispatchPrint;
        queue.options.printerName = "Wide";
        drawing = Put(root / "plans/a.tif", "drawing");
        Store();
    }
    void Store() { EXPECT_TRUE(ModifyQueue(queue)) << GetLastQueueError(); }
    void Open() {
        view = std::make_unique<CPrintMonitorView>(frame);
        view->resize(1100, 700);
        view->show();
        view->StartQueueMonitoring(QueueFile(queue));
    }
    std::string Drop(const std::string& name, int status = kJobPending) const {
        CJobDef job = MakeJob({drawing});
        job.settings->status = static_cast<int16_t>(status);
        job.settings->copies = 3;
        fs::create_directories((folder / name).parent_path());
        EXPECT_TRUE(CJobTicketArchiveSave(folder / name).WriteJob(job));
        return folder / name;
    }
    static _tagJobSettings Settings(const std::string& ticket) {
        std::unique_ptr<_tagJobSettings> settings;
        EXPECT_TRUE(CJobTicketArchiveRead(ticket, 1).ReadJobSettings(settings)) << ticket;
        return settings ? *settings : _tagJobSettings();
    }
    size_t SentCount() {
        const std::lock_guard lock(shop.mutex);
        return shop.sent.size();
    }
    QueueJobList& Rows() const { return *view->findChild<QueueJobList*>(); }
    std::string Notes() const { return view->findChild<QPlainTextEdit*>()->toPlainText().toStdString(); }

    AnsweringOperator asked;
    ApplicationDatabase database;
    CFtpLocationList locations{database};
    CSheetSizeManager sizes{database};
    CDeviceManager devices;
    FakeShop shop;
    CDispatchManager dispatcher{shop.Steps()};
    ApplicationServices services{database, locations, sizes, devices, {}, false, false, &dispatcher};
    Frame frame{services};
    std::string drawing;
    std::unique_ptr<CPrintMonitorView> view;
};

TEST_F(PrintMonitor, AJobInADirectQueueIsPrintedRecordedAndFiled) {
    struct Case {
        const char* name;
        bool move, remove, succeeds;
        int rows;
    };
    const fs::path done = root / "done";
    for (const Case& c : {Case{"kept", false, false, true, 1}, {"moved", true, false, true, 0}, {"deleted", false, true, true, 0},
                          {"failed", false, true, false, 1}}) {
        SCOPED_TRACE(c.name);
        queue.options.moveJob = c.move;
        queue.options.deleteJob = c.remove;
        queue.options.moveFolder = done;
        Store();
        shop.sent.clear();
        shop.onSend = [&](CDispatchInfo&, std::string& message) {
            message = c.succeeds ? "" : "out of paper";
            return c.succeeds;
        };
        Open();
        const std::string ticket = Drop(std::string(c.name) + "/Job.pjt");
        ASSERT_TRUE(PumpUntil([&] { return SentCount() == 1; }));
        EXPECT_THAT(shop.sent, ElementsAre("Wide x3: "));
        const std::string now = c.move ? (done / "Job/Job.pjt").string() : ticket;
        if (c.remove && c.succeeds) {
            EXPECT_TRUE(PumpUntil([&] { return !FileExists(fs::path(ticket).parent_path()); }));
        } else {
            ASSERT_TRUE(PumpUntil([&] { return FileExists(now) && Settings(now).status == (c.succeeds ? kJobPrinted : kJobError); }));
            EXPECT_EQ(Settings(now).printedCount, c.succeeds);
        }
        EXPECT_TRUE(PumpUntil([&] { return Rows().GetRowCount() == c.rows; }));
        EXPECT_THAT(Notes(), c.succeeds ? HasSubstr("") : HasSubstr("out of paper"));
        view.reset();
        DeleteFolder(folder / c.name);
    }
}

}  // namespace
