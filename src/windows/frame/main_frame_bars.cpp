#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QKeyEvent>
#include <QMenuBar>
#include <QShortcut>
#include <QToolBar>
#include <QToolButton>
#include <QToolTip>
#include <algorithm>

#include "windows/controls/dialog_parts.h"
#include "windows/controls/house_style.h"
#include "windows/frame/main_frame.h"

// Each action carries the number of its command; several actions may have the same one.

namespace {

constexpr int kFirstRecentJob = 44000, kFirstRecentPenset = 44021;
constexpr int kFirstDocument = 45000, kMaxDocuments = 25, kFixedWindowItems = 4;
constexpr size_t kFewestRecent = 2;

/// Flat buttons that light up as rounded fields.
constexpr char kBarSheet[] = R"(
QToolBar { border: none; border-bottom: 1px solid #d3dae0; padding: 2px 4px; spacing: 2px; background: #f6f8f9; }
QToolBar::separator { background: #cbd3da; width: 1px; margin: 5px 4px; }
QToolButton { border: 1px solid transparent; border-radius: 3px; padding: 3px 6px; background: transparent; }
QToolButton:hover { background: #e1edf8; border-color: #9dbdd8; }
QToolButton:focus { border-color: #9dbdd8; }
QToolButton:checked { background: #cfe1f1; border-color: #7fabd0; }
QToolButton:pressed, QToolButton:open { background: #bfd7ec; border-color: #7fabd0; }
QToolButton[popupMode="1"] { padding-right: 18px; }
QToolButton::menu-button { border: none; width: 16px; }
QToolButton::menu-button:hover { background: #c9dff1; }
#qt_toolbar_ext_button { padding: 0; border-color: #cbd3da; qproperty-icon: url(:/house/icons/more.svg); }
)";

QString MenuText(QString text) { return text.replace('&', "&&"); }

/// Menus and dialogs take the pointer along: a button may still believe that it is there.
void DropStaleHover(const QToolBar& bar) {
    for (auto* button : bar.findChildren<QToolButton*>())
        if (button->underMouse() && !button->rect().contains(button->mapFromGlobal(QCursor::pos()))) {
            button->setAttribute(Qt::WA_UnderMouse, false);
            button->update();
        }
}

}  // namespace

QAction* CDVMainFrame::MakeAction(const MenuEntry& entry, QObject* parent) {
    auto* action = new QAction(entry.text ? QString::fromUtf8(entry.text) : ResText(entry.id), parent);
    if (entry.icon) action->setIcon(HouseIcon(entry.icon));
    action->setData(entry.id);
    action->setMenuRole(QAction::NoRole);
    connect(action, &QAction::triggered, this, [this, id = entry.id] { RunCommand(id); });
    return action;
}

void CDVMainFrame::FillMenu(QMenu& menu, std::span<const MenuEntry> entries) {
    for (const MenuEntry& entry : entries)
        if (!entry.items.empty())
            menu.addMenu(MakeSubMenu(entry, &menu));
        else if (entry.id == 0)
            menu.addSeparator();
        else
            menu.addAction(MakeAction(entry, &menu));
    GiveMnemonics(menu);
    menu.installEventFilter(this);
    connect(&menu, &QMenu::aboutToShow, this, [this, &menu] { ShowState(menu.actions()); });
}

QMenu* CDVMainFrame::MakeSubMenu(const MenuEntry& entry, QWidget* parent) {
    auto* menu = new QMenu(QString::fromUtf8(entry.text), parent);
    if (entry.icon) menu->setIcon(HouseIcon(entry.icon));
    menu->menuAction()->setData(entry.id);
    FillMenu(*menu, entry.items);
    if (entry.id == kMenuSendTo) m_sendTo = menu;
    if (entry.id == kMenuRecentJobs)
        connect(menu, &QMenu::aboutToShow, this, [=, this] { FillRecentMenu(*menu, m_recentJobs, kFirstRecentJob); });
    if (entry.id == kMenuRecentPensets)
        connect(menu, &QMenu::aboutToShow, this,
                [=, this] { FillRecentMenu(*menu, m_recentPensets, kFirstRecentPenset); });
    if (entry.id == kMenuWindow) connect(menu, &QMenu::aboutToShow, this, [=, this] { FillWindowMenu(*menu); });
    return menu;
}

void CDVMainFrame::MakeBars() {
    for (const MenuEntry& menu : kMenuBar) menuBar()->addMenu(MakeSubMenu(menu, menuBar()));
    menuBar()->setAccessibleName(ResText(118));
    for (const ToolbarTable& table : kToolbars) MakeToolbar(table);
    MakeKeys();
    // Whatever happened has been handled then. The states are cheap to ask, and unchanged ones paint nothing.
    connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, this,
            &CDVMainFrame::ShowToolbarStates);
}

void CDVMainFrame::MakeToolbar(const ToolbarTable& table) {
    const bool main = table.id == CommandBar::Main;
    auto* bar = new QToolBar(ResText(table.nameId), this);
    bar->setObjectName("toolbar" + QString::number(static_cast<int>(table.id)));
    bar->setToolButtonStyle(main ? Qt::ToolButtonTextBesideIcon : Qt::ToolButtonTextUnderIcon);
    bar->setIconSize(QSize(24, 24));
    bar->setStyleSheet(kBarSheet);
    for (const ToolbarEntry& entry : table.buttons) {
        if (entry.button.id == 0) {
            bar->addSeparator();
            continue;
        }
        QAction* action = MakeAction(entry.button, bar);
        bar->addAction(action);
        auto* button = qobject_cast<QToolButton*>(bar->widgetForAction(action));
        button->setFocusPolicy(Qt::TabFocus);
        button->installEventFilter(this);
        if (entry.menu.empty()) continue;
        auto* menu = new QMenu(bar);
        FillMenu(*menu, entry.menu);
        action->setMenu(menu);
        button->setPopupMode(QToolButton::MenuButtonPopup);
    }
    if (table.id == CommandBar::Job) addToolBarBreak();
    addToolBar(bar);
    m_toolbars[table.id] = bar;
}

void CDVMainFrame::MakeKeys() {
    connect(new QShortcut(QKeySequence("F6"), this), &QShortcut::activated, this, &CDVMainFrame::FocusNextToolbar);
    for (const KeyEntry& entry : kKeys)
        connect(new QShortcut(QKeySequence(entry.key), this), &QShortcut::activated, this, [this, &entry] {
            for (int command : entry.commands)
                if (command != 0 && GetCommandState(command).enabled) {
                    RunCommand(command);
                    return;
                }
        });
}

// Tab stays in the document, so there is a key for the way to the toolbars, and from the last one back.
void CDVMainFrame::FocusNextToolbar() {
    const QWidget* const now = focusWidget();
    auto next = std::ranges::find_if(m_toolbars, [now](const auto& bar) { return bar.second->isAncestorOf(now); });
    for (next = next == m_toolbars.end() ? m_toolbars.begin() : std::next(next); next != m_toolbars.end(); ++next) {
        if (!next->second->isVisible()) continue;
        for (QAction* action : next->second->actions())
            if (auto* button = qobject_cast<QToolButton*>(next->second->widgetForAction(action));
                button && button->isVisible() && button->isEnabled())
                return button->setFocus(Qt::TabFocusReason);
    }
    FocusDocument();
}

void CDVMainFrame::FocusDocument() {
    if (DocumentWindow* window = m_documents.ActiveWindow()) window->setFocus(Qt::OtherFocusReason);
}

bool CDVMainFrame::eventFilter(QObject* object, QEvent* event) {
    // In a menu only what can't be chosen has something to tell.
    if (auto* menu = event->type() == QEvent::ToolTip ? qobject_cast<QMenu*>(object) : nullptr) {
        const auto* help = static_cast<QHelpEvent*>(event);
        const QAction* action = menu->actionAt(help->pos());
        QToolTip::showText(help->globalPos(), action && !action->isEnabled() ? action->toolTip() : QString(), menu);
        return true;
    }
    auto* button = event->type() == QEvent::KeyPress ? qobject_cast<QToolButton*>(object) : nullptr;
    const int key = button ? static_cast<QKeyEvent*>(event)->key() : 0;
    if (key == Qt::Key_Escape) FocusDocument();
    else if (key == Qt::Key_Down && button->defaultAction()->menu()) button->showMenu();
    else if (key == Qt::Key_Return || key == Qt::Key_Enter) button->click();
    else return QMainWindow::eventFilter(object, event);
    return true;
}

CommandState CDVMainFrame::StateOf(const QAction& action) const {
    const int id = action.data().toInt();
    if (id == kMenuRecentJobs) return {m_recentJobs.Entries().size() >= kFewestRecent};
    if (id == kMenuRecentPensets) return {m_recentPensets.Entries().size() >= kFewestRecent};
    CommandState state = GetCommandState(id);
    // What opens a menu is of use as long as an entry of it is.
    if (!state.enabled && action.menu())
        state.enabled = std::ranges::any_of(action.menu()->actions(), [this](const QAction* item) {
            return !item->isSeparator() && StateOf(*item).enabled;
        });
    return state;
}

void CDVMainFrame::ShowState(const QList<QAction*>& actions) {
    for (QAction* action : actions) {
        if (action->isSeparator()) continue;
        const CommandState state = StateOf(*action);
        if (state.checked) action->setCheckable(true);
        action->setChecked(state.checked);
        action->setEnabled(state.enabled);
        const QString needs = state.enabled ? QString() : QString::fromStdString(state.needs);
        action->setToolTip(needs.isEmpty() ? QString() : action->iconText() + "\n" + needs);
        if (action->data().toInt() == kCmdTrackingPreferences) action->setVisible(state.enabled);
    }
}

void CDVMainFrame::ShowToolbarStates() {
    if (!isVisible() || QApplication::activeModalWidget()) return;
    for (const auto& [id, bar] : m_toolbars)
        if (bar->isVisible()) {
            ShowState(bar->actions());
            DropStaleHover(*bar);
        }
}

void CDVMainFrame::FillRecentMenu(QMenu& menu, const CMRUList& list, int firstCommand) {
    menu.clear();
    int command = firstCommand;
    for (const std::string& path : list.Entries()) {
        QAction* action = menu.addAction(MenuText(QString::fromStdString(path)));
        action->setData(command++);
        connect(action, &QAction::triggered, this, [this, path, jobs = firstCommand == kFirstRecentJob] {
            if (jobs)
                OpenFilesInNewJob(path);
            else
                m_documents.OpenDocument(DocumentKind::Penset, path);
        });
    }
}

void CDVMainFrame::FillWindowMenu(QMenu& menu) {
    const QList<QAction*> items = menu.actions();
    for (qsizetype i = kFixedWindowItems; i < items.size(); ++i) delete items[i];
    if (!m_documents.Windows().empty()) menu.addSeparator();
    int command = kFirstDocument;
    for (DocumentWindow* window : m_documents.Windows()) {
        if (command == kFirstDocument + kMaxDocuments) break;
        QAction* action = menu.addAction(MenuText(window->FullTitle()));
        action->setData(command++);
        const bool active = window == m_documents.ActiveWindow();
        action->setCheckable(active);  // the others show no empty box
        action->setChecked(active);
        connect(action, &QAction::triggered, window, [this, window] { m_documents.Activate(window); });
    }
}

void CDVMainFrame::ShowToolbar(CommandBar bar, bool show) {
    if (show) m_barsOfDocument.insert(bar);
    else m_barsOfDocument.erase(bar);
    // A document without a bar of its own keeps the job's place free: the tabs must not move below the pointer.
    const bool none = m_barsOfDocument.empty();
    QToolBar* const job = m_toolbars.at(CommandBar::Job);
    if (none && job->minimumHeight() == 0) job->setMinimumHeight(job->sizeHint().height());
    for (QAction* action : job->actions()) action->setVisible(!none);
    if (!none) job->setMinimumHeight(0);
    for (const CommandBar each : {CommandBar::Job, CommandBar::Viewer, CommandBar::Monitor}) {
        const bool shown = m_barsOfDocument.contains(each) || (none && each == CommandBar::Job);
        if (m_toolbars.at(each)->isHidden() == shown) m_toolbars.at(each)->setVisible(shown);
    }
}
void CDVMainFrame::ShowJobToolbar(bool show) { ShowToolbar(CommandBar::Job, show); }
void CDVMainFrame::ShowViewerToolbar(bool show) { ShowToolbar(CommandBar::Viewer, show); }
void CDVMainFrame::ShowToolbar2505(bool show) { ShowToolbar(CommandBar::Monitor, show); }

QToolBar* CDVMainFrame::FindCommandBar(CommandBar bar) {
    const auto found = m_toolbars.find(bar);
    return found == m_toolbars.end() ? nullptr : found->second;
}
