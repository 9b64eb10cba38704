/*
 * Keeps one sheet on display, a job file with its overlays, and carries changes both ways between
 * it and the job. A new sheet runs from Step or ShowCurrentFile through ViewFile and BuildLayers
 * to LayoutLayers, which has the renderer load it. The layers work on the records in m_file, while
 * m_known holds the job's last known state and shows whether somebody else changed it.
 * ApplySettings has to run before m_current changes, since it stores nothing without one. While
 * the renderer is loading, stepping, storing and following do nothing.
 */
#include "windows/viewers/alignment_document.h"

#include <unistd.h>

#include <QApplication>
#include <QPointer>
#include <algorithm>

#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "core/text_ids.h"
#include "core/window_messages.h"
#include "jobs/file_record.h"
#include "platform/log_file.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "render/view/file_state.h"
#include "render/view/image_source_plot.h"
#include "windows/controls/file_choosers.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/viewers/edited_pens.h"
#include "windows/viewers/job_layers.h"
#include "windows/viewers/pen_set_files.h"

namespace {

constexpr int kTextAppliedDown = 207, kTextNoOverlayOnOverlay = 206;
constexpr float kLooseSheetWidth = 30.56f, kLooseSheetHeight = 42.06f;

}  // namespace

CAlignmentViewerDoc::CAlignmentViewerDoc(IMainFrame& frame, CDisplayRenderer& renderer, WindowHandle viewer)
    : hairline(CSettingsManager().GetToggleHairline()), antialias(CSettingsManager().GetAntialiasing()), m_frame(frame),
      m_renderer(renderer), m_viewer(viewer), m_iterator(frame.GetPlotListIterator()) {
    // The pipeline keeps this address, so LayoutLayers refills m_settings in place before each
    // load.
    m_renderer.Pipeline().m_pJobSettings = &m_settings;
    // Collects page counts while Show loads the files; layers without a fileNode, such as loose
    // files, are left out.
    m_renderer.Pipeline().onPages = [this](const CImageCommandState& layer, int pages) {
        if (layer.fileNode) m_pages.emplace_back(layer.fileNode->runtimeId, pages);
    };
    if (m_iterator) m_iterator->viewers.push_back(this);
}

CAlignmentViewerDoc::~CAlignmentViewerDoc() {
    // The order matters: Leave sets m_current to 0, and from then on ApplySettings would store
    // nothing.
    ApplySettings();
    ClearPenPane();
    Leave();
    if (m_iterator) std::erase(m_iterator->viewers, this);
}

// ---- The job's rows -----------------------------------------------------------------------------------------------

_tagPlotListItemData* CAlignmentViewerDoc::CurrentItem() const {
    // Looked up by id on each call, because the row may have gone from the job since; callers have
    // to expect null.
    return m_current != 0 && m_iterator ? m_iterator->FindItem(m_current) : nullptr;
}

/// The row no longer has this viewer.
void CAlignmentViewerDoc::Leave() {
    _tagPlotListItemData* const item = CurrentItem();
    // Another viewer may have taken the row over since, and its handle must stay.
    if (item && m_viewer != WindowHandle() && item->viewer == m_viewer) item->viewer = {};
    m_current = 0;
}

// With m_current at 0 no row is found and ApplySettings returns at once, though the sheet stays on
// display.
void CAlignmentViewerDoc::Release() { m_current = 0; }

int CAlignmentViewerDoc::CanMove(bool backward) const {
    _tagPlotListItemData* const item = CurrentItem();
    // Anything but 0 makes HasNext and HasPrevious answer false.
    if (!item) return -99;
    m_iterator->SetCurrent(item);  // other viewers step with the same iterator
    return m_iterator->CanMove(backward);
}

bool CAlignmentViewerDoc::Step(Mover mover) {
    // MayLeave comes last because it may put a question to the operator, which is pointless during
    // a load.
    if (m_renderer.IsLoading() || !MayLeave()) return false;
    // Stored while m_current and the records still belong to the old sheet; ViewFile replaces
    // both.
    ApplySettings();
    PlotListGroup group;
    int index = 0;
    if (_tagPlotListItemData* const item = CurrentItem()) {
        m_iterator->SetCurrent(item);
        (*m_iterator.Get().*mover)(group, index);
    }
    // The group stays empty when the shown file has no row or the mover found nothing in that
    // direction.
    if (!group.empty()) return ViewFile(group, index);
    QApplication::beep();
    return false;
}

