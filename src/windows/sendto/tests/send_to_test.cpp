/*
 * Drives the send sheet and the queue wizard through their real controls, as an operator would,
 * and checks what comes out. Open() builds a sheet from a request and shows it; the tests then
 * press keys, click buttons by their labels and read the result through Sent(), while asked
 * collects the messages. Settings, histories, the path map and the site's job defaults outlive a
 * single test, so tests that change them mostly put them back at their end. Queues and output
 * files are made in a temporary folder of the fixture.
 */
#include <gmock/gmock.h>

#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QRadioButton>
#include <fstream>

#include "core/application_database.h"
#include "core/ftp_locations.h"
#include "core/settings.h"
#include "core/sheet_sizes.h"
#include "devices/device_manager.h"
#include "jobs/job_defaults.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/print/tests/cups_server.h"
#include "platform/secrets.h"
#include "queues/queue_library.h"
#include "windows/controls/combo_box.h"
#include "windows/controls/frame_parts.h"
#include "windows/controls/tests/dialog_driver.h"
#include "windows/controls/tests/find_control.h"
#include "windows/controls/tests/test_frame.h"
#include "windows/sendto/file_ftp_page.h"
#include "windows/sendto/history_combo.h"
#include "windows/sendto/printer_options_sheet.h"
#include "windows/sendto/queue_commands.h"
#include "windows/sendto/queue_wizard.h"
#include "windows/sendto/queue_wizard_pages.h"

namespace {

using testing::ElementsAre;

/// The folding printer "Wide" and "plotter", which prints through the print server.
struct SendTo : testing::Test {
    SendTo() {
        CDeviceInfo wide;
        wide.DeviceName = "Wide";
        wide.PrinterType = kPrinterRoz;
        wide.Rolls = 2;
        wide.HasFolder = true;
        // The folder's type and the numbers of its presets come back in what is sent: 5 as
        // folderKind and 7 as foldPattern for "Fan".
        wide.FolderName = "Folder";
        wide.FolderType = 5;
        wide.FoldPresets = {{1, "Standard"}, {7, "Fan"}};
        devices.AddDevice(wide);
        CDeviceInfo plotter;
        plotter.DeviceName = "Office";
        plotter.UseWindowsDriver = true;
        plotter.WindowsSharedPrinter = "plotter";
        devices.AddDevice(plotter);
        // The sheet opens on the printer used last. This is a stored setting that other tests
        // change, so it is set anew for each test.
        CSettingsManager().SetLastAccessPrinter("Wide");
        CSettingsManager().SetPrintToFile("");
    }
    CPrinterOptionsSheet& Open(const SendToRequest& request) {
        // The new sheet is built before the old one is destroyed. Controls found in the old sheet,
        // and what Sent() returned from it, must not be used after this.
        sheet = std::make_unique<CPrinterOptionsSheet>(services, request);
        BringUp(*sheet);
        return *sheet;
    }
    /// Null while the sheet is still open.
    const QueueOptions* Sent() const {
        // The pointer leads into the sheet's own choice. Copy the options when they are needed
        // after the next Open().
        return sheet->result() == QDialog::Accepted ? &sheet->Choice().options : nullptr;
    }

    // asked.asked gathers the messages in their order, and asked.answer is the reply that a
    // question gets.
    AnsweringOperator asked;
    ApplicationDatabase database;
    CFtpLocationList locations{database};
    CSheetSizeManager sizes{database};
    CDeviceManager devices;
    ApplicationServices services{database, locations, sizes, devices, {}};
    // Declared after the services and what they refer to, so that the sheet is destroyed before
    // them.
    std::unique_ptr<CPrinterOptionsSheet> sheet;
    // Ends with a separator: the tests append names to it directly, as in folder + "wide.Q".
    const std::string folder = MakeTempFolder(PrivateTempFolder(), "send").Value();
};

}  // namespace

// First: the program asks for its print server once.
TEST_F(SendTo, PapersComeInWhenTheServerAnswers) {
    const CupsServer server;
    // Must be set before the sheet opens, since the name of the server is asked for only once.
    setenv("CUPS_SERVER", server.Name().c_str(), 1);
    Open({});
    auto* printers = Find<QComboBox>(*sheet, "Printer");
    printers->setCurrentIndex(printers->findText("Office"));
    auto* papers = Find<QComboBox>(*sheet, "Paper Size:");
    // One entry is there before the answer, so only a second one proves that the server's papers
    // have come in.
    ASSERT_TRUE(QTest::qWaitFor([&] { return papers->count() > 1; }, 30000));
    papers->setCurrentIndex(2);
    const std::string paper = papers->currentText().toStdString();
    auto* trays = Find<QComboBox>(*sheet, "Media Bin:");
    // The first entry stands for no tray. Sending is refused with it, and the sheet stays open for
    // the second try below.
    trays->setCurrentIndex(0);
    Press(Qt::Key_Return);
    EXPECT_THAT(asked.asked, ElementsAre("Please select media bin"));
    trays->setCurrentIndex(1);
    Press(Qt::Key_Return);
    ASSERT_TRUE(Sent());
    EXPECT_EQ(Sent()->paperSizeName, paper);
    EXPECT_GT(Sent()->paperWidth, 0);
    EXPECT_EQ(Sent()->mediaBin, trays->currentText().toStdString());
}

TEST_F(SendTo, EnterSendsWhereTheLastJobWent) {
    Open({});
    Press(Qt::Key_Return);
    ASSERT_TRUE(Sent());
    EXPECT_EQ(sheet->GetMode(), kDispatchPrint);
    EXPECT_EQ(Sent()->printerName, "Wide");
    EXPECT_EQ(Sent()->sets, 1);
    EXPECT_EQ(Sent()->roll, kJobRollAutomatic);
    // With neither a job nor a folding site, the unticked box is sent as a plain "off" and not as
    // kJobFoldNotSet.
    EXPECT_EQ(Sent()->foldMode, kJobFoldOff);
    EXPECT_TRUE(sheet->Choice().moreDevices.empty());
}

