/*
 * Checks which choices of a print dialog outlive one use and that a choice of pages takes effect
 * exactly once. The first test passes three callbacks in turn to one ChosenPrinter and looks at
 * what each finds. The second drives the real dialog through a table of cases, prints numbered
 * pages to a test printer or a file, and reads the numbers back from the resulting PDF with
 * PagesOf.
 */
#include "windows/frame/chosen_printer.h"

#include <gtest/gtest.h>

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QPageRanges>
#include <QPrintDialog>
#include <QRadioButton>
#include <QSpinBox>

#include "kits/pdf.h"
#include "platform/paths.h"
#include "windows/controls/tests/dialog_driver.h"
#include "windows/frame/tests/numbered_pages.h"
#include "windows/frame/tests/test_printers.h"
#include "windows/frame/view_printing.h"

namespace {

/// The numbers of the pages in a PDF file, in their order.
std::vector<int> PagesOf(const std::string& bytes) {
    const std::string file = MakeTempFolder(PrivateTempFolder(), "print").Value() + "printed.pdf";
    EXPECT_TRUE(SaveWholeFile(file, bytes));
    const auto document = PdfDocument::Open(file);
    std::vector<int> numbers;
    for (int i = 0; document && i < document.Value()->PageCount(); ++i) {
        // At 72 dots per inch one pixel is one point, so the positions below can be given in
        // points.
        const QImage page = document.Value()->Render(i, 72, 0, 0, 400, 400).Value();
        // Each number has its own spot, 72 pixels apart: 1 is looked for at x = 122 and 4 at x =
        // 338, both at y = 108, inside the 400 pixels rendered. A dark pixel there identifies the
        // page.
        for (int number = 1; number <= 4; ++number)
            if (qGray(page.pixel(number * 72 + 50, 72 + 36)) < 128) numbers.push_back(number);
    }
    return numbers;
}

}  // namespace

TEST(ChosenPrinter, PrinterAndPaperStayAndNothingElse) {
    TestPrinters();
    ChosenPrinter chosen;
    QPageLayout paper;
    chosen.Use([&](QPrinter& printer) {
        EXPECT_EQ(printer.printerName(), "raw") << "the usual one";
        printer.setPrinterName("plotter");
        printer.setPageSize(QPageSize(QPageSize::A1));
        printer.setPageOrientation(QPageLayout::Landscape);
        paper = printer.pageLayout();
        printer.setCopyCount(2);
        printer.setPrintRange(QPrinter::PageRange);
        printer.setFromTo(2, 3);
        printer.setPageOrder(QPrinter::LastPageFirst);
    });
    // Printer and paper come back as set above, while copies, range and order are at their
    // defaults again.
    chosen.Use([&](QPrinter& printer) {
        EXPECT_EQ(printer.printerName(), "plotter");
        EXPECT_EQ(printer.pageLayout(), paper);
        EXPECT_EQ(printer.copyCount(), 1);
        EXPECT_EQ(printer.printRange(), QPrinter::AllPages);
        EXPECT_TRUE(printer.pageRanges().isEmpty());
        EXPECT_EQ(printer.pageOrder(), QPrinter::FirstPageFirst);
        printer.setOutputFormat(QPrinter::PdfFormat);
        printer.setOutputFileName("/tmp/the-one-before.pdf");
    });
    // Printing to a file is remembered, but not the file name, so the earlier file can't be
    // overwritten by accident.
    chosen.Use([&](QPrinter& printer) {
        EXPECT_EQ(printer.outputFormat(), QPrinter::PdfFormat);
        EXPECT_EQ(printer.outputFileName(), "");
    });
}

TEST(ChosenPrinter, ThePagesAreChosenOnce) {
    const CupsServer& server = TestPrinters();
    NumberedPages view(4);
    QWidget owner;
    struct Case {
        const char *radio, *pages;  // a list, or "from to"
        int set;                    // 1: odd, 2: even
        bool reverse;
        std::vector<int> printed;
        std::string file = {};
    };
    const std::string file = MakeTempFolder(PrivateTempFolder(), "print").Value() + "chosen.pdf";
    // In the third case 2-3,4 names pages 2, 3 and 4, of which odd leaves 3. Odd pages of all four
    // in reverse give 3, 1. If a choice were applied again to its own result, "2,4" would leave
    // only 4, the second of the two pages.
    for (const Case& c : {Case{"pagesRadioButton", "2", 0, false, {2}},
                          {"pagesRadioButton", "2,4", 0, false, {2, 4}},
                          {"pagesRadioButton", "2-3,4", 1, false, {3}},
                          {"pagesRadioButton", "2,4", 0, false, {2, 4}, file},
                          {"printRange", "2 4", 2, false, {2, 4}},
                          {"printAll", "", 1, true, {3, 1}},
                          {"printAll", "", 0, false, {1, 2, 3, 4}}}) {
        SCOPED_TRACE(std::string(c.radio) + " " + c.pages);
        QPrinter printer(QPrinter::HighResolution);
        printer.setPrinterName("plotter");
        printer.setResolution(72);
        WhenShown<QPrintDialog>([&](QPrintDialog& dialog) {
            dialog.findChild<QRadioButton*>(c.radio)->click();
            const QStringList ends = QString(c.pages).split(' ');
            // "2 4" splits into two ends for the spin boxes; "2,4" has no space and goes into the
            // text field whole.
            if (ends.size() == 2) {
                dialog.findChild<QSpinBox*>("from")->setValue(ends[0].toInt());
                dialog.findChild<QSpinBox*>("to")->setValue(ends[1].toInt());
            } else {
                dialog.findChild<QLineEdit*>("pagesLineEdit")->setText(c.pages);
            }
            dialog.findChild<QComboBox*>("pageSetCombo")->setCurrentIndex(c.set);
            dialog.findChild<QCheckBox*>("reverse")->setChecked(c.reverse);
            if (!c.file.empty()) {
                auto* const printers = dialog.findChild<QComboBox*>("printers");
                // The last entry is the one that prints to a file.
                printers->setCurrentIndex(printers->count() - 1);
                dialog.findChild<QLineEdit*>("filename")->setText(QString::fromStdString(c.file));
            }
            dialog.accept();
            // accept can leave the dialog open when it objects to the input; closing it lets the
            // case fail instead of hang.
            if (dialog.isVisible()) dialog.reject();
        });
        PrintWithDialog(view, printer, &owner);
        EXPECT_EQ(PagesOf(c.file.empty() ? server.Take("plotter") : ReadWholeFile(c.file).Value()), c.printed);
    }
}
