/*
 * Plays the operator, the printer and other stations around a print monitor and compares what the
 * shop was sent with what the tickets, rows and notes say. Tickets are picked up and recorded in
 * the background, so results are awaited with PumpUntil rather than read at once. Answers to menus
 * and dialogs are arranged before the step that opens them, because that step comes back only
 * after they are closed. Counts of sendings are compared exactly at the end of many tests, which
 * is how a job printed twice would show.
 */
#include <gmock/gmock.h>

#include <QFileDialog>
#include <QLineEdit>
#include <QPushButton>
#include <QScrollBar>

#include "core/operator.h"
#include "windows/controls/combo_box.h"
#include "windows/controls/command_ids.h"
#include "windows/editor/tests/editor_frame.h"
#include "windows/monitor/queue_selection_dialog.h"
#include "windows/monitor/sending_strip.h"
#include "windows/monitor/tests/monitor_fixture.h"
#include "windows/sendto/history_combo.h"
#include "windows/sendto/printer_options_sheet.h"
#include "workorders/work_order_generator.h"

namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using PrintMonitor = MonitorTest;

// Takes one job through each way of filing. The failed one has deletion switched on as well: it
// must keep its ticket and its row, since only a printed job may be removed.
TEST_F(PrintMonitor, AJobInADirectQueueIsPrintedRecordedAndFiled) {
    struct Case {
        const char* name;
        bool move, remove, succeeds;
        int rows;
    };
    const fs::path done = root / "done";
    for (const Case& c : {Case{"kept", false, false, true, 1},
                          {"moved", true, false, true, 0},
                          {"deleted", false, true, true, 0},
                          {"failed", false, true, false, 1}}) {
        SCOPED_TRACE(c.name);
        queue.options.moveJob = c.move;
        queue.options.deleteJob = c.remove;
        queue.options.moveFolder = done;
        Store();
        // SentCount has to start from zero in each case, as the wait below is for exactly one
        // sending.
        shop.sent.clear();
        shop.onSend = [&](CDispatchInfo&, std::string& message) {
            message = c.succeeds ? "" : "out of paper";
            return c.succeeds;
        };
        Open();
        // The sign is for a monitor that the operator can't see, so the view is hidden before the
        // job comes.
        view->hide();  // behind other tabs
        const std::string ticket = Drop(std::string(c.name) + "/Job.pjt");
        ASSERT_TRUE(PumpUntil([&] { return SentCount() == 1; }));
        EXPECT_THAT(shop.sent, ElementsAre("Wide x3: "));
        // A moved job keeps its subfolder: "moved/Job.pjt" in the queue becomes
        // "done/moved/Job.pjt".
        const std::string now = c.move ? (done / "moved/Job.pjt").string() : ticket;
        if (c.remove && c.succeeds) {
            // The job's whole subfolder has to go, not just the ticket in it.
            EXPECT_TRUE(PumpUntil([&] { return !FileExists(folder / c.name); }));
        } else {
            ASSERT_TRUE(PumpUntil([&] { return Settings(now).status == (c.succeeds ? kJobPrinted : kJobError); }));
            // The bool counts as a number here: 1 after a success, 0 after a failure, so a failed
            // try isn't counted as a printing.
            EXPECT_EQ(Settings(now).printedCount, c.succeeds);
        }
        EXPECT_TRUE(PumpUntil([&] { return Rows().GetRowCount() == c.rows; }));
        EXPECT_TRUE(PumpUntil([&] { return c.succeeds || Notes().find("out of paper") != std::string::npos; }));
        // Qt sets this attribute while a widget has an icon of its own, so it tells whether the
        // sign is up without comparing pictures.
        EXPECT_TRUE(PumpUntil([&] { return view->testAttribute(Qt::WA_SetWindowIcon) == !c.succeeds; }))
            << "the sign on the tab";
        view->OnActivateView(true);
        EXPECT_FALSE(view->testAttribute(Qt::WA_SetWindowIcon));
        view.reset();
        // The "kept" job would otherwise still be in the folder and add a row to the next case,
        // which expects none.
        DeleteFolder(folder / c.name);
    }
}

