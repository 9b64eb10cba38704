/*
 * Shows the fields of one document in read-only edits that stand beside the queue window. The
 * table kFields pairs each label with a function that fetches the text; the constructor makes one
 * edit per entry, and ShowDocument fills them in the same order. The dialog is hidden rather than
 * destroyed on Close, so it can be filled and shown again.
 */
#include "companions/orderfetch/document_properties.h"

#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScreen>

#include "companions/orderfetch/help.h"
#include "windows/controls/dialog_parts.h"

const CDocPropDlg::Field CDocPropDlg::kFields[] = {
    {"Sheet Name :", [](const CDnldDoc& document) { return document.description; }},
    {"Filename :", [](const CDnldDoc& document) { return document.name; }},
    {"Issue :", [](const CDnldDoc& document) { return document.issue; }},
    {"Discipline :", [](const CDnldDoc& document) { return document.discipline; }},
    {"Sheet Identifier :", [](const CDnldDoc& document) { return document.sheetId; }},
    {"Local Folder :", [](const CDnldDoc& document) { return document.localFolder; }},
    {"Status :", [](const CDnldDoc& document) { return std::string(document.GetStateText()); }},
};

// The queue window is the parent and also the window to stand beside. Showing the dialog does not
// take the focus, so the operator can go on through the list with the keys.
CDocPropDlg::CDocPropDlg(const CFolderPackage& package, QWidget& queue)
    : QDialog(&queue), m_queue(queue), m_error(new QPlainTextEdit) {
    setWindowTitle("Properties");
    setAttribute(Qt::WA_ShowWithoutActivating);
    auto* form = new QFormLayout;
    for (const Field& field : kFields) {
        auto* edit = m_edits.emplace_back(new QLineEdit);
        edit->setReadOnly(true);
        form->addRow(FieldLabel(field.label, edit), edit);
    }
    m_error->setReadOnly(true);
    // Otherwise Tab would be caught by this field and the keyboard could not leave it that way.
    m_error->setTabChangesFocus(true);
    // Room for four lines, with 12 pixels for frame and margins.
    m_error->setFixedHeight(m_error->fontMetrics().lineSpacing() * 4 + 12);
    form->addRow(FieldLabel("Error Description :", m_error), m_error);
    auto* close = new QPushButton("Close");
    connect(close, &QPushButton::clicked, this, &QWidget::hide);
    auto* all = new QVBoxLayout(this);
    all->addLayout(form);
    all->addWidget(close, 0, Qt::AlignRight);
    resize(340, sizeHint().height());
    GiveMnemonics(*this);
    GiveHelp(*this, package, [] { return "DlgDocProp.html"; });
}

void CDocPropDlg::ShowDocument(const CDnldDoc& document) {
    for (size_t i = 0; i < m_edits.size(); ++i) {
        const QString text = QString::fromStdString(kFields[i].text(document));
        if (m_edits[i]->text() == text) continue;  // what is selected stays so
        m_edits[i]->setText(text);
        // A text longer than the field then shows its beginning, not its end.
        m_edits[i]->setCursorPosition(0);
    }
    const QString error = QString::fromStdString(document.errorText);
    if (m_error->toPlainText() != error) m_error->setPlainText(error);
    // Placed only when it appears; a dialog that is open already stays where it is.
    if (!isVisible()) PutBesideQueue();
    show();
}

// Prefers the right side, then the left. On a screen from 0 to 1919 with a dialog 340 wide, a
// queue from 1300 to 1899 would need 2240 on the right, so the dialog goes to 960. A queue from
// 100 to 699 has room, and the dialog goes to 700.
void CDocPropDlg::PutBesideQueue() {
    const QRect queue = m_queue.frameGeometry(), screen = m_queue.screen()->availableGeometry();
    const int width = frameGeometry().width(), right = queue.right() + 1;
    const bool onTheLeft = right + width > screen.right() && queue.left() - width >= screen.left();
    // Where there is no room on either side, it covers a part of the queue.
    move(onTheLeft ? queue.left() - width : std::max(screen.left(), std::min(right, screen.right() - width)),
         std::max(screen.top(), queue.top()));
}