TEST_F(SendTo, TheOnlyPrinterIsChosen) {
    // With two printers and none remembered the sheet can't decide and leaves the list empty.
    // Later "Office" is remembered but removed, so "Wide" is the only one left and is taken
    // although its name isn't the stored one.
    CSettingsManager().SetLastAccessPrinter("");
    Open({});
    EXPECT_EQ(Find<QComboBox>(*sheet, "Printer")->currentIndex(), -1);  // two
    CSettingsManager().SetLastAccessPrinter("Office");
    devices.RemoveDevice("Office");
    Open({});
    EXPECT_EQ(Find<QComboBox>(*sheet, "Printer")->currentText(), "Wide");
    const auto labels = sheet->findChildren<QLabel*>();
    // The sheet may hold labels that are hidden at the moment, so the text counts only when it can
    // be seen.
    EXPECT_TRUE(std::ranges::any_of(labels, [](const QLabel* label) {
        return label->isVisible() && label->text() == "Sending to ROZ printers is not available.";
    }));
}

TEST_F(SendTo, AFoldedJobKeepsItsLengthsInInches) {
    // With this setting lengths are typed in millimetres, while the options hold inches: 254 /
    // 25.4 gives the 10 expected below.
    CSettingsManager().SetUnits(1);
    Open({});
    Click(*sheet, "Fold Job");
    Click(*sheet, "Custom Fold");
    Find<QComboBox>(*sheet, "Fold Pattern / Method")->setCurrentText("Fan");
    Find<QAbstractSpinBox>(*sheet, "Width")->setFocus();
    Press(Qt::Key_A, Qt::ControlModifier);
    Type("254");
    Click(*sheet, "Roll 2");
    Press(Qt::Key_Return);
    // Put back before the first assertion that can leave the test, or a failure here would change
    // the units for the tests after it.
    CSettingsManager().SetUnits(0);
    ASSERT_TRUE(Sent());
    EXPECT_EQ(Sent()->foldMode, kJobFoldCustom);
    EXPECT_EQ(Sent()->foldPattern, 7);
    EXPECT_EQ(Sent()->foldPatternName, "Fan");
    EXPECT_FLOAT_EQ(Sent()->customFoldWidth, 10);
    EXPECT_EQ(Sent()->folderKind, 5);
    EXPECT_EQ(Sent()->roll, 2);
}

TEST_F(SendTo, OnlyWhatReachesThePaperIsOffered) {
    CDeviceInfo oce;
    oce.DeviceName = "Oce";
    oce.PrinterType = kPrinterOce;
    oce.IsProgrammedScanner = true;  // "Front to Back printing"
    devices.AddDevice(oce);
    // Chooses a printer by its name and tells whether the output tray is offered for it.
    const auto use = [&](const char* name) {
        auto* printers = Find<QComboBox>(*sheet, "Printer");
        printers->setCurrentIndex(printers->findText(name));
        return Find<QComboBox>(*sheet, "Output Tray:")->isEnabled();
    };
    // A tray remembered from another printer. "Wide" can't use it, so 0 is sent, but the stored 1
    // has to survive for the printer that can.
    CSettingsManager().SetLastOutputTray(1);
    Open({});
    EXPECT_FALSE(use("Wide"));
    // The box follows the usual order of the printer: ticked for "Wide", and unticked for "Oce",
    // which is set to front to back above.
    EXPECT_TRUE(Find<QCheckBox>(*sheet, "Print back to front")->isChecked());
    EXPECT_TRUE(use("Oce"));
    EXPECT_FALSE(Find<QCheckBox>(*sheet, "Print back to front")->isChecked());
    use("Wide");
    Press(Qt::Key_Return);
    ASSERT_TRUE(Sent());
    EXPECT_EQ(Sent()->outputTray, 0);
    EXPECT_EQ(CSettingsManager().GetLastOutputTray(), 1);

    // The recipients of a work order and the jobs of a queue say how many sets.
    for (const auto& request : {SendToRequest{.workOrder = true}, SendToRequest{.save = true}}) {
        Open(request);
        EXPECT_FALSE(Find<QAbstractSpinBox>(*sheet, "Sets#:")->isEnabled());
        // A work order can't go to a queue, so that button is locked too. A sheet that saves a
        // queue's destination still offers it.
        EXPECT_EQ(Find<QRadioButton>(*sheet, "Send to Queue")->isEnabled(), !request.workOrder);
        // This page has a sets field of its own, which must be locked as well.
        sheet->SetActivePage(2);
        EXPECT_FALSE(Find<QAbstractSpinBox>(*sheet, "Number of sets")->isEnabled());
    }

    // What a queue does with all its jobs.
    CQueueInfo queue;
    queue.SetQueuePath(folder);
    queue.SetQueueName("Back");
    ASSERT_TRUE(CreateQueue(queue)) << GetLastQueueError();
    Open({.kind = kDispatchQueue});
    auto* reversed = Find<QCheckBox>(*sheet, "Print back to front");
    // Unticked by hand first, so that the tick expected below can only come from the queue.
    reversed->setChecked(false);
    Find<QComboBox>(*sheet, "Queue")->setEditText(QString::fromStdString(QueueFile(queue)));
    Find<QComboBox>(*sheet, "Queue")->setFocus();
    // Leaving the field makes the sheet look at the queue that was typed. The result may come
    // later, hence the wait.
    Press(Qt::Key_Tab);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !reversed->isEnabled(); }));
    // The queue turns all its jobs around, so the box shows that and can't be changed. Going back
    // to a printer frees it again.
    EXPECT_TRUE(reversed->isChecked());
    Click(*sheet, "Send to Printer");
    EXPECT_TRUE(reversed->isEnabled());
}

