#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "jobs/file_record.h"
#include "jobs/file_sizes.h"
#include "render/view/command_state.h"

// Where drawings lie on their sheets. Lengths are inches. When a file's drawing moves, its overlays move along. A file
// without a size is left as it is, and a file with a crop can't be made to share a sheet.

/// A record that describes all drawings on a sheet as if they were one. A command changes this record, not that of the
/// file; ChangeSheet then does the same to the file and to each of its overlays.
struct WholeSheet : _tagJobFileInfo {
    bool isShared = false;  // overlays reach beyond the file's own drawing
    bool hasPaper = true;   // false for an overlay that is changed alone: it can't change its file's paper
    bool isPlaced = false;  // set by a change that gives the place itself: the drawing may then lie over the edge
};
using SheetChange = std::function<void(WholeSheet&)>;

/// No part of the drawing lies over the edges of the sheet.
bool IsWholeOn(const _tagJobFileInfo& record, Sides sheet);

/// The two drawings have about the same size. A plot's stored size is that of its page or, once a viewer has shown it,
/// that of its ink.
bool HasSizeOf(const _tagJobFileInfo& record, const _tagJobFileInfo& other);

/// Carries out a change of paper, zoom, turn or place for a file and all that lies on its sheet.
/// - The drawings on the sheet stay together, and the crop stays on its part of the file's drawing.
/// - The drawing is kept on its sheet: one that is placed by a shift and lay wholly on the old sheet is pushed back
///   onto the new one where it has room, and so are drawings that share a sheet. Not when the change sets `isPlaced`.
/// - A stamp that lay where its stamp file puts it does so on the new sheet, too. A stamp that was moved keeps its
///   distance from the nearer edges: those of the sheet or, on a shared sheet, those of the drawing below the stamp.
void ChangeSheet(CJobFileDef& file, const SheetChange& change, const StampRules& rules = {});
/// Changes one overlay of the file alone, and keeps it on the sheet as ChangeSheet does. The sheet stays as it is.
void ChangeOverlay(const CJobFileDef& file, _tagJobFileInfo& overlay, const SheetChange& change);

/// The paths of the file's enabled overlays that lie wholly off the sheet.
std::vector<std::string> PathsBesideSheet(const CJobFileDef& file);

struct CutDrawing {
    std::string name;
    Sides size, sheet;  // the size with the drawings beside it
};
/// The drawings that are larger than their sheets, where that leaves a part of them out. Not when the other part comes
/// on other sheets, as those of a panel, nor when a part was asked for: by a crop, or by trimming.
std::vector<CutDrawing> FindCutDrawings(const JobFileList& files);

enum class SecondPlace { Right, Below };

/// Makes the sheet twice as wide or high, for a second print of the drawing. Gives copies of the file and of its
/// overlays, placed on the new half; the caller adds them as overlays.
JobFileList DoubleUp(CJobFileDef& file, SecondPlace place, float margin);
/// As DoubleUp, with both prints at 50 percent, each on a half of the present sheet. `withPaper`: on a new sheet just
/// large enough for both. Gives nothing when several drawings share the sheet and wouldn't fit on one half.
JobFileList DoubleUpAtHalf(CJobFileDef& file, SecondPlace place, float margin, bool withPaper);

/// Places the second file beside the first one, each in the middle of a half of the first one's sheet. `withPaper`:
/// that sheet grows to hold both sheets side by side. False when the two files can't share a sheet.
bool Nest(CJobFileDef& first, CJobFileDef& second, float margin, bool withPaper);
/// Whether the drawings of two files that Nest has placed lie partly over each other.
bool Overlap(const CJobFileDef& first, const CJobFileDef& second);

/// Splits the file's drawing over `columns` x `rows` sheets. Gives one file for each, from the upper left part on.
JobFileList Panel(CJobFileDef file, int columns, int rows);

/// Makes the sheet just large enough for `parts`: first a rectangle of the file's image, then one for each overlay,
/// each counted from the corner of that image as it is turned and zoomed. False when no part is given.
bool TrimTo(CJobFileDef& file, std::span<const std::optional<SheetRect>> parts);
