/*
 * Watches the whole application for dialogs being shown and steps in before the operator sees
 * them. For a print dialog it remembers the printer's name and page layout and puts them back as
 * the outcome demands; in other dialogs with a choice of paper it selects the present one. The two
 * meet in m_isChosen: KeepPaper clears it, accepting a paper dialog sets it, and accepting the
 * print dialog then leaves the new layout alone.
 */
#include "windows/frame/paper_keeper.h"

#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QDoubleSpinBox>
#include <QEvent>
#include <QGroupBox>
#include <QLineEdit>
#include <QPageRanges>
#include <QPageSetupDialog>
#include <QPrintDialog>
#include <QPrinter>
#include <QRadioButton>
#include <algorithm>
#include <cmath>

namespace {

// What the toolkit calls its controls.
constexpr char kPapers[] = "pageSizeCombo", kUnits[] = "unitCombo", kPages[] = "pagesLineEdit",
               kHasPages[] = "pagesRadioButton", kPagesOfSheet[] = "pagesPerSheetButtonGroup";
constexpr const char* kAcross[] = {"landscape", "reverseLandscape"};
constexpr char kKnown[] = "paperIsShown";

// Fills the margin fields with what get returns, either the margins in use or the smallest
// possible ones. With onlyTooSmall, larger values in the fields stay. The layout is a copy,
// because its units are changed to those of the dialog.
void PutMargins(const QDialog& dialog, QPageLayout layout, QMarginsF (QPageLayout::*get)() const, bool onlyTooSmall) {
    const auto* const units = dialog.findChild<QComboBox*>(kUnits);
    if (!units) return;
    layout.setUnits(units->currentData().value<QPageLayout::Unit>());
    const QMarginsF margins = (layout.*get)();
    for (const auto& [name, margin] : {std::pair{"leftMargin", margins.left()},
                                       {"topMargin", margins.top()},
                                       {"rightMargin", margins.right()},
                                       {"bottomMargin", margins.bottom()}}) {
        auto* const field = dialog.findChild<QDoubleSpinBox*>(name);
        if (!field) continue;
        // Rounds up to the decimals of the field, as rounding down could go below the printer's
        // minimum. With two decimals 4.233 becomes 4.24; the 0.001 keeps 4.23 from becoming 4.24
        // through a tiny error of calculation.
        const double steps = std::pow(10, field->decimals()), shown = std::ceil(margin * steps - 0.001) / steps;
        if (!onlyTooSmall || field->value() < shown) field->setValue(shown);
    }
}

}  // namespace

// Needs an existing QApplication, and a printer that outlives this object. Qt drops the filter
// when the object is destroyed.
PaperKeeper::PaperKeeper(QPrinter& printer) : m_printer(printer) { qApp->installEventFilter(this); }

bool PaperKeeper::eventFilter(QObject* object, QEvent* event) {
    if (event->type() != QEvent::Show) return false;
    auto* const dialog = qobject_cast<QDialog*>(object);
    if (!dialog) return false;
    // KeepPaper must run first: its disconnect would also remove the connection that TakePages
    // makes to accepted. Other dialogs are prepared once, so that showing one again doesn't
    // overwrite its fields or connect twice.
    if (qobject_cast<QPrintDialog*>(dialog)) KeepPaper(*dialog), TakePages(*dialog);
    else if (dialog->findChild<QComboBox*>(kPapers) && !dialog->property(kKnown).toBool()) ShowPaper(*dialog);
    return false;
}

void PaperKeeper::KeepPaper(QDialog& printDialog) {
    m_name = m_printer.printerName();
    m_before = m_printer.pageLayout();
    m_isChosen = false;
    disconnect(&printDialog, nullptr, this, nullptr);  // it may be shown again
    connect(&printDialog, &QDialog::accepted, this, [this] {
        // For another printer the old layout isn't put back, since it belonged to the one before.
        if (!m_isChosen && m_printer.printerName() == m_name) m_printer.setPageLayout(m_before);
    });
    connect(&printDialog, &QDialog::rejected, this, [this, format = m_printer.outputFormat()] {
        // The name comes first, because setting it can change the output format, and the layout
        // last, so that neither replaces it.
        m_printer.setPrinterName(m_name);
        m_printer.setOutputFormat(format);
        m_printer.setPageLayout(m_before);
    });
}

