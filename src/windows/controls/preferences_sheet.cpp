/*
 * Shows one page at a time beside a tree built from the pages' caption paths. An entry stores its
 * page's index in m_pages, or -1 when it only groups others. Clicks, shortcuts and SetActivePage
 * all change the tree's current item, whose signal leads to Select; that asks the page in front
 * for leave before it changes m_shown and m_active. OK and Apply ask the same page and then store
 * through ApplyAllPages.
 */
#include "windows/controls/preferences_sheet.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QPainter>
#include <QPushButton>
#include <QShortcut>
#include <QStackedWidget>
#include <QVBoxLayout>

#include "core/operator.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/page_area.h"

namespace {

constexpr int kPageRole = Qt::UserRole;
constexpr int kTextSaveFailed = 538;

class CaptionBar : public QWidget {
protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        // Solid for the left 55 percent, where the caption in the highlighted text colour begins,
        // then fading into the window colour.
        QLinearGradient fade(rect().topLeft(), rect().topRight());
        fade.setColorAt(0, palette().color(QPalette::Highlight));
        fade.setColorAt(0.55, palette().color(QPalette::Highlight));
        fade.setColorAt(1, palette().color(QPalette::Window));
        painter.fillRect(rect(), fade);
    }
};

// For "Application::General" it finds or adds "Application", then "General" below it, and returns
// the latter. New entries count as groups until AddPage gives them an index.
QTreeWidgetItem* FindOrAddItem(QTreeWidgetItem* parent, QString path) {
    while (!path.isEmpty()) {
        const QString level = SplitPagePath(path);
        QTreeWidgetItem* found = nullptr;
        for (int i = 0; !found && i < parent->childCount(); ++i)
            if (parent->child(i)->text(0) == level) found = parent->child(i);
        if (!found) {
            found = new QTreeWidgetItem(parent, {level});
            found->setData(0, kPageRole, -1);
        }
        parent = found;
    }
    return parent;
}

}  // namespace

// A "::" separates only after an even number of backslashes. In "A\::B::C" the first has one and
// is passed over, the second has none: the result is "A::B" and the path keeps "C". The last level
// leaves the path empty, which ends the loop in FindOrAddItem.
QString SplitPagePath(QString& path) {
    for (qsizetype at = path.indexOf("::"); at >= 0; at = path.indexOf("::", at + 1)) {
        qsizetype slashes = 0;
        while (slashes < at && path[at - 1 - slashes] == '\\') ++slashes;
        if (slashes % 2 != 0) continue;
        QString level = path.left(at);
        path.remove(0, at + 2);
        return level.replace("\\::", "::").replace("\\\\", "\\");
    }
    return std::exchange(path, {});
}

CPreferencesFrm::CPreferencesFrm() {
    auto* bar = new CaptionBar;
    m_icon = new QLabel;
    m_caption = new QLabel;
    // Otherwise QLabel would guess the format and could take a caption with tags for rich text.
    m_caption->setTextFormat(Qt::PlainText);
    m_caption->setForegroundRole(QPalette::HighlightedText);
    QFont bold = font();
    bold.setBold(true);
    m_caption->setFont(bold);
    auto* row = new QHBoxLayout(bar);
    row->setContentsMargins(6, 4, 6, 4);
    row->addWidget(m_icon);
    row->addWidget(m_caption, 1);

    m_message = new QLabel;
    m_message->setAlignment(Qt::AlignCenter);
    m_message->setTextFormat(Qt::PlainText);
    m_stack = new QStackedWidget;
    m_stack->addWidget(m_message);

    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->setSpacing(8);
    all->addWidget(bar);
    all->addWidget(m_stack, 1);
}

void CPreferencesFrm::AddPage(CDVPropertyPage* page) {
    if (page->layout()) page->layout()->setContentsMargins(0, 0, 0, 0);
    m_stack->addWidget(new PageArea(page));
}

void CPreferencesFrm::SetCaption(const QString& text, const QIcon& icon) {
    m_caption->setText(text);
    m_icon->setPixmap(icon.pixmap(QSize(16, 16), devicePixelRatio()));
    m_icon->setVisible(!icon.isNull());
}

void CPreferencesFrm::ShowPage(CDVPropertyPage* page) {
    // QScrollArea puts its widget into a viewport, so the PageArea in the stack is two parents up.
    // This holds only for pages that came through AddPage.
    m_stack->setCurrentWidget(page->parentWidget()->parentWidget());  // its scroll area
}

void CPreferencesFrm::SetMsgText(const QString& text) {
    m_message->setText(text);
    m_stack->setCurrentWidget(m_message);
}

