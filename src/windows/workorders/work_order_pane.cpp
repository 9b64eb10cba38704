/*
 * Keeps one work order and shows it as a tree, with the order as root and its sets as children,
 * which the commands of toolbar and menu change. Changes raise m_version, and SaveModified
 * compares it with m_saved to learn whether something would be lost. ShowOrder puts another order
 * in place of the present one. Orders announced by a window message wait in m_toOpen while m_busy
 * is set; OpenNext loads one and ShowForm opens its form. A submission goes on after ShowForm has
 * returned, and its callback settles the state and turns to the queue again.
 */
#include "windows/workorders/work_order_pane.h"

#include <QMenu>
#include <QPointer>
#include <QToolBar>
#include <QVBoxLayout>
#include <algorithm>

#include "core/archiver.h"
#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "core/window_messages.h"
#include "dispatch/dispatch_info.h"
#include "jobs/job_paths.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/busy_work.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_choosers.h"
#include "windows/controls/house_style.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/workorders/set_info_dialog.h"
#include "windows/workorders/work_order_dialog.h"
#include "windows/workorders/work_order_submission.h"
#include "workorders/work_order_generator.h"

namespace {

enum Text {
    kWorkOrder = 125, kSaveChanges = 364, kEdit = 1109, kLoad = 32857, kSave = 32858, kAdd = 32859, kDelete = 32882,
    kViewForm = 32893
};

/// About something that will be gone: Enter keeps it.
bool Asked(const std::string& question) {
    return AskOperator(kBoxYesNo | kBoxQuestion | kBoxDefault2, question) == kAnswerYes;
}

}  // namespace

CWorkOrderPane::CWorkOrderPane(IMainFrame& frame)
    : m_frame(frame),
      m_toolBar(new QToolBar),
      m_tree(new QTreeWidget),
      m_receiver([this](WindowMessage& message) -> intptr_t {
          if (const auto* path = message.Value<std::string>(); path && message.number == WM_WORKORDER_OPEN) {
              // Queued first and opened through OpenNext, because the message may come while a
              // dialog or a submission is under way. The wParam tells later where the order came
              // from.
              m_toOpen.emplace_back(*path, message.wParam);
              OpenNext();
          }
          return 0;
      }) {
    m_toolBar->setIconSize({16, 16});
    AddCommand(ResText(kLoad), "open", &CWorkOrderPane::LoadWorkOrderFromDisk);
    m_toolBar->addSeparator();
    m_save = AddCommand(ResText(kSave), "save", &CWorkOrderPane::ViewWorkOrder);
    AddCommand(ResText(kAdd), "add", &CWorkOrderPane::AddSetFromFile);
    m_edit = AddCommand(ResText(kEdit), "edit", &CWorkOrderPane::EditSelectedSet);
    m_toolBar->addSeparator();
    m_delete = AddCommand(ResText(kDelete), "delete", &CWorkOrderPane::DeleteSelected);
    m_toolBar->addSeparator();
    m_view = AddCommand(ResText(kViewForm), "work-order", &CWorkOrderPane::ViewWorkOrder);
    m_edit->setShortcut(Qt::Key_F2);
    m_delete->setShortcut(QKeySequence::Delete);
    // F2 and Delete work only while a widget that holds the action has the focus. The tree gets
    // both actions below for that reason; a wider context would let Delete remove a set while the
    // operator works elsewhere.
    for (QAction* action : {m_edit, m_delete}) action->setShortcutContext(Qt::WidgetShortcut);
    m_tree->addActions({m_edit, m_delete});

    m_tree->setHeaderHidden(true);
    m_tree->setExpandsOnDoubleClick(false);
    m_tree->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(m_tree, &QTreeWidget::itemActivated, this, &CWorkOrderPane::OpenSelectedSet);
    connect(m_tree, &QTreeWidget::currentItemChanged, this, &CWorkOrderPane::EnableCommands);
    connect(m_tree, &QWidget::customContextMenuRequested, this, &CWorkOrderPane::ShowContextMenu);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    layout->addWidget(m_toolBar);
    layout->addWidget(m_tree);
    ShowOrder(std::make_shared<_tagWorkOrderData>());
}

CWorkOrderPane::~CWorkOrderPane() = default;