bool CAlignmentViewerDoc::ShowCurrentFile(bool keepInput) {
    if (m_renderer.IsLoading() || !MayLeave()) return false;
    PlotListGroup group;
    int index = 0;
    ApplySettings();
    if (m_iterator) m_iterator->GetCurrent(group, index);
    // An empty group counts as success here, unlike in Step: there was nothing to show and the old
    // sheet stays.
    return group.empty() || ViewFile(group, index, keepInput);
}

bool CAlignmentViewerDoc::ViewFile(const PlotListGroup& group, int index, bool keepInput) {
    // Has to come before BuildLayers, which overwrites the id that leads to the old row.
    Leave();
    _tagPlotListItemData* const item = group[static_cast<size_t>(index)];
    if (m_viewer != WindowHandle()) item->viewer = m_viewer;
    if (!keepInput) m_iterator->SelectItem(item);
    // The sheet is built from the first of the group, and the file at index becomes the layer that
    // is worked on. With index 2, group[0] gives the sheet and the layer with group[2]'s id is
    // current.
    BuildLayers(*group.front()->file, item->file->runtimeId);
    std::string missing;
    for (const CImageCommandState& layer : m_layers)
        if (missing.empty() && access(layer.path.c_str(), R_OK) != 0) missing = layer.path;
    LayoutLayers(keepInput);
    // Last of all: while the operator reads it the viewer may be closed.
    if (!missing.empty())
        AskOperator(kBoxOk | kBoxError, Format(LoadResString(kTextFileNotAccessible).c_str(), missing.c_str()));
    return missing.empty();
}

/// Null when it prints as the viewer knows it.
const CJobFileDef* CAlignmentViewerDoc::ChangedFile() const {
    // Searched with the id of the job file, as m_current may be that of an overlay. BuildLayers
    // sets m_known together with m_file, so the one test covers both.
    const _tagPlotListItemData* const item =
        m_file && m_current != 0 && m_iterator ? m_iterator->FindItem(m_file->runtimeId) : nullptr;
    // Compared with m_known, so that edits made in this viewer but not stored yet don't pass for
    // changes in the job.
    return item && PrintedStates(*item->file) != PrintedStates(*m_known) ? item->file : nullptr;
}

bool CAlignmentViewerDoc::FollowPlacement() {
    // Null while loading or when nothing differs; both count as followed.
    const CJobFileDef* const file = m_renderer.IsLoading() ? nullptr : ChangedFile();
    if (!file) return true;
    if (!HasSameDrawings(*file, *m_known)) return false;
    CAVGraphicsPipeline& sheet = m_renderer.Pipeline();
    // Taken before m_known is overwritten, as the difference between before and after is what gets
    // carried over to the layers.
    const auto before = PrintedStates(*m_known);
    auto after = PrintedStates(*file);
    m_known = *file;
    // Copied into the existing records, because the shown layers point to them.
    CopyRecords(*file, *m_file);
    std::vector<CImageCommandState> states = sheet.GetStates(ImageCommand::None);
    TakeChanges(states, before, after);
    for (const auto& layer : sheet.DrawStates())
        if (layer->state.fileNode) layer->source->m_bColourSettings = after.front().colour;
    CEventInfo event;
    event.code = ImageCommand::ApplyStates;
    event.states = &states;
    m_renderer.Dispatch(event);
    NoteBaseline(sheet);
    // Undoing, too, shows stamps whole.
    for (size_t i = 0; i < std::min(after.size(), states.size()); ++i) {
        const CImageCommandState& shown = sheet.DrawStates()[states.size() - 1 - i]->state;
        if (after[i].fileType == kFileStamp && after[i].anchor == CImageCommandState::kFreePlacement)
            after[i].offsetX = shown.offsetX, after[i].offsetY = shown.offsetY;
    }
    if (onFollowed) onFollowed(before, after);
    return true;
}

void CAlignmentViewerDoc::FollowJob(bool mayAsk) {
    // When placement alone won't do, the sheet has to be read again and edited pens would be lost.
    // Without mayAsk they keep the old sheet on display; with it the operator decides. With no
    // edited pens nobody is asked.
    if (FollowPlacement() || (!EditedPens().empty() && (!mayAsk || !MayLeave()))) return;
    const CJobFileDef* const file = ChangedFile();  // the question may have taken a while
    if (!file) return;
    // m_current is passed on, so the same file or overlay stays the one worked on.
    BuildLayers(*file, m_current);
    LayoutLayers(!mayAsk);
}

// ---- Layers -------------------------------------------------------------------------------------------------------

