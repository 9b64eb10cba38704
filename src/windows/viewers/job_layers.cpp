#include "windows/viewers/job_layers.h"

#include <algorithm>

#include "core/window_messages.h"
#include "jobs/page_expansion.h"
#include "windows/controls/documents.h"

std::vector<CImageCommandState> PrintedStates(const CJobFileDef& file) {
    CJobFileDef copy = file;
    std::vector<CImageCommandState> states = StatesOfSheet(copy);
    for (CImageCommandState& state : states) state.fileNode = nullptr;
    return states;
}

void TellPages(ZAzarListIterator& job, const FilePages& pages) {
    for (const auto& [file, count] : pages) {
        _tagPlotListItemData* const item = job.FindItem(file);
        auto* const editor = item ? dynamic_cast<IDocumentView*>(job.GetView()) : nullptr;
        if (!editor) continue;
        item->file->record->pageCount = static_cast<int16_t>(std::min(count, INT16_MAX));
        item->file->record->pagesExpanded = 1;
        WindowMessage message = WindowMessage::With(WM_JOB_EXPANDPAGES, ExpandedFile{file, count});
        message.lParam = 1;
        PostMessage(editor->Messages(), std::move(message));
    }
}

void NoteBaseline(const CAVGraphicsPipeline& sheet) {
    for (const auto& layer : sheet.DrawStates()) StoreState(*layer, sheet);
}

std::vector<_tagPlotListItemData*> StoreInJob(const CAVGraphicsPipeline& sheet, ZAzarListIterator& job) {
    std::vector<_tagPlotListItemData*> changed;
    for (const auto& layer : sheet.DrawStates()) {
        _tagPlotListItemData* const item =
            layer->state.fileNode ? job.FindItem(layer->state.fileNode->runtimeId) : nullptr;
        if (!item) continue;
        _tagJobFileInfo& copy = *layer->state.fileNode->record;
        const _tagJobFileInfo before = copy;
        StoreState(*layer, sheet);
        if (copy == before) continue;
        copy = *item->file->record;  // what the viewer doesn't know may have changed
        StoreState(*layer, sheet);
        *item->file->record = copy;
        changed.push_back(item);
    }
    return changed;
}