QAction* CWorkOrderPane::AddCommand(const QString& text, const char* icon, void (CWorkOrderPane::*run)()) {
    QAction* action = m_toolBar->addAction(HouseIcon(icon), text);
    connect(action, &QAction::triggered, this, run);
    // Tab reaches the button, but a click doesn't take the focus away from the tree and its
    // shortcuts.
    m_toolBar->widgetForAction(action)->setFocusPolicy(Qt::TabFocus);
    return action;
}

// ---- The tree ------------------------------------------------------------------------------------------------------

void CWorkOrderPane::ShowOrder(std::shared_ptr<_tagWorkOrderData> order) {
    m_order = std::move(order);
    m_isSubmitted = false;
    // An order just shown counts as saved. The number goes on from the former order instead of
    // starting again, so a version still held by a running submission or print can't match the new
    // order.
    m_saved = ++m_version;
    // The items point to sets of the former order, which may be gone by now, so they are removed
    // before a set is read through them.
    m_tree->clear();
    auto* root = new QTreeWidgetItem(m_tree, {ResText(kWorkOrder)});
    root->setIcon(0, HouseIcon("work-order"));
    for (const auto& set : m_order->Sections) ShowSet(*set);
    m_tree->setCurrentItem(root->childCount() > 0 ? root->child(0) : root);
    EnableCommands();
}

void CWorkOrderPane::ShowSet(_tagMOSectionInfo& set) {
    auto* item = new QTreeWidgetItem(m_tree->topLevelItem(0), {QString::fromStdString(set.Name)});
    item->setIcon(0, HouseIcon("job"));
    item->setToolTip(0, QString::fromStdString(set.JobPath));
    // The item holds the bare address and doesn't own the set. The order keeps its sets by
    // pointer, so the address stays good when the list grows or shrinks around it.
    item->setData(0, Qt::UserRole, QVariant::fromValue<void*>(&set));
    m_tree->topLevelItem(0)->setExpanded(true);
}

_tagMOSectionInfo* CWorkOrderPane::Selected() const {
    const QTreeWidgetItem* item = m_tree->currentItem();
    // The root carries no address, so the result is null for it as well as for no selection.
    // Callers take null to mean that no set is meant.
    return item ? static_cast<_tagMOSectionInfo*>(item->data(0, Qt::UserRole).value<void*>()) : nullptr;
}

void CWorkOrderPane::EnableCommands() {
    const bool hasSets = !m_order->Sections.empty();
    m_save->setEnabled(hasSets);
    m_view->setEnabled(hasSets);
    m_edit->setEnabled(Selected() != nullptr);
    // Also possible on the root, where deleting means closing the whole order.
    m_delete->setEnabled(hasSets && m_tree->currentItem());
}

void CWorkOrderPane::ShowContextMenu(const QPoint& position) {
    const QTreeWidgetItem* item = m_tree->itemAt(position);
    if (!item) return;
    QMenu menu;
    if (Selected()) {
        menu.addAction("Edit Set", this, &CWorkOrderPane::EditSelectedSet);
        menu.addAction("Delete Set", this, &CWorkOrderPane::DeleteSelected);
    } else if (!m_order->Sections.empty()) {
        menu.addAction("Close WorkOrder", this, &CWorkOrderPane::CloseWorkOrder);
    }
    menu.addAction("Add Workorder Set", this, &CWorkOrderPane::AddSetFromFile);
    if (!m_order->Sections.empty()) menu.addAction("View Work Order", this, &CWorkOrderPane::ViewWorkOrder);
    GiveMnemonics(menu);
    menu.exec(m_tree->viewport()->mapToGlobal(position));
}

// ---- Sets ----------------------------------------------------------------------------------------------------------

// The recipients of a set are kept by its name.
std::string CWorkOrderPane::UniqueName(const std::string& name, const _tagMOSectionInfo& of) const {
    // Names are compared without regard to case. With "Plans" and "plans (2)" present, a new
    // "Plans" is tried as it is, then as "Plans (2)", and becomes "Plans (3)". The set given as
    // "of" is left out, so that a set being renamed doesn't clash with itself.
    std::string unique = name;
    for (int number = 2; std::ranges::any_of(m_order->Sections, [&](const auto& set) {
             return set.get() != &of && SameNoCase(set->Name, unique);
         }); ++number) {
        const std::string suffix = Format(" (%d)", number);
        // Built from the given name each time, so suffixes don't pile up, and the name is cut to
        // leave room for the suffix within kSetNameLength.
        unique = CutText(name, kSetNameLength - suffix.size()) + suffix;
    }
    return unique;
}