void PaperKeeper::TakePages(QDialog& printDialog) {
    const auto* const pages = printDialog.findChild<QLineEdit*>(kPages);
    if (!pages) return;
    disconnect(pages, &QLineEdit::textChanged, this, nullptr);
    // Each edit reaches the printer at once: "1-3,5" gives it the pages 1, 2, 3 and 5.
    connect(pages, &QLineEdit::textChanged, this,
            [this](const QString& list) { m_printer.setPageRanges(QPageRanges::fromString(list)); });
    // Newer versions leave the list to the print server, which a file hasn't.
    const auto* const chosen = printDialog.findChild<QRadioButton*>(kHasPages);
    connect(&printDialog, &QDialog::accepted, this, [this, chosen, pages] {
        if (m_printer.outputFormat() != QPrinter::PdfFormat || !chosen || !chosen->isChecked()) return;
        m_printer.setPrintRange(QPrinter::PageRange);
        m_printer.setPageRanges(QPageRanges::fromString(pages->text()));
    });
}

void PaperKeeper::ShowPaper(QDialog& dialog) {
    dialog.setProperty(kKnown, true);
    // The print dialog, which has the same choice, takes no notice of this one.
    auto* const pagesOfSheet = dialog.findChild<QGroupBox*>(kPagesOfSheet);
    if (pagesOfSheet && qobject_cast<QPageSetupDialog*>(&dialog)) {
        pagesOfSheet->hide();
        dialog.adjustSize();
    }
    auto* const papers = dialog.findChild<QComboBox*>(kPapers);
    const QPageSize present = m_printer.pageLayout().pageSize();
    int found = -1;
    // The same key ends the search at once. Otherwise going backwards lets the earliest equivalent
    // paper win: with matches at 7 and 2, found ends as 2.
    for (int i = papers->count() - 1; i >= 0; --i) {
        const auto paper = papers->itemData(i).value<QPageSize>();
        if (paper.key() == present.key()) {
            found = i;
            break;
        }
        if (paper.isEquivalentTo(present)) found = i;
    }
    if (found >= 0) {
        // Done before the connection below, whose handler would replace the present margins by the
        // smallest ones. If nothing was found, the dialog keeps its own selection.
        papers->setCurrentIndex(found);
        PutMargins(dialog, m_printer.pageLayout(), &QPageLayout::margins, false);
    }
    SetMargins(dialog, true);
    connect(papers, &QComboBox::currentIndexChanged, this, [this, &dialog] { SetMargins(dialog, false); });
    connect(&dialog, &QDialog::accepted, this, [this, &dialog] {
        SetMargins(dialog, true);
        m_isChosen = true;
    });
}

void PaperKeeper::SetMargins(QDialog& dialog, bool onlyTooSmall) const {
    const auto paper = dialog.findChild<QComboBox*>(kPapers)->currentData().value<QPageSize>();
    // An entry without a valid page size has no minimum to ask for, so the fields stay as they
    // are.
    if (!paper.isValid()) return;
    // A printer of its own for the question, so that m_printer keeps its paper while the operator
    // is still choosing.
    QPrinter printer(QPrinter::HighResolution);
    printer.setPrinterName(m_printer.printerName());
    printer.setPageSize(paper);
    // Either landscape button counts, because the minimum margins turn with the sheet. A dialog
    // without these buttons is taken as portrait.
    const bool isAcross = std::ranges::any_of(kAcross, [&](const char* name) {
        const auto* const button = dialog.findChild<QRadioButton*>(name);
        return button && button->isChecked();
    });
    printer.setPageOrientation(isAcross ? QPageLayout::Landscape : QPageLayout::Portrait);
    PutMargins(dialog, printer.pageLayout(), &QPageLayout::minimumMargins, onlyTooSmall);
}
