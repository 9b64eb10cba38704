/*
 * Renders a summary as PDF bytes in memory and prints an HTML summary by sending such a PDF to a
 * printer's queue. For HTML the markup is first rewritten into tables, then laid out by a
 * QTextDocument. The page's size comes from the caller, which for printing means the queue's paper
 * converted to points.
 */
#include "workorders/summary_pages.h"

#include <QBuffer>
#include <QFont>
#include <QPageSize>
#include <QPdfWriter>
#include <QTextDocument>
#include <utility>

namespace {

// An inch has 72 points and 254 tenths of a millimetre, so a width of 2100 becomes about 595
// points.
constexpr double kPointsPerTenth = 72 / 254.0;  // of a millimetre
constexpr double kLetterWidth = 612, kLetterHeight = 792;

/// Browsers set the page's rows beside each other by its style; paper needs a table for it.
QString ForPaper(QString page) {
    // The changes run in this order over the whole page. The empty row must come before the
    // general heading, because it starts with the same span and would otherwise turn into a row
    // with a label cell. "<span class='heading'>Due\t</span><span
    // class='hdndata'>Monday</span><br>" ends as a row with the cells "Due" and "Monday". Each
    // text must match the page's markup exactly, or it stays as it was.
    const std::pair<const char*, const char*> changes[] = {
        {"<table><th>", "<table cellpadding='2'><tr><td></td>"},
        {"</th>", "</tr>"},
        {"</h2>", "</h2><hr><table width='100%' cellspacing='0' cellpadding='1'>"},
        {"<span class='heading'>\t</span><span class='hdndata'></span><br>", "<tr><td>&nbsp;</td></tr>"},
        {"<span class='heading'>", "<tr><td width='28%'><b>"},
        {"\t</span><span class='hdndata'>", "</b></td><td>"},
        {"<span class='itemdata'>\t\t", "<tr><td></td><td>"},
        {"</span><br>", "</td></tr>"},
        {"</body>", "</table></body>"}};
    // What precedes the first <h2> is dropped. The table opened behind </h2> is closed before
    // </body>, so the page needs both, once each.
    page.remove(0, page.indexOf("<h2>"));
    for (const auto& [written, printed] : changes) page.replace(written, printed);
    return page;
}

}  // namespace

std::string MakeSummaryPdf(const std::string& summary, bool html, const std::string& title, double width,
                           double height) {
    QBuffer bytes;
    bytes.open(QIODevice::WriteOnly);
    QPdfWriter writer(&bytes);
    writer.setTitle(QString::fromStdString("WorkOrder " + title));
    // ExactMatch keeps the given size instead of snapping to a standard size close to it.
    writer.setPageSize(QPageSize(QSizeF(width, height), QPageSize::Point, {}, QPageSize::ExactMatch));
    QTextDocument document;
    QFont font(html ? "Arial" : "monospace");
    font.setPointSize(html ? 10 : 12);
    document.setDefaultFont(font);
    const QString content = QString::fromStdString(summary);
    html ? document.setHtml(ForPaper(content)) : document.setPlainText(content);
    // print() begins and ends its own painter, so the PDF is complete in the buffer before its
    // bytes are read.
    document.print(&writer);
    return bytes.data().toStdString();
}

Status PrintSummaryPage(const std::string& html, const std::string& title, const std::string& printer,
                        Spooler& spooler) {
    // The picture is held in a variable because queue and paper are looked up in it and used
    // further down.
    const PicturePtr picture = spooler.Refresh();
    const PrinterQueue* queue = picture->Find(printer);
    if (!queue) return Error{picture->failure.empty() ? "There is no printer \"" + printer + "\"." : picture->failure};
    const PrinterPaper* paper = queue->FindPaper({});
    const std::string pdf = MakeSummaryPdf(html, true, title, paper ? paper->width * kPointsPerTenth : kLetterWidth,
                                           paper ? paper->length * kPointsPerTenth : kLetterHeight);
    SpoolDocument document(spooler);
    Status done = document.Open(queue->name);
    // Each step runs only if the one before succeeded, so done keeps the first failure and End is
    // reached only after a full write.
    if (done) done = document.Start("WorkOrder " + title);
    if (done) done = document.StartData("application/pdf");
    if (done) done = document.Write({reinterpret_cast<const uint8_t*>(pdf.data()), pdf.size()});
    return done ? document.End() : done;
}