// A submitted order stays here, to be sent again.
bool CWorkOrderPane::BeginForNewSet() {
    if (!m_isSubmitted || m_order->Sections.empty()) return true;
    const auto busy = BeBusy();
    const bool isNew =
        AskOperator(kBoxYesNo | kBoxQuestion,
                    "The work order was submitted already. Begin a new one with this set?\n\n"
                    "\"No\" adds it to the sets that were sent. They are sent again with it.") == kAnswerYes;
    // A Cancel at the question about saving gives up the adding too, and the old order stays as it
    // was.
    if (isNew && !SaveModified()) return false;
    if (isNew) ShowOrder(std::make_shared<_tagWorkOrderData>());
    // Cleared after a "No" as well: the order now differs from what was sent, and the next set is
    // added without asking again.
    m_isSubmitted = false;
    return true;
}

bool CWorkOrderPane::AddSet(std::unique_ptr<_tagMOSectionInfo> set) {
    // Asked before the name is chosen, because the answer may replace the order whose names must
    // be avoided.
    if (!set || !BeginForNewSet()) return false;
    set->Name = UniqueName(set->Name, *set);
    // Must come before the move below, which leaves the local pointer empty. The set itself stays
    // where it is, so the address in the tree remains right.
    ShowSet(*set);
    m_order->Sections.push_back(std::move(set));
    ++m_version;
    EnableCommands();
    return true;
}

bool CWorkOrderPane::HasSet(const std::string& jobPath) const {
    return !jobPath.empty() &&
           std::ranges::any_of(m_order->Sections, [&](const auto& set) { return set->JobPath == jobPath; });
}

void CWorkOrderPane::AddSetFromFile() {
    std::vector<std::string> files;
    if (!ShowOpenFilesDialog("Dravik Job (*.pjt)|*.pjt;|All Files (*.*)|*.*||", "Add Set to Work Order", this, files,
                             {}, false, true))
        return;
    auto set = std::make_unique<_tagMOSectionInfo>();
    set->JobPath = files.front();
    set->Name = CutText(GetFilePart(files.front(), FilePart::BareName), kSetNameLength);
    // The set is still outside the order here, so a cancelled dialog simply drops it.
    if (CSetInfoDlg(*set, this).exec() == QDialog::Accepted) AddSet(std::move(set));
}

void CWorkOrderPane::EditSelectedSet() {
    _tagMOSectionInfo* set = Selected();
    if (!set) return;
    const auto busy = BeBusy();
    const std::string before = set->Name;
    if (CSetInfoDlg(*set, this).exec() != QDialog::Accepted || set->Name == before) return;
    set->Name = UniqueName(set->Name, *set);
    ++m_version;
    m_tree->currentItem()->setText(0, QString::fromStdString(set->Name));
    // The companion data is filed under the set's name and has to follow it: after renaming
    // "Plans" to "Site" the entry is found under "Site". The key is changed only after UniqueName
    // has settled the name. A set without such data needs nothing.
    if (auto companion = m_order->SectionExtInfo.extract(before)) {
        companion.key() = set->Name;
        m_order->SectionExtInfo.insert(std::move(companion));
    }
}

void CWorkOrderPane::DeleteSelected() {
    if (m_order->Sections.empty() || !m_tree->currentItem()) return;
    const _tagMOSectionInfo* set = Selected();
    const auto busy = BeBusy();
    if (!set) {
        // The question here takes the place of the one about saving: a Yes drops unsaved changes
        // too.
        if (Asked("Are you sure you want to close the work order?")) ShowOrder(std::make_shared<_tagWorkOrderData>());
        return;
    }
    if (!Asked("Are you sure you want to delete this set?")) return;
    delete m_tree->currentItem();
    // The name is read from the set, so this has to happen before the set itself is erased.
    m_order->SectionExtInfo.erase(set->Name);
    std::erase_if(m_order->Sections, [set](const auto& other) { return other.get() == set; });
    ++m_version;
    // Needed although the tree reports a change of its current item: at that time the set was
    // still in the order, and an order now empty would have kept its commands enabled.
    EnableCommands();
}

void CWorkOrderPane::OpenSelectedSet() {
    const _tagMOSectionInfo* set = Selected();
    if (!set) return;
    if (FileExists(set->JobPath))
        m_frame.OpenFilesInNewJob(set->JobPath);
    else
        AskOperator(kBoxOk | kBoxWarning, set->JobPath + "\nThe job of this set is missing.");
}