TEST_F(SendTo, WhatAPrinterIsNotToldOfIsDisabledWithTheReason) {
    struct Case {
        int type, tickets;
        std::vector<const char*> disabled;
    };
    // One control for each group of options that a printer may not be told of. A case lists those
    // that must be disabled; the rest of this list must be enabled.
    constexpr const char* kAll[] = {"Collate sets", "Roll 1",  "Manual feed", "Wait for Exact Size",
                                    "Fold Job",     "Portrait"};
    // The type alone doesn't decide: the same kPrinterOce takes collating and orientation with 1
    // in JobSubmitHeaders and refuses both with 2.
    for (const Case& c : {Case{kPrinterOce, 1, {}},
                          {kPrinterOce, 2, {"Collate sets", "Portrait"}},
                          {kPrinterXerox, 1, {"Fold Job", "Portrait"}},
                          {kPrinterXeroxFuji, 1, {"Wait for Exact Size", "Fold Job", "Portrait"}},
                          {kPrinterGeneric, 1, {"Roll 1", "Manual feed", "Wait for Exact Size", "Fold Job", "Portrait"}}}) {
        SCOPED_TRACE(c.type);
        CDeviceInfo device;
        device.DeviceName = "Other";
        device.PrinterType = c.type;
        device.JobSubmitHeaders = static_cast<int16_t>(c.tickets);
        if (c.type != kPrinterGeneric) device.Rolls = 2;
        devices.AddDevice(device);
        CSettingsManager().SetLastAccessPrinter("Other");
        _tagJobSettings ordered;
        // Folding and roll 2 are ordered for every case, also where the printer takes neither.
        // Both must still be in the options afterwards, because a locked control may not wipe out
        // what the job says.
        ordered.foldMode = kJobFoldOn;
        ordered.roll = 2;
        Open({.job = &ordered});
        for (const char* name : kAll) {
            auto* control = Find<QAbstractButton>(*sheet, name);
            const bool disabled = std::ranges::count(c.disabled, std::string_view(name)) > 0;
            EXPECT_EQ(control->isEnabled(), !disabled) << name;
            // The reason may stand on the control or on a box around it. The search goes up to the
            // first tooltip and ends at the window.
            const QWidget* told = control;
            while (told->toolTip().isEmpty() && !told->isWindow()) told = told->parentWidget();
            EXPECT_EQ(told->toolTip() == "Other doesn't take this from a job", disabled) << name;
        }
        Press(Qt::Key_Return);
        ASSERT_TRUE(Sent());
        EXPECT_EQ(Sent()->foldMode, kJobFoldOn) << "the job still says so";
        EXPECT_EQ(Sent()->roll, 2);
        // The next case adds a printer of the same name but another type, so this one has to go
        // first.
        devices.RemoveDevice("Other");
    }
}

TEST_F(SendTo, ExactlyTheTickedPrintersPrint) {
    for (const char* name : {"Second", "Third"}) {
        CDeviceInfo device;
        device.DeviceName = name;
        devices.AddDevice(device);
    }
    Open({});
    auto* printers = Find<CComboBoxBold>(*sheet, "Printer");
    ASSERT_EQ(printers->currentText(), "Wide");
    for (const char* name : {"Second", "Third"}) {
        printers->SetItemChecked(printers->findText(name), true);
        // Setting the tick from code stands for the operator's click, and the signal tells the
        // sheet about it.
        emit printers->ItemChecked(printers->findText(name));
    }
    // The order of the names isn't fixed, so both are accepted.
    EXPECT_THAT(printers->ShownText().toStdString(), testing::AnyOf("Second, Third", "Third, Second"));
    Press(Qt::Key_Return);
    ASSERT_TRUE(Sent());
    // "Wide" was the current printer, but once others are ticked only those print. It must not
    // slip in as an additional one.
    EXPECT_NE(Sent()->printerName, "Wide");
    // A copy, because the next Open() destroys the sheet that holds it.
    const SendToChoice first = sheet->Choice();
    // After a failed delivery the sheet is opened with the former choice. The same two printers
    // must come out again, without doubles and without "Wide".
    Open({.preset = first.options, .ticked = first.moreDevices});  // a second try
    Press(Qt::Key_Return);
    for (const SendToChoice& choice : {first, sheet->Choice()}) {
        std::vector<std::string> names;
        for (const DevicePtr& device : choice.moreDevices) names.push_back(device->DeviceName);
        EXPECT_THAT(names, testing::UnorderedElementsAre("Second", "Third"));
    }
}

TEST_F(SendTo, AQueueSaysHowItPrintsUntilTheJobOrTheOperatorDoes) {
    CQueueInfo queue;
    queue.SetQueuePath(folder);
    queue.SetQueueName("Rolls");
    queue.options.roll = 3;
    queue.options.sizePolicy = kJobSizeAny;
    queue.options.outputTray = 1;
    queue.options.backToFront = false;
    ASSERT_TRUE(CreateQueue(queue)) << GetLastQueueError();
    // The sheet offers the queue that was used last, so the new one is put into the history
    // instead of being typed.
    CHistoryWideCombo used(kQueueHistory);
    used.Choose(QueueFile(queue));
    used.Remember();
    // An automatic roll is no wish, so the queue's roll 3 is expected; roll 2 in the job is one
    // and stays 2. The other options come from the queue in both rounds.
    for (const int own : {int{kJobRollAutomatic}, 2}) {
        _tagJobSettings job;
        job.roll = static_cast<int16_t>(own);
        Open({.kind = kDispatchQueue, .job = &job});
        Press(Qt::Key_Return);  // perhaps before the queue was read
        ASSERT_TRUE(Sent());
        EXPECT_EQ(Sent()->roll, own == kJobRollAutomatic ? 3 : own);
        EXPECT_EQ(Sent()->sizePolicy, kJobSizeAny);
        EXPECT_EQ(Sent()->outputTray, 1);
        EXPECT_FALSE(Sent()->backToFront);
    }
    Open({.kind = kDispatchQueue});
    // Without a job the queue's settings appear in the controls as soon as it was read, which can
    // be after the sheet is shown.
    EXPECT_TRUE(QTest::qWaitFor([&] { return Find<QRadioButton>(*sheet, "Roll 3")->isChecked(); }));
    EXPECT_FALSE(Find<QRadioButton>(*sheet, "Auto roll")->isEnabled()) << "it would be printed on roll 3 nevertheless";
    Click(*sheet, "Manual feed");
    Press(Qt::Key_Return);
    ASSERT_TRUE(Sent());
    // Manual feed was clicked by the operator and therefore wins over the queue's roll 3.
    EXPECT_EQ(Sent()->roll, kJobRollManualFeed);
    // Otherwise a later test would open on this queue, whose folder is a temporary one.
    CSettingsManager().SetHistory(kQueueHistory, "");
}

