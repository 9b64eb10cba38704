/*
 * Builds four small windows: a choice between two processors, a window that fades in, a button
 * window that closes another one, and the entry of margins or borders. The margins dialog takes
 * and returns inches and leaves the user's unit to its edit fields, which get it with each value.
 * Its accept() checks the entries and closes the dialog only when none is at fault. Page size must
 * be set beforehand for that check, as a size of 0 turns it off.
 */
#include "windows/controls/small_dialogs.h"

#include <QDialogButtonBox>
#include <QGroupBox>
#include <QLabel>
#include <QPainter>
#include <QPropertyAnimation>
#include <QToolButton>
#include <QVBoxLayout>

#include "core/operator.h"
#include "core/strings.h"
#include "platform/text.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/house_style.h"
#include "windows/controls/length_edit.h"

namespace {

// The two range texts are format strings that take one double, the page's width or height.
constexpr int kTextMarginsTitle = 588, kTextBordersTitle = 589, kTextMarginsMm = 590, kTextMarginsInches = 591,
              kTextBordersMm = 592, kTextBordersInches = 593, kTextLeftTooLarge = 594, kTextTopTooLarge = 595,
              kTextWidthRange = 596, kTextHeightRange = 597;

/// A sheet with its four edges marked.
class SheetPicture : public QWidget {
public:
    SheetPicture() { setFixedSize(110, 140); }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        // The extra pixel at the right and bottom makes room for the outline. The sheet is 101 by
        // 131, its line ends at x 105 of 109, and 4 pixels stay free on each side.
        const QRect sheet = rect().adjusted(4, 4, -5, -5);
        painter.setPen(palette().color(QPalette::Dark));
        painter.setBrush(palette().base());
        painter.drawRect(sheet);
        painter.setPen(QPen(palette().color(QPalette::Highlight), 1, Qt::DashLine));
        painter.drawRect(sheet.adjusted(14, 14, -14, -14));
    }
};

}  // namespace

CChooseProcessorDlg::CChooseProcessorDlg(QWidget* parent) : QDialog(parent) {
    setWindowTitle("Choose Processing Engine");
    auto* found = new QLabel("HP SmartStream processor has been detected on this workstation");
    auto* question = new QLabel("Process files using: (choose one below)");
    auto* choices = new QHBoxLayout;
    const auto add = [&](Choice choice, const QString& icon, const QString& text, const QString& name) {
        auto* button = new QToolButton;
        button->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
        button->setIcon(HouseIcon(icon));
        button->setIconSize(QSize(48, 48));
        button->setText("click here");
        // Both buttons show the same words, so this name is what tells them apart for assistive
        // tools.
        button->setAccessibleName(name);
        button->setFocusPolicy(Qt::StrongFocus);
        button->setMinimumSize(150, 96);
        button->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        auto* note = new QLabel(text);
        note->setAlignment(Qt::AlignHCenter | Qt::AlignTop);
        auto* column = new QVBoxLayout;
        column->addWidget(button);
        column->addWidget(note);
        choices->addLayout(column);
        // The handler runs long after the constructor's locals are gone, so it copies the choice
        // instead of referring to it. The choice is stored before accept() so that it is ready
        // when the dialog returns. Closing the dialog another way leaves the default,
        // kOwnProcessor, so callers need the dialog's result as well as Chosen().
        connect(button, &QToolButton::clicked, this, [this, choice] {
            m_choice = choice;
            accept();
        });
    };
    add(kOwnProcessor, "dravik", "Mixed file types\n2-Up printing", "Dravik");
    choices->addSpacing(16);
    add(kSmartStream, "printer", "HP devices only\nPDF, Tiff,Jpg files only", "HP SmartStream");
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(16, 14, 16, 14);
    all->setSpacing(10);
    all->addWidget(found);
    all->addWidget(question);
    all->addLayout(choices);
    GiveMnemonics(*this);
}

CGlassDialog::CGlassDialog(QWidget* parent)
    : QDialog(parent, Qt::Tool | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint) {
    // Starts fully transparent, so that the window doesn't flash up before the fade begins.
    setWindowOpacity(0);
}

void CGlassDialog::showEvent(QShowEvent* event) {
    QDialog::showEvent(event);
    auto* fade = new QPropertyAnimation(this, "windowOpacity", this);
    fade->setDuration(900);
    // Starting from the present opacity means 0 at the first show but 0.9 when the window is shown
    // again after a finished fade, so it doesn't vanish and fade in twice.
    fade->setStartValue(windowOpacity());
    fade->setEndValue(0.9);
    fade->start(QAbstractAnimation::DeleteWhenStopped);
}