// Sends a queue's ticket from the editor that the monitor opened for it, first with a failing
// printer and then with a working one. Either result has to reach the ticket, although the editor
// is closed right after sending.
TEST_F(PrintMonitor, HearsOfAJobThatWasSentFromItsJobWindow) {
    struct EditingFrame : EditorFrame {
        // The editor belongs to the frame and not to the monitor, so the test can close either of
        // them without the other.
        IDocumentView* OpenFilesInNewJob(const std::string& path) override {
            editor = std::make_unique<CPlotListView>(*this, path);
            return editor->OnInitialUpdate() ? editor.get() : nullptr;
        }
        std::unique_ptr<CPlotListView> editor;
    } shopWindow;
    // This frame has services and devices of its own; sharing the dispatcher makes its jobs arrive
    // at the same fake shop.
    shopWindow.services.dispatcher = &dispatcher;
    shopWindow.devices.AddDevice(Printer("Wide"));
    CSettingsManager().SetLastAccessPrinter("Wide");
    // In an acknowledge queue the monitor leaves the job alone, so whatever is sent below comes
    // from the editor.
    queue.descriptor.type = kQueueAcknowledge;
    Store();
    const std::string ticket = Drop("a/Job.pjt");
    asked.answer = kAnswerNo;
    view = std::make_unique<CPrintMonitorView>(shopWindow);
    view->show();
    view->StartQueueMonitoring(QueueFile(queue));
    ASSERT_TRUE(PumpUntil([&] { return Rows().GetRowCount() == 1; }));

    // The failure comes first, which also shows that a ticket marked with an error can be opened
    // and sent again.
    for (const bool succeeds : {false, true}) {
        shop.onSend = [succeeds](CDispatchInfo&, std::string&) { return succeeds; };
        Rows().SelectItem(0);
        ChooseInMenu("Open Job in Job Window");
        emit Rows().MenuRequested(QPoint(10, 10), kQueueDueDate);
        ASSERT_TRUE(shopWindow.editor);
        // Arranged before the command, which opens the sheet.
        WhenShown<CPrinterOptionsSheet>([](auto&) { Press(Qt::Key_Return); });
        shopWindow.editor->OnCommand(kCmdSendToPrinter);
        shopWindow.editor.reset();  // nobody has to wait for the printer
        EXPECT_TRUE(PumpUntil([&] { return Settings(ticket).status == (succeeds ? kJobPrinted : kJobError); }));
    }
    // Two tries, of which one succeeded.
    EXPECT_EQ(Settings(ticket).printedCount, 1);

    // The ticket learns of it also when the monitor was closed meanwhile.
    ChooseInMenu("Open Job in Job Window");
    emit Rows().MenuRequested(QPoint(10, 10), kQueueDueDate);
    // The editor outlives the monitor that opened it, and the job is sent only after the monitor
    // is gone.
    view.reset();
    WhenShown<CPrinterOptionsSheet>([](auto&) { Press(Qt::Key_Return); });
    shopWindow.editor->OnCommand(kCmdSendToPrinter);
    // One printing from the loop and this one make 2.
    EXPECT_TRUE(PumpUntil([&] { return Settings(ticket).printedCount == 2; }));
    EXPECT_EQ(Settings(ticket).status, kJobPrinted);
}

// Passes a job of two files on to a second queue while one of the files is switched off. The job
// still counts as printed, so the note is what tells the operator that something was left out.
TEST_F(PrintMonitor, WhatIsLeftOutOnTheWayToAnotherQueueIsTold) {
    CQueueInfo next = queue;
    next.SetQueueName("Next");
    // The target queue has to exist before the first queue that names it is opened.
    ASSERT_TRUE(CreateQueue(next)) << GetLastQueueError();
    queue.options.destinationKind = kDispatchQueue;
    queue.options.queueFile = QueueFile(next);
    Store();
    Open();
    CJobDef job = MakeJob({drawing, Put(root / "plans/cut.tif", "II*")});
    job.files[1]->record->enabled = 0;  // as unreadable files are
    // Drop can't be used, as it makes a ticket with the one drawing alone; the way by a file
    // outside the folder and a rename is the same.
    ASSERT_TRUE(CJobTicketArchiveSave(root / "new.pjt").WriteJob(job));
    fs::rename(root / "new.pjt", folder / "Job.pjt");
    ASSERT_TRUE(PumpUntil([&] { return Settings(folder / "Job.pjt").status == kJobPrinted; })) << Notes();
    EXPECT_TRUE(PumpUntil([&] { return Notes().find("Not printed: ") != std::string::npos; })) << Notes();
}

