/*
 * Carries settings between the files of a job and the layers of a shown sheet, which hold copies
 * of the records. Both directions compare a state before with one after and pass on the
 * differences, so that changes made on the other side survive. NoteBaseline has to run before
 * anything is edited, since StoreInJob takes the copies as they are for the state before. Files
 * are found by runtimeId, but TakeChanges pairs layers by their position.
 */
#include "windows/viewers/job_layers.h"

#include <algorithm>
#include <tuple>

#include "core/window_messages.h"
#include "jobs/file_record.h"
#include "jobs/page_expansion.h"
#include "platform/text.h"
#include "records/job_values.h"
#include "windows/controls/documents.h"

namespace {

/// The file itself or one of its overlays.
CJobFileDef* FindFile(CJobFileDef& sheet, uint64_t file) {
    if (sheet.runtimeId == file) return &sheet;
    const auto found = std::ranges::find(sheet.overlays, file, [](const auto& overlay) { return overlay->runtimeId; });
    return found == sheet.overlays.end() ? nullptr : found->get();
}

}  // namespace

std::vector<CImageCommandState> PrintedStates(const CJobFileDef& file) {
    CJobFileDef copy = file;
    std::vector<CImageCommandState> states = StatesOfSheet(copy);
    // The states come from a local copy of the file, so this pointer must not leave the function
    // with them.
    for (CImageCommandState& state : states) state.fileNode = nullptr;
    return states;
}

bool HasSameDrawings(const CJobFileDef& a, const CJobFileDef& b) {
    const auto drawings = [](const CJobFileDef& sheet) {
        std::vector<std::tuple<uint64_t, std::string, int, int, std::string, float, float>> found;
        const auto add = [&found](const CJobFileDef& file) {
            const _tagJobFileInfo& record = *file.record;
            const std::string size = ReadField(record.drawingSize);
            // The order counts too: moving an overlay, or switching one on or off, makes the
            // sheets differ. Fields that are not listed here, such as the page count, do not.
            found.emplace_back(file.runtimeId, GetFilePath(record), record.fileType, record.page,
                               ReadField(record.penSet), GetSizeWidth(size), GetSizeHeight(size));
        };
        add(sheet);
        for (const auto& overlay : sheet.overlays)
            if (overlay->record->enabled) add(*overlay);
        return found;
    };
    return drawings(a) == drawings(b);
}

void TakeChanges(std::vector<CImageCommandState>& layers, const std::vector<CImageCommandState>& before,
                 const std::vector<CImageCommandState>& after) {
    // The printed states begin with the job file while the layers end with it, so one side is read
    // backwards: of three, before[0] belongs to layers[2] and before[2] to layers[0]. The shortest
    // list sets the limit.
    for (size_t i = 0; i < std::min({layers.size(), before.size(), after.size()}); ++i)
        TakeChanges(layers[layers.size() - 1 - i], before[i], after[i]);
}

void CopyRecords(const CJobFileDef& from, CJobFileDef& to) {
    if (from.runtimeId == to.runtimeId) *to.record = *from.record;
    for (const auto& overlay : from.overlays)
        if (CJobFileDef* const copy = FindFile(to, overlay->runtimeId)) *copy->record = *overlay->record;
}

void TellPages(ZAzarListIterator& job, const FilePages& pages) {
    for (const auto& [file, count] : pages) {
        _tagPlotListItemData* const item = job.FindItem(file);
        auto* const editor = item ? dynamic_cast<IDocumentView*>(job.GetView()) : nullptr;
        if (!editor) continue;
        // The field has 16 bits: 40000 pages are stored as 32767, while the message below still
        // carries 40000. The record is filled in before the message is posted, so its receiver
        // finds it marked as expanded.
        item->file->record->pageCount = static_cast<int16_t>(std::min(count, INT16_MAX));
        item->file->record->pagesExpanded = 1;
        WindowMessage message = WindowMessage::With(WM_JOB_EXPANDPAGES, ExpandedFile{file, count});
        message.lParam = 1;
        PostMessage(editor->Messages(), std::move(message));
    }
}

void NoteBaseline(const CAVGraphicsPipeline& sheet) {
    // Writing a state into its record may change how a value is put even when nobody edited it.
    // Doing it once beforehand keeps this from looking like a change later.
    for (const auto& layer : sheet.DrawStates()) StoreState(*layer, sheet);
}

std::vector<_tagPlotListItemData*> StoreInJob(const CAVGraphicsPipeline& sheet, ZAzarListIterator& job,
                                              CJobFileDef* known) {
    std::vector<_tagPlotListItemData*> changed;
    for (const auto& layer : sheet.DrawStates()) {
        _tagPlotListItemData* const item =
            layer->state.fileNode ? job.FindItem(layer->state.fileNode->runtimeId) : nullptr;
        // Layers without a file, and files that have left the job meanwhile, are passed over.
        if (!item) continue;
        _tagJobFileInfo& copy = *layer->state.fileNode->record;
        // Has to be a copy by value, because StoreState overwrites the record that it is compared
        // with.
        const _tagJobFileInfo before = copy;
        StoreState(*layer, sheet);
        if (copy == before) continue;
        TakeChanges(*item->file->record, before, copy);
        if (CJobFileDef* const file = known ? FindFile(*known, item->file->runtimeId) : nullptr)
            TakeChanges(*file->record, before, copy);
        changed.push_back(item);
    }
    return changed;
}
