#pragma once

#include <utility>

#include "render/view/file_state.h"
#include "windows/controls/plot_list_iterator.h"

// Between the layers of a sheet, which work on copies of the job's records, and the job.

/// How a file of a job prints with its overlays, to be compared.
std::vector<CImageCommandState> PrintedStates(const CJobFileDef& file);
/// The sheet shows the same pages with the same pens: nothing has to be read anew.
bool HasSameDrawings(const CJobFileDef& a, const CJobFileDef& b);
/// Gives the layers of a shown sheet, the job file last, what changed in the job between two PrintedStates.
void TakeChanges(std::vector<CImageCommandState>& layers, const std::vector<CImageCommandState>& before,
                 const std::vector<CImageCommandState>& after);
/// The records of the file and its overlays, where both sheets have them.
void CopyRecords(const CJobFileDef& from, CJobFileDef& to);

/// Files, by their runtimeId, that turned out to have several pages.
using FilePages = std::vector<std::pair<uint64_t, int>>;
/// The job editor gives each page a row of its own.
void TellPages(ZAzarListIterator& job, const FilePages& pages);

/// The copies become as StoreInJob would write them if nothing was changed.
void NoteBaseline(const CAVGraphicsPipeline& sheet);
/// Writes what was changed since then, and nothing else, also into the file as the viewer knows it from the job. The
/// changed rows have still to be shown anew.
std::vector<_tagPlotListItemData*> StoreInJob(const CAVGraphicsPipeline& sheet, ZAzarListIterator& job,
                                              CJobFileDef* known = nullptr);
