/*
 * Registers the factory for the pen-set editor, whose own counter titles documents without a path
 * "Pen 1", "Pen 2" and so on; a document with a path uses up no number.
 */
#include "viewers/pen_set_parts.h"

#include "app/controls/frame_parts.h"
#include "viewers/pen_set_view.h"

void AddPenSets(FrameParts& parts) {
    parts.documents[DocumentKind::Penset] = [untitled = 0](IMainFrame& frame, const std::string& path) mutable {
        return std::make_unique<CPensetView>(frame, path, path.empty() ? "Pen " + std::to_string(++untitled) : "");
    };
}