// ---- Orders --------------------------------------------------------------------------------------------------------

void CWorkOrderPane::CloseWorkOrder() {
    if (SaveModified()) ShowOrder(std::make_shared<_tagWorkOrderData>());
}

bool CWorkOrderPane::SaveModified() {
    // An order without sets has nothing worth saving, whatever its version.
    if (m_saved == m_version || m_order->Sections.empty()) return true;
    const int answer =
        AskOperator(kBoxYesNoCancel | kBoxQuestion, LoadResString(kSaveChanges) + LoadResString(kWorkOrder));
    // True means that the caller may go on and drop the order: after a No, or after a Yes whose
    // saving worked. Cancel and a failed saving both hold it back.
    return answer == kAnswerNo || (answer == kAnswerYes && SaveWorkOrder());
}

bool CWorkOrderPane::SaveWorkOrder() {
    std::string path = m_order->FormName.empty() ? LoadResString(kWorkOrder) : SafeComponent(m_order->FormName);
    int filter = 0;
    while (ShowSaveFileDialog("Dravik WorkOrder (*.dwo)|*.dwo;||", "Save Work Order", this, path, filter,
                              CSettingsManager().GetJobPath())) {
        const bool hasExtension = SameNoCase(GetFilePart(path, FilePart::Extension), "dwo");
        const std::string chosen = hasExtension ? GetPathWithoutExtension(path) : path,
                          name = GetFilePart(chosen, FilePart::Name), around = FolderOfFile(chosen);
        // The file of an older package means the package.
        const bool isPackage = FileExists(chosen + ".dwo") && GetFilePart(around, FilePart::Name) == name;
        // A package is a folder with a file of the same name in it. Choosing an existing
        // /jobs/Plans/Plans.dwo gives the place /jobs/Plans, so the package is written anew in
        // /jobs; without this a second Plans folder would arise inside the first. Choosing a new
        // /jobs/Plans.dwo gives /jobs/Plans as well.
        const std::string place = isPackage ? around : chosen;
        // A No leads back to the file dialog, with the path chosen last.
        if (FileExists(place) && !Asked(place + " already exists.\nDo you want to replace it?")) continue;
        CDvWorkOrderGenerator generator;
        bool saved = false;
        BusyWork(*this).Run([&] {
            saved = generator.GenerateWorkOrder(FolderOfFile(place), name, *m_order,
                                                CDvWorkOrderGenerator::OlderPackage::Replace);
        });
        // After a failure the order still counts as changed, so SaveModified goes on asking.
        if (saved) m_saved = m_version;
        else AskOperator(kBoxOk | kBoxError, generator.GetErrorText());
        return saved;
    }
    return false;
}

bool CWorkOrderPane::SaveChangedSets() {
    return std::ranges::all_of(m_order->Sections, [this](const auto& set) {
        // Stops at the first job whose saving is refused, and ShowForm then doesn't open the form.
        // Sets without a job path are passed over.
        return set->JobPath.empty() || m_frame.Documents().SaveModifiedJobs(set->JobPath);
    });
}

void CWorkOrderPane::LoadWorkOrderFromDisk() {
    std::vector<std::string> files;
    if (!ShowOpenFilesDialog("Dravik WorkOrder (*.dwo;*.zip)|*.dwo;*.zip;||", "Select  Dravik Work Order File", this,
                             files, {}, false, true))
        return;
    std::string path = files.front();
    // For an archive, path is replaced by the order file unpacked from it, and that is what gets
    // loaded.
    if (SameNoCase(GetFilePart(path, FilePart::Extension), "zip") && !UnzipWorkOrder(files.front(), path)) return;
    LoadWorkOrder(path);
}

bool CWorkOrderPane::UnzipWorkOrder(const std::string& archive, std::string& path) {
    const std::string folder = ChooseUnzipFolder(archive, "Select Path to Unzip files work order files", this);
    if (folder.empty()) return false;
    std::vector<std::string> names;
    const auto progress = BeginProgress(GetFilePart(archive, FilePart::Name), 100);
    const bool unpacked = UnZipArchive(archive, folder, {}, names, true, progress.get());
    const auto order = std::ranges::find_if(names, [](const std::string& name) {
        return SameNoCase(GetFilePart(name, FilePart::Extension), "dwo");
    });
    // An archive may unpack well and still hold no order file. In both cases path is left
    // untouched.
    if (!unpacked || order == names.end()) {
        AskOperator(kBoxOk | kBoxError, "Failed to open work order file from the given zip");
        return false;
    }
    path = *order;
    return true;
}

