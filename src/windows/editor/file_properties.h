#pragma once

#include <string>

#include "core/sheet_sizes.h"
#include "windows/editor/job_model.h"

// One setting for all files of a scope. Only enabled files change; zoom and rotation have files of their own.

/// The disabled ones too.
void SetFilesEnabled(JobModel& model, bool enabled, int scope);
void SetFilesCopies(JobModel& model, int copies, int scope);
void SetFilesMedia(JobModel& model, int media, int scope);
/// For every file of the job it is the job's own mode too.
void SetFilesColorMode(JobModel& model, int mode, int scope);
/// A path or "None". False when it is too long for a job; nothing changes then.
bool SetFilesPenSet(JobModel& model, const std::string& path, int scope);
/// "Automatic" as well.
bool SetFilesFoldPreset(JobModel& model, const std::string& path, int scope);
void SetFilesPaperSize(JobModel& model, const std::string& size, int scope);
/// The offsets count for kJobPlaceByOffset alone.
void SetFilesAlignment(JobModel& model, int placement, float x, float y, int scope);
/// That of a row; other overlays get its place on their own sheets.
void CopyAlignment(JobModel& model, JobRowId from, int scope);

/// Inches.
struct SheetEdges {
    float left = 0, top = 0, right = 0, bottom = 0;
};
void SetFilesMargins(JobModel& model, const SheetEdges& margins, int scope);
/// The paper grows; the drawing stays where it was on the old paper.
void AddFileBorders(JobModel& model, const SheetEdges& borders, int scope);

void SetPaperToImageSize(JobModel& model, int scope);
void RotatePaper(JobModel& model, int scope);
void FitPaperToSheet(JobModel& model, const std::vector<SheetInfoPtr>& sheets, int scope);
