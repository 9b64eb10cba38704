#include "windows/controls/entry_dialogs.h"

#include <QCalendarWidget>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QTextCharFormat>

#include "core/strings.h"
#include "windows/controls/file_choosers.h"

namespace {
constexpr int kInvalidPassword = 539;

QDialogButtonBox* OkAndCancel(QDialog* dialog) {
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, dialog);
    QObject::connect(buttons, &QDialogButtonBox::accepted, dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
    buttons->button(QDialogButtonBox::Ok)->setDefault(true);
    return buttons;
}
}  // namespace

CPasswordDlg::CPasswordDlg(Check check, const QString& caption, bool enabled, QWidget* parent)
    : QDialog(parent), m_check(std::move(check)), m_enabled(enabled), m_edit(new QLineEdit(this)) {
    setWindowTitle(caption.isEmpty() ? "Please enter password" : caption);
    m_edit->setEchoMode(QLineEdit::Password);
    m_edit->setMinimumWidth(220);
    auto* layout = new QFormLayout(this);
    layout->addRow("&Password", m_edit);
    layout->addRow(OkAndCancel(this));
    // The title holds the question: it is to be read whole.
    setMinimumWidth(qMin(600, fontMetrics().horizontalAdvance(windowTitle()) + 110));
}

void CPasswordDlg::accept() {
    if (m_enabled && m_check && m_check(m_edit->text())) return QDialog::accept();
    ShowMessage(LoadResString(kInvalidPassword));
    m_edit->selectAll();
    m_edit->setFocus();
}

CCalendarDisplayCtrl::CCalendarDisplayCtrl(QWidget* parent) : QDialog(parent), m_calendar(new QCalendarWidget(this)) {
    setWindowTitle("Pick a Date");
    m_calendar->setVerticalHeaderFormat(QCalendarWidget::NoVerticalHeader);
    m_calendar->setHorizontalHeaderFormat(QCalendarWidget::ShortDayNames);
    for (const Qt::DayOfWeek day : {Qt::Saturday, Qt::Sunday}) m_calendar->setWeekdayTextFormat(day, {});
    connect(m_calendar, &QCalendarWidget::activated, this, [this] { accept(); });
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(m_calendar);
    // Its own size forgets the padding of the bar above the weeks.
    m_calendar->setMinimumHeight(m_calendar->sizeHint().height() + m_calendar->fontMetrics().height() / 2);
    layout->addWidget(OkAndCancel(this));
}

void CCalendarDisplayCtrl::SetDate(const QDate& date) {
    m_date = date;
    if (date.isValid()) m_calendar->setSelectedDate(date);
}

void CCalendarDisplayCtrl::accept() {
    m_date = m_calendar->selectedDate();
    QDialog::accept();
}

CPanelDrawingsDlg::CPanelDrawingsDlg(QWidget* parent)
    : QDialog(parent), m_columns(new QSpinBox(this)), m_rows(new QSpinBox(this)) {
    setWindowTitle("Panel Drawings");
    auto* group = new QGroupBox("Each drawing is split into blocks", this);
    auto* grid = new QGridLayout(group);
    const auto line = [&](int row, const QString& side, QSpinBox* box, const QString& unit) {
        box->setRange(1, kMaxBlocks);
        auto* label = new QLabel(side);
        label->setBuddy(box);
        grid->addWidget(label, row, 0);
        grid->addWidget(box, row, 1);
        grid->addWidget(new QLabel(unit), row, 2);
    };
    line(0, "&Width  /", m_columns, "Columns");
    line(1, "&Height  /", m_rows, "Rows");
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(group);
    layout->addWidget(OkAndCancel(this));
    layout->setSizeConstraint(QLayout::SetFixedSize);
    m_columns->selectAll();
}

int CPanelDrawingsDlg::Columns() const { return m_columns->value(); }
int CPanelDrawingsDlg::Rows() const { return m_rows->value(); }
