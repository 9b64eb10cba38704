#pragma once

#include <QObject>
#include <QPageLayout>
#include <QString>

class QDialog;
class QPrinter;

/// The toolkit's dialogs begin with a printer's usual paper whenever they are opened, and put it in the place of the
/// one that was chosen before. As long as the object lives they begin with the printer's present paper and keep it,
/// unless the operator takes another paper or printer there; what a cancelled one chose is forgotten. They also take a
/// list of pages, which they refuse for a printer that has none yet.
class PaperKeeper : public QObject {
public:
    explicit PaperKeeper(QPrinter& printer);

private:
    bool eventFilter(QObject* object, QEvent* event) override;
    void KeepPaper(QDialog& printDialog);
    void TakePages(QDialog& printDialog);
    void ShowPaper(QDialog& dialog);
    /// A printer refuses a paper whose margins are smaller than its own, and the dialogs propose such.
    void SetMargins(QDialog& dialog, bool onlyTooSmall) const;

    QPrinter& m_printer;
    QString m_name;
    QPageLayout m_before;
    bool m_isChosen = false;  // in the properties that belong to the print dialog
};
