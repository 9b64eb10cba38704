/*
 * Supplies the in-place editors of three kinds of property rows: a date with time, a text whose
 * Enter key is an order, and a path with a browse button. CreateEditor fills a widget from the
 * row's Value(); for dates and paths EditedValue reads it back and returns Value() when the
 * operator has changed nothing. Date steps and chosen paths go to ChangeByOperator at once, while
 * an order waits for the event loop. Code that runs after such a wait or after a dialog checks
 * Life() first, since the row may have been deleted.
 */
#include "windows/controls/property_items.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QPointer>
#include <QToolButton>

#include "platform/log_file.h"
#include "platform/text.h"
#include "windows/controls/file_choosers.h"

namespace {
// A log format of "%d/%m/%y" gives "%d/%m/%y %I:%M %p"; without a log the month comes first.
// Reading and writing a row both use this format, so a text written here can be read again.
std::string SiteDateTimeFormat() {
    const CLogFile* log = ApplicationLog();
    return (log ? log->GetDateFormat() : std::string("%m/%d/%y")) + " %I:%M %p";
}

/// The line of a path row: only it is read, its button never takes the keyboard away.
class PathEditor : public QWidget {
public:
    PathEditor(const QString& value, QWidget* parent) : QWidget(parent), edit(new QLineEdit(value, this)) {
        auto* layout = new QHBoxLayout(this);
        layout->setContentsMargins(0, 0, 0, 0);
        layout->setSpacing(0);
        button = new QToolButton(this);
        button->setText("...");
        button->setToolTip("Browse (Alt+Down)");
        button->setFocusPolicy(Qt::NoFocus);
        button->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
        edit->setFrame(false);
        edit->selectAll();
        layout->addWidget(edit, 1);
        layout->addWidget(button);
        // Focus given to this widget lands in the line, so the operator can type at once.
        setFocusProxy(edit);
        edit->installEventFilter(this);
    }
    /// The grid takes the text over when the keyboard leaves the editor, and only looks at the editor itself.
    bool eventFilter(QObject* object, QEvent* event) override {
        if (event->type() == QEvent::FocusOut) {
            // The real event reaches the line alone, so a copy with the same reason is sent to
            // this widget, where the grid is looking.
            QFocusEvent left(QEvent::FocusOut, static_cast<QFocusEvent*>(event)->reason());
            QCoreApplication::sendEvent(this, &left);
        }
        // The base class answers false, so the line still handles its own event.
        return QWidget::eventFilter(object, event);
    }
    void keyPressEvent(QKeyEvent* event) override {
        // The line has no use for Alt+Down, so Qt hands the key on to this parent widget.
        if (event->key() == Qt::Key_Down && (event->modifiers() & Qt::AltModifier)) return button->click();
        QWidget::keyPressEvent(event);
    }
    QLineEdit* edit;
    QToolButton* button;
};
}  // namespace

CInplaceDateTime::CInplaceDateTime(const QString& value, QWidget* parent) : QDateTimeEdit(parent) {
    // Day and month stand as in the row: another order would be read and "corrected" wrongly.
    setDisplayFormat(SiteDateTimeFormat().starts_with("%d") ? "dd/MM/yy hh:mm AP" : "MM/dd/yy hh:mm AP");
    setFrame(false);
    // Typed digits are reported when the entry is finished, not one by one; otherwise half a date
    // would already go to ChangeByOperator.
    setKeyboardTracking(false);
    std::tm time{};
    if (!ParseTime(value.toStdString(), SiteDateTimeFormat(), time)) time = LocalTimeNow();
    // std::tm counts years from 1900 and months from 0: 126 and 11 mean December 2026. The date is
    // set before the connection below, so the starting value doesn't count as a change.
    setDateTime(QDateTime(QDate(time.tm_year + 1900, time.tm_mon + 1, time.tm_mday), QTime(time.tm_hour, time.tm_min)));
    // Enter reports the same date once more.
    connect(this, &QDateTimeEdit::dateTimeChanged, this,
            [this, first = dateTime()](const QDateTime& now) { m_changed |= now != first; });
}

QWidget* CCustomItemDateTime::CreateEditor(QWidget* parent) {
    // The constructor connects its own slot first and Qt calls slots in that order, so Changed()
    // is already true when the slot below asks EditedValue.
    auto* edit = new CInplaceDateTime(Value(), parent);
    // Each step holds at once: a button pressed next finds the new date.
    QObject::connect(edit, &QDateTimeEdit::dateTimeChanged, edit,
                     [this, edit] { ChangeByOperator(EditedValue(edit)); });
    return edit;
}

