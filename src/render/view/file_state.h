#pragma once

#include "render/view/graphics_pipeline.h"

// Between the records of a job and what the viewers show.

/// How the job prints the file. Overlays lie on the sheet of their job file; that file's own sheet is its own.
CImageCommandState StateOfFile(CJobFileDef& file, const _tagJobFileInfo& jobFile);
/// The job file and its enabled overlays, ready for CAVGraphicsPipeline::Rebuild.
std::vector<CImageCommandState> StatesOfSheet(CJobFileDef& jobFile);
/// Writes what the operator changed into the layer's file record, if it has one. Crop and negative are the whole
/// sheet's and stand in the record of its job file alone.
void StoreState(const CImageDrawState& layer, const CAVGraphicsPipeline& sheet);
/// Gives the record what differs between two others of all that StoreState writes, and the measured size.
void TakeChanges(_tagJobFileInfo& record, const _tagJobFileInfo& before, const _tagJobFileInfo& after);