TEST_F(SendTo, OnlyTheQueueThatFoldsAllItsJobsFoldsThem) {
    CQueueInfo queue;
    queue.SetQueuePath(folder);
    queue.SetQueueName("Folded");
    queue.options.foldMode = kJobFoldOn;
    queue.options.foldPattern = kJobFoldStandard;
    ASSERT_TRUE(CreateQueue(queue)) << GetLastQueueError();
    CHistoryWideCombo used(kQueueHistory);
    used.Choose(QueueFile(queue));
    used.Remember();
    _tagJobSettings job;
    // The box is ticked because the queue folds, yet the job's own mode is sent as it was, be it
    // unset, off or custom. Only when the operator adds something, here the punch, does the
    // folding on the sheet become the job's own and is sent as "on".
    for (const auto& [own, punch, sent] : {std::tuple{kJobFoldNotSet, false, kJobFoldNotSet},
                                           {kJobFoldOff, false, kJobFoldOff},
                                           {kJobFoldCustom, false, kJobFoldCustom},
                                           {kJobFoldOff, true, kJobFoldOn}}) {
        job.foldMode = own;
        job.customFoldWidth = 8;
        Open({.kind = kDispatchQueue, .job = &job});
        ASSERT_TRUE(QTest::qWaitFor([&] { return Find<QCheckBox>(*sheet, "Fold Job")->isChecked(); }));
        if (punch) Click(*sheet, "Punch");
        Press(Qt::Key_Return);
        ASSERT_TRUE(Sent());
        EXPECT_EQ(Sent()->foldMode, sent);
        EXPECT_EQ(Sent()->punch, punch);
    }

    CDeviceInfo other;
    other.DeviceName = "Other";
    other.PrinterType = kPrinterOce;
    other.HasFolder = true;
    devices.AddDevice(other);
    // With no remembered printer the printer page has nothing chosen when the test turns to it.
    CSettingsManager().SetLastAccessPrinter("");
    job.foldMode = kJobFoldNotSet;
    Open({.kind = kDispatchQueue, .job = &job});
    auto* fold = Find<QCheckBox>(*sheet, "Fold Job");
    ASSERT_TRUE(QTest::qWaitFor([&] { return fold->isChecked(); }));
    Click(*sheet, "Send to Printer");
    Click(*sheet, "Send to Queue");
    auto* queues = static_cast<CHistoryWideCombo*>(Find<QComboBox>(*sheet, "Queue"));
    queues->Choose(QueueFile(queue));
    // Choosing from code is not a choice of the operator. The signal makes the sheet treat it as
    // one and read the queue again.
    emit queues->activated(0);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !fold->isEnabled(); })) << "it still folds them all";
    Click(*sheet, "Send to Printer");
    Find<QComboBox>(*sheet, "Printer")->setCurrentIndex(1);
    // The tick belonged to the queue. A job that goes to a printer instead must not be folded
    // because of it.
    EXPECT_FALSE(fold->isChecked());
    CSettingsManager().SetHistory(kQueueHistory, "");
}

TEST_F(SendTo, ALookAtAnotherPrinterLosesNothing) {
    CDeviceInfo other;
    other.DeviceName = "Other";
    other.PrinterType = kPrinterOce;
    other.HasFolder = true;
    other.Rolls = 1;
    devices.AddDevice(other);
    auto use = [&](const char* name) {
        auto* printers = Find<QComboBox>(*sheet, "Printer");
        printers->setCurrentIndex(printers->findText(name));
    };
    Open({});
    Click(*sheet, "Roll 2");
    Click(*sheet, "Use Any Size");
    // "Wide" starts with this box ticked, so the click asks for front to back.
    Click(*sheet, "Print back to front");
    Click(*sheet, "Fold Job");
    Click(*sheet, "Punch");
    auto* patterns = Find<QComboBox>(*sheet, "Fold Pattern / Method");
    patterns->setCurrentText("Fan");
    // QComboBox emits activated() only for a choice by the user, so it is sent by hand after
    // setCurrentText().
    emit patterns->activated(patterns->currentIndex());
    // One step up from the 1 that the field starts with, so 2 sets are expected at the end.
    Find<QAbstractSpinBox>(*sheet, "Sets#:")->stepUp();
    use("Other");
    // "Other" can't serve roll 2 and shows automatic instead. The wish itself is kept, and roll 2
    // is sent after the return to "Wide".
    EXPECT_TRUE(Find<QRadioButton>(*sheet, "Auto roll")->isChecked()) << "it has one roll";
    EXPECT_TRUE(Find<QRadioButton>(*sheet, "Use Any Size")->isChecked());
    // Unticked although back to front is usual on this printer, which shows that the operator's
    // choice went along.
    EXPECT_FALSE(Find<QCheckBox>(*sheet, "Print back to front")->isChecked());
    EXPECT_TRUE(Find<QCheckBox>(*sheet, "Fold Job")->isChecked());
    use("Wide");
    Press(Qt::Key_Return);
    ASSERT_TRUE(Sent());
    EXPECT_EQ(Sent()->roll, 2);
    EXPECT_EQ(Sent()->sizePolicy, kJobSizeAny);
    EXPECT_FALSE(Sent()->backToFront);
    EXPECT_EQ(Sent()->foldPatternName, "Fan");
    EXPECT_TRUE(Sent()->punch);
    EXPECT_EQ(Sent()->sets, 2);

    // Copied, since the sheets opened below replace the one that Sent() points into.
    const QueueOptions first = *Sent();
    Open({.preset = first});
    // The preset opens with folding ticked, so this click takes it off. The punch has to go with
    // it.
    Click(*sheet, "Fold Job");
    Press(Qt::Key_Return);
    ASSERT_TRUE(Sent());
    EXPECT_EQ(Sent()->foldMode, kJobFoldOff);
    EXPECT_FALSE(Sent()->punch) << "what isn't folded isn't punched";

    // "Other" is left with folding ticked, then folding is taken off on "Wide". The later decision
    // counts for both, so the state in which "Other" was left must not come back.
    Open({.preset = first});
    use("Other");
    use("Wide");
    Click(*sheet, "Fold Job");
    use("Other");
    EXPECT_FALSE(Find<QCheckBox>(*sheet, "Fold Job")->isChecked()) << "it was, when this printer was left";

    // Without a printer the choices have no usual values to be compared with, and they must still
    // reach the first printer that is picked.
    CSettingsManager().SetLastAccessPrinter("");
    Open({});
    for (const char* name : {"Use Any Size", "Print back to front", "Fold Job"}) Click(*sheet, name);
    use("Other");
    EXPECT_TRUE(Find<QRadioButton>(*sheet, "Use Any Size")->isChecked()) << "chosen before the printer";
    EXPECT_FALSE(Find<QCheckBox>(*sheet, "Print back to front")->isChecked());
    EXPECT_TRUE(Find<QCheckBox>(*sheet, "Fold Job")->isChecked());
}