// What can't be read leaves the order that is there.
bool CWorkOrderPane::LoadWorkOrder(const std::string& path) {
    CDvWorkOrderGenerator generator;
    const auto order = std::make_shared<_tagWorkOrderData>();
    if (!generator.GenerateSummaryFromFile(path, *order, false)) {
        AskOperator(kBoxOk | kBoxError,
                    "Failed to open work order Error ( " + generator.GetErrorText() + " )\n" + path);
        return false;
    }
    if (order->Sections.empty()) {
        AskOperator(kBoxOk | kBoxWarning, path + "\nThis work order has no sets.");
        return false;
    }
    // Comes after the new order was read and found to have sets, so nobody is asked to save
    // because of a file that can't be used.
    if (!SaveModified()) return false;
    ShowOrder(order);
    return true;
}

void CWorkOrderPane::OpenNext() {
    if (m_busy || m_toOpen.empty()) return;
    // Copies, since the element is destroyed by the next line.
    const auto [path, origin] = m_toOpen.front();
    m_toOpen.pop_front();
    {
        const auto busy = BeBusy();
        if (!LoadWorkOrder(path)) return;
        // An order from the queue has been submitted already, so adding a set to it first asks
        // whether to begin a new one.
        m_isSubmitted = origin == kFromQueue;
        OpenSelectedSet();
    }
    // Stands outside the block above, because ShowForm does nothing while m_busy is set.
    ShowForm(origin == kFromQueue);
}

void CWorkOrderPane::ShowForm(bool received) {
    if (m_order->Sections.empty() || m_busy) return;
    // Shares the ownership: the submission may still need this order after the pane has gone on to
    // another.
    const auto order = m_order;
    ApplicationServices& services = m_frame.Services();
    WorkOrderFormResult result;
    {
        const auto busy = BeBusy();
        if (!SaveChangedSets()) return;
        CWorkOrderDlg form(services, {.order = order.get(), .received = received, .allowPrint = !received}, this);
        form.exec();
        result = form.Result();
    }
    // Counted before the version is noted for sending below, so that what the form saved belongs
    // to the version sent.
    if (result.saved) ++m_version;
    if (!result.accepted || received) return;
    // Raised by hand, since the submission outlasts this method and a guard would end with it. The
    // callback lowers it.
    ++m_busy;
    const bool wasSubmitted = std::exchange(m_isSubmitted, true);
    const bool isPrinted = result.destination.kind == kWorkOrderToPrinter;
    // Changes made during the sending raise m_version further. If 7 is sent and a set is added
    // meanwhile, m_version is 8, but the callback still reports 7.
    const int sent = m_version;
    SubmitWorkOrder(services, order, result.destination, this, isPrinted ? AwaitPrints(sent) : WindowHandle(),
                    [pane = QPointer(this), order, isPrinted, sent, wasSubmitted](bool submitted) {
                        // The pane may have been destroyed before the answer came.
                        if (!pane) return;
                        --pane->m_busy;
                        // For a printer, success here doesn't settle the version; the message
                        // handled in AwaitPrints does.
                        if (submitted && !isPrinted) pane->NoteSent(sent);
                        if (!submitted) pane->m_printing.erase(sent);
                        if (!submitted && order == pane->m_order) {  // else the next one was begun meanwhile
                            pane->m_isSubmitted = wasSubmitted;
                            pane->ShowForm(false);
                        }
                        // If the form shown again has led to another submission, m_busy is set
                        // once more and the queue waits for that one.
                        pane->OpenNext();
                    });
}

// What can't be printed is not lost: the order stays as one that isn't saved until all is out.
WindowHandle CWorkOrderPane::AwaitPrints(int version) {
    const auto ended = [this, version](WindowMessage& message) -> intptr_t {
        const auto* printed = message.Value<DispatchJobDone>();
        if (printed && printed->success) NoteSent(version);
        // Erasing the entry at once would destroy the receiver while its own handler is running,
        // so this is put off until the handler has returned.
        if (printed)
            PostToUi([pane = QPointer(this), version] {
                if (pane) pane->m_printing.erase(version);
            });
        return 0;
    };
    // A receiver still waiting for the same version is kept, and its handle is given out again.
    // The entry must stay in m_printing until the message has come, as the handle belongs to it.
    return m_printing.try_emplace(version, ended).first->second.Handle();
}
