/*
 * Plays the operator in front of the job details and the work order form, on a queue of the type
 * kQueueAcknowledge. What the operator does is handed to WhenShown before the step that brings up
 * the window, because the code under test waits for the window's answer. Afterwards the tests
 * compare the stored ticket, the messages that were asked and the jobs that reached the shop.
 */
#include "windows/monitor/acknowledge_dialog.h"

#include <gmock/gmock.h>

#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QSpinBox>

#include "windows/monitor/tests/monitor_fixture.h"
#include "windows/sendto/printer_options_sheet.h"
#include "windows/workorders/work_order_dialog.h"
#include "workorders/work_order_generator.h"

namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

struct Acknowledge : MonitorTest {
    Acknowledge() {
        queue.descriptor.type = kQueueAcknowledge;
        queue.options.showJobDetails = true;
        Store();
    }
    /// Presses the button of the dialog for this ticket after the step; Escape when it is still there.
    JobAnswer Answer(const std::string& ticket, const char* button, std::function<void(CJobAcknowldgeDlg&)> step = {}) {
        // ShowJobDetails returns when the window is closed, so the reaction has to be lined up
        // first. A button that leaves the window open ends in reject(), and the caller sees
        // JobAnswer::Cancelled instead of a test that hangs.
        WhenShown<CJobAcknowldgeDlg>([=](CJobAcknowldgeDlg& dialog) {
            if (step) step(dialog);
            Click(dialog, button);
            if (dialog.isVisible()) dialog.reject();
        });
        return ShowJobDetails(ticket, nullptr);
    }
    static void Click(CJobAcknowldgeDlg& dialog, const char* text) {
        // The mark of the shortcut letter is removed from a copy of the text, so tests name a
        // button by its plain words.
        for (auto* button : dialog.findChildren<QPushButton*>())
            if (button->text().remove('&') == text) return button->click();
        ADD_FAILURE() << "no button " << text;
    }
    /// By their order in the window: name, number, account, user, project, due date.
    static void Enter(CJobAcknowldgeDlg& dialog, int field, const QString& text) {
        PartsOf<QLineEdit>(dialog).at(static_cast<size_t>(field))->setText(text);
    }
};

TEST_F(Acknowledge, AnArrivingJobIsCorrectedHeldAndReleased) {
    // Lined up before Open and Drop: here the arrival of the job opens the window, no call of the
    // test does.
    WhenShown<CJobAcknowldgeDlg>([this](CJobAcknowldgeDlg& dialog) {
        Enter(dialog, 0, "Harbour");
        dialog.findChild<QSpinBox*>()->setValue(7);
        Click(dialog, "Hold Job");
    });
    Open();
    const std::string ticket = Drop("a/Job.pjt");
    ASSERT_TRUE(PumpUntil([&] { return Rows().GetRowCount() == 1 && Rows().GetRow(0).status == kJobHold; }));
    EXPECT_EQ(SentCount(), 0u);
    EXPECT_EQ(ReadField(Settings(ticket).jobName), "Harbour");

    Rows().SelectItem(0);
    ChooseInMenu("Edit Job Information");
    // The printer options come up after this window is answered, so the Return key for them is
    // lined up from within its reaction. Both windows and the menu choice wait for MenuRequested
    // below.
    WhenShown<CJobAcknowldgeDlg>([](CJobAcknowldgeDlg& dialog) {
        Click(dialog, "Submit Job");
        WhenShown<CPrinterOptionsSheet>([](auto&) { Press(Qt::Key_Return); });
    });
    emit Rows().MenuRequested(QPoint(10, 10), kQueueDueDate);
    ASSERT_TRUE(PumpUntil([&] { return SentCount() == 1; }));
    // The 7 was entered when the job arrived. It has to survive the hold and the second window,
    // which changes nothing.
    EXPECT_THAT(shop.sent, ElementsAre("Wide x7: "));
}

TEST_F(Acknowledge, AnArrivingOrderIsHeldAndPrintedFromItsForm) {
    CSettingsManager().SetPrintTransmittals(0);
    // The operator's answer to the form; its page needs a moment.
    const auto press = [](const char* button) {
        WhenShown<CWorkOrderDlg>([button](CWorkOrderDlg& dialog) {
            CHTMLWorkOrder* form = PartsOf<CHTMLWorkOrder>(dialog).at(0);
            const auto run = [&](const std::string& script) { return form->Page().Run(script); };
            // The script yields the text of the listing itself, which counts as false while it is
            // empty. So this waits up to 20 seconds until the element exists and is filled.
            ASSERT_TRUE(QTest::qWaitFor(
                [&] { return run("document.getElementById('fldFileListing') && fldFileListing.innerHTML").toBool(); },
                20000));
            EXPECT_EQ(run("btnSaveWO.value.trim() + btnSubmit.value.trim()").toString(), "HoldPrint");
            // The timeout lets Run return before the click takes effect, since the click may close
            // the window whose page runs the script.
            run(std::string("setTimeout(() => ") + button + ".click())");
        });
    };
    // The form opens as soon as the order arrives, so the answer is prepared before the generator
    // writes into the queue's folder.
    press("btnSaveWO");
    Open();
    CJobDef job = MakeJob({drawing});
    ASSERT_TRUE(CJobTicketArchiveSave(root / "set.pjt").WriteJob(job));
    _tagWorkOrderData order;
    order.Sections.push_back(std::make_unique<_tagMOSectionInfo>());
    // Markup in a section name must not keep the form from being filled, held and printed.
    order.Sections[0]->Name = "Plans <img src=x>";
    order.Sections[0]->JobPath = root / "set.pjt";
    CDvWorkOrderGenerator generator;
    ASSERT_TRUE(generator.GenerateWorkOrder(folder, "Order", order)) << generator.GetErrorText();
    ASSERT_TRUE(PumpUntil([&] { return Rows().GetRowCount() == 1 && Rows().GetRow(0).status == kJobHold; }));
    EXPECT_EQ(SentCount(), 0u);

    std::vector<std::string> saved;
    // Notes the path it is asked about and answers true, so that printing goes on.
    frame.onSave = [&](const std::string& path) { return saved.push_back(path), true; };
    Rows().SelectItem(0);
    press("btnSubmit");
    WhenShown<CPrinterOptionsSheet>([](auto&) { Press(Qt::Key_Return); });
    emit Rows().Opened();  // by a double click
    ASSERT_TRUE(PumpUntil([&] { return SentCount() == 1; }));
    EXPECT_THAT(shop.sent, ElementsAre("Wide x1: "));
    EXPECT_THAT(saved, ElementsAre(EndsWith(".pjs"))) << "the window with the set's job is asked about";
}

