/*
 * Runs a dialog made of pages, either as tabs with OK and Cancel or as a wizard with Back, Next
 * and Finish. Page changes from tabs, keys, buttons or a failed apply go through SetActivePage:
 * the old page may refuse, then stack and tab bar switch, then the new page is activated. The page
 * list, the stack and the tab bar share one numbering, so AddPage appends to all three. The first
 * page is activated when the dialog is first shown, so it must have been added by then. Confirm
 * closes the dialog once the front page agrees and finishing or applying succeeds.
 */
#include "windows/controls/property_sheet.h"

#include <QDialogButtonBox>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <QShortcut>
#include <QSignalBlocker>
#include <QStackedWidget>
#include <QTabBar>
#include <QVBoxLayout>

#include "windows/controls/dialog_parts.h"
#include "windows/controls/page_area.h"

namespace {
constexpr int kHeaderHeight = 60;

/// The tick of a group is no place to start typing.
void FocusFirstControl(const QWidget& page) {
    // A page's controls follow each other in the focus chain, so the walk ends at the first widget
    // outside the page. Visibility is asked relative to the page, as the dialog may not be on the
    // screen yet.
    for (QWidget* next = page.nextInFocusChain(); page.isAncestorOf(next); next = next->nextInFocusChain())
        if ((next->focusPolicy() & Qt::TabFocus) && next->isEnabled() && next->isVisibleTo(&page) &&
            !qobject_cast<QGroupBox*>(next))
            return next->setFocus(Qt::TabFocusReason);
}
}  // namespace

CDVTPropertySheet::CDVTPropertySheet(Kind kind, const QString& caption, QWidget* parent, int firstPage)
    : QDialog(parent), m_kind(kind), m_firstPage(firstPage) {
    setWindowTitle(caption);

    m_header = new QWidget;
    auto* header = new QWidget;
    header->setMinimumHeight(kHeaderHeight);
    header->setAutoFillBackground(true);
    header->setBackgroundRole(QPalette::Base);
    m_picture = new QLabel;
    m_picture->setFixedWidth(37);
    m_picture->setAlignment(Qt::AlignTop);
    m_title = new QLabel;
    QFont bold = font();
    bold.setBold(true);
    m_title->setFont(bold);
    m_subtitle = new QLabel;
    m_subtitle->setWordWrap(true);
    m_subtitle->setAlignment(Qt::AlignTop);
    for (QLabel* label : {m_title, m_subtitle}) {
        // Plain text, so that a title with angle brackets isn't taken for markup.
        label->setTextFormat(Qt::PlainText);
        // Text is the palette's partner of the Base background set above; the default window
        // colour might not stand out from it.
        label->setForegroundRole(QPalette::Text);
    }
    auto* texts = new QVBoxLayout;
    texts->setSpacing(2);
    texts->addWidget(m_title);
    texts->addWidget(m_subtitle, 1);
    auto* band = new QHBoxLayout(header);
    band->setContentsMargins(10, 10, 10, 6);
    band->setSpacing(10);
    band->addWidget(m_picture);
    band->addLayout(texts, 1);

    auto* line = new QFrame;
    line->setFrameStyle(QFrame::HLine | QFrame::Sunken);
    auto* top = new QVBoxLayout(m_header);
    top->setContentsMargins(0, 0, 0, 0);
    top->setSpacing(0);
    top->addWidget(header);
    top->addWidget(line);
    m_header->hide();
    m_tabs = new QTabBar;
    // Wizards have the tab bar too, merely hidden, so AddPage and SetActivePage need no special
    // case.
    m_tabs->setVisible(kind == Kind::Tabs);
    m_stack = new QStackedWidget;

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Cancel);
    auto* bottom = new QHBoxLayout;
    bottom->addStretch();
    if (kind == Kind::Wizard) {
        m_back = new QPushButton("< &Back");
        m_next = new QPushButton("&Next >");
        m_finish = new QPushButton("&Finish");
        for (QPushButton* button : {m_back, m_next, m_finish}) bottom->addWidget(button);
        connect(m_back, &QPushButton::clicked, this, [this] { Back(); });
        connect(m_next, &QPushButton::clicked, this, [this] { Next(); });
        connect(m_finish, &QPushButton::clicked, this, [this] { Confirm(); });
        SetWizardButtons(false, true, false);
    } else {
        buttons->setStandardButtons(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
        // In a tabbed sheet m_finish is the OK button, so SetFinishText works for both kinds.
        m_finish = buttons->button(QDialogButtonBox::Ok);
        connect(buttons, &QDialogButtonBox::accepted, this, [this] { Confirm(); });
        // The bar has already moved when this signal comes. If the page in front refuses, the bar
        // is set back with its signals blocked, or it would ask for another change.
        connect(m_tabs, &QTabBar::currentChanged, this, [this](int index) {
            if (SetActivePage(index)) return;
            const QSignalBlocker quiet(m_tabs);
            m_tabs->setCurrentIndex(m_active);
        });
        for (const auto& [keys, step] : {std::pair{"Ctrl+Tab", 1}, {"Ctrl+Shift+Tab", -1}})
            connect(new QShortcut(QKeySequence(keys), this), &QShortcut::activated, this, [this, step = step] {
                const int count = m_tabs->count();
                // Adding count keeps the sum from going negative: with 3 tabs, one step back from
                // tab 0 gives (0 - 1 + 3) % 3 = 2. The change then takes the same way as a click
                // on the tab.
                if (count > 0) m_tabs->setCurrentIndex((m_tabs->currentIndex() + step + count) % count);
            });
    }
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto* body = new QVBoxLayout;
    body->setContentsMargins(10, 8, 10, 10);
    body->setSpacing(8);
    body->addWidget(m_tabs);
    body->addWidget(m_stack, 1);
    bottom->addWidget(buttons);
    body->addLayout(bottom);
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->setSpacing(0);
    all->addWidget(m_header);
    all->addLayout(body, 1);
    if (kind == Kind::Wizard) m_buttons = {m_back, m_next, m_finish};
    // Cancel follows the wizard's buttons; a tabbed sheet has OK and Cancel here. AddPage uses the
    // list to place each new page before the buttons in the tab order.
    m_buttons += buttons->buttons();
}

