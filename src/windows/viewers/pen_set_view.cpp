/*
 * Wraps the pen table as a document window with a path, a modified flag and the commands to open,
 * save and edit options. Edits in the model set Qt's modified flag; SetPath() clears it after a
 * load or save. Load() replaces the shown pens only after the file was read, and SaveModified()
 * lets the operator keep or drop changes first. Whatever reads the pens calls EndEditing() before,
 * so that a value still being typed is included.
 */
#include "windows/viewers/pen_set_view.h"

#include <QVBoxLayout>
#include <algorithm>
#include <cstring>

#include "core/operator.h"
#include "core/strings.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_choosers.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/viewers/pen_info_sheet.h"
#include "windows/viewers/pen_set_files.h"
#include "windows/viewers/pen_set_grid.h"

namespace {

constexpr int kTextSelectPenFile = 130, kTextSaveChanges = 360, kTextSaveFailed = 361;

// GetCommandState() reports these as available, so OnCommand() needs a case for each.
constexpr int kCommands[] = {kCmdFileOpen, kCmdSaveJob, kCmdSaveJobAs, kCmdPenControl};

}  // namespace

CPensetView::CPensetView(IMainFrame& frame, const std::string& path, const std::string& title)
    : m_frame(frame), m_path(path), m_grid(new CPenSetBaseCtrl(this)), m_receiver([](WindowMessage&) { return 0; }) {
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_grid);
    setFocusProxy(m_grid);
    // Qt shows "[*]" as an asterisk while the window is modified and hides it otherwise.
    setWindowTitle(QString::fromStdString(path.empty() ? title : path) + "[*]");
    connect(&m_grid->Pens(), &CPenSetModel::Edited, this, [this] { setWindowModified(true); });
    connect(m_grid, &CPenSetBaseCtrl::PenControlAsked, this, &CPensetView::EditOptions);
}

bool CPensetView::OnInitialUpdate() {
    // Must precede Load(), which restores the current cell after replacing the pens. A new pen set
    // has no path and succeeds with the model's empty table.
    m_grid->setCurrentIndex(m_grid->Pens().index(0, CPenSetModel::kGreyIndex));
    return m_path.empty() || Load(m_path);
}

void CPensetView::SetPath(const std::string& path) {
    m_path = path;
    setWindowTitle(QString::fromStdString(path) + "[*]");
    setWindowModified(false);
    m_frame.AddRecentPenset(path);
}

bool CPensetView::Load(const std::string& path) {
    _tagStructPenSet penSet;
    SharedFile file;
    // Remembered before the reading and taken over only after it succeeded; a failure leaves
    // m_file matching the pens still shown.
    file.Remember(path);
    if (!ReadPenSet(path, penSet)) return false;
    m_file = file;
    // The model reset clears the current cell, so its place is noted before and set again after.
    const QModelIndex current = m_grid->currentIndex();
    m_grid->Pens().SetPenSet(penSet);
    // The last counted pen decides the unit shown, for a count of 256 the one at 255. Other pens
    // keep their own units.
    m_grid->Pens().SetWidthUnit(penSet.Pen(penSet.penCount - 1).widthUnit);
    m_grid->setCurrentIndex(current);
    SetPath(path);
    return true;
}

bool CPensetView::Save(bool underNewName) {
    m_grid->EndEditing();
    // The empty path makes the chooser ask.
    const std::string path = ChoosePathToSave(underNewName ? "" : m_path, {kTextSelectPenFile, kPenSetFilter}, this);
    if (path.empty()) {
        AskOperator(kBoxOk | kBoxError, LoadResString(kTextSaveFailed));
        return false;
    }
    if (!m_file.MayReplace(path) || !WritePenSet(path, m_grid->Pens().PenSetToSave())) return false;
    // Also taken when a plain save was given another path by the chooser: the document then goes
    // on under that one.
    if (!underNewName || m_path.empty()) {
        m_file.Remember(path);
        SetPath(path);
        return true;
    }
    m_frame.AddRecentPenset(path);
    // The edits now stand in the new file, so the document goes back to what its own file holds.
    return Load(m_path);
}

bool CPensetView::SaveModified() {
    m_grid->EndEditing();
    if (!isWindowModified()) return true;
    const int answer = AskOperator(kBoxYesNoCancel | kBoxQuestion, LoadResString(kTextSaveChanges));
    // "No" lets the caller go on and lose the changes; cancelling, or a save that fails, stops it.
    return answer == kAnswerNo || (answer == kAnswerYes && Save(false));
}

void CPensetView::EditOptions() {
    m_grid->EndEditing();
    _tagStructPenSet edited = m_grid->Pens().PenSet();
    const bool confirmed = CPenInfoSheet(edited, m_grid->currentIndex().row(), this).exec() == QDialog::Accepted;
    // Confirming without a change must not mark the document as modified, hence the comparison of
    // the bytes.
    if (!confirmed || std::memcmp(&edited, &m_grid->Pens().PenSet(), sizeof edited) == 0) return;
    const QModelIndex current = m_grid->currentIndex();
    m_grid->Pens().SetPenSet(edited);
    m_grid->setCurrentIndex(current);
    // SetPenSet() doesn't emit Edited, so the flag is set by hand.
    setWindowModified(true);
}

bool CPensetView::OnCommand(int command) {
    switch (command) {
        case kCmdFileOpen:
            // The command counts as handled even if the operator cancels, hence true.
            if (!SaveModified()) return true;
            if (const std::string path = ChoosePenSet(this);
                !path.empty() && (path == m_path || !m_frame.Documents().ActivateDocumentWindow(path)))
                Load(path);
            return true;
        case kCmdSaveJob: Save(false); return true;
        case kCmdSaveJobAs: Save(true); return true;
        case kCmdPenControl: EditOptions(); return true;
        default: return false;
    }
}

std::optional<CommandState> CPensetView::GetCommandState(int command) const {
    if (std::ranges::count(kCommands, command)) return CommandState{};
    return std::nullopt;
}

void CPensetView::OnActivateView(bool active) {
    if (!active) return;
    m_frame.ShowViewerToolbar(false);
    m_frame.ShowJobToolbar(false);
    m_frame.ShowToolbar2505(false);
}
