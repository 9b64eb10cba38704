/*
 * Asks for one value in one of three input widgets, all of which exist from the start; SetInput
 * shows the one for the mode. The other setters fill in limits, items, a note or a check. OK runs
 * accept, which tests texts and numbers and keeps the dialog open on a refusal, and the caller
 * then reads GetValue or ChosenIndex.
 */
#include "windows/controls/input_dialog.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QSpinBox>
#include <QVBoxLayout>
#include <algorithm>

#include "platform/text.h"
#include "windows/controls/dialog_parts.h"

/// Steps stay within the range; what is typed is kept, so that it can be refused.
class NumberBox : public QSpinBox {
public:
    // Wider than low to high on purpose: with a limit of 100, a typed 150 stays in the box until
    // accept refuses it.
    NumberBox() { setRange(0, 99999); }
    void stepBy(int steps) override {
        // From 98, a step of 10 stops at 100. std::clamp requires that low is not above high.
        setValue(std::clamp(value() + steps, low, high));
        selectAll();
    }
    // Text that is no complete number, such as an empty field, becomes 0, which accept then tests
    // like any other value.
    void fixup(QString& text) const override { text = "0"; }
    int low = 0, high = 100;
};

CGenInputDlg::CGenInputDlg(QWidget* parent) : QDialog(parent) {
    setWindowTitle("Dravik");
    m_prompt = new QLabel;
    m_note = new QLabel;
    for (QLabel* label : {m_prompt, m_note}) {
        label->setTextFormat(Qt::PlainText);
        label->setWordWrap(true);
    }
    m_note->hide();
    m_text = new QLineEdit;
    m_number = new NumberBox;
    m_number->setLocale(QLocale::c());
    m_list = new QComboBox;
    m_list->setMaxVisibleItems(10);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    auto* all = new QVBoxLayout(this);
    for (QWidget* widget : std::initializer_list<QWidget*>{m_prompt, m_text, m_number, m_list, m_note})
        all->addWidget(widget);
    all->addSpacing(6);
    all->addStretch();
    all->addWidget(buttons);
    setMinimumWidth(320);
    // Must follow the creation of all three inputs, since it touches each.
    SetInput(kText, {});
}

void CGenInputDlg::SetInput(Mode mode, const QString& prompt, const QString& initial) {
    m_mode = mode;
    m_prompt->setText(prompt);
    m_text->setText(initial);
    m_text->selectAll();
    if (mode == kNumber && !initial.isEmpty()) m_number->setValue(initial.toInt());
    QWidget* const inputs[] = {m_text, m_number, m_list};
    // The mode is the index, so the array must keep the order of the Mode values.
    for (QWidget* input : inputs) input->setVisible(input == inputs[mode]);
    inputs[mode]->setAccessibleName(prompt);
    inputs[mode]->setFocus();
}

void CGenInputDlg::SetNote(const QString& note) {
    m_note->setText(note);
    m_note->setVisible(!note.isEmpty());
}

void CGenInputDlg::SetRange(int low, int high, int position) {
    m_number->low = low;
    m_number->high = high;
    m_number->setValue(position);
    m_number->selectAll();
}

void CGenInputDlg::SetItems(const QStringList& items, const QVariantList& data) {
    m_list->clear();
    for (qsizetype i = 0; i < items.size(); ++i) m_list->addItem(items[i], data.value(i));
    // A combo box selects the first item it is given; this undoes that. Call SetChosen after
    // SetItems, or its choice is lost here.
    m_list->setCurrentIndex(-1);
}

void CGenInputDlg::SetChosen(int index) { m_list->setCurrentIndex(index); }
void CGenInputDlg::SetSecret() { m_text->setEchoMode(QLineEdit::Password); }

void CGenInputDlg::accept() {
    // A list is not tested, so OK can close with nothing chosen and ChosenIndex at -1.
    const Status checked = m_mode == kText && m_check ? m_check(m_text->text().toStdString()) : Status();
    if (!checked) Refuse(m_text, checked.Failure().text);
    else if (m_mode == kNumber && (m_number->value() < m_number->low || m_number->value() > m_number->high))
        Refuse(m_number, Format("Enter an integer between %d and %d.", m_number->low, m_number->high));
    else QDialog::accept();
}

QString CGenInputDlg::GetValue() const {
    if (m_mode == kText) return m_text->text();
    return m_mode == kNumber ? QString::number(m_number->value()) : m_list->currentText();
}

int CGenInputDlg::ChosenIndex() const { return m_list->currentIndex(); }
