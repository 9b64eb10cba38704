#pragma once

#include "platform/result.h"
#include "records/job_tree.h"

// Printer types whose rules differ from those of all others.
inline constexpr int kShortSideAcross = 6, kKestrinStation = 8;

/// Reads each file's size afresh and turns its sheet to suit the drawing and the device. Overlays get their size alone.
/// What can't be recognised keeps its type and size. Fails only when the operator cancels; the files are then done in
/// part.
Status OrientFilesForDevice(JobFileList& files, int printerType);
