/*
 * Shows a job group as a tree in which the operator adds, removes and opens jobs. The tree itself
 * holds the group: its top item is the group, the children are sections, and their children are
 * jobs with the whole path as text. SaveGroup builds a CGroupManager from the tree, and Show
 * builds the tree from one that it has read. Beside the tree, m_group keeps the path, what is
 * remembered of the file and whether there are unsaved changes. NewGroup resets both, so Show sets
 * m_group after calling it.
 */
#include "windows/editor/job_groups_pane.h"

#include <QHeaderView>
#include <QMenu>
#include <QShortcut>
#include <QToolBar>
#include <QTreeWidget>
#include <QVBoxLayout>
#include <set>

#include "core/finished_files.h"
#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "core/utilities.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/busy_work.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_choosers.h"
#include "windows/controls/house_style.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/editor/group_file.h"

namespace {

constexpr int kTextAskSave = 240, kTextSaveAs = 443, kTextOpenGroup = 444, kTextNotLoaded = 445, kTextAddTitle = 446,
              kTextHasJob = 447, kTextOpen = 448, kTextDefault = 480, kTextJobs = 893, kTextClose = 3548,
              kTextLoad = 32857, kTextSave = 32858, kTextAdd = 32859, kTextDelete = 32882;
constexpr char kJobFilter[] =
    "Job Files (*.pjt, *.job) |*.pjt;*.job;|Dravik Job (*.pjt)|*.pjt;|Kestrin Job (*.job)|*.job;||";

// The view shortens long paths only when it draws them; the item's text stays whole and serves as
// the path.
std::string PathOf(const QTreeWidgetItem& job) { return job.text(0).toStdString(); }

/// The jobs that can't be found. A share that is away may take its time to say so.
std::set<std::string> FindMissing(const CGroupManager& group) {
    // As a set it counts a job that stands in two sections once, which is the number that
    // SaveGroup tells.
    std::set<std::string> missing;
    for (const CGroupManager::Section& section : group.sections)
        for (const std::string& job : section.jobs)
            if (!FileExists(job)) missing.insert(job);
    return missing;
}

}  // namespace

CJobGroupsPane::CJobGroupsPane(IMainFrame& frame) : m_frame(frame), m_tree(new QTreeWidget) {
    auto* bar = new QToolBar;
    bar->setIconSize({16, 16});
    bar->addAction(HouseIcon("open"), ResText(kTextLoad), this, [this] { LoadGroup(); });
    bar->addAction(HouseIcon("save"), ResText(kTextSave), this, [this] { SaveGroup(); });
    bar->addAction(HouseIcon("add"), ResText(kTextAdd), this, [this] { AddJob(); });
    m_delete = bar->addAction(HouseIcon("delete"), ResText(kTextDelete), this, [this] { Delete(); });

    m_tree->setHeaderHidden(true);
    m_tree->setAccessibleName(ResText(124));
    m_tree->setTextElideMode(Qt::ElideLeft);  // the end of a path tells the job
    m_tree->setContextMenuPolicy(Qt::CustomContextMenu);
    m_tree->setExpandsOnDoubleClick(false);
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins({});
    all->setSpacing(0);
    all->addWidget(bar);
    all->addWidget(m_tree, 1);

    connect(m_tree, &QTreeWidget::itemActivated, this, [this] { Open(); });
    connect(m_tree, &QTreeWidget::itemSelectionChanged, this, [this] { m_delete->setEnabled(SelectedJob()); });
    connect(m_tree, &QWidget::customContextMenuRequested, this, [this](const QPoint& place) { ShowMenu(place); });
    // Bound to the tree alone, so the Delete key keeps its own meaning while another widget has
    // the focus.
    connect(new QShortcut(QKeySequence::Delete, m_tree, nullptr, nullptr, Qt::WidgetShortcut), &QShortcut::activated,
            this, [this] { Delete(); });
    // Comes last because it fills m_tree and switches m_delete off; both have to exist by then.
    NewGroup();
}

void CJobGroupsPane::NewGroup() {
    m_tree->clear();
    // The other methods use the top item without a check, so the tree must not be left without
    // one.
    m_tree->addTopLevelItem(new QTreeWidgetItem({ResText(kTextDefault)}));
    m_tree->topLevelItem(0)->setIcon(0, HouseIcon("groups"));
    AddSection(ResText(kTextJobs));
    // Drops the path too, so the next save asks for a name. Unsaved changes are lost here without
    // a question; LoadGroup and CloseGroup call SaveModified first.
    m_group = {};
    m_delete->setEnabled(false);
}

