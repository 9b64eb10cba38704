#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "jobs/file_record.h"
#include "render/view/command_state.h"

// Where files lie on their sheets. Lengths are inches; overlays keep their places on their file. A file stays as it is
// when it has no size and, where two would share a sheet, when one has a crop.

/// All that lies on a sheet, as if it was one drawing: what happens to it happens to each thing there. What changes a
/// sheet is written for it, not for the record of a file, and is carried out by ChangeSheet.
struct WholeSheet : _tagJobFileInfo {
    bool isShared = false;  // drawings lie beside the file's own
    bool hasPaper = true;   // an overlay alone can't change the sheet of its file
    bool isPlaced = false;  // the change has said where it lies, be that over the edge: it isn't pushed onto the sheet
};
using SheetChange = std::function<void(WholeSheet&)>;

/// Roughly: a plot's size may be that of its page or, once it was seen, that of its ink.
bool HasSizeOf(const _tagJobFileInfo& record, const _tagJobFileInfo& other);

/// The drawings on the sheet stay together. Stamps lie by their rule on the new sheet, too; those that were moved keep
/// their distance from the nearer edges. On a shared sheet these are the edges of the drawing to which a stamp belongs.
/// The crop goes with the file's drawing.
void ChangeSheet(CJobFileDef& file, const SheetChange& change, const StampRules& rules = {});
/// One overlay of the file.
void ChangeOverlay(const CJobFileDef& file, _tagJobFileInfo& overlay, const SheetChange& change);

/// Enabled overlays of the file of which nothing lies on its sheet.
std::vector<std::string> PathsBesideSheet(const CJobFileDef& file);

enum class SecondPlace { Right, Below };

/// The sheet becomes twice as wide or high. Gives what is to lie on it too: a copy of the file and of its overlays.
JobFileList DoubleUp(CJobFileDef& file, SecondPlace place, float margin);
/// The same with the drawing at 50 percent on half of its sheet; with the paper, on a sheet just as large as both
/// drawings. Nothing where drawings share a sheet that has no room for more.
JobFileList DoubleUpAtHalf(CJobFileDef& file, SecondPlace place, float margin, bool withPaper);

/// The second file gets its place beside the first one: each in the middle of a half of the first one's sheet or, with
/// the paper, side by side on a sheet that holds both sheets. False when they can't share a sheet.
bool Nest(CJobFileDef& first, CJobFileDef& second, float margin, bool withPaper);
/// Their drawings, both shifted on the same sheet, lie partly over each other.
bool Overlap(const CJobFileDef& first, const CJobFileDef& second);

/// The file's drawing on so many sheets, row by row from the upper left part.
JobFileList Panel(CJobFileDef file, int columns, int rows);

/// The sheet becomes just large enough for these parts of the images on it, of the file's and then of its overlays',
/// each as it lies there, turned and zoomed. False when there are none.
bool TrimTo(CJobFileDef& file, std::span<const std::optional<SheetRect>> parts);
