#include "windows/controls/operator_windows.h"

#include <gmock/gmock.h>

#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <atomic>
#include <future>
#include <thread>

#include "core/operator.h"
#include "core/strings.h"
#include "platform/notice.h"
#include "windows/controls/notice_strip.h"
#include "windows/controls/progress_bar_dialog.h"
#include "windows/controls/progress_dialog.h"
#include "windows/controls/tests/dialog_driver.h"
#include "windows/controls/timed_message_box.h"

namespace {

class Windows : public testing::Test {
protected:
    ~Windows() override { InstallOperatorWindows(nullptr); }
    void Install(bool unattended) {
        m_windows = std::make_unique<DesktopOperatorWindows>(unattended);
        InstallOperatorWindows(m_windows.get());
    }
    std::unique_ptr<DesktopOperatorWindows> m_windows;
};

/// A worker asks while the UI lives on; its answer.
template <class Ask>
auto AskFromWorker(Ask ask) {
    auto answer = std::async(std::launch::async, ask);
    EXPECT_TRUE(QTest::qWaitFor(
        [&] { return answer.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }, 10000));
    return answer.get();
}

TEST_F(Windows, AWorkerGetsTheOperatorsAnswer) {
    Install(false);
    bool byOperator = false;
    WhenShown<CDlgTimedMessageBox>([](auto&) { Press(Qt::Key_N, Qt::AltModifier); });
    const int answer = AskFromWorker(
        [&] { return TimedMessageBox(kBoxYesNo, "<b>a.plt</b>: go on?", "Dravik", 1000, kAnswerYes, &byOperator); });
    EXPECT_EQ(answer, kAnswerNo);
    EXPECT_TRUE(byOperator);

    WhenShown<QDialog>([](auto&) {
        Type("pass");
        Press(Qt::Key_Return);
    });
    EXPECT_EQ(AskFromWorker([&] { return m_windows->AskText("Password", "", true); }), "pass");
    WhenShown<QDialog>([](auto&) { Press(Qt::Key_Escape); });
    EXPECT_EQ(AskFromWorker([&] { return m_windows->AskText("Password", "kept", false); }), std::nullopt);

    WhenShown<QDialog>([](auto&) {
        Press(Qt::Key_Down);
        Press(Qt::Key_Return);
    });
    EXPECT_EQ(AskFromWorker([&] { return m_windows->AskChoice("Printer", {"A", "B", "C"}, 1); }), 2);
    WhenShown<QDialog>([](auto&) { Press(Qt::Key_Escape); });
    EXPECT_EQ(AskFromWorker([&] { return m_windows->AskChoice("Printer", {"A"}, 0); }), std::nullopt);
}

TEST_F(Windows, AQuestionOutlivesTheProgressItWasAskedUnder) {
    Install(false);
    auto progress = BeginProgress("Converting", 10);
    WhenShown<CDlgTimedMessageBox>([&](auto&) {
        progress.reset();
        Press(Qt::Key_R, Qt::AltModifier);
    });
    EXPECT_EQ(AskFromWorker([] { return TimedMessageBox(kBoxRetryCancel, "No paper", "Dravik", 0, kAnswerCancel); }),
              kAnswerRetry);
}

TEST_F(Windows, AnUnattendedStationAnswersByItself) {
    Install(true);
    bool byOperator = true;
    EXPECT_EQ(TimedMessageBox(kBoxOkCancel, "Low paper", "Dravik", 1000, kAnswerCancel, &byOperator), kAnswerCancel);
    EXPECT_FALSE(byOperator);
    // A later box that waits longer doesn't hold up the first.
    std::atomic<int> first = 0;
    std::thread longer([] { TimedMessageBox(kBoxOk, "second", "Dravik", 3000); });
    std::thread shorter([&] { first = TimedMessageBox(kBoxOk, "first", "Dravik", 1000, kAnswerCancel); });
    EXPECT_TRUE(QTest::qWaitFor([&] { return first != 0; }, 2500));
    EXPECT_EQ(first, kAnswerOk);  // no Cancel there
    JoinServingMessages(longer);
    JoinServingMessages(shorter);
}

TEST_F(Windows, AnsweringOneQuestionLeavesTheOther) {
    Install(false);
    const auto ask = [](const char* text, std::atomic<int>& answer) {
        return std::thread([=, &answer] { answer = TimedMessageBox(kBoxYesNo, text, "Dravik", 0, kAnswerYes); });
    };
    const auto find = [](const char* text) -> CDlgTimedMessageBox* {
        for (QWidget* window : QApplication::topLevelWidgets())
            if (auto* box = dynamic_cast<CDlgTimedMessageBox*>(window); box && box->isVisible() && box->text() == text)
                return box;
        return nullptr;
    };
    std::atomic<int> first = 0, second = 0;
    std::thread older = ask("older", first);
    ASSERT_TRUE(QTest::qWaitFor([&] { return find("older") != nullptr; }));
    std::thread younger = ask("younger", second);
    ASSERT_TRUE(QTest::qWaitFor([&] { return find("younger") != nullptr; }));
    find("older")->button(QMessageBox::Yes)->click();
    ASSERT_TRUE(QTest::qWaitFor([&] { return first != 0; }));
    EXPECT_EQ(second, 0);
    ASSERT_NE(find("younger"), nullptr);
    find("younger")->button(QMessageBox::No)->click();
    EXPECT_TRUE(QTest::qWaitFor([&] { return second != 0; }));
    EXPECT_EQ(second, kAnswerNo);
    JoinServingMessages(older);
    JoinServingMessages(younger);
}

TEST_F(Windows, ABoxIsAnsweredWhileItsWorkerIsJoined) {
    Install(true);
    std::atomic<int> answer = 0;
    std::thread worker([&] { answer = TimedMessageBox(kBoxOk, "The job was stopped.", "Dravik", 1000); });
    JoinServingMessages(worker);
    EXPECT_EQ(answer, kAnswerOk);
}

TEST_F(Windows, LongWorkSeesCancelOnEitherThread) {
    Install(false);
    const auto work = [] {
        const auto progress = BeginProgress("Converting", 100);
        for (int i = 0; i < 2000 && !progress->Cancelled(); ++i) {
            progress->Step();
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
        return progress->Cancelled();
    };
    const auto cancelSoon = [] {
        QTimer::singleShot(200, [] {
            for (QWidget* window : QApplication::topLevelWidgets())
                if (auto* dialog = dynamic_cast<CProgressBarDlg*>(window))
                    QTest::mouseClick(dialog->findChild<QPushButton*>(), Qt::LeftButton);
        });
    };
    cancelSoon();
    EXPECT_TRUE(work());
    cancelSoon();
    EXPECT_TRUE(AskFromWorker(work));
    // Also while it waits and has nothing to report.
    cancelSoon();
    EXPECT_TRUE(AskFromWorker([] {
        const auto progress = BeginProgress("Connecting", 0);
        for (int i = 0; i < 2000 && !progress->Cancelled(); ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        return progress->Cancelled();
    }));
}

TEST_F(Windows, NoticesOfAnyThreadGoToTheStrip) {
    Install(false);
    const auto tell = [](const char* text) { std::thread([=] { Notice(text); }).join(); };
    tell("before the window");
    QApplication::processEvents();
    NoticeStrip strip;
    m_windows->TellNoticesIn(strip);
    EXPECT_TRUE(strip.isVisible());
    tell("<b>a</b>.plt is damaged");
    tell("<b>a</b>.plt is damaged");
    QApplication::processEvents();
    EXPECT_THAT(strip.findChild<QPlainTextEdit*>()->toPlainText().toStdString(),
                testing::MatchesRegex(".*  before the window\n.*  <b>a</b>.plt is damaged"));
    strip.Clear();
    EXPECT_FALSE(strip.isVisible());
    tell("again");
    EXPECT_TRUE(QTest::qWaitFor([&] { return strip.isVisible(); }));
}

/// The texts of the message boxes now on screen; they are closed.
std::vector<std::string> CloseBoxes() {
    std::vector<std::string> texts;
    for (QWidget* window : QApplication::topLevelWidgets()) {
        auto* box = dynamic_cast<CDlgTimedMessageBox*>(window);
        if (!box || !box->isVisible()) continue;
        texts.push_back(box->text().toStdString());
        box->close();
    }
    return texts;
}

TEST(DispatchStatusWindow, TellsTheResultOnce) {
    const std::string cancelled = LoadResString(330);
    struct Case {
        const char* name;
        bool cancel, success, showResult;
        std::string text;
        std::vector<std::string> shown;
    };
    for (const Case& c : {Case{"success", false, true, true, "Done", {"Done"}},
                          {"failure", false, false, true, "Printer is gone", {"Printer is gone"}},
                          {"cancelled", true, true, true, "Done", {cancelled}},
                          {"cancelled, but failed before", true, false, true, "Disk full", {"Disk full"}},
                          {"no text", false, true, true, "", {}},
                          {"quiet success", false, true, false, "Done", {}},
                          {"quiet failure", false, false, false, "Printer is gone", {"Printer is gone"}}}) {
        SCOPED_TRACE(c.name);
        CProgressDlg& dialog = ShowProgressDialog(nullptr, "Harbour", 4);
        const auto status = BeginProgressDialog("Dispatching", c.showResult);
        ASSERT_TRUE(status);
        SendMessage(status->window, WindowMessage::With<std::string>(WM_DISPATCH_STATUS, "Step"));
        EXPECT_TRUE(dialog.isVisible());
        if (c.cancel) {
            dialog.activateWindow();
            QTest::keyClick(&dialog, Qt::Key_Escape);
            WhenShown<CDlgTimedMessageBox>([](auto&) { Press(Qt::Key_Y, Qt::AltModifier); });
            EXPECT_TRUE(QTest::qWaitFor([&] { return status->cancelled->load(); }));
        }
        SendMessage(status->window, WindowMessage::With<std::string>(WM_DISPATCH_FINISHED, c.text, c.success));
        EXPECT_FALSE(dialog.isVisible());
        EXPECT_EQ(CloseBoxes(), c.shown);
    }
}

TEST(DispatchStatusWindow, ClosesWhenTheDispatchIsDroppedUnfinished) {
    CProgressDlg& dialog = ShowProgressDialog(nullptr, "Harbour", 4);
    auto status = BeginProgressDialog("Dispatching");
    ASSERT_TRUE(dialog.isVisible());
    std::thread([item = std::exchange(status, std::nullopt)]() mutable { item.reset(); }).join();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !dialog.isVisible(); }));
    // What is left of an earlier dispatch doesn't touch the next one.
    auto first = BeginProgressDialog("One");
    SendMessage(first->window, WindowMessage::With<std::string>(WM_DISPATCH_FINISHED, "", 1));
    const auto second = BeginProgressDialog("Two");
    first.reset();
    QTest::qWait(50);
    EXPECT_TRUE(dialog.isVisible());
    SendMessage(second->window, WindowMessage::With<std::string>(WM_DISPATCH_FINISHED, "", 1));
}

}  // namespace