void CAlignmentViewerDoc::BuildLayers(const CJobFileDef& jobFile, uint64_t current) {
    // The pane holds addresses inside the drawing, so it is emptied before the draw states go.
    ClearPenPane();
    m_renderer.Pipeline().ClearDrawStates();  // they point to the records
    // m_file goes with the layers, while m_known stays as the job had it.
    m_file = m_known = jobFile;
    m_current = current;
    m_layers = StatesOfSheet(*m_file);
    const int page = m_file->record->page;
    m_path = GetFilePath(*m_file->record);
    // Pages count from 0: page 2 gives "path (3)", and page 0 shows the path alone.
    m_title = page > 0 ? Format("%s (%d)", m_path.c_str(), page + 1) : m_path;
    TraceLog("->View:%s", m_title.c_str());
    for (CImageCommandState& layer : m_layers) layer.current = layer.fileNode->runtimeId == current;
}

void CAlignmentViewerDoc::LayoutLayers(bool keepInput) {
    if (m_iterator) m_settings = *m_iterator->GetJobSettings();
    for (CImageCommandState& layer : m_layers) {
        // The viewer's switch can add colour but not take it from a layer that has it; the three
        // settings below replace the layer's own.
        layer.colour = layer.colour || colour;
        layer.hairline = hairline;
        layer.gamutCheck = gamutCheck;
        layer.antialias = antialias;
    }
    // onPages appends during Show, so old counts have to go first, and TellPages can only follow
    // afterwards.
    m_pages.clear();
    if (onLoading) onLoading();
    m_renderer.Show(m_layers, keepInput);
    if (m_iterator) TellPages(*m_iterator.Get(), m_pages);
    NoteBaseline(m_renderer.Pipeline());
    // Needs the loaded layers, as it looks for the current one in the pipeline.
    UpdatePenPane();
    if (onLaidOut) onLaidOut();
}

void CAlignmentViewerDoc::ViewLooseFiles(const std::vector<std::string>& paths) {
    if (m_renderer.IsLoading() || !MayLeave()) return;
    ApplySettings();
    // What was changed stays.
    const auto shown = m_renderer.Pipeline().GetStates(ImageCommand::None);
    // Turned round, because the pipeline lists the layers in the opposite order to m_layers; the
    // new files then follow at the end.
    m_layers.assign(shown.rbegin(), shown.rend());
    for (const std::string& path : paths) {
        // Serves only to find the file type and ends with this pass, so the layer gets no
        // fileNode.
        CJobFileDef file = std::move(*CreateJobFileDef("1.0"));
        InitJobFileFromPath(path, file);
        CImageCommandState& layer = m_layers.emplace_back();
        layer.path = path;
        layer.fileType = file.record->fileType;
        layer.paperWidth = kLooseSheetWidth;
        layer.paperHeight = kLooseSheetHeight;
    }
    // A sheet that already has a path keeps its title; otherwise the first of the files gives it.
    if (m_path.empty()) m_path = m_title = paths.front();
    ClearPenPane();
    LayoutLayers(false);
}

// ---- Into the job -------------------------------------------------------------------------------------------------

void CAlignmentViewerDoc::ApplySettings() {
    if (m_current == 0 || !m_iterator || m_renderer.IsLoading()) return;
    // m_known is handed over as well, since it has to match what was just written, or ChangedFile
    // would take this viewer's own changes for somebody else's.
    for (_tagPlotListItemData* item : StoreInJob(m_renderer.Pipeline(), *m_iterator.Get(), &*m_known))
        m_iterator->UpdateItem(item);
}

void CAlignmentViewerDoc::ApplyDown() {
    _tagPlotListItemData* const item = CurrentItem();
    if (!item) return;
    // Stored first, so that the following files get what is on display now.
    ApplySettings();
    m_iterator->ApplyToFollowing(item);
    AskOperator(kBoxOk | kBoxInformation, LoadResString(kTextAppliedDown));
}

void CAlignmentViewerDoc::DisableFile() {
    _tagPlotListItemData* const item = CurrentItem();
    if (!item) return;
    // Set in the job's own record, not in the copy in m_file.
    item->file->record->enabled = 0;
    m_iterator->UpdateItem(item);
}

void CAlignmentViewerDoc::AddStamp(const std::string& path) {
    _tagPlotListItemData* const item = CurrentItem();
    if (!item) return;
    if (!item->topLevel) {
        AskOperator(kBoxOk | kBoxWarning, LoadResString(kTextNoOverlayOnOverlay));
        return;
    }
    ApplySettings();
    // Added before the viewer tries to move on, so the stamp is in the job even when the operator
    // then chooses to stay on this sheet.
    m_iterator->AddFile(item, path, false);
    ShowNextFile();
}

