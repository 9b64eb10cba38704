/*
 * Drives the controls with simulated mouse and key events and compares what they show, store and
 * signal with what an operator would expect. The status bar tests create a TestFrame, which
 * MainFrame() then returns and on whose bar the progress bars appear. The picture and icon tests
 * render into images and examine the pixels. Several tests build on the state left by their
 * earlier steps, so the order of clicks and the running signal counts belong together.
 */
#include <gtest/gtest.h>

#include <QAbstractItemView>
#include <QCalendarWidget>
#include <QLineEdit>
#include <QProgressBar>
#include <QSignalSpy>
#include <QSpinBox>

#include "windows/controls/combo_box.h"
#include "windows/controls/entry_dialogs.h"
#include "windows/controls/house_style.h"
#include "windows/controls/progress_bar.h"
#include "windows/controls/small_controls.h"
#include "windows/controls/status_bar.h"
#include "windows/controls/tests/dialog_driver.h"
#include "windows/controls/tests/test_frame.h"

TEST(StatusBarProgress, StandsBesideItsMessageAndGivesThePaneBack) {
    EXPECT_EQ(MainFrame(), nullptr);
    // With no main window there is no pane to use, and the calls must simply have no effect.
    CProgressBar nowhere("Zipping Files.");
    nowhere.StepIt();
    EXPECT_FALSE(nowhere.SetRange(0, 5));

    TestFrame frame;
    ASSERT_EQ(MainFrame(), &frame);
    frame.bar->SetPaneTextSafe(2, "812x570");
    {
        // With no message and 100 percent the bar fills pane 2 completely. The block ends its life
        // here, so that the pane's former text can be checked afterwards.
        CProgressBar other("", 100, 10, true, 2);
        EXPECT_EQ(frame.bar->findChild<QProgressBar*>()->width(), frame.bar->PaneRect(2).width());
    }
    EXPECT_EQ(frame.bar->PaneText(2), "812x570");

    CProgressBar progress("Processing File.", 50, 4);
    auto* bar = frame.bar->findChild<QProgressBar*>();
    ASSERT_TRUE(bar);
    const QRect pane = frame.bar->PaneRect(0);
    const QFontMetrics metrics = frame.bar->fontMetrics();
    // The bar begins after the message and the width of four spaces.
    const int left = pane.left() + metrics.horizontalAdvance("Processing File.") + 4 * metrics.horizontalAdvance(' ');
    EXPECT_EQ(frame.bar->PaneText(0), "Processing File.");
    EXPECT_EQ(bar->x(), left);
    // The 50 asks for half of what is left of the pane: with its right edge at 200 and the bar
    // starting at 120, about 40. The tolerance of 2 covers rounding.
    EXPECT_NEAR(bar->width(), (pane.right() - left) / 2, 2);
    progress.StepIt();
    progress.StepIt();
    EXPECT_EQ(bar->value(), 2);
    // A position beyond the range of 4 stops at 4.
    progress.SetPos(99);
    EXPECT_EQ(bar->value(), 4);
    progress.Clear();
    EXPECT_EQ(frame.bar->PaneText(0), "Ready");
    EXPECT_TRUE(bar->isHidden());
}

TEST(StatusBarProgress, SurvivesTheEndOfTheWindow) {
    auto frame = std::make_unique<TestFrame>();
    CProgressBar progress("Rendering File.");
    // The progress object outlives the window and its bar, so the step after this must not touch
    // either.
    frame.reset();
    progress.StepIt();
}

TEST(StatusBar, ClicksNameTheirPane) {
    TestFrame frame;
    const QSignalSpy clicks(frame.bar, &CDVStatusBar::PaneClicked);
    // The click lands on the pane itself, not on the bar, so this also proves that the press is
    // passed up to the bar.
    QTest::mouseClick(frame.bar->childAt(frame.bar->PaneRect(3).center()), Qt::LeftButton);
    ASSERT_EQ(clicks.count(), 1);
    EXPECT_EQ(clicks[0][0].toInt(), 3);
    frame.bar->SetLayout(true);
    EXPECT_EQ(frame.bar->PaneCount(), 1);
    // Pane 3 went with the full layout; writing to it must be harmless.
    frame.bar->SetPaneTextSafe(3, "nowhere");
}

TEST(ComboBox, CheckBoxesInTheClosedBoxAndInTheList) {
    CComboBoxBold box;
    box.SetCheckBoxMode(true);
    box.addItems({"First", "Second"});
    box.SetItemChecked(1, true);
    box.SetItemIcon(1, HouseIcon("printer"));
    EXPECT_FALSE(box.IsItemChecked(0));
    EXPECT_TRUE(box.IsItemChecked(1));
    box.resize(200, 26);
    box.show();
    const QSignalSpy checked(&box, &CComboBoxBold::ItemChecked);
    // The first item added is the current one, so a click on the box at the left edge toggles item
    // 0 without opening the list.
    QTest::mouseClick(&box, Qt::LeftButton, {}, {10, 13});
    EXPECT_TRUE(box.IsItemChecked(0));
    EXPECT_FALSE(box.view()->isVisible());

    box.showPopup();
    const auto click = [&](int row, int x) {
        const int y = box.view()->visualRect(box.model()->index(row, 0)).center().y();
        QTest::mouseMove(box.view()->viewport(), {x, y});
        QTest::mouseClick(box.view()->viewport(), Qt::LeftButton, {}, {x, y});
    };
    QTest::qWait(QApplication::doubleClickInterval() + 50);  // the list ignores the click that opened it
    // In a row, x 8 lies on the check box and x 80, used below, on the text.
    click(1, 8);
    EXPECT_FALSE(box.IsItemChecked(1));
    EXPECT_TRUE(box.view()->isVisible());
    box.view()->setCurrentIndex(box.model()->index(1, 0));
    QTest::keyClick(box.view(), Qt::Key_Space);
    EXPECT_TRUE(box.IsItemChecked(1));
    // Three changes so far: the click in the closed box, the click in the list and the space key.
    // Choosing an item by its text must not add a fourth.
    EXPECT_EQ(checked.count(), 3);
    click(1, 80);
    EXPECT_EQ(box.currentIndex(), 1);
    EXPECT_EQ(checked.count(), 3);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !box.view()->isVisible(); }, 2000));
}

