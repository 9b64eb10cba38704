/*
 * Prints an HTML summary as images, one for each page of a printer context. The document is laid
 * out for the size and resolution that the printer's page reports; its strip for the page is
 * painted into a QImage, copied into a 32-bit device bitmap and transferred from there. A failure
 * on any page returns at once, before EndDoc.
 */
#include "workorders/summary_printing.h"

#include <QAbstractTextDocumentLayout>
#include <QImage>
#include <QPainter>
#include <QTextDocument>
#include <cstring>

#include "platform/print/printer_context.h"

namespace {

constexpr double kMetresPerInch = 0.0254;

// The image must have four bytes per pixel, as Format_RGB32 has. Rows are copied one by one, so
// the two sides may space their rows differently.
Status DrawOn(DeviceContext& page, const QImage& image) {
    auto copy = CreateBitmapContext({.width = image.width(), .height = image.height(), .bitsPerPixel = 32});
    if (!copy) return copy.Failure();
    DeviceBitmap& bitmap = *copy.Value().GetCurrentBitmap();
    for (int y = 0; y < image.height(); ++y)
        std::memcpy(bitmap.Row(y), image.constScanLine(y), static_cast<size_t>(image.width()) * 4);
    page.BitBlt(0, 0, image.width(), image.height(), &copy.Value(), 0, 0, kSrcCopy);
    return {};
}

}  // namespace

void FillSummaryDocument(QTextDocument& document, const std::string& text, bool html) {
    QFont font(html ? "Arial" : "monospace");
    font.setPointSize(12);
    document.setDefaultFont(font);
    const QString content = QString::fromStdString(text);
    html ? document.setHtml(content) : document.setPlainText(content);
}

Status PrintSummaryPages(const std::string& html, const std::string& title, const std::string& printer) {
    Spooler& spooler = SystemSpooler();
    const std::string name = printer.empty() ? spooler.Refresh()->defaultPrinter : printer;
    if (name.empty()) return Error{"There is no printer."};
    auto started = PrinterContext::StartDoc(spooler, name, title, {});
    if (!started) return started.Failure();
    PrinterContext& job = *started.Value();

    QTextDocument document;
    FillSummaryDocument(document, html, true);
    // The real count is known only after the layout on the first page, so 1 just lets the loop
    // begin. With three pages count becomes 3 in the first pass and number runs from 0 to 2.
    for (int number = 0, count = 1; number < count; ++number) {
        const auto page = job.StartPage();
        if (!page) return page.Failure();
        const BitmapPtr& paper = page.Value()->GetCurrentBitmap();
        QImage image(paper->Width(), paper->Height(), QImage::Format_RGB32);
        // QImage is null when its memory can't be had or the size is invalid.
        if (image.isNull()) return Error{name + ": the page is too large"};
        const DeviceCaps& caps = page.Value()->GetDeviceCaps();
        // Converts dots per inch to dots per metre: 600 becomes 23622. The font's point size then
        // comes out at its true size on paper.
        image.setDotsPerMeterX(qRound(caps.logPixelsX / kMetresPerInch));
        image.setDotsPerMeterY(qRound(caps.logPixelsY / kMetresPerInch));
        image.fill(Qt::white);
        // Each pass has to set its own image, since that of the pass before is gone. The layout
        // measures by this device, so it is set before the pages are counted.
        document.documentLayout()->setPaintDevice(&image);
        document.setPageSize(image.size());
        count = document.pageCount();
        QPainter painter(&image);
        // Moves the page's strip to the top: with a height of 6600, page number 2 starts at 13200
        // and is drawn at 0.
        painter.translate(0, -number * image.height());
        document.drawContents(&painter, QRectF(0, number * image.height(), image.width(), image.height()));
        // The painter must be finished before the pixels are copied.
        painter.end();
        const Status drawn = DrawOn(*page.Value(), image);
        if (!drawn) return drawn;
        const Status ended = job.EndPage();
        if (!ended) return ended;
    }
    const auto sent = job.EndDoc();
    return sent ? Status() : Status(sent.Failure());
}
