/*
 * Checks that the paper of a printer survives the page setup and print dialogs until the operator
 * chooses another. The keeper is made once for the printer and stays alive through all dialogs.
 * What to do in a dialog is arranged before its exec, because exec returns only after the dialog
 * has closed.
 */
#include "windows/frame/paper_keeper.h"

#include <gtest/gtest.h>

#include <QComboBox>
#include <QDoubleSpinBox>
#include <QPageSetupDialog>
#include <QPrintDialog>
#include <QPrinter>
#include <QPushButton>

#include "windows/controls/tests/dialog_driver.h"
#include "windows/frame/tests/test_printers.h"

namespace {

QString PaperOf(const QPrinter& printer) { return printer.pageLayout().pageSize().key(); }

void Choose(QDialog& dialog, const QString& paper) {
    auto* const papers = dialog.findChild<QComboBox*>("pageSizeCombo");
    ASSERT_TRUE(papers);
    papers->setCurrentIndex(papers->findText(paper));
}

}  // namespace

TEST(PaperKeeper, ThePaperStaysUntilAnotherIsChosen) {
    TestPrinters();
    QPrinter printer(QPrinter::HighResolution);
    printer.setPrinterName("plotter");
    ASSERT_EQ(PaperOf(printer), "A4") << "the dialogs would begin with A1";
    const PaperKeeper keeper(printer);

    const auto setUp = [&](const QString& paper) {
        WhenShown<QPageSetupDialog>([=](QPageSetupDialog& dialog) {
            // An empty name accepts the dialog as it came up, which must not change the paper.
            if (!paper.isEmpty()) Choose(dialog, paper);
            dialog.accept();
        });
        QPageSetupDialog(&printer).exec();
    };
    setUp("");
    EXPECT_EQ(PaperOf(printer), "A4");
    setUp("A1 full bleed");
    EXPECT_EQ(PaperOf(printer), "A1Bleed");
    EXPECT_EQ(printer.pageLayout().margins().left(), 0);

    QPrintDialog dialog(&printer);
    WhenShown<QPrintDialog>([](QPrintDialog& shown) { shown.accept(); });
    dialog.exec();
    EXPECT_EQ(PaperOf(printer), "A1Bleed") << "the properties were not opened";

    WhenShown<QPrintDialog>([](QPrintDialog& shown) {
        for (auto* button : shown.findChildren<QPushButton*>()) {
            if (!button->text().contains("roperties")) continue;
            // The click does not return while the properties are open, so the work on them is
            // queued beforehand and runs inside their own loop.
            QTimer::singleShot(0, &shown, [] {
                auto* const properties = qobject_cast<QDialog*>(QApplication::activeModalWidget());
                ASSERT_TRUE(properties);
                EXPECT_EQ(properties->findChild<QComboBox*>("pageSizeCombo")->currentText(), "A1 full bleed");
                EXPECT_EQ(properties->findChild<QDoubleSpinBox*>("leftMargin")->value(), 0);
                Choose(*properties, "A4 sheet");
                properties->accept();
            });
            button->click();
        }
        shown.accept();
    });
    dialog.exec();
    EXPECT_EQ(PaperOf(printer), "A4");

    // Another printer or the PDF output is picked and the dialog then cancelled. Name, output
    // format and paper must all be as before.
    for (const char* other : {"older", "Print to File (PDF)"}) {
        WhenShown<QPrintDialog>([other](QPrintDialog& shown) {
            auto* const printers = shown.findChild<QComboBox*>("printers");
            ASSERT_TRUE(printers);
            printers->setCurrentIndex(printers->findText(other));
            EXPECT_EQ(printers->currentText(), other);
            shown.reject();
        });
        dialog.exec();
        EXPECT_EQ(printer.printerName(), "plotter") << other;
        EXPECT_EQ(printer.outputFormat(), QPrinter::NativeFormat) << other;
        EXPECT_EQ(PaperOf(printer), "A4") << other;
    }
}
