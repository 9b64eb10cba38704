/*
 * Runs a queue monitor view on a queue folder, with a fake shop behind the dispatcher. The
 * constructor registers the printer and stores the queue; a test may then change `queue`, call
 * Store and Open, and Drop tickets into the folder. The monitor finds them and the dispatcher
 * hands them to the shop's steps, while the test reads the outcome from tickets, rows and notes.
 * The steps run beside the test's thread, which is why goOn is atomic and SentCount takes the
 * shop's lock.
 */
#pragma once

#include <QAction>
#include <QMenu>
#include <QPlainTextEdit>

#include "core/application_database.h"
#include "core/ftp_locations.h"
#include "core/settings.h"
#include "core/sheet_sizes.h"
#include "devices/device_manager.h"
#include "dispatch/tests/fake_steps.h"
#include "queues/tests/test_queue.h"
#include "windows/controls/tests/dialog_driver.h"
#include "windows/controls/tests/test_frame.h"
#include "windows/monitor/job_lists.h"
#include "windows/monitor/print_monitor_view.h"

/// The parts of this kind, whatever Qt knows of their class.
template <class Part>
std::vector<Part*> PartsOf(const QWidget& window) {
    // A search by findChildren<Part*> goes by the meta-object, so for a Part without Q_OBJECT it
    // would also return plain widgets of its Qt base class.
    std::vector<Part*> parts;
    for (QWidget* child : window.findChildren<QWidget*>())
        if (auto* part = dynamic_cast<Part*>(child)) parts.push_back(part);
    return parts;
}

/// Runs the entry of the menu that comes up next.
inline void ChooseInMenu(const QString& text) {
    // To be called before the menu is opened: the menu holds its caller in an event loop of its
    // own, where this timer still fires and looks every 5 ms until a menu is up.
    auto* timer = new QTimer(qApp);
    QObject::connect(timer, &QTimer::timeout, [timer, text] {
        auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        if (!menu) return;
        // Stopped before the key is sent, because the chosen entry may open a dialog with its own
        // event loop, in which the timer would fire again.
        timer->deleteLater();
        timer->stop();
        for (QAction* action : menu->actions())
            if (action->text().remove('&') == text) {
                menu->setActiveAction(action);
                QTest::keyClick(menu, Qt::Key_Return);
                return;
            }
        ADD_FAILURE() << "no entry " << text.toStdString();
        menu->close();
    });
    timer->start(5);
}

/// A shop with the printer "Wide", whose jobs FakeShop notes, and the direct queue "Plots" that prints there.
class MonitorTest : public TestQueue {
protected:
    struct Frame : TestFrame, IDocuments {
        explicit Frame(ApplicationServices& itsServices) : services(itsServices) {}
        ApplicationServices& Services() override { return services; }
        IDocuments& Documents() override { return *this; }
        IDocumentView* OpenDocument(DocumentKind, const std::string&) override { return nullptr; }
        bool SaveModifiedJobs(const std::string& path) override { return !onSave || onSave(path); }
        IDocumentView* ActiveView() const override { return active; }
        std::optional<DocumentKind> ActiveKind() const override { return {}; }
        bool ActivateDocumentWindow(const std::string&) override { return false; }
        void CloseDocument(IDocumentView*) override {}
        std::string GetNextJobTitle() override { return {}; }
        ApplicationServices& services;
        IDocumentView* active = nullptr;
        std::function<bool(const std::string&)> onSave;  // the window with the job of this file
    };

    explicit MonitorTest(CDeviceManager::FindFamily findFamily = FindDeviceFamily) : devices(std::move(findFamily)) {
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
    /// Three copies of the drawing.
    std::string Drop(const std::string& name) const {
        CJobDef job = MakeJob({drawing});
        job.settings->copies = 3;
        // Nobody sees it before it is whole.
        const std::filesystem::path hidden = root / "new.pjt", place = folder / name;
        EXPECT_TRUE(CJobTicketArchiveSave(hidden).WriteJob(job));
        std::filesystem::create_directories(place.parent_path());
        // Renaming is a single step, so the monitor sees either no ticket or a whole one.
        std::filesystem::rename(hidden, place);
        return place;
    }
    static _tagJobSettings Settings(const std::string& ticket) {
        // A ticket that is missing or can't be read gives default settings, so tests can poll for
        // one that is still to come.
        std::unique_ptr<_tagJobSettings> settings;
        CJobTicketArchiveRead(ticket, 1).ReadJobSettings(settings);
        return settings ? *settings : _tagJobSettings();
    }
    /// What is sent from now on ends when `goOn` is set.
    void HoldJobs() {
        // A cancelled item ends the wait too; goOn is still false then, so that job counts as
        // failed.
        shop.onSend = [this](CDispatchInfo& item, std::string&) {
            while (!goOn && !item.Cancelled()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
            return goOn.load();
        };
    }
    size_t SentCount() {
        const std::lock_guard lock(shop.mutex);
        return shop.sent.size();
    }
    QueueJobList& Rows() const { return *PartsOf<QueueJobList>(*view)[0]; }
    std::string Notes() const { return view->findChild<QPlainTextEdit*>()->toPlainText().toStdString(); }

    // The order of the members matters: the dispatcher is built from the shop's steps, the
    // services point to the dispatcher, and the view is destroyed first, while what it uses still
    // exists.
    AnsweringOperator asked;
    ApplicationDatabase database;
    CFtpLocationList locations{database};
    CSheetSizeManager sizes{database};
    CDeviceManager devices;
    std::atomic<bool> goOn = false;
    FakeShop shop;
    CDispatchManager dispatcher{shop.Steps()};
    ApplicationServices services{database, locations, sizes, devices, {}, false, false, &dispatcher};
    Frame frame{services};
    std::string drawing;
    std::unique_ptr<CPrintMonitorView> view;
};
