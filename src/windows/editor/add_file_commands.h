#pragma once

#include <string>
#include <vector>

#include "windows/editor/job_model.h"

class CPlotListView;

// All roads by which files enter the job of an editor window.

/// Packages become their contents and job files are offered to be opened. False only for an empty list. With a template
/// the new files take over its settings. firstConversion: see the page conversion; may be null.
bool AddFiles(CPlotListView& view, std::vector<std::string> paths, JobRowId parent = kNoRow, JobRowId after = kAtEnd,
              const CJobFileDef* settings = nullptr, bool* firstConversion = nullptr);
/// One file as it is. kNoRow when nothing was added.
JobRowId AddFile(CPlotListView& view, const std::string& path, JobRowId parent = kNoRow, JobRowId after = kAtEnd,
                 const CJobFileDef* settings = nullptr);
/// Files and folders that were dropped on the window.
void AddDroppedPaths(CPlotListView& view, const std::vector<std::string>& paths);
