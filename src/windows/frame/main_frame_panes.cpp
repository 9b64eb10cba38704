/*
 * Docks the panes at the left of the main window, fills them late and keeps their arrangement in
 * the registry. MakePanes makes an empty dock for each listed pane that m_parts offers; when a
 * dock becomes visible, its signal leads to FillPane, which makes the content. The update methods
 * for job and pen set store their data as functions, m_showJob and m_showPenset, so that a pane
 * filled later still gets the newest state. LoadLayout needs the docks of MakePanes, because
 * restoreState finds them by name and LayoutVersion is built from them.
 */
#include <QChildEvent>
#include <QDockWidget>
#include <QScreen>
#include <QTabBar>
#include <QToolBar>
#include <algorithm>

#include "core/text_ids.h"
#include "platform/paths.h"
#include "platform/registry.h"
#include "records/work_order.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/house_style.h"
#include "windows/frame/main_frame.h"

namespace {

constexpr int kTextNoPenset = 135, kTextColorProperties = 126;
constexpr char kLayoutKey[] = "Software\\Dravik\\Dravik\\DVEditorLayoutServer2";
constexpr char kLayoutValue[] = "Layout";

constexpr char kPaneSheet[] = R"(
QDockWidget { color: #3d4853; font-weight: bold; }
QDockWidget::title { background: #dde3e8; padding: 4px 6px; }
QDockWidget::close-button, QDockWidget::float-button { border: none; padding: 0; icon-size: 14px; }
QDockWidget::close-button:hover, QDockWidget::float-button:hover { background: #c9d6e1; border-radius: 2px; }
)";
/// The look of the tabs of panes that share a place.
constexpr char kTabSheet[] = R"(
QTabBar::tab { background: #dde3e8; color: #3d4853; border: none; border-right: 1px solid #c3ccd4;
    border-bottom: 2px solid transparent; padding: 4px 8px 3px 8px; }
QTabBar::tab:hover { background: #e9eef2; }
QTabBar::tab:selected { background: white; color: #1f2933; border-bottom-color: #1f6fb2; }
)";

struct PaneTable {
    Pane id;
    int titleId;
    const char* icon;
    bool floats;
};
// The order counts: the first pane present in each group is the one that the others join as tabs.
// Without Properties, Groups takes that part.
const PaneTable kPanes[] = {
    {Pane::Properties, kTextProperties, "properties", false},
    {Pane::Penset, kTextNoPenset, "penset", true},
    {Pane::Groups, 124, "groups", false},
    {Pane::WorkOrder, 125, "work-order", false},
    {Pane::Color, kTextColorProperties, "colour", true},
};

}  // namespace

// At the left, above: properties, groups and work order; below: pen set and colours. A pane that no room brought isn't
// there.
void CDVMainFrame::MakePanes() {
    QDockWidget *above = nullptr, *below = nullptr;
    setDockOptions(AnimatedDocks | AllowNestedDocks | AllowTabbedDocks);
    setTabPosition(Qt::AllDockWidgetAreas, QTabWidget::South);
    for (const PaneTable& table : kPanes) {
        if (!m_parts.panes.contains(table.id)) continue;
        auto* dock = new QDockWidget(ResText(table.titleId), this);
        // saveState and restoreState know a dock by this name, so a changed number of a pane would
        // part it from its stored place.
        dock->setObjectName("pane" + QString::number(static_cast<int>(table.id)));
        dock->setWindowIcon(HouseIcon(table.icon));
        dock->setStyleSheet(kPaneSheet);
        // setFeatures replaces the whole set, so naming just these two takes the floating away.
        if (!table.floats) dock->setFeatures(QDockWidget::DockWidgetClosable | QDockWidget::DockWidgetMovable);
        m_panes[table.id].dock = dock;
        // A reference to one of the two pointers: the assignment below thereby sets above or below
        // itself.
        QDockWidget*& first = table.id == Pane::Penset || table.id == Pane::Color ? below : above;
        addDockWidget(Qt::LeftDockWidgetArea, dock);
        if (first) tabifyDockWidget(first, dock);
        else first = dock;
        // Qt also sends this when a tab is selected, so a pane behind another tab stays empty
        // until somebody turns to it.
        connect(dock, &QDockWidget::visibilityChanged, this, [this, id = table.id](bool visible) {
            if (visible) FillPane(id);
        });
    }
    if (HasPane(Pane::Groups)) m_panes[Pane::Groups].dock->raise();
    else if (above) above->raise();
    // The window will fill the screen; the names and paths of drawings are long.
    if (above) resizeDocks({above}, {std::clamp(screen()->availableSize().width() / 5, 260, 420)}, Qt::Horizontal);
}

// The window makes the tabs of its panes by itself, whenever it needs some.
void CDVMainFrame::childEvent(QChildEvent* event) {
    QMainWindow::childEvent(event);
    // At ChildAdded the child may still be under construction and the cast would fail; once
    // polished it is a whole QTabBar.
    if (event->type() == QEvent::ChildPolished)
        if (auto* tabs = qobject_cast<QTabBar*>(event->child()); tabs && tabs->styleSheet().isEmpty())
            tabs->setStyleSheet(kTabSheet);
}

// May be called repeatedly: a pane that has content, or isn't there, is left alone, and nothing
// new is made while the window closes.
void CDVMainFrame::FillPane(Pane id) {
    const auto found = m_panes.find(id);
    if (found == m_panes.end() || found->second.content || m_closing) return;
    PaneWindow& pane = found->second;
    pane.content = m_parts.panes.at(id)(*this);
    // Without content the dock stays empty, and the next call tries again.
    if (!pane.content) return;
    pane.dock->setWidget(pane.content->Widget());
    // Catches up on what was set before the content existed. The pen set pane gets the pens, the
    // others the job.
    if (id == Pane::Penset && m_showPenset) m_showPenset(*pane.content);
    if (id != Pane::Penset && m_showJob) m_showJob(*pane.content);
}

// Null has two meanings: no such pane, or one that hasn't been filled yet.
IFramePane* CDVMainFrame::PaneContent(Pane id) const {
    const auto found = m_panes.find(id);
    return found == m_panes.end() ? nullptr : found->second.content.get();
}

// isHidden tells whether the dock itself was hidden, not whether it can be seen: a pane behind
// another tab counts as open.
bool CDVMainFrame::IsPaneOpen(Pane id) const {
    const auto found = m_panes.find(id);
    return found != m_panes.end() && !found->second.dock->isHidden();
}

// show alone would leave the pane behind the tab that is in front. Becoming visible also fills it.
void CDVMainFrame::ShowPane(Pane id) {
    if (!HasPane(id)) return;
    QDockWidget* dock = m_panes[id].dock;
    dock->show();
    dock->raise();
}

void CDVMainFrame::TogglePane(Pane id) {
    if (IsPaneOpen(id))
        m_panes[id].dock->hide();
    else
        ShowPane(id);
}

void CDVMainFrame::UpdateJobSettingsPane(_tagJobSettings* settings, CJobFileDef* file, JobFileList* files, int index,
                                         const std::string& path) {
    // The path is copied but the pointers are not: what they point to must live until the next
    // call replaces this function, since FillPane may run it much later.
    m_showJob = [=](IFramePane& pane) { pane.UpdateFromJob(settings, file, files, index, path); };
    for (Pane id : {Pane::Properties, Pane::Color})
        if (IFramePane* pane = PaneContent(id)) m_showJob(*pane);
    if (!HasPane(Pane::Color)) return;
    const std::string name = settings ? GetFilePart(path, FilePart::Name) : std::string();
    m_panes[Pane::Color].dock->setWindowTitle(ResText(kTextColorProperties) +
                                              (name.empty() ? "" : " - " + QString::fromStdString(name)));
}

void CDVMainFrame::UpdatePensetPane(_tagStructPenSet* penSet, const _tagStructPenSet* drawingPens,
                                    const std::string& path) {
    if (!HasPane(Pane::Penset)) return;
    m_panes[Pane::Penset].dock->setWindowTitle(path.empty() ? ResText(kTextNoPenset)
                                                       : QString::fromStdString(GetFilePart(path, FilePart::Name)));
    // The pane gets both pen sets or neither; if one is missing, both pointers are null and only
    // the path is handed on.
    const bool whole = penSet && drawingPens;
    m_showPenset = [=](IFramePane& pane) {
        pane.SetPenSet(whole ? penSet : nullptr, whole ? drawingPens : nullptr, path);
    };
    if (IFramePane* pane = PaneContent(Pane::Penset)) m_showPenset(*pane);
}

void CDVMainFrame::LoadPensetIntoPane(const std::string& path) {
    IFramePane* pane = PaneContent(Pane::Penset);
    if (!pane) return;
    pane->SetPenSet(nullptr, nullptr, {});
    pane->LoadPenSetFile(path);
}

bool CDVMainFrame::AddWorkOrderToPane(std::unique_ptr<_tagMOSectionInfo> set) {
    // The pane may never have been visible, and then has no content to take the set. If there
    // still is none, the set is destroyed on return and the answer is false.
    FillPane(Pane::WorkOrder);
    IFramePane* pane = PaneContent(Pane::WorkOrder);
    return pane && pane->AddSet(std::move(set));
}

// Doesn't fill the pane: one without content holds no set, so the answer is false.
bool CDVMainFrame::IsSetOfWorkOrder(const std::string& jobPath) {
    const IFramePane* pane = PaneContent(Pane::WorkOrder);
    return pane && pane->HasSet(jobPath);
}

/// A layout fits the panes that it was made with: new ones begin at their own places.
int CDVMainFrame::LayoutVersion() const {
    int version = 0;
    // One bit for each pane, so the number depends on which panes exist and not on their order:
    // panes 0, 1 and 3 give 1 | 2 | 8 = 11.
    for (const auto& [id, pane] : m_panes) version |= 1 << static_cast<int>(id);
    return version;
}

void CDVMainFrame::LoadLayout() {
    CRegistryKey key;
    if (!key.SetKey(kLayoutKey, false)) return;
    const std::string layout = key.ReadBinary(kLayoutValue);
    // restoreState refuses a layout stored with another version; the docks then stay where
    // MakePanes put them.
    if (!layout.empty()) restoreState(QByteArray::fromStdString(layout), LayoutVersion());
}

void CDVMainFrame::SaveLayout() const {
    CRegistryKey key;
    if (key.SetKey(kLayoutKey, true)) key.WriteBinary(kLayoutValue, saveState(LayoutVersion()).toStdString());
}
