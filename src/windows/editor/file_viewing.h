#pragma once

#include <string>

#include "platform/messages.h"
#include "windows/editor/job_model.h"

class CPlotListView;
class ZAzarListIterator;

/// Brings the row's viewer to the front or opens one, which then walks the files by this iterator (the editor's own or
/// that of the thumbnails). Files that the program doesn't draw are opened by the desktop.
void ViewFile(CPlotListView& view, JobRowId row, ZAzarListIterator& iterator);
/// An open viewer goes over to this row; nothing happens when it can't draw the file.
void ShowInOpenViewer(CPlotListView& view, const WindowHandle& viewer, JobRowId row);

/// A program, a script or a starter of one, by its name or its first bytes: never handed to the desktop.
bool IsProgramFile(const std::string& path);
