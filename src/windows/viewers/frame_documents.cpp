/*
 * Registers functions that build the viewers' documents and pane, so the frame creates each one
 * when it calls its entry.
 */
#include "windows/viewers/frame_documents.h"

#include "windows/controls/frame_parts.h"
#include "windows/viewers/alignment_view.h"
#include "windows/viewers/pen_pane.h"
#include "windows/viewers/pen_set_view.h"
#include "windows/viewers/thumbnail_view.h"

void AddViewers(FrameParts& parts) {
    parts.documents[DocumentKind::AlignmentViewer] = [](IMainFrame& frame, const std::string&) {
        return std::make_unique<CAlignmentViewerView>(frame);
    };
    // The counter lives in the stored function: pen sets without a path become "Pen 1", "Pen 2"
    // and so on. One with a path gets an empty name and uses up no number.
    parts.documents[DocumentKind::Penset] = [untitled = 0](IMainFrame& frame, const std::string& path) mutable {
        return std::make_unique<CPensetView>(frame, path, path.empty() ? "Pen " + std::to_string(++untitled) : "");
    };
    parts.documents[DocumentKind::Thumbnails] = [](IMainFrame& frame, const std::string&) {
        return std::make_unique<CThumbViewView>(frame);
    };
    parts.panes[Pane::Penset] = [](IMainFrame& frame) { return std::make_unique<CPensetPane>(frame); };
}