QString CCustomItemDateTime::EditedValue(QWidget* editor) const {
    auto* edit = dynamic_cast<CInplaceDateTime*>(editor);
    if (!edit) return Value();
    // Takes in digits that were typed but not yet reported, as keyboard tracking is off.
    edit->interpretText();
    // Without this an empty or unreadable row would be overwritten with the current time just
    // because its editor was opened.
    if (!edit->Changed()) return Value();
    std::tm time{};
    const QDate day = edit->date();
    time.tm_year = day.year() - 1900;
    time.tm_mon = day.month() - 1;
    time.tm_mday = day.day();
    time.tm_hour = edit->time().hour();
    time.tm_min = edit->time().minute();
    return QString::fromStdString(FormatTime(time, SiteDateTimeFormat()));
}

QWidget* CCustomItemUpperCase::CreateEditor(QWidget* parent) { return new CInplaceUpperCase(this, parent); }

void CCustomItemUpperCase::TakeOrder(const QString& text) {
    // After the editor has closed: the order may rebuild the grid.
    const auto take = [this, text, life = Life()] {
        if (life.expired()) return;
        SetValue(text);
        emit Grid()->EnterPressed(this);
    };
    // The grid is the context object: if it is destroyed first, Qt drops the waiting call.
    QMetaObject::invokeMethod(Grid(), take, Qt::QueuedConnection);
}

CInplaceUpperCase::CInplaceUpperCase(CCustomItemUpperCase* item, QWidget* parent)
    : QLineEdit(item->Value(), parent), m_item(item) {
    setFrame(false);
    selectAll();
}

bool CInplaceUpperCase::event(QEvent* event) {
    const auto* key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event) : nullptr;
    if (!key || (key->key() != Qt::Key_Return && key->key() != Qt::Key_Enter)) return QLineEdit::event(event);
    setModified(false);  // so that closing reports no change
    m_item->TakeOrder(text());
    // Answering true ends the key here, so it doesn't travel on to a dialog and press its default
    // button.
    return true;
}

QWidget* CCustomItemFileBox::CreateEditor(QWidget* parent) {
    auto* editor = new PathEditor(Value(), parent);
    QObject::connect(editor->button, &QToolButton::clicked, editor, [this, editor] {
        // The editor closes when the dialog takes the keyboard; the row itself may go with a cleared grid.
        const QPointer<PathEditor> open(editor);
        // Taken before the dialog opens, because afterwards the row itself may no longer be there
        // to ask.
        const std::weak_ptr<void> life = Life();
        const QString chosen = Browse(editor->edit->text(), editor->window());
        if (chosen.isEmpty() || life.expired()) return;
        // setText clears the line's modified mark, so EditedValue falls back to Value(); the
        // choice is carried by ChangeByOperator instead.
        if (open) open->edit->setText(chosen);
        ChangeByOperator(chosen);
    });
    return editor;
}

QString CCustomItemFileBox::EditedValue(QWidget* editor) const {
    const auto* path = dynamic_cast<PathEditor*>(editor);
    return path && path->edit->isModified() ? path->edit->text() : Value();
}

QString CCustomItemFileBox::Browse(const QString& current, QWidget* parent) const {
    if (!m_file) {
        // A copy serves as start and result, so a cancelled dialog can return empty, which the
        // caller takes as nothing chosen.
        QString folder = current;
        return CFolderDialog(&folder, parent).exec() == QDialog::Accepted ? folder : QString();
    }
    CFileDialogEx dialog(m_openDialog, {}, Caption().toStdString(), parent);
    dialog.ProposeFile(current);
    return dialog.exec() == QDialog::Accepted ? dialog.selectedFiles().value(0) : QString();
}

CFolderDialog::CFolderDialog(QString* result, QWidget* parent)
    : QFileDialog(parent, "Choose folder"), m_result(result) {
    setFileMode(Directory);
    setOption(ShowDirsOnly);
    setLabelText(Accept, "Select");
    if (QFileInfo(*result).isDir()) setDirectory(*result);
}

void CFolderDialog::accept() {
    QFileDialog::accept();
    // QFileDialog may refuse to close, for example on a folder that doesn't exist; the result is
    // then left alone. With nothing selected, the folder on display counts.
    if (result() == Accepted) *m_result = selectedFiles().value(0, directory().absolutePath());
}