void CDVTPropertySheet::AddPage(CDVPropertyPage* page) {
    GiveMnemonics(*page, m_kind == Kind::Wizard ? "bnf" : "");  // Back, Next, Finish
    m_pages.append(page);
    m_stack->addWidget(new PageArea(page));
    PutBeforeInTabOrder(*page, m_buttons);
    // The first tab added becomes current at once, and its signal would activate the page before
    // the dialog is shown.
    const QSignalBlocker quiet(m_tabs);
    m_tabs->addTab(page->Caption());
}

void CDVTPropertySheet::SetHeader(const QString& title, const QString& subtitle, const QPixmap& picture) {
    m_header->setVisible(!title.isEmpty());
    m_title->setText(title);
    m_subtitle->setText(subtitle);
    m_picture->setPixmap(picture);
}

bool CDVTPropertySheet::SetActivePage(int index) {
    // These limits also stop the wizard's steps: Back on page 0 asks for -1, Next on the last page
    // asks for one too many, and the sheet stays as it is.
    if (index < 0 || index >= m_pages.size()) return false;
    // The page already in front is not asked to leave itself.
    if (index == m_active) return true;
    if (m_active >= 0 && !m_pages[m_active]->OnKillActive()) return false;
    // Set before Activate, so a page that asks for ActivePage() while it fills itself gets its own
    // number.
    m_active = index;
    m_stack->setCurrentIndex(index);
    {
        const QSignalBlocker quiet(m_tabs);
        m_tabs->setCurrentIndex(index);
    }
    m_pages[index]->Activate();
    // Comes after Activate, since filling the page may enable or hide controls.
    if (m_kind == Kind::Wizard) FocusFirstControl(*m_pages[index]);
    return true;
}

void CDVTPropertySheet::SetWizardButtons(bool back, bool next, bool finish) {
    // Tabbed sheets have no Back button, so the call does nothing there.
    if (!m_back) return;
    m_back->setEnabled(back);
    m_next->setEnabled(next);
    m_next->setVisible(!finish);
    m_finish->setVisible(finish);
    (finish ? m_finish : m_next)->setDefault(true);
}

void CDVTPropertySheet::SetBackText(const QString& text) {
    if (m_back) m_back->setText(text);
}

void CDVTPropertySheet::SetFinishText(const QString& text) {
    if (m_finish) m_finish->setText(text);
}

void CDVTPropertySheet::setVisible(bool visible) {
    // True on the first show only: the page is filled before the dialog is fitted to the screen
    // and appears. A later show keeps the page that was in front.
    if (visible && m_active < 0) {
        SetActivePage(m_firstPage);
        FitToScreen(*this);
    }
    QDialog::setVisible(visible);
}

bool CDVTPropertySheet::ApplyPages() {
    for (int i = 0; i < m_pages.size(); ++i) {
        // WasShown is asked first, so ApplyPage never reads controls that were not filled. Pages
        // before a failing one stay applied.
        if (!m_pages[i]->WasShown() || m_pages[i]->ApplyPage()) continue;
        // The front page is asked again here and may keep its place; the sheet stays open either
        // way.
        SetActivePage(i);
        return false;
    }
    return true;
}

void CDVTPropertySheet::Back() {
    if (m_pages[m_active]->OnWizardBack()) SetActivePage(m_active - 1);
}

void CDVTPropertySheet::Next() {
    if (m_pages[m_active]->OnWizardNext()) SetActivePage(m_active + 1);
}

void CDVTPropertySheet::Confirm() {
    if (m_active < 0 || !m_pages[m_active]->OnKillActive()) return;
    // A wizard asks just its front page to finish and doesn't call ApplyPage, so its pages must
    // save their work from OnWizardFinish. A tabbed sheet applies the pages that were shown.
    if (m_kind == Kind::Wizard ? m_pages[m_active]->OnWizardFinish() : ApplyPages()) accept();
}