// Each sending asks a question of the kind that has a default answer. All 60 jobs have to end as
// printed without one of these questions reaching the operator.
TEST_F(PrintMonitor, AFloodIsPrintedWithoutAQuestion) {
    constexpr int kJobs = 60;
    // Any answer but Ignore makes the sending fail, so a job printed in the end proves that the
    // default was taken.
    shop.onSend = [](CDispatchInfo&, std::string&) {
        return TimedMessageBox(kBoxAbortRetryIgnore, "Replace it?", "", 10000, kAnswerIgnore) == kAnswerIgnore;
    };
    Open();
    for (int i = 0; i < kJobs; ++i) Drop("job" + std::to_string(i) + "/Job.pjt");
    // "At least" lets the wait end also when too many are sent; the exact count is compared once
    // all rows are printed, so a job sent twice is still caught.
    ASSERT_TRUE(PumpUntil([&] { return SentCount() >= kJobs; }));
    ASSERT_TRUE(PumpUntil([&] {
        for (int row = 0; row < Rows().GetRowCount(); ++row)
            if (Rows().GetRow(row).status != kJobPrinted) return false;
        return Rows().GetRowCount() == kJobs;
    }));
    EXPECT_EQ(SentCount(), size_t{kJobs});
    EXPECT_THAT(asked.asked, IsEmpty());
}

// Starts a monitor on a folder whose journal names a station that is gone, with three jobs in
// different stages. The waiting one is printed now, the begun one becomes an error for the
// operator to decide on, and the one already printed is left alone.
TEST_F(PrintMonitor, AfterASuddenEndNothingIsLostOrPrintedTwice) {
    const std::string waiting = Drop("waiting/Job.pjt"), begun = Drop("begun/Job.pjt"), old = Drop("old/Job.pjt");
    for (const std::string& path : {waiting, begun, old})
        ASSERT_TRUE(WriteJobStatus(path, path == old ? kJobPrinted : kJobReceived));
    // What the station of another machine left of them.
    const std::string by = " - gone:1:1:x anna on DESK2";
    // The entries are written before the monitor opens, so it meets them on its first look at the
    // folder.
    ASSERT_TRUE(TakenFiles(QueueJournal::FileOf(folder))
                    .Change({{"waiting/Job.pjt", "w" + by}, {"begun/Job.pjt", "b" + by}, {"old/Job.pjt", "p" + by}}));
    Open();
    ASSERT_TRUE(PumpUntil([&] { return Settings(waiting).status == kJobPrinted; }));
    // Not awaited on purpose of the order it checks: by the time the waiting job is printed, the
    // begun one must already be settled.
    EXPECT_EQ(Settings(begun).status, kJobError);
    EXPECT_THAT(Notes(), HasSubstr(begun + ": The program of anna on DESK2 ended"));
    // The waiting job alone; a 2 would mean that the begun or the old one went to the printer
    // again.
    EXPECT_EQ(SentCount(), 1u);
}

// Closes the monitor while its first job is at the printer and opens another on the same folder.
// The new one finds the first ticket still there and must not send it a second time.
TEST_F(PrintMonitor, JobsGoOnWhenTheirMonitorIsClosed) {
    HoldJobs();
    Open();
    const std::string first = Drop("a/Job.pjt");
    ASSERT_TRUE(PumpUntil([&] { return SentCount() == 1; }));
    view.reset();
    Open();
    const std::string second = Drop("b/Job.pjt");
    // The second job is taken in while the first is still held, so both are under way when goOn
    // lets them finish.
    ASSERT_TRUE(PumpUntil([&] { return Settings(second).status == kJobReceived; }));
    goOn = true;
    EXPECT_TRUE(
        PumpUntil([&] { return Settings(first).status == kJobPrinted && Settings(second).status == kJobPrinted; }));
    EXPECT_EQ(SentCount(), 2u);
}

// The second job waits behind the first when the journal suddenly names another station as its
// holder. That station is gone, so the job must neither be dropped as someone else's nor be
// printed twice.
TEST_F(PrintMonitor, AJobThatAnotherStationTookMeanwhileIsPrintedOnce) {
    HoldJobs();
    Open();
    const std::string first = Drop("a/Job.pjt");
    ASSERT_TRUE(PumpUntil([&] { return SentCount() == 1; }));
    const std::string second = Drop("b/Job.pjt");
    // Waits until this monitor has recorded the job as received; an entry written earlier would
    // test a plain takeover instead.
    ASSERT_TRUE(PumpUntil([&] { return Settings(second).status == kJobReceived; }));
    // That station ends before it gets to it.
    ASSERT_TRUE(TakenFiles(QueueJournal::FileOf(folder)).Change({{"b/Job.pjt", "w - gone:1:1:x anna on DESK2"}}));
    goOn = true;
    EXPECT_TRUE(
        PumpUntil([&] { return Settings(first).status == kJobPrinted && Settings(second).status == kJobPrinted; }));
    EXPECT_EQ(SentCount(), 2u);
}

