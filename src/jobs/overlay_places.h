#pragma once

#include "jobs/file_record.h"

// Overlays lie at inches from the corner of their file's sheet. When that becomes another one, they follow it.

/// From the upper or left edge to something of that length, which goes on lying as far from the nearer of two edges
/// when their distance changes. What lay between them stays there.
float KeepFromNearerEdge(float at, float length, float side, float newSide);
/// The stamp lies where its file wants it on the sheet of that file. False when its rule can't be read.
bool LiesByRule(const _tagJobFileInfo& stamp, const _tagJobFileInfo& sheetOf, const StampRules& rules = {});
/// A stamp that lies by its rule does so on the other file's sheet, too; all else keeps its distance from the nearer
/// edges.
void MoveToSheet(_tagJobFileInfo& overlay, const _tagJobFileInfo& sheetOf, const _tagJobFileInfo& otherSheetOf,
                 const StampRules& rules = {});
/// The same for all overlays of a file whose record, with another sheet, was this one.
void FollowSheet(CJobFileDef& file, const _tagJobFileInfo& before, const StampRules& rules = {});
