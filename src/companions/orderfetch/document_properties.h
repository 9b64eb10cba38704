/*
 * Declares the properties window, which can be filled again for another document while it is open.
 */
#pragma once

#include <QDialog>

#include "orderfetch/document.h"

class CFolderPackage;
class QLineEdit;
class QPlainTextEdit;

/// All about one document, beside the queue window.
class CDocPropDlg : public QDialog {
public:
    CDocPropDlg(const CFolderPackage& package, QWidget& queue);
    void ShowDocument(const CDnldDoc& document);
    void PutBesideQueue();

private:
    struct Field {
        const char* label;
        std::string (*text)(const CDnldDoc& document);
    };
    static const Field kFields[];

    QWidget& m_queue;
    // One edit per entry of kFields, in the same order, so one index serves both.
    std::vector<QLineEdit*> m_edits;
    QPlainTextEdit* m_error;
};
