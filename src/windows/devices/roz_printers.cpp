/*
 * Shows a dialog that searches the network for printers and returns the one the operator picks.
 * The constructor starts the search on a detached thread, which posts its result back to the UI
 * thread, where Show fills the list. The thread shares only the cancel event with the dialog and
 * holds a guarded pointer to it, so either may end first.
 */
#include "windows/devices/roz_printers.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QLabel>
#include <QListWidget>
#include <QPointer>
#include <QProgressBar>
#include <QPushButton>
#include <QVBoxLayout>
#include <thread>

#include "platform/messages.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

class CKIPPrintersDlg : public QDialog {
public:
    CKIPPrintersDlg(const std::string& program, QWidget* parent) : QDialog(parent) {
        setWindowTitle("ROZ Printers");
        m_list = new QListWidget;
        m_list->setAccessibleName(windowTitle());
        m_list->setMinimumSize(460, 180);
        m_news = new QLabel("Searching the network...");
        m_news->setWordWrap(true);
        m_progress = new QProgressBar;
        // A range from 0 to 0 makes Qt show a busy bar without a percentage, as nobody knows how
        // long the search takes.
        m_progress->setRange(0, 0);
        m_progress->setTextVisible(false);
        auto* buttons = new QDialogButtonBox(QDialogButtonBox::Cancel);
        m_select = buttons->addButton("&Select", QDialogButtonBox::AcceptRole);
        m_select->setDefault(true);
        m_select->setEnabled(false);
        auto* all = new QVBoxLayout(this);
        all->addWidget(m_list, 1);
        all->addWidget(m_news);
        all->addWidget(m_progress);
        all->addWidget(buttons);
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        connect(m_list, &QListWidget::itemActivated, this, &QDialog::accept);
        // Row -1 means no selection, so Select stays disabled during the search and after one that
        // found nothing.
        connect(m_list, &QListWidget::currentRowChanged, this, [this](int row) { m_select->setEnabled(row >= 0); });

        // Nobody waits for the end of a search that was cancelled.
        std::thread([dialog = QPointer(this), program, cancel = m_cancel] {
            auto found = FindRozPrinters(program, cancel);
            PostToUi([dialog, found = std::move(found)]() mutable {
                // Tested on the UI thread, where the dialog is also destroyed, so it can't vanish
                // between the test and the call.
                if (dialog) dialog->Show(found);
            });
        }).detach();
    }
    // Set however the dialog ends, so that a search still running stops early.
    ~CKIPPrintersDlg() override { m_cancel->Set(); }

    std::optional<KDevice> Chosen() const {
        const int row = m_list->currentRow();
        // Rows and m_printers have the same order, because Show adds one row for each printer.
        return row < 0 ? std::nullopt : std::optional(m_printers.at(static_cast<size_t>(row)));
    }

private:
    void Show(Result<std::vector<KDevice>>& found) {
        m_progress->hide();
        // A failed search shows its reason in place of the search text; the list stays empty and
        // Cancel is the way out.
        if (!found) return m_news->setText(QString::fromStdString(found.Failure().text));
        m_printers = std::move(found.Value());
        m_news->setText(m_printers.empty() ? "No printer answered." : QString());
        for (const KDevice& printer : m_printers)
            m_list->addItem(QString::fromStdString(Format("%s   Model: %s(%d rolls)   %s", printer.address.c_str(),
                                                          printer.model.c_str(), printer.rolls, printer.name.c_str())));
        // Selecting the first printer also enables Select, through currentRowChanged.
        m_list->setCurrentRow(m_printers.empty() ? -1 : 0);
        m_list->setFocus();
    }

    const std::shared_ptr<WaitEvent> m_cancel = std::make_shared<WaitEvent>(true);
    std::vector<KDevice> m_printers;
    QListWidget* m_list;
    QLabel* m_news;
    QProgressBar* m_progress;
    QPushButton* m_select;
};

}  // namespace

std::optional<KDevice> ChooseRozPrinter(QWidget* owner, const std::string& program) {
    // The name is appended without a separator, so ExecutableFolder has to end in one.
    CKIPPrintersDlg dialog(program.empty() ? ExecutableFolder() + "kiptransfer" : program, owner);
    return dialog.exec() == QDialog::Accepted ? dialog.Chosen() : std::nullopt;
}