QTreeWidgetItem* CJobGroupsPane::AddSection(const QString& name) {
    auto* section = new QTreeWidgetItem(m_tree->topLevelItem(0), {name});
    section->setIcon(0, HouseIcon("folder"));
    m_tree->expandAll();
    return section;
}

void CJobGroupsPane::AddItem(QTreeWidgetItem* section, const std::string& path, bool isThere) {
    const QString text = QString::fromStdString(path);
    auto* job = new QTreeWidgetItem(section, {text});
    job->setIcon(0, HouseIcon(isThere ? "job" : "warning"));
    job->setToolTip(0, isThere ? text : text + "\nThe file is missing.");
}

QTreeWidgetItem* CJobGroupsPane::SelectedJob() const {
    const auto selected = m_tree->selectedItems();
    // The depth tells what an item is: the group has no parent and a section no grandparent, so
    // both give null, as does an empty selection.
    return selected.isEmpty() || !selected[0]->parent() || !selected[0]->parent()->parent() ? nullptr : selected[0];
}

// ---- The group's file ----------------------------------------------------------------------------------------------

bool CJobGroupsPane::SaveModified() {
    if (!m_group.modified) return true;
    const std::string text = m_tree->topLevelItem(0)->text(0).toStdString() + ": " + LoadResString(kTextAskSave);
    const int answer = AskOperator(kBoxYesNoCancel | kBoxQuestion, text);
    // Yes counts only when the saving worked. Cancel and a failed save both give false, and the
    // caller has to leave the group as it is.
    return answer == kAnswerNo || (answer == kAnswerYes && SaveGroup());
}

void CJobGroupsPane::LoadGroup() {
    if (!SaveModified()) return;
    std::vector<std::string> files;
    if (!ShowOpenFilesDialog("Dravik Group (*.grp)|*.grp;||", LoadResString(kTextOpenGroup), this, files,
                             CSettingsManager().GetJobPath(), false, true) ||
        files.empty())
        return;
    // When the file can't be loaded, an empty group takes the place of the former one, whose
    // changes SaveModified has settled above.
    if (!Show(files[0])) NewGroup();
}

bool CJobGroupsPane::Show(const std::string& path) {
    CGroupManager group;
    SharedFile file;
    Status read;
    std::set<std::string> missing;
    // Only the file work is done in here, with its results in locals that are read right
    // afterwards; the tree isn't touched until the reading has succeeded.
    BusyWork(*this).Run([&] {
        // Remembered before the reading, so that a change made in between isn't taken for what was
        // read.
        file.Remember(path);
        read = group.ReadFile(path);
        missing = FindMissing(group);
    });
    if (!read) {
        AskOperator(kBoxOk | kBoxError, LoadResString(kTextNotLoaded) + "\n" + read.Failure().text);
        return false;
    }
    NewGroup();
    QTreeWidgetItem* const root = m_tree->topLevelItem(0);
    root->setText(0, QString::fromStdString(GetFilePart(path, FilePart::BareName)));
    root->setToolTip(0, QString::fromStdString(path));
    // NewGroup has put in a section of its own, which must not mix with those of the file.
    qDeleteAll(root->takeChildren());
    for (const CGroupManager::Section& section : group.sections) {
        QTreeWidgetItem* const item = AddSection(QString::fromStdString(section.name));
        for (const std::string& job : section.jobs) AddItem(item, job, !missing.contains(job));
    }
    m_tree->expandAll();
    m_group = {.path = path, .file = file};
    return true;
}

std::string CJobGroupsPane::AskGroupPath() {
    std::string chosen;
    int filter = 0;
    if (!ShowSaveFileDialog("Group File (*.grp) |*.grp;||", LoadResString(kTextSaveAs), this, chosen, filter,
                            CSettingsManager().GetJobPath()))
        return {};
    // The extension is forced: "plan" and "plan.txt" both become "plan.grp", which may be an
    // existing file that the dialog knew nothing of.
    const std::string path = GetPathWithoutExtension(chosen) + ".grp";
    // The dialog has asked about the name that was typed.
    return path == chosen || MayReplaceFile(path) ? path : std::string();
}

