#pragma once

#include "windows/editor/sheet_changes.h"

/// How files are turned: by degrees, or to a sheet that lies upright or sideways.
enum RotationCode {
    kTurnPortrait = 4, kTurnLandscape = 5,
    kTurnPortrait180 = 6, kTurnLandscape180 = 7,
    kTurnPrintPortrait = 25650, kTurnPrintLandscape = 25651,  // the row then says so
};

/// 0, 90, 180, 270 or a RotationCode. By degrees the paper and the file's own shifts turn along only when it takes
/// them, or when drawings that share a sheet would lose their room there.
void RotateSheet(WholeSheet& sheet, int code, bool withPaper);
/// The paper alone, with the same exception.
void TurnPaper(WholeSheet& sheet);
/// The enabled files of a scope, with their paper when it follows.
void SetFilesRotation(JobModel& model, int code, int scope);
