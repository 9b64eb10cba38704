#pragma once

#include <utility>

#include "render/view/file_state.h"
#include "windows/controls/plot_list_iterator.h"

// Between the layers of a sheet, which work on copies of the job's records, and the job.

/// How a file of a job prints with its overlays, to be compared.
std::vector<CImageCommandState> PrintedStates(const CJobFileDef& file);

/// Files, by their runtimeId, that turned out to have several pages.
using FilePages = std::vector<std::pair<uint64_t, int>>;
/// The job editor gives each page a row of its own.
void TellPages(ZAzarListIterator& job, const FilePages& pages);

/// The copies become as StoreInJob would write them if nothing was changed.
void NoteBaseline(const CAVGraphicsPipeline& sheet);
/// Writes what was changed since then. The changed rows have still to be shown anew.
std::vector<_tagPlotListItemData*> StoreInJob(const CAVGraphicsPipeline& sheet, ZAzarListIterator& job);