CPrefernecesSheet::CPrefernecesSheet(const QString& title, QWidget* parent, int firstPage)
    : QDialog(parent), m_firstPage(firstPage) {
    setWindowTitle(title);
    m_tree = new QTreeWidget;
    m_tree->setHeaderHidden(true);
    m_tree->setFixedWidth(std::max(150, m_tree->fontMetrics().horizontalAdvance("File Processing...") + 64));
    m_tree->setAccessibleName(title);
    m_frame = new CPreferencesFrm;
    m_buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    m_apply = m_buttons->addButton("&Apply", QDialogButtonBox::ApplyRole);
    m_apply->setEnabled(false);

    auto* row = new QHBoxLayout;
    row->addWidget(m_tree);
    row->addWidget(m_frame, 1);
    auto* all = new QVBoxLayout(this);
    all->addLayout(row, 1);
    all->addWidget(m_buttons);

    connect(m_tree, &QTreeWidget::currentItemChanged, this, [this](QTreeWidgetItem* item) {
        // When Select refuses, the tree has already moved on and must be set back to m_shown. That
        // raises this signal again, and the comparison with m_shown ends it there.
        if (!item || item == m_shown || Select(item)) return;
        // The tree is still busy with this change.
        QMetaObject::invokeMethod(this, [this] { m_tree->setCurrentItem(m_shown); }, Qt::QueuedConnection);
    });
    connect(new QShortcut(QKeySequence("Ctrl+Tab"), this), &QShortcut::activated, this, [this] { SelectNeighbour(1); });
    connect(new QShortcut(QKeySequence("Ctrl+Shift+Tab"), this), &QShortcut::activated, this,
            [this] { SelectNeighbour(-1); });
    // Only the page in front is asked; the others gave their consent in Select when they were
    // left.
    const auto isReady = [this] { return !m_active || m_active->OnKillActive(); };
    connect(m_buttons, &QDialogButtonBox::accepted, this, [this, isReady] {
        if (!isReady()) return;
        ApplyAllPages();
        accept();
    });
    connect(m_buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(m_apply, &QPushButton::clicked, this, [this, isReady] {
        if (isReady()) ApplyAllPages();
    });
}

void CPrefernecesSheet::AddPage(CDVPropertyPage* page, const QIcon& icon) {
    GiveMnemonics(*page, "a");  // Apply
    m_frame->AddPage(page);
    PutBeforeInTabOrder(*page, m_buttons->buttons());
    QTreeWidgetItem* item = FindOrAddItem(m_tree->invisibleRootItem(), page->Caption());
    // Read before the append, so the size is the index that this page is about to get.
    item->setData(0, kPageRole, static_cast<int>(m_pages.size()));
    item->setIcon(0, icon);
    m_pages.append(page);
    m_tree->expandAll();
    // QTreeView makes sizeHintForColumn protected, while it is public in the base class.
    const int widest =
        static_cast<const QAbstractItemView*>(m_tree)->sizeHintForColumn(0) + 2 * m_tree->frameWidth() + 4;
    // A fixed width is also the minimum width, so the tree grows with longer captions and never
    // shrinks.
    m_tree->setFixedWidth(std::max(m_tree->minimumWidth(), widest));
}

void CPrefernecesSheet::EnableApply(bool enable) { m_apply->setEnabled(enable); }

bool CPrefernecesSheet::SetActivePage(int index) {
    for (QTreeWidgetItemIterator it(m_tree); *it; ++it) {
        if ((*it)->data(0, kPageRole).toInt() != index) continue;
        m_tree->setCurrentItem(*it);
        // The signal has been handled by now, so m_shown tells whether the page in front gave way.
        return m_shown == *it;
    }
    return false;
}

void CPrefernecesSheet::setVisible(bool visible) {
    // Until an entry has been shown, opening picks the first page and the size; opening again
    // later keeps both as they were left.
    if (visible && !m_shown) {
        SetActivePage(m_firstPage);
        m_tree->setFocus();
        FitToScreen(*this);
    }
    QDialog::setVisible(visible);
}

bool CPrefernecesSheet::Select(QTreeWidgetItem* item) {
    // A refusal must come before any member changes, since the caller goes back to m_shown.
    if (m_active && !m_active->OnKillActive()) return false;
    m_shown = item;
    const int index = item->data(0, kPageRole).toInt();
    m_active = index < 0 ? nullptr : m_pages[index];
    if (m_active) {
        m_active->Activate();
        m_frame->ShowPage(m_active);
    } else {
        // Replaces in a copy, because the format is needed again for other entries.
        m_frame->SetMsgText(QString(m_emptyText).replace("%s", item->text(0)));
    }
    m_frame->SetCaption(item->text(0), item->icon(0));
    return true;
}

// Goes round at both ends: with five entries, one step back from 0 gives (0 - 1 + 5) % 5 = 4.
// Without adding the size the remainder would be negative. Entries without a page are visited too.
void CPrefernecesSheet::SelectNeighbour(int step) {
    QList<QTreeWidgetItem*> items;
    for (QTreeWidgetItemIterator it(m_tree); *it; ++it) items.append(*it);
    if (items.isEmpty()) return;
    m_tree->setCurrentItem(items[(items.indexOf(m_tree->currentItem()) + step + items.size()) % items.size()]);
}

// Pages that were never shown are skipped. A failure is told at once, before the next page is
// stored.
void CPrefernecesSheet::ApplyAllPages() {
    for (CDVPropertyPage* page : m_pages)
        if (page->WasShown() && !page->ApplyPage())
            AskOperator(kBoxOk | kBoxWarning, (ResText(kTextSaveFailed) + page->Failure()).toStdString());
}

// Does nothing for a page whose window is some other kind of dialog.
void MarkSheetChanged(const CDVPropertyPage& page) {
    if (auto* sheet = dynamic_cast<CPrefernecesSheet*>(page.window())) sheet->EnableApply(true);
}