// The shop ends this job only by a cancel, which stopping the dispatcher brings about. The reason
// must outlast the view, since a newly opened monitor has to show it.
TEST_F(PrintMonitor, AJobThatTheClosingProgramBrokeOffSaysSo) {
    shop.onSend = [](CDispatchInfo& item, std::string&) {
        while (!item.Cancelled()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        return false;
    };
    Open();
    const std::string ticket = Drop("a/Job.pjt");
    ASSERT_TRUE(PumpUntil([&] { return SentCount() == 1; }));
    // The dispatcher stops before the view goes, as when the whole program is closed; closing the
    // view alone would let the job go on.
    dispatcher.Stop();
    view.reset();
    // The error is recorded although no view is left to do it.
    ASSERT_TRUE(PumpUntil([&] { return Settings(ticket).status == kJobError; }));
    Open();
    ASSERT_TRUE(PumpUntil([&] { return Rows().GetRowCount() == 1; }));
    EXPECT_THAT(Rows().GetRow(0).cells[kQueueReason], HasSubstr("The program was closed while"));
}

// The first job ends while the operator is still being asked whether to cancel it, and the second
// takes its place at the printer. The answer is meant for the first job, so the second has to be
// printed all the same.
TEST_F(PrintMonitor, CancelMeansTheJobThatTheOperatorSaw) {
    // The number of jobs that may still finish. The shop's step uses up one for each job it
    // completes, so a 1 lets exactly one job through.
    std::atomic<int> mayEnd = 0;
    shop.onSend = [&](CDispatchInfo& item, std::string&) {
        while (mayEnd == 0 && !item.Cancelled()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        if (!item.Cancelled()) --mayEnd;
        return !item.Cancelled();
    };
    Open();
    const std::string first = Drop("a/Job.pjt");
    ASSERT_TRUE(PumpUntil([&] { return SentCount() == 1; }));
    const std::string second = Drop("b/Job.pjt"), third = Drop("c/Job.pjt");
    // Runs while the question is open: the first job gets its permit, ends, and the second is sent
    // before the answer is given.
    asked.whileAsked = [&] {
        mayEnd = 1;
        EXPECT_TRUE(PumpUntil([&] { return SentCount() == 2; }));
    };
    auto& strip = *PartsOf<SendingStrip>(*view)[0];
    emit strip.CancelRequested();
    // The next question must be answered without such an interlude, or the third job would get a
    // permit instead of being cancelled.
    asked.whileAsked = nullptr;
    // Lets the second job finish, so that the third is the one at the printer when cancel is
    // requested again.
    mayEnd = 1;
    ASSERT_TRUE(PumpUntil([&] { return SentCount() == 3; }));
    emit strip.CancelRequested();
    // Each is recorded in the background, in no fixed order.
    EXPECT_TRUE(PumpUntil([&] { return Settings(first).status == kJobPrinted; }));
    EXPECT_TRUE(PumpUntil([&] { return Settings(second).status == kJobPrinted; }));
    // The waits for all three also keep mayEnd alive until the shop's steps, which refer to it,
    // are done.
    EXPECT_TRUE(PumpUntil([&] { return Settings(third).status == kJobError; }));
}

// Adds notes with the view hidden, shown and hidden again, and wants the last line in sight each
// time. A hidden view may have no up-to-date scroll range, so scrolling when the note arrives
// isn't enough.
TEST_F(PrintMonitor, TheNewestMessagesAreSeenAlsoWhenTheyCameBehindAnotherWindow) {
    Open();
    auto& strip = *PartsOf<SendingStrip>(*view)[0];
    const QScrollBar& bar = *view->findChild<QPlainTextEdit*>()->verticalScrollBar();
    const auto tell = [&] {
        for (int i = 0; i < 9; ++i) strip.Tell("a.pjt: it failed");
        QApplication::processEvents();
    };
    for (const bool isBehind : {true, false, true}) {
        view->setVisible(!isBehind);
        tell();
        view->show();
        QApplication::processEvents();
        // Without this the next check could pass as 0 equal to 0, with too few notes to scroll at
        // all.
        EXPECT_GT(bar.maximum(), 0);
        EXPECT_EQ(bar.value(), bar.maximum());
    }
}

// Follows one job through a cancelled sheet, a ticket that changes under the open sheet, a save
// that changes it first, and a refused save. Exactly one of the four submissions reaches the
// printer.
TEST_F(PrintMonitor, AnAcknowledgeQueueWaitsForTheOperator) {
    queue.descriptor.type = kQueueAcknowledge;
    Store();
    Open();
    const std::string ticket = Drop("a/Job.pjt");
    ASSERT_TRUE(PumpUntil([&] { return Rows().GetRowCount() == 1; }));
    // Received is as far as the job gets without the operator; only after that does a count of 0
    // mean anything.
    ASSERT_TRUE(PumpUntil([&] { return Settings(ticket).status == kJobReceived; }));
    EXPECT_EQ(SentCount(), 0u);
    Rows().SelectItem(0);
    // Both the menu entry and the answer to the sheet are prepared first; the emit then runs
    // through menu and sheet and returns when both are closed.
    const auto submit = [&](Qt::Key answer) {
        ChooseInMenu("Submit Job");
        WhenShown<CPrinterOptionsSheet>([answer](auto&) { Press(answer); });
        emit Rows().MenuRequested(QPoint(10, 10), kQueueDueDate);
    };
    submit(Qt::Key_Escape);
    EXPECT_EQ(SentCount(), 0u);

    ChooseInMenu("Submit Job");
    WhenShown<CPrinterOptionsSheet>([&](auto&) {
        // The ticket changes after the sheet was opened for it, so what the operator confirms is
        // no longer what would be printed.
        ASSERT_TRUE(ChangeJobSettings(ticket, [](_tagJobSettings& job) { job.copies = 5; }));
        Press(Qt::Key_Return);
    });
    emit Rows().MenuRequested(QPoint(10, 10), kQueueDueDate);
    // Exactly one message: the earlier Escape must not have asked anything.
    EXPECT_THAT(asked.asked, ElementsAre(HasSubstr("changed or replaced")));

    // The job is open in a window, too: the operator saves what he changed there, or goes on with it.
    frame.onSave = [](const std::string& path) {
        return bool(ChangeJobSettings(path, [](_tagJobSettings& job) { job.copies = 7; }));
    };
    submit(Qt::Key_Return);
    ASSERT_TRUE(PumpUntil([&] { return SentCount() == 1; }));
    // Drop wrote 3 copies, the change under the sheet made them 5 and the save 7. Seeing 7 shows
    // that the ticket is read after the save.
    ASSERT_THAT(shop.sent, ElementsAre("Wide x7: "));  // the job's own copies, as they are now
    frame.onSave = [](const std::string&) { return false; };
    // No answer to a sheet is prepared here, because a refused save has to end the submission
    // before one comes up.
    ChooseInMenu("Submit Job");
    emit Rows().MenuRequested(QPoint(10, 10), kQueueDueDate);
    EXPECT_EQ(SentCount(), 1u);
}

// The row is a plain list of files, but the open window saves it as a ticket of another name when
// asked. What gets submitted must then be that ticket, found through the active window's path.
TEST_F(PrintMonitor, SubmitsTheTicketThatAListBecame) {
    // Plays the window that holds the job. It takes the rest of the document interface from the
    // monitor view, watches no queue, and reports the path that the test sets.
    struct JobWindow : CPrintMonitorView {
        using CPrintMonitorView::CPrintMonitorView;
        std::string Path() const override { return path; }
        std::string path;
    } window(frame);
    queue.descriptor.type = kQueueAcknowledge;
    Store();
    Open();
    Put(folder / "list.txt", drawing);
    ASSERT_TRUE(PumpUntil([&] { return Rows().GetRowCount() == 1; }));
    Rows().SelectItem(0);
    frame.onSave = [&](const std::string&) {
        window.path = Drop("list.pjt");
        frame.active = &window;
        return true;
    };
    ChooseInMenu("Submit Job");
    WhenShown<CPrinterOptionsSheet>([](auto&) { Press(Qt::Key_Return); });
    emit Rows().MenuRequested(QPoint(10, 10), kQueueDueDate);
    ASSERT_TRUE(PumpUntil([&] { return SentCount() == 1; }));
    // The three copies come from the ticket that Drop wrote during the save, so it was not the
    // list that was sent.
    EXPECT_THAT(shop.sent, ElementsAre("Wide x3: "));
}

// Replaces the ticket while the operator is asked about deleting it: the new job under the same
// name must stay. Without a replacement the same steps do delete the file.
TEST_F(PrintMonitor, DeletesNoJobThatCameWhileItAsked) {
    queue.descriptor.type = kQueueAcknowledge;
    Store();
    Open();
    const std::string ticket = Drop("a/Job.pjt");
    ASSERT_TRUE(PumpUntil([&] { return Settings(ticket).status == kJobReceived; }));
    Rows().SelectItem(0);
    // The replaced round comes first, since the other one leaves no file to ask about.
    for (const bool isReplaced : {true, false}) {
        asked.whileAsked = [&] {
            if (isReplaced) PutTicket(ticket, kJobPending, "next.tif");
        };
        ChooseInMenu("Delete Job");
        emit Rows().MenuRequested(QPoint(10, 10), kQueueDueDate);
        EXPECT_EQ(FileExists(ticket), isReplaced);
    }
}

// The queue changes to an unknown printer only after the monitor was opened, so a running monitor
// has to notice it. Rejecting the sheet leaves the job unsent with a note that names the printer.
TEST_F(PrintMonitor, AsksForAPrinterWhenTheQueueNamesAnUnknownOne) {
    Open();
    queue.options.printerName = "Elsewhere";
    Store();
    // Starts with a text that is not expected, so an empty result proves that the sheet came up
    // and proposed nothing.
    std::string proposed = "?";
    WhenShown<CPrinterOptionsSheet>([&](auto& sheet) {
        proposed = PartsOf<CComboBoxBold>(sheet)[0]->currentText().toStdString();
        sheet.reject();
    });
    Drop("a/Job.pjt");
    ASSERT_TRUE(PumpUntil([&] { return Notes().find("The queue has no printer") != std::string::npos; }));
    EXPECT_THAT(Notes(), HasSubstr("Elsewhere"));
    EXPECT_EQ(proposed, "");
    EXPECT_EQ(SentCount(), 0u);
}

// A rejected sheet must not silence the question for the next queue. Starting the monitoring
// again, here on the same queue file, has to make it ask anew.
TEST_F(PrintMonitor, AsksForThePrinterOfEachQueue) {
    queue.options.printerName = "Elsewhere";
    Store();
    Open();
    // Counts the sheets and hides the fixture's member of the same name.
    int asked = 0;
    for (const char* job : {"a/Job.pjt", "b/Job.pjt"}) {
        const int before = asked;
        WhenShown<CPrinterOptionsSheet>([&](auto& sheet) {
            ++asked;
            sheet.reject();
        });
        Drop(job);
        ASSERT_TRUE(PumpUntil([&] { return asked > before; })) << job;
        view->StartQueueMonitoring(QueueFile(queue));  // the next queue of this window
    }
}

// Generates a work order of two sections straight into the watched folder. With sets to print, the
// order file is removed after the sections were sent; without any, the section's ticket gets an
// error and a note.
TEST_F(PrintMonitor, AWorkOrderIsFiledAfterItsLastSet) {
    queue.options.deleteJob = true;
    Store();
    Open();
    for (const int sets : {2, 0}) {
        SCOPED_TRACE(sets);
        shop.sent.clear();
        CJobDef job = MakeJob({drawing});
        // Written outside the watched folder, or the monitor would take it for a job of its own.
        ASSERT_TRUE(CJobTicketArchiveSave(root / "set.pjt").WriteJob(job));
        _tagWorkOrderData order;
        for (const char* name : {"Plans", "Details"}) {
            order.Sections.push_back(std::make_unique<_tagMOSectionInfo>());
            order.Sections.back()->Name = name;
            order.Sections.back()->JobPath = root / "set.pjt";
            auto companion = std::make_unique<_tagMOSectionExtInfo>();
            CBaseDistributionInfo recipient;
            recipient.sets = static_cast<int16_t>(sets);
            AddDistributionCopy(companion->Distributions, recipient);
            // Stored under the name of the section, which ties the number of sets to it.
            order.SectionExtInfo[name] = std::move(companion);
        }
        CDvWorkOrderGenerator generator;
        ASSERT_TRUE(generator.GenerateWorkOrder(folder, "Order" + std::to_string(sets), order))
            << generator.GetErrorText();
        const std::string file = generator.GetWorkOrderPath();
        if (sets > 0) {
            ASSERT_TRUE(PumpUntil([&] { return !FileExists(file); }));
            // Two sections of two sets each are two sendings, not four.
            EXPECT_EQ(SentCount(), 2u);
        } else {
            // Path and JobFileName were not set above; the generator fills them in, so they are
            // read after it has run.
            const auto& set = *order.Sections[0];
            const std::string ticket =
                JoinPath({GetFilePart(file, FilePart::Folder), ToNativePath(set.Path), set.JobFileName});
            ASSERT_TRUE(PumpUntil([&] { return Settings(ticket).status == kJobError; })) << ticket;
            EXPECT_THAT(Notes(), HasSubstr("no set has any copies"));
        }
    }
}

TEST_F(PrintMonitor, TellsWhenItsFolderIsAwayAndGoesOn) {
    // With polling each second the loss of the folder is noticed by the regular look, and so is
    // its return.
    queue.options.instantMonitoring = false;
    queue.options.pollSeconds = 1;
    Store();
    Open();
    fs::rename(folder, root / "away");
    ASSERT_TRUE(PumpUntil([&] { return Notes().find("can't be read") != std::string::npos; }));
    fs::rename(root / "away", folder);
    ASSERT_TRUE(PumpUntil([&] { return Notes().find("the queue goes on") != std::string::npos; }));
    Drop("a/Job.pjt");
    EXPECT_TRUE(PumpUntil([&] { return SentCount() == 1; }));
}

// The folder goes away while one job is at the printer and another waits. The first can't be
// recorded and the second can't be read until it is back; then both end as printed, and the count
// of 2 shows that the first wasn't sent again.
TEST_F(PrintMonitor, WhatWaitsWhileTheFolderIsAwayIsSentWhenItIsBack) {
    HoldJobs();
    Open();
    const std::string first = Drop("a/Job.pjt"), second = Drop("b/Job.pjt");
    // Both tickets must be marked as received before the rename, or the monitor might not know of
    // them yet.
    ASSERT_TRUE(PumpUntil([&] {
        return SentCount() == 1 && Settings(first).status == kJobReceived && Settings(second).status == kJobReceived;
    }));
    fs::rename(folder, root / "away");
    goOn = true;
    ASSERT_TRUE(PumpUntil([&] { return Notes().find("It is sent when the folder is back") != std::string::npos; }));
    fs::rename(root / "away", folder);
    EXPECT_TRUE(
        PumpUntil([&] { return Settings(first).status == kJobPrinted && Settings(second).status == kJobPrinted; }));
    EXPECT_EQ(SentCount(), 2u);
}

// Here the folder vanishes before anything has reached the printer, so preparing the files fails.
// The failure must not be put down to the job: it is tried again when the folder is back.
TEST_F(PrintMonitor, AJobWhoseFolderGoesAwayWhileItIsPreparedIsSentWhenItIsBack) {
    std::atomic<int> prepared = 0;
    DispatchSteps steps = shop.Steps();
    // The original step is copied into the capture before the member is replaced; calling it
    // through `steps` would not reach it any more.
    steps.prepareFiles = [&, prepare = steps.prepareFiles](CDispatchInfo& item, JobFileList& output, bool pageNames,
                                                           const SendPreparedFile& send) -> Status {
        ++prepared;
        while (!goOn && !item.Cancelled()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        if (!FileExists(item.jobPath)) return Error{item.jobPath + ": the file is missing"};
        return prepare(item, output, pageNames, send);
    };
    CDispatchManager slow{std::move(steps)};
    // Set before Open, so that the view works with this dispatcher from the start.
    services.dispatcher = &slow;
    Open();
    const std::string ticket = Drop("a/Job.pjt");
    ASSERT_TRUE(PumpUntil([&] { return prepared == 1 && Settings(ticket).status == kJobReceived; }));
    fs::rename(folder, root / "away");
    goOn = true;
    EXPECT_TRUE(PumpUntil([&] { return Notes().find("It is sent when the folder is back") != std::string::npos; }));
    fs::rename(root / "away", folder);
    EXPECT_TRUE(PumpUntil([&] { return Settings(ticket).status == kJobPrinted; })) << Notes();
    // The first try ended in the preparation and never got to the shop.
    EXPECT_EQ(SentCount(), 1u);
    // The dispatcher is a local of this test, while the view belongs to the fixture and would
    // outlive it.
    view.reset();
}

// The ticket names just "a.tif", which exists both in the folder where the ticket was made and
// beside the ticket in the queue. Neither may be guessed at, whether the queue prints or passes
// jobs on.
TEST_F(PrintMonitor, AJobThatMayMeanTwoDrawingsIsNotSent) {
    CQueueInfo next = queue;
    next.SetQueueName("Next");
    ASSERT_TRUE(CreateQueue(next));
    // With deletion on, a wrong guess would also remove the drawing that belongs to another job.
    queue.options.deleteJob = true;
    queue.options.queueFile = QueueFile(next);
    CJobDef job = MakeJob({"a.tif"});
    WriteField(job.appInfo->ticketFolder, (root / "plans").string());
    const std::string other = Put(folder / "a.tif", "of another job");
    for (const int kind : {kDispatchPrint, kDispatchQueue}) {
        SCOPED_TRACE(kind);
        queue.options.destinationKind = kind;
        Store();
        Open();
        // Named after the kind, so the second round doesn't meet the ticket of the first, which
        // already has its error.
        const std::string ticket = folder / Format("%d.pjt", kind);
        ASSERT_TRUE(CJobTicketArchiveSave(ticket).WriteJob(job));
        EXPECT_TRUE(PumpUntil([&] { return Settings(ticket).status == kJobError; }));
        EXPECT_TRUE(PumpUntil([&] { return Notes().find("may mean " + drawing + " or " + other) != Notes().npos; }));
        EXPECT_TRUE(FileExists(other));
        view.reset();
    }
    EXPECT_EQ(SentCount(), 0u);
    EXPECT_FALSE(FileExists(root / "Next/00000001"));
}

// Chooses a queue through the file dialog, whose own printer is taken over at first. The queue
// then changes to a printer that doesn't exist, so accepting is refused until one is picked by
// hand.
TEST_F(PrintMonitor, ADirectQueueNeedsAPrinter) {
    CSettingsManager().SetHistory("HistoryPrintQueue", QueueFile(queue));
    CQueueInfo chosen;
    CQueueSelectionDlg dialog(chosen, devices.GetDeviceList(), nullptr);
    BringUp(dialog);
    WhenShown<QFileDialog>([this](QFileDialog& chooser) {
        chooser.findChild<QLineEdit*>("fileNameEdit")->setText(QString::fromStdString(QueueFile(queue)));
        // QFileDialog keeps accept protected, so it is called by name through the meta-object.
        QMetaObject::invokeMethod(&chooser, "accept");
    });
    PartsOf<QPushButton>(dialog)[0]->click();
    ASSERT_TRUE(dialog.ChosenDevice());
    queue.options.printerName = "Gone";
    Store();
    BringUp(dialog);  // again, after the chooser
    Press(Qt::Key_Return);
    EXPECT_THAT(asked.asked, ElementsAre("Direct queue monitoring required device, Please select a device"));
    PartsOf<CComboBoxBold>(dialog)[0]->setFocus();
    Press(Qt::Key_Down);
    Press(Qt::Key_Return);
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
    ASSERT_TRUE(dialog.ChosenDevice());
    // The queue is handed over as stored last, with "Gone" in it; the printer picked by hand stays
    // apart in ChosenDevice.
    EXPECT_EQ(chosen, queue);
}

// Picks "Narrow" first and a queue afterwards. Choosing the queue drops the earlier pick, and
// accepting gives the printer that the queue itself names.
TEST_F(PrintMonitor, APrinterIsChosenForOneQueueAlone) {
    devices.AddDevice(Printer("Narrow"));
    CSettingsManager().SetHistory("HistoryPrintQueue", QueueFile(queue));
    CQueueInfo chosen;
    CQueueSelectionDlg dialog(chosen, devices.GetDeviceList(), nullptr);
    BringUp(dialog);
    PartsOf<CComboBoxBold>(dialog)[0]->setFocus();
    Press(Qt::Key_Down);
    Press(Qt::Key_Down);
    ASSERT_EQ(dialog.ChosenDevice()->DeviceName, "Narrow");
    PartsOf<CHistoryWideCombo>(dialog)[0]->setFocus();
    Press(Qt::Key_Down);
    EXPECT_EQ(dialog.GetSelectedQueue(), QueueFile(queue));
    EXPECT_FALSE(dialog.ChosenDevice());
    Press(Qt::Key_Return);
    ASSERT_EQ(dialog.result(), QDialog::Accepted);
    EXPECT_EQ(dialog.ChosenDevice()->DeviceName, "Wide") << "its own";

    // Now the path is typed and confirmed by a shortcut, so the box never loses the keyboard; the
    // dialog can't rely on that to read the text.
    CQueueSelectionDlg typed(chosen, devices.GetDeviceList(), nullptr);
    BringUp(typed);
    PartsOf<CHistoryWideCombo>(typed)[0]->setFocus();
    Type(QString::fromStdString(QueueFile(queue)));
    Press(Qt::Key_M, Qt::AltModifier);  // the box keeps the keyboard
    ASSERT_EQ(typed.result(), QDialog::Accepted);
    ASSERT_TRUE(typed.ChosenDevice());
    EXPECT_EQ(typed.ChosenDevice()->DeviceName, "Wide");
}

}  // namespace
