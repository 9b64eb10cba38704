#include "windows/frame/view_printing.h"

#include <QPageSetupDialog>
#include <QPaintEngine>
#include <QPainter>
#include <QPrintDialog>
#include <QPrintPreviewDialog>
#include <QPrinter>
#include <algorithm>
#include <functional>
#include <map>

#include "core/operator.h"
#include "jobs/late_progress.h"
#include "platform/gdi/device_context.h"

namespace {

constexpr int kPreviewResolution = 150;
/// Above this a page is drawn with one bit per pixel.
constexpr int64_t kMostColourPixels = 150'000'000;

/// Most drawings hold nothing but black and white: as one bit per pixel they reach the printer many times faster.
bool IsBlackAndWhite(const QImage& image) {
    for (int y = 0; y < image.height(); ++y) {
        const uchar* pixel = image.constScanLine(y);
        for (const uchar* end = pixel + image.width() * 3; pixel != end; pixel += 3)
            if (pixel[0] != pixel[1] || pixel[0] != pixel[2] || static_cast<uchar>(pixel[0] + 1) > 1) return false;
    }
    return true;
}

Result<QImage> DrawPage(IDocumentView& view, int page, const QPrinter& printer) {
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
    if (const Status drawn = view.OnPrint(context, page); !drawn) return drawn.Failure();
    QImage image(bits.Bits(), bits.Width(), bits.Height(), static_cast<qsizetype>(bits.Stride()),
                 colour ? QImage::Format_BGR888 : QImage::Format_Mono);
    QList<QRgb> colours;
    for (const PaletteEntry& entry : bits.Palette()) colours << qRgb(entry.red, entry.green, entry.blue);
    if (!colour) image.setColorTable(colours);
    if (colour && IsBlackAndWhite(image)) image = image.convertToFormat(QImage::Format_Mono, Qt::ThresholdDither);
    return image.copy();  // the bitmap goes
}

/// The pages of a preview, which asks for all of them again and again. Drawn anew for another paper.
class PreviewPages {
public:
    explicit PreviewPages(IDocumentView& view) : m_view(view) {}
    Result<QImage> Draw(int page, const QPrinter& printer) {
        const Look look{printer.pageLayout(), printer.resolution(), printer.colorMode()};
        if (look != m_look) m_pages.clear();
        m_look = look;
        if (const auto known = m_pages.find(page); known != m_pages.end()) return known->second;
        return m_pages.emplace(page, DrawPage(m_view, page, printer)).first->second;
    }

private:
    struct Look {
        QPageLayout layout;
        int resolution = 0;
        QPrinter::ColorMode colours = QPrinter::Color;
        bool operator==(const Look&) const = default;
    };
    IDocumentView& m_view;
    Look m_look;
    std::map<int, Result<QImage>> m_pages;
};

bool IsPreview(const QPrinter& printer) { return printer.paintEngine()->type() == QPaintEngine::Picture; }

using PageSource = std::function<Result<QImage>(int page, const QPrinter& printer)>;

void Tell(const Status& printed) {
    if (!printed && !IsCancelled(printed.Failure())) AskOperator(kBoxOk | kBoxError, printed.Failure().text);
}

Status PrintPages(int last, QPrinter& printer, const PageSource& draw) {
    int from = 1, to = last;
    if (printer.printRange() == QPrinter::PageRange && printer.toPage() > 0) {
        from = std::max(printer.fromPage(), 1);
        to = std::min(printer.toPage(), last);
    }
    if (from > to) return Error{"There are no such pages."};
    QPainter painter;
    if (!painter.begin(&printer)) return Error{"The printer could not be opened."};
    painter.setRenderHint(QPainter::LosslessImageRendering);
    if (IsPreview(printer)) painter.setRenderHint(QPainter::SmoothPixmapTransform);  // thin lines are seen at any zoom
    std::string failures;
    for (int page = from; page <= to; ++page) {
        if (page > from && !printer.newPage()) return Error{"Page " + std::to_string(page) + " could not be started."};
        const Result<QImage> image = draw(page, printer);
        if (image) {
            painter.drawImage(QPoint(0, 0), image.Value());
            continue;
        }
        if (IsCancelled(image.Failure())) {
            printer.abort();
            return image.Failure();
        }
        // It stays empty: the others keep their places.
        failures += (failures.empty() ? "" : "\n") + ("Page " + std::to_string(page) + ": ") + image.Failure().text;
    }
    if (!painter.end()) return Error{"The printer did not take the pages."};
    return failures.empty() ? Status() : Status(Error{failures});
}

}  // namespace

Status PrintView(IDocumentView& view, QPrinter& printer) {
    return PrintPages(view.GetPrintPageCount(), printer,
                      [&view](int page, const QPrinter& target) { return DrawPage(view, page, target); });
}

void PrintWithDialog(IDocumentView& view, QPrinter& printer, QWidget* owner) {
    QPrintDialog dialog(&printer, owner);
    dialog.setMinMax(1, view.GetPrintPageCount());
    dialog.setOption(QAbstractPrintDialog::PrintPageRange);
    if (dialog.exec() == QDialog::Accepted) Tell(PrintView(view, printer));
}

void ShowPrintPreview(IDocumentView& view, QPrinter& printer, QWidget* owner) {
    const int resolution = printer.resolution(),
              shown = std::min(resolution, kPreviewResolution);  // the screen shows no more
    const int count = view.GetPrintPageCount();
    PreviewPages pages(view);
    // Before its window is there: it wants all pages at once, and nobody could stop them then.
    printer.setResolution(shown);
    bool cancelled = false;
    for (int page = 1; page <= count && !cancelled; ++page) {
        const Result<QImage> image = pages.Draw(page, printer);
        cancelled = !image && IsCancelled(image.Failure());
    }
    printer.setResolution(resolution);
    if (cancelled) return;

    QPrintPreviewDialog dialog(&printer, owner);
    dialog.resize(owner->size() * 0.9);
    QObject::connect(&dialog, &QPrintPreviewDialog::paintRequested, [&](QPrinter* target) {
        // The dialog's own Print comes here too.
        const bool isPreview = IsPreview(*target);
        target->setResolution(isPreview ? shown : resolution);
        Tell(isPreview
                 ? PrintPages(count, *target, [&](int page, const QPrinter& paper) { return pages.Draw(page, paper); })
                 : PrintView(view, *target));
    });
    dialog.exec();
    printer.setResolution(resolution);
}

void ShowPrintSetup(QPrinter& printer, QWidget* owner) { QPageSetupDialog(&printer, owner).exec(); }