TEST(HouseIcons, EveryOneDrawsAtEachSize) {
    const QStringList names = HouseIconNames();
    EXPECT_GE(names.size(), 60);
    EXPECT_TRUE(HouseIcon("no such icon").isNull());
    for (const QString& name : names) {
        SCOPED_TRACE(name.toStdString());
        for (const int size : {16, 32, 64}) {
            const QImage image = HouseIcon(name).pixmap(QSize(size, size), 1.0).toImage();
            ASSERT_EQ(image.size(), QSize(size, size));
            int drawn = 0;
            for (int y = 0; y < size; ++y)
                for (int x = 0; x < size; ++x) drawn += qAlpha(image.pixel(x, y)) > 128;
            // More than a fortieth of the pixels must be clearly opaque: at least 7 of 256 at size
            // 16, and 103 of 4096 at size 64.
            EXPECT_GT(drawn, size * size / 40);
        }
    }
    // At a device pixel ratio of 2, a 16 by 16 icon needs 32 by 32 real pixels.
    EXPECT_EQ(HouseIcon("print").pixmap(QSize(16, 16), 2.0).size(), QSize(32, 32));
}

TEST(PasswordDialog, ClosesOnlyForTheRightPassword) {
    for (const bool enabled : {true, false}) {
        AnsweringOperator person;
        CPasswordDlg dialog([](const QString& text) { return text.compare("Plot", Qt::CaseInsensitive) == 0; }, "Queue",
                            enabled);
        BringUp(dialog);
        Type("wrong");
        Press(Qt::Key_Return);
        EXPECT_TRUE(dialog.isVisible());
        Type("pLOT");  // over what was wrong
        Press(Qt::Key_Return);
        EXPECT_EQ(dialog.isVisible(), !enabled);
        // The wrong entry gives one message. With enabled false the right password is refused as
        // well, which gives the second.
        EXPECT_EQ(person.asked, std::vector<std::string>(enabled ? 1 : 2, "Invalid Password"));
    }
}

TEST(EntryDialogs, GiveBackWhatWasEntered) {
    CCalendarDisplayCtrl calendar;
    EXPECT_FALSE(calendar.Date().isValid());
    calendar.SetDate({2026, 2, 28});
    // A day picked in the calendar counts only after accept(), so Date() must still give the old
    // one.
    calendar.findChild<QCalendarWidget*>()->setSelectedDate({2026, 3, 1});
    EXPECT_EQ(calendar.Date(), QDate(2026, 2, 28));
    calendar.accept();
    EXPECT_EQ(calendar.Date(), QDate(2026, 3, 1));

    CPanelDrawingsDlg panels;
    const auto boxes = panels.findChildren<QSpinBox*>();
    ASSERT_EQ(boxes.size(), 2);
    boxes[0]->selectAll();
    // The letter is rejected, which leaves 3. The test relies on the columns box being found
    // before the rows box.
    QTest::keyClicks(boxes[0], "3x");
    boxes[1]->selectAll();
    // Zero must not come through as a number of rows.
    QTest::keyClicks(boxes[1], "0");
    EXPECT_EQ(panels.Columns(), 3);
    EXPECT_GE(panels.Rows(), 1);
}

TEST(SmallControls, PictureModes) {
    CDVStaticImageCtrl image;
    image.resize(40, 20);
    image.picture = QPixmap(10, 10);
    image.picture.fill(Qt::red);
    struct Case { int mode; bool centred; QRect red; };
    for (const Case& c : {Case{0, true, {15, 5, 10, 10}}, Case{0, false, {0, 0, 10, 10}}, Case{1, true, {0, 5, 40, 10}},
                          Case{2, true, {15, 0, 10, 20}}, Case{4, true, {0, 0, 40, 20}}}) {
        SCOPED_TRACE(c.mode);
        image.stretch = c.mode;
        image.centred = c.centred;
        const QImage shown = image.grab().toImage();
        QRect red;
        for (int y = 0; y < 20; ++y)
            for (int x = 0; x < 40; ++x)
                if (shown.pixelColor(x, y) == QColor(Qt::red)) red |= QRect(x, y, 1, 1);
        // The union is the bounding box of the red pixels. In mode 2 the 10 by 10 picture keeps x
        // at (40 - 10) / 2 = 15 and fills the height, giving (15, 0, 10, 20).
        EXPECT_EQ(red, c.red);
    }
}
