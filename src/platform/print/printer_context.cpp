/*
 * Turns pages drawn on bitmaps into a PDF that goes to the print server while it is being written.
 * StartDoc settles paper, source and resolution against the printer's queue and opens the job;
 * then each page takes a StartPage and an EndPage, and EndDoc finishes the PDF before the job. The
 * bitmap covers the printable part alone, and EndPage places it on the paper, turned for
 * landscape. When a write fails, Qt just gets -1 from the device, which keeps the reason in its
 * status for EndPage and EndDoc to return.
 */
#include "platform/print/printer_context.h"

#include <QIODevice>
#include <QImage>
#include <QPageLayout>
#include <QPainter>
#include <QPdfWriter>
#include <algorithm>
#include <cmath>

#include "platform/text.h"

namespace {

constexpr int kUsualResolution = 300;
// At three bytes each this is about 450 MB for a page.
constexpr int64_t kMostColourPixels = 150'000'000;
constexpr double kTenthsPerInch = 254;
constexpr int kPoint = 4;  // tenths of a millimetre: printers count in whole points

/// What Qt writes goes on to the print server at once.
class DocumentDevice : public QIODevice {
public:
    explicit DocumentDevice(const Spooler& spooler) : document(spooler) {}
    bool isSequential() const override { return true; }
    SpoolDocument document;
    Status status;

protected:
    qint64 readData(char*, qint64) override { return -1; }
    qint64 writeData(const char* data, qint64 size) override {
        // After the first failure nothing more is sent, so its reason isn't overwritten by later
        // writes.
        if (status) status = document.Write({reinterpret_cast<const uint8_t*>(data), static_cast<size_t>(size)});
        return status ? size : -1;
    }
};

std::vector<PrintOption> Options(const PrinterQueue& printer, const PrinterPaper& paper, const PrinterSetup& setup) {
    // IPP counts in hundredths of a millimetre: A4 with 2100 x 2970 tenths becomes 21000 x 29700.
    // For landscape too this is the upright paper, as EndPage turns the drawing.
    std::string media = Format("media-size={x-dimension=%d y-dimension=%d}", paper.width * 10, paper.length * 10);
    if (!paper.keyword.empty())  // papers may differ in them alone
        media += Format(" media-left-margin=%d media-top-margin=%d media-right-margin=%d media-bottom-margin=%d",
                        paper.left * 10, paper.top * 10, paper.right * 10, paper.bottom * 10);
    if (const PrinterSource* source = printer.FindSource(setup.source)) media += " media-source=" + source->keyword;
    std::vector<PrintOption> options{{"media-col", "{" + media + "}"},
                                     {"print-scaling", "none"},
                                     {"print-color-mode", setup.colour ? "color" : "monochrome"},
                                     {"copies", std::to_string(std::max(setup.copies, 1))}};
    if (setup.copies > 1)
        options.push_back({"multiple-document-handling", setup.collate ? "separate-documents-collated-copies"
                                                                       : "separate-documents-uncollated-copies"});
    if (setup.duplex) options.push_back({"sides", "two-sided-short-edge"});
    return options;
}

class PdfPrinterContext : public PrinterContext {
public:
    PdfPrinterContext(const Spooler& spooler, PrinterPaper paper, bool landscape, bool colour, int resolution)
        : m_device(spooler), m_writer(&m_device), m_paper(std::move(paper)), m_landscape(landscape), m_colour(colour) {
        // Landscape is the paper turned by a quarter, and the margins go round with it: 30, 40, 30
        // and 120 (left, top, right, bottom) become 120, 30, 40 and 30.
        m_sheet = landscape
                      ? Sheet{m_paper.length, m_paper.width, m_paper.bottom, m_paper.left, m_paper.top, m_paper.right}
                      : Sheet{m_paper.width, m_paper.length, m_paper.left, m_paper.top, m_paper.right, m_paper.bottom};
        // Counted in 64 bits and again after each halving. A0 in colour at 600 dpi would have
        // 19866 x 28087, about 558 million pixels; at 300 dpi it has 9933 x 14043, about 139
        // million, and stays there.
        const auto pixels = [&] { return int64_t{Dots(m_paper.width, resolution)} * Dots(m_paper.length, resolution); };
        while (colour && pixels() > kMostColourPixels) resolution /= 2;
        m_resolution = resolution;
    }