TEST_F(SendTo, AJobsWishesReachEveryPrinterUnlessTheOperatorChoseOtherwise) {
    for (const auto& [name, rolls] : {std::pair{"Small", 1}, {"Large", 4}, {"Twin", 4}}) {
        CDeviceInfo device;
        device.DeviceName = name;
        device.PrinterType = kPrinterOce;
        device.Rolls = static_cast<int16_t>(rolls);
        // Only "Small" prints front to back by itself. "Large" and "Twin" would start with the
        // back, so "front" on them proves that the job's order arrived.
        device.IsProgrammedScanner = rolls == 1;  // "Front to Back printing"
        devices.AddDevice(device);
    }
    _tagJobSettings job;
    job.roll = 3;
    job.sizePolicy = kJobSizeAny;  // from an earlier print, front to back
    job.passthrough = 1;
    constexpr char kBack[] = "Print back to front", kPassthru[] = "Enable Passthru Printing for this Job";
    struct Case {
        const char* first;
        std::vector<const char*> steps;  // printers and buttons; "again" sends the job and opens the sheet anew
        const char* sent;
    };
    // A wish that a printer can't serve waits for one that can: "Small" has no roll 3, but "Large"
    // after it gets 3. A click replaces the job's wish, so Roll 1 on "Small" stays 1 on "Large". A
    // printer that is visited again brings back what was chosen on it: automatic on "Large"
    // outlasts Roll 1 on "Small".
    for (const Case& c : {
             Case{"Small", {"Large"}, "roll 3 front any passthru"},
             {"Large", {"Small", "Twin"}, "roll 3 front any passthru"},
             {"Small", {"again", "Large"}, "roll 3 front any passthru"},
             {"Small", {"Roll 1", "Large"}, "roll 1 front any passthru"},
             {"Large", {"Roll 4", "Small", "Twin"}, "roll 4 front any passthru"},
             {"Large", {"Auto roll", kBack, "Wait for Exact Size", kPassthru, "Twin"}, "roll -1 back"},
             {"Large", {"Auto roll", kBack, "Wait for Exact Size", kPassthru, "again", "Twin"}, "roll -1 back"},
             {"Large", {"Auto roll", kBack, "Small", "Twin"}, "roll -1 back any passthru"},
             {"Large", {"Auto roll", "Small", "Roll 1", "Large", "Twin"}, "roll -1 front any passthru"},
             {"Large", {"Auto roll", "again", "Roll 3", "Small", "Twin"}, "roll 3 front any passthru"},
             {"", {"Manual feed", "Small", "Large"}, "roll -2 front any passthru"},
         }) {
        CSettingsManager().SetLastAccessPrinter(c.first);
        Open({.job = &job});
        std::string trace = c.first;
        for (const QString step : c.steps) {
            trace += ", " + step.toStdString();
            auto* printers = Find<QComboBox>(*sheet, "Printer");
            // A step is "again", else the name of a printer, else the label of a button to click;
            // findText() gives -1 for the last kind.
            if (step == "again") {
                Press(Qt::Key_Return);
                // The options go into the request as a copy, so they outlive the sheet that is
                // replaced here.
                Open({.preset = sheet->Choice().options, .job = &job});
            } else if (const int printer = printers->findText(step); printer >= 0) {
                printers->setCurrentIndex(printer);
            } else {
                Click(*sheet, step);
            }
        }
        Press(Qt::Key_Return);
        ASSERT_TRUE(Sent()) << trace;
        // Automatic is written as -1 and manual feed as -2; exact size and missing passthru add
        // nothing to the text.
        EXPECT_EQ("roll " + std::to_string(Sent()->roll) + (Sent()->backToFront ? " back" : " front") +
                      (Sent()->sizePolicy == kJobSizeAny ? " any" : "") + (Sent()->passthru ? " passthru" : ""),
                  c.sent)
            << trace;
    }
}

TEST_F(SendTo, TheSitesFoldingIsSeenAndCanBeUnticked) {
    _tagDefaultJobSettings site;
    site.file.foldMode = kJobFoldOn;
    // The site's defaults lie in a file that the sheet reads, so they must be saved before it is
    // opened.
    ASSERT_TRUE(SaveDefaultJobSettings(DefaultJobSettingsPath(), site));
    _tagJobSettings job;
    for (const bool untick : {false, true}) {
        Open({.job = &job});
        EXPECT_TRUE(Find<QCheckBox>(*sheet, "Fold Job")->isChecked());
        if (untick) Click(*sheet, "Fold Job");
        Press(Qt::Key_Return);
        ASSERT_TRUE(Sent());
        // Unticking has to send a plain "off". Left unset, the job would say nothing, and the
        // site's folding would apply to it again.
        EXPECT_EQ(Sent()->foldMode, untick ? kJobFoldOff : kJobFoldOn);
    }
    // A file left behind would tick the folding in other tests too.
    std::remove(DefaultJobSettingsPath().c_str());
}