TEST_F(Acknowledge, StoresWhatWasChangedAndNothingElse) {
    const std::string ticket = Drop("a/Job.pjt");
    // These values are hard to carry through a window: a name that is too long, a line break of
    // two characters, zero copies. None of them is touched below, so all must come back unchanged.
    ASSERT_TRUE(ChangeJobSettings(ticket, [](_tagJobSettings& s) {
        WriteField(s.jobName, std::string(100, 'n'));  // longer than the window takes
        WriteField(s.jobNumber, "12");
        WriteField(s.notes, "one\r\ntwo");
        WriteField(s.projectName, "P1");
        WriteField(s.projectNumber, "P1");
        s.copies = 0;
    }));
    const _tagJobSettings before = Settings(ticket);
    // Number, account and project are entered, but the emptied number is not among the expected
    // changes: the ticket keeps its "12".
    EXPECT_EQ(Answer(ticket, "Save", [&](CJobAcknowldgeDlg& dialog) {
                  Enter(dialog, 1, "");
                  Enter(dialog, 2, "Größe & Co");
                  Enter(dialog, 4, "");
                  // Somebody else changes the job meanwhile.
                  ASSERT_TRUE(ChangeJobSettings(ticket, [](_tagJobSettings& s) { s.status = kJobPrinted; }));
              }),
              JobAnswer::Saved);
    EXPECT_THAT(asked.asked, ElementsAre("Job saved successfully"));
    _tagJobSettings wanted = before;
    // One entered account fills two fields, and the emptied project clears both name and number.
    // The status set meanwhile must not be overwritten by the one the window was opened with.
    WriteField(wanted.account, "Größe & Co");
    WriteField(wanted.accountShort, "Größe & Co");
    WriteField(wanted.projectName, "");  // as its accounting had it
    WriteField(wanted.projectNumber, "");
    wanted.status = kJobPrinted;
    EXPECT_TRUE(Settings(ticket) == wanted);
}

TEST_F(Acknowledge, AJobThatTookThePlaceOfTheShownOneStaysAsItIs) {
    for (const char* button : {"Save", "Hold Job", "Submit Job", "Print WorkOrder"}) {
        SCOPED_TRACE(button);
        const std::string ticket = Drop("a/Job.pjt");
        std::string next;
        EXPECT_EQ(Answer(ticket, button, [&](CJobAcknowldgeDlg& dialog) {
                      Enter(dialog, 2, "Harbour Ltd");
                      dialog.findChild<QSpinBox*>()->setValue(7);
                      CJobDef job = MakeJob({root / "plans/b.tif"});
                      // Another job is written to the same path while the window is open. Its
                      // content is kept in next, and after the button the file must still equal
                      // it.
                      ASSERT_TRUE(CJobTicketArchiveSave(ticket).WriteJob(job));
                      next = Read(ticket);
                  }),
                  JobAnswer::Cancelled);
        EXPECT_THAT(asked.asked.back(), HasSubstr("replaced while its details were shown"));
        EXPECT_TRUE(Read(ticket) == next);
    }
    // Four buttons, four messages: one for each round and no success told besides.
    EXPECT_EQ(asked.asked.size(), 4u);
}

TEST_F(Acknowledge, WhatCanNotBeStoredKeepsTheWindowOpen) {
    const std::string ticket = Drop("a/Job.pjt");
    // One character more than the 55 allowed. The window stays open, so the answer comes from the
    // reject() in Answer.
    EXPECT_EQ(Answer(ticket, "Submit Job", [](auto& dialog) { Enter(dialog, 0, QString(56, 'x')); }),
              JobAnswer::Cancelled);
    EXPECT_THAT(asked.asked, ElementsAre("Job Name: at most 55 characters."));
    for (const char* button : {"Save", "Hold Job", "Submit Job"}) {
        SCOPED_TRACE(button);
        EXPECT_EQ(Answer(ticket, button, [&](auto& dialog) {
                      Enter(dialog, 0, "New");
                      // With its folder renamed the ticket can't be found under its path. The
                      // folder gets its name back after the answer, so that the next button starts
                      // from a readable job.
                      std::filesystem::rename(folder / "a", folder / "b");
                  }),
                  JobAnswer::Cancelled);
        EXPECT_THAT(asked.asked.back(), HasSubstr("Failed to Save Job"));
        std::filesystem::rename(folder / "b", folder / "a");
    }
    // The same ticket can still be submitted after three failed attempts.
    EXPECT_EQ(Answer(ticket, "Submit Job"), JobAnswer::Submit);
    // No reaction is lined up here: a file that is no ticket has to be answered without a window.
    Put(folder / "bad/Job.pjt", "no ticket");
    EXPECT_EQ(ShowJobDetails(folder / "bad/Job.pjt", nullptr), JobAnswer::Cancelled);
}

}  // namespace