bool CJobGroupsPane::SaveGroup() {
    CGroupManager group;
    const QTreeWidgetItem* const root = m_tree->topLevelItem(0);
    for (int i = 0; i < root->childCount(); ++i) {
        const QTreeWidgetItem& section = *root->child(i);
        group.sections.push_back({section.text(0).toStdString(), {}});
        for (int j = 0; j < section.childCount(); ++j) group.sections.back().jobs.push_back(PathOf(*section.child(j)));
    }
    std::set<std::string> missing;
    BusyWork(*this).Run([&] { missing = FindMissing(group); });
    if (!missing.empty()) {
        // They may only be out of reach.
        const int answer = AskOperator(
            kBoxYesNoCancel | kBoxQuestion | kBoxDefault2,
            Format("%zu of the group's jobs can't be found. The first is\n%s\n\nRemove them from the group?",
                   missing.size(), missing.begin()->c_str()));
        if (answer == kAnswerCancel) return false;
        // The missing jobs are taken out of the group that will be written, not out of the tree;
        // Show rebuilds that from the file. After No they are written like the others.
        if (answer == kAnswerYes)
            for (auto& section : group.sections)
                std::erase_if(section.jobs, [&](const std::string& job) { return missing.contains(job); });
    }
    const std::string path = m_group.path.empty() ? AskGroupPath() : m_group.path;
    // The path is empty when the operator gave up choosing a name or didn't want to replace a
    // file; nothing has been written by then.
    if (path.empty() || !m_group.file.MayReplace(path)) return false;
    if (const Status written = group.WriteFile(path); !written) {
        AskOperator(kBoxOk | kBoxError, written.Failure().text);
        return false;
    }
    // Reading the new file back brings all in line: removed jobs leave the tree, the warning icons
    // are set afresh, and m_group gets the path and the state of the file just written. The save
    // counts as failed when this reading fails.
    return Show(path);
}

void CJobGroupsPane::CloseGroup() {
    if (SaveModified()) NewGroup();
}

// ---- Its jobs ------------------------------------------------------------------------------------------------------

void CJobGroupsPane::AddJob() {
    std::vector<std::string> files;
    if (!ShowOpenFilesDialog(kJobFilter, LoadResString(kTextAddTitle), this, files, CSettingsManager().GetJobPath(),
                             false, true) ||
        files.empty() || !IsJobFile(files[0]))
        return;
    const std::string& path = files[0];
    // Checked now, because WriteFile would later refuse the whole group for this one path.
    if (!CGroupManager::CanHold(path)) {
        AskOperator(kBoxOk | kBoxError, path + ": the path is too long for a job group.");
        return;
    }
    QTreeWidgetItem* const root = m_tree->topLevelItem(0);
    // New jobs go to the first section, whatever is selected. A loaded file may have had no
    // sections, and then one is made.
    QTreeWidgetItem* const section = root->childCount() > 0 ? root->child(0) : AddSection(ResText(kTextJobs));
    // Case is ignored, so "plan.pjt" and "PLAN.PJT" in the same folder are one job. Only the
    // section that would take the job is searched.
    for (int i = 0; i < section->childCount(); ++i)
        if (SameNoCase(PathOf(*section->child(i)), path)) {
            ShowMessage(LoadResString(kTextHasJob));
            return;
        }
    AddItem(section, path, true);
    section->setExpanded(true);
    m_tree->setCurrentItem(section->child(section->childCount() - 1));
    m_group.modified = true;
}

void CJobGroupsPane::Delete() {
    QTreeWidgetItem* const job = SelectedJob();
    if (!job) return;
    // Deleting the item also takes it out of its QTreeWidget. The job file on disk isn't touched,
    // and the group file changes with the next save.
    delete job;
    m_group.modified = true;
}

void CJobGroupsPane::Open() {
    const QTreeWidgetItem* const job = SelectedJob();
    if (!job) return;
    const std::string path = PathOf(*job);
    // Asked anew, since the icon tells only what was found when the item was made.
    if (FileExists(path))
        m_frame.OpenFilesInNewJob(path);
    else
        AskOperator(kBoxOk | kBoxWarning, path + ": the file is missing.");
}

void CJobGroupsPane::ShowMenu(const QPoint& place) {
    QMenu menu(this);
    // Closing is offered on the group's own item, and only when the group has a file.
    if (m_tree->currentItem() == m_tree->topLevelItem(0) && !m_group.path.empty())
        menu.addAction(ResText(kTextClose), this, [this] { CloseGroup(); });
    menu.addAction(ResText(kTextAdd), this, [this] { AddJob(); });
    if (SelectedJob()) {
        menu.addAction(ResText(kTextDelete), this, [this] { Delete(); });
        menu.addAction(ResText(kTextOpen), this, [this] { Open(); });
    }
    GiveMnemonics(menu);
    // Returns after the menu has closed, so the menu can live on the stack.
    menu.exec(m_tree->viewport()->mapToGlobal(place));
}