TEST_F(SendTo, NothingUsedLastTakesThePlaceOfAPreset) {
    const auto add = [&](const char* name, const char* address) {
        _tagFTPLocation location;
        location.LocationName = name;
        location.FtpAddress = address;
        EXPECT_TRUE(locations.Add(location, false));
    };
    add("A", "ftp.a");
    add("B", "ftp.b");
    const CSettingsManager settings;
    // From here on something was used last for FTP, for files and in a history. Each is a tempting
    // substitute that the sheet must not put in the place of the preset.
    settings.SetLastAccessFTP("ftp.b");
    settings.SetPrintToFile(folder);
    CHistoryWideCombo used("HistoryThirdQueue");
    used.Choose(folder);
    used.Remember();

    QueueOptions to;
    to.leaveHighResolution = true;
    to.destinationKind = kDispatchFtp;
    // The second address fits no location in the list and must still be sent as it is, not
    // exchanged for "ftp.b".
    for (const char* address : {"ftp.a", "ftp.a-before"}) {  // one that was edited since
        to.ftpAddress = address;
        Open({.kind = kDispatchFtp, .preset = to});
        Press(Qt::Key_Return);
        ASSERT_TRUE(Sent()) << address;
        EXPECT_EQ(Sent()->ftpAddress, address);
    }
    // Now the presets name no usable destination: the address is empty and no printer is called
    // "Gone". Each kind has to complain once rather than fall back on what was used last.
    to.ftpAddress.clear();
    to.printerName = "Gone";
    for (const auto& [kind, told] : {std::pair{kDispatchFtp, "Please select FTP Location"},
                                     {kDispatchToFile, "Please select the path"},
                                     {kDispatchPrint, "Please select printer"},
                                     {kDispatchQueue, "Please select queue"},
                                     {kDispatchKestrinFolder, "Invalid Kestrin Queue"}}) {
        to.destinationKind = kind;
        asked.asked.clear();
        Open({.kind = kind, .preset = to});
        Press(Qt::Key_Return);
        EXPECT_FALSE(Sent());
        EXPECT_THAT(asked.asked, ElementsAre(testing::StartsWith(told)));
    }
    to.destinationKind = kDispatchPrint;
    to.printerName = "Wide";
    to.sets = 0;  // as it was left on a page that wasn't used
    // When a destination is saved the sets field is locked, so the 0 in it must not keep the sheet
    // open.
    Open({.save = true, .preset = to});
    Press(Qt::Key_Return);
    ASSERT_TRUE(Sent());
    EXPECT_TRUE(Sent()->leaveHighResolution);
    CSettingsManager().SetHistory("HistoryThirdQueue", "");
    settings.SetPrintToFile("");
}

TEST_F(SendTo, TheNextFtpJobIsNotOfferedToAnotherCustomer) {
    int id = 0;
    for (const char* customer : {"North", "South"}) {
        _tagFTPLocation location;
        location.LocationName = location.FtpFolder = customer;
        location.FtpAddress = "ftp.shared";
        // The name looked up is "North" in both rounds, so id belongs to that location at the end,
        // whichever was added last.
        ASSERT_TRUE(locations.Add(location, false) && locations.FindIdByName("North", id));
    }
    const CSettingsManager settings;
    // The address alone fits both customers. Since it can't tell them apart, nothing may be
    // offered.
    settings.SetLastAccessFTP("ftp.shared");  // as it was kept before
    const auto offered = [&] {
        Open({.kind = kDispatchFtp});
        return Find<QComboBox>(*sheet, "Ftp")->currentText();
    };
    EXPECT_EQ(offered(), "");
    Find<QComboBox>(*sheet, "Ftp")->setCurrentText("North");
    Press(Qt::Key_Return);
    ASSERT_TRUE(Sent());
    EXPECT_EQ(Sent()->ftpFolder, "North");
    // After sending, the location itself is remembered and not just its address, so "North" can be
    // offered without doubt.
    EXPECT_EQ(offered(), "North");
    // "South" still has the same address, but it must not take the place of the deleted location.
    ASSERT_TRUE(locations.Delete(*locations.FindById(id)));
    EXPECT_EQ(offered(), "");
    settings.SetLastAccessFTP("");
    settings.SetLastFtpLocation(0);
}

TEST_F(SendTo, WhatCannotBeUsedKeepsTheSheetOpen) {
    struct Case {
        int kind;
        std::function<void(QWidget&)> spoil;
        const char* told;
    };
    // Replaces the number by real key strokes, so that the field keeps what was typed, even
    // outside 1 to 999.
    const auto sets = [](const char* text) {
        return [text](QWidget& sheet) {
            Find<QAbstractSpinBox>(sheet, "Sets#:")->setFocus();
            Press(Qt::Key_A, Qt::ControlModifier);
            Type(text);
        };
    };
    const auto nothing = [](QWidget&) {};
    const auto queue = [](const char* path) {
        return [path](QWidget& sheet) { Find<QComboBox>(sheet, "Queue")->setEditText(path); };
    };
    const auto into = [](const char* path) {
        return [path](QWidget& sheet) { Find<QLineEdit>(sheet, "Select save path")->setText(path); };
    };
    // The folder is a good one here, so the format is the only thing left to complain about.
    const auto format = [this](const char* name) {
        return [this, name](QWidget& sheet) {
            Find<QLineEdit>(sheet, "Select save path")->setText(QString::fromStdString(folder));
            Find<QComboBox>(sheet, "Output Format")->setCurrentText(name);
        };
    };
    // The cases spoil one thing at a time. 0 and 1000 lie just outside the range of sets, the
    // dashes are an entry of the format list that is no format, and the custom fold gets a pattern
    // but no lengths.
    for (const Case& c : {Case{kDispatchPrint, sets("0"), "Enter an integer between 1 and 999."},
                          {kDispatchPrint, sets("1000"), "Enter an integer between 1 and 999."},
                          {kDispatchPrint, [](QWidget& s) { Find<QComboBox>(s, "Printer")->setCurrentIndex(-1); },
                           "Please select printer"},
                          {kDispatchPrint, [](QWidget& s) { Click(s, "Fold Job"); }, "Please select fold pattern"},
                          {kDispatchPrint,
                           [](QWidget& s) {
                               Click(s, "Fold Job");
                               Click(s, "Custom Fold");
                               Find<QComboBox>(s, "Fold Pattern / Method")->setCurrentText("Fan");
                           },
                           "Enter width and length of the custom folding."},
                          {kDispatchQueue, nothing, "Please select queue"},
                          {kDispatchQueue, queue("/nowhere/q.dvq"), "Failed to read queue info error"},
                          {kDispatchToFile, nothing, "Please select the path"},
                          {kDispatchToFile, into("Y:\\out"), "Y:\\out: this drive or share is not connected."},
                          {kDispatchToFile, into("\\\\server\\plans"), "\\\\server\\plans: this drive"},
                          {kDispatchToFile, into("out"), "out: please enter the whole path"},
                          {kDispatchToFile, format("-------------------------"), "Please select output file format"},
                          {kDispatchToFile, format("Multipage PDF"), "Please enter a file name for multipage output"},
                          {kDispatchFtp, nothing, "Please select FTP Location"},
                          {kDispatchKestrinFolder, nothing, "Invalid Kestrin Queue"}}) {
        SCOPED_TRACE(c.told);
        asked.asked.clear();
        _tagJobSettings job;
        // Folding starts unticked, so the click in the folding cases ticks it.
        job.foldMode = kJobFoldOff;
        // "Wide" has the presets 1 and 7. Method 9 fits neither, so no pattern is selected and the
        // sheet has to ask for one.
        job.foldMethod = 9;  // deleted since
        Open({.kind = c.kind, .job = &job});
        c.spoil(*sheet);
        Press(Qt::Key_Return);
        EXPECT_FALSE(Sent());
        // Has to be an ASSERT, because the next line reads the first message.
        ASSERT_EQ(asked.asked.size(), 1u);
        EXPECT_THAT(asked.asked[0], testing::StartsWith(c.told));
    }
}