// ---- Pens ---------------------------------------------------------------------------------------------------------

CImageDrawState* CAlignmentViewerDoc::Layer() const {
    return m_renderer.IsLoading() ? nullptr : m_renderer.Pipeline().FindCurrentDrawState();
}

void CAlignmentViewerDoc::OnPensChanged(bool redraw) {
    // Told even without a redraw, so that whoever lists the edited pens keeps up.
    if (onPens) onPens();
    CEventInfo event;
    event.code = ImageCommand::Refresh;
    if (redraw) m_renderer.Dispatch(event);
}

std::vector<std::string> CAlignmentViewerDoc::EditedPens() const {
    std::vector<std::string> pens;
    if (m_renderer.IsLoading()) return pens;
    // Each entry is the file's name, followed by a colon and the pen set's path when it has one.
    for (const auto& layer : m_renderer.Pipeline().DrawStates())
        if (const CImageSource& source = *layer->source; source.m_pensEdited)
            pens.push_back(GetFilePart(source.GetFileName(), FilePart::Name) +
                           (source.m_strPenSetPath.empty() ? "" : ": " + source.m_strPenSetPath));
    return pens;
}

// The source is held by value, so it lives on even if the viewer closes during the question.
bool CAlignmentViewerDoc::SavePens(std::shared_ptr<CImageSource> source) {
    const QPointer viewer = &m_renderer;  // it may be closed while the operator is asked
    const std::string path = ChoosePathForDrawing(source->m_strPenSetPath, source->GetFileName(), viewer);
    // Stops at the first failure: no path chosen, replacing refused, or writing failed.
    // m_pensEdited then stays set, so the pens still count as unsaved.
    if (path.empty() || !source->m_penFile.MayReplace(path) || !WritePenSet(path, source->m_penSet)) return false;
    source->m_penFile.Remember(path);
    source->m_pensEdited = false;
    // The pens are written by now, but without the viewer this document may be gone too, so no
    // member may be used.
    if (!viewer) return false;
    if (onPens) onPens();
    // Under the same path the job has nothing new to learn; a new path has to be stored and shown
    // in the pane.
    if (std::exchange(source->m_strPenSetPath, path) == path) return true;
    ApplySettings();
    if (m_penPane) UpdatePenPane();
    return true;
}

bool CAlignmentViewerDoc::SaveEditedPens() {
    const QPointer viewer = &m_renderer;
    if (m_renderer.IsLoading()) return true;
    // The viewer is tested before each pass and the size read again, as SavePens may ask the
    // operator and the viewer may close meanwhile.
    for (size_t i = 0; viewer && i < m_renderer.Pipeline().DrawStates().size(); ++i)
        if (const auto source = m_renderer.Pipeline().DrawStates()[i]->source;
            source->m_pensEdited && !SavePens(source))
            return false;
    return viewer;
}

bool CAlignmentViewerDoc::KeepPens(bool mayCancel) {
    const QPointer viewer = &m_renderer;
    const int answer = AskAboutPens(EditedPens(), mayCancel);
    // No lets the edits go and counts as success; Yes succeeds only if every save does. The viewer
    // is tested first because saving uses members.
    return viewer && (answer == kAnswerNo || (answer == kAnswerYes && SaveEditedPens()));
}

void CAlignmentViewerDoc::UpdatePenPane() {
    const CImageDrawState* const current =
        m_renderer.IsLoading() ? nullptr : m_renderer.Pipeline().FindCurrentDrawState();
    // Other kinds of source have no pens to show, and for them the pane is emptied.
    auto* const drawing = current ? dynamic_cast<CImageSourcePlot*>(current->source.get()) : nullptr;
    if (!drawing) return ClearPenPane();
    // The pane gets addresses inside the drawing, not copies, so ClearPenPane has to run before
    // the drawing goes.
    m_frame.UpdatePensetPane(&drawing->m_penSet, &drawing->QueryPage(), drawing->m_strPenSetPath);
    m_penPane = true;
}

void CAlignmentViewerDoc::ClearPenPane() {
    // Empties the pane only if this document filled it, so another document's pens stay; a second
    // call does nothing.
    if (std::exchange(m_penPane, false)) m_frame.UpdatePensetPane(nullptr, nullptr, {});
}