    Status Start(const std::string& printer, const std::string& title, const std::vector<PrintOption>& options) {
        SpoolDocument& document = m_device.document;
        if (Status done = document.Open(printer); !done) return done;
        if (Status done = document.Start(title, options); !done) return done;
        if (Status done = document.StartData("application/pdf"); !done) return done;
        // Opened after StartData, as the job must be ready for data before Qt writes any.
        m_device.open(QIODevice::WriteOnly | QIODevice::Unbuffered);
        m_writer.setTitle(QString::fromStdString(title));
        m_writer.setResolution(m_resolution);
        const QSizeF size(m_paper.width / 10.0, m_paper.length / 10.0);
        // The margins are in the offsets of the caps already, so the page has none of its own.
        // ExactMatch keeps Qt from taking a standard size that is merely close.
        m_writer.setPageLayout(
            {QPageSize(size, QPageSize::Millimeter, {}, QPageSize::ExactMatch), QPageLayout::Portrait, {}});
        return {};
    }

    Result<DeviceContext*> StartPage() override {
        const DeviceCaps caps{.horzRes = Dots(m_sheet.width - m_sheet.left - m_sheet.right, m_resolution),
                              .vertRes = Dots(m_sheet.length - m_sheet.top - m_sheet.bottom, m_resolution),
                              .physicalWidth = Dots(m_sheet.width, m_resolution),
                              .physicalHeight = Dots(m_sheet.length, m_resolution),
                              .physicalOffsetX = Dots(m_sheet.left, m_resolution),
                              .physicalOffsetY = Dots(m_sheet.top, m_resolution),
                              .logPixelsX = m_resolution, .logPixelsY = m_resolution};
        auto context = CreateBitmapContext({caps.horzRes, -caps.vertRes, m_colour ? 24 : 1});
        if (!context) return context.Failure();
        m_page = std::move(context.Value());
        m_page.SetDeviceCaps(caps);
        // Points to the member that EndPage clears and the next StartPage replaces: not to be kept
        // beyond the page.
        return &m_page;
    }

    Status EndPage() override {
        const BitmapPtr bitmap = m_page.GetCurrentBitmap();
        if (!bitmap) return Error{"No page was started."};
        const bool first = !m_painter.isActive();
        // The painter begins with a page already open, so newPage is for the later ones.
        if (first ? !m_painter.begin(&m_writer) : !m_writer.newPage()) return Failed();
        if (first) m_painter.setRenderHint(QPainter::LosslessImageRendering);
        // Wraps the bits without a copy: they must last until the image is drawn, and m_page is
        // cleared only after that.
        QImage image(bitmap->Bits(), bitmap->Width(), bitmap->Height(), static_cast<qsizetype>(bitmap->Stride()),
                     m_colour ? QImage::Format_BGR888 : QImage::Format_Mono);
        if (!m_colour) {  // only with black as 0 it is written with one bit per pixel
            // Bits and table change together: a 1 turns into 0 and prints black, a 0 turns into 1
            // and prints white.
            image.invertPixels();
            image.setColorTable({qRgb(0, 0, 0), qRgb(255, 255, 255)});
        }
        const DeviceCaps& caps = m_page.GetDeviceCaps();
        m_painter.resetTransform();
        if (m_landscape) {  // the top of the drawing lies at the left edge of the paper
            // A point (x, y) of the drawing lands at (y, physicalWidth - x). For A4 at 300 dpi the
            // top left corner comes to (0, 3508), the bottom left of the paper.
            m_painter.translate(0, caps.physicalWidth);
            m_painter.rotate(-90);
        }
        m_painter.drawImage(caps.physicalOffsetX, caps.physicalOffsetY, image);
        m_page = DeviceContext();
        return m_device.status;
    }