TEST_F(SendTo, GreysAreOfferedWhereTheFileCanHaveThem) {
    QueueOptions to;
    to.destinationKind = kDispatchToFile;
    to.outputFolder = folder;
    to.fileType = kFileHpgl;
    to.grayOutput = true;  // stored before
    Open({.kind = kDispatchToFile, .preset = to});
    auto* grey = Find<QCheckBox>(*sheet, "Gray Scale Output (when in color mode)");
    // Passing through formats without greys locks the box and explains why, but must not clear it.
    // The list ends with PDF, which allows greys, so the stored tick is sent after all.
    for (const auto& [name, offered] : {std::pair{"HPGL/2", false},
                                        {"Multipage PDF", true},
                                        {"Multipage DWF", false},
                                        {"TIFF", true},
                                        {"CALS Type 1", false},
                                        {"PDF", true}}) {
        Find<QComboBox>(*sheet, "Output Format")->setCurrentText(name);
        EXPECT_EQ(grey->isEnabled(), offered) << name;
        EXPECT_EQ(grey->toolTip().isEmpty(), offered) << name;
    }
    Press(Qt::Key_Return);
    ASSERT_TRUE(Sent());
    EXPECT_TRUE(Sent()->grayOutput);
}

TEST_F(SendTo, AMissingOutputFolderIsMade) {
    Open({.kind = kDispatchToFile});
    // The drive is mapped to a folder that doesn't exist yet. "y:\plots\deep" is typed in another
    // case and one level deeper, and becomes folder + "new/deep", both levels of which have to be
    // made.
    SetPathMap({{"Y:\\plots", folder + "new"}});
    Find<QLineEdit>(*sheet, "Select save path")->setText("y:\\plots\\deep");
    Find<QComboBox>(*sheet, "Output Format")->setCurrentText("Multipage DWF");
    Find<QLineEdit>(*sheet, "Output File Save Mask/Multipage file name")->setText("all");
    Press(Qt::Key_Return);
    ASSERT_TRUE(Sent());
    EXPECT_TRUE(IsDirectory(folder + "new/deep"));
    EXPECT_EQ(Sent()->fileType, kFileDwf);
    EXPECT_TRUE(Sent()->multipage);
    EXPECT_EQ(Sent()->outputFolder, folder + "new/deep");
    // What is remembered is the translated path, not the one that was typed.
    EXPECT_EQ(CSettingsManager().GetPrintToFile(), folder + "new/deep");
    // The map is shared by the whole program, so it is emptied again for the other tests.
    SetPathMap({});
}

TEST_F(SendTo, AKestrinQueueCountsItsJobs) {
    // The temporary stream closes at the end of this statement, so the file is complete before a
    // sheet looks for it.
    std::ofstream(folder + "wide.Q") << "queue";
    SetPathMap({{"Y:", folder}});
    // The last one is the folder itself, typed without a separator.
    for (const auto& [number, typed] : {std::pair{"00000001", QString("Y:\\wide.Q")},
                                        {"00000002", QString("Y:\\wide.Q")},
                                        {"00000003", QString::fromStdString(folder).chopped(1)}}) {
        Open({.kind = kDispatchKestrinFolder});
        Find<QComboBox>(*sheet, "Queue path")->setEditText(typed);
        Find<QAbstractSpinBox>(*sheet, "Number of sets")->setFocus();
        Press(Qt::Key_A, Qt::ControlModifier);
        // An emptied sets field doesn't hold back this kind of destination; the job goes out with
        // 1 set.
        Press(Qt::Key_Delete);
        Press(Qt::Key_Return);
        ASSERT_TRUE(Sent());
        EXPECT_EQ(Sent()->kestrinJobNumber, number);
        EXPECT_EQ(Sent()->kestrinFolder, folder);
        EXPECT_EQ(Sent()->kestrinType, 1);
        EXPECT_EQ(Sent()->sets, 1);
    }
    SetPathMap({});
}

