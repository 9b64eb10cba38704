#include "windows/controls/dialog_parts.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QDialogButtonBox>
#include <QKeyEvent>
#include <QKeySequence>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QToolTip>

#include "core/operator.h"
#include "core/strings.h"

namespace {

/// Where the letter goes: at the start of a word if possible; -1 when all letters are taken.
int FindLetter(const QString& text, const QString& taken) {
    const auto free = [&](int i) {
        const QChar c = text[i].toLower();
        return c.unicode() < 128 && c.isLetter() && !taken.contains(c);
    };
    for (int i = 0; i < text.size(); ++i)
        if (free(i) && (i == 0 || text[i - 1].isSpace())) return i;
    for (int i = 0; i < text.size(); ++i)
        if (free(i)) return i;
    return -1;
}

template <class Control>
void GiveLetter(Control& control, QString& taken) {
    QString text = control.text();
    const int at = FindLetter(text, taken);
    if (at < 0) return;
    taken += text[at].toLower();
    control.setText(text.insert(at, '&'));
}

}  // namespace

QString ResText(int id) { return QString::fromStdString(LoadResString(id)); }

QLabel* FieldLabel(const QString& text, QWidget* field) {
    auto* label = new QLabel(text);
    label->setBuddy(field);
    return label;
}

QPushButton* BrowseButton(const QString& tip) {
    auto* button = new QPushButton("...");
    button->setToolTip(tip);
    button->setAccessibleName(tip);
    button->setAutoDefault(false);
    button->setFixedWidth(button->fontMetrics().horizontalAdvance("...") + 24);
    return button;
}

bool Refuse(QWidget* field, const std::string& text) {
    AskOperator(kBoxOk | kBoxWarning, text);
    field->setFocus(Qt::OtherFocusReason);
    if (auto* edit = qobject_cast<QLineEdit*>(field)) edit->selectAll();
    if (auto* box = qobject_cast<QAbstractSpinBox*>(field)) box->selectAll();
    QToolTip::showText(field->mapToGlobal(QPoint(0, field->height())), QString::fromStdString(text), field);
    return false;
}

void GiveMnemonics(QWidget& window, const QString& takenBefore) {
    QString taken = takenBefore.toLower();
    const auto widgets = window.findChildren<QWidget*>();
    const auto textOf = [](QWidget* widget) -> QString {
        // OK and Cancel have Enter and Escape.
        const auto* box = qobject_cast<QDialogButtonBox*>(widget->parentWidget());
        if (box && (widget == box->button(QDialogButtonBox::Ok) || widget == box->button(QDialogButtonBox::Cancel)))
            return {};
        if (auto* button = qobject_cast<QAbstractButton*>(widget)) return button->text();
        auto* label = qobject_cast<QLabel*>(widget);
        return label && label->buddy() ? label->text() : QString();
    };
    for (QWidget* widget : widgets) {
        const QString key = QKeySequence::mnemonic(textOf(widget)).toString();
        if (!key.isEmpty()) taken += key.back().toLower();
    }
    for (QWidget* widget : widgets) {
        if (textOf(widget).isEmpty() || !QKeySequence::mnemonic(textOf(widget)).isEmpty()) continue;
        if (auto* button = qobject_cast<QAbstractButton*>(widget)) GiveLetter(*button, taken);
        if (auto* label = qobject_cast<QLabel*>(widget)) GiveLetter(*label, taken);
    }
}

void GiveMnemonics(QMenu& menu) {
    QString taken;
    const auto letter = [](const QAction& action) { return QKeySequence::mnemonic(action.text()).toString(); };
    for (const QAction* action : menu.actions())
        if (const QString key = letter(*action); !key.isEmpty()) taken += key.back().toLower();
    for (QAction* action : menu.actions())
        if (!action->isSeparator() && letter(*action).isEmpty()) GiveLetter(*action, taken);
}

void PutBeforeInTabOrder(const QWidget& page, const QList<QAbstractButton*>& buttons) {
    QWidget* last = nullptr;
    for (QWidget* next = page.nextInFocusChain(); page.isAncestorOf(next); next = next->nextInFocusChain())
        if (next->focusPolicy() & Qt::TabFocus) last = next;
    for (QAbstractButton* button : buttons) {
        // The box stands earlier in the order, for its first button.
        if (auto* box = qobject_cast<QDialogButtonBox*>(button->parentWidget())) box->setFocusProxy(nullptr);
        if (last) QWidget::setTabOrder(last, button);
        last = button;
    }
}

void ChooseMarkedRow(const QAbstractItemView& list, const QKeyEvent& arrow) {
    if ((arrow.key() != Qt::Key_Down && arrow.key() != Qt::Key_Up) || list.selectionModel()->hasSelection()) return;
    list.selectionModel()->select(list.currentIndex(), QItemSelectionModel::Select | QItemSelectionModel::Rows);
}