    Result<int> EndDoc() override {
        if (!m_painter.isActive()) return Error{"There is nothing to print."};
        // Ending the painter still writes the rest of the PDF, so it comes before the document's
        // End, and the status is looked at once more.
        if (!m_painter.end() || !m_device.status) return Failed().Failure();
        if (const Status ended = m_device.document.End(); !ended) return ended.Failure();
        return m_device.document.JobId();
    }

private:
    static int Dots(int tenths, int resolution) {
        return static_cast<int>(std::lround(tenths * resolution / kTenthsPerInch));
    }
    Status Failed() const { return m_device.status ? Error{"The page could not be written."} : m_device.status; }

    // The order counts: the writer is built on the device, and the painter is destroyed before
    // both.
    DocumentDevice m_device;
    QPdfWriter m_writer;
    QPainter m_painter;
    PrinterPaper m_paper;
    struct Sheet {
        int width, length, left, top, right, bottom;
    } m_sheet{};  // as it is drawn on
    bool m_landscape, m_colour;
    int m_resolution;
    DeviceContext m_page;
};

}  // namespace

Result<std::unique_ptr<PrinterContext>> PrinterContext::StartDoc(Spooler& spooler, const std::string& printer,
                                                                 const std::string& title, const PrinterSetup& setup) {
    const PrinterQueue* queue = nullptr;
    PicturePtr picture = spooler.Printers();
    // A printer that the known picture lacks is looked for once more after a refresh. The queue
    // points into the picture, which is therefore held to the end.
    if (!(queue = picture->Find(printer))) queue = (picture = spooler.Refresh())->Find(printer);
    if (!queue) return Error{picture->failure.empty() ? "There is no printer \"" + printer + "\"." : picture->failure};

    if (queue->papers.empty()) return Error{"The print queue \"" + printer + "\" has no driver that knows its papers."};

    PrinterPaper paper;
    const PrinterPaper* const found = queue->FindPaper(setup.paper);
    // Without a paper or an own size, the largest sheet picks the paper. Otherwise the found one
    // counts, and only an own size can do without it.
    if (setup.paper.empty() && setup.customWidth <= 0 && setup.sheetWidth > 0)
        paper = queue->PaperFor(setup.sheetWidth, setup.sheetLength);
    else if (found) paper = *found;
    else if (setup.customWidth <= 0)
        return Error{"The printer \"" + printer + "\" has no paper \"" + setup.paper + "\"."};
    // An own size within 4 tenths of the paper on both sides is that paper: 2103 x 2968 stays A4
    // with its keyword. With a width of 2110 it becomes an own size, which keeps the margins of
    // the found paper.
    if (setup.customWidth > 0 && setup.customLength > 0 &&
        (std::abs(setup.customWidth - paper.width) > kPoint || std::abs(setup.customLength - paper.length) > kPoint)) {
        paper.keyword.clear();
        paper.width = setup.customWidth;
        paper.length = setup.customLength;
        if (queue->mostWidth > 0 &&
            (paper.width > queue->mostWidth + kPoint || paper.length > queue->mostLength + kPoint))
            return Error{Format("A sheet of %d x %d mm is too large for the printer \"%s\".", paper.width / 10,
                                paper.length / 10, printer.c_str())};
    }
    if (paper.width <= paper.left + paper.right || paper.length <= paper.top + paper.bottom)
        return Error{"The paper has no printable part."};
    // Options leaves an unknown source out without a word, so it is refused here.
    if (!setup.source.empty() && !queue->FindSource(setup.source))
        return Error{"The printer \"" + printer + "\" has no paper source \"" + setup.source + "\"."};

    int resolution = setup.resolution > 0 ? setup.resolution : queue->defaultResolution;
    if (resolution <= 0) resolution = kUsualResolution;
    auto context = std::make_unique<PdfPrinterContext>(spooler, paper, setup.landscape, setup.colour, resolution);
    if (const Status started = context->Start(queue->name, title, Options(*queue, paper, setup)); !started)
        return started.Failure();
    return std::unique_ptr<PrinterContext>(std::move(context));
}