TEST_F(SendTo, TheWizardMakesAQueueAndShowsItAgain) {
    const QString done = QString::fromStdString(MakeTempFolder(PrivateTempFolder(), "done").Value());
    CQueueWizManager wizard(services);
    // What the operator does is laid down before RunWizard(), which returns only when the wizard
    // is closed.
    WhenShown<CQueueWizardSheet>([&](CQueueWizardSheet& window) {
        Find<QLineEdit>(window, "Queue Name")->setText("Plots");
        Find<QLineEdit>(window, "Queue Path")->setText(QString::fromStdString(folder));
        Click(window, "Next >");
        EXPECT_EQ(window.ActivePage(), 0);  // no type yet
        Click(window, "Acknowledge");
        // Must be prepared before "Set Destination" is clicked, because that click opens the sheet
        // on top of the wizard.
        WhenShown<CPrinterOptionsSheet>([](CPrinterOptionsSheet& destination) {
            Click(destination, "Use Next Larger Size");
            Click(destination, "Save");
        });
        Click(window, "Set Destination");
        Click(window, "Next >");
        Click(window, "Use password to monitor queue");
        Click(window, "Next >");
        EXPECT_EQ(window.ActivePage(), 1);  // no password yet
        Find<QLineEdit>(window, "Password")->setText("Geheim");
        Find<QLineEdit>(window, "Seconds")->setText("40");
        Click(window, "Skip Accounting on this Queue");
        Click(window, "Next >");
        Click(window, "Move Job to Folder");
        // This folder would lie inside the queue's own and doesn't exist. It is refused, and the
        // wizard stays on the page until another one is entered.
        Find<QLineEdit>(window, "Folder")->setText(QString::fromStdString(folder + "Plots/old"));
        Click(window, "Next >");
        EXPECT_EQ(window.ActivePage(), 2);
        Find<QLineEdit>(window, "Folder")->setText(done);
        Click(window, "Next >");
        Click(window, "Finish");
    });
    ASSERT_TRUE(wizard.RunWizard(nullptr));
    // One message for each "Next >" that was refused, in the order of the pages: type, password,
    // folder.
    EXPECT_THAT(asked.asked, ElementsAre("Invalid queue type, Please select queue type", "Invalid Password",
                                         "Please enter a valid destination folder"));
    // The wizard only fills in the record. The queue exists on disk after this call, and it is
    // read back below.
    ASSERT_TRUE(CreateQueue(wizard.Queue())) << GetLastQueueError();

    CQueueInfo queue;
    ASSERT_TRUE(GetQueueInfo(folder + "Plots/Plots.dvq", queue));
    EXPECT_EQ(queue.descriptor.type, kQueueAcknowledge);
    // Entered as "Geheim" and tried as "geheim": the case of a password doesn't matter.
    EXPECT_TRUE(PasswordFits(queue.descriptor.password, "geheim"));
    EXPECT_EQ(queue.options.printerName, "Wide");
    EXPECT_EQ(queue.options.sizePolicy, kJobSizeLarger);
    EXPECT_EQ(queue.options.pollSeconds, 40);
    // The box says "Skip Accounting" while the option says the opposite, so a tick has to arrive
    // as false.
    EXPECT_FALSE(queue.options.accounting);
    EXPECT_TRUE(queue.options.moveJob);

    // Looked through without a change, it stays as it is.
    CQueueInfo again = queue;
    // Given a record, the wizard starts from it and writes into it, so the result is compared in
    // again itself.
    CQueueWizManager change(services, &again);
    WhenShown<CQueueWizardSheet>([](CQueueWizardSheet& window) {
        WhenShown<CPrinterOptionsSheet>([](CPrinterOptionsSheet& destination) { Click(destination, "Save"); });
        Click(window, "Set Destination");
        // Three steps lead from the first page past the other two to the last one.
        for (int i = 0; i < 3; ++i) Click(window, "Next >");
        Click(window, "Finish");
    });
    ASSERT_TRUE(change.RunWizard(nullptr));
    EXPECT_TRUE(again.descriptor == queue.descriptor);
    EXPECT_TRUE(again.options == queue.options);

    asked.asked.clear();
    again.options.destinationKind = kDispatchQueue;
    // The queue is made its own destination. The first page refuses that, because a job sent on
    // would land in the same queue again.
    again.options.queueFile = QueueFile(queue);
    WhenShown<CQueueWizardSheet>([](CQueueWizardSheet& window) {
        Click(window, "Next >");
        EXPECT_EQ(window.ActivePage(), 0);
        window.reject();
    });
    // The wizard was closed by reject(), so RunWizard() must say that nothing was confirmed.
    EXPECT_FALSE(CQueueWizManager(services, &again).RunWizard(nullptr));
    EXPECT_THAT(asked.asked, ElementsAre("Plots: the queue's jobs would come back to it without end."));
}

TEST_F(SendTo, AQueueKeepsWhatAColleagueSetWhileItWasConfigured) {
    // Gives the commands the services of the fixture, so that they work on the same devices and
    // settings as the test.
    struct Frame : TestFrame {
        explicit Frame(ApplicationServices& itsServices) : services(itsServices) {}
        ApplicationServices& Services() override { return services; }
        ApplicationServices& services;
    } frame(services);
    FrameParts parts;
    AddQueuesSendto(parts);
    CQueueInfo queue;
    queue.SetQueuePath(folder);
    queue.SetQueueName("Plots");
    queue.options.destinationKind = kDispatchPrint;
    const std::string file = QueueFile(queue);
    struct Case {
        const char* seconds;
        int answer;
        size_t questions;
        std::string stored;
    };
    // The wizard opens with "Wide 20" while a colleague stores "Office 20". Left at 20, nothing
    // was changed, so nothing is asked and the colleague's record stays. With 40 there is one
    // question: "no" keeps "Office 20", and "yes" stores the wizard's whole record, "Wide 40".
    for (const Case& c : {Case{"20", kAnswerNo, 0, "Office 20"}, {"40", kAnswerNo, 1, "Office 20"},
                          {"40", kAnswerYes, 1, "Wide 40"}}) {
        SCOPED_TRACE(c.stored);
        queue.options.printerName = "Wide";
        queue.options.pollSeconds = 20;
        // The first round makes the queue. Later rounds put the same file back to "Wide 20",
        // whatever the round before left in it.
        ASSERT_TRUE(FileExists(file) ? ModifyQueue(queue) : CreateQueue(queue)) << GetLastQueueError();
        asked.asked.clear();
        asked.answer = c.answer;
        // The command first asks for the queue's file and then shows the wizard, so the two
        // handlers are nested in that order.
        WhenShown<QFileDialog>([&](QFileDialog& dialog) {
            WhenShown<CQueueWizardSheet>([&](CQueueWizardSheet& window) {
                // Written while the wizard is open, so after the command read the queue and before
                // "Finish" stores it.
                CQueueInfo theirs = queue;
                theirs.options.printerName = "Office";
                ASSERT_TRUE(ModifyQueue(theirs));
                Click(window, "Next >");
                Find<QLineEdit>(window, "Seconds")->setText(c.seconds);
                Click(window, "Next >");
                Click(window, "Next >");
                Click(window, "Finish");
            });
            dialog.findChild<QLineEdit*>()->setText(QString::fromStdString(file));
            Press(Qt::Key_Return);
        });
        parts.commands[kCmdConfigureQueue].run();
        EXPECT_EQ(asked.asked.size(), c.questions);
        // Read from the file again, since queue still holds what this round started with.
        CQueueInfo now;
        ASSERT_TRUE(GetQueueInfo(file, now));
        EXPECT_EQ(now.options.printerName + " " + std::to_string(now.options.pollSeconds), c.stored);
    }
}
