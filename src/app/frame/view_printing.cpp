#include "app/frame/view_printing.h"

#include <QPageSetupDialog>
#include <QPainter>
#include <QPrintDialog>
#include <QPrintPreviewDialog>
#include <QPrinter>
#include <algorithm>

#include "app/core/operator.h"
#include "platform/gdi/device_context.h"

namespace {

/// Above this a page is drawn with one bit per pixel.
constexpr int64_t kMostColourPixels = 150'000'000;

Status PrintPage(IDocumentView& view, int page, QPrinter& printer, QPainter& painter) {
    const QRect sheet = printer.pageLayout().fullRectPixels(printer.resolution());
    const QRect paint = printer.pageLayout().paintRectPixels(printer.resolution());
    const bool colour = printer.colorMode() == QPrinter::Color &&
                        int64_t{paint.width()} * paint.height() <= kMostColourPixels;
    DeviceBitmap::Layout layout{paint.width(), -paint.height(), colour ? 24 : 1};
    const Result<BitmapPtr> bitmap = DeviceBitmap::Create(layout);
    if (!bitmap) return bitmap.Failure();
    DeviceBitmap& bits = *bitmap.Value();
    bits.Fill(Rgb(255, 255, 255));
    DeviceContext context;
    context.SelectBitmap(bitmap.Value());
    context.SetDeviceCaps({paint.width(), paint.height(), sheet.width(), sheet.height(), paint.left() - sheet.left(),
                           paint.top() - sheet.top(), printer.resolution(), printer.resolution()});
    if (const Status drawn = view.OnPrint(context, page); !drawn) return drawn;
    QImage image(bits.Bits(), bits.Width(), bits.Height(), static_cast<qsizetype>(bits.Stride()),
                 colour ? QImage::Format_BGR888 : QImage::Format_Mono);
    if (!colour)
        for (const PaletteEntry& entry : bits.Palette())
            image.setColorTable(image.colorTable() << qRgb(entry.red, entry.green, entry.blue));
    painter.drawImage(QPoint(0, 0), image);
    return {};
}

void Tell(const Status& printed) {
    if (!printed) AskOperator(kBoxOk | kBoxError, printed.Failure().text);
}

}  // namespace

Status PrintView(IDocumentView& view, QPrinter& printer) {
    const int last = view.GetPrintPageCount();
    int from = 1, to = last;
    if (printer.printRange() == QPrinter::PageRange && printer.toPage() > 0) {
        from = std::max(printer.fromPage(), 1);
        to = std::min(printer.toPage(), last);
    }
    if (from > to) return Error{"There are no such pages."};
    QPainter painter;
    if (!painter.begin(&printer)) return Error{"The printer could not be opened."};
    for (int page = from; page <= to; ++page) {
        if (page > from && !printer.newPage()) return Error{"Page " + std::to_string(page) + " could not be started."};
        if (const Status printed = PrintPage(view, page, printer, painter); !printed)
            return Error{"Page " + std::to_string(page) + ": " + printed.Failure().text};
    }
    return painter.end() ? Status() : Status(Error{"The printer did not take the pages."});
}

void PrintWithDialog(IDocumentView& view, QPrinter& printer, QWidget* owner) {
    QPrintDialog dialog(&printer, owner);
    dialog.setMinMax(1, view.GetPrintPageCount());
    dialog.setOption(QAbstractPrintDialog::PrintPageRange);
    if (dialog.exec() == QDialog::Accepted) Tell(PrintView(view, printer));
}

void ShowPrintPreview(IDocumentView& view, QPrinter& printer, QWidget* owner) {
    QPrintPreviewDialog dialog(&printer, owner);
    dialog.resize(owner->size() * 0.9);
    QObject::connect(&dialog, &QPrintPreviewDialog::paintRequested, [&view](QPrinter* target) { Tell(PrintView(view, *target)); });
    dialog.exec();
}

void ShowPrintSetup(QPrinter& printer, QWidget* owner) { QPageSetupDialog(&printer, owner).exec(); }
