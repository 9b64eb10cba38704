#include "windows/frame/chosen_printer.h"

#include <QPrinterInfo>

namespace {
constexpr int kPrintResolution = 600;
}

void ChosenPrinter::Use(const std::function<void(QPrinter&)>& print) {
    // A printer that is gone gives way to the usual one.
    QPrinter printer(QPrinterInfo::printerInfo(m_name), QPrinter::HighResolution);
    printer.setOutputFormat(m_format);
    printer.setResolution(kPrintResolution);
    if (m_paper.isValid() && printer.printerName() == m_name) {
        printer.setPageLayout(m_paper);
    } else if (const QPageSize usual = QPrinterInfo(printer).defaultPageSize(); usual.isValid()) {
        printer.setPageSize(usual);  // the toolkit begins with A4, whatever the printer's own paper is
    }
    print(printer);
    m_name = printer.printerName();
    m_format = printer.outputFormat();
    m_paper = printer.pageLayout();
}
