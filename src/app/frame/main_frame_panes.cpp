#include <QChildEvent>
#include <QDockWidget>
#include <QTabBar>
#include <QToolBar>

#include "app/controls/dialog_parts.h"
#include "app/controls/house_style.h"
#include "app/frame/main_frame.h"
#include "platform/paths.h"
#include "platform/registry.h"

namespace {

constexpr int kProperties = 1, kPenset = 2, kGroups = 3, kWorkOrder = 4, kColor = 5;
constexpr int kTextNoPenset = 135, kTextColor = 126;
constexpr char kLayoutKey[] = "Software\\Dravik\\Dravik\\DVEditorLayoutServer2";
constexpr char kLayoutValue[] = "Layout";

constexpr char kPaneSheet[] = R"(
QDockWidget { color: #3d4853; font-weight: bold; }
QDockWidget::title { background: #dde3e8; padding: 4px 6px; }
QDockWidget::close-button, QDockWidget::float-button { border: none; padding: 0; icon-size: 14px; }
QDockWidget::close-button:hover, QDockWidget::float-button:hover { background: #c9d6e1; border-radius: 2px; }
)";
/// Of the panes that share a place.
constexpr char kTabSheet[] = R"(
QTabBar::tab { background: #dde3e8; color: #3d4853; border: none; border-right: 1px solid #c3ccd4;
    border-bottom: 2px solid transparent; padding: 4px 8px 3px 8px; }
QTabBar::tab:hover { background: #e9eef2; }
QTabBar::tab:selected { background: white; color: #1f2933; border-bottom-color: #1f6fb2; }
)";

struct PaneTable {
    int id, titleId;
    const char* icon;
    bool floats;
};
const PaneTable kPanes[] = {{kProperties, 122, "properties", false}, {kPenset, kTextNoPenset, "penset", true},
                            {kGroups, 124, "groups", false},         {kWorkOrder, 125, "work-order", false},
                            {kColor, kTextColor, "colour", true}};

}  // namespace

// At the left, above: properties, groups and work order; below: pen set and colours. A pane that no room brought isn't there.
void CDVMainFrame::MakePanes() {
    QDockWidget *above = nullptr, *below = nullptr;
    setDockOptions(AnimatedDocks | AllowNestedDocks | AllowTabbedDocks);
    setTabPosition(Qt::AllDockWidgetAreas, QTabWidget::South);
    for (const PaneTable& table : kPanes) {
        if (!m_parts.panes.contains(table.id)) continue;
        auto* dock = new QDockWidget(ResText(table.titleId), this);
        dock->setObjectName("pane" + QString::number(table.id));
        dock->setWindowIcon(HouseIcon(table.icon));
        dock->setStyleSheet(kPaneSheet);
        if (!table.floats) dock->setFeatures(QDockWidget::DockWidgetClosable | QDockWidget::DockWidgetMovable);
        m_panes[table.id].dock = dock;
        QDockWidget*& first = table.id == kPenset || table.id == kColor ? below : above;
        addDockWidget(Qt::LeftDockWidgetArea, dock);
        if (first) tabifyDockWidget(first, dock);
        else first = dock;
        connect(dock, &QDockWidget::visibilityChanged, this, [this, id = table.id](bool visible) {
            if (visible) FillPane(id);
        });
    }
    if (HasPane(kGroups)) m_panes[kGroups].dock->raise();
    if (above) resizeDocks({above}, {260}, Qt::Horizontal);
}

// The window makes the tabs of its panes by itself, whenever it needs some.
void CDVMainFrame::childEvent(QChildEvent* event) {
    QMainWindow::childEvent(event);
    if (event->type() == QEvent::ChildPolished)
        if (auto* tabs = qobject_cast<QTabBar*>(event->child()); tabs && tabs->styleSheet().isEmpty())
            tabs->setStyleSheet(kTabSheet);
}

void CDVMainFrame::FillPane(int id) {
    const auto found = m_panes.find(id);
    if (found == m_panes.end() || found->second.content || m_closing) return;
    Pane& pane = found->second;
    pane.content = m_parts.panes.at(id)(*this);
    if (!pane.content) return;
    pane.dock->setWidget(pane.content->Widget());
    if (id == kPenset && m_showPenset) m_showPenset(*pane.content);
    if (id != kPenset && m_showJob) m_showJob(*pane.content);
}

IFramePane* CDVMainFrame::PaneContent(int id) const {
    const auto found = m_panes.find(id);
    return found == m_panes.end() ? nullptr : found->second.content.get();
}

bool CDVMainFrame::IsPaneOpen(int id) const {
    const auto found = m_panes.find(id);
    return found != m_panes.end() && !found->second.dock->isHidden();
}

void CDVMainFrame::ShowPane(int id) {
    if (id < kProperties || id > kColor) id = kProperties;
    if (!HasPane(id)) return;
    QDockWidget* dock = m_panes[id].dock;
    dock->show();
    dock->raise();
}

void CDVMainFrame::TogglePane(int id) {
    if (IsPaneOpen(id))
        m_panes[id].dock->hide();
    else
        ShowPane(id);
}

void CDVMainFrame::UpdateJobSettingsPane(_tagJobSettings* settings, CJobFileDef* file, JobFileList* files, int index,
                                         const std::string& path) {
    m_showJob = [=](IFramePane& pane) { pane.UpdateFromJob(settings, file, files, index, path); };
    for (int id : {kProperties, kColor})
        if (IFramePane* pane = PaneContent(id)) m_showJob(*pane);
    if (!HasPane(kColor)) return;
    const std::string name = settings ? GetFilePart(path, FilePart::Name) : std::string();
    m_panes[kColor].dock->setWindowTitle(ResText(kTextColor) + (name.empty() ? "" : " - " + QString::fromStdString(name)));
}

void CDVMainFrame::UpdatePensetPane(_tagStructPenSet* penSet, const _tagStructPenSet* drawingPens, const std::string& path) {
    if (!HasPane(kPenset)) return;
    m_panes[kPenset].dock->setWindowTitle(path.empty() ? ResText(kTextNoPenset)
                                                       : QString::fromStdString(GetFilePart(path, FilePart::Name)));
    const bool whole = penSet && drawingPens;
    m_showPenset = [=](IFramePane& pane) { pane.SetPenSet(whole ? penSet : nullptr, whole ? drawingPens : nullptr); };
    if (IFramePane* pane = PaneContent(kPenset)) m_showPenset(*pane);
}

void CDVMainFrame::LoadPensetIntoPane(const std::string& path) {
    IFramePane* pane = PaneContent(kPenset);
    if (!pane) return;
    pane->SetPenSet(nullptr, nullptr);
    pane->LoadPenSetFile(path);
}

bool CDVMainFrame::AddWorkOrderToPane(std::unique_ptr<_tagMOSectionInfo> set) {
    FillPane(kWorkOrder);
    IFramePane* pane = PaneContent(kWorkOrder);
    return pane && pane->AddSet(std::move(set));
}

/// A layout fits the panes that it was made with: new ones begin at their own places.
int CDVMainFrame::LayoutVersion() const {
    int version = 0;
    for (const auto& [id, pane] : m_panes) version |= 1 << id;
    return version;
}

void CDVMainFrame::LoadLayout() {
    CRegistryKey key;
    if (!key.SetKey(kLayoutKey, false)) return;
    const std::string layout = key.ReadBinary(kLayoutValue);
    if (!layout.empty()) restoreState(QByteArray::fromStdString(layout), LayoutVersion());
}

void CDVMainFrame::SaveLayout() const {
    CRegistryKey key;
    if (key.SetKey(kLayoutKey, true)) key.WriteBinary(kLayoutValue, saveState(LayoutVersion()).toStdString());
}
