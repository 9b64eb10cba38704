#include "windows/frame/view_printing.h"

#include <gtest/gtest.h>

#include <QPrintPreviewDialog>
#include <QPrinter>
#include <chrono>
#include <thread>

#include "kits/pdf.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "windows/controls/busy_work.h"
#include "windows/controls/operator_windows.h"
#include "windows/controls/tests/dialog_driver.h"
#include "windows/frame/tests/numbered_pages.h"

namespace {

QAction* ButtonOf(const QWidget& dialog, const QString& text) {
    for (QAction* action : dialog.findChildren<QAction*>())
        if (action->text().remove('&') == text) return action;
    return nullptr;
}

}  // namespace

TEST(ViewPrinting, ThePreviewTellsOfAPageWhenNothingElseGoesOn) {
    AnsweringOperator person;
    QWidget owner;
    owner.resize(900, 700);
    owner.show();
    NumberedPages pages(3);
    pages.damaged = 1;
    QPrinter printer;
    bool wasTurned = false;
    WhenShown<QPrintPreviewDialog>([&](QPrintPreviewDialog& dialog) {
        for (const char* way : {"Landscape", "Portrait"}) {
            const size_t told = person.asked.size();
            QAction* const button = ButtonOf(dialog, way);
            ASSERT_TRUE(button) << way;
            button->trigger();
            EXPECT_EQ(person.asked.size(), told) << "the pages are being replaced";
            dialog.repaint();
            EXPECT_TRUE(QTest::qWaitFor([&] { return person.asked.size() > told; }));
        }
        wasTurned = true;
        dialog.reject();
    });
    ShowPrintPreview(pages, printer, &owner);
    EXPECT_TRUE(wasTurned);
    pages.isReady = false;
    const size_t told = person.asked.size();
    ShowPrintPreview(pages, printer, &owner);
    EXPECT_EQ(person.asked.size(), told) << "drawn though the operator didn't want it";
    EXPECT_EQ(person.asked.front(), "Page 1: A-101.plt is damaged.");
}

TEST(ViewPrinting, FittedPagesLeaveThePreviewAnsweringAtEverySize) {
    NumberedPages pages(3);
    QWidget owner;
    owner.resize(1196, 878);
    owner.show();
    QPrinter printer(QPrinter::HighResolution);
    printer.setResolution(300);
    printer.setPageSize(QPageSize(QPageSize::Prc16K));
    printer.setPageOrientation(QPageLayout::Landscape);
    bool wasShown = false;
    WhenShown<QPrintPreviewDialog>([&](QPrintPreviewDialog& dialog) {
        ButtonOf(dialog, "Show facing pages")->trigger();
        ButtonOf(dialog, "Fit page")->trigger();
        for (int h = 770; h < 800; ++h) {
            dialog.resize(1060, h);
            QTest::qWait(0);
        }
        wasShown = true;
        dialog.reject();
    });
    ShowPrintPreview(pages, printer, &owner);
    EXPECT_TRUE(wasShown);
}

TEST(ViewPrinting, AViewThatIsClosedStaysUntilItsPagesAreDrawn) {
    DesktopOperatorWindows windows(false);  // their progress lets the other windows live
    InstallOperatorWindows(&windows);
    struct SlowPages : NumberedPages {
        using NumberedPages::NumberedPages;
        QWidget* Widget() override { return &window; }
        Status OnPrint(DeviceContext& context, int page) override {
            wasClosed = wasClosed || !window.isVisible();
            if (page == 1)
                BusyWork(window).Run([this] {
                    QMetaObject::invokeMethod(&window, &QWidget::close, Qt::QueuedConnection);
                    std::this_thread::sleep_for(std::chrono::milliseconds(600));
                });
            return NumberedPages::OnPrint(context, page);
        }
        QWidget window;
        bool wasClosed = false;
    };
    SlowPages pages(3);
    pages.window.show();
    QWidget owner;
    owner.show();
    QPrinter printer;
    WhenShown<QPrintPreviewDialog>([](QPrintPreviewDialog& dialog) { dialog.reject(); });
    ShowPrintPreview(pages, printer, &owner);
    InstallOperatorWindows(nullptr);
    EXPECT_FALSE(pages.wasClosed);
    EXPECT_FALSE(pages.window.isVisible());
}

TEST(ViewPrinting, PagesOfTheRangeInTrueSize) {
    for (const auto mode : {QPrinter::Color, QPrinter::GrayScale}) {
        SCOPED_TRACE(mode);
        const std::string file = MakeTempFolder(PrivateTempFolder(), "print").Value() + "pages.pdf";
        NumberedPages pages(3);
        {
            QPrinter printer(QPrinter::HighResolution);
            printer.setOutputFileName(QString::fromStdString(file));
            printer.setColorMode(mode);
            printer.setResolution(300);
            printer.setPageMargins(QMarginsF());
            printer.setPrintRange(QPrinter::PageRange);
            printer.setFromTo(2, 9);
            printer.setCopyCount(2);
            printer.setCollateCopies(false);
            ASSERT_TRUE(PrintView(pages, printer));
        }
        const std::string written = ReadWholeFile(file).Value();
        EXPECT_NE(written.find("/BitsPerComponent 1\n"), written.npos) << "a black drawing needs no colours";
        const auto document = PdfDocument::Open(file);
        ASSERT_TRUE(document);
        ASSERT_EQ(document.Value()->PageCount(), 4);
        const QImage page = document.Value()->Render(1, 72, 0, 0, 400, 400).Value();
        for (int x : {130, 150, 210, 230})  // page 2 is black from 144 to 216
            EXPECT_EQ(qGray(page.pixel(x, 100)) < 128, x > 144 && x < 216) << x;
        EXPECT_GT(qGray(page.pixel(180, 60)), 128);
    }
    NumberedPages damaged(3);
    damaged.damaged = 3;
    QPrinter printer;
    printer.setOutputFileName(
        QString::fromStdString(MakeTempFolder(PrivateTempFolder(), "print").Value() + "pages.pdf"));
    const Status printed = PrintView(damaged, printer);
    ASSERT_FALSE(printed);
    EXPECT_EQ(printed.Failure().text, "Page 3: A-101.plt is damaged.");
}