CLogOutDlg::CLogOutDlg(QWidget* windowToClose) : m_window(windowToClose) {
    // This window alone must not keep the application running once the other windows are closed.
    setAttribute(Qt::WA_QuitOnClose, false);
    auto* button = new QToolButton;
    button->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
    button->setIcon(HouseIcon("exit"));
    button->setIconSize(QSize(48, 48));
    button->setText("Return");
    button->setFocusPolicy(Qt::StrongFocus);
    QPalette red = button->palette();
    red.setColor(QPalette::ButtonText, QColor(0xC0, 0, 0));
    button->setPalette(red);
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(5, 5, 5, 5);
    all->addWidget(button);
    connect(button, &QToolButton::clicked, this, [this] {
        // The pointer becomes null when the window is destroyed, so a late click does nothing. The
        // call is queued so that the close, with any question it raises, runs after the click
        // handler has returned.
        if (m_window) QMetaObject::invokeMethod(m_window.data(), &QWidget::close, Qt::QueuedConnection);
    });
}

CMarginsDlg::CMarginsDlg(Mode mode, bool metric, QWidget* parent) : QDialog(parent), m_mode(mode), m_metric(metric) {
    const bool margins = mode == kMargins;
    setWindowTitle(ResText(margins ? kTextMarginsTitle : kTextBordersTitle));
    const int caption =
        margins ? (metric ? kTextMarginsMm : kTextMarginsInches) : (metric ? kTextBordersMm : kTextBordersInches);
    auto* group = new QGroupBox(ResText(caption));
    auto* grid = new QGridLayout(group);
    const auto add = [&](const char* name, int row, int column) {
        auto* edit = new LengthEdit;
        // Negative numbers can be entered here; accept() refuses them, and only for margins with a
        // page size set.
        edit->setRange(-16384, 16384);
        auto* cell = new QVBoxLayout;
        cell->setSpacing(2);
        QLabel* const label = FieldLabel(name, edit);
        label->setAlignment(Qt::AlignCenter);
        cell->addWidget(label);
        cell->addWidget(edit);
        grid->addLayout(cell, row, column, Qt::AlignCenter);
        return edit;
    };
    m_top = add("Top", 0, 1);
    m_left = add("Left", 1, 0);
    grid->addWidget(new SheetPicture, 1, 1, Qt::AlignCenter);
    m_right = add("Right", 1, 2);
    m_bottom = add("Bottom", 2, 1);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    auto* all = new QVBoxLayout(this);
    all->addWidget(group);
    all->addWidget(buttons);
    GiveMnemonics(*this);
    SetValues({});
}

void CMarginsDlg::SetValues(const PaperMargins& margins) {
    m_top->SetInches(margins.top, m_metric);
    m_left->SetInches(margins.left, m_metric);
    m_right->SetInches(margins.right, m_metric);
    m_bottom->SetInches(margins.bottom, m_metric);
    m_top->selectAll();
}

void CMarginsDlg::SetPage(double width, double height) {
    m_width = width;
    m_height = height;
}

PaperMargins CMarginsDlg::Values() const {
    // The order is that of the struct's fields, not of the screen. As all four are doubles, a
    // mix-up would still compile.
    return {m_bottom->Inches(), m_left->Inches(), m_right->Inches(), m_top->Inches()};
}

void CMarginsDlg::accept() {
    const PaperMargins entered = Values();
    std::string fault;
    LengthEdit* at = nullptr;
    const auto check = [&](bool bad, std::string text, LengthEdit* edit) {
        // The first fault wins: once a field is noted, later checks change neither the text nor
        // the field.
        if (!bad || at) return;
        fault = std::move(text);
        at = edit;
    };
    if (m_mode == kMargins && m_width != 0 && m_height != 0) {
        // On a page 8.5 wide, left 5 and right 4 fail because 5 is more than 4.5. Left 4.5 would
        // pass, as margins may just meet.
        check(entered.left > m_width - entered.right, LoadResString(kTextLeftTooLarge), m_left);
        check(entered.top > m_height - entered.bottom, LoadResString(kTextTopTooLarge), m_top);
        // Catches what the sum can hide: left 9 and right -1 pass the check above on a page 8.5
        // wide, as 9 is less than 9.5. The focus then goes to the right field.
        check(entered.left < 0 || entered.right < 0, Format(LoadResString(kTextWidthRange).c_str(), m_width),
              entered.left < 0 ? m_left : m_right);
        check(entered.top < 0 || entered.bottom < 0, Format(LoadResString(kTextHeightRange).c_str(), m_height),
              entered.top < 0 ? m_top : m_bottom);
    }
    if (!at) return QDialog::accept();
    // From here the dialog stays open, and the faulty entry is selected so that typing replaces
    // it.
    AskOperator(kBoxOk | kBoxWarning, fault);
    at->setFocus();
    at->selectAll();
}
