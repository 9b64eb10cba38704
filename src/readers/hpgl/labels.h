#pragma once

#include <span>
#include <string>

#include "readers/hpgl/context.h"

/// Remembers the pen as the start of the line that labels return to.
inline void SavePenPosition(HpglContext& context) { context.labels.savedPen = context.pen; }
inline void RestorePenPosition(HpglContext& context) { context.pen = context.labels.savedPen; }

/// Fonts, sizes, directions and the rest as at the start of a file; downloaded characters stay.
void ResetLabels(HpglContext& context);

/// The space that a character takes on the page, in plot units, and the directions of the label there.
struct HpglLabelCell {
    double width = 0, height = 0;  // with the space to the next character and line
    double letterHeight = 0;       // of a capital
    HpglPoint along, up;           // of upright letters
    HpglPoint path, lineFeed;      // where the next character and the next line go
    double advance = 0, lineStep = 0;
    bool turned = false;
};
HpglLabelCell CharacterCellSize(const HpglContext& context, int font);
/// The font of the display list for such cells.
PlotFont LabelFont(const HpglContext& context, int font, const HpglLabelCell& cell);

struct HpglLabelRun {
    int font = 0;                  // 0 standard, 1 alternate
    std::string text;              // without control characters
    int back = 0;                  // by so many characters it begins before the end of the last run
};
/// Draws one line of a label, placed by the label origin, and moves the pen to its end.
void HpglChooseFont(HpglContext& context, std::span<const HpglLabelRun> line);

/// The symbol of SM, centred on the pen. Called at every point while symbol mode is on.
void DrawSymbolAtPen(HpglContext& context);
