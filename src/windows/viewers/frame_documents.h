#pragma once

struct FrameParts;

/// The alignment viewer, the thumbnails, the pen-set editor and the pane with the pens of the shown drawing.
void AddViewers(FrameParts& parts);
